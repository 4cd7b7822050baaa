/*
 * Turns MIDI events into phrase voices and renders them into the output buffers. The note methods
 * record for a key whether the host or the editor holds it, then start or stop voices to match.
 * They read `_isSongPlaying`, which `process` renews before it renders: while it is true the two
 * sources are kept apart, otherwise they act as one player. `process` hands the host's time to the
 * voices first, renders them, adds the audition voice when no file is written, and ends with the
 * program's gain and the soft limit.
 */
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

namespace {

bool isOfEditor(ZKMidiEvent* event) { return ZKCast<OVEditorNote>(event); }

} // namespace

ZKPolyMidiInstrumentVoice* OVInstrument::createVoice() { return ZKNew<OVVoice>().autorelease(); }

// -- Files

void OVInstrument::setOffline(bool isOffline) {
    Inherited::setOffline(isOffline);
    // `exchange` gives back the former state, so what follows runs just on the change from live to
    // offline, and not when it is set again.
    if (_isRenderingOffline.exchange(isOffline) || !isOffline)
        return;
    // Notes of a running song belong in the file and play on; with the song standing, the host's
    // voices are cut as well.
    for (ZKPolyMidiInstrumentVoice* voice : getVoices())
        if (!_isSongPlaying || static_cast<OVVoice*>(voice)->isOfEditor())
            voice->kill();
    // From now on `noteOff` ignores the editor, so a key that it still held could not be let go by
    // its own key-up.
    for (auto& isHeldBy : _keyIsHeldBy) {
        isHeldBy[Host] = isHeldBy[Host] && _isSongPlaying;
        isHeldBy[Editor] = false;
    }
    forgetLastNoteOnceItIsUp();
    notifyParameterObservers(KeysDidChange, true);
}

/// It may have been on its way when the file began.
bool OVInstrument::isKeptOutOfFile(ZKMidiEvent* event) const noexcept {
    return _isRenderingOffline && isOfEditor(event);
}

// -- Notes. While the host's song plays, it and the user's editor leave one another's notes alone. Otherwise all notes
// are the user's, wherever he plays them, and a key sounds once.

void OVInstrument::noteOn(ZKMidiEvent* event, int32_t offset) {
    if (isKeptOutOfFile(event))
        return;
    // The mask keeps the index within the 128 entries of `_keyIsHeldBy`.
    const int32_t key = event->getData1() & 0x7F;
    _lastNote = key;
    // Set before the phrase starts, since `startPhrase` chooses the key's player by it.
    _isLastNoteOfEditor = isOfEditor(event);
    auto& isHeldBy = _keyIsHeldBy[static_cast<size_t>(key)];
    isHeldBy[_isLastNoteOfEditor ? Editor : Host] = true;
    // With the song standing a key has one holder, the last who pressed it. If the host presses 60
    // and then the editor does, just the editor's flag stays set.
    if (!_isSongPlaying)
        isHeldBy[_isLastNoteOfEditor ? Host : Editor] = false;
    notifyParameterObservers(KeysDidChange, true);
    // A key counts as held even when the instrument isn't running; it merely makes no sound.
    if (isRunning())
        startPhrase(event, offset);
}

// Restarts the voice that `findVoiceFor` gives, and otherwise takes one through the base class, if
// the key has a player for this source.
void OVInstrument::startPhrase(ZKMidiEvent* event, int32_t offset) {
    const int32_t key = event->getData1() & 0x7F;
    // The phrase begins anew on the voice that plays it. Other keys must not lose theirs for one that has no phrase.
    if (OVVoice* voice = findVoiceFor(event)) {
        // A phrase that is being recorded isn't begun anew; the key press has then changed no more
        // than the held state.
        if (voice->isBeingRecorded())
            return;
        takeVoice(voice, offset);
        voice->startNote(key, event->getData2(), offset);
    } else if ((*(*readProgram())->readPlayers())[static_cast<size_t>(key)].get(_isLastNoteOfEditor)) {
        Inherited::noteOn(event, offset);
    }
}

