/*
 * Checks how a take's places, pairs of a source time and a play time, become a mapping between the
 * two, both past the last place and across a bar line where the count of quarter notes falls back.
 */
#include "Common/Model/Time/SXTakeTimes.h"
#include "tests/Common/Model/Time/SampleTimeTrack.h"

#include <gtest/gtest.h>

namespace {

TEST(SXTakeTimes, GoOnAsMostOfTheTakeDoesWhereItsEndTellsLittle) {
    std::vector<SXTakeTimes::Place> places;
    for (int32_t index = 0; index <= 100; ++index)
        places.push_back({0.1 * index, 0.125 * index});
    // From 10 to 10.01 the play time jumps by 0.3. Carried on at that rate, 11.01 would land 30 s
    // later, so the take's own rate of 1.25 is expected instead.
    places.push_back({10.01, 12.8}); // a buffer that came late
    const SXTakeTimes times(places);
    EXPECT_NEAR(times.getPlayTime(5), 6.25, 0.001);
    EXPECT_NEAR(times.getPlayTime(11.01), 12.8 + 1.25, 0.01);
    EXPECT_NEAR(times.getSourceTime(times.getPlayTime(11.01)), 11.01, 0.001);
}

// Behind such a bar, the phrase counts beats again that it had before.
TEST(SXTakeTimes, AreFoundForNotesAroundABarThatIsCutShort) {
    ZKPoolScope pool;
    for (const double barStart : {3.0, 3.5}) {
        const SampleTimeTrack timeTrack({{}, {.start = barStart}});
        ASSERT_LT(timeTrack->getQuarterNotesForTime(barStart), timeTrack->getQuarterNotesForTime(barStart - 0.01));
        std::vector<SXTakeTimes::Place> places;
        for (int32_t index = 0; index < 5; ++index)
            places.push_back({0.5 * index, barStart - 1.5 + 0.5 * index});
        places[1].playTime += 0.1; // moved by itself
        const SXTakeTimes times = SXTakeTimes::findForNotes(places, 2, timeTrack);
        // Source time 0.5, the place that was moved, is left out.
        for (const double time : {0.0, 1.0, 2.0})
            EXPECT_NEAR(times.getPlayTime(time), barStart - 1.5 + time, 0.01) << barStart;
    }
}

} // namespace
