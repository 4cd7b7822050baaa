#pragma once

#include "Platform/UserInterface/InnerWindows.h"
#include "Platform/UserInterface/WindowSystem.h"
#include "Platform/UserInterface/linux/XConnection.h"

#include <optional>

namespace platform {

class XWindowSystem;

/// A window of the X server.
class XWindow : public Window, public WindowAroundOthers {
public:
    XWindow(XWindowSystem& system, const WindowOptions& options, WindowHandler& handler);
    ~XWindow() override;

    Surface& picture() override { return *_picture; }
    void present(std::span<const PixelRect> rects) override;
    uintptr_t handle() const override { return _id; }
    PixelRect frame() const override { return _scale.toPixels(_frame); }
    void setFrame(const PixelRect& frame) override;
    PixelRect usualFrame() const override { return _scale.toPixels(_usualFrame.value_or(_frame)); }
    PixelRect outerFrame() const override;
    PixelPoint screenOrigin() const override;
    void fillWithInnerWindow() override;
    void keepKeys() override;
    PointerUse pointerUse() override;
    void setSizeLimits(PixelPoint smallest, PixelPoint largest) override;
    void setTitle(const std::string& title) override;
    void show() override;
    void showAtOnce() override;
    void hide() override;
    void bringToFront() override;
    void callUser() override;
    void sendToBack() override;
    void setMinimized(bool isMinimized) override;
    bool isVisible() const override { return _isVisible; }
    bool isMinimized() const override { return _isMinimized; }
    bool isMaximized() const override { return _isMaximized; }
    bool sharesWorkspaceWith(const Window& other) const override;
    void setPointer(PointerShape shape) override;
    void setPointer(const Surface& image, PixelPoint hotSpot) override;
    void holdPointer() override;
    void letPointerGo() override;
    bool holdsPointer() const override;
    void takeKeyboard() override;
    void letKeyboardGo() override;
    bool hasKeyboard() const override { return _hasKeyboard; }
    void acceptDrops(bool areAccepted) override;

    xcb_window_t id() const { return _id; }
    WindowHandler& handler() const { return _handler; }
    /// A window within it that has the keyboard in its place, or none.
    xcb_window_t ear() const { return _ear; }
    WindowKind kind() const { return _options.kind; }
    bool isDocument() const { return _options.kind == WindowKind::Document && !_options.isPanel; }
    /// The host's window whose drags come here.
    xcb_window_t hostWithoutDrops() const { return _hostWithoutDrops; }
    /// Where the content's upper left corner stands on the screen, in dots.
    PixelPoint origin() const;
    /// Whether the desktop has drawn a frame around it.
    bool hasDesktopFrame() const { return _isManaged && _isOnScreen; }
    /// False also once it was asked to come back.
    bool staysMinimized() const { return _isMinimized && !_comesBack; }
    /// False until the desktop has put it on one.
    bool hasWorkspace() const;
    /// For floating windows that belong to whatever document is in front where they are seen.
    void updateOwner();
    /// A new window manager has shown the windows in an order of its own.
    void forgetOwner();
    /// Whether the user wants it always in front of other programs.
    bool isKeptOnTop() const;
    bool isOnTopWithOther() const { return _isOnTopWithOther; }
    void leaveWindowOnTop();
    /// The same for another one that is used now, and to be seen.
    void leaveWindowOnTopFor(const XWindow& used);
    /// Brings a window that was shown to the screen.
    void appear();
    /// Lets the pointer reach what lies below, as under an image that is being dragged.
    void becomeUntouchable();

    // -- What the server tells

