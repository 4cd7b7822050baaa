#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Says what changed in a model object. Each model class makes one for each kind of change and keeps it for good.
class ZKModelObjectChangeKind : public ZKObject {
    ZK_OBJECT(ZKModelObjectChangeKind, ZKObject)
public:
    /// The answer belongs to the caller. It equals no other kind made here, not even one of the same name.
    static ZKModelObjectChangeKind* createWithName(ZKString* name);

    void setName(ZKString* name);

    ZKString* getObjectDescription() override;
    bool isEqual(ZKObject* object) override;

private:
    ZKRef<ZKString> _name;
    bool _isUnique = false;
};
