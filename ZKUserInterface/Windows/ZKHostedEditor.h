#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <functional>

class ZKAtomicRootView;

/// Shows the view of a controller in a window of a host.
///
/// There is no event loop of ours there. Input, timers and notices come when the host is idle, and whatever waits for
/// the user, such as a menu, lets the host's own loop run meanwhile. So the host may close the editor at any time.
class ZKHostedEditor {
public:
    ZKHostedEditor() = default;
    ~ZKHostedEditor() { close(); }
    ZKHostedEditor(const ZKHostedEditor&) = delete;
    ZKHostedEditor& operator=(const ZKHostedEditor&) = delete;

    /// False when there is no such window.
    bool open(ZKViewController* controller, uintptr_t hostWindow, std::function<void()> runHostLoopOnce);
    void close();
    bool isOpen() const { return _rootView; }
    void idle();
    /// At once: the host has drawn over it.
    void displayRect(ZKRect rect);
    ZKAtomicRootView* getRootView() const { return _rootView; }

    /// What is run in place of a host's loop where something waits for the user while no editor is open.
    static void setLoopWithoutEditor(std::function<void()> runLoopOnce);

private:
    static void redraw(void* editor);
    static void updateHostLoop();

    ZKRef<ZKAtomicRootView> _rootView;
    ZKRef<ZKViewController> _controller;
    ZKRef<ZKTimer> _redrawTimer;
    std::function<void()> _runHostLoopOnce;
};
