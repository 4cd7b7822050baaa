/*
 * Works out where the rows and columns of a table stand, and keeps the values of its cells. Values
 * come from the data source one cell at a time, on first use, and stay in a cache with one vector
 * for each shown column and one slot for each row. A new row count empties that cache, then sizes
 * the frame and drops selected rows that no longer exist. Positions are computed from the row
 * pitch and the column widths whenever they are asked for, so nothing but the frame has to follow
 * a change of them.
 */
#include "ZKUserInterface/Tables/ZKTableView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <cmath>

// hasHeaderView is registered as "showsHeaderView", because the C++ method of that name returns
// the view and not a bool.
ZK_DESCRIBE(ZKTableView)
    .toMany<&ZKTableView::_columns>("_columns", "ZKTableColumn")
    .field<&ZKTableView::_rowHeight>("_rowHeight")
    .field<&ZKTableView::_drawsHorizontalGrid>("_drawsHorizontalGrid")
    .field<&ZKTableView::_drawsVerticalGrid>("_drawsVerticalGrid")
    .field<&ZKTableView::_intercellSpacing>("_intercellSpacing")
    .field<&ZKTableView::_selectionEnabled>("_selectionEnabled")
    .field<&ZKTableView::_multipleSelectionAllowed>("_multipleSelectionAllowed")
    .field<&ZKTableView::_dragEnabled>("_dragEnabled")
    .field<&ZKTableView::_dropEnabled>("_dropEnabled")
    .field<&ZKTableView::_actionName>("_actionName")
    .toOne<&ZKTableView::_responder>("_responder", "ZKResponder")
    .notOwned()
    .field<&ZKTableView::_doubleClickActionName>("_doubleClickActionName")
    .toOne<&ZKTableView::_doubleClickResponder>("_doubleClickResponder", "ZKResponder")
    .notOwned()
    .toOne<&ZKTableView::_delegate>("_delegate", "ZKObject")
    .toOne<&ZKTableView::_dataSource>("_dataSource", "ZKObject")
    .field<&ZKTableView::_columnResizingAllowed>("_columnResizingAllowed")
    .field<&ZKTableView::_columnReorderingAllowed>("_columnReorderingAllowed")
    .field<&ZKTableView::_columnHidingAllowed>("_columnHidingAllowed")
    .field<&ZKTableView::_assciiExportEnabled>("_assciiExportEnabled")
    .toMany<&ZKTableView::_hiddenColumns>("_hiddenColumns", "ZKTableColumn")
    .field<&ZKTableView::_autoresizesAllColumnsToFit>("_autoresizesAllColumnsToFit")
    .field<&ZKTableView::_dropFeedback>("_dropFeedback")
    .field<&ZKTableView::_rowReorderingAllowed>("_rowReorderingAllowed")
    .field<&ZKTableView::_isColumnSelectionEnabled>("_isColumnSelectionEnabled")
    .method<&ZKTableView::_editNumberOfColumns>("_editNumberOfColumns")
    .method<&ZKTableView::_editShowsHeaderView>("_editShowsHeaderView")
    .method<&ZKTableView::_editColumnResizingAllowed>("_editColumnResizingAllowed")
    .method<&ZKTableView::_editColumnReorderingAllowed>("_editColumnReorderingAllowed")
    .method<&ZKTableView::_editColumnHidingAllowed>("_editColumnHidingAllowed")
    .method<&ZKTableView::_editAssciiExportEnabled>("_editAssciiExportEnabled")
    .method<&ZKTableView::_editRowReorderingAllowed>("_editRowReorderingAllowed")
    .method<&ZKTableView::_editDropFeedback>("_editDropFeedback")
    .method<&ZKTableView::getNumberOfColumns>("getNumberOfColumns")
    .method<&ZKTableView::hasHeaderView>("showsHeaderView")
    .method<&ZKTableView::setMultipleSelectionAllowed>("setMultipleSelectionAllowed")
    .method<&ZKTableView::setFillsScrollView>("setFillsScrollView");

namespace {

constexpr float usualRowHeight = 18;

float& getDefaultRowHeight() {
    static float height = usualRowHeight;
    return height;
}

// The reference is allocated once and never deleted, so the marker stays valid even while static
// objects are destroyed at exit.
ZKRef<ZKString>& getMarker() {
    static auto& marker = *new ZKRef<ZKString>;
    return marker;
}

} // namespace

ZKTableView::ZKTableView() {
    // A default of 0 counts as unset and is put back to 18, for this table and for later ones.
    if (getDefaultRowHeight() == 0)
        setDefaultRowHeight(usualRowHeight);
    _rowHeight = getDefaultRowHeight();
    if (!getMarker())
        getMarker() = ZKNew<ZKString>();
}

void ZKTableView::setDefaultRowHeight(float height) { getDefaultRowHeight() = height; }
ZKString* ZKTableView::getUnloadedValueMarker() { return getMarker(); }