/// The last one that plays the key or, where the event lets it go, still holds it.
OVVoice* OVInstrument::findVoiceFor(ZKMidiEvent* event) const noexcept {
    OVVoice* voiceOfOther = nullptr;
    // Searches from the back of the list and returns at once for a voice of the event's own
    // source.
    for (auto place = getVoices().rbegin(); place != getVoices().rend(); ++place) {
        auto* voice = static_cast<OVVoice*>(place->get());
        // A note-on may take a voice that is already released and restart it, while a note-off
        // passes over it, so that it isn't stopped twice.
        if (voice->getNote() != event->getData1() || (event->isNoteOff() && voice->isReleased()))
            continue;
        if (voice->isOfEditor() == isOfEditor(event))
            return voice;
        // The other source's voice is a fallback while the song stands. When it plays and the host
        // sounds key 60, the editor's key 60 finds nothing here and gets a voice of its own.
        if (!voiceOfOther && !_isSongPlaying)
            voiceOfOther = voice;
    }
    return voiceOfOther;
}

void OVInstrument::noteOff(ZKMidiEvent* event, int32_t offset) {
    if (isKeptOutOfFile(event))
        return;
    if (OVVoice* voice = findVoiceFor(event); voice && !voice->isBeingRecorded()) // which plays on for the file
        voice->stopNote(event->getData2(), offset);
    auto& isHeldBy = _keyIsHeldBy[static_cast<size_t>(event->getData1() & 0x7F)];
    const bool wasHeld = isHeldBy[isOfEditor(event) ? Editor : Host].exchange(false);
    // The key-up came from a side that no longer holds the key, because the other one pressed it
    // later. It then frees the key for both, just as `findVoiceFor` lets it stop the other's
    // voice.
    if (!wasHeld && !_isSongPlaying)
        isHeldBy[isOfEditor(event) ? Host : Editor] = false;
    forgetLastNoteOnceItIsUp();
    notifyParameterObservers(KeysDidChange, true);
}

void OVInstrument::allNotesOff(ZKMidiEvent* event, int32_t offset) {
    if (isKeptOutOfFile(event))
        return;
    // A note-on as the event means that a new note replaces the ones that sound. The voices are
    // released, but the held flags stay.
    if (event && event->isNoteOn())
        return releaseReplacedNotes(event, offset);
    Inherited::allNotesOff(event, offset);
    for (auto& isHeldBy : _keyIsHeldBy)
        isHeldBy[Host] = isHeldBy[Editor] = false;
    forgetLastNoteOnceItIsUp();
    notifyParameterObservers(KeysDidChange, true);
}

/// Their keys may still be held.
void OVInstrument::releaseReplacedNotes(ZKMidiEvent* event, int32_t offset) {
    // While the song plays, a new note replaces those of its own source and leaves the other's
    // sounding.
    for (ZKPolyMidiInstrumentVoice* voice : getVoices())
        if (!voice->isFree() && !voice->isReleased() &&
            (!_isSongPlaying || static_cast<OVVoice*>(voice)->isOfEditor() == isOfEditor(event)))
            voice->stopNote(0, offset);
}

// Call it after the held flags have changed. It doesn't go back to an earlier key: with 60 held,
// pressing and releasing 64 leaves `noNote`.
void OVInstrument::forgetLastNoteOnceItIsUp() noexcept {
    if (const int32_t key = _lastNote; key != noNote && !isKeyDown(key))
        _lastNote = noNote;
}

// -- Parameters

