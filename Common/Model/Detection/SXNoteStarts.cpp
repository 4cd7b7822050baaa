/*
 * Picks the separations at which notes begin, in a way that depends on the mode. The melodic and
 * the polyphonic choice both select twice: the first pass finds the clear starts, and these go
 * into a second pass with other limits. Melodic starts are then thinned out in place, first around
 * noises, then where notes are too short. Most limits derive from one sensitivity.
 */
#include "Common/Model/Detection/SXNoteStarts.h"

#include <algorithm>
#include <cmath>

namespace {

bool hasKind(const SXRawNoteSeparation* separation, int32_t kinds) { return (separation->getKindFlags() & kinds) != 0; }

template <class Condition>
SXSeparations filter(const SXSeparations& separations, Condition&& condition) {
    SXSeparations filtered;
    std::copy_if(separations.begin(), separations.end(), std::back_inserter(filtered), condition);
    return filtered;
}

/// What begins with a noise belongs to the note behind it, or to the one before.
void joinNoises(SXSeparations& starts) {
    // A noise with side 1 replaces the next start, which is erased; one with side -1 is erased
    // itself. Then the index stays, because the next start has moved to `i`.
    for (size_t i = 0; i < starts.size();) {
        const bool isNoise = hasKind(starts[i], SXNoisyRegionSeparation);
        if (isNoise && starts[i]->getSide() == 1 && i + 1 < starts.size())
            starts.erase(starts.begin() + static_cast<ptrdiff_t>(i + 1));
        if (isNoise && starts[i]->getSide() == -1)
            starts.erase(starts.begin() + static_cast<ptrdiff_t>(i));
        else
            ++i;
    }
}

void removeShortNotes(SXSeparations& starts) {
    constexpr double shortest = 0.05; // seconds
    // The index stays after an erasure, so each start is compared with the last one kept. If
    // boundaries and times agree, of 1.00, 1.03 and 1.06 s the second goes and the third stays,
    // 0.06 s behind the first.
    for (size_t i = 1; i < starts.size();) {
        if (starts[i]->getBoundaryTime() - starts[i - 1]->getTime() < shortest)
            starts.erase(starts.begin() + static_cast<ptrdiff_t>(i));
        else
            ++i;
    }
}

SXSeparations chooseMelodicStarts(const SXSeparations& separations, const SXSeparationThresholds& thresholds,
                                  double duration) {
    // `minGap` falls to 0 at the highest sensitivity, so 0.05 s remains as the least value.
    const double minPitchChangeGap = std::max(thresholds.minGap, 0.05);
    const SXSeparations regionStarts = filter(separations, [](const auto& separation) {
        return hasKind(separation, SXTonalRegionSeparation | SXNoisyRegionSeparation);
    });
    const SXSeparations clearStarts = selectNoteSeparations(separations, regionStarts,
                                                            {.minSelect = 0.15f,
                                                             .minStrength = 0.8f,
                                                             .featureThreshold = 1.2f * thresholds.strength,
                                                             .minPitchChangeGap = minPitchChangeGap},
                                                            duration);
    SXSeparations starts = selectNoteSeparations(separations, clearStarts,
                                                 {.minSelect = thresholds.strength,
                                                  .featureThreshold = thresholds.strength,
                                                  .minPitchChangeGap = minPitchChangeGap,
                                                  .includesPitchChanges = true,
                                                  .minPitchChangeStrength = 4 * thresholds.strength,
                                                  .pitchChangeFactor = 0.7f},
                                                 duration);
    // Joining noises changes which starts are neighbours, so the short notes can be judged only
    // afterwards.
    joinNoises(starts);
    removeShortNotes(starts);
    return starts;
}

/// Notes that sound together begin in the high band.
SXSeparations choosePolyphonicStarts(const SXSeparations& onsets, const SXSeparationThresholds& thresholds,
                                     double duration) {
    SXSelectionSettings settings = {
        .minSelect = thresholds.strength, .featureThreshold = thresholds.strength, .minGap = 0.1};
    const auto isHigh = [](const auto& onset) { return hasKind(onset, SXHighBandSeparation); };
    const SXSeparations clearStarts = selectNoteSeparations(filter(onsets, isHigh), {}, settings, duration);
    // High onsets stay candidates however weak they are. At a threshold of 0.1 the clear starts
    // are selected with 0.1, other onsets enter above 0.02, and the second pass selects with 0.05.
    const SXSeparations candidates = filter(
        onsets, [&](const auto& onset) { return isHigh(onset) || onset->getStrength() > 0.2f * thresholds.strength; });
    settings.minSelect = thresholds.strength / 2;
    return selectNoteSeparations(candidates, clearStarts, settings, duration);
}

} // namespace

SXSeparationThresholds::SXSeparationThresholds(float sensitivity) {
    // Sensitivities of 0, 1 and 2 give 4, 1 and 0, hence strengths of 0.4, 0.1 and 0 and gaps of
    // 0.17, 0.1 and 0 s. Beyond 2 the square would rise again, so the setting must stay within 0
    // to 2.
    const float reluctance = (2 - sensitivity) * (2 - sensitivity);
    strength = 0.1f * reluctance;
    minGap = 0.1 * std::pow(reluctance, 0.4);
    pitchDistance = 70 * reluctance;
}

SXSeparations chooseNoteStarts(const SXSeparations& separations, const SXSeparations& onsets, SXNoteSeparationMode mode,
                               const SXSeparationThresholds& thresholds, double duration) {
    switch (mode) {
    case SXNoteSeparationMode::Melodic: return chooseMelodicStarts(separations, thresholds, duration);
    case SXNoteSeparationMode::Polyphonic: return choosePolyphonicStarts(onsets, thresholds, duration);
    default:
        return selectNoteSeparations(
            onsets, {}, {.minSelect = thresholds.strength, .featureThreshold = thresholds.strength, .minGap = 0.03},
            duration);
    }
}
