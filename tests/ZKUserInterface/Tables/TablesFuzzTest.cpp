/*
 * Throws random input and random changes of the model at a table, an outline, a browser and icons
 * in one window, and checks after each step that the views still agree with themselves. The test
 * builds a new Monkey for each seed, then alternates act and check for 200 steps. Outline and
 * browser share one tree, while the table has its own rows. Models also change in the middle of
 * menus and drags, through doSomethingMeanwhile. Exceptions that reach the handler are only noted,
 * and fail the next check.
 */
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/RandomPerson.h"
#include "tests/ZKUserInterface/Tables/SampleTable.h"
#include "tests/ZKUserInterface/Tables/SampleTree.h"

#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Tables/ZKBrowser.h"
#include "ZKUserInterface/Tables/ZKTableBoolDataField.h"
#include "ZKUserInterface/Tables/ZKTableHeaderView.h"
#include "ZKUserInterface/Tables/ZKTablePopUpDataField.h"
#include "ZKUserInterface/Tables/ZKTableTextDataField.h"
#include "ZKUserInterface/Views/ZKIconsView.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

// Outside the class because the handler captures nothing and so cannot reach a Monkey. It is not
// cleared between seeds, so what one seed leaves behind while ending fails the first check of the
// next.
std::string lastException;

/// A person without a plan, in front of a window with a table, an outline, a browser and icons, whose model changes all
/// the time.
class Monkey : protected TableFixture, private RandomPerson {
public:
    // TableFixture has to stay the first base: it brings the desktop to which RandomPerson takes a
    // reference.
    explicit Monkey(uint32_t seed) : RandomPerson(desktop, seed) {
        ZKSetUncaughtExceptionHandler([](ZKException* exception) {
            lastException = exception->getName()->getUTF8String() + ": " +
                            (exception->getReason() ? exception->getReason()->getUTF8String() : "");
        });
        // The four views fill 600 x 400: table and outline side by side above, browser and icons
        // below. pickPoint relies on this size.
        window->setContentSize({600, 400});
        scrollView->setFrame({0, 0, 300, 200});
        makeTable();
        makeOutline();
        makeBrowser();
        makeIcons();
    }
    // Runs before the members and the fixture are torn down, so the views still exist when their
    // chains are broken.
    ~Monkey() override {
        outline->breakResponderChain();
        browser->breakResponderChain();
        ZKSetUncaughtExceptionHandler(nullptr);
    }

    void act() {
        using Act = void (Monkey::*)();
        // Repeated entries are weights: of seventeen, clicking has three, and dragging, typing and
        // changing the tree two each.
        static constexpr Act acts[] = {
            &Monkey::click,      &Monkey::click,         &Monkey::click,       &Monkey::drag,       &Monkey::drag,
            &Monkey::type,       &Monkey::type,          &Monkey::turnWheel,   &Monkey::changeRows, &Monkey::changeTree,
            &Monkey::changeTree, &Monkey::changeColumns, &Monkey::changeTable, &Monkey::performAny, &Monkey::resize,
            &Monkey::wait,       &Monkey::changeChoice,
        };
        // Changes by the program go through doAndFinish as well, so one that ends up waiting is
        // served like a click.
        doAndFinish([this] { (this->*acts[pick(std::size(acts))])(); });
        // Lays out and draws the new state, so that an exception raised there is seen by the check
        // that follows.
        window->displayIfNeeded();
    }

