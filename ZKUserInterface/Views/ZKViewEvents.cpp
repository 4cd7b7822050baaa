/*
 * Turns events into calls on the view and named actions into scrolling and zooming. A mouse press
 * opens a context menu or starts a nested loop that takes events until the button is released;
 * keys try Tab first and then key sequences. What the view does not handle goes to the inherited
 * class. While a drag rests outside an enclosing clip view, the wait for the next event also
 * scrolls the document and supplies mouse moves of its own.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <cmath>

// -- Events

void ZKView::handleEvent(ZKEvent* event) {
    if (!event)
        return;
    switch (event->getType()) {
    case ZKEvent::MouseDown:
        // The menu goes first, so a press that opened one is not tracked as well. A right press
        // without a menu carries on like any other.
        if (showContextMenu(event))
            break;
        if (tracksMouse())
            trackMouse(event);
        else
            Inherited::handleEvent(event);
        break;
    case ZKEvent::KeyDown:
    case ZKEvent::KeyRepeat:
        if (!handleTab(event) && !handleKeySequence(event->getKeySequence(), event->getKeyFlags()))
            Inherited::handleEvent(event);
        break;
    case ZKEvent::FlagsChanged:
        if (!handleKeySequence(""_zk, event->getKeyFlags()))
            Inherited::handleEvent(event);
        break;
    default: Inherited::handleEvent(event);
    }
}

bool ZKView::showContextMenu(ZKEvent* event) {
    if (event->getMouseButton() != ZKEvent::RightButton)
        return false;
    // The reference keeps the menu alive while it is open, whatever its commands do to the view.
    const ZKRef<ZKMenu> menu = getContextMenuAtPoint(convertPointFromScreen(event->getMouseLocation()));
    if (!menu)
        return false;
    menu->popUp(event->getMouseLocation(), {.minimumSize = {12, 12}, .view = this});
    return true;
}

// Calls mouseDown once, mouseDragged for each move, and mouseUp once at the end, also when the
// tracking is cut short.
void ZKView::trackMouse(ZKEvent* event) {
    ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    int32_t flags = event->getKeyFlags();
    mouseDown(point, flags, event->getClickCount());
    // The view may have left its window, or lost the pointer: then the tracking ends where it was.
    while (ZKRef<ZKEvent> next = getRootView() ? waitForNextEvent() : nullptr) {
        // Events handled during the wait may have removed the view, and convertPointFromScreen
        // asserts that there is a root view.
        if (!getRootView())
            break;
        // Point and flags are updated before the type is looked at, so mouseUp receives the place
        // of the release. Events of other types update them too, but are not passed on.
        const ZKPoint previousPoint = std::exchange(point, convertPointFromScreen(next->getMouseLocation()));
        flags = next->getKeyFlags();
        if (next->getType() == ZKEvent::MouseMoved)
            mouseDragged(point, previousPoint, flags);
        else if (next->getType() == ZKEvent::MouseUp)
            break;
    }
    mouseUp(point, flags);
}

// Beyond the edge of a clip view the document scrolls on by itself while the pointer rests there.
ZKEvent* ZKView::waitForNextEvent() {
    const ZKRef<ZKRootView> rootView = getRootView();
    if (!rootView)
        return nullptr;
    // Scrolling and waiting can run code that removes views, so root view and clip view are held
    // until the end.
    const ZKRef<ZKClipView> clipView = getEnclosingClipView();
    ZKEvent* event = ZKEvent::getCurrentEvent();
    // Automatic scrolling needs a mouse event as the current one; a wheel event does not count as
    // dragging.
    const bool isInDrag = event && event->isMouseEvent() && event->getType() != ZKEvent::ScrollWheel;
    if (!clipView || !clipView->isAutoscrollingEnabled() || !isInDrag)
        return rootView->waitForNextEvent();
    const ZKPoint point = clipView->convertPointFromScreen(event->getMouseLocation());
    if (ZKPointInRect(point, clipView->getBounds()))
        return rootView->waitForNextEvent();
    // One step is scrolled per call. If an event arrives during the short wait after it, that
    // event wins over a made-up move.
    clipView->autoscrollToPoint(point);
    if (ZKEvent* next = rootView->getNextEvent(0.05))
        return next;
    if (!getRootView() || !clipView->getRootView() || !rootView->canFollowPointer())
        return nullptr; // they were taken away meanwhile, or the window was
    // The pointer has not moved but the document has, so the caller needs a move to see its new
    // point in the view.
    ZKEvent* move = ZKEvent::createMouseEvent(ZKEvent::MouseMoved, clipView->convertPointToScreen(point), 1,
                                              ZKEvent::LeftButton, 0);
    // As the current event, the move makes the next call find the pointer outside again and scroll
    // on.
    ZKEvent::setCurrentEvent(move);
    return move;
}

bool ZKView::handleTab(ZKEvent* event) {
    ZKString* keys = event->getKeySequence();
    // A view that cannot become key view leaves Tab to the key sequences. Otherwise the key counts
    // as handled even if no other view is found.
    if (!keys || !keys->isEqual("\t"_zk) || !canBecomeKeyView())
        return false;
    if (event->getKeyFlags() & ZKEvent::ShiftKey)
        selectPreviousKeyView();
    else
        selectNextKeyView();
    return true;
}

// -- Actions

namespace {

constexpr double zoomFactor = 1.41421;
constexpr float scrolledPart = 0.333f;

/// Parts of what is visible.
template <int32_t horizontally, int32_t vertically>
void scroll(ZKView& view) {
    // The visible rectangle is shifted by about a third and then asked for. Near the edge less is
    // scrolled: with 300 of 350 visible from 0, the shifted rectangle is cut at 350 and the
    // document moves by 50.
    ZKRect rect = view.getVisibleRect();
    rect.x += rect.width * scrolledPart * horizontally;
    rect.y += rect.height * scrolledPart * vertically;
    view.scrollRectToVisible(rect);
}

/// It means something to some views, and nothing to the others.
void ignore(ZKView&) {}

} // namespace

const ZKActionTable<ZKView>& ZKView::getActions() {
    // The table is built on first use and shared by all views.
    static const ZKActionTable<ZKView> actions = {
        {"ZKZoomIn", &ZKView::zoomIn, ZKAlways},
        {"ZKZoomOut", &ZKView::zoomOut, ZKAlways},
        {"ZKZoomInVertically", &ZKView::zoomInVertically, ZKAlways},
        {"ZKZoomOutVertically", &ZKView::zoomOutVertically, ZKAlways},
        {"ZKZoomInHorizontally", &ZKView::zoomInHorizontally, ZKAlways},
        {"ZKZoomOutHorizontally", &ZKView::zoomOutHorizontally, ZKAlways},
        {"ZKZoomToViewSize", ignore, ZKAlways},
        {"ZKScrollLeft", scroll<1, 0>, ZKAlways},
        {"ZKScrollRight", scroll<-1, 0>, ZKAlways},
        {"ZKScrollUp", scroll<0, 1>, ZKAlways},
        {"ZKScrollDown", scroll<0, -1>, ZKAlways},
        {"ZKToolBoxWillOpen", ignore},
        {"ZKToolBoxDidClose", ignore},
    };
    return actions;
}

void ZKView::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool ZKView::validateAction(ZKString* actionName) {
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    // No value means that the table does not decide, and the inherited class is asked. A false
    // from the table is a final answer.
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

void ZKView::scaleInClipView(double horizontally, double vertically) {
    if (!getEnclosingClipView())
        return;
    const auto scale = [](float size, double factor) {
        // A factor of exactly 1 keeps the size untouched, fractions included. Otherwise it is cut
        // to a whole number, so 100 grows to 141, and zooming out again gives 99.
        return factor == 1 ? size : static_cast<float>(std::trunc(size * factor));
    };
    setFrameSize({scale(_frame.width, horizontally), scale(_frame.height, vertically)});
}

void ZKView::zoomInVertically() { scaleInClipView(1, zoomFactor); }
void ZKView::zoomOutVertically() { scaleInClipView(1, 1 / zoomFactor); }
void ZKView::zoomInHorizontally() { scaleInClipView(zoomFactor, 1); }
void ZKView::zoomOutHorizontally() { scaleInClipView(1 / zoomFactor, 1); }

// Each axis is a step of its own, so the frame size is set twice.
void ZKView::zoomIn() {
    zoomInVertically();
    zoomInHorizontally();
}

void ZKView::zoomOut() {
    zoomOutVertically();
    zoomOutHorizontally();
}
