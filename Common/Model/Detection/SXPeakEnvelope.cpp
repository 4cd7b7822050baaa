/*
 * Takes the loudest sample on both sides of each frame, draws a straight line between the two
 * peaks and reads the level off it at the frame. Windows stop at separations, and the finished
 * levels are smoothed note by note, so that one note doesn't leak into the next. The separations
 * are walked once from front to back and must therefore be in order of time. Smoothing the periods
 * is a step of its own, which cuts the curve at jumps instead.
 */
#include "Common/Model/Detection/SXPeakEnvelope.h"

#include "Common/Model/Signal/SXSmoothing.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

namespace {

constexpr float smallestLevel = 0.0001f;

/// The frame near the separation at which the period jumps, or -1.
int32_t findPeriodJump(std::span<const float> periods, int32_t frame) {
    // Steps of 10 samples or less are no jump. Of several equally great ones the first wins, as
    // the comparison below is strict.
    float greatest = 10; // samples
    int32_t jump = -1;
    for (int32_t i = frame - 4; i <= frame + 4; ++i) {
        const auto index = static_cast<size_t>(i);
        const float distance = std::fabs(periods[index] - periods[index - 1]);
        if (distance > greatest) {
            greatest = distance;
            jump = i;
        }
    }
    return jump;
}

struct Peak {
    float level = smallestLevel;
    int64_t position;
};

// An empty or silent range answers `from` with the smallest level, so the position can be used in
// any case.
Peak findPeak(std::span<const float> samples, int64_t from, int64_t to) {
    Peak peak = {.position = from};
    for (int64_t i = from; i < to; ++i) {
        const float level = std::fabs(samples[static_cast<size_t>(i)]);
        if (level > peak.level)
            peak = {level, i};
    }
    return peak;
}

/// Smooths what follows the rise at the beginning of a note, but not the rise.
void smoothNote(std::span<float> levels, size_t start, size_t end, float width) {
    size_t onset = start;
    float greatestRise = 0;
    // The onset is sought in the first 7 frames. The rise into the first of them is measured from
    // the end of the note before, which has been smoothed by then, and at frame 0 from the
    // smallest level.
    for (size_t i = start; i < std::min(start + 7, end); ++i) {
        const float rise = levels[i] - (i > 0 ? levels[i - 1] : smallestLevel);
        if (rise > greatestRise) {
            greatestRise = rise;
            onset = i;
        }
    }
    smoothExponentialWidth(levels.subspan(onset, end - onset), width, SXEdgeMode::PointReflection);
}

void smoothNotes(std::span<float> levels, std::span<const float> periods, const SXSeparations& separations, double hop,
                 double frameRate) {
    const auto scale = static_cast<float>(frameRate / SXParameters::frameRate);
    if (separations.empty()) {
        smoothExponentialWidth(levels, 10 * scale, SXEdgeMode::Constant);
        return;
    }
    size_t start = 0;
    for (size_t i = 0; i <= separations.size(); ++i) {
        // A note includes the frame in which its separation falls: at 50.4 frames it ends before
        // frame 51. The lower bound `start` leaves an empty note, skipped below, when two
        // separations share a frame.
        const size_t end =
            i == separations.size()
                ? levels.size()
                : std::clamp(ZKTruncate<size_t>(separations[i]->getTime() * frameRate) + 1, start, levels.size());
        if (start == end)
            continue;
        const float period = periods[(start + end) / 2 < periods.size() ? (start + end) / 2 : start];
        // Long periods need a wider smoothing, or their ripple would stay: a period of 800 samples
        // with a hop of 100 gives 16 frames before scaling, one of 200 gives the least, 6.
        smoothNote(levels, start, end, std::max(6.0f, 2 * period / static_cast<float>(hop)) * scale);
        start = end;
    }
}

} // namespace

void smoothPeriodsBetweenSeparations(std::span<float> periods, int32_t first, int32_t end,
                                     const SXSeparations& separations, double frameRate) {
    const auto width = static_cast<float>(5 * frameRate / SXParameters::frameRate);
    // The subspan keeps the smoothing from seeing values across a jump, which would otherwise be
    // blurred into a slide.
    const auto smooth = [&](int32_t from, int32_t to) {
        smoothExponentialWidth(periods.subspan(static_cast<size_t>(from), static_cast<size_t>(to - from)), width,
                               SXEdgeMode::Constant);
    };
    int32_t start = first;
    for (const ZKRef<SXRawNoteSeparation>& separation : separations) {
        const auto frame = ZKTruncate<int32_t>(separation->getTime() * frameRate);
        // The search for a jump reads from 5 frames before the separation to 4 after it; this
        // keeps it within the range.
        if (frame - 5 <= first || frame + 5 >= end)
            continue;
        const int32_t jump = findPeriodJump(periods, frame);
        // Separations without a jump (-1), or with one that has been used already, don't divide
        // the curve.
        if (jump > start) {
            smooth(start, jump);
            start = jump;
        }
    }
    smooth(start, end);
}

std::vector<float> computePeakEnvelope(const SXMonoSound& sound, std::span<const float> periods,
                                       const SXSeparations& separations, double frameRate) {
    const double hop = sound.sampleRate / frameRate;
    const int64_t sampleCount = sound.getSampleCount();
    auto separation = separations.begin();
    const auto getNextBoundary = [&] {
        return separation == separations.end() ? sampleCount
                                               : ZKTruncate<int64_t>((*separation)->getTime() * sound.sampleRate);
    };

    std::vector<float> levels(periods.size());
    int64_t previousBoundary = 0;
    int64_t nextBoundary = getNextBoundary();
    float previousLevel = smallestLevel;
    for (size_t frame = 0; frame < periods.size(); ++frame) {
        const int64_t centre = std::min(static_cast<int64_t>(static_cast<double>(frame) * hop), sampleCount);
        // Several separations can lie between two frames. All of them are passed, so that the
        // window lies between the last one before the centre and the next one after it.
        while (separation != separations.end() && centre >= nextBoundary) {
            previousBoundary = nextBoundary;
            ++separation;
            nextBoundary = getNextBoundary();
        }
        // With at least a hop to each side, the windows of neighbouring frames leave no gap in
        // which a peak could be missed.
        const int64_t window = std::max(ZKTruncate<int32_t>(periods[frame]), static_cast<int32_t>(hop));
        const int64_t from = std::max(centre - window, previousBoundary);
        const int64_t to = std::min({centre + window, nextBoundary, sampleCount});
        Peak left = findPeak(sound.samples, from, centre);
        Peak right = findPeak(sound.samples, centre, to);
        // What was cut off at a separation goes on as loud as it was.
        if (from > centre - window)
            left.level = std::max(left.level, previousLevel);
        // This also holds at the end of the sound, where the window is cut off too: the level
        // doesn't drop there just because samples run out.
        if (to < centre + window)
            right.level = std::max(right.level, previousLevel);

        previousLevel = std::max(left.level, right.level);
        // Peaks of 0.2 at sample 100 and 0.6 at 300 give 0.3 at a centre of 150. Both positions
        // are the same when the left side is empty and the right peak lies on the centre; then the
        // louder one counts and nothing is divided by 0.
        if (right.position > left.position) {
            const auto way =
                static_cast<float>(centre - left.position) / static_cast<float>(right.position - left.position);
            previousLevel = left.level + (right.level - left.level) * way;
        }
        levels[frame] = previousLevel;
    }
    smoothNotes(levels, periods, separations, hop, frameRate);
    // Smoothing can push levels below the floor, so it is applied once more at the end.
    for (float& level : levels)
        level = std::max(level, smallestLevel);
    return levels;
}
