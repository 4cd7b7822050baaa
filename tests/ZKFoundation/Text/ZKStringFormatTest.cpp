/*
 * Compares what ZKString makes of a format with what snprintf makes of it, and pins fixed results
 * where no such comparison is made. format() copies the 8-bit text of a new ZKString and printed()
 * gives the C library's answer, so one directive and one value can go through both. Further tests
 * cover objects, arguments that do not fit their directive, long results, formats that break off
 * and geometry as text.
 */
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cmath>
#include <cstdio>
#include <limits>

namespace {

// Arguments come by reference, so nullptr and small integers keep their own types up to
// createWithFormat. The copy into std::string ends at the first NUL.
template <class... Arguments>
std::string format(const char* text, const Arguments&... arguments) {
    return ZKString::createWithFormat(text, arguments...)->getCString();
}

template <class Value>
std::string printed(const char* text, Value value) {
    // The longest text asked for is 1.7e308 under %+.9f: sign, 309 digits, point and nine
    // decimals, 320 bytes. Anything cut off here would look like a mismatch.
    char buffer[1024];
    std::snprintf(buffer, sizeof buffer, text, value);
    return buffer;
}

TEST(ZKStringFormat, WritesNumbersLikePrintf) {
    ZKPoolScope pool;
    const char* flags[] = {"", "-", "0", "+", " ", "#", "+0", "-#", "#0", "+ "};
    const char* sizes[] = {"", "1", "12", ".0", ".1", ".9", "12.3", "3.12", "."};
    for (std::string flag : flags) {
        for (std::string size : sizes) {
            for (char conversion : std::string("diuoxX"))
                for (int value : {0, 1, -1, 42, -123456, std::numeric_limits<int>::min()}) {
                    const std::string directive = "%" + flag + size + conversion;
                    EXPECT_EQ(format(directive.c_str(), value), printed(directive.c_str(), value))
                        << directive << value;
                }
            // 99.96 has to carry into a new digit: %.1f gives 100.0. Flags, width and precision
            // also meet: %+012.3f turns 3.14159 into +0000003.142.
            for (char conversion : std::string("eEfgG"))
                for (double value : {0.0, -0.0, 1.0, 3.14159, -0.00001234, 99.96, 1e6, 123456789.125, 5e-324, 1.7e308,
                                     double{INFINITY}, -double{INFINITY}, double{NAN}}) {
                    const std::string directive = "%" + flag + size + conversion;
                    EXPECT_EQ(format(directive.c_str(), value), printed(directive.c_str(), value))
                        << directive << value;
                }
        }
    }
}

TEST(ZKStringFormat, WritesTextLikePrintf) {
    ZKPoolScope pool;
    for (const char* directive : {"%s", "%10s", "%-10s|", "%.2s", "%5.1s", "%.0s"})
        EXPECT_EQ(format(directive, "text"), printed(directive, "text"));
    for (const char* directive : {"%c", "%3c", "%-3c|"})
        EXPECT_EQ(format(directive, 'x'), printed(directive, 'x'));
    const int object = 0;
    EXPECT_EQ(format("%p", &object), printed("%p", static_cast<const void*>(&object)));
    const char unterminated[] = {'a', 'b'};
    EXPECT_EQ(format("%.2s", &unterminated[0]), "ab");
    // Had the NUL been written, the copy in format() would be empty. The bar alone shows that it
    // adds nothing.
    EXPECT_EQ(format("%c|", '\0'), "|");
}

TEST(ZKStringFormat, InsertsObjects) {
    ZKPoolScope pool;
    EXPECT_EQ(format("%@ is %@.", "one two"_zk, "Hello"), "one two is Hello.");
    EXPECT_EQ(format("%@|%@|", nullptr, NULL), "||");
    EXPECT_EQ(format("%@", ZKList::createWithObjects("a"_zk)),
              ZKList::createWithObjects("a"_zk)->getObjectDescription()->getCString());
    ZKString* result = ZKString::createWithFormat("%s %@ %i", "caf\xE9", ZKString::createWithUTF8String("Ω"), 7);
    EXPECT_EQ(result->getUniCharsView(), u"café Ω 7");
    ZKString* unicodeFormat = ZKString::createWithUTF8String("Ω %i%% Ψ");
    EXPECT_EQ(ZKString::createWithFormatString(unicodeFormat, 50)->getUniCharsView(), u"Ω 50% Ψ");
}

TEST(ZKStringFormat, AnArgumentKeepsItsOwnSize) {
    ZKPoolScope pool;
    // In C a wrong length letter can spoil the arguments behind it. Here 2^40 is written whole
    // under %i and "next" still arrives, while h and hh do cut: -1 gives ffff and ff.
    EXPECT_EQ(format("%lld %i %ld", int64_t{1} << 40, 2, 3), "1099511627776 2 3");
    EXPECT_EQ(format("%i %s", int64_t{1} << 40, "next"), "1099511627776 next");
    EXPECT_EQ(format("%x %hx %hhx", -1, -1, -1), "ffffffff ffff ff");
    EXPECT_EQ(format("%i %u", uint8_t{200}, std::numeric_limits<uint64_t>::max()), "200 18446744073709551615");
}

TEST(ZKStringFormat, ADirectiveReadsOnlyWhatWasGiven) {
    ZKPoolScope pool;
    // With no argument left a directive stays as text, such as the "% o" in "100% of all".
    // Otherwise the value is written as what it is or converted: -2.9 loses its fraction, and
    // 1e300 is held at 2^63 - 1.
    const struct {
        std::string result;
        const char* expected;
    } cases[] = {
        {format("100% of all"), "100% of all"},
        {format("%s and %s", "one"), "one and %s"},
        {format("%s", 42), "42"},
        {format("%5s|", 42), "   42|"},
        {format("%i", "text"), "text"},
        {format("%f", 3), "3.000000"},
        {format("%i", -2.9), "-2"},
        {format("%i", 1e300), "9223372036854775807"},
        {format("%s", static_cast<const char*>(nullptr)), "(null)"},
        {format("%s", "object"_zk), "object"},
        {format("%*d", 5), "%*d"},
        {format("%nd", 5), "%nd"},
    };
    for (const auto& [result, expected] : cases)
        EXPECT_EQ(result, expected);
}

TEST(ZKStringFormat, HasNoLimitOfLength) {
    ZKPoolScope pool;
    const std::string text(100000, 'x');
    EXPECT_EQ(format("%s%s", text, text.c_str()), text + text);
    EXPECT_EQ(format("%5000i", 1).size(), 5000u);
    EXPECT_EQ(format("%.2000f", 1.5).size(), 2002u);
    // A width like this is bounded, or one short format could ask for two billion bytes.
    EXPECT_LT(format("%2000000000i", 1).size(), 100000u);
}

TEST(ZKStringFormat, AFormatThatEndsInADirectiveChangesNothing) {
    ZKContinueAfterFatalErrors();
    ZKPoolScope pool;
    ZKRef<ZKString> string = ZKNew<ZKString>();
    string->appendCString("before");
    // The "%i " in front is complete and could already be written when the lone % turns up, so
    // nothing may reach the string before the whole format is known to be good.
    EXPECT_THROW(string->appendFormat("%i 100%", 1), ZKException*);
    EXPECT_THROW(string->appendFormatWithString("%i %5."_zk, 1), ZKException*);
    EXPECT_STREQ(string->getCString(), "before");
}

TEST(ZKStringFormat, KnowsWhichFormatsMayStandForEachOther) {
    ZKPoolScope pool;
    // Kind and order of the arguments count: i, d and x each take an integer, a width changes
    // nothing and %% takes none. "100%" breaks off, so it matches nothing although neither side
    // takes an argument.
    const struct {
        const char* a;
        const char* b;
        bool isSame;
    } cases[] = {
        {"%i of %i files", "%d von %5x Dateien (100%%)", true},
        {"%s: %f", "%f: %s", false},
        {"%@", "%s", false},
        {"Save", "Sichern", true},
        {"%i", "%i %i", false},
        {"100%%", "100%", false},
    };
    for (const auto& [a, b, isSame] : cases)
        EXPECT_EQ(ZKString::createWithCString(a)->takesSameArgumentsAsFormat(ZKString::createWithCString(b)), isSame);
}

// -- Geometry

TEST(ZKStringFormat, WritesAndReadsGeometry) {
    ZKPoolScope pool;
    // These numbers are exact in binary and in six decimals, so the way back can be compared for
    // equality.
    const ZKRect rect{1.5f, 2, 3, 4};
    EXPECT_STREQ(ZKStringFromRect(rect)->getCString(), "1.500000,2.000000,3.000000,4.000000");
    EXPECT_EQ(ZKRectFromString(ZKStringFromRect(rect)), rect);
    EXPECT_EQ(ZKPointFromString(ZKStringFromPoint(ZKPoint{-1, 0.5f})), (ZKPoint{-1, 0.5f}));
    EXPECT_EQ(ZKSizeFromString(ZKStringFromPoint(ZKSize{10, 20})), (ZKSize{10, 20}));
    EXPECT_EQ(ZKRangeFromString("5,10"_zk), (ZKRange{5, 10}));
    EXPECT_STREQ(ZKStringFromRange({5, 10})->getCString(), "5,10");
    EXPECT_EQ(ZKPointFromString("1,2,3"_zk), ZKPoint{});
    EXPECT_EQ(ZKPointFromString("1,,2"_zk), (ZKPoint{1, 2}));
    EXPECT_EQ(ZKRectFromString(nullptr), ZKRect{});
}

} // namespace
