/*
 * Checks that a toolbar enlarges the window by its own height when installed and takes that height
 * back when removed. Both tests compare the sizes of the window, its minimum and a view in it, so
 * that nothing in the window is covered or lost.
 */
#include "ZKUserInterface/Views/ZKToolbar.h"

#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKToolbarTest : public Test, protected WindowFixture {};

TEST_F(ZKToolbarTest, MakesRoomForItself) {
    const ZKRef<SampleView> content = SampleView::make({10, 20, 100, 50});
    window->setContentSize({300, 400});
    window->setMinContentSize({100, 200});
    window->addSubview(content);
    const ZKRef<ZKToolbar> toolbar = ZKNew<ZKToolbar>();
    toolbar->setFrame({0, 0, 80, 30});
    toolbar->installInRootView(window->getRootView());
    // The toolbar's height of 30 is added to the content, to its minimum and to the top of the
    // view: 400 becomes 430, 200 becomes 230 and 20 becomes 50. Its own width of 80 gives way to
    // the window's 300.
    EXPECT_EQ(window->getContentSize(), (ZKSize{300, 430}));
    EXPECT_EQ(window->getMinContentSize(), (ZKSize{100, 230}));
    EXPECT_EQ(content->getFrame(), (ZKRect{10, 50, 100, 50}));
    EXPECT_EQ(toolbar->getFrame(), (ZKRect{0, 0, 300, 30}));
    EXPECT_THROW(toolbar->installInRootView(window->getRootView()), ZKException*);

    window->setContentSize({350, 500});
    // The width follows the window, the height stays.
    EXPECT_EQ(toolbar->getFrame(), (ZKRect{0, 0, 350, 30}));
}

TEST_F(ZKToolbarTest, GivesItsRoomBack) {
    const ZKRef<SampleView> content = SampleView::make({10, 20, 100, 50});
    window->setMinContentSize({200, 100});
    window->addSubview(content);
    const ZKRef<ZKToolbar> toolbar = ZKNew<ZKToolbar>();
    toolbar->setFrame({0, 0, 80, 30});
    toolbar->installInRootView(window->getRootView());
    toolbar->removeFromRootView();
    EXPECT_EQ(window->getContentSize(), (ZKSize{200, 100}));
    EXPECT_EQ(window->getMinContentSize(), (ZKSize{200, 100}));
    EXPECT_EQ(content->getFrame(), (ZKRect{10, 20, 100, 50}));
}

} // namespace
