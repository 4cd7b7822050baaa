/*
 * Carries an open document through saving, rescue copies, reverting, undo, windows and menu
 * actions. Most decisions about the file compare versions: one is remembered when it is read or
 * written, and is held against the disk before anything is replaced. Saving goes through
 * saveToFile, which gathers pending edits, writes, and ends in didSave. When the disk of an
 * existing file doesn't answer, the changes go to a copy elsewhere, which later saves renew.
 * Subclasses supply reading and writing, and whether there is something to save follows from the
 * undo manager together with _differsFromFile.
 */
#include "ZKUserInterface/Documents/ZKDocument.h"

#include "Platform/Files.h"
#include "Platform/Shell.h"
#include "Platform/Storing.h"
#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/Runtime/ZKCaughtException.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKBusyCursor.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKDocument);

namespace {

// For code that can't go on without an application. windowControllerDidClose asks ZKApplication
// itself, because it accepts null.
ZKApplication* getApplication() {
    ZKApplication* application = ZKApplication::getApplication();
    ZKAssertNamed(application, "ZKApplication::getApplication()");
    return application;
}

// With ZKPostNow the observers have run when this returns, and isSavingDenied depends on that: it
// reads their answers in the next statement.
void post(const char* name, ZKDocument* document, ZKObject* userInfo, ZKPostStyle style) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(ZKString::createStaticWithConstCString(name), document,
                                                               userInfo, style);
}

// The message is looked up with its placeholder still in it, so one translation serves every file
// name. A path without a last component gives an empty name.
ZKString* formatMessage(const char* message, ZKFilePath* path) {
    ZKString* name = path->getLastPathComponent();
    return ZKString::createWithFormatString(ZKLocalizedString(message, "Application"), name ? name : ""_zk);
}

} // namespace

// -- What a subclass says

bool ZKDocument::readFromFile(ZKFilePath* path) { return false; }

// Both writeFileItself and writeCopyToFile lead here unless they are overridden, so a subclass
// without its own version can neither save nor keep a copy.
bool ZKDocument::writeToFile(ZKFilePath* path) { return false; }

void ZKDocument::makeWindowControllers() {
    ZKLog("ZKDocument::makeWindowControllers() should be implemented by a concrete subclass");
}

ZKFileType* ZKDocument::getFileType() { return ZKApplication::getTextFileType(); }

// Built on getFileType, so a subclass with a single type needs to override that one only.
ZKList* ZKDocument::getFileTypes() { return ZKList::createWithObjects(getFileType()); }

// What was recorded while the document was being opened is no step that the user could take back.
void ZKDocument::didShowWindows() { clearUndoHistory(); }

// -- Its file

void ZKDocument::setFilePath(ZKFilePath* path) {
    // The path comes first: rememberRights asks getFilePathOfChanges, which answers with _filePath
    // unless a subclass overrides it.
    _filePath = path;
    _fileVersion = ZKGetFileVersion(path);
    rememberRights();
}

// Without a file the rights go back to the default ones. They are read here, ahead of need,
// because createFileForCopy uses them when the file itself can't be looked at.
void ZKDocument::rememberRights() {
    ZKFilePath* changed = getFilePathOfChanges();
    _rights = changed ? platform::fileRights(changed->getPosixPath()->getUTF8String()) : platform::FileRights();
}

// Somebody may save it while it is read.
bool ZKDocument::openFile(ZKFilePath* path) {
    // Taken before reading. If another program saves in the meantime, the remembered version is
    // the older one, and hasFileChanged notices the difference; a version taken afterwards would
    // hide it.
    const std::optional<platform::FileVersion> version = ZKGetFileVersion(path);
    const bool isRead = readFromFile(path);
    // This replaces the version that setFilePath took during the reading. A document that did not
    // keep this path, since it was read as a new one, gets no version from it.
    if (isRead && _filePath == path)
        _fileVersion = version;
    return isRead;
}

// -- Saving

