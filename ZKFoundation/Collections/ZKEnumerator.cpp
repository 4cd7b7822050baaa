/*
 * Copies the given pointers into references of its own, so that later changes to the collection do
 * not alter the walk.
 */
#include "ZKFoundation/Collections/ZKEnumerator.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKEnumerator);

ZKEnumerator* ZKEnumerator::initWithObjects(ZKObject* const* objects, int32_t count) {
    _objects.assign(objects, objects + count);
    _nextIndex = 0;
    return this;
}

ZKObject* ZKEnumerator::getNextObject() {
    return _nextIndex < _objects.size() ? _objects[_nextIndex++].get() : nullptr;
}
