#include "Common/Application/Transport/SXTransportState.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"

#include <gtest/gtest.h>

namespace {

TEST(SXScrubbing, TurnsTheWheelsStepsIntoSecondsOfTheSong) {
    SXScrubbing wheel;
    double now = 10;
    const auto turn = [&](int32_t steps, double pause, double scale = 15) {
        now += pause;
        return wheel.takeWheelSteps(steps, now, scale);
    };
    EXPECT_GT(*turn(1, 0.1), 0);
    EXPECT_EQ(turn(1, 0.005), std::nullopt); // a step that bounces
    turn(1, 0.1);
    turn(1, 0.1);
    EXPECT_GT(*turn(-1, 0.1), 0); // a single odd one
    EXPECT_LT(*turn(-1, 0.1), 0);

    const double slow = -*turn(-1, 0.2);
    turn(-1, 0.02);
    turn(-1, 0.02);
    EXPECT_GT(-*turn(-1, 0.02), slow); // although it is a tenth of the time
}

} // namespace
