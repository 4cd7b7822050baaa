/*
 * Ties a table column to a value that each row's object has or, in the second class, to whether
 * the object belongs to a list. The association makes itself the column's identifier, by which
 * getAssociationOf finds it when values and colours are needed for a row. Edits come back as the
 * action of the column's cell: performAction hands the cell to takeCellValue, which writes its
 * value to the edited row. The second class overrides the reading and writing of a row, so its
 * switches take the same way.
 */
#include "ZKUserInterface/Bindings/ZKTableColumnAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"

ZK_DESCRIBE(ZKTableColumnAssoc);
ZK_DESCRIBE(ZKTableColumnSelectionAssoc);

namespace {

ZKString* cellActionName() { return "ZKTableColumnDidActAction"_zk; }

} // namespace

// A column identified by something else, such as a plain string, gives null, so callers can treat
// it as not bound.
ZKTableColumnAssoc* ZKTableColumnAssoc::getAssociationOf(ZKTableColumn* column) {
    return column ? ZKCast<ZKTableColumnAssoc>(column->getIdentifierObject()) : nullptr;
}

ZKObject* ZKTableColumnAssoc::getValueAtRow(int32_t row) { return getValueForAspectAtIndex("value"_zk, row); }

void ZKTableColumnAssoc::setValueAtRow(ZKObject* value, int32_t row) {
    setValueForAspectAtIndex(value, "value"_zk, row);
}

ZKColor* ZKTableColumnAssoc::getBackgroundColorAtRow(ZKTableView*, int32_t row, ZKTableColumn*) {
    return getColorForAspectAtIndex("backgroundColor"_zk, row);
}

ZKColor* ZKTableColumnAssoc::getTextColorAtRow(ZKTableView*, int32_t row, ZKTableColumn*) {
    return getColorForAspectAtIndex("textColor"_zk, row);
}

ZKString* ZKTableColumnAssoc::getColumnIdentifier() { return getKeyForAspect("value"_zk); }

ZKString* ZKTableColumnAssoc::getDisplayName() { return "Table Columns"_zk; }

bool ZKTableColumnAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKTableColumn>(object); }

ZKList* ZKTableColumnAssoc::getAspects() {
    return ZKList::createWithObjects("value"_zk, "enabled"_zk, "textColor"_zk, "backgroundColor"_zk);
}

ZKList* ZKTableColumnAssoc::getAspectKinds() { return ZKList::createWithObjects("A"_zk, "A"_zk, "A"_zk, "A"_zk); }

void ZKTableColumnAssoc::establishConnection() {
    if (ZKTableColumn* column = getColumn()) {
        column->setIdentifier(this);
        if (ZKControl* cell = column->getDataPrototype()) {
            cell->setActionName(cellActionName());
            cell->setResponder(this);
        }
    }
    Inherited::establishConnection();
}

void ZKTableColumnAssoc::breakConnection() {
    const ZKRef<ZKTableColumnAssoc> self = this; // the column may hold the last reference
    Inherited::breakConnection();
    ZKTableColumn* column = getColumn();
    if (!column)
        return;
    // Another association may have taken over the column or its cell since then, so each is given
    // up only if it still points here.
    if (column->getIdentifierObject() == this)
        column->setIdentifier(nullptr);
    ZKControl* cell = column->getDataPrototype();
    if (cell && cell->getResponder() == this)
        cell->setResponder(nullptr);
}

// A complex binding may depend on more than the key path it is asked about, so with one each key
// path counts as a change.
bool ZKTableColumnAssoc::isAffectedByKeyPath(ZKString* keyPath) {
    return hasBindingForKeyPath(keyPath) || hasComplexBinding();
}

// The table itself follows when there are other objects.
void ZKTableColumnAssoc::subjectChanged() {
    ZKTableColumn* column = getColumn();
    if (ZKTableView* tableView = column ? column->getTableView() : nullptr)
        tableView->reloadColumn(column);
}

// -- Editing

bool ZKTableColumnAssoc::isEditable() { return getColumn() && getColumn()->isEditable(); }

