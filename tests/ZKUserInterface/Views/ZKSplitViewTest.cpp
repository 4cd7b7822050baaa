/*
 * Arranges two panes in a split view and checks how their lengths change when the view is resized,
 * a divider is dragged, a pane grows, the direction turns or saved sizes come back. The tests call
 * show() first, then change something and compare the lengths as text. Between the panes stands a
 * divider of 12, so lengths of 100 and 300 fill a height of 412. Minimum and maximum sizes limit
 * what a pane gives or takes, even if that leaves a gap.
 */
#include "ZKUserInterface/Views/ZKSplitView.h"

#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

/// Panes in a column, 250 wide, in a window of their size.
class ZKSplitViewTest : public Test, protected WindowFixture {
protected:
    void show(std::initializer_list<float> heights, float height) {
        window->setContentSize({250, height});
        splitView->setFrame({0, 0, 250, height});
        // Lets the split view follow its window, and without this it would keep its size when the
        // content size changes.
        splitView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
        // Each pane gets a minimum of 50 and a maximum of 16000 in both directions, which the drag
        // tests rely on.
        for (float paneHeight : heights)
            splitView->addItem(SampleView::make({0, 0, 250, paneHeight}), 50, 50, 16000, 16000, false, true, 0);
        splitView->adjustSubviews();
        window->addSubview(splitView);
    }
    ZKSplitViewItem* getItem(int32_t index) {
        return static_cast<ZKSplitViewItem*>(splitView->getItems()->getObjectAtIndex(index));
    }
    std::string getLengths() {
        std::string lengths;
        for (ZKSplitViewItem* item : ZKEach<ZKSplitViewItem>(splitView->getItems())) {
            const ZKRect frame = item->getView()->getFrame();
            // Measures along the direction in which the panes follow each other and cuts off
            // fractions, so differences of less than 1 can go unseen.
            lengths += std::to_string(ZKTruncate(splitView->isVertical() ? frame.width : frame.height)) + " ";
        }
        return lengths;
    }

    ZKRef<ZKSplitView> splitView = ZKNew<ZKSplitView>();
};

TEST_F(ZKSplitViewTest, SharesItsRoomAmongThePanes) {
    show({100, 300}, 412);
    EXPECT_EQ(getLengths(), "100 300 ");
    // The 40 more are shared in the ratio of the lengths, 100 to 300, which gives 10 and 30. The
    // second pane then begins at 110 + 12 = 122.
    splitView->setFrameSize({250, 452});
    EXPECT_EQ(getLengths(), "110 330 ");
    EXPECT_EQ(getItem(1)->getView()->getFrame().y, 122);
    getItem(0)->setMaxSize({16000, 120});
    getItem(1)->setPreferesResizing(false);
    splitView->setFrameSize({250, 472}); // 10 for the one that would have all, the rest for the other
    EXPECT_EQ(getLengths(), "120 340 ");
    // A collapsed pane leaves the view hierarchy and its divider goes too, so the other one gets
    // the full 472.
    getItem(0)->setIsCollapsed(true);
    splitView->adjustSubviews();
    EXPECT_EQ(getItem(1)->getView()->getFrame(), (ZKRect{0, 0, 250, 472}));
    EXPECT_FALSE(getItem(0)->getView()->getSuperview());
}

TEST_F(ZKSplitViewTest, ComesToAnEndWithAnySizes) {
    show({62.7f, 242}, 338.5f);
    // None of these can be shared out properly: 0 and 11.3 are less than the divider, 1e9 is more
    // than both maximums together, and NaN compares false with everything. The layout must still
    // return.
    for (const float height : {0.0f, 11.3f, 1e9f, 338.5f, std::numeric_limits<float>::quiet_NaN()})
        splitView->setFrameSize({250, height});
    // Lengths of 0 give no ratio to share by, so the 212 - 12 = 200 are split evenly.
    getItem(0)->getView()->setFrameSize({0, 0});
    getItem(1)->getView()->setFrameSize({0, 0});
    splitView->setFrameSize({250, 212});
    EXPECT_EQ(getLengths(), "100 100 ");
}