bool ZKDocument::save() {
    if (!_filePath)
        return saveToChosenFile();
    if (isKeptFromLostDisk())
        return false;
    // Holds the path by itself, because saveToFile exchanges _filePath while it works.
    const ZKRef<ZKFilePath> path = _filePath;
    // Without a remembered version the present one is the starting point, so there is a question
    // only if the file changes from here on. mayReplaceFile updates replaced to what the user
    // agreed to, and saveToFile goes on with that.
    FileVersion replaced = _fileVersion ? _fileVersion : ZKGetFileVersion(path);
    return mayReplaceFile(path, replaced) && saveToFile(path, replaced);
}

bool ZKDocument::saveAs() { return !isKeptFromLostDisk() && saveToChosenFile(); }

// Who saves looks at the present file, and at those that it uses, also to save it elsewhere.
bool ZKDocument::isKeptFromLostDisk() {
    // A function of its own, so that the busy cursor ends with the wait and doesn't last into the
    // alert. For a document without a file it isn't called at all.
    const auto doesDiskAnswer = [this] {
        const ZKBusyCursor cursor;
        return platform::doesDiskAnswer(getFolderOfChanges(), platform::longestAwakening);
    };
    if (!_filePath || doesDiskAnswer())
        return false;
    // Before the copy is written, or the latest edits would be missing from it.
    gatherChanges();
    ZKString* reason = formatMessage("%s is no longer where it was opened. Its disk may be missing.", _filePath);
    // The copy is written while this text is put together, so the alert can already say where it
    // is or that it failed. The true that follows makes save and saveAs give up.
    getApplication()->runAlertPanel(ZKLocalizedString("Save", "Application"),
                                    ZKString::createWithFormat("%@\n\n%@", reason, describeCopy(renewKeptCopy())));
    return true;
}

// The user may have gone on in it, or put something else there.
bool ZKDocument::isKeptCopyThere() const {
    // The version decides, not the path: didSave and revert reset the version and leave _keptCopy
    // as it is. A copy that was changed, removed or opened as a document no longer counts and is
    // not overwritten.
    return _keptCopyVersion && ZKGetFileVersion(_keptCopy) == _keptCopyVersion &&
           !getApplication()->getDocumentForFilePath(_keptCopy);
}

// Who saves again and again needs the last one only.
ZKFilePath* ZKDocument::renewKeptCopy() {
    // Stays false when the writing fails or raises, and then keepCopy makes a new file. Say
    // "Report (unsaved changes)" was kept at the first save: the second one overwrites it, but if
    // the user has opened it, the next copy in that folder becomes "Report (unsaved changes 2)".
    bool isRenewed = false;
    if (isKeptCopyThere())
        ZKCallWithoutRaising([&] { isRenewed = writeCopyToFile(_keptCopy); });
    if (!isRenewed)
        _keptCopy = keepCopy();
    // Read after the writing, so that the copy is recognised as unchanged next time.
    _keptCopyVersion = ZKGetFileVersion(_keptCopy);
    return _keptCopy;
}

bool ZKDocument::saveToChosenFile() {
    // Without a chosen path nothing is saved. The version is read after the panel has closed, so
    // saveToFile compares with the file as it was when the user had chosen it.
    const ZKRef<ZKFilePath> path = getApplication()->runSavePanel(getProposedFilePath(), getFileTypes());
    return path && saveToFile(path, ZKGetFileVersion(path));
}

bool ZKDocument::saveToFile(ZKFilePath* path, FileVersion replaced) {
    // Observers, panels and alerts run during the save; the reference keeps the document alive
    // until the end.
    const ZKRef<ZKDocument> self = this;
    if (isSavingDenied())
        return false;
    gatherChanges();
    // A failure here doesn't return at once, but goes on to the alert below. The replacement check
    // is then skipped, since nothing will be written.
    const bool canWrite = writeReferredFiles(path);
    if (canWrite && !mayReplaceFile(path, replaced)) // somebody else may have saved it meanwhile
        return false;
    // The document takes the new path before writing, so that writeFileItself and didSave find it
    // as their own. Unless isWritten becomes true, the former path comes back on leaving, also
    // when the writing raises.
    const ZKRef<ZKFilePath> formerPath = std::exchange(_filePath, path);
    bool isWritten = false;
    const ZKScopeExit end([&] {
        if (!isWritten)
            _filePath = formerPath;
    });
    isWritten = canWrite && writeFileItself(path);
    if (isWritten)
        didSave();
    else
        getApplication()->runAlertPanel(ZKLocalizedString("Save", "Application"),
                                        ZKExplainWritingFailure(formatMessage("Saving %s failed.", path), path));
    updateWindowsEditedState();
    return isWritten;
}

