/*
 * Moves the notes of a segment in play time or in the score, and restores or evens out the timing
 * of some of them. Such moves run between beginMove and endMove: the first brings the time
 * modifier up to date and switches off the check for increasing curves, the second checks the
 * notes and invalidates the tables that depend on their times. takePlayTimes does without this
 * pair, as it writes the curve points directly and invalidates the tables itself. The time
 * modifier is rebuilt on demand, when _timeModifierValid is false.
 */
#include "Common/Model/Curves/ZTBezierSegment.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXBezierTimeModifier.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <cmath>

// A note lies in play time where its time anchor does: at the start point of its time segment. A move takes the start
// points along, one after the other, and so passes through shapes that would be refused; what it ends in is checked.

namespace {

ZTBezierSegment* getTimeSegment(SXMelodyNote* note) { return note->getTimeHandle()->getBezierSegment(); }

} // namespace

// -- How notes are moved

// In the curve a note takes the end of the one before it along.
void SXWaveSegment::beginMove() {
    // Has to come before the first handle moves: a rebuild reads the notes, and halfway through a
    // move it would find some of them in their old places.
    buildTimeModifierIfInvalid();
    for (SXMelodyNote* note : _notes)
        getTimeSegment(note)->setIncreasingCheckEnabled(false);
}

void SXWaveSegment::endMove() {
    // From the last note to the first, and not before all of them are in place, as the shapes in
    // between need not hold.
    for (int32_t index = _notes.getCount() - 1; index >= 0; --index)
        _notes[index]->checkMove(true);
    invalidateTimeTables(nullptr);
    invalidateNoteAnchorTable();
}

// Needs at least one note; both callers return before this if there is none.
void SXWaveSegment::moveInPlayTime(double offset) {
    beginMove();
    for (SXMelodyNote* note : _notes)
        getTimeSegment(note)->moveHandle(ZTBezierSegment::StartPoint, offset, 0);
    // The loop has moved start points, and behind the last note there is no further one in this
    // segment to take its end along.
    getLastNote()->getTimeHandle()->moveNextSegmentBy(offset);
    endMove();
}

// -- The whole segment

void SXWaveSegment::takePlayTimes(const SXTakeTimes& times) {
    // Reads the x of a point as a time in the sound and makes it a play time; y stays. A second
    // call would therefore map times that are play times already.
    const auto move = [&](ZTBezierPoint point) { return ZTBezierPoint{times.getPlayTime(point.x), point.y}; };
    for (SXMelodyNote* note : _notes) {
        ZTBezierSegment* segment = getTimeSegment(note);
        segment->setStartPoint(move(segment->getStartPoint()));
        segment->setStartControlPoint(move(segment->getStartControlPoint()));
        segment->setEndControlPoint(move(segment->getEndControlPoint()));
        segment->setEndPoint(move(segment->getEndPoint()));
    }
    _takenTimes = times;
    invalidateTimeTables(nullptr);
    invalidateNoteAnchorTable();
}

void SXWaveSegment::shiftInPlayTime(int32_t gridQuanta, double offset) {
    // Written as a negation so that an offset that is not a number is refused too, along with one
    // like 0.000005 s.
    if (!_melody || _notes.isEmpty() || !(std::abs(offset) >= 1e-5))
        return;
    moveInPlayTime(offset);
    SXTimeTrack* timeTrack = _melody->getTimeTrack();
    ZKList* melodyNotes = _melody->getMelodyNotes();
    if (timeTrack && melodyNotes->getCount() > 0)
        SXSourceWave::findScoreNotePositionsWithGrid(melodyNotes, _notes, timeTrack, gridQuanta, false, true);
}

// The segment takes the melody even if it is null or there are no notes to insert. One offset
// serves all notes: with the first anchor at 10.5 s and a play time of 12 s, each moves by 1.5 s.
void SXWaveSegment::insertIntoMelodyAtTime(SXMelody* melody, SXMelodyNote* afterNote, double playTime) {
    _setMelody(melody);
    if (!melody || _notes.isEmpty())
        return;
    const double offset = playTime - getFirstNote()->getTimeAnchorPlayTime();
    insertNotesIntoMelodyAfter(_notes, afterNote);
    joinWaveSegmentsOfMelody();
    moveInPlayTime(offset);
    // The modifier is set up anew for this segment and marked invalid, so the next move or
    // getTimeModifier rebuilds it from the notes.
    resetTimeModifier();
}

void SXWaveSegment::insertIntoMelodyAtQuanta(SXMelody* melody, SXMelodyNote* afterNote, int32_t quanta) {
    _setMelody(melody);
    if (!melody || _notes.isEmpty())
        return;
    insertNotesIntoMelodyAfter(_notes, afterNote);
    joinWaveSegmentsOfMelody();

    // Taken once before the loop, which moves the first note itself. For a first note at 480 and a
    // target of 1920 it is 1440, and a note at 720 goes to 2160. 64 bits keep the difference from
    // overflowing, and ZKSaturate brings the sum back into range.
    const int64_t offset = int64_t(quanta) - getFirstNote()->getCurrentScorePositionQuanta();
    separateNotesOnOneBeat();
    beginMove();
    for (SXMelodyNote* note : _notes)
        note->moveToScorePosition(ZKSaturate<int32_t>(note->getCurrentScorePositionQuanta() + offset), 1);
    endMove();
}

