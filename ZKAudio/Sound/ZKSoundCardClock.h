#pragma once

#include <limits>

/// Tells when a card had its buffers ready. It takes its samples evenly, while the thread that fetches them is woken
/// late now and then: so the earliest moments are right, and what lies between them goes on evenly.
class ZKSoundCardClock {
public:
    /// After frames were lost.
    void restart() { *this = {}; }
    /// For each buffer, when its thread was woken, in seconds.
    double getTimeOfBuffer(double wakeTime, double duration);

private:
    static constexpr double never = std::numeric_limits<double>::infinity();

    double _time = 0;               ///< of the last buffer
    double _latestLateness = never; ///< the smallest one of the last seconds, as is the next
    double _formerLateness = never; ///< of as many seconds before
    double _span = 0;
};
