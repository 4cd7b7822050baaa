/*
 * Google Test cases that drive a ZKDisplayGroup over a small album of pieces and check what it
 * shows, what it selects and whom it tells. The fixture builds a fresh album, delegate and group
 * for each test, and most expectations compare lists as titles joined by spaces. Associations
 * bound to the group stand in for user interface elements. Notices are counted and taken, and
 * taking them clears the count, so each expectation covers only what happened since the previous
 * one.
 */
#include "ZKUserInterface/Bindings/ZKMasterDetailAssoc.h"
#include "ZKUserInterface/Bindings/ZKMasterSyncAssoc.h"
#include "tests/ZKUserInterface/Bindings/SampleAlbum.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Counts callbacks over a whole test without ever resetting, so expected values are running
// totals.
class SampleGroupDelegate : public ZKObject, public ZKDisplayGroupDelegate {
public:
    // One answer covers the whole list: with allowsRemoving false the removal is refused
    // altogether.
    bool displayGroupShouldRemoveObjects(ZKDisplayGroup*, ZKList*) override { return allowsRemoving; }
    void displayGroupDidInsertObject(ZKDisplayGroup*, ZKObject*) override { ++insertCount; }
    void displayGroupDidChangeSelection(ZKDisplayGroup*) override { ++selectionCount; }
    void displayGroupDidSetValueForKeyPathOfObject(ZKDisplayGroup*, ZKObject*, ZKString*, ZKObject*) override {
        ++writeCount;
    }

    bool allowsRemoving = true;
    int insertCount = 0;
    int selectionCount = 0;
    int writeCount = 0;
};

// Accepts only pieces whose level is 0. It serves both as a filter and as a fetch qualifier, and
// it must be given SamplePiece objects because the result of the cast is used unchecked.
class SilentPieces : public ZKQualifier {
public:
    bool acceptsAll() override { return false; }
    bool accepts(ZKObject* object) override { return ZKCast<SamplePiece>(object)->_level == 0; }
};

class SelectionListener : public ZKObject {
public:
    SelectionListener() {
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKDisplayGroupDidChangeSelectionNotification"_zk);
    }
    void handleNotification(ZKNotification*) override { ++count; }
    // Selection notices are queued, so they must be fired before the count means anything. The
    // exchange then resets it, which lets the next call report only newer notices.
    int takeNotices() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return std::exchange(count, 0);
    }

    int count = 0;
};

ZKNumber* number(int32_t value) { return ZKNumber::createWithInt(value); }

class ZKDisplayGroupTest : public Test {
protected:
    // The member initialisers have already run here, so group and delegate exist. The tests for
    // albums replace the class description set here.
    ZKDisplayGroupTest() {
        group->setObjectClassDescription(SamplePiece::classDescription());
        group->setDelegate(delegate);
    }
    ~ZKDisplayGroupTest() override { group->breakResponderChain(); }

    std::string shown() { return titlesOf(group->getDisplayedObjects()); }
    std::string selected() { return titlesOf(group->getSelectedObjects()); }
    // The indices refer to the album's own pieces, not to displayed positions. With "Bourree Dance
    // Etude" shown, select({1}) still means Bourree, which is displayed at 0. An empty list of
    // indices passes an empty list, not null.
    void select(std::initializer_list<int32_t> indices) {
        ZKRef<ZKList> objects = ZKNew<ZKList>();
        for (int32_t index : indices)
            objects->addObject(album->getPiece(index));
        group->setSelectedObjects(objects);
    }
    // Binds first and connects afterwards. Without a third argument the fixture's group is used.
    // The caller has to break the connection when done with it.
    ZKRef<SampleAssociation> bind(const char* aspect, const char* key, ZKDisplayGroup* to = nullptr) {
        ZKRef<SampleAssociation> association = ZKNew<SampleAssociation>();
        association->bindAspectToKeyOfDisplayGroup(ZKString::createWithCString(aspect),
                                                   ZKString::createWithCString(key), to ? to : group.get());
        association->establishConnection();
        return association;
    }

    // Declared first so that it is destroyed last, after the group, delegate and album have let go
    // of their objects.
    ZKPoolScope pool;
    ZKRef<SampleAlbum> album = SampleAlbum::newWithTitles({"Air", "Bourree", "Canon", "Dance", "Etude"});
    ZKRef<SampleGroupDelegate> delegate = ZKNew<SampleGroupDelegate>();
    ZKRef<ZKDisplayGroup> group = ZKNew<ZKDisplayGroup>();
};

