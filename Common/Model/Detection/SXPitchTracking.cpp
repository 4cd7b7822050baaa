/*
 * Cuts a sound into regions and gives each of them one pitch. trackPitch leaves out the candidates
 * from the upper edge on, measures level and quality of each step, finds the regions from these
 * and links the candidates of neighbouring steps. In each region the links are then followed as
 * paths, and the pitch is read off the best one. Linking has to come first, as the paths depend on
 * the ranks and pointers it sets. The result points into the caller's peaks, which must stay in
 * place as long as it is used.
 */
#include "Common/Model/Detection/SXPitchTracking.h"

#include "Common/Model/Detection/SXTonalRegions.h"
#include "Common/Model/Signal/SXSmoothing.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr size_t linkedPeakCount = 4;
constexpr int32_t greatestLinkedDistance = 20; // bins; so far apart two steps have nothing to do with each other
constexpr float lowestPitchScore = 0.4f;

using Path = std::vector<SXPitchMatrixPeak*>;

// -- The best way through the candidates

/// The rank at which a path goes on behind the peak, or -1 when it ends there. A path leaves the first rank only when
/// it comes back soon.
int32_t getNextRank(const SXPitchMatrixPeak& peak) {
    const auto hasBestNext = [](const SXPitchMatrixPeak* from) { return from->next && from->next->rank == 0; };
    if (hasBestNext(&peak))
        return 0;
    // The detour is one step of rank 1, after which two of rank 0 have to follow. The order of the
    // tests matters: hasBestNext(peak.next) makes sure that next->next is not null.
    const bool comesBack = peak.next && peak.next->rank == 1 && hasBestNext(peak.next) && hasBestNext(peak.next->next);
    return comesBack ? 1 : -1;
}

std::vector<Path> findPaths(const SXLinkedPitchSteps& steps, size_t first, size_t end) {
    std::vector<Path> paths;
    int32_t rank = -1;
    for (size_t step = first; step < end; ++step) {
        const std::vector<SXPitchMatrixPeak*>& peaks = steps[step];
        // The path needs no ending here: no peak of the step before can have a link into an empty
        // step, so the rank is already -1.
        if (peaks.empty())
            continue;
        if (rank < 0)
            paths.emplace_back();
        const auto index = std::min(static_cast<size_t>(std::max(rank, 0)), peaks.size() - 1);
        paths.back().push_back(peaks[index]);
        rank = getNextRank(*peaks[index]);
    }
    return paths;
}

// Smoothing keeps a single high score among low ones from deciding between paths.
float getSmoothedPeak(const Path& path) {
    std::vector<float> scores(path.size());
    std::transform(path.begin(), path.end(), scores.begin(), [](const auto* peak) { return peak->rawScore; });
    smoothExponentialWidth(scores, 3, SXEdgeMode::Constant);
    return *std::max_element(scores.begin(), scores.end());
}

/// The path with the highest score, short ones left out; null when there is none.
const Path* chooseBestPath(std::vector<Path>& paths) {
    size_t longest = 0;
    for (const Path& path : paths)
        longest = std::max(longest, path.size());
    // If the longest path has 10 steps, those with fewer than 7 go. For 2 the division would give
    // 1 and let single steps through.
    const size_t shortest = longest == 2 ? 2 : longest * 7 / 10;
    std::erase_if(paths, [=](const Path& path) { return path.size() < shortest; });
    // A lone path is taken whatever its scores. The answer points into `paths`, which the caller
    // has to keep.
    if (paths.size() == 1)
        return &paths[0];

    const Path* best = nullptr;
    float bestScore = 0;
    for (const Path& path : paths) {
        const float score = getSmoothedPeak(path);
        if (score > bestScore) {
            bestScore = score;
            best = &path;
        }
    }
    return best;
}

// -- Levels and qualities of the steps

