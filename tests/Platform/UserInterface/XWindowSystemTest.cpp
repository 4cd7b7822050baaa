/*
 * Runs the X window system against a server of its own and checks what other programs see and what
 * window handlers are told. A test opens windows for a Recorder, lets xdotool, a SlowWindowManager
 * or a Stranger act on them over other connections, and then looks at the recorded events or asks
 * the server. The sides take turns by hand: settle() lets our program answer what has come, work()
 * lets the window manager do what it was asked, and the order of the two is often what a test is
 * about. The helpers wait for the server after their requests, so the other side finds them
 * carried out.
 */
#include "TestDesktop.h"

#include "Platform/Clock.h"
#include "Platform/UserInterface/InnerWindows.h"
#include "Platform/UserInterface/Painter.h"

#include <gtest/gtest.h>

#include <cstring>
#include <xcb/xfixes.h>

using namespace platform;

namespace {

// Keeps what a window is told, for the test to look at afterwards. With isEverythingTaken set to
// false it turns input down, which lets keys go on to a surrounding window. onInput runs inside
// the event, after it was recorded, so a test can block there as a busy program would.
class Recorder : public WindowHandler {
public:
    bool handleInput(const InputEvent& event) override {
        events.push_back(event);
        if (onInput)
            onInput(event);
        return isEverythingTaken;
    }
    void windowDidResize() override { ++resizeCount; }
    void seenWindowsDidChange() override { areOthersSeen = true; }
    void pointerWasLost() override { hasLostPointer = true; }
    // Offers to copy if the source allows it; otherwise the mask leaves 0 and the drop is refused.
    uint8_t dragDidMove(const Drag& drag) override { return drag.allowedOperations & CopyDragOperation; }
    uint8_t drop(const Drag& drag) override {
        dropped = drag.data->text();
        dropPlace = drag.position;
        return CopyDragOperation;
    }

    // Searches from the end, and answers nullptr if there was no such event. The pointer leads
    // into `events`, so it holds only until the next event is recorded or the list is cleared.
    const InputEvent* last(InputEvent::Kind kind) const {
        for (size_t i = events.size(); i-- > 0;)
            if (events[i].kind == kind)
                return &events[i];
        return nullptr;
    }

    std::vector<InputEvent> events;
    std::function<void(const InputEvent&)> onInput;
    std::string dropped;
    PixelPoint dropPlace;
    int resizeCount = 0;
    bool areOthersSeen = false;
    bool hasLostPointer = false;
    bool isEverythingTaken = true;
};

/// Draws no frames, shows new windows behind the others, and does what it is asked only when it gets its turn.
class SlowWindowManager {
public:
    SlowWindowManager() {
        // With this mask the server no longer carries out what other clients ask for top-level
        // windows, showing them or moving them, but sends it here as requests. So nothing happens
        // to them until work() is called. One client at a time may have this mask on the root
        // window.
        const uint32_t events[] = {XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT};
        xcb_change_window_attributes(_connection, _connection.root(), XCB_CW_EVENT_MASK, events);
        tellStart();
    }
    void tellStart() {
        // The sign names the root window itself, which exists as long as the server. Called once
        // more, it looks like a window manager that has started anew.
        const uint32_t sign[] = {_connection.root()};
        _connection.setProperty(_connection.root(), _connection.atom("_NET_SUPPORTING_WM_CHECK"), XCB_ATOM_WINDOW,
                                sign);
        finish();
    }
    // Gives the manager its turn: carries out all requests that have come since the last one and
    // notes what tests ask for later. The round trip at the start brings in what the server has
    // sent so far; the one at the end makes sure that the results are in force when it returns.
    void work() {
        finish();
        while (const XReply<xcb_generic_event_t> event{xcb_poll_for_event(_connection)}) {
            // The highest bit marks events that another client has sent, and is masked out so that
            // those count like the server's own. A request to show the window that is hidden with
            // its owner is passed over, until a message below has freed it.
            if ((event->response_type & 0x7F) == XCB_MAP_REQUEST)
                if (const auto& request = reinterpret_cast<const xcb_map_request_event_t&>(*event);
                    request.window != _windowHiddenWithOwner)
                    showBehindOthers(request.window);
            if ((event->response_type & 0x7F) == XCB_UNMAP_NOTIFY)
                _withdrawnWindow = reinterpret_cast<const xcb_unmap_notify_event_t&>(*event).window;
            // This view is taken of whatever event has come. The conditions below therefore test
            // for a client message first and read the fields after that.
            const auto& message = reinterpret_cast<const xcb_client_message_event_t&>(*event);
            if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE &&
                message.type == _connection.atom("_NET_WM_DESKTOP"))
                moveToWorkspace(message.window, message.data.data32[0]);
            // The first value says who asks, 1 for a program and 2 for the user, and the second
            // one when. Both are kept together for lastAsker and timeOfAsker.
            if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE &&
                message.type == _connection.atom("_NET_ACTIVE_WINDOW"))
                std::tie(_lastAsker, _timeOfAsker) = std::pair(message.data.data32[0], message.data.data32[1]);
            if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE &&
                message.data.data32[1] == _connection.atom("_NET_WM_STATE_DEMANDS_ATTENTION"))
                _callingWindow = message.window;
            // In a request to change a window's state the first value is 0 to take it away and 1
            // to add it, and the second one names the state. So the first can be handed on as the
            // wish to be on top.
            if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE &&
                message.data.data32[1] == _connection.atom("_NET_WM_STATE_ABOVE"))
                setOnTop(message.window, message.data.data32[0]);
            if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE &&
                message.type == _connection.atom("WM_CHANGE_STATE") && message.window == _windowHiddenWithOwner)
                _windowHiddenWithOwner = 0; // it is minimised by itself now
            if ((event->response_type & 0x7F) != XCB_CONFIGURE_REQUEST)
                continue;
            // The mask says which values were asked for. The server fills in the present place and
            // size for those that were not, so a request for a width alone still brings a height
            // that can be used.
            const auto& request = reinterpret_cast<const xcb_configure_request_event_t&>(*event);
            if (request.value_mask & XCB_CONFIG_WINDOW_X)
                move(request.window, request.x, request.y);
            if (request.value_mask & XCB_CONFIG_WINDOW_WIDTH)
                resize(request.window, request.width, request.height);
            // Compared for equality, since a request with a sibling has this bit too and belongs
            // to the next case.
            if (request.value_mask == XCB_CONFIG_WINDOW_STACK_MODE)
                stack(request.window, request.stack_mode);
            if (request.value_mask & XCB_CONFIG_WINDOW_SIBLING)
                putBeside(request.window, request.sibling, request.stack_mode);
        }
        finish();
    }
    uintptr_t frontWindow() { return frontWindows(1).back(); }
    /// That many, the foremost last.
    std::vector<uintptr_t> frontWindows(int count) {
        // The server lists the children of the root window from the bottom to the top, so the last
        // `count` of them are the foremost, in the order in which tests write them down. Hidden
        // windows are in the list too, and there have to be at least `count` windows.
        const XReply<xcb_query_tree_reply_t> tree(
            xcb_query_tree_reply(_connection, xcb_query_tree(_connection, _connection.root()), nullptr));
        const xcb_window_t* end = xcb_query_tree_children(tree.get()) + tree->children_len;
        return {end - count, end};
    }
    void raise(uintptr_t window) {
        // What the manager itself asks for is not sent back to it as a request but done at once.
        // That is how a test moves, resizes or raises a window as the user would with the
        // manager's help.
        stack(static_cast<xcb_window_t>(window), XCB_STACK_MODE_ABOVE);
        finish();
    }
    void setName(std::string_view name) {
        _connection.setProperty(_connection.root(), _connection.atom("_NET_WM_NAME"), _connection.atom("UTF8_STRING"),
                                name);
        finish();
    }
    void moveToWorkspace(uintptr_t window, uint32_t number) {
        const uint32_t workspace[] = {number};
        _connection.setProperty(static_cast<xcb_window_t>(window), _connection.atom("_NET_WM_DESKTOP"),
                                XCB_ATOM_CARDINAL, workspace);
        finish();
    }
    void showWorkspace(uint32_t number) {
        const uint32_t workspace[] = {number};
        _connection.setProperty(_connection.root(), _connection.atom("_NET_CURRENT_DESKTOP"), XCB_ATOM_CARDINAL,
                                workspace);
        finish();
    }
    /// As i3 does: the first two are seen side by side.
    void showWorkspaceOnEachMonitor() {
        // Two corners, 0,0 and 1000,0, one for each of the first two workspaces. Different corners
        // say that they lie beside each other.
        const uint32_t corners[] = {0, 0, 1000, 0};
        _connection.setProperty(_connection.root(), _connection.atom("_NET_DESKTOP_VIEWPORT"), XCB_ATOM_CARDINAL,
                                corners);
        finish();
    }
    /// For a window to be used: 1 for a program, 2 for the user.
    uint32_t lastAsker() const { return _lastAsker; }
    uint32_t timeOfAsker() const { return _timeOfAsker; }
    // Sets the asker back to 0, so that a 0 later on means that nobody has asked since.
    uint32_t takeLastAsker() { return std::exchange(_lastAsker, 0); }
    /// The last one that wants the user to look at it.
    uintptr_t callingWindow() const { return _callingWindow; }
    void tellUsedWindow(uint32_t window) {
        _connection.setProperty(_connection.root(), _connection.atom("_NET_ACTIVE_WINDOW"), XCB_ATOM_WINDOW,
                                {&window, 1});
        finish();
    }
    void setFullscreen(uintptr_t window, bool isFullscreen) {
        // Without fullscreen another state takes its place, so the property still holds something.
        // Tests use this also to say that a window is no longer hidden.
        const uint32_t state[] = {
            _connection.atom(isFullscreen ? "_NET_WM_STATE_FULLSCREEN" : "_NET_WM_STATE_FOCUSED")};
        _connection.setProperty(static_cast<xcb_window_t>(window), _connection.atom("_NET_WM_STATE"), XCB_ATOM_ATOM,
                                state);
        finish();
    }
    void setOnTop(uintptr_t window, bool isOnTop) {
        const uint32_t states[] = {_connection.atom("_NET_WM_STATE_ABOVE")};
        // Not on top means an empty list, which is what the tests look for when they ask whether a
        // window has any state.
        _connection.setProperty(static_cast<xcb_window_t>(window), _connection.atom("_NET_WM_STATE"), XCB_ATOM_ATOM,
                                std::span(states).first(isOnTop ? 1 : 0));
        finish();
    }
    uintptr_t withdrawnWindow() const { return _withdrawnWindow; }
    /// Xfwm takes it for raised already, and does not raise it when it is asked to.
    uintptr_t lastPutAboveAnother() const { return _lastPutAboveAnother; }
    void resize(uintptr_t window, uint32_t width, uint32_t height) {
        const uint32_t size[] = {width, height};
        xcb_configure_window(_connection, static_cast<xcb_window_t>(window),
                             XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, size);
        finish();
    }
    void move(uintptr_t window, int x, int y) {
        const uint32_t corner[] = {static_cast<uint32_t>(x), static_cast<uint32_t>(y)};
        xcb_configure_window(_connection, static_cast<xcb_window_t>(window), XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y,
                             corner);
        finish();
    }
    uint32_t readPixel(uintptr_t window, int16_t x, int16_t y) {
        const XReply<xcb_get_image_reply_t> image(
            xcb_get_image_reply(_connection,
                                xcb_get_image(_connection, XCB_IMAGE_FORMAT_Z_PIXMAP, static_cast<xcb_window_t>(window),
                                              x, y, 1, 1, 0xFFFFFF),
                                nullptr));
        uint32_t pixel = 0;
        // Only three bytes of the pixel are color. If the server gives no image the answer is 0,
        // the same as for black.
        if (image)
            std::memcpy(&pixel, xcb_get_image_data(image.get()), sizeof pixel);
        return pixel & 0xFFFFFF;
    }
    PixelPoint placeOf(uintptr_t window) {
        // The place is that within the parent, so it is a place on the screen only for a window
        // that was not put into a frame.
        const XReply<xcb_get_geometry_reply_t> reply(xcb_get_geometry_reply(
            _connection, xcb_get_geometry(_connection, static_cast<xcb_window_t>(window)), nullptr));
        return reply ? PixelPoint{reply->x, reply->y} : PixelPoint{};
    }
    /// At the corner of the screen, with a title bar of 41 pixels. Answers the frame.
    uintptr_t putIntoFrame(uintptr_t window, uint16_t width, uint16_t height) {
        const xcb_window_t frame = xcb_generate_id(_connection);
        xcb_create_window(_connection, XCB_COPY_FROM_PARENT, frame, _connection.root(), 0, 0, width, height, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
        xcb_map_window(_connection, frame);
        // Putting the window into the frame happens first, since its place is then counted from
        // the frame's corner: 0,41 is directly below the title bar. The window stays shown or
        // hidden as it was.
        xcb_reparent_window(_connection, static_cast<xcb_window_t>(window), frame, 0, 0);
        move(window, 0, 41);
        return frame;
    }
    void tellMinimized(uintptr_t window) {
        const uint32_t state[] = {_connection.atom("_NET_WM_STATE_HIDDEN")};
        _connection.setProperty(static_cast<xcb_window_t>(window), _connection.atom("_NET_WM_STATE"), XCB_ATOM_ATOM,
                                state);
        finish();
    }
    void takeAway(uintptr_t window) {
        xcb_unmap_window(_connection, static_cast<xcb_window_t>(window));
        finish();
    }
    void minimize(uintptr_t window) {
        // The state is written before the window is taken away, so the program can tell a
        // minimised window from one that has merely vanished.
        tellMinimized(window);
        takeAway(window);
        finish(); // the program hears of it before it settles
    }
    /// As Marco does, which doesn't take it for minimised, and shows it only together with its owner.
    void minimizeWithOwner(uintptr_t window, uintptr_t owner) {
        // Noted before anything is hidden. From then on work() passes over requests to show this
        // window until the program has asked to minimise it by itself, which is the only way back
        // that this manager offers.
        _windowHiddenWithOwner = window;
        minimize(owner);
        minimize(window);
    }
    bool shows(uintptr_t window) {
        const XReply<xcb_get_window_attributes_reply_t> reply(xcb_get_window_attributes_reply(
            _connection, xcb_get_window_attributes(_connection, static_cast<xcb_window_t>(window)), nullptr));
        // Viewable is more than shown: all windows around it have to be shown as well.
        return reply && reply->map_state == XCB_MAP_STATE_VIEWABLE;
    }
    void tellFrame(uintptr_t handle, const PixelRect& frame) {
        const auto window = static_cast<xcb_window_t>(handle);
        // Window managers tell a program its place on the screen with such a made-up event,
        // because a window within a frame learns only its place in that frame from the server. The
        // real window is not changed by this, so a test can also tell something outdated.
        xcb_configure_notify_event_t event{};
        event.response_type = XCB_CONFIGURE_NOTIFY;
        event.event = event.window = window;
        event.x = static_cast<int16_t>(frame.x);
        event.y = static_cast<int16_t>(frame.y);
        event.width = static_cast<uint16_t>(frame.width);
        event.height = static_cast<uint16_t>(frame.height);
        // An event that is sent takes 32 bytes, and the structure is shorter; the rest is filled
        // with zeros.
        char message[32] = {};
        std::memcpy(message, &event, sizeof event);
        xcb_send_event(_connection, false, window, XCB_EVENT_MASK_STRUCTURE_NOTIFY, message);
        finish();
    }

private:
    void finish() {
        // The server works off the requests of a connection in order. When it answers this
        // question, whose content nobody needs, all requests before it are done and the events
        // they caused for this connection have arrived.
        const XReply<xcb_get_input_focus_reply_t> reply(
            xcb_get_input_focus_reply(_connection, xcb_get_input_focus(_connection), nullptr));
    }
    void showBehindOthers(xcb_window_t window) {
        stack(window, XCB_STACK_MODE_BELOW);
        xcb_map_window(_connection, window);
    }
    void stack(xcb_window_t window, uint32_t mode) {
        xcb_configure_window(_connection, window, XCB_CONFIG_WINDOW_STACK_MODE, &mode);
    }
    void putBeside(xcb_window_t window, xcb_window_t sibling, uint32_t mode) {
        const uint32_t place[] = {sibling, mode};
        xcb_configure_window(_connection, window, XCB_CONFIG_WINDOW_SIBLING | XCB_CONFIG_WINDOW_STACK_MODE, place);
        // Noted only for `above`, since that is the request that lastPutAboveAnother is about.
        if (mode == XCB_STACK_MODE_ABOVE)
            _lastPutAboveAnother = window;
    }

    XConnection _connection;
    uintptr_t _withdrawnWindow = 0;
    uintptr_t _lastPutAboveAnother = 0;
    uintptr_t _windowHiddenWithOwner = 0;
    uint32_t _lastAsker = 0;
    uint32_t _timeOfAsker = 0;
    uintptr_t _callingWindow = 0;
};

