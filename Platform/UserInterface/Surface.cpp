#include "Platform/UserInterface/Surface.h"

#include <cairo.h>
#include <gdk-pixbuf/gdk-pixbuf.h>

#include <cstring>
#include <vector>

namespace platform {

namespace {

// More than any screen or artwork has, and still harmless for the memory.
constexpr int64_t mostPixels = 100'000'000;
constexpr int longestSide = 32767;

constexpr uint32_t multiply(uint32_t channel, uint32_t alpha) { return (channel * alpha + 127) / 255; }

constexpr uint32_t multiplied(Color color) {
    const uint32_t alpha = color >> 24;
    return alpha << 24 | multiply(color >> 16 & 0xFF, alpha) << 16 | multiply(color >> 8 & 0xFF, alpha) << 8 |
           multiply(color & 0xFF, alpha);
}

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

std::unique_ptr<Surface> Surface::create(int width, int height, bool hasAlpha) {
    if (width < 1 || height < 1 || width > longestSide || height > longestSide ||
        static_cast<int64_t>(width) * height > mostPixels)
        return nullptr;
    cairo_surface_t* handle =
        cairo_image_surface_create(hasAlpha ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24, width, height);
    if (cairo_surface_status(handle) != CAIRO_STATUS_SUCCESS) {
        cairo_surface_destroy(handle);
        return nullptr;
    }
    std::unique_ptr<Surface> surface(new Surface(handle, hasAlpha));
    if (!hasAlpha) {
        const auto bytesPerRow = static_cast<size_t>(cairo_image_surface_get_stride(handle));
        std::memset(surface->row(0).data(), 0xFF, bytesPerRow * static_cast<size_t>(height)); // white
    }
    return surface;
}

Surface::Surface(_cairo_surface* handle, bool hasAlpha)
    : _handle(handle), _pixels(reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(handle))),
      _pixelsPerRow(cairo_image_surface_get_stride(handle) / 4), _width(cairo_image_surface_get_width(handle)),
      _height(cairo_image_surface_get_height(handle)), _hasAlpha(hasAlpha) {}

Surface::~Surface() { cairo_surface_destroy(_handle); }

std::unique_ptr<Surface> Surface::decode(std::span<const std::byte> file) {
    if (file.empty())
        return nullptr;
    GdkPixbufLoader* loader = gdk_pixbuf_loader_new();
    // The size is known before the pixels are: an image that is too large is not read.
    const auto refuseGiants = [](GdkPixbufLoader* sizedLoader, int width, int height, gpointer) {
        if (width > longestSide || height > longestSide || static_cast<int64_t>(width) * height > mostPixels)
            gdk_pixbuf_loader_set_size(sizedLoader, 0, 0);
    };
    g_signal_connect(loader, "size-prepared", G_CALLBACK(+refuseGiants), nullptr);
    const bool isRead =
        gdk_pixbuf_loader_write(loader, reinterpret_cast<const guchar*>(file.data()), file.size(), nullptr);
    const bool isWhole = gdk_pixbuf_loader_close(loader, nullptr) && isRead;

    std::unique_ptr<Surface> surface;
    const GdkPixbuf* image = isWhole ? gdk_pixbuf_loader_get_pixbuf(loader) : nullptr;
    if (image)
        surface = create(gdk_pixbuf_get_width(image), gdk_pixbuf_get_height(image), gdk_pixbuf_get_has_alpha(image));
    if (surface)
        copyRows(image, *surface, isMultiplied(loader));
    g_object_unref(loader);
    return surface;
}

std::span<uint32_t> Surface::row(int y) {
    cairo_surface_mark_dirty(_handle); // or it may still count as empty
    return rowInMemory(y);
}

Color Surface::pixel(int x, int y) const {
    if (!bounds().contains({x, y}))
        return 0;
    return _hasAlpha ? unmultiplied(row(y)[x]) : row(y)[x] | 0xFF000000;
}

void Surface::setPixel(int x, int y, Color color) {
    if (bounds().contains({x, y}))
        row(y)[x] = multiplied(color);
}

void Surface::clear(Color color) {
    const uint32_t pixel = multiplied(color);
    for (int y = 0; y < _height; ++y)
        std::ranges::fill(row(y), pixel);
}

void Surface::copy(const Surface& source, PixelRect part, PixelPoint to) {
    // Both areas shrink alike, to what source and destination have.
    const int dx = to.x - part.x;
    const int dy = to.y - part.y;
    const PixelRect from =
        part.intersectedWith(source.bounds()).movedBy(dx, dy).intersectedWith(bounds()).movedBy(-dx, -dy);
    if (from.isEmpty())
        return;
    const bool goesDown = &source == this && dy > 0;
    for (int i = 0; i < from.height; ++i) {
        const int y = from.y + (goesDown ? from.height - 1 - i : i);
        std::memmove(&row(y + dy)[from.x + dx], &source.row(y)[from.x], static_cast<size_t>(from.width) * 4);
    }
}

std::unique_ptr<Surface> Surface::withoutColor(Color color) const {
    std::unique_ptr<Surface> result = create(_width, _height, true);
    if (!result)
        return nullptr;
    const uint32_t opaque = _hasAlpha ? 0 : 0xFF000000;
    const uint32_t removed = multiplied(color);
    for (int y = 0; y < _height; ++y)
        std::ranges::transform(row(y), result->row(y).begin(),
                               [&](uint32_t pixel) { return (pixel | opaque) == removed ? 0 : pixel | opaque; });
    return result;
}

} // namespace platform
