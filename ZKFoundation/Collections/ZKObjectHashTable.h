#pragma once

#include "ZKFoundation/Collections/ZKHashTable.h"
#include "ZKFoundation/Collections/ZKList.h"

/// Objects that are only added and asked for, such as those that a walk through a graph has met.
class ZKObjectHashTable : public ZKHashTable {
    ZK_OBJECT(ZKObjectHashTable, ZKHashTable)
public:
    /// The objects up to the first null, found by equality.
    template <class... Objects>
    static ZKObjectHashTable* createWithObjects(const Objects&... objects) {
        return createWithList(ZKList::createWithObjects(objects...));
    }
    /// By identity an object is found itself; otherwise any equal one is.
    ZKObjectHashTable* initWithSizeAndIdentity(uint32_t size, bool identity);
    void setDoesNotRetainObjects() { ZKHashTableSetFreeFunction(getTable(), nullptr); }

    /// Adds the object, also a second time.
    void addObject(ZKObject* object);
    bool containsObject(ZKObject* object) override;

private:
    static ZKObjectHashTable* createWithList(ZKList* objects);
};
