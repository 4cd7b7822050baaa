/*
 * Checks the median of a list and the search for a simple fraction near a number, each with plain
 * values and known results.
 */
#include "Common/Model/Signal/SXStatistics.h"

#include <gmock/gmock.h>

#include <vector>

using namespace testing;

namespace {

TEST(SXStatistics, FindsTheUpperMedian) {
    // Of an even number of values the upper of the middle two is taken, not their mean: 1, 2, 3, 4
    // gives 3.
    EXPECT_EQ(calcMedian(std::vector<float>{4, 1, 3, 2}), 3);
    EXPECT_EQ(calcMedian(std::vector<float>{9, 1, 5}), 5);
    EXPECT_EQ(calcMedian({}), 0);
}

TEST(SXStatistics, FindsSmallRatios) {
    // Small terms win over closeness: 3.14159 becomes 3/1 and not 22/7, and 12.25 becomes 12/1 and
    // not 49/4.
    const std::pair<double, std::pair<int, int>> cases[] = {{0.5, {1, 2}},     {0.3333333333, {1, 3}}, {1.5, {3, 2}},
                                                            {3.14159, {3, 1}}, {0.76, {3, 4}},         {2, {2, 1}},
                                                            {12.25, {12, 1}}};
    for (const auto& [value, expected] : cases) {
        const SXRatio ratio = approximateRatio(value);
        EXPECT_THAT(std::pair(ratio.numerator, ratio.denominator), Eq(expected)) << value;
    }
}

} // namespace
