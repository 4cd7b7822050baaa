/*
 * Plays a user who goes on clicking, typing and dragging while a progress panel is up. Steps are
 * queued with desktop.later() and run when the program next takes in events, which happens inside
 * calls such as setProgress() and setMessage(), or while a slider follows the pointer. So a step
 * has to be queued before the call that is to meet it, and hasStepsLeft() tells whether it was
 * reached. Many tests then check that a slider neither loses its drag nor goes on with one that
 * has ended.
 */
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"

#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

using platform::Key;

/// Plays a song until another one is used.
class PlayingApplication : public ZKApplication {
    ZK_OBJECT(PlayingApplication, ZKApplication)
public:
    bool keepsMainWindow(ZKWindow*) override { return true; }
    void afterEventProcessing() override {
        // The callback is taken out before it is called. It handles events itself, which can lead
        // back here, and must not start a second time.
        if (const auto end = std::exchange(onEnd, nullptr))
            end();
    }

    std::function<void()> onEnd; ///< of what it played
};

ZK_DESCRIBE(PlayingApplication);

// Runs its callback once, at the moment its window becomes key. In the test that is in the middle
// of the press that is meant for the slider.
class OtherSong : public ZKWindowController {
    ZK_OBJECT(OtherSong, ZKWindowController)
public:
    void windowDidBecomeKey() override {
        if (const auto use = std::exchange(onUse, nullptr))
            use();
    }

    std::function<void()> onUse;
};

ZK_DESCRIBE(OtherSong);

// Stands for a text field whose end of editing sets off work: the callback runs once, while the
// view gives up the keyboard.
class WrittenText : public SampleView {
    ZK_OBJECT(WrittenText, SampleView)
public:
    bool resignFirstResponder() override {
        if (const auto end = std::exchange(onEnd, nullptr))
            end();
        return true;
    }

    std::function<void()> onEnd;
};

ZK_DESCRIBE(WrittenText);

class ZKProgressPanelTest : public testing::Test, protected WindowFixture {
protected:
    // Closes the panel while the application and the window of the fixture still exist, also when
    // a test has failed halfway.
    ~ZKProgressPanelTest() override { panel->closeAndDetach(); }

    /// It is pressed at {315, 216}.
    ZKRef<ZKSlider> addSlider() {
        const ZKRef<ZKSlider> slider = ZKNew<ZKSlider>();
        slider->setFrame({10, 10, 112, 12});
        window->addSubview(slider);
        return slider;
    }
    // Goes in as one queued step, so that the release and the click after it come in together,
    // with no chance for the program to act between them.
    void letSliderGoAndClick() {
        desktop.movePointer({355, 216});
        desktop.release({355, 216});
        desktop.click({320, 260});
    }
    // Both steps are queued before the panel begins, so the release reaches the program during the
    // work and not through the slider. The click afterwards falls into the work too and is
    // dropped.
    void workWhileButtonIsLetGo() {
        desktop.later([this] { desktop.release({315, 216}); });
        desktop.later([this] { desktop.click({320, 260}); }); // which comes to nothing
        panel->begin();
        panel->setMessage("Detecting"_zk);
        panel->closeAndDetach();
    }
    // The same with an alert instead of the panel. The second step presses its button, without
    // which runAlertPanel() would not return.
    void askWhileButtonIsLetGo() {
        desktop.later([this] { desktop.release({315, 216}); });
        desktop.later([this] { pressButton(desktop, "OK"); });
        ZKApplication::getApplication()->runAlertPanel(nullptr, "Nothing was recorded."_zk);
    }
    // A slider that still believed it was held would follow this move and change its value.
    void expectNothingHeld(ZKSlider* slider) {
        EXPECT_FALSE(desktop.hasStepsLeft());
        const float value = slider->getFloatValue();
        desktop.movePointer({355, 216});
        EXPECT_EQ(slider->getFloatValue(), value);
    }
    const platform::Surface& getPicture() { return panel->getWindow()->getRootView()->getPlatformWindow()->picture(); }

    // The look comes first and the panel last, so the panel goes before the application and the
    // look goes after both.
    const ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<ZKProgressPanel> panel = ZKNew<ZKProgressPanel>();
};

