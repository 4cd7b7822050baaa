#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

/// Stands for a missing object where none can be stored, as in a list. There is one; compare it by identity.
class ZKNull : public ZKObject {
    ZK_OBJECT(ZKNull, ZKObject)
public:
    static ZKNull* getNull();

    ZKString* getObjectDescription() override;
};