// A file that is gone counts as changed, too, since no version differs from the remembered one.
// Without a remembered version the answer is false.
bool ZKDocument::hasFileChanged() const { return _fileVersion && ZKGetFileVersion(_filePath) != _fileVersion; }

bool ZKDocument::isFileMissing() const { return _fileVersion && !ZKGetFileVersion(_filePath); }

namespace {

// Called only when the two versions differ, so at least one of them exists. Gone since: the first
// question, with Save. There before and now: the second, with Replace. Newly there: the third,
// also with Replace.
bool askToReplace(ZKFilePath* path, bool wasThere, bool isThere) {
    const char* question = !isThere   ? "%@ is no longer where it was opened. Its disk may be missing. Do you want to "
                                        "save it there all the same?"
                           : wasThere ? "%@ has been saved by somebody else since it was opened. Do you want to "
                                        "replace it? The other changes will be lost."
                                      : "%@ exists already. Do you want to replace it?";
    // The values follow the order in which the two buttons are passed below, and have to change
    // together with it.
    enum { Cancel, Save }; // what Return answers loses nothing
    return getApplication()->runAlertPanel(ZKLocalizedString("Save", "Application"),
                                           ZKString::createWithFormatString(ZKLocalizedString(question, "Application"),
                                                                            path->getLastPathComponent()),
                                           ZKLocalizedString("Cancel", "Application"),
                                           ZKLocalizedString(isThere ? "Replace" : "Save", "Application")) == Save;
}

} // namespace

// Asks once more about what has been saved while the user thought.
bool ZKDocument::mayReplaceFile(ZKFilePath* path, FileVersion& replaced) {
    // Say the document was read at version A and the file is now at B: the user is asked, and B
    // becomes the accepted version. If C is saved while the question is open, the loop asks again.
    // It ends when the file is what was last agreed to, and replaced hands that back to the
    // caller.
    for (FileVersion present = ZKGetFileVersion(path); present != replaced; present = ZKGetFileVersion(path)) {
        if (!askToReplace(path, replaced.has_value(), present.has_value()))
            return false;
        replaced = present;
    }
    return true;
}

// An observer may know a reason not to save now.
bool ZKDocument::isSavingDenied() {
    // Observers answer by putting the key into this dictionary. Its presence is enough; the value
    // isn't looked at.
    const ZKRef<ZKDictionary> answers = ZKNew<ZKDictionary>();
    post("ZKDocumentWillSaveNotification", this, answers, ZKPostNow);
    return answers->containsKey("ZKDocumentSaveDeniedKey"_zk);
}

void ZKDocument::didSave() {
    // Read again after writing, or the document's own save would look like somebody else's.
    _fileVersion = ZKGetFileVersion(_filePath);
    rememberRights();
    if (addsToRecentDocuments())
        getApplication()->noteRecentDocument(_filePath);
    updateWindowTitles();
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->markAsSaved();
    // The undo manager has just been marked as saved, so this flag alone keeps the document edited
    // when some referred files were not written.
    _differsFromFile = !areReferredFilesWritten();
    // The copy goes only when everything is saved and it is still as it was written here.
    // Otherwise it stays on the disk, and with the version reset below it is no longer renewed or
    // deleted from here.
    if (!_differsFromFile && isKeptCopyThere())
        _keptCopy->deleteFile();
    _keptCopyVersion.reset();
    post("ZKDocumentSaveStateChangedNotification", this, nullptr, ZKPostWhenIdle);
}

void ZKDocument::reportFailure(const char* title, const char* message) {
    getApplication()->runAlertPanel(ZKLocalizedString(title, "Application"), formatMessage(message, _filePath));
}

