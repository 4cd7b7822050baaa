/*
 * Checks where windows stand, which size they keep, which one is key or main, and how a modal
 * window holds off the others. The tests act as the user through the desktop and as the program
 * through the windows, then compare frames, flags and logs. The fixture's window is 200 x 100 at
 * {300, 200} on a screen of 1920 x 1200, and much of the arithmetic rests on that. Song tests keep
 * geometry in a settings file of their own, and TwoMonitors replaces the desktop while it lives.
 * What should happen during a modal run is queued before it starts.
 */
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Windows/ZKHostedEditor.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindowPlace.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SampleController : public ZKViewController {
public:
    bool windowShouldClose() override { return mayClose; }
    void windowDidBecomeMain() override { log += "main "; }
    void windowDidResignMain() override { log += "not main "; }
    void windowDidBecomeKey() override { log += "key "; }
    void windowDidResignKey() override { log += "not key "; }
    void windowWillClose() override { log += "closing "; }
    void windowDidClose() override { log += "closed "; }
    // Empties the log as well, so that each check sees just what came after the one before.
    std::string takeLog() { return std::exchange(log, {}); }

    std::string log;
    bool mayClose = true;
};

/// Gives its window a size once it is there, and perhaps a place.
class SamplePanelController : public ZKViewController {
public:
    void openWindow() override {
        openWindowWithStyleMask(styleMask);
        // The size is set only after the window was opened, so a place worked out for the size it
        // had at first would be off the middle.
        getWindow()->setContentSize({400, 300});
        // {0, 0} stands for no place, so a test can't ask for exactly that point.
        if (place != ZKPoint{})
            getWindow()->setFrameOrigin(place);
    }

    int32_t styleMask = ZKWindow::Panel;
    ZKPoint place;
};

// The window is neither shown nor placed yet; the caller does that.
ZKRef<ZKWindow> makeWindow(int32_t styleMask) {
    ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
    window->initWithStyleMask(styleMask);
    return window;
}

/// A small monitor, and a larger one to the right of it that stands lower.
class TwoMonitors : public platform::MemoryWindowSystem {
public:
    // From here on new windows belong to this desktop and no longer to the one of the fixture. A
    // test therefore makes it before its windows.
    explicit TwoMonitors(WindowFixture& fixture) : _fixture(fixture) { install(this); }
    // Order matters: queued notifications and the pool may hold the last references to windows of
    // this desktop. Both are emptied while it is still installed, and only then does the fixture's
    // desktop come back.
    ~TwoMonitors() override {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // they keep windows
        _fixture.pool->drain();
        install(&_fixture.desktop);
    }

    std::vector<platform::PixelRect> screens() const override { return monitors; }
    platform::PixelRect workArea(platform::PixelPoint point) const override {
        // A point on no monitor, such as {2000, 100} above the right one, gets the first monitor.
        // The list must not be empty, or front() has nothing to return.
        const auto monitor = std::ranges::find_if(monitors, [&](const auto& each) { return each.contains(point); });
        return monitor == monitors.end() ? monitors.front() : *monitor;
    }

    // The left one covers x 0 to 1280 and y 0 to 720, the right one x 1280 to 3200 and y 400 to
    // 1480. Tests change the list to plug monitors in and out.
    std::vector<platform::PixelRect> monitors{{0, 0, 1280, 720}, {1280, 400, 1920, 1080}};

private:
    WindowFixture& _fixture;
};

class ZKWindowTest : public Test, protected WindowFixture {
protected:
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
};

/// Songs share the place that the preferences keep.
class SongWindowTest : public ZKWindowTest {
protected:
    // The folder is a member and thus already there when this body runs. With a settings file in
    // it, no test finds the place that another one has saved.
    SongWindowTest() {
        ZKPreferences::setPreferencesFilePath(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "settings.xml")));
    }

    // Opens a song the way a document would. A place saved under the name "Song" wins over the 400
    // x 300 given here, and cascading moves the window off one that already stands there.
    static ZKRef<ZKWindow> openSong() {
        ZKRef<ZKWindow> song = ZKNew<ZKWindow>();
        song->initWithStyleMask(ZKWindow::DocumentStyle);
        song->setGeometryName("Song"_zk);
        song->setContentSize({400, 300});
        song->setCascadeWindows(true);
        song->show();
        return song;
    }

    TestFolder folder;
};

TEST_F(ZKWindowTest, KeepsItsContentWithinTheLimits) {
    // Only the width of 200 is below its limit and grows to 300; the height of 100 is above 50 and
    // stays.
    window->setMinContentSize({300, 50});
    EXPECT_EQ(window->getContentSize(), (ZKSize{300, 100}));
    // The maximum of 150 is below the minimum of 300 set before. The later call wins, and the root
    // view has to follow.
    window->setMaxContentSize({150, 500});
    EXPECT_EQ(window->getContentSize(), (ZKSize{150, 100}));
    EXPECT_EQ(window->getRootView()->getBounds(), (ZKRect{0, 0, 150, 100}));
}

TEST_F(ZKWindowTest, FollowsTheUsersHand) {
    const auto view = SampleView::make({10, 10, 180, 80});
    view->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    window->addSubview(view);
    platform::Window* platformWindow = window->getRootView()->getPlatformWindow();
    // The window grows by 60 and 20, and so does the view, from 180 x 80 to 240 x 100. It ends at
    // {250, 110}, so {249, 109} is its last pixel and shows that it was drawn in the new size.
    desktop.resizeByHand(*platformWindow, 260, 120);
    EXPECT_EQ(window->getContentSize(), (ZKSize{260, 120}));
    EXPECT_EQ(view->getFrame(), (ZKRect{10, 10, 240, 100}));
    EXPECT_EQ(pixel(249, 109), 0xFFFF0000);
    // Now the user pulls both edges, but only the height may follow: 130 is taken and 300 is not.
    window->setWidthSizable(false);
    desktop.resizeByHand(*platformWindow, 300, 130);
    EXPECT_EQ(window->getContentSize(), (ZKSize{260, 130}));
}

