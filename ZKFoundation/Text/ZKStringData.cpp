// Strings as bytes: in other encodings, in files and in archives.

#include "Platform/Digest.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <limits>

static_assert(std::endian::native == std::endian::little, "Files and archives hold UTF-16 text little-endian.");

// -- To bytes

std::string ZKString::convertToEncoding(int32_t encoding) const {
    if (_length == 0)
        return {};
    if (encoding == ZKStringEncodingWindowsLatin1 && !hasUniChars())
        return std::string(getCStringView());
    // The units are taken as they lie in memory, without a mark or a terminator: three units give
    // six bytes.
    if (encoding == ZKStringEncodingUnicode)
        return {reinterpret_cast<const char*>(getUniChars()), static_cast<size_t>(_length) * sizeof(char16_t)};
    // Four bytes a unit are enough: UTF-8 and a percent escape need at most three, and a surrogate
    // pair takes four for its two units. The other four leave room for the 0 that the converter
    // writes behind the text.
    std::string bytes(static_cast<size_t>(_length) * 4 + 4, '\0');
    bytes.resize(static_cast<size_t>(ZKConvertUniCharsToBytes(getUniChars(), bytes.data(), encoding, _length)));
    return bytes;
}

std::string ZKString::getUTF8String() const {
    // ASCII has the same bytes in UTF-8 and can be copied. Where `char` is signed, bytes from 0x80
    // on are negative and lead to the conversion.
    const bool isASCII = !hasUniChars() && std::ranges::all_of(getCStringView(), [](char c) { return c > 0; });
    return isASCII ? std::string(getCStringView()) : convertToEncoding(ZKStringEncodingUTF8);
}

// The result has one of two owners. For Windows Latin-1 with an 8-bit form at hand it is the
// string's own buffer; otherwise it is a new block from `ZKMalloc`, for which the string must not
// be empty.
char* ZKString::getBytesInEncoding(int32_t encoding) const {
    const char* chars = _chars.load(std::memory_order_acquire);
    if (encoding == ZKStringEncodingWindowsLatin1 && chars)
        return const_cast<char*>(chars);
    ZKAssertNamed(_length != 0, "_uniCharLength");
    const std::string text = convertToEncoding(encoding);
    // Two zero bytes end the text in any encoding; a single one would not end UTF-16.
    const size_t terminatorSize = sizeof(char16_t);
    auto* bytes = static_cast<char*>(ZKMalloc(text.size() + terminatorSize));
    std::memcpy(bytes, text.data(), text.size());
    std::memset(bytes + text.size(), 0, terminatorSize);
    return bytes;
}

namespace {

ZKData* createData(const std::string& bytes) {
    if (bytes.empty())
        return ZKNew<ZKData>().autorelease();
    // `ZKData` takes its length as an `int32_t`, so the size is checked before it is narrowed.
    ZKAssert(bytes.size() <= std::numeric_limits<int32_t>::max());
    return ZKData::createWithBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
}

} // namespace

ZKData* ZKString::getDataInEncoding(int32_t encoding) const { return createData(convertToEncoding(encoding)); }

// "ab" gives 6 bytes as UTF-16 and 3 as UTF-8. An empty string gives a single zero byte, even as
// UTF-16.
ZKData* ZKString::getNullTerminatedDataInEncoding(int32_t encoding) const {
    std::string bytes = convertToEncoding(encoding);
    const bool hasWideTerminator = encoding == ZKStringEncodingUnicode && _length > 0;
    bytes.append(hasWideTerminator ? sizeof(char16_t) : 1, '\0');
    return createData(bytes);
}

// The digest is taken over the 8-bit form. Its 16 bytes become 32 digits, since `%02x` keeps a
// leading zero: 10 is written as "0a".
ZKString* ZKString::getMD5String() const {
    const std::string_view chars = getCStringView();
    ZKRef<ZKString> digits = ZKNew<ZKString>();
    for (uint8_t byte : platform::md5(chars.data(), chars.size()))
        digits->appendFormat("%02x", byte);
    digits->makeImmutable();
    return digits.autorelease();
}

// -- From bytes

