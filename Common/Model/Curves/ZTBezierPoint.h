#pragma once

#include <cmath>

/// A point of a curve, or the way from one point to another.
struct ZTBezierPoint {
    double x = 0;
    double y = 0;

    /// The way of that length in a direction, an angle in radians.
    static ZTBezierPoint inDirection(double angle, double length) {
        return {length * std::cos(angle), length * std::sin(angle)};
    }

    double getLength() const { return std::sqrt(x * x + y * y); }
    /// 0 for a way that leads nowhere.
    double getDirection() const { return std::atan2(y, x); }
    bool isFinite() const { return std::isfinite(x) && std::isfinite(y); }

    friend ZTBezierPoint operator+(ZTBezierPoint a, ZTBezierPoint b) { return {a.x + b.x, a.y + b.y}; }
    friend ZTBezierPoint operator-(ZTBezierPoint a, ZTBezierPoint b) { return {a.x - b.x, a.y - b.y}; }
    friend ZTBezierPoint operator/(ZTBezierPoint a, double divisor) { return {a.x / divisor, a.y / divisor}; }
    friend bool operator==(ZTBezierPoint a, ZTBezierPoint b) = default;
};
