// How the application begins and ends, and what it says when something has gone wrong.

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/Runtime/ZKCaughtException.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKKeptCopies.h"
#include "ZKUserInterface/Application/ZKProvisionalCopies.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKTypedText.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <map>

void ZKApplication::launch() {
    for (ZKString* name : {"ZKAlertMessageNotification"_zk, ZKPreferences::getDidChangeNotificationName()})
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, name);
}

// -- The end

namespace {

/// The first one with changes of which he has not been asked. What is saved for one may have changed another.
ZKDocument* findChangedDocument(ZKList* documents, ZKList* reviewed) {
    for (ZKDocument* document : ZKEach<ZKDocument>(documents)) {
        document->gatherChanges(); // something may have come while the user was asked about the others
        if (document->isDocumentEdited() && !reviewed->containsObjectIdenticalTo(document))
            return document;
    }
    return nullptr;
}

} // namespace

// False when the user wants to stay with a document, or it could not be saved.
bool ZKApplication::reviewDocuments() {
    const ZKRef<ZKList> documents = ZKList::createWithList(_documents);
    const ZKRef<ZKList> reviewed = ZKNew<ZKList>();
    while (ZKDocument* document = findChangedDocument(documents, reviewed)) {
        document->showWindows();
        const int32_t answer = askSaveChanges(document);
        if (answer != Discard && !(answer == Save && document->save()))
            return false;
        if (document->isDocumentEdited())
            reviewed->addObject(document);
    }
    return true;
}

void ZKApplication::saveWindowGeometries() {
    const ZKRef<ZKList> windows = ZKList::createWithList(getWindows());
    for (int32_t index = windows->getCount(); index-- > 0;)
        windows->getObjectAtIndex<ZKWindow>(index)->saveGeometry();
}

void ZKApplication::terminate() {
    const int32_t answer = askQuit();
    if (answer != QuitAnyway && !(answer == ShowDocuments && reviewDocuments()))
        return;
    if (ZKActionQueue* queue = ZKActionQueue::getRunningQueue()) {
        if (queue->isWaiting() && queue->hasWorkLeft())
            queue->failWithProgram();
        queue->failCallersWithProgram();
    }
    prepareToTerminate();
    ZKTask::getCurrentTask()->exit();
}

namespace {

/// For when nobody can answer an alert about it.
template <class Work>
void logFailure(Work work) {
    try {
        work();
    } catch (...) {
        ZKGetCaughtException()->log();
    }
}

bool takeTypedText(ZKList* windows) {
    bool isTaken = false;
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKList::createWithList(windows)))
        logFailure([&] { isTaken = ZKTakeTypedText(window) || isTaken; });
    return isTaken;
}

} // namespace

// What is being typed comes last: in a crash it may hold up who takes it, and all else is kept and told by then.
ZKList* ZKApplication::keepCopies(const TellOfCopy& tell) {
    ZKRef<ZKList> report = ZKNew<ZKList>();
    constexpr platform::Milliseconds longestWait(500); // a disk that is only slow loses nothing but its turn
    const ZKRef<ZKList> documents = ZKList::createWithList(_documents);
    const ZKRef<ZKList> last = ZKDocument::findThoseOnLostDisks(documents, longestWait); // they may hold it up for good
    for (ZKDocument* document : ZKEach<ZKDocument>(last))
        documents->removeObjectIdenticalTo(document);
    documents->addObjectsFromList(last);
    const auto isEdited = [&](ZKDocument* document) {
        return last->containsObjectIdenticalTo(document) ? document->isKnownToBeEdited() : document->isDocumentEdited();
    };
    std::map<ZKDocument*, ZKRef<ZKFilePath>> copies;
    const auto keepNewChanges = [&] {
        for (ZKDocument* document : ZKEach<ZKDocument>(documents))
            ZKCallWithoutRaising([&] {
                if (copies.contains(document) || !isEdited(document))
                    return;
                ZKRef<ZKFilePath>& copy = copies[document];
                copy = _provisionalCopies->keepForGood(document);
                report->addObject(document->describeCopy(copy));
                tell(report->getLastObject<ZKString>(), copy);
            });
    };
    const auto completeCopies = [&] {
        for (const auto& [document, copy] : copies)
            if (copy)
                logFailure([&] { document->completeCopy(copy); });
    };
    keepNewChanges();
    completeCopies();
    if (!takeTypedText(getWindows()))
        return report.autorelease();
    for (const auto& [document, copy] : copies)
        if (copy)
            logFailure([&] { document->writeCopyToFile(copy); });
    keepNewChanges();
    completeCopies();
    return report.autorelease();
}

