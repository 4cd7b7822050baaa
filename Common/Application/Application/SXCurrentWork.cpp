/*
 * Keeps track of the window controller the user works in, and derives the document, arrangement,
 * view and melody from it. makeCurrent stores the controller along with its arrangement and
 * switches the undo manager; controllerWillGo clears both pointers when that controller goes.
 * Document and view are not stored but asked of the controller on each call. The window operations
 * search the controllers of a document for an editor or arrangement window, then show it, scroll
 * it or create one.
 */
#include "Common/Application/Application/SXCurrentWork.h"

#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

namespace {

/// The first of the document's controllers that is just a T, and for which the test holds.
template <class T, class Test>
T* findController(ZKDocument* document, ZKString* classname, Test test) {
    // The class is checked before the test runs, so the test is called just for controllers of the
    // named class. The first match in the document's order wins.
    for (T* controller : ZKEach<T>(document ? document->getWindowControllers() : nullptr))
        if (controller->isMemberOfClassWithName(classname) && test(controller))
            return controller;
    return nullptr;
}

template <class Test>
SXEditorController* findEditorController(ZKDocument* document, Test test) {
    return findController<SXEditorController>(document, "SXEditorController"_zk, test);
}

bool isAny(ZKObject*) { return true; }

} // namespace

SXCurrentWork* SXCurrentWork::get() { return dynamic_cast<SXCurrentWork*>(ZKApplication::getApplication()); }

// -- The controller, and what follows from it

void SXCurrentWork::makeCurrent(SXZoroViewController* controller) {
    // This has to come first, because getCurrentDocument reads it. Passing null clears the
    // arrangement and the current undo manager as well.
    _controller = controller;
    SXArrangementDocument* document = getCurrentDocument();
    _arrangement = document ? document->getArrangement() : nullptr;
    ZKUndoManager::setCurrentUndoManager(document ? document->getUndoManager() : nullptr);
}

// One that closes has left before. It can't be shown any more, nor can what followed it.
void SXCurrentWork::controllerWillGo(const SXZoroViewController* controller) {
    // One that isn't current may go without any effect. The current one is not retained, so its
    // pointer and that of the arrangement must be dropped before they dangle.
    if (controller != _controller)
        return;
    _controller = nullptr;
    _arrangement = nullptr;
}

SXArrangementDocument* SXCurrentWork::getCurrentDocument() const {
    return _controller ? _controller->getArrangementDocument() : nullptr;
}

SXZoroView* SXCurrentWork::getCurrentZoroView() const { return _controller ? _controller->getZoroView() : nullptr; }

SXMelody* SXCurrentWork::getCurrentMelody() const {
    SXZoroView* view = getCurrentZoroView();
    return view ? view->getCurrentMelody() : nullptr;
}

int32_t SXCurrentWork::getTimeDisplayMode() const {
    SXZoroView* view = getCurrentZoroView();
    return view ? view->getTimeDisplayMode() : SXZoroView::BarsAndBeats;
}

bool SXCurrentWork::canEditNotes() const {
    SXZoroView* view = getCurrentZoroView();
    return view && view->canEditNotes();
}

// Without a view the answer is true, unlike that of canEditNotes: only a view that can't edit
// notes forbids stretching.
bool SXCurrentWork::canStretchNotes() const { return !getCurrentZoroView() || canEditNotes(); }

void SXCurrentWork::nameUndoStep(const char* title) {
    // The getter is asked, and not the member, because it answers null while the arrangement is
    // hidden. No step is named then.
    ZKUndoManager* undoManager = getCurrentArrangement() ? _arrangement->getUndoManager() : nullptr;
    if (undoManager)
        undoManager->setActionName(ZKLocalizedString(title, "Application"));
}

// -- Windows

SXEditorController* SXCurrentWork::getCurrentEditorController() {
    return findEditorController(getCurrentDocument(), isAny);
}

bool SXCurrentWork::isEditorControllerCurrent() {
    return _controller && _controller->isMemberOfClassWithName("SXEditorController"_zk);
}

SXEditorController* SXCurrentWork::getEditorControllerShowingMelody(SXMelody* melody) {
    return findEditorController(getCurrentDocument(), [melody](SXEditorController* controller) {
        // An editor that has no view yet is passed over.
        return controller->getEditorView() && controller->getEditorView()->isShowingMelody(melody);
    });
}

SXArrangementController* SXCurrentWork::showArrangementController() {
    return showArrangementControllerOfDocument(getCurrentDocument());
}

SXArrangementController* SXCurrentWork::showArrangementControllerOfDocument(ZKDocument* document) {
    auto* controller = findController<SXArrangementController>(document, "SXArrangementController"_zk, isAny);
    if (!controller)
        return nullptr;
    // The controller becomes current before its window is shown, so whatever showing it sets off
    // already finds the new one.
    setCurrentController(controller);
    controller->showWindow();
    return controller;
}

void SXCurrentWork::selectTrackInArrangementWindow(int32_t trackIndex) {
    // While the arrangement is hidden, the window isn't even brought to the front.
    SXArrangementController* controller = getCurrentArrangement() ? showArrangementController() : nullptr;
    if (controller && controller->getArrangementView())
        controller->getArrangementView()->selectTrackAtIndex(trackIndex);
}

void SXCurrentWork::removeMelodyFromEditors(SXMelody* melody) {
    SXArrangementDocument* document = getCurrentDocument();
    // All editors of the document are visited, not just the first that matches, as several may
    // show the melody.
    for (SXEditorController* controller :
         ZKEach<SXEditorController>(document ? document->getWindowControllers() : nullptr))
        if (SXEditorView* view = controller->getEditorView(); view && view->isShowingMelody(melody))
            view->removeRepresentationsOfMelodies(ZKList::createWithObjects(melody));
}

void SXCurrentWork::openEditorForTrack(int32_t trackIndex, ZKString* position) {
    SXTrack* track = getCurrentArrangement() ? _arrangement->getTrackAtIndex(trackIndex) : nullptr;
    SXMelody* melody = track ? track->getMelody() : nullptr;
    // A melody without notes can be opened at once. One that has notes must have all its source
    // waves detected first.
    if (!melody || (melody->getMelodyNotes()->getCount() > 0 && !melody->areAllSourceWavesDetected()))
        return;
    // An editor that already shows the melody is preferred, then the first editor of the document,
    // and only then is a new one created. An existing editor is told to show the track, while a
    // new one is given the melody at its creation.
    SXEditorController* controller = getEditorControllerShowingMelody(melody);
    if (!controller)
        controller = getCurrentEditorController();
    if (controller)
        controller->getEditorView()->showMelodyOfTrack(trackIndex);
    else
        controller = getCurrentDocument()->createEditorController(ZKList::createWithObjects(melody));
    if (!controller)
        return;
    // A text of 12.5 leads to the note at 12.5 seconds. Where no note lies at that time, the view
    // isn't centred, but the window is still shown.
    const double time = position ? position->getFloatValue() : _arrangement->getArrCurrentPos();
    if (SXMelodyNote* note = melody->getNoteAtTime(time))
        controller->getEditorView()->centerOnNote(note);
    controller->showWindow();
}

void SXCurrentWork::scrollToMarkerAtIndex(int32_t index) {
    SXZoroView* view = getCurrentZoroView();
    // This is the arrangement of the view itself, so hiding the current arrangement has no effect
    // here.
    SXArrangement* arrangement = view ? view->getArrangement() : nullptr;
    if (SXTimeMarker* marker = arrangement ? arrangement->getTimeTrack()->getTimeMarkerAtIndex(index) : nullptr)
        view->scrollToMarker(marker);
}
