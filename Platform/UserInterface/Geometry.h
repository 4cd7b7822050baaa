#pragma once

#include <algorithm>

// Whole pixels, as windows and pictures have them. x grows to the right, y downwards.
namespace platform {

struct PixelPoint {
    int x = 0;
    int y = 0;

    bool operator==(const PixelPoint&) const = default;
};

/// Covers the pixels x to x + width - 1 and y to y + height - 1.
struct PixelRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    bool operator==(const PixelRect&) const = default;

    bool isEmpty() const { return width <= 0 || height <= 0; }
    bool hasSizeOf(const PixelRect& other) const { return width == other.width && height == other.height; }
    bool contains(PixelPoint point) const {
        return point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;
    }
    PixelRect movedBy(int dx, int dy) const { return {x + dx, y + dy, width, height}; }
    PixelRect intersectedWith(const PixelRect& other) const {
        const int left = std::max(x, other.x);
        const int top = std::max(y, other.y);
        return {left, top, std::max(0, std::min(x + width, other.x + other.width) - left),
                std::max(0, std::min(y + height, other.y + other.height) - top)};
    }
};

/// An area that need not lie on whole pixels.
struct Area {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;
};

} // namespace platform
