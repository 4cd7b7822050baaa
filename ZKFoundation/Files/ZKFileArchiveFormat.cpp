/*
 * Translates the header and the records of an archive between bytes and structs. Both directions
 * share the offsets below, so a field must be moved for both at once. The functions touch no file
 * and check no buffer length: the caller supplies 20 bytes for a header and 556 for a record.
 */
#include "ZKFoundation/Files/ZKFileArchiveFormat.h"

#include <algorithm>

namespace {

constexpr std::string_view magic = "ZKFA";

namespace record {
constexpr size_t recordSize = 0; // a reserved word follows
constexpr size_t size = ZKFileArchiveEntry::positionOfSize;
constexpr size_t dataWord = 16;
constexpr size_t encodingParameter = 24;
constexpr size_t encoding = 28;
constexpr size_t parent = 32;
// The name has 512 bytes up to the time stamp: 255 units of two bytes and a closing zero. The time
// stamp's 8 bytes end the record at 556.
constexpr size_t name = 36;
constexpr size_t timeStamp = 548;
} // namespace record

template <class Number>
Number load(const uint8_t* bytes) {
    // The first byte weighs most: 0x01, 0x02 gives 258. Going byte by byte needs no alignment.
    Number number = 0;
    for (size_t index = 0; index < sizeof(Number); ++index)
        number = static_cast<Number>(number << 8 | bytes[index]);
    return number;
}

} // namespace

std::optional<ZKFileArchiveHeader> ZKFileArchiveHeader::decode(const uint8_t* bytes) {
    const ZKFileArchiveHeader header = {
        .headerSize = load<uint32_t>(bytes + 4),
        .reserved = load<uint32_t>(bytes + 8),
        .isCompact = load<uint32_t>(bytes + 12) != 0,
        .countOfEntries = load<uint32_t>(bytes + positionOfCount),
    };
    // A header longer than 20 bytes is accepted, since headerSize tells where the records begin; a
    // shorter one would overlap its own fields.
    if (!std::equal(magic.begin(), magic.end(), bytes) || header.headerSize < length)
        return std::nullopt;
    return header;
}

void ZKFileArchiveHeader::encode(uint8_t* bytes) const {
    std::copy(magic.begin(), magic.end(), bytes);
    ZKStoreBigEndian(headerSize, bytes + 4);
    ZKStoreBigEndian(reserved, bytes + 8);
    ZKStoreBigEndian(uint32_t{isCompact}, bytes + 12);
    ZKStoreBigEndian(countOfEntries, bytes + positionOfCount);
}

ZKFileArchiveEntry ZKFileArchiveEntry::decode(const uint8_t* bytes, std::u16string& name) {
    name.clear();
    for (size_t place = record::name; place < record::timeStamp; place += 2) {
        const char16_t unit = load<uint16_t>(bytes + place);
        if (unit == 0)
            break;
        name += unit;
    }
    // The positions and isUnusable keep their defaults, as the bytes do not tell them.
    return {
        .recordSize = load<uint32_t>(bytes + record::recordSize),
        .size = load<uint64_t>(bytes + record::size),
        .dataWord = load<uint64_t>(bytes + record::dataWord),
        .encodingParameter = load<uint32_t>(bytes + record::encodingParameter),
        .encoding = load<uint32_t>(bytes + record::encoding),
        .parent = load<uint32_t>(bytes + record::parent),
        .timeStamp = load<uint64_t>(bytes + record::timeStamp),
    };
}

void ZKFileArchiveEntry::encode(std::u16string_view name, uint8_t* bytes) const {
    // The zeros also end the name and fill the reserved word. The name must have passed
    // isUsableName: more than 256 units would run into the time stamp.
    std::fill_n(bytes, recordLength, uint8_t{0});
    ZKStoreBigEndian(recordSize, bytes + record::recordSize);
    ZKStoreBigEndian(size, bytes + record::size);
    ZKStoreBigEndian(dataWord, bytes + record::dataWord);
    ZKStoreBigEndian(encodingParameter, bytes + record::encodingParameter);
    ZKStoreBigEndian(encoding, bytes + record::encoding);
    ZKStoreBigEndian(parent, bytes + record::parent);
    for (size_t index = 0; index < name.size(); ++index)
        ZKStoreBigEndian(static_cast<uint16_t>(name[index]), bytes + record::name + 2 * index);
    ZKStoreBigEndian(timeStamp, bytes + record::timeStamp);
}

bool ZKFileArchiveEntry::isUsableName(std::u16string_view name) {
    return !name.empty() && name.size() <= longestName && name != u"." && name != u".." &&
           name.find_first_of(u"/\\") == name.npos;
}
