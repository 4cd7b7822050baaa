#include "Orvo/Engine/OVBeatFollower.h"

#include <algorithm>
#include <cmath>

namespace {

/// In beats. Nobody hears less, and more is not made up for but left out.
constexpr double shortestLag = 0.0005;
constexpr double longestLag = 0.25;

} // namespace

void OVBeatFollower::follow(std::optional<double> hostBeat, double beatCount) noexcept {
    if (!_beat)
        _beat = hostBeat.value_or(0);
    double lag = hostBeat ? findLag(*hostBeat) : 0;
    _lead = 0;
    _jump = std::abs(lag) < longestLag ? 0 : lag;
    lag -= _jump;
    const double madeUp = std::abs(lag) < shortestLag ? 0 : std::clamp(lag, -beatCount / 2, beatCount);
    _factor = madeUp == 0 ? 1 : 1 + madeUp / beatCount;
    *_beat += _jump + beatCount + madeUp;
}

void OVBeatFollower::stray(std::optional<double> hostBeat, double beatCount, double hostBeatCount) noexcept {
    if (!_beat)
        _beat = hostBeat.value_or(0);
    _lead = hostBeat ? _lead + hostBeatCount - beatCount : 0;
    _factor = 1;
    _jump = 0;
    *_beat += beatCount;
}

/// A host that jumps by whole beats is where it was.
double OVBeatFollower::findLag(double hostBeat) const noexcept {
    return _lead + std::remainder(hostBeat - *_beat - _lead, 1);
}
