#pragma once

#include "Common/Model/Playing/SXPlaySegment.h"

#include <algorithm>
#include <cmath>

// How the curves of a segment are read. A position in them is counted in entries.

/// The curve between two entries. There is one more than the count, and a position beyond an end reads that end.
template <class T>
T SXInterpolate(const T* values, int32_t count, double position) noexcept {
    position = std::clamp(position, 0.0, static_cast<double>(count));
    const int32_t index = std::min(static_cast<int32_t>(position), count - 1);
    return values[index] + (values[index + 1] - values[index]) * static_cast<T>(position - index);
}

/// What of the sound file plays at a song time, and where the curves tell of it.
struct SXSegmentPlace {
    double sample;
    double entry;

    static SXSegmentPlace find(const SXPlaySegment& segment, double songTime) noexcept {
        const double time = (songTime - segment.activeStart) * segment.rate;
        const double part = SXInterpolate(segment.timeMap->data(), segment.timeMapCount, time * segment.timeMapRate);
        return {part * segment.sampleCount + segment.fileStartSample, part * segment.timeMapCount};
    }
};

/// The nearest whole sample. Where a position lies in the middle of two, what rounding has left of it does not decide:
/// tracks that begin together stay together.
inline double SXFindWholeSample(double position) noexcept {
    constexpr double roundingError = 0.001;
    return std::floor(position + 0.5 + roundingError);
}

/// The same where the sound is a little faster or slower than its samples, and comes to another one now and then: at
/// once, that would be a tick in high tones.
inline double SXGlideToWholeSample(double position) noexcept {
    constexpr double glide = 0.01; // the part of a sample by which it goes on meanwhile, either way
    const double nearest = std::floor(position + 0.5);
    const double distance = position - nearest;
    const double rest = 0.5 - std::abs(distance); // to the middle between two
    return rest < glide ? nearest + std::copysign(0.5 - 0.5 * rest / glide, distance) : nearest;
}

// -- What they tell there

inline float SXReadTable(const SXPlaySegment& segment, const SXPlayTable<float>& table, double entry) noexcept {
    return SXInterpolate(table->data(), segment.timeMapCount, entry);
}

inline float SXReadGain(const SXPlaySegment& segment, double entry) noexcept {
    return SXReadTable(segment, segment.segmentTableA, entry);
}

/// In hertz, as the notes are to sound before the melody and the phrase move them.
inline float SXReadPitch(const SXPlaySegment& segment, double entry) noexcept {
    return SXReadTable(segment, segment.segmentTableB, entry);
}

// -- And of the recording

inline float SXReadSourceCurve(const SXPlaySegment& segment, const SXPlayTable<float>& curve, double entry) noexcept {
    return SXInterpolate(curve->data() + segment.curveOffset, segment.timeMapCount, entry);
}

/// In samples, and long enough to cut the sound into.
inline float SXReadSourcePeriod(const SXPlaySegment& segment, double entry) noexcept {
    return std::max(SXReadSourceCurve(segment, segment.sourceCurveA, entry), SXPlaySegment::shortestPeriod);
}

inline float SXReadSourceLevel(const SXPlaySegment& segment, double entry) noexcept {
    return SXReadSourceCurve(segment, segment.sourceCurveB, entry);
}

// -- By what the notes change it. What lies between two entries is drawn from their ratios: two curves, each drawn by
// itself, would tell of a change where nobody has made one, and the sound would leave its place.

template <class FindRatio>
float SXReadRatio(const SXPlaySegment& segment, double entry, const FindRatio& findRatio) noexcept {
    // Pitches went through cents in single precision, which miss by some millionths.
    constexpr float roundingError = 1e-5f;
    const int32_t first = std::clamp(static_cast<int32_t>(entry), 0, segment.timeMapCount - 1);
    float ratios[] = {findRatio(first), findRatio(first + 1)};
    for (float& ratio : ratios)
        ratio = std::abs(ratio - 1) < roundingError ? 1 : ratio;
    return SXInterpolate(ratios, 1, entry - first);
}

/// The pitch, as of `SXReadPitch`, by that of the recording.
inline float SXReadPitchRatio(const SXPlaySegment& segment, double entry) noexcept {
    const float* periods = segment.sourceCurveA->data() + segment.curveOffset;
    const float* pitches = segment.segmentTableB->data();
    return SXReadRatio(segment, entry, [&](int32_t index) {
        return periods[index] * pitches[index] / static_cast<float>(segment.sampleRate);
    });
}

/// The period that the formants are read with, by that of the recording.
inline float SXReadFormantPeriodRatio(const SXPlaySegment& segment, double entry) noexcept {
    const float* periods = segment.sourceCurveA->data() + segment.curveOffset;
    const float* formantPeriods = segment.segmentTableC->data();
    return SXReadRatio(segment, entry, [&](int32_t index) { return formantPeriods[index] / periods[index]; });
}

/// How sure the pitch is. Below 0 where either of its two entries is: there the sound has none.
inline float SXReadPitchWeight(const SXPlaySegment& segment, double entry) noexcept {
    const int32_t index = std::clamp(static_cast<int32_t>(entry), 0, segment.timeMapCount - 1);
    const float* weights = segment.sourceCurveC->data() + segment.curveOffset + index;
    const float first = std::abs(weights[0]);
    const float weight = first + (std::abs(weights[1]) - first) * static_cast<float>(entry - index);
    return weights[0] < 0 || weights[1] < 0 ? -weight : weight;
}