TEST_F(ZKDisplayGroupTest, KeepsSomethingSelectedThatIsShown) {
    const auto listener = ZKNew<SelectionListener>();
    // With nothing selected before, the group picks the first object itself, which counts as one
    // selection change.
    group->setObjects(album->_pieces);
    EXPECT_EQ(selected(), "Air");
    EXPECT_EQ(listener->takeNotices(), 1);
    // The same objects leave the selection as it was, so no notice is sent.
    group->setObjects(album->_pieces);
    EXPECT_EQ(listener->takeNotices(), 0);

    // Two changes before the queue is fired are merged into one notice.
    select({1, 2});
    select({2, 3});
    EXPECT_EQ(listener->takeNotices(), 1);
    // Dance is selected but no longer passes the filter, so of Canon and Dance only Canon stays
    // selected.
    album->getPiece(3)->_level = 5;
    group->setFilterQualifier(ZKNew<SilentPieces>());
    group->setObjects(album->_pieces);
    EXPECT_EQ(shown(), "Air Bourree Canon Etude");
    EXPECT_EQ(selected(), "Canon");
    group->setObjects(nullptr);
    EXPECT_EQ(selected(), "");
}

TEST_F(ZKDisplayGroupTest, GoesToTheNextAndThePreviousObject) {
    group->setObjects(album->_pieces);
    select({3});
    group->selectNext();
    EXPECT_EQ(selected(), "Etude");
    EXPECT_FALSE(group->validateAction("ZKSelectNextAction"_zk));
    EXPECT_TRUE(group->validateAction("ZKSelectPreviousAction"_zk));
    // Already at the last object: the selection stays there and does not wrap round to Air.
    group->selectNext();
    EXPECT_EQ(selected(), "Etude");
    // A selection that includes the first object has nothing before it, so both pieces stay
    // selected.
    select({0, 1});
    group->selectPrevious();
    EXPECT_EQ(selected(), "Air Bourree");
}

TEST_F(ZKDisplayGroupTest, AddsAndRemovesObjects) {
    group->setObjects(album->_pieces);
    select({2});
    // Removing Canon at index 2 moves the selection to the object before it, Bourree at index 1.
    group->removeSelectedObjects();
    EXPECT_EQ(shown() + ": " + selected(), "Air Bourree Dance Etude: Bourree");
    select({0});
    // Air was first, so there is no object before it and nothing is selected afterwards.
    group->removeSelectedObjects();
    EXPECT_EQ(shown() + ": " + selected(), "Bourree Dance Etude: ");
    delegate->allowsRemoving = false;
    select({1});
    group->removeSelectedObjects();
    EXPECT_EQ(shown(), "Bourree Dance Etude");

    group->insertObjectAtIndex(SamplePiece::newWithTitle("Fugue"), 1);
    EXPECT_EQ(shown() + ": " + selected(), "Bourree Fugue Dance Etude: Fugue");
    // Bourree is already shown: it is selected but not listed twice. The delegate is still told,
    // which makes two insertions together with Fugue.
    group->addObject(album->getPiece(1));
    EXPECT_EQ(shown() + ": " + selected(), "Bourree Fugue Dance Etude: Bourree");
    EXPECT_EQ(delegate->insertCount, 2);
    group->insertNewObject();
    EXPECT_EQ(group->getDisplayedObjects()->getCount(), 5);
    // Four objects plus the new one make five; once adding is disabled, the same call leaves it at
    // five.
    group->setAddingObjectsEnabled(false);
    group->insertNewObject();
    EXPECT_EQ(group->getDisplayedObjects()->getCount(), 5);
    // Only the start is compared, because the title of the object made by insertNewObject is not
    // set here.
    group->moveObjectsToIndex(ZKList::createWithObjects(album->getPiece(4)), 0);
    EXPECT_THAT(shown(), StartsWith("Etude Bourree"));
}

TEST_F(ZKDisplayGroupTest, SortsWhatItShows) {
    group->setObjects(album->_pieces);
    group->setSortOrderings(ZKList::createWithObjects(ZKSortOrdering::createWithKey("title"_zk, ZKSortDescending)));
    // Sorting reorders only the displayed objects; the list of all objects keeps its order.
    group->sortDisplayedObjects();
    EXPECT_EQ(shown(), "Etude Dance Canon Bourree Air");
    EXPECT_EQ(titlesOf(group->getAllObjects()), "Air Bourree Canon Dance Etude");
    const auto association = bind("value", "title");
    // Setting the same objects again sorts them into the order already shown, so the association
    // hears of no change.
    group->setObjects(album->_pieces);
    EXPECT_EQ(association->takeChanges(), 0);
    // The new piece goes straight to its sorted place, between Etude and Dance, without another
    // call to sort.
    group->addObject(SamplePiece::newWithTitle("Duet"));
    EXPECT_EQ(shown(), "Etude Duet Dance Canon Bourree Air");
    association->breakConnection();
}