TEST_F(ZKWindowTest, StandsWhereItFits) {
    window->setContentSize({400, 300});
    // The window at {300, 200} would stick out of the area, so it moves to 500 - 400 - 1 = 99 and
    // 400 - 300 - 1 = 99, one pixel short of the edges.
    window->fitIntoArea({0, 0, 500, 400});
    EXPECT_EQ(window->getFrame(), (ZKRect{99, 99, 400, 300}));
    // In the middle of the whole screen: (1920 - 400) / 2 = 760 and (1200 - 300) / 2 = 450.
    window->center();
    EXPECT_EQ(window->getFrame(), (ZKRect{760, 450, 400, 300}));
    window->setFrameOrigin({-50, -50}); // the title bar stays on the screen
    EXPECT_EQ(window->getFrame(), (ZKRect{0, 24, 400, 300}));
}

TEST_F(ZKWindowTest, OpensOnTheMonitorOfTheEditorInAHost) {
    TwoMonitors monitors(*this);
    const ZKRef<ZKWindow> host = makeWindow(ZKWindow::DocumentStyle);
    host->setContentSize({800, 600});
    host->setFrameOrigin({1500, 500});
    const auto controller = ZKNew<ZKViewController>();
    ZKHostedEditor editor;
    ASSERT_TRUE(editor.open(controller, host->getRootView()->getPlatformWindow()->handle(), [] {}));
    // The panel is never told about the editor, yet it has to centre on the right monitor, where
    // the host is: 1280 + (1920 - 400) / 2 = 2040 and 400 + (1080 - 300) / 2 = 790.
    const ZKRef<ZKWindow> panel = makeWindow(ZKWindow::Panel | ZKWindow::Floating);
    panel->setContentSize({400, 300});
    panel->center();
    EXPECT_EQ(panel->getFrame(), (ZKRect{2040, 790, 400, 300}));
}

TEST_F(SongWindowTest, StandsWholeOnOneMonitorUnlessTheUserWantsItAcross) {
    TwoMonitors monitors(*this);
    constexpr ZKPoint across{1100, 100};
    auto song = openSong();
    song->setFrameOrigin(across);
    // From 1100 the song would reach 1500, across the edge at 1280. Showing it moves it to 1280 -
    // 400 - 1 = 879.
    song->show();
    EXPECT_EQ(song->getFrameOrigin(), (ZKPoint{879, 100}));
    // Moved after it was shown, which counts as the wish of the user: close() saves that place,
    // and the next song opens there although it lies across both monitors.
    song->setFrameOrigin(across); // by the user
    song->close();
    song = openSong();
    EXPECT_EQ(song->getFrameOrigin(), across);
    song->close();
}

TEST_F(SongWindowTest, HasItsTitleOnAMonitor) {
    TwoMonitors monitors(*this);
    const auto song = openSong();
    // Above the right monitor the content goes down to 400 + 24 = 424, which leaves room for the
    // title. Below the left one it goes up to 720 - 300 = 420. A place that fits is left alone.
    const std::pair<ZKPoint, ZKPoint> cases[] = {
        {{200, 100}, {200, 100}},
        {{2000, 100}, {2000, 424}}, // above the right monitor
        {{100, 1000}, {100, 420}},  // below the left one
    };
    for (const auto& [place, expected] : cases) {
        song->setFrameOrigin(place);
        EXPECT_EQ(song->getFrameOrigin(), expected) << place.x;
    }
    song->setFrameOrigin({2000, 700});
    // No size is set, so the panel is 200 x 100. In the middle of the right monitor that is 1280 +
    // (1920 - 200) / 2 = 2140 and 400 + (1080 - 100) / 2 = 890.
    const ZKRef<ZKWindow> panel = makeWindow(ZKWindow::Panel);
    panel->center();
    EXPECT_EQ(panel->getFrameOrigin(), (ZKPoint{2140, 890})) << "where the song is";
    song->close();
}

TEST_F(SongWindowTest, ComesBackToTheScreenWhenItsMonitorIsGone) {
    TwoMonitors monitors(*this);
    auto song = openSong();
    song->setFrameOrigin({2000, 700});
    song->close();
    // The saved place {2000, 700} now lies on no monitor. The intersection below equals the frame
    // only if the whole song is on the one that is left.
    monitors.monitors.pop_back();
    song = openSong();
    song->show(); // a document shows its windows once more
    EXPECT_EQ(ZKIntersectionRect(song->getFrame(), {0, 0, 1280, 720}), song->getFrame());
    song->close();
}

TEST_F(SongWindowTest, ComesIntoSightWhenItIsAskedForOnASmallerScreen) {
    TwoMonitors monitors(*this);
    const auto song = openSong();
    // At {700, 500} nothing of the song is on a screen of 640 x 480, so it comes to 640 - 400 - 1
    // = 239 and 480 - 300 - 1 = 179. At {300, 200} it reaches over the edges too, but a part is in
    // sight and it stays.
    for (const auto& [place, expected] :
         {std::pair<ZKPoint, ZKPoint>{{700, 500}, {239, 179}}, {{300, 200}, {300, 200}}}) {
        // The larger screen comes first, because {700, 500} has to be a valid place when it is
        // set. Then the screen shrinks, and asking for the window has to bring it back.
        monitors.monitors = {{0, 0, 1280, 1024}};
        song->setFrameOrigin(place);
        monitors.monitors = {{0, 0, 640, 480}};
        song->makeKeyAndOrderFront();
        EXPECT_EQ(song->getFrameOrigin(), expected) << place.x;
    }
    song->close();
}

