/*
 * Answers questions about times, quarter notes and tempo from a remembered bar position, and steps
 * through beats, clicks and bars. The conversions first call setTime() or setQuarterNotes(), which
 * search the track only when the remembered bar position does not hold the value. The map version
 * stored beside it shows when it has become stale. Beats and bars are walked from one bar position
 * into the next, whereas clicks are read by index from the published click table.
 */
#include "Common/Model/Time/SXTimeTrackClient.h"

#include "Common/Model/Playing/SXClickTable.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

ZK_DESCRIBE(SXTimeTrackClient);

namespace {

/// Sums of beat lengths may fall so little short of the next bar position's start.
constexpr double lineTolerance = 0.0001;

// Needs a table in the play segment, where publishClickTable() puts it.
SXClickTable getClickTable(const SXTimeTrack& timeTrack) {
    return SXClickTable(*timeTrack.getClickPlaySegment()->get().timeList);
}

int32_t getQuantaPerBeatAtTime(const SXTimeTrack& timeTrack, double time) {
    const std::vector<SXTimeTrack::BeatUnitChange>& changes = timeTrack.getBeatUnitChanges();
    // Searching from the second entry on keeps next - 1 valid for times before the first change.
    // With changes at 0 and 10, the times -1 and 9 get the first unit and 10 gets the second.
    // There must be at least one entry.
    const auto next = std::upper_bound(changes.begin() + 1, changes.end(), time,
                                       [](double value, const auto& change) { return value < change.time; });
    return (next - 1)->quantaPerBeat;
}

} // namespace

// -- Bar position

// Null without a time track, and after the map has changed.
SXBarTimeDefinition* SXTimeTrackClient::getValidBarDefinition() {
    // A stale bar position becomes null, so callers have a single case to test.
    if (!_timeTrack || _mapVersion != _timeTrack->getMapVersion())
        _barDefinition = nullptr;
    return _barDefinition;
}

// Keeps the bar position and its version together; callers must have made sure that there is a
// time track.
void SXTimeTrackClient::setBarDefinition(SXBarTimeDefinition* barDefinition) {
    _barDefinition = barDefinition;
    _mapVersion = _timeTrack->getMapVersion();
}

SXBarTimeDefinition* SXTimeTrackClient::getBarDefinition() {
    if (!getValidBarDefinition())
        setQuarterNotes(0);
    return _barDefinition;
}

void SXTimeTrackClient::setTime(double time) {
    const SXBarTimeDefinition* current = getValidBarDefinition();
    // The start belongs to the bar position, the next start does not. The first one also holds all
    // earlier times and the last one all later times. With starts at 0 and 8, the first holds -1
    // and 7.9, while 8 leads to a search.
    if (current && (time >= current->getExternalTime() || !current->hasPreviousBarPosition()) &&
        (current->isLastBarPosition() || time < current->getNextExternalTime()))
        return;
    if (_timeTrack)
        setBarDefinition(_timeTrack->getBarPositionForTime(time));
}

void SXTimeTrackClient::setQuarterNotes(double quarterNotes) {
    const SXBarTimeDefinition* current = getValidBarDefinition();
    if (current && (quarterNotes >= current->getStartQuarterNotes() || !current->hasPreviousBarPosition()) &&
        (current->isLastBarPosition() || quarterNotes < current->getNextStartQuarterNotes()))
        return;
    if (_timeTrack)
        setBarDefinition(_timeTrack->getBarPositionForQuarterNotes(quarterNotes));
}

double SXTimeTrackClient::getTempoAtTime(double time) {
    setTime(time);
    // After setTime() the bar position is null only if there is no time track.
    return _barDefinition ? _barDefinition->getTempo() : 0;
}

double SXTimeTrackClient::getExactQuarterNotesForTime(double time) {
    setTime(time);
    return _barDefinition ? _barDefinition->getExactQuarterNotesForTime(time) : 0;
}

