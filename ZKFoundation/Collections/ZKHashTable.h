#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

/// Plain pointers that are found by a hash. Entries come one by one and leave all at once.
///
/// What a hash is and which entries are equal is up to the functions; until they are set, entries are told apart by
/// their address.
struct ZKHashTableRecord {
    using HashFunction = uint32_t (*)(const void* entry);
    using EqualFunction = bool (*)(const void* entry, const void* key);
    using FreeFunction = void (*)(void* entry);

    explicit ZKHashTableRecord(uint32_t size = 0);

    HashFunction hash;
    EqualFunction isEqual;
    FreeFunction free = nullptr;
    uint32_t count = 0;
    /// Open addressing; one slot at least is free.
    std::vector<void*> slots;
};

/// A size of 0 gives 23 slots.
ZKHashTableRecord* ZKHashTableCreate(uint32_t size);
/// Clears the table first.
void ZKHashTableDestroy(ZKHashTableRecord* table);

// Set before the first entry comes.
void ZKHashTableSetHashFunction(ZKHashTableRecord* table, ZKHashTableRecord::HashFunction function);
void ZKHashTableSetEqualFunction(ZKHashTableRecord* table, ZKHashTableRecord::EqualFunction function);
/// Called with every entry that leaves.
void ZKHashTableSetFreeFunction(ZKHashTableRecord* table, ZKHashTableRecord::FreeFunction function);

/// Adds the entry, also beside an equal one.
void ZKHashTableInsert(ZKHashTableRecord* table, void* entry);
/// The first entry that came of those equal to the key, or null.
void* ZKHashTableLookup(const ZKHashTableRecord* table, const void* key);
uint32_t ZKHashTableGetCount(const ZKHashTableRecord* table);
/// Null for a free slot.
void* ZKHashTableGetSlot(const ZKHashTableRecord* table, uint32_t index);
void ZKHashTableClear(ZKHashTableRecord* table);

/// A hash table as an object.
class ZKHashTable : public ZKObject {
    ZK_OBJECT(ZKHashTable, ZKObject)
public:
    virtual ZKHashTable* initWithSize(uint32_t size);
    ZKHashTableRecord* getTable() { return &_table; }

    void releaseObjects() override;

private:
    ZKHashTableRecord _table;
};
