// Which objects a display group has, shows and selects, and where they come from.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Bindings/ZKMasterDetailAssoc.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>

namespace {

bool isEmpty(ZKList* list) { return !list || list->getCount() == 0; }

} // namespace

// -- Objects

void ZKDisplayGroup::setObjects(ZKList* objects) {
    // The group keeps a list of its own. So addObject and removeObjects can build a changed copy
    // and hand it in, and moveObjectsToIndex can even pass _allObjects itself.
    _allObjects = ZKList::createWithList(objects);
    setDisplayedObjects(_allObjects->getFilteredList(_filterQualifier));
}

void ZKDisplayGroup::setObject(ZKObject* object) { setObjects(ZKList::createWithObjects(object)); }

ZKObject* ZKDisplayGroup::getObject() const {
    // Null stands for no object as well as for several.
    return _allObjects && _allObjects->getCount() == 1 ? _allObjects->getObjectAtIndex(0) : nullptr;
}

// Compared in the order in which they are shown: the same objects once more are no change.
void ZKDisplayGroup::setDisplayedObjects(ZKList* objects) {
    // Cleared first, since announceSelection may run further down, through the delegate or
    // adjustSelection. It redisplays by itself and sets the flag, and the last step then spares a
    // second redisplay.
    _hasAnnouncedSelection = false;
    const ZKRef<ZKList> displayedObjects = ZKList::createWithList(objects);
    sortObjects(displayedObjects);
    // Without an earlier list even an empty one counts as a change, so the first call tells the
    // delegate and redisplays.
    const bool hasChanged = !_displayedObjects || !_displayedObjects->isEqual(displayedObjects);
    _displayedObjects = displayedObjects;
    // The hash index was asked for on the old list, so getSelectionIndices has to ask for it again
    // on this one, even when both are equal.
    _isDisplayedListIndexed = false;
    if (!hasChanged)
        return;
    if (ZKDisplayGroupDelegate* delegate = getDelegate())
        delegate->displayGroupDidChangeDisplayedObjects(this);
    // Has to follow the assignment above, because the selection is checked against the new
    // displayed objects.
    adjustSelection();
    if (!_hasAnnouncedSelection)
        redisplay();
}

ZKList* ZKDisplayGroup::getDisplayedObjects() {
    // A fetch that is due is put off until somebody asks. The other getters start in the same way,
    // so a caller never sees the list from before it.
    fetchIfNeeded();
    return _displayedObjects;
}

// Sorts in place. The delegate can replace the orderings for this one sort, and when it answers
// null or an empty list the objects stay in the order they have.
void ZKDisplayGroup::sortObjects(ZKList* objects) {
    if (isEmpty(_sortOrderings))
        return;
    ZKDisplayGroupDelegate* delegate = getDelegate();
    ZKList* orderings = delegate ? delegate->displayGroupSortOrderings(this, _sortOrderings) : _sortOrderings.get();
    if (!isEmpty(orderings))
        ZKSortUsingOrderings(objects, orderings);
}

// Sorts the list that is shown without going through setDisplayedObjects, so neither the delegate
// is told nor anything redisplayed here.
void ZKDisplayGroup::sortDisplayedObjects() {
    if (!_displayedObjects)
        return;
    sortObjects(_displayedObjects);
    _isDisplayedListIndexed = false;
}

int32_t ZKDisplayGroup::getIndexOfDisplayedObject(ZKObject* object) {
    fetchIfNeeded();
    return _displayedObjects && object ? _displayedObjects->getIndexOfObject(object) : -1;
}

ZKObject* ZKDisplayGroup::getDisplayedObjectAtIndex(int32_t index) {
    fetchIfNeeded();
    // Any index is allowed. Callers rely on this and pass -1 from getSelectionIndex, or a place
    // before the first or after the last object, and get null.
    const bool isDisplayed = _displayedObjects && index >= 0 && index < _displayedObjects->getCount();
    return isDisplayed ? _displayedObjects->getObjectAtIndex(index) : nullptr;
}

// -- Selection

ZKList* ZKDisplayGroup::getSelectedObjects() {
    fetchIfNeeded();
    return _selectedObjects;
}

ZKObject* ZKDisplayGroup::getSelectedObject() {
    fetchIfNeeded();
    return _selectedObjects && _selectedObjects->getCount() == 1 ? _selectedObjects->getObjectAtIndex(0) : nullptr;
}

// Gives -1 when nothing or more than one object is selected, as getSelectedObject is null in both
// cases.
int32_t ZKDisplayGroup::getSelectionIndex() { return getIndexOfDisplayedObject(getSelectedObject()); }

