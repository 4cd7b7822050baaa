/*
 * Converts between seconds and SMPTE times in both directions and checks that each result leads
 * back to its origin. Fixed pairs pin down the counting, two sweeps cover the day and single
 * precision at every rate code, and the last test covers the limits: the end of the day, unknown
 * rates, NaN and negative times.
 */
#include "ZKAudio/Processing/ZKSmpteTime.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

constexpr int32_t rates[] = {ZKSmpte24, ZKSmpte25, ZKSmpte2997Drop, ZKSmpte30, ZKSmpte2997, ZKSmpte2997DropToo};

ZKSmpteTime convert(double seconds, int32_t rateCode) {
    ZKSmpteTime time;
    ZKAudioSecondsToSmpte(&time, seconds, rateCode);
    return time;
}

TEST(ZKSmpteTime, CountsFrames) {
    struct Case {
        ZKSmpteTime time;
        double seconds;
    };
    // At 29.97, frame 1800 is 0:01:00:00 when all numbers are used, but 0:01:00:02 with drop
    // counting. Ten minutes of drop counting hold 17982 frames: 10 * 1800 less 2 in nine of the
    // minutes, the tenth dropping none.
    for (const Case& each : {Case{{ZKSmpte24, 1, 0, 0, 12}, 3600.5},
                             {{ZKSmpte25, 0, 0, 1, 5}, 1.2},
                             {{ZKSmpte30, 0, 59, 59, 15}, 3599.5},
                             {{ZKSmpte2997, 0, 1, 0, 0}, 1800 / 29.97},
                             {{ZKSmpte2997Drop, 0, 0, 59, 29}, 1799 / 29.97},
                             {{ZKSmpte2997Drop, 0, 1, 0, 2}, 1800 / 29.97}, // numbers 0 and 1 do not exist
                             {{ZKSmpte2997Drop, 0, 10, 0, 0}, 17982 / 29.97}}) {
        EXPECT_DOUBLE_EQ(ZKAudioSmpteToSeconds(each.time), each.seconds);
        EXPECT_EQ(convert(each.seconds, each.time.rateCode), each.time);
    }
}

TEST(ZKSmpteTime, FindsEachFrameOfTheDayAgain) {
    for (const int32_t rateCode : rates) {
        const double rate = rateCode == ZKSmpte24   ? 24
                            : rateCode == ZKSmpte25 ? 25
                            : rateCode == ZKSmpte30 ? 30
                                                    : 29.97;
        // The step of 997 shares no factor with 24, 25 or 30, so that the samples fall on changing
        // frame numbers.
        for (int32_t frame = 0; frame < 24 * 3600 * 24; frame += 997)
            ASSERT_NEAR(ZKAudioSmpteToSeconds(convert(frame / rate, rateCode)), frame / rate, 1e-9) << frame;
    }
}

// As formatters keep what is typed.
TEST(ZKSmpteTime, FindsEachFrameOfALongFilmInSinglePrecision) {
    constexpr int32_t hours = 4;
    for (const int32_t rateCode : rates)
        for (int32_t second = 0; second < hours * 3600; second += 7) {
            // Frames run from 2 to 23: valid at 24 frames a second, and clear of the numbers 0 and
            // 1 that drop counting leaves out.
            const ZKSmpteTime time{.rateCode = rateCode,
                                   .hours = static_cast<int16_t>(second / 3600),
                                   .minutes = static_cast<int16_t>(second / 60 % 60),
                                   .seconds = static_cast<int16_t>(second % 60),
                                   .frames = static_cast<int16_t>(2 + second % 22)};
            // Near four hours a float is up to 0.0005 s off, about 0.015 frames at 30 a second, so
            // a time slightly below a frame's start must still find that frame.
            ASSERT_EQ(convert(static_cast<float>(ZKAudioSmpteToSeconds(time)), rateCode), time) << second;
        }
}

TEST(ZKSmpteTime, StaysWithinADayAndWithinWhatItKnows) {
    EXPECT_EQ(convert(86400, ZKSmpte30), (ZKSmpteTime{.rateCode = ZKSmpte30}));
    // This is frame 107999.97, which still belongs to the last frame of the hour; plain rounding
    // would give 1:00:00:00.
    EXPECT_EQ(convert(3599.999, ZKSmpte30), (ZKSmpteTime{ZKSmpte30, 0, 59, 59, 29}));
    // An unknown rate code is kept in the result while the time stays zero.
    EXPECT_EQ(convert(10, 6), (ZKSmpteTime{.rateCode = 6}));
    EXPECT_EQ(ZKAudioSmpteToSeconds({.rateCode = 6, .seconds = 1}), 0);
    EXPECT_EQ(convert(std::numeric_limits<double>::quiet_NaN(), ZKSmpte25), (ZKSmpteTime{.rateCode = ZKSmpte25}));
    // 1.19 s is frame 29.75, which is cut down to 29, and 29 / 25 = 1.16.
    EXPECT_DOUBLE_EQ(ZKAudioRoundToSmpteFrame(1.19, ZKSmpte25), 1.16);
    EXPECT_EQ(ZKAudioRoundToSmpteFrame(-1, ZKSmpte25), 0);
}

} // namespace
