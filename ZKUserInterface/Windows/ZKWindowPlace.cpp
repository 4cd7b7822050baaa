// Where a window stands on the screen, and where it comes back.

#include "ZKUserInterface/Windows/ZKWindowPlace.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

ZKRect toRect(const platform::PixelRect& rect) {
    return {static_cast<float>(rect.x), static_cast<float>(rect.y), static_cast<float>(rect.width),
            static_cast<float>(rect.height)};
}

platform::PixelPoint getCenter(const platform::PixelRect& rect) {
    return {rect.x + rect.width / 2, rect.y + rect.height / 2};
}

/// How far one has to go from the rectangle to get into the area, along both axes together.
int getDistance(const platform::PixelRect& rect, const platform::PixelRect& area) {
    const platform::PixelPoint center = getCenter(rect);
    return std::abs(center.x - std::clamp(center.x, area.x, area.x + area.width)) +
           std::abs(center.y - std::clamp(center.y, area.y, area.y + area.height));
}

/// The monitors without the desktop's bars.
std::vector<platform::PixelRect> getWorkAreas(const platform::WindowSystem& desktop) {
    std::vector<platform::PixelRect> areas;
    for (const platform::PixelRect& screen : desktop.screens())
        areas.push_back(desktop.workArea(getCenter(screen)));
    return areas;
}

platform::PixelRect getNearest(const std::vector<platform::PixelRect>& areas, const platform::PixelRect& rect) {
    return *std::ranges::min_element(areas, {},
                                     [&](const platform::PixelRect& area) { return getDistance(rect, area); });
}

/// Of the monitor where it is, also within a host's window. Empty where none is known.
ZKRect getMonitorWorkAreaAround(const ZKRootView* rootView) {
    const platform::WindowSystem* desktop = platform::WindowSystem::current();
    const platform::Window* window = rootView ? rootView->getPlatformWindow() : nullptr;
    const auto areas = desktop && window ? getWorkAreas(*desktop) : std::vector<platform::PixelRect>();
    if (areas.empty())
        return {};
    platform::PixelRect place = window->frame();
    place.x = window->screenOrigin().x;
    place.y = window->screenOrigin().y;
    return toRect(getNearest(areas, place));
}

/// Monitors need not fill the rectangle around them, and may be gone since the place was chosen.
platform::PixelRect moveTitleOntoMonitor(const platform::WindowSystem& desktop, platform::PixelRect outer,
                                         int titleHeight) {
    const platform::PixelRect title{outer.x, outer.y, outer.width, std::max(titleHeight, 1)};
    const std::vector<platform::PixelRect> areas = getWorkAreas(desktop);
    const auto isSeen = [&](const platform::PixelRect& area) { return !area.intersectedWith(title).isEmpty(); };
    if (areas.empty() || std::ranges::any_of(areas, isSeen))
        return outer;
    const platform::PixelRect nearest = getNearest(areas, title);
    outer.x = std::max(nearest.x, std::min(outer.x, nearest.x + nearest.width - outer.width));
    outer.y = std::max(nearest.y, std::min(outer.y, nearest.y + nearest.height - outer.height));
    return outer;
}

} // namespace

// -- The screens

ZKRect ZKWindow::getScreenArea() const {
    const platform::WindowSystem* desktop = platform::WindowSystem::current();
    ZKRect area;
    for (const platform::PixelRect& monitor : desktop ? getWorkAreas(*desktop) : std::vector<platform::PixelRect>()) {
        const ZKRect part = toRect(monitor);
        area = area == ZKRect{} ? part : ZKUnionRect(area, part);
    }
    return area;
}

ZKRect ZKWindow::getMonitorWorkArea() const { return getMonitorWorkAreaAround(_rootView); }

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

ZKRect ZKWindow::getUsualFrame() const {
    const platform::Window* window = _rootView ? _rootView->getPlatformWindow() : nullptr;
    return window ? toRect(window->usualFrame()) : getFrame();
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
    platform::PixelRect place{left + outer.x - frame.x, top + outer.y - frame.y, outer.width, outer.height};
    if (!(_styleMask & (PopUp | Menu)))
        place = moveTitleOntoMonitor(*platform::WindowSystem::current(), place, frame.y - outer.y);
    window->setFrame({place.x + frame.x - outer.x, place.y + frame.y - outer.y, frame.width, frame.height});
}

void ZKWindow::setContentRect(ZKRect rect) {
    if (rect.width > 0 && rect.height > 0)
        setContentSize({rect.width, rect.height});
    setFrameOrigin({rect.x, rect.y});
}

