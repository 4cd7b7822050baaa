/*
 * Tries out the keyboard table on its own: which rows it lights, when it sends note actions, when
 * it selects a row and when it asks for an edit. Simulated pointer input goes into the window, and
 * what the table sends or posts ends as text in one log that the tests take and compare. A press
 * comes back only once its tracking has ended, so whatever has to happen meanwhile is queued with
 * desktop.later beforehand. Keys run upwards and rows downwards, so row 0 is the highest key.
 */
#include "Orvo/UserInterface/Panel/OVKeyboardTableView.h"

#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Tables/ZKTableDataField.h"
#include "ZKUserInterface/Tables/ZKTablePopUpDataField.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// What stands behind the table: it knows the keys, and writes down which are played.
class SampleKeys : public ZKResponder, public ZKTableViewDataSource {
public:
    int32_t getNumberOfRows(ZKTableView*) override { return 37; }
    ZKObject* getObjectValue(ZKTableView*, int32_t row, ZKTableColumn* column) override {
        if (row % 5 == 1)
            return ""_zk;
        return column->getTitle()->isEqual("IO"_zk) ? "1-2"_zk : ZKString::createWithFormat("Air %02i, rising", row);
    }
    // Whatever does not end in NoteOnAction is written down as an off. The row comes from the user
    // info, so a press in row 5 gives "on 5; ".
    void performAction(ZKAction* action) override {
        log += action->getName()->hasSuffix("NoteOnAction"_zk) ? "on " : "off ";
        log += std::to_string(action->getUserInfo()->getObjectForKey<ZKNumber>("row"_zk)->getIntValue()) + "; ";
    }
    void handleNotification(ZKNotification*) override { log += "edit; "; }
    // Empties the log as it hands it out, so that each expectation sees only what came since the
    // last one.
    std::string takeLog() { return std::exchange(log, {}); }

    std::string log;
};

/// The table as the panel has it, at the window's upper left corner: (300, 200).
class OVKeyboardTableViewTest : public Test, protected WindowFixture {
protected:
    OVKeyboardTableViewTest() {
        // 37 rows of 16 pixels, 15 of row height and 1 of spacing, fill the height exactly. The
        // arithmetic in at() and in the pixel checks rests on this.
        window->setContentSize({255, 37 * 16});
        addColumn("K", 26, ZKNew<ZKTableDataField>());
        addColumn("Age", 166, ZKNew<ZKTableDataField>());
        addColumn("IO", 45, ZKNew<ZKTablePopUpDataField>());
        table->getColumnAtIndex(2)->setDataPrototypeTracksMouseDown(true);
        table->setRowHeight(15);
        table->setIntercellSpacing(0, 1);
        table->setDrawsHorizontalGrid(false);
        table->setDrawsVerticalGrid(false);
        table->setDropEnabled(true);
        panel->setFrame(window->getRootView()->getBounds());
        panel->setNextResponder(keys);
        panel->addSubview(table);
        window->addSubview(panel);
        table->setFrameSize({255, 37 * 16});
        table->setDataSource(keys);
        table->reloadData();
        ZKNotificationCenter::getDefaultCenter()->addObserver(keys, "OVKeyboardTableViewInitsEdit"_zk, table);
    }
    // The window belongs to the base fixture and is destroyed after the members of this class, so
    // its views can outlive keys. The links to keys are therefore cut here, while everything still
    // exists.
    ~OVKeyboardTableViewTest() override {
        panel->setNextResponder(nullptr);
        table->breakResponderChain();
        table->setDataSource(nullptr);
    }

    void addColumn(const char* title, float width, const ZKRef<ZKControl>& cell) {
        table->addColumnWithTitle(ZKString::createWithCString(title), width);
        table->getColumnAtIndex(table->getNumberOfColumns() - 1)->setDataPrototype(cell);
    }
    // Turns a row into a desktop point halfway down that row: at(10, 5) is (310, 287). An x below
    // 26 is in the first column, which plays; x 100 is in the second, which selects.
    static platform::PixelPoint at(int x, int row) { return {300 + x, 200 + 16 * row + 7}; }
    std::string getLitRows() {
        std::string rows;
        for (int32_t row = 0; row < 128; ++row)
            if (table->isRowHighlighted(row))
                rows += std::to_string(row) + " ";
        return rows;
    }

    ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleKeys> keys = ZKNew<SampleKeys>();
    ZKRef<ZKView> panel = ZKNew<ZKView>();
    ZKRef<OVKeyboardTableView> table = ZKNew<OVKeyboardTableView>();
};

