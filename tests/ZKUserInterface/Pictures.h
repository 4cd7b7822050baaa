#pragma once

#include "Platform/UserInterface/Surface.h"
#include "tests/BuiltFiles.h"

#include <cairo/cairo.h>
#include <string>
#include <vector>

/// Writes what a test has drawn into the build folder, below "pictures", to be looked at.
inline void keepPicture(const platform::Surface& surface, const std::string& name) {
    cairo_surface_write_to_png(surface.handle(), (std::string(picturesFolder) + "/" + name + ".png").c_str());
}

/// Line by line.
inline std::vector<platform::Color> readPixels(const platform::Surface& surface) {
    std::vector<platform::Color> pixels;
    for (int y = 0; y < surface.height(); ++y)
        for (int x = 0; x < surface.width(); ++x)
            pixels.push_back(surface.pixel(x, y));
    return pixels;
}
