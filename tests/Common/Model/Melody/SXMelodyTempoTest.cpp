/*
 * Checks how a melody pulls a late note towards its place in the score, alone or after the timing
 * of another melody, and how its sound answers to the play tempo of the arrangement. The quantize
 * tests share a fixture that moves note 1 from 1.5 to 1.54 seconds, so their expected times lie
 * between these two. The tempo test writes the tempo into the sample track and then has to tell
 * the melody through playTempoDidChange.
 */
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gtest/gtest.h>

namespace {

constexpr double tempoTolerance = 0.001;

/// A note on each quarter note from the first second on, the second of them 0.04 seconds late.
class SXMelodyQuantize : public testing::Test {
protected:
    SXMelodyQuantize() { sample.melody->moveNotesTime(sample.getNotes({1}), SXQuantaPerQuarterNote, 0.04); }

    // Each ratio counts from the unquantized time and not from the last result, so one test can
    // try many in a row: 0.25 gives 1.54 - 0.25 * 0.04 = 1.53.
    double getTimeAtRatio(double ratio, SXMelody* master = nullptr) {
        sample.melody->applyQuantizeRatio(sample.getNotes({1}), master, ratio);
        return sample.getNote(1)->getTimeAnchorPlayTime();
    }

    SampleMelody sample{1, 4};
};

TEST_F(SXMelodyQuantize, PullsNotesTowardsTheirPlacesAndLetsThemBack) {
    // Ratios outside 0 to 1 act like the nearer limit, and one that is not a number acts like 0.
    for (auto [ratio, time] :
         {std::pair{1.0, 1.5}, {0.25, 1.53}, {1.4, 1.5}, {0.0, 1.54}, {-0.2, 1.54}, {std::nan(""), 1.54}})
        EXPECT_NEAR(getTimeAtRatio(ratio), time, tempoTolerance) << ratio;
}

TEST_F(SXMelodyQuantize, CanBecomeTheirOwnTiming) {
    sample.select({1});
    sample.melody->quantizeSelectedNotesPermanently(nullptr);
    // With the old timing still in place, ratio 0 would lead back to 1.54.
    EXPECT_NEAR(getTimeAtRatio(0), 1.5, tempoTolerance);
}

TEST_F(SXMelodyQuantize, FollowsTheTimingOfAnotherMelody) {
    SampleMelody master(1, 4);
    // At half a second for each quarter note, these 0.02 seconds are the offset of 0.04 expected
    // below.
    master.melody->moveNotesTime(master.getNotes({1}), SXQuantaPerQuarterNote, 0.02);
    const int32_t quanta = master.getNote(1)->getCurrentScorePositionQuanta();
    const int32_t half = SXQuantaPerQuarterNote / 2;
    // In quarter notes, and fading towards the notes around and in the whole note behind the last one.
    for (auto [place, offset] : {std::pair{quanta, 0.04}, {quanta - half, 0.02}, {quanta + half, 0.02}, {0, 0.0}})
        EXPECT_NEAR(master.melody->getQuantizeMasterOffset(place), offset, tempoTolerance) << place;
    EXPECT_NEAR(getTimeAtRatio(1, master.melody), 1.52, tempoTolerance);
    // Halfway from the note's own 1.54 to the master's 1.52.
    EXPECT_NEAR(getTimeAtRatio(0.5, master.melody), 1.53, tempoTolerance);
}

// -- The arrangement's play tempo

TEST(SXMelodyTempo, IsFollowedByMelodicSound) {
    SampleMelody sample(2, 4);
    // Note 4 opens the second wave segment, so the melody now holds a tonal and a percussive one.
    sample.getNote(4)->getWaveSegment()->applyPlayAlgorithm(SXPlayAlgorithmParams::createPercussive());
    auto getCompensations = [&] {
        return std::pair(sample.getNote(0)->getWantedTempoCompensation(),
                         sample.getNote(4)->getWantedTempoCompensation());
    };
    sample.track->playTempo = 1.04;
    sample.melody->playTempoDidChange();
    EXPECT_FALSE(sample.melody->needsTempoAdaption());

    sample.track->playTempo = 2;
    sample.melody->playTempoDidChange();
    EXPECT_TRUE(sample.melody->needsTempoAdaption());
    // Twice the tempo asks tonal sound for a factor of 1 / 2, while percussive sound stays at 1.
    EXPECT_EQ(getCompensations(), std::pair(0.5, 1.0));
    EXPECT_EQ(sample.melody->getTempoCompensationDeviation(), 0);

    sample.melody->_setPlayTempoAdaption(0);
    EXPECT_EQ(sample.melody->getTempoCompensationDeviation(), 1);
    sample.melody->updateTempoCompensation();
    EXPECT_EQ(getCompensations(), std::pair(1.0, 1.0));
}

} // namespace