TEST_F(SongWindowTest, DoNotWanderFromStartToStart) {
    // Each round stands for one start of the program with two songs. The second stands 22 to the
    // right and below the first. If that place were saved when it is closed last, the next start
    // would begin at {422, 322} and the songs would wander.
    for (int start = 0; start < 3; ++start) {
        const auto first = openSong();
        if (start == 0)
            first->setFrameOrigin({400, 300});
        first->saveGeometry();
        const auto second = openSong();
        EXPECT_EQ(first->getFrameOrigin(), (ZKPoint{400, 300})) << start;
        EXPECT_EQ(second->getFrameOrigin(), (ZKPoint{422, 322})) << start;
        first->close();
        second->close();
    }
    const auto song = openSong();
    // A real move, unlike the step of a cascade, is kept for the next song.
    song->setFrameOrigin({450, 300}); // by the user
    song->close();
    EXPECT_EQ(openSong()->getFrameOrigin(), (ZKPoint{450, 300}));
}

TEST_F(SongWindowTest, KeepTheirPlaceWhereTheNextOneHasNoRoomBelow) {
    const auto first = openSong();
    const ZKRect area = first->getMonitorWorkArea();
    // Leaves 5 pixels to the right edge. A step of 22 would take the second song 17 pixels beyond
    // it, so it has to go to the left instead.
    const ZKPoint place{ZKGetEndX(area) - first->getFrame().width - 5, 300};
    first->setFrameOrigin(place);
    first->saveGeometry();
    const auto second = openSong();
    EXPECT_LT(second->getFrameOrigin().x, place.x);
    first->close();
    second->close();
    // Though the second song was closed last, its way out to the left must not replace the place
    // of the first.
    EXPECT_EQ(openSong()->getFrameOrigin(), place);
}

TEST_F(ZKWindowTest, IsNotMovedWhileItFillsTheScreen) {
    platform::Window* platformWindow = window->getRootView()->getPlatformWindow();
    // While the window is maximized a new origin is ignored. The same call works again as soon as
    // it has its normal size back.
    desktop.maximizeByHand(*platformWindow, true);
    const ZKRect frame = window->getFrame();
    window->setFrameOrigin({300, 200});
    EXPECT_EQ(window->getFrame(), frame);
    desktop.maximizeByHand(*platformWindow, false);
    window->setFrameOrigin({300, 200});
    EXPECT_EQ(window->getFrameOrigin(), (ZKPoint{300, 200}));
}

TEST_F(ZKWindowTest, NewWindowsStandBelowTheOthers) {
    std::vector<ZKRef<ZKWindow>> windows;
    for (int i = 0; i < 3; ++i) {
        windows.push_back(ZKNew<ZKWindow>());
        windows.back()->initWithStyleMask(ZKWindow::DocumentStyle);
        // Each is asked to stand at {300, 200}, where the fixture's window is, and moves on by 22
        // until it finds a free place: 322, 344 and 366 across.
        windows.back()->setContentSize({200 + 50 * static_cast<float>(i), 100}); // one would hide the one before
        windows.back()->setFrameOrigin({300, 200});
        windows.back()->setCascadeWindows(true);
        windows.back()->show();
    }
    EXPECT_EQ(windows[0]->getFrameOrigin(), (ZKPoint{322, 222}));
    EXPECT_EQ(windows[2]->getFrameOrigin(), (ZKPoint{366, 266}));
    for (const ZKRef<ZKWindow>& other : windows)
        other->close();
}

TEST_F(SongWindowTest, ShowTheirTitlesAlsoWhereTheyAreNearlyAsWideAsTheScreen) {
    constexpr float titleHeight = 20;
    for (int start = 0; start < 2; ++start) {
        std::vector<ZKRef<ZKWindow>> songs;
        for (int count = 0; count < 8; ++count) {
            songs.push_back(openSong());
            // Only the very first song gets this place; the later ones start from what was saved.
            // It ends at 10 + 1890 = 1900, so one step of 22 to the right would already leave the
            // screen.
            if (start == 0 && count == 0)
                songs[0]->setContentRect({10, 44, 1890, 300});
            songs[count]->saveGeometry();
            // Compares with each song opened before, not just the last one, since a cascade that
            // starts over at the top could cover an older title.
            for (int other = 0; other < count; ++other)
                EXPECT_GE(std::abs(songs[count]->getFrameOrigin().y - songs[other]->getFrameOrigin().y), titleHeight)
                    << other << " and " << count;
        }
        // Holds on the second start as well, so none of the seven songs below has replaced the
        // saved place.
        EXPECT_EQ(songs[0]->getFrameOrigin(), (ZKPoint{10, 44})) << start;
        for (const ZKRef<ZKWindow>& song : songs)
            song->close();
    }
}

TEST_F(SongWindowTest, HaveTheirOwnSizeAgainAfterTheyWereClosedWhileOneFilledTheScreen) {
    constexpr ZKRect own{400, 300, 500, 350};
    const auto song = openSong();
    song->setContentRect(own);
    // Closing saves the geometry while the song fills the screen. What has to be saved is the size
    // from before, or the next song would open as large as the screen.
    desktop.maximizeByHand(*song->getRootView()->getPlatformWindow(), true);
    song->close();
    const auto next = openSong();
    EXPECT_EQ(next->getFrame(), own);
    next->close();
}

