#include "ZKUserInterface/Appearances/ZKFlatAppearance.h"

#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gtest/gtest.h>

namespace {

using Look = ZKAppearance;

class ZKFlatAppearanceTest : public testing::Test {
protected:
    ZKPoolScope pool;
    const ProductLook product;
    ZKAppearance* look = product.appearance;
};

/// A row of the sheet: one control in each of its states.
struct Row {
    int32_t kind;
    float y;
    float width;
    float height;
    const char* title = nullptr;
    float value = -1;
    float proportion = 1;
    float x = 0;
};

TEST_F(ZKFlatAppearanceTest, DrawsEveryControlInEveryState) {
    constexpr Row rows[] = {
        {Look::PushButton, 57, 55, 13, "Setup"},
        {Look::DefaultButton, 88, 80, 20, "Export"},
        {Look::PushButton, 125, 44, 13, "Cycle"},
        {Look::PushButton, 156, 26, 9, "+"},
        {Look::PushButton, 166, 26, 10, "-"},
        {Look::PopUpButton, 193, 72, 13, "Map Scale"},
        {Look::PullDownButton, 225, 55, 13, "File"},
        {Look::SwitchButton, 257, 80, 13, "Pitch Bend"},
        {Look::RadioButton, 321, 80, 13, "Seconds"},
        {Look::TextField, 353, 63, 18, "96.00 bpm"},
        {Look::ComboBox, 389, 88, 18, "Slow Air"},
        {Look::Slider, 424, 88, 16, nullptr, 0.62f},
        {Look::CircularSlider, 456, 16, 16, nullptr, 0.7f},
        {Look::CircularSlider, 456, 16, 16, nullptr, 0.3f, 0, 28},
        {Look::CircularSlider, 488, 32, 32, nullptr, 0.7f},
        {Look::CircularSlider, 488, 32, 32, nullptr, 0.3f, 0, 44},
        {Look::Tab, 536, 70, 16, "Sounds"},
        {Look::Scroller, 568, 88, 16, nullptr, 0.35f, 0.48f},
        {Look::Triangle, 629, 8, 16},
        {Look::ProgressBar, 656, 88, 16, nullptr, 0.6f},
        {Look::LevelMeter, 686, 88, 4, nullptr, 0.93f, 1},
    };
    struct State {
        float x;
        int32_t state;
        bool isEnabled;
        int32_t highlighted;
        bool isFocused;
    };
    constexpr State states[] = {
        {136, Look::Off, true, 0, false}, {240, Look::Off, true, 1, false},  {344, Look::Off, true, 0, true},
        {448, Look::On, true, 0, false},  {552, Look::Off, false, 0, false},
    };
    const auto image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(664, 744);
    image->lockFocus();
    ZKGraphicsContext* context = image->getGraphicsContext();
    look->drawWindowBackground(context, image->getBounds(), image->getBounds());
    for (const Row& row : rows)
        for (const State& state : states) {
            const ZKRect rect{state.x + row.x, row.y, row.width, row.height};
            look->drawControl(context, row.kind, rect, 4, state.state, state.isEnabled, state.highlighted,
                              state.isFocused);
            if (row.value >= 0)
                look->drawPart(context, row.kind, rect, row.value, row.proportion, state.isEnabled, state.highlighted,
                               state.isFocused);
            if (row.title)
                look->drawTitle(context, row.kind, rect, ZKString::createStaticWithConstCString(row.title),
                                row.kind == Look::ComboBox ? look->getUserFont() : nullptr, Look::defaultAlignment,
                                state.isEnabled, state.highlighted, 0);
        }
    image->unlockFocus();
    keepPicture(*image->getSurface(), "flat-appearance");
}

TEST_F(ZKFlatAppearanceTest, TellsStatesApartByTheBodyAndItsOutline) {
    constexpr platform::Color panel = 0xFF1C2220;
    constexpr platform::Color raised = 0xFF2C3531;
    constexpr platform::Color pressed = 0xFF3F4A45;
    constexpr platform::Color accent = 0xFF8FD67E;
    constexpr platform::Color line = 0xFF2B3430;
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
    };
    const auto image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(40, 20);
    image->lockFocus();
    for (const auto& expected : cases) {
        look->drawWindowBackground(image->getGraphicsContext(), image->getBounds(), image->getBounds());
        look->drawControl(image->getGraphicsContext(), Look::PushButton, {5, 5, 30, 10}, 4, expected.state,
                          expected.isEnabled, expected.highlighted, expected.isFocused);
        EXPECT_EQ(image->getSurface()->pixel(20, 10), expected.body) << &expected - cases;
        EXPECT_EQ(image->getSurface()->pixel(20, 5), expected.edge) << &expected - cases;
        EXPECT_EQ(image->getSurface()->pixel(20, 14), expected.edge) << &expected - cases;
        EXPECT_EQ(image->getSurface()->pixel(20, 15), panel) << &expected - cases;
    }
    image->unlockFocus();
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
