/*
 * Places notes in rounds. Each round collects the notes with a pitch and offers those without a
 * line to finer and finer grids, where a line once taken stays taken. If the result reaches a
 * neighbour outside the list, the list grows and a new round starts from nothing. storePositions
 * writes what the last round found.
 */
#include "Common/Model/SourceWaves/SXScoreQuantizer.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

SXScoreQuantizer::SXScoreQuantizer(SXTimeTrack* timeTrack, int32_t gridQuanta, bool forSource)
    : _timeTrack(timeTrack), _gridQuanta(gridQuanta), _forSource(forSource) {}

bool SXScoreQuantizer::placeNotes(ZKList* notes) {
    // A list of its own, since includeNeighbours adds to it.
    _notes = ZKList::createWithList(notes);
    do {
        preparePlacing();
        if (_placedNotes.empty())
            return false;
        SXMelodyNote* lastNote = _notes.getLast();
        const double endTime = _forSource ? lastNote->getEndInSourceWave() : lastNote->getEndTime();
        // A grid of 12 is followed by 6, 3 and 1, then 1 / 2 = 0 ends the loop. Grids of 3 to 5 go
        // straight to 1, so that 3 and 4 both end on single quanta.
        for (int32_t grid = _gridQuanta; grid != 0 && isOneUnassigned(); grid = grid / 3 == 1 ? 1 : grid / 2)
            assignOnGrid(grid, endTime);
    } while (includeNeighbours());
    logUnassignedNotes();
    return true;
}

void SXScoreQuantizer::preparePlacing() {
    _placedNotes.clear();
    _takenQuanta.clear();
    for (SXMelodyNote* note : _notes) {
        if (note->isNonTonal())
            continue;
        // Only the time that the grids are asked for has the offset; the provisional position
        // comes from the plain anchor.
        _placedNotes.push_back({.note = note,
                                .time = note->getTimeAnchorInContext(_forSource) + getTimeOffset(note),
                                .quanta = getProvisionalQuanta(note)});
    }
}

int32_t SXScoreQuantizer::getProvisionalQuanta(SXMelodyNote* note) const {
    constexpr int32_t provisionalGrid = 3;
    return _timeTrack->getQuantaForTime(note->getTimeAnchorInContext(_forSource), provisionalGrid);
}

/// On triplet grids a note between two beats counts as a little later.
double SXScoreQuantizer::getTimeOffset(SXMelodyNote* note) const {
    if (_gridQuanta % 3 == 0)
        return 0;
    // With a grid of 4 the period is 12 and the largest offset is the time of one quantum. A note
    // at 6 in the period gets all of it, one at 3 or 9 half, one at 0 nothing.
    const int32_t period = 3 * _gridQuanta;
    const int32_t quanta = _timeTrack->getQuantaForTime(note->getTimeAnchorInContext(_forSource));
    const auto laterQuanta = ZKSaturate<int32_t>(int64_t{quanta} + _gridQuanta / 4);
    const double largest = _timeTrack->getTimeForQuanta(laterQuanta) - _timeTrack->getTimeForQuanta(quanta);
    // The remainder of a negative number is negative in C++; adding the period brings -2 to 10.
    const int32_t placeInPeriod = (quanta % period + period) % period;
    const double offset = largest * (1 - std::abs(static_cast<double>(placeInPeriod) / (period / 2) - 1));
    // No more than half the way to the next note with a pitch, so the offset can't carry a note
    // past it.
    return std::min(offset, note->getDistanceToNextTonalNoteInContext(_forSource) / 2);
}

