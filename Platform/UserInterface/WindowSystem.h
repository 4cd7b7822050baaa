#pragma once

#include "Platform/Clock.h"
#include "Platform/UserInterface/Input.h"
#include "Platform/UserInterface/ScreenScale.h"
#include "Platform/UserInterface/Surface.h"
#include "Platform/UserInterface/Transfer.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

// Windows on the screen and what is done with them. Everything here belongs to one thread, that of the user interface,
// but for `wake`.
namespace platform {

/// Hears what happens to a window. A window may be closed within any of these calls.
class WindowHandler {
public:
    virtual ~WindowHandler() = default;

    /// False gives a key back to whoever has the window's surroundings, such as a host.
    virtual bool handleInput(const InputEvent& event) = 0;
    /// It comes to the screen now, with what its picture shows after this.
    virtual void windowWillAppear() {}
    /// The picture has the new size and is still to be drawn.
    virtual void windowDidResize() {}
    virtual void windowDidMove() {}
    /// Its close button was pressed. Nothing happens by itself.
    virtual void windowShouldClose() {}
    virtual void keyboardDidChange(bool hasKeyboard) {}
    /// It has the keyboard, and others may be seen beside it than before: one was minimised or has come back, or the
    /// user went to another workspace with this one.
    virtual void seenWindowsDidChange() {}
    /// The pointer belongs to another window now, whatever was begun with it.
    virtual void pointerWasLost() {}
    virtual void pointerDidLeave() {}

    /// Answers what a drop here would do.
    virtual uint8_t dragDidMove(const Drag& drag) { return NoDragOperation; }
    virtual void dragDidLeave() {}
    /// Answers what was done.
    virtual uint8_t drop(const Drag& drag) { return NoDragOperation; }
};

enum class WindowKind : uint8_t {
    Document, ///< has a frame of the desktop's
    Floating, ///< the same, over its owner
    PopUp,    ///< a menu or a tool tip: no frame, in front of everything, never has the keyboard by itself
    Embedded, ///< stands in somebody else's window
};

struct WindowOptions {
    WindowKind kind = WindowKind::Document;
    PixelRect frame{}; ///< of the content, on the screen or in the parent
    std::string title{};
    uintptr_t parent = 0; ///< the owner's or the surrounding window's handle
    bool isResizable = true;
    bool hasCloseButton = true;
    bool isPanel = false; ///< not a document: floating windows need not stay in front of it
};

enum class PointerShape : uint8_t {
    Arrow,
    Text,
    Hand,
    ClosedHand,
    Cross,
    ResizeHorizontally,
    ResizeVertically,
    Move,
    Wait,
    Forbidden,
    Hidden,
};

/// Letting go of it closes the window.
class Window {
public:
    virtual ~Window() = default;

    /// What the window shows, to be drawn on and to be read. A new one takes its place when the size changes.
    virtual Surface& picture() = 0;
    /// Brings what was drawn there to the screen.
    virtual void present(std::span<const PixelRect> rects) = 0;

    virtual uintptr_t handle() const = 0;
    virtual PixelRect frame() const = 0;
    virtual void setFrame(const PixelRect& frame) = 0;
    /// That which it goes back to while it is maximised or in full screen, and else the same.
    virtual PixelRect usualFrame() const = 0;
    /// With the desktop's frame around it.
    virtual PixelRect outerFrame() const = 0;
    /// Where the content's upper left corner is on the screen, also in somebody else's window.
    virtual PixelPoint screenOrigin() const = 0;
    /// A width or height of 0 is no limit.
    virtual void setSizeLimits(PixelPoint smallest, PixelPoint largest) = 0;
    virtual void setTitle(const std::string& title) = 0;

