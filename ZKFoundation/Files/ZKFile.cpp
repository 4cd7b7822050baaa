/*
 * Reads and writes bytes, numbers and whole data blocks at a position the object keeps itself.
 * Behind it stands a platform file, a replacement that takes the old file's place on close, or a
 * ZKData in memory; the reading and writing methods try memory first. A failed write to a file is
 * remembered, so that close reports it and does not commit a replacement. Attached data is locked
 * and may be longer than its content until detachData trims it.
 */
#include "ZKFoundation/Files/ZKFile.h"

#include "Platform/Errors.h"
#include "Platform/OwnFiles.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <array>
#include <bit>
#include <limits>

ZK_DESCRIBE(ZKFile);

namespace {

// ZKData lengths are int32_t, so nothing longer fits in memory.
constexpr int64_t largestLength = std::numeric_limits<int32_t>::max();

// Turns the exception of an init method into null; the ZKRef releases the unused file.
ZKFile* createWith(ZKFile* (ZKFile::*initialize)(ZKFilePath*), ZKFilePath* filePath) {
    ZKRef<ZKFile> file = ZKNew<ZKFile>();
    try {
        (file->*initialize)(filePath);
    } catch (ZKException*) {
        return nullptr;
    }
    return file.autorelease();
}

std::string platformPathOf(ZKFilePath* filePath) {
    ZKWindowsFilePath* path = ZKCast<ZKWindowsFilePath>(filePath);
    return path ? path->getPlatformPath() : std::string();
}

[[noreturn]] void raiseCannotOpen(ZKFilePath* filePath) {
    // Read first, because the calls below could overwrite it.
    int error = platform::lastError();
    ZKWindowsFilePath* path = ZKCast<ZKWindowsFilePath>(filePath);
    ZKLog("Could not open file '%s' (Lasterror %d)", path ? path->getWindowsPath() : filePath->getPosixPath(), error);
    ZKRaiseException("ZKFileException", "Cannot open %@.", filePath->getLastPathComponent());
}

} // namespace

// -- Opening and closing

ZKFile* ZKFile::createForReading(ZKFilePath* filePath) { return createWith(&ZKFile::initForReading, filePath); }
ZKFile* ZKFile::createForWriting(ZKFilePath* filePath) { return createWith(&ZKFile::initForWriting, filePath); }
ZKFile* ZKFile::createForAppending(ZKFilePath* filePath) { return createWith(&ZKFile::initForAppending, filePath); }
ZKFile* ZKFile::createForReplacing(ZKFilePath* filePath) { return createWith(&ZKFile::initForReplacing, filePath); }

ZKFile* ZKFile::initForReading(ZKFilePath* filePath) {
    ZKAssert(filePath);
    open(filePath, {});
    return this;
}

ZKFile* ZKFile::initForWriting(ZKFilePath* filePath) {
    ZKAssert(filePath != 0);
    const std::string path = platformPathOf(filePath);
    // Has to be asked before opening, which creates the file. A file that existed already is not
    // shared anew.
    const bool isNew = !platform::fileInfo(path);
    open(filePath, {.read = false, .write = true, .creation = platform::Creation::always, .othersMayWrite = false});
    if (isNew)
        platform::shareFile(getFileHandle(), path);
    return this;
}

ZKFile* ZKFile::initForAppending(ZKFilePath* filePath) {
    ZKAssert(filePath != 0);
    open(filePath, {.write = true, .creation = platform::Creation::ifMissing, .othersMayWrite = false});
    // The position is kept here and starts at 0, so without this step appending would overwrite
    // the beginning.
    seekToEnd();
    return this;
}

ZKFile* ZKFile::initForReplacing(ZKFilePath* filePath) {
    ZKAssert(filePath != 0);
    // Unlike open, this lets go before it tries, so after a failure the object has no file at all.
    letGo();
    _replacement.emplace(platformPathOf(filePath));
    if (!*_replacement) {
        _replacement.reset();
        raiseCannotOpen(filePath);
    }
    _filePath = filePath;
    return this;
}

