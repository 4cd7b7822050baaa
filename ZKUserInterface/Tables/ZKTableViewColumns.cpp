// The columns of a table: which are shown, in what order, and how wide.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Tables/ZKTableHeaderView.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>

// Keeps a table's columns in two lists, _columns in display order and _hiddenColumns for the rest,
// and works out their widths. Removing, hiding and showing a column call leaveCell, change the
// lists and end in columnsDidChange, which redraws the header and has the data read afresh. Saved
// geometry is matched to the existing columns by identifier before it replaces both lists. Fitting
// the widths works on copies and sets the results at the end. The _edit methods record a step
// before they carry it out.
void ZKTableView::columnsDidChange() {
    redrawHeader();
    reloadData();
}

// Drops what would still point to a column that is no longer shown, so it is called after the
// lists have changed.
void ZKTableView::forgetShownColumn(ZKTableColumn* column) {
    _selectedColumns.remove(column);
    if (_clickedColumn == column)
        _clickedColumn = nullptr;
}

void ZKTableView::addColumn(ZKTableColumn* column) {
    ZKAssert(column);
    _columns.add(column);
    column->setTableView(this);
    columnsDidChange();
}

void ZKTableView::addColumnWithTitle(ZKString* title, float width) {
    const ZKRef<ZKTableColumn> column = ZKNew<ZKTableColumn>();
    column->setTitle(title);
    column->setWidth(width);
    addColumn(column);
}

void ZKTableView::removeColumn(ZKTableColumn* column) {
    leaveCell();
    // Leaving the lists may give up the last reference to the column, which is still needed below.
    const ZKRef<ZKTableColumn> removed = column;
    column->setTableView(nullptr);
    _columns.remove(column);
    _hiddenColumns.remove(column);
    forgetShownColumn(column);
    columnsDidChange();
}

// toIndex counts in the list without the moved column: with A, B, C, D, a move from 0 to 2 first
// leaves B, C, D and then gives B, C, A, D.
void ZKTableView::moveColumn(int32_t fromIndex, int32_t toIndex) {
    leaveCell();
    const ZKRef<ZKTableColumn> column = _columns[fromIndex];
    _columns.removeAtIndex(fromIndex);
    _columns.insert(column, toIndex);
    // _values runs parallel to _columns, so the entry has to move along with its column. The
    // values already fetched stay usable, and a redraw is enough instead of a reload.
    ColumnValues values = std::move(_values[static_cast<size_t>(fromIndex)]);
    _values.erase(_values.begin() + fromIndex);
    _values.insert(_values.begin() + toIndex, std::move(values));
    setNeedsDisplay();
    // getSortOrderings follows the order of the columns, so moving a sorting column can change
    // which ordering comes first.
    if (column->isSorting())
        notifySortingDidChange(); // the first column decides
}

void ZKTableView::hideColumn(ZKTableColumn* column) {
    if (_hiddenColumns.contains(column))
        return;
    leaveCell();
    // Added to one list before it leaves the other, so that a list holds the column throughout.
    // showColumn does the same in the other direction.
    _hiddenColumns.add(column);
    _columns.remove(column);
    forgetShownColumn(column);
    columnsDidChange();
}

void ZKTableView::showColumn(ZKTableColumn* column, int32_t index) {
    if (!_hiddenColumns.contains(column))
        return;
    leaveCell();
    _columns.insert(column, index);
    _hiddenColumns.remove(column);
    columnsDidChange();
}

ZKList* ZKTableView::getAllColumns() const {
    ZKList* columns = ZKList::createWithList(_columns);
    columns->addObjectsFromList(_hiddenColumns);
    return columns;
}

ZKTableColumn* ZKTableView::getColumnWithIdentifier(ZKObject* ident) const {
    ZKAssert(ident);
    // Hidden columns are searched too, which restoreColumns needs to bring them back. Where two
    // share an identifier, a shown column is found before a hidden one.
    for (ZKTableColumn* column : ZKEach<ZKTableColumn>(getAllColumns()))
        if (ZKString* identifier = column->getIdentifier(); identifier && identifier->isEqual(ident))
            return column;
    return nullptr;
}

// -- Widths

