#pragma once

namespace platform {

/// A clock that a test sets. While there is one, `monotonicSeconds` tells its time, and not that of the machine.
class MemoryClock {
public:
    explicit MemoryClock(double time) noexcept { setTime(time); }
    ~MemoryClock();
    MemoryClock(const MemoryClock&) = delete;
    MemoryClock& operator=(const MemoryClock&) = delete;

    void setTime(double time) noexcept;

    /// Negative when there is none.
    static double currentTime() noexcept;
};

} // namespace platform
