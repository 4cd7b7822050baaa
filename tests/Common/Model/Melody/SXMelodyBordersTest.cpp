#include "tests/Common/Model/Melody/SamplePlayTables.h"
#include "tests/Common/Model/SamplePitches.h"

#include <gmock/gmock.h>

#include <functional>

using namespace testing;

// Wave segments of five notes of half a second, the first one played from the first second on, with half a second
// between them. Every fourth note is a silence.

namespace {

constexpr double tolerance = 0.003;

/// Where notes begin, and where the last note of each wave segment ends.
std::vector<double> getBorders(SXMelody* melody) {
    std::vector<double> times;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes())) {
        times.push_back(note->getStartTime());
        if (!note->getNextNoteInSegment())
            times.push_back(note->getEndTime());
    }
    return times;
}

// -- Between notes

TEST(SXMelodyBorders, MoveBetweenTwoNotes) {
    SampleMelody sample(1, 5);
    ZKList* notes = sample.melody->moveNoteSeparation(sample.getNote(1), 0.1, 768);
    ASSERT_TRUE(notes);
    EXPECT_EQ(notes->getFirstObject(), sample.getNote(0));
    EXPECT_EQ(notes->getLastObject(), sample.getNote(1));
    EXPECT_THAT(getBorders(sample.melody), areAbout({1, 1.6, 2, 2.5, 3, 3.5}));
}

TEST(SXMelodyBorders, KeepADistanceFromTheFarEndsOfBothNotes) {
    SampleMelody sample(1, 5);
    SXMelodyNote* note = sample.getNote(1);
    EXPECT_TRUE(sample.melody->canMoveNoteSeparation(note, -0.484));
    EXPECT_FALSE(sample.melody->canMoveNoteSeparation(note, -0.486));
    EXPECT_TRUE(sample.melody->canMoveNoteSeparation(note, 0.484));
    EXPECT_FALSE(sample.melody->canMoveNoteSeparation(note, 0.486));
    EXPECT_FALSE(sample.melody->canMoveNoteSeparation(sample.getNote(0), 0.1));
    EXPECT_FALSE(sample.melody->moveNoteSeparation(note, 0.6, 768));
}

// -- Around wave segments

TEST(SXMelodyBorders, MoveWhereAWaveSegmentBeginsAndEnds) {
    SampleMelody sample(2, 5);
    sample.select({5});
    const int32_t checks = sample.track->soundRangeChecks;
    EXPECT_TRUE(sample.melody->moveSelectedSegmentStart(768, 0.2));
    sample.select({4});
    EXPECT_TRUE(sample.melody->moveSelectedSegmentEnd(-0.2));
    EXPECT_THAT(getBorders(sample.melody), areAbout({1, 1.5, 2, 2.5, 3, 3.3, 4.2, 4.5, 5, 5.5, 6, 6.5}));
    EXPECT_EQ(sample.track->soundRangeChecks, checks);

    sample.select({0});
    EXPECT_TRUE(sample.melody->moveSelectedSegmentStart(768, 0.1));
    EXPECT_EQ(sample.track->soundRangeChecks, checks + 1);
}

TEST(SXMelodyBorders, KeepABreathAtItsNoteWhenTheTempoChanges) {
    SampleMelody sample(2, 5);
    sample.getNote(5)->_setNoteType(SXMelodyNote::Noise);
    sample.melody->findScorePositions(nullptr, 768);
    ASSERT_TRUE(sample.melody->moveSegmentStart(sample.getNote(5), 0.3, 768));
    const std::vector<double> borders = getBorders(sample.melody);
    ASSERT_TRUE(sample.melody->updateNoteTimesFromTimeTrack(nullptr));
    EXPECT_THAT(getBorders(sample.melody), areAbout(borders));
}

TEST(SXMelodyBorders, LeaveNotesInTuneWhoseSoundIsMadeShorter) {
    const std::function<void(SampleMelody&)> edits[] = {
        [](SampleMelody& sample) { sample.melody->moveSegmentEnd(sample.getNote(4), -0.1); },
        [](SampleMelody& sample) { sample.melody->moveSegmentStart(sample.getNote(5), 0.1, 768); },
        [](SampleMelody& sample) {
            sample.melody->moveNotesTime(sample.getNotes({5, 6, 7, 8, 9}), 768, -0.7);
        },
    };
    for (const auto& edit : edits) {
        SampleMelody sample(2, 5);
        SamplePitches::sing(sample.sourceWave);
        for (const int32_t index : {4, 5}) {
            SXMelodyNote* note = sample.getNote(index);
            note->_setOrigPitchCenter(note->getOrigPitchCenter() + 36); // as the longer sound had it
            note->setPitch(note->getPitch() + 300, true, nullptr);
        }
        sample.melody->notesDidChange(sample.getNotes({4, 5}), SXWholeMelodyChange);
        edit(sample);
        const std::vector<SXPlaySegment> sound = getSound(sample.melody);
        for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(sample.melody->getAllWaveSegments()))
            waveSegment->invalidateTablesForChange(SXWholeMelodyChange, nullptr);
        expectSameSound(sound, getSound(sample.melody));
    }
}

