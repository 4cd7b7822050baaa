/*
 * Turns bytes into UTF-16 units and back. The 8-bit encodings are tables built at compile time,
 * while UTF-8 and URL text have converters of their own; two entry functions choose by the
 * encoding, close the result with a 0 and return its length without that 0. The target therefore
 * needs one place more than the longest result. What an 8-bit encoding does not know becomes a
 * replacement, but a single ill-formed UTF-8 sequence makes the whole conversion yield nothing.
 */
#include "ZKFoundation/Text/ZKStringEncoding.h"

#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKStringForms.h"

#include <array>
#include <cstring>
#include <string>
#include <string_view>

using namespace std::string_view_literals;

namespace {

// The characters of the bytes from 0x80 on; 0 where a byte stands for nothing.
using UpperHalf = std::array<char16_t, 0x80>;

// These characters, and after them those whose number is the byte itself.
constexpr UpperHalf beginningWith(std::u16string_view characters) {
    UpperHalf upperHalf{};
    // With 32 characters given, index 32 is the first that stands for itself: 0x80 + 32 is 0xA0.
    for (size_t i = 0; i < upperHalf.size(); ++i)
        upperHalf[i] = i < characters.size() ? characters[i] : static_cast<char16_t>(0x80 + i);
    return upperHalf;
}

// An 8-bit encoding as its table, and laid out so that conversions need not search it.
class EightBitEncoding {
public:
    // Knows printable ASCII alone, which stands in no table.
    constexpr EightBitEncoding() {
        // Both directions begin with replacements, so whatever is not mapped later converts to
        // one.
        _characters.fill(ZKReplacementCharacter);
        _latinBytes.fill(static_cast<uint8_t>(ZKReplacementByte));
        for (char16_t character = 0x20; character <= 0x7E; ++character)
            map(character, character);
    }
    constexpr explicit EightBitEncoding(const UpperHalf& upperHalf, bool hasDelete = false) : EightBitEncoding() {
        // Byte 0 is left out, because an entry with that byte marks the end of the table.
        for (char16_t control = 0x01; control < 0x20; ++control)
            add(control, control);
        if (hasDelete)
            add(0x7F, 0x7F);
        for (size_t i = 0; i < upperHalf.size(); ++i)
            if (upperHalf[i])
                add(0x80 + i, upperHalf[i]);
    }

    constexpr const ZKEncodingTableEntry* getTable() const { return _table.data(); }

    char16_t getCharacter(uint8_t byte) const { return _characters[byte]; }

    uint8_t getByte(char16_t character) const {
        // Characters below 0x100 are looked up directly. Others, such as "€", are searched for in
        // the table up to the entry whose byte is 0.
        if (character < _latinBytes.size())
            return _latinBytes[character];
        for (const ZKEncodingTableEntry* entry = getTable(); entry->byte; ++entry)
            if (entry->character == character)
                return entry->byte;
        return static_cast<uint8_t>(ZKReplacementByte);
    }

private:
    // Enters the pair in the public table and in both lookup arrays, which keeps the three in
    // step.
    constexpr void add(size_t byte, char16_t character) {
        _table[_count++] = {static_cast<uint8_t>(byte), character};
        map(byte, character);
    }
    constexpr void map(size_t byte, char16_t character) {
        _characters[byte] = character;
        if (character < _latinBytes.size())
            _latinBytes[character] = static_cast<uint8_t>(byte);
    }

