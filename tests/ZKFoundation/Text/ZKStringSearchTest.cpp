/*
 * Pins how ZKString compares, matches wildcards, finds, splits, trims and replaces. The tables mix
 * texts that fit the 8-bit form with texts such as "Ω" that need UTF-16, so both forms take the
 * same paths, and positions count UTF-16 units, not UTF-8 bytes. Lists of parts go through
 * partsOf(), which copies them into plain UTF-8 strings that a vector can compare.
 */
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

// Comparing, finding, splitting and replacing.

namespace {

std::vector<std::string> partsOf(ZKList* list) {
    std::vector<std::string> parts;
    for (ZKString* part : ZKEach<ZKString>(list))
        parts.push_back(part->getUTF8String());
    return parts;
}

using Parts = std::vector<std::string>;

// -- Comparing

TEST(ZKStringSearch, ComparesUnitByUnit) {
    ZKPoolScope pool;
    // The order is exactly -1, 0 or 1, and the equality methods must agree with it. Ignoring case
    // folds a and A but not Ω and ω. The order need not follow the character codes: é is E9 and a
    // is 61, yet é comes first.
    const struct {
        const char* a;
        const char* b;
        int32_t order;
        int32_t orderIgnoringCase;
    } cases[] = {
        {"ab", "abc", -1, -1}, {"abc", "ab", 1, 1}, {"abc", "ABC", 1, 0}, {"", "", 0, 0}, {"b", "ABC", 1, 1},
        {"Ω", "ω", -1, -1},    {"Ωa", "ΩA", 1, 0},  {"é", "a", -1, -1}, // "a" has the 8-bit form alone
    };
    for (const auto& [a, b, order, orderIgnoringCase] : cases) {
        EXPECT_EQ(text(a)->compare(text(b)), order) << a << " " << b;
        EXPECT_EQ(text(a)->compareWithOptions(text(b), ZKString::IgnoresCase), orderIgnoringCase) << a << " " << b;
        EXPECT_EQ(text(a)->isEqual(text(b)), order == 0);
        EXPECT_EQ(text(a)->isCaseInsensitiveEqualTo(text(b)), orderIgnoringCase == 0);
    }
    EXPECT_FALSE("a"_zk->isEqual(nullptr));
    // The parameter takes objects of other classes as well, so the class is checked when the call
    // is made.
    EXPECT_THROW("a"_zk->isLike(ZKNew<ZKList>()), ZKException*);
}

TEST(ZKStringSearch, MatchesWildcards) {
    ZKPoolScope pool;
    // The pattern has to cover the whole text: "*.txt" fails on "a.txt.bak". For "*ab" on "abab"
    // the first "ab" is not the end, so the star must take more and try again. A backslash makes
    // the next character plain; in the C++ source each one is written twice.
    const struct {
        const char* text;
        const char* pattern;
        bool isLike;
    } cases[] = {
        {"abz", "a*z", true},
        {"az", "a*z", true},
        {"aby", "a*z", false},
        {"abz", "a?z", true},
        {"az", "a?z", false},
        {"bx", "[a-f]x", true},
        {"gx", "[a-f]x", false},
        {"notes.txt", "*.txt", true},
        {"notes", "notes*", true},
        {"notes", "notes**", true},
        {"", "*", true},
        {"", "?", false},
        {"abab", "*ab", true},
        {"a.txt.bak", "*.txt", false},
        {"mississippi", "m*is*p?", true},
        {"mississippi", "m*iss*iss*iss*", false},
        {"a\\b", "a\\\\b", true},
        {"Ωmega", "?mega", true},
    };
    for (const auto& [string, pattern, isLike] : cases)
        EXPECT_EQ(text(string)->isLike(text(pattern)), isLike) << string << " " << pattern;
    EXPECT_FALSE("ABZ"_zk->isLike("a*z"_zk));
    EXPECT_TRUE("ABZ"_zk->isCaseInsensitiveLike("a*z"_zk));
    EXPECT_THROW("abc"_zk->isLike("[abc"_zk), ZKException*);
}

TEST(ZKStringSearch, ManyStarsDoNotMultiplyTheWork) {
    ZKPoolScope pool;
    // Going back to every star would try the ways to place 30 letters among 20000 units before it
    // could say no. Nothing measures the time here: a matcher like that would simply not come to
    // an end.
    const std::string units(20000, 'a');
    std::string pattern;
    for (int i = 0; i < 30; ++i)
        pattern += "*a";
    EXPECT_FALSE(text(units.c_str())->isLike(text((pattern + "b").c_str())));
    EXPECT_TRUE(text(units.c_str())->isLike(text(pattern.c_str())));
}

TEST(ZKStringSearch, KnowsPrefixesAndSuffixes) {
    ZKPoolScope pool;
    ZKString* string = text("Ωmega.wav");
    EXPECT_TRUE(string->hasPrefix(text("Ωm")));
    EXPECT_FALSE(string->hasPrefix(text("mega")));
    EXPECT_TRUE(string->hasSuffix(text(".wav")));
    // The suffix is longer than the text, so the comparison must not begin before the first unit.
    EXPECT_FALSE(string->hasSuffix(text("long Ωmega.wav")));
    EXPECT_TRUE(string->hasPrefix(""_zk) && string->hasSuffix(""_zk));
    EXPECT_FALSE(string->hasPrefix(nullptr) || string->hasSuffix(nullptr));

    ZKList* names = ZKList::createWithObjects("Take 10"_zk, "Take 1"_zk, "Take 12"_zk);
    EXPECT_STREQ(ZKString::getCommonPrefixOfStrings(names)->getCString(), "Take 1");
    names->addObject("take"_zk);
    // With nothing in common the answer is null and not an empty string.
    EXPECT_EQ(ZKString::getCommonPrefixOfStrings(names), nullptr);
    EXPECT_EQ(ZKString::getCommonPrefixOfStrings(nullptr), nullptr);
}

// -- Finding

TEST(ZKStringSearch, FindsWhatBeginsInTheWindow) {
    ZKPoolScope pool;
    // The window limits where a match may begin, not where it ends. From 1 a window of 8 covers
    // the places 1 to 8, so the "one" at 8 is found although it ends at 10; a window of 7 misses
    // it. An empty text is found at the start with length 0.
    const struct {
        const char* text;
        const char* searched;
        int32_t start;
        int32_t window;
        ZKRange range;
    } cases[] = {
        {"one two one", "one", 0, 11, {0, 3}},
        {"one two one", "one", 1, 10, {8, 3}},
        {"one two one", "one", 1, 8, {8, 3}},
        {"one two one", "one", 1, 7, {-1, 0}},
        {"one", "one", 3, 5, {-1, 0}},
        {"one", "", 1, 1, {1, 0}},
        {"aΩbΩ", "Ω", 2, 2, {3, 1}},
        {"aΩbΩ", "b", 0, 0x7FFFFFFF, {2, 1}},
        {"a", "Ω", 0, 1, {-1, 0}},
        {"", "a", 0, 0, {-1, 0}},
    };
    for (const auto& [string, searched, start, window, range] : cases)
        EXPECT_EQ(text(string)->rangeOfStringFromIndex(text(searched), start, window), range) << string << searched;
}

TEST(ZKStringSearch, FindsCharacters) {
    ZKPoolScope pool;
    EXPECT_EQ("a/b/c"_zk->indexOfCharacter('/'), 1);
    EXPECT_EQ("abc"_zk->indexOfCharacter('/'), -1);
    EXPECT_EQ(text("a€")->indexOfUniChar(u'€'), 1);
    EXPECT_TRUE("2004"_zk->consistsOfCharactersInString("0123456789"_zk));
    EXPECT_FALSE("2004!"_zk->consistsOfCharactersInString("0123456789"_zk));
    EXPECT_EQ("a1b2"_zk->getPercentageOfCharactersInString("0123456789"_zk), 50);
}

// -- Splitting

TEST(ZKStringSearch, SplitsAtAString) {
    ZKPoolScope pool;
    // splitByString keeps empty parts at the front and in the middle, but adds none after a
    // separator that ends the text: ",a," gives "" and "a". Empty text has no parts at all, not
    // one empty part.
    const struct {
        const char* text;
        const char* separator;
        Parts parts;
        Parts partsThatAreNotEmpty;
    } cases[] = {
        {"a,,b", ",", {"a", "", "b"}, {"a", "b"}},
        {",a,", ",", {"", "a"}, {"a"}},
        {"", ",", {}, {}},
        {"a", ",", {"a"}, {"a"}},
        {"Ω/Ψ/x", "/", {"Ω", "Ψ", "x"}, {"Ω", "Ψ", "x"}},
        {"aΩbΩ", "Ω", {"a", "b"}, {"a", "b"}},
    };
    for (const auto& [string, separator, parts, partsThatAreNotEmpty] : cases) {
        EXPECT_EQ(partsOf(text(string)->splitByString(text(separator), false)), parts) << string;
        EXPECT_EQ(partsOf(text(string)->getComponentsSeparatedByString(text(separator))), partsThatAreNotEmpty);
    }
    // An empty separator would be found at every place without moving on.
    EXPECT_THROW("a"_zk->splitByString(""_zk, false), ZKException*);
    EXPECT_EQ(partsOf("  a, b"_zk->getComponentsSeparatedByCharactersInString(" ,"_zk)), (Parts{"a", "b"}));
    EXPECT_STREQ(
        ZKString::createByJoiningComponents("a b c"_zk->getComponentsSeparatedByString(" "_zk), "::"_zk)->getCString(),
        "a::b::c");
}

TEST(ZKStringSearch, EveryKindOfLineBreakEndsALine) {
    ZKPoolScope pool;
    EXPECT_EQ(partsOf("a\r\nb\rc\n\n\nd\r\n"_zk->getLines()), (Parts{"a", "b", "c", "d"}));
    EXPECT_EQ(partsOf(text("a\u2028b\u2029c")->getLines()), (Parts{"a", "b", "c"}));
    // A carriage return with its line feed counts as one break, so the four characters give three
    // bars.
    EXPECT_STREQ("a\r\n\r\rb"_zk->getStringByReplacingLineBreaks("|"_zk)->getCString(), "a|||b");
}

// -- Trimming and replacing

TEST(ZKStringSearch, TrimsAndRemoves) {
    ZKPoolScope pool;
    EXPECT_STREQ(" a b "_zk->getStringByTrimmingCharactersInString(" "_zk)->getCString(), "a b");
    EXPECT_STREQ(" a b "_zk->getTrimmedString(" "_zk, ZKString::TrimsLeading)->getCString(), "a b ");
    EXPECT_STREQ(" a b "_zk->getTrimmedString(" "_zk, ZKString::TrimsTrailing)->getCString(), " a b");
    // This compares pointers: when nothing is left, the shared empty string comes back.
    EXPECT_EQ("   "_zk->getStringByTrimmingCharactersInString(" "_zk), ZKString::getEmptyString());
    EXPECT_STREQ("1.234,5"_zk->getStringByRemovingCharactersInString(".,"_zk)->getCString(), "12345");
}

TEST(ZKStringSearch, DropsTheZerosBeforeANumber) {
    ZKPoolScope pool;
    // Zeros go when they begin a number and another digit from 1 to 9 follows them. Those in "100"
    // stand behind a digit, and those in "0.5", "a00" and "00x" lead to no such digit, so they
    // stay.
    const char* cases[][2] = {
        {"Bank 07", "Bank 7"}, {"Take 007", "Take 7"}, {"10 and 100", "10 and 100"}, {"0.5", "0.5"},
        {"a00", "a00"},        {"0105", "105"},        {"007005", "7005"},           {"0", "0"},
        {"00x01", "00x1"}};
    for (const auto& [string, expected] : cases)
        EXPECT_STREQ(text(string)->getStringWithoutLeadingZeros()->getCString(), expected);
}

TEST(ZKStringSearch, ReplacesUntilNothingIsLeftToReplace) {
    ZKPoolScope pool;
    // The result is searched again: "a////b" becomes "a//b" and then "a/b", and "aab" goes through
    // "aba" to "baa". Where the substitute is longer and brings the target back, one pass has to
    // do: "abb" ends as "bbaab" although that still holds "ab".
    const struct {
        const char* text;
        const char* target;
        const char* substitute;
        const char* result;
    } cases[] = {
        {"a-b-c", "-", "+", "a+b+c"},
        {"a-b-c", "-", "", "abc"},
        {"a-b-c", "-", "--", "a--b--c"}, // the substitute holds the target again
        {"a////b", "//", "/", "a/b"},
        {"aab", "ab", "ba", "baa"},
        {"abb", "ab", "bbaa", "bbaab"}, // this one would never end
        {"abc", "x", "y", "abc"},
        {"abc", "", "y", "abc"},
        {"Ω-Ω", "Ω", "Omega", "Omega-Omega"},
        {"a-b", "-", "Ω", "aΩb"},
    };
    for (const auto& [string, target, substitute, result] : cases)
        EXPECT_EQ(
            text(string)->getStringByReplacingOccurrencesOfString(text(target), text(substitute))->getUTF8String(),
            result);
    // Different bytes that become the same character.
    ZKString* replacementCharacter = ZKString::createWithCharacters(&ZKReplacementCharacter, 1);
    // After the exchange the target seems to be there still, so a search that repeats until it is
    // gone would hang. One character in, one character out.
    EXPECT_EQ("\x81"_zk->getStringByReplacingOccurrencesOfString("\x81"_zk, replacementCharacter)->getLength(), 1);
}

} // namespace
