/*
 * Keeps one checklist as a document, with the root object of its display group as the only
 * reference to it here. Reading checks the archive and restores the owners before the checklist is
 * taken over; writing first brings the data on computer and program up to date, then archives the
 * whole tree. The editing context is made in initObject() and must exist before setChecklist() is
 * called.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklistDocument.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklist.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistController.h"
#include "Common/Application/Reports/ZKReportArchive.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(ZKBetaChecklistDocument);

ZKFileType* ZKBetaChecklistDocument::getBetaChecklistFileType() {
    // Made at the first call and then kept, so that all callers get the same object.
    static ZKFileType* const type =
        ZKNewFileType("Beta Checklist File Format"_zk, "com.tarvinox.betachecklist"_zk, {"zkbc"_zk});
    return type;
}

ZKFileType* ZKBetaChecklistDocument::getTemplateFileType() {
    static ZKFileType* const type = ZKNewFileType("Beta Checklist File Template Format"_zk,
                                                  "com.tarvinox.betachecklisttemplate"_zk, {"bctemplate"_zk});
    return type;
}

void ZKBetaChecklistDocument::initObject() {
    Inherited::initObject();
    setEditingContext(ZKNew<ZKEditingContext>());
}

ZKBetaChecklist* ZKBetaChecklistDocument::getChecklist() {
    return ZKCast<ZKBetaChecklist>(getDisplayGroup()->getObject());
}

void ZKBetaChecklistDocument::setChecklist(ZKBetaChecklist* checklist) {
    // The objects of the checklist before must leave the context first, or it would go on
    // following them beside the new ones.
    getEditingContext()->unregisterAllObjects();
    getDisplayGroup()->setObject(checklist);
    getEditingContext()->insertObjectIfNeeded(checklist);
}

void ZKBetaChecklistDocument::makeWindowControllers() {
    // A further call adds no second window.
    if (getWindowControllers()->getCount() == 0)
        addWindowController(ZKNew<ZKBetaChecklistController>());
}

// -- Its file

bool ZKBetaChecklistDocument::readFromFile(ZKFilePath* path) {
    const ZKRef<ZKBetaChecklist> checklist = ZKCast<ZKBetaChecklist>(
        ZKReadReportArchive(ZKData::createWithContentsOfFile(path),
                            ZKList::createWithObjects("ZKBetaChecklist"_zk, "ZKBetaChecklistItem"_zk,
                                                      "ZKBetaChecklistState"_zk, "ZKBugReport"_zk)));
    // Checked before anything is set, so that a file that can't be used leaves the document with
    // the checklist and path it had.
    if (!checklist || !checklist->restoreOwners())
        return false;
    setChecklist(checklist);
    setFilePath(path);
    return true;
}

bool ZKBetaChecklistDocument::writeCopyToFile(ZKFilePath* path) {
    ZKBetaChecklist* checklist = getChecklist();
    // Both come before the archiver, which writes what the checklist holds at that moment.
    checklist->updateSystemDescription();
    checklist->updateApplicationData();
    return ZKNew<ZKKeyValueArchiver>()->writeRootObjectToFile(checklist, path);
}

bool ZKBetaChecklistDocument::writeToFile(ZKFilePath* path) {
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(path->getPosixPath(), "lastSavedBetaCheckList"_zk);
    // After a failure the path and the undo history stay as they were.
    if (!writeCopyToFile(path))
        return false;
    setFilePath(path);
    clearUndoHistory();
    return true;
}

ZKFilePath* ZKBetaChecklistDocument::getProposedFilePath() {
    if (getFilePath())
        return getFilePath();
    ZKString* name = getChecklist() ? getChecklist()->getDefaultFileName() : nullptr;
    // With no default name and the extension "zkbc" this gives "Checklist.zkbc".
    name = ZKString::createWithFormat("%@.%@", name ? name : "Checklist"_zk, getFileType()->getExtension());
    return ZKFilePath::getHomeDirectory()->getPathToFileWithName(ZKFilePath::createFileNameFromString(name));
}

bool ZKBetaChecklistDocument::isDocumentEdited() {
    // Without a file there is something to save even if nothing was changed; the controller's save
    // command relies on that.
    return isEditing() || !getFilePath() || Inherited::isDocumentEdited();
}
