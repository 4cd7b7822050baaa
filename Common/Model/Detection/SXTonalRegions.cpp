#include "Common/Model/Detection/SXTonalRegions.h"

#include "Common/Model/Detection/SXLevelEstimates.h"
#include "Common/Model/Signal/SXSmoothing.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <optional>

namespace {

constexpr float lowestScore = 1e-5f;

// -- Stretches

/// Goes along the two curves and keeps the boundaries found so far.
class StretchFinder {
public:
    StretchFinder(const SXRiseSettings& settings, double rate)
        : _settings(settings), _shortest(settings.timeConstant * rate) {}

    void next(int32_t position, float fast, float slow) {
        const float ratio = slow > 0 ? fast / slow : 0;
        _lowest = std::min(_lowest, ratio);
        _highest = std::max(_highest, ratio);
        const bool isInside =
            ratio >= _settings.ratioThreshold && fast >= _settings.levelThreshold && slow >= _settings.levelThreshold;
        if (isInside && !_isInside)
            record(position, _lowest);
        else if (!isInside && _isInside)
            endStretch(position);
        _isInside = isInside;
    }

    std::vector<SXStretchBoundary> boundaries;

private:
    void record(int32_t position, float value) {
        boundaries.push_back({static_cast<double>(position), value});
        _lowest = 1000;
        _highest = 0;
    }

    void endStretch(int32_t position) {
        const SXStretchBoundary start = boundaries.back();
        const double length = position - start.position;
        const float flatness = start.value / _highest; // near 1 when the ratio hardly rose in the stretch
        if (length < _shortest ||
            (length < 2 * _shortest && (_highest < _settings.minimumPeakRatio || flatness > 0.8f))) {
            boundaries.pop_back();
            _lowest = std::min(_lowest, start.value);
            return;
        }
        if (boundaries.size() > 2) {
            const SXStretchBoundary previousEnd = boundaries[boundaries.size() - 2];
            const float previousHighest = -previousEnd.value;
            if (start.position - previousEnd.position < 2 * _shortest &&
                (flatness > 0.8f || start.value / previousHighest > 0.8f)) {
                boundaries.resize(boundaries.size() - 2); // the two are one stretch
                _highest = std::max(_highest, previousHighest);
            }
        }
        record(position, -_highest);
    }

    SXRiseSettings _settings;
    double _shortest;
    float _lowest = 1000; // ratios since the last boundary
    float _highest = 0;
    bool _isInside = false;
};

// -- Tonal regions

std::vector<float> scoreSteps(std::span<const float> levels, std::span<const float> damping,
                              std::span<const float> qualities) {
    constexpr float lowestQuality = 0.4f;
    std::vector<float> scores(levels.size());
    for (size_t i = 0; i < scores.size(); ++i) {
        float score = (qualities[i] < lowestQuality ? lowestScore : levels[i]) * qualities[i];
        if (!damping.empty() && damping[i] > 0)
            score *= 1 - damping[i];
        scores[i] = std::max(score, lowestScore);
    }
    return scores;
}

/// Cuts stretches in two where the periodicity drops, as it does from one note to the next.
class StretchSplitter {
public:
    StretchSplitter(std::span<const float> qualities, float smoothing, double rate)
        : smoothed(qualities.size()), _qualities(qualities), _smoothing(smoothing),
          _margin(static_cast<int32_t>(0.041 * rate)), _reach(static_cast<int32_t>(0.021 * rate)) {}

    void splitAll(std::vector<SXStretchBoundary>& boundaries) {
        std::vector<SXStretchBoundary> result;
        for (size_t i = 0; i < boundaries.size(); ++i) {
            result.push_back(boundaries[i]);
            if (boundaries[i].value < 0)
                continue;
            const int32_t start = getStep(boundaries[i]);
            int32_t end = i + 1 < boundaries.size() ? getStep(boundaries[i + 1]) : getCount();
            // The first part may have to be cut again, then the parts behind it.
            std::vector<int32_t> ends = {end};
            for (int32_t from = start; !ends.empty();) {
                if (const std::optional<int32_t> cut = findCut(from, ends.back())) {
                    ends.push_back(*cut);
                    continue;
                }
                from = ends.back();
                ends.pop_back();
                if (!ends.empty())
                    result.push_back({static_cast<double>(from), 1});
            }
        }
        boundaries = std::move(result);
    }

    int32_t getStep(const SXStretchBoundary& boundary) const {
        return std::min(static_cast<int32_t>(boundary.position + 0.5), getCount());
    }
    int32_t getCount() const { return static_cast<int32_t>(_qualities.size()); }