void ZKDocument::updateWindowTitles() {
    for (int32_t index = _windowControllers.getCount(); index-- > 0;)
        if (ZKWindow* window = _windowControllers[index]->getWindow())
            window->setDefaultTitle(_filePath);
}

// -- When nobody can be asked

/// Empty for a new document.
std::string ZKDocument::getFolderOfChanges() {
    const ZKRef<ZKFilePath> changed = getFilePathOfChanges();
    return changed ? changed->getDirectory()->getPosixPath()->getUTF8String() : std::string();
}

ZKRef<ZKList> ZKDocument::findThoseOnLostDisks(ZKList* documents, platform::Milliseconds longestWait) {
    std::vector<std::string> folders;
    // Every document adds one entry, a new one an empty string, so that the answers can be matched
    // to the documents by index.
    for (ZKDocument* document : ZKEach<ZKDocument>(documents))
        folders.push_back(document->getFolderOfChanges());
    const std::vector<bool> answers = platform::doDisksAnswer(folders, longestWait);
    ZKRef<ZKList> found = ZKNew<ZKList>();
    for (size_t index = 0; index < answers.size(); ++index)
        if (!answers[index])
            found->addObject(documents->getObjectAtIndex(static_cast<int32_t>(index)));
    return found;
}

ZKFilePath* ZKDocument::keepCopy() {
    constexpr platform::Milliseconds longestWait(2000); // there may be more documents to keep
    const ZKRef<ZKFilePath> changed = getFilePathOfChanges();
    // The disk is asked first, with a limit, because isFileMissing looks at the file and could
    // wait for a disk that is away.
    const bool isThere = changed && platform::doesDiskAnswer(getFolderOfChanges(), longestWait) && !isFileMissing();
    // Null when the file can't be looked at; createFileForCopy then uses the remembered rights.
    ZKFilePath* neighbour = isThere ? changed.get() : nullptr;
    ZKFilePath* copy = isThere ? keepCopyInFolder(changed->getDirectory(), neighbour) : nullptr;
    // Also reached when the document's own folder is there but takes no copy, for instance because
    // it can't be written to. The neighbour still decides who may read the copy.
    if (!copy)
        copy = keepCopyInFolder(ZKFilePath::getHomeDirectory(), neighbour);
    // The last resort, tried until one folder takes the copy. A used file serves as neighbour for
    // a new document only; otherwise the rights still follow the document's own file.
    for (ZKFilePath* path : ZKEach<ZKFilePath>(getUsedFilePaths()))
        if (!copy && ZKGetFileVersion(path))
            copy = keepCopyInFolder(path->getDirectory(), changed ? neighbour : path);
    return copy;
}

ZKString* ZKDocument::describeCopy(ZKFilePath* copy) {
    ZKFilePath* path = getFilePathOfChanges();
    ZKString* name = path ? path->getPosixPath() : "a new document"_zk;
    const auto textOf = [](const char* text) { return ZKLocalizedString(text, "Application"); };
    return copy ? ZKString::createWithFormatString(textOf("The unsaved changes of %@ are in %@."), name,
                                                   copy->getPosixPath())
                : ZKString::createWithFormatString(textOf("The unsaved changes of %@ could not be kept."), name);
}

ZKFilePath* ZKDocument::keepTemporaryCopy() {
    // The new folder stays with a copy in it, and is removed again when none could be written.
    const std::string folder = platform::makeTemporaryFolder();
    if (folder.empty())
        return nullptr;
    ZKFilePath* copy =
        keepCopyInFolder(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder)), nullptr);
    if (!copy)
        platform::removeFolder(folder);
    return copy;
}

// Who can't read the neighbour can't read the copy, nor who couldn't read the document's file when it was there.
ZKFilePath* ZKDocument::keepCopyInFolder(ZKFilePath* folder, ZKFilePath* neighbour) {
    // The file is created and its readers are limited while it is still empty, before any of the
    // user's work goes into it.
    ZKFilePath* copy = folder ? createFileForCopy(folder, neighbour) : nullptr;
    if (!copy)
        return nullptr;
    try {
        // A plain false and an exception end alike: the file is deleted and the caller may try
        // another folder.
        if (writeCopyToFile(copy))
            return copy;
    } catch (...) {
        ZKGetCaughtException()->log();
    }
    copy->deleteFile(); // an empty one would only seem to keep something
    return nullptr;
}

