#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"

/// Draws the ruler beside an SXBezierView, which has no scale so far. The frame leaves out the side towards the curve.
void SXDrawBezierRuler(ZKRect bounds, ZKRect frame);
