#pragma once

#include "ZKFoundation/Collections/ZKDictionary.h"

/// Finds the place of a key in a dictionary by its hash.
///
/// A table of places with open addressing. Keys with the same hash are met in the order in which they came.
class ZKDictionary::HashIndex {
public:
    HashIndex() : _slots(smallestSize) {}

    /// The first place with this hash that `matches(place)` accepts, or -1.
    template <class Matches>
    int32_t find(uint32_t hash, Matches matches) const {
        for (size_t slot = getHome(hash); _slots[slot].place != free; slot = getNext(slot))
            if (_slots[slot].hash == hash && matches(_slots[slot].place))
                return _slots[slot].place;
        return -1;
    }

    /// The new key stands behind all others.
    void add(uint32_t hash);
    /// Later keys move up by one.
    void remove(int32_t place);

private:
    static constexpr int32_t free = -1;
    static constexpr size_t smallestSize = 16;

    struct Slot {
        uint32_t hash = 0;
        int32_t place = free;
    };

    // The size is a power of two. The multiplication spreads hashes, such as addresses, that differ in few bits.
    size_t getHome(uint32_t hash) const { return (hash * uint64_t{0x9E3779B97F4A7C15} >> 32) & (_slots.size() - 1); }
    size_t getNext(size_t slot) const { return (slot + 1) & (_slots.size() - 1); }
    size_t getDistance(size_t from, size_t to) const { return (to - from) & (_slots.size() - 1); }

    void insert(uint32_t hash, int32_t place);
    void grow();
    void closeGap(size_t gap);

    std::vector<Slot> _slots;
    int32_t _count = 0;
};
