/*
 * Keeps the tree of a checklist joined both ways: lists of subitems lead down, plain owner
 * pointers lead up. Adding or removing an item changes both together, and an item that goes away
 * clears the pointers to itself.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklistItem.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklist.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKBetaChecklistItem)
    .field<&ZKBetaChecklistItem::_title>("_title")
    .toMany<&ZKBetaChecklistItem::_subitems>("_subitems", "ZKList")
    .toOne<&ZKBetaChecklistItem::_owner>("_owner", "ZKObject")
    .method<&ZKBetaChecklistItem::getReportTitle>("getReportTitle")
    .method<&ZKBetaChecklistItem::getCheckList>("getCheckList");

// Somebody may keep them longer.
void ZKBetaChecklistItem::releaseObjects() {
    for (ZKBetaChecklistItem* item : _subitems)
        if (item->_owner == this)
            item->_owner = nullptr;
    Inherited::releaseObjects();
}

void ZKBetaChecklistItem::restoreOwners() {
    for (ZKBetaChecklistItem* item : _subitems)
        item->_owner = this;
}

ZKBetaChecklist* ZKBetaChecklistItem::getCheckList() {
    ZKObject* owner = _owner;
    // Climbs from a line through its chapters until an owner is no item. That is the checklist, or
    // null if the tree stands in none.
    while (auto* item = ZKCast<ZKBetaChecklistItem>(owner))
        owner = item->_owner;
    return ZKCast<ZKBetaChecklist>(owner);
}

void ZKBetaChecklistItem::addSubitem(ZKBetaChecklistItem* item) {
    if (!item || _subitems.contains(item))
        return;
    _subitems.add(item);
    item->_owner = this;
}

void ZKBetaChecklistItem::addSubitems(ZKList* items) {
    for (ZKBetaChecklistItem* item : ZKEach<ZKBetaChecklistItem>(items))
        addSubitem(item);
}

void ZKBetaChecklistItem::removeSubitem(ZKBetaChecklistItem* item) {
    if (!item || !_subitems.contains(item))
        return;
    // Has to come before the removal, which may release the last reference to the item.
    item->_owner = nullptr;
    _subitems.remove(item);
}

void ZKBetaChecklistItem::removeSubitems(ZKList* items) {
    // A copy, because the list passed may be the one that items are removed from.
    for (ZKBetaChecklistItem* item : ZKEach<ZKBetaChecklistItem>(ZKList::createWithList(items)))
        removeSubitem(item);
}
