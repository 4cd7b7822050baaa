/*
 * Reads registry keys and values back through the ZKRegistry functions, from a store in a
 * temporary folder. The first test fills the store one layer below, through
 * platform::changeSettings(), so reading is checked without relying on a ZKRegistry function that
 * writes. The second splits whole paths into a root and names.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"

#include <cstdlib>
#include <gmock/gmock.h>

using namespace testing;
using platform::SettingsRoot;

namespace {

class ZKRegistryTest : public Test {
protected:
    // The variable holds for the whole process, so it is set before the first access and removed
    // after each test.
    ZKRegistryTest() { setenv("ORVO_SETTINGS_FOLDER", folder.path().c_str(), 1); }
    ~ZKRegistryTest() override { unsetenv("ORVO_SETTINGS_FOLDER"); }

    TestFolder folder;
    ZKPoolScope pool;
};

TEST_F(ZKRegistryTest, FindsTextsAndKeys) {
    platform::changeSettings(SettingsRoot::localMachine, {"Software", "VST"}, [](platform::SettingsKey& key) {
        // More than 600 bytes with a letter outside ASCII, so neither a short fixed buffer nor a
        // wrong encoding would go unnoticed.
        key.values["VSTPluginsPath"].bytes = "/usr/lib/Ä" + std::string(600, 'x');
        key.values["Size"] = {platform::SettingsValue::Type::binary, "abc"};
        key.keys["One"];
        key.keys["Two"].keys["Below"];
        return true;
    });
    ZKString* path = "Software\\VST"_zk;
    EXPECT_EQ(ZKRegistryGetStringFromLocalMachine(path, "VSTPluginsPath"_zk)->getUTF8String(),
              "/usr/lib/Ä" + std::string(600, 'x'));
    // The value exists but is binary, and that gives null like a missing one.
    EXPECT_EQ(ZKRegistryGetStringFromLocalMachine(path, "Size"_zk), nullptr);
    EXPECT_EQ(ZKRegistryGetStringFromLocalMachine(path, nullptr), nullptr);
    EXPECT_EQ(ZKRegistryGetStringFromLocalMachine("Software\\None"_zk, "Size"_zk), nullptr);
    EXPECT_EQ(ZKRegistryGetStringFromCurrentUser(path, "VSTPluginsPath"_zk), nullptr);

    EXPECT_TRUE(ZKRegistryGetSubkeyNames(path)->isEqual(ZKList::createWithObjects("One"_zk, "Two"_zk)));
    EXPECT_FALSE(ZKRegistryDeleteKey(path, "Three"_zk));
    // "Two" still has the key "Below" in it, so deleting takes along what lies beneath.
    EXPECT_TRUE(ZKRegistryDeleteKey(path, "Two"_zk));
    EXPECT_TRUE(ZKRegistryGetSubkeyNames(path)->isEqual(ZKList::createWithObjects("One"_zk)));
    // An unknown path gives an empty list, not null, so callers can count it without a check.
    EXPECT_EQ(ZKRegistryGetSubkeyNames("Nothing"_zk)->getCount(), 0);
}

TEST_F(ZKRegistryTest, KnowsWholePaths) {
    // Doubled and trailing backslashes add no empty names.
    const auto path = ZKRegistryParsePath("HKEY_CURRENT_USER\\Software\\\\Orvo\\"_zk);
    ASSERT_TRUE(path);
    EXPECT_EQ(path->root, SettingsRoot::currentUser);
    EXPECT_THAT(path->names, ElementsAre("Software", "Orvo"));
    EXPECT_EQ(ZKRegistryParsePath("HKEY_LOCAL_MACHINE\\a\\b"_zk)->root, SettingsRoot::localMachine);
    // Refused are an empty path, one with a single name below its root, a root that is not
    // supported and a path without a root.
    for (const char* refused : {"", "HKEY_CURRENT_USER\\Software", "HKEY_USERS\\a\\b", "a\\b\\c"})
        EXPECT_FALSE(ZKRegistryParsePath(ZKString::createWithCString(refused))) << refused;
}

} // namespace