namespace {

constexpr char16_t byteOrderMark = 0xFEFF;
constexpr char16_t swappedByteOrderMark = 0xFFFE;

// An odd byte at the end is left out.
std::u16string readUnicodeBytes(const void* bytes, int32_t length, bool isSwapped) {
    // The division rounds down: 5 bytes give 2 units.
    std::u16string units(static_cast<size_t>(length) / sizeof(char16_t), u'\0');
    if (units.empty())
        return units;
    const size_t byteCount = units.size() * sizeof(char16_t);
    // Copied and not cast, since the source may lie at an odd address.
    std::memcpy(units.data(), bytes, byteCount);
    if (isSwapped)
        ZKSwapBytesArray(units.data(), static_cast<int32_t>(byteCount), ZKSwapInt16);
    return units;
}

} // namespace

void ZKString::appendBytesInEncoding(const void* bytes, int32_t length, int32_t encoding) {
    ZKAssert(length >= 0);
    // A string that cannot change ignores the call without an error.
    if (!canChange() || length == 0)
        return;
    ZKAssert(bytes);
    if (encoding == ZKStringEncodingWindowsLatin1 && !hasUniChars()) {
        const auto* chars = static_cast<const char*>(bytes);
        // The text stops at a zero byte if one comes before `length`.
        appendToForm(_chars, chars, static_cast<int32_t>(strnlen(chars, static_cast<size_t>(length))));
    } else if (encoding == ZKStringEncodingUnicode) {
        // A byte order mark is not looked for here and would be appended as a character;
        // `initWithDataAndEncoding` takes it off itself.
        const std::u16string text = readUnicodeBytes(bytes, length, false);
        appendCharacters(text.data(), static_cast<int32_t>(text.size()));
    } else {
        // Most texts are short: they are converted without other memory.
        std::array<char16_t, 128> shortText;
        std::u16string longText;
        // The converter writes a 0 behind its units. 127 bytes and that 0 just fill the array; 128
        // would need a 129th place. In the long text the 0 falls on the string's own terminator.
        if (length >= static_cast<int32_t>(shortText.size()))
            longText.resize(static_cast<size_t>(length));
        char16_t* text = longText.empty() ? shortText.data() : longText.data();
        // The converter asserts that the encoding is known, so undefined bytes are read as UTF-8.
        const int32_t knownEncoding = encoding == ZKStringEncodingUndefined ? ZKStringEncodingUTF8 : encoding;
        // Ill-formed UTF-8 converts to 0 units, and then nothing is appended.
        appendCharacters(text, ZKConvertBytesToUniChars(bytes, text, knownEncoding, length));
    }
}

ZKString* ZKString::createWithDataAndEncoding(ZKData* data, int32_t encoding) {
    ZKRef<ZKString> string = ZKNew<ZKString>();
    string->initWithDataAndEncoding(data, encoding);
    return string.autorelease();
}

ZKString* ZKString::initWithDataAndEncoding(ZKData* data, int32_t encoding) {
    ZKAssert(data);
    const ZKLockedBytes bytes(data);
    const auto length = static_cast<int32_t>(bytes.size());
    bool isSwapped = false;
    // A byte order mark in the data overrules the encoding that the caller gave. Without one, both
    // variables keep their values.
    if (length > 0)
        ZKDetectUnicodeByteOrderMark(bytes.data(), length, &encoding, &isSwapped);
    if (encoding == ZKStringEncodingUnicode) {
        const std::u16string text = readUnicodeBytes(bytes.data(), length, isSwapped);
        // The bytes FE FF 00 41 are found to be swapped and become FEFF 0041. The mark is then
        // skipped by adding `hasMark` as 1, which leaves "A".
        const bool hasMark = !text.empty() && (text[0] == byteOrderMark || text[0] == swappedByteOrderMark);
        appendCharacters(text.data() + hasMark, static_cast<int32_t>(text.size()) - hasMark);
    } else {
        appendBytesInEncoding(bytes.data(), length, encoding);
    }
    // This has to come last, since appending to a string that cannot change does nothing.
    makeImmutable();
    return this;
}

ZKString* ZKString::createWithContentsOfPath(ZKFilePath* path) {
    ZKRef<ZKString> string = ZKNew<ZKString>();
    if (!string->initWithContentsOfPathAndEncoding(path, ZKStringEncodingUndefined))
        return nullptr;
    return string.autorelease();
}

ZKString* ZKString::createWithContentsOfPath(ZKString* path) {
    return createWithContentsOfPath(ZKFilePath::createWithPosixPath(path));
}

