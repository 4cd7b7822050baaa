/*
 * Checks segments both alone and as links of a curve. Moving a handle of one segment also changes
 * the neighbour that shares the joint, so the tests mostly edit one segment and then look at the
 * other. Points are absolute, whereas arms are offsets from an end point to its control point,
 * which is why an arm can stay the same while its joint moves. The last test reads the archive
 * layouts 1 to 4 and writes one back.
 */
#include "Common/Model/Curves/ZTBezierCurve.h"
#include "tests/Common/Model/SampleArchive.h"

namespace {

using Segment = ZTBezierSegment;

void expectPoint(ZTBezierPoint point, double x, double y, double tolerance = 1e-9) {
    EXPECT_NEAR(point.x, x, tolerance);
    EXPECT_NEAR(point.y, y, tolerance);
}

ZKRef<Segment> makeLine(double startX, double startY, double endX, double endY) {
    ZKRef<Segment> segment = ZKNew<Segment>();
    segment->initLinear(startX, startY, endX, endY);
    return segment;
}

/// Three segments on the line x = y, from 0 to 3.
class ZTBezierSegmentTest : public testing::Test {
protected:
    // The members are initialised before this body runs, so curve and segments exist by now. The
    // order of appending makes first, second and third neighbours.
    ZTBezierSegmentTest() {
        for (Segment* segment : {first, second, third})
            segment->appendToBezierCurve(curve);
    }

