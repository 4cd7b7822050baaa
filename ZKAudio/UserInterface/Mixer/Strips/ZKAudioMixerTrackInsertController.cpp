/*
 * Runs one insert slot of a mixer track's strip. showSlotAtIndex picks the insert, update copies
 * its state to the controls, and performAction carries the user's choices back to the insert or to
 * the mixer's controller. The insert that was picked is what these steps share, and it may be null
 * for an empty slot. The bypass button reads the other way round from the insert: it is on while
 * the effect is not bypassed.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackInsertController.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerInsert.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"

ZK_DESCRIBE(ZKAudioMixerTrackInsertController)
    .toOne<&ZKAudioMixerTrackInsertController::_popUp>("_popUp", "ZKPullDownButton")
    .toOne<&ZKAudioMixerTrackInsertController::_bypassButton>("_bypassButton", "ZKPopUpButton")
    .toOne<&ZKAudioMixerTrackInsertController::_editButton>("_editButton", "ZKPopUpButton");

ZKString* ZKAudioMixerTrackInsertController::getUIDocumentName() { return "AudioMixerTrackInsert"_zk; }

// A negative index empties the slot. For others the track has to be set already, since it is asked
// for the insert here. The controls keep their old state until update is called.
void ZKAudioMixerTrackInsertController::showSlotAtIndex(int32_t index) {
    _insert = index >= 0 ? getTrack()->getInsertAtIndex(index) : nullptr;
}

void ZKAudioMixerTrackInsertController::update() {
    if (!getTrack())
        return;
    ZKAudioProcessor* effect = _insert ? _insert->getProcessor() : nullptr;
    // Without an insert there is no effect either, so hasEditor has to be false for null: it keeps
    // this line and those below from using a null insert.
    const bool canBeOn = hasEditor(effect) && _insert->canProcess();
    if (_bypassButton) {
        _bypassButton->setIsEnabled(canBeOn);
        _bypassButton->setIntValue(canBeOn && !_insert->isBypassing());
    }
    const int32_t channelFormat = getTrack()->getChannelFormat();
    showEffect(_popUp, effect, getMixerController()->getInsertMenu(channelFormat), "Insert");
    // The track has got other channels since the effect was chosen.
    if (_popUp && hasEditor(effect) && !canBeOn)
        _popUp->setToolTip(ZKString::createWithFormatString(
            channelFormat == ZKAudioMono ? ZKLocalizedString("%@ does not work in a mono track.", "AudioMixer")
                                         : ZKLocalizedString("%@ does not work in a stereo track.", "AudioMixer"),
            getTitleOfProcessor(effect)));
}

void ZKAudioMixerTrackInsertController::performAction(ZKAction* action) {
    // Actions with a name are looked at first, whichever control sent them. What comes from no
    // control goes to the base class, and of the rest the bypass button alone has an effect here.
    if (isNamed(action, "ZKAudioMixerChoosePlugIn"))
        chooseEffect(action, _insert.get(), "Select Insert Effect");
    else if (isNamed(action, "ZKAudioMixerEditPlugIn"))
        getMixerController()->openProcessorPanel(_insert ? _insert->getProcessor() : nullptr);
    else if (!isSentByControl(action))
        Inherited::performAction(action);
    else if (action->getControl() == _bypassButton)
        switchEffect(_bypassButton->getIntValue());
}

void ZKAudioMixerTrackInsertController::switchEffect(bool isOn) {
    if (!_insert || !_insert->getProcessor())
        return;
    // Turns the button's sense round: on, which is 1, means that bypassing is false.
    _insert->setIsBypassing(!isOn);
    nameEdit(isOn ? "Enable Insert" : "Disable Insert");
}
