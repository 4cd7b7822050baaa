#include "ZKUserInterface/Views/ZKMenuBar.h"

#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKMenuView.h"
#include "tests/ZKUserInterface/Application/SampleResponders.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Looks around while it does what was chosen.
class Onlooker : public ZKResponder {
    ZK_OBJECT(Onlooker, ZKResponder)
public:
    void look(ZKAction*) { onLook(); }
    bool validateAction(ZKString*) override { return true; }

    std::function<void()> onLook;
};

ZK_DESCRIBE(Onlooker).method<&Onlooker::look>("look");

/// A document window of an application whose menu has "File" with "Open" and "Edit" with "Play".
class ZKMenuBarTest : public Test, protected WindowFixture {
protected:
    ZKMenuBarTest() {
        const ZKRef<ZKMenu> file = ZKNew<ZKMenu>();
        file->addItemWithResponder("Open ..."_zk, "open"_zk, "Command-o"_zk, panel);
        file->addSeparatorItem();
        file->addItemWithResponder("Quit"_zk, "quit"_zk, nullptr, panel);
        const ZKRef<ZKMenu> edit = ZKNew<ZKMenu>();
        edit->addItemWithResponder("Play"_zk, "play"_zk, "Space Bar"_zk, panel);
        application->getMainMenu()->addItemWithTitle("File"_zk, nullptr)->setSubmenu(file);
        application->getMainMenu()->addItemWithTitle("Edit"_zk, nullptr)->setSubmenu(edit);
        content->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
        documentWindow->initWithStyleMask(ZKWindow::DoubleBuffered | ZKWindow::Closable);
        documentWindow->setContentSize({200, 100});
        documentWindow->addSubview(content);
        documentWindow->show();
        documentWindow->setFrameOrigin({600, 300});
    }
    ~ZKMenuBarTest() override { documentWindow->close(); }

    platform::PixelPoint at(int x, int y) const { return {600 + x, 300 + y}; }

    const ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SamplePanel> panel = ZKNew<SamplePanel>();
    ZKRef<ZKWindow> documentWindow = ZKNew<ZKWindow>();
    ZKRef<SampleView> content = SampleView::make({0, 0, 200, 100}, 0x121614);
};

TEST_F(ZKMenuBarTest, StandsAboveTheContent) {
    const float height = documentWindow->getContentSize().height - 100;
    EXPECT_GT(height, 10);
    EXPECT_EQ(content->getFrame(), (ZKRect{0, height, 200, 100}));
    documentWindow->close();
    documentWindow->show();
    EXPECT_EQ(documentWindow->getContentSize().height, 100 + height);
    documentWindow->setContentSize({300, 150});
    EXPECT_EQ(content->getFrame(), (ZKRect{0, height, 300, 150 - height}));
}

TEST_F(ZKMenuBarTest, KeepsLongTitlesAwayFromTheArrowsOfSubmenus) {
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->addItemWithTitle("Definition of all notes"_zk, nullptr)->setSubmenu(ZKNew<ZKMenu>());
    desktop.later([&] {
        const platform::Surface& picture = desktop.visibleWindows().back()->picture();
        keepPicture(picture, "menu-with-submenu");
        const auto isEmpty = [&](int x) {
            for (int y = 2; y < picture.height() - 2; ++y)
                if (picture.pixel(x, y) != picture.pixel(2, 2))
                    return false;
            return true;
        };
        int x = picture.width() - 3;
        while (x > 0 && isEmpty(x))
            --x;
        while (x > 0 && !isEmpty(x)) // the arrow
            --x;
        const int end = x;
        while (x > 0 && isEmpty(x))
            --x;
        EXPECT_GT(x, 0);
        EXPECT_GE(end - x, 5);
        desktop.pressKey(platform::Key::Escape, u"\x1b");
    });
    menu->popUp({700, 500});
}

TEST_F(ZKMenuBarTest, GoesFromMenuToMenu) {
    desktop.later([&] { desktop.release(at(10, 5)); });
    desktop.later([&] {
        documentWindow->displayIfNeeded();
        keepPicture(documentWindow->getRootView()->getPlatformWindow()->picture(), "menu-bar");
        keepPicture(desktop.visibleWindows().back()->picture(), "menu-with-keys");
        desktop.movePointer(at(55, 5)); // to "Edit"
    });
    desktop.later([&] { desktop.movePointer(at(60, 30)); });
    desktop.later([&] { desktop.press(at(60, 30)); });
    desktop.later([&] { desktop.release(at(60, 30)); });
    desktop.press(at(10, 5));
    EXPECT_EQ(panel->playCount, 1);

    using platform::Key;
    for (const Key key : {Key::Left, Key::Down})
        desktop.later([&, key] { desktop.pressKey(key); });
    desktop.later([&] { desktop.pressKey(Key::Enter, u"\r"); });
    desktop.press(at(55, 5));
    EXPECT_EQ(panel->openCount, 1);
}