double SXTimeTrackClient::getTimeForQuarterNotes(double quarterNotes) {
    setQuarterNotes(quarterNotes);
    return _barDefinition ? _barDefinition->getTimeForQuarterNotes(quarterNotes) : 0;
}

int32_t SXTimeTrackClient::getQuantaForTime(double time, int32_t gridQuanta) {
    setTime(time);
    return _barDefinition ? _barDefinition->getQuantaForTime(time, gridQuanta) : 0;
}

// -- Walks

// Goes on to the next bar position when that begins at the time.
bool SXTimeTrackClient::enterNextBarPosition(double time) {
    SXBarTimeDefinition* next = _barDefinition->getNextBarPosition();
    // The tolerance favours going on: if the next one starts at 8, a sum of 7.99995 enters it,
    // while 7.9998 does not.
    if (!next || time + lineTolerance < next->getExternalTime())
        return false;
    setBarDefinition(next);
    return true;
}

SXBeat SXTimeTrackClient::getFirstBeatAtTime(double time) {
    setTime(time);
    return _beat = _barDefinition ? _barDefinition->getBeatStartForTime(time) : SXBeat();
}

SXBeat SXTimeTrackClient::getNextBeat() {
    // When the map changes during a walk, the walk starts over at time 0, because the old beat
    // means nothing in the new map.
    if (!getValidBarDefinition())
        return getFirstBeatAtTime(0);
    _beat = _barDefinition->getBeatAfter(_beat);
    // Takes the exact start instead of the sum, so that rounding errors do not pile up from one
    // bar position to the next.
    if (enterNextBarPosition(_beat.time))
        _beat = {.time = _barDefinition->getExternalTime(), .index = 0};
    return _beat;
}

SXClick SXTimeTrackClient::getClickAtIndex(int32_t index) {
    // Fetched anew at each call: the walk keeps only the index and reads whatever table is
    // published now.
    const SXClickTable table = getClickTable(*_timeTrack);
    const double time = table.getTime(index);
    return _click = {.time = time,
                     .beatInBar = table.getBeatInBar(index),
                     .index = index,
                     .quantaPerBeat = getQuantaPerBeatAtTime(*_timeTrack, time)};
}

SXClick SXTimeTrackClient::getFirstClickAtTime(double time) {
    return _timeTrack ? getClickAtIndex(getClickTable(*_timeTrack).findIndex(time)) : SXClick();
}

SXClick SXTimeTrackClient::getNextClick() {
    // Added in 64 bits and then limited, so the highest index repeats instead of overflowing.
    return _timeTrack ? getClickAtIndex(ZKSaturate<int32_t>(int64_t{_click.index} + 1)) : SXClick();
}

SXBar SXTimeTrackClient::getFirstBarAtTime(double time) {
    setTime(time);
    if (!_barDefinition)
        return SXBar();
    _bar = _barDefinition->getBarStartAtOrBefore(time);
    // The bar position counts from its own start: its bar 2 becomes bar 10 of the map if it starts
    // at bar 8.
    _bar.number += _barDefinition->getStartBar();
    return _bar;
}

SXBar SXTimeTrackClient::getNextBar() {
    if (!getValidBarDefinition())
        return getFirstBarAtTime(0);
    // Worked out before enterNextBarPosition() replaces the bar position, since the length of the
    // bar that ends here is needed.
    const double time = _bar.startTime + _barDefinition->getSecondsPerBar();
    const int32_t number = _bar.number + 1;
    // Entering the next bar position takes time and number from there. Otherwise only bar 0 is
    // marked as a first bar: a walk that begins before the map comes through -2 and -1 to the
    // first start.
    if (enterNextBarPosition(time))
        _bar = {.startTime = _barDefinition->getExternalTime(),
                .number = _barDefinition->getStartBar(),
                .isFirstOfBarPosition = true};
    else
        _bar = {.startTime = time, .number = number, .isFirstOfBarPosition = number == 0};
    return _bar;
}
