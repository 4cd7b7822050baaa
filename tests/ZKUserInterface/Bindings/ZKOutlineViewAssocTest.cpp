/*
 * Shows a small tree of folders in an outline view and checks what passes between them through an
 * association. The group `objects` holds the top folders, `rows` takes what the outline shows, and
 * `column` supplies the names. The fixture fills the group, binds column and outline, then expands
 * all rows, so both tests start from the same five rows. Each test changes something through the
 * outline or the association and reads the tree back as one string.
 */
#include "ZKUserInterface/Bindings/ZKOutlineViewAssoc.h"

#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Bindings/ZKTableColumnAssoc.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

class SampleFolder : public ZKObject {
    ZK_OBJECT(SampleFolder, ZKObject)
public:
    static ZKRef<SampleFolder> make(const char* name, std::initializer_list<ZKRef<SampleFolder>> content = {}) {
        ZKRef<SampleFolder> folder = ZKNew<SampleFolder>();
        folder->_name = ZKString::createWithCString(name);
        for (const ZKRef<SampleFolder>& inner : content)
            folder->_content.add(inner);
        return folder;
    }

    ZKRef<ZKString> _name;
    ZKListOf<SampleFolder> _content;
};

// The fields are described with their underscore, while the bindings below ask for "name" and
// "content".
ZK_DESCRIBE(SampleFolder)
    .field<&SampleFolder::_name>("_name")
    .toMany<&SampleFolder::_content>("_content", "SampleFolder");

class ZKOutlineViewAssocTest : public Test, protected WindowFixture {
protected:
    ZKOutlineViewAssocTest() {
        objects->setObjectClassDescription(SampleFolder::classDescription());
        objects->setObjects(ZKList::createWithObjects(
            SampleFolder::make("Drums",
                               {SampleFolder::make("Kick"), SampleFolder::make("Snare"), SampleFolder::make("Hat")}),
            SampleFolder::make("Bass")));
        window->addSubview(outline);
        outline->setMultipleSelectionAllowed(true);
        outline->addColumnWithTitle("Name"_zk, 100);
        column->setObject(outline->getColumnAtIndex(0));
        column->bindAspectToKeyOfDisplayGroup("value"_zk, "name"_zk, objects);
        column->establishConnection();
        association->setObject(outline);
        // With no key, the group itself is bound and not a property of its objects.
        association->bindAspectToKeyOfDisplayGroup("displayGroup"_zk, nullptr, rows);
        association->bindAspectToKeyOfDisplayGroup("objects"_zk, "content"_zk, objects);
        association->establishConnection();
        // The folders were set before the connection was made, so the association is told by hand.
        // Expanding has to wait for that, as the outline has no rows before.
        association->subjectChanged();
        outline->expandAllRows();
    }
    // This body runs before the members are destroyed, so both connections end while the groups
    // and the outline still exist.
    ~ZKOutlineViewAssocTest() override {
        association->breakConnection();
        column->breakConnection();
    }

    // A dot for each level, the name, then a space: Kick inside Drums reads ".Kick ".
    std::string getRows() const {
        std::string names;
        for (int32_t row = 0; row < outline->getNumberOfRows(); ++row)
            names += std::string(static_cast<size_t>(outline->getLevelOfRow(row)), '.') +
                     ZKCast<ZKString>(outline->getValue(row, 0))->getUTF8String() + " ";
        return names;
    }
    void select(std::initializer_list<int32_t> numbers) {
        outline->deselectAll();
        for (const int32_t row : numbers)
            outline->selectRow(row, true);
    }
    // Goes through the pasteboard as a real drag would. A drop that validation refuses isn't
    // tried, so the tree stays as it was.
    bool drag(std::initializer_list<int32_t> numbers, int32_t row) {
        select(numbers);
        ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
        association->writeRowsToPasteboard(outline, pasteboard);
        return association->validateDrop(outline, pasteboard, row) && association->acceptDrop(outline, pasteboard, row);
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<ZKDisplayGroup> objects = ZKNew<ZKDisplayGroup>();
    ZKRef<ZKDisplayGroup> rows = ZKNew<ZKDisplayGroup>();
    ZKRef<ZKOutlineView> outline = ZKNew<ZKOutlineView>();
    ZKRef<ZKTableColumnAssoc> column = ZKNew<ZKTableColumnAssoc>();
    ZKRef<ZKOutlineViewAssoc> association = ZKNew<ZKOutlineViewAssoc>();
};

TEST_F(ZKOutlineViewAssocTest, SharesRowsAndSelectionWithADisplayGroup) {
    EXPECT_EQ(getRows(), "Drums .Kick .Snare .Hat Bass ");
    EXPECT_EQ(rows->getAllObjects()->getCount(), 5);
    select({2});
    outline->sendActionForClickCount(1);
    EXPECT_EQ(rows->getSelectedObject(), outline->getItemAtRow(2));
    outline->setValue("Rim"_zk, 2, 0);
    EXPECT_EQ(getRows(), "Drums .Kick .Rim .Hat Bass ");

    // Row 1 is Kick inside Drums and row 4 is Bass at the top, so one removal has to reach two
    // lists.
    select({1, 4});
    EXPECT_TRUE(association->validateAction("ZKRemove"_zk));
    const ZKRef<ZKAction> action = ZKNew<ZKAction>();
    action->setName("ZKRemove"_zk);
    association->performAction(action);
    association->subjectChanged();
    EXPECT_EQ(getRows(), "Drums .Rim .Hat ");
}

TEST_F(ZKOutlineViewAssocTest, MovesWhatIsDragged) {
    // The number is the gap above that row. Gap 4 lies between Hat and Bass, and the two drums
    // land at the end of Drums, not at the top level.
    EXPECT_TRUE(drag({1, 2}, 4));
    EXPECT_EQ(getRows(), "Drums .Hat .Kick .Snare Bass ");
    EXPECT_TRUE(drag({4}, 2));
    EXPECT_EQ(getRows(), "Drums .Hat .Bass .Kick .Snare ");
    EXPECT_FALSE(drag({0}, 2)) << "into itself";
    EXPECT_EQ(getRows(), "Drums .Hat .Bass .Kick .Snare ");
    EXPECT_TRUE(drag({3}, 0));
    EXPECT_EQ(getRows(), "Kick Drums .Hat .Bass .Snare ");
    EXPECT_EQ(outline->getSelectedRow(), 0);
}

} // namespace
