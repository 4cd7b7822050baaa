/*
 * Checks single values of the Hann window and of the shared fade table, at places where the curves
 * have simple values.
 */
#include "Common/Model/Signal/SXWindows.h"
#include "Common/Model/Signal/SXSupportingTables.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

TEST(SXWindows, RiseAndFallBetweenZeros) {
    std::vector<float> window(4);
    fillHannWindow(window, false);
    // The window is periodic: the zero that would close it belongs to the next period. With true
    // the values are halved, and these four then add up to 1.
    EXPECT_THAT(window, ElementsAre(0, FloatEq(0.5f), 1, FloatEq(0.5f)));
    fillHannWindow(window, true);
    EXPECT_THAT(window, ElementsAre(0, FloatEq(0.25f), FloatEq(0.5f), FloatEq(0.25f)));
}

TEST(SXSupportingTables, FadeFromZeroToJustBelowOne) {
    const auto& fade = SXSupportingTables::getSharedSupportingTables()->fadeTable;
    EXPECT_EQ(fade[0], 0);
    EXPECT_FLOAT_EQ(fade[512], 0.5f);
    EXPECT_NEAR(fade[1023], 0.9999976, 1e-7);
    EXPECT_LT(fade[1023], 1);
}

} // namespace
