// Items that are dragged to another place in their outline.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

namespace {

ZKString* getItemsType() { return "ZKOutlineViewItemsPBoardType"_zk; }
// The number is the object's address. It is only compared, never turned back into a pointer, and
// _draggedItems keeps the objects alive so that no address is used again during the drag.
ZKNumber* getIdentity(ZKObject* item) { return ZKNumber::createWithInt64(reinterpret_cast<intptr_t>(item)); }

} // namespace

// -- Which items they are. The pasteboard holds their numbers, this view the items themselves.

void ZKOutlineView::writeSelectedRowsToPasteboard(ZKPasteboard* pasteboard) {
    Inherited::writeSelectedRowsToPasteboard(pasteboard);
    // Replaces what an earlier drag left, with null if nothing is selected, in which case
    // getDraggedItems will refuse.
    _draggedItems = getSelectedItems();
    if (!_draggedItems)
        return;
    const ZKRef<ZKList> numbers = ZKNew<ZKList>();
    for (ZKObject* item : *_draggedItems)
        numbers->addObject(getIdentity(item));
    pasteboard->setObjectReferenceForType(numbers, getItemsType());
}

/// Null when there are none, or when one of them is not shown any more.
ZKList* ZKOutlineView::getDraggedItems(ZKDraggingInfo* info) const {
    auto* numbers = ZKCast<ZKList>(info->getPasteboard()->getObjectReferenceForType(getItemsType()));
    // A pasteboard written by another outline fails here or in the comparison below, as its
    // numbers belong to other objects.
    if (!_draggedItems || !numbers || numbers->getCount() != _draggedItems->getCount())
        return nullptr;
    for (int32_t index = 0; index < numbers->getCount(); ++index) {
        ZKObject* item = _draggedItems->getObjectAtIndex(index);
        if (!getIdentity(item)->isEqual(numbers->getObjectAtIndex(index)) || getRowForItem(item) == -1)
            return nullptr;
    }
    return _draggedItems;
}

// -- Where they go

void ZKOutlineView::getDropParentAndIndex(int32_t row, ZKObject** parent, int32_t* index) const {
    ZKObject* foundParent = nullptr;
    int32_t foundIndex = 0;
    // The row names the gap above it, and the row before decides. If that one is open, the drop
    // becomes its first child, at index 0.
    if (isRow(row - 1) && rowAt(row - 1).isExpanded) {
        foundParent = _items[row - 1];
    } else if (isRow(row - 1)) {
        const int32_t level = rowAt(row - 1).level;
        // Otherwise the drop follows the row before as its sibling: rows of the same level are
        // counted up to the parent, and deeper ones passed over. With A open, B and C in it, then
        // D, row 3 gives parent A and index 2, and row 4 gives the top level and index 2.
        for (int32_t above = row - 1; above >= 0 && !foundParent; --above)
            if (rowAt(above).level < level)
                foundParent = _items[above];
            else if (rowAt(above).level == level)
                ++foundIndex;
    }
    if (parent)
        *parent = foundParent;
    if (index)
        *index = foundIndex;
}

/// Nothing can be put into itself.
bool ZKOutlineView::canDropItems(ZKList* items, int32_t row) const {
    // A gap directly beside the first dragged item is refused.
    ZKObject* firstItem = items->getFirstObject();
    if (firstItem == getItemAtRow(row) || firstItem == getItemAtRow(row - 1))
        return false;
    ZKObject* parent = nullptr;
    getDropParentAndIndex(row, &parent, nullptr);
    // The path includes the new parent itself, so dropping into a dragged item is refused as well
    // as dropping anywhere below it. At the top level there is no path and nothing to check.
    for (ZKObject* ancestor : ZKEach<ZKObject>(getPathToItem(parent)))
        if (items->containsObjectIdenticalTo(ancestor))
            return false;
    return true;
}

int32_t ZKOutlineView::validateRowMove(ZKDraggingInfo* info, ZKDictionary*) {
    const ZKPoint point = convertPointFromRootView(info->getLocation());
    const ZKRef<ZKList> items = getDraggedItems(info);
    // The items are tested first, because canDropItems needs a list.
    const bool canDrop = items && canDropItems(items, getDropRowAtPoint(point));
    setShowsDropHighlight(canDrop);
    if (canDrop) {
        setDropFeedback(DropBetweenRows);
        moveDropFeedback(point);
    }
    // This is the row under the pointer, whereas the drop row names a gap between rows. A triangle
    // reacts only while a drop is allowed at that place.
    const int32_t row = getRowAtY(point.y);
    setAutoexpandRow(canDrop && isRow(row) && ZKPointInRect(point, getTriangleRectOfRow(row)) ? row : -1);
    return canDrop ? ZKDraggingInfo::Move : 0;
}