void ZKFile::open(ZKFilePath* filePath, const platform::OpenMode& mode) {
    platform::File file = platform::File::open(platformPathOf(filePath), mode);
    if (!file)
        raiseCannotOpen(filePath);
    // Comes after the check, so that a failed open leaves the object with what it had.
    letGo();
    _file = std::move(file);
    _filePath = filePath;
}

// Of what this was opened for. What was to be replaced stands.
void ZKFile::letGo() {
    // Must come while _data is still set, as it unlocks and trims that data.
    detachData();
    _data = nullptr;
    _replacement.reset();
    _file.close();
    _filePath = nullptr;
    _position = 0;
    _hasFailed = false;
}

bool ZKFile::close() {
    if (_data) {
        detachData();
        return true;
    }
    // The order matters: the file is closed even when a write failed earlier, and the replacement
    // is committed last, when nothing has gone wrong.
    const bool isStored = _file.close() && !_hasFailed && (!_replacement || _replacement->commit());
    if (!isStored)
        ZKLog("Could not write file '%@' (Lasterror %d)", _filePath ? _filePath->getPosixPath() : nullptr,
              platform::lastError());
    _replacement.reset();
    return isStored;
}

// A replacement that was not closed before is dropped here without a commit, so a half-written
// file does not take the old one's place.
void ZKFile::releaseObjects() {
    letGo();
    Inherited::releaseObjects();
}

ZKFilePath* ZKFile::getFilePath() { return _filePath; }

int32_t ZKFile::getFileHandle() { return getPlatformFile().handle(); }

platform::File& ZKFile::getPlatformFile() { return _replacement ? _replacement->file() : _file; }

// -- Positions

bool ZKFile::isOpen() { return _data || getPlatformFile(); }

int64_t ZKFile::getPosition() {
    ZKAssertNamed(isOpen(), "_private");
    return _position;
}

int64_t ZKFile::seekToEnd() {
    _position = getLength();
    return _position;
}

// May lie beyond the end. In memory, a later write there fills the gap with zeros.
void ZKFile::seekToPosition(int64_t offset) {
    ZKAssert(offset >= 0);
    ZKAssertNamed(isOpen(), "_private");
    _position = offset;
}

int64_t ZKFile::getLength() {
    ZKAssertNamed(isOpen(), "_private");
    // The length of the content; _data itself may be longer, because growData adds room ahead of
    // need.
    if (_data)
        return _dataLength;
    std::optional<int64_t> size = getPlatformFile().size();
    if (!size)
        ZKLog("SetFilePointer failed (Lasterror %d)", platform::lastError());
    return size.value_or(0);
}

// -- Bytes

bool ZKFile::readBytes(void* bytes, int32_t* length) {
    ZKAssert(bytes);
    ZKAssert(length);
    ZKAssert(*length >= 0);
    // A short read from an open file still moves the position on by the bytes it got.
    bool isRead = readBytesAtPosition(_position, bytes, length);
    _position += *length;
    return isRead;
}

// The two kinds differ: a short read from a file answers false, while from memory any bytes at all
// count as success. Callers that need everything must check the length too, as readNumber does.
bool ZKFile::readBytesAtPosition(int64_t position, void* bytes, int32_t* length) {
    if (_data)
        return readFromData(position, bytes, length);
    if (!getPlatformFile())
        return false;
    std::optional<size_t> count = getPlatformFile().readAt(position, bytes, static_cast<size_t>(*length));
    if (!count)
        ZKLog("ReadFile failed (Lasterror %d)", platform::lastError());
    // A failed read has no count, which compares unequal to any length, even 0.
    bool isWhole = count == static_cast<size_t>(*length);
    *length = static_cast<int32_t>(count.value_or(0));
    return isWhole;
}

bool ZKFile::writeBytes(const void* bytes, int32_t length) {
    ZKAssert(length >= 0);
    // Comes before the pointer check, so that empty data may have a null address.
    if (length == 0)
        return true;
    ZKAssert(bytes != 0);
    if (!writeBytesAtPosition(_position, bytes, length))
        return false;
    _position += length;
    return true;
}