ZKString* ZKString::initWithContentsOfPathAndEncoding(ZKFilePath* path, int32_t encoding) {
    ZKAssert(path);
    ZKData* data = ZKData::createWithContentsOfFile(path);
    // Null tells that there was no data; a file that is merely empty gives an empty string.
    return data ? initWithDataAndEncoding(data, encoding) : nullptr;
}

bool ZKString::writeToFileWithEncoding(ZKFilePath* path, int32_t encoding) const {
    return getDataInEncoding(encoding)->writeToFile(path);
}

bool ZKString::writeToFileWithEncoding(ZKString* path, int32_t encoding) const {
    return writeToFileWithEncoding(ZKFilePath::createWithPosixPath(path), encoding);
}

// -- Archives

namespace {

constexpr int32_t classVersion = 3;

/// Whether the 8-bit form tells each character.
bool isWholeInCString(const ZKString* string) {
    if (!string->hasUniChars() || string->getLength() == 0)
        return true;
    // The 8-bit form is converted back and compared. A character it could not hold comes back as
    // another one, and the texts differ.
    std::u16string text(string->getUniCharsView().size(), u'\0');
    ZKConvertBytesToUniChars(string->getCString(), text.data(), ZKStringEncodingWindowsLatin1, string->getLength());
    return text == string->getUniCharsView();
}

} // namespace

// The characters decide about the encoding, and not the form that somebody has asked for: an archive of the same
// objects has the same bytes.
void ZKString::encodeWithCoder(ZKCoder* coder) {
    // `initWithCoder` reads the items in the order in which they are written here: encoding, mark
    // (for UTF-16 alone), bytes, mutability. A change to one method needs the same change in the
    // other.
    coder->setVersionForClassname("ZKString"_zk, classVersion);
    if (!isWholeInCString(this)) {
        coder->encodeInt(ZKStringEncodingUnicode);
        coder->encodeBytes(&byteOrderMark, sizeof byteOrderMark);
        // The terminator is archived as well: "ab" takes 6 bytes here and 3 in the 8-bit form.
        coder->encodeBytes(getUniChars(), (_length + 1) * static_cast<int32_t>(sizeof(char16_t)));
    } else {
        coder->encodeInt(ZKStringEncodingWindowsLatin1);
        coder->encodeBytes(getCString(), _length + 1);
    }
    coder->encodeBool(_isMutable);
}

void ZKString::initWithCoder(ZKCoder* coder) {
    // The first versions knew the 8-bit form alone.
    const bool hasEncoding = coder->getVersionForClassname("ZKString"_zk) > 1;
    const int32_t encoding = hasEncoding ? coder->decodeInt() : ZKStringEncodingWindowsLatin1;
    // Text in the 8-bit form has no mark; this value then means that nothing is swapped.
    char16_t mark = byteOrderMark;
    if (encoding == ZKStringEncodingUnicode)
        coder->decodeBytes(&mark, sizeof mark);
    int32_t length = 0;
    const ZKOwnedMemory bytes(coder->decodeBytesWithReturnedLength(&length));

    // Appending works on a changeable string alone, so the string is one until its text is in. The
    // archived flag stands behind the bytes and is read last.
    _isMutable = true;
    removeText();
    if (length > 0)
        appendArchivedBytes(bytes.get(), length, encoding, mark == swappedByteOrderMark);
    _isMutable = coder->decodeBool();
}

// The bytes end with the terminator of their encoding.
void ZKString::appendArchivedBytes(const void* bytes, int32_t length, int32_t encoding, bool isSwapped) {
    if (encoding == ZKStringEncodingUnicode) {
        const std::u16string text = readUnicodeBytes(bytes, length, isSwapped);
        // "ab" arrives as 3 units, of which 2 are appended. Without the check, an archive of less
        // than one unit would give a length of -1.
        if (!text.empty())
            appendCharacters(text.data(), static_cast<int32_t>(text.size()) - 1);
    } else {
        // Needs a length above 0, which the caller has checked. The last byte is left out when it
        // is 0, so text without a terminator keeps its last character.
        const bool isTerminated = static_cast<const char*>(bytes)[length - 1] == '\0';
        appendBytesInEncoding(bytes, length - isTerminated, encoding);
    }
}
