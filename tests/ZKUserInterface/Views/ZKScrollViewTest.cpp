/*
 * Checks how a scroll view divides its area among the clip view, scrollers, rulers, a client and
 * zoom buttons, and how scrolling carries these along. The fixture fills a window of 606 by 426
 * with it and gives it a document of 2000 by 1000, larger in both directions. Settings lead to a
 * new layout at once, so the tests read frames straight after a change. The clip view holds the
 * scroll position, and rulers and client follow it by moving their own frames the opposite way.
 */
#include "ZKUserInterface/Views/ZKScrollView.h"

#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

class ZKScrollViewTest : public Test, protected WindowFixture {
protected:
    ZKScrollViewTest() {
        window->setContentSize({606, 426});
        scrollView->setFrame({0, 0, 606, 426});
        window->addSubview(scrollView);
        scrollView->setDocumentView(document);
    }

    // Made without a colour, so it has the default of SampleView, which the test with the cover
    // counts as red.
    ZKRef<SampleView> document = SampleView::make({0, 0, 2000, 1000});
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
};

TEST_F(ZKScrollViewTest, LaysOutItsScrollersAtTheEdges) {
    EXPECT_EQ(scrollView->getClipView()->getFrame(), (ZKRect{0, 0, 606, 426}));
    scrollView->setHasHorizontalScroller(true);
    scrollView->setHasVerticalScroller(true);
    // Scrollers are 16 thick, hence 426 - 16 = 410 and 606 - 16 = 590. The horizontal one gives up
    // the corner to the vertical one until space for the resize button is kept.
    EXPECT_EQ(scrollView->getHorizontalScroller()->getFrame(), (ZKRect{0, 410, 590, 16}));
    EXPECT_EQ(scrollView->getVerticalScroller()->getFrame(), (ZKRect{590, 0, 16, 426}));
    EXPECT_EQ(scrollView->getClipView()->getFrame(), (ZKRect{0, 0, 590, 410}));
    scrollView->setKeepsSpaceForWindowResizeButton(true);
    EXPECT_EQ(scrollView->getVerticalScroller()->getFrame(), (ZKRect{590, 0, 16, 410}));
    scrollView->setHasBorder(true);
    // The border takes 1 on each side: 606 - 2 - 16 = 588 and 426 - 2 - 16 = 408.
    EXPECT_EQ(scrollView->getClipView()->getFrame(), (ZKRect{1, 1, 588, 408}));
    scrollView->setHasVerticalScroller(false);
    scrollView->setFrame({0, 0, 100, 100});
    // The corner stays free even without a vertical scroller: 100 - 2 - 16 = 82. The clip view
    // above has no need to leave it out and is 98 wide.
    EXPECT_EQ(scrollView->getHorizontalScroller()->getFrame(), (ZKRect{1, 83, 82, 16}));
    EXPECT_EQ(scrollView->getClipView()->getFrame(), (ZKRect{1, 1, 98, 82}));
}

TEST_F(ZKScrollViewTest, ScrollsWithScrollersAndWheel) {
    scrollView->setHasVerticalScroller(true);
    desktop.turnWheel({400, 300}, -1);
    EXPECT_EQ(scrollView->getClipView()->getScrollPosition(), (ZKPoint{0, 50}));
    // One step scrolls by 50, so a single event of two steps must add 100 to the former 50.
    desktop.turnWheel({400, 300}, -2); // as they come when drawing is slow
    EXPECT_EQ(scrollView->getClipView()->getScrollPosition(), (ZKPoint{0, 150}));
    // Queued first, so that the button is let go while the scroller still follows the pointer. In
    // the window the point is 595,418, inside the scroller and 8 above its lower end.
    desktop.later([&] { desktop.release({895, 200 + 426 - 8}); });
    desktop.press({895, 200 + 426 - 8}); // the lower button
    EXPECT_GT(scrollView->getClipView()->getScrollPosition().y, 50);
}

TEST_F(ZKScrollViewTest, LeavesWhatLiesOverTheDocumentInItsPlace) {
    constexpr platform::Color red = 0xFFFF0000, green = 0xFF00FF00;
    const ZKRef<SampleView> cover = SampleView::make({100, 200, 30, 20}, 0x00FF00);
    // Added to the window and not to the document, so it lies over the scroll view. Scrolling by
    // moving pixels would carry its image along.
    window->addSubview(cover);
    window->displayIfNeeded();
    // Counts the rows of one colour in the column x = 110, which passes through the cover. More
    // than 20 green rows would be a copy left behind, and fewer than 406 red ones a gap in the
    // document.
    const auto getRows = [&](platform::Color color) {
        int count = 0;
        for (int y = 0; y < 426; ++y)
            count += pixel(110, y) == color;
        return count;
    };
    ASSERT_EQ(getRows(green), 20);
    // The steps are 50, 10 and 60 against a cover 20 high, so old and new place of its image are
    // apart in some and overlap in one.
    for (const float position : {50.0F, 60.0F, 0.0F}) { // farther than the cover is high, and less far
        scrollView->getClipView()->scrollToPointAndUpdateScrollers({0, position});
        EXPECT_EQ(pixel(110, 200), green);
        EXPECT_EQ(getRows(green), 20);
        EXPECT_EQ(getRows(red), 426 - 20);
    }
}

