/*
 * Turns the messages of a drag into calls of the handler of the window below it. An enter message
 * notes source and target, the first move fetches the data, moves ask the handler and report its
 * answer to the source, and a leave or a drop clears all of it. The answer to the latest move
 * decides whether a drop is carried out.
 */
#include "Platform/UserInterface/linux/XDragTarget.h"

#include "Platform/UserInterface/linux/XWindow.h"
#include "Platform/UserInterface/linux/XWindowSystem.h"

namespace platform {

XDragTarget::XDragTarget(XWindowSystem& system, XTransfers& transfers)
    : _system(system), _connection(system.connection()), _transfers(transfers) {}

bool XDragTarget::handleMessage(const xcb_client_message_event_t& message) {
    if (message.type == _connection.atom("XdndEnter"))
        enter(message);
    else if (message.type == _connection.atom("XdndPosition"))
        move(message);
    else if (message.type == _connection.atom("XdndLeave"))
        leave();
    else if (message.type == _connection.atom("XdndDrop"))
        drop(message);
    else
        return false;
    return true;
}

void XDragTarget::enter(const xcb_client_message_event_t& message) {
    // Whatever an earlier drag left behind must not pass for the data of this one.
    leave();
    _source = message.data.data32[0];
    _target = message.window;
}

void XDragTarget::move(const xcb_client_message_event_t& message) {
    XWindow* window = _system.findDropTarget(message.window);
    if (!window || message.data.data32[0] != _source)
        return;
    // Fetching may wait for the other program. An object comes back even when nothing was got, so
    // this happens once in a drag.
    if (!_drag.data)
        _drag.data = _transfers.fetch(_connection.atom("XdndSelection"), message.data.data32[3]);
    const PixelPoint corner = window->origin();
    // x is in the upper half, y in the lower: 0x01900064 is 400, 100. With the window's corner at
    // 300, 50 that leaves 100, 50, still in dots.
    const uint32_t place = message.data.data32[2];
    _drag.position = _connection.scale().toPixels(
        PixelPoint{static_cast<int>(place >> 16) - corner.x, static_cast<int>(place & 0xFFFF) - corner.y});
    _drag.allowedOperations = _system.operationsOffered(_source, message.data.data32[4]);
    // A host's window is larger than ours in it.
    if (window->picture().bounds().contains(_drag.position)) {
        _answer = window->handler().dragDidMove(_drag) & _drag.allowedOperations;
    } else {
        _answer = NoDragOperation;
        window->handler().dragDidLeave();
    }
    // No rectangle: we want to hear of every move.
    _connection.sendMessage(_source, _source, _connection.atom("XdndStatus"),
                            {message.window, _answer ? 3u : 2u, 0, 0, _system.dragActionOf(_answer)});
    xcb_flush(_connection);
}

void XDragTarget::leave() {
    XWindow* window = _system.findDropTarget(std::exchange(_target, noWindow));
    const bool wasOver = _drag.data != nullptr;
    _drag = {};
    _answer = NoDragOperation;
    _source = noWindow;
    // Without data no move has reached the handler, or drop() has already ended the drag for it.
    if (window && wasOver)
        window->handler().dragDidLeave();
}

void XDragTarget::drop(const xcb_client_message_event_t& message) {
    // leave() clears both members, but the closing message still needs them.
    const xcb_window_t source = _source;
    const xcb_window_t target = _target;
    XWindow* window = _system.findDropTarget(target);
    uint8_t operation = NoDragOperation;
    if (window && _drag.data && _answer) {
        _system.userWasHere(message.data.data32[2]);
        operation = window->handler().drop(_drag);
        _drag = {}; // the window knows that it is over
    }
    leave();
    _connection.sendMessage(source, source, _connection.atom("XdndFinished"),
                            {target, operation != NoDragOperation, _system.dragActionOf(operation), 0, 0});
    xcb_flush(_connection);
}

} // namespace platform