// The log is written last, as a long one is thrown away before.
void ZKApplication::terminateWithoutUser() {
    if (ZKActionQueue* queue = ZKActionQueue::getRunningQueue())
        ZKCallWithoutRaising([queue] {
            queue->failWithProgram();
            queue->failCallersWithProgram();
        });
    for (ZKDocument* document : ZKEach<ZKDocument>(ZKList::createWithList(_documents)))
        ZKCallWithoutRaising([document] { document->gatherChanges(); });
    const ZKRef<ZKList> report = keepCopies(ZKTellNextStart);
    ZKCallWithoutRaising([this] { prepareToTerminate(); });
    for (ZKString* line : ZKEach<ZKString>(report))
        ZKLog("%@", line);
    ZKTask::getCurrentTask()->exit();
}

void ZKApplication::prepareToTerminate() {
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationWillTerminateNotification"_zk, this,
                                                               nullptr, ZKPostNow);
    saveWindowGeometries();
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKAssertNamed(preferences, "preferences != 0");
    preferences->save();
    constexpr int64_t largestLog = 262144;
    if (ZKFilePath* log = ZKGetLogFilePath(); log && log->getFileSize() > largestLog)
        log->deleteFile();
}

// -- What has gone wrong

ZKString* ZKApplication::keepCopiesAndNameThem(ZKString* message) {
    const ZKRef<ZKList> paragraphs = ZKList::createWithObjects(message);
    paragraphs->addObjectsFromList(keepCopies());
    return ZKString::createByJoiningComponents(paragraphs, "\n\n"_zk);
}

void ZKApplication::reportFatalError(ZKString* message) {
    runAlertPanel(ZKLocalizedString("Fatal Error", "Application"), keepCopiesAndNameThem(message),
                  ZKLocalizedString("Quit", "Application"));
    ZKHandleFatalError();
}

void ZKApplication::reportRunLoopError(ZKException* exception) {
    runAlertPanel(ZKLocalizedString("Runloop Error", "Application"),
                  ZKString::createWithFormat("%@ %@", exception->getName(), exception->getReason()),
                  ZKLocalizedString("Quit", "Application"));
    ZKHandleFatalError();
}

// What was begun has ended, and has given its memory back.
void ZKApplication::reportOutOfMemory(ZKString* reason) {
    runAlertPanel(nullptr, reason ? reason : ZKLocalizedString("There is not enough memory for this.", "Application"));
}

// -- While the user has to wait

void ZKApplication::beginBusyCursor() {
    if (++_busyCursorCount > 1)
        return;
    for (ZKRootView* rootView : ZKEach<ZKRootView>(getRootViews()))
        if (platform::Window* window = rootView->getPlatformWindow())
            window->setPointer(platform::PointerShape::Wait);
}

void ZKApplication::endBusyCursor() {
    if (--_busyCursorCount > 0)
        return;
    for (ZKRootView* rootView : ZKEach<ZKRootView>(getRootViews()))
        rootView->setCurrentCursor(rootView->getCurrentCursor());
}

bool ZKApplication::isEscapeKeyDown() {
    const platform::WindowSystem* desktop = platform::WindowSystem::current();
    return desktop && desktop->isKeyDown(platform::Key::Escape);
}
