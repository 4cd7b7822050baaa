/*
 * Checks what a melody answers about its notes: which of them a selection stands for, which are
 * alike, which is highest and lowest, and who holds them. The other tests change a melody and look
 * at what follows, such as notes that give way to inserted ones, a drag that is undone in one
 * step, or a message about the time it takes. Most of them build a SampleMelody from a number of
 * wave segments and a number of notes in each, and name notes by their index in the melody.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// -- Selected notes

struct SelectionCase {
    // May be in any order; the expected lists are ascending, as {4, 2} shows.
    std::vector<int32_t> selected;
    std::vector<int32_t> notes;
    // A silence behind the last selected note comes along, as 7 does after 6, but not one between
    // selected notes, as 3 between 2 and 4.
    std::vector<int32_t> notesWithSilences;
    // Silences alone can be deleted although they don't count as selected notes. Of 3 and 7 only
    // the last goes.
    std::vector<int32_t> notesToDelete;
    // Silences at either end are left out and those inside are kept, so {3, 7} gives 4, 5 and 6.
    std::vector<int32_t> range; ///< from the first to the last
};

// Every fourth note is a silence, and the tenth note begins another wave segment.
const SelectionCase selections[] = {
    {{}, {}, {}, {}, {}},
    {{4, 2}, {2, 4}, {2, 4}, {2, 4}, {2, 3, 4}},
    {{0, 6}, {0, 6}, {0, 6, 7}, {0, 6}, {0, 1, 2, 3, 4, 5, 6}},
    {{3}, {}, {}, {3}, {}},
    {{3, 7}, {}, {}, {7}, {4, 5, 6}},
    {{3, 4, 7}, {4, 7}, {4, 7}, {4, 7}, {4, 5, 6}},
};

TEST(SXMelody, KnowsWhatItsSelectedNotesMean) {
    SampleMelody sample(2, 9);
    for (const SelectionCase& selection : selections) {
        SCOPED_TRACE(PrintToString(selection.selected));
        sample.select(selection.selected);
        EXPECT_EQ(getIndices(sample.melody->getSelectedNotes()), selection.notes);
        EXPECT_EQ(getIndices(sample.melody->getSelectedNotes(true)), selection.notesWithSilences);
        EXPECT_EQ(getIndices(sample.melody->getSelectedNotesToDelete()), selection.notesToDelete);
        EXPECT_EQ(getIndices(sample.melody->_getMelodyNotesInSelectionRange(false)), selection.range);
    }
}

TEST(SXMelody, FindsNotesLikeTheSelectedOne) {
    SampleMelody sample(2, 16);
    // The offsets start again after 16 notes, so notes 1 and 17 both get 100. Note 13 gets another
    // pitch of the same pitch class.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
        note->_setPitchOffset(100.0f * static_cast<float>(note->getIndexInContext(false) % 16));
    sample.select({1});
    EXPECT_EQ(getIndices(sample.melody->getNotesWithSameNoteAsSelection()), std::vector<int32_t>({1, 17}));
    EXPECT_EQ(getIndices(sample.melody->getNotesWithSamePitchClassAsSelection()),
              std::vector<int32_t>({1, 13, 17, 29}));
    sample.select({1, 2});
    // Only a single selected note can be looked for. Two of them give no list at all, rather than
    // an empty one.
    EXPECT_EQ(sample.melody->getNotesWithSameNoteAsSelection(), nullptr);
}

// -- Wave segments

TEST(SXMelody, LetsNewNotesTakeThePlaceOfOthersAndKeepsThoseBehindThem) {
    SampleMelody sample(1, 20); // a note each half second, from 1 on
    // A list of its own, as the melody's list changes below and the old order is still needed for
    // the comparison.
    const ZKRef<ZKList> oldNotes = ZKList::createWithList(sample.melody->getMelodyNotes());
    ZKRef<SXWaveSegment> added = SXWaveSegment::createWithCopiesOfNotes(sample.getNotes({0, 1, 2}));
    added->updateTimeRange(added->getNotes(), 0, 0);
    // Note 6 runs from 4.0 to 4.5, so the new notes begin inside it. They take 1.5 seconds and
    // would last until 5.7.
    added->insertIntoMelodyAtTime(sample.melody, sample.getNote(6), 4.2);
    sample.melody->notesDidChange(sample.melody->resolveWaveSegmentOverlaps(), SXTimingChange);

    std::vector<SXMelodyNote*> expectedNotes = SXGetNotes(oldNotes);
    // Notes 7 and 8, at 4.5 and 5.0, lie under the new ones and go. Note 9 at 5.5 stays and cuts
    // the last new note short.
    expectedNotes.erase(expectedNotes.begin() + 7, expectedNotes.begin() + 9);
    const std::vector<SXMelodyNote*> addedNotes = SXGetNotes(added->getNotes());
    expectedNotes.insert(expectedNotes.begin() + 7, addedNotes.begin(), addedNotes.end());
    EXPECT_EQ(SXGetNotes(sample.melody->getMelodyNotes()), expectedNotes);
    // The inserted segment splits the old one into a part before it and a part behind it.
    EXPECT_EQ(sample.melody->getAllWaveSegments()->getCount(), 3);
    EXPECT_NEAR(sample.getNote(6)->getEndTime(), 4.2, 0.003);
    EXPECT_NEAR(added->getLastNote()->getEndTime(), 5.5, 0.003);
}

// -- The range of pitches

TEST(SXMelody, KnowsItsHighestAndLowestNote) {
    SampleMelody sample(1, 5);
    sample.getNote(2)->_setPitchOffset(700);
    sample.getNote(3)->_setPitchOffset(9000); // a silence
    sample.getNote(4)->_setPitchOffset(-500);
    sample.melody->notesDidChange(sample.getNotes({2, 3, 4}), SXPitchChange);
    EXPECT_TRUE(sample.melody->updatePitchSummary());
    EXPECT_EQ(sample.melody->getHighestNote(), sample.getNote(2));
    EXPECT_EQ(sample.melody->getLowestNote(), sample.getNote(4));
    // Note 2 stands at 6200 + 700 and note 4 at 6400 - 500. The silence at note 3 is far higher
    // but doesn't count.
    EXPECT_EQ(sample.melody->getHighestPitch(), 6900);
    EXPECT_EQ(sample.melody->getLowestPitch(), 5900);
    // Nothing has changed since the last update, which the return value tells.
    EXPECT_FALSE(sample.melody->updatePitchSummary());

    ZKUndoManager* undoManager = sample.track->undoManager;
    // Closes the frame with the pitch changes, so that the undo below takes back the removal
    // alone.
    undoManager->closeCurrentFrame();
    sample.melody->removeNoteRuns(sample.getNotes({4}));
    undoManager->closeCurrentFrame();
    // The summary drops a removed note at once but looks for the next lowest one only in
    // updatePitchSummary.
    EXPECT_EQ(sample.melody->getLowestNote(), nullptr);
    sample.melody->updatePitchSummary();
    EXPECT_EQ(sample.melody->getLowestNote(), sample.getNote(0));
    undoManager->undo();
    sample.melody->updatePitchSummary();
    EXPECT_EQ(sample.melody->getLowestNote(), sample.getNote(4));
}

// -- Undo

TEST(SXMelody, TakesADragBackAsOneStep) {
    SampleMelody sample(1, 4);
    // Eight steps from 1 to 1.875, all within one undo frame. A step of 0.125 is exact in binary,
    // so no rounding gets in.
    for (float ratio = 1; ratio < 2; ratio += 0.125f)
        sample.melody->_setPitchRatio(ratio);
    sample.track->undoManager->closeCurrentFrame();
    sample.track->undoManager->undo();
    EXPECT_EQ(sample.melody->getPitchRatio(), 1);
    EXPECT_FALSE(sample.track->undoManager->canUndo());
}

TEST(SXMelody, TellsOfTheTimeThatItTakesOnlyWhenThatChanges) {
    SampleMelody sample(1, 5);
    sample.melody->moveNotesTime(sample.getNotes({1}), 0, 0.1);
    // Note 1 lies inside the melody, so its move leaves the end alone. Note 4 is the last one and
    // takes the end with it.
    EXPECT_EQ(sample.track->soundRangeChecks, 0);
    sample.melody->moveNotesTime(sample.getNotes({4}), 0, 0.1);
    EXPECT_EQ(sample.track->soundRangeChecks, 1);
    sample.melody->moveNotesTime(sample.getNotes({1}), 0, -5); // is refused
    EXPECT_EQ(sample.track->soundRangeChecks, 1);
}

// -- Lifetime

TEST(SXMelody, LetsItsNotesGo) {
    const ZKPoolScope pool;
    const ZKRef<SXMelodyNote> note = ZKNew<SXMelodyNote>();
    ZKRef<SXMelody> melody = ZKNew<SXMelody>();
    melody->_addMelodyNote(note);
    EXPECT_EQ(note->getMelody(), melody);
    // Drops the last reference to the melody while the note is still held here. The note must
    // forget the melody, as it would otherwise point to freed memory.
    melody = nullptr;
    EXPECT_EQ(note->getMelody(), nullptr);
}

} // namespace
