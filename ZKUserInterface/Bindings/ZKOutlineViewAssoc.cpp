/*
 * Runs an outline view from two bindings. "objects" gives the top level and, through its key, the
 * children of each item, while the group bound to "displayGroup" receives the outline's items as a
 * flat list and shares its selection. Model changes arrive in subjectChanged(), which reloads the
 * outline; edits, selections and opened or closed items go back through synchroniseDisplayGroup().
 * The flags _isReloading and _isSynchronising keep these two directions from setting each other
 * off.
 */
#include "ZKUserInterface/Bindings/ZKOutlineViewAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Bindings/ZKTableColumnAssoc.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

ZK_DESCRIBE(ZKOutlineViewAssoc);

namespace {

ZKString* selectionActionName() { return "ZKOutlineViewAssocAction"_zk; }
ZKString* itemsType() { return "selectedItems"_zk; }
ZKString* senderType() { return "sendingTableView"_zk; }

// The key of a column belongs to the column's own association. A column without one gives null, so
// it shows no value and ignores edits.
ZKString* getKeyOf(ZKTableColumn* column) {
    ZKTableColumnAssoc* association = ZKTableColumnAssoc::getAssociationOf(column);
    return association ? association->getKeyForAspect("value"_zk) : nullptr;
}

bool removesObjects(ZKString* actionName) {
    return actionName && (actionName->isEqual("ZKRemove"_zk) || actionName->isEqual("ZKDelete"_zk));
}

} // namespace

ZKOutlineView* ZKOutlineViewAssoc::getOutlineView() const { return ZKCast<ZKOutlineView>(getObject()); }

ZKDisplayGroup* ZKOutlineViewAssoc::getRowsGroup() const { return getDisplayGroupForAspect("displayGroup"_zk); }

ZKDisplayGroup* ZKOutlineViewAssoc::getObjectsGroup() const { return getDisplayGroupForAspect("objects"_zk); }

ZKString* ZKOutlineViewAssoc::getChildrenKey() const { return getKeyForAspect("objects"_zk); }

ZKString* ZKOutlineViewAssoc::getDisplayName() { return "Outline View"_zk; }

bool ZKOutlineViewAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKTableView>(object); }

ZKList* ZKOutlineViewAssoc::getAspects() { return ZKList::createWithObjects("displayGroup"_zk, "objects"_zk); }

ZKList* ZKOutlineViewAssoc::getAspectKinds() { return ZKList::createWithObjects(""_zk, "M"_zk); }

void ZKOutlineViewAssoc::establishConnection() {
    if (ZKOutlineView* outline = getOutlineView()) {
        // Responder and action name bring the outline's selection action to performAction(). As
        // next responder the association also gets actions that the outline passes on, such as
        // removing, and getNextResponder() hands the chain on to the superview.
        outline->setResponder(this);
        outline->setActionName(selectionActionName());
        outline->setNextResponder(this);
        outline->setOutlineViewDelegate(this);
        outline->setOutlineViewDataSource(this);
        outline->setDelegate(this);
    }
    Inherited::establishConnection();
}

void ZKOutlineViewAssoc::breakConnection() {
    const ZKRef<ZKOutlineViewAssoc> self = this; // the outline may hold the last reference
    Inherited::breakConnection();
    ZKOutlineView* outline = getOutlineView();
    if (!outline)
        return;
    outline->setResponder(nullptr);
    outline->setActionName(nullptr);
    outline->setNextResponder(nullptr);
    outline->setDelegate(nullptr);
    outline->setOutlineViewDelegate(nullptr);
    outline->setOutlineViewDataSource(nullptr);
}

// -- From the model to the outline and back

void ZKOutlineViewAssoc::subjectChanged() {
    const ZKRef<ZKOutlineView> outline = getOutlineView();
    // Filling the rows group in synchroniseDisplayGroup() can report a change of the subject back
    // to here. Without this test the outline would be reloaded in the middle of it.
    if (_isSynchronising || !outline)
        return;
    {
        // Items that open or close during the reload must not reach synchroniseDisplayGroup()
        // through rowsDidChange(), as that would overwrite the group's selection with the
        // outline's.
        const ZKScopedValue reloading(_isReloading, true);
        outline->reloadData();
    }
    // After a change in the model the group's selection counts, and the outline follows it.
    synchroniseDisplayGroup(false);
}

