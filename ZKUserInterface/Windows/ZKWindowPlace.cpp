// Where a window stands on the screen, and where it comes back.

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

namespace {

ZKRect toRect(const platform::PixelRect& rect) {
    return {static_cast<float>(rect.x), static_cast<float>(rect.y), static_cast<float>(rect.width),
            static_cast<float>(rect.height)};
}

platform::PixelPoint getCenter(const platform::PixelRect& rect) {
    return {rect.x + rect.width / 2, rect.y + rect.height / 2};
}

} // namespace

// -- The screens

ZKRect ZKWindow::getScreenArea() const {
    const platform::WindowSystem* desktop = platform::WindowSystem::current();
    ZKRect area;
    for (const platform::PixelRect& screen : desktop ? desktop->screens() : std::vector<platform::PixelRect>()) {
        const ZKRect part = toRect(desktop->workArea(getCenter(screen)));
        area = area == ZKRect{} ? part : ZKUnionRect(area, part);
    }
    return area;
}

ZKRect ZKWindow::getMonitorWorkArea() const {
    const platform::WindowSystem* desktop = platform::WindowSystem::current();
    const platform::Window* window = _rootView ? _rootView->getPlatformWindow() : nullptr;
    return desktop && window ? toRect(desktop->workArea(getCenter(window->frame()))) : ZKRect{};
}

ZKPoint ZKWindow::convertPointFromScreen(ZKPoint point) const {
    const ZKPoint origin = getFrameOrigin();
    return {point.x - origin.x, point.y - origin.y};
}

ZKPoint ZKWindow::convertPointToScreen(ZKPoint point) const {
    const ZKPoint origin = getFrameOrigin();
    return {point.x + origin.x, point.y + origin.y};
}

// -- The frame

ZKRect ZKWindow::getFrame() const {
    const platform::Window* window = _rootView ? _rootView->getPlatformWindow() : nullptr;
    return window ? toRect(window->frame()) : ZKRect{0, 0, _contentSize.width, _contentSize.height};
}

ZKPoint ZKWindow::getFrameOrigin() const {
    const ZKRect frame = getFrame();
    return {frame.x, frame.y};
}

// The title bar stays on the screen, since the window is moved by it.
void ZKWindow::setFrameOrigin(ZKPoint origin) {
    platform::Window* window = _rootView ? _rootView->getPlatformWindow() : nullptr;
    if (!window || window->isMaximized())
        return;
    const platform::PixelRect frame = window->frame();
    const platform::PixelRect outer = window->outerFrame();
    const ZKRect screens = getScreenArea();
    const int left = std::max(ZKTruncate(origin.x), ZKTruncate(screens.x) + frame.x - outer.x);
    const int top = std::max(ZKTruncate(origin.y), ZKTruncate(screens.y) + frame.y - outer.y);
    window->setFrame({left, top, frame.width, frame.height});
}

void ZKWindow::setContentRect(ZKRect rect) {
    if (rect.width > 0 && rect.height > 0)
        setContentSize({rect.width, rect.height});
    setFrameOrigin({rect.x, rect.y});
}

void ZKWindow::center() {
    const ZKRect area = getMonitorWorkArea();
    setFrameOrigin(
        {area.x + (area.width - _contentSize.width) * 0.5f, area.y + (area.height - _contentSize.height) * 0.5f});
}

void ZKWindow::fitIntoArea(ZKRect area) {
    if (area == ZKRect{})
        return;
    const ZKRect frame = getFrame();
    ZKRect fitting = frame;
    if (frame.x + frame.width > area.x + area.width)
        fitting.x = area.x + area.width - 1 - frame.width;
    if (frame.y + frame.height > area.y + area.height)
        fitting.y = area.y + area.height - 1 - frame.height;
    fitting.x = std::max(fitting.x, area.x);
    fitting.y = std::max(fitting.y, area.y);
    if (_isWidthSizable || _styleMask & Floating)
        fitting.width = std::min(fitting.width, area.width);
    if (_isHeightSizable || _styleMask & Floating)
        fitting.height = std::min(fitting.height, area.height);
    if (fitting != frame)
        setContentRect(fitting);
}

// -- Showing it where it was

namespace {

/// Of two windows that begin at the same place, the larger one hides the other's title as well.
bool hasOtherWindowAt(ZKPoint origin, const ZKWindow* window) {
    return std::ranges::any_of(ZKEach<ZKWindow>(ZKWindow::getOpenWindows()), [&](const ZKWindow* other) {
        return other != window && other->getFrameOrigin() == origin;
    });
}

} // namespace

void ZKWindow::cascadeFromFrame(ZKRect frame) {
    constexpr float step = 22;
    constexpr float firstRow = 44;
    const ZKRect area = getScreenArea();
    float column = 0;
    while (_cascadeWindows && hasOtherWindowAt({frame.x, frame.y}, this)) {
        frame.x += step;
        frame.y += step;
        if (ZKRectContainsRect(area, frame))
            continue;
        if (column > area.width)
            break;
        frame.x = column;
        frame.y = firstRow;
        column += step;
    }
    setContentRect(frame);
}

void ZKWindow::show() {
    if (!(_styleMask & (Panel | Floating | PopUp | Menu)))
        ZKMenuBar::installInWindow(this);
    restoreGeometry();
    cascadeFromFrame(getFrame());
    makeKeyAndOrderFront();
}

void ZKWindow::setGeometryName(ZKString* name) {
    ZKAssert(_rootView);
    _rootView->setGeometryName(name);
}

ZKString* ZKWindow::getGeometryKey() { return _rootView ? _rootView->getGeometryPreferencesKey() : nullptr; }

void ZKWindow::restoreGeometry() {
    ZKString* key = getGeometryKey();
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* geometry = key && preferences ? ZKCast<ZKDictionary>(preferences->getObjectForKey(key)) : nullptr;
    if (!geometry)
        return;
    try {
        _rootView->restoreGeometry(geometry);
    } catch (ZKException* exception) {
        ZKLog("Removing damaged preferences for window geometry due to %s",
              exception->getReason() ? exception->getReason() : ""_zk);
        preferences->setObjectForKey(nullptr, key);
        preferences->save();
    }
}

// A layout that cannot be kept does not keep the window open.
void ZKWindow::saveGeometry() {
    ZKString* key = getGeometryKey();
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!key || !preferences)
        return;
    try {
        ZKRef<ZKDictionary> geometry = ZKNew<ZKDictionary>();
        _rootView->saveGeometry(geometry);
        if (geometry->getCount() > 0)
            preferences->setObjectForKey(geometry, key);
    } catch (ZKException* exception) {
        ZKLog("The window's layout can't be kept: %s", exception->getReason());
    }
}
