#pragma once

#include <array>
#include <span>

/// The bell (1 + cos) / 2 from 0 up to 1 and back to 0, in steps so fine that readers need not interpolate.
using SXHannTable = std::array<float, 16385>;

/// Made at the first call. What plays sound asks for it before the audio thread does.
const SXHannTable& getHannTable();

/// One period of the bell: its first value is 0, and the 0 after the last one is left out. Normalised, the values add
/// up to 1.
void fillHannWindow(std::span<float> window, bool isNormalised);
