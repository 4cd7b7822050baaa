/*
 * Reads sound file fields one by one and finds the headers of chunks. The readers of
 * ZKSoundFileFields all move the position of one ZKFile, so they must be called in the order in
 * which the fields lie. Whatever is too short ends in refuse, which raises with the path and does
 * not return, so callers need not check results. ZKSoundFileReadChunkHeader works on the bare file
 * instead and answers nothing where no usable header stands, because that is how a walk over
 * chunks ends.
 */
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

// -- Fields

ZKSoundFileFields::ZKSoundFileFields(ZKFile* file) : _file(file), _path(file->getFilePath()) {}

// Opens a file of its own over the data. The constructor above shares the caller's file instead,
// so reading fields there moves the caller's position too.
ZKSoundFileFields::ZKSoundFileFields(ZKData* data, std::endian byteOrder, ZKFilePath* path)
    : _file(ZKNew<ZKFile>()), _path(path) {
    _file->setDataForReading(data);
    _file->setSwapsBytes(byteOrder == std::endian::big);
}

bool ZKSoundFileFields::readID(std::string_view expected) {
    char id[4];
    int32_t length = sizeof id;
    return _file->readBytes(id, &length) && std::string_view(id, sizeof id) == expected;
}

void ZKSoundFileFields::refuse(ZKString* problem) const { ZKSoundFileRaiseCannotReadFile(_path, problem); }

void ZKSoundFileFields::refuseMissingField() const { refuse("The file is damaged: a part of it ends too early."_zk); }

template <class Number>
Number ZKSoundFileFields::readNumber(bool (ZKFile::*read)(Number*)) {
    Number number = 0;
    // One body serves every width, as the ZKFile method comes in as a pointer. Since
    // refuseMissingField does not return, the zero above never reaches a caller.
    if (!(_file->*read)(&number))
        refuseMissingField();
    return number;
}

// The cast fixes the sign whatever the platform's char is. Callers that want 0 to 255 must cast
// once more, as readRegion does.
int8_t ZKSoundFileFields::readChar() { return static_cast<int8_t>(readNumber(&ZKFile::readChar)); }
int16_t ZKSoundFileFields::readShort() { return readNumber(&ZKFile::readShort); }
int32_t ZKSoundFileFields::readInt() { return readNumber(&ZKFile::readInt); }
int64_t ZKSoundFileFields::readInt64() { return readNumber(&ZKFile::readInt64); }

void ZKSoundFileFields::readBytes(void* bytes, int32_t length) {
    int32_t count = length;
    // The count goes in as the wish and comes back as what was read, so both the answer and the
    // count are checked. A length of zero reads nothing and is no error.
    if (length > 0 && (!_file->readBytes(bytes, &count) || count != length))
        refuseMissingField();
}

ZKData* ZKSoundFileFields::readData(int64_t length) {
    // A negative length is refused like a missing field, so callers may pass a difference such as
    // a chunk's length less its fixed part.
    ZKData* data = length >= 0 ? _file->readDataOfLength(length) : nullptr;
    if (!data || data->getLength() != length)
        refuseMissingField();
    return data;
}

ZKString* ZKSoundFileFields::readText(int64_t length) {
    const ZKLockedBytes bytes(readData(length));
    return ZKString::createWithBytesAndEncoding(bytes.data(), static_cast<int32_t>(length), ZKStringEncodingASCII);
}

ZKString* ZKSoundFileFields::readPaddedText(int64_t length) {
    const ZKLockedBytes bytes(readData(length));
    // The whole field is taken from the file even if the text is shorter, so the next field starts
    // in the right place. In a field of 8 bytes, "Kick" and four zeros give 4 characters; without
    // a zero all 8 count.
    const auto textLength = std::ranges::find(bytes, uint8_t{0}) - bytes.begin();
    return ZKString::createWithBytesAndEncoding(bytes.data(), static_cast<int32_t>(textLength), ZKStringEncodingASCII);
}

// The order of the keys is the order of the integers in the file.
void ZKSoundFileFields::readInts(std::initializer_list<ZKString*> keys, ZKDictionary* dictionary) {
    for (ZKString* key : keys)
        dictionary->setObjectForKey(ZKNumber::createWithInt(readInt()), key);
}

