#include "Common/Application/Application/SXSonopticApplication.h"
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
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    const auto is = [name = action->getName()](const char* other) {
        return name && name->isEqual(ZKString::createStaticWithConstCString(other));
    };
    if (is("SXTransportBarVolumeAction"))
        changeVolume();
    else if (is("SXClickGainAction"))
        changeClickGain(action->getFloatValue());
    else if (is("SXStopPlayingAction"))
        application->stopPlaying();
    else if (is("SXStartPlayingAction"))
        startPlaying();
    else if (is("SXPausePlayingAction"))
        ZKLog("SXPausePlayingAction not supported anymore.");
    else if (is("SXTakeLoopModeAction"))
        application->setLoopMode(!application->getLoopMode());
    else if (is("SXTakeSetPlayStartPosAction"))
        application->setCurrentPositionAndScroll(_playPositionField->getFloatValue(), true);
    else if (is("SXTakeSetPlayRangeStartAction"))
        application->setPlayRangeStart(_playStartField->getFloatValue());
    else if (is("SXTakeSetPlayRangeEndAction"))
        application->setPlayRangeEnd(_playEndField->getFloatValue());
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
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    if (transport->getClientMode() == ZKAudioTimeManager::ReWireClient) {
        const bool leadsHost = !_syncMasterButton || _syncMasterButton->getIntValue() != 0;
        application->startPlayingWithMode(leadsHost ? ZKAudioTimeManager::Synchronous
                                                    : ZKAudioTimeManager::Asynchronous);
    } else {
        application->startPlaying();
    }
    if (_playButton)
        _playButton->setIntValue(transport->isPlaying());
}
