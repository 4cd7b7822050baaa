#include "Platform/UserInterface/linux/XWindow.h"

#include "Platform/UserInterface/linux/XWindowSystem.h"

#include <cerrno>
#include <xcb/xcb_icccm.h>
#include <xcb/xfixes.h>

namespace platform {

namespace {

constexpr uint32_t ourEvents = XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_BUTTON_PRESS |
                               XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION |
                               XCB_EVENT_MASK_LEAVE_WINDOW | XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE |
                               XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_PROPERTY_CHANGE;
constexpr uint32_t pointerEvents =
    XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION;

// What is seen until something is drawn, and around a window on a screen where nothing else tells it from the others.
constexpr uint32_t groundColor = 0x1C2220;
constexpr uint32_t outlineColor = 0x4C5952;

// In seconds: so long may a desktop take to move a window, or to put its frame around a new one.
constexpr double longestWay = 1;

uint16_t sizeOf(int side) { return static_cast<uint16_t>(std::clamp(side, 1, 32767)); }

// That which the desktop knows: around it there may be a frame of the desktop's.
xcb_window_t findOutermostWindow(XConnection& connection, xcb_window_t window) {
    xcb_window_t outermost = window;
    while (connection.property(outermost, connection.atom("WM_STATE")).type == noAtom) {
        const XReply<xcb_query_tree_reply_t> reply(
            xcb_query_tree_reply(connection, xcb_query_tree(connection, outermost), nullptr));
        if (!reply || reply->parent == noWindow || reply->parent == reply->root)
            break;
        outermost = reply->parent;
    }
    return outermost;
}

} // namespace

XWindow::XWindow(XWindowSystem& system, const WindowOptions& options, WindowHandler& handler)
    : _system(system), _connection(system.connection()), _handler(handler), _options(options),
      _id(xcb_generate_id(_connection)), _pen(xcb_generate_id(_connection)), _frame(options.frame) {
    const bool isEmbedded = options.kind == WindowKind::Embedded;
    const bool isPopUp = options.kind == WindowKind::PopUp;
    const bool isFramed = !isEmbedded && !isPopUp;
    _isManaged = isFramed && system.hasWindowManager();
    _outline = isFramed && !_isManaged ? 1 : 0;
    const xcb_window_t parent = isEmbedded ? static_cast<xcb_window_t>(options.parent) : _connection.root();
    const uint32_t values[] = {groundColor, outlineColor, XCB_GRAVITY_NORTH_WEST, isPopUp, ourEvents};
    xcb_create_window(_connection, XCB_COPY_FROM_PARENT, _id, parent, static_cast<int16_t>(_frame.x - _outline),
                      static_cast<int16_t>(_frame.y - _outline), sizeOf(_frame.width), sizeOf(_frame.height),
                      static_cast<uint16_t>(_outline), XCB_WINDOW_CLASS_INPUT_OUTPUT, _connection.screen().root_visual,
                      XCB_CW_BACK_PIXEL | XCB_CW_BORDER_PIXEL | XCB_CW_BIT_GRAVITY | XCB_CW_OVERRIDE_REDIRECT |
                          XCB_CW_EVENT_MASK,
                      values);
    xcb_create_gc(_connection, _pen, _id, 0, nullptr);
    makePicture();
    setTitle(options.title);

    if (!isEmbedded) {
        const uint32_t protocols[] = {_connection.atom("WM_DELETE_WINDOW")};
        _connection.setProperty(_id, _connection.atom("WM_PROTOCOLS"), XCB_ATOM_ATOM, protocols);
        const uint32_t type[] = {_connection.atom(typeForDesktop())};
        _connection.setProperty(_id, _connection.atom("_NET_WM_WINDOW_TYPE"), XCB_ATOM_ATOM, type);
        if (options.parent) {
            const uint32_t owner[] = {findOutermostWindow(_connection, static_cast<xcb_window_t>(options.parent))};
            _connection.setProperty(_id, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, owner);
        }
        if (isFramed)
            setGroup();
        updateOwner();
        setProgramName();
        writeSizeHints();
    }
    _system.add(*this);
}

XWindow::~XWindow() {
    _system.remove(*this);
    if (_hostWithoutDrops)
        xcb_delete_property(_connection, _hostWithoutDrops, _connection.atom("XdndProxy"));
    xcb_free_gc(_connection, _pen);
    xcb_destroy_window(_connection, _id);
    xcb_flush(_connection);
}

std::string_view XWindow::typeForDesktop() const {
    if (_options.kind == WindowKind::PopUp)
        return "_NET_WM_WINDOW_TYPE_POPUP_MENU";
    if (_options.kind != WindowKind::Floating)
        return "_NET_WM_WINDOW_TYPE_NORMAL";
    return _system.hidesUtilityWindows() ? "_NET_WM_WINDOW_TYPE_DIALOG" : "_NET_WM_WINDOW_TYPE_UTILITY";
}

void XWindow::setGroup() const {
    if (_options.isPanel && _options.kind == WindowKind::Document)
        return;
    xcb_icccm_wm_hints_t hints{};
    xcb_icccm_wm_hints_set_input(&hints, 1);
    xcb_icccm_wm_hints_set_window_group(&hints, _system.windowGroup());
    xcb_icccm_set_wm_hints(_connection, _id, &hints);
    const uint32_t leader[] = {_system.windowGroup()};
    _connection.setProperty(_id, _connection.atom("WM_CLIENT_LEADER"), XCB_ATOM_WINDOW, leader);
}

// Window managers put it aside together with its former owner; Openbox and Xfwm leave it behind the new one.
void XWindow::updateOwner() {
    if (!isSharedByDocuments())
        return;
    const uint32_t owner[] = {_system.floatingWindowsOwner()};
    _connection.setProperty(_id, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, owner);
    if (_isMinimized && !_system.showsEmptyDesktop()) {
        setMinimized(false);
        _returnTime = _system.now();
    }
    if (_isOnScreen && owner[0] != _connection.root())
        askForPlaceAbove(owner[0]);
    xcb_flush(_connection);
}

// Asked to put it above all, Xfwm would give it the keyboard as well. The server itself knows no order between windows
// in frames, so that the window manager is asked by a message.
void XWindow::askForPlaceAbove(xcb_window_t other) const {
    xcb_configure_request_event_t event{};
    event.response_type = XCB_CONFIGURE_REQUEST;
    event.stack_mode = XCB_STACK_MODE_ABOVE;
    event.parent = _connection.root();
    event.window = _id;
    event.sibling = other;
    event.value_mask = XCB_CONFIG_WINDOW_SIBLING | XCB_CONFIG_WINDOW_STACK_MODE;
    _connection.sendToWindowManager(event);
}

// By which task bars know whose window it is.
void XWindow::setProgramName() const {
    std::string names(program_invocation_short_name);
    names += '\0';
    names += program_invocation_short_name;
    names += '\0';
    _connection.setProperty(_id, XCB_ATOM_WM_CLASS, XCB_ATOM_STRING, names);
}

// -- Picture

void XWindow::makePicture() { _picture = Surface::create(sizeOf(_frame.width), sizeOf(_frame.height), false); }

void XWindow::present(std::span<const PixelRect> rects) {
    const size_t mostPixels = xcb_get_maximum_request_length(_connection) - 16;
    for (const PixelRect& asked : rects) {
        const PixelRect rect = asked.intersectedWith(_picture->bounds());
        if (rect.isEmpty())
            continue;
        const int rowsAtOnce = std::max<int>(1, static_cast<int>(mostPixels / rect.width));
        for (int y = 0; y < rect.height; y += rowsAtOnce) {
            const int rows = std::min(rowsAtOnce, rect.height - y);
            _pixels.clear();
            for (int row = 0; row < rows; ++row)
                addPixels(std::as_const(*_picture).row(rect.y + y + row).subspan(rect.x, rect.width));
            xcb_put_image(_connection, XCB_IMAGE_FORMAT_Z_PIXMAP, _id, _pen, static_cast<uint16_t>(rect.width),
                          static_cast<uint16_t>(rows), static_cast<int16_t>(rect.x), static_cast<int16_t>(rect.y + y),
                          0, _connection.screen().root_depth, static_cast<uint32_t>(_pixels.size()), _pixels.data());
        }
    }
    xcb_flush(_connection);
}

// Displays with fewer or more colours than our picture have them in other bits of one, two or four bytes, and each row
// begins at a multiple of four.
void XWindow::addPixels(std::span<const uint32_t> row) {
    const int depth = _connection.screen().root_depth;
    if (depth == 24 || depth == 32) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(row.data());
        _pixels.insert(_pixels.end(), bytes, bytes + row.size_bytes());
        return;
    }
    const int size = depth > 16 ? 4 : depth > 8 ? 2 : 1;
    const xcb_visualtype_t* colors = _connection.colors();
    const auto fit = [](uint32_t part, uint32_t mask) {
        return static_cast<uint32_t>(uint64_t{part & 0xFF} * mask / 0xFF) & mask;
    };
    for (const uint32_t pixel : row) {
        const uint32_t value =
            fit(pixel >> 16, colors->red_mask) | fit(pixel >> 8, colors->green_mask) | fit(pixel, colors->blue_mask);
        const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
        _pixels.insert(_pixels.end(), bytes, bytes + size);
    }
    while (_pixels.size() % 4 != 0)
        _pixels.push_back(0);
}

