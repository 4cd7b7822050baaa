#include "ZKUserInterface/UIDocuments/ZKUIDObjectConnection.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKUIDObjectConnection)
    .toOne<&ZKUIDObjectConnection::_object>("_object", "ZKObject")
    .toOne<&ZKUIDObjectConnection::_target>("_target", "ZKObject")
    .field<&ZKUIDObjectConnection::_propertyName>("_propertyName")
    .field<&ZKUIDObjectConnection::_ownsTarget>("_ownsTarget")
    .field<&ZKUIDObjectConnection::_needsToBeEstablished>("_needsToBeEstablished");

void ZKUIDObjectConnection::initWithObject(ZKObject* object, ZKString* propertyName, ZKObject* target, bool ownsTarget,
                                           bool needsToBeEstablished) {
    _object = object;
    _propertyName = propertyName;
    _target = target;
    _ownsTarget = ownsTarget;
    _needsToBeEstablished = needsToBeEstablished;
}

void ZKUIDObjectConnection::establishConnection() {
    if (_object && _propertyName)
        _object->setValueForKey(_target, _propertyName);
}

void ZKUIDObjectConnection::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_object);
    coder->encodeObject(_propertyName);
    coder->encodeObject(_target);
    coder->encodeBool(_ownsTarget);
    coder->encodeBool(_needsToBeEstablished);
}

void ZKUIDObjectConnection::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _object = coder->decodeObject();
    _propertyName = coder->decodeObjectOfKind<ZKString>();
    _target = coder->decodeObject();
    _ownsTarget = coder->decodeBool();
    _needsToBeEstablished = coder->decodeBool();
}
