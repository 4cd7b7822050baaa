#include "Common/Application/Reports/ZKBugReportWindowController.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklistDocument.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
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
    _moduleView->setObjects(getDocument()->getDisplayGroup()->getAllObjects());
    ZKAssert(_textView);
    _textView->setSelectable(true);
    _textView->setForegroundColor(ZKAppearance::getCurrentAppearance()->getBlackColor());
}

void ZKBugReportWindowController::setText(ZKString* text) {
    if (!_textView)
        return;
    _textView->setString(text ? text : ZKString::getEmptyString());
    _textView->setNeedsDisplay();
}

// -- Actions

void ZKBugReportWindowController::closeReport(int32_t modalCode) {
    const ZKRef<ZKBugReportWindowController> self = this;
    getDocument()->closeWindows();
    if (_runsModally)
        ZKApplication::getApplication()->stopModal(modalCode);
}

void ZKBugReportWindowController::performAction(ZKAction* action) {
    const std::string name = action->getName() ? action->getName()->getUTF8String() : "";
    if (name == "performCancel")
        closeReport(1);
    else if (name == "ZKSaveDocument")
        getDocument()->save();
    else if (name == "ZKSaveDocumentAs")
        getDocument()->saveAs();
    else if (name != "saveAndClose")
        Inherited::performAction(action);
    else if (getDocument()->save()) // else the user's words would be lost
        closeReport(0);
}

bool ZKBugReportWindowController::validateAction(ZKString* actionName) {
    for (const char* name : {"performCancel", "ZKSaveDocument", "saveAndClose", "ZKSaveDocumentAs"})
        if (actionName->isEqualToCString(name))
            return true;
    return Inherited::validateAction(actionName);
}

// -- For the application

ZKMenuItem* ZKBugReportWindowController::createReportMenuItem() {
    struct Entry {
        const char* title;
        ZKString* actionName;
        bool isForChecklists = false;
        const ZKSetting<bool>* setting = nullptr; ///< that the check mark shows
    };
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
        if (entry.isForChecklists && !hasChecklist)
            continue;
        ZKMenuItem* item = menu->addItemWithTitle(translate(entry.title), entry.actionName);
        item->setChecked(entry.setting && entry.setting->get());
    }
    ZKRef<ZKMenuItem> reports = ZKNew<ZKMenuItem>();
    reports->setTitle(translate("Report"));
    reports->setSubmenu(menu);
    return reports.autorelease();
}

void ZKBugReportWindowController::clearCrashFlag() { SXSettings::hasCrashed.set(false); }

ZKFilePath* ZKBugReportWindowController::getChecklistTemplatePath() {
    ZKApplication* application = ZKApplication::getApplication();
    return application->findResourceFile(application->getTitle(),
                                         ZKList::createWithObjects(ZKBetaChecklistDocument::getTemplateFileType()));
}
