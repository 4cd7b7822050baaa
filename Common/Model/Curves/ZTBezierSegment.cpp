/*
 * Changes, places and archives a single Bezier segment. Edits of the shape end in the underscored
 * setters, which register the old value for undo, store the new one, mark the polynomials stale
 * and report the change. Copying and decoding write the fields directly, so they mark the
 * polynomials stale themselves and neither register nor report anything. Membership in a curve is
 * held twice, in the curve's list and in the back pointer here, and the insert and remove
 * operations keep the two in step.
 */
#include "Common/Model/Curves/ZTBezierSegment.h"

#include "Common/Model/Curves/ZTBezierCurve.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <utility>

ZK_DESCRIBE(ZTBezierSegment)
    .method<&ZTBezierSegment::_setStartPoint>("_setStartPoint")
    .method<&ZTBezierSegment::_setStartControlPoint>("_setStartControlPoint")
    .method<&ZTBezierSegment::_setEndControlPoint>("_setEndControlPoint")
    .method<&ZTBezierSegment::_setEndPoint>("_setEndPoint")
    .method<&ZTBezierSegment::_setStartPointSmooth>("_setStartPointSmooth")
    .method<&ZTBezierSegment::_setEndPointSmooth>("_setEndPointSmooth")
    .method<&ZTBezierSegment::_setIsLinear>("_setIsLinear")
    .method<&ZTBezierSegment::_setSuperobject>("_setSuperobject")
    .method<&ZTBezierSegment::_insertInBezierCurveAtIndex>("_insertInBezierCurveAtIndex")
    .method<&ZTBezierSegment::_removeFromBezierCurve>("_removeFromBezierCurve");

ZKModelObjectChangeKind* ZTBezierSegment::getSegmentDidChangeKind() {
    // Created at the first call and the same object ever after, so it can be compared by identity.
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("segmentDidChangeKind"_zk);
    return kind;
}

// -- New shapes

ZTBezierSegment* ZTBezierSegment::initLinear(double startX, double startY, double endX, double endY) {
    const ZTBezierPoint start{startX, startY};
    const ZTBezierPoint end{endX, endY};
    // From (0, 0) to (9, 3) a third is (3, 1), which puts the control points at (3, 1) and (6, 2).
    // The line is straight through its points alone; the linear flag stays as it was.
    const ZTBezierPoint third = (end - start) / 3;
    setPoints({start, start + third, end - third, end});
    return this;
}

ZTBezierSegment* ZTBezierSegment::initWithPoints(double startX, double startY, double startControlX,
                                                 double startControlY, double endControlX, double endControlY,
                                                 double endX, double endY) {
    setPoints({{startX, startY}, {startControlX, startControlY}, {endControlX, endControlY}, {endX, endY}});
    return this;
}

ZTBezierSegment* ZTBezierSegment::initAfterEndOfSegment_toEndPoint(ZTBezierSegment* previous, double x, double y) {
    if (!previous) {
        ZKLog("ZTBezierSegment::initAfterEndOfSegment_toEndPoint: No Segment!");
        return nullptr;
    }
    // Only the end of the previous segment is read. The new one is not put into its curve; that
    // remains for the caller.
    initLinear(previous->_endPoint.x, previous->_endPoint.y, x, y);
    _setStartPointSmooth(false);
    previous->_setEndPointSmooth(false);
    return this;
}

ZTBezierSegment* ZTBezierSegment::copy() {
    ZKRef<ZTBezierSegment> segment = ZKNew<ZTBezierSegment>();
    segment->copyValuesFrom(this);
    // The caller gets an autoreleased object and must retain it to keep it.
    return segment.autorelease();
}

// Owner, curve, saved points and the switch for the increasing check stay those of this segment.
void ZTBezierSegment::copyValuesFrom(ZTBezierSegment* other) {
    _startPoint = other->_startPoint;
    _startControlPoint = other->_startControlPoint;
    _endControlPoint = other->_endControlPoint;
    _endPoint = other->_endPoint;
    _startPointSmooth = other->_startPointSmooth;
    _endPointSmooth = other->_endPointSmooth;
    _isLinear = other->_isLinear;
    _keepsIncreasing = other->_keepsIncreasing;
    _coefficientsValid = false;
}

// -- Undoable setters