TEST_F(ZKMenuBarTest, OpensWithoutAMouse) {
    using platform::Key;
    for (const Key key : {Key::Right, Key::Down})
        desktop.later([&, key] { desktop.pressKey(key); });
    desktop.later([&] { desktop.pressKey(Key::Enter, u"\r"); });
    constexpr auto f10 = static_cast<Key>(static_cast<int>(Key::F1) + 9);
    desktop.pressKey(f10);
    EXPECT_EQ(panel->playCount, 1);
}

// Else "Save" would leave it out.
TEST_F(ZKMenuBarTest, TakesWhatWasTypedBeforeItOpens) {
    const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
    field->setFrame({10, 10, 100, 20});
    content->addSubview(field);
    field->makeKeyView();
    desktop.type(u"90");
    desktop.later([&] {
        EXPECT_FALSE(field->isEditing());
        EXPECT_EQ(field->getTitle()->getUTF8String(), "90");
        desktop.pressKey(platform::Key::Escape, u"\x1b");
    });
    desktop.pressKey(static_cast<platform::Key>(static_cast<int>(platform::Key::F1) + 9));
    EXPECT_FALSE(desktop.hasStepsLeft());
}

TEST_F(ZKMenuBarTest, ShowsNoOpenMenuWhileTheUserIsAskedSomething) {
    const auto getTitleColor = [&] {
        documentWindow->getRootView()->setNeedsDisplay();
        documentWindow->displayIfNeeded();
        return documentWindow->getRootView()->getPlatformWindow()->picture().pixel(50, 2);
    };
    const auto closedColor = getTitleColor();
    const ZKRef<Onlooker> onlooker = ZKNew<Onlooker>();
    int lookCount = 0;
    onlooker->onLook = [&] {
        EXPECT_EQ(getTitleColor(), closedColor);
        ++lookCount;
    };
    ZKMenu* edit = application->getMainMenu()->getItemAtIndex(1)->getSubmenu();
    edit->addItemWithResponder("Look"_zk, "look"_zk, nullptr, onlooker);
    desktop.later([&] {
        EXPECT_NE(getTitleColor(), closedColor);
        for (int index = 0; index <= 1; ++index)
            desktop.pressKey(platform::Key::Down);
        desktop.pressKey(platform::Key::Enter, u"\r");
    });
    desktop.press(at(50, 5));
    EXPECT_EQ(lookCount, 1);
}

TEST_F(ZKMenuBarTest, ShowsTwoLinesWithNothingBetweenThemAsOne) {
    const auto getHeight = [](int lineCount) {
        const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
        menu->addItemWithTitle("Show Editor"_zk, "show"_zk);
        for (int line = 0; line < lineCount; ++line)
            menu->addSeparatorItem();
        menu->addItemWithTitle("Close"_zk, "close"_zk);
        const ZKRef<ZKMenuView> view = ZKNew<ZKMenuView>();
        view->setMenu(menu, nullptr, ZKGraphicsContext::AlignLeft);
        view->setFrameSize(view->getContentSize());
        view->layoutItems();
        EXPECT_EQ(view->getItemIndexAtPoint({0, view->getContentSize().height - 5}), lineCount + 1) << "\"Close\"";
        return view->getContentSize().height;
    };
    EXPECT_GT(getHeight(1), getHeight(0));
    EXPECT_EQ(getHeight(2), getHeight(1));
}

TEST_F(ZKMenuBarTest, StaysInSightAtTheBottomOfTheScreen) {
    const platform::PixelRect area = desktop.workArea(at(0, 0));
    const int top = area.y + area.height - 40;
    documentWindow->setFrameOrigin({600, static_cast<float>(top)});
    desktop.later([&] { desktop.release({610, top + 5}); });
    desktop.later([&] {
        const platform::PixelRect menu = desktop.visibleWindows().back()->frame();
        EXPECT_GT(menu.height, 30);
        EXPECT_EQ(menu.y + menu.height, top) << "above the bar, where there is room";
        desktop.pressKey(platform::Key::Escape, u"\x1b");
    });
    desktop.press({610, top + 5});
}

