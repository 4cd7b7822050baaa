/*
 * Checks how a melody ties notes into groups under one main note, and how it splits rhythm notes
 * around a range. The tests build a sample melody, edit it through the melody and read the outcome
 * back as note indices, so that a failure shows plain numbers. The undo test closes its frames by
 * hand, because one undo takes back one closed frame.
 */
#include "Common/Model/Melody/Notes/SXRhythmNote.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

std::vector<int32_t> getGroup(SampleMelody& sample, int32_t index) {
    // A note that is in no group yields just its own index, not an empty list.
    return getIndices(sample.getNote(index)->getNoteGroup());
}

// Every fourth note is a silence.
TEST(SXMelodyGroups, BindNotesUpToTheLastThatSounds) {
    SampleMelody sample(1, 12);
    EXPECT_TRUE(sample.melody->makeNoteGroup(sample.getNotes({1, 2})));
    // Silence 7 is cut off the end, but silence 3 stays because sounding notes follow it.
    EXPECT_TRUE(sample.melody->makeNoteGroup(sample.getNotes({3, 4, 5, 6, 7})));
    // Without silence 11 just note 10 is left, and a single note makes no group.
    EXPECT_FALSE(sample.melody->makeNoteGroup(sample.getNotes({10, 11})));
    EXPECT_THAT(getGroup(sample, 2), ElementsAre(1, 2));
    EXPECT_THAT(getGroup(sample, 5), ElementsAre(3, 4, 5, 6));
    EXPECT_THAT(getGroup(sample, 10), ElementsAre(10));
    EXPECT_EQ(sample.getNote(5)->getNoteGroupMainNote(), sample.getNote(3)); // the first of equally long ones

    // Note 2 brings note 1 along, 4 and 6 bring 3 to 6 once, and 0 comes alone.
    EXPECT_THAT(getIndices(sample.melody->getNotesWithTheirGroups(sample.getNotes({0, 2, 4, 6}))),
                ElementsAre(0, 1, 2, 3, 4, 5, 6));
    EXPECT_TRUE(sample.melody->containsGroupedNotes(sample.getNotes({5, 6})));
    EXPECT_FALSE(sample.melody->containsGroupedNotes(sample.getNotes({8, 9})));
}

TEST(SXMelodyGroups, TakeAnotherMainNote) {
    SampleMelody sample(1, 8);
    sample.melody->makeNoteGroup(sample.getNotes({0, 1, 2}));
    EXPECT_TRUE(sample.melody->setNoteGroupMainNote(sample.getNote(2)));
    EXPECT_EQ(sample.getNote(0)->getNoteGroupMainNote(), sample.getNote(2));
    EXPECT_FALSE(sample.getNote(0)->isNoteGroupMainNote());
    // Note 5 is in no group, so there is nothing that it could lead.
    EXPECT_FALSE(sample.melody->setNoteGroupMainNote(sample.getNote(5)));
}

TEST(SXMelodyGroups, DissolveAsAWhole) {
    SampleMelody sample(1, 8);
    sample.melody->makeNoteGroup(sample.getNotes({0, 1, 2}));
    EXPECT_FALSE(sample.melody->ungroupNotes(sample.getNotes({4})));
    // Naming one member is enough to free all three.
    EXPECT_TRUE(sample.melody->ungroupNotes(sample.getNotes({1})));
    for (const int32_t index : {0, 1, 2}) {
        EXPECT_THAT(getGroup(sample, index), ElementsAre(index));
        EXPECT_FALSE(sample.getNote(index)->isNoteGroupMainNote());
    }
}

// -- Rhythm notes

std::vector<std::vector<int32_t>> getRhythm(SXMelody* melody) {
    std::vector<std::vector<int32_t>> rhythm;
    for (SXRhythmNote* rhythmNote : ZKEach<SXRhythmNote>(melody->getRhythmNotes()))
        rhythm.push_back(getIndices(rhythmNote->getMelodyNotes()));
    return rhythm;
}

TEST(SXMelodyRhythmNotes, AreSeparatedAroundTheNotesAndBackByUndo) {
    SampleMelody sample(1, 8);
    ZKRef<SXRhythmNote> rhythmNote = ZKNew<SXRhythmNote>();
    sample.melody->_addRhythmNote(rhythmNote);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
        rhythmNote->_addMelodyNote(note);
    // Ends the frame of the setup, so that the undo below takes back the separation and not the
    // rhythm note itself.
    sample.track->undoManager->closeCurrentFrame();

    // The end is exclusive: 4 to 5 cuts out note 4 alone.
    sample.melody->separateRhythmNotesInRange(4, 5);
    EXPECT_THAT(getRhythm(sample.melody), ElementsAre(ElementsAre(0, 1, 2, 3), ElementsAre(4), ElementsAre(5, 6, 7)));
    sample.track->undoManager->closeCurrentFrame();
    sample.track->undoManager->undo();
    EXPECT_THAT(getRhythm(sample.melody), ElementsAre(ElementsAre(0, 1, 2, 3, 4, 5, 6, 7)));
}

TEST(SXMelodyRhythmNotes, StayAwayFromNotesThatHaveNone) {
    SampleMelody sample(1, 8);
    EXPECT_FALSE(sample.melody->setRhythmSeparationState(sample.getNotes({2, 3}), 1));
    EXPECT_EQ(sample.getNote(2)->getRhythmSeparationState(), 0);
    // Separating makes no rhythm notes where there were none.
    sample.melody->separateRhythmNotesInRange(0, 8);
    EXPECT_THAT(getRhythm(sample.melody), IsEmpty());
}

} // namespace
