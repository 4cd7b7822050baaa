/*
 * Makes named kinds of change and compares them. Kinds from createWithName() carry a unique mark
 * that isEqual() reads before it looks at names.
 */
#include "ZKFoundation/Model/ZKModelObjectChangeKind.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKModelObjectChangeKind);

ZKModelObjectChangeKind* ZKModelObjectChangeKind::createWithName(ZKString* name) {
    ZKRef<ZKModelObjectChangeKind> kind = ZKNew<ZKModelObjectChangeKind>();
    kind->setName(name);
    kind->_isUnique = true;
    return kind.detach();
}

void ZKModelObjectChangeKind::setName(ZKString* name) { _name = name; }

ZKString* ZKModelObjectChangeKind::getObjectDescription() {
    return _name ? ZKString::createWithFormat("ChangeKind: %@", _name) : Inherited::getObjectDescription();
}

bool ZKModelObjectChangeKind::isEqual(ZKObject* object) {
    if (object == this)
        return true;
    auto* other = ZKCast<ZKModelObjectChangeKind>(object);
    // Two unique kinds differ even when both are named "moved". If just one of them is unique,
    // equal names are enough, and a missing name matches nothing.
    if (!other || (_isUnique && other->_isUnique))
        return false;
    return _name && other->_name && _name->isEqual(other->_name);
}
