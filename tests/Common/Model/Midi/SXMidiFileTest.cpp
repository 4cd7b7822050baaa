/*
 * Checks, byte by byte, the MIDI files that SXMidiFile makes from lists of events. One test spells
 * out a whole file with two tracks; others use write() to cut a single event out of a file and
 * look at its delta time, tempo or wrapping. The rest cover a file without tracks, the order of
 * events at one time and writes that fail.
 */
#include "Common/Model/Midi/SXMidiFile.h"

#include "Common/Model/Midi/SXMidiEvent.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>
#include <limits>

namespace {

using Bytes = std::vector<uint8_t>;

Bytes getBytes(ZKData* data) {
    const ZKLockedBytes bytes(data);
    return {bytes.begin(), bytes.end()};
}

/// What one event becomes in a file, its delta time included.
Bytes write(SXMidiEvent* event) {
    ZKList* track = ZKList::createWithObjects(event);
    const Bytes bytes = getBytes(SXMidiFile::createDataWithTracks(ZKList::createWithObjects(track)));
    // Cuts off 14 bytes of file header and 8 of track header in front, and behind the event the
    // four bytes that end the track: a delta time of 0, then FF 2F 00.
    return {bytes.begin() + 22, bytes.end() - 4};
}

TEST(SXMidiFile, HoldsEveryTrackInAChunkOfItsOwn) {
    ZKPoolScope pool;
    ZKList* tempoMap = ZKList::createWithObjects(SXMidiEvent::createTimeSignature(0, 6, 8), //
                                                 SXMidiEvent::createTempo(0, 120),          //
                                                 SXMidiEvent::createKeySignature(0, -1, true));
    // Events carry absolute times, the file the distance to the event before: 3072 becomes 0x98 0
    // (24 * 128), the equal time 0, and 3200 - 3072 = 128 becomes 0x81 0.
    ZKList* notes = ZKList::createWithObjects(SXMidiEvent::createMessage(0, 0x90, 60, 64), //
                                              SXMidiEvent::createMessage(3072, 0x80, 60, 64),
                                              SXMidiEvent::createMessage(3072, 0x90, 62, 64),
                                              SXMidiEvent::createMessage(3200, 0x80, 62, 64));
    ZKList* tracks = ZKList::createWithObjects(tempoMap, notes);

    // The header tells format 1, two tracks and 0x0C00 = 3072 ticks per quarter note. The chunk
    // lengths count everything behind them, the end of the track included: 8 + 7 + 6 + 4 = 25 and
    // 4 + 5 + 4 + 5 + 4 = 22. In the time signature the denominator is a power of two, so 8 is
    // written as 3.
    const Bytes expected = {
        'M',  'T',  'h',  'd', 0,    0,    0,    6,  0, 1, 0, 2, 0x0C, 0x00, //
        'M',  'T',  'r',  'k', 0,    0,    0,    25,                         //
        0,    0xFF, 0x58, 4,   6,    3,    24,   8,                          //
        0,    0xFF, 0x51, 3,   7,    0xA1, 0x20,                             //
        0,    0xFF, 0x59, 2,   0xFF, 1,                                      //
        0,    0xFF, 0x2F, 0,                                                 //
        'M',  'T',  'r',  'k', 0,    0,    0,    22,                         //
        0,    0x90, 60,   64,                                                //
        0x98, 0,    0x80, 60,  64,                                           //
        0,    0x90, 62,   64,                                                //
        0x81, 0,    0x80, 62,  64,                                           //
        0,    0xFF, 0x2F, 0,
    };
    EXPECT_EQ(getBytes(SXMidiFile::createDataWithTracks(tracks)), expected);

    const TestFolder folder;
    ASSERT_TRUE(SXMidiFile::writeTracksToPath(tracks, pathOf(folder / "Song.mid")));
    EXPECT_EQ(getBytes(ZKData::createWithContentsOfFile(pathOf(folder / "Song.mid"))), expected);
}

TEST(SXMidiFile, WritesDeltaTimesInAsFewBytesAsTheyNeed) {
    ZKPoolScope pool;
    // Seven bits go into each byte, the highest first, and the top bit is set on all but the last.
    // Each pair of cases lies on both sides of a limit where another byte is needed: 127 fits into
    // one, 128 = 1 * 128 + 0 takes two.
    const std::pair<int32_t, Bytes> cases[] = {
        {0, {0}},
        {127, {0x7F}},
        {128, {0x81, 0}},
        {16383, {0xFF, 0x7F}},
        {16384, {0x81, 0x80, 0}},
        {(1 << 28) - 1, {0xFF, 0xFF, 0xFF, 0x7F}},
        {1 << 28, {0x81, 0x80, 0x80, 0x80, 0}},
    };
    for (const auto& [time, bytes] : cases) {
        const Bytes written = write(SXMidiEvent::createMessage(time, 0x90, 60, 64));
        // The last three bytes are the message itself.
        EXPECT_EQ(Bytes(written.begin(), written.end() - 3), bytes) << time;
    }
}

TEST(SXMidiFile, WritesTemposThatAFileCanHold) {
    ZKPoolScope pool;
    // A file holds microseconds per quarter note, 60000000 / tempo, in three bytes: 100 gives
    // 600000 = 0x0927C0. Tempo 3 would give 20000000, above the greatest value 0xFFFFFF, and is
    // limited to it, as are 0 and NaN. At the other end the value stays at least 1.
    const std::pair<float, Bytes> cases[] = {
        {100, {0x09, 0x27, 0xC0}},
        {960, {0x00, 0xF4, 0x24}},
        {3, {0xFF, 0xFF, 0xFF}}, // longer than three bytes tell
        {0, {0xFF, 0xFF, 0xFF}},
        {1e9f, {0, 0, 1}},
        {std::numeric_limits<float>::quiet_NaN(), {0xFF, 0xFF, 0xFF}},
    };
    for (const auto& [tempo, bytes] : cases) {
        Bytes expected = {0, 0xFF, 0x51, 3};
        expected.insert(expected.end(), bytes.begin(), bytes.end());
        EXPECT_EQ(write(SXMidiEvent::createTempo(0, tempo)), expected) << tempo;
    }
}

TEST(SXMidiFile, WrapsSystemMessages) {
    ZKPoolScope pool;
    // A system message may not stand bare in a track. It follows the escape byte F7 and its
    // length, here 3.
    EXPECT_EQ(write(SXMidiEvent::createMessage(0, 0xF2, 1, 2)), Bytes({0, 0xF7, 3, 0xF2, 1, 2}));
}

TEST(SXMidiFile, HasOneTrackAtLeast) {
    ZKPoolScope pool;
    const Bytes bytes = getBytes(SXMidiFile::createDataWithTracks(ZKList::createWithObjects(nullptr)));
    // Starts at the track count, which is 1 although the list is empty. That track holds nothing
    // but its end.
    EXPECT_EQ(Bytes(bytes.begin() + 10, bytes.end()),
              Bytes({0, 1, 0x0C, 0, 'M', 'T', 'r', 'k', 0, 0, 0, 4, 0, 0xFF, 0x2F, 0}));
}

TEST(SXMidiFile, SortsMetaEventsOfOneTime) {
    ZKPoolScope pool;
    ZKList* events = ZKList::createWithObjects(SXMidiEvent::createTempo(768, 90), //
                                               SXMidiEvent::createTempo(0, 120),  //
                                               SXMidiEvent::createTimeSignature(0, 4, 4));
    // Time decides first, then the kind: the time signature comes before the tempo of time 0,
    // although it was added after it.
    events->sortUsingFunction([](ZKObject* a, ZKObject* b, void*) { return a->compare(b); });
    std::vector<int32_t> kinds;
    for (SXMidiEvent* event : ZKEach<SXMidiEvent>(events))
        kinds.push_back(event->getEventKind());
    EXPECT_EQ(kinds, std::vector<int32_t>({SXMidiEvent::TimeSignature, SXMidiEvent::Tempo, SXMidiEvent::Tempo}));
    EXPECT_EQ(events->getLastObject<SXMidiEvent>()->getTime(), 768);
}

TEST(SXMidiFile, TellsOfADiskThatTakesNothing) {
    ZKPoolScope pool;
    ZKList* tracks = ZKList::createWithObjects(nullptr);
    // The folder does not exist, so the file cannot be opened and the path variant throws.
    EXPECT_THROW(SXMidiFile::writeTracksToPath(tracks, pathOf("/nowhere/Song.mid")), ZKException*);
    // This Linux device can be opened, but every write to it fails as on a full disk.
    // writeTracks() reports that by its result instead of throwing.
    ZKFile* full = ZKFile::createForWriting(pathOf("/dev/full"));
    ASSERT_TRUE(full);
    EXPECT_FALSE(SXMidiFile::writeTracks(full, tracks));
}

} // namespace
