/*
 * Flattens the tree that a data source describes into two parallel lists, the shown items and
 * their level and open state, so that the table can treat it as plain rows. Opening and closing go
 * through replaceRows, which keeps both lists in step; the selection, held by row number, is
 * adjusted along with them, and rowsDidChange then passes the new count to the table. A reload
 * rebuilds all rows and finds open and selected items again by identity. The delegate and the
 * edited cell may change the rows when they are called, so expanding and collapsing look items up
 * again afterwards.
 */
#include "ZKUserInterface/Tables/ZKOutlineView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"

#include <algorithm>

ZK_DESCRIBE(ZKOutlineView)
    .field<&ZKOutlineView::_showsSubitemIndicatorForEmptyEntries>("_showsSubitemIndicatorForEmptyEntries")
    .toOne<&ZKOutlineView::_outlineViewDataSource>("_outlineViewDataSource", "ZKObject")
    .notOwned()
    .toOne<&ZKOutlineView::_outlineViewDelegate>("_outlineViewDelegate", "ZKObject")
    .notOwned();

void ZKOutlineView::releaseObjects() {
    // The timer has this view as its target, so it is stopped before the inherited part lets go of
    // anything.
    stopAutoexpanding();
    Inherited::releaseObjects();
}

void ZKOutlineView::breakResponderChain() {
    stopAutoexpanding();
    // From here on the getters answer null, so getChildren finds no items and no delegate is told
    // of anything.
    _outlineViewDataSource = nullptr;
    _outlineViewDelegate = nullptr;
    _draggedItems = nullptr;
    Inherited::breakResponderChain();
}

void ZKOutlineView::setOutlineViewDataSource(ZKObject* dataSource) {
    // The protocol class is not a ZKObject, so the reference is kept as a ZKObject, which can be
    // retained, and the getter casts it back at each use.
    _outlineViewDataSource = dynamic_cast<ZKOutlineViewDataSource*>(dataSource) ? dataSource : nullptr;
}

ZKOutlineViewDataSource* ZKOutlineView::getOutlineViewDataSource() const {
    return dynamic_cast<ZKOutlineViewDataSource*>(_outlineViewDataSource.get());
}

void ZKOutlineView::setOutlineViewDelegate(ZKObject* delegate) {
    _outlineViewDelegate = dynamic_cast<ZKOutlineViewDelegate*>(delegate) ? delegate : nullptr;
}

ZKOutlineViewDelegate* ZKOutlineView::getOutlineViewDelegate() const {
    return dynamic_cast<ZKOutlineViewDelegate*>(_outlineViewDelegate.get());
}

// -- Items and rows

ZKObject* ZKOutlineView::getItemAtRow(int32_t row) const { return isRow(row) ? _items[row] : nullptr; }
int32_t ZKOutlineView::getLevelOfRow(int32_t row) const { return isRow(row) ? rowAt(row).level : 0; }

int32_t ZKOutlineView::getMaximumLevel() const {
    // Stays 0 when there are no rows, the same as for a tree with top-level items only.
    int32_t level = 0;
    for (const Row& row : _rows)
        level = std::max(level, row.level);
    return level;
}

ZKList* ZKOutlineView::getPathToItem(ZKObject* item) const {
    int32_t row = item ? getRowForItem(item) : -1;
    if (row == -1)
        return nullptr;
    ZKList* path = ZKList::createWithObjects(item);
    // Walks upwards and takes the first row of each lower level, which is the next ancestor. With
    // levels 0, 1, 2, 1, 2 and the item in row 4, it takes row 3 (level 1), passes rows 2 and 1,
    // and takes row 0, so the path is rows 0, 3, 4.
    for (int32_t level = rowAt(row).level; level > 0 && row > 0;)
        if (rowAt(--row).level < level) {
            level = rowAt(row).level;
            path->insertObjectAtIndex(_items[row], 0);
        }
    return path;
}

ZKObject* ZKOutlineView::getParentOfItem(ZKObject* item) const {
    ZKList* path = getPathToItem(item);
    // The path ends with the item itself, so its parent is the last but one. A path of one means a
    // top-level item, which has none.
    return path && path->getCount() > 1 ? path->getObjectAtIndex(path->getCount() - 2) : nullptr;
}