TEST_F(ZKProgressPanelTest, ShowsHowFarItIs) {
    panel->setTitle("Import"_zk);
    panel->setMessage("Reading \"Tide Arps\""_zk);
    panel->begin();
    const platform::Color before = getPicture().pixel(100, 48);
    panel->setProgress(0.6f);
    // This pixel is reached by the bar at 0.6 but not at the start.
    EXPECT_NE(getPicture().pixel(100, 48), before);
    keepPicture(getPicture(), "progress");
    EXPECT_EQ(panel->getWindow()->getContentSize().height, 108);
    panel->setCancelable(false);
    // Without a way to cancel, the window is 108 - 72 = 36 lower.
    EXPECT_EQ(panel->getWindow()->getContentSize().height, 72);
}

TEST_F(ZKProgressPanelTest, ForgetsWhatTheUserDoesButForEscape) {
    const auto view = SampleView::make({0, 0, 200, 100});
    view->takesKeys = true;
    window->addSubview(view);
    window->makeFirstResponder(view);
    panel->begin();
    desktop.later([&] {
        desktop.click({320, 220});
        desktop.type(u"a");
    });
    // Takes in the queued click and key, which are dropped: neither reaches the view, and neither
    // cancels.
    panel->setProgress(0.1f);
    EXPECT_FALSE(desktop.hasStepsLeft());
    EXPECT_FALSE(panel->isCancelled());
    for (const bool isCancelable : {false, true}) {
        panel->setCancelable(isCancelable);
        desktop.later([&] { desktop.pressKey(Key::Escape, u"\x1B"); });
        panel->setProgress(0.2f);
        // Escape counts only while the panel can be cancelled. The case that can comes last, so
        // the panel is left cancelled for the check at the end.
        EXPECT_EQ(panel->isCancelled(), isCancelable);
    }
    panel->closeAndDetach();
    // Looked at only after the panel has closed, so it also shows that the input was dropped and
    // not kept for later.
    EXPECT_EQ(view->takeLog(), "");
    desktop.click({320, 220});
    EXPECT_NE(view->takeLog(), "");
    panel->begin();
    // A new run starts without the cancellation of the former one.
    EXPECT_FALSE(panel->isCancelled());
}

// The work may have begun by itself, as at the end of a recording.
TEST_F(ZKProgressPanelTest, LeavesAFaderInTheHandThatHoldsIt) {
    const ZKRef<ZKSlider> slider = addSlider();
    // In the second round the message takes in the queued move and release while the panel is
    // still up. In the first they come after it has closed, when the slider follows the pointer by
    // itself again. The value has to be the same.
    for (const bool isReleasedMeanwhile : {false, true}) {
        slider->setFloatValue(0);
        desktop.later([&] {
            panel->begin();
            if (isReleasedMeanwhile)
                panel->setMessage("Detecting"_zk);
            panel->closeAndDetach();
        });
        desktop.later([&] { desktop.movePointer({355, 216}); });
        desktop.later([&] { desktop.release({355, 216}); });
        // Returns only when the drag is over, so the queued steps, the work included, run inside
        // this call.
        desktop.press({315, 216});
        EXPECT_FALSE(desktop.hasStepsLeft());
        EXPECT_NEAR(slider->getFloatValue(), 0.38F, 0.01F);
        desktop.movePointer({325, 216});
        // The pointer is back near the start, but the value stays where the release left it.
        EXPECT_NEAR(slider->getFloatValue(), 0.38F, 0.01F) << "it was let go";
    }
}

