/*
 * Builds short MIDI messages and tells from a status byte how long they are. The factories make
 * autoreleased events and fill them through setBytes, which stores whatever it gets; setMessage
 * checks channel and data first and then joins status and channel in one byte.
 * ZKMidiGetDataByteCount alone decides how many of the stored bytes belong to the message.
 */
#include "ZKAudio/Midi/ZKMidiEvent.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

ZK_DESCRIBE(ZKMidiEvent);

int32_t ZKMidiGetDataByteCount(uint8_t status) {
    switch (status & 0xF0) {
    case 0xF0: break;
    case ZKMidiEvent::ProgramChange:
    case ZKMidiEvent::ChannelPressure: return 1;
    // A byte below 0x80 is data and begins nothing, hence -1. 0x93 is a note on for channel 3 and
    // gives 2.
    default: return status & 0x80 ? 2 : -1;
    }
    switch (status) {
    case ZKMidiEvent::SongPosition: return 2;
    case ZKMidiEvent::QuarterFrame:
    case ZKMidiEvent::SongSelect: return 1;
    case ZKMidiEvent::SystemExclusive:
    case ZKMidiEvent::EndOfSystemExclusive:
    case 0xF4: // nobody has given these three a meaning
    case 0xF5:
    case 0xFD: return -1;
    default: return 0;
    }
}

namespace {

ZKMidiEvent* createNoteMessage(ZKMidiEvent::Status status, int32_t channel, int32_t note, int32_t velocity) {
    ZKMidiEvent* event = ZKNew<ZKMidiEvent>().autorelease();
    event->setMessage(status, channel, note, velocity);
    return event;
}

} // namespace

ZKMidiEvent* ZKMidiEvent::createNoteOn(int32_t channel, int32_t note, int32_t velocity) {
    return createNoteMessage(NoteOn, channel, note, velocity);
}

ZKMidiEvent* ZKMidiEvent::createNoteOff(int32_t channel, int32_t note, int32_t velocity) {
    return createNoteMessage(NoteOff, channel, note, velocity);
}

ZKMidiEvent* ZKMidiEvent::createWithStatusByte(uint8_t status) { return createWithBytes(status, 0, 0); }

ZKMidiEvent* ZKMidiEvent::createWithBytes(uint8_t status, uint8_t data1, uint8_t data2) {
    ZKMidiEvent* event = ZKNew<ZKMidiEvent>().autorelease();
    event->setBytes(status, data1, data2);
    return event;
}

// The -1 of a status without fixed length counts as no data bytes, so the answer is at least 1: 3
// for 0x90, 2 for 0xC0, 1 for 0xF4.
int32_t ZKMidiEvent::getLength() { return 1 + std::max(ZKMidiGetDataByteCount(_bytes[0]), 0); }

void ZKMidiEvent::setMessage(int32_t status, int32_t channel, int32_t parameter1, int32_t parameter2) {
    // A higher channel would spill into the status half when both are joined below.
    ZKAssert((channel & 0xF0) == 0);
    ZKAssert((parameter1 & 0x80) == 0);
    ZKAssert((parameter2 & 0x80) == 0);
    setBytes(static_cast<uint8_t>(status | channel), static_cast<uint8_t>(parameter1),
             static_cast<uint8_t>(parameter2));
}

void ZKMidiEvent::setBytes(uint8_t status, uint8_t data1, uint8_t data2) {
    _bytes[0] = status;
    _bytes[1] = data1;
    _bytes[2] = data2;
}

double ZKMidiEvent::setSongPosition(double quarterNotes, bool rounding) {
    constexpr double tolerance = 0.00001; // a position that is a sixteenth note but for rounding errors counts as one
    const double sixteenths = std::max(0.0, quarterNotes) * 4 + (rounding ? 0.5 : tolerance);
    // 1.3 quarter notes are 5.2 sixteenths, which gives 5 and the answer 1.25 either way; 1.45 are
    // 5.8, which gives 6 with rounding and 5 without.
    const int32_t position = ZKTruncate(sixteenths);
    // The lower seven bits go first: position 132 becomes the data bytes 4 and 1, and get14Bits
    // puts them together again.
    setBytes(SongPosition, position & 0x7F, position >> 7 & 0x7F);
    return position * 0.25;
}

int32_t ZKMidiEvent::getPressure() const {
    switch (getStatus()) {
    // Here the first data byte is the key, so the pressure stands in the second.
    case KeyPressure: return getData2();
    case ChannelPressure: return getData1();
    default: return 0;
    }
}
