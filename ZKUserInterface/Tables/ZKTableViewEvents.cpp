// What keys, clicks and actions do in a table.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>

// Turns keys, clicks and named actions into selecting, editing or tracking. A left click is first
// tried as a double click, then as one for a control in a cell, and what remains starts
// SelectionTracking, which reads events in a loop of its own until the button is released. Keys go
// to the current cell if there is one, otherwise the arrows move the selection. Actions sent by
// the editing field and the tracked control come back through performAction, which stores their
// values. Since an action may take the table out of its window, the root view is checked again
// after such steps.
void ZKTableView::handleEvent(ZKEvent* event) {
    if (event->getType() == ZKEvent::KeyDown || event->getType() == ZKEvent::KeyRepeat)
        handleKeyEvent(event);
    else if (event->getType() == ZKEvent::MouseDown)
        handleMouseDown(event);
    else
        Inherited::handleEvent(event);
}

// -- Keys

void ZKTableView::handleKeyEvent(ZKEvent* event) {
    ZKString* keys = event->getKeySequence();
    // While there is a current cell, Escape leaves it and Tab goes on to the inherited handling
    // below. Other keys, and events without a key sequence, are handed to the cell's control.
    if (_currentCellRow != -1) {
        if (keys && keys->isEqual("\x1B"_zk))
            return leaveCell();
        if (!keys || !keys->isEqual("\t"_zk)) {
            trackCell(event, _currentCellRow, _currentCellColumn);
            return;
        }
    }
    // The flags are compared as a whole, so an arrow key with Shift held matches neither case and
    // is passed on.
    if (event->getKeyFlags() == ZKEvent::DownKey)
        selectNextRow();
    else if (event->getKeyFlags() == ZKEvent::UpKey)
        selectPreviousRow();
    else
        Inherited::handleEvent(event);
}

bool ZKTableView::canBecomeKeyView() {
    // With a current cell the table stays a key view whatever the inherited rules say, so that Tab
    // can still move between cells.
    return _currentCellRow != -1 || (getRootView() && Inherited::canBecomeKeyView());
}

// Cell by cell as long as there is another one, then on to the next view.
void ZKTableView::selectNextKeyView() {
    if (!moveToOtherCell(1))
        Inherited::selectNextKeyView();
}

void ZKTableView::selectPreviousKeyView() {
    if (!moveToOtherCell(-1))
        Inherited::selectPreviousKeyView();
}

// -- Clicks

namespace {

/// Where a click is meant. After the first click of two the table may look different, as a browser's column does that
/// shows another one beside it: the second one still means the row of the first.
ZKPoint findClickedPoint(ZKTableView* table, const ZKEvent* event) {
    constexpr float greatestDistance = 8; // of two clicks at one place
    // Shared by all tables, hence the comparison of the table. A click that is not a second one
    // overwrites it.
    static struct {
        const ZKTableView* table; ///< only to be compared
        ZKPoint place;            ///< on the screen
        int32_t row;
    } first{};
    const ZKPoint place = event->getMouseLocation();
    ZKPoint point = table->convertPointFromScreen(place);
    const int32_t row = table->getRowAtY(point.y);
    // The distance is measured on the screen, because the table itself may have moved between the
    // clicks. Offsets of 5 and 6 give about 7.8 and still count as one place; 6 and 6 give about
    // 8.5 and do not.
    const bool isSecond = event->getClickCount() == 2 && first.table == table &&
                          std::hypot(place.x - first.place.x, place.y - first.place.y) <= greatestDistance;
    if (!isSecond) {
        // If the first click hit row 3 and the table has since scrolled row 5 under the pointer,
        // the point moves to the middle of row 3: for a row from y 60 with height 20 that is 70. x
        // stays as it is. If row 3 is no longer selected, the click counts where it falls.
        first = {table, place, row};
    } else if (row != first.row && table->isRowSelected(first.row)) {
        const ZKRect rect = table->getRectOfRow(first.row);
        point.y = rect.y + rect.height / 2;
    }
    return point;
}

} // namespace

