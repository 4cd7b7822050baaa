#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"

#include <span>

/// All that was found in a sound by way of stretches.
struct SXFoundRegions {
    SXDetectionRegions tonal;
    SXDetectionRegions loud;
    SXDetectionRegions noisy;
    SXDetectionRegions silent;
};

/// Makes separations and regions agree: each tonal, loud or noisy region begins with a separation that says so, those
/// inside noises go, and each knows where the transition to it begins and on which side its region lies. `minStrength`
/// is that of a separation with which a region may begin.
void consolidateSeparations(SXSeparations& separations, SXFoundRegions& regions, std::span<const float> pitchWeights,
                            std::span<const float> levels, float minStrength, double duration, double frameRate);

/// Lets each separation begin a little before its time at the latest.
void limitBoundaryTimes(const SXSeparations& separations);