TEST_F(SongWindowTest, SongsAreSeenBesideTheHelpWhereOnlyOneFitsInARow) {
    window->setContentRect({0, 24, 1500, 900});
    std::vector<ZKRef<ZKWindow>> songs;
    // The help ends at 1500 and a gap of 10 follows, so a song of 400 reaches 1910 and no second
    // one fits beside it. The next ones stand 22 lower each, which leaves the titles in sight.
    for (const float y : {24, 46, 68}) {
        songs.push_back(openSong());
        songs.back()->setFrameOrigin({0, 24});
        ZKMoveWindowBeside(songs.back(), window);
        EXPECT_EQ(songs.back()->getFrameOrigin(), (ZKPoint{1510, y}));
    }
    for (const ZKRef<ZKWindow>& song : songs)
        song->close();
}

TEST_F(SongWindowTest, TheHelpEndsAboveABarThatFitsNowhereElse) {
    const auto openBar = [](ZKSize size) {
        ZKRef<ZKWindow> bar = makeWindow(ZKWindow::Panel | ZKWindow::Floating);
        bar->setContentSize(size);
        bar->makeKeyAndOrderFront();
        // Every bar starts over the help, which is 300 wide, so it has to be moved away.
        bar->setFrameOrigin({10, 686});
        return bar;
    };
    const auto tour = makeWindow(ZKWindow::DocumentStyle);
    tour->setGeometryName("Help"_zk);
    tour->makeKeyAndOrderFront();
    tour->setContentRect({0, 24, 300, 1150});
    // Beside the help it would reach 310 + 1700 = 2010, beyond the screen. Below, its height of
    // 600 would cost the help about half of its own, so the help is not cut.
    const ZKRef<ZKWindow> panel = openBar({1700, 600});
    ZKMoveWindowBeside(panel, tour);
    EXPECT_EQ(tour->getContentSize().height, 1150) << "little would be left of it";

    // This one fits on the right, from 310 to 1810, and only moves sideways: its y of 686 stays.
    const ZKRef<ZKWindow> bar = openBar({1500, 70});
    ZKMoveWindowBeside(bar, tour);
    EXPECT_EQ(bar->getFrameOrigin(), (ZKPoint{310, 686}));
    // This page stands right beside the tour. On its right the bar would reach 620 + 1500 = 2120,
    // and on its left is the tour, so just the bottom remains: 1200 - 70 - 1 = 1129.
    window->setContentRect({310, 24, 300, 1150}); // another page
    // The second round finds all in place already and must change nothing, neither the bar nor the
    // height of the page.
    for (int time = 0; time < 2; ++time) {
        ZKMoveWindowBeside(bar, window);
        EXPECT_EQ(bar->getFrame(), (ZKRect{310, 1129, 1500, 70})) << "and not on the tour";
        // Taken from the outer frame, as the gap of 10 is kept to the bar with all that the
        // desktop draws around it, not to its content.
        const float top = static_cast<float>(bar->getRootView()->getPlatformWindow()->outerFrame().y);
        EXPECT_EQ(ZKGetEndY(window->getFrame()), top - 10);
    }

    // As wide as the panel before, but only 70 high: now it pays to shorten the tour.
    const ZKRef<ZKWindow> longBar = openBar({1700, 70});
    ZKMoveWindowBeside(longBar, tour);
    EXPECT_LT(tour->getContentSize().height, 1150);
    // The shorter height is saved like any other, but must not count as chosen by the user, or the
    // tour would stay short.
    tour->saveGeometry();
    EXPECT_FALSE(ZKIsWindowPlacedByUser(tour)) << "it is as high again as soon as there is room";
    for (const ZKRef<ZKWindow>& other : {tour, panel, bar, longBar})
        other->close();
}

TEST_F(ZKWindowTest, NewPanelsComeUpInTheMiddle) {
    // Only a panel without a place of its own is centred. One that its controller has placed stays
    // there, and a document window opens at the top left, below its title of 24.
    const struct {
        int32_t styleMask;
        ZKPoint place;
        ZKPoint expected;
    } cases[] = {{ZKWindow::Panel, {}, {760, 450}},
                 {ZKWindow::Panel, {200, 100}, {200, 100}},
                 {ZKWindow::DocumentStyle, {}, {0, 24}}};
    for (const auto& [styleMask, place, expected] : cases) {
        const auto controller = ZKNew<SamplePanelController>();
        controller->styleMask = styleMask;
        controller->place = place;
        controller->showWindow();
        EXPECT_EQ(controller->getWindow()->getFrameOrigin(), expected) << styleMask;
        // Showing a window that is already open must leave it where it is. Centring belongs to the
        // first time only.
        controller->getWindow()->setFrameOrigin({0, 24}); // where the user wants it
        controller->showWindow();
        EXPECT_EQ(controller->getWindow()->getFrameOrigin(), (ZKPoint{0, 24}));
        controller->closeWindow();
    }
}

