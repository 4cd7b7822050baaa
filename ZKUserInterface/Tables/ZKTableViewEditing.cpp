// Working in single cells of a table: text is edited in place, and controls handle their events themselves.

#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

// Lets the user work in one cell at a time, in two ways: a text field laid over the cell, or a
// copy of the column's control that handles the event. Both remember the row's object besides its
// number, and look the row up again before a value is written, because callbacks and actions may
// change the model. Work on one cell is ended before the next begins, and flags keep ending and
// tracking from being entered twice. Moving from cell to cell picks editing or tracking by what
// column and delegate allow.
bool ZKTableView::isCell(int32_t row, int32_t columnIndex) const {
    return row >= 0 && row < _numberOfRows && columnIndex >= 0 && columnIndex < getNumberOfColumns();
}

// The column has to allow tracking first; a delegate can only forbid it. Without a delegate the
// column decides alone.
bool ZKTableView::shouldTrackCell(int32_t row, ZKTableColumn* column) {
    ZKTableViewDelegate* delegate = getDelegate();
    return column->getDataPrototypeTracksMouseDown() && (!delegate || delegate->shouldTrackCell(this, row, column));
}

bool ZKTableView::shouldEditCell(int32_t row, ZKTableColumn* column) {
    ZKTableViewDelegate* delegate = getDelegate();
    return !delegate || delegate->shouldEditCell(this, row, column);
}

// Ends both kinds of work. A row of -1 stands for no current cell, and the exchange asks for a
// redraw only if there was one.
void ZKTableView::leaveCell() {
    endEditing();
    if (std::exchange(_currentCellRow, -1) != -1)
        setNeedsDisplay();
    _currentCellColumn = 0;
}

// -- From cell to cell

void ZKTableView::setCurrentCell(int32_t row, ZKTableColumn* column) {
    endEditing();
    _currentCellRow = row;
    // A missing or unknown column becomes column 0, since the index of an unknown one is negative.
    _currentCellColumn = column ? std::max(0, getIndexOfColumn(column)) : 0;
    setNeedsDisplay();
}

/// The cell after this one, or before it; behind the last one comes the first.
ZKTableView::Cell ZKTableView::getNeighbour(Cell cell, int32_t direction) const {
    const int64_t columnCount = getNumberOfColumns();
    const int64_t cellCount = columnCount * _numberOfRows;
    // Cells are numbered row by row. With 3 columns and 2 rows, the cell after row 1, column 2 is
    // (5 + 1) % 6 = 0, the first one; before the first comes (0 + 5) % 6 = 5, the last. Going back
    // adds cellCount - 1 so that the number never becomes negative. The table must have cells, or
    // this divides by zero.
    const int64_t number = (cell.row * columnCount + cell.column + (direction > 0 ? 1 : cellCount - 1)) % cellCount;
    return {static_cast<int32_t>(number / columnCount), static_cast<int32_t>(number % columnCount)};
}

void ZKTableView::moveCurrentCell(int32_t direction) {
    Cell start = _editingField ? Cell{_editedRow, _editedColumn} : Cell{_currentCellRow, _currentCellColumn};
    const bool isWorking = _editingField || _currentCellRow != -1;
    // Also keeps getNeighbour from being called for a table without cells.
    if (!isWorking || _numberOfRows == 0 || _columns.isEmpty())
        return;
    // The model may have shrunk since the cell was chosen. The search ends on meeting its start
    // again, so the start has to be a cell that exists.
    if (!isCell(start.row, start.column))
        start = {0, 0};
    // Goes round the table once at most. Editing is preferred to tracking when a cell allows both.
    for (Cell cell = getNeighbour(start, direction); cell != start; cell = getNeighbour(cell, direction)) {
        const ZKRef<ZKTableColumn> column = _columns[cell.column];
        if (column->isEditable() && shouldEditCell(cell.row, column))
            return editCell(cell.row, column);
        if (shouldTrackCell(cell.row, column))
            return setCurrentCell(cell.row, column);
    }
}

// Tells success by comparing the cell before and after, because editCell may still refuse. False
// lets the key view methods go on to another view.
bool ZKTableView::moveToOtherCell(int32_t direction) {
    const auto getCell = [this] {
        return _editingField ? Cell{_editedRow, _editedColumn} : Cell{_currentCellRow, _currentCellColumn};
    };
    const Cell former = getCell();
    moveCurrentCell(direction);
    return getCell() != former;
}

// -- Editing text

void ZKTableView::editCell(int32_t row, ZKTableColumn* column) {
    // Must precede the new row and column: the old text is still written to the cell that
    // _editedRow and _editedColumn name.
    endEditing();
    int32_t index = column ? getIndexOfColumn(column) : 0;
    // Without a column the first editable one is taken. If there is none, the index ends at the
    // column count and isCell turns it down.
    while (!column && index < getNumberOfColumns() && !_columns[index]->isEditable())
        ++index;
    if (!isCell(row, index))
        return;
    _editedRow = row;
    _editedColumn = index;
    startEditing(nullptr);
}

