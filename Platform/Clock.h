#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

namespace platform {

using Milliseconds = std::chrono::milliseconds;

/// A time-out that never comes.
inline constexpr Milliseconds forever = Milliseconds::max();

/// Seconds since an arbitrary start; never goes back. Allowed on the audio thread.
double monotonicSeconds() noexcept;

/// Gives up the rest of the time slice when the duration is 0.
void sleepFor(Milliseconds duration) noexcept;

/// Seconds since 1 January 1970, UTC.
int64_t currentTime() noexcept;

/// A moment as the user's calendar and clock show it.
struct LocalTime {
    int year = 1970;
    int month = 1; ///< 1 to 12
    int day = 1;   ///< 1 to 31
    int hour = 0;
    int minute = 0;
    int second = 0;
    int weekday = 0; ///< 0 is Sunday
};

/// Nothing for a moment whose year does not fit.
std::optional<LocalTime> toLocalTime(int64_t secondsSince1970);

/// Fields out of range are carried over: the 32nd of January is the 1st of February. The weekday is ignored.
std::optional<int64_t> fromLocalTime(const LocalTime& time);

} // namespace platform
