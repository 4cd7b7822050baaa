/*
 * A click on the triangle moves the view of a separate content window into the triangle's own
 * window and makes room for it; the next click puts it back. As the content is 40 high, the window
 * grows from 100 to 140, what lies below moves down and what stands beside gets taller.
 */
#include "ZKUserInterface/Controls/ZKTriangle.h"

#include "tests/ZKUserInterface/Controls/SampleTarget.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

/// A triangle with a view beside it that reaches further down, and one below.
class ZKTriangleTest : public Test, protected ControlFixture {
protected:
    ZKTriangleTest() {
        content->initWithStyleMask(ZKWindow::DocumentStyle);
        content->setContentSize({200, 40});
        content->addSubview(inside);
        triangle->setContentWindow(content);
        for (ZKView* view : {beside.get(), below.get()})
            window->addSubview(view);
    }
    ~ZKTriangleTest() override { content->close(); }

    ZKRef<ZKTriangle> triangle = add<ZKTriangle>({0, 0, 16, 20});
    ZKRef<ZKWindow> content = ZKNew<ZKWindow>();
    ZKRef<SampleView> inside = SampleView::make({10, 5, 50, 10});
    ZKRef<SampleView> beside = SampleView::make({100, 10, 50, 30});
    ZKRef<SampleView> below = SampleView::make({0, 60, 50, 10});
};

TEST_F(ZKTriangleTest, MakesRoomForItsSection) {
    // The second round shows whether the first one has put everything back.
    for (int round = 0; round < 2; ++round) {
        desktop.click({305, 210});
        EXPECT_EQ(target->takeLog(), "100:0 ");
        EXPECT_EQ(window->getContentSize(), (ZKSize{200, 140}));
        EXPECT_EQ(inside->getSuperview(), triangle->getSuperview());
        // The section starts at the triangle's lower edge: 5 + 20 = 25.
        EXPECT_EQ(inside->getFrame(), (ZKRect{10, 25, 50, 10}));
        // It reaches down to 40, past the triangle's lower edge at 20, so it is stretched by the
        // 40 of the section instead of being moved.
        EXPECT_EQ(beside->getFrame(), (ZKRect{100, 10, 50, 70}));
        EXPECT_EQ(below->getFrame().y, 100);
        window->setContentSize({300, 140}); // the user makes it wider

        desktop.click({305, 210});
        EXPECT_EQ(target->takeLog(), "0:0 ");
        // Closing takes off the 40 of height again but keeps the new width.
        EXPECT_EQ(window->getContentSize(), (ZKSize{300, 100}));
        EXPECT_EQ(inside->getSuperview(), content->getRootView());
        EXPECT_EQ(inside->getFrame(), (ZKRect{10, 5, 50, 10}));
        EXPECT_EQ(beside->getFrame(), (ZKRect{100, 10, 50, 30}));
        EXPECT_EQ(below->getFrame().y, 60);
        window->setContentSize({200, 100});
    }
}

TEST_F(ZKTriangleTest, IsLeftAloneWhenThePointerMovesAway) {
    // Pressed on the triangle but released outside it, which changes nothing. The empty log at the
    // end covers this drag as well as the click on the disabled triangle.
    desktop.dragPointer({305, 210}, {450, 290});
    EXPECT_EQ(triangle->getIntValue(), 0);
    triangle->setIsEnabled(false);
    desktop.click({305, 210});
    EXPECT_EQ(target->takeLog(), "");
}

} // namespace
