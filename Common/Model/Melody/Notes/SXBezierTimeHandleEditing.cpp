/*
 * Turns edits of speed, arms and ends into moves of the points of this segment and its neighbours
 * in the curve. The wanted place of a point becomes a difference from where it is, which goes to
 * moveHandle, and its answer tells whether the curve took it. The stored speed angle is free of
 * the tempo; getEffectiveAngle brings the compensation in before an arm is turned. An edit that
 * makes several moves does not take back the earlier ones when a later one is refused, so a caller
 * that needs all or nothing must restore the old state itself.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"

#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>

namespace {

using Segment = ZTBezierSegment;

// Speeds stay positive and finite.
constexpr double smallestAngle = 1e-5;
// At pi / 2 the slope would have no bound; this far below it, the slope is about 100000.
constexpr double greatestAngle = std::numbers::pi / 2 - smallestAngle;
// An arm of length 0 has no direction, and getSlope would answer 1 for it whatever its angle was.
constexpr double smallestLength = 1e-5;
constexpr double speedOfTheRecording = std::numbers::pi / 4;

// Edits of a single arm's angle and of the chosen speed pull it into the range. The tangent
// methods test with isAngle instead and refuse what lies outside.
double limitAngle(double angle) { return std::clamp(angle, smallestAngle, greatestAngle); }
bool isAngle(double angle) { return angle >= smallestAngle && angle <= greatestAngle; }
bool isLength(double length) { return length >= smallestLength; }

/// Source seconds per play second. An arm without a length has the speed of the recording.
double getSlope(ZTBezierPoint arm) { return arm == ZTBezierPoint() ? 1 : arm.y / arm.x; }

// from must be where the point is now, since moveHandle takes a difference.
bool moveTo(Segment* segment, int32_t handle, ZTBezierPoint from, ZTBezierPoint to) {
    return segment->moveHandle(handle, to.x - from.x, to.y - from.y);
}

bool setStartArm(Segment* segment, double length, double angle) {
    return moveTo(segment, Segment::StartControlPoint, segment->getStartControlPoint(),
                  segment->getStartPoint() + ZTBezierPoint::inDirection(angle, length));
}

// The end arm reaches back from the end point, hence the minus. The same angle on both sides of an
// anchor therefore gives one straight tangent.
bool setEndArm(Segment* segment, double length, double angle) {
    return moveTo(segment, Segment::EndControlPoint, segment->getEndControlPoint(),
                  segment->getEndPoint() - ZTBezierPoint::inDirection(angle, length));
}

/// How long an arm becomes when its play time is stretched by the factor, or shortened by it.
double scaleArm(double length, double slope, double factor, bool shortens) {
    constexpr double greatestSlope = 99999.98;
    // The arm is taken at slope * factor; stretching its play part by the factor then brings it to
    // the given slope. With length 1, slope 1 and factor 2, the angle is atan(2), the parts are
    // 0.447 * 2 and 0.894, and the result is 1.265.
    const double angle = std::atan(std::clamp(slope * factor, smallestAngle, greatestSlope));
    const double scaled = std::hypot(length * std::cos(angle) * factor, length * std::sin(angle));
    // Shortening divides by the same ratio: 1 / 1.265 is 0.791 in that example. An arm without
    // length stays at 0 and is kept out of the division.
    return shortens && scaled > 0 ? length * length / scaled : scaled;
}

} // namespace

double SXBezierTimeHandle::getEffectiveAngle(double angle) const {
    // The compensation multiplies the slope, not the angle: pi / 4 with a compensation of 2 gives
    // atan(2), about 1.107.
    return std::atan(std::tan(angle) * _tempoCompensation);
}

// -- Shape

double SXBezierTimeHandle::getStartSlope() const { return getSlope(_bezierSegment->getStartArm()); }
double SXBezierTimeHandle::getEndSlope() const { return getSlope(_bezierSegment->getEndArm()); }
double SXBezierTimeHandle::getStartArmLength() const { return _bezierSegment->getStartArm().getLength(); }
double SXBezierTimeHandle::getEndArmLength() const { return _bezierSegment->getEndArm().getLength(); }

double SXBezierTimeHandle::getPreviousEndArmLength() const {
    Segment* const previous = _bezierSegment->getPreviousSegment();
    return previous ? previous->getEndArm().getLength() : 0;
}

double SXBezierTimeHandle::getStretch() const {
    const ZTBezierPoint span = _bezierSegment->getEndPoint() - _bezierSegment->getStartPoint();
    // A segment without any source time counts as unstretched, which avoids a division by 0.
    return span.y == 0 ? 1 : span.x / span.y;
}

// -- Arms

bool SXBezierTimeHandle::setStartArmAngle(double angle) {
    return setStartArm(_bezierSegment, getStartArmLength(), limitAngle(angle));
}

bool SXBezierTimeHandle::setStartArmLength(double length) {
    // The angle is read back from the arm, so just its length changes. An arm that had no length
    // comes out at pi / 4.
    return isLength(length) && setStartArm(_bezierSegment, length, std::atan(getStartSlope()));
}

bool SXBezierTimeHandle::setEndArmAngle(double angle) {
    return setEndArm(_bezierSegment, getEndArmLength(), limitAngle(angle));
}

bool SXBezierTimeHandle::setEndArmLength(double length) {
    return isLength(length) && setEndArm(_bezierSegment, length, std::atan(getEndSlope()));
}

bool SXBezierTimeHandle::setStartTangent(double length, double angle) {
    if (!isAngle(angle) || !isLength(length))
        return false;
    // The arm behind the anchor turns along and keeps its length, so that the curve has no kink
    // there. The answer tells of this note's own arm.
    if (Segment* const previous = _bezierSegment->getPreviousSegment())
        setEndArm(previous, getPreviousEndArmLength(), angle);
    return setStartArm(_bezierSegment, length, angle);
}

bool SXBezierTimeHandle::setStartTangentWithPreviousArm(double previousArmLength, double angle) {
    Segment* const previous = _bezierSegment->getPreviousSegment();
    // All conditions are tested before the first move, so a refusal here leaves both arms as they
    // were. Later, the answer is that of the previous arm.
    if (!previous || !isAngle(angle) || !isLength(previousArmLength))
        return false;
    setStartArm(_bezierSegment, getStartArmLength(), angle);
    return setEndArm(previous, previousArmLength, angle);
}

bool SXBezierTimeHandle::setEndTangent(double length, double angle) {
    return isAngle(angle) && isLength(length) && setEndArm(_bezierSegment, length, angle);
}

// -- Speed

bool SXBezierTimeHandle::editSpeedAngle(double lengthFactor, double angleDelta) {
    // Without the lower bound an arm of length 0 would stay at 0 for any factor, and
    // setStartTangent would refuse it.
    const double length = std::max(getStartArmLength() * lengthFactor, smallestLength);
    _setManualEditedSpeedAngle(limitAngle(_manualEditedSpeedAngle + angleDelta));
    // The stored angle is read back, so if the setter refused the new one, the old one still
    // holds. It stays stored even when the curve refuses the arm.
    return setStartTangent(length, getEffectiveAngle(_manualEditedSpeedAngle));
}

bool SXBezierTimeHandle::editSpeedAngleWithPreviousArm(double lengthFactor, double angleDelta) {
    const double length = std::max(getPreviousEndArmLength() * lengthFactor, smallestLength);
    _setManualEditedSpeedAngle(limitAngle(_manualEditedSpeedAngle + angleDelta));
    return setStartTangentWithPreviousArm(length, getEffectiveAngle(_manualEditedSpeedAngle));
}

bool SXBezierTimeHandle::editEndSpeedAngle(double lengthFactor, double angleDelta) {
    const double length = std::max(getEndArmLength() * lengthFactor, smallestLength);
    // No angle is stored for the end, so it is recovered from the slope without the compensation.
    // With slope 2 and compensation 2 that is pi / 4; a delta of 0.1 makes it 0.885, and with the
    // compensation put back the slope becomes 2.45.
    const double angle = limitAngle(std::atan(getEndSlope() / _tempoCompensation) + angleDelta);
    return setEndTangent(length, getEffectiveAngle(angle));
}

bool SXBezierTimeHandle::resetSpeedAngle() {
    _setManualEditedSpeedAngle(speedOfTheRecording);
    const double angle = getEffectiveAngle(speedOfTheRecording);
    // With a next segment, the tangent at this end belongs to the next note's handle.
    if (!_bezierSegment->getNextSegment())
        setEndTangent(getEndArmLength(), angle);
    return setStartTangent(getStartArmLength(), angle);
}

bool SXBezierTimeHandle::setTempoCompensationAndAdapt(double compensation) {
    // The end of the last note has no handle that keeps its speed.
    const bool isLast = !_bezierSegment->getNextSegment();
    // This has to be read before the setter below replaces the old compensation. An end slope of 3
    // under a compensation of 2 is a speed of 1.5, and a new compensation of 4 turns it into 6.
    const double endSpeed = isLast ? getEndSlope() / _tempoCompensation : 1;
    _setTempoCompensation(compensation);
    if (isLast)
        setEndArmAngle(std::atan(compensation * endSpeed));
    return setStartArmAngle(getEffectiveAngle(_manualEditedSpeedAngle));
}

bool SXBezierTimeHandle::adaptArmsToTimeScale(double factor) {
    constexpr double smallestFactor = 0.001;
    const bool shortens = factor < 1;
    // scaleArm gets a factor of at least 1 and the direction apart from it: 0.5 becomes 2 with
    // shortens set. A factor of 0 or less counts as 0.001, so as 1000.
    const double stretch = shortens ? 1 / (factor > 0 ? factor : smallestFactor) : factor;
    const double startLength = scaleArm(getStartArmLength(), getStartSlope(), stretch, shortens);
    const double endLength = scaleArm(getEndArmLength(), getEndSlope(), stretch, shortens);
    const bool movedStart = setStartArm(_bezierSegment, startLength, std::atan(getStartSlope()));
    const bool movedEnd = setEndArm(_bezierSegment, endLength, std::atan(getEndSlope()));
    return movedStart && movedEnd;
}

bool SXBezierTimeHandle::shortenArmsUntilIncreasing() {
    constexpr int32_t maximumPasses = 6;
    constexpr double part = 0.9;
    _bezierSegment->setIncreasingCheckEnabled(true); // moves may have been made without it
    // Each pass leaves nine tenths of both arms, so six passes leave about 53 percent. The angles
    // stay, and the arms stay shortened even when the answer is false.
    for (int32_t pass = 0; pass < maximumPasses && !_bezierSegment->isStrictlyIncreasing(); ++pass) {
        // While the curve does not rise yet, the check could refuse the very moves that are to
        // mend it.
        _bezierSegment->setIncreasingCheckEnabled(false);
        setStartArmLength(getStartArmLength() * part);
        setEndArmLength(getEndArmLength() * part);
        _bezierSegment->setIncreasingCheckEnabled(true);
    }
    return _bezierSegment->isStrictlyIncreasing();
}

// -- Ends

bool SXBezierTimeHandle::moveStartAlongChordBy(double sourceTimeDelta) {
    // Each source second takes getStretch play seconds: at a stretch of 1.5, a delta of 0.2 moves
    // the anchor by 0.3 in play time.
    return _bezierSegment->moveHandle(Segment::StartPoint, sourceTimeDelta * getStretch(), sourceTimeDelta);
}

bool SXBezierTimeHandle::setEndX(double playTime) {
    return moveNextSegmentBy(playTime - _bezierSegment->getEndPoint().x);
}

bool SXBezierTimeHandle::moveNextSegmentBy(double playTimeDelta) { return moveNextSegment({playTimeDelta, 0}); }
bool SXBezierTimeHandle::moveNextSegmentDiagonallyBy(double delta) { return moveNextSegment({delta, delta}); }

bool SXBezierTimeHandle::moveNextSegment(ZTBezierPoint delta) {
    Segment* const next = _bezierSegment->getNextSegment();
    if (!next)
        return _bezierSegment->moveHandle(Segment::EndPoint, delta.x, delta.y);
    // The end that lies ahead makes room for the other one.
    const bool isForward = delta.x > 0;
    // If the next segment runs from 2 to 3 and moves by 1.5, its start would pass its end at 3 if
    // it went first. Going back, the start leads for the same reason.
    const bool movedFirst = next->moveHandle(isForward ? Segment::EndPoint : Segment::StartPoint, delta.x, delta.y);
    const bool movedSecond = next->moveHandle(isForward ? Segment::StartPoint : Segment::EndPoint, delta.x, delta.y);
    return movedFirst && movedSecond;
}

bool SXBezierTimeHandle::adaptPreviousEndPoint(SXBezierTimeHandle* previous) {
    if (!previous)
        return false;
    if (previous->_bezierSegment->getNextSegment()) {
        ZKLog("SXBezierTimeHandle::adaptPreviousEndPoint : this function cannot be used if segments are alredy "
              "connected in a Bezier curve!");
        return false;
    }
    Segment* const segment = previous->_bezierSegment;
    // The length is taken before the end point moves, since that move may change the arm.
    const double armLength = previous->getEndArmLength();
    const bool movedEnd = moveTo(segment, Segment::EndPoint, segment->getEndPoint(), _bezierSegment->getStartPoint());
    // The arm takes the slope with which this segment starts, so that the two meet without a kink.
    const bool movedArm = setEndArm(segment, armLength, std::atan(getStartSlope()));
    return movedEnd && movedArm;
}
