/*
 * Changes tempos by editing the bar positions of the track in place. A new tempo alters how long
 * the same bars last, so the methods either move what follows, refit the tempo up to the next
 * start, or let the number of bars change. Range edits first put bar positions on the bar lines at
 * both ends, then work on indices. The click table has to be rebuilt after the last edit; helpers
 * such as moveNextStart() and halveTempoOfBarPosition() leave that to their callers.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

// Tempos of the whole map and of single bar positions.

namespace {

/// Two bar lines so near to each other are one.
constexpr double sameLine = 0.01;

/// A shorter range stands for the whole map.
constexpr double shortestRange = 0.1;

// Both limits are allowed. A value that is not a number fails both comparisons, so it is no tempo.
bool isTempo(double tempo) { return tempo >= SXLowestTempo && tempo <= SXHighestTempo; }

// A 4/4 bar of 2 seconds gives 60 * 4 / 2 = 120.
double getTempoForBarDuration(const SXBarTimeDefinition* barPosition, double seconds) {
    return 60 * barPosition->getQuarterNotesPerBar() / seconds;
}

/// Answers by how much the bar position grows. All of it takes the new tempo, also a bar that the next one cuts short:
/// so that one never comes first.
double changeTempo(SXBarTimeDefinition* barPosition, double tempo) {
    const SXBarTimeDefinition* next = barPosition->getNextBarPosition();
    // The last bar position has no end, so its growth is 0.
    const double seconds = next ? next->getExternalTime() - barPosition->getExternalTime() : 0;
    const double oldTempo = barPosition->getTempo();
    barPosition->setTempoKeepingAnchor(tempo);
    // Eight seconds at 120 grow by 8 * (120 / 60 - 1) = 8 when the tempo becomes 60, and by -4
    // when it becomes 240.
    return seconds * (oldTempo / barPosition->getTempo() - 1);
}

} // namespace

ZKList* SXTimeTrack::setTempoOfBarPosition(SXBarTimeDefinition* barPosition, double tempo, bool shiftFollowing) {
    ZKList* changed = ZKList::createWithObjects();
    if (getIndexOfBarPosition(barPosition) < 0)
        return changed;
    _setDetectionState(SXTimeIsFromUser);
    changed->addObject(barPosition);
    // Counted at the old tempo: these bars are to be kept, and the length below is made of them.
    const int32_t barCount = barPosition->getBarCount();
    const double shift = changeTempo(barPosition, tempo);
    if (SXBarTimeDefinition* next = barPosition->getNextBarPosition()) {
        if (shiftFollowing) {
            changed = getBarPositionsFrom(barPosition);
            // All that follows moves by the same amount and keeps its tempos.
            for (SXBarTimeDefinition* following : ZKEach<SXBarTimeDefinition>(getBarPositionsFrom(next)))
                following->setStartTime(following->getExternalTime() + shift);
        } else {
            // Four 4/4 bars that go from 120 to 60 now last 16 seconds, and the next bar position
            // starts there. moveNextStart() may remove the old next one, so its answer is what
            // counts as changed.
            const double length = barCount * barPosition->getSecondsPerBar();
            changed->addObject(moveNextStart(barPosition, barPosition->getExternalTime() + length));
        }
    }
    rebuildClickTable();
    return changed;
}

// What comes later stays where it is. Bar positions that would keep less than a beat are dropped.
SXBarTimeDefinition* SXTimeTrack::moveNextStart(SXBarTimeDefinition* barPosition, double start) {
    SXBarTimeDefinition* next = barPosition->getNextBarPosition();
    // The last bar position is never dropped, so there is always a next one. With a start at 10
    // and beats of 0.5 seconds, one that ends at 10.3 would keep 0.3 seconds and goes.
    while (!next->isLastBarPosition() && next->getNextExternalTime() - start < barPosition->getSecondsPerBeat()) {
        _removeBarPosition(next);
        next = barPosition->getNextBarPosition();
    }
    next->setStartTime(start);
    // Fitted only after the move, as the tempo depends on the new start.
    next->fitTempoToNextBarPosition(0);
    return next;
}

bool SXTimeTrack::fitTempoAroundBarPosition(SXBarTimeDefinition* barPosition) {
    SXBarTimeDefinition* previous = barPosition->getPreviousBarPosition();
    // Kept in a variable so that both tempos are fitted even if the first attempt fails. Without a
    // previous bar position there is nothing to fit, which counts as success.
    const bool doesPreviousFit = !previous || previous->fitTempoToNextBarPosition(0);
    return barPosition->fitTempoToNextBarPosition(0) && doesPreviousFit;
}

// -- The whole map

bool SXTimeTrack::doubleTempo() {
    // Start times stay, so twice as many bars fill the same time: four 4/4 bars at 120 become
    // eight at 240.
    for (SXBarTimeDefinition* barPosition : _barPositions) {
        barPosition->removeIndividualBeats();
        barPosition->setTempoKeepingAnchor(2 * barPosition->getTempo());
    }
    rebuildClickTable();
    return true;
}

bool SXTimeTrack::halveTempo() {
    // Runs over a separate list, because halving may insert bar positions into the map. Those
    // already have the new tempo and must not be halved again.
    for (SXBarTimeDefinition* barPosition : ZKEach<SXBarTimeDefinition>(ZKList::createWithList(_barPositions)))
        halveTempoOfBarPosition(barPosition);
    rebuildClickTable();
    return true;
}

// Two bars become one. Where one is left over, it becomes a bar of half the signature.
void SXTimeTrack::halveTempoOfBarPosition(SXBarTimeDefinition* barPosition) {
    const int32_t barCount = barPosition->getBarCount();
    // Worked out before anything changes. Five 4/4 bars at 120 from 0 have their last bar at 8:
    // two bars at 60 fill the time until then, and a 2/4 bar at 60 lasts from 8 to 10.
    const double lastBarTime = barPosition->getExternalTime() + (barCount - 1) * barPosition->getSecondsPerBar();
    const double tempo = barPosition->getTempo() * 0.5;
    // An odd numerator cannot be halved, so the denominator doubles: 4/4 becomes 2/4, but 3/4
    // becomes 3/8. At half the tempo either lasts as long as the old bar.
    const bool isEven = barPosition->getSignatureNum() % 2 == 0;
    const int32_t signatureNum = isEven ? barPosition->getSignatureNum() / 2 : barPosition->getSignatureNum();
    const int32_t signatureDenom = isEven ? barPosition->getSignatureDenom() : barPosition->getSignatureDenom() * 2;
    barPosition->removeIndividualBeats();
    if (barCount == 1) {
        barPosition->_setSignatureNum(signatureNum);
        barPosition->_setSignatureDenom(signatureDenom);
    } else if (barCount % 2 == 1) {
        const ZKRef<SXBarTimeDefinition> lastBar = ZKNew<SXBarTimeDefinition>();
        lastBar->setSignatureTempoAndTime(signatureNum, signatureDenom, tempo, lastBarTime);
        _insertBarPositionAtIndex(lastBar, getIndexOfBarPosition(barPosition) + 1);
    }
    barPosition->setTempoKeepingAnchor(tempo);
}

bool SXTimeTrack::makeTempoConstant() {
    const double start = getFirstBarPosition()->getExternalTime();
    const double seconds = getLastBarPosition()->getExternalTime() - start;
    const double quarterNotes = std::trunc(getLastBarPosition()->getStartQuarterNotes());
    // A map with a single bar position ends here, since its last start is also its first. The
    // negation also refuses a length that is not a number.
    if (quarterNotes < 1 || !(seconds > 0))
        return false;
    // Collected before the loop below moves starts and changes tempos, as it needs the positions
    // of the old map.
    std::vector<double> startQuarterNotes;
    for (const SXBarTimeDefinition* barPosition : _barPositions)
        startQuarterNotes.push_back(barPosition->getStartQuarterNotes());
    for (int32_t i = 0; i < _barPositions.getCount(); ++i) {
        // With 16 quarter notes in 8 seconds, the bar position at quarter note 8 starts 4 seconds
        // after the first, and all get the tempo 120.
        _barPositions[i]->setStartTime(start + startQuarterNotes[static_cast<size_t>(i)] * seconds / quarterNotes);
        _barPositions[i]->removeIndividualBeats();
        _barPositions[i]->setTempoKeepingAnchor(60 * quarterNotes / seconds);
    }
    removeBarPositionsThatChangeNothing();
    rebuildClickTable();
    return true;
}

// Where all tempos are the same.
void SXTimeTrack::removeBarPositionsThatChangeNothing() {
    // Backwards, so that a removal does not shift the indices still to come. The first bar
    // position stays in any case.
    for (int32_t i = _barPositions.getCount() - 1; i > 0; --i)
        if (_barPositions[i]->getSignatureNum() == _barPositions[i - 1]->getSignatureNum() &&
            _barPositions[i]->getSignatureDenom() == _barPositions[i - 1]->getSignatureDenom())
            _removeBarPosition(_barPositions[i]);
}

// -- A range, or everything

SXBarTimeDefinition* SXTimeTrack::makeBarPositionAtBarNearTime(double time) {
    const double barTime = getNearestBarTime(time);
    if (SXBarTimeDefinition* present = findBarPositionStartInRange(barTime - sameLine, barTime + sameLine))
        return present;
    SXBarTimeDefinition* barPosition = getBarPositionForTime(barTime);
    SXBarTimeDefinition* rest = barPosition->splitAtTime(barTime);
    // Nothing could be split off at this time, so the bar position that holds it is the answer.
    if (!rest)
        return barPosition;
    _insertBarPositionAtIndex(rest, getIndexOfBarPosition(barPosition) + 1);
    // Only after the insertion do both parts have each other as neighbours to fit to.
    fitTempoAroundBarPosition(rest);
    return rest;
}

void SXTimeTrack::scaleTempo(double factor, double startTime, double endTime) {
    if (!(factor > 0) || !std::isfinite(factor))
        return;
    int32_t first = 0;
    int32_t end = _barPositions.getCount();
    if (endTime - startTime >= shortestRange) {
        const double secondsPerBar = getSecondsPerBarAtTime(startTime);
        // With bars of 2 seconds, a range of 0.5 seconds changes nothing, while one of 0.05 never
        // gets here and scales the whole map.
        if (0.5 * secondsPerBar > endTime - startTime)
            return;
        SXBarTimeDefinition* firstBarPosition =
            makeBarPositionAtBarNearTime(std::max(startTime, getFirstBarPosition()->getExternalTime()));
        // The end is looked for at least one bar behind the start, so that a short range does not
        // collapse into one bar line.
        const double earliestEnd = firstBarPosition->getExternalTime() + secondsPerBar;
        end = getIndexOfBarPosition(makeBarPositionAtBarNearTime(std::max(endTime, earliestEnd)));
        // Indices are read after the splits, which insert into the list. The end index itself is
        // not scaled.
        first = getIndexOfBarPosition(firstBarPosition);
    }
    scaleTempoOfBarPositions(factor, first, end);
}

void SXTimeTrack::scaleTempoOfBarPositions(double factor, int32_t first, int32_t end) {
    _setDetectionState(SXTimeIsFromUser);
    const double oldStart = getFirstBarPosition()->getExternalTime();
    double shift = 0;
    for (int32_t i = first; i < _barPositions.getCount(); ++i) {
        SXBarTimeDefinition* barPosition = _barPositions[i];
        // The growth must be measured before this start moves, while it and the next one are both
        // old. Factor 2 on starts at 0, 8 and 16 gives growths of -4 and -4, and so starts at 0, 4
        // and 8.
        const double growth = i < end ? changeTempo(barPosition, barPosition->getTempo() * factor) : 0;
        if (i > first)
            barPosition->setStartTime(barPosition->getExternalTime() + shift);
        shift += growth;
    }
    // If scaling begins with the first bar position, the time before it scales as well: a start at
    // 1 with factor 2 becomes 0.5.
    const double newStart = first == 0 ? oldStart / factor : oldStart;
    if (newStart == getFirstBarPosition()->getExternalTime())
        rebuildClickTable();
    else
        setStartTime(newStart);
}

// -- One tempo for all

bool SXTimeTrack::defineBarDuration(double barLineTime, double barDuration, double earliestTime) {
    const double tempo = getTempoForBarDuration(getFirstBarPosition(), barDuration);
    // Checked before any change, so a refused duration leaves the map as it was.
    if (!isTempo(tempo))
        return false;
    // The bar line only moves back.
    const double bars = std::ceil((barLineTime - earliestTime) / barDuration - 0.5);
    // The start may lie up to half a bar before the earliest time. For a bar line at 10 and bars
    // of 2 seconds, an earliest time of 1 gives 4 bars and a start at 2, and 0.5 gives 5 bars and
    // a start at 0.
    setOnlyTempo(tempo, barLineTime - std::max(bars, 0.0) * barDuration);
    return true;
}

bool SXTimeTrack::deriveTempoFromDuration(double startTime, double duration) {
    const double secondsPerBar = getFirstBarPosition()->getSecondsPerBar();
    double barDuration = duration;
    if (duration > secondsPerBar) {
        // At least 2 here, so bars - 1 is never zero. With bars of 2 seconds, a duration of 7 is
        // split into 3 bars of 2.33 or 4 of 1.75; the latter is nearer to 2 and wins. A duration
        // of up to one bar is taken as a single bar.
        const double bars = std::ceil(duration / secondsPerBar);
        const double longer = duration / (bars - 1);
        const double shorter = duration / bars;
        barDuration = longer - secondsPerBar < secondsPerBar - shorter ? longer : shorter;
    }
    const double tempo = getTempoForBarDuration(getFirstBarPosition(), barDuration);
    if (!isTempo(tempo))
        return false;
    setOnlyTempo(tempo, startTime);
    return true;
}

void SXTimeTrack::setOnlyTempo(double tempo, double startTime) {
    // Removed from the end, so that the first bar position remains and keeps its signature.
    while (_barPositions.getCount() > 1)
        _removeBarPosition(getLastBarPosition());
    getFirstBarPosition()->removeIndividualBeats();
    getFirstBarPosition()->setTempoKeepingAnchor(tempo);
    getFirstBarPosition()->setStartTime(startTime);
    rebuildClickTable();
}

void SXTimeTrack::takeBarDefinition(SXBarTimeDefinition* definition, double time) {
    // A map of several bar positions is left alone: only a single one can be replaced by a
    // definition.
    if (!definition || _barPositions.getCount() > 1)
        return;
    SXBarTimeDefinition* barPosition = getFirstBarPosition();
    barPosition->takeValuesFrom(definition);
    barPosition->_setIsNewDefinitionSequenceStart(true);
    moveFirstBarPositionTowards(time);
    barPosition->setStartTime(barPosition->getExternalTime());
    // Not SXTimeIsFromUser, which setTempoOfBarPosition() and scaleTempo() set.
    _setDetectionState(SXTimeIsFromSoundFile);
    rebuildClickTable();
}