float ZKTableView::getMinWidthOfColumn(int32_t columnIndex) { return _columns[columnIndex]->getMinWidth(); }
float ZKTableView::getMaxWidthOfColumn(int32_t columnIndex) { return _columns[columnIndex]->getMaxWidth(); }

float ZKTableView::getTotalMinColumnWidth() {
    float width = 0;
    for (int32_t index = 0; index < _columns.getCount(); ++index)
        width += getMinWidthOfColumn(index);
    return width;
}

float ZKTableView::getTotalMaxColumnWidth() {
    float width = 0;
    for (int32_t index = 0; index < _columns.getCount(); ++index)
        width += getMaxWidthOfColumn(index);
    return width;
}

// Adds a gap for each column and takes the last one off again: widths of 100, 50 and 30 with a
// spacing of 2 give 186 - 2 = 184.
float ZKTableView::getTotalColumnWidth() const {
    float width = 0;
    for (ZKTableColumn* column : _columns)
        width += column->getWidth() + _intercellSpacing.width;
    return _columns.isEmpty() ? 0 : width - _intercellSpacing.width;
}

void ZKTableView::updateLayout() {
    if (_autoresizesAllColumnsToFit)
        sizeColumnsToFit();
}

namespace {

struct ColumnWidth {
    float width, minimum, maximum;
};

/// Shares the pixels that are left over or missing out one by one, until none is left or no column takes any.
class PixelSharing {
public:
    PixelSharing(std::vector<ColumnWidth>& columns, float total) : _columns(columns), _total(total) {}

    // With widths 50 and 50, maxima 51 and 100 and a total of 100, growing to 104 ends at 51 and
    // 53: the first column takes one pixel and then refuses.
    void growTo(float width) {
        share(
            1, [&] { return _total < width; }, [](const ColumnWidth& column) { return column.width < column.maximum; });
    }
    void shrinkTo(float width) {
        share(
            -1, [&] { return _total > width; },
            [](const ColumnWidth& column) { return column.width > column.minimum; });
    }

private:
    template <class NeedsMore, class HasRoom>
    void share(float step, NeedsMore needsMore, HasRoom hasRoom) {
        // Counts the refusals in a row. When they reach the number of columns, a whole round has
        // changed nothing and the loop ends, even short of the goal. Without columns it ends
        // before the remainder is computed, which would divide by zero.
        for (size_t refusals = 0; needsMore() && refusals < _columns.size(); _next = (_next + 1) % _columns.size()) {
            ColumnWidth& column = _columns[_next];
            const float width = hasRoom(column) ? column.width + step : column.width;
            refusals = width == column.width ? refusals + 1 : 0;
            _total += width - column.width;
            column.width = width;
        }
    }

    std::vector<ColumnWidth>& _columns;
    float _total;
    size_t _next = 0;
};

} // namespace

void ZKTableView::sizeColumnsToFit() {
    ZKClipView* clipView = getEnclosingClipView();
    if (!clipView || _columns.isEmpty())
        return;
    // The table takes the width of the clip view first, so the bounds read below are the goal for
    // the columns.
    setFrameSize({clipView->getBounds().width, getBounds().height});
    std::vector<ColumnWidth> columns;
    // The gaps keep their size but take up part of the goal.
    float total = _intercellSpacing.width * static_cast<float>(_columns.getCount() - 1);
    for (int32_t index = 0; index < _columns.getCount(); ++index) {
        const float minimum = getMinWidthOfColumn(index);
        const float maximum = getMaxWidthOfColumn(index);
        // The maximum is applied last and wins over a minimum that is larger.
        const float width = std::min(std::max(_columns[index]->getWidth(), minimum), maximum);
        columns.push_back({width, minimum, maximum});
        total += width;
    }
    PixelSharing sharing(columns, total);
    sharing.growTo(getBounds().width);
    sharing.shrinkTo(getBounds().width);
    // Compares with the width the column has now, not the limited one, so a column outside its
    // limits is corrected even when no pixel was shared.
    for (int32_t index = 0; index < _columns.getCount(); ++index)
        if (const float width = columns[static_cast<size_t>(index)].width; width != _columns[index]->getWidth())
            _columns[index]->setWidth(width);
    placeEditingField();
    redrawHeader();
}

