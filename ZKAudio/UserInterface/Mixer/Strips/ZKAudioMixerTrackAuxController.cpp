/*
 * Shows and edits the send of one track to one aux. showSlotAtIndex picks the aux, and update and
 * performAction look up its present index anew, leaving the controls and the track alone when
 * there is none. The slider holds a fader position, the track a gain.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackAuxController.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioFaderFormatter.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"

ZK_DESCRIBE(ZKAudioMixerTrackAuxController)
    .toOne<&ZKAudioMixerTrackAuxController::_gainControl>("_gainControl", "ZKControl")
    .toOne<&ZKAudioMixerTrackAuxController::_bypassButton>("_bypassButton", "ZKButton");

ZKString* ZKAudioMixerTrackAuxController::getUIDocumentName() { return "AudioMixerTrackAux"_zk; }

void ZKAudioMixerTrackAuxController::loadComponent() {
    Inherited::loadComponent();
    if (!_gainControl)
        return;
    // One formatter serves all strips; detached from its reference, it is never released.
    static ZKFormatter* const formatter = ZKNew<ZKAudioFaderFormatter>().detach();
    _gainControl->setToolTipFormatter(formatter);
    _gainControl->setMaxFloatValue(1.5f);
    _gainControl->setDefaultObjectValue(ZKNumber::createWithFloat(1));
}

void ZKAudioMixerTrackAuxController::showSlotAtIndex(int32_t index) {
    // The aux is kept, not its index: if aux 0 goes, the one at 2 is still found, now at 1. An
    // index of -1 empties the slot without asking the mixer.
    _aux = index >= 0 ? getMixer()->getAuxAtIndex(index) : nullptr;
}

int32_t ZKAudioMixerTrackAuxController::getAuxIndex() {
    return _aux && getTrack() && getMixer() ? getMixer()->getIndexOfAux(_aux) : -1;
}

void ZKAudioMixerTrackAuxController::update() {
    const int32_t index = getAuxIndex();
    if (index < 0)
        return;
    // An aux without an effect has nothing to send to, so both controls are disabled.
    const bool hasEffect = _aux->getProcessor();
    const float gain = getTrack()->getAuxGainFloatValueAtIndex(index);
    if (_gainControl) {
        _gainControl->setIsEnabled(hasEffect);
        _gainControl->setFloatValue(ZKAudioGainToFaderPosition(gain));
    }
    if (_bypassButton) {
        _bypassButton->setIsEnabled(hasEffect && gain > 0); // a silent send is neither on nor off
        // The button shows that the send is on, the opposite of bypassing.
        _bypassButton->setIntValue(!getTrack()->isAuxBypassingAtIndex(index));
    }
}

void ZKAudioMixerTrackAuxController::performAction(ZKAction* action) {
    const int32_t index = getAuxIndex();
    // Covers a missing track or mixer too, for which getAuxIndex gives -1.
    if (!isSentByControl(action) || index < 0)
        return Inherited::performAction(action);
    if (action->getControl() == _gainControl) {
        getTrack()->setAuxGainFloatValueAtIndex(ZKAudioFaderPositionToGain(_gainControl->getFloatValue()), index);
        nameEdit("Edit AUX Send Gain");
    } else if (action->getControl() == _bypassButton) {
        const bool isOn = _bypassButton->getIntValue();
        getTrack()->setIsAuxBypassingAtIndex(!isOn, index);
        nameEdit(isOn ? "Enable AUX Send" : "Disable AUX Send");
    }
}
