/*
 * Tests which representations a note informs of a change, how views other than the edited one wait
 * for their redraw, and what happens to representations when their note goes. The fixture attaches
 * two recorders to one note, a handle of type 19 and a score of type 25 that shows parts, and the
 * tests read what each was told.
 */
#include "Common/Model/Melody/Notes/SXNote.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

/// Writes down what it is told.
class Representation : public ZTItemRepresentation {
public:
    void invalidate(int32_t flags, int32_t mode) override { messages.push_back({flags, mode}); }
    void updateAllRepresentations() override { ++updates; }
    void removeRepresentation() override { isRemoved = true; } // and forgets to leave the item
    int32_t getTypeId() override { return typeId; }
    bool showsParts() override { return hasParts; }
    ZKList* getSelectedItems() override { return nullptr; }
    ZKObject* getView() override { return view; }
    void setViewShowsLiveEdits(bool showsLiveEdits) override { isLive = showsLiveEdits; }
    void setViewHasPendingEditRedraw(bool hasPendingEditRedraw) override { isPending = hasPendingEditRedraw; }
    void redisplayView() override { ++updates; }

    std::vector<std::pair<int32_t, int32_t>> messages;
    ZKRef<ZKObject> view = ZKNew<ZKObject>();
    int32_t typeId = 0;
    bool hasParts = false;
    bool isLive = true;
    bool isPending = false;
    bool isRemoved = false;
    int32_t updates = 0;
};

class ZTDisplayedItemTest : public testing::Test {
protected:
    ZTDisplayedItemTest() {
        note->addItemRepresentation(handle);
        note->addItemRepresentation(score);
        handle->typeId = 19;
        score->typeId = 25;
        score->hasParts = true;
    }

    // Declared first, so it exists before the objects below are created and is destroyed after
    // them.
    ZKPoolScope pool;
    ZKRef<SXNote> note = ZKNew<SXNote>();
    ZKRef<Representation> handle = ZKNew<Representation>();
    ZKRef<Representation> score = ZKNew<Representation>();
};

TEST_F(ZTDisplayedItemTest, TellsOnlyThoseWhomItConcerns) {
    note->invalidateRepresentations(ZTItemRepresentation::Geometry);
    EXPECT_EQ(handle->messages.back(), std::pair(2, 3));
    EXPECT_EQ(score->messages.back(), std::pair(2, 3));
    note->invalidateOwnRepresentations();
    EXPECT_EQ(score->messages.back(), std::pair(-1, 1));
    note->invalidateLeafRepresentations();
    note->invalidateTimeHandleRepresentations();
    // Four calls, four messages for the handle. The score has only the first two, so the calls for
    // leaves and time handles passed it by.
    EXPECT_EQ(handle->messages.size(), 4u);
    EXPECT_EQ(score->messages.size(), 2u);
    note->invalidateScoreRepresentations();
    EXPECT_EQ(score->messages.size(), 3u);
}

TEST_F(ZTDisplayedItemTest, LetsOtherViewsWaitWhileTheMouseEdits) {
    note->beginEditInViews(ZKList::createWithObjects(handle->view));
    // The edit runs in the view of the handle, so only the score loses its live edits and is
    // marked as pending.
    note->markOtherViewsChanged(handle);
    EXPECT_TRUE(handle->isLive && !handle->isPending);
    EXPECT_TRUE(!score->isLive && score->isPending);
    note->endEditInViews();
    EXPECT_TRUE(score->isLive && !score->isPending);
    // The end of the edit makes up for the redraw that was held back, once.
    EXPECT_EQ(score->updates, 1);
}

TEST_F(ZTDisplayedItemTest, TakesItsRepresentationsAwayWhenItGoes) {
    note = nullptr;
    EXPECT_TRUE(handle->isRemoved && score->isRemoved);
    // The representation does not detach itself when told to go, so the note has to release it on
    // its own. Only the reference of the fixture is left.
    EXPECT_EQ(handle->getRetainCount(), 1);
}

} // namespace
