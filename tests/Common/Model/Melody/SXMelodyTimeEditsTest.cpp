/*
 * Moves, stretches and warps notes and checks the times of the whole melody afterwards, so that a
 * neighbour which moves without being asked shows up. A table of cases names an edit, its notes
 * and the expected shifts. The test measures the times, performs the edit and compares, and an
 * edit that is refused must leave neither a shift nor anything to undo. Further tests move a
 * melody from bar to bar, shift all notes at once, and quantize notes behind a pause.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

using namespace testing;

// What the notes beside moved ones do.

namespace {

/// By how much the ends of a note have moved.
struct Shift {
    int32_t note;
    double start;
    double end;
};

// Where a note is anchored and where its time segment ends. The start of the next note is stored
// apart, so gaps between wave segments can be told.
struct Times {
    double start;
    double end;
};

std::vector<Times> getTimes(SXMelody* melody) {
    std::vector<Times> times;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
        times.push_back({note->getTimeAnchorPlayTime(), note->getTimeSegmentEndPlayTime()});
    return times;
}

// Takes the old times by value and adds the shifts to them. A note without a shift has to stay
// where it was, so an empty list means that nothing moved.
void expectShifts(SXMelody* melody, std::vector<Times> times, const std::vector<Shift>& shifts) {
    for (const Shift& shift : shifts) {
        times[static_cast<size_t>(shift.note)].start += shift.start;
        times[static_cast<size_t>(shift.note)].end += shift.end;
    }
    const std::vector<Times> newTimes = getTimes(melody);
    // Stops here when the number of notes differs, as the loop below would read past the end.
    ASSERT_EQ(newTimes.size(), times.size());
    for (size_t index = 0; index < times.size(); ++index) {
        EXPECT_NEAR(newTimes[index].start, times[index].start, 0.003) << "start of note " << index;
        EXPECT_NEAR(newTimes[index].end, times[index].end, 0.003) << "end of note " << index;
    }
}

using Edit = bool (*)(SampleMelody& sample, ZKList* notes, double seconds);

bool move(SampleMelody& sample, ZKList* notes, double seconds) {
    return sample.melody->moveNotesTime(notes, 0, seconds);
}

bool moveAlongScore(SampleMelody& sample, ZKList* notes, double seconds) {
    // Two quarter notes last a second, so 0.25 seconds become half a quarter note.
    return sample.melody->moveNotesByQuanta(notes, static_cast<int32_t>(seconds * 2 * SXQuantaPerQuarterNote), 768);
}

/// After the note before them has been shortened.
bool moveBesideShortNote(SampleMelody& sample, ZKList* notes, double seconds) {
    // The first of the notes needs one before it. That one starts 0.2 seconds later and so lasts
    // 0.3 seconds instead of half a second.
    ZKList* notesBefore = ZKList::createWithObjects(notes->getFirstObject<SXMelodyNote>()->getPreviousNote());
    // When the shortening is refused, the move isn't tried and the whole edit counts as refused.
    return sample.melody->stretchNotesTime(notesBefore, true, 0, 0.2) && move(sample, notes, seconds);
}

bool stretchStart(SampleMelody& sample, ZKList* notes, double seconds) {
    return sample.melody->stretchNotesTime(notes, true, 0, seconds);
}

bool stretchEnd(SampleMelody& sample, ZKList* notes, double seconds) {
    return sample.melody->stretchNotesTime(notes, false, 0, seconds);
}

bool warpAroundThirdNote(SampleMelody& sample, ZKList* notes, double seconds) {
    // Note 2 moves by the full amount and the others by less the further they are from it: with
    // 0.2 seconds, note 1 moves by 0.1, halfway from the fixed start of note 0. Behind it, notes 3
    // and 4 move by two thirds and one third.
    return sample.melody->warpNotesAroundNote(notes, sample.getNote(2), 0, 0, seconds);
}

struct EditCase {
    const char* name;
    // Sets how far a note may reach. With a gap of 0.05 the end of note 4 can follow a move of 0.2
    // by 0.05 only, since the next segment stays.
    double gap; ///< between the wave segments
    Edit edit;
    std::vector<int32_t> notes;
    double seconds;
    // Stretching spreads the shift over the whole span. For notes 4 and 5, a second apart, the
    // span is 2 seconds: the end of note 4 is 1.5 seconds from the fixed end and moves by 0.2 *
    // 1.5 / 2 = 0.15.
    std::vector<Shift> shifts; ///< empty when the edit cannot be made
};

// Found by GoogleTest through the type of its argument, so a failing case shows its name and not
// its bytes.
void PrintTo(const EditCase& editCase, std::ostream* stream) { *stream << editCase.name; }

// Ten notes of half a second, five in each wave segment, of which the fourth and the ninth are silences.
const EditCase cases[] = {
    {"later, a tonal note keeps its start", 1, move, {1}, 0.1, {{0, 0, 0.1}, {1, 0.1, 0}}},
    {"later, a silence gives way", 1, move, {2}, 0.2, {{1, 0, 0.2}, {2, 0.2, 0.2}, {3, 0.2, 0}}},
    {"later, the next wave segment stays", 0.05, move, {4}, 0.2, {{3, 0, 0.2}, {4, 0.2, 0.05}}},
    {"later, the wave segment before stays", 0, move, {5}, 0.05, {{5, 0.05, 0}}},
    {"later, a short note follows", 0, moveBesideShortNote, {5}, 0.05, {{3, 0, 0.2}, {4, 0.2, 0.05}, {5, 0.05, 0}}},
    {"earlier, a silence gives way", 1, move, {4}, -0.2, {{3, 0, -0.2}, {4, -0.2, -0.2}}},
    {"earlier, a tonal note doesn't", 1, move, {1, 2}, -0.6, {}},
    {"earlier, a wave segment ends sooner", 0.1, move, {5, 6}, -0.2, {{4, 0, -0.1}, {5, -0.2, -0.2}, {6, -0.2, 0}}},
    {"silences alone", 1, move, {3, 8}, 0.1, {}},
    {"along the score", 1, moveAlongScore, {4}, 0.25, {{3, 0, 0.25}, {4, 0.25, 0.25}}},
    {"end later", 1, stretchEnd, {0, 1}, 0.3, {{0, 0, 0.15}, {1, 0.15, 0.3}, {2, 0.3, 0}}},
    {"end earlier", 0.05, stretchEnd, {4}, -0.03, {{4, 0, -0.03}}},
    {"start earlier, against a silence", 1, stretchStart, {4}, -0.2, {{3, 0, -0.2}, {4, -0.2, 0}}},
    {"start earlier, of two wave segments",
     1,
     stretchStart,
     {4, 5},
     -0.2,
     {{3, 0, -0.2}, {4, -0.2, -0.15}, {5, -0.05, 0}}},
    {"one note among others",
     1,
     warpAroundThirdNote,
     {0, 1, 2, 3, 4},
     0.2,
     {{0, 0, 0.1}, {1, 0.1, 0.2}, {2, 0.2, 0.1333}, {3, 0.1333, 0.0667}, {4, 0.0667, 0}}},
    {"the first note among others", 1, warpAroundThirdNote, {2, 3, 4}, 0.2, {}},
};

class SXMelodyTimeEdits : public TestWithParam<EditCase> {};

TEST_P(SXMelodyTimeEdits, LeaveNeighboursWhereTheyBelong) {
    const EditCase& editCase = GetParam();
    SampleMelody sample(1, 5);
    // The first segment has five notes from 1 on and so ends at 3.5.
    sample.addWaveSegment(3.5 + editCase.gap);
    // Comes before the times are taken, so that a change it makes isn't held against the edit.
    sample.melody->findScorePositions(nullptr, 0);
    const std::vector<Times> times = getTimes(sample.melody);
    // Ends the frame of the preparations. Whatever is uncommitted later comes from the edit.
    sample.track->undoManager->closeCurrentFrame();
    EXPECT_EQ(editCase.edit(sample, sample.getNotes(editCase.notes), editCase.seconds), !editCase.shifts.empty());
    expectShifts(sample.melody, times, editCase.shifts);
    EXPECT_EQ(sample.track->undoManager->hasUncommittedChanges(), !editCase.shifts.empty());
}

INSTANTIATE_TEST_SUITE_P(, SXMelodyTimeEdits, ValuesIn(cases));

// A musician begins a little before or after the beat, perhaps with a breath.
TEST(SXMelodyInBars, GoesFromBarToBarThoughTheyDiffer) {
    constexpr double firstBarOfThree = 4; // seconds, after two bars of four
    // The number of breaths before the note that belongs on the beat. With 1, note 0 is a noise
    // and note 1 has to meet the bars.
    for (const int32_t first : {0, 1}) {
        SampleMelody sample(1, 5);
        for (int32_t breath = 0; breath < first; ++breath)
            sample.getNote(breath)->_setNoteType(SXMelodyNote::Noise);
        SXTimeTrack* timeTrack = sample.track->timeTrack;
        timeTrack->toggleBarPositionAtTime(false, firstBarOfThree);
        // The last bar position is the one just set at 4 seconds. From there on a bar lasts 1.5
        // seconds, before it 2.
        timeTrack->setSignatureNumeratorAt(timeTrack->getLastBarPosition(), 3);
        SXMelodyNote* note = sample.getNote(first);
        for (const double delay : {-0.03, -0.004, 0.0, 0.03}) {
            // Puts the note close to the first bar of three, whatever place it had before.
            sample.melody->moveInTime(firstBarOfThree + delay - note->getTimeAnchorPlayTime(), 1536);
            for (const auto& [amount, time] :
                 {std::pair(-1, 5.5), {-1, 7.0}, {1, 5.5}, {1, 4.0}, {1, 2.0}, {-1, 4.0}}) {
                // A negative amount leads to later bars: -1 goes from 4 to 5.5, and 1 goes from 4
                // back to 2, over a bar of four.
                sample.melody->shiftScorePositions(amount);
                // The note keeps its distance from the bar line, early or late, through all the
                // moves.
                EXPECT_NEAR(note->getTimeAnchorPlayTime(), time + delay, 0.003) << delay << " by " << amount;
            }
        }
    }
}

// As phrases are made of sound files, whose notes nobody has asked for their times yet.
TEST(SXMelodyNotes, KeepTheTimingOfTheRecordingWhereAllMove) {
    SampleMelody sample(1, 5);
    SXWaveSegment* segment = sample.getNote(0)->getWaveSegment();
    sample.melody->findScorePositions(nullptr, 0);
    segment->updateTimeRange(sample.melody->getMelodyNotes(), 0, 0);
    sample.melody->shiftNotesByQuanta(sample.melody->getMelodyNotes(), 100);
    // The distance between a moment in the recording and the moment it is played. It is the same
    // everywhere if the notes move together without any stretching.
    const auto getDelay = [=](double time) { return segment->getPlayTimeForSourceTime(time) - time; };
    for (const double time : {0.3, 0.7, 0.9, 1.4, 1.9})
        EXPECT_NEAR(getDelay(time), getDelay(0.1), 1e-8) << time;
}

// "Select All" takes it along, and exports begin where it does.
TEST(SXMelodyNotes, AreQuantizedWithoutThePauseBeforeThem) {
    SampleMelody sample(1, 4);
    sample.getNote(0)->_setNoteType(SXMelodyNote::Silence);
    const double start = sample.getNote(0)->getStartTime();
    // Leaves the pause at note 0 where it is and makes only the notes behind it late.
    ASSERT_TRUE(sample.melody->moveNotesTime(sample.getNotes({1, 2, 3}), 0, 0.07));
    const double late = sample.getNote(3)->getTimeAnchorPlayTime();
    sample.melody->quantizeTime(sample.melody->getMelodyNotes(), 1, 8);
    EXPECT_NEAR(sample.getNote(3)->getTimeAnchorPlayTime(), late - 0.07, 0.01);
    // The pause is in the list that is quantized, but its start may not move.
    EXPECT_DOUBLE_EQ(sample.getNote(0)->getStartTime(), start);
}

// In songs of earlier versions.
TEST(SXMelodyNotes, GoBackWithAPauseThatWasQuantized) {
    SampleMelody sample(1, 4);
    ZKList* notes = sample.getNotes({0, 1, 2, 3});
    // 0.14 quarter notes are 0.07 seconds at this tempo.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->_setUnquantizedDistToQuantizedPosInQuarters(0.14); // sung late
    sample.melody->applyQuantizeRatio(notes, nullptr, 0);
    const double start = sample.getNote(0)->getTimeAnchorPlayTime();
    sample.melody->applyQuantizeRatio(notes, nullptr, 1);
    // Makes sure that the note was really pulled forward, as the check at the end would otherwise
    // pass without any quantizing.
    ASSERT_LT(sample.getNote(0)->getTimeAnchorPlayTime(), start - 0.03);
    // Becomes a silence only now, after it was quantized as a note. Ratio 0 has to bring it back
    // all the same.
    sample.getNote(0)->_setNoteType(SXMelodyNote::Silence);
    sample.melody->applyQuantizeRatio(notes, nullptr, 0);
    EXPECT_NEAR(sample.getNote(0)->getTimeAnchorPlayTime(), start, 0.003);
}

} // namespace