/// A window of another program, and what it is told.
class Stranger {
public:
    // It has a connection of its own, so the server treats it as a different program, and the
    // window goes when that connection closes. The round trip makes the window known before others
    // refer to its number.
    explicit Stranger(const PixelRect& frame) : id(xcb_generate_id(connection)) {
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, id, connection.root(), static_cast<int16_t>(frame.x),
                          static_cast<int16_t>(frame.y), static_cast<uint16_t>(frame.width),
                          static_cast<uint16_t>(frame.height), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
                          0, nullptr);
        xcb_map_window(connection, id);
        finish();
    }
    void finish() {
        const XReply<xcb_get_input_focus_reply_t> reply(
            xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
    }
    /// As toolkits do it, which name their pointers.
    void showTextPointer() {
        // The server's cursor font holds each shape at an even place and its mask right after it,
        // hence xterm and xterm + 1. The name is given through XFIXES, whose version a client has
        // to ask for before it uses the extension.
        const xcb_font_t font = xcb_generate_id(connection);
        xcb_open_font(connection, font, 6, "cursor");
        const uint32_t pointer[] = {xcb_generate_id(connection)};
        constexpr uint16_t xterm = 152;
        xcb_create_glyph_cursor(connection, pointer[0], font, font, xterm, xterm + 1, 0, 0, 0, 0, 0, 0);
        xcb_xfixes_query_version(connection, 5, 0);
        xcb_xfixes_set_cursor_name(connection, pointer[0], 5, "xterm");
        xcb_change_window_attributes(connection, id, XCB_CW_CURSOR, pointer);
        finish();
    }
    void takeDrops() {
        const uint32_t version[] = {5};
        connection.setProperty(id, connection.atom("XdndAware"), XCB_ATOM_ATOM, version);
        finish();
    }
    void takeKeyboard() {
        xcb_set_input_focus(connection, XCB_INPUT_FOCUS_PARENT, id, XCB_CURRENT_TIME);
        finish();
    }
    bool canTakePointer() {
        // The server lets one client at a time hold the pointer, so success shows that nobody else
        // holds it. It is let go at once, and the question leaves nothing behind for the rest of
        // the test.
        const XReply<xcb_grab_pointer_reply_t> reply(xcb_grab_pointer_reply(
            connection,
            xcb_grab_pointer(connection, false, id, XCB_EVENT_MASK_BUTTON_PRESS, XCB_GRAB_MODE_ASYNC,
                             XCB_GRAB_MODE_ASYNC, XCB_NONE, XCB_NONE, XCB_CURRENT_TIME),
            nullptr));
        xcb_ungrab_pointer(connection, XCB_CURRENT_TIME);
        finish();
        return reply && reply->status == XCB_GRAB_STATUS_SUCCESS;
    }
    void tell(xcb_window_t receiver, std::string_view message, const uint32_t (&values)[5]) {
        connection.sendMessage(receiver, id, connection.atom(message), values);
        finish();
    }
    /// The last message with that name.
    std::vector<uint32_t> heard(std::string_view name) {
        finish();
        std::vector<uint32_t> values;
        // Reads all events that are waiting and drops those with other names. Whoever waits for
        // two messages must therefore look for them one after the other. Without a match the list
        // stays empty.
        while (const XReply<xcb_generic_event_t> event{xcb_poll_for_event(connection)}) {
            const auto& message = reinterpret_cast<const xcb_client_message_event_t&>(*event);
            if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE && message.type == connection.atom(name))
                values.assign(message.data.data32, message.data.data32 + 5);
        }
        return values;
    }
    /// Since the last call.
    int countKeys() {
        finish();
        int count = 0;
        // Throws other events away as it goes, so a call before the interesting part sets the
        // count back to zero.
        while (const XReply<xcb_generic_event_t> event{xcb_poll_for_event(connection)})
            count += (event->response_type & 0x7F) == XCB_KEY_PRESS ? 1 : 0;
        return count;
    }
    std::vector<uint32_t> property(uintptr_t window, std::string_view name) {
        const XConnection::Property found =
            connection.property(static_cast<xcb_window_t>(window), connection.atom(name));
        return {found.numbers().begin(), found.numbers().end()};
    }

    XConnection connection;
    const xcb_window_t id;
};

class XWindowSystemTest : public testing::Test {
protected:
    // Subclasses may choose a larger screen here. The server runs already when the fixture is
    // built, and SetUp stops the test if our connection to it has failed.
    explicit XWindowSystemTest(const std::string& screen = "1280x800x24") : desktop(screen) {}

    void SetUp() override { ASSERT_TRUE(desktop.isOpen()); }

    std::unique_ptr<Window> open(const PixelRect& frame, Recorder& handler, uintptr_t parent = 0) {
        // A parent makes it an embedded window, otherwise it is a document. The handler is kept by
        // reference and has to outlive the window. With a SlowWindowManager a document isn't seen
        // yet when this returns: the request to show it waits for work().
        std::unique_ptr<Window> window =
            desktop.system->createWindow({.kind = parent ? WindowKind::Embedded : WindowKind::Document,
                                          .frame = frame,
                                          .title = "Song",
                                          .parent = parent},
                                         handler);
        window->show();
        desktop.settle();
        return window;
    }

    // Our events are worked off while xdotool runs and after it, so when this returns the handlers
    // have heard of everything the hand did.
    void hand(std::vector<std::string> arguments) { desktop.run("xdotool", std::move(arguments)); }

    static constexpr const char* deadAcute = "48"; // of American keyboards with accents

    TestDesktop desktop;
    Recorder handler;
};

TEST_F(XWindowSystemTest, ShowsItsPictureAndHearsThePointer) {
    const auto window = open({100, 50, 200, 120}, handler);
    window->picture().clear(0xFF204060);
    Painter(window->picture()).fill({10, 10, 5, 5}, 0xFFFF0000);
    window->present({{PixelRect{0, 0, 200, 120}}});
    // Reads one pixel of the whole screen at 112,62. That is 12,12 in a window at 100,50, and so
    // inside the red square from 10 to 14.
    const std::string pixels =
        desktop.run("import", {"-window", "root", "-crop", "1x1+112+62", "-depth", "8", "rgb:-"});
    // The length is given because the text holds zero bytes, at which it would end otherwise.
    EXPECT_EQ(pixels, std::string("\xFF\0\0", 3));

    hand({"mousemove", "112", "62", "click", "--repeat", "2", "--delay", "50", "1"});
    const InputEvent* press = handler.last(InputEvent::Kind::ButtonDown);
    ASSERT_TRUE(press);
    EXPECT_EQ(press->position, (PixelPoint{12, 12}));
    EXPECT_EQ(press->clickCount, 2);
    // X has no wheel, only buttons: 4 turns it up and 5 down, which becomes -1 here. Button 3 is
    // the right one.
    hand({"click", "5"});
    EXPECT_EQ(handler.last(InputEvent::Kind::Wheel)->wheelSteps, -1);
    hand({"click", "3"});
    EXPECT_EQ(handler.last(InputEvent::Kind::ButtonDown)->button, PointerButton::Right);
}

TEST_F(XWindowSystemTest, TellsKeysAndWhatTheyType) {
    const auto window = open({0, 0, 100, 100}, handler);
    window->takeKeyboard();
    desktop.settle();
    // Control does not change the text: Ctrl+Z still types "z", and not a control character. Keys
    // that move or delete have no text, while Return and Tab do. With Shift the key stays that of
    // the letter, and only the text becomes a capital.
    const struct {
        const char* name;
        Key key;
        std::u16string text;
        uint8_t modifiers;
    } rows[] = {
        {"a", Key::A, u"a", 0},
        {"shift+b", static_cast<Key>('B'), u"B", ShiftModifier},
        {"ctrl+z", Key::Z, u"z", ControlModifier},
        {"Return", Key::Enter, u"\r", 0},
        {"Delete", Key::Delete, u"", 0},
        {"F5", static_cast<Key>(116), u"", 0},
        {"Left", Key::Left, u"", 0},
        {"shift+Tab", Key::Tab, u"\t", ShiftModifier},
    };
    for (const auto& row : rows) {
        hand({"key", row.name});
        const InputEvent* event = handler.last(InputEvent::Kind::KeyDown);
        ASSERT_TRUE(event) << row.name;
        EXPECT_EQ(event->key, row.key) << row.name;
        EXPECT_EQ(event->text, row.text) << row.name;
        EXPECT_EQ(event->modifiers, row.modifiers) << row.name;
    }
}

TEST_F(XWindowSystemTest, TellsOfAKeyThatIsLetGoWhatItsPressHasTyped) {
    const auto window = open({0, 0, 100, 100}, handler);
    desktop.run("setxkbmap", {"us", "intl"});
    window->takeKeyboard();
    desktop.settle();
    // The same key alone, with Shift let go before it, and after an accent, and then another key.
    // At the release the keyboard's state is no longer that of the press, so the text can't be
    // worked out from the state then: it has to be remembered from the press.
    const std::vector<std::string> ways[] = {
        {"key", "38"},
        {"keydown", "shift", "keydown", "38", "keyup", "shift", "keyup", "38"},
        {"key", deadAcute, "key", "38"},
        {"key", "65"},
    };
    for (const std::vector<std::string>& way : ways) {
        hand(way);
        const InputEvent* press = handler.last(InputEvent::Kind::KeyDown);
        const InputEvent* release = handler.last(InputEvent::Kind::KeyUp);
        ASSERT_TRUE(press && release);
        EXPECT_FALSE(release->text.empty());
        EXPECT_EQ(release->text, press->text);
        EXPECT_EQ(release->key, press->key);
    }
    // 0.9 seconds are long enough for the key to repeat itself. The last repeat comes without
    // Shift and types "a", while the release still belongs to the first press and says "A".
    hand({"keydown", "shift", "keydown", "38", "keyup", "shift", "sleep", "0.9", "keyup", "38"});
    EXPECT_EQ(handler.last(InputEvent::Kind::KeyDown)->text, u"a") << "it repeats itself without Shift";
    EXPECT_EQ(handler.last(InputEvent::Kind::KeyUp)->text, u"A");
}

TEST_F(XWindowSystemTest, KnowsTheFiveOfTheKeypadWithShift) {
    const auto window = open({0, 0, 100, 100}, handler);
    window->takeKeyboard();
    desktop.settle();
    // Num_Lock is pressed at the end of each turn, so the first one runs without it and the second
    // one with it. Shift turns the meaning of the keypad around, yet both turns must give the same
    // key.
    for (const char* lock : {"off", "on"}) {
        hand({"key", "shift+84"});
        const InputEvent* event = handler.last(InputEvent::Kind::KeyDown);
        ASSERT_TRUE(event) << lock;
        EXPECT_EQ(event->key, Key::Keypad5) << lock;
        EXPECT_TRUE(event->isKeypad) << lock;
        EXPECT_TRUE(event->modifiers & ShiftModifier) << lock;
        hand({"key", "Num_Lock"});
    }
}

TEST_F(XWindowSystemTest, PutsAccentsOnTheLettersThatFollow) {
    const auto window = open({0, 0, 50, 50}, handler);
    window->takeKeyboard();
    // Accent and letter become one character where there is one. After a space the accent stands
    // alone. The Cyrillic letter has no such character with this accent, so an accent that
    // combines follows it, and the text has two units.
    const struct {
        const char* letter;
        std::u16string text;
    } rows[] = {{"e", u"\u00E9"}, {"space", u"'"}, {"Cyrillic_ie", u"\u0435\u0301"}};
    for (const auto& [letter, text] : rows) {
        // The hand puts these keys on the keyboard for a moment only: on a busy machine they may be read too late.
        const InputEvent* event = nullptr;
        for (int attempt = 0; attempt < 10 && !(event && event->text == text); ++attempt) {
            hand({"key", "dead_acute"});
            hand({"key", letter});
            event = handler.last(InputEvent::Kind::KeyDown);
        }
        ASSERT_TRUE(event) << letter;
        EXPECT_EQ(event->text, text) << letter;
    }
}

TEST_F(XWindowSystemTest, PutsTheAccentsOfTheUsersLanguageOnLetters) {
    constexpr const char* keyOfC = "54";
    // The same two keys, accent and c, give a cedilla for Brazil and an acute for Poland. A locale
    // that doesn't exist must do as Poland does and still put an accent on the letter.
    const struct {
        const char* locale;
        std::u16string text;
    } rows[] = {{"pt_BR.UTF-8", u"\u00E7"}, {"pl_PL.UTF-8", u"\u0107"}, {"of_NOBODY", u"\u0107"}};
    for (const auto& [locale, text] : rows) {
        setenv("LC_ALL", locale, 1);
        // The locale is set before the new window system is made, which is to go by it. The new
        // connection is there before the old one is closed; otherwise the server, started with
        // -terminate, would end between the two.
        desktop.system = std::make_unique<XWindowSystem>();
        desktop.run("setxkbmap", {"us", "intl"});
        const auto window = open({0, 0, 50, 50}, handler);
        window->takeKeyboard();
        desktop.settle();
        hand({"key", deadAcute});
        hand({"key", keyOfC});
        const InputEvent* event = handler.last(InputEvent::Kind::KeyDown);
        ASSERT_TRUE(event) << locale;
        EXPECT_EQ(event->text, text) << locale;
    }
    // The variable belongs to the whole process, and later tests would run with the last locale.
    unsetenv("LC_ALL");
}

TEST_F(XWindowSystemTest, TypesAnAccentBeforeALetterThatTakesNone) {
    const auto window = open({0, 0, 50, 50}, handler);
    desktop.run("setxkbmap", {"us", "intl"});
    window->takeKeyboard();
    desktop.settle();
    // A letter that takes no accent gets it as a character of its own before it, so one event
    // types two. Return and a shortcut with Control drop the accent: nobody wants an apostrophe in
    // front of a command.
    const std::pair<const char*, std::u16string> rows[] = {{"28", u"'t"}, {"36", u"\r"}, {"ctrl+28", u"t"}};
    for (const auto& [key, text] : rows) {
        hand({"key", deadAcute});
        hand({"key", key});
        const InputEvent* event = handler.last(InputEvent::Kind::KeyDown);
        ASSERT_TRUE(event) << key;
        EXPECT_EQ(event->text, text) << key;
    }
}

