#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXPitchMatrixPeak.h"
#include "Common/Model/Detection/SXPitchRange.h"

/// All candidates below the bin.
SXLinkedPitchSteps getPitchPeaksBelow(SXPitchSteps& steps, int32_t endBin = SXParameters::binCount);

/// Links each of the candidates with the nearest one of the next step. Links made before are forgotten.
void linkPitchPeaks(SXLinkedPitchSteps& steps);

/// Follows the links through the region and gives it the pitch of the clearest candidate on the best way, or the mean
/// of that way. Answers the candidate; without one the region has no pitch.
SXPitchMatrixPeak* SXDetection_findBestPitchInPitchPeaksList(const SXLinkedPitchSteps& steps, SXDetectionRegion& region,
                                                             bool useMeanBin);

struct SXTrackedPitch {
    SXDetectionRegions regions;
    SXLinkedPitchSteps steps;     ///< the candidates that were followed
    std::vector<float> qualities; ///< how periodic the sound is in each frame
};

/// Cuts the sound into regions that have a pitch each.
SXTrackedPitch trackPitch(SXPitchSteps& steps, const SXPitchRange& range, float levelThreshold,
                          const SXMonoSound& sound, int32_t frameCount, double frameRate);
