/*
 * Shows the displayed objects of a display group in a table, row n being object n, and keeps both
 * selections alike. As the table's data source and delegate, the association answers for rows,
 * values and colours, mostly through the associations of the columns. Changes in the model come by
 * subjectChanged, which reloads the table and selects rows; the user's selection goes the other
 * way by tableViewSelectionDidChange, while _isUpdatingSelection stops the echo from reloading.
 * Sorting, moving and dropping change the display group, not the table, which then follows.
 */
#include "ZKUserInterface/Bindings/ZKTableViewAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Bindings/ZKMasterDetailAssoc.h"
#include "ZKUserInterface/Bindings/ZKTableColumnAssoc.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKTableViewAssoc).field<&ZKTableViewAssoc::_isObjectListOrdered>("_isObjectListOrdered");

namespace {

ZKString* selectionActionName() { return "ZKTableViewAssocAction"_zk; }

// Shared by performAction and validateAction, so that both take the same names for a removal.
bool removesObjects(ZKString* actionName) {
    return actionName->isEqual("ZKRemove"_zk) || actionName->isEqual("ZKDelete"_zk);
}

} // namespace

ZKTableView* ZKTableViewAssoc::getTableView() { return ZKCast<ZKTableView>(getObject()); }

ZKDisplayGroup* ZKTableViewAssoc::getDisplayGroup() const { return getDisplayGroupForAspect("displayGroup"_zk); }

// Null before there were any.
ZKList* ZKTableViewAssoc::getDisplayedObjects() const {
    return getDisplayGroup() ? getDisplayGroup()->getDisplayedObjects() : nullptr;
}

ZKString* ZKTableViewAssoc::getDisplayName() { return "Table View"_zk; }

bool ZKTableViewAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKTableView>(object); }

ZKList* ZKTableViewAssoc::getAspects() {
    return ZKList::createWithObjects("displayGroup"_zk, "textColor"_zk, "backgroundColor"_zk);
}

ZKList* ZKTableViewAssoc::getAspectKinds() { return ZKList::createWithObjects(""_zk, "A"_zk, "A"_zk); }

void ZKTableViewAssoc::establishConnection() {
    if (ZKTableView* tableView = getTableView()) {
        tableView->setResponder(this);
        tableView->setActionName(selectionActionName());
        // Together with getNextResponder this puts the association between the table and its
        // superview, so actions such as "ZKAdd" that the table passes on are tried here first.
        tableView->setNextResponder(this);
        tableView->setDelegate(this);
        tableView->setDataSource(this);
    }
    Inherited::establishConnection();
}

void ZKTableViewAssoc::breakConnection() {
    const ZKRef<ZKTableViewAssoc> self = this; // the table may hold the last reference
    Inherited::breakConnection();
    ZKTableView* tableView = getTableView();
    if (!tableView)
        return;
    tableView->setResponder(nullptr);
    tableView->setActionName(nullptr);
    tableView->setNextResponder(nullptr);
    // The delegate and the data source may have been replaced by others since the connection was
    // made; those stay.
    if (tableView->getDelegate() == this)
        tableView->setDelegate(nullptr);
    if (tableView->getDataSource() == this)
        tableView->setDataSource(nullptr);
}

// -- Selection

void ZKTableViewAssoc::tableViewSelectionDidChange() {
    const ZKRef<ZKDisplayGroup> group = getDisplayGroup();
    ZKTableView* tableView = getTableView();
    if (!group || !tableView)
        return;
    const ZKRef<ZKList> selectedObjects = ZKNew<ZKList>();
    // Goes by rows, so the selected objects come in the order in which they are displayed,
    // whatever the order of the clicks.
    for (int32_t row = 0; row < getNumberOfRows(tableView); ++row)
        if (tableView->isRowSelected(row))
            selectedObjects->addObject(getObjectForRow(tableView, row));
    // Setting the selection can lead back to subjectChanged. The flag spares the table a reload
    // there, in the midst of its own selection change.
    const ZKScopedValue updating(_isUpdatingSelection, true);
    group->setSelectedObjects(selectedObjects);
}