TEST_F(XWindowSystemTest, TakesAnAccentBackThatIsStillToGetItsLetter) {
    Recorder innerHandler;
    const auto host = open({0, 0, 300, 300}, handler);
    const auto editor = open({20, 20, 100, 100}, innerHandler, host->handle());
    desktop.run("setxkbmap", {"us", "intl"});
    host->takeKeyboard();
    desktop.settle();
    // The pointer is over the editor, so the inner handler is the one that hears of the accent
    // while the host has the keyboard.
    hand({"mousemove", "50", "50", "key", deadAcute});
    ASSERT_TRUE(innerHandler.last(InputEvent::Kind::KeyDown));
    innerHandler.events.clear();
    // From now on the editor turns keys down. A Backspace that was passed to it would also reach
    // the host, so the two checks below together show that the first one was used up by the
    // waiting accent.
    innerHandler.isEverythingTaken = false;
    hand({"key", "BackSpace"});
    EXPECT_EQ(innerHandler.last(InputEvent::Kind::KeyDown), nullptr);
    EXPECT_EQ(handler.last(InputEvent::Kind::KeyDown), nullptr) << "the host would delete what is selected";
    // No accent waits any more, so the second Backspace goes the usual way.
    hand({"key", "BackSpace"});
    ASSERT_TRUE(innerHandler.last(InputEvent::Kind::KeyDown));
    EXPECT_EQ(innerHandler.last(InputEvent::Kind::KeyDown)->key, Key::Backspace) << "which deletes a letter";
}

TEST_F(XWindowSystemTest, TakesAKeyForPressedAnewThatWasLetGoInAnotherProgram) {
    const auto window = open({0, 0, 100, 100}, handler);
    Stranger otherProgram({200, 0, 100, 100});
    window->takeKeyboard();
    hand({"keydown", "Return"});
    ASSERT_TRUE(handler.last(InputEvent::Kind::KeyDown));
    // The release goes to the other program, so our window never hears of it. When Return comes
    // again, the program must not conclude from the earlier press that the key was held all the
    // time.
    otherProgram.takeKeyboard();
    hand({"keyup", "Return"});
    window->takeKeyboard();
    desktop.settle();
    handler.events.clear();
    hand({"key", "Return"});
    ASSERT_TRUE(handler.last(InputEvent::Kind::KeyDown));
    EXPECT_FALSE(handler.last(InputEvent::Kind::KeyDown)->isRepeat);
}

TEST_F(XWindowSystemTest, GivesKeysThatNobodyWantsToTheSurroundingWindow) {
    Recorder innerHandler;
    const auto host = open({0, 0, 300, 300}, handler);
    const auto editor = open({20, 20, 100, 100}, innerHandler, host->handle());
    host->takeKeyboard();
    // The host has the keyboard, but the pointer is over the editor, which is therefore asked
    // first. As it takes the "a", the host hears nothing; the "b" that it turns down goes on to
    // the host.
    hand({"mousemove", "50", "50", "key", "a"});
    EXPECT_EQ(handler.last(InputEvent::Kind::KeyDown), nullptr);
    innerHandler.isEverythingTaken = false;
    hand({"key", "b"});
    ASSERT_TRUE(handler.last(InputEvent::Kind::KeyDown));
    EXPECT_EQ(handler.last(InputEvent::Kind::KeyDown)->text, u"b");
}

TEST_F(XWindowSystemTest, TakesTheKeyboardAgainThatItHasJustLetGo) {
    Recorder innerHandler;
    const auto host = open({0, 0, 300, 300}, handler);
    const auto editor = open({20, 20, 100, 100}, innerHandler, host->handle());
    host->takeKeyboard();
    editor->takeKeyboard();
    desktop.settle();
    ASSERT_TRUE(editor->hasKeyboard());
    // Both calls come before any event was worked off. The news that the keyboard has gone, which
    // arrives later, must not undo the second call.
    editor->letKeyboardGo();
    editor->takeKeyboard();
    desktop.settle();
    EXPECT_TRUE(editor->hasKeyboard());
}

// Their toolkits ask for all keys, and use few of them.
TEST_F(XWindowSystemTest, KeepsKeysFromSomebodyElsesWindowUntilThatTakesTheKeyboard) {
    Recorder innerHandler;
    const auto window = open({0, 0, 300, 300}, handler);
    const auto editor = open({0, 0, 100, 100}, innerHandler, window->handle());
    Stranger effect({0, 0, 100, 100});
    const uint32_t keys[] = {XCB_EVENT_MASK_KEY_PRESS};
    xcb_change_window_attributes(effect.connection, effect.id, XCB_CW_EVENT_MASK, keys);
    // The effect's window now lies inside our editor and covers it. The pointer at 50,50 is above
    // it, so the server gives keys to the effect although our window has the keyboard.
    xcb_reparent_window(effect.connection, effect.id, static_cast<xcb_window_t>(editor->handle()), 0, 0);
    effect.finish();
    const auto isHeard = [&](const char* key) {
        handler.events.clear();
        hand({"mousemove", "50", "50", "key", key});
        const InputEvent* event = handler.last(InputEvent::Kind::KeyDown);
        // The keys are single letters, so the name given to xdotool is also the text to expect.
        // The events are cleared first, and a key from an earlier call can't count.
        return event && event->text == std::u16string(1, static_cast<char16_t>(*key));
    };
    const auto giveKeyboardTo = [&](uintptr_t id) { // as window managers do, and effects with text fields
        xcb_set_input_focus(effect.connection, XCB_INPUT_FOCUS_PARENT, static_cast<xcb_window_t>(id), XCB_CURRENT_TIME);
        effect.finish();
        desktop.settle();
    };
    window->takeKeyboard();
    desktop.settle();
    EXPECT_FALSE(isHeard("a"));
    // From here on the editor catches the keys before the effect gets them, as long as the
    // keyboard has not been given to the effect itself.
    dynamic_cast<WindowAroundOthers&>(*editor).keepKeys();
    EXPECT_TRUE(isHeard("b"));
    giveKeyboardTo(effect.id);
    EXPECT_FALSE(window->hasKeyboard());
    EXPECT_FALSE(isHeard("c"));
    window->takeKeyboard();
    EXPECT_TRUE(isHeard("d"));
    // The keyboard comes back in two ways, to the outer window and to the editor inside it. Either
    // way the outer window must count as the one that has it.
    for (const Window* given : {window.get(), editor.get()}) {
        giveKeyboardTo(effect.id);
        giveKeyboardTo(given->handle());
        EXPECT_TRUE(window->hasKeyboard());
        EXPECT_TRUE(isHeard("e"));
    }

    // Empties the effect's queue, so that the count below is about the "f" alone. A key that our
    // handler takes stays with us; one that it turns down is handed to the effect as well.
    effect.countKeys();
    EXPECT_TRUE(isHeard("f"));
    EXPECT_EQ(effect.countKeys(), 0);
    handler.isEverythingTaken = false;
    EXPECT_TRUE(isHeard("g"));
    EXPECT_EQ(effect.countKeys(), 1) << "what nobody wants here it may need for a text";
}

// Xfwm asks as of the last event that it has heard of, and the server takes that for an old wish if the keyboard was
// moved since.
TEST_F(XWindowSystemTest, LeavesAWindowWithAnEffectAsSoonAsTheWindowManagerWantsIt) {
    Recorder innerHandler;
    Recorder songHandler;
    const auto song = open({0, 300, 100, 100}, songHandler);
    const auto window = open({0, 0, 300, 300}, handler);
    const auto editor = open({0, 0, 100, 100}, innerHandler, window->handle());
    dynamic_cast<WindowAroundOthers&>(*editor).keepKeys();
    Stranger manager({400, 0, 10, 10});
    // The manager watches for changes of properties because those events carry the server's time.
    // The new title causes one, and the last such time is what it uses when it hands over the
    // keyboard.
    const uint32_t changes[] = {XCB_EVENT_MASK_PROPERTY_CHANGE};
    xcb_change_window_attributes(manager.connection, static_cast<xcb_window_t>(window->handle()), XCB_CW_EVENT_MASK,
                                 changes);
    manager.finish();
    window->setTitle("Effect");
    xcb_timestamp_t lastTime = XCB_CURRENT_TIME;
    for (const Window* next : {window.get(), song.get()}) {
        // Our program works off its events first, then the manager reads what it can have heard so
        // far. If our side had moved the keyboard with a later time than that, the server would
        // ignore the request below and the window would stay without it.
        desktop.settle();
        while (const XReply<xcb_generic_event_t> event{xcb_poll_for_event(manager.connection)})
            lastTime = reinterpret_cast<const xcb_property_notify_event_t&>(*event).time;
        xcb_set_input_focus(manager.connection, XCB_INPUT_FOCUS_PARENT, static_cast<xcb_window_t>(next->handle()),
                            lastTime);
        manager.finish();
        desktop.settle();
        EXPECT_TRUE(next->hasKeyboard());
    }
}

TEST_F(XWindowSystemTest, CopiesAndPastesWithOtherPrograms) {
    const auto window = open({0, 0, 50, 50}, handler);
    // Too long to go over in one piece, so this also tests the transfer in several.
    const std::string longText(700'000, 'x');
    // The string is cut before the "e" because that is a hexadecimal digit and would be read as
    // part of \x9F.
    const std::string other = "Gr\xC3\xBC\xC3\x9F"
                              "e";
    // xclip stays behind in the background to hand the text out. With its output thrown away it
    // doesn't keep the pipe open that run() reads from.
    desktop.run("sh", {"-c", "xclip -selection clipboard > /dev/null"}, other);
    EXPECT_EQ(desktop.system->clipboard()->text(), other);

    auto data = std::make_shared<TransferData>();
    data->setText(longText);
    desktop.system->setClipboard(data);
    EXPECT_EQ(desktop.run("sh", {"-c", "xclip -selection clipboard -o | wc -c"}), "700000\n");
}

// Programs that are older than UTF-8 name their text so.
TEST_F(XWindowSystemTest, CopiesAndPastesLatinText) {
    // The two bytes are ü and ß in Latin-1, and must arrive as UTF-8. The other way round, the
    // sharp sign in the text below has no place in Latin-1 and becomes a question mark.
    desktop.run("sh", {"-c", "xclip -selection clipboard -t STRING > /dev/null"}, "S\xFC\xDF");
    EXPECT_EQ(desktop.system->clipboard()->text(), "S\xC3\xBC\xC3\x9F");

    auto data = std::make_shared<TransferData>();
    data->setText("S\xC3\xBC\xC3\x9F \xE2\x99\xAF");
    desktop.system->setClipboard(data);
    EXPECT_EQ(desktop.run("xclip", {"-selection", "clipboard", "-o", "-t", "STRING"}), "S\xFC\xDF ?");
}

/// A program that copies and pastes, but not as it should.
class RudeProgram {
public:
    RudeProgram() : _window(xcb_generate_id(_connection)), _property(_connection.atom("PASTED")) {
        xcb_create_window(_connection, 0, _window, _connection.root(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                          XCB_COPY_FROM_PARENT, 0, nullptr);
    }
    // Says that it has something to paste and then answers nobody, since it never reads its
    // events.
    void copyAndHang() {
        xcb_set_selection_owner(_connection, _window, _connection.atom("CLIPBOARD"), XCB_CURRENT_TIME);
        _connection.atom("HANGS"); // waits until the server has read all
    }
    void beginToPaste() {
        xcb_convert_selection(_connection, _window, _connection.atom("CLIPBOARD"), _connection.atom("UTF8_STRING"),
                              _property, XCB_CURRENT_TIME);
        xcb_flush(_connection);
    }
    // In a transfer by pieces the reader deletes the property after reading it, and this is how
    // the owner learns that it may send the next piece.
    size_t takePiece() { return _connection.property(_window, _property, true).bytes.size(); }

private:
    XConnection _connection;
    xcb_window_t _window;
    xcb_atom_t _property;
};

TEST_F(XWindowSystemTest, GivesAllThatWasCopiedToWhoeverHasGivenUpBefore) {
    auto data = std::make_shared<TransferData>();
    data->setText(std::string(700'000, 'x'));
    desktop.system->setClipboard(data);
    RudeProgram program;
    size_t size = 0;
    // The first round stops after two pieces, the second one takes four. The new request must
    // start at the beginning again: if it went on where the first had stopped, the size would be
    // less than 700,000.
    for (const int pieceCount : {2, 4}) {
        program.beginToPaste();
        desktop.settle();
        program.takePiece(); // says only that pieces will come
        size = 0;
        for (int i = 0; i < pieceCount; ++i) {
            desktop.settle();
            size += program.takePiece();
        }
    }
    EXPECT_EQ(size, 700'000u);
}

TEST_F(XWindowSystemTest, WaitsOnceForAProgramThatHangs) {
    RudeProgram program;
    program.copyAndHang();
    // The first question may wait for the program to answer. The clock is started only after it,
    // so that the half second holds for the second one, which must not wait again.
    EXPECT_TRUE(desktop.system->clipboard()->formats().empty());
    const double start = monotonicSeconds();
    EXPECT_TRUE(desktop.system->clipboard()->formats().empty());
    EXPECT_LT(monotonicSeconds() - start, 0.5);
}

TEST_F(XWindowSystemTest, DragsFromOneWindowToAnother) {
    Recorder targetHandler;
    const auto source = open({0, 0, 100, 100}, handler);
    const auto target = open({200, 0, 100, 100}, targetHandler);
    target->acceptDrops(true);
    DragOperation result = NoDragOperation;
    // The drag begins inside the button press and returns only when it is over, so its result is
    // kept outside. Other events during it come through here as well and are left alone.
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind != InputEvent::Kind::ButtonDown)
            return;
        auto data = std::make_shared<TransferData>();
        data->setText("Bass");
        const auto image = Surface::create(20, 10, false);
        result = desktop.system->drag(*source, data, CopyDragOperation, image.get(), {10, 5}, nullptr);
    };
    // Each way ends at 255, which is 55 in the target at 200. They differ in haste, in a right
    // click in between and in the button that drags: a second button must neither end the drag nor
    // spoil it, and a quick hand leaves no time to answer one move before the next.
    const std::pair<std::string, std::string> rows[] = {
        {"1", "mousemove 150 50 sleep 0.1 mousemove 250 50 sleep 0.1 mousemove 255 52 sleep 0.2"},
        {"1", "mousemove 220 50 sleep 0.1 click 3 sleep 0.1 mousemove 255 52"}, // by a slip
        {"1", "mousemove 220 50 mousemove 255 52"},                             // a quick hand
        {"2", "mousemove 220 50 sleep 0.1 mousemove 255 52"},
    };
    for (const auto& [button, way] : rows) {
        result = NoDragOperation;
        targetHandler.dropped.clear();
        // One chain of xdotool commands with pauses, since the press makes our side block in
        // drag() while the chain goes on.
        desktop.run("sh",
                    {"-c", "xdotool mousemove 50 50 mousedown " + button + " sleep 0.1 " + way + " mouseup " + button});
        EXPECT_EQ(result, CopyDragOperation) << way;
        EXPECT_EQ(targetHandler.dropped, "Bass") << way;
        EXPECT_EQ(targetHandler.dropPlace.x, 55) << way;
    }
}

// Unlike hand(), this works off none of our events while the hand moves. Called from a handler, it
// acts as the user does while our program is busy with something else.
void handWhileWaiting(std::vector<std::string> arguments) {
    Process process = Process::start({.program = "xdotool", .arguments = std::move(arguments)});
    while (process.isRunning())
        sleepFor(Milliseconds(1));
}

TEST_F(XWindowSystemTest, DragsOnToAnotherWorkspace) {
    Stranger fileManager({200, 0, 100, 100});
    fileManager.takeDrops();
    const uint32_t copy = fileManager.connection.atom("XdndActionCopy");
    SlowWindowManager manager;
    const auto source = open({0, 0, 100, 100}, handler);
    manager.work();
    const auto id = static_cast<xcb_window_t>(source->handle());
    DragOperation result = NoDragOperation;
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind != InputEvent::Kind::ButtonDown)
            return;
        // The source's window disappears with its workspace right after the press. The drag must
        // go on without it, though its messages still come to that window.
        manager.takeAway(id);
        bool isAsked = false;
        int turns = 0;
        // This is called again and again while the drag lasts. In turn 5 the hand moves to the
        // file manager and lets go; turn 200 gives up, so that a missing answer makes the test
        // fail rather than hang.
        result = desktop.system->drag(*source, std::make_shared<TransferData>(), CopyDragOperation, nullptr, {}, [&] {
            if (++turns == 5)
                handWhileWaiting({"mousemove", "250", "50", "sleep", "0.1", "mouseup", "1"});
            if (turns == 200)
                desktop.system->endDrag();
            // heard() throws away messages with other names. So XdndPosition alone is looked for
            // until it has come, and XdndDrop alone after that; looking for both in one turn could
            // swallow one of them.
            if (isAsked && !fileManager.heard("XdndDrop").empty())
                fileManager.tell(id, "XdndFinished", {fileManager.id, 1, copy, 0, 0});
            if (!isAsked && (isAsked = !fileManager.heard("XdndPosition").empty()))
                fileManager.tell(id, "XdndStatus", {fileManager.id, 1, 0, 0, copy});
        });
    };
    hand({"mousemove", "50", "50", "mousedown", "1"});
    EXPECT_EQ(result, CopyDragOperation);
}

// As for a question, which may come from what the drop does or from a timer.
TEST_F(XWindowSystemTest, GivesPointerAndKeysBackWhenADragIsEnded) {
    Recorder othersHandler;
    const auto source = open({0, 0, 100, 100}, handler);
    const auto others = open({200, 0, 100, 100}, othersHandler);
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind != InputEvent::Kind::ButtonDown)
            return;
        auto data = std::make_shared<TransferData>();
        data->setText("Bass");
        desktop.system->drag(*source, data, CopyDragOperation, nullptr, {}, [&] {
            // The drag is ended from inside its own callback, and drag() has not returned yet when
            // the hand clicks into the other window. That click must count as a plain press there,
            // not as the drop of the text.
            desktop.system->endDrag();
            desktop.run("xdotool", {"mouseup", "1", "mousemove", "250", "50", "click", "1"});
        });
    };
    desktop.run("xdotool", {"mousemove", "50", "50", "mousedown", "1"});
    EXPECT_TRUE(othersHandler.last(InputEvent::Kind::ButtonDown));
    EXPECT_EQ(othersHandler.dropped, "");
}

