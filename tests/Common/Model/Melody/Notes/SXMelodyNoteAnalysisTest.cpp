/*
 * Checks what notes find out about themselves from the tables of a recording: pitch, energy,
 * anchor, type and where they can be cut. Each test paints plain values into stretches of these
 * tables, adds separations if it needs them, and then runs one step of the analysis on a note. The
 * expected results can be worked out from the painted stretches, as the notes lie at 0, 0.5, 1 and
 * 1.5 s. A last test uses a whole melody, where play time and recording time differ.
 */
#include "Common/Model/Detection/SXRawNoteSeparation.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

namespace {

/// A recording of four notes, half a second each, in which tests put what was measured.
class SXMelodyNoteAnalysisTest : public testing::Test {
protected:
    SXMelodyNoteAnalysisTest() {
        fill(sourceWave->getPitchTable(), 0, 2, 6000);
        parameters->setShouldAdaptPitchTransition(1);
        parameters->setNoteSeparationMode(0);
        // Divided by the energy reference, so that in the level curve the limit lies at 0.1. The
        // rows of the silence test lie just below and above it.
        parameters->setSilenceNoteLimit(0.1f / sourceWave->getEnergyReference());
    }

    SXMelodyNote* getNote(int32_t index) { return sourceWave->getNotes()->getObjectAtIndex<SXMelodyNote>(index); }
    // Times are in seconds and rounded to the nearest frame, and the frame at the end is left out.
    // The stretch must lie within the table.
    void fill(const SXFrameTable& table, double start, double end, float value) {
        auto& values = const_cast<std::vector<float>&>(*table);
        const auto frameOf = [](double time) { return std::lround(time * SXSourceWave::analysisFrameRate); };
        std::fill(values.begin() + frameOf(start), values.begin() + frameOf(end), value);
    }
    void addSeparation(double time, float strength) {
        sourceWave->getNoteSeparations()->addObject(SXRawNoteSeparation::create(time, strength, 1));
    }

