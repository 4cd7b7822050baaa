/*
 * Plays a desktop and its user without a screen. Calls such as press or type become input events,
 * which send directs by pointer position and sendToKeyboardWindow by keyboard owner, straight to
 * the window handlers. Actions still to come wait in _steps; processInput runs one per call, so a
 * loop that a handler starts, such as drag, still gets its input. Handlers may close windows,
 * which is why windows are remembered by handle and looked up again after a call.
 */
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"

#include "Platform/UserInterface/memory/MemoryWindow.h"

#include <stdexcept>
#include <utility>

namespace platform {

MemoryWindowSystem::MemoryWindowSystem(PixelRect screen) : _screen(screen) {}

// Another system may have been installed in the meantime; that one stays.
MemoryWindowSystem::~MemoryWindowSystem() {
    if (WindowSystem::current() == this)
        WindowSystem::install(nullptr);
}

// -- Windows

std::unique_ptr<Window> MemoryWindowSystem::createWindow(const WindowOptions& options, WindowHandler& handler) {
    if (!_isOpen || (options.kind == WindowKind::Embedded && !find(options.parent)))
        return nullptr;
    // Handles count up and are not given out again, so the handle of a closed window doesn't lead
    // to a newer one.
    return std::make_unique<MemoryWindow>(*this, options, handler, ++_lastHandle);
}

MemoryWindow* MemoryWindowSystem::find(uintptr_t handle) const {
    const auto place = std::ranges::find(_windows, handle, &MemoryWindow::handle);
    return place == _windows.end() ? nullptr : *place;
}

PixelPoint MemoryWindowSystem::sizeOfWindow(uintptr_t handle) const {
    const MemoryWindow* window = find(handle);
    return window ? PixelPoint{window->frame().width, window->frame().height} : PixelPoint{};
}

// From back to front, in the order of _windows.
std::vector<Window*> MemoryWindowSystem::visibleWindows() const {
    std::vector<Window*> windows;
    for (MemoryWindow* window : _windows)
        if (window->isVisible() && !window->isMinimized())
            windows.push_back(window);
    return windows;
}

// A window within another is in front of it.
MemoryWindow* MemoryWindowSystem::frontWindowAt(PixelPoint position) const {
    const auto isHit = [&](const MemoryWindow* window) {
        return window->isVisible() && !window->isMinimized() && window->screenFrame().contains(position);
    };
    MemoryWindow* front = nullptr;
    // The last hit wins, as the list runs from back to front. The exception is a parent that comes
    // after its inner window, for instance once it was brought to the front: with inner before
    // outer in the list, inner stays the result.
    for (MemoryWindow* window : _windows)
        if (isHit(window) && !(front && front->options().parent == window->handle()))
            front = window;
    return front;
}

Window* MemoryWindowSystem::windowAt(PixelPoint position) const { return frontWindowAt(position); }

// Of several visible windows with the same title, the one furthest back is found.
Window* MemoryWindowSystem::findWindow(std::string_view title) const {
    for (MemoryWindow* window : _windows)
        if (window->isVisible() && window->title() == title)
            return window;
    return nullptr;
}

// A window that holds the pointer decides its shape, wherever the pointer is.
PointerShape MemoryWindowSystem::pointerShape() const {
    const MemoryWindow* holder = find(_pointerHolder);
    const MemoryWindow* window = holder ? holder : frontWindowAt(_pointer);
    return window ? window->shape() : PointerShape::Arrow;
}

// -- Pointer

void MemoryWindowSystem::send(InputEvent event) {
    const PixelPoint position = event.screenPosition;
    _pointer = position;
    // Looked up before endPress may end the hold, so that the window that held the pointer during
    // the press also gets the release, even when the pointer is outside it.
    MemoryWindow* holder = find(_pointerHolder);
    if (event.kind == InputEvent::Kind::ButtonUp)
        endPress();
    // During a drag the handlers get no pointer events. The release only sets a mark; the loop in
    // drag then does the drop.
    if (_drag) {
        if (event.kind == InputEvent::Kind::ButtonUp)
            _drag->isOver = true;
        else
            moveDrag(*_drag, position);
        return;
    }
    MemoryWindow* window = holder ? holder : frontWindowAt(position);
    const uintptr_t handle = window ? window->handle() : 0;
    if (handle != _windowUnderPointer) {
        MemoryWindow* former = find(std::exchange(_windowUnderPointer, handle));
        if (former)
            former->handler().pointerDidLeave();
        // The handler that was just told may have closed this window.
        window = find(handle);
    }
    if (!window)
        return;
    const WindowKind kind = window->options().kind;
    if (event.kind == InputEvent::Kind::ButtonDown && (kind == WindowKind::Document || kind == WindowKind::Floating)) {
        window->bringToFront();
        // Visible documents took the keyboard in bringToFront already; this is for the floating
        // ones. Either call can run handlers that close the window, so it is looked up once more.
        giveKeyboardTo(handle);
        window = find(handle);
        if (!window)
            return;
    }
    event.position = window->fromScreen(position);
    event.modifiers = _modifiers;
    window->handler().handleInput(event);
}

// What took the pointer while it was pressed has it as long as that.
void MemoryWindowSystem::endPress() {
    const MemoryWindow* pressed = find(std::exchange(_pressedWindow, 0));
    if (pressed && pressed->holdsPointer() && pressed->options().kind != WindowKind::PopUp)
        _pointerHolder = 0;
}

void MemoryWindowSystem::movePointer(PixelPoint position) {
    send({.kind = InputEvent::Kind::PointerMoved, .screenPosition = position});
}

void MemoryWindowSystem::press(PixelPoint position, PointerButton button, int clickCount) {
    // The windows first see the pointer arrive, so the former one is told that it left before the
    // button goes down.
    if (position != _pointer)
        movePointer(position);
    const MemoryWindow* window = frontWindowAt(position);
    // Set before the event is sent, so that pointerUse already reports a press while the handler
    // deals with it.
    _pressedWindow = window ? window->handle() : 0;
    send(
        {.kind = InputEvent::Kind::ButtonDown, .screenPosition = position, .button = button, .clickCount = clickCount});
}

void MemoryWindowSystem::release(PixelPoint position, PointerButton button) {
    if (position != _pointer)
        movePointer(position);
    send({.kind = InputEvent::Kind::ButtonUp, .screenPosition = position, .button = button});
}

// A program may follow the pointer by itself until the button goes up: then it takes the release out of the steps.
void MemoryWindowSystem::click(PixelPoint position, PointerButton button, int clickCount) {
    _steps.push_front([=, this] { release(position, button); });
    const size_t stepCount = _steps.size();
    press(position, button, clickCount);
    // A loop inside press may have run the release already. With two steps waiting before,
    // stepCount is 3; if 2 are left now, the button is up and must not be released again.
    if (_steps.size() >= stepCount) {
        const auto step = std::move(_steps.front());
        _steps.pop_front();
        step();
    }
}

void MemoryWindowSystem::dragPointer(PixelPoint from, PixelPoint to) {
    constexpr int steps = 4;
    std::deque<std::function<void()>> moves;
    for (int step = 1; step <= steps; ++step)
        moves.push_back([=, this] {
            // From 0 to 100 the pointer stops at 25, 50, 75 and 100.
            movePointer({from.x + (to.x - from.x) * step / steps, from.y + (to.y - from.y) * step / steps});
        });
    moves.push_back([=, this] { release(to); });
    // The moves go in front of steps queued earlier, which must stay for later. The loop below
    // therefore stops at this count, not at an empty queue, and runs just those moves that a drag
    // started by the press has not used up.
    const size_t laterSteps = _steps.size();
    _steps.insert(_steps.begin(), moves.begin(), moves.end());
    press(from);
    while (_steps.size() > laterSteps) {
        const auto step = std::move(_steps.front());
        _steps.pop_front();
        step();
    }
}

void MemoryWindowSystem::turnWheel(PixelPoint position, int steps, bool isSideways) {
    send({.kind = InputEvent::Kind::Wheel, .screenPosition = position, .wheelSteps = steps, .isSideways = isSideways});
}

// -- Keyboard

void MemoryWindowSystem::giveKeyboardTo(uintptr_t handle) {
    // Also keeps a repeated takeKeyboard from telling the handler twice.
    if (handle == _keyboardOwner)
        return;
    // The new owner is stored before the former one is told, so hasKeyboard is right in its
    // handler.
    MemoryWindow* former = find(std::exchange(_keyboardOwner, handle));
    if (former)
        former->handler().keyboardDidChange(false);
    // The former owner's handler may have given the keyboard to another window or closed this one;
    // then there is nothing to tell.
    if (MemoryWindow* owner = find(handle); owner && _keyboardOwner == handle)
        owner->handler().keyboardDidChange(true);
}

MemoryWindow* MemoryWindowSystem::findKeyboardWindow() const {
    // An open menu gets the keys although the keyboard belongs to another window.
    MemoryWindow* holder = find(_pointerHolder);
    if (holder && holder->options().kind == WindowKind::PopUp)
        return holder;
    // A window within the one that has the keyboard gets the keys while the pointer is over it.
    MemoryWindow* front = frontWindowAt(_pointer);
    const bool isWithin =
        front && front->options().kind == WindowKind::Embedded && front->options().parent == _keyboardOwner;
    return isWithin ? front : find(_keyboardOwner);
}

// What an embedded window doesn't want goes to the one around it.
void MemoryWindowSystem::sendToKeyboardWindow(InputEvent event) {
    event.screenPosition = _pointer;
    event.modifiers = _modifiers;
    for (MemoryWindow* window = findKeyboardWindow(); window;) {
        // Read before the handler runs, as the window may be gone afterwards. A parent of 0 ends
        // the loop.
        const uintptr_t parent = window->options().kind == WindowKind::Embedded ? window->options().parent : 0;
        event.position = window->fromScreen(_pointer);
        window = window->handler().handleInput(event) ? nullptr : find(parent);
    }
}

void MemoryWindowSystem::pressKey(Key key, std::u16string text, bool isKeypad) {
    letKeyGo(holdKey(key, std::move(text), isKeypad));
}

InputEvent MemoryWindowSystem::holdKey(Key key, std::u16string text, bool isKeypad) {
    const InputEvent press{
        .kind = InputEvent::Kind::KeyDown, .key = key, .isKeypad = isKeypad, .text = std::move(text)};
    // Entered before the event goes out: drag looks here for Escape after each step.
    _keysDown.insert(key);
    sendToKeyboardWindow(press);
    return press;
}

void MemoryWindowSystem::repeatKey(InputEvent press, int count) {
    press.isRepeat = true;
    for (; count > 0; --count)
        sendToKeyboardWindow(press);
}

// Goes to the window that gets the keys now, which need not be the one that saw the key go down.
void MemoryWindowSystem::letKeyGo(InputEvent press) {
    _keysDown.erase(press.key);
    press.kind = InputEvent::Kind::KeyUp;
    sendToKeyboardWindow(press);
}

void MemoryWindowSystem::type(std::u16string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
        // A first half of a surrogate pair is sent together with the second as one key press; the
        // step at the end of the loop skips the second.
        const bool isPair = text[i] >= 0xD800 && text[i] < 0xDC00 && i + 1 < text.size();
        const std::u16string character(text.substr(i, isPair ? 2 : 1));
        const char16_t first = character[0];
        const bool isPlain = (first >= u'a' && first <= u'z') || (first >= u'0' && first <= u'9') || first == u' ';
        // Keys for letters have the code of the capital: both a (97) and A (65) press key 65. The
        // difference is in the text alone, as no modifier is set here. Other characters come as
        // Key::None with their text.
        const char16_t place = first >= u'a' && first <= u'z' ? first - 32 : first;
        pressKey(isPlain || (first >= u'A' && first <= u'Z') ? static_cast<Key>(place) : Key::None, character);
        i += isPair;
    }
}