TEST_F(ZKDisplayGroupTest, WritesAndTellsOnce) {
    group->setObjects(album->_pieces);
    const auto level = bind("value", "level");
    const auto title = bind("value", "title");
    // Air is selected by default and gets the value. Only the association bound to the written key
    // is told, not the one bound to title.
    group->setValueForKeyPathOfSelectedObject(number(3), "level"_zk);
    EXPECT_EQ(album->getPiece(0)->_level, 3);
    EXPECT_EQ(level->takeChanges(), 1);
    EXPECT_EQ(title->takeChanges(), 0);
    // Writing the value already there does nothing: no notice, and the delegate's count stays at
    // 1.
    group->setValueForKeyPathOfSelectedObject(number(3), "level"_zk);
    EXPECT_EQ(level->takeChanges(), 0);
    EXPECT_EQ(delegate->writeCount, 1);

    const auto context = ZKNew<ZKEditingContext>();
    context->insertObject(album->getPiece(0));
    // With an editing context the notice no longer follows the write directly. It arrives when the
    // context's run loop observer fires, which the test does by hand.
    group->setEditingContext(context);
    group->setValueForKeyPathOfSelectedObject(number(4), "level"_zk);
    EXPECT_EQ(level->takeChanges(), 0);
    context->runLoopObserverDidFire(nullptr, 4);
    EXPECT_EQ(level->takeChanges(), 1);
    // The open undo frame has to be closed first, so that undo finds a finished step to take back.
    context->getUndoManager()->closeCurrentFrame();
    context->getUndoManager()->undo();
    context->runLoopObserverDidFire(nullptr, 4);
    EXPECT_EQ(album->getPiece(0)->_level, 3);
    EXPECT_EQ(level->takeChanges(), 1);
    level->breakConnection();
    title->breakConnection();
}

TEST_F(ZKDisplayGroupTest, FollowsKeyPaths) {
    album->_openingPiece = album->getPiece(1);
    // An album without pieces has no opening piece, so the key path breaks off at its first step.
    const auto second = SampleAlbum::newWithTitles({});
    group->setObjectClassDescription(SampleAlbum::classDescription());
    group->setObjects(ZKList::createWithObjects(album.get(), second.get()));
    group->setValueForKeyPathAtIndex(number(7), "openingPiece.level"_zk, 0);
    EXPECT_EQ(album->getPiece(1)->_level, 7);
    EXPECT_EQ(ZKIntFromObject(group->getValueForKeyPathAtIndex("openingPiece.level"_zk, 0)), 7);
    group->setValueForKeyPathAtIndex(number(7), "openingPiece.level"_zk, 1); // which leads nowhere
    // The delegate is told of both writes, even the one that reached no piece.
    EXPECT_EQ(delegate->writeCount, 2);
    // Index 2 lies past the two albums and yields null.
    EXPECT_EQ(group->getValueForKeyPathAtIndex("openingPiece.level"_zk, 2), nullptr);
}

TEST_F(ZKDisplayGroupTest, CallsMethodsOfWhatIsSelected) {
    group->setObjects(album->_pieces);
    const auto association = bind("action", "title");
    association->setMultipleSelectionSupported(true);
    association->setSelector("play"_zk);
    select({1, 3});
    // Discards the changes caused by connecting and selecting, so that the later count covers the
    // action alone.
    association->takeChanges();
    EXPECT_TRUE(association->canPerformActionAspect("value"_zk));
    // The selector is sent to each selected piece, yet the association sees a single change for
    // both.
    association->performActionAspect();
    EXPECT_EQ(album->getPiece(1)->playCount + album->getPiece(3)->playCount, 2);
    EXPECT_EQ(album->getPiece(0)->playCount, 0);
    EXPECT_EQ(association->takeChanges(), 1);
    select({});
    EXPECT_FALSE(association->canPerformActionAspect("value"_zk));
    association->breakConnection();
}

