/*
 * Paints a whole appearance onto one image, to be looked at and to run its drawing code. A table
 * of controls is crossed with a table of states, and for each pair the body, the movable part and
 * the title are drawn in this order, each over the one before. Nothing is compared here: a caller
 * that wants to check pixels gets the image back.
 */
#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/ZKUserInterface/Pictures.h"

/// Draws every control in every state: a row for each control, with the columns normal, pressed, focused, on and
/// disabled. Answers the sheet, which can also be looked at under the appearance's identifier.
inline ZKRef<ZKImage> drawControlSheet(ZKAppearance* look) {
    using Look = ZKAppearance;
    // A negative value means that there is no part to draw, a null title that there is no text. x
    // counts from the start of the state's column, so that several rows can share a line: the
    // arrows at 65 stand beside the text field, which is 63 wide.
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
        {Look::TextFieldArrowUp, 353, 15, 9, nullptr, -1, 1, 65},
        {Look::TextFieldArrowDown, 362, 15, 9, nullptr, -1, 1, 65},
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
        {Look::VolumeSlider, 700, 16, 36, nullptr, 0.6f},
        {Look::LevelMeter, 700, 8, 36, nullptr, 0.6f, 0.8f, 24},
        {Look::Scroller, 700, 14, 36, nullptr, 0.6f, 0.5f, 40},
        {Look::SplitViewDivider, 700, 12, 36, nullptr, -1, 1, 62},
        {Look::SplitViewDivider, 700, 14, 14, nullptr, -1, 1, 76}, // the grip of a column
    };
    struct State {
        float x;
        int32_t state;
        bool isEnabled;
        int32_t highlighted;
        bool isFocused;
    };
    // The columns start 104 apart. The widest line, the one at 700, ends at 76 + 14 = 90 and so
    // stays clear of the next column.
    constexpr State states[] = {
        {136, Look::Off, true, 0, false}, {240, Look::Off, true, 1, false},  {344, Look::Off, true, 0, true},
        {448, Look::On, true, 0, false},  {552, Look::Off, false, 0, false},
    };
    // The first comparison goes by the order of the kinds: it takes in everything up to
    // PullDownButton. Kinds that aren't named here get 0.
    const auto getStyle = [](int32_t kind) {
        return kind <= Look::PullDownButton || kind == Look::DefaultButton ? 4
               : kind == Look::Tab                                         ? 5
               : kind == Look::TextField || kind == Look::ComboBox         ? 8
                                                                           : 0;
    };
    const auto image = ZKNew<ZKImage>();
    // The last column ends at 552 + 90 = 642 and the lowest row at 700 + 36 = 736, so a wider or
    // lower row needs a larger image.
    image->initOpaqueWithSize(664, 744);
    image->lockFocus();
    ZKGraphicsContext* context = image->getGraphicsContext();
    look->drawWindowBackground(context, image->getBounds(), image->getBounds());
    for (const Row& row : rows) {
        for (const State& state : states) {
            const ZKRect rect{state.x + row.x, row.y, row.width, row.height};
            look->drawControl(context, row.kind, rect, getStyle(row.kind), state.state, state.isEnabled,
                              state.highlighted, state.isFocused);
            if (row.value >= 0)
                look->drawPart(context, row.kind, rect, row.value, row.proportion, state.isEnabled, state.highlighted,
                               state.isFocused);
            if (row.title)
                look->drawTitle(context, row.kind, rect, ZKString::createStaticWithConstCString(row.title),
                                row.kind == Look::ComboBox ? look->getUserFont() : nullptr, Look::defaultAlignment,
                                state.isEnabled, state.highlighted, 0);
        }
    }
    // The boxes fill the strip to the left of the columns: style 1 lies at y = 130 and style 8 at
    // 620, and all end at x = 114, before the first column at 136.
    for (int32_t style = 1; style <= 8; ++style)
        look->drawTitledBox(context, style, {24, static_cast<float>(60 + 70 * style), 90, 40}, "Box"_zk);
    image->unlockFocus();
    keepPicture(*image->getSurface(), "controls-" + look->getIdentifier()->getUTF8String());
    return image;
}
