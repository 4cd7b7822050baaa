// What the user does on a control surface, and what that does to the mixer and the transport.

#include "Common/Application/Surfaces/SXRemoteMixerCtrl.h"
#include "Common/Application/Transport/SXSongRecorder.h"
#include "ZKAudio/Midi/ZKMidiDeviceInput.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKTimer.h"

#include <algorithm>
#include <cmath>

namespace {

SXSongRecorder* getTransport() { return SXSongRecorder::get(); }

double getNow() { return ZKEventLoop::getMainLoop().getTime(); }

} // namespace

// -- Faders. They travel a little further than those of the mixer's window.

namespace {

// The top of a surface's fader stands for 1.27 on the scale of the mixer's window. Both
// conversions below have to use the same factor, or a fader would jump when its own value is sent
// back.
constexpr float travel = 1.27F;

} // namespace

float SXRemoteMixerCtrl::gainForFaderPosition(int32_t position) const {
    return ZKAudioFaderPositionToGain(static_cast<float>(position) / static_cast<float>(_highestFaderPosition) *
                                      travel);
}

// The inverse of gainForFaderPosition, rounded to the nearest step by the added 0.5. Gains beyond
// the reach of the fader end up at its top or bottom.
int32_t SXRemoteMixerCtrl::faderPositionForGain(float gain) const {
    const float position = ZKAudioGainToFaderPosition(gain) / travel * static_cast<float>(_highestFaderPosition) + 0.5F;
    return std::clamp(ZKTruncate(position), 0, _highestFaderPosition);
}

// Applies the position at once, while moveFader limits how often that happens. The address of the
// Fader entry tells the device step which control is moving; the encoders hand over theirs in the
// same way.
void SXRemoteMixerCtrl::setGainFromFader(int32_t fader, int32_t position) {
    if (fader < 0 || fader >= _faderCount)
        return;
    ZKContinueDeviceStep(&_faders[fader]);
    applyFaderPosition(fader, position);
}

// The master fader writes one gain to all output channels, so differences between them are lost. A
// strip without a track changes nothing.
void SXRemoteMixerCtrl::applyFaderPosition(int32_t fader, int32_t position) {
    ZKAudioMixer* mixer = getMixer();
    if (!mixer)
        return;
    const float gain = gainForFaderPosition(position);
    if (fader == _masterFaderIndex)
        for (int32_t channel = 0; channel < mixer->getNumberOfOutputChannels(); ++channel)
            mixer->setGainForOutputChannelAtIndex(gain, channel);
    else if (ZKAudioMixerTrack* track = getTrackForStrip(fader))
        track->setGainFloatValue(gain);
    nameStep(fader == _masterFaderIndex ? "Edit Master Level" : "Edit Track Level");
}

// Limits how often one fader changes the mixer. With moves at 1.00, 1.03 and 1.06 seconds, the
// first is applied, the second waits because only 0.03 have passed, and the third is applied since
// 0.06 exceeds the 0.05. A last move that waits is applied later by the timer, so the place where
// the fader comes to rest isn't lost.
void SXRemoteMixerCtrl::moveFader(int32_t fader, int32_t position, double time) {
    constexpr double shortestInterval = 0.05;
    if (fader < 0 || fader >= _faderCount)
        return;
    ZKContinueDeviceStep(&_faders[fader]);
    _faders[fader].receivedPosition = position;
    if (time - _faders[fader].appliedTime <= shortestInterval)
        return deferFaderValue(fader);
    _faders[fader].appliedTime = time;
    // Whatever was waiting is older than this position. If it stayed due, the timer would apply
    // the fader a second time and could undo a change made elsewhere meanwhile.
    _faders[fader].dueTime.reset();
    applyFaderPosition(fader, position);
}

void SXRemoteMixerCtrl::deferFaderValue(int32_t fader) {
    constexpr double delay = 0.1;
    // Due times are on the main loop's clock, which applyDeferredFaderValues compares them with,
    // not on that of the event.
    _faders[fader].dueTime = getNow() + delay;
    startTimer(_faderTimer, call<&SXRemoteMixerCtrl::applyDeferredFaderValues>, delay);
}

void SXRemoteMixerCtrl::applyDeferredFaderValues() {
    // During a pause the due times and the timer stay as they are, so a later tick makes up for
    // it.
    if (!ZKMidiDevicePause::isActive())
        applyFaderValuesDueBy(getNow());
}

// Passing INFINITY applies all that waits, due or not. Callers do so before anything that would
// change which step or which track a waiting value belongs to.
void SXRemoteMixerCtrl::applyFaderValuesDueBy(double time) {
    for (int32_t fader = 0; fader < _faderCount; ++fader)
        if (std::optional<double>& dueTime = _faders[fader].dueTime; dueTime && *dueTime <= time) {
            dueTime.reset();
            applyFaderPosition(fader, _faders[fader].receivedPosition);
        }
    // Another fader may be due later, so the timer stops only when none waits.
    if (std::ranges::none_of(_faders, [](const Fader& fader) { return fader.dueTime.has_value(); }))
        stopTimer(_faderTimer);
}

// -- The strips' buttons and encoders

// A fader that has just been let go belongs to the step before.
void SXRemoteMixerCtrl::beginButtonStep() {
    applyFaderValuesDueBy(INFINITY);
    ZKBeginDeviceStep();
}