void ZKTableView::handleMouseDown(ZKEvent* event) {
    // Done before the click is interpreted, so that text being edited is stored while its cell is
    // still known.
    if (_currentCellRow != -1)
        leaveCell();
    const ZKPoint point = findClickedPoint(this, event);
    const bool isLeft = event->getMouseButton() == ZKEvent::LeftButton;
    // When the double click is declined, it goes on as an ordinary click, still with its count of
    // 2.
    if (isLeft && event->getClickCount() == 2 && handleDoubleClick(event, point))
        return;
    if (!isLeft)
        return handleOtherClick(event, point);
    if (!isFirstResponder())
        requestFirstResponder();
    // Becoming first responder can run other code, so the table may have left its window by now.
    if (!getRootView() || handleClickInCell(event, point))
        return;
    trackSelection(event, point);
}

// An editable column starts editing. A column whose control tracks the mouse returns false, so
// that the control gets this click too. In other columns the row is selected and the action sent
// with a count of 2.
bool ZKTableView::handleDoubleClick(ZKEvent* event, ZKPoint point) {
    _clickedColumn = getColumnAtX(point.x);
    if (!_clickedColumn)
        return false;
    if (_clickedColumn->isEditable()) {
        startEditing(event);
        return true;
    }
    if (_clickedColumn->getDataPrototypeTracksMouseDown())
        return false;
    const bool extend = event->getKeyFlags() & ZKEvent::ShiftKey;
    const int32_t row = getRowAtY(point.y);
    // With Shift a selected row is taken out of the selection, and another one is added to it.
    if (extend && isRowSelected(row))
        deselectRow(row);
    else
        selectRow(row, extend);
    sendActionForClickCount(2);
    return true;
}

bool ZKTableView::handleClickInCell(ZKEvent* event, ZKPoint point) {
    _clickedColumn = getColumnAtX(point.x);
    const int32_t row = getRowAtY(point.y);
    const bool extend = event->getKeyFlags() & ZKEvent::ShiftKey;
    // Shift is kept for extending the selection, so such a click never reaches the control in the
    // cell.
    if (extend || row == -1 || !_clickedColumn || !_clickedColumn->getDataPrototypeTracksMouseDown())
        return false;
    return shouldTrackCell(row, _clickedColumn) && trackCell(event, row, getColumnIndexAtX(point.x));
}

void ZKTableView::handleOtherClick(ZKEvent* event, ZKPoint point) {
    const int32_t row = getRowAtY(point.y);
    // A right click on an unselected row selects it first, so that a menu concerns the row under
    // the pointer. On a selected row the whole selection stays.
    if (event->getMouseButton() == ZKEvent::RightButton && !isRowSelected(row)) {
        selectRow(row);
        sendActionForClickCount(1);
    }
    // The action just sent may have removed the table, and then the event has nowhere to go.
    if (getRootView())
        Inherited::handleEvent(event);
}

ZKMenu* ZKTableView::getContextMenuAtPoint(ZKPoint point) {
    // The delegate's menu for the row comes first; without a delegate or a menu from it, the
    // inherited one is used.
    ZKTableViewDelegate* delegate = getDelegate();
    ZKMenu* menu = delegate ? delegate->getMenuForRow(this, getRowAtY(point.y)) : nullptr;
    return menu ? menu : Inherited::getContextMenuAtPoint(point);
}

// -- Selecting with the pointer

/// Follows the pointer from the button's press to its release, or until rows are dragged away.
class ZKTableView::SelectionTracking {
public:
    SelectionTracking(ZKTableView* table, ZKEvent* event, ZKPoint point)
        : _table(table), _clickCount(event->getClickCount()), _extends(event->getKeyFlags() & ZKEvent::ShiftKey),
          _start(point), _point(point), _anchor(table->getRowAtY(point.y)), _last(_anchor) {}

    // The press changes the selection at once. After that each event is taken by follow until it
    // returns false, and finish sends what is still due.
    void run() {
        changeSelection(true);
        while (!_hasStartedDrag && follow())
            ;
        finish();
    }

private:
    // _selectedRows exists only where several rows can be selected, so a table without it never
    // has several.
    bool hasSeveralRows() const { return _table->_selectedRows && _table->_selectedRows->getCount() > 1; }

