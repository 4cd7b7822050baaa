/*
 * Keeps panes as items with size limits, draws the dividers between the visible ones and lets the
 * pointer move them. Adding an item only records it; `adjustSubviews` gives the panes their sizes,
 * and runs again when the frame or the direction changes or a document has been read. A left click
 * on a divider goes from `handleEvent` through `dragDividerAtPoint` to `dragDivider`, which takes
 * events itself until the drag ends. Drawing, hit testing and dragging all work on the list from
 * `findVisibleItems`, so an index means the same pane in each.
 */
#include "ZKUserInterface/Views/ZKSplitView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>

ZK_DESCRIBE(ZKSplitView)
    .field<&ZKSplitView::_isVertical>("_isVertical")
    .toMany<&ZKSplitView::_items>("_items", "ZKSplitViewItem")
    .field<&ZKSplitView::_geometryPreferencesKey>("_geometryPreferencesKey")
    .method<&ZKSplitView::_editIsVertical>("_editIsVertical")
    .method<&ZKSplitView::_editItemsByAddingView>("_editItemsByAddingView");

// -- Panes

void ZKSplitView::addItem(ZKView* view, float minWidth, float minHeight, float maxWidth, float maxHeight,
                          bool canCollapse, bool preferesResizing, int32_t autoscrollingKind) {
    // The view is not made a subview here, and nothing checks whether it already has an item.
    const ZKRef<ZKSplitViewItem> item = ZKNew<ZKSplitViewItem>();
    item->setView(view);
    item->setMinSize({minWidth, minHeight});
    item->setMaxSize({maxWidth, maxHeight});
    item->setCanCollapse(canCollapse);
    item->setPreferesResizing(preferesResizing);
    item->setAutoscrollingKind(autoscrollingKind);
    _items.add(item);
}

// The first match wins if a view was added twice.
ZKSplitViewItem* ZKSplitView::getItemForView(ZKView* view) const {
    for (ZKSplitViewItem* item : _items)
        if (item->getView() == view)
            return item;
    return nullptr;
}

// Leaves out items without a view, so callers can use `getView()` untested. The vector holds
// references, so its items outlive a removal from `_items`.
ZKSplitView::Items ZKSplitView::findVisibleItems() const {
    Items items;
    for (ZKSplitViewItem* item : _items)
        if (!item->isCollapsed() && item->getView())
            items.emplace_back(item);
    return items;
}

ZKList* ZKSplitView::getVisibleItems() const {
    const Items items = findVisibleItems();
    if (items.empty())
        return nullptr;
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (ZKSplitViewItem* item : items)
        list->addObject(item);
    // A caller that wants to keep the list needs a reference of its own.
    return list.autorelease();
}

void ZKSplitView::setIsVertical(bool isVertical) {
    if (isVertical == _isVertical)
        return;
    _isVertical = isVertical;
    adjustSubviews();
    setNeedsDisplay();
}

// The usual resizing of subviews is switched off in this class, so the panes follow a new frame
// only through this call and the one in `setFrameSize`.
void ZKSplitView::setFrame(ZKRect frame) {
    Inherited::setFrame(frame);
    adjustSubviews();
}

void ZKSplitView::setFrameSize(ZKSize size) {
    Inherited::setFrameSize(size);
    adjustSubviews();
}

// -- Drawing

ZKRect ZKSplitView::getDrawingFrame() {
    return getAppearance()->getDrawingRect(ZKAppearance::SplitViewDivider, getFrame());
}

ZKRect ZKSplitView::getDrawingBounds() {
    return getAppearance()->getDrawingRect(ZKAppearance::SplitViewDivider, getBounds());
}

// Finds the dividers by adding up lengths, not from the panes' origins, so the panes have to lie
// without gaps. Panes of 100, 80 and 60 give dividers at 100 and at 192, which is 100 + 12 + 80.
void ZKSplitView::drawRect(ZKRect) {
    const Items items = findVisibleItems();
    ZKRect divider = withLength(getBounds(), dividerThickness);
    // Written as `index + 1` because `size() - 1` would wrap around for an empty list.
    for (size_t index = 0; index + 1 < items.size(); ++index) {
        divider = moveAlong(divider, getLength(items[index]->getView()->getFrame()));
        drawDividerInRect(divider, 0);
        divider = moveAlong(divider, dividerThickness);
    }
}

