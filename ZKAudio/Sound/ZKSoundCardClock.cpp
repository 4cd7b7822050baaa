#include "ZKAudio/Sound/ZKSoundCardClock.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Whoever plays along with another machine plays faster for a moment where the time goes on faster: that must not be
// heard. A card that was held up for long is not waited for.
double ZKSoundCardClock::getTimeOfBuffer(double wakeTime, double duration) {
    constexpr double spanLength = 2;
    constexpr double greatestStep = 0.001; // of the duration
    constexpr double greatestDelay = 0.05;
    if (_latestLateness == never)
        _time = wakeTime - duration;
    _time += duration;
    _span += duration;
    if (_span >= spanLength) {
        _formerLateness = std::exchange(_latestLateness, never);
        _span = 0;
    }
    _latestLateness = std::min(_latestLateness, wakeTime - _time);
    const double lateness = std::min(_latestLateness, _formerLateness);
    const bool isSettled = _formerLateness != never && std::abs(lateness) < greatestDelay;
    const double step = isSettled ? std::clamp(lateness, -greatestStep * duration, greatestStep * duration) : lateness;
    _time += step;
    _latestLateness -= step;
    _formerLateness -= step;
    return _time;
}
