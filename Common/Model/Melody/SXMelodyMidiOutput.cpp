/*
 * Holds how a melody sends MIDI and keeps the events made from its notes up to date. A changed
 * setting registers its undo step with the melody, is stored and, where it affects the events,
 * marks them stale and puts the melody on a shared list of pending refreshes. scheduleMidiRefresh
 * takes the melody off that list and starts a timer, which rebuilds the events once requests have
 * paused and then tells the track. Changes of destination leave the events as they are and renew
 * the track's sender instead. The settings also go in and out of archives in a fixed order.
 */
#include "Common/Model/Melody/SXMelodyMidiOutput.h"

#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/System/ZKTimerService.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

namespace {

// In seconds. Each edit puts the refresh off.
constexpr double pauseBeforeRefresh = 0.1;
constexpr double checkInterval = 0.05;

// Two nulls are equal and a single null differs from any object, so isEqual is never called on or
// with null.
bool areEqual(ZKObject* first, ZKObject* second) {
    return first == second || (first && second && first->isEqual(second));
}

} // namespace

// A plain pointer that retains nothing, so the melody must stay alive for as long as this object
// is used.
SXMelodyMidiOutput::SXMelodyMidiOutput(SXMelody* melody) : _melody(melody) {}

// Defined here because the header only declares ZKRepeatingCall, and the unique_ptr needs the full
// type to delete the timer.
SXMelodyMidiOutput::~SXMelodyMidiOutput() = default;

void SXMelodyMidiOutput::releaseObjects() {
    // The pending list does not retain its melodies, so one that stayed on it after its end would
    // leave a dangling pointer.
    getMelodiesWithPendingMidiRefresh()->removeObjectIfPresent(_melody);
    _midiRefreshTimer = nullptr;
    _midiSendEvents = nullptr;
    _midiSendInstrumentTrack = nullptr;
}

// -- Setters: undo, the new value, and the news of it

template <auto Setter, class Member, class Value>
void SXMelodyMidiOutput::change(Member& member, Value value) {
    using Signature = ZKClassMembers::Caller<decltype(Setter)>::MethodSignature;
    // The undo step names the setter but is aimed at the melody, which must therefore answer to
    // the same method name. Objects are compared by pointer here: equal text in another object
    // counts as a change. An equal value adds no undo step, yet the callers still announce it.
    if (static_cast<Value>(member) != value)
        _melody->registerUndoWithTarget(_melody, ZKClassMembers::methodName<Setter>.data(), Signature::text,
                                        static_cast<Value>(member));
    member = value;
}

// For settings that affect only the events; the tables of the wave segments remain in use.
template <auto Setter, class Member, class Value>
void SXMelodyMidiOutput::changeSetting(Member& member, Value value) {
    change<Setter>(member, value);
    markInvalid();
    _melody->didChangeWithKind(SXMelody::getMidiOutDidChangeKind());
}

// For settings that also go into the pitch bend or envelope tables of the wave segments, which
// have to be dropped along with the events.
template <auto Setter, class Member, class Value>
void SXMelodyMidiOutput::changeSettingWithTables(Member& member, Value value, MidiChange midiChange) {
    change<Setter>(member, value);
    markChangedForMidi(midiChange);
    _melody->didChangeWithKind(SXMelody::getMidiOutDidChangeKind());
}

template <auto Setter, class Member, class Value>
void SXMelodyMidiOutput::changeDestination(Member& member, Value value) {
    // The new value is stored first, so that a sender made below finds it. The events are not
    // marked stale, as they do not depend on where they are sent.
    change<Setter>(member, value);
    if (SXMelodyTrack* track = _melody->getTrack()) {
        track->removeMidiSender();
        if (_shouldSendMidi)
            track->createMidiSender();
    }
    _melody->didChangeWithKind(SXMelody::getMidiOutDidChangeKind());
}

