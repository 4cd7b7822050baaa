// How a window comes by the keyboard, and passes on the keys that nobody here wants.

#include "Platform/UserInterface/linux/XWindow.h"
#include "Platform/UserInterface/linux/XWindowSystem.h"

namespace platform {

// Whoever has just let it go may not have heard so yet, as between two text fields.
void XWindow::takeKeyboard() {
    _system.setKeyboardHeir(noWindow);
    if (!_isVisible)
        return;
    appear();
    if (leavesKeyboard())
        return;
    const xcb_window_t owner = findKeyboardOwner();
    if (owner == _id || (owner != noWindow && owner == _ear))
        return;
    _formerKeyboardOwner = owner;
    // The window manager may have given it to another one since the user's last event here, and that would count.
    if (_isManaged && !isSeen())
        _system.setKeyboardHeir(_id);
    moveKeyboardTo(_ear ? _ear : _id);
    xcb_flush(_connection);
}

// Xfwm gives the keyboard to the next window as of the last event that it has heard of. Without one after this, the
// server would take that for an old wish: any change of a property will do.
void XWindow::moveKeyboardTo(xcb_window_t window) const {
    xcb_set_input_focus(_connection, XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
    const uint32_t owner[] = {window};
    _connection.setProperty(_id, _connection.atom("_ORVO_KEYBOARD_OWNER"), XCB_ATOM_WINDOW, owner);
}

// To a user who works in another program: his next key would answer what comes up by itself here.
bool XWindow::leavesKeyboard() const {
    return _isManaged && !_system.find(findKeyboardOwner()) && _system.isUserElsewhere();
}

bool XWindow::isSeen() const {
    const XReply<xcb_get_window_attributes_reply_t> reply(
        xcb_get_window_attributes_reply(_connection, xcb_get_window_attributes(_connection, _id), nullptr));
    return reply && reply->map_state == XCB_MAP_STATE_VIEWABLE;
}

xcb_window_t XWindow::findKeyboardOwner() const {
    const XReply<xcb_get_input_focus_reply_t> reply(
        xcb_get_input_focus_reply(_connection, xcb_get_input_focus(_connection), nullptr));
    return reply ? reply->focus : noWindow;
}

// A window manager gives it to the next window by itself, and would be disturbed.
void XWindow::letKeyboardGo() {
    if (!_hasKeyboard || _isManaged)
        return;
    const xcb_window_t owner = _formerKeyboardOwner == _id || _formerKeyboardOwner == noWindow
                                   ? static_cast<xcb_window_t>(XCB_INPUT_FOCUS_POINTER_ROOT)
                                   : _formerKeyboardOwner;
    xcb_set_input_focus(_connection, XCB_INPUT_FOCUS_PARENT, owner, _system.lastEventTime());
    xcb_flush(_connection);
}

void XWindow::keepKeys() {
    XWindow* around = findWindowAround();
    if (around && !around->_ear)
        around->openEar();
}

XWindow* XWindow::findWindowAround() const {
    return _options.kind == WindowKind::Embedded ? _system.find(static_cast<xcb_window_t>(_options.parent)) : nullptr;
}

// The server gives keys to the window below the pointer, if that lies within the one that has the keyboard. Within this
// one lies nothing.
void XWindow::openEar() {
    _ear = xcb_generate_id(_connection);
    const uint32_t events[] = {XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_KEYMAP_STATE |
                               XCB_EVENT_MASK_FOCUS_CHANGE};
    xcb_create_window(_connection, 0, _ear, _id, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT,
                      XCB_CW_EVENT_MASK, events);
    const uint32_t below[] = {XCB_STACK_MODE_BELOW};
    xcb_configure_window(_connection, _ear, XCB_CONFIG_WINDOW_STACK_MODE, below);
    xcb_map_window(_connection, _ear);
    keyboardWasMoved(_hasKeyboard);
}

// Window managers know only the window itself, and those within it give the keyboard back to the one around them.
void XWindow::keyboardWasMoved(bool isHere) {
    if (XWindow* around = findWindowAround(); around && around->_ear)
        return around->keyboardWasMoved(isHere);
    if (!_ear)
        return didChangeKeyboard(isHere);
    const xcb_window_t owner = findKeyboardOwner();
    const XWindow* window = _system.find(owner);
    const bool isOurs = window && (window == this || window->findWindowAround() == this);
    if (isOurs && owner != _ear)
        moveKeyboardTo(_ear);
    xcb_flush(_connection);
    didChangeKeyboard(isOurs);
}

void XWindow::didChangeKeyboard(bool hasKeyboard) {
    if (hasKeyboard && _options.kind == WindowKind::Document) {
        _system.windowHasKeyboard(*this);
        if (!_isOnTopWithOther && !_system.isPointerOn(_id)) // called from a taskbar, say, and not just passed
            comeBeforeWindowOnTop();
    }
    const bool hasJustReturned = _system.isAnswerExpected(_returnTime);
    XWindow* owner = hasKeyboard && hasJustReturned ? _system.find(_owner) : nullptr;
    if (owner)
        owner->activate(); // nobody has asked for this one
    if (std::exchange(_hasKeyboard, hasKeyboard) != hasKeyboard)
        _handler.keyboardDidChange(hasKeyboard);
}

// Others hear the keys that nobody here wants as if our window were not there: those below the pointer whose keys we
// keep, or the host.
void XWindow::passKeyOn(const xcb_key_press_event_t& event) const {
    const uint32_t mask =
        (event.response_type & 0x7F) == XCB_KEY_PRESS ? XCB_EVENT_MASK_KEY_PRESS : XCB_EVENT_MASK_KEY_RELEASE;
    xcb_key_press_event_t passed = event;
    if (event.event == _ear && findListener(passed, mask)) {
        xcb_send_event(_connection, false, passed.event, mask, reinterpret_cast<const char*>(&passed));
    } else if (_options.kind == WindowKind::Embedded) {
        passed.event = static_cast<xcb_window_t>(_options.parent);
        passed.child = _id;
        passed.event_x = static_cast<int16_t>(event.event_x + _frame.x);
        passed.event_y = static_cast<int16_t>(event.event_y + _frame.y);
        xcb_send_event(_connection, true, passed.event, mask, reinterpret_cast<const char*>(&passed));
    }
    xcb_flush(_connection);
}

// The innermost window of somebody else's below the pointer that asks for such events.
bool XWindow::findListener(xcb_key_press_event_t& event, uint32_t mask) const {
    bool isFound = false;
    for (xcb_window_t window = _id; window != noWindow;) {
        const XReply<xcb_query_pointer_reply_t> pointer(
            xcb_query_pointer_reply(_connection, xcb_query_pointer(_connection, window), nullptr));
        const XReply<xcb_get_window_attributes_reply_t> attributes(
            xcb_get_window_attributes_reply(_connection, xcb_get_window_attributes(_connection, window), nullptr));
        if (!pointer || !attributes)
            break;
        if ((attributes->all_event_masks & mask) && !_system.find(window)) {
            event.event = window;
            event.event_x = pointer->win_x;
            event.event_y = pointer->win_y;
            isFound = true;
        }
        window = pointer->child;
    }
    return isFound;
}

} // namespace platform
