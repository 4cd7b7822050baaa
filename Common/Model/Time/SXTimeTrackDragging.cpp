/*
 * Changes the map when a beat or bar line is dragged, and splits or joins bar positions at a bar
 * line. A drag is first resolved to the nearest beat; whether that beat begins a bar position
 * decides between moving a start and stretching a tempo. Where a start moves, the tempos next to
 * it are fitted again and the click table is rebuilt at the end. The drags return the bar
 * positions concerned, or an empty list when they come to nothing.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <cmath>

// Beats and bar lines that the user takes hold of.

namespace {

/// Whether a beat at one time can be stretched to the other, seen from where its bar position starts.
bool isOnSameSide(double start, double grabTime, double dropTime) {
    // A time exactly at the start is on neither side: grabbed there, a beat would give a tempo of
    // 0, and dropped there, a division by zero.
    return (grabTime > start && dropTime > start) || (grabTime < start && dropTime < start);
}

} // namespace

// The grabbed beat comes to lie at the drop time.
ZKList* SXTimeTrack::stretchTempo(SXBarTimeDefinition* barPosition, double start, bool shiftFollowing, double grabTime,
                                  double dropTime) {
    if (!isOnSameSide(start, grabTime, dropTime))
        return ZKList::createWithObjects();
    // The number of beats up to the grabbed one stays, so the tempo falls as the distance grows:
    // 120, grabbed 4 and dropped 5 seconds after the start, becomes 96.
    const double tempo = barPosition->getTempo() * (grabTime - start) / (dropTime - start);
    return setTempoOfBarPosition(barPosition, tempo, shiftFollowing);
}

ZKList* SXTimeTrack::dragBeat(bool shiftFollowing, double grabTime, double dropTime) {
    const double beatTime = getNearestBeatTime(grabTime);
    SXBarTimeDefinition* barPosition = getBarPositionForTime(beatTime);
    _setDetectionState(SXTimeIsFromUser);
    // A lone bar position is stretched about its anchor, others about their start.
    const double start =
        barPosition->isOnlyBarPosition() ? barPosition->getExternalTimeAnchor() : barPosition->getExternalTime();
    // Less than half a beat from the start means that the start itself was grabbed, which moves it
    // instead of stretching. At 0.5 seconds per beat that is less than 0.25 seconds.
    if (std::abs(start - beatTime) < barPosition->getSecondsPerBeat() * 0.5)
        return shiftFollowing ? dragMapFrom(barPosition, dropTime - grabTime)
                              : dragStart(barPosition, dropTime - grabTime);
    // A beat inside a bar position with a successor cannot be stretched while the following ones
    // must stay where they are.
    if (!barPosition->isLastBarPosition() && !shiftFollowing)
        return ZKList::createWithObjects();
    return stretchTempo(barPosition, start, shiftFollowing, grabTime, dropTime);
}

// Both neighbours get as many bars as fit best.
ZKList* SXTimeTrack::dragStart(SXBarTimeDefinition* barPosition, double seconds) {
    SXBarTimeDefinition* previous = barPosition->getPreviousBarPosition();
    const double oldStart = barPosition->getExternalTime();
    // The counts must be read before the move, as putStartBack() needs those of the old map.
    const int32_t barCount = barPosition->getBarCount();
    const int32_t previousBarCount = previous ? previous->getBarCount() : 0;
    barPosition->moveStartBy(true, seconds);
    const bool fits = fitTempoAroundBarPosition(barPosition);
    if (!fits)
        putStartBack(barPosition, oldStart, barCount, previousBarCount);
    // Also needed when nothing fits, since the start has been moved and put back by then.
    rebuildClickTable();
    return fits ? ZKList::createWithObjects(barPosition, previous) : ZKList::createWithObjects();
}

// With the bar counts of before both neighbours find their old tempos.
void SXTimeTrack::putStartBack(SXBarTimeDefinition* barPosition, double start, int32_t barCount,
                               int32_t previousBarCount) {
    // The start must be back first, because both fits depend on where the bar positions begin.
    barPosition->setStartTime(start);
    if (SXBarTimeDefinition* previous = barPosition->getPreviousBarPosition())
        previous->fitTempoToNextBarPosition(previousBarCount);
    barPosition->fitTempoToNextBarPosition(barCount);
}

ZKList* SXTimeTrack::dragMapFrom(SXBarTimeDefinition* barPosition, double seconds) {
    SXBarTimeDefinition* previous = barPosition->getPreviousBarPosition();
    // The start must stay later than the previous one: with starts at 4 and 8, moving by -4 is
    // already refused.
    if (previous && barPosition->getExternalTime() + seconds <= previous->getExternalTime())
        return ZKList::createWithObjects();
    // Everything from here on moves by the same amount, so the distances among these bar positions
    // stay, and only the previous one needs a new tempo.
    ZKList* changed = getBarPositionsFrom(barPosition);
    for (SXBarTimeDefinition* moved : ZKEach<SXBarTimeDefinition>(changed))
        moved->moveStartBy(true, seconds);
    if (previous) {
        previous->fitTempoToNextBarPosition(0);
        changed->addObject(previous);
    }
    rebuildClickTable();
    return changed;
}

ZKList* SXTimeTrack::dragBeatKeepingBarCounts(bool shiftFollowing, double grabTime, double dropTime) {
    const double beatTime = getNearestBeatTime(grabTime);
    SXBarTimeDefinition* barPosition = getBarPositionForTime(beatTime);
    SXBarTimeDefinition* previous = barPosition->getPreviousBarPosition();
    const bool isStart = std::abs(barPosition->getExternalTime() - beatTime) < barPosition->getSecondsPerBeat() * 0.5;
    const bool staysBetweenOthers = !barPosition->isLastBarPosition() && !shiftFollowing;
    // The first start has nothing before it that could be stretched, and an inner beat has no room
    // between fixed neighbours.
    if (isStart ? !previous : staysBetweenOthers)
        return ZKList::createWithObjects();
    // Only a grabbed start with a previous bar position gets here; the test above has sent the
    // other cases back. dragStartKeepingBarCounts() relies on that when it uses the previous one
    // unchecked.
    if (staysBetweenOthers)
        return dragStartKeepingBarCounts(barPosition, dropTime - grabTime);
    // A start is the end of the bar position before it, so that one is stretched. If it begins at
    // 0 with tempo 120, dragging its end from 8 to 10 gives 96.
    SXBarTimeDefinition* stretched = isStart ? previous : barPosition;
    return stretchTempo(stretched, stretched->getExternalTime(), shiftFollowing, grabTime, dropTime);
}

ZKList* SXTimeTrack::dragStartKeepingBarCounts(SXBarTimeDefinition* barPosition, double seconds) {
    SXBarTimeDefinition* previous = barPosition->getPreviousBarPosition();
    const double oldStart = barPosition->getExternalTime();
    const int32_t barCount = barPosition->getBarCount();
    const int32_t previousBarCount = previous->getBarCount();
    barPosition->moveStartBy(true, seconds);
    // If the first fit fails, the second is not tried; putStartBack() restores both in either
    // case.
    const bool fits =
        previous->fitTempoToNextBarPosition(previousBarCount) && barPosition->fitTempoToNextBarPosition(barCount);
    if (!fits)
        putStartBack(barPosition, oldStart, barCount, previousBarCount);
    rebuildClickTable();
    return fits ? ZKList::createWithObjects(previous, barPosition) : ZKList::createWithObjects();
}

// -- Bar positions that come and go at a click

ZKList* SXTimeTrack::toggleBarPositionAtTime(bool shiftFollowing, double time) {
    const double barTime = getNearestBarTime(time);
    SXBarTimeDefinition* barPosition = getBarPositionForTime(barTime);
    // A click farther than half a beat from the nearest bar line has no effect.
    if (std::abs(barTime - time) > barPosition->getSecondsPerBeat() * 0.5)
        return ZKList::createWithObjects();
    _setDetectionState(SXTimeIsFromUser);
    // A bar line less than one beat after the start is taken for the start itself, which the click
    // removes. At other bar lines the bar position is split.
    if (barTime - barPosition->getExternalTime() < barPosition->getSecondsPerBeat())
        return joinWithPreviousBarPosition(barPosition, shiftFollowing);
    if (SXBarTimeDefinition* rest = barPosition->splitAtTime(barTime)) {
        // Inserted right behind the part it was split from, to keep the order of time, and before
        // the fit, which works with its neighbours.
        _insertBarPositionAtIndex(rest, getIndexOfBarPosition(barPosition) + 1);
        fitTempoAroundBarPosition(rest);
        rebuildClickTable();
    }
    return ZKList::createWithObjects();
}

ZKList* SXTimeTrack::joinWithPreviousBarPosition(SXBarTimeDefinition* barPosition, bool shiftFollowing) {
    SXBarTimeDefinition* previous = barPosition->getPreviousBarPosition();
    const SXBarTimeDefinition* next = barPosition->getNextBarPosition();
    if (!previous)
        return ZKList::createWithObjects();
    // The joined stretch must hold whole bars of the previous signature: with 8 quanta per bar, 24
    // make 3 bars, while 20 are refused. Without a next bar position the length is 0, which
    // passes. It is read before the steps below change the map.
    const int32_t quanta = next ? next->getStartQuanta() - previous->getStartQuanta() : 0;
    if (quanta % previous->getQuantaPerBar() != 0)
        return ZKList::createWithObjects();
    {
        // Keeps the states in between out of the click table. The block must end before
        // rebuildClickTable(), which returns at once while updates are suspended.
        const ZKScopedValue suspension = suspendClickTable();
        previous->removeIndividualBeats();
        // Done while the bar position is still in the map, so that those after it shift along with
        // its change to the previous tempo.
        if (shiftFollowing)
            setTempoOfBarPosition(barPosition, previous->getTempo(), true);
        _removeBarPosition(barPosition);
        previous->fitTempoToNextBarPosition(quanta / previous->getQuantaPerBar());
    }
    rebuildClickTable();
    return shiftFollowing ? getBarPositionsFrom(previous) : ZKList::createWithObjects(previous);
}
