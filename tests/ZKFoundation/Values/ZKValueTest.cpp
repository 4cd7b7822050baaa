/*
 * Checks values that box points, sizes, rectangles, ranges and characters. They are written as
 * text with the type name in parentheses and read back. Plain text has its type guessed from the
 * count and form of its numbers, and the unboxing functions accept a box or, for many types, such
 * a text. What does not fit raises an exception, whose name the tests compare.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <gtest/gtest.h>

namespace {

TEST(ZKValue, GoesThroughTypedText) {
    ZKPoolScope pool;
    const struct {
        ZKValue* value;
        const char* text;
    } cases[] = {
        {ZKValue::createWithRect(1.5F, 2, 3, 4), "(ZKRect)1.500000,2.000000,3.000000,4.000000"},
        {ZKValue::createWithPoint(1.5F, 2), "(ZKPoint)1.500000,2.000000"},
        {ZKValue::createWithSize(3, 4), "(ZKSize)3.000000,4.000000"},
        {ZKValue::createWithRange(-1, 7), "(ZKRange)-1,7"},
        {ZKValue::createWithChar('x'), "(ZKChar)x"},
    };
    for (const auto& [value, text] : cases) {
        EXPECT_STREQ(value->getTypedStringValue()->getCString(), text);
        EXPECT_TRUE(ZKIsTypedValueString(ZKString::createWithCString(text)));
        // Reading must restore the type as well as the numbers, and equal values must have equal
        // hashes to work as keys in a hash table.
        ZKValue* read = ZKValue::createWithString(ZKString::createWithCString(text));
        EXPECT_TRUE(read->isEqual(value)) << text;
        EXPECT_EQ(read->getHash(), value->getHash()) << text;
    }
    EXPECT_FALSE(ZKIsTypedValueString("(Point)1,2"_zk));
    EXPECT_FALSE(ZKIsTypedValueString(""_zk));
}

TEST(ZKValue, GuessesTheTypeOfPlainText) {
    ZKPoolScope pool;
    // Two whole numbers give 'C', but a decimal point in either makes it 'P'. The empty part in
    // "1,,2.5" does not count, so this is still a pair. A single number gets a number's type.
    const std::pair<const char*, char> cases[] = {
        {"1,2", 'C'}, {"1.0,2", 'P'}, {"1,,2.5", 'P'}, {"1,2,3,4", 'R'}, {"7", 'i'}, {"7.5", 'f'},
    };
    for (const auto& [text, type] : cases)
        EXPECT_EQ(ZKValue::createWithString(ZKString::createWithCString(text))->getType(), type) << text;
    // Too few numbers for a named type do not raise; the size is simply zero.
    EXPECT_EQ(ZKValue::createWithString("(ZKSize)5"_zk)->getSize(), ZKSize());

    // In turn: no closing parenthesis, an unknown type, two characters, no character, a count of
    // three that fits no type, and no number at all.
    for (const char* text : {"(ZKPoint", "(ZKColor)1,2", "(ZKChar)ab", "(ZKChar)", "1,2,3", ","})
        EXPECT_EQ(nameRaisedBy([&] { ZKValue::createWithString(ZKString::createWithCString(text)); }),
                  "ZKInvalidArgumentException")
            << text;
}

TEST(ZKValue, AnswersOnlyWhatItHolds) {
    ZKPoolScope pool;
    ZKValue* size = ZKValue::createWithSize(3, 4);
    // A size also answers as a point, with width and height as x and y, though it does not equal a
    // point with the same numbers.
    EXPECT_EQ(size->getPoint(), (ZKPoint{3, 4}));
    EXPECT_EQ(nameRaisedBy([&] { size->getRect(); }), "ZKInvalidTypeException");
    EXPECT_EQ(nameRaisedBy([&] { size->getRange(); }), "ZKInvalidTypeException");
    EXPECT_FALSE(size->isEqual(ZKValue::createWithPoint(3, 4)));
    EXPECT_TRUE(ZKNew<ZKValue>()->getObjectDescription()) << "which holds nothing that has a text";
}

TEST(ZKValue, BoxesTheBytesOfAField) {
    ZKPoolScope pool;
    const int64_t length = 5000000000;
    // The new... function returns an owned reference, which adopt takes over without retaining it
    // again. The type code must match what the pointer points to, here eight bytes for 'l'.
    ZKRef<ZKValue> number = ZKRef<ZKValue>::adopt(ZKValue::newWithTypeAndBytes('l', &length));
    // The next line dereferences the result of the cast, so the test has to stop here if the box
    // is not a number.
    ASSERT_TRUE(ZKCast<ZKNumber>(number));
    EXPECT_EQ(ZKCast<ZKNumber>(number)->getInt64Value(), length);

    const ZKRect frame{1, 2, 3, 4};
    ZKRef<ZKValue> rect = ZKRef<ZKValue>::adopt(ZKValue::newWithTypeAndBytes('R', &frame));
    EXPECT_FALSE(ZKCast<ZKNumber>(rect));
    EXPECT_EQ(rect->getRect(), frame);

    EXPECT_EQ(ZKGetTypeStringSize("C"), 8);
    EXPECT_EQ(nameRaisedBy([&] { ZKValue::newWithTypeAndBytes('x', &frame); }), "ZKNotImplementedException");
    EXPECT_EQ(nameRaisedBy([] { ZKGetTypeStringSize("ff"); }), "ZKNotImplementedException");
}

TEST(ZKValue, UnboxesNumbersValuesAndTexts) {
    ZKPoolScope pool;
    EXPECT_TRUE(ZKBoolFromObject("true"_zk));
    // As a bool the text must be a word; "1" is not one and gives false without raising.
    EXPECT_FALSE(ZKBoolFromObject("1"_zk));
    // Anything but zero is true, so 0.25 must not be cut to an int first.
    EXPECT_TRUE(ZKBoolFromObject(ZKNumber::createWithFloat(0.25F)));
    EXPECT_EQ(ZKIntFromObject("42"_zk), 42);
    EXPECT_EQ(ZKFloatFromObject("2.5"_zk), 2.5F);
    EXPECT_EQ(ZKDoubleFromObject(ZKNumber::createWithInt(3)), 3.0);
    EXPECT_EQ(ZKCharFromObject(ZKValue::createWithChar('a')), 'a');
    // The wanted type decides here: this text alone would be guessed as 'C', yet it is read as a
    // point.
    EXPECT_EQ(ZKPointFromObject("1,2"_zk), (ZKPoint{1, 2}));
    EXPECT_EQ(ZKSizeFromObject(ZKValue::createWithSize(5, 6)), (ZKSize{5, 6}));
    EXPECT_EQ(ZKRectFromObject("1,2,3,4"_zk), (ZKRect{1, 2, 3, 4}));
    EXPECT_EQ(ZKRangeFromObject("5,10"_zk), (ZKRange{5, 10}));

    ZKObject* other = ZKNew<ZKObject>().autorelease();
    // Null, a foreign object and a box of the wrong type are refused alike. A text is no help for
    // a character, although points and numbers accept one.
    const std::function<void()> refused[] = {
        [] { ZKIntFromObject(nullptr); },
        [&] { ZKFloatFromObject(other); },
        [] { ZKBoolFromObject(ZKValue::createWithPoint(1, 2)); },
        [] { ZKPointFromObject(ZKNumber::createWithInt(1)); },
        [] { ZKCharFromObject("a"_zk); },
    };
    for (const auto& unbox : refused)
        EXPECT_EQ(nameRaisedBy(unbox), "ZKInvalidTypeException");
}

} // namespace
