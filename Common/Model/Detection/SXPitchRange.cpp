/*
 * Works out where the pitches of a whole sound lie and corrects the candidates of its steps
 * accordingly. estimatePitchRange collects the best candidate of each step in a histogram of
 * semitones and reads peaks, edges and main range off it. The other two functions take that range
 * and change the steps in place: one gives new values to the candidates of low voices, the other
 * cuts each step down to four. The first can choose among all candidates only if it runs before
 * the second.
 */
#include "Common/Model/Detection/SXPitchRange.h"

#include "Common/Model/Detection/SXPeriodicity.h"
#include "Common/Model/Signal/SXSmoothing.h"

#include <algorithm>
#include <array>

namespace {

constexpr size_t keptPeakCount = 4;

bool hasHigherValue(const SXPitchMatrixPeak& a, const SXPitchMatrixPeak& b) { return a.value > b.value; }

/// How often, and how clearly, each semitone was the best candidate.
class SemitoneHistogram {
public:
    static constexpr int32_t binsPerSemitone = SXParameters::binsPerOctave / 12;
    static constexpr int32_t count = SXParameters::binCount / binsPerSemitone;
    static constexpr int32_t last = count - 1;

    // A score of 0.9 adds 0.4, one of 0.5 or less nothing. The highest value is then scaled to 1,
    // on which the fixed thresholds further down rely. Without a clear candidate all values stay
    // 0.
    explicit SemitoneHistogram(const SXPitchSteps& steps) {
        for (const std::vector<SXPitchMatrixPeak>& peaks : steps)
            if (!peaks.empty())
                _values[static_cast<size_t>(peaks[0].bin / binsPerSemitone)] +=
                    std::max(peaks[0].rawScore - 0.5f, 0.0f);
        smoothExponentialWidth(_values, 12, SXEdgeMode::Zero);
        const float highest = *std::max_element(_values.begin(), _values.end());
        if (highest > 0)
            for (float& value : _values)
                value /= highest;
    }

    float operator[](int32_t semitone) const { return _values[static_cast<size_t>(semitone)]; }

    int32_t findHighest() const {
        return static_cast<int32_t>(std::max_element(_values.begin(), _values.end()) - _values.begin());
    }

    static float getFrequency(int32_t semitone) {
        return static_cast<float>(SXParameters::getFrequencyOfBin(semitone * binsPerSemitone));
    }

private:
    std::array<float, count> _values{};
};

constexpr float edgeThreshold = 0.25f;

// Takes the first local maximum above the threshold. Both ends of the scale lack a neighbour and
// are left out of the search; 0 is the answer when nothing is found.
int32_t findLowestPeak(const SemitoneHistogram& histogram, int32_t main) {
    for (int32_t i = 1; main > 0 && i < SemitoneHistogram::last; ++i)
        if (histogram[i] >= histogram[i - 1] && histogram[i + 1] < histogram[i] && histogram[i] > edgeThreshold)
            return i;
    return 0;
}

// Searches from the top down. A main pitch in the last semitone has no neighbour above and would
// be missed by the loop, so it is answered first.
int32_t findHighestPeak(const SemitoneHistogram& histogram, int32_t main, int32_t lowest) {
    if (main == SemitoneHistogram::last)
        return main;
    for (int32_t i = SemitoneHistogram::last - 1; i > 0; --i)
        if (histogram[i] >= histogram[i + 1] && histogram[i - 1] < histogram[i] && histogram[i] > edgeThreshold)
            return i;
    return lowest;
}

struct SemitoneRange {
    int32_t low;
    int32_t high;
};

/// Half an octave to both sides. Near the ends of the scale all that lies there is taken in.
SemitoneRange getOctaveAround(int32_t main) {
    return {main < 6 ? 0 : main - 6, main > SemitoneHistogram::last - 7 ? SemitoneHistogram::last : main + 6};
}

/// Grows from the main pitch as long as the values around it are high.
SemitoneRange growMainRange(const SemitoneHistogram& histogram, int32_t main) {
    SemitoneRange range = {main, main};
    // Each round lowers the level and lets both ends move on, until they are at least 12 semitones
    // apart. An end that has reached the end of the scale stays there while the other goes on.
    // Once the level is below 0, even values of 0 hold nothing back, so the loop ends at the
    // latest when the scale is filled.
    for (float level = 0.9f;; level -= 0.1f) {
        while (range.high < SemitoneHistogram::last && histogram[range.high] > level)
            ++range.high;
        while (range.low > 0 && histogram[range.low] > level)
            --range.low;
        const bool fillsScale = range.high >= SemitoneHistogram::last && range.low < 1;
        if (range.high - range.low > 11 || fillsScale)
            break;
    }
    // The last round may go too far: 12 or 13 semitones are kept, a wider range gives way to six
    // on either side.
    return range.high - range.low >= 14 ? getOctaveAround(main) : range;
}

} // namespace