// The button is up before the fader hears that it was pressed, or before it asks for more.
TEST_F(ZKProgressPanelTest, LeavesNoFaderInTheHandThatHasClickedItInAnotherSong) {
    const ZKRef<ZKSlider> slider = addSlider();
    // The fixture's application has to go before the player takes its place, as the alert is run
    // by whichever one getApplication() finds.
    application = nullptr;
    const auto player = ZKNew<PlayingApplication>();
    const auto playingSong = ZKNew<ZKWindow>();
    playingSong->initWithStyleMask(ZKWindow::DocumentStyle);
    const auto song = ZKNew<OtherSong>();
    window->setWindowController(song);
    for (const bool asks : {false, true})
        for (const bool isEndedLater : {false, true}) {
            // Copies what it needs, because the player may keep it and call it only after the
            // event has been handled.
            const auto end = [=, this] { asks ? askWhileButtonIsLetGo() : workWhileButtonIsLetGo(); };
            // The other window has to be key at the start of each round, or the press would not
            // make this one key and onUse would not run.
            playingSong->makeKeyAndOrderFront();
            song->onUse = [&] {
                // Either the work runs at once, before the slider hears of the press, or the
                // player runs it after an event, when the slider already waits for more.
                if (isEndedLater)
                    player->onEnd = end;
                else
                    end();
            };
            desktop.press({315, 216});
            expectNothingHeld(slider);
        }
    // The window belongs to the fixture and the controller to this test, so they are parted here.
    window->setWindowController(nullptr);
    playingSong->close();
}

TEST_F(ZKProgressPanelTest, LeavesNoFaderInTheHandWhoseClickHasEndedAText) {
    const ZKRef<ZKSlider> slider = addSlider();
    const auto text = ZKNew<WrittenText>();
    // The text gives up the keyboard because of the press itself, so its callback runs before the
    // slider can begin a drag.
    text->setResignsFirstResponderASAP(true);
    text->onEnd = [this] { workWhileButtonIsLetGo(); };
    window->addSubview(text);
    window->makeFirstResponder(text);
    desktop.press({315, 216});
    expectNothingHeld(slider);
}

TEST_F(ZKProgressPanelTest, ForgetsWhatIsClickedAfterAFaderWasLetGo) {
    const ZKRef<ZKSlider> slider = addSlider();
    const auto view = SampleView::make({0, 40, 200, 60});
    window->addSubview(view);
    desktop.later([&] {
        panel->begin();
        panel->closeAndDetach();
    });
    desktop.later([this] { letSliderGoAndClick(); });
    desktop.press({315, 216});
    EXPECT_NEAR(slider->getFloatValue(), 0.38F, 0.01F);
    // The click came in together with the release but belongs to the time of the work, so the view
    // does not get it. The next one, below, is an ordinary click again.
    EXPECT_EQ(view->takeLog(), "");
    desktop.click({320, 260});
    EXPECT_NE(view->takeLog(), "");
}

TEST_F(ZKProgressPanelTest, EndsADragWhoseWindowIsClosedMeanwhile) {
    const ZKRef<ZKSlider> slider = addSlider();
    const auto view = SampleView::make({0, 40, 200, 60});
    window->addSubview(view);
    desktop.later([&] {
        panel->begin();
        // Closes the window in whose slider the drag goes on. The message after it takes in events
        // while that window is gone.
        window->close();
        panel->setMessage("Closing"_zk);
        panel->closeAndDetach();
    });
    desktop.later([this] { letSliderGoAndClick(); });
    desktop.press({315, 216});
    EXPECT_FALSE(desktop.hasStepsLeft());
    window->makeKeyAndOrderFront();
    desktop.movePointer({330, 260});
    EXPECT_EQ(view->takeLog(), "");
    // The drag ended with the window, so neither the queued move nor the one after the window is
    // back has changed the value.
    EXPECT_EQ(slider->getFloatValue(), 0);
}

TEST_F(ZKProgressPanelTest, GivesTheKeyboardBackToTheWindowThatHadIt) {
    const auto newest = ZKNew<ZKWindow>();
    newest->initWithStyleMask(ZKWindow::DocumentStyle);
    newest->makeKeyAndOrderFront(); // to which the desktop would give it
    // Gives the keyboard to the older window while the newest stays in front, so that the order of
    // the windows alone would lead to the wrong one.
    window->getRootView()->getPlatformWindow()->takeKeyboard();
    panel->begin();
    panel->closeAndDetach();
    EXPECT_TRUE(window->isActive());
    newest->close();
}

