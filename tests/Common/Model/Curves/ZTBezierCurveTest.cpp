/*
 * Starts each test from three equal segments on the line x = y, between -2 and 4, so that expected
 * numbers can be read off the diagonal. From there it asks the curve for y, cuts a segment in two
 * and merges neighbours, checking that index, links and returned pointer agree after each change.
 */
#include "Common/Model/Curves/ZTBezierCurve.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

class ZTBezierCurveTest : public testing::Test {
protected:
    ZTBezierCurveTest() { curve->resetToIdentity(2); }
    ZTBezierSegment* segmentAt(int32_t index) {
        return curve->bezierSegments()->getObjectAtIndex<ZTBezierSegment>(index);
    }

    ZKPoolScope pool;
    ZKRef<ZTBezierCurve> curve = ZKNew<ZTBezierCurve>();
};

TEST_F(ZTBezierCurveTest, BeginsAsTheStraightLine) {
    curve->resetToIdentity(2);
    EXPECT_EQ(curve->bezierSegments()->getCount(), 3);
    for (const double x : {-2.0, -1.3, 0.0, 0.7, 2.0, 3.9, 4.0})
        EXPECT_NEAR(curve->getYForX(x, 1e-6), x, 2e-6);
    // Outside its range the curve holds the y of the nearer end.
    EXPECT_EQ(curve->getYForX(-9, 1e-6), -2);
    EXPECT_EQ(curve->getYForX(9, 1e-6), 4);
}

TEST_F(ZTBezierCurveTest, GetsNewPointsWhereTheCurveHasThatY) {
    // 0.5 lies in the middle segment, from 0 to 2. That one keeps index 1 and now ends at the cut,
    // while the part behind the cut takes index 2 and is returned.
    ZTBezierSegment* const cutOff = curve->insertSmoothPointAtY(0.5, 1e-6, 0.3, 0.2, 0.28, 0.14);
    ASSERT_EQ(cutOff, segmentAt(2));
    EXPECT_NEAR(cutOff->getStartPoint().x, 0.5, 1e-5);
    EXPECT_EQ(cutOff->getStartPoint(), segmentAt(1)->getEndPoint());
    EXPECT_NEAR(curve->getYForX(1.2, 1e-6), 1.2, 1e-4);

    // A joint belongs to the segment that ends there; below the curve there is nothing to cut.
    EXPECT_EQ(curve->insertSmoothPointAtY(-2, 1e-6, 0.3, 0.2, 0.28, 0.14), nullptr);
    EXPECT_EQ(curve->insertSmoothPointAtY(5, 1e-6, 0.3, 0.2, 0.28, 0.14), nullptr);
    EXPECT_EQ(curve->bezierSegments()->getCount(), 4);
}

TEST_F(ZTBezierCurveTest, MergesSegmentsThatFollowEachOther) {
    ZTBezierSegment* const first = segmentAt(0);
    ZTBezierSegment* const second = segmentAt(1);
    ZTBezierSegment* const third = segmentAt(2);
    // A gap between the two, the wrong order, one segment twice and an empty list are each
    // refused, and the curve keeps its three segments.
    for (ZKList* segments : {ZKList::createWithObjects(first, third), ZKList::createWithObjects(second, first),
                             ZKList::createWithObjects(third, third), ZKNew<ZKList>().autorelease()})
        EXPECT_EQ(curve->mergeSegments(segments), nullptr);
    EXPECT_EQ(curve->bezierSegments()->getCount(), 3);

    ZTBezierSegment* const merged = curve->mergeSegments(ZKList::createWithObjects(second, third));
    ASSERT_EQ(merged, segmentAt(1));
    EXPECT_EQ(merged->getPreviousSegment(), first);
    EXPECT_EQ(merged->getEndPoint(), (ZTBezierPoint{4, 4}));
    // Half of all arms: four, each a third of a diagonal of 2.
    EXPECT_NEAR(merged->getStartArm().getLength(), 4.0 / 3 * std::sqrt(2), 1e-9);
    EXPECT_NEAR(merged->getEndArm().x, -4.0 / 3, 1e-9);
}

} // namespace