// Keeps a copy of a copy from gathering marks: "Report (unsaved changes)" and "Report (unsaved
// changes 2)" both give "Report". "Report (unsaved changes by me)" stays whole, as a letter comes
// before the bracket, and so does a name that begins with the mark, since nothing would be left of
// it. The mark has to match the names that createFileForCopy makes.
ZKString* ZKDocument::getNameBeforeCopy(ZKString* name) {
    constexpr std::string_view mark = " (unsaved changes";
    const std::string text = name->getUTF8String();
    const size_t start = text.rfind(mark);
    const bool isOfCopy = start != text.npos && start > 0 && text.ends_with(')') &&
                          text.find_first_not_of(" 0123456789", start + mark.size()) == text.size() - 1;
    return isOfCopy ? ZKString::createWithUTF8String(text.substr(0, start)) : name;
}

// An empty one that nobody else has: another program may keep its copy at the same moment. Null where none can be made.
ZKFilePath* ZKDocument::createFileForCopy(ZKFilePath* folder, ZKFilePath* neighbour) {
    constexpr int32_t mostCopies = 1000;
    ZKFilePath* changed = getFilePathOfChanges();
    ZKString* name =
        changed
            ? getNameBeforeCopy(ZKFilePath::createFileNameFromString(changed->getLastPathComponentWithoutExtension()))
            : ZKLocalizedString("Untitled", "Default Window Title");
    ZKString* extension = changed ? changed->getFileExtension() : getFileType()->getExtension();
    const std::string owner = neighbour ? neighbour->getPosixPath()->getUTF8String() : std::string();
    // Opening fails when the name is taken, so looking and creating are one step, and two programs
    // can't end up with the same file.
    const platform::OpenMode onlyNew{.write = true, .creation = platform::Creation::onlyNew};
    // The first copy has no number, the second has 2, and so on up to 1000.
    for (int32_t number = 1; number <= mostCopies; ++number) {
        ZKString* copyName = number == 1 ? ZKString::createWithFormat("%@ (unsaved changes)", name)
                                         : ZKString::createWithFormat("%@ (unsaved changes %d)", name, number);
        ZKFilePath* copy = folder->getPathToFileWithNameAndType(copyName, extension);
        if (const platform::File file = platform::File::open(copy->getPosixPath()->getUTF8String(), onlyNew)) {
            // The remembered rights stand in for a neighbour that can't be asked. A new document
            // has none to remember.
            if (changed && !neighbour)
                platform::giveRights(file.handle(), _rights);
            platform::limitReaders(file.handle(), owner);
            platform::shareFile(file.handle(), copy->getPosixPath()->getUTF8String());
            return copy;
        }
        // Opening failed though nothing has that name, so the name wasn't the obstacle and other
        // numbers wouldn't help. If something is there, the next number is tried.
        if (!copy->isFile() && !copy->isDirectory())
            return nullptr;
    }
    return nullptr;
}

// -- Reading the file again

bool ZKDocument::canRevert() {
    // This also decides whether the revert action is enabled, so the disk is asked only when the
    // document isn't edited, and just for a short wait. hasFileChanged comes last because it looks
    // at the file.
    return _filePath &&
           (isDocumentEdited() ||
            (allowsUndo() && ZKCanLookInto(_filePath->getDirectory(), platform::shortWait) && hasFileChanged()));
}

