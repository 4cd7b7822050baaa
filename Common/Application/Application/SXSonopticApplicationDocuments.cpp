// Which files the application opens, and what is open.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Platform/OwnFiles.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

// -- File types

ZKFileType* SXSonopticApplication::getArrangementFileType() { return SXArrangementDocument::getArrangementFileType(); }

// The static is built on the first call and kept until the process ends, so callers share one
// object and the title stays in the language of that first call.
ZKFileType* SXSonopticApplication::getMelodyDefinitionFileType() {
    static ZKFileType* const type = ZKNewFileType(ZKLocalizedString("Sonoptic Arrangement", "Application"),
                                                  "com.tarvinox.sonoptic.melodydefinition"_zk, {"sxd"_zk}, {"SLDD"_zk});
    return type;
}

ZKFileType* SXSonopticApplication::getShortCutFileType() {
    static ZKFileType* const type =
        ZKNewFileType(ZKLocalizedString("Sonoptic Keyboard Shortcuts", "Application"),
                      "com.tarvinox.sonoptic.keyboardshortcuts"_zk, {"shortcuts"_zk}, {"SLSC"_zk});
    return type;
}

// Built once, by a lambda that runs on the first call. HTML and XML are listed beside the
// arrangement type although openDocumentWithFilePath makes no document of them. registerFileTypes
// registers the whole list at launch.
ZKList* SXSonopticApplication::getDocumentFileTypes() {
    static ZKList* const types = [] {
        ZKList* list = ZKList::newWithObjects(getArrangementFileType(), getHTMLFileType(), getXMLFileType());
        list->addObjectsFromList(ZKSoundFile::getWritableFileTypes());
        return list;
    }();
    return types;
}

// -- Opening

namespace {

// Looks at the first document alone and yields it only if it is flagged as startup document and
// has no edits. Otherwise the result is null, which callers take to mean that nothing may be
// replaced.
SXArrangementDocument* findUntouchedStartupDocument(ZKList* documents) {
    auto* first = documents->getFirstObject<SXArrangementDocument>();
    return first && first->isStartupDocument() && !first->isDocumentEdited() ? first : nullptr;
}

// A null document is allowed, so openDocumentWithFilePath needs no test of its own when there is
// nothing to replace. Controllers without a window are passed over.
void giveItsPlace(SXArrangementDocument* document, bool givesPlace) {
    for (ZKViewController* controller : ZKEach<ZKViewController>(document ? document->getWindowControllers() : nullptr))
        if (ZKWindow* window = controller->getWindow())
            window->setGivesPlace(givesPlace);
}

} // namespace

namespace {

/// Its recordings belong beside it, where others find them, and not beside a link to it.
ZKFilePath* findSongItself(ZKFilePath* path) {
    // Only arrangements are followed through a link; paths of other types come back as they were
    // given.
    if (!path->getFileType()->isEqual(SXArrangementDocument::getArrangementFileType()))
        return path;
    const std::string given = path->getPosixPath()->getUTF8String();
    const std::string found = platform::pathBehindLink(given);
    // The caller's own path object is kept if no link was involved. If "/a/song" is a link to
    // "/b/song", a new path for "/b/song" is returned.
    return found == given ? path : ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(found));
}

} // namespace

