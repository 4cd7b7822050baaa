/*
 * Checks that the pasteboard passes text, files and objects to and from the system clipboard,
 * which a simulated desktop stands in for. Tests write on one side and read on the other, or put
 * foreign data on the clipboard and see what the pasteboard makes of it. Some entries never reach
 * the clipboard and can be read only within the process. The general pasteboard is shared, so the
 * fixture clears it before and after a test.
 */
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

class ZKPasteboardTest : public testing::Test {
protected:
    ZKPasteboardTest() {
        // The desktop has to be installed before the pasteboard is cleared, so that the clearing
        // reaches this clipboard and not an earlier one.
        platform::WindowSystem::install(&desktop);
        pasteboard->clearContents();
    }
    // Runs before the members are destroyed, while the desktop and the pool are still there.
    ~ZKPasteboardTest() override { pasteboard->clearContents(); }

    platform::MemoryWindowSystem desktop;
    ZKPoolScope pool;
    ZKPasteboard* pasteboard = ZKPasteboard::getGeneralPasteboard();
};

TEST_F(ZKPasteboardTest, ExchangesTextWithOtherPrograms) {
    pasteboard->setObjectForType(ZKString::createWithUTF8String("Bässe"), "ZKStringPboardType"_zk);
    EXPECT_EQ(desktop.clipboard()->text(), "Bässe");

    const auto foreign = std::make_shared<platform::TransferData>();
    foreign->setText("Höhen");
    foreign->set("image/png", {});
    desktop.setClipboard(foreign);
    // The other program offers an image too, but only the text is listed as a type.
    EXPECT_EQ(pasteboard->getTypes()->getCount(), 1);
    EXPECT_EQ(ZKCast<ZKString>(pasteboard->getObjectForType("ZKStringPboardType"_zk))->getUTF8String(), "Höhen");
}

// The name has an umlaut and a space, and both must arrive on the clipboard as they are, not
// escaped.
TEST_F(ZKPasteboardTest, ExchangesFilesWithOtherPrograms) {
    ZKFilePath* path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String("/Klänge/a b.wav"));
    pasteboard->setObjectForType(path, "ZKPosixPathPboardType"_zk);
    EXPECT_EQ(desktop.clipboard()->files(), std::vector<std::string>{"/Klänge/a b.wav"});
    EXPECT_TRUE(path->isEqual(pasteboard->getObjectForType("ZKPosixPathPboardType"_zk)));
}

TEST_F(ZKPasteboardTest, OffersEveryTypeOfOneWriteCycle) {
    ZKString* notes = "SamplePboardType"_zk;
    pasteboard->setObjectForType("C4"_zk, notes);
    pasteboard->setObjectForType("text"_zk, "ZKStringPboardType"_zk);
    pasteboard->setObjectForType("here"_zk, "InProcessPboardType"_zk, true);
    // Three types were written, but the one marked as in-process stays off the clipboard. The
    // pasteboard itself still lists it, hence 2 here and 3 below.
    EXPECT_EQ(desktop.clipboard()->formats().size(), 2U);
    EXPECT_EQ(pasteboard->getTypes()->getCount(), 3);
    EXPECT_TRUE(pasteboard->getObjectForType(notes)->isEqual("C4"_zk));
    EXPECT_TRUE(pasteboard->getObjectForType("InProcessPboardType"_zk)->isEqual("here"_zk));
    // "Nothing" comes first in the list but is not on the pasteboard, so the search goes on to the
    // next type.
    EXPECT_TRUE(pasteboard->getAvailableTypeFromList(ZKList::createWithObjects("Nothing"_zk, notes))->isEqual(notes));
    pasteboard->clearContents();
    pasteboard->setObjectForType("new"_zk, "ZKStringPboardType"_zk);
    // Clearing begins a new cycle: the text written since then does not bring back the types of
    // the last one.
    EXPECT_FALSE(pasteboard->getObjectForType(notes));
}

TEST_F(ZKPasteboardTest, MakesNothingOfDamagedData) {
    const auto foreign = std::make_shared<platform::TransferData>();
    // The type name appears on the clipboard behind "application/x-". The bytes are no archive, so
    // they can be fetched as plain data, but reading objects from them gives null.
    foreign->set("application/x-SamplePboardType", platform::TransferData::Bytes(40, std::byte{0x5A}));
    desktop.setClipboard(foreign);
    EXPECT_TRUE(pasteboard->getDataForType("SamplePboardType"_zk));
    EXPECT_FALSE(pasteboard->getObjectsForType("SamplePboardType"_zk));
}

TEST_F(ZKPasteboardTest, KeepsReferencesUntilItIsCleared) {
    ZKRef<ZKObject> object = ZKNew<ZKObject>();
    pasteboard->setObjectReferenceForType(object, "SamplePboardType"_zk);
    EXPECT_EQ(pasteboard->getObjectReferenceForType("SamplePboardType"_zk), object);
    // One reference is held by this test and one by the pasteboard, which gives its own up when it
    // is cleared.
    EXPECT_EQ(object->getRetainCount(), 2);
    pasteboard->clearContents();
    EXPECT_EQ(object->getRetainCount(), 1);
}

TEST_F(ZKPasteboardTest, HandsModelObjectsOverWithinTheirEditingContext) {
    const ZKRef<ZKEditingContext> context = ZKNew<ZKEditingContext>();
    const ZKRef<ZKEditingContext> otherContext = ZKNew<ZKEditingContext>();
    const ZKRef<ZKNotification> first = ZKNew<ZKNotification>();
    const ZKRef<ZKNotification> second = ZKNew<ZKNotification>();
    pasteboard->setModelObjects(ZKList::createWithObjects(first.get(), second.get()), context);

    ZKClassDescription* description = ZKNotification::classDescription();
    EXPECT_TRUE(pasteboard->canReadModelObjects(context, description));
    EXPECT_FALSE(pasteboard->canReadModelObjects(context, ZKList::classDescription()));
    // A more general class is refused as well: the description has to fit the objects that were
    // written.
    EXPECT_FALSE(pasteboard->canReadModelObjects(context, ZKObject::classDescription()));
    ZKList* objects = pasteboard->getModelObjects(context, description);
    ASSERT_TRUE(objects);
    EXPECT_EQ(objects->getCount(), 2);
    EXPECT_EQ(objects->getObjectAtIndex(1), second);
    // They have no global ids, by which another context could find them.
    EXPECT_EQ(pasteboard->getModelObjects(otherContext, description)->getCount(), 0);
    // Without a context there is no list at all, whereas a context that does not know the objects
    // gets an empty one.
    EXPECT_FALSE(pasteboard->getModelObjects(nullptr, description));
}

} // namespace