// As the mixer's window does.
void SXRemoteMixerCtrl::nameStep(const char* name) {
    ZKUndoManager* undoManager = getMixer() ? getMixer()->getUndoManager() : nullptr;
    if (undoManager && undoManager->hasUncommittedChanges()) // else the next step would get the name
        undoManager->setActionName(ZKLocalizedString(name, "AudioMixer"));
}

void SXRemoteMixerCtrl::selectButton(int32_t button) {
    // An empty strip gives null. Selecting changes nothing in the mixer, so it begins no step.
    _selectedTrack = getTrackForStrip(button - _selectButtonBase);
    refreshStrips();
}

// The step begins even on an empty strip, which also brings waiting fader values into the mixer.
// The name is chosen after the switch, so isMuted() already gives the new state; solo and record
// arm work alike.
void SXRemoteMixerCtrl::muteButton(int32_t button) {
    beginButtonStep();
    if (ZKAudioMixerTrack* track = getTrackForStrip(button - _muteButtonBase)) {
        track->changeIsMuted(!track->isMuted());
        nameStep(track->isMuted() ? "Mute Track" : "Unmute Track");
    }
}

void SXRemoteMixerCtrl::soloButton(int32_t button) {
    beginButtonStep();
    if (ZKAudioMixerTrack* track = getTrackForStrip(button - _soloButtonBase)) {
        track->changeIsSolo(!track->isSolo());
        nameStep(track->isSolo() ? "Switch Solo On" : "Switch Solo Off");
    }
}

void SXRemoteMixerCtrl::recordArmButton(int32_t button) {
    beginButtonStep();
    if (ZKAudioMixerTrack* track = getTrackForStrip(button - _recordArmButtonBase)) {
        track->setIsRecording(!track->isRecording());
        nameStep(track->isRecording() ? "Enable Track Recording" : "Disable Track Recording");
    }
}

// One step moves the pan by 0.5 / _panStepCount, which with 24 steps is about 0.021, or 48 steps
// from the middle to one side. It returns before continuing a step when there is no track or no
// movement.
void SXRemoteMixerCtrl::panTrackByDelta(int32_t strip, int32_t steps) {
    constexpr float range = 0.5F;
    ZKAudioMixerTrack* track = getTrackForStrip(strip);
    if (!track || steps == 0)
        return;
    ZKContinueDeviceStep(&_encoders[strip]);
    track->setPanFloatValue(
        std::clamp(track->getPanFloatValue() + range * static_cast<float>(steps) / static_cast<float>(_panStepCount),
                   -1.0F, 1.0F));
    nameStep("Edit Track Panorama");
}

void SXRemoteMixerCtrl::centerPan(int32_t button) {
    beginButtonStep();
    if (ZKAudioMixerTrack* track = getTrackForStrip(button - _encoderPushButtonBase))
        track->setPanFloatValue(0);
    nameStep("Edit Track Panorama");
}

void SXRemoteMixerCtrl::setBankOffset(int32_t offset) {
    const int32_t trackCount = getMixer() ? getMixer()->getNumberOfVisibleTracks() : 0;
    applyFaderValuesDueBy(INFINITY); // they are for the tracks that were there
    // The last bank is kept full: with 20 tracks and 8 strips, an offset of 16 becomes 12. With 5
    // tracks the upper limit is -3, so the maximum with 0 has to be taken last; std::clamp
    // wouldn't allow such limits.
    _bankOffset = std::max(0, std::min(offset, trackCount - _stripCount));
    refreshStrips();
}

// -- The transport

void SXRemoteMixerCtrl::jog(int32_t steps, double time) {
    if (steps != 0)
        getTransport()->jogScrub(steps, time, _jogStepCount);
}

// Returns true for any transport button, also when it is released, so that the caller doesn't look
// for another meaning. Rewind and fast forward need both press and release, while the others act
// on the press alone.
bool SXRemoteMixerCtrl::handleTransportButton(int32_t button, int32_t value) {
    const bool isPressed = value == _buttonPressedValue;
    if (button == _rewindButton) {
        showLed(button, isPressed);
        getTransport()->setFastRewind(isPressed);
    } else if (button == _fastForwardButton) {
        showLed(button, isPressed);
        getTransport()->setFastForward(isPressed);
    } else if (button == _stopButton) {
        showLed(button, isPressed);
        if (isPressed)
            getTransport()->stopPlaying();
    } else if (button != _scrubButton && button != _playButton && button != _recordButton) {
        return false;
    } else if (isPressed) {
        pressTransportButton(button);
    }
    return true;
}

// As a surface can't that is no longer there.
void SXRemoteMixerCtrl::releaseTransportButtons() {
    // The lights tell which buttons are held, so this has to run before resetSurfaceState forgets
    // them. Without the release, a winding transport would go on winding.
    for (const int32_t button : {_rewindButton, _fastForwardButton, _stopButton})
        if (_ledStates[button] == _ledOnValue)
            handleTransportButton(button, 0);
}

// Their lights follow the transport.
void SXRemoteMixerCtrl::pressTransportButton(int32_t button) {
    SXSongRecorder* transport = getTransport();
    if (button == _scrubButton)
        return transport->toggleScrubPlayback();
    if (button == _recordButton)
        return transport->toggleRecording();
    // Returning here keeps a take from being interrupted by the restart below.
    if (transport->isRecordingSound()) // many press it together with the record button
        return;
    if (!transport->isPlaying())
        return transport->startPlaying();
    // Pressing play during playback stops and goes on at once; staying stopped is left to the stop
    // button.
    transport->stopPlaying();
    transport->goOnPlaying();
}