// New panels come up where the user looks: on the monitor of the document, or of the editor in a host.
void ZKWindow::center() {
    const ZKApplication* application = ZKApplication::getApplication();
    const ZKWindow* document = application ? application->getMainWindow() : nullptr;
    const ZKRootView* place = document && document->isVisible() ? document->_rootView.get() : findOwner();
    const ZKRect area = getMonitorWorkAreaAround(place ? place : _rootView.get());
    setFrameOrigin(
        {area.x + (area.width - _contentSize.width) * 0.5f, area.y + (area.height - _contentSize.height) * 0.5f});
}

void ZKWindow::fitIntoArea(ZKRect area) {
    const platform::Window* window = _rootView ? _rootView->getPlatformWindow() : nullptr;
    if (area == ZKRect{} || !window)
        return;
    const ZKRect frame = getFrame();
    const ZKRect outer = toRect(window->outerFrame());
    area.x += frame.x - outer.x;
    area.y += frame.y - outer.y;
    area.width -= outer.width - frame.width;
    area.height -= outer.height - frame.height;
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

constexpr float cascadeStep = 22;

/// Of the desktop's frame, to the left of the content and above it.
ZKPoint getBorder(const ZKRootView* rootView) {
    const platform::Window* window = rootView ? rootView->getPlatformWindow() : nullptr;
    if (!window)
        return {};
    const ZKRect frame = toRect(window->frame()), outer = toRect(window->outerFrame());
    return {frame.x - outer.x, frame.y - outer.y};
}

/// Of two windows that begin at the same place, the larger one hides the other's title as well. The desktop may have
/// moved one of them a little.
bool hasOtherWindowAt(ZKPoint origin, const ZKWindow* window) {
    const auto isNear = [](float place, float otherPlace) { return std::abs(place - otherPlace) < cascadeStep / 2; };
    return std::ranges::any_of(ZKEach<ZKWindow>(ZKWindow::getOpenWindows()), [&](const ZKWindow* other) {
        const ZKRect frame = other->getUsualFrame();
        return other != window && !other->givesPlace() && isNear(frame.x, origin.x) && isNear(frame.y, origin.y);
    });
}

/// How far each window stands to the right of the one before. One that is nearly as wide as the screen stands straight
/// below, as there is no room for many, and would hide the titles of those to its left.
float getCascadeSlant(ZKRect frame, ZKRect area) {
    constexpr float fewestColumns = 10;
    return frame.width > area.width - fewestColumns * cascadeStep ? 0 : cascadeStep;
}

/// Documents share one place in the preferences. One that still stands where it was put off the others leaves that
/// place alone, or all would wander with each start.
void keepSharedPlace(ZKDictionary* geometry, ZKDictionary* formerGeometry, ZKString* key, ZKRect area) {
    ZKObject* value = geometry->getObjectForKey(key);
    ZKObject* formerValue = formerGeometry ? formerGeometry->getObjectForKey(key) : nullptr;
    if (!value || !formerValue)
        return;
    ZKRect frame = ZKRectFromObject(value);
    const ZKRect former = ZKRectFromObject(formerValue);
    const float shift = frame.y - former.y;
    const float shiftToRight = getCascadeSlant(frame, area) > 0 ? shift : 0;
    if (shift <= 0 || frame.x - former.x != shiftToRight || std::fmod(shift, cascadeStep) != 0)
        return;
    frame.x = former.x;
    frame.y = former.y;
    geometry->setObjectForKey(ZKValue::createWithRect(frame), key);
}

} // namespace

// -- Out of the way of another window

namespace {

/// Where windows were moved to by the program.
std::map<const ZKWindow*, ZKRect>& getFramesAside() {
    static auto& frames = *new std::map<const ZKWindow*, ZKRect>;
    return frames;
}

// The menu may have moved the transport bar up since.
bool isStillAside(const ZKWindow* window) {
    const auto place = getFramesAside().find(window);
    const ZKRect frame = window->getUsualFrame();
    return place != getFramesAside().end() &&
           (place->second == frame || (window->getStyleMask() & ZKWindow::Floating && place->second.x == frame.x));
}

/// Such as the transport bar. Below a higher one there would be too little left of the other window.
bool isBar(const ZKWindow* window, ZKRect area) {
    return window->isPanel() && window->getFrame().height < area.height / 4;
}

// Straight down to the lower edge of the screen, as further windows may stand to its left. The other one ends above it,
// and has its own height again once there is room.
void moveWindowBelow(ZKWindow* window, ZKWindow* other, float gap) {
    const ZKRect area = other->getMonitorWorkArea();
    window->setFrameOrigin({window->getFrame().x, ZKGetEndY(area)});
    window->fitIntoArea(area);
    const ZKRect outer = toRect(window->getRootView()->getPlatformWindow()->outerFrame());
    const float overlap = ZKGetEndY(other->getFrame()) + gap - outer.y;
    const ZKSize size = other->getContentSize();
    if (overlap <= 0 || overlap >= size.height)
        return;
    other->setContentSize({size.width, size.height - overlap});
    getFramesAside()[other] = other->getFrame();
}

ZKObject* getStoredPlace(ZKString* key) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* geometry = key && preferences ? ZKCast<ZKDictionary>(preferences->getObjectForKey(key)) : nullptr;
    return geometry ? geometry->getObjectForKey(key) : nullptr;
}

} // namespace

