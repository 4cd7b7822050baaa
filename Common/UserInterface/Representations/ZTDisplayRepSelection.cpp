#include "Common/UserInterface/Representations/ZTDisplayRep.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <unordered_set>

bool ZTDisplayRep::select(ZTDisplayRep* representation, bool isSelected) {
    if (representation->_isSelected == isSelected)
        return false;
    representation->_isSelected = isSelected;
    if (isSelected) {
        _selectedSubReps.push_back(representation);
    } else {
        std::erase(_selectedSubReps, representation);
        representation->deselectAll();
    }
    representation->invalidate(Appearance, All);
    return true;
}

bool ZTDisplayRep::deselectAll() {
    const std::vector<ZTDisplayRep*> selected = std::exchange(_selectedSubReps, {});
    for (ZTDisplayRep* representation : selected)
        select(representation, false);
    return !selected.empty();
}

void ZTDisplayRep::selectSubRepresentation(ZTDisplayRep* representation) {
    if (!select(representation, true))
        return;
    invalidate(Appearance, OnlyThis);
    if (_selectsWholeItems)
        synchronizeSiblingSelection(representation);
}

void ZTDisplayRep::deselectSubRepresentation(ZTDisplayRep* representation) {
    if (!select(representation, false))
        return;
    invalidate(Appearance, OnlyThis);
    synchronizeSiblingSelection(representation);
}

void ZTDisplayRep::selectAllSubRepresentations() {
    const bool wasAnySelected = deselectAll();
    for (ZTDisplayRep* representation : _subReps)
        select(representation, true);
    if (wasAnySelected || !_subReps.empty())
        invalidate(Appearance, OnlyThis);
}

void ZTDisplayRep::deselectAllSubRepresentations() {
    if (deselectAll())
        invalidate(Appearance, OnlyThis);
}

void ZTDisplayRep::selectRepresentationsOfItems(const ZTRepresentationTypes& types, ZKList* items) {
    std::unordered_set<const ZKObject*> wanted;
    for (ZKObject* item : *items)
        wanted.insert(item);
    for (ZTDisplayRep* representation : _subReps)
        if (std::ranges::find(types, representation->_repType) != types.end() &&
            wanted.contains(representation->getDisplayedItem()))
            select(representation, true);
}

void ZTDisplayRep::synchronizeSiblingSelection(ZTDisplayRep* representation) {
    ZTDisplayedItem* item = representation->getDisplayedItem();
    if (!item)
        return;
    for (ZKObject* object : *item->getItemRepresentations()) {
        ZTDisplayRep* sibling = ZKCast<ZTDisplayRep>(object);
        if (sibling && sibling->_parentRep == this)
            select(sibling, representation->_isSelected);
    }
}

void ZTDisplayRep::synchronizeWholeItemSelection() {
    if (!_selectsWholeItems)
        return;
    const std::vector<ZTDisplayRep*> selected = _selectedSubReps;
    for (ZTDisplayRep* representation : selected)
        synchronizeSiblingSelection(representation);
}

bool ZTDisplayRep::selectSubRepresentationsInRect(const ZTRepresentationTypes& types, ZKRect rect, ZKList* excluded) {
    if (types.empty())
        return false;
    if (_selectsWholeItems)
        return selectItemsInRect(types, rect, excluded);
    bool hasChanged = false;
    for (ZTDisplayRep* representation : _subReps)
        if (representation->_repType == types.front() &&
            !(excluded && excluded->containsObjectIdenticalTo(representation)))
            hasChanged |= select(representation, ZKRectsIntersect(representation->getHitRect(), rect));
    if (hasChanged)
        invalidate(Appearance, OnlyThis);
    return hasChanged;
}

// An item is hit where any of its representations is. It is selected whole, and it stays as it is as a whole.
bool ZTDisplayRep::selectItemsInRect(const ZTRepresentationTypes& types, ZKRect rect, ZKList* excluded) {
    std::unordered_set<const ZKObject*> excludedItems;
    for (ZTDisplayRep* representation : ZKEach<ZTDisplayRep>(excluded))
        excludedItems.insert(representation->getDisplayedItem());
    std::unordered_set<const ZKObject*> hitItems;
    for (ZTDisplayRep* representation : _subReps)
        if (std::ranges::find(types, representation->_repType) != types.end() &&
            ZKRectsIntersect(representation->getHitRect(), rect))
            hitItems.insert(representation->getDisplayedItem());
    bool hasChanged = false;
    for (ZTDisplayRep* representation : _subReps)
        if (ZTDisplayedItem* item = representation->getDisplayedItem(); !excludedItems.contains(item))
            hasChanged |= select(representation, hitItems.contains(item));
    if (hasChanged)
        invalidate(Appearance, OnlyThis);
    return hasChanged;
}

ZKList* ZTDisplayRep::getSelectedItems() {
    const ZKRef<ZKList> items = ZKNew<ZKList>();
    std::unordered_set<const ZKObject*> known;
    for (ZTDisplayRep* representation : _selectedSubReps)
        if (ZTDisplayedItem* item = representation->getDisplayedItem(); item && known.insert(item).second)
            items->addObject(item);
    return ZKRef<ZKList>(items).autorelease();
}
