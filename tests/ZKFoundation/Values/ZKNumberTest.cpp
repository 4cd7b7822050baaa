/*
 * Checks boxed numbers: the type chosen for a text, conversion between types, equality, order and
 * cutting to integers. A number keeps a one-letter type code, and that type decides how it
 * converts and how isEqual treats the other side. Doubles are clamped when they become integers,
 * while a stored 64-bit integer that does not fit an int raises an exception.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

// The number is handed to the autorelease pool before it is initialized, so the caller needs an
// open pool and must not release the result.
ZKNumber* numberFromText(const char* text) {
    return ZKNew<ZKNumber>().autorelease()->initWithString(ZKString::createWithCString(text));
}

TEST(ZKNumber, TakesItsTypeFromTheText) {
    ZKPoolScope pool;
    // Six digits after the point still give 'f', a seventh gives 'd', which also prints twelve
    // decimals. "Yes" and "true" are words for a bool, but "TRUE" is not and reads as the integer
    // 0. Leading spaces and trailing words do not disturb an integer. 2147483647 is still 'i',
    // whereas -2147483648 is already 'l', and a text too long for 64 bits stops at the largest
    // value.
    const struct {
        const char* text;
        char type;
        const char* value;
    } cases[] = {
        {"1.123456", 'f', "1.123456"},
        {"1.1234567", 'd', "1.123456700000"},
        {"12.", 'f', "12.000000"},
        {"-0.5", 'f', "-0.500000"},
        {"Yes", 'b', "YES"},
        {"true", 'b', "YES"},
        {"no", 'b', "NO"},
        {"TRUE", 'i', "0"},
        {" -17 beats", 'i', "-17"},
        {"2147483647", 'i', "2147483647"},
        {"-2147483648", 'l', "-2147483648"},
        {"4294967296", 'l', "4294967296"},
        {"99999999999999999999", 'l', "9223372036854775807"},
        {"", 'i', "0"},
    };
    for (const auto& [text, type, value] : cases) {
        ZKNumber* number = numberFromText(text);
        EXPECT_EQ(number->getType(), type) << text;
        EXPECT_STREQ(number->getStringValue()->getCString(), value) << text;
    }
}

TEST(ZKNumber, ConvertsFromEveryTypeToEveryOther) {
    ZKPoolScope pool;
    constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();
    const struct {
        ZKNumber* number;
        bool asBool;
        int32_t asInt;
        int64_t asInt64;
        double asDouble;
    } cases[] = {
        {ZKNumber::createWithBool(true), true, 1, 1, 1},
        {ZKNumber::createWithInt(-3), true, -3, -3, -3},
        {ZKNumber::createWithInt64(70000), true, 70000, 70000, 70000},
        {ZKNumber::createWithFloat(1.75F), true, 1, 1, 1.75},
        {ZKNumber::createWithDouble(-1.75), true, -1, -1, -1.75},
        {ZKNumber::createWithDouble(0), false, 0, 0, 0},
        {ZKNumber::createWithDouble(5e9), true, std::numeric_limits<int32_t>::max(), 5000000000, 5e9},
        {ZKNumber::createWithDouble(-1e300), true, std::numeric_limits<int32_t>::min(),
         std::numeric_limits<int64_t>::min(), -1e300},
        {ZKNumber::createWithDouble(notANumber), true, 0, 0, notANumber},
    };
    for (const auto& expected : cases) {
        // A failure below names the number it belongs to, as the cases share the same checks.
        SCOPED_TRACE(expected.number->getObjectDescription()->getCString());
        EXPECT_EQ(expected.number->getBoolValue(), expected.asBool);
        EXPECT_EQ(expected.number->getIntValue(), expected.asInt);
        EXPECT_EQ(expected.number->getInt64Value(), expected.asInt64);
        // NaN is unequal even to itself, so EXPECT_EQ would fail on the right answer.
        if (std::isnan(expected.asDouble))
            EXPECT_TRUE(std::isnan(expected.number->getDoubleValue()));
        else
            EXPECT_EQ(expected.number->getDoubleValue(), expected.asDouble);
    }
}

TEST(ZKNumber, RefusesToCutALongInteger) {
    ZKPoolScope pool;
    // The value exceeds 2147483647. The same getter accepts the 64-bit 70000 above, so only a
    // value that does not fit raises.
    ZKNumber* number = ZKNumber::createWithInt64(3000000000);
    EXPECT_EQ(number->getInt64Value(), 3000000000);
    EXPECT_EQ(number->getDoubleValue(), 3e9);
    EXPECT_EQ(raisedBy([&] { number->getIntValue(); }),
              "ZKInternalInconsistencyException: cast from SInt64 to int failed because size");
}

TEST(ZKNumber, ComparesInItsOwnType) {
    ZKPoolScope pool;
    ZKNumber* one = ZKNumber::createWithInt(1);
    ZKNumber* oneAndAHalf = ZKNumber::createWithFloat(1.5F);
    // The left side converts the right one to its own type: 1.5 becomes the int 1 and is equal,
    // but 1 as a float is not 1.5. Equality therefore depends on which side asks.
    EXPECT_TRUE(one->isEqual(oneAndAHalf));
    EXPECT_FALSE(oneAndAHalf->isEqual(one));
    EXPECT_FALSE(one->isEqual("1"_zk));
    EXPECT_FALSE(one->isEqual(nullptr));

    ZKNumber* two = ZKNumber::createWithInt(2);
    EXPECT_TRUE(two->isEqual(ZKNumber::createWithDouble(2)));
    EXPECT_TRUE(ZKNumber::createWithDouble(2)->isEqual(two));
    EXPECT_FALSE(two->isEqual(ZKNumber::createWithInt64(4294967298))); // equal in the lower half
    ZKNumber* notANumber = ZKNumber::createWithDouble(std::nan(""));
    EXPECT_FALSE(notANumber->isEqual(ZKNumber::createWithDouble(std::nan(""))));
}

TEST(ZKNumber, HasAnOrder) {
    ZKPoolScope pool;
    ZKNumber* one = ZKNumber::createWithInt(1);
    // Here 1.5 is not cut to an int, so compare tells apart two numbers that isEqual, asked from
    // the same side, calls equal.
    EXPECT_EQ(one->compare(ZKNumber::createWithFloat(1.5F)), -1);
    EXPECT_EQ(one->compare(ZKNumber::createWithInt64(-3000000000)), 1);
    EXPECT_EQ(one->compare(ZKNumber::createWithBool(true)), 0);
    try {
        one->compare("1"_zk);
        // FAIL leaves the test, so it is reached only when compare did not throw.
        FAIL();
    } catch (ZKException* exception) {
        EXPECT_STREQ(exception->getReason()->getCString(), "it is only allowed to compare ZKNumber with ZKNumber");
    }
}

TEST(ZKTruncate, StaysWithinTheInteger) {
    EXPECT_EQ(ZKTruncate(-1.9), -1);
    EXPECT_EQ(ZKTruncate(2147483647.5), 2147483647);
    EXPECT_EQ(ZKTruncate(-1e10), std::numeric_limits<int32_t>::min());
    // This is 2 to the power of 63, one more than the largest int64_t, which a double cannot hold
    // exactly.
    EXPECT_EQ(ZKTruncate<int64_t>(9223372036854775808.0), std::numeric_limits<int64_t>::max());
    EXPECT_EQ(ZKTruncate<uint8_t>(-0.5), 0);
    // The fraction is cut before the range matters, so 255.9 still fits. NaN has no integer and
    // gives 0.
    EXPECT_EQ(ZKTruncate<uint8_t>(255.9), 255);
    EXPECT_EQ(ZKTruncate<int16_t>(std::nan("")), 0);
}

} // namespace
