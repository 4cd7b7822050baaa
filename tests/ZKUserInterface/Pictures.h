#pragma once

#include "Platform/UserInterface/Surface.h"

#include <cairo/cairo.h>
#include <string>

/// Writes what a test has drawn into the build folder, below "pictures", to be looked at.
inline void keepPicture(const platform::Surface& surface, const std::string& name) {
    cairo_surface_write_to_png(surface.handle(), (PICTURES "/" + name + ".png").c_str());
}
