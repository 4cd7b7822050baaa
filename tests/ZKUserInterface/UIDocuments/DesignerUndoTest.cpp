#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Tables/ZKTableHeaderView.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKTabView.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

/// Views in a window that is being designed.
class DesignerUndoTest : public testing::Test, protected WindowFixture {
protected:
    DesignerUndoTest() {
        window->setContentSize({400, 300});
        context->setUndoManager(undoManager);
    }
    ~DesignerUndoTest() override {
        context->unregisterAllObjects();
        window->getRootView()->breakResponderChain();
    }

    template <class View>
    ZKRef<View> add() {
        ZKRef<View> view = ZKNew<View>();
        view->setFrame({10, 10, 200, 100});
        window->addSubview(view);
        context->insertObject(view);
        return view;
    }
    /// Does it, takes it back, makes it again and takes it back; the state is what can be seen of the view.
    template <class Edit, class State>
    void check(const char* name, Edit edit, State getState) {
        SCOPED_TRACE(name);
        undoManager->closeCurrentFrame();
        const auto before = getState();
        edit();
        undoManager->closeCurrentFrame();
        const auto after = getState();
        EXPECT_NE(before, after);
        for (int32_t turn = 0; turn < 2; ++turn) {
            undoManager->undo();
            window->displayIfNeeded();
            EXPECT_EQ(getState(), before);
            undoManager->redo();
            window->displayIfNeeded();
            EXPECT_EQ(getState(), after);
        }
        undoManager->undo();
    }

    ZKRef<ZKEditingContext> context = ZKNew<ZKEditingContext>();
    ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
};

TEST_F(DesignerUndoTest, TakesBackWhatFollowedFromAnEditOfATable) {
    const auto table = add<ZKTableView>();
    table->addColumnWithTitle("Name"_zk, 50);
    table->addColumnWithTitle("Key"_zk, 50);
    const auto getColumns = [&] {
        std::string titles;
        for (ZKTableColumn* column : ZKEach<ZKTableColumn>(table->getColumns()))
            titles += (column->getTitle() ? column->getTitle()->getUTF8String() : "") +
                      (column->getTableView() == table ? ", " : " without table, ");
        table->reloadData();
        return titles;
    };
    check(
        "more columns", [&] { table->_editNumberOfColumns(4); }, getColumns);
    check(
        "fewer columns", [&] { table->_editNumberOfColumns(1); }, getColumns);
}

TEST_F(DesignerUndoTest, TakesBackWhatFollowedFromAnEditOfTabs) {
    const auto tabs = add<ZKTabView>();
    const ZKRef<ZKTabViewItem> first = ZKNew<ZKTabViewItem>();
    const ZKRef<ZKTabViewItem> second = ZKNew<ZKTabViewItem>();
    tabs->insertItemAtIndex(first, 0);
    const auto getItems = [&] {
        return std::tuple(tabs->getItems()->getCount(), first->getTabView() == tabs, second->getTabView() == tabs,
                          tabs->getSelectedItem());
    };
    check(
        "insert", [&] { tabs->_editByInsertingItemAtIndex(second, 0); }, getItems);
    check(
        "remove", [&] { tabs->_editByRemoveItem(first); }, getItems);
    check(
        "mode", [&] { tabs->_editShowsTabs(tabs->getControlMode() == ZKTabView::NoControl); },
        [&] { return std::pair(tabs->getControlMode(), tabs->getSubviews()->getCount()); });
}

TEST_F(DesignerUndoTest, TakesBackWhatFollowedFromAnEditOfControls) {
    const auto matrix = add<ZKControlMatrix>();
    const auto getCells = [&] {
        auto* last = matrix->getSubviews()->getLastObject<ZKView>();
        return std::pair(matrix->getSubviews()->getCount(), ZKStringFromRect(last->getFrame())->getUTF8String());
    };
    check(
        "size",
        [&] {
            matrix->_editMatrixSize({3, 2});
        },
        getCells);
    check(
        "prototype", [&] { matrix->_editPrototype(ZKNew<ZKSwitchButton>().get()); },
        [&] { return ZKCast<ZKButton>(matrix->getPrototype()) != nullptr; });
    check(
        "mode", [&] { matrix->_editMatrixMode(ZKControlMatrix::BitMask); },
        [&] { return matrix->getSubviews()->getLastObject<ZKControl>()->getTag(); });
    matrix->setMatrixSize(2, 2);
    check(
        "spacing",
        [&] {
            matrix->_editIntercellSpacing({9, 9});
        },
        getCells);
    const auto button = add<ZKButton>();
    check(
        "button", [&] { button->_editButtonType(ZKButton::Toggle); },
        [&] { return std::pair(button->getButtonType(), button->getToggleValueOnSendingAction()); });
}

} // namespace
