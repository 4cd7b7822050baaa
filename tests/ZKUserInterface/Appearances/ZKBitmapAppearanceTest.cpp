/*
 * Loads bitmap appearances from descriptions and images written into a temporary folder, and
 * checks the errors, the colors and the pixels that result. A description names its images without
 * ending or path; they lie beside it as PNG files. The sample images carry each pixel's position
 * in its color, so a drawn pixel tells which pixel of the source it came from. Other tests take
 * files away or damage them, to see what the appearance keeps or does without.
 */
#include "ZKUserInterface/Appearances/ZKBitmapAppearance.h"

#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Views/ZKView.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Appearances/ControlSheet.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

using Look = ZKAppearance;

class ZKBitmapAppearanceTest : public testing::Test {
protected:
    // Overwrites the same file each time. Title and identifier come first, so that a test writes
    // only what it is about; an entry given again in the description, such as "title = ();",
    // counts instead of the first.
    ZKFilePath* write(const std::string& description) {
        folder.write("Info.plist", "{ title = Song; identifier = song; " + description + " }");
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Info.plist"));
    }

    /// An image whose pixels tell where they lie: red grows to the right, green downwards.
    void writeImage(const std::string& name, int width, int height, uint32_t blue = 0) {
        // Steps of 10 fit into a byte up to x = 25, which gives 250. An image wider or higher than
        // 26 would spill into the neighbouring channel.
        const auto image = platform::Surface::create(width, height, true);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                image->setPixel(
                    x, y, 0xFF000000 | static_cast<uint32_t>(x * 10) << 16 | static_cast<uint32_t>(y * 10) << 8 | blue);
        cairo_surface_write_to_png(image->handle(), (folder / (name + ".png")).c_str());
    }

    // Answers "" if loading succeeds, which then differs from the expected reason.
    std::string getFailure(const std::string& description) {
        try {
            look->loadDescription(write(description));
            return "";
        } catch (ZKException* exception) {
            EXPECT_TRUE(exception->hasName("ZKAppearanceException"));
            return exception->getReason()->getUTF8String();
        }
    }

    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<ZKBitmapAppearance> look = ZKNew<ZKBitmapAppearance>();
};

TEST_F(ZKBitmapAppearanceTest, SaysWhatIsWrongWithADescription) {
    // Reasons are compared as whole strings, so whoever rewords a message has to change it here
    // too.
    const std::pair<const char*, const char*> cases[] = {
        {"fonts = Arial;", "type mismatch: 'fonts' should be a dictionary"},
        {"fonts = { user = Arial; };", "type mismatch: entries in 'fonts' should be dictionaries"},
        {"fonts = { user = { height = 9; }; };", "fonts require a 'name'"},
        {"fonts = { user = { name = Inter; }; };", "fonts require a 'height'"},
        {"fonts = { user = { name = (Inter); height = 9; }; };", "type mismatch: a font name should be a string"},
        {"colors = red;", "type mismatch: 'colors' should be a dictionary"},
        {"colors = { lineColor = \"1,0\"; };", "color format mistmatch 1,0"},
        {"colors = { lineColor = \"1.01,0,0\"; };", "color range mistmatch 1.01,0,0"},
        {"colors = { lineColor = \"1e30,nan,0\"; };", "color range mistmatch 1e30,nan,0"},
        {"colors = { lineColor = (); };", "color format mistmatch"},
        {"window = bg;", "type mismatch: 'window' should be a dictionary"},
        {"controls = (Slider);", "type mismatch: 'control' should be a list of dictionaries"},
        {"controls = ({ type = Knob; });", "type 'Knob' undefined."},
        {"controls = ({ image = bg; });", "type '' undefined."},
        {"controls = ({ type = Slider; sub = bg; });", "type mismatch: 'sub' should be a dictionary"},
        {"controls = ({ type = Slider; margins = 4; });", "type mismatch: 'margins' should a dictionaries"},
        {"basedOn = \"..\";", "Info dictionary cannot be read."},
    };
    // Loads something good first. Its color has to outlast all the failed loads, which is checked
    // after the loop.
    look->loadDescription(write("colors = { lineColor = \"010203\"; }; controls = ({ type = Slider; });"));
    for (const auto& [description, reason] : cases)
        EXPECT_EQ(getFailure(description), reason) << description;
    ZKColor* color = look->getColorForKey("lineColor"_zk);
    ASSERT_TRUE(color) << "what could be read before still holds";
    // Without commas the text is read as pairs of hex digits, so the last pair, 03, is the blue.
    EXPECT_FLOAT_EQ(color->getBlue(), 3 / 255.0f);
    EXPECT_EQ(getFailure("title = ();"), "'title' is required.");
}

