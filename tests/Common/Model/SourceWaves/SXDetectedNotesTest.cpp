/*
 * Checks what is done with the notes of an analysis: the tempo guessed from the length, the
 * separation, the time handles and the MIDI tracks. openWave() writes a sound with the given notes
 * and opens it through the shared pool, and the tests then change the wave and look at its notes.
 * A wave has to leave the pool before the same file name is opened with other notes, which
 * TearDown() does. Times are in seconds, and positions in the score are in ticks, 3072 to a
 * quarter note.
 */
#include "Common/Model/CommonModel.h"
#include "Common/Model/Curves/ZTBezierSegment.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "SampleAnalysis.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>
#include <sstream>

namespace {

class SXDetectedNotes : public testing::Test {
protected:
    void TearDown() override {
        if (wave)
            SXSourceWavePool::getSharedPool()->removeSourceWave(wave);
    }

    void openWave(const std::vector<SampleAnalysis::Note>& notes, double duration = 1) {
        const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
        analysis->setDuration(duration);
        analysis->notes = notes;
        analysis->write(folder, "Take.wav");
        wave = openSampleWave(folder / "Take.wav");
        // An ASSERT leaves this function and not the test that called it.
        ASSERT_TRUE(wave);
    }

    ZKPoolScope _pool;
    TestFolder folder;
    ZKRef<SXSourceWave> wave;
};

TEST_F(SXDetectedNotes, HaveATempoThatFitsTheLength) {
    // The tempo makes the length a whole number of beats: 0.5 s is one beat at 120, 0.75 s one at
    // 80, 1 s two at 120 and 3 s four at 80.
    for (const auto& [duration, tempo] :
         std::initializer_list<std::pair<double, float>>{{0.5, 120}, {0.75, 80}, {1, 120}, {3, 80}}) {
        openWave({{0, duration}}, duration);
        EXPECT_EQ(wave->getTempoFromLength(), tempo);
        // Called by hand so that the next round reads its own file instead of finding this wave in
        // the pool.
        TearDown();
    }
}

TEST_F(SXDetectedNotes, AreOneWithoutSeparations) {
    openWave({{0, 0.5}, {0.5, 1}});
    SXDetectSoundfileParameters* parameters = wave->getDetectSoundfileParameters();
    parameters->setNoteSeparationMode(3);
    parameters->setTempoDefinitionMode(1);
    parameters->setUserDefinedTempo(96);
    wave->separateNotes();
    ASSERT_EQ(wave->getNotes()->getCount(), 1);
    // The one note that is left covers the whole sound of one second.
    EXPECT_EQ(wave->getNotes()->getFirstObject<SXMelodyNote>()->getEndInSourceWave(), 1);
    EXPECT_EQ(wave->getTimeTrack()->getFirstBarPosition()->getTempo(), 96);

    // A tempo that is known stays.
    parameters->setUserDefinedTempo(100);
    wave->separateNotes();
    EXPECT_EQ(wave->getTimeTrack()->getFirstBarPosition()->getTempo(), 96);
}

TEST_F(SXDetectedNotes, HaveStraightTimeHandlesAtFirst) {
    openWave({{0, 0.5}, {0.5, 1}});
    wave->setNoteTimeHandles(0.3f, 0.2f, 0.1f, 0.2f);
    auto* note = wave->getNotes()->getFirstObject<SXMelodyNote>();
    const ZTBezierSegment* segment = note->getTimeHandle()->getBezierSegment();
    // The handles end a fifth of the note's length from its ends: 0.2 * 0.5 = 0.1, and 0.5 - 0.1 =
    // 0.4. With x equal to y at each point the curve is a straight line.
    for (const auto& [point, time] : {std::pair(segment->getStartPoint(), 0.0),
                                      {segment->getStartControlPoint(), 0.1},
                                      {segment->getEndControlPoint(), 0.4},
                                      {segment->getEndPoint(), 0.5}}) {
        EXPECT_NEAR(point.x, time, 1e-6);
        EXPECT_EQ(point.x, point.y);
    }
    // The length of the handle from (0, 0) to (0.1, 0.1), the square root of 0.02.
    EXPECT_FLOAT_EQ(note->getForwardHandleLimit(), 0.14142f);
}

/// As in "90/69@614 80/69@3072".
std::string describeTrack(ZKList* track) {
    std::ostringstream text;
    // Status bytes are in hex, keys and times in decimal. The bytes are turned into int because a
    // stream would print them as characters.
    for (SXMidiEvent* event : ZKEach<SXMidiEvent>(track))
        text << std::hex << int{event->getBytes()[0]} << std::dec << "/" << int{event->getBytes()[1]} << "@"
             << event->getTime() << " ";
    return text.str();
}

TEST_F(SXDetectedNotes, BecomeTracksOfAMidiFile) {
    // The last two have one place in the score, and the last a pitch that no key has.
    openWave({{2.1, 2.5}, {2.5, 3, 6000, SXMelodyNote::Silence}, {3, 3.4, 6400}, {3.4, 4, 20000}}, 4);
    // 12288 ticks are one bar of four quarters, so all four notes lie behind an empty first bar.
    const int32_t positions[] = {12288 + 768, 12288 + 1536, 12288 + 6144, 12288 + 6144};
    for (int32_t index = 0; index < 4; ++index)
        wave->getNotes()->getObjectAtIndex<SXMelodyNote>(index)->setOrigScorePosition(nullptr, positions[index], true);
    double timeOffset = 0;
    ZKList* tracks = wave->createMidiTracks(&timeOffset);
    ASSERT_TRUE(tracks);
    // At 120 beats a minute the empty bar lasts 2 seconds. It is taken off, and the times below
    // count from its end.
    EXPECT_EQ(timeOffset, 2); // the second bar
    // The first note ends where the silence begins, and the silence has no events. Of the two
    // notes at 6144 the later moves on by one tick, so that the earlier has a length. A pitch of
    // 20000 cents would be key 200 and is held at 127.
    EXPECT_EQ(describeTrack(tracks->getObjectAtIndex<ZKList>(1)),
              "90/69@768 80/69@1536 90/64@6144 80/64@6145 90/127@6145 80/127@12288 ");
    // Times in the sound at 6144 ticks a second: 2.1 s is 0.1 s into the bar, or 614, and 3.4 s is
    // 1.4 * 6144 = 8601.6, rounded to 8602.
    const std::string inSound = "90/69@614 80/69@3072 90/64@6144 80/64@8602 90/127@8602 80/127@12288 ";
    EXPECT_EQ(describeTrack(tracks->getObjectAtIndex<ZKList>(2)), inSound);
    EXPECT_EQ(describeTrack(tracks->getObjectAtIndex<ZKList>(3)), inSound);

    // Percussive sounds have one key.
    wave->getDetectSoundfileParameters()->setNotesHaveTonalMeaning(false);
    EXPECT_EQ(describeTrack(wave->createMidiTracks(&timeOffset)->getLastObject<ZKList>()).substr(0, 8), "90/60@61");
}

} // namespace
