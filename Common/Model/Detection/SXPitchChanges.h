#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"

#include <span>

/// Adds separations where the pitch moves quickly within a voiced stretch, as in legato. Those of an earlier call go.
void addPitchChangeSeparations(SXSeparations& separations, const SXDetectionRegions& regions,
                               std::span<const float> pitches, std::span<const float> qualities, double frameRate);
