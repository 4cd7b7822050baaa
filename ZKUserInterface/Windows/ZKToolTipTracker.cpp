/*
 * Decides when a view's tool tip appears. Each input event goes through ZKTrackToolTip: a move
 * onto another view that has a tip starts a timer, and anything but a free move ends the waiting
 * and hides the tip. When the timer fires, the view under the pointer is looked up again and must
 * be the same one. The one shared record holds plain pointers, so ZKForgetToolTip has to be called
 * before a root view goes.
 */
#include "ZKUserInterface/Windows/ZKToolTipTracker.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKToolTip.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

constexpr double usualDelay = 0.5;

/// The view that the pointer rests on. Both are only looked at while the root view still has the view at that point.
struct Waiting {
    ZKRootView* rootView = nullptr;
    ZKView* view = nullptr;
    ZKRef<ZKTimer> timer;
};

Waiting& getWaiting() {
    static Waiting& waiting = *new Waiting;
    return waiting;
}

void stopWaiting() {
    if (const ZKRef<ZKTimer> timer = std::exchange(getWaiting().timer, nullptr))
        timer->invalidate();
    getWaiting().rootView = nullptr;
    getWaiting().view = nullptr;
    ZKToolTip::hide();
}

void showTip(ZKRootView* rootView, ZKView* view, ZKPoint point) {
    const ZKPoint inView = view->convertPointFromRootView(point);
    ZKRect rect = view->getToolTipRectAtPoint(inView);
    const ZKPoint origin = view->convertPointToRootView({rect.x, rect.y});
    rootView->showToolTip(view->getToolTipAtPoint(inView), view->getToolTipLocation(),
                          {origin.x, origin.y, rect.width, rect.height});
}

/// The tip would lie over what the user is choosing from.
bool isBehindMenu(ZKRootView* rootView) {
    // The root view's own window does not count, so a menu that is open alone can show tips for
    // its items.
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
        if (window->getStyleMask() & ZKWindow::Menu && window->getRootView() != rootView)
            return true;
    return false;
}

void restingTimeIsOver(void*) {
    // The copy keeps a reference to the timer while its function runs. The shared record keeps the
    // view, so more moves over it start no second timer.
    const Waiting waiting = getWaiting();
    getWaiting().timer = nullptr;
    ZKRootView* rootView = waiting.rootView;
    if (!rootView || !rootView->getPlatformWindow() || !ZKView::showsToolTips() || isBehindMenu(rootView))
        return;
    const ZKPoint point = rootView->convertPointFromScreen(ZKEvent::getLastMouseLocation());
    // The remembered view may be gone, so it is only compared with the fresh result and never
    // followed.
    if (ZKView* view = rootView->hitTest(point);
        view == waiting.view && view->getToolTipAtPoint(view->convertPointFromRootView(point)))
        showTip(rootView, view, point);
}

} // namespace

void ZKTrackToolTip(ZKRootView* rootView, const platform::InputEvent& input) {
    Waiting& waiting = getWaiting();
    platform::Window* window = rootView->getPlatformWindow();
    const bool isMove = input.kind == platform::InputEvent::Kind::PointerMoved;
    if (!isMove || !window || window->holdsPointer())
        return stopWaiting();
    const ZKPoint point = rootView->convertPointFromScreen(ZKEvent::getLastMouseLocation());
    ZKView* view = rootView->hitTest(point);
    // Moves within a view do not restart the timer: the delay counts from the pointer's arrival.
    // Once the tip is shown they refresh it, as text and rectangle may depend on the point.
    if (rootView == waiting.rootView && view == waiting.view) {
        if (ZKToolTip::isShown())
            showTip(rootView, view, point);
        return;
    }
    stopWaiting();
    if (!view->getToolTipAtPoint(view->convertPointFromRootView(point)))
        return;
    waiting.rootView = rootView;
    waiting.view = view;
    waiting.timer = ZKNew<ZKTimer>();
    // A negative delay asks for the usual one: -1 gives 0.5, while 0 stays 0.
    const double delay = view->getToolTipDelay();
    waiting.timer->scheduleWithFunction(restingTimeIsOver, nullptr, delay < 0 ? usualDelay : delay, false);
}

void ZKForgetToolTip(ZKRootView* rootView) {
    if (getWaiting().rootView == rootView)
        stopWaiting();
}
