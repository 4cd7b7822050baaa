/*
 * Plays pointer, wheel and time against sliders, buttons, a scroller and bare controls, and checks
 * what reaches the target. The target logs each action as value:phase, where 0 is a single action
 * and 1, 2 and 3 are the start, the moves and the end of a drag. A press holds the call while the
 * control follows the pointer, so whatever is to happen in between is queued with later() before
 * press(). takeLog() empties the log, so a check sees just what came since the last one.
 */
#include "Platform/Clock.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKControlTest : public Test, protected ControlFixture {};

TEST_F(ZKControlTest, ADragIsOneGesture) {
    const auto slider = add<ZKSlider>({10, 10, 112, 12}); // a knob of 10 on a track of 110
    // The center of the knob travels 100 from x = 315, so a pixel is a hundredth: the pointer at
    // 325 gives 10 and at 400 gives 85.
    desktop.dragPointer({315, 216}, {355, 216});
    EXPECT_EQ(target->takeLog(), "10:1 20:2 30:2 40:2 40:3 ");
    desktop.click({400, 216}); // beside the knob
    EXPECT_EQ(target->takeLog(), "85:0 ");
    slider->setIsContinuous(false);
    // Far past the left end the value stops at 0, and a slider that is not continuous tells just
    // the end of the drag, as a single action.
    desktop.dragPointer({396, 216}, {0, 216});
    EXPECT_EQ(target->takeLog(), "0:0 ");
    desktop.turnWheel({320, 216}, 1);
    EXPECT_EQ(target->takeLog(), "5:0 ");
    slider->setIsEnabled(false);
    desktop.click({400, 216});
    EXPECT_EQ(target->takeLog(), "");
}

TEST_F(ZKControlTest, ModifiersMakeASliderFineOrBringItsDefaultBack) {
    const auto slider = add<ZKSlider>({10, 10, 112, 12});
    slider->setDefaultObjectValue(ZKNumber::createWithFloat(0.25f));
    desktop.later([&] { desktop.holdModifiers(platform::ShiftModifier); });
    // 50 pixels would be 50 hundredths; with Shift they count a tenth and give 5.
    desktop.later([&] { desktop.movePointer({365, 216}); });
    desktop.later([&] { desktop.release({365, 216}); });
    desktop.press({315, 216});
    EXPECT_EQ(target->takeLog(), "5:1 5:3 ");
    desktop.holdModifiers(platform::AltModifier);
    // Alt wins over the place of the click, which would have given 85.
    desktop.click({400, 216});
    EXPECT_EQ(target->takeLog(), "25:0 ");
}

TEST_F(ZKControlTest, AButtonActsWhenItIsLetGoOverIt) {
    const auto button = add<ZKSwitchButton>({10, 10, 80, 20});
    desktop.click({320, 220});
    EXPECT_EQ(button->getIntValue(), 1);
    // The switch is on, but its action carries the value 0, so the log tells here only that it
    // acted.
    EXPECT_EQ(target->takeLog(), "0:0 ");
    desktop.dragPointer({320, 220}, {600, 600});
    EXPECT_EQ(button->getIntValue(), 1);
    EXPECT_EQ(target->takeLog(), "");
    const auto audition = add<ZKButton>({10, 40, 80, 20});
    audition->setButtonType(ZKButton::PressAndRelease);
    desktop.dragPointer({320, 250}, {600, 600});
    // Once for the press and once for the release, although that is outside the button.
    EXPECT_EQ(target->takeLog(), "0:0 0:0 ");
}

// As with its workspace.
TEST_F(ZKControlTest, DoesNothingWhenItsWindowGoesOutOfSightWhileItIsHeld) {
    const auto toggle = add<ZKSwitchButton>({10, 10, 80, 20});
    add<ZKButton>({10, 40, 80, 20});
    platform::Window* shown = window->getRootView()->getPlatformWindow();
    for (const platform::PixelPoint place : {platform::PixelPoint{320, 220}, {320, 250}}) {
        // Runs while the button is held. The window comes back before the next round, whose press
        // needs it in sight.
        desktop.later([&] { shown->setMinimized(true); });
        desktop.press(place);
        EXPECT_EQ(target->takeLog(), "");
        desktop.release(place);
        shown->setMinimized(false);
    }
    EXPECT_EQ(toggle->getIntValue(), 0);
}

TEST_F(ZKControlTest, AContinuousButtonActsAgainWhileItIsHeld) {
    const auto button = add<ZKButton>({10, 10, 80, 20});
    const auto hold = [&](std::initializer_list<double> times) {
        // The step runs after this turn of the loop, so it takes a copy of the seconds.
        for (const double seconds : times)
            desktop.later([=, this] { desktop.passTime(seconds); });
        desktop.later([&] { desktop.release({320, 220}); });
        desktop.press({320, 220});
        return target->takeLog();
    };
    EXPECT_EQ(hold({0.6, 0.2, 0.2}), "0:0 ");
    button->setIsContinuous(true);
    // 0.2 seconds is too short for a repeat, so it acts once; the 0.6 below is long enough.
    EXPECT_EQ(hold({0.2}), "0:0 ");
    EXPECT_EQ(hold({0.6, 0.2, 0.2}), "0:0 0:0 0:0 ");
    desktop.dragPointer({320, 220}, {600, 600});
    EXPECT_EQ(target->takeLog(), "");
}