TEST_F(ZKDisplayGroupTest, ReadsWhatSeveralObjectsShare) {
    group->setObjects(album->_pieces);
    const auto association = bind("value", "level");
    select({0, 1, 2});
    // Three objects are selected and support for that is still off, so the value is null although
    // all levels are equal.
    EXPECT_EQ(association->getValueForAspect("value"_zk), nullptr);
    association->setMultipleSelectionSupported(true);
    EXPECT_EQ(ZKIntFromObject(association->getValueForAspect("value"_zk)), 0);
    // The write reaches all three selected pieces and leaves the fourth at 0.
    association->setValueForAspect(number(5), "value"_zk);
    EXPECT_EQ(album->getPiece(2)->_level, 5);
    EXPECT_EQ(album->getPiece(3)->_level, 0);
    // The levels are now 5, 6 and 5; without a common value the result is null.
    album->getPiece(1)->_level = 6;
    EXPECT_EQ(association->getValueForAspect("value"_zk), nullptr);

    ZKDictionary* errorInfo = nullptr;
    // A level of 10 passes and 11 does not; the failure fills errorInfo with a description.
    EXPECT_TRUE(association->validateValueForAspect(number(10), "value"_zk, &errorInfo));
    EXPECT_FALSE(association->validateValueForAspect(number(11), "value"_zk, &errorInfo));
    EXPECT_TRUE(errorInfo->containsKey("description"_zk));
    association->breakConnection();

    const auto enabled = bind("enabled", "isLoud");
    enabled->setMultipleSelectionSupported(true);
    // Two of three loud pieces are not enough: the aspect reads as true only once all selected
    // pieces agree.
    album->getPiece(0)->_isLoud = album->getPiece(1)->_isLoud = true;
    EXPECT_FALSE(ZKBoolFromObject(enabled->getValueForAspect("enabled"_zk)));
    album->getPiece(2)->_isLoud = true;
    EXPECT_TRUE(ZKBoolFromObject(enabled->getValueForAspect("enabled"_zk)));
    enabled->breakConnection();
}

TEST_F(ZKDisplayGroupTest, AssociationsOutliveIt) {
    const auto association = bind("value", "title");
    association->breakConnection();
    ZKRef<ZKDisplayGroup> other = ZKNew<ZKDisplayGroup>();
    // The same association is bound again to another group, which now lists it while the first
    // group no longer does.
    association->bindAspectToKeyOfDisplayGroup("value"_zk, "level"_zk, other);
    EXPECT_EQ(group->getAssociations()->getCount(), 0);
    EXPECT_EQ(other->getAssociations()->getCount(), 1);
    // This drops the last reference, as the binding does not keep its group alive. The association
    // then reports null, and a write through it must simply have no effect.
    other = nullptr;
    EXPECT_EQ(association->getDisplayGroupForAspect("value"_zk), nullptr);
    association->setValueForAspect(number(1), "value"_zk);
}

TEST_F(ZKDisplayGroupTest, DetailsFollowTheSelectedMaster) {
    const auto second = SampleAlbum::newWithTitles({"Gigue"});
    second->_openingPiece = second->getPiece(0);
    group->setObjectClassDescription(SampleAlbum::classDescription());
    group->setObjects(ZKList::createWithObjects(album.get(), second.get()));

    const auto pieces = ZKNew<ZKDisplayGroup>();
    const auto association = ZKNew<ZKMasterDetailAssoc>();
    association->setObject(pieces);
    // The detail group is the association's object, while the binding points at the master group
    // and the key that holds the details.
    association->bindAspectToKeyOfDisplayGroup("objects"_zk, "pieces"_zk, group);
    association->establishConnection();
    EXPECT_EQ(association->getDestinationClassDescription(), SamplePiece::classDescription());

    group->selectNext();
    EXPECT_EQ(titlesOf(pieces->getDisplayedObjects()), "Gigue");
    // Edits in the detail group are written through to the selected album: Hymn goes to the end
    // and Fugue to the front, giving "Fugue Gigue Hymn".
    pieces->addObject(SamplePiece::newWithTitle("Hymn"));
    pieces->insertObjectAtIndex(SamplePiece::newWithTitle("Fugue"), 0);
    EXPECT_EQ(titlesOf(second->_pieces), "Fugue Gigue Hymn");
    pieces->removeObjects(ZKList::createWithObjects(second->getPiece(1)));
    EXPECT_EQ(titlesOf(second->_pieces), "Fugue Hymn");
    EXPECT_EQ(titlesOf(pieces->getDisplayedObjects()), "Fugue Hymn");
    // Without a selected master the detail group becomes empty.
    group->setSelectedObjects(nullptr);
    EXPECT_EQ(titlesOf(pieces->getDisplayedObjects()), "");

    const auto copy = ZKNew<ZKDisplayGroup>();
    const auto sync = ZKNew<ZKMasterSyncAssoc>();
    sync->setObject(copy);
    // No key is given, since the whole group is followed and not one property. Redisplaying the
    // master passes on its objects and its class description.
    sync->bindAspectToKeyOfDisplayGroup("displayGroup"_zk, nullptr, group);
    sync->establishConnection();
    group->redisplay();
    EXPECT_EQ(copy->getAllObjects()->getCount(), 2);
    EXPECT_EQ(copy->getObjectClassDescription(), SampleAlbum::classDescription());
    sync->breakConnection();
    association->breakConnection();
}

