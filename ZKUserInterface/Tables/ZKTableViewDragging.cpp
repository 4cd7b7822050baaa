// Rows that are dragged out of a table or to another place in it, and what is dropped on it.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <cmath>

namespace {

// Starts drags of the selected rows and handles drops on the table. dragSelectedRows draws an
// image of the rows, fills the drag pasteboard and hands both to the root view. While a drag is
// over the table, getOwnRows tells by the drag identifier whether the rows are its own: these are
// moved through the data source, while other drops are left to the delegate. Near an edge a timer
// scrolls and calls dragUpdated again, so it has to be stopped when the drag leaves, drops or the
// table goes away.
ZKString* getRowsType() { return "ZKTableViewRowsPBoardType"_zk; }

} // namespace

int32_t ZKTableView::makeDragIdentifier() {
    static int32_t lastIdentifier = 0;
    return ++lastIdentifier;
}

void ZKTableView::copySelectedRows() {
    const ZKRef<ZKString> text = getSelectedRowsAsText();
    if (!text || text->getLength() == 0)
        return;
    // Cleared only once there is text, so copying without a selection leaves the earlier contents
    // alone.
    ZKPasteboard* pasteboard = ZKPasteboard::getGeneralPasteboard();
    pasteboard->clearContents();
    pasteboard->setObjectForType(text, "ZKStringPboardType"_zk);
}

// -- Dragging rows away

void ZKTableView::writeSelectedRowsToPasteboard(ZKPasteboard* pasteboard) {
    // Despite its key, "senderAddress" holds the drag identifier, which getOwnRows compares with
    // that of its table.
    ZKDictionary* record = ZKDictionary::createWithObjectsAndKeys(
        ZKNumber::createWithInt(_dragIdentifier), "senderAddress"_zk,
        ZKStorage::createWithStorage(getSelectedRowNumbers()), "selectedRowNumbers"_zk);
    pasteboard->setObjectReferenceForType(record, getRowsType());
}

template <class Action>
void ZKTableView::forVisibleSelectedRows(Action action) const {
    const ZKRect visible = const_cast<ZKTableView*>(this)->getVisibleRect();
    // The 1 keeps out a row that only begins at the lower edge: with a pitch of 20 and a visible
    // part from 40 to 100, 99 / 20 gives row 4, where 100 / 20 would give 5.
    const int32_t lastRow = ZKTruncate((visible.y + visible.height - 1) / getRowPitch());
    for (int32_t row = ZKTruncate(visible.y / getRowPitch()); row <= std::min(lastRow, _numberOfRows - 1); ++row)
        if (isRowSelected(row))
            action(ZKIntersectionRect(getRectOfRow(row), visible));
}

ZKRef<ZKImage> ZKTableView::createDragImage(ZKRect rect) {
    const ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initWithSize(rect.width, rect.height);
    image->lockFocus();
    const ZKScopeExit end([&] { image->unlockFocus(); });
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    // Moves the corner of rect to the origin of the image, so that rows can be drawn at their
    // usual coordinates.
    context->translate(-rect.x, -rect.y);
    forVisibleSelectedRows([this](ZKRect row) { drawRect(row); });
    context->restoreGraphicsState();
    return image;
}

// Answers whether the rows were taken away, which lasts until they are dropped.
bool ZKTableView::dragSelectedRows(ZKPoint movement) {
    ZKRect rect{};
    // The first row replaces the empty rect, since a union with it would stretch the image to the
    // table's origin.
    forVisibleSelectedRows([&](ZKRect row) { rect = rect.height > 0 ? ZKUnionRect(rect, row) : row; });
    if (rect.width <= 0 || rect.height <= 0) {
        ZKLog("ZKTableView: Ups, no visible rect to drag ?!?!");
        return true;
    }
    const ZKRef<ZKImage> image = createDragImage(rect);
    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    pasteboard->clearContents();
    if (_rowReorderingAllowed)
        writeSelectedRowsToPasteboard(pasteboard);
    ZKTableViewDelegate* delegate = _dragEnabled ? getDelegate() : nullptr;
    const bool isWritten = delegate && delegate->writeRowsToPasteboard(this, pasteboard);
    // Either content is enough: rows the delegate has written, or the table's own record for
    // reordering.
    if ((!isWritten && !_rowReorderingAllowed) || !getRootView())
        return false;
    const ZKPoint place = convertPointToRootView({rect.x + movement.x, rect.y + movement.y});
    getRootView()->dragImage(image, place, pasteboard, ZKDraggingInfo::Generic);
    rowsWereDragged();
    return true;
}

// -- Dropping on the table