bool ZKFile::writeBytesAtPosition(int64_t position, const void* bytes, int32_t length) {
    if (_data)
        return writeToData(position, bytes, length);
    if (!getPlatformFile())
        return false;
    if (getPlatformFile().writeAt(position, bytes, static_cast<size_t>(length)))
        return true;
    ZKLog("WriteFile failed (Lasterror %d)", platform::lastError());
    _hasFailed = true;
    return false;
}

// Who has failed to write, and goes on from here, has taken back what could not be stored.
bool ZKFile::truncateAtPosition(int64_t position) {
    _hasFailed = false;
    // Never lengthens a file: a position at or past the end changes nothing. _position is left
    // alone, even when it now lies past the end.
    if (!_data)
        return position >= getLength() || getPlatformFile().setSize(position);
    _dataLength = std::min(_dataLength, position);
    return true;
}

void ZKFile::synchronize() {
    if (_data) {
        // Detaching trims the data to its content, so that others see the right length; attaching
        // locks it again for further writes.
        detachData();
        attachData(_data);
        return;
    }
    ZKAssertNamed(isOpen(), "_private");
    if (!getPlatformFile().flush()) {
        ZKLog("WriteFile failed (Lasterror %d)", platform::lastError());
        _hasFailed = true;
    }
}

// -- Files in memory

void ZKFile::setData(ZKData* data) {
    setDataForReading(data);
    // The old content no longer counts, but its bytes remain as room for writing until detachData
    // trims them.
    _dataLength = 0;
}

void ZKFile::setDataForReading(ZKData* data) {
    // Unlocks and trims the previous data before its reference is replaced.
    detachData();
    attachData(data);
    _position = 0;
}

void ZKFile::setDataForAppending(ZKData* data) {
    setDataForReading(data);
    _position = _dataLength;
}

void ZKFile::attachData(ZKData* data) {
    _data = data;
    _data->lockBytes();
    _dataLength = _data->getLength();
    _isDataLocked = true;
}

// The data stays with the file, but is no longer locked and as long as its content.
void ZKFile::detachData() {
    // Makes repeated calls harmless, such as letGo after close.
    if (!_isDataLocked)
        return;
    _isDataLocked = false;
    // The length is changed while the bytes are unlocked, as in growData.
    _data->unlockBytes();
    if (_data->getLength() != _dataLength)
        _data->setLength(static_cast<int32_t>(_dataLength));
}

bool ZKFile::readFromData(int64_t position, void* bytes, int32_t* length) {
    *length = static_cast<int32_t>(std::clamp<int64_t>(_dataLength - position, 0, *length));
    // With 10 bytes of content, asking for 4 at position 8 leaves 2; at position 12 the clamp
    // turns -2 into 0, and the read fails.
    if (*length == 0)
        return false;
    std::copy_n(static_cast<const uint8_t*>(_data->bytes()) + position, *length, static_cast<uint8_t*>(bytes));
    return true;
}

bool ZKFile::writeToData(int64_t position, const void* bytes, int32_t length) {
    int64_t end = position + length;
    if (end > _data->getLength() && !growData(end))
        return false;
    // Fetched after growData, since resizing may move the bytes.
    uint8_t* content = static_cast<uint8_t*>(_data->bytes());
    // The gap may hold old bytes left by a truncation. With 4 bytes of content, writing 2 at
    // position 6 clears bytes 4 and 5 and makes the length 8.
    if (position > _dataLength)
        std::fill(content + _dataLength, content + position, uint8_t{0});
    std::copy_n(static_cast<const uint8_t*>(bytes), length, content + position);
    _dataLength = std::max(_dataLength, end);
    return true;
}

