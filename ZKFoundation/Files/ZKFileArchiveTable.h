#pragma once

#include "ZKFoundation/Files/ZKFileArchiveFormat.h"

#include <compare>
#include <deque>
#include <set>
#include <vector>

/// The folders and files of an archive, numbered from 1 as their records stand in it, and found by folder and name.
/// Number 0 is the root, which has no record.
class ZKFileArchiveTable {
public:
    /// How many folders may lie in each other.
    static constexpr int32_t deepestNesting = 512;

    void clear();
    uint32_t getCount() const { return static_cast<uint32_t>(_items.size()); }
    const ZKFileArchiveEntry& getEntry(uint32_t number) const { return _items[number - 1].entry; }
    /// Stays until the table changes.
    std::u16string_view getName(uint32_t number) const { return _items[number - 1].name; }
    bool isDirectory(uint32_t number) const { return number == 0 || getEntry(number).isDirectory(); }

    uint32_t add(const ZKFileArchiveEntry& entry, std::u16string_view name);
    void replace(uint32_t number, const ZKFileArchiveEntry& entry, std::u16string_view name);
    void removeLast();

    /// The live entry of that name with the lowest number, 0 when there is none.
    uint32_t find(uint32_t parent, std::u16string_view name) const;
    /// The next live entry that lies in the same folder under the same name as this one.
    uint32_t findNext(uint32_t number) const;
    /// The live entries of a folder, in the order of their numbers.
    std::vector<uint32_t> getChildren(uint32_t parent) const;
    /// How many folders a live entry lies in. Nothing when they lie in each other in a circle, or too deep, or when one
    /// does not exist.
    std::optional<int32_t> getDepth(uint32_t number) const;

    /// Another number whenever the table has changed.
    uint64_t getVersion() const { return _version; }

private:
    struct Item {
        ZKFileArchiveEntry entry;
        std::u16string name;
    };

    /// Where a live entry is found: by its folder, then by its name.
    struct Place {
        uint32_t parent;
        std::u16string_view name;
        uint32_t number;

        auto operator<=>(const Place&) const = default;
    };

    Place getPlace(uint32_t number) const { return {getEntry(number).parent, getName(number), number}; }
    uint32_t findBehind(const Place& place) const;

    std::deque<Item> _items; ///< whose names stay where they are
    std::set<Place> _places;
    uint64_t _version = 1;
};
