/*
 * Keeps an ordered array of object pointers and counts its references by hand, unless retaining is
 * disabled. Single objects enter through insert() and leave through removeObjectAtIndex(), which
 * look after the element class, the capacity and the references. Searches try identity before
 * equality, and can use an optional index from each object to its first position. That index
 * describes the array as it was when setUsesHashIndex() built it: code that changes the array must
 * drop it, and searches are linear from then on. Archives hold the objects either in sequence or
 * under their positions as keys.
 */
#include "ZKFoundation/Collections/ZKList.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKEnumerator.h"
#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(ZKList)
    .method<&ZKList::getCount>("getCount")
    .method<&ZKList::getObjectAtIndex<ZKObject>>("getObjectAtIndex");

// -- Fatal errors

ZKObject* ZKList::failForIndex(const char* operation, int32_t index) {
    ZKError("ZKList::%s(): Index %i out of range of %s.", operation, index, getObjectDescription());
    return nullptr;
}

void ZKList::failForAbsentObject(const char* operation, ZKObject* object) {
    ZKError("ZKList::%s(): Object %s not in list %s.", operation, object ? object->getObjectDescription() : "nil"_zk,
            getObjectDescription());
}

// True tells the caller to leave the list as it is; the error has been reported by then.
bool ZKList::refusesNil(ZKObject* object, const char* attempt) {
    if (object || _allowsNil)
        return false;
    ZKError("ZKList::%s %s.", attempt, getObjectDescription());
    return true;
}

// -- Lists of one class

bool ZKList::isElement(ZKObject* object) const {
    return object && object->getClassTable().isSubclassOf(*_elementClass);
}

// Once an element class is set, null is refused as well, because isElement() is false for it.
void ZKList::checkElement(ZKObject* object) const {
    if (_elementClass && !isElement(object))
        ZKRaiseException("ZKInvalidArgumentException", "A list of %s cannot hold %s.", _elementClass->getName(),
                         object ? object->getClassTable().getName() : "nil");
}

bool ZKList::setElementClass(const ZKClassTable* elementClass) {
    ZKAssert(elementClass);
    // The class can be set only once: a later call changes nothing and answers whether it named
    // the same class.
    if (_elementClass)
        return _elementClass == elementClass;
    _elementClass = elementClass;
    _allowsNil = false;
    // The accepted objects keep their order: (a, X, b, Y), where X and Y are of another class,
    // becomes (a, b).
    const auto others =
        std::stable_partition(_objects.begin(), _objects.end(), [this](ZKObject* object) { return isElement(object); });
    // Nothing has to go, so no position has changed and the hash index stays valid.
    if (others == _objects.end())
        return true;
    _hashIndex.reset();
    // The erase ends the range from `others` on, so its pointers are kept aside until they can be
    // released.
    const std::vector<ZKObject*> removed(others, _objects.end());
    _objects.erase(others, _objects.end());
    for (ZKObject* object : removed)
        releaseObject(object);
    return true;
}

// -- New lists

ZKList* ZKList::newWithArguments(std::initializer_list<ZKObject*> objects) {
    // The first null ends the arguments, while a pointer that is no valid object is just passed
    // over. The caller owns the answered list.
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (ZKObject* object : objects) {
        if (!object)
            break;
        if (ZKIsValidObject(object))
            list->addObject(object);
    }
    return list.detach();
}

// The copy takes the objects, but not the element class, the setting for null objects or the hash
// index. A null list gives an empty copy.
ZKList* ZKList::createWithList(ZKList* list) {
    ZKRef<ZKList> copy = ZKNew<ZKList>();
    copy->addObjectsFromList(list);
    return copy.autorelease();
}

ZKList* ZKList::getSortedListUsingFunction(ZKCompareFunction compare, void* context) {
    ZKList* sorted = createWithList(this);
    sorted->sortUsingFunction(compare, context);
    return sorted;
}

ZKList* ZKList::getFilteredList(ZKObjectFilter* filter) {
    // With nothing to filter, the answer is this very list and no copy: a caller who changes it
    // changes this list.
    if (!filter || filter->acceptsAll())
        return this;
    ZKRef<ZKList> accepted = ZKNew<ZKList>();
    // Has to come before the first addObject(), which would otherwise refuse a null that the
    // filter accepts.
    accepted->_allowsNil = _allowsNil;
    for (ZKObject* object : *this)
        if (filter->accepts(object))
            accepted->addObject(object);
    return accepted.autorelease();
}

