#include "ZKAudio/Mixer/ZKAudioMixing.h"

#include <cmath>
#include <cstring>

// Written once for single samples and for four neighbours, with which the processor computes at once. The compiler does
// not find these by itself in loops that look for the greatest level.

namespace {

using Four = float __attribute__((vector_size(16)));
using FourBits = int32_t __attribute__((vector_size(16)));

float getLevel(float sample) { return std::fabs(sample); }
Four getLevel(Four samples) { return reinterpret_cast<Four>(reinterpret_cast<FourBits>(samples) & 0x7FFFFFFF); }

template <class Samples>
Samples max(Samples a, Samples b) {
    return a > b ? a : b;
}

template <class Samples>
Samples load(const float* place) {
    Samples samples;
    std::memcpy(&samples, place, sizeof samples);
    return samples;
}

template <class Samples>
void store(Samples samples, float* place) {
    std::memcpy(place, &samples, sizeof samples);
}

template <class Samples>
Samples add(Samples samples, float* place) {
    store(load<Samples>(place) + samples, place);
    return getLevel(samples);
}

// Calls the function, which answers a level, for all frames, and answers the greatest level.
template <class Process>
float findPeak(int32_t frames, Process&& process) noexcept {
    constexpr int32_t width = 4;
    Four peaks = {};
    Four otherPeaks = {};
    int32_t frame = 0;
    for (; frame + 2 * width <= frames; frame += 2 * width) {
        peaks = max(peaks, process(frame, Four()));
        otherPeaks = max(otherPeaks, process(frame + width, Four()));
    }
    peaks = max(peaks, otherPeaks);
    float peak = max(max(peaks[0], peaks[1]), max(peaks[2], peaks[3]));
    for (; frame < frames; ++frame)
        peak = max(process(frame, 0.0f), peak);
    return peak;
}

} // namespace

float ZKAudioAddMono(float* destination, const float* source, float gain, int32_t frames) noexcept {
    return findPeak(frames, [=]<class Samples>(int32_t frame, Samples) {
        return add(load<Samples>(source + frame) * gain, destination + frame);
    });
}

float ZKAudioAddStereo(float* leftDestination, float* rightDestination, const float* left, const float* right,
                       ZKAudioStereoGain gain, int32_t frames) noexcept {
    return findPeak(frames, [=]<class Samples>(int32_t frame, Samples) {
        return max(add(load<Samples>(left + frame) * gain.left, leftDestination + frame),
                   add(load<Samples>(right + frame) * gain.right, rightDestination + frame));
    });
}

float ZKAudioAddStereoToMono(float* destination, const float* left, const float* right, ZKAudioStereoGain gain,
                             int32_t frames) noexcept {
    return findPeak(frames, [=]<class Samples>(int32_t frame, Samples) {
        return add(load<Samples>(left + frame) * gain.left + load<Samples>(right + frame) * gain.right,
                   destination + frame);
    });
}

float ZKAudioApplyGain(float* samples, float gain, int32_t frames) noexcept {
    return findPeak(frames, [=]<class Samples>(int32_t frame, Samples) {
        const Samples amplified = load<Samples>(samples + frame) * gain;
        store(amplified, samples + frame);
        return getLevel(amplified);
    });
}

float ZKAudioGetPeakLevel(const float* samples, int32_t frames) noexcept {
    return findPeak(frames,
                    [=]<class Samples>(int32_t frame, Samples) { return getLevel(load<Samples>(samples + frame)); });
}
