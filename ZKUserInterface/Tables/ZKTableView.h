#pragma once

#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKUserInterface/Tables/ZKTableColumn.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <unordered_set>

/// Rows of equal height in columns, as the document of a clip view.
///
/// The data source is asked for what is seen, and each column draws its cells with one control. Rows are numbered from
/// 0, columns by their place among those that are shown.
class ZKTableView : public ZKView {
    ZK_OBJECT(ZKTableView, ZKView)
public:
    ZKTableView();
    void releaseObjects() override;
    void awakeFromCoder(ZKCoder* coder) override;

    // -- Data. Neither the data source nor the delegate is retained: who goes first says null here.

    void setDataSource(ZKTableViewDataSource* dataSource);
    ZKTableViewDataSource* getDataSource() const;
    void setDelegate(ZKTableViewDelegate* delegate);
    ZKTableViewDelegate* getDelegate() const;
    /// Asks again for the number of rows, and for each value when it is seen.
    virtual void reloadData();
    void setNeedsReload() { reloadData(); }
    /// Asks again for the values of that column, and draws those that have changed.
    void reloadColumn(ZKTableColumn* column);
    int32_t getNumberOfRows() const { return _numberOfRows; }
    virtual ZKObject* getValue(int32_t row, int32_t columnIndex);
    /// Hands it to the data source.
    virtual void setValue(ZKObject* value, int32_t row, int32_t columnIndex);
    /// What a cell without a value shows. Null before there is any table.
    static ZKString* getUnloadedValueMarker();

    // -- Columns

    int32_t getNumberOfColumns() const { return _columns.getCount(); }
    ZKTableColumn* getColumnAtIndex(int32_t index) const { return _columns[index]; }
    /// -1 for a column that is not shown.
    int32_t getIndexOfColumn(ZKTableColumn* column) const { return _columns.indexOf(column); }
    void addColumn(ZKTableColumn* column);
    void addColumnWithTitle(ZKString* title, float width);
    void removeColumn(ZKTableColumn* column);
    /// To the index that it has without that column.
    void moveColumn(int32_t fromIndex, int32_t toIndex);
    void hideColumn(ZKTableColumn* column);
    void showColumn(ZKTableColumn* column, int32_t index);
    ZKList* getColumns() const { return _columns; }
    ZKList* getHiddenColumns() const { return _hiddenColumns; }
    /// The shown ones and then the hidden ones.
    ZKList* getAllColumns() const;
    ZKTableColumn* getColumnWithIdentifier(ZKObject* identifier) const;
    /// Spreads them over the width of the clip view.
    void sizeColumnsToFit();
    virtual float getMinWidthOfColumn(int32_t columnIndex);
    virtual float getMaxWidthOfColumn(int32_t columnIndex);
    float getTotalMinColumnWidth();
    float getTotalMaxColumnWidth();
    float getTotalColumnWidth() const;
    /// How to sort by the columns that the user has chosen: ZKSortOrderings for the keys of the columns.
    ZKList* getSortOrderings(ZKDictionary* keysOfColumns) const;
    void notifySortingDidChange();

    void setColumnResizingAllowed(bool isAllowed) { _columnResizingAllowed = isAllowed; }
    bool isColumnResizingAllowed() const { return _columnResizingAllowed; }
    void setColumnReorderingAllowed(bool isAllowed) { _columnReorderingAllowed = isAllowed; }
    bool isColumnReorderingAllowed() const { return _columnReorderingAllowed; }
    void setColumnHidingAllowed(bool isAllowed) { _columnHidingAllowed = isAllowed; }
    bool isColumnHidingAllowed() const { return _columnHidingAllowed; }
    void setAutoresizesAllColumnsToFit(bool autoresizes) { _autoresizesAllColumnsToFit = autoresizes; }

