/*
 * Connects the main output of the mixer with its controls in both directions: update and
 * updateMeters show what the mixer has, performAction passes on what the user sets. A Side bundles
 * the controls of one channel, so that left and right share the same code. Faders hold positions
 * and the mixer holds gains, so values are converted on their way. update needs a mixer, while
 * performAction checks for one itself.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterIOController.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMeterView.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"

ZK_DESCRIBE(ZKAudioMixerMasterIOController)
    .toOne<&ZKAudioMixerMasterIOController::_outputPopUp>("_outputPopUp", "ZKPopUpButton")
    .toOne<&ZKAudioMixerMasterIOController::_syncGainsButton>("_syncGainsButton", "ZKButton")
    .toOne<&ZKAudioMixerMasterIOController::_playThoughButton>("_playThoughButton", "ZKButton")
    .toOne<&ZKAudioMixerMasterIOController::_leftGainControl>("_leftGainControl", "ZKControl")
    .toOne<&ZKAudioMixerMasterIOController::_rightGainControl>("_rightGainControl", "ZKControl")
    .toOne<&ZKAudioMixerMasterIOController::_leftMeterView>("_leftMeterView", "ZKAudioMeterView")
    .toOne<&ZKAudioMixerMasterIOController::_rightMeterView>("_rightMeterView", "ZKAudioMeterView")
    .toOne<&ZKAudioMixerMasterIOController::_leftGainLabel>("_leftGainLabel", "ZKLabel")
    .toOne<&ZKAudioMixerMasterIOController::_rightGainLabel>("_rightGainLabel", "ZKLabel")
    .toOne<&ZKAudioMixerMasterIOController::_titleLabel>("_titleLabel", "ZKLabel");

namespace {

// Without default preferences the value is dropped.
void store(ZKNumber* value, ZKString* key) {
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(value, key);
}

} // namespace

ZKString* ZKAudioMixerMasterIOController::getUIDocumentName() { return "AudioMixerMasterIO"_zk; }

void ZKAudioMixerMasterIOController::loadComponent() {
    Inherited::loadComponent();
    if (_playThoughButton)
        _playThoughButton->setTitle("Rec Monitor"_zk);
    if (_syncGainsButton) {
        _syncGainsButton->setTitle("Sync Faders"_zk);
        // The faders start out synchronized. This state lives only in the button, and editGain
        // reads it there.
        _syncGainsButton->setIntValue(1);
    }
}

ZKAudioMixerMasterIOController::Side ZKAudioMixerMasterIOController::getLeftSide() {
    // Built afresh for each use, as the main output can change. With main out channel 2 the left
    // side is channel 2 and the right one 3. The pointers aren't retained, so a Side is for use at
    // once.
    return {_leftGainControl, _leftGainLabel, _leftMeterView, getMixer()->getMainOutChannel()};
}

ZKAudioMixerMasterIOController::Side ZKAudioMixerMasterIOController::getRightSide() {
    return {_rightGainControl, _rightGainLabel, _rightMeterView, getMixer()->getMainOutChannel() + 1};
}

// -- From the mixer to the controls

void ZKAudioMixerMasterIOController::update() {
    updateSide(getLeftSide());
    updateSide(getRightSide());
    if (_titleLabel)
        setNameFont(_titleLabel);
    if (_playThoughButton)
        _playThoughButton->setIntValue(getMixer()->isPlayingThrough());
    if (_outputPopUp) {
        _outputPopUp->setMenu(getMixerController()->getStereoOutputMenu());
        _outputPopUp->setStringValue(getMixer()->getMainOutChannelStringValue());
    }
}

void ZKAudioMixerMasterIOController::updateSide(const Side& side) {
    const float gain = getMixer()->getGainForOutputChannelAtIndex(side.channel);
    if (side.gainControl) {
        side.gainControl->setFloatValue(ZKAudioGainToFaderPosition(gain));
        // The default is a position too, not a gain, since it goes to the same control.
        side.gainControl->setDefaultObjectValue(
            ZKNumber::createWithFloat(ZKAudioGainToFaderPosition(getMixer()->getDefaultOutputGain())));
    }
    ZKString* text = ZKAudioMixerController::getTextOfGain(gain);
    // A gain of zero has no finite value in decibels, so its text goes without the unit.
    if (side.gainLabel)
        side.gainLabel->setTitle(gain > 0 ? ZKString::createWithFormat("%@ db", text) : text);
}

void ZKAudioMixerMasterIOController::updateMeters() {
    // The peak is shown on the scale of the faders.
    for (const Side& side : {getLeftSide(), getRightSide()})
        if (side.meterView)
            updateMeter(side, ZKAudioGainToFaderPosition(getMixer()->takePeakLevelOfOutputChannel(side.channel)));
}

// That it was too loud is seen until the song stops.
void ZKAudioMixerMasterIOController::updateMeter(const Side& side, float level) {
    side.meterView->setLevel(level, 0);
    // A level of 1 or more sets the mark even when nothing plays. After 1.1 and then 0.4 the mark
    // stays during playing; the first level below 1 after the stop clears it.
    if (level >= 1)
        side.meterView->setOverloaded(true);
    else if (!ZKAudioTimeManager::getDefaultTimeManager()->isPlaying())
        side.meterView->setOverloaded(false);
}

// -- From the controls to the mixer

void ZKAudioMixerMasterIOController::performAction(ZKAction* action) {
    if (!isSentByControl(action) || !getMixer())
        return Inherited::performAction(action);
    // The sync button has no branch, since its state matters only at the next move of a fader.
    const ZKControl* control = action->getControl();
    if (control == _outputPopUp)
        selectOutput();
    else if (control == _playThoughButton)
        editPlayingThrough();
    else if (control == _leftGainControl)
        editGain(getLeftSide(), getRightSide());
    else if (control == _rightGainControl)
        editGain(getRightSide(), getLeftSide());
}

void ZKAudioMixerMasterIOController::selectOutput() {
    getMixer()->setMainOutChannelStringValue(_outputPopUp->getStringValue());
    nameEdit("Select Main Output");
    // Read back from the mixer, which has turned the chosen text into a channel.
    store(ZKNumber::createWithInt(getMixer()->getMainOutChannel()), "ZKAudioMixerDefaultMainOut"_zk);
}

void ZKAudioMixerMasterIOController::editPlayingThrough() {
    const bool isOn = _playThoughButton->getIntValue();
    getMixer()->setIsPlayingThrough(isOn);
    store(ZKNumber::createWithBool(isOn), "ZKAudioMixerIsPlayingThrough"_zk);
}

void ZKAudioMixerMasterIOController::editGain(const Side& side, const Side& otherSide) {
    const float position = side.gainControl->getFloatValue();
    const float gain = ZKAudioFaderPositionToGain(position);
    // Both faders take the same position, so a difference between them is lost. With the sync on,
    // moving the left one to 0.8 sets the right one to 0.8 and passes on one master gain; with it
    // off, only the gain of side.channel is set.
    const bool movesBoth = _syncGainsButton && _syncGainsButton->getIntValue();
    // A moved fader clears its overload mark at once, even during playing.
    if (side.meterView)
        side.meterView->setOverloaded(false);
    if (movesBoth && otherSide.meterView)
        otherSide.meterView->setOverloaded(false);
    if (movesBoth && otherSide.gainControl)
        otherSide.gainControl->setFloatValue(position);
    if (movesBoth)
        getMixer()->setMasterGainFloatValue(gain);
    else
        getMixer()->setGainForOutputChannelAtIndex(gain, side.channel);
    nameEdit("Edit Master Level");
}
