/*
 * Checks how a single MIDI event reads and writes its bytes: its kind, channel and length, the
 * numbers packed into two data bytes, and song and SMPTE positions. Most tests fill the fixture's
 * one event again and again, so each case also has to replace all that the one before has left.
 * The longer full frame message is tried on a system exclusive event.
 */
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKMidiEventTest : public Test {
protected:
    ZKPoolScope pool;
    ZKRef<ZKMidiEvent> event = ZKNew<ZKMidiEvent>();
    ZKRef<ZKMidiSystemExclusiveEvent> exclusive = ZKNew<ZKMidiSystemExclusiveEvent>();
};

TEST_F(ZKMidiEventTest, KnowsItsKindByItsStatus) {
    struct Case {
        int32_t status, data2, expectedStatus, length;
        bool isNoteOn, isNoteOff;
    };
    // Below 0xF0 the status is given without its channel, from 0xF0 on whole. A note-on of
    // velocity 0 counts as a note-off, though its status stays 0x90. The length includes the
    // status byte.
    for (const Case& each : {Case{0x83, 64, 0x80, 3, false, true},
                             {0x93, 64, 0x90, 3, true, false},
                             {0x93, 0, 0x90, 3, false, true},
                             {0xA3, 64, 0xA0, 3, false, false},
                             {0xB3, 64, 0xB0, 3, false, false},
                             {0xC3, 64, 0xC0, 2, false, false},
                             {0xD3, 64, 0xD0, 2, false, false},
                             {0xE3, 64, 0xE0, 3, false, false},
                             {0xF0, 64, 0xF0, 1, false, false},
                             {0xF1, 64, 0xF1, 2, false, false},
                             {0xF2, 64, 0xF2, 3, false, false},
                             {0xF3, 64, 0xF3, 2, false, false},
                             {0xF8, 64, 0xF8, 1, false, false}}) {
        SCOPED_TRACE(each.status);
        event->setBytes(static_cast<uint8_t>(each.status), 60, static_cast<uint8_t>(each.data2));
        EXPECT_EQ(event->getStatus(), each.expectedStatus);
        EXPECT_EQ(event->getChannel(), each.status & 0x0F);
        EXPECT_EQ(event->getLength(), each.length);
        EXPECT_EQ(event->isNoteOn(), each.isNoteOn);
        EXPECT_EQ(event->isNoteOff(), each.isNoteOff);
        EXPECT_EQ(event->isSystemMessage(), each.status >= 0xF0);
    }
}

TEST_F(ZKMidiEventTest, RefusesWhatIsNoMessage) {
    event->setMessage(ZKMidiEvent::NoteOn, 3, 60, 100);
    EXPECT_THROW(event->setMessage(ZKMidiEvent::NoteOff, 16, 60, 100), ZKException*);
    EXPECT_THROW(event->setMessage(ZKMidiEvent::NoteOff, 0, 128, 100), ZKException*);
    EXPECT_THROW(event->setMessage(ZKMidiEvent::NoteOff, 0, 60, 200), ZKException*);
    // The refused messages have changed nothing: the bytes are still those of the first one, with
    // channel 3 in 0x93.
    EXPECT_THAT(std::vector<int>(event->getBytes(), event->getBytes() + 3), ElementsAre(0x93, 60, 100));
}

TEST_F(ZKMidiEventTest, ReadsNumbersOfTwoBytes) {
    // The first byte holds the low 7 bits and the second the high ones, with the middle at 8192.
    // So 0, 64 is 8192 and gives 0, while 127, 127 is 16383 and gives 8191 / 8192, just short of
    // 1.
    EXPECT_EQ(ZKMidiEvent::createWithBytes(ZKMidiEvent::PitchBend, 0, 0)->getPitchBend(), -1);
    EXPECT_EQ(ZKMidiEvent::createWithBytes(ZKMidiEvent::PitchBend, 0, 64)->getPitchBend(), 0);
    EXPECT_EQ(ZKMidiEvent::createWithBytes(ZKMidiEvent::PitchBend, 127, 127)->getPitchBend(), 8191 / 8192.0f);
    // The pressure is the second data byte for a single key but the first for a whole channel;
    // other events have none.
    EXPECT_EQ(ZKMidiEvent::createWithBytes(ZKMidiEvent::KeyPressure, 60, 5)->getPressure(), 5);
    EXPECT_EQ(ZKMidiEvent::createWithBytes(ZKMidiEvent::ChannelPressure, 6, 0)->getPressure(), 6);
    EXPECT_EQ(ZKMidiEvent::createWithBytes(ZKMidiEvent::ControlChange, 60, 5)->getPressure(), 0);
}