    // A failed ASSERT leaves only this method, so the caller has to ask whether one failed.
    void check() {
        ASSERT_EQ(lastException, "");
        // The cast gives both pointers one type, which the braced list needs.
        for (ZKTableView* shown : {table.get(), static_cast<ZKTableView*>(outline.get())}) {
            const ZKRef<ZKStorage> rows = shown->getSelectedRowNumbers();
            for (int32_t index = 0; index < rows->getCount(); ++index) {
                const int32_t row = *rows->getElementAtIndex<int32_t>(index);
                // Guards against a selection that outlives its rows: after shrinking from 6 rows
                // to 4, row 5 must no longer be selected.
                ASSERT_TRUE(row >= 0 && row < shown->getNumberOfRows());
                ASSERT_TRUE(shown->isRowSelected(row));
            }
            // Hiding, showing and moving must leave each column pointing at its own table.
            for (ZKTableColumn* column : ZKEach<ZKTableColumn>(shown->getAllColumns()))
                ASSERT_EQ(column->getTableView(), shown);
        }
        ASSERT_EQ(outline->getItems()->getCount(), outline->getNumberOfRows());
        // The first row is at level 0, and each other at most one deeper than the row above: 0, 1,
        // 2, 0 passes, 0, 2 does not.
        for (int32_t row = 0; row < outline->getNumberOfRows(); ++row)
            ASSERT_LE(outline->getLevelOfRow(row), row ? outline->getLevelOfRow(row - 1) + 1 : 0);
        // Each column after the first must show the item selected in the column to its left.
        for (int32_t index = 1; index < browser->getColumns()->getCount(); ++index)
            ASSERT_EQ(browser->getColumns()->getObjectAtIndex<ZKBrowserColumn>(index)->getItem(),
                      browser->getColumns()->getObjectAtIndex<ZKBrowserColumn>(index - 1)->getSelectedItem());
    }

private:
    void makeTable() {
        for (int32_t index = 0; index < 3; ++index) {
            ZKTableColumn* column = table->getColumnAtIndex(index);
            column->setSortingAllowed(true);
            // Leaves the first column, "Key", read-only.
            column->setEditable(index > 0);
            column->setIdentifier(column->getTitle());
        }
        // Comes after the three columns of the fixture and so has index 3; the one added below has
        // 4.
        addColumn("On", 20)->setDataPrototype(ZKNew<ZKTableBoolDataField>());
        getColumn(3)->setDataPrototypeTracksMouseDown(true);
        const ZKRef<ZKTablePopUpDataField> popUp = ZKNew<ZKTablePopUpDataField>();
        for (ZKString* title : {"1-2"_zk, "3-4"_zk, "5-6"_zk})
            popUp->addItemWithTitle(title);
        // The second column with this title; both read and write the same value of a row.
        addColumn("Output", 60)->setDataPrototype(popUp);
        getColumn(4)->setDataPrototypeTracksMouseDown(true);
        table->setTextExportEnabled(true);
        table->setColumnReorderingAllowed(true);
        table->setColumnHidingAllowed(true);
        table->setDragEnabled(true);
        table->setDropEnabled(true);
        table->setDoubleClickActionName("doubleClick"_zk);
        table->setDoubleClickResponder(data);
        // One click in twenty changes the rows while the table is still sending its action.
        data->onClick = [this] { // as programs do when something is selected
            if (pick(20) == 0)
                changeRows();
        };
    }

    void makeOutline() {
        // The tree is filled before the outline and, later, the browser load it.
        grow(tree->root, 3);
        const ZKRef<ZKScrollView> frame = ZKNew<ZKScrollView>();
        frame->setFrame({300, 0, 300, 200});
        frame->setHasVerticalScroller(true);
        frame->setDocumentView(outline);
        window->addSubview(frame);
        outline->setShowsHeaderView(true);
        outline->addColumnWithTitle("Name"_zk, 200);
        outline->addColumnWithTitle("Again"_zk, 80);
        outline->getColumnAtIndex(0)->setEditable(true);
        outline->setRowReorderingAllowed(true);
        outline->setOutlineViewDataSource(tree);
        outline->setOutlineViewDelegate(tree);
        outline->reloadData();
    }

    void makeBrowser() {
        browser->setFrame({0, 200, 400, 200});
        browser->setDragEnabled(true);
        browser->setColumnsResizable(true);
        window->addSubview(browser);
        browser->setDataSource(tree);
        browser->reloadData();
    }

    void makeIcons() {
        icons->setFrame({400, 200, 200, 200});
        icons->setDragEnabled(true);
        icons->setDropEnabled(true);
        icons->setShowsTitles(true);
        window->addSubview(icons);
    }

    // -- Chance

    platform::PixelPoint pickPoint() override { return {300 + pick(600), 200 + pick(400)}; }

    // Adds one to five children. Half of them are folders and get children in turn, until depth 0
    // allows only files; a depth of 3 thus gives up to four levels.
    void grow(SampleNode* node, int depth) {
        for (int index = pick(5); index >= 0; --index)
            if (SampleNode* child = node->add(toss() ? "Bass" : "Älteres 🎻", depth > 0 && toss()); child->children)
                grow(child, depth - 1);
    }

    // Goes deeper as long as the coin allows, and stays where it is when it draws a file. The
    // result is always a folder, so callers may use its children without a test.
    SampleNode* pickFolder() {
        SampleNode* node = tree->root;
        while (toss() && node->children->getCount() > 0) {
            auto* child = node->children->getObjectAtIndex<SampleNode>(pick(node->children->getCount()));
            if (child->children)
                node = child;
        }
        return node;
    }

    // -- The person

    void doSomethingMeanwhile() override {
        // In a quarter of the steps the model changes under an open menu, drag or alert.
        switch (pick(8)) {
        case 0: return changeRows();
        case 1: return changeTree();
        default: RandomPerson::doSomethingMeanwhile();
        }
    }

    // Sends commands straight to a view, whether or not it has a selection or the focus.
    void performAny() {
        static constexpr const char* names[] = {"ZKSelectAll",
                                                "ZKCopy",
                                                "ZKStartEditingSelectedRowAction",
                                                "ZKExpandAllRowsAction",
                                                "ZKCollapseAllRowsAction",
                                                "ZKCollapseSelectedRowAction",
                                                "ZKScrollDown",
                                                "ZKExpandSelectedRowAction"};
        ZKAction* action = ZKAction::actionWithName(ZKString::createWithCString(names[pick(std::size(names))]));
        (toss() ? outline.get() : table.get())->performAction(action);
    }

    // -- The program

