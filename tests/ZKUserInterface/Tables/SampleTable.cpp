/*
 * Sets up the table that tests work on and carries out the changes to its rows. The constructor
 * puts the table into a scroll view in the window, fills the model, and makes that one model data
 * source, delegate and receiver of the action. The remaining helpers turn cells into screen points
 * and the selection into text.
 */
#include "tests/ZKUserInterface/Tables/SampleTable.h"

#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZK_DESCRIBE(SampleRows).method<&SampleRows::click>("click").method<&SampleRows::doubleClick>("doubleClick");

// The keys of the map must equal the column titles, since values are looked up by title.
void SampleRows::add(const char* name, int32_t key, const char* output, bool isOn) {
    rows.push_back({{"Name", ZKString::createWithCString(name)},
                    {"Key", ZKNumber::createWithInt(key)},
                    {"Output", ZKString::createWithCString(output)},
                    {"On", ZKNumber::createWithBool(isOn)}});
}

// Takes the first number alone. The target counts in the list without the moved row, because
// erasing comes first: A B C D with 0 moved to 2 becomes B C A D.
bool SampleRows::moveRows(ZKStorage* numbers, int32_t row) {
    const int32_t from = *numbers->getElementAtIndex<int32_t>(0);
    log += "move " + std::to_string(from) + " to " + std::to_string(row) + "; ";
    auto moved = std::move(rows[static_cast<size_t>(from)]);
    rows.erase(rows.begin() + from);
    rows.insert(rows.begin() + row, std::move(moved));
    return true;
}

TableFixture::TableFixture() {
    window->setContentSize({300, 160});
    scrollView->setFrame({0, 0, 300, 160});
    window->addSubview(scrollView);
    scrollView->setHasVerticalScroller(true);
    scrollView->setDocumentView(table);
    table->setRowHeight(15);
    table->setShowsHeaderView(true);
    addColumn("Key", 40);
    addColumn("Name", 150);
    addColumn("Output", 70);
    const char* const names[] = {"Ending, quiet", "Ostinato, dotted", "Ostinato, plain",
                                 "Run down to A", "Missing file",     "Sigh, three notes"};
    // Keys count down from 60 to 55; even ones get "3-4" and odd ones "1-2".
    int32_t key = 60;
    for (const char* name : names) {
        data->add(name, key, key % 2 ? "1-2" : "3-4");
        --key;
    }
    table->setDataSource(data);
    table->setDelegate(data);
    table->setActionName("click"_zk);
    table->setResponder(data);
    table->reloadData();
    table->sizeColumnsToFit();
    // Drops whatever the setup has logged, so a test starts with an empty log.
    data->takeLog();
}

TableFixture::~TableFixture() {
    // The chain is taken apart while the table and its model still exist, before the references
    // below are dropped.
    if (window->isVisible())
        window->getRootView()->breakResponderChain();
    table = nullptr;
    scrollView = nullptr;
}

ZKTableColumn* TableFixture::addColumn(const char* title, float width) {
    table->addColumnWithTitle(ZKString::createWithCString(title), width);
    // The column just added is the last one.
    return table->getColumnAtIndex(table->getNumberOfColumns() - 1);
}

// The middle is converted to the screen first and cut to whole pixels after that.
platform::PixelPoint TableFixture::at(int32_t row, int32_t column) const {
    const ZKRect cell = table->getRectOfCell(row, column);
    const ZKPoint point = table->convertPointToScreen({cell.x + cell.width / 2, cell.y + cell.height / 2});
    return {static_cast<int>(point.x), static_cast<int>(point.y)};
}

std::string TableFixture::getSelection() const {
    // Rows 1 and 3 give "1 3"; without a selection the text is empty.
    std::string text;
    const ZKRef<ZKStorage> rows = table->getSelectedRowNumbers();
    for (int32_t index = 0; index < rows->getCount(); ++index)
        text += (index ? " " : "") + std::to_string(*rows->getElementAtIndex<int32_t>(index));
    return text;
}
