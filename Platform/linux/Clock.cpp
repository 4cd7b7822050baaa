#include "Platform/Clock.h"

#include "Platform/linux/Waiting.h"
#include "Platform/memory/MemoryClock.h"

#include <ctime>
#include <sched.h>

namespace platform {

double monotonicSeconds() noexcept {
    if (const double time = MemoryClock::currentTime(); time >= 0)
        return time;
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void sleepFor(Milliseconds duration) noexcept {
    if (duration.count() <= 0) {
        sched_yield();
        return;
    }
    const std::atomic<uint32_t> nobodyWakesThis = 0;
    const Deadline deadline(duration);
    while (sleepWhile(nobodyWakesThis, 0, deadline)) {
    }
}

int64_t currentTime() noexcept { return std::time(nullptr); }

std::optional<LocalTime> toLocalTime(int64_t secondsSince1970) {
    const time_t time = secondsSince1970;
    tm fields;
    if (!localtime_r(&time, &fields))
        return std::nullopt;
    int year;
    if (__builtin_add_overflow(fields.tm_year, 1900, &year))
        return std::nullopt;
    return LocalTime{year,          fields.tm_mon + 1, fields.tm_mday, fields.tm_hour,
                     fields.tm_min, fields.tm_sec,     fields.tm_wday};
}

std::optional<int64_t> fromLocalTime(const LocalTime& time) {
    tm fields = {};
    if (__builtin_sub_overflow(time.year, 1900, &fields.tm_year) ||
        __builtin_sub_overflow(time.month, 1, &fields.tm_mon))
        return std::nullopt;
    fields.tm_mday = time.day;
    fields.tm_hour = time.hour;
    fields.tm_min = time.minute;
    fields.tm_sec = time.second;
    fields.tm_isdst = -1; // the system decides
    fields.tm_wday = -1;  // set by a conversion that succeeds, whose result may well be -1
    const time_t result = mktime(&fields);
    if (fields.tm_wday < 0)
        return std::nullopt;
    return result;
}

} // namespace platform