void ZKTableColumnAssoc::beginEditing() {
    // A column that can't be edited leaves the table null, and so does one that isn't in a table;
    // both end here without an edit.
    ZKTableView* tableView = isEditable() ? getColumn()->getTableView() : nullptr;
    if (tableView && tableView->getSelectedRow() >= 0)
        tableView->editCell(tableView->getSelectedRow(), getColumn());
}

void ZKTableColumnAssoc::performAction(ZKAction* action) {
    // The name tells the cell's own action from others that arrive here as a responder.
    if (!action->getName() || !action->getName()->isEqual(cellActionName()))
        return Inherited::performAction(action);
    ZKAssertNamed(action->getControl(), "action->getSendingControl()");
    takeCellValue(action->getControl());
}

void ZKTableColumnAssoc::takeCellValue(ZKControl* cell) {
    ZKTableColumn* column = getColumn();
    ZKTableView* tableView = column ? column->getTableView() : nullptr;
    ZKAssert(tableView);
    ZKObject* value = cell->getObjectValue();
    // In an outline, expanded children take up rows too, so a row number is no index among the
    // displayed objects, as setValueAtRow needs it. The view gets the value instead, with row and
    // column.
    if (ZKCast<ZKOutlineView>(tableView))
        tableView->setValue(value, tableView->getEditedRow(), tableView->getIndexOfColumn(column));
    else
        setValueAtRow(value, tableView->getEditedRow());
}

// -- Switches

ZKString* ZKTableColumnSelectionAssoc::getDisplayName() { return "Table Column Selection"_zk; }

ZKList* ZKTableColumnSelectionAssoc::getAspects() { return ZKList::createWithObjects("values"_zk, "displayGroup"_zk); }

ZKList* ZKTableColumnSelectionAssoc::getAspectKinds() { return ZKList::createWithObjects("1M"_zk, ""_zk); }

// Null when there is none.
ZKList* ZKTableColumnSelectionAssoc::getChosenObjects() {
    // The list belongs to the selected object of this group, while the rows come from the group of
    // "displayGroup"; the two can be different groups.
    ZKDisplayGroup* group = getDisplayGroupForAspect("values"_zk);
    return group ? ZKCast<ZKList>(group->getValueForKeyPathOfSelectedObject(getKeyForAspect("values"_zk))) : nullptr;
}

ZKObject* ZKTableColumnSelectionAssoc::getObjectAtRow(int32_t row) {
    ZKDisplayGroup* group = getDisplayGroupForAspect("displayGroup"_zk);
    ZKList* objects = group ? group->getDisplayedObjects() : nullptr;
    return objects && row >= 0 && row < objects->getCount() ? objects->getObjectAtIndex(row) : nullptr;
}

ZKObject* ZKTableColumnSelectionAssoc::getValueAtRow(int32_t row) {
    ZKList* chosenObjects = getChosenObjects();
    ZKObject* object = getObjectAtRow(row);
    // Null, rather than false, where there is no list or no object, so an unknown state differs
    // from a switch that is off.
    return chosenObjects && object ? ZKNumber::createWithBool(chosenObjects->containsObject(object)) : nullptr;
}

void ZKTableColumnSelectionAssoc::setValueAtRow(ZKObject* value, int32_t row) {
    ZKList* chosenObjects = getChosenObjects();
    ZKObject* object = getObjectAtRow(row);
    auto* number = ZKCast<ZKNumber>(value);
    // A value that isn't a number counts as off.
    const bool isChosen = number && number->getBoolValue();
    // A switch that already agrees with the list writes nothing. This keeps an object from being
    // added twice and spares the model a change without effect.
    if (!chosenObjects || !object || chosenObjects->containsObject(object) == isChosen)
        return;
    // The change is made in a copy, which is then set as a whole through the display group.
    // Altering the owner's list in place would go past the group.
    const ZKRef<ZKList> newObjects = ZKList::createWithList(chosenObjects);
    if (isChosen)
        newObjects->addObject(object);
    else
        newObjects->removeObject(object);
    // The group can't be null here, since getChosenObjects got the list from it.
    getDisplayGroupForAspect("values"_zk)->setValueForKeyPathOfSelectedObject(newObjects, getKeyForAspect("values"_zk));
}
