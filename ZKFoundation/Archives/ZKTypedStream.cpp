#include "ZKFoundation/Archives/ZKTypedStream.h"

#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <string>

ZK_DESCRIBE(ZKTypedStream);

namespace {

constexpr int32_t smallestGrowth = 1024;

// Numbers stand big-endian, in a file as long as it swaps bytes.
template <class Number>
void copyNumber(const void* from, void* to, bool isSwapped) {
    // Moved as a whole: a number stored byte by byte is slow to read back.
    Number number;
    std::memcpy(&number, from, sizeof number);
    if (isSwapped && sizeof number == 4)
        ZKSwapBytes32(&number);
    if (isSwapped && sizeof number == 8)
        ZKSwapBytes64(&number);
    std::memcpy(to, &number, sizeof number);
}

} // namespace

// -- Binding

ZKTypedStream* ZKTypedStream::initForWritingWithData(ZKData* data) {
    unbind();
    _data = data ? ZKRef<ZKData>(data) : ZKNew<ZKData>();
    _data->setLength(smallestGrowth);
    lockData();
    return this;
}

ZKTypedStream* ZKTypedStream::initForReadingWithData(ZKData* data) {
    ZKAssert(data);
    unbind();
    _data = data;
    lockData();
    return this;
}

ZKTypedStream* ZKTypedStream::initForWritingWithFile(ZKFile* file) {
    if (!initForReadingWithFile(file))
        return nullptr;
    file->seekToPosition(0);
    return this;
}

ZKTypedStream* ZKTypedStream::initForReadingWithFile(ZKFile* file) {
    if (!file)
        return nullptr;
    unbind();
    _file = file;
    return this;
}

void ZKTypedStream::finishWriting() {
    if (!_data)
        return;
    _data->unlockBytes();
    _data->setLength(_position);
    lockData();
}

void ZKTypedStream::releaseObjects() {
    unbind();
    Inherited::releaseObjects();
}

void ZKTypedStream::unbind() {
    if (_data)
        _data->unlockBytes();
    _data = nullptr;
    _file = nullptr;
    _position = 0;
}

void ZKTypedStream::lockData() {
    _data->lockBytes();
    _length = _data->getLength();
    _bytes = _length > 0 ? static_cast<uint8_t*>(_data->bytes()) : nullptr;
}

// -- Places

bool ZKTypedStream::append(const void* bytes, int32_t length) {
    if (!_data)
        return _file->writeBytes(bytes, length);
    if (length > _length - _position && !growTo(int64_t{_position} + length))
        return false;
    std::copy_n(static_cast<const uint8_t*>(bytes), length, _bytes + _position);
    _position += length;
    return true;
}

bool ZKTypedStream::growTo(int64_t length) {
    constexpr int64_t largestLength = std::numeric_limits<int32_t>::max();
    const int64_t room = std::max<int64_t>(length / 2, smallestGrowth);
    _data->unlockBytes();
    _data->setLength(static_cast<int32_t>(std::min(length + room, largestLength)));
    lockData();
    return _length >= length;
}

bool ZKTypedStream::peek(int32_t distance, void* bytes, int32_t length) {
    if (_data) {
        if (int64_t{distance} + length > _length - _position)
            return false;
        std::copy_n(_bytes + _position + distance, length, static_cast<uint8_t*>(bytes));
        return true;
    }
    int32_t count = length;
    return length == 0 ||
           (_file->readBytesAtPosition(_file->getPosition() + int64_t{distance}, bytes, &count) && count == length);
}

void ZKTypedStream::skip(int64_t length) {
    if (_data)
        _position += static_cast<int32_t>(length);
    else
        _file->seekToPosition(_file->getPosition() + length);
}

int64_t ZKTypedStream::getRest() {
    return _data ? int64_t{_length} - _position : _file->getLength() - _file->getPosition();
}

bool ZKTypedStream::isSwapped() { return _data || _file->getSwapsBytes(); }

// -- Numbers

template <class Number>
bool ZKTypedStream::writeItem(Item item, Number value) {
    ZKAssert(_data || _file);
    uint8_t bytes[1 + sizeof(Number)];
    bytes[0] = static_cast<uint8_t>(item);
    copyNumber<Number>(&value, bytes + 1, isSwapped());
    return append(bytes, sizeof bytes);
}

