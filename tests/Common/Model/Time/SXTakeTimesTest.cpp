#include "Common/Model/Time/SXTakeTimes.h"

#include <gtest/gtest.h>

namespace {

TEST(SXTakeTimes, GoOnAsMostOfTheTakeDoesWhereItsEndTellsLittle) {
    std::vector<SXTakeTimes::Place> places;
    for (int32_t index = 0; index <= 100; ++index)
        places.push_back({0.1 * index, 0.125 * index});
    places.push_back({10.01, 12.8}); // a buffer that came late
    const SXTakeTimes times(places);
    EXPECT_NEAR(times.getPlayTime(5), 6.25, 0.001);
    EXPECT_NEAR(times.getPlayTime(11.01), 12.8 + 1.25, 0.01);
    EXPECT_NEAR(times.getSourceTime(times.getPlayTime(11.01)), 11.01, 0.001);
}

} // namespace
