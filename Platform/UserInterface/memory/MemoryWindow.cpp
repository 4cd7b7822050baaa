/*
 * Keeps a window that has a frame, a picture and a place in the stack, but no screen. The stack,
 * the holder of the pointer and the owner of the keyboard lie in the MemoryWindowSystem that the
 * windows share: its list runs from back to front, and a handle of 0 stands for no holder or
 * owner. Handlers are called at once, inside the call that changes something, so the new state is
 * stored before they hear of it.
 */
#include "Platform/UserInterface/memory/MemoryWindow.h"

#include <algorithm>
#include <ranges>

namespace platform {

namespace {

constexpr int titleBarHeight = 24;

// The frame from the options has passed no limit and may be empty; the picture still gets one
// pixel each way.
std::unique_ptr<Surface> makePicture(const PixelRect& frame, int dotsPerPixel) {
    return Surface::create(std::max(1, frame.width), std::max(1, frame.height), false, dotsPerPixel);
}

} // namespace

MemoryWindow::MemoryWindow(MemoryWindowSystem& system, const WindowOptions& options, WindowHandler& handler,
                           uintptr_t handle)
    : _system(system), _handler(handler), _options(options), _handle(handle), _frame(options.frame),
      _picture(makePicture(_frame, system.scale().dotsPerPixel)) {
    system._windows.push_back(this);
}

// The handler hears nothing here, and the keyboard is not passed on to another window as it is in
// hide.
MemoryWindow::~MemoryWindow() {
    std::erase(_system._windows, this);
    for (uintptr_t* holder : {&_system._pointerHolder, &_system._keyboardOwner, &_system._windowUnderPointer})
        if (*holder == _handle)
            *holder = 0;
}

// A largest size of 0 sets no bound, and a positive one wins over the smallest: 50 with bounds 100
// and 0 gives 100, 500 with bounds 100 and 300 gives 300.
int MemoryWindow::limit(int size, int smallest, int largest) const {
    return std::max({size, smallest, 1}) > largest && largest > 0 ? largest : std::max({size, smallest, 1});
}

void MemoryWindow::setFrame(const PixelRect& frame) {
    const PixelRect old = _frame;
    _frame = {frame.x, frame.y, limit(frame.width, _smallest.x, _largest.x),
              limit(frame.height, _smallest.y, _largest.y)};
    const bool hasNewSize = old.width != _frame.width || old.height != _frame.height;
    // The old surface is destroyed here, so a reference taken from picture() earlier ends with a
    // change of size.
    if (hasNewSize)
        _picture = makePicture(_frame, _picture->dotsPerPixel());
    if (old.x != _frame.x || old.y != _frame.y)
        _handler.windowDidMove();
    if (hasNewSize)
        _handler.windowDidResize();
}

void MemoryWindow::fillWithInnerWindow() {
    const auto isInner = [this](const MemoryWindow* window) {
        return window->_options.kind == WindowKind::Embedded && window->_options.parent == _handle;
    };
    // From the front, so of several inner windows the foremost is fitted. Its frame counts from
    // this window's corner, hence 0, 0.
    const auto place = std::find_if(_system._windows.rbegin(), _system._windows.rend(), isInner);
    if (place != _system._windows.rend())
        (*place)->setFrame({0, 0, _frame.width, _frame.height});
}

// This desktop has no other programs: what is done with this window is done with the one in it.
MemoryWindow::PointerUse MemoryWindow::pointerUse() {
    if (_system._pressedWindow == _handle)
        return _shape == PointerShape::Text ? PointerUse::PressingText : PointerUse::Pressing;
    return _system.frontWindowAt(_system._pointer) == this ? PointerUse::Over : PointerUse::None;
}

// For a document, {100, 100, 400, 300} becomes {100, 76, 400, 324}.
PixelRect MemoryWindow::outerFrame() const {
    const bool hasFrame = _options.kind == WindowKind::Document || _options.kind == WindowKind::Floating;
    const int top = hasFrame ? titleBarHeight : 0;
    return {_frame.x, _frame.y - top, _frame.width, _frame.height + top};
}

void MemoryWindow::setSizeLimits(PixelPoint smallest, PixelPoint largest) {
    _smallest = smallest;
    _largest = largest;
}

void MemoryWindow::show() {
    if (_isVisible)
        return;
    _isVisible = true;
    _handler.windowWillAppear();
    // Needs _isVisible to be set already, or a document would not take the keyboard in there.
    bringToFront();
    if (_options.kind == WindowKind::Document || _options.kind == WindowKind::Floating)
        takeKeyboard();
}

void MemoryWindow::hide() {
    _isVisible = false;
    letPointerGo();
    letKeyboardGo();
}

void MemoryWindow::bringToFront() {
    std::erase(_system._windows, this);
    _system._windows.push_back(this);
    if (_isVisible && _options.kind == WindowKind::Document)
        takeKeyboard();
}

void MemoryWindow::sendToBack() {
    std::erase(_system._windows, this);
    _system._windows.insert(_system._windows.begin(), this);
}

void MemoryWindow::setMinimized(bool isMinimized) {
    if (_isMinimized == isMinimized)
        return;
    _isMinimized = isMinimized;
    if (isMinimized && holdsPointer()) {
        letPointerGo();
        _handler.pointerWasLost();
    }
    _system.tellSeenWindows();
}

void MemoryWindow::setMaximized(bool isMaximized) {
    if (_isMaximized == isMaximized)
        return;
    _isMaximized = isMaximized;
    // The early return protects this: maximizing twice would save the maximized frame as the one
    // to go back to.
    if (isMaximized)
        _frameBeforeMaximizing = _frame;
    const PixelRect screen = _system._screen;
    setFrame(isMaximized ? PixelRect{screen.x, screen.y + titleBarHeight, screen.width, screen.height - titleBarHeight}
                         : _frameBeforeMaximizing);
}

void MemoryWindow::holdPointer() {
    MemoryWindow* former = _system.find(_system._pointerHolder);
    // Stored first, so that the former holder sees the new one while it is told.
    _system._pointerHolder = _handle;
    if (former && former != this)
        former->_handler.pointerWasLost();
}

void MemoryWindow::letPointerGo() {
    if (holdsPointer())
        _system._pointerHolder = 0;
}

// To the window around it, or else to the one in front, as desktops do.
void MemoryWindow::letKeyboardGo() {
    if (!hasKeyboard())
        return;
    const auto takesKeyboard = [this](const MemoryWindow* window) {
        const WindowKind kind = window->_options.kind;
        return window != this && window->_isVisible && !window->_isMinimized &&
               (kind == WindowKind::Document || kind == WindowKind::Floating);
    };
    const auto next = std::ranges::find_if(std::views::reverse(_system._windows), takesKeyboard);
    const uintptr_t front = next == _system._windows.rend() ? 0 : (*next)->_handle;
    _system.giveKeyboardTo(_options.kind == WindowKind::Embedded ? _options.parent : front);
}

// An inner window at 10, 20 in a parent at 100, 50 is at 110, 70. Deeper ones add up parent by
// parent.
PixelRect MemoryWindow::screenFrame() const {
    const MemoryWindow* parent = _options.kind == WindowKind::Embedded ? _system.find(_options.parent) : nullptr;
    if (!parent)
        return _frame;
    const PixelRect outside = parent->screenFrame();
    return _frame.movedBy(outside.x, outside.y);
}

PixelPoint MemoryWindow::fromScreen(PixelPoint position) const {
    const PixelRect frame = screenFrame();
    return {position.x - frame.x, position.y - frame.y};
}

} // namespace platform
