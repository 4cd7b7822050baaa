/*
 * Turns levels, separations and pitch candidates into a few numbers about the kind of sound. One
 * function averages how early and how steeply the sound falls behind the separations, one looks
 * for a common period in the distances between them, and one gathers figures over the loud
 * regions. The helpers handle a single stretch, histogram or path, and the functions at the end
 * combine their results. The last one also changes the regions it is given.
 */
#include "Common/Model/Detection/SXMaterial.h"

#include "Common/Model/Detection/SXRegionBounds.h"
#include "Common/Model/Signal/SXSmoothing.h"
#include "Common/Model/Signal/SXStatistics.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <numeric>

namespace {

// -- Decay

/// The levels behind one separation, at most 0.15 s of them.
struct Decay {
    float centre; ///< frames until half of the sound has passed
    float ratio;  ///< by which the high band falls within 0.06 s
};

// Both spans must have the same length. A silent high band gives the ratio 1, that is no fall. In
// complete silence the centre is `count`, since no partial sum exceeds half of zero.
Decay measureDecay(std::span<const float> levels, std::span<const float> highLevels, float highBandWeight,
                   double frameRate) {
    const size_t count = levels.size();
    float peak = 0;
    float steepest = 0;
    float steepestLevel = 0;
    size_t peakIndex = 0;
    size_t steepestIndex = 0;
    std::vector<float> sums(count);
    float sum = 0;
    for (size_t i = 0; i < count; ++i) {
        const float high = highLevels[i];
        // The peak must lie in the first half, so that frames are left in which it can fall. Of
        // equal levels the later one wins, and a new peak discards the slope measured from the one
        // before.
        if (i < count / 2 && high >= peak) {
            peak = high;
            peakIndex = steepestIndex = i;
            steepest = 0;
        }
        if (i > peakIndex) {
            const float slope = (peak - high) / static_cast<float>(i - peakIndex);
            if (slope > steepest) {
                steepest = slope;
                steepestIndex = i;
                steepestLevel = high;
            }
        }
        sums[i] = sum += levels[i] + highBandWeight * high;
    }

    const float half = sum / 2;
    const auto middle = std::find_if(sums.begin(), sums.end(), [=](float value) { return value > half; });
    auto centre = static_cast<float>(middle - sums.begin());
    // Takes the frame before if its sum is nearer to the half: with the sums 3, 4 and 10 the half
    // is 5 and frame 2 the first above it, but 4 is nearer than 10, so the centre is 1.
    if (middle != sums.end() && middle != sums.begin() && *middle - half > half - middle[-1])
        --centre;

    const auto distance = static_cast<float>(steepestIndex) - static_cast<float>(peakIndex / 2);
    const bool hasFallen = distance > 0 && peak > 0;
    // Stretches the fall to 0.06 s as if it were exponential. At 441 frames a second, with the
    // peak in frame 4 and half its level in frame 15, the distance is 15 - 2 = 13, the exponent
    // 26.46 / 13 = 2.04 and the ratio 0.24.
    const auto exponent = static_cast<float>(0.06 * frameRate) / distance;
    return {centre, hasFallen ? std::pow(steepestLevel / peak, exponent) : 1};
}

// -- Rhythm

/// The most frequent distance between separations, found in a curve with a bump at each of them.
class RhythmHistogram {
public:
    explicit RhythmHistogram(double frameRate) : _frameRate(frameRate) {}

    void add(float interval) { _points.push_back({interval * _frameRate + margin, 1}); }

    /// The part of all distances that is near the most frequent one, its half or its double. `longest` is the longest.
    float measure(float longest, float* period) {
        std::vector<float> curve(ZKTruncate<size_t>(longest * _frameRate) + 2 * margin);
        buildBumpCurve(curve, margin, _points);
        const float total = std::accumulate(curve.begin(), curve.end(), 0.0f);
        const auto highest = std::max_element(curve.begin(), curve.end()) - curve.begin();
        *period = static_cast<float>(static_cast<double>(highest - margin) / _frameRate);

        float sum = 0;
        float distance = 2 * *period;
        for (int32_t i = 0; i < 3; ++i) {
            // Since the points are shifted by the margin, a window of 21 frames that starts here
            // has the distance in its middle.
            const auto first = std::min(ZKTruncate<size_t>(distance * _frameRate), curve.size());
            const auto end = std::min(first + 2 * margin + 1, curve.size());
            sum = std::accumulate(curve.begin() + static_cast<ptrdiff_t>(first),
                                  curve.begin() + static_cast<ptrdiff_t>(end), sum);
            distance /= 2;
            // At 441 frames a second 0.07 s are 30 frames. As windows for shorter distances are
            // skipped, those that remain start more than 21 frames apart and no frame is counted
            // twice.
            if (distance < 0.07f)
                break;
        }
        return total > 0 ? sum / total : 0;
    }

private:
    static constexpr int32_t margin = 10; // frames, before the shortest distance and behind the longest