TEST_F(OVKeyboardTableViewTest, LightsKeys) {
    std::vector<uint8_t> held(37); // from key 36 on
    // Index 0 is key 36 and belongs to the bottom row, so the row is 36 minus the index: 0, 24 and
    // 36 light rows 36, 12 and 0.
    held[0] = held[24] = held[36] = 1;
    table->setKeyStates(held);
    EXPECT_EQ(getLitRows(), "0 12 36 ");
    table->selectRow(3);
    window->displayIfNeeded();
    keepPicture(window->getRootView()->getPlatformWindow()->picture(), "key-table");
    const platform::Color accent = 0xFF8FD67E;
    EXPECT_EQ(pixel(22, 12 * 16 + 7), accent);
    EXPECT_NE(pixel(22, 13 * 16 + 7), accent);
    // Each call replaces the rows lit before it. Ranges are cut to 0 to 127, so five rows from -3
    // leave 0 and 1, and a count of zero or less lights nothing.
    const struct {
        int32_t first, count;
        const char* rows;
    } cases[] = {{-3, 5, "0 1 "}, {126, 10, "126 127 "}, {4, 1, "4 "}, {5, -1, ""}, {200, 3, ""}, {0, 0, ""}};
    for (const auto& [first, count, rows] : cases) {
        table->highlightRows(first, count);
        EXPECT_EQ(getLitRows(), rows) << first;
    }
    window->displayIfNeeded();
    EXPECT_NE(pixel(22, 12 * 16 + 7), accent);

    table->highlightRows(7, 2);
    table->dragExited(ZKNew<ZKDraggingInfo>());
    EXPECT_EQ(getLitRows(), "0 12 36 ") << "as they are still held";
}

TEST_F(OVKeyboardTableViewTest, PlaysTheKeyThatIsPressed) {
    // The pointer wanders to row 9 before it is let go, yet the note that ends is that of row 5,
    // where the press began.
    desktop.later([this] { desktop.movePointer(at(10, 9)); });
    desktop.later([this] {
        EXPECT_EQ(keys->takeLog(), "on 5; ");
        desktop.release(at(10, 9));
    });
    desktop.press(at(10, 5));
    EXPECT_EQ(keys->takeLog(), "off 5; ");
    EXPECT_EQ(table->getSelectedRow(), -1);

    desktop.click(at(100, 5));
    EXPECT_EQ(table->getSelectedRow(), 5);
    EXPECT_EQ(keys->takeLog(), "");
}

TEST_F(OVKeyboardTableViewTest, EndsTheNoteWhateverHappensMeanwhile) {
    // Each accident has to bring exactly one off. A second one, sent by the release that follows,
    // would turn up in the log of the next round. Closing the window stands last because the other
    // accidents need it open.
    const std::function<void()> accidents[] = {
        [this] { window->getRootView()->cancelTracking(); },
        [this] {
            window->getRootView()->endTracking(); // as a question does
            EXPECT_EQ(keys->log, "on 5; off 5; ");
        },
        [this] {
            panel->setNextResponder(nullptr); // as the panel does when the host closes it
            panel->removeFromSuperview();
            EXPECT_EQ(keys->log, "on 5; off 5; "); // while the instrument is still there
            window->addSubview(panel);
            panel->setNextResponder(keys);
            desktop.release(at(10, 5));
        },
        [this] { window->close(); },
    };
    for (const auto& accident : accidents) {
        desktop.later(accident);
        desktop.press(at(10, 5));
        EXPECT_EQ(keys->takeLog(), "on 5; off 5; ");
        desktop.release(at(10, 5));
    }
}

TEST_F(OVKeyboardTableViewTest, OpensAPhraseWithADoubleClick) {
    const auto takeLog = [this] {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return keys->takeLog();
    };
    desktop.click(at(100, 3));
    EXPECT_EQ(takeLog(), "");
    // The edit is announced by a queued notification, which is why takeLog fires the queue first.
    // The table itself opens no editor, so no row is being edited afterwards.
    desktop.click(at(100, 3), platform::PointerButton::Left, 2);
    EXPECT_EQ(takeLog(), "edit; ");
    EXPECT_EQ(table->getEditedRow(), -1);
}

} // namespace
