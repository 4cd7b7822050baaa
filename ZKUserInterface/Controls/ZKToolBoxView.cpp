/*
 * Draws a tool box into a view and turns clicks into choices. A press selects and chooses a tool
 * at once, then waits to see whether the button stays down, in which case the box pops up.
 * Notifications only cause a redraw, as the state itself stays in the tool box that the view
 * retains.
 */
#include "ZKUserInterface/Controls/ZKToolBoxView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>

ZK_DESCRIBE(ZKToolBoxView);

void ZKToolBoxView::setToolBox(ZKToolBox* toolBox) {
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    if (_toolBox)
        center->removeObserver(this);
    _toolBox = toolBox;
    setNeedsDisplay();
    if (!toolBox)
        return;
    center->addObserver(this, "ZKToolBoxDidChooseToolNotification"_zk, toolBox);
    // No sender is given here, unlike above: whoever changes a tool posts this, and not the box.
    center->addObserver(this, "ZKToolBoxToolChangedStateNotification"_zk);
}

void ZKToolBoxView::handleNotification(ZKNotification*) { setNeedsDisplay(); }

void ZKToolBoxView::sizeToFit() {
    const ZKRect frame = getFrame();
    const int32_t count = _toolBox ? _toolBox->getTools()->getCount() : 0;
    // Cells are taken as squares of the frame's height: 5 tools at a height of 32 give a width of
    // 160. An empty box still gets one cell.
    setFrame({frame.x, frame.y, static_cast<float>(std::max(1, count)) * frame.height, frame.height});
}

void ZKToolBoxView::drawRect(ZKRect) {
    ZKAssert(_toolBox);
    _toolBox->drawTools();
}

void ZKToolBoxView::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown || !_toolBox)
        return Inherited::handleEvent(event);
    // Retained for the whole click, since the chosen action may give this view another tool box.
    const ZKRef<ZKToolBox> toolBox = _toolBox;
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    // With cells 32 wide, a click at x = 70 gives 2.19 and so tool 2.
    const int32_t index = ZKTruncate(point.x / toolBox->getCellSize().width);
    if (index >= toolBox->getTools()->getCount() || !toolBox->getToolAtIndex(index)->isEnabled())
        return;
    toolBox->setSelectedToolIndex(index);
    toolBox->setSelectedSubtoolIndex(-1);
    setNeedsDisplay();
    toolBox->chooseSelectedTool();

    constexpr double timeBeforeOpening = 0.1;
    // The action may have taken the view out of its window, so the root view is fetched anew on
    // each pass.
    while (const ZKRef<ZKRootView> rootView = getRootView()) {
        const ZKRef<ZKEvent> next = rootView->getNextEvent(timeBeforeOpening);
        if (next && next->getType() == ZKEvent::MouseUp)
            return;
        // Other events are dropped and the wait starts over. A timeout, which gives no event, or a
        // move of the pointer goes on to the popup.
        if (next && next->getType() != ZKEvent::MouseMoved)
            continue;
        if (getRootView() && rootView->getPlatformWindow() && rootView->getPlatformWindow()->holdsPointer())
            toolBox->popUp(this, event);
        return setNeedsDisplay();
    }
}

ZKString* ZKToolBoxView::getToolTipAtPoint(ZKPoint point) {
    if (!_toolBox)
        return Inherited::getToolTipAtPoint(point);
    const int32_t index = _toolBox->getToolIndexAtPoint(point);
    return index == -1 ? nullptr : _toolBox->getToolAtIndex(index)->getToolTip();
}

ZKRect ZKToolBoxView::getToolTipRectAtPoint(ZKPoint point) {
    if (!_toolBox)
        return Inherited::getToolTipRectAtPoint(point);
    const int32_t index = _toolBox->getToolIndexAtPoint(point);
    return index == -1 ? ZKRect{} : _toolBox->getToolRect(index);
}
