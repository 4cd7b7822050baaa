/*
 * Exercises an appearance whose values are set by key: it is drawn, written to a folder and read
 * back, watched for its change notifications, and saved through an editor. The fixture gives each
 * test a new appearance and a folder for its files.
 */
#include "ZKUserInterface/Appearances/ZKVectorAppearance.h"

#include "ZKUserInterface/Appearances/ZKVectorAppearanceEditor.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Appearances/ControlSheet.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"

#include <gtest/gtest.h>

namespace {

class ZKVectorAppearanceTest : public testing::Test {
protected:
    ZKFilePath* pathOf(const std::string& name) {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / name));
    }

    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<ZKVectorAppearance> look = ZKNew<ZKVectorAppearance>();
};

TEST_F(ZKVectorAppearanceTest, DrawsEveryControlAndLeavesItsGradientsAsTheyWere) {
    // Fetched before drawing, so the check below sees whether a control has left this very object
    // turned.
    auto* gradient = static_cast<ZKColorGradient*>(look->getValueForKey("buttonBackgroundColor"_zk));
    drawControlSheet(look);
    EXPECT_EQ(gradient->getAngle(), 0);
}

TEST_F(ZKVectorAppearanceTest, ComesBackFromItsFolder) {
    look->setValueForKey("Glass"_zk, "title"_zk);
    look->setValueForKey(ZKColor::colorWithRGBA(0.25f, 0.5f, 0.75f, 0.5f), "shadowColor"_zk);
    look->setValueForKey(ZKNumber::createWithFloat(6.5f), "scrollerMargin"_zk);
    look->setValueForKey(ZKNumber::createWithFloat(1e9f), "innerShadowDepth"_zk);
    // A plain file has the name of the folder to be made, and the writing must still succeed.
    folder.write("Glass.appearance", "a file where the folder shall be");
    ASSERT_TRUE(look->writeToFolder(pathOf("Glass.appearance")));
    // A file that the appearance has not written itself must outlast a second writing into the
    // same folder.
    folder.write("Glass.appearance/tile.tif", "");
    ASSERT_TRUE(look->writeToFolder(pathOf("Glass.appearance")));
    EXPECT_TRUE(std::filesystem::exists(folder / "Glass.appearance/tile.tif"));

    const auto copy = ZKNew<ZKVectorAppearance>();
    copy->loadDescription(pathOf("Glass.appearance/Info.plist"));
    EXPECT_TRUE(copy->getIdentifier()->isEqualToCString("Glass"));
    EXPECT_EQ(ZKIntFromObject(copy->getValueForKey("innerShadowDepth"_zk)), 256) << "drawing must come to an end";
    ZKList* keys = look->getAttributeKeys();
    // Keeps the loop from passing on an empty list. The loop leaves out the one key whose 1e9 came
    // back as 256.
    EXPECT_GE(keys->getCount(), 40);
    for (ZKString* key : ZKEach<ZKString>(keys))
        EXPECT_TRUE(key->isEqual("innerShadowDepth"_zk) ||
                    copy->getValueForKey(key)->isEqual(look->getValueForKey(key)))
            << key->getUTF8String();
}

TEST_F(ZKVectorAppearanceTest, TellsOfManyChangesOnce) {
    struct Listener : ZKObject {
        void handleNotification(ZKNotification*) override { ++count; }
        int count = 0;
    };
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Sends what earlier code has queued, so only the ten changes below are counted.
    center->fireQueuedNotifications();
    const auto listener = ZKNew<Listener>();
    center->addObserver(listener, "ZKAppearanceChangedNotification"_zk);
    for (int i = 0; i < 10; ++i)
        look->setValueForKey(ZKNumber::createWithInt(i), "scrollerMargin"_zk);
    // Changes wait in the queue, and ten for one appearance become one notification.
    EXPECT_EQ(listener->count, 0);
    center->fireQueuedNotifications();
    EXPECT_EQ(listener->count, 1);
    center->removeObserver(listener);
}

TEST_F(ZKVectorAppearanceTest, ItsEditorSavesTheOneThatItShows) {
    SampleProductFolder product;
    SampleFileChooser chooser;
    const auto editor = ZKNew<ZKVectorAppearanceEditor>();
    const auto displayGroup = ZKNew<ZKDisplayGroup>();
    editor->setValueForKey(displayGroup, "displayGroup"_zk);
    // The answer has no extension, yet the file is looked for in Mine.appearance. The successful
    // case has to come last, since its file stays and would make a later call true.
    const auto isSaved = [&] {
        chooser.answer = {folder / "Mine"};
        editor->performAction(ZKAction::actionWithName("saveAs"_zk));
        return std::filesystem::exists(folder / "Mine.appearance/Info.plist");
    };
    EXPECT_FALSE(isSaved());
    // Nothing is written for no object or for two; there must be exactly one.
    displayGroup->setObjects(ZKList::createWithObjects(look.get(), ZKNew<ZKVectorAppearance>().get()));
    EXPECT_FALSE(isSaved());
    displayGroup->setObject(look);
    EXPECT_TRUE(isSaved());
}

} // namespace