// To the next whole block above the length, so that many small writes resize the data only now and then.
bool ZKFile::growData(int64_t length) {
    if (length > largestLength)
        return false;
    // Goes above the length even when it is an exact multiple: with blocks of 4,096, a length of
    // 4,096 gets 2 blocks. Near the upper limit the saturation caps the size, which still covers
    // any length accepted above.
    int64_t blocks = length / getCacheBlockSize() + 1;
    _data->unlockBytes();
    _data->setLength(ZKSaturate<int32_t>(blocks * getCacheBlockSize()));
    _data->lockBytes();
    return _data->getLength() >= length;
}

// -- Numbers

template <class Number>
bool ZKFile::readNumber(Number* number) {
    std::array<uint8_t, sizeof(Number)> bytes;
    int32_t length = sizeof(Number);
    // The length is checked as well, because memory reports a partial read as success. The number
    // then keeps its old value, though the position has moved.
    if (!readBytes(bytes.data(), &length) || length != sizeof(Number))
        return false;
    if (_swapsBytes)
        std::ranges::reverse(bytes);
    std::copy(bytes.begin(), bytes.end(), reinterpret_cast<uint8_t*>(number));
    return true;
}

template <class Number>
bool ZKFile::writeNumber(Number number) {
    // Bytes go out in the processor's order unless _swapsBytes is set: on a little-endian machine
    // the int 1 is written as 01 00 00 00, and swapped as 00 00 00 01.
    auto bytes = std::bit_cast<std::array<uint8_t, sizeof(Number)>>(number);
    if (_swapsBytes)
        std::ranges::reverse(bytes);
    return writeBytes(bytes.data(), sizeof(Number));
}

bool ZKFile::readChar(char* c) {
    ZKAssert(c != 0);
    return readNumber(c);
}

bool ZKFile::readShort(int16_t* s) {
    ZKAssert(s != 0);
    return readNumber(s);
}

bool ZKFile::readInt(int32_t* i) {
    ZKAssert(i != 0);
    return readNumber(i);
}

bool ZKFile::readFloat(float* f) {
    ZKAssert(f != 0);
    return readNumber(f);
}

bool ZKFile::readInt64(int64_t* i) {
    ZKAssert(i != 0);
    return readNumber(i);
}

bool ZKFile::readDouble(double* f) {
    ZKAssert(f != 0);
    return readNumber(f);
}

bool ZKFile::writeChar(char c) { return writeNumber(c); }
bool ZKFile::writeShort(int16_t s) { return writeNumber(s); }
bool ZKFile::writeInt(int32_t i) { return writeNumber(i); }
bool ZKFile::writeFloat(float f) { return writeNumber(f); }
bool ZKFile::writeInt64(int64_t i) { return writeNumber(i); }
bool ZKFile::writeDouble(double f) { return writeNumber(f); }

// -- Data

ZKData* ZKFile::readDataOfLength(int64_t length) {
    ZKAssert(length >= 0);
    // What is not there needs no memory.
    const int64_t rest = std::clamp<int64_t>(getLength() - _position, 0, length);
    if (rest > largestLength) {
        ZKLog("ReadFile failed. '%@' is too large.", _filePath ? _filePath->getPosixPath() : nullptr);
        return nullptr;
    }
    ZKRef<ZKData> data = ZKNew<ZKData>();
    data->setLength(static_cast<int32_t>(rest));
    int32_t count = data->getLength();
    // The temporary lock ends with this condition, so the data is unlocked again when its length
    // is set below.
    if (count > 0 && !readBytes(ZKLockedBytes(data).data(), &count))
        return nullptr;
    data->setLength(count);
    // With 60 bytes left, asking for 100 gives null from a file but the 60 bytes from memory.
    // Asking for 0 gives empty data from either.
    bool isWhole = count == length || (_data && count > 0);
    return isWhole ? data.autorelease() : nullptr;
}

// A position past the end would make the difference negative; it becomes 0 and gives empty data.
ZKData* ZKFile::readDataToEnd() { return readDataOfLength(std::max<int64_t>(getLength() - _position, 0)); }

bool ZKFile::writeData(ZKData* data) {
    ZKAssert(data != 0);
    // Keeps the bytes locked until the write is done.
    ZKLockedBytes bytes(data);
    return writeBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
}
