#include "ZKFoundation/Files/ZKFileArchiveTable.h"

#include <bit>
#include <utility>

void ZKFileArchiveTable::clear() {
    _nodes.clear();
    _names.clear();
    _buckets.clear();
    ++_version;
}

std::u16string_view ZKFileArchiveTable::getName(uint32_t number) const {
    const Node& node = _nodes[number - 1];
    return std::u16string_view(_names).substr(node.nameStart, node.nameLength);
}

uint32_t ZKFileArchiveTable::add(const ZKFileArchiveEntry& entry, std::u16string_view name) {
    _nodes.emplace_back();
    replace(getCount(), entry, name);
    return getCount();
}

void ZKFileArchiveTable::replace(uint32_t number, const ZKFileArchiveEntry& entry, std::u16string_view name) {
    unlink(number);
    Node& node = getNode(number);
    node.entry = entry;
    if (name != getName(number)) {
        node.nameStart = _names.size();
        node.nameLength = name.size();
        _names += std::u16string(name); // the name may be one of these
    }
    link(number);
    ++_version;
}

void ZKFileArchiveTable::removeLast() {
    unlink(getCount());
    _nodes.pop_back();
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
    for (; number != 0 && getEntry(number).isLive(); number = getEntry(number).parent)
        if (getEntry(number).parent > getCount() || ++depth > deepestNesting)
            return std::nullopt;
    return depth;
}

// -- Searching

uint32_t ZKFileArchiveTable::find(uint32_t parent, std::u16string_view name) {
    if (_buckets.empty())
        fillBuckets();
    return findInBucket(getBucket(parent, name), parent, name);
}

uint32_t ZKFileArchiveTable::findNext(uint32_t number) {
    if (_buckets.empty())
        fillBuckets();
    return findInBucket(getNode(number).next, getEntry(number).parent, getName(number));
}

uint32_t ZKFileArchiveTable::findInBucket(uint32_t number, uint32_t parent, std::u16string_view name) const {
    while (number != 0 && !(getEntry(number).parent == parent && getName(number) == name))
        number = _nodes[number - 1].next;
    return number;
}

uint32_t& ZKFileArchiveTable::getBucket(uint32_t parent, std::u16string_view name) {
    uint32_t hash = parent * 0x9E3779B1u;
    for (char16_t unit : name)
        hash = (hash ^ unit) * 0x01000193u;
    return _buckets[(hash ^ hash >> 15) & (_buckets.size() - 1)];
}

void ZKFileArchiveTable::fillBuckets() {
    _buckets.assign(std::bit_ceil(2 * _nodes.size() + 64), 0);
    for (uint32_t number = getCount(); number > 0; --number) {
        Node& node = getNode(number);
        if (node.entry.isLive())
            node.next = std::exchange(getBucket(node.entry.parent, getName(number)), number);
    }
}

void ZKFileArchiveTable::link(uint32_t number) {
    Node& node = getNode(number);
    if (_buckets.empty() || !node.entry.isLive())
        return;
    if (_buckets.size() < _nodes.size()) {
        fillBuckets();
        return;
    }
    uint32_t* place = &getBucket(node.entry.parent, getName(number));
    while (*place != 0 && *place < number)
        place = &getNode(*place).next;
    node.next = std::exchange(*place, number);
}

void ZKFileArchiveTable::unlink(uint32_t number) {
    Node& node = getNode(number);
    if (_buckets.empty() || !node.entry.isLive())
        return;
    uint32_t* place = &getBucket(node.entry.parent, getName(number));
    while (*place != number)
        place = &getNode(*place).next;
    *place = node.next;
}