void ZKTableViewAssoc::subjectChanged() {
    const ZKRef<ZKTableView> tableView = getTableView();
    if (!tableView)
        return;
    // Must come before the selection, since the group's indices refer to the new rows.
    if (!_isUpdatingSelection)
        tableView->reloadData();
    const ZKRef<ZKDisplayGroup> group = getDisplayGroup();
    if (!group)
        return;
    if (!group->hasMultipleSelection())
        return tableView->selectRow(group->getSelectionIndex());
    const std::vector<int32_t> indices = group->getSelectionIndices();
    // A set, so that each row below needs one lookup instead of a search through all indices.
    const std::unordered_set<int32_t> selectedRows(indices.begin(), indices.end());
    for (int32_t row = 0; row < tableView->getNumberOfRows(); ++row) {
        // Touches just the rows that differ. With rows 1 and 3 selected and the indices 3 and 4,
        // row 1 is deselected, row 4 is added and row 3 stays as it is.
        const bool isSelected = selectedRows.contains(row);
        if (isSelected && !tableView->isRowSelected(row))
            tableView->selectRow(row, true);
        else if (!isSelected && tableView->isRowSelected(row))
            tableView->deselectRow(row);
    }
}

// -- Sorting

void ZKTableViewAssoc::updateSortOrderings() {
    const ZKRef<ZKDisplayGroup> group = getDisplayGroup();
    if (!group)
        return;
    ZKList* orderings = getSortOrderings();
    // Null stands for no sorting, so the group never gets an empty list of orderings.
    group->setSortOrderings(orderings->getCount() > 0 ? orderings : nullptr);
    // The objects are sorted before the redisplay, so that the new order is what gets shown.
    group->sortDisplayedObjects();
    group->redisplay();
}

// The orderings follow the order of the columns: if "name" comes before "year" and both sort,
// objects are compared by name first, and by year where the names are equal.
ZKList* ZKTableViewAssoc::getSortOrderings() {
    const ZKRef<ZKList> orderings = ZKNew<ZKList>();
    ZKTableView* tableView = getTableView();
    for (auto* column : ZKEach<ZKTableColumn>(tableView ? tableView->getColumns() : nullptr)) {
        ZKTableColumnAssoc* association = ZKTableColumnAssoc::getAssociationOf(column);
        ZKString* key = association ? association->getKeyForAspect("value"_zk) : nullptr;
        // Skips columns that aren't bound to a key, as well as those that can't sort or don't at
        // the moment.
        if (!key || !column->isSortingAllowed() || !column->isSorting())
            continue;
        ZKSortOrdering* ordering = ZKSortOrdering::createWithKey(key, column->getSortOrderDirection());
        // With the formatter, the order can follow the text that the column shows instead of the
        // raw value.
        if (column->shouldUseFormatterToSort())
            ordering->setFormatter(column->getFormatter());
        orderings->addObject(ordering);
    }
    // The local reference ends here; autorelease keeps the list alive long enough for the caller
    // to take it.
    return ZKRef<ZKList>(orderings).autorelease();
}

// -- As a responder

ZKResponder* ZKTableViewAssoc::getNextResponder() { return getTableView() ? getTableView()->getSuperview() : nullptr; }

void ZKTableViewAssoc::performAction(ZKAction* action) {
    const ZKRef<ZKDisplayGroup> group = getDisplayGroup();
    ZKString* name = action->getName();
    if (!name)
        return Inherited::performAction(action);
    if (name->isEqual(selectionActionName()))
        return tableViewSelectionDidChange();
    // Without a group the action ends here as well and isn't passed on; validateAction answers
    // false in that case.
    if (name->isEqual("ZKAdd"_zk))
        return group ? group->insertNewObject() : void();
    if (removesObjects(name))
        return group ? group->removeSelectedObjects() : void();
    Inherited::performAction(action);
}

bool ZKTableViewAssoc::validateAction(ZKString* actionName) {
    ZKDisplayGroup* group = getDisplayGroup();
    if (actionName->isEqual("ZKAdd"_zk))
        return group;
    if (removesObjects(actionName)) {
        ZKList* selectedObjects = group ? group->getSelectedObjects() : nullptr;
        return selectedObjects && selectedObjects->getCount() > 0;
    }
    return Inherited::validateAction(actionName);
}

// -- Rows

int32_t ZKTableViewAssoc::getNumberOfRows(ZKTableView*) {
    ZKList* objects = getDisplayedObjects();
    return objects ? objects->getCount() : 0;
}

ZKObject* ZKTableViewAssoc::getObjectValue(ZKTableView*, int32_t row, ZKTableColumn* column) {
    ZKTableColumnAssoc* association = ZKTableColumnAssoc::getAssociationOf(column);
    // A column without an association shows empty cells.
    return association ? association->getValueAtRow(row) : ""_zk;
}

void ZKTableViewAssoc::setObjectValue(ZKTableView*, ZKObject* value, int32_t row, ZKTableColumn* column) {
    if (ZKTableColumnAssoc* association = ZKTableColumnAssoc::getAssociationOf(column))
        association->setValueAtRow(value, row);
}

