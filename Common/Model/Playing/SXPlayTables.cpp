/*
 * Fills two tables once, on the first call of get(), and reads them afterwards without changing
 * them, so that threads can share them. One holds a cycle of a tone, read with interpolation; the
 * other holds what a limiter makes of levels from 0.9 to 1.2, read at the nearest entry.
 */
#include "Common/Model/Playing/SXPlayTables.h"

#include "Common/Model/Signal/SXSmoothing.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The limiter's curve begins at the threshold and ends a range above it.
constexpr float limiterThreshold = 0.9f;
constexpr float limiterRange = 1.2f - limiterThreshold;
constexpr float limiterHeadroom = 1.0f - limiterThreshold;

} // namespace

const SXPlayTables& SXPlayTables::get() {
    static const SXPlayTables tables;
    return tables;
}

SXPlayTables::SXPlayTables() {
    for (size_t i = 0; i < waveformLength; ++i) {
        const double angle = 2 * std::numbers::pi * static_cast<double>(i) / waveformLength;
        _waveform[i] =
            static_cast<float>(0.8 * (std::sin(angle) + 0.5 * std::sin(2 * angle) + 0.25 * std::sin(4 * angle)));
    }
    // The extra entry repeats the first one, so that the last step of the cycle leads back to its
    // beginning.
    _waveform.back() = 0;

    for (size_t i = 0; i < limitCurveLength; ++i)
        _limitCurve[i] = std::min(static_cast<float>(i) * (limiterRange / limitCurveLength), limiterHeadroom);
    // The curve bends a third of the way, where it meets the headroom. Back at the threshold e^-2.5 of that is left.
    constexpr float smoothing = 2.5f * 3 / limitCurveLength;
    smoothExponential(_limitCurve, std::exp(-smoothing), SXEdgeMode::PointReflection);
    for (float& value : _limitCurve)
        value += limiterThreshold;
}

float SXPlayTables::getTone(float phase) const noexcept {
    const float position = phase * waveformLength;
    const auto index = static_cast<size_t>(position);
    return _waveform[index] + (_waveform[index + 1] - _waveform[index]) * (position - static_cast<float>(index));
}

// A level of 1.0 lies 0.1 above the threshold: 0.1 * 8192 / 0.3 + 0.5 is about 2731, a third of
// the way into the curve.
float SXPlayTables::tableSoftLimit(float sample) const noexcept {
    if (sample >= -limiterThreshold && sample < limiterThreshold)
        return sample;
    // NaN fails both comparisons above and ends here, as infinity does.
    if (!std::isfinite(sample))
        return 0;
    const float excess = (std::abs(sample) - limiterThreshold) * (limitCurveLength / limiterRange) + 0.5f;
    // Compared before the cast, since a huge float would not fit the index. From about 1.2 on, the
    // last entry counts.
    const auto index = static_cast<size_t>(excess < limitCurveLength - 1 ? excess : limitCurveLength - 1);
    return std::copysign(_limitCurve[index], sample);
}
