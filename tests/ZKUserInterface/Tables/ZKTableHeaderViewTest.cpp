/*
 * Checks the header above a table: clicks that sort, edges and columns that are dragged, the menu
 * of a column and the selection of columns. The fixture allows sorting, moving and hiding for the
 * columns Key, Name and Output. Helpers turn a column into a place in the header and gather titles
 * into strings, and the results are read from the table, its columns and the log of the data.
 */
#include "tests/ZKUserInterface/Tables/SampleTable.h"

#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Tables/ZKTableHeaderView.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKTableHeaderViewTest : public Test, protected TableFixture {
protected:
    ZKTableHeaderViewTest() {
        for (ZKTableColumn* column : ZKEach<ZKTableColumn>(table->getColumns()))
            column->setSortingAllowed(true);
        table->setColumnReorderingAllowed(true);
        table->setColumnHidingAllowed(true);
    }

    ZKTableHeaderView* getHeader() { return table->showsHeaderView(); }
    static platform::PixelPoint inHeader(float x) { return {300 + static_cast<int>(x), 210}; }
    // The square that sorts is at the right end of a column, so 10 before the edge is inside it.
    platform::PixelPoint inSortSquare(int32_t column) {
        return inHeader(getHeader()->getRightEdgeOfColumn(column) - 10);
    }
    std::string getTitles() {
        std::string titles;
        for (ZKTableColumn* column : ZKEach<ZKTableColumn>(table->getColumns()))
            titles += column->getTitle()->getUTF8String() + " ";
        return titles;
    }
    std::string getMenu(int32_t column) {
        ZKMenu* menu = getHeader()->createMenuForColumn(column);
        std::string titles;
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu ? menu->getItems() : nullptr))
            titles += item->getTitle()->getUTF8String() + " ";
        return titles;
    }
    // The action names no column: the header takes the one on which its menu was opened last.
    // Hence the right click comes first, 30 before the edge and so clear of the square. Escape is
    // queued ahead of it, because the open menu has to be closed before the press can return.
    void choose(const char* action, int32_t column) {
        desktop.later([this] { desktop.pressKey(platform::Key::Escape, u"\x1B"); });
        desktop.press(inHeader(getHeader()->getRightEdgeOfColumn(column) - 30), platform::PointerButton::Right);
        getHeader()->performAction(ZKAction::actionWithName(ZKString::createWithCString(action)));
    }
};

TEST_F(ZKTableHeaderViewTest, ClicksOnTheSquareSortUpwardsDownwardsAndNotAtAll) {
    const ZKRef<ZKTableColumn> name = getColumn(1);
    std::string directions;
    for (int click = 0; click < 3; ++click) {
        desktop.click(inSortSquare(1));
        // Writes 0 for upwards, 1 for downwards and a dash for unsorted, so three clicks give
        // "01-".
        directions += name->isSorting() ? std::to_string(name->getSortOrderDirection()) : "-";
        keep("table-sorted-" + std::to_string(click));
    }
    EXPECT_EQ(directions, "01-");
    EXPECT_EQ(data->takeLog(), "sort; sort; sort; sort; ");

    // The fourth click starts over. The dictionary names a key for each of two columns, but only
    // the sorted one yields an ordering.
    desktop.click(inSortSquare(1));
    const ZKRef<ZKList> orderings = table->getSortOrderings(
        ZKDictionary::createWithObjectsAndKeys("title"_zk, name.get(), "key"_zk, getColumn(0).get()));
    ASSERT_EQ(orderings->getCount(), 1);
    EXPECT_EQ(orderings->getFirstObject<ZKSortOrdering>()->getKey()->getUTF8String(), "title");
}