ZKList* ZKOutlineView::getExpandedItems() const {
    ZKRef<ZKList> items = ZKNew<ZKList>();
    for (int32_t row = 0; isRow(row); ++row)
        if (rowAt(row).isExpanded)
            items->addObject(_items[row]);
    return items.autorelease();
}

bool ZKOutlineView::isItemExpanded(ZKObject* item) const {
    // An item hidden below a closed parent has no row and so counts as closed; its open state is
    // not remembered.
    const int32_t row = getRowForItem(item);
    return row != -1 && rowAt(row).isExpanded;
}

// -- Making rows

ZKList* ZKOutlineView::getChildren(ZKObject* item) {
    ZKOutlineViewDataSource* dataSource = getOutlineViewDataSource();
    return dataSource ? dataSource->getChildrenOfItem(this, item) : nullptr;
}

ZKOutlineView::Row ZKOutlineView::makeRow(ZKObject* item, int32_t level) {
    ZKList* children = getChildren(item);
    // Null children never give a triangle, while an empty list gives one only if the view shows it
    // for empty entries.
    const bool isExpandable = children && (children->getCount() > 0 || showsSubitemIndicatorForEmptyEntries());
    return {.level = level, .isExpandable = isExpandable};
}

// The items are copied: the data source's own list may change while it is asked for more. An item that is its own
// descendant is opened only once.
void ZKOutlineView::addRows(NewRows& rows, ZKList* items, int32_t level, std::unordered_set<ZKObject*>& expandedItems) {
    if (!items)
        return;
    const ZKRef<ZKList> added = ZKList::createWithList(items);
    for (ZKObject* item : *added) {
        Row row = makeRow(item, level);
        // Erasing is both the test and the mark that this item has been used, which ends the
        // recursion for an item found again below itself.
        row.isExpanded = row.isExpandable && expandedItems.erase(item) > 0;
        rows.items->addObject(item);
        rows.rows.push_back(row);
        if (row.isExpanded)
            addRows(rows, getChildren(item), level + 1, expandedItems);
    }
}

/// Puts the new rows in the place of those from the first to before the last.
void ZKOutlineView::replaceRows(int32_t first, int32_t last, const NewRows& rows) {
    // A new list is built instead of changing the old one. With 6 rows, first 2, last 4 and 3 new
    // rows, the result is old rows 0 and 1, the new ones, then old rows 4 and 5: 7 in all. Equal
    // first and last only insert.
    const ZKRef<ZKList> items = ZKNew<ZKList>();
    items->setCapacity(_items.getCount() + rows.items->getCount());
    for (int32_t row = 0; row < first; ++row)
        items->addObject(_items[row]);
    items->addObjectsFromList(rows.items);
    for (int32_t row = last; row < _items.getCount(); ++row)
        items->addObject(_items[row]);
    _items = items.get();
    // The same range is exchanged here as in the items above; isRow and rowAt go by this vector,
    // so both must stay equally long.
    _rows.erase(_rows.begin() + first, _rows.begin() + last);
    _rows.insert(_rows.begin() + first, rows.rows.begin(), rows.rows.end());
}

void ZKOutlineView::reloadData() {
    // Keeps the view alive while the data source and others are called.
    const ZKRef<ZKOutlineView> self = this;
    tellSelectionOnce([this] { reloadRows(); });
}

void ZKOutlineView::reloadRows() {
    // Selection, open items and visible part must be read before the rows are replaced, because
    // all three are worked out from the old ones.
    const ZKRef<ZKList> selectedItems = getSelectedItems();
    const ZKRef<ZKList> expandedItems = getExpandedItems();
    const ZKRect visible = getVisibleRect();
    std::unordered_set<ZKObject*> openItems;
    for (ZKObject* item : *expandedItems)
        openItems.insert(item);
    const ZKRef<ZKList> topLevelItems = getChildren(nullptr);
    NewRows rows;
    addRows(rows, topLevelItems, 0, openItems);
    _topLevelItems = topLevelItems ? ZKList::createWithList(topLevelItems) : nullptr;
    replaceRows(0, _items.getCount(), rows);
    // The table must know the new count before it reloads and before rows are selected by number.
    setNumberOfRows(_items.getCount());
    Inherited::reloadData();
    // Row numbers may now mean other items, so the selection is made again by identity. Items that
    // are gone drop out.
    selectItems(selectedItems);
    // Scrolls back only if the old part still lies wholly inside the view; after a reload to far
    // fewer rows it may not.
    if (ZKRectContainsRect(getBounds(), visible))
        scrollRectToVisible(visible);
}

