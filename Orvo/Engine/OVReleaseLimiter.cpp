/*
 * Remembers the loudest sample of the present stretch and of the full one before, both channels
 * together. Once the key is let go, limit clips each sample to 1.5 times the larger of the two, so
 * after two silent stretches nothing gets through.
 */
#include "Orvo/Engine/OVReleaseLimiter.h"

#include <algorithm>
#include <cmath>

namespace {

// In seconds: a period of low tones, which may be loud only once in it.
constexpr double stretchDuration = 0.025;
// Tones that swell or beat stay as they are.
constexpr float headroom = 1.5f;

float findPeak(const float* samples, int32_t count) noexcept {
    float peak = 0;
    for (int32_t i = 0; i < count; ++i)
        peak = std::max(peak, std::abs(samples[i]));
    return peak;
}

} // namespace

void OVReleaseLimiter::start(double sampleRate) noexcept {
    // At 48000 Hz this makes 1200 + 1 = 1201 frames. The added one keeps a stretch from being
    // empty, or listen would not advance.
    _framesLeft = _stretchLength = static_cast<int32_t>(stretchDuration * sampleRate) + 1;
    _peak = 0;
    // Until the first stretch is full, the limit is infinite.
    _peakBefore = std::numeric_limits<float>::infinity();
}

void OVReleaseLimiter::listen(const float* left, const float* right, int32_t frames) noexcept {
    for (int32_t frame = 0; frame < frames;) {
        const int32_t count = std::min(frames - frame, _framesLeft);
        _peak = std::max({_peak, findPeak(left + frame, count), findPeak(right + frame, count)});
        frame += count;
        _framesLeft -= count;
        if (_framesLeft > 0)
            continue;
        _framesLeft = _stretchLength;
        _peakBefore = _peak;
        _peak = 0;
    }
}

void OVReleaseLimiter::limit(float* left, float* right, int32_t frames) const noexcept {
    const float limit = headroom * std::max(_peak, _peakBefore);
    for (float* samples : {left, right})
        for (int32_t i = 0; i < frames; ++i)
            samples[i] = std::clamp(samples[i], -limit, limit);
}
