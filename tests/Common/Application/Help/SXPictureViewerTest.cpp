/*
 * Runs the picture viewer on a window system in memory, with pictures painted into a sample
 * product folder. The fixture installs the desktop before a test opens the window. A test then
 * loads a folder, queues key presses with later(), and calls run(), during which they happen one
 * after the other.
 */
#include "Common/Application/Help/SXPictureViewer.h"

#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

namespace {

/// Side by side.
struct TwoMonitors : platform::MemoryWindowSystem {
    std::vector<platform::PixelRect> screens() const override { return {left, right}; }
    // A point on neither monitor counts as being on the left one.
    platform::PixelRect workArea(platform::PixelPoint point) const override {
        return right.contains(point) ? right : left;
    }

    const platform::PixelRect left{0, 0, 1280, 720};
    const platform::PixelRect right{1280, 0, 1920, 1080};
};

class SXPictureViewerTest : public testing::Test {
protected:
    SXPictureViewerTest() { platform::WindowSystem::install(&desktop); }
    // The window is closed and its queued notifications are delivered while the desktop is still
    // installed. The members go afterwards, the viewer first and the desktop last.
    ~SXPictureViewerTest() override {
        viewer->closeWindow();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        platform::WindowSystem::install(nullptr);
    }

    /// A picture of one color.
    void paint(const std::string& name, platform::Color color) {
        std::filesystem::create_directories(std::filesystem::path(product.folder / name).parent_path());
        const auto surface = platform::Surface::create(40, 30, false);
        surface->clear(color);
        cairo_surface_write_to_png(surface->handle(), (product.folder / name).c_str());
    }

    TwoMonitors desktop;
    ZKPoolScope pool;
    SampleProductFolder product;
    const ZKRef<SXPictureViewer> viewer = ZKNew<SXPictureViewer>();
};

TEST_F(SXPictureViewerTest, ShowsPicturesUntilTheUserHasSeenEnough) {
    paint("Slides/1 Hello.png", 0xFFFF0000);
    paint("Slides/2 More/a.png", 0xFF00FF00);
    paint("Slides/2 More/B.png", 0xFF0000FF);
    product.write("Slides/3 Notes.txt", "no picture");
    product.write("Slides/4 Damaged.png", "no picture either");
    product.write("Slides/Chapters.txt", "1 Hello.png\nB.png\nLost.png\n");
    viewer->openWindow();
    viewer->loadPicturesFromPath(product.pathOf("Slides"));
    viewer->showNextPicture();
    // The text file and the damaged picture are left out, while the subfolder's two pictures
    // count.
    ASSERT_EQ(viewer->getImages()->getCount(), 3);
    EXPECT_EQ(viewer->getCurrentIndex(), 0);

    std::vector<int32_t> pictures; // that are there when the next key is pressed
    // The index is noted when the queued step runs, just before its key has an effect. Key and
    // text are captured by value, because these parameters are gone by then.
    const auto press = [&](platform::Key key, const char16_t* text = u"") {
        desktop.later([&, key, text] {
            pictures.push_back(viewer->getCurrentIndex());
            desktop.pressKey(key, text);
        });
    };
    using platform::Key;
    for (const Key key : {Key::Left, Key::Right, Key::Right, Key::Right})
        press(key);
    for (const char16_t* digit : {u"1", u"2", u"3"})
        press(static_cast<Key>(digit[0]), digit);
    desktop.later(
        [&] { keepPicture(viewer->getWindow()->getRootView()->getPlatformWindow()->picture(), "SXPictureViewer"); });
    press(Key::Escape, u"\x1B");
    viewer->run();
    // Left stays at 0, Right goes to 1 and 2 and then stays. The digits pick lines of
    // Chapters.txt: 1 leads to 0, 2 to B.png at 2, and 3 names a lost picture, so 2 remains.
    EXPECT_THAT(pictures, testing::ElementsAre(0, 0, 1, 2, 2, 0, 2, 2));
    EXPECT_FALSE(viewer->isWindowVisible());
}

TEST_F(SXPictureViewerTest, CoversOneMonitor) {
    viewer->openWindow();
    viewer->showWindow();
    EXPECT_EQ(viewer->getWindow()->getFrame(), (ZKRect{0, 0, 1280, 720}));
}

} // namespace