    // A click on the only selected row changes nothing, and on one of several leaves them to be dragged.
    void changeSelection(bool isClick) {
        const int32_t row = _table->getRowAtY(_point.y);
        // Once the press or a move has been handled, later calls do nothing. This way one gesture
        // sends the action from here a single time.
        if (_isHandled || (_table->isRowSelected(row) && !hasSeveralRows()))
            return;
        if (!_table->isRowSelected(row))
            _table->selectRow(row, _extends);
        else if (isClick && _extends)
            _table->deselectRow(row);
        // Set before the action is sent, and also when one of several selected rows was pressed
        // without Shift, which leaves the selection alone.
        _isHandled = true;
        _table->sendActionForClickCount(_clickCount);
    }

    bool follow() {
        // The loop ends on a missing event, on the button's release, or when the table is no
        // longer in a window. Events other than moves are skipped.
        const ZKRef<ZKEvent> event = _table->waitForNextEvent();
        if (!event || event->getType() == ZKEvent::MouseUp || !_table->getRootView())
            return false;
        if (event->getType() != ZKEvent::MouseMoved)
            return true;
        _point = _table->convertPointFromScreen(event->getMouseLocation());
        // Only the first move can start a drag. The exchange clears the flag whatever startDrag
        // answers, so later moves just select.
        if (std::exchange(_mayDrag, false) && startDrag())
            return false;
        if (_table->_selectedRows && _anchor != -1)
            selectRange();
        changeSelection(false);
        return true;
    }

    bool startDrag() {
        const float dx = std::abs(_point.x - _start.x);
        const float dy = std::abs(_point.y - _start.y);
        const bool isDragging = _table->_dragEnabled || _table->_rowReorderingAllowed;
        // A mostly sideways move drags, an up or down one selects. From 10, 10 to 14, 12 the
        // distances are 4 and 2, so rows are dragged; to 11, 14 they are 1 and 4, so they are
        // selected. Without multiple selection the direction does not matter.
        if (isDragging && _table->getRowAtY(_start.y) != -1 && (dx > dy || !_table->_multipleSelectionAllowed))
            _hasStartedDrag = _table->dragSelectedRows({_point.x - _start.x, _point.y - _start.y});
        return _hasStartedDrag;
    }

    // All rows from the first one to that under the pointer, and none that it has left again.
    void selectRange() {
        const int32_t lastRow = _table->_numberOfRows - 1; // there may be fewer than at the beginning
        _anchor = std::min(_anchor, lastRow);
        _last = std::min(_last, lastRow);
        // A pointer above or below the table counts as being at its edge. The inner maximum is
        // needed because a height of 0 gives -1, and std::clamp must not get an upper limit below
        // the lower one.
        const float lastY = _table->getBounds().height - 1;
        const int32_t row = _table->getRowAtY(std::clamp(_point.y, 0.0f, std::max(0.0f, lastY)));
        if (row == _last || row == -1)
            return;
        const int32_t former = std::exchange(_last, row);
        const auto isBetween = [&](int32_t number, int32_t end) {
            return number >= std::min(_anchor, end) && number <= std::max(_anchor, end);
        };
        // Walks from the former row to the new one, both included. With the anchor at 2 and the
        // pointer going back from 5 to 3, rows 5 and 4 are deselected and 3 stays. From 6 to 3
        // with the anchor at 4, rows 6 and 5 go, 4 stays and 3 is added.
        const int32_t step = row > former ? 1 : -1;
        _table->tellSelectionOnce([&] {
            for (int32_t number = former; number != row + step; number += step)
                if (!isBetween(number, row))
                    _table->deselectRow(number);
                else if (!_table->isRowSelected(number))
                    _table->selectRow(number, true);
        });
    }

