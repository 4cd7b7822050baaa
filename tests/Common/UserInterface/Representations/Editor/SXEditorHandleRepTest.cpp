/*
 * Checks where the handles for the speed curve of a note lie, which ends can be hit, and how they
 * turn when the speed changes. The fixture shows notes together with both kinds of handles, and
 * the expected places follow from the sample notes and the scale of the view. Places on the screen
 * and points in the view differ by the scroll position, so a point has to be converted before it
 * is hit.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorHandleRep.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteBackHandleRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteTimeHandleRep.h"
#include "tests/Common/UserInterface/Representations/Editor/SampleEditorItems.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXEditorHandleRepTest : EditorItemsFixture, Test {
    SXEditorHandleRepTest() {
        show(SXEditTimeHandleTool, {SXEditorNoteRepType, SXEditorNoteBackHandleRepType, SXEditorNoteTimeHandleRepType});
    }
    SXEditorNoteTimeHandleRep* getHandle(int32_t index) {
        return getRep<SXEditorNoteTimeHandleRep>(index, SXEditorNoteTimeHandleRepType);
    }
};

} // namespace

TEST_F(SXEditorHandleRepTest, LiesLevelAtTheSpeedOfTheRecording) {
    const ZKRect bounds = getPlace(1, SXEditorNoteTimeHandleRepType);
    // The handle is a level line with 4 pixels of room to each side, so its box starts 4 above the
    // pitch of the note.
    EXPECT_EQ(bounds.height, 8);
    EXPECT_EQ(bounds.y, middle - 10 - 4);
    // At the speed of the recording the arm has a slope of 45 degrees, so its extent in time is
    // its length times half the root of 2. There are 100 pixels to a second, and the end is
    // rounded to a whole pixel.
    const double arm = sample.getNote(1)->getTimeHandle()->getStartArmLength() * std::numbers::sqrt2 / 2 * 100;
    const float end = std::floor(70 + static_cast<float>(arm) + 0.5F);
    EXPECT_EQ(bounds.x + bounds.width - 4, end);
    // An end is hit up to 4 pixels away, in both directions at once; 4.5 is too far.
    for (const float distance : {0.0F, 4.0F, -4.0F, 4.5F}) {
        const ZKRect visibleRect = view->getVisibleRect();
        const ZKPoint point{visibleRect.x + end + distance, visibleRect.y + middle - 10 + distance};
        EXPECT_EQ(getHandle(1)->isOutgoingArmEndAt(point), distance < 4.5F) << distance;
    }
}

TEST_F(SXEditorHandleRepTest, ReachesBackOnlyToANoteBefore) {
    const auto canHitLeftEnd = [&](int32_t index) {
        const ZKRect bounds = getHandle(index)->getBounds();
        return getHandle(index)->isIncomingArmEndAt({bounds.x + 4, bounds.y + 4});
    };
    EXPECT_FALSE(canHitLeftEnd(0));
    EXPECT_TRUE(canHitLeftEnd(1));
    const ZKRect back = getRep(2, SXEditorNoteBackHandleRepType)->getBounds();
    EXPECT_TRUE(getRep<SXEditorNoteBackHandleRep>(2, SXEditorNoteBackHandleRepType)
                    ->isArmEndAt({back.x + 4, back.y + back.height - 4}));
    // The sound ends after 1.5 seconds, 150 pixels behind the margin of 20.
    EXPECT_EQ(onScreen(back).x + back.width - 4, 20 + 150) << "where the silence begins";
}

TEST_F(SXEditorHandleRepTest, TurnsWithTheSpeed) {
    setScales(0.3F, 300);
    select({1});
    ASSERT_TRUE(sample.melody->changeSelectedSpeedCurves(true, 1, 0.3));
    drawPicture("editor-time-handles");
    EXPECT_GT(getHandle(1)->getBounds().height, 12);
}