TEST_F(ZKMidiEventTest, CountsSongPositionsInSixteenths) {
    struct Case {
        double quarterNotes;
        bool rounding;
        double told, read;
    };
    // Four sixteenths make a quarter: 1.24 is 4.96 of them, cut to 4 or rounded to 5. 1.2499999 is
    // so close to 5 that it counts as 5 even without rounding. The message has 14 bits, so 4096.5
    // quarters, or 16386 sixteenths, are told as they are but read back as 2.
    for (const Case& each : {Case{-3, true, 0, 0},
                             {1.24, false, 1, 1},
                             {1.24, true, 1.25, 1.25},
                             {1.2499999, false, 1.25, 1.25},
                             {4096.5, false, 4096.5, 0.5}}) { // wraps
        EXPECT_EQ(event->setSongPosition(each.quarterNotes, each.rounding), each.told);
        EXPECT_EQ(event->getSongPosition(), each.read);
        EXPECT_EQ(event->getStatus(), ZKMidiEvent::SongPosition);
    }
}

TEST_F(ZKMidiEventTest, TellsAPositionInOneMessage) {
    const ZKSmpteTime time{ZKSmpte2997Drop, 23, 59, 58, 27};
    exclusive->setFullFrameTime(time);
    EXPECT_THAT(std::vector<int>(exclusive->getBytes(), exclusive->getBytes() + exclusive->getLength()),
                ElementsAre(0xF0, 0x7F, 0, 1, 1, 0x57, 59, 58, 27, 0xF7));
    EXPECT_EQ(exclusive->getFullFrameTime(), time);
    EXPECT_EQ(exclusive->getStatus(), ZKMidiEvent::SystemExclusive);

    // Each differs from a full frame message in one byte near its start, and so gives the empty
    // time. The length is passed because the bytes contain zeros.
    for (const char* other : {"\xF0\x7E\0\1\1\1\1\1\1\xF7", "\xF0\x7F\0\2\1\1\1\1\1\xF7"}) {
        exclusive->setData(other, 10);
        EXPECT_EQ(exclusive->getFullFrameTime(), ZKSmpteTime());
    }
    exclusive->setData("\xF0\x7F\0\1", 4);
    EXPECT_EQ(exclusive->getFullFrameTime(), ZKSmpteTime());
    exclusive->setData(nullptr, 0);
    EXPECT_FALSE(exclusive->isFullFrameMessage());
}

TEST_F(ZKMidiEventTest, TellsAPositionInEightPieces) {
    std::vector<int> values;
    for (int32_t piece = 0; piece < 8; ++piece) {
        uint8_t bytes[2];
        ZKMidiMakeQuarterFrame(bytes, piece, {ZKSmpte30, 23, 59, 58, 27});
        event->setBytes(bytes[0], bytes[1], 0);
        EXPECT_EQ(event->getStatus(), ZKMidiEvent::QuarterFrame);
        EXPECT_EQ(event->getQuarterFramePiece(), piece);
        values.push_back(event->getQuarterFrameValue());
    }
    // Frames, seconds, minutes and hours, each with its low four bits first: 27 is 0x1B and gives
    // 11, 1. The last piece holds the hour's high bit and the rate, 1 + (3 << 1) = 7.
    EXPECT_THAT(values, ElementsAre(11, 1, 10, 3, 11, 3, 7, 7));
}

} // namespace
