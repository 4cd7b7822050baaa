/*
 * Turns a round knob with a simulated pointer and compares the value and phase of each action that
 * its target gets. drag() queues the move and the release before it presses, because the press
 * does not return until the gesture is over. The knob keeps its value from one drag to the next,
 * so the expected numbers build on each other.
 */
#include "ZKUserInterface/Controls/ZKCustomCircularSlider.h"

#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

class ZKCustomCircularSliderTest : public Test, protected ControlFixture {
protected:
    void drag(platform::PixelPoint distance, uint8_t modifiers = 0) {
        desktop.holdModifiers(modifiers);
        desktop.later([=, this] { desktop.movePointer({320 + distance.x, 220 + distance.y}); });
        desktop.later([=, this] { desktop.release(desktop.pointerPosition()); });
        desktop.press({320, 220});
        desktop.holdModifiers(0);
    }

    ZKRef<ZKCustomCircularSlider> knob = add<ZKCustomCircularSlider>({10, 10, 24, 24});
};

TEST_F(ZKCustomCircularSliderTest, TurnsWithTheSumOfBothDirections) {
    // A pixel upward or to the right is a hundredth, so 50 up gives 50; then 30 right and 30 down
    // cancel out.
    drag({0, -50});
    EXPECT_EQ(target->takeLog(), "50:1 50:3 ");
    drag({30, 30});
    EXPECT_EQ(target->takeLog(), "50:1 50:3 ");
    drag({0, -50}, platform::ShiftModifier); // ten times as fine
    EXPECT_EQ(target->takeLog(), "55:1 55:3 ");
    // Shift with Control is no longer fine: 10 pixels count in full and bring 55 to 65.
    drag({0, -10}, platform::ShiftModifier | platform::ControlModifier); // which is not the modifier alone
    EXPECT_EQ(target->takeLog(), "65:1 65:3 ");
    drag({500, 0});
    EXPECT_EQ(target->takeLog(), "100:1 100:3 ");
    desktop.click({320, 220});
    EXPECT_EQ(target->takeLog(), "") << "nothing has changed";
    desktop.turnWheel({320, 220}, -1);
    EXPECT_EQ(target->takeLog(), "95:0 ");
}

TEST_F(ZKCustomCircularSliderTest, ComesBackToItsDefault) {
    knob->setDefaultObjectValue(ZKNumber::createWithFloat(0.25f));
    desktop.holdModifiers(platform::AltModifier);
    desktop.click({320, 220});
    EXPECT_EQ(target->takeLog(), "25:0 ");
    desktop.holdModifiers(0);
    desktop.later([&] { desktop.movePointer({360, 220}); });
    desktop.later([&] {
        desktop.holdModifiers(platform::AltModifier);
        desktop.pressKey(platform::Key::Alt); // in the middle of the drag
    });
    desktop.later([&] {
        desktop.holdModifiers(0);
        desktop.release({360, 220});
    });
    desktop.press({320, 220});
    // 40 to the right of 25 is 65, then Alt brings 25 back while the drag goes on. Just the first
    // two entries are compared.
    EXPECT_EQ(target->takeLog().substr(0, 10), "65:1 25:2 ");
    knob->setIsEnabled(false);
    desktop.click({320, 220});
    EXPECT_EQ(target->takeLog(), "");
}

// As in a mixer with many tracks.
TEST_F(ZKCustomCircularSliderTest, LeavesTheViewsAroundItWhereTheyAreWhenThePointerLeavesThem) {
    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({0, 0, 100, 100});
    window->addSubview(scrollView);
    const ZKRef<SampleView> document = SampleView::make({0, 0, 1000, 1000});
    scrollView->setDocumentView(document);
    document->addSubview(knob);
    knob->setFloatValue(1);
    // 90 down from 220 ends 110 below the top of the window, past the 100 of the scroll view, and
    // the value falls from 100 to 10.
    drag({0, 90});
    EXPECT_EQ(target->takeLog(), "10:1 10:3 ");
    EXPECT_EQ(scrollView->getClipView()->getScrollPosition(), ZKPoint{});
}

} // namespace
