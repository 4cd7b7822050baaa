#pragma once

#include <cstdint>
#include <span>

struct ZKAudioSampleRing;
class ZKSoundFileClient;

// How the spectral analysis gets its frames: samples of a sound file at a rate near 44.1 kHz. All of it runs on the
// audio thread.

/// How many samples of the file make one of the frame. 0 stands for a file of half the rate, whose samples are doubled.
using SXDecimation = int32_t;

/// Writes `count` samples of the file from `start` on. Decimated samples are sums, not means: the caller's gain has the
/// factor. Null is no ring and writes nothing.
void readRingFrame(int32_t count, const ZKAudioSampleRing* ring, float* output, int64_t start, SXDecimation decimation);
/// The same from the mean of the first two rings.
void readRingFrameMix(int32_t count, std::span<ZKAudioSampleRing* const> rings, float* output, int64_t start,
                      SXDecimation decimation);

/// A sound file as its player reads it: one ring a channel, and the seconds around the position that stay in memory.
struct SXRingSource {
    ZKSoundFileClient* client;
    std::span<ZKAudioSampleRing* const> rings;
    double secondsBefore;
    double secondsAfter;
};

struct SXAnalysisFrameFormat {
    /// What two channels become.
    enum Channels { Separate, Mono, MidAndSide };

    int32_t count;
    SXDecimation decimation = 1;
    const float* window = nullptr; ///< may be null
    Channels channels = Separate;
};

/// Fills the rings and writes one frame a channel. Mid and side are the plain sum and difference. False when there is
/// nothing to read or when the sound came too late.
bool readAnalysisFrame(const SXRingSource& source, const SXAnalysisFrameFormat& format, int64_t start,
                       float* const* output);

/// The buffers between two samples. Answers the index of the sample before the position.
inline int32_t interpolateLinear(double position, float* outputs, const float* const* buffers, int32_t channelCount) {
    const auto index = static_cast<int32_t>(position);
    const auto fraction = static_cast<float>(position - index);
    for (int32_t channel = 0; channel < channelCount; ++channel) {
        const float* samples = buffers[channel] + index;
        outputs[channel] = samples[0] + (samples[1] - samples[0]) * fraction;
    }
    return index;
}

/// The same by the curve of third order through four samples, one of them before the index.
inline int32_t interpolateCubic(double position, float* outputs, const float* const* buffers, int32_t channelCount) {
    const auto index = static_cast<int32_t>(position);
    const auto f = static_cast<float>(position - index);
    for (int32_t channel = 0; channel < channelCount; ++channel) {
        const float* y = buffers[channel] + index;
        const float linear = y[1] - y[-1] / 3 - y[0] / 2 - y[2] / 6;
        const float square = (y[-1] + y[1]) / 2 - y[0];
        const float cube = (y[2] - y[-1]) / 6 + (y[0] - y[1]) / 2;
        outputs[channel] = y[0] + f * (linear + f * (square + f * cube));
    }
    return index;
}