TEST_F(ZKWindowTest, OneIsKeyAndOneIsMain) {
    application->setKeyWindow(window);
    const auto controller = ZKNew<SampleController>();
    controller->openWindowWithStyleMask(ZKWindow::DocumentStyle);
    EXPECT_EQ(controller->takeLog(), "key main ");
    // A panel takes the keys but not the role of the main window, so the log has "not key " and no
    // "not main ".
    const ZKRef<ZKWindow> panel = makeWindow(ZKWindow::Panel | ZKWindow::Floating);
    panel->makeKeyAndOrderFront();
    EXPECT_EQ(controller->takeLog(), "not key ");
    EXPECT_EQ(application->getKeyWindow(), panel);
    EXPECT_EQ(application->getMainWindow(), controller->getWindow());
    desktop.click({310, 210}); // the first window lies behind
    panel->close();
    controller->closeWindow();
    // Only a part is compared, because the changes of key and main stand in the same log.
    EXPECT_THAT(controller->takeLog(), HasSubstr("closing "));
    EXPECT_FALSE(application->getWindows()->containsObject(controller->getWindow()));
}

TEST_F(ZKWindowTest, AsksItsControllerBeforeItsButtonClosesIt) {
    const auto controller = ZKNew<SampleController>();
    controller->openWindow();
    // With this the button closes the controller too, which then lets go of its window. That is
    // why getWindow() is null at the end.
    controller->getWindow()->setClosesWindowControllerWhenPerformingClose(true);
    platform::Window* platformWindow = controller->getWindow()->getRootView()->getPlatformWindow();
    controller->mayClose = false;
    desktop.pressCloseButton(*platformWindow);
    EXPECT_TRUE(controller->isWindowVisible());
    controller->mayClose = true;
    desktop.pressCloseButton(*platformWindow);
    EXPECT_FALSE(controller->getWindow());
}

TEST_F(ZKWindowTest, IsClosedByTheMenuWithoutAController) {
    application->showInfoPanel();
    const ZKRef<ZKWindow> info = application->getKeyWindow();
    // The item names an action but no target. Updating it has to find the key window as the one
    // that can close, even though no controller answers for it.
    const ZKRef<ZKMenuItem> item = application->getMainMenu()->addItemWithTitle("Close"_zk, "ZKCloseWindow"_zk);
    item->update();
    EXPECT_TRUE(item->isEnabled());
    item->performAction();
    EXPECT_FALSE(info->isVisible());
}

TEST_F(ZKWindowTest, OutlivesItsController) {
    auto controller = ZKNew<SampleController>();
    controller->openWindow();
    const ZKRef<ZKWindow> kept = controller->getWindow();
    // Closed before the controller goes. The pool is drained as well, since it may hold the last
    // reference to the controller, and only after that can the window have forgotten it.
    kept->close();
    controller = nullptr;
    pool->drain();
    EXPECT_EQ(kept->getWindowController(), nullptr);
    kept->makeKeyAndOrderFront();
    EXPECT_TRUE(kept->isVisible());
    kept->close();
}

TEST_F(ZKWindowTest, AModalWindowKeepsThePointerFromTheOthers) {
    const auto behind = SampleView::make({0, 0, 200, 100});
    window->addSubview(behind);
    const ZKRef<ZKWindow> dialog = makeWindow(ZKWindow::Closable);
    const auto button = SampleView::make({0, 0, 200, 100});
    dialog->addSubview(button);
    dialog->makeKeyAndOrderFront();
    dialog->setFrameOrigin({800, 200});
    button->onClick = [&] { application->stopModal(5); };
    // Both clicks wait until the modal run handles them. The first hits the window behind, which
    // gets nothing but a beep; the second hits the button, and its 5 ends the run.
    desktop.later([&] { desktop.click({310, 210}); });
    desktop.later([&] { desktop.click({810, 210}); });
    EXPECT_EQ(application->runModalForWindow(dialog), 5);
    EXPECT_EQ(behind->takeLog(), "");
    EXPECT_EQ(desktop.beepCount(), 1);
    dialog->close();
}

TEST_F(ZKWindowTest, GoesOnAfterAQuestionWithTheEventThatLedToIt) {
    const auto view = SampleView::make({0, 0, 200, 100});
    window->addSubview(view);
    const ZKRef<ZKWindow> dialog = makeWindow(ZKWindow::Closable);
    dialog->addSubview(SampleView::make({0, 0, 200, 100}));
    dialog->makeKeyAndOrderFront();
    dialog->setFrameOrigin({800, 200});
    int32_t type = ZKEvent::NoType;
    // Only the release asks the question. The modal run inside handles a pointer event of its own,
    // and after it the current event has to be the MouseUp again, not that movement.
    view->onClick = [&] {
        if (ZKEvent::getCurrentEventType() != ZKEvent::MouseUp)
            return;
        desktop.later([&] {
            desktop.movePointer({810, 210});
            application->stopModal(0);
        });
        application->runModalForWindow(dialog);
        type = ZKEvent::getCurrentEventType();
    };
    // Queued first, so that the button is let go while the press is still being handled.
    desktop.later([&] { desktop.release({310, 210}); });
    desktop.press({310, 210});
    EXPECT_EQ(type, ZKEvent::MouseUp);
    dialog->close();
}