// -- Place and size

PixelPoint XWindow::origin() const {
    const XReply<xcb_translate_coordinates_reply_t> reply(xcb_translate_coordinates_reply(
        _connection, xcb_translate_coordinates(_connection, _id, _connection.root(), 0, 0), nullptr));
    return reply ? PixelPoint{reply->dst_x, reply->dst_y} : PixelPoint{_frame.x, _frame.y};
}

PixelPoint XWindow::screenOrigin() const {
    return _options.kind == WindowKind::Embedded ? origin() : PixelPoint{_frame.x, _frame.y};
}

// The server's own word comes later, and is no news then.
void XWindow::setFrame(const PixelRect& frame) {
    const uint32_t values[] = {static_cast<uint32_t>(frame.x - _outline), static_cast<uint32_t>(frame.y - _outline),
                               sizeOf(frame.width), sizeOf(frame.height)};
    const xcb_void_cookie_t request = xcb_configure_window(
        _connection, _id,
        XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values);
    if (!frame.hasSizeOf(_frame)) {
        _lastResizing = request.sequence;
        _lastResizingTime = _system.now();
    }
    if (frame.x != _frame.x || frame.y != _frame.y)
        _lastMovingTime = _system.now();
    changeFrame(frame);
    if (_options.kind != WindowKind::Embedded)
        writeSizeHints();
    xcb_flush(_connection);
}

