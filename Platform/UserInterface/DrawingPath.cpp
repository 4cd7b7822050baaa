/*
 * Records an outline as a list of steps and replays it into a cairo context, either as it is or
 * prepared for strokes. The first step is a move, whichever method begins the path, and the later
 * searches for the start of a figure rely on that. A figure reaches from one move to the next.
 * Arcs and rectangles are broken down into these same steps, so replaying knows only moves, lines,
 * curves and closings.
 */
#include "Platform/UserInterface/DrawingPath.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace platform {

void DrawingPath::moveTo(double x, double y) { _steps.push_back({Kind::Move, 0, 0, 0, 0, x, y}); }

void DrawingPath::lineTo(double x, double y) {
    _steps.push_back({isEmpty() ? Kind::Move : Kind::Line, 0, 0, 0, 0, x, y});
}

void DrawingPath::curveTo(double x1, double y1, double x2, double y2, double x, double y) {
    // Without a last point, the curve begins at its own first control point.
    if (isEmpty())
        moveTo(x1, y1);
    _steps.push_back({Kind::Curve, x1, y1, x2, y2, x, y});
}

// A quarter of a circle at most is one curve, which differs from the circle by less than a thousandth of its radius.
void DrawingPath::appendArc(double centerX, double centerY, double radius, double startAngle, double sweep) {
    // A sweep of 100 degrees takes two parts, a full circle four. The small amount taken off keeps
    // a rounding error from adding a fifth.
    const int parts = std::max(1, static_cast<int>(std::ceil(std::abs(sweep) / (std::numbers::pi / 2) - 1e-9)));
    const double step = sweep / parts;
    // For a quarter of a circle this is about 0.5523 times the radius. A negative sweep makes it
    // negative, which turns the control points to the other side.
    const double handle = radius * 4 / 3 * std::tan(step / 4);
    lineTo(centerX + radius * std::cos(startAngle), centerY + radius * std::sin(startAngle));
    for (int part = 0; part < parts; ++part) {
        const double from = startAngle + part * step;
        const double to = from + step;
        const double x = centerX + radius * std::cos(to);
        const double y = centerY + radius * std::sin(to);
        // The control points lie on the tangents at both ends, so neighbouring parts join without
        // a corner.
        curveTo(centerX + radius * std::cos(from) - handle * std::sin(from),
                centerY + radius * std::sin(from) + handle * std::cos(from), x + handle * std::sin(to),
                y - handle * std::cos(to), x, y);
    }
}

void DrawingPath::appendRect(const Area& rect) {
    moveTo(rect.x, rect.y);
    lineTo(rect.x + rect.width, rect.y);
    lineTo(rect.x + rect.width, rect.y + rect.height);
    lineTo(rect.x, rect.y + rect.height);
    closeFigure();
}

void DrawingPath::closeFigure() {
    // Closing an empty path, or closing twice in a row, adds nothing.
    if (!isEmpty() && _steps.back().kind != Kind::Close) {
        const size_t start = _steps.size();
        for (size_t i = start; i-- > 0;)
            if (_steps[i].kind == Kind::Move) {
                // The figure ends where it began, and whatever follows goes on from there.
                _steps.push_back({Kind::Close, 0, 0, 0, 0, _steps[i].x, _steps[i].y});
                return;
            }
    }
}

Area DrawingPath::bounds() const {
    if (isEmpty())
        return {};
    // Starts inside out, so that the first step sets all four edges.
    double left = std::numeric_limits<double>::infinity(), top = left, right = -left, bottom = -left;
    for (const Step& step : _steps) {
        left = std::min(left, step.x);
        top = std::min(top, step.y);
        right = std::max(right, step.x);
        bottom = std::max(bottom, step.y);
    }
    return {left, top, right - left, bottom - top};
}

void DrawingPath::traceStep(_cairo* context, const Step& step) {
    switch (step.kind) {
    case Kind::Move: cairo_move_to(context, step.x, step.y); break;
    case Kind::Line: cairo_line_to(context, step.x, step.y); break;
    case Kind::Curve: cairo_curve_to(context, step.x1, step.y1, step.x2, step.y2, step.x, step.y); break;
    case Kind::Close: cairo_close_path(context); break;
    }
}

void DrawingPath::trace(_cairo* context) const {
    cairo_new_path(context);
    for (const Step& step : _steps)
        traceStep(context, step);
}

// What follows a closing without a move still counts to the same figure. A rectangle gives five
// steps: a move, three lines and the closing.
size_t DrawingPath::endOfFigure(size_t start) const {
    size_t end = start + 1;
    while (end < _steps.size() && _steps[end].kind != Kind::Move)
        ++end;
    return end;
}

namespace {

struct Direction {
    double x, y;
};

// Half a unit from one point away from another; to the right when they are one point, so that a dot is seen.
Direction halfUnit(double fromX, double fromY, double toX, double toY) {
    // From (0, 0) to (3, 4) the length is 5 and the result (0.3, 0.4).
    const double length = std::hypot(toX - fromX, toY - fromY);
    if (!(length > 0))
        return {0.5, 0};
    return {(toX - fromX) / length / 2, (toY - fromY) / length / 2};
}

} // namespace

// Lengthens an open figure at both ends: a line from (0, 0) to (10, 0) runs from -0.5 to 10.5. A
// closed figure has no ends, and a lone move has no line, so both are traced unchanged.
void DrawingPath::traceFigureForStroke(_cairo* context, std::span<const Step> figure) {
    const bool isClosed = std::ranges::any_of(figure, [](const Step& step) { return step.kind == Kind::Close; });
    if (isClosed || figure.size() == 1) {
        for (const Step& step : figure)
            traceStep(context, step);
        return;
    }
    const Step& first = figure.front();
    const Step& second = figure[1];
    // A curve leaves its first point towards the first control point, and arrives from the second
    // one, so its ends are lengthened along these directions.
    const Direction start = second.kind == Kind::Curve ? halfUnit(first.x, first.y, second.x1, second.y1)
                                                       : halfUnit(first.x, first.y, second.x, second.y);
    cairo_move_to(context, first.x - start.x, first.y - start.y);
    cairo_line_to(context, first.x, first.y);
    // The figure's own move is left out, as it would cut off the piece just added.
    for (const Step& step : figure.subspan(1))
        traceStep(context, step);
    const Step& before = figure[figure.size() - 2];
    const Step& last = figure.back();
    const Direction end = last.kind == Kind::Curve ? halfUnit(last.x2, last.y2, last.x, last.y)
                                                   : halfUnit(before.x, before.y, last.x, last.y);
    cairo_line_to(context, last.x + end.x, last.y + end.y);
}

void DrawingPath::traceForStroke(_cairo* context) const {
    cairo_new_path(context);
    for (size_t start = 0, end = 0; start < _steps.size(); start = end) {
        end = endOfFigure(start);
        traceFigureForStroke(context, std::span(_steps).subspan(start, end - start));
    }
}

} // namespace platform
