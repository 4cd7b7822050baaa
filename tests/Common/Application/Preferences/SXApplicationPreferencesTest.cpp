/*
 * Checks the way from stored settings to the pages that show them, and from changed settings to
 * the parts of the program that obey them. settings() is the shared store; change() writes to it
 * and delivers the notifications, and getChoices() opens a page and reads its pop-up buttons. One
 * test starts with values already stored, one changes them while the program runs, and one sends
 * them through the registry and back before looking at the pages.
 */
#include "Common/Application/Preferences/SXApplicationPreferences.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXApplicationPreferencesTest : public Test, protected SampleProgram {
protected:
    ~SXApplicationPreferencesTest() override {
        // The panel is a shared object that outlives the test, so it has to be closed here. A test
        // that never opened it has no window to close.
        if (panel->getWindow())
            panel->closeAndDetach();
    }

    static ZKPreferences* settings() { return ZKPreferences::getDefaultPreferences(); }
    static void change(const char* key, ZKObject* value) {
        settings()->setObjectForKey(value, ZKString::createWithCString(key));
        // Delivers what is queued now, so that whoever listens has reacted by the time change()
        // returns and the caller can check the effect on the next line.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    ZKWindow* showPage(const char* title) {
        // The panel is opened on the first call; later calls just switch the page in the same
        // window.
        if (!panel->getWindow())
            panel->showPanel();
        panel->selectGroupWithTitle(ZKString::createWithCString(title));
        panel->getWindow()->displayIfNeeded();
        return panel->getWindow();
    }
    /// What the pop-up buttons of the page say; the first one chooses the page.
    std::vector<std::string> getChoices(const char* page) {
        std::vector<std::string> choices;
        for (ZKView* view : ZKEach<ZKView>(showPage(page)->getRootView()->getSubviews()))
            if (auto* button = ZKCast<ZKPopUpButton>(view))
                choices.push_back(button->getTitle() ? button->getTitle()->getUTF8String() : "");
        return choices;
    }

    ZKPreferencesPanel* panel = ZKPreferencesPanel::getSharedPreferencesPanel();
};

TEST_F(SXApplicationPreferencesTest, ShowsAllPagesWithTheUsualSettings) {
    // Stored before launch(), so that the program meets these values when it starts.
    settings()->setObjectForKey("Classic"_zk, "SXAppearanceStyle"_zk);
    settings()->setObjectForKey(ZKNumber::createWithInt(5), "SXFollowModeNumber"_zk);
    settings()->setObjectForKey(ZKNumber::createWithFloat(0.5F), "SXFormantFollowRatio"_zk);
    settings()->setObjectForKey(ZKNumber::createWithBool(false), "autoCreateBugReportAfterCrash"_zk);
    launch();
    EXPECT_THAT(getChoices("Recording"), ElementsAre("Recording", "WAVE", "16 bit linear PCM"));
    EXPECT_THAT(getChoices("Appearance"),
                ElementsAre("Appearance", "Gray", "1.0", "0.8", "Page per Page", "C4", "123.4"));
    EXPECT_THAT(getChoices("New Arrangements"), ElementsAre("New Arrangements", "-6 db", "Bars & Beats"));
    EXPECT_THAT(getChoices("Other"), ElementsAre("Other", "English", "50 Levels"));
    // The ratio was stored as 0.5 and has been set to 0 since, while the switch for bug reports
    // keeps the value it was given.
    EXPECT_EQ(getSetting("SXFormantFollowRatio"), "0.000000");
    EXPECT_EQ(getSetting("autoCreateBugReportAfterCrash"), "NO");

    for (const char* page : {"Hardware", "Recording", "Appearance", "New Arrangements", "Plug Ins", "MIDI Ports",
                             "MIDI Remote Control", "Detection", "Short Cuts", "Other"}) {
        const std::string name = std::string("preferences-") + page;
        keepPicture(showPage(page)->getRootView()->getPlatformWindow()->picture(), name);
    }
}

