/*
 * Builds the events of a MIDI track and gives them their order. The create functions pack their
 * values into the small byte buffer through newEvent and hand out autoreleased objects, while a
 * tempo travels in a float field of its own.
 */
#include "Common/Model/Midi/SXMidiEvent.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <algorithm>

ZK_DESCRIBE(SXMidiEvent);

ZKRef<SXMidiEvent> SXMidiEvent::newEvent(int32_t time, EventKind kind, std::initializer_list<uint8_t> bytes) {
    ZKRef<SXMidiEvent> event = ZKNew<SXMidiEvent>();
    event->_time = time;
    event->_eventKind = kind;
    event->_length = static_cast<int32_t>(bytes.size());
    // The copy checks no length, so callers may pass four bytes at most.
    std::ranges::copy(bytes, event->_bytes);
    return event;
}

SXMidiEvent* SXMidiEvent::createMessage(int32_t time, uint8_t status, uint8_t data1, uint8_t data2) {
    return newEvent(time, Message, {status, data1, data2}).autorelease();
}

SXMidiEvent* SXMidiEvent::createTempo(int32_t time, float tempo) {
    // The byte is not written. It puts the tempo behind a time signature of the same time.
    ZKRef<SXMidiEvent> event = newEvent(time, Tempo, {127});
    event->_tempo = tempo;
    return event.autorelease();
}

SXMidiEvent* SXMidiEvent::createTimeSignature(int32_t time, int32_t numerator, int32_t denominator) {
    constexpr uint8_t clocksPerClick = 24;
    constexpr uint8_t thirtySecondsPerQuarter = 8;
    uint8_t exponent = 0;
    // Finds the smallest power of two that is not below the denominator: 8 gives 3, 6 gives 3 as
    // well, and 1 or less gives 0. The limit of 30 keeps the shift within int32_t.
    while (exponent < 30 && 1 << exponent < denominator)
        ++exponent;
    return newEvent(time, TimeSignature,
                    {static_cast<uint8_t>(numerator), exponent, clocksPerClick, thirtySecondsPerQuarter})
        .autorelease();
}

SXMidiEvent* SXMidiEvent::createKeySignature(int32_t time, int32_t sharps, bool isMinor) {
    // Two flats, -2, become the byte 0xFE.
    return newEvent(time, KeySignature, {static_cast<uint8_t>(sharps), isMinor}).autorelease();
}

int32_t SXMidiEvent::compare(ZKObject* object) {
    const auto* other = ZKCast<SXMidiEvent>(object);
    if (!other)
        return ZKObject::compare(object);
    if (_time != other->_time)
        return _time < other->_time ? -1 : 1;
    // Different events with the same time and first byte count as equal.
    return _bytes[0] == other->_bytes[0] ? 0 : _bytes[0] < other->_bytes[0] ? -1 : 1;
}
