// The documents that are open, and how they are opened.

#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKBusyCursor.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Windows/ZKTypedText.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

// Goes from the main window through its controller to the document. The result is null if there is
// no main window, if it has no controller, or if the controller has no document, so callers have
// to check it.
ZKDocument* ZKApplication::getKeyDocument() const {
    ZKViewController* controller = _mainWindow ? _mainWindow->getWindowController() : nullptr;
    return controller ? controller->getDocument() : nullptr;
}

// -- The list

ZKDocument* ZKApplication::getDocumentAtIndex(int32_t index) const {
    return _documents->getObjectAtIndex<ZKDocument>(index);
}

// The document enters the list first, then gets its windows, and only when they are shown is it
// told so and noted for scripts. Code called on the way can therefore already find it in the list.
void ZKApplication::addDocument(ZKDocument* aDocument) {
    ZKAssertNamed(aDocument, "aDocument != 0");
    // Compares identity, so the same object may not be added twice, while two documents of the
    // same kind may stand side by side.
    ZKAssertNamed(!_documents->containsObjectIdenticalTo(aDocument), "containsDoc == 0");
    // Held for the whole method, as showing the windows runs other code that might take the
    // document out of the list again.
    const ZKRef<ZKDocument> document = aDocument;
    _documents->addObject(aDocument);
    document->documentWillBeAdded();
    // A document that already has window controllers keeps them, and no second set is made.
    if (document->getWindowControllers()->getCount() == 0)
        document->makeWindowControllers();
    // Goes through a copy of the list, so a controller that comes or goes while a window is being
    // shown doesn't disturb the loop.
    for (ZKViewController* controller :
         ZKEach<ZKViewController>(ZKList::createWithList(document->getWindowControllers())))
        controller->showWindow();
    document->didShowWindows();
    ZKActionQueue::noteOpenedDocument(document);
}

void ZKApplication::removeDocument(ZKDocument* aDocument) {
    ZKAssertNamed(aDocument, "aDocument != 0");
    // The removal stands outside the assertion, so it takes place whatever becomes of the check
    // that follows.
    const bool wasThere = _documents->removeObjectIfPresent(aDocument);
    ZKAssertNamed(wasThere, "containsDoc == 1");
}

// -- Opening

ZKDocument* ZKApplication::createNewDocument() {
    // Null is a valid answer to both callers: newDocument() then adds nothing, and
    // createDocumentFromFile() reports that nothing was opened.
    ZKLog("ZKApplication::createNewDocument() should be implemented by a concrete subclass");
    return nullptr;
}

// The document is only made and read here. It is not yet in the list, and the caller has to pass
// it to addDocument().
ZKDocument* ZKApplication::createDocumentFromFile(ZKFilePath* path) {
    ZKDocument* document = createNewDocument();
    return document && document->openFile(path) ? document : nullptr;
}

// Of the very path: another path to the same file is another document.
ZKDocument* ZKApplication::getDocumentForFilePath(ZKFilePath* path) {
    // The pointers are compared, not the text of the paths. A document that has no file yet has a
    // null path, so the path passed in must not be null, or such a document would be taken for the
    // one sought.
    for (int32_t index = 0; index < _documents->getCount(); ++index)
        if (getDocumentAtIndex(index)->getFilePath() == path)
            return getDocumentAtIndex(index);
    return nullptr;
}

void ZKApplication::newDocument() {
    if (ZKDocument* document = createNewDocument())
        addDocument(document);
}

namespace {

// Asks the disk: the path may remember a file that has been deleted since.
bool isThere(ZKFilePath* path) {
    if (auto* pathOnDisk = ZKCast<ZKWindowsFilePath>(path))
        return platform::fileInfo(pathOnDisk->getPlatformPath()).has_value();
    return path->isFile() || path->isDirectory();
}

// Somebody else may have saved it since. What the user has changed himself stays, and he is asked when he saves it.
void showPresentFile(ZKDocument* document) {
    if (!document->allowsUndo()) // while he records into it
        return;
    // Must come before the question whether the document is edited. Changes not yet gathered would
    // otherwise go unnoticed, and revert() would throw them away.
    document->gatherChanges();
    // Three things have to hold: unedited, changed on disk, and still there. An edited document
    // keeps the user's work, and one whose file has been deleted keeps its contents, as there is
    // nothing to read in their place.
    if (!document->isDocumentEdited() && document->hasFileChanged() && !document->isFileMissing())
        document->revert();
}

} // namespace

bool ZKApplication::openDocumentWithFilePath(ZKFilePath* path) {
    // An open document is found before the disk is asked, so it can be brought to the front even
    // if its file is gone. The reference holds it through a possible revert.
    if (const ZKRef<ZKDocument> document = getDocumentForFilePath(path)) {
        showPresentFile(document);
        document->showWindows();
        // For a script, a document that was already open counts as opened as well.
        ZKActionQueue::noteOpenedDocument(document);
        return true;
    }
    if (!isThere(path)) {
        runAlertPanel(ZKLocalizedString("Open", "Application"),
                      ZKString::createWithFormatString(ZKLocalizedString("%@ is not there any more.", "Application"),
                                                       path->getLastPathComponent()));
        return false;
    }
    // Begins only after the alert above, so the user isn't shown a busy cursor while he has to
    // answer. It lasts until the method returns, and so covers both the reading and the showing of
    // the windows.
    const ZKBusyCursor cursor;
    ZKDocument* document = createDocumentFromFile(path);
    if (!document)
        return false;
    addDocument(document);
    // Noted last, so a path that is missing or could not be read doesn't get into the recent
    // documents.
    noteRecentDocument(path);
    return true;
}

