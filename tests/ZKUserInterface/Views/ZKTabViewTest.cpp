/*
 * Drives a tab view of three pages with simulated clicks and keys and checks which page is
 * selected and which is shown. The first fixture is itself the tab view's delegate and writes its
 * calls into a log, which the tests take and compare as text. The second adds text fields on the
 * first page and around the tab view, then walks from field to field to see where the keyboard
 * enters and leaves the page. Clicks are given in places of the screen, where the window begins
 * 300 from the left.
 */
#include "ZKUserInterface/Views/ZKTabView.h"

#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKModuleView.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

/// Three pages in a view 200 wide: tabs of 63.
class ZKTabViewTest : public Test, protected ControlFixture, public ZKObject, public ZKTabViewDelegate {
protected:
    ZKTabViewTest() {
        tabView->setFrame({0, 0, 200, 100});
        // The delegate must be set before the first page is added, because adding that page
        // already selects it: the log holds "will Sounds; did Sounds; " when a test begins.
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
    // Empties the log as it hands it out, so an expectation sees just the calls made since the
    // last one.
    std::string takeLog() { return std::exchange(log, {}); }
    ZKTabViewItem* getItem(int32_t index) {
        return static_cast<ZKTabViewItem*>(tabView->getItems()->getObjectAtIndex(index));
    }

    ZKRef<ZKTabView> tabView = ZKNew<ZKTabView>();
    std::string log;
};

TEST_F(ZKTabViewTest, AClickShowsAPage) {
    EXPECT_EQ(takeLog(), "will Sounds; did Sounds; ");
    // With tabs of 63, a place 75 from the left falls on the second tab.
    desktop.click({300 + 75, 210});
    EXPECT_EQ(takeLog(), "will Editor; did Editor; ");
    EXPECT_EQ(tabView->getSubviews()->getCount(), 1);
    // The view was made 40 by 40. Once shown, it fills what is left below the 28 at the top: 100 -
    // 28 = 72.
    EXPECT_EQ(getItem(1)->getView()->getFrame(), (ZKRect{0, 28, 200, 72}));
    // A click on the tab of the page already shown must not tell the delegate anything.
    desktop.click({300 + 75, 210});
    EXPECT_EQ(takeLog(), "");
}

TEST_F(ZKTabViewTest, WithoutTheSelectedPageANeighbourIsShown) {
    tabView->selectItemAtIndex(1);
    // The page behind the removed one moves up to index 1 and is selected. When the last in the
    // row goes, the one before it is taken, and with none left the index is -1.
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
    // Both keys are queued before the press, since the new selection is expected as soon as press
    // returns. Down goes from page 1 to page 2, and Enter chooses it.
    desktop.later([&] { desktop.pressKey(platform::Key::Down); });
    desktop.later([&] { desktop.pressKey(platform::Key::Enter, u"\r"); });
    desktop.press({300 + 100, 209});
    EXPECT_EQ(tabView->getSelectedItemIndex(), 2);
    tabView->setControlMode(ZKTabView::NoControl);
    EXPECT_EQ(tabView->getContentRect(), tabView->getBounds());
    EXPECT_EQ(tabView->getSubviews()->getCount(), 1);
}

// The tool tip is the witness here. If the view and its control kept each other alive, the view
// would still hold the string and the count would be above 1.
TEST_F(ZKTabViewTest, GoesTogetherWithItsControl) {
    for (const int32_t mode : {ZKTabView::PopUpMenu, ZKTabView::Buttons}) {
        ZKRef<ZKString> mark;
        {
            // Declared first and thus destroyed last, so what the pool still holds is released
            // after the reference to the view has gone.
            const ZKPoolScope innerPool;
            mark = ZKString::createWithUTF8String("kept by the view alone");
            const ZKRef<ZKTabView> other = ZKNew<ZKTabView>();
            other->setFrame({0, 0, 200, 100});
            other->setToolTip(mark);
            other->setControlMode(mode);
            window->addSubview(other);
            other->removeFromSuperview();
        }
        EXPECT_EQ(mark->getRetainCount(), 1) << mode;
    }
}

TEST_F(ZKTabViewTest, ComesBackToThePageThatWasShown) {
    const ZKRef<ZKDictionary> geometry = ZKNew<ZKDictionary>();
    // With three pages the highest index is 2, so a stored 7 has to end at the last page.
    geometry->setObjectForKey(ZKNumber::createWithInt(7), "selectedItemIndex"_zk);
    tabView->setGeometryValue(geometry);
    EXPECT_EQ(tabView->getSelectedItemIndex(), 2);
}

/// A module that says itself who is first and last in it.
class SampleModule : public ZKModuleView {
    ZK_OBJECT(SampleModule, ZKModuleView)
public:
    ZKView* getFirstKeyboardNavigationTarget() override { return first; }
    ZKView* getLastKeyboardNavigationTarget() override { return last; }