    /// A list that fills its scroll view has its ground behind all of it. Where the appearance shows a scroller only
    /// when there is something to scroll, the list takes the room of the scroller as well.
    void setFillsScrollView(bool fills) { _fillsScrollView = fills; }
    bool fillsScrollView() const { return _fillsScrollView; }
    bool leavesScrollerUnused(float visibleHeight);

    /// Null when it shows none.
    ZKTableHeaderView* showsHeaderView();
    /// Only for the document of a scroll view.
    void setShowsHeaderView(bool shows);

    // -- Selection: rows or columns

    void selectRow(int32_t row, bool extend);
    /// -1 selects none.
    void selectRow(int32_t row) { selectRow(row, false); }
    void deselectAll() { selectRow(-1, false); }
    void deselectRow(int32_t row);
    bool isRowSelected(int32_t row) const;
    /// The last one that was selected, or -1.
    int32_t getSelectedRow() const { return _selectedRow; }
    /// Numbers of 32 bits in the order in which the rows were selected.
    ZKStorage* getSelectedRowNumbers() const;
    void selectNextRow();
    void selectPreviousRow();
    void setMultipleSelectionAllowed(bool isAllowed);
    bool isSelectionVisible();
    ZKRect getSelectionBounds();
    /// Between these two, changes of the selection are told once, at the end.
    virtual void suspendSelectionNotification() { ++_selectionNotificationSuspensions; }
    virtual void resumeSelectionNotification();

    void selectColumn(ZKTableColumn* column, bool extend);
    void selectColumn(ZKTableColumn* column) { selectColumn(column, false); }
    void deselectAllColumns();
    ZKList* getSelectedColumns() const { return _selectedColumns; }
    void setColumnSelectionEnabled(bool isEnabled) { _isColumnSelectionEnabled = isEnabled; }
    bool isColumnSelectionEnabled() const { return _isColumnSelectionEnabled; }

    // -- Actions. Without one for double clicks these send the other.

    void setActionName(ZKString* name) { _actionName = name; }
    void setResponder(ZKResponder* responder) { _responder = responder; }
    void setDoubleClickActionName(ZKString* name) { _doubleClickActionName = name; }
    void setDoubleClickResponder(ZKResponder* responder) { _doubleClickResponder = responder; }
    virtual void sendActionForClickCount(int32_t clickCount);

    // -- Editing, and controls in cells

    /// Null is the first column that can be edited.
    void editCell(int32_t row, ZKTableColumn* column);
    /// At the event's place, or the cell that is set already.
    void startEditing(ZKEvent* event);
    bool endEditing();
    int32_t getEditedRow() const { return _editedRow; }
    /// The one that gets the keys; the Tab key goes from one to the next.
    void setCurrentCell(int32_t row, ZKTableColumn* column);
    /// To the next cell (1) or the one before (-1) that the user can change.
    virtual void moveCurrentCell(int32_t direction);
    /// Lets a copy of the column's control handle the event in that cell.
    bool trackCell(ZKEvent* event, int32_t row, int32_t columnIndex);

    // -- Drag and drop

    void setDragEnabled(bool isEnabled) { _dragEnabled = isEnabled; }
    void setDropEnabled(bool isEnabled) { _dropEnabled = isEnabled; }
    void setRowReorderingAllowed(bool isAllowed) { _rowReorderingAllowed = isAllowed; }
    enum DropFeedback : int32_t { DropOnTable = 1, DropBetweenRows = 3 };
    void setDropFeedback(int32_t feedback) { _dropFeedback = feedback; }
    int32_t getDropFeedback() const { return _dropFeedback; }
    /// The row before which a drop at that point would come.
    virtual int32_t getDropRowAtPoint(ZKPoint point) const;
    void setShowsDropHighlight(bool shows);
    /// These three are for rows that are moved within the table; the record is what the first one writes.
    virtual void writeSelectedRowsToPasteboard(ZKPasteboard* pasteboard);
    virtual int32_t validateRowMove(ZKDraggingInfo* info, ZKDictionary* record);
    virtual bool performRowMove(ZKDraggingInfo* info, ZKDictionary* record);

