// How an archive is changed.
//
// A new or changed entry is written where no reader looks, and becomes visible with one short write at the end: that of
// its size, which is 0 while the record is free. So each file has its old content or the new one at every moment.

#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKDate.h"

#include <algorithm>
#include <limits>
#include <utility>

// -- Entries of the file

bool ZKFileArchive::writeSize(const Entry& entry, uint64_t size) {
    uint8_t bytes[sizeof size];
    ZKStoreBigEndian(size, bytes);
    return _file->writeBytesAtPosition(entry.recordPosition + Entry::positionOfSize, bytes, sizeof bytes);
}

bool ZKFileArchive::writeCount(uint32_t countOfEntries) {
    uint8_t bytes[sizeof countOfEntries];
    ZKStoreBigEndian(countOfEntries, bytes);
    return _file->writeBytesAtPosition(ZKFileArchiveHeader::positionOfCount, bytes, sizeof bytes);
}

// That of a free record, or of a new one for number 0. False when a new one would lie too far.
bool ZKFileArchive::choosePlace(uint32_t entryNumber, Entry& entry, int32_t length) const {
    if (entryNumber != 0) {
        const Entry& present = _table.getEntry(entryNumber);
        entry.recordSize = present.recordSize;
        entry.recordPosition = present.recordPosition;
        entry.dataPosition = present.dataPosition;
        entry.dataWord = present.dataWord;
        return true;
    }
    entry.recordPosition = _endPosition;
    entry.dataPosition = _endPosition + Entry::recordLength;
    entry.dataWord = static_cast<uint64_t>(length);
    return entry.dataPosition + length <= std::numeric_limits<int32_t>::max();
}

// The size comes last: until then the record is free, or not counted.
bool ZKFileArchive::writeEntry(Entry entry, std::u16string_view name, ZKData* data, uint32_t countOfEntries) {
    const uint64_t size = std::exchange(entry.size, 0);
    uint8_t record[Entry::recordLength];
    entry.encode(name, record);
    const int32_t length = data ? data->getLength() : 0;
    if (length > 0 && !_file->writeBytesAtPosition(entry.dataPosition, ZKLockedBytes(data).data(), length))
        return false;
    return _file->writeBytesAtPosition(entry.recordPosition, record, sizeof record) &&
           (countOfEntries == _table.getCount() || writeCount(countOfEntries)) && writeSize(entry, size);
}

// Into a free record, or into a new one for number 0. Answers its number, or 0 and has changed nothing then.
uint32_t ZKFileArchive::storeEntry(uint32_t entryNumber, Entry entry, std::u16string_view name, ZKData* data) {
    const bool isNew = entryNumber == 0;
    const int32_t length = data ? data->getLength() : 0;
    if (!choosePlace(entryNumber, entry, length))
        return 0;
    entry.timeStamp =
        static_cast<uint64_t>(std::max(ZKNew<ZKDate>()->getTimeIntervalSinceDate(getReferenceDate()), 0.0));
    if (!writeEntry(entry, name, data, _table.getCount() + isNew))
        return 0;
    if (!isNew) {
        _table.replace(entryNumber, entry, name);
        return entryNumber;
    }
    _endPosition = entry.dataPosition + length;
    return _table.add(entry, name);
}

bool ZKFileArchive::deleteEntry(uint32_t entryNumber) {
    Entry entry = _table.getEntry(entryNumber);
    if (entry.isFree() || !writeSize(entry, 0))
        return false;
    entry.size = 0;
    _table.replace(entryNumber, entry, _table.getName(entryNumber));
    return true;
}

void ZKFileArchive::dropLastEntry() {
    const uint32_t last = _table.getCount();
    if (!writeCount(last - 1)) {
        deleteEntry(last);
        return;
    }
    _endPosition = _table.getEntry(last).recordPosition;
    _table.removeLast();
    _file->truncateAtPosition(_endPosition);
}

bool ZKFileArchive::deleteEntryTree(uint32_t entryNumber) {
    if (!isDirectory(entryNumber))
        return false;
    for (uint32_t child : _table.getChildren(entryNumber))
        if (!(isDirectory(child) ? deleteEntryTree(child) : deleteEntry(child)))
            return false;
    return entryNumber == 0 || deleteEntry(entryNumber);
}

// -- Folders

// What was lost with its folder in a damaged archive would come back with a new folder of the same number.
uint32_t ZKFileArchive::findFreeDirectory() const {
    std::vector<bool> isParent(_table.getCount() + 1);
    for (uint32_t number = 1; number <= _table.getCount(); ++number)
        if (const Entry& entry = _table.getEntry(number); !entry.isFree() && entry.parent <= _table.getCount())
            isParent[entry.parent] = true;
    for (uint32_t number = 1; number <= _table.getCount(); ++number)
        if (const Entry& entry = _table.getEntry(number); entry.isFree() && entry.dataWord == 0 && !isParent[number])
            return number;
    return 0;
}

