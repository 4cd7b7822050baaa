/*
 * Gives tonal notes their score positions in one walk through the list, choosing each grid from
 * the room that the note and the one before it have. Positions are stored in the notes at once, so
 * each new one can be compared with that of the tonal note before it. Where the order is broken,
 * the walk returns to that earlier note and goes on from there with a finer grid. It can thus
 * leave the range of the wanted notes on both sides, and keeps the bounds of what it covered.
 * Silences and noises come last, since they are placed between notes that must have their
 * positions by then.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

// Score positions on a grid that is as fine as each note needs: short notes on sixteenths, long ones on beats.

namespace {

// Holds plain pointers to the list and the time track, so both must outlive it. getWalkedNotes
// needs the bounds that placeNotes leaves behind.
class AdaptivePlacing {
public:
    AdaptivePlacing(ZKList* allNotes, SXTimeTrack* timeTrack, int32_t referenceQuanta, bool forSource, bool alsoCurrent)
        : _allNotes(allNotes), _timeTrack(timeTrack), _referenceQuanta(referenceQuanta), _forSource(forSource),
          _alsoCurrent(alsoCurrent) {}

    /// Goes on behind the last index until the notes lie in order, and back where one comes too early.
    void placeNotes(int32_t firstIndex, int32_t lastIndex);
    /// Those without a pitch among them have still to be placed.
    ZKList* getWalkedNotes() const;

private:
    SXMelodyNote* getNote(int32_t index) const { return _allNotes->getObjectAtIndex<SXMelodyNote>(index); }
    SXBarTimeDefinition* getBarPosition(SXMelodyNote* note) const {
        return _timeTrack->getBarPositionForTime(note->getTimeAnchorInContext(_forSource));
    }
    // At tempo 120 this is two quarter notes' worth of quanta for each second.
    static double getQuantaPerSecond(SXBarTimeDefinition* barPosition) {
        return SXQuantaPerQuarterNote * barPosition->getTempo() / 60;
    }
    int32_t refineGrid(int32_t grid, int32_t limit, SXBarTimeDefinition* barPosition) const;
    int32_t getNoteGrid(SXMelodyNote* note) const;
    int32_t placeNote(SXMelodyNote* note, int32_t* grid) const;
    int32_t getIndexBefore(int32_t index, SXMelodyNote* note) const;

    ZKList* _allNotes;
    SXTimeTrack* _timeTrack;
    // The coarsest grid allowed; 0 sets no such bound.
    int32_t _referenceQuanta;
    bool _forSource;
    bool _alsoCurrent;
    int32_t _firstWalkedIndex = 0;
    int32_t _lastWalkedIndex = 0;
};

// A grid that is within the limit comes back unchanged. The result doesn't fall below 1 even for a
// limit of 0, but getFinerGrid has to return a smaller value each time, or the loop would not end.
int32_t AdaptivePlacing::refineGrid(int32_t grid, int32_t limit, SXBarTimeDefinition* barPosition) const {
    while (grid > limit && grid > 1)
        grid = std::max(SXSourceWave::getFinerGrid(grid, _referenceQuanta, barPosition), 1);
    return grid;
}

/// The coarsest grid on which the note has room until the next one.
int32_t AdaptivePlacing::getNoteGrid(SXMelodyNote* note) const {
    constexpr double tolerance = 1.33;
    SXBarTimeDefinition* barPosition = getBarPosition(note);
    const int32_t distance =
        ZKTruncate(note->getDistanceToNextTonalNoteInContext(_forSource) * getQuantaPerSecond(barPosition));
    // The grid may exceed the distance by about a third: a distance of 90 quanta gives a limit of
    // 119, so a grid of 120 is still refined. With a reference of 60 the limit becomes 60.
    int32_t limit = ZKTruncate(distance * tolerance);
    if (_referenceQuanta != 0)
        limit = std::min(limit, _referenceQuanta);
    const int32_t coarsest = _forSource ? barPosition->getBeatGroupingQuanta() : note->getScorePositionGrid();
    return refineGrid(SXSourceWave::adaptGridToTriplets(coarsest, _referenceQuanta), limit, barPosition);
}

/// A note that lies far from its grid line gets a finer grid.
int32_t AdaptivePlacing::placeNote(SXMelodyNote* note, int32_t* grid) const {
    constexpr int32_t sixteenth = SXQuantaPerSixteenth;
    constexpr double largestDeviation = 0.66; // in steps of the finer grid
    SXBarTimeDefinition* barPosition = getBarPosition(note);
    const double time = note->getTimeAnchorInContext(_forSource);
    double gridTime = 0;
    int32_t quanta = _timeTrack->getQuantaForTime(time, *grid, &gridTime);
    // The finer grid is tried only above a sixteenth and for multiples of 3. If it is 40, the note
    // must lie more than 26.4 quanta from its line to get it. The caller sees the change through
    // the pointer, as its order and stop tests need the grid that was really used.
    if (*grid > sixteenth && *grid % 3 == 0) {
        const int32_t finerGrid = SXSourceWave::getFinerGrid(*grid, _referenceQuanta, barPosition);
        if (std::abs(time - gridTime) * getQuantaPerSecond(barPosition) > largestDeviation * finerGrid) {
            *grid = finerGrid;
            quanta = _timeTrack->getQuantaForTime(time, finerGrid);
        }
    }
    note->setScorePositionQuanta(_forSource, quanta, _timeTrack, _alsoCurrent);
    return quanta;
}

// Searches backwards from the note in front of the index; -1 when the list doesn't hold the note.
int32_t AdaptivePlacing::getIndexBefore(int32_t index, SXMelodyNote* note) const {
    while (--index >= 0 && getNote(index) != note) {
    }
    return index;
}

void AdaptivePlacing::placeNotes(int32_t firstIndex, int32_t lastIndex) {
    constexpr int32_t noLimit = 100000;
    SXMelodyNote* noteBefore = getNote(firstIndex)->getPreviousNoteInContext(_forSource);
    int32_t limit = noteBefore && !noteBefore->isNonTonal() ? getNoteGrid(noteBefore) : noLimit;
    int32_t furthestIndex = firstIndex;
    _firstWalkedIndex = firstIndex;
    for (int32_t index = firstIndex; index < _allNotes->getCount(); ++index) {
        _firstWalkedIndex = std::min(_firstWalkedIndex, index);
        _lastWalkedIndex = index;
        SXMelodyNote* note = getNote(index);
        // Skipped notes leave the limit alone, so it carries over a silence to the next tonal
        // note.
        if (note->isNonTonal() || note->getTimeSegmentSpanInContext(_forSource) <= 0)
            continue;

        const int32_t noteGrid = getNoteGrid(note);
        int32_t grid = refineGrid(noteGrid, limit, getBarPosition(note));
        // Notes that are placed once more keep to the finer grid: so the walk comes to an end.
        if (index >= furthestIndex) {
            furthestIndex = index;
            // The following note is bound by the room of this one, not by the finer grid that a
            // collision may have forced here.
            limit = noteGrid;
        }
        const int32_t quanta = placeNote(note, &grid);

        SXMelodyNote* previous = note->getPreviousTonalNoteInContext(_forSource);
        // An equal position counts as too early as well: two tonal notes must not share one.
        if (previous && quanta <= previous->getScorePositionQuanta(_forSource)) {
            // A limit of one less than the grid forces at least one step of refinement, unless the
            // grid is 1 already.
            limit = refineGrid(grid, grid - 1, getBarPosition(note));
            const int32_t previousIndex = getIndexBefore(index, previous);
            if (grid > 1 && previousIndex >= 0) {
                // The loop's increment then lands on the earlier note itself.
                index = previousIndex - 1;
                continue;
            }
            ZKLog("Note %d: position error!", index);
        }
        SXMelodyNote* next = note->getNextTonalNoteInContext(_forSource);
        // With a note at 480 on a grid of 120, the walk stops if the next one lies at 540 or
        // later; a closer one is placed too. Without a next tonal note it runs to the end of the
        // list.
        if (index >= lastIndex && next && next->getScorePositionQuanta(_forSource) >= int64_t{quanta} + grid / 2)
            break;
    }
}

ZKList* AdaptivePlacing::getWalkedNotes() const {
    int32_t first = _firstWalkedIndex;
    if (first > 0 && getNote(first - 1)->isNonTonal())
        --first;
    // The end is exclusive, so one note behind the walk is included: after a walk from 3 to 7 with
    // a silence at 2, the list holds notes 2 to 8.
    const int32_t end = std::min(_lastWalkedIndex + 2, _allNotes->getCount());
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (int32_t index = first; index < end; ++index)
        notes->addObject(getNote(index));
    return ZKRef<ZKList>(notes).autorelease();
}

} // namespace

void SXSourceWave::findScoreNotePositionsAdaptively(ZKList* allNotes, ZKList* wantedNotes, SXTimeTrack* timeTrack,
                                                    int32_t gridQuanta, bool forSource, bool alsoCurrent) {
    if (!allNotes || !wantedNotes || wantedNotes->getCount() == 0 || !timeTrack)
        return;
    const int32_t first = SXFindNoteInList(allNotes, wantedNotes->getFirstObject<SXMelodyNote>());
    const int32_t last = SXFindNoteInList(allNotes, wantedNotes->getLastObject<SXMelodyNote>());
    if (first < 0 || last < 0)
        return;
    // Notes between the first and the last wanted one are placed too, even if they aren't in the
    // subset. A negative grid stands for quarter notes as the coarsest.
    AdaptivePlacing placing(allNotes, timeTrack, gridQuanta < 0 ? SXQuantaPerQuarterNote : gridQuanta, forSource,
                            alsoCurrent);
    placing.placeNotes(first, last);
    setSilentNoteQuanta(allNotes, placing.getWalkedNotes(), timeTrack, forSource, alsoCurrent);
}
