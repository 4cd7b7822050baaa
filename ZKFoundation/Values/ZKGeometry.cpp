/*
 * Does the arithmetic of rectangles whose last column and row belong to them. Union and
 * intersection work on edges, which right and bottom derive from the size and rectWithEdges turns
 * back into one; the -1 and +1 must stay in step.
 */
#include "ZKFoundation/Values/ZKGeometry.h"

#include <algorithm>

namespace {

// The edges that still belong to the rectangle.
float right(const ZKRect& rect) { return rect.x + rect.width - 1; }
float bottom(const ZKRect& rect) { return rect.y + rect.height - 1; }

bool isEmpty(const ZKRect& rect) { return rect.width <= 0 || rect.height <= 0; }

ZKRect rectWithEdges(float left, float top, float right, float bottom) {
    // Columns 0 to 9 give a width of 10.
    return {left, top, right - left + 1, bottom - top + 1};
}

} // namespace

ZKRect ZKMakeRect(float x, float y, float width, float height) {
    if (width < 0) {
        // Keeps the starting column inside: x 10 with width -3 becomes x 8 with width 3, covering
        // 8 to 10.
        x += width + 1;
        width = -width;
    }
    if (height < 0) {
        y += height + 1;
        height = -height;
    }
    return {x, y, width, height};
}

ZKRect ZKCenterSizeInRect(ZKRect rect, ZKSize size) {
    return {rect.x + (rect.width - size.width) * 0.5F, rect.y + (rect.height - size.height) * 0.5F, size.width,
            size.height};
}

ZKRect ZKGrowRect(ZKRect rect, float margin) {
    return {rect.x - margin, rect.y - margin, rect.width + 2 * margin, rect.height + 2 * margin};
}

ZKRect ZKUnionRect(ZKRect a, ZKRect b) {
    // An empty rectangle must not stretch the union towards its position.
    if (isEmpty(a))
        return isEmpty(b) ? ZKRect() : b;
    if (isEmpty(b))
        return a;
    return rectWithEdges(std::min(a.x, b.x), std::min(a.y, b.y), std::max(right(a), right(b)),
                         std::max(bottom(a), bottom(b)));
}

ZKRect ZKIntersectionRect(ZKRect a, ZKRect b) {
    // Without this, columns 0 to 9 and 20 to 29 would give a width of -10.
    if (!ZKRectsIntersect(a, b))
        return {};
    return rectWithEdges(std::max(a.x, b.x), std::max(a.y, b.y), std::min(right(a), right(b)),
                         std::min(bottom(a), bottom(b)));
}

bool ZKPointInRect(ZKPoint point, ZKRect rect) {
    return point.x >= rect.x && point.y >= rect.y && right(rect) >= point.x && bottom(rect) >= point.y;
}

bool ZKRectContainsRect(ZKRect a, ZKRect b) {
    return b.x >= a.x && b.y >= a.y && right(a) >= right(b) && bottom(a) >= bottom(b);
}

bool ZKRectsIntersect(ZKRect a, ZKRect b) {
    // Sharing one edge column is enough, but 0 to 9 and 10 to 19 only touch and do not intersect.
    return !(b.x > right(a) || a.x > right(b) || b.y > bottom(a) || a.y > bottom(b));
}