void ZKSplitView::drawDividerInRect(ZKRect rect, int32_t state) {
    getAppearance()->drawControl(ZKGraphicsContext::getCurrentContext(), ZKAppearance::SplitViewDivider, rect, 0, 0,
                                 true, state, false);
}

// -- Actions and the pointer

void ZKSplitView::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    if (name && name->isEqual("makeVertical"_zk))
        makeVertical();
    else if (name && name->isEqual("makeHorizontal"_zk))
        makeHorizontal();
    else
        Inherited::performAction(action);
}

void ZKSplitView::handleEvent(ZKEvent* event) {
    const bool isClick = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    // The drag runs inside this condition. When it answers true the button has been dealt with,
    // and the event must not go on to the inherited handler.
    if (!isClick || !dragDividerAtPoint(convertPointFromScreen(event->getMouseLocation())))
        Inherited::handleEvent(event);
}

bool ZKSplitView::dragDividerAtPoint(ZKPoint point) {
    // Holds the two items for the whole drag, even if a listener takes them out of the view.
    const Items items = findVisibleItems();
    for (size_t index = 0; index + 1 < items.size(); ++index)
        if (ZKPointInRect(point, items[index]->getDividerRect())) {
            dragDivider(items[index], items[index + 1], getPlace(point));
            return true;
        }
    return false;
}

// The divider may move as far as either pane can shrink to its minimum. With a start of 105, a
// pane of 100 with minimum 40 before it and one of 80 with minimum 50 after it, the pointer counts
// from 45 to 135.
void ZKSplitView::dragDivider(ZKSplitViewItem* before, ZKSplitViewItem* after, float start) {
    const ZKRef<ZKSplitView> self = this; // whoever hears of the sizes may remove it
    const auto getRoom = [this](const ZKSplitViewItem* item) {
        return getLength(item->getView()->getFrame()) - getLength(item->getMinSize());
    };
    const float lowest = start - getRoom(before);
    const float highest = start + getRoom(after);
    bool hasChanged = false;
    while (const ZKRef<ZKEvent> event = waitForNextEvent()) {
        // A listener may have taken the view out of its window, which ends the drag too.
        if (event->getType() == ZKEvent::MouseUp || !getRootView())
            break;
        const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
        // `lowest` is applied last, so it wins if a pane already below its minimum makes the
        // limits cross.
        const float place = std::max(std::min(getPlace(point), highest), lowest);
        // `start` moves along, so each event counts only the way since the last one: from 105, a
        // pointer at 120 gives 15, and then one at 118 gives -2.
        const float change = resizeItem(before, place - std::exchange(start, place));
        if (change == 0)
            continue;
        // Takes the change that was really made, which can be less than the pointer asked for.
        resizeItem(after, -change);
        // Asked for anew, since a listener may have collapsed or added panes.
        layoutItems(findVisibleItems());
        setNeedsDisplay();
        postNotification("ZKSplitViewDidResizeNotification");
        hasChanged = true;
    }
    // A click that moves nothing sends neither notification.
    if (hasChanged)
        postNotification("ZKSplitViewDidFinishResizingSubviewsNotification");
}

// -- Every object's

// Documents may name the panes alone.
void ZKSplitView::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    adjustSubviews();
}

// The panes are reached through their items.
bool ZKSplitView::ownsDestinationOfRelationship(ZKRelationship* relationship) {
    return !relationship->getKey()->isEqual("subviews"_zk) && Inherited::ownsDestinationOfRelationship(relationship);
}

void ZKSplitView::_editItemsByAddingView(ZKView* view) {
    const ZKSize smallest = view->getMinimumSize();
    // Recorded before the list changes. Unlike `addItem` alone, this method also makes the view a
    // subview, once its item is there.
    recordAddition(view, "items"_zk);
    addItem(view, smallest.width, smallest.height, 16000, 16000, false, true, 0);
    _editSubviewsByAddingView(view);
}

void ZKSplitView::_editIsVertical(bool isVertical) {
    // Takes the old value, so it has to come before the change. Undoing calls this same method,
    // which records the way back.
    registerUndo<&ZKSplitView::_editIsVertical>(_isVertical);
    setIsVertical(isVertical);
}
