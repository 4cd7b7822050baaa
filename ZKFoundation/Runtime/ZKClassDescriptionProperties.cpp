// What a class description answers about properties and key paths.

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKAttribute.h"
#include "ZKFoundation/Model/ZKAttributeType.h"
#include "ZKFoundation/Model/ZKClassModel.h"
#include "ZKFoundation/Model/ZKRelationship.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

#include <string>

namespace {

// Walks the list in order and returns the first property whose key equals the given one, or null.
// Properties that have no key yet are passed over instead of being compared. It looks at one class
// only; the callers below repeat it for each superclass.
template <class Property>
Property* findProperty(ZKList* properties, ZKString* key) {
    for (Property* property : ZKEach<Property>(properties))
        if (property->getKey() && property->getKey()->isEqual(key))
            return property;
    return nullptr;
}

// The list is autoreleased, so methods here can return it without the caller having to release it.
// Lists that are kept in a field or built over several steps are held by a ZKRef instead.
ZKList* newList() { return ZKNew<ZKList>().autorelease(); }

// Covers ASCII capitals only, so an accented capital gets no space before it in a display name.
bool isUppercase(char16_t character) { return character >= 'A' && character <= 'Z'; }

// The description registered under the class that an attribute's type names, if it names one.
ZKClassDescription* getClassOfAttribute(ZKAttribute* attribute) {
    ZKAttributeType* type = attribute->getType();
    if (!type || !type->getClassname())
        return nullptr;
    return ZKClassDescription::getClassDescriptionForClassname(type->getClassname());
}

} // namespace

ZKClassDescription* ZKClassDescription::getSuperClassDescription() {
    // Only a description that was found is remembered. While the superclass is still unknown, each
    // call looks again, so a class registered later is picked up.
    if (_superClassDescription || !_superClassname)
        return _superClassDescription;
    // The class model is asked before the registry, so a class of the model hides a registered
    // class with the same name.
    if (_classModel)
        _superClassDescription = _classModel->getClassDescriptionForClassname(_superClassname);
    if (!_superClassDescription)
        _superClassDescription = getClassDescriptionForClassname(_superClassname);
    return _superClassDescription;
}

// The walk starts at the superclass, so a class is not its own subclass; `isKindOfClass` adds that
// case.
bool ZKClassDescription::isSubclassOfClassWithName(ZKString* classname) {
    for (ZKClassDescription* description = getSuperClassDescription(); description;
         description = description->getSuperClassDescription())
        if (description->_classname && description->_classname->isEqual(classname))
            return true;
    return false;
}

// -- Properties

ZKAttribute* ZKClassDescription::getAttributeForKey(ZKString* key) {
    // Goes from this class upwards, so an attribute of a subclass hides one with the same key
    // further up.
    for (ZKClassDescription* description = this; description; description = description->getSuperClassDescription())
        if (ZKAttribute* attribute = findProperty<ZKAttribute>(description->_attributes, key))
            return attribute;
    return nullptr;
}

ZKRelationship* ZKClassDescription::getRelationshipForKey(ZKString* key) {
    // The dictionary holds answers for this description, inherited relationships included. Misses
    // are not stored, so an unknown key walks the whole chain again on each call.
    if (_relationshipsByKey)
        if (ZKObject* known = _relationshipsByKey->getObjectForKey(key))
            return static_cast<ZKRelationship*>(known);
    for (ZKClassDescription* description = this; description; description = description->getSuperClassDescription()) {
        ZKRelationship* relationship = findProperty<ZKRelationship>(description->_relationships, key);
        if (!relationship)
            continue;
        if (!_relationshipsByKey) {
            _relationshipsByKey = ZKNew<ZKDictionary>();
            _relationshipsByKey->setUsesHashIndex(true);
        }
        _relationshipsByKey->setObjectForKey(relationship, key);
        return relationship;
    }
    return nullptr;
}

// Empties the dictionary of this description only. A subclass that has looked up an inherited
// relationship keeps its own entry, and the lists kept for key paths are not touched.
void ZKClassDescription::clearRelationshipCache() {
    if (_relationshipsByKey)
        _relationshipsByKey->removeAllObjects();
}

