#include "ZKUserInterface/Application/ZKApplication.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

class ZKAlertPanelTest : public testing::Test, protected WindowFixture {
protected:
    int32_t ask(const char* message, const char* title = nullptr) {
        return application->runAlertPanel(title ? ZKString::createWithUTF8String(title) : nullptr,
                                          ZKString::createWithUTF8String(message), "Save"_zk, "Cancel"_zk,
                                          "Discard"_zk);
    }
    ZKWindow* getPanel() const { return ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>(); }

    const ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
};

TEST_F(ZKAlertPanelTest, AnswersWhichButtonWasPressed) {
    for (const auto& [title, answer] : {std::pair("Save", 0), {"Cancel", 1}, {"Discard", 2}}) {
        desktop.later([&] {
            EXPECT_TRUE(application->isShowingAlert());
            EXPECT_TRUE(application->isRunningModally());
            desktop.pressKey(platform::Key::Escape, u"\x1b"); // is no answer
            keepPicture(getPanel()->getRootView()->getPlatformWindow()->picture(), "alert");
            pressButton(desktop, title);
        });
        EXPECT_EQ(ask("\"Tide Arps\" has changes.", "Close"), answer);
        EXPECT_FALSE(application->isRunningModally());
        EXPECT_EQ(desktop.visibleWindows().size(), 1U);
    }
}

TEST_F(ZKAlertPanelTest, TakesTheReturnKeyForItsFirstButton) {
    desktop.later([&] { desktop.pressKey(platform::Key::Enter, u"\r"); });
    EXPECT_EQ(ask("Sure?"), 0);
}

TEST_F(ZKAlertPanelTest, CannotBeClosedWithoutAnAnswer) {
    desktop.later([&] {
        desktop.pressCloseButton(*getPanel()->getRootView()->getPlatformWindow());
        pressButton(desktop, "Discard");
    });
    EXPECT_EQ(ask("Sure?"), 2);
}

TEST_F(ZKAlertPanelTest, GrowsWithItsMessage) {
    float height = 0;
    desktop.later([&] {
        height = getPanel()->getContentSize().height;
        pressButton(desktop, "OK");
    });
    application->runAlertPanel(nullptr, "Short"_zk);
    desktop.later([&] {
        EXPECT_GT(getPanel()->getContentSize().height, height + 20);
        keepPicture(getPanel()->getRootView()->getPlatformWindow()->picture(), "alert-long");
        pressButton(desktop, "OK");
    });
    application->runAlertPanel(
        nullptr, "The sound files of this soundbank are not where they were. Phrases that need them stay silent until "
                 "they are found again.\nLook for \"Tide Arps\" on a disk that is not connected now, or install the "
                 "soundbank once more."_zk);
}

TEST_F(ZKAlertPanelTest, SaysThatItCannotBeShown) {
    window->close();
    platform::WindowSystem::install(nullptr);
    EXPECT_EQ(ask("Nobody sees this."), platform::WindowSystem::current() ? 0 : -1);
}

} // namespace