void SXMelodyMidiOutput::_setShouldSendMidi(bool shouldSendMidi) {
    change<&SXMelodyMidiOutput::_setShouldSendMidi>(_shouldSendMidi, shouldSendMidi);
    // Needs the new value in place: switching on with stale events starts the timer, switching off
    // starts none. A timer already running is left alone, and finishMidiRefresh tests the switch
    // again.
    scheduleMidiRefresh();
    SXMelodyTrack* track = _melody->getTrack();
    if (track && _shouldSendMidi)
        track->createMidiSender();
    else if (track)
        track->removeMidiSender();
    _melody->didChangeWithKind(SXMelody::getMidiOutDidChangeKind());
}

void SXMelodyMidiOutput::_setMidiSendPortIdentifier(ZKString* identifier) {
    changeDestination<&SXMelodyMidiOutput::_setMidiSendPortIdentifier>(_midiSendPortIdentifier, identifier);
}

void SXMelodyMidiOutput::_setMidiSendReWireIdentifier(ZKString* identifier) {
    changeDestination<&SXMelodyMidiOutput::_setMidiSendReWireIdentifier>(_midiSendReWireIdentifier, identifier);
}

void SXMelodyMidiOutput::_setMidiSendInstrumentTrack(ZKAudioMixerTrack* track) {
    changeDestination<&SXMelodyMidiOutput::_setMidiSendInstrumentTrack>(_midiSendInstrumentTrack, track);
}

void SXMelodyMidiOutput::_setMidiSendChannel(int32_t channel) {
    changeSetting<&SXMelodyMidiOutput::_setMidiSendChannel>(_midiSendChannel, channel);
}

void SXMelodyMidiOutput::_setVelocityMapLowLimit(float limit) {
    changeSetting<&SXMelodyMidiOutput::_setVelocityMapLowLimit>(_velocityMapLowLimit, limit);
}

void SXMelodyMidiOutput::_setVelocityMapHighLimit(float limit) {
    changeSetting<&SXMelodyMidiOutput::_setVelocityMapHighLimit>(_velocityMapHighLimit, limit);
}

void SXMelodyMidiOutput::_setVelocityMapPower(float power) {
    changeSetting<&SXMelodyMidiOutput::_setVelocityMapPower>(_velocityMapPower, power);
}

void SXMelodyMidiOutput::_setShouldUsePitchBend(bool shouldUsePitchBend) {
    changeSetting<&SXMelodyMidiOutput::_setShouldUsePitchBend>(_shouldUsePitchBend, shouldUsePitchBend);
}

void SXMelodyMidiOutput::_setPitchBendMode(int32_t mode) {
    changeSetting<&SXMelodyMidiOutput::_setPitchBendMode>(_pitchBendMode, mode);
}

void SXMelodyMidiOutput::_setPitchBendRange(int32_t range) {
    changeSettingWithTables<&SXMelodyMidiOutput::_setPitchBendRange>(_pitchBendRange, range, MidiPitchBendChange);
}

void SXMelodyMidiOutput::_setShouldUseEnvelope(bool shouldUseEnvelope) {
    changeSetting<&SXMelodyMidiOutput::_setShouldUseEnvelope>(_shouldUseEnvelope, shouldUseEnvelope);
}

void SXMelodyMidiOutput::_setEnvelopeCtrlNum(int32_t controllerNumber) {
    changeSetting<&SXMelodyMidiOutput::_setEnvelopeCtrlNum>(_envelopeCtrlNum, controllerNumber);
}

void SXMelodyMidiOutput::_setEnvelopeMapLowLimit(float limit) {
    changeSettingWithTables<&SXMelodyMidiOutput::_setEnvelopeMapLowLimit>(_envelopeMapLowLimit, limit,
                                                                          MidiEnvelopeMapChange);
}

void SXMelodyMidiOutput::_setEnvelopeMapHighLimit(float limit) {
    changeSettingWithTables<&SXMelodyMidiOutput::_setEnvelopeMapHighLimit>(_envelopeMapHighLimit, limit,
                                                                           MidiEnvelopeMapChange);
}

void SXMelodyMidiOutput::_setEnvelopeMapPower(float power) {
    changeSettingWithTables<&SXMelodyMidiOutput::_setEnvelopeMapPower>(_envelopeMapPower, power, MidiEnvelopeMapChange);
}

void SXMelodyMidiOutput::_setStartEnvelopeFactor(float factor) {
    changeSettingWithTables<&SXMelodyMidiOutput::_setStartEnvelopeFactor>(_startEnvelopeFactor, factor,
                                                                          MidiEnvelopeStartChange);
}

