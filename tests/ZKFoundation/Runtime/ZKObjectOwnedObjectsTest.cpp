/*
 * Checks which objects a song reports as its own, how it lets one of them go, and that objects
 * holding each other in a circle are freed once nobody outside holds them. The song tests read
 * tracks back as a string of titles, so a missing or doubled one shows. The circle test counts
 * living panels after a pool scope has ended.
 */
#include "tests/ZKFoundation/Model/SampleSong.h"

#include <gtest/gtest.h>

namespace {

std::string titlesOf(ZKList* tracks) {
    std::string titles;
    for (SampleTrack* track : ZKEach<SampleTrack>(tracks))
        titles += track->_title->getCString();
    return titles;
}

TEST(ZKObjectOwnedObjects, ListsEachOwnedObjectOnce) {
    ZKPoolScope pool;
    ZKRef<SampleSong> song = ZKNew<SampleSong>();
    EXPECT_FALSE(song->getDirectlyOwnedObjects());
    for (const char* title : {"a", "b", "c"})
        song->addTrack(SampleTrack::newWithTitle(title));
    // This track is now held twice, by the list and as lead, yet "b" may appear only once in
    // "abc".
    song->_leadTrack = song->_tracks->getObjectAtIndex<SampleTrack>(1);
    song->_soloTrack = SampleTrack::newWithTitle("not owned").autorelease();
    EXPECT_EQ(titlesOf(song->getDirectlyOwnedObjects()), "abc");

    EXPECT_EQ(titlesOf(song->getOwnedObjects()), "abc");
}

TEST(ZKObjectOwnedObjects, LetsGoOfAnObject) {
    ZKPoolScope pool;
    ZKRef<SampleSong> song = ZKNew<SampleSong>();
    for (const char* title : {"a", "b"})
        song->addTrack(SampleTrack::newWithTitle(title));
    // A reference of its own keeps the track alive while the song gives up both the list entry and
    // the lead.
    ZKRef<SampleTrack> track = song->_tracks->getObjectAtIndex<SampleTrack>(0);
    song->_leadTrack = track;
    song->removeFromDirectlyOwnedObjects(track);
    EXPECT_FALSE(song->_leadTrack);
    EXPECT_EQ(song->getTrackTitles(), "b");
}

// Can be caught in a circle, and reports itself.
class Panel : public ZKObject {
    ZK_OBJECT(Panel, ZKObject)
public:
    // The counter must outlive the panel, because the destructor still writes to it.
    explicit Panel(int& count) : _count(&count) { ++count; }
    ~Panel() override { --*_count; }
    // Only a release that leaves the object alive can leave a circle behind, so with a count of 1
    // it is not reported.
    void release() override {
        if (getRetainCount() > 1)
            ZKRetainCycleDetector::addCandidate(this);
        ZKObject::release();
    }
    ZKRef<Panel> _partner;
    ZKRef<ZKList> _children;

private:
    int* _count;
};

ZK_DESCRIBE(Panel).toOne<&Panel::_partner>("_partner", "Panel").toMany<&Panel::_children>("_children", "Panel");

TEST(ZKRetainCycleDetector, FreesObjectsThatOnlyHoldEachOther) {
    int livingPanels = 0;
    ZKThread::getCurrentThread()->setMainThread(true);
    ZKRef<Panel> owned = ZKNew<Panel>(livingPanels);
    {
        ZKPoolScope pool;
        // Two that hold each other, directly and through a list.
        ZKRef<Panel> panel = ZKNew<Panel>(livingPanels);
        panel->_partner = ZKNew<Panel>(livingPanels);
        panel->_partner->_partner = panel;
        panel->_partner->_children = ZKList::createWithObjects(panel);
        // The same with an owner outside.
        owned->_partner = ZKNew<Panel>(livingPanels);
        owned->_partner->_partner = owned;
        EXPECT_EQ(livingPanels, 4);
    }
    // The unowned pair has gone; the other pair stays because the variable still holds one of
    // them.
    EXPECT_EQ(livingPanels, 2);
    ASSERT_TRUE(owned->_partner);
    EXPECT_EQ(owned->_partner->_partner, owned);
    {
        ZKPoolScope pool;
        ZKNew<ZKObject>().autorelease(); // an empty pool has nothing to drain
        owned = nullptr;
    }
    EXPECT_EQ(livingPanels, 0);
    ZKThread::getCurrentThread()->setMainThread(false);
}

} // namespace