// -- Sorting

void ZKTableView::notifySortingDidChange() {
    if (ZKTableViewDataSource* dataSource = getDataSource())
        dataSource->sortingDidChange(this);
}

// Builds the orderings in display order, so the first sorting column leads. keysOfColumns is
// looked up by column object, and a column without a key there is left out.
ZKList* ZKTableView::getSortOrderings(ZKDictionary* keysOfColumns) const {
    ZKRef<ZKList> orderings = ZKNew<ZKList>();
    for (ZKTableColumn* column : _columns) {
        auto* key = keysOfColumns->getObjectForKey<ZKString>(column);
        if (!key || !column->isSortingAllowed() || !column->isSorting())
            continue;
        ZKSortOrdering* ordering = ZKSortOrdering::createWithKey(key, column->getSortOrderDirection());
        if (ZKFormatter* formatter = column->shouldUseFormatterToSort() ? column->getFormatter() : nullptr)
            ordering->setFormatter(formatter);
        orderings->addObject(ordering);
    }
    return orderings.autorelease();
}

// -- Header

ZKTableHeaderView* ZKTableView::showsHeaderView() {
    // The header is found anew on each call: it is the horizontal ruler of the enclosing scroll
    // view, if that is a ZKTableHeaderView.
    ZKClipView* clipView = getEnclosingClipView();
    auto* scrollView = clipView ? ZKCast<ZKScrollView>(clipView->getSuperview()) : nullptr;
    return scrollView ? ZKCast<ZKTableHeaderView>(scrollView->getHorizontalRulerView()) : nullptr;
}

void ZKTableView::setShowsHeaderView(bool shows) {
    ZKView* superview = getSuperview();
    auto* scrollView = superview ? ZKCast<ZKScrollView>(superview->getSuperview()) : nullptr;
    if (scrollView && shows != hasHeaderView())
        scrollView->setHorizontalRulerView(shows ? ZKNew<ZKTableHeaderView>().get() : nullptr);
}

void ZKTableView::redrawHeader() {
    if (ZKTableHeaderView* header = showsHeaderView())
        header->setNeedsDisplay();
}

void ZKTableView::applyToSubviews(ZKLocale* locale, ZKString* table) {
    for (ZKTableColumn* column : _columns)
        column->localize(locale, table);
}

// -- What is kept of the columns in the preferences

namespace {

ZKList* getStates(const ZKListOf<ZKTableColumn>& columns) {
    ZKRef<ZKList> states = ZKNew<ZKList>();
    for (ZKTableColumn* column : columns)
        states->addObject(column->getState());
    return states.autorelease();
}

} // namespace

ZKObject* ZKTableView::getGeometryValue() {
    ZKRef<ZKDictionary> state = ZKNew<ZKDictionary>();
    if (!_columns.isEmpty())
        state->setObjectForKey(getStates(_columns), "columns"_zk);
    if (!_hiddenColumns.isEmpty())
        state->setObjectForKey(getStates(_hiddenColumns), "hiddenColumns"_zk);
    return state.autorelease();
}

// Each column once: where it is mentioned first.
void ZKTableView::restoreColumns(ZKList* states, ZKList* columns, ZKList* otherColumns) {
    for (ZKDictionary* state : ZKEach<ZKDictionary>(states)) {
        ZKObject* identifier = state->getObjectForKey("identifier"_zk);
        // The lookup uses the table's present lists, so these must not change until both new lists
        // are filled.
        ZKTableColumn* column = identifier ? getColumnWithIdentifier(identifier) : nullptr;
        if (!column || columns->containsObject(column) || otherColumns->containsObject(column))
            continue;
        columns->addObject(column);
        column->setState(state);
    }
}

