/*
 * Checks an outline view: opening and closing items, its selection, reloads after the model has
 * changed, actions on rows and rows that are dragged. The fixture fills a sample tree, which is
 * data source and delegate at once, and puts the outline into a scroll view. Most tests compare
 * all rows as one string from getRows() and the calls made to the tree as another from takeLog().
 * The latter empties the log, so each reading holds only what has come since the one before.
 */
#include "ZKUserInterface/Application/ZKAction.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Tables/SampleTable.h"
#include "tests/ZKUserInterface/Tables/SampleTree.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Hears of the selection, and cannot bear it.
class SampleSkeptic : public ZKObject, public ZKTableViewDelegate {
public:
    void selectionDidChange(ZKTableView*) override {
        // Counted first, since nothing after the raise is run.
        ++count;
        ZKRaiseExceptionWithName("SampleException");
    }
    int count = 0;
};

/// Rows of 15, one below the other, from (300, 200).
class ZKOutlineViewTest : public Test, protected WindowFixture {
protected:
    // Drums holds Kits, with Brushes and Sticks, and Loops; Strings holds Cello; Readme is a leaf.
    // All is closed at first, so three rows are seen.
    ZKOutlineViewTest() {
        drums = tree->root->add("Drums", true);
        kits = drums->add("Kits", true);
        kits->add("Brushes");
        kits->add("Sticks");
        drums->add("Loops");
        tree->root->add("Strings", true)->add("Cello");
        tree->root->add("Readme");
        window->setContentSize({300, 160});
        scrollView->setFrame({0, 0, 300, 160});
        window->addSubview(scrollView);
        scrollView->setDocumentView(outline);
        outline->setRowHeight(15);
        // Without gaps the rows are exactly 15 apart, which at() counts on.
        outline->setIntercellSpacing(0, 0);
        outline->setDrawsHorizontalGrid(false);
        outline->addColumnWithTitle("Name"_zk, 200);
        outline->setMultipleSelectionAllowed(true);
        outline->setOutlineViewDataSource(tree);
        outline->setOutlineViewDelegate(tree);
        outline->reloadData();
        outline->sizeColumnsToFit();
    }
    ~ZKOutlineViewTest() {
        if (window->isVisible())
            window->getRootView()->breakResponderChain();
    }

