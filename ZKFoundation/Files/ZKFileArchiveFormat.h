#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// How an archive begins.
struct ZKFileArchiveHeader {
    static constexpr int32_t length = 20;
    static constexpr int64_t positionOfCount = 16;

    uint32_t headerSize = length; ///< where the first record stands
    uint32_t reserved = 0;
    /// All records stand in a row, before all data. Otherwise each record is followed by the room for its data.
    bool isCompact = false;
    uint32_t countOfEntries = 0;

    /// Nothing when the bytes begin no archive.
    static std::optional<ZKFileArchiveHeader> decode(const uint8_t* bytes);
    void encode(uint8_t* bytes) const;
};

/// A folder or file of an archive, as its record tells.
struct ZKFileArchiveEntry {
    static constexpr int32_t recordLength = 556;
    static constexpr size_t longestName = 255;
    static constexpr int64_t positionOfSize = 8;
    static constexpr uint64_t directoryFlag = uint64_t{1} << 63;

    uint32_t recordSize = recordLength;
    uint64_t size = 0;     ///< of the file; has the flag for a folder; 0 for a free record
    uint64_t dataWord = 0; ///< how many bytes are kept behind the record; in a compact archive, where the data lies
    uint32_t encodingParameter = 0;
    uint32_t encoding = 0;
    uint32_t parent = 0;    ///< the number of the folder's entry, 0 for the root
    uint64_t timeStamp = 0; ///< seconds since 1 January 1970, both in local time

    // What the record does not hold.
    int64_t recordPosition = 0;
    int64_t dataPosition = 0;
    bool isUnusable = false; ///< a name that could lead elsewhere, or data that is not there: kept, and not shown

    /// The data word as a distance in the file: no farther than distances can be added up.
    int64_t getDataWord() const { return static_cast<int64_t>(std::min(dataWord, uint64_t{1} << 60)); }
    bool isFree() const { return size == 0; }
    bool isLive() const { return size != 0 && !isUnusable; }
    bool isDirectory() const { return isLive() && (size & directoryFlag); }
    bool isFile() const { return isLive() && !(size & directoryFlag); }

    static ZKFileArchiveEntry decode(const uint8_t* bytes, std::u16string& name);
    void encode(std::u16string_view name, uint8_t* bytes) const;

    /// Whether the name is that of something in a folder, and no way to another one.
    static bool isUsableName(std::u16string_view name);
};

/// Numbers in an archive are big-endian.
template <class Number>
void ZKStoreBigEndian(Number number, uint8_t* bytes) {
    for (size_t index = sizeof(Number); index-- > 0; number = static_cast<Number>(number >> 8))
        bytes[index] = static_cast<uint8_t>(number);
}