void ZKOutlineViewAssoc::synchroniseDisplayGroup(bool takesSelectionFromOutline) {
    const ZKRef<ZKOutlineView> outline = getOutlineView();
    const ZKRef<ZKDisplayGroup> group = getRowsGroup();
    if (!outline || !group)
        return;
    const ZKScopedValue synchronising(_isSynchronising, true);
    // Taken before setObjects(), so that nothing this sets off can alter the selection that is
    // passed on. The group's own selection is read after it, when the group has its new objects.
    const ZKRef<ZKList> selectedItems = ZKList::createWithList(outline->getSelectedItems());
    group->setObjects(ZKList::createWithList(outline->getItems()));
    if (takesSelectionFromOutline)
        group->setSelectedObjects(selectedItems);
    else
        outline->selectItems(group->getSelectedObjects());
}

// Without a display group the item is asked itself.
ZKObject* ZKOutlineViewAssoc::readValue(ZKObject* item, ZKString* keyPath) const {
    ZKDisplayGroup* group = getObjectsGroup();
    return group ? group->getValueForKeyPathOfObject(item, keyPath) : item->getValueForKeyPath(keyPath);
}

ZKList* ZKOutlineViewAssoc::getChildrenOfItem(ZKOutlineView*, ZKObject* item) {
    // A null item stands for the top level, which is what the objects group displays. An item has
    // no children when there is no key or when its value isn't a list.
    if (item)
        return getChildrenKey() ? ZKCast<ZKList>(readValue(item, getChildrenKey())) : nullptr;
    return getObjectsGroup() ? getObjectsGroup()->getDisplayedObjects() : nullptr;
}

ZKObject* ZKOutlineViewAssoc::getObjectValueOfItem(ZKOutlineView*, ZKObject* item, ZKTableColumn* column) {
    ZKString* key = getKeyOf(column);
    return key ? readValue(item, key) : nullptr;
}

void ZKOutlineViewAssoc::setObjectValueOfItem(ZKOutlineView* outlineView, ZKObject* value, ZKObject* item,
                                              ZKTableColumn* column) {
    ZKString* key = getKeyOf(column);
    if (!key)
        return;
    // Setting the value can change the lists that hold the item, and it is still needed
    // afterwards.
    const ZKRef<ZKObject> edited = item;
    ZKDisplayGroup* group = getObjectsGroup();
    // Reading can do without the objects group, as readValue() then asks the item, but editing
    // can't.
    ZKAssert(group);
    group->setValueForKeyPathOfObject(value, edited, key);
    // The row is looked up after the change, since the new value may have moved the item.
    // Selecting it first lets the synchronising below take it into the group.
    outlineView->selectRow(outlineView->getRowForItem(edited));
    synchroniseDisplayGroup(true);
}

// Of many items that are opened at once the first one brings the rows of all.
void ZKOutlineViewAssoc::rowsDidChange() {
    ZKList* rows = getRowsGroup() ? getRowsGroup()->getAllObjects() : nullptr;
    // Say the group has 5 objects and three items open at once, which brings the outline to 12.
    // The first call finds 5 against 12 and synchronises; the other two find 12 on both sides and
    // do nothing.
    if (!_isReloading && (!rows || rows->getCount() != getOutlineView()->getItems()->getCount()))
        synchroniseDisplayGroup(true);
}

void ZKOutlineViewAssoc::outlineViewDidExpandItem(ZKOutlineView*, ZKObject*) { rowsDidChange(); }

void ZKOutlineViewAssoc::outlineViewDidCollapseItem(ZKOutlineView*, ZKObject*) { rowsDidChange(); }

// -- How it looks

ZKColor* ZKOutlineViewAssoc::getColor(ZKObject* item, ZKTableColumn* column, bool isBackground) {
    ZKString* aspect = isBackground ? "backgroundColor"_zk : "textColor"_zk;
    const int32_t row = getOutlineView() ? getOutlineView()->getRowForItem(item) : -1;
    // The aspect of this association switches colours on: while it is unbound, a colour of the
    // column isn't asked for either. An item without a row has no colour.
    if (!isAspectBound(aspect) || row == -1)
        return nullptr;
    ZKTableColumnAssoc* association = ZKTableColumnAssoc::getAssociationOf(column);
    ZKColor* color = nullptr;
    if (association)
        color = isBackground ? association->getBackgroundColorAtRow(getOutlineView(), row, column)
                             : association->getTextColorAtRow(getOutlineView(), row, column);
    // The column's colour goes before the one bound here for the whole row.
    return color ? color : getColorForAspectAtIndex(aspect, row);
}

