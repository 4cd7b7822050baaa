#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"
#include "Common/Model/Detection/SXParameters.h"

/// Smooths the periods in the frames from `first` up to `end`, except where they jump beside a separation.
void smoothPeriodsBetweenSeparations(std::span<float> periods, int32_t first, int32_t end,
                                     const SXSeparations& separations, double frameRate);

/// The greatest sample within about a period of each frame. Nothing sounds across a separation.
std::vector<float> computePeakEnvelope(const SXMonoSound& sound, std::span<const float> periods,
                                       const SXSeparations& separations, double frameRate);
