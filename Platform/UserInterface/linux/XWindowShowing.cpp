// Whether a window is seen: shown, minimised, before or behind the others.

#include "Platform/UserInterface/linux/XWindow.h"
#include "Platform/UserInterface/linux/XWindowSystem.h"

#include <xcb/xcb_icccm.h>

namespace platform {

namespace {

constexpr std::string_view onTop = "_NET_WM_STATE_ABOVE";

} // namespace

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
        setFrame(frame());
    joinFullscreen();
    _handler.windowWillAppear();
    if (!_isManaged || hasFixedSize()) // the server repeats it where the desktop makes the window larger
        leavePictureToServer();
    tellWhetherKeyboardIsWanted();
    xcb_map_window(_connection, _id);
    if (const XWindow* used = findUsedWindow(); used && _options.kind == WindowKind::Floating)
        goToWorkspaceOf(*used); // KWin would put a panel behind the song
    joinWindowOnTop();
    if (_comesToFront)
        activate();
    xcb_flush(_connection);
}

// Else desktops give it to each new window.
void XWindow::tellWhetherKeyboardIsWanted() {
    constexpr uint32_t never[] = {0};
    const xcb_atom_t timeOfUse = _connection.atom("_NET_WM_USER_TIME");
    if (!leavesKeyboard()) {
        xcb_delete_property(_connection, _id, timeOfUse);
        return;
    }
    _connection.setProperty(_id, timeOfUse, XCB_ATOM_CARDINAL, never);
    _refusesKeyboard = _system.givesKeyboardToNewWindows();
    if (_refusesKeyboard)
        setHints();
}

// Mutter and Metacity show floating windows behind the others at first, whatever they were asked before. When they are
// busy, they and Xfwm show also what was hidden meanwhile. IceWM leaves a window behind the others that are on top.
void XWindow::didAppear() {
    if (std::exchange(_refusesKeyboard, false))
        setHints();
    if (!_isVisible)
        return withdraw();
    if (std::exchange(_comesToFront, false) && (_options.kind == WindowKind::Floating || _isOnTopWithOther))
        raise();
    if (_system.keyboardHeir() == _id)
        takeKeyboard();
    xcb_flush(_connection);
}

void XWindow::hide() {
    if (_hasKeyboard && leavesKeyboard())
        _system.userHasLeft(); // and has not just lost this one
    takeToldFrame();
    _toldFrame.reset();
    _isVisible = false;
    _isOnScreen = false;
    _callsUser = false;
    if (_system.keyboardHeir() == _id)
        _system.setKeyboardHeir(noWindow);
    letPointerGo();
    letKeyboardGo();
    leaveWindowOnTop();
    withdraw();
    goBackToUsualFrame();
    _system.passFloatingWindowsOn();
}

// Desktops forget that a hidden window has filled the screen.
void XWindow::goBackToUsualFrame() {
    _isMaximized = false;
    if (const std::optional<PixelRect> usual = std::exchange(_usualFrame, std::nullopt))
        setFrame(_scale.toPixels(*usual));
}

// A window manager that has not shown the window yet hears of it only by the message.
void XWindow::withdraw() const {
    xcb_unmap_window(_connection, _id);
    if (_isManaged) {
        xcb_unmap_notify_event_t event{};
        event.response_type = XCB_UNMAP_NOTIFY;
        event.event = _connection.root();
        event.window = _id;
        _connection.sendToWindowManager(event);
    }
    xcb_flush(_connection);
}

void XWindow::raise() const {
    const uint32_t above[] = {XCB_STACK_MODE_ABOVE};
    xcb_configure_window(_connection, _id, XCB_CONFIG_WINDOW_STACK_MODE, above);
}

