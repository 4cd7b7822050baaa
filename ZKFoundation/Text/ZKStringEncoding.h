#pragma once

#include <cstdint>

/// The numbers under which files, archives and callers name an encoding. Functions take them as plain integers: other
/// numbers come from outside and mean "ASCII alone".
enum ZKStringEncoding : int32_t {
    ZKStringEncodingMacRoman = 0,
    ZKStringEncodingWindowsLatin1 = 1, ///< code page 1252, the 8-bit form of every string
    ZKStringEncodingISOLatin1 = 2,
    ZKStringEncodingNextStep = 3,
    ZKStringEncodingASCII = 4,
    ZKStringEncodingUnicode = 5, ///< UTF-16 in the machine's byte order; strings read and write it themselves
    ZKStringEncodingUTF8 = 1000,
    ZKStringEncodingURL = 1001,       ///< percent escapes over ISO 8859-1 bytes
    ZKStringEncodingUndefined = 9999, ///< strings read it as UTF-8
};

/// What stands for a character that the other side of a conversion does not have.
constexpr char16_t ZKReplacementCharacter = 0xFFFD;
constexpr char ZKReplacementByte = 0x1A;

/// One byte of an 8-bit encoding and the UTF-16 unit that it stands for; a table ends with byte 0.
struct ZKEncodingTableEntry {
    uint8_t byte;
    char16_t character;
};

/// The table of encodings 0 to 4, else null. Printable ASCII stands in none: it is the same everywhere.
const ZKEncodingTableEntry* ZKGetEncodingTable(int32_t encoding);

/// Writes the units and a zero unit, and answers the number of units: 0 for ill-formed UTF-8. The target holds one unit
/// more than there are bytes.
int32_t ZKConvertBytesToUniChars(const void* source, char16_t* target, int32_t encoding, int32_t byteCount);

/// Writes the bytes and a NUL, and answers the number of bytes. The target holds four bytes a unit and four more.
int32_t ZKConvertUniCharsToBytes(const char16_t* source, void* target, int32_t encoding, int32_t unitCount);

/// Whether the bytes begin with a byte-order mark of UTF-16. Then sets the encoding, and whether the bytes of each unit
/// stand in the other order than the machine's; either pointer may be null.
bool ZKDetectUnicodeByteOrderMark(const void* dataSource, int32_t byteCount, int32_t* encoding, bool* isSwapped);

/// Writes a blank as "+", letters and digits as they are, other bytes as "%" and two digits, and a NUL. Stops at a NUL;
/// answers the number of bytes. The target holds three bytes for each of the source and one more.
int32_t ZKPercentEncode(const char* source, char* target, int32_t byteCount);
