#pragma once

#include "ZKFoundation/Runtime/ZKNumeric.h"

/// A place or a length without its part of a pixel, so that what is drawn there is crisp.
constexpr float ZKWholePixels(double value) { return static_cast<float>(ZKTruncate(value)); }