TEST_F(ZKProgressPanelTest, LeavesTheOtherWindowsAsTheyAre) {
    const auto view = SampleView::make({0, 0, 200, 100});
    view->takesKeys = true;
    window->addSubview(view);
    window->makeFirstResponder(view);
    panel->begin();
    platform::Window* song = window->getRootView()->getPlatformWindow();
    desktop.later([&] { desktop.pressCloseButton(*song); });
    desktop.later([&] {
        song->takeKeyboard(); // by its frame, which belongs to the desktop
        desktop.type(u"a");
    });
    panel->setProgress(0.1f);
    panel->setProgress(0.2f);
    // By the second call both steps have been run, and the window has neither closed nor passed on
    // the key.
    EXPECT_FALSE(desktop.hasStepsLeft());
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(view->takeLog(), "");
    panel->closeAndDetach();
    desktop.pressCloseButton(*song);
    EXPECT_FALSE(window->isVisible());
}

TEST_F(ZKProgressPanelTest, LetsTheUserScrollMeanwhile) {
    const auto scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({0, 0, 200, 100});
    scrollView->setHasVerticalScroller(true);
    scrollView->setDocumentView(SampleView::make({0, 0, 150, 1000}));
    window->addSubview(scrollView);
    panel->begin();
    desktop.later([&] { desktop.turnWheel({320, 220}, -3); });
    panel->setProgress(0.1f);
    // Turning the wheel is let through although clicks and keys are not.
    EXPECT_GT(scrollView->getClipView()->getScrollPosition().y, 0);
}

TEST_F(ZKProgressPanelTest, StaysForAWhile) {
    panel->begin();
    EXPECT_TRUE(application->isRunningModally());
    panel->endAfterDelay(1.5);
    // Only the panel stays for the delay. The application is free again at once.
    EXPECT_FALSE(application->isRunningModally());
    desktop.passTime(1);
    panel->begin(); // which the end of the former run does not close
    // Makes 2 seconds since the first end was set, more than its 1.5. The panel is still there
    // because the second begin() called that end off.
    desktop.passTime(1);
    ZKEventLoop::getMainLoop().processWaiting();
    EXPECT_TRUE(panel->isVisible());
    panel->endAfterDelay(1.5);
    desktop.passTime(2);
    ZKEventLoop::getMainLoop().processWaiting();
    EXPECT_FALSE(panel->isVisible());
    // Closing a panel that is gone already does no harm and leaves the modal state ended.
    panel->closeAndDetach();
    EXPECT_FALSE(application->isRunningModally());
}

// Whoever has many sounds opened does something else meanwhile.
TEST_F(ZKProgressPanelTest, StaysBehindAnotherProgramWhenTheNextWorkBegins) {
    const auto isInFront = [this] {
        // The list runs from back to front, so its last window is the one in front.
        return desktop.visibleWindows().back() == panel->getWindow()->getRootView()->getPlatformWindow();
    };
    panel->begin();
    panel->endAfterDelay(1.5);
    window->makeKeyAndOrderFront();
    desktop.goToAnotherProgram();
    panel->begin();
    // The panel was still shown from the run before, and beginning again does not raise it over
    // the other program.
    EXPECT_FALSE(isInFront());
    panel->endAfterDelay(1.5);
    // Brings this program to the front again, after which the panel may come forward as usual.
    window->makeKeyAndOrderFront();
    panel->begin();
    EXPECT_TRUE(isInFront());
}

TEST_F(ZKProgressPanelTest, StaysUntilTheWorkHasEnded) {
    panel->begin();
    for (const bool isCancelable : {false, true}) {
        panel->setCancelable(isCancelable);
        desktop.pressCloseButton(*panel->getWindow()->getRootView()->getPlatformWindow());
        EXPECT_TRUE(panel->isVisible());
        // During the work the close button asks to cancel, if that is allowed, and does not close
        // the panel itself.
        EXPECT_EQ(panel->isCancelled(), isCancelable);
    }
    panel->endAfterDelay(1.5);
    desktop.pressCloseButton(*panel->getWindow()->getRootView()->getPlatformWindow());
    // Once the work has ended, the button closes the panel at once, with no time of the delay
    // passed.
    EXPECT_FALSE(panel->isVisible());
}

} // namespace