// With an event the cell comes from the pointer's place, without one from _editedRow and
// _editedColumn, which editCell has set.
void ZKTableView::startEditing(ZKEvent* event) {
    leaveCell();
    if (event) {
        const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
        _editedRow = getRowAtY(point.y);
        _editedColumn = getColumnIndexAtX(point.x);
    }
    if (isCell(_editedRow, _editedColumn) && shouldEditCell(_editedRow, _columns[_editedColumn]))
        installEditingField();
    else
        _editedRow = _editedColumn = -1;
}

void ZKTableView::installEditingField() {
    ZKTableColumn* column = _columns[_editedColumn];
    const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
    if (ZKFormatter* formatter = column->getFormatter())
        field->setFormatter(formatter);
    // The formatter is in place before the value arrives, so the title read below is the formatted
    // text.
    field->setObjectValue(getValue(_editedRow, _editedColumn));
    field->setActionName("ZKTableViewEditingFinishedAction"_zk);
    field->setResponder(this);
    field->setBordered(false);
    if (column->getDataPrototype())
        field->setFont(column->getDataPrototype()->getDrawingFont());
    field->setResignsFirstResponderASAP(true);
    field->setForegroundColor(getTextColor());
    _editingField = field;
    _editedObject = getObjectOfRow(_editedRow);
    // takeEditedValue compares with this text to find out whether the user has changed anything.
    // It must be read before editing begins.
    _textBeforeEditing = field->getTitle();
    placeEditingField();
    addSubview(field);
    setNeedsDisplay();
    field->beginEditingWithEvent(nullptr);
}

// The text stands where the cell has it.
ZKRect ZKTableView::getEditingRect() {
    // The inset is taken off at both sides: a cell 100 wide with an inset of 4 would leave 92 for
    // the text. The top is taken off twice likewise, which centres the field in the row.
    const ZKRect cell = getRectOfCell(_editedRow, _editedColumn);
    const float inset = ZKTableCellTextInset;
    const float top = ZKGetTableCellTextTop(_editingField->getDrawingFont(), cell.height, inset);
    return {cell.x + inset, cell.y + top, cell.width - 2 * inset, cell.height - 2 * top};
}

void ZKTableView::placeEditingField() {
    if (_editingField && isCell(_editedRow, _editedColumn))
        _editingField->setFrame(getEditingRect());
}

// The field tells us of its end, to which we bring it here: it must not call us again.
bool ZKTableView::endEditing() {
    if (!_editingField || _isEndingEditing)
        return false;
    const ZKRef<ZKTableView> self = this;
    _isEndingEditing = true;
    // The guards run in reverse order: the field is removed first, while the flag still blocks a
    // nested call, and the table's own reference goes last.
    const ZKScopeExit end([this] { _isEndingEditing = false; });
    const ZKRef<ZKTextField> field = _editingField;
    const ZKScopeExit removal([&] { removeEditingField(); });
    // The value is taken before the field finishes, while its text and the remembered object are
    // both still there.
    takeEditedValue(field);
    field->finishEditing();
    // True means that the table now has the keyboard. This is worked out before the guards remove
    // the field.
    return getRootView() && (isFirstResponder() || requestFirstResponder());
}

// A text that was only looked at may say less than the model has: "1.2" is shown for 1.2345.
void ZKTableView::takeEditedValue(ZKTextField* field) {
    // Rows may have been moved or deleted during editing. When the object is gone, its text is
    // dropped instead of landing in another row.
    const int32_t row = findRowOfObject(_editedObject, _editedRow);
    if (!isCell(row, _editedColumn) || ZKObjectsAreEqual(field->getTitle(), _textBeforeEditing))
        return;
    ZKRef<ZKObject> value = field->getObjectValue();
    ZKFormatter* formatter = _columns[_editedColumn]->getFormatter();
    if (auto* text = ZKCast<ZKString>(value); text && formatter)
        value = formatter->getObjectValueForString(text);
    setValue(value, row, _editedColumn);
}

void ZKTableView::removeEditingField() {
    // The member is emptied before the view is removed, so whatever that sets off finds no editing
    // under way.
    const ZKRef<ZKTextField> field = std::exchange(_editingField, nullptr);
    _editedObject = nullptr;
    if (field->getSuperview())
        field->removeFromSuperview();
    setNeedsDisplay(); // the selection is seen again
}

// -- When the model changes meanwhile, rows come and go

ZKObject* ZKTableView::getObjectOfRow(int32_t row) {
    ZKTableViewDataSource* dataSource = getDataSource();
    return dataSource ? dataSource->getObjectForRow(this, row) : nullptr;
}

