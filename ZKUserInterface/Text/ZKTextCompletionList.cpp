/*
 * Builds a menu-style window with a scroll view and a one-column table once, and uses it again for
 * each showing. To show the list replaces the items, reloads the table, and then sizes and places
 * the window at the lower edge of the given view. The table asks this object for its rows, so a
 * row number is also an index into _items. The responder is set while the list is shown and
 * cleared when it is hidden.
 */
#include "ZKUserInterface/Text/ZKTextCompletionList.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleterItem.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKTextCompletionList);

namespace {

constexpr int32_t mostVisibleRows = 5;
constexpr float narrowestColumn = 100;

} // namespace

void ZKTextCompletionList::initObject() {
    Inherited::initObject();
    _tableView = ZKNew<ZKTableView>();
    _tableView->addColumnWithTitle("Name"_zk, narrowestColumn);
    _tableView->getColumnAtIndex(0)->setMinWidth(narrowestColumn);
    ZKFitRowsToText(_tableView);
    _tableView->setDrawsHorizontalGrid(false);
    _tableView->setIntercellSpacing(0, 0);
    _tableView->setDataSource(this);
    _tableView->setActionName("chooseCompletion"_zk);

    _scrollView = ZKNew<ZKScrollView>();
    _scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    _scrollView->setBorderStyle(ZKAppearance::BlackBorder);
    _scrollView->setDocumentView(_tableView);

    _window = ZKNew<ZKWindow>();
    _window->initWithStyleMask(ZKWindow::Menu);
    _window->setTitle("Menu"_zk);
    _window->addSubview(_scrollView);
}

void ZKTextCompletionList::releaseObjects() {
    hide();
    // The table must not go on asking this object for rows once it is released.
    _tableView->setDataSource(nullptr);
    Inherited::releaseObjects();
}

void ZKTextCompletionList::setAllowsMultipleSelection(bool allowsMultipleSelection) {
    _tableView->setMultipleSelectionAllowed(allowsMultipleSelection);
}

ZKObject* ZKTextCompletionList::getObjectValue(ZKTableView*, int32_t row, ZKTableColumn*) {
    return _items[row]->getMenuTitle();
}

// -- The window

void ZKTextCompletionList::showBelowView(ZKView* view, ZKList* items, ZKResponder* responder) {
    _items->setList(items);
    _tableView->reloadData();
    _tableView->setResponder(responder);
    const ZKRect bounds = view->getBounds();
    const ZKPoint corner = view->convertPointToScreen({0, bounds.height});
    const int32_t rowCount = std::min(_items.getCount(), mostVisibleRows);
    // Three items with rows 16 high give 3 * 16 + 2 = 50. Eight items are held to five rows, which
    // gives 82, and get a scroller.
    const float height = static_cast<float>(rowCount) * _tableView->getRowHeight() + 2;
    const ZKSize size{std::max(bounds.width, narrowestColumn), height};
    _window->setContentRect({corner.x, corner.y, size.width, size.height});
    _scrollView->setHasVerticalScroller(_items.getCount() > mostVisibleRows);
    _scrollView->setFrame({0, 0, size.width, size.height});
    // Only now, as the column takes its width from the frame and the scroller that were set above.
    _tableView->sizeColumnsToFit();
    _tableView->selectRow(0);
    _window->makeFirstResponder(_tableView); // drawn as what the keys move
    _window->makeKeyAndOrderFront();
}

void ZKTextCompletionList::hide() {
    // Cleared even when the window is closed already, so that no responder of an earlier showing
    // stays behind.
    _tableView->setResponder(nullptr);
    if (_window->isVisible())
        _window->close();
}

bool ZKTextCompletionList::isVisible() const { return _window->isVisible(); }

// -- What is selected

ZKTextAutoCompleterItem* ZKTextCompletionList::getSelectedItem() const {
    const int32_t row = _tableView->getSelectedRow();
    // Both ends are checked, so a row that the list does not have gives null and not a bad index.
    return row >= 0 && row < _items.getCount() ? _items[row] : nullptr;
}

void ZKTextCompletionList::selectItem(ZKTextAutoCompleterItem* item) {
    if (const int32_t row = _items.indexOf(item); row != -1)
        _tableView->selectRow(row);
}

void ZKTextCompletionList::moveSelection(int32_t distance) {
    // With four items and row 3 selected, a distance of 1 gives 4 and nothing moves. The selection
    // does not wrap, and a jump that goes too far is dropped, not shortened.
    const int32_t row = _tableView->getSelectedRow() + distance;
    if (row >= 0 && row < _items.getCount())
        _tableView->selectRow(row);
}
