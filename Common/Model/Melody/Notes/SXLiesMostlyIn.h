#pragma once

#include <algorithm>

/// Whether more than half of a note lies in a range, or all of one that has no length. What is cut out of a sound
/// decides by this, and so must whatever shows beforehand which notes that will be.
inline bool SXLiesMostlyIn(double noteStart, double noteEnd, double start, double end) {
    const double length = noteEnd - noteStart;
    const double common = std::min(noteEnd, end) - std::max(noteStart, start);
    return 2 * common > length || common == length;
}
