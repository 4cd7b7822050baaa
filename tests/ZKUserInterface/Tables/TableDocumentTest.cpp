/*
 * Loads a table from a document written as text and checks that its columns, hidden columns and
 * data field arrive connected. The same table is then selected in, shown, rearranged and drawn
 * without a data source.
 */
#include "ZKUserInterface/Tables/ZKOutlineView.h"
#include "ZKUserInterface/Tables/ZKTablePopUpDataField.h"
#include "tests/ZKUserInterface/UIDocuments/SampleUIDocument.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class TableDocumentTest : public Test, protected UIDocumentFixture {};

TEST_F(TableDocumentTest, TablesComeFromDocumentsWithTheirColumns) {
    // Keys that begin with "@" mostly name other objects by their "@id": "@columns" = 3 is the
    // list that holds columns 4 and 5.
    write("Table", R"("@rootObjects" = 1;)", R"(
        {"@id" = 1; "@isa" = ZKList; count = 1; "@0" = 2;},
        {"@id" = 2; "@isa" = ZKTableView; UIDObjectName = Table; rowHeight = 12; multipleSelectionAllowed = YES;
         intercellSpacing = "(ZKSize)2,1"; "@columns" = 3; "@hiddenColumns" = 7; "@dataSource" = 2;},
        {"@id" = 3; "@isa" = ZKList; count = 2; "@0" = 4; "@1" = 5;},
        {"@id" = 4; "@isa" = ZKTableColumn; title = Key; width = 30; identifier = pitch;},
        {"@id" = 5; "@isa" = ZKTableColumn; title = Output; width = 70; isEditable = YES; "@dataPrototype" = 6;},
        {"@id" = 6; "@isa" = ZKTablePopUpDataField;},
        {"@id" = 7; "@isa" = ZKList; count = 1; "@0" = 8;},
        {"@id" = 8; "@isa" = ZKTableColumn; title = Pan;})");
    ASSERT_TRUE(load("Table"));
    auto* table = find<ZKTableView>("Table");
    ASSERT_TRUE(table);
    ASSERT_EQ(table->getNumberOfColumns(), 2);
    EXPECT_EQ(table->getHiddenColumns()->getCount(), 1);
    EXPECT_EQ(table->getColumnAtIndex(1)->getTableView(), table);
    EXPECT_TRUE(table->getColumnAtIndex(1)->isEditable());
    EXPECT_TRUE(ZKCast<ZKTablePopUpDataField>(table->getColumnAtIndex(1)->getDataPrototype()));
    // 30 and 70 for the two columns and 2 for the gap between them; the hidden column adds
    // nothing.
    EXPECT_EQ(table->getTotalColumnWidth(), 102);
    EXPECT_EQ(table->getDataSource(), nullptr); // a table is none
    // There are no rows yet, but both numbers are kept. With true, the second is added to the
    // first.
    table->selectRow(1, true);
    table->selectRow(3, true);
    EXPECT_EQ(table->getSelectedRowNumbers()->getCount(), 2);
    window->addSubview(table);
    table->moveColumn(1, 0); // as the user may before there are any rows
    table->reloadData();
    window->displayIfNeeded();
    table->breakResponderChain();
    // The column is still found after it was moved and the responder chain broken.
    EXPECT_TRUE(table->getColumnWithIdentifier("pitch"_zk));
}

} // namespace