// Sorts a path by its type: HTML goes to a help window, XML to runScriptFile, and the rest to the
// inherited method. Before that last step it checks that the disk answers and looks for an
// untouched startup document that the new one can replace. The result tells whether the path was
// dealt with, which includes showing a document that was already open.
bool SXSonopticApplication::openDocumentWithFilePath(ZKFilePath* path) {
    // launch sets this flag as its last step, so a file that arrives earlier is refused rather
    // than opened in a half-built application.
    if (!_hasFinishedLaunching)
        return false;
    ZKFileType* type = path->getFileType();
    if (type->isEqual(getHTMLFileType())) {
        showHelpPage(path);
        return true;
    }
    if (type->isEqual(getXMLFileType()))
        return runScriptFile(path);
    // Path is compared with path here, without ZKIsSameFile, because it isn't known yet whether
    // the disk answers. The reference holds the document through the wait that follows.
    const ZKRef<ZKDocument> present = getDocumentWithFilePath(path);
    // An open document can be shown without its disk, so a short wait is enough for it. For a file
    // that must be read, the disk gets the longest time to wake up.
    if (!ZKCanLookInto(path->getDirectory(), present ? platform::shortWait : platform::longestAwakening)) {
        if (present) {
            present->showWindows();
            ZKActionQueue::noteOpenedDocument(present);
            return true;
        }
        runAlertPanel(ZKLocalizedString("Open", "Application"),
                      ZKString::createWithFormatString(
                          ZKLocalizedString("%@ can't be opened. Its disk doesn't answer.", "Application"),
                          path->getLastPathComponent()));
        return false;
    }

    ZKList* documents = getArrangementDocuments();
    // A startup document is given up only if it is the sole document and the path isn't open yet.
    // Otherwise opening a song a second time could close a window and bring nothing new.
    const bool mayReplaceFirst = documents->getCount() == 1 && !getDocumentForFilePath(path);
    const ZKRef<SXArrangementDocument> startupDocument =
        mayReplaceFirst ? findUntouchedStartupDocument(documents) : nullptr;
    giveItsPlace(startupDocument, true);
    // Runs on either way out, also when the inherited method fails and the startup document stays
    // open with its windows. It is declared after startupDocument and so runs while that reference
    // still holds.
    const ZKScopeExit end([&] { giveItsPlace(startupDocument, false); }); // where it stays
    if (!Inherited::openDocumentWithFilePath(findSongItself(path)))
        return false;
    // Closed only once the new document is open, so a failed attempt leaves the user with the
    // window he had.
    if (startupDocument)
        startupDocument->closeWindows();
    return true;
}

// Files opened while _scripting.opensSource is set stay out of the list of recent documents.
void SXSonopticApplication::noteRecentDocument(ZKFilePath* path) {
    if (!_scripting.opensSource)
        Inherited::noteRecentDocument(path);
}

bool SXSonopticApplication::isOnlyStartupDocumentOpen() {
    ZKList* documents = getArrangementDocuments();
    return documents->getCount() <= 2 && findUntouchedStartupDocument(documents);
}

void SXSonopticApplication::newDocument() {
    Inherited::newDocument();
    // The new document is expected at the end of the list, which is why the last one is taken.
    if (auto* document = getArrangementDocuments()->getLastObject<SXArrangementDocument>())
        takeTempoFromHost(document);
}

// Marks the document as startup document after newDocument has given it the host's tempo. While it
// remains unedited, openDocumentWithFilePath may put another in its place.
void SXSonopticApplication::beginWithEmptyDocument() {
    newDocument();
    if (auto* document = getArrangementDocuments()->getLastObject<SXArrangementDocument>())
        document->setStartupDocument(true);
}

ZKDocument* SXSonopticApplication::createNewDocument() { return ZKNew<SXArrangementDocument>().autorelease(); }

// A phrase that begins at the tempo of its host has nothing to undo yet.
void SXSonopticApplication::takeTempoFromHost(SXArrangementDocument* document) {
    const ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    // The setting must be on, the program must run as ReWire client, and the host must report a
    // tempo. With 0 the arrangement keeps its own.
    if (!SXSettings::takesTempoFromHost.get() || timeManager->getClientMode() != ZKAudioTimeManager::ReWire2Client ||
        timeManager->getTempo() == 0)
        return;
    if (SXArrangement* arrangement = document->getArrangement()) {
        SXTimeTrack* timeTrack = arrangement->getTimeTrack();
        // Set at the first bar position: a host at 96 makes the arrangement begin at 96.
        timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), timeManager->getTempo(), true);
    }
    if (ZKUndoManager* undoManager = document->getUndoManager())
        undoManager->removeAllActions();
}

// The user may keep what he hasn't saved.
void SXSonopticApplication::closeOtherArrangementDocuments(ZKDocument* document) {
    // This list is a separate one from collect, so closing documents doesn't change it under the
    // loop, and the reference keeps it until the loop ends.
    const ZKRef<ZKList> documents = getArrangementDocuments();
    for (SXArrangementDocument* other : ZKEach<SXArrangementDocument>(documents)) {
        if (other == document)
            continue;
        // The first refusal ends the whole run, and what was closed before stays closed. With
        // three others of which the second refuses, the first is gone and the second and third
        // remain.
        if (!other->shouldCloseDocument(nullptr))
            return;
        other->closeWindows();
    }
}

