/*
 * Checks the level meter by the pixels it draws, by the rectangles of its channels and by its
 * answer to clicks. The fixture puts one meter 130 pixels high into a window, where a level of 1
 * reaches 100 pixels, and reads a single column of it after each change.
 */
#include "ZKAudio/UserInterface/Mixer/ZKAudioMeterView.h"

#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKAudioMeterViewTest : public Test, protected WindowFixture {
protected:
    /// What a column of the meter shows, in pixels from the bottom: the bar, and the mark above it.
    struct Column {
        int length = 0;
        int mark = 0;
        bool operator==(const Column&) const = default;
    };

    ZKAudioMeterViewTest() {
        window->setContentSize({200, 130});
        meter->setFrame({0, 0, 30, 130});
        window->addSubview(meter);
    }
    // Scans upwards, so the last hit leaves the upper edge of the mark: a topmost mark pixel at y
    // = 65 gives 130 - 65 = 65. Colours are compared exactly.
    Column see(int x = 2) {
        window->displayIfNeeded();
        Column column;
        for (int y = 129; y >= 0; --y) {
            column.length += pixel(x, y) == accent;
            if (pixel(x, y) == ink)
                column.mark = 130 - y;
        }
        return column;
    }

    static constexpr platform::Color accent = 0xFF8FD67E;
    static constexpr platform::Color ink = 0xFFE8EEEA;
    ProductLook look;
    ZKRef<ZKAudioMeterView> meter = ZKNew<ZKAudioMeterView>();
};

TEST_F(ZKAudioMeterViewTest, ShowsLevelsUpToALittleMoreThanFull) {
    const std::pair<float, Column> levels[] = {
        {0.65f, {63, 65}}, {1.3f, {128, 130}}, {100, {128, 130}}, {-1, {0, 0}}, {NAN, {0, 0}}};
    for (const auto& [level, column] : levels) {
        // A new meter for each level, since a mark lingers and would spoil the next reading. It
        // covers the fixture's own meter, which has the same frame.
        const ZKRef<ZKAudioMeterView> fresh = ZKNew<ZKAudioMeterView>();
        fresh->setFrame(meter->getFrame());
        window->addSubview(fresh);
        fresh->setLevel(level, 0);
        EXPECT_EQ(see(), column) << level << ": " << see().length << " " << see().mark;
        fresh->removeFromSuperview();
    }
}

TEST_F(ZKAudioMeterViewTest, LetsBarsFallAtOnceAndMarksLater) {
    meter->setLevel(1, 0);
    std::vector<int> marks;
    int lengthAfterTen = 0;
    // The meter falls by calls of setLevel, not by a clock. The bar loses about five pixels a
    // call, while the mark still stands at 100 after 18 calls and then sinks by one pixel a call.
    for (int count = 1; count <= 25; ++count) {
        meter->setLevel(0, 0);
        lengthAfterTen = count == 10 ? see().length : lengthAfterTen;
        marks.push_back(see().mark);
    }
    EXPECT_NEAR(lengthAfterTen, 50, 1);
    EXPECT_EQ(see().length, 0);
    EXPECT_EQ(marks[17], 100);
    EXPECT_LE(marks[21], 99);
    EXPECT_EQ(marks[24], marks[21] - 3);
}

TEST_F(ZKAudioMeterViewTest, HasABarForEachChannel) {
    meter->setFrame({0, 0, 30, 100});
    meter->setNumberOfChannels(3);
    // Three bars and two gaps of equal width share the 30 pixels, 6 each, so bar 1 starts at 12.
    // Bars run along the longer side.
    EXPECT_EQ(meter->getChannelRect(1), (ZKRect{12, 0, 6, 100}));
    meter->setFrame({0, 0, 100, 30});
    EXPECT_EQ(meter->getChannelRect(2), (ZKRect{0, 24, 100, 6}));
    meter->setSingleChannel(2);
    EXPECT_EQ(meter->getChannelRect(2), (ZKRect{0, 0, 100, 30}));

    const std::vector<float> many(300, 1); // more than there can be
    // Nothing is expected of these calls but that they and the drawing after them come to an end.
    meter->setNumberOfChannels(1000);
    meter->setLevels(many.data(), 200, 300);
    meter->setLevels(many.data(), -10, 300);
    window->displayIfNeeded();
}

TEST_F(ZKAudioMeterViewTest, ForgetsAnOverloadWhenItIsClicked) {
    meter->setOverloaded(true);
    desktop.click({400, 220}); // beside it
    EXPECT_TRUE(meter->isOverloaded());
    desktop.click({310, 220});
    EXPECT_FALSE(meter->isOverloaded());
}

} // namespace
