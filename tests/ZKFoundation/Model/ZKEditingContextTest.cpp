/*
 * Checks that an editing context records changes to the objects registered with it, so that its
 * undo manager can take them back and make them again. The fixture builds a song with the tracks
 * a, b and c and inserts it, and tests then change it through keys and relationships and compare
 * the joined titles. Other tests follow the registration of owned objects, the notification that
 * gathers several changes, and objects that store their own context. The last one covers a
 * provider that makes objects on demand and keeps them.
 */
#include "tests/ZKFoundation/Model/SampleSong.h"

#include <gtest/gtest.h>

namespace {

// Keeps the last notification's list of changed objects.
class ChangeObserver : public ZKObject {
    ZK_OBJECT(ChangeObserver, ZKObject)
public:
    void handleNotification(ZKNotification* notification) override {
        ++_notificationCount;
        // The list is retained, so a test can look at it after the notification has gone.
        _objects = ZKCast<ZKDictionary>(notification->getUserInfo())->getObjectForKey<ZKList>("objects"_zk);
    }
    int _notificationCount = 0;
    ZKRef<ZKList> _objects;
};

ZK_DESCRIBE(ChangeObserver);

class ZKEditingContextTest : public testing::Test {
protected:
    ZKEditingContextTest() {
        // The tracks are added before the song is inserted, so building the song records nothing
        // and each test starts with an empty frame.
        for (const char* title : {"a", "b", "c"})
            song->addTrack(SampleTrack::newWithTitle(title));
        context->insertObject(song);
    }
    SampleTrack* getTrack(int32_t index) { return song->_tracks->getObjectAtIndex<SampleTrack>(index); }
    // Ends the user action, takes it back and makes it again, twice.
    void expectAfterUndoAndRedo(const std::string& before, const std::string& after) {
        // The second round shows that a redo leaves a step that can be undone again. The helper
        // ends with the change made, so a caller can undo once more to look at other state.
        undoManager->closeCurrentFrame();
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(song->getTrackTitles(), after);
            undoManager->undo();
            EXPECT_EQ(song->getTrackTitles(), before);
            undoManager->redo();
        }
        EXPECT_EQ(song->getTrackTitles(), after);
    }

    ZKPoolScope pool;
    ZKRef<ZKEditingContext> context = ZKNew<ZKEditingContext>();
    // Comes from the context, so the context has to be declared above it.
    ZKUndoManager* undoManager = context->getUndoManager();
    ZKRef<SampleSong> song = ZKNew<SampleSong>();
};

TEST_F(ZKEditingContextTest, TakesEachChangeBackOnce) {
    song->setValueForKey("Hymn"_zk, "title"_zk);
    EXPECT_EQ(undoManager->getCurrentFrameInvocationCount(), 1);
    undoManager->closeCurrentFrame();
    undoManager->undo();
    // The song had no title before, so undo has to bring back null.
    EXPECT_FALSE(song->_title);
    undoManager->redo();
    EXPECT_EQ(song->_title, "Hymn"_zk);
}

TEST_F(ZKEditingContextTest, TakesAnAdditionBack) {
    // The test keeps its own reference, because the track is still examined after undo has taken
    // it out of the song's list.
    ZKRef<SampleTrack> track = SampleTrack::newWithTitle("d");
    song->addTrack(track);
    EXPECT_TRUE(context->isRegistered(track));
    expectAfterUndoAndRedo("a b c", "a b c d");
    EXPECT_EQ(track->_song, song);
    undoManager->undo();
    // Undo has to reverse the side effects too: the inverse pointer to the song and the
    // registration that came with being owned.
    EXPECT_FALSE(track->_song);
    EXPECT_FALSE(context->isRegistered(track));
}

TEST_F(ZKEditingContextTest, PutsARemovedObjectBackInItsPlace) {
    ZKRef<SampleTrack> track = getTrack(1);
    // The removal is made at index 1, so an undo that merely appended the track would give "a c b"
    // instead of "a b c".
    song->_removeObjectFromRelationshipWithKeyDirectly(track, "tracks"_zk, true);
    EXPECT_FALSE(track->_song);
    EXPECT_FALSE(context->isRegistered(track));
    expectAfterUndoAndRedo("a b c", "a c");
    undoManager->undo();
    EXPECT_EQ(track->_song, song);
    EXPECT_TRUE(context->isRegistered(track));
}

TEST_F(ZKEditingContextTest, RecordsAListThatGrowsByItsNewObjects) {
    ZKRef<SampleTrack> track = SampleTrack::newWithTitle("d");
    song->setValueForKey(ZKList::createWithObjects(getTrack(0), getTrack(1), getTrack(2), track), "tracks"_zk);
    undoManager->closeCurrentFrame();
    ZKList* invocations = undoManager->getLastUndoFrame()->getMethodInvocations();
    // The new list only adds d at the end, so undo is recorded as the removal of that one object
    // and not as the old list.
    EXPECT_STREQ(invocations->getFirstObject<ZKMethodInvocation>()->getMethodName(),
                 "_removeObjectFromRelationshipWithKeyDirectly");
    expectAfterUndoAndRedo("a b c", "a b c d");
}

