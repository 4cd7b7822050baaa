/*
 * Checks notes within a melody: their neighbours, the limits of edits in time, score and pitch,
 * their groups, and undo. The tests edit one note and then look at it and at the notes beside it,
 * as neighbours share their borders. Tables of rows hold an input and its expected result, where
 * an index of -1 stands for no note. To show that a refused edit changed nothing, or that an undo
 * is exact, the archived values of all notes are compared.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXRhythmNote.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

namespace {

// The melody plays two wave segments of eight quarter notes at 120, the second half a second after the first. Each note
// lies a semitone above the one before, from 6000 cents on, and the fourth and the eighth are silences.
class SXMelodyNoteTest : public testing::Test {
protected:
    SXMelodyNote* getNote(int32_t index) { return sample.getNote(index); }
    int32_t getIndex(SXMelodyNote* note) { return note ? note->getIndexInContext(false) : -1; }

    /// All that an archive of the notes holds.
    std::deque<SampleArchive::Value> getState() {
        const ZKRef<SampleArchive> archive = SampleArchive::create();
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes())) {
            note->encodeWithCoder(archive);
            note->getTimeHandle()->encodeWithCoder(archive);
            note->getTimeHandle()->getBezierSegment()->encodeWithCoder(archive);
        }
        return archive->getValues();
    }

    SampleMelody sample{2, 8};
};

TEST_F(SXMelodyNoteTest, KnowsItsNeighbours) {
    // Note 7 shows the difference between the two kinds of next: note 8 follows in the melody, but
    // its own segment ends there. The tonal columns skip the silences, so the tonal note before
    // note 4 is note 2.
    struct {
        int32_t note, next, nextInSegment, previousTonal, nextTonalInSegment;
    } const rows[] = {
        {0, 1, 1, -1, 1},  {2, 3, 3, 1, 4}, {4, 5, 5, 2, 5},      {6, 7, 7, 5, -1},
        {7, 8, -1, 6, -1}, {8, 9, 9, 6, 9}, {15, -1, -1, 14, -1},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.note);
        SXMelodyNote* const note = getNote(row.note);
        EXPECT_EQ(getIndex(note->getNextNote()), row.next);
        EXPECT_EQ(getIndex(note->getNextNoteInSegment()), row.nextInSegment);
        EXPECT_EQ(getIndex(note->getPreviousTonalNote()), row.previousTonal);
        EXPECT_EQ(getIndex(note->getNextTonalNoteInSegment()), row.nextTonalInSegment);
    }

    // Held by a reference, as the note is still asked for its neighbour after the melody has given
    // it up.
    const ZKRef<SXMelodyNote> last = getNote(15);
    last->removeFromMelody();
    EXPECT_EQ(getNote(14)->getNextNote(), nullptr);
    EXPECT_EQ(last->getPreviousNote(), getNote(14)); // it is still in its wave segment
}

// -- Time

TEST_F(SXMelodyNoteTest, KeepsItsEndsWithinTheRecordingAndItsNeighbours) {
    constexpr double crossing = 0.01; // starts are set at zero crossings
    SXMelodyNote* const note = getNote(2);
    EXPECT_TRUE(note->moveStartInSourceWave(-0.2));
    // The note started at 1 s in the recording. Its anchor moves along, and the note before is
    // shortened to meet the new start.
    EXPECT_NEAR(note->getStartInSourceWave(), 0.8, crossing);
    EXPECT_NEAR(note->getTimeAnchorInSourceWave(), note->getStartInSourceWave(), 1e-4);
    EXPECT_EQ(getNote(1)->getEndInSourceWave(), note->getStartInSourceWave());

    const double anchor = note->getTimeAnchorInSourceWave();
    note->moveStartByPlayTime(10);
    // The start stops 0.03 s before the end of the note at 1.5 s. The anchor, which the start has
    // now passed, stays where it was.
    EXPECT_NEAR(note->getStartInSourceWave(), 1.5 - 0.03, crossing);
    EXPECT_EQ(note->getTimeAnchorInSourceWave(), anchor);

    SXMelodyNote* const last = getNote(15);
    last->moveEndInSourceWave(9);
    // The recording ends at 4 s.
    EXPECT_EQ(last->getEndInSourceWave(), 4);
    last->moveEndInSourceWave(-9);
    // The last note starts at 3.5 s and keeps at least 0.03 s.
    EXPECT_NEAR(last->getEndInSourceWave(), 3.53, 1e-9);
}

TEST_F(SXMelodyNoteTest, SlidesItsAnchorWithinItsFirstPart) {
    SXMelodyNote* const note = getNote(1);
    // One step leads before the start of the note and the other too far into it. Both leave the
    // anchor alone instead of going as far as they could.
    for (const double delta : {-0.1, 0.4}) {
        note->shiftTimeAnchor(delta);
        EXPECT_EQ(note->getTimeAnchorInSourceWave(), 0.5);
    }
    note->shiftTimeAnchor(0.1);
    EXPECT_NEAR(note->getTimeAnchorInSourceWave(), 0.6, 1e-9);
    EXPECT_NEAR(note->getTimeAnchorPlayTime(), 1.6, 1e-9);
    // 0.1 s at tempo 120 are 0.2 quarter notes.
    EXPECT_NEAR(note->getUnquantizedDistToQuantizedPosInQuarters(), 0.2, 1e-9);
}

TEST_F(SXMelodyNoteTest, MovesAsFarAsItsNeighboursLetIt) {
    SXMelodyNote* const note = getNote(2);
    EXPECT_TRUE(note->shiftTimeAnchorPlayTime(0.1));
    // The anchor of the next note is played at 2.5 s, so a move from 2.1 to 3 s is refused as a
    // whole.
    EXPECT_FALSE(note->shiftTimeAnchorPlayTime(0.9));
    EXPECT_NEAR(note->getTimeAnchorPlayTime(), 2.1, 1e-9);
    const double shift = note->shiftTimeAnchorPlayTimeAsFarAsPossible(0.9);
    // The variant that goes as far as it can gives back the shift it made. It stays below 0.4 s,
    // the distance to the next anchor.
    EXPECT_GT(shift, 0.1);
    EXPECT_LT(shift, 0.4);
    EXPECT_NEAR(note->getTimeAnchorPlayTime(), 2.1 + shift, 1e-9);
    // The note before is stretched up to the new place, so no gap opens.
    EXPECT_NEAR(getNote(1)->getTimeSegmentEndPlayTime(), 2.1 + shift, 1e-9);
}

// -- Score positions

TEST_F(SXMelodyNoteTest, QuantizesBetweenItsOwnPlaceAndTheScore) {
    SXMelodyNote* const note = getNote(1); // on beat 3
    note->_setUnquantizedDistToQuantizedPosInQuarters(0.2);
    struct {
        // The beat is at 1.5 s, and a quarter note lasts 0.5 s. The time is 1.5 + 0.5 * ((1 -
        // ratio) * 0.2 + offset): with ratio 0.5 that is 1.55, and with ratio 1 and offset -0.1 it
        // is 1.45.
        double ratio, offset, time;
    } const rows[] = {{0, 0, 1.6}, {1, 0, 1.5}, {0.5, 0, 1.55}, {1, -0.1, 1.45}};
    for (const auto& row : rows) {
        note->_setQuantizeRatio(row.ratio);
        note->_setOffsetSetByQuantizeMaster(row.offset);
        EXPECT_TRUE(note->moveToScorePosition(note->getCurrentScorePositionQuanta(), 1));
        EXPECT_NEAR(note->getTimeAnchorPlayTime(), row.time, 1e-9);
    }
}

TEST_F(SXMelodyNoteTest, MovesInTheScoreBetweenItsTonalNeighbours) {
    SXMelodyNote* const note = getNote(4); // behind a silence
    const int32_t quanta = note->getCurrentScorePositionQuanta();
    const auto state = getState();
    // A quarter note up is the place of note 5, and two down that of note 2, behind the silence.
    // The largest int would overflow if it were simply added to the position.
    for (const int32_t delta : {SXQuantaPerQuarterNote, -2 * SXQuantaPerQuarterNote, 2147483647}) {
        EXPECT_FALSE(note->moveCurrentScorePositionBy(delta));
        EXPECT_FALSE(note->moveOrigScorePositionBy(delta, nullptr));
    }
    EXPECT_EQ(getState(), state);
    note->_setQuantizeRatio(0.7);
    // A sixteenth towards the silence is free, since only tonal notes bar the way. The quantize
    // ratio must survive the move.
    EXPECT_TRUE(note->moveCurrentScorePositionBy(-SXQuantaPerSixteenth));
    EXPECT_EQ(note->getCurrentScorePositionQuanta(), quanta - SXQuantaPerSixteenth);
    EXPECT_EQ(note->getQuantizeRatio(), 0.7);
}

TEST_F(SXMelodyNoteTest, FindsTheGridOfAPosition) {
    struct {
        // The grid is the coarsest one that the position is a multiple of. 2048 doesn't fit 3072
        // but is twice 1024, a third of it; 768 is a quarter of it. A position before zero counts
        // the same way: -4096 is twice 2048.
        int32_t quanta, grid;
    } const rows[] = {{0, 3072}, {6144, 3072}, {2048, 2048}, {1024, 1024}, {768, 768}, {1, 1}, {-4096, 2048}};
    for (const auto& [quanta, grid] : rows) {
        getNote(0)->_setOrigScorePositionQuanta(quanta);
        EXPECT_EQ(getNote(0)->getScorePositionGrid(), grid) << quanta;
    }
    // The silence in between is skipped, so the next note is two quarters away.
    EXPECT_EQ(getNote(2)->getQuantaToNextNote(true), 2 * SXQuantaPerQuarterNote);
    EXPECT_EQ(getNote(15)->getQuantaToNextNote(true), SXQuantaPerQuarterNote); // as long as it is played
}

// -- Pitch, in C major

TEST_F(SXMelodyNoteTest, ChangesItsPitchByTheScale) {
    sample.melody->_setNotesHaveTonalMeaning(true);
    // The note starts at 6000. Free mode takes the sum, but no higher than 13200. The note modes
    // go to the nearest semitone: 6470 becomes 6500. The scale modes go to the nearest note of C
    // major: 6130 becomes 6200, as 6100 is not in it.
    struct {
        int32_t pitchMode;
        float delta;
        float pitch;
    } const rows[] = {
        {SXPitchModeFree, 230, 6230},          {SXPitchModeFree, 9000, 13200},
        {SXPitchModeNotes, 230, 6200},         {SXPitchModeScale, 130, 6200},
        {SXPitchModeRelativeNotes, 230, 6200}, {SXPitchModeRelativeNotes, 470, 6500},
        {SXPitchModeRelativeScale, 330, 6400}, {SXPitchModeRelativeScale, -80, 5900},
        {SXPitchModeRelativeNotes, -40, 6000},
    };
    for (const auto& [pitchMode, delta, pitch] : rows) {
        SXMelodyNote* const note = getNote(0);
        note->resetEdits();
        // The result tells whether the pitch changed: -40 falls back to 6000 and gives false.
        EXPECT_EQ(note->changePitchBy(delta, pitchMode, true, nullptr), pitch != 6000);
        EXPECT_EQ(note->getPitch(), pitch) << "mode " << pitchMode << " by " << delta;
    }
}

TEST_F(SXMelodyNoteTest, TransposesByTheScale) {
    // The note starts 20 cents above 6000. The relative modes keep these 20 cents, so one step of
    // the scale leads to 6220. The others land on the note itself.
    struct {
        int32_t pitchMode;
        int32_t steps;
        float pitch;
    } const rows[] = {
        {SXPitchModeFree, 2, 6200},          {SXPitchModeScale, 1, 6200},         {SXPitchModeScale, -1, 5900},
        {SXPitchModeRelativeNotes, 1, 6120}, {SXPitchModeRelativeScale, 1, 6220}, {SXPitchModeRelativeScale, -1, 5920},
    };
    for (const auto& [pitchMode, steps, pitch] : rows) {
        SXMelodyNote* const note = getNote(0);
        note->setPitch(6020, true, note->getToneScale());
        note->transposeBySteps(steps, pitchMode, true, nullptr);
        EXPECT_EQ(note->getPitch(), pitch) << "mode " << pitchMode << " by " << steps;
    }
}

TEST_F(SXMelodyNoteTest, StandsForItsScaleNoteWhileItIsNearItsDetectedPitch) {
    sample.melody->_setNotesHaveTonalMeaning(true);
    SXMelodyNote* const note = getNote(0);
    note->setAssignedNoteNumber(nullptr, 62, true);
    EXPECT_EQ(note->getAssignCorrection(), 160);
    // Offsets from -9 to 90 leave the note at the assigned 62. Beyond that the correction of 160
    // no longer counts: 6000 - 11 is nearest to 60, and 6000 + 300 is 63.
    for (const auto& [offset, noteNumber] :
         {std::pair(0.0f, 62), {90.0f, 62}, {-9.0f, 62}, {-11.0f, 60}, {300.0f, 63}}) {
        note->_setPitchOffset(offset);
        EXPECT_EQ(note->getAssignedNoteNumber(SXPitchModeFree, nullptr), noteNumber) << offset;
    }
    note->setAssignedNoteNumber(nullptr, 63, false);
    // Assigned without the correction, the note drops the one it had.
    EXPECT_EQ(note->getAssignCorrection(), 0);
    EXPECT_EQ(getNote(3)->getDisplayPitch(), getNote(2)->getPitch()); // a silence lies beside the note before it
}

// -- Groups

TEST_F(SXMelodyNoteTest, FindsTheGroupOfTiedNotes) {
    // Each flag ties a note to the one behind it, so two flags make a group of three. Any member
    // finds the same group, and the first note leads it as long as no other is marked.
    for (const int32_t index : {4, 5, 15})
        getNote(index)->_setIsGroupedWithNextNote(true);
    for (const int32_t index : {4, 5, 6}) {
        ZKList* const group = getNote(index)->getNoteGroup();
        ASSERT_EQ(group->getCount(), 3);
        EXPECT_EQ(group->getFirstObject(), getNote(4));
        EXPECT_EQ(getNote(index)->getNoteGroupMainNote(), getNote(4));
        EXPECT_EQ(getNote(index)->getGroupScorePosition(true), getNote(4)->getCurrentScorePositionQuanta());
    }
    getNote(5)->_setIsNoteGroupMainNote(true);
    EXPECT_EQ(getNote(6)->getNoteGroupMainNote(), getNote(5));
    // Five quarter notes of 3072: notes 4 to 7, with the silence at the end, and the half second
    // between the two wave segments.
    EXPECT_EQ(getNote(4)->getQuantaToNextNoteForGroup(true), 15360);
    EXPECT_FALSE(getNote(15)->isInNoteGroup()); // there is nothing to be tied to
    EXPECT_FALSE(getNote(7)->isInNoteGroup());
}

TEST_F(SXMelodyNoteTest, IsGroupedIntoRhythmNotes) {
    ZKRef<SXRhythmNote> rhythmNote = ZKNew<SXRhythmNote>();
    // Without notes there is no pitch to take, and 0 is given.
    EXPECT_EQ(rhythmNote->getPitch(), 0);
    sample.melody->_addRhythmNote(rhythmNote);
    for (const int32_t index : {0, 1, 2})
        rhythmNote->_addMelodyNote(getNote(index));
    getNote(1)->_setPitchQuality(0.5);
    getNote(2)->_setPitchQuality(0.5); // as clear and as long: the first one counts
    EXPECT_EQ(rhythmNote->getPitch(), 6100);
    // Its last note is played from 2 to 2.5 s.
    EXPECT_EQ(rhythmNote->getEndTime(), 2.5);
    // Closes the frame of the set-up, so that the undo below takes back the removals alone.
    sample.track->undoManager->closeCurrentFrame();

    for (int32_t count = 0; count < 3; ++count)
        getNote(0)->removeFromMelody();
    EXPECT_EQ(sample.melody->getRhythmNotes()->getCount(), 0);
    sample.track->undoManager->closeCurrentFrame();
    sample.track->undoManager->undo();
    ASSERT_EQ(sample.melody->getRhythmNotes()->getCount(), 1);
    // The undo must restore the links in both directions, and the pitch that is derived from them.
    EXPECT_EQ(rhythmNote->getMelodyNotes()->getCount(), 3);
    EXPECT_EQ(getNote(1)->getRhythmNote(), rhythmNote);
    EXPECT_EQ(rhythmNote->getPitch(), 6100);
}

// -- Undo

TEST_F(SXMelodyNoteTest, UndoesAndRedoesExactly) {
    using Edit = void (*)(SXMelodyNote*);
    // Each edit must change something in the archive, or its undo would prove nothing.
    const Edit edits[] = {
        [](SXMelodyNote* note) { note->_setOrigDisplayPitchCenter(5000); },
        [](SXMelodyNote* note) { note->_setOrigPitchCenter(6123); },
        [](SXMelodyNote* note) { note->moveStartInSourceWave(-0.1); },
        [](SXMelodyNote* note) { note->moveEndInSourceWave(-0.1); },
        [](SXMelodyNote* note) { note->shiftTimeAnchor(0.1); },
        [](SXMelodyNote* note) { note->shiftTimeAnchorPlayTimeAsFarAsPossible(0.9); },
        [](SXMelodyNote* note) { note->moveCurrentScorePositionBy(768); },
        [](SXMelodyNote* note) { note->moveOrigScorePositionBy(768, nullptr); },
        [](SXMelodyNote* note) { note->resetTimeToSource(); },
        [](SXMelodyNote* note) { note->changePitchBy(230, SXPitchModeRelativeNotes, false, nullptr); },
        [](SXMelodyNote* note) { note->transposeBySteps(-2, SXPitchModeScale, true, nullptr); },
        [](SXMelodyNote* note) { note->setAssignedNoteNumber(nullptr, 64, true); },
        [](SXMelodyNote* note) { note->updateAnalysis(); },
    };
    ZKUndoManager* const undoManager = sample.track->undoManager;
    std::vector<std::deque<SampleArchive::Value>> states = {getState()};
    for (const Edit edit : edits) {
        // The number of states grows with each edit, so edit 0 goes to note 1, edit 1 to note 2
        // and so on. No note is edited directly twice.
        edit(getNote(static_cast<int32_t>(states.size())));
        // One frame for each edit, so that one undo leads back by exactly one state.
        undoManager->closeCurrentFrame();
        states.push_back(getState());
        EXPECT_NE(states.back(), states[states.size() - 2]) << "edit " << states.size() - 2;
    }
    for (int round = 0; round < 2; ++round) {
        // Starts at the state before the last one, as the check lowers the index before its first
        // use, and ends with state 0.
        for (size_t index = states.size() - 1; index-- > 0;) {
            undoManager->undo();
            EXPECT_EQ(getState(), states[index]) << "before edit " << index;
        }
        // State 0 is where the undos ended, so the first redo leads to state 1.
        for (size_t index = 1; index < states.size(); ++index) {
            undoManager->redo();
            EXPECT_EQ(getState(), states[index]) << "after edit " << index - 1;
        }
    }
}

} // namespace
