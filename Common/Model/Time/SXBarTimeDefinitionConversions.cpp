/*
 * Converts between seconds and bars, beats, quanta and quarter notes for one bar position. A
 * conversion first takes the time relative to the start, and then uses either the individual
 * sixteenths of the first bar or the regular lengths that updateLengths has prepared. Positions in
 * the whole map add the place of this bar position, which the time track brings up to date when
 * asked. Rounding is done on distances from the start, so times before it need branches of their
 * own.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

// Where a time lies in the bars, and when a musical position sounds. Before the start and after the individual beats
// the bars go on regularly.

namespace {

/// A time so little before a bar line belongs to the bar that begins there.
constexpr double barLineTolerance = 0.00001;

/// Times of beats that are sums of others may lie so far from them.
constexpr double beatTolerance = 0.0001;

} // namespace

// -- Neighbours

SXBarTimeDefinition* SXBarTimeDefinition::getNextBarPosition() const {
    return _timeTrack ? _timeTrack->getNeighbour(this, 1) : nullptr;
}

SXBarTimeDefinition* SXBarTimeDefinition::getPreviousBarPosition() const {
    return _timeTrack ? _timeTrack->getNeighbour(this, -1) : nullptr;
}

bool SXBarTimeDefinition::isOnlyBarPosition() const { return !hasNextBarPosition() && !hasPreviousBarPosition(); }

const SXBarTimeDefinition::Place& SXBarTimeDefinition::getPlace() const {
    // The stored place may be out of date after a change elsewhere in the track, so read it
    // through here and not from the member.
    if (_timeTrack)
        _timeTrack->updatePlaces();
    return _place;
}

int32_t SXBarTimeDefinition::getStartQuanta() const { return getPlace().startQuanta; }

int32_t SXBarTimeDefinition::getStartBar() const { return getPlace().startBar; }

double SXBarTimeDefinition::getStartQuarterNotes() const { return getPlace().startQuarterNotes; }

double SXBarTimeDefinition::getNextStartQuarterNotes() const {
    const SXBarTimeDefinition* next = getNextBarPosition();
    return next ? next->getStartQuarterNotes() : -1;
}

double SXBarTimeDefinition::getNextExternalTime() const {
    const SXBarTimeDefinition* next = getNextBarPosition();
    // The -1 stands for no next bar position and must be tested for before it is used as a time.
    return next ? next->_externalTime : -1;
}

int32_t SXBarTimeDefinition::getBarCount() const {
    const SXBarTimeDefinition* next = getNextBarPosition();
    return next ? countBarsUntil(next->_externalTime) : 0;
}

// A bar that is cut short counts as one: no two bar positions have the same place.
int32_t SXBarTimeDefinition::countBarsUntil(double time) const {
    // Half a beat is allowed for: with bars of 2 seconds and beats of 0.5, 7.8 seconds make 4
    // bars, but 7.7 make 3.
    return std::max(ZKTruncate((time - _externalTime + 0.5 * getSecondsPerBeat()) / getSecondsPerBar()), 1);
}

// -- Grids

int32_t SXBarTimeDefinition::getBeatGroupingQuanta() const {
    // Beats go in threes for 6, 9 or 12 of them, but in a bar of just three each stands alone.
    const bool isGrouped = _signatureNum % 3 == 0 && _signatureNum != 3;
    return getQuantaPerBeat() * (isGrouped ? 3 : 1);
}

bool SXBarTimeDefinition::isGroupingQuanta(int32_t quanta) const {
    // Unlike the beat grouping above, a numerator of 3 counts here: three beats of 3/4 divide into
    // single beats. With triplets a single beat divides into three as well.
    return (_signatureNum % 3 == 0 && quanta == getQuantaPerBeat() * 3) || (_triplets && quanta == getQuantaPerBeat());
}

int32_t SXBarTimeDefinition::getSubquantaForQuanta(int32_t quanta) const {
    // In 6/8 three eighths go to one eighth, and without triplets that goes on to a sixteenth. One
    // quantum would give 0, which is no grid, so 1 is returned for it.
    const int32_t subquanta = quanta / (isGroupingQuanta(quanta) ? 3 : 2);
    if (subquanta != 0)
        return subquanta;
    ZKLog("SXBarTimeDefinition::getSubquantaForQuanta QUANTA TOO SMALL!");
    return 1;
}

// -- Individual beats

bool SXBarTimeDefinition::isWithinIndividualBeats(double seconds) const {
    return hasIndividualBeats() && seconds >= 0 && seconds < getSecondsPerBar();
}

// The last one that begins a sixteenth note and does not lie after the time.
size_t SXBarTimeDefinition::findSixteenth(double seconds) const {
    // The first and the last entry are left out of the search, so the result always has an entry
    // after it; this needs two entries at least. For 0, 0.1, 0.25, 0.4 and a time of 0.2, the
    // first greater entry is 0.25, and the result is index 1.
    const auto next = std::upper_bound(_sixteenths.begin() + 1, _sixteenths.end() - 1, seconds);
    return static_cast<size_t>(next - _sixteenths.begin() - 1);
}

double SXBarTimeDefinition::getQuarterNotesForSeconds(double seconds) const {
    if (!isWithinIndividualBeats(seconds))
        return seconds * getQuarterNotesPerSecond();
    const size_t index = findSixteenth(seconds);
    const double start = _sixteenths[index];
    // Goes evenly through the sixteenth: halfway between entries 1 and 2 gives 1.5.
    const double sixteenths = static_cast<double>(index) + (seconds - start) / (_sixteenths[index + 1] - start);
    // The list also holds the end of the bar, so 17 entries make 16 sixteenths. In 4/4, 1.5 of
    // them are 1.5 / 16 * 4 = 0.375 quarter notes.
    return sixteenths / static_cast<double>(_sixteenths.size() - 1) * getQuarterNotesPerBar();
}

double SXBarTimeDefinition::getSecondsForQuarterNotes(double quarterNotes) const {
    const double sixteenths = quarterNotes * 4;
    // The negated comparison also sends a value that is no number the regular way, before it could
    // become an index. From the last entry on there is no following one to go towards.
    if (!hasIndividualBeats() || !(sixteenths > 0) || sixteenths >= static_cast<double>(_sixteenths.size() - 1))
        return quarterNotes * getSecondsPerQuarterNote();
    const auto index = static_cast<size_t>(sixteenths);
    const double start = _sixteenths[index];
    return start + (sixteenths - static_cast<double>(index)) * (_sixteenths[index + 1] - start);
}

int32_t SXBarTimeDefinition::findIndividualBeat(double seconds) const {
    // Divides whole numbers: with quarter beats, sixteenth 6 lies in beat 1. Ask
    // hasIndividualBeatAt first, as beats shorter than a sixteenth would make the divisor 0.
    return static_cast<int32_t>(findSixteenth(seconds)) / getSixteenthsPerBeat();
}

// How much longer than usual the sixteenth note at the time is.
double SXBarTimeDefinition::getStretchAtTime(double time) const {
    const double seconds = time - _externalTime;
    if (!isWithinIndividualBeats(seconds))
        return 1;
    const size_t index = findSixteenth(seconds);
    const double usualLength = getSecondsPerBar() / static_cast<double>(_sixteenths.size() - 1);
    // In a bar of 2 seconds with 16 sixteenths the usual length is 0.125. One that lasts 0.15
    // gives 1.2, at which a tempo of 120 reads as 100.
    return (_sixteenths[index + 1] - _sixteenths[index]) / usualLength;
}

double SXBarTimeDefinition::getTempoAtTime(double time) const { return _tempo / getStretchAtTime(time); }

double SXBarTimeDefinition::getSecondsPerQuarterNoteAtTime(double time) const {
    return getSecondsPerQuarterNote() * getStretchAtTime(time);
}

// Beats shorter than a sixteenth have none.
bool SXBarTimeDefinition::hasIndividualBeatAt(double seconds) const {
    // The limit is the last entry and not the regular bar length, so the time lies within a listed
    // sixteenth.
    return hasIndividualBeats() && getSixteenthsPerBeat() > 0 && seconds >= 0 && seconds < _sixteenths.back();
}

double SXBarTimeDefinition::getLongestBeatDuration() const {
    double longest = getSecondsPerBeat();
    // A step is one beat: with quarter beats, entries 4 and 0 are compared, then 8 and 4. Without
    // individual beats the regular length remains, and the result is never below it.
    const auto step = static_cast<size_t>(getSixteenthsPerBeat());
    if (step > 0)
        for (size_t index = step; index < _sixteenths.size(); index += step)
            longest = std::max(longest, _sixteenths[index] - _sixteenths[index - step]);
    return longest;
}

// -- Quanta and quarter notes

int32_t SXBarTimeDefinition::getQuantaForTime(double time, int32_t gridQuanta) const {
    // At least 1, since the grid is a divisor below.
    const int64_t grid = std::max(gridQuanta, 1);
    const double seconds = time - _externalTime;
    // Worked out as a distance without sign, so that rounding is the same on both sides of the
    // start.
    const double quanta = seconds < 0 ? -seconds * getQuantaPerSecond()
                          : isWithinIndividualBeats(seconds)
                              ? getQuarterNotesForSeconds(seconds) * SXQuantaPerQuarterNote
                              : seconds * getQuantaPerSecond();
    // Half a grid step goes away from the start.
    const int64_t onGrid = (2 * int64_t{ZKTruncate(quanta + 0.5)} + grid) / (2 * grid) * grid;
    // The sign returns after rounding: on a grid of 24, 36 quanta become (72 + 24) / 48 * 24 = 48,
    // and -36 become -48. The sum is limited to what 32 bits hold.
    return ZKSaturate<int32_t>(getStartQuanta() + (seconds < 0 ? -onGrid : onGrid));
}

double SXBarTimeDefinition::getExactQuarterNotesForTime(double time) const {
    return getStartQuarterNotes() + getQuarterNotesForSeconds(time - _externalTime);
}

double SXBarTimeDefinition::getTimeForQuarterNotes(double quarterNotes) const {
    // The place in the map is taken off first, because the individual beats count from this start.
    return _externalTime + getSecondsForQuarterNotes(quarterNotes - getStartQuarterNotes());
}

// -- Beats and bars

double SXBarTimeDefinition::getTimeForBeat(int32_t beat) const {
    const int64_t index = int64_t{beat} * getSixteenthsPerBeat();
    // The last entry is allowed, too: beat 4 of a 4/4 bar is entry 16, the end of the bar. Beats
    // after it are regular.
    if (hasIndividualBeats() && getSixteenthsPerBeat() > 0 && beat >= 0 && index < std::ssize(_sixteenths))
        return _externalTime + _sixteenths[static_cast<size_t>(index)];
    return _externalTime + beat * getSecondsPerBeat();
}

SXBarTimeDefinition::BarAndBeat SXBarTimeDefinition::getBarAndBeatForTime(double time) const {
    const double seconds = time - _externalTime;
    // With bars of 2 seconds, 1.999995 already belongs to bar 1. Before the start the tolerance is
    // taken off the distance, so exactly -2 seconds is bar -1 and not -2.
    const int32_t bar = seconds >= 0 ? ZKTruncate((seconds + barLineTolerance) / getSecondsPerBar())
                                     : -1 - ZKTruncate((-seconds - barLineTolerance) / getSecondsPerBar());
    return {.bar = bar, .beat = ZKTruncate((seconds - bar * getSecondsPerBar()) / getSecondsPerBeat())};
}

SXBeat SXBarTimeDefinition::getBeatStartForTime(double time) const {
    const double seconds = time - _externalTime;
    if (seconds < 0) {
        // Truncation goes towards the start, hence the extra -1: with beats of 0.5 seconds, -0.7
        // gives beat -2, which begins at -1.0.
        const int32_t beat = -1 - ZKTruncate(-seconds / getSecondsPerBeat());
        // In 4/4 beat -1 has index 3 and beat -2 has index 2. The outer remainder turns the 4 that
        // beat -4 would give into 0.
        const int32_t beatInBar = (_signatureNum - -beat % _signatureNum) % _signatureNum;
        return {.time = _externalTime + beat * getSecondsPerBeat(), .index = beatInBar};
    }
    const int32_t beat =
        hasIndividualBeatAt(seconds) ? findIndividualBeat(seconds) : ZKTruncate(seconds / getSecondsPerBeat());
    return {.time = getTimeForBeat(beat), .index = beat % _signatureNum};
}

SXBeat SXBarTimeDefinition::getBeatAfter(const SXBeat& beat) const {
    // A time a little too small would be found in the beat before, and the beat after that would
    // be the given one again.
    const double seconds = beat.time - _externalTime + beatTolerance;
    const double nextTime = hasIndividualBeatAt(seconds) ? getTimeForBeat(findIndividualBeat(seconds) + 1)
                                                         : beat.time + getSecondsPerBeat();
    return {.time = nextTime, .index = (beat.index + 1) % _signatureNum};
}

SXBeat SXBarTimeDefinition::getNearestBeatTime(double time) const {
    const double seconds = time - _externalTime;
    if (hasIndividualBeatAt(seconds)) {
        const int32_t beat = findIndividualBeat(seconds);
        // At equal distance the earlier beat is kept.
        const bool isNextNearer = getTimeForBeat(beat + 1) - time < time - getTimeForBeat(beat);
        const int32_t nearestBeat = isNextNearer ? beat + 1 : beat;
        return {.time = getTimeForBeat(nearestBeat), .index = nearestBeat};
    }
    // Half a beat goes away from the start.
    const int32_t beat = seconds < 0 ? -ZKTruncate(0.5 - seconds / getSecondsPerBeat())
                                     : ZKTruncate(0.5 + seconds / getSecondsPerBeat());
    // With beats of 0.5 seconds, 0.25 gives beat 1 and -0.25 gives beat -1.
    return {.time = _externalTime + beat * getSecondsPerBeat(), .index = beat};
}

SXBar SXBarTimeDefinition::getBarStartAtOrBefore(double time) const {
    const double bars = (time - _externalTime) / getSecondsPerBar();
    // Half a bar before the start truncates to 0, so the extra -1 is needed to reach the bar that
    // holds it.
    const int32_t bar = bars >= 0 ? ZKTruncate(bars) : -1 - ZKTruncate(-bars);
    return {.startTime = _externalTime + bar * getSecondsPerBar(), .number = bar, .isFirstOfBarPosition = bar == 0};
}
