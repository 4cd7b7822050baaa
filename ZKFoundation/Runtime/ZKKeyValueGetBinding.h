#pragma once

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

/// Remembers for a class how `getValueForKey` reads one key. The first successful read makes the binding.
class ZKKeyValueGetBinding : public ZKObject {
    ZK_OBJECT(ZKKeyValueGetBinding, ZKObject)
public:
    virtual ZKObject* getValueForObject(ZKObject* object);
};

/// Reads the key through a getter.
class ZKMethodInvocationKeyValueGetBinding : public ZKKeyValueGetBinding {
    ZK_OBJECT(ZKMethodInvocationKeyValueGetBinding, ZKKeyValueGetBinding)
public:
    /// The invocation says which getter; it loses its target.
    void setInvocation(ZKMethodInvocation* invocation);

    ZKObject* getValueForObject(ZKObject* object) override;

private:
    ZKRef<ZKMethodInvocation> _invocation;
};

/// Reads the key in the field where the object stores it.
class ZKDirectAccessKeyValueGetBinding : public ZKKeyValueGetBinding {
    ZK_OBJECT(ZKDirectAccessKeyValueGetBinding, ZKKeyValueGetBinding)
public:
    void setStoredField(const ZKInstanceVariable& variable, ZKAttribute* attribute, ZKRelationship* relationship);

    ZKObject* getValueForObject(ZKObject* object) override;

private:
    ZKInstanceVariable _variable;
    ZKRef<ZKAttribute> _attribute;
    ZKRef<ZKRelationship> _relationship;
};