    /// It may come to the screen only when the program next waits for input, so that what is said about a new window
    /// until then is seen at once.
    virtual void show() = 0;
    /// For a program that will not wait for a while.
    virtual void showAtOnce() { show(); }
    virtual void hide() = 0;
    virtual void bringToFront() = 0;
    /// The same for one that waits for an answer: it catches his eye if he is in another program.
    virtual void callUser() { bringToFront(); }
    virtual void sendToBack() = 0;
    virtual void setMinimized(bool isMinimized) = 0;
    virtual bool isVisible() const = 0;
    virtual bool isMinimized() const = 0;
    virtual bool isMaximized() const = 0;
    /// Whether both are seen at once, where the desktop has several workspaces.
    virtual bool sharesWorkspaceWith(const Window& other) const = 0;

    virtual void setPointer(PointerShape shape) = 0;
    virtual void setPointer(const Surface& image, PixelPoint hotSpot) = 0;
    /// Until it is let go, or somebody else takes it, the pointer's events come here wherever it is. A pop-up gets the
    /// keys with it.
    virtual void holdPointer() = 0;
    virtual void letPointerGo() = 0;
    virtual bool holdsPointer() const = 0;
    virtual void takeKeyboard() = 0;
    /// Gives it back to whoever had it before.
    virtual void letKeyboardGo() = 0;
    virtual bool hasKeyboard() const = 0;

    virtual void acceptDrops(bool areAccepted) = 0;
};

class WindowSystem;

/// That of the machine, connected to at the first call. Null when there is none.
WindowSystem* machineWindowSystem();

/// The desktop. Tests install one in memory (see memory/MemoryWindowSystem.h), and nobody can tell the difference.
class WindowSystem {
public:
    virtual ~WindowSystem() = default;

    /// Null when there is no desktop.
    static WindowSystem* current();
    /// The caller keeps it alive; null brings the machine's own back.
    static void install(WindowSystem* system);
    /// That of the desktop, if there is one.
    static ScreenScale currentScale();

    /// False once the desktop has gone: from then on nothing can be shown, and nobody can be asked.
    virtual bool isOpen() const = 0;

    /// Null when the parent does not exist, or the desktop doesn't any more.
    virtual std::unique_ptr<Window> createWindow(const WindowOptions& options, WindowHandler& handler) = 0;

    /// Of any window, also somebody else's; 0 by 0 when there is none.
    virtual PixelPoint sizeOfWindow(uintptr_t handle) const = 0;

    /// Waits for input, for no longer than that, and hands what there is to the windows. False when nothing came.
    virtual bool processInput(Milliseconds timeout) = 0;
    /// Ends the waiting. Any thread may call it.
    virtual void wake() noexcept = 0;
    /// Seconds, by which the caller's timers go.
    virtual double now() const = 0;

    /// The same for all screens as long as the program runs.
    virtual ScreenScale scale() const = 0;
    virtual std::vector<PixelRect> screens() const = 0;
    /// The part of the screen at that point which the desktop's own bars leave free.
    virtual PixelRect workArea(PixelPoint point) const = 0;
    virtual PixelPoint pointerPosition() const = 0;
    virtual uint8_t modifiers() const = 0;
    virtual bool isKeyDown(Key key) const = 0;
    virtual void beep() = 0;
    /// By a device that the desktop doesn't know: what opens for him at once gets the keyboard, whoever has it.
    virtual void userAsksFromDevice() {}

    virtual void setClipboard(std::shared_ptr<const TransferData> data) = 0;
    /// Never null.
    virtual std::shared_ptr<const TransferData> clipboard() = 0;

    /// Lets the user drag the data away from a window, beginning with the button that is held, and returns when it is
    /// over. The image may be null. `whileDragging` is called again and again.
    virtual DragOperation drag(Window& source, std::shared_ptr<const TransferData> data, uint8_t allowedOperations,
                               const Surface* image, PixelPoint hotSpot,
                               const std::function<void()>& whileDragging) = 0;
    /// Ends a drag that still runs, for whatever needs the pointer and the keys in the middle of it.
    virtual void endDrag() = 0;
};

} // namespace platform
