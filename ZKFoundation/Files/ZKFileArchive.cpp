/*
 * Opens one file as a tree of numbered entries and reads names, dates and contents out of it. Each
 * way of opening ends in open, which decodes the header and has readTable fill the table record by
 * record; after that, paths are resolved and folders listed from the table alone. Entry 0 is the
 * root and has no record. The lock has to be held around lookups and reads, since followChanges
 * may swap both the file and the table when another program has written the archive anew. Entry
 * numbers found before such a swap must not be used after it.
 */
#include "ZKFoundation/Files/ZKFileArchive.h"

#include "Platform/OpenFiles.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Files/ZKLastingFile.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKDate.h"

#include <algorithm>
#include <limits>
#include <mutex>
#include <utility>

ZK_DESCRIBE(ZKFileArchive);

void ZKFileArchive::initObject() {
    Inherited::initObject();
    // close and getFilePath lock this without testing for null, so it has to exist before the
    // archive is used.
    _lock = ZKNew<ZKLock>();
}

void ZKFileArchive::releaseObjects() {
    // An open that raised halfway leaves _file set while _isOpen is false, so the test is for the
    // file. This has to come before the inherited release, because close still needs the lock.
    if (_file)
        close();
    Inherited::releaseObjects();
}

// -- Opening

ZKFileArchive* ZKFileArchive::createWithFilePath(ZKFilePath* filePath) {
    // The reference lets go of a half-opened archive when opening raises, and releaseObjects then
    // closes its file. The caller gets null and does not learn the reason.
    ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    try {
        archive->openForReading(filePath);
    } catch (ZKException*) {
        return nullptr;
    }
    return archive.autorelease();
}

void ZKFileArchive::openForReading(ZKFilePath* filePath) {
    ZKAssertNamed(!_file, "_file == 0");
    ZKFile* file = filePath->openFileForReading();
    if (!file)
        ZKRaiseExceptionWithName("ZKFileArchiveCannotOpenArchiveException");
    open(file, file->getLength(), true);
}

void ZKFileArchive::openWithFile(ZKFile* file, int32_t length) {
    ZKAssertNamed(!_file, "_file == 0");
    // The length comes from the caller and bounds the archive: a record whose data would reach
    // beyond it becomes unusable, even if the file itself is longer.
    open(file, length, true);
}

void ZKFileArchive::openForWriting(ZKFilePath* filePath) {
    ZKAssertNamed(!_file, "_file == 0");
    ZKAssertNamed(!filePath->isDirectory(), "filePath->isDirectory() == NO");
    ZKRef<ZKFile> file = ZKNew<ZKFile>();
    file->initForAppending(filePath);
    // A file that was just created is empty and gets a default header first, because open reads
    // the header back from the file. A file with a few stray bytes is not empty, gets no header
    // and is refused by open.
    if (file->getLength() == 0) {
        uint8_t header[ZKFileArchiveHeader::length];
        ZKFileArchiveHeader().encode(header);
        if (!file->writeBytes(header, sizeof header))
            ZKRaiseExceptionWithName("ZKFileArchiveCannotWriteArchiveException");
    }
    open(file, file->getLength(), false);
}

void ZKFileArchive::open(ZKFile* file, int64_t length, bool isReadOnly) {
    // The order matters: readTable needs _file, _endPosition, _header and _isReadOnly. On a first
    // opening _isOpen turns true only after the table was read, so an archive that raised here
    // does not count as open.
    _file = file;
    _endPosition = length;
    uint8_t bytes[ZKFileArchiveHeader::length];
    int32_t count = sizeof bytes;
    const bool isRead = file->readBytesAtPosition(0, bytes, &count) && count == sizeof bytes;
    const auto header = isRead ? ZKFileArchiveHeader::decode(bytes) : std::nullopt;
    if (!header || header->headerSize > length)
        ZKRaiseExceptionWithName("ZKFileArchiveFormatNotSupportedException");
    _header = *header;
    // A compact archive has no room behind its records, so it stays read-only even when it was
    // opened for writing.
    _isReadOnly = isReadOnly || _header.isCompact;
    readTable();
    _isOpen = true;
}