TEST_F(ZKScrollViewTest, ScrollsWhileSomethingIsDraggedNearAnEdge) {
    const ZKRef<ZKDraggingInfo> info = ZKNew<ZKDraggingInfo>();
    ZKClipView* clipView = scrollView->getClipView();
    const auto drag = [&](ZKPoint point) {
        info->setDraggingInfo(ZKDraggingInfo::Copy, point.x, point.y, nullptr, nullptr);
        clipView->autoscrollForDrag(info);
        return clipView->getScrollPosition();
    };
    // The nearer the edge, the farther it scrolls: 4 from the right gives 12, and 6 from the
    // bottom gives 8. In the middle nothing moves.
    EXPECT_EQ(drag({602, 200}), (ZKPoint{12, 0}));
    EXPECT_EQ(drag({300, 420}), (ZKPoint{12, 8}));
    EXPECT_EQ(drag({300, 200}), (ZKPoint{12, 8}));
    // Close to the left and upper edges it scrolls back and stops at 0 in both directions.
    EXPECT_EQ(drag({4, 2}), (ZKPoint{0, 0}));
}

TEST_F(ZKScrollViewTest, RulersFollowTheDocument) {
    const ZKRef<ZKRulerView> across = ZKNew<ZKRulerView>();
    const ZKRef<ZKRulerView> down = ZKNew<ZKRulerView>();
    const ZKRef<SampleView> corner = SampleView::make({0, 0, 5, 5});
    scrollView->setRulerAuxiliaryView(corner);
    scrollView->setHorizontalRulerView(across);
    // With a single ruler there is no corner to fill, so the view is moved out of sight. With both
    // it gets the square of 15 where they meet.
    EXPECT_LT(corner->getFrame().x, 0);
    scrollView->setVerticalRulerView(down);
    EXPECT_EQ(corner->getFrame(), (ZKRect{0, 0, 15, 15}));
    EXPECT_EQ(scrollView->getClipView()->getFrame(), (ZKRect{15, 15, 591, 411}));
    // As wide as the document and not as the visible part, so the ruler can follow a scroll simply
    // by moving to -100.
    EXPECT_EQ(across->getFrame().width, 2000);
    scrollView->getClipView()->scrollToPointAndUpdateScrollers({100, 70});
    EXPECT_EQ(across->getFrame().x, -100);
    EXPECT_EQ(down->getFrame().y, -70);
    scrollView->setHorizontalRulerView(nullptr);
    EXPECT_EQ(scrollView->getClipView()->getFrame(), (ZKRect{15, 0, 591, 426}));
}

TEST_F(ZKScrollViewTest, AClientStandsAboveTheDocument) {
    const ZKRef<ZKClipView> client = ZKNew<ZKClipView>();
    const ZKRef<SampleView> header = SampleView::make({0, 0, 300, 20});
    // Of this frame the height of 20 is kept. Position and width come from the scroll view: 15 for
    // its ruler, and 606 - 15 = 591.
    client->setFrame({0, 0, 10, 20});
    client->setDocumentView(header);
    client->setVerticalRulerView(ZKNew<ZKRulerView>());
    scrollView->setVerticalRulerView(ZKNew<ZKRulerView>());
    scrollView->setHorizontalClient(client);
    EXPECT_EQ(client->getFrame(), (ZKRect{15, 0, 591, 20}));
    EXPECT_EQ(client->getVerticalRulerClipView()->getFrame(), (ZKRect{0, 0, 15, 20}));
    // The client's height is taken from the top of the clip view, 426 - 20 = 406, so that the
    // document begins below it.
    EXPECT_EQ(scrollView->getClipView()->getFrame(), (ZKRect{15, 20, 591, 406}));
    // Widened from 300 to the document's width, so that the header reaches as far as the document
    // can be scrolled.
    EXPECT_EQ(header->getFrame().width, 2000);
    scrollView->getClipView()->scrollToPointAndUpdateScrollers({100, 70});
    EXPECT_EQ(header->getFrame().x, -100);
}

TEST_F(ZKScrollViewTest, ZoomButtonsStandAtTheEndsWhereThereIsRoom) {
    scrollView->setHasHorizontalScroller(true);
    scrollView->addZoomButtons();
    EXPECT_EQ(scrollView->getHorizontalScroller()->getFrame().width, 606 - 32);
    // The point is 582 in the window, within the first half of the 32 that the buttons take from
    // 574 on. The document grows by the square root of 2, from 2000 to 2828.
    desktop.click({300 + 606 - 24, 200 + 418}); // larger
    EXPECT_EQ(document->getFrame().width, 2828);
    // The scroller needs at least 46 beside the buttons. Here 77 - 32 would leave 45, so the
    // buttons give way and it takes the full width; at 78 they are back.
    scrollView->setFrame({0, 0, 77, 100});
    EXPECT_EQ(scrollView->getHorizontalScroller()->getFrame().width, 77);
    scrollView->setFrame({0, 0, 78, 100});
    EXPECT_EQ(scrollView->getHorizontalScroller()->getFrame().width, 46);
}

} // namespace