// -- Opening and closing

void ZKOutlineView::expandItem(ZKObject* item) {
    // An item that is not shown, has no triangle or is already open is ignored, and the delegate
    // hears nothing.
    if (const int32_t row = getRowForItem(item); row != -1 && canExpandRow(row))
        expandShownItems({item});
}

// All rows are made at once: one item after the other would take long in a large tree.
void ZKOutlineView::expandShownItems(const std::vector<ZKRef<ZKObject>>& items) {
    const ZKRef<ZKOutlineView> self = this;
    // Leaving the cell may change the rows, so it comes before anything is read from them.
    leaveCell();
    std::unordered_set<ZKObject*> closedItems;
    // The caller's vector keeps the items alive; the set holds bare pointers only. The delegate is
    // fetched anew for each item, since a call to it may replace it.
    for (ZKObject* item : items) {
        closedItems.insert(item);
        if (ZKOutlineViewDelegate* delegate = getOutlineViewDelegate())
            delegate->outlineViewWillExpandItem(this, item);
    }
    // Taken after the delegate was told, so that it describes the rows that openRows will start
    // from.
    const int32_t formerLevel = getMaximumLevel();
    const std::vector<ZKRef<ZKObject>> openedItems = openRows(std::move(closedItems));
    if (openedItems.empty())
        return; // the delegate has changed the rows
    rowsDidChange(formerLevel);
    // Only items that were really opened are reported, which can be fewer than were announced.
    for (ZKObject* item : openedItems)
        if (ZKOutlineViewDelegate* delegate = getOutlineViewDelegate())
            delegate->outlineViewDidExpandItem(this, item);
}

/// Answers which of the items it has found.
std::vector<ZKRef<ZKObject>> ZKOutlineView::openRows(std::unordered_set<ZKObject*> items) {
    // Copies the old rows in one pass and puts the children of each opened item straight after it.
    // If nothing is opened, the new rows equal the old ones and the caller can stop there.
    NewRows rows;
    // Empty, so the added children all come in closed, whatever was open below them before.
    std::unordered_set<ZKObject*> noItems;
    // Holds the new number of each old row. If the first of three rows is opened and has 2
    // children, this becomes 0, 3, 4.
    std::vector<int32_t> newNumbers;
    std::vector<ZKRef<ZKObject>> openedItems;
    for (int32_t row = 0; isRow(row); ++row) {
        const ZKRef<ZKObject> item = _items[row];
        newNumbers.push_back(rows.items->getCount());
        rows.items->addObject(item);
        rows.rows.push_back(rowAt(row));
        // Erasing makes an item that stands in several rows open only at the first one that can be
        // opened.
        if (!canExpandRow(row) || !items.erase(item))
            continue;
        // Must precede addRows, after which the last row would be a child.
        rows.rows.back().isExpanded = true;
        openedItems.push_back(item);
        addRows(rows, getChildren(item), rowAt(row).level + 1, noItems);
    }
    replaceRows(0, _items.getCount(), rows);
    // The selection still goes by the old numbers and is moved to the new ones only now, when the
    // rows exist.
    renumberSelectedRows(newNumbers);
    return openedItems;
}

// The first column is wider the deeper the rows lie.
void ZKOutlineView::rowsDidChange(int32_t formerMaximumLevel) {
    setNumberOfRows(_items.getCount());
    // The width limits of the first column depend only on the deepest level beyond what the table
    // itself gives, so other changes need no new sizes.
    if (getMaximumLevel() != formerMaximumLevel)
        sizeColumnsToFit();
    // The inherited reload is enough; the one of this class would ask the data source for the
    // whole tree again.
    Inherited::reloadData();
}

// What the data source says now does not matter: the rows below are those that lie deeper.
int32_t ZKOutlineView::getEndOfRowsBelow(int32_t row) const {
    // The end is exclusive. With levels 0, 1, 2, 1, 0, row 0 gives 4, row 1 gives 3, and row 2,
    // which has nothing below it, also gives 3.
    int32_t end = row + 1;
    while (isRow(end) && rowAt(end).level > rowAt(row).level)
        ++end;
    return end;
}

