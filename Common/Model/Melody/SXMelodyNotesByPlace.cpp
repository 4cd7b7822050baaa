/*
 * Finds a melody's notes by play time or score position, mostly by passing a condition to findAll,
 * findFirst or findLast. Several searches stop early or halve the list, and so rely on notes
 * standing in rising order. Overlap tests are strict, so a note that merely touches a range is
 * left out. Where a fraction is given, it sets how much of a note counts, which lets new notes
 * overlap the tail of an old one.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"

#include <algorithm>
#include <cmath>

// Finding notes by their times and score positions.

namespace {

template <class Condition>
ZKList* findAll(const ZKList* notes, Condition condition) {
    // The list is a new one, so callers may trim or reverse it without touching the melody. It is
    // empty, not null, when nothing fits.
    ZKRef<ZKList> result = ZKNew<ZKList>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (condition(note))
            result->addObject(note);
    return result.autorelease();
}

template <class Condition>
SXMelodyNote* findFirst(const ZKList* notes, Condition condition) {
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (condition(note))
            return note;
    return nullptr;
}

template <class Condition>
SXMelodyNote* findLast(const ZKList* notes, Condition condition) {
    // Goes backwards, so that of overlapping notes the later one wins.
    for (int32_t index = notes->getCount() - 1; index >= 0; --index) {
        auto* note = notes->getObjectAtIndex<SXMelodyNote>(index);
        if (condition(note))
            return note;
    }
    return nullptr;
}

/// The last tonal note at or before the position, in notes whose positions rise.
SXMelodyNote* findTonalNoteByScorePosition(const ZKList* notes, int32_t quanta) {
    int32_t first = 0;
    int32_t end = notes->getCount();
    // Notes before first lie at or before the position, those from end on lie after it. For
    // positions 0, 480, 480, 960 and quanta 480, first ends at 3 and the note at index 2 is taken.
    while (first < end) {
        const int32_t middle = first + (end - first) / 2;
        if (notes->getObjectAtIndex<SXMelodyNote>(middle)->getCurrentScorePositionQuanta() <= quanta)
            first = middle + 1;
        else
            end = middle;
    }
    // If first is still 0, the position lies before all notes.
    SXMelodyNote* note = first > 0 ? notes->getObjectAtIndex<SXMelodyNote>(first - 1) : nullptr;
    return note && note->isNonTonal() ? note->getPreviousTonalNote() : note;
}

/// A tonal note occupies only its first part.
double getOccupiedEnd(SXMelodyNote* note, double fraction) {
    // A note from 2 to 3 with a fraction of 0.75 is occupied up to 2.75.
    return note->getStartTime() + fraction * note->getDuration();
}

// Notes to skip are matched by identity, not equality; null skips none.
bool isTonalAndCounts(SXMelodyNote* note, ZKList* notesToSkip) {
    return !note->isNonTonal() && !(notesToSkip && notesToSkip->containsObjectIdenticalTo(note));
}

} // namespace

// -- In a range of time

ZKList* SXMelody::getNotesInTimeRange(double start, double end) {
    ZKList* notes = findAll(
        _melodyNotes, [=](SXMelodyNote* note) { return note->getEndTime() > start && note->getStartTime() < end; });
    // Only one silence is taken from each end; those between notes stay. The count is checked
    // again below, as a lone silence has just left the list empty.
    if (notes->getCount() > 0 && notes->getFirstObject<SXMelodyNote>()->isSilence())
        notes->removeObjectAtIndex(0);
    if (notes->getCount() > 0 && notes->getLastObject<SXMelodyNote>()->isSilence())
        notes->removeLastObject();
    return notes;
}

ZKList* SXMelody::getNotesMostlyInTimeRange(double start, double end, double fraction) {
    ZKList* notes = findAll(_melodyNotes, [=](SXMelodyNote* note) {
        // A note crossing a limit needs more than this fraction inside. With 0.25, a note from 1
        // to 2 counts for a range starting at 1.7, since 1.75 lies after it, but not for one
        // starting at 1.8.
        const double margin = fraction * note->getDuration();
        return note->getEndTime() - margin > start && note->getStartTime() + margin < end;
    });
    // Unlike in getNotesInTimeRange, any non-tonal note is dropped at the ends, not just silence.
    if (notes->getCount() > 0 && notes->getFirstObject<SXMelodyNote>()->isNonTonal())
        notes->removeObjectAtIndex(0);
    if (notes->getCount() > 0 && notes->getLastObject<SXMelodyNote>()->isNonTonal())
        notes->removeLastObject();
    return notes;
}

ZKList* SXMelody::getNotesAffectedByBarDefinitions(ZKList* barDefinitions) {
    // Null means that all bars are affected; the caller gets a copy of the list. An empty list, by
    // contrast, leaves start and end infinite and finds no notes.
    if (!barDefinitions)
        return ZKList::createWithList(_melodyNotes);
    bool isOpenAtStart = false;
    bool isOpenAtEnd = false;
    double start = INFINITY;
    double end = -INFINITY;
    for (SXBarTimeDefinition* definition : ZKEach<SXBarTimeDefinition>(barDefinitions)) {
        start = std::min(start, definition->getExternalTime());
        end = std::max(end, definition->getExternalTime());
        SXBarTimeDefinition* next = definition->getNextBarPosition();
        // Notes before the first bar position or after the last depend on it too, so the range has
        // no limit on that side.
        isOpenAtStart |= !definition->hasPreviousBarPosition();
        isOpenAtEnd |= !next;
        // A bar position shapes the time up to the next one, so the range reaches that far.
        if (next)
            end = std::max(end, next->getExternalTime());
    }
    return findAll(_melodyNotes, [=](SXMelodyNote* note) {
        return (isOpenAtStart || note->getTimeSegmentEndPlayTime() > start) &&
               (isOpenAtEnd || note->getTimeAnchorPlayTime() < end);
    });
}

// -- In a range of the score

ZKList* SXMelody::getTonalNotesOverlappingQuanta(int32_t startQuanta, int32_t endQuanta) {
    return findAll(_melodyNotes, [=](SXMelodyNote* note) {
        // Taken as 64 bits so that adding the distance to the next note cannot overflow.
        const int64_t quanta = note->getCurrentScorePositionQuanta();
        return !note->isNonTonal() && quanta < endQuanta && quanta + note->getQuantaToNextNote(false) > startQuanta;
    });
}

// Only the start counts: a note that began earlier and still sounds at startQuanta is left out. A
// note at endQuanta is left out as well, so adjoining ranges share no note.
ZKList* SXMelody::getTonalNotesStartingInQuanta(int32_t startQuanta, int32_t endQuanta) {
    return findAll(_melodyNotes, [=](SXMelodyNote* note) {
        const int32_t quanta = note->getCurrentScorePositionQuanta();
        return !note->isNonTonal() && quanta >= startQuanta && quanta < endQuanta;
    });
}

SXMelodyNote* SXMelody::getTonalNoteAtQuanta(int32_t quanta) {
    auto holdsPosition = [=](SXMelodyNote* note) {
        const int64_t start = note->getCurrentScorePositionQuanta();
        return !note->isNonTonal() && start <= quanta && quanta < start + note->getQuantaToNextNote(true);
    };
    // The quick search finds only the last note starting at or before the position, and it needs
    // rising positions. If that note does not hold the position, all notes are tried in turn.
    SXMelodyNote* note = findTonalNoteByScorePosition(_melodyNotes, quanta);
    return note && holdsPosition(note) ? note : findFirst(_melodyNotes, holdsPosition);
}

// -- At a time

SXMelodyNote* SXMelody::getTonalNoteAtTimeFrom(SXMelodyNote* firstNote, double time) {
    // Starting at a known note spares the search through earlier ones, but a note before it is not
    // found even if it covers the time. A note of another melody, or an index below 0, starts at
    // the beginning.
    const int32_t firstIndex = firstNote && firstNote->getMelody() == this ? firstNote->getIndexInContext(false) : 0;
    for (int32_t index = std::max(firstIndex, 0); index < _melodyNotes.getCount(); ++index) {
        auto* note = _melodyNotes[index];
        if (note->isNonTonal())
            continue;
        // Starts rise, so no later note can cover the time.
        if (note->getStartTime() > time)
            return nullptr;
        if (note->getEndTime() > time)
            return note;
    }
    return nullptr;
}

SXMelodyNote* SXMelody::getNoteAtTime(double time) {
    return findLast(_melodyNotes,
                    [=](SXMelodyNote* note) { return note->getStartTime() <= time && note->getEndTime() > time; });
}

SXMelodyNote* SXMelody::getNoteWithNearestEnd(double time) {
    SXMelodyNote* first = getFirstNote();
    // Times before the middle of the first note are nearer to its beginning than to an end.
    if (!first || time < first->getTimeAnchorPlayTime() + first->getTimeSegmentPlaySpan() / 2)
        return nullptr;
    SXMelodyNote* nearest = nullptr;
    double smallestDistance = INFINITY;
    for (SXMelodyNote* note : _melodyNotes) {
        const double distance = std::abs(time - note->getTimeSegmentEndPlayTime());
        // Ends rise, so the distance shrinks and then grows, and the search can stop. On a tie the
        // earlier note stays: for ends at 1, 2, 3 and time 2.5 it is the one ending at 2.
        if (distance >= smallestDistance)
            break;
        smallestDistance = distance;
        nearest = note;
    }
    return nearest;
}

SXMelodyNote* SXMelody::getFirstNoteEndingAfter(double time) {
    return findFirst(_melodyNotes, [=](SXMelodyNote* note) { return note->getEndTime() > time; });
}

SXMelodyNote* SXMelody::getLastNoteStartingBefore(double time) {
    return findLast(_melodyNotes, [=](SXMelodyNote* note) { return note->getStartTime() < time; });
}

double SXMelody::snapTimeToNoteBoundary(double time) {
    SXMelodyNote* note = getNoteAtTime(time);
    if (!note || note->isNonTonal())
        return time;
    // For a note anchored at 1 that spans 1 second, 1.5 snaps to 2 and 1.4 snaps back to 1. Times
    // in non-tonal notes or outside of notes are returned unchanged.
    if (note->getTimeAnchorPlayTime() + note->getTimeSegmentPlaySpan() / 2 <= time)
        return note->getTimeSegmentEndPlayTime();
    return std::max(note->getTimeAnchorPlayTime(), note->getStartTime());
}

// -- What stands in the way of new notes

SXMelodyNote* SXMelody::getTonalNoteCoveringTime(double time, double fraction, ZKList* notesToSkip) {
    return findLast(_melodyNotes, [=](SXMelodyNote* note) {
        return note->getStartTime() <= time && getOccupiedEnd(note, fraction) > time &&
               isTonalAndCounts(note, notesToSkip);
    });
}

bool SXMelody::hasTonalNoteInRange(double start, double end, double fraction, ZKList* notesToSkip) {
    return findFirst(_melodyNotes, [=](SXMelodyNote* note) {
        return getOccupiedEnd(note, fraction) > start && note->getStartTime() < end &&
               isTonalAndCounts(note, notesToSkip);
    });
}

ZKList* SXMelody::getNonTonalNotesInRange(double start, double end) {
    ZKList* notes = findAll(_melodyNotes, [=](SXMelodyNote* note) {
        return note->isNonTonal() && note->getEndTime() > start && note->getStartTime() < end;
    });
    // The last note comes first in the result.
    notes->reverse();
    return notes;
}

SXMelodyNote* SXMelody::getFirstTonalNoteFrom(double time) {
    return findFirst(_melodyNotes,
                     [=](SXMelodyNote* note) { return !note->isNonTonal() && note->getStartTime() >= time; });
}

// The tail beyond the fraction may reach past the time; only the occupied part must end before it.
SXMelodyNote* SXMelody::getLastTonalNoteBefore(double time, double fraction) {
    return findLast(_melodyNotes,
                    [=](SXMelodyNote* note) { return !note->isNonTonal() && getOccupiedEnd(note, fraction) < time; });
}

ZKList* SXMelody::getNotesToReplaceInRange(double start, double end, double fraction) {
    return findAll(_melodyNotes, [=](SXMelodyNote* note) {
        const double noteStart = note->getStartTime();
        const double noteEnd = note->getEndTime();
        // Non-tonal notes count in full, tonal ones only with their occupied part.
        if ((note->isNonTonal() ? noteEnd : getOccupiedEnd(note, fraction)) <= start || noteStart >= end)
            return false;
        const bool liesMostlyInRange = end - noteStart > noteEnd - end;
        // A tonal note reaching past the end is kept only if it starts in the last half second and
        // in the second half of the range, and has no more inside than beyond. For a range from 0
        // to 2, a note from 1.7 to 2.5 stays, with 0.3 inside and 0.5 beyond; one from 1.7 to 2.2
        // is replaced.
        return noteEnd <= end || note->isNonTonal() || noteStart < end - 0.5 || noteStart < (start + end) / 2 ||
               liesMostlyInRange;
    });
}