TEST_F(ZKWindowTest, AModalWindowStaysInFront) {
    const auto behind = SampleView::make({0, 0, 200, 100});
    window->addSubview(behind);
    const ZKRef<ZKWindow> dialog = makeWindow(ZKWindow::Closable);
    const auto button = SampleView::make({0, 0, 200, 100});
    dialog->addSubview(button);
    dialog->makeKeyAndOrderFront();
    // The dialog covers {350, 230} to {550, 330} and the other window {300, 200} to {500, 300}.
    // {310, 210} is thus on the other one alone, and {360, 240} on both.
    dialog->setFrameOrigin({350, 230});
    button->onClick = [&] { application->stopModal(5); };
    // Many desktops raise a window before it gets the click. The helper does so too, and the
    // dialog has to come back to the front by itself.
    const auto clickAsOnADesktop = [&](platform::PixelPoint place) {
        desktop.windowAt(place)->bringToFront();
        desktop.click(place);
    };
    desktop.later([&] { clickAsOnADesktop({310, 210}); }); // where the other window is seen
    // Reaches the button only if the first click has not left the other window on top. Otherwise
    // nothing would stop the modal run.
    desktop.later([&] { clickAsOnADesktop({360, 240}); }); // where both are
    EXPECT_EQ(application->runModalForWindow(dialog), 5);
    EXPECT_EQ(behind->takeLog(), "");
    dialog->close();
}

TEST_F(ZKWindowTest, ShowsAToolTipOnceThePointerRests) {
    const auto view = SampleView::make({10, 10, 50, 50});
    view->setToolTip("Volume"_zk);
    window->addSubview(view);
    // Moving the clock on runs no timer yet, so the loop has to process what is due. Returns how
    // many windows are seen, a tool tip included.
    const auto pass = [&](double seconds) {
        desktop.passTime(seconds);
        ZKEventLoop::getMainLoop().processWaiting();
        return desktop.visibleWindows().size();
    };
    // Over the view, which covers {310, 210} to {360, 260}. After 0.3 seconds there is no tool tip
    // yet, after 0.6 it makes the second window.
    desktop.movePointer({320, 220});
    EXPECT_EQ(pass(0.3), 1U);
    EXPECT_EQ(pass(0.3), 2U);
    // Still on the window but outside the view, so the tool tip goes and none follows.
    desktop.movePointer({305, 205});
    EXPECT_EQ(pass(1), 1U);

    // Covers a part of the view but not the pointer. The menu is the second window here, so a tool
    // tip would make three.
    const ZKRef<ZKWindow> menu = makeWindow(ZKWindow::Menu);
    menu->setContentRect({320, 240, 50, 50});
    menu->makeKeyAndOrderFront();
    desktop.movePointer({320, 220});
    EXPECT_EQ(pass(1), 2U) << "nothing lies over the menu";
    menu->close();
}

TEST_F(ZKWindowTest, AModalWindowComesWithTheOthers) {
    const ZKRef<ZKWindow> dialog = makeWindow(ZKWindow::Closable);
    dialog->makeKeyAndOrderFront();
    platform::Window* platformDialog = dialog->getRootView()->getPlatformWindow();
    // The desktop raises the other window and gives it the keyboard without asking the
    // application. By the time the calls return, the dialog must have taken back both.
    desktop.later([&] { // as from a list of windows
        window->getRootView()->getPlatformWindow()->bringToFront();
        window->getRootView()->getPlatformWindow()->takeKeyboard();
        EXPECT_EQ(desktop.visibleWindows().back(), platformDialog);
        EXPECT_TRUE(platformDialog->hasKeyboard());
        EXPECT_TRUE(dialog->isKeyWindow());
        application->stopModal(1);
    });
    EXPECT_EQ(application->runModalForWindow(dialog), 1);
    dialog->close();
    // With the dialog gone, the keyboard goes to the window that wanted it before.
    EXPECT_TRUE(window->getRootView()->getPlatformWindow()->hasKeyboard());
}

/// Presses a key as soon as its window has lost the keyboard, before anybody can give it back.
class QuickTypist : public SampleView {
public:
    bool resignFirstResponder() override {
        if (desktop)
            desktop->pressKey(platform::Key::Enter, u"\r");
        return SampleView::resignFirstResponder();
    }
    // Null means that no key is pressed and the view acts like any other sample view.
    platform::MemoryWindowSystem* desktop = nullptr;
};

TEST_F(ZKWindowTest, KeepsTheAnswerToAModalWindowWhenAKeyReachesAnotherOne) {
    const ZKRef<ZKWindow> dialog = makeWindow(ZKWindow::Closable);
    const ZKRef<QuickTypist> typist = ZKNew<QuickTypist>();
    dialog->addSubview(typist);
    dialog->makeKeyAndOrderFront();
    // Without this the view would not be asked to resign when the dialog loses the keyboard, and
    // the key would never be pressed.
    dialog->makeFirstResponder(typist);
    desktop.later([&] {
        // Set just around the change of keyboard. The key then comes while the other window has
        // it, and closing the dialog later presses none.
        typist->desktop = &desktop;
        window->getRootView()->getPlatformWindow()->takeKeyboard();
        typist->desktop = nullptr;
        EXPECT_TRUE(dialog->isKeyWindow());
        EXPECT_TRUE(dialog->isActive());
        application->stopModal(1);
    });
    application->runModalForWindow(dialog);
    dialog->close();
}

TEST_F(ZKWindowTest, LeavesTheKeysToTheWindowThatWasUsedBefore) {
    // What is closed decides who follows. After a document the keys go to the window, though a
    // panel was used later; after a panel they go to that panel.
    const struct {
        int32_t styleMask;
        bool leavesThemToPanel;
    } cases[] = {{ZKWindow::DocumentStyle, false}, {ZKWindow::Panel, true}};
    for (const auto& [styleMask, leavesThemToPanel] : cases) {
        ZKRef<ZKWindow> others[3];
        for (const int index : {0, 1, 2}) {
            others[index] = ZKNew<ZKWindow>();
            others[index]->initWithStyleMask(index == 0 ? int32_t(ZKWindow::Panel) : styleMask);
        }
        window->makeKeyAndOrderFront();
        for (ZKWindow* other : others)
            other->makeKeyAndOrderFront();
        const auto use = [](ZKWindow* used) { used->getRootView()->getPlatformWindow()->takeKeyboard(); };
        // Being in front is not being used: this one must not get the keys when the last one is
        // closed, though it is of the same kind.
        others[1]->orderFront(); // and yet not used
        for (ZKWindow* used : {window.get(), others[0].get(), others[2].get()})
            use(used);
        others[2]->close();
        EXPECT_TRUE((leavesThemToPanel ? others[0] : window)->isActive()) << styleMask;
        others[1]->close();
        others[0]->close();
        EXPECT_TRUE(window->isKeyWindow());
    }
}