    /// Remembers the frame, since others may follow at once, as while somebody resizes the window.
    void didTellFrame(const xcb_configure_notify_event_t& event, uint32_t requestCount);
    /// False while it may still be an older one than was asked for.
    bool takeToldFrame();
    void didAppear();
    void didDisappear();
    void didExpose(const PixelRect& rect);
    void didChangeState();
    void keyboardWasMoved(bool isHere);
    void passKeyOn(const xcb_key_press_event_t& event) const;

private:
    bool isSharedByDocuments() const { return _options.kind == WindowKind::Floating && !_options.parent; }
    std::string_view typeForDesktop() const;
    void setHints() const;
    void askForPlace(xcb_stack_mode_t place, xcb_window_t other) const;
    void takeDropsFromHost();
    void setProgramName() const;
    void makePicture();
    void leavePictureToServer();
    void draw(xcb_drawable_t target, const PixelRect& asked);
    void addPixels(std::span<const uint32_t> row);
    PixelRect toDots(const PixelRect& asked) const;
    void changeFrame(const PixelRect& dots);
    bool hasFixedSize() const;
    void writeSizeHints() const;
    void raise() const;
    void activate() const;
    bool leavesKeyboard() const;
    void tellWhetherKeyboardIsWanted();
    bool hasState(std::string_view name) const;
    void keepUsualFrame(bool fillsScreen);
    void goBackToUsualFrame();
    void belongTo(xcb_window_t owner);
    const XWindow* findFullscreenDocument() const;
    void joinFullscreen();
    void joinWindowOnTop();
    void comeBeforeWindowOnTop();
    void askForState(std::string_view name, bool isWanted) const;
    void withdraw() const;
    uint32_t findWorkspace() const;
    const XWindow* findUsedWindow() const;
    void goToWorkspaceOf(const XWindow& other) const;
    void usePointer(xcb_cursor_t pointer);
    void openEar();
    void moveKeyboardTo(xcb_window_t window) const;
    /// Ours, which this one is embedded in, or none.
    XWindow* findWindowAround() const;
    bool findListener(xcb_key_press_event_t& event, uint32_t mask) const;
    xcb_window_t findKeyboardOwner() const;
    bool isSeen() const;
    void didChangeKeyboard(bool hasKeyboard);

    XWindowSystem& _system;
    XConnection& _connection;
    WindowHandler& _handler;
    WindowOptions _options;
    xcb_window_t _id;
    xcb_gcontext_t _pen;
    const ScreenScale _scale;
    // In dots, as is all that the server is told and tells.
    PixelRect _frame;
    std::optional<PixelRect> _usualFrame; ///< while it fills the screen
    PixelRect _formerFrame;               ///< before the desktop has changed its size
    double _formerFrameTime = -1;         ///< when that was
    std::optional<PixelRect> _toldFrame;
    double _toldTime = 0;
    uint32_t _lastResizing = 0; ///< the number of the request
    double _lastResizingTime = 0;
    double _lastMovingTime = 0;
    double _returnTime = -1;  ///< when it was brought back after its owner was minimised
    double _keepingTime = -1; ///< when it was kept as only a floating window was to go
    PixelPoint _smallest;
    PixelPoint _largest;
    std::unique_ptr<Surface> _picture;
    std::vector<uint8_t> _pixels;   ///< on their way to the server
    xcb_window_t _owner = noWindow; ///< which it stands in front of
    xcb_window_t _formerKeyboardOwner = noWindow;
    xcb_window_t _ear = noWindow;
    PointerShape _shape = PointerShape::Arrow;
    xcb_window_t _hostWithoutDrops = noWindow;
    int _outline = 0;        ///< its width
    bool _isManaged = false; ///< by a window manager, which has the last word on its place and size
    bool _isOnScreen = false;
    bool _isPictureLeftToServer = false;
    bool _isPlaced = true;         ///< false while the window manager puts its frame around it
    bool _isToldByManager = false; ///< the told frame, whose place is that on the screen then
    bool _comesToFront = false;
    bool _callsUser = false;
    bool _isOnTopWithOther = false; ///< that the user keeps there
    bool _refusesKeyboard = false;  ///< until it has appeared
    bool _isVisible = false;
    bool _isMinimized = false;
    bool _comesBack = false; ///< after it was minimised
    bool _isMaximized = false;
    bool _hasKeyboard = false;
};

} // namespace platform
