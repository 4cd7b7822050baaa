#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

/// Walks the objects that a collection held when the enumerator was made, whatever becomes of the collection.
class ZKEnumerator : public ZKObject {
    ZK_OBJECT(ZKEnumerator, ZKObject)
public:
    ZKEnumerator* initWithObjects(ZKObject* const* objects, int32_t count);
    /// Null once all objects were answered.
    ZKObject* getNextObject();

private:
    std::vector<ZKRef<ZKObject>> _objects;
    size_t _nextIndex = 0;
};