// Attributes are searched through the whole chain first, so even an inherited attribute wins over
// an own relationship with the same key.
ZKProperty* ZKClassDescription::getPropertyForKey(ZKString* key) {
    if (ZKAttribute* attribute = getAttributeForKey(key))
        return attribute;
    return getRelationshipForKey(key);
}

// The result points into the vector of the class that declares the field, so it must not be held
// across a change to that vector.
const ZKInstanceVariable* ZKClassDescription::getInstanceVariableForKey(ZKString* key) {
    const std::string_view name = key->getCString();
    for (ZKClassDescription* description = this; description; description = description->getSuperClassDescription())
        for (const ZKInstanceVariable& variable : description->_instanceVariables)
            if (name == variable.getKey())
                return &variable;
    return nullptr;
}

bool ZKClassDescription::describesInstanceVariables() {
    for (ZKClassDescription* description = this; description; description = description->getSuperClassDescription())
        if (!description->_instanceVariables.empty())
            return true;
    return false;
}

ZKList* ZKClassDescription::getAllRelationships() {
    ZKClassDescription* superclass = getSuperClassDescription();
    // The topmost class makes a fresh list and each class below appends its own entries to that
    // same list, so no stored list is changed. Inherited entries come first, and a key that is
    // declared twice appears twice.
    ZKList* relationships = superclass ? superclass->getAllRelationships() : newList();
    relationships->addObjectsFromList(_relationships);
    return relationships;
}

ZKList* ZKClassDescription::getAllActionNames() {
    ZKClassDescription* superclass = getSuperClassDescription();
    ZKList* actionNames = superclass ? superclass->getAllActionNames() : newList();
    actionNames->addObjectsFromList(_actionNames);
    return actionNames;
}

ZKList* ZKClassDescription::getAllRelationshipNames() {
    ZKList* names = newList();
    for (ZKProperty* relationship : ZKEach<ZKProperty>(getAllRelationships()))
        names->addObject(relationship->getKey());
    return names;
}

ZKList* ZKClassDescription::getAllProperties() {
    ZKClassDescription* superclass = getSuperClassDescription();
    ZKList* properties = superclass ? superclass->getAllProperties() : newList();
    properties->addObjectsFromList(_attributes);
    properties->addObjectsFromList(_relationships);
    return properties;
}

// Built on the first call from own and inherited properties, leaving out the transient ones, then
// kept. A property added afterwards shows up only once `_persistentKeys` has been reset.
ZKList* ZKClassDescription::getPersistentKeys() {
    if (!_persistentKeys) {
        ZKRef<ZKList> keys = ZKNew<ZKList>();
        for (ZKProperty* property : ZKEach<ZKProperty>(getAllProperties()))
            if (!property->isTransient())
                keys->addObject(property->getKey());
        _persistentKeys = keys;
    }
    return _persistentKeys;
}

ZKObject* ZKClassDescription::getPotentialValuesForKey(ZKString* key) {
    ZKProperty* property = getPropertyForKey(key);
    return property ? property->getPotentialValues() : nullptr;
}

// -- Relationships between classes

ZKClassDescription* ZKClassDescription::getDestinationClassDescriptionOfRelationship(ZKRelationship* relationship) {
    ZKString* classname = relationship->getDestinationClassname();
    if (!classname)
        return nullptr;
    // With a class model only the model is asked here; unlike the superclass lookup, this method
    // does not turn to the registry when the model returns null.
    return _classModel ? _classModel->getClassDescriptionForClassname(classname)
                       : getClassDescriptionForClassname(classname);
}

ZKList* ZKClassDescription::getOwnRelationshipsToClassDescription(ZKClassDescription* description) {
    ZKList* relationships = newList();
    // Destinations are compared by identity, so a relationship to a superclass or subclass of the
    // description does not count.
    for (ZKRelationship* relationship : ZKEach<ZKRelationship>(_relationships))
        if (getDestinationClassDescriptionOfRelationship(relationship) == description)
            relationships->addObject(relationship);
    return relationships;
}

ZKList* ZKClassDescription::getRelationshipsToClassDescription(ZKClassDescription* description) {
    ZKList* relationships = newList();
    // Inherited relationships are resolved through the model of this description, not through that
    // of the class that declares them.
    for (ZKRelationship* relationship : ZKEach<ZKRelationship>(getAllRelationships()))
        if (getDestinationClassDescriptionOfRelationship(relationship) == description)
            relationships->addObject(relationship);
    return relationships;
}

