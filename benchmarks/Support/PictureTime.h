#pragma once

#include <ctime>

/// What a screen that shows 60 pictures a second leaves for each: the peer of whatever follows the pointer.
inline void spendTimeOfOnePicture() {
    const auto getProcessorTime = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
    };
    for (const double end = getProcessorTime() + 1 / 60.0; getProcessorTime() < end;)
        continue;
}
