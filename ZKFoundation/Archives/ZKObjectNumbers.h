#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

/// Numbers for objects, found by the object's identity. Holds no references.
class ZKObjectNumbers {
public:
    ZKObjectNumbers() : _slots(initialSlotCount) {}

    /// The object's number, or null for an object without one.
    int32_t* find(const ZKObject* object) {
        Slot& slot = getSlot(object);
        return slot.object ? &slot.number : nullptr;
    }
    /// False when the object has a number already.
    bool add(const ZKObject* object, int32_t number) { return findOrAdd(object, number).second; }
    /// The object's number, and whether it is the new one.
    std::pair<int32_t, bool> findOrAdd(const ZKObject* object, int32_t newNumber) {
        if (2 * (_count + 1) > _slots.size())
            grow();
        Slot& slot = getSlot(object);
        if (slot.object)
            return {slot.number, false};
        slot = {object, newNumber};
        ++_count;
        return {newNumber, true};
    }

private:
    struct Slot {
        const ZKObject* object = nullptr;
        int32_t number = 0;
    };
    static constexpr size_t initialSlotCount = 64; // a power of two, as every later size

    Slot& getSlot(const ZKObject* object) {
        const size_t mask = _slots.size() - 1;
        // Neighbouring objects differ in their middle bits only.
        size_t index = (reinterpret_cast<uintptr_t>(object) * 0x9E3779B97F4A7C15u) >> 20 & mask;
        while (_slots[index].object && _slots[index].object != object)
            index = (index + 1) & mask;
        return _slots[index];
    }
    void grow() {
        std::vector<Slot> old(_slots.size() * 2);
        old.swap(_slots);
        for (const Slot& slot : old)
            if (slot.object)
                getSlot(slot.object) = slot;
    }

    std::vector<Slot> _slots;
    size_t _count = 0;
};
