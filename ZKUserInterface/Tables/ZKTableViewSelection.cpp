// Which rows or columns of a table are selected, and who is told.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Tables/ZKTableHeaderView.h"
#include "ZKUserInterface/Tables/ZKTableView.h"

#include <algorithm>

// -- The numbers of the selected rows

void ZKTableView::setMultipleSelectionAllowed(bool isAllowed) {
    _multipleSelectionAllowed = isAllowed;
    // The storage exists exactly while several rows may be selected, so its presence is compared
    // with the wish. A repeated call returns here and keeps the stored rows.
    if (isAllowed == (_selectedRows != nullptr))
        return;
    _selectedRowSet.clear();
    _selectedRows = isAllowed ? ZKNew<ZKStorage>() : nullptr;
    if (isAllowed) {
        _selectedRows->setElementSize(sizeof(int32_t));
        _selectedRows->setRefersToElements(false);
    }
}

// Without the storage the set stays empty and _selectedRow alone answers. While nothing is
// selected, -1 counts as selected here, so callers have to rule it out first.
bool ZKTableView::isRowSelected(int32_t row) const { return row == _selectedRow || _selectedRowSet.contains(row); }

// With several rows allowed this hands out the table's own storage, which changes with the
// selection. Otherwise it is a new one that holds one number or none.
ZKStorage* ZKTableView::getSelectedRowNumbers() const {
    if (_selectedRows)
        return _selectedRows;
    ZKRef<ZKStorage> rows = ZKNew<ZKStorage>();
    rows->setElementSize(sizeof(int32_t));
    rows->setRefersToElements(false);
    if (_selectedRow != -1)
        rows->addElement(&_selectedRow);
    return rows.autorelease();
}

// The set answers quickly whether a row is in, and the storage keeps the order of selecting, so
// both must change together. A row already in the set keeps its old place. The storage has to
// exist.
void ZKTableView::storeSelectedRow(int32_t row) {
    if (row != -1 && _selectedRowSet.insert(row).second)
        _selectedRows->addElement(&row);
}

// What was selected last before the others is now the one.
void ZKTableView::takeLastStoredRow() {
    const auto* last = _selectedRows->getLastElement<int32_t>();
    _selectedRow = last ? *last : -1;
}

template <class Change>
void ZKTableView::changeStoredRows(Change change) {
    // Works from a copy, because storeSelectedRow refills the very storage that is emptied here.
    // The order stays, rows changed to -1 drop out, and two that become the same number are stored
    // once.
    const ZKRef<ZKStorage> former = ZKStorage::createWithStorage(_selectedRows);
    _selectedRows->removeAllElements();
    _selectedRowSet.clear();
    for (int32_t index = 0; index < former->getCount(); ++index)
        storeSelectedRow(change(*former->getElementAtIndex<int32_t>(index)));
}

void ZKTableView::deselectRowsFrom(int32_t firstRow) {
    if (_currentCellRow >= firstRow)
        _currentCellRow = -1;
    const auto isGone = [=](int32_t row) { return row >= firstRow; };
    // Returns before anything is told when none of the selected rows lies at firstRow or behind
    // it.
    if (!isGone(_selectedRow) && std::none_of(_selectedRowSet.begin(), _selectedRowSet.end(), isGone))
        return;
    // The storage is thinned out before _selectedRow is replaced, so that the last stored row is
    // one that remains. With 2, 7, 4 stored, 4 as _selectedRow and firstRow 4, only 2 is left and
    // becomes _selectedRow.
    if (_selectedRows)
        changeStoredRows([=](int32_t row) { return isGone(row) ? -1 : row; });
    if (isGone(_selectedRow) && _selectedRows)
        takeLastStoredRow();
    else if (isGone(_selectedRow))
        _selectedRow = -1;
    selectionDidChange();
}

// With firstRow 3 and distance 2, row 3 becomes 5 and row 2 stays. The delegate is not told.
void ZKTableView::shiftSelectedRows(int32_t firstRow, int32_t distance) {
    const auto shift = [=](int32_t row) { return row >= firstRow ? row + distance : row; };
    if (_selectedRow != -1)
        _selectedRow = shift(_selectedRow);
    if (_selectedRows)
        changeStoredRows(shift);
}

// The index is the old number and the value the new one. With {2, 0, -1}, row 0 becomes 2, row 1
// becomes 0 and row 2 is no longer selected, as is a row beyond the end of the list.
void ZKTableView::renumberSelectedRows(const std::vector<int32_t>& newNumbers) {
    const auto renumber = [&](int32_t row) {
        return row >= 0 && static_cast<size_t>(row) < newNumbers.size() ? newNumbers[static_cast<size_t>(row)] : -1;
    };
    _selectedRow = renumber(_selectedRow);
    if (_selectedRows)
        changeStoredRows(renumber);
}

