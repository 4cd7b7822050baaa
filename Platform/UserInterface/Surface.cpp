/*
 * Keeps pictures as cairo image surfaces and gives access to their dots. Memory holds colours
 * multiplied by alpha, while callers pass and get them whole, so single colours are converted on
 * the way in and out; copying moves the stored values directly. New pictures, decoded ones
 * included, come from create, which checks the size. Callers count in pixels, rows in dots, and
 * the methods multiply by the dots per pixel in between. Writing goes through the row method that
 * tells cairo about the change.
 */
#include "Platform/UserInterface/Surface.h"

#include <cairo.h>
#include <gdk-pixbuf/gdk-pixbuf.h>

#include <cstring>
#include <vector>

namespace platform {

namespace {

// More than any screen or artwork has, and still harmless for the memory.
constexpr int64_t mostDots = 100'000'000;
constexpr int longestSide = 32767;

// Rounds to the nearest: channel 200 at alpha 128 gives 25727 / 255 = 100. Alpha 255 leaves a
// channel as it is, and no result exceeds alpha.
constexpr uint32_t multiply(uint32_t channel, uint32_t alpha) { return (channel * alpha + 127) / 255; }

constexpr uint32_t multiplied(Color color) {
    const uint32_t alpha = color >> 24;
    return alpha << 24 | multiply(color >> 16 & 0xFF, alpha) << 16 | multiply(color >> 8 & 0xFF, alpha) << 8 |
           multiply(color & 0xFF, alpha);
}

// Alpha must not be 0. The way back is not exact: 100 at alpha 128 gives 25564 / 128 = 199, where
// 200 went in. The limit catches channels above their alpha, which would overflow into the
// neighbouring byte.
constexpr uint32_t divide(uint32_t channel, uint32_t alpha) {
    return std::min<uint32_t>(255, (channel * 255 + alpha / 2) / alpha);
}

constexpr Color unmultiplied(uint32_t pixel) {
    const uint32_t alpha = pixel >> 24;
    if (alpha == 0)
        return 0;
    return alpha << 24 | divide(pixel >> 16 & 0xFF, alpha) << 16 | divide(pixel >> 8 & 0xFF, alpha) << 8 |
           divide(pixel & 0xFF, alpha);
}

// What the library reads from TIFF files is multiplied by alpha already.
bool isMultiplied(GdkPixbufLoader* loader) {
    GdkPixbufFormat* format = gdk_pixbuf_loader_get_format(loader);
    gchar* name = format ? gdk_pixbuf_format_get_name(format) : nullptr;
    const bool isTIFF = name && std::strcmp(name, "tiff") == 0;
    g_free(name);
    return isTIFF;
}

// Needs a surface with one dot per pixel and the image's size. Rows of the image may end in
// padding, so each start is computed from the row stride. With three channels, alpha counts as
// 255.
void copyRows(const GdkPixbuf* image, Surface& surface, bool isAlreadyMultiplied) {
    const guint8* bytes = gdk_pixbuf_read_pixels(image);
    const int channels = gdk_pixbuf_get_n_channels(image);
    for (int y = 0; y < surface.height(); ++y) {
        const guint8* source = bytes + static_cast<size_t>(y) * gdk_pixbuf_get_rowstride(image);
        for (uint32_t& pixel : surface.row(y)) {
            const Color alpha = channels == 4 ? source[3] : 255;
            const Color color = alpha << 24 | source[0] << 16 | source[1] << 8 | source[2];
            pixel = isAlreadyMultiplied ? color : multiplied(color);
            source += channels;
        }
    }
}

} // namespace

std::unique_ptr<Surface> Surface::create(int width, int height, bool hasAlpha, int dotsPerPixel) {
    // Computed in 64 bits so that no product overflows before it is compared. 10000 by 10000
    // pixels just pass with one dot each; with two in each direction they are refused.
    const int64_t columns = int64_t{width} * dotsPerPixel;
    const int64_t rows = int64_t{height} * dotsPerPixel;
    if (columns < 1 || rows < 1 || columns > longestSide || rows > longestSide || columns * rows > mostDots)
        return nullptr;
    cairo_surface_t* handle = cairo_image_surface_create(hasAlpha ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24,
                                                         static_cast<int>(columns), static_cast<int>(rows));
    // Cairo reports failure by a surface in an error state, not by null.
    if (cairo_surface_status(handle) != CAIRO_STATUS_SUCCESS) {
        cairo_surface_destroy(handle);
        return nullptr;
    }
    // From here on cairo turns the pixels in which Painter counts into dots.
    cairo_surface_set_device_scale(handle, dotsPerPixel, dotsPerPixel);
    std::unique_ptr<Surface> surface(new Surface(handle, hasAlpha, dotsPerPixel));
    if (!hasAlpha) {
        const auto bytesPerRow = static_cast<size_t>(cairo_image_surface_get_stride(handle));
        std::memset(surface->row(0).data(), 0xFF, bytesPerRow * static_cast<size_t>(rows)); // white
    }
    return surface;
}

// Takes over the handle, which the destructor gives back. The stride is in bytes, 4 to a dot, and
// may be longer than the visible row. The divisions leave no remainder because create multiplied
// both sides by the same number.
Surface::Surface(_cairo_surface* handle, bool hasAlpha, int dotsPerPixel)
    : _handle(handle), _dots(reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(handle))),
      _dotsPerPixel(dotsPerPixel), _dotsPerRow(cairo_image_surface_get_stride(handle) / 4),
      _width(cairo_image_surface_get_width(handle) / dotsPerPixel),
      _height(cairo_image_surface_get_height(handle) / dotsPerPixel), _hasAlpha(hasAlpha) {}

Surface::~Surface() { cairo_surface_destroy(_handle); }

