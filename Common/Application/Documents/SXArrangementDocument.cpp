/*
 * Ties a song to the document's life, its windows and the transport. The document creates the
 * arrangement with its undo manager and observes it until it is closed or released; changes of
 * play range and position are passed on to the application. Windows are either editors, which are
 * given melodies, or arrangement windows, and both are found again through the document's list of
 * window controllers. Closing and reverting first make sure that a running recording has ended.
 * Calls about playback go on to the arrangement or its tracks.
 */
#include "Common/Application/Documents/SXArrangementDocument.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXRunningRecording.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Platform/CrashedThreads.h"
#include "Platform/Memory.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXArrangementDocument);

// -- Life

void SXArrangementDocument::initObject() {
    Inherited::initObject();
    _arrangement = ZKNew<SXArrangement>();
    _arrangement->createUndoManager();
    _arrangement->addObserverForChangeNotifications(this);
    const SXSonopticApplication* application = SXSonopticApplication::getApplication();
    // The maximum wins: a default of 8 with a maximum of 4 gives 4 tracks.
    const int32_t count = std::min(application->getDefaultTrackCount(), application->getMaximumTrackCount());
    for (int32_t index = 0; index < count; ++index)
        _arrangement->addNewTrack();
    // The tracks were added with the undo manager in place. Without this the user could undo them
    // in a new document.
    clearUndoHistory();
}

void SXArrangementDocument::releaseObjects() {
    if (_arrangement)
        _arrangement->removeObserverForChangeNotifications(this);
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

ZKUndoManager* SXArrangementDocument::getUndoManager() {
    return _arrangement ? _arrangement->getUndoManager() : nullptr;
}

int32_t SXArrangementDocument::ask(const char* title, ZKString* message, const char* firstButton,
                                   const char* secondButton) {
    // Null stays null, so a button that was left out reaches the panel as such. The message is not
    // translated here; callers pass it ready, as from formatText().
    const auto translate = [](const char* text) { return text ? ZKLocalizedString(text, "Arrangement") : nullptr; };
    return ZKApplication::getApplication()->runAlertPanel(translate(title), message, translate(firstButton),
                                                          translate(secondButton));
}

// A thread that has crashed while the song played would never answer.
void SXArrangementDocument::stopTransport() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->isPlaying() && !platform::hasThreadCrashed())
        timeManager->stop();
}

// -- Closing

// Who closes the document as a whole may not think of its other windows.
bool SXArrangementDocument::shouldCloseDocument(ZKViewController* windowController) {
    // Closing windows may release the last reference to the document, which is still needed below.
    const ZKRef<ZKDocument> self = this;
    // A null controller means the document as a whole. The question is only asked when there is
    // more than one window.
    if (!windowController && getWindowControllers()->getCount() > 1) {
        // The answer is the index of the button, so 0 is "Close".
        if (ask("Close", formatText("Close arrangement and all editors?"), "Close", "Cancel") != 0)
            return false;
        // The count is asked anew each turn, as closing takes a controller out of the list. One is
        // left, and the base class is asked about it below.
        while (getWindowControllers()->getCount() > 1)
            getWindowControllers()->getLastObject<ZKViewController>()->closeAndDetach();
    }
    // Counted after the loop, so closing the whole document is treated as closing the last window.
    // Only then must a recording end; while other windows stay, it may go on. When it can't be
    // ended, the base class is not asked.
    const bool isLastWindow = getWindowControllers()->getCount() <= 1;
    return (!isLastWindow || SXEndRunningRecording(_arrangement)) && Inherited::shouldCloseDocument(windowController);
}

bool SXArrangementDocument::revert() {
    // The recording comes first: if it doesn't end, nothing is reverted.
    return SXEndRunningRecording(_arrangement) && SXWorkBesideMachine([this] { return Inherited::revert(); });
}

void SXArrangementDocument::closeDocument() {
    if (_arrangement) {
        // Other songs get their sounds before the arrangement releases its resources.
        leaveSoundsToOtherSongs();
        _arrangement->releaseResources();
        _arrangement->removeObserverForChangeNotifications(this);
    }
    Inherited::closeDocument();
    constexpr double delay = 1; // until everybody has let the song go
    // The function captures nothing and is given null, so it doesn't matter whether the document
    // still exists when the timer fires.
    ZKTimer::scheduledTimerWithFunction([](void*) { platform::returnFreedMemory(); }, nullptr, delay, false);
}

void SXArrangementDocument::windowControllerDidClose(ZKViewController* windowController) {
    // The base class may let go the last reference, but the document is still used after it.
    const ZKRef<ZKDocument> self = this;
    Inherited::windowControllerDidClose(windowController);
    if (getWindowControllers()->getCount() == 0)
        SXSonopticApplication::getApplication()->processingEditorDidClose(this);
}

// -- Windows

namespace {

template <class Controller>
Controller* findController(ZKList* controllers) {
    // Ends in its first turn, so the answer is the first controller that ZKEach yields for this
    // type, or null.
    for (Controller* controller : ZKEach<Controller>(controllers))
        return controller;
    return nullptr;
}

} // namespace

SXEditorController* SXArrangementDocument::getEditorController() {
    return findController<SXEditorController>(getWindowControllers());
}

SXArrangementController* SXArrangementDocument::getArrangementController() {
    return findController<SXArrangementController>(getWindowControllers());
}

