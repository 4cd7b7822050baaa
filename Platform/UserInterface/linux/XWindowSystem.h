#pragma once

#include "Platform/Threads.h"
#include "Platform/UserInterface/WindowSystem.h"
#include "Platform/UserInterface/linux/XConnection.h"
#include "Platform/UserInterface/linux/XDragTarget.h"
#include "Platform/UserInterface/linux/XKeyboard.h"
#include "Platform/UserInterface/linux/XPointers.h"
#include "Platform/UserInterface/linux/XTransfers.h"

#include <map>

namespace platform {

class XDragSource;
class XWindow;

/// The desktop of an X server.
class XWindowSystem : public WindowSystem {
public:
    XWindowSystem();
    ~XWindowSystem() override;

    bool isOpen() const override { return _connection.isOpen() && _connection.colors(); }
    std::unique_ptr<Window> createWindow(const WindowOptions& options, WindowHandler& handler) override;
    PixelPoint sizeOfWindow(uintptr_t handle) const override;
    bool processInput(Milliseconds timeout) override;
    void wake() noexcept override;
    double now() const override;
    ScreenScale scale() const override { return _connection.scale(); }
    std::vector<PixelRect> screens() const override;
    PixelRect workArea(PixelPoint point) const override;
    PixelPoint pointerPosition() const override;
    uint8_t modifiers() const override;
    bool isKeyDown(Key key) const override { return _keyboard.isKeyDown(key); }
    void beep() override;
    void setClipboard(std::shared_ptr<const TransferData> data) override;
    std::shared_ptr<const TransferData> clipboard() override;
    DragOperation drag(Window& source, std::shared_ptr<const TransferData> data, uint8_t allowedOperations,
                       const Surface* image, PixelPoint hotSpot, const std::function<void()>& whileDragging) override;
    void endDrag() override;

    // -- For our windows and drags

    XConnection& connection() { return _connection; }
    XPointers& pointers() { return _pointers; }
    void add(XWindow& window);
    void remove(XWindow& window);
    XWindow* find(xcb_window_t id) const;
    /// Whether somebody draws frames around windows, and moves them.
    bool hasWindowManager() { return findWindowOfManager() != noWindow; }
    /// Whether the desktop may still be about to do what it was asked for at that time.
    bool isAnswerExpected(double timeOfAsking) const;
    /// KWin does so while another window than their owner is used: the transport bar would be missing beside the mixer.
    bool hidesUtilityWindows() { return isManagerCalled("KWin"); }
    /// i3 does so for each window that is to be used, and shows in front of a fullscreen only what belongs to it.
    bool endsFullscreenForOthers() { return isManagerCalled("i3"); }
    /// i3 says of these that they are hidden, as others do of minimised ones.
    bool hidesWindowsBehindTabs() { return isManagerCalled("i3"); }
    /// Fluxbox does so with the song that a question on top belongs to, also when that is gone.
    bool keepsOwnersOnTop() { return isManagerCalled("Fluxbox"); }
    /// Marco does so when they get another owner meanwhile, unless they were minimised themselves.
    bool losesWindowsOfMinimizedOwner() { return isManagerCalled("Metacity (Marco)"); }
    /// IceWM does so when a song in fullscreen is used after its transport bar.
    bool raisesWithoutFloatingWindows() { return isManagerCalled("IceWM"); }
    /// One of ours that has such a frame, or the root where none has.
    xcb_window_t findManagedWindow() const;
    XWindow* findWindowWithKeyboard() const;
    /// The same, or the document that is still to get it where it is.
    XWindow* findUsedWindow();
    /// Fluxbox does so, whatever they say of their use.
    bool givesKeyboardToNewWindows() { return isManagerCalled("Fluxbox"); }
    /// Stands for all our windows together.
    xcb_window_t windowGroup() const { return _windowGroup; }
    /// The one that hears of drags over that window.
    XWindow* findDropTarget(xcb_window_t id) const;
    /// One that the user keeps there.
    bool hasWindowOnTop() const;
    /// Also on its frame, but not where another window covers it.
    bool isPointerOn(xcb_window_t window) const;
    void documentWasAskedFor(const XWindow& document);
    /// A document, or a panel that doesn't float.
    void windowHasKeyboard(const XWindow& window);
    /// The one of these that was used last where the floating window is, or null. Of all, for one that is still to
    /// come.
    const XWindow* findUsedWindowBehind(const XWindow& floatingWindow) const;
    void passFloatingWindowsOn();
    /// One was minimised or has come back, or was sent to another workspace, or the user has gone there.
    void seenWindowsDidChange();
    /// Where the user has the keyboard, too.
    bool isPointerOnUsedFloatingWindow() const;
    /// Whether the user has put all windows aside for a moment.
    bool showsEmptyDesktop();
    /// When the program next waits for input.
    void showLater(xcb_window_t window) { _newWindows.push_back(window); }
    xcb_timestamp_t lastEventTime() const { return _lastEventTime; }
    /// Whether he has gone from our windows to another program, while none of them has the keyboard.
    bool isUserElsewhere();
    void userHasLeft() { _hasUserLeft = true; }
    /// He does something in one of our windows, whoever has the keyboard.
    void userIsHere();
    void userAsksFromDevice() override { _timeOfDeviceUse = now(); }
    /// The same, as another program tells us. Desktops refuse the keyboard to who asks for it with an earlier time.
    void userWasHere(xcb_timestamp_t time);
    /// Whether a button is held that was pressed in what somebody else has in this window, or in a menu of his. To be
    /// asked again and again.
    bool isInnerWindowPressed(xcb_window_t window);
    xcb_window_t pointerHolder() const { return _pointerHolder; }
    void pointerWasTaken(xcb_window_t holder);
    /// Whether the window has the pointer by itself, since a button was pressed there.
    bool isPressedIn(xcb_window_t window) const { return _pressedWindow == window; }
    /// The pointer was taken for longer, or let go.
    void forgetPress() { _pressedWindow = noWindow; }
    /// The window that has taken the keyboard last, while it is not seen yet: the server gives it to no such window.
    xcb_window_t keyboardHeir() const { return _keyboardHeir; }
    void setKeyboardHeir(xcb_window_t heir) { _keyboardHeir = heir; }
    uint8_t dragOperationOf(xcb_atom_t action);
    xcb_atom_t dragActionOf(uint8_t operations);
    /// What may be done with a drag from that window. Other programs tell only what they would like best.
    uint8_t operationsOffered(xcb_window_t source, xcb_atom_t action);

private:
    struct Press {
        xcb_window_t window = noWindow;
        uint8_t button = 0;
        xcb_timestamp_t time = 0;
        PixelPoint position;
        int count = 0;
    };
    /// In what somebody else has in one of our windows.
    struct InnerPress {
        bool isHeld = false;                ///< when somebody asked last
        xcb_window_t window = noWindow;     ///< ours
        xcb_window_t lastWindow = noWindow; ///< the same, but not forgotten by presses elsewhere
    };