void ZKFileArchive::close() {
    ZKAssert(_file);
    // Keeps the file from being let go while another thread reads under the lock. The table keeps
    // its entries afterwards, so users have to ask isOpen and not rely on finding an entry.
    std::lock_guard guard(*_lock);
    if (!_isReadOnly)
        _file->synchronize();
    _file->close();
    _file = nullptr;
    _isOpen = false;
}

namespace {

// Reads record after record, and the file in larger pieces.
class RecordReader {
public:
    explicit RecordReader(ZKFile* file) : _file(file), _piece(32 * 1024) {}

    // Null when the file ends before the record does. The bytes stay until the next call.
    const uint8_t* readRecord(int64_t position) {
        // Small records that lie close together come out of one piece of 32768 bytes. When a
        // record is not wholly in the piece, a new piece is read that starts at the record, so
        // large data between two records is skipped and not read.
        if (!hasRecord(position)) {
            _start = position;
            _length = static_cast<int32_t>(_piece.size());
            // The result is not needed: near the end of the file fewer bytes come, _length says
            // how many, and hasRecord decides with that.
            _file->readBytesAtPosition(position, _piece.data(), &_length);
        }
        return hasRecord(position) ? _piece.data() + (position - _start) : nullptr;
    }

private:
    bool hasRecord(int64_t position) const {
        return position >= _start && position + ZKFileArchiveEntry::recordLength <= _start + _length;
    }

    ZKFile* _file;
    std::vector<uint8_t> _piece;
    int64_t _start = 0;
    int32_t _length = 0;
};

bool isWithin(uint64_t length, int64_t position, int64_t end) {
    // The length is compared first, so that the cast and the subtraction cannot overflow with a
    // huge length from a damaged record. With an end of 100 and a length of 30, position 70 fits
    // and 71 does not.
    return length <= static_cast<uint64_t>(end) && position <= end - static_cast<int64_t>(length);
}

} // namespace

// The count may say anything: only records that are there take memory.
void ZKFileArchive::readTable() {
    // followChanges comes here with a filled table, whose entries must not mix with the new ones.
    _table.clear();
    RecordReader reader(_file);
    int32_t damagedEntries = 0;
    int64_t position = _header.headerSize;
    while (_table.getCount() < _header.countOfEntries) {
        if (position > _endPosition)
            ZKRaiseExceptionWithName("ZKFileArchiveFormatNotSupportedException");
        const Entry& entry = addEntry(reader.readRecord(position), position);
        // A damaged entry still goes into the table and keeps its number. Parents are given by
        // number, so dropping it would shift the entries behind it to wrong folders.
        damagedEntries += entry.isUnusable;
        position += entry.recordSize;
        // In an archive that is not compact the data word is the room behind the record. A record
        // of 300 bytes at 1000 with room for 50 puts the next record at 1350. In a compact one the
        // next would be at 1300.
        if (!_header.isCompact)
            position += entry.getDataWord();
    }
    // This waits until all records are in, since the depth of an entry depends on its parents, and
    // a record may name a parent that comes later.
    for (uint32_t number = 1; number <= _table.getCount(); ++number)
        if (!_table.getDepth(number))
            ZKRaiseExceptionWithName("ZKFileArchiveIsCorruptedException");
    if (damagedEntries > 0)
        ZKLog("ZKFileArchive: %i damaged entries are left out.", damagedEntries);

    // An archive that was cut cannot go on where it ends. What lies behind the last record of a whole one comes from a
    // change that was interrupted, and is written over.
    _isReadOnly = _isReadOnly || position > _endPosition;
    // If the file has 1000 bytes and the last room ends at 900, the next record goes to 900. Had
    // that room ended at 1100, the archive would be read-only by now.
    if (!_isReadOnly)
        _endPosition = position;
}

