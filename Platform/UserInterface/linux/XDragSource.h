#pragma once

#include "Platform/UserInterface/linux/XTransfers.h"
#include "Platform/UserInterface/linux/XWindow.h"

#include <set>

namespace platform {

/// One drag that begins in a window of ours and may end anywhere.
class XDragSource {
public:
    XDragSource(XWindowSystem& system, XWindow& window, std::vector<xcb_atom_t> types, uint8_t allowedOperations,
                const Surface* image, PixelPoint hotSpot);
    ~XDragSource();

    bool isOver() const { return _isOver; }
    DragOperation result() const { return _result; }
    xcb_window_t source() const { return _source; }
    uint8_t allowedOperations() const { return _allowedOperations; }
    /// Ends the drag when it is that where it began.
    void windowWasClosed(const XWindow& window);
    /// What was dropped already stays with its target.
    void end();

    /// True when the event belongs to the drag.
    bool handleEvent(const xcb_generic_event_t& event);

private:
    /// The image under the pointer hears nothing.
    struct ImageHandler : WindowHandler {
        bool handleInput(const InputEvent&) override { return false; }
    };

    void letWindowGo();
    void askForPointer();
    void follow(PixelPoint position, uint16_t state, xcb_timestamp_t time);
    void move(PixelPoint position, xcb_timestamp_t time);
    void release(xcb_timestamp_t time);
    void drop();
    void enter();
    void sendPosition(xcb_timestamp_t time);
    xcb_window_t findTarget(PixelPoint position) const;
    void tell(std::string_view message, uint32_t second = 0, uint32_t third = 0, uint32_t fourth = 0,
              uint32_t fifth = 0) const;
    bool handleMessage(const xcb_client_message_event_t& message);

    XWindowSystem& _system;
    XConnection& _connection;
    XWindow* _window; ///< null once it is closed
    const xcb_window_t _source;
    ImageHandler _imageHandler;
    std::unique_ptr<XWindow> _image;
    PixelPoint _hotSpot;
    PixelPoint _position;           ///< in dots
    std::vector<xcb_atom_t> _types; ///< of the data; at least three, of which some may be none
    uint8_t _allowedOperations;
    xcb_window_t _target = noWindow;
    std::set<xcb_button_t> _otherButtons; ///< pressed since the drag has begun
    bool _isAnswerAwaited = false;
    bool _hasMovedSince = false;
    bool _isAccepted = false;
    bool _isReleased = false;
    bool _isDropped = false;
    bool _isOver = false;
    xcb_timestamp_t _releaseTime = XCB_CURRENT_TIME;
    double _latestEnd = 0;
    DragOperation _result = NoDragOperation;
};

} // namespace platform
