/*
 * Reads the cycle and the play range from a time manager's setup as stretches of song time.
 * Without two valid ends there is no cycle, but the play range becomes infinite, so that
 * comparisons with it limit nothing.
 */
#include "Common/Model/Playing/SXPlayRange.h"

#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"

#include <limits>

namespace {

constexpr int32_t repeats = 1; // a cycle mode

std::optional<SXPlayRange> makeRange(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end) noexcept {
    // One missing or invalid end discards the whole range, so half of one is not used.
    if (!start || !end || !start->isSongTimeValid() || !end->isSongTimeValid())
        return std::nullopt;
    return SXPlayRange{start->getSongTime(), end->getSongTime()};
}

} // namespace

std::optional<SXPlayRange> SXPlayRange::findCycle(const ZKAudioTimeManager& timeManager) noexcept {
    const auto setup = timeManager.readSetup();
    return setup->cycleMode == repeats ? makeRange(setup->cycleStart, setup->cycleEnd) : std::nullopt;
}

SXPlayRange SXPlayRange::findPlayRange(const ZKAudioTimeManager& timeManager) noexcept {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    const auto setup = timeManager.readSetup();
    return makeRange(setup->playRangeStart, setup->playRangeEnd).value_or(SXPlayRange{-infinity, infinity});
}
