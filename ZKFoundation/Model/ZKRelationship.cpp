/*
 * Builds and copies relationships, finds their other end and changes them with undo. A
 * relationship knows its destination just by class name, so finding the description or the inverse
 * goes through the class description that owns it. The key doubles as the name to the destination,
 * which is why a rename has to reach the owner and, when edited with undo, the owner's class model
 * as well. The edit methods register the old value first and then change the field.
 */
#include "ZKFoundation/Model/ZKRelationship.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKClassModel.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

ZK_DESCRIBE(ZKRelationship)
    .field<&ZKRelationship::_nameToSource>("_nameToSource")
    .field<&ZKRelationship::_sourceClassname>("_sourceClassname")
    .field<&ZKRelationship::_destinationClassname>("_destinationClassname")
    .field<&ZKRelationship::_sourceCardinality>("_sourceCardinality")
    .field<&ZKRelationship::_destinationCardinality>("_destinationCardinality")
    .field<&ZKRelationship::_isSourceNavigable>("_isSourceNavigable")
    .field<&ZKRelationship::_isDestinationNavigable>("_isDestinationNavigable")
    .field<&ZKRelationship::_sourceOwnsDestination>("_sourceOwnsDestination")
    .field<&ZKRelationship::_destinationOwnsSource>("_destinationOwnsSource")
    .field<&ZKRelationship::_sourceRetainsDestination>("_sourceRetainsDestination")
    .field<&ZKRelationship::_isDestinationListOrdered>("_isDestinationListOrdered")
    .method<&ZKRelationship::getNameToSource>("getNameToSource")
    .method<&ZKRelationship::getSourceClassname>("getSourceClassname")
    .method<&ZKRelationship::getDestinationClassname>("getDestinationClassname")
    .method<&ZKRelationship::getNameToDestination>("getNameToDestination")
    .method<&ZKRelationship::setNameToSource>("setNameToSource")
    .method<&ZKRelationship::setSourceClassname>("setSourceClassname")
    .method<&ZKRelationship::setDestinationClassname>("setDestinationClassname")
    .method<&ZKRelationship::setNameToDestination>("setNameToDestination")
    .method<&ZKRelationship::setSourceCardinality>("setSourceCardinality")
    .method<&ZKRelationship::setDestinationCardinality>("setDestinationCardinality")
    .unannouncedMethod<&ZKRelationship::getDestinationClassDescription>("getDestinationClassDescription")
    .unannouncedMethod<&ZKRelationship::getPossibleInverseRelationshipKeys>("getPossibleInverseRelationshipKeys")
    .unannouncedMethod<&ZKRelationship::_editNameToSource>("_editNameToSource")
    .unannouncedMethod<&ZKRelationship::_editSourceClassname>("_editSourceClassname")
    .unannouncedMethod<&ZKRelationship::_editNameToDestination>("_editNameToDestination")
    .unannouncedMethod<&ZKRelationship::_editDestinationClassname>("_editDestinationClassname")
    .unannouncedMethod<&ZKRelationship::_editSourceCardinality>("_editSourceCardinality")
    .unannouncedMethod<&ZKRelationship::_editDestinationCardinality>("_editDestinationCardinality")
    .unannouncedMethod<&ZKRelationship::_editSourceOwnsDestination>("_editSourceOwnsDestination")
    .unannouncedMethod<&ZKRelationship::_editSourceRetainsDestination>("_editSourceRetainsDestination")
    .unannouncedMethod<&ZKRelationship::_editIsDestinationListOrdered>("_editIsDestinationListOrdered");

namespace {

// Shared by both factories, which differ in the maximum alone. The source classname and the owner
// stay unset, so the inverse cannot be found until a class description takes the relationship
// over.
ZKRelationship* createRelationship(ZKString* key, ZKString* destinationClassname, int32_t maximum) {
    ZKRef<ZKRelationship> relationship = ZKNew<ZKRelationship>();
    relationship->setKey(key);
    relationship->setDestinationClassname(destinationClassname);
    // The minimum of 0 lets the destination be absent. With a maximum of 1, isToMany() answers
    // false, as it tests for more than 1.
    relationship->setDestinationCardinality({0, maximum});
    // The caller gets an autoreleased object and must retain it to keep it.
    return relationship.autorelease();
}

} // namespace

ZKRelationship* ZKRelationship::createToOneRelationship(ZKString* key, ZKString* destinationClassname) {
    return createRelationship(key, destinationClassname, 1);
}

ZKRelationship* ZKRelationship::createToManyRelationship(ZKString* key, ZKString* destinationClassname) {
    return createRelationship(key, destinationClassname, ZKCardinality::many);
}

ZKRelationship* ZKRelationship::createWithRelationship(ZKRelationship* relationship) {
    ZKRef<ZKRelationship> copy = ZKNew<ZKRelationship>();
    // Goes through setKey() because the key is private to ZKProperty. The owner is left out on
    // purpose of the copy's independence: setNameToDestination() on the copy then clears nobody's
    // cache.
    copy->setKey(relationship->getKey());
    copy->_nameToSource = relationship->_nameToSource;
    copy->_destinationClassname = relationship->_destinationClassname;
    copy->_destinationCardinality = relationship->_destinationCardinality;
    copy->_sourceClassname = relationship->_sourceClassname;
    copy->_sourceCardinality = relationship->_sourceCardinality;
    copy->_isSourceNavigable = relationship->_isSourceNavigable;
    copy->_isDestinationNavigable = relationship->_isDestinationNavigable;
    copy->_sourceOwnsDestination = relationship->_sourceOwnsDestination;
    copy->_destinationOwnsSource = relationship->_destinationOwnsSource;
    copy->_sourceRetainsDestination = relationship->_sourceRetainsDestination;
    return copy.autorelease();
}