// Answers one index for each selected object, in the order of _selectedObjects and not of the
// display. adjustSelection needs this to match places with objects.
std::vector<int32_t> ZKDisplayGroup::getSelectionIndices() {
    fetchIfNeeded();
    // Each selected object is looked up in the whole displayed list, so with several of them a
    // hash index is turned on, once for each list or order.
    if (hasMultipleSelection() && _displayedObjects && !_isDisplayedListIndexed) {
        _displayedObjects->setUsesHashIndex(true);
        _isDisplayedListIndexed = true;
    }
    std::vector<int32_t> indices;
    for (ZKObject* object : ZKEach<ZKObject>(_selectedObjects))
        indices.push_back(getIndexOfDisplayedObject(object));
    return indices;
}

bool ZKDisplayGroup::hasMultipleSelection() {
    fetchIfNeeded();
    return _selectedObjects && _selectedObjects->getCount() > 1;
}

// For null this is true when nothing or more than one object is selected.
bool ZKDisplayGroup::isSelectedAlone(ZKObject* object) { return getSelectedObject() == object; }

void ZKDisplayGroup::setSelectedObjects(ZKList* objects) {
    // Null and an empty list both mean that nothing is selected. Setting what is already selected
    // ends here, so nothing is redisplayed or announced.
    if (isEmpty(objects) ? isEmpty(_selectedObjects) : _selectedObjects && _selectedObjects->isEqual(objects))
        return;
    _selectedObjects = ZKList::createWithList(objects);
    announceSelection();
}

void ZKDisplayGroup::selectObject(ZKObject* object) { setSelectedObjects(ZKList::createWithObjects(object)); }

void ZKDisplayGroup::selectNext() { selectNeighbour(1); }

void ZKDisplayGroup::selectPrevious() { selectNeighbour(-1); }

// Stays where it is at both ends: with three objects and index 2, selectNext asks for index 3 and
// gets null. The test for -1 is needed too, or selectNext would turn it into 0 and select the
// first object when none or several are selected.
void ZKDisplayGroup::selectNeighbour(int32_t distance) {
    const int32_t index = getSelectionIndex();
    if (ZKObject* neighbour = index == -1 ? nullptr : getDisplayedObjectAtIndex(index + distance))
        selectObject(neighbour);
}

// Drops selected objects that are no longer displayed. With A, B and C selected and only A and C
// shown, A and C stay selected. If nothing remains and _autoselectObjects is set, the first
// displayed object is selected.
void ZKDisplayGroup::adjustSelection() {
    const ZKRef<ZKList> selectedObjects = ZKNew<ZKList>();
    if (!isEmpty(_selectedObjects)) {
        const std::vector<int32_t> indices = getSelectionIndices();
        for (size_t place = 0; place < indices.size(); ++place) {
            ZKObject* object = _selectedObjects->getObjectAtIndex(static_cast<int32_t>(place));
            // Compares identity: the index must lead back to the very same object, not just to an
            // equal one.
            if (getDisplayedObjectAtIndex(indices[place]) == object)
                selectedObjects->addObject(object);
        }
    }
    const bool hasLostObjects = _selectedObjects && _selectedObjects->getCount() > selectedObjects->getCount();
    // Stored without an announcement. Either selectObject or announceSelection below makes it, so
    // that one change is announced once.
    if (hasLostObjects)
        _selectedObjects = selectedObjects;
    if (_autoselectObjects && selectedObjects->getCount() == 0 && !isEmpty(_displayedObjects))
        selectObject(_displayedObjects->getFirstObject());
    else if (hasLostObjects)
        announceSelection();
}

void ZKDisplayGroup::announceSelection() {
    _hasAnnouncedSelection = true;
    // Keeps the group alive to the end, since redisplaying or the delegate may release the last
    // other reference to it.
    const ZKRef<ZKDisplayGroup> self = this;
    redisplay();
    if (ZKDisplayGroupDelegate* delegate = getDelegate())
        delegate->displayGroupDidChangeSelection(this);
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKDisplayGroupDidChangeSelectionNotification"_zk, this,
                                                               nullptr, ZKPostWhenIdle);
}

// -- Adding, removing and moving objects

void ZKDisplayGroup::addObject(ZKObject* object) {
    if (!object || !_isAddingObjectsEnabled)
        return;
    // Must come before the object is added: a fetch that ran later would replace _allObjects, and
    // the new object would be gone.
    fetchIfNeeded();
    // The association goes first and may answer with the object that is to be added. On null the
    // group registers the given object itself.
    ZKRef<ZKObject> added = _masterDetailAssociation ? _masterDetailAssociation->addObject(this, object) : nullptr;
    if (!added)
        added = registerObject(object);
    ZKList* objects = ZKList::createWithList(_allObjects);
    objects->addObjectIfAbsent(added);
    setObjects(objects);
    didInsertObject(added);
}