TEST_F(ZKDisplayGroupTest, FindsItsObjectsAgainAfterARevert) {
    const auto context = ZKNew<ZKEditingContext>();
    context->insertObjects(album->_pieces);
    group->setEditingContext(context);
    group->setRevertsObjectsByKeepingGlobalIDs(true);
    // Deliberately not in album order, so that the result shows the group restoring its own order.
    group->setObjects(ZKList::createWithObjects(album->getPiece(3), album->getPiece(1)));
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Posted at once, not queued, so the group has already let go of its objects when the next
    // line looks.
    center->postNotification("ZKDocumentWillRevertNotification"_zk, delegate, nullptr, ZKPostNow);
    EXPECT_EQ(shown(), "");
    // Fresh instances take the place of the old pieces, which are unregistered from the context
    // before these are inserted.
    const auto readAgain = SampleAlbum::newWithTitles({"Air", "Bourree", "Canon", "Dance"});
    context->unregisterAllObjects();
    context->insertObjects(readAgain->_pieces);
    center->postNotification("ZKDocumentDidRevertNotification"_zk, delegate, nullptr, ZKPostNow);
    EXPECT_EQ(shown(), "Dance Bourree");
    // Compared by identity: the selection must be the newly read Dance, not the old instance with
    // the same title.
    EXPECT_EQ(group->getSelectedObject(), readAgain->getPiece(3));

    group->setFetchQualifier(ZKNew<SilentPieces>());
    readAgain->getPiece(0)->_level = 1;
    // Fetching takes matching pieces from the context, not just from those shown: Canon appears,
    // while Air at level 1 is left out.
    group->fetch();
    EXPECT_EQ(shown(), "Bourree Canon Dance");
}

TEST_F(ZKDisplayGroupTest, OldDocumentsHaveADictionaryOfBindings) {
    // Quoted keys starting with @ refer to other entries by their "@id". The bindings are a
    // dictionary kept as two parallel lists, so the key "value" in entry 2 belongs to the binding
    // in entry 4, which in turn refers to the group in entry 5.
    const std::string document = R"({ objects = (
        { "@id" = 0; "@isa" = SampleAssociation; "@bindings" = 1; },
        { "@id" = 1; "@isa" = ZKDictionary; "@keys" = 2; "@objects" = 3; },
        { "@id" = 2; "@isa" = ZKList; count = 1; 0 = value; },
        { "@id" = 3; "@isa" = ZKList; count = 1; "@0" = 4; },
        { "@id" = 4; "@isa" = ZKAssociationBinding; key = title; aspect = value; "@displayGroup" = 5; },
        { "@id" = 5; "@isa" = ZKDisplayGroup; autoselectObjects = NO; }
    ); })";
    const auto unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    ZKObject* root = unarchiver->getRootObjectForData(
        ZKData::createWithBytes(document.data(), static_cast<int32_t>(document.size())));
    auto* association = ZKCast<SampleAssociation>(root);
    ASSERT_NE(association, nullptr) << unarchiver->getFailureReason();
    ZKDisplayGroup* decodedGroup = association->getDisplayGroupForAspect("value"_zk);
    EXPECT_TRUE(association->getKeyForAspect("value"_zk)->isEqual("title"_zk));
    // Decoding alone must register the association with its group; nothing here calls bind.
    EXPECT_TRUE(decodedGroup->getAssociations()->containsObject(association));
    decodedGroup->setObjects(album->_pieces);
    // The archive turns automatic selection off, so setting objects selects nothing and the getter
    // returns null.
    EXPECT_EQ(decodedGroup->getSelectedObjects(), nullptr);
    // The fixture's destructor handles only its own group, so the decoded one is taken care of
    // here.
    decodedGroup->breakResponderChain();
}

} // namespace
