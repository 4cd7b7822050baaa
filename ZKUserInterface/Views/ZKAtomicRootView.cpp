/*
 * Runs a tree of views in a window that is embedded in a host's window, and passes the keyboard
 * between the two. Embedding opens the platform window, enters the view in a shared list and sets
 * the text view's editing hooks, which find the right window through the root view of the text.
 * While a text view is first responder, a loss of the keyboard is held back by a short timer. A
 * click, another keyboard change, detaching or the end of the timer settles what becomes of it.
 */
#include "ZKUserInterface/Views/ZKAtomicRootView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Text/ZKTextView.h"

ZK_DESCRIBE(ZKAtomicRootView);

namespace {

// The hooks are set for the text view class as a whole, so a text in another kind of root view
// gets null here and its keyboard is left alone.
platform::Window* getHostedWindow(ZKTextView* view) {
    auto* rootView = ZKCast<ZKAtomicRootView>(view->getRootView());
    return rootView ? rootView->getPlatformWindow() : nullptr;
}

void takeKeyboard(ZKTextView* view) {
    if (platform::Window* window = getHostedWindow(view))
        window->takeKeyboard();
}

void letKeyboardGo(ZKTextView* view) {
    if (platform::Window* window = getHostedWindow(view))
        window->letKeyboardGo();
}

} // namespace

ZKList* ZKAtomicRootView::getEmbeddedRootViews() {
    static ZKList* const rootViews = ZKNew<ZKList>().detach();
    return rootViews;
}

bool ZKAtomicRootView::embedInWindow(uintptr_t hostWindow, ZKRect rect) {
    platform::WindowOptions options;
    options.kind = platform::WindowKind::Embedded;
    options.frame = {ZKTruncate(rect.x), ZKTruncate(rect.y), ZKTruncate(rect.width), ZKTruncate(rect.height)};
    options.parent = hostWindow;
    if (!openPlatformWindow(options))
        return false;
    setFrame({0, 0, rect.width, rect.height});
    getEmbeddedRootViews()->addObject(this);
    ZKTextView::setBeginEditingHook(takeKeyboard);
    ZKTextView::setEndEditingHook(letKeyboardGo);
    return true;
}

void ZKAtomicRootView::detachWindow() {
    // The timer's function works on this view through an untyped pointer, and would still report a
    // loss after the window has gone.
    stopWaitingForClick();
    Inherited::detachWindow();
    getEmbeddedRootViews()->removeObjectIfPresent(this);
}

bool ZKAtomicRootView::dispatchEvent(ZKEvent* event) {
    const ZKEvent::Type type = event ? event->getType() : ZKEvent::NoType;
    if (type == ZKEvent::MouseDown || type == ZKEvent::KeyDown)
        getEmbeddedRootViews()->moveObjectToEnd(this);
    // Settled before the click is dispatched, because the click itself may change the first
    // responder that the decision depends on.
    if (type == ZKEvent::MouseDown && stopWaitingForClick())
        keepKeyboardForClick(event);
    return Inherited::dispatchEvent(event);
}

// Some desktops give the keyboard to the host with each click, right before the click itself comes here. Who places the
// insertion point goes on writing.
void ZKAtomicRootView::keyboardDidChange(bool hasKeyboard) {
    constexpr double longestWayOfClick = 0.2; // seconds
    stopWaitingForClick();
    if (hasKeyboard || !ZKCast<ZKTextView>(getFirstResponder()))
        return Inherited::keyboardDidChange(hasKeyboard);
    const auto endEditing = [](void* view) {
        auto* self = static_cast<ZKAtomicRootView*>(view);
        self->stopWaitingForClick();
        self->Inherited::keyboardDidChange(false);
    };
    _lossTimer = ZKTimer::scheduledTimerWithFunction(endEditing, this, longestWayOfClick, false);
}

bool ZKAtomicRootView::stopWaitingForClick() {
    // The member is empty before the timer is invalidated, and the local reference keeps the timer
    // alive until the end, also when its own function calls this.
    const ZKRef<ZKTimer> timer = std::exchange(_lossTimer, nullptr);
    if (timer)
        timer->invalidate();
    return timer;
}

void ZKAtomicRootView::keepKeyboardForClick(ZKEvent* click) {
    if (hitTest(convertPointFromScreen(click->getMouseLocation())) == getFirstResponder())
        getPlatformWindow()->takeKeyboard();
    else
        Inherited::keyboardDidChange(false);
}

// The application has no key window here: what a key means is up to the view that has the keys.
void ZKAtomicRootView::offerKeyToApplication(ZKEvent* event) {
    ZKApplication::getApplication()->keyEventDidArrive();
    ZKShortCutHandler::getSharedShortCutHandler()->handleEventForResponder(event, getFirstResponder());
}
