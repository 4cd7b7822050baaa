#include "Orvo/Engine/OVBeatFollower.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

/// In beats. Nobody hears less, and more is no change of the tempo but a jump of the transport.
constexpr double shortestLag = 0.0005;
constexpr double longestLag = 0.25;

} // namespace

void OVBeatFollower::follow(std::optional<double> hostBeat, double beatCount) noexcept {
    const std::optional<double> lead = std::exchange(_lead, std::nullopt);
    if (hostBeat && lead)
        _beat = *hostBeat - *lead;
    double lag = hostBeat && _beat ? *hostBeat - *_beat : 0;
    _jump = 0;
    if (!hostBeat || !_beat || !(std::abs(lag) < longestLag)) {
        _beat = hostBeat;
        _jump = lead ? lag : 0;
        lag = 0;
    }
    _factor = 1;
    if (!_beat || !(beatCount > 0))
        return;
    const double madeUp = std::abs(lag) < shortestLag ? 0 : std::clamp(lag, -beatCount / 2, beatCount);
    *_beat += beatCount + madeUp;
    _factor += madeUp / beatCount;
}

void OVBeatFollower::stray(std::optional<double> lead) noexcept {
    _factor = 1;
    _jump = 0;
    _beat.reset();
    _lead = lead ? std::optional(_lead.value_or(0) + *lead) : std::nullopt;
}
