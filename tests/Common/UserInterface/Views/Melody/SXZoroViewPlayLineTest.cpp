/*
 * Checks the play line by looking at the pixels of a window in memory, 400 wide and 300 high.
 * Usually playAt sets the time of the transport and triggers one update, and findLines then tells
 * in which columns the line stands. After scrolling or changing the view, a test calls draw before
 * it looks. Which way the view follows the song is a static setting, so the fixture puts it back
 * at the end.
 */
#include "Platform/UserInterface/memory/MemoryWindow.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "tests/Common/UserInterface/Views/SampleNoteView.h"
#include "tests/Common/UserInterface/Views/SampleTransport.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr platform::Color lineColor = 0xFFA90000;

struct SXZoroViewPlayLine : NoteViewFixture, testing::Test {
    SXZoroViewPlayLine() {
        transport.plays = true;
        view->activate();
        draw();
    }
    ~SXZoroViewPlayLine() override { SXZoroView::setFollowsPlayPosition(false, SXZoroView::FollowsContinuously); }

    /// One tick of the timer, at a place in the view.
    void playAt(float x) {
        // Aims at the middle of the column, so that a small rounding error in the time does not
        // put the line into its neighbour.
        transport.time = view->getTimeAtX(x + 0.5F);
        view->updatePlayPosition();
    }
    /// The columns of the window in which every pixel has the line's colour.
    std::vector<int> findLines() const {
        std::vector<int> columns;
        for (int x = 0; x < 400; ++x) {
            int count = 0;
            for (int y = 0; y < 300; ++y)
                count += pixel(x, y) == lineColor;
            // A column has the line's colour from top to bottom or not at all. Anything in between
            // is a piece that was left behind or not drawn, and fails at once.
            if (count == 300)
                columns.push_back(x);
            else
                EXPECT_EQ(count, 0) << "remains at " << x;
        }
        return columns;
    }
    std::vector<platform::Color> getPicture() const {
        std::vector<platform::Color> pixels;
        for (int y = 0; y < 300; ++y)
            for (int x = 0; x < 400; ++x)
                pixels.push_back(pixel(x, y));
        return pixels;
    }

    SampleTransport transport;
};

} // namespace

TEST_F(SXZoroViewPlayLine, MovesAndLeavesNothingBehind) {
    view->setShowsPlayPosition(false);
    draw();
    const std::vector<platform::Color> without = getPicture();
    view->setShowsPlayPosition(true);
    draw();
    // The places include two neighbours, where the old and the new line touch, the last column of
    // the window, and a step backwards.
    for (int x : {50, 51, 120, 399, 90}) {
        playAt(static_cast<float>(x));
        EXPECT_THAT(findLines(), ElementsAre(x));
    }
    // The rectangle covers column 90 for just 20 of its 300 rows, so the redrawn piece has to fit
    // the rest of the line.
    view->setNeedsDisplayInRect({80, 100, 20, 20}); // a part of the line is drawn anew
    draw();
    EXPECT_THAT(findLines(), ElementsAre(90));
    playAt(700);
    EXPECT_THAT(findLines(), IsEmpty());
    EXPECT_EQ(getPicture(), without);
}

TEST_F(SXZoroViewPlayLine, StaysWhenTheViewIsScrolled) {
    playAt(150);
    clipView->scrollToPointAndUpdateScrollers({50, 40});
    draw();
    // Scrolled by 50, place 150 of the view is column 100 of the window.
    EXPECT_THAT(findLines(), ElementsAre(100));
    playAt(160);
    EXPECT_THAT(findLines(), ElementsAre(110));
    clipView->scrollToPointAndUpdateScrollers({0, 0});
    draw();
    EXPECT_THAT(findLines(), ElementsAre(160));
}

TEST_F(SXZoroViewPlayLine, GoesAlongWhenTheScaleChanges) {
    playAt(150);
    view->zoomBy(0.5F, 1, 0);
    draw();
    EXPECT_THAT(findLines(), ElementsAre(static_cast<int>(view->getPlayPositionX())));
}

