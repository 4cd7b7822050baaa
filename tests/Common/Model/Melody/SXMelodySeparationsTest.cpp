/*
 * Splits and combines notes and compares the borders that result. Splitting returns the pieces as
 * a list, or nothing if no cut is possible, and that list can be passed straight to combining.
 * Combining keeps one of the notes and stretches it over the others, within the bounds of a wave
 * segment. Note indices shift after either edit, so the tests fetch notes again by index.
 */
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

using namespace testing;

// Five notes of half a second, played from the first second on; the fourth is a silence.

namespace {

constexpr double separationTolerance = 0.003;

// The end of the last note is added, so five notes give six times.
std::vector<double> getStartTimes(SXMelody* melody) {
    std::vector<double> times;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
        times.push_back(note->getStartTime());
    times.push_back(melody->getLastNoteEndTime());
    return times;
}

TEST(SXMelodySeparations, SplitANoteAndCombineItAgain) {
    SampleMelody sample(1, 5);
    SXMelodyNote* note = sample.getNote(1);
    // The note keeps its identity as the first piece, and the new one follows it. Play time 1.7 is
    // 0.7 in the source, because playing begins at 1.
    ZKList* pieces = sample.melody->splitNoteAndUpdate(note, 1.7, 0.05, 768);
    ASSERT_TRUE(pieces);
    EXPECT_EQ(pieces->getFirstObject(), note);
    EXPECT_EQ(pieces->getLastObject(), sample.getNote(2));
    EXPECT_NEAR(note->getEndInSourceWave(), 0.7, separationTolerance);
    EXPECT_THAT(getStartTimes(sample.melody), areAbout({1, 1.5, 1.7, 2, 2.5, 3, 3.5}));
    EXPECT_GT(sample.getNote(2)->getCurrentScorePositionQuanta(), note->getCurrentScorePositionQuanta());

    EXPECT_EQ(sample.melody->combineNotes(pieces, 768), pieces->getLastObject()); // the longer one
    EXPECT_THAT(getStartTimes(sample.melody), areAbout({1, 1.5, 2, 2.5, 3, 3.5}));
}

TEST(SXMelodySeparations, SplitTheLastNoteWhereItsOwnEndStands) {
    SampleMelody sample(1, 5);
    // With 0 and -1 for place and distance the cut falls in the middle, between 3 and 3.5 at 3.25.
    // No note follows that could supply the end.
    ASSERT_TRUE(sample.melody->splitNoteAndUpdate(sample.getNote(4), 0, -1, 768));
    EXPECT_THAT(getStartTimes(sample.melody), areAbout({1, 1.5, 2, 2.5, 3, 3.25, 3.5}));
}

TEST(SXMelodySeparations, LeaveNoPieceThatIsTooShort) {
    SampleMelody sample(1, 5);
    // Both cuts would leave a piece of 0.01 seconds, once at the start of the note and once at its
    // end.
    EXPECT_FALSE(sample.melody->splitNoteAndUpdate(sample.getNote(1), 1.51, 0.05, 768));
    EXPECT_FALSE(sample.melody->splitNoteAndUpdate(sample.getNote(1), 1.99, 0.05, 768));
    EXPECT_EQ(sample.melody->getMelodyNotes()->getCount(), 5);
}

TEST(SXMelodySeparations, ChangeNothingWhenThereIsNoPlaceToCut) {
    SampleMelody sample(1, 5);
    sample.getNote(1)->shiftTimeAnchor(0.1);
    sample.track->undoManager->closeCurrentFrame();
    // Puts an entry into the open undo frame. The split that fails must neither add entries of its
    // own nor take this one back.
    sample.getNote(2)->_setFormant(1.5f); // of the same user action
    const std::string archive = getArchive(sample.melody);
    const int32_t undoCount = sample.track->undoManager->getCurrentFrameInvocationCount();
    EXPECT_FALSE(sample.melody->splitNoteAndUpdate(sample.getNote(1), 1.51, 0.05, 768));
    // Compared inside EXPECT_TRUE, since EXPECT_EQ would print both archives in full on a failure.
    EXPECT_TRUE(getArchive(sample.melody) == archive);
    EXPECT_EQ(sample.track->undoManager->getCurrentFrameInvocationCount(), undoCount);
}

TEST(SXMelodySeparations, CombineIntoTheNoteWithTheClearestPitch) {
    SampleMelody sample(1, 5);
    SXMelodyNote* clearest = sample.getNote(2);
    for (const int32_t index : {0, 1, 2})
        sample.getNote(index)->_setPitchQuality(index == 2 ? 0.9f : 0.5f);
    sample.getNote(0)->_setRhythmSeparationState(2);
    sample.select({0, 1, 2});
    EXPECT_EQ(sample.melody->combineSelectedNotes(768), clearest);
    // The surviving note is the third, but it now starts where the first did and takes over that
    // note's separation state.
    EXPECT_EQ(clearest->getRhythmSeparationState(), 2);
    EXPECT_THAT(getStartTimes(sample.melody), areAbout({1, 2.5, 3, 3.5}));
}

TEST(SXMelodySeparations, CombineOnlyWhatHangsTogether) {
    SampleMelody sample(2, 5);
    // Note 2 is missing between them, so they do not touch.
    sample.select({1, 3});
    EXPECT_FALSE(sample.melody->combineSelectedNotes(768));
    // Note 5 opens the second wave segment, and the note before it belongs to the first. The same
    // border parts 4 and 5 below.
    sample.select({5});
    EXPECT_FALSE(sample.melody->combineWithPreviousNote(768));
    EXPECT_FALSE(sample.melody->combineNotes(sample.getNotes({4, 5}), 768));
    EXPECT_EQ(sample.melody->getMelodyNotes()->getCount(), 10);

    // The border splits the selection into 3, 4 and 5, 6. Only one pair merges, as note 3 is a
    // silence, so ten notes become nine and not eight.
    sample.select({3, 4, 5, 6});
    EXPECT_TRUE(sample.melody->combineSelectedNotes(768));
    EXPECT_EQ(sample.melody->getMelodyNotes()->getCount(), 9);
}

// -- Groups

struct GroupCase {
    std::vector<int32_t> group;
    std::vector<int32_t> groupAfterSplit; ///< of the second note
};

TEST(SXMelodySeparations, KeepPiecesInTheirGroup) {
    // The new piece gets index 2, so an old 2 in the group becomes 3. A note without a group stays
    // alone after the split; its pieces do not form one.
    const GroupCase cases[] = {{{}, {1}}, {{1, 2}, {1, 2, 3}}, {{0, 1}, {0, 1, 2}}, {{0, 1, 2}, {0, 1, 2, 3}}};
    for (const GroupCase& groupCase : cases) {
        SampleMelody sample(1, 5);
        sample.melody->makeNoteGroup(sample.getNotes(groupCase.group));
        ASSERT_TRUE(sample.melody->splitNoteAndUpdate(sample.getNote(1), 0, -1, 768));
        std::vector<int32_t> group;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.getNote(1)->getNoteGroup()))
            group.push_back(note->getIndexInContext(false));
        EXPECT_EQ(group, groupCase.groupAfterSplit);
    }
}

} // namespace
