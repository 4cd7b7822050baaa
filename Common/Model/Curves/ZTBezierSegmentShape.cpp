/*
 * Evaluates a segment as a cubic polynomial in t and searches it by halving steps. The
 * coefficients are worked out on first use and kept, so whatever changes a point has to clear
 * _coefficientsValid. The searches by x or y count on a curve that rises along that axis, which
 * isStrictlyIncreasing tests by samples.
 */
#include "Common/Model/Curves/ZTBezierSegment.h"

void ZTBezierSegment::updateCoefficients() {
    const auto calculate = [this](double ZTBezierPoint::*axis) {
        // The terms add up to the end point at t = 1. Coordinates 0, 0, 1, 1 give c = 0, b = 3, a
        // = -2, and so 0.5 at t = 0.5.
        const double c = 3 * (_startControlPoint.*axis - _startPoint.*axis);
        const double b = 3 * (_endControlPoint.*axis - _startControlPoint.*axis) - c;
        _coefficients.c.*axis = c;
        _coefficients.b.*axis = b;
        _coefficients.a.*axis = _endPoint.*axis - _startPoint.*axis - c - b;
    };
    calculate(&ZTBezierPoint::x);
    calculate(&ZTBezierPoint::y);
    _coefficientsValid = true;
}

ZTBezierPoint ZTBezierSegment::getPointAt(double t) {
    if (_isLinear)
        return {_startPoint.x + t * (_endPoint.x - _startPoint.x), _startPoint.y + t * (_endPoint.y - _startPoint.y)};
    if (!_coefficientsValid)
        updateCoefficients();
    const double square = t * t;
    const double cube = square * t;
    const auto& [a, b, c] = _coefficients;
    return {a.x * cube + b.x * square + c.x * t + _startPoint.x, a.y * cube + b.y * square + c.y * t + _startPoint.y};
}

double ZTBezierSegment::findParameter(double ZTBezierPoint::*axis, double value, double tolerance,
                                      int32_t maximumRefinements) {
    // The step is halved before use: 8 on a straight line from 0 to 10 is sought at 0.5, 0.75,
    // 0.875, 0.8125. If the refinements run out, the last t is returned untested.
    double t = 0.5;
    double step = 0.5;
    for (int32_t refinement = 0; refinement < maximumRefinements; ++refinement) {
        const double found = getPointAt(t).*axis;
        if (std::abs(found - value) < tolerance)
            break;
        step /= 2;
        t += value > found ? step : -step;
    }
    return t;
}

double ZTBezierSegment::findParameterForY(double y, double tolerance, int32_t maximumRefinements) {
    return findParameter(&ZTBezierPoint::y, y, tolerance, maximumRefinements);
}

double ZTBezierSegment::getYForX(double x, double tolerance) {
    if (x >= _endPoint.x)
        return _endPoint.y;
    if (x <= _startPoint.x)
        return _startPoint.y;
    return getPointAt(findParameter(&ZTBezierPoint::x, x, tolerance, usualRefinements)).y;
}

ZTBezierSegment* ZTBezierSegment::hitTest(float radius, float x, float y, int32_t* handle) {
    for (const int32_t candidate : {StartPoint, StartControlPoint, EndControlPoint, EndPoint}) {
        // The first point within reach wins where several overlap; on a miss the handle stays
        // untouched.
        if ((getPoint(candidate) - ZTBezierPoint{x, y}).getLength() > radius)
            continue;
        *handle = candidate;
        return this;
    }
    return nullptr;
}

bool ZTBezierSegment::isStrictlyIncreasing() {
    constexpr int32_t stepCount = 20;
    constexpr double step = 0.05;
    ZTBezierPoint previous = getPointAt(0);
    double t = 0;
    for (int32_t index = 0; index < stepCount; ++index) {
        t += step;
        const ZTBezierPoint point = getPointAt(t);
        // Equal coordinates fail too, and so does NaN, because the comparison is negated.
        if (!(point.x > previous.x && point.y > previous.y))
            return false;
        previous = point;
    }
    return true;
}

bool ZTBezierSegment::isStrictlyIncreasingWithNeighbours() {
    if (!isStrictlyIncreasing())
        return false;
    ZTBezierSegment* const previous = getPreviousSegment();
    if (previous && !previous->isStrictlyIncreasing())
        return false;
    ZTBezierSegment* const next = getNextSegment();
    return !next || next->isStrictlyIncreasing();
}