TEST_F(ZKEditingContextTest, TakesWholeListsBackInOrder) {
    struct {
        std::vector<int> indices;
        std::string after;
    } cases[] = {{{2}, "c"}, {{}, ""}, {{2, 1, 0}, "c b a"}, {{0, 2}, "a c"}};
    for (auto& [indices, after] : cases) {
        // The new list is complete before the song changes, since getTrack reads the song's
        // current list.
        ZKRef<ZKList> tracks = ZKNew<ZKList>();
        for (int index : indices)
            tracks->addObject(getTrack(index));
        song->setValueForKey(tracks, "tracks"_zk);
        expectAfterUndoAndRedo("a b c", after);
        // Brings back "a b c", on which the indices of the next case depend.
        undoManager->undo();
    }
}

TEST_F(ZKEditingContextTest, AnnouncesAllChangesOfAPassTogether) {
    ZKRef<ChangeObserver> observer = ZKNew<ChangeObserver>();
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    center->addObserver(observer, "ZKEditingContextObjectsChangedNotification"_zk, context);
    context->runLoopObserverDidFire(nullptr, 4);
    // Nothing has changed since the observer was added, so this pass posts nothing. Inserting the
    // song does not count as a change.
    EXPECT_EQ(observer->_notificationCount, 0);
    for (const char* title : {"Hymn", "March"}) {
        song->setValueForKey(ZKString::createWithCString(title), "title"_zk);
        getTrack(0)->setValueForKey(ZKString::createWithCString(title), "title"_zk);
    }
    context->runLoopObserverDidFire(nullptr, 4);
    // Four changes to two objects make one notification. Each object is listed once, in the order
    // of its first change: the song, then track 0.
    EXPECT_EQ(observer->_notificationCount, 1);
    ASSERT_EQ(observer->_objects->getCount(), 2);
    EXPECT_EQ(observer->_objects->getObjectAtIndex(0), song);
    EXPECT_EQ(observer->_objects->getObjectAtIndex(1), getTrack(0));
    // The default center outlives this test, so the observer has to be taken out again.
    center->removeObserver(observer);
}

TEST_F(ZKEditingContextTest, RegistersAnObjectOnceWithAllItOwns) {
    EXPECT_TRUE(context->isRegistered(getTrack(2)));
    // Registering an object twice with the same context raises an exception, but a second context
    // may register it as well.
    EXPECT_THROW(context->registerObject(song), ZKException*);
    ZKRef<ZKEditingContext> later = ZKNew<ZKEditingContext>();
    later->registerObject(song);
    // The context that registered the song first answers for it. When that one lets the song go,
    // the later one takes over, and when the later one is gone, none is left.
    EXPECT_EQ(ZKEditingContext::getEditingContextForObject(song), context);
    context->deleteObject(song);
    EXPECT_FALSE(context->isRegistered(getTrack(2)));
    EXPECT_EQ(ZKEditingContext::getEditingContextForObject(song), later);
    later = nullptr;
    EXPECT_FALSE(ZKEditingContext::getEditingContextForObject(song));
}

// Remembers where it is edited.
class Page : public ZKObject {
    ZK_OBJECT(Page, ZKObject)
public:
    // Hands out the address of the field, so that the context can fill it in on registration and
    // clear it later.
    ZKEditingContext** getEditingContextField() override { return &_editingContext; }
    ZKEditingContext* _editingContext = nullptr;
};

ZK_DESCRIBE(Page);

TEST_F(ZKEditingContextTest, TellsObjectsThatKeepTheirContext) {
    ZKRef<Page> page = ZKNew<Page>();
    context->registerObject(page);
    EXPECT_EQ(page->_editingContext, context);
    EXPECT_EQ(page->getEditingContext(), context);
    EXPECT_TRUE(context->isRegistered(page));
    // Releases the context while the page lives on. The page holds a plain pointer, which would
    // dangle if the context did not reset it.
    context = nullptr;
    EXPECT_FALSE(page->_editingContext);
}

class Library : public ZKObjectProvider {
    ZK_OBJECT(Library, ZKObjectProvider)
public:
    ZKObject* createObjectForKey(ZKObject* key, ZKObject*, ZKObject*) override {
        ++_questionCount;
        // Null says that there is nothing for this key. Any other key gets a new object, which the
        // pool owns until the provider keeps it.
        return key->isEqual("missing"_zk) ? nullptr : ZKNew<ZKObject>().autorelease();
    }
    int _questionCount = 0;
};

ZK_DESCRIBE(Library);

TEST(ZKObjectProvider, KeepsWhatItHasMade) {
    ZKPoolScope pool;
    ZKRef<Library> library = ZKNew<Library>();
    ZKObject* book = library->getObjectForKey("book"_zk);
    EXPECT_TRUE(book);
    EXPECT_EQ(library->getObjectForKey("book"_zk), book);
    EXPECT_EQ(library->_questionCount, 1);
    for (int round = 0; round < 2; ++round)
        EXPECT_FALSE(library->getObjectForKey("missing"_zk));
    // One question for "book" and two for "missing" make 3: an object is kept, but a null answer
    // is not remembered and is asked for again.
    EXPECT_EQ(library->_questionCount, 3);
    library->removeObjectForKey("book"_zk);
    EXPECT_NE(library->getObjectForKey("book"_zk), nullptr);
    // Removing the kept object makes the provider ask once more, which is question 4.
    EXPECT_EQ(library->_questionCount, 4);
}

} // namespace