const ZKFileArchiveEntry& ZKFileArchive::addEntry(const uint8_t* record, int64_t position) {
    std::u16string name;
    Entry entry = record ? Entry::decode(record, name) : Entry{.recordSize = 0};
    // Covers a record that the file ends within as well as one that gives too small a size.
    // Without a minimum size readTable might not move forward.
    if (entry.recordSize < Entry::recordLength)
        ZKRaiseExceptionWithName("ZKFileArchiveIsCorruptedException");
    entry.recordPosition = position;
    // The data word is a position in the file when the archive is compact, and otherwise the size
    // of the room, with the data starting right behind the record.
    entry.dataPosition = _header.isCompact ? entry.getDataWord() : position + entry.recordSize;
    // Folders have no data to check. A file's data must end within the archive and, unless it is
    // compact, also fit into its own room, or it would run into the next record.
    const bool hasItsData = entry.isDirectory() || (isWithin(entry.size, entry.dataPosition, _endPosition) &&
                                                    (_header.isCompact || entry.size <= entry.dataWord));
    entry.isUnusable = !entry.isFree() && !(hasItsData && Entry::isUsableName(name));
    return _table.getEntry(_table.add(entry, name));
}

// -- Paths

ZKFilePath* ZKFileArchive::getFilePath() {
    std::lock_guard guard(*_lock);
    return _file ? ZKRef<ZKFilePath>(_file->getFilePath()).autorelease() : nullptr; // the file may be let go meanwhile
}

ZKFileArchiveFilePath* ZKFileArchive::getFilePathForPosixPath(ZKString* posixPath) {
    ZKAssert(posixPath->getLength() > 0);
    ZKAssert(posixPath->getCharacterAtIndex(0) == '/');
    return ZKFileArchiveFilePath::createWithArchive(this, posixPath);
}

ZKFileArchiveFilePath* ZKFileArchive::getRootFilePath() { return getFilePathForPosixPath("/"_zk); }

std::vector<std::u16string_view> ZKFileArchive::splitPosixPath(ZKString* posixPath) {
    // The names are views into the characters of the path, so the string has to outlive them.
    // Empty names are dropped: "/a//b/" gives "a" and "b", and "/" gives none.
    std::vector<std::u16string_view> names;
    std::u16string_view rest = posixPath->getUniCharsView();
    while (!rest.empty()) {
        const size_t length = std::min(rest.find(u'/'), rest.size());
        if (length > 0)
            names.push_back(rest.substr(0, length));
        rest.remove_prefix(std::min(length + 1, rest.size()));
    }
    return names;
}

std::optional<uint32_t> ZKFileArchive::resolvePosixPath(ZKString* posixPath) {
    // The root is 0, and so is the answer for a name that is not found. Within the loop 0 can
    // therefore only mean failure, while a path without names leaves the loop untouched and
    // answers the root.
    uint32_t entry = 0;
    for (std::u16string_view name : splitPosixPath(posixPath)) {
        entry = _table.isDirectory(entry) ? _table.find(entry, name) : 0;
        if (entry == 0)
            return std::nullopt;
    }
    return entry;
}

ZKString* ZKFileArchive::getPosixPathOfEntry(uint32_t entryNumber) const {
    std::u16string path;
    // Goes up from the entry and puts each name in front: for "b" in the folder "a" the path is
    // "/b" and then "/a/b". It ends only when the parents lead to 0, so a ring of parents would
    // never end here.
    for (uint32_t number = entryNumber; number != 0; number = _table.getEntry(number).parent)
        path.insert(0, u"/" + std::u16string(_table.getName(number)));
    return entryNumber == 0 ? "/"_zk : ZKString::createWithCharacters(path.data(), static_cast<int32_t>(path.size()));
}

// -- Entries

bool ZKFileArchive::isFile(uint32_t entryNumber) const {
    return entryNumber != 0 && _table.getEntry(entryNumber).isFile();
}

bool ZKFileArchive::isDirectory(uint32_t entryNumber) const { return _table.isDirectory(entryNumber); }

uint64_t ZKFileArchive::getFileSizeOfEntry(uint32_t entryNumber) const {
    // For a folder the size field holds a flag and the number of its children, which must not pass
    // for a length.
    return isFile(entryNumber) ? _table.getEntry(entryNumber).size : 0;
}

