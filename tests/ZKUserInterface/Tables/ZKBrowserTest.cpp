/*
 * Drives a column browser with simulated clicks, keys and drags and compares the path that is
 * open, and the number of columns, with short strings. The fixture fills a sample tree, puts the
 * browser into a window and loads it. The tree is data source and receiver of the action at once,
 * so its log and its counter of questions tell how the browser has called it.
 */
#include "ZKUserInterface/Tables/ZKBrowser.h"

#include "ZKUserInterface/Application/ZKAction.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Tables/SampleTable.h"
#include "tests/ZKUserInterface/Tables/SampleTree.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Columns of 120, with rows of 18, from (300, 200).
class ZKBrowserTest : public Test, protected WindowFixture {
protected:
    // The tree is filled before open() loads it. Its top column holds Drums and Readme, the next
    // one Kits and Loops, the third Brushes and Sticks, each counted from row 0.
    ZKBrowserTest() {
        drums = tree->root->add("Drums", true);
        kits = drums->add("Kits", true);
        brushes = kits->add("Brushes");
        kits->add("Sticks");
        drums->add("Loops");
        tree->root->add("Readme");
        window->setContentSize({400, 160});
        open();
    }
    // Apart from the constructor, because the test of the look wires up a second browser in the
    // same way.
    void open() {
        browser->setFrame({0, 0, 400, 160});
        window->addSubview(browser);
        browser->setActionName("select"_zk);
        browser->setResponder(tree);
        browser->setDataSource(tree);
        browser->reloadData();
    }
    ~ZKBrowserTest() {
        if (window->isVisible())
            window->getRootView()->breakResponderChain();
    }