void XWindow::changeFrame(const PixelRect& frame) {
    const PixelRect old = std::exchange(_frame, frame);
    if (!frame.hasSizeOf(old))
        makePicture();
    if (old.x != frame.x || old.y != frame.y)
        _handler.windowDidMove();
    if (!frame.hasSizeOf(old))
        _handler.windowDidResize();
}

void XWindow::fillWithInnerWindow() {
    const XReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(_connection, xcb_query_tree(_connection, _id), nullptr));
    const int count = tree ? xcb_query_tree_children_length(tree.get()) : 0;
    if (count == 0)
        return;
    const xcb_window_t frontWindow = xcb_query_tree_children(tree.get())[count - 1];
    const uint32_t values[] = {0, 0, sizeOf(_frame.width), sizeOf(_frame.height)};
    xcb_configure_window(_connection, frontWindow,
                         XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT,
                         values);
    xcb_flush(_connection);
}

XWindow::PointerUse XWindow::pointerUse() {
    if (_system.isPressedWithin(_id))
        return _system.pointers().isTextShown() ? PointerUse::PressingText : PointerUse::Pressing;
    const XReply<xcb_query_pointer_reply_t> reply(
        xcb_query_pointer_reply(_connection, xcb_query_pointer(_connection, _id), nullptr));
    return reply && reply->child != noWindow ? PointerUse::Over : PointerUse::None;
}

void XWindow::didTellFrame(const xcb_configure_notify_event_t& event, uint32_t requestCount) {
    constexpr uint8_t sentByProgram = 0x80;
    const bool isOutdated = static_cast<int32_t>(requestCount - _lastResizing) < 0;
    if (isOutdated || (_isManaged && !_isOnScreen)) // Metacity puts a hidden one where its title bar was
        return;
    _toldFrame = PixelRect{event.x, event.y, event.width, event.height};
    _toldTime = _system.now();
    _isToldByManager = _isManaged && event.response_type & sentByProgram;
    _isPlaced = _isPlaced || _isToldByManager;
}