TEST_F(ZKBitmapAppearanceTest, ReadsColorsInBothForms) {
    // Fractions are scaled to 255 and cut off: 0.42 gives 107.1 and so 107, 0.5 gives 127. A
    // fourth number is the alpha, but with five it stays 255. -0.001 is cut to 0 and passes. The
    // last text has six characters and is therefore read as the pairs "0,", "1," and "05", not as
    // fractions.
    const struct {
        const char* text;
        float red, green, blue, alpha;
    } cases[] = {
        {"0,0.42,0", 0, 107, 0, 255},  {".2,.3,1", 51, 76, 255, 255}, {"1,1,1,0.5", 255, 255, 255, 127},
        {"1,0,0,0,0", 255, 0, 0, 255}, {"-0.001,0,0", 0, 0, 0, 255},  {"8FD67E", 143, 214, 126, 255},
        {"0,1,05", 0, 1, 5, 255},
    };
    for (const auto& expected : cases) {
        ZKColor* color = look->colorFromString(ZKString::createWithCString(expected.text));
        EXPECT_FLOAT_EQ(color->getRed() * 255, expected.red) << expected.text;
        EXPECT_FLOAT_EQ(color->getGreen() * 255, expected.green) << expected.text;
        EXPECT_FLOAT_EQ(color->getBlue() * 255, expected.blue) << expected.text;
        EXPECT_FLOAT_EQ(color->getAlpha() * 255, expected.alpha) << expected.text;
    }
}

TEST_F(ZKBitmapAppearanceTest, RepeatsThePixelsInTheMiddleOfAnImage) {
    // The columns are those of the source, from left to right. Widening 7 to 10 keeps three at
    // each end and repeats column 3 four times. Narrowing 7 to 5 leaves out 2 and 3, just before
    // the right half. Of an even 8, column 3 is the one repeated.
    const struct {
        int imageWidth;
        int width;
        std::vector<int> columns;
    } cases[] = {
        {7, 7, {0, 1, 2, 3, 4, 5, 6}},
        {7, 10, {0, 1, 2, 3, 3, 3, 3, 4, 5, 6}},
        {7, 5, {0, 1, 4, 5, 6}},
        {8, 10, {0, 1, 2, 3, 3, 3, 4, 5, 6, 7}},
    };
    const auto canvas = ZKNew<ZKImage>();
    canvas->initOpaqueWithSize(20, 10);
    for (const auto& expected : cases) {
        writeImage("strip", expected.imageWidth, 3);
        const ZKRef<ZKImage> image = ZKImage::createWithResourceFilePath(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "strip.png")));
        canvas->lockFocus();
        // Draws at the image's own height of 3, so only the width is stretched.
        ZKImageStretching{ZKViewWidthSizable | ZKViewHeightSizable}.draw(image, image->getBounds(),
                                                                         {2, 3, static_cast<float>(expected.width), 3});
        canvas->unlockFocus();
        // Row 4 of the canvas is row 1 of the image, hence the green of 10, or 0x0A. The columns
        // start at x = 2.
        for (size_t x = 0; x < expected.columns.size(); ++x)
            EXPECT_EQ(canvas->getSurface()->pixel(static_cast<int>(x) + 2, 4),
                      0xFF000A00 | static_cast<uint32_t>(expected.columns[x] * 10) << 16)
                << expected.imageWidth << " to " << expected.width << " at " << x;
    }
}

