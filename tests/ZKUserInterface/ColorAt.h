#pragma once

#include "ZKUserInterface/Views/ZKRootView.h"

/// What a window shows at that point of a view, as 0xRRGGBB.
inline platform::Color colorAt(ZKView* view, ZKPoint point) {
    view->getRootView()->displayIfNeeded();
    const ZKPoint place = view->convertPointToRootView(point);
    return view->getRootView()->getPlatformWindow()->picture().pixel(static_cast<int>(place.x),
                                                                     static_cast<int>(place.y)) &
           0xFFFFFF;
}

/// Colours of the instrument's look.
namespace skin {
constexpr platform::Color ground = 0x121614;
constexpr platform::Color raised = 0x2C3531;
constexpr platform::Color edge = 0x5F6E66;
constexpr platform::Color ink = 0xE8EEEA;
constexpr platform::Color ink3 = 0x87958E;
constexpr platform::Color accent = 0x8FD67E;
constexpr platform::Color deep = 0x24452C;
} // namespace skin