// A window manager tells of the places and sizes that a window had on its way to those that it was asked for. KWin
// makes the frame of a new one at the corner of the screen, and says where it belongs before it moves it there.
bool XWindow::takeToldFrame() {
    if (!_toldFrame)
        return true;
    if (_isManaged && !_toldFrame->hasSizeOf(_frame) && _system.isAnswerExpected(_lastResizingTime))
        return false;
    if (!_isPlaced && _system.now() < _toldTime + longestWay)
        return false;
    _isPlaced = true;
    PixelRect frame = *_toldFrame;
    if (_options.kind != WindowKind::Embedded && !_isToldByManager) {
        const PixelPoint corner = origin(); // the event counts from the desktop's frame
        frame.x = corner.x;
        frame.y = corner.y;
    }
    const bool hasMoved = frame.x != _frame.x || frame.y != _frame.y;
    if (_isManaged && hasMoved && _system.now() < _lastMovingTime + longestWay)
        return false;
    _toldFrame.reset();
    changeFrame(frame);
    return true;
}

// A new window gets its frame when it is seen: it will be like that of the others.
PixelRect XWindow::outerFrame() const {
    if (!_isManaged)
        return _frame;
    const XConnection::Property extents =
        _connection.property(_isOnScreen ? _id : _system.findManagedWindow(), _connection.atom("_NET_FRAME_EXTENTS"));
    const std::span<const uint32_t> sides = extents.numbers();
    if (sides.size() < 4)
        return _frame;
    const int left = static_cast<int>(sides[0]), right = static_cast<int>(sides[1]);
    const int top = static_cast<int>(sides[2]), bottom = static_cast<int>(sides[3]);
    return {_frame.x - left, _frame.y - top, _frame.width + left + right, _frame.height + top + bottom};
}

void XWindow::setSizeLimits(PixelPoint smallest, PixelPoint largest) {
    _smallest = smallest;
    _largest = largest;
    writeSizeHints();
}

void XWindow::writeSizeHints() const {
    xcb_size_hints_t hints{};
    xcb_icccm_size_hints_set_position(&hints, 1, _frame.x, _frame.y);
    xcb_icccm_size_hints_set_win_gravity(&hints, XCB_GRAVITY_STATIC); // places are those of the content
    if (!_options.isResizable) {
        xcb_icccm_size_hints_set_min_size(&hints, _frame.width, _frame.height);
        xcb_icccm_size_hints_set_max_size(&hints, _frame.width, _frame.height);
    } else {
        if (_smallest.x > 0 || _smallest.y > 0)
            xcb_icccm_size_hints_set_min_size(&hints, _smallest.x, _smallest.y);
        if (_largest.x > 0 || _largest.y > 0)
            xcb_icccm_size_hints_set_max_size(&hints, _largest.x > 0 ? _largest.x : 32767,
                                              _largest.y > 0 ? _largest.y : 32767);
    }
    xcb_icccm_set_wm_normal_hints(_connection, _id, &hints);
}

void XWindow::setTitle(const std::string& title) {
    _connection.setProperty(_id, _connection.atom("_NET_WM_NAME"), _connection.atom("UTF8_STRING"), title);
    _connection.setProperty(_id, XCB_ATOM_WM_NAME, _connection.atom("UTF8_STRING"), title);
}

// -- Seen or not

void XWindow::show() {
    if (std::exchange(_isVisible, true))
        return;
    if (_options.kind == WindowKind::Document || _options.kind == WindowKind::Floating)
        _system.showLater(_id);
    else
        appear();
}

void XWindow::showAtOnce() {
    show();
    appear();
}

void XWindow::appear() {
    if (!_isVisible || _isOnScreen)
        return;
    _isOnScreen = true;
    _isPlaced = !_isManaged;
    if (_isManaged)
        setFrame(_frame);
    _handler.windowWillAppear();
    xcb_map_window(_connection, _id);
    if (_comesToFront)
        activate();
    xcb_flush(_connection);
}

// Mutter and Metacity show floating windows behind the others at first, whatever they were asked before.
void XWindow::didAppear() {
    if (std::exchange(_comesToFront, false) && _options.kind == WindowKind::Floating)
        raise();
    if (_system.keyboardHeir() == _id)
        takeKeyboard();
    xcb_flush(_connection);
}

void XWindow::hide() {
    takeToldFrame();
    _toldFrame.reset();
    _isVisible = false;
    _isOnScreen = false;
    if (_system.keyboardHeir() == _id)
        _system.setKeyboardHeir(noWindow);
    letPointerGo();
    letKeyboardGo();
    xcb_unmap_window(_connection, _id);
    if (_isManaged)
        tellThatItIsWithdrawn();
    _system.passFloatingWindowsOn();
    xcb_flush(_connection);
}

