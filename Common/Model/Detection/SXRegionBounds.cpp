/*
 * Fits regions to separations and pitches. Regions can be matched with a nearby separation; tonal
 * ones can also be cut where the pitch changes, dropped when no pitch is credible, and given outer
 * bounds that cover the sound without gaps. Regions and separations must be in the order of time,
 * because both lists are walked once, forwards. Links between the pitch steps are made in
 * pruneTonalRegions, and boundTonalRegions relies on them.
 */
#include "Common/Model/Detection/SXRegionBounds.h"

#include <algorithm>

namespace {

using Measure = SXRawNoteSeparation::Measure;

constexpr double matchWindow = 0.07;   // seconds
constexpr double shortRegion = 0.05;   // seconds
constexpr float credibleScore = 0.65f; // of a pitch that is out of the ordinary

/// The likeliest pitch between two bins, or null.
const SXPitchMatrixPeak* findPeakBetween(const std::vector<SXPitchMatrixPeak*>& peaks, int32_t lowBin,
                                         int32_t highBin) {
    const SXPitchMatrixPeak* best = nullptr;
    for (const SXPitchMatrixPeak* peak : peaks)
        if (lowBin < peak->bin && peak->bin < highBin && peak->rawScore > (best ? best->rawScore : 0))
            best = peak;
    return best;
}

/// The quietest moment between two regions.
double findQuietestTime(std::span<const float> levels, double from, double to, double frameRate) {
    const auto first = std::min(static_cast<size_t>(from * frameRate), levels.size());
    const auto end = std::min(static_cast<size_t>(to * frameRate), levels.size());
    // With no frame between the two times the answer is `from` rounded down to a frame: 1.005 and
    // 1.009 at 100 frames a second both fall in frame 100, which gives 1.00.
    const auto lowest = std::min_element(levels.begin() + static_cast<ptrdiff_t>(first),
                                         levels.begin() + static_cast<ptrdiff_t>(std::max(first, end)));
    return static_cast<double>(lowest - levels.begin()) / frameRate;
}

/// The likeliest pitch at a time, or null where none is clear.
const SXPitchMatrixPeak* findClearPeak(const SXLinkedPitchSteps& steps, double time) {
    const auto step = static_cast<size_t>(std::max(time, 0.0) / SXParameters::stepDuration + 0.5);
    const bool isClear = step < steps.size() && !steps[step].empty() && steps[step][0]->rawScore > credibleScore;
    return isClear ? steps[step][0] : nullptr;
}

// A pitch that is unclear on either side counts as no change, so in doubt a note is not cut.
bool changesPitch(const SXLinkedPitchSteps& steps, double time) {
    constexpr double distance = 0.05; // seconds, at which both notes are heard alone
    constexpr int32_t quarterTone = SXParameters::binsPerOctave / 24;
    const SXPitchMatrixPeak* before = findClearPeak(steps, time - distance);
    const SXPitchMatrixPeak* after = findClearPeak(steps, time + distance);
    return before && after && std::abs(after->bin - before->bin) > quarterTone;
}

} // namespace

void matchRegionSeparations(std::span<SXDetectionRegion* const> regions, const SXSeparations& separations,
                            SXDetectionRegion::Kind kind, float minStrength, double duration) {
    const Measure rise = kind == SXDetectionRegion::Noisy ? Measure::HighBandRise : Measure::LevelRise;
    auto separation = separations.begin();
    for (size_t i = 0; i < regions.size(); ++i) {
        SXDetectionRegion& region = *regions[i];
        if (region.kind != kind)
            continue;
        double from = std::max(region.start - matchWindow, 0.0);
        // The search begins no earlier than halfway between two starts: with starts at 1.00 and
        // 1.06 the later region looks only after 1.03, not after 0.99.
        if (i > 0)
            from = std::max(from, (regions[i - 1]->start + region.start) / 2);
        const double to = std::min({region.start + matchWindow, duration, (region.start + region.end) / 2});

        region.separation = nullptr;
        // Far below zero, because a negative rise gives a negative score, and such a separation is
        // still taken when there is no better one.
        double bestScore = -1000;
        // The position is kept from region to region, so a separation that one region has looked
        // at is not offered to the next, and two regions never share one.
        for (; separation != separations.end() && (*separation)->getTime() <= to; ++separation) {
            const double time = (*separation)->getTime();
            const float strength = (*separation)->getStrength();
            if (time <= from || strength <= minStrength)
                continue;
            // Falls from 1 at the region's start to 0 at the edge of the window: 0.035 s away,
            // with a strength of 0.8 and a rise of 0.5, the score is 0.5 * 0.8 * 0.5 = 0.2.
            const double nearness = 1 - std::fabs(region.start - time) / matchWindow;
            const double score = nearness * strength * (*separation)->getMeasures()[rise];
            if (score > bestScore) {
                bestScore = score;
                region.separation = *separation;
            }
        }
    }
}