template <auto Setter>
void ZTBezierSegment::changePoint(ZTBezierPoint& point, double x, double y) {
    // Must come before the assignment: the point is a reference to the field itself, which would
    // otherwise already hold the new values.
    registerUndoOnce<Setter>(point.x, point.y); // a drag sets it at each step
    point = {x, y};
    // Marked before the report, so that a listener that evaluates the segment at once gets the new
    // shape.
    _coefficientsValid = false;
    didChangeWithKind(getSegmentDidChangeKind());
}

template <auto Setter>
void ZTBezierSegment::changeFlag(bool& flag, bool value) {
    registerUndoOnce<Setter>(flag);
    flag = value;
    // The linear flag decides how the segment is evaluated, so a flag makes the polynomials stale
    // just as a point does.
    _coefficientsValid = false;
    didChangeWithKind(getSegmentDidChangeKind());
}

void ZTBezierSegment::_setStartPoint(double x, double y) {
    changePoint<&ZTBezierSegment::_setStartPoint>(_startPoint, x, y);
}

void ZTBezierSegment::_setStartControlPoint(double x, double y) {
    changePoint<&ZTBezierSegment::_setStartControlPoint>(_startControlPoint, x, y);
}

void ZTBezierSegment::_setEndControlPoint(double x, double y) {
    changePoint<&ZTBezierSegment::_setEndControlPoint>(_endControlPoint, x, y);
}

void ZTBezierSegment::_setEndPoint(double x, double y) { changePoint<&ZTBezierSegment::_setEndPoint>(_endPoint, x, y); }

void ZTBezierSegment::_setStartPointSmooth(bool smooth) {
    changeFlag<&ZTBezierSegment::_setStartPointSmooth>(_startPointSmooth, smooth);
}

void ZTBezierSegment::_setEndPointSmooth(bool smooth) {
    changeFlag<&ZTBezierSegment::_setEndPointSmooth>(_endPointSmooth, smooth);
}

void ZTBezierSegment::_setIsLinear(bool linear) { changeFlag<&ZTBezierSegment::_setIsLinear>(_isLinear, linear); }

void ZTBezierSegment::_setSuperobject(ZKModelObject* superobject) {
    // Registered at each call, unlike the points and flags, and no change is reported.
    registerUndo<&ZTBezierSegment::_setSuperobject>(_superobject);
    _superobject = superobject;
}

// Runs four separate setters, each with its own undo entry and report. A listener called in
// between sees a mixed shape, for example the new start point with the old end point.
void ZTBezierSegment::setPoints(const Points& points) {
    setStartPoint(points.start);
    setStartControlPoint(points.startControl);
    setEndControlPoint(points.endControl);
    setEndPoint(points.end);
}

// There is one place for saved points, so a second call replaces the first. The flags are not
// kept.
void ZTBezierSegment::saveGeometry() { _savedPoints = {_startPoint, _startControlPoint, _endControlPoint, _endPoint}; }

// Goes through the setters, so bringing the points back is itself undoable and reported. Needs an
// earlier saveGeometry, as the saved points all lie at the origin until then.
void ZTBezierSegment::restoreGeometry() { setPoints(_savedPoints); }

// -- Its place in a curve

void ZTBezierSegment::_insertInBezierCurveAtIndex(ZTBezierCurve* curve, int32_t index) {
    ZKAssertNamed(curve, "aCurve");
    // Leaving the old curve may drop the last reference to this segment before the new list takes
    // hold of it.
    const ZKRef<ZTBezierSegment> keptAlive = this;
    if (_containingBezierCurve)
        _removeFromBezierCurve();
    // The index counts the list after the segment has left its old place. In a curve A, B, C,
    // inserting A at 2 gives B, C, A, and 3 would be refused.
    ZKAssert(index >= 0 && index <= curve->bezierSegments()->getCount());
    curve->bezierSegments()->insertObjectAtIndex(this, index);
    _containingBezierCurve = curve;
}

void ZTBezierSegment::_removeFromBezierCurve() {
    ZKAssert(_containingBezierCurve);
    // The back pointer is cleared first because removal from the list may free this segment. The
    // place is looked up before the removal, and no member is touched after it.
    ZKList* const segments = std::exchange(_containingBezierCurve, nullptr)->bezierSegments();
    segments->removeObjectAtIndex(_placeInCurve.find(segments, this));
}

