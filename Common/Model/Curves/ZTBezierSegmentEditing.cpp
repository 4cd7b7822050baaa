/*
 * Edits a cubic curve segment by its four points: moves them, splits the segment, slides its start
 * along the curve and straightens joints. Neighbouring segments each hold the point where they
 * meet, so edits to a joint write to both sides. Edits that depend on the old shape read points,
 * arms and directions first and only then call the setters. moveHandle writes, tests that the
 * curve still rises and puts the old points back if it does not.
 */
#include "Common/Model/Curves/ZTBezierSegment.h"

#include <algorithm>
#include <numbers>
#include <vector>

namespace {

constexpr double halfTurn = std::numbers::pi;

/// The same direction, from 0 to a full turn.
double asPositive(double direction) { return direction < 0 ? direction + 2 * halfTurn : direction; }

/// Where the arm of a neighbour ends that goes on in a straight line on the other side of a smooth joint.
ZTBezierPoint getOppositeArm(ZTBezierPoint arm, ZTBezierPoint neighboursArm) {
    // Only the direction follows the given arm; the neighbour keeps its length. An arm at 30
    // degrees and a neighbour's arm of length 2 give one of length 2 at 210 degrees.
    return ZTBezierPoint::inDirection(arm.getDirection() + halfTurn, neighboursArm.getLength());
}

/// A stretched arm: 1 where there was no length to compare with.
double getScale(double newLength, double oldLength) { return oldLength > 0 ? newLength / oldLength : 1; }

struct PointMove {
    ZTBezierSegment* segment;
    int32_t handle;
    ZTBezierPoint from;
    ZTBezierPoint to;
};

} // namespace

// An unknown handle yields the end point here, whereas setPoint ignores it, so moveHandleBy with
// such a handle changes nothing.
ZTBezierPoint ZTBezierSegment::getPoint(int32_t handle) const {
    switch (handle) {
    case StartPoint: return _startPoint;
    case StartControlPoint: return _startControlPoint;
    case EndControlPoint: return _endControlPoint;
    default: return _endPoint;
    }
}

void ZTBezierSegment::setPoint(int32_t handle, ZTBezierPoint point) {
    switch (handle) {
    case StartPoint: return setStartPoint(point);
    case StartControlPoint: return setStartControlPoint(point);
    case EndControlPoint: return setEndControlPoint(point);
    case EndPoint: return setEndPoint(point);
    default: return;
    }
}

// -- Moving points

bool ZTBezierSegment::moveHandle(int32_t handle, double dx, double dy) {
    const ZTBezierPoint delta{dx, dy};
    // Moves are gathered before a point is set, so that the old places and arms below all come
    // from the unchanged curve.
    std::vector<PointMove> moves;
    const auto move = [&](ZTBezierSegment* segment, int32_t point) {
        const ZTBezierPoint from = segment->getPoint(point);
        moves.push_back({segment, point, from, from + delta});
    };
    ZTBezierSegment* const previous = getPreviousSegment();
    ZTBezierSegment* const next = getNextSegment();

    switch (handle) {
    // The control point goes along by the same delta, which keeps the arm's length and direction.
    // The neighbour's side of the joint follows, or the curve would tear.
    case StartPoint:
        move(this, StartPoint);
        move(this, StartControlPoint);
        if (previous) {
            move(previous, EndPoint);
            move(previous, EndControlPoint);
        }
        break;
    case EndPoint:
        move(this, EndPoint);
        move(this, EndControlPoint);
        if (next) {
            move(next, StartPoint);
            move(next, StartControlPoint);
        }
        break;
    case StartControlPoint:
        move(this, StartControlPoint);
        // At a smooth joint the neighbour's arm turns to stay in line with this arm as it will be
        // after the move.
        if (previous && _startPointSmooth)
            moves.push_back(
                {previous, EndControlPoint, previous->_endControlPoint,
                 _startPoint + getOppositeArm(getStartArm() + delta, previous->_endControlPoint - _startPoint)});
        break;
    case EndControlPoint:
        move(this, EndControlPoint);
        if (next && _endPointSmooth)
            moves.push_back({next, StartControlPoint, next->_startControlPoint,
                             _endPoint + getOppositeArm(getEndArm() + delta, next->_startControlPoint - _endPoint)});
        break;
    default: break;
    }

    for (const PointMove& each : moves)
        each.segment->setPoint(each.handle, each.to);
    // The test needs the moved points in place, as it samples the curves. It takes in both
    // neighbours, because their shape changes along with a joint.
    if (!_increasingCheckEnabled || !_keepsIncreasing || isStrictlyIncreasingWithNeighbours())
        return true;
    for (const PointMove& each : moves)
        each.segment->setPoint(each.handle, each.from);
    return false;
}