// A window manager that has not shown the window yet hears of it in no other way.
void XWindow::tellThatItIsWithdrawn() const {
    xcb_unmap_notify_event_t event{};
    event.response_type = XCB_UNMAP_NOTIFY;
    event.event = _connection.root();
    event.window = _id;
    _connection.sendToWindowManager(event);
}

void XWindow::raise() const {
    const uint32_t above[] = {XCB_STACK_MODE_ABOVE};
    xcb_configure_window(_connection, _id, XCB_CONFIG_WINDOW_STACK_MODE, above);
}

void XWindow::bringToFront() {
    raise();
    if (_isOnScreen)
        activate();
    else
        _comesToFront = true;
    xcb_flush(_connection);
}

// Floating windows follow a document at once, not only when it has the keyboard: a panel that is opened meanwhile would
// still belong to the former one, and Xfwm brings that one to the front together with its panel.
void XWindow::activate() const {
    if (!_isManaged)
        return;
    _connection.sendMessage(_connection.root(), _id, _connection.atom("_NET_ACTIVE_WINDOW"),
                            {1, _system.lastEventTime(), 0, 0, 0},
                            XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY);
    if (isDocument())
        _system.documentWasAskedFor(*this);
}

void XWindow::sendToBack() {
    const uint32_t below[] = {XCB_STACK_MODE_BELOW};
    xcb_configure_window(_connection, _id, XCB_CONFIG_WINDOW_STACK_MODE, below);
    xcb_flush(_connection);
}

void XWindow::setMinimized(bool isMinimized) {
    _comesBack = _isMinimized && !isMinimized;
    if (isMinimized)
        _connection.sendMessage(_connection.root(), _id, _connection.atom("WM_CHANGE_STATE"),
                                {XCB_ICCCM_WM_STATE_ICONIC, 0, 0, 0, 0},
                                XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY);
    else if (_isOnScreen)
        xcb_map_window(_connection, _id);
    xcb_flush(_connection);
}

void XWindow::askForState(bool isSet, std::string_view first, std::string_view second) const {
    _connection.sendMessage(_connection.root(), _id, _connection.atom("_NET_WM_STATE"),
                            {isSet, _connection.atom(first), _connection.atom(second), 1, 0},
                            XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY);
    xcb_flush(_connection);
}

void XWindow::setMaximized(bool isMaximized) {
    askForState(isMaximized, "_NET_WM_STATE_MAXIMIZED_VERT", "_NET_WM_STATE_MAXIMIZED_HORZ");
}

void XWindow::didChangeState() {
    const XConnection::Property states = _connection.property(_id, _connection.atom("_NET_WM_STATE"));
    const auto has = [&](std::string_view name) {
        return std::ranges::find(states.numbers(), _connection.atom(name)) != states.numbers().end();
    };
    _isMaximized = has("_NET_WM_STATE_MAXIMIZED_VERT") && has("_NET_WM_STATE_MAXIMIZED_HORZ");
    const bool isMinimized = has("_NET_WM_STATE_HIDDEN");
    // Openbox puts the document aside as well when the user wants one of its floating windows gone.
    if (isMinimized && _options.kind == WindowKind::Document && _system.isPointerOnUsedFloatingWindow() &&
        !_system.showsEmptyDesktop()) {
        _keepingTime = _system.now();
        return setMinimized(false);
    }
    _keepingTime = -1;
    _comesBack = _comesBack && isMinimized;
    if (std::exchange(_isMinimized, isMinimized) == isMinimized)
        return;
    _system.passFloatingWindowsOn();
    updateOwner();
    _handler.windowDidMinimize(isMinimized);
}

// The window manager may take it away only after it was asked to keep it, or to bring it back.
void XWindow::didDisappear() {
    if (_system.isAnswerExpected(_keepingTime))
        setMinimized(false);
    else if (_isMinimized)
        updateOwner();
}

// -- Pointer

void XWindow::usePointer(xcb_cursor_t pointer) {
    const uint32_t values[] = {pointer};
    xcb_change_window_attributes(_connection, _id, XCB_CW_CURSOR, values);
    xcb_flush(_connection);
}

void XWindow::setPointer(PointerShape shape) {
    if (std::exchange(_shape, shape) != shape)
        usePointer(_system.pointers().find(shape));
}

void XWindow::setPointer(const Surface& image, PixelPoint hotSpot) {
    _shape = PointerShape::Hidden;
    usePointer(_system.pointers().make(image, hotSpot));
}