std::unique_ptr<Surface> Surface::decode(std::span<const std::byte> file) {
    if (file.empty())
        return nullptr;
    GdkPixbufLoader* loader = gdk_pixbuf_loader_new();
    // The size is known before the pixels are: an image that is too large is not read.
    const auto refuseGiants = [](GdkPixbufLoader* sizedLoader, int width, int height, gpointer) {
        if (width > longestSide || height > longestSide || static_cast<int64_t>(width) * height > mostDots)
            gdk_pixbuf_loader_set_size(sizedLoader, 0, 0);
    };
    // Connected before the first bytes are written, as the signal comes while they are read. The
    // plus turns the lambda into the plain function pointer that the C interface takes.
    g_signal_connect(loader, "size-prepared", G_CALLBACK(+refuseGiants), nullptr);
    const bool isRead =
        gdk_pixbuf_loader_write(loader, reinterpret_cast<const guchar*>(file.data()), file.size(), nullptr);
    // Closing comes first in the condition, so the loader is closed even after a failed write.
    const bool isWhole = gdk_pixbuf_loader_close(loader, nullptr) && isRead;

    std::unique_ptr<Surface> surface;
    const GdkPixbuf* image = isWhole ? gdk_pixbuf_loader_get_pixbuf(loader) : nullptr;
    if (image)
        surface = create(gdk_pixbuf_get_width(image), gdk_pixbuf_get_height(image), gdk_pixbuf_get_has_alpha(image));
    if (surface)
        copyRows(image, *surface, isMultiplied(loader));
    // The loader owns the image, so it goes only after the rows are copied.
    g_object_unref(loader);
    return surface;
}

// Counts in dots, from 0 to the height times the dots per pixel, less one; nothing checks it.
std::span<uint32_t> Surface::row(int y) {
    cairo_surface_mark_dirty(_handle); // or it may still count as empty
    return rowInMemory(y);
}

// Without alpha, the top byte in memory means nothing and is replaced by full opacity.
Color Surface::colorOf(uint32_t dot) const { return _hasAlpha ? unmultiplied(dot) : dot | 0xFF000000; }

Color Surface::pixel(int x, int y) const {
    if (!bounds().contains({x, y}))
        return 0;
    return colorOf(row(y * _dotsPerPixel)[static_cast<size_t>(x * _dotsPerPixel)]);
}

void Surface::setPixel(int x, int y, Color color) {
    if (!bounds().contains({x, y}))
        return;
    // Fills the pixel's whole block: with two dots per pixel, (3, 1) is dots 6 and 7 in rows 2 and
    // 3.
    for (int i = 0; i < _dotsPerPixel; ++i)
        std::ranges::fill(row(y * _dotsPerPixel + i).subspan(x * _dotsPerPixel, _dotsPerPixel), multiplied(color));
}

// Replaces what was there and blends nothing.
void Surface::clear(Color color) {
    const uint32_t dot = multiplied(color);
    for (int y = 0; y < _height * _dotsPerPixel; ++y)
        std::ranges::fill(row(y), dot);
}

void Surface::recolor(const std::function<Color(Color)>& makeColor) {
    for (int y = 0; y < _height * _dotsPerPixel; ++y)
        for (uint32_t& dot : row(y))
            dot = multiplied(makeColor(colorOf(dot)));
}

void Surface::copy(const Surface& source, PixelRect part, PixelPoint to) {
    // Both areas shrink alike, to what source and destination have.
    const int dx = to.x - part.x;
    // The part is cut to the source, moved to the destination, cut again and moved back. A part 10
    // wide from x = 0 that goes to x = -3 ends as 7 wide from x = 3, and lands at 0.
    const int dy = to.y - part.y;
    const PixelRect from =
        part.intersectedWith(source.bounds()).movedBy(dx, dy).intersectedWith(bounds()).movedBy(-dx, -dy);
    if (from.isEmpty())
        return;
    const int dots = _dotsPerPixel;
    const int sourceDots = source._dotsPerPixel;
    // Moving down within one picture starts at the bottom, or rows would be overwritten before
    // they are read. Overlap within a row is left to memmove.
    const bool goesDown = &source == this && dy > 0;
    for (int i = 0; i < from.height * dots; ++i) {
        const int y = goesDown ? from.height * dots - 1 - i : i;
        // From one dot per pixel to two, rows 0, 1, 2, 3 read 0, 0, 1, 1; the other way, rows 0
        // and 1 read 0 and 2.
        const std::span<const uint32_t> sourceRow = source.row(from.y * sourceDots + y * sourceDots / dots);
        uint32_t* const place = &row((from.y + dy) * dots + y)[(from.x + dx) * dots];
        const uint32_t* const start = &sourceRow[from.x * sourceDots];
        const int length = from.width * dots;
        if (sourceDots == dots)
            std::memmove(place, start, static_cast<size_t>(length) * 4);
        else // those nearest
            for (int x = 0; x < length; ++x)
                place[x] = start[x * sourceDots / dots];
    }
}

std::unique_ptr<Surface> Surface::withoutColor(Color color) const {
    std::unique_ptr<Surface> result = create(_width, _height, true, _dotsPerPixel);
    if (!result)
        return nullptr;
    // Fills the meaningless top byte of a picture without alpha, both for comparing and for the
    // result. In such a picture only a fully opaque colour can match. The comparison is exact, so
    // similar shades stay.
    const uint32_t opaque = _hasAlpha ? 0 : 0xFF000000;
    const uint32_t removed = multiplied(color);
    for (int y = 0; y < _height * _dotsPerPixel; ++y)
        std::ranges::transform(row(y), result->row(y).begin(),
                               [&](uint32_t pixel) { return (pixel | opaque) == removed ? 0 : pixel | opaque; });
    return result;
}

} // namespace platform