TEST_F(ZKSplitViewTest, ADividerStopsWhereAPaneWouldBecomeTooSmall) {
    show({100, 300}, 412);
    // The window's content begins at 200 on the screen, so 305 is 105 inside it, on the divider
    // from 100 to 112.
    desktop.dragPointer({310, 305}, {310, 335});
    EXPECT_EQ(getLengths(), "130 270 ");
    // Stops at 412 - 12 - 50 = 350, because the second pane keeps its minimum.
    desktop.dragPointer({310, 335}, {310, 900});
    EXPECT_EQ(getLengths(), "350 50 ");
    getItem(1)->setMaxSize({16000, 80});
    // The first pane stops at its minimum of 50 and the second at its new maximum of 80. With the
    // divider that makes 142 of 412.
    desktop.dragPointer({310, 555}, {310, 100}); // the other one takes no more than that, which leaves a gap
    EXPECT_EQ(getLengths(), "50 80 ");
    desktop.click({310, 230}); // beside the dividers
    EXPECT_EQ(getLengths(), "50 80 ");
}

TEST_F(ZKSplitViewTest, APaneGrowsAtTheCostOfTheOthers) {
    show({100, 300}, 412);
    ZKView* pane = getItem(0)->getView();
    // With this set, the pane's new size counts as a wish to the split view: the 50 more come from
    // the other pane, and the window stays as it is.
    pane->setAutoresizesSuperview(true);
    pane->setFrameSize({250, 150});
    EXPECT_EQ(getLengths(), "150 250 ");
    EXPECT_EQ(window->getContentSize(), (ZKSize{250, 412}));
}

TEST_F(ZKSplitViewTest, TurnsWithItsWindow) {
    show({200, 300}, 512);
    window->setMinContentSize({100, 200});
    splitView->makeVertical();
    // Side by side the panes need 250 + 12 + 250 = 512, and the height of 300 is that of the
    // taller one.
    EXPECT_EQ(window->getContentSize(), (ZKSize{512, 300}));
    EXPECT_EQ(window->getMinContentSize(), (ZKSize{172, 138}));
    EXPECT_EQ(getLengths(), "250 250 ");
    EXPECT_EQ(getItem(1)->getView()->getFrame(), (ZKRect{262, 0, 250, 300}));
    // Already vertical, so a second call must not turn the window's minimum size again.
    splitView->makeVertical();
    EXPECT_EQ(window->getMinContentSize(), (ZKSize{172, 138}));
    splitView->makeHorizontal();
    EXPECT_FALSE(splitView->isVertical());
    EXPECT_EQ(window->getContentSize().width, 250);
}

TEST_F(ZKSplitViewTest, ComesBackWithItsSizes) {
    show({100, 300}, 412);
    const ZKRef<ZKObject> geometry = splitView->getGeometryValue();
    desktop.dragPointer({310, 305}, {310, 335});
    splitView->setGeometryValue(geometry);
    EXPECT_EQ(getLengths(), "100 300 ");
    auto* lengths = static_cast<ZKDictionary*>(geometry.get())->getObjectForKey<ZKList>("items"_zk);
    // Changes the saved value in place. A negative length must not reach a pane, so the lengths
    // stay as they are.
    lengths->setObjectAtIndex(ZKNumber::createWithFloat(-50), 0);
    splitView->setGeometryValue(geometry);
    EXPECT_EQ(getLengths(), "100 300 ");
    // Three lengths no longer fit two panes, and the present ones are kept.
    lengths->addObject(ZKNumber::createWithInt(5)); // for another number of panes
    splitView->setGeometryValue(geometry);
    EXPECT_EQ(getLengths(), "100 300 ");
}

} // namespace
