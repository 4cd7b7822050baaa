/*
 * Carries out the application's commands for reports and checklists, and finds out at the start
 * whether an earlier run crashed. New and opened reports alike are put into a document that is
 * then added to the application. ZKReportLastCrash raises a flag in the preferences and an exit
 * handler lowers it again through ZKExpectEnd, so a flag that is still up at the next start tells
 * of a run that was cut off. ZKRegisterReportActions has to come before ZKReportLastCrash, which
 * performs one of the actions by its name.
 */
#include "Common/Application/Reports/ZKReportCommands.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklist.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapterTemplate.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistDocument.h"
#include "Common/Application/Reports/ZKBetaChecklistEnvironmentController.h"
#include "Common/Application/Reports/ZKBugReport.h"
#include "Common/Application/Reports/ZKBugReportController.h"
#include "Common/Application/Reports/ZKBugReportDocument.h"
#include "Common/Application/Reports/ZKBugReportWindowController.h"
#include "Common/Application/Reports/ZKReportArchive.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Platform/SharedObjects.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKBusyCursor.h"

namespace {

ZKString* getHelpText() {
    return ZKLocalizedString("This is the place to tell us of a problem, or of a wish.\nPlease save the report, and "
                             "send the file to bugreport@tarvinox.example.",
                             "Application");
}

ZKString* getCrashText() {
    return ZKLocalizedString(
        "Last time the\napplication is not\ncorrectly terminated.\nPlease fillout this bug report!", "Application");
}

// -- Reports

void openNewReport(ZKApplication* application, ZKBugReport* report, ZKString* text) {
    // Each new report gets its description here, whichever command made it, before the form shows
    // it.
    report->collectSystemDescription();
    const ZKRef<ZKBugReportDocument> document = ZKNew<ZKBugReportDocument>();
    document->setReport(report);
    application->addDocument(document);
    // A new document has no window controllers until makeWindowControllers has run, so the
    // controller is looked for after the document was added. If there is none, the text is left
    // out.
    if (auto* controller = document->getWindowControllers()->getFirstObject<ZKBugReportWindowController>())
        controller->setText(text);
}

void makeReport(ZKApplication& application) {
    const ZKBusyCursor cursor;
    openNewReport(&application, ZKNew<ZKBugReport>(), getHelpText());
}

bool hasNewCrashRecord = false; ///< since the last runs

void makeReportWithCrashLog(ZKApplication& application) {
    const ZKBusyCursor cursor;
    const ZKRef<ZKBugReport> report = ZKNew<ZKBugReport>();
    // The crash report file is attached only if ZKReportLastCrash found it to be new. The call
    // stacks come from the log in either case.
    report->loadCrashData(hasNewCrashRecord);
    openNewReport(&application, report, getCrashText());
}

// -- Files

/// Where the user has saved the last one, if that is still there.
ZKFilePath* getLastFolder(ZKString* key) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* text = ZKCast<ZKString>(preferences ? preferences->getObjectForKey(key) : nullptr);
    ZKFilePath* path = text ? ZKFilePath::createWithPosixPath(text) : nullptr;
    // A first use, a value that is no string, and a file that has been moved or deleted all give
    // null, even if the old folder still exists.
    return path && path->isFile() ? path->getDirectory() : nullptr;
}

void openFile(ZKApplication* application, ZKFilePath* path, ZKDocument* document) {
    // A document that fails to read its file isn't added, so no empty window is left behind the
    // alert.
    if (document->readFromFile(path))
        application->addDocument(document);
    else
        application->runAlertPanel(
            ZKLocalizedString("Open", "Application"),
            ZKString::createWithFormatString(ZKLocalizedString("Reading %s failed.", "Application"),
                                             path->getLastPathComponent()));
}

template <class Document>
void openFiles(ZKApplication& application, ZKFileType* type, ZKString* lastPathKey) {
    const ZKRef<ZKList> paths = ZKList::createWithList(
        application.runOpenPanel(getLastFolder(lastPathKey), ZKList::createWithObjects(type), false, true));
    // The busy cursor starts after the panel has closed and lasts until the function returns.
    const ZKBusyCursor cursor;
    // Each file gets a document of its own, and one that fails doesn't keep the rest from being
    // opened.
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
        openFile(&application, path, ZKNew<Document>());
}

void openReports(ZKApplication& application) {
    openFiles<ZKBugReportDocument>(application, ZKBugReportDocument::getBugReportFileType(), "lastSavedBugReport"_zk);
}

void openChecklists(ZKApplication& application) {
    openFiles<ZKBetaChecklistDocument>(application, ZKBetaChecklistDocument::getBetaChecklistFileType(),
                                       "lastSavedBetaCheckList"_zk);
}

// -- Checklists

ZKRef<ZKBetaChecklistChapterTemplate> readChecklistTemplate() {
    ZKFilePath* path = ZKBugReportWindowController::getChecklistTemplatePath();
    ZKData* archive = path && path->isFile() ? ZKData::createWithContentsOfFile(path) : nullptr;
    // Both classes must be allowed, since a chapter template holds line templates. A missing file
    // passes as a null archive and comes back as null.
    return ZKCast<ZKBetaChecklistChapterTemplate>(ZKReadReportArchive(
        archive, ZKList::createWithObjects("ZKBetaChecklistChapterTemplate"_zk, "ZKBetaChecklistLineTemplate"_zk)));
}