void ZKApplication::chooseAndOpenDocuments() {
    ZKList* fileTypes = getDocumentFileTypes();
    ZKAssertNamed(fileTypes, "fileTypes != 0");
    const ZKRef<ZKList> paths = runOpenPanel(nullptr, fileTypes, false, true);
    const ZKBusyCursor cursor;
    // The result is not looked at: a file that is gone gets its alert, and the remaining ones are
    // still tried.
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
        openDocumentWithFilePath(path);
}

// -- Types of files

ZKFileType* ZKApplication::getHTMLFileType() {
    // Made once, at the first call, so the localized name stays as it was then and each caller
    // gets the same object.
    static ZKFileType* const type = ZKNewFileType(ZKLocalizedString("HTML", "Application"), "global.sgml.html"_zk,
                                                  {"html"_zk, "htm"_zk}, {"HTML"_zk});
    return type;
}

ZKFileType* ZKApplication::getXMLFileType() {
    // The blank in "XML " fills it up to four characters, the length of "HTML" and "TEXT" in the
    // other two types.
    static ZKFileType* const type =
        ZKNewFileType(ZKLocalizedString("XML", "Application"), "global.sgml.xml"_zk, {"xml"_zk}, {"XML "_zk});
    return type;
}

ZKFileType* ZKApplication::getTextFileType() {
    static ZKFileType* const type =
        ZKNewFileType(ZKLocalizedString("Text", "Application"), "global.text"_zk, {"txt"_zk}, {"TEXT"_zk});
    return type;
}

// -- What documents ask the user

int32_t ZKApplication::askSaveChanges(ZKDocument* document) {
    // What is still being typed has to reach the document first, then its changes are gathered,
    // and only then does isDocumentEdited() give the full answer.
    ZKTakeTypedText(getKeyWindow());
    document->gatherChanges();
    // Without changes there is nothing to ask, and Discard lets reviewDocuments() go on without
    // saving.
    if (!document->isDocumentEdited())
        return Discard;
    ZKFilePath* path = document->getFilePath();
    ZKString* message = path ? ZKString::createWithFormatString(ZKLocalizedString("%s has changes.", "Application"),
                                                                path->getLastPathComponent())
                             : ZKLocalizedString("Document has changes.", "Application");
    // The panel's answer is returned as it is, and reviewDocuments() compares it with Save and
    // Discard. The order of the buttons and the values of those constants belong together.
    return runAlertPanel(ZKLocalizedString("Close", "Application"), message, ZKLocalizedString("Save", "Application"),
                         ZKLocalizedString("Cancel", "Application"), ZKLocalizedString("Discard", "Application"));
}

int32_t ZKApplication::askRevert(ZKDocument* document) {
    const bool isEdited = document->isDocumentEdited();
    // Two cases are told apart: with changes but nothing to go back to, they are kept by
    // cancelling; without changes there is simply nothing to do.
    if (!document->canRevert())
        return isEdited ? CancelReverting : NothingToRevert;
    if (!isEdited)
        return Revert; // to what somebody else has saved
    ZKString* format = ZKLocalizedString("Do you want to revert to the most recently saved version of %@? Your changes "
                                         "will be lost.",
                                         "Application");
    return runAlertPanel(ZKLocalizedString("Revert", "Application"),
                         ZKString::createWithFormatString(format, document->getFilePath()->getLastPathComponent()),
                         ZKLocalizedString("Revert", "Application"), ZKLocalizedString("Cancel", "Application"));
}

int32_t ZKApplication::askQuit() {
    ZKTakeTypedText(getKeyWindow());
    bool isEdited = false;
    // The loop doesn't stop at the first edited document. If the first of three is edited, the
    // other two are no longer asked about it, but their changes are still gathered.
    for (int32_t index = 0; index < _documents->getCount(); ++index) {
        getDocumentAtIndex(index)->gatherChanges();
        isEdited = isEdited || getDocumentAtIndex(index)->isDocumentEdited();
    }
    // terminate() takes this answer as leave to go on, so the user sees no alert when there is
    // nothing to lose.
    if (!isEdited)
        return QuitAnyway;
    // One question for all documents together. Only if the user wants to see them does terminate()
    // have reviewDocuments() ask about them one by one.
    return runAlertPanel(ZKLocalizedString("Quit", "Application"),
                         ZKLocalizedString("At least one document has unsaved changes.", "Application"),
                         ZKLocalizedString("Show", "Application"), ZKLocalizedString("Cancel", "Application"),
                         ZKLocalizedString("Discard", "Application"));
}