// -- Selecting rows

void ZKTableView::selectRow(int32_t row, bool extend) {
    if (!_selectionEnabled)
        return;
    // The delegate is told further down and may let go of the table; this reference keeps it alive
    // until the method ends.
    const ZKRef<ZKTableView> self = this;
    if (!_selectedColumns.isEmpty())
        deselectAllColumns();
    // Choosing the only selected row again changes nothing. If it is one of several, the method
    // goes on, so that a plain choice can reduce the selection to it.
    if (row != -1 && isRowSelected(row) && (!_selectedRows || _selectedRows->getCount() == 1))
        return;
    // Going on would set _selectedRow to -1 while the stored rows stayed selected.
    if (row == -1 && extend)
        return;
    redrawRow(_selectedRow);
    _selectedRow = row;
    if (_selectedRows && !extend) {
        // Has to come before the set is cleared, since the bounds of the rows that lose their
        // selection are taken from it.
        redrawVisiblePart(getSelectionBounds());
        _selectedRows->removeAllElements();
        _selectedRowSet.clear();
    }
    // For -1 nothing is stored, so selectRow(-1) leaves the selection empty.
    if (_selectedRows)
        storeSelectedRow(row);
    redrawRow(row);
    scrollSelectedRowToVisible();
    selectionDidChange();
}

void ZKTableView::deselectRow(int32_t row) {
    // Where only one row may be selected the set is empty, so the method ends here, and the
    // storage is sure to exist below.
    if (!_selectionEnabled || _selectedRowSet.erase(row) == 0)
        return;
    _selectedRows->removeElementAtIndex(_selectedRows->getIndexOfElement(&row));
    // With 4, 8, 6 stored, deselecting 6 makes 8 the selected row.
    takeLastStoredRow();
    redrawRow(row);
    selectionDidChange();
}

// Draws and tells once, however many rows there are.
void ZKTableView::selectRows(int32_t first, int32_t last) {
    if (!_selectionEnabled || first < 0 || last < 0)
        return;
    if (!_selectedRows)
        return selectRow(last);
    if (!_selectedColumns.isEmpty())
        deselectAllColumns();
    const int32_t formerCount = _selectedRows->getCount();
    // Walks from first towards last in either direction, so that last is stored last: 5 to 3 adds
    // 5, 4, 3, and takeLastStoredRow then picks 3, unless 3 was stored before and kept its earlier
    // place.
    const int32_t step = first <= last ? 1 : -1;
    for (int32_t row = first; row != last + step; row += step)
        storeSelectedRow(row);
    // The count grows only by rows that were not selected yet; if it is the same, there is nothing
    // to draw or tell.
    if (_selectedRows->getCount() == formerCount)
        return;
    takeLastStoredRow();
    setNeedsDisplay();
    scrollSelectedRowToVisible();
    selectionDidChange();
}

void ZKTableView::selectNextRow() {
    // With no selection, -1 + 1 selects row 0. On the last row the selection stays, but the action
    // is sent all the same.
    if (_selectedRow < _numberOfRows - 1)
        selectRow(_selectedRow + 1);
    sendActionForClickCount(1);
}

void ZKTableView::selectPreviousRow() {
    // With no selection this begins at the last row, the counterpart of selectNextRow; on row 0 it
    // stays there.
    if (_selectedRow == -1 && _numberOfRows > 0)
        selectRow(_numberOfRows - 1);
    else if (_selectedRow > 0)
        selectRow(_selectedRow - 1);
    sendActionForClickCount(1);
}

// Sideways the table stays where it is.
void ZKTableView::scrollSelectedRowToVisible() {
    if (_selectedRow == -1)
        return;
    const ZKRect visible = getVisibleRect();
    const ZKRect row = getRectOfRow(_selectedRow);
    scrollRectToVisible({visible.x, row.y, visible.width, row.height});
}

// -- Redrawing them

void ZKTableView::redrawRow(int32_t row) {
    if (row != -1)
        setNeedsDisplayInRect(getRectOfRow(row));
}

void ZKTableView::redrawVisiblePart(ZKRect rect) {
    const ZKRect visible = ZKIntersectionRect(rect, getVisibleRect());
    if (visible.width > 0 && visible.height > 0)
        setNeedsDisplayInRect(visible);
}