// Or the transport bar beside one song would play another one, which is not seen.
TEST_F(ZKWindowTest, WorksOnTheDocumentOfThePanelsWorkspace) {
    const ZKRef<ZKWindow> other = makeWindow(ZKWindow::DocumentStyle);
    const ZKRef<ZKWindow> panel = makeWindow(ZKWindow::Panel | ZKWindow::Floating);
    // Makes the other document the last one used, then goes to the panel, back, and to the panel
    // again. So the panel gets the keyboard anew, and the main window is chosen at that moment.
    const auto usePanel = [&] {
        other->makeKeyAndOrderFront();
        panel->makeKeyAndOrderFront();
        EXPECT_TRUE(other->isMainWindow()) << "it is opened for that one";
        panel->getRootView()->getPlatformWindow()->takeKeyboard();
        other->getRootView()->getPlatformWindow()->takeKeyboard();
        panel->getRootView()->getPlatformWindow()->takeKeyboard();
    };
    usePanel();
    EXPECT_TRUE(other->isMainWindow());
    // The panel stays behind with the fixture's window, which becomes main although the other
    // document was used later.
    desktop.moveToWorkspace(*other->getRootView()->getPlatformWindow(), 1);
    usePanel();
    EXPECT_TRUE(window->isMainWindow());
    // Now the panel is alone on its workspace. With no document beside it, the last one used is
    // main again.
    desktop.moveToWorkspace(*window->getRootView()->getPlatformWindow(), 1);
    usePanel();
    EXPECT_TRUE(other->isMainWindow()) << "where no document is seen beside it";
    panel->close();
    other->close();
}

// Space and Delete act on that one, though the keyboard stays where it is.
TEST_F(ZKWindowTest, WorksOnAnotherDocumentAsSoonAsThatIsSeenBesideThePanel) {
    const ZKRef<ZKWindow> other = makeWindow(ZKWindow::DocumentStyle);
    const ZKRef<ZKWindow> panel = makeWindow(ZKWindow::Panel);
    for (ZKWindow* opened : {other.get(), panel.get()})
        opened->makeKeyAndOrderFront();
    platform::Window* song = other->getRootView()->getPlatformWindow();
    // No window is clicked from here on. Minimizing, restoring and moving to a workspace have to
    // be enough to choose the main window anew.
    song->setMinimized(true);
    EXPECT_TRUE(window->isMainWindow());
    window->getRootView()->getPlatformWindow()->setMinimized(true);
    EXPECT_TRUE(other->isMainWindow()) << "the last one, where none is seen";
    window->getRootView()->getPlatformWindow()->setMinimized(false);
    EXPECT_TRUE(window->isMainWindow());
    // Both are seen again, and the song was used later, so it wins.
    song->setMinimized(false);
    EXPECT_TRUE(other->isMainWindow());
    desktop.moveToWorkspace(*song, 1);
    EXPECT_TRUE(window->isMainWindow());
    // The panel follows the song to its workspace, and so the song is main once more.
    desktop.moveToWorkspace(*panel->getRootView()->getPlatformWindow(), 1);
    EXPECT_TRUE(other->isMainWindow());
    panel->close();
    other->close();
}

// An export would go on with another song, and what a question changes would be undone in that one.
TEST_F(ZKWindowTest, KeepsTheDocumentOfAQuestionWhileThatWaits) {
    const ZKRef<ZKWindow> other = makeWindow(ZKWindow::DocumentStyle);
    const ZKRef<ZKWindow> bar = makeWindow(ZKWindow::Panel | ZKWindow::Floating);
    const ZKRef<ZKWindow> question = makeWindow(ZKWindow::Panel);
    for (ZKWindow* opened : {other.get(), window.get(), bar.get(), question.get()})
        opened->makeKeyAndOrderFront();
    // From here until the end of the activity the main window is fixed, even when it is minimized
    // and another document is in sight.
    application->beginModalActivity(question);
    window->getRootView()->getPlatformWindow()->setMinimized(true);
    EXPECT_TRUE(window->isMainWindow());
    question->close();
    // Only now is the choice made again: the bar has the keys, and the other document is the one
    // seen beside it.
    application->endModalActivity(question);
    EXPECT_TRUE(bar->isActive());
    EXPECT_TRUE(other->isMainWindow()) << "the one that is seen beside the bar";
    bar->close();
    other->close();
}

TEST_F(ZKWindowTest, LeavesTheKeysToAWindowOfTheSameWorkspace) {
    ZKRef<ZKWindow> others[2];
    for (ZKRef<ZKWindow>& other : others) {
        other = ZKNew<ZKWindow>();
        other->initWithStyleMask(ZKWindow::DocumentStyle);
        other->makeKeyAndOrderFront();
    }
    // The moved window was used later than the fixture's window. It must be passed over all the
    // same, or closing one window would take the user to another workspace.
    desktop.moveToWorkspace(*others[0]->getRootView()->getPlatformWindow(), 1);
    others[1]->close();
    EXPECT_TRUE(window->isActive());
    others[0]->close();
}

