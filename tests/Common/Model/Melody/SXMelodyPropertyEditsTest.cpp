/*
 * Checks edits that change how notes sound or run without moving their pitch. Play parameters
 * belong to a wave segment, so an edit given through one note changes its neighbours in the same
 * segment too. Speed curves are first stored in the time handle of a note and reach playback when
 * the edit is finished. Muting, amplitude and drift act on the selected notes, which therefore
 * have to be selected before the call.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gtest/gtest.h>

#include <numbers>

// How the notes of a melody are played, apart from their pitches.

namespace {

constexpr float propertyTolerance = 0.0001f;

// -- Play parameters

const SXPlayAlgorithmParams* getParams(const SampleMelody& sample, int32_t note) {
    return sample.getNote(note)->getWaveSegment()->getPlayAlgorithm();
}

// Two segments of two notes: notes 0 and 1 share one set of parameters, 2 and 3 the other. The
// values passed are added to what a segment has.
TEST(SXMelodyPlayParameters, ChangeFromWhatEachWaveSegmentHas) {
    SampleMelody sample(2, 2);
    SXMelody* melody = sample.melody;
    // Without a list the whole melody is meant. This brings both segments to 0, from where the
    // later amounts add up.
    melody->takeFormantCorrection(nullptr, -1);
    melody->takeFormantCorrection(sample.getNotes({0}), 0.2f);
    melody->takeFormantCorrection(sample.getNotes({2}), 0.9f);
    melody->takePeriodMultiple(sample.getNotes({3}), 2);
    const int32_t fourierSize = getParams(sample, 0)->_fourierSize;

    // The notes lie in different segments: the first goes from 0.2 to 0.5, the second from 0.9 to
    // 1.2 and is held at 1. Their period multiples, 1 and 3, must survive this edit.
    melody->takeFormantCorrection(sample.getNotes({1, 2}), 0.3f);
    EXPECT_NEAR(getParams(sample, 0)->_formantCorrection, 0.5, propertyTolerance);
    EXPECT_NEAR(getParams(sample, 2)->_formantCorrection, 1, propertyTolerance);
    // With an even number of values the median is the upper of the middle two, here 1 and not
    // 0.75.
    EXPECT_NEAR(melody->getMedianFormantCorrection(nullptr), 1, propertyTolerance);
    EXPECT_EQ(getParams(sample, 0)->_periodMultiple, 1);
    EXPECT_EQ(getParams(sample, 2)->_periodMultiple, 3);
    EXPECT_EQ(getParams(sample, 2)->_fourierSize, fourierSize);

    // The lower limit is 1: the first segment would come to -1 and stays at 1, the second goes
    // from 3 to 1.
    melody->takePeriodMultiple(nullptr, -2);
    EXPECT_EQ(getParams(sample, 0)->_periodMultiple, 1);
    EXPECT_EQ(getParams(sample, 2)->_periodMultiple, 1);
}

TEST(SXMelodyPlayParameters, HaveDefaultsWithoutNotes) {
    // Declared before the melody, so that the pool scope ends after the melody has been released.
    ZKPoolScope pool;
    ZKRef<SXMelody> melody = ZKNew<SXMelody>();
    EXPECT_EQ(melody->getMedianFormantCorrection(nullptr), 1);
    EXPECT_EQ(melody->getMedianPeriodMultiple(nullptr), 1);
    EXPECT_EQ(melody->getMedianTransientsIntensity(nullptr), 0.5f);
    EXPECT_EQ(melody->getMedianFormantTuning(nullptr), 0.5f);
    // Has nothing to check but that an edit gets through a melody without notes.
    melody->takeTransientsIntensity(nullptr, 1);
}

// -- The speed within notes

double getSpeedOffset(SXMelodyNote* note) {
    return note->getTimeHandle()->getManualEditedSpeedAngle() / (std::numbers::pi / 4) - 1;
}

TEST(SXMelodySpeedCurves, AreHeardAfterTheEdit) {
    SampleMelody sample(1, 4);
    sample.select({1});
    const double time = sample.getNote(1)->getTimeAnchorPlayTime() + 0.1;
    SXWaveSegment* waveSegment = sample.getNote(1)->getWaveSegment();
    const double sourceTime = waveSegment->getSourceTimeForPlayTime(time);

    // Changes the handle only; playback keeps its old mapping until finishSpeedCurveEdit.
    sample.melody->offsetSpeedAngles(sample.getNotes({1}), 0.5);
    EXPECT_NEAR(getSpeedOffset(sample.getNote(1)), 0.5, propertyTolerance);
    EXPECT_EQ(waveSegment->getSourceTimeForPlayTime(time), sourceTime);
    sample.melody->finishSpeedCurveEdit();
    EXPECT_GT(waveSegment->getSourceTimeForPlayTime(time), sourceTime + 0.01);

    // Works on the selection and updates playback by itself, with no finishing call.
    sample.melody->resetSelectedSpeedAngles();
    EXPECT_NEAR(waveSegment->getSourceTimeForPlayTime(time), sourceTime, propertyTolerance);
}

TEST(SXMelodySpeedCurves, VaryByChanceWithinLimits) {
    SampleMelody sample(1, 1);
    SXMelodyNote* note = sample.getNote(0);
    bool hasBeenFaster = false;
    bool hasBeenSlower = false;
    for (int32_t count = 0; count < 100; ++count) {
        const double before = getSpeedOffset(note);
        sample.melody->randomizeSpeedAngles(sample.getNotes({0}), 0.3f);
        const double shift = getSpeedOffset(note) - before;
        EXPECT_GE(std::abs(shift), 0.15 - propertyTolerance);
        EXPECT_LE(std::abs(shift), 0.3 + propertyTolerance);
        // The limit can force the direction: at 0.7 even the smallest step up, 0.15, would reach
        // 0.85, so the next step has to go down.
        EXPECT_LE(std::abs(getSpeedOffset(note)), 0.8 + propertyTolerance);
        (shift > 0 ? hasBeenFaster : hasBeenSlower) = true;
    }
    // Cannot fail by bad luck: between -0.8 and 0.8 there is room for about ten steps of 0.15 in
    // one direction, far fewer than 100.
    EXPECT_TRUE(hasBeenFaster && hasBeenSlower);

    // A definition melody is left as it is, whatever amount is asked for.
    sample.melody->setIsDefinitionMelody(true);
    const double before = getSpeedOffset(note);
    sample.melody->randomizeSpeedAngles(sample.getNotes({0}), 0.3f);
    EXPECT_EQ(getSpeedOffset(note), before);
}

// -- Properties of the selected notes

TEST(SXMelodyNoteProperties, ChangeForEachNoteItself) {
    SampleMelody sample(1, 3);
    sample.select({0, 1});
    sample.getNote(0)->_setIsMuted(true);
    // Each selected note flips its own state; they are not brought to a common one.
    sample.melody->toggleSelectedNotesMute();
    EXPECT_FALSE(sample.getNote(0)->isMuted());
    EXPECT_TRUE(sample.getNote(1)->isMuted());
    EXPECT_FALSE(sample.getNote(2)->isMuted());

    // A negative amount cannot turn the amplitude negative, it ends at 0.
    sample.melody->scaleSelectedNotesAmplitude(-2);
    EXPECT_EQ(sample.getNote(0)->getAmplitude(), 0);
    EXPECT_EQ(sample.getNote(2)->getAmplitude(), 1);

    sample.melody->setSelectedNotesDrift(0.5f);
    sample.melody->shiftSelectedNotesDrift(0.1f);
    // The rate is the complement of the drift: 1 - (0.5 + 0.1) = 0.4.
    EXPECT_NEAR(sample.getNote(1)->getNoteCurveWideAlignRate(), 0.4, propertyTolerance);
}

} // namespace
