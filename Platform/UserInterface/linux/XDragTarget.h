#pragma once

#include "Platform/UserInterface/linux/XTransfers.h"

namespace platform {

class XWindowSystem;

/// Hears of things that are dragged over our windows, and tells the windows.
class XDragTarget {
public:
    XDragTarget(XWindowSystem& system, XTransfers& transfers);

    /// True when the message was about a drag.
    bool handleMessage(const xcb_client_message_event_t& message);

private:
    void enter(const xcb_client_message_event_t& message);
    void move(const xcb_client_message_event_t& message);
    void leave();
    void drop(const xcb_client_message_event_t& message);

    XWindowSystem& _system;
    XConnection& _connection;
    XTransfers& _transfers;
    xcb_window_t _source = noWindow;
    xcb_window_t _target = noWindow;
    Drag _drag;
    uint8_t _answer = NoDragOperation;
};

} // namespace platform
