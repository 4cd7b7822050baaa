/*
 * Turns the pitch and formant settings at one place of a segment into bounded periods, and
 * measures out how quickly a sound may drift back to its own place.
 */
#include "Common/Model/Playing/SXPeriods.h"

#include "Common/Model/Playing/SXPlayedNote.h"
#include "Common/Model/Playing/SXSegmentCurves.h"

SXPeriods SXPeriods::find(const SXPlaySegment& segment, double entry, const SXPlayedNote& note) noexcept {
    // Several periods may be treated as one.
    const auto multiple = static_cast<float>(segment.periodMultiple);
    const float analysis = std::min(SXReadSourcePeriod(segment, entry) * multiple, SXPlaySegment::longestPeriod);
    const auto limit = [=](float period) {
        return std::clamp(period, std::max(analysis / greatestRatio, SXPlaySegment::shortestPeriod),
                          analysis * greatestRatio);
    };
    // A period of 200 with a pitch ratio of 2 gives 100; with a ratio of 20 it stops at 200 / 16 =
    // 12.5, or at the shortest period if that is longer.
    const float pitchRatio = SXReadPitchRatio(segment, entry) * note.getPitchFactor();
    const float formantRatio = SXReadFormantPeriodRatio(segment, entry) * note.getFormantFactor();
    return {analysis, limit(analysis / pitchRatio), limit(analysis * formantRatio)};
}

float SXPeriods::findReturn(float distance, float periodCount, double speed) const noexcept {
    constexpr double roundingError = 1e-4;
    constexpr float detuning = 0.005f; // 9 cents, for no more than a hundred periods
    if (synthesis != analysis || std::abs(speed - 1) > roundingError)
        return 0;
    // Over 4 periods the sound moves by no more than 0.02, forwards or backwards.
    return std::clamp(distance, -detuning * periodCount, detuning * periodCount);
}