    std::vector<float> smoothed; ///< the qualities in the stretches

private:
    float getSmoothed(int32_t step) const { return smoothed[static_cast<size_t>(step)]; }
    float getQuality(int32_t step) const { return _qualities[static_cast<size_t>(step)]; }

    void smooth(int32_t start, int32_t end) {
        const auto first = static_cast<size_t>(start);
        const std::span<float> stretch = std::span(smoothed).subspan(first, static_cast<size_t>(end - start));
        std::copy_n(_qualities.begin() + start, stretch.size(), stretch.begin());
        smoothExponentialToValues(stretch, _smoothing, 0.8f * stretch.front(), 0.8f * stretch.back());
    }

    std::optional<int32_t> findCut(int32_t start, int32_t end) {
        if (end <= start)
            return {};
        smooth(start, end);
        int32_t deepest = -1;
        float depth = 0.05f;
        for (int32_t i = start + _margin; i < end - _margin; ++i) {
            if (i < 1 || i + 1 >= getCount())
                continue;
            if (getSmoothed(i) <= getSmoothed(i - 1) && getSmoothed(i + 1) > getSmoothed(i))
                if (const std::optional<int32_t> cut = findCutAtMinimum(i, start, end))
                    return cut;
            if (getSmoothed(i) - getQuality(i) > depth) {
                depth = getSmoothed(i) - getQuality(i);
                deepest = i;
            }
        }
        return deepest < 0 ? std::nullopt : std::optional(deepest);
    }

    std::optional<int32_t> findCutAtMinimum(int32_t step, int32_t start, int32_t end) const {
        float lowest = 1;
        float highest = 0;
        int32_t lowestStep = -1;
        for (int32_t i = std::max(step - _reach, 0); i < std::min(step + _reach - 1, getCount()); ++i) {
            highest = std::max(highest, getQuality(i));
            if (getQuality(i) < lowest) {
                lowest = getQuality(i);
                lowestStep = i;
            }
        }
        const bool isInside = lowestStep >= start + _margin && lowestStep < end - _margin;
        if (!isInside || (getSmoothed(lowestStep) - lowest <= 0.02f && highest - lowest <= 0.05f))
            return {};
        return lowestStep;
    }

    std::span<const float> _qualities;
    float _smoothing;
    int32_t _margin; // no cut lies nearer to the ends of a stretch
    int32_t _reach;
};

} // namespace

std::vector<SXStretchBoundary> findStretches(std::span<const float> fast, std::span<const float> slow,
                                             const SXRiseSettings& settings, double rate) {
    StretchFinder finder(settings, rate);
    for (size_t i = 0; i < fast.size(); ++i)
        finder.next(static_cast<int32_t>(i), fast[i], slow[i]);
    return std::move(finder.boundaries);
}

SXDetectionRegions findTonalRegions(std::span<const float> levels, std::span<const float> damping,
                                    std::span<const float> qualities, const SXTonalRegionSettings& settings,
                                    double rate) {
    std::vector<float> scores = scoreSteps(levels, damping, qualities);
    smoothExponentialWidth(scores, settings.scoreSmoothing, SXEdgeMode::Zero);
    std::vector<float> slowScores = scores;
    smoothExponentialWidth(slowScores, settings.slowSmoothing, SXEdgeMode::Zero);
    std::vector<SXStretchBoundary> boundaries = findStretches(scores, slowScores, settings.rise, rate);

    StretchSplitter splitter(qualities, settings.segmentSmoothing, rate);
    splitter.splitAll(boundaries);

    const float usualPeak = averageEnvelopePeak(splitter.smoothed);
    const float lowestPeak = std::max(usualPeak * 0.6f, 0.4f);
    SXDetectionRegions regions;
    for (size_t i = 0; i < boundaries.size(); ++i) {
        if (boundaries[i].value < 0)
            continue;
        const bool isLast = i + 1 == boundaries.size();
        const auto first = qualities.begin() + splitter.getStep(boundaries[i]);
        const auto end = isLast ? qualities.end() : qualities.begin() + splitter.getStep(boundaries[i + 1]);
        if (std::none_of(first, end, [=](float quality) { return quality > lowestPeak; }))
            continue;
        const double endPosition = isLast ? static_cast<double>(qualities.size()) - 1 : boundaries[i + 1].position;
        regions.emplace_back(boundaries[i].position / rate, endPosition / rate, SXDetectionRegion::Tonal);
    }
    return regions;
}
