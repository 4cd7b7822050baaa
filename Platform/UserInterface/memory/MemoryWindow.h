/*
 * Describes a window whose screen, pointer and keyboard are only simulated. What belongs to one
 * window is stored here and mostly answered inline; who has the pointer or the keyboard is asked
 * of the shared system by comparing handles, so two windows can't both believe that they have it.
 * Besides the Window interface there are getters and setters through which the system plays the
 * desktop and the user.
 */
#pragma once

#include "Platform/UserInterface/InnerWindows.h"
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"

#include <functional>

namespace platform {

/// A window of the desktop in memory.
class MemoryWindow : public Window, public WindowAroundOthers {
public:
    MemoryWindow(MemoryWindowSystem& system, const WindowOptions& options, WindowHandler& handler, uintptr_t handle);
    ~MemoryWindow() override;

    Surface& picture() override { return *_picture; }
    // The areas are ignored, since the picture itself is the result; whoever set whenPresented can
    // look at it then.
    void present(std::span<const PixelRect>) override {
        if (whenPresented)
            whenPresented();
    }
    uintptr_t handle() const override { return _handle; }
    PixelRect frame() const override { return _frame; }
    void setFrame(const PixelRect& frame) override;
    // While maximized, the frame to which the window will return.
    PixelRect usualFrame() const override { return _isMaximized ? _frameBeforeMaximizing : _frame; }
    PixelRect outerFrame() const override;
    PixelPoint screenOrigin() const override { return {screenFrame().x, screenFrame().y}; }
    void fillWithInnerWindow() override;
    void keepKeys() override {}
    PointerUse pointerUse() override;
    void setSizeLimits(PixelPoint smallest, PixelPoint largest) override;
    void setTitle(const std::string& title) override { _options.title = title; }
    void show() override;
    void hide() override;
    void bringToFront() override;
    void sendToBack() override;
    void setMinimized(bool isMinimized) override;
    bool isVisible() const override { return _isVisible; }
    bool isMinimized() const override { return _isMinimized; }
    bool isMaximized() const override { return _isMaximized; }
    // The cast is unchecked: other must be a MemoryWindow too.
    bool sharesWorkspaceWith(const Window& other) const override {
        return _workspace == static_cast<const MemoryWindow&>(other)._workspace;
    }
    void setPointer(PointerShape shape) override { _shape = shape; }
    // The picture of the pointer is not kept. shape() reports a hand for each of them.
    void setPointer(const Surface&, PixelPoint) override { _shape = PointerShape::Hand; }
    void holdPointer() override;
    void letPointerGo() override;
    bool holdsPointer() const override { return _system._pointerHolder == _handle; }
    void takeKeyboard() override { _system.giveKeyboardTo(_handle); }
    void letKeyboardGo() override;
    bool hasKeyboard() const override { return _system._keyboardOwner == _handle; }
    void acceptDrops(bool areAccepted) override { _acceptsDrops = areAccepted; }

    WindowHandler& handler() const { return _handler; }
    const WindowOptions& options() const { return _options; }
    const std::string& title() const { return _options.title; }
    PointerShape shape() const { return _shape; }
    bool acceptsDrops() const { return _acceptsDrops; }
    void setMaximized(bool isMaximized);
    void setWorkspace(int workspace) { _workspace = workspace; }
    /// On the screen, also for a window within another.
    PixelRect screenFrame() const;
    PixelPoint fromScreen(PixelPoint position) const;

    /// Each time that something new would come to a real screen.
    std::function<void()> whenPresented;

private:
    int limit(int size, int smallest, int largest) const;

    // Must outlive the window, whose destructor still takes itself out of the system's list.
    MemoryWindowSystem& _system;
    WindowHandler& _handler;
    // A copy of its own. The title in it follows setTitle, but the frame stays the one from the
    // start; _frame has the present one.
    WindowOptions _options;
    uintptr_t _handle;
    PixelRect _frame;
    // Has a meaning only while _isMaximized is set.
    PixelRect _frameBeforeMaximizing;
    PixelPoint _smallest;
    // A 0 in either direction means no upper bound there.
    PixelPoint _largest;
    std::unique_ptr<Surface> _picture;
    PointerShape _shape = PointerShape::Arrow;
    int _workspace = 0;
    bool _isVisible = false;
    bool _isMinimized = false;
    bool _isMaximized = false;
    bool _acceptsDrops = false;
};

} // namespace platform