TEST_F(SXApplicationPreferencesTest, FollowsWhatTheUserChanges) {
    launch();
    change("SXFollowModeNumber", ZKNumber::createWithInt(0));
    EXPECT_EQ(SXZoroView::getFollowMode(), SXZoroView::FollowsContinuously);
    // The offset is 5 minus the number in the name: C3 gives 2, C4 gives 1, C5 gives 0. C4, which
    // the usual settings show, comes last, so the offset ends at 1.
    const std::pair<const char*, int32_t> octaves[] = {{"C3", 2}, {"C5", 0}, {"C4", 1}};
    for (const auto& [name, offset] : octaves) {
        change("SXMidiOctaveToNamedOctaveDifference", ZKString::createWithCString(name));
        EXPECT_EQ(ZTToneScale::getNamedOctaveOffset(), offset) << name;
    }
    // Set before the undo manager is made, since the limit is meant for a manager created
    // afterwards.
    change("SXMaximumUndoLevels", ZKNumber::createWithInt(10));
    const ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>(); // of the next song
    // Eleven steps against a limit of ten: one is dropped. Each closed frame counts as a step of
    // its own, and none of them is ever undone, so the panel is not touched.
    for (int step = 0; step < 11; ++step) {
        undoManager->registerUndoOn<&ZKPreferencesPanel::selectGroupWithTitle>(panel, "Other"_zk);
        undoManager->closeCurrentFrame();
    }
    EXPECT_EQ(undoManager->getUndoMenuItemTitles()->getCount(), 10);
    // Files of that kind hold no floats.
    change("ZKAudioMixerDefaultSoundFileSampleFormat", ZKNumber::createWithInt(ZKAudioFloat32));
    change("ZKAudioMixerDefaultSoundFileFormat", "SND (NeXT/Sun)"_zk);
    // With the float format already set, choosing this kind of file moves it to integers of the
    // same width, 32 bits. The order matters, as the file format has to find the float format in
    // place.
    EXPECT_EQ(ZKAudioMixer::getDefaultSoundFileSampleFormat(), ZKAudioInt32);

    const std::filesystem::path recordings = folder / "Recordings";
    // The change brings up an alert while the notification is delivered, so it has to run inside
    // answerAlert(), which presses OK and hands back the text.
    const std::string message = answerAlert(desktop, "OK", [&] {
        change("SXDefaultRecordingDirectory",
               ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(recordings.string())));
    });
    EXPECT_EQ(message, "Default recording directory created.");
    EXPECT_TRUE(std::filesystem::is_directory(recordings));
}

// Numbers come back as they were, so that a choice is still one of those offered.
TEST_F(SXApplicationPreferencesTest, FindsItsChoicesInStoredSettings) {
    launch();
    const std::pair<const char*, ZKObject*> choices[] = {
        {"SXAudioCacheDuration", ZKNumber::createWithFloat(2.5F)},
        {"SXMaximumUndoLevels", ZKNumber::createWithInt(100)},
        {"SXUnselectedNoteLightness", ZKNumber::createWithFloat(0.6F)}};
    for (const auto& [key, value] : choices)
        change(key, value);
    ASSERT_TRUE(settings()->save());
    // Reads the saved values straight from the registry path, as a later start would find them,
    // and not from the objects still held in memory.
    auto* stored = ZKDictionary::createWithRegistryPath("HKEY_CURRENT_USER\\SOFTWARE\\Tarvinox\\Sonoptic\\prefs"_zk);
    ASSERT_TRUE(stored);
    // Replaces each setting with its stored form. A float that came back as slightly more or less
    // than 0.6 would match none of the offered values, and its button would not show "0.6".
    for (ZKString* key : ZKEach<ZKString>(stored->getKeys()))
        settings()->setObjectForKey(stored->getObjectForKey(key), key);
    // Index 0 is the button that chooses the page, so the choices of the page itself begin at 1.
    EXPECT_EQ(getChoices("New Arrangements")[1], "-6 db");
    EXPECT_EQ(getChoices("Other")[2], "100 Levels");
    EXPECT_EQ(getChoices("Appearance")[3], "0.6");
    EXPECT_EQ(getChoices("Hardware").back(), "2.5 sec");
}

} // namespace