// -- By hand

void MemoryWindowSystem::pressCloseButton(Window& window) {
    static_cast<MemoryWindow&>(window).handler().windowShouldClose();
}

void MemoryWindowSystem::resizeByHand(Window& window, int width, int height) {
    const PixelRect frame = window.frame();
    window.setFrame({frame.x, frame.y, width, height});
}

void MemoryWindowSystem::maximizeByHand(Window& window, bool isMaximized) {
    static_cast<MemoryWindow&>(window).setMaximized(isMaximized);
}

void MemoryWindowSystem::moveToWorkspace(Window& window, int workspace) {
    static_cast<MemoryWindow&>(window).setWorkspace(workspace);
    tellSeenWindows();
}

// Only the window with the keyboard is told, whichever window has changed.
void MemoryWindowSystem::tellSeenWindows() {
    if (const MemoryWindow* window = find(_keyboardOwner))
        window->handler().seenWindowsDidChange();
}

// -- Waiting

bool MemoryWindowSystem::processInput(Milliseconds timeout) {
    if (!_isOpen)
        return false;
    if (!_steps.empty()) {
        // Taken out of the queue before it runs, since a step may add others or call processInput
        // itself.
        const auto step = std::move(_steps.front());
        _steps.pop_front();
        step();
        return true;
    }
    // Waking up counts once: the flag is cleared as it is read.
    if (_isAwake.exchange(false))
        return true;
    if (timeout > Milliseconds(0) && _whenWaitedFor) {
        // A copy, so that the function may replace _whenWaitedFor while it runs. A timeout of 0
        // only looks for input and doesn't call it.
        const auto act = _whenWaitedFor;
        act();
        return true;
    }
    // Nothing could end this wait any more, so it fails instead of hanging.
    if (timeout == forever)
        throw std::logic_error("The program waits for input, and the test has nothing more to do.");
    // The clock jumps instead of waiting: a timeout of 500 milliseconds adds 0.5.
    _now += std::chrono::duration<double>(timeout).count();
    return false;
}

