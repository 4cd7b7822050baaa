#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

/// Stands for a missing object where none can be stored, as in a list. There is one, also after reading an archive;
/// compare it by identity.
class ZKNull : public ZKObject {
    ZK_OBJECT(ZKNull, ZKObject)
public:
    static ZKNull* getNull();

    ZKString* getObjectDescription() override;
};
