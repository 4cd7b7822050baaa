#pragma once

#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

// Shapes that controls are made of, in the context's colour. Rectangles cover exactly their pixels.

/// The outline from x to x + width. A radius that is too large makes round ends.
ZKRef<ZKDrawPath> ZKMakeRoundedRectPath(ZKRect rect, float radius);
void ZKFillRoundedRect(ZKGraphicsContext* context, ZKRect rect, float radius);
/// A line of one pixel, inside the rectangle.
void ZKStrokeRoundedRect(ZKGraphicsContext* context, ZKRect rect, float radius);

/// A line from one point to the other, with round ends.
void ZKFillRoundedLine(ZKGraphicsContext* context, ZKPoint from, ZKPoint to, float width);
/// A part of a ring, with round ends; angles as in ZKDrawPath. The radius is that of its middle.
void ZKFillRingPart(ZKGraphicsContext* context, ZKPoint center, float radius, float width, float startAngle,
                    float endAngle);
/// A tick within 12 x 12 pixels.
void ZKFillCheckMark(ZKGraphicsContext* context, ZKPoint origin);
/// Two short lines that meet in a tip, 2.5 pixels below or above the middle of their ends.
void ZKFillChevron(ZKGraphicsContext* context, ZKPoint middle, bool pointsDown);