    double _frameRate;
    std::vector<SXCurvePoint> _points;
};

// -- Loud regions

/// The candidates around a chosen one that are linked with it, within the steps.
std::vector<const SXPitchMatrixPeak*> followLinks(const SXPitchMatrixPeak* chosen, int32_t first, int32_t end) {
    std::vector<const SXPitchMatrixPeak*> path;
    for (const SXPitchMatrixPeak* peak = chosen; peak && peak->step >= first; peak = peak->previous)
        path.push_back(peak);
    std::reverse(path.begin(), path.end());
    for (const SXPitchMatrixPeak* peak = chosen->next; peak && peak->step < end; peak = peak->next)
        path.push_back(peak);
    if (path.size() > 1)
        return path;

    // A candidate alone within the steps takes its stronger neighbour from outside them, if that
    // scores above 0.1. A missing neighbour counts 0, so the pointer inserted is not null.
    const float before = chosen->previous ? chosen->previous->rawScore : 0;
    const float after = chosen->next ? chosen->next->rawScore : 0;
    if (std::max(before, after) > 0.1f)
        path.insert(after >= before ? path.end() : path.begin(), after >= before ? chosen->next : chosen->previous);
    return path;
}

/// Adds up how the pitch moves along the paths.
struct PitchMovement {
    // Needs at least two candidates: an empty path has no lowest bin, and a single one adds weight
    // but no distance, so `distanceCount` could still be zero when it is divided by.
    void add(const std::vector<const SXPitchMatrixPeak*>& path) {
        const size_t quarter = path.size() / 4;
        const auto hasLowerBin = [](const auto* a, const auto* b) { return a->bin < b->bin; };
        // The spread leaves out the ends, so that glides there don't widen it: of 10 candidates
        // the first 2 and the last 2 are dropped and the weight is 6. The distances below take the
        // whole path.
        const auto [lowest, highest] = std::minmax_element(path.begin() + static_cast<ptrdiff_t>(quarter),
                                                           path.end() - static_cast<ptrdiff_t>(quarter), hasLowerBin);
        const auto weight = static_cast<double>(path.size() - 2 * quarter);
        spreadSum += ((*highest)->bin - (*lowest)->bin) * weight;
        weightSum += weight;
        for (size_t i = 1; i < path.size(); ++i)
            distanceSum += std::abs(path[i]->bin - path[i - 1]->bin);
        distanceCount += static_cast<double>(path.size() - 1);
    }

    double spreadSum = 0; // bins
    double weightSum = 0;
    double distanceSum = 0;
    double distanceCount = 0;
};

} // namespace

float measureSeparationDecay(const SXSeparations& separations, std::span<const float> levels,
                             std::span<const float> highLevels, float highBandWeight, double frameRate) {
    if (separations.empty())
        return 0;
    const auto window = static_cast<size_t>(0.15 * frameRate);
    const auto getFrame = [&](size_t index) {
        return index < separations.size()
                   ? std::min(ZKTruncate<size_t>(separations[index]->getTime() * frameRate) + 1, levels.size())
                   : levels.size();
    };
    float centreSum = 0;
    float ratioSum = 0;
    for (size_t i = 0; i < separations.size(); ++i) {
        const size_t first = getFrame(i);
        // Separations in the same frame or out of order give an empty stretch; without the inner
        // maximum the unsigned difference would wrap.
        const size_t count = std::min(std::max(getFrame(i + 1), first) - first, window);
        const Decay decay =
            measureDecay(levels.subspan(first, count), highLevels.subspan(first, count), highBandWeight, frameRate);
        // Divided by the whole window, so that a stretch cut short by the next separation doesn't
        // seem to have a late centre.
        centreSum += decay.centre / static_cast<float>(window);
        ratioSum += decay.ratio;
    }
    const auto count = static_cast<float>(separations.size());
    // A mean centre of 0.55 or later gives 0, one of 0.2 gives (0.35 / 0.55)^0.7 = 0.73. With a
    // fall of 0.4 the result is (0.73 + 0.4 + 0.73) / 3 = 0.62: the clearer sign counts twice.
    const float earliness = std::pow(std::max(1 - centreSum / count - 0.45f, 0.0f) / 0.55f, 0.7f);
    const float fall = 1 - ratioSum / count;
    return (earliness + fall + std::max(earliness, fall)) / 3;
}

