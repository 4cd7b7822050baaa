#include "ZKUserInterface/Views/ZKTabView.h"

#include "ZKUserInterface/Controls/ZKControl.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

/// Three pages in a view 200 wide: tabs of 63.
class ZKTabViewTest : public Test, protected ControlFixture, public ZKObject, public ZKTabViewDelegate {
protected:
    ZKTabViewTest() {
        tabView->setFrame({0, 0, 200, 100});
        tabView->setDelegate(this);
        for (ZKString* title : {"Sounds"_zk, "Editor"_zk, "Automation"_zk}) {
            const ZKRef<ZKTabViewItem> item = ZKNew<ZKTabViewItem>();
            item->setTitle(title);
            item->setView(SampleView::make({0, 0, 40, 40}));
            tabView->addItem(item);
        }
        window->addSubview(tabView);
    }
    void tabViewWillSelectItem(ZKTabView*, ZKTabViewItem* item) override { note("will", item); }
    void tabViewDidSelectItem(ZKTabView*, ZKTabViewItem* item) override { note("did", item); }
    void note(const char* what, ZKTabViewItem* item) {
        log += std::string(what) + " " + (item ? item->getTitle()->getUTF8String() : "none") + "; ";
    }
    std::string takeLog() { return std::exchange(log, {}); }
    ZKTabViewItem* getItem(int32_t index) {
        return static_cast<ZKTabViewItem*>(tabView->getItems()->getObjectAtIndex(index));
    }

    ZKRef<ZKTabView> tabView = ZKNew<ZKTabView>();
    std::string log;
};

TEST_F(ZKTabViewTest, AClickShowsAPage) {
    EXPECT_EQ(takeLog(), "will Sounds; did Sounds; ");
    desktop.click({300 + 75, 210});
    EXPECT_EQ(takeLog(), "will Editor; did Editor; ");
    EXPECT_EQ(tabView->getSubviews()->getCount(), 1);
    EXPECT_EQ(getItem(1)->getView()->getFrame(), (ZKRect{0, 28, 200, 72}));
    desktop.click({300 + 75, 210});
    EXPECT_EQ(takeLog(), "");
}

TEST_F(ZKTabViewTest, WithoutTheSelectedPageANeighbourIsShown) {
    tabView->selectItemAtIndex(1);
    tabView->removeItem(getItem(1));
    EXPECT_EQ(tabView->getSelectedItem()->getTitle()->getUTF8String(), "Automation");
    tabView->removeItem(getItem(1));
    EXPECT_EQ(tabView->getSelectedItem()->getTitle()->getUTF8String(), "Sounds");
    tabView->removeItem(getItem(0));
    EXPECT_EQ(tabView->getSelectedItemIndex(), -1);
    const ZKRef<ZKObject> geometry = tabView->getGeometryValue();
    tabView->setGeometryValue(geometry); // which says that there is no page
    EXPECT_EQ(tabView->getSubviews()->getCount(), 0);
}

TEST_F(ZKTabViewTest, OtherControlsChooseAPageToo) {
    tabView->setControlMode(ZKTabView::Buttons);
    desktop.click({300 + 100, 209});
    EXPECT_EQ(tabView->getSelectedItemIndex(), 1);
    tabView->setControlMode(ZKTabView::PopUpMenu);
    desktop.later([&] { desktop.pressKey(platform::Key::Down); });
    desktop.later([&] { desktop.pressKey(platform::Key::Enter, u"\r"); });
    desktop.press({300 + 100, 209});
    EXPECT_EQ(tabView->getSelectedItemIndex(), 2);
    tabView->setControlMode(ZKTabView::NoControl);
    EXPECT_EQ(tabView->getContentRect(), tabView->getBounds());
    EXPECT_EQ(tabView->getSubviews()->getCount(), 1);
}

TEST_F(ZKTabViewTest, ComesBackToThePageThatWasShown) {
    const ZKRef<ZKDictionary> geometry = ZKNew<ZKDictionary>();
    geometry->setObjectForKey(ZKNumber::createWithInt(7), "selectedItemIndex"_zk);
    tabView->setGeometryValue(geometry);
    EXPECT_EQ(tabView->getSelectedItemIndex(), 2);
}

} // namespace