TEST_F(ZKMenuBarTest, AnOpenMenuIsNotCoveredByAToolTip) {
    const size_t count = desktop.visibleWindows().size();
    documentWindow->getRootView()->showToolTip("Insert"_zk, ZKView::AtPointer, {0, 0, 10, 10});
    EXPECT_THAT(desktop.visibleWindows(), SizeIs(count + 1));
    desktop.later([&] {
        EXPECT_THAT(desktop.visibleWindows(), SizeIs(count + 1)) << "the menu alone";
        desktop.pressKey(platform::Key::Escape, u"\x1b");
    });
    application->getMainMenu()->popUp({610, 310});
}

/// Higher than the screen.
class LongMenuTest : public ZKMenuBarTest {
protected:
    LongMenuTest() {
        menu->setAutoenablesItems(false);
        for (int number = 1; number <= 200; ++number)
            menu->addItemWithTitle(ZKString::createWithFormat("Program %d", number), "choose"_zk);
    }
    std::string choose(platform::PixelPoint place, const ZKPopUpOptions& options = {}) {
        ZKMenuItem* item = menu->popUp({static_cast<float>(place.x), static_cast<float>(place.y)}, options);
        return item ? item->getTitle()->getUTF8String() : "nothing";
    }
    void clickLater(platform::PixelPoint place) {
        desktop.later([=, this] { desktop.press(place); });
        desktop.later([=, this] { desktop.release(place); });
    }

    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    const platform::PixelRect area = desktop.workArea({});
    const int bottom = area.y + area.height;
};

TEST_F(LongMenuTest, StaysOnTheScreen) {
    const platform::PixelPoint corner{area.x + area.width - 1, bottom - 1};
    for (const platform::PixelPoint place : {platform::PixelPoint{0, 0}, {700, 500}, {0, corner.y}, corner})
        for (const float titleHeight : {0.0f, 20.0f}) {
            desktop.later([&] {
                const platform::PixelRect frame = desktop.visibleWindows().back()->frame();
                EXPECT_EQ(frame.intersectedWith(area), frame) << place.x << ", " << place.y;
                EXPECT_GT(frame.height, area.height / 2);
                desktop.pressKey(platform::Key::Escape, u"\x1b");
            });
            choose(place, {.titleHeight = titleHeight});
        }
}

TEST_F(LongMenuTest, ShowsTheSelectedItemWhereItWasAskedFor) {
    clickLater({705, 505});
    EXPECT_EQ(choose({700, 500}, {.selectedIndex = 99}), "Program 100");
    desktop.later([&] { keepPicture(desktop.visibleWindows().back()->picture(), "menu-higher-than-the-screen"); });
    clickLater({705, bottom - 8});
    EXPECT_EQ(choose({700, 500}, {.selectedIndex = 199}), "Program 200");
}

TEST_F(LongMenuTest, GoesOnWithTheWheel) {
    desktop.later([&] { desktop.turnWheel({705, 500}, -100); });
    clickLater({705, bottom - 8});
    EXPECT_EQ(choose({700, 500}), "Program 200");
}

TEST_F(LongMenuTest, FollowsTheKeys) {
    desktop.later([&] { desktop.pressKey(platform::Key::Up); });
    clickLater({705, bottom - 8});
    EXPECT_EQ(choose({700, 500}), "Program 200");
}

TEST_F(LongMenuTest, GoesOnWhileThePointerRestsAtItsEdge) {
    const platform::PixelPoint edge{705, bottom - 8};
    clickLater(edge); // chooses nothing: there is an arrow
    int roundCount = 0;
    desktop.whenWaitedFor([&] {
        desktop.passTime(0.1);
        if (++roundCount == 300)
            clickLater(edge);
    });
    desktop.later([&] { desktop.movePointer({edge.x + 1, edge.y}); });
    EXPECT_EQ(choose({700, 500}), "Program 200");
    desktop.whenWaitedFor(nullptr);
}

TEST_F(ZKMenuBarTest, AnOpenMenuGoesWithItsWindow) {
    desktop.later([&] { desktop.release(at(10, 5)); });
    desktop.later([&] { documentWindow->close(); });
    desktop.press(at(10, 5)); // would wait for ever
    EXPECT_THAT(desktop.visibleWindows(), SizeIs(1));
    EXPECT_EQ(panel->openCount + panel->playCount, 0);
}

} // namespace