void ZTBezierSegment::moveHandleBy(int32_t handle, double dx, double dy) {
    setPoint(handle, getPoint(handle) + ZTBezierPoint{dx, dy});
}

void ZTBezierSegment::moveStartPointBy(double dx, double dy) { moveHandleBy(StartPoint, dx, dy); }
void ZTBezierSegment::moveStartControlPointBy(double dx, double dy) { moveHandleBy(StartControlPoint, dx, dy); }
void ZTBezierSegment::moveEndControlPointBy(double dx, double dy) { moveHandleBy(EndControlPoint, dx, dy); }
void ZTBezierSegment::moveEndPointBy(double dx, double dy) { moveHandleBy(EndPoint, dx, dy); }

void ZTBezierSegment::setStartArmLength(double length) {
    setStartControlPoint(_startPoint + ZTBezierPoint::inDirection(getStartArm().getDirection(), length));
}

void ZTBezierSegment::setEndArmLength(double length) {
    setEndControlPoint(_endPoint + ZTBezierPoint::inDirection(getEndArm().getDirection(), length));
}

// -- Joints

/// The mean of the directions to a point just before and from one just behind.
double ZTBezierSegment::getBackwardDirectionAt(double t, double nearness) {
    // The two points lie at nearness * t and t / nearness, such as 0.475 and about 0.526 for 0.5
    // and 0.95. The second may pass 1, where getPointAt goes on beyond the end point.
    const ZTBezierPoint point = getPointAt(t);
    const double toPrevious = (getPointAt(nearness * t) - point).getDirection();
    const double fromNext = (getPointAt(t / nearness) - point).getDirection() + halfTurn;
    // Without asPositive the mean could point the wrong way: on a gently rising curve -3.0 and
    // 3.28 radians are almost the same direction, yet average 0.14. As 3.28 and 3.28 they average
    // 3.28.
    return (asPositive(toPrevious) + asPositive(fromNext)) / 2;
}

ZTBezierSegment* ZTBezierSegment::splitSmoothlyAt(double t, double forwardRatio, double backwardRatio,
                                                  double forwardLimit, double backwardLimit) {
    const ZTBezierPoint cut = getPointAt(t);
    const ZTBezierPoint oldEnd = _endPoint;
    const double spanBefore = (cut - _startPoint).getLength();
    const double spanAfter = (oldEnd - cut).getLength();
    // An arm gets a share of its part's straight span, up to the limit: with ratio 0.3 and limit
    // 0.2 a span of 0.5 gives 0.15 and a span of 1 gives 0.2.
    const auto limitForward = [&](double span) { return std::min(forwardRatio * span, forwardLimit); };
    const auto limitBackward = [&](double span) { return std::min(backwardRatio * span, backwardLimit); };
    const double backward = getBackwardDirectionAt(t, 0.95);
    const ZTBezierPoint startArm = ZTBezierPoint::inDirection(
        getStartArm().getDirection(), std::min(getStartArm().getLength(), limitForward(spanBefore)));
    const ZTBezierPoint endArm = ZTBezierPoint::inDirection(
        getEndArm().getDirection(), std::min(getEndArm().getLength(), limitBackward(spanAfter)));

    setEndPoint(cut);
    ZKRef<ZTBezierSegment> rest = ZKNew<ZTBezierSegment>();
    rest->initAfterEndOfSegment_toEndPoint(this, oldEnd.x, oldEnd.y);
    _setEndPointSmooth(true);
    rest->_setStartPointSmooth(true);
    rest->_setEndPointSmooth(true);

    setStartControlPoint(_startPoint + startArm);
    // The two arms at the cut lie half a turn apart, so the parts join without a corner.
    setEndControlPoint(cut + ZTBezierPoint::inDirection(backward, limitBackward(spanBefore)));
    rest->setStartControlPoint(cut + ZTBezierPoint::inDirection(backward + halfTurn, limitForward(spanAfter)));
    rest->setEndControlPoint(oldEnd + endArm);
    return rest.autorelease();
}

