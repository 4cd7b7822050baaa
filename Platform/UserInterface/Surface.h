#pragma once

#include "Platform/UserInterface/Geometry.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>

struct _cairo_surface;

namespace platform {

/// Alpha in the top byte, then red, green and blue, each of them whole whatever the alpha is.
using Color = uint32_t;

/// A picture in memory that can be drawn on (see Painter) and drawn.
///
/// For a fine screen it has several dots for each of its pixels, in each direction. Whoever draws or copies goes on
/// counting in pixels, and gets sharper lines and letters.
class Surface {
public:
    /// Begins transparent, or white without alpha. Null when it is empty or larger than anything sensible.
    static std::unique_ptr<Surface> create(int width, int height, bool hasAlpha, int dotsPerPixel = 1);
    /// The picture in an image file's bytes: PNG, JPEG, TIFF, GIF, BMP, ICO or TGA. Null when it is none of them,
    /// damaged or too large.
    static std::unique_ptr<Surface> decode(std::span<const std::byte> file);
    ~Surface();
    Surface(const Surface&) = delete;
    Surface& operator=(const Surface&) = delete;

    int width() const { return _width; }
    int height() const { return _height; }
    PixelRect bounds() const { return {0, 0, _width, _height}; }
    bool hasAlpha() const { return _hasAlpha; }
    int dotsPerPixel() const { return _dotsPerPixel; }

    /// Its first dot; transparent outside the picture.
    Color pixel(int x, int y) const;
    void setPixel(int x, int y, Color color);
    void clear(Color color);
    /// Gives each dot the colour that is made of its present one.
    void recolor(const std::function<Color(Color)>& makeColor);

    /// Copies pixels as they are. The source may be this very picture, and the two areas may overlap, as in scrolling.
    void copy(const Surface& source, PixelRect part, PixelPoint to);
    /// A copy in which one colour has become transparent.
    std::unique_ptr<Surface> withoutColor(Color color) const;

    /// One row of dots as it lies in memory: 32-bit values whose colours are multiplied by their alpha.
    std::span<uint32_t> row(int y);
    std::span<const uint32_t> row(int y) const { return rowInMemory(y); }

    /// For those who draw.
    _cairo_surface* handle() const { return _handle; }

private:
    Surface(_cairo_surface* handle, bool hasAlpha, int dotsPerPixel);
    Color colorOf(uint32_t dot) const;
    std::span<uint32_t> rowInMemory(int y) const {
        return {_dots + static_cast<ptrdiff_t>(y) * _dotsPerRow,
                static_cast<size_t>(_width) * static_cast<size_t>(_dotsPerPixel)};
    }

    _cairo_surface* _handle;
    uint32_t* _dots;
    int _dotsPerPixel; ///< in each direction
    int _dotsPerRow;
    int _width;
    int _height;
    bool _hasAlpha;
};

} // namespace platform
