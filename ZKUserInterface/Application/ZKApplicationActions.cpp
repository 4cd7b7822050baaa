// What the application does when no other responder has taken an action.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Monitors/ZKAllocationMonitorCtrl.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cstdlib>

namespace {

void failAssertion(ZKApplication&) {
    constexpr bool provokeAssertion = false;
    // The condition is a constant false, so this action ends in the program's handling of
    // assertions each time it is performed.
    ZKAssert(provokeAssertion);
}

// An action without a "path" entry does nothing and raises nothing. Only a path for which the
// directories could not be created raises the exception.
void createDirectory(ZKApplication&, ZKAction* action) {
    auto* path = action->getUserInfo()->getObjectForKey<ZKString>("path"_zk);
    if (path && !ZKFilePath::createDirectoryPathForString(path))
        ZKRaiseException("ScriptingException", "Cannot create dirs.");
}

// An action need not come from a menu item. The result is null then, and openRecentDocument and
// chooseWindow go on only if their cast yields a path or a window.
ZKObject* getTagObject(ZKAction* action) {
    return action->getMenuItem() ? action->getMenuItem()->getTagObject() : nullptr;
}

// The preference changes to the other side, and the menu item shows it.
template <auto key>
void togglePreference(ZKApplication&, ZKAction* action) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return;
    ZKString* name = ZKString::createStaticWithConstCString(key);
    // The opposite value is worked out once, then both stored and shown, so the check mark can't
    // differ from the preference: a stored false gives isOn true, which is written back and checks
    // the item.
    const bool isOn = !preferences->getBoolForKey(name);
    preferences->setObjectForKey(ZKNumber::createWithBool(isOn), name);
    if (action->getMenuItem())
        action->getMenuItem()->setChecked(isOn);
}

// Both keys are arrays of static storage because they serve as template arguments of
// togglePreference, which a string literal can't do.
constexpr char autosaveKey[] = "autoSaveBugReport";
constexpr char autocreateKey[] = "autoCreateBugReportAfterCrash";

void showAllocationMonitor(ZKApplication&) {
    // Made at the first call, so later calls show the same monitor. The detached reference is not
    // released here, and the monitor outlives each call.
    static ZKAllocationMonitorCtrl* const monitor = ZKNew<ZKAllocationMonitorCtrl>().detach();
    monitor->showWindow();
}

} // namespace

