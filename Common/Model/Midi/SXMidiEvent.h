#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// One event of a track that is written to a standard MIDI file: a message, or one of the three meta events that make a
/// tempo map.
class SXMidiEvent : public ZKObject {
    ZK_OBJECT(SXMidiEvent, ZKObject)
public:
    enum EventKind : int32_t { Message = -1, Tempo = 9, TimeSignature = 11, KeySignature = 12 };

    // -- New events. Times are in quanta, which are the ticks of the file.

    static SXMidiEvent* createMessage(int32_t time, uint8_t status, uint8_t data1, uint8_t data2);
    /// In quarter notes a minute.
    static SXMidiEvent* createTempo(int32_t time, float tempo);
    /// A denominator between two powers of two counts as the upper one.
    static SXMidiEvent* createTimeSignature(int32_t time, int32_t numerator, int32_t denominator);
    /// Flats are negative.
    static SXMidiEvent* createKeySignature(int32_t time, int32_t sharps, bool isMinor);

    int32_t getTime() const { return _time; }
    void setTime(int32_t time) { _time = time; }
    /// The number of bytes of a message.
    int32_t getLength() const { return _length; }
    const uint8_t* getBytes() const { return _bytes; }
    int32_t getEventKind() const { return _eventKind; }
    float getTempo() const { return _tempo; }

    /// The order in a track: by time, then by the first byte, so that a time signature comes before a tempo.
    int32_t compare(ZKObject* object) override;

private:
    static ZKRef<SXMidiEvent> newEvent(int32_t time, EventKind kind, std::initializer_list<uint8_t> bytes);

    int32_t _time = 0;
    int32_t _length = 0;
    uint8_t _bytes[4] = {};
    int32_t _eventKind = Message;
    float _tempo = 0;
};
