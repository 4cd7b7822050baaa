// What the user works on: the window in front, its document, the arrangement in that.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/ToneScales/ZTToneScaleController.h"
#include "Common/Application/ToolWindows/SXGlobalEffectsController.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKAudio/Devices/Clients/ZKAudioClientDevice.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

namespace {

void post(ZKString* name, ZKObject* sender) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(name, sender, nullptr, ZKPostNow);
}

/// The first of the document's controllers that is just a T, and for which the test holds.
template <class T, class Test>
T* findController(ZKDocument* document, ZKString* classname, Test test) {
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

// -- Getters

SXArrangementDocument* SXSonopticApplication::getCurrentDocument() {
    return _currentController ? _currentController->getArrangementDocument() : nullptr;
}

SXZoroView* SXSonopticApplication::getCurrentZoroView() {
    return _currentController ? _currentController->getZoroView() : nullptr;
}

SXMelody* SXSonopticApplication::getCurrentMelody() {
    SXZoroView* view = getCurrentZoroView();
    return view ? view->getCurrentMelody() : nullptr;
}

ZKAudioMixer* SXSonopticApplication::getCurrentAudioMixer() {
    return _currentArrangement ? _currentArrangement->getAudioMixer() : _audioMixer.get();
}

SXEditorController* SXSonopticApplication::getCurrentEditorController() {
    return findEditorController(getCurrentDocument(), isAny);
}

SXEditorController* SXSonopticApplication::getEditorControllerShowingMelody(SXMelody* melody) {
    return findEditorController(getCurrentDocument(), [melody](SXEditorController* controller) {
        return controller->getEditorView() && controller->getEditorView()->isShowingMelody(melody);
    });
}

// -- Another window comes to the front

void SXSonopticApplication::setCurrentController(SXZoroViewController* controller) {
    if (controller != _currentController)
        changeCurrentController(controller);
    updateMenuItems();
}

void SXSonopticApplication::changeCurrentController(SXZoroViewController* controller) {
    const ZKRef<SXArrangement> previousArrangement = _currentArrangement;
    const ZKRef<SXZoroViewController> previousController = _currentController;
    const int32_t previousDisplayMode = getTimeDisplayMode();
    SXZoroView* view = controller ? controller->getZoroView() : nullptr;
    if (SXFileBrowserController* tuneDepot = SXFileBrowserController::getExistingController())
        tuneDepot->stopPreview(); // while its mixer is the one that is heard
    if (previousArrangement && (!view || view->getArrangement() != previousArrangement))
        stopPlayback();
    if (previousController)
        previousController->resignCurrent();

    _currentController = controller;
    SXArrangementDocument* document = getCurrentDocument();
    _currentArrangement = document ? document->getArrangement() : nullptr;
    ZKUndoManager::setCurrentUndoManager(document ? document->getUndoManager() : nullptr);
    const bool isOtherArrangement = _currentArrangement != previousArrangement;
    if (isOtherArrangement && isExternalTempoRecording())
        stopExternalTempo();
    if (isOtherArrangement || !_currentArrangement)
        currentArrangementDidChange(previousArrangement);
    updateMarkerMenus();
    if (getTimeDisplayMode() != previousDisplayMode)
        post("SXTimeDisplayModeChangedNotification"_zk, this);
    updateInspectorMenuItems();
    updateDeviceDocument();
    if (_currentController)
        _currentController->updateInspectors(true);
}

// One that closes has left before. It can't be shown any more, nor can what followed it.
void SXSonopticApplication::controllerWillGo(const SXZoroViewController* controller) {
    if (controller != _currentController)
        return;
    _currentController = nullptr;
    _currentArrangement = nullptr;
}

void SXSonopticApplication::stopPlayback() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->isPlaying())
        timeManager->stopPlaying();
}

// Only one mixer has the device.
void SXSonopticApplication::currentArrangementDidChange(SXArrangement* previous) {
    stopPlayback();
    if (previous) {
        previous->getAudioMixer()->setDevice(nullptr);
        previous->removeMidiSenders();
    }
    if (_currentArrangement) {
        _currentArrangement->updateMidiSenders();
        setMixerAudioDevice(_currentArrangement->getAudioMixer());
        giveRangesToTransport();
    } else if (_audioMixer) {
        setMixerAudioDevice(_audioMixer);
    }
    ZTToneScaleController::getSharedController()->setToneScale(_currentArrangement ? _currentArrangement->getToneScale()
                                                                                   : nullptr);
    post("SXCurrentArrangmentChangedNotification"_zk, this);
    SXGlobalEffectsController::getSharedController()->updateFromArrangement(_currentArrangement);
    if (_hasMixer)
        updateMixerWindow(previous);
    updatePortamentoMenu();
}

// It is seen only while there is an arrangement, and comes back with the next one.
void SXSonopticApplication::updateMixerWindow(SXArrangement* previous) {
    ZKAudioMixerController* controller = ZKAudioMixerController::getSharedController();
    if (previous)
        _isMixerVisible = controller->isWindowVisible();
    controller->setMixer(_currentArrangement ? _currentArrangement->getAudioMixer() : nullptr);
    if (!_currentArrangement && controller->isWindowVisible())
        controller->closeWindow();
    else if (_currentArrangement && !previous && _isMixerVisible && !controller->isWindowVisible())
        controller->showWindow();
}