    // -- Copying as text

    void setTextExportEnabled(bool isEnabled) { _assciiExportEnabled = isEnabled; }
    virtual ZKString* getRowSeparator();
    virtual ZKString* getColumnSeparator();
    virtual ZKString* getSelectedRowsAsText();

    // -- Places

    static void setDefaultRowHeight(float height);
    float getRowHeight() const { return _rowHeight; }
    void setRowHeight(float height);
    void setIntercellSpacing(float width, float height);
    ZKSize getIntercellSpacing() const { return _intercellSpacing; }
    ZKRect getRectOfRow(int32_t row) const;
    virtual ZKRect getRectOfCell(int32_t row, int32_t columnIndex);
    /// -1 outside the rows.
    int32_t getRowAtY(float y) const;
    int32_t getColumnIndexAtX(float x) const;
    ZKTableColumn* getColumnAtX(float x) const;
    void scrollRowToVisible(int32_t row);
    void scrollRowsToVisible(int32_t firstRow, int32_t count);

    // -- Drawing

    void setDrawsHorizontalGrid(bool draws);
    void setDrawsVerticalGrid(bool draws);
    ZKColor* getBackgroundColor();
    ZKColor* getTextColor();
    virtual void drawCell(ZKControl* cell, ZKRect rect, int32_t columnIndex, int32_t row);
    virtual void drawCellBackground(ZKRect rect, ZKColor* color);
    virtual void drawHorizontalGridLine(int32_t row, float y);
    virtual void drawDropFeedback(ZKRect rect);
    /// Null leaves each of these as it is.
    virtual ZKColor* getBackgroundColorOfCell(int32_t row, int32_t columnIndex);
    virtual ZKColor* getTextColorOfCell(int32_t row, int32_t columnIndex);
    virtual ZKFont* getFontOfCell(int32_t row, int32_t columnIndex) { return nullptr; }
    /// Whether the table draws below a control that follows the pointer in its cell.
    void setDrawsCellUnderTrackingPrototype(bool draws) { _drawsCellUnderTrackingPrototype = draws; }

    // -- For the designer

    void _editNumberOfColumns(int32_t count);
    void _editShowsHeaderView(bool shows);
    void _editColumnResizingAllowed(bool isAllowed);
    void _editColumnReorderingAllowed(bool isAllowed);
    void _editColumnHidingAllowed(bool isAllowed);
    void _editAssciiExportEnabled(bool isEnabled);
    void _editRowReorderingAllowed(bool isAllowed);
    void _editDropFeedback(int32_t feedback);

    // -- As a view

    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void becomeFirstResponder() override;
    bool resignFirstResponder() override;
    void breakResponderChain() override;
    int32_t dragEntered(ZKDraggingInfo* info) override;
    int32_t dragUpdated(ZKDraggingInfo* info) override;
    void dragExited(ZKDraggingInfo* info) override;
    bool prepareDrop(ZKDraggingInfo* info) override;
    bool performDrop(ZKDraggingInfo* info) override;
    void concludeDrop(ZKDraggingInfo* info) override;
    void viewWillLeaveRootView() override;
    ZKList* getSelectedObjects() override;
    bool wantsFocusIndication() override;
    bool canBecomeKeyView() override;
    void selectNextKeyView() override;
    void selectPreviousKeyView() override;
    bool forwardsClipViewMouseEvents() override { return true; }
    void updateLayout() override;
    ZKSize getScrollUnit() override { return {1, _rowHeight}; }
    ZKMenu* getContextMenuAtPoint(ZKPoint point) override;
    ZKObject* getGeometryValue() override;
    void setGeometryValue(ZKObject* value) override;
    void applyToSubviews(ZKLocale* locale, ZKString* table) override;

protected:
    // For tables that make their rows themselves