float measureRhythmRegularity(const SXSeparations& separations, double frameRate) {
    if (separations.size() < 6)
        return 0.5f;
    // Must leave `last + 1` a valid index, because the passes read `separations[i + 2]` for `i` up
    // to `last - 1`. With 6 separations close together it ends at 4.
    size_t last = 1; // within 10 seconds
    while (last + 2 < separations.size() && separations[last + 1]->getTime() <= separations[0]->getTime() + 10)
        ++last;

    float regularity = 0;
    float period = 0;
    // First the distances to the next separation, then also those to the one behind it, then whatever fits the period.
    for (int32_t pass = 0; pass < 3; ++pass) {
        // Each pass builds on the period of the one before. If the distances alternate between 0.3
        // and 0.2 s, the second pass adds 0.5 s for each `i`, which becomes the period, and the
        // third counts nothing else, as it skips the separation in between.
        RhythmHistogram histogram(frameRate);
        float longest = 0;
        for (size_t i = 0; i < last; ++i) {
            const auto one = static_cast<float>(separations[i + 1]->getTime() - separations[i]->getTime());
            const auto two = static_cast<float>(separations[i + 2]->getTime() - separations[i]->getTime());
            // `period` is positive here, as the loop ends otherwise. With a period of 0.5 s,
            // distances from about 0.455 to 0.55 s fit.
            const bool fitsPeriod = pass == 2 && std::max(two / period, period / two) < 1.1f;
            if (!fitsPeriod)
                histogram.add(one);
            if (pass == 1 || fitsPeriod)
                histogram.add(two);
            longest = std::max(longest, pass == 1 || fitsPeriod ? two : one);
            if (fitsPeriod)
                ++i;
        }
        if (longest > 0)
            regularity = std::max(regularity, histogram.measure(longest, &period));
        if (period <= 0)
            break;
    }
    return regularity;
}

SXLoudRegionStatistics computeLoudRegionStatistics(SXDetectionRegions& regions, const SXLinkedPitchSteps& steps,
                                                   const SXSeparations& separations, float minStrength,
                                                   double duration) {
    SXLoudRegionStatistics statistics;
    if (regions.empty())
        return statistics;

    PitchMovement movement;
    std::vector<float> dutyRatios;
    double qualitySum = 0;
    double stepCount = 0;
    for (size_t i = 0; i < regions.size(); ++i) {
        SXDetectionRegion& region = regions[i];
        // Longer pauses are left out. A region from 1.0 to 1.3 s with the next one at 1.5 s gives
        // 0.3 / 0.5 = 0.6.
        if (i + 1 < regions.size() && regions[i + 1].start < region.end + 2)
            dutyRatios.push_back(
                static_cast<float>((region.end - region.start) / (regions[i + 1].start - region.start)));

        const auto first = static_cast<int32_t>(region.start / SXParameters::stepDuration);
        // Adding 0.7 includes a last step once the region covers about 0.3 of it: 1.31 s is 65.5
        // steps, so `end` is 66.
        const auto end = std::min(static_cast<int32_t>(region.end / SXParameters::stepDuration + 0.7),
                                  static_cast<int32_t>(steps.size()));
        if (const SXPitchMatrixPeak* peak = SXDetection_findBestPitchInPitchPeaksList(steps, region, false)) {
            const std::vector<const SXPitchMatrixPeak*> path = followLinks(peak, first, end);
            if (path.size() > 1)
                movement.add(path);
        }
        for (int32_t step = first; step < end; ++step) {
            const std::vector<SXPitchMatrixPeak*>& peaks = steps[static_cast<size_t>(step)];
            qualitySum += peaks.empty() ? 0.3f : peaks[0]->rawScore;
            ++stepCount;
        }
    }

    constexpr double centsPerBin = 1200.0 / SXParameters::binsPerOctave;
    if (stepCount > 0)
        statistics.quality = std::max(static_cast<float>(qualitySum / stepCount), statistics.quality);
    if (movement.weightSum > 0) {
        const double binsPerStep = movement.distanceSum / movement.distanceCount;
        // A bin is 20 cents and a step 20 ms, so one bin a step makes 1 cent a millisecond.
        statistics.pitchRate = static_cast<float>(binsPerStep * centsPerBin / SXParameters::stepDuration / 1000);
        statistics.pitchSpread = static_cast<float>(movement.spreadSum / movement.weightSum * centsPerBin);
    }
    if (!dutyRatios.empty())
        statistics.dutyRatio = calcMedian(dutyRatios);

    // Has to come before the strengths and the share, which both read `region.separation`. Regions
    // without one stay in the median with 0.01.
    matchRegionSeparations(regions, separations, minStrength, duration);
    std::vector<float> strengths;
    for (const SXDetectionRegion& region : regions)
        strengths.push_back(region.separation ? region.separation->getStrength() : 0.01f);
    statistics.onsetStrength = calcMedian(strengths);
    const auto matched = std::count_if(regions.begin(), regions.end(), [](auto& region) { return region.separation; });
    statistics.onsetShare = static_cast<float>(matched) / static_cast<float>(regions.size());
    return statistics;
}
