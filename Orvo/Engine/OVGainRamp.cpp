/*
 * Multiplies two channels by gains that reach a new target in 441 frames, counted across buffers.
 */
#include "Orvo/Engine/OVGainRamp.h"

void OVGainRamp::set(Gains gains) noexcept {
    _gains = _target = gains;
    _remaining = 0;
}

void OVGainRamp::approach(Gains gains) noexcept {
    // The same target again must not restart the way, or repeated calls would keep it from ending.
    if (gains == _target)
        return;
    _target = gains;
    _step = {(gains.left - _gains.left) / length, (gains.right - _gains.right) / length};
    _remaining = length;
}

void OVGainRamp::apply(float* left, float* right, int32_t frames) noexcept {
    int32_t frame = 0;
    for (; _remaining > 0 && frame < frames; ++frame) {
        left[frame] *= _gains.left;
        right[frame] *= _gains.right;
        // The last step takes the target itself, so no rounding error remains.
        if (--_remaining == 0)
            _gains = _target;
        else
            _gains = {_gains.left + _step.left, _gains.right + _step.right};
    }
    const Gains gains = _gains;
    for (; frame < frames; ++frame) {
        left[frame] *= gains.left;
        right[frame] *= gains.right;
    }
}