    /// From one row to the next.
    float getRowPitch() const { return _rowHeight + _intercellSpacing.height; }
    /// Forgets all values, and what is selected beyond the last row.
    void setNumberOfRows(int32_t count);
    /// Null for a cell that has not been asked for.
    ZKObject* getCachedValue(int32_t row, int32_t columnIndex) const;
    void setCachedValue(ZKObject* value, int32_t row, int32_t columnIndex);
    /// Moves what is selected from that row on, as rows come or go above it.
    void shiftSelectedRows(int32_t firstRow, int32_t distance);
    /// What was selected at a row is so at the row with its new number, one for each of the present rows.
    void renumberSelectedRows(const std::vector<int32_t>& newNumbers);
    /// Rows that were dragged away have been dropped, or not.
    virtual void rowsWereDragged() {}
    /// Adds all rows from one to the other, which is shown.
    void selectRows(int32_t first, int32_t last);
    /// However often the selection changes meanwhile, it is told once, at the end.
    template <class Change>
    void tellSelectionOnce(Change change);
    /// Ends what the user does in a single cell.
    void leaveCell();
    bool isEditingCell(int32_t row, int32_t columnIndex) const;
    bool isTrackedCell(int32_t row, int32_t columnIndex) const;
    /// Where something to drop was seen last.
    void moveDropFeedback(ZKPoint point);
    ZKPoint getDropPoint() const { return _dropPoint; }
    /// What stands in a row, whatever row that is later. Null when nobody knows.
    virtual ZKObject* getObjectOfRow(int32_t row);
    void drawCellContent(ZKControl* cell, ZKRect rect, int32_t columnIndex, int32_t row);

private:
    using ColumnValues = std::vector<ZKRef<ZKObject>>;
    struct DrawingPass;

    void resetValues();
    void updateFrameSize();
    void _editByAddingColumn(ZKTableColumn* column);
    void _editByRemovingColumn(ZKTableColumn* column);

    void columnsDidChange();
    void forgetShownColumn(ZKTableColumn* column);
    void restoreColumns(ZKList* states, ZKList* columns, ZKList* otherColumns);
    bool hasHeaderView() { return showsHeaderView() != nullptr; }
    void redrawHeader();

    void drawRows(const DrawingPass& pass);
    void drawColumns(const DrawingPass& pass);
    void drawColumn(const DrawingPass& pass, int32_t columnIndex, float x);
    void drawPrototype(ZKControl* prototype, ZKRect rect, int32_t columnIndex, int32_t row);
    ZKColor* getSelectionColor();

    class SelectionTracking;
    void tellPendingSelection();
    void selectionDidChange();
    void storeSelectedRow(int32_t row);
    void takeLastStoredRow();
    template <class Change>
    void changeStoredRows(Change change);
    void deselectRowsFrom(int32_t firstRow);
    void redrawRow(int32_t row);
    void redrawSelection();
    void redrawVisiblePart(ZKRect rect);
    void scrollSelectedRowToVisible();
    void copySelectedRows();

    void handleKeyEvent(ZKEvent* event);
    void handleMouseDown(ZKEvent* event);
    bool handleDoubleClick(ZKEvent* event, ZKPoint point);
    bool handleClickInCell(ZKEvent* event, ZKPoint point);
    void handleOtherClick(ZKEvent* event, ZKPoint point);
    void trackSelection(ZKEvent* event, ZKPoint point);

    struct Cell {
        int32_t row;
        int32_t column;
        bool operator==(const Cell&) const = default;
    };
    bool isCell(int32_t row, int32_t columnIndex) const;
    bool shouldEditCell(int32_t row, ZKTableColumn* column);
    bool shouldTrackCell(int32_t row, ZKTableColumn* column);
    Cell getNeighbour(Cell cell, int32_t direction) const;
    bool moveToOtherCell(int32_t direction);
    void installEditingField();
    ZKRect getEditingRect();
    void placeEditingField();
    void takeEditedValue(ZKTextField* field);
    void removeEditingField();
    void installTrackingCell(int32_t row, int32_t columnIndex);
    void takeTrackedValue(ZKControl* control);
    int32_t findRowOfObject(ZKObject* object, int32_t formerRow);
    void followEditedRow();
    void removeTrackingCell();

