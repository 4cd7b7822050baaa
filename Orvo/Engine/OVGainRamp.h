#pragma once

#include <cstdint>

/// The gains of two sides, on their way to where they are to be. The way is the same whatever buffers it takes.
class OVGainRamp {
public:
    static constexpr int32_t length = 441; ///< frames

    struct Gains {
        float left = 0;
        float right = 0;
        bool operator==(const Gains&) const = default;

        /// The pan is -1 for left ... 1 for right.
        static Gains create(float gain, float pan) noexcept {
            return {pan > 0 ? (1 - pan) * gain : gain, pan < 0 ? (1 + pan) * gain : gain};
        }
    };

    void set(Gains gains) noexcept;
    void approach(Gains gains) noexcept;
    void apply(float* left, float* right, int32_t frames) noexcept;

private:
    Gains _gains;
    Gains _target;
    Gains _step;
    int32_t _remaining = 0;
};