void matchRegionSeparations(SXDetectionRegions& regions, const SXSeparations& separations, float minStrength,
                            double duration) {
    if (regions.empty())
        return;
    std::vector<SXDetectionRegion*> pointers;
    for (SXDetectionRegion& region : regions)
        pointers.push_back(&region);
    // The kind of the first region stands for the whole list, so regions of another kind in it
    // would get no match.
    matchRegionSeparations(pointers, separations, regions[0].kind, minStrength, duration);
}

void splitTonalRegions(SXDetectionRegions& regions, const SXLinkedPitchSteps& steps, const SXSeparations& separations) {
    constexpr float smallestStrength = 0.2f;
    SXDetectionRegions parts;
    auto separation = separations.begin();
    for (SXDetectionRegion& region : regions) {
        for (; separation != separations.end(); ++separation) {
            const double time = (*separation)->getTime();
            // This separation may still cut the next region, so the walk stops without passing it.
            if (time >= region.end - shortRegion)
                break;
            if (time < region.start + shortRegion || (*separation)->getStrength() < smallestStrength ||
                !changesPitch(steps, time))
                continue;
            parts.emplace_back(region.start, time, region.kind);
            // The rest goes on as the region to be cut, so the next cut must lie at least 0.05 s
            // after this one.
            region.start = region.outerStart = time;
        }
        parts.push_back(region);
    }
    regions = std::move(parts);
}

void pruneTonalRegions(SXDetectionRegions& regions, SXLinkedPitchSteps& steps, const SXPitchRange& range) {
    linkPitchPeaks(steps);
    const int32_t mainBin = SXParameters::getBinForFrequency(range.mainPitch);
    const int32_t upperBin = SXParameters::getBinForFrequency(range.upperEdge);
    const int32_t lowerBin = SXParameters::getBinForFrequency(range.lowerEdge);
    std::erase_if(regions, [&](SXDetectionRegion& region) {
        const SXPitchMatrixPeak* peak = SXDetection_findBestPitchInPitchPeaksList(steps, region, false);
        if (!peak)
            return true;
        const bool isShort = region.end - region.start < shortRegion;
        // The edges decide whether a pitch is far away, but the distance is counted from the main
        // pitch. One octave costs 0.1, so a rawScore of 0.8 passes with 0.7, while two octaves
        // leave 0.6 and fail.
        const int32_t distance = peak->bin > upperBin   ? peak->bin - mainBin
                                 : peak->bin < lowerBin ? mainBin - peak->bin
                                                        : 0;
        // In the usual range only short regions are doubted: they need a credible score and a link
        // to a neighbouring step.
        if (distance <= 0)
            return isShort && (peak->rawScore < credibleScore || (!peak->previous && !peak->next));
        if (isShort)
            return true;

        // So far away a pitch must be clearer, else one in the usual range is taken.
        if (peak->rawScore - static_cast<float>(distance) / SXParameters::binsPerOctave * 0.1f >= credibleScore)
            return false;
        const SXPitchMatrixPeak* usual = findPeakBetween(steps[static_cast<size_t>(peak->step)], lowerBin, upperBin);
        if (usual)
            region.pitch = static_cast<float>(SXParameters::getFrequencyOfBin(usual->bin));
        return !usual;
    });
}

void boundTonalRegions(SXDetectionRegions& regions, const SXLinkedPitchSteps& steps, std::span<const float> levels,
                       const SXSeparations& separations, float minStrength, double duration, double frameRate) {
    matchRegionSeparations(regions, separations, minStrength, duration);
    double previousOuterEnd = 0;
    for (size_t i = 0; i < regions.size(); ++i) {
        SXDetectionRegion& region = regions[i];
        region.outerStart = previousOuterEnd;
        if (i + 1 == regions.size()) {
            region.outerEnd = duration;
        } else {
            // The transition to the next note decides if that note has a separation; otherwise a
            // quiet moment is searched for only in gaps of 10 ms or more.
            const SXDetectionRegion& next = regions[i + 1];
            if (next.separation)
                region.outerEnd = next.separation->getBoundaryTime();
            else if (next.start < region.end + 0.01)
                region.outerEnd = next.start;
            else
                region.outerEnd = findQuietestTime(levels, region.end, next.start, frameRate);
        }
        previousOuterEnd = region.outerEnd;

        region.start = std::max(region.start, region.outerStart);
        region.end = std::min(region.end, region.outerEnd);
        // Trimming may have cut off the moment the pitch was taken from, so it is looked up again
        // for the trimmed region.
        if (region.pitchTime < region.start || region.pitchTime > region.end)
            SXDetection_findBestPitchInPitchPeaksList(steps, region, false);
    }
}