void ZKDisplayGroup::insertObjectAtIndex(ZKObject* object, int32_t index) {
    if (!object || !_isAddingObjectsEnabled)
        return;
    fetchIfNeeded();
    ZKList* objects = ZKList::createWithList(_allObjects);
    // Clamped before the association sees it: with three objects, 9 becomes 3 and -1 becomes 0.
    // The index counts in _allObjects, so a filter or sort orderings may show the object at
    // another place.
    index = std::clamp(index, 0, objects->getCount());
    ZKRef<ZKObject> inserted =
        _masterDetailAssociation ? _masterDetailAssociation->insertObjectAtIndex(this, object, index) : nullptr;
    if (!inserted)
        inserted = registerObject(object);
    objects->insertObjectAtIndex(inserted, index);
    setObjects(objects);
    didInsertObject(inserted);
}

ZKObject* ZKDisplayGroup::registerObject(ZKObject* object) {
    // This may be the default context, so an object is also inserted when the group has no context
    // of its own.
    if (ZKEditingContext* context = getEditingContext())
        context->insertObjectIfNeeded(object);
    return object;
}

// Called after setObjects, when the object is already in the group. The delegate comes last and so
// finds the new selection and first responder in place.
void ZKDisplayGroup::didInsertObject(ZKObject* object) {
    if (_autoselectNewObjects)
        selectObject(object);
    if (ZKRootView* rootView = _newObjectFirstResponder ? _newObjectFirstResponder->getRootView() : nullptr)
        rootView->makeFirstResponder(_newObjectFirstResponder);
    if (ZKDisplayGroupDelegate* delegate = getDelegate())
        delegate->displayGroupDidInsertObject(this, object);
}

void ZKDisplayGroup::insertNewObject() {
    if (!_isAddingObjectsEnabled || !_objectClassDescripton)
        return;
    // createNewObject hands over its reference, which adopt takes without retaining once more.
    const auto object = ZKRef<ZKObject>::adopt(_objectClassDescripton->createNewObject());
    if (!object)
        return;
    // The object is initialised before addObject makes it known to the association, the context
    // and the delegate.
    object->initWithContext(this);
    addObject(object);
}

void ZKDisplayGroup::removeObjects(ZKList* objects) {
    if (isEmpty(objects) || !_isRemovingObjectsEnabled)
        return;
    // A copy is needed because removeSelectedObjects passes the selection itself, which
    // adjustSelection replaces while the objects are being removed.
    const ZKRef<ZKList> removed = ZKList::createWithList(objects);
    ZKDisplayGroupDelegate* delegate = getDelegate();
    if (delegate && !delegate->displayGroupShouldRemoveObjects(this, removed))
        return;
    // Looked up before anything is removed, while the indices still hold. If C is removed from A,
    // B, C, its index is 2 and B is selected afterwards; for A the index before is -1, which gives
    // null.
    const int32_t index = getIndexOfDisplayedObject(removed->getFirstObject());
    const ZKRef<ZKObject> objectBefore = getDisplayedObjectAtIndex(index - 1);
    // With an association the group leaves _allObjects alone here. An object that it does not
    // remove is logged, and the loop goes on with the next.
    if (_masterDetailAssociation) {
        for (ZKObject* object : *removed)
            if (!_masterDetailAssociation->removeObject(this, object))
                ZKLog("object not removed");
    } else {
        ZKList* remaining = ZKList::createWithList(_allObjects);
        for (ZKObject* object : *removed)
            remaining->removeObjectIfPresent(object);
        setObjects(remaining);
    }
    selectObject(objectBefore);
    // Asked for again, since the steps above may have run code that changed the delegate.
    if ((delegate = getDelegate()))
        delegate->displayGroupDidRemoveObjects(this, removed);
}

void ZKDisplayGroup::removeSelectedObjects() { removeObjects(getSelectedObjects()); }

void ZKDisplayGroup::moveObjectsToIndex(ZKList* objects, int32_t index) {
    fetchIfNeeded();
    if (!_allObjects)
        return;
    // Holds the list for the delegate, because setObjects may replace the selection and the caller
    // may have passed just that.
    const ZKRef<ZKList> moved = objects;
    _allObjects->moveObjectsToIndex(objects, index);
    // Filters and sorts anew. With sort orderings, the move therefore changes the order of
    // _allObjects but not necessarily what is shown.
    setObjects(_allObjects);
    if (ZKDisplayGroupDelegate* delegate = getDelegate())
        delegate->displayGroupDidMoveObjects(this, moved, index);
}

