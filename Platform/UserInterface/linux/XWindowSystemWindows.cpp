// Our windows: which of them is used, and whom the floating ones follow.

#include "Platform/UserInterface/linux/XDragSource.h"
#include "Platform/UserInterface/linux/XWindow.h"
#include "Platform/UserInterface/linux/XWindowSystem.h"

#include <algorithm>
#include <ranges>

namespace platform {

std::unique_ptr<Window> XWindowSystem::createWindow(const WindowOptions& options, WindowHandler& handler) {
    if (!isOpen() || (options.kind == WindowKind::Embedded && sizeOfWindow(options.parent) == PixelPoint{}))
        return nullptr;
    return std::make_unique<XWindow>(*this, options, handler);
}

PixelPoint XWindowSystem::sizeOfWindow(uintptr_t handle) const {
    const auto cookie = xcb_get_geometry(_connection, static_cast<xcb_drawable_t>(handle));
    const XReply<xcb_get_geometry_reply_t> reply(xcb_get_geometry_reply(_connection, cookie, nullptr));
    if (!reply)
        return {};
    const PixelRect size = _connection.scale().toPixels(PixelRect{0, 0, reply->width, reply->height});
    return {size.width, size.height};
}

void XWindowSystem::add(XWindow& window) { _windows[window.id()] = &window; }

void XWindowSystem::remove(XWindow& window) {
    _windows.erase(window.id());
    std::erase(_usedWindows, window.id());
    if (_askedDocument == window.id())
        _askedDocument = noWindow; // the next one may have the keyboard at once
    passFloatingWindowsOn();
    updatePanelsOnTop();
    if (_pointerHolder == window.id())
        _pointerHolder = noWindow;
    if (_dragSource)
        _dragSource->windowWasClosed(window);
}

XWindow* XWindowSystem::find(xcb_window_t id) const {
    const auto place = std::ranges::find_if(_windows, [id](const auto& entry) {
        return entry.first == id || (id != noWindow && entry.second->ear() == id);
    });
    return place == _windows.end() ? nullptr : place->second;
}

// Openbox and i3 leave the number of their window behind when they end.
xcb_window_t XWindowSystem::findWindowOfManager() {
    const auto findSign = [this](xcb_window_t window) {
        const XConnection::Property sign = _connection.property(window, _connection.atom("_NET_SUPPORTING_WM_CHECK"));
        return sign.numbers().empty() ? noWindow : sign.numbers().front();
    };
    const xcb_window_t window = findSign(_connection.root());
    return window != noWindow && findSign(window) == window ? window : noWindow;
}

bool XWindowSystem::isAnswerExpected(double timeOfAsking) const {
    constexpr double longestAnswer = 0.3; // seconds
    return now() < timeOfAsking + longestAnswer;
}

bool XWindowSystem::isManagerCalled(std::string_view name) {
    const xcb_window_t manager = findWindowOfManager();
    if (manager == noWindow)
        return false;
    const XConnection::Property found = _connection.property(manager, _connection.atom("_NET_WM_NAME"));
    return std::string_view(reinterpret_cast<const char*>(found.bytes.data()), found.bytes.size()).starts_with(name);
}

xcb_window_t XWindowSystem::findManagedWindow() const {
    for (const auto& [id, window] : _windows)
        if (window->hasDesktopFrame())
            return id;
    return _connection.root();
}

XWindow* XWindowSystem::findWindowWithKeyboard() const {
    const auto place = std::ranges::find_if(_windows, [](const auto& entry) { return entry.second->hasKeyboard(); });
    return place == _windows.end() ? nullptr : place->second;
}

// KWin takes the user to a document that he asks for on another workspace. Others bring it to him; Openbox does so only
// together with a question that belongs to it.
XWindow* XWindowSystem::findUsedWindow() {
    XWindow* expected = isAnswerExpected(_timeOfAsking) ? find(_askedDocument) : nullptr;
    return expected && hidesUtilityWindows() ? expected : findWindowWithKeyboard();
}

XWindow* XWindowSystem::findDropTarget(xcb_window_t id) const {
    for (const auto& [ownId, window] : _windows)
        if (id != noWindow && window->hostWithoutDrops() == id)
            return window;
    return find(id);
}

void XWindowSystem::documentWasAskedFor(const XWindow& document) {
    _askedDocument = document.id();
    _timeOfAsking = now();
    windowWasUsed(document);
}

// A window that closes may give it to another one first, before the desktop does as it was asked.
bool XWindowSystem::isOtherDocumentExpected(const XWindow& window) const {
    return _askedDocument != noWindow && _askedDocument != window.id() && isAnswerExpected(_timeOfAsking);
}

void XWindowSystem::windowHasKeyboard(const XWindow& window) {
    if (isOtherDocumentExpected(window))
        return;
    if (raisesWithoutFloatingWindows())
        for (const auto& [id, other] : _windows)
            other->forgetOwner();
    windowWasUsed(window);
}

void XWindowSystem::windowWasUsed(const XWindow& window) {
    lowerPanelsFor(window);
    std::erase_if(_usedWindows, [&](xcb_window_t id) {
        const XWindow* other = find(id);
        return other == &window || (window.isDocument() && !other->isDocument() && other->sharesWorkspaceWith(window));
    });
    _usedWindows.insert(_usedWindows.begin(), window.id());
    passFloatingWindowsOn();
}

const XWindow* XWindowSystem::findUsedWindowBehind(const XWindow& floatingWindow) const {
    const bool isStillToCome = !floatingWindow.hasWorkspace();
    for (const xcb_window_t id : _usedWindows)
        if (const XWindow* window = find(id); window->hasDesktopFrame() && !window->staysMinimized() &&
                                              (isStillToCome || window->sharesWorkspaceWith(floatingWindow)))
            return window;
    return nullptr;
}

// The newest first: each is put right above the owner, below those before it. Xfwm takes the last one for raised
// already, and that must not be a panel that waits for the user. Right below a panel, the newest comes last.
void XWindowSystem::passFloatingWindowsOn() {
    const auto update = [](const auto& entry) { entry.second->updateOwner(); };
    if (!_usedWindows.empty() && !find(_usedWindows.front())->isDocument() && hidesUtilityWindows())
        std::ranges::for_each(_windows, update);
    else
        std::ranges::for_each(std::views::reverse(_windows), update);
}

bool XWindowSystem::isMenuOpen() const {
    const XWindow* holder = find(_pointerHolder);
    return holder && holder->kind() == WindowKind::PopUp;
}

bool XWindowSystem::hasWindowOnTop() const {
    return std::ranges::any_of(_windows, [](const auto& entry) { return entry.second->isKeptOnTop(); });
}

// They would hide other programs.
void XWindowSystem::updatePanelsOnTop() {
    const auto isOnTop = [](const auto& entry) { return entry.second->isOnTopWithOther(); };
    if (std::ranges::none_of(_windows, isOnTop) || hasWindowOnTop())
        return;
    for (const auto& [id, window] : _windows)
        window->leaveWindowOnTop();
}

// A song that is not on top itself would stay behind them.
void XWindowSystem::lowerPanelsFor(const XWindow& window) {
    const bool isUsedAlready = !_usedWindows.empty() && _usedWindows.front() == window.id();
    if (isUsedAlready || window.isOnTopWithOther() || window.isKeptOnTop())
        return;
    for (const auto& [id, other] : _windows)
        other->leaveWindowOnTopFor(window);
}

// It would lie over other windows, or keep the pointer where nobody sees it.
void XWindowSystem::hideMenu() {
    if (isMenuOpen())
        find(_pointerHolder)->hide();
}

void XWindowSystem::windowManagerDidStart() {
    for (const auto& [id, window] : _windows)
        window->forgetOwner();
    passFloatingWindowsOn();
}

void XWindowSystem::seenWindowsDidChange() {
    passFloatingWindowsOn();
    if (const XWindow* window = findWindowWithKeyboard())
        window->handler().seenWindowsDidChange();
}

bool XWindowSystem::isPointerOnUsedFloatingWindow() const {
    return std::ranges::any_of(_windows, [this](const auto& entry) {
        const XWindow* window = entry.second;
        return window->kind() == WindowKind::Floating && window->hasKeyboard() &&
               window->outerFrame().contains(pointerPosition());
    });
}

bool XWindowSystem::showsEmptyDesktop() {
    const XConnection::Property shows =
        _connection.property(_connection.root(), _connection.atom("_NET_SHOWING_DESKTOP"));
    return !shows.numbers().empty() && shows.numbers().front() != 0;
}

void XWindowSystem::showNewWindows() {
    for (const xcb_window_t id : std::exchange(_newWindows, {}))
        if (XWindow* window = find(id))
            window->appear();
}

void XWindowSystem::takeToldFrames() {
    for (const xcb_window_t id : std::exchange(_windowsWithToldFrame, {}))
        if (XWindow* window = find(id); window && !window->takeToldFrame())
            _windowsWithToldFrame.push_back(id);
}

void XWindowSystem::pointerWasTaken(xcb_window_t holder) {
    XWindow* former = find(std::exchange(_pointerHolder, holder));
    if (former && former->id() != holder && holder != noWindow)
        former->handler().pointerWasLost();
}

} // namespace platform
