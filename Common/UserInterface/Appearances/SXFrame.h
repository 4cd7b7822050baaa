#pragma once

#include <cstdint>

enum SXFrameStyle : int32_t { SXFlatFrame = 0, SXRaisedFrame = 1, SXSunkenFrame = 2 };

/// Draws a frame into the current graphics context: a thin black one, or an edge of two pixels that is lit from the top
/// left. The far edges lie at x + width and y + height.
void drawFrameInRect(float x, float y, float width, float height, int32_t style);
