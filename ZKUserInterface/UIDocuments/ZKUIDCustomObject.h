#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

/// Stands in a UI document for an object of a class that the designer doesn't know.
class ZKUIDCustomObject : public ZKObject {
    ZK_OBJECT(ZKUIDCustomObject, ZKObject)
};
