/*
 * Drives a box of three tools with simulated presses, pointer moves and keys, and compares what it
 * sends to its responder as one string. Steps handed to desktop.later wait in a queue and run in
 * order while a press or popUp is still tracking the pointer; so they are queued before that call,
 * and the expectations after it see the finished result. The view lies at {300, 200} on the
 * desktop and its tools are 20 by 20, so that {305, 210}, {325, 210} and {345, 210} hit the first,
 * second and third.
 */
#include "ZKUserInterface/Controls/ZKToolBox.h"

#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKToolBoxView.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

/// Writes down the tools' actions.
class SampleToolUser : public ZKResponder {
public:
    void performAction(ZKAction* action) override { log += action->getName()->getUTF8String() + " "; }
    // Leaves the log empty, so that the next expectation sees just what came after this call.
    std::string takeLog() { return std::exchange(log, {}); }
    std::string log;
};

/// Three tools; the second one has two subtools.
class ZKToolBoxTest : public Test, protected WindowFixture {
protected:
    ZKToolBoxTest() {
        toolBox->setResponder(user);
        for (const char* name : {"select", "draw", "cut"})
            toolBox->addTool(makeImage(), nullptr, makeInfo(name));
        for (const char* name : {"pencil", "brush"})
            toolBox->getToolAtIndex(1)->addSubtool(makeImage(), nullptr, makeInfo(name));
        view->setFrame({0, 0, 60, 20});
        view->setToolBox(toolBox);
        window->addSubview(view);
    }
    static ZKImage* makeImage() { return ZKImage::createWithSize(10, 10); }
    static ZKDictionary* makeInfo(const char* name) {
        ZKRef<ZKDictionary> info = ZKNew<ZKDictionary>();
        info->setObjectForKey(ZKAction::actionWithName(ZKString::createWithUTF8String(name)), "action"_zk);
        // Lets the dictionary outlive the local reference, which ends with this method.
        return info.autorelease();
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleToolUser> user = ZKNew<SampleToolUser>();
    ZKRef<ZKToolBox> toolBox = ZKNew<ZKToolBox>();
    ZKRef<ZKToolBoxView> view = ZKNew<ZKToolBoxView>();
};

TEST_F(ZKToolBoxTest, AClickChoosesATool) {
    desktop.later([&] { desktop.release({345, 210}); });
    desktop.press({345, 210});
    EXPECT_EQ(user->takeLog(), "cut ");
    EXPECT_EQ(toolBox->getSelectedToolIndex(), 2);
    // A disabled tool swallows the click: no action is sent for it.
    toolBox->getToolAtIndex(0)->setEnabled(false);
    desktop.click({305, 210});
    EXPECT_EQ(user->takeLog(), "");
}

// The press selects the first tool at once, which is why its action stands in the log before the
// box opens. The button is then held for 0.2 seconds, and releasing it over a subtool chooses that
// one.
TEST_F(ZKToolBoxTest, ALongerOneOpensTheWholeBox) {
    desktop.later([&] { desktop.passTime(0.2); });
    desktop.later([&] { desktop.movePointer({325, 210}); }); // the second tool
    desktop.later([&] {
        // The window, the opened box and the column of subtools.
        ASSERT_EQ(desktop.visibleWindows().size(), 3U);
        const platform::PixelRect column = desktop.visibleWindows().back()->frame();
        // The second tool starts at 300 + 20 and ends at 200 + 20, and two subtools of 20 make the
        // height of 40. The second of them takes y from 240 to 260, so 245 lies in it.
        EXPECT_EQ(column, (platform::PixelRect{320, 220, 20, 40}));
        desktop.movePointer({325, 245}); // its second subtool
    });
    desktop.later([&] { desktop.release({325, 245}); });
    desktop.press({305, 210});
    EXPECT_EQ(user->takeLog(), "select ZKToolBoxWillOpen ZKToolBoxDidClose brush ");
    EXPECT_EQ(desktop.visibleWindows().size(), 1U);
}

TEST_F(ZKToolBoxTest, ShowsPointersWithoutTheirOutlines) {
    const ProductLook look;
    for (int32_t index = 0; index < 2; ++index) {
        ZKImage* pointer = toolBox->getToolAtIndex(index)->getImage();
        // Paints 5 by 5 black pixels and then 3 by 3 white ones inside them, which leaves a black
        // outline one pixel wide.
        for (int side = 0; side < 25; ++side)
            pointer->getSurface()->setPixel(side % 5, side / 5, 0xFF000000);
        for (int side = 0; side < 9; ++side)
            pointer->getSurface()->setPixel(1 + side % 3, 1 + side / 3, 0xFFFFFFFF);
    }
    view->setNeedsDisplay();
    // 9 and 29 are the same place in the first two cells, and 7 and 27 lie two pixels to its left.
    // The outline gives way to the colour of the cell, accent for the chosen tool and raised for
    // the other.
    EXPECT_EQ(colorAt(view, {9, 9}), skin::ground) << "the chosen tool";
    EXPECT_EQ(colorAt(view, {7, 9}), skin::accent);
    EXPECT_EQ(colorAt(view, {29, 9}), skin::ink);
    EXPECT_EQ(colorAt(view, {27, 9}), skin::raised);
    // 37 and 57 are both 17 pixels into their cells, near the lower right corner. The third tool
    // has no subtools, so its corner stays plain.
    EXPECT_EQ(colorAt(view, {37, 17}), skin::ink3) << "there are tools below this one";
    EXPECT_EQ(colorAt(view, {57, 17}), skin::raised);
}

TEST_F(ZKToolBoxTest, PartsTheSubtoolsFromWhatLiesBelowThem) {
    const ProductLook look;
    desktop.later([&] { desktop.passTime(0.2); });
    desktop.later([&] { desktop.movePointer({325, 210}); });
    desktop.later([&] {
        const platform::Surface& column = desktop.visibleWindows().back()->picture();
        keepPicture(column, "subtools");
        // The column is 20 by 40: these are its left and right borders halfway down and the middle
        // of its bottom row. The mask drops the alpha.
        for (const auto& [x, y] : {std::pair(0, 20), {19, 20}, {10, 39}})
            EXPECT_EQ(column.pixel(x, y) & 0xFFFFFF, skin::edge) << x << " " << y;
        desktop.release({325, 210});
    });
    desktop.press({305, 210});
}

TEST_F(ZKToolBoxTest, ChoosesNothingAfterEscape) {
    toolBox->selectToolWithActionName("cut"_zk);
    // This is 2, and it has to survive that the pointer was over another tool.
    const int32_t tool = toolBox->getSelectedToolIndex();
    desktop.later([&] { desktop.movePointer({555, 395}); }); // the first tool
    desktop.later([&] { desktop.pressKey(platform::Key::Escape, u"\x1b"); });
    toolBox->popUp(nullptr, ZKEvent::createMouseEvent(ZKEvent::MouseDown, {600, 400}, 1, ZKEvent::LeftButton, 0));
    EXPECT_EQ(toolBox->getSelectedToolIndex(), tool);
    EXPECT_EQ(user->takeLog(), "ZKToolBoxWillOpen ZKToolBoxDidClose ");
    EXPECT_TRUE(desktop.visibleWindows().size() == 1);
}

// As with its workspace.
TEST_F(ZKToolBoxTest, ChoosesNothingWhenItGoesOutOfSight) {
    toolBox->selectToolWithActionName("cut"_zk);
    const int32_t tool = toolBox->getSelectedToolIndex();
    desktop.later([&] { desktop.movePointer({555, 395}); }); // the first tool
    // Takes away the window under the pointer while popUp is still tracking. No button is released
    // here, so the loss of the window itself has to end the tracking.
    desktop.later([&] {
        for (platform::Window* shown : desktop.visibleWindows())
            if (shown->holdsPointer())
                shown->setMinimized(true);
    });
    toolBox->popUp(nullptr, ZKEvent::createMouseEvent(ZKEvent::MouseDown, {600, 400}, 1, ZKEvent::LeftButton, 0));
    EXPECT_EQ(toolBox->getSelectedToolIndex(), tool);
    EXPECT_EQ(user->takeLog(), "ZKToolBoxWillOpen ZKToolBoxDidClose ");
}

TEST_F(ZKToolBoxTest, PopsUpWithTheSelectedToolUnderThePointer) {
    toolBox->selectToolWithActionName("cut"_zk);
    // Selecting from code sends no action, unlike a click.
    EXPECT_EQ(user->takeLog(), "");
    desktop.later([&] {
        // The middle of the third cell is at {50, 10} in the box, and 600 - 50 and 400 - 10 give
        // the corner of the box.
        EXPECT_EQ(desktop.visibleWindows().back()->frame(), (platform::PixelRect{550, 390, 60, 20}));
        // Released without a move, the tool that was selected already is chosen again and sends
        // its action.
        desktop.release({600, 400});
    });
    toolBox->popUp(nullptr, ZKEvent::createMouseEvent(ZKEvent::MouseDown, {600, 400}, 1, ZKEvent::LeftButton, 0));
    EXPECT_EQ(user->takeLog(), "ZKToolBoxWillOpen ZKToolBoxDidClose cut ");
    toolBox->selectToolWithActionName("brush"_zk);
    EXPECT_EQ(toolBox->getSelectedSubtoolIndex(), 1);
    // The first tool has no subtools, so the earlier choice of brush must not linger.
    toolBox->setSelectedToolIndex(0);
    EXPECT_FALSE(toolBox->getSelectedSubtool());
}

} // namespace