SXPitchRange estimatePitchRange(const SXPitchSteps& steps) {
    const SemitoneHistogram histogram(steps);
    int32_t main = histogram.findHighest();
    int32_t lowest = findLowestPeak(histogram, main);
    const int32_t highest = findHighestPeak(histogram, main, lowest);

    int32_t upperEdge = highest;
    // A peak of 0.4 ends where the values fall below 0.2, one of 1 where they fall below 0.25. If
    // all values are 0, so is the threshold, and the edge runs to the top of the scale.
    const float upperThreshold = std::min(edgeThreshold, histogram[highest] / 2);
    while (upperEdge < SemitoneHistogram::last && histogram[upperEdge] >= upperThreshold)
        ++upperEdge;
    int32_t lowerEdge = lowest;
    const float lowerThreshold = std::min(edgeThreshold, histogram[lowest] / 2);
    while (lowerEdge > 0 && histogram[lowerEdge] >= lowerThreshold)
        --lowerEdge;
    // Moves down the flank of a high peak. This has to follow the search for the lower edge, which
    // takes its start and its threshold from the peak itself.
    while (lowest > 0 && histogram[lowest] >= 0.5f)
        --lowest;

    SemitoneRange range{};
    // A main pitch at an end of the scale can't lie between the edges, and the middle between them
    // takes its place. Without any clear candidate that is the middle of the scale.
    if (lowerEdge < main && main < upperEdge) {
        range = growMainRange(histogram, main);
    } else {
        main = (lowerEdge + upperEdge) / 2;
        range = getOctaveAround(main);
    }
    const auto toHertz = SemitoneHistogram::getFrequency;
    return {toHertz(main),      toHertz(lowest),     toHertz(upperEdge),
            toHertz(lowerEdge), toHertz(range.high), toHertz(range.low)};
}

void reweightLowVoicePeaks(SXPitchSteps& steps, const SXPitchRange& range) {
    constexpr double highestLowVoice = 200; // Hz
    if (range.mainPitch > highestLowVoice)
        return;

    const int32_t upperBin = SXParameters::getBinForFrequency(range.upperEdge);
    const int32_t lowerBin = SXParameters::getBinForFrequency(range.lowerEdge);
    const double upperOctave = std::log2(range.upperEdge / SXParameters::frequencyOfLowestBin);
    // Gives 1.05 for a main pitch of 200 Hz and 1.15 for 100 Hz: the lower the voice, the stronger
    // the pull upwards.
    const double tiltBase = std::log2(highestLowVoice / range.mainPitch) * 0.1 + 1.05;
    for (std::vector<SXPitchMatrixPeak>& peaks : steps) {
        if (peaks.empty())
            continue;
        // If the best candidate lies outside the edges, all are weighed anew, so that one from
        // further back can take the lead.
        const bool isInside = lowerBin < peaks[0].bin && peaks[0].bin < upperBin;
        const std::span<SXPitchMatrixPeak> changed =
            std::span(peaks).first(isInside ? std::min(peaks.size(), keptPeakCount) : peaks.size());
        for (SXPitchMatrixPeak& peak : changed) {
            const double octave = static_cast<double>(peak.bin) / SXParameters::binsPerOctave;
            // Beyond the upper edge the weight falls again. With the edge at octave 4 and a base
            // of 1.15, octave 4 gets 1.75, octaves 3 and 5 both get 1.52.
            const double mirrored = octave > upperOctave ? 2 * upperOctave - octave : octave;
            peak.value = static_cast<float>(std::pow(tiltBase, mirrored)) * peak.rawScore;
        }
        std::stable_sort(changed.begin(), changed.end(), hasHigherValue);
    }
}

void rescueMainRangePeaks(SXPitchSteps& steps, const SXPitchRange& range, const SXMonoSound& sound) {
    const int32_t mainBin = SXParameters::getBinForFrequency(range.mainPitch);
    const int32_t highBin = SXParameters::getBinForFrequency(range.mainRangeHigh);
    const int32_t lowBin = SXParameters::getBinForFrequency(range.mainRangeLow);
    const auto isInRange = [=](const SXPitchMatrixPeak& peak) { return lowBin < peak.bin && peak.bin < highBin; };

    SXPeriodicity periodicity(sound);
    std::vector<SXPitchMatrixPeak> candidates;
    for (std::vector<SXPitchMatrixPeak>& peaks : steps) {
        const auto keptEnd = peaks.begin() + static_cast<ptrdiff_t>(std::min(peaks.size(), keptPeakCount));
        candidates.clear();
        if (std::none_of(peaks.begin(), keptEnd, isInRange))
            std::copy_if(keptEnd, peaks.end(), std::back_inserter(candidates), isInRange);
        // Candidates come from behind the first four, so a step that has one also has a fourth
        // peak to replace.
        if (!candidates.empty()) {
            const double centre = sound.sampleRate * SXParameters::stepDuration * candidates[0].step;
            periodicity.rescorePitchPeaks(candidates, centre, 1);
            for (SXPitchMatrixPeak& peak : candidates) {
                // An octave away from the main pitch leaves half of the value, two octaves
                // nothing.
                const auto distance = static_cast<float>(std::abs(peak.bin - mainBin));
                peak.value *= std::max(0.0f, 1 - distance / (2 * SXParameters::binsPerOctave));
            }
            // With this comparison the smallest element is the one with the highest value. It goes
            // to the last kept place, so the best peak of the step stays in front.
            peaks[keptPeakCount - 1] = *std::min_element(candidates.begin(), candidates.end(), hasHigherValue);
        }
        // Nobody looks at the others any more; a long sound has many of them.
        peaks.resize(std::min(peaks.size(), keptPeakCount));
        // May move the peaks in memory, so pointers to them, such as those from
        // getPitchPeaksBelow, have to be taken afterwards.
        peaks.shrink_to_fit();
    }
}
