/*
 * Runs the window around a problem report: it shows the document's objects in a module view, puts
 * an introductory text above them, and saves or closes the report through a table of actions. The
 * same table answers whether an action is enabled, and names it doesn't hold go to the base class.
 * The static functions serve the application, which gets from them the report menu, the path of
 * the checklist template and a way to lower the crash flag.
 */
#include "Common/Application/Reports/ZKBugReportWindowController.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklistDocument.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKModuleView.h"

ZK_DESCRIBE(ZKBugReportWindowController)
    .toOne<&ZKBugReportWindowController::_moduleView>("_moduleView", "ZKModuleView")
    .toOne<&ZKBugReportWindowController::_textView>("_textView", "ZKTextView");

void ZKBugReportWindowController::openWindow() {
    openWindowFromUserInterface("ZKBugReportWindowController"_zk, ZKNew<ZKDictionary>());
    ZKAssert(_moduleView);
    // The module view exists only once the user interface is loaded, and the document must have
    // its report by now, since the objects are handed over here.
    _moduleView->setObjects(getDocument()->getDisplayGroup()->getAllObjects());
    ZKAssert(_textView);
    _textView->setSelectable(true);
    _textView->setForegroundColor(ZKAppearance::getCurrentAppearance()->getBlackColor());
}

void ZKBugReportWindowController::setText(ZKString* text) {
    // Before openWindow has loaded the interface there is no text view, and the text is dropped,
    // not kept for later. Set it after the window is open.
    if (!_textView)
        return;
    _textView->setString(text ? text : ZKString::getEmptyString());
    _textView->setNeedsDisplay();
}

// -- Actions

void ZKBugReportWindowController::closeReport(int32_t modalCode) {
    // Closing the windows may release the last other reference to this controller, and
    // _runsModally is still read after that.
    const ZKRef<ZKBugReportWindowController> self = this;
    getDocument()->closeWindows();
    // The code reaches whoever started the modal run: 1 from performCancel, 0 from saveAndClose.
    // Without such a run there is nothing to stop.
    if (_runsModally)
        ZKApplication::getApplication()->stopModal(modalCode);
}

const ZKActionTable<ZKBugReportWindowController>& ZKBugReportWindowController::getActions() {
    using Self = ZKBugReportWindowController;
    // The table is built once for all windows, so its functions get the controller as an argument
    // and must not capture one.
    static const ZKActionTable<Self> actions = {
        {"performCancel", [](Self& self) { self.closeReport(1); }, ZKAlways},
        {"ZKSaveDocument", [](Self& self) { self.getDocument()->save(); }, ZKAlways},
        {"ZKSaveDocumentAs", [](Self& self) { self.getDocument()->saveAs(); }, ZKAlways},
        {"saveAndClose",
         [](Self& self) {
             if (self.getDocument()->save()) // else the user's words would be lost
                 self.closeReport(0);
         },
         ZKAlways},
    };
    return actions;
}

void ZKBugReportWindowController::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool ZKBugReportWindowController::validateAction(ZKString* actionName) {
    // An empty result means that the table doesn't know the name, which is different from a known
    // action that is disabled.
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

// -- For the application

ZKMenuItem* ZKBugReportWindowController::createReportMenuItem() {
    struct Entry {
        const char* title;
        ZKString* actionName;
        bool isForChecklists = false;
        const ZKSetting<bool>* setting = nullptr; ///< that the check mark shows
    };
    // The order here is the order in the menu. An entry without a setting gets no check mark.
    const Entry entries[] = {
        {"New Report", "newBugReport"_zk},
        {"Open Report", "openBugReport"_zk},
        {"New Check-List", "newBetaCheckList"_zk, true},
        {"Open Check-List", "openBetaCheckList"_zk, true},
        {"Environment...", "openBetaCheckListEnvironment"_zk},
        {"Autocreate Report", "toggleAutocreateBugReportItem"_zk, false, &SXSettings::reportsCrashes},
        {"Autosave CheckList", "toggleAutosaveBugReportItem"_zk, true, &SXSettings::savesReports},
    };
    const auto translate = [](const char* title) { return ZKLocalizedString(title, "ZKBugReportWindowController"); };
    ZKFilePath* checklist = getChecklistTemplatePath();
    const bool hasChecklist = checklist && checklist->isFile();
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    for (const Entry& entry : entries) {
        // Without a template file three of the seven entries fall away and four remain: the two
        // for reports, the environment and the automatic report.
        if (entry.isForChecklists && !hasChecklist)
            continue;
        ZKMenuItem* item = menu->addItemWithTitle(translate(entry.title), entry.actionName);
        // The mark shows the setting as it is while the menu is being built.
        item->setChecked(entry.setting && entry.setting->get());
    }
    ZKRef<ZKMenuItem> reports = ZKNew<ZKMenuItem>();
    reports->setTitle(translate("Report"));
    reports->setSubmenu(menu);
    // The local reference passes to the autorelease pool, so a caller that wants to keep the item
    // has to hold it.
    return reports.autorelease();
}

void ZKBugReportWindowController::clearCrashFlag() { SXSettings::hasCrashed.set(false); }

ZKFilePath* ZKBugReportWindowController::getChecklistTemplatePath() {
    ZKApplication* application = ZKApplication::getApplication();
    // The template is looked up under the application's title, so a changed title needs a template
    // file of the new name.
    return application->findResourceFile(application->getTitle(),
                                         ZKList::createWithObjects(ZKBetaChecklistDocument::getTemplateFileType()));
}