int32_t ZKTableView::getDropRowAtPoint(ZKPoint point) const {
    // Half a row is added so that the nearest gap between rows counts: with a height of 20 and a
    // pitch of 22, y = 30 gives 40 / 22, row 1, and y = 35 gives 45 / 22, row 2. Outside the rows
    // the answer is the last row, which is -1 in an empty table.
    const float row = (point.y + std::floor(_rowHeight * 0.5f)) / getRowPitch();
    return row >= 0 && row < static_cast<float>(_numberOfRows) ? ZKTruncate(row) : _numberOfRows - 1;
}

void ZKTableView::setShowsDropHighlight(bool shows) {
    if (std::exchange(_showsDropHighlight, shows) != shows && getRootView())
        getRootView()->setNeedsDisplay();
}

bool ZKTableView::wantsFocusIndication() { return _showsDropHighlight && _dropFeedback != DropBetweenRows; }

void ZKTableView::drawDropFeedback(ZKRect) {
    if (_dropFeedback != DropBetweenRows)
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRect bounds = getBounds();
    const int32_t row = getDropRowAtPoint(_dropPoint);
    // Above the first row the line is set 1 lower, as more of its width would otherwise lie
    // outside the table.
    const float y = getRowPitch() * static_cast<float>(row) + (row == 0 ? 1 : 0);
    context->setColor(getAppearance()->getDraggingDestinationIndicatorColor());
    context->setLineWidth(3);
    context->drawLine(bounds.x, y, bounds.x + bounds.width - 1, y);
}

/// The rows that are dragged within this table, or null for any other drag.
ZKDictionary* ZKTableView::getOwnRows(ZKDraggingInfo* info) const {
    ZKPasteboard* pasteboard = _rowReorderingAllowed ? info->getPasteboard() : nullptr;
    auto* record = pasteboard ? ZKCast<ZKDictionary>(pasteboard->getObjectReferenceForType(getRowsType())) : nullptr;
    auto* sender = record ? record->getObjectForKey<ZKNumber>("senderAddress"_zk) : nullptr;
    return sender && sender->getIntValue() == _dragIdentifier ? record : nullptr;
}

bool ZKTableView::acceptsDrops() const { return _dropEnabled || _rowReorderingAllowed; }

int32_t ZKTableView::dragEntered(ZKDraggingInfo* info) {
    return acceptsDrops() ? dragUpdated(info) : Inherited::dragEntered(info);
}

int32_t ZKTableView::dragUpdated(ZKDraggingInfo* info) {
    if (!acceptsDrops())
        return Inherited::dragUpdated(info);
    const ZKRef<ZKTableView> self = this;
    const ZKPoint point = convertPointFromRootView(info->getLocation());
    autoscrollDuringDrag(info, point);
    // The table's own rows come first, even if the delegate accepts drops as well.
    if (const ZKRef<ZKDictionary> rows = getOwnRows(info))
        return validateRowMove(info, rows);
    ZKTableViewDelegate* delegate = _dropEnabled ? getDelegate() : nullptr;
    if (!delegate)
        return 0;
    const int32_t operation = delegate->validateDrop(this, info->getPasteboard(), getDropRowAtPoint(point));
    setShowsDropHighlight(operation != 0);
    if (operation != 0)
        moveDropFeedback(point);
    return operation;
}

void ZKTableView::dragExited(ZKDraggingInfo* info) {
    stopAutoscrolling();
    setShowsDropHighlight(false);
    if (!_dropEnabled)
        Inherited::dragExited(info);
}

bool ZKTableView::prepareDrop(ZKDraggingInfo* info) {
    // The timer must not call dragUpdated again once the drop has begun.
    stopAutoscrolling();
    return acceptsDrops() || Inherited::prepareDrop(info);
}

// Nobody is told of the end of a drop that fails.
bool ZKTableView::performDrop(ZKDraggingInfo* info) {
    const ZKRef<ZKTableView> self = this;
    const ZKRef<ZKDictionary> rows = getOwnRows(info);
    if (!rows && !_dropEnabled)
        return Inherited::performDrop(info);
    // Clears the highlight on each way out below. self is declared earlier and so released later,
    // which keeps the table alive for this.
    const ZKScopeExit end([this] { setShowsDropHighlight(false); });
    if (rows)
        return performRowMove(info, rows);
    ZKTableViewDelegate* delegate = getDelegate();
    const int32_t row = getDropRowAtPoint(convertPointFromRootView(info->getLocation()));
    return delegate && delegate->acceptDrop(this, info->getPasteboard(), row);
}

void ZKTableView::concludeDrop(ZKDraggingInfo* info) {
    if (!acceptsDrops())
        return Inherited::concludeDrop(info);
    setShowsDropHighlight(false);
}