    ZKPoolScope pool;
    ZKRef<ZTBezierCurve> curve = ZKNew<ZTBezierCurve>();
    ZKRef<Segment> first = makeLine(0, 0, 1, 1);
    ZKRef<Segment> second = makeLine(1, 1, 2, 2);
    ZKRef<Segment> third = makeLine(2, 2, 3, 3);
};

TEST_F(ZTBezierSegmentTest, FindsYForX) {
    ZKRef<Segment> segment = ZKNew<Segment>();
    // At t = 0.5 the weights 1, 3, 3, 1 give x = (3 * 2 + 2) / 8 = 1 and y = (10 + 33 + 33 + 12) /
    // 8 = 11. For x = 0.5, t is about 0.33 and y about 10.73. At the ends and beyond them the
    // stored y comes back exactly, even with a tolerance of 0.
    segment->initWithPoints(0, 10, 0, 11, 2, 11, 2, 12); // at half its way it stands in its middle
    EXPECT_NEAR(segment->getYForX(1, 1e-9), 11, 1e-6);
    EXPECT_LT(segment->getYForX(0.5, 1e-9), 10.8);
    EXPECT_EQ(segment->getYForX(0, 0), 10);
    EXPECT_EQ(segment->getYForX(-5, 0), 10);
    EXPECT_EQ(segment->getYForX(2, 0), 12);
    EXPECT_EQ(segment->getYForX(7, 0), 12);

    // A linear segment ignores its control points: a quarter of the way from (0, 10) to (2, 12) is
    // (0.5, 10.5), where the Bezier formula would give x = 0.3125.
    segment->_setIsLinear(true);
    expectPoint(segment->getPointAt(0.25), 0.5, 10.5);
}

TEST_F(ZTBezierSegmentTest, DragsNeighboursAlong) {
    // The amounts are offsets, not a target. The control points on both sides travel with the
    // joint, so both arms stay a third of the diagonal.
    EXPECT_TRUE(second->moveHandle(Segment::StartPoint, 0.1, 0));
    expectPoint(first->getEndPoint(), 1.1, 1);
    expectPoint(first->getEndArm(), -1.0 / 3, -1.0 / 3);
    expectPoint(second->getStartArm(), 1.0 / 3, 1.0 / 3);

    // The arm of the neighbour turns and keeps its length.
    EXPECT_TRUE(second->moveHandle(Segment::EndControlPoint, 0, 0.1));
    const ZTBezierPoint arm = third->getStartArm();
    EXPECT_NEAR(arm.getLength(), std::sqrt(2) / 3, 1e-9);
    EXPECT_NEAR(arm.getDirection(), (ZTBezierPoint() - second->getEndArm()).getDirection(), 1e-9);

    // Without smoothness at the joint the arms are independent: the arm of second still points
    // opposite to where the arm of third pointed before this move.
    third->_setStartPointSmooth(false);
    EXPECT_TRUE(third->moveHandle(Segment::StartControlPoint, 0.1, 0));
    EXPECT_NEAR(second->getEndArm().getDirection() + std::numbers::pi, arm.getDirection(), 1e-9);
}

TEST_F(ZTBezierSegmentTest, RefusesToLetTimeRunBackwards) {
    // The start would land at x = 2.5, behind the end at x = 2. The refused move must leave all
    // handles untouched, those of the neighbour included.
    EXPECT_FALSE(second->moveHandle(Segment::StartPoint, 1.5, 0));
    expectPoint(second->getStartPoint(), 1, 1);
    expectPoint(second->getStartControlPoint(), 4.0 / 3, 4.0 / 3);
    expectPoint(first->getEndPoint(), 1, 1);
    expectPoint(first->getEndControlPoint(), 2.0 / 3, 2.0 / 3);

    second->setIncreasingCheckEnabled(false);
    EXPECT_TRUE(second->moveHandle(Segment::StartPoint, 1.5, 0));
    expectPoint(first->getEndPoint(), 2.5, 1);
}

TEST_F(ZTBezierSegmentTest, SplitsSmoothly) {
    ZKRef<Segment> segment = ZKNew<Segment>();
    // A new segment runs from (0, 0) to (1, 1), so each half has a diagonal of sqrt(0.5). Start
    // arms get 0.3 of it, about 0.2121, which stays below the limit 0.28284. End arms would get
    // 0.2 of it, about 0.1414214, and are cut to their limit 0.14142.
    const ZKRef<Segment> rest = segment->splitSmoothlyAt(0.5, 0.3, 0.2, 0.28284, 0.14142);
    expectPoint(segment->getEndPoint(), 0.5, 0.5);
    expectPoint(rest->getStartPoint(), 0.5, 0.5);
    expectPoint(rest->getEndPoint(), 1, 1);
    struct {
        ZTBezierPoint arm;
        double length;
        double direction;
    } const arms[] = {
        {segment->getStartArm(), 0.3 * std::sqrt(0.5), 0.25},
        {segment->getEndArm(), 0.14142, -0.75},
        {rest->getStartArm(), 0.3 * std::sqrt(0.5), 0.25},
        {rest->getEndArm(), 0.14142, -0.75},
    };
    for (const auto& [arm, length, halfTurns] : arms) {
        EXPECT_NEAR(arm.getLength(), length, 1e-9);
        // Directions that differ by a full turn are the same, so -0.75 and 1.25 half turns both
        // pass.
        EXPECT_NEAR(std::remainder(arm.getDirection() - halfTurns * std::numbers::pi, 2 * std::numbers::pi), 0, 1e-9);
    }
    EXPECT_TRUE(segment->isEndPointSmooth() && rest->isStartPointSmooth());
}

TEST_F(ZTBezierSegmentTest, SlidesJointsAlongTheCurve) {
    // Moves the control point at a right angle to the diagonal, so that the curve bends around the
    // joint and sliding has a shape to preserve.
    second->moveHandle(Segment::StartControlPoint, -0.02, 0.02);
    const double tolerance = 1e-6;
    const double before = curve->getYForX(0.7, tolerance);
    const double behind = curve->getYForX(1.6, tolerance);

    // 1.3 lies on second, and 0.8 then lies on first, so the joint slides in both directions and
    // once past its original place.
    for (const double y : {1.3, 0.8}) {
        EXPECT_TRUE(second->moveStartPointAlongCurveToY(y, tolerance));
        EXPECT_NEAR(second->getStartPoint().y, y, tolerance);
        EXPECT_EQ(second->getStartPoint(), first->getEndPoint());
        EXPECT_NEAR(curve->getYForX(0.7, tolerance), before, 0.03);
        EXPECT_NEAR(curve->getYForX(1.6, tolerance), behind, 0.03);
    }
    // Refused are the y where the joint already stands, the far ends of both segments at 0 and 2,
    // and values outside of them.
    for (const double y : {second->getStartPoint().y, 0.0, -1.0, 2.0, 5.0})
        EXPECT_FALSE(second->moveStartPointAlongCurveToY(y, tolerance)) << y;
}

TEST_F(ZTBezierSegmentTest, SmoothsCorners) {
    // The new direction is halfway between 0 and a quarter of pi, hence pi / 8. Both arms get the
    // shorter length, 0.2 rather than sqrt(2) / 3.
    second->setStartControlPoint({1.2, 1}); // flat behind the joint, on the diagonal before it
    EXPECT_FALSE(second->makeJointSmooth(Segment::EndControlPoint));
    EXPECT_FALSE(first->makeJointSmooth(Segment::StartPoint));
    EXPECT_TRUE(second->makeJointSmooth(Segment::StartPoint));
    const double direction = std::numbers::pi / 8;
    expectPoint(second->getStartArm(), 0.2 * std::cos(direction), 0.2 * std::sin(direction));
    expectPoint(first->getEndArm(), -0.2 * std::cos(direction), -0.2 * std::sin(direction));
}

TEST_F(ZTBezierSegmentTest, KeepsItsPlaceInCurves) {
    // Inserting a segment that is already in the curve moves it. The order becomes third, first,
    // second, then first, second, third, and after the append second, third, first.
    third->_insertInBezierCurveAtIndex(curve, 0);
    EXPECT_EQ(third->getNextSegment(), first);
    EXPECT_EQ(second->getNextSegment(), nullptr);
    third->insertInBezierCurveAfterSegment(curve, second);
    EXPECT_EQ(third->getPreviousSegment(), second);
    first->appendToBezierCurve(curve);
    EXPECT_EQ(curve->getLastSegment(), first);
    EXPECT_THROW(first->insertInBezierCurveAfterSegment(ZKNew<ZTBezierCurve>(), second), ZKException*);

    // The segments don't keep their curve alive. Once it is gone they have no neighbours, and
    // removing one from its curve throws.
    curve = nullptr;
    EXPECT_EQ(first->getPreviousSegment(), nullptr);
    EXPECT_THROW(first->_removeFromBezierCurve(), ZKException*);
}

TEST_F(ZTBezierSegmentTest, ReadsEveryVersionOfItsArchive) {
    const auto point = [](float x, float y) { return SampleArchive::Value(ZKPoint{x, y}); };
    // Version 1 counts in units of 1 / 44100, so 88200 is read as 2. Version 2 has the same float
    // points unscaled, and from version 3 on each coordinate is a double of its own.
    struct {
        int32_t version;
        std::vector<SampleArchive::Value> points;
    } const archives[] = {
        {1, {point(44100, 0), point(88200, 44100), point(132300, 88200), point(176400, 132300)}},
        {2, {point(1, 0), point(2, 1), point(3, 2), point(4, 3)}},
        {3, {1.0, 0.0, 2.0, 1.0, 3.0, 2.0, 4.0, 3.0}},
        {4, {1.0, 0.0, 2.0, 1.0, 3.0, 2.0, 4.0, 3.0}},
    };
    for (const auto& [version, points] : archives) {
        SCOPED_TRACE(version);
        const ZKRef<SampleArchive> archive = SampleArchive::create(version, points);
        for (const bool flag : {false, true, true, false})
            archive->encodeBool(flag);
        // Version 4 has an object behind the flags, which must be consumed for the archive to be
        // at its end.
        if (version == 4)
            archive->encodeObject(first);

        ZKRef<Segment> segment = ZKNew<Segment>();
        segment->initWithCoder(archive);
        EXPECT_TRUE(archive->isReadToItsEnd());
        expectPoint(segment->getStartPoint(), 1, 0);
        expectPoint(segment->getEndControlPoint(), 3, 2);
        expectPoint(segment->getEndPoint(), 4, 3);
        EXPECT_FALSE(segment->isStartPointSmooth());
        EXPECT_TRUE(segment->isLinear());
        EXPECT_FALSE(segment->keepsIncreasing());

        const ZKRef<SampleArchive> written = SampleArchive::create();
        segment->encodeWithCoder(written);
        EXPECT_EQ(written->version, 4);
        ZKRef<Segment> again = ZKNew<Segment>();
        again->initWithCoder(written);
        EXPECT_TRUE(written->isReadToItsEnd());
        EXPECT_EQ(again->getEndPoint(), segment->getEndPoint());
    }

    // A coordinate that is not a number is reported through the archive; reading doesn't throw.
    const ZKRef<SampleArchive> damaged =
        SampleArchive::create(3, {1.0, 0.0, 2.0, std::nan(""), 3.0, 2.0, 4.0, 3.0, true, true, false, true});
    ZKNew<Segment>()->initWithCoder(damaged);
    EXPECT_NE(damaged->getFailureReason(), nullptr);
}

} // namespace