void ZKTableViewAssoc::sortingDidChange(ZKTableView* tableView) {
    if (tableView == getTableView())
        updateSortOrderings();
}

// The objects are all collected before the move, because the row numbers no longer hold once the
// order changes. Rows out of range are left out, and the answer is true even if none remain.
bool ZKTableViewAssoc::moveRows(ZKStorage* rowNumbers, int32_t row) {
    const ZKRef<ZKDisplayGroup> group = getDisplayGroup();
    if (!group || !rowNumbers)
        return false;
    const ZKRef<ZKList> objects = ZKNew<ZKList>();
    for (int32_t index = 0; index < rowNumbers->getCount(); ++index)
        if (ZKObject* object = getObjectForRow(getTableView(), *rowNumbers->getElementAtIndex<int32_t>(index)))
            objects->addObject(object);
    group->moveObjectsToIndex(objects, row);
    return true;
}

ZKObject* ZKTableViewAssoc::getObjectForRow(ZKTableView*, int32_t row) {
    ZKList* objects = getDisplayedObjects();
    return objects && row >= 0 && row < objects->getCount() ? objects->getObjectAtIndex(row) : nullptr;
}

ZKColor* ZKTableViewAssoc::getBackgroundColor(ZKTableView* tableView, int32_t row, ZKTableColumn* column) {
    ZKTableColumnAssoc* association = ZKTableColumnAssoc::getAssociationOf(column);
    ZKColor* color = association ? association->getBackgroundColorAtRow(tableView, row, column) : nullptr;
    // The column's colour comes first, then the one bound for the whole table, which depends on
    // the row alone. Null leaves the choice to the table.
    return color ? color : getColorForAspectAtIndex("backgroundColor"_zk, row);
}

ZKColor* ZKTableViewAssoc::getTextColor(ZKTableView* tableView, int32_t row, ZKTableColumn* column) {
    ZKTableColumnAssoc* association = ZKTableColumnAssoc::getAssociationOf(column);
    ZKColor* color = association ? association->getTextColorAtRow(tableView, row, column) : nullptr;
    return color ? color : getColorForAspectAtIndex("textColor"_zk, row);
}

// -- Drag and drop

bool ZKTableViewAssoc::writeRowsToPasteboard(ZKTableView*, ZKPasteboard* pasteboard) {
    ZKDisplayGroup* group = getDisplayGroup();
    ZKList* objects = group ? group->getSelectedObjects() : nullptr;
    // Answers false before the pasteboard is touched, so what it held stays there.
    if (!objects || objects->getCount() == 0)
        return false;
    pasteboard->setModelObjects(objects, group->getEditingContext());
    pasteboard->writeGlobalIDsFile(objects);
    return true;
}

// Needs a display group; validateDrop and acceptDrop make sure of it before they call this.
bool ZKTableViewAssoc::isListOrdered() {
    ZKMasterDetailAssoc* master = getDisplayGroup()->getMasterDetailAssociation();
    return _isObjectListOrdered || (master && master->isDestinationListOrdered());
}

// The display group's own, or that of the document in whose window the table is.
ZKEditingContext* ZKTableViewAssoc::getContextForDrops(ZKTableView* tableView) {
    ZKEditingContext* context = getDisplayGroup()->getEditingContext();
    ZKWindow* window = tableView->getWindow();
    ZKViewController* controller = window ? window->getWindowController() : nullptr;
    ZKDocument* document = controller ? controller->getDocument() : nullptr;
    // The document's context takes the place of the default one only. A group with a context of
    // its own keeps it, so that dropped objects end up in the same context as those displayed.
    return document && context == ZKEditingContext::getDefaultEditingContext() ? document->getEditingContext()
                                                                               : context;
}

int32_t ZKTableViewAssoc::validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) {
    ZKDisplayGroup* group = getDisplayGroup();
    ZKMasterDetailAssoc* master = group ? group->getMasterDetailAssociation() : nullptr;
    // With a master, dropped objects go into the master's list, so the class at its destination
    // counts. Otherwise it is the group's own class, and without either there can be no drop.
    ZKClassDescription* description = master  ? master->getDestinationClassDescription()
                                      : group ? group->getObjectClassDescription()
                                              : nullptr;
    if (!description)
        return ZKDraggingInfo::None;
    // Only a group with a master takes model objects by itself; other drops are left to the
    // delegate.
    const bool isReadable = master && pasteboard->canReadModelObjects(getContextForDrops(tableView), description);
    // A place between rows is offered only where the order is kept; otherwise the whole table is
    // the target. This comes before the delegate is asked, so it can still set another feedback on
    // the table it is given.
    tableView->setDropFeedback(isReadable && isListOrdered() ? ZKTableView::DropBetweenRows : ZKTableView::DropOnTable);
    if (isReadable)
        return ZKDraggingInfo::Link;
    ZKDisplayGroupDelegate* delegate = group->getDelegate();
    return delegate ? delegate->displayGroupValidateDrop(group, pasteboard, row, tableView) : ZKDraggingInfo::None;
}

