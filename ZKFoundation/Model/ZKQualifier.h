#pragma once

#include "ZKFoundation/Collections/ZKList.h"

/// Chooses objects, as a condition that can be kept and archived. This one accepts all of them; subclasses say which.
class ZKQualifier : public ZKObject, public ZKObjectFilter {
    ZK_OBJECT(ZKQualifier, ZKObject)
public:
    bool acceptsAll() override { return true; }
    bool accepts(ZKObject* object) override { return true; }
};
