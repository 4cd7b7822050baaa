/*
 * Runs the source's side of a drag by the XDND protocol, from the held button to the other
 * program's last word. Events enter by `handleEvent`: movements go through `follow` and `move` to
 * `sendPosition`, and letting go leads through `release` to `drop`. The target's answers come to
 * `handleMessage`, which sends on what had to wait for them. `_target`, `_isAnswerAwaited` and
 * `_isAccepted` belong together and start afresh with each new target; `_isOver` marks the end.
 */
#include "Platform/UserInterface/linux/XDragSource.h"

#include "Platform/UserInterface/Painter.h"
#include "Platform/UserInterface/linux/XWindowSystem.h"

namespace platform {

namespace {

constexpr double patience = 3; // seconds that the other program has to take what was dropped
constexpr size_t typesInMessage = 3;

} // namespace

XDragSource::XDragSource(XWindowSystem& system, XWindow& window, std::vector<xcb_atom_t> types,
                         uint8_t allowedOperations, const Surface* image, PixelPoint hotSpot)
    : _system(system), _connection(system.connection()), _window(&window), _source(window.id()), _hotSpot(hotSpot),
      _types(std::move(types)), _allowedOperations(allowedOperations) {
    // The whole list has to be published before the next line fills it up with zeros to at least
    // three, which `enter` reads without looking at the size.
    _connection.setProperty(_source, _connection.atom("XdndTypeList"), XCB_ATOM_ATOM, _types);
    _types.resize(std::max(_types.size(), typesInMessage));
    window.holdPointer();
    if (!image)
        return;
    const PixelPoint pointer = system.pointerPosition();
    const PixelRect frame{pointer.x - hotSpot.x, pointer.y - hotSpot.y, image->width(), image->height()};
    _image = std::make_unique<XWindow>(system, WindowOptions{.kind = WindowKind::PopUp, .frame = frame}, _imageHandler);
    Painter(_image->picture()).draw(*image, image->bounds(), {0, 0, double(image->width()), double(image->height())});
    _image->becomeUntouchable();
    _image->show();
}

XDragSource::~XDragSource() { letWindowGo(); }

void XDragSource::letWindowGo() {
    // The pointer is emptied first, so that a second call, as from the destructor after `end`,
    // does nothing.
    if (XWindow* window = std::exchange(_window, nullptr))
        window->letPointerGo();
}

void XDragSource::windowWasClosed(const XWindow& window) {
    if (&window != _window)
        return;
    // Forgotten before `end`, which would otherwise let the pointer go through a window that is
    // closing.
    _window = nullptr;
    end();
}

void XDragSource::end() {
    // After a drop the target is at work with the data, and is not told that the pointer left.
    if (!_isDropped)
        tell("XdndLeave");
    _isOver = true;
    _image = nullptr;
    letWindowGo();
}

void XDragSource::tell(std::string_view message, uint32_t second, uint32_t third, uint32_t fourth,
                       uint32_t fifth) const {
    if (_target)
        _connection.sendMessage(_target, _target, _connection.atom(message), {_source, second, third, fourth, fifth});
    // Messages only wait in the queue until this. Without a target, this is all that happens.
    xcb_flush(_connection);
}

// The innermost window under the pointer that says it takes drops.
xcb_window_t XDragSource::findTarget(PixelPoint position) const {
    xcb_window_t window = _connection.root();
    // Each round asks which child of the window lies under the point and goes down into it, until
    // one has the property. The root itself is not considered.
    while (true) {
        const XReply<xcb_translate_coordinates_reply_t> reply(xcb_translate_coordinates_reply(
            _connection,
            xcb_translate_coordinates(_connection, _connection.root(), window, static_cast<int16_t>(position.x),
                                      static_cast<int16_t>(position.y)),
            nullptr));
        if (!reply || reply->child == noWindow)
            return noWindow;
        window = reply->child;
        if (_connection.property(window, _connection.atom("XdndAware")).type != noAtom)
            return window;
    }
}

// Other programs answer by the types alone. Where there are more than the message holds, they read the list.
void XDragSource::enter() {
    constexpr uint32_t version = 5;
    // The version stands in the highest byte and the lowest bit says that there are more types:
    // five types give 0x05000001, three give 0x05000000.
    tell("XdndEnter", version << 24 | (_types.size() > typesInMessage), _types[0], _types[1], _types[2]);
}

void XDragSource::sendPosition(xcb_timestamp_t time) {
    // Only one position is under way at a time. Movements until the answer are merely noted, and
    // `handleMessage` then sends the latest place, so a slow target isn't flooded.
    if (_isAnswerAwaited) {
        _hasMovedSince = true;
        return;
    }
    _isAnswerAwaited = _target != noWindow;
    _hasMovedSince = false;
    // x takes the upper 16 bits and y the lower: 300 and 200 give 0x012C00C8. The mask keeps the
    // sign of a negative y out of x.
    tell("XdndPosition", 0, static_cast<uint32_t>(_position.x << 16 | (_position.y & 0xFFFF)), time,
         _system.dragActionOf(_allowedOperations));
}

// Nothing comes any more once the window is out of sight, as on another workspace, and the drag goes on there.
void XDragSource::askForPointer() {
    const XReply<xcb_query_pointer_reply_t> reply(
        xcb_query_pointer_reply(_connection, xcb_query_pointer(_connection, _connection.root()), nullptr));
    if (reply)
        follow({reply->root_x, reply->root_y}, reply->mask, _system.lastEventTime());
}

void XDragSource::follow(PixelPoint position, uint16_t state, xcb_timestamp_t time) {
    if (_isReleased)
        return;
    if (position != _position)
        move(position, time);
    // Also finds out that the button was let go when no event told of it, as after
    // `askForPointer`.
    if (!(state & heldButtons))
        release(time);
}

void XDragSource::move(PixelPoint position, xcb_timestamp_t time) {
    _position = position;
    // Events and targets go by the screen's dots, the image's window by scaled pixels.
    const PixelPoint pointer = _connection.scale().toPixels(position);
    if (_image)
        _image->setFrame(
            {pointer.x - _hotSpot.x, pointer.y - _hotSpot.y, _image->frame().width, _image->frame().height});
    const xcb_window_t target = findTarget(position);
    if (target != _target) {
        // Has to come before the change, since `tell` writes to the present target.
        tell("XdndLeave");
        _target = target;
        _isAnswerAwaited = _isAccepted = false;
        enter();
    }
    sendPosition(time);
}

// The target may still have to hear of the last movement, and to say whether it wants the drop there.
void XDragSource::release(xcb_timestamp_t time) {
    // Kept because the drop may go out only later, from `handleMessage`, and carries the time of
    // the release.
    _releaseTime = time;
    _isReleased = true;
    _latestEnd = _system.now() + patience;
    if (!_isAnswerAwaited)
        drop();
}

void XDragSource::drop() {
    // An accepted drop leaves the drag running until the target reports that it has finished, or
    // patience ends. Without consent it is over at once.
    _isDropped = _isAccepted;
    if (_isDropped)
        return tell("XdndDrop", 0, _releaseTime);
    tell("XdndLeave");
    _isOver = true;
}

bool XDragSource::handleMessage(const xcb_client_message_event_t& message) {
    const uint32_t* values = message.data.data32;
    if (message.type == _connection.atom("XdndStatus")) {
        // A late answer from a window that the pointer has left says nothing about the present
        // one.
        if (values[0] != _target)
            return true;
        _isAnswerAwaited = false;
        _isAccepted = values[1] & 1;
        if (_window)
            _window->setPointer(_isAccepted ? PointerShape::ClosedHand : PointerShape::Forbidden);
        // The answer was for an older place, so a drop waits for one more.
        if (_hasMovedSince)
            sendPosition(_system.lastEventTime());
        else if (_isReleased && !_isDropped)
            drop();
        return true;
    }
    if (message.type == _connection.atom("XdndFinished")) {
        const uint8_t operation = _system.dragOperationOf(values[2]);
        if (values[1] & 1)
            _result = operation ? static_cast<DragOperation>(operation) : CopyDragOperation;
        _isOver = true;
        return true;
    }
    return false;
}

bool XDragSource::handleEvent(const xcb_generic_event_t& event) {
    // The highest bit marks events sent by other programs, as the target's answers are. Left in,
    // they would match no case.
    switch (event.response_type & 0x7F) {
    case XCB_CLIENT_MESSAGE: return handleMessage(reinterpret_cast<const xcb_client_message_event_t&>(event));
    case XCB_MOTION_NOTIFY: {
        const auto& motion = reinterpret_cast<const xcb_motion_notify_event_t&>(event);
        follow({motion.root_x, motion.root_y}, motion.state, motion.time);
        return true;
    }
    case XCB_BUTTON_PRESS: { // by a slip, while the first one is held; a wheel scrolls
        const xcb_button_t button = reinterpret_cast<const xcb_button_press_event_t&>(event).detail;
        if (_isReleased || button > XCB_BUTTON_INDEX_3)
            return false;
        _otherButtons.insert(button);
        return true;
    }
    case XCB_BUTTON_RELEASE: {
        const auto& button = reinterpret_cast<const xcb_button_release_event_t&>(event);
        // A button noted on its press is only crossed out here; one that wasn't noted is that
        // which began the drag. The event's state still shows it as held, so `follow` would not
        // see the release.
        if (!_isReleased && button.detail <= XCB_BUTTON_INDEX_3 && _otherButtons.erase(button.detail) == 0) {
            move({button.root_x, button.root_y}, button.time);
            release(button.time);
        }
        return true;
    }
    case XCB_KEY_PRESS:
        if (_system.isKeyDown(Key::Escape)) {
            tell("XdndLeave");
            _isOver = true;
        }
        return true;
    case 0: // nothing came for a while
        askForPointer();
        // A target that gives no answer, before or after the drop, can't hold up the drag for
        // longer than this.
        if (_isReleased && _system.now() > _latestEnd) {
            if (!_isDropped)
                tell("XdndLeave");
            _isOver = true;
        }
        return false;
    default: return false;
    }
}

} // namespace platform