bool ZKOutlineView::performRowMove(ZKDraggingInfo* info, ZKDictionary*) {
    // Clears the row first, so that a timer still running finds nothing to toggle.
    setAutoexpandRow(-1);
    const int32_t row = getDropRowAtPoint(convertPointFromRootView(info->getLocation()));
    const ZKRef<ZKList> items = getDraggedItems(info);
    ZKOutlineViewDataSource* dataSource = getOutlineViewDataSource();
    // Everything is checked again, since rows may have opened or closed after the last validation.
    if (!items || !dataSource || !canDropItems(items, row))
        return false;
    ZKObject* parent = nullptr;
    int32_t index = 0;
    getDropParentAndIndex(row, &parent, &index);
    ZKObject* firstSourceItem = items->getFirstObject();
    // Two nulls also match: then both the old and the new place are at the top level.
    if (getParentOfItem(firstSourceItem) == parent) {
        ZKList* subs = getChildren(parent);
        ZKAssert(subs && subs->containsObjectIdenticalTo(firstSourceItem));
        // They leave their old places first.
        const int32_t formerIndex = index;
        // Each dragged child before the drop place lowers the index by one. Dragging A and C out
        // of A, B, C, D to index 3 gives 1, between B and D. Places are compared with the former
        // index: against the falling one, C at 2 would no longer count. Items from other parents
        // have place -1 and are skipped.
        for (ZKObject* item : *items)
            if (const int32_t place = subs->getIndexOfObjectIdenticalTo(item); place != -1 && place < formerIndex)
                --index;
    }
    return dataSource->moveItems(items, parent, index);
}

void ZKOutlineView::drawDropFeedback(ZKRect rect) {
    if (getDropFeedback() != DropBetweenRows)
        return Inherited::drawDropFeedback(rect);
    const int32_t row = getDropRowAtPoint(getDropPoint());
    const ZKRect place = getRectOfRow(row);
    // At the first and last edge the line is moved by 1 towards the rows, so that more of its
    // width lies within them.
    const float y = place.y + (row == 0 ? 1.0f : row == getNumberOfRows() ? -1.0f : 0.0f);
    // Follows the rule of getDropParentAndIndex: level with the row above, or one deeper if that
    // is open. Below an open row of level 1 this is 2, which with a row height of 16 indents the
    // line by 48.
    const int32_t level = isRow(row - 1) ? rowAt(row - 1).level + rowAt(row - 1).isExpanded : 0;
    const float x = place.x + getIndentation(level);
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(getAppearance()->getBlackColor());
    context->setLineWidth(3);
    context->drawLine(x, y, x + place.width - 1, y);
    // A short upright stroke marks where the line begins, and so the level.
    context->drawLine(x, y - 3, x, y + 3);
}

// -- Opening what the pointer rests on

ZKRect ZKOutlineView::getAutoexpandRingRect() const {
    const ZKRect triangle = getTriangleRectOfRow(_autoexpandRow);
    // An empty rectangle is not grown, or an area around the origin would be redrawn when no row
    // is set.
    return triangle == ZKRect{} ? triangle : ZKGrowRect(triangle, 10);
}

void ZKOutlineView::setAutoexpandRow(int32_t row) {
    // Returning here lets the timer run on while the pointer moves within the same triangle;
    // otherwise each move would start it again.
    if (row == _autoexpandRow)
        return;
    // The old ring must be marked before the row changes, because its rectangle is worked out from
    // _autoexpandRow.
    setNeedsDisplayInRect(getAutoexpandRingRect());
    _autoexpandRow = row;
    // A timer that still runs is left alone: autoexpand will find -1 and do nothing. Entering
    // another triangle stops it before a new one starts.
    if (row == -1)
        return;
    stopAutoexpanding();
    setNeedsDisplayInRect(getAutoexpandRingRect());
    _autoexpandTimer = ZKTimer::scheduledTimerWithActionName("autoexpand"_zk, this, 0.666, false);
}

void ZKOutlineView::autoexpand() {
    // Both fields are cleared before toggling, which calls the delegate and data source. With the
    // row at -1, the next validation can set the same one again.
    const int32_t row = std::exchange(_autoexpandRow, -1);
    const ZKRef<ZKTimer> timer = std::exchange(_autoexpandTimer, nullptr);
    // The rows may have changed since the timer started, so the row is checked again. An open row
    // is closed by this, not only a closed one opened.
    if (isRow(row) && rowAt(row).isExpandable)
        toggleRow(row);
}

void ZKOutlineView::stopAutoexpanding() {
    // The field is emptied before the timer is invalidated, so a second call finds nothing to
    // stop.
    if (const ZKRef<ZKTimer> timer = std::exchange(_autoexpandTimer, nullptr))
        timer->invalidate();
}