void ZTBezierSegment::appendToBezierCurve(ZTBezierCurve* curve) {
    ZKAssertNamed(curve, "aCurve");
    const ZKRef<ZTBezierSegment> keptAlive = this;
    // The segment must leave before the count is taken. If it stood in the same curve of three,
    // the count would be 3, but only two would remain at insertion and the index would fail the
    // assertion there.
    if (_containingBezierCurve)
        _removeFromBezierCurve();
    _insertInBezierCurveAtIndex(curve, curve->bezierSegments()->getCount());
}

void ZTBezierSegment::insertInBezierCurveAfterSegment(ZTBezierCurve* curve, ZTBezierSegment* previous) {
    if (!previous)
        return _insertInBezierCurveAtIndex(curve, 0);
    ZKAssertNamed(curve, "aCurve");
    // The previous segment must be another one of the same curve, or its place would say nothing
    // about where to insert.
    ZKAssertNamed(previous != this && previous->_containingBezierCurve == curve,
                  "aCurve->bezierSegments()->containsObject(prevSeg)");
    const ZKRef<ZTBezierSegment> keptAlive = this;
    // Leaves first, since that can shift the previous segment. To move A behind C in A, B, C, C is
    // found at 1 once A is gone, and A goes in at 2.
    if (_containingBezierCurve)
        _removeFromBezierCurve();
    _insertInBezierCurveAtIndex(curve, previous->_placeInCurve.find(curve->bezierSegments(), previous) + 1);
}

ZTBezierSegment* ZTBezierSegment::getPreviousSegment() {
    return _containingBezierCurve
               ? _placeInCurve.getNeighbour<ZTBezierSegment>(_containingBezierCurve->bezierSegments(), this, -1)
               : nullptr;
}

ZTBezierSegment* ZTBezierSegment::getNextSegment() {
    return _containingBezierCurve
               ? _placeInCurve.getNeighbour<ZTBezierSegment>(_containingBezierCurve->bezierSegments(), this, 1)
               : nullptr;
}

// -- Archives

void ZTBezierSegment::encodeWithCoder(ZKCoder* coder) {
    // The order of the values is the format: initWithCoder reads them back in the same sequence. A
    // change to it needs a new version number here and a branch for the older ones there.
    coder->setVersionForClassname("ZTBezierSegment"_zk, 4);
    for (const ZTBezierPoint point : {_startPoint, _startControlPoint, _endControlPoint, _endPoint}) {
        coder->encodeDouble(point.x);
        coder->encodeDouble(point.y);
    }
    coder->encodeBool(_startPointSmooth);
    coder->encodeBool(_endPointSmooth);
    coder->encodeBool(_isLinear);
    coder->encodeBool(_keepsIncreasing);
    coder->encodeObject(_superobject);
}

// Reads in the order of encodeWithCoder. The object at the end exists from version 4 on; it is
// read and dropped, and the current superobject stays.
void ZTBezierSegment::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("ZTBezierSegment"_zk);
    for (ZTBezierPoint* const point : {&_startPoint, &_startControlPoint, &_endControlPoint, &_endPoint}) {
        *point = decodePoint(coder, version);
        // NaN or an infinite coordinate marks the archive as failed, but reading goes on through
        // the remaining values.
        if (!point->isFinite())
            coder->setFailureReason("Damaged data: a point of a curve lies nowhere."_zk);
    }
    _startPointSmooth = coder->decodeBool();
    _endPointSmooth = coder->decodeBool();
    _isLinear = coder->decodeBool();
    _keepsIncreasing = coder->decodeBool();
    // Whoever holds the segment makes itself known when all is read. What stands here could be anybody.
    if (version >= 4)
        coder->decodeObject();
    _coefficientsValid = false;
}

ZTBezierPoint ZTBezierSegment::decodePoint(ZKCoder* coder, int32_t version) {
    ZTBezierPoint point;
    // Version 3 and later hold two doubles for a point, earlier ones a ZKPoint.
    if (version >= 3) {
        point.x = coder->decodeDouble();
        point.y = coder->decodeDouble();
    } else {
        const ZKPoint stored = coder->decodePoint();
        point = {stored.x, stored.y};
    }
    constexpr double sampleRateOfOldArchives = 44100; // they counted samples
    // Only versions below 2 are scaled, and in both coordinates: a stored (88200, 22050) becomes
    // (2, 0.5). Version 2 still has the old point type but is taken as it is.
    return version < 2 ? point / sampleRateOfOldArchives : point;
}
