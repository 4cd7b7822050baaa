/*
 * Pins the core of ZKString: its 8-bit and UTF-16 forms, literals, changes, encodings, hashing,
 * data and archives. A string can hold either form and derive the other when asked, so many tests
 * read one form, change the text and read again, which would expose a form left behind. Strings
 * from ZKNew can be changed, those from the create methods used here cannot. StringCoder stands in
 * for an archive and keeps what is encoded in queues, so that the exact bytes can be compared or
 * supplied.
 */
#include "ZKFoundation/Text/ZKString.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Values/ZKData.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

#include <cstring>
#include <deque>

using namespace std::string_view_literals;

namespace {

// -- The two forms

TEST(ZKString, ANewStringIsEmpty) {
    ZKPoolScope pool;
    ZKRef<ZKString> string = ZKNew<ZKString>();
    EXPECT_EQ(string->getLength(), 0);
    EXPECT_STREQ(string->getCString(), "");
    // The UTF-16 form ends in a zero unit even when there is no text.
    EXPECT_EQ(string->getUniChars()[0], 0);
    EXPECT_TRUE(string->isMutable());
    EXPECT_TRUE(string->isEqual(ZKString::getEmptyString()));
}

TEST(ZKString, EightBitTextGetsAUTF16FormOnlyWhenAskedForIt) {
    ZKPoolScope pool;
    ZKRef<ZKString> string = ZKNew<ZKString>();
    string->appendCString("caf\xE9");
    EXPECT_FALSE(string->hasUniChars());
    EXPECT_EQ(string->getUniCharsView(), u"café");
    // The UTF-16 form exists by now, so the new byte has to reach it as well. Byte 80 is € in
    // Windows Latin 1.
    string->appendCString(" \x80");
    EXPECT_EQ(string->getUniCharsView(), u"café €");
    EXPECT_STREQ(string->getCString(), "caf\xE9 \x80");
}

TEST(ZKString, TextBeyondTheEightBitFormStaysInUTF16) {
    ZKPoolScope pool;
    ZKRef<ZKString> string = ZKNew<ZKString>();
    string->appendCString("Take ");
    string->appendCharacters(u"Ω", 1);
    EXPECT_EQ(string->getUniCharsView(), u"Take Ω");
    // Ω has no place in the 8-bit form and is written there as 1A. UTF-8 is taken from the UTF-16
    // form and loses nothing.
    EXPECT_STREQ(string->getCString(), "Take \x1A");
    EXPECT_EQ(string->getUTF8String(), "Take Ω");
}

TEST(ZKString, GrowsThroughEverySizeInBothForms) {
    ZKPoolScope pool;
    ZKRef<ZKString> chars = ZKNew<ZKString>();
    ZKRef<ZKString> uniChars = ZKNew<ZKString>();
    std::string expected;
    for (int i = 0; i < 200; ++i) {
        const char character = static_cast<char>('a' + i % 26);
        const char16_t uniChar = static_cast<char16_t>(character);
        expected += character;
        chars->appendCStringWithLength(&character, 1);
        uniChars->appendCharacters(&uniChar, 1);
        // Reading after each unit catches a lost or stale text at the exact length where a buffer
        // grows. ASSERT stops there, since the later steps would fail for the same reason.
        ASSERT_EQ(chars->getCStringView(), expected);
        ASSERT_EQ(uniChars->getCStringView(), expected);
    }
    EXPECT_FALSE(chars->hasUniChars());
}

TEST(ZKString, AppendsItself) {
    ZKPoolScope pool;
    ZKRef<ZKString> string = ZKNew<ZKString>();
    string->appendCString("0123456789");
    // The string is source and target at once, so its text must survive the move to a larger
    // buffer: 10 units become 20, 40 and 80. The suffix checked below reaches across the last
    // seam.
    for (int i = 0; i < 3; ++i)
        string->appendString(string);
    string->setString(string);
    EXPECT_EQ(string->getLength(), 80);
    EXPECT_TRUE(string->hasSuffix("90123456789"_zk));
}

TEST(ZKString, DecodesAndEncodes) {
    ZKPoolScope pool;
    ZKString* string = ZKString::createWithCStringAndEncoding("\xC3\xA9\xE2\x82\xAC", ZKStringEncodingUTF8);
    EXPECT_EQ(string->getUniCharsView(), u"é€");
    // One bad byte empties the whole result, not just its own place.
    EXPECT_EQ(ZKString::createWithUTF8String("bad \xFF")->getLength(), 0);
    // The length ends the reading before the z.
    EXPECT_EQ(ZKString::createWithBytesAndEncoding("\xE9z", 1, ZKStringEncodingMacRoman)->getUniCharsView(), u"È");

    char* bytes = string->getBytesInEncoding(ZKStringEncodingURL);
    // In this encoding é is the single byte E9, and € becomes 1A rather than its Windows byte 80.
    EXPECT_STREQ(bytes, "%E9%1A");
    ZKFree(bytes);
    // No copy is made for this encoding: the pointer is the string's own text, so it must not be
    // freed as the converted bytes above are.
    EXPECT_EQ("own"_zk->getBytesInEncoding(ZKStringEncodingWindowsLatin1), "own"_zk->getCString());
}

TEST(ZKString, WritesAPascalStringWithinItsBuffer) {
    ZKPoolScope pool;
    char buffer[6] = "?????";
    "abcdefgh"_zk->getPascalString(buffer, 5);
    EXPECT_EQ(std::string_view(buffer, 5), "\4abcd");
    "ab"_zk->getPascalString(buffer, 5);
    // The bytes are the length, the text and a NUL; the d is left from the call before, as nothing
    // behind the NUL is touched. The view needs the sv suffix to reach past that NUL.
    EXPECT_EQ(std::string_view(buffer, 5), "\2ab\0d"sv);
    ZKString::getEmptyString()->getPascalString(buffer, 5);
    EXPECT_EQ(buffer[0], 0);
    // One length byte, at most 255 characters, since a byte counts no further, and a NUL make 257.
    char large[257];
    ZKString::createWithCString(std::string(300, 'x').c_str())->getPascalString(large);
    EXPECT_EQ(static_cast<uint8_t>(large[0]), 255);
}

// -- Literals

TEST(ZKString, ALiteralIsAlwaysTheSameObject) {
    ZKPoolScope pool;
    // Literals are known by their address and not by their text, so two arrays with equal text
    // give two objects that are equal. The string points at the array without a copy, which is why
    // the array has to outlive it.
    static const char literal[] = "name";
    static const char sameText[] = "name";
    ZKString* string = ZKString::createStaticWithConstCString(literal);
    EXPECT_EQ(string->getCString(), literal);
    EXPECT_EQ(ZKString::createStaticWithConstCString(literal), string);
    EXPECT_NE(ZKString::createStaticWithConstCString(sameText), string);
    EXPECT_TRUE(ZKString::createStaticWithConstCString(sameText)->isEqual(string));
    EXPECT_EQ(ZKString::createStaticWithConstCString(nullptr), ZKString::getEmptyString());
}

TEST(ZKString, LiteralsStayKnownWhenThereAreMany) {
    ZKPoolScope pool;
    // Each character's address begins a C string of its own that runs to the shared NUL, which
    // gives 20000 different literals. The text is static because those strings keep pointing into
    // it after the test.
    static const std::string text(20000, 'x');
    std::vector<ZKString*> strings;
    for (const char& character : text)
        strings.push_back(ZKString::createStaticWithConstCString(&character));
    for (size_t i = 0; i < text.size(); ++i)
        ASSERT_EQ(ZKString::createStaticWithConstCString(&text[i]), strings[i]);
}

TEST(ZKString, ChangingAStringOverALiteralLeavesTheLiteralAlone) {
    ZKPoolScope pool;
    static const char literal[] = "a/b/c";
    ZKRef<ZKString> string = ZKNew<ZKString>();
    string->setConstCString(literal);
    // The string still borrows the bytes of the literal, so it must take a copy before it writes.
    string->replaceCharacter('/', ':');
    EXPECT_STREQ(string->getCString(), "a:b:c");
    string->setConstCString(literal);
    // Shortening leaves the literal's own bytes behind the new end. The "!" would land on its
    // second slash if the string did not move to a buffer of its own first.
    string->setLength(3);
    string->appendCString("!");
    EXPECT_STREQ(string->getCString(), "a/b!");
    EXPECT_STREQ(literal, "a/b/c");
}

// -- Changes

TEST(ZKString, ChangesBothForms) {
    ZKPoolScope pool;
    // The second round asks for the UTF-16 form before the edits, so the same steps run on a
    // string that has both forms.
    for (bool isUnicode : {false, true}) {
        ZKRef<ZKString> string = ZKNew<ZKString>();
        string->setCString("one two two");
        if (isUnicode)
            string->getUniChars();
        string->replaceCharactersInRange(4, 3, "three"_zk);
        EXPECT_STREQ(string->getCString(), "one three two");
        string->replaceCharacter('e', 'E');
        EXPECT_STREQ(string->getCString(), "onE thrEE two");
        string->setLength(9);
        EXPECT_STREQ(string->getCString(), "onE thrEE");
        string->setCharacterAtIndex(u'€', 0);
        EXPECT_STREQ(string->getCString(), "\x80nE thrEE");
        // The string replaces a part of itself: "E thr" goes and all nine units come in, between
        // the first two and the last two, 13 in all. The old text has to be kept until the copy is
        // done.
        string->replaceCharactersInRange(2, 5, string);
        EXPECT_STREQ(string->getCString(), "\x80n\x80nE thrEEEE");
        string->replaceCharactersInRange({0, string->getLength()}, nullptr);
        EXPECT_EQ(string->getLength(), 0);
    }
}

TEST(ZKString, AnImmutableStringStaysAsItIs) {
    ZKContinueAfterFatalErrors();
    ZKPoolScope pool;
    ZKString* string = ZKString::createWithCString("fixed");
    string->appendCString("x");
    string->appendCharacters(u"x", 1);
    string->appendFormat("%i", 1);
    string->setString("x"_zk);
    string->setLength(1);
    string->setCharacterAtIndex('x', 0);
    string->replaceCharactersInRange(0, 1, "x"_zk);
    string->replaceOccurrencesOfString("f"_zk, "x"_zk);
    // Unlike the calls above, which return quietly, these two raise an exception. In both cases
    // the text stays as it was.
    EXPECT_THROW(string->setCharacters(u"x", 1), ZKException*);
    EXPECT_THROW(string->replaceCharacter('f', 'x'), ZKException*);
    EXPECT_STREQ(string->getCString(), "fixed");
    EXPECT_EQ(string->getImmutableString(), string);
}

TEST(ZKString, RefusesPlacesOutsideTheText) {
    ZKPoolScope pool;
    ZKString* string = "abc"_zk;
    EXPECT_THROW(string->getCharacterAtIndex(3), ZKException*);
    EXPECT_THROW(string->getCharacterAtIndex(-1), ZKException*);
    EXPECT_THROW(string->getCharAtIndex(-1), ZKException*);
    EXPECT_THROW(string->getSubstringWithRange(2, 2), ZKException*);
    // 1 + 0x7FFFFFFF does not fit in 32 bits. A check of that sum could wrap round to a negative
    // number and let the range pass.
    EXPECT_THROW(string->getSubstringWithRange(1, 0x7FFFFFFF), ZKException*);
    EXPECT_THROW(string->getSubstringWithRange(-1, 1), ZKException*);
    // The end of the text is a valid start for an empty range, though index 3 has no character.
    EXPECT_EQ(string->getSubstringWithRange(3, 0), ZKString::getEmptyString());
}

// -- As an object

TEST(ZKString, HashesItsEightBitForm) {
    ZKPoolScope pool;
    EXPECT_EQ(ZKString::getEmptyString()->getHash(), 0u);
    EXPECT_EQ("a"_zk->getHash(), 97u);
    // The hash so far is multiplied by 65599 and the next byte added: 97 * 65599 + 98 = 6363201.
    // Bytes count as unsigned, so FF gives 255.
    EXPECT_EQ("ab"_zk->getHash(), 6363201u);
    EXPECT_EQ(ZKString::createWithCharacters(u"ab", 2)->getHash(), 6363201u);
    EXPECT_EQ("\xFF"_zk->getHash(), 255u);

    ZKRef<ZKString> string = ZKNew<ZKString>();
    string->appendCString("a");
    // Asking before the append shows whether a remembered hash is dropped when the text changes.
    EXPECT_EQ(string->getHash(), 97u);
    string->appendCString("b");
    EXPECT_EQ(string->getHash(), 6363201u);
}

TEST(ZKString, DescribesItselfInQuotesUnlessItIsAWord) {
    ZKPoolScope pool;
    EXPECT_STREQ("Hello"_zk->getObjectDescription()->getCString(), "Hello");
    EXPECT_STREQ("Hello World"_zk->getObjectDescription()->getCString(), "\"Hello World\"");
    EXPECT_STREQ("x1"_zk->getObjectDescription()->getCString(), "\"x1\"");
    EXPECT_STREQ(""_zk->getObjectDescription()->getCString(), "\"\"");
}

TEST(ZKString, ReadsNumbers) {
    ZKPoolScope pool;
    EXPECT_EQ("  -42 tracks"_zk->getIntValue(), -42);
    EXPECT_EQ("tracks"_zk->getIntValue(), 0);
    EXPECT_EQ(""_zk->getIntValue(), 0);
    EXPECT_EQ("1.5"_zk->getFloatValue(), 1.5f);
    EXPECT_EQ("tracks"_zk->getFloatValue(), 0);
    // The formatter, once it is there, must not round what no float can hold.
    ZKString::getSharedNumberFormatter();
    // This is 2^24 + 1, the first whole number that a float cannot hold; by way of a float it
    // would come back as 16777216.
    EXPECT_EQ("16777217"_zk->getIntValue(), 16777217);
    EXPECT_EQ("1.5"_zk->getFloatValue(), 1.5f);
}

TEST(ZKString, DigestsItsEightBitForm) {
    ZKPoolScope pool;
    EXPECT_STREQ("abc"_zk->getMD5String()->getCString(), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_STREQ(""_zk->getMD5String()->getCString(), "d41d8cd98f00b204e9800998ecf8427e");
}

// -- Data

TEST(ZKString, BecomesDataWithAndWithoutTerminator) {
    ZKPoolScope pool;
    // Several views hold NUL bytes and need the sv suffix, or they would end at the first one.
    // UTF-16 data has its low byte first and no byte order mark. Its terminator takes two bytes,
    // except for the empty string, which gives one zero byte.
    const struct {
        ZKString* string;
        int32_t encoding;
        std::string_view bytes;
        std::string_view terminator;
    } cases[] = {
        {ZKString::getEmptyString(), ZKStringEncodingUnicode, "", "\0"sv},
        {"\xE9"_zk, ZKStringEncodingWindowsLatin1, "\xE9", "\0"sv},
        {"\xE9"_zk, ZKStringEncodingUTF8, "\xC3\xA9", "\0"sv},
        {"\xE9"_zk, ZKStringEncodingUnicode, "\xE9\0"sv, "\0\0"sv},
        {"a b"_zk, ZKStringEncodingURL, "a+b", "\0"sv},
    };
    for (const auto& [string, encoding, bytes, terminator] : cases) {
        EXPECT_EQ(bytesOf(string->getDataInEncoding(encoding)), bytes) << encoding;
        EXPECT_EQ(bytesOf(string->getNullTerminatedDataInEncoding(encoding)), std::string(bytes) += terminator);
    }
}

TEST(ZKString, ReadsDataInTheEncodingThatItTells) {
    ZKPoolScope pool;
    // A byte order mark outweighs the encoding that the caller names and is not part of the text.
    // Without a mark, undefined data is read here as UTF-8, and UTF-16 as low byte first. A last
    // byte that makes no whole unit is dropped: five bytes give "éa".
    const struct {
        std::string_view bytes;
        int32_t encoding;
        std::u16string_view text;
    } cases[] = {
        {"", ZKStringEncodingUndefined, u""},
        {"\xC3\xA9", ZKStringEncodingUndefined, u"é"},
        {"\xE9", ZKStringEncodingWindowsLatin1, u"é"},
        {"\xFF\xFE\xE9\0"sv, ZKStringEncodingWindowsLatin1, u"é"},
        {"\xFE\xFF\0\xE9"sv, ZKStringEncodingUndefined, u"é"},
        {"\xE9\0a\0b"sv, ZKStringEncodingUnicode, u"éa"},
        {"\xFF\xFE\xE9\0b"sv, ZKStringEncodingUnicode, u"é"},
    };
    for (const auto& [bytes, encoding, text] : cases) {
        ZKData* data = ZKData::createWithBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
        EXPECT_EQ(ZKString::createWithDataAndEncoding(data, encoding)->getUniCharsView(), text);
        // Turning big-endian units round must not happen in the caller's own bytes.
        EXPECT_EQ(bytesOf(data), bytes) << "The data belongs to the caller.";
    }
}

// -- Archives

// Keeps the values of one string in the order in which they come.
class StringCoder : public ZKCoder {
public:
    int32_t version = 3;
    // Encoding adds at the back and decoding takes from the front. Integers and flags share this
    // queue, and blocks have another, so the order between a number and a block is not recorded.
    std::deque<int32_t> numbers;
    std::deque<std::string> blocks;

    void setVersionForClassname(ZKString*, int32_t newVersion) override { version = newVersion; }
    int32_t getVersionForClassname(ZKString*) override { return version; }
    void encodeInt(int32_t value) override { numbers.push_back(value); }
    void encodeBool(bool value) override { numbers.push_back(value); }
    void encodeBytes(const void* bytes, int32_t length) override {
        // The length is passed on because a block may hold NUL bytes.
        blocks.emplace_back(static_cast<const char*>(bytes), static_cast<size_t>(length));
    }
    int32_t decodeInt() override { return take(numbers); }
    bool decodeBool() override { return take(numbers) != 0; }
    void decodeBytes(void* buffer, int32_t length) override {
        // The block taken lives until the end of this statement, long enough for the copy. It must
        // hold at least the length asked for.
        std::memcpy(buffer, take(blocks).data(), static_cast<size_t>(length));
    }
    void* decodeBytesWithReturnedLength(int32_t* length) override {
        const std::string block = take(blocks);
        *length = static_cast<int32_t>(block.size());
        // The spare byte gives even an empty block some memory. It is left unset and not counted
        // in the length, so a reader cannot count on a NUL there.
        void* bytes = ZKMalloc(block.size() + 1);
        return std::memcpy(bytes, block.data(), block.size());
    }

private:
    template <class Value>
    static Value take(std::deque<Value>& values) {
        // The value is copied before pop_front destroys it. The queue must not be empty, so a test
        // has to supply as many values as the decoding asks for.
        Value value = values.front();
        values.pop_front();
        return value;
    }
};

TEST(ZKString, ArchivesTheSameBytesHoweverItWasLookedAt) {
    ZKPoolScope pool;
    // Text that the 8-bit form can hold is stored as those bytes with one NUL, so {"ab", 3} counts
    // the terminator. Other text is stored as UTF-16: first a block with the byte order mark, then
    // the units with two zero bytes. ł is 0142 and gives 42 01. A lone NUL character goes this way
    // too, and its own two bytes come before the terminator.
    const struct {
        ZKString* string;
        int32_t encoding;
        std::deque<std::string> blocks;
    } cases[] = {
        {ZKString::createWithCString("ab"), ZKStringEncodingWindowsLatin1, {{"ab", 3}}},
        {ZKString::createWithCString("\x81"), ZKStringEncodingWindowsLatin1, {{"\x81", 2}}},
        {ZKString::createWithCharacters(u"é€", 2), ZKStringEncodingWindowsLatin1, {{"\xE9\x80", 3}}},
        {ZKNew<ZKString>().autorelease(), ZKStringEncodingWindowsLatin1, {{"", 1}}},
        {ZKString::createWithCharacters(u"ł", 1), ZKStringEncodingUnicode, {"\xFF\xFE", {"\x42\x01\0\0", 4}}},
        {ZKString::createWithCharacters(u"\0", 1), ZKStringEncodingUnicode, {"\xFF\xFE", {"\0\0\0\0", 4}}},
    };
    for (const auto& [string, encoding, blocks] : cases) {
        // Runs on the string as made, after its UTF-16 form was asked for, and after its 8-bit
        // form was. A derived form must not change the archive. A new coder starts with empty
        // queues.
        const auto expectBytes = [&] {
            const ZKRef<StringCoder> coder = ZKNew<StringCoder>();
            string->encodeWithCoder(coder);
            EXPECT_EQ(coder->version, 3);
            EXPECT_EQ(coder->numbers, (std::deque<int32_t>{encoding, string->isMutable()}));
            EXPECT_EQ(coder->blocks, blocks);
        };
        expectBytes();
        string->getUniChars();
        expectBytes();
        string->getCString();
        expectBytes();
    }
}

TEST(ZKString, ReadsEveryArchiveWithinItsBytes) {
    ZKPoolScope pool;
    // The size of a block rules, not a terminator: "without NUL" brings none and still gives its
    // 11 characters, while a NUL at the end is left out of the text. A UTF-16 block of one byte or
    // none gives empty text. The mark FE FF has the units turned round. Version 1 stores one
    // number instead of two.
    const struct {
        int32_t version;
        std::deque<int32_t> numbers;
        std::deque<std::string> blocks;
        std::u16string_view text;
    } cases[] = {
        {1, {0}, {{"caf\xE9", 5}}, u"café"},
        {3, {ZKStringEncodingWindowsLatin1, 0}, {"without NUL"}, u"without NUL"},
        {3, {ZKStringEncodingWindowsLatin1, 0}, {""}, u""},
        {3, {ZKStringEncodingUnicode, 0}, {"\xFF\xFE", {"\xE9\0\0\0", 4}}, u"é"},
        {3, {ZKStringEncodingUnicode, 0}, {"\xFE\xFF", {"\0\xE9\0\0", 4}}, u"é"},
        {3, {ZKStringEncodingUnicode, 0}, {"\xFF\xFE", "x"}, u""},
        {3, {ZKStringEncodingUnicode, 0}, {"\xFF\xFE", ""}, u""},
        {3, {ZKStringEncodingUTF8, 0}, {{"\xC3\xA9", 3}}, u"é"},
    };
    for (const auto& [version, numbers, blocks, text] : cases) {
        ZKRef<StringCoder> coder = ZKNew<StringCoder>();
        coder->version = version;
        coder->numbers = numbers;
        coder->blocks = blocks;
        ZKRef<ZKString> string = ZKNew<ZKString>();
        // The string comes from ZKNew and could be changed until now; the archive settles that it
        // no longer can.
        string->initWithCoder(coder);
        EXPECT_EQ(string->getUniCharsView(), text);
        EXPECT_FALSE(string->isMutable());
    }
}

} // namespace
