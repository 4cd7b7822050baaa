/*
 * Keeps its entries in two lists side by side: the key and the object of an entry have the same
 * index, and entries stay in the order they were added. An optional hash index maps hashes of keys
 * to these indices and has to change in step with the lists. Lookups by equality go through
 * getIndexOfKey, additions and replacements through setObjectForKeyAtIndex, and single removals
 * through removeEntryAtIndex. Reading from an archive takes two steps, as the lists are filled
 * only after initWithCoder has fetched them.
 */
#include "ZKFoundation/Collections/ZKDictionary.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionaryHashIndex.h"
#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(ZKDictionary);

ZKDictionary::ZKDictionary() = default;

// A unique_ptr needs the complete type to delete it, and HashIndex is complete here through its
// header.
ZKDictionary::~ZKDictionary() = default;

void ZKDictionary::initObject() {
    Inherited::initObject();
    // The other methods use both lists without a check for null, so this has to run first.
    _keys = ZKNew<ZKList>();
    _objects = ZKNew<ZKList>();
}

ZKDictionary* ZKDictionary::createWithArguments(std::initializer_list<ZKObject*> objectsAndKeys) {
    ZKDictionary* dictionary = ZKNew<ZKDictionary>().autorelease();
    // Each object stands before its key, and a null object ends the entries without a message.
    // With an object, its key and a lone second object, the first entry is kept and the rest is
    // logged.
    for (auto next = objectsAndKeys.begin(); next != objectsAndKeys.end() && *next; next += 2) {
        if (next + 1 == objectsAndKeys.end() || !next[1]) {
            ZKLog("ZKDictionary::createWithObjectsAndKeys(): Inconsistent number of objects and keys.");
            break;
        }
        dictionary->setObjectForKey(next[0], next[1]);
    }
    return dictionary;
}

ZKDictionary* ZKDictionary::createWithDictionary(ZKDictionary* dictionary) {
    ZKDictionary* copy = ZKNew<ZKDictionary>().autorelease();
    // A null dictionary gives an empty copy.
    copy->setDictionary(dictionary);
    return copy;
}

// -- Finding

int32_t ZKDictionary::getIndexOfKey(ZKObject* key) {
    // Without the hash index every search goes through the list of keys.
    if (!_hashIndex)
        return _keys->getIndexOfObject(key);
    int32_t index = _hashIndex->find(key->getHash(), [&](int32_t place) {
        ZKObject* storedKey = _keys->getObjectAtIndex(place);
        return storedKey == key || key->isEqual(storedKey);
    });
    // Equal strings have equal hashes. Other keys may not: a boolean and an integer, for example.
    bool isCertain = index != -1 || ZKCast<ZKString>(key);
    // A miss is final for strings alone. For other keys that are not there, the whole list is
    // searched in addition.
    return isCertain ? index : _keys->getIndexOfObject(key);
}

ZKObject* ZKDictionary::findObjectForKey(ZKObject* key) {
    if (!key) {
        ZKError("ZKDictionary: key is 0");
        return nullptr;
    }
    int32_t index = getIndexOfKey(key);
    // Where null objects are allowed, null may also mean an entry that holds null; containsKey
    // tells the two apart.
    return index == -1 ? nullptr : _objects->getObjectAtIndex(index);
}

// Asking for a null key is no error here, unlike in the other lookups.
bool ZKDictionary::containsKey(ZKObject* key) { return key && getIndexOfKey(key) != -1; }

ZKList* ZKDictionary::getKeysForObject(ZKObject* object) {
    ZKList* keys = ZKNew<ZKList>().autorelease();
    for (int32_t index = 0; index < getCount(); ++index)
        if (ZKObjectsAreEqual(object, _objects->getObjectAtIndex(index)))
            keys->addObject(_keys->getObjectAtIndex(index));
    return keys;
}

// -- Changing

void ZKDictionary::setObjectForKey(ZKObject* object, ZKObject* key) {
    if (key)
        setObjectForKeyAtIndex(object, key, getIndexOfKey(key));
    else
        ZKError("ZKDictionary: key is 0");
}

// The index must come from a search for this very key with no change to the lists since; -1 stands
// for a new entry.
void ZKDictionary::setObjectForKeyAtIndex(ZKObject* object, ZKObject* key, int32_t index) {
    if (!object && !allowsNilObjects()) {
        ZKLog("Attempt to insert 0 as an object into a dictionary");
        // An entry that is there already keeps its old object.
        return;
    }
    if (index == -1) {
        // The index gets hashes in the order in which keys join the list, which is how a hash
        // finds its place.
        if (_hashIndex)
            _hashIndex->add(key->getHash());
        _keys->addObject(key);
        // A known key keeps its old key object; nothing but the object beside it is replaced.
        _objects->addObject(object);
    } else if (_objects->getObjectAtIndex(index) != object) {
        // The old object goes last: the new one may depend on it.
        _objects->insertObjectAtIndex(object, index);
        // With index 2 the new object goes to 2 and pushes the old one to 3, where it is removed.
        _objects->removeObjectAtIndex(index + 1);
    }
}