/// Calls the function with the value of each parameter that moves the target at the key.
template <class Function>
void OVInstrument::forEachParameter(OVParameterMapping::Target target, int32_t key,
                                    Function&& function) const noexcept {
    // Each set bit is the index of a parameter, and `mask &= mask - 1` clears the lowest one. A
    // mask of binary 1010 calls the function for parameter 1, then 3. Bits above 7 would reach
    // past `_parameterValues`.
    for (uint32_t mask = (*readProgram())->getParameterMask(target, key); mask != 0; mask &= mask - 1)
        function(_parameterValues[static_cast<size_t>(std::countr_zero(mask))].load(std::memory_order_relaxed));
}

/// Each parameter goes from one octave down to one up.
float OVInstrument::computeOctaveFactor(OVParameterMapping::Target target, int32_t key) const noexcept {
    float factor = 1;
    // A value of 0 gives 0.5, 0.5 gives 1 and 1 gives 2. Factors multiply, so two parameters at 1
    // raise by two octaves, to 4.
    forEachParameter(target, key, [&](float value) { factor *= std::exp2(2 * value - 1); });
    return factor;
}

float OVInstrument::computeGainFactor(int32_t key) const noexcept {
    float factor = 1;
    // One parameter at 0 silences the key, whatever the others are; without a parameter the gain
    // stays 1.
    forEachParameter(OVParameterMapping::Gain, key, [&](float value) { factor *= value; });
    return factor;
}

float OVInstrument::computePanOffset(int32_t key) const noexcept {
    float offset = 0;
    // Maps 0 to 1 onto -1 to 1, with 0.5 as the centre. The sum isn't clamped here: two parameters
    // at 1 give 2.
    forEachParameter(OVParameterMapping::Pan, key, [&](float value) { offset += 2 * value - 1; });
    return offset;
}

float OVInstrument::computePitchFactor(int32_t key) const noexcept {
    return computeOctaveFactor(OVParameterMapping::Pitch, key);
}

float OVInstrument::computeFormantFactor(int32_t key) const noexcept {
    return computeOctaveFactor(OVParameterMapping::Formant, key);
}

// -- Sound

void OVInstrument::process(float** in, float** out, int32_t frames) {
    const ZKOfflineScope offline(_isRenderingOffline);
    // Comes before the check of `isRunning`, so tempo and song state stay current even when
    // nothing is rendered.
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
    // Cleared as the tempo is taken, so that one request brings the host's tempo back once.
    _returnsToHostTempo = false;
    _lastHostTempo = _hostTempo = time.tempo;
    for (ZKPolyMidiInstrumentVoice* voice : getVoices())
        static_cast<OVVoice*>(voice)->followHostTempo(time.tempo);
    notifyParameterObservers(HostTempoDidChange, true);
}

bool OVInstrument::isNewHostTempo(double tempo) const noexcept {
    // Compares with what the host had, not with the tempo in use. If the user chooses 90 while the
    // host stays at 120, 90 holds; when the host moves to 121, that is new and replaces it.
    return tempo != _lastHostTempo || _returnsToHostTempo;
}

/// Its tempo is followed unless the user has chosen another one or the program has its own.
OVHostTime OVInstrument::findHostTime() noexcept {
    const ZKAudioTimeEnvironment* environment = getTimeEnvironment();
    const double tempo = environment && environment->isTempoValid() ? environment->getTempo() : 0;
    // Refuses NaN, infinity, 0 and negative tempos. The empty result has no beat, so the song then
    // counts as standing. Past this point `environment` can't be null, as without one the tempo is
    // 0.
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
    // Invalid samples are silenced before the gain and the limiter work on them.
    ZKAudioSilenceInvalidSamples(out, getOutputChannelCount(), frames);
    // The gain comes before the limiter, so the knee applies to the final level: 1.2 at a gain of
    // 0.5 becomes 0.6 and isn't bent. A negative frame count is raised to 0, since the cast would
    // make it a huge size.
    for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
        for (float& sample : std::span(out[channel], static_cast<size_t>(std::max(frames, 0))))
            sample = ZKAudioSoftLimit(sample * gain, kneeLevel);
}
