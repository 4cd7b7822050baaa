/*
 * Keeps entries by number in _items and indexes the live ones in _places, sorted by folder, name
 * and number. Each change updates both and raises the version, by which paths notice outdated
 * numbers.
 */
#include "ZKFoundation/Files/ZKFileArchiveTable.h"

void ZKFileArchiveTable::clear() {
    _places.clear();
    _items.clear();
    ++_version;
}

uint32_t ZKFileArchiveTable::add(const ZKFileArchiveEntry& entry, std::u16string_view name) {
    _items.emplace_back();
    replace(getCount(), entry, name);
    return getCount();
}

void ZKFileArchiveTable::replace(uint32_t number, const ZKFileArchiveEntry& entry, std::u16string_view name) {
    // Must come before the item is overwritten, because the place is computed from its old folder
    // and name. For an entry that was not live it removes nothing.
    _places.erase(getPlace(number));
    _items[number - 1] = {entry, std::u16string(name)};
    if (entry.isLive())
        _places.insert(getPlace(number));
    ++_version;
}

void ZKFileArchiveTable::removeLast() {
    _places.erase(getPlace(getCount()));
    _items.pop_back();
    ++_version;
}

std::vector<uint32_t> ZKFileArchiveTable::getChildren(uint32_t parent) const {
    std::vector<uint32_t> children;
    for (uint32_t number = 1; number <= getCount(); ++number)
        if (getEntry(number).parent == parent && getEntry(number).isLive())
            children.push_back(number);
    return children;
}

// A folder that was deleted ends the way up: what is left in it can no longer be reached.
std::optional<int32_t> ZKFileArchiveTable::getDepth(uint32_t number) const {
    int32_t depth = 0;
    // A file in a folder of the root has depth 2. A circle ends once the count passes 512.
    for (; number != 0 && getEntry(number).isLive(); number = getEntry(number).parent)
        if (getEntry(number).parent > getCount() || ++depth > deepestNesting)
            return std::nullopt;
    return depth;
}

uint32_t ZKFileArchiveTable::find(uint32_t parent, std::u16string_view name) const {
    // Number 0 sorts before each real one, so the lowest match follows. With 3 and 8 under one
    // name, find gives 3, then findNext gives 8, then 0.
    return findBehind({parent, name, 0});
}

uint32_t ZKFileArchiveTable::findNext(uint32_t number) const { return findBehind(getPlace(number)); }

uint32_t ZKFileArchiveTable::findBehind(const Place& place) const {
    const auto next = _places.upper_bound(place);
    const bool isSameName = next != _places.end() && next->parent == place.parent && next->name == place.name;
    return isSameName ? next->number : 0;
}