void ZKDictionary::removeEntryAtIndex(int32_t index) {
    // Both go when the dictionary is whole again, for their end may come back here.
    ZKRef<ZKObject> key = _keys->getObjectAtIndex(index);
    ZKRef<ZKObject> object = _objects->getObjectAtIndex(index);
    // Index and lists must all drop the same place, or later entries would pair a key with the
    // wrong object.
    if (_hashIndex)
        _hashIndex->remove(index);
    _keys->removeObjectAtIndex(index);
    _objects->removeObjectAtIndex(index);
}

void ZKDictionary::removeObjectForKey(ZKObject* key) {
    if (!key) {
        ZKError("ZKDictionary: key is 0");
        return;
    }
    int32_t index = getIndexOfKey(key);
    if (index != -1)
        removeEntryAtIndex(index);
}

void ZKDictionary::removeObject(ZKObject* object) {
    if (!object && !allowsNilObjects())
        ZKError("ZKDictionary: object is 0");
    // Held here because removing an entry may drop the last reference to the object that the loop
    // still searches for.
    ZKRef<ZKObject> searched = object;
    // Each round searches anew, since a removal moves the later entries forward.
    for (int32_t index; (index = _objects->getIndexOfObject(searched)) != -1;)
        removeEntryAtIndex(index);
}

void ZKDictionary::removeAllObjects() {
    if (_hashIndex)
        _hashIndex = std::make_unique<HashIndex>();
    _keys->removeAllObjects();
    _objects->removeAllObjects();
}

// -- Entries found by the key object itself

ZKObject* ZKDictionary::getObjectForIdenticalKey(ZKObject* key) {
    // Compares addresses and goes through the list even when there is a hash index.
    int32_t index = _keys->getIndexOfObjectIdenticalTo(key);
    return index == -1 ? nullptr : _objects->getObjectAtIndex(index);
}

void ZKDictionary::setObjectForIdenticalKey(ZKObject* object, ZKObject* key) {
    // An equal key that is another object gets an entry of its own, so two equal keys can stand
    // side by side.
    if (key)
        setObjectForKeyAtIndex(object, key, _keys->getIndexOfObjectIdenticalTo(key));
    else
        ZKError("ZKDictionary: key is 0");
}

bool ZKDictionary::containsIdenticalKey(ZKObject* key) { return _keys->containsObjectIdenticalTo(key); }

// -- Other dictionaries

void ZKDictionary::addEntriesFromDictionary(ZKDictionary* dictionary) {
    if (!dictionary || dictionary == this)
        return;
    for (int32_t index = 0; index < dictionary->getCount(); ++index)
        setObjectForKey(dictionary->_objects->getObjectAtIndex(index), dictionary->_keys->getObjectAtIndex(index));
}

void ZKDictionary::mergeEntriesFromDictionary(ZKDictionary* dictionary) {
    if (!dictionary || dictionary == this)
        return;
    for (int32_t index = 0; index < dictionary->getCount(); ++index) {
        ZKObject* key = dictionary->_keys->getObjectAtIndex(index);
        ZKObject* object = dictionary->_objects->getObjectAtIndex(index);
        ZKDictionary* ours = getObjectForKey<ZKDictionary>(key);
        ZKDictionary* theirs = ZKCast<ZKDictionary>(object);
        // {a: {x: 1}} merged with {a: {y: 2}, b: 3} gives {a: {x: 1, y: 2}, b: 3}. The inner
        // dictionary is changed in place, so others that hold it see the change. If either side is
        // no dictionary, the new object replaces the old.
        if (ours && theirs)
            ours->mergeEntriesFromDictionary(theirs);
        else
            setObjectForKey(object, key);
    }
}

void ZKDictionary::setDictionary(ZKDictionary* dictionary) {
    if (!dictionary) {
        removeAllObjects();
        return;
    }
    _keys->setList(dictionary->_keys);
    _objects->setList(dictionary->_objects);
    // The index still describes the old keys and is built again. Whether there is one remains this
    // dictionary's own setting.
    if (_hashIndex)
        setUsesHashIndex(true);
}

// -- Settings

void ZKDictionary::setUsesHashIndex(bool usesHashIndex) {
    // The old index goes first, so a lookup made while the hashes are computed falls back to the
    // list and does not meet a half-filled index.
    _hashIndex.reset();
    if (!usesHashIndex)
        return;
    auto index = std::make_unique<HashIndex>();
    for (ZKObject* key : *_keys)
        index->add(key->getHash());
    _hashIndex = std::move(index);
}