/// -1 when it is not there any more. Without an object the row stays the same.
int32_t ZKTableView::findRowOfObject(ZKObject* object, int32_t formerRow) {
    if (!object)
        return formerRow < _numberOfRows ? formerRow : -1;
    const auto isObject = [&](int32_t row) {
        ZKObject* other = row >= 0 && row < _numberOfRows ? getObjectOfRow(row) : nullptr;
        return other && (other == object || other->isEqual(object));
    };
    // The former row is tried first. If equal objects stand in rows 2 and 5 and row 5 was edited,
    // a search from the top would move the work to row 2.
    if (isObject(formerRow))
        return formerRow;
    int32_t row = 0;
    while (row < _numberOfRows && !isObject(row))
        ++row;
    return row < _numberOfRows ? row : -1;
}

void ZKTableView::followEditedRow() {
    if (!_editingField || _isEndingEditing)
        return;
    const int32_t row = findRowOfObject(_editedObject, _editedRow);
    if (row == _editedRow)
        return;
    // Set before endEditing, which then finds no row for the text and discards it.
    _editedRow = row;
    if (row == -1)
        endEditing();
    else
        placeEditingField();
}

// -- Controls in cells

namespace {

/// With all that an archive would hold of it.
ZKRef<ZKControl> copyPrototype(ZKControl* prototype) {
    // Writes the control to an archive and reads it back, which gives a separate control with the
    // archived state. What an archive does not hold has to be set by the caller.
    const ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    archiver->setOutputFormat(ZKKeyValueArchiver::BinaryGraph);
    ZKData* data = archiver->getDataForRootObject(prototype);
    return ZKCast<ZKControl>(ZKNew<ZKKeyValueUnarchiver>()->getRootObjectForData(data));
}

} // namespace

// The column's control draws all cells; a copy of it handles the event in this one.
bool ZKTableView::trackCell(ZKEvent* event, int32_t row, int32_t columnIndex) {
    // A call from within a running one ends the tracking and does not install a second copy.
    if (_isTrackingCell) {
        removeTrackingCell();
        return false;
    }
    if (!isCell(row, columnIndex))
        return false;
    const ZKRef<ZKTableView> self = this;
    _isTrackingCell = true;
    const ZKScopeExit end([this] {
        removeTrackingCell();
        _isTrackingCell = false;
    });
    // Remembered before selection and action, both of which may reorder the rows.
    const ZKRef<ZKObject> object = getObjectOfRow(row);
    const bool isClick = event->getType() == ZKEvent::MouseDown;
    if (isClick && row != _selectedRow)
        selectRow(row);
    sendActionForClickCount(isClick ? event->getClickCount() : 0);
    row = findRowOfObject(object, row); // the action may have changed the model
    // From here on the event counts as handled, even if the action has removed the table from its
    // window or the cell from the table.
    if (!getRootView() || !isCell(row, columnIndex))
        return true;
    installTrackingCell(row, columnIndex);
    // The extra reference keeps the control alive through its own event, during which
    // removeTrackingCell may empty the member.
    ZKRef<ZKControl>(_trackingCell)->handleEvent(event);
    return true;
}

void ZKTableView::installTrackingCell(int32_t row, int32_t columnIndex) {
    ZKTableColumn* column = _columns[columnIndex];
    ZKControl* prototype = column->getDataPrototype();
    ZKAssert(prototype);
    _trackingCell = copyPrototype(prototype);
    ZKAssert(_trackingCell);
    _trackedRow = row;
    _trackedColumn = columnIndex;
    _trackedObject = getObjectOfRow(row);
    // A prototype with an action of its own sends it to its own responder. Otherwise the table
    // receives the finishing action, and performAction passes the control to takeTrackedValue.
    ZKString* actionName = prototype->getActionName();
    _trackingCell->setActionName(actionName ? actionName : "ZKTableViewTrackingFinishedAction"_zk);
    _trackingCell->setResponder(actionName ? prototype->getResponder() : this);
    _trackingCell->setFont(prototype->getFont());
    _trackingCell->setObjectValue(getValue(row, columnIndex));
    _trackingCell->setFrame(getRectOfCell(row, columnIndex));
    if (ZKTableViewDelegate* delegate = getDelegate())
        delegate->willDisplayCell(this, row, column, _trackingCell);
    addSubview(_trackingCell);
}

void ZKTableView::removeTrackingCell() {
    const ZKRef<ZKControl> cell = std::exchange(_trackingCell, nullptr);
    if (!cell)
        return;
    // The place where the control stood and the cell's present place can differ, so both are
    // redrawn.
    setNeedsDisplayInRect(cell->getFrame());
    if (isCell(_trackedRow, _trackedColumn)) // whose column may have another width by now
        setNeedsDisplayInRect(getRectOfCell(_trackedRow, _trackedColumn));
    cell->breakResponderChain();
    if (cell->getSuperview())
        cell->removeFromSuperview();
}

void ZKTableView::takeTrackedValue(ZKControl* control) {
    ZKAssert(control);
    // Finds the row by its object, as the model may have changed while the control was in use.
    const int32_t row = findRowOfObject(_trackedObject, _trackedRow);
    if (!isCell(row, _trackedColumn))
        return;
    setValue(control->getObjectValue(), row, _trackedColumn);
    selectRow(row);
}
