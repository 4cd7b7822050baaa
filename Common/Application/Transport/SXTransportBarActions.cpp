#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Application/Transport/SXTransportBarViewController.h"
#include "Common/Model/CommonModel.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

// What the user does on the transport bar. Tempo and signature, locators, recording and synchronisation go on to the
// editor and the application.

void SXTransportBarViewController::performAction(ZKAction* action) {
    nameBarOfAction(action);
    SXSongTransport* transport = SXSongTransport::get();
    const auto is = [name = action->getName()](const char* other) {
        return name && name->isEqual(ZKString::createStaticWithConstCString(other));
    };
    if (is("SXTransportBarVolumeAction"))
        changeVolume();
    else if (is("SXClickGainAction"))
        changeClickGain(action->getFloatValue());
    else if (is("SXStopPlayingAction"))
        transport->stopPlaying();
    else if (is("SXStartPlayingAction"))
        startPlaying();
    else if (is("SXPausePlayingAction"))
        ZKLog("SXPausePlayingAction not supported anymore.");
    else if (is("SXTakeLoopModeAction"))
        transport->setLoopMode(!transport->getLoopMode());
    else if (is("SXTakeSetPlayStartPosAction"))
        transport->setCurrentPositionAndScroll(_playPositionField->getFloatValue(), true);
    else if (is("SXTakeSetPlayRangeStartAction"))
        transport->setPlayRangeStart(_playStartField->getFloatValue());
    else if (is("SXTakeSetPlayRangeEndAction"))
        transport->setPlayRangeEnd(_playEndField->getFloatValue());
    else
        Inherited::performAction(action);
    if (is("SXToggleRecordingAction"))
        updateRecordButton(); // there may be nothing to record from
}

// The song may have gone on since the user began to edit what he saw.
void SXTransportBarViewController::nameBarOfAction(ZKAction* action) {
    if (!_arrangement)
        return;
    if (SXBarTimeDefinition* bar = _arrangement->getTimeTrack()->getBarPositionForTime(_barLookupPosition))
        action->getUserInfo()->setObjectForKey(bar, "barTimeDefinition"_zk);
}

void SXTransportBarViewController::changeVolume() {
    ZKAudioMixerTrack* track = getFirstTrack();
    if (!track)
        return;
    track->setGainFloatValue(ZKAudioFaderPositionToGain(_volumeSlider->getFloatValue()));
    if (ZKUndoManager* undoManager = _arrangement->getUndoManager())
        undoManager->setActionName(ZKLocalizedString("Edit Volume", "TransportBar"));
}

// How loud the click is belongs to the user's room, not to his song: there is nothing to undo.
void SXTransportBarViewController::changeClickGain(float position) {
    if (!_arrangement)
        return;
    ZKUndoManager* undoManager = _arrangement->getUndoManager();
    if (undoManager)
        undoManager->disableUndoRegistration();
    const ZKScopeExit enableAgain([undoManager] {
        if (undoManager)
            undoManager->enableUndoRegistration();
    });
    if (_arrangement->getTimeTrack()->hasMixerTrack())
        _arrangement->getTimeTrack()->getMixerTrack()->setGainFloatValue(ZKAudioFaderPositionToGain(position));
    if (!_clickButton)
        _arrangement->setClickActive(position != 0);
}

void SXTransportBarViewController::startPlaying() {
    SXSongTransport* transport = SXSongTransport::get();
    const ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->getClientMode() == ZKAudioTimeManager::ReWireClient) {
        const bool leadsHost = !_syncMasterButton || _syncMasterButton->getIntValue() != 0;
        transport->startPlayingWithMode(leadsHost ? ZKAudioTimeManager::Synchronous : ZKAudioTimeManager::Asynchronous);
    } else {
        transport->startPlaying();
    }
    if (_playButton)
        _playButton->setIntValue(timeManager->isPlaying());
}
