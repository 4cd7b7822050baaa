/*
 * Keeps the segments of a curve in one list, and cuts, merges and evaluates them there. List and
 * back pointers must agree: a segment joins or leaves through its own operations, which change
 * both, and only removeAllSegments does both sides here. The searches run from front to back and
 * rely on each segment beginning where the one before it ends.
 */
#include "Common/Model/Curves/ZTBezierCurve.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(ZTBezierCurve);

void ZTBezierCurve::releaseObjects() {
    // Segments may live on, and must not point at a curve that is gone.
    removeAllSegments();
    Inherited::releaseObjects();
}

// -- The whole curve

void ZTBezierCurve::resetToIdentity(double length) {
    removeAllSegments();
    appendIdentitySegments(length);
}

void ZTBezierCurve::appendIdentitySegments(double length) {
    // With a length of 10 the segments run from -10 to 0, 0 to 10 and 10 to 20. They go behind
    // whatever the curve already holds.
    for (const double start : {-length, 0.0, length}) {
        ZKRef<ZTBezierSegment> segment = ZKNew<ZTBezierSegment>();
        segment->initLinear(start, start, start + length, start + length);
        segment->appendToBezierCurve(this);
    }
}

void ZTBezierCurve::removeAllSegments() {
    // The back pointers are cleared while the list still holds the segments, since emptying it may
    // free them.
    for (ZTBezierSegment* const segment : _segments)
        segment->_containingBezierCurve = nullptr;
    _segments.removeAll();
}

// -- Joints

ZTBezierSegment* ZTBezierCurve::insertSmoothPointAtY(double y, double tolerance, double forwardRatio,
                                                     double backwardRatio, double forwardLimit, double backwardLimit) {
    for (ZTBezierSegment* const segment : _segments) {
        // A y on a joint belongs to the segment that ends there. With joints at 0, 10 and 20, a y
        // of 10 cuts the first segment and a y of 0 finds none.
        if (!(segment->getStartPoint().y < y && y <= segment->getEndPoint().y))
            continue;
        const double t = segment->findParameterForY(y, tolerance);
        ZTBezierSegment* const rest =
            segment->splitSmoothlyAt(t, forwardRatio, backwardRatio, forwardLimit, backwardLimit);
        rest->insertInBezierCurveAfterSegment(this, segment);
        return rest;
    }
    return nullptr;
}

int32_t ZTBezierCurve::findRun(ZKList* segments) const {
    const int32_t count = segments->getCount();
    // The objects are compared by identity, and an empty list answers -1. In a curve of five, a
    // run of three that starts at index 3 fails at once, as only two places remain.
    const int32_t start = count > 0 ? _segments->getIndexOfObjectIdenticalTo(segments->getFirstObject()) : -1;
    if (start < 0 || count > _segments.getCount() - start)
        return -1;
    for (int32_t index = 0; index < count; ++index)
        if (_segments[start + index] != segments->getObjectAtIndex(index))
            return -1;
    return start;
}

ZTBezierSegment* ZTBezierCurve::mergeSegments(ZKList* segments) {
    const int32_t start = findRun(segments);
    if (start < 0)
        return nullptr;
    // Both are read again after the loop below has taken them out of the curve, which may have
    // been their last holder.
    const ZKRef<ZTBezierSegment> first = static_cast<ZTBezierSegment*>(segments->getFirstObject());
    const ZKRef<ZTBezierSegment> last = static_cast<ZTBezierSegment*>(segments->getLastObject());
    double armLength = 0;
    // Each segment adds the mean of its two arms. Two straight segments of length 3 with arms of 1
    // give 2, again a third of the merged length of 6.
    for (ZTBezierSegment* const segment : ZKEach<ZTBezierSegment>(segments))
        armLength += (segment->getStartArm().getLength() + segment->getEndArm().getLength()) / 2;
    // From back to front, so that the indexes still to come stay valid.
    for (int32_t index = start + segments->getCount() - 1; index >= start; --index)
        _segments[index]->_removeFromBezierCurve();

    const ZTBezierPoint startPoint = first->getStartPoint();
    const ZTBezierPoint endPoint = last->getEndPoint();
    ZKRef<ZTBezierSegment> merged = ZKNew<ZTBezierSegment>();
    merged->setStartPoint(startPoint);
    merged->setStartControlPoint(startPoint +
                                 ZTBezierPoint::inDirection(first->getStartArm().getDirection(), armLength));
    merged->setEndControlPoint(endPoint + ZTBezierPoint::inDirection(last->getEndArm().getDirection(), armLength));
    merged->setEndPoint(endPoint);
    merged->_insertInBezierCurveAtIndex(this, start);
    return merged.autorelease();
}

// -- Questions

double ZTBezierCurve::getYForX(double x, double tolerance) {
    if (_segments.isEmpty())
        return 0;
    if (x <= getFirstSegment()->getStartPoint().x)
        return getFirstSegment()->getStartPoint().y;
    if (x >= getLastSegment()->getEndPoint().x)
        return getLastSegment()->getEndPoint().y;
    // An x on a joint is answered by the earlier segment. The 0 at the end is left for an x that
    // fails every comparison, such as NaN.
    for (ZTBezierSegment* const segment : _segments)
        if (x <= segment->getEndPoint().x)
            return segment->getYForX(x, tolerance);
    return 0;
}

ZTBezierSegment* ZTBezierCurve::hitTest(float radius, float x, float y, int32_t* handle) {
    for (ZTBezierSegment* const segment : _segments)
        if (segment->hitTest(radius, x, y, handle))
            return segment;
    return nullptr;
}