// -- Dragging

void MemoryWindowSystem::moveDrag(RunningDrag& drag, PixelPoint position) {
    MemoryWindow* window = frontWindowAt(position);
    // A front window that accepts no drops hides those behind it: the target is then 0.
    const uintptr_t handle = window && window->acceptsDrops() ? window->handle() : 0;
    if (drag.target && drag.target != handle)
        if (MemoryWindow* former = find(drag.target))
            former->handler().dragDidLeave();
    drag.target = handle;
    // The former target's handler may have closed this window.
    window = find(handle);
    drag.answer = window
                      ? window->handler().dragDidMove({drag.data, drag.allowedOperations, window->fromScreen(position)})
                      : uint8_t(NoDragOperation);
}

uint8_t MemoryWindowSystem::dropDrag(RunningDrag& drag, PixelPoint position) {
    // The target is cleared first, so a later leaveTarget doesn't tell the window again.
    MemoryWindow* window = find(std::exchange(drag.target, 0));
    if (!window)
        return NoDragOperation;
    // The last answer shares no operation with the allowed ones. The window hears that the drag
    // left instead of getting a drop.
    if ((drag.answer & drag.allowedOperations) == 0) {
        window->handler().dragDidLeave();
        return NoDragOperation;
    }
    return window->handler().drop({drag.data, drag.allowedOperations, window->fromScreen(position)});
}

