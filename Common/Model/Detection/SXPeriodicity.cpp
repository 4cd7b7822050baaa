/*
 * Measures how well a sound matches itself when shifted by a period. The sound is first turned
 * into points whose number in a period depends little on the pitch, so that high and low pitches
 * cost about the same and can be compared. The mean difference between the points and their
 * shifted copy, set against their deviation from the mean, gives the quality. The free functions
 * also serve the period tracking, which searches many lags over points that it makes once.
 */
#include "Common/Model/Detection/SXPeriodicity.h"

#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace {

// A period is looked at in about this many points, whatever the pitch.
constexpr double pointsPerPeriod = 172;
// How many periods are compared at the lowest and at the highest bin.
constexpr double periodsOfLowPitch = 2;
// The bins between take a number in proportion to their height: one in the middle compares 4
// periods.
constexpr double periodsOfHighPitch = 6;
constexpr float qualityOfConstantSound = 0.3333f;

/// Partial sums, one for each lane, so that the loop becomes vector code.
template <class Term>
float sumInLanes(int32_t count, Term&& term) {
    constexpr int32_t laneCount = 8;
    std::array<float, laneCount> lanes{};
    int32_t i = 0;
    // 20 terms fill the lanes twice, and the last 4 are added singly. Floats are summed in another
    // order than in a plain loop, so another lane count can change the last digits.
    for (; i + laneCount <= count; i += laneCount)
        for (int32_t lane = 0; lane < laneCount; ++lane)
            lanes[static_cast<size_t>(lane)] += term(i + lane);
    float sum = std::accumulate(lanes.begin(), lanes.end(), 0.0f);
    for (; i < count; ++i)
        sum += term(i);
    return sum;
}

} // namespace

// The ratio must be above 0. 2.9 gives 3, 0.29 gives 1/3 and 0.8 gives 1, so resampling needs no
// fractional positions.
double getResamplingStep(double ratio) {
    return ratio > 1 ? ZKTruncate<int32_t>(ratio + 0.5) : 1.0 / std::max(ZKTruncate<int32_t>(1 / ratio + 0.5), 1);
}

void resampleBlock(std::span<const float> samples, std::span<float> points, double step) {
    size_t made = 0;
    if (step > 1) {
        // Rounds because the step is a whole number kept as a double.
        const auto group = static_cast<size_t>(step + 0.5);
        made = std::min(points.size(), samples.size() / group);
        const float* source = samples.data();
        for (size_t i = 0; i < made; ++i, source += group) {
            float sum = 0;
            for (size_t k = 0; k < group; ++k)
                sum += source[k];
            // A sum, not a mean: points get larger with the group, which cancels out when a
            // difference is divided by the deviation.
            points[i] = sum;
        }
    } else {
        const auto parts = static_cast<size_t>(1 / step + 0.5);
        if (parts == 1) {
            made = std::min(points.size(), samples.size());
            std::copy_n(samples.begin(), made, points.begin());
        }
        // The last sample has no line to a next one, so 10 samples in 3 parts make 27 points.
        for (size_t i = 0; parts > 1 && i + 1 < samples.size() && made < points.size(); ++i) {
            const float slope = (samples[i + 1] - samples[i]) / static_cast<float>(parts);
            for (size_t k = 0; k < parts && made < points.size(); ++k)
                points[made++] = samples[i] + slope * static_cast<float>(k);
        }
    }
    std::fill(points.begin() + static_cast<ptrdiff_t>(made), points.end(), 0.0f);
}

float sumAbsoluteDifferences(const float* a, const float* b, int32_t count) {
    return sumInLanes(count, [a, b](int32_t i) { return std::fabs(a[i] - b[i]); });
}

// Needs at least one point, as none would give 0 / 0.
float getMeanDeviation(std::span<const float> points) {
    const auto count = static_cast<int32_t>(points.size());
    const float* data = points.data();
    const float mean = sumInLanes(count, [data](int32_t i) { return data[i]; }) / static_cast<float>(count);
    return sumInLanes(count, [data, mean](int32_t i) { return std::fabs(data[i] - mean); }) / static_cast<float>(count);
}

float SXPeriodicity::measurePeriodicity(double period, double periodCount, double centre) {
    // Two samples are the shortest period that can be told apart.
    if (period < 2)
        return 0;

    const double step = getResamplingStep(period / pointsPerPeriod);
    const auto periodLength = ZKTruncate<int32_t>(period / step + 0.5);
    auto pointCount = ZKTruncate<int32_t>(periodLength * periodCount);
    int32_t span = ZKTruncate<int32_t>(pointCount * step) + 1;
    const int32_t sampleCount = _sound.getSampleCount();
    // When the sound is shorter than the wanted periods, all of it is compared.
    if (span > sampleCount) {
        span = sampleCount;
        pointCount = ZKTruncate<int32_t>(sampleCount / step);
    }
    pointCount = std::max(pointCount, 2);

    const int32_t start = std::max(std::min(ZKTruncate<int32_t>(centre) - span / 2, sampleCount - span - 1), 0);
    // The buffer is kept from call to call, so one object can't measure in two threads at once.
    _points.resize(static_cast<size_t>(pointCount));
    resampleBlock(_sound.samples.subspan(static_cast<size_t>(start)), _points, step);
    const float deviation = getMeanDeviation(_points);
    // Written as a negation so that a deviation that is not a number ends here too.
    if (!(deviation > 0))
        return qualityOfConstantSound;

    float quality = -10000;
    // The length was rounded to whole points, so its neighbours are tried as well. If the sound is
    // too short for even the first lag, the answer stays at -10000.
    for (int32_t lag = std::max(periodLength - 1, 1); lag <= periodLength + 1 && lag < pointCount; ++lag) {
        const int32_t count = pointCount - lag;
        const float difference = sumAbsoluteDifferences(_points.data(), _points.data() + lag, count);
        quality = std::max(quality, 1 - difference / static_cast<float>(2 * count) / deviation);
    }
    return quality;
}

void SXPeriodicity::rescorePitchPeaks(std::span<SXPitchMatrixPeak> peaks, double centre, double tiltBase) {
    for (SXPitchMatrixPeak& peak : peaks) {
        const double height = static_cast<double>(peak.bin) / SXParameters::binCount;
        const double periodCount = periodsOfLowPitch + height * (periodsOfHighPitch - periodsOfLowPitch);
        const double period = _sound.sampleRate / SXParameters::getFrequencyOfBin(peak.bin);
        const double octaves = static_cast<double>(peak.bin) / SXParameters::binsPerOctave;
        peak.rawScore = measurePeriodicity(period, periodCount, centre);
        // With a tilt of 1.1 a peak two octaves up counts 1.21 times. The raw score stays without
        // the tilt, and the order of the peaks is left as it was.
        peak.value = static_cast<float>(std::pow(tiltBase, octaves)) * peak.rawScore;
    }
}
