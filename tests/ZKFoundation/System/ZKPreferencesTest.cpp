/*
 * Runs ZKPreferences against files in three formats and against a registry path, all kept in a
 * temporary folder. Changes stay in memory until save() is called or the queue of the default
 * center is fired, and restart() makes a new object that has to read them back. ChangeWatcher
 * collects the keys that are announced. The harder tests have a second writer change the store,
 * damage it, or take away file handles, file space or the whole process, and then check that no
 * settings are lost.
 */
#include "tests/Platform/Child.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include "ZKFoundation/System/ZKSetting.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cstdlib>
#include <gmock/gmock.h>
#include <sys/stat.h>

using namespace testing;

namespace {

class ChangeWatcher : public ZKObject {
    ZK_OBJECT(ChangeWatcher, ZKObject)
public:
    void handleNotification(ZKNotification* notification) override {
        keys.push_back(textOf(ZKCast<ZKDictionary>(notification->getUserInfo())->getObjectForKey<ZKString>("key"_zk)));
    }
    std::vector<std::string> keys;
};
ZK_DESCRIBE(ChangeWatcher);

/// As in a program that has opened all the files that it may.
class NoFileHandles {
public:
    // A limit of 0 makes each new open fail, while files that are already open go on working. The
    // hard limit stays as it was, since a process without privileges could not raise it again in
    // the destructor.
    NoFileHandles() {
        getrlimit(RLIMIT_NOFILE, &_usual);
        const rlimit none{0, _usual.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
    }
    ~NoFileHandles() { setrlimit(RLIMIT_NOFILE, &_usual); }
    // The destructor of a copy would lift the limit while the first object still relies on it.
    NoFileHandles(const NoFileHandles&) = delete;

private:
    rlimit _usual;
};

class ZKPreferencesTest : public Test {
protected:
    // The member preferences is made before this body runs, when the paths are not yet set. Tests
    // that use it without restart() rely on the place being looked up later than in its
    // constructor.
    ZKPreferencesTest() {
        setenv("ORVO_SETTINGS_FOLDER", folder.path().c_str(), 1);
        ZKPreferences::setPreferencesFilePath(pathOf(folder / "settings.xml"));
        center->addObserver(watcher, ZKPreferences::getDidChangeNotificationName());
    }
    ~ZKPreferencesTest() override {
        center->fireQueuedNotifications(); // the next test has other places
        center->removeObserver(watcher);
        // A registry path takes the place of the file, so it must be gone before the next test
        // counts on its file.
        ZKPreferences::setRegistryPath(nullptr);
        unsetenv("ORVO_SETTINGS_FOLDER");
    }

    // As after the next start of the program.
    void restart() { preferences = ZKNew<ZKPreferences>(); }
    std::string getText(ZKString* key) { return textOf(ZKCast<ZKString>(preferences->getObjectForKey(key))); }

