#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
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
    const ZKRef<ZKMenu> menu = getContextMenuAtPoint(convertPointFromScreen(event->getMouseLocation()));
    if (!menu)
        return false;
    menu->popUp(event->getMouseLocation(), {.minimumSize = {12, 12}, .view = this});
    return true;
}

void ZKView::trackMouse(ZKEvent* event) {
    ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    int32_t flags = event->getKeyFlags();
    mouseDown(point, flags, event->getClickCount());
    // The view may have left its window, or lost the pointer: then the tracking ends where it was.
    while (ZKRef<ZKEvent> next = getRootView() ? waitForNextEvent() : nullptr) {
        if (!getRootView())
            break;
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
    const ZKRef<ZKClipView> clipView = getEnclosingClipView();
    ZKEvent* event = ZKEvent::getCurrentEvent();
    const bool isInDrag = event && event->isMouseEvent() && event->getType() != ZKEvent::ScrollWheel;
    if (!clipView || !clipView->isAutoscrollingEnabled() || !isInDrag)
        return rootView->waitForNextEvent();
    const ZKPoint point = clipView->convertPointFromScreen(event->getMouseLocation());
    if (ZKPointInRect(point, clipView->getBounds()))
        return rootView->waitForNextEvent();
    clipView->autoscrollToPoint(point);
    if (ZKEvent* next = rootView->getNextEvent(0.05))
        return next;
    if (!getRootView() || !clipView->getRootView() || !rootView->canFollowPointer())
        return nullptr; // they were taken away meanwhile, or the window was
    ZKEvent* move = ZKEvent::createMouseEvent(ZKEvent::MouseMoved, clipView->convertPointToScreen(point), 1,
                                              ZKEvent::LeftButton, 0);
    ZKEvent::setCurrentEvent(move);
    return move;
}

bool ZKView::handleTab(ZKEvent* event) {
    ZKString* keys = event->getKeySequence();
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

struct ViewAction {
    const char* name;
    void (ZKView::*perform)();
};

constexpr ViewAction zoomActions[] = {
    {"ZKZoomIn", &ZKView::zoomIn},
    {"ZKZoomOut", &ZKView::zoomOut},
    {"ZKZoomInVertically", &ZKView::zoomInVertically},
    {"ZKZoomOutVertically", &ZKView::zoomOutVertically},
    {"ZKZoomInHorizontally", &ZKView::zoomInHorizontally},
    {"ZKZoomOutHorizontally", &ZKView::zoomOutHorizontally},
};

struct ScrollAction {
    const char* name;
    float x, y;
};

constexpr ScrollAction scrollActions[] = {
    {"ZKScrollLeft", scrolledPart, 0},
    {"ZKScrollRight", -scrolledPart, 0},
    {"ZKScrollUp", 0, scrolledPart},
    {"ZKScrollDown", 0, -scrolledPart},
};

// They mean something to some views, and nothing to the others.
constexpr const char* silentActions[] = {"ZKZoomToViewSize", "ZKToolBoxWillOpen", "ZKToolBoxDidClose"};

template <class Actions>
const auto* findAction(const Actions& actions, std::string_view name) {
    for (const auto& action : actions)
        if (name == action.name)
            return &action;
    return static_cast<decltype(&actions[0])>(nullptr);
}

} // namespace

void ZKView::performAction(ZKAction* action) {
    const std::string name = action->getName() ? action->getName()->getUTF8String() : std::string();
    if (const ViewAction* zoom = findAction(zoomActions, name))
        (this->*zoom->perform)();
    else if (const ScrollAction* scroll = findAction(scrollActions, name))
        scrollByPart(scroll->x, scroll->y);
    else if (std::ranges::find(silentActions, name) == std::end(silentActions))
        Inherited::performAction(action);
}

bool ZKView::validateAction(ZKString* actionName) {
    const std::string name = actionName ? actionName->getUTF8String() : std::string();
    return findAction(zoomActions, name) || findAction(scrollActions, name) || name == silentActions[0] ||
           Inherited::validateAction(actionName);
}

void ZKView::scrollByPart(float horizontally, float vertically) {
    ZKRect rect = getVisibleRect();
    rect.x += rect.width * horizontally;
    rect.y += rect.height * vertically;
    scrollRectToVisible(rect);
}

void ZKView::scaleInClipView(double horizontally, double vertically) {
    if (!getEnclosingClipView())
        return;
    const auto scale = [](float size, double factor) {
        return factor == 1 ? size : static_cast<float>(std::trunc(size * factor));
    };
    setFrameSize({scale(_frame.width, horizontally), scale(_frame.height, vertically)});
}

void ZKView::zoomInVertically() { scaleInClipView(1, zoomFactor); }
void ZKView::zoomOutVertically() { scaleInClipView(1, 1 / zoomFactor); }
void ZKView::zoomInHorizontally() { scaleInClipView(zoomFactor, 1); }
void ZKView::zoomOutHorizontally() { scaleInClipView(1 / zoomFactor, 1); }

void ZKView::zoomIn() {
    zoomInVertically();
    zoomInHorizontally();
}

void ZKView::zoomOut() {
    zoomOutVertically();
    zoomOutHorizontally();
}
