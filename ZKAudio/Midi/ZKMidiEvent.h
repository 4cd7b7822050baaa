#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// How many data bytes follow a status byte; -1 for one that begins no message of fixed length.
int32_t ZKMidiGetDataByteCount(uint8_t status);

/// A MIDI message: a status byte and up to two data bytes. Whoever hands an event on no longer changes it.
class ZKMidiEvent : public ZKObject {
    ZK_OBJECT(ZKMidiEvent, ZKObject)
public:
    /// The upper half of a channel message's status byte; the lower half is the channel.
    enum Status : uint8_t {
        NoteOff = 0x80,
        NoteOn = 0x90,
        KeyPressure = 0xA0,
        ControlChange = 0xB0,
        ProgramChange = 0xC0,
        ChannelPressure = 0xD0,
        PitchBend = 0xE0,
        // From here on the whole byte tells.
        SystemExclusive = 0xF0,
        QuarterFrame = 0xF1,
        SongPosition = 0xF2,
        SongSelect = 0xF3,
        EndOfSystemExclusive = 0xF7,
        Clock = 0xF8,
        Start = 0xFA,
        Continue = 0xFB,
        Stop = 0xFC,
    };

    static ZKMidiEvent* createNoteOn(int32_t channel, int32_t note, int32_t velocity);
    static ZKMidiEvent* createNoteOff(int32_t channel, int32_t note, int32_t velocity);
    static ZKMidiEvent* createWithStatusByte(uint8_t status);
    static ZKMidiEvent* createWithBytes(uint8_t status, uint8_t data1, uint8_t data2);

    virtual bool isSystemExclusive() { return false; }
    /// The number of bytes of the whole message.
    virtual int32_t getLength();
    virtual const uint8_t* getBytes() { return _bytes; }

    /// Takes channels 0 to 15 and data up to 127 only; the status comes without a channel.
    void setMessage(int32_t status, int32_t channel, int32_t data1, int32_t data2);
    /// Takes the bytes as they come from a port or a file.
    void setBytes(uint8_t status, uint8_t data1, uint8_t data2);
    void setStatusByte(uint8_t status) { _bytes[0] = status; }
    /// Makes this a song position pointer, which counts sixteenth notes, and answers the position that it now tells.
    double setSongPosition(double quarterNotes, bool rounding);

    /// Without the channel, if it is a channel message.
    int32_t getStatus() const { return isSystemMessage() ? _bytes[0] : _bytes[0] & 0xF0; }
    int32_t getChannel() const { return _bytes[0] & 0x0F; }
    int32_t getData1() const { return _bytes[1]; }
    int32_t getData2() const { return _bytes[2]; }
    int32_t getControllerNumber() const { return getData1(); }
    int32_t getControllerValue() const { return getData2(); }
    /// Of a key or of the channel; 0 for any other message.
    int32_t getPressure() const;
    /// -1 ... just under 1.
    float getPitchBend() const { return static_cast<float>(get14Bits() - 8192) * (1.0f / 8192); }
    /// In quarter notes.
    double getSongPosition() const { return get14Bits() * 0.25; }
    int32_t getQuarterFramePiece() const { return getData1() >> 4; }
    int32_t getQuarterFrameValue() const { return getData1() & 0x0F; }

    /// A note on with velocity 0 is a note off.
    bool isNoteOn() const { return getStatus() == NoteOn && getData2() != 0; }
    bool isNoteOff() const { return getStatus() == NoteOff || (getStatus() == NoteOn && getData2() == 0); }
    bool isSystemMessage() const { return _bytes[0] >= 0xF0; }

private:
    int32_t get14Bits() const { return getData2() << 7 | getData1(); }

    uint8_t _bytes[3] = {};
};
