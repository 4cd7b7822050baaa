#include "Common/Application/Help/SXPictureViewer.h"

#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

class SXPictureViewerTest : public testing::Test {
protected:
    SXPictureViewerTest() { platform::WindowSystem::install(&desktop); }
    ~SXPictureViewerTest() override {
        viewer->closeWindow();
        platform::WindowSystem::install(nullptr);
    }

    /// A picture of one color.
    void paint(const std::string& name, platform::Color color) {
        std::filesystem::create_directories(std::filesystem::path(product.folder / name).parent_path());
        const auto surface = platform::Surface::create(40, 30, false);
        surface->clear(color);
        cairo_surface_write_to_png(surface->handle(), (product.folder / name).c_str());
    }

    ZKPoolScope pool;
    platform::MemoryWindowSystem desktop;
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
    viewer->showWindow();
    viewer->showNextPicture();
    ASSERT_EQ(viewer->getImages()->getCount(), 3);
    EXPECT_EQ(viewer->getCurrentIndex(), 0);

    const auto press = [&](platform::Key key) {
        desktop.pressKey(key);
        return viewer->getCurrentIndex();
    };
    const auto type = [&](const char16_t* digit) {
        desktop.type(digit);
        return viewer->getCurrentIndex();
    };
    using platform::Key;
    EXPECT_EQ(press(Key::Left), 0);
    EXPECT_EQ(press(Key::Right), 1);
    EXPECT_EQ(press(Key::Right), 2);
    EXPECT_EQ(press(Key::Right), 2);
    EXPECT_EQ(type(u"1"), 0);
    EXPECT_EQ(type(u"2"), 2);
    EXPECT_EQ(type(u"3"), 2);
    keepPicture(viewer->getWindow()->getRootView()->getPlatformWindow()->picture(), "SXPictureViewer");
    desktop.pressKey(Key::Escape);
    EXPECT_FALSE(viewer->isWindowVisible());
}

} // namespace