template <class Number>
bool ZKTypedStream::readItem(Item item, Number* value, const char* expected) {
    ZKAssert(_data || _file);
    constexpr int32_t length = 1 + sizeof(Number);
    // Most items are read from data, where they lie ready.
    const bool isAtHand = _data && length <= _length - _position;
    uint8_t copy[length];
    if (!isAtHand && !peek(0, copy, length))
        return false;
    const uint8_t* bytes = isAtHand ? _bytes + _position : copy;
    if (!checkItem(item, static_cast<char>(bytes[0]), expected))
        return false;
    copyNumber<Number>(bytes + 1, value, isSwapped());
    skip(length);
    return true;
}

bool ZKTypedStream::checkItem(Item item, char found, const char* expected) {
    if (found == static_cast<char>(item))
        return true;
    if (expected && _data && item != Item::String)
        ZKLog("ZKTypedStream inconsistency: %s expected, %c read.", expected, found);
    else if (expected)
        ZKLog("ZKTypedStream inconsistency: %s expected.", expected);
    return false;
}

bool ZKTypedStream::writeInt(int32_t value) { return writeItem(Item::Int, value); }
bool ZKTypedStream::writeFloat(float value) { return writeItem(Item::Float, value); }
bool ZKTypedStream::writeDouble(double value) { return writeItem(Item::Double, value); }
bool ZKTypedStream::writeChar(char value) { return writeItem(Item::Char, value); }

bool ZKTypedStream::readInt(int32_t* value) { return readItem(Item::Int, value, nullptr); }
bool ZKTypedStream::readFloat(float* value) { return readItem(Item::Float, value, "Float"); }
bool ZKTypedStream::readDouble(double* value) { return readItem(Item::Double, value, "Double"); }
bool ZKTypedStream::readChar(char* value) { return readItem(Item::Char, value, "Char"); }

// -- Text and bytes: the type, the length as an item of its own, and the content

namespace {

constexpr int32_t headLength = 6;

}

bool ZKTypedStream::writeItemWithLength(Item item, const void* bytes, int32_t length) {
    ZKAssert(_data || _file);
    const char type = static_cast<char>(item);
    return append(&type, 1) && writeInt(length) && append(bytes, length);
}

// Answers false, and stays where it is, unless the whole item is there.
bool ZKTypedStream::readLengthOfItem(Item item, int32_t* length, const char* expected) {
    ZKAssert(_data || _file);
    uint8_t head[headLength];
    if (!peek(0, head, headLength) || !checkItem(item, static_cast<char>(head[0]), expected))
        return false;
    copyNumber<int32_t>(head + 2, length, isSwapped());
    return head[1] == static_cast<uint8_t>(Item::Int) && *length >= 0 && *length <= getRest() - headLength;
}

bool ZKTypedStream::writeString(ZKString* s) {
    ZKAssert(s != 0);
    return writeItemWithLength(Item::String, s->getCString(), s->getLength());
}

bool ZKTypedStream::readString(ZKString* s) {
    int32_t length = 0;
    if (!readLengthOfItem(Item::String, &length, "String"))
        return false;
    std::string text(static_cast<size_t>(length), '\0');
    if (!peek(headLength, text.data(), length))
        return false;
    s->setCString(text.c_str());
    skip(int64_t{headLength} + length);
    return true;
}

bool ZKTypedStream::writeBytes(const void* bytes, int32_t length) {
    ZKAssert(length >= 0);
    ZKAssert(length == 0 || bytes);
    return writeItemWithLength(Item::Bytes, bytes, length);
}

bool ZKTypedStream::readBytes(void* bytes, int32_t length) {
    ZKAssert(length >= 0);
    ZKAssert(length == 0 || bytes);
    int32_t storedLength = 0;
    if (!readLengthOfItem(Item::Bytes, &storedLength, nullptr))
        return false;
    if (storedLength != length) {
        ZKLog("ZKTypedStream inconsistency: Bytes of length %i expected.", length);
        return false;
    }
    if (!peek(headLength, bytes, length))
        return false;
    skip(int64_t{headLength} + length);
    return true;
}

void* ZKTypedStream::readBytesWithReturnedLength(int32_t* length) {
    int32_t storedLength = 0;
    *length = -1;
    if (!readLengthOfItem(Item::Bytes, &storedLength, nullptr))
        return nullptr;
    ZKOwnedMemory bytes(ZKMalloc(static_cast<size_t>(std::max(storedLength, 1))));
    if (!readBytes(bytes.get(), storedLength))
        return nullptr;
    *length = storedLength;
    return bytes.release();
}
