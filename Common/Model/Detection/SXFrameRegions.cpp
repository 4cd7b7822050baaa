/*
 * Cuts curves with one value per frame into stretches that are silent, loud or rich in high
 * frequencies, and returns them as regions in seconds. Each function smooths its curve first. The
 * silent and the noisy search then walk through it once with two thresholds, so that a small
 * wobble does not split a region, while the loud search leaves the borders to findStretches. The
 * flags written by the silent search are an input of the noisy one, so silence has to be found
 * first.
 */
#include "Common/Model/Detection/SXFrameRegions.h"

#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXTonalRegions.h"
#include "Common/Model/Signal/SXSmoothing.h"

#include <algorithm>

namespace {

std::vector<float> smooth(std::span<const float> curve, float width, SXEdgeMode edges) {
    std::vector<float> smoothed(curve.begin(), curve.end());
    smoothExponentialWidth(smoothed, width, edges);
    return smoothed;
}

} // namespace

SXDetectionRegions findSilentRegions(std::span<const float> levels, std::vector<int32_t>& frameFlags, float threshold,
                                     double frameRate) {
    // Levels of two bands are never lower than that together, and nobody hears what is.
    constexpr float inaudibleLevel = 0.00021f;
    // Two bands at 0.0001 each add up to 0.0002, so frames at that floor count as silent however
    // small the given threshold is.
    threshold = std::max(threshold, inaudibleLevel);
    const std::vector<float> smoothed = smooth(levels, 5, SXEdgeMode::Constant);
    const auto shortest = static_cast<size_t>(0.025 * frameRate);
    frameFlags.assign(levels.size(), 1);
    SXDetectionRegions regions;
    const auto close = [&](size_t start, size_t end) {
        std::fill(frameFlags.begin() + static_cast<ptrdiff_t>(start), frameFlags.begin() + static_cast<ptrdiff_t>(end),
                  0);
        regions.emplace_back(static_cast<double>(start) / frameRate, static_cast<double>(end) / frameRate,
                             SXDetectionRegion::Silent);
    };

    bool isInSilence = false;
    size_t start = 0;
    size_t end = 0; // where the level last rose above the threshold
    // Starts as true so that a sound that is silent from frame 0 opens a region there.
    bool wasLoud = true;
    for (size_t i = 0; i < smoothed.size(); ++i) {
        const bool isLoud = smoothed[i] > threshold;
        // With a threshold of 1 and smoothed levels 2, 0.8, 1.2, 0.9, 1.1, 1.6, silence opens at
        // frame 1. The rises at frames 2 and 4 only move its end, and 1.6 exceeds 1.5 and closes
        // it as frames 1 to 3, if that is long enough.
        if (!isLoud && wasLoud && !isInSilence) {
            isInSilence = true;
            start = i;
        } else if (isLoud && !wasLoud) {
            end = i;
        }
        wasLoud = isLoud;
        // A little more than the threshold is needed to end it.
        if (isInSilence && smoothed[i] > 1.5f * threshold) {
            isInSilence = false;
            if (end - start > shortest)
                close(start, end);
        }
    }
    // Silence that lasts to the end of the sound is kept however short it is.
    if (isInSilence)
        close(start, smoothed.size());
    return regions;
}

SXDetectionRegions findLoudRegions(std::span<const float> levels, float levelThreshold, double frameRate) {
    const std::vector<float> fast = smooth(levels, 5, SXEdgeMode::Zero);
    const std::vector<float> slow = smooth(levels, 60, SXEdgeMode::Zero);
    const SXRiseSettings settings = {
        .timeConstant = 0.02, .ratioThreshold = 0.9f, .minimumPeakRatio = 1.1f, .levelThreshold = levelThreshold};
    const std::vector<SXStretchBoundary> boundaries = findStretches(fast, slow, settings, frameRate);
    SXDetectionRegions regions;
    for (size_t i = 0; i < boundaries.size(); ++i) {
        // A negative boundary only ends the stretch before it. Boundaries at 10 (positive), 40
        // (negative) and 60 (positive) in 100 frames give regions from 10 to 40 and from 60 to 99.
        if (boundaries[i].value < 0)
            continue;
        const bool isLast = i + 1 == boundaries.size();
        const double end = isLast ? static_cast<double>(levels.size()) - 1 : boundaries[i + 1].position;
        regions.emplace_back(boundaries[i].position / frameRate, end / frameRate, SXDetectionRegion::Loud);
    }
    return regions;
}

SXDetectionRegions findRiseRegions(std::span<const float> bandBalance, std::span<const float> pitchWeights,
                                   std::span<const float> voicing, std::span<const int32_t> frameFlags,
                                   double frameRate) {
    constexpr float smallestArea = 0.5f;
    const auto shortest = static_cast<size_t>(0.015 * frameRate);
    std::vector<float> floor(voicing.begin(), voicing.end());
    for (float& value : floor)
        value = std::max(value, 0.6f);
    smoothExponentialWidth(floor, 10, SXEdgeMode::Constant);
    std::vector<float> excess = smooth(bandBalance, 5, SXEdgeMode::Constant);
    // A balance of 0.8 exceeds a floor of 0.6 by 0.2 in a frame without pitch, but misses the 1
    // asked of a pitched frame by 0.2. Silent frames count as 0 and so fall below the floor.
    for (size_t i = 0; i < excess.size(); ++i)
        excess[i] = (frameFlags[i] ? excess[i] : 0) - (pitchWeights[i] > SXParameters::leastPitchWeight ? 1 : floor[i]);

    SXDetectionRegions regions;
    const auto append = [&](size_t start, size_t end) {
        regions.emplace_back(static_cast<double>(start) / frameRate, static_cast<double>(end) / frameRate,
                             SXDetectionRegion::Noisy);
    };
    bool isOpen = false;
    size_t start = 0;
    size_t end = 0; // where the excess last ended
    float area = 0;
    float areaAtEnd = 0;
    float previous = 0;
    for (size_t i = 0; i < excess.size(); ++i) {
        if (previous <= 0 && excess[i] > 0 && !isOpen) {
            isOpen = true;
            start = i;
            // The end and its area are noted before this frame's excess is added, so a region is
            // judged by what it held when it last sank to zero.
            area = 0;
        } else if (previous > 0 && excess[i] <= 0) {
            end = i;
            areaAtEnd = area;
        }
        area += excess[i];
        previous = excess[i];
        // Excesses of 0.3, 0.4, -0.02, 0.2, -0.1 stay one region: the dip to -0.02 does not close
        // it, -0.1 does, with an end at frame 4 and an area of 0.88.
        if (isOpen && excess[i] < -0.05f) {
            isOpen = false;
            if (areaAtEnd > smallestArea && end - start > shortest)
                append(start, end);
        }
    }
    // A region still open at the end is kept without a test of its area or length.
    if (isOpen)
        append(start, excess.size());
    return regions;
}
