/*
 * Turns the times of notes into score positions, counted in quanta. The calls narrow down step by
 * step: first a time track and a grid are chosen, then the wanted notes are put in list order,
 * then a grid of 0 leads to the adaptive search and any other to the quantizer. Once the quantizer
 * has stored its positions, the notes without a pitch get theirs, because these are worked out
 * from neighbours that must already stand in the score. Two small helpers fit a grid to a
 * reference grid.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXScoreQuantizer.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>
#include <set>

// Where the notes stand in the score.

namespace {

/// The wanted notes in the order of all notes; without any, all of them.
ZKRef<ZKList> getNotesInOrder(ZKList* allNotes, ZKList* wantedNotes) {
    if (!wantedNotes || wantedNotes->getCount() == 0)
        return ZKList::createWithList(allNotes);
    // The ordered set sorts by place in allNotes and drops duplicates, so wanted notes with the
    // indices 5, 2, 5 come out as 2, 5.
    std::set<int32_t> indices;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(wantedNotes))
        indices.insert(SXFindNoteInList(allNotes, note));
    // An index of -1 means not found and must go before the loop below uses it. If no wanted note
    // is in allNotes, the result is empty rather than all notes.
    indices.erase(-1);
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (const int32_t index : indices)
        notes->addObject(allNotes->getObjectAtIndex(index));
    return notes;
}

bool isEmpty(ZKList* notes) { return !notes || notes->getCount() == 0; }

} // namespace

void SXSourceWave::findScoreNotePositions(ZKList* allNotes, ZKList* subset) {
    constexpr int32_t eighthNote = SXQuantaPerWholeNote / 8;
    SXTimeTrack* timeTrack = nullptr;
    int32_t gridQuanta = eighthNote;
    // During detection the services are not asked at all.
    if (_isDetecting || !SXModelServices::get()->getScoreGrid(this, &timeTrack, &gridQuanta)) {
        // Both are set again, so that nothing a failed getScoreGrid wrote into them is used.
        timeTrack = _timeTrack;
        gridQuanta = eighthNote;
    }
    findScoreNotePositionsForNotes(allNotes, subset, timeTrack, gridQuanta, true);
}

void SXSourceWave::findScoreNotePositionsForNotes(ZKList* allNotes, ZKList* subset, SXTimeTrack* timeTrack,
                                                  int32_t gridQuanta, bool alsoCurrent) {
    findScoreNotePositionsWithGrid(allNotes, subset, timeTrack ? timeTrack : _timeTrack.get(), gridQuanta, true,
                                   alsoCurrent);
}

void SXSourceWave::findScoreNotePositionsWithGrid(ZKList* allNotes, ZKList* wantedNotes, SXTimeTrack* timeTrack,
                                                  int32_t gridQuanta, bool forSource, bool alsoCurrent) {
    if (isEmpty(allNotes))
        return;
    const ZKRef<ZKList> notes = getNotesInOrder(allNotes, wantedNotes);
    // Only 0 means adaptive here. A negative grid goes to the quantize mode, which takes quarter
    // notes for it.
    const auto findPositions =
        gridQuanta == 0 ? &findScoreNotePositionsAdaptively : &findScoreNotePositionsInQuantizeMode;
    findPositions(allNotes, notes, timeTrack, gridQuanta, forSource, alsoCurrent);
}

void SXSourceWave::findScoreNotePositionsInQuantizeMode(ZKList* allNotes, ZKList* wantedNotes, SXTimeTrack* timeTrack,
                                                        int32_t gridQuanta, bool forSource, bool alsoCurrent) {
    // wantedNotes can be empty although the caller was given some, namely if none of them is in
    // allNotes.
    if (isEmpty(allNotes) || isEmpty(wantedNotes) || !timeTrack || gridQuanta == 0)
        return;
    SXScoreQuantizer quantizer(timeTrack, gridQuanta < 0 ? SXQuantaPerQuarterNote : gridQuanta, forSource);
    // If placeNotes returns false, nothing is stored. Source positions still go on to the silent
    // notes; for the others the work ends here.
    if (quantizer.placeNotes(wantedNotes))
        quantizer.storePositions(alsoCurrent);
    else if (!forSource)
        return;
    setSilentNoteQuanta(allNotes, quantizer.getNotes(), timeTrack, forSource, alsoCurrent);
}

// -- Grids

int32_t SXSourceWave::adaptGridToTriplets(int32_t gridQuanta, int32_t referenceQuanta) {
    // A step that 3 does not divide counts as a triplet. With a reference of 16, a grid of 12 is
    // smaller and straight, so it becomes 2 * 12 / 3 = 8, while a grid of 24 stays.
    const bool isReferenceTriplet = referenceQuanta % 3 != 0;
    const bool isStraight = gridQuanta % 3 == 0;
    return gridQuanta < referenceQuanta && isReferenceTriplet && isStraight ? 2 * gridQuanta / 3 : gridQuanta;
}

int32_t SXSourceWave::getFinerGrid(int32_t gridQuanta, int32_t referenceQuanta, SXBarTimeDefinition* barPosition) {
    if (referenceQuanta == 0)
        return barPosition ? barPosition->getSubquantaForQuanta(gridQuanta) : gridQuanta;
    // The reference wins if it is two thirds or one third of the grid: 24 with a reference of 16
    // or 8 gives that reference. With a reference of 24 it is halved to 12.
    const bool isReferenceFiner = 2 * gridQuanta / 3 == referenceQuanta || gridQuanta / 3 == referenceQuanta;
    return isReferenceFiner ? referenceQuanta : gridQuanta / 2;
}

// -- Notes without a pitch

namespace {

/// To the nearest position that every grid of straight notes has.
int32_t snapToStraightGrid(int64_t quanta) {
    // Adding 3 keeps the rest between 0 and 2 for negative positions too: -4 has the rest 2 and
    // moves to -3, as 8 moves to 9 and 7 to 6.
    const int64_t rest = (quanta % 3 + 3) % 3;
    return ZKSaturate<int32_t>(rest == 1 ? quanta - 1 : rest == 2 ? quanta + 1 : quanta);
}

int64_t findSilentNoteQuanta(SXMelodyNote* note, SXTimeTrack* timeTrack, bool forSource) {
    constexpr int32_t leastDistance = 3;
    SXMelodyNote* previous = note->getPreviousTonalNoteInContext(forSource);
    SXMelodyNote* next = note->getNextTonalNoteInContext(forSource);
    const double time = note->getTimeAnchorInContext(forSource);
    const auto getTimeOfPosition = [&](SXMelodyNote* other) {
        return timeTrack->getTimeForQuanta(other->getScorePositionQuanta(forSource));
    };
    if (previous && next) {
        const int64_t previousQuanta = previous->getScorePositionQuanta(forSource);
        const int64_t nextQuanta = next->getScorePositionQuanta(forSource);
        const double previousTime = previous->getTimeAnchorInContext(forSource);
        const double nextTime = next->getTimeAnchorInContext(forSource);
        const double start = forSource ? note->getStartInSourceWave() : note->getStartTime();
        // The share of the time between the neighbours becomes the same share of their quanta.
        // With neighbours at 0 and 48 and a start a quarter of the way, 0.25 * 48 + 0.5 is cut to
        // 12.
        const double place = (start - previousTime) / (nextTime - previousTime);
        const int64_t quanta =
            previousQuanta + ZKTruncate(place * static_cast<double>(nextQuanta - previousQuanta) + 0.5);
        // Keeps 3 quanta from both neighbours where there is room. In a gap below 6 the lower
        // bound wins: between 0 and 4 the result is 3.
        return std::max(std::min(quanta, nextQuanta - leastDistance), previousQuanta + leastDistance);
    }
    // Goes back from the next note's place in the score by the distance in the sound. If that note
    // stands at 2.0 s but sounds at 2.1 s, a note at 1.6 s is placed at 1.5 s.
    if (next)
        return timeTrack->getQuantaForTime(getTimeOfPosition(next) - (next->getTimeAnchorInContext(forSource) - time));
    // After the last tonal note, the note directly before counts, silent or not, and this one
    // begins where that one ends. This is why setSilentNoteQuanta walks its list forwards.
    SXMelodyNote* neighbour = previous ? note->getPreviousNoteInContext(forSource) : nullptr;
    if (neighbour)
        return timeTrack->getQuantaForTime(getTimeOfPosition(neighbour) +
                                           neighbour->getTimeSegmentSpanInContext(forSource));
    return timeTrack->getQuantaForTime(time);
}

/// Looks only at the notes that were placed, and at the ones beside them.
void logNotesOutOfOrder(ZKList* allNotes, ZKList* placedNotes, bool forSource) {
    const int32_t first = SXFindNoteInList(allNotes, placedNotes->getFirstObject<SXMelodyNote>());
    const int32_t last = SXFindNoteInList(allNotes, placedNotes->getLastObject<SXMelodyNote>()) + 1;
    // Goes one past the last placed note, so that its pair with the following note is checked too.
    // The bounds keep index - 1 and index inside the list.
    for (int32_t index = std::max(first, 1); index <= std::min(last, allNotes->getCount() - 1); ++index) {
        const int32_t previousQuanta =
            allNotes->getObjectAtIndex<SXMelodyNote>(index - 1)->getScorePositionQuanta(forSource);
        const int32_t quanta = allNotes->getObjectAtIndex<SXMelodyNote>(index)->getScorePositionQuanta(forSource);
        // Equal and falling positions are both logged, and nothing is moved.
        if (quanta > previousQuanta)
            continue;
        ZKLog("SXSourceWave::setSilentNoteQuanta: NOTES AT SAME POS!");
        ZKLog("    %d :   %d       %d :   %d ", index - 1, previousQuanta, index, quanta);
    }
}

} // namespace

void SXSourceWave::setSilentNoteQuanta(ZKList* allNotes, ZKList* notes, SXTimeTrack* timeTrack, bool forSource,
                                       bool alsoCurrent) {
    if (isEmpty(allNotes) || isEmpty(notes) || !timeTrack)
        return;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        if (!note->isNonTonal())
            continue;
        const int32_t quanta = snapToStraightGrid(findSilentNoteQuanta(note, timeTrack, forSource));
        note->setScorePositionQuanta(forSource, quanta, timeTrack, alsoCurrent);
    }
    SXSourceWave* sourceWave = forSource ? notes->getFirstObject<SXMelodyNote>()->getSourceWave() : nullptr;
    logNotesOutOfOrder(sourceWave ? sourceWave->getNotes() : allNotes, notes, forSource);
}