ZKDate* ZKFileArchive::getDateOfEntry(uint32_t entryNumber) const {
    constexpr uint64_t endOfYear9999 = 253'402'300'799;
    // A time stamp can hold any 64-bit number, so those beyond the named limit count as no date:
    // 253402300799 still gives one, 253402300800 gives null.
    if (entryNumber == 0 || _table.getEntry(entryNumber).timeStamp > endOfYear9999)
        return nullptr;
    return getReferenceDate()->addTimeInterval(static_cast<double>(_table.getEntry(entryNumber).timeStamp));
}

ZKDate* ZKFileArchive::getReferenceDate() {
    return ZKDate::createWithYearMonthDayHourMinuteSecond(1970, 1, 1, 0, 0, 0);
}

ZKString* ZKFileArchive::getNameOfEntry(uint32_t entryNumber) const {
    const std::u16string_view name = _table.getName(entryNumber);
    return ZKString::createWithCharacters(name.data(), static_cast<int32_t>(name.size()));
}

ZKList* ZKFileArchive::getEntriesOfDirectory(uint32_t entryNumber, Filter filter, void* context) {
    ZKRef<ZKList> paths = ZKNew<ZKList>();
    ZKString* directory = getPosixPathOfEntry(entryNumber);
    for (uint32_t child : _table.getChildren(entryNumber)) {
        ZKString* name = getNameOfEntry(child);
        // Without a filter all children are taken. The filter sees the entry number before a path
        // object is made for it.
        if (!filter || filter(this, child, context))
            paths->addObject(ZKFileArchiveFilePath::createWithEntry(
                this, directory->getStringByAppendingPathComponent(name), child));
    }
    return paths.autorelease();
}

ZKFilePath* ZKFileArchive::findFileInDirectory(uint32_t entryNumber, ZKString* name, ZKString* extension) {
    // The extension is compared with that of the name itself and is not added to it. "kick.wav"
    // with "wav" is looked for, but "kick" with "wav" is not. A null extension asks for a name
    // that has none.
    ZKString* nameExtension = name->getPathExtension();
    const bool hasExtension = extension ? nameExtension->isEqual(extension) : nameExtension->getLength() == 0;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(hasExtension ? getEntriesOfDirectory(entryNumber) : nullptr))
        if (path->isFile() && path->getLastPathComponent()->isEqual(name))
            return path;
    return nullptr;
}

// -- Reading

namespace {

bool isOverwritten(ZKFile* file) {
    auto* lastingFile = ZKCast<ZKLastingFile>(file);
    return lastingFile && lastingFile->hasChanged();
}

/// As programs do that write a file aside and rename it when it is whole.
bool isReplaced(ZKFile* file) {
    // A file that has lost its name but has no successor at its path was only deleted, and there
    // is nothing to change to.
    if (!ZKCast<ZKLastingFile>(file) || !platform::isNameless(file->getFileHandle()))
        return false;
    auto* path = ZKCast<ZKWindowsFilePath>(file->getFilePath());
    return path && platform::fileInfo(path->getPlatformPath());
}

/// Otherwise somebody may still be writing it.
bool isWhole(const ZKFileArchiveTable& table) {
    for (uint32_t number = 1; number <= table.getCount(); ++number)
        if (table.getEntry(number).isUnusable)
            return false;
    return true;
}

/// Sound libraries have one, which stays from edition to edition. Null for other archives.
ZKRef<ZKString> readIdentifier(ZKFileArchive* archive) {
    // The returned reference takes hold of the identifier before the pool empties, so everything
    // else that was read for it goes at once.
    const ZKPoolScope pool;
    try {
        const std::optional<uint32_t> info = archive->resolvePosixPath("/Info.plist"_zk);
        ZKData* data = info && archive->isFile(*info) ? archive->readFileData(*info) : nullptr;
        ZKDictionary* dictionary = data ? ZKDictionary::createWithPropertyListData(data) : nullptr;
        return dictionary ? dictionary->getObjectForKey<ZKString>("identifier"_zk) : nullptr;
    } catch (ZKException*) {
        return nullptr;
    }
}

/// Songs ask for sounds by the names of the library that they have.
bool isOtherLibrary(ZKFileArchive* archive, ZKFileArchive* other) {
    // Only two identifiers that differ make another library. If either archive has none, the
    // answer is false and the change is followed.
    const ZKRef<ZKString> identifier = readIdentifier(archive);
    const ZKRef<ZKString> otherIdentifier = identifier ? readIdentifier(other) : nullptr;
    return otherIdentifier && !identifier->isEqual(otherIdentifier);
}

} // namespace