void ZKDictionary::setAllowsNilObjects(bool allowsNilObjects) { _objects->setAllowsNil(allowsNilObjects); }

bool ZKDictionary::allowsNilObjects() const { return _objects->allowsNil(); }

// -- As an object

bool ZKDictionary::isEqual(ZKObject* object) {
    if (object == this)
        return true;
    if (!isMemberOfClassOfObject(object))
        return false;
    ZKDictionary* other = static_cast<ZKDictionary*>(object);
    // With equal counts it is enough to look up our keys in the other dictionary. The order of
    // entries does not matter.
    if (other->getCount() != getCount())
        return false;
    for (int32_t index = 0; index < getCount(); ++index)
        if (!ZKObjectsAreEqual(_objects->getObjectAtIndex(index),
                               other->getObjectForKey(_keys->getObjectAtIndex(index))))
            return false;
    return true;
}

void ZKDictionary::setValueForKey(ZKObject* value, ZKString* key) { setObjectForKey(value, key); }

ZKObject* ZKDictionary::getValueForKey(ZKString* key) { return getObjectForKey(key); }

ZKString* ZKDictionary::getObjectDescription() {
    // Dictionaries within dictionaries are indented.
    static thread_local int32_t depth = 0;
    // Taken before the depth grows, so that the closing brace lines up with the opening one.
    const std::string indentation(static_cast<size_t>(depth), '\t');
    ZKRef<ZKString> description = ZKNew<ZKString>();
    description->appendFormat("%s{\n", indentation);
    {
        ++depth;
        // Counts the depth down even if the description of an entry throws; otherwise later
        // descriptions on this thread would stay indented.
        const ZKScopeExit endOfEntries([] { --depth; });
        for (int32_t index = 0; index < getCount(); ++index) {
            ZKObject* key = _keys->getObjectAtIndex(index);
            ZKObject* object = _objects->getObjectAtIndex(index);
            description->appendFormat("%s\t%@ = ", indentation, key ? key->getObjectDescription() : "noKey"_zk);
            description->appendFormat("%@;\n", object ? object->getObjectDescription() : "nil"_zk);
        }
    }
    description->appendFormat("%s}", indentation);
    description->makeImmutable();
    return description.autorelease();
}

// -- Archiving

void ZKDictionary::encodeWithCoder(ZKCoder* coder) {
    if (coder->isKeyValueArchiver()) {
        coder->encodeObjectForKey(_keys, "keys"_zk);
        coder->encodeObjectForKey(_objects, "objects"_zk);
    } else {
        // Without names the order is all that tells the lists apart: initWithCoder reads the keys
        // first, too.
        coder->encodeObject(_keys);
        coder->encodeObject(_objects);
    }
}

namespace {

ZKRef<ZKList> copyDecodedList(ZKList* list) {
    ZKRef<ZKList> copy = ZKNew<ZKList>();
    // Set before the content comes, so that null objects are already allowed in the copy.
    copy->setAllowsNil(list->allowsNil());
    copy->setList(list);
    return copy;
}

} // namespace

void ZKDictionary::initWithCoder(ZKCoder* coder) {
    const bool hasKeys = coder->isKeyValueUnarchiver();
    ZKList* keys = hasKeys ? coder->decodeObjectOfKindForKey<ZKList>("keys"_zk) : coder->decodeObjectOfKind<ZKList>();
    ZKList* objects =
        hasKeys ? coder->decodeObjectOfKindForKey<ZKList>("objects"_zk) : coder->decodeObjectOfKind<ZKList>();
    // One list for both roles is refused, as each new entry would add its key and its object to
    // the same list.
    if (!keys || !objects || keys == objects) {
        // A reason given earlier is closer to the cause and is kept.
        if (!coder->hasFailed())
            coder->setFailureReason("Damaged data: a dictionary lacks its keys or objects."_zk);
        return;
    }
    // The lists may still be empty at this point, so their content is checked in
    // finishDecodingWithCoder.
    _keys = keys;
    _objects = objects;
}

void ZKDictionary::finishDecodingWithCoder(ZKCoder* coder) {
    // Only now the lists have their content.
    const auto isOwn = [this](ZKObject* object) { return object == this || object == _keys || object == _objects; };
    if (_keys->getCount() != _objects->getCount())
        coder->setFailureReason("Damaged data: a dictionary has not as many objects as keys."_zk);
    else if (std::ranges::any_of(*_keys, isOwn) || std::ranges::any_of(*_objects, isOwn))
        coder->setFailureReason("Damaged data: a dictionary holds itself."_zk); // and would never go
    else {
        // In damaged data others may hold the lists, too, and change them.
        _keys = copyDecodedList(_keys);
        _objects = copyDecodedList(_objects);
        return;
    }
    // Reached after either failure. Emptying both lists makes their counts equal again and lets go
    // of a reference to itself.
    removeAllObjects();
}
