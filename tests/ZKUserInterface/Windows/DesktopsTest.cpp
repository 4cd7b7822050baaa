#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "tests/Platform/UserInterface/TestDesktop.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

/// A window that looks different after it was clicked.
struct Scene {
    Scene() {
        window->initWithStyleMask(ZKWindow::DocumentStyle);
        window->addSubview(back);
        back->addSubview(button);
        button->onDraw = [] {
            ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
            context->setColor(ZKColor::blackColor());
            context->setFont(ZKFont::fontWithNameStyleHeight("Sans"_zk, ZKFont::Plain, 12));
            context->drawStringInRect("Bass"_zk, {0, 0, 60, 20}, ZKGraphicsContext::AlignCenter);
        };
        button->onClick = [this] {
            button->color = ZKColor::colorWithRGB(1, 1, 0);
            button->moveFrameBy(10, 0);
        };
        window->makeKeyAndOrderFront();
        window->setFrameOrigin({300, 200});
    }
    ~Scene() {
        window->close();
        window = nullptr;
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        pool->drain();
    }

    std::vector<platform::Color> getPicture() const {
        const platform::Surface& picture = window->getRootView()->getPlatformWindow()->picture();
        std::vector<platform::Color> pixels;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                pixels.push_back(picture.pixel(x, y));
        return pixels;
    }

    ZKPoolScope pool;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
    ZKRef<SampleView> back = SampleView::make({10, 10, 150, 80}, 0x4080FF);
    ZKRef<SampleView> button = SampleView::make({20, 30, 60, 20}, 0x00FF00);
};

TEST(Desktops, ShowTheSameAndTellTheSame) {
    std::vector<platform::Color> before, after;
    std::string log;
    {
        platform::MemoryWindowSystem desktop;
        platform::WindowSystem::install(&desktop);
        Scene scene;
        before = scene.getPicture();
        desktop.click({335, 245});
        after = scene.getPicture();
        log = scene.button->takeLog();
        keepPicture(scene.window->getRootView()->getPlatformWindow()->picture(), "scene");
    }
    TestDesktop server;
    ASSERT_TRUE(server.isOpen());
    platform::WindowSystem::install(server.system.get());
    {
        Scene scene;
        server.settle();
        EXPECT_TRUE(scene.getPicture() == before);
        server.run("xdotool", {"mousemove", "335", "245", "click", "1"});
        EXPECT_TRUE(scene.getPicture() == after);
        EXPECT_FALSE(before == after);
        EXPECT_EQ(scene.button->takeLog(), log);
    }
    platform::WindowSystem::install(nullptr);
}

} // namespace
