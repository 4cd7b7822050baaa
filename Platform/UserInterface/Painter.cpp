/*
 * Draws shapes, pictures and text on a Surface through one cairo context that lives as long as the
 * painter. Transform, clip and smoothing stay in that context from call to call. A drawing method
 * sets the colour or picture as cairo's source, lays a path and lets cairo consume it. Strokes
 * first shift the coordinates by half a unit if their width is odd, so the shift has to come
 * before the path is traced. Scaled, faded or replacing pictures are drawn between a save and a
 * restore, so nothing of their setup reaches later drawings.
 */
#include "Platform/UserInterface/Painter.h"

#include <cairo.h>

#include <cmath>
#include <numbers>

namespace platform {

namespace {

bool isWhole(double value) { return value == std::floor(value); }
bool isWhole(const Area& area) {
    return isWhole(area.x) && isWhole(area.y) && isWhole(area.width) && isWhole(area.height);
}

// Puts back what the drawing in between changes.
class SavedState {
public:
    // Cairo saves the matrix, clip, operator and source, but not the current path: a path traced
    // in between outlives the restore.
    explicit SavedState(_cairo* context) : _context(context) { cairo_save(context); }
    ~SavedState() { cairo_restore(_context); }
    SavedState(const SavedState&) = delete;
    SavedState& operator=(const SavedState&) = delete;

private:
    _cairo* _context;
};

// Leaves the ellipse as the current path. The unit circle is stretched to fit: bounds of 40 by 20
// at (10, 20) give the centre (30, 30) and the radii 20 and 10. The scale is undone on return
// while the path stays, so a later stroke has the same width all round. Neither side may be 0,
// which would make the matrix impossible to invert.
void traceEllipse(_cairo* context, const Area& bounds) {
    const SavedState state(context);
    cairo_new_path(context);
    cairo_translate(context, bounds.x + bounds.width / 2, bounds.y + bounds.height / 2);
    cairo_scale(context, bounds.width / 2, bounds.height / 2);
    cairo_arc(context, 0, 0, 1, 0, 2 * std::numbers::pi);
    cairo_close_path(context);
}

} // namespace

Painter::Painter(Surface& surface) : _surface(surface), _context(cairo_create(surface.handle())) {
    cairo_set_line_join(_context, CAIRO_LINE_JOIN_MITER);
    cairo_set_line_cap(_context, CAIRO_LINE_CAP_BUTT);
}

Painter::~Painter() { cairo_destroy(_context); }

// -- State

void Painter::setTransform(const Transform& transform) {
    cairo_matrix_t matrix;
    cairo_matrix_init(&matrix, transform.xx, transform.yx, transform.xy, transform.yy, transform.dx, transform.dy);
    cairo_set_matrix(_context, &matrix);
}

void Painter::setAntialiasing(bool isOn) {
    cairo_set_antialias(_context, isOn ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
}

// The identity matrix makes the rectangle count in pixels of the surface, and the old matrix
// returns at the end. Without the reset, the new clip would only narrow the one before. A negative
// size becomes 0 and shuts out all drawing; cairo would otherwise extend the rectangle the other
// way.
void Painter::setClip(const PixelRect& rect) {
    cairo_matrix_t matrix;
    cairo_get_matrix(_context, &matrix);
    cairo_identity_matrix(_context);
    cairo_reset_clip(_context);
    cairo_new_path(_context);
    cairo_rectangle(_context, rect.x, rect.y, std::max(0, rect.width), std::max(0, rect.height));
    cairo_clip(_context);
    cairo_set_matrix(_context, &matrix);
}

void Painter::removeClip() { cairo_reset_clip(_context); }

// The path goes through the present transform, and cairo intersects it with the clip in force.
void Painter::clipTo(const DrawingPath& path) {
    path.trace(_context);
    cairo_clip(_context);
}

void Painter::setColor(Color color) {
    cairo_set_source_rgba(_context, (color >> 16 & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color & 0xFF) / 255.0,
                          (color >> 24) / 255.0);
}

// -- Shapes

void Painter::fill(const Area& rect, Color color) {
    // Written as a negation so that sizes that are not a number return here, too.
    if (!(rect.width > 0 && rect.height > 0))
        return;
    setColor(color);
    cairo_new_path(_context);
    cairo_rectangle(_context, rect.x, rect.y, rect.width, rect.height);
    cairo_fill(_context);
}

void Painter::fill(const DrawingPath& path, Color color) {
    setColor(color);
    path.trace(_context);
    // Where outlines overlap, areas enclosed an even number of times stay empty, so an inner
    // outline cuts a hole whichever way it runs.
    cairo_set_fill_rule(_context, CAIRO_FILL_RULE_EVEN_ODD);
    cairo_fill(_context);
}

void Painter::fillEllipse(const Area& bounds, Color color) {
    if (!(bounds.width > 0 && bounds.height > 0))
        return;
    setColor(color);
    traceEllipse(_context, bounds);
    cairo_fill(_context);
}

// Needs the path traced already. The width is measured with the matrix in force now, so a
// transform scales it.
void Painter::strokeTraced(Color color, double width) {
    setColor(color);
    cairo_set_line_width(_context, width);
    cairo_stroke(_context);
}

namespace {

double visibleWidth(double width) { return std::max(1.0, width); }

/// Moves strokes of an odd width to the middle of the pixels, as long as it lives.
class AlignedStroke {
public:
    AlignedStroke(_cairo* context, double width) : _context(context) {
        cairo_get_matrix(context, &_matrix);
        // A line of width 1 at y = 3 would cover 2.5 to 3.5, half of two rows; moved, it covers 3
        // to 4. Width 2 covers 2 to 4 as it is. The limit keeps huge widths within the range of
        // int.
        if (static_cast<int>(std::lround(std::min(width, 1e6))) % 2 == 1)
            cairo_translate(context, 0.5, 0.5);
    }
    ~AlignedStroke() { cairo_set_matrix(_context, &_matrix); }
    AlignedStroke(const AlignedStroke&) = delete;
    AlignedStroke& operator=(const AlignedStroke&) = delete;

private:
    _cairo* _context;
    cairo_matrix_t _matrix;
};

} // namespace

void Painter::stroke(const DrawingPath& path, Color color, double width) {
    width = visibleWidth(width);
    const AlignedStroke alignment(_context, width);
    path.traceForStroke(_context);
    strokeTraced(color, width);
}

void Painter::strokeEllipse(const Area& bounds, Color color, double width) {
    if (!(bounds.width > 0 && bounds.height > 0))
        return;
    width = visibleWidth(width);
    const AlignedStroke alignment(_context, width);
    traceEllipse(_context, bounds);
    strokeTraced(color, width);
}

void Painter::drawLine(double x1, double y1, double x2, double y2, Color color, double width) {
    DrawingPath line;
    line.moveTo(x1, y1);
    line.lineTo(x2, y2);
    stroke(line, color, width);
}

// -- Pictures and text

void Painter::draw(const Surface& image, const PixelRect& part, const Area& destination, ImageMode mode, double alpha) {
    const PixelRect source = part.intersectedWith(image.bounds());
    if (source.isEmpty() || !(destination.width > 0 && destination.height > 0))
        return;
    // Measured by the whole part, not by what the image has of it, so a part that reaches beyond
    // the image keeps its scale.
    const double scaleX = destination.width / part.width;
    const double scaleY = destination.height / part.height;
    const bool isUnchanged = scaleX == 1 && scaleY == 1 && isWhole(destination);
    cairo_new_path(_context);
    cairo_rectangle(_context, destination.x, destination.y, destination.width, destination.height);
    if (isUnchanged && mode == ImageMode::Over && alpha >= 1) {
        // Puts the image's origin where the part's corner meets the destination's corner.
        cairo_set_source_surface(_context, image.handle(), destination.x - part.x, destination.y - part.y);
        cairo_pattern_set_filter(cairo_get_source(_context), CAIRO_FILTER_NEAREST);
        cairo_fill(_context);
        cairo_set_source_rgb(_context, 0, 0, 0); // the picture may go before the next drawing
        return;
    }
    // The restore also drops the picture as the source, so this way needs no reset to black.
    const SavedState state(_context);
    if (mode == ImageMode::Copy)
        cairo_set_operator(_context, CAIRO_OPERATOR_SOURCE);
    // Uses up the destination's rectangle from above; it also bounds the paint at the end, which
    // has no path of its own.
    cairo_clip(_context);
    cairo_translate(_context, destination.x, destination.y);
    cairo_scale(_context, scaleX, scaleY);
    if (isUnchanged) {
        cairo_set_source_surface(_context, image.handle(), -part.x, -part.y);
        cairo_pattern_set_filter(cairo_get_source(_context), CAIRO_FILTER_NEAREST);
    } else {
        // A picture of the part alone: what lies beside it must not shine in at the edges.
        const std::unique_ptr<Surface> piece =
            Surface::create(source.width, source.height, image.hasAlpha(), image.dotsPerPixel());
        piece->copy(image, source, {});
        // The offset is above 0 if the part begins before the image: with part.x = -5 the piece
        // starts at 5. Cairo holds its own reference to the piece's pixels, so they last until the
        // paint although the Surface ends with this block.
        cairo_set_source_surface(_context, piece->handle(), source.x - part.x, source.y - part.y);
        cairo_pattern_set_filter(cairo_get_source(_context), CAIRO_FILTER_GOOD);
        // Smoothing at the border then mixes in repeated edge pixels instead of transparency.
        cairo_pattern_set_extend(cairo_get_source(_context), CAIRO_EXTEND_PAD);
    }
    cairo_paint_with_alpha(_context, std::min(alpha, 1.0));
}

void Painter::drawMask(const Surface& mask, double x, double y, Color color) {
    setColor(color);
    cairo_mask_surface(_context, mask.handle(), x, y);
}

void Painter::draw(std::u16string_view text, const Font& font, double x, double baseline, Color color) {
    if (text.empty())
        return;
    setColor(color);
    font.draw(_context, text, x, baseline);
}

} // namespace platform