// Such as an effect that asks something while a fader is held, and keeps us waiting for the answer.
TEST_F(XWindowSystemTest, LeavesThePointerToAQuestionThatItWaitsForOnceTheButtonIsLetGo) {
    const auto window = open({0, 0, 100, 100}, handler);
    Stranger question({200, 0, 100, 100});
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind != InputEvent::Kind::ButtonDown)
            return;
        // The handler doesn't return until the end of this function, so our program sees neither
        // the move nor the release. While the button is down nobody else gets the pointer; once it
        // is up the question must get it, although we haven't heard of that.
        window->holdPointer();
        EXPECT_TRUE(window->holdsPointer());
        handWhileWaiting({"mousemove", "250", "50"});
        EXPECT_FALSE(question.canTakePointer());
        handWhileWaiting({"mouseup", "1"});
        EXPECT_TRUE(question.canTakePointer());
    };
    hand({"mousemove", "50", "50", "mousedown", "1"});
    // The release is delivered after the handler has returned, with the place where the button was
    // let go.
    ASSERT_TRUE(handler.last(InputEvent::Kind::ButtonUp));
    EXPECT_EQ(handler.last(InputEvent::Kind::ButtonUp)->position, (PixelPoint{250, 50}));

    EXPECT_FALSE(window->holdsPointer());
    // With no button held there is no release that could end this, so the pointer stays ours until
    // letPointerGo().
    window->holdPointer(); // without a button
    EXPECT_FALSE(question.canTakePointer());
    window->letPointerGo();
    desktop.settle();
    EXPECT_TRUE(question.canTakePointer());
}

// As with its workspace, where the button is let go unseen.
TEST_F(XWindowSystemTest, LosesThePointerWhenThePressedWindowGoesOutOfSight) {
    SlowWindowManager manager;
    const auto window = open({0, 0, 100, 100}, handler);
    manager.work();
    // The frame is 41 higher than the window for the title bar, so 50,80 on the screen lies in the
    // window.
    const uintptr_t frame = manager.putIntoFrame(window->handle(), 100, 141);
    desktop.settle();
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind == InputEvent::Kind::ButtonDown)
            window->holdPointer();
    };
    // If the window itself is hidden, the program hears of it at once. If only the frame around it
    // is, the window counts as shown and the loss must be noticed later, from a move without a
    // button or from a new press.
    const struct {
        uintptr_t hidden;
        std::vector<std::string> next;
        const char* description;
    } rows[] = {{window->handle(), {}, "at once"},
                {frame, {"mousemove", "60", "90"}, "when the pointer moves without a button"},
                {frame, {"mousedown", "1"}, "when a button is pressed anew"}};
    for (const auto& [hidden, next, description] : rows) {
        // The right button is pressed and let go in between. This must not end the hold that
        // belongs to the left one.
        hand({"mousemove", "50", "80", "mousedown", "1", "mousedown", "3", "mouseup", "3", "mousemove", "55", "85"});
        ASSERT_TRUE(window->holdsPointer()) << description;
        EXPECT_FALSE(std::exchange(handler.hasLostPointer, false)) << description;
        manager.takeAway(hidden);
        desktop.settle();
        if (!next.empty()) {
            // The button is let go while the window is out of sight, and our program is not told.
            // The frame is then shown again: as a top-level window it needs the manager's turn for
            // that.
            handWhileWaiting({"mouseup", "1"});
            xcb_map_window(desktop.system->connection(), static_cast<xcb_window_t>(hidden));
            desktop.settle();
            manager.work();
            hand(next);
        }
        EXPECT_TRUE(std::exchange(handler.hasLostPointer, false)) << description;
        hand({"mouseup", "1"});
        EXPECT_FALSE(window->holdsPointer()) << description;
        xcb_map_window(desktop.system->connection(), static_cast<xcb_window_t>(hidden));
        desktop.settle();
    }
}

// As when a large song is drawn meanwhile, and the user is faster.
TEST_F(XWindowSystemTest, BeginsNothingInAnotherWindowBeforeTheEndOfADragWasSeen) {
    Recorder othersHandler;
    const auto window = open({0, 0, 100, 100}, handler);
    const auto other = open({200, 0, 100, 100}, othersHandler);
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind != InputEvent::Kind::ButtonDown)
            return;
        window->holdPointer();
        handWhileWaiting({"mouseup", "1", "mousemove", "250", "50", "mousedown", "1"});
        // The press in the other window waits behind the release that belongs to this one. While
        // the loop works off events up to that release, the other handler must not hear of its
        // press yet.
        while (!handler.last(InputEvent::Kind::ButtonUp))
            desktop.system->processInput(Milliseconds(5));
        EXPECT_FALSE(othersHandler.last(InputEvent::Kind::ButtonDown));
        window->letPointerGo();
    };
    othersHandler.onInput = [&](const InputEvent& event) {
        if (event.kind == InputEvent::Kind::ButtonDown)
            other->holdPointer();
    };
    hand({"mousemove", "50", "50", "mousedown", "1"});
    ASSERT_TRUE(othersHandler.last(InputEvent::Kind::ButtonDown));
    // The other window lies at 200,0 and holds the pointer, so it still gets the release outside
    // of itself: 150 - 200 is -50.
    hand({"mousemove", "150", "150", "mouseup", "1"});
    ASSERT_TRUE(othersHandler.last(InputEvent::Kind::ButtonUp));
    EXPECT_EQ(othersHandler.last(InputEvent::Kind::ButtonUp)->position, (PixelPoint{-50, 150}));
}

TEST_F(XWindowSystemTest, TakesANewPictureWithItsNewSize) {
    const auto window = open({0, 0, 100, 100}, handler);
    // This change comes from outside, the next one from our own setFrame. The handler must hear of
    // both once, and the picture has the new size by then.
    hand({"search", "--name", "Song", "windowsize", "--sync", "150", "80"});
    EXPECT_EQ(window->picture().bounds(), (PixelRect{0, 0, 150, 80}));
    EXPECT_EQ(handler.resizeCount, 1);
    window->setFrame({10, 20, 60, 40});
    desktop.settle();
    EXPECT_EQ(window->frame(), (PixelRect{10, 20, 60, 40}));
    EXPECT_EQ(handler.resizeCount, 2);
}

TEST_F(XWindowSystemTest, FillsAWindowWithTheOneThatSomebodyHasOpenedInIt) {
    Recorder othersHandler;
    const auto window = open({0, 0, 300, 200}, handler);
    const auto others = open({20, 20, 10, 10}, othersHandler, window->handle());
    // Nothing is open in the inner window, so this call must change nothing. The outer one then
    // stretches the window in it from 10 by 10 to its own 300 by 200.
    dynamic_cast<WindowAroundOthers&>(*others).fillWithInnerWindow(); // has none
    dynamic_cast<WindowAroundOthers&>(*window).fillWithInnerWindow();
    desktop.settle();
    EXPECT_EQ(others->frame(), (PixelRect{0, 0, 300, 200}));
}

TEST_F(XWindowSystemTest, OpensInAHostsWindowThatCanBeTransparent) {
    const XConnection host;
    auto depth = xcb_screen_allowed_depths_iterator(&host.screen());
    // Looks for a depth of 32 bits that has at least one visual, as not every depth in the list
    // has to have one.
    while (depth.rem && (depth.data->depth != 32 || !depth.data->visuals_len))
        xcb_depth_next(&depth);
    ASSERT_TRUE(depth.rem);
    const xcb_visualid_t colors = xcb_depth_visuals(depth.data)->visual_id;
    // A window with another depth than its parent must bring its own border color and color map,
    // or the server refuses it. The values stand in the order of their bits in the mask.
    const uint32_t values[] = {0, xcb_generate_id(host)};
    xcb_create_colormap(host, XCB_COLORMAP_ALLOC_NONE, values[1], host.root(), colors);
    const xcb_window_t around = xcb_generate_id(host);
    xcb_create_window(host, 32, around, host.root(), 0, 0, 50, 50, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, colors,
                      XCB_CW_BORDER_PIXEL | XCB_CW_COLORMAP, values);
    // Waits until the server knows the window, because our window system refers to it over another
    // connection.
    const XReply<xcb_get_input_focus_reply_t> reply(
        xcb_get_input_focus_reply(host, xcb_get_input_focus(host), nullptr));
    const auto window = open({0, 0, 9, 9}, handler, around);
    // The server answers nothing for a window that it has refused to make, so an answer is the
    // proof that ours exists in there.
    const XReply<xcb_get_geometry_reply_t> place(
        xcb_get_geometry_reply(host, xcb_get_geometry(host, static_cast<xcb_drawable_t>(window->handle())), nullptr));
    EXPECT_TRUE(place);
}

TEST_F(XWindowSystemTest, SeesWhenSomebodyElsesWindowIsUsed) {
    using PointerUse = WindowAroundOthers::PointerUse;
    const auto window = open({0, 0, 300, 200}, handler);
    Stranger effect({150, 0, 100, 100});
    xcb_reparent_window(effect.connection, effect.id, static_cast<xcb_window_t>(window->handle()), 150, 0);
    effect.finish();
    // The pointer is over the effect between 150 and 250 across. What counts is where a button
    // went down: a press that began in our own part stays Over when it gets there, and one that
    // began in the effect stays Pressing when it leaves.
    const auto useAfter = [&](std::vector<std::string> arguments) {
        hand(std::move(arguments));
        return dynamic_cast<WindowAroundOthers&>(*window).pointerUse();
    };
    EXPECT_EQ(useAfter({"mousemove", "50", "50"}), PointerUse::None);
    EXPECT_EQ(useAfter({"mousedown", "1"}), PointerUse::None);
    EXPECT_EQ(useAfter({"mousemove", "200", "50"}), PointerUse::Over) << "while something of ours is dragged";
    EXPECT_EQ(useAfter({"mouseup", "1"}), PointerUse::Over);
    EXPECT_EQ(useAfter({"mousedown", "1"}), PointerUse::Pressing);
    EXPECT_EQ(useAfter({"mousemove", "50", "50"}), PointerUse::Pressing);
    EXPECT_EQ(useAfter({"mouseup", "1"}), PointerUse::None);
    // With a text pointer over it, a press in the effect is told apart as PressingText, since the
    // user has probably clicked into a text field.
    effect.showTextPointer();
    EXPECT_EQ(useAfter({"mousemove", "200", "50", "mousedown", "1"}), PointerUse::PressingText);
    EXPECT_EQ(useAfter({"mouseup", "1"}), PointerUse::Over);

    // A window that isn't inside ours doesn't count, whatever the button does there.
    const Stranger otherProgram({0, 300, 100, 100});
    EXPECT_EQ(useAfter({"mousemove", "50", "350", "mousedown", "1"}), PointerUse::None);
    EXPECT_EQ(useAfter({"mouseup", "1"}), PointerUse::None);
}

TEST_F(XWindowSystemTest, TellsOtherProgramsWhatIsDragged) {
    const auto source = open({0, 0, 100, 100}, handler);
    Stranger fileManager({200, 0, 100, 100});
    fileManager.takeDrops();
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind != InputEvent::Kind::ButtonDown)
            return;
        auto data = std::make_shared<TransferData>();
        data->setFiles({"/tmp/Bass.wav"});
        data->setText("Bass");
        desktop.system->drag(*source, data, CopyDragOperation, nullptr, {}, nullptr);
    };
    desktop.run("sh", {"-c", "xdotool mousemove 50 50 mousedown 1 sleep 0.1 mousemove 250 50 sleep 0.1 mouseup 1"});
    const std::vector<uint32_t> message = fileManager.heard("XdndEnter");
    ASSERT_EQ(message.size(), 5U);
    // The highest byte is the version of the protocol. The lowest bit says that there are more
    // types than the three that fit into the message, so the full list of five is to be read from
    // the property on the source. Files come first in the list, before text.
    EXPECT_EQ(message[1], 5U << 24 | 1) << "there are more types than these";
    EXPECT_EQ(message[2], fileManager.connection.atom("text/uri-list"));
    EXPECT_EQ(fileManager.property(source->handle(), "XdndTypeList").size(), 5U);
}