// -- Where they come from

ZKEditingContext* ZKDisplayGroup::getEditingContext() {
    return _editingContext ? _editingContext.get() : ZKEditingContext::getDefaultEditingContext();
}

// The group's own provider comes first, then its own editing context, then the default provider.
// The default editing context is not considered.
ZKObjectProvider* ZKDisplayGroup::getObjectProvider() {
    if (_objectProvider)
        return _objectProvider;
    return _editingContext ? _editingContext.get() : ZKObjectProvider::getDefaultObjectProvider();
}

void ZKDisplayGroup::fetchIfNeeded() {
    // The flag is cleared before the fetch, because fetch leads through setObjects to getters that
    // call this method again and would otherwise fetch without end.
    if (std::exchange(_needsFetch, false))
        fetch();
}

// Without a class description the objects stay as they are, but without a provider the group is
// emptied.
void ZKDisplayGroup::fetch() {
    if (!_objectClassDescripton)
        return;
    ZKObjectProvider* provider = getObjectProvider();
    setObjects(provider ? provider->fetchObjects(_objectClassDescripton->getClassname(), _fetchQualifier,
                                                 _recommendedKeysForAttributeFaulting)
                        : nullptr);
}

void ZKDisplayGroup::setFetchQualifier(ZKQualifier* qualifier) {
    // An equal qualifier does not fetch again. A new one is only stored unless _autofetchEnabled
    // is set, and then counts from the next fetch on.
    if (qualifier == _fetchQualifier || (qualifier && _fetchQualifier && _fetchQualifier->isEqual(qualifier)))
        return;
    _fetchQualifier = qualifier;
    if (_autofetchEnabled)
        fetch();
}

void ZKDisplayGroup::setMasterDetailAssociation(ZKMasterDetailAssoc* association) {
    _masterDetailAssociation = association;
    // With both flags off, willRevert and didRevert leave the objects of the group alone.
    _revertsObjectsByKeepingGlobalIDs = false;
    _revertsObjectsByRefetching = false;
}

void ZKDisplayGroup::_editAttributeFaultingEnabled(bool isEnabled) {
    // Registers the old state before changing it. Undo calls this method with that state, which in
    // turn registers the way back.
    registerUndo<&ZKDisplayGroup::_editAttributeFaultingEnabled>(isAttributeFaultingEnabled());
    // Null stands for off and a list, even an empty one, for on. A list that is already there
    // keeps its keys.
    if (!isEnabled)
        _recommendedKeysForAttributeFaulting = nullptr;
    else if (!_recommendedKeysForAttributeFaulting)
        _recommendedKeysForAttributeFaulting = ZKNew<ZKList>();
}

// -- A document that is read again

void ZKDisplayGroup::willRevert(ZKObject* document) {
    // Remembers the global IDs and lets go of the objects, which didRevert then looks up again in
    // the context. Objects without a global ID are not remembered.
    if (_revertsObjectsByKeepingGlobalIDs && getEditingContext()) {
        _savedGlobalIDs = ZKNew<ZKList>();
        for (ZKObject* object : ZKEach<ZKObject>(_allObjects))
            if (ZKObject* globalID = object->getGlobalID())
                _savedGlobalIDs->addObject(globalID);
        setObjects(nullptr);
    } else if (_revertsObjectsByRefetching) {
        setObjects(nullptr);
    }
}

void ZKDisplayGroup::didRevert(ZKObject* document) {
    ZKEditingContext* context = getEditingContext();
    if (_revertsObjectsByKeepingGlobalIDs && context) {
        // Takes the saved IDs out of the group, so they serve for one revert. IDs for which the
        // context has no object are skipped, and the others keep their order.
        const ZKRef<ZKList> globalIDs = std::exchange(_savedGlobalIDs, nullptr);
        const ZKRef<ZKList> objects = ZKNew<ZKList>();
        for (ZKObject* globalID : ZKEach<ZKObject>(globalIDs))
            if (ZKObject* object = context->getObjectForGlobalID(globalID))
                objects->addObject(object);
        setObjects(objects);
    } else if (_revertsObjectsByRefetching) {
        fetch();
    }
}

void ZKDisplayGroup::warnUnlessItKeepsGlobalIDs(ZKString* uiName) {
    if (!_revertsObjectsByKeepingGlobalIDs)
        ZKLog("Warning: %s DisplayGroup %s seems to be root, but does not keep global ids on revert.", uiName,
              _objectClassDescripton ? _objectClassDescripton->getClassname() : ""_zk);
}
