#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXPitchMatrix.h"

/// Cents a millisecond: no pitch moves faster.
inline constexpr double SXGreatestPitchRate = 20;

/// What a voice is doing in each frame.
struct SXPitchCurves {
    std::span<float> periods;   ///< in samples
    std::span<float> qualities; ///< 1 is periodic; 1e-6 where no period was found
};

struct SXPeriodTrackingRange {
    double start; ///< seconds, as are the next two
    double end;
    double pitchTime; ///< where the search begins,
    float pitch;      ///< and with which frequency
};

struct SXPeriodTrackingOptions {
    bool halvesPitch = false;
    bool locksIn = false; ///< settles on a period before it writes the first one
    bool comb = false;    ///< lets a period strengthen itself in the sound first
};

/// Follows the period through a range of the sound. `lastPitch` takes its mean frequency; when none was found, the
/// answer is false and the range gets the last pitch.
bool trackPeriod(const SXMonoSound& sound, const SXPitchCurves& curves, const SXPeriodTrackingRange& range,
                 SXPeriodTrackingOptions options, float& lastPitch, double frameRate);

/// Follows the period through all regions. Between and beyond them the curves go on as they ended.
void trackRegionPeriods(const SXMonoSound& sound, const SXPitchCurves& curves, const SXDetectionRegions& regions,
                        float mainPitch, double frameRate, const SXDetectionProgress& progress);

/// The pitch of each period, in cents.
void computePitches(std::span<const float> periods, std::span<float> pitches, double sampleRate);
