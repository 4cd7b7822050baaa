/*
 * Connects the form of a problem report with the report selected in its display group. Loading the
 * crash log changes that report and then refreshes the form; saving writes the bytes of its crash
 * report to a file the user chooses. Both actions look the report up anew and do nothing without
 * one.
 */
#include "Common/Application/Reports/ZKBugReportController.h"

#include "Common/Application/Reports/ZKBugReport.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(ZKBugReportController).toOne<&ZKBugReportController::_displayGroup>("_displayGroup", "ZKDisplayGroup");

ZKFileType* ZKBugReportController::getCrashLogFileType() {
    // The type is made at the first call and shared from then on, so the save panel gets the same
    // object that was registered.
    static ZKFileType* const type =
        ZKNewFileType("BugReport Windows CrashLog"_zk, "com.tarvinox.bugreportwincrashlog"_zk, {"dmp"_zk});
    return type;
}

void ZKBugReportController::loadView() {
    loadViewFromUserInterface("ZKBugReportController"_zk, ZKNew<ZKDictionary>());
    ZKAssert(_displayGroup);
}

ZKBugReport* ZKBugReportController::getReport() {
    return ZKCast<ZKBugReport>(_displayGroup ? _displayGroup->getSelectedObject() : nullptr);
}

void ZKBugReportController::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    // Names are compared one by one, and an action without a name goes to the base class like an
    // unknown one.
    if (name && name->isEqualToCString("loadCrashLog"))
        loadCrashLog();
    else if (name && name->isEqualToCString("saveWinCrashLog"))
        saveWinCrashLog();
    else
        Inherited::performAction(action);
}

bool ZKBugReportController::validateAction(ZKString* actionName) {
    if (actionName->isEqualToCString("loadCrashLog"))
        return getReport();
    // Loading needs just a selected report, while saving also needs the bytes that loading, or the
    // report's file, has brought.
    if (actionName->isEqualToCString("saveWinCrashLog"))
        return getReport() && getReport()->getWinCrashLog();
    return Inherited::validateAction(actionName);
}

void ZKBugReportController::loadCrashLog() {
    ZKBugReport* report = getReport();
    if (!report)
        return;
    report->loadCrashData();
    // The report sets its field directly and not through the form, so the form must be told to
    // show the text again.
    _displayGroup->redisplayForKeyPath("crashLog"_zk);
}

void ZKBugReportController::saveWinCrashLog() {
    // A reference of its own keeps the data alive while the panel is open, even if the report gets
    // other data meanwhile.
    const ZKRef<ZKData> crashLog = getReport() ? getReport()->getWinCrashLog() : nullptr;
    if (!crashLog)
        return;
    ZKApplication* application = ZKApplication::getApplication();
    const ZKRef<ZKFilePath> path = application->runSavePanel(nullptr, ZKList::createWithObjects(getCrashLogFileType()));
    // No path means that nothing was chosen, which ends quietly; an alert appears only when
    // writing fails.
    if (path && !crashLog->writeToFile(path))
        application->runAlertPanel(ZKLocalizedString("Save", "Application"),
                                   ZKExplainWritingFailure(ZKString::createWithFormatString(
                                                               ZKLocalizedString("Saving %s failed.", "Application"),
                                                               path->getLastPathComponent()),
                                                           path));
}