    ZKPoolScope pool;
    ZKRef<SXSourceWave> sourceWave = SampleSourceWave::make(4);
    SXDetectSoundfileParameters* parameters = sourceWave->getDetectSoundfileParameters();
};

TEST_F(SXMelodyNoteAnalysisTest, FindsThePitchThatIsHeld) {
    fill(sourceWave->getPitchTable(), 0, 0.1, 5300); // it slides in
    fill(sourceWave->getPitchTable(), 0.1, 0.5, 6040);
    fill(sourceWave->getPeriodCheckTable(), 0.2, 0.3, 2);
    getNote(0)->updateAnalysis();
    // The first 0.1 s at 5300 are not averaged in, which would pull the centre well below 6040.
    EXPECT_NEAR(getNote(0)->getOrigPitchCenter(), 6040, 1);
    EXPECT_NEAR(getNote(0)->getCurrentPitchDiffToAssignedPitch(), 40, 1);
    EXPECT_EQ(getNote(0)->getMaximumEnergy(), 2);
    EXPECT_NEAR(getNote(0)->getMaximumEnergyTime(), 0.2, 0.003);
    // 0.4 s at energy 1 and 0.1 s at 2 make (0.4 + 0.2) / 0.5 = 1.2.
    EXPECT_NEAR(getNote(0)->getAverageEnergy(), 1.2, 0.01);
    EXPECT_NEAR(getNote(0)->getScaleFitQuality(nullptr), 0.2, 0.03);
}

TEST_F(SXMelodyNoteAnalysisTest, FollowsAPitchThatIsCorrectedAndComesBack) {
    // Held long enough at both pitches to be no mere slide into the note: 0.15 s at 6000, then
    // 0.35 s at 6250.
    const auto slideUp = [this] {
        fill(sourceWave->getPitchTable(), 0, 0.15, 6000);
        fill(sourceWave->getPitchTable(), 0.15, 0.5, 6250);
    };
    SXMelodyNote* const note = getNote(0);
    slideUp();
    note->updateAnalysis();
    const float pitch = note->getOrigPitchCenter();
    fill(sourceWave->getPitchTable(), 0, 0.5, 6000);
    note->followAnalysedPitch();
    EXPECT_NEAR(note->getOrigPitchCenter(), 6000, 1);
    slideUp();
    note->followAnalysedPitch();
    // Following leads to the same pitch as the full analysis did, whatever it was in between.
    EXPECT_NEAR(note->getOrigPitchCenter(), pitch, 1);

    note->_setNoteAssignedManually(true);
    // A change of 10 cents in the shorter part is too little to drop what the user has assigned.
    fill(sourceWave->getPitchTable(), 0, 0.15, 5990);
    note->followAnalysedPitch();
    EXPECT_TRUE(note->isNoteAssignedManually()) << "its pitch still fits";

    note->_setNoteType(SXMelodyNote::Silence);
    fill(sourceWave->getPitchTable(), 0, 0.5, 4800);
    note->followAnalysedPitch();
    EXPECT_NEAR(note->getOrigPitchCenter(), pitch, 1) << "it has none, but for what a neighbour leaves in it";
}

TEST_F(SXMelodyNoteAnalysisTest, TakesThePitchOfItsSurroundingsWhereItHasNone) {
    // Without weight the pitch table doesn't count, here for the first two notes.
    fill(sourceWave->getPitchWeightTable(), 0, 1, 0);
    getNote(0)->updateAnalysis();
    // The first note has no neighbour before it and falls back on the main pitch of the recording.
    EXPECT_NEAR(getNote(0)->getOrigPitchCenter(), ZTToneScale::hertzToCents(sourceWave->getMainPitch()), 0.01);
    getNote(0)->_setOrigPitchCenter(5000);
    getNote(1)->updateAnalysis();
    // The second one takes the pitch of the note before, which was set to 5000 to tell it from the
    // main pitch.
    EXPECT_EQ(getNote(1)->getOrigPitchCenter(), 5000);
}

TEST_F(SXMelodyNoteAnalysisTest, KeepsItsValuesWithoutAFrame) {
    SXMelodyNote* const last = getNote(3);
    last->findNoteAverages();
    // The note now has no frames to average over, and a division by their number must not spoil
    // its values.
    last->_setEndInSourceWave(last->getStartInSourceWave());
    last->_setAverageEnergy(7);
    last->updateAnalysis();
    EXPECT_EQ(last->getAverageEnergy(), 7);
    EXPECT_TRUE(std::isfinite(last->getPitch()));
}

TEST_F(SXMelodyNoteAnalysisTest, PutsItsAnchorOnTheStrongestOnset) {
    SXMelodyNote* const note = getNote(1);
    note->findTimeAnchor();
    EXPECT_EQ(note->getTimeAnchorInSourceWave(), 0.5); // no separation, no onset
    // The note gets loud at 0.6 s, which ends the stretch where an onset is looked for. Of the
    // separations before that the stronger one wins, at 0.53.
    fill(sourceWave->getPeriodCheckTable(), 0.6, 0.65, 3);
    addSeparation(0.51, 1);
    addSeparation(0.53, 2);
    addSeparation(0.9, 9); // when the note has long been loud
    note->findTimeAnchor();
    EXPECT_NEAR(note->getTimeAnchorInSourceWave(), 0.53, 1e-4);
}

TEST_F(SXMelodyNoteAnalysisTest, GlidesOnlyIntoNotesThatHangTogetherWithIt) {
    const auto wantsTransition = [this] {
        getNote(0)->updateWantsPitchTransition(false);
        return getNote(0)->wantsPitchTransition();
    };
    EXPECT_TRUE(wantsTransition());
    EXPECT_FALSE(getNote(0)->isSeparatedAtEnd());
    // Just behind the border of the two notes at 0.5 s. The strength that parts them lies between
    // 1.9 and 2.1.
    addSeparation(0.505, 1.9f);
    EXPECT_TRUE(wantsTransition());
    addSeparation(0.505, 2.1f);
    EXPECT_FALSE(wantsTransition());
    sourceWave->getNoteSeparations()->removeAllObjects();
    // With no separation left, a gap in the pitch at the border is enough to prevent the glide.
    fill(sourceWave->getPitchWeightTable(), 0.498, 0.502, 0);
    EXPECT_FALSE(wantsTransition());

    // The averages are found before the energy gets its dip, so they stand for the notes without
    // it.
    for (const int32_t index : {0, 1})
        getNote(index)->findNoteAverages();
    fill(sourceWave->getPeriodCheckTable(), 0.498, 0.502, 0.1f);
    EXPECT_TRUE(getNote(0)->isSeparatedAtEnd());
    EXPECT_TRUE(getNote(1)->isSeparatedAtStart());
}

TEST_F(SXMelodyNoteAnalysisTest, TellsSilenceFromNotes) {
    // Only the first row is quiet and long enough. The second is too short, the third too loud,
    // and the last has a short peak that makes it a note in spite of its low level.
    struct {
        float level, peak, length;
        bool isSilence;
    } const rows[] = {{0.09f, 0.09f, 0.5f, true},
                      {0.09f, 0.09f, 0.19f, false},
                      {0.11f, 0.11f, 0.5f, false},
                      {0.05f, 0.9f, 0.5f, false}};
    for (const auto& [level, peak, length, isSilence] : rows) {
        fill(sourceWave->getLevelCurve(), 0, 2, level);
        fill(sourceWave->getLevelCurve(), 1.7, 1.73, peak);
        SXMelodyNote* const note = getNote(3);
        note->_setEndInSourceWave(1.5 + length);
        // Set back to tonal, so that no row can pass with the type left by the one before.
        note->_setNoteType(SXMelodyNote::Tonal);
        EXPECT_EQ(note->updateNoteType(), isSilence);
        EXPECT_EQ(note->isSilence(), isSilence);
    }
}

TEST_F(SXMelodyNoteAnalysisTest, IsCutAtASeparationNearby) {
    SampleMelody sample(1, 4); // played from 1 s on
    SXMelodyNote* const note = sample.getNote(1);
    ZKList* const separations = note->getSourceWave()->getNoteSeparations();
    // 1.7 s of play time are 0.7 s in the recording. Without a separation the cut stays close to
    // the wanted time.
    EXPECT_NEAR(note->findSplitTime(1.7, 0.05), 0.7, 0.002);
    separations->addObject(SXRawNoteSeparation::create(0.72, 1, 1));
    separations->addObject(SXRawNoteSeparation::create(0.78, 9, 1));
    // 0.72 is 0.02 away from the wanted time. The stronger one at 0.78 is 0.08 away and out of
    // reach.
    EXPECT_EQ(note->findSplitTime(1.7, 0.05), 0.72);
    EXPECT_EQ(note->findSplitTime(1.7, -1), 0.78); // anywhere, around the middle
    // The note is played from 1.5 to 2 s, and a cut 0.01 s from either end would leave too short a
    // piece.
    EXPECT_EQ(note->findSplitTime(1.51, 0.05), -1);
    EXPECT_EQ(note->findSplitTime(1.99, 0.05), -1);
}

} // namespace
