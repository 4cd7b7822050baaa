/*
 * Checks the basic appearance by exact rectangles and single pixels, and the list of appearances
 * by name. Where every kind of control is drawn, only the ground just outside its frame is looked
 * at; the sheets of the named appearances are drawn without any comparison, so that test shows
 * just that the drawing runs through. The last test changes the current appearance for the whole
 * process and has to put it back.
 */
#include "ZKUserInterface/Appearances/ZKAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/ZKUserInterface/Appearances/ControlSheet.h"

#include <gtest/gtest.h>

namespace {

using Look = ZKAppearance;

class ZKAppearanceTest : public testing::Test {
protected:
    ZKPoolScope pool;
    ZKRef<ZKAppearance> look = ZKNew<ZKAppearance>();
};

TEST_F(ZKAppearanceTest, KnowsWhereKnobsAndContentsAre) {
    // Both scroller buttons stand at the far end. Of 134 they leave 102, and a pixel at each side
    // leaves 100. With proportion 0.5 the knob is 50 long, and value 0.5 moves it by half of the
    // other 50, to 1 + 25 = 26. Proportion 0.05 would give 5, so the thickness of 14 is used and
    // the knob ends up at 1 + 86 = 87.
    const struct {
        int32_t kind;
        ZKRect rect;
        float value;
        float proportion;
        ZKRect knob;
    } cases[] = {
        {Look::ScrollerUpButton, {5, 10, 16, 200}, 0, 0, {5, 178, 16, 16}},
        {Look::ScrollerDownButton, {5, 10, 16, 200}, 0, 0, {5, 194, 16, 16}},
        {Look::Scroller, {0, 0, 134, 16}, 1, 0.05f, {87, 1, 14, 14}}, // never shorter than thick
        {Look::Scroller, {0, 0, 16, 134}, 0.5f, 0.5f, {1, 26, 14, 50}},
        {Look::Slider, {0, 0, 102, 12}, 1, 0, {91, 1, 10, 10}},
        {Look::LevelMeter, {0, 0, 12, 102}, 0.256f, 0, {1, 76, 10, 25}},
        {Look::ProgressBar, {0, 0, 102, 12}, 0.5f, 0, {1, 1, 50, 10}},
    };
    // A standing level meter fills from below, in whole pixels: 0.256 of 100 gives 25, and 101 -
    // 25 puts its top at 76.
    for (const auto& expected : cases)
        EXPECT_EQ(look->getKnobRect(expected.kind, expected.rect, expected.value, expected.proportion), expected.knob)
            << expected.kind;
    EXPECT_EQ(look->getContentRect(Look::PushButton, {0, 0, 80, 20}), (ZKRect{4, 2, 72, 16}));
    // Pop-up buttons and combo boxes give up 20 more on the right than a push button.
    EXPECT_EQ(look->getContentRect(Look::PopUpButton, {0, 0, 80, 20}), (ZKRect{4, 2, 52, 16}));
    EXPECT_EQ(look->getContentRect(Look::ComboBox, {0, 0, 80, 20}), (ZKRect{4, 2, 52, 16}));
    // A separator has a height of its own, whatever the font.
    EXPECT_EQ(look->getMenuItemSize("-"_zk, ZKFont::fontWithNameStyleHeight("Sans"_zk, 0, 9), false).height, 4);
}

TEST_F(ZKAppearanceTest, DrawsEveryControlWithinItsFrame) {
    const auto image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(400, 320);
    image->lockFocus();
    ZKGraphicsContext* context = image->getGraphicsContext();
    context->setColor(look->getWindowBackgroundColor());
    context->fillRect(image->getBounds());
    // Read before any control is drawn, as the measure for the checks below.
    const platform::Color ground = image->getSurface()->pixel(0, 0);
    // Relies on the kinds being numbered without gaps from Generic to MenuItem.
    for (int32_t kind = Look::Generic; kind <= Look::MenuItem; ++kind) {
        const bool isStanding = kind == Look::VerticalScroller || kind == Look::LevelMeter;
        // Six frames to a row, 64 apart, with rows 38 apart. The narrowest gap is the 4 pixels
        // below a standing control of 34, so a point 3 pixels outside a frame still lies between
        // frames.
        const ZKRect frame{static_cast<float>(10 + kind % 6 * 64), static_cast<float>(10 + kind / 6 * 38),
                           isStanding ? 12.0f : 50.0f, isStanding ? 34.0f : 20.0f};
        look->drawControl(context, kind, frame, 4, kind % 2, true, false, false);
        look->drawPart(context, kind, frame, 0.5f, 0.3f, true, false, false);
        look->drawTitle(context, kind, frame, "Bass"_zk, nullptr, Look::defaultAlignment, true, false, 0);
        // Looks to the left and above straight after drawing, so that a failure names the control
        // that went too far.
        EXPECT_EQ(image->getSurface()->pixel(static_cast<int>(frame.x) - 3, static_cast<int>(frame.y) + 5), ground)
            << kind;
        EXPECT_EQ(image->getSurface()->pixel(static_cast<int>(frame.x) + 5, static_cast<int>(frame.y) - 3), ground)
            << kind;
    }
    image->unlockFocus();
    keepPicture(*image->getSurface(), "simple-appearance");
}

TEST_F(ZKAppearanceTest, EachOneDrawsEveryControl) {
    for (const char* identifier : {"SimpleAppearance", "MetalAppearance", "WindowsAppearance"}) {
        ZKAppearance* appearance = ZKAppearance::getAppearanceWithIdentifier(ZKString::createWithCString(identifier));
        // Stops the test here, since the sheet calls methods on the appearance.
        ASSERT_TRUE(appearance) << identifier;
        drawControlSheet(appearance);
    }
}

TEST_F(ZKAppearanceTest, AButtonHasItsEdgesWhereTheLightSaysSo) {
    const auto image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(80, 20);
    image->lockFocus();
    // Takes four pixels from the middle row: the two outermost on the left, then the two outermost
    // on the right.
    const auto draw = [&](bool isPressed) {
        look->drawControl(image->getGraphicsContext(), Look::PushButton, image->getBounds(), 4, 0, true, isPressed,
                          false);
        return std::array{image->getSurface()->pixel(0, 10), image->getSurface()->pixel(1, 10),
                          image->getSurface()->pixel(78, 10), image->getSurface()->pixel(79, 10)};
    };
    const std::array raised = draw(false);
    const std::array pressed = draw(true);
    image->unlockFocus();
    constexpr platform::Color black = 0xFF000000;
    constexpr platform::Color white = 0xFFFFFFFF;
    // Pressing mirrors the edges. The white line moves from x = 1 to 78 and the black one from 79
    // to 0; the last line checks that the remaining edge changes sides with its shade unchanged.
    EXPECT_EQ(raised[1], white);
    EXPECT_EQ(raised[3], black);
    EXPECT_EQ(pressed[0], black);
    EXPECT_EQ(pressed[2], white);
    EXPECT_EQ(raised[0], pressed[3]);
}

TEST_F(ZKAppearanceTest, TheCurrentOneIsFoundByItsNameAndToldOf) {
    class SampleLook : public ZKAppearance {
    public:
        ZKString* getIdentifier() override { return "SampleLook"_zk; }
        void becomeCurrent() override { ++count; }
        void resignCurrent() override { --count; }
        // Goes up on becoming current and down on resigning: 1 means told once, 0 that both calls
        // have come.
        int count = 0;
    };
    ZKAppearance* before = ZKAppearance::getCurrentAppearance();
    ASSERT_TRUE(before);
    const auto sample = ZKNew<SampleLook>();
    ZKAppearance::registerAppearance(sample);
    EXPECT_EQ(ZKAppearance::getAppearanceWithIdentifier("SampleLook"_zk), sample);
    EXPECT_FALSE(ZKAppearance::getAppearanceWithIdentifier("NoLook"_zk));
    ZKAppearance::setCurrentAppearance(sample);
    EXPECT_EQ(ZKAppearance::getCurrentAppearance(), sample);
    EXPECT_EQ(sample->count, 1);
    ZKAppearance::setCurrentAppearance(before);
    EXPECT_EQ(sample->count, 0);
    // The list outlives this test. Without this, later lookups would still find a class that
    // exists only here.
    ZKAppearance::getRegisteredAppearances()->removeObject(sample);
}

} // namespace
