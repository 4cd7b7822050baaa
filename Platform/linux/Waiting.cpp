#include "Platform/linux/Waiting.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace platform {

Deadline::Deadline(Milliseconds timeout) noexcept : _isForever(timeout == forever) {
    if (_isForever)
        return;
    constexpr int64_t longest = 1'000'000'000'000; // some thirty years: no sum below overflows
    const int64_t milliseconds = std::clamp<int64_t>(timeout.count(), 0, longest);
    clock_gettime(CLOCK_MONOTONIC, &_time);
    const int64_t nanoseconds = _time.tv_nsec + milliseconds % 1000 * 1'000'000;
    _time.tv_sec += milliseconds / 1000 + nanoseconds / 1'000'000'000;
    _time.tv_nsec = nanoseconds % 1'000'000'000;
}

bool sleepWhile(const std::atomic<uint32_t>& word, uint32_t value, const Deadline& deadline) noexcept {
    const long result =
        syscall(SYS_futex, &word, FUTEX_WAIT_BITSET, value, deadline.time(), nullptr, FUTEX_BITSET_MATCH_ANY);
    return result == 0 || errno != ETIMEDOUT;
}

void wakeAll(const std::atomic<uint32_t>& word) noexcept {
    syscall(SYS_futex, &word, FUTEX_WAKE, INT_MAX, nullptr, nullptr, 0);
}

} // namespace platform