    static int32_t makeDragIdentifier();
    template <class Action>
    void forVisibleSelectedRows(Action action) const;
    ZKRef<ZKImage> createDragImage(ZKRect rect);
    bool dragSelectedRows(ZKPoint movement);
    bool acceptsDrops() const;
    ZKDictionary* getOwnRows(ZKDraggingInfo* info) const;
    void autoscrollDuringDrag(ZKDraggingInfo* info, ZKPoint point);
    void autoscroll();
    void stopAutoscrolling();

    ZKListOf<ZKTableColumn> _columns;
    ZKListOf<ZKTableColumn> _hiddenColumns;
    float _rowHeight;
    ZKSize _intercellSpacing{0, 1};
    bool _drawsHorizontalGrid = true;
    bool _drawsVerticalGrid = false;
    bool _autoresizesAllColumnsToFit = true;
    bool _fillsScrollView = false;
    bool _columnResizingAllowed = true;
    bool _columnReorderingAllowed = false;
    bool _columnHidingAllowed = false;

    ZKObject* _delegate = nullptr;
    ZKObject* _dataSource = nullptr;
    int32_t _numberOfRows = 0;
    std::vector<ColumnValues> _values; ///< one for each column that is shown

    bool _selectionEnabled = true;
    bool _multipleSelectionAllowed = false;
    bool _isColumnSelectionEnabled = false;
    int32_t _selectedRow = -1;
    ZKRef<ZKStorage> _selectedRows;              ///< only while several rows may be selected
    std::unordered_set<int32_t> _selectedRowSet; ///< the same numbers, for questions
    ZKListOf<ZKTableColumn> _selectedColumns;
    ZKRef<ZKTableColumn> _clickedColumn;
    int32_t _selectionNotificationSuspensions = 0;
    bool _hasPendingSelectionNotification = false;

    ZKRef<ZKString> _actionName;
    ZKRef<ZKResponder> _responder;
    ZKRef<ZKString> _doubleClickActionName;
    ZKRef<ZKResponder> _doubleClickResponder;

    ZKRef<ZKTextField> _editingField;
    int32_t _editedRow = -1;
    int32_t _editedColumn = -1;
    ZKRef<ZKObject> _editedObject; ///< what stands in that row
    ZKRef<ZKString> _textBeforeEditing;
    bool _isEndingEditing = false;
    int32_t _currentCellRow = -1;
    int32_t _currentCellColumn = -1;
    ZKRef<ZKControl> _trackingCell; ///< a copy of a column's control, in the cell that was clicked
    int32_t _trackedRow = -1;
    int32_t _trackedColumn = -1;
    ZKRef<ZKObject> _trackedObject;
    bool _isTrackingCell = false;
    bool _drawsCellUnderTrackingPrototype = true;

    bool _dragEnabled = false;
    bool _dropEnabled = false;
    bool _rowReorderingAllowed = false;
    bool _showsDropHighlight = false;
    int32_t _dropFeedback = DropOnTable;
    ZKPoint _dropPoint;
    int32_t _dragIdentifier = makeDragIdentifier(); ///< tells its own rows from those of other tables
    ZKRef<ZKTimer> _autoscrollTimer;
    float _autoscrollStep = 0;
    ZKRef<ZKDraggingInfo> _autoscrollInfo; ///< asked about again after each step
    bool _assciiExportEnabled = false;
};

// Who is told may raise, which is nothing for a scope's exit.
template <class Change>
void ZKTableView::tellSelectionOnce(Change change) {
    {
        ++_selectionNotificationSuspensions;
        const ZKScopeExit end([this] { --_selectionNotificationSuspensions; });
        change();
    }
    tellPendingSelection();
}
