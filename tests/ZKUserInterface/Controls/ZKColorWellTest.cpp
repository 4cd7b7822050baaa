/*
 * Drives a color well through simulated clicks and keys and checks its color, what its target
 * hears and what becomes of its inner wells. A click on the well opens a panel that holds the call
 * until it is answered, so choose() queues the steps for the panel before it clicks. The results
 * are read as text, through getColor() and the log of the target.
 */
#include "ZKUserInterface/Controls/ZKColorWell.h"

#include "ZKUserInterface/Graphics/ZKColorGradient.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

class ZKColorWellTest : public Test, protected ControlFixture {
protected:
    /// A click, with this done in the panel.
    void choose(std::initializer_list<std::function<void()>> steps) {
        for (const auto& step : steps)
            desktop.later(step);
        // The window stands at 300, 200, so this is 10 to the right of and 10 below the corner of
        // the well.
        desktop.press({320, 220});
        desktop.release({320, 220});
    }
    void clickInPanel(int x, int y) {
        // Counts on the panel being the first of the open windows while a step of choose() runs.
        const ZKRect frame = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getFrame();
        desktop.click({ZKTruncate(frame.x) + x, ZKTruncate(frame.y) + y});
    }
    std::string getColor() {
        const ZKColor* color = well->getColor();
        if (!color)
            return "none";
        // Rounds to the nearest of 256 steps: 0.5 gives 127.5 + 0.5 and so 128.
        const auto channel = [](float value) { return std::to_string(static_cast<int>(value * 255 + 0.5f)) + " "; };
        return channel(color->getRed()) + channel(color->getGreen()) + channel(color->getBlue());
    }
    void pressOK() { pressButton(desktop, "OK"); }

    const ProductLook look;
    // The fixture is a base class and so is complete before add() runs here. The look is declared
    // earlier, so it is there before the well and outlasts it.
    ZKRef<ZKColorWell> well = add<ZKColorWell>({10, 10, 60, 20});
};

TEST_F(ZKColorWellTest, LetsTheUserChooseAColor) {
    choose({[&] { pressOK(); }});
    EXPECT_EQ(getColor(), "0 0 0 "); // an empty well begins with black
    EXPECT_EQ(target->takeLog(), "0:0 ");
    choose({[&] { pressOK(); }});
    EXPECT_EQ(target->takeLog(), "");            // the same once more
    choose({[&] { clickInPanel(12 + 179, 12); }, // the upper right corner of the field
            [&] {
                keepPicture(desktop.visibleWindows().back()->picture(), "color-panel");
                pressButton(desktop, "Keep");
            },
            [&] { pressOK(); }});
    EXPECT_EQ(getColor(), "255 0 0 ");
    well->setColor(ZKColor::colorWithRGB(0, 0.5f, 0));
    // The red outlived the panel it was kept in. Cancel then drops the choice and leaves the green
    // that was set.
    choose({[&] { clickInPanel(12 + 5, 12 + 135); }, // what was kept
            [&] { pressButton(desktop, "Cancel"); }});
    EXPECT_EQ(getColor(), "0 128 0 ");
    choose({[&] { clickInPanel(12 + 5, 12 + 135); }, [&] { desktop.pressKey(platform::Key::Enter, u"\r"); }});
    EXPECT_EQ(getColor(), "255 0 0 ");
    window->makeFirstResponder(well);
    desktop.pressKey(platform::Key::Backspace, u"\b");
    EXPECT_EQ(getColor(), "none");
}

TEST_F(ZKColorWellTest, TakesTypedChannels) {
    // The tab moves on from red to green, and Enter ends the typing without closing the panel,
    // which still waits for OK.
    choose({[&] { clickInPanel(275, 74); }, [&] { desktop.type(u"200\t17"); },
            [&] { desktop.pressKey(platform::Key::Enter, u"\r"); }, [&] { pressOK(); }});
    EXPECT_EQ(getColor(), "200 17 0 ");
}

TEST_F(ZKColorWellTest, HasAWellForEachColorOfAGradient) {
    const ZKRef<ZKColorGradient> gradient = ZKNew<ZKColorGradient>();
    ZKColor* const red = ZKColor::colorWithRGB(1, 0, 0);
    ZKColor* const blue = ZKColor::colorWithRGB(0, 0, 1);
    gradient->addColorsAndPositions({{red, 0}, {blue, 0.5}, {red, 1}});
    well->setColor(gradient);
    EXPECT_EQ(well->getSubviews()->getCount(), 3);
    // The click lands 10 into a well of 60 that three inner wells share, so the first color is the
    // one that changes.
    choose({[&] { clickInPanel(12, 12); }, [&] { pressOK(); }}); // white
    auto* changed = ZKCast<ZKColorGradient>(well->getObjectValue());
    ASSERT_TRUE(changed);
    EXPECT_TRUE(changed->getColorAtIndex(0)->isEqual(ZKColor::colorWithRGB(1, 1, 1)));
    // The gradient that was passed in keeps its red: the choice goes into another object.
    EXPECT_TRUE(gradient->getColorAtIndex(0)->isEqual(red));
    well->setIsEnabled(false);
    desktop.click({320, 220}); // would wait for an answer
    EXPECT_EQ(well->getColor(), changed);
    well->setColor(red);
    EXPECT_EQ(well->getSubviews()->getCount(), 0);
}

TEST_F(ZKColorWellTest, ASwitchTurnsItOnAndOff) {
    const auto button = add<ZKSwitchButton>({100, 10, 60, 20});
    button->setActionName("ZKColorWellNullValueIndicatorAction"_zk);
    button->setResponder(well);
    well->setNullValueIndicatorButton(button);
    desktop.click({410, 220});
    EXPECT_EQ(getColor(), "0 0 0 ");
    well->setColor(nullptr);
    EXPECT_EQ(button->getIntValue(), 0);
}

TEST_F(ZKColorWellTest, GoesTogetherWithItsSwitch) {
    struct CountedWell : ZKColorWell {
        ~CountedWell() override { ++goneCount; }
        int& goneCount;
        explicit CountedWell(int& count) : goneCount(count) {}
    };
    int goneCount = 0;
    {
        // Declared first and so destroyed last in this block: what the pool still holds goes after
        // the references, and before the count is read.
        const ZKPoolScope pool;
        const ZKRef<ZKView> page = ZKNew<ZKView>();
        window->addSubview(page);
        const ZKRef<ZKColorWell> other = ZKNew<CountedWell>(goneCount);
        page->addSubview(other);
        const ZKRef<ZKSwitchButton> button = ZKNew<ZKSwitchButton>();
        page->addSubview(button);
        button->setResponder(other);
        other->setNullValueIndicatorButton(button);
        other->setColor(ZKColor::colorWithRGB(1, 0, 0));
        EXPECT_EQ(button->getIntValue(), 1);
        page->removeFromSuperview();
    }
    EXPECT_EQ(goneCount, 1);
}

} // namespace