TEST_F(ZKWindowTest, LeavesTheKeysOfASongToAnotherSong) {
    const ZKRef<ZKDocument> songs[] = {ZKNew<ZKDocument>(), ZKNew<ZKDocument>()};
    const auto open = [](ZKDocument* document) {
        const ZKRef<SamplePanelController> controller = ZKNew<SamplePanelController>();
        controller->styleMask = ZKWindow::DocumentStyle;
        controller->setDocument(document);
        controller->openWindow();
        controller->getWindow()->makeKeyAndOrderFront();
        return controller;
    };
    const auto other = open(songs[0]);
    // Has no document. It was used right before the second song, so going by use alone would give
    // it the keys.
    const auto browser = open(nullptr); // as large as a song's window, and used after that
    const auto song = open(songs[1]);
    song->getWindow()->close();
    EXPECT_TRUE(other->getWindow()->isActive());
    EXPECT_TRUE(other->getWindow()->isMainWindow());
    browser->getWindow()->close();
    other->getWindow()->close();
}

// The transport bar has nothing to play in the file browser, which is seen beside it.
TEST_F(ZKWindowTest, WorksOnASongRatherThanOnTheBrowserBesideThePanel) {
    const ZKRef<ZKDocument> songs[] = {ZKNew<ZKDocument>(), ZKNew<ZKDocument>()};
    std::vector<ZKRef<SamplePanelController>> controllers;
    // The cast makes all three entries the same type, which the list needs to be deduced. The
    // order is song, browser, song, so the browser was used later than the first song.
    for (ZKDocument* document : {songs[0].get(), static_cast<ZKDocument*>(nullptr), songs[1].get()}) {
        controllers.push_back(ZKNew<SamplePanelController>());
        controllers.back()->styleMask = ZKWindow::DocumentStyle;
        controllers.back()->setDocument(document);
        controllers.back()->openWindow();
        controllers.back()->getWindow()->makeKeyAndOrderFront();
    }
    const ZKRef<ZKWindow> bar = makeWindow(ZKWindow::Panel | ZKWindow::Floating);
    bar->makeKeyAndOrderFront();
    // The browser is still seen, but the first song has a document and is chosen before it.
    controllers[2]->getWindow()->getRootView()->getPlatformWindow()->setMinimized(true);
    EXPECT_TRUE(controllers[0]->getWindow()->isMainWindow());
    // Only the browser is in sight now, and even then a minimized song is preferred to it: the one
    // used last.
    controllers[0]->getWindow()->getRootView()->getPlatformWindow()->setMinimized(true);
    EXPECT_TRUE(controllers[2]->getWindow()->isMainWindow()) << "the last one, where none is seen";
    bar->close();
    for (const auto& controller : controllers)
        controller->getWindow()->close();
}

TEST_F(ZKWindowTest, HasTheKeysAgainAsSoonAsAPanelAtWorkIsClosed) {
    const ZKRef<ZKWindow> panel = makeWindow(ZKWindow::Closable);
    panel->makeKeyAndOrderFront();
    application->beginModalActivity(panel);
    // The window gets no keys yet, as the activity still counts. They have to come when that ends,
    // although the panel is gone by then.
    panel->close(); // what it was for ends a little later
    application->endModalActivity(panel);
    EXPECT_TRUE(window->isKeyWindow());
}

TEST_F(ZKWindowTest, IsTheKeyWindowWhereWorkEndsOnAnotherWorkspace) {
    const ZKRef<ZKWindow> panel = makeWindow(ZKWindow::Panel);
    panel->makeKeyAndOrderFront();
    application->beginModalActivity(panel);
    desktop.moveToWorkspace(*window->getRootView()->getPlatformWindow(), 1);
    // The desktop gives this window the keyboard, but the panel is still modal, so it can't become
    // key. No further change of keyboard follows, so the end of the activity has to make up for
    // it.
    window->getRootView()->getPlatformWindow()->takeKeyboard();
    EXPECT_FALSE(window->isKeyWindow());
    application->endModalActivity(panel);
    panel->close();
    EXPECT_TRUE(window->isActive());
    EXPECT_TRUE(window->isKeyWindow());
}

TEST_F(ZKWindowTest, DrawsItselfOnceHoweverOftenItComesToTheFront) {
    const auto view = SampleView::make({0, 0, 200, 100});
    window->addSubview(view);
    window->makeKeyAndOrderFront();
    // Coming to the front twice and then displaying must add up to a single drawing.
    window->makeKeyAndOrderFront();
    window->displayIfNeeded();
    EXPECT_EQ(view->takeDrawCount(), 1U);
}

TEST_F(ZKWindowTest, DrawsItselfOnceInItsNewSize) {
    const auto view = SampleView::make({0, 0, 200, 100});
    view->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    window->addSubview(view);
    window->displayIfNeeded();
    // Drops what was drawn so far, so that the counts below belong to the new sizes alone.
    view->takeDrawCount();
    window->setContentSize({300, 150});
    window->displayIfNeeded();
    EXPECT_EQ(view->takeDrawCount(), 1U);
    // Here nobody calls displayIfNeeded(): a resize by the user has to draw by itself, and again
    // only once.
    desktop.resizeByHand(*window->getRootView()->getPlatformWindow(), 350, 180);
    EXPECT_EQ(view->takeDrawCount(), 1U);
}

} // namespace
