/*
 * Runs alert panels on a desktop held in memory and checks which button index comes back. Asking
 * does not return until the alert is answered, so a test first queues its key presses, clicks and
 * checks with desktop.later and asks afterwards; the queued steps then run in order while the
 * alert is up. The three buttons of the ask helper count 0, 1 and 2 from the first, and -1 means
 * that no alert could be shown. Where a step might leave the alert open, a later one presses
 * another button, so that the wrong answer fails the test.
 */
#include "Platform/UserInterface/memory/MemoryWindow.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"
#include "tests/ZKUserInterface/FindView.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

/// Asks when it is notified.
class Asker : public ZKObject {
public:
    void handleNotification(ZKNotification*) override { ask(); }
    // Set this before a notification can arrive, because calling an empty std::function throws.
    std::function<void()> ask;
};

class ZKAlertPanelTest : public testing::Test, protected WindowFixture {
protected:
    // Returns 0 for Save, 1 for Cancel and 2 for Discard. Without a title the panel gets a null
    // string, not an empty one.
    int32_t ask(const char* message, const char* title = nullptr) {
        return application->runAlertPanel(title ? ZKString::createWithUTF8String(title) : nullptr,
                                          ZKString::createWithUTF8String(message), "Save"_zk, "Cancel"_zk,
                                          "Discard"_zk);
    }
    // Counts on the alert coming before the fixture's own window in the list, so call it from a
    // step that runs while the alert is up.
    ZKWindow* getPanel() const { return ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>(); }

    const ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
};

