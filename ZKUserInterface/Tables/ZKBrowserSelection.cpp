// The way through the columns of a browser.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Tables/ZKBrowser.h"
#include "ZKUserInterface/Tables/ZKTableView.h"

#include <algorithm>

// A column without a selection adds nothing, so the path may be shorter than the row of columns.
ZKList* ZKBrowser::getPath() {
    ZKRef<ZKList> path = ZKNew<ZKList>();
    for (ZKBrowserColumn* column : _columns)
        if (ZKObject* item = column->getSelectedItem())
            path->addObject(item);
    return path.autorelease();
}

void ZKBrowser::setPath(ZKList* items) {
    const ZKRef<ZKBrowser> self = this;
    // A copy, so that changes to the caller's list while columns open and close do not disturb the
    // walk.
    const ZKRef<ZKList> path = items ? ZKList::createWithList(items) : ZKNew<ZKList>().autorelease();
    int32_t openCount = 0; // columns that lie on the way already
    // Column n + 1 holds the children of path item n, so columns that match by identity can stay
    // open. For the path A, B, C and columns of the root, A and X, the count is 1: the first two
    // stay, and B is selected next.
    while (openCount < path->getCount() && openCount + 1 < _columns.getCount() &&
           _columns[openCount + 1]->getItem() == path->getObjectAtIndex(openCount))
        ++openCount;
    // Has to come before the columns close. The browser then is first responder itself, which is
    // how the end of this method knows to hand the keyboard on.
    takeKeyboardFromColumns();
    closeColumnsAfter(openCount + 1);
    // The last column then shows the children of the path's last item. A selection left in it
    // would make getPath one item longer than asked for.
    if (openCount == path->getCount() && !_columns.isEmpty())
        _columns.getLast()->getTableView()->deselectAll();
    for (int32_t index = openCount; index < path->getCount() && !_columns.isEmpty(); ++index) {
        const ZKRef<ZKBrowserColumn> column = _columns.getLast();
        ZKList* children = column->getChildren();
        // An item that is no child of the one before gives -1 and ends the walk; what was selected
        // before it stays.
        const int32_t row = children ? children->getIndexOfObject(path->getObjectAtIndex(index)) : -1;
        column->getTableView()->selectRow(row);
        if (row == -1)
            break;
        updateColumnsAfterColumn(column);
        if (_columns.getLast() == column)
            break; // nothing lies below it
    }
    if (isFirstResponder())
        focusSelectedColumn();
    // Sent even if the walk broke off early or the path was open already.
    sendAction(_actionName, _responder);
}

// A column just opened has nothing selected yet, and then the selection that opened it, one column
// to the left, is what counts.
ZKList* ZKBrowser::getSelectedItems() {
    ZKList* items = _columns.isEmpty() ? ZKNew<ZKList>().autorelease() : _columns.getLast()->getSelectedItems();
    if (items->getCount() == 0 && _columns.getCount() >= 2)
        items = _columns[_columns.getCount() - 2]->getSelectedItems();
    return items;
}

// Null when nothing is selected, too.
ZKObject* ZKBrowser::getSelectedItem() {
    ZKList* items = getSelectedItems();
    return items->getCount() == 1 ? items->getFirstObject() : nullptr;
}

void ZKBrowser::selectItemInLastColumn(ZKObject* item) {
    const ZKRef<ZKBrowserColumn> column = _columns.getLast();
    ZKList* children = column ? column->getChildren() : nullptr;
    const int32_t row = children ? children->getIndexOfObject(item) : -1;
    // An item that is not in the last column leaves the selection as it is.
    if (row == -1)
        return;
    column->getTableView()->selectRow(row);
    // Tells the browser just as performAction of the column does for a selection made in the
    // table.
    columnSelectionDidChange(column);
}

// Goes by identity, where setNeedsDisplayForItem goes by isEqual. The row counts within its own
// column.
int32_t ZKBrowser::getRowOfItem(ZKObject* item) {
    for (ZKBrowserColumn* column : _columns) {
        ZKList* children = column->getChildren();
        if (const int32_t row = children ? children->getIndexOfObjectIdenticalTo(item) : -1; row != -1)
            return row;
    }
    return -1;
}

void ZKBrowser::setNeedsDisplayForItem(ZKObject* item) {
    for (ZKBrowserColumn* column : _columns)
        column->setNeedsDisplayForItem(item);
}

// -- Keys

void ZKBrowser::handleEvent(ZKEvent* event) {
    const bool isKey = event->getType() == ZKEvent::KeyDown || event->getType() == ZKEvent::KeyRepeat;
    // Zero for other events, so none of the key branches applies and the inherited handler gets
    // them.
    const int32_t flags = isKey ? event->getKeyFlags() : 0;
    const ZKRef<ZKTableView> lastTable = _columns.isEmpty() ? nullptr : _columns.getLast()->getTableView();
    if (flags & ZKEvent::LeftKey)
        goLeft();
    else if (flags & ZKEvent::RightKey)
        goRight();
    else if (flags & ZKEvent::DownKey && lastTable)
        lastTable->selectNextRow();
    else if (flags & ZKEvent::UpKey && lastTable)
        lastTable->selectPreviousRow();
    else
        Inherited::handleEvent(event);
}

// The path A, B, C becomes A, B: the column of C's children closes, if there is one, and B's
// children are left without a selection. From A alone the path becomes empty, and the first column
// gets the keyboard.
void ZKBrowser::goLeft() {
    const ZKRef<ZKList> path = getPath();
    if (path->getCount() == 0)
        return;
    path->removeLastObject();
    setPath(path);
    focusSelectedColumn();
}

// Adds the first child of the last selected item, so the path A becomes A and A's first child.
// Without children nothing changes and no action is sent.
void ZKBrowser::goRight() {
    const ZKRef<ZKList> path = getPath();
    ZKList* children = getChildrenOfItem(path->getLastObject());
    if (!children || children->getCount() == 0)
        return;
    path->addObject(children->getFirstObject());
    setPath(path);
    focusSelectedColumn();
}

// It would be lost with the column that has it.
void ZKBrowser::takeKeyboardFromColumns() {
    const auto hasKeyboard = [](ZKBrowserColumn* column) { return column->getTableView()->isFirstResponder(); };
    if (std::ranges::any_of(_columns, hasKeyboard))
        requestFirstResponder();
}

// A path of three items leads to column 2. An empty path would give -1 and is raised to 0, the
// first column; with no columns the browser takes the keyboard itself.
void ZKBrowser::focusSelectedColumn() {
    const int32_t index = std::max(0, getPath()->getCount() - 1);
    if (index < _columns.getCount())
        _columns[index]->getTableView()->requestFirstResponder();
    else
        requestFirstResponder();
}