    // Neither pointer owns its view, and both are null until a test sets them.
    ZKView* first = nullptr;
    ZKView* last = nullptr;
};

ZK_DESCRIBE(SampleModule);

/// Two text fields on a page, with one before the tab view and one after it.
class ZKTabViewKeyboardTest : public ZKTabViewTest {
protected:
    ZKTabViewKeyboardTest() {
        // The fields on the page form a chain of their own. What joins it to the outer chain are
        // the two targets given to the item below.
        ZKView::chainKeyViews(ZKList::createWithObjects(before.get(), tabView.get(), after.get()), false);
        ZKView::chainKeyViews(ZKList::createWithObjects(first.get(), last.get()), false);
        getItem(0)->setFirstKeyboardNavigationTarget(first);
        getItem(0)->setLastKeyboardNavigationTarget(last);
    }
    // This body runs before the members are released, so the links are cut while the views they
    // join still exist.
    ~ZKTabViewKeyboardTest() { window->getRootView()->breakResponderChain(); }

    // Keeps the name as the field's tool tip, from which walk reads it back.
    ZKRef<ZKTextField> addField(ZKView* superview, const char* name) {
        ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
        field->setFrame({0, 0, 20, 20});
        field->setToolTip(ZKString::createWithUTF8String(name));
        superview->addSubview(field);
        fields.push_back(field);
        return field;
    }
    // Takes three steps from start and returns the names of the fields that were being edited
    // after each. A step after which no field is edited adds nothing, so a walk that runs off the
    // end gives a shorter text.
    std::string walk(ZKView* start, bool isForward) {
        start->makeKeyView();
        std::string names;
        for (int step = 0; step < 3; ++step) {
            for (ZKTextField* field : fields)
                if (field->isEditing()) {
                    isForward ? field->selectNextKeyView() : field->selectPreviousKeyView();
                    // The move changes which field is being edited. Without leaving the loop, a
                    // field further on that has just got the keyboard would be moved on from in
                    // the same step.
                    break;
                }
            for (ZKTextField* field : fields)
                if (field->isEditing())
                    names += field->getToolTip()->getUTF8String() + std::string(" ");
        }
        return names;
    }

    // Must stand before the four fields below, whose initializers already call addField and append
    // to it.
    std::vector<ZKRef<ZKTextField>> fields;
    ZKRef<ZKTextField> before = addField(window->getRootView(), "before");
    ZKRef<ZKTextField> first = addField(getItem(0)->getView(), "first");
    ZKRef<ZKTextField> last = addField(getItem(0)->getView(), "last");
    ZKRef<ZKTextField> after = addField(window->getRootView(), "after");
};

TEST_F(ZKTabViewKeyboardTest, TheKeyboardGoesThroughThePage) {
    EXPECT_EQ(walk(before, true), "first last after ");
    EXPECT_EQ(walk(after, false), "last first before ");
    // With both targets disabled the page is passed over, and the outer fields follow each other
    // directly.
    first->setIsEnabled(false);
    last->setIsEnabled(false);
    EXPECT_EQ(walk(before, true), "after ");
    EXPECT_EQ(walk(after, false), "before ");
}

TEST_F(ZKTabViewKeyboardTest, TheKeyboardLeavesAModuleAtItsEnds) {
    const ZKRef<SampleModule> module = ZKNew<SampleModule>();
    getItem(0)->getView()->addSubview(module);
    module->last = last;
    last->moveToSuperview(module);
    // The item now names the module, not a field, as its end. The way out must be found by asking
    // the module for its own last target.
    getItem(0)->setLastKeyboardNavigationTarget(module);
    EXPECT_EQ(walk(before, true), "first last after ");
    getItem(0)->setLastKeyboardNavigationTarget(last);

    // The same from the other side: going backwards, the keyboard must leave through the module's
    // first target.
    module->first = first;
    first->moveToSuperview(module);
    getItem(0)->setFirstKeyboardNavigationTarget(module);
    EXPECT_EQ(walk(after, false), "last first before ");
}

} // namespace
