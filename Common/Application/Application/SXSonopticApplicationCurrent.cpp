// What follows when the user turns to another window.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/ToneScales/ZTToneScaleController.h"
#include "Common/Application/ToolWindows/SXGlobalEffectsController.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/Devices/Clients/ZKAudioClientDevice.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

void post(ZKString* name, ZKObject* sender) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(name, sender, nullptr, ZKPostNow);
}

// Does nothing at rest, so one switch may call it twice, from changeCurrentController and from
// currentArrangementDidChange.
void stopPlayback() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->isPlaying())
        timeManager->stopPlaying();
}

/// And not closed by it: then nobody hears when the key is let go, and the next command may come from a device.
bool isLeftByKey(const SXZoroViewController* controller) {
    ZKWindow* window = controller ? controller->getWindow() : nullptr;
    return ZKEvent::getCurrentEventType() == ZKEvent::KeyDown && window &&
           ZKWindow::getOpenWindows()->containsObjectIdenticalTo(window);
}

} // namespace

// -- Another window comes to the front

void SXSonopticApplication::setCurrentController(SXZoroViewController* controller) {
    // The same controller may show another arrangement than before, and that counts as a change
    // too. A null controller counts only by differing from the current one.
    const bool showsOtherArrangement = controller && controller->getArrangement() != getCurrentArrangement();
    if (controller != getCurrentController() || showsOtherArrangement)
        changeCurrentController(controller);
    updateMenuItems();
}

// Applies only while both arrangements exist and differ. A window whose controller is no
// SXZoroViewController gets false, and so does a second window of the current arrangement.
bool SXSonopticApplication::keepsMainWindow(ZKWindow* other) {
    auto* controller = ZKCast<SXZoroViewController>(other->getWindowController());
    return controller && getCurrentArrangement() && controller->getArrangement() != getCurrentArrangement() &&
           (ZKAudioTimeManager::getDefaultTimeManager()->isPlaying() ||
            awaitsTimeCodeBeside(controller->getArrangement()));
}

bool SXSonopticApplication::hasCurrentEventEndedPlaying() const {
    // The first test matters when no event is current: two null pointers would be equal and
    // wrongly answer true.
    return _endingEvent && _endingEvent == ZKEvent::getCurrentEvent();
}

void SXSonopticApplication::changeCurrentController(SXZoroViewController* controller) {
    // Both are held before makeCurrent, since the getters answer with the new state afterwards and
    // the old objects are still needed for the comparisons and for taking the old mixer off the
    // device.
    const ZKRef<SXArrangement> previousArrangement = getCurrentArrangement();
    const ZKRef<SXZoroViewController> previousController = getCurrentController();
    const int32_t previousDisplayMode = getTimeDisplayMode();
    SXZoroView* view = controller ? controller->getZoroView() : nullptr;
    if (SXFileBrowserController* tuneDepot = SXFileBrowserController::getExistingController())
        tuneDepot->getPreview().stopPreview(); // while its mixer is the one that is heard
    // Turning between two windows of one arrangement leaves the playback running. It stops when
    // the new view shows another arrangement or when there is no view.
    if (previousArrangement && (!view || view->getArrangement() != previousArrangement)) {
        const bool isPlaying = ZKAudioTimeManager::getDefaultTimeManager()->isPlaying();
        // Has to be worked out before stopPlayback and resignCurrent, while the old state can
        // still be seen. If nothing was playing, the field is cleared, so
        // hasCurrentEventEndedPlaying does not answer for an older event.
        _endingEvent = isPlaying && isLeftByKey(previousController) ? ZKEvent::getCurrentEvent() : nullptr;
        stopPlayback();
    }
    if (previousController)
        previousController->resignCurrent();

    makeCurrent(controller);
    const bool isOtherArrangement = getCurrentArrangement() != previousArrangement;
    if (isOtherArrangement && isExternalTempoRecording())
        stopExternalTempo();
    // The second condition also lets a change from no arrangement to none through, so that the
    // application's own mixer gets the device even then.
    if (isOtherArrangement || !getCurrentArrangement())
        currentArrangementDidChange(previousArrangement);
    updateMarkerMenus();
    if (getTimeDisplayMode() != previousDisplayMode)
        post("SXTimeDisplayModeChangedNotification"_zk, this);
    updateInspectorMenuItems();
    updateDeviceDocument();
    // Whoever has heard of it may have closed its window meanwhile.
    if (SXZoroViewController* present = getCurrentController())
        present->updateInspectors(true);
}

