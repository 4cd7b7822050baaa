// Values by key: a method of the object serves a key where there is one, else the field that the class has described.

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKKeyValueGetBinding.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <mutex>
#include <optional>
#include <string>
#include <unordered_set>

namespace {

// False when no call of that name can succeed. Classes that dispatch by hand must be tried.
bool mayRespond(ZKObject* object, const char* methodName) {
    const ZKClassTable& table = object->getClassTable();
    return table.dispatchesByHand() || table.findMethod(methodName);
}

// Answers false when the object has no such method, or when the method raised.
bool performAccessor(ZKObject* object, ZKString* methodName, ZKObject* value) {
    // Asking first spares a key without such a method, a common case, the exception that
    // performSelector raises for an unknown name.
    if (!mayRespond(object, methodName->getCString()))
        return false;
    try {
        // The signature stands for no result and one object. Slot 0 is kept for the result, so the
        // value goes into slot 1.
        ZKMethodArguments arguments("v@");
        arguments.set(1, value);
        object->performSelector(methodName->getCString(), arguments);
        return true;
    } catch (ZKException*) {
        // An accessor that raises counts as absent, and the caller goes on to the stored field.
        return false;
    }
}

// A method that takes nothing and answers something. Actions have names too: asking for a value must not run them.
bool isGetter(const ZKMethod& method) { return method.signature[0] != 'v' && method.signature[1] == 0; }

// Names of methods are not copied by invocations; those that no table holds are kept here.
const char* keepMethodName(const char* methodName) {
    static std::mutex lock;
    // The set is never destroyed and its strings stay in place when it grows, so a pointer handed
    // out is good until the program ends. A name asked for twice is kept once.
    static auto* const names = new std::unordered_set<std::string>;
    std::lock_guard guard(lock);
    return names->insert(methodName).first->c_str();
}

// The name of a getter that may serve, or null.
const char* findGetter(ZKObject* object, ZKString* name) {
    const ZKClassTable& table = object->getClassTable();
    // A table entry settles the matter, even in a class that dispatches by hand: a method with the
    // signature "v" or "v@" is refused and not tried.
    if (const ZKMethod* method = table.findMethod(name->getCString()))
        return isGetter(*method) ? method->name : nullptr;
    return table.dispatchesByHand() ? keepMethodName(name->getCString()) : nullptr;
}

ZKString* keySeparator() { return "."_zk; }

bool isKeyPath(ZKString* key) { return key->containsCharacter('.'); }

ZKObject* getValueForKeyInObjects(ZKObject* objects, ZKString* key) {
    // A list is asked for the values of its elements, anything else for its own value. The object
    // must not be null.
    auto* list = ZKCast<ZKList>(objects);
    return list ? list->getValueForKeyInList(key, list) : objects->getValueForKey(key);
}

// The last key of a path, and the object that the keys before it lead to.
struct KeyPathEnd {
    ZKObject* target;
    ZKString* key;

    // For "track.song.title" the key is "title" and the target is what "track.song" leads to. The
    // target is null when the path breaks off on the way, so callers must check it.
    KeyPathEnd(ZKObject* start, ZKString* keyPath) {
        ZKList* keys = keyPath->splitByString(keySeparator(), true);
        ZKAssert(keys->getCount() > 0);
        key = keys->getLastObject<ZKString>();
        // The list may hold the only reference to the key, and removeLastObject gives that up. The
        // autorelease pool keeps the key for as long as this struct is used.
        key->retain()->autorelease();
        keys->removeLastObject();
        target = keys->getCount() == 0
                     ? start
                     : start->getValueForKeyPath(ZKString::createByJoiningComponents(keys, keySeparator()));
    }
};

} // namespace

// -- One value

void ZKObject::setValueForKey(ZKObject* value, ZKString* key) {
    // The setter comes first, so a class can react to the change; the field is written only when
    // no setter did the work. A key with neither is passed over without an exception or a log
    // line.
    if (performAccessor(this, getSetterName(key), value))
        return;
    if (!hasStoredValueForKey(key))
        return;
    try {
        _setValueForKeyDirectly(value, key, true);
    } catch (ZKException*) {
        ZKLog("ZKObject::setValueForKey(): Cannot set value for key %s of %s", key, getShortDescription());
    }
}

