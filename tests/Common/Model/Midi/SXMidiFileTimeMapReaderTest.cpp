/*
 * Checks that the reader takes tempo and time signature from the first track of a MIDI file and
 * throws for files it cannot use. readTimeMap() writes the tracks with SXMidiFile into a temporary
 * folder, reads the file back and turns the time map into one line of text, so the tests can
 * compare strings.
 */
#include "Common/Model/Midi/SXMidiFileTimeMapReader.h"

#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Midi/SXMidiFile.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

namespace {

constexpr int32_t quarter = SXQuantaPerQuarterNote;

/// "0: 120 3/4; 4: 90" for each place its beat, tempo and signature.
std::string readTimeMap(ZKList* tracks) {
    const TestFolder folder;
    SXMidiFile::writeTracksToPath(tracks, pathOf(folder / "Song.mid"));
    const ZKRef<SXMidiFileTimeMapReader> reader = ZKNew<SXMidiFileTimeMapReader>();
    reader->readFile(pathOf(folder / "Song.mid"));
    std::ostringstream text;
    const ZKList* timeMap = reader->getTimeMap();
    // The list is flat and holds pairs: a time stamp at each even index, and behind it the
    // environment that begins there.
    for (int32_t index = 0; index < timeMap->getCount(); index += 2) {
        const auto* environment = timeMap->getObjectAtIndex<ZKAudioTimeEnvironment>(index + 1);
        text << (index ? "; " : "") << timeMap->getObjectAtIndex<ZKAudioTimeStamp>(index)->getBeat() << ':';
        // An environment may set only one of the two values, so each is asked for and left out of
        // the text if it is not valid.
        if (environment->isTempoValid())
            text << ' ' << environment->getTempo();
        if (!environment->isTimeSignatureValid())
            continue;
        int32_t numerator = 0;
        int32_t denominator = 0;
        environment->getTimeSignature(&numerator, &denominator);
        text << ' ' << numerator << '/' << denominator;
    }
    return text.str();
}

TEST(SXMidiFileTimeMapReader, ReadsWhatTheFirstTrackSaysOfTime) {
    ZKPoolScope pool;
    // Belongs to the second track in both checks below, so its tempo at beat 1 must not turn up in
    // either text.
    ZKList* notes = ZKList::createWithObjects(SXMidiEvent::createTempo(quarter, 60));
    // Of two tempos at beat 4 the later one in the track counts, 75 and not 200. The signature is
    // not repeated there.
    EXPECT_EQ(readTimeMap(ZKList::createWithObjects(
                  ZKList::createWithObjects(SXMidiEvent::createTimeSignature(0, 3, 4), SXMidiEvent::createTempo(0, 120),
                                            SXMidiEvent::createTempo(4 * quarter, 200),
                                            SXMidiEvent::createTempo(4 * quarter, 75)),
                  notes)),
              "0: 120 3/4; 4: 75");
    EXPECT_EQ(readTimeMap(ZKList::createWithObjects(ZKNew<ZKList>().autorelease(), notes)), "");
}

TEST(SXMidiFileTimeMapReader, RaisesForWhatIsNoMidiFile) {
    ZKPoolScope pool;
    const TestFolder folder;
    const ZKRef<SXMidiFileTimeMapReader> reader = ZKNew<SXMidiFileTimeMapReader>();
    EXPECT_THROW(reader->readFile(pathOf(folder.write("Song.mid", "Dear Martha,"))), ZKException*);
    EXPECT_THROW(reader->readFile(pathOf(folder / "Lost.mid")), ZKException*);
    // A complete file whose division has its top bit set, which in MIDI means ticks per film frame
    // instead of per quarter note, so there are no beats to read. The explicit lengths of 12 are
    // needed because the literals contain zero bytes.
    const std::string film =
        std::string("MThd\0\0\0\6\0\0\0\1", 12) + "\xE7\x28" + std::string("MTrk\0\0\0\4\0\xFF\x2F\0", 12);
    EXPECT_THROW(reader->readFile(pathOf(folder.write("Film.mid", film))), ZKException*);
}

} // namespace
