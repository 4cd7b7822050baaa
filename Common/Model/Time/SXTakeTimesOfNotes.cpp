#include "Common/Model/Time/SXTakeTimes.h"
#include "Common/Model/Time/SXTimeTrack.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

// The notes of a sound tell when it is played. Some of them were moved by themselves, and many were quantized: that
// says nothing of the sound, and of several ways to play it the simplest one that explains most places is taken.

namespace {

using Place = SXTakeTimes::Place;
using Places = std::vector<Place>;

double takeMedian(std::vector<double> values) {
    const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}

constexpr double far = 0.2; // seconds: a note that was moved farther tells no more than one that was moved so much
constexpr double simplicity = 1.5; // few notes are easily explained in some way

double weigh(double offset, double most = far) {
    constexpr double inaudible = 0.015;
    return std::clamp(std::abs(offset) - inaudible, 0.0, most);
}

double sumOffsets(const SXTakeTimes& times, const Places& places, double most = far) {
    double sum = 0;
    for (const Place& place : places)
        sum += weigh(place.playTime - times.getPlayTime(place.sourceTime), most);
    return sum;
}

SXTakeTimes playAtSpeed(const Places& places, double speed) {
    std::vector<double> starts;
    for (const Place& place : places)
        starts.push_back(place.playTime - speed * place.sourceTime);
    if (starts.size() % 2 == 0)
        starts.push_back(starts.front()); // of two in the middle, that on the first note's side
    return {{0, takeMedian(starts)}, speed};
}

/// From one half of the sound to the other it counts little by how much notes were quantized.
SXTakeTimes playAtOneSpeed(const Places& places) {
    std::vector<double> speeds;
    for (size_t index = 0, half = places.size() / 2; index + half < places.size(); ++index) {
        const Place& later = places[index + half];
        speeds.push_back((later.playTime - places[index].playTime) / (later.sourceTime - places[index].sourceTime));
    }
    return playAtSpeed(places, takeMedian(speeds));
}

/// As it was recorded, unless another speed explains more. At the wrong speed notes lie the farther off the longer the
/// sound lasts: here each distance counts in full.
SXTakeTimes playAtOwnOrOneSpeed(const Places& places) {
    constexpr double anyDistance = std::numeric_limits<double>::max();
    const SXTakeTimes ownTimes = playAtSpeed(places, 1);
    const SXTakeTimes times = playAtOneSpeed(places);
    const double offsets = sumOffsets(times, places, anyDistance);
    return simplicity * offsets < sumOffsets(ownTimes, places, anyDistance) ? times : ownTimes;
}

/// As a sound of one tempo follows the bars of a phrase that changes its own. None where the beats don't go on: behind
/// a bar that is cut short some come again.
std::optional<SXTakeTimes> playInBeats(const Places& places, double sourceEnd, const SXTimeTrack& timeTrack) {
    constexpr double sixteenth = 0.25; // all bar lines lie on one
    constexpr double mostBeats = 1e5;  // many hours: a few short notes may tell of any speed
    Places beats = places;
    for (Place& place : beats)
        place.playTime = timeTrack.getQuarterNotesForTime(place.playTime);
    const SXTakeTimes beatTimes = playAtOneSpeed(beats);
    if (!(beatTimes.getLongestStretch().speed > 0))
        return {};
    const double start = std::floor(beatTimes.getPlayTime(places.front().sourceTime));
    const double end = beatTimes.getPlayTime(std::max(sourceEnd, places.back().sourceTime)) + sixteenth;
    Places corners;
    for (double beat = start; beat <= std::min(end, start + mostBeats); beat += sixteenth)
        corners.push_back({beatTimes.getSourceTime(beat), timeTrack.getTimeForQuarterNotes(beat)});
    return SXTakeTimes(corners);
}

double getDistanceFromLine(const Place& place, const Place& first, const Place& second) {
    const double speed = (second.playTime - first.playTime) / (second.sourceTime - first.sourceTime);
    return std::abs(place.playTime - first.playTime - speed * (place.sourceTime - first.sourceTime));
}

/// How far the places lie from where the two before them or the two behind them would have them: where the speed
/// changes, one of both is right.
double sumOwnOffsets(const Places& places) {
    double sum = 0;
    for (size_t index = 0; index < places.size(); ++index) {
        double offset = std::numeric_limits<double>::max();
        if (index >= 2)
            offset = getDistanceFromLine(places[index], places[index - 2], places[index - 1]);
        if (index + 2 < places.size())
            offset = std::min(offset, getDistanceFromLine(places[index], places[index + 1], places[index + 2]));
        sum += weigh(offset);
    }
    return sum;
}

} // namespace

SXTakeTimes SXTakeTimes::findForNotes(const std::vector<Place>& places, double sourceEnd,
                                      const SXTimeTrack* timeTrack) {
    if (places.size() < 2)
        return {places.empty() ? Place{0, 0} : places.front(), 1};
    SXTakeTimes times = playAtOwnOrOneSpeed(places);
    double offsets = sumOffsets(times, places);
    if (offsets == 0)
        return times;
    const auto takeIfBetter = [&](const SXTakeTimes& others, double otherOffsets) {
        if (simplicity * otherOffsets >= offsets)
            return;
        times = others;
        offsets = otherOffsets;
    };
    if (const auto beatTimes = timeTrack ? playInBeats(places, sourceEnd, *timeTrack) : std::nullopt)
        takeIfBetter(*beatTimes, sumOffsets(*beatTimes, places));
    takeIfBetter(SXTakeTimes(places), sumOwnOffsets(places));
    return times;
}
