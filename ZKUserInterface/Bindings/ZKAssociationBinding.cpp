/*
 * Holds the aspect, key and display group of one binding, and finds out lazily whether the key is
 * a plain property of the group's class. That answer is kept in _keyKind until bind() sets new
 * values.
 */
#include "ZKUserInterface/Bindings/ZKAssociationBinding.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(ZKAssociationBinding)
    .field<&ZKAssociationBinding::_key>("_key")
    .field<&ZKAssociationBinding::_aspect>("_aspect")
    .toOne<&ZKAssociationBinding::_displayGroup>("_displayGroup", "ZKDisplayGroup");

void ZKAssociationBinding::bind(ZKString* aspect, ZKString* key, ZKDisplayGroup* displayGroup) {
    _aspect = aspect;
    _key = key;
    _displayGroup = displayGroup;
    // The kind depends on both key and group, so the old answer no longer holds.
    _keyKind = KeyKind::Unknown;
}

void ZKAssociationBinding::unbind() { bind(nullptr, nullptr, nullptr); }

bool ZKAssociationBinding::isSimple() {
    // Unknown is looked up again at each call, so a group that gets its object class later still
    // gets a proper answer.
    if (_keyKind == KeyKind::Unknown)
        _keyKind = findKeyKind();
    return _keyKind == KeyKind::Property;
}

ZKAssociationBinding::KeyKind ZKAssociationBinding::findKeyKind() {
    if (!_displayGroup || !_key)
        return KeyKind::Unknown;
    // "piece.title" is a key path by its dot alone. "title" is a Property only if the class
    // declares it, otherwise it is treated as a key path.
    if (_key->containsCharacter('.'))
        return KeyKind::KeyPath;
    ZKClassDescription* objectClass = _displayGroup->getObjectClassDescription();
    if (!objectClass)
        return KeyKind::Unknown;
    return objectClass->getPropertyForKey(_key) ? KeyKind::Property : KeyKind::KeyPath;
}

ZKString* ZKAssociationBinding::getObjectDescription() {
    ZKClassDescription* objectClass = _displayGroup ? _displayGroup->getObjectClassDescription() : nullptr;
    return ZKString::createWithFormat("ZKAssociationBinding: %@: %@::%@", _aspect.get(),
                                      objectClass ? objectClass->getClassname() : nullptr, _key.get());
}

void ZKAssociationBinding::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // Key, aspect, group: the order has to match encodeWithCoder().
    _key = coder->decodeObjectOfKind<ZKString>();
    _aspect = coder->decodeObjectOfKind<ZKString>();
    _displayGroup = coder->decodeObjectOfKind<ZKDisplayGroup>();
}

void ZKAssociationBinding::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_key);
    coder->encodeObject(_aspect);
    coder->encodeObjectReference(_displayGroup);
}
