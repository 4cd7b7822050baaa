#include "Orvo/Engine/OVAuxVoice.h"
#include "Orvo/Engine/OVEditorNote.h"
#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVProgram.h"
#include "ZKAudio/Effects/ZKSimpleLimiter.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Processing/ZKAudioTimeEnvironment.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Processing/ZKOfflineScope.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>

// What the audio thread does.

ZKPolyMidiInstrumentVoice* OVInstrument::createVoice() { return ZKNew<OVVoice>().autorelease(); }

// -- Files

void OVInstrument::setOffline(bool isOffline) {
    Inherited::setOffline(isOffline);
    if (_isRenderingOffline.exchange(isOffline) || !isOffline)
        return;
    for (int32_t key = 0; key < static_cast<int32_t>(_keyIsDown.size()); ++key)
        if (!_isSongPlaying || _isHeldInEditorAlone[static_cast<size_t>(key)] || isRecordingKey(key))
            silenceKey(key);
    notifyParameterObservers(KeysDidChange, true);
}

void OVInstrument::silenceKey(int32_t key) noexcept {
    if (ZKPolyMidiInstrumentVoice* voice = getVoiceWithNote(key))
        voice->kill();
    if (_lastNote == key)
        _lastNote = noNote;
    _keyIsDown[static_cast<size_t>(key)] = false;
}

/// It may have been on its way when the file began.
bool OVInstrument::isKeptOutOfFile(ZKMidiEvent* event) const noexcept {
    return _isRenderingOffline && ZKCast<OVEditorNote>(event);
}

// -- Notes

void OVInstrument::noteOn(ZKMidiEvent* event, int32_t offset) {
    if (isKeptOutOfFile(event))
        return;
    const int32_t key = event->getData1() & 0x7F;
    const bool wasDown = _keyIsDown[static_cast<size_t>(key)].exchange(true);
    _lastNote = key;
    _isLastNoteOfEditor = ZKCast<OVEditorNote>(event);
    bool& isHeldInEditorAlone = _isHeldInEditorAlone[static_cast<size_t>(key)];
    isHeldInEditorAlone = _isLastNoteOfEditor && (isHeldInEditorAlone || !wasDown);
    notifyParameterObservers(KeysDidChange, true);
    if (isRunning() && !isRecordingKey(key))
        startPhrase(event, offset);
}

void OVInstrument::startPhrase(ZKMidiEvent* event, int32_t offset) {
    const int32_t key = event->getData1() & 0x7F;
    // The phrase begins anew on the voice that plays it. Other keys must not lose theirs for one that has no phrase.
    if (ZKPolyMidiInstrumentVoice* voice = getVoiceWithNote(key)) {
        takeVoice(voice, offset);
        voice->startNote(key, event->getData2(), offset);
    } else if ((*(*readProgram())->readPlayers())[static_cast<size_t>(key)]) {
        Inherited::noteOn(event, offset);
    }
}

void OVInstrument::noteOff(ZKMidiEvent* event, int32_t offset) {
    if (isKeptOutOfFile(event))
        return;
    const int32_t key = event->getData1() & 0x7F;
    if (isRecordingKey(key))
        _isHeldInEditorAlone[static_cast<size_t>(key)] = true; // it plays on for the recording
    else
        Inherited::noteOff(event, offset);
    if (_lastNote == key)
        _lastNote = noNote;
    _keyIsDown[static_cast<size_t>(key)] = false;
    notifyParameterObservers(KeysDidChange, true);
}

bool OVInstrument::isRecordingKey(int32_t key) {
    const auto* voice = static_cast<OVVoice*>(getVoiceHoldingNote(key));
    return voice && voice->isBeingRecorded();
}

void OVInstrument::allNotesOff(ZKMidiEvent* event, int32_t offset) {
    if (isKeptOutOfFile(event))
        return;
    Inherited::allNotesOff(event, offset);
    if (event && event->isNoteOn()) // it takes the place of notes whose keys are still held
        return;
    _lastNote = noNote;
    for (std::atomic<bool>& isDown : _keyIsDown)
        isDown = false;
    notifyParameterObservers(KeysDidChange, true);
}

// -- Parameters

