/*
 * Shows the children of one item as a table with a single column in a scroll view, and stands
 * between that table and the browser. The table asks here for rows, values and cells; the answers
 * are looked up in the browser each time, so no list of children is kept here. What the table
 * reports comes back as two named actions, which are passed on to the browser. Set-up has to come
 * before whatever touches the table, and closing cuts the links on both sides, after which the
 * column has no children.
 */
#include "ZKUserInterface/Tables/ZKBrowserColumn.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Tables/ZKBrowser.h"
#include "ZKUserInterface/Tables/ZKBrowserColumnScroller.h"
#include "ZKUserInterface/Tables/ZKBrowserDataField.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

ZK_DESCRIBE(ZKBrowserColumn)
    .toOne<&ZKBrowserColumn::_item>("_item", "ZKObject")
    .notOwned()
    .toOne<&ZKBrowserColumn::_tableView>("_tableView", "ZKTableView")
    .toOne<&ZKBrowserColumn::_scrollView>("_scrollView", "ZKScrollView")
    .toOne<&ZKBrowserColumn::_browser>("_browser", "ZKBrowser");

// -- Life

void ZKBrowserColumn::setUpWithBrowser(ZKBrowser* browser) {
    // A second set-up would leave the first table behind with this column still as its data
    // source, delegate and responder.
    ZKAssert(_scrollView == 0);
    ZKAssert(_tableView == 0);
    _browser = browser;
    const ZKSize size = browser->getDefaultColumnSize();
    _scrollView = ZKNew<ZKScrollView>();
    _scrollView->setFrame({0, 0, size.width, size.height});
    if (browser->areColumnsResizable()) {
        const ZKRef<ZKBrowserColumnScroller> scroller = ZKNew<ZKBrowserColumnScroller>();
        // The scroller's grip changes the width of this very column, so it has to be told which
        // one it belongs to.
        scroller->setColumn(this);
        _scrollView->addSubview(scroller);
        _scrollView->setVerticalScroller(scroller);
    } else {
        _scrollView->setHasVerticalScroller(true);
    }
    ZKClipView* clipView = _scrollView->getClipView();
    clipView->setBackgroundColor(browser->getBackgroundColor());

    const ZKRef<ZKTableColumn> column = ZKNew<ZKTableColumn>();
    column->setWidth(clipView->getBounds().width);
    column->setDataPrototype(browser->getDataFieldPrototype());
    column->setDataPrototypeTracksMouseDown(browser->prototypeTracksMouseDown());
    _tableView = ZKNew<ZKTableView>();
    _tableView->setDrawsHorizontalGrid(false);
    _tableView->setDrawsVerticalGrid(false);
    _tableView->setIntercellSpacing(0, 0);
    _tableView->setDragEnabled(browser->isDragEnabled());
    _tableView->addColumn(column);
    _tableView->setFrameSize({clipView->getBounds().width, 1});
    _tableView->setDataSource(this);
    _tableView->setDelegate(this);
    _tableView->setActionName("ZKBrowserColumnAction"_zk);
    _tableView->setResponder(this);
    _tableView->setDoubleClickActionName("ZKBrowserDoubleClickAction"_zk);
    _tableView->setDoubleClickResponder(this);
    _scrollView->setDocumentView(_tableView);
}

// The table holds the column that holds the table. Its cells belong to all browsers, and stay as they are.
void ZKBrowserColumn::close() {
    // The browser is not owned, so this pointer must not outlive it. With it cleared, getChildren
    // returns null and the table is told of zero rows.
    _browser = nullptr;
    _item = nullptr;
    // A column that is closed before its set-up has no table to let go of.
    if (!_tableView)
        return;
    _tableView->setDataSource(nullptr);
    _tableView->setDelegate(nullptr);
    _tableView->setResponder(nullptr);
    _tableView->setDoubleClickResponder(nullptr);
}

// An answer of -1, or no data source at all, leaves the browser's own height. With a browser
// height of 18, an answer of 24 gives rows of 24 and an answer of -1 gives 18. Needs a set-up
// column that is not yet closed.
void ZKBrowserColumn::updateRowHeight() {
    ZKBrowserDataSource* dataSource = _browser->getDataSource();
    const float height = dataSource ? dataSource->browserRowHeightForItem(_browser, _item) : -1;
    _tableView->setRowHeight(height == -1 ? _browser->getRowHeight() : height);
}

