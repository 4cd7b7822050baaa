#include "Platform/UserInterface/linux/XWindow.h"

#include "Platform/UserInterface/linux/XWindowSystem.h"

#include <xcb/xcb_icccm.h>
#include <xcb/xfixes.h>

namespace platform {

namespace {

constexpr uint32_t ourEvents = XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_BUTTON_PRESS |
                               XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION |
                               XCB_EVENT_MASK_LEAVE_WINDOW | XCB_EVENT_MASK_KEYMAP_STATE | XCB_EVENT_MASK_KEY_PRESS |
                               XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_FOCUS_CHANGE |
                               XCB_EVENT_MASK_PROPERTY_CHANGE;
constexpr uint32_t pointerEvents =
    XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION;

// What is seen until something is drawn, and around a window on a screen where nothing else tells it from the others.
constexpr uint32_t groundColor = 0x1C2220;
constexpr uint32_t outlineColor = 0x4C5952;

// In seconds: so long may a desktop take to move a window, or to put its frame around a new one.
constexpr double longestWay = 1;

// No longer than a picture, also when its last pixel is seen in part.
uint16_t sizeOf(int side) { return static_cast<uint16_t>(std::clamp(side, 1, 32764)); }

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
      _id(xcb_generate_id(_connection)), _pen(xcb_generate_id(_connection)), _scale(_connection.scale()),
      _frame(_scale.toDots(options.frame)) {
    const bool isEmbedded = options.kind == WindowKind::Embedded;
    const bool isPopUp = options.kind == WindowKind::PopUp;
    const bool isFramed = !isEmbedded && !isPopUp;
    _isManaged = isFramed && system.hasWindowManager();
    _outline = isFramed && !_isManaged ? 1 : 0;
    const xcb_window_t parent = isEmbedded ? static_cast<xcb_window_t>(options.parent) : _connection.root();
    const xcb_screen_t& screen = _connection.screen(); // its colours, as a host's window may have others
    const uint32_t values[] = {groundColor, outlineColor, XCB_GRAVITY_NORTH_WEST,
                               isPopUp,     ourEvents,    screen.default_colormap};
    xcb_create_window(_connection, screen.root_depth, _id, parent, static_cast<int16_t>(_frame.x - _outline),
                      static_cast<int16_t>(_frame.y - _outline), sizeOf(_frame.width), sizeOf(_frame.height),
                      static_cast<uint16_t>(_outline), XCB_WINDOW_CLASS_INPUT_OUTPUT, screen.root_visual,
                      XCB_CW_BACK_PIXEL | XCB_CW_BORDER_PIXEL | XCB_CW_BIT_GRAVITY | XCB_CW_OVERRIDE_REDIRECT |
                          XCB_CW_EVENT_MASK | XCB_CW_COLORMAP,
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
            _owner = owner[0];
            _connection.setProperty(_id, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, owner);
        }
        if (isFramed)
            setHints();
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

// Openbox puts floating windows in front of all others of their group, also when a panel is to come before them.
void XWindow::setHints() const {
    if (_options.parent || (_options.isPanel && _options.kind == WindowKind::Document))
        return;
    xcb_icccm_wm_hints_t hints{};
    xcb_icccm_wm_hints_set_input(&hints, !_refusesKeyboard);
    xcb_icccm_wm_hints_set_window_group(&hints, _system.windowGroup());
    xcb_icccm_set_wm_hints(_connection, _id, &hints);
    const uint32_t leader[] = {_system.windowGroup()};
    _connection.setProperty(_id, _connection.atom("WM_CLIENT_LEADER"), XCB_ATOM_WINDOW, leader);
}

// It belongs to the document that was used last beside it, as KWin would put a new document in front of it; to the
// root, which stands for the group, while none is seen, or a panel was used last: Xfwm and Metacity would bring the
// document in front of that with each click on a floating window. Xfwm shows it only together with its owner, also when
// the user comes back to its workspace.
//
// Window managers put it aside together with its former owner; Openbox and Xfwm leave it behind the new one. KWin
// leaves it behind the former one when a panel is used.
void XWindow::updateOwner() {
    if (!isSharedByDocuments())
        return;
    const XWindow* used = _system.findUsedWindowBehind(*this);
    if (used && !used->isDocument() && _system.endsFullscreenForOthers())
        if (const XWindow* fullscreen = used->findFullscreenDocument())
            used = fullscreen;
    const bool isOwned = used && used->isDocument();
    const xcb_window_t owner = isOwned ? used->_id : _connection.root();
    const bool comesBack = _isMinimized && !_system.showsEmptyDesktop();
    const bool keepsOwner = owner == _owner;
    if (keepsOwner && !comesBack)
        return;
    belongTo(keepsOwner ? _connection.root() : owner); // IceWM, which tells of the owner later, would show that, too
    _owner = owner;
    if (comesBack) {
        if (!_comesBack && _system.losesWindowsOfMinimizedOwner())
            setMinimized(true);
        setMinimized(false);
        _returnTime = _system.now();
    }
    if (_isOnScreen && isOwned)
        askForPlace(XCB_STACK_MODE_ABOVE, owner);
    else if (_isOnScreen && used && _system.hidesUtilityWindows())
        askForPlace(XCB_STACK_MODE_BELOW, used->_id);
    xcb_flush(_connection);
}

void XWindow::belongTo(xcb_window_t owner) {
    _owner = owner;
    _connection.setProperty(_id, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, {&_owner, 1});
}

void XWindow::forgetOwner() {
    if (isSharedByDocuments())
        _owner = noWindow;
}

// Asked to put it above all, Xfwm would give it the keyboard as well. The server itself knows no order between windows
// in frames, so that the window manager is asked by a message.
void XWindow::askForPlace(xcb_stack_mode_t place, xcb_window_t other) const {
    xcb_configure_request_event_t event{};
    event.response_type = XCB_CONFIGURE_REQUEST;
    event.stack_mode = static_cast<uint8_t>(place);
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

void XWindow::makePicture() {
    const PixelRect size = _scale.toPixels(PixelRect{0, 0, sizeOf(_frame.width), sizeOf(_frame.height)});
    _picture = Surface::create(size.width, size.height, false, _scale.dotsPerPixel);
}

void XWindow::present(std::span<const PixelRect> rects) {
    for (const PixelRect& rect : rects)
        draw(_id, _scale.toDots(rect));
    xcb_flush(_connection);
}

// It draws the window by itself as soon as that is seen. We may be at work by then, as after a progress panel was
// opened, and hear nothing.
void XWindow::leavePictureToServer() {
    const PixelRect all = _scale.toDots(_picture->bounds());
    const uint32_t ground[] = {xcb_generate_id(_connection)};
    xcb_create_pixmap(_connection, _connection.screen().root_depth, ground[0], _id, sizeOf(all.width),
                      sizeOf(all.height));
    draw(ground[0], all);
    xcb_change_window_attributes(_connection, _id, XCB_CW_BACK_PIXMAP, ground);
    xcb_free_pixmap(_connection, ground[0]); // the window still has it
    _isPictureLeftToServer = true;
}

void XWindow::didExpose(const PixelRect& rect) {
    if (std::exchange(_isPictureLeftToServer, false))
        xcb_change_window_attributes(_connection, _id, XCB_CW_BACK_PIXEL, &groundColor);
    draw(_id, rect);
    xcb_flush(_connection);
}

void XWindow::draw(xcb_drawable_t target, const PixelRect& asked) {
    const PixelRect rect = asked.intersectedWith(_scale.toDots(_picture->bounds()));
    if (rect.isEmpty())
        return;
    const size_t mostPixels = xcb_get_maximum_request_length(_connection) - 16;
    const int rowsAtOnce = std::max<int>(1, static_cast<int>(mostPixels / rect.width));
    for (int y = 0; y < rect.height; y += rowsAtOnce) {
        const int rows = std::min(rowsAtOnce, rect.height - y);
        _pixels.clear();
        for (int row = 0; row < rows; ++row)
            addPixels(std::as_const(*_picture).row(rect.y + y + row).subspan(rect.x, rect.width));
        xcb_put_image(_connection, XCB_IMAGE_FORMAT_Z_PIXMAP, target, _pen, static_cast<uint16_t>(rect.width),
                      static_cast<uint16_t>(rows), static_cast<int16_t>(rect.x), static_cast<int16_t>(rect.y + y), 0,
                      _connection.screen().root_depth, static_cast<uint32_t>(_pixels.size()), _pixels.data());
    }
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
    return _scale.toPixels(_options.kind == WindowKind::Embedded ? origin() : PixelPoint{_frame.x, _frame.y});
}

// A side that is not to change stays where the user has put it, also between our pixels.
PixelRect XWindow::toDots(const PixelRect& asked) const {
    const PixelRect present = frame();
    const PixelRect dots = _scale.toDots(asked);
    return {asked.x == present.x ? _frame.x : dots.x, asked.y == present.y ? _frame.y : dots.y,
            asked.width == present.width ? _frame.width : dots.width,
            asked.height == present.height ? _frame.height : dots.height};
}

// The server's own word comes later, and is no news then.
void XWindow::setFrame(const PixelRect& asked) {
    const PixelRect frame = toDots(asked);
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

void XWindow::changeFrame(const PixelRect& dots) {
    const PixelRect old = frame();
    _frame = dots;
    const PixelRect now = frame();
    if (!now.hasSizeOf(old))
        makePicture();
    if (old.x != now.x || old.y != now.y)
        _handler.windowDidMove();
    if (!now.hasSizeOf(old))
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
    if (_system.isInnerWindowPressed(_id))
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
    // Nobody has changed a side of fixed length by hand: the desktop may be seconds late, and still obey.
    if (_isManaged && _smallest.x == _largest.x && _largest.x > 0)
        frame.width = _frame.width;
    if (_isManaged && _smallest.y == _largest.y && _largest.y > 0)
        frame.height = _frame.height;
    _toldFrame.reset();
    if (!frame.hasSizeOf(_frame)) {
        _formerFrame = _frame;
        _formerFrameTime = _system.now();
    }
    changeFrame(frame);
    return true;
}

// Xfwm makes the window larger before it says why, and others afterwards.
void XWindow::keepUsualFrame(bool fillsScreen) {
    const bool isLargeAlready = _system.now() < _formerFrameTime + longestWay &&
                                _formerFrame.width * _formerFrame.height < _frame.width * _frame.height;
    if (!fillsScreen)
        _usualFrame.reset();
    else if (!_usualFrame)
        _usualFrame = isLargeAlready ? _formerFrame : _frame;
}

// A new window gets its frame when it is seen: it will be like that of the others.
PixelRect XWindow::outerFrame() const {
    if (!_isManaged)
        return frame();
    const XConnection::Property extents =
        _connection.property(_isOnScreen ? _id : _system.findManagedWindow(), _connection.atom("_NET_FRAME_EXTENTS"));
    const std::span<const uint32_t> sides = extents.numbers();
    if (sides.size() < 4)
        return frame();
    const int left = static_cast<int>(sides[0]), right = static_cast<int>(sides[1]);
    const int top = static_cast<int>(sides[2]), bottom = static_cast<int>(sides[3]);
    return _scale.toPixels(
        PixelRect{_frame.x - left, _frame.y - top, _frame.width + left + right, _frame.height + top + bottom});
}

void XWindow::setSizeLimits(PixelPoint smallest, PixelPoint largest) {
    _smallest = _scale.toDots(smallest);
    _largest = _scale.toDots(largest);
    writeSizeHints();
}

bool XWindow::hasFixedSize() const {
    return !_options.isResizable || (_smallest == _largest && _largest.x > 0 && _largest.y > 0);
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

// What is dragged has the pointer from the server until the button is let go, and needs no more: it would keep the
// pointer from a question of somebody else's in this program, who waits for its answer, and us with him.
void XWindow::holdPointer() {
    appear();
    if (_options.kind != WindowKind::PopUp && _system.isPressedIn(_id))
        return _system.pointerWasTaken(_id);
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
    _system.forgetPress();
    _system.pointerWasTaken(_id);
}

void XWindow::letPointerGo() {
    if (!holdsPointer())
        return;
    xcb_ungrab_pointer(_connection, XCB_CURRENT_TIME);
    if (_options.kind == WindowKind::PopUp)
        xcb_ungrab_keyboard(_connection, XCB_CURRENT_TIME);
    xcb_flush(_connection);
    _system.forgetPress();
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

// -- Drops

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