uint32_t ZKFileArchive::createDirectory(std::u16string_view name, uint32_t parent) {
    const Entry entry = {.size = Entry::directoryFlag, .parent = parent};
    const uint32_t number = storeEntry(findFreeDirectory(), entry, name, nullptr);
    if (number == 0)
        ZKLog("createDirectory failed in writing data, archive is damaged now");
    return number;
}

bool ZKFileArchive::createDirectoryPath(ZKString* posixPath) {
    return createDirectories(splitPosixPath(posixPath)).has_value();
}

// Answers the number of the last one.
std::optional<uint32_t> ZKFileArchive::createDirectories(const std::vector<std::u16string_view>& names) {
    if (names.size() >= ZKFileArchiveTable::deepestNesting || !std::ranges::all_of(names, Entry::isUsableName))
        return std::nullopt;
    uint32_t directory = 0;
    for (std::u16string_view name : names) {
        const uint32_t present = _table.find(directory, name);
        if (present != 0 && !isDirectory(present)) {
            ZKLog("createDirectory failed, subpath '%s' already exits as file", getNameOfEntry(present));
            return std::nullopt;
        }
        directory = present != 0 ? present : createDirectory(name, directory);
        if (directory == 0)
            return std::nullopt;
    }
    return directory;
}

// -- Files

uint32_t ZKFileArchive::findFreeFile(uint64_t length) const {
    for (uint32_t number = 1; number <= _table.getCount(); ++number)
        if (const Entry& entry = _table.getEntry(number); entry.isFree() && entry.dataWord >= length)
            return number;
    return 0;
}

ZKFileArchiveEntry ZKFileArchive::prepareFile(ZKData** data, ZKString* name, uint32_t parent) {
    Entry entry = {.parent = parent};
    if (_delegate)
        *data = _delegate->fileArchiveWillWriteData(*data, name, &entry.encoding, &entry.encodingParameter);
    entry.size = static_cast<uint64_t>((*data)->getLength());
    return entry;
}

bool ZKFileArchive::createFileData(ZKString* posixPath, ZKData* data) {
    std::vector<std::u16string_view> names = splitPosixPath(posixPath);
    if (names.empty() || !Entry::isUsableName(names.back())) {
        ZKLog("createFileData failed, no file can have the name '%@'", posixPath->getLastPathComponent());
        return false;
    }
    const std::u16string_view name = names.back();
    names.pop_back();
    const std::optional<uint32_t> directory = createDirectories(names);
    if (!directory) {
        ZKLog("createFileData failed, can't create directory '%s'", posixPath->getStringByDeletingLastPathComponent());
        return false;
    }
    const Entry entry = prepareFile(&data, posixPath->getLastPathComponent(), *directory);
    if (storeEntry(0, entry, name, data) == 0)
        ZKRaiseExceptionWithName("ZKFileArchiveCannotWriteArchiveException");
    return true;
}

// The new data is stored elsewhere before the old goes. Data that fits into the old place then returns there, so that
// the archive does not grow; where that fails, it stays where it is just as well.
void ZKFileArchive::writeFileData(uint32_t fileNumber, ZKData* data) {
    ZKAssertNamed(fileNumber > 0 && fileNumber <= _table.getCount(),
                  "fileNumber > 0 && fileNumber <= fileArchive->_header._countOfEntries");
    const std::u16string name(_table.getName(fileNumber));
    const uint64_t room = _table.getEntry(fileNumber).dataWord;
    const Entry entry = prepareFile(&data, getNameOfEntry(fileNumber), _table.getEntry(fileNumber).parent);
    const bool fits = entry.size <= room;

    const uint32_t stored = entry.size > 0 ? storeEntry(fits ? 0 : findFreeFile(entry.size), entry, name, data) : 0;
    if ((entry.size > 0 && stored == 0) || !deleteOtherVersions(fileNumber, stored))
        ZKRaiseExceptionWithName("ZKFileArchiveCannotWriteArchiveException");
    if (fits && stored != 0 && storeEntry(fileNumber, entry, name, data) != 0)
        dropLastEntry();
}

// A save that was interrupted has left a second version behind the first. It goes before the one that hides it.
bool ZKFileArchive::deleteOtherVersions(uint32_t fileNumber, uint32_t stored) {
    for (uint32_t version = _table.findNext(fileNumber); version != 0;) {
        const uint32_t next = _table.findNext(version);
        if (version != stored && !deleteEntry(version))
            return false;
        version = next;
    }
    return deleteEntry(fileNumber);
}
