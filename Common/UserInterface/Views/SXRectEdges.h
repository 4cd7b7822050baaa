#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"

// A rectangle covers x ... x + width - 1.

/// The last column that belongs to it.
inline float SXGetLastX(ZKRect rect) { return rect.x + rect.width - 1; }
/// The first one beside it.
inline float SXGetEndX(ZKRect rect) { return rect.x + rect.width; }
/// The first row below it.
inline float SXGetEndY(ZKRect rect) { return rect.y + rect.height; }
