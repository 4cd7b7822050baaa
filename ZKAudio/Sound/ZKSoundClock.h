#pragma once

#include "Platform/Clock.h"

#include <algorithm>

/// Lets time pass as loudspeakers do that take one buffer after the other, where there are none.
class ZKSoundClock {
public:
    /// Returns when the sound has been played that follows the last one. A sleep may be too long or too short: the next
    /// one makes up for it.
    void waitForSound(double duration) {
        constexpr double greatestDelay = 0.1; // the machine may have slept, too
        const double now = platform::monotonicSeconds();
        _endTime = std::max(_endTime, now - greatestDelay) + duration;
        if (_endTime > now)
            platform::sleepFor(platform::Milliseconds(static_cast<int64_t>((_endTime - now) * 1000)));
    }

    /// In seconds, less than 0 for who comes late.
    double getTimeUntilNextSound() const { return _endTime - platform::monotonicSeconds(); }

private:
    double _endTime = platform::monotonicSeconds(); ///< of the last sound
};