bool ZKFileArchive::followChanges() {
    // There are two cases. A file overwritten in place has lost the old content, so the table is
    // wrong in any event. One replaced by renaming still has its old content behind the open
    // handle, so the change can wait until the successor is whole.
    const bool isLost = _isOpen && isOverwritten(_file);
    if (!isLost && !(_isOpen && isReplaced(_file)))
        return false;
    // getFilePath takes the lock that callers already hold, so this relies on a lock that one
    // thread can take twice.
    const ZKRef<ZKFileArchive> present = createWithFilePath(getFilePath());
    if (!present || (!isLost && (!isWhole(present->_table) || isOtherLibrary(this, present))))
        return isLost; // one that was replaced can still be read
    // Taking the file out of the temporary archive keeps that one from closing it when it goes.
    // The table is read again from the same file.
    open(std::exchange(present->_file, nullptr), present->_endPosition, true);
    ZKLastingFile::countReturn();
    return true;
}

bool ZKFileArchive::readFileBytes(uint32_t fileNumber, int64_t position, void* bytes, int32_t* length) {
    // The number belongs to the old table and may name another file in the new one. So the read
    // fails with no bytes, and the caller has to look the path up again.
    if (isOverwritten(_file) && followChanges()) {
        *length = 0;
        return false;
    }
    return readEntryBytes(_file, getEntry(fileNumber), position, bytes, length);
}

bool ZKFileArchive::readEntryBytes(ZKFile* archiveFile, const Entry& entry, int64_t position, void* bytes,
                                   int32_t* length) {
    // Limits the read to the entry, so that it never runs into what lies behind it. With a size of
    // 100, position 90 and 20 bytes wanted, 10 are read and the answer is false. A position behind
    // the end reads nothing.
    const int64_t rest = static_cast<int64_t>(entry.size) - position;
    const int32_t wanted = *length;
    *length = static_cast<int32_t>(std::clamp<int64_t>(rest, 0, wanted));
    if (*length > 0)
        archiveFile->readBytesAtPosition(entry.dataPosition + position, bytes, length);
    return *length == wanted;
}

ZKData* ZKFileArchive::readFileData(uint32_t fileNumber) {
    ZKAssertNamed(fileNumber > 0 && fileNumber <= _table.getCount(),
                  "fileNumber > 0 && fileNumber <= fileArchive->_header._countOfEntries");
    ZKAssertNamed(isFile(fileNumber), "::isFile(fileArchive, fileNumber) == YES");
    const Entry& entry = _table.getEntry(fileNumber);
    ZKRef<ZKData> data = ZKNew<ZKData>();
    // Data lengths have 32 bits. A larger entry is cut to 2147483647 here, no longer equals its
    // size below, and raises.
    int32_t length = static_cast<int32_t>(std::min<uint64_t>(entry.size, std::numeric_limits<int32_t>::max()));
    data->setLength(length);
    if (entry.size != static_cast<uint64_t>(length) ||
        !readFileBytes(fileNumber, 0, ZKLockedBytes(data).data(), &length))
        ZKRaiseExceptionWithName("ZKFileArchiveCannotReadArchiveException");
    if (!_delegate)
        return data.autorelease();
    // The entry reference is still good here: had the table been read anew, the read would have
    // answered false and raised.
    return _delegate->fileArchiveDidReadData(data, getNameOfEntry(fileNumber), entry.encoding, entry.encodingParameter);
}