/// The level around each step, over about two periods of its best pitch.
std::vector<float> measureStepLevels(const SXLinkedPitchSteps& steps, float mainPitch, const SXMonoSound& sound) {
    std::vector<float> levels(steps.size());
    // Steps without candidates use the pitch of the last step that had one, at first the main
    // pitch.
    double pitch = mainPitch;
    for (size_t step = 0; step < steps.size(); ++step) {
        if (!steps[step].empty())
            pitch = SXParameters::getFrequencyOfBin(steps[step][0]->bin);
        // For 100 Hz at a sample rate of 44100 Hz this is 463 samples to either side.
        const int64_t halfWindow = static_cast<int64_t>(2.1 * sound.sampleRate / pitch) / 2;
        const auto centre =
            static_cast<int64_t>(static_cast<double>(step) * SXParameters::stepDuration * sound.sampleRate);
        const int64_t start = std::max<int64_t>(centre - halfWindow, 0);
        const int64_t end = std::min<int64_t>(centre + halfWindow, sound.getSampleCount());
        // Nothing of the sound lies in the window, and the level stays 0.
        if (start >= end)
            continue;
        float sum = 0;
        for (int64_t i = start; i < end; ++i)
            sum += std::fabs(sound.samples[static_cast<size_t>(i)]);
        levels[step] = sum / static_cast<float>(end - start);
    }
    smoothExponential(levels, std::exp(-0.625f), SXEdgeMode::Zero, 0, 0, false);
    return levels;
}

std::vector<float> getStepQualities(const SXLinkedPitchSteps& steps) {
    std::vector<float> qualities(steps.size());
    for (size_t step = 0; step < steps.size(); ++step)
        qualities[step] = steps[step].empty() ? 0 : steps[step][0]->rawScore;
    smoothCosine(qualities, 2, SXEdgeMode::Constant);
    return qualities;
}

/// Values of steps as values of frames, by straight lines.
std::vector<float> spreadOverFrames(std::span<const float> values, int32_t frameCount, double frameRate) {
    std::vector<float> frames(static_cast<size_t>(frameCount));
    // A line needs two values; with fewer, all frames stay 0.
    if (values.size() < 2)
        return frames;
    for (size_t frame = 0; frame < frames.size(); ++frame) {
        const double position = std::min(static_cast<double>(frame) / frameRate / SXParameters::stepDuration,
                                         static_cast<double>(values.size() - 1));
        // Keeps a value behind the step for the line to lead to. Of five values, position 4
        // becomes step 3 with a fraction of 1, which gives the last value.
        const size_t step = std::min(static_cast<size_t>(position), values.size() - 2);
        frames[frame] =
            values[step] + (values[step + 1] - values[step]) * static_cast<float>(position - static_cast<double>(step));
    }
    return frames;
}

} // namespace

// Keeps the order of the candidates and a list for each step, even an empty one, so that indices
// still stand for time. The pointers lead into `steps`, whose lists must not be resized or moved
// while they are in use.
SXLinkedPitchSteps getPitchPeaksBelow(SXPitchSteps& steps, int32_t endBin) {
    SXLinkedPitchSteps chosen(steps.size());
    for (size_t step = 0; step < steps.size(); ++step)
        for (SXPitchMatrixPeak& peak : steps[step])
            if (peak.bin < endBin)
                chosen[step].push_back(&peak);
    return chosen;
}

// The peaks of a step choose in order of rank, each the nearest one of the next step that is still
// free. If bins 100 and 104 are followed by 103 alone, 100 takes it when ranked first, and 104
// goes without although it is nearer. So a peak has at most one link to either side.
void linkPitchPeaks(SXLinkedPitchSteps& steps) {
    const auto getLinked = [](std::vector<SXPitchMatrixPeak*>& peaks) {
        return std::span(peaks).first(std::min(peaks.size(), linkedPeakCount));
    };
    // All steps are reset before the first is linked, because linking a step also writes to the
    // one after it.
    for (std::vector<SXPitchMatrixPeak*>& peaks : steps) {
        int32_t rank = 0;
        for (SXPitchMatrixPeak* peak : getLinked(peaks)) {
            peak->rank = rank++;
            peak->isTaken = false;
            peak->next = peak->previous = nullptr;
        }
    }
    for (size_t step = 0; step + 1 < steps.size(); ++step) {
        for (SXPitchMatrixPeak* peak : getLinked(steps[step])) {
            int32_t smallestDistance = greatestLinkedDistance;
            for (SXPitchMatrixPeak* candidate : getLinked(steps[step + 1])) {
                const int32_t distance = std::abs(candidate->bin - peak->bin);
                if (!candidate->isTaken && distance < smallestDistance) {
                    smallestDistance = distance;
                    peak->next = candidate;
                }
            }
            if (peak->next) {
                peak->next->previous = peak;
                peak->next->isTaken = true;
            }
        }
    }
}

