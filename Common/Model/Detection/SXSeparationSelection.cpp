/*
 * Thins out separations so that strong ones with room around them remain. Starting from the fixed
 * ones, it repeatedly takes the candidate whose strength, weighted by the gap to its chosen
 * neighbours, is highest, until no score exceeds minSelect. The fixed ones must be in the order of
 * time, because gaps are found by binary search among the chosen.
 */
#include "Common/Model/Detection/SXSeparations.h"

#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>
#include <queue>

namespace {

using Measure = SXRawNoteSeparation::Measure;

constexpr double wideGap = 0.7; // seconds, beyond which neighbours do not count

class SeparationSelection {
public:
    // The exponent sets how much a small gap hurts. A minSelect of 0.1 or more gives 1; 0.01 gives
    // 0.1 to the power of 0.3, about 0.5, with which half the wide gap weighs 0.71 instead of 0.5.
    SeparationSelection(const SXSeparations& fixed, const SXSelectionSettings& settings, double duration)
        : chosen(fixed), _settings(settings), _duration(duration),
          _exponent(std::min(1.0f, std::pow(10 * settings.minSelect, 0.3f))) {}

    /// A choice only makes the gaps around it smaller, so a score never rises. The best candidate is therefore found
    /// without rating all of them again.
    void choose(const SXSeparations& separations) {
        std::priority_queue<Candidate> candidates;
        for (size_t i = 0; i < separations.size(); ++i)
            if (isCandidate(separations[i]))
                candidates.push({getScore(separations[i]), i});
        while (!candidates.empty()) {
            const Candidate best = candidates.top();
            if (!(best.score > _settings.minSelect))
                break;
            candidates.pop();
            SXRawNoteSeparation* separation = separations[best.index];
            // The queued score may be out of date. If it has fallen, the candidate goes back with
            // the new one; if not, it is the best now. One whose gap is too small is then dropped
            // for good, since gaps do not grow again.
            const float score = getScore(separation);
            if (score < best.score)
                candidates.push({score, best.index});
            else if (getGap(separation) > getMinGap(separation))
                insertByTime(chosen, separation);
        }
    }

    SXSeparations chosen;

private:
    struct Candidate {
        float score;
        size_t index;

        bool operator<(const Candidate& other) const {
            // Among equal scores the lower index comes first, which makes the choice repeatable.
            return score != other.score ? score < other.score : index > other.index;
        }
    };

    static bool isPitchChange(const SXRawNoteSeparation* separation) {
        // The whole set is compared: with a further kind the separation is judged by the rules for
        // levels instead.
        return separation->getKindFlags() == SXPitchChangeSeparation;
    }

    bool isCandidate(SXRawNoteSeparation* separation) const {
        constexpr int32_t levelKinds =
            SXLowBandSeparation | SXHighBandSeparation | SXTonalRegionSeparation | SXLoudRegionSeparation;
        if (std::find(chosen.begin(), chosen.end(), separation) != chosen.end())
            return false;
        if (isPitchChange(separation))
            return _settings.includesPitchChanges && separation->getStrength() > _settings.minPitchChangeStrength;
        const SXRawNoteSeparation::Measures& measures = separation->getMeasures();
        return (separation->getKindFlags() & levelKinds) != 0 && separation->getStrength() > _settings.minStrength &&
               std::max(measures[Measure::PeakLevel], measures[Measure::PeakHighBand]) > _settings.featureThreshold;
    }

    double getMinGap(const SXRawNoteSeparation* separation) const {
        return isPitchChange(separation) ? _settings.minPitchChangeGap : _settings.minGap;
    }

    /// The distance to the nearer neighbour among the chosen ones.
    double getGap(const SXRawNoteSeparation* separation) const {
        const auto next = std::upper_bound(chosen.begin(), chosen.end(), separation->getTime(),
                                           [](double time, const auto& other) { return time < other->getTime(); });
        // The beginning of the sound does not narrow a gap, as even a boundary at 0 is 0.7 away
        // from this value; the end does count as a neighbour.
        const double previousTime = next == chosen.begin() ? -wideGap : next[-1]->getTime();
        const double nextTime = next == chosen.end() ? _duration : (*next)->getBoundaryTime();
        // Transitions take up room: with the previous time at 1.0, the own boundary at 1.3 and
        // time at 1.35, and the next boundary at 1.5, the gap is min(0.3, 0.15) = 0.15.
        return std::min(separation->getBoundaryTime() - previousTime, nextTime - separation->getTime());
    }

    float getScore(const SXRawNoteSeparation* separation) const {
        const double gap = getGap(separation);
        // Overlaps are settled here, before a negative base could reach std::pow and give NaN.
        if (gap <= 0)
            return 0;
        const float factor = isPitchChange(separation) ? _settings.pitchChangeFactor : 1;
        const float weight = gap >= wideGap ? 1 : std::pow(static_cast<float>(gap / wideGap), _exponent);
        return separation->getStrength() * factor * weight;
    }

    SXSelectionSettings _settings;
    double _duration;
    float _exponent;
};

} // namespace

SXSeparations selectNoteSeparations(const SXSeparations& candidates, const SXSeparations& fixed,
                                    const SXSelectionSettings& settings, double duration) {
    SeparationSelection selection(fixed, settings, duration);
    selection.choose(candidates);
    const SXSeparations& chosen = selection.chosen;
    for (size_t i = 1; i < chosen.size(); ++i)
        if (chosen[i]->getTime() <= chosen[i - 1]->getTime())
            ZKLog("SEPARATION POSITION ERROR: %d  %f", static_cast<int32_t>(i), chosen[i]->getTime());
    // A member is not moved out of its object by itself; without the move the list would be
    // copied.
    return std::move(selection.chosen);
}

SXSeparations selectStrongSeparations(const SXSeparations& separations, float minStrength, double from, double to,
                                      double duration) {
    // The selection runs over the whole sound first, so separations that are removed below, being
    // too weak or outside the span, have still taken room from their neighbours.
    SXSeparations strong = selectNoteSeparations(separations, {}, {}, duration);
    std::erase_if(strong, [=](const auto& separation) {
        const double time = separation->getTime();
        return !(separation->getStrength() > minStrength && from <= time && time < to);
    });
    return strong;
}