namespace {

// The first successful read is remembered for the class. Nothing when no getter serves the key.
std::optional<ZKObject*> readThroughGetter(ZKObject* object, ZKString* key) {
    // The optional tells two cases apart: a getter that answered null is a result, and only when
    // no getter served does getValueForKey turn to the field.
    for (ZKString* name : ZKEach<ZKString>(object->getGetterNames(key))) {
        const char* getterName = findGetter(object, name);
        if (!getterName)
            continue;
        try {
            auto binding = ZKNew<ZKMethodInvocationKeyValueGetBinding>();
            binding->setInvocation(ZKMethodInvocation::createInvocation(object, getterName, "@"));
            ZKObject* value = binding->getValueForObject(object);
            // Stored only after a read has succeeded, so a getter that raises is not remembered
            // and the next name gets its turn.
            object->getClassDescription()->setGetBindingForKey(binding, key);
            return value;
        } catch (ZKException*) {
            // The next name may do.
        }
    }
    return std::nullopt;
}

// The same for the field of that key; null when it has none.
ZKObject* readField(ZKObject* object, ZKString* key) {
    ZKClassDescription* description = object->getClassDescription();
    const ZKInstanceVariable* variable = description->getInstanceVariableForKey(key);
    if (!variable || !object->hasStoredValueForKey(key))
        return nullptr;
    try {
        // Read before the binding is made: if this raises, the answer is null, nothing is
        // remembered and the next call searches again.
        ZKObject* value = object->_getValueForKeyDirectly(key);
        auto binding = ZKNew<ZKDirectAccessKeyValueGetBinding>();
        binding->setStoredField(*variable, description->getAttributeForKey(key),
                                description->getRelationshipForKey(key));
        description->setGetBindingForKey(binding, key);
        return value;
    } catch (ZKException*) {
        return nullptr;
    }
}

} // namespace

ZKObject* ZKObject::getValueForKey(ZKString* key) {
    // Once a binding is there, neither getter names nor the field are searched again. It was found
    // with one object but serves the whole class, so getGetterNames must not depend on the state
    // of an object.
    if (ZKKeyValueGetBinding* binding = getClassDescription()->getGetBindingForKey(key))
        return binding->getValueForObject(this);
    const std::optional<ZKObject*> value = readThroughGetter(this, key);
    return value ? *value : readField(this, key);
}

// -- Along a path of keys

void ZKObject::setValueForKeyPath(ZKObject* value, ZKString* keyPath) {
    if (!isKeyPath(keyPath))
        return setValueForKey(value, keyPath);
    KeyPathEnd end(this, keyPath);
    // A path that breaks off changes nothing. If the target is a list, the call goes to the list
    // itself; it is not spread over the elements here, as it is when reading.
    if (end.target)
        end.target->setValueForKey(value, end.key);
}

ZKObject* ZKObject::getValueForKeyPath(ZKString* keyPath) {
    if (!isKeyPath(keyPath))
        return getValueForKey(keyPath);
    ZKObject* value = this;
    for (ZKString* key : ZKEach<ZKString>(keyPath->splitByString(keySeparator(), true))) {
        // For "tracks.notes.pitch" the first step gives a list of tracks, the second one flat list
        // of all their notes, and the third the pitches of those notes.
        value = getValueForKeyInObjects(value, key);
        // The next step would call a method on the value, so null has to end the path here.
        if (!value)
            return nullptr;
    }
    return value;
}

ZKObject* ZKObject::_getValueForKeyPathDirectly(ZKString* keyPath) {
    if (!isKeyPath(keyPath))
        return _getValueForKeyDirectly(keyPath);
    // Only a single key is read straight from the field. Along a path, the keys before the last go
    // through getValueForKeyPath and the last through getValueForKey, so getters take part.
    KeyPathEnd end(this, keyPath);
    return end.target ? getValueForKeyInObjects(end.target, end.key) : nullptr;
}

ZKObject* ZKObject::getValueForKeyInList(ZKString* key, ZKList* list) {
    // Comes before the elements are asked, so a "count" of their own is not reached this way. An
    // empty list answers the number 0 here, but null for other keys.
    if (key->isEqualToCString("count"))
        return ZKNumber::createWithInt(list->getCount());
    ZKRef<ZKList> values = ZKNew<ZKList>();
    for (ZKObject* object : *list) {
        ZKObject* value = object->getValueForKey(key);
        // Lists are merged into one and what is already there is left out: three notes on the same
        // track give a list with one track. The result may thus be shorter than the list, and its
        // positions do not match.
        if (auto* elements = ZKCast<ZKList>(value))
            values->addObjectsIfAbsentFromList(elements);
        else if (value)
            values->addObjectIfAbsent(value);
    }
    // Null instead of an empty list, which also ends a longer path at this point.
    return values->getCount() > 0 ? values.autorelease() : nullptr;
}

// -- Several values