TEST_F(ZKTableHeaderViewTest, AnEdgeIsDraggedWithinTheLimits) {
    const float edge = getHeader()->getRightEdgeOfColumn(0);
    const float width = getColumn(0)->getWidth();
    // An edge can be taken a little beside its place, here 2 to the right. The width grows by the
    // way of the pointer, 30, not by 32.
    desktop.dragPointer(inHeader(edge + 2), inHeader(edge + 32));
    EXPECT_EQ(getColumn(0)->getWidth(), width + 30);
    // The edge is 30 further right by now. Dragged to 0 it stops at the least width of the column.
    desktop.dragPointer(inHeader(edge + 30), inHeader(0));
    EXPECT_EQ(getColumn(0)->getWidth(), getColumn(0)->getMinWidth());
    EXPECT_EQ(table->getTotalColumnWidth(), table->getEnclosingClipView()->getBounds().width); // the others have grown
    // 700 is far outside the table. The column grows only until the others are down to their least
    // widths.
    desktop.dragPointer(inHeader(getHeader()->getRightEdgeOfColumn(0) + 2), inHeader(700));
    EXPECT_LE(table->getTotalColumnWidth(), table->getEnclosingClipView()->getBounds().width) << "all stay in sight";
    EXPECT_EQ(getColumn(1)->getWidth(), getColumn(1)->getMinWidth());
    // At its least width the column ends about where the next drag starts, which must do nothing
    // now.
    getColumn(0)->setWidth(getColumn(0)->getMinWidth());
    table->setColumnResizingAllowed(false);
    desktop.dragPointer(inHeader(20), inHeader(80));
    EXPECT_EQ(getColumn(0)->getWidth(), getColumn(0)->getMinWidth());
}

TEST_F(ZKTableHeaderViewTest, AColumnIsDraggedToAnotherPlace) {
    desktop.later([this] { desktop.movePointer(inHeader(100)); });
    desktop.later([this] {
        keep("table-moved-column");
        desktop.release(inHeader(100));
    });
    desktop.press(inHeader(10));
    EXPECT_EQ(getTitles(), "Key Name Output "); // the wide one would lie below the pointer again
    desktop.dragPointer(inHeader(10), inHeader(200));
    EXPECT_EQ(getTitles(), "Name Key Output ");
    EXPECT_EQ(data->takeLog(), "sort; ");
    window->displayIfNeeded();
    EXPECT_EQ(data->rows.size(), 6u);
    EXPECT_EQ(SampleRows::getText(table->getValue(0, 0)), "Ending, quiet"); // values have moved along
}

TEST_F(ZKTableHeaderViewTest, TheMenuOffersWhatIsAllowed) {
    EXPECT_EQ(getMenu(0), "Sort Hide ");
    choose("ZKTableHeaderViewHideColumnAction", 1);
    EXPECT_EQ(getTitles(), "Key Output ");
    // Show is offered only once a column is hidden.
    EXPECT_EQ(getMenu(0), "Sort Hide Show ");
    choose("ZKTableHeaderViewShowColumnAction", 0); // without a menu item it is the first one
    EXPECT_EQ(getTitles(), "Key Name Output ");
    choose("ZKTableHeaderViewOderColumnDescendingAction", 1);
    EXPECT_TRUE(getColumn(1)->isSorting());
    EXPECT_EQ(getColumn(1)->getSortOrderDirection(), ZKSortDescending);
    // The same order chosen again takes the sorting away.
    choose("ZKTableHeaderViewOderColumnDescendingAction", 1);
    EXPECT_FALSE(getColumn(1)->isSorting());

    table->setColumnHidingAllowed(false);
    getColumn(0)->setSortingAllowed(false);
    // With sorting and hiding forbidden and no column hidden, nothing is left to offer, so there
    // is no menu at all.
    EXPECT_EQ(getHeader()->createMenuForColumn(0), nullptr);
}

TEST_F(ZKTableHeaderViewTest, AClickSelectsAColumn) {
    table->setColumnSelectionEnabled(true);
    table->selectRow(2);
    data->takeLog();
    desktop.click(inHeader(10));
    // Rows and columns are not selected together: the click on the header clears row 2, and
    // selecting row 1 below clears the column.
    EXPECT_EQ(getSelection(), "");
    EXPECT_TRUE(table->getSelectedColumns()->containsObject(getColumn(0)));
    keep("table-selected-column");
    table->selectRow(1);
    EXPECT_EQ(table->getSelectedColumns()->getCount(), 0);
}

} // namespace