ZKRelationship* ZKClassDescription::getInverseRelationshipForKey(ZKString* key) {
    ZKRelationship* relationship = getRelationshipForKey(key);
    ZKClassDescription* destination =
        relationship ? getDestinationClassDescriptionOfRelationship(relationship) : nullptr;
    if (!destination)
        return nullptr;
    // A name that leads to no relationship in the destination is not final: the search below still
    // runs.
    if (relationship->getNameToSource())
        if (ZKRelationship* named = destination->getRelationshipForKey(relationship->getNameToSource()))
            return named;

    // Without a name the one way back is meant, unless both ends claim to own each other.
    ZKList* candidates = destination->getOwnRelationshipsToClassDescription(this);
    // With none there is no way back, and with several the choice would be ambiguous. Only
    // relationships that the destination declares itself and that lead to exactly this class are
    // counted.
    if (candidates->getCount() != 1)
        return nullptr;
    auto* candidate = static_cast<ZKRelationship*>(candidates->getFirstObject());
    const bool ownEachOther = relationship->sourceOwnsDestination() && candidate->sourceOwnsDestination();
    // The equality test matters for a class that points to itself: if its only relationship is
    // `parent`, the single candidate is `parent` again, which is not its own inverse.
    return ownEachOther || candidate->isEqual(relationship) ? nullptr : candidate;
}

ZKClassDescription* ZKClassDescription::getDestinationClassDescriptionForKey(ZKString* key) {
    // Relationships come first here, the reverse of `getPropertyForKey`, so for a key that names
    // both the relationship decides.
    if (ZKRelationship* relationship = getRelationshipForKey(key))
        return relationship->getDestinationClassDescription();
    ZKAttribute* attribute = getAttributeForKey(key);
    return attribute ? getClassOfAttribute(attribute) : nullptr;
}

ZKClassDescription* ZKClassDescription::getDestinationClassDescriptionForKeyPath(ZKString* keyPath) {
    // A single key takes the direct way, which answers null for an unknown key, whereas the walk
    // along a path raises an exception.
    if (!keyPath->containsCharacter('.'))
        return getDestinationClassDescriptionForKey(keyPath);
    ZKProperty* property = getLastPropertyForKeyPath(keyPath);
    if (auto* attribute = ZKCast<ZKAttribute>(property))
        return getClassOfAttribute(attribute);
    if (auto* relationship = ZKCast<ZKRelationship>(property))
        return relationship->getDestinationClassDescription();
    return nullptr;
}

// -- Key paths

ZKList* ZKClassDescription::getPropertiesForKeyPath(ZKString* keyPath) {
    // `_propertiesByKeyPath` is used without a check, so it has to exist before the first key path
    // is asked for.
    if (ZKObject* known = _propertiesByKeyPath->getObjectForKey(keyPath))
        return static_cast<ZKList*>(known);

    ZKRef<ZKList> properties = ZKNew<ZKList>();
    ZKClassDescription* description = this;
    ZKList* keys = keyPath->getComponentsSeparatedByString("."_zk);
    for (ZKString* key : ZKEach<ZKString>(keys)) {
        // The class behind the last relationship is unknown, so the walk stops and the remaining
        // keys are not checked. The list is then shorter than the path.
        if (!description)
            break;
        // An attribute ends the walk, whatever follows it. If `address` is an attribute,
        // `address.length` yields just `address`.
        if (ZKAttribute* attribute = description->getAttributeForKey(key)) {
            properties->addObject(attribute);
            break;
        }
        ZKRelationship* relationship = description->getRelationshipForKey(key);
        if (!relationship)
            ZKRaiseException("ZKInternalInconsistencyException",
                             "initWithClassDescriptionAndPath: failed for key:%s in classdescription:%s", key,
                             _classname);
        properties->addObject(relationship);
        description = relationship->getDestinationClassDescription();
    }
    // Stored only after the walk, so a path that raised leaves no entry. Callers get the stored
    // list itself and must not change it.
    _propertiesByKeyPath->setObjectForKey(properties, keyPath);
    return properties;
}