    void finish() {
        if (_table->_selectedRows) {
            if (hasSeveralRows())
                _table->sendActionForClickCount(_clickCount);
        } else if (!_hasStartedDrag && !_isHandled) {
            // Reached with single selection when the press hit the row already selected: nothing
            // changed, yet the action is still sent.
            const int32_t row = _table->getRowAtY(_point.y);
            if (row != _table->_selectedRow)
                _table->selectRow(row);
            _table->sendActionForClickCount(_clickCount);
        }
    }

    ZKTableView* _table;
    int32_t _clickCount;
    bool _extends;
    ZKPoint _start;
    ZKPoint _point;
    // The row of the press, from which the range extends; -1 when no row was hit, and then no
    // range is selected. It must be declared before _last, which is initialised from it.
    int32_t _anchor;
    int32_t _last;
    bool _isHandled = false;
    // True until the first move of the pointer.
    bool _mayDrag = true;
    bool _hasStartedDrag = false;
};

void ZKTableView::trackSelection(ZKEvent* event, ZKPoint point) { SelectionTracking(this, event, point).run(); }

// -- Actions

void ZKTableView::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    const auto isNamed = [&](ZKString* other) { return name && name->isEqual(other); };
    // A missing name matches none of these and goes to the inherited method. Without a column,
    // editCell picks the first editable one.
    if (isNamed("ZKStartEditingSelectedRowAction"_zk)) {
        if (_selectedRow != -1 && !_editingField)
            editCell(_selectedRow, nullptr);
    } else if (isNamed("ZKSelectAll"_zk)) {
        selectRows(0, _numberOfRows - 1);
        sendActionForClickCount(1);
    } else if (isNamed("ZKCopy"_zk) && _assciiExportEnabled) {
        copySelectedRows();
    } else if (isNamed("ZKTableViewEditingFinishedAction"_zk)) {
        // Comes from the editing field. If endEditing itself has caused it, its flag makes this
        // call return at once.
        endEditing();
    } else if (isNamed("ZKTableViewTrackingFinishedAction"_zk)) {
        // The action carries the copy that was tracked, whose value is written to the remembered
        // row.
        takeTrackedValue(action->getControl());
    } else {
        Inherited::performAction(action);
    }
}

// Has to agree with the conditions in performAction, so that an action is offered just when it
// would be carried out here.
bool ZKTableView::validateAction(ZKString* actionName) {
    if (actionName->isEqual("ZKSelectAll"_zk) || (actionName->isEqual("ZKCopy"_zk) && _assciiExportEnabled))
        return true;
    if (actionName->isEqual("ZKStartEditingSelectedRowAction"_zk))
        return _selectedRow != -1 && !_editingField;
    return Inherited::validateAction(actionName);
}

// -- Copying as text

ZKString* ZKTableView::getRowSeparator() { return "\n"_zk; }
ZKString* ZKTableView::getColumnSeparator() { return "\t"_zk; }

// Values appear as their cells show them.
ZKString* ZKTableView::getSelectedRowsAsText() {
    // Two selected rows with two columns become "a\tb\nc\td". Rows appear in table order, whatever
    // the order in which they were selected.
    const ZKRef<ZKString> text = ZKNew<ZKString>();
    for (int32_t row = 0; row < _numberOfRows; ++row) {
        if (!isRowSelected(row))
            continue;
        if (text->getLength() > 0)
            text->appendString(getRowSeparator());
        for (int32_t index = 0; index < getNumberOfColumns(); ++index) {
            if (index > 0)
                text->appendString(getColumnSeparator());
            // A column without a control adds no text but keeps its separator, so the following
            // values stay in their columns: "a\t\tc".
            const ZKRef<ZKControl> cell = _columns[index]->getDataPrototype();
            if (!cell)
                continue;
            // Borrows the control that also draws the column. The value left in it does no harm,
            // as drawPrototype sets a new one for each cell.
            cell->setObjectValue(getValue(row, index));
            if (ZKString* shown = cell->getStringValue())
                text->appendString(shown);
        }
    }
    text->makeImmutable();
    // The local reference ends here, and autorelease keeps the text alive for the caller.
    return ZKRef<ZKString>(text).autorelease();
}