// The way back of earlier edits leads to the former objects, which stay when the file can't be read.
bool ZKDocument::revert() {
    const int32_t answer = getApplication()->askRevert(this);
    // Having nothing to revert counts as success, so revertDocument lets a script go on. After any
    // other refusal the answer is false.
    if (answer != ZKApplication::Revert)
        return answer == ZKApplication::NothingToRevert;
    // Checked before the observers hear of anything, so a missing file leaves the document
    // untouched.
    if (!ZKCanLookInto(_filePath->getDirectory()) || isFileMissing()) {
        reportFailure("Revert", "%s is no longer where it was opened. Its disk may be missing.");
        return false;
    }
    const ZKRef<ZKDocument> self = this;
    documentWillRevert();
    // Cleared before reading, so that readFromFile can set it again for a document that differs
    // from its file right away. The line after the reading keeps such a setting and adds the
    // failed case.
    _differsFromFile = false;
    const bool isRead = openFile(_filePath);
    if (isRead) {
        clearUndoHistory();
        _keptCopyVersion.reset(); // its changes are nowhere else
    }
    _differsFromFile = _differsFromFile || !isRead;
    // Announced after a failed reading, too, so that observers who prepared for the change can
    // finish.
    documentDidRevert();
    if (!isRead)
        reportFailure("Revert", "Reading %s failed.");
    updateEditedState();
    return isRead;
}

void ZKDocument::documentWillRevert() { post("ZKDocumentWillRevertNotification", this, nullptr, ZKPostNow); }

void ZKDocument::documentDidRevert() { post("ZKDocumentDidRevertNotification", this, nullptr, ZKPostNow); }

// -- Unsaved changes

ZKString* ZKDocument::getGatherChangesName() { return "ZKDocumentGatherChangesNotification"_zk; }

void ZKDocument::gatherChanges() {
    // Sent at once: callers go on to save, copy or undo right afterwards and need the changes
    // recorded by then.
    ZKNotificationCenter::getDefaultCenter()->postNotification(getGatherChangesName(), this, nullptr, ZKPostNow);
}

bool ZKDocument::isDocumentEdited() {
    ZKUndoManager* undoManager = getUndoManager();
    // Without an undo manager nobody can tell, so the document counts as edited.
    return _differsFromFile || !undoManager || undoManager->isEdited();
}

bool ZKDocument::isKnownToBeEdited() {
    ZKUndoManager* undoManager = getUndoManager();
    // Here a missing undo manager proves nothing, and the state from the last updateEditedState
    // counts instead.
    return _isEdited || _differsFromFile || (undoManager && undoManager->isEdited());
}

void ZKDocument::updateEditedState() {
    const bool isEdited = isDocumentEdited();
    // Stores the new state and compares it with the old one, so that the windows are told only
    // when it changes, not after each event.
    if (std::exchange(_isEdited, isEdited) != isEdited)
        updateWindowsEditedState();
}

bool ZKDocument::shouldCloseDocument(ZKViewController* windowController) {
    // While other windows remain, closing one loses nothing and needs no question.
    const bool isLastWindow = !windowController || _windowControllers.getCount() <= 1;
    if (!isLastWindow)
        return true;
    switch (getApplication()->askSaveChanges(this)) {
    // A save can succeed and leave something unsaved, such as referred files; the document then
    // stays open. Without an undo manager isDocumentEdited is true even after saving, so it isn't
    // asked, or the document could never be closed this way.
    case ZKApplication::Save: return save() && (!getUndoManager() || !isDocumentEdited());
    case ZKApplication::CancelSaving: return false;
    }
    return true;
}

// -- Undo

void ZKDocument::clearUndoHistory() {
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->removeAllActions();
}

void ZKDocument::undo() {
    // Pending input has to become a step first; otherwise the undo would take back the one before
    // it.
    gatherChanges();
    if (ZKUndoManager* undoManager = getUndoManager()) {
        undoManager->undo();
        updateWindowsEditedState();
    }
}

void ZKDocument::redo() {
    gatherChanges();
    if (ZKUndoManager* undoManager = getUndoManager()) {
        undoManager->redo();
        updateWindowsEditedState();
    }
}

/// A step that stays where it is was refused: those behind it stay, too.
void ZKDocument::performUndoSteps(int32_t steps) {
    // Positive steps undo and negative ones redo: 3 undoes up to three times, -2 redoes up to
    // twice. Each round remembers the frame on top before it acts. If the same frame is on top
    // afterwards, the step was refused and the loop ends. The manager may be null here, because
    // canUndo and canRedo check for it before it is used.
    const ZKRef<ZKUndoManager> undoManager = getUndoManager();
    ZKRef<ZKUndoStackFrame> refused;
    for (; steps > 0 && canUndo() && undoManager->getLastUndoFrame() != refused; --steps) {
        refused = undoManager->getLastUndoFrame();
        undo();
    }
    for (; steps < 0 && canRedo() && undoManager->getLastRedoFrame() != refused; ++steps) {
        refused = undoManager->getLastRedoFrame();
        redo();
    }
}