/// They keep their distance in the recording: otherwise the first would get no length.
void SXWaveSegment::separateNotesOnOneBeat() {
    SXMelodyNote* previous = nullptr;
    for (SXMelodyNote* note : _notes) {
        const double previousDistance = previous ? previous->getUnquantizedDistToQuantizedPosInQuarters() : 0;
        if (previous && note->getCurrentScorePositionQuanta() == previous->getCurrentScorePositionQuanta() &&
            !(note->getUnquantizedDistToQuantizedPosInQuarters() > previousDistance)) {
            const double distance = note->getTimeAnchorInSourceWave() - previous->getTimeAnchorInSourceWave();
            // In quarters: 0.25 s in the recording at tempo 120 is half a quarter, so after a
            // previous distance of 0.1 this note gets 0.6. The next round reads the new value, so
            // three notes on one beat line up one behind the other.
            note->_setUnquantizedDistToQuantizedPosInQuarters(previousDistance + distance * note->getOrigTempo() / 60);
        }
        previous = note;
    }
}

SXBezierTimeModifier* SXWaveSegment::getTimeModifier() {
    buildTimeModifierIfInvalid();
    return _timeModifier;
}

void SXWaveSegment::buildTimeModifierIfInvalid() {
    // The flag is set before the rebuild runs, so a call that gets back here meanwhile does not
    // start another one.
    if (!std::exchange(_timeModifierValid, true))
        _timeModifier->rebuildFromNotes(_notes);
}

void SXWaveSegment::resetTimeModifier() {
    _timeModifier->initWithWaveSegment(this);
    _timeModifierValid = false;
}

// -- The timing of some notes

void SXWaveSegment::restoreSourceTimingOfNotes(ZKList* notes) {
    if (notes->getCount() == 0)
        return;
    auto* firstNote = notes->getFirstObject<SXMelodyNote>();
    auto* lastNote = notes->getLastObject<SXMelodyNote>();
    // The first note stays where it is and the others follow at the speed of the recording: if it
    // plays at 10 s and lies at 2 s in the source, a note at 3.5 s goes to 11.5 s.
    const double offset = firstNote->getTimeAnchorPlayTime() - firstNote->getTimeAnchorInSourceWave();
    const double end = offset + lastNote->getTimeSegmentEndSourceTime();
    // Asked before anything moves, so a refusal leaves all notes as they were.
    if (!hasRoomForEndOfNote(lastNote, end))
        return;

    beginMove();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->setTimeAnchorPlayTime(note->getTimeAnchorInSourceWave() + offset);
    lastNote->moveTimeSegmentEndToPlayTime(end);
    endMove();
}

bool SXWaveSegment::hasRoomForEndOfNote(SXMelodyNote* note, double playTime) {
    SXMelodyNote* next = note->getNextNote();
    if (!next)
        return true;
    if (note == getLastNote())
        return next->getStartTime() >= playTime;
    // Within the segment the next note may be squeezed, but has to keep 0.3 of its length in the
    // recording: one of 1 s that ends at 5 s allows an end up to 4.7 s.
    return next->getTimeSegmentEndPlayTime() - playTime >= 0.3 * next->getTimeSegmentSourceSpan();
}

void SXWaveSegment::straightenTimingOfNotes(ZKList* notes) {
    // This shortens the caller's own list, which can end up empty.
    SXRemoveNonTonalNotesFromStart(notes);
    SXRemoveNonTonalNotesFromEnd(notes);
    if (notes->getCount() == 0)
        return;

    auto* firstNote = notes->getFirstObject<SXMelodyNote>();
    auto* lastNote = notes->getLastObject<SXMelodyNote>();
    SXMelodyNote* previous = firstNote->getPreviousNoteInSegment();
    SXMelodyNote* next = lastNote->getNextNoteInSegment();
    // A neighbour with a tone serves as the fixed end of the line, so that the notes fit in with
    // what surrounds them. Without such neighbours a single note has no line to lie on, and
    // nothing happens.
    SXMelodyNote* startNote = previous && !previous->isNonTonal() ? previous : firstNote;
    SXMelodyNote* endNote = next && !next->isNonTonal() ? next : lastNote;
    if (startNote == endNote)
        return;

    const double startPlayTime = startNote->getTimeAnchorPlayTime();
    const double startSourceTime = startNote->getTimeAnchorInSourceWave();
    // Play seconds for a second of the recording. From 10 s to 18 s in play time over 1 s to 5 s
    // in the source it is 2, so an anchor at 2 s goes to 12 s. All of it is read before the move,
    // which changes these times.
    const double speed = (endNote->getTimeSegmentEndPlayTime() - startPlayTime) /
                         (endNote->getTimeSegmentEndSourceTime() - startSourceTime);
    const auto getPlayTime = [&](SXMelodyNote* note) {
        return startPlayTime + (note->getTimeAnchorInSourceWave() - startSourceTime) * speed;
    };
    beginMove();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->setTimeAnchorPlayTime(getPlayTime(note));
    // The neighbour behind is not in the list, but its anchor has to lie on the line as well. The
    // one before needs no move, since the line starts at its anchor.
    if (endNote != lastNote)
        endNote->moveTimeAnchorToPlayTime(getPlayTime(endNote));
    endMove();
}