SXPitchMatrixPeak* SXDetection_findBestPitchInPitchPeaksList(const SXLinkedPitchSteps& steps, SXDetectionRegion& region,
                                                             bool useMeanBin) {
    // The step before the region still has the pitch of the note before.
    const auto first = static_cast<size_t>(std::ceil(std::max(region.start, 0.0) / SXParameters::stepDuration));
    // The end is exclusive. Counted in steps, a region that ends at 20.4 gives 21 and still takes
    // in step 20, while 20.2 gives 20 and stops at step 19.
    const auto end = static_cast<size_t>(std::max(region.end, 0.0) / SXParameters::stepDuration + 0.7);
    std::vector<Path> paths = findPaths(steps, first, std::min(end, steps.size()));
    const Path* path = chooseBestPath(paths);

    // These values remain if there is no path or none of its scores is above 0.4.
    region.pitch = -1;
    region.pitchTime = -1;
    SXPitchMatrixPeak* chosen = nullptr;
    float bestScore = lowestPitchScore;
    for (SXPitchMatrixPeak* peak : path ? *path : Path()) {
        if (peak->rawScore > bestScore) {
            bestScore = peak->rawScore;
            chosen = peak;
        }
    }
    if (!chosen)
        return nullptr;
    // The mean runs over the whole path: bins 100, 102 and 104 give 102, whichever scored best.
    // The time is that of the best peak in either case.
    double bin = chosen->bin;
    if (useMeanBin)
        bin = std::accumulate(path->begin(), path->end(), 0.0, [](double sum, auto* peak) { return sum + peak->bin; }) /
              static_cast<double>(path->size());
    region.pitch = static_cast<float>(SXParameters::getFrequencyOfBin(bin));
    region.pitchTime = chosen->step * SXParameters::stepDuration;
    return chosen;
}

SXTrackedPitch trackPitch(SXPitchSteps& steps, const SXPitchRange& range, float levelThreshold,
                          const SXMonoSound& sound, int32_t frameCount, double frameRate) {
    SXTrackedPitch tracked;
    tracked.steps = getPitchPeaksBelow(steps, SXParameters::getBinForFrequency(range.upperEdge));
    const std::vector<float> levels = measureStepLevels(tracked.steps, range.mainPitch, sound);
    const std::vector<float> qualities = getStepQualities(tracked.steps);
    // The time constant is three periods of the main pitch but at least 0.02 s: 0.03 s at 100 Hz,
    // 0.02 s from 150 Hz on.
    const SXTonalRegionSettings settings = {.rise = {.timeConstant = std::max(3.0 / range.mainPitch, 0.02),
                                                     .ratioThreshold = 0.75f,
                                                     .minimumPeakRatio = 1,
                                                     .levelThreshold = levelThreshold},
                                            .scoreSmoothing = 0,
                                            .slowSmoothing = 8,
                                            .segmentSmoothing = 5};
    tracked.regions = findTonalRegions(levels, {}, qualities, settings, 1 / SXParameters::stepDuration);

    linkPitchPeaks(tracked.steps);
    float pitch = range.mainPitch;
    for (SXDetectionRegion& region : tracked.regions) {
        SXDetection_findBestPitchInPitchPeaksList(tracked.steps, region, true);
        // A region without a pitch of its own takes that of the region before, or the main pitch
        // if there is none. Its pitchTime stays -1, by which it can still be told apart.
        if (region.pitch <= 0)
            region.pitch = pitch;
        pitch = region.pitch;
    }
    tracked.qualities = spreadOverFrames(qualities, frameCount, frameRate);
    return tracked;
}
