/*
 * Binds tables to display groups and checks both directions: what the group holds must show in the
 * table, and what is done in the table must reach the objects. `addTable` makes a table with one
 * bound column, and `bind` does the same work for any kind of association, keeping each in
 * `associations` until the fixture ends. The tests go from selecting, editing and sorting to
 * removal by key, switches for membership, and a drag between two lists.
 */
#include "ZKUserInterface/Bindings/ZKTableViewAssoc.h"

#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKMasterDetailAssoc.h"
#include "ZKUserInterface/Bindings/ZKTableColumnAssoc.h"
#include "ZKUserInterface/Tables/ZKTableBoolDataField.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "tests/ZKUserInterface/Bindings/SampleAlbum.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

// Book and shelf refer to each other, so one of them has to be declared ahead.
class SampleShelf;

class SampleBook : public ZKObject {
    ZK_OBJECT(SampleBook, ZKObject)
public:
    ZKRef<ZKString> _title;
    ZKRef<SampleShelf> _shelf;
};

class SampleShelf : public ZKObject {
    ZK_OBJECT(SampleShelf, ZKObject)
public:
    ZKListOf<SampleBook> _books;
};

// The two descriptions name each other as inverse, which lets a book's `_shelf` follow when the
// book moves to another shelf's list.
ZK_DESCRIBE(SampleBook)
    .field<&SampleBook::_title>("_title")
    .toOne<&SampleBook::_shelf>("_shelf", "SampleShelf")
    .notOwned()
    .inverse("books");

ZK_DESCRIBE(SampleShelf).toMany<&SampleShelf::_books>("_books", "SampleBook").inverse("shelf");

/// Tables in a window, with a column for each key.
class ZKTableViewAssocTest : public Test, protected WindowFixture {
protected:
    ZKTableViewAssocTest() { window->setContentSize({400, 300}); }
    // Runs before the members are destroyed, so the associations let go while `group` is still
    // there.
    ~ZKTableViewAssocTest() override {
        for (const ZKRef<ZKAssociation>& association : associations)
            association->breakConnection();
    }