    TestFolder folder;
    ZKPoolScope pool;
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    ZKRef<ChangeWatcher> watcher = ZKNew<ChangeWatcher>();
    ZKRef<ZKPreferences> preferences = ZKNew<ZKPreferences>();
};

TEST_F(ZKPreferencesTest, ComeBackFromEveryPlace) {
    // The extension selects the format, and the first characters of the file show which one was
    // written. The null entry stands for the registry path.
    const std::pair<const char*, const char*> places[] = {
        {"settings.xml", "<?xml"}, {"settings.plist", "{"}, {"settings.dat", "i"}, {nullptr, nullptr}};
    for (const auto& [file, start] : places) {
        if (file)
            ZKPreferences::setPreferencesFilePath(pathOf(folder / file));
        else
            ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\Software\\Orvo"_zk);
        restart();
        // A new object at a new place must find nothing, or the values read further down could
        // stem from the place before.
        EXPECT_EQ(preferences->getObjectForKey("level"_zk), nullptr);
        preferences->setObjectForKey(ZKNumber::createWithFloat(0.5f), "level"_zk);
        preferences->setObjectForKey(ZKNumber::createWithInt(7), "count"_zk);
        preferences->setObjectForKey(ZKNumber::createWithBool(true), "isOn"_zk);
        preferences->setObjectForKey(ZKNumber::createWithBool(false), "isOff"_zk);
        preferences->setObjectForKey(ZKList::createWithObjects("a"_zk, "b"_zk), "list"_zk);
        ASSERT_TRUE(preferences->save());
        if (file) {
            EXPECT_THAT(folder.read(file), StartsWith(start));
        }

        restart();
        // 0.5 has an exact binary form, so it can be compared without tolerance both as float and
        // as double.
        EXPECT_EQ(preferences->getFloatForKey("level"_zk), 0.5f);
        EXPECT_EQ(preferences->getDoubleForKey("level"_zk), 0.5);
        EXPECT_EQ(preferences->getIntForKey("count"_zk), 7);
        EXPECT_TRUE(preferences->getBoolForKey("isOn"_zk));
        EXPECT_FALSE(preferences->getBoolForKey("isOff"_zk));
        EXPECT_TRUE(preferences->getObjectForKey("list"_zk)->isEqual(ZKList::createWithObjects("a"_zk, "b"_zk)));
        // A missing key and a value that is no number both read as 0, so callers cannot tell them
        // from a stored 0.
        EXPECT_EQ(preferences->getIntForKey("missing"_zk), 0);
        EXPECT_EQ(preferences->getIntForKey("list"_zk), 0);
    }
}

TEST_F(ZKPreferencesTest, TellOfEachChangeAndStoreOnce) {
    for (int32_t number : {1, 2, 3})
        preferences->setObjectForKey(ZKNumber::createWithInt(number), "a"_zk);
    // Removing a key that was never there is announced too; only setObjectForKeyIfChanged()
    // compares first.
    preferences->setObjectForKey(nullptr, "b"_zk);
    EXPECT_EQ(folder.count(), 0U);
    // Firing the queue delivers the four notifications and also writes the file, with no call of
    // save(). Until then the folder is empty.
    center->fireQueuedNotifications();
    EXPECT_THAT(watcher->keys, ElementsAre("a", "a", "a", "b"));
    restart();
    EXPECT_EQ(preferences->getIntForKey("a"_zk), 3);
}

TEST_F(ZKPreferencesTest, KnowWhatIsAChange) {
    // Each row is compared with the value that the row before has left, so the order matters. The
    // whole number 1 after 1.5 is a change, and so is the float 1 after the whole number 1, since
    // the kind differs. The order of the pairs in a dictionary does not count.
    const std::pair<ZKObject*, bool> values[] = {
        {ZKNumber::createWithInt(1), true},
        {ZKNumber::createWithInt(1), false},
        {ZKNumber::createWithFloat(1.5f), true},
        {ZKNumber::createWithInt(1), true},
        {ZKNumber::createWithFloat(1), true},
        {ZKList::createWithObjects(ZKNumber::createWithInt(1)), true},
        {ZKList::createWithObjects(ZKNumber::createWithInt(1)), false},
        {ZKList::createWithObjects(ZKNumber::createWithFloat(1.5f)), true},
        {ZKDictionary::createWithObjectsAndKeys("x"_zk, "x"_zk, "y"_zk, "y"_zk), true},
        {ZKDictionary::createWithObjectsAndKeys("y"_zk, "y"_zk, "x"_zk, "x"_zk), false},
        {ZKDictionary::createWithObjectsAndKeys("y"_zk, "y"_zk, "z"_zk, "z"_zk), true},
        {"1"_zk, true},
        {nullptr, true},
        {nullptr, false},
    };
    for (const auto& [value, isChange] : values) {
        // Delivers what is still queued before the keys are cleared, so that only this row can
        // fill them.
        center->fireQueuedNotifications();
        watcher->keys.clear();
        preferences->setObjectForKeyIfChanged(value, "key"_zk);
        center->fireQueuedNotifications();
        EXPECT_EQ(!watcher->keys.empty(), isChange) << (value ? textOf(value->getObjectDescription()) : "nothing");
    }
}

TEST_F(ZKPreferencesTest, KeepAFileThatTheyDoNotUnderstand) {
    const std::string path = folder.write("settings.xml", "<precious");
    EXPECT_EQ(preferences->getIntForKey("a"_zk), 0);
    // Reading a file that cannot be parsed gives no settings but leaves the file as it is.
    EXPECT_EQ(folder.read("settings.xml"), "<precious");
    preferences->setObjectForKey(ZKNumber::createWithInt(1), "a"_zk);
    ASSERT_TRUE(preferences->save());
    // The first save() puts the old text aside as "settings.xml~". The second must not replace
    // that copy with the file just written, and the count of 2 shows that nothing else is left
    // behind.
    ASSERT_TRUE(preferences->save());
    EXPECT_EQ(folder.read("settings.xml~"), "<precious");
    EXPECT_EQ(folder.count(), 2U);
    restart();
    EXPECT_EQ(preferences->getIntForKey("a"_zk), 1);
}

TEST_F(ZKPreferencesTest, LeaveAloneWhatAnotherProgramHasChanged) {
    ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\Software\\Orvo"_zk);
    // Two objects with the same registry path stand for two programs.
    const auto other = ZKNew<ZKPreferences>();
    for (ZKString* key : {"kept"_zk, "changed"_zk, "removed"_zk})
        preferences->setObjectForKey("old"_zk, key);
    ASSERT_TRUE(preferences->save());
    EXPECT_TRUE(other->getObjectForKey("kept"_zk));
    other->setObjectForKey("new"_zk, "changed"_zk);
    other->setObjectForKey("new"_zk, "added"_zk);
    other->setObjectForKey(nullptr, "removed"_zk);
    ASSERT_TRUE(other->save());
    // From here on, preferences still remembers "old" for all three keys but has itself changed
    // only "place". Its save() may write no more than that, or it would undo what the other has
    // done.
    preferences->setObjectForKey("own"_zk, "place"_zk);
    // Looks into the store, where "added" was written by the other object, yet its own unsaved
    // "place" is found as well.
    EXPECT_TRUE(preferences->getStoredObjectForKey("added"_zk)->isEqual("new"_zk));
    EXPECT_TRUE(preferences->getStoredObjectForKey("place"_zk)->isEqual("own"_zk));
    ASSERT_TRUE(preferences->save());

    restart();
    EXPECT_TRUE(preferences->getSettings()->isEqual(ZKDictionary::createWithObjectsAndKeys(
        "old"_zk, "kept"_zk, "new"_zk, "changed"_zk, "new"_zk, "added"_zk, "own"_zk, "place"_zk, nullptr)))
        << textOf(preferences->getSettings()->getObjectDescription());
}

TEST_F(ZKPreferencesTest, AreStoredAgainWhereTheirFileIsLostMeanwhile) {
    ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\Software\\Orvo"_zk);
    // An empty file, one that breaks off in the middle and one of another kind. Each replaces the
    // file in which the current user's registry keys are kept.
    for (const std::string damaged : {"", "settings 1\nkey Soft", "something else"}) {
        restart();
        for (ZKString* key : {"kept"_zk, "asked for"_zk, "removed"_zk})
            preferences->setObjectForKey("old"_zk, key);
        ASSERT_TRUE(preferences->save());
        folder.write("current-user", damaged);
        // The store no longer has this value, so it must come from memory.
        EXPECT_TRUE(preferences->getStoredObjectForKey("asked for"_zk)) << damaged;
        preferences->setObjectForKey(nullptr, "removed"_zk);
        ASSERT_TRUE(preferences->save());

        restart();
        // Nobody touched "kept" after the damage. Finding it shows that save() wrote all known
        // settings again and not just the removal.
        EXPECT_TRUE(preferences->getSettings()->isEqual(
            ZKDictionary::createWithObjectsAndKeys("old"_zk, "kept"_zk, "old"_zk, "asked for"_zk, nullptr)))
            << damaged << textOf(preferences->getSettings()->getObjectDescription());
    }
}

TEST_F(ZKPreferencesTest, SurviveAMomentWithoutAFreeFileHandle) {
    // Null leaves the settings file in use, so both kinds of place are tried.
    for (ZKString* registryPath : {static_cast<ZKString*>(nullptr), "HKEY_CURRENT_USER\\Software\\Orvo"_zk}) {
        ZKPreferences::setRegistryPath(registryPath);
        restart();
        preferences->setObjectForKey("precious"_zk, "text"_zk);
        preferences->setObjectForKey("old"_zk, "look"_zk);
        ASSERT_TRUE(preferences->save());
        restart();
        {
            const NoFileHandles noHandles;
            // The file cannot be opened, which looks like a missing value for now. It must not be
            // remembered as "there are no settings", or the next successful save() would wipe out
            // "precious".
            EXPECT_EQ(preferences->getObjectForKey("text"_zk), nullptr);
            preferences->setObjectForKey("new"_zk, "look"_zk);
            EXPECT_FALSE(preferences->save());
        }
        // The same object tries again once handles are free: it still has its unsaved "new" and
        // now reads the rest.
        ASSERT_TRUE(preferences->save());
        EXPECT_EQ(getText("text"_zk), "precious");
        restart();
        EXPECT_EQ(getText("text"_zk), "precious");
        EXPECT_EQ(getText("look"_zk), "new");
    }
}

TEST_F(ZKPreferencesTest, SayWhenTheyCannotBeStored) {
    preferences->setObjectForKey(ZKData::createWithLength(100'000), "data"_zk);
    folder.write("settings.xml", "old");
    // The limit holds for a whole process, so it is set in a child. 100,000 bytes cannot fit into
    // 50,000, save() has to return false, and the child succeeds by negating that.
    Child child([&] {
        limitFileSize(50'000);
        return !preferences->save();
    });
    EXPECT_TRUE(child.succeeds());
    // The failed attempt has not touched the old file, so new contents may not be written straight
    // over it.
    EXPECT_EQ(folder.read("settings.xml"), "old");
}

TEST_F(ZKPreferencesTest, SurviveTheEndOfTheProgram) {
    for (ZKString* registryPath : {static_cast<ZKString*>(nullptr), "HKEY_CURRENT_USER\\Software\\Orvo"_zk}) {
        ZKPreferences::setRegistryPath(registryPath);
        restart();
        preferences->setObjectForKey(ZKString::createWithCString(std::string(10'000, 'x').c_str()), "text"_zk);
        ASSERT_TRUE(preferences->save());
        ChildSteps steps;
        // Kills the child after 0 to 19 milliseconds, so that the end falls on different moments
        // of a save.
        for (int delay = 0; delay < 20; ++delay) {
            Child child([&] {
                ZKPoolScope childPool;
                // Only a failing save() ends this loop, hence the false after it; normally the
                // kill does.
                for (int32_t number = 0; preferences->save(); ++number) {
                    preferences->setObjectForKey(ZKNumber::createWithInt(number), "number"_zk);
                    steps.add();
                }
                return false;
            });
            // Waits until the child has saved at least once, or a short delay might kill it before
            // it has begun.
            steps.waitForOne();
            usleep(static_cast<useconds_t>(1000 * delay));
            child.kill();
            ZKRef<ZKPreferences> survivors = ZKNew<ZKPreferences>();
            auto* text = ZKCast<ZKString>(survivors->getObjectForKey("text"_zk));
            ASSERT_TRUE(text);
            // The full length shows that the text was neither cut off nor mixed with a
            // half-written file.
            ASSERT_EQ(text->getLength(), 10'000);
        }
    }
}

TEST_F(ZKPreferencesTest, AreSharedOnceTheyHaveAPlace) {
    ZKPreferences* shared = ZKPreferences::getDefaultPreferences();
    ASSERT_TRUE(shared);
    EXPECT_EQ(ZKPreferences::getDefaultPreferences(), shared);
    // The shared object may stem from an earlier test in the same process, and still it has to
    // name the folder of this one.
    EXPECT_EQ(textOf(shared->getPreferencesFilePath()), folder / "settings.xml");
    EXPECT_THROW(ZKPreferences::setPreferencesFilePath(nullptr), ZKException*);
}

TEST_F(ZKPreferencesTest, HoldSettingsThatHaveAValueBeforeTheUserChooses) {
    // The second argument is the value that storeFirstValue() writes, the third is what get()
    // returns while nothing is stored.
    constexpr ZKSetting<bool> snaps{"snaps", true, false};
    EXPECT_FALSE(snaps.get()) << "no page has asked for it yet";
    snaps.storeFirstValue();
    EXPECT_TRUE(snaps.get());
    snaps.set(false);
    snaps.storeFirstValue();
    EXPECT_FALSE(snaps.get()) << "the user has chosen";

    // Without a third argument the first value also serves when the stored one cannot be used.
    constexpr ZKSetting<int32_t> precision{"precision", 1};
    ZKPreferences::getDefaultPreferences()->setObjectForKey("3"_zk, precision.getKey());
    EXPECT_EQ(precision.get(), 3) << "some files hold numbers as texts";
    ZKPreferences::getDefaultPreferences()->setObjectForKey(ZKList::createWithObjects("3"_zk), precision.getKey());
    EXPECT_EQ(precision.get(), 1) << "a list is no number";
    precision.storeFirstValue();
    EXPECT_TRUE(precision.isSet());
}

TEST_F(ZKPreferencesTest, TakeSettingsOutOfTheirRangeForNone) {
    constexpr auto level = ZKSetting<float>{"level", 1}.within(0, 2);
    // Both bounds belong to the range: 0 and 2 come back as they are, while -0.1 and 2.1 give the
    // first value, 1. NAN compares false with everything, so a check for "too small or too large"
    // alone would let it pass.
    const std::pair<float, float> levels[] = {{0, 0}, {2, 2}, {-0.1F, 1}, {2.1F, 1}, {NAN, 1}, {INFINITY, 1}};
    for (const auto& [stored, expected] : levels) {
        level.set(stored);
        EXPECT_EQ(level.get(), expected) << stored;
    }
    // INFINITY is still stored from the last round. Being out of range it counts as no value, so 1
    // is written over it.
    level.storeFirstValue();
    EXPECT_EQ(ZKPreferences::getDefaultPreferences()->getFloatForKey("level"_zk), 1) << "for whoever reads it himself";
}

} // namespace