bool ZTBezierSegment::moveStartPointAlongCurveToY(double y, double tolerance) {
    ZTBezierSegment* const previous = getPreviousSegment();
    // Without a previous segment the start can only go up. The bounds themselves are refused, as a
    // joint there would leave a segment without height, and so is NaN.
    const double lowestY = previous ? previous->_startPoint.y : _startPoint.y;
    if (y == _startPoint.y || !(lowestY < y && y < _endPoint.y))
        return false;

    // A lower y lies on the previous segment, which is certain to exist here: without one, lowestY
    // would have refused that y.
    ZTBezierSegment* const searched = y > _startPoint.y ? this : previous;
    const double t = searched->findParameterForY(y, tolerance);
    const ZTBezierPoint joint = searched->getPointAt(t);
    const double backward = searched->getBackwardDirectionAt(t, 0.99);

    // Each segment's arms keep their length in proportion to its span.
    if (previous) {
        // Lengths are read before the end point moves. A span that shrinks from 2 to 1 shortens an
        // arm of 0.4 to 0.2.
        const double oldSpan = (previous->_endPoint - previous->_startPoint).getLength();
        const double startArm = previous->getStartArm().getLength();
        const double endArm = previous->getEndArm().getLength();
        previous->setEndPoint(joint);
        const double scale = getScale((joint - previous->_startPoint).getLength(), oldSpan);
        previous->setStartArmLength(scale * startArm);
        previous->setEndControlPoint(joint + ZTBezierPoint::inDirection(backward, scale * endArm));
    }
    const double oldSpan = (_endPoint - _startPoint).getLength();
    const double startArm = getStartArm().getLength();
    const double endArm = getEndArm().getLength();
    setStartPoint(joint);
    const double scale = getScale((_endPoint - joint).getLength(), oldSpan);
    setEndArmLength(scale * endArm);
    setStartControlPoint(joint + ZTBezierPoint::inDirection(backward + halfTurn, scale * startArm));
    return true;
}

bool ZTBezierSegment::makeJointSmooth(int32_t handle) {
    if (handle == EndControlPoint)
        return false;
    ZTBezierSegment* const before = handle == StartPoint ? getPreviousSegment() : this;
    ZTBezierSegment* const after = handle == StartPoint ? this : getNextSegment();
    if (!before || !after)
        return false;
    before->smoothEndJoint(after);
    return true;
}

void ZTBezierSegment::smoothEndJoint(ZTBezierSegment* next) {
    const ZTBezierPoint arm = getEndArm();
    const ZTBezierPoint nextArm = next->_startControlPoint - _endPoint;
    // The remainder is the shorter way round from one arm to the other. With arms at 180 and 90
    // degrees the turn is -90, and they end at 225 and 45. Arms already in line keep their
    // directions.
    const double turn = std::remainder(nextArm.getDirection() - arm.getDirection(), 2 * halfTurn);
    // At right angles to the line that halves the corner.
    const double smooth = arm.getDirection() + turn / 2 - std::copysign(halfTurn / 2, turn);
    // Both arms take the shorter length, so neither reaches further than before.
    const double length = std::min(arm.getLength(), nextArm.getLength());
    setEndControlPoint(_endPoint + ZTBezierPoint::inDirection(smooth, length));
    next->setStartControlPoint(_endPoint + ZTBezierPoint::inDirection(smooth + halfTurn, length));
}