TEST_F(ZKControlTest, ItsActionMayRemoveIt) {
    auto slider = add<ZKSlider>({10, 10, 112, 12});
    auto button = add<ZKButton>({10, 40, 80, 20});
    // The first action takes away the view and the test's own reference to it in the middle of the
    // gesture. The drag still gets its end, with the value of its start, and no moves.
    target->onChange = [&] {
        ZKRef<ZKView> content = window->getRootView();
        content->removeAllSubviews();
        slider = nullptr;
        button = nullptr;
    };
    desktop.dragPointer({315, 216}, {355, 216});
    EXPECT_EQ(target->takeLog(), "10:1 10:3 ");
    button = add<ZKButton>({10, 40, 80, 20});
    desktop.click({320, 250});
    EXPECT_EQ(target->takeLog(), "0:0 ");
}

TEST_F(ZKControlTest, AScrollersButtonRepeatsWhileItIsHeld) {
    const auto scroller = add<ZKScroller>({10, 10, 150, 16});
    scroller->setKnobProportion(0.5f);
    desktop.later([&] { desktop.passTime(0.4); });
    desktop.later([&] { desktop.release({455, 218}); });
    desktop.press({455, 218}); // the last square
    EXPECT_THAT(target->takeLog(), StartsWith("5:0 "));
    // Half is in view and half is left to scroll, so one page is the whole way and its step is 1.
    EXPECT_FLOAT_EQ(scroller->getPageStep(), 1);
}

TEST_F(ZKControlTest, IsEnabledAsLongAsSomebodyCanDoIt) {
    const auto button = add<ZKButton>({10, 10, 80, 20});
    button->setIsAutoenabling(true);
    target->isAble = false;
    desktop.movePointer({490, 290});
    EXPECT_FALSE(button->getIsEnabled());
    target->isAble = true;
    // One pixel further, since it is a move of the pointer that has the target asked again.
    desktop.movePointer({490, 291});
    EXPECT_TRUE(button->getIsEnabled());
}

TEST_F(ZKControlTest, LeavesOutWhatDoesNotFit) {
    const auto control = add<ZKControl>({});
    ZKGraphicsContext* context = window->getRootView()->getGraphicsContext();
    context->setFont(ZKFont::fontWithNameStyleHeight("Sans"_zk, 0, 12));
    const auto crop = [&](int32_t cropping) {
        control->setTextCropping(cropping);
        return control->getCroppedString("Volume"_zk, context, {1, 10})->getUTF8String();
    };
    EXPECT_EQ(crop(ZKControl::NoCropping), "Volume");
    EXPECT_EQ(crop(ZKControl::CropsStart), "...me");
    EXPECT_EQ(crop(ZKControl::CropsMiddle), "V...e");
    EXPECT_EQ(crop(ZKControl::CropsEnd), "Vo...");
    control->setTextCropping(ZKControl::CropsEnd);
    // Each note takes two UTF-16 units, as many as stay beside the dots in the cases above, so one
    // whole note is left.
    ZKString* notes = ZKString::createWithUTF8String("\U0001F3B5\U0001F3B5\U0001F3B5\U0001F3B5"); // never half of one
    EXPECT_EQ(control->getCroppedString(notes, context, {1, 10})->getUTF8String(), "\U0001F3B5...");
}

TEST_F(ZKControlTest, LeavesOutNoMoreThanItMustAndSoonIsDone) {
    const auto control = add<ZKControl>({});
    ZKGraphicsContext* context = window->getRootView()->getGraphicsContext();
    context->setFont(ZKFont::fontWithNameStyleHeight("Sans"_zk, 0, 12));
    const auto getWidth = [&](const std::string& text) {
        return context->getFont()->getStringWidth(ZKString::createWithCString(text.c_str())).width;
    };
    const std::string name(20'000, 'n');
    for (int32_t cropping : {ZKControl::CropsStart, ZKControl::CropsMiddle, ZKControl::CropsEnd}) {
        control->setTextCropping(cropping);
        const double start = platform::monotonicSeconds();
        const std::string cropped =
            control->getCroppedString(ZKString::createWithCString(name.c_str()), context, {100, 10})->getUTF8String();
        EXPECT_LT(platform::monotonicSeconds() - start, 5);
        EXPECT_LE(getWidth(cropped), 100);
        // One more letter no longer fits, so nothing was cut that had room.
        EXPECT_GT(getWidth(cropped + "n"), 100);
    }
}

TEST_F(ZKControlTest, FollowsObjectsAndNumbers) {
    const auto control = ZKNew<ZKControl>();
    // A plain control holds whole numbers and cuts toward zero, so -2.9 becomes -2 and not -3.
    control->setFloatValue(-2.9f);
    EXPECT_EQ(control->getIntValue(), -2);
    control->setObjectValue(ZKNumber::createWithFloat(3.7f));
    EXPECT_EQ(control->getFloatValue(), 3);
    EXPECT_EQ(ZKIntFromObject(control->getObjectValue()), 3);
    const auto button = ZKNew<ZKButton>();
    for (const auto& [text, value] : {std::pair{"yes", 1}, {"YES", 1}, {"true", 0}}) {
        button->setObjectValue(ZKString::createWithCString(text));
        EXPECT_EQ(button->getIntValue(), value) << text;
    }
}

} // namespace