/// Null where there is no template.
ZKRef<ZKBetaChecklistDocument> openNewChecklist(ZKApplication& application) {
    const ZKBusyCursor cursor;
    const ZKRef<ZKBetaChecklistChapterTemplate> checklistTemplate = readChecklistTemplate();
    if (!checklistTemplate)
        return nullptr;
    const ZKRef<ZKBetaChecklist> checklist = ZKNew<ZKBetaChecklist>();
    // The checklist takes its content from the template before the document gets it, so the window
    // has something to show from the beginning.
    checklist->initWithTemplate(checklistTemplate);
    ZKRef<ZKBetaChecklistDocument> document = ZKNew<ZKBetaChecklistDocument>();
    document->setChecklist(checklist);
    application.addDocument(document);
    return document;
}

void makeChecklist(ZKApplication& application) {
    // The busy cursor of openNewChecklist has ended by the time the save panel appears. Without a
    // template the command does nothing.
    if (const ZKRef<ZKBetaChecklistDocument> document = openNewChecklist(application))
        document->saveAs();
}

void showEnvironment(ZKApplication&) {
    // One controller serves all calls. It is detached from its reference and so lives until the
    // process ends, and asking again shows the same window.
    static ZKBetaChecklistEnvironmentController* const controller =
        ZKNew<ZKBetaChecklistEnvironmentController>().detach();
    controller->showWindow();
}

} // namespace

void ZKRegisterReportFileTypes() {
    for (ZKFileType* type :
         {ZKBugReportDocument::getBugReportFileType(), ZKBugReportController::getCrashLogFileType(),
          ZKBetaChecklistDocument::getBetaChecklistFileType(), ZKBetaChecklistDocument::getTemplateFileType()})
        ZKFileType::registerFileType(type);
}

void ZKRegisterReportActions() {
    ZKActionTable<ZKApplication>& actions = ZKApplication::getActions();
    actions.add({"newBugReport", makeReport, ZKAlways});
    // ZKReportLastCrash performs this action by name, so the two spellings must stay the same.
    actions.add({"newBugReportWithCrashLog", makeReportWithCrashLog});
    actions.add({"openBugReport", openReports, ZKAlways});
    actions.add({"newBetaCheckList", makeChecklist, ZKAlways});
    actions.add({"openBetaCheckList", openChecklists, ZKAlways});
    actions.add({"openBetaCheckListEnvironment", showEnvironment, ZKAlways});
}

// -- Crashes

namespace {

/// Whether a run has crashed since this was last asked. Dates only tell one record from the next: clocks are set back.
/// The settings of earlier versions have no date, and the record may be old.
bool takeNewCrashRecord(ZKPreferences* preferences) {
    ZKString* key = "dateOfCrashRecord"_zk;
    ZKFilePath* path = ZKGetCrashReportPath();
    // A missing crash report gives a null date, which can't count as a new record.
    ZKDate* date = path && path->isFile() ? path->getModificationDate() : nullptr;
    // The old date is held by a reference because the next statement may replace it in the
    // preferences.
    const ZKRef<ZKObject> lastDate = preferences->getObjectForKey(key);
    // Without a record the date of second 0 is stored, so that the key exists from now on. If a
    // record dated 500 turns up later, it differs from 0 and is new; at the following start 500
    // equals 500 and it is old.
    preferences->setObjectForKeyIfChanged(date ? date : ZKDate::createWithTimeIntervalSince1970(0), key);
    // Any difference counts, also an earlier date. If no date was ever stored, the crash flag
    // decides whether the record belongs to the last run.
    return date && (lastDate ? !date->isEqual(lastDate) : SXSettings::hasCrashed.get());
}

bool holdsCrashFlag = false; ///< and not another run that began before this one

void endRun(void*) {
    // After a fatal error the flag stays up, though the exit handlers run, and the next start
    // finds it.
    if (!ZKHasFatalError())
        ZKExpectEnd(true);
}

} // namespace

void ZKExpectEnd(bool isExpected) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // A run that doesn't hold the flag must leave it alone, for it describes another run.
    if (!holdsCrashFlag || !preferences)
        return;
    // The setting is the opposite of the argument: ZKExpectEnd(false) raises the flag while the
    // program works, ZKExpectEnd(true) lowers it for a proper end.
    SXSettings::hasCrashed.set(!isExpected);
    // Saved at once, because a process that is killed gets no later chance to do so.
    preferences->save();
}

void ZKReportLastCrash() {
    // While another one runs, the flag is up for that one.
    static auto& run = *new platform::SharedBlock(platform::SharedBlock::open("Sonoptic runs", 1));
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // If the shared block already exists, another run is active. This one then returns with
    // holdsCrashFlag still false, so its later calls of ZKExpectEnd change nothing.
    if (!run.isNew() || !preferences)
        return;
    // Reads it anew: the last one may have ended just now.
    preferences->getStoredObjectForKey(SXSettings::hasCrashed.getKey());
    // Comes before the flag is raised for this run, since it may have to read the flag that the
    // last run left.
    hasNewCrashRecord = takeNewCrashRecord(preferences);
    // The answer is kept in a variable because ZKExpectEnd(false) is about to overwrite the
    // setting with the state of this run.
    const bool hasCrashed = hasNewCrashRecord || SXSettings::hasCrashed.get(); // who is killed leaves no record
    // ZKExpectEnd returns early without this, so it has to be set first.
    holdsCrashFlag = true;
    ZKExpectEnd(false);
    // Lowers the flag when the process exits in the ordinary way; a killed process doesn't get
    // here and leaves it up.
    ZKTask::getCurrentTask()->addExitHandler(endRun, nullptr);
    // The setting switches off just the report. The flag and the date of the record are kept up to
    // date regardless.
    if (hasCrashed && SXSettings::reportsCrashes.get())
        ZKApplication::getApplication()->performAction(ZKAction::actionWithName("newBugReportWithCrashLog"_zk));
}
