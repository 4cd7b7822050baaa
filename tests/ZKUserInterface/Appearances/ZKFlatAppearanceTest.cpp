/*
 * Draws controls and titles through one appearance into images in memory and reads pixels back, so
 * that a wrong state shows up as a wrong color. The fixture holds the pool, the product and the
 * product's appearance, which the tests use. Some tests compare drawings with each other, some
 * with fixed colors or rows, and the last ones look at fonts, an archived control and a second
 * color scheme.
 */
#include "ZKUserInterface/Appearances/ZKFlatAppearance.h"

#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Text/ZKTextCropping.h"
#include "tests/ZKUserInterface/Appearances/ControlSheet.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gtest/gtest.h>

namespace {

using Look = ZKAppearance;

class ZKFlatAppearanceTest : public testing::Test {
protected:
    // Comes first, so that it is made before the product and goes after it.
    ZKPoolScope pool;
    const ProductLook product;
    ZKAppearance* look = product.appearance;
};

TEST_F(ZKFlatAppearanceTest, DrawsAnotherControlInEachState) {
    const ZKRef<ZKImage> sheet = drawControlSheet(look);
    // Compares two blocks of 96 by 28 pixels in the same rows and gives up at the first pixel that
    // differs.
    const auto areEqual = [&](int left, int right, int y) {
        for (int row = y; row < y + 28; ++row)
            for (int x = 0; x < 96; ++x)
                if (sheet->getSurface()->pixel(left + x, row) != sheet->getSurface()->pixel(right + x, row))
                    return false;
        return true;
    };
    // Left edges of four states of a control. They are at least 104 apart, so blocks of 96 never
    // overlap.
    constexpr int columns[] = {132, 236, 340, 548};
    // Each row gives 16 pairs; the 4 of a column with itself are let through, since a block equals
    // itself, and the other 12 have to differ.
    for (const int y : {50, 84, 120, 150, 188, 220, 250, 314, 420, 450})
        for (const int left : columns)
            for (const int right : columns)
                EXPECT_TRUE(left == right || !areEqual(left, right, y)) << left << " and " << right << " at " << y;
}

TEST_F(ZKFlatAppearanceTest, TellsStatesApartByTheBodyAndItsOutline) {
    constexpr platform::Color panel = 0xFF1C2220;
    constexpr platform::Color raised = 0xFF2C3531;
    constexpr platform::Color pressed = 0xFF3F4A45;
    constexpr platform::Color accent = 0xFF8FD67E;
    constexpr platform::Color line = 0xFF2B3430;
    constexpr platform::Color deep = 0xFF24452C;
    // A highlighted button has the pressed color whether it is on or off, focus changes nothing
    // but the edge, and a button that is off and disabled has the body of the panel, so that its
    // edge alone shows it.
    constexpr struct {
        int32_t state;
        bool isEnabled;
        int32_t highlighted;
        bool isFocused;
        platform::Color body;
        platform::Color edge;
    } cases[] = {
        {Look::Off, true, 0, false, raised, raised}, {Look::Off, true, 1, false, pressed, pressed},
        {Look::On, true, 0, false, accent, accent},  {Look::On, true, 1, false, pressed, pressed},
        {Look::Off, true, 0, true, raised, accent},  {Look::Off, false, 0, false, panel, line},
        {Look::On, false, 0, false, deep, deep},
    };
    const auto image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(40, 20);
    image->lockFocus();
    for (const auto& expected : cases) {
        // The cases share one image, so the ground is painted anew before each button.
        look->drawWindowBackground(image->getGraphicsContext(), image->getBounds(), image->getBounds());
        look->drawControl(image->getGraphicsContext(), Look::PushButton, {5, 5, 30, 10}, 4, expected.state,
                          expected.isEnabled, expected.highlighted, expected.isFocused);
        // The button covers x 5 to 34 and y 5 to 14. Row 10 lies in the body, rows 5 and 14 are
        // its first and last, and row 15 must still be panel, so nothing may be drawn just below
        // the frame. A failure prints the index of the case.
        EXPECT_EQ(image->getSurface()->pixel(20, 10), expected.body) << &expected - cases;
        EXPECT_EQ(image->getSurface()->pixel(20, 5), expected.edge) << &expected - cases;
        EXPECT_EQ(image->getSurface()->pixel(20, 14), expected.edge) << &expected - cases;
        EXPECT_EQ(image->getSurface()->pixel(20, 15), panel) << &expected - cases;
    }
    image->unlockFocus();
}

TEST_F(ZKFlatAppearanceTest, PutsTheArrowOfANarrowPullDownWhereNothingElseStands) {
    constexpr struct {
        ZKRect button;
        // Row in which the middle column first changes its color, give or take 2.
        int arrow;
    } cases[] = {{{5, 5, 18, 20}, 15}, {{30, 5, 16, 32}, 32}};
    const auto image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(60, 40);
    image->lockFocus();
    for (const auto& [button, arrow] : cases) {
        look->drawControl(image->getGraphicsContext(), Look::PullDownButton, button, 4, Look::Off, true, 0, false);
        const int middle = static_cast<int>(button.x + button.width / 2);
        // Starts one row below the top edge and walks down column 14 or 38. Without a change it
        // ends at 39, which neither case accepts.
        int y = 6;
        while (y < 39 && image->getSurface()->pixel(middle, y) == image->getSurface()->pixel(middle, 6))
            ++y;
        EXPECT_NEAR(y, arrow, 2) << button.width;
    }
    image->unlockFocus();
}

TEST_F(ZKFlatAppearanceTest, EndsTitlesWithDotsWhereTheyHaveNoRoom) {
    const auto draw = [&](ZKString* title, int32_t alignment) {
        ZKRef<ZKImage> image = ZKNew<ZKImage>();
        image->initOpaqueWithSize(60, 20);
        image->lockFocus();
        look->drawWindowBackground(image->getGraphicsContext(), image->getBounds(), image->getBounds());
        look->drawTitle(image->getGraphicsContext(), Look::Label, image->getBounds(), title, nullptr, alignment, true,
                        false, 0);
        image->unlockFocus();
        return image;
    };
    ZKString* title = "Second lead guitar"_zk;
    ZKString* shown = ZKCropText(title, look->getSystemFont(), 60, ZKControl::CropsEnd);
    // Makes sure that 60 pixels are too few for the title; if it were not cropped, the images
    // below would be equal for no reason.
    EXPECT_TRUE(shown->hasPrefix("Second"_zk) && shown->hasSuffix("..."_zk)) << shown->getUTF8String();
    for (const int32_t alignment : {ZKGraphicsContext::AlignLeft, ZKGraphicsContext::AlignRight}) {
        const ZKRef<ZKImage> drawn = draw(title, alignment);
        const ZKRef<ZKImage> expected = draw(shown, alignment);
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < 60; ++x)
                ASSERT_EQ(drawn->getSurface()->pixel(x, y), expected->getSurface()->pixel(x, y)) << x << " " << y;
    }
}

