#pragma once

#include "Platform/UserInterface/Geometry.h"

#include <span>
#include <vector>

struct _cairo;

namespace platform {

/// An outline of lines and curves. A point that belongs to no figure yet begins one.
class DrawingPath {
public:
    /// Begins a new figure.
    void moveTo(double x, double y);
    void lineTo(double x, double y);
    /// A cubic Bezier curve from the last point.
    void curveTo(double x1, double y1, double x2, double y2, double x, double y);
    /// An arc from the start angle, in radians from the x axis towards the y axis, joined to the last point by a line.
    void appendArc(double centerX, double centerY, double radius, double startAngle, double sweep);
    void appendRect(const Area& rect);
    void closeFigure();

    bool isEmpty() const { return _steps.empty(); }
    /// Of the points, control points left out.
    Area bounds() const;

private:
    friend class Painter;

    enum class Kind { Move, Line, Curve, Close };
    struct Step {
        Kind kind;
        double x1, y1, x2, y2; ///< control points of a curve
        double x, y;
    };

    void trace(_cairo* context) const;
    /// The same with open figures half a unit longer at each end, as strokes are drawn.
    void traceForStroke(_cairo* context) const;
    static void traceFigureForStroke(_cairo* context, std::span<const Step> figure);
    static void traceStep(_cairo* context, const Step& step);
    size_t endOfFigure(size_t start) const;

    std::vector<Step> _steps;
};

} // namespace platform