// Each line of the table holds a name, what performs it and, where given, when it is enabled.
// performAction() and validateAction() both read this one table, so a new action needs only a new
// line here.
ZKActionTable<ZKApplication>& ZKApplication::getActions() {
    using App = ZKApplication;
    constexpr auto quit = [](App& application) {
        // Asked before terminate(), which may first question the user and save documents, so that
        // the answer tells who began the quitting.
        const bool isOfScript = ZKActionQueue::getActingQueue();
        application.terminate();
        // terminate() returns when the user would rather stay or a document could not be saved. A
        // script must not run on as if it had quit, whereas a user who has cancelled his own
        // quitting just goes on working.
        if (isOfScript)
            ZKActionQueue::endAll();
    };
    constexpr auto closeMainWindow = [](App& application) {
        // The reference keeps the window alive through performClose(), as it is asked afterwards
        // whether it is still visible.
        const ZKRef<ZKWindow> window = application.getMainWindow();
        if (!window)
            return;
        window->performClose();
        // A window that is still visible has refused to close, for instance because the user
        // cancelled when asked about changes. The script that wanted it closed is ended with this
        // message.
        if (window->isVisible())
            ZKActionQueue::endScriptOfAction(ZKLocalizedString("The document has not been closed.", "Application"));
    };
    constexpr auto openRecentDocument = [](App& application, ZKAction* action) {
        // The path was put on the item by updateOpenRecentMenu(). A tag object of another kind, or
        // none, opens nothing.
        if (auto* path = ZKCast<ZKFilePath>(getTagObject(action)))
            application.openDocumentWithFilePath(path);
    };
    constexpr auto chooseWindow = [](App&, ZKAction* action) {
        // updateWindowMenu() has stored the window as the tag object of its item. It is held here
        // while it comes to the front.
        if (const ZKRef<ZKWindow> window = ZKCast<ZKWindow>(getTagObject(action)))
            window->makeKeyAndOrderFront();
    };
    // getKeyDocument() goes by the main window. Without a document there the action is disabled;
    // otherwise the document itself decides.
    constexpr auto canRevert = [](App& application) {
        ZKDocument* document = application.getKeyDocument();
        return document && document->validateAction("performRevert"_zk);
    };
    // Created at the first call and never deleted, so the table can still be read while static
    // objects are being destroyed at exit.
    static auto& actions = *new ZKActionTable<App>{
        {"-9999", showAllocationMonitor, ZKAlways},
        {"ZKTerminateApplication", quit, ZKAlways},
        {"ZKOpenDocument", &App::chooseAndOpenDocuments, ZKAlways},
        {"ZKNewDocument", &App::newDocument, ZKAlways},
        {"ZKOpenRecentDocument", openRecentDocument},
        {"ZKRunOpenRecentMenuAction", &App::popUpOpenRecentMenu, ZKAlways},
        {"ZKClearOpenRecentMenu", &App::clearRecentDocuments, ZKAlways},
        {"ZKChooseWindowAction", chooseWindow, ZKAlways},
        {"ZKCloseDocumentWindow", closeMainWindow, &App::getMainWindow},
        {"performRevert", nullptr, canRevert}, // the document performs it
        {"ZKOpenScript", &App::openScript, ZKAlways},
        {"ZKOpenPreferencesPanel", [](App&) { ZKPreferencesPanel::getSharedPreferencesPanel()->showPanel(); },
         ZKAlways},
        {"ZKShowInfoPanel", &App::showInfoPanel, ZKAlways},
        {"ZKHideInfoPanel", &App::hideInfoPanel, ZKAlways},
        {"ZKRunAppearanceEditorAction", [](App&) { ZKAppearance::getCurrentAppearance()->runAppearanceEditor(); },
         ZKAlways},
        {"toggleAutosaveBugReportItem", togglePreference<autosaveKey>, ZKAlways},
        {"toggleAutocreateBugReportItem", togglePreference<autocreateKey>, ZKAlways},
        {"_ create directoy", createDirectory},
        {"ZKProvokeAssertionAction", failAssertion, ZKAlways},
        {"ZKProvokeExceptionAction", [](App&) { ZKRaiseException("ZKTestException", "Exception handling test."); },
         ZKAlways},
        {"ZKProvokeExceptionWithinEventAction", &App::raiseTestExceptionInEvents, ZKAlways},
        {"ZKProvokeCrashAction", [](App&) { std::abort(); }, ZKAlways},
    };
    return actions;
}

void ZKApplication::performAction(ZKAction* action) {
    // The order matters: the table comes first, then a script is told that nobody took its action,
    // and only what neither of them has dealt with goes to the inherited method.
    if (!getActions().perform(this, action) && !reportUnhandledScriptAction(action))
        Inherited::performAction(action);
}

// There is nobody behind the application who could be asked.
bool ZKApplication::validateAction(ZKString* actionName) {
    // The table may have no answer for a name, and no answer counts as disabled.
    return getActions().isEnabled(this, actionName).value_or(false);
}

// -- Notifications

void ZKApplication::handleNotification(ZKNotification* notification) {
    // launch() registers for the alert and the preferences notifications. Names not recognised
    // here must still reach the inherited method, which may wait for its own.
    ZKString* name = notification->getName();
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    if (name->isEqualToCString("ZKApplicationLaunchingNotification"))
        showLaunchProgress(userInfo);
    else if (name->isEqualToCString("ZKAlertMessageNotification"))
        showAlertOfNotification(userInfo);
    else if (name->isEqual(ZKPreferences::getDidChangeNotificationName()))
        updateScriptingMenu();
    else
        Inherited::handleNotification(notification);
}

void ZKApplication::showAlertOfNotification(ZKDictionary* userInfo) {
    // Both the dictionary and its message may be missing, and then no alert appears.
    if (auto* message = userInfo ? userInfo->getObjectForKey<ZKString>("message"_zk) : nullptr)
        runAlertPanel(ZKLocalizedString("Error", "Application"), message, ZKLocalizedString("OK", "Application"));
}

// Runs after a change of any preference, not just of this one. That does no harm, as adding does
// nothing when the menu is there and removing does nothing when it isn't.
void ZKApplication::updateScriptingMenu() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (preferences && preferences->getBoolForKey("ZKScriptingEnabled"_zk))
        addScriptingMenu();
    else
        removeScriptingMenu();
}
