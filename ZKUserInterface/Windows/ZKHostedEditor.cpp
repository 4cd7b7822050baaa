/*
 * Puts a controller's view into a window that belongs to a host program. Opening embeds a root
 * view, enters the editor in a shared list and installs the view; closing undoes this in an order
 * that lets typing and menu tracking end while the views are still linked. The last editor in the
 * list supplies the callback with which the main event loop runs the host, and a fallback serves
 * when the list is empty. The host has to call idle again and again, as waiting work, redrawing
 * and queued notifications are handled there.
 */
#include "ZKUserInterface/Windows/ZKHostedEditor.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Views/ZKAtomicRootView.h"
#include "ZKUserInterface/Windows/ZKViewController.h"

namespace {

// Plain pointers in order of opening. Closing takes an editor out, and its destructor closes it,
// so no entry outlives its editor.
std::vector<ZKHostedEditor*>& openEditors() {
    static std::vector<ZKHostedEditor*> editors;
    return editors;
}

std::function<void()>& loopWithoutEditor() {
    static std::function<void()> runLoopOnce;
    return runLoopOnce;
}

void deliverNotifications() { ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); }

// In its lower right corner, where hosts with a strip of their own leave room.
ZKRect getPlace(ZKSize size, uintptr_t hostWindow) {
    const platform::WindowSystem* desktop = platform::WindowSystem::current();
    const platform::PixelPoint room = desktop ? desktop->sizeOfWindow(hostWindow) : platform::PixelPoint{};
    // A view of 300 by 200 in a window of 800 by 600 is placed at 500, 400. If the window is
    // smaller than the view, or there is no window system, the origin becomes negative.
    return {static_cast<float>(room.x) - size.width, static_cast<float>(room.y) - size.height, size.width, size.height};
}

} // namespace

bool ZKHostedEditor::open(ZKViewController* controller, uintptr_t hostWindow, std::function<void()> runHostLoopOnce) {
    close();
    const ZKRect bounds = controller->getView()->getBounds();
    const ZKRef<ZKAtomicRootView> rootView = ZKNew<ZKAtomicRootView>();
    // Nothing has been stored yet, so after a failure the editor is simply closed. An editor that
    // was open before is gone by then.
    if (!rootView->embedInWindow(hostWindow, getPlace({bounds.width, bounds.height}, hostWindow)))
        return false;
    _rootView = rootView;
    _controller = controller;
    _runHostLoopOnce = std::move(runHostLoopOnce);
    openEditors().push_back(this);
    updateHostLoop();
    _redrawTimer = ZKTimer::scheduledTimerWithFunction(redraw, this, 0.05, false); // hosts draw their window late
    controller->installViewInView(rootView, {});
    deliverNotifications();
    rootView->getPlatformWindow()->show();
    rootView->displayRect(rootView->getBounds());
    return true;
}

// The timer holds the editor as a plain pointer, which is why closing must invalidate it.
void ZKHostedEditor::redraw(void* editor) {
    const auto* self = static_cast<ZKHostedEditor*>(editor);
    if (self->_rootView)
        self->_rootView->setNeedsDisplay();
}

// Of several hosts the one whose editor was opened last has the user's attention.
void ZKHostedEditor::updateHostLoop() {
    const std::vector<ZKHostedEditor*>& editors = openEditors();
    // With editors A and B opened in that order B's callback is used; when B closes, A's takes
    // over again.
    ZKEventLoop::getMainLoop().setHostLoop(editors.empty() ? loopWithoutEditor() : editors.back()->_runHostLoopOnce);
}

void ZKHostedEditor::setLoopWithoutEditor(std::function<void()> runLoopOnce) {
    loopWithoutEditor() = std::move(runLoopOnce);
    updateHostLoop();
}

void ZKHostedEditor::close() {
    // Emptying the member first makes a second or nested call return at once, while the local
    // reference keeps the root view alive for the steps below.
    const ZKRef<ZKAtomicRootView> rootView = std::exchange(_rootView, nullptr);
    if (!rootView)
        return;
    const ZKRef<ZKViewController> controller = std::exchange(_controller, nullptr);
    // The editor must leave the list before the loop is chosen anew, or its own callback could be
    // picked again.
    std::erase(openEditors(), this);
    updateHostLoop();
    std::exchange(_redrawTimer, nullptr)->invalidate();
    rootView->makeFirstResponder(rootView->getDefaultFirstResponder()); // takes over what is being typed
    ZKMenu::cancelTracking();
    if (ZKApplication* application = ZKApplication::getApplication())
        application->endQuestionsOfHostedEditor(rootView);
    rootView->detachWindow();
    controller->removeViewFromSuperview();
    controller->breakResponderChain();
    rootView->breakResponderChain();
    deliverNotifications();
}

// What waits may let the host run, and that may do away with this editor.
void ZKHostedEditor::idle() {
    // The local reference outlasts a close during the waiting work. After that work no member is
    // touched, and the root view is asked anew for its window before it draws.
    const ZKRef<ZKAtomicRootView> rootView = _rootView;
    ZKEventLoop::getMainLoop().processWaiting();
    if (rootView && rootView->getPlatformWindow())
        rootView->displayIfNeeded();
    deliverNotifications();
}

void ZKHostedEditor::displayRect(ZKRect rect) {
    if (const ZKRef<ZKAtomicRootView> rootView = _rootView)
        rootView->displayRect(rect);
}
