/*
 * Draws a frame as strokes of one pixel in the current context. The lit and the shaded styles are
 * made of two nested rectangles, and each of these of two angles, one over the top left corner and
 * one over the bottom right. The line width and the last colour stay set in the context
 * afterwards.
 */
#include "Common/UserInterface/Appearances/SXFrame.h"

#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

namespace {

constexpr float white = 1;
constexpr float light = 0.666F;
constexpr float dark = 0.333F;
constexpr float black = 0;

/// Two edges that meet in a corner: from the bottom left over it to the top right.
void drawEdges(ZKRect rect, ZKPoint corner, float gray) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(ZKColor::colorWithRGB(gray, gray, gray));
    context->moveTo(rect.x, rect.y + rect.height);
    context->lineToPoint(corner);
    context->lineTo(rect.x + rect.width, rect.y);
    context->strokePath();
}

void drawTopLeft(ZKRect rect, float gray) { drawEdges(rect, {rect.x, rect.y}, gray); }

void drawBottomRight(ZKRect rect, float gray) { drawEdges(rect, {rect.x + rect.width, rect.y + rect.height}, gray); }

} // namespace

void drawFrameInRect(float x, float y, float width, float height, int32_t style) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setLineWidth(1);
    const ZKRect outer{x, y, width, height};
    // One pixel further in on each side, hence 2 less in size: x 10 and width 20 end at 30, the
    // inner 11 and 18 at 29.
    const ZKRect inner{x + 1, y + 1, width - 2, height - 2};
    // Both angles of a rectangle share their two ends. The bottom right one is drawn later and so
    // gives these corners its gray. A style that isn't listed draws nothing.
    switch (style) {
    case SXFlatFrame:
        context->setColor(ZKColor::colorWithRGB(0, 0, 0));
        context->strokeRect(outer);
        break;
    case SXRaisedFrame:
        drawTopLeft(outer, white);
        drawTopLeft(inner, light);
        drawBottomRight(outer, black);
        drawBottomRight(inner, dark);
        break;
    case SXSunkenFrame:
        drawTopLeft(outer, dark);
        drawTopLeft(inner, black);
        drawBottomRight(outer, white);
        drawBottomRight(inner, light);
        break;
    }
}
