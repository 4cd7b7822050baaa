/*
 * Checks that ZKScanner reads numbers and pieces of text from a string, and that ZKPatternAnalyzer
 * turns character classes into a compact form. Number tests pass rows of text, value and end
 * location to check(), which runs each scan with and without a place for the result. The test for
 * texts walks one scanner through a single string, so each of its calls depends on where the
 * previous one stopped.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Runtime/Raised.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

template <class Number>
struct NumberCase {
    const char* text;
    Number value;
    uint32_t end; // where the scan leaves the location; 0 when it fails
};

template <class Number, class Scan>
void check(const NumberCase<Number>& expected, Scan scan) {
    SCOPED_TRACE(expected.text);
    ZKScanner* scanner = ZKScanner::createWithString(stringOf(expected.text));
    Number value = 0;
    EXPECT_EQ(scan(scanner, &value), expected.end > 0);
    EXPECT_EQ(value, expected.value);
    EXPECT_EQ(scanner->getScanLocation(), expected.end);
    // The second scan passes null, because callers may skip a number without wanting its value.
    scanner->setScanLocation(0);
    EXPECT_EQ(scan(scanner, nullptr), expected.end > 0);
}

TEST(ZKScanner, ReadsIntegers) {
    ZKPoolScope pool;
    // The end location includes skipped white space. A number that overflows is held at the
    // nearest limit, yet all its digits are consumed, so 99999999999 ends at 11. A sign without
    // digits fails and leaves the location at 0.
    for (const NumberCase<int32_t>& expected : std::initializer_list<NumberCase<int32_t>>{
             {"  42x", 42, 4},
             {"\t\r\n-7", -7, 5},
             {"+5", 5, 2},
             {"2147483647", 2147483647, 10},
             {"99999999999", 2147483647, 11},
             {"-2147483648", -2147483647 - 1, 11},
             {"-99999999999", -2147483647 - 1, 12},
             {"+", 0, 0},
             {"- 7", 0, 0},
             {"x1", 0, 0},
             {"   ", 0, 0},
             {"", 0, 0},
         })
        check(expected, [](ZKScanner* scanner, int32_t* value) { return scanner->scanInt(value); });
}

TEST(ZKScanner, ReadsHexadecimalAndOctalNumbersUpToAWidth) {
    ZKPoolScope pool;
    auto scanHex = [](int32_t width) {
        return [width](ZKScanner* scanner, uint32_t* value) { return scanner->scanHexInt(value, width); };
    };
    // The width limits the digits taken: two of the four are read, 0xff is 255, and the scan stops
    // at 2. A width of 0 leaves no digit to read and fails.
    check<uint32_t>({"ffff", 255, 2}, scanHex(2));
    check<uint32_t>({" 7Fg", 127, 3}, scanHex(8));
    check<uint32_t>({"ffffffff", 0xFFFFFFFF, 8}, scanHex(8));
    check<uint32_t>({"g", 0, 0}, scanHex(8));
    check<uint32_t>({"f", 0, 0}, scanHex(0));
    // 8 is no octal digit, so the scan stops before it even though the width would allow more.
    check<uint32_t>({"1778", 0177, 3},
                    [](ZKScanner* scanner, uint32_t* value) { return scanner->scanOctalInt(value, 9); });
}

TEST(ZKScanner, ReadsDecimals) {
    ZKPoolScope pool;
    // The cases hold bare pointers into these strings, so both must stay alive until the loop is
    // over.
    const std::string longInteger = "1" + std::string(400, '0');
    const std::string longFraction = "0.5" + std::string(400, '0');
    // A second dot or a comma just ends the number, but an exponent mark without digits makes the
    // whole scan fail. The long texts show that all digits are consumed, whether the value
    // overflows to infinity or the zeros add nothing.
    for (const NumberCase<double>& expected : std::initializer_list<NumberCase<double>>{
             {"1.5e3", 1500, 5},
             {" .5", 0.5, 3},
             {"-0.1", -0.1, 4},
             {"5.", 5, 2},
             {"1.2.3", 1.2, 3},
             {"1234567.125 Hz", 1234567.125, 11},
             {"25E-1,", 2.5, 5},
             {"0e5", 0, 3},
             {"1e999999999999", INFINITY, 14},
             {longInteger.c_str(), INFINITY, 401},
             {longFraction.c_str(), 0.5, 403},
             {"2e", 0, 0},
             {"-.", 0, 0},
             {"1,5", 1, 1},
         })
        check(expected, [](ZKScanner* scanner, double* value) { return scanner->scanDouble(value); });
}

TEST(ZKScanner, TakesTextsUpToAndPastOthers) {
    ZKPoolScope pool;
    ZKScanner* scanner = ZKScanner::createWithString(stringOf("für ab--xyz 12"));
    ZKString* taken = nullptr;

    EXPECT_FALSE(scanner->scanUpToString("+"_zk, &taken));
    EXPECT_TRUE(scanner->scanUpToString(" ab"_zk, &taken));
    EXPECT_EQ(textOf(taken), "für");
    // The scanner stands at the blank before ab; unlike the number scans, this one does not skip
    // it.
    EXPECT_FALSE(scanner->scanCharactersInString("ab"_zk, &taken));
    EXPECT_TRUE(scanner->scanString(" a"_zk, &taken));
    EXPECT_TRUE(scanner->scanCharactersInString("ab"_zk, &taken));
    EXPECT_EQ(textOf(taken), "b");

    ZKString* found = nullptr;
    ZKList* strings = ZKList::createWithObjects("z"_zk, "xyz"_zk, "x"_zk);
    // The nearest match decides, not the order of the list: xyz begins at 8, z only at 10.
    EXPECT_TRUE(scanner->scanUpToStringsReturningString(strings, &taken, &found));
    EXPECT_EQ(textOf(taken), "--");
    EXPECT_EQ(textOf(found), "xyz");
    EXPECT_FALSE(scanner->scanUpToStrings(ZKList::createWithObjects("-"_zk), nullptr));

    EXPECT_TRUE(scanner->scanUpToCharactersInString("yx"_zk, &taken));
    // Already standing at x, the scan succeeds with an empty text, whereas searching for a string
    // needs something before the match.
    EXPECT_EQ(textOf(taken), "");
    EXPECT_TRUE(scanner->scanCharacterCount(4, &taken));
    EXPECT_EQ(textOf(taken), "xyz ");
    // Only two characters are left, and a shorter piece is not handed out.
    EXPECT_FALSE(scanner->scanCharacterCount(3, &taken));
    EXPECT_FALSE(scanner->scanUpToString("12"_zk, &taken)) << "nothing would be left behind it";
    EXPECT_TRUE(scanner->scanUpToEnd(&taken));
    EXPECT_EQ(textOf(taken), "12");
    EXPECT_TRUE(scanner->isAtEnd());
    EXPECT_FALSE(scanner->scanUpToEnd(nullptr));
    EXPECT_FALSE(scanner->scanUpToCharactersInString("x"_zk, nullptr));
}

TEST(ZKPatternAnalyzer, ReadsCharacterClasses) {
    ZKPoolScope pool;
    auto readClass = [](const char* pattern) {
        ZKRef<ZKPatternAnalyzer> analyzer = ZKNew<ZKPatternAnalyzer>();
        analyzer->setString(stringOf(pattern));
        return analyzer->getCharacterClass();
    };
    // The pattern starts behind the opening bracket and ends at the closing one. A range is
    // rewritten as a minus followed by both bounds, after its first character: a-z becomes a, then
    // -az.
    EXPECT_EQ(textOf(readClass("a-z]rest")), "a-az");
    EXPECT_EQ(textOf(readClass("x\\\\0-9]")), "x\\0-09");
    ZKString* characterClass = readClass("_a-f]");
    for (char16_t member : {u'_', u'a', u'c', u'f'})
        EXPECT_TRUE(ZKIsCharacterInClass(characterClass, member));
    // The minus is only the range mark here, not a member; the grave accent and g lie directly
    // outside a to f.
    for (char16_t stranger : {u'-', u'A', u'g', u'`'})
        EXPECT_FALSE(ZKIsCharacterInClass(characterClass, stranger));
    EXPECT_FALSE(ZKIsCharacterInClass(readClass("b-]"), u'c'));
    EXPECT_THROW(readClass("-a]"), ZKException*);
    EXPECT_EQ(raisedBy([&] { readClass("abc"); }), "ZKInternalInconsistencyException: Bad pattern abc for qualifier");
}

} // namespace