bool ZKTableViewAssoc::acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) {
    // The changes below can reach far into the interface, so the association, the group, the
    // master and the list are held until the drop is done.
    const ZKRef<ZKTableViewAssoc> self = this;
    const ZKRef<ZKDisplayGroup> group = getDisplayGroup();
    if (!group)
        return false;
    const ZKRef<ZKMasterDetailAssoc> master = group->getMasterDetailAssociation();
    const ZKRef<ZKList> objects =
        master ? pasteboard->getModelObjects(getContextForDrops(tableView), master->getDestinationClassDescription())
               : nullptr;
    // Either there is no master or the pasteboard has nothing fitting, so the delegate decides, as
    // in validateDrop.
    if (!objects) {
        ZKDisplayGroupDelegate* delegate = group->getDelegate();
        return delegate && delegate->displayGroupAcceptDrop(group, pasteboard, row, tableView);
    }
    for (ZKObject* object : *objects) {
        // Objects already displayed change their place, or stay put if the list has no order; the
        // others are added. Identity counts, not equality.
        if (getDisplayedObjects() && getDisplayedObjects()->containsObjectIdenticalTo(object)) {
            // The answer is the place for the next object, so several objects stay in sequence.
            // Dropping A and B of A, B, C, D at row 3 gives B, C, A, D and then C, A, B, D, with
            // row 3 as the answer both times.
            if (isListOrdered())
                row = moveObject(object, row);
        } else {
            addObject(object);
        }
    }
    return true;
}

// Answers the row after it.
int32_t ZKTableViewAssoc::moveObject(ZKObject* object, int32_t row) {
    const ZKRef<ZKDisplayGroup> group = getDisplayGroup();
    // Has to be read before the removal, after which the object has no row.
    const int32_t oldRow = group->getDisplayedObjects()->getIndexOfObjectIdenticalTo(object);
    group->removeObjects(ZKList::createWithObjects(object));
    if (group->getDisplayedObjects()->containsObjectIdenticalTo(object))
        return row; // its owner keeps it
    // The removal moved the rows behind the object up by one. An object from row 0 that is dropped
    // at row 3 therefore goes to index 2.
    if (row > oldRow)
        --row;
    // The row may be negative or lie behind the end; it is brought into the range from 0 to the
    // count, which appends.
    group->insertObjectAtIndex(object, std::clamp(row, 0, group->getDisplayedObjects()->getCount()));
    return row + 1;
}

// An object that can have one owner leaves the one that it had.
void ZKTableViewAssoc::addObject(ZKObject* object) {
    const ZKRef<ZKDisplayGroup> group = getDisplayGroup();
    ZKMasterDetailAssoc* master = group->getMasterDetailAssociation();
    // The master can't be null, since acceptDrop gets objects to add only by way of one.
    ZKString* key = master->getKeyForAspect("objects"_zk);
    ZKRelationship* relationship = master->getRelationship();
    // A former owner matters only if the master's list is a to-many relationship whose inverse is
    // to-one, as with an album that has many pieces and a piece that has one album.
    ZKRelationship* inverse =
        relationship && relationship->isToMany() ? relationship->getInverseRelationship() : nullptr;
    // Read before the object is added, because adding may already set the inverse to the new
    // owner.
    const ZKRef<ZKObject> formerOwner =
        inverse && !inverse->isToMany() ? object->getValueForKey(inverse->getKey()) : nullptr;
    group->addObject(object);
    // If the former owner is selected in the master, the object has just been added to that very
    // owner and must stay in its list.
    if (!formerOwner || master->getMasterSelectedObjects()->containsObjectIdenticalTo(formerOwner))
        return;
    auto* formerList = ZKCast<ZKList>(formerOwner->getValueForKey(key));
    // Looks at the list again, as the adding may already have taken the object out of it.
    if (formerList && formerList->containsObjectIdenticalTo(object))
        formerOwner->removeObjectFromRelationshipWithKey(object, key);
}