TEST_F(ZKBitmapAppearanceTest, PutsTheImagesOfAControlWhereItsDescriptionSays) {
    writeImage("field", 9, 9);
    writeImage("pressed", 9, 9, 0xFF);
    writeImage("arrow", 3, 3, 0x80);
    look->loadDescription(write(R"(controls = (
        { type = ComboBox; image = field; pressedImage = pressed; bounds = "1,1,7,7";
          sub = { image = arrow; margins = { right = 4; }; stretching = "stretchBottom | stretchTop | stretchLeft"; }; },
        { type = SliderKnob; image = arrow; });)"));
    // The bounds say which part of the 9 by 9 image covers the control. One pixel is left over on
    // every side, so the image is drawn that much larger than the frame.
    EXPECT_EQ(look->getDrawingRect(Look::ComboBox, {10, 10, 30, 13}), (ZKRect{9, 9, 32, 15}));
    const auto canvas = ZKNew<ZKImage>();
    canvas->initOpaqueWithSize(60, 40);
    canvas->lockFocus();
    look->drawControl(canvas->getGraphicsContext(), Look::ComboBox, {10, 10, 30, 13}, 8, Look::Off, true, 0, false);
    const platform::Surface& pixels = *canvas->getSurface();
    EXPECT_EQ(pixels.pixel(9, 9), 0xFF000000) << "the image's corner lies outside";
    // The last pixel drawn, 9 + 32 - 1 and 9 + 15 - 1, shows the image's corner (8, 8), which has
    // 80, or 0x50, in red and green.
    EXPECT_EQ(pixels.pixel(40, 23), 0xFF505000);
    // The frame ends at 40; less the margin of 4 and the arrow's width of 3 this gives 33. With
    // both top and bottom stretching, the arrow is centred: 10 + (13 - 3) / 2 = 15.
    EXPECT_EQ(pixels.pixel(33, 15), 0xFF000080) << "the arrow stands 4 pixels from the right";
    EXPECT_EQ(pixels.pixel(35, 17), 0xFF141480);
    // One pixel past the arrow the field shows again, which has no blue.
    EXPECT_EQ(pixels.pixel(36, 16) & 0xFF, 0u);
    // Highlighted, the control takes the pressed image, known by its full blue.
    look->drawControl(canvas->getGraphicsContext(), Look::ComboBox, {10, 10, 30, 13}, 8, Look::Off, true, 1, false);
    EXPECT_EQ(pixels.pixel(9, 9), 0xFF0000FF);
    // A slider's knob is described by an entry of its own, SliderKnob, and drawn as the slider's
    // part.
    look->drawPart(canvas->getGraphicsContext(), Look::Slider, {0, 30, 50, 5}, 0.5f, 1, true, 0, false);
    EXPECT_EQ(pixels.pixel(22, 30), 0xFF000080);
    canvas->unlockFocus();
}

TEST_F(ZKBitmapAppearanceTest, DoesWithoutImagesAndFontsThatAreMissing) {
    // Two kinds of damage: this file exists but can't be decoded, while the image "nothing" has no
    // file at all.
    folder.write("broken.png", "no picture");
    look->loadDescription(write(R"(fonts = { system = { name = "No Such Font"; height = 9; }; };
        window = { image = nothing; };
        controls = ({ type = PushButton; image = broken; }, { type = HorizontalScrollerKnob; image = nothing; });)"));
    // The font can't be found, but the height asked for still holds.
    EXPECT_EQ(look->getSystemFont()->getSize(), 9);
    // Without an image there are no bounds to enlarge the frame by.
    EXPECT_EQ(look->getDrawingRect(Look::PushButton, {1, 2, 3, 4}), (ZKRect{1, 2, 3, 4}));
    // Draws all the rest as well, to show that no control depends on an image being there.
    drawControlSheet(look);
}

TEST_F(ZKBitmapAppearanceTest, TellsTheUserOfDamageAndKeepsItsImages) {
    WindowFixture fixture;
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    writeImage("field", 9, 9);
    look->loadDescription(write(""));
    // The description was read once and is gone now, so reading it again on becoming current has
    // to fail.
    std::filesystem::remove(folder / "Info.plist");
    int alertCount = 0;
    // Has to be arranged before becomeCurrent(), which waits in the alert until its button is
    // pressed.
    fixture.desktop.later([&] {
        alertCount += application->isShowingAlert();
        pressButton(fixture.desktop, "OK");
    });
    look->becomeCurrent();
    EXPECT_EQ(alertCount, 1);
    // The failed reading must not have thrown away what the first one found.
    EXPECT_TRUE(look->imageNamed("field"_zk));
}

TEST_F(ZKBitmapAppearanceTest, StandsOnAnotherOne) {
    // "basedOn = Song" is looked for as "Song.appearance" beside the folder of the appearance that
    // asks for it.
    std::filesystem::create_directories(folder / "Song.appearance");
    std::filesystem::create_directories(folder / "Bright.appearance");
    folder.write("Song.appearance/Info.plist", "{ title = Song; identifier = song; colors = { ink = \"000001\"; "
                                               "blackColor = ink; whiteColor = \"020202\"; }; }");
    folder.write("Bright.appearance/Info.plist",
                 "{ identifier = bright; basedOn = Song; colors = { ink = \"000009\"; }; }");
    look->loadDescription(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Bright.appearance/Info.plist")));
    // "Bright" has no title of its own and takes the one it is based on, but keeps its own
    // identifier.
    EXPECT_TRUE(look->getTitle()->isEqualToCString("Song"));
    EXPECT_TRUE(look->getIdentifier()->isEqualToCString("bright"));
    // The base says "blackColor = ink", and "ink" is looked up only after the two are joined. The
    // newer ink therefore gives 9, where the base alone would give 1.
    EXPECT_FLOAT_EQ(look->getBlackColor()->getBlue() * 255, 9);
    EXPECT_FLOAT_EQ(look->getWhiteColor()->getBlue() * 255, 2);
}

} // namespace