bool ZKClassDescription::isAttributeKeyPath(ZKString* keyPath) {
    // Looks at the last property that was reached, which need not belong to the last key of the
    // path.
    return ZKCast<ZKAttribute>(getLastPropertyForKeyPath(keyPath)) != nullptr;
}

bool ZKClassDescription::keyPathContainsRelationship(ZKString* keyPath) {
    for (ZKObject* property : *getPropertiesForKeyPath(keyPath))
        if (ZKCast<ZKRelationship>(property))
            return true;
    return false;
}

bool ZKClassDescription::keyPathContainsToManyRelationship(ZKString* keyPath) {
    return getKeyPathToFirstRelationship(keyPath, true) != nullptr;
}

ZKProperty* ZKClassDescription::getLastPropertyForKeyPath(ZKString* keyPath) {
    return static_cast<ZKProperty*>(getPropertiesForKeyPath(keyPath)->getLastObject());
}

ZKString* ZKClassDescription::getKeyPathToFirstRelationship(ZKString* keyPath, bool toMany) {
    ZKList* walked = newList();
    // The result includes the relationship that matched. With a to-many `employees` and a to-one
    // `address`, `employees.address.city` gives `employees` when `toMany` is true and
    // `employees.address` when it is false.
    for (ZKObject* property : *getPropertiesForKeyPath(keyPath)) {
        walked->addObject(property);
        auto* relationship = ZKCast<ZKRelationship>(property);
        if (relationship && relationship->isToMany() == toMany)
            return getKeyPathForProperties(walked);
    }
    return nullptr;
}

ZKString* ZKClassDescription::getKeyPathForProperties(ZKList* properties) {
    ZKList* keys = newList();
    for (ZKProperty* property : ZKEach<ZKProperty>(properties))
        keys->addObject(property->getKey());
    return ZKString::createByJoiningComponents(keys, "."_zk);
}

ZKString* ZKClassDescription::getKeyPathRelativeToPrefix(ZKString* keyPath, ZKString* prefix) {
    if (!keyPath->hasPrefix(prefix) || keyPath->getLength() <= prefix->getLength())
        return nullptr;
    // The extra one skips the dot, so the prefix is passed without it: `department.name` with
    // prefix `department` is cut at index 11 and gives `name`. A path equal to the prefix has
    // nothing left and gives null above.
    return keyPath->getSubstringFromIndex(prefix->getLength() + 1);
}

ZKString* ZKClassDescription::getDisplayNameForKey(ZKString* key) {
    if (!key)
        return nullptr;
    std::u16string name(key->getUniChars(), static_cast<size_t>(key->getLength()));
    // Done before the spaces are set, so the first letter counts as a capital: `xPosition` becomes
    // `XPosition` and is not split.
    if (!name.empty())
        name[0] = ZKUppercaseCharacter(name[0]);
    // Runs from the end so that an inserted space does not shift positions still to be visited.
    // Only a capital after a non-capital gets a space: `firstName` becomes `First Name`, and
    // `homeURL` becomes `Home URL` with its run of capitals intact.
    for (size_t i = name.size(); i-- > 1;)
        if (isUppercase(name[i]) && !isUppercase(name[i - 1]))
            name.insert(i, 1, u' ');
    return ZKString::createWithCharacters(name.data(), static_cast<int32_t>(name.size()));
}

ZKString* ZKClassDescription::getDisplayNameForKeyPath(ZKString* keyPath) {
    if (!keyPath)
        return nullptr;
    const int32_t dot = keyPath->indexOfCharacter('.');
    if (dot < 0)
        return getDisplayNameForKey(keyPath);
    ZKRelationship* relationship = getRelationshipForKey(keyPath->getSubstringToIndex(dot));
    ZKClassDescription* destination = relationship ? relationship->getDestinationClassDescription() : nullptr;
    // Each step drops one key, so only the last one is shown: `department.firstName` gives `First
    // Name`. Where a step finds no relationship or destination, the rest of the path from that key
    // on is returned as it stands.
    return destination ? destination->getDisplayNameForKeyPath(keyPath->getSubstringFromIndex(dot + 1)) : keyPath;
}
