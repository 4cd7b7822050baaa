#pragma once

#include "Common/Model/Detection/SXSeparations.h"

#include <functional>
#include <optional>
#include <span>

struct SXDetectedTempo {
    float quarterNotesPerMinute; ///< 80 to 160
    double firstBeat;            ///< seconds, within half a beat of the sound's beginning
};

/// The tempo that the onsets of a sound keep best, over its busiest 30 seconds. None when they repeat nothing.
std::optional<SXDetectedTempo> detectTempo(const SXSeparations& onsets, double duration, int32_t frameCount,
                                           double frameRate);

/// How well onsets lie on a grid, wherever it begins: from 0 to 1. The function tells where a time is, in steps of it.
double getCoherence(std::span<const ZKRef<SXRawNoteSeparation>> onsets, const std::function<double(double)>& getPlace);
