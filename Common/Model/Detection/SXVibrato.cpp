#include "Common/Model/Detection/SXVibrato.h"

#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Signal/SXSmoothing.h"
#include "Common/Model/Signal/ZKFastFourierTransformer.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <algorithm>
#include <array>

namespace {

constexpr size_t windowSize = 512; // frames
// A swing takes as many frames: 4 to 11 Hz.
constexpr size_t shortestSwing = 40;
constexpr size_t longestSwing = 108;

struct Gap {
    size_t start;
    size_t end;
};

/// The stretches without a pitch. A short voiced one between two of them does not count.
std::vector<Gap> findGaps(std::span<const float> pitchWeights, double frameRate) {
    const auto shortestVoice = static_cast<size_t>(0.35 * frameRate);
    std::vector<Gap> gaps;
    for (size_t i = 0; i < pitchWeights.size(); ++i) {
        if (pitchWeights[i] >= SXParameters::leastPitchWeight)
            continue;
        const bool isNew = gaps.empty() || (gaps.back().end != i && i - gaps.back().end >= shortestVoice);
        if (isNew)
            gaps.push_back({i, i});
        gaps.back().end = i + 1;
    }
    return gaps;
}

/// How the pitch moves around its mean, with straight lines over the gaps.
std::vector<float> getModulation(std::span<const float> pitches, const std::vector<Gap>& gaps, double frameRate) {
    std::vector<float> modulation(pitches.begin(), pitches.end());
    for (const Gap& gap : gaps) {
        const size_t last = std::min(gap.end, pitches.size() - 1);
        const float slope =
            (pitches[last] - pitches[gap.start]) / static_cast<float>(std::max<size_t>(last - gap.start, 1));
        for (size_t i = gap.start; i < last; ++i)
            modulation[i] = pitches[gap.start] + slope * static_cast<float>(i - gap.start);
    }
    std::vector<float> mean = modulation;
    smoothExponentialWidth(mean, static_cast<float>(frameRate / SXParameters::frameRate * 80), SXEdgeMode::Constant);
    for (size_t i = 0; i < modulation.size(); ++i)
        modulation[i] -= mean[i];
    return modulation;
}

/// The highest peak of the autocorrelation among the lengths that a swing may have, relative to the whole movement.
float measureSwing(const std::array<float, windowSize>& correlation) {
    float highest = 0;
    for (size_t lag = shortestSwing; lag <= longestSwing; ++lag)
        if (correlation[lag] >= correlation[lag - 1] && correlation[lag] > correlation[lag + 1])
            highest = std::max(highest, correlation[lag]);
    constexpr float smallestMovement = 1e-6f;
    return highest / windowSize / std::max(correlation[0] / windowSize, smallestMovement);
}

} // namespace

std::vector<float> computeVibratoCurve(std::span<const float> pitches, std::span<const float> pitchWeights,
                                       double frameRate) {
    std::vector<float> curve(pitches.size());
    const auto hop = static_cast<size_t>(0.023 * frameRate);
    if (hop == 0 || pitches.size() <= hop)
        return curve;
    const std::vector<Gap> gaps = findGaps(pitchWeights, frameRate);
    const std::vector<float> modulation = getModulation(pitches, gaps, frameRate);

    const ZKRef<ZKFastFourierTransformer> transformer = ZKFastFourierTransformer::createWithSize(windowSize);
    float swing = 0;
    for (size_t start = 0; start < curve.size(); start += hop) {
        if (start + hop < curve.size()) { // the rest of a block goes on with the last one
            std::array<float, windowSize> window{};
            const size_t first = start < windowSize / 2 ? windowSize / 2 - start : 0;
            for (size_t i = first; i < windowSize && start + i - windowSize / 2 < modulation.size(); ++i)
                window[i] = modulation[start + i - windowSize / 2];
            transformer->autocorrelate(window.data(), window.data());
            swing = measureSwing(window);
        }
        std::fill_n(curve.begin() + static_cast<ptrdiff_t>(start), std::min(hop, curve.size() - start), swing);
    }
    for (const Gap& gap : gaps)
        std::fill(curve.begin() + static_cast<ptrdiff_t>(gap.start), curve.begin() + static_cast<ptrdiff_t>(gap.end),
                  0.0f);
    return curve;
}
