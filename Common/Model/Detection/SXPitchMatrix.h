#pragma once

#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXPitchMatrixPeak.h"

#include <functional>
#include <span>

/// The pitches that are searched, in Hz.
struct SXPitchLimits {
    double low;
    double high;
};

/// Called with how much of the work is done, 0 to 1.
using SXDetectionProgress = std::function<void(float)>;

/// The pitches that each step of the sound may have, at most 20 a step; none where the level stays below the threshold.
/// `levels` has one value a frame. Limits may be null.
SXPitchSteps buildPitchMatrix(const SXMonoSound& sound, std::span<const float> levels, float levelThreshold,
                              int32_t stepCount, const SXPitchLimits* limits, const SXDetectionProgress& progress);
