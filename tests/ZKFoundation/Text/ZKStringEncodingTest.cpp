/*
 * Checks the conversion between bytes and UTF-16 units for single-byte tables, UTF-8 and URL
 * escapes, as well as the detection of byte order marks. The helpers decode() and encode() supply
 * a buffer large enough for the cases and cut it to the count the converter returns. What a table
 * cannot express becomes a substitute character, ill-formed UTF-8 yields nothing at all, and an
 * undefined encoding raises an exception.
 */
#include "ZKFoundation/Text/ZKStringEncoding.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

using namespace std::string_view_literals;

namespace {

std::u16string decode(std::string_view bytes, int32_t encoding) {
    // One unit per byte is enough, since no encoding tested here yields more units than it has
    // bytes; the question marks would reveal units counted but not written.
    std::u16string units(bytes.size() + 1, u'?');
    units.resize(static_cast<size_t>(
        ZKConvertBytesToUniChars(bytes.data(), units.data(), encoding, static_cast<int32_t>(bytes.size()))));
    return units;
}

std::string encode(std::u16string_view units, int32_t encoding) {
    std::string bytes(units.size() * 4 + 4, '?');
    bytes.resize(static_cast<size_t>(
        ZKConvertUniCharsToBytes(units.data(), bytes.data(), encoding, static_cast<int32_t>(units.size()))));
    return bytes;
}

TEST(ZKStringEncoding, DecodesBytes) {
    const struct {
        std::string_view bytes;
        int32_t encoding;
        std::u16string_view text;
    } cases[] = {
        {"\xE9", ZKStringEncodingWindowsLatin1, u"é"},
        {"\xE9", ZKStringEncodingISOLatin1, u"é"},
        {"\xE9", ZKStringEncodingMacRoman, u"È"},
        {"\xE9", ZKStringEncodingNextStep, u"Ø"},
        {"\xE9", ZKStringEncodingASCII, u"\uFFFD"},
        {"\x80\x81\x9F", ZKStringEncodingWindowsLatin1, u"€\uFFFDŸ"},
        {"\xDB\xF0\x7F", ZKStringEncodingMacRoman, u"€\uF8FF\uFFFD"},
        {"\xFD\xFE\xFF", ZKStringEncodingNextStep, u"ÿ\uFFFD\uFFFD"},
        {"a\0\n"sv, ZKStringEncodingISOLatin1, u"a\uFFFD\n"},
        {"a~\n\xE9", 77, u"a~\uFFFD\uFFFD"},
        {"\xC3\xA9\xE2\x82\xAC\xF0\x9F\x8E\xB5", ZKStringEncodingUTF8, u"é€🎵"},
        {"a%2fb%2Fc+d%zz%E9%00", ZKStringEncodingURL, u"a/b/c+d%zzé\uFFFD"},
    };
    for (const auto& [bytes, encoding, text] : cases)
        EXPECT_EQ(decode(bytes, encoding), text) << testing::PrintToString(bytes) << " in " << encoding;
}

TEST(ZKStringEncoding, IllFormedUTF8DecodesToNothing) {
    // These are overlong forms, values above U+10FFFF, a stray continuation byte, and sequences
    // cut short or wrongly continued. The result is empty even where a good abc comes first, so a
    // caller never gets half a text.
    const std::string_view cases[] = {
        "\xC0\x80",         "\xC1\xBF", "\xE0\x9F\xBF", "\xF0\x8F\xBF\xBF", "\xF4\x90\x80\x80", "\xF5\x80\x80\x80",
        "\xF8\x88\x80\x80", "\x80",     "abc\xC3",      "abc\xE2\x82",      "\xF0\x9F\x8E",     "\xC3(",
    };
    for (std::string_view bytes : cases)
        EXPECT_EQ(decode(bytes, ZKStringEncodingUTF8), u"") << testing::PrintToString(bytes);
}

TEST(ZKStringEncoding, EncodesUnits) {
    const struct {
        std::u16string_view text;
        int32_t encoding;
        std::string_view bytes;
    } cases[] = {
        {u"a€é", ZKStringEncodingWindowsLatin1, "a\x80\xE9"},
        {u"a€é", ZKStringEncodingISOLatin1, "a\x1A\xE9"},
        {u"a€é", ZKStringEncodingMacRoman, "a\xDB\x8E"},
        {u"\uFFFDÿ\u007F", ZKStringEncodingNextStep, "\xFE\xFD\x1A"},
        {u"\uFFFD", ZKStringEncodingWindowsLatin1, "\x1A"},
        {u"é\na", 77,
         "\x1A\x1A"
         "a"},
        {u"é€🎵", ZKStringEncodingUTF8, "\xC3\xA9\xE2\x82\xAC\xF0\x9F\x8E\xB5"},
        {u"a b/x\u00E9Ω", ZKStringEncodingURL, "a+b%2Fx%E9%1A"},
    };
    for (const auto& [text, encoding, bytes] : cases)
        EXPECT_EQ(encode(text, encoding), bytes) << testing::PrintToString(bytes) << " in " << encoding;
}

TEST(ZKStringEncoding, UnpairedSurrogatesSurviveUTF8) {
    // A low surrogate alone and two high ones in a row form no pair, so each must be encoded by
    // itself and come back unchanged. The final 0 ends the string for the view and the comparison.
    const char16_t units[] = {0xDFB5, 'a', 0xD83C, 0xD83C, 0};
    EXPECT_EQ(decode(encode(units, ZKStringEncodingUTF8), ZKStringEncodingUTF8), units);
}

TEST(ZKStringEncoding, EveryByteOfATableComesBack) {
    const struct {
        int32_t encoding;
        int entryCount;
    } cases[] = {{ZKStringEncodingMacRoman, 159},
                 {ZKStringEncodingWindowsLatin1, 155},
                 {ZKStringEncodingISOLatin1, 160},
                 {ZKStringEncodingNextStep, 159},
                 {ZKStringEncodingASCII, 31}};
    for (const auto& [encoding, entryCount] : cases) {
        int count = 0;
        // An entry whose byte is 0 ends the table.
        for (const ZKEncodingTableEntry* entry = ZKGetEncodingTable(encoding); entry->byte; ++entry, ++count) {
            const std::string byte(1, static_cast<char>(entry->byte));
            EXPECT_EQ(decode(byte, encoding), std::u16string(1, entry->character));
            // Several bytes may stand for the replacement character, as 0xFE and 0xFF do in
            // NextStep, so encoding it cannot lead back to each of them.
            if (entry->character != ZKReplacementCharacter) {
                EXPECT_EQ(encode({&entry->character, 1}, encoding), byte);
            }
        }
        EXPECT_EQ(count, entryCount) << encoding;
    }
    EXPECT_EQ(ZKGetEncodingTable(ZKStringEncodingUTF8), nullptr);
}

TEST(ZKStringEncoding, DetectsAByteOrderMark) {
    int32_t encoding = 0;
    // Starts as true so that the first call has to write false for the check below to pass.
    bool isSwapped = true;
    EXPECT_TRUE(ZKDetectUnicodeByteOrderMark("\xFF\xFE"
                                             "A\0",
                                             4, &encoding, &isSwapped));
    EXPECT_EQ(encoding, ZKStringEncodingUnicode);
    EXPECT_FALSE(isSwapped);
    // The escape \0 ends before the A, so this is a zero byte and an A, four bytes in all. Either
    // result pointer may be null.
    EXPECT_TRUE(ZKDetectUnicodeByteOrderMark("\xFE\xFF\0A", 4, nullptr, &isSwapped));
    EXPECT_TRUE(isSwapped);
    // Three bytes cannot be whole UTF-16 units, so the mark alone is not enough; the UTF-8 mark
    // below is not recognized either.
    EXPECT_FALSE(ZKDetectUnicodeByteOrderMark("\xFF\xFE"
                                              "A",
                                              3, nullptr, nullptr));
    EXPECT_FALSE(ZKDetectUnicodeByteOrderMark("\xEF\xBB\xBF"
                                              "A",
                                              4, nullptr, nullptr));
}

TEST(ZKStringEncoding, RefusesWhatItCannotConvert) {
    ZKPoolScope pool;
    EXPECT_THROW(decode("a", ZKStringEncodingUndefined), ZKException*);
    EXPECT_THROW(encode(u"a", ZKStringEncodingUndefined), ZKException*);
    // An escape cut off by the end of the text raises, unlike %zz, which has its two characters
    // and is kept.
    EXPECT_THROW(decode("100%", ZKStringEncodingURL), ZKException*);
}

} // namespace