    // Sets the object, then all aspects, and connects last, when everything is in place. A null
    // key stays null and binds the group as a whole. The pointer that is returned is kept alive by
    // `associations`, so callers needn't hold it.
    template <class Association>
    Association* bind(ZKObject* object,
                      std::initializer_list<std::tuple<const char*, const char*, ZKDisplayGroup*>> keys) {
        const ZKRef<Association> association = ZKNew<Association>();
        EXPECT_TRUE(association->canBindObject(object));
        association->setObject(object);
        for (const auto& [aspect, key, displayGroup] : keys)
            association->bindAspectToKeyOfDisplayGroup(ZKString::createWithCString(aspect),
                                                       key ? ZKString::createWithCString(key) : nullptr, displayGroup);
        association->establishConnection();
        associations.push_back(association);
        return association;
    }
    // The key serves as the column's title and as the bound property. The redisplay at the end
    // brings in what the group held before the table was bound.
    ZKRef<ZKTableView> addTable(ZKDisplayGroup* displayGroup, const char* key) {
        const ZKRef<ZKTableView> table = ZKNew<ZKTableView>();
        table->setMultipleSelectionAllowed(true);
        window->addSubview(table);
        table->addColumnWithTitle(ZKString::createWithCString(key), 100);
        bind<ZKTableColumnAssoc>(table->getColumnAtIndex(0), {{"value", key, displayGroup}});
        bind<ZKTableViewAssoc>(table, {{"displayGroup", nullptr, displayGroup}});
        displayGroup->redisplay();
        return table;
    }
    // First column only, with spaces between the values and none at the end.
    static std::string getColumn(ZKTableView* table) {
        std::string values;
        for (int32_t row = 0; row < table->getNumberOfRows(); ++row)
            values += (row ? " " : "") + table->getValue(row, 0)->getObjectDescription()->getUTF8String();
        return values;
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    // Not in alphabetical order, so that sorting makes a visible difference.
    ZKRef<SampleAlbum> album = SampleAlbum::newWithTitles({"Canon", "Air", "Bourree"});
    ZKRef<ZKDisplayGroup> group = ZKNew<ZKDisplayGroup>();
    std::vector<ZKRef<ZKAssociation>> associations;
};

TEST_F(ZKTableViewAssocTest, ShowsObjectsWithOneSelection) {
    group->setObjectClassDescription(SamplePiece::classDescription());
    group->setObjects(album->_pieces);
    const auto table = addTable(group, "title");
    EXPECT_EQ(getColumn(table), "Canon Air Bourree");
    EXPECT_TRUE(table->isRowSelected(0));

    // Row 2 is selected before row 0, yet the group answers in the order of its list: Canon, then
    // Bourree. The action that follows is what a click would send.
    table->selectRow(2);
    table->selectRow(0, true);
    table->sendActionForClickCount(1);
    EXPECT_EQ(titlesOf(group->getSelectedObjects()), "Canon Bourree");
    // Now the other way round: the group selects, and the table must follow and drop its former
    // rows.
    group->selectObject(album->getPiece(1));
    EXPECT_EQ(table->getSelectedRow(), 1);
    EXPECT_FALSE(table->isRowSelected(0));

    table->setValue("Aria"_zk, 1, 0);
    EXPECT_EQ(titlesOf(album->_pieces), "Canon Aria Bourree");
    ZKTableColumn* column = table->getColumnAtIndex(0);
    EXPECT_EQ(column->getIdentifier()->getUTF8String(), "title");
    // The list is Canon, Aria, Bourree at this point. Sorted it reads Aria, Bourree, Canon, and
    // the selection goes with Aria from row 1 to row 0, so the removal below takes Aria.
    column->setSortingAllowed(true);
    column->setIsSorting(true);
    EXPECT_EQ(getColumn(table), "Aria Bourree Canon");
    EXPECT_EQ(table->getSelectedRow(), 0);

    EXPECT_TRUE(table->validateAction("ZKRemove"_zk));
    const ZKRef<ZKAction> action = ZKNew<ZKAction>();
    action->setName("ZKRemove"_zk);
    table->performAction(action);
    EXPECT_EQ(getColumn(table), "Bourree Canon");
}

TEST_F(ZKTableViewAssocTest, HasNothingToRemoveWhereNothingWasEverSelected) {
    ZKActionPool* actions = ZKActionPool::getSharedActionPool();
    actions->addAction("ZKDelete"_zk, "Delete"_zk, "Delete"_zk);
    actions->addAction("ZKRemove"_zk, "Remove"_zk, "Backspace"_zk);
    // Loaded after both actions are in the pool, so that Delete and Backspace each have an action
    // to call.
    ZKShortCutHandler::getSharedShortCutHandler()->loadActionPoolShortCuts(actions);
    const auto table = addTable(group, "title");
    // Keys go to the first responder of the key window, so the table must be that before any are
    // pressed.
    window->makeKeyAndOrderFront();
    window->makeFirstResponder(table);
    // Two empty states: a group that never got any objects, where the null pointer skips
    // `setObjects`, and one that got an empty list. In both the keys must do nothing and the
    // action must be refused.
    for (ZKList* objects : {static_cast<ZKList*>(nullptr), ZKNew<ZKList>().autorelease()}) {
        if (objects)
            group->setObjects(objects);
        desktop.pressKey(platform::Key::Delete);
        desktop.pressKey(platform::Key::Backspace, u"\b");
        EXPECT_FALSE(table->validateAction("ZKRemove"_zk));
    }
    // The same key does remove a selected row, which shows that the silence above didn't come from
    // a shortcut that isn't connected.
    group->setObjects(album->_pieces);
    table->selectRow(1);
    table->sendActionForClickCount(1);
    desktop.pressKey(platform::Key::Delete);
    EXPECT_EQ(getColumn(table), "Canon Bourree");
}

TEST_F(ZKTableViewAssocTest, SwitchesSayWhatBelongsToAList) {
    const auto pieces = ZKNew<ZKDisplayGroup>();
    // A copy of the list, so that Air stays a row here after it is taken out of the album.
    pieces->setObjects(ZKList::createWithList(album->_pieces));
    const ZKRef<SamplePiece> air = album->getPiece(1);
    album->_pieces.remove(air);
    group->setObjectClassDescription(SampleAlbum::classDescription());
    group->setObject(album);
    const auto table = addTable(pieces, "title");
    const ZKRef<ZKTableColumn> column = ZKNew<ZKTableColumn>();
    column->setDataPrototype(ZKNew<ZKTableBoolDataField>());
    table->addColumn(column);
    // Two groups take part: `pieces` gives the rows, and the album in `group` gives the list that
    // decides whether a row's switch is on.
    bind<ZKTableColumnSelectionAssoc>(column, {{"values", "pieces", group}, {"displayGroup", nullptr, pieces}});
    table->reloadData();
    // The album now holds Canon and Bourree, so row 0 is on and row 1, Air, is off.
    EXPECT_EQ(ZKIntFromObject(table->getValue(0, 1)), 1);
    EXPECT_EQ(ZKIntFromObject(table->getValue(1, 1)), 0);
    // Switching Air on appends it, giving Canon, Bourree, Air. Switching Canon off leaves Bourree,
    // Air.
    table->setValue(ZKNumber::createWithBool(true), 1, 1);
    table->setValue(ZKNumber::createWithBool(false), 0, 1);
    EXPECT_EQ(titlesOf(album->_pieces), "Bourree Air");
}

TEST_F(ZKTableViewAssocTest, DroppedObjectsLeaveTheirFormerOwner) {
    const auto shelves = ZKList::createWithObjects(ZKNew<SampleShelf>(), ZKNew<SampleShelf>());
    const auto getShelf = [&](int32_t index) { return shelves->getObjectAtIndex<SampleShelf>(index); };
    std::vector<ZKRef<ZKDisplayGroup>> shelfGroups, bookGroups;
    std::vector<ZKRef<ZKTableView>> tables;
    // Each shelf gets a chain of its own: a group with the shelf alone, a second group bound to
    // that shelf's books, and a table on the second group.
    for (int32_t index = 0; index < 2; ++index) {
        shelfGroups.push_back(ZKNew<ZKDisplayGroup>());
        shelfGroups[index]->setObjectClassDescription(SampleShelf::classDescription());
        shelfGroups[index]->setObject(getShelf(index));
        bookGroups.push_back(ZKNew<ZKDisplayGroup>());
        bookGroups[index]->setObjectClassDescription(SampleBook::classDescription());
        bind<ZKMasterDetailAssoc>(bookGroups[index], {{"objects", "books", shelfGroups[index]}});
        tables.push_back(addTable(bookGroups[index], "title"));
    }
    for (const char* title : {"Emma", "Dubliners", "Walden"}) {
        const auto book = ZKNew<SampleBook>();
        book->_title = ZKString::createWithCString(title);
        bookGroups[0]->addObject(book);
    }
    tables[0]->selectRow(1);
    tables[0]->sendActionForClickCount(1);
    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    // The drag pasteboard is shared, so whatever an earlier drag left there is cleared first.
    pasteboard->clearContents();
    // Stops the test on failure, since a drop of nothing would say little about owners.
    ASSERT_TRUE(tables[0]->getDelegate()->writeRowsToPasteboard(tables[0], pasteboard));
    EXPECT_NE(tables[1]->getDelegate()->validateDrop(tables[1], pasteboard, 0), 0);
    EXPECT_TRUE(tables[1]->getDelegate()->acceptDrop(tables[1], pasteboard, 0));
    // The drop was made on the other table, so the first shelf's group is asked to show its books
    // again.
    shelfGroups[0]->redisplay();
    EXPECT_EQ(getColumn(tables[0]), "Emma Walden");
    EXPECT_EQ(getColumn(tables[1]), "Dubliners");
    EXPECT_EQ(getShelf(1)->_books[0]->_shelf, getShelf(1));
    for (const ZKRef<ZKDisplayGroup>& books : bookGroups)
        books->setObjects(nullptr);
    // A shelf lists its books and a book refers back to its shelf. Emptying the lists undoes that
    // circle, which would otherwise keep both alive.
    for (int32_t index = 0; index < 2; ++index)
        getShelf(index)->_books.removeAll();
}

} // namespace
