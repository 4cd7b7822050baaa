/*
 * Drives a context menu on a simulated desktop and checks which menu windows appear and which
 * action reaches the panel. The right press that opens the menu does not return until the menu has
 * closed. Each test therefore queues its input and its checks with desktop.later first and calls
 * click() afterwards. The queued steps run in their order while the menu is open, and what stands
 * after click() sees the outcome.
 */
#include "ZKUserInterface/Application/ZKMenu.h"

#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/ZKUserInterface/Application/SampleResponders.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A view that has a menu: "Play", a line, and "More" with "Open" in it.
class ZKMenuTest : public Test, protected WindowFixture {
protected:
    ZKMenuTest() {
        more->addItemWithResponder("Open"_zk, "open"_zk, nullptr, panel)->setChecked(true);
        // No responder is given and nobody knows the action, so update() leaves this item grey.
        // Two tests below need such an item.
        more->addItemWithTitle("Nobody knows this"_zk, "unknown"_zk);
        menu->addItemWithResponder("Play"_zk, "play"_zk, nullptr, panel)->setTag(7);
        menu->addSeparatorItem();
        menu->addItemWithTitle("More"_zk, nullptr)->setSubmenu(more);
        view->setContextMenu(menu);
        window->addSubview(view);
    }

    // Level 0 is the menu and level 1 its submenu. Entry 0 of the visible windows is the fixture's
    // own window, hence the + 1: with two windows visible, level 1 fails 2 > 2 and gives null.
    platform::Window* getMenuWindow(size_t level = 0) {
        const std::vector<platform::Window*> windows = desktop.visibleWindows();
        return windows.size() > level + 1 ? windows[level + 1] : nullptr;
    }
    // Key and text are captured by value because the step runs after press() has returned.
    void press(platform::Key key, std::u16string text = {}) {
        desktop.later([=, this] { desktop.pressKey(key, text); });
    }
    // Sends the press without a release. A test that cares about the release queues it itself.
    void click() { desktop.press({310, 210}, platform::PointerButton::Right); }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SamplePanel> panel = ZKNew<SamplePanel>();
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    ZKRef<ZKMenu> more = ZKNew<ZKMenu>();
    ZKRef<SampleView> view = SampleView::make({0, 0, 200, 100});
};

TEST_F(ZKMenuTest, ShowsTheContextMenuUntilSomethingIsChosen) {
    desktop.later([&] { desktop.release({310, 210}, platform::PointerButton::Right); }); // does not close it
    desktop.later([&] {
        ASSERT_TRUE(getMenuWindow());
        EXPECT_EQ(getMenuWindow()->frame().x, 310);
        // This is 10 to the right of and 10 below the place of the press, which is on "Play".
        desktop.click({320, 220});
    });
    click();
    EXPECT_EQ(panel->playCount, 1);
    EXPECT_EQ(panel->tag, 7);
    // The fixture's window is the one left, so the menu has closed.
    EXPECT_EQ(desktop.visibleWindows().size(), 1U);
    EXPECT_EQ(view->takeLog(), "");
}

// The same small move and release is tried twice, and the time between them decides: at once it
// chooses nothing, after a rest it chooses "Play".
TEST_F(ZKMenuTest, TakesNoTremblingHandForAChoice) {
    const auto moveTo = [&](platform::PixelPoint place) { desktop.later([=, this] { desktop.movePointer(place); }); };
    // The pointer's position is read when the step runs, so the release happens where the queued
    // move before it has led.
    const auto release = [&] {
        desktop.later([&] { desktop.release(desktop.pointerPosition(), platform::PointerButton::Right); });
    };
    moveTo({312, 214});
    release();
    desktop.later([&] { EXPECT_TRUE(getMenuWindow()); });
    // A click far outside closes the menu without a choice, and click() below can return.
    desktop.later([&] { desktop.click({900, 900}); });
    click();
    EXPECT_EQ(panel->playCount, 0);

    moveTo({312, 214});
    desktop.later([&] { desktop.passTime(1); }); // he rests on it
    release();
    click();
    EXPECT_EQ(panel->playCount, 1);
}

TEST_F(ZKMenuTest, ChoosesByKeys) {
    using platform::Key;
    // The first Down reaches "Play", the second passes the line to "More", and the third has to
    // stay there, or Right would open no submenu.
    for (Key key : {Key::Down, Key::Down, Key::Down, Key::Right})
        press(key);
    desktop.later([&] {
        ASSERT_TRUE(getMenuWindow(1));
        keepPicture(getMenuWindow(0)->picture(), "menu");
        keepPicture(getMenuWindow(1)->picture(), "submenu");
    });
    press(Key::Enter, u"\r");
    click();
    EXPECT_EQ(panel->openCount, 1);

    // "Play" is highlighted when Escape comes, so the count of 0 shows that closing chooses
    // nothing.
    press(Key::Down);
    press(Key::Escape, u"\x1b");
    click();
    EXPECT_EQ(panel->playCount, 0);
}

