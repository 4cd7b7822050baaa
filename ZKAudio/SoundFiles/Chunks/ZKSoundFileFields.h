#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <bit>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string_view>

/// Takes the fields of a sound file's header and chunks from the file, one after the other. What is not there raises
/// ZKSoundFileCannotReadFileException, and no length that a file tells makes this allocate more than the file holds.
class ZKSoundFileFields {
public:
    explicit ZKSoundFileFields(ZKFile* file);
    /// For the content of a chunk. The path is that of its file, if it lies in one.
    ZKSoundFileFields(ZKData* data, std::endian byteOrder, ZKFilePath* path = nullptr);

    /// Takes four characters, and tells whether they are these.
    bool readID(std::string_view expected);
    int8_t readChar();
    int16_t readShort();
    int32_t readInt();
    int64_t readInt64();
    void readBytes(void* bytes, int32_t length);
    ZKData* readData(int64_t length);
    /// All of the bytes, as ASCII.
    ZKString* readText(int64_t length);
    /// Text that ends at the first zero byte of its field.
    ZKString* readPaddedText(int64_t length);
    /// Puts one integer after the other into the dictionary.
    void readInts(std::initializer_list<ZKString*> keys, ZKDictionary* dictionary);
    /// Takes the number of records that follow, which must have room in what is left of their chunk.
    int32_t readCount(int64_t recordLength, int64_t availableLength);
    void skip(int64_t length);

    /// Raises ZKSoundFileCannotReadFileException.
    [[noreturn]] void refuse(ZKString* problem) const;

private:
    [[noreturn]] void refuseMissingField() const;
    template <class Number>
    Number readNumber(bool (ZKFile::*read)(Number*));

    ZKRef<ZKFile> _file;
    ZKRef<ZKFilePath> _path;
};

/// What stands before each piece of a RIFF WAVE or AIFF file.
struct ZKSoundFileChunkHeader {
    static constexpr int32_t lengthInFile = 8;

    char id[4];
    int64_t length; ///< of the content

    bool hasID(std::string_view other) const { return std::string_view(id, sizeof id) == other; }
    ZKString* getIDString() const;
};

/// Nothing when there is no header that makes sense. Finds its way over the pad byte after a chunk of odd length, which
/// some programs leave out. The known ids are what it trusts; a chunk that reaches beyond the end must have the last
/// id: sound that was cut off.
std::optional<ZKSoundFileChunkHeader> ZKSoundFileReadChunkHeader(ZKFile* file, int64_t endPosition,
                                                                 std::span<const std::string_view> knownIDs,
                                                                 std::string_view idAllowedPastEnd);