void ZKTableView::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    setMultipleSelectionAllowed(_multipleSelectionAllowed);
    // The cache has to be built for the decoded columns, since getCachedValue() asserts that a
    // column index lies within it.
    resetValues();
    for (ZKTableColumn* column : ZKEach<ZKTableColumn>(getAllColumns()))
        column->setTableView(this);
}

// Columns outlive their table when somebody else holds them too.
void ZKTableView::releaseObjects() {
    stopAutoscrolling();
    for (ZKTableColumn* column : ZKEach<ZKTableColumn>(getAllColumns()))
        column->setTableView(nullptr);
    Inherited::releaseObjects();
}

void ZKTableView::breakResponderChain() {
    stopAutoscrolling();
    for (ZKTableColumn* column : ZKEach<ZKTableColumn>(getAllColumns()))
        column->disconnect();
    _responder = nullptr;
    _doubleClickResponder = nullptr;
    _delegate = nullptr;
    _dataSource = nullptr;
    Inherited::breakResponderChain();
}

// -- Data

void ZKTableView::setDataSource(ZKTableViewDataSource* dataSource) {
    // Stored as a ZKObject, so a data source that is not also one becomes null, and the table then
    // behaves as if it had none.
    _dataSource = dynamic_cast<ZKObject*>(dataSource);
}

ZKTableViewDataSource* ZKTableView::getDataSource() const { return dynamic_cast<ZKTableViewDataSource*>(_dataSource); }
void ZKTableView::setDelegate(ZKTableViewDelegate* delegate) { _delegate = dynamic_cast<ZKObject*>(delegate); }
ZKTableViewDelegate* ZKTableView::getDelegate() const { return dynamic_cast<ZKTableViewDelegate*>(_delegate); }

void ZKTableView::reloadData() {
    const ZKRef<ZKTableView> self = this; // who hears of it may remove the table
    ZKTableViewDataSource* dataSource = getDataSource();
    // Without a data source the count stays as it was, but the call is still needed: it forgets
    // the cached values even when the number is the same.
    setNumberOfRows(dataSource ? dataSource->getNumberOfRows(this) : _numberOfRows);
    followEditedRow();
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "ZKTableViewNeedsLoadingNotification"_zk, this, nullptr, ZKPostNow,
        ZKNotificationCoalescingOnName | ZKNotificationCoalescingOnSender);
    setNeedsDisplay();
}

// The count is stored first because the cache and the frame are both made from it. Going from 10
// rows to 6 then deselects rows 6 to 9. A negative count becomes 0.
void ZKTableView::setNumberOfRows(int32_t count) {
    count = std::max(0, count);
    if (count != _numberOfRows && getSuperview() && getWindow())
        getWindow()->setNeedsDisplay();
    _numberOfRows = count;
    resetValues();
    updateFrameSize();
    deselectRowsFrom(count);
    setNeedsDisplay();
}

// With 3 columns and 5 rows this gives 3 vectors of 5 null references, where null means that the
// value has not been asked for.
void ZKTableView::resetValues() {
    _values.assign(static_cast<size_t>(_columns.getCount()), ColumnValues(static_cast<size_t>(_numberOfRows)));
}

void ZKTableView::updateFrameSize() {
    // The spacing below the last row counts too: with rows of 18 and a spacing of 1, 10 rows are
    // 190 high.
    setFrameSize({getTotalColumnWidth(), getRowPitch() * static_cast<float>(_numberOfRows)});
    if (!_fillsScrollView)
        return;
    if (ZKScrollView* scrollView = getEnclosingScrollView())
        scrollView->tile();
    else if (ZKClipView* clipView = getEnclosingClipView())
        clipView->tile();
}

bool ZKTableView::leavesScrollerUnused(float visibleHeight) {
    return _fillsScrollView && !getAppearance()->hasScrollerButtons() && getFrame().height <= visibleHeight;
}

ZKObject* ZKTableView::getCachedValue(int32_t row, int32_t columnIndex) const {
    ZKAssert(columnIndex >= 0 && columnIndex < static_cast<int32_t>(_values.size()));
    ZKAssert(row >= 0 && row < _numberOfRows);
    return _values[static_cast<size_t>(columnIndex)][static_cast<size_t>(row)];
}

void ZKTableView::setCachedValue(ZKObject* value, int32_t row, int32_t columnIndex) {
    // Whoever was asked for the value may have reloaded the table.
    if (columnIndex < static_cast<int32_t>(_values.size()) && row < _numberOfRows)
        _values[static_cast<size_t>(columnIndex)][static_cast<size_t>(row)] = value;
}

