/*
 * Checks that curves are smoothed in place and that bump curves are built from points. Small
 * arrays with results that can be worked out by hand go in, and the changed array is compared. An
 * edge mode tells what a curve is taken to be beyond its ends, which decides the values near them.
 */
#include "Common/Model/Signal/SXSmoothing.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numeric>
#include <vector>

using namespace testing;

namespace {

const float unit = static_cast<float>(1 / (1 + 2 * (std::cos(M_PI / 5) + std::cos(2 * M_PI / 5))));

TEST(SXSmoothing, SpreadsAnImpulseOverACosine) {
    std::vector<float> data = {0, 0, 0, 1, 0, 0, 0};
    // The weight at distance k is cos(k * pi / 5), which reaches zero at 2.5, so two neighbours on
    // each side count. Scaled to a sum of 1 they are about 0.095, 0.25, 0.309, 0.25 and 0.095.
    smoothCosine(data, 2.5, SXEdgeMode::Zero);
    const float near = unit * static_cast<float>(std::cos(M_PI / 5));
    const float far = unit * static_cast<float>(std::cos(2 * M_PI / 5));
    EXPECT_THAT(data, Pointwise(FloatNear(1e-6f), {0.0f, far, near, unit, near, far, 0.0f}));
}

TEST(SXSmoothing, ContinuesCurvesBeyondTheirEnds) {
    const std::vector<float> ramp = {1, 2, 3, 4, 5, 6, 7, 8};
    const auto smooth = [&ramp](SXEdgeMode edges) {
        std::vector<float> data = ramp;
        smoothCosine(data, 3, edges);
        return data;
    };
    // Reflected through its first point 1, the ramp goes on as 0, -1 and so on. Even weights on a
    // straight line give back the line.
    EXPECT_THAT(smooth(SXEdgeMode::PointReflection), Pointwise(FloatNear(1e-5f), ramp));
    EXPECT_LT(smooth(SXEdgeMode::Zero).front(), smooth(SXEdgeMode::Constant).front());
    EXPECT_GT(smooth(SXEdgeMode::Mirror).front(), smooth(SXEdgeMode::Constant).front());

    std::vector<double> doubles(ramp.begin(), ramp.end());
    smoothCosineDouble(doubles, 3);
    EXPECT_THAT(doubles, Pointwise(DoubleNear(1e-12), ramp));
}

TEST(SXSmoothing, StaysInsideArraysShorterThanItsReach) {
    for (const SXEdgeMode edges :
         {SXEdgeMode::Zero, SXEdgeMode::Constant, SXEdgeMode::Mirror, SXEdgeMode::PointReflection, SXEdgeMode::Given}) {
        std::vector<float> data = {1, 1};
        smoothCosine(data, 100, edges);
        smoothExponentialWidth(data, 100, edges);
        EXPECT_THAT(data, Each(AllOf(Ge(0.0f), Le(1.0001f))));
        smoothCosine({}, 100, edges);
        smoothExponentialWidth({}, 100, edges);
    }
}

TEST(SXSmoothing, FollowsWithoutAShiftInTime) {
    std::vector<float> data(101);
    data[50] = 1;
    // Smoothing runs both ways, so the impulse spreads evenly to its two sides and keeps its sum
    // of 1.
    smoothExponentialWidth(data, 10, SXEdgeMode::Zero);
    EXPECT_NEAR(std::accumulate(data.begin(), data.end(), 0.0f), 1, 1e-3);
    for (size_t i = 1; i <= 50; ++i) {
        EXPECT_NEAR(data[50 - i], data[50 + i], 1e-5);
        EXPECT_LT(data[50 + i], data[49 + i]);
    }

    std::vector<float> oneWay = {1, 1, 1};
    // One forward pass from 0, each value being half the last result and half the input: 0.5, then
    // 0.75, then 0.875.
    smoothExponential(oneWay, 0.5f, SXEdgeMode::Zero, 0, 0, false);
    EXPECT_THAT(oneWay, ElementsAre(0.5f, 0.75f, 0.875f));
}

TEST(SXSmoothing, RunsInFromTheValuesGiven) {
    std::vector<float> data(2000, 1);
    smoothExponentialToValues(data, 20, 0, 3);
    // Half the weight at an end lies outside: (0 + 1) / 2 = 0.5 here, and (1 + 3) / 2 = 2 at the
    // other end.
    EXPECT_NEAR(data[0], 0.5, 0.1);
    EXPECT_NEAR(data[1000], 1, 1e-5);
    EXPECT_NEAR(data[1999], 2, 0.2);
}

TEST(SXSmoothing, LeavesCurvesAloneForWidthsBelowOne) {
    std::vector<float> data = {1, 5, 2};
    smoothCosine(data, 0.5, SXEdgeMode::Zero);
    smoothCosine(data, 1, SXEdgeMode::Zero);
    smoothExponentialWidth(data, 0.5f, SXEdgeMode::Zero);
    EXPECT_THAT(data, ElementsAre(1, 5, 2));
}

TEST(BuildBumpCurve, ScalesTheHighestBumpToOne) {
    std::vector<float> curve(20, 7);
    // Positions are rounded, 10.6 to 11 and -0.4 to 0. The point at 400 lies outside and must not
    // count as the highest, so 3 becomes 1 and 1.5 becomes 0.5.
    buildBumpCurve(curve, 2, std::vector<SXCurvePoint>{{10.6, 3}, {-0.4, 1.5}, {400, 9}});
    EXPECT_EQ(curve[11], 1);
    EXPECT_FLOAT_EQ(curve[12], static_cast<float>(std::sqrt(0.5)));
    EXPECT_EQ(curve[13], 0);
    EXPECT_EQ(curve[0], 0.5f);
}

} // namespace