// -- As the user chooses

void SXMelodyMidiOutput::takeShouldSendMidi(bool shouldSendMidi) {
    // Until every source wave is detected the choice is ignored, also for a melody without wave
    // segments.
    if (!_melody->areAllSourceWavesDetected())
        return;
    if (shouldSendMidi && _melody->getTrack())
        _melody->getTrack()->createMidiSender(); // may choose an output, which an undo must take away after the switch
    _setShouldSendMidi(shouldSendMidi);
}

void SXMelodyMidiOutput::takeMidiSendPortIdentifier(ZKString* identifier) {
    // Compares the text, so that an equal identifier in another object neither renews the track's
    // sender nor leaves an undo step.
    if (!areEqual(_midiSendPortIdentifier, identifier))
        _setMidiSendPortIdentifier(identifier);
}

void SXMelodyMidiOutput::takeMidiSendReWireIdentifier(ZKString* identifier) {
    if (!areEqual(_midiSendReWireIdentifier, identifier))
        _setMidiSendReWireIdentifier(identifier);
}

void SXMelodyMidiOutput::takeMidiSendInstrumentTrack(ZKAudioMixerTrack* track) {
    if (!areEqual(_midiSendInstrumentTrack, track))
        _setMidiSendInstrumentTrack(track);
}

// -- Up to date while notes are edited

void SXMelodyMidiOutput::markChangedForMidi(int32_t midiChange) {
    // MidiNotesChange leaves at the first segment, so only the events become stale.
    // MidiPitchBendChange drops the pitch bend tables, and any other value drops the envelope
    // tables.
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(_melody->getAllWaveSegments())) {
        if (midiChange == MidiNotesChange)
            break;
        if (midiChange == MidiPitchBendChange)
            waveSegment->invalidatePitchBendTable(nullptr);
        else
            waveSegment->invalidateEnvelopeTable(nullptr);
    }
    markInvalid();
}

void SXMelodyMidiOutput::markInvalid() {
    _isMidiOutputValid = false;
    // The flag says that the events are out of date, the list that no refresh has been scheduled
    // yet. Several changes in a row enter the melody once.
    getMelodiesWithPendingMidiRefresh()->addObjectIfAbsent(_melody);
}

ZKList* SXMelodyMidiOutput::getMelodiesWithPendingMidiRefresh() {
    // One list for all melodies, made at the first call; detach gives up its reference, so it is
    // never freed.
    static ZKList* const melodies = SXNewLooseList().detach();
    return melodies;
}

void SXMelodyMidiOutput::scheduleMidiRefresh() {
    // Taken off even if no refresh follows, because the melody does not send or its events are
    // still good.
    getMelodiesWithPendingMidiRefresh()->removeObjectIfPresent(_melody);
    if (!_shouldSendMidi || _isMidiOutputValid)
        return;
    // Each request restarts the wait while the one timer runs on. With requests at 0, 0.06 and
    // 0.12 seconds, the check at 0.2 finds only 0.08 elapsed, and the one at 0.25 rebuilds.
    _midiRefreshRequestTime = ZKGetTime();
    if (_midiRefreshTimer)
        return;
    _midiRefreshTimer = std::make_unique<ZKRepeatingCall>();
    // The callback captures this object, so the timer must not outlive it; releaseObjects drops
    // the timer as well.
    _midiRefreshTimer->start(checkInterval, [this] { checkRefreshTimer(); });
}

void SXMelodyMidiOutput::checkRefreshTimer() {
    if (ZKGetTime() - _midiRefreshRequestTime > pauseBeforeRefresh)
        finishMidiRefresh();
}

// Serves the timer and also callers that need the events at once. Dropping the timer keeps a
// second rebuild from following.
void SXMelodyMidiOutput::finishMidiRefresh() {
    _midiRefreshTimer = nullptr;
    if (_shouldSendMidi && !_isMidiOutputValid)
        rebuildMidiSendEvents();
}