void XWindow::bringToFront() {
    if (_isOnScreen && !_callsUser && leavesKeyboard())
        return; // Xfwm would give it the keyboard for being raised
    if (_isOnScreen)
        joinWindowOnTop();
    raise();
    if (const XWindow* used = _isOnScreen ? findUsedWindow() : nullptr; used && !sharesWorkspaceWith(*used)) {
        if (isSharedByDocuments() && used->isDocument())
            belongTo(used->_id); // Xfwm leaves a window on the workspace of its owner
        goToWorkspaceOf(*used);
    }
    if (_isOnScreen)
        activate();
    else
        _comesToFront = true;
    xcb_flush(_connection);
}

void XWindow::callUser() {
    _callsUser = true;
    bringToFront();
}

// Floating windows follow a document at once, not only when it has the keyboard: a panel that is opened meanwhile would
// still belong to the former one, and Xfwm brings that one to the front together with its panel.
//
// Asked by a program, and not by the user, KWin would not leave the workspace for a window on another one.
void XWindow::activate() const {
    if (!_isManaged)
        return;
    if (leavesKeyboard()) {
        if (_callsUser)
            askForState("_NET_WM_STATE_DEMANDS_ATTENTION", true);
        return;
    }
    const bool isUserHere = _system.find(findKeyboardOwner());
    const XWindow* fullscreen = isUserHere && _system.endsFullscreenForOthers() ? findFullscreenDocument() : nullptr;
    if (fullscreen && fullscreen != this)
        return; // a new window gets the keyboard by itself
    const uint32_t asker = isUserHere ? 2 : 1;
    _connection.sendMessage(_connection.root(), _id, _connection.atom("_NET_ACTIVE_WINDOW"),
                            {asker, _system.lastEventTime(), 0, 0, 0},
                            XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY);
    if (isDocument())
        _system.documentWasAskedFor(*this);
}

// Itself, or the one that it stands in front of, also by way of other panels.
const XWindow* XWindow::findFullscreenDocument() const {
    const XWindow* window = this;
    while (window && !(window->isDocument() && window->hasState("_NET_WM_STATE_FULLSCREEN")))
        window = _system.find(window->_owner);
    return window;
}

// Else a panel that doesn't float belongs to nobody, and i3 would show it behind the song.
void XWindow::joinFullscreen() {
    if (!_options.isPanel || _options.kind != WindowKind::Document || !_system.endsFullscreenForOthers())
        return;
    const XWindow* used = findUsedWindow();
    const XWindow* song = used ? used->findFullscreenDocument() : nullptr;
    if (song)
        return belongTo(song->_id);
    _owner = noWindow;
    xcb_delete_property(_connection, _id, XCB_ATOM_WM_TRANSIENT_FOR);
}

// It would hide each panel, also one that waits for the user, unless that belongs to a window on top. IceWM would never
// lower a window again that was so from the start.
void XWindow::joinWindowOnTop() {
    const bool isToBeSeen = _options.kind == WindowKind::Document || (_callsUser && !_system.keepsOwnersOnTop());
    const XWindow* owner = _system.find(_owner);
    if (!_isManaged || !_options.isPanel || !isToBeSeen || hasState(onTop) || (owner && owner->hasState(onTop)) ||
        !_system.hasWindowOnTop())
        return;
    _isOnTopWithOther = true;
    askForState(onTop, true);
}

void XWindow::comeBeforeWindowOnTop() {
    joinWindowOnTop();
    if (_isOnTopWithOther)
        raise();
}

void XWindow::leaveWindowOnTop() {
    if (std::exchange(_isOnTopWithOther, false))
        askForState(onTop, false);
}

// IceWM has raised that one before, and would leave this one in front of it.
void XWindow::leaveWindowOnTopFor(const XWindow& used) {
    if (!_isOnTopWithOther || _callsUser)
        return;
    leaveWindowOnTop();
    if (_system.raisesWithoutFloatingWindows())
        askForPlace(XCB_STACK_MODE_BELOW, used._id);
}

