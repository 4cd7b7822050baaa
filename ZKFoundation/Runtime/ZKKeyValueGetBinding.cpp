#include "ZKFoundation/Runtime/ZKKeyValueGetBinding.h"

#include "ZKFoundation/Model/ZKAttribute.h"
#include "ZKFoundation/Model/ZKRelationship.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(ZKKeyValueGetBinding);
ZK_DESCRIBE(ZKMethodInvocationKeyValueGetBinding);
ZK_DESCRIBE(ZKDirectAccessKeyValueGetBinding);

ZKObject* ZKKeyValueGetBinding::getValueForObject(ZKObject* object) { ZKNotImplemented(); }

void ZKMethodInvocationKeyValueGetBinding::setInvocation(ZKMethodInvocation* invocation) {
    _invocation = invocation;
    if (_invocation)
        _invocation->setTarget(nullptr);
}

ZKObject* ZKMethodInvocationKeyValueGetBinding::getValueForObject(ZKObject* object) {
    // The invocation itself stays as it is: a getter may read the same key of another object, on any thread.
    ZKMethodArguments arguments = _invocation->getArguments();
    object->performSelector(_invocation->getMethodName(), arguments);
    // What the getter answered may go with the next change of the object, before the caller has used it.
    return ZKRef<ZKObject>(arguments[0].toObject()).autorelease();
}

void ZKDirectAccessKeyValueGetBinding::setStoredField(const ZKInstanceVariable& variable, ZKAttribute* attribute,
                                                      ZKRelationship* relationship) {
    _variable = variable;
    _attribute = attribute;
    _relationship = relationship;
}

ZKObject* ZKDirectAccessKeyValueGetBinding::getValueForObject(ZKObject* object) {
    return object->_getStoredValue(&_variable, _attribute, _relationship);
}
