#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

/// Plain pointers, found by a hash that the owner defines. Entries come one by one and leave all at once.
struct ZKHashTableRecord;

using ZKHashFunction = uint32_t (*)(const void* entry);
using ZKHashEqualFunction = bool (*)(const void* entry, const void* key);
using ZKHashFreeFunction = void (*)(void* entry);

/// With a size of 0 the table has 23 slots. Entries are told apart by their address until the functions are set.
ZKHashTableRecord* ZKHashTableCreate(uint32_t size);
/// Frees the entries and the table.
void ZKHashTableDestroy(ZKHashTableRecord* table);
// Set before the first entry comes.
void ZKHashTableSetHashFunction(ZKHashTableRecord* table, ZKHashFunction function);
void ZKHashTableSetEqualFunction(ZKHashTableRecord* table, ZKHashEqualFunction function);
void ZKHashTableSetFreeFunction(ZKHashTableRecord* table, ZKHashFreeFunction function);

/// Adds the entry, also beside an equal one.
void ZKHashTableInsert(ZKHashTableRecord* table, void* entry);
/// The first entry that came and is equal to the key, or null.
void* ZKHashTableLookup(const ZKHashTableRecord* table, const void* key);
uint32_t ZKHashTableGetCount(const ZKHashTableRecord* table);
/// For walking all slots; null for an empty one.
void* ZKHashTableGetSlot(const ZKHashTableRecord* table, uint32_t index);
uint32_t ZKHashTableGetSize(const ZKHashTableRecord* table);
void ZKHashTableClear(ZKHashTableRecord* table);

/// A hash table as an object.
class ZKHashTable : public ZKObject {
    ZK_OBJECT(ZKHashTable, ZKObject)
public:
    ~ZKHashTable() noexcept(false) override;

    virtual ZKHashTable* initWithSize(uint32_t size);
    ZKHashTableRecord* getTable() const { return _table; }

private:
    ZKHashTableRecord* _table = nullptr;
};
