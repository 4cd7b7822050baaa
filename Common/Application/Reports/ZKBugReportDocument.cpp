/*
 * Keeps one problem report as the object of a document and moves it to and from a compressed
 * archive. Reading decodes the archive, puts the report into the display group and the editing
 * context, and takes over the path at the end. Saving goes through writeCopyToFile and then marks
 * the document as unedited by clearing the undo history.
 */
#include "Common/Application/Reports/ZKBugReportDocument.h"

#include "Common/Application/Reports/ZKBugReport.h"
#include "Common/Application/Reports/ZKBugReportWindowController.h"
#include "Common/Application/Reports/ZKReportArchive.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(ZKBugReportDocument);

ZKFileType* ZKBugReportDocument::getBugReportFileType() {
    static ZKFileType* const type = ZKNewFileType("BugReport File Format"_zk, "com.tarvinox.bugreport"_zk, {"zkbr"_zk});
    return type;
}

void ZKBugReportDocument::initObject() {
    Inherited::initObject();
    setEditingContext(ZKNew<ZKEditingContext>());
}

ZKBugReport* ZKBugReportDocument::getReport() { return ZKCast<ZKBugReport>(getDisplayGroup()->getObject()); }

void ZKBugReportDocument::setReport(ZKBugReport* report) {
    // The objects of the previous report leave the editing context before the new one enters, so
    // that the context follows one report at a time.
    getEditingContext()->unregisterAllObjects();
    getDisplayGroup()->setObject(report);
    getEditingContext()->insertObjectIfNeeded(report);
}

void ZKBugReportDocument::makeWindowControllers() {
    // A second call adds no second window.
    if (getWindowControllers()->getCount() == 0)
        addWindowController(ZKNew<ZKBugReportWindowController>());
}

// -- Its file

bool ZKBugReportDocument::readFromFile(ZKFilePath* path) {
    const ZKRef<ZKBugReport> report = ZKCast<ZKBugReport>(
        ZKReadReportArchive(ZKData::createWithContentsOfFile(path), ZKList::createWithObjects("ZKBugReport"_zk)));
    // A file that can't be decoded, or whose root is no report, leaves the document with its
    // present report and path.
    if (!report)
        return false;
    report->setOwner(nullptr); // it has not come along
    setReport(report);
    setFilePath(path);
    return true;
}

bool ZKBugReportDocument::writeCopyToFile(ZKFilePath* path) {
    // The path and the undo history stay untouched here, so a copy doesn't count as saving the
    // document.
    const ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    archiver->setCompressor(ZKCompressor::getCompressorForName("ZKBzip2Compressor"_zk));
    ZKData* data = archiver->getDataForRootObject(getReport());
    return data && data->writeToFile(path);
}

bool ZKBugReportDocument::writeToFile(ZKFilePath* path) {
    // The command that opens reports starts in the folder of this path, as long as the file is
    // there.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(path->getPosixPath(), "lastSavedBugReport"_zk);
    if (!writeCopyToFile(path))
        return false;
    setFilePath(path);
    // isDocumentEdited takes anything that can be undone for a change, so a saved document would
    // still count as edited without this.
    clearUndoHistory();
    return true;
}

ZKFilePath* ZKBugReportDocument::getProposedFilePath() {
    if (getFilePath())
        return getFilePath();
    ZKString* computer = ZKGetComputerName();
    // The name holds the computer, the date and the time to the minute, as in Studio_, eight
    // digits, an underscore, four digits and .zkbr. Two proposals within the same minute therefore
    // get the same name.
    ZKString* name = ZKString::createWithFormat("%@_%@.%@", computer ? computer : "Report"_zk,
                                                ZKNew<ZKDate>()->getStringWithFormat("%Y%m%d_%H%M"_zk),
                                                getFileType()->getExtension());
    return ZKFilePath::getHomeDirectory()->getPathToFileWithName(ZKFilePath::createFileNameFromString(name));
}

bool ZKBugReportDocument::isDocumentEdited() {
    // An entry still being typed has no undo step yet, which is why isEditing is asked as well.
    return Inherited::isDocumentEdited() || isEditing() || getUndoManager()->canUndo();
}