// Use this rather than setKey() to rename a relationship that has an owner. setKey() changes the
// key alone and leaves the owner's relationship cache as it was.
void ZKRelationship::setNameToDestination(ZKString* name) {
    setKey(name);
    if (getOwnerClassDescription())
        getOwnerClassDescription()->clearRelationshipCache();
}

// -- The other end

ZKClassDescription* ZKRelationship::getDestinationClassDescription() {
    ZKClassDescription* owner = getOwnerClassDescription();
    // The owner does the lookup, since the relationship itself holds no more than the
    // destination's classname.
    return owner ? owner->getDestinationClassDescriptionOfRelationship(this) : nullptr;
}

ZKList* ZKRelationship::getPossibleInverseRelationshipKeys() {
    ZKRef<ZKList> keys = ZKNew<ZKList>();
    // Without an owner or a known destination the answer is an empty list, not null, so callers
    // can loop over it directly.
    if (ZKClassDescription* destination = getDestinationClassDescription()) {
        // Asks the destination for what leads to the owner's class. The owner cannot be null here,
        // because getDestinationClassDescription() answers null without one.
        ZKList* inverses = destination->getRelationshipsToClassDescription(getOwnerClassDescription());
        for (ZKRelationship* inverse : ZKEach<ZKRelationship>(inverses))
            keys->addObject(inverse->getKey());
    }
    return keys.autorelease();
}

ZKRelationship* ZKRelationship::getInverseRelationship() {
    ZKClassDescription* owner = getOwnerClassDescription();
    // The owner searches by key, not by this object, so the key has to be the one under which the
    // owner lists the relationship.
    return owner ? owner->getInverseRelationshipForKey(getKey()) : nullptr;
}

ZKString* ZKRelationship::getInverseRelationshipKey() {
    ZKRelationship* inverse = getInverseRelationship();
    return inverse ? inverse->getKey() : nullptr;
}

// -- Undoable setters

void ZKRelationship::_editNameToSource(ZKString* name) {
    // The registered call is this same method with the old name. When undo invokes it, it
    // registers the name it replaces, and that is how redo comes about.
    registerUndo<&ZKRelationship::_editNameToSource>(_nameToSource);
    setNameToSource(name);
}

void ZKRelationship::_editSourceClassname(ZKString* classname) {
    registerUndo<&ZKRelationship::_editSourceClassname>(_sourceClassname);
    setSourceClassname(classname);
}

void ZKRelationship::_editNameToDestination(ZKString* name) {
    // Taken before the rename, because getKey() answers the new name afterwards and the class
    // model needs both. Renaming "notes" to "events" reports "notes" as old and "events" as new.
    ZKString* oldName = getKey() ? ZKString::createWithString(getKey()) : nullptr;
    // Undo comes back through this method, so the class model hears of the way back too, with the
    // two names swapped.
    registerUndo<&ZKRelationship::_editNameToDestination>(getKey());
    setNameToDestination(name);
    ZKClassDescription* owner = getOwnerClassDescription();
    // A relationship without an owner, or whose owner belongs to no class model, is renamed
    // without telling anyone.
    if (owner && owner->getClassModel())
        owner->getClassModel()->relationshipNameDidEdit(this, oldName, name);
}

void ZKRelationship::_editDestinationClassname(ZKString* classname) {
    registerUndo<&ZKRelationship::_editDestinationClassname>(_destinationClassname);
    setDestinationClassname(classname);
}

void ZKRelationship::_editSourceCardinality(ZKCardinality cardinality) {
    registerUndo<&ZKRelationship::_editSourceCardinality>(_sourceCardinality);
    setSourceCardinality(cardinality);
}

void ZKRelationship::_editDestinationCardinality(ZKCardinality cardinality) {
    // Cardinality is registered as a whole, so undo brings back minimum and maximum together.
    // Going from {0, 1} to {1, 1} registers {0, 1}.
    registerUndo<&ZKRelationship::_editDestinationCardinality>(_destinationCardinality);
    setDestinationCardinality(cardinality);
}

void ZKRelationship::_editSourceOwnsDestination(bool owns) {
    registerUndo<&ZKRelationship::_editSourceOwnsDestination>(_sourceOwnsDestination);
    setSourceOwnsDestination(owns);
}

void ZKRelationship::_editSourceRetainsDestination(bool retains) {
    registerUndo<&ZKRelationship::_editSourceRetainsDestination>(_sourceRetainsDestination);
    setSourceRetainsDestination(retains);
}

void ZKRelationship::_editIsDestinationListOrdered(bool isOrdered) {
    registerUndo<&ZKRelationship::_editIsDestinationListOrdered>(_isDestinationListOrdered);
    // Written directly, as the class has no plain setter for this flag.
    _isDestinationListOrdered = isOrdered;
}
