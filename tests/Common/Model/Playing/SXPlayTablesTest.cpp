/*
 * Feeds the soft limiter values of both signs: moderate ones pass unchanged, loud ones settle near
 * one, and infinity or NaN becomes silence.
 */
#include "Common/Model/Playing/SXPlayTables.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

TEST(SXPlayTables, LimitWhatIsTooLoudAndSilenceWhatIsNoSound) {
    const SXPlayTables& tables = SXPlayTables::get();
    for (const float sign : {1.0f, -1.0f}) {
        EXPECT_EQ(tables.tableSoftLimit(sign * 0.8f), sign * 0.8f);
        EXPECT_NEAR(tables.tableSoftLimit(sign * 100), sign, 0.01);
        EXPECT_EQ(tables.tableSoftLimit(sign * std::numeric_limits<float>::infinity()), 0);
        // copysign sets the sign bit, so a negative NaN is tried too.
        EXPECT_EQ(tables.tableSoftLimit(std::copysign(std::nanf(""), sign)), 0);
    }
}

} // namespace
