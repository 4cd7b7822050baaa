/*
 * Describes a property's members to the runtime, archives its key and offers setters that can be
 * undone. Each of these registers a call to itself with the present value and then uses the plain
 * setter.
 */
#include "ZKFoundation/Model/ZKProperty.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

ZK_DESCRIBE(ZKProperty)
    .field<&ZKProperty::_key>("_key")
    .field<&ZKProperty::_isTransient>("_isTransient")
    .toOne<&ZKProperty::_ownerClassDescription>("_ownerClassDescription", "ZKClassDescription")
    .toMany<&ZKProperty::_potentialValues>("_potentialValues", "ZKObject")
    .method<&ZKProperty::setKey>("setKey")
    .method<&ZKProperty::getKey>("getKey")
    .method<&ZKProperty::setIsTransient>("setIsTransient")
    .method<&ZKProperty::isTransient>("isTransient")
    .unannouncedMethod<&ZKProperty::_editKey>("_editKey")
    .unannouncedMethod<&ZKProperty::_editIsTransient>("_editIsTransient");

void ZKProperty::_editKey(ZKString* key) {
    // Must come before setKey(), after which the field no longer holds the old key.
    registerUndo<&ZKProperty::_editKey>(_key);
    setKey(key);
}

void ZKProperty::_editIsTransient(bool isTransient) {
    registerUndo<&ZKProperty::_editIsTransient>(_isTransient);
    setIsTransient(isTransient);
}

void ZKProperty::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // Reads in the order encodeWithCoder() writes: first the inherited part, then the key.
    _key = coder->decodeObjectOfKind<ZKString>();
}

void ZKProperty::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_key);
}