void ZKOutlineView::collapseItem(ZKObject* item) {
    if (!isItemExpanded(item))
        return;
    const ZKRef<ZKOutlineView> self = this;
    leaveCell();
    if (!isItemExpanded(item))
        return; // what was edited has changed the rows
    // Those that are open below it are closed with it.
    const ZKRef<ZKList> closed = ZKList::createWithObjects(item);
    // The item itself is first in the list, then the open ones below it from top to bottom.
    const int32_t firstRow = getRowForItem(item);
    for (int32_t row = firstRow + 1; row < getEndOfRowsBelow(firstRow); ++row)
        if (rowAt(row).isExpanded)
            closed->addObject(_items[row]);
    const auto tell = [&](ZKObject* closedItem, void (ZKOutlineViewDelegate::*what)(ZKOutlineView*, ZKObject*)) {
        if (ZKOutlineViewDelegate* delegate = getOutlineViewDelegate())
            (delegate->*what)(this, closedItem);
    };
    // Outer items are announced before inner ones; after closing, the list is run backwards, so
    // inner ones are reported first.
    for (ZKObject* closedItem : *closed)
        tell(closedItem, &ZKOutlineViewDelegate::outlineViewWillCollapseItem);
    if (!isItemExpanded(item))
        return; // the delegate has changed the rows
    const int32_t formerLevel = getMaximumLevel();
    tellSelectionOnce([&] {
        // The row is looked up again, since the delegate may have moved the item.
        removeRowsBelow(getRowForItem(item));
        rowsDidChange(formerLevel);
    });
    for (int32_t index = closed->getCount(); index-- > 0;)
        tell(closed->getObjectAtIndex(index), &ZKOutlineViewDelegate::outlineViewDidCollapseItem);
}

// Where something was selected among them, their parent is now.
void ZKOutlineView::removeRowsBelow(int32_t row) {
    const int32_t end = getEndOfRowsBelow(row);
    for (int32_t removed = row + 1; removed < end; ++removed) {
        if (!isRowSelected(removed))
            continue;
        // The parent is selected before the hidden row is deselected, so the selection is not
        // empty in between.
        if (!isRowSelected(row))
            selectRow(row, true);
        deselectRow(removed);
    }
    // Rows from the end on move up by the number removed. For row 2 and end 5, rows 3 and 4 go,
    // and row 5 onwards shifts by -2.
    shiftSelectedRows(end, row + 1 - end);
    replaceRows(row + 1, end, {});
    // Only rows after this one were removed, so its number still holds.
    rowAt(row).isExpanded = false;
}

void ZKOutlineView::restoreExpandedItems(ZKList* items) {
    // A copy, because collapsing calls the delegate, and a reload from there would replace the
    // member.
    const ZKRef<ZKList> topLevelItems = ZKList::createWithList(_topLevelItems);
    std::unordered_set<ZKObject*> wanted;
    for (ZKObject* item : ZKEach<ZKObject>(items))
        wanted.insert(item);
    // Closing a top-level item also closes what is open below it, so an empty list, as
    // collapseAllRows passes, closes everything.
    for (ZKObject* item : *topLevelItems)
        if (!wanted.contains(item))
            collapseItem(item);
    // Those that lie among the rows of others come after them. None is opened twice, though it be its own descendant.
    for (std::vector<ZKRef<ZKObject>> closed;; closed.clear()) {
        // Each round opens what is shown and closed; the next finds the wanted items among their
        // children. With A above B above C, all wanted and closed, the rounds open A, B and C, and
        // the fourth finds none and ends. Erasing shrinks the wanted set in every round, so the
        // loop must end.
        for (int32_t row = 0; isRow(row); ++row)
            if (canExpandRow(row) && wanted.erase(_items[row]))
                closed.emplace_back(_items[row]);
        if (closed.empty())
            return;
        expandShownItems(closed);
    }
}

void ZKOutlineView::expandSelectedRow() { expandItem(getSelectedItem()); }

void ZKOutlineView::collapseSelectedRow() {
    ZKObject* item = getSelectedItem();
    // A shown child has an open parent, so this climbs one step at most. A closed top-level item
    // leads to null.
    while (item && !isItemExpanded(item))
        item = getParentOfItem(item);
    collapseItem(item);
}

// The top-level items are opened in the first round; their children are not in the list and stay
// closed.
void ZKOutlineView::expandAllRows() { restoreExpandedItems(_topLevelItems); }
void ZKOutlineView::collapseAllRows() { restoreExpandedItems(ZKNew<ZKList>()); }

// -- Selection

