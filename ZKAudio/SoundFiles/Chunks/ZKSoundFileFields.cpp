#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"

#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>

namespace {

template <class Number>
Number readNumber(ZKFile* file, bool (ZKFile::*read)(Number*)) {
    Number number = 0;
    if (!(file->*read)(&number))
        ZKSoundFileRaiseCannotReadFile();
    return number;
}

} // namespace

// -- Fields

ZKSoundFileFields::ZKSoundFileFields(ZKData* data, std::endian byteOrder) : _file(ZKNew<ZKFile>()) {
    _file->setDataForReading(data);
    _file->setSwapsBytes(byteOrder == std::endian::big);
}

bool ZKSoundFileFields::readID(std::string_view expected) {
    char id[4];
    int32_t length = sizeof id;
    return _file->readBytes(id, &length) && std::string_view(id, sizeof id) == expected;
}

int8_t ZKSoundFileFields::readChar() { return static_cast<int8_t>(readNumber(_file, &ZKFile::readChar)); }
int16_t ZKSoundFileFields::readShort() { return readNumber(_file, &ZKFile::readShort); }
int32_t ZKSoundFileFields::readInt() { return readNumber(_file, &ZKFile::readInt); }
int64_t ZKSoundFileFields::readInt64() { return readNumber(_file, &ZKFile::readInt64); }

void ZKSoundFileFields::readBytes(void* bytes, int32_t length) {
    int32_t count = length;
    if (length > 0 && (!_file->readBytes(bytes, &count) || count != length))
        ZKSoundFileRaiseCannotReadFile();
}

ZKData* ZKSoundFileFields::readData(int64_t length) {
    const bool canBeThere = length >= 0 && length <= _file->getLongLength();
    ZKData* data = canBeThere ? _file->readDataOfLength(static_cast<int32_t>(length)) : nullptr;
    if (!data || data->getLength() != length)
        ZKSoundFileRaiseCannotReadFile();
    return data;
}

ZKString* ZKSoundFileFields::readText(int64_t length) {
    const ZKLockedBytes bytes(readData(length));
    return ZKString::createWithBytesAndEncoding(bytes.data(), static_cast<int32_t>(length), ZKStringEncodingASCII);
}

ZKString* ZKSoundFileFields::readPaddedText(int64_t length) {
    const ZKLockedBytes bytes(readData(length));
    const auto textLength = std::ranges::find(bytes, uint8_t{0}) - bytes.begin();
    return ZKString::createWithBytesAndEncoding(bytes.data(), static_cast<int32_t>(textLength), ZKStringEncodingASCII);
}

void ZKSoundFileFields::readInts(std::initializer_list<ZKString*> keys, ZKDictionary* dictionary) {
    for (ZKString* key : keys)
        dictionary->setObjectForKey(ZKNumber::createWithInt(readInt()), key);
}

void ZKSoundFileFields::skip(int64_t length) { _file->seekToPosition(_file->getPosition() + length); }

// -- Chunk headers

namespace {

constexpr int32_t headerLength = 8;

ZKSoundFileChunkHeader makeHeader(const uint8_t* bytes, bool isBigEndian) {
    ZKSoundFileChunkHeader header;
    std::memcpy(header.id, bytes, sizeof header.id);
    uint32_t length = 0;
    for (size_t i = 0; i < 4; ++i)
        length |= uint32_t{bytes[4 + i]} << (isBigEndian ? 24 - 8 * i : 8 * i);
    header.length = static_cast<int32_t>(length);
    return header;
}

} // namespace

ZKString* ZKSoundFileChunkHeader::getIDString() const {
    return ZKString::createWithBytesAndEncoding(id, sizeof id, ZKStringEncodingWindowsLatin1);
}

std::optional<ZKSoundFileChunkHeader> ZKSoundFileReadChunkHeader(ZKFile* file, int64_t endPosition,
                                                                 std::span<const std::string_view> knownIDs,
                                                                 std::string_view idAllowedPastEnd) {
    const auto isKnown = [&](const ZKSoundFileChunkHeader& header) {
        return std::ranges::any_of(knownIDs, [&](std::string_view id) { return header.hasID(id); });
    };
    const auto readBytes = [&](uint8_t* bytes, int32_t length) {
        int32_t count = length;
        return file->readBytes(bytes, &count) && count == length;
    };
    const auto reachesBeyondEnd = [&](const ZKSoundFileChunkHeader& header) {
        return file->getPosition() + int64_t{header.length} > endPosition;
    };

    // A file tells no position beyond this one, and what stands there could be found again and again.
    constexpr int64_t greatestPosition = std::numeric_limits<int32_t>::max();
    if (file->getPosition() > std::min(endPosition, greatestPosition) - headerLength)
        return {};
    std::array<uint8_t, headerLength + 1> bytes{};
    if (!readBytes(bytes.data(), headerLength))
        return {};
    const bool isBigEndian = file->getSwapsBytes();
    ZKSoundFileChunkHeader header = makeHeader(bytes.data(), isBigEndian);
    if (!isKnown(header)) {
        // Whether the first byte is the pad byte of the chunk before.
        const ZKSoundFileChunkHeader next = makeHeader(bytes.data() + 1, isBigEndian);
        if (bytes[0] == 0 || isKnown(next) || header.length < 0 || reachesBeyondEnd(header)) {
            if (!readBytes(bytes.data() + headerLength, 1))
                return {};
            header = makeHeader(bytes.data() + 1, isBigEndian);
        }
    }

    const bool mayReachBeyondEnd = header.hasID(idAllowedPastEnd);
    // Who writes into a pipe cannot know the length, and tells the greatest one there is.
    if (header.length < 0 && mayReachBeyondEnd)
        header.length = std::numeric_limits<int32_t>::max();
    if (header.length < 0 || (reachesBeyondEnd(header) && !mayReachBeyondEnd))
        return {};
    return header;
}