ZKColor* ZKOutlineViewAssoc::getBackgroundColorOfItem(ZKOutlineView*, ZKObject* item, ZKTableColumn* column) {
    return getColor(item, column, true);
}

ZKColor* ZKOutlineViewAssoc::getTextColorOfItem(ZKOutlineView*, ZKObject* item, ZKTableColumn* column) {
    return getColor(item, column, false);
}

ZKImage* ZKOutlineViewAssoc::getIconOfItem(ZKOutlineView*, ZKObject* item) {
    ZKDisplayGroup* group = getRowsGroup();
    return group ? ZKCast<ZKImage>(group->getValueForKeyPathOfObject(item, "outlineViewIcon"_zk)) : nullptr;
}

// -- As a responder

ZKResponder* ZKOutlineViewAssoc::getNextResponder() {
    // The outline's next responder is this association, so the chain has to go on above the
    // outline. Answering the outline itself would send actions round in a circle.
    return getOutlineView() ? getOutlineView()->getSuperview() : nullptr;
}

void ZKOutlineViewAssoc::performAction(ZKAction* action) {
    if (action->getName() && action->getName()->isEqual(selectionActionName()))
        return synchroniseDisplayGroup(true);
    if (removesObjects(action->getName()))
        return removeSelectedItems();
    Inherited::performAction(action);
}

bool ZKOutlineViewAssoc::validateAction(ZKString* actionName) {
    if (!removesObjects(actionName))
        return Inherited::validateAction(actionName);
    // Permission to remove comes from the objects group. removeSelectedItems() tests it again, as
    // performAction() doesn't pass through here.
    ZKDisplayGroup* group = getObjectsGroup();
    return group && group->isRemovingObjectsEnabled() && getOutlineView() && getOutlineView()->getSelectedItems();
}

void ZKOutlineViewAssoc::removeSelectedItems() {
    const ZKRef<ZKOutlineView> outline = getOutlineView();
    if (!outline || !getObjectsGroup() || !getObjectsGroup()->isRemovingObjectsEnabled())
        return;
    // Each removal can change the outline's selection, so the loop runs over a list made
    // beforehand.
    const ZKRef<ZKList> items = ZKList::createWithList(outline->getSelectedItems());
    for (ZKObject* item : *items)
        removeItem(item, outline->getParentOfItem(item));
}

void ZKOutlineViewAssoc::removeItem(ZKObject* item, ZKObject* parent) {
    // An item below another leaves the relationship of its parent. One at the top level has no
    // parent and leaves the display group. moveItem() uses this too, for the first half of a move.
    if (parent)
        parent->removeObjectFromRelationshipWithKey(item, getChildrenKey());
    else
        getObjectsGroup()->removeObjects(ZKList::createWithObjects(item));
}

// -- Drag and drop

bool ZKOutlineViewAssoc::writeRowsToPasteboard(ZKTableView* tableView, ZKPasteboard* pasteboard) {
    pasteboard->clearContents();
    // The items travel as references to the objects themselves. The table view goes along so that
    // validateDrop() can tell a move within one view from a copy out of another.
    pasteboard->setObjectReferenceForType(
        ZKList::createWithList(getOutlineView() ? getOutlineView()->getSelectedItems() : nullptr), itemsType());
    pasteboard->setObjectReferenceForType(tableView, senderType());
    return true;
}

int32_t ZKOutlineViewAssoc::validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) {
    ZKDisplayGroup* group = getRowsGroup();
    // An operation other than zero from the delegate is final. Zero is no refusal: the rules below
    // then decide.
    if (ZKDisplayGroupDelegate* delegate = group ? group->getDelegate() : nullptr)
        if (const int32_t operation = delegate->displayGroupValidateDrop(group, pasteboard, row, tableView))
            return operation;
    auto* items = ZKCast<ZKList>(pasteboard->getObjectReferenceForType(itemsType()));
    ZKOutlineView* outline = getOutlineView();
    if (!items || !outline)
        return ZKDraggingInfo::None;
    ZKObject* parent = nullptr;
    outline->getDropParentAndIndex(row, &parent, nullptr);
    // If A is dragged to a place under its child B, the path to B leads through A, which is among
    // the items, and the drop is refused.
    for (ZKObject* ancestor : ZKEach<ZKObject>(outline->getPathToItem(parent)))
        if (items->containsObjectIdenticalTo(ancestor))
            return ZKDraggingInfo::None; // nothing can be put into itself
    tableView->setDropFeedback(ZKTableView::DropBetweenRows);
    return pasteboard->getObjectReferenceForType(senderType()) == tableView ? ZKDraggingInfo::Move
                                                                            : ZKDraggingInfo::Copy;
}

