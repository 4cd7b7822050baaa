/*
 * Passes changes of a model item on to the representations that show it, with a mode that says
 * whether their parts are concerned too. A mouse edit runs through beginEditInViews,
 * markOtherViewsChanged and endEditInViews in that order, and the item itself keeps no record of
 * it. The current representation is a bare pointer into the same set, so removal has to go through
 * removeItemRepresentation, which clears it.
 */
#include "Common/Model/Melody/ZTDisplayedItem.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZTDisplayedItem);

void ZTDisplayedItem::releaseObjects() {
    // Comes before the inherited release, while removeRepresentation can still work with this
    // item.
    removeAllItemRepresentations();
    Inherited::releaseObjects();
}

void ZTDisplayedItem::addItemRepresentation(ZTItemRepresentation* representation) {
    _representations.add(representation);
}

void ZTDisplayedItem::removeItemRepresentation(ZTItemRepresentation* representation) {
    // The pointer does not retain, so it is cleared before the list lets go of the object.
    if (_currentRepresentation == representation)
        _currentRepresentation = nullptr;
    _representations.remove(representation);
}

void ZTDisplayedItem::removeAllItemRepresentations() {
    // The reference keeps the object alive through both calls, even if the first already takes it
    // out of the list. Each pass has to shorten the list, or the loop would not end.
    while (const ZKRef<ZTItemRepresentation> last = _representations.getLast()) {
        last->removeRepresentation();
        removeItemRepresentation(last);
    }
}

// -- Changes. The last representation hears first: it lies above the others.

void ZTDisplayedItem::invalidateRepresentations(int32_t flags) {
    for (int32_t index = _representations.getCount() - 1; index >= 0; --index)
        _representations[index]->invalidate(flags, ZTItemRepresentation::All);
}

void ZTDisplayedItem::invalidateOwnRepresentations(int32_t flags) {
    for (int32_t index = _representations.getCount() - 1; index >= 0; --index)
        _representations[index]->invalidate(flags, ZTItemRepresentation::OnlyThis);
}

void ZTDisplayedItem::invalidateLeafRepresentations() {
    for (ZTItemRepresentation* representation : _representations)
        if (!representation->showsParts())
            representation->invalidate(ZTItemRepresentation::Everything, ZTItemRepresentation::OnlyThis);
}

void ZTDisplayedItem::updateRepresentations() {
    for (int32_t index = _representations.getCount() - 1; index >= 0; --index)
        _representations[index]->updateAllRepresentations();
}

void ZTDisplayedItem::invalidateRepresentationsOfTypes(int32_t typeId, int32_t otherTypeId) {
    for (ZTItemRepresentation* representation : _representations) {
        const int32_t type = representation->getTypeId();
        if (type == typeId || type == otherTypeId)
            representation->invalidate(ZTItemRepresentation::Everything, ZTItemRepresentation::OnlyThis);
    }
}

// -- Mouse edits

void ZTDisplayedItem::beginEditInViews(ZKList* views) {
    for (ZTItemRepresentation* representation : _representations)
        if (!views->containsObjectIdenticalTo(representation->getView()))
            representation->setViewShowsLiveEdits(false);
}

void ZTDisplayedItem::markOtherViewsChanged(ZTItemRepresentation* representation) {
    for (ZTItemRepresentation* other : _representations)
        if (other != representation)
            other->setViewHasPendingEditRedraw(true);
}

void ZTDisplayedItem::endEditInViews() {
    // This goes to every representation, including those whose views took part in the edit. Both
    // flags are put back before the view is drawn again.
    for (ZTItemRepresentation* representation : _representations) {
        representation->setViewShowsLiveEdits(true);
        representation->setViewHasPendingEditRedraw(false);
        representation->redisplayView();
    }
}