ZKEnumerator* ZKList::getObjectEnumerator() {
    return ZKNew<ZKEnumerator>().autorelease()->initWithObjects(_objects.data(), getCount());
}

ZKList* ZKSharedList() {
    // Made at the first call and never released here. All callers get the same list and see each
    // other's changes.
    static ZKList* const list = ZKNew<ZKList>().detach();
    return list;
}

// -- Searching

int32_t ZKList::getIndexOfObjectIdenticalTo(ZKObject* object) const {
    // Null is never found, even in a list that holds null objects.
    if (!object)
        return -1;
    if (_hashIndex) {
        auto found = _hashIndex->find(object);
        return found == _hashIndex->end() ? -1 : found->second;
    }
    auto found = std::find(_objects.begin(), _objects.end(), object);
    return found == _objects.end() ? -1 : static_cast<int32_t>(found - _objects.begin());
}

int32_t ZKList::getIndexOfObject(ZKObject* object) const {
    // The identical object wins over an equal one that stands before it: in (a, b), where a and b
    // are equal, a search for b gives 1, not 0.
    int32_t index = getIndexOfObjectIdenticalTo(object);
    if (index != -1 || !object)
        return index;
    for (index = 0; index < getCount(); ++index) {
        ZKObject* candidate = _objects[static_cast<size_t>(index)];
        if (candidate && object->isEqual(candidate))
            return index;
    }
    return -1;
}

bool ZKList::containsObject(ZKObject* object) { return getIndexOfObject(object) != -1; }

bool ZKList::containsObjectIdenticalTo(ZKObject* object) const { return getIndexOfObjectIdenticalTo(object) != -1; }

void ZKList::setUsesHashIndex(bool usesHashIndex) {
    _hashIndex.reset();
    if (!usesHashIndex)
        return;
    auto index = std::make_unique<std::unordered_map<ZKObject*, int32_t>>(_objects.size());
    for (int32_t position = 0; position < getCount(); ++position)
        index->try_emplace(_objects[static_cast<size_t>(position)], position);
    _hashIndex = std::move(index);
}

// -- Adding

void ZKList::setCapacity(int32_t capacity) {
    constexpr size_t smallestCapacity = 8;
    const size_t oldCapacity = _objects.capacity();
    if (capacity <= 0 || static_cast<size_t>(capacity) <= oldCapacity)
        return;
    // The capacity only grows. A first request for 1 reserves room for 8, so short lists are not
    // moved with every addition.
    _objects.reserve(std::max(static_cast<size_t>(capacity), smallestCapacity));
    if (isAllocationMonitorEnabled())
        getClassDescription()->addExtraBytes(
            static_cast<int32_t>((_objects.capacity() - oldCapacity) * sizeof(ZKObject*)));
}

void ZKList::insert(ZKObject* object, int32_t index) {
    // May raise an exception, so it comes before any change. The index is not checked here:
    // callers pass one from 0 to the count.
    checkElement(object);
    _hashIndex.reset();
    // Growing here, and not inside the vector, lets setCapacity() count the extra bytes. A full
    // list with room for 8 asks for 17, then for 35.
    if (_objects.size() == _objects.capacity())
        setCapacity(2 * getCount() + 1);
    _objects.insert(_objects.begin() + index, object);
    retainObject(object);
}

void ZKList::addObject(ZKObject* object) {
    if (!refusesNil(object, "addObject(): Cannot add nil object to"))
        insert(object, getCount());
}

void ZKList::addObjectIfAbsent(ZKObject* object) {
    if (!refusesNil(object, "addObjectIfAbsent(): Cannot add nil object into") && !containsObject(object))
        insert(object, getCount());
}

void ZKList::addObjectsFromList(ZKList* list) {
    if (!list || list->_objects.empty())
        return;
    // The array can be taken as a whole only if no object needs a check: this list has no element
    // class, or the other list has the same one.
    if (_objects.empty() && (!_elementClass || _elementClass == list->_elementClass)) {
        // A copy takes null objects as they are.
        _hashIndex.reset();
        // Reserves first, so that the extra bytes are counted and the assignment finds enough
        // room.
        setCapacity(list->getCount());
        _objects = list->_objects;
        for (ZKObject* object : _objects)
            retainObject(object);
        return;
    }
    // The list may be this one, which grows.
    const int32_t count = list->getCount();
    // As the count was taken beforehand, (a, b) added to itself ends as (a, b, a, b).
    for (int32_t index = 0; index < count; ++index)
        addObject(list->getObjectAtIndex(index));
}

