#include "Platform/UserInterface/linux/XWindowSystem.h"

#include "Platform/UserInterface/linux/XDragSource.h"
#include "Platform/UserInterface/linux/XWindow.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>
#include <xcb/randr.h>
#include <xcb/xfixes.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace platform {

namespace {

constexpr xcb_timestamp_t doubleClickTime = 400; // milliseconds
constexpr int doubleClickDistance = 4;
constexpr Milliseconds shortestWait{20}; // for sizes that are not settled yet

/// Also by who goes to another program, as with Alt and Tab, of which the desktop takes only the second one.
bool isHeldForOthers(Key key) {
    return key == Key::None || key == Key::Shift || key == Key::Control || key == Key::Alt;
}

/// The place on the screen is as far from the corner of the window as that in the window.
template <class Event>
InputEvent makeInput(const Event& event, const ScreenScale& scale) {
    const PixelPoint position = scale.toPixels(PixelPoint{event.event_x, event.event_y});
    const PixelPoint corner = scale.toPixels(PixelPoint{event.root_x - event.event_x, event.root_y - event.event_y});
    return {.position = position,
            .screenPosition = {corner.x + position.x, corner.y + position.y},
            .modifiers = XKeyboard::modifiersOf(event.state)};
}

} // namespace

XWindowSystem::XWindowSystem()
    : _keyboard(_connection), _pointers(_connection), _transfers(_connection), _dragTarget(*this, _transfers),
      _wakeLine(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    if (_connection.hasExtension(xcb_xfixes_id))
        xcb_discard_reply(_connection, xcb_xfixes_query_version(_connection, 5, 0).sequence);
    if (_connection.isOpen() && !_connection.colors())
        std::fputs("The windows need a display with at least 32,768 colours.\n", stderr);
    if (!isOpen())
        return;
    const uint32_t events[] = {XCB_EVENT_MASK_PROPERTY_CHANGE}; // such as the workspace that is seen
    xcb_change_window_attributes(_connection, _connection.root(), XCB_CW_EVENT_MASK, events);
    _windowGroup = xcb_generate_id(_connection);
    xcb_create_window(_connection, XCB_COPY_FROM_PARENT, _windowGroup, _connection.root(), 0, 0, 1, 1, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
}

XWindowSystem::~XWindowSystem() { close(_wakeLine); }

// -- Waiting

XReply<xcb_generic_event_t> XWindowSystem::nextEvent() {
    if (_eventAhead)
        return std::move(_eventAhead);
    if (XReply<xcb_generic_event_t> event = _transfers.takeEventSetAside())
        return event;
    return XReply<xcb_generic_event_t>(xcb_poll_for_event(_connection));
}

bool XWindowSystem::wait(Milliseconds timeout) {
    xcb_flush(_connection);
    _eventAhead = nextEvent(); // flushing may have read some
    if (_eventAhead)
        return true;
    pollfd lines[] = {{xcb_get_file_descriptor(_connection), POLLIN, 0}, {_wakeLine, POLLIN, 0}};
    const int milliseconds =
        timeout == forever ? -1 : static_cast<int>(std::clamp<int64_t>(timeout.count(), 0, 1 << 30));
    const bool hasCome = poll(lines, 2, milliseconds) > 0;
    eventfd_t count;
    eventfd_read(_wakeLine, &count);
    return hasCome;
}

void XWindowSystem::wake() noexcept { eventfd_write(_wakeLine, 1); }

// An event at a time is taken from the line, since a window may wait for input by itself while it handles one. Who has
// followed the pointer sees that it was let go before anything begins in another window.
bool XWindowSystem::processInput(Milliseconds timeout) {
    showNewWindows();
    XReply<xcb_generic_event_t> event = nextEvent();
    if (!event) {
        if (!_connection.isOpen() || !wait(_windowsWithToldFrame.empty() ? timeout : std::min(timeout, shortestWait))) {
            takeToldFrames();
            return false;
        }
        event = nextEvent();
    }
    for (bool wasLetGo = false; event; event = wasLetGo ? nullptr : nextEvent()) {
        const xcb_window_t holder = _pointerHolder;
        handle(*event);
        wasLetGo = holder != noWindow && _pointerHolder == noWindow;
    }
    takeToldFrames();
    xcb_flush(_connection);
    return true;
}

double XWindowSystem::now() const { return monotonicSeconds(); }

// -- Events

void XWindowSystem::handle(const xcb_generic_event_t& event) {
    if (_dragSource && _dragSource->handleEvent(event))
        return;
    if (_keyboard.handleEvent(event) || _transfers.handleEvent(event))
        return;
    const int type = event.response_type & 0x7F;
    if (type != XCB_CONFIGURE_NOTIFY && type != XCB_EXPOSE && type != XCB_PROPERTY_NOTIFY)
        takeToldFrames(); // what the user does next is meant for the window as it is seen
    switch (type) {
    case XCB_BUTTON_PRESS:
    case XCB_BUTTON_RELEASE: handleButton(reinterpret_cast<const xcb_button_press_event_t&>(event)); break;
    case XCB_MOTION_NOTIFY: handleMotion(reinterpret_cast<const xcb_motion_notify_event_t&>(event)); break;
    case XCB_KEY_PRESS:
    case XCB_KEY_RELEASE: handleKey(reinterpret_cast<const xcb_key_press_event_t&>(event)); break;
    case XCB_CLIENT_MESSAGE: handleMessage(reinterpret_cast<const xcb_client_message_event_t&>(event)); break;
    case XCB_EXPOSE: {
        const auto& exposure = reinterpret_cast<const xcb_expose_event_t&>(event);
        if (XWindow* window = find(exposure.window))
            window->didExpose({exposure.x, exposure.y, exposure.width, exposure.height});
        break;
    }
    case XCB_CONFIGURE_NOTIFY: handleFrame(event); break;
    case XCB_MAP_NOTIFY:
        if (XWindow* window = find(reinterpret_cast<const xcb_map_notify_event_t&>(event).window))
            window->didAppear();
        break;
    case XCB_UNMAP_NOTIFY: handleDisappearance(reinterpret_cast<const xcb_unmap_notify_event_t&>(event)); break;
    case XCB_PROPERTY_NOTIFY: handlePropertyChange(reinterpret_cast<const xcb_property_notify_event_t&>(event)); break;
    case XCB_FOCUS_IN:
    case XCB_FOCUS_OUT: handleKeyboardMove(reinterpret_cast<const xcb_focus_in_event_t&>(event)); break;
    case XCB_KEYMAP_NOTIFY:
        _keyboard.forgetReleasedKeys(reinterpret_cast<const xcb_keymap_notify_event_t&>(event));
        break;
    case XCB_LEAVE_NOTIFY: {
        const auto& leaving = reinterpret_cast<const xcb_leave_notify_event_t&>(event);
        if (XWindow* window = leaving.mode == XCB_NOTIFY_MODE_NORMAL ? find(leaving.event) : nullptr)
            window->handler().pointerDidLeave();
        break;
    }
    default: break;
    }
}

// Of several sizes in a row only the last counts.
void XWindowSystem::handleFrame(const xcb_generic_event_t& event) {
    const auto& change = reinterpret_cast<const xcb_configure_notify_event_t&>(event);
    XWindow* window = find(change.window);
    if (!window)
        return;
    window->didTellFrame(change, event.full_sequence);
    if (std::ranges::find(_windowsWithToldFrame, change.window) == _windowsWithToldFrame.end())
        _windowsWithToldFrame.push_back(change.window);
}

void XWindowSystem::handleDisappearance(const xcb_unmap_notify_event_t& event) {
    if (isPressedIn(event.window))
        losePressedWindow();
    if (XWindow* window = find(event.window))
        window->didDisappear();
}

void XWindowSystem::handlePropertyChange(const xcb_property_notify_event_t& change) {
    if (change.atom == _connection.atom("_NET_CURRENT_DESKTOP") ||
        change.atom == _connection.atom("_NET_DESKTOP_VIEWPORT")) // also when a monitor goes
        hideMenu();
    if (XWindow* window = find(change.window); window && change.atom == _connection.atom("_NET_WM_STATE")) {
        window->didChangeState();
        updatePanelsOnTop();
    } else if (change.atom == _connection.atom("_NET_WM_DESKTOP") ||
               change.atom == _connection.atom("_NET_CURRENT_DESKTOP")) {
        seenWindowsDidChange();
    } else if (change.atom == _connection.atom("_NET_SUPPORTING_WM_CHECK")) {
        windowManagerDidStart();
    }
}

void XWindowSystem::handleKeyboardMove(const xcb_focus_in_event_t& event) {
    const bool isPassing = event.mode == XCB_NOTIFY_MODE_GRAB || event.mode == XCB_NOTIFY_MODE_UNGRAB ||
                           event.detail == XCB_NOTIFY_DETAIL_POINTER;
    XWindow* window = isPassing ? nullptr : find(event.event);
    if (!window)
        return;
    const bool isHere = (event.response_type & 0x7F) == XCB_FOCUS_IN;
    // A window that closes loses it without him, and where it follows the pointer, so does one below a menu.
    const bool isMenuClosing = _hasUsedMenu && isAnswerExpected(_timeOfUse);
    if (isHere || (window->isVisible() && !isMenuClosing))
        _hasUserLeft = !isHere;
    window->keyboardWasMoved(isHere);
}

void XWindowSystem::userIsHere() {
    _hasUserLeft = false;
    _hasUsedMenu = isMenuOpen();
    _timeOfUse = now();
}

void XWindowSystem::userWasHere(xcb_timestamp_t time) {
    if (time != XCB_CURRENT_TIME)
        _lastEventTime = time;
    userIsHere();
}

// We may still be to hear that a window has lost the keyboard. What comes up at once answers what he has just done
// here. Plug-ins can't tell whether the host has sent him there.
bool XWindowSystem::isUserElsewhere() {
    if (isAnswerExpected(_timeOfDeviceUse) || isAnswerExpected(_timeOfUse))
        return false;
    const auto isEmbedded = [](const auto& entry) { return entry.second->kind() == WindowKind::Embedded; };
    const XWindow* last = findWindowWithKeyboard();
    const bool hasJustLeft = last && last->isVisible();
    if (!(_hasUserLeft || hasJustLeft) || std::ranges::any_of(_windows, isEmbedded))
        return false;
    const XConnection::Property used = _connection.property(_connection.root(), _connection.atom("_NET_ACTIVE_WINDOW"));
    return !used.numbers().empty() && used.numbers().front() != noWindow && !find(used.numbers().front());
}

int XWindowSystem::countClick(const xcb_button_press_event_t& event) {
    const Press last = _lastPress;
    const PixelPoint position = makeInput(event, _connection.scale()).screenPosition;
    const bool isNear = std::abs(position.x - last.position.x) <= doubleClickDistance &&
                        std::abs(position.y - last.position.y) <= doubleClickDistance;
    const bool isDouble = last.window == event.event && last.button == event.detail && isNear && last.count == 1 &&
                          event.time - last.time <= doubleClickTime;
    _lastPress = {event.event, event.detail, event.time, position, isDouble ? 2 : 1};
    return _lastPress.count;
}

// Drawing a step may take longer than the next one needs to come, so that several in a row count at once. Between them
// the keyboard tells which buttons are down.
int XWindowSystem::takeWheelSteps(const xcb_button_press_event_t& first) {
    int count = 1;
    while (!_eventAhead && (_eventAhead = nextEvent())) {
        const int type = _eventAhead->response_type & 0x7F;
        if (type == XCB_BUTTON_PRESS || type == XCB_BUTTON_RELEASE) {
            const auto& next = reinterpret_cast<const xcb_button_press_event_t&>(*_eventAhead);
            if (next.event != first.event || next.detail != first.detail ||
                XKeyboard::modifiersOf(next.state) != XKeyboard::modifiersOf(first.state))
                break;
            count += type == XCB_BUTTON_PRESS ? 1 : 0;
            _lastEventTime = next.time;
        } else if (!_keyboard.handleEvent(*_eventAhead)) {
            break;
        }
        _eventAhead = nullptr;
    }
    return count;
}

void XWindowSystem::notePress(const xcb_button_press_event_t& event) {
    constexpr int buttons[] = {0, XCB_KEY_BUT_MASK_BUTTON_1, XCB_KEY_BUT_MASK_BUTTON_2, XCB_KEY_BUT_MASK_BUTTON_3};
    const int others = event.state & (buttons[1] | buttons[2] | buttons[3]) & ~buttons[event.detail];
    if (others != 0)
        return;
    const bool isDown = (event.response_type & 0x7F) == XCB_BUTTON_PRESS;
    if (isDown || event.event != _pressedWindow) // which may be out of sight, and this one under the pointer
        losePressedWindow();
    else if (_pressedWindow != noWindow && _pointerHolder == _pressedWindow)
        _pointerHolder = noWindow;
    _pressedWindow = isDown && _pointerHolder == noWindow ? event.event : noWindow;
}

// The server takes the pointer from a window that goes out of sight, as with its workspace, and doesn't tell it when
// the button is let go. Where only the frame around the window goes, as in i3, the next move or press shows it.
void XWindowSystem::losePressedWindow() {
    XWindow* window = find(std::exchange(_pressedWindow, noWindow));
    if (!window || !window->holdsPointer())
        return;
    _pointerHolder = noWindow;
    window->handler().pointerWasLost();
}

void XWindowSystem::handleButton(const xcb_button_press_event_t& event) {
    XWindow* window = find(event.event);
    _lastEventTime = event.time;
    if (!window)
        return;
    const bool isDown = (event.response_type & 0x7F) == XCB_BUTTON_PRESS;
    InputEvent input = makeInput(event, _connection.scale());
    if (event.detail >= 4) { // the wheel is four buttons: up, down, left, right
        if (!isDown || event.detail > 7)
            return;
        input.kind = InputEvent::Kind::Wheel;
        input.wheelSteps = takeWheelSteps(event) * (event.detail % 2 == 0 ? 1 : -1);
        input.isSideways = event.detail >= 6;
        window->handler().handleInput(input);
        return;
    }
    userIsHere();
    notePress(event);
    constexpr PointerButton buttons[] = {PointerButton::None, PointerButton::Left, PointerButton::Middle,
                                         PointerButton::Right};
    input.kind = isDown ? InputEvent::Kind::ButtonDown : InputEvent::Kind::ButtonUp;
    input.button = buttons[event.detail];
    input.clickCount = isDown ? countClick(event) : 0;
    window->handler().handleInput(input);
}

// Of several moves in a row only the last counts.
void XWindowSystem::handleMotion(const xcb_motion_notify_event_t& event) {
    xcb_motion_notify_event_t last = event;
    while (!_eventAhead) {
        _eventAhead = nextEvent();
        if (!_eventAhead || (_eventAhead->response_type & 0x7F) != XCB_MOTION_NOTIFY)
            break;
        const auto& next = reinterpret_cast<const xcb_motion_notify_event_t&>(*_eventAhead);
        if (next.event != last.event || next.state != last.state)
            break;
        last = next;
        _eventAhead = nullptr;
    }
    _lastEventTime = last.time;
    if (!(last.state & heldButtons))
        losePressedWindow();
    InputEvent input = makeInput(last, _connection.scale());
    input.kind = InputEvent::Kind::PointerMoved;
    if (XWindow* window = find(last.event))
        window->handler().handleInput(input);
}

// Drawing a step may take longer than a held key needs to repeat itself. What has piled up meanwhile counts once, so
// that nothing goes on when the key is up.
void XWindowSystem::skipWaitingRepeats(const xcb_key_press_event_t& repeat) {
    while (!_eventAhead && (_eventAhead = nextEvent())) {
        const auto& next = reinterpret_cast<const xcb_key_press_event_t&>(*_eventAhead);
        if ((_eventAhead->response_type & 0x7F) != XCB_KEY_PRESS || next.event != repeat.event ||
            next.detail != repeat.detail || next.state != repeat.state)
            break;
        _lastEventTime = next.time;
        _eventAhead = nullptr;
    }
}

void XWindowSystem::handleKey(const xcb_key_press_event_t& event) {
    XWindow* window = find(event.event);
    _lastEventTime = event.time;
    if (!window || _keyboard.takesAccentBack(event))
        return;
    const bool isDown = (event.response_type & 0x7F) == XCB_KEY_PRESS;
    InputEvent input = makeInput(event, _connection.scale());
    input.kind = isDown ? InputEvent::Kind::KeyDown : InputEvent::Kind::KeyUp;
    _keyboard.translate(event, input);
    if (input.isRepeat)
        skipWaitingRepeats(event);
    if (!isHeldForOthers(input.key))
        userIsHere();
    const bool isTaken = window->handler().handleInput(input);
    if (!isTaken)
        if (const XWindow* present = find(event.event))
            present->passKeyOn(event);
}

void XWindowSystem::handleMessage(const xcb_client_message_event_t& message) {
    if (_dragTarget.handleMessage(message))
        return;
    XWindow* window = find(message.window);
    if (window && message.type == _connection.atom("WM_PROTOCOLS") &&
        message.data.data32[0] == _connection.atom("WM_DELETE_WINDOW")) {
        userWasHere(message.data.data32[1]);
        window->handler().windowShouldClose();
    }
}

// -- Screen, pointer and sound

std::vector<PixelRect> XWindowSystem::screens() const {
    std::vector<PixelRect> screens;
    XReply<xcb_randr_get_monitors_reply_t> reply;
    if (_connection.hasExtension(xcb_randr_id))
        reply.reset(xcb_randr_get_monitors_reply(
            _connection, xcb_randr_get_monitors(_connection, _connection.root(), true), nullptr));
    if (reply)
        for (auto i = xcb_randr_get_monitors_monitors_iterator(reply.get()); i.rem; xcb_randr_monitor_info_next(&i))
            screens.push_back({i.data->x, i.data->y, i.data->width, i.data->height});
    if (screens.empty())
        screens.push_back({0, 0, _connection.screen().width_in_pixels, _connection.screen().height_in_pixels});
    for (PixelRect& screen : screens)
        screen = _connection.scale().toPixels(screen);
    return screens;
}

PixelRect XWindowSystem::workArea(PixelPoint point) const {
    const std::vector<PixelRect> all = screens();
    PixelRect screen = all.front();
    for (const PixelRect& candidate : all)
        if (candidate.contains(point))
            screen = candidate;
    auto& connection = const_cast<XConnection&>(_connection); // it keeps the names that it has asked for
    const XConnection::Property property = connection.property(connection.root(), connection.atom("_NET_WORKAREA"));
    const std::span<const uint32_t> area = property.numbers();
    if (area.size() < 4)
        return screen;
    const PixelRect free = screen.intersectedWith(connection.scale().toPixels(PixelRect{
        static_cast<int>(area[0]), static_cast<int>(area[1]), static_cast<int>(area[2]), static_cast<int>(area[3])}));
    return free.isEmpty() ? screen : free; // the desktop may tell of one monitor alone
}

PixelPoint XWindowSystem::pointerPosition() const {
    const XReply<xcb_query_pointer_reply_t> reply(
        xcb_query_pointer_reply(_connection, xcb_query_pointer(_connection, _connection.root()), nullptr));
    return _connection.scale().toPixels(reply ? PixelPoint{reply->root_x, reply->root_y} : PixelPoint{});
}

bool XWindowSystem::isInnerWindowPressed(xcb_window_t window) {
    const XReply<xcb_query_pointer_reply_t> reply(
        xcb_query_pointer_reply(_connection, xcb_query_pointer(_connection, _connection.root()), nullptr));
    const bool isHeld = reply && (reply->mask & heldButtons);
    if (isHeld && !_innerPress.isHeld)
        _innerPress.window = findWindowAroundPress(reply->child);
    _innerPress.isHeld = isHeld;
    return isHeld && _innerPress.window == window;
}

// Where the pointer is when the button is first seen down, it was pressed: our own event may still be on its way. A
// menu that somebody has opened lies in none of ours, and belongs to what was pressed before. It has no windows in it,
// as the frames of window managers have.
xcb_window_t XWindowSystem::findWindowAroundPress(xcb_window_t outermost) {
    xcb_window_t innermost = outermost;
    xcb_window_t ours = noWindow;
    for (xcb_window_t child = outermost; child != noWindow;) {
        innermost = child;
        if (find(child))
            ours = child;
        const XReply<xcb_query_pointer_reply_t> reply(
            xcb_query_pointer_reply(_connection, xcb_query_pointer(_connection, child), nullptr));
        child = reply ? reply->child : noWindow;
    }
    if (ours != noWindow)
        return innermost == ours ? noWindow : _innerPress.lastWindow = ours;
    const XReply<xcb_get_window_attributes_reply_t> attributes(
        xcb_get_window_attributes_reply(_connection, xcb_get_window_attributes(_connection, outermost), nullptr));
    const XReply<xcb_query_tree_reply_t> content(
        xcb_query_tree_reply(_connection, xcb_query_tree(_connection, outermost), nullptr));
    const bool isMenu = attributes && attributes->override_redirect && content && content->children_len == 0;
    return isMenu ? _innerPress.lastWindow : noWindow;
}

bool XWindowSystem::isPointerOn(xcb_window_t window) const {
    const xcb_window_t root = _connection.root();
    xcb_window_t outermost = noWindow;
    for (xcb_window_t place = window; place != noWindow && place != root;) {
        outermost = place;
        const XReply<xcb_query_tree_reply_t> reply(
            xcb_query_tree_reply(_connection, xcb_query_tree(_connection, place), nullptr));
        place = reply ? reply->parent : noWindow;
    }
    const XReply<xcb_query_pointer_reply_t> pointer(
        xcb_query_pointer_reply(_connection, xcb_query_pointer(_connection, root), nullptr));
    return pointer && pointer->child == outermost;
}

uint8_t XWindowSystem::modifiers() const {
    const XReply<xcb_query_pointer_reply_t> reply(
        xcb_query_pointer_reply(_connection, xcb_query_pointer(_connection, _connection.root()), nullptr));
    return reply ? XKeyboard::modifiersOf(reply->mask) : uint8_t(0);
}

void XWindowSystem::beep() {
    xcb_bell(_connection, 0);
    xcb_flush(_connection);
}

} // namespace platform