TEST_F(ZKFlatAppearanceTest, GivesItsLettersToAllThatHaveNoneOfTheirOwn) {
    EXPECT_EQ(ZKFont::getDefaultFont(), look->getSystemFont());
    // The height picks the weight: 9 gives the medium letters, 12 the regular ones.
    EXPECT_EQ(ZKFont::defaultFontWithHeight(9)->getName()->getUTF8String(), "Inter Medium");
    EXPECT_EQ(ZKFont::defaultFontWithHeight(12)->getName()->getUTF8String(), "Inter");
    EXPECT_EQ(ZKFont::defaultFontWithHeight(12)->getSize(), 12);
}

TEST_F(ZKFlatAppearanceTest, KeepsTheLettersOfACellThatIsCopied) {
    const ZKRef<ZKControl> cell = ZKNew<ZKControl>();
    cell->setFont(look->getUserFont());
    // The copy is made by writing the control to an archive and reading it back, so the font has
    // to survive as data.
    ZKObject* copy =
        ZKNew<ZKKeyValueUnarchiver>()->getRootObjectForData(ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(cell));
    ASSERT_TRUE(ZKCast<ZKControl>(copy));
    ASSERT_TRUE(ZKCast<ZKControl>(copy)->getFont());
    EXPECT_EQ(ZKCast<ZKControl>(copy)->getFont()->getName()->getUTF8String(), "Inter");
    EXPECT_EQ(ZKCast<ZKControl>(copy)->getFont()->getSize(), 12);
}

TEST_F(ZKFlatAppearanceTest, OtherColorsAreAnotherAccentOnTheSameGround) {
    const ProductLook blue("blue");
    ZKAppearance* other = blue.appearance;
    EXPECT_TRUE(other->getIdentifier()->isEqualToCString("com.kestrelhorn.vaspen.blue"));
    EXPECT_TRUE(other->getWhiteColor()->isEqual(look->getWhiteColor()));
    EXPECT_FALSE(other->getFocusRingColor()->isEqual(look->getFocusRingColor()));
    EXPECT_TRUE(other->getColorForKey("waveFillColor"_zk)
                    ->isEqual(ZKColor::colorWithRGB(124 / 255.f, 154 / 255.f, 175 / 255.f)));
    EXPECT_TRUE(other->getSystemFont()->getName()->isEqualToCString("Inter Medium"));
}

} // namespace
