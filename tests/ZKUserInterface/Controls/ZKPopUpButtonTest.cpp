/*
 * Operates pop-up and pull-down buttons with a simulated pointer and keyboard and checks their
 * title, their value and the actions logged by the target. A press that opens a menu returns only
 * when the menu is done, so what happens in the menu is queued with desktop.later before the
 * press. The pull-down tests build on the same fixture and add a button whose menu holds commands
 * instead of values.
 */
#include "ZKUserInterface/Controls/ZKPopUpButton.h"

#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

class ZKPopUpButtonTest : public Test, protected ControlFixture {
protected:
    ZKRef<ZKPopUpButton> addPopUpButton() {
        const auto button = add<ZKPopUpButton>({10, 10, 100, 18});
        for (ZKString* title : {"Melodic"_zk, "Percussive"_zk, "Polyphonic"_zk})
            button->addItemWithTitle(title);
        return button;
    }
    // The menu is taken to be the last visible window. With just one window there is no menu, and
    // the frame is empty.
    platform::PixelRect getMenuFrame() {
        const std::vector<platform::Window*> windows = desktop.visibleWindows();
        return windows.size() > 1 ? windows.back()->frame() : platform::PixelRect{};
    }
};

TEST_F(ZKPopUpButtonTest, ShowsTheChosenItemAndSendsItsActionOnce) {
    const auto button = addPopUpButton();
    EXPECT_EQ(button->getIntValue(), -1);
    button->setIntValue(1);
    EXPECT_EQ(button->getTitle()->getUTF8String(), "Percussive");

    const auto choose = [&](int row) { // with one gesture
        desktop.later([=, this] {
            const platform::PixelRect menu = getMenuFrame();
            const int rowHeight = menu.height / 3;
            EXPECT_EQ(menu.x, 310);
            // Aims at the middle of a row: in a menu 54 high a row has 18, so row 2 is met at 2 *
            // 18 + 9 = 45 below the top.
            desktop.movePointer({menu.x + 5, menu.y + row * rowHeight + rowHeight / 2});
        });
        desktop.later([=, this] {
            desktop.passTime(0.5); // or it were a click that opens the menu
            desktop.release(desktop.pointerPosition());
        });
        desktop.press({320, 220});
    };
    choose(2);
    EXPECT_EQ(button->getIntValue(), 2);
    EXPECT_EQ(button->getTitle()->getUTF8String(), "Polyphonic");
    // Drops what precedes the phase. The rest must be exactly one entry's end, so an action sent
    // twice would fail here.
    EXPECT_EQ(target->takeLog().substr(2), "0 "); // phase 0
    choose(2);
    EXPECT_EQ(target->takeLog(), "");
}

TEST_F(ZKPopUpButtonTest, IsChosenFromWithTheKeyboard) {
    const auto button = addPopUpButton();
    button->setIntValue(0);
    window->makeFirstResponder(button);
    desktop.later([&] { desktop.pressKey(platform::Key::Down); });
    desktop.later([&] { desktop.pressKey(platform::Key::Enter, u"\r"); });
    // This key opens the menu at item 0, then the queued Down moves to item 1 and Enter chooses
    // it.
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(button->getIntValue(), 1);
    button->setIsEnabled(false);
    desktop.pressKey(platform::Key::Down);
    desktop.click({320, 220});
    EXPECT_EQ(button->getIntValue(), 1);
}

TEST_F(ZKPopUpButtonTest, FollowsItsItemsAndValues) {
    const auto button = addPopUpButton();
    const auto getState = [&] {
        return button->getTitle()->getUTF8String() + " " + std::to_string(button->getIntValue());
    };
    // An index beyond the three items is kept as the value, but there is no title to show for it.
    button->setIntValue(5);
    EXPECT_EQ(getState(), " 5");
    button->setObjectValue("Polyphonic"_zk);
    EXPECT_EQ(getState(), "Polyphonic 2");
    button->insertItemWithTitle("Drums"_zk, 0);
    EXPECT_EQ(button->getItemTitleAtIndex(3)->getUTF8String(), "Drums");
    // The items were Melodic, Percussive, Polyphonic, Drums. Without the first, index 2 means
    // Drums and no longer Polyphonic.
    button->removeItemAtIndex(0);
    EXPECT_EQ(getState(), "Drums 2"); // the index stays
    button->setStringValue("Nothing"_zk);
    EXPECT_EQ(getState(), "Nothing -1");
    // A number is taken as an index, whereas a string is looked up among the titles.
    button->setObjectValue(ZKNumber::createWithInt(0));
    EXPECT_EQ(getState(), "Percussive 0");
}

// -- Pull-down buttons

class ZKPullDownButtonTest : public ZKPopUpButtonTest {
protected:
    ZKPullDownButtonTest() {
        button->setTitle("File"_zk);
        menu->addItemWithResponder("Save"_zk, "change"_zk, nullptr, target);
        button->setMenu(menu);
    }

    // Initialised before the constructor's body runs, which needs both the button and the menu.
    ZKRef<ZKPullDownButton> button = add<ZKPullDownButton>({10, 10, 150, 18});
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
};

TEST_F(ZKPullDownButtonTest, OpensItsCommandsBelowItself) {
    // The current button is known only while the command is carried out; after the press it is
    // null again.
    target->onChange = [&] { EXPECT_EQ(ZKPullDownButton::getCurrentPullDownButton(), button); };
    desktop.later([&] {
        EXPECT_EQ(getMenuFrame().x, 310);
        // The button ends at 200 + 10 + 18 = 228, and the menu overlaps it by one pixel.
        EXPECT_EQ(getMenuFrame().y, 227);
        EXPECT_EQ(getMenuFrame().width, 150);
        desktop.movePointer({320, 232});
    });
    desktop.later([&] { desktop.release({320, 232}); });
    desktop.press({320, 220});
    EXPECT_EQ(target->takeLog(), "0:0 ");
    EXPECT_EQ(button->getTitle()->getUTF8String(), "File");
    EXPECT_FALSE(ZKPullDownButton::getCurrentPullDownButton());
}

TEST_F(ZKPullDownButtonTest, MayActAtOnceWhenItIsClickedQuickly) {
    button->setValueForKey(ZKNumber::createWithBool(true), "sendsActionOnClick"_zk);
    button->setIntValue(3);
    desktop.later([&] { desktop.release({320, 220}); });
    desktop.press({320, 220});
    EXPECT_EQ(target->takeLog(), "300:0 ");

    // Noted while the menu is open, since Escape has closed it by the time the press returns.
    bool wasOpen = false;
    desktop.later([&] { desktop.passTime(0.6); });
    desktop.later([&] {
        wasOpen = menu->isOpen();
        desktop.pressKey(platform::Key::Escape, u"\x1b");
    });
    desktop.press({320, 220});
    EXPECT_TRUE(wasOpen);
    EXPECT_EQ(target->takeLog(), "");
}

TEST_F(ZKPullDownButtonTest, MayBeRemovedByWhatIsChosen) {
    // Both the superview and the test let go of the button while its own press is still being
    // handled, so the button must get through the rest of that press.
    target->onChange = [&] {
        button->removeFromSuperview();
        button = nullptr;
    };
    desktop.later([&] { desktop.click({320, 232}); });
    desktop.press({320, 220});
    EXPECT_EQ(target->takeLog(), "0:0 ");
}

} // namespace