// -- What is open

namespace {

/// What a function finds in each object of a list: each thing once, and no null.
template <class Source, class Find>
ZKList* collect(ZKList* sources, Find find) {
    ZKRef<ZKList> found = ZKNew<ZKList>();
    for (Source* source : ZKEach<Source>(sources)) {
        ZKObject* object = find(source);
        // Compares by identity, not by equality, so two different objects with equal content are
        // both kept. The order of the sources is preserved.
        if (object && !found->containsObjectIdenticalTo(object))
            found->addObject(object);
    }
    return found.autorelease();
}

ZKList* getZoroViews(ZKList* windowControllers) {
    return collect<SXZoroViewController>(windowControllers,
                                         [](SXZoroViewController* controller) { return controller->getZoroView(); });
}

} // namespace

// The function hands back the document itself, so the result is a new list that callers may walk
// while documents open or close.
ZKList* SXSonopticApplication::getArrangementDocuments() {
    return collect<SXArrangementDocument>(getDocuments(), [](SXArrangementDocument* document) { return document; });
}

// A document without an arrangement adds nothing, because collect drops null.
ZKList* SXSonopticApplication::getAllArrangements() {
    return collect<SXArrangementDocument>(getDocuments(),
                                          [](SXArrangementDocument* document) { return document->getArrangement(); });
}

ZKList* SXSonopticApplication::getAllMelodiesWithNotes() {
    ZKRef<ZKList> melodies = ZKNew<ZKList>();
    for (SXArrangement* arrangement : ZKEach<SXArrangement>(getAllArrangements()))
        melodies->addObjectsFromList(arrangement->getMelodiesWithNotes());
    return melodies.autorelease();
}

ZKList* SXSonopticApplication::getAllArrangementWindowControllers() {
    ZKRef<ZKList> controllers = ZKNew<ZKList>();
    for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments()))
        controllers->addObjectsFromList(document->getWindowControllers());
    return controllers.autorelease();
}

ZKList* SXSonopticApplication::getAllZoroViews() { return getZoroViews(getAllArrangementWindowControllers()); }

// Starts from editor controllers instead of SXZoroViewController as getAllZoroViews does.
// setDisplayOption refreshes the views listed here.
ZKList* SXSonopticApplication::getAllEditorViews() {
    return collect<SXEditorController>(getAllArrangementWindowControllers(),
                                       [](SXEditorController* controller) { return controller->getZoroView(); });
}

ZKList* SXSonopticApplication::getCurrentDocumentZoroViews() {
    SXArrangementDocument* document = getCurrentDocument();
    // Without a current document the shared list is used, so getZoroViews is given a list in both
    // cases.
    return getZoroViews(document ? document->getWindowControllers() : ZKSharedList());
}

SXArrangementDocument* SXSonopticApplication::getDocumentOfArrangement(SXArrangement* arrangement) {
    for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments()))
        if (document->getArrangement() == arrangement)
            return document;
    return nullptr;
}

// Finds a document by its stored path alone; another path to the same file gives null.
// getDocumentForFilePath is the one that also compares the files.
SXArrangementDocument* SXSonopticApplication::getDocumentWithFilePath(ZKFilePath* path) {
    for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getDocuments()))
        if (document->getFilePath() && document->getFilePath()->isEqual(path))
            return document;
    return nullptr;
}

ZKDocument* SXSonopticApplication::getDocumentForFilePath(ZKFilePath* path) {
    // The cheap comparison comes first. Only if the paths differ is the disk asked, and then with
    // a short wait, so that one open song on a sleeping disk doesn't hold up the opening of
    // another.
    const auto isAt = [path](ZKFilePath* other) {
        return path->isEqual(other) ||
               (ZKCanLookInto(other->getDirectory(), platform::shortWait) && ZKIsSameFile(other, path));
    };
    // Documents that have no path yet are skipped before isAt, which uses the path without a test.
    for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(getArrangementDocuments()))
        if (document->getFilePath() && isAt(document->getFilePath()))
            return document;
    return nullptr;
}