TEST_F(XWindowSystemTest, TakesDropsThatOnlyItsHostIsAskedFor) {
    Stranger host({100, 100, 300, 300}), fileManager({0, 0, 10, 10});
    auto editor = open({50, 50, 100, 100}, handler, host.id);
    const auto self = static_cast<uint32_t>(editor->handle());
    editor->acceptDrops(true);
    desktop.settle();
    // The host's window sends those who drag to our editor. The editor's window has to name itself
    // in the same way, because by the protocol a proxy that doesn't is taken for a leftover of a
    // program that has ended.
    EXPECT_EQ(host.property(host.id, "XdndProxy"), std::vector{self});
    EXPECT_EQ(host.property(self, "XdndProxy"), std::vector{self});

    const uint32_t copy = host.connection.atom("XdndActionCopy");
    const uint32_t source = fileManager.id;
    // Places are those on the screen, both packed into one number. The editor covers 150 to 250,
    // since it lies at 50,50 in a host at 100,100: so 200,200 is in it, and 120,120 is only in the
    // host.
    const auto isTakenAt = [&](uint32_t x, uint32_t y) {
        host.tell(self, "XdndPosition", {source, 0, x << 16 | y, 0, copy}); // names the host's window
        desktop.settle();
        const std::vector<uint32_t> answer = fileManager.heard("XdndStatus");
        // The answer must name the host's window, which is the one the source believes to be
        // talking to. Without an answer the 0 makes this fail.
        EXPECT_EQ(answer.empty() ? 0 : answer[0], host.id);
        return !answer.empty() && answer[1] & 1;
    };
    host.tell(self, "XdndEnter", {source, 5U << 24, 0, 0, 0});
    EXPECT_TRUE(isTakenAt(200, 200));
    EXPECT_FALSE(isTakenAt(120, 120)) << "beside the editor";

    // With the editor its sign on the host has to go. In the second half the host takes drops by
    // itself, and then it must not be redirected.
    editor.reset();
    desktop.settle();
    EXPECT_TRUE(host.property(host.id, "XdndProxy").empty());
    host.takeDrops();
    editor = open({50, 50, 100, 100}, handler, host.id);
    editor->acceptDrops(true);
    desktop.settle();
    EXPECT_TRUE(host.property(host.id, "XdndProxy").empty());
}

TEST_F(XWindowSystemTest, KeepsFloatingWindowsInFrontOfTheSongThatIsUsed) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const auto first = open({0, 0, 100, 100}, handler);
    const auto second = open({100, 0, 100, 100}, handler);
    const auto bar = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 100, 90, 9}}, handler);
    manager.work();
    // The owner is read from the server as a window manager would see it. at(0) throws if the
    // property is missing altogether, so having no song means that the root window stands there,
    // not that there is nothing.
    const auto owner = [&] { return others.property(bar->handle(), "WM_TRANSIENT_FOR").at(0); };
    for (const auto& song : {first.get(), second.get()}) {
        song->takeKeyboard();
        desktop.settle();
        EXPECT_EQ(owner(), song->handle());
    }
    const auto mixer = desktop.system->createWindow({.frame = {0, 200, 90, 90}, .isPanel = true}, handler);
    mixer->showAtOnce();
    manager.work();
    mixer->takeKeyboard();
    desktop.settle();
    EXPECT_EQ(owner(), others.connection.root()) << "a song would come before the mixer together with them";
    second->takeKeyboard();
    desktop.settle();
    EXPECT_EQ(owner(), second->handle());
    // When the song that is used gets hidden, the bar goes to the other one; with the last song
    // gone it belongs to the root window again.
    second->hide();
    desktop.settle();
    EXPECT_EQ(owner(), first->handle());
    first->hide();
    desktop.settle();
    EXPECT_EQ(owner(), others.connection.root());
}

// Xfwm makes it larger before it says why.
TEST_F(XWindowSystemTest, KnowsTheUsualFrameOfAWindowThatFillsTheScreen) {
    constexpr PixelRect usual{50, 40, 300, 200};
    SlowWindowManager manager;
    const auto song = open(usual, handler);
    manager.work();
    // Resizes the real window and then tells its place on the screen, as a manager does in both
    // directions, into the full screen and back.
    const auto changeFrame = [&](const PixelRect& frame) {
        sleepFor(Milliseconds(1100)); // the user has gone on for a while
        manager.resize(song->handle(), static_cast<uint32_t>(frame.width), static_cast<uint32_t>(frame.height));
        manager.tellFrame(song->handle(), frame);
        desktop.settle();
    };
    changeFrame(usual);
    // The manager may say that the window is fullscreen before or after it has the size of the
    // screen. In the second case the large frame first looks like any other, and must not be kept
    // as the usual one.
    for (const bool isToldBefore : {true, false}) {
        if (isToldBefore) {
            manager.setFullscreen(song->handle(), true);
            desktop.settle();
        }
        changeFrame({0, 0, 1280, 800});
        manager.setFullscreen(song->handle(), true);
        desktop.settle();
        EXPECT_EQ(song->frame().width, 1280);
        EXPECT_EQ(song->usualFrame(), usual) << isToldBefore;
        manager.setFullscreen(song->handle(), false);
        changeFrame(usual);
        EXPECT_EQ(song->usualFrame(), usual);
    }
}

TEST_F(XWindowSystemTest, KnowsThatAWindowManagerHasEndedWhoseSignIsStillThere) {
    {
        // The window of this manager goes with its connection at the end of the block, but the
        // property on the root window stays and names a window that no longer exists. So the
        // property alone proves nothing.
        Stranger manager({0, 0, 1, 1});
        manager.connection.setProperty(manager.connection.root(), manager.connection.atom("_NET_SUPPORTING_WM_CHECK"),
                                       XCB_ATOM_WINDOW, {&manager.id, 1});
        manager.finish();
    }
    EXPECT_FALSE(desktop.system->hasWindowManager());
    const SlowWindowManager next;
    EXPECT_TRUE(desktop.system->hasWindowManager());
}

TEST(XConnectionTest, IsToTheScreenThatTheUserWants) {
    const TestDesktop desktop("1280x800x24", {"-screen", "1", "640x480x24"});
    // The server has two screens, and ".1" after the display's number picks the second one, which
    // is 640 wide. The connection must go by that and not take the first screen.
    setenv("DISPLAY", (std::string(getenv("DISPLAY")) + ".1").c_str(), 1);
    EXPECT_EQ(XConnection().screen().width_in_pixels, 640);
}

// Openbox puts the song before them when it starts.
TEST_F(XWindowSystemTest, KeepsFloatingWindowsInFrontOfTheSongWhenTheWindowManagerStartsAnew) {
    SlowWindowManager manager;
    const auto song = open({0, 0, 100, 100}, handler);
    const auto bar = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 100, 90, 9}}, handler);
    bar->showAtOnce();
    manager.work();
    song->takeKeyboard();
    desktop.settle();
    manager.work();
    // Puts the song in front of the bar, and then writes the sign again as a manager does that
    // starts. Our program has to answer to the sign, as nothing else tells it that the order was
    // changed.
    manager.raise(song->handle());
    manager.tellStart();
    desktop.settle();
    manager.work();
    EXPECT_EQ(manager.frontWindow(), bar->handle());
}

TEST_F(XWindowSystemTest, KeepsTheTransportBarInFrontOfAFullscreenSongThatIsUsedAgainUnderIceWM) {
    SlowWindowManager manager;
    manager.setName("IceWM 3.3.1 (Linux/x86_64)");
    const auto song = open({0, 0, 100, 100}, handler);
    const auto bar = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 100, 90, 9}}, handler);
    bar->showAtOnce();
    manager.work();
    // The song and then the bar are used once, so the bar has the keyboard when the song is
    // raised. Using the song again must bring the bar before it once more.
    for (Window* window : {song.get(), bar.get()}) {
        window->takeKeyboard();
        desktop.settle();
        manager.work();
    }
    manager.raise(song->handle());
    song->takeKeyboard();
    desktop.settle();
    manager.work();
    EXPECT_EQ(manager.frontWindow(), bar->handle());
}

// Xfwm would take them away for good, and KWin would put them in front of the question that waits there.
TEST_F(XWindowSystemTest, LeavesFloatingWindowsToTheSongOfTheirWorkspace) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const auto song = open({0, 0, 100, 100}, handler);
    const auto bar = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 100, 90, 9}}, handler);
    const auto distantSong = open({100, 0, 100, 100}, handler);
    bar->showAtOnce();
    manager.work();
    manager.moveToWorkspace(song->handle(), 0);
    manager.moveToWorkspace(bar->handle(), 0);
    manager.moveToWorkspace(distantSong->handle(), 1);
    const auto owner = [&] { return others.property(bar->handle(), "WM_TRANSIENT_FOR").at(0); };
    // The bar is on workspace 0 with the first song. It must keep that owner even while the song
    // on workspace 1 is used, and change it only when it is moved there itself.
    for (const auto& used : {song.get(), distantSong.get()}) {
        used->takeKeyboard();
        desktop.settle();
        EXPECT_EQ(owner(), song->handle());
    }
    manager.moveToWorkspace(bar->handle(), 1);
    desktop.settle();
    EXPECT_EQ(owner(), distantSong->handle());

    song->takeKeyboard();
    desktop.settle();
    // The owner is checked without settling first: it must be right as soon as the request goes
    // out, because the manager goes by the owner it finds then.
    bar->bringToFront();
    EXPECT_EQ(owner(), song->handle()) << "Xfwm would leave it with the other one";
}

// Before the window manager has given it the keyboard: a panel may be opened at once.
TEST_F(XWindowSystemTest, OpensPanelsInFrontOfTheSongThatWasJustAskedFor) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const auto editor = open({0, 0, 100, 100}, handler);
    const auto song = open({100, 0, 100, 100}, handler);
    const auto hiddenSong = desktop.system->createWindow({.frame = {200, 0, 100, 100}}, handler);
    const auto minimizedSong = open({300, 0, 100, 100}, handler);
    manager.work();
    manager.minimize(minimizedSong->handle());
    // The window that was asked for last is to own the panel, whether it was open, hidden or
    // minimised before. The editor takes the keyboard again in between, so going by the keyboard
    // alone would pick the editor.
    for (const auto& [name, window] :
         {std::pair{"open", song.get()}, {"hidden", hiddenSong.get()}, {"minimized", minimizedSong.get()}}) {
        editor->bringToFront();
        editor->takeKeyboard();
        desktop.settle();
        window->show();
        window->setMinimized(false);
        window->bringToFront();
        editor->takeKeyboard(); // as when a question has closed
        desktop.settle();
        const auto panel = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 0, 9, 9}}, handler);
        panel->show();
        desktop.settle();
        EXPECT_EQ(others.property(panel->handle(), "WM_TRANSIENT_FOR").at(0), window->handle()) << name;
    }
}

TEST_F(XWindowSystemTest, AsksForFloatingWindowsThatStayWhileAnotherOneIsUsed) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const struct {
        const char* manager;
        const char* type;
    } rows[] = {{"Xfwm4", "_NET_WM_WINDOW_TYPE_UTILITY"}, {"KWin", "_NET_WM_WINDOW_TYPE_DIALOG"}};
    for (const auto& [name, type] : rows) {
        // The type is chosen when the window is made, so the manager's name has to be known before
        // that.
        manager.setName(name);
        const auto bar = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 0, 9, 9}}, handler);
        desktop.settle();
        EXPECT_EQ(others.property(bar->handle(), "_NET_WM_WINDOW_TYPE").at(0), others.connection.atom(type)) << name;
    }
}

// KWin keeps it in front only of its owner, and forgets that as soon as it has another one.
TEST_F(XWindowSystemTest, KeepsTheTransportBarInFrontOfTheSongWhenTheMixerIsOpened) {
    SlowWindowManager manager;
    manager.setName("KWin");
    const auto song = open({0, 0, 100, 100}, handler);
    const auto bar = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 100, 90, 9}}, handler);
    const auto tools = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 110, 90, 9}}, handler);
    const auto mixer = desktop.system->createWindow({.frame = {0, 200, 90, 90}, .isPanel = true}, handler);
    for (Window* window : {bar.get(), tools.get(), mixer.get()})
        window->showAtOnce();
    manager.work();
    song->takeKeyboard();
    desktop.settle();
    manager.work();
    // The manager raises the song and then the mixer, which leaves the two floating windows behind
    // both. Once the mixer has the keyboard they must be between the two: before the song, in
    // their old order, and behind the mixer.
    manager.raise(song->handle());
    manager.raise(mixer->handle());
    mixer->takeKeyboard();
    desktop.settle();
    manager.work();
    EXPECT_EQ(manager.frontWindows(4), (std::vector{song->handle(), bar->handle(), tools->handle(), mixer->handle()}));
}

TEST_F(XWindowSystemTest, KeepsTheSongWhenOnlyAFloatingWindowIsToGo) {
    SlowWindowManager manager;
    const auto song = open({0, 0, 100, 100}, handler);
    const auto bar = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 200, 90, 20}}, handler);
    bar->showAtOnce();
    manager.work();
    bar->takeKeyboard();
    const struct {
        const char* pointerY;
        bool isSongKept;
    } rows[] = {{"210", true}, {"50", false}};
    // The manager takes the song away in both rows, and the pointer tells what the user meant. At
    // 210 it is over the bar, which lies from 200 to 220, so the song has to come back; at 50 it
    // is over the song, which stays minimised.
    for (const auto& [pointerY, isSongKept] : rows) {
        hand({"mousemove", "50", pointerY});
        manager.minimize(song->handle()); // both belong together, it thinks
        desktop.settle();
        manager.work();
        EXPECT_EQ(manager.shows(song->handle()), isSongKept);
    }

    // Once more, with a manager that takes it away when it has been asked for it back.
    song->setMinimized(false);
    manager.work();
    desktop.settle();
    hand({"mousemove", "50", "210"});
    manager.tellMinimized(song->handle());
    // Our program hears that the song is minimised and asks for it back while it is still shown.
    // Only then is it taken away, so the request came too early and has to be made again.
    desktop.system->processInput(Milliseconds(100));
    manager.takeAway(song->handle());
    desktop.settle();
    manager.work();
    EXPECT_TRUE(manager.shows(song->handle()));
}

TEST_F(XWindowSystemTest, KeepsAQuestionWhenItsSongIsMinimizedUnderMarco) {
    SlowWindowManager manager;
    manager.setName("Metacity (Marco)");
    const auto song = open({0, 0, 100, 100}, handler);
    const auto question =
        desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 200, 90, 20}}, handler);
    question->showAtOnce();
    manager.work();
    song->takeKeyboard();
    desktop.settle();
    // The manager now passes over requests to show the question. It comes back only if the program
    // first asks to minimise it by itself and then asks to show it.
    manager.minimizeWithOwner(question->handle(), song->handle());
    desktop.settle();
    manager.work();
    EXPECT_TRUE(manager.shows(question->handle()));
}

