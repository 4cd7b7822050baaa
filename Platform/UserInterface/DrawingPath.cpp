#include "Platform/UserInterface/DrawingPath.h"

#include <cairo.h>

#include <cmath>
#include <limits>
#include <numbers>

namespace platform {

void DrawingPath::moveTo(double x, double y) { _steps.push_back({Kind::Move, 0, 0, 0, 0, x, y}); }

void DrawingPath::lineTo(double x, double y) {
    _steps.push_back({isEmpty() ? Kind::Move : Kind::Line, 0, 0, 0, 0, x, y});
}

void DrawingPath::curveTo(double x1, double y1, double x2, double y2, double x, double y) {
    if (isEmpty())
        moveTo(x1, y1);
    _steps.push_back({Kind::Curve, x1, y1, x2, y2, x, y});
}

// A quarter of a circle at most is one curve, which differs from the circle by less than a thousandth of its radius.
void DrawingPath::appendArc(double centerX, double centerY, double radius, double startAngle, double sweep) {
    const int parts = std::max(1, static_cast<int>(std::ceil(std::abs(sweep) / (std::numbers::pi / 2) - 1e-9)));
    const double step = sweep / parts;
    const double handle = radius * 4 / 3 * std::tan(step / 4);
    lineTo(centerX + radius * std::cos(startAngle), centerY + radius * std::sin(startAngle));
    for (int part = 0; part < parts; ++part) {
        const double from = startAngle + part * step;
        const double to = from + step;
        const double x = centerX + radius * std::cos(to);
        const double y = centerY + radius * std::sin(to);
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
    double left = std::numeric_limits<double>::infinity(), top = left, right = -left, bottom = -left;
    for (const Step& step : _steps) {
        left = std::min(left, step.x);
        top = std::min(top, step.y);
        right = std::max(right, step.x);
        bottom = std::max(bottom, step.y);
    }
    return {left, top, right - left, bottom - top};
}

void DrawingPath::trace(_cairo* context) const {
    cairo_new_path(context);
    for (const Step& step : _steps)
        switch (step.kind) {
        case Kind::Move: cairo_move_to(context, step.x, step.y); break;
        case Kind::Line: cairo_line_to(context, step.x, step.y); break;
        case Kind::Curve: cairo_curve_to(context, step.x1, step.y1, step.x2, step.y2, step.x, step.y); break;
        case Kind::Close: cairo_close_path(context); break;
        }
}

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
    const double length = std::hypot(toX - fromX, toY - fromY);
    if (!(length > 0))
        return {0.5, 0};
    return {(toX - fromX) / length / 2, (toY - fromY) / length / 2};
}

} // namespace

void DrawingPath::traceForStroke(_cairo* context) const {
    cairo_new_path(context);
    for (size_t start = 0; start < _steps.size();) {
        const size_t end = endOfFigure(start);
        const bool isClosed = std::any_of(_steps.begin() + start, _steps.begin() + end,
                                          [](const Step& step) { return step.kind == Kind::Close; });
        const Step& first = _steps[start];
        const Step& last = _steps[end - 1];
        const bool isOpen = !isClosed && end > start + 1;
        if (isOpen) {
            const Step& second = _steps[start + 1];
            const bool isCurve = second.kind == Kind::Curve;
            const Direction ahead =
                halfUnit(first.x, first.y, isCurve ? second.x1 : second.x, isCurve ? second.y1 : second.y);
            cairo_move_to(context, first.x - ahead.x, first.y - ahead.y);
            cairo_line_to(context, first.x, first.y);
        } else {
            cairo_move_to(context, first.x, first.y);
        }
        for (size_t i = start + 1; i < end; ++i) {
            const Step& step = _steps[i];
            if (step.kind == Kind::Curve)
                cairo_curve_to(context, step.x1, step.y1, step.x2, step.y2, step.x, step.y);
            else if (step.kind == Kind::Close)
                cairo_close_path(context);
            else
                cairo_line_to(context, step.x, step.y);
        }
        if (isOpen) {
            const Step& before = _steps[end - 2];
            const bool isCurve = last.kind == Kind::Curve;
            const Direction ahead =
                halfUnit(isCurve ? last.x2 : before.x, isCurve ? last.y2 : before.y, last.x, last.y);
            cairo_line_to(context, last.x + ahead.x, last.y + ahead.y);
        }
        start = end;
    }
}

} // namespace platform