    // Room for 31 control characters, delete and 128 upper bytes, 160 in all, and one entry that
    // stays zero as the end.
    std::array<ZKEncodingTableEntry, 0xA1> _table{};
    size_t _count = 0;
    std::array<char16_t, 0x100> _characters{};
    std::array<uint8_t, 0x100> _latinBytes{}; // by character
};

constexpr EightBitEncoding macRoman(beginningWith(u"ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü"
                                                  u"†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªºΩæø"
                                                  u"¿¡¬√ƒ≈∆«»…\u00A0ÀÃÕŒœ–—“”‘’÷◊ÿŸ⁄€‹›ﬁﬂ"
                                                  u"‡·‚„‰ÂÊÁËÈÍÎÏÌÓÔ\uF8FFÒÚÛÙıˆ˜¯˘˙˚¸˝˛ˇ"sv));
// The `sv` suffix keeps the zeros inside the text; a view made from a bare pointer would end at
// the first of them.
constexpr EightBitEncoding windowsLatin1(beginningWith(u"€\0‚ƒ„…†‡ˆ‰Š‹Œ\0Ž\0\0‘’“”•–—˜™š›œ\0žŸ"sv), true);
constexpr EightBitEncoding isoLatin1(beginningWith(u""sv), true);
constexpr EightBitEncoding nextStep(beginningWith(u"\u00A0ÀÁÂÃÄÅÇÈÉÊËÌÍÎÏÐÑÒÓÔÕÖÙÚÛÜÝÞµ×÷"
                                                  u"©¡¢£⁄¥ƒ§¤’“«‹›ﬁﬂ®–†‡·¦¶•‚„”»…‰¬¿"
                                                  u"¹ˋ´ˆ˜¯˘˙¨²˚¸³˝˛ˇ—±¼½¾àáâãäåçèéêëì"
                                                  u"ÆíªîïðñŁØŒºòóôõöæùúûıüýłøœßþÿ\uFFFD\uFFFD"sv));
constexpr EightBitEncoding ascii(UpperHalf{});
// Its table is empty, and by this `ZKGetEncodingTable` tells that there is none to hand out.
constexpr EightBitEncoding unknownEncoding;

const EightBitEncoding& getEightBitEncoding(int32_t encoding) {
    switch (encoding) {
    case ZKStringEncodingMacRoman: return macRoman;
    case ZKStringEncodingWindowsLatin1: return windowsLatin1;
    case ZKStringEncodingISOLatin1: return isoLatin1;
    case ZKStringEncodingNextStep: return nextStep;
    case ZKStringEncodingASCII: return ascii;
    default: return unknownEncoding;
    }
}

// -- Bytes to UTF-16

int32_t convertEightBitBytes(const uint8_t* source, char16_t* target, int32_t encoding, int32_t byteCount) {
    const EightBitEncoding& eightBitEncoding = getEightBitEncoding(encoding);
    for (int32_t i = 0; i < byteCount; ++i)
        target[i] = eightBitEncoding.getCharacter(source[i]);
    return byteCount;
}

// The number of bytes of the well-formed sequence at the source, or 0.
int32_t getUTF8SequenceLength(const uint8_t* source, const uint8_t* end) {
    uint8_t lead = source[0];
    // 0x80 to 0xBF continue a sequence and cannot begin one. 0xC0 and 0xC1 could only spell ASCII
    // in two bytes, and from 0xF5 on the code point would exceed 0x10FFFF.
    int32_t length = lead < 0x80 ? 1 : lead < 0xC2 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 0;
    // Refuses a sequence cut off by the end, before the loop reads the bytes behind the lead.
    if (length > end - source)
        return 0;
    for (int32_t i = 1; i < length; ++i)
        if ((source[i] & 0xC0) != 0x80)
            return 0;
    // Too long a form of a shorter sequence, or beyond the last code point.
    bool isOutOfRange =
        (lead == 0xE0 && source[1] < 0xA0) || (lead == 0xF0 && source[1] < 0x90) || (lead == 0xF4 && source[1] > 0x8F);
    // E0 9F BF would read as 0x7FF, which has a two-byte form, and F4 90 80 80 as 0x110000; both
    // give 0.
    return isOutOfRange ? 0 : length;
}

char32_t readUTF8Sequence(const uint8_t* source, int32_t length) {
    // Indexed by the length of the sequence. For E2 82 AC the lead leaves 2; six bits from each of
    // the others make it 0x82 and then 0x20AC, the euro sign.
    constexpr uint8_t payloadOfLead[] = {0, 0x7F, 0x1F, 0x0F, 0x07};
    char32_t codePoint = source[0] & payloadOfLead[length];
    for (int32_t i = 1; i < length; ++i)
        codePoint = codePoint << 6 | (source[i] & 0x3F);
    return codePoint;
}

int32_t convertUTF8Bytes(const uint8_t* source, char16_t* target, int32_t byteCount) {
    const uint8_t* end = source + byteCount;
    char16_t* next = target;
    while (source < end) {
        if (*source < 0x80) {
            *next++ = *source++;
            continue;
        }
        int32_t length = getUTF8SequenceLength(source, end);
        // Units written so far do not count: the caller gets 0, as for an empty text, and puts the
        // terminator at the front.
        if (!length)
            return 0;
        char32_t codePoint = readUTF8Sequence(source, length);
        source += length;
        // A code point beyond 16 bits becomes a surrogate pair. 0x1F600 less 0x10000 is 0xF600,
        // whose upper bits 0x3D give D83D; the lower ten bits, 0x200, give DE00. The subtraction
        // does not touch those ten bits, so the second line leaves it out.
        if (codePoint < 0x10000) {
            *next++ = static_cast<char16_t>(codePoint);
        } else {
            *next++ = static_cast<char16_t>(0xD800 + ((codePoint - 0x10000) >> 10));
            *next++ = static_cast<char16_t>(0xDC00 + (codePoint & 0x3FF));
        }
    }
    return static_cast<int32_t>(next - target);
}

int32_t convertURLBytes(const uint8_t* source, char16_t* target, int32_t byteCount) {
    const uint8_t* end = source + byteCount;
    char16_t* next = target;
    while (source < end) {
        uint8_t byte = *source++;
        if (byte == '%') {
            // A percent sign needs two more bytes behind it, which are read below.
            ZKAssertNamed(end - source > 1, "byteLength > 1");
            // If the two bytes are no escape, the source stays where it is: the percent sign
            // stands for itself and the two are read as ordinary characters.
            if (const std::optional<uint8_t> escaped = ZKDecodeEscape(source[0], source[1])) {
                byte = *escaped;
                source += 2;
            }
        }
        *next++ = windowsLatin1.getCharacter(byte);
    }
    return static_cast<int32_t>(next - target);
}

// -- UTF-16 to bytes

int32_t convertToEightBitBytes(const char16_t* source, uint8_t* target, int32_t encoding, int32_t unitCount) {
    const EightBitEncoding& eightBitEncoding = getEightBitEncoding(encoding);
    for (int32_t i = 0; i < unitCount; ++i)
        target[i] = eightBitEncoding.getByte(source[i]);
    return unitCount;
}

bool isHighSurrogate(char16_t character) { return (character & 0xFC00) == 0xD800; }
bool isLowSurrogate(char16_t character) { return (character & 0xFC00) == 0xDC00; }

uint8_t* writeUTF8Sequence(char32_t codePoint, uint8_t* target) {
    constexpr uint8_t markOfLead[] = {0, 0x00, 0xC0, 0xE0, 0xF0};
    int32_t length = codePoint < 0x80 ? 1 : codePoint < 0x800 ? 2 : codePoint < 0x10000 ? 3 : 4;
    // Fills the sequence from its end, six bits at a time; what is left goes into the lead. 0x20AC
    // gives AC, then 82, then E2.
    for (int32_t i = length - 1; i > 0; --i) {
        target[i] = static_cast<uint8_t>(0x80 | (codePoint & 0x3F));
        codePoint >>= 6;
    }
    target[0] = static_cast<uint8_t>(markOfLead[length] | codePoint);
    return target + length;
}

int32_t convertToUTF8Bytes(const char16_t* source, uint8_t* target, int32_t unitCount) {
    uint8_t* next = target;
    for (int32_t i = 0; i < unitCount; ++i) {
        char32_t codePoint = source[i];
        // Joins a surrogate pair and steps over its second unit: D83D and DE00 give 0x10000 +
        // (0x3D << 10 | 0x200), which is 0x1F600. The bound is tested before the next unit is
        // read.
        if (isHighSurrogate(source[i]) && i + 1 < unitCount && isLowSurrogate(source[i + 1]))
            codePoint = 0x10000 + ((codePoint & 0x3FF) << 10 | (source[++i] & 0x3FF));
        next = writeUTF8Sequence(codePoint, next);
    }
    return static_cast<int32_t>(next - target);
}

int32_t convertToURLBytes(const char16_t* source, char* target, int32_t unitCount) {
    // Goes through ISO Latin-1 first, one byte a unit, so a character outside it is escaped as the
    // replacement byte.
    std::string latin(static_cast<size_t>(unitCount), '\0');
    convertToEightBitBytes(source, reinterpret_cast<uint8_t*>(latin.data()), ZKStringEncodingISOLatin1, unitCount);
    return ZKPercentEncode(latin.data(), target, unitCount);
}

} // namespace

