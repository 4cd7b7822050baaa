#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"
#include "Common/Model/Detection/SXPitchTracking.h"

/// Lets each region of the kind begin with the separation that explains its start best, if there is a strong one
/// nearby. The regions are in the order of time; those of other kinds only limit their neighbours.
void matchRegionSeparations(std::span<SXDetectionRegion* const> regions, const SXSeparations& separations,
                            SXDetectionRegion::Kind kind, float minStrength, double duration);
void matchRegionSeparations(SXDetectionRegions& regions, const SXSeparations& separations, float minStrength,
                            double duration);

/// Cuts regions where a separation lies between two pitches: notes that follow one another closely may look like one.
void splitTonalRegions(SXDetectionRegions& regions, const SXLinkedPitchSteps& steps, const SXSeparations& separations);

/// Gives the regions their pitches, and removes those that have no credible one.
void pruneTonalRegions(SXDetectionRegions& regions, SXLinkedPitchSteps& steps, const SXPitchRange& range);

/// Gives each region a separation and outer bounds, which meet those of its neighbours.
void boundTonalRegions(SXDetectionRegions& regions, const SXLinkedPitchSteps& steps, std::span<const float> levels,
                       const SXSeparations& separations, float minStrength, double duration, double frameRate);
