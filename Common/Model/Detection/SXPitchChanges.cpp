/*
 * Finds places where the pitch moves from one note to another and adds a separation at each. The
 * movement over a short time is measured for each frame and smoothed twice: the slow curve divides
 * the time into single movements, the faster one tells where each is greatest and how great. A
 * place counts if it lies well inside a voiced stretch and isn't already covered by the separation
 * of a region. Separations from an earlier run are removed first, and the list is sorted at the
 * end.
 */
#include "Common/Model/Detection/SXPitchChanges.h"

#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXSeparations.h"

#include <algorithm>

namespace {

constexpr double voiceMargin = 0.05;    // seconds, at the ends of voiced stretches, where the pitch is not sure
constexpr double changeDuration = 0.05; // seconds, as long as a slide from note to note takes
// Larger movements are cut to this, so that an octave leap doesn't outweigh its neighbours when
// the curve is smoothed.
constexpr float greatestChange = 4;     // semitones
constexpr float smallestChange = 0.1f;

/// 1 in the inner part of voiced stretches.
std::vector<uint8_t> findVoicedFrames(std::span<const float> qualities, int32_t margin) {
    std::vector<uint8_t> isVoiced(qualities.size());
    for (auto start = qualities.begin(); start != qualities.end();) {
        const auto isPositive = [](float quality) { return quality > 0; };
        start = std::find_if(start, qualities.end(), isPositive);
        const auto end = std::find_if_not(start, qualities.end(), isPositive);
        const auto length = static_cast<int32_t>(end - start);
        // With a margin of 10, a stretch of 40 frames keeps the 20 in the middle and one of 15
        // keeps 5. One of 8 is dropped entirely, as it is shorter than the margin.
        int32_t trimmed = length >= 3 * margin ? margin : length / 3;
        if (end == qualities.end()) // nothing has stopped there
            trimmed = 0;
        else if (length < margin)
            trimmed = length;
        // The smaller value at the end keeps the range from turning round when the whole stretch
        // is trimmed.
        std::fill(isVoiced.begin() + (start - qualities.begin()) + trimmed,
                  isVoiced.begin() + (end - qualities.begin()) - std::min(trimmed, length - trimmed), 1);
        start = end;
    }
    return isVoiced;
}

/// Where the next region begins with a separation, the way there need not be searched again.
void clearTransitions(std::vector<uint8_t>& isVoiced, const SXDetectionRegions& regions, int32_t margin,
                      double frameRate) {
    const auto count = static_cast<int32_t>(isVoiced.size());
    for (size_t i = 0; i + 1 < regions.size(); ++i) {
        if (!regions[i + 1].separation)
            continue;
        const auto end = static_cast<int32_t>(regions[i].end * frameRate);
        const int32_t length = end - static_cast<int32_t>(regions[i].start * frameRate);
        // Clears the end of the region as well, by the margin or, in short regions, by a third:
        // with a margin of 10 a region of 24 frames loses its last 8. The clearing goes on to the
        // outer end.
        const int32_t from = std::clamp(end - (length > 3 * margin ? margin : length / 3), 0, count);
        const int32_t to = std::clamp(static_cast<int32_t>(regions[i].outerEnd * frameRate), from, count);
        std::fill(isVoiced.begin() + from, isVoiced.begin() + to, 0);
    }
}

/// How far the pitch moves around each frame, in semitones.
std::vector<float> measureChanges(std::span<const float> pitches, int32_t width) {
    std::vector<float> changes(pitches.size());
    const auto count = static_cast<int32_t>(pitches.size());
    // The difference over a whole width is stored at its middle, so that a peak lies on the slide
    // and not after it. The last half width stays 0.
    for (int32_t i = width / 2; i < count; ++i) {
        const float before = pitches[static_cast<size_t>(std::max(i - width, 0))];
        const float change = std::fabs(pitches[static_cast<size_t>(i)] - before) / 100;
        changes[static_cast<size_t>(i - width / 2)] = std::min(change, greatestChange);
    }
    return changes;
}

} // namespace

void addPitchChangeSeparations(SXSeparations& separations, const SXDetectionRegions& regions,
                               std::span<const float> pitches, std::span<const float> qualities, double frameRate) {
    // Without this each run would add its separations again. Those that have other kinds as well
    // are kept.
    std::erase_if(separations,
                  [](const auto& separation) { return separation->getKindFlags() == SXPitchChangeSeparation; });
    const auto margin = static_cast<int32_t>(voiceMargin * frameRate);
    std::vector<uint8_t> isVoiced = findVoicedFrames(qualities, margin);
    clearTransitions(isVoiced, regions, margin, frameRate);

    const auto scale = static_cast<float>(frameRate / SXParameters::frameRate);
    std::vector<float> changes = measureChanges(pitches, static_cast<int32_t>(changeDuration * frameRate));
    smoothExponentialWidth(changes, 5 * scale, SXEdgeMode::Zero);
    // A copy, because the faster curve is still needed for the exact place and height.
    std::vector<float> slow = changes;
    smoothExponentialWidth(slow, 30 * scale, SXEdgeMode::Zero);

    // One separation at most between two minima of the slow curve.
    bool hasRisen = false;
    size_t start = 0;
    float previousSlope = slow.size() > 1 ? slow[1] - slow[0] : 0;
    for (size_t i = 1; i + 1 < slow.size(); ++i) {
        const float slope = slow[i + 1] - slow[i];
        // A minimum ends a movement if a peak came before it. For a slow curve of 0, 1, 3, 2, 1, 2
        // the peak is noticed at frame 2 and the minimum at frame 4, so frames 0 to 3 are
        // searched. The last step closes a movement that is still falling.
        if (hasRisen && ((previousSlope <= 0 && slope > 0) || i + 2 == slow.size())) {
            const auto [lowest, highest] = std::minmax_element(changes.begin() + static_cast<ptrdiff_t>(start),
                                                               changes.begin() + static_cast<ptrdiff_t>(i));
            const auto frame = static_cast<size_t>(highest - changes.begin());
            // Voicing is looked up by the frame of a pitch, so there must be at least as many
            // qualities as pitches. The difference between highest and lowest becomes the strength
            // of the separation.
            if (isVoiced[frame] && *highest - *lowest > smallestChange)
                separations.emplace_back(SXRawNoteSeparation::create(static_cast<double>(frame) / frameRate,
                                                                     *highest - *lowest, SXPitchChangeSeparation));
            hasRisen = false;
            // The next search begins here even if this movement was rejected, so its peak can't be
            // found again.
            start = i;
        }
        if (previousSlope >= 0 && slope < 0)
            hasRisen = true;
        previousSlope = slope;
    }
    // New separations were appended at the end, while the peak envelope, for one, walks through
    // them in order of time.
    sortByTime(separations);
}
