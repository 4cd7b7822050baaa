#pragma once

#include <span>

/// One period of the bell (1 - cos) / 2: its first value is 0, and the 0 after the last one is left out. Normalised,
/// the values add up to 1.
void fillHannWindow(std::span<float> window, bool isNormalised);
