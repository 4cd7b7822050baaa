/*
 * Checks how a ZKDictionary is kept as a tree of settings keys below a registry path and read
 * back. The helper stored prints the tree that writeToRegistryPath leaves, so tests can compare
 * the layout itself and not merely the copy from createWithRegistryPath. Some tests put keys there
 * by hand through the platform layer, to show what writing spares and what reading passes over.
 */
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <cstdlib>
#include <gmock/gmock.h>

using namespace testing;
using platform::SettingsKey;
using platform::SettingsRoot;

namespace {

class ZKRegistryFormTest : public Test {
protected:
    // folder is already built when this body runs, and the destructor clears the variable before
    // folder goes away. The variable holds for the whole process, so it must not outlive the test.
    ZKRegistryFormTest() { setenv("ORVO_SETTINGS_FOLDER", folder.path().c_str(), 1); }
    ~ZKRegistryFormTest() override { unsetenv("ORVO_SETTINGS_FOLDER"); }

    // What is stored, each key as "name(value=... ...)".
    std::string stored() { return describe(*platform::readSettings(SettingsRoot::currentUser, {"Software", "Orvo"})); }

    static std::string describe(const SettingsKey& key) {
        std::string text;
        for (const auto& [name, value] : key.values)
            text += name + "=" + value.bytes + " ";
        for (const auto& [name, subkey] : key.keys)
            text += name + "(" + describe(subkey) + ") ";
        // Cuts the last space. For a key with nothing in it, size() - 1 wraps round to npos and
        // substr gives an empty text.
        return text.substr(0, text.size() - 1);
    }

    TestFolder folder;
    ZKPoolScope pool;
    ZKString* path = "HKEY_CURRENT_USER\\Software\\Orvo"_zk;
    ZKRef<ZKDictionary> settings = ZKNew<ZKDictionary>();
};

TEST_F(ZKRegistryFormTest, StoresEachKindUnderItsName) {
    settings->setObjectForKey(ZKNumber::createWithInt(-5), "a"_zk);
    settings->setObjectForKey(ZKNumber::createWithFloat(0.5f), "b"_zk);
    settings->setObjectForKey(ZKNumber::createWithDouble(0.1), "c"_zk);
    settings->setObjectForKey(ZKNumber::createWithBool(true), "d"_zk);
    settings->setObjectForKey(ZKString::createWithUTF8String("Größe ♪"), "e"_zk);
    settings->setObjectForKey(dataOf("xyz"), "f"_zk);
    settings->setObjectForKey(ZKList::createWithObjects("one"_zk, "two"_zk), "g"_zk);
    settings->setObjectForKey(ZKNew<ZKDictionary>(), ""_zk);
    ASSERT_TRUE(settings->writeToRegistryPath(path));
    // An entry becomes a subkey whose unnamed value tells the kind, and list elements are subkeys
    // counted from 1. Numbers of type f and d are text with six decimals.
    EXPECT_EQ(stored(), "=Dict (=Dict) a(=Number Type=i Value=-5) b(=Number Type=f Value=0.500000) "
                        "c(=Number Type=d Value=0.100000) d(=Number Type=b Value=YES) e(=String Value=Größe ♪) "
                        "f(=Data Value=xyz) g(=List 1(=String Value=one) 2(=String Value=two))");

    ZKDictionary* copy = ZKDictionary::createWithRegistryPath(path);
    // 0.1 comes back with the precision of a float, so it is compared with 0.1f, and c has to be
    // left out when the whole dictionaries are compared below.
    EXPECT_EQ(copy->getObjectForKey<ZKNumber>("c"_zk)->getDoubleValue(), 0.1f);
    EXPECT_TRUE(copy->getObjectForKey<ZKNumber>("d"_zk)->getBoolValue());
    EXPECT_EQ(bytesOf(copy->getObjectForKey<ZKData>("f"_zk)), "xyz");
    for (ZKString* key : {"c"_zk, "f"_zk}) {
        copy->removeObjectForKey(key);
        settings->removeObjectForKey(key);
    }
    EXPECT_TRUE(copy->isEqual(settings)) << textOf(copy->getObjectDescription());
}

TEST_F(ZKRegistryFormTest, StoresOtherObjectsAsArchives) {
    const SampleRecordScope scope;
    SampleRecord::read = [](SampleRecord* record, ZKCoder* coder) { record->number = coder->decodeInt(); };
    // An object of a class without a form of its own goes through a coder, so the 7 written here
    // must reach the read hook.
    settings->setObjectForKey(SampleRecord::create([](auto*, ZKCoder* coder) { coder->encodeInt(7); }), "record"_zk);
    ASSERT_TRUE(settings->writeToRegistryPath(path));
    auto* copy = ZKDictionary::createWithRegistryPath(path)->getObjectForKey<SampleRecord>("record"_zk);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->number, 7);
}