void MemoryWindowSystem::leaveTarget(RunningDrag& drag) {
    if (MemoryWindow* window = find(std::exchange(drag.target, 0)))
        window->handler().dragDidLeave();
}

uint8_t MemoryWindowSystem::dropFromOutside(PixelPoint position, std::shared_ptr<const TransferData> data,
                                            uint8_t allowedOperations) {
    // Moves and drops in one go, without _drag or a release of the button.
    RunningDrag drag{.data = std::move(data), .allowedOperations = allowedOperations};
    _pointer = position;
    moveDrag(drag, position);
    return dropDrag(drag, position);
}

DragOperation MemoryWindowSystem::drag(Window& source, std::shared_ptr<const TransferData> data,
                                       uint8_t allowedOperations, const Surface*, PixelPoint,
                                       const std::function<void()>& whileDragging) {
    RunningDrag drag{.data = std::move(data), .allowedOperations = allowedOperations, .source = source.handle()};
    _drag = &drag;
    // Clears _drag on each way out, also when processInput throws; otherwise it would point to a
    // local variable that is gone.
    const struct End {
        RunningDrag*& drag;
        ~End() { drag = nullptr; }
    } end{_drag};
    while (!drag.isOver) {
        processInput(forever);
        if (whileDragging)
            whileDragging();
        // Looked at after each step, even the one with the release, so giving up wins over
        // dropping. A changed _drag means that endDrag was called, a missing source that its
        // window was closed.
        if (_drag != &drag || _keysDown.contains(Key::Escape) || !find(drag.source)) {
            leaveTarget(drag);
            return NoDragOperation;
        }
    }
    return static_cast<DragOperation>(dropDrag(drag, _pointer));
}

// The loop in drag notices the cleared pointer after its current step and returns NoDragOperation.
void MemoryWindowSystem::endDrag() {
    if (RunningDrag* drag = std::exchange(_drag, nullptr))
        leaveTarget(*drag);
}

} // namespace platform
