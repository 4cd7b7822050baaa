#pragma once

#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXPitchMatrixPeak.h"

#include <span>
#include <vector>

/// The step between points that makes `ratio` samples of one point as nearly as a whole number, or a whole part, can.
double getResamplingStep(double ratio);

/// Makes points of samples: sums of whole groups for steps above 1, straight lines between the samples for steps below
/// it. Points beyond the samples are 0.
void resampleBlock(std::span<const float> samples, std::span<float> points, double step);
float sumAbsoluteDifferences(const float* a, const float* b, int32_t count);
/// The mean distance of the points from their mean.
float getMeanDeviation(std::span<const float> points);

/// Tells how well a sound repeats itself after a given period.
class SXPeriodicity {
public:
    explicit SXPeriodicity(const SXMonoSound& sound) : _sound(sound) {}

    /// 1 for a sound that repeats itself, about 0.3 for noise. The period is in samples, the centre a sample position.
    float measurePeriodicity(double period, double periodCount, double centre);
    /// Replaces the score of each peak by the periodicity there. Pitches an octave higher count `tiltBase` times as
    /// much.
    void rescorePitchPeaks(std::span<SXPitchMatrixPeak> peaks, double centre, double tiltBase);

private:
    SXMonoSound _sound;
    std::vector<float> _points;
};
