/*
 * Keeps plain pointers in one array of slots, by open addressing with steps of one. An insert
 * first asks whether the table has to grow, then walks from the entry's home slot to the first
 * free one; a lookup takes the same walk and stops at a match or at a free slot. Both need a hash
 * function that gives the same number for an entry and for a key equal to it. Single entries
 * cannot be removed, so no walk has to deal with a gap.
 */
#include "ZKFoundation/Collections/ZKHashTable.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>
#include <iterator>

ZK_DESCRIBE(ZKHashTable);

namespace {

// Primes, so that hashes which share factors still spread over all slots.
constexpr uint32_t ZKHashTablePrimes[] = {
    23,      53,       101,      251,      509,       1021,      2039,      4093,       8191,
    16381,   32749,    65521,    131071,   262139,    524287,    1048573,   2097143,    4194301,
    8388593, 16777213, 33554393, 67108859, 134217689, 268435399, 536870909, 1073741789,
};

// Where pointers have 64 bits, the upper half is dropped: entries that differ only there merely
// share a home slot.
uint32_t addressOf(const void* entry) { return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(entry)); }

bool isSameAddress(const void* entry, const void* key) { return entry == key; }

size_t getHome(const ZKHashTableRecord& table, const void* key) { return table.hash(key) % table.slots.size(); }

size_t getNext(const ZKHashTableRecord& table, size_t slot) { return slot + 1 == table.slots.size() ? 0 : slot + 1; }

void place(ZKHashTableRecord& table, void* entry) {
    size_t slot = getHome(table, entry);
    while (table.slots[slot])
        slot = getNext(table, slot);
    table.slots[slot] = entry;
}

// With 23 slots, the 12th entry makes the table grow only if its home slot is taken, since 2 * 12
// > 23; the 23rd does so in any case.
bool needsToGrow(const ZKHashTableRecord& table, const void* entry) {
    const size_t size = table.slots.size();
    const size_t newCount = size_t{table.count} + 1;
    // A search ends at a free slot: there must always be one.
    if (newCount == size)
        return true;
    bool collides = table.slots[getHome(table, entry)] != nullptr;
    return collides && 2 * newCount > size;
}

void grow(ZKHashTableRecord& table) {
    // The first prime above the present size: 23 slots become 53, and a table made with 100 slots
    // gets 101.
    auto size = std::upper_bound(std::begin(ZKHashTablePrimes), std::end(ZKHashTablePrimes), table.slots.size());
    if (size == std::end(ZKHashTablePrimes))
        ZKRaiseException("ZKInternalInconsistencyException", "Hash table is full.");
    std::vector<void*> entries(*size);
    // Each home depends on the number of slots, so the old entries are set aside and placed anew.
    // The count stays the same.
    entries.swap(table.slots);
    for (void* entry : entries)
        if (entry)
            place(table, entry);
}

} // namespace

ZKHashTableRecord::ZKHashTableRecord(uint32_t size)
    : hash(addressOf), isEqual(isSameAddress), slots(size ? size : ZKHashTablePrimes[0]) {}

ZKHashTableRecord* ZKHashTableCreate(uint32_t size) { return new ZKHashTableRecord(size); }

void ZKHashTableDestroy(ZKHashTableRecord* table) {
    ZKHashTableClear(table);
    delete table;
}

void ZKHashTableSetHashFunction(ZKHashTableRecord* table, ZKHashTableRecord::HashFunction function) {
    table->hash = function;
}

void ZKHashTableSetEqualFunction(ZKHashTableRecord* table, ZKHashTableRecord::EqualFunction function) {
    table->isEqual = function;
}

void ZKHashTableSetFreeFunction(ZKHashTableRecord* table, ZKHashTableRecord::FreeFunction function) {
    table->free = function;
}

void ZKHashTableInsert(ZKHashTableRecord* table, void* entry) {
    // Null marks a free slot and so cannot be an entry.
    ZKAssert(entry);
    if (needsToGrow(*table, entry))
        grow(*table);
    place(*table, entry);
    ++table->count;
}

void* ZKHashTableLookup(const ZKHashTableRecord* table, const void* key) {
    for (size_t slot = getHome(*table, key); table->slots[slot]; slot = getNext(*table, slot))
        if (table->isEqual(table->slots[slot], key))
            return table->slots[slot];
    return nullptr;
}

uint32_t ZKHashTableGetCount(const ZKHashTableRecord* table) { return table->count; }

void* ZKHashTableGetSlot(const ZKHashTableRecord* table, uint32_t index) {
    if (index < table->slots.size())
        return table->slots[index];
    ZKError("ZKHashTableGetSlot(): Index %u out of range.", index);
    return nullptr;
}

void ZKHashTableClear(ZKHashTableRecord* table) {
    // The table is empty before the first entry goes, for its end may come back here.
    std::vector<void*> entries(table->slots.size());
    entries.swap(table->slots);
    table->count = 0;
    if (!table->free)
        return;
    for (void* entry : entries)
        if (entry)
            table->free(entry);
}

ZKHashTable* ZKHashTable::initWithSize(uint32_t size) {
    // Replaces the functions together with the slots, and does not call the free function for what
    // was there: set the functions after this call.
    _table = ZKHashTableRecord(size);
    return this;
}

void ZKHashTable::releaseObjects() {
    ZKHashTableClear(&_table);
    Inherited::releaseObjects();
}