bool ZKDocument::canUndo() { return allowsUndo() && getUndoManager() && getUndoManager()->canUndo(); }

bool ZKDocument::canRedo() { return allowsUndo() && getUndoManager() && getUndoManager()->canRedo(); }

void ZKDocument::windowDidBecomeMain() {
    if (ZKUndoManager* undoManager = getUndoManager())
        ZKUndoManager::setCurrentUndoManager(undoManager);
}

void ZKDocument::windowDidResignMain() {
    ZKUndoManager* undoManager = getUndoManager();
    // Another document's window may already have become the main one and set its own manager,
    // which must not be cleared here.
    if (undoManager && ZKUndoManager::getCurrentUndoManager() == undoManager)
        ZKUndoManager::setCurrentUndoManager(nullptr);
}

// -- Its objects

void ZKDocument::setDisplayGroup(ZKDisplayGroup* displayGroup) {
    _displayGroup = displayGroup;
    // A group without an editing context leaves the former undo manager in place, whereas
    // setEditingContext clears it when given null.
    if (ZKEditingContext* context = getEditingContext())
        _undoManager = context->getUndoManager();
}

void ZKDocument::setEditingContext(ZKEditingContext* context) {
    // The document holds its context through the display group, so there has to be one, even if
    // nobody has set it.
    if (!_displayGroup)
        _displayGroup = ZKNew<ZKDisplayGroup>();
    _displayGroup->setEditingContext(context);
    _undoManager = context ? context->getUndoManager() : nullptr;
}

ZKEditingContext* ZKDocument::getEditingContext() {
    return _displayGroup ? _displayGroup->getEditingContext() : nullptr;
}

// -- Windows

void ZKDocument::addWindowController(ZKViewController* windowController) {
    ZKAssertNamed(windowController, "windowController != 0");
    _windowControllers.add(windowController);
    windowController->setDocument(this);
}

void ZKDocument::addWindowControllerAndOpen(ZKViewController* windowController) {
    // The controller learns its document before its window opens.
    addWindowController(windowController);
    windowController->openWindow();
    if (ZKWindow* window = windowController->getWindow())
        window->setDefaultTitle(_filePath);
}

void ZKDocument::removeWindowController(ZKViewController* windowController) {
    ZKAssertNamed(windowController, "windowController != 0");
    ZKAssertNamed(_windowControllers.contains(windowController),
                  "_windowControllers->containsObject(windowController)");
    windowController->setDocument(nullptr);
    _windowControllers.remove(windowController);
}

void ZKDocument::windowControllerDidClose(ZKViewController* windowController) {
    // Expects the closed controller to be out of the list already; while others remain, nothing
    // happens.
    if (!_windowControllers.isEmpty())
        return;
    // The application's list may hold the last reference, and removeDocument would then end the
    // document in the middle of this method.
    const ZKRef<ZKDocument> self = this;
    closeDocument();
    ZKApplication* application = ZKApplication::getApplication();
    if (application && application->getDocuments()->containsObjectIdenticalTo(this))
        application->removeDocument(this);
}

void ZKDocument::showWindows() {
    if (ZKViewController* controller = _windowControllers.getFirst())
        controller->showWindow();
}