// Where columns have a fixed size the browser is not asked, and _width stays what it was.
void ZKBrowserColumn::updateMetrics() {
    updateRowHeight();
    if (_browser->areColumnsResizable())
        _width = _browser->getWidthOfColumn(this);
}

// -- Items

ZKList* ZKBrowserColumn::getChildren() { return _browser ? _browser->getChildrenOfItem(_item) : nullptr; }

// The table's row numbers are checked against the list as it is now. With three children, rows 0
// to 2 give an item, while -1 and 3 give null.
ZKObject* ZKBrowserColumn::getChildAtRow(int32_t row) {
    ZKList* children = getChildren();
    return children && row >= 0 && row < children->getCount() ? children->getObjectAtIndex(row) : nullptr;
}

ZKObject* ZKBrowserColumn::getSelectedItem() { return getChildAtRow(_tableView->getSelectedRow()); }

// Goes through the rows from the top and leaves out those without a child. The list is
// autoreleased, so a caller that keeps it has to retain it.
ZKList* ZKBrowserColumn::getSelectedItems() {
    ZKRef<ZKList> items = ZKNew<ZKList>();
    for (int32_t row = 0; row < _tableView->getNumberOfRows(); ++row)
        if (ZKObject* item = _tableView->isRowSelected(row) ? getChildAtRow(row) : nullptr)
            items->addObject(item);
    return items.autorelease();
}

void ZKBrowserColumn::reloadData() { _tableView->reloadData(); }
void ZKBrowserColumn::setNeedsDisplay() { _tableView->setNeedsDisplayInRect(_tableView->getVisibleRect()); }

// Goes by isEqual and does not stop at the first match, so equal items in several rows are all
// redrawn.
void ZKBrowserColumn::setNeedsDisplayForItem(ZKObject* item) {
    for (int32_t row = 0; row < _tableView->getNumberOfRows(); ++row)
        if (ZKObject* child = getChildAtRow(row); child && child->isEqual(item))
            _tableView->setNeedsDisplayInRect(_tableView->getRectOfRow(row));
}

// -- What its table asks and says

void ZKBrowserColumn::performAction(ZKAction* action) {
    // Holds the browser for the length of the call, since _browser does not own it and close may
    // clear it meanwhile.
    const ZKRef<ZKBrowser> browser = _browser;
    ZKString* name = action->getName();
    if (browser && name && name->isEqual("ZKBrowserColumnAction"_zk))
        browser->columnSelectionDidChange(this);
    else if (browser && name && name->isEqual("ZKBrowserDoubleClickAction"_zk))
        browser->columnWasDoubleClicked(this);
    else
        Inherited::performAction(action);
}

int32_t ZKBrowserColumn::getNumberOfRows(ZKTableView*) {
    ZKList* children = getChildren();
    return children ? children->getCount() : 0;
}

ZKObject* ZKBrowserColumn::getObjectValue(ZKTableView*, int32_t row, ZKTableColumn*) {
    ZKObject* child = getChildAtRow(row);
    // A child that is not null proves that _browser is set, because getChildren gives null without
    // one.
    return child ? _browser->getTitleOfItem(child) : nullptr;
}

void ZKBrowserColumn::willDisplayCell(ZKTableView*, int32_t row, ZKTableColumn* column, ZKControl* cell) {
    ZKObject* child = getChildAtRow(row);
    // One cell draws many rows, so the flag is set for each of them; otherwise a row would show
    // the triangle of the one drawn before. A row without a child counts as a leaf.
    if (auto* field = ZKCast<ZKBrowserDataField>(cell))
        field->setIsLeaf(!child || !_browser->isItemExpandable(child));
    if (child)
        _browser->willDisplayCellForItem(child, cell, this);
}

bool ZKBrowserColumn::writeRowsToPasteboard(ZKTableView*, ZKPasteboard* pasteboard) {
    ZKBrowserDataSource* dataSource = _browser ? _browser->getDataSource() : nullptr;
    return dataSource && dataSource->browserWriteItemsToPasteboard(_browser, getSelectedItems(), pasteboard);
}
