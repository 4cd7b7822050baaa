#include "Common/Model/Detection/SXOnsets.h"

#include "Common/Model/Signal/SXFilters.h"

#include <algorithm>

namespace {

constexpr double halfLife = 0.0025; // seconds, of what the ear keeps of a sound
constexpr float greatestStrength = 4;
constexpr float smallestLevel = 0.0001f;

/// For each sample the level of what follows, relative to the level of what came before.
std::vector<float> compareAheadAndBehind(const SXMonoSound& band, float floor) {
    const auto decay = static_cast<float>(std::exp2(-1 / (halfLife * band.sampleRate)));
    std::vector<float> ratios(band.samples.size());
    float level = floor;
    for (size_t i = ratios.size(); i-- > 0;)
        ratios[i] = level = std::max(floor, level * decay + std::fabs(band.samples[i]));
    level = floor;
    for (size_t i = 0; i < ratios.size(); ++i) {
        level = std::max(floor, level * decay + std::fabs(band.samples[i]));
        ratios[i] /= level;
    }
    return ratios;
}

/// One filter of the curve between two points, and how it joins the pieces beside it.
struct CurvePiece {
    int32_t start;
    int32_t end;
    int32_t fadeIn; // frames
    int32_t fadeOut;
    double frequency;
};

std::vector<CurvePiece> makePieces(std::span<const SXCurvePoint> points, int32_t frameCount, double frameRate) {
    const auto width = static_cast<int32_t>(0.02 * frameRate);
    const auto count = static_cast<int32_t>(points.size());
    const auto getFrame = [&](int32_t point) {
        if (point >= count)
            return frameCount;
        const double time = points[static_cast<size_t>(point)].position;
        return std::min(static_cast<int32_t>(time * frameRate + 0.5), frameCount);
    };
    // Neighbours overlap around their common boundary, by no more than half the shorter of them.
    const auto getMargin = [&](int32_t point) {
        if (point <= 0 || point >= count)
            return 0;
        const int32_t before = getFrame(point) - getFrame(point - 1);
        const int32_t after = getFrame(point + 1) - getFrame(point);
        return std::min({width, before / 2, after / 2});
    };
    std::vector<CurvePiece> pieces;
    for (int32_t i = 0; i < count; ++i) {
        const int32_t left = getMargin(i);
        const int32_t right = getMargin(i + 1);
        // The first piece has nobody to fade in from.
        const int32_t start = i == 0 ? 0 : getFrame(i) - left;
        pieces.push_back({start, std::min(getFrame(i + 1) + right, frameCount), 2 * left, 2 * right,
                          points[static_cast<size_t>(i)].value});
    }
    return pieces;
}

} // namespace

SXBandOnsets computeOnsetCurve(const SXMonoSound& band, int32_t frameCount, float floor, double frameRate) {
    const std::vector<float> ratios = compareAheadAndBehind(band, floor);
    const double hop = band.sampleRate / frameRate;
    const auto getFrameEnd = [&](int32_t frame) {
        return static_cast<int64_t>(frame * hop) + static_cast<int64_t>(hop / 2);
    };

    SXBandOnsets result;
    result.strengths.resize(static_cast<size_t>(frameCount));
    result.levels.resize(static_cast<size_t>(frameCount));
    double previous = 0;
    double slope = -1;
    int64_t start = 0;
    for (int32_t frame = 0; frame < frameCount; ++frame) {
        const auto index = static_cast<size_t>(frame);
        const int64_t end = getFrameEnd(frame);
        if (end > band.getSampleCount()) { // the last frames repeat what was measured last
            std::fill(result.strengths.begin() + frame, result.strengths.end(),
                      frame > 0 ? result.strengths[index - 1] : 0);
            std::fill(result.levels.begin() + frame, result.levels.end(), frame > 0 ? result.levels[index - 1] : 0);
            break;
        }
        double ratioSum = 0;
        double energy = 0;
        for (int64_t i = start; i < end; ++i) {
            const float sample = band.samples[static_cast<size_t>(i)];
            ratioSum += ratios[static_cast<size_t>(i)];
            energy += sample * sample;
        }
        start = end;
        const double strength = ratioSum / hop - 1;
        result.strengths[index] = std::min(static_cast<float>(strength), greatestStrength);
        result.levels[index] = static_cast<float>(std::sqrt(energy / hop));

        if (previous > 0 && slope >= 0 && strength < previous) {
            const auto first = ratios.begin() + std::max<int64_t>(getFrameEnd(frame - 2), 0);
            const auto highest = std::max_element(first, ratios.begin() + end);
            result.onsets.push_back({static_cast<double>(highest - ratios.begin()) / band.sampleRate, *highest - 1});
        }
        slope = strength - previous;
        previous = strength;
    }
    return result;
}

std::vector<SXCurvePoint> regionPitchPoints(const SXDetectionRegions& regions) {
    constexpr double lowest = 16;
    constexpr double highest = 100;
    std::vector<SXCurvePoint> points;
    double last = -100;
    for (size_t i = 0; i < regions.size(); ++i) {
        const double frequency = std::clamp<double>(regions[i].pitch, lowest, highest);
        if (std::fabs(frequency - last) < 1)
            continue;
        points.push_back({i > 0 ? (regions[i - 1].end + regions[i].start) / 2 : 0, frequency});
        last = frequency;
    }
    if (points.empty())
        points.push_back({0, lowest});
    return points;
}

void filterCurveByPoints(std::span<const SXCurvePoint> points, std::span<float> curve, double frameRate, float floor) {
    const std::vector<float> original(curve.begin(), curve.end());
    std::vector<float> filtered;
    std::fill(curve.begin(), curve.end(), 0.0f);
    for (const CurvePiece& piece : makePieces(points, static_cast<int32_t>(curve.size()), frameRate)) {
        const int32_t length = piece.end - piece.start;
        if (length <= 0)
            continue;
        filtered.assign(original.begin() + piece.start, original.begin() + piece.end);
        filterShelving(filtered, {.high = filtered}, -30, piece.frequency, 0.8, frameRate);
        for (int32_t i = 0; i < length; ++i) {
            float weight = i < piece.fadeIn ? static_cast<float>(i) / static_cast<float>(piece.fadeIn) : 1;
            const int32_t untilEnd = length - i;
            if (untilEnd <= piece.fadeOut)
                weight = std::min(weight, static_cast<float>(untilEnd) / static_cast<float>(piece.fadeOut));
            curve[static_cast<size_t>(piece.start + i)] += filtered[static_cast<size_t>(i)] * weight;
        }
    }
    for (float& value : curve)
        value = std::max(value, floor);
}

SXBandBalance logRatioCurve(std::span<const float> highBand, std::span<const float> levels, float threshold,
                            double frameRate) {
    double highSum = 0;
    double levelSum = 0;
    for (size_t i = 0; i < levels.size(); ++i) {
        if (levels[i] > threshold) {
            highSum += highBand[i];
            levelSum += levels[i];
        }
    }
    const auto ratio = static_cast<float>(highSum > 0 && levelSum > 0 ? levelSum / highSum : 1);
    const float scale = ratio == 1 ? 1 : 1 / std::log(ratio);
    SXBandBalance balance = {std::vector<float>(levels.size()), ratio};
    for (size_t i = 0; i < levels.size(); ++i)
        balance.curve[i] =
            std::log(std::max(highBand[i] * ratio, smallestLevel) / std::max(levels[i], smallestLevel)) * scale;
    smoothCosine(balance.curve, 2 * frameRate / SXParameters::frameRate, SXEdgeMode::PointReflection);
    return balance;
}
