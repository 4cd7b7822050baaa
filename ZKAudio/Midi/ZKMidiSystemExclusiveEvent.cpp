/*
 * Keeps system-exclusive messages and translates SMPTE positions to and from MIDI time code. A
 * full frame is stored through setData like other messages and read back from those bytes, while
 * quarter frames touch no event and go straight into the caller's buffer.
 */
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKMidiSystemExclusiveEvent);

void ZKMidiSystemExclusiveEvent::setData(const void* bytes, int32_t length) {
    const uint8_t* first = static_cast<const uint8_t*>(bytes);
    _data.assign(first, first + length);
    ZKMidiEvent::setBytes(SystemExclusive, EndOfSystemExclusive, 0);
}

void ZKMidiSystemExclusiveEvent::setFullFrameTime(ZKSmpteTime time) {
    const uint8_t message[] = {
        SystemExclusive,
        0x7F, // real time ...
        0x00, // ... for all devices:
        0x01, // time code ...
        0x01, // ... full frame
        static_cast<uint8_t>((time.rateCode & 3) << 5 | (time.hours & 0x1F)),
        static_cast<uint8_t>(time.minutes & 0x7F),
        static_cast<uint8_t>(time.seconds & 0x7F),
        static_cast<uint8_t>(time.frames & 0x7F),
        EndOfSystemExclusive,
    };
    setData(message, sizeof message);
}

bool ZKMidiSystemExclusiveEvent::isFullFrameMessage() const {
    // The size is tested first, so that the bytes looked at exist; byte 2, the device, may have
    // any value.
    return _data.size() == 10 && _data[1] == 0x7F && _data[3] == 0x01;
}

ZKSmpteTime ZKMidiSystemExclusiveEvent::getFullFrameTime() const {
    if (!isFullFrameMessage())
        return {};
    return {
        .rateCode = _data[5] >> 5,
        .hours = static_cast<int16_t>(_data[5] & 0x1F),
        .minutes = _data[6],
        .seconds = _data[7],
        .frames = _data[8],
    };
}

void ZKMidiMakeQuarterFrame(uint8_t* buffer, int32_t piece, ZKSmpteTime time) {
    // Hours 17 with rate code 3 give 0x61 as piece 6 and 0x77 as piece 7, whose nibble holds the
    // rate above the fifth bit of the hours.
    const int32_t nibbles[] = {
        time.frames,  time.frames >> 4,  //
        time.seconds, time.seconds >> 4, //
        time.minutes, time.minutes >> 4, //
        time.hours,   (time.rateCode & 3) << 1 | (time.hours >> 4 & 1),
    };
    // A piece outside of 0 to 7 gets nibble 0 instead of a read beyond the table.
    const int32_t nibble = piece >= 0 && piece < 8 ? nibbles[piece] & 0x0F : 0;
    buffer[0] = ZKMidiEvent::QuarterFrame;
    buffer[1] = static_cast<uint8_t>((piece & 7) << 4 | nibble);
}