TEST_F(ZKMenuTest, LeadsTheArrowKeysOnlyToWhatCanBeChosen) {
    using platform::Key;
    // The reference keeps the item alive between leaving one menu and entering the other.
    // Afterwards the menu reads: grey item, "Play", line, "More".
    const ZKRef<ZKMenuItem> grey = more->getLastItem();
    more->removeItem(grey);
    menu->insertItemAtIndex(grey, 0);
    // Gives the growth of playCount and not its total, so that the calls can be compared with 1
    // independently.
    const auto choose = [&](std::initializer_list<Key> keys) {
        for (const Key key : keys)
            press(key);
        press(Key::Enter, u"\r");
        const int formerCount = panel->playCount;
        click();
        return panel->playCount - formerCount;
    };
    EXPECT_EQ(choose({Key::Down}), 1);
    // Above "Play" there is just the grey item, so Up stays on "Play".
    EXPECT_EQ(choose({Key::Down, Key::Up}), 1);
    EXPECT_EQ(choose({Key::Up, Key::Up}), 1) << "past the line";
}

TEST_F(ZKMenuTest, KeepsASubmenuOpenOnTheWayToIt) {
    desktop.later([&] { desktop.movePointer({320, 240}); }); // over "More"
    desktop.later([&] {
        ASSERT_TRUE(getMenuWindow(1));
        const platform::PixelRect frame = getMenuWindow(1)->frame();
        // A point in the first row of the submenu, outside the parent's item that opened it.
        desktop.movePointer({frame.x + 20, frame.y + 5});
    });
    desktop.later([&] { desktop.movePointer({320, 220}); }); // back to "Play"
    desktop.later([&] {
        EXPECT_FALSE(getMenuWindow(1));
        desktop.click({900, 900}); // nothing
    });
    click();
    EXPECT_EQ(panel->playCount + panel->openCount, 0);
}

TEST_F(ZKMenuTest, ChoosesWhatIsClickedBesideAnOpenSubmenu) {
    desktop.later([&] { desktop.movePointer({320, 240}); }); // over "More"
    desktop.later([&] {
        ASSERT_TRUE(getMenuWindow(1));
        // No movement over "Play" comes before this click, so the submenu is still open when the
        // parent menu gets it.
        desktop.click({320, 220}); // "Play", in one jump
    });
    click();
    EXPECT_EQ(panel->playCount, 1);
}

TEST_F(ZKMenuTest, StaysOpenWhenTheTitleOfASubmenuIsClicked) {
    desktop.later([&] { desktop.click({320, 240}); }); // "More"
    desktop.later([&] {
        ASSERT_TRUE(getMenuWindow(1));
        const platform::PixelRect frame = getMenuWindow(1)->frame();
        desktop.click({frame.x + 20, frame.y + 5});
    });
    click();
    EXPECT_EQ(panel->openCount, 1);
}

// Compares the colours down the middle column of the menu for two names. A separator would draw
// its line through that column for "-" but not for "+", so equal columns mean that both are drawn
// as names.
TEST_F(ZKMenuTest, ShowsANameThatIsADashAsAName) {
    const auto getMiddle = [&](ZKString* name) {
        menu->getItemAtIndex(0)->setTitle(name);
        std::vector<platform::Color> pixels;
        desktop.later([&] {
            ASSERT_TRUE(getMenuWindow());
            const platform::Surface& picture = getMenuWindow()->picture();
            for (int y = 0; y < picture.height(); ++y)
                pixels.push_back(picture.pixel(picture.width() / 2, y));
            desktop.click({900, 900});
        });
        click();
        return pixels;
    };
    EXPECT_EQ(getMiddle("-"_zk), getMiddle("+"_zk)) << "no line goes through it";
}

TEST_F(ZKMenuTest, EnablesWhatSomebodyCanDo) {
    more->update();
    EXPECT_FALSE(more->getItemAtIndex(1)->isEnabled());
    EXPECT_FALSE(menu->getItemAtIndex(1)->isEnabled());
    EXPECT_TRUE(menu->getItemAtIndex(1)->isSeparatorItem());
    // An action name does not turn the line into an ordinary item.
    menu->getItemAtIndex(1)->setActionName("play"_zk);
    EXPECT_TRUE(menu->getItemAtIndex(1)->isSeparatorItem());
    // The search goes into submenus: "open" stands in the inner menu and is found from the outer
    // one.
    EXPECT_EQ(menu->getItemWithActionName("open"_zk), more->getItemAtIndex(0));
}

} // namespace