void ZKList::addObjectsIfAbsentFromList(ZKList* list) {
    // A list has nothing to add to itself, and the loop below must not walk an array that grows
    // under it.
    if (!list || list == this)
        return;
    for (ZKObject* object : *list)
        addObjectIfAbsent(object);
}

void ZKList::insertObjectAtIndex(ZKObject* object, int32_t index) {
    if (refusesNil(object, "insertObjectAtIndex(): Cannot insert nil object into"))
        return;
    // An index equal to the count is allowed and appends the object.
    if (isIndex(index) || index == getCount())
        insert(object, index);
    else
        failForIndex("insertObjectAtIndex", index);
}

void ZKList::setObjectAtIndex(ZKObject* object, int32_t index) {
    if (!isIndex(index)) {
        failForIndex("setObjectAtIndex", index);
        return;
    }
    // This reference points into the array, so nothing may add or remove elements before the
    // exchange below.
    ZKObject*& place = _objects[static_cast<size_t>(index)];
    if (place == object)
        return;
    checkElement(object);
    _hashIndex.reset();
    retainObject(object);
    ZKObject* oldObject = std::exchange(place, object);
    // Callers go on using the object that they replace.
    if (oldObject && !_retainingDisabled)
        oldObject->autorelease();
}

void ZKList::setList(ZKList* list) {
    if (list == this)
        return;
    // Checks every object before anything changes: if one is refused, the list still has its old
    // contents. Lists with the same element class need no check.
    if (list && _elementClass != list->_elementClass)
        for (ZKObject* object : *list)
            checkElement(object);
    // The old objects go last: the other list may hold the same ones without retaining them.
    ZKRef<ZKList> oldObjects = ZKNew<ZKList>();
    // The temporary list must release the old objects only if this one retained them, so it takes
    // over the setting before the swap.
    oldObjects->_retainingDisabled = _retainingDisabled;
    oldObjects->_objects.swap(_objects);
    _hashIndex.reset();
    // The list is empty by now, and stays so if the other one is null.
    addObjectsFromList(list);
}

// -- Removing: an object goes when the list is whole again, for its end may come back here.

void ZKList::removeObjectAtIndex(int32_t index) {
    if (!isIndex(index)) {
        failForIndex("removeObjectAtIndex", index);
        return;
    }
    _hashIndex.reset();
    ZKObject* object = _objects[static_cast<size_t>(index)];
    _objects.erase(_objects.begin() + index);
    releaseObject(object);
}

void ZKList::removeLastObject() {
    if (!_objects.empty())
        removeObjectAtIndex(getCount() - 1);
}

void ZKList::removeAllObjects() {
    // Asks anew in each round, because the end of an object may change the list. Going from the
    // back, no other object has to move.
    while (!_objects.empty())
        removeLastObject();
}

void ZKList::removeObject(ZKObject* object) {
    if (!refusesNil(object, "removeObject(): Cannot remove nil object from") && !removeObjectIfPresent(object))
        failForAbsentObject("removeObject", object);
}

void ZKList::removeObjectIdenticalTo(ZKObject* object) {
    if (refusesNil(object, "removeObjectIdenticalTo(): Cannot remove nil object from"))
        return;
    int32_t index = getIndexOfObjectIdenticalTo(object);
    if (index == -1)
        failForAbsentObject("removeObjectIdenticalTo", object);
    else
        removeObjectAtIndex(index);
}

// Removes one occurrence per call: the identical object if there is one, otherwise the first equal
// one.
bool ZKList::removeObjectIfPresent(ZKObject* object) {
    int32_t index = getIndexOfObject(object);
    if (index == -1)
        return false;
    removeObjectAtIndex(index);
    return true;
}

// -- As an object

void ZKList::releaseObjects() {
    removeAllObjects();
    // Removing objects leaves the capacity as it is, so this takes back the bytes that
    // setCapacity() has counted.
    if (isAllocationMonitorEnabled())
        getClassDescription()->addExtraBytes(-static_cast<int32_t>(_objects.capacity() * sizeof(ZKObject*)));
    Inherited::releaseObjects();
}