TEST_F(ZKAlertPanelTest, AnswersWhichButtonWasPressed) {
    // The first pair fixes the element type, and the two braced ones after it are converted to
    // that.
    for (const auto& [title, answer] : {std::pair("Save", 0), {"Cancel", 1}, {"Discard", 2}}) {
        desktop.later([&] {
            EXPECT_TRUE(application->isShowingAlert());
            EXPECT_TRUE(application->isRunningModally());
            // If Escape pressed Cancel, the rounds for Save and Discard would return 1 instead of
            // 0 and 2.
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

TEST_F(ZKAlertPanelTest, IsNotAnsweredByTheKeyThatHasCalledItUpAndIsStillHeld) {
    desktop.later([&] {
        // The event goes straight to the window's handler so that it can carry isRepeat. The cast
        // is unchecked and holds because this desktop makes its windows in memory.
        auto* window = static_cast<platform::MemoryWindow*>(getPanel()->getRootView()->getPlatformWindow());
        window->handler().handleInput({.kind = platform::InputEvent::Kind::KeyDown,
                                       .key = platform::Key::Enter,
                                       .isRepeat = true,
                                       .text = u"\r"});
    });
    // A repeated Return that counted as an answer would have ended the alert with 0 before this
    // step.
    desktop.later([&] { pressButton(desktop, "Cancel"); });
    EXPECT_EQ(ask("Sure?"), 1);
}

TEST_F(ZKAlertPanelTest, TakesTheOKOfADeviceForItsFirstButton) {
    desktop.later([&] { application->sendAction(ZKAction::actionWithName("performOK"_zk)); });
    // Matters if the action is ignored: the alert then ends with 1, and the test fails instead of
    // waiting.
    desktop.later([&] { pressButton(desktop, "Cancel"); });
    EXPECT_EQ(ask("Sure?"), 0);
}

TEST_F(ZKAlertPanelTest, TakesTheCancelOfADeviceForTheButtonOfThatName) {
    // Sends the cancel action first and presses Skip as a fallback, so 2 means that the action
    // found no button titled Cancel. Needs exactly three titles, as get reads indices 0 to 2
    // unchecked.
    const auto answerWithDevice = [this](std::initializer_list<const char*> titles) {
        desktop.later([this] { application->sendAction(ZKAction::actionWithName("performCancel"_zk)); });
        desktop.later([this] { pressButton(desktop, "Skip"); });
        const auto get = [&](size_t index) { return ZKString::createWithCString(titles.begin()[index]); };
        const int32_t answer = application->runAlertPanel(nullptr, "Sure?"_zk, get(0), get(1), get(2));
        // A Skip step left in the queue would otherwise run during the next round and could answer
        // its alert.
        ZKEventLoop::getMainLoop().processWaiting(); // the other step may be left
        return answer;
    };
    EXPECT_EQ(answerWithDevice({"Save", "Cancel", "Skip"}), 1);
    EXPECT_EQ(answerWithDevice({"Cancel", "Replace", "Skip"}), 0);
    EXPECT_EQ(answerWithDevice({"Yes", "No", "Skip"}), 2) << "which of them it means, nobody knows";
}

TEST_F(ZKAlertPanelTest, ReachesEachButtonWithTheKeyboard) {
    using platform::Key;
    struct Press {
        Key key;
        const char16_t* text;
    };
    constexpr Press tab{Key::Tab, u"\t"}, enter{Key::Enter, u"\r"}, space{Key::Space, u" "}, left{Key::Left, u""},
        right{Key::Right, u""};
    // The keyboard starts at button 0. Tab and Right go one on, Left wraps from 0 to 2, and three
    // Tabs come round through 1 and 2 to 0. Enter after an arrow presses the button reached, not
    // the first one.
    const std::pair<std::vector<Press>, int32_t> cases[] = {
        {{space}, 0}, {{tab, space}, 1}, {{right, enter}, 1}, {{left, enter}, 2}, {{tab, tab, tab, enter}, 0},
    };
    for (const auto& [presses, answer] : cases) {
        // The queued step refers to the element inside cases, which is still there when ask runs
        // it after this loop has ended.
        for (const Press& press : presses)
            desktop.later([&] { desktop.pressKey(press.key, press.text); });
        EXPECT_EQ(ask("Sure?"), answer);
    }
}

TEST_F(ZKAlertPanelTest, TakesKeysAlsoAfterAnotherWindowWasClicked) {
    desktop.later([&] { desktop.click({310, 205}); });
    // Right goes from button 0 to 1 and Space presses it, so the answer 1 shows that both keys
    // reached the alert.
    desktop.later([&] { desktop.pressKey(platform::Key::Right); });
    desktop.later([&] { desktop.pressKey(platform::Key::Space, u" "); });
    EXPECT_EQ(ask("Sure?"), 1);
}

TEST_F(ZKAlertPanelTest, CannotBeClosedWithoutAnAnswer) {
    desktop.later([&] {
        // The alert has to survive this, or there would be no Discard button left for the next
        // call to press.
        desktop.pressCloseButton(*getPanel()->getRootView()->getPlatformWindow());
        pressButton(desktop, "Discard");
    });
    EXPECT_EQ(ask("Sure?"), 2);
}

TEST_F(ZKAlertPanelTest, MayFollowWhenWhatTheUserWasAskedIsDone) {
    const ZKRef<Asker> asker = ZKNew<Asker>();
    // Stays -1 if the second question is never asked, or if its alert cannot be shown.
    int32_t answer = -1;
    asker->ask = [&] {
        desktop.later([&] { pressButton(desktop, "Discard"); });
        answer = ask("That could not be saved.");
    };
    ZKNotificationCenter::getDefaultCenter()->addObserver(asker, "SampleFailureNotification"_zk);
    const ZKRef<SampleView> button = SampleView::make({0, 0, 20, 20});
    window->getRootView()->addSubview(button);
    // This can be called before the button is let go, so it waits until the view has logged the
    // release.
    button->onClick = [&] {
        if (button->log.find("up") == std::string::npos)
            return;
        desktop.later([&] { pressButton(desktop, "Save"); });
        EXPECT_EQ(ask("Save?"), 0);
        // Posted for idle time, so the second alert comes up after the first has been answered and
        // this handler is done, not inside it.
        ZKNotificationCenter::getDefaultCenter()->postNotification("SampleFailureNotification"_zk, application, nullptr,
                                                                   ZKPostWhenIdle);
    };
    const ZKPoint place = button->convertPointToScreen({5, 5});
    desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
    EXPECT_EQ(answer, 2);
}

TEST_F(ZKAlertPanelTest, GrowsWithItsMessage) {
    float height = 0;
    desktop.later([&] {
        height = getPanel()->getContentSize().height;
        pressButton(desktop, "OK");
    });
    application->runAlertPanel(nullptr, "Short"_zk);
    // By now the first alert has stored its height, and the long message has to add more than 20
    // to it.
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

TEST_F(ZKAlertPanelTest, FitsOnASmallScreenWithAnyMessage) {
    std::string takes;
    for (int number = 1; number <= 40; ++number)
        takes += "A recording that was not saved is in Track " + std::to_string(number) + ".wav.\n\n";
    desktop.later([&] {
        EXPECT_LT(getPanel()->getContentSize().height, 600);
        desktop.turnWheel({960, 500}, -100);
        keepPicture(getPanel()->getRootView()->getPlatformWindow()->picture(), "alert-scrolled");
        auto* text = findView<ZKTextView>(getPanel()->getRootView());
        ASSERT_TRUE(text);
        // The visible part is measured within the text: a text 1500 high seen through 400 has y at
        // 1100 once scrolled to its end, and the sum is its full height.
        const ZKRect seen = text->getVisibleRect();
        EXPECT_NEAR(seen.y + seen.height, text->getFrame().height, 1) << "its end can be read";
        pressButton(desktop, "OK");
    });
    application->runAlertPanel(nullptr, ZKString::createWithUTF8String(takes));
}

TEST_F(ZKAlertPanelTest, HasAMarginBesideLongTitles) {
    desktop.later([&] {
        const ZKRect first =
            findViewWithTitle<ZKButton>(getPanel()->getRootView(), "Change Whole Arrangement")->getFrame();
        const ZKRect last = findViewWithTitle<ZKButton>(getPanel()->getRootView(), "No")->getFrame();
        // The first title stands leftmost and No rightmost. In a panel 500 wide, No would have to
        // end before 490.
        EXPECT_GT(first.x, 10);
        EXPECT_LT(last.x + last.width, getPanel()->getContentSize().width - 10);
        pressButton(desktop, "No");
    });
    application->runAlertPanel(nullptr, "Now?"_zk, "Change Whole Arrangement"_zk, "Change between Locators"_zk,
                               "No"_zk);
}

TEST_F(ZKAlertPanelTest, SaysThatItCannotBeShown) {
    // The window is closed while its window system is still installed. DISPLAY goes before the
    // system is replaced by none, so that no real screen is found instead.
    window->close();
    unsetenv("DISPLAY"); // that of the developer
    platform::WindowSystem::install(nullptr);
    EXPECT_EQ(ask("Nobody sees this."), -1);
}

// The button is let go over the alert, or while nobody can tell where.
TEST_F(ZKAlertPanelTest, EndsWhatFollowsThePointer) {
    const ZKRef<ZKSlider> fader = ZKNew<ZKSlider>();
    fader->setFrame({0, 0, 200, 20});
    fader->setIsContinuous(true);
    window->addSubview(fader);
    const ZKRef<Asker> asker = ZKNew<Asker>();
    asker->ask = [&] { EXPECT_EQ(ask("Sure?"), 1); };
    // Queues the steps before the press, because the fader follows the pointer while they run.
    // With asksByTimer a step of its own asks the question; otherwise the fader's action has to
    // ask it during the drag. In both cases Cancel answers with 1.
    const auto hold = [&](bool asksByTimer) {
        desktop.later([&] { desktop.movePointer({420, 210}); });
        if (asksByTimer)
            desktop.later([&] { asker->ask(); });
        desktop.later([&] { pressButton(desktop, "Cancel"); });
        desktop.press({400, 210});
    };
    hold(true);
    const float value = fader->getFloatValue();
    desktop.movePointer({480, 210});
    EXPECT_EQ(fader->getFloatValue(), value) << "it sticks to the pointer";
    EXPECT_FALSE(window->getRootView()->getPlatformWindow()->holdsPointer());

    const ZKRef<SampleTarget> target = ZKNew<SampleTarget>();
    // Takes the question out before asking it. The fader is continuous and may send its action
    // again, which must not bring up a second alert.
    target->onChange = [&] {
        if (const auto question = std::exchange(asker->ask, nullptr))
            question();
    };
    // Connected after the first round, so that the fader's action could not ask anything there.
    fader->setResponder(target);
    fader->setActionName("change"_zk);
    hold(false);
    // Far enough to the left that a fader still following the pointer would drop to 0.
    desktop.movePointer({300, 210});
    EXPECT_GT(fader->getFloatValue(), 0) << "it sticks to the pointer";
}

} // namespace