const ZKEncodingTableEntry* ZKGetEncodingTable(int32_t encoding) {
    const ZKEncodingTableEntry* table = getEightBitEncoding(encoding).getTable();
    return table->byte ? table : nullptr;
}

// The target needs room for `byteCount` + 1 units. No encoding gives more units than bytes: four
// bytes of UTF-8 make two at most when they form one sequence, and an escape of three makes one.
int32_t ZKConvertBytesToUniChars(const void* source, char16_t* target, int32_t sourceEncoding, int32_t byteCount) {
    ZKAssert(sourceEncoding != ZKStringEncodingUndefined);
    const auto* bytes = static_cast<const uint8_t*>(source);
    int32_t unitCount = 0;
    switch (sourceEncoding) {
    case ZKStringEncodingUTF8: unitCount = convertUTF8Bytes(bytes, target, byteCount); break;
    case ZKStringEncodingURL: unitCount = convertURLBytes(bytes, target, byteCount); break;
    default: unitCount = convertEightBitBytes(bytes, target, sourceEncoding, byteCount);
    }
    target[unitCount] = 0;
    return unitCount;
}

// The target needs up to three bytes a unit, for UTF-8 and for escapes, and one more for the
// closing 0.
int32_t ZKConvertUniCharsToBytes(const char16_t* source, void* target, int32_t destEncoding, int32_t unitCount) {
    ZKAssert(destEncoding != ZKStringEncodingUndefined);
    auto* bytes = static_cast<uint8_t*>(target);
    int32_t byteCount = 0;
    switch (destEncoding) {
    case ZKStringEncodingUTF8: byteCount = convertToUTF8Bytes(source, bytes, unitCount); break;
    case ZKStringEncodingURL: byteCount = convertToURLBytes(source, static_cast<char*>(target), unitCount); break;
    default: byteCount = convertToEightBitBytes(source, bytes, destEncoding, unitCount);
    }
    bytes[byteCount] = 0;
    return byteCount;
}