// It takes the transport bar away before the song, and would show the song again together with that.
TEST_F(XWindowSystemTest, LeavesTheSongMinimizedWhenTheTransportBarComesBackUnderIceWM) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const auto song = open({0, 0, 100, 100}, handler);
    const auto bar = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 200, 90, 20}}, handler);
    bar->showAtOnce();
    manager.work();
    song->takeKeyboard();
    desktop.settle();
    const auto owner = [&] { return others.property(bar->handle(), "WM_TRANSIENT_FOR").at(0); };
    manager.minimize(bar->handle());
    desktop.settle();
    // The bar is separated from its song as soon as it is taken away. It can then be shown again
    // without the song coming back with it.
    EXPECT_EQ(owner(), others.connection.root());
    manager.work();
    EXPECT_TRUE(manager.shows(bar->handle()));
    // Once the bar no longer counts as hidden it gets its song back as owner. Left with the root
    // window it would not stay in front of the song.
    manager.setFullscreen(bar->handle(), false); // nor is it minimised any more
    desktop.settle();
    EXPECT_EQ(owner(), song->handle());
}

TEST_F(XWindowSystemTest, AsksInFrontOfTheOtherFloatingWindows) {
    SlowWindowManager manager;
    std::vector<std::unique_ptr<Window>> windows;
    for (const char* title : {"Transport Bar", "Open"}) {
        windows.push_back(desktop.system->createWindow(
            {.kind = WindowKind::Floating, .frame = {0, 0, 90, 90}, .title = title}, handler));
        windows.back()->bringToFront();
        windows.back()->showAtOnce();
        manager.work();
        desktop.settle();
        // Work and settle take turns because our program asks for the place in front only after it
        // has seen that the window is shown, and that request needs the manager again.
        manager.work();
        EXPECT_EQ(manager.frontWindow(), windows.back()->handle()) << title;
    }
    const auto song = open({0, 0, 100, 100}, handler);
    manager.work();
    song->takeKeyboard();
    desktop.settle();
    manager.work();
    // When the song is used, the floating windows are put in front of it. The last one for which a
    // place above a sibling is asked must be the transport bar and not the one that asks
    // something.
    EXPECT_EQ(manager.lastPutAboveAnother(), windows.front()->handle());
}

// KWin shows it beside the song, which may be on another workspace.
TEST_F(XWindowSystemTest, AsksBesideTheWindowThatIsUsed) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const auto song = open({0, 0, 100, 100}, handler);
    const auto mixer = desktop.system->createWindow({.frame = {0, 0, 90, 90}, .isPanel = true}, handler);
    mixer->showAtOnce();
    manager.work();
    manager.moveToWorkspace(song->handle(), 0);
    manager.moveToWorkspace(mixer->handle(), 1);
    mixer->takeKeyboard();
    desktop.settle();
    const auto question = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 0, 9, 9}}, handler);
    question->showAtOnce();
    manager.work();
    // The mixer on workspace 1 has the keyboard, so the question goes there and not to the song on
    // workspace 0.
    EXPECT_EQ(others.property(question->handle(), "_NET_WM_DESKTOP"), std::vector<uint32_t>{1});

    song->takeKeyboard();
    desktop.settle();
    // A panel that is called follows the user to the workspace of the song that he uses, here from
    // 1 to 0.
    mixer->bringToFront();
    manager.work();
    EXPECT_EQ(others.property(mixer->handle(), "_NET_WM_DESKTOP"), std::vector<uint32_t>{0});

    const auto preferences = desktop.system->createWindow({.frame = {0, 0, 9, 9}, .isPanel = true}, handler);
    preferences->showAtOnce();
    manager.work();
    EXPECT_EQ(others.property(preferences->handle(), "_NET_WM_DESKTOP"), std::vector<uint32_t>())
        << "KWin would put it behind the song";

    manager.moveToWorkspace(mixer->handle(), 1);
    // With workspaces side by side the panel on the other one may be in sight already, so calling
    // it must not move it over.
    manager.showWorkspaceOnEachMonitor();
    mixer->bringToFront();
    manager.work();
    EXPECT_EQ(others.property(mixer->handle(), "_NET_WM_DESKTOP"), std::vector<uint32_t>{1});
}

// KWin would leave a song on another workspace that the mixer asks for, and leaves what others ask for.
TEST_F(XWindowSystemTest, AsksInTheNameOfTheUserWhoIsAtItsWindows) {
    SlowWindowManager manager;
    Stranger others({0, 0, 100, 100});
    const auto song = open({0, 0, 100, 100}, handler);
    const auto mixer = open({0, 0, 100, 100}, handler);
    manager.work();
    others.takeKeyboard();
    // Another program has the keyboard, so the request goes out as that of a program, 1. With the
    // keyboard in our mixer the same call counts as the user's own wish, 2.
    song->bringToFront();
    manager.work();
    EXPECT_EQ(manager.lastAsker(), 1U);
    mixer->takeKeyboard();
    song->bringToFront();
    manager.work();
    EXPECT_EQ(manager.lastAsker(), 2U);

    // Nine later than the last time that was used, so that it can be told from it. The message to
    // close the window carries this time, and the next request must use it: the user was with us
    // at that moment, though no key or button has told us.
    const uint32_t time = manager.timeOfAsker() + 9; // at which he closes a song from a task bar
    const auto handle = static_cast<xcb_window_t>(song->handle());
    others.connection.sendMessage(handle, handle, others.connection.atom("WM_PROTOCOLS"),
                                  {others.connection.atom("WM_DELETE_WINDOW"), time, 0, 0, 0});
    others.finish();
    desktop.settle();
    song->bringToFront();
    manager.work();
    EXPECT_EQ(manager.timeOfAsker(), time);
}

TEST_F(XWindowSystemTest, LeavesTheKeyboardToWhoeverHasGoneToAnotherProgram) {
    SlowWindowManager manager;
    Stranger others({200, 0, 100, 100});
    const auto song = open({0, 0, 100, 100}, handler);
    manager.work();
    // Opens a question that also calls for the user, and gives the manager its turn. Where the
    // result isn't kept, the question closes at once and the next one starts afresh.
    const auto ask = [&] {
        auto question =
            desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 200, 90, 20}}, handler);
        question->show();
        question->callUser();
        desktop.settle();
        manager.work();
        return question;
    };
    const auto isToldToStayBehind = [&](const Window& window) {
        // A user time of 0 asks the window manager not to give the keyboard to a window when it
        // appears.
        return others.property(window.handle(), "_NET_WM_USER_TIME") == std::vector<uint32_t>{0};
    };
    const auto goToOthers = [&] {
        song->takeKeyboard();
        desktop.settle();
        others.takeKeyboard();
        manager.tellUsedWindow(others.id);
        desktop.settle();
        // Forgets who asked while the keyboard was moved, so that what the test finds later comes
        // from the question.
        manager.takeLastAsker();
    };
    // The second number of these hints says whether the window wants the keyboard from the
    // manager.
    const auto listens = [&](const Window& window) { return others.property(window.handle(), "WM_HINTS").at(1) != 0; };
    goToOthers();
    manager.setName("Fluxbox"); // which would give it the keyboard as long as it listens
    const auto question = ask();
    EXPECT_FALSE(listens(*question));
    // Taking the keyboard on purpose makes the question listen again. The manager has not shown it
    // as used yet, which is why hasKeyboard() is still false further down.
    question->takeKeyboard();
    desktop.settle();
    EXPECT_TRUE(listens(*question));
    manager.work();
    const uintptr_t front = manager.frontWindow();
    song->bringToFront();
    manager.work();
    EXPECT_EQ(manager.frontWindow(), front) << "Xfwm would give it the keyboard for being raised";
    EXPECT_EQ(manager.lastAsker(), 0U);
    EXPECT_EQ(manager.callingWindow(), question->handle());
    EXPECT_TRUE(isToldToStayBehind(*question));
    EXPECT_FALSE(question->hasKeyboard());

    // An act on a device counts like one at our windows, but only for a short time: half a second
    // later the same question must keep quiet again.
    desktop.system->userAsksFromDevice();
    ask();
    EXPECT_NE(manager.takeLastAsker(), 0U) << "a pad opens it";
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    ask();
    EXPECT_EQ(manager.lastAsker(), 0U) << "it comes up by itself";

    hand({"mousemove", "50", "50", "click", "1"});
    EXPECT_FALSE(isToldToStayBehind(*ask()));
    EXPECT_NE(manager.takeLastAsker(), 0U);

    // Where it follows the pointer, it goes to what lies below a menu.
    song->takeKeyboard();
    desktop.settle();
    // The keyboard goes to the other program at the very end of the click. A question directly
    // afterwards is still the answer to that click, one after half a second is not.
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind == InputEvent::Kind::ButtonUp)
            others.takeKeyboard();
    };
    hand({"click", "1"});
    ask();
    EXPECT_NE(manager.takeLastAsker(), 0U);
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    ask();
    EXPECT_EQ(manager.lastAsker(), 0U) << "he has gone back to his letter at once";
    const auto menu = desktop.system->createWindow({.kind = WindowKind::PopUp, .frame = {0, 0, 50, 50}}, handler);
    menu->show();
    song->takeKeyboard();
    menu->holdPointer();
    desktop.settle();
    // Here the click closes a menu, and the keyboard goes away together with it. The command that
    // was chosen may need longer, so its question is still what the user wants after half a
    // second.
    handler.onInput = [&](const InputEvent&) {
        menu->hide();
        others.takeKeyboard();
    };
    hand({"click", "1"});
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    ask();
    EXPECT_NE(manager.lastAsker(), 0U) << "the command of the menu has taken its time";
}

// i3 would end it for each window that asks to be used.
TEST_F(XWindowSystemTest, LeavesTheSongItsFullscreenWhenAPanelIsOpened) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    manager.setName("i3");
    const auto song = open({0, 0, 100, 100}, handler);
    manager.work();
    song->takeKeyboard();
    desktop.settle();
    const auto mixer = desktop.system->createWindow({.frame = {0, 0, 9, 9}, .isPanel = true}, handler);
    const auto question = desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 0, 9, 9}}, handler);
    const auto filePanel = desktop.system->createWindow(
        {.kind = WindowKind::Floating, .frame = {0, 0, 9, 9}, .parent = mixer->handle(), .isPanel = true}, handler);
    // In both turns the same three panels are opened: a plain one, a question and one with a
    // parent. With a fullscreen song none may ask to be used; without one all of them have to.
    for (const bool isFullscreen : {true, false}) {
        manager.setFullscreen(song->handle(), isFullscreen);
        for (Window* panel : {mixer.get(), question.get(), filePanel.get()}) {
            panel->show();
            panel->bringToFront();
            desktop.settle();
            manager.work();
            EXPECT_EQ(manager.takeLastAsker() == 0, isFullscreen);
        }
        const std::vector<uint32_t> owner = others.property(mixer->handle(), "WM_TRANSIENT_FOR");
        // Only in fullscreen does the mixer belong to the song, so that the manager shows it in
        // front. Otherwise it is left without that owner.
        EXPECT_EQ(owner == std::vector{static_cast<uint32_t>(song->handle())}, isFullscreen) << "it would stay unseen";
        // Hidden again, so that the next turn opens them anew.
        for (Window* panel : {mixer.get(), question.get(), filePanel.get()})
            panel->hide();
    }
}

// Behind it nobody would see that the program waits for an answer.
TEST_F(XWindowSystemTest, OpensPanelsInFrontOfASongThatIsAlwaysOnTop) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const auto open = [&](bool isPanel) {
        auto window = desktop.system->createWindow({.frame = {0, 0, 9, 9}, .isPanel = isPanel}, handler);
        window->showAtOnce();
        manager.work();
        desktop.settle();
        manager.work();
        return window;
    };
    const auto use = [&](Window& window) {
        window.takeKeyboard();
        desktop.settle();
    };
    const auto isOnTop = [&](const auto& window) {
        // Any state counts. In this test the only one that the manager writes is that of being on
        // top, and taking it away leaves the property empty.
        return !others.property(window->handle(), "_NET_WM_STATE").empty();
    };
    auto song = open(false);
    use(*song);
    const auto mixer = open(true);
    EXPECT_FALSE(isOnTop(mixer));
    manager.setOnTop(song->handle(), true);
    desktop.settle();
    // The mixer was open before the song was put on top, and has to follow when it is called. A
    // panel that is opened while the mixer is used gets it as well, though the mixer is no song.
    mixer->bringToFront();
    manager.work();
    EXPECT_TRUE(isOnTop(mixer)) << "that was open before";
    use(*mixer);
    const auto preferences = open(true);
    EXPECT_TRUE(isOnTop(preferences));

    // When the song is no longer on top, the panels have to give it up too. The same holds at the
    // end when the song is closed: there the mixer must not stay in front of everything.
    manager.setOnTop(song->handle(), false);
    desktop.settle();
    manager.work();
    EXPECT_FALSE(isOnTop(mixer) || isOnTop(preferences)) << "they would hide other programs";
    manager.setOnTop(song->handle(), true);
    use(*song);
    mixer->bringToFront();
    manager.work();
    EXPECT_TRUE(isOnTop(mixer));
    song.reset();
    manager.work();
    EXPECT_FALSE(isOnTop(mixer));
}

// It may be the Tune Depot, from which he drags sounds into the song.
TEST_F(XWindowSystemTest, OpensPanelsInFrontOfAnotherWindowThatIsAlwaysOnTop) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    // The manager works twice, because what our program asks for after the first time has to be
    // carried out before the test looks.
    const auto settle = [&] {
        manager.work();
        desktop.settle();
        manager.work();
    };
    const auto open = [&](WindowKind kind, bool isPanel) {
        auto window = desktop.system->createWindow({.kind = kind, .frame = {0, 0, 9, 9}, .isPanel = isPanel}, handler);
        window->showAtOnce();
        settle();
        return window;
    };
    const auto use = [&](Window& window) {
        window.takeKeyboard();
        settle();
    };
    const auto isOnTop = [&](const auto& window) {
        return !others.property(window->handle(), "_NET_WM_STATE").empty();
    };
    const auto song = open(WindowKind::Document, false);
    const auto depot = open(WindowKind::Floating, false);
    manager.setOnTop(depot->handle(), true);
    use(*song);
    const auto preferences = open(WindowKind::Document, true);
    EXPECT_TRUE(isOnTop(preferences));
    use(*preferences);
    const auto question = open(WindowKind::Floating, true);
    EXPECT_FALSE(isOnTop(question)) << "nobody waits for it yet";
    // The question is opened as a panel and stays as it is until it calls the user. From then on
    // somebody waits for it, and it must be seen in front of the depot.
    question->callUser();
    settle();
    EXPECT_TRUE(isOnTop(question));

    manager.setName("IceWM"); // which raises the song before it is used
    // The song and then the preferences are raised, so the preferences are in front. Using the
    // song must take them off the top and put them behind it; the question that waits for an
    // answer stays on top.
    manager.raise(song->handle());
    manager.raise(preferences->handle());
    use(*song);
    EXPECT_FALSE(isOnTop(preferences)) << "the song would stay behind them";
    EXPECT_EQ(manager.frontWindows(4).at(0), preferences->handle()) << "behind the song and what floats over it";
    EXPECT_TRUE(isOnTop(question));
    question->hide();
    settle();
    EXPECT_FALSE(isOnTop(question)) << "it may come back without the Tune Depot";
}

