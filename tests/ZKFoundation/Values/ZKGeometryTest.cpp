/*
 * Checks rectangle arithmetic in which the last column is x + width - 1, so a square of width 10
 * at 0 ends at 9. Neighbours that only touch therefore do not intersect.
 */
#include "ZKFoundation/Values/ZKGeometry.h"

#include <gtest/gtest.h>

namespace {

TEST(ZKGeometry, TurnsNegativeSizesAround) {
    // The starting point stays inside as the last column: 10 - 5 + 1 = 6, which covers 6 to 10.
    EXPECT_EQ(ZKMakeRect(10, 10, -5, 3), (ZKRect{6, 10, 5, 3}));
    EXPECT_EQ(ZKMakeRect(10, 10, 5, -3), (ZKRect{10, 8, 5, 3}));
}

TEST(ZKGeometry, CountsTheEdgesAsInside) {
    const ZKRect square{0, 0, 10, 10};
    EXPECT_TRUE(ZKPointInRect({9, 9}, square));
    EXPECT_FALSE(ZKPointInRect({9.5F, 0}, square));
    EXPECT_TRUE(ZKRectContainsRect(square, {5, 5, 5, 5}));
    EXPECT_FALSE(ZKRectContainsRect(square, {5, 5, 6, 5}));

    // In the last case the columns -2 to 1 share 0 and 1 with the square, and together they span
    // -2 to 9, a width of 12.
    const struct {
        ZKRect other, intersection, together;
    } cases[] = {
        {{9, 9, 5, 5}, {9, 9, 1, 1}, {0, 0, 14, 14}},
        {{10, 0, 5, 5}, {}, {0, 0, 15, 10}},
        {{0, -4, 3, 4}, {}, {0, -4, 10, 14}},
        {{-2, 3, 4, 2}, {0, 3, 2, 2}, {-2, 0, 12, 10}},
    };
    for (const auto& [other, intersection, together] : cases) {
        EXPECT_EQ(ZKIntersectionRect(square, other), intersection);
        EXPECT_EQ(ZKIntersectionRect(other, square), intersection);
        EXPECT_EQ(ZKRectsIntersect(square, other), intersection.width > 0);
        EXPECT_EQ(ZKUnionRect(square, other), together);
    }
}

TEST(ZKGeometry, LeavesEmptyRectanglesOutOfAUnion) {
    const ZKRect rect{5, 5, 2, 2};
    // Counting the empty one would stretch the result to the origin.
    EXPECT_EQ(ZKUnionRect({0, 0, 0, 9}, rect), rect);
    EXPECT_EQ(ZKUnionRect(rect, {0, 0, 9, -1}), rect);
    EXPECT_EQ(ZKUnionRect({1, 1, 0, 0}, {2, 2, 0, 0}), ZKRect());
}

TEST(ZKGeometry, CentersAndGrows) {
    // A size taller than the rectangle sticks out evenly: 20 + (40 - 50) / 2 = 15.
    EXPECT_EQ(ZKCenterSizeInRect({10, 20, 30, 40}, {10, 50}), (ZKRect{20, 15, 10, 50}));
    EXPECT_EQ(ZKGrowRect({10, 10, 4, 4}, -1), (ZKRect{11, 11, 2, 2}));
}

} // namespace
