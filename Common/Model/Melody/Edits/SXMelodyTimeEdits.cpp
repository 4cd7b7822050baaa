/*
 * Shifts a melody or some of its notes in play time or by score quanta, and gives selected notes
 * back the timing of the source wave. moveNotesInTime and shiftNotesByQuanta are bare steps
 * without a way back. The edits that use SXTimeEdit have the notes prepared before a change and
 * end with finishKeepingScorePositions, which rolls back when a move has failed. moveInTime saves
 * and restores the notes itself instead. Both resets look for score positions only after the new
 * times have been accepted.
 */
#include "Common/Model/Melody/Edits/SXRandom.h"
#include "Common/Model/Melody/Edits/SXTimeEdit.h"
#include "Common/Model/Melody/Notes/SXBarSteps.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <cmath>

// Moving the whole melody, and giving notes back the timing of their recording.

// -- Steps of edits

void SXMelody::moveNotesInTime(ZKList* notes, double seconds) {
    // Moving later starts at the last note, so that each note goes into room that is already
    // clear. With anchors at 1 s and 2 s and a shift of 1.5 s, the second goes to 3.5 s before the
    // first goes to 2.5 s; the other way round the first would pass the second.
    if (seconds > 0) {
        for (SXMelodyNote* note : SXGetNotesBackwards(notes)) {
            // The last note of a wave segment has no follower whose move would take its end along,
            // so its end is shifted by itself, and ahead of the anchor.
            if (!note->getNextNoteInSegment())
                note->shiftTimeSegmentEndPlayTime(seconds);
            note->shiftTimeAnchorPlayTime(seconds);
        }
        return;
    }
    // Moving earlier is the mirror image: first note first, and the anchor before the end.
    for (SXMelodyNote* note : SXGetNotes(notes)) {
        note->shiftTimeAnchorPlayTime(seconds);
        if (!note->getNextNoteInSegment())
            note->shiftTimeSegmentEndPlayTime(seconds);
    }
}

void SXMelody::shiftNotesByQuanta(ZKList* notes, int32_t quanta) {
    // In the curve a note takes the end of the one before it along.
    SXForEachWaveSegment(notes, [](SXWaveSegment* waveSegment, ZKList*) { waveSegment->getTimeModifier(); });
    // While the notes move one by one their order can be broken for a moment, so it is checked
    // when all have arrived.
    setIncreasingCheckEnabled(notes, false);
    // The sum is formed in 64 bits and then limited: 2147483000 + 1000 ends at 2147483647 instead
    // of overflowing.
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        note->moveToScorePosition(ZKSaturate<int32_t>(int64_t(note->getCurrentScorePositionQuanta()) + quanta), 1);
    checkMoves(notes);
}

// -- The whole melody

void SXMelody::moveInTime(double seconds, int32_t gridQuanta) {
    saveAllNoteTimeStates();
    for (int32_t index = _allWaveSegments.getCount() - 1; index >= 0; --index)
        _allWaveSegments[index]->shiftInPlayTime(gridQuanta, seconds);
    // On failure the notes return to the snapshots taken above, and no change of the time range is
    // posted.
    if (!checkMoves(_melodyNotes)) {
        restoreNoteTimeStates(_melodyNotes); // so far away that their times cannot be told apart
        return;
    }
    notesDidChange(ZKList::createWithList(_melodyNotes), SXPlayRangeChange);
    postTimeRangeDidChange();
}

void SXMelody::shiftScorePositions(int32_t amount) {
    int32_t quanta = amount;
    // With a time track, 1 and -1 do not mean one quantum but a step that SXGetBarStep works out,
    // which takes the opposite sign. Other amounts, and 1 or -1 without a time track, are plain
    // quanta.
    if ((amount == 1 || amount == -1) && getTimeTrack())
        quanta = SXGetBarStep(getTimeTrack(), _melodyNotes, -amount);
    SXTimeEdit edit(this);
    edit.mustMove(edit.shiftNotes(_melodyNotes, quanta));
    edit.finishKeepingScorePositions();
}

void SXMelody::shiftScorePositionsInPlace(int32_t quanta) {
    // Sets score positions directly, without an SXTimeEdit, so nothing is saved or rolled back
    // here.
    for (SXMelodyNote* note : SXGetNotesBackwards(_melodyNotes))
        note->setCurrentScorePosition(ZKSaturate<int32_t>(int64_t(note->getCurrentScorePositionQuanta()) + quanta),
                                      true);
    notesDidChange(ZKList::createWithList(_melodyNotes), SXTimingChange);
    postTimeRangeDidChange();
}

// -- The timing of the recording