// With the keyboard it would lie unseen behind that song.
TEST_F(XWindowSystemTest, BringsAPanelThatIsCalledFromTheTaskbarBeforeAnotherSongThatIsAlwaysOnTop) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const auto open = [&](PixelRect frame, bool isPanel) {
        auto window = desktop.system->createWindow({.frame = frame, .isPanel = isPanel}, handler);
        window->showAtOnce();
        manager.work();
        desktop.settle();
        return window;
    };
    const auto use = [&](Window& window) {
        window.takeKeyboard();
        desktop.settle();
        manager.work();
    };
    const auto song = open({100, 0, 50, 50}, false);
    const auto otherSong = open({150, 0, 50, 50}, false);
    const auto preferences = open({0, 0, 50, 50}, true);
    manager.setOnTop(otherSong->handle(), true);
    const auto isOnTop = [&] { return !others.property(preferences->handle(), "_NET_WM_STATE").empty(); };
    // The panel now lies below a title bar of 41 in a frame at the corner: 25,66 is in the panel,
    // 25,20 in its title bar and 125,25 in the song.
    manager.putIntoFrame(preferences->handle(), 50, 91);
    const std::array<const char*, 2> panel = {"25", "66"}, titleBar = {"25", "20"}, elsewhere = {"125", "25"};
    for (const auto& pointer : {panel, titleBar, elsewhere}) {
        use(*song);
        EXPECT_FALSE(isOnTop());
        hand({"mousemove", pointer[0], pointer[1]});
        // With the pointer on the panel or its title bar, the keyboard may have come with the
        // pointer and proves no wish. With the pointer elsewhere somebody has called the panel
        // from outside, and then it goes on top.
        use(*preferences);
        // The entries are compared by their addresses, which the copy in the loop has kept, so
        // this holds for the last row alone.
        EXPECT_EQ(isOnTop(), pointer == elsewhere) << "the keyboard may follow the pointer that only passes";
    }
}

// Or KWin would show "Save changes?" in front of another song. Openbox brings the song to the user with it.
TEST_F(XWindowSystemTest, AsksBesideTheSongThatWasJustAskedFor) {
    // The expected workspace of the question: that of the unsaved song, 1, or with Openbox that of
    // the song with the keyboard, 0. The owner is the unsaved song in both cases.
    const std::pair<const char*, uint32_t> rows[] = {{"KWin", 1}, {"Openbox", 0}};
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const auto song = open({0, 0, 100, 100}, handler);
    const auto unsavedSong = open({0, 0, 100, 100}, handler);
    manager.work();
    manager.moveToWorkspace(song->handle(), 0);
    manager.moveToWorkspace(unsavedSong->handle(), 1);
    song->takeKeyboard();
    desktop.settle();
    for (const auto& [name, workspace] : rows) {
        manager.setName(name);
        // The question is made right after this call, with no event worked off in between. So the
        // program has to remember by itself which song it has just asked for, as the keyboard is
        // still with the other one.
        unsavedSong->bringToFront();
        const auto question =
            desktop.system->createWindow({.kind = WindowKind::Floating, .frame = {0, 0, 9, 9}}, handler);
        question->showAtOnce();
        manager.work();
        EXPECT_EQ(others.property(question->handle(), "WM_TRANSIENT_FOR").at(0), unsavedSong->handle()) << name;
        EXPECT_EQ(others.property(question->handle(), "_NET_WM_DESKTOP"), std::vector<uint32_t>{workspace}) << name;
    }
}

// Openbox would put it behind the transport bar, together with the panel that it belongs to.
TEST_F(XWindowSystemTest, KeepsTheFilePanelOfAnExportOutOfTheGroupOfTheSongs) {
    SlowWindowManager manager;
    Stranger others({0, 0, 1, 1});
    const auto song = open({0, 0, 100, 100}, handler);
    const auto panel = desktop.system->createWindow({.frame = {0, 0, 90, 90}, .isPanel = true}, handler);
    const auto filePanel = desktop.system->createWindow(
        {.kind = WindowKind::Floating, .frame = {0, 0, 9, 9}, .parent = panel->handle(), .isPanel = true}, handler);
    desktop.settle();
    // The song has a group leader, while the panel has none; the file panel has the panel as
    // parent and must do as that does, although it is a floating window.
    EXPECT_FALSE(others.property(song->handle(), "WM_CLIENT_LEADER").empty());
    EXPECT_TRUE(others.property(panel->handle(), "WM_CLIENT_LEADER").empty());
    EXPECT_TRUE(others.property(filePanel->handle(), "WM_CLIENT_LEADER").empty());
}

TEST_F(XWindowSystemTest, TellsAtOnceHowFarTheWheelWasTurnedMeanwhile) {
    const auto window = open({0, 0, 200, 120}, handler);
    hand({"mousemove", "50", "50"});
    // Nothing is worked off while the hand turns the wheel, so all clicks are waiting when
    // settle() begins.
    Process person =
        Process::start({.program = "xdotool",
                        .arguments = {"click", "--repeat", "20", "--delay", "1", "5", "click", "4", "click", "1"}});
    while (person.isRunning())
        sleepFor(Milliseconds(1));
    handler.events.clear();
    desktop.settle();
    // Twenty steps down become one event of -20. The step up stays apart as 1 and isn't set off
    // against them, and press and release follow as the third and fourth event.
    ASSERT_EQ(handler.events.size(), 4);
    EXPECT_EQ(handler.events[0].wheelSteps, -20);
    EXPECT_EQ(handler.events[1].wheelSteps, 1);
    EXPECT_EQ(handler.events[2].kind, InputEvent::Kind::ButtonDown);
}

// Zooming out in a large song takes longer than a key needs to repeat itself.
TEST_F(XWindowSystemTest, GoesOnForNoKeyThatIsNotHeldAnyMore) {
    const auto window = open({0, 0, 200, 120}, handler);
    window->takeKeyboard();
    desktop.settle();
    handler.events.clear();
    // The key is held for 1.5 seconds, and the server queues many repeats meanwhile. One of them
    // may remain, since the key is up by the time they are read: press, one repeat and release
    // make three.
    Process person =
        Process::start({.program = "xdotool", .arguments = {"keydown", "b", "sleep", "1.5", "keyup", "b"}});
    while (person.isRunning())
        sleepFor(Milliseconds(1));
    desktop.settle();
    ASSERT_EQ(handler.events.size(), 3);
    EXPECT_FALSE(handler.events[0].isRepeat);
    EXPECT_TRUE(handler.events[1].isRepeat);
    EXPECT_EQ(handler.events[2].kind, InputEvent::Kind::KeyUp);
}

TEST_F(XWindowSystemTest, DrawsOnlyTheLastOfSeveralSizes) {
    const auto window = open({0, 0, 100, 100}, handler);
    SlowWindowManager others;
    // The window gets three sizes before our program has a turn. It is to make one picture, for
    // 160 by 90, and tell the handler once.
    for (const uint32_t width : {120, 140, 160})
        others.resize(window->handle(), width, 90);
    desktop.settle();
    EXPECT_EQ(window->picture().bounds(), (PixelRect{0, 0, 160, 90}));
    EXPECT_EQ(handler.resizeCount, 1);
}

TEST_F(XWindowSystemTest, KeepsTheSizeThatASlowDesktopIsStillToGiveIt) {
    SlowWindowManager manager;
    const auto window = open({0, 0, 200, 100}, handler);
    manager.work();
    desktop.settle();
    // Waits up to a second, 50 times 20 ms, because the program gives the desktop some time before
    // it believes that its own wish was not followed.
    const auto frameBecomes = [&](int width, int height) {
        for (int step = 0; step < 50 && !window->frame().hasSizeOf({0, 0, width, height}); ++step)
            desktop.system->processInput(Milliseconds(20));
        return window->frame().hasSizeOf({0, 0, width, height});
    };
    // The manager has not had its turn, so the new size is only a request. What it tells next is
    // the old size and must not be taken for a refusal; the size stays 206 high before and after
    // the request is carried out.
    window->setFrame({0, 0, 450, 206});
    manager.tellFrame(window->handle(), {0, 0, 200, 100}); // it has not come to the new size yet
    desktop.settle();
    EXPECT_EQ(window->frame().height, 206);
    manager.work();
    desktop.settle();
    EXPECT_EQ(window->frame().height, 206);
    EXPECT_EQ(handler.resizeCount, 1);

    manager.resize(window->handle(), 300, 250); // by the user's hand
    EXPECT_TRUE(frameBecomes(300, 250));
    window->setFrame({0, 0, 400, 400});
    // This time the request is not carried out, and the size told here is what stays. After a
    // while the window has to accept it.
    manager.tellFrame(window->handle(), {0, 0, 300, 250}); // which is its last word
    EXPECT_TRUE(frameBecomes(300, 250));
}

TEST_F(XWindowSystemTest, KeepsAHeightThatNobodyCanChangeHoweverLateTheDesktopObeys) {
    SlowWindowManager manager;
    const auto window = open({0, 0, 200, 56}, handler);
    manager.work();
    desktop.settle();
    // The height is fixed to 72 by equal limits. The desktop still tells 56, so the window takes
    // over the new width of 300 and keeps its own height.
    window->setSizeLimits({100, 72}, {400, 72});
    window->setFrame({0, 0, 200, 72}); // for a menu
    manager.tellFrame(window->handle(), {0, 0, 300, 56});
    for (int step = 0; step < 50 && window->frame().width != 300; ++step)
        desktop.system->processInput(Milliseconds(20));
    EXPECT_EQ(window->frame(), (PixelRect{0, 0, 300, 72}));
}

TEST_F(XWindowSystemTest, KnowsShortCutsOnKeyboardsWithOtherLetters) {
    const auto window = open({0, 0, 100, 100}, handler);
    window->takeKeyboard();
    desktop.settle();
    // The keys are given by their place on the keyboard. With Russian or Greek letters the
    // shortcut must be the one that the same place has on an American keyboard, also where the
    // Latin layout is the second or missing altogether.
    const std::pair<const char*, Key> keys[] = {
        {"24", static_cast<Key>(u'Q')}, {"52", Key::Z}, {"59", Key::Comma}, {"34", Key::LeftBracket}};
    for (const char* layouts : {"us,ru", "ru,us", "ru", "gr"}) {
        desktop.run("setxkbmap", {layouts});
        for (const auto& [code, key] : keys) {
            hand({"key", "ctrl+" + std::string(code)});
            const InputEvent* event = handler.last(InputEvent::Kind::KeyDown);
            ASSERT_TRUE(event) << layouts;
            EXPECT_EQ(event->key, key) << layouts;
        }
    }
}

TEST_F(XWindowSystemTest, KnowsDigitsThatNeedShift) {
    const auto window = open({0, 0, 100, 100}, handler);
    window->takeKeyboard();
    desktop.settle();
    // On French and Belgian keyboards the digits need Shift, yet the key counts as the digit even
    // without it. A sign that has a key of its own and comes without Shift goes first, such as the
    // plus on the Czech keyboard.
    const struct {
        const char* layout;
        const char* code;
        Key key;
    } rows[] = {{"fr", "10", static_cast<Key>(u'1')},
                {"be", "19", Key::Digit0},
                {"fr", "15", Key::Minus},
                {"cz", "10", Key::Plus},
                {"us", "10", static_cast<Key>(u'1')}};
    for (const auto& [layout, code, key] : rows) {
        desktop.run("setxkbmap", {layout});
        hand({"key", "alt+" + std::string(code)});
        const InputEvent* event = handler.last(InputEvent::Kind::KeyDown);
        ASSERT_TRUE(event) << layout;
        EXPECT_EQ(event->key, key) << layout << ' ' << code;
    }
}

TEST_F(XWindowSystemTest, IsSeenWholeWhileItsProgramIsAtWork) {
    SlowWindowManager manager;
    for (const bool isPanel : {true, false}) { // a song may be given another size
        const auto window = desktop.system->createWindow({.frame = {0, 0, 9, 9}}, handler);
        // Equal limits make the size fixed, as that of a panel is. The window without limits is
        // the one that may be given another size.
        if (isPanel)
            window->setSizeLimits({9, 9}, {9, 9});
        Painter(window->picture()).fill({0, 0, 9, 9}, 0xFFFF0000);
        window->showAtOnce();
        manager.work(); // and from then on nobody asks for events
        ASSERT_TRUE(manager.shows(window->handle()));
        if (!isPanel)
            manager.resize(window->handle(), 20, 20);
        // Our program does not get a turn after the window was shown, so the red must come from
        // what the server knows already. In the window that has grown, 13 is 9 + 4: there the red
        // would be seen if the picture were repeated like tiles.
        const bool isRed = manager.readPixel(window->handle(), isPanel ? 4 : 13, 4) == 0xFF0000;
        EXPECT_EQ(isRed, isPanel) << "its picture is seen once";
    }
}

TEST_F(XWindowSystemTest, StaysHiddenThoughTheWindowManagerShowsItLate) {
    SlowWindowManager manager;
    const auto window = desktop.system->createWindow({.frame = {0, 0, 9, 9}}, handler);
    window->showAtOnce();
    // Both requests are out before the manager has its turn, and it carries out the first one. The
    // window appears although it was hidden, and our program must take it away as soon as it sees
    // that.
    window->hide();
    desktop.settle();
    manager.work();
    ASSERT_TRUE(manager.shows(window->handle()));
    desktop.settle();
    // The manager reads events only in work(), so it has this from the notice that hide() sent: a
    // window that was not shown yet causes none by itself.
    EXPECT_EQ(manager.withdrawnWindow(), window->handle());
    EXPECT_FALSE(manager.shows(window->handle()));
}

TEST_F(XWindowSystemTest, AppearsWhereItWasBefore) {
    SlowWindowManager manager;
    const auto window = open({30, 40, 200, 100}, handler);
    manager.work();
    window->hide();
    // The window is moved while it is hidden. That must not become its frame, and showing it has
    // to ask for the old place again, so that both our frame and the server say 30,40.
    manager.move(window->handle(), 30, 20); // where its title bar was, as Metacity does
    desktop.settle();
    EXPECT_EQ(window->frame(), (PixelRect{30, 40, 200, 100}));
    window->showAtOnce();
    manager.work();
    desktop.settle();
    EXPECT_EQ(window->frame(), (PixelRect{30, 40, 200, 100}));
    EXPECT_EQ(manager.placeOf(window->handle()), (PixelPoint{30, 40}));
}

TEST_F(XWindowSystemTest, StaysInItsPlaceWhileItsFrameIsOnTheWayThere) {
    SlowWindowManager manager;
    const auto window = open({300, 400, 200, 100}, handler);
    manager.work();
    // The server now tells the window places within the frame, where it lies at 0,41. None of
    // these may be taken for a place on the screen, so the frame stays at 300,400.
    const uintptr_t frame = manager.putIntoFrame(window->handle(), 200, 141);
    desktop.settle();
    EXPECT_EQ(window->frame(), (PixelRect{300, 400, 200, 100}));
    // What the manager tells by a sent event is a place on the screen and is believed, unless our
    // own wish for another place is still on its way, as it is further down.
    manager.tellFrame(window->handle(), {310, 420, 200, 100}); // it would rather have it there
    desktop.settle();
    EXPECT_EQ(window->frame(), (PixelRect{310, 420, 200, 100}));
    window->setFrame({50, 60, 200, 100});
    manager.tellFrame(window->handle(), {310, 420, 200, 100}); // it has not heard of that yet
    desktop.settle();
    EXPECT_EQ(window->frame(), (PixelRect{50, 60, 200, 100}));
    window->setFrame({310, 420, 200, 100});
    manager.work();
    manager.move(window->handle(), 0, 41);
    // The frame goes to 379, and with the 41 of the title bar the window is at 420, where it was
    // wanted.
    manager.move(frame, 310, 379);
    // The server reports this with the place in the frame, 0,41. Only the new width may be taken
    // from that.
    manager.resize(window->handle(), 220, 100); // by the user's hand; the place is that in the frame
    for (int step = 0; step < 50 && window->frame().width != 220; ++step)
        desktop.system->processInput(Milliseconds(20));
    EXPECT_EQ(window->frame(), (PixelRect{310, 420, 220, 100}));
}