// Where a host leads, the arrangement takes its ranges instead.
void SXSonopticApplication::giveRangesToTransport() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->getClientMode() == ZKAudioTimeManager::ReWire2Client) {
        audioTimeManagerDidChangeCycleRange(timeManager);
        audioTimeManagerDidChangeCycleMode(timeManager);
        audioTimeManagerDidChangePlayRange(timeManager);
        return;
    }
    setPlayRange(ZKAudioTimeStamp::createWithSongTime(_currentArrangement->getArrCurrentPos()), nullptr);
    giveCycleRangeToTransport();
    giveCycleModeToTransport(_currentArrangement->getArrLoopMode());
}

void SXSonopticApplication::updatePortamentoMenu() {
    if (!_currentArrangement || !_menuItems.portamentoTimes)
        return;
    const float seconds = _currentArrangement->getArrPortamentoTime();
    const int32_t chosenIndex = seconds < 0.01F ? 0 : seconds < 0.05F ? 1 : 2;
    ZKMenu* menu = _menuItems.portamentoTimes;
    for (int32_t index = 0; index < menu->getNumberOfItems(); ++index)
        menu->getItemAtIndex(index)->setChecked(index == chosenIndex);
}

void SXSonopticApplication::setMixerAudioDevice(ZKAudioMixer* mixer) {
    if (_audioMixer && _audioMixer != mixer && _audioMixer->getDevice())
        _audioMixer->setDevice(nullptr);
    mixer->setDevice(ZKAudioDevice::getDefaultDevice());
}

void SXSonopticApplication::updateDeviceDocument() {
    auto* host = ZKCast<ZKAudioClientDevice>(ZKAudioDevice::getDefaultDevice());
    if (!host)
        return;
    SXArrangementDocument* document = getCurrentDocument();
    if (!document)
        return host->showNoDocument();
    host->showDocument(document->getFilePath());
    host->showTracks(getCurrentAudioMixer());
}

// -- Bringing windows to the front

SXArrangementController* SXSonopticApplication::showArrangementController() {
    return showArrangementControllerOfDocument(getCurrentDocument());
}

SXArrangementController* SXSonopticApplication::showArrangementControllerOfDocument(ZKDocument* document) {
    auto* controller = findController<SXArrangementController>(document, "SXArrangementController"_zk, isAny);
    if (!controller)
        return nullptr;
    setCurrentController(controller);
    controller->showWindow();
    return controller;
}

void SXSonopticApplication::showToneScalePanel() { ZTToneScaleController::getSharedController()->showWindow(); }

void SXSonopticApplication::refreshToneScaleControls() {
    ZTToneScaleController* controller = ZTToneScaleController::getSharedController();
    controller->updateTemplateIndex();
    controller->updateDisplay();
}

void SXSonopticApplication::selectTrackInArrangementWindow(int32_t trackIndex) {
    SXArrangementController* controller = _currentArrangement ? showArrangementController() : nullptr;
    if (controller && controller->getArrangementView())
        controller->getArrangementView()->selectTrackAtIndex(trackIndex);
}

void SXSonopticApplication::removeMelodyFromEditors(SXMelody* melody) {
    SXArrangementDocument* document = getCurrentDocument();
    for (SXEditorController* controller :
         ZKEach<SXEditorController>(document ? document->getWindowControllers() : nullptr))
        if (SXEditorView* view = controller->getEditorView(); view && view->isShowingMelody(melody))
            view->removeRepresentationsOfMelodies(ZKList::createWithObjects(melody));
}

void SXSonopticApplication::openEditorForTrack(int32_t trackIndex, ZKString* position) {
    SXTrack* track = _currentArrangement ? _currentArrangement->getTrackAtIndex(trackIndex) : nullptr;
    SXMelody* melody = track ? track->getMelody() : nullptr;
    if (!melody || (melody->getMelodyNotes()->getCount() > 0 && !melody->areAllSourceWavesDetected()))
        return;
    SXEditorController* controller = getEditorControllerShowingMelody(melody);
    if (!controller)
        controller = getCurrentEditorController();
    if (controller)
        controller->getEditorView()->showMelodyOfTrack(trackIndex);
    else
        controller = getCurrentDocument()->createEditorController(ZKList::createWithObjects(melody));
    if (!controller)
        return;
    const double time = position ? position->getFloatValue() : _currentArrangement->getArrCurrentPos();
    if (SXMelodyNote* note = melody->getNoteAtTime(time))
        controller->getEditorView()->centerOnNote(note);
    controller->showWindow();
}

void SXSonopticApplication::scrollToMarkerAtIndex(int32_t index) {
    SXZoroView* view = getCurrentZoroView();
    SXArrangement* arrangement = view ? view->getArrangement() : nullptr;
    if (SXTimeMarker* marker = arrangement ? arrangement->getTimeTrack()->getTimeMarkerAtIndex(index) : nullptr)
        view->scrollToMarker(marker);
}
