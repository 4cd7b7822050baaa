/*
 * Lets a hash table of plain pointers hold objects, by handing hashing, comparison and release of
 * its entries to the objects themselves. The initializer installs these functions, so it has to
 * run before the first object is added. With identity it leaves the hash and equality functions
 * that initWithSize has set up.
 */
#include "ZKFoundation/Collections/ZKObjectHashTable.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKObjectHashTable);

namespace {

ZKObject* objectOf(const void* entry) { return static_cast<ZKObject*>(const_cast<void*>(entry)); }

uint32_t hashOf(const void* entry) { return objectOf(entry)->getHash(); }

bool areEqual(const void* entry, const void* key) { return objectOf(entry)->isEqual(objectOf(key)); }

void releaseEntry(void* entry) { objectOf(entry)->release(); }

} // namespace

ZKObjectHashTable* ZKObjectHashTable::createWithList(ZKList* objects) {
    ZKObjectHashTable* table = ZKNew<ZKObjectHashTable>().autorelease()->initWithSizeAndIdentity(8, false);
    for (ZKObject* object : *objects)
        table->addObject(object);
    return table;
}

ZKObjectHashTable* ZKObjectHashTable::initWithSizeAndIdentity(uint32_t size, bool identity) {
    initWithSize(size);
    ZKHashTableSetFreeFunction(getTable(), releaseEntry);
    if (identity)
        return this;
    ZKHashTableSetHashFunction(getTable(), hashOf);
    ZKHashTableSetEqualFunction(getTable(), areEqual);
    return this;
}

// The free function also tells whether the table owns its entries. Once setDoesNotRetainObjects
// has cleared it, no retain is made that releaseEntry would have to balance.
void ZKObjectHashTable::addObject(ZKObject* object) {
    ZKHashTableInsert(getTable(), object);
    if (getTable()->free)
        object->retain();
}

bool ZKObjectHashTable::containsObject(ZKObject* object) { return object && ZKHashTableLookup(getTable(), object); }
