/*
 * Checks the handles that map the time of a recording to the time it is played, each by one Bezier
 * segment. Three handles share a curve and hang on a phrase that supplies the undo manager, so an
 * edit of one can reach its neighbours and be undone. The tests compare slopes, arm lengths and
 * end points with values worked out by hand, and whole states where nothing may change or where
 * undo must be exact. The last ones read handles from archives built by hand.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Curves/ZTBezierCurve.h"
#include "tests/Common/Model/SampleArchive.h"

namespace {

// The angle of slope 1, at which a second of the recording takes a second to play.
constexpr double speedOfTheRecording = std::numbers::pi / 4;

/// Stands for the phrase, which has the undo manager.
class Phrase : public ZKModelObject {
public:
    ZKUndoManager* getUndoManager() override { return undoManager; }
    ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
};

/// Three notes of a second each, played as recorded.
class SXBezierTimeHandleTest : public testing::Test {
protected:
    // Segment n runs from (n, n) to (n + 1, n + 1), so each one starts where the one before ends.
    // A handle is hung on the phrase after its segment is set up, and the undo test expects a
    // single undo to lead back to just this state.
    SXBezierTimeHandleTest() {
        double start = 0;
        for (SXBezierTimeHandle* handle : {first, second, third}) {
            handle->getBezierSegment()->initLinear(start, start, start + 1, start + 1);
            handle->getBezierSegment()->appendToBezierCurve(curve);
            handle->_setSuperobject(phrase);
            ++start;
        }
    }

    // Ten numbers a handle: the coordinates of its four points, then its angle and its tempo
    // compensation. They are compared without a tolerance, so a rounding error left by an undo
    // shows up too.
    std::vector<double> getState() {
        std::vector<double> state;
        for (SXBezierTimeHandle* handle : {first, second, third}) {
            const ZTBezierSegment* segment = handle->getBezierSegment();
            for (const ZTBezierPoint point : {segment->getStartPoint(), segment->getStartControlPoint(),
                                              segment->getEndControlPoint(), segment->getEndPoint()})
                state.insert(state.end(), {point.x, point.y});
            state.insert(state.end(), {handle->getManualEditedSpeedAngle(), handle->getTempoCompensation()});
        }
        return state;
    }

    // Declared first, so that it is opened before the objects are made and closed after the
    // references to them are gone.
    ZKPoolScope pool;
    ZKRef<Phrase> phrase = ZKNew<Phrase>();
    ZKRef<ZTBezierCurve> curve = ZKNew<ZTBezierCurve>();
    ZKRef<SXBezierTimeHandle> first = ZKNew<SXBezierTimeHandle>();
    ZKRef<SXBezierTimeHandle> second = ZKNew<SXBezierTimeHandle>();
    ZKRef<SXBezierTimeHandle> third = ZKNew<SXBezierTimeHandle>();
};

TEST_F(SXBezierTimeHandleTest, GivesTheStartOfANoteItsSpeed) {
    const double armLength = second->getStartArmLength();
    EXPECT_TRUE(second->setTempoCompensationAndAdapt(1.5));
    // The first number scales the arm and the second is added to the angle. The slope is the
    // compensation times the tangent of the angle, here 1.5 * tan(pi / 4) = 1.5. The note before
    // takes on this slope at its end but keeps the length of its arm.
    EXPECT_TRUE(second->editSpeedAngle(0.5, 0));
    EXPECT_NEAR(second->getStartSlope(), 1.5, 1e-9);
    EXPECT_NEAR(second->getStartArmLength(), armLength / 2, 1e-9);
    EXPECT_NEAR(first->getEndSlope(), 1.5, 1e-9);
    EXPECT_NEAR(first->getEndArmLength(), armLength, 1e-9);

    second->editSpeedAngle(0.01, 10); // too fast
    // The angle stops just short of vertical, where the slope would have no finite value.
    EXPECT_NEAR(second->getManualEditedSpeedAngle(), std::numbers::pi / 2, 2e-5);
    EXPECT_TRUE(second->resetSpeedAngle());
    // The reset takes back the angle only: the slope of 1.5 below still holds the compensation.
    EXPECT_EQ(second->getManualEditedSpeedAngle(), speedOfTheRecording);
    EXPECT_NEAR(second->getStartSlope(), 1.5, 1e-9);

    // Nobody but the last note has its own speed at the end.
    EXPECT_TRUE(third->editEndSpeedAngle(1, 0.1));
    EXPECT_TRUE(third->setTempoCompensationAndAdapt(1.2));
    EXPECT_NEAR(third->getEndSlope(), 1.2 * std::tan(speedOfTheRecording + 0.1), 1e-9);
}

TEST_F(SXBezierTimeHandleTest, RefusesArmsWithoutLengthOrSpeed) {
    const std::vector<double> state = getState();
    EXPECT_FALSE(second->setStartArmLength(0));
    EXPECT_FALSE(second->setEndArmLength(1e-6));
    // A level arm and an upright one are refused like one without length, as neither has a usable
    // speed.
    EXPECT_FALSE(second->setStartTangent(0.1, 0));
    EXPECT_FALSE(second->setEndTangent(0.1, std::numbers::pi / 2));
    // The first handle has no previous arm that could turn along.
    EXPECT_FALSE(first->setStartTangentWithPreviousArm(0.1, 1));
    EXPECT_FALSE(second->adaptPreviousEndPoint(first)); // they are joined already
    EXPECT_EQ(getState(), state);
}

TEST_F(SXBezierTimeHandleTest, MovesWhatFollows) {
    // The second segment moves as a whole from 1 to 1.5, and the start of the third goes with it,
    // while the end of the third stays at 3.
    EXPECT_TRUE(first->moveNextSegmentBy(0.5));
    EXPECT_NEAR(second->getBezierSegment()->getStartPoint().x, 1.5, 1e-9);
    EXPECT_NEAR(third->getBezierSegment()->getStartPoint().x, 2.5, 1e-9);
    EXPECT_NEAR(third->getBezierSegment()->getEndPoint().x, 3, 1e-9);
    EXPECT_TRUE(third->setEndX(5));
    // The third segment now takes the time from 2.5 to 5 for one second of the recording.
    EXPECT_NEAR(third->getStretch(), 2.5, 1e-9);
    EXPECT_TRUE(third->moveStartAlongChordBy(0.1));
    // The chord is 2.5 wide and 1 high, so a tenth of it leads from (2.5, 2) to (2.75, 2.1).
    EXPECT_NEAR(third->getBezierSegment()->getStartPoint().x, 2.75, 1e-9);
    EXPECT_NEAR(third->getBezierSegment()->getStartPoint().y, 2.1, 1e-9);
}

TEST_F(SXBezierTimeHandleTest, FollowsTheTimeScale) {
    for (const double factor : {0.5, 2.0}) {
        // Read anew in each round, as the round before has changed the arm. The second factor
        // undoes the first.
        const double length = first->getEndArmLength();
        EXPECT_TRUE(first->adaptArmsToTimeScale(factor));
        // An arm at speed 1 becomes one at speed 2, or the other way round.
        const double stretched = length * std::hypot(2 * std::cos(std::atan(2)), std::sin(std::atan(2)));
        // An arm of slope 2 has the direction (1, 2) / sqrt(5). With its time doubled it becomes
        // (2, 2) / sqrt(5), which has slope 1 and is about 1.265 times as long. Factor 0.5 divides
        // by the same number.
        EXPECT_NEAR(first->getEndArmLength(), factor < 1 ? length * length / stretched : stretched, 1e-9);
        EXPECT_NEAR(first->getEndSlope(), 1, 1e-9);
    }
}

TEST_F(SXBezierTimeHandleTest, ShortensArmsThatTurnBack) {
    ZTBezierSegment* const segment = second->getBezierSegment();
    // The segment runs from x = 1 to x = 2, so both control points lie beyond the opposite end and
    // the time would run backwards in between.
    segment->setStartControlPoint({2.1, 1.1});
    segment->setEndControlPoint({0.95, 1.9});
    EXPECT_FALSE(segment->isStrictlyIncreasing());
    EXPECT_TRUE(second->shortenArmsUntilIncreasing());
    EXPECT_TRUE(segment->isStrictlyIncreasing());

    // With its end at 0.5, before its start at 1, no length of the arms can make the segment
    // increase.
    segment->setEndPoint({0.5, 2});
    EXPECT_FALSE(second->shortenArmsUntilIncreasing());
}

TEST_F(SXBezierTimeHandleTest, UndoesAndRedoesExactly) {
    const std::vector<double> before = getState();
    second->editSpeedAngle(1.1, 0.2);
    second->moveStartAlongChordBy(0.05);
    EXPECT_FALSE(second->moveNextSegmentBy(-3)); // a refused move leaves its steps
    third->setTempoCompensationAndAdapt(1.1);
    second->getBezierSegment()->moveStartPointAlongCurveToY(0.9, 1e-5);
    ZKRef<ZTBezierSegment> other = ZKNew<ZTBezierSegment>();
    first->_setBezierSegment(other);
    // All edits above lie in this one frame, so a single undo takes back the lot, with the
    // exchange of the segment.
    phrase->undoManager->closeCurrentFrame();
    const std::vector<double> after = getState();

    // Several rounds show that an undo leaves the redo whole, and the other way round.
    for (int round = 0; round < 3; ++round) {
        phrase->undoManager->undo();
        EXPECT_EQ(getState(), before);
        // The exchanged segment must also lose its owner on undo and get it back on redo.
        EXPECT_EQ(other->getSuperobject(), nullptr);
        phrase->undoManager->redo();
        EXPECT_EQ(getState(), after);
        EXPECT_EQ(other->getSuperobject(), first);
    }
}

TEST_F(SXBezierTimeHandleTest, ReadsNoTimesBeyondAnyPhrase) {
    const ZKRef<ZTBezierSegment> endless = ZKNew<ZTBezierSegment>();
    endless->initLinear(1, 1, 1e12, 2);
    const ZKRef<SampleArchive> archive = SampleArchive::create(3, {ZKRef<ZKObject>(endless), 0.5, 1.5});
    const ZKRef<SXBezierTimeHandle> handle = ZKNew<SXBezierTimeHandle>();
    handle->initWithCoder(archive);
    handle->finishDecodingWithCoder(archive);
    EXPECT_EQ(handle->getBezierSegment()->getStartPoint(), (ZTBezierPoint{1, 1}));
    // The end at 1e12 is pulled in to a bound, while the start, which is plausible, is kept.
    EXPECT_LE(handle->getBezierSegment()->getEndPoint().x, 100'000);
}

TEST_F(SXBezierTimeHandleTest, ReadsEveryVersionOfItsArchive) {
    const ZKRef<ZKObject> segment = first->getBezierSegment();
    // Version 1 holds a segment alone, so the angle and the compensation get their defaults.
    // Version 2 has them as floats, version 3 as doubles, and version 4 adds another object. 0.5
    // and 1.5 are exact in both types, which allows comparing without a tolerance.
    struct {
        int32_t version;
        std::vector<SampleArchive::Value> values;
        double angle;
        double compensation;
    } const archives[] = {
        {1, {segment}, speedOfTheRecording, 1},
        {2, {segment, 0.5f, 1.5f}, 0.5, 1.5},
        {3, {segment, 0.5, 1.5}, 0.5, 1.5},
        {4, {segment, 0.5, 1.5, ZKRef<ZKObject>(phrase)}, 0.5, 1.5},
        {4, {ZKRef<ZKObject>(), 0.5, 1.5, ZKRef<ZKObject>()}, 0.5, 1.5}, // without a segment it keeps its own
    };
    for (const auto& [version, values, angle, compensation] : archives) {
        SCOPED_TRACE(version);
        const ZKRef<SampleArchive> archive = SampleArchive::create(version, values);
        const ZKRef<SXBezierTimeHandle> handle = ZKNew<SXBezierTimeHandle>();
        handle->initWithCoder(archive);
        handle->finishDecodingWithCoder(archive);
        // A value left over would mean that the reader expects another layout than this version
        // has.
        EXPECT_TRUE(archive->isReadToItsEnd());
        EXPECT_EQ(handle->getManualEditedSpeedAngle(), angle);
        EXPECT_EQ(handle->getTempoCompensation(), compensation);
        ASSERT_NE(handle->getBezierSegment(), nullptr);
        // The segment belonged to another handle before, and reading must make the new one its
        // owner.
        EXPECT_EQ(handle->getBezierSegment()->getSuperobject(), handle);
    }
}

} // namespace
