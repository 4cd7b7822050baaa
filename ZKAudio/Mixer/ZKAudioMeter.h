#pragma once

#include <atomic>

/// How loud it was: at most since somebody has last looked, and at most since the beginning. The audio thread raises
/// the levels; any other may look.
class ZKAudioMeter {
public:
    void raise(float level) noexcept {
        raisePeak(level);
        raise(_maximum, level);
    }
    void raisePeak(float level) noexcept { raise(_peak, level); }

    float takePeak() noexcept { return _peak.exchange(0, std::memory_order_relaxed); }
    float getMaximum() const noexcept { return _maximum.load(std::memory_order_relaxed); }
    void resetMaximum() noexcept { _maximum.store(0, std::memory_order_relaxed); }

private:
    static void raise(std::atomic<float>& greatest, float level) noexcept {
        if (level > greatest.load(std::memory_order_relaxed))
            greatest.store(level, std::memory_order_relaxed);
    }

    std::atomic<float> _peak{0};
    std::atomic<float> _maximum{0};
};
