/*
 * Builds outlines for rounded shapes and small signs and has a graphics context fill or stroke
 * them. Each function makes a path of its own, piece by piece in the order of the outline, so that
 * every piece begins where the one before it ended or is joined to it by a straight line. Angles
 * are in radians and grow from the x axis towards larger y.
 */
#include "ZKUserInterface/Graphics/ZKShapes.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float pi = std::numbers::pi_v<float>;

} // namespace

ZKRef<ZKDrawPath> ZKMakeRoundedRectPath(ZKRect rect, float radius) {
    // Half of the shorter side is the limit, or the corners would overlap: 40 x 10 with radius 8
    // gets 5. A negative radius or size gives 0.
    radius = std::max(0.0f, std::min({radius, rect.width / 2, rect.height / 2}));
    const float right = rect.x + rect.width;
    const float bottom = rect.y + rect.height;
    ZKRef<ZKDrawPath> path = ZKNew<ZKDrawPath>();
    path->moveTo(rect.x + radius, rect.y);
    // Begins at the top edge and goes round by the right. This arc ends at 0, which stands for a
    // full turn, as the angle grows past 1.5 pi.
    path->appendArc(right - radius, rect.y + radius, radius, 1.5f * pi, 0, false);
    path->appendArc(right - radius, bottom - radius, radius, 0, 0.5f * pi, false);
    path->appendArc(rect.x + radius, bottom - radius, radius, 0.5f * pi, pi, false);
    path->appendArc(rect.x + radius, rect.y + radius, radius, pi, 1.5f * pi, false);
    path->close();
    return path;
}

void ZKFillRoundedRect(ZKGraphicsContext* context, ZKRect rect, float radius) {
    context->fillDrawPath(ZKMakeRoundedRectPath(rect, radius));
}

void ZKStrokeRoundedRect(ZKGraphicsContext* context, ZKRect rect, float radius) {
    // The width stays set in the context afterwards. One pixel less in each direction keeps the
    // right and bottom lines inside the rectangle: from 0 with width 10 the right line runs at 9.
    context->setLineWidth(1);
    context->strokeDrawPath(ZKMakeRoundedRectPath({rect.x, rect.y, rect.width - 1, rect.height - 1}, radius));
}

void ZKFillRoundedLine(ZKGraphicsContext* context, ZKPoint from, ZKPoint to, float width) {
    // Each end gets a half circle turned away from the other end, and the straight sides join
    // them. When both points are the same the angle is 0 and the halves form a full dot.
    const float angle = std::atan2(to.y - from.y, to.x - from.x);
    const ZKRef<ZKDrawPath> path = ZKNew<ZKDrawPath>();
    path->appendArc(from.x, from.y, width / 2, angle + pi / 2, angle - pi / 2, false);
    path->appendArc(to.x, to.y, width / 2, angle - pi / 2, angle + pi / 2, false);
    context->fillDrawPath(path);
}

void ZKFillRingPart(ZKGraphicsContext* context, ZKPoint center, float radius, float width, float startAngle,
                    float endAngle) {
    const float half = width / 2;
    const auto pointAt = [&](float angle) {
        return ZKPoint{center.x + radius * std::cos(angle), center.y + radius * std::sin(angle)};
    };
    const ZKPoint start = pointAt(startAngle);
    const ZKPoint end = pointAt(endAngle);
    const ZKRef<ZKDrawPath> path = ZKNew<ZKDrawPath>();
    // Out along the outer edge, round the end, back along the inner edge and round the start,
    // which closes the outline. Radius 20 with width 4 gives edges at 22 and 18 and caps of radius
    // 2, so the radius should be at least half the width. Only the inner arc runs backwards.
    path->appendArc(center.x, center.y, radius + half, startAngle, endAngle, false);
    path->appendArc(end.x, end.y, half, endAngle, endAngle + pi, false);
    path->appendArc(center.x, center.y, radius - half, endAngle, startAngle, true);
    path->appendArc(start.x, start.y, half, startAngle + pi, startAngle + 2 * pi, false);
    context->fillDrawPath(path);
}

// -- Signs

namespace {

// The number of points comes from the braced list itself. The last point need not repeat the
// first, because filling closes the outline.
template <size_t count>
void fillOutline(ZKGraphicsContext* context, ZKPoint origin, const ZKPoint (&outline)[count]) {
    const ZKRef<ZKDrawPath> path = ZKNew<ZKDrawPath>();
    for (const ZKPoint& point : outline)
        path->lineTo(origin.x + point.x, origin.y + point.y);
    context->fillDrawPath(path);
}

} // namespace

// The points are offsets in fixed units, so the mark does not scale: it covers 2.42 to 9.81 across
// and 3.19 to 9.7 down from the origin.
void ZKFillCheckMark(ZKGraphicsContext* context, ZKPoint origin) {
    fillOutline(context, origin,
                {{2.42f, 6.75f}, {3.58f, 5.65f}, {5.16f, 7.3f}, {8.59f, 3.19f}, {9.81f, 4.21f}, {5.24f, 9.7f}});
}

void ZKFillChevron(ZKGraphicsContext* context, ZKPoint middle, bool pointsDown) {
    // Turns the sign over by negating each y: the tip lies 3.2 below the middle or 3.2 above it.
    const float down = pointsDown ? 1.0f : -1.0f;
    fillOutline(context, middle,
                {{-2.15f, -0.35f * down},
                 {0, 1.8f * down},
                 {2.15f, -0.35f * down},
                 {2.85f, 0.35f * down},
                 {0, 3.2f * down},
                 {-2.85f, 0.35f * down}});
}