void XWindow::holdPointer() {
    appear();
    const XReply<xcb_grab_pointer_reply_t> reply(
        xcb_grab_pointer_reply(_connection,
                               xcb_grab_pointer(_connection, false, _id, pointerEvents, XCB_GRAB_MODE_ASYNC,
                                                XCB_GRAB_MODE_ASYNC, noWindow, noCursor, XCB_CURRENT_TIME),
                               nullptr));
    if (!reply || reply->status != XCB_GRAB_STATUS_SUCCESS)
        return;
    if (_options.kind == WindowKind::PopUp)
        xcb_grab_keyboard_unchecked(_connection, false, _id, XCB_CURRENT_TIME, XCB_GRAB_MODE_ASYNC,
                                    XCB_GRAB_MODE_ASYNC);
    _system.pointerWasTaken(_id);
}

void XWindow::letPointerGo() {
    if (!holdsPointer())
        return;
    xcb_ungrab_pointer(_connection, XCB_CURRENT_TIME);
    if (_options.kind == WindowKind::PopUp)
        xcb_ungrab_keyboard(_connection, XCB_CURRENT_TIME);
    xcb_flush(_connection);
    _system.pointerWasTaken(noWindow);
}

bool XWindow::holdsPointer() const { return _system.pointerHolder() == _id; }

void XWindow::becomeUntouchable() {
    if (!_connection.hasExtension(xcb_xfixes_id))
        return;
    const xcb_xfixes_region_t nothing = xcb_generate_id(_connection);
    xcb_xfixes_create_region(_connection, nothing, 0, nullptr);
    constexpr uint8_t inputShape = 2;
    xcb_xfixes_set_window_shape_region(_connection, _id, inputShape, 0, 0, nothing);
    xcb_xfixes_destroy_region(_connection, nothing);
}

// -- Keyboard

// Whoever has just let it go may not have heard so yet, as between two text fields.
void XWindow::takeKeyboard() {
    _system.setKeyboardHeir(noWindow);
    if (!_isVisible)
        return;
    appear();
    const xcb_window_t owner = findKeyboardOwner();
    if (owner == _id || (owner != noWindow && owner == _ear))
        return;
    _formerKeyboardOwner = owner;
    // The window manager may have given it to another one since the user's last event here, and that would count.
    if (_isManaged && !isSeen())
        _system.setKeyboardHeir(_id);
    xcb_set_input_focus(_connection, XCB_INPUT_FOCUS_PARENT, _ear ? _ear : _id, XCB_CURRENT_TIME);
    xcb_flush(_connection);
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
    const uint32_t events[] = {XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_FOCUS_CHANGE};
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
        xcb_set_input_focus(_connection, XCB_INPUT_FOCUS_PARENT, _ear, XCB_CURRENT_TIME);
    xcb_flush(_connection);
    didChangeKeyboard(isOurs);
}

void XWindow::didChangeKeyboard(bool hasKeyboard) {
    if (hasKeyboard && isDocument())
        _system.documentHasKeyboard(*this);
    else if (hasKeyboard && _options.kind == WindowKind::Document)
        _system.panelHasKeyboard(*this);
    const bool hasJustReturned = _system.isAnswerExpected(_returnTime);
    XWindow* owner = hasKeyboard && hasJustReturned ? _system.find(_system.floatingWindowsOwner()) : nullptr;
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

void XWindow::acceptDrops(bool areAccepted) {
    const uint32_t version[] = {5};
    if (areAccepted)
        _connection.setProperty(_id, _connection.atom("XdndAware"), XCB_ATOM_ATOM, version);
    else
        xcb_delete_property(_connection, _id, _connection.atom("XdndAware"));
    if (areAccepted && _options.kind == WindowKind::Embedded && !_hostWithoutDrops)
        takeDropsFromHost();
}

// Many programs ask only the outermost window whether it takes drops. One that says nothing leaves them to ours.
void XWindow::takeDropsFromHost() {
    const xcb_window_t host = findOutermostWindow(_connection, static_cast<xcb_window_t>(_options.parent));
    const xcb_atom_t proxy = _connection.atom("XdndProxy");
    for (const xcb_atom_t answer : {_connection.atom("XdndAware"), proxy})
        if (_connection.property(host, answer).type != noAtom)
            return;
    _hostWithoutDrops = host;
    const uint32_t self[] = {_id};
    for (const xcb_window_t window : {host, _id})
        _connection.setProperty(window, proxy, XCB_ATOM_WINDOW, self);
}

} // namespace platform