TEST_F(ZKRegistryFormTest, ForgetsWhatIsNoLongerThere) {
    // Serial does not come from the dictionary and has to survive both saves, while list elements
    // 2 and 3 and the key gone must vanish with the second.
    platform::changeSettings(SettingsRoot::currentUser, {"Software", "Orvo"}, [](SettingsKey& key) {
        key.values["Serial"].bytes = "42";
        return true;
    });
    settings->setObjectForKey(ZKList::createWithObjects("1"_zk, "2"_zk, "3"_zk), "list"_zk);
    settings->setObjectForKey("text"_zk, "text"_zk);
    settings->setObjectForKey("x"_zk, "gone"_zk);
    ASSERT_TRUE(settings->writeToRegistryPath(path));
    settings->setObjectForKey(ZKList::createWithObjects("1"_zk), "list"_zk);
    settings->setObjectForKey(""_zk, "text"_zk);
    settings->removeObjectForKey("gone"_zk);
    ASSERT_TRUE(settings->writeToRegistryPath(path));
    EXPECT_EQ(stored(), "=Dict Serial=42 list(=List 1(=String Value=1)) text(=String)");
    EXPECT_EQ(ZKDictionary::createWithRegistryPath(path)->getCount(), 1);
}

TEST_F(ZKRegistryFormTest, SkipsWhatItCannotRead) {
    platform::changeSettings(SettingsRoot::currentUser, {"Software", "Orvo"}, [](SettingsKey& key) {
        // Passed over are a key without a kind, an unknown kind, a number without type and value,
        // and an object whose archive is junk. The first list element has no kind either and is
        // dropped, so text becomes the sole element.
        key.keys["none"];
        key.keys["long"].values[""].bytes = "TwelveLetters";
        key.keys["number"].values[""].bytes = "Number";
        key.keys["object"].values = {{"", {platform::SettingsValue::Type::text, "Object"}},
                                     {"Value", {platform::SettingsValue::Type::binary, "junk"}}};
        SettingsKey& list = key.keys["list"];
        list.values[""].bytes = "List";
        list.keys["1"];
        list.keys["2"].values = {{"", {platform::SettingsValue::Type::text, "String"}},
                                 {"Value", {platform::SettingsValue::Type::text, "text"}}};
        return true;
    });
    EXPECT_TRUE(ZKDictionary::createWithRegistryPath(path)->isEqual(
        ZKDictionary::createWithObjectsAndKeys(ZKList::createWithObjects("text"_zk), "list"_zk)));
}

TEST_F(ZKRegistryFormTest, RefusesWhatItCannotStore) {
    settings->setObjectForKey("x"_zk, "x"_zk);
    ASSERT_TRUE(settings->writeToRegistryPath(path));
    const std::string before = stored();
    // A dictionary inside itself has no finite tree. The refusal must leave the keys stored before
    // as they were.
    settings->setObjectForKey(settings, "self"_zk);
    settings->setObjectForKey(settings, "again"_zk);
    EXPECT_FALSE(settings->writeToRegistryPath(path));
    EXPECT_EQ(stored(), before);
    // Takes the dictionary out of itself, which leaves the paths as the sole reason for the
    // refusals that follow.
    settings->removeAllObjects();
    // One path has a single name below the root, the other has no root at all.
    for (ZKString* refused : {"HKEY_CURRENT_USER\\Orvo"_zk, "Software\\Orvo\\x"_zk}) {
        EXPECT_FALSE(settings->writeToRegistryPath(refused));
        EXPECT_EQ(ZKDictionary::createWithRegistryPath(refused), nullptr);
    }
}

TEST_F(ZKRegistryFormTest, DeletesAKeyWithAllBelowIt) {
    settings->setObjectForKey(ZKList::createWithObjects("1"_zk), "list"_zk);
    ASSERT_TRUE(settings->writeToRegistryPath(path));
    EXPECT_EQ(ZKRegistryDeletePath(path, "list"_zk), 0);
    EXPECT_EQ(stored(), "=Dict");
    internal::CaptureStdout();
    // The key is gone by now, so the error is ENOENT, the 2 in the printed line, and it is
    // returned as well.
    EXPECT_EQ(ZKRegistryDeletePath(path, "list"_zk), ENOENT);
    EXPECT_EQ(internal::GetCapturedStdout(), "ZKRegistryDeletePath failed for 'list' Error 0x00000002 (2)\n");
}

} // namespace
