#pragma once

#include "Platform/UserInterface/Surface.h"

#include <cairo/cairo.h>
#include <cstdlib>
#include <string>

/// Writes what a test has drawn into the folder that PICTURES names, to be looked at.
inline void keepPicture(const platform::Surface& surface, const std::string& name) {
    if (const char* folder = std::getenv("PICTURES"))
        cairo_surface_write_to_png(surface.handle(), (std::string(folder) + "/" + name + ".png").c_str());
}