TEST(SXMelodyBorders, LeaveTheSoundBehindAsItIs) {
    const std::function<bool(SampleMelody&)> edits[] = {
        [](SampleMelody& sample) { return sample.melody->moveNoteSeparation(sample.getNote(4), 0.05, 768) != nullptr; },
        [](SampleMelody& sample) { return sample.melody->splitNote(sample.getNote(4), 3.2, 0, 768, true) != nullptr; },
    };
    for (const auto& edit : edits) {
        SampleMelody sample(2, 5);
        SXMelodyNote* neighbour = sample.getNote(5);
        neighbour->_setWantedTempoCompensation(1.3);
        neighbour->updateTempoCompensation();
        const auto getSoundOfNeighbour = [&] {
            neighbour->getWaveSegment()->invalidateTablesForChange(SXWholeMelodyChange, nullptr);
            return getSound(sample.melody).at(1);
        };
        const SXPlaySegment sound = getSoundOfNeighbour();
        ASSERT_TRUE(edit(sample));
        expectSameSound(getSoundOfNeighbour(), sound);
    }
}

TEST(SXMelodyBorders, StayWithinTheWaveSegmentsBeside) {
    SampleMelody sample(1, 5);
    ASSERT_TRUE(sample.melody->moveSegmentEnd(sample.getNote(4), -0.3));
    sample.addWaveSegment(3.3);
    EXPECT_TRUE(sample.melody->moveSegmentEnd(sample.getNote(4), 0.2));
    EXPECT_NEAR(sample.getNote(4)->getEndTime(), 3.3, tolerance);
}

TEST(SXMelodyBorders, StayWhereNoWaveSegmentBeginsOrEnds) {
    SampleMelody sample(1, 5);
    sample.select({1});
    EXPECT_FALSE(sample.melody->moveSelectedSegmentStart(768, 0.1));
    EXPECT_FALSE(sample.melody->moveSelectedSegmentEnd(0.1));
    EXPECT_THAT(getBorders(sample.melody), areAbout({1, 1.5, 2, 2.5, 3, 3.5}));
}

// -- Splitting and joining

TEST(SXMelodySegments, AreSplitAndJoinedAgain) {
    SampleMelody sample(1, 7);
    sample.select({2});
    EXPECT_TRUE(sample.melody->splitSegmentAtSelectedNote());
    EXPECT_THAT(getBorders(sample.melody), areAbout({1, 1.5, 2, 2, 2.5, 3, 3.5, 4, 4.5}));
    sample.select({1, 2});
    EXPECT_EQ(sample.melody->combineSelectedSegments(), SXMelody::AllCombined);
    EXPECT_THAT(getBorders(sample.melody), areAbout({1, 1.5, 2, 2.5, 3, 3.5, 4, 4.5}));
    EXPECT_EQ(sample.melody->combineSelectedSegments(), SXMelody::NothingToCombine);
}

TEST(SXMelodySegments, LoseTheSilenceAtTheCut) {
    SampleMelody sample(1, 7);
    sample.select({4});
    EXPECT_TRUE(sample.melody->splitSegmentAtSelectedNote());
    EXPECT_THAT(getBorders(sample.melody), areAbout({1, 1.5, 2, 2.5, 3, 3.5, 4, 4.5}));
    EXPECT_EQ(sample.melody->getAllWaveSegments()->getCount(), 2);
    sample.select({0});
    EXPECT_FALSE(sample.melody->splitSegmentAtSelectedNote());
}

TEST(SXMelodySegments, AreJoinedAsFarAsTheyFit) {
    SampleMelody sample(2, 5);
    sample.select({4, 5});
    EXPECT_EQ(sample.melody->combineSelectedSegments(), SXMelody::NothingFits);
    sample.select({2});
    ASSERT_TRUE(sample.melody->splitSegmentAtSelectedNote());
    sample.select({1, 2, 3, 4, 5});
    EXPECT_EQ(sample.melody->combineSelectedSegments(), SXMelody::SomeCombined);
    EXPECT_EQ(sample.melody->getAllWaveSegments()->getCount(), 2);
    sample.select({1, 3});
    EXPECT_EQ(sample.melody->combineSelectedSegments(), SXMelody::NothingToCombine);
}

} // namespace
