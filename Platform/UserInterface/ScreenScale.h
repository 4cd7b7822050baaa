#pragma once

#include "Platform/UserInterface/Geometry.h"

namespace platform {

/// Between our pixels and the dots of the screen, in which the desktop and other programs count.
///
/// On a fine screen where the user wants everything larger, a pixel takes several dots in each direction. A picture
/// that has them, too, is sharp there.
struct ScreenScale {
    int dotsPerPixel = 1;

    PixelPoint toDots(PixelPoint pixels) const { return {pixels.x * dotsPerPixel, pixels.y * dotsPerPixel}; }
    PixelRect toDots(const PixelRect& pixels) const {
        return {pixels.x * dotsPerPixel, pixels.y * dotsPerPixel, pixels.width * dotsPerPixel,
                pixels.height * dotsPerPixel};
    }
    /// The pixel in which a dot lies.
    PixelPoint toPixels(PixelPoint dots) const { return {holding(dots.x), holding(dots.y)}; }
    /// As many pixels as it takes to fill such a size.
    PixelRect toPixels(const PixelRect& dots) const {
        return {holding(dots.x), holding(dots.y), -holding(-dots.width), -holding(-dots.height)};
    }

private:
    int holding(int dot) const { return (dot < 0 ? dot - dotsPerPixel + 1 : dot) / dotsPerPixel; }
};

} // namespace platform