void ZKTableView::moveDropFeedback(ZKPoint point) {
    _dropPoint = point;
    // Only the line between rows depends on the point; other feedback needs no redraw when it
    // moves.
    if (_dropFeedback == DropBetweenRows)
        setNeedsDisplay();
}

// -- Moving rows within the table

namespace {

/// Null when there are none.
ZKStorage* getRowNumbers(ZKDictionary* record) {
    auto* rows = record->getObjectForKey<ZKStorage>("selectedRowNumbers"_zk);
    return rows && rows->getCount() > 0 ? rows : nullptr;
}

} // namespace

int32_t ZKTableView::validateRowMove(ZKDraggingInfo* info, ZKDictionary* record) {
    const ZKPoint point = convertPointFromRootView(info->getLocation());
    const int32_t row = getDropRowAtPoint(point);
    ZKStorage* rows = getRowNumbers(record);
    // Without row numbers this equals row, so the move counts as staying in place and is refused.
    const int32_t firstRow = rows ? *rows->getElementAtIndex<int32_t>(0) : row;
    // Row 3 stays where it is when dropped before row 3 or before row 4.
    const bool staysInPlace = firstRow == row || firstRow == row - 1;
    setShowsDropHighlight(!staysInPlace);
    if (staysInPlace)
        return 0;
    // Has to be set before moveDropFeedback, which redraws for this kind of feedback only.
    _dropFeedback = DropBetweenRows;
    moveDropFeedback(point);
    return ZKDraggingInfo::Move;
}

bool ZKTableView::performRowMove(ZKDraggingInfo* info, ZKDictionary* record) {
    const int32_t row = getDropRowAtPoint(convertPointFromRootView(info->getLocation()));
    const ZKRef<ZKStorage> rows = getRowNumbers(record);
    ZKTableViewDataSource* dataSource = getDataSource();
    if (!rows || !dataSource)
        return false;
    for (int32_t index = 0; index < rows->getCount(); ++index)
        if (const int32_t number = *rows->getElementAtIndex<int32_t>(index); number < 0 || number >= _numberOfRows)
            return false; // the model has changed meanwhile
    // Taking the row out moves those below it up by one: row 2 dropped before row 5 goes to 4, but
    // row 5 dropped before row 2 goes to 2.
    const int32_t target = *rows->getElementAtIndex<int32_t>(0) < row ? row - 1 : row;
    const bool isMoved = dataSource->moveRows(rows, target);
    if (isMoved)
        selectRow(target);
    return isMoved;
}

// -- Scrolling while something is dragged over an edge

void ZKTableView::autoscrollDuringDrag(ZKDraggingInfo* info, ZKPoint point) {
    constexpr float edge = 5;
    const ZKRect visible = getVisibleRect();
    const float bottom = visible.y + visible.height;
    _autoscrollStep = 0;
    if (ZKPointInRect(point, {visible.x, visible.y, visible.width, edge}) && visible.y > 0)
        _autoscrollStep = -_rowHeight;
    if (ZKPointInRect(point, {visible.x, bottom - edge, visible.width, edge}) && bottom < getBounds().height)
        _autoscrollStep = _rowHeight;
    if (_autoscrollStep == 0)
        return stopAutoscrolling();
    _autoscrollInfo = info;
    // One timer serves the whole stay at the edge, while the step and the info above are renewed.
    // It holds a bare pointer to the table, so it must be invalidated before the table goes.
    if (!_autoscrollTimer)
        _autoscrollTimer = ZKTimer::scheduledTimerWithFunction(
            [](void* table) { static_cast<ZKTableView*>(table)->autoscroll(); }, this, 0.05, true);
}

void ZKTableView::autoscroll() {
    const ZKRef<ZKTableView> self = this;
    const ZKRect visible = getVisibleRect();
    scrollRectToVisible({visible.x, visible.y + _autoscrollStep, visible.width, visible.height});
    // The pointer may rest while the rows move beneath it, so the drop row is worked out again.
    // This also renews the step and stops the timer at the end of the table. The local reference
    // is needed because stopping clears _autoscrollInfo.
    if (const ZKRef<ZKDraggingInfo> info = _autoscrollInfo)
        dragUpdated(info);
}

void ZKTableView::stopAutoscrolling() {
    _autoscrollInfo = nullptr;
    // The member is emptied before the timer is invalidated, and a repeated call finds nothing to
    // do.
    if (const ZKRef<ZKTimer> timer = std::exchange(_autoscrollTimer, nullptr))
        timer->invalidate();
}

void ZKTableView::viewWillLeaveRootView() {
    stopAutoscrolling();
    Inherited::viewWillLeaveRootView();
}
