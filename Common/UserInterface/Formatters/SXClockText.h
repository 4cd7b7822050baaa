#pragma once

#include "ZKFoundation/ZKForward.h"

#include <vector>

class SXTimeTrack;

/// A clock time as it is typed: numbers between colons, and a minus sign for what lies before the first bar.
struct SXClockText {
    explicit SXClockText(ZKString* string);

    /// Without their signs.
    std::vector<double> numbers;
    double sign = 1;

    /// Where clocks show 0: at the first bar. Null is 0.
    static double getOrigin(const SXTimeTrack* timeTrack);
};
