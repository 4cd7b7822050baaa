// What the application does when no other responder has taken an action.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Monitors/ZKAllocationMonitorCtrl.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cstdlib>
#include <map>

namespace {

void failAssertion() {
    constexpr bool provokeAssertion = false;
    ZKAssert(provokeAssertion);
}

void createDirectory(ZKAction* action) {
    auto* path = action->getUserInfo()->getObjectForKey<ZKString>("path"_zk);
    if (path && !ZKFilePath::createDirectoryPathForString(path))
        ZKRaiseException("ScriptingException", "Cannot create dirs.");
}

ZKObject* getTagObject(ZKAction* action) {
    return action->getMenuItem() ? action->getMenuItem()->getTagObject() : nullptr;
}

// The preference changes to the other side, and the menu item shows it.
template <auto key>
void togglePreference(ZKApplication*, ZKAction* action) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return;
    ZKString* name = ZKString::createStaticWithConstCString(key);
    const bool isOn = !preferences->getBoolForKey(name);
    preferences->setObjectForKey(ZKNumber::createWithBool(isOn), name);
    if (action->getMenuItem())
        action->getMenuItem()->setChecked(isOn);
}

constexpr char autosaveKey[] = "autoSaveBugReport";
constexpr char autocreateKey[] = "autoCreateBugReportAfterCrash";

void showAllocationMonitor(ZKApplication*, ZKAction*) {
    static ZKAllocationMonitorCtrl* const monitor = ZKNew<ZKAllocationMonitorCtrl>().detach();
    monitor->showWindow();
}

using Actions = std::map<std::string, ZKApplicationAction, std::less<>>;

Actions makeOwnActions() {
    return {
        {"-9999", {showAllocationMonitor}},
        {"ZKTerminateApplication", {[](ZKApplication* application, ZKAction*) { application->terminate(); }}},
        {"ZKOpenDocument", {[](ZKApplication* application, ZKAction*) { application->chooseAndOpenDocuments(); }}},
        {"ZKNewDocument", {[](ZKApplication* application, ZKAction*) { application->newDocument(); }}},
        {"ZKOpenRecentDocument",
         {[](ZKApplication* application, ZKAction* action) {
              if (auto* path = ZKCast<ZKFilePath>(getTagObject(action)))
                  application->openDocumentWithFilePath(path);
          },
          false}},
        {"ZKRunOpenRecentMenuAction",
         {[](ZKApplication* application, ZKAction*) { application->popUpOpenRecentMenu(); }}},
        {"ZKClearOpenRecentMenu", {[](ZKApplication* application, ZKAction*) { application->clearRecentDocuments(); }}},
        {"ZKChooseWindowAction", {[](ZKApplication*, ZKAction* action) {
             if (const ZKRef<ZKWindow> window = ZKCast<ZKWindow>(getTagObject(action)))
                 window->makeKeyAndOrderFront();
         }}},
        {"ZKCloseDocumentWindow",
         {[](ZKApplication* application, ZKAction*) {
              if (const ZKRef<ZKWindow> window = application->getMainWindow())
                  window->performClose();
          },
          false}},
        {"ZKOpenScript", {[](ZKApplication* application, ZKAction*) { application->openScript(); }}},
        {"ZKOpenPreferencesPanel",
         {[](ZKApplication*, ZKAction*) { ZKPreferencesPanel::getSharedPreferencesPanel()->showPanel(); }}},
        {"ZKShowInfoPanel", {[](ZKApplication* application, ZKAction*) { application->showInfoPanel(); }}},
        {"ZKHideInfoPanel", {[](ZKApplication* application, ZKAction*) { application->hideInfoPanel(); }}},
        {"ZKRunAppearanceEditorAction",
         {[](ZKApplication*, ZKAction*) { ZKAppearance::getCurrentAppearance()->runAppearanceEditor(); }}},
        {"toggleAutosaveBugReportItem", {togglePreference<autosaveKey>}},
        {"toggleAutocreateBugReportItem", {togglePreference<autocreateKey>}},
        {"_ create directoy", {[](ZKApplication*, ZKAction* action) { createDirectory(action); }, false}},
        {"ZKProvokeAssertionAction", {[](ZKApplication*, ZKAction*) { failAssertion(); }}},
        {"ZKProvokeExceptionAction",
         {[](ZKApplication*, ZKAction*) { ZKRaiseException("ZKTestException", "Exception handling test."); }}},
        {"ZKProvokeExceptionWithinEventAction",
         {[](ZKApplication* application, ZKAction*) { application->raiseTestExceptionInEvents(); }}},
        {"ZKProvokeCrashAction", {[](ZKApplication*, ZKAction*) { std::abort(); }}},
    };
}

Actions& getActions() {
    static auto& actions = *new Actions(makeOwnActions());
    return actions;
}

const ZKApplicationAction* findAction(ZKString* name) {
    const auto place = name ? getActions().find(name->getCString()) : getActions().end();
    return place == getActions().end() ? nullptr : &place->second;
}

} // namespace

void ZKApplication::registerAction(const char* name, ZKApplicationAction action) { getActions()[name] = action; }

void ZKApplication::performAction(ZKAction* action) {
    if (const ZKApplicationAction* own = findAction(action->getName()))
        own->perform(this, action);
    else if (!reportUnhandledScriptAction(action))
        Inherited::performAction(action);
}

// There is nobody behind the application who could be asked.
bool ZKApplication::validateAction(ZKString* actionName) {
    if (actionName->isEqualToCString("ZKCloseDocumentWindow"))
        return _mainWindow;
    if (actionName->isEqualToCString("performRevert")) {
        ZKDocument* document = getKeyDocument();
        return document && document->getFilePath() && document->isDocumentEdited();
    }
    const ZKApplicationAction* own = findAction(actionName);
    return own && own->isAlwaysValid;
}

// -- Notifications

void ZKApplication::handleNotification(ZKNotification* notification) {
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
    if (auto* message = userInfo ? userInfo->getObjectForKey<ZKString>("message"_zk) : nullptr)
        runAlertPanel(ZKLocalizedString("Error", "Application"), message, ZKLocalizedString("OK", "Application"));
}

void ZKApplication::updateScriptingMenu() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (preferences && preferences->getBoolForKey("ZKScriptingEnabled"_zk))
        addScriptingMenu();
    else
        removeScriptingMenu();
}
