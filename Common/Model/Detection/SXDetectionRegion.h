#pragma once

#include "Common/Model/Detection/SXRawNoteSeparation.h"

#include <vector>

/// A stretch of a sound that has something in common. Times are in seconds.
struct SXDetectionRegion {
    enum Kind : int32_t {
        Silent,
        Noisy, ///< more high frequencies than its voice explains: consonants, breath, strokes
        Loud,
        Tonal
    };

    SXDetectionRegion(double start, double end, Kind kind)
        : start(start), end(end), outerStart(start), outerEnd(end), kind(kind) {}

    double start;
    double end;
    // How far a tonal region may reach: to where the next one begins.
    double outerStart;
    double outerEnd;
    double pitchTime = -1; ///< where the pitch was heard best; -1 for none
    float pitch = -1;      ///< Hz; -1 for none
    Kind kind;
    ZKRef<SXRawNoteSeparation> separation; ///< that begins the region, or null
};

using SXDetectionRegions = std::vector<SXDetectionRegion>;
/// In the order of time.
using SXSeparations = std::vector<ZKRef<SXRawNoteSeparation>>;
