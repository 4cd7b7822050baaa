/*
 * Turns moments of a recording into moments of the phrase and back, along a line of straight
 * stretches whose corners are in _places. The constructor for many places keeps both ends and the
 * corners that addCorners finds, then straighten sets nearly recorded stretches to speed 1. Both
 * conversions share convert, which takes its direction from member pointers and needs _places to
 * rise in both times.
 */
#include "Common/Model/Time/SXTakeTimes.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double audibleDeviation = 0.01; // seconds

// The two source times must differ. Speeds within a millionth of 1 become exactly 1, since
// isAsRecorded compares with ==.
double getSpeed(const SXTakeTimes::Place& first, const SXTakeTimes::Place& second) {
    constexpr double rounding = 1e-6;
    const double speed = (second.playTime - first.playTime) / (second.sourceTime - first.sourceTime);
    return std::abs(speed - 1) < rounding ? 1 : speed;
}

} // namespace

SXTakeTimes::SXTakeTimes(Place place, double speed) : _places{place, {place.sourceTime + 1, place.playTime + speed}} {}

SXTakeTimes::SXTakeTimes(std::vector<Place> places) : _places{places.front()} {
    addCorners(places, 0, places.size() - 1);
    straighten();
}

// The place that is farthest from the straight line is one, and so on to both sides of it.
void SXTakeTimes::addCorners(const std::vector<Place>& places, size_t first, size_t last) {
    const double speed = getSpeed(places[first], places[last]);
    size_t farthest = first;
    double greatestDeviation = audibleDeviation;
    for (size_t index = first + 1; index < last; ++index) {
        const double line = places[first].playTime + (places[index].sourceTime - places[first].sourceTime) * speed;
        const double deviation = std::abs(places[index].playTime - line);
        if (deviation <= greatestDeviation)
            continue;
        farthest = index;
        greatestDeviation = deviation;
    }
    // Each call adds only the end of its span, as the start is there already; so corners come in
    // order and once. Of (0, 0), (1, 1.5), (2, 2) the middle one lies 0.5 off the line and stays.
    if (farthest == first)
        return _places.push_back(places[last]);
    addCorners(places, first, farthest);
    addCorners(places, farthest, last);
}

// Goes from left to right, as each place is measured from the one before it, already corrected:
// after (0, 0), (10, 10.008) becomes (10, 10).
void SXTakeTimes::straighten() {
    for (size_t index = 1; index < _places.size(); ++index) {
        const Place& last = _places[index - 1];
        const double ownTime = last.playTime + _places[index].sourceTime - last.sourceTime;
        if (std::abs(_places[index].playTime - ownTime) <= audibleDeviation)
            _places[index].playTime = ownTime;
    }
}

double SXTakeTimes::getPlayTime(double sourceTime) const {
    return convert(sourceTime, &Place::sourceTime, &Place::playTime);
}

double SXTakeTimes::getSourceTime(double playTime) const {
    return convert(playTime, &Place::playTime, &Place::sourceTime);
}

// Before the first place and after the last one it is the speed of the longest stretch: a short one may tell little.
double SXTakeTimes::convert(double time, double Place::*from, double Place::*to) const {
    // Leaving both ends out of the search keeps second and the place before it valid for any time.
    auto second = std::ranges::upper_bound(_places.begin() + 1, _places.end() - 1, time, {}, from);
    const Place& near = time > _places.back().*from ? _places.back() : *(second - 1);
    // Only the slope comes from elsewhere; near stays the end place, so there is no jump. With (0,
    // 0), (10, 10), (12, 16), time 13 gives 16 + 1 = 17.
    if (time < _places.front().*from || time > _places.back().*from)
        second = _places.begin() + static_cast<std::ptrdiff_t>(findLongestStretch());
    const Place& first = *(second - 1);
    return near.*to + (time - near.*from) * (*second.*to - first.*to) / (*second.*from - first.*from);
}

size_t SXTakeTimes::findLongestStretch() const {
    size_t longest = 1;
    const auto getLength = [this](size_t index) { return _places[index].sourceTime - _places[index - 1].sourceTime; };
    for (size_t index = 2; index < _places.size(); ++index)
        if (getLength(index) > getLength(longest))
            longest = index;
    return longest;
}

SXTakeTimes::Stretch SXTakeTimes::getLongestStretch() const {
    const size_t index = findLongestStretch();
    return {_places[index - 1], getSpeed(_places[index - 1], _places[index])};
}
