#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXPitchTracking.h"

// What kind of sound it is, as numbers: drums decay and keep time, voices hold their pitch.

/// 0 to 1: how quickly the sound falls off behind each separation. `highBandWeight` makes the high band as loud as the
/// whole.
float measureSeparationDecay(const SXSeparations& separations, std::span<const float> levels,
                             std::span<const float> highLevels, float highBandWeight, double frameRate);
/// 0 to 1: how many of the distances between separations are one period, half or twice of it.
float measureRhythmRegularity(const SXSeparations& separations, double frameRate);

struct SXLoudRegionStatistics {
    float quality = 0.001f;    ///< how periodic the sound is in its loud regions
    float pitchRate = 100;     ///< cents a millisecond by which the pitch moves in them
    float pitchSpread = 20000; ///< cents
    float dutyRatio = 0.01f;   ///< of a region to the distance to the next one
    float onsetStrength = 0.01f;
    float onsetShare = 0; ///< of the regions that begin with a separation
};
/// Gives the regions their pitches and separations on the way.
SXLoudRegionStatistics computeLoudRegionStatistics(SXDetectionRegions& regions, const SXLinkedPitchSteps& steps,
                                                   const SXSeparations& separations, float minStrength,
                                                   double duration);

/// How well a later period of the sound has the phases of an earlier one, over all regions: high for a single voice,
/// 0.1 when nothing could be compared.
float measurePhaseCoherence(const SXMonoSound& sound, const SXDetectionRegions& regions, std::span<const float> periods,
                            std::span<const float> pitchWeights, double frameRate);
