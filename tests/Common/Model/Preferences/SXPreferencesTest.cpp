/*
 * Checks that preferences fill in defaults without replacing what is stored, and that stored
 * values reach the sound files, the segments and the play settings. Each test writes to a property
 * list in a folder of its own. The preferences object behind settings() and the values of the
 * engine are shared by the whole process, so the fixture empties the former after a test, and the
 * test of the cache puts its durations back itself.
 */
#include "Common/Model/Preferences/SXPreferences.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXPreferencesTest : public Test {
protected:
    // Members are made before this body runs, so the folder exists by now.
    SXPreferencesTest() { ZKPreferences::setPreferencesFilePath(pathOf(folder / "Preferences.plist")); }
    // Runs while the pool and the folder still exist. Queued notifications are delivered here, so
    // that none is left over for the next test.
    ~SXPreferencesTest() override {
        settings()->getSettings()->removeAllObjects();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    static ZKPreferences* settings() { return ZKPreferences::getDefaultPreferences(); }
    static std::string getText(const char* key) {
        return textOf(ZKCast<ZKString>(settings()->getObjectForKey(ZKString::createWithCString(key))));
    }

    // Declared first and so destroyed last, after the preferences and the pool.
    TestFolder folder;
    ZKPoolScope pool;
    ZKRef<SXPreferences> preferences = ZKNew<SXPreferences>();
};

// A stored false has to count as present: registerDefaults must ask whether there is a value, not
// whether it is true.
TEST_F(SXPreferencesTest, WritesOnlyWhatIsMissing) {
    settings()->setObjectForKey(ZKNumber::createWithBool(false), "SXFileBrowserShowsOverview"_zk);
    preferences->registerDefaults();
    EXPECT_FALSE(settings()->getBoolForKey("SXFileBrowserShowsOverview"_zk));
    EXPECT_TRUE(settings()->getBoolForKey("SXShowInitialOnlineHelp"_zk));
    EXPECT_EQ(settings()->getIntForKey("SXFileBrowserDisplayMode"_zk), 2);
    EXPECT_EQ(getText("SXTransportBarControllerWindowFrame"), "320.000000,686.000000,489.000000,82.000000");
}

TEST_F(SXPreferencesTest, KeepsAsMuchOfASoundAsTheUserWants) {
    // These are static values that outlast the test. A failed EXPECT does not leave the function,
    // so the lines at the end still restore them.
    const double former[] = {ZKSoundFile::getCachePrefetchDuration(), ZKSoundFile::getCacheBufferDuration(),
                             SXPlaySegStruct::getPreStartMargin()};
    const struct {
        // The rows fit a fifth, four fifths and half of the duration, but no less than 2, 2 and 4
        // seconds: 20 gives 4, 16 and 10, while 0 gives the lower bounds.
        double duration, prefetch, buffer, margin;
    } cases[] = {{10, 2, 8, 5}, {0, 2, 2, 4}, {20, 4, 16, 10}};
    for (const auto& [duration, prefetch, buffer, margin] : cases) {
        settings()->setObjectForKey(ZKNumber::createWithDouble(duration), "SXAudioCacheDuration"_zk);
        preferences->applyAudioCacheDuration();
        EXPECT_DOUBLE_EQ(ZKSoundFile::getCachePrefetchDuration(), prefetch);
        EXPECT_DOUBLE_EQ(ZKSoundFile::getCacheBufferDuration(), buffer);
        EXPECT_DOUBLE_EQ(SXPlaySegStruct::getPreStartMargin(), margin);
    }
    // Whole files are in memory then.
    ZKAudioTimeManager::getDefaultTimeManager()->setPreferenceFlag(false);
    settings()->setObjectForKey(nullptr, "SXAudioCacheDuration"_zk);
    preferences->applyAudioCacheDuration();
    // The 16 is what the last case left behind, so nothing was applied here.
    EXPECT_DOUBLE_EQ(ZKSoundFile::getCacheBufferDuration(), 16);
    // Set again for the tests that follow, as the time manager is shared.
    ZKAudioTimeManager::getDefaultTimeManager()->setPreferenceFlag(true);

    ZKSoundFile::setCachePrefetchDuration(former[0]);
    ZKSoundFile::setCacheBufferDuration(former[1]);
    SXPlaySegStruct::setPreStartMargin(former[2]);
}

TEST_F(SXPreferencesTest, LetsTheEngineReadFlags) {
    // Both values are tried, so a flag that is stuck at either one fails. The last round leaves
    // both flags off.
    for (const bool isSet : {true, false}) {
        for (const char* key : {"SXAlwaysUseBestQuality", "SXProcessStereoChannelsSeparately"})
            settings()->setObjectForKey(ZKNumber::createWithBool(isSet), ZKString::createWithCString(key));
        preferences->loadFlags();
        EXPECT_EQ(SXPlaySettings::get().alwaysUsesBestQuality, isSet);
        EXPECT_EQ(SXPlaySettings::get().processesStereoChannelsSeparately, isSet);
    }
}

TEST_F(SXPreferencesTest, OffersParametersOfDetection) {
    preferences->registerDetectionDefaults();
    EXPECT_EQ(preferences->getSelectedDetectionParameterSet(), nullptr);
    auto* sets = ZKCast<ZKList>(settings()->getObjectForKey("SXDetectSoundFileParameterSets"_zk));
    // An ASSERT, because the next line reads the second entry and must not run on a shorter list.
    ASSERT_EQ(sets->getCount(), 2);
    auto* percussive = ZKCast<SXDetectSoundfileParameters>(sets->getObjectAtIndex(1));
    EXPECT_EQ(textOf(percussive->getTitle()), "Percussive");

    // Switched on first, to see that selecting a set switches it off.
    settings()->setObjectForKey(ZKNumber::createWithBool(true), "SXAskIfCustomDetectionParametersAreActive"_zk);
    preferences->selectDetectionParameterSet(percussive);
    EXPECT_EQ(preferences->getSelectedDetectionParameterSet(), percussive);
    EXPECT_FALSE(settings()->getBoolForKey("SXAskIfCustomDetectionParametersAreActive"_zk));
    preferences->selectDetectionParameterSet(nullptr);
    EXPECT_EQ(preferences->getSelectedDetectionParameterSet(), nullptr);

    preferences->setDetectionParameterSets(ZKList::createWithObjects(percussive));
    // A list the user has shortened counts as present: registering again must not bring the second
    // set back.
    preferences->registerDetectionDefaults();
    EXPECT_EQ(ZKCast<ZKList>(settings()->getObjectForKey("SXDetectSoundFileParameterSets"_zk))->getCount(), 1);
}

} // namespace
