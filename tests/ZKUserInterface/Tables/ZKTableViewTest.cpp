/*
 * Checks the table view: which values it asks for, how rows are found and selected, how columns
 * share the width, how cells are edited, and how it looks. Tests act through the simulated desktop
 * or call the table, then read the log of the sample data, the selection as a string, or pixels.
 * Reading the log empties it, so it covers only what came since. An edit starts with a double
 * click, an action or editCell(), takes typed text, and leaves a "set" entry in the log if its
 * value is stored.
 */
#include "tests/ZKUserInterface/Tables/SampleTable.h"

#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Tables/ZKTableBoolDataField.h"
#include "ZKUserInterface/Tables/ZKTableDataField.h"
#include "ZKUserInterface/Tables/ZKTablePopUpDataField.h"
#include "ZKUserInterface/Tables/ZKTableTextDataField.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <cstring>
#include <gmock/gmock.h>
#include <span>

using namespace testing;

namespace {

class ZKTableViewTest : public Test, protected TableFixture {};

// -- Rows and values

TEST_F(ZKTableViewTest, AsksForWhatIsSeenAndOnlyOnce) {
    // These come behind the six rows of the fixture, so the last of all is row 100005.
    for (int row = 0; row < 100000; ++row)
        data->add("more", row, "1-2");
    data->questions = 0;
    table->reloadData();
    window->displayIfNeeded();
    // Fifty is far more than the values in sight and far less than those of all rows, so the test
    // needs no exact number.
    EXPECT_THAT(data->questions, AllOf(Gt(0), Lt(50)));
    data->questions = 0;
    // Drawing again must do with the values that are already there.
    table->setNeedsDisplay();
    window->displayIfNeeded();
    EXPECT_EQ(data->questions, 0);
    table->scrollRowToVisible(100005);
    EXPECT_THAT(data->questions, AllOf(Gt(0), Lt(50)));
}

TEST_F(ZKTableViewTest, FindsRowsAndColumnsByPlace) {
    // A row is 15 high with a gap of 1. With the gap of 3 set below, six rows take 6 * 18 = 108.
    EXPECT_EQ(table->getBounds().height, 6 * 16);
    EXPECT_EQ(table->getRowAtY(-1), -1);
    EXPECT_EQ(table->getRowAtY(15.5f), 0);
    // An upper edge belongs to its row: 16 is in row 1, while 96, the end of row 5, is in none.
    EXPECT_EQ(table->getRowAtY(16), 1);
    EXPECT_EQ(table->getRowAtY(6 * 16), -1);
    EXPECT_EQ(table->getColumnIndexAtX(-1), -1);
    EXPECT_EQ(table->getColumnIndexAtX(getColumn(0)->getWidth()), 1);
    EXPECT_EQ(table->getColumnIndexAtX(5000), -1);
    table->setIntercellSpacing(0, 3);
    EXPECT_EQ(table->getBounds().height, 6 * 18);
}

TEST_F(ZKTableViewTest, ForgetsWhatWasSelectedBeyondTheLastRow) {
    table->setMultipleSelectionAllowed(true);
    // The order matters: row 4 comes last and is the selected row. Once only rows 0 to 2 are left,
    // rows 4 and 5 drop out and row 2 takes over, with a single message.
    for (const int row : {1, 5, 2, 4})
        table->selectRow(row, true);
    data->takeLog();
    data->rows.resize(3);
    table->reloadData();
    EXPECT_EQ(getSelection(), "1 2");
    EXPECT_EQ(table->getSelectedRow(), 2);
    EXPECT_EQ(data->takeLog(), "selected; ");
}

// -- Selection with the pointer and the keys

struct Gesture {
    const char* name;
    std::vector<int> clicked; ///< rows; a negative one with Shift, from -1 for the first
    const char* selection;
    // Null where only the selection is compared.
    const char* log;
};

TEST_F(ZKTableViewTest, ClicksSelectRows) {
    for (const bool isMultiple : {false, true}) {
        // Shift has no effect here. A click on the selected row sends the action again without a
        // change of selection, and row 6, below the last one, clears the selection.
        const Gesture single[] = {
            {"a row", {1}, "1", "selected; click; "},
            {"the same row", {1, 1}, "1", "selected; click; click; "},
            {"another one", {1, 3}, "3", "selected; click; selected; click; "},
            {"one with Shift", {1, -4}, "3", "selected; click; selected; click; "},
            {"none", {1, 6}, "", "selected; click; selected; click; "},
        };
        // Shift adds a row or takes it away again. A plain click keeps several selected rows if it
        // hits one of them, and otherwise leaves just its own. Unlike above, a second click on the
        // same row sends nothing.
        const Gesture multiple[] = {
            {"the same row", {1, 1}, "1", "selected; click; "}, {"more with Shift", {1, -4, -1}, "1 3 0", nullptr},
            {"one less with Shift", {1, -4, -2}, "3", nullptr}, {"one of several", {1, -4, 3}, "1 3", nullptr},
            {"another one", {1, -4, 0}, "0", nullptr},
        };
        const std::span<const Gesture> gestures = isMultiple ? std::span<const Gesture>(multiple) : single;
        table->setMultipleSelectionAllowed(isMultiple);
        for (const Gesture& gesture : gestures) {
            // This may itself be logged as a change, so the log is emptied after it.
            table->deselectAll();
            data->takeLog();
            for (const int row : gesture.clicked) {
                desktop.holdModifiers(row < 0 ? platform::ShiftModifier : 0);
                // Turns -1 into row 0 and -4 into row 3. Without the shift by one, row 0 could not
                // be marked as negative.
                desktop.click(at(row < 0 ? -row - 1 : row));
            }
            EXPECT_EQ(getSelection(), gesture.selection) << gesture.name;
            if (gesture.log) {
                EXPECT_EQ(data->takeLog(), gesture.log) << gesture.name;
            }
        }
    }
    desktop.holdModifiers(0);
}

TEST_F(ZKTableViewTest, ASecondClickMeansTheRowOfTheFirstThoughItHasMoved) {
    table->setDoubleClickActionName("doubleClick"_zk);
    table->setDoubleClickResponder(data);
    // The first click makes the rows higher, so another row lies below the pointer when the second
    // one comes.
    data->onClick = [this] { table->setRowHeight(40); };
    const platform::PixelPoint place = at(3);
    desktop.click(place);
    // If the row had not moved, the rest would prove nothing.
    ASSERT_NE(at(3).y, place.y);
    desktop.click(place, platform::PointerButton::Left, 2);
    EXPECT_EQ(getSelection(), "3");
    EXPECT_EQ(data->takeLog(), "selected; click; twice; ");
    data->onClick = nullptr;
    // Here no first click went before at this place, so the row below the pointer counts.
    desktop.click(at(0), platform::PointerButton::Left, 2);
    EXPECT_EQ(getSelection(), "0") << "elsewhere";
}

TEST_F(ZKTableViewTest, ADragSelectsAllRowsFromTheFirstToThePointer) {
    table->setMultipleSelectionAllowed(true);
    // Presses on the first row, moves through the others and releases on the last. All but the
    // press is queued beforehand, to be run while the table follows the pointer.
    const auto dragThrough = [&](std::vector<int> rows) {
        for (size_t index = 1; index < rows.size(); ++index)
            desktop.later([this, row = rows[index]] { desktop.movePointer(at(row)); });
        desktop.later([this, row = rows.back()] { desktop.release(at(row)); });
        desktop.press(at(rows.front()));
    };
    // The pointer jumps from row 1 to row 4, and the rows it has skipped are selected as well.
    dragThrough({1, 4});
    EXPECT_EQ(getSelection(), "1 2 3 4");
    // Rows that the pointer leaves on its way back are let go: 5 to 1 and back to 3 keeps 5, 4 and
    // 3.
    dragThrough({5, 1, 3});
    EXPECT_EQ(getSelection(), "5 4 3");
    // Passing the first row turns the range around, so 3, 4 and 5 are given up for 1 and 0.
    dragThrough({2, 5, 0});
    EXPECT_EQ(getSelection(), "2 1 0");
}

TEST_F(ZKTableViewTest, KeysMoveTheSelection) {
    desktop.click(at(3));
    data->takeLog();
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(getSelection(), "4");
    // The first of these two goes to row 5, the last one, and the second has nowhere to go.
    desktop.pressKey(platform::Key::Down);
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(getSelection(), "5");
    table->deselectAll();
    // With nothing selected, Up begins at the last row.
    desktop.pressKey(platform::Key::Up);
    EXPECT_EQ(getSelection(), "5");
    EXPECT_THAT(data->takeLog(), EndsWith("selected; selected; click; "));
}

TEST_F(ZKTableViewTest, ADoubleClickSendsItsOwnActionOrTheOther) {
    // Without an action of its own, a double click sends the ordinary one. With one, set below, it
    // sends that instead, not both.
    desktop.click(at(1), platform::PointerButton::Left, 2);
    EXPECT_EQ(data->takeLog(), "selected; click; ");
    table->setDoubleClickActionName("doubleClick"_zk);
    table->setDoubleClickResponder(data);
    desktop.click(at(2), platform::PointerButton::Left, 2);
    EXPECT_EQ(data->takeLog(), "selected; twice; ");
}

TEST_F(ZKTableViewTest, AnActionMayRemoveTheTable) {
    // Takes away the view and the test's own reference while the table is still busy with the
    // pointer. The drag has to run to its end nevertheless.
    data->onClick = [this] {
        scrollView->removeFromSuperview();
        table = nullptr;
    };
    const platform::PixelPoint place = at(1);
    desktop.dragPointer(place, {place.x, place.y + 40});
    EXPECT_EQ(table, nullptr);
}

TEST_F(ZKTableViewTest, CopiesRowsAsTheyAreSeen) {
    table->setTextExportEnabled(true);
    table->setMultipleSelectionAllowed(true);
    table->performAction(ZKAction::actionWithName("ZKSelectAll"_zk));
    EXPECT_EQ(getSelection(), "0 1 2 3 4 5");
    table->deselectAll();
    // Rows are copied in the order in which they were selected, 4 before 1, with tabs between
    // cells and line ends between rows.
    table->selectRow(4, true);
    table->selectRow(1, true);
    EXPECT_EQ(table->getSelectedRowsAsText()->getUTF8String(), "59\tOstinato, dotted\t1-2\n56\tMissing file\t3-4");
}

// -- Columns

TEST_F(ZKTableViewTest, ColumnsShareTheWidth) {
    // Each case starts from three columns of 100. What cannot be shared evenly goes to the first
    // ones: 301 has 1 too much, which widens the first column, and 298 lacks 2, which the first
    // two give up. At 50 all stop at their least width of 20, though that makes 60.
    struct {
        float width;
        std::vector<float> widths;
    } const cases[] = {{330, {110, 110, 110}}, {301, {101, 100, 100}}, {50, {20, 20, 20}}, {298, {99, 99, 100}}};
    // A scroller would take its own part of the width and upset the sums.
    scrollView->setHasVerticalScroller(false);
    for (const auto& [width, widths] : cases) {
        for (int index = 0; index < 3; ++index)
            getColumn(index)->setWidth(100);
        scrollView->setFrameSize({width, 160});
        table->sizeColumnsToFit();
        EXPECT_THAT(std::vector({getColumn(0)->getWidth(), getColumn(1)->getWidth(), getColumn(2)->getWidth()}),
                    Pointwise(FloatEq(), widths))
            << width;
    }
    table->setIntercellSpacing(4, 1);
    scrollView->setFrameSize({50, 160});
    table->sizeColumnsToFit(); // there is an end, though it does not fit
    EXPECT_EQ(getColumn(2)->getWidth(), 20);
}

TEST_F(ZKTableViewTest, TakesTheRoomOfAScrollerThatHasNothingToScroll) {
    const ProductLook look;
    table->setFillsScrollView(true);
    table->reloadData();
    EXPECT_EQ(table->getFrame().width, 300);
    EXPECT_EQ(colorAt(scrollView, {290, 150}), skin::ground) << "below the last row";
    for (int32_t key = 0; key < 20; ++key)
        data->add("One more", key, "1-2");
    table->reloadData();
    // The 26 rows are higher than the view, so a scroller appears and takes 16 of the 300.
    EXPECT_EQ(table->getFrame().width, 284);
    EXPECT_EQ(scrollView->getVerticalScroller()->getFrame().x, 284);
    data->rows.resize(2);
    table->reloadData();
    EXPECT_EQ(table->getFrame().width, 300);
    // This is 295 from the left edge, within the strip from 284 to 300 that the scroller had. The
    // table must have the click now.
    desktop.click({595, 225}); // where the scroller was
    EXPECT_EQ(table->getSelectedRow(), 0);
}

TEST_F(ZKTableViewTest, RemembersColumnsByTheirNames) {
    const auto getTitles = [this] {
        std::string titles;
        for (ZKTableColumn* column : ZKEach<ZKTableColumn>(table->getColumns()))
            titles += column->getTitle()->getUTF8String() + " ";
        return titles;
    };
    // The saved state names columns by their identifiers, so each one needs its own.
    for (int index = 0; index < 3; ++index)
        getColumn(index)->setIdentifier(getColumn(index)->getTitle());
    const ZKRef<ZKTableColumn> name = getColumn(1);
    name->setWidth(123);
    // Output goes to the front, which leaves Key at index 1 to be hidden. The state thus holds
    // Output, then Name with a width of 123, and Key as hidden.
    table->moveColumn(2, 0);
    table->hideColumn(getColumn(1));
    EXPECT_EQ(getTitles(), "Output Name ");
    const ZKRef<ZKObject> state = table->getGeometryValue();

    // Undoes all that the state remembers and adds a column it does not know.
    table->showColumn(ZKEach<ZKTableColumn>(table->getHiddenColumns()).begin().operator*(), 0);
    table->moveColumn(2, 1);
    addColumn("New", 30);
    name->setWidth(50);
    EXPECT_EQ(getTitles(), "Key Name Output New ");
    table->setGeometryValue(state);
    // New is not in the state, so it is kept and stands behind the known ones.
    EXPECT_EQ(getTitles(), "Output Name New ");
    EXPECT_EQ(name->getWidth(), 123);
    EXPECT_EQ(table->getHiddenColumns()->getCount(), 1);

    const auto read = [](const char* text) {
        return ZKDictionary::createWithPropertyListData(
            ZKData::createWithBytes(text, static_cast<int32_t>(std::strlen(text))));
    };
    // A state may hold nonsense: a negative width, a column named twice, an entry without a name
    // and one that is no dictionary. The first Name counts and keeps its old width, the rest is
    // passed over, and columns that are not mentioned follow behind.
    table->setGeometryValue(read("{columns = ({identifier = Name; width = -5;}, {identifier = Name;}, {}, 7);}"));
    EXPECT_EQ(getTitles(), "Name Output New ");
    EXPECT_EQ(name->getWidth(), 123);

    // Removing a column works for a hidden one, too.
    table->removeColumn(ZKEach<ZKTableColumn>(table->getHiddenColumns()).begin().operator*());
    EXPECT_EQ(table->getHiddenColumns()->getCount(), 0);
}

// -- Editing

TEST_F(ZKTableViewTest, TextIsEditedInItsCell) {
    getColumn(1)->setEditable(true);
    desktop.click(at(1, 1), platform::PointerButton::Left, 2);
    keep("table-editing");
    desktop.type(u"Canon");
    desktop.pressKey(platform::Key::Enter, u"\r");
    // The clicks are logged as well, so only a part of the log is compared.
    EXPECT_THAT(data->takeLog(), HasSubstr("set 1 Name Canon; "));
    EXPECT_TRUE(table->isFirstResponder());

    // Row 1 is still selected from before. Escape gives up the new text, and the value stays
    // Canon.
    table->performAction(ZKAction::actionWithName("ZKStartEditingSelectedRowAction"_zk));
    desktop.type(u"Fugue");
    desktop.pressKey(platform::Key::Escape, u"\x1B");
    EXPECT_THAT(data->rows[1]["Name"]->getObjectDescription()->getUTF8String(), "Canon");

    // Row 2 may not be edited, and below the last row there is no cell. What is typed in either
    // place must not be stored.
    data->lockedRow = 2;
    desktop.click(at(2, 1), platform::PointerButton::Left, 2);
    desktop.type(u"x");
    desktop.click({at(0, 1).x, at(5, 1).y + 20}, platform::PointerButton::Left, 2); // below the last row
    desktop.type(u"x");
    EXPECT_THAT(data->takeLog(), Not(HasSubstr("set 2")));
}

class ZKTableViewNumbersTest : public ZKTableViewTest {
protected:
    ZKTableViewNumbersTest() {
        const ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
        // The cell shows fewer digits than the number has, so storing the text that is seen would
        // change the value.
        formatter->setPrecision(1);
        const ZKRef<ZKTableTextDataField> cell = ZKNew<ZKTableTextDataField>();
        cell->setFormatter(formatter);
        getColumn(0)->setDataPrototype(cell);
        getColumn(0)->setEditable(true);
    }
};

TEST_F(ZKTableViewNumbersTest, ACellThatIsOnlyLookedAtKeepsItsValue) {
    data->rows[1]["Key"] = ZKNumber::createWithFloat(1.2345f);
    data->rows[2]["Key"] = nullptr;
    table->reloadData();
    // One row has a number that is shown shortened, the other no value at all. Each is opened and
    // left with all three keys and no typing.
    for (const int32_t row : {1, 2})
        for (const auto& [key, text] :
             {std::pair{platform::Key::Enter, u"\r"}, {platform::Key::Tab, u"\t"}, {platform::Key::Escape, u"\x1B"}}) {
            desktop.click(at(row, 0), platform::PointerButton::Left, 2);
            // Makes sure that an edit has begun, as otherwise the missing "set" would mean
            // nothing.
            EXPECT_EQ(table->getEditedRow(), row);
            desktop.pressKey(key, text);
        }
    desktop.click(at(5, 0));
    EXPECT_THAT(data->takeLog(), Not(HasSubstr("set")));
}

TEST_F(ZKTableViewNumbersTest, ACellIsNotLeftWithWhatCannotBeRead) {
    for (const auto& [key, text] : {std::pair{platform::Key::Enter, u"\r"}, {platform::Key::Tab, u"\t"}}) {
        // Without a column the edit goes to one that is editable, here the first.
        table->editCell(1, nullptr);
        // The last character is a letter, not a zero, so the text is no number. Enter and Tab then
        // keep the edit open, and only Escape ends it.
        desktop.type(u"12O");
        desktop.pressKey(key, text);
        EXPECT_EQ(table->getEditedRow(), 1);
        desktop.pressKey(platform::Key::Escape, u"\x1B");
    }
    EXPECT_EQ(data->takeLog(), "");
}

/// Lets go of the table's data when its window is about to close, as those do that own them.
class ForgetfulController : public ZKViewController {
public:
    bool windowShouldClose() override {
        table->setDataSource(nullptr);
        // Lets the window go on closing.
        return true;
    }
    ZKTableView* table = nullptr;
};

// The text has to be stored before windowShouldClose() is called, because the table has no data
// source afterwards.
TEST_F(ZKTableViewTest, TakesWhatWasTypedWhenItsWindowIsClosed) {
    const auto controller = ZKNew<ForgetfulController>();
    controller->table = table;
    window->setWindowController(controller);
    window->setClosesWindowControllerWhenPerformingClose(true);
    getColumn(1)->setEditable(true);
    desktop.click(at(1, 1), platform::PointerButton::Left, 2);
    desktop.type(u"Canon");
    desktop.pressCloseButton(*window->getRootView()->getPlatformWindow());
    EXPECT_THAT(data->takeLog(), HasSubstr("set 1 Name Canon; "));
    // The controller is local to the test while the window belongs to the fixture, so the window
    // has to let go of it here.
    window->setWindowController(nullptr);
}

TEST_F(ZKTableViewTest, TheTabKeyGoesFromCellToCell) {
    getColumn(1)->setEditable(true);
    data->lockedRow = 1;
    table->editCell(0, nullptr);
    desktop.type(u"A");
    // Tab stores the text and opens the next cell that may be edited. Row 1 is locked, so that is
    // row 2.
    desktop.pressKey(platform::Key::Tab, u"\t");
    EXPECT_EQ(table->getEditedRow(), 2);
    desktop.type(u"B");
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_THAT(data->takeLog(), AllOf(HasSubstr("set 0 Name A; "), HasSubstr("set 2 Name B; ")));
}

TEST_F(ZKTableViewTest, AnEditGoesToTheRowWhereItBegan) {
    getColumn(1)->setEditable(true);
    table->editCell(4, nullptr);
    desktop.type(u"Canon");
    // Two rows above the edited one are gone, so it has moved from row 4 to row 2, and the text
    // must follow it there.
    data->rows.erase(data->rows.begin(), data->rows.begin() + 2); // somebody else changes the model meanwhile
    table->reloadData();
    keep("table-editing-moved");
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(data->takeLog(), "set 2 Name Canon; ");

    // Four rows are left, and the last one is being edited. It is then removed, so the text has
    // nowhere to go and is dropped.
    table->editCell(3, nullptr);
    desktop.type(u"Fugue");
    data->rows.pop_back();
    table->reloadData();
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(data->takeLog(), "");
}

TEST_F(ZKTableViewNumbersTest, AClickLeavesTheKeysToTheTableAlsoWhereNumbersAreDragged) {
    // Such a field can take the pointer for itself. After a single click the table must still have
    // the keys, so that Down moves on from row 1 to row 2. A double click still edits.
    ZKCast<ZKTextField>(getColumn(0)->getDataPrototype())->setDragAndEditEnabled(true);
    getColumn(0)->setDataPrototypeTracksMouseDown(true);
    desktop.click(at(1, 0));
    EXPECT_TRUE(table->isFirstResponder());
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(table->getSelectedRow(), 2);
    data->takeLog();
    desktop.click(at(1, 0), platform::PointerButton::Left, 2);
    desktop.type(u"7");
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_THAT(data->takeLog(), HasSubstr("set 1 Key 7"));
}

TEST_F(ZKTableViewTest, AnEditStaysInItsCellWhenTheTableIsResized) {
    getColumn(2)->setEditable(true);
    table->editCell(1, nullptr);
    scrollView->setFrameSize({200, 160});
    // The field of the edit is the last subview of the table. It has to follow its cell as the
    // columns get narrower.
    const ZKRect field = table->getSubviews()->getLastObject<ZKView>()->getFrame();
    EXPECT_TRUE(ZKRectContainsRect(table->getRectOfCell(1, 2), field));
}

TEST_F(ZKTableViewTest, AControlInACellIsClicked) {
    ZKTableColumn* column = addColumn("On", 20);
    const ZKRef<ZKTableBoolDataField> box = ZKNew<ZKTableBoolDataField>();
    column->setDataPrototype(box);
    column->setDataPrototypeTracksMouseDown(true);
    // Makes room for the new column, which has index 3, so that it can be clicked.
    table->sizeColumnsToFit();
    // The row is selected and the action sent before the box stores its new value.
    desktop.click(at(2, 3));
    EXPECT_EQ(data->takeLog(), "selected; click; set 2 On 1; ");
    keep("table-check-boxes");
    // Released away from the box where it was pressed, the pointer changes no value. The row is
    // selected nevertheless.
    desktop.dragPointer(at(3, 3), at(5, 3));
    EXPECT_EQ(data->takeLog(), "selected; click; ");
    data->onClick = [this] { // the control stays with the row that was clicked
        data->onClick = nullptr;
        data->rows.erase(data->rows.begin());
        table->reloadData();
    };
    // The action removes row 0 in the middle of this click, so the clicked row is now row 1. Its
    // box was switched on above and goes off here.
    desktop.click(at(2, 3));
    EXPECT_THAT(data->takeLog(), HasSubstr("set 1 On 0; "));
    data->add("Canon", 54, "1-2");
    table->reloadData();
    table->setCurrentCell(4, column);
    keep("table-current-cell");
    desktop.pressKey(platform::Key::Space, u" ");
    // Leaves the current cell, so that Down moves the selected row again.
    desktop.pressKey(platform::Key::Escape, u"\x1B");
    desktop.pressKey(platform::Key::Down);
    EXPECT_THAT(data->takeLog(), EndsWith("selected; click; "));
}

TEST_F(ZKTableViewTest, AMenuInACellIsOpened) {
    const ZKRef<ZKTablePopUpDataField> popUp = ZKNew<ZKTablePopUpDataField>();
    // The value of the cell is the index of a title, which is why the second one is stored as 1.
    popUp->setItemTitles(ZKList::createWithObjects("1-2"_zk, "3-4"_zk, "5-6"_zk));
    getColumn(2)->setDataPrototype(popUp);
    getColumn(2)->setDataPrototypeTracksMouseDown(true);
    keep("table-menus");
    // The release comes while the menu is open and leaves it open. Down then goes from the first
    // item to the second, and Enter takes it.
    desktop.later([this] { desktop.release(at(1, 2)); });
    desktop.later([this] {
        keep("table-menu-open");
        desktop.pressKey(platform::Key::Down);
    });
    desktop.later([this] { desktop.pressKey(platform::Key::Enter, u"\r"); });
    desktop.press(at(1, 2));                                         // "1-2" is chosen there
    EXPECT_EQ(data->takeLog(), "selected; click; set 1 Output 1; "); // the second one
}

// -- Looks

TEST_F(ZKTableViewTest, IsSeenInItsStates) {
    keep("table");
    desktop.click(at(1, 1));
    data->markedRow = 4;
    // The data has changed without the table knowing, so it has to be told to draw again.
    table->setNeedsDisplay();
    keep("table-selected");
    // The header takes 20 and a row 16: the first place is in row 1, which was clicked, the second
    // in row 0.
    EXPECT_NE(pixel(2, 20 + 16 + 2), pixel(2, 20 + 2)); // the selected row has a colour
    window->getRootView()->makeFirstResponder(window->getRootView());
    keep("table-without-keyboard");
}

TEST_F(ZKTableViewTest, HasTheLookOfTheInstrument) {
    const ProductLook look;
    getColumn(1)->setSortingAllowed(true);
    getColumn(1)->setIsSorting(true);
    getColumn(1)->setEditable(true);
    addColumn("On", 20)->setDataPrototype(ZKNew<ZKTableBoolDataField>());
    table->setColumnSelectionEnabled(true);
    table->sizeColumnsToFit();
    keep("product-table");
    desktop.click(at(1, 1));
    keep("product-table-selected");
    EXPECT_EQ(colorAt(scrollView, {170, 43}), skin::accent);
    window->getRootView()->makeFirstResponder(window->getRootView());
    keep("product-table-without-keyboard");
    // The selected row has the accent colour only while the table has the keyboard, which the root
    // view has just taken.
    EXPECT_NE(colorAt(scrollView, {170, 43}), skin::accent);
    table->editCell(2, nullptr);
    keep("product-table-editing");
    table->setCurrentCell(3, getColumn(3));
    keep("product-table-current-cell");
    table->selectColumn(getColumn(2));
    keep("product-table-selected-column");
}

// -- Rows that are dragged

TEST_F(ZKTableViewTest, RowsAreDraggedToAnotherPlace) {
    table->setRowReorderingAllowed(true);
    const auto drag = [this](int from, int to, int dy) {
        // Moves the drop 5 up or down from the usual place in the row, which decides between its
        // upper and its lower edge.
        const platform::PixelPoint end{at(to).x, at(to).y + dy};
        // A small first move, so that the press becomes a drag before the pointer goes to its end.
        desktop.later([=, this] { desktop.movePointer({at(from).x, at(from).y + 8}); });
        desktop.later([=, this] { desktop.movePointer(end); });
        desktop.later([=, this] {
            keep("table-row-move");
            desktop.release(end);
        });
        desktop.press(at(from));
        table->reloadData();
    };
    // The drop is above row 4, but the place is counted without the dragged row, hence 3.
    drag(1, 4, -5);
    EXPECT_THAT(data->takeLog(), HasSubstr("move 1 to 3; "));
    EXPECT_EQ(getSelection(), "3");
    // Upwards no row in front is missing, so the drop above row 1 gives 1.
    drag(3, 1, -5);
    EXPECT_THAT(data->takeLog(), HasSubstr("move 3 to 1; "));
    drag(2, 2, 5); // to its own lower edge
    EXPECT_THAT(data->takeLog(), Not(HasSubstr("move")));
}

TEST(ZKTableDataFieldTest, ShowsEachValueAndNeverTheOneBefore) {
    const ZKPoolScope pool;
    const auto field = ZKNew<ZKTableDataField>();
    const auto show = [&](ZKObject* value) {
        field->setObjectValue(value);
        // Tells a missing text from an empty one.
        ZKString* text = field->getStringValue();
        return text ? text->getUTF8String() : "nothing";
    };
    EXPECT_EQ(show("Bass"_zk), "Bass");
    EXPECT_EQ(show(ZKNumber::createWithInt(7)), "7");
    // The field keeps the number itself and not only its text.
    EXPECT_EQ(ZKIntFromObject(field->getObjectValue()), 7);
    field->setObjectValue(ZKNumber::createWithFloat(7.5f));
    EXPECT_EQ(ZKFloatFromObject(field->getObjectValue()), 7.5f);
    // No value gives an empty text, not the one shown before.
    EXPECT_EQ(show(nullptr), "");
    const auto box = ZKNew<ZKTableBoolDataField>();
    box->setObjectValue(ZKNumber::createWithBool(true));
    // Likewise a box that was on goes off when it gets no value.
    box->setObjectValue(nullptr);
    EXPECT_EQ(ZKIntFromObject(box->getObjectValue()), 0);
}

} // namespace
