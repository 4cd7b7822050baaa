#pragma once

#include "Platform/UserInterface/DrawingPath.h"
#include "Platform/UserInterface/Font.h"
#include "Platform/UserInterface/Surface.h"

namespace platform {

/// How a point (x, y) is moved before it is drawn: to (xx x + xy y + dx, yx x + yy y + dy).
struct Transform {
    double xx = 1, yx = 0;
    double xy = 0, yy = 1;
    double dx = 0, dy = 0;
};

enum class ImageMode {
    Over, ///< the picture covers what lies below as far as its alpha says
    Copy, ///< it replaces what lies below
};

/// Draws on a surface.
///
/// A filled rectangle covers exactly its pixels, and a line from x1 to x2 the pixels x1 to x2: strokes of an odd width
/// run through the middle of pixels, those of an even width between them, and each reaches half a pixel beyond its
/// ends.
class Painter {
public:
    explicit Painter(Surface& surface);
    ~Painter();
    Painter(const Painter&) = delete;
    Painter& operator=(const Painter&) = delete;

    void setTransform(const Transform& transform);
    void setAntialiasing(bool isOn);

    /// Draws within the rectangle alone, whatever the transform is. Takes the place of what was set before.
    void setClip(const PixelRect& rect);
    void removeClip();
    /// Draws within the path as well.
    void clipTo(const DrawingPath& path);

    void fill(const Area& rect, Color color);
    void fill(const DrawingPath& path, Color color);
    void fillEllipse(const Area& bounds, Color color);
    /// A width below 1 counts as 1.
    void stroke(const DrawingPath& path, Color color, double width);
    void strokeEllipse(const Area& bounds, Color color, double width);
    void drawLine(double x1, double y1, double x2, double y2, Color color, double width);

    void draw(const Surface& image, const PixelRect& part, const Area& destination, ImageMode mode = ImageMode::Over,
              double alpha = 1);
    /// The colour, as strong as the picture is opaque.
    void drawMask(const Surface& mask, double x, double y, Color color);

    /// The text's baseline begins at the point; it is moved to whole pixels.
    void draw(std::u16string_view text, const Font& font, double x, double baseline, Color color);

private:
    void setColor(Color color);
    void strokeTraced(Color color, double width);

    Surface& _surface;
    _cairo* _context;
};

} // namespace platform