/// Notes in a row that fall on the same line compete for it. The line at the end of the last note stays free.
void SXScoreQuantizer::assignOnGrid(int32_t gridQuanta, double endTime) {
    const int32_t endQuanta = _timeTrack->getQuantaForTimeAdaptingGrid(endTime, gridQuanta, true);
    PlacedNote* nearest = nullptr;
    double leastDistance = 0;
    int32_t lineQuanta = 0;
    for (PlacedNote& note : _placedNotes) {
        if (note.isAssigned)
            continue;
        double lineTime = 0;
        const int32_t quanta = _timeTrack->getQuantaForTimeAdaptingGrid(note.time, gridQuanta, true, &lineTime);
        const double distance = std::abs(note.time - lineTime);
        // The note isn't nearer than the candidate for this line, so it waits for a finer grid. At
        // equal distance the earlier note wins.
        if (nearest && quanta == lineQuanta && distance >= leastDistance)
            continue;
        // The notes for the former line have all been seen, so its candidate gets it.
        if (nearest && quanta != lineQuanta)
            assign(nearest, lineQuanta);
        // On a line that is taken there is no candidate, and the notes that fall on it stay
        // unassigned on this grid.
        const bool isFree = quanta != endQuanta && !_takenQuanta.contains(quanta);
        nearest = isFree ? &note : nullptr;
        leastDistance = distance;
        lineQuanta = quanta;
    }
    // No further note follows to close the last line, so its candidate is assigned here.
    if (nearest)
        assign(nearest, lineQuanta);
}

void SXScoreQuantizer::assign(PlacedNote* note, int32_t quanta) {
    note->quanta = quanta;
    note->isAssigned = true;
    _takenQuanta.insert(quanta);
}

bool SXScoreQuantizer::isOneUnassigned() const {
    return std::ranges::any_of(_placedNotes, [](const PlacedNote& note) { return !note.isAssigned; });
}

/// False when the notes lie between their neighbours.
bool SXScoreQuantizer::includeNeighbours() {
    SXMelodyNote* firstNote = _notes.getFirst();
    SXMelodyNote* lastNote = _notes.getLast();
    SXMelodyNote* previous = firstNote->getPreviousTonalNoteInContext(_forSource);
    SXMelodyNote* next = lastNote->getNextTonalNoteInContext(_forSource);
    // The placed notes hold only those with a pitch, so their first is this note only if it has
    // one. placeNotes has made sure that there is at least one.
    const int32_t firstQuanta = firstNote->isNonTonal() ? getProvisionalQuanta(firstNote) : _placedNotes.front().quanta;
    const int32_t lastQuanta = lastNote->isNonTonal() ? getProvisionalQuanta(lastNote) : _placedNotes.back().quanta;
    // An equal position counts as a collision too: the previous note at 12 and the first at 12
    // bring the neighbour in.
    const bool isAfterPrevious = !previous || previous->getScorePositionQuanta(_forSource) < firstQuanta;
    const bool isBeforeNext = !next || next->getScorePositionQuanta(_forSource) > lastQuanta;

    const int32_t formerCount = _notes.getCount();
    // Takes in each note up to and including the previous one with a pitch, also those without a
    // pitch between them. Inserting at the front keeps the order in time.
    for (SXMelodyNote* note = firstNote; !isAfterPrevious && note && note != previous;) {
        note = note->getPreviousNoteInContext(_forSource);
        if (note)
            _notes.insert(note, 0);
    }
    for (SXMelodyNote* note = lastNote; !isBeforeNext && note && note != next;) {
        note = _forSource ? note->getNextNoteInSegment() : note->getNextNote();
        if (note)
            _notes.add(note);
    }
    // Another round is needed only if the list grew, so the rounds end at the latest when there
    // are no more neighbours.
    return _notes.getCount() > formerCount;
}

void SXScoreQuantizer::logUnassignedNotes() const {
    if (!isOneUnassigned())
        return;
    ZKLog("SXSourceWave::findScoreNotePositionsInQuantizeMode : Note beat assignment for was not successful! "
          "Unassigned notes:");
    for (const PlacedNote& note : _placedNotes) {
        if (!note.isAssigned)
            ZKLog("   %d", note.note->getIndexInContext(_forSource));
    }
}

void SXScoreQuantizer::storePositions(bool alsoCurrent) {
    // Notes that found no line are written as well, with their provisional position.
    for (const PlacedNote& placed : _placedNotes)
        placed.note->setScorePositionQuanta(_forSource, placed.quanta, _timeTrack, alsoCurrent);
}