ZKObject* ZKOutlineView::getSelectedItem() const { return getItemAtRow(getSelectedRow()); }

ZKList* ZKOutlineView::getSelectedItems() const {
    ZKRef<ZKList> items = ZKNew<ZKList>();
    const ZKRef<ZKStorage> rows = getSelectedRowNumbers();
    // Row numbers that have no item are skipped.
    for (int32_t index = 0; index < rows->getCount(); ++index)
        if (ZKObject* item = getItemAtRow(*rows->getElementAtIndex<int32_t>(index)))
            items->addObject(item);
    return items->getCount() > 0 ? items.autorelease() : nullptr;
}

void ZKOutlineView::selectItems(ZKList* items) {
    std::unordered_set<ZKObject*> wanted;
    // The list may be null, as reloadRows passes on what getSelectedItems gave it.
    for (ZKObject* item : ZKEach<ZKObject>(items))
        wanted.insert(item);
    tellSelectionOnce([&] {
        bool isAnySelected = false;
        for (int32_t row = 0; isRow(row); ++row) {
            // Only rows whose state differs are touched, so selecting the same items again changes
            // nothing.
            const bool isWanted = wanted.contains(_items[row]);
            isAnySelected |= isWanted;
            if (isWanted && !isRowSelected(row))
                selectRow(row, true);
            else if (!isWanted && isRowSelected(row))
                deselectRow(row);
        }
        // The loop visits existing rows only; a selection the table still reports when nothing was
        // wanted is dropped as a whole.
        if (!isAnySelected && getSelectedRow() != -1)
            deselectAll();
    });
}

ZKList* ZKOutlineView::getSelectedObjects() {
    const ZKRef<ZKList> items = getSelectedItems();
    ZKOutlineViewDataSource* dataSource = getOutlineViewDataSource();
    if (!items || !dataSource)
        return nullptr;
    ZKRef<ZKList> objects = ZKNew<ZKList>();
    // Items without an object are left out, so the list may be shorter than the selection, or
    // empty. Null means that nothing is selected or there is no data source.
    for (ZKObject* item : *items)
        if (ZKObject* object = dataSource->getObjectForItem(this, item))
            objects->addObject(object);
    return objects.autorelease();
}

// -- Events and actions

void ZKOutlineView::handleEvent(ZKEvent* event) {
    const bool isClick = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    if (!isClick || !clickTriangle(event))
        Inherited::handleEvent(event);
}

bool ZKOutlineView::clickTriangle(ZKEvent* event) {
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    const int32_t row = getRowAtY(point.y);
    // The row is checked before rowAt, which does not check its range.
    if (getColumnIndexAtX(point.x) != 0 || !isRow(row) || !rowAt(row).isExpandable ||
        !ZKPointInRect(point, getTriangleRectOfRow(row)))
        return false;
    toggleRow(row);
    // The row toggles on mouse down, and the events up to mouse up are consumed here so that the
    // table does not see the rest of the click. The window is checked each time, as toggling may
    // have taken the view out of it.
    while (const ZKRef<ZKEvent> next = getWindow() ? waitForNextEvent() : nullptr)
        if (next->getType() == ZKEvent::MouseUp)
            break;
    return true;
}

void ZKOutlineView::toggleRow(int32_t row) {
    // Retained, because collapsing and expanding replace the list it comes from.
    const ZKRef<ZKObject> item = _items[row];
    if (rowAt(row).isExpanded)
        collapseItem(item);
    else
        expandItem(item);
}

const ZKActionTable<ZKOutlineView>& ZKOutlineView::getActions() {
    // The last name must match the one setAutoexpandRow gives its timer, since the timer reaches
    // autoexpand through it.
    static const ZKActionTable<ZKOutlineView> actions = {
        {"ZKExpandSelectedRowAction", &ZKOutlineView::expandSelectedRow, ZKAlways},
        {"ZKCollapseSelectedRowAction", &ZKOutlineView::collapseSelectedRow, ZKAlways},
        {"ZKExpandAllRowsAction", &ZKOutlineView::expandAllRows, ZKAlways},
        {"ZKCollapseAllRowsAction", &ZKOutlineView::collapseAllRows, ZKAlways},
        {"autoexpand", &ZKOutlineView::autoexpand},
    };
    return actions;
}

void ZKOutlineView::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool ZKOutlineView::validateAction(ZKString* actionName) {
    // No value means the name is not in the table, and the inherited class decides.
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}
