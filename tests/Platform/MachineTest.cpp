#include "Platform/Clock.h"
#include "Platform/Digest.h"
#include "Platform/FlushToZero.h"
#include "Platform/Memory.h"

#include <bit>
#include <cstdlib>
#include <ctime>
#include <gtest/gtest.h>
#include <limits>
#include <string_view>

using namespace platform;

namespace {

TEST(Clock, LocalTimeFollowsTheUsersClockBothWays) {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset();
    const struct {
        LocalTime time;
        int64_t seconds;
    } cases[] = {
        {{2007, 3, 5, 14, 7, 9, 1}, 1173100029},
        {{2007, 7, 5, 14, 7, 9, 4}, 1183637229}, // daylight saving time
        {{1970, 1, 1, 0, 59, 59, 4}, -1},
        {{2100, 2, 28, 0, 0, 0, 0}, 4107452400},
    };
    for (const auto& [time, seconds] : cases) {
        EXPECT_EQ(fromLocalTime(time), seconds);
        const auto back = toLocalTime(seconds);
        ASSERT_TRUE(back);
        EXPECT_EQ(std::tie(back->year, back->month, back->day, back->hour, back->minute, back->second, back->weekday),
                  std::tie(time.year, time.month, time.day, time.hour, time.minute, time.second, time.weekday));
    }
    EXPECT_EQ(fromLocalTime({2007, 1, 32}), fromLocalTime({2007, 2, 1}));
    EXPECT_EQ(toLocalTime(INT64_MAX), std::nullopt);
    EXPECT_EQ(fromLocalTime({INT_MIN, 1, 1}), std::nullopt);
    unsetenv("TZ");
    tzset();
}

TEST(Clock, SleepingTakesItsTimeAndNoMore) {
    const double start = monotonicSeconds();
    sleepFor(Milliseconds(0));
    sleepFor(Milliseconds(-5));
    sleepFor(Milliseconds(30));
    EXPECT_GE(monotonicSeconds() - start, 0.030);
    EXPECT_LT(monotonicSeconds() - start, 5);
}

TEST(Digest, IsTheOneThatOthersCompute) {
    const auto hex = [](std::string_view text) {
        std::string digits;
        for (const uint8_t byte : md5(text.data(), text.size())) {
            char pair[3];
            snprintf(pair, sizeof pair, "%02x", byte);
            digits += pair;
        }
        return digits;
    };
    EXPECT_EQ(hex(""), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(hex("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");
}

// The bits of half the smallest normal number.
uint32_t halveTheSmallest() {
    volatile float smallest = std::numeric_limits<float>::min();
    smallest = smallest / 2;
    return std::bit_cast<uint32_t>(float(smallest));
}

TEST(FlushToZero, HoldsForItsScopeAlone) {
    EXPECT_EQ(halveTheSmallest(), 0x00400000u);
    {
        const FlushToZero outer;
        const volatile float subnormal = std::numeric_limits<float>::denorm_min();
        EXPECT_EQ(halveTheSmallest(), 0u);
        EXPECT_EQ(subnormal * 0x1p100f, 0);
        { const FlushToZero inner; }
        EXPECT_EQ(halveTheSmallest(), 0u);
    }
    EXPECT_EQ(halveTheSmallest(), 0x00400000u);
}

TEST(Memory, SomeOfItIsFree) {
    EXPECT_GT(freeMemoryShare(), 0);
    EXPECT_LT(freeMemoryShare(), 1);
    EXPECT_EQ(memoryPageSize() % 4096, 0u);
}

} // namespace
