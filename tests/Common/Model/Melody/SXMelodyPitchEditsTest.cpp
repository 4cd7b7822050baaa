/*
 * Runs pitch edits on a small sample melody and compares the resulting pitches, in cents with 100
 * to a semitone, against worked-out lists. A test calls setPitches first, which builds a new
 * sample and points melody and notes at it; then it makes the edit and reads the result with
 * expectPitches. Where the sound matters and not just the stored value, getHeardPitch reads the
 * table that playback uses. The parts go from correction through key and tuning changes, ranges
 * and ratios to resetting and corrected detection.
 */
#include "Common/Model/Melody/Edits/SXInvertPitchRange.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

using namespace testing;

// What becomes of a melody's pitches, and of what follows them.

namespace {

constexpr float pitchTolerance = 0.05f;

// Non-tonal notes are left out, so a note that lost its tonal type shows up as a list that is too
// short.
std::vector<float> getPitches(SXMelody* melody) {
    std::vector<float> pitches;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
        if (!note->isNonTonal())
            pitches.push_back(note->getPitch());
    return pitches;
}

/// Tonal notes at these pitches.
class SXMelodyPitches : public Test {
protected:
    // Must come before anything that uses melody or notes. A second call in the same test destroys
    // the earlier sample, so note pointers and lists fetched from it must not be used afterwards.
    void setPitches(const std::vector<float>& pitches) {
        sample.emplace(1, static_cast<int32_t>(pitches.size()));
        melody = sample->melody;
        melody->_setNotesHaveTonalMeaning(true);
        notes = melody->getMelodyNotes();
        for (size_t index = 0; index < pitches.size(); ++index) {
            SXMelodyNote* note = sample->getNote(static_cast<int32_t>(index));
            note->_setNoteType(SXMelodyNote::Tonal);
            note->_setOrigPitchCenter(pitches[index]);
            note->updateCurrentPitchDiff(nullptr);
        }
        // Ends the undo frame of the setup, so that an undo after an edit takes back that edit and
        // leaves these pitches as they are.
        sample->track->undoManager->closeCurrentFrame();
    }
    void expectPitches(const std::vector<float>& pitches) {
        // Pointwise also fails when the two lists differ in length, so a lost or added tonal note
        // is noticed too.
        EXPECT_THAT(getPitches(melody), Pointwise(FloatNear(pitchTolerance), pitches));
    }

    /// In the middle of the second note.
    double getHeardPitch() {
        // Table updates are held back until they are flushed; without this call the table could
        // still hold the pitch from before the edit.
        SXWaveSegment::flushPendingTableUpdates();
        SXWaveSegment* waveSegment = melody->getWaveSegmentOfFirstNote();
        // The notes last half a second in the source, so the second one reaches from 0.5 to 1.0
        // and 0.75 is its middle. The table holds hertz, hence the conversion to cents.
        const auto frame = static_cast<size_t>(waveSegment->getFrameIndex(0.75));
        return ZTToneScale::hertzToCents((*waveSegment->getPlaySegment()->get().segmentTableB)[frame]);
    }

