#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXPitchMatrix.h"
#include "Common/Model/Signal/SXSmoothing.h"

#include <limits>
#include <vector>

/// How one band of a sound rises and falls.
struct SXBandOnsets {
    std::vector<float> strengths;     ///< of each frame: how much more sound lies ahead of it than behind it
    std::vector<float> levels;        ///< of each frame
    std::vector<SXCurvePoint> onsets; ///< seconds and strengths
};

struct SXOnsetBands {
    SXBandOnsets low;
    SXBandOnsets high;
};

/// Parts the sound at the corner. It takes little memory, however long the sound is.
SXOnsetBands computeOnsetCurves(const SXMonoSound& sound, double corner, int32_t frameCount, double frameRate,
                                const SXDetectionProgress& progress);

/// The pitch of each region as a corner for a filter of frame curves, from the middle between two regions on.
std::vector<SXCurvePoint> regionPitchPoints(const SXDetectionRegions& regions);

/// Takes out of a curve what moves as quickly as the pitch, by filters that fade into one another. No value stays below
/// the floor.
void filterCurveByPoints(std::span<const SXCurvePoint> points, std::span<float> curve, double frameRate,
                         float floor = -std::numeric_limits<float>::infinity());

/// How much higher than usual the high band stands in each frame, as a part of the greatest possible; 0 where its share
/// is the usual one.
struct SXBandBalance {
    std::vector<float> curve;
    float usualRatio; ///< of the whole level to the high band
};
SXBandBalance logRatioCurve(std::span<const float> highBand, std::span<const float> levels, float threshold,
                            double frameRate);
