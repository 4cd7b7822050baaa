/*
 * Checks the geometry of views: how subviews follow a parent's size, how a growing view pushes its
 * neighbours, and how a clip view scrolls, zooms and places the scrollers, buttons and rulers
 * around it. The plain view tests need no window and compare frames directly. The clip view tests
 * share a fixture that shows a 300 by 400 document through an opening of 100 by 50, and compare
 * scroll positions, drawn areas and pixels.
 */
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>
#include <map>

using namespace testing;

namespace {

// Returns "none" if the call comes back normally. Exceptions of the library are thrown as pointers
// and caught as such; others pass through and fail the test.
std::string nameOfException(const std::function<void()>& call) {
    try {
        call();
        return "none";
    } catch (ZKException* exception) {
        return exception->getName()->getUTF8String();
    }
}

class ZKViewTest : public Test {
protected:
    ZKPoolScope pool;
    ZKRef<SampleView> parent = SampleView::make({5, 5, 600, 400});
};

TEST_F(ZKViewTest, SubviewsFollowTheSizeByTheirMasks) {
    parent->setAutoresizesSubviews(true);
    // The parent grows by 100 and 50. Mask 18 (2 + 16) gives both to the size, so 100 by 100
    // becomes 200 by 150; mask 9 (1 + 8) gives them to the near margins, so (10, 10) becomes (110,
    // 60). With mask 3 the width takes all of the 100 and the margin none.
    const struct {
        int32_t mask;
        ZKRect frame;
    } cases[] = {{18, {10, 10, 200, 150}}, {36, {10, 10, 100, 100}},  {9, {110, 60, 100, 100}},
                 {3, {10, 10, 200, 100}},  {17, {110, 10, 100, 150}}, {0, {10, 10, 100, 100}}};
    std::vector<ZKRef<SampleView>> views;
    for (const auto& expected : cases) {
        views.push_back(SampleView::make({10, 10, 100, 100}));
        views.back()->setAutoresizingMask(expected.mask);
        parent->addSubview(views.back());
    }
    parent->setFrame({0, 0, 700, 450});
    for (size_t i = 0; i < views.size(); ++i)
        EXPECT_EQ(views[i]->getFrame(), cases[i].frame) << cases[i].mask;
}

TEST_F(ZKViewTest, MakesRoomForASubviewThatGrows) {
    const auto growing = SampleView::make({0, 0, 100, 50});
    const auto beside = SampleView::make({200, 0, 100, 50});
    const auto below = SampleView::make({0, 60, 100, 50});
    for (ZKView* view : {growing.get(), beside.get(), below.get()})
        parent->addSubview(view);
    growing->setAutoresizesSuperview(true);
    // The same size is refused here and accepted below, once the two neighbours have their masks.
    EXPECT_EQ(nameOfException([&] { growing->setFrameSize({100, 70}); }), "ZKViewGeometryException");
    beside->setAutoresizingMask(ZKViewMaxYMargin);
    below->setAutoresizingMask(ZKViewHeightSizable);
    // Growing by 20 moves the view below from 60 to 80. As its height may change, it shrinks from
    // 50 to 30 and the parent keeps its 400.
    growing->setFrameSize({100, 70});
    EXPECT_EQ(beside->getFrame(), (ZKRect{200, 0, 100, 50}));
    EXPECT_EQ(below->getFrame(), (ZKRect{0, 80, 100, 30})); // gives up room
    EXPECT_EQ(parent->getFrame().height, 400);
    below->setAutoresizingMask(0);
    // With a fixed height below, the next 20 go to the parent instead: the view moves from 80 to
    // 100, keeps its 30, and 400 becomes 420.
    growing->setFrameSize({100, 90});
    EXPECT_EQ(below->getFrame(), (ZKRect{0, 100, 100, 30}));
    EXPECT_EQ(parent->getFrame().height, 420);
}

TEST_F(ZKViewTest, RefusesATreeThatIsNone) {
    const auto child = SampleView::make({0, 0, 10, 10});
    parent->addSubview(child);
    // Three ways to break the tree: a child added twice, a parent put into its own child, and a
    // place given relative to a view that is not among the subviews. The count afterwards shows
    // that the refused calls left nothing behind.
    EXPECT_EQ(nameOfException([&] { parent->addSubview(child); }), "ZKAssertionException");
    EXPECT_EQ(nameOfException([&] { child->addSubview(parent); }), "ZKAssertionException");
    EXPECT_EQ(nameOfException([&] { parent->insertSubview(SampleView::make({}), ZKView::Below, parent); }),
              "ZKAssertionException");
    EXPECT_EQ(parent->getSubviews()->getCount(), 1);
}

TEST_F(ZKViewTest, SurvivesAnArchive) {
    const auto child = SampleView::make({10, 20, 30, 40});
    child->setToolTip("Volume"_zk);
    child->setAutoresizingMask(18);
    parent->addSubview(child);
    // Writes the parent and reads it back with one pair of coders. A failed ASSERT_TRUE leaves
    // just this lambda, so the other pair is still tried.
    const auto expectCopy = [&](ZKCoder* writer, ZKCoder* reader) {
        auto* copy = ZKCast<ZKView>(reader->getRootObjectForData(writer->getDataForRootObject(parent)));
        ASSERT_TRUE(copy);
        auto* subview = copy->getSubviews()->getObjectAtIndex<ZKView>(0);
        EXPECT_EQ(subview->getFrame(), child->getFrame());
        // The link upwards has to lead to the copy, not to the parent that was written.
        EXPECT_EQ(subview->getSuperview(), copy);
        EXPECT_EQ(subview->getAutoresizingMask(), 18);
        EXPECT_TRUE(subview->getToolTip()->isEqual("Volume"_zk));
    };
    expectCopy(ZKNew<ZKArchiver>(), ZKNew<ZKUnarchiver>());
    expectCopy(ZKNew<ZKKeyValueArchiver>(), ZKNew<ZKKeyValueUnarchiver>());
}

/// A document larger than its clip view, with a mark on it.
class ZKClipViewTest : public Test, protected WindowFixture {
protected:
    ZKClipViewTest() {
        document->addSubview(mark);
        clipView->setEnclosingFrame({10, 10, 100, 50});
        clipView->setDocumentView(document);
        window->addSubview(clipView);
        // The first drawing covers everything in sight. It is done and taken off the record here,
        // so that a test finds just what its own scrolling draws.
        window->displayIfNeeded();
        document->takeDrawCount();
    }

    ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    ZKRef<SampleView> document = SampleView::make({0, 0, 300, 400}, 0xFFFFFF);
    ZKRef<SampleView> mark = SampleView::make({0, 60, 10, 10}, 0xFF0000);
};

TEST_F(ZKClipViewTest, ScrollsAndDrawsOnlyWhatComesIntoSight) {
    clipView->scrollToPointAndUpdateScrollers({0, 30});
    // Of the 50 rows in sight, 20 can be kept after scrolling by 30. Rows 50 to 80 of the document
    // are new and are all that is drawn.
    EXPECT_THAT(document->drawnRects, ElementsAre(ZKRect{0, 50, 100, 30}));
    EXPECT_EQ(pixel(10, 39), 0xFFFFFFFF);
    // The mark begins at row 60 of the document, which is now at 10 + 60 - 30 = 40 in the window.
    // The row above it is still white.
    EXPECT_EQ(pixel(10, 40), 0xFFFF0000);
    desktop.turnWheel({320, 220}, -1);
    EXPECT_EQ(clipView->getScrollPosition(), (ZKPoint{0, 80}));
    clipView->scrollToPointAndUpdateScrollers({1000, 1000});
    // The position stops where the document ends: 300 - 100 = 200 and 400 - 50 = 350.
    EXPECT_EQ(clipView->getScrollPosition(), (ZKPoint{200, 350}));
    // A shorter document pulls the position back, as the furthest row is now 100 - 50 = 50.
    document->setFrameSize({300, 100});
    EXPECT_EQ(clipView->getScrollPosition(), (ZKPoint{200, 50}));
}

TEST_F(ZKClipViewTest, LaysOutWhatStandsAroundIt) {
    window->setWidthSizable(false);
    window->setHeightSizable(false);
    std::map<std::string, ZKRef<ZKButton>> buttons;
    for (const char* key : {"hZoomInButton", "hZoomOutButton", "vZoomInButton", "vZoomOutButton"}) {
        buttons[key] = ZKNew<ZKButton>();
        // The buttons are handed over by the names of their keys, before the clip view moves to
        // its new parent and is laid out there.
        clipView->setValueForKey(buttons[key], ZKString::createWithCString(key));
    }
    const auto content = SampleView::make({0, 0, 300, 200});
    window->addSubview(content);
    clipView->moveToSuperview(content);
    clipView->setHasHorizontalScroller(true);
    clipView->setHasVerticalScroller(true);
    clipView->setEnclosingFrame({0, 0, 300, 200});
    // Scrollers of 16 leave 300 - 16 = 284 and 200 - 16 = 184. The vertical one ends at 154, where
    // the first of its two zoom buttons begins.
    EXPECT_EQ(clipView->getFrame(), (ZKRect{0, 0, 284, 184}));
    EXPECT_EQ(clipView->getVerticalScroller()->getFrame(), (ZKRect{284, 0, 16, 154}));
    EXPECT_EQ(buttons["hZoomOutButton"]->getFrame(), (ZKRect{284, 185, 17, 15}));
    EXPECT_EQ(buttons["hZoomInButton"]->getFrame(), (ZKRect{268, 185, 17, 15}));
    EXPECT_EQ(buttons["vZoomOutButton"]->getFrame(), (ZKRect{284, 170, 16, 16}));
    EXPECT_EQ(buttons["vZoomInButton"]->getFrame(), (ZKRect{284, 154, 16, 16}));
    clipView->removeFromSuperview();
    // What stands around the clip view was put into the same parent, and has to leave with it.
    EXPECT_EQ(content->getSubviews()->getCount(), 0);
}

TEST_F(ZKClipViewTest, ScrollsWithItsScrollersAndItsRulers) {
    const auto ruler = ZKNew<ZKRulerView>();
    clipView->setVerticalRulerView(ruler);
    clipView->setHasVerticalScroller(true);
    // The ruler takes 15 at the left and the scroller 16 at the right: 10 + 15 = 25, and 100 - 15
    // - 16 = 69.
    EXPECT_EQ(clipView->getFrame(), (ZKRect{25, 10, 69, 50}));
    EXPECT_EQ(ruler->getFrame(), (ZKRect{0, 0, 15, 400}));
    // The part of the document in sight: 50 / 400 = 0.125.
    EXPECT_EQ(clipView->getVerticalScroller()->getKnobProportion(), 0.125f);
    // The value counts along the way that can be scrolled, not the whole height: 0.5 * (400 - 50)
    // = 175. The ruler shifts up by the same amount.
    clipView->getVerticalScroller()->setFloatValue(0.5f);
    clipView->getVerticalScroller()->sendAction();
    EXPECT_EQ(clipView->getScrollPosition(), (ZKPoint{0, 175}));
    EXPECT_EQ(ruler->getFrame().y, -175);
    // The other direction: scrolling the ruler takes the document along, and the scroller follows
    // with 70 / 350 = 0.2.
    clipView->getVerticalRulerClipView()->scrollToPointCopyingContents({0, 70});
    EXPECT_EQ(clipView->getScrollPosition(), (ZKPoint{0, 70}));
    EXPECT_EQ(clipView->getVerticalScroller()->getFloatValue(), 0.2f);
    window->displayIfNeeded();
    keepPicture(window->getRootView()->getPlatformWindow()->picture(), "clip-view");
}

TEST_F(ZKClipViewTest, ZoomsAndScrollsByActions) {
    const auto perform = [&](const char* name) {
        clipView->performAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
    };
    perform("ZKZoomInVertically");
    // One step makes the document about 1.41 times as high, in whole units.
    EXPECT_EQ(document->getFrame().height, 565);
    perform("ZKScrollUp");
    EXPECT_EQ(clipView->getScrollPosition(), (ZKPoint{0, 16}));
    document->scrollRectToVisible({150, 100, 20, 20});
    // Scrolls just far enough to show the far edges of the rectangle: 150 + 20 - 100 = 70 and 100
    // + 20 - 50 = 70.
    EXPECT_EQ(clipView->getScrollPosition(), (ZKPoint{70, 70}));
}

TEST_F(ZKClipViewTest, ScrollsOnWhileThePointerRestsOutside) {
    // The moves are queued before the press, to arrive while the button is held. The opening ends
    // at 60 in the window and the pointer rests at 80, so no further movement drives the
    // scrolling, just the passing of five times 0.06 seconds.
    desktop.later([&] { desktop.movePointer({320, 280}); });
    for (int i = 0; i < 5; ++i)
        desktop.later([&] { desktop.passTime(0.06); });
    desktop.later([&] { desktop.release({320, 280}); });
    desktop.press({320, 220});
    EXPECT_GT(clipView->getScrollPosition().y, 40);
}

} // namespace
