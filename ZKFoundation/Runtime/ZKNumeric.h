#pragma once

#include <concepts>
#include <cstdint>
#include <limits>

/// The one way from a float to an integer: towards zero, at the limit where the value lies outside, 0 for what is no
/// number. `ZKTruncate(value)` answers an int32_t.
template <std::integral Integer = int32_t>
constexpr Integer ZKTruncate(double value) {
    using Limits = std::numeric_limits<Integer>;
    // The greatest integer may have no double of its own, but the one after it has.
    constexpr double end = 2.0 * static_cast<double>(Limits::max() / 2 + 1);
    if (value != value)
        return 0;
    if (value >= end)
        return Limits::max();
    if (value <= static_cast<double>(Limits::min()))
        return Limits::min();
    return static_cast<Integer>(value);
}

constexpr int64_t ZKTruncateToInt64(double value) { return ZKTruncate<int64_t>(value); }

/// An integer as a smaller one: at the limit where it does not fit.
template <std::integral Integer>
constexpr Integer ZKSaturate(int64_t value) {
    using Limits = std::numeric_limits<Integer>;
    return value > Limits::max() ? Limits::max() : value < Limits::min() ? Limits::min() : static_cast<Integer>(value);
}