    std::optional<SampleMelody> sample;
    SXMelody* melody = nullptr;
    ZKList* notes = nullptr;
};

// The recording is 40 cents flat as a whole, and correction has to find that out from the notes
// together. The fourth note shows it: 6648 alone is nearer to 6600 (48 away) than to 6700 (52
// away), but with the 40 cents added it is 6688 and goes to 6700.
TEST_F(SXMelodyPitches, AreCorrectedToTheStepsThatAFlatRecordingMeans) {
    const std::vector<float> flat = {5960, 6160, 6360, 6648, 6660, 6860, 7060}; // C D E G G A B
    const auto correct = [&] { melody->correctPitch(ZKList::createWithList(notes), 1, 0); };
    const auto play = [&] {
        setPitches(flat);
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
            note->_setPitchQuality(1);
    };
    play();
    correct();
    expectPitches({6000, 6200, 6400, 6700, 6700, 6900, 7100});

    play();
    // An assigned note number outweighs what the other notes suggest: 66 stands for 6600, so this
    // note no longer goes to 6700.
    sample->getNote(3)->setAssignedNoteNumber(nullptr, 66, true); // F sharp, says the user
    correct();
    EXPECT_NEAR(sample->getNote(3)->getPitch(), 6600, pitchTolerance);

    play();
    // With the scale itself tuned 40 cents lower, its steps lie where the singer sang. The notes
    // stay at 5960, 6160 and so on, and only 6648 moves, to 6660.
    sample->track->toneScale->_setTuningOffset(-40);
    correct();
    expectPitches({5960, 6160, 6360, 6660, 6660, 6860, 7060});
}

// Here the deviations go both ways, from 45 below to 40 above, and nearly cancel out at 3.5 below
// on average. No common shift may be read into them, so each note goes to the step next to it.
TEST_F(SXMelodyPitches, OfAnUnsteadySingerAreCorrectedToTheNearestSteps) {
    setPitches({6030, 6165, 6420, 6470, 6440, 6180, 6655, 6525, 6410, 5970});
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->_setPitchQuality(1);
    melody->correctPitch(ZKList::createWithList(notes), 1, 0);
    expectPitches({6000, 6200, 6400, 6500, 6400, 6200, 6700, 6500, 6400, 6000});
}

// Neutral seconds, thirds, sixths and sevenths lie half way between semitones.
TEST_F(SXMelodyPitches, AreCorrectedToTheStepsOfAScaleWithQuarterTones) {
    const auto correct = [&](float third, float seventh, int32_t baseNote, const std::vector<float>& pitches) {
        setPitches(pitches);
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
            note->_setPitchQuality(1);
        ZTToneScale* toneScale = sample->track->toneScale;
        toneScale->_setScaleNoteCentAtIndex(third, 4);
        toneScale->_setScaleNoteCentAtIndex(seventh, 11);
        toneScale->applyScaleBaseNote(baseNote);
        toneScale->setKeyFromScale(baseNote);
        melody->correctPitch(ZKList::createWithList(notes), 1, 0);
    };
    // The third lies at 6000 + 350 = 6350 and the seventh at 6000 + 1050 = 7050. The notes are 6
    // cents below these steps.
    correct(350, 1050, 0, {6344, 6344, 7044, 6344, 6494, 6344, 7044, 6344});
    expectPitches({6350, 6350, 7050, 6350, 6500, 6350, 7050, 6350});
    // With base note 2 the steps count from 6200, so the third is 6200 + 355 = 6555 and the
    // seventh 6200 + 1053 = 7253. The notes lie 34 cents below their steps, close to the 32 cents
    // between 432 and 440 hertz. By distance alone 6521 would be nearer to 6500 than to 6555.
    correct(355, 1053, 2, {6166, 6521, 6521, 6666, 6866, 7219, 7219, 7366}); // an instrument at A = 432
    expectPitches({6200, 6555, 6555, 6700, 6900, 7253, 7253, 7400});
}

// Without tonal meaning the steps say nothing about a note, so correction leaves even 30 and 40
// cents of deviation alone.
TEST_F(SXMelodyPitches, OfDrumsAreNotCorrected) {
    setPitches({4230, 6040});
    melody->_setNotesHaveTonalMeaning(false);
    melody->correctPitch(ZKList::createWithList(notes), 1, 0);
    expectPitches({4230, 6040});
}

// A hundred moves of 0.3 cents must add up to 30 in the played table. A threshold that drops small
// changes, or rounding to whole cents, would leave the sound behind the notes.
TEST_F(SXMelodyPitches, AreHeardWhileTheyMoveSlowly) {
    setPitches({6000, 6100});
    const double pitch = getHeardPitch();
    for (int32_t count = 0; count < 100; ++count)
        EXPECT_TRUE(melody->moveNotesPitch(notes, 0.3f, SXPitchModeFree, false, nullptr, 0));
    EXPECT_NEAR(getHeardPitch(), pitch + 30, 0.1);
    // A move by 0 counts as no change and returns false, even though the last argument, the share
    // with which formants follow, is not 0.
    EXPECT_FALSE(melody->moveNotesPitch(notes, 0, SXPitchModeFree, false, nullptr, 0.001f));
}

// -- Keys

ZTToneScale* makeKey(const char* usedSteps) {
    return ZTToneScale::createWithNameAndScaleSteps(nullptr, ZKString::createWithCString(usedSteps));
}

// Twelve characters for the semitones from C upwards, where 1 marks a step of the key. Minor thus
// has 6300, 6800 and 7000 where major has 6400, 6900 and 7100.
const char* const cMajor = "101011010101";
const char* const cMinor = "101101011010";
const char* const pentatonic = "101010010100";

// One change to C minor: the pitches before it, the key they were in, and the pitches expected
// after it.
struct KeyChange {
    const char* name;
    const char* previousKey;
    int32_t pitchMode;
    bool keepsChromaticNotes;
    std::vector<float> pitches;
    std::vector<float> newPitches;
};

// GoogleTest finds this by argument-dependent lookup, so it has to stay in the namespace of
// KeyChange. Failures then show the name of the case instead of its raw bytes.
void PrintTo(const KeyChange& change, std::ostream* stream) { *stream << change.name; }

class SXMelodyKeyChange : public SXMelodyPitches, public WithParamInterface<KeyChange> {};

TEST_P(SXMelodyKeyChange, KeepsTheCourseOfTheMelody) {
    const KeyChange& change = GetParam();
    setPitches(change.pitches);
    // The result is true even in the case with pitchMode 0, where no pitch moves, so it must not
    // be read as a sign that pitches changed.
    EXPECT_TRUE(melody->applyToneScaleToNotes(makeKey(cMinor), notes, change.pitchMode, false, 0,
                                              change.keepsChromaticNotes, makeKey(change.previousKey), 0));
    expectPitches(change.newPitches);
}

// The pentatonic scale has fewer notes, so that the melody alone says where they go.
INSTANTIATE_TEST_SUITE_P(
    , SXMelodyKeyChange,
    Values(KeyChange{"parallel keys", cMajor, 4, false, {6000, 6420, 6900}, {6000, 6320, 6800}},
           KeyChange{"exactly onto the scale", cMajor, 2, false, {6000, 6420, 6900}, {6000, 6300, 6800}},
           KeyChange{"up to a note between", pentatonic, 4, false, {6200, 6400, 6200}, {6200, 6300, 6200}},
           KeyChange{"down to a note between", pentatonic, 4, false, {6500, 6400, 6500}, {6500, 6300, 6500}},
           KeyChange{"no note in the key", pentatonic, 4, false, {6400, 6410}, {6300, 6310}},
           KeyChange{"chromatic notes go along", pentatonic, 4, true, {6400, 6600, 6800}, {6500, 6700, 6800}},
           KeyChange{"each note for itself", cMajor, 1, false, {6030, 6420}, {6000, 6400}},
           KeyChange{"nothing to do", cMajor, 0, false, {6030, 6420}, {6030, 6420}}));

// F sharp lies a quarter tone lower in the one tuning, and the other one is that of a low reference tone.
TEST_F(SXMelodyPitches, KeepTheirStepsInATuningThatIsFarFromTheirs) {
    // The second note is the seventh step of G major, put at 6550, and the third lies 20 cents
    // above G.
    setPitches({6200, 6550, 6720});
    ZTToneScale* quarterTones = makeKey(cMajor);
    quarterTones->_setKeyNoteCentAtIndex(550, 6);
    quarterTones->setKeyFromScale(7);
    ZTToneScale* low = makeKey(cMajor);
    low->_setTuningOffset(-101);
    const auto change = [&](ZTToneScale* previousScale, ZTToneScale* toneScale, int32_t pitchMode) {
        melody->applyToneScaleToNotes(toneScale, notes, pitchMode, false, 0, true, previousScale, 0);
    };
    // The steps are carried over, F sharp of G major becoming F of C major: 6500 - 101 = 6399. The
    // 20 cents above G are kept: 6700 - 101 + 20 = 6619.
    change(quarterTones, low, SXPitchModeRelativeScale);
    expectPitches({6099, 6399, 6619});
    // The pitch 6399 looks like an E at 6400, but it has to be read in the low tuning, where it is
    // F, and so returns to 6550. This mode drops the 20 cents, which gives 6700.
    change(low, quarterTones, SXPitchModeScale);
    expectPitches({6200, 6550, 6700});
}

// A third between major and minor is nearer to the pure minor one.
TEST_F(SXMelodyPitches, KeepTheirStepsWhereTheNotesOfATuningLieCloseTogether) {
    setPitches({6000, 6350});
    ZTToneScale* quarterTones = makeKey(cMajor);
    quarterTones->_setKeyNoteCentAtIndex(350, 4);
    ZTToneScale* pure = makeKey(cMinor);
    pure->_setKeyNoteCentAtIndex(316, 3);
    pure->_setKeyNoteCentAtIndex(386, 4);
    // The distances are 34 cents to 6316 and 36 to 6386, so a small error in the comparison would
    // already pick the other third.
    melody->applyToneScaleToNotes(pure, notes, SXPitchModeRelativeScale, false, 0, true, quarterTones, 0);
    expectPitches({6000, 6316});
}

TEST_F(SXMelodyPitches, AreTransposedWithTheirKey) {
    setPitches({6000, 6400, 6700});
    melody->moveNotesPitch(sample->getNotes({1}), 300, SXPitchModeFree, false, nullptr, 0);
    ZTToneScale* dMajor = makeKey(cMajor);
    dMajor->setKeyFromScale(2);
    // Also when only a part of the notes is meant: the others stay.
    ZKList* part = sample->getNotes({1, 2});
    // The move by 300 is not kept: the second note starts again from its detected 6400 and becomes
    // 6600, not 6900. The first note is not in the list and stays at 6000, and the caller's list
    // keeps its two notes.
    EXPECT_TRUE(
        melody->applyToneScaleToNotes(dMajor, part, SXPitchModeRelativeScale, true, 2, false, makeKey(cMajor), 0));
    expectPitches({6000, 6600, 6900});
    EXPECT_EQ(part->getCount(), 2);
}

TEST_F(SXMelodyPitches, StayWhereTheyMeanNothing) {
    setPitches({6030});
    melody->_setNotesHaveTonalMeaning(false);
    EXPECT_FALSE(melody->applyToneScaleToNotes(makeKey(cMinor), notes, SXPitchModeNotes, false, 0, false, nullptr, 0));
    expectPitches({6030});
}

// -- Ranges

TEST_F(SXMelodyPitches, SpreadAroundTheirMiddle) {
    setPitches({6000, 6100, 6400});
    // The middle is that of the lowest and highest note, 6200. Their distance from it grows from
    // 200 to 300, a factor of 1.5, so 6100 goes from 100 to 150 below the middle, to 6050.
    melody->expandNotesPitchRange(notes, 100, SXPitchModeFree);
    expectPitches({5900, 6050, 6500});
    melody->expandNotesPitchRange(notes, -100, SXPitchModeFree);
    // Mirrors the notes around 6200, after the step before has brought them back to 6000, 6100 and
    // 6400.
    SXInvertPitchRange(*melody, notes);
    EXPECT_NEAR(sample->getNote(0)->getPitch(), 6400, pitchTolerance);
    EXPECT_NEAR(sample->getNote(2)->getPitch(), 6000, pitchTolerance);
    melody->zeroNotesPitchRange(notes, SXPitchModeFree);
    expectPitches({6200, 6200, 6200});
    // With a range of zero there is no distance to scale, so the notes stay together.
    melody->expandNotesPitchRange(notes, 100, SXPitchModeFree);
    expectPitches({6200, 6200, 6200});
}

TEST_F(SXMelodyPitches, AreDistributedUpAndDownInTurn) {
    setPitches({6000, 6000, 6000});
    // Neighbours end up 300 apart, twice the 150, and -1 sends the first one down. The average
    // stays at 6000, which is why the values are 5900 and 6200 and not 5850 and 6150.
    melody->redistributeNotes(nullptr, notes, 150, -1);
    expectPitches({5900, 6200, 5900});
}

// -- Ratios

TEST_F(SXMelodyPitches, TakeTheMelodysRatiosOver) {
    setPitches({6000, 6100});
    melody->_setPitchRatio(2);
    melody->_setFormantRatio(0.5f);
    sample->track->globalPitchRatio = 1;
    // The melody's ratios are multiplied by the ones passed in: 2 * 0.5 = 1 leaves the pitches
    // alone, and 0.5 * 4 = 2 is the new formant. The melody's own ratios then return to 1, or they
    // would count twice.
    melody->writeRatiosIntoNotes(0.5f, 4, 0, 0.05);
    expectPitches({6000, 6100});
    EXPECT_NEAR(sample->getNote(0)->getFormant(), 2, 0.001);
    EXPECT_EQ(melody->getPitchRatio(), 1);
    EXPECT_EQ(melody->getFormantRatio(), 1);

    melody->_setPitchRatio(2);
    melody->_setTakesGlobalOffsets(false);
    // Without global offsets the passed ratios are ignored. The melody's ratio of 2 alone adds an
    // octave of 1200 cents, and the formant stays at 2.
    melody->writeRatiosIntoNotes(0.5f, 4, 0, 0);
    expectPitches({7200, 7300});
    EXPECT_NEAR(sample->getNote(0)->getFormant(), 2, 0.001);

    melody->_setPitchRatio(0); // as a damaged phrase may say
    // A ratio of 0 has no finite value in cents, so it must not reach the notes.
    melody->writeRatiosIntoNotes(1, 1, 0, 0);
    expectPitches({7200, 7300});
}

// -- Resetting

TEST_F(SXMelodyPitches, AreResetWithTheFormantsThatHaveFollowedThem) {
    setPitches({6000, 6100});
    // The formant moves by 600 cents times followedBy, for 0.88 to 2^0.44, about 1.357. Resetting
    // the pitch takes the formant back only if it followed closely: 0.95 still counts, while 0.88
    // and 1.12 are taken as formants set on their own and stay.
    for (auto [followedBy, expectedFormant] : {std::pair{1.0f, 1.0}, {0.95f, 1.0}, {0.88f, 1.357}, {1.12f, 1.475}}) {
        melody->moveNotesPitch(notes, 600, SXPitchModeFree, false, nullptr, followedBy);
        melody->resetNotesPitch(notes, 1);
        expectPitches({6000, 6100});
        EXPECT_NEAR(sample->getNote(1)->getFormant(), expectedFormant, 0.001) << followedBy;
        // Clears the formants that were left standing, or they would add to those of the next
        // round.
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
            note->_setFormant(1);
    }
}

TEST_F(SXMelodyPitches, StayOnTheirNotesWhenTheirDetectionIsCorrected) {
    setPitches({6000, 6120});
    sample->select({1});
    melody->moveNotesPitch(sample->getNotes({1}), 100, SXPitchModeFree, false, nullptr, 0);
    // The detected centre goes from 6120 to 6090. The note stood at 6220 after the move and now
    // lies on its step at 6200, not at 6190.
    melody->moveSelectedPitchCenters(-30);
    expectPitches({6000, 6200});
    EXPECT_EQ(sample->getNote(1)->getOrigPitchCenter(), 6090);
    EXPECT_TRUE(sample->getNote(1)->wasOrigPitchCenterEditedManually());
    EXPECT_FALSE(sample->getNote(0)->wasOrigPitchCenterEditedManually());

    // Moves the correction into the offset, so the sum and with it the pitch stays the same.
    melody->foldPitchCorrectionIntoOffset();
    expectPitches({6000, 6200});
    EXPECT_EQ(sample->getNote(1)->getPitchCorrection(), 0);
}

TEST_F(SXMelodyPitches, CanBeHeardAsTheyAreAssigned) {
    setPitches({6000, 6100});
    sample->select({1});
    melody->setDetectedPitchPlayback(true);
    EXPECT_NEAR(getHeardPitch(), 6100, 1);
    // The argument counts semitones, so 6100 becomes 6300 in the played table. Undo has to bring
    // the table back as well, not just the note.
    melody->reassignSelectedNotePitches(2);
    EXPECT_NEAR(getHeardPitch(), 6300, 1);
    sample->track->undoManager->undo();
    EXPECT_NEAR(getHeardPitch(), 6100, 1);
}

} // namespace