    // Gives the names on the path and then the number of columns: "/Drums/Kits 3", or " 1" when
    // nothing is selected.
    std::string getPath() {
        std::string path;
        for (ZKObject* item : ZKEach<ZKObject>(browser->getPath()))
            path += "/" + SampleTree::getName(item)->getUTF8String();
        return path + " " + std::to_string(browser->getColumns()->getCount());
    }
    // The middle of a row, 9 below its upper edge: at(1, 0) is {440, 209}.
    platform::PixelPoint at(int column, int row) const { return {300 + column * 120 + 20, 209 + row * 18}; }
    void keep(const std::string& name) {
        window->displayIfNeeded();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleTree> tree = ZKNew<SampleTree>();
    ZKRef<SampleNode> drums, kits, brushes;
    ZKRef<ZKBrowser> browser = ZKNew<ZKBrowser>();
};

TEST_F(ZKBrowserTest, ClicksOpenAndCloseColumns) {
    EXPECT_EQ(getPath(), " 1");
    desktop.click(at(0, 0));
    desktop.click(at(1, 0));
    EXPECT_EQ(getPath(), "/Drums/Kits 3");
    EXPECT_EQ(tree->takeLog(), "select; select; ");
    keep("browser");
    // Readme has no children, so the two columns that Drums and Kits had opened go away again.
    desktop.click(at(0, 1));
    EXPECT_EQ(getPath(), "/Readme 1");
    EXPECT_EQ(browser->getSelectedItem(), tree->root->children->getLastObject());
}

TEST_F(ZKBrowserTest, KeysWalkThroughTheTree) {
    // The steps build on one another: a path is what remains after its key and those above it.
    // Right does nothing on Loops, which has no children, and Left takes the last item off the
    // path.
    struct {
        platform::Key key;
        const char* path;
    } const steps[] = {
        {platform::Key::Right, "/Drums 2"},
        {platform::Key::Right, "/Drums/Kits 3"},
        {platform::Key::Down, "/Drums/Loops 2"},
        {platform::Key::Right, "/Drums/Loops 2"},
        {platform::Key::Left, "/Drums 2"},
        {platform::Key::Down, "/Readme 1"},
        {platform::Key::Left, " 1"},
    };
    browser->requestFirstResponder();
    for (const auto& [key, path] : steps) {
        desktop.pressKey(key);
        EXPECT_EQ(getPath(), path) << static_cast<int>(key);
    }
}

TEST_F(ZKBrowserTest, GoesAsFarAsAPathIsThere) {
    // Brushes is a leaf and opens no column, hence three columns for three items.
    browser->setPath(ZKList::createWithObjects(drums.get(), kits.get(), brushes.get()));
    EXPECT_EQ(getPath(), "/Drums/Kits/Brushes 3");
    EXPECT_EQ(browser->getRowOfItem(brushes), 0);
    // Brushes is no child of Drums itself, so the path ends before it. The action is sent all the
    // same.
    browser->setPath(ZKList::createWithObjects(drums.get(), brushes.get()));
    EXPECT_EQ(getPath(), "/Drums 2");
    browser->setPath(nullptr);
    EXPECT_EQ(getPath(), " 1");
    EXPECT_EQ(tree->takeLog(), "select; select; select; ");
}

TEST_F(ZKBrowserTest, AsksForChildrenOnceUntilItReloads) {
    desktop.click(at(0, 0));
    // The children of Drums are known by now. Going to Readme and back must not ask for them
    // again, even though one has been added.
    tree->questions = 0;
    drums->add("New");
    desktop.click(at(0, 1));
    desktop.click(at(0, 0));
    EXPECT_EQ(tree->questions, 0);
    tree->root->children->removeObjectAtIndex(0);
    browser->reloadData();
    EXPECT_EQ(getPath(), " 1");
    // The window has no children to offer, and the browser has to answer with null and false then.
    browser->setDataSource(window);
    browser->reloadData();
    EXPECT_EQ(browser->getChildrenOfItem(nullptr), nullptr);
    EXPECT_FALSE(browser->isItemExpandable(drums));
}

TEST_F(ZKBrowserTest, LooksAgainIntoAFolderThatWasEmpty) {
    const ZKRef<SampleNode> loops = tree->root->add("Loops", true);
    browser->reloadData();
    desktop.click(at(0, 2));
    loops->add("Slow");
    desktop.click(at(1, 0));
    EXPECT_EQ(getPath(), "/Loops 2") << "as it is seen";
    // An empty list of children is not kept like a filled one: on the way back to Loops the
    // browser asks anew and finds Slow.
    desktop.click(at(0, 0));
    desktop.click(at(0, 2));
    desktop.click(at(1, 0));
    EXPECT_EQ(getPath(), "/Loops/Slow 2");
}

TEST_F(ZKBrowserTest, AGripMakesAColumnWider) {
    browser->setColumnsResizable(true);
    browser->reloadData();
    desktop.click(at(0, 0));
    const auto getWidth = [this] { return browser->getRectOfColumnAtIndex(0).width; };
    EXPECT_EQ(getWidth(), 200);
    // The grip is at the lower right of a column: the first one ends at 500, so the drag from 492
    // takes hold 8 from both edges.
    const int bottom = 200 + static_cast<int>(browser->getSizeOfColumnAtIndex(0).height) - 8;
    keep("browser-grips");
    desktop.dragPointer({492, bottom}, {542, bottom});
    EXPECT_EQ(getWidth(), 250);
    EXPECT_EQ(tree->lastWidth, 250);
    browser->setRowHeight(20);
    EXPECT_EQ(getWidth(), 250);
    // This would make the column narrower by 542, but it stops at 30.
    desktop.dragPointer({542, bottom}, {0, bottom});
    EXPECT_EQ(getWidth(), 30);
}

TEST_F(ZKBrowserTest, HasTheLookOfTheInstrument) {
    const ProductLook look;
    // The fixture's browser was made before the look was there, so another one takes its place.
    browser->removeFromSuperview();
    browser = ZKNew<ZKBrowser>();
    open();
    desktop.click(at(0, 0));
    desktop.click(at(1, 0));
    keep("product-browser");
    EXPECT_EQ(colorAt(browser, {200, 9}), skin::accent) << "the list that has the keyboard";
    EXPECT_NE(colorAt(browser, {80, 9}), skin::accent) << "the way there";
    // The place at 60 is below both rows of the first column and shows its plain ground.
    EXPECT_NE(colorAt(browser, {80, 9}), colorAt(browser, {80, 60})) << "is marked, too";
}

} // namespace