    void changeRows() {
        // One to four rounds, each of which removes or adds at most one row. Adding stops at 60,
        // and an empty table can only gain.
        for (int count = pick(4); count >= 0; --count) {
            const size_t size = data->rows.size();
            if (toss() && size > 0)
                data->rows.erase(data->rows.begin() + pick(size));
            else if (size < 60)
                data->add(toss() ? "Canon" : "", pick(100), "1-2", toss());
        }
        // Until this call the table still counts the old rows, so nothing may ask it for values in
        // between.
        table->reloadData();
    }

    void changeTree() {
        SampleNode* folder = pickFolder();
        if (toss())
            grow(folder, 1);
        else
            folder->children->removeAllObjects();
        // In three of four changes the browser is not told and goes on with its old columns, whose
        // nodes may have left the tree. The outline is told each time.
        if (pick(4) == 0)
            browser->reloadData();
        outline->reloadData();
    }

    void changeColumns() {
        const int32_t count = table->getNumberOfColumns();
        switch (pick(7)) {
        case 0: return table->moveColumn(pick(count), pick(count));
        // The last visible column is never hidden: with a count of 0 the other cases would divide
        // by 0 in pick.
        case 1: return count > 1 ? table->hideColumn(getColumn(pick(count))) : void();
        case 2:
            if (ZKTableColumn* hidden = ZKCast<ZKTableColumn>(table->getHiddenColumns()->getFirstObject()))
                table->showColumn(hidden, pick(count + 1));
            return;
        case 3: _state = table->getGeometryValue(); return;
        case 4: return table->setGeometryValue(_state);
        case 5: return getColumn(pick(count))->setWidth(static_cast<float>(pick(300)));
        default: return table->selectColumn(getColumn(pick(count)), toss());
        }
    }

    void changeTable() {
        // Multiple selection, row height and spacing go to either view; the other three cases
        // change the table alone.
        ZKTableView* changed = toss() ? outline.get() : table.get();
        switch (pick(6)) {
        case 0: return changed->setMultipleSelectionAllowed(toss());
        case 1: return changed->setRowHeight(static_cast<float>(8 + pick(20)));
        case 2: return table->setRowReorderingAllowed(toss());
        case 3: return table->setShowsHeaderView(toss());
        case 4: return table->setColumnSelectionEnabled(toss());
        default:
            changed->setIntercellSpacing(static_cast<float>(pick(4)), static_cast<float>(pick(2)));
            return changed->reloadData();
        }
    }

    void changeChoice() {
        if (toss())
            table->selectRow(pick(data->rows.size() + 1) - 1, toss());
        else if (outline->getNumberOfRows() > 0)
            outline->expandItem(outline->getItemAtRow(pick(outline->getNumberOfRows())));
        // Runs whichever branch was taken, so the icons only grow in number while a seed lasts.
        const ZKRef<ZKIconsViewItem> item = ZKNew<ZKIconsViewItem>();
        item->setTitle("Icon"_zk);
        item->setImage(ZKImage::createWithSize(static_cast<float>(1 + pick(200)), 20));
        icons->getItems()->addObject(item);
        icons->sizeToFit();
    }

    void resize() {
        // May shrink a view to nothing in either direction; the outline and the icons keep their
        // size.
        scrollView->setFrameSize({static_cast<float>(pick(300)), static_cast<float>(pick(200))});
        browser->setFrameSize({static_cast<float>(pick(400)), static_cast<float>(pick(200))});
    }

    // Declared before the views that use it, and so released after them.
    ZKRef<SampleTree> tree = ZKNew<SampleTree>();
    ZKRef<ZKOutlineView> outline = ZKNew<ZKOutlineView>();
    ZKRef<ZKBrowser> browser = ZKNew<ZKBrowser>();
    ZKRef<ZKIconsView> icons = ZKNew<ZKIconsView>();
    // The geometry that changeColumns saved last. It is empty until then, and may describe columns
    // that have since been moved, hidden or resized.
    ZKRef<ZKObject> _state;
};

// TABLES_SEEDS=1000 runs it as long as that.
TEST(TablesFuzzTest, NothingThatAPersonDoesBreaksThem) {
    const char* wanted = std::getenv("TABLES_SEEDS");
    const char* first = std::getenv("TABLES_FIRST_SEED");
    // Seeds 1 to 5 unless told otherwise. TABLES_FIRST_SEED=7 with TABLES_SEEDS=1 repeats seed 7
    // alone.
    const uint32_t firstSeed = first ? static_cast<uint32_t>(std::atoi(first)) : 1;
    const uint32_t count = wanted ? static_cast<uint32_t>(std::atoi(wanted)) : 5;
    for (uint32_t seed = firstSeed; seed < firstSeed + count; ++seed) {
        // A new window, new models and a new generator for each seed, so that a seed fails the
        // same way without those before it.
        Monkey monkey(seed);
        for (int step = 0; step < 200; ++step) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step));
            // Lives for one step, so what it collects is let go before the next.
            const ZKPoolScope pool;
            monkey.act();
            monkey.check();
            // Stops at the first failure, as later steps would work on views that are already
            // inconsistent.
            if (testing::Test::HasFatalFailure())
                return;
        }
    }
}

} // namespace