ZKObject* ZKTableView::getValue(int32_t row, int32_t columnIndex) {
    if (ZKObject* value = getCachedValue(row, columnIndex))
        return value;
    ZKTableViewDataSource* dataSource = getDataSource();
    ZKObject* value = dataSource ? dataSource->getObjectValue(this, row, _columns[columnIndex]) : nullptr;
    // Neither a missing value nor the marker is cached, so the data source is asked again next
    // time and can supply the value once it has it.
    if (!value)
        return getMarker();
    if (value != getMarker())
        setCachedValue(value, row, columnIndex);
    return value;
}

void ZKTableView::reloadColumn(ZKTableColumn* column) {
    const int32_t index = getIndexOfColumn(column);
    if (index == -1)
        return;
    // The old values are taken out first, so that getValue() finds empty slots and asks the data
    // source again. Rows out of sight just lose their values and are asked for when next needed.
    ColumnValues formerValues = std::exchange(_values[static_cast<size_t>(index)], ColumnValues(_numberOfRows));
    const ZKRect visible = getVisibleRect();
    const int32_t firstRow = ZKTruncate(visible.y / getRowPitch());
    // The end is exclusive. With a pitch of 19, a visible part from 40 to 140 gives rows 2 to 7,
    // including those that are cut off at either edge.
    const int32_t end = std::min(ZKTruncate((visible.y + visible.height) / getRowPitch()) + 1, _numberOfRows);
    for (int32_t row = std::max(firstRow, 0); row < end; ++row) {
        const ZKRef<ZKObject>& formerValue = formerValues[static_cast<size_t>(row)];
        // A cell that had no value before is redrawn without being asked for here.
        if (!formerValue || !formerValue->isEqual(getValue(row, index)))
            setNeedsDisplayInRect(getRectOfCell(row, index));
    }
}

void ZKTableView::setValue(ZKObject* value, int32_t row, int32_t columnIndex) {
    ZKTableViewDataSource* dataSource = getDataSource();
    if (!dataSource)
        return;
    dataSource->setObjectValue(this, value, row, _columns[columnIndex]);
    // Cleared, not replaced by the new value, because the data source may have changed or refused
    // it; the next getValue() reads what it really holds.
    setCachedValue(nullptr, row, columnIndex);
}

// -- Places

void ZKTableView::setRowHeight(float height) {
    if (height == _rowHeight)
        return;
    _rowHeight = height;
    updateFrameSize();
    setNeedsDisplay();
}

void ZKTableView::setIntercellSpacing(float width, float height) {
    _intercellSpacing = {width, height};
    updateFrameSize();
    setNeedsDisplay();
}

ZKRect ZKTableView::getRectOfRow(int32_t row) const {
    const ZKRect bounds = getBounds();
    return {bounds.x, getRowPitch() * static_cast<float>(row), bounds.width, _rowHeight};
}

// Adds up the columns to the left, each with its spacing: after a column 100 wide and a spacing of
// 4, column 1 starts at 104. The spacing itself is not part of the cell's width.
ZKRect ZKTableView::getRectOfCell(int32_t row, int32_t columnIndex) {
    float x = 0;
    for (int32_t index = 0; index < columnIndex; ++index)
        x += _columns[index]->getWidth() + _intercellSpacing.width;
    return {x, getRowPitch() * static_cast<float>(row), _columns[columnIndex]->getWidth(), _rowHeight};
}

int32_t ZKTableView::getRowAtY(float y) const {
    const float row = y / getRowPitch();
    // The range is tested before truncating, since -0.5 would otherwise become row 0. A point in
    // the spacing belongs to the row above it: at a pitch of 19, 56 gives row 2, though its
    // rectangle ends there.
    return row >= 0 && row < static_cast<float>(_numberOfRows) ? ZKTruncate(row) : -1;
}

int32_t ZKTableView::getColumnIndexAtX(float x) const {
    if (x < 0)
        return -1;
    float right = 0;
    for (int32_t index = 0; index < _columns.getCount(); ++index) {
        right += _columns[index]->getWidth() + _intercellSpacing.width;
        // A right edge belongs to the next column: with widths of 100 and 50 and no spacing, 100
        // gives column 1 and 150 gives -1.
        if (right > x)
            return index;
    }
    return -1;
}

ZKTableColumn* ZKTableView::getColumnAtX(float x) const {
    const int32_t index = getColumnIndexAtX(x);
    return index == -1 ? nullptr : _columns[index];
}

void ZKTableView::scrollRowToVisible(int32_t row) { scrollRectToVisible(getRectOfRow(row)); }

void ZKTableView::scrollRowsToVisible(int32_t firstRow, int32_t count) {
    // A count of 0 is treated as one row, so that the last row never comes before the first; row 4
    // with a count of 3 reaches to row 6.
    const int32_t lastRow = count == 0 ? firstRow : firstRow + count - 1;
    scrollRectToVisible(ZKUnionRect(getRectOfRow(firstRow), getRectOfRow(lastRow)));
}