// Columns that the state does not know, since a later version brought them, stay where they are.
void ZKTableView::setGeometryValue(ZKObject* object) {
    if (!object || !object->isMemberOfClassWithName("ZKDictionary"_zk))
        return;
    leaveCell();
    auto* state = static_cast<ZKDictionary*>(object);
    const ZKRef<ZKList> hidden = ZKNew<ZKList>();
    const ZKRef<ZKList> shown = ZKNew<ZKList>();
    // The hidden columns are read first, so a column that the state names in both lists ends up
    // hidden.
    restoreColumns(state->getObjectForKey<ZKList>("hiddenColumns"_zk), hidden, shown);
    restoreColumns(state->getObjectForKey<ZKList>("columns"_zk), shown, hidden);
    // Unknown columns keep their list but come after the restored ones: if the state names B, A
    // and the table shows A, B, C, the result is B, A, C.
    for (ZKTableColumn* column : _columns)
        if (!hidden->containsObject(column))
            shown->addObjectIfAbsent(column);
    for (ZKTableColumn* column : _hiddenColumns)
        if (!shown->containsObject(column))
            hidden->addObjectIfAbsent(column);
    // A column that changes from hidden to shown is in neither member list between these two
    // calls; the local lists keep hold of it.
    _hiddenColumns->setList(hidden);
    _columns->setList(shown);
    for (ZKTableColumn* column : _hiddenColumns)
        forgetShownColumn(column);
    // Told before the reload, so that a data source that sorts on this call has done so when its
    // values are read.
    notifySortingDidChange();
    columnsDidChange();
}

// -- For the designer

void ZKTableView::_editNumberOfColumns(int32_t count) {
    if (count <= 0)
        return;
    while (_columns.getCount() < count) {
        const ZKRef<ZKTableColumn> column = ZKNew<ZKTableColumn>();
        column->setWidth(50);
        _editByAddingColumn(column);
    }
    while (_columns.getCount() > count)
        _editByRemovingColumn(_columns.getLast());
    // Waits until idle and is coalesced by name and sender, so a series of changes leads to one
    // notification for this table.
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "ZKUIDTableViewRequiresPopulationNotification"_zk, this,
        ZKDictionary::createWithObjectsAndKeys(this, "tableView"_zk), ZKPostWhenIdle,
        ZKNotificationCoalescingOnName | ZKNotificationCoalescingOnSender);
}

void ZKTableView::_editByAddingColumn(ZKTableColumn* column) {
    // Adding and removing register each other as the inverse, so undoing one also prepares its
    // redo.
    registerUndo<&ZKTableView::_editByRemovingColumn>(column);
    if (ZKEditingContext* context = getEditingContext())
        context->insertObjectIfNeeded(column);
    addColumn(column);
}

void ZKTableView::_editByRemovingColumn(ZKTableColumn* column) {
    registerUndo<&ZKTableView::_editByAddingColumn>(column);
    if (ZKEditingContext* context = getEditingContext())
        context->deleteObjectIfRegistered(column);
    removeColumn(column);
}

void ZKTableView::_editShowsHeaderView(bool shows) {
    // The present state is read before it changes, since undo has to bring it back.
    registerUndo<&ZKTableView::_editShowsHeaderView>(hasHeaderView());
    setShowsHeaderView(shows);
}

void ZKTableView::_editColumnResizingAllowed(bool isAllowed) {
    recordValueEdit(ZKNumber::createWithBool(isAllowed), "columnResizingAllowed"_zk);
    _columnResizingAllowed = isAllowed;
}

void ZKTableView::_editColumnReorderingAllowed(bool isAllowed) {
    recordValueEdit(ZKNumber::createWithBool(isAllowed), "columnReorderingAllowed"_zk);
    _columnReorderingAllowed = isAllowed;
}

void ZKTableView::_editColumnHidingAllowed(bool isAllowed) {
    recordValueEdit(ZKNumber::createWithBool(isAllowed), "columnHidingAllowed"_zk);
    _columnHidingAllowed = isAllowed;
}

void ZKTableView::_editAssciiExportEnabled(bool isEnabled) {
    recordValueEdit(ZKNumber::createWithBool(isEnabled), "assciiExportEnabled"_zk);
    _assciiExportEnabled = isEnabled;
}

void ZKTableView::_editRowReorderingAllowed(bool isAllowed) {
    recordValueEdit(ZKNumber::createWithBool(isAllowed), "rowReorderingAllowed"_zk);
    _rowReorderingAllowed = isAllowed;
}

void ZKTableView::_editDropFeedback(int32_t feedback) {
    recordValueEdit(ZKNumber::createWithInt(feedback), "dropFeedback"_zk);
    _dropFeedback = feedback;
}