TEST_F(SXZoroViewPlayLine, TurnsPages) {
    SXZoroView::setFollowsPlayPosition(true, SXZoroView::FollowsByPages);
    playAt(399);
    EXPECT_EQ(clipView->getScrollPosition().x, 0);
    // Place 400 is the first beyond the window. The page turns to 300, so the line continues at
    // column 100 with some of the former page to its left.
    playAt(400);
    EXPECT_EQ(clipView->getScrollPosition().x, 300);
    EXPECT_THAT(findLines(), ElementsAre(100));
    playAt(401);
    EXPECT_THAT(findLines(), ElementsAre(101));
    for (const float x : {1000.0F, 1001.0F}) { // a page that shows nothing of the former one
        playAt(x);
        EXPECT_THAT(findLines(), ElementsAre(static_cast<int>(x) - 900));
    }
    // Backwards the place itself becomes the left edge, so the line is at column 0 instead of 100.
    playAt(20);
    EXPECT_THAT(findLines(), ElementsAre(0));
}

TEST_F(SXZoroViewPlayLine, GlidesToTheMiddle) {
    SXZoroView::setFollowsPlayPosition(true, SXZoroView::FollowsContinuously);
    playAt(370);
    EXPECT_EQ(clipView->getScrollPosition().x, 0);
    // The song moves by one pixel per tick while the view catches up bit by bit. After 60 ticks
    // the line is at 0.49 of the width, about column 196.
    for (int tick = 0; tick < 60; ++tick)
        playAt(static_cast<float>(380 + tick));
    EXPECT_NEAR(view->getFollowFraction(), 0.49, 0.001);
    EXPECT_THAT(findLines(), ElementsAre(testing::AllOf(testing::Ge(194), testing::Le(197))));

    view->editorHookTwo(ZKNew<ZKScroller>()); // the user scrolls
    const float position = clipView->getScrollPosition().x;
    // Place 1000 is far outside the window, yet the view has to stay where the user put it.
    playAt(1000);
    EXPECT_EQ(clipView->getScrollPosition().x, position);
}

TEST_F(SXZoroViewPlayLine, IsSeenAllTheTimeWhileTheViewScrolls) {
    SXZoroView::setFollowsPlayPosition(true, SXZoroView::FollowsContinuously);
    int count = 0;
    auto* shown = static_cast<platform::MemoryWindow*>(window->getRootView()->getPlatformWindow());
    // The check runs at each presentation, so a picture without the line, or with two of them, is
    // caught even if the next one is right.
    shown->whenPresented = [&] {
        ++count;
        EXPECT_THAT(findLines(), testing::SizeIs(1));
    };
    for (int tick = 0; tick < 60; ++tick)
        playAt(static_cast<float>(380 + tick));
    EXPECT_GE(count, 60);
    // The function refers to the local count and must not be called after the test has ended.
    shown->whenPresented = nullptr;
}

TEST_F(SXZoroViewPlayLine, ComesBackWhereThePhraseStands) {
    playAt(150);
    transport.plays = false;
    // Once playing has stopped, the line belongs to the position of the phrase, and the last place
    // of the transport, 150, no longer matters.
    view->setCurrentPosition(1);
    draw();
    EXPECT_THAT(findLines(), ElementsAre(66));
    view->deactivate();
    draw();
    EXPECT_THAT(findLines(), IsEmpty());
}

TEST_F(SXZoroViewPlayLine, MovesByItself) {
    transport.time = view->getTimeAtX(100.5F);
    // Neither playAt nor draw is called here, so the view's own timer has to do the work. After
    // 0.04 seconds it must not have moved the line yet; after 0.14 it must have.
    desktop.passTime(0.04);
    ZKEventLoop::getMainLoop().processWaiting();
    EXPECT_THAT(findLines(), ElementsAre(0)) << "no more often than the eye can follow";
    desktop.passTime(0.1);
    ZKEventLoop::getMainLoop().processWaiting();
    EXPECT_THAT(findLines(), ElementsAre(100));
}
