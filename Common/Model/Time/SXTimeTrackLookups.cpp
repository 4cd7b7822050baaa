/*
 * Converts between times, quarter notes, quanta and bar numbers, and tells tempo and signature at
 * a moment. The searches use a list of stretches that runs parallel to the bar positions, so the
 * index of a stretch is also that of its bar position. A change cuts this list off at the changed
 * index and raises the map version; the next search fills it up again. Where the tempo is even,
 * the stretch alone is enough for a conversion, while individual beats and bar arithmetic need the
 * bar position.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>
#include <ranges>

// Where a moment lies in the map. The bar position that holds it does the arithmetic.

// -- Places

// Walks through the map change bar position after bar position: only what follows the change is found anew.
void SXTimeTrack::computePlaces() const {
    _knowsPlaces = true;
    // The stretch added at the end of each round makes one more place valid, which brings the loop
    // to its end.
    while (getValidPlaceCount() < _barPositions.getCount()) {
        SXBarTimeDefinition::Place place{.index = getValidPlaceCount()};
        SXBarTimeDefinition* barPosition = _barPositions[place.index];
        if (place.index > 0) {
            const SXBarTimeDefinition* previous = _barPositions[place.index - 1];
            // Each start builds on the one before: from bar 4 and quantum 64, with 16 quanta per
            // bar, 3 bars lead to bar 7 and quantum 112. The 64-bit count keeps the product from
            // overflowing before it is limited.
            const int64_t barCount = previous->countBarsUntil(barPosition->getExternalTime());
            place.startBar = ZKSaturate<int32_t>(previous->_place.startBar + barCount);
            place.startQuanta =
                ZKSaturate<int32_t>(previous->_place.startQuanta + barCount * previous->getQuantaPerBar());
            place.startQuarterNotes = SXGetQuarterNotesOfQuanta(place.startQuanta);
        }
        // Must be stored before the next round, which reads it as the previous place.
        barPosition->_place = place;
        // A rate of 0 marks individual beats, where one rate cannot describe the stretch; the
        // conversions below test for it.
        _stretches.push_back(
            {.startTime = barPosition->getExternalTime(),
             .startQuarterNotes = place.startQuarterNotes,
             .secondsPerQuarterNote = barPosition->hasIndividualBeats() ? 0 : barPosition->getSecondsPerQuarterNote()});
    }
}

void SXTimeTrack::invalidatePlacesFrom(int32_t index) {
    // Raised even if no place has to go, because clients and the list of beat unit changes compare
    // this number to notice a change.
    ++_mapVersion;
    _knowsPlaces = false;
    if (index < getValidPlaceCount())
        _stretches.erase(_stretches.begin() + index, _stretches.end());
}

// A place depends only on the bar positions before it, so those in front of the changed one stay
// valid.
void SXTimeTrack::barPositionDidChange(const SXBarTimeDefinition* barPosition) {
    invalidatePlacesFrom(barPosition->_place.index);
}

// What a bar position remembers of its index is right as long as it is found there.
int32_t SXTimeTrack::getIndexOfBarPosition(const SXBarTimeDefinition* barPosition) const {
    const auto isThere = [&] {
        const int32_t index = barPosition->_place.index;
        return index < _barPositions.getCount() && _barPositions[index] == barPosition;
    };
    if (isThere())
        return barPosition->_place.index;
    // Valid places already have the right index, so only those behind them are numbered. If the
    // bar position is still not found where it says, it is not in the map, and the answer is -1.
    for (int32_t index = getValidPlaceCount(); index < _barPositions.getCount(); ++index)
        _barPositions[index]->_place.index = index;
    return isThere() ? barPosition->_place.index : -1;
}

SXBarTimeDefinition* SXTimeTrack::getNeighbour(const SXBarTimeDefinition* barPosition, int32_t offset) const {
    const int32_t index = getIndexOfBarPosition(barPosition);
    const int32_t neighbour = index + offset;
    // The index needs its own test: an unknown bar position has -1, and an offset of 1 would turn
    // that into the first one.
    return index >= 0 && neighbour >= 0 && neighbour < _barPositions.getCount() ? _barPositions[neighbour] : nullptr;
}

// -- Bar positions

template <double SXTimeTrack::Stretch::*start>
const SXTimeTrack::Stretch& SXTimeTrack::findStretch(double value) const {
    // Must come before the search. The reference returned points into the list and holds only
    // until the map changes.
    updatePlaces();
    const auto isBefore = [](double first, const Stretch& stretch) { return first < stretch.*start; };
    // Finds the last stretch that starts at or before the value. Leaving out the first one gives
    // it everything earlier too: with starts at 0, 8 and 20, the values -3 and 7.9 find the first
    // stretch, 8 the second and 25 the third.
    return *(std::upper_bound(_stretches.begin() + 1, _stretches.end(), value, isBefore) - 1);
}

SXBarTimeDefinition* SXTimeTrack::getBarPositionOfStretch(const Stretch& stretch) const {
    // The index comes from the address, so the stretch must be the element of the list itself and
    // not a copy.
    return _barPositions[static_cast<int32_t>(&stretch - _stretches.data())];
}

SXBarTimeDefinition* SXTimeTrack::getBarPositionForTime(double time) const {
    return getBarPositionOfStretch(findStretch<&Stretch::startTime>(time));
}

SXBarTimeDefinition* SXTimeTrack::getBarPositionForQuarterNotes(double quarterNotes) const {
    // From 0 downwards this is the first bar position, even if a later one also starts at quarter
    // note 0.
    return quarterNotes <= 0 ? getFirstBarPosition()
                             : getBarPositionOfStretch(findStretch<&Stretch::startQuarterNotes>(quarterNotes));
}

SXBarTimeDefinition* SXTimeTrack::getBarPositionForBarIndex(int32_t bar) const {
    if (bar <= 0)
        return getFirstBarPosition();
    const auto later = std::views::iota(1, std::max(_barPositions.getCount(), 1));
    const auto getStartBar = [this](int32_t index) { return _barPositions[index]->getStartBar(); };
    // The view begins at 1, so the number of later bar positions that start at or before the bar
    // is also the index sought. With start bars 0, 4 and 7, bar 5 passes one of them and gives
    // index 1.
    return _barPositions[static_cast<int32_t>(std::ranges::upper_bound(later, bar, {}, getStartBar) - later.begin())];
}

SXBarTimeDefinition* SXTimeTrack::findBarPositionStartInRange(double start, double end) const {
    // Relies on the order of time: the first start that is not too early decides, as the others
    // lie even later. The end itself is outside the range.
    for (SXBarTimeDefinition* barPosition : _barPositions)
        if (barPosition->getExternalTime() >= start)
            return barPosition->getExternalTime() < end ? barPosition : nullptr;
    return nullptr;
}

// -- Conversions

double SXTimeTrack::getTimeForQuanta(int32_t quanta) const {
    return getTimeForQuarterNotes(SXGetQuarterNotesOfQuanta(quanta));
}

double SXTimeTrack::getTimeForQuarterNotes(double quarterNotes) const {
    const Stretch& stretch = findStretch<&Stretch::startQuarterNotes>(quarterNotes);
    if (stretch.secondsPerQuarterNote == 0)
        return getBarPositionOfStretch(stretch)->getTimeForQuarterNotes(quarterNotes);
    // From 10 seconds and quarter note 16, at 0.5 seconds each, quarter note 20 lies at 12
    // seconds. Values before the first start are reckoned backwards in the same way.
    return stretch.startTime + (quarterNotes - stretch.startQuarterNotes) * stretch.secondsPerQuarterNote;
}

double SXTimeTrack::getQuarterNotesForTime(double time) const {
    const Stretch& stretch = findStretch<&Stretch::startTime>(time);
    // This test also keeps the division below from meeting a rate of 0.
    if (stretch.secondsPerQuarterNote == 0)
        return getBarPositionOfStretch(stretch)->getExactQuarterNotesForTime(time);
    return stretch.startQuarterNotes + (time - stretch.startTime) / stretch.secondsPerQuarterNote;
}

int32_t SXTimeTrack::getQuantaForTime(double time, int32_t gridQuanta, double* gridTime) const {
    const SXBarTimeDefinition* barPosition = getBarPositionForTime(time);
    const int32_t quanta = barPosition->getQuantaForTime(time, gridQuanta);
    // Gives the time of the rounded position, not the one passed in; null if the caller does not
    // need it. The same bar position reckons it, even if rounding has reached its end.
    if (gridTime)
        *gridTime = barPosition->getTimeForQuarterNotes(SXGetQuarterNotesOfQuanta(quanta));
    return quanta;
}

int32_t SXTimeTrack::getQuantaForTimeAdaptingGrid(double time, int32_t gridQuanta, bool adapt, double* gridTime) const {
    const SXBarTimeDefinition* barPosition = getBarPositionForTime(time);
    const int32_t quantaPerBeat = barPosition->getQuantaPerBeat();
    // A grid coarser than the beat stays only if it divides the bar. With 12 quanta per bar and 4
    // per beat, a grid of 8 becomes 4, while 6 stays.
    if (adapt && gridQuanta > quantaPerBeat && barPosition->getQuantaPerBar() % gridQuanta != 0)
        gridQuanta = quantaPerBeat;
    return getQuantaForTime(time, gridQuanta, gridTime);
}

// -- Beats and bars

namespace {

int32_t roundDown(int64_t quanta, int32_t step) {
    // In C++ the remainder of a negative number is negative or zero, so a step is added to round
    // towards the earlier line: with a step of 4, 5 becomes 4 and -5 becomes -8.
    const int64_t remainder = quanta % step;
    return ZKSaturate<int32_t>(quanta - (remainder < 0 ? remainder + step : remainder));
}

// The next bar position begins with a beat and a bar line, which may come before those of this one end.
double getNearer(double time, double lineTime, const SXBarTimeDefinition* next) {
    // At equal distance the next start wins. For a time of 8.4, a line at 9 and a next start at
    // 8.5, the answer is 8.5.
    if (next && std::abs(next->getExternalTime() - time) <= std::abs(lineTime - time))
        return next->getExternalTime();
    return lineTime;
}

} // namespace

double SXTimeTrack::getNearestBeatTime(double time) const {
    const SXBarTimeDefinition* barPosition = getBarPositionForTime(time);
    return getNearer(time, barPosition->getNearestBeatTime(time).time, barPosition->getNextBarPosition());
}

double SXTimeTrack::getNearestBarTime(double time) const {
    const SXBarTimeDefinition* barPosition = getBarPositionForTime(time);
    // Looking half a bar ahead turns the line before into the nearest one: with bars of 2 seconds
    // from 0, 3.2 becomes 4.2 and finds 4, while 2.8 becomes 3.8 and finds 2.
    const SXBar bar = barPosition->getBarStartAtOrBefore(time + 0.5 * barPosition->getSecondsPerBar());
    return getNearer(time, bar.startTime, barPosition->getNextBarPosition());
}

int32_t SXTimeTrack::getBarIndexForTime(double time) const {
    const SXBarTimeDefinition* barPosition = getBarPositionForTime(time);
    // Only the first bar position can be given a time before its own start; the bars there are
    // counted backwards.
    const int32_t bar = time < barPosition->getExternalTime() ? barPosition->getBarStartAtOrBefore(time).number
                                                              : barPosition->getBarAndBeatForTime(time).bar;
    return ZKSaturate<int32_t>(int64_t{barPosition->getStartBar()} + bar);
}

namespace {

/// What lies nearer to the next bar line than a tick stands on it. The last tick itself may be a little late.
bool standsOnLine(const SXBarTimeDefinition* barPosition, int64_t quantaUntilLine) {
    // With 4 quanta per tick, 2 or fewer before the line count as on it; with 1 quantum per tick,
    // only 0 does. Negative distances, past the line, count too.
    return quantaUntilLine < std::max(barPosition->getQuantaPerTick() - 1, 1);
}

SXBarTimeDefinition* getShownBarPosition(SXBarTimeDefinition* barPosition, double time) {
    SXBarTimeDefinition* next = barPosition->getNextBarPosition();
    if (!next)
        return barPosition;
    // The distance is measured at the tempo of this moment and rounded to whole quanta before the
    // comparison.
    const double quarterNotes = (next->getExternalTime() - time) / barPosition->getSecondsPerQuarterNoteAtTime(time);
    return standsOnLine(barPosition, ZKTruncate(quarterNotes * SXQuantaPerQuarterNote + 0.5)) ? next : barPosition;
}

} // namespace

SXBarTimeDefinition* SXTimeTrack::getShownBarPositionForTime(double time) const {
    return getShownBarPosition(getBarPositionForTime(time), time);
}

SXDisplayPosition SXTimeTrack::getBarBeatSubBeatTickForTime(double time) const {
    return getBarBeatSubBeatTickForTime(getBarPositionForTime(time), time);
}

// The first bar line lies on the attack of the first note, which has begun to rise before: a song that stands there
// stands at its start. Soft attacks take up to a 32nd.
SXDisplayPosition SXTimeTrack::getBarBeatSubBeatTickForTime(SXBarTimeDefinition* barPosition, double time) {
    constexpr double thirtySecond = SXQuantaPerQuarterNote / 8.0;
    barPosition = getShownBarPosition(barPosition, time);
    // An eighth of a quarter note, but at least 0.03 seconds: 0.0625 at a tempo of 120, and 0.03
    // at 300, where it would be 0.025.
    const double longestRise = std::max(0.03, thirtySecond / barPosition->getQuantaPerSecond());
    const double distance = time - barPosition->getExternalTime();
    // At 120, a time 0.05 seconds before the start thus counts as the start, while one 0.1 seconds
    // before it stays negative and shows an earlier bar.
    const double seconds = distance < 0 && distance > -longestRise ? 0 : distance;
    // Behind the start the bar position converts the time; at or before it the tempo alone does,
    // giving quanta from 0 downwards.
    int32_t quanta = seconds > 0 ? barPosition->getQuantaForTime(time) - barPosition->getStartQuanta()
                                 : ZKTruncate(seconds * barPosition->getQuantaPerSecond() + 0.5);
    // Reckoned in 64 bits, because adding a bar near the upper limit would overflow.
    const int64_t nextBar = int64_t{roundDown(quanta, barPosition->getQuantaPerBar())} + barPosition->getQuantaPerBar();
    // Lifts a position just before the line onto it, so that the next bar is shown instead of the
    // last tick of this one.
    if (standsOnLine(barPosition, nextBar - quanta))
        quanta = ZKSaturate<int32_t>(nextBar);
    // Rounded again, since the step above may have moved the position into the next bar. The
    // result is a multiple of the bar length, so the division below is exact before the start as
    // well.
    const int32_t barStart = roundDown(quanta, barPosition->getQuantaPerBar());
    const int32_t bar = barPosition->getStartBar() + barStart / barPosition->getQuantaPerBar();
    const int32_t quantaInBar = quanta - barStart;
    const int32_t quantaInBeat = quantaInBar % barPosition->getQuantaPerBeat();
    // There is no bar 0 on display: bar 0 is shown as 1, and -1 stays -1. Beats and sub-beats
    // count from 1, ticks from 0. With 16 quanta per bar, 4 per beat, 2 per sub-beat and 1 per
    // tick, quantum 23 from bar 0 is bar 2, beat 2, sub-beat 2, tick 1.
    return {.bar = bar >= 0 ? bar + 1 : bar,
            .beat = quantaInBar / barPosition->getQuantaPerBeat() + 1,
            .subBeat = quantaInBeat / barPosition->getQuantaPerSubBeat() + 1,
            .tick = quantaInBeat % barPosition->getQuantaPerSubBeat() / barPosition->getQuantaPerTick()};
}

double SXTimeTrack::getTimeForBarBeatSubBeatTick(const SXDisplayPosition& position) const {
    // Undoes the numbering of the display: 1 becomes 0, while 0 and negative numbers stay as they
    // are.
    const auto countFromZero = [](int32_t number) { return number > 0 ? number - 1 : number; };
    const int32_t bar = countFromZero(position.bar);
    const SXBarTimeDefinition* barPosition = getBarPositionForBarIndex(bar);
    // Counted from the start of the bar position that holds the bar, with products in 64 bits so
    // that large numbers do not overflow.
    const int64_t quanta = int64_t{barPosition->getQuantaPerBar()} * (bar - barPosition->getStartBar()) +
                           int64_t{barPosition->getQuantaPerBeat()} * countFromZero(position.beat) +
                           int64_t{barPosition->getQuantaPerSubBeat()} * countFromZero(position.subBeat) +
                           int64_t{barPosition->getQuantaPerTick()} * position.tick;
    const double quarterNotes = static_cast<double>(quanta) / SXQuantaPerQuarterNote;
    return barPosition->getTimeForQuarterNotes(barPosition->getStartQuarterNotes() + quarterNotes);
}

// The time follows the tempo alone: bar lines know no individual beats.
double SXTimeTrack::getTimeOfBarAtOrBeforeQuanta(int32_t* quanta) const {
    const SXBarTimeDefinition* barPosition = getBarPositionForQuarterNotes(SXGetQuarterNotesOfQuanta(*quanta));
    const int32_t start = barPosition->getStartQuanta();
    // Bar lines are counted from the start of the bar position, not from 0: with a start at 10 and
    // 8 quanta per bar, 21 is 11 behind it, goes down to 8 and comes out as 18. The caller's value
    // is replaced by that line.
    const int32_t quantaSinceStart = roundDown(int64_t{*quanta} - start, barPosition->getQuantaPerBar());
    *quanta = ZKSaturate<int32_t>(int64_t{start} + quantaSinceStart);
    return barPosition->getExternalTime() + quantaSinceStart * barPosition->getSecondsPerQuantum();
}

double SXTimeTrack::getTimeOfBarAtOrAfterQuanta(int32_t* quanta) const {
    const SXBarTimeDefinition* barPosition = getBarPositionForQuarterNotes(SXGetQuarterNotesOfQuanta(*quanta));
    const int32_t start = barPosition->getStartQuanta();
    // Rounds up by rounding the negated distance down: with a start at 10 and 8 quanta per bar, 21
    // gives -11, then -16, and the line at 26. A value that is already on a line stays there.
    const int64_t quantaSinceStart = -int64_t{roundDown(int64_t{start} - *quanta, barPosition->getQuantaPerBar())};
    *quanta = ZKSaturate<int32_t>(start + quantaSinceStart);
    return barPosition->getExternalTime() + static_cast<double>(quantaSinceStart) * barPosition->getSecondsPerQuantum();
}

// -- Tempo and signature

double SXTimeTrack::getTempoAtTime(double time) const { return getBarPositionForTime(time)->getTempoAtTime(time); }

double SXTimeTrack::getTempoAtQuanta(int32_t quanta) const { return getTempoAtTime(getTimeForQuanta(quanta)); }

SXSignatureAndTempo SXTimeTrack::getSignatureAndTempoAtQuanta(int32_t quanta) const {
    // One time serves both the search and the tempo, so signature and tempo come from the same bar
    // position.
    const double time = getTimeForQuanta(quanta);
    const SXBarTimeDefinition* barPosition = getBarPositionForTime(time);
    return {.signatureNum = barPosition->getSignatureNum(),
            .signatureDenom = barPosition->getSignatureDenom(),
            .triplets = barPosition->getTriplets(),
            .tempo = barPosition->getTempoAtTime(time)};
}

double SXTimeTrack::getSecondsPerBarAtTime(double time) const {
    return getBarPositionForTime(time)->getSecondsPerBar();
}

int32_t SXTimeTrack::getQuantaPerBarAtTime(double time) const { return getBarPositionForTime(time)->getQuantaPerBar(); }

double SXTimeTrack::getAverageSecondsPerBeat() const {
    double sum = 0;
    for (const SXBarTimeDefinition* barPosition : _barPositions)
        sum += barPosition->getSecondsPerBeat();
    // Each bar position counts once, however long it lasts: beats of 0.5 and 1 second average
    // 0.75.
    return sum / _barPositions.getCount();
}

double SXTimeTrack::getLongestBeatDuration() const {
    double longest = 0;
    for (const SXBarTimeDefinition* barPosition : _barPositions)
        longest = std::max(longest, barPosition->getLongestBeatDuration());
    return longest;
}