ZKDictionary* ZKObject::getValuesForKeys(ZKList* keys) {
    ZKAssert(keys);
    ZKRef<ZKDictionary> values = ZKNew<ZKDictionary>();
    for (ZKString* key : ZKEach<ZKString>(keys))
        if (ZKObject* value = getValueForKey(key))
            values->setObjectForKey(value, key);
    return values.autorelease();
}

void ZKObject::setValuesForKeysWithDictionary(ZKDictionary* values) {
    ZKAssert(values);
    // Each entry takes the same way as a single call, by setter or field, so keys that the object
    // does not know are passed over.
    for (ZKString* key : ZKEach<ZKString>(values->getKeys()))
        setValueForKey(values->getObjectForKey(key), key);
}

// -- The objects of a relationship

void ZKObject::addObjectToRelationshipWithKey(ZKObject* object, ZKString* key) {
    if (performAccessor(this, getAdderName(key), object))
        return;
    if (!hasStoredValueForKey(key))
        return;
    try {
        _addObjectToRelationshipWithKeyDirectly(object, key, true);
    } catch (ZKException*) {
        ZKLog("Cannot add object to relationship with key %s", key);
    }
}

void ZKObject::insertObjectIntoRelationshipWithKeyAtIndex(ZKObject* object, ZKString* key, int32_t index) {
    // No accessor is tried, unlike when adding: the adder gets just the object and could not be
    // told the index.
    if (!hasStoredValueForKey(key))
        return;
    try {
        _insertObjectIntoRelationshipWithKeyAtIndexDirectly(object, key, index, true);
    } catch (ZKException*) {
        ZKLog("Cannot insert object to relationship with key %s at index:%d", key, index);
    }
}

void ZKObject::removeObjectFromRelationshipWithKey(ZKObject* object, ZKString* key) {
    if (performAccessor(this, getRemoverName(key), object))
        return;
    if (!hasStoredValueForKey(key))
        return;
    try {
        _removeObjectFromRelationshipWithKeyDirectly(object, key, false);
    } catch (ZKException*) {
        ZKLog("Cannot remove object from relationship with key %s", key);
    }
}

// -- The names of the methods that serve a key

ZKString* ZKObject::getSetterName(ZKString* key) {
    // For the key "title" this gives "setTitle". An override changes which method setValueForKey
    // looks for.
    return ZKString::createWithFormat("set%@", key->getCapitalizedFirstCharacterString());
}

ZKString* ZKObject::getGetterName(ZKString* key) {
    return ZKString::createWithFormat("get%@", key->getCapitalizedFirstCharacterString());
}

ZKList* ZKObject::getGetterNames(ZKString* key) {
    ZKString* questionName = ZKString::createWithFormat("is%@", key->getCapitalizedFirstCharacterString());
    // The order decides: for "visible", getVisible is tried before isVisible, and visible itself
    // comes last.
    return ZKList::createWithObjects(getGetterName(key), questionName, key);
}

ZKString* ZKObject::getAdderName(ZKString* key) {
    // For the key "notes" this gives "addToNotes", and the remover below is "removeFromNotes".
    return ZKString::createWithFormat("addTo%@", key->getCapitalizedFirstCharacterString());
}

ZKString* ZKObject::getRemoverName(ZKString* key) {
    return ZKString::createWithFormat("removeFrom%@", key->getCapitalizedFirstCharacterString());
}

ZKString* ZKObject::getPrivateSetterName(ZKString* key) {
    // Built on the virtual getSetterName, so "title" gives "_setTitle" and an override of the
    // public name carries over.
    return ZKString::createWithFormat("_%@", getSetterName(key));
}

ZKString* ZKObject::getPrivateGetterName(ZKString* key) {
    return ZKString::createWithFormat("_%@", getGetterName(key));
}

// -- Hooks

void ZKObject::setStoredValueForKey(ZKObject* value, ZKString* key) {
    // The base class refuses both reading and writing here; a class that supports stored values by
    // key has to override the two.
    ZKRaiseException("ZKKeyValueCodingException", "Cannot set stored value for key %s", key);
}

ZKObject* ZKObject::getStoredValueForKey(ZKString* key) {
    ZKRaiseException("ZKKeyValueCodingException", "Cannot get stored value for key %s", key);
}

void ZKObject::setScalarForKey(const void* value, const char* typeName, ZKString* key) {
    // Scalars go straight to the field: no setter is looked for, unlike in setValueForKey. A class
    // that must react to the change overrides this method.
    _setScalarForKeyDirectly(value, typeName, key);
}

void* ZKObject::getScalarPointerForKey(const char* typeName, ZKString* key) {
    return _getScalarPointerForKeyDirectly(typeName, key);
}
