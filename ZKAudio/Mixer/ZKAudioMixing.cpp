/*
 * Adds, amplifies and measures blocks of samples, and answers the greatest level met on the way.
 * Each public function gives a small step to findPeak, directly or through findPeakWithGains,
 * which supplies the gains for each place. The step is a template, so the same text runs on four
 * samples at once and on the single ones left over. When adding, the level is that of the sound
 * added, not of the mix in the destination.
 */
#include "ZKAudio/Mixer/ZKAudioMixing.h"

#include <cmath>
#include <cstring>

// Written once for single samples and for four neighbours, with which the processor computes at once. The compiler does
// not find these by itself in loops that look for the greatest level.

namespace {

using Four = float __attribute__((vector_size(16)));
using FourBits = int32_t __attribute__((vector_size(16)));

float getLevel(float sample) { return std::fabs(sample); }
// Clears the sign bit of each float: -0.5 is 0xBF000000 and becomes 0x3F000000, which is 0.5.
Four getLevel(Four samples) { return reinterpret_cast<Four>(reinterpret_cast<FourBits>(samples) & 0x7FFFFFFF); }

template <class Samples>
Samples max(Samples a, Samples b) {
    // For four samples the comparison and the choice are made for each of them separately.
    return a > b ? a : b;
}

template <class Samples>
Samples load(const float* place) {
    Samples samples;
    // Copying the bytes makes no demand on the alignment of the place, so a block may begin at any
    // float.
    std::memcpy(&samples, place, sizeof samples);
    return samples;
}

template <class Samples>
void store(Samples samples, float* place) {
    std::memcpy(place, &samples, sizeof samples);
}

template <class Samples>
Samples add(Samples samples, float* place) {
    // Adding 0.25 to a 0.5 stores 0.75 and answers 0.25.
    store(load<Samples>(place) + samples, place);
    return getLevel(samples);
}

// Calls the function, which answers a level, for all frames, and answers the greatest level.
template <class Process>
float findPeak(int32_t frames, Process&& process) noexcept {
    constexpr int32_t width = 4;
    Four peaks = {};
    // The two peaks don't depend on each other, so the processor need not finish one before it
    // begins the other.
    Four otherPeaks = {};
    int32_t frame = 0;
    // Takes eight frames in a round. With 19 frames, two rounds cover 0 to 15, and the last loop
    // does 16, 17 and 18 singly. With 0 frames nothing is called and the peak is 0.
    for (; frame + 2 * width <= frames; frame += 2 * width) {
        // The second argument carries no sound; its type alone tells the function whether to work
        // on four samples or on one.
        peaks = max(peaks, process(frame, Four()));
        otherPeaks = max(otherPeaks, process(frame + width, Four()));
    }
    peaks = max(peaks, otherPeaks);
    float peak = max(max(peaks[0], peaks[1]), max(peaks[2], peaks[3]));
    for (; frame < frames; ++frame)
        peak = max(process(frame, 0.0f), peak);
    return peak;
}

// The gain of one frame, or of four neighbours.
float getGainAt(int32_t frame, float, ZKAudioGain gain, float step) {
    // Counting from 1 lets the last frame reach the end gain: from 0 to 1 in 4 frames gives 0.25,
    // 0.5, 0.75 and 1. A following block that starts there does not repeat the value.
    return gain.start + step * static_cast<float>(frame + 1);
}
Four getGainAt(int32_t frame, Four, ZKAudioGain gain, float step) {
    return gain.start + step * (static_cast<float>(frame) + Four{1, 2, 3, 4});
}

// The same for a function that also takes the gains of these frames.
template <class Process, class... Gains>
float findPeakWithGains(int32_t frames, Process&& process, Gains... gains) noexcept {
    // Only when all gains are steady can the ramp be left out; a single changing one sends all of
    // them through getGainAt.
    if ((gains.isSteady() && ...))
        return findPeak(frames, [=]<class Samples>(int32_t frame, Samples samples) {
            return process(frame, samples, gains.end...);
        });
    return findPeak(frames, [=]<class Samples>(int32_t frame, Samples samples) {
        // The division by the number of frames happens only when a frame is processed, so it never
        // meets 0 frames.
        return process(frame, samples,
                       getGainAt(frame, samples, gains, (gains.end - gains.start) / static_cast<float>(frames))...);
    });
}

} // namespace

float ZKAudioAddMono(float* destination, const float* source, ZKAudioGain sourceGain, int32_t frames) noexcept {
    return findPeakWithGains(
        frames,
        [=]<class Samples>(int32_t frame, Samples, auto gain) {
            return add(load<Samples>(source + frame) * gain, destination + frame);
        },
        sourceGain);
}

float ZKAudioAddStereo(float* leftDestination, float* rightDestination, const float* left, const float* right,
                       ZKAudioStereoGain gain, int32_t frames) noexcept {
    return findPeakWithGains(
        frames,
        [=]<class Samples>(int32_t frame, Samples, auto leftGain, auto rightGain) {
            // Both channels are written, and the louder one gives the level.
            return max(add(load<Samples>(left + frame) * leftGain, leftDestination + frame),
                       add(load<Samples>(right + frame) * rightGain, rightDestination + frame));
        },
        gain.left, gain.right);
}

float ZKAudioAddStereoToMono(float* destination, const float* left, const float* right, ZKAudioStereoGain gain,
                             int32_t frames) noexcept {
    return findPeakWithGains(
        frames,
        [=]<class Samples>(int32_t frame, Samples, auto leftGain, auto rightGain) {
            // The level is taken after the two sides are summed: 0.5 and -0.5 at equal gains
            // cancel out and count as 0.
            return add(load<Samples>(left + frame) * leftGain + load<Samples>(right + frame) * rightGain,
                       destination + frame);
        },
        gain.left, gain.right);
}

float ZKAudioApplyGain(float* samples, ZKAudioGain sampleGain, int32_t frames) noexcept {
    return findPeakWithGains(
        frames,
        [=]<class Samples>(int32_t frame, Samples, auto gain) {
            // Works in place, and the level is that after the gain.
            const Samples amplified = load<Samples>(samples + frame) * gain;
            store(amplified, samples + frame);
            return getLevel(amplified);
        },
        sampleGain);
}

float ZKAudioGetPeakLevel(const float* samples, int32_t frames) noexcept {
    return findPeak(frames,
                    [=]<class Samples>(int32_t frame, Samples) { return getLevel(load<Samples>(samples + frame)); });
}