TEST_F(XWindowSystemTest, LeavesTheKeyboardToTheWindowManager) {
    SlowWindowManager manager;
    const auto window = open({0, 0, 200, 100}, handler);
    manager.work();
    window->takeKeyboard();
    desktop.settle();
    ASSERT_TRUE(window->hasKeyboard());
    // Where there is a window manager it decides who gets the keyboard next, so a window of its
    // own on the screen keeps it until then.
    window->letKeyboardGo();
    desktop.settle();
    EXPECT_TRUE(window->hasKeyboard());
}

TEST_F(XWindowSystemTest, GetsTheKeyboardThatItHasTakenBeforeTheWindowManagerShowsIt) {
    SlowWindowManager manager;
    const auto window = open({0, 0, 200, 100}, handler);
    // The server gives the keyboard to no window that isn't shown. The wish has to be remembered
    // and carried out when the manager has shown the window.
    window->takeKeyboard();
    desktop.settle();
    ASSERT_FALSE(window->hasKeyboard());
    manager.work();
    desktop.settle();
    EXPECT_TRUE(window->hasKeyboard());
}

TEST_F(XWindowSystemTest, KeepsTheKeyboardThatItHasTakenSinceAnotherOneAskedForIt) {
    SlowWindowManager manager;
    const auto window = open({0, 0, 200, 100}, handler);
    manager.work();
    for (const bool hasKeyboard : {false, true}) {
        Recorder others;
        // The manager has not shown this one yet, so its wish for the keyboard is waiting. Then
        // the first window takes it, and the older wish must not come true when work() shows the
        // other.
        const auto other = open({0, 200, 200, 100}, others);
        other->takeKeyboard();
        ASSERT_EQ(window->hasKeyboard(), hasKeyboard);
        window->takeKeyboard();
        manager.work();
        desktop.settle();
        EXPECT_TRUE(window->hasKeyboard());
        EXPECT_FALSE(other->hasKeyboard());
    }
}

// Xfwm tells only later that another workspace is seen.
TEST_F(XWindowSystemTest, KnowsWhichWindowsAreSeenTogether) {
    // This number stands for all workspaces. Two windows on the same one are together even if
    // another is said to be seen; a window on all of them is together with the other only while
    // that one's workspace is seen.
    constexpr uint32_t all = 0xFFFFFFFF;
    const struct {
        uint32_t workspace, otherWorkspace, seenWorkspace;
        bool areSeenTogether;
    } rows[] = {{1, 1, 0, true}, {0, 1, 1, false}, {all, 1, 1, true}, {all, 1, 0, false}, {all, all, 1, true}};
    const auto window = open({0, 0, 200, 100}, handler);
    const auto other = open({0, 200, 200, 100}, handler);
    EXPECT_TRUE(window->sharesWorkspaceWith(*other)) << "where there is only one";
    XConnection connection;
    const auto tell = [&](uintptr_t target, const char* name, uint32_t workspace) {
        const uint32_t value[] = {workspace};
        connection.setProperty(static_cast<xcb_window_t>(target), connection.atom(name), XCB_ATOM_CARDINAL, value);
    };
    for (const auto& [workspace, otherWorkspace, seenWorkspace, areSeenTogether] : rows) {
        tell(window->handle(), "_NET_WM_DESKTOP", workspace);
        tell(other->handle(), "_NET_WM_DESKTOP", otherWorkspace);
        tell(connection.root(), "_NET_CURRENT_DESKTOP", seenWorkspace);
        // The test does not settle afterwards, so sharesWorkspaceWith() has to take in the changes
        // that have arrived before it answers.
        connection.property(connection.root(), XCB_ATOM_WM_NAME); // whose answer says that they are there
        EXPECT_EQ(window->sharesWorkspaceWith(*other), areSeenTogether) << workspace << " " << otherWorkspace;
        EXPECT_EQ(other->sharesWorkspaceWith(*window), areSeenTogether);
    }
}

TEST_F(XWindowSystemTest, ClosesAMenuWhenTheUserGoesToAnotherWorkspace) {
    Stranger others({0, 0, 100, 100});
    SlowWindowManager manager;
    const auto song = open({0, 0, 100, 100}, handler);
    const auto menu = desktop.system->createWindow({.kind = WindowKind::PopUp, .frame = {0, 0, 50, 50}}, handler);
    menu->show();
    menu->holdPointer();
    ASSERT_TRUE(menu->holdsPointer());
    // The menu holds the pointer, and would keep it from all other programs if it stayed open on a
    // workspace that is out of sight. It has to close and let the pointer go.
    manager.showWorkspace(1);
    desktop.settle();
    EXPECT_FALSE(menu->isVisible());
    EXPECT_TRUE(others.canTakePointer());
}

// KWin leaves the keyboard with a window on all workspaces, when the user goes to the next one with it.
TEST_F(XWindowSystemTest, TellsTheWindowWithTheKeyboardThatOthersAreSeen) {
    SlowWindowManager manager;
    const auto song = open({0, 0, 200, 100}, handler);
    Recorder user;
    const auto bar = open({0, 200, 200, 100}, user);
    manager.work();
    bar->takeKeyboard();
    desktop.settle();
    // Three ways in which the set of seen windows changes. The handler of the bar, which has the
    // keyboard, must hear of each; the song's handler must hear of none.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"another workspace", [&] { manager.showWorkspace(1); }},
        {"a song sent away", [&] { manager.moveToWorkspace(song->handle(), 1); }},
        {"a minimised song", [&] { manager.minimize(song->handle()); }}};
    for (const auto& [name, change] : changes) {
        user.areOthersSeen = false;
        change();
        desktop.settle();
        EXPECT_TRUE(user.areOthersSeen) << name;
    }
    EXPECT_FALSE(handler.areOthersSeen);
}

// i3 says that it is hidden, as others do of minimised ones.
TEST_F(XWindowSystemTest, KnowsASongBehindAnotherTabFromAMinimizedOne) {
    SlowWindowManager manager;
    const auto song = open({0, 0, 200, 100}, handler);
    // The same state on the same window means two things, depending on the name of the manager, so
    // the answer has to follow when the name changes.
    for (const auto& [name, isMinimized] : {std::pair("i3", false), std::pair("Openbox", true)}) {
        manager.setName(name);
        manager.tellMinimized(song->handle());
        desktop.settle();
        EXPECT_EQ(song->isMinimized(), isMinimized) << name;
    }
}

/// What the user has chosen for all programs.
class Settings {
public:
    explicit Settings(std::string_view resources) {
        // Written to where X programs look for the user's resources. The round trip makes sure
        // that it is there before another connection reads it.
        _connection.setProperty(_connection.root(), XCB_ATOM_RESOURCE_MANAGER, XCB_ATOM_STRING, resources);
        const XReply<xcb_get_input_focus_reply_t> reply(
            xcb_get_input_focus_reply(_connection, xcb_get_input_focus(_connection), nullptr));
    }

private:
    XConnection _connection; // stays, or the server begins anew
};

TEST(XWindowSystem, ShowsEverythingLargerWhereTextsAreToBeLarge) {
    const auto findDotsPerPixel = [](const char* resources) {
        const Settings settings(resources);
        // The connection is made after the settings were written and while they still exist, and
        // reads them anew in each call.
        return XConnection().scale().dotsPerPixel;
    };
    const TestDesktop desktop("3840x2160x24");
    // 96 dots per inch count as one dot per pixel, so 192 gives 2 and 288 gives 3. 144 would be
    // one and a half and stays 1, and a value that is no number is ignored.
    EXPECT_EQ(findDotsPerPixel(""), 1);
    EXPECT_EQ(findDotsPerPixel("Xft.dpi:\t144\n"), 1);
    EXPECT_EQ(findDotsPerPixel("Xcursor.size:\t48\nXft.dpi:\t192\nXft.hinting:\t1\n"), 2);
    EXPECT_EQ(findDotsPerPixel("Xft.dpi: 288"), 3);
    EXPECT_EQ(findDotsPerPixel("Xft.dpi:\tnan\n"), 1);
    // Sets DISPLAY to the smaller server, so the last question goes there although the first one
    // still runs.
    const TestDesktop smallDesktop("1920x1080x24");
    EXPECT_EQ(findDotsPerPixel("Xft.dpi:\t192\n"), 1) << "the transport bar would have no room";
}

class FineScreenTest : public XWindowSystemTest {
protected:
    // The base class has already connected a window system before the settings were written. They
    // are there when this body runs, as members come first, and the new window system finds them.
    FineScreenTest() : XWindowSystemTest("2560x1600x24") { desktop.system = std::make_unique<XWindowSystem>(); }

    const Settings settings{"Xft.dpi:\t192\n"};
};

TEST_F(FineScreenTest, IsSharpAndMeetsThePointer) {
    // Everything outside the window system counts in pixels of two dots: a screen of 2560 by 1600
    // dots has 1280 by 800 of them.
    EXPECT_EQ(desktop.system->screens(), (std::vector<PixelRect>{{0, 0, 1280, 800}}));
    const auto window = open({50, 25, 100, 60}, handler);
    EXPECT_EQ(window->frame(), (PixelRect{50, 25, 100, 60}));
    const auto readDots = [&](const std::string& place) {
        // One byte for each dot of the screen, not for each pixel of ours.
        return desktop.run("import", {"-window", "root", "-crop", place, "-depth", "8", "gray:-"});
    };
    const auto draw = [&] {
        Surface& picture = window->picture();
        picture.clear(0xFF000000);
        // 10.5 pixels are 21 dots. With the window at dot 100 the white covers the dots 121 and
        // 122, so reading four from 120 gives black, white, white, black.
        Painter(picture).fill({10.5, 10, 1, 1}, 0xFFFFFFFF);
        // Goes to the last pixels of the picture, 98 and 59, which are the dots 296 and 168 on the
        // screen. The half pixel must survive the copy.
        picture.copy(picture, {10, 10, 2, 1}, {picture.width() - 2, picture.height() - 1}); // as in scrolling
        window->present({{picture.bounds()}});
    };
    draw();
    const std::string halfAPixelFurther("\0\xFF\xFF\0", 4);
    EXPECT_EQ(readDots("4x1+120+70"), halfAPixelFurther);
    EXPECT_EQ(readDots("4x1+296+169"), halfAPixelFurther);
    // In dots this is 21 from the corner of the window each way, half of which is 10.5 and counts
    // as pixel 10.
    hand({"mousemove", "121", "71", "click", "1"});
    EXPECT_EQ(handler.last(InputEvent::Kind::ButtonDown)->position, (PixelPoint{10, 10}));
    EXPECT_EQ(handler.last(InputEvent::Kind::ButtonDown)->screenPosition, (PixelPoint{60, 35}));

    // The user need not keep to our pixels, and what we don't change stays as he has it.
    hand({"search", "--name", "Song", "windowmove", "--sync", "100", "50", "windowsize", "--sync", "151", "81"});
    // The window now has an odd number of dots, 151 by 81. A pixel that is only half there counts
    // as a whole one: 76 by 41.
    EXPECT_EQ(window->frame(), (PixelRect{50, 25, 76, 41}));
    draw();
    EXPECT_EQ(readDots("3x1+249+131"), halfAPixelFurther.substr(0, 3));
    window->setFrame({50, 25, 76, 50});
    draw();
    EXPECT_EQ(readDots("3x1+249+150"), halfAPixelFurther.substr(0, 3));
    hand({"mousemove", "122", "71", "click", "1"});
    EXPECT_EQ(handler.last(InputEvent::Kind::ButtonDown)->position, (PixelPoint{10, 10}));
}

TEST_F(FineScreenTest, DropsWhatIsDraggedBelowThePointer) {
    Recorder targetHandler;
    const auto source = open({0, 0, 100, 100}, handler);
    const auto target = open({200, 0, 100, 100}, targetHandler);
    target->acceptDrops(true);
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind == InputEvent::Kind::ButtonDown)
            desktop.system->drag(*source, std::make_shared<TransferData>(), CopyDragOperation, nullptr, {}, nullptr);
    };
    // The hand works in dots: 510 and 104 are 255 and 52 in pixels, and 55 and 52 in the target at
    // 200.
    hand({"mousemove", "100", "100", "mousedown", "1", "sleep", "0.1", "mousemove", "510", "104", "mouseup", "1"});
    EXPECT_EQ(targetHandler.dropPlace, (PixelPoint{55, 52}));
}

TEST_F(FineScreenTest, GivesAWindowThatIsClosedWhileItFillsTheScreenItsOwnFrameAgain) {
    constexpr PixelRect usual{50, 40, 300, 200};
    SlowWindowManager manager;
    const auto song = open(usual, handler);
    manager.work();
    sleepFor(Milliseconds(1100)); // the user has gone on for a while
    // The manager speaks in dots, so this is the whole screen, which our side sees as 1280 by 800.
    manager.resize(song->handle(), 2560, 1600);
    manager.tellFrame(song->handle(), {0, 0, 2560, 1600});
    desktop.settle();
    manager.setFullscreen(song->handle(), true);
    desktop.settle();
    ASSERT_EQ(song->frame(), (PixelRect{0, 0, 1280, 800}));
    ASSERT_EQ(song->usualFrame(), usual);
    // Hiding must give the window its usual frame back, so that whoever stores the frame of a
    // closed song doesn't store that of the screen.
    song->hide();
    EXPECT_EQ(song->frame(), usual);
}

TEST(XWindowSystem, ShowsItsColorsOnAllDisplays) {
    const struct {
        const char* screen;
        std::vector<std::string> options;
        size_t bytesPerPixel;
        uint32_t red;
    } displays[] = {
        {"640x480x8", {"-cc", "4"}, 1, 0x07},
        {"640x480x16", {}, 2, 0xF800},
        {"640x480x24", {"-extension", "RANDR", "-extension", "XFIXES", "-extension", "RENDER"}, 3, 0xFF0000},
        {"640x480x30", {}, 4, 0x3FF00000},
    };
    for (const auto& [screen, options, bytesPerPixel, red] : displays) {
        TestDesktop desktop(screen, options);
        ASSERT_TRUE(desktop.isOpen()) << screen;
        Recorder handler;
        const auto window = desktop.system->createWindow(
            {.kind = WindowKind::Document, .frame = {0, 0, 9, 9}, .title = "Song"}, handler);
        Painter(window->picture()).fill({0, 0, 9, 9}, 0xFFFF0000);
        window->show();
        desktop.settle();
        const PixelRect all{0, 0, 9, 9};
        window->present({&all, 1});
        const XReply<xcb_get_image_reply_t> image(
            xcb_get_image_reply(desktop.system->connection(),
                                xcb_get_image(desktop.system->connection(), XCB_IMAGE_FORMAT_Z_PIXMAP,
                                              static_cast<xcb_drawable_t>(window->handle()), 4, 4, 1, 1, ~0U),
                                nullptr));
        ASSERT_TRUE(image) << screen;
        uint32_t pixel = 0;
        // Copies only as many bytes as hold color; the rest of `pixel` stays zero, so that unused
        // bytes from the server can't disturb the comparison.
        std::memcpy(&pixel, xcb_get_image_data(image.get()), bytesPerPixel);
        EXPECT_EQ(pixel, red) << screen;
        EXPECT_FALSE(desktop.system->screens().empty());
    }
}

} // namespace