bool ZKOutlineViewAssoc::acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) {
    const ZKRef<ZKOutlineViewAssoc> self = this;
    ZKDisplayGroup* group = getRowsGroup();
    ZKDisplayGroupDelegate* delegate = group ? group->getDelegate() : nullptr;
    if (delegate && delegate->displayGroupAcceptDrop(group, pasteboard, row, tableView))
        return true;
    const ZKRef<ZKOutlineView> outline = getOutlineView();
    // The children key is needed even for a drop at the top level, since without it there is no
    // relationship that items could be moved through.
    if (!outline || !getChildrenKey() || validateDrop(tableView, pasteboard, row) == ZKDraggingInfo::None)
        return false;
    std::vector<ZKRef<ZKObject>> items;
    // Between its removal and its insertion an item may have no other owner, so it is held here
    // until the end.
    for (ZKObject* item : *ZKCast<ZKList>(pasteboard->getObjectReferenceForType(itemsType())))
        items.emplace_back(item);
    // Items keep the order they have on screen, whatever order they were selected in: rows 7, 2
    // and 4 are moved as 2, 4, 7. Items that aren't in this outline have row -1, come first and
    // stay in their given order.
    std::ranges::stable_sort(items, {}, [&](ZKObject* item) { return outline->getRowForItem(item); });
    Place place;
    ZKObject* parent = nullptr;
    outline->getDropParentAndIndex(row, &parent, &place.index);
    place.parent = parent;
    for (ZKObject* item : items)
        moveItem(item, place);
    // The rows have to be up to date before they are looked up below. This also restores the
    // group's selection, which is why everything is deselected before the moved items are
    // selected.
    subjectChanged();
    outline->deselectAll();
    // An item without a row, for example in a closed parent, is left out of the selection.
    for (ZKObject* item : items)
        if (const int32_t itemRow = outline->getRowForItem(item); itemRow != -1)
            outline->selectRow(itemRow, true);
    return true;
}

// What the new parent has, or the top level.
ZKList* ZKOutlineViewAssoc::getSiblings(ZKObject* parent) { return getChildrenOfItem(getOutlineView(), parent); }

// The next one follows it.
void ZKOutlineViewAssoc::moveItem(ZKObject* item, Place& place) {
    ZKObject* formerParent = getOutlineView()->getParentOfItem(item);
    const auto getPlace = [&] {
        ZKList* siblings = getSiblings(place.parent);
        return siblings ? siblings->getIndexOfObjectIdenticalTo(item) : -1;
    };
    // The position among the new siblings before the move, or -1 if the item isn't one of them
    // yet.
    const int32_t formerIndex = getPlace();
    if (place.parent && formerParent == place.parent) {
        // Within one parent the reordered list is set as a whole, so the item never leaves the
        // relationship. For A, B, C, D with A dropped at 3, A stood before that place, so the
        // index becomes 2; without A the list is B, C, D, and inserting gives B, C, A, D. The
        // minimum keeps the index within the shortened list.
        const ZKRef<ZKList> children = ZKList::createWithList(getSiblings(place.parent));
        children->removeObjectIdenticalTo(item);
        place.index = std::min(place.index - (formerIndex < place.index), children->getCount());
        children->insertObjectAtIndex(item, place.index);
        place.parent->setValueForKey(children, getChildrenKey());
    } else {
        removeItem(item, formerParent);
        if (ZKList* formerSiblings = getSiblings(formerParent);
            formerSiblings && formerSiblings->containsObjectIdenticalTo(item))
            return; // its owner keeps it
        // Taking the item out has moved later siblings up by one. At the top level, A, B, C with A
        // dropped at 2 leaves B, C and an index of 1, which gives B, A, C.
        if (formerIndex != -1 && formerIndex < place.index)
            --place.index;
        if (place.parent)
            place.parent->insertObjectIntoRelationshipWithKeyAtIndex(item, getChildrenKey(), place.index);
        else
            getObjectsGroup()->insertObjectAtIndex(item, place.index);
    }
    // Looked up again and not just counted on, so the next item follows the place this one really
    // has. With the item now at 2, the next goes to 3.
    place.index = getPlace() + 1;
}