    /// Each row's name behind its level, and a star where it is selected.
    std::string getRows() const {
        // Sticks below Kits below Drums is at level 2 and gives "..Sticks ", or "..Sticks* " when
        // selected.
        std::string text;
        for (int32_t row = 0; row < outline->getNumberOfRows(); ++row)
            text += std::string(static_cast<size_t>(outline->getLevelOfRow(row)), '.') +
                    SampleTree::getName(outline->getItemAtRow(row))->getUTF8String() +
                    (outline->isRowSelected(row) ? "* " : " ");
        return text;
    }
    void perform(const char* action) {
        outline->performAction(ZKAction::actionWithName(ZKString::createWithCString(action)));
    }
    // The middle of a row. At x = 100 it is clear of the triangles, which are hit at 7 on the top
    // level and at 22 on the next, 15 further in.
    platform::PixelPoint at(int row, int x = 100) const { return {300 + x, 207 + 15 * row}; }
    void keep(const std::string& name) {
        window->displayIfNeeded();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleTree> tree = ZKNew<SampleTree>();
    ZKRef<SampleNode> drums, kits;
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    ZKRef<ZKOutlineView> outline = ZKNew<ZKOutlineView>();
};

TEST_F(ZKOutlineViewTest, TrianglesOpenAndCloseItems) {
    EXPECT_EQ(getRows(), "Drums Strings Readme ");
    // A click on a triangle does not select the row, so no star appears until the last click.
    desktop.click(at(0, 7));
    EXPECT_EQ(getRows(), "Drums .Kits .Loops Strings Readme ");
    desktop.click(at(1, 22));
    EXPECT_EQ(getRows(), "Drums .Kits ..Brushes ..Sticks .Loops Strings Readme ");
    EXPECT_EQ(tree->takeLog(), "open Drums; open Kits; ");
    keep("outline");
    // Closing an item closes those inside it first, and the delegate hears of them in that order.
    desktop.click(at(0, 7));
    EXPECT_EQ(getRows(), "Drums Strings Readme ");
    EXPECT_EQ(tree->takeLog(), "close Kits; close Drums; ");
    desktop.click(at(2, 7)); // it has no triangle
    EXPECT_EQ(getRows(), "Drums Strings Readme* ");
}

TEST_F(ZKOutlineViewTest, TheSelectionStaysWithItsItems) {
    // Strings and Readme are in rows 1 and 2. Opening Drums puts two rows above them, and the
    // selection moves along to 3 and 4.
    outline->selectRow(1, true);
    outline->selectRow(2, true);
    outline->expandItem(drums);
    EXPECT_EQ(getRows(), "Drums .Kits .Loops Strings* Readme* ");
    // Row 2 is Loops now. When Drums closes over it, the selection passes to Drums.
    outline->selectRow(2);
    outline->collapseItem(drums);
    EXPECT_EQ(getRows(), "Drums* Strings Readme ");
}

TEST_F(ZKOutlineViewTest, WhoHearsOfTheSelectionMayRaise) {
    outline->expandItem(drums);
    outline->selectRow(2);
    const ZKRef<SampleSkeptic> skeptic = ZKNew<SampleSkeptic>();
    outline->setDelegate(skeptic);
    // Closing Drums takes the selected Loops out of sight, which changes the selection and so
    // makes the delegate raise. The rows must be in order by then: the next call finds Strings in
    // row 1.
    EXPECT_THROW(outline->collapseItem(drums), ZKException*);
    EXPECT_THROW(outline->selectRow(1), ZKException*);
    EXPECT_EQ(skeptic->count, 2); // it is told again
    outline->setDelegate(nullptr);
    outline->reloadData();
    EXPECT_EQ(getRows(), "Drums Strings* Readme ");
}

TEST_F(ZKOutlineViewTest, AReloadKeepsWhatIsStillThere) {
    outline->expandItem(drums);
    outline->expandItem(kits);
    outline->selectRow(3);
    kits->add("Mallets");
    // add() appends Basses and gives it back to be inserted in front as well. The next line
    // removes the one at the end.
    tree->root->children->insertObjectAtIndex(tree->root->add("Basses", true), 0);
    tree->root->children->removeLastObject();
    drums->children->removeObjectAtIndex(1);
    outline->reloadData();
    // Open items and the selection are kept by item, not by row: Sticks was in row 3 and is in row
    // 4 now.
    EXPECT_EQ(getRows(), "Basses Drums .Kits ..Brushes ..Sticks* ..Mallets Strings Readme ");
    drums->children->removeAllObjects();
    // Rows are still shown for children that the model no longer has, so closing has to go by the
    // outline's own rows.
    outline->collapseItem(drums); // the model has changed without a word
    EXPECT_EQ(getRows(), "Basses Drums* Strings Readme ");
    tree->root->children->removeObjectAtIndex(1);
    outline->reloadData();
    EXPECT_EQ(getRows(), "Basses Strings Readme ");
}

TEST_F(ZKOutlineViewTest, ActionsOpenAndCloseRows) {
    outline->selectRow(1);
    tree->takeLog();
    // Only the rows that are there at the time are opened: Kits, which comes into sight through
    // this, stays closed.
    perform("ZKExpandAllRowsAction");
    EXPECT_EQ(getRows(), "Drums .Kits .Loops Strings* .Cello Readme ");
    EXPECT_EQ(tree->takeLog(), "open Drums; open Strings; ");
    // Row 2 is Loops, which cannot be closed itself. The action closes its parent instead, and
    // Drums is selected.
    outline->selectRow(2);
    perform("ZKCollapseSelectedRowAction");
    EXPECT_EQ(getRows(), "Drums* Strings .Cello Readme ");
    perform("ZKExpandSelectedRowAction");
    perform("ZKCollapseAllRowsAction");
    EXPECT_EQ(getRows(), "Drums* Strings Readme ");
    outline->setShowsSubitemIndicatorForEmptyEntries(false);
    drums->children->removeAllObjects();
    outline->reloadData();
    EXPECT_EQ(outline->getTriangleRectOfRow(0), ZKRect{});
}

TEST_F(ZKOutlineViewTest, ItemsAreDraggedToAnotherPlaceButNotIntoThemselves) {
    outline->setRowReorderingAllowed(true);
    outline->expandItem(drums);
    outline->expandItem(kits);
    const auto drag = [this](int from, int x, int y) {
        tree->takeLog();
        outline->selectRow(from);
        // The moves and the release are queued before the press, since they have to happen while
        // the press is being followed. The first one goes 20 sideways to start the drag.
        desktop.later([=, this] { desktop.movePointer({at(from).x + 20, at(from).y}); });
        desktop.later([=, this] { desktop.movePointer({300 + x, 200 + y}); });
        desktop.later([=, this] {
            keep("outline-drag-" + std::to_string(from));
            desktop.release({300 + x, 200 + y});
        });
        desktop.press(at(from));
        outline->reloadData();
    };
    // Sticks is dropped at 32, just below the edge between Kits and Brushes at 30.
    drag(3, 100, 32); // before the first of its own parent
    EXPECT_EQ(tree->takeLog(), "move Sticks; to Kits 0; ");
    EXPECT_EQ(getRows(), "Drums .Kits ..Sticks* ..Brushes .Loops Strings Readme ");
    // The edge at 60 ends the children of Kits. The place is counted without the dragged item:
    // only Brushes is left, so behind it is 1, not 2.
    drag(2, 100, 62); // behind the last one
    EXPECT_EQ(tree->takeLog(), "move Sticks; to Kits 1; ");
    drag(4, 100, 0);
    EXPECT_EQ(tree->takeLog(), "move Loops; to top 0; ");
    // Loops is on top now, so row 1 is Drums, and 47 lies between Kits and Brushes inside it.
    // Nothing is moved.
    drag(1, 100, 47); // into itself
    EXPECT_EQ(tree->takeLog(), "");
}

TEST_F(ZKOutlineViewTest, HasTheLookOfTheInstrument) {
    const ProductLook look;
    outline->expandItem(drums);
    outline->expandItem(kits);
    desktop.click(at(2));
    keep("product-outline");
    // Row 2 reaches from 30 to 45, and 52 is in the row below it.
    EXPECT_EQ(colorAt(scrollView, {200, 37}), skin::accent) << "the selected row";
    EXPECT_NE(colorAt(scrollView, {200, 52}), skin::accent);
}

} // namespace
