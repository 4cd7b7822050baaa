/*
 * Checks that an affine transform starts as the identity, keeps the matrix it is given, and can be
 * copied and then moved without its source.
 */
#include "ZKUserInterface/Graphics/ZKAffineTransform.h"

#include "ZKFoundation/ZKFoundation.h"

#include <array>
#include <cmath>
#include <gtest/gtest.h>

namespace {

std::array<float, 6> getMatrix(const ZKAffineTransform& transform) {
    std::array<float, 6> matrix{};
    auto& [m11, m12, m21, m22, dx, dy] = matrix;
    transform.getMatrix(&m11, &m12, &m21, &m22, &dx, &dy);
    return matrix;
}

TEST(ZKAffineTransformTest, MovesWhatItLeadsTo) {
    const ZKPoolScope pool;
    const auto transform = ZKNew<ZKAffineTransform>();
    EXPECT_EQ(getMatrix(*transform), (std::array<float, 6>{1, 0, 0, 1, 0, 0}));
    transform->setMatrix(2, 3, 4, 5, 10, 20);
    transform->translate(1, -2);
    // The move is added to dx and dy as it stands: 10 + 1 = 11 and 20 - 2 = 18. Run through the
    // matrix first, it would give 4 and 13.
    EXPECT_EQ(getMatrix(*transform), (std::array<float, 6>{2, 3, 4, 5, 11, 18}));

    const auto copy = ZKNew<ZKAffineTransform>();
    EXPECT_FALSE(copy->isEqual(transform));
    EXPECT_EQ(copy->setFromTransform(transform), transform);
    EXPECT_EQ(copy->setFromTransform(nullptr), nullptr);
    EXPECT_TRUE(copy->isEqual(transform));
    copy->translate(0, 1);
    EXPECT_FALSE(copy->isEqual(transform));
    copy->translate(std::nanf(""), 0);
    // NaN equals nothing, so even the same object compares as unequal.
    EXPECT_FALSE(copy->isEqual(copy));
}

} // namespace
