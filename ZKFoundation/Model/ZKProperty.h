#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Text/ZKString.h"

/// What a class says about one of its keys. An attribute is a value, a relationship the way to other objects.
class ZKProperty : public ZKObject {
    ZK_OBJECT(ZKProperty, ZKObject)
public:
    ZKString* getKey() const { return _key; }
    void setKey(ZKString* key) { _key = key; }
    /// Archives leave a transient property out.
    bool isTransient() const { return _isTransient; }
    void setIsTransient(bool isTransient) { _isTransient = isTransient; }
    /// The class description that lists this property, or null. It owns the property, not the other way round.
    ZKClassDescription* getOwnerClassDescription() const { return _ownerClassDescription; }
    void setOwnerClassDescription(ZKClassDescription* owner) { _ownerClassDescription = owner; }
    ZKObject* getPotentialValues() const { return _potentialValues; }

    // -- Undoable setters

    void _editKey(ZKString* key);
    void _editIsTransient(bool isTransient);

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKString> _key;
    bool _isTransient = false;
    ZKClassDescription* _ownerClassDescription = nullptr;
    ZKRef<ZKObject> _potentialValues;
};