// A sound file that was opened by itself is there to be edited, and so is the first track for a host that has started
// the application.
void SXArrangementDocument::makeWindowControllers() {
    // Stays null unless one of the two cases below finds a melody; then the arrangement window is
    // opened instead of an editor. The application is asked about the bridge only when the first
    // case does not apply.
    SXMelody* melody = nullptr;
    if (!getFilePath() && _arrangement->getSourceWaves()->getCount() == 1)
        melody = _arrangement->getMelodiesWithNotes()->getLastObject<SXMelody>();
    else if (SXSonopticApplication::getApplication()->takeStartForBridge())
        if (const SXTrack* track = _arrangement->getTrackAtIndex(0))
            melody = track->getMelody();
    if (melody)
        createEditorController(ZKList::createWithObjects(melody));
    else
        createArrangementController();
}

// Whoever asks for a window may have read in the tour that he should.
void SXArrangementDocument::addWindowControllerAndOpen(ZKViewController* windowController) {
    // A copy made before the new window opens, so that the application learns which windows were
    // there until then.
    const ZKRef<ZKList> formerWindows = ZKList::createWithList(ZKWindow::getOpenWindows());
    Inherited::addWindowControllerAndOpen(windowController);
    SXSonopticApplication::getApplication()->keepHelpReadable(formerWindows);
}

SXEditorController* SXArrangementDocument::createEditorController(ZKList* melodies) {
    const ZKRef<ZKList> shown = melodies ? melodies : ZKNew<ZKList>().get();
    const ZKRef<SXEditorController> controller = ZKNew<SXEditorController>();
    // The window is opened before the view is asked for and given its melodies. Null for melodies
    // has become an empty list by then.
    addWindowControllerAndOpen(controller);
    if (SXEditorView* view = controller->getEditorView())
        view->createRepresentationsForMelodies(shown);
    updateWindowTitles();
    return controller;
}

SXArrangementController* SXArrangementDocument::createArrangementController() {
    const ZKRef<SXArrangementController> controller = ZKNew<SXArrangementController>();
    addWindowControllerAndOpen(controller);
    updateWindowTitles();
    return controller;
}

void SXArrangementDocument::showArrangementWindow() {
    SXArrangementController* controller = getArrangementController();
    if (!controller) {
        // The current controller is looked up before the new window is created, as that one may
        // become the current controller itself. The new window then goes to the editor's melody,
        // if it has a representation for it. An arrangement window that exists already is only
        // shown and keeps its own.
        const auto* editor =
            ZKCast<SXEditorController>(SXSonopticApplication::getApplication()->getCurrentController());
        const ZKRef<SXMelody> melody =
            editor && editor->getZoroView() ? editor->getZoroView()->getCurrentMelody() : nullptr;
        controller = createArrangementController();
        SXZoroView* view = controller->getZoroView();
        ZTDisplayRep* representation = melody && view ? view->getRepresentationForItem(melody) : nullptr;
        if (representation)
            view->setCurrentRepresentation(representation);
    }
    controller->showWindow();
}

void SXArrangementDocument::updateWindowTitles() {
    for (SXZoroViewController* controller : ZKEach<SXZoroViewController>(getWindowControllers()))
        if (controller->getWindow())
            controller->setTitleWithDocumentName(getFilePath());
}

// -- What happens in the phrase

void SXArrangementDocument::handleNotification(ZKNotification* notification) {
    // Changes of the model are handled here and not passed on; everything else goes to the base
    // class.
    if (!notification->getName()->isEqual(ZKModelObject::getDidChangeNotificationName()))
        return Inherited::handleNotification(notification);
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    // A change notification must carry this dictionary, as the kind of change is read from it.
    ZKAssertNamed(userInfo, "userInfo != 0");
    arrangementDidChange(ZKCast<ZKModelObject>(notification->getSender()),
                         userInfo->getObjectForKey<ZKModelObjectChangeKind>(ZKModelObject::getChangeKindKey()));
}

void SXArrangementDocument::arrangementDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    // Kinds are compared as pointers, so each of these functions has to answer the same object
    // every time. Other kinds are ignored here.
    if (kind == SXArrangement::playRangeDidChangeKind())
        application->updateCycleFromPlayRange();
    else if (kind == SXArrangement::currentPositionDidChangeKind())
        application->setTransportStartToCurrentPosition();
}

void SXArrangementDocument::setNoteAdaptionToTempoActive(bool isActive) {
    _isNoteAdaptionToTempoActive = isActive;
    // Sent after the flag is set and delivered at once, so observers that ask the document get the
    // new value. It is also sent when the value was the same before.
    ZKNotificationCenter::getDefaultCenter()->postNotification("SXNoteAdaptionToTempoActiveChangedNotification"_zk,
                                                               this, nullptr, ZKPostNow);
}

void SXArrangementDocument::postTimeScaleChange() {
    const int32_t event = ZKEvent::getCurrentEventType();
    // The event being handled tells whether a drag goes on. Releasing the button is neither of the
    // two, so a call made then passes 0 and marks the end.
    const bool isDragging = event == ZKEvent::MouseMoved || event == ZKEvent::TimerTick;
    _arrangement->postTimeScaleChange(isDragging ? 1 : 0);
}

// -- Playback

void SXArrangementDocument::rebuildPlayChains() {
    // Runs from the last track to the first: with 3 tracks the indices are 2, 1, 0, and with none
    // the body is skipped.
    for (int32_t index = _arrangement->getTracks()->getCount(); index-- > 0;)
        _arrangement->getTrackAtIndex(index)->rebuildPlayChain();
}

void SXArrangementDocument::syncPlaySegments() {
    _arrangement->syncPlaySegments(SXSongTransport::get()->getPlayingTimeStamp());
}

// The same call as in syncPlaySegments(), but null in place of a time stamp stands for no playing
// time.
void SXArrangementDocument::resetPlaySegmentStates() { _arrangement->syncPlaySegments(nullptr); }
