#pragma once

#include "Common/Model/Detection/SXSeparations.h"

#include <optional>

struct SXDetectedTempo {
    float quarterNotesPerMinute; ///< 80 to 160
    double firstBeat;            ///< seconds, within half a beat of the sound's beginning
};

/// The tempo that the onsets of a sound keep best, over its busiest 30 seconds. None when they repeat nothing.
std::optional<SXDetectedTempo> detectTempo(const SXSeparations& onsets, double duration, int32_t frameCount,
                                           double frameRate);
