#include "ZKFoundation/Collections/ZKDictionaryHashIndex.h"

void ZKDictionary::HashIndex::add(uint32_t hash) {
    // At most half of the slots are taken: searches stay short and always meet a free one.
    if (2 * static_cast<size_t>(_count + 1) > _slots.size())
        grow();
    insert(hash, _count++);
}

void ZKDictionary::HashIndex::insert(uint32_t hash, int32_t place) {
    size_t slot = getHome(hash);
    while (_slots[slot].place != free)
        slot = getNext(slot);
    _slots[slot] = {hash, place};
}

void ZKDictionary::HashIndex::grow() {
    std::vector<uint32_t> hashes(static_cast<size_t>(_count));
    for (const Slot& slot : _slots)
        if (slot.place != free)
            hashes[static_cast<size_t>(slot.place)] = slot.hash;
    _slots.assign(2 * _slots.size(), Slot());
    for (int32_t place = 0; place < _count; ++place)
        insert(hashes[static_cast<size_t>(place)], place);
}

void ZKDictionary::HashIndex::remove(int32_t place) {
    size_t gap = 0;
    for (size_t slot = 0; slot < _slots.size(); ++slot) {
        if (_slots[slot].place == place)
            gap = slot;
        else if (_slots[slot].place > place)
            --_slots[slot].place;
    }
    closeGap(gap);
    --_count;
}

void ZKDictionary::HashIndex::closeGap(size_t gap) {
    for (size_t slot = getNext(gap); _slots[slot].place != free; slot = getNext(slot)) {
        // A key may fill the gap unless it would then stand before its home, where no search finds it.
        size_t home = getHome(_slots[slot].hash);
        if (getDistance(home, slot) < getDistance(gap, slot))
            continue;
        _slots[gap] = _slots[slot];
        gap = slot;
    }
    _slots[gap] = Slot();
}