void SXMelodyMidiOutput::rebuildMidiSendEvents() {
    SXMelodyTrack* track = _melody->getTrack();
    // Without a track nothing is built and the events stay marked as stale.
    if (!track)
        return;
    // A last position before the first asks for the events of all notes.
    _midiSendEvents = createMidiSendEvents(0, -1);
    // If no list comes back, the output stays invalid and a later request tries again. The track
    // is told in both cases.
    _isMidiOutputValid = _midiSendEvents.get() != nullptr;
    track->midiSendEventsDidChange();
}

// -- In archives of the melody

void SXMelodyMidiOutput::encodeWithCoder(ZKCoder* coder) {
    // The order and types must match initWithCoder, as the values carry no names. A value added
    // here needs a version test there.
    coder->encodeBool(_shouldSendMidi);
    coder->encodeInt(_midiSendChannel);
    coder->encodeObject(_midiSendPortIdentifier);
    coder->encodeObject(_midiSendInstrumentTrack);
    coder->encodeObject(_midiSendReWireIdentifier);
    coder->encodeFloat(_velocityMapLowLimit);
    coder->encodeFloat(_velocityMapHighLimit);
    coder->encodeFloat(_velocityMapPower);
    coder->encodeBool(_shouldUsePitchBend);
    coder->encodeInt(_pitchBendMode);
    coder->encodeInt(_pitchBendRange);
    coder->encodeBool(_shouldUseEnvelope);
    coder->encodeInt(_envelopeCtrlNum);
    coder->encodeFloat(_envelopeMapLowLimit);
    coder->encodeFloat(_envelopeMapHighLimit);
    coder->encodeFloat(_envelopeMapPower);
    coder->encodeFloat(_startEnvelopeFactor);
}

void SXMelodyMidiOutput::initWithCoder(ZKCoder* coder, int32_t version) {
    _shouldSendMidi = coder->decodeBool();
    _midiSendChannel = coder->decodeInt();
    _midiSendPortIdentifier = coder->decodeObjectOfKind<ZKString>();
    // Older archives lack these objects, and reading them anyway would shift every value that
    // follows. Version 19, for example, has the instrument track but no ReWire identifier, which
    // then stays as it was.
    if (version >= 18)
        _midiSendInstrumentTrack = coder->decodeObjectOfKind<ZKAudioMixerTrack>();
    if (version >= 20)
        _midiSendReWireIdentifier = coder->decodeObjectOfKind<ZKString>();
    _velocityMapLowLimit = coder->decodeFloat();
    _velocityMapHighLimit = coder->decodeFloat();
    _velocityMapPower = coder->decodeFloat();
    _shouldUsePitchBend = coder->decodeBool();
    _pitchBendMode = coder->decodeInt();
    _pitchBendRange = coder->decodeInt();
    _shouldUseEnvelope = coder->decodeBool();
    _envelopeCtrlNum = coder->decodeInt();
    _envelopeMapLowLimit = coder->decodeFloat();
    _envelopeMapHighLimit = coder->decodeFloat();
    _envelopeMapPower = coder->decodeFloat();
    _startEnvelopeFactor = coder->decodeFloat();
}

void SXMelodyMidiOutput::finishDecoding() {
    // Archived values are brought into the range that MIDI knows, channels counted from 0: a
    // channel of 20 becomes 15, and one of -1 becomes 0.
    _midiSendChannel = std::clamp(_midiSendChannel, 0, 15);
    _pitchBendMode = std::clamp<int32_t>(_pitchBendMode, BendFromEachNote, BendOnAlternateChannels);
    // A range of 0 or less becomes 1 semitone.
    _pitchBendRange = std::max(_pitchBendRange, 1);
    _envelopeCtrlNum = std::clamp(_envelopeCtrlNum, 0, 127);
    // Replaces only NaN and infinities, by 1; finite values pass unchanged, however large.
    for (float* value : {&_velocityMapLowLimit, &_velocityMapHighLimit, &_velocityMapPower, &_envelopeMapLowLimit,
                         &_envelopeMapHighLimit, &_envelopeMapPower, &_startEnvelopeFactor})
        if (!std::isfinite(*value))
            *value = 1;
    // The events themselves are not archived, so a melody that sends has to be put on the pending
    // list to get them made.
    if (_shouldSendMidi)
        markInvalid();
}