bool ZKDetectUnicodeByteOrderMark(const void* dataSource, int32_t byteCount, int32_t* encoding, bool* isSwapped) {
    ZKAssert(dataSource);
    // UTF-16 text has an even number of bytes, so three bytes that begin with FF FE are not taken
    // for it.
    if (byteCount < 2 || byteCount % 2 != 0)
        return false;
    char16_t mark = 0;
    std::memcpy(&mark, dataSource, sizeof mark);
    if (mark != 0xFEFF && mark != 0xFFFE)
        return false;
    // Both results may be null, and they are written when a mark was found and not otherwise. A
    // caller can thus set its defaults beforehand.
    if (encoding)
        *encoding = ZKStringEncodingUnicode;
    if (isSwapped)
        *isSwapped = mark == 0xFFFE;
    return true;
}

// "a b/" becomes "a+b%2F". The text ends at `byteCount` or at a zero byte before it, and the
// target needs three bytes for each of the source and one for the 0.
int32_t ZKPercentEncode(const char* source, char* target, int32_t byteCount) {
    constexpr char digits[] = "0123456789ABCDEF";
    char* next = target;
    for (int32_t i = 0; i < byteCount && source[i]; ++i) {
        // Unsigned, so that the shift below gives an index from 0 to 15 for bytes from 0x80 on
        // too.
        auto byte = static_cast<uint8_t>(source[i]);
        // Setting bit 0x20 lays capitals on small letters, 0x41 on 0x61, so one range covers both.
        bool isLetterOrDigit = (byte >= '0' && byte <= '9') || ((byte | 0x20) >= 'a' && (byte | 0x20) <= 'z');
        if (isLetterOrDigit) {
            *next++ = source[i];
        } else if (byte == ' ') {
            *next++ = '+';
        } else {
            *next++ = '%';
            *next++ = digits[byte >> 4];
            *next++ = digits[byte & 0xF];
        }
    }
    *next = '\0';
    return static_cast<int32_t>(next - target);
}