// The rectangle runs from the lowest to the highest selected row, with the unselected ones
// between: rows 3 and 9 give all from 3 to 9. With nothing selected it is empty.
ZKRect ZKTableView::getSelectionBounds() {
    if (_selectedRowSet.empty())
        return _selectedRow == -1 ? ZKRect{} : getRectOfRow(_selectedRow);
    const auto [first, last] = std::minmax_element(_selectedRowSet.begin(), _selectedRowSet.end());
    return ZKUnionRect(getRectOfRow(*first), getRectOfRow(*last));
}

bool ZKTableView::isSelectionVisible() {
    const ZKRect visible = getVisibleRect();
    // Each row is tested by itself, because the bounds of rows 2 and 90 would cross the visible
    // part even when both are scrolled out of it.
    const auto isVisible = [&](int32_t row) { return row != -1 && ZKRectsIntersect(getRectOfRow(row), visible); };
    return isVisible(_selectedRow) || std::any_of(_selectedRowSet.begin(), _selectedRowSet.end(), isVisible);
}

// With the keyboard a table looks different.
void ZKTableView::redrawSelection() {
    if (isSelectionVisible())
        redrawVisiblePart(getSelectionBounds());
    if (canBecomeKeyView())
        setNeedsDisplay();
}

void ZKTableView::becomeFirstResponder() { redrawSelection(); }

bool ZKTableView::resignFirstResponder() {
    redrawSelection();
    return true;
}

// -- Columns

void ZKTableView::selectColumn(ZKTableColumn* column, bool extend) {
    const bool isOnlyOne = _selectedColumns.getCount() == 1 && _selectedColumns.contains(column);
    if (!_isColumnSelectionEnabled || !column || isOnlyOne)
        return;
    const ZKRef<ZKTableView> self = this;
    // Rows and columns are not selected together, so the row selection goes first, just as
    // selectRow drops the columns.
    if (_selectedRow != -1)
        selectRow(-1);
    if (!extend)
        _selectedColumns.removeAll();
    _selectedColumns->addObjectIfAbsent(column);
    _clickedColumn = column;
    setNeedsDisplay();
    redrawHeader();
    selectionDidChange();
}

void ZKTableView::deselectAllColumns() {
    _selectedColumns.removeAll();
    setNeedsDisplay();
    redrawHeader();
    selectionDidChange();
}

// -- Telling others

void ZKTableView::resumeSelectionNotification() {
    // Stops at 0, so a resume too many does not upset the count for later suspensions.
    _selectionNotificationSuspensions = std::max(0, _selectionNotificationSuspensions - 1);
    tellPendingSelection();
}

void ZKTableView::tellPendingSelection() {
    if (_selectionNotificationSuspensions == 0 && _hasPendingSelectionNotification)
        selectionDidChange();
}

void ZKTableView::selectionDidChange() {
    // While suspended a change is only noted. Three changes under two suspensions lead to one
    // message, sent at the second resume; the flag is cleared before the delegate is called.
    _hasPendingSelectionNotification = _selectionNotificationSuspensions > 0;
    if (_hasPendingSelectionNotification)
        return;
    const ZKRef<ZKTableView> self = this;
    if (ZKTableViewDelegate* delegate = getDelegate())
        delegate->selectionDidChange(this);
}

ZKList* ZKTableView::getSelectedObjects() {
    ZKTableViewDataSource* dataSource = getDataSource();
    const ZKRef<ZKStorage> rows = getSelectedRowNumbers();
    if (!dataSource || rows->getCount() == 0)
        return nullptr;
    ZKRef<ZKList> objects = ZKNew<ZKList>();
    // Rows for which the data source has no object are left out, so the list can be shorter than
    // the selection and need not match it index by index.
    for (int32_t index = 0; index < rows->getCount(); ++index)
        if (ZKObject* object = dataSource->getObjectForRow(this, *rows->getElementAtIndex<int32_t>(index)))
            objects->addObject(object);
    return objects.autorelease();
}

void ZKTableView::sendActionForClickCount(int32_t clickCount) {
    // A double click that lacks its own name or responder falls back to the ordinary action.
    const bool isDoubleClick = clickCount == 2 && _doubleClickActionName && _doubleClickResponder;
    const ZKRef<ZKString> name = isDoubleClick ? _doubleClickActionName : _actionName;
    const ZKRef<ZKResponder> responder = isDoubleClick ? _doubleClickResponder : _responder;
    if (!name || !responder)
        return;
    const ZKRef<ZKTableView> self = this;
    responder->performAction(ZKAction::actionWithName(name));
}