bool XWindow::isKeptOnTop() const { return _isOnScreen && !_isOnTopWithOther && hasState(onTop); }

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

void XWindow::askForState(std::string_view name, bool isWanted) const {
    _connection.sendMessage(_connection.root(), _id, _connection.atom("_NET_WM_STATE"),
                            {isWanted, _connection.atom(name), 0, 1, 0},
                            XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY);
}

bool XWindow::hasState(std::string_view name) const {
    const XConnection::Property states = _connection.property(_id, _connection.atom("_NET_WM_STATE"));
    return std::ranges::find(states.numbers(), _connection.atom(name)) != states.numbers().end();
}

void XWindow::didChangeState() {
    _isMaximized = hasState("_NET_WM_STATE_MAXIMIZED_VERT") && hasState("_NET_WM_STATE_MAXIMIZED_HORZ");
    keepUsualFrame(_isMaximized || hasState("_NET_WM_STATE_FULLSCREEN"));
    const bool isMinimized = hasState("_NET_WM_STATE_HIDDEN") && !_system.hidesWindowsBehindTabs();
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
    if (!isMinimized)
        forgetOwner(); // it came back without that
    _system.seenWindowsDidChange();
}

// That which is seen, for a window on all of them, or one that is still to come. The window's own comes first: Xfwm
// gives the keyboard to a window of the next workspace before it says that this one is seen.
uint32_t XWindow::findWorkspace() const {
    constexpr uint32_t all = 0xFFFFFFFF;
    const XConnection::Property own = _connection.property(_id, _connection.atom("_NET_WM_DESKTOP"));
    if (_isOnScreen && !own.numbers().empty() && own.numbers().front() != all)
        return own.numbers().front();
    const XConnection::Property seen =
        _connection.property(_connection.root(), _connection.atom("_NET_CURRENT_DESKTOP"));
    return seen.numbers().empty() ? 0 : seen.numbers().front();
}

bool XWindow::hasWorkspace() const {
    return _isOnScreen && _connection.property(_id, _connection.atom("_NET_WM_DESKTOP")).type != noAtom;
}

// What the user works at, for a window that serves others. KWin and Openbox show a question on the workspace of the
// song, though the user is at the mixer on another one. Asked for the mixer, KWin and Metacity would leave it on the
// workspace where it was, and others take the user there, to another song.
const XWindow* XWindow::findUsedWindow() const {
    const bool servesOthers = _options.isPanel || _options.kind == WindowKind::Floating;
    return _isManaged && servesOthers ? _system.findUsedWindow() : nullptr;
}

void XWindow::goToWorkspaceOf(const XWindow& other) const {
    _connection.sendMessage(_connection.root(), _id, _connection.atom("_NET_WM_DESKTOP"),
                            {other.findWorkspace(), 1, 0, 0, 0},
                            XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY);
}

// i3 shows a workspace on each monitor.
bool XWindow::sharesWorkspaceWith(const Window& other) const {
    const uint32_t workspace = findWorkspace();
    const uint32_t otherWorkspace = static_cast<const XWindow&>(other).findWorkspace();
    if (workspace == otherWorkspace)
        return true;
    const XConnection::Property corners =
        _connection.property(_connection.root(), _connection.atom("_NET_DESKTOP_VIEWPORT"));
    const std::span<const uint32_t> numbers = corners.numbers(); // x and y of each workspace
    const auto differ = [&](size_t axis) {
        const size_t own = 2 * size_t(workspace) + axis;
        const size_t others = 2 * size_t(otherWorkspace) + axis;
        return std::max(own, others) < numbers.size() && numbers[own] != numbers[others];
    };
    return differ(0) || differ(1);
}

// The window manager may take it away only after it was asked to keep it, or to bring it back.
void XWindow::didDisappear() {
    if (_system.isAnswerExpected(_keepingTime))
        setMinimized(false);
    else if (_isMinimized)
        updateOwner();
}

} // namespace platform