bool ZKList::isEqual(ZKObject* object) {
    if (object == this)
        return true;
    if (!isMemberOfClassOfObject(object))
        return false;
    const std::vector<ZKObject*>& others = static_cast<ZKList*>(object)->_objects;
    // Order and length both count: (a, b) differs from (b, a) unless a and b are equal. Null
    // matches only null.
    return std::equal(_objects.begin(), _objects.end(), others.begin(), others.end(), ZKObjectsAreEqual);
}

ZKString* ZKList::getObjectDescription() {
    constexpr int32_t longestLine = 4;
    // Up to four objects share one line; from the fifth on, each further object starts a line of
    // its own.
    const char* separator = getCount() > longestLine ? ",\r\n  " : ", ";
    ZKRef<ZKString> description = ZKNew<ZKString>();
    description->appendCString("(");
    for (int32_t index = 0; index < getCount(); ++index) {
        ZKObject* object = _objects[static_cast<size_t>(index)];
        if (index > 0)
            description->appendCString(separator);
        // Only a valid object is asked for its description; for other pointers a fixed word is
        // written.
        if (!object)
            description->appendCString("nil");
        else if (!ZKIsValidObject(object))
            description->appendCString("NotAnObject");
        else
            description->appendString(object->getObjectDescription());
    }
    description->appendCString(")");
    description->makeImmutable();
    return description.autorelease();
}

ZKString* ZKList::getShortDescription() {
    return ZKString::createWithFormat("ZKList (0X%X)(%i)", static_cast<const void*>(this), getCount());
}

// -- Archiving

void ZKList::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    if (coder->isKeyValueArchiver()) {
        encodeObjectsByKey(coder);
        return;
    }
    // The version tells the reader which fields follow. initWithCoder() reads them in this same
    // order, so a change here needs a higher version and a matching branch there.
    coder->setVersionForClassname("ZKList"_zk, 3);
    coder->encodeBool(_retainingDisabled);
    coder->encodeBool(_allowsNil);
    coder->encodeInt(getCount());
    for (ZKObject* object : *this)
        coder->encodeObject(object);
}

void ZKList::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    if (coder->isKeyValueUnarchiver()) {
        decodeObjectsByKey(coder);
        return;
    }
    // Version 1 has neither flag, version 2 has the one for retaining, and version 3 has both.
    int32_t version = coder->getVersionForClassname("ZKList"_zk);
    // Whoever wrote the list knew who else held its objects. The reader cannot, and keeps them himself.
    if (version > 1)
        coder->decodeBool();
    // decodeBool() stands first so that the flag is read in any case; with an element class set,
    // null objects stay forbidden.
    if (version > 2)
        _allowsNil = coder->decodeBool() && !_elementClass;
    const int32_t count = coder->decodeInt();
    // The count comes from the data and may be far too large, so the loop also ends once the coder
    // has failed.
    for (int32_t index = 0; index < count && !coder->hasFailed(); ++index)
        addDecodedObject(coder->decodeObject());
}

// Drops what the list cannot hold, where addObject() would raise an exception or report an error.
// The decoded list can thus be shorter than the stored count.
void ZKList::addDecodedObject(ZKObject* object) {
    if (_elementClass ? isElement(object) : object || _allowsNil)
        addObject(object);
}

// (a, b) is written as the count 2, a under "0" and b under "1". The two flags are not written in
// this form.
void ZKList::encodeObjectsByKey(ZKCoder* coder) {
    coder->encodeIntForKey(getCount(), "count"_zk);
    for (int32_t index = 0; index < getCount(); ++index)
        coder->encodeObjectForKey(getObjectAtIndex(index), ZKString::createWithFormat("%i", index));
}

void ZKList::decodeObjectsByKey(ZKCoder* coder) {
    const int32_t count = coder->decodeIntForKey("count"_zk);
    for (int32_t index = 0; index < count; ++index) {
        ZKString* key = ZKString::createWithFormat("%i", index);
        // A missing key ends the loop at once, however large the count is. The objects read so far
        // stay in the list.
        if (!coder->hasObjectForKey(key)) {
            coder->setFailureReason("Damaged data: a list is shorter than it says."_zk);
            return;
        }
        // A key that is present but gives null is skipped, and later objects move up.
        if (ZKObject* object = coder->decodeObjectForKey(key))
            addDecodedObject(object);
    }
}
