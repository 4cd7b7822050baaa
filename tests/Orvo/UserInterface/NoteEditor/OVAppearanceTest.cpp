/*
 * Draws single passes of a note into small images and reads one pixel, to check which passes paint
 * at which zoom and how opaque they are. A second test changes the skin and expects the shared
 * appearance to take over its colors. Both work on the same shared object, so each sets up the
 * state it needs.
 */
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gtest/gtest.h>

namespace {

constexpr ZKRect band{20, 20, 40, 10};
constexpr ZKRect envelopeRect{20, 15, 40, 20};

/// What a pass draws in the middle of a note that is 10 pixels loud: nothing, or how opaque it is.
uint32_t drawPass(int32_t pass, float pixelsPerCent, SXAppearance::NoteState state) {
    // One value for each of the 40 pixels of the note's width.
    const std::vector<float> envelope(40, 10);
    OVAppearance* appearance = OVAppearance::getSharedAppearance();
    appearance->selectTubeStyleForScale(pixelsPerCent);
    // A fresh image for each call, so the pixel shows this pass alone and nothing of those below
    // it.
    const ZKRef<ZKImage> image = ZKImage::createWithSize(80, 50);
    image->lockFocus();
    appearance->drawTubeLayer(envelope, state, false, pass, band, envelopeRect);
    image->unlockFocus();
    // The point (40, 25) is the center of both rectangles. The highest byte of the pixel is its
    // opacity.
    return image->getSurface()->pixel(40, 25) >> 24;
}

} // namespace

TEST(OVAppearance, DrawsNotesInPassesOneOverTheOther) {
    const ZKPoolScope pool;
    const ProductLook look;
    OVAppearance::getSharedAppearance()->loadAppearanceColors();
    const struct {
        float pixelsPerCent;
        // Indexed by pass. Pass 0 paints for selected notes alone; the last pass paints only at
        // the smallest scale, where the loudness in pass 1 is missing.
        uint32_t plain[4];
        uint32_t selected[4];
    } cases[] = {
        {0.05F, {0, 0, 255, 255}, {255, 0, 255, 255}}, // a bar
        {0.1F, {0, 23, 255, 0}, {255, 23, 255, 0}},    // a band with the loudness
        {0.2F, {0, 23, 255, 0}, {255, 23, 255, 0}},
    };
    for (const auto& [pixelsPerCent, plain, selected] : cases)
        for (int32_t pass = 0; pass < 4; ++pass) {
            EXPECT_EQ(drawPass(pass, pixelsPerCent, SXAppearance::PlainNote), plain[pass]) << pixelsPerCent << pass;
            EXPECT_EQ(drawPass(pass, pixelsPerCent, SXAppearance::SelectedNote), selected[pass])
                << pixelsPerCent << pass;
        }
}

TEST(OVAppearance, TakesTheColorsOfEachNewSkin) {
    const ZKPoolScope pool;
    OVAppearance::select();
    for (const auto& [skin, wave] : {std::pair{"green", 0xFF7A9F80}, {"blue", 0xFF7C9AAF}, {"red", 0xFFB08A85}}) {
        const ProductLook look(skin);
        // The new colors arrive by a queued notification, and no event loop is running here that
        // would deliver it.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        EXPECT_EQ(OVAppearance::getSharedAppearance()->getWaveFillColor()->getPixelColor(), wave) << skin;
    }
    // Another style is asked for on purpose, and the next use of the shared appearance has to be
    // gray again.
    SXAppearance::selectAppearanceStyle("Blue"_zk);
    EXPECT_TRUE(OVAppearance::getSharedAppearance()->isGray()) << "the instrument's style comes back by itself";
}
