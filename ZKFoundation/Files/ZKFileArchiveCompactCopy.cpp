// How an archive is written anew without its free records.

#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKLock.h"

#include <algorithm>
#include <mutex>

namespace {

// The live entries of an archive in the order of the copy: each folder directly before all that it holds.
class CompactOrder {
public:
    // Indexed by the old numbers, with slot 0 for the root, hence one more than the count. Entries
    // whose parent is not a folder are left out, as is whatever cannot be reached from the root.
    explicit CompactOrder(const ZKFileArchiveTable& table) : _children(table.getCount() + 1) {
        for (uint32_t number = 1; number <= table.getCount(); ++number)
            if (table.getEntry(number).isLive() && table.isDirectory(table.getEntry(number).parent))
                _children[table.getEntry(number).parent].push_back(number);
        addChildren(0, 0);
    }

    struct Item {
        uint32_t number;    // in the archive
        uint32_t newParent; // in the copy
    };
    const std::vector<Item>& getItems() const { return _items; }
    size_t getChildCount(uint32_t number) const { return _children[number].size(); }

private:
    void addChildren(uint32_t number, uint32_t newNumber) {
        for (uint32_t child : _children[number]) {
            _items.push_back({child, newNumber});
            // The size after the push is the new number of the child, as numbers start at 1. If
            // the root holds folder 2 and file 3, and folder 2 holds file 5, the copy numbers them
            // 2 as 1, 5 as 2 and 3 as 3.
            addChildren(child, static_cast<uint32_t>(_items.size()));
        }
    }

    std::vector<std::vector<uint32_t>> _children;
    std::vector<Item> _items;
};

} // namespace

bool ZKFileArchive::writeCompactCopyToFilePath(ZKFilePath* filePath) {
    ZKFile* target = filePath->openFileForReplacing();
    if (!target)
        return false;
    std::lock_guard guard(*_lock);
    // The target is closed only when the whole copy was written. After a failure it goes without
    // close, and the present file stands.
    return _isOpen && writeCompactCopy(target) && target->close();
}

bool ZKFileArchive::writeCompactCopy(ZKFile* target) {
    const CompactOrder order(_table);
    const size_t count = order.getItems().size();
    std::vector<uint8_t> head(ZKFileArchiveHeader::length + count * Entry::recordLength);
    ZKFileArchiveHeader{.isCompact = true, .countOfEntries = static_cast<uint32_t>(count)}.encode(head.data());

    // Data positions are given out before any data is written, so the data must follow in this
    // same order without gaps. After a head of 1000 bytes, files of 10 and 5 bytes lie at 1000 and
    // 1010.
    uint64_t dataPosition = head.size();
    uint8_t* record = head.data() + ZKFileArchiveHeader::length;
    for (const CompactOrder::Item& item : order.getItems()) {
        Entry entry = _table.getEntry(item.number);
        entry.recordSize = Entry::recordLength;
        entry.parent = item.newParent;
        entry.dataWord = entry.isFile() ? dataPosition : 0;
        if (entry.isFile())
            dataPosition += entry.size;
        else
            entry.size = Entry::directoryFlag | order.getChildCount(item.number);
        entry.encode(_table.getName(item.number), record);
        record += Entry::recordLength;
    }
    return target->writeBytes(head.data(), static_cast<int32_t>(head.size())) &&
           std::ranges::all_of(order.getItems(), [&](const CompactOrder::Item& item) {
               // The bytes are copied as stored, without asking the delegate, so the encoding
               // words taken over with the entry still fit them.
               return !isFile(item.number) || copyFileData(item.number, target);
           });
}

bool ZKFileArchive::copyFileData(uint32_t fileNumber, ZKFile* target) {
    // One piece of at most 4 MiB serves the whole file: 10 MiB go in steps of 4, 4 and 2. An empty
    // file skips the loop and succeeds.
    std::vector<uint8_t> piece(std::min<uint64_t>(getFileSizeOfEntry(fileNumber), 4 * 1024 * 1024));
    int64_t rest = static_cast<int64_t>(getFileSizeOfEntry(fileNumber));
    for (int64_t position = 0; rest > 0;) {
        int32_t length = static_cast<int32_t>(std::min<int64_t>(rest, static_cast<int64_t>(piece.size())));
        if (!readFileBytes(fileNumber, position, piece.data(), &length) || !target->writeBytes(piece.data(), length))
            return false;
        position += length;
        rest -= length;
    }
    return true;
}