int32_t ZKSoundFileFields::readCount(int64_t recordLength, int64_t availableLength) {
    const int32_t count = readInt();
    // The product is taken in 64 bits and cannot overflow. With 176 bytes left and records of 88,
    // a count of 2 passes and 3 is refused, as it needs 264. If the available length is negative,
    // even a count of 0 is refused.
    if (count < 0 || count * recordLength > availableLength)
        refuse(ZKString::createWithFormat("The file is damaged: it has no room for %i records.", count));
    return count;
}

void ZKSoundFileFields::skip(int64_t length) { _file->seekToPosition(_file->getPosition() + length); }

// -- Chunk headers

namespace {

using Header = ZKSoundFileChunkHeader;
using IDs = std::span<const std::string_view>;

bool isAmong(IDs ids, const Header& header) {
    return std::ranges::any_of(ids, [&](std::string_view id) { return header.hasID(id); });
}

// For a header that the file stands behind.
bool reachesBeyond(int64_t endPosition, const Header& header, ZKFile* file) {
    // The position is already that of the content. Content at 108 with a length of 892 just fits
    // an end of 1000; 893 reaches beyond it.
    return file->getPosition() + header.length > endPosition;
}

bool readBytes(ZKFile* file, uint8_t* bytes, int32_t length) {
    int32_t count = length;
    return file->readBytes(bytes, &count) && count == length;
}

Header makeHeader(const uint8_t* bytes, bool isBigEndian) {
    Header header;
    std::memcpy(header.id, bytes, sizeof header.id);
    uint32_t length = 0;
    // The bytes 00 00 01 00 give 256 in big-endian order and 65536 in little-endian order. The sum
    // is unsigned and then widened, so lengths from 2 GB up do not turn negative.
    for (size_t i = 0; i < 4; ++i)
        length |= uint32_t{bytes[4 + i]} << (isBigEndian ? 24 - 8 * i : 8 * i);
    header.length = length;
    return header;
}

// The next header, whether or not the pad byte of the chunk before stands in front of it.
std::optional<Header> findHeader(ZKFile* file, int64_t endPosition, IDs knownIDs) {
    // One byte more than a header, so that a header shifted by a pad byte fits as well.
    std::array<uint8_t, Header::lengthInFile + 1> bytes{};
    if (!readBytes(file, bytes.data(), Header::lengthInFile))
        return {};
    const bool isBigEndian = file->getSwapsBytes();
    const Header header = makeHeader(bytes.data(), isBigEndian);
    // A known id settles the matter before any guess about a pad byte is made.
    if (isAmong(knownIDs, header))
        return header;
    const Header headerAfterPadByte = makeHeader(bytes.data() + 1, isBigEndian);
    // Three signs of a pad byte: a zero where an id would begin, a known id one byte later, or a
    // length that is impossible as it stands. Only the id of the shifted header counts here, since
    // the last byte of its length has not been read yet.
    const bool hasPadByte =
        bytes[0] == 0 || isAmong(knownIDs, headerAfterPadByte) || reachesBeyond(endPosition, header, file);
    if (!hasPadByte)
        return header;
    // The ninth byte completes the shifted header and puts the file right behind it, as the check
    // of the length expects.
    if (!readBytes(file, bytes.data() + Header::lengthInFile, 1))
        return {};
    return makeHeader(bytes.data() + 1, isBigEndian);
}

} // namespace

ZKString* ZKSoundFileChunkHeader::getIDString() const {
    // An unknown or damaged id may hold bytes beyond ASCII.
    return ZKString::createWithBytesAndEncoding(id, sizeof id, ZKStringEncodingWindowsLatin1);
}

std::optional<ZKSoundFileChunkHeader> ZKSoundFileReadChunkHeader(ZKFile* file, int64_t endPosition,
                                                                 std::span<const std::string_view> knownIDs,
                                                                 std::string_view idAllowedPastEnd) {
    // A header needs 8 bytes: with an end of 1000, position 992 is the last that will do.
    if (file->getPosition() > endPosition - Header::lengthInFile)
        return {};
    const std::optional<Header> header = findHeader(file, endPosition, knownIDs);
    const bool isWhole = header && !reachesBeyond(endPosition, *header, file);
    // A header let through past the end keeps the length that the file tells, so the caller must
    // limit it itself.
    return isWhole || (header && header->hasID(idAllowedPastEnd)) ? header : std::nullopt;
}
