#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"

#include <span>

/// How a curve that follows the sound quickly and one that follows it slowly are compared.
struct SXRiseSettings {
    double timeConstant;    ///< seconds; what is shorter is no stretch of its own
    float ratioThreshold;   ///< of the fast curve to the slow one, within a stretch
    float minimumPeakRatio; ///< which a short stretch must reach
    float levelThreshold;   ///< of both curves
};

/// A place where a stretch begins, or where it ends, which a negative value tells.
struct SXStretchBoundary {
    double position;
    float value;
};

/// The stretches in which the fast curve stays near the slow one or above it, and both above the threshold.
std::vector<SXStretchBoundary> findStretches(std::span<const float> fast, std::span<const float> slow,
                                             const SXRiseSettings& settings, double rate);

struct SXTonalRegionSettings {
    SXRiseSettings rise;
    float scoreSmoothing; ///< this one and those below in steps; 0 leaves it out
    float slowSmoothing;
    float segmentSmoothing;
};

/// The stretches in which a sound is loud and periodic enough to have a pitch, cut where the periodicity drops for a
/// moment. All curves have `rate` values a second. What `damping` says, 0 to 1, is taken off the level; it may be
/// empty.
SXDetectionRegions findTonalRegions(std::span<const float> levels, std::span<const float> damping,
                                    std::span<const float> qualities, const SXTonalRegionSettings& settings,
                                    double rate);