    xcb_window_t findWindowOfManager();
    /// Some add their version.
    bool isManagerCalled(std::string_view name);
    void windowManagerDidStart();
    bool isMenuOpen() const;
    void updatePanelsOnTop();
    void lowerPanelsFor(const XWindow& window);
    void hideMenu();
    XReply<xcb_generic_event_t> nextEvent();
    bool wait(Milliseconds timeout);
    void showNewWindows();
    bool isOtherDocumentExpected(const XWindow& window) const;
    void windowWasUsed(const XWindow& window);
    void takeToldFrames();
    void handle(const xcb_generic_event_t& event);
    void handleFrame(const xcb_generic_event_t& event);
    void handleDisappearance(const xcb_unmap_notify_event_t& event);
    void handlePropertyChange(const xcb_property_notify_event_t& change);
    void handleKeyboardMove(const xcb_focus_in_event_t& event);
    void handleButton(const xcb_button_press_event_t& event);
    void notePress(const xcb_button_press_event_t& event);
    void losePressedWindow();
    void handleMotion(const xcb_motion_notify_event_t& event);
    void handleKey(const xcb_key_press_event_t& event);
    void handleMessage(const xcb_client_message_event_t& message);
    int countClick(const xcb_button_press_event_t& event);
    int takeWheelSteps(const xcb_button_press_event_t& first);
    void skipWaitingRepeats(const xcb_key_press_event_t& repeat);
    xcb_window_t findWindowAroundPress(xcb_window_t outermost);

    XConnection _connection;
    XKeyboard _keyboard;
    XPointers _pointers;
    XTransfers _transfers;
    XDragTarget _dragTarget;
    XDragSource* _dragSource = nullptr;
    std::map<xcb_window_t, XWindow*> _windows;
    xcb_window_t _windowGroup = noWindow;
    std::vector<xcb_window_t> _usedWindows; ///< the one that was used last first; panels until the next document
    xcb_window_t _askedDocument = noWindow; ///< which was to come to the front last
    double _timeOfAsking = 0;
    std::vector<xcb_window_t> _newWindows;
    std::vector<xcb_window_t> _windowsWithToldFrame;
    XReply<xcb_generic_event_t> _eventAhead;
    int _wakeLine;
    xcb_window_t _pointerHolder = noWindow;
    xcb_window_t _pressedWindow = noWindow; ///< that the server gives the pointer to until no button is held
    xcb_window_t _keyboardHeir = noWindow;
    xcb_timestamp_t _lastEventTime = XCB_CURRENT_TIME;
    double _timeOfUse = -1;
    double _timeOfDeviceUse = -1;
    bool _hasUsedMenu = false; ///< at that time of use
    bool _hasUserLeft = false;
    Press _lastPress;
    InnerPress _innerPress;
};

} // namespace platform