void ZKMoveWindowBeside(ZKWindow* window, ZKWindow* other) {
    constexpr float gap = 10;
    const ZKRect area = other->getMonitorWorkArea();
    const float x = ZKGetEndX(other->getFrame()) + gap;
    if (isBar(window, area) && x + window->getFrame().width > ZKGetEndX(area)) {
        moveWindowBelow(window, other, gap);
    } else {
        window->setFrameOrigin({x, window->getFrame().y});
        window->fitIntoArea(area);
        // Another one may have been moved there before. On a narrow screen there is room only further down.
        ZKRect frame = window->getFrame();
        while (hasOtherWindowAt({frame.x, frame.y}, window) && ZKGetEndY(frame) + cascadeStep <= ZKGetEndY(area))
            frame.y += cascadeStep;
        window->setFrameOrigin({frame.x, frame.y});
    }
    getFramesAside()[window] = window->getFrame();
}

bool ZKIsWindowPlacedByUser(ZKWindow* window) { return getStoredPlace(window->getGeometryKey()); }

bool ZKIsWindowPlacedByUserOver(ZKWindow* window, ZKRect area) {
    ZKObject* place = getStoredPlace(window->getGeometryKey());
    return place && ZKRectsIntersect(ZKRectFromObject(place), area);
}

// Lists and menus belong to what they came from, wherever that is.
ZKRect ZKGetAreaForWindow(ZKWindow* window) {
    const ZKRect monitor = window->getMonitorWorkArea();
    const bool hasChosenPlace =
        window->getStyleMask() & (ZKWindow::PopUp | ZKWindow::Menu) || ZKIsWindowPlacedByUser(window);
    return hasChosenPlace && !ZKRectContainsRect(monitor, window->getFrame()) ? window->getScreenArea() : monitor;
}

// -- From one start to the next

void ZKWindow::cascadeFromFrame(ZKRect frame) {
    constexpr float firstRow = 44;
    const ZKRect chosenFrame = frame;
    const ZKRect area = ZKGetAreaForWindow(this);
    const float slant = getCascadeSlant(frame, area);
    const ZKPoint border = getBorder(_rootView);
    float column = border.x;
    while (_cascadeWindows && hasOtherWindowAt({frame.x, frame.y}, this)) {
        frame.x += slant;
        frame.y += cascadeStep;
        if (ZKRectContainsRect(area, frame))
            continue;
        if (column > area.width)
            break;
        frame.x = area.x + column;
        frame.y = std::max(area.y + border.y, firstRow);
        column += cascadeStep;
    }
    if (frame != chosenFrame)
        getFramesAside()[this] = frame;
    setContentRect(frame);
}

void ZKWindow::show() {
    if (!(_styleMask & (Panel | Floating | PopUp | Menu)))
        ZKMenuBar::installInWindow(this);
    restoreGeometry();
    fitIntoArea(ZKGetAreaForWindow(this)); // as those before it that had the same place
    cascadeFromFrame(getFrame());
    fitIntoArea(ZKGetAreaForWindow(this)); // also when it is seen already, and has only got its place and size now
    makeKeyAndOrderFront();
}

void ZKWindow::setGeometryName(ZKString* name) {
    ZKAssert(_rootView);
    _rootView->setGeometryName(name);
}

ZKString* ZKWindow::getGeometryKey() { return _rootView ? _rootView->getGeometryPreferencesKey() : nullptr; }

void ZKWindow::restoreGeometry() {
    if (!isVisible())
        getFramesAside().erase(this);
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
        if (ZKObject* formerPlace = getStoredPlace(key); isStillAside(this) && formerPlace)
            geometry->setObjectForKey(formerPlace, key);
        else if (isStillAside(this))
            geometry->removeObjectForKey(key);
        else if (_cascadeWindows)
            keepSharedPlace(geometry, ZKCast<ZKDictionary>(preferences->getObjectForKey(key)), key,
                            ZKGetAreaForWindow(this));
        if (geometry->getCount() > 0)
            preferences->setObjectForKey(geometry, key);
    } catch (ZKException* exception) {
        ZKLog("The window's layout can't be kept: %s", exception->getReason());
    }
}
