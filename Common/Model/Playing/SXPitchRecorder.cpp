/*
 * Writes period and certainty into evenly spaced slots, in order of time and without allocating
 * after construction. start fills a gap with silence, follow draws a line from the last point, and
 * _lastSlot keeps either from overwriting finished slots.
 */
#include "Common/Model/Playing/SXPitchRecorder.h"

#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

namespace {

// What marks a slot as silent.
constexpr float silentWeight = -1e-6f;

} // namespace

SXPitchRecorder::SXPitchRecorder(double slotRate, int32_t slotCount)
    : _slotRate(slotRate), _periods(static_cast<size_t>(slotCount) + 1), _pitchWeights(_periods.size()) {}

// The tables keep their old values until slots are written again.
void SXPitchRecorder::reset() noexcept { _lastSlot = -1; }

int32_t SXPitchRecorder::findSlot(double position) const noexcept {
    return std::clamp(ZKTruncate<int32_t>(position), 0, static_cast<int32_t>(_periods.size()) - 1);
}

void SXPitchRecorder::start(double time, float period, float pitchWeight) noexcept {
    const double position = time * _slotRate;
    const int32_t slot = findSlot(position);
    // A silence holds the last period; at the very beginning it takes the coming one.
    const float silentPeriod = _lastSlot < 0 ? period : _periods[static_cast<size_t>(_lastSlot)];
    for (int32_t i = _lastSlot + 1; i <= slot; ++i) {
        _periods[static_cast<size_t>(i)] = silentPeriod;
        _pitchWeights[static_cast<size_t>(i)] = silentWeight;
    }
    _lastSlot = std::max(_lastSlot, slot);
    _last = {position, period, std::abs(pitchWeight)};
}

void SXPitchRecorder::follow(double time, float period, float pitchWeight) noexcept {
    const double position = time * _slotRate;
    const int32_t slot = findSlot(position);
    // _last stays too, so the next line starts from the older point.
    if (slot <= _lastSlot)
        return;
    const float magnitude = std::abs(pitchWeight);
    for (int32_t i = _lastSlot + 1; i <= slot; ++i) {
        // From 100 at position 2.5 to 120 at 4.5, slots 3 and 4 get 105 and 115.
        const auto way = static_cast<float>((i - _last.position) / (position - _last.position));
        _periods[static_cast<size_t>(i)] = _last.period + way * (period - _last.period);
        _pitchWeights[static_cast<size_t>(i)] =
            std::copysign(_last.pitchWeight + way * (magnitude - _last.pitchWeight), pitchWeight);
    }
    _lastSlot = slot;
    _last = {position, period, magnitude};
}