namespace {

/// With the note before them and the tonal note after them, from which their timing is taken.
ZKRef<ZKList> getNotesWithNeighbours(const ZKList* notes) {
    ZKRef<ZKList> result = ZKList::createWithList(const_cast<ZKList*>(notes));
    auto* first = notes->getFirstObject<SXMelodyNote>();
    // The tonal note only decides whether there is something to lean on; what is added is the
    // direct neighbour, which may be a silence. At the other end the next tonal note itself is
    // added, and what lies between is left out.
    if (first && first->getPreviousTonalNote())
        result->insertObjectAtIndex(first->getPreviousNote(), 0);
    auto* last = notes->getLastObject<SXMelodyNote>();
    if (SXMelodyNote* next = last ? last->getNextTonalNote() : nullptr)
        result->addObject(next);
    return result;
}

} // namespace

void SXMelody::resetNotesTimeCurveKeepingLength(int32_t gridQuanta) {
    const ZKRef<ZKList> notes = ZKList::createWithList(getSelectedNotes(true));
    SXTimeEdit edit(this);
    // The wave segments change the notes without going through the edit, so they must be prepared
    // here for a failure to be undone.
    edit.prepare(notes);
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(getWaveSegmentsOfNotes(notes)))
        waveSegment->straightenTimingOfNotes(waveSegment->getNotesOfList(notes));
    edit.checkCurves();
    if (notes->getCount() > 0 && edit.finishKeepingScorePositions())
        findScorePositions(getNotesWithNeighbours(notes), gridQuanta);
}

namespace {

/// Whether what follows the notes leaves room for them at the speed of the recording.
bool canPlayAtSourceSpeed(ZKList* notes) {
    constexpr double smallestRest = 0.3; // of a note that is shortened
    auto* first = notes->getFirstObject<SXMelodyNote>();
    auto* last = notes->getLastObject<SXMelodyNote>();
    // The first anchor stays where it plays, and the rest follows at source speed. If it plays at
    // 5.0 s and lies at 2.0 s in the source, the shift is 3.0 s, and a last note ending at 4.0 s
    // in the source would end at 7.0 s. The list must not be empty.
    const double shift = first->getTimeAnchorPlayTime() - first->getTimeAnchorInSourceWave();
    const double end = shift + last->getTimeSegmentEndSourceTime();
    SXMelodyNote* next = last->getNextNote();
    if (!next)
        return true;
    if (!last->getNextNoteInSegment())
        return next->getStartTime() >= end;
    // A follower in the same wave segment gives way by becoming shorter, down to 0.3 of its source
    // span. With an end at 7.0 s and a span of 1.0 s it must play until at least 7.3 s.
    return next->getTimeSegmentEndPlayTime() - end >= smallestRest * next->getTimeSegmentSourceSpan();
}

} // namespace

int32_t SXMelody::resetNotesTimeCurveToOriginal(int32_t gridQuanta) {
    const ZKRef<ZKList> notes = ZKList::createWithList(getSelectedNotes(true));
    auto* last = notes->getLastObject<SXMelodyNote>();
    // A silence at the end is left out, unless it is the only note, so that it can take up the
    // difference in length as the follower in canPlayAtSourceSpeed.
    if (notes->getCount() > 1 && last->isNonTonal() && last->getNextNoteInSegment())
        notes->removeLastObject();
    const ZKRef<ZKList> waveSegments = ZKList::createWithList(getWaveSegmentsOfNotes(notes));
    // All wave segments are tested before the first one changes, so this return leaves the melody
    // as it was.
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments))
        if (!canPlayAtSourceSpeed(waveSegment->getNotesOfList(notes)))
            return NotEnoughSpaceToReset;

    SXTimeEdit edit(this);
    edit.prepare(notes);
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments))
        waveSegment->restoreSourceTimingOfNotes(waveSegment->getNotesOfList(notes));
    edit.checkCurves();
    if (!edit.finishKeepingScorePositions())
        return NotEnoughSpaceToReset;
    if (notes->getCount() > 0)
        findScorePositions(getNotesWithNeighbours(notes), gridQuanta);
    return TimeWasReset;
}

void SXMelody::randomizeNotesTimeCourse(ZKList* notes, float seconds) {
    if (_isDefinitionMelody || !notes)
        return;
    SXTimeEdit edit(this);
    // The result of moveAnchor is not passed to mustMove, so one note that cannot move does not
    // fail the whole edit. For 0.1 s each note is asked to move by 0.05 to 0.1 s either way.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        edit.moveAnchor(note, SXGetRandomShift(seconds));
    edit.finishKeepingScorePositions();
}