// Only one mixer has the device.
void SXSonopticApplication::currentArrangementDidChange(SXArrangement* previous) {
    // Needed although changeCurrentController stops too: that one skips it when there was no
    // previous arrangement.
    stopPlayback();
    if (previous) {
        // The old mixer lets go of the device before setMixerAudioDevice below hands it to the
        // next one.
        previous->getAudioMixer()->setDevice(nullptr);
        previous->removeMidiSenders();
    }
    if (getCurrentArrangement()) {
        getCurrentArrangement()->updateMidiSenders();
        setMixerAudioDevice(getCurrentArrangement()->getAudioMixer());
        giveRangesToTimeManager();
    } else if (_audioMixer) {
        setMixerAudioDevice(_audioMixer);
    }
    ZTToneScaleController::getSharedController()->setToneScale(
        getCurrentArrangement() ? getCurrentArrangement()->getToneScale() : nullptr);
    // Sent only after the mixer, the time manager's ranges and the tone scale have been switched,
    // so observers find these in the new state.
    post("SXCurrentArrangmentChangedNotification"_zk, this);
    SXGlobalEffectsController::getSharedController()->updateFromArrangement(getCurrentArrangement());
    if (_hasMixer)
        updateMixerWindow(previous);
    updatePortamentoMenu();
}

// It is seen only while there is an arrangement, and comes back with the next one.
void SXSonopticApplication::updateMixerWindow(SXArrangement* previous) {
    SXArrangement* arrangement = getCurrentArrangement();
    ZKAudioMixerController* controller = ZKAudioMixerController::getSharedController();
    // Noted only when leaving an arrangement. Going from A with a visible mixer to none stores
    // true and closes the window; going on to B has no previous arrangement, so the stored true
    // survives and the window returns. Reading it there would store false.
    if (previous)
        _isMixerVisible = controller->isWindowVisible();
    controller->setMixer(arrangement ? arrangement->getAudioMixer() : nullptr);
    if (!arrangement && controller->isWindowVisible())
        controller->closeWindow();
    else if (arrangement && !previous && _isMixerVisible && !controller->isWindowVisible())
        controller->showWindow();
}

void SXSonopticApplication::updatePortamentoMenu() {
    SXArrangement* arrangement = getCurrentArrangement();
    if (!arrangement || !_menuItems.portamentoTimes)
        return;
    const float seconds = arrangement->getArrPortamentoTime();
    // The limits belong to the upper choice: 0.005 gives item 0, 0.01 and 0.03 give item 1, 0.05
    // and more give item 2.
    const int32_t chosenIndex = seconds < 0.01F ? 0 : seconds < 0.05F ? 1 : 2;
    ZKMenu* menu = _menuItems.portamentoTimes;
    for (int32_t index = 0; index < menu->getNumberOfItems(); ++index)
        menu->getItemAtIndex(index)->setChecked(index == chosenIndex);
}

// Null when there is neither an arrangement nor an own mixer of the application.
ZKAudioMixer* SXSonopticApplication::getCurrentAudioMixer() {
    SXArrangement* arrangement = getCurrentArrangement();
    return arrangement ? arrangement->getAudioMixer() : _audioMixer.get();
}

void SXSonopticApplication::setMixerAudioDevice(ZKAudioMixer* mixer) {
    // Takes the device only from the application's own mixer. The mixer of a previous arrangement
    // must have been released by the caller, as currentArrangementDidChange does.
    if (_audioMixer && _audioMixer != mixer && _audioMixer->getDevice())
        _audioMixer->setDevice(nullptr);
    mixer->setDevice(ZKAudioDevice::getDefaultDevice());
}

void SXSonopticApplication::updateDeviceDocument() {
    auto* host = ZKCast<ZKAudioClientDevice>(ZKAudioDevice::getDefaultDevice());
    // With a default device of another kind there is nobody to tell.
    if (!host)
        return;
    SXArrangementDocument* document = getCurrentDocument();
    if (!document)
        return host->showNoDocument();
    host->showDocument(document->getFilePath());
    host->showTracks(getCurrentAudioMixer());
}

// -- The tone scale

void SXSonopticApplication::showToneScalePanel() { ZTToneScaleController::getSharedController()->showWindow(); }

void SXSonopticApplication::refreshToneScaleControls() {
    ZTToneScaleController* controller = ZTToneScaleController::getSharedController();
    controller->updateTemplateIndex();
    controller->updateDisplay();
}