/// Calls the function with the value of each parameter that moves the target at the key.
template <class Function>
void OVInstrument::forEachParameter(OVParameterMapping::Target target, int32_t key,
                                    Function&& function) const noexcept {
    for (uint32_t mask = (*readProgram())->getParameterMask(target, key); mask != 0; mask &= mask - 1)
        function(_parameterValues[static_cast<size_t>(std::countr_zero(mask))].load(std::memory_order_relaxed));
}

/// Each parameter goes from one octave down to one up.
float OVInstrument::computeOctaveFactor(OVParameterMapping::Target target, int32_t key) const noexcept {
    float factor = 1;
    forEachParameter(target, key, [&](float value) { factor *= std::exp2(2 * value - 1); });
    return factor;
}

float OVInstrument::computeGainFactor(int32_t key) const noexcept {
    float factor = 1;
    forEachParameter(OVParameterMapping::Gain, key, [&](float value) { factor *= value; });
    return factor;
}

float OVInstrument::computePanOffset(int32_t key) const noexcept {
    float offset = 0;
    forEachParameter(OVParameterMapping::Pan, key, [&](float value) { offset += 2 * value - 1; });
    return offset;
}

float OVInstrument::computePitchFactor(int32_t key) const noexcept {
    return computeOctaveFactor(OVParameterMapping::Pitch, key);
}

float OVInstrument::computeFormantFactor(int32_t key) const noexcept {
    return computeOctaveFactor(OVParameterMapping::Formant, key);
}

float OVInstrument::getAuditionFactor() const noexcept {
    return _isAuditioning && !_isRenderingOffline ? OVAuxVoice::getAuditionLevel() : 1;
}

// -- Sound

void OVInstrument::process(float** in, float** out, int32_t frames) {
    const ZKOfflineScope offline(_isRenderingOffline);
    followHostTempo();
    Inherited::process(in, out, frames);
    if (!isRunning())
        return;
    if (!_isRenderingOffline)
        _auditionVoice->process(in, out, frames);
    if (hasSound() || _auditionVoice->hasSound())
        limitOutputs(out, frames, (*readProgram())->getGain());
}

/// Before the buffer sounds: it plays at that tempo already.
void OVInstrument::followHostTempo() noexcept {
    const OVHostTime time = findHostTime();
    _isSongPlaying = time.beat.has_value();
    for (ZKPolyMidiInstrumentVoice* voice : getVoices())
        static_cast<OVVoice*>(voice)->setHostTime(time);
    if (!time.isFollowed || !isNewHostTempo(time.tempo))
        return;
    _returnsToHostTempo = false;
    _lastHostTempo = _hostTempo = time.tempo;
    for (ZKPolyMidiInstrumentVoice* voice : getVoices())
        static_cast<OVVoice*>(voice)->followHostTempo(time.tempo);
    notifyParameterObservers(HostTempoDidChange, true);
}

bool OVInstrument::isNewHostTempo(double tempo) const noexcept {
    return tempo != _lastHostTempo || _returnsToHostTempo;
}

/// Its tempo is followed unless the user has chosen another one or the program has its own.
OVHostTime OVInstrument::findHostTime() noexcept {
    const ZKAudioTimeEnvironment* environment = getTimeEnvironment();
    const double tempo = environment && environment->isTempoValid() ? environment->getTempo() : 0;
    if (!std::isfinite(tempo) || !(tempo > 0))
        return {};
    const ZKAudioTimeStamp* timeStamp = getTimeStamp();
    const bool isBeatKnown = environment->isPlayStateValid() && environment->isPlaying() && timeStamp &&
                             timeStamp->isBeatValid() && std::isfinite(timeStamp->getBeat());
    return {.beat = isBeatKnown ? std::optional(timeStamp->getBeat()) : std::nullopt,
            .tempo = tempo,
            .isFollowed = (*readProgram())->isAutosyncTempo() && (tempo == _hostTempo || isNewHostTempo(tempo))};
}

void OVInstrument::limitOutputs(float** out, int32_t frames, float gain) noexcept {
    ZKAudioSilenceInvalidSamples(out, getOutputChannelCount(), frames);
    for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
        for (float& sample : std::span(out[channel], static_cast<size_t>(std::max(frames, 0))))
            sample = ZKAudioSoftLimit(sample * gain, kneeLevel);
}
