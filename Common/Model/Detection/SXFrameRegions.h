#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"

#include <span>

/// The stretches in which the level does not exceed the threshold. The flags, one a frame, become 0 there and 1
/// elsewhere.
SXDetectionRegions findSilentRegions(std::span<const float> levels, std::vector<int32_t>& frameFlags, float threshold,
                                     double frameRate);

/// The stretches in which the sound is as loud as it has been for a while: roughly its notes.
SXDetectionRegions findLoudRegions(std::span<const float> levels, float levelThreshold, double frameRate);

/// The stretches in which the high band is stronger than voicing explains.
SXDetectionRegions findRiseRegions(std::span<const float> bandBalance, std::span<const float> pitchWeights,
                                   std::span<const float> voicing, std::span<const int32_t> frameFlags,
                                   double frameRate);
