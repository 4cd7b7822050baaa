/*
 * Keeps distinct objects in a ZKList and leaves searching, order and ownership to that list.
 * Additions pass through addObject, which skips an object that is already there, except where a
 * whole list is taken over at once. The operations on two sets are built from containsObject, so
 * they go by the same equality as single lookups.
 */
#include "ZKFoundation/Collections/ZKSet.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKSet);

void ZKSet::initObject() {
    Inherited::initObject();
    _members = ZKNew<ZKList>();
}

// Starts from a fresh list and adds one object at a time, so duplicates and objects that
// ZKIsValidObject turns down are left out. A null list gives an empty set.
ZKSet* ZKSet::initWithList(ZKList* list) {
    _members = ZKNew<ZKList>();
    addObjectsFromList(list);
    return this;
}

ZKSet* ZKSet::initWithObject(ZKObject* object) {
    _members = ZKNew<ZKList>();
    if (ZKIsValidObject(object))
        addObject(object);
    return this;
}

ZKSet* ZKSet::initWithSet(ZKSet* set) { return initWithList(set ? set->_members.get() : nullptr); }

int32_t ZKSet::getCount() { return _members->getCount(); }

ZKObject* ZKSet::member(ZKObject* object) {
    int32_t index = _members->getIndexOfObject(object);
    return index == -1 ? nullptr : _members->getObjectAtIndex(index);
}

ZKEnumerator* ZKSet::getObjectEnumerator() { return _members->getObjectEnumerator(); }

ZKList* ZKSet::getAllObjects() { return _members; }

bool ZKSet::containsObject(ZKObject* object) { return _members->containsObject(object); }

// -- Two sets

bool ZKSet::intersectsSet(ZKSet* set) {
    for (ZKObject* object : *_members)
        if (set->containsObject(object))
            return true;
    return false;
}

// An empty set is a subset of any set, as the loop then finds nothing to object to.
bool ZKSet::isSubsetOfSet(ZKSet* set) {
    for (ZKObject* object : *_members)
        if (!set->containsObject(object))
            return false;
    return true;
}

// Equal counts and one subset test are enough because members are distinct: if both sets have 3
// members and all 3 of this one are in the other, none is left over there.
bool ZKSet::isEqualToSet(ZKSet* set) { return getCount() == set->getCount() && isSubsetOfSet(set); }

// Refills the same list object, so a list handed out earlier by getAllObjects shows the new
// members. Null empties the set.
void ZKSet::setSet(ZKSet* set) {
    if (set)
        _members->setList(set->_members);
    else
        removeAllObjects();
}

void ZKSet::intersectSet(ZKSet* set) {
    // Walks a copy, because a removal shifts later members down. Walking A B C itself, removing A
    // at index 0 would put B there while the walk went on at 1 and missed it.
    for (ZKObject* object : *ZKList::createWithList(_members))
        if (!set->containsObject(object))
            removeObject(object);
}

void ZKSet::minusSet(ZKSet* set) {
    // Walks a copy, as in intersectSet. This also lets a set be subtracted from itself, which
    // empties it.
    for (ZKObject* object : *ZKList::createWithList(_members))
        if (set->containsObject(object))
            removeObject(object);
}

void ZKSet::unionSet(ZKSet* set) { addObjectsFromList(set->_members); }

// -- Members

void ZKSet::addObject(ZKObject* object) {
    ZKAssert(object);
    _members->addObjectIfAbsent(object);
}

void ZKSet::addObjectsFromList(ZKList* list) {
    if (!list)
        return;
    for (ZKObject* object : *list)
        if (ZKIsValidObject(object))
            addObject(object);
}

void ZKSet::removeObject(ZKObject* object) { _members->removeObject(object); }

void ZKSet::removeAllObjects() { _members->removeAllObjects(); }

ZKString* ZKSet::getObjectDescription() {
    return ZKString::createWithFormat("%@, %@", Inherited::getObjectDescription(), _members->getObjectDescription());
}