// The objects enter the editing context first, then the window is loaded and its display group
// filled, and only then is it shown, so that it appears with its contents. Without a uiName
// nothing is opened and the answer is false.
bool ZKDocument::openWindowWithRootObjects(ZKList* rootObjects, ZKString* uiName) {
    ZKAssert(rootObjects);
    ZKAssert(rootObjects->getCount());
    if (!uiName) {
        ZKLog("ZKDocument::openWindowWithRootObjects() should be implemented for uiName==0 by concrete subclasses");
        return false;
    }
    if (ZKEditingContext* context = getEditingContext())
        context->insertObjectsIfNeeded(rootObjects);
    const ZKRef<ZKDictionary> names = ZKNew<ZKDictionary>();
    const ZKRef<ZKViewController> controller =
        ZKViewController::openDocumentWindowFromUserInterface(uiName, names, this);
    // A window that brings its own geometry key keeps it; others share one under the name of the
    // user interface.
    if (!controller->getWindow()->getGeometryKey())
        controller->getWindow()->setGeometryName(uiName);
    addWindowController(controller);
    if (ZKDisplayGroup* displayGroup = ZKUIDLoader::findDisplayGroup(controller, names)) {
        displayGroup->setObjects(rootObjects);
        displayGroup->warnUnlessItKeepsGlobalIDs(uiName);
    }
    controller->showWindow();
    return true;
}

void ZKDocument::closeWindows() {
    const ZKRef<ZKDocument> self = this;
    // Ends when the list is empty, so it depends on closeAndDetach taking the controller out. The
    // last one is fetched anew each time because the list changes underneath.
    while (ZKViewController* controller = _windowControllers.getLast())
        controller->closeAndDetach();
}

void ZKDocument::closeDocument() { breakResponderChain(); }

// Its windows may stay longer than the document.
void ZKDocument::releaseObjects() {
    for (ZKViewController* controller : _windowControllers)
        controller->setDocument(nullptr);
    Inherited::releaseObjects();
}

// -- As a responder

ZKResponder* ZKDocument::getNextResponder() { return ZKApplication::getApplication(); }

void ZKDocument::breakResponderChain() {
    // Fetched and held before the chain is broken, since it is reached through the display group,
    // which may let go of it. It is still needed for stopObserving at the end.
    const ZKRef<ZKEditingContext> context = getEditingContext();
    Inherited::breakResponderChain();
    if (_displayGroup)
        _displayGroup->breakResponderChain();
    if (context)
        context->stopObserving();
}

namespace {

/// A script would go on to close the document, and lose its changes.
void failScriptUnless(bool isSaved) {
    if (!isSaved)
        ZKActionQueue::endScriptOfAction(ZKLocalizedString("The document has not been saved.", "Application"));
}

void revertDocument(ZKDocument& document) {
    // Without a file there is nothing to revert and a script goes on. A cancelled question ends it
    // just as a failed reading does.
    if (document.getFilePath() && !document.revert())
        ZKActionQueue::endScriptOfAction(ZKLocalizedString("The document has not been reverted.", "Application"));
}

} // namespace

const ZKActionTable<ZKDocument>& ZKDocument::getActions() {
    using Document = ZKDocument;
    // Each entry has a name, what it does and when it is enabled. A document without a file can be
    // saved even if it is unedited. ZKUndoHistory takes the number of steps, with its sign, from
    // the action's tag.
    static const ZKActionTable<Document> actions = {
        {"ZKSaveDocument", [](Document& document) { failScriptUnless(document.save()); },
         [](Document& document) { return !document._filePath || document.isDocumentEdited(); }},
        {"ZKSaveDocumentAs", [](Document& document) { failScriptUnless(document.saveAs()); }, ZKAlways},
        {"ZKUndo", &Document::undo, &Document::canUndo},
        {"ZKRedo", &Document::redo, &Document::canRedo},
        {"performRevert", revertDocument, &Document::canRevert},
        {"ZKUndoHistory", [](Document& document, ZKAction* action) { document.performUndoSteps(action->getTag()); },
         [](Document& document) { return document.canUndo() || document.canRedo(); }},
    };
    return actions;
}

void ZKDocument::performAction(ZKAction* action) {
    // What the table doesn't know goes to the inherited method.
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool ZKDocument::validateAction(ZKString* actionName) {
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    // Tests whether there is an answer, not what it is: a false from the table is final, and only
    // an unknown name goes on to the inherited method.
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

bool ZKDocument::isEditing() {
    for (ZKViewController* controller : _windowControllers)
        if (controller->getWindow() && controller->getWindow()->isEditing())
            return true;
    return false;
}
