/*
 * Turns pairs of angles into signed sweeps for the platform path, and hands the finished outline
 * to the current graphics context, if there is one.
 */
#include "ZKUserInterface/Graphics/ZKDrawPath.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <numbers>

ZK_DESCRIBE(ZKDrawPath);

// The sign carries the direction. From 0 to π/2 gives π/2, but counterclockwise -3π/2, because a
// whole circle is taken off. One circle at most is added or removed, so the two angles should lie
// within a turn of each other.
double ZKDrawPath::getSweep(double startAngle, double endAngle, bool isCounterclockwise) {
    constexpr double circle = 2 * std::numbers::pi;
    if (startAngle == endAngle)
        return isCounterclockwise ? -circle : circle;
    if (isCounterclockwise)
        return endAngle - startAngle - (endAngle > startAngle ? circle : 0);
    return endAngle - startAngle + (startAngle > endAngle ? circle : 0);
}

void ZKDrawPath::appendArc(float centerX, float centerY, float radius, float startAngle, float endAngle,
                           bool isCounterclockwise) {
    _path.appendArc(centerX, centerY, radius, startAngle, getSweep(startAngle, endAngle, isCounterclockwise));
}

void ZKDrawPath::stroke() {
    if (ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext())
        context->strokeDrawPath(this);
}

ZKRect ZKDrawPath::getBounds() const {
    const platform::Area bounds = _path.bounds();
    return {static_cast<float>(bounds.x), static_cast<float>(bounds.y), static_cast<float>(bounds.width),
            static_cast<float>(bounds.height)};
}

ZKObject* ZKDrawPath::createNewInstance() {
    ZKRef<ZKDrawPath> copy = ZKNew<ZKDrawPath>();
    copy->_path = _path;
    return copy.detach();
}
