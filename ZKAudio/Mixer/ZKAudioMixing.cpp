#include "ZKAudio/Mixer/ZKAudioMixing.h"

#include <algorithm>
#include <cmath>

namespace {

float max(float a, float b) { return a > b ? a : b; }

/// Calls the function, which answers a level, for each frame, and answers the greatest level.
///
/// Four frames side by side have a peak each, so that the compiler can turn the loop into vector code: with one peak
/// for all, each frame would have to wait for the one before.
template <class Process>
float findPeak(int32_t frames, Process&& process) noexcept {
    constexpr int32_t width = 4;
    float peaks[width] = {};
    int32_t frame = 0;
    for (; frame + width <= frames; frame += width) {
        float levels[width];
        for (int32_t lane = 0; lane < width; ++lane)
            levels[lane] = process(frame + lane);
        for (int32_t lane = 0; lane < width; ++lane)
            peaks[lane] = max(levels[lane], peaks[lane]);
    }
    float peak = *std::max_element(peaks, peaks + width);
    for (; frame < frames; ++frame)
        peak = max(process(frame), peak);
    return peak;
}

} // namespace

float ZKAudioAddMono(float* __restrict destination, const float* __restrict source, float gain,
                     int32_t frames) noexcept {
    return findPeak(frames, [=](int32_t frame) {
        const float sample = source[frame] * gain;
        destination[frame] += sample;
        return std::fabs(sample);
    });
}

float ZKAudioAddStereo(float* __restrict leftDestination, float* __restrict rightDestination,
                       const float* __restrict left, const float* __restrict right, ZKAudioStereoGain gain,
                       int32_t frames) noexcept {
    return findPeak(frames, [=](int32_t frame) {
        const float leftSample = left[frame] * gain.left;
        const float rightSample = right[frame] * gain.right;
        leftDestination[frame] += leftSample;
        rightDestination[frame] += rightSample;
        return max(std::fabs(leftSample), std::fabs(rightSample));
    });
}

float ZKAudioAddStereoToMono(float* __restrict destination, const float* __restrict left, const float* __restrict right,
                             ZKAudioStereoGain gain, int32_t frames) noexcept {
    return findPeak(frames, [=](int32_t frame) {
        const float sample = left[frame] * gain.left + right[frame] * gain.right;
        destination[frame] += sample;
        return std::fabs(sample);
    });
}

float ZKAudioApplyGain(float* samples, float gain, int32_t frames) noexcept {
    return findPeak(frames, [=](int32_t frame) { return std::fabs(samples[frame] *= gain); });
}

float ZKAudioGetPeakLevel(const float* samples, int32_t frames) noexcept {
    return findPeak(frames, [=](int32_t frame) { return std::fabs(samples[frame]); });
}
