#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <memory>
#include <vector>

class SXMelody;
class SXMelodyNote;
class ZKAudioMixerTrack;
class ZKList;
class ZKMidiEventPacket;
class ZKRepeatingCall;
class ZKString;

/// What a melody sends as MIDI while its arrangement plays, and how: the settings, and the events that are made of its
/// notes.
///
/// It belongs to one melody. That one stores the settings, tells of their changes and is the target of their undo
/// steps.
class SXMelodyMidiOutput {
public:
    explicit SXMelodyMidiOutput(SXMelody* melody);
    SXMelodyMidiOutput(const SXMelodyMidiOutput&) = delete;
    SXMelodyMidiOutput& operator=(const SXMelodyMidiOutput&) = delete;
    ~SXMelodyMidiOutput();

    // -- Settings; the setters are undoable

    bool shouldSendMidi() const { return _shouldSendMidi; }
    void _setShouldSendMidi(bool shouldSendMidi);
    int32_t getMidiSendChannel() const { return _midiSendChannel; }
    void _setMidiSendChannel(int32_t channel);
    ZKString* getMidiSendPortIdentifier() const { return _midiSendPortIdentifier; }
    void _setMidiSendPortIdentifier(ZKString* identifier);
    ZKString* getMidiSendReWireIdentifier() const { return _midiSendReWireIdentifier; }
    void _setMidiSendReWireIdentifier(ZKString* identifier);
    ZKAudioMixerTrack* getMidiSendInstrumentTrack() const { return _midiSendInstrumentTrack; }
    void _setMidiSendInstrumentTrack(ZKAudioMixerTrack* track);

    float getVelocityMapLowLimit() const { return _velocityMapLowLimit; }
    void _setVelocityMapLowLimit(float limit);
    float getVelocityMapHighLimit() const { return _velocityMapHighLimit; }
    void _setVelocityMapHighLimit(float limit);
    float getVelocityMapPower() const { return _velocityMapPower; }
    void _setVelocityMapPower(float power);

    bool shouldUsePitchBend() const { return _shouldUsePitchBend; }
    void _setShouldUsePitchBend(bool shouldUsePitchBend);
    enum PitchBendMode : int32_t {
        BendFromEachNote,       ///< one MIDI note per note
        BendFromReferenceNote,  ///< one MIDI note for all, and the bend carries the pitch
        BendOnAlternateChannels ///< as from each note, on two channels in turn
    };
    int32_t getPitchBendMode() const { return _pitchBendMode; }
    void _setPitchBendMode(int32_t mode);
    /// In semitones, as the receiver is set.
    int32_t getPitchBendRange() const { return _pitchBendRange; }
    void _setPitchBendRange(int32_t range);

    bool shouldUseEnvelope() const { return _shouldUseEnvelope; }
    void _setShouldUseEnvelope(bool shouldUseEnvelope);
    int32_t getEnvelopeCtrlNum() const { return _envelopeCtrlNum; }
    void _setEnvelopeCtrlNum(int32_t controllerNumber);
    float getEnvelopeMapLowLimit() const { return _envelopeMapLowLimit; }
    void _setEnvelopeMapLowLimit(float limit);
    float getEnvelopeMapHighLimit() const { return _envelopeMapHighLimit; }
    void _setEnvelopeMapHighLimit(float limit);
    float getEnvelopeMapPower() const { return _envelopeMapPower; }
    void _setEnvelopeMapPower(float power);
    float getStartEnvelopeFactor() const { return _startEnvelopeFactor; }
    void _setStartEnvelopeFactor(float factor);

    // As the user chooses them. Equal values change nothing.
    void takeShouldSendMidi(bool shouldSendMidi);
    void takeMidiSendPortIdentifier(ZKString* identifier);
    void takeMidiSendReWireIdentifier(ZKString* identifier);
    void takeMidiSendInstrumentTrack(ZKAudioMixerTrack* track);

    // -- Events. Each is a packet of its own, and its time stamp is in quarter notes.

    static ZKRef<ZKMidiEventPacket> createMidiEventPacket(uint8_t status, uint8_t data1, uint8_t data2,
                                                          double quarterNotes);
    /// As the notes are played, with bends and envelopes; of all notes when the last position lies before the first.
    ZKList* createMidiSendEvents(int32_t firstQuanta, int32_t lastQuanta);
    /// As the notes stand in the score.
    ZKList* createScoreMidiEvents(int32_t firstQuanta, int32_t lastQuanta);

    // -- What the track's MIDI sender plays, kept up to date while notes are edited

    /// Null until it is prepared.
    ZKList* getMidiSendEvents() const { return _midiSendEvents; }
    /// Whether neither notes nor settings have changed since.
    bool areMidiSendEventsValid() const { return _isMidiOutputValid; }
    void rebuildMidiSendEvents();

    enum MidiChange : int32_t {
        MidiPitchBendChange = 6,
        MidiEnvelopeMapChange = 9,
        MidiEnvelopeStartChange = 10,
        MidiNotesChange = 11,
    };
    void markChangedForMidi(int32_t midiChange);
    /// The melodies whose MIDI data is no longer right. The list does not retain them.
    static ZKList* getMelodiesWithPendingMidiRefresh();
    /// Rebuilds the MIDI data as soon as there have been no edits for a moment.
    void scheduleMidiRefresh();
    /// Rebuilds it now, if that is still to come.
    void finishMidiRefresh();

    // -- For the melody

    void encodeWithCoder(ZKCoder* coder);
    /// Of an archive of a melody of that version.
    void initWithCoder(ZKCoder* coder, int32_t version);
    void finishDecoding();
    void releaseObjects();

private:
    template <auto Setter, class Member, class Value>
    void change(Member& member, Value value);
    template <auto Setter, class Member, class Value>
    void changeSetting(Member& member, Value value);
    template <auto Setter, class Member, class Value>
    void changeSettingWithTables(Member& member, Value value, MidiChange midiChange);
    template <auto Setter, class Member, class Value>
    void changeDestination(Member& member, Value value);

    std::vector<SXMelodyNote*> getNotes(int32_t firstQuanta, int32_t lastQuanta);
    void markInvalid();
    void checkRefreshTimer();

    SXMelody* _melody;

    bool _shouldSendMidi = false;
    int32_t _midiSendChannel = 0;
    ZKRef<ZKString> _midiSendReWireIdentifier;
    ZKRef<ZKString> _midiSendPortIdentifier;
    ZKRef<ZKAudioMixerTrack> _midiSendInstrumentTrack;
    float _velocityMapLowLimit = 0;
    float _velocityMapHighLimit = 1;
    float _velocityMapPower = 0.5f;
    bool _shouldUsePitchBend = false;
    int32_t _pitchBendMode = BendFromEachNote;
    int32_t _pitchBendRange = 2;
    bool _shouldUseEnvelope = false;
    int32_t _envelopeCtrlNum = 11;
    float _envelopeMapLowLimit = 0;
    float _envelopeMapHighLimit = 1;
    float _envelopeMapPower = 0.5f;
    float _startEnvelopeFactor = 0.3f;

    ZKRef<ZKList> _midiSendEvents;
    bool _isMidiOutputValid = false;
    std::unique_ptr<ZKRepeatingCall> _midiRefreshTimer;
    double _midiRefreshRequestTime = 0;
};
