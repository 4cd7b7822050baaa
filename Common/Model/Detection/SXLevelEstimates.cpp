/*
 * Estimates how loud a sound is from frame to frame, how high the peaks of that curve are on
 * average, and where the middle of its spectrum lies. The functions build on each other: the
 * envelope, smoothed further by the caller, yields the peaks, and the spectrum is taken only at
 * those peaks, so quiet stretches have no say in it.
 */
#include "Common/Model/Detection/SXLevelEstimates.h"

#include "Common/Model/Detection/SXPeriodicity.h"
#include "Common/Model/Signal/ZKFastFourierTransformer.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace {

constexpr size_t spectrumSize = 1024;
constexpr float smallPeak = 0.2f; // of the mean height, what does not count as a peak

} // namespace

std::vector<float> computeRmsEnvelope(const SXMonoSound& sound, int32_t frameCount, float smoothing, double frameRate) {
    const double hop = sound.sampleRate / frameRate;
    const auto halfHop = static_cast<int64_t>(hop / 2);
    std::vector<float> envelope(static_cast<size_t>(frameCount));
    int64_t start = 0;
    float level = 0;
    for (size_t frame = 0; frame < envelope.size(); ++frame) {
        // Each window begins where the last one ended and reaches half a hop past its frame. With
        // a hop of 100 samples, frame 0 takes samples 0 to 49 and frame 1 takes 50 to 149.
        const int64_t end = static_cast<int64_t>(static_cast<double>(frame) * hop) + halfHop;
        if (end <= sound.getSampleCount()) { // the last frames repeat what was measured last
            double sum = 0;
            for (int64_t i = start; i < end; ++i)
                sum += sound.samples[static_cast<size_t>(i)] * sound.samples[static_cast<size_t>(i)];
            level = static_cast<float>(std::sqrt(sum / hop));
            start = end;
        }
        envelope[frame] = level;
    }
    smoothExponentialWidth(envelope, smoothing, SXEdgeMode::Zero);
    return envelope;
}

float averageEnvelopePeak(std::span<const float> envelope, std::vector<SXCurvePoint>* peaks) {
    float mean = 0;
    // The first pass averages all peaks above zero, the second only those above a fifth of that
    // mean. Peaks of 1, 0.8 and 0.1 have a mean of 0.63, so 0.1 drops out and the result is 0.9.
    // The list is cleared in between and holds the peaks of the second pass.
    for (const float part : {0.0f, smallPeak}) {
        const float threshold = part * mean;
        double sum = 0;
        int32_t count = 0;
        if (peaks)
            peaks->clear();
        for (size_t i = 1; i + 1 < envelope.size(); ++i) {
            const float level = envelope[i];
            // The comparisons differ on purpose in strictness, so a flat top counts once, at its
            // last frame. The first and last frame of the envelope are not peaks, and without any
            // peak the mean stays 0.
            if (level < envelope[i - 1] || envelope[i + 1] >= level || level <= threshold)
                continue;
            sum += level;
            ++count;
            if (peaks)
                peaks->push_back({static_cast<double>(i), level});
        }
        if (count > 0)
            mean = static_cast<float>(sum / count);
    }
    return mean;
}

float findMedianFrequency(const SXMonoSound& sound, std::span<const SXCurvePoint> peaks, double frameRate) {
    const double step = getResamplingStep(sound.sampleRate / 44000);
    const auto span = static_cast<int64_t>(spectrumSize * step);
    const ZKRef<ZKFastFourierTransformer> transformer = ZKFastFourierTransformer::createWithSize(spectrumSize);

    std::array<double, spectrumSize / 2> magnitudes{};
    std::array<float, spectrumSize> points;
    for (const SXCurvePoint& peak : peaks) {
        const auto position = static_cast<int64_t>(peak.position / frameRate * sound.sampleRate);
        // Moves the block back so that it ends within the sound, or to the start if the sound is
        // shorter than a block.
        const int64_t start = std::max<int64_t>(std::min(position, sound.getSampleCount() - span), 0);
        resampleBlock(sound.samples.subspan(static_cast<size_t>(start)), points, step);
        transformer->forward(points.data(), points.data());
        // Bin 0 is left out and stays 0, so a constant offset does not pull the median down.
        // Powers are summed over the peaks, and the root follows once at the end.
        for (size_t bin = 1; bin < magnitudes.size(); ++bin)
            magnitudes[bin] += points[2 * bin] * points[2 * bin] + points[2 * bin + 1] * points[2 * bin + 1];
    }
    for (double& magnitude : magnitudes)
        magnitude = std::sqrt(magnitude);

    const double half = std::accumulate(magnitudes.begin(), magnitudes.end(), 0.0) / 2;
    size_t bin = 0;
    // Magnitudes of 0, 3, 1, 1, 1 have a half of 3, which is reached at bin 1. Without peaks, or
    // in pure silence, the half is 0 and the result is 0 Hz.
    for (double sum = magnitudes[0]; sum < half; sum += magnitudes[bin])
        ++bin;
    return static_cast<float>(static_cast<double>(bin) * sound.sampleRate / spectrumSize / step);
}
