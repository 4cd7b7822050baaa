/*
 * Runs the whole program against a desktop held in memory and drives it as a user, a script or the
 * system would: by menus, keys, clicks, close buttons, opened files and signals. A test launches
 * it, often opens a song, and queues with desktop.later what shall happen while the program waits
 * in runOnce or behind an alert. The outcome is read from settings, windows, log files and the
 * test's folder. Where the program is to end or crash, it runs in the child process of
 * EXPECT_EXIT, and the parent may then launch it again on the same folder to see what was kept.
 * The second fixture builds on the first and adds loudspeakers that can abort on the playing
 * thread.
 */
#include "tests/Common/Application/Application/SampleProgram.h"

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Export/SXExportPanel.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Application/Transport/SXTransportBarController.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Platform/CrashedThreads.h"
#include "Platform/Sound/memory/MemorySoundCards.h"
#include "ZKAudio/Sound/ZKAudioASIODevice.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKKeptCopies.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/HangingFolder.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

#include <csignal>
#include <cstdlib>
#include <map>
#include <thread>

using namespace testing;

namespace {

/// While it is there, the program must not end: it would take the test along, which would count as passed.
class StaysOpen {
public:
    StaysOpen() {
        // std::atexit answers an int, so that a local static can hold it and the registration
        // happens once per process, however many tests create such an object. The handler outlives
        // them, which is why it looks at a static flag and not at an object.
        [[maybe_unused]] static const int registered = std::atexit([] {
            // std::_Exit leaves at once, without further handlers or destructors. Calling
            // std::exit again from an exit handler would be undefined.
            if (isExpected)
                std::_Exit(EXIT_FAILURE);
        });
        isExpected = true;
    }
    // From here on the process may end normally again, as it does after the last test. The flag
    // doesn't count, so two of these objects must not overlap: the first one to go would lift the
    // guard of the other.
    ~StaysOpen() { isExpected = false; }

private:
    static inline bool isExpected = false;
};

// Adds to the sample program the ways in which these tests start it and the songs they start it
// with. The sound cards belong to the fixture and are destroyed before the base that holds the
// program, so the helpers take them out of the global place again as soon as the launch is over.
class SXProgramTest : public Test, protected SampleProgram {
protected:
    /// Other tests may be killed meanwhile, and tell of their copies, also where the disk with the settings is full.
    SXProgramTest() {
        // The last argument lets setenv replace a value that is there already. Both variables lead
        // into the folder of this test, so that what other test processes leave in the usual
        // places isn't found here.
        for (const char* name : {"XDG_RUNTIME_DIR", "TMPDIR"})
            setenv(name, folder.path().c_str(), 1);
    }
    ~SXProgramTest() override { unsetenv("TMPDIR"); }

    /// At its first start, on a machine with these sound cards beside the loudspeakers.
    void launchWithCards(std::initializer_list<const char*> names) {
        for (const char* name : names)
            _cards.plugIn(name);
        // The cards must be installed before the launch, since the devices are looked for during
        // it. Taking away the setting that skips the assistant makes this count as a first start;
        // the assistant then runs inside launch(), so a test has to queue its answers before it
        // calls this.
        platform::SoundCards::install(&_cards);
        set("SXSetupAssistantShouldBeSkipped", nullptr);
        launch();
        platform::SoundCards::install(nullptr);
    }
    /// The user has chosen it, and somebody else uses it.
    void launchWithBusyCard(const char* name) {
        set("ZKDefaultAudioDeviceName", ZKString::createWithCString(name));
        // The card is plugged in like a working one and then given an error, so that it can be
        // found under the name in the settings but not be used.
        _cards.plugIn(name).error = {1, "Somebody else uses it."};
        platform::SoundCards::install(&_cards);
        launch();
        platform::SoundCards::install(nullptr);
    }
    /// Answers the new song that the program begins with.
    SXArrangementDocument* launchWithSong() {
        launch();
        // Opening an empty list of files stands for a start without a document and leads to a new
        // song. The second that passes lets the windows of the start settle before a test looks at
        // them.
        program->open({});
        passTime(1);
        return program->getApplication()->getDocuments()->getFirstObject<SXArrangementDocument>();
    }
    SXArrangementDocument* launchWithDeletedSound() {
        SXArrangementDocument* song = launchWithSong();
        // Two tones of half a second each, on keys 60 and 64, in a file of 1.1 seconds: 1.1 *
        // 44100 = 48510 samples, with a tenth of a second of silence at the end.
        const SampleTone tones[] = {{0, 0.5, 60}, {0.5, 1, 64}};
        writeMonoSound(pathOf("Lead.wav"), renderTones(tones, 1.1, 44100), 44100);
        song->importSoundFile(pathOf("Lead.wav"));
        // The import comes first, so the song already uses the sound when its file goes. The .sxd
        // file of the same name is removed too, so that nothing on disk beside the song can bring
        // the sound back.
        platform::removeFile(folder / "Lead.wav");
        platform::removeFile(folder / "Lead.wav.sxd");
        return song;
    }
    /// That of the song which is played and edited.
    platform::Window* getMainWindow() const {
        return program->getApplication()->getMainWindow()->getRootView()->getPlatformWindow();
    }
    platform::Window* openNewSong() const {
        // Goes through the menu, so it also works while other songs are open, and the new song
        // becomes the main window. The program must have been launched before.
        findMenuItem("File/New Arrangement")->performAction();
        return getMainWindow();
    }
    /// When the system has asked for it.
    void changeAndRefuseToEnd(SXArrangementDocument* song) {
        song->getArrangement()->addNewTrack();
        // Closing the frame makes the new track a finished undo step, by which the song counts as
        // edited. Without it there would be nothing to ask the user about.
        song->getUndoManager()->closeCurrentFrame();
        desktop.later([] { std::raise(SIGTERM); });
        // An empty step gives the program one more turn between the signal and the button, in
        // which it can notice the signal and open its question. Cancel then refuses the end, and
        // runOnce comes back with the program still alive.
        desktop.later([] {});
        desktop.later([this] { pressButton(desktop, "Cancel"); });
        program->runOnce(60);
    }
    static ZKWindow* getTransportBar() { return SXTransportBarController::getSharedController()->getWindow(); }

private:
    platform::MemorySoundCards _cards;
};

// Visits a menu depth first, an item before its submenu, and passes each item with its path.
// Called with an empty path it gives "File", then "File/Quit" and so on, the same form that
// findMenuItem takes. Separators are left out.
void visitItems(ZKMenu* menu, const std::string& path, const std::function<void(std::string, ZKMenuItem*)>& visit) {
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems())) {
        if (item->isSeparatorItem())
            continue;
        const std::string itemPath = path + item->getTitle()->getUTF8String();
        visit(itemPath, item);
        if (item->hasSubmenu())
            visitItems(item->getSubmenu(), itemPath + "/", visit);
    }
}

TEST_F(SXProgramTest, OffersEverythingInMenus) {
    ZKMenu* menuBar = launch()->getMainMenu();
    std::vector<std::string> titles;
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menuBar->getItems()))
        titles.push_back(item->getTitle()->getUTF8String());
    EXPECT_THAT(titles, ElementsAre("File", "Edit", "Definition", "View", "Navigation", "MIDI", "Window", "?"));

    std::map<std::string, std::string> actionsOfKeys;
    // Items without a key, whether it is null or an empty text, are passed over.
    visitItems(menuBar, "", [&](const std::string& path, ZKMenuItem* item) {
        if (!item->getKeyEquivalent() || item->getKeyEquivalent()->getLength() == 0)
            return;
        const std::string key = item->getKeyEquivalent()->getUTF8String();
        EXPECT_TRUE(ZKEvent::parseKeyDescription(item->getKeyEquivalent()).isValid) << path << ": " << key;
        const std::string action = item->getActionName()->getUTF8String();
        // emplace leaves an entry alone that is there already and answers its place either way.
        // The first item with a key therefore stores its action, and a later item with the same
        // key is compared with that one: two items may share a key only if they do the same.
        EXPECT_EQ(actionsOfKeys.emplace(key, action).first->second, action) << key;
    });
    // For a key that no item has, the brackets insert an empty text, so the comparison fails with
    // a message and nothing breaks.
    EXPECT_EQ(actionsOfKeys["Command-Shift-D"], "SXToggleCorrectDefinitionToolAction");
    EXPECT_EQ(actionsOfKeys["Command-Q"], "ZKTerminateApplication");
}

TEST_F(SXProgramTest, BeginsWithTheUsualSettings) {
    launch();
    // Nothing has been set before the launch, so these values come from the program itself. They
    // are compared as text: a truth value reads as YES or NO, a number as its digits.
    const std::pair<const char*, const char*> settings[] = {{"ZKShouldSelectNoteGroups", "NO"},
                                                            {"ZKFollowCursor", "YES"},
                                                            {"SXAlwaysShowSeparations", "NO"},
                                                            {"SXAlwaysShowPitchCurve", "YES"},
                                                            {"SXSmpteIgnoreHours", "YES"},
                                                            {"SXAskIfCustomDetectionParametersAreActive", "YES"},
                                                            {"SXSmpteType", "0"},
                                                            {"SXApplicationVersion", "1.5"}};
    for (const auto& [key, value] : settings)
        EXPECT_EQ(getSetting(key), value) << key;
    // The check marks must agree with the settings above: type 0 is the item 24, so 25 must stay
    // unchecked.
    for (const char* path :
         {"View/Autoscrolling", "View/Always Show Pitch Curve", "View/SMPTE Type/24", "View/SMPTE Type/Ignore Hours"})
        EXPECT_TRUE(findMenuItem(path)->isChecked()) << path;
    for (const char* path : {"View/SMPTE Type/25", "Edit/Edit Note Separations/Use Compound Notes"})
        EXPECT_FALSE(findMenuItem(path)->isChecked()) << path;
}

TEST_F(SXProgramTest, ComesBackAsTheUserHasLeftIt) {
    set("SXSmpteType", ZKNumber::createWithInt(2));
    set("ZKFollowCursor", ZKNumber::createWithBool(true));
    set("SXTransportIsVisible", ZKNumber::createWithBool(false));
    launch();
    EXPECT_TRUE(findMenuItem("View/SMPTE Type/29.97 drop")->isChecked());
    EXPECT_FALSE(findMenuItem("View/SMPTE Type/24")->isChecked());
    EXPECT_TRUE(findMenuItem("View/Autoscrolling")->isChecked());
    passTime(1); // the window about the program has gone
    // No song was opened and the transport bar was left hidden, so once the first window has gone
    // by itself there is nothing on the desktop.
    EXPECT_TRUE(desktop.visibleWindows().empty());
}

// As by "Close All" in a task bar. The user is asked for his song meanwhile.
TEST_F(SXProgramTest, ComesBackWithTheWindowsThatWereClosedInARowWithTheLastOne) {
    SXSonopticApplication* application = launch();
    // With no pause the panels are closed in one go with the song and shall come back at the next
    // start. After two seconds they count as closed for their own sake, and their settings become
    // NO.
    for (const double pause : {0, 2}) {
        SCOPED_TRACE(pause);
        platform::Window* song = openNewSong();
        // The new track makes the song edited, so that closing it asks a question and the closing
        // takes time.
        application->getCurrentArrangement()->addNewTrack();
        getTransportBar()->makeKeyAndOrderFront();
        findMenuItem("Window/Mixer")->performAction();
        for (const char* window : {"Transport Bar", "Mixer"})
            desktop.pressCloseButton(*desktop.findWindow(window));
        passTime(pause);
        // Five seconds go by while the question is open, before Discard is pressed. That is longer
        // than the pause of two seconds which separates the cases, so the time the user takes to
        // answer must not count.
        desktop.later([this] { desktop.passTime(5); });
        answerAlert(desktop, "Discard", [&] { desktop.pressCloseButton(*song); });
        // runOnce answers false once the last window has gone, and the end is then prepared by
        // hand. The settings are read after that, and the same program serves for the next round.
        EXPECT_FALSE(program->runOnce(0));
        application->prepareToTerminate();
        for (const char* key : {"SXTransportIsVisible", "SXMixerShouldBeVisible"})
            EXPECT_EQ(getSetting(key), pause == 0 ? "YES" : "NO") << key;
    }
}

TEST_F(SXProgramTest, ComesBackWithoutABarThatWasClosedLongBeforeTheSong) {
    SXSonopticApplication* application = launch();
    openNewSong();
    getTransportBar()->makeKeyAndOrderFront();
    desktop.pressCloseButton(*desktop.findWindow("Transport Bar"));
    passTime(60);
    // Closes the song by its action and not by the button of its window, so that this way also
    // leads to the check of how long ago the bar was closed.
    application->performAction(ZKAction::actionWithName("ZKCloseDocument"_zk));
    EXPECT_FALSE(program->runOnce(0));
    application->prepareToTerminate();
    EXPECT_EQ(getSetting("SXTransportIsVisible"), "NO");
}

// The preferences keep the other song from coming to the front until the panel does. Aside, it isn't current either.
TEST_F(SXProgramTest, OpensPanelsWhileAnotherSongComesToTheFront) {
    launch();
    for (const char* panel : {"Tone Scale", "Realtime Play Offsets"}) {
        program->open({});
        ZKWindow* other = program->getApplication()->getMainWindow();
        findMenuItem("File/New Arrangement")->performAction();
        ZKWindow* song = program->getApplication()->getMainWindow();
        ASSERT_TRUE(song);
        ZKPreferencesPanel* preferences = ZKPreferencesPanel::getSharedPreferencesPanel();
        preferences->showWindow();
        // The preferences hold the keyboard while one song is minimised and the other one closed.
        // A song is then still open, but none is current, which is the state that the menu item
        // has to deal with: it must make a song current before its panel can show something.
        preferences->getWindow()->getRootView()->getPlatformWindow()->takeKeyboard();
        other->miniaturize();
        desktop.pressCloseButton(*song->getRootView()->getPlatformWindow());
        EXPECT_FALSE(program->getApplication()->getCurrentArrangement());
        findMenuItem(std::string("Window/") + panel)->performAction();
        EXPECT_TRUE(program->getApplication()->getCurrentArrangement());
        EXPECT_TRUE(desktop.findWindow(panel));
    }
}

TEST_F(SXProgramTest, NamesMarkersAlsoForWhoComesFromTheTransportBar) {
    SXArrangementDocument* song = launchWithSong();
    song->getArrangement()->setPlayRangeUnsnapped(1, 2, false);
    // The transport bar has the keyboard when the marker is created. The typed name must
    // nevertheless reach the field of the new marker in the song, and Enter must store it there.
    getTransportBar()->makeKeyAndOrderFront();
    getTransportBar()->getRootView()->getPlatformWindow()->takeKeyboard();
    findMenuItem("Navigation/Create Marker")->performAction();
    desktop.type(u"Verse");
    desktop.pressKey(platform::Key::Enter, u"\r");
    auto* marker = song->getArrangement()->getTimeTrack()->getTimeMarkers()->getFirstObject<SXTimeMarker>();
    ASSERT_TRUE(marker);
    EXPECT_STREQ(marker->getTitle()->getCString(), "Verse");
}

// On some desktops the keyboard follows the pointer, and each workspace gives it to a window of its own.
TEST_F(SXProgramTest, PlaysOnUntilAnotherSongIsUsed) {
    SXSonopticApplication* application = launch();
    platform::Window* first = openNewSong();
    platform::Window* second = openNewSong();
    findMenuItem("Window/Mixer")->performAction();
    // Two ways of really using the second song: a key pressed in it, and a click into it, 5 pixels
    // from its left edge and 100 below its top.
    const std::function<void()> uses[] = {[&] { desktop.pressKey(platform::Key::Space, u" "); },
                                          [&] {
                                              const platform::PixelPoint corner = second->screenOrigin();
                                              desktop.click({corner.x + 5, corner.y + 100});
                                          }};
    for (const auto& use : uses) {
        first->takeKeyboard();
        application->startPlaying();
        // The keyboard wanders to the second song, to the Mixer and back, as it does under a
        // moving pointer. None of this may stop the first song or take its place as the main
        // window; that is left to use().
        second->takeKeyboard();
        desktop.findWindow("Mixer")->takeKeyboard();
        second->takeKeyboard();
        EXPECT_TRUE(application->isPlaying());
        EXPECT_EQ(getMainWindow(), first);
        use();
        EXPECT_EQ(getMainWindow(), second);
        application->stopPlaying();
    }
    // Once nothing plays, getting the keyboard is enough for a song to become the main one.
    first->takeKeyboard();
    EXPECT_EQ(getMainWindow(), first);
    desktop.pressCloseButton(*first);
    desktop.pressCloseButton(*second);
}

// Whoever plays from a device doesn't use the window to which he has passed.
TEST_F(SXProgramTest, GoesOnWithTheSongInFrontOnceTheOtherOneIsStopped) {
    SXSonopticApplication* application = launch();
    platform::Window* first = openNewSong();
    platform::Window* second = openNewSong();
    first->takeKeyboard();
    application->startPlaying();
    second->takeKeyboard();
    // Stop and start follow each other without a turn of the program in between, as when a device
    // jumps to another place. The change to the song in front may therefore not happen at the stop
    // itself, but only when the program has stayed stopped for a while, as it does in the second
    // half.
    application->stopPlaying();
    application->startPlaying();
    passTime(1);
    EXPECT_EQ(getMainWindow(), first) << "it has only gone elsewhere";
    EXPECT_TRUE(application->isPlaying());
    application->stopPlaying();
    passTime(1);
    EXPECT_EQ(getMainWindow(), second);
    desktop.pressCloseButton(*first);
    desktop.pressCloseButton(*second);
}

// As sound files are edited that were opened by themselves.
TEST_F(SXProgramTest, PlaysOnWhenTheEditorOfAnotherSongIsClosed) {
    SXSonopticApplication* application = launch();
    platform::Window* windows[2];
    for (platform::Window*& window : windows) {
        findMenuItem("File/New Arrangement")->performAction();
        SXArrangementDocument* song = application->getCurrentDocument();
        // The reference keeps the controller alive while it is closed and detached. The editor is
        // created before that, so the document has a window throughout and isn't closed along with
        // its first one.
        const ZKRef<ZKViewController> whole = application->getCurrentController();
        window = song->createEditorController(nullptr)->getWindow()->getRootView()->getPlatformWindow();
        whole->closeAndDetach();
    }
    const auto [first, second] = windows;
    // The second editor goes to another workspace, so that it can take the keyboard there without
    // the first one being used.
    desktop.moveToWorkspace(*second, 1);
    first->takeKeyboard();
    // Remembered in order to see at the end that the song which played is current again and not
    // merely some song.
    SXArrangement* played = application->getCurrentArrangement();
    application->startPlaying();
    second->takeKeyboard();
    desktop.pressCloseButton(*second);
    EXPECT_TRUE(application->isPlaying());
    application->stopPlaying();
    first->takeKeyboard();
    EXPECT_EQ(application->getCurrentArrangement(), played);
    desktop.pressCloseButton(*first);
}

// As after a song has been minimised while it played.
TEST_F(SXProgramTest, PlaysTheSongBesideThePanelOnceTheOtherOneHasEnded) {
    SXSonopticApplication* application = launch();
    platform::Window* first = openNewSong();
    platform::Window* second = openNewSong();
    findMenuItem("Window/Mixer")->performAction();
    first->takeKeyboard();
    application->startPlaying();
    // The first song plays on in a workspace where it can't be seen, while the Mixer and the
    // second song stay behind together.
    desktop.moveToWorkspace(*first, 1);
    desktop.findWindow("Mixer")->takeKeyboard();
    // The first press belongs to what plays and stops it, without a change of the main window. The
    // second press has nothing to stop, and so starts the song that stands beside the panel.
    desktop.pressKey(platform::Key::Space, u" ");
    EXPECT_FALSE(application->isPlaying());
    EXPECT_EQ(getMainWindow(), first);
    desktop.pressKey(platform::Key::Space, u" ");
    EXPECT_TRUE(application->isPlaying());
    EXPECT_EQ(getMainWindow(), second);
    application->stopPlaying();
    desktop.pressCloseButton(*first);
    desktop.pressCloseButton(*second);
}

// Who sings into one song with the pointer over another one ends the take with the key that has begun it.
TEST_F(SXProgramTest, StopsWhatPlaysByAKeyOverAnotherSongAndBeginsNothingThere) {
    SXSonopticApplication* application = launch();
    platform::Window* first = openNewSong();
    platform::Window* second = openNewSong();
    first->takeKeyboard();
    desktop.pressKey(platform::Key::Space, u" ");
    EXPECT_TRUE(application->isPlaying());
    // The keyboard is now with the second song. The next Space must only stop the first one; it
    // takes another press to start playing again.
    second->takeKeyboard();
    desktop.pressKey(platform::Key::Space, u" ");
    EXPECT_FALSE(application->isPlaying());
    desktop.pressKey(platform::Key::Space, u" ");
    EXPECT_TRUE(application->isPlaying());
    application->stopPlaying();
    desktop.pressCloseButton(*first);
    desktop.pressCloseButton(*second);
}

TEST_F(SXProgramTest, LeavesASongThatIsClosedBehindItsMixer) {
    launch();
    program->open({});
    ZKWindow* song = program->getApplication()->getMainWindow();
    findMenuItem("Window/Mixer")->performAction();
    EXPECT_TRUE(desktop.findWindow("Mixer"));
    desktop.pressCloseButton(*song->getRootView()->getPlatformWindow());
    // The Mixer belongs to the song. With no other song to show it closes as well, and doesn't
    // stay behind with a song that has gone.
    EXPECT_FALSE(desktop.findWindow("Mixer"));
    EXPECT_FALSE(program->getApplication()->getCurrentArrangement());
}

// Opened anew for the next song, it would take the keyboard from that one.
TEST_F(SXProgramTest, LeavesTheKeyboardToTheNextSongBesideItsMixer) {
    launch();
    program->open({});
    SXArrangement* first = program->getApplication()->getCurrentArrangement();
    findMenuItem("Window/Mixer")->performAction();
    findMenuItem("File/New Arrangement")->performAction();
    // Held by a reference, since the window is used again for the close button after it has been
    // given the keyboard.
    const ZKRef<ZKWindow> second = program->getApplication()->getMainWindow();
    second->getRootView()->getPlatformWindow()->takeKeyboard();
    desktop.pressCloseButton(*second->getRootView()->getPlatformWindow());
    EXPECT_EQ(program->getApplication()->getCurrentArrangement(), first);
    // After the second song is closed the keyboard must be with the window of the first one, while
    // the Mixer stays open beside it.
    EXPECT_FALSE(program->getApplication()->getKeyWindow()->isPanel());
    EXPECT_TRUE(desktop.findWindow("Mixer"));
}

// It is heard and seen at once, although the Mixer keeps the keyboard.
TEST_F(SXProgramTest, GoesOnWithTheNextSongBehindItsMixer) {
    launch();
    program->open({});
    SXSonopticApplication* application = program->getApplication();
    ZKWindow* first = application->getMainWindow();
    findMenuItem("File/New Arrangement")->performAction();
    ZKWindow* second = application->getMainWindow();
    findMenuItem("Window/Mixer")->performAction();
    // With the keyboard in the Mixer, closing the second song gives no other window the keyboard.
    // The first song must therefore become current, main and active without the event that usually
    // brings this about.
    desktop.findWindow("Mixer")->takeKeyboard();
    desktop.pressCloseButton(*second->getRootView()->getPlatformWindow());
    ASSERT_TRUE(application->getCurrentController());
    EXPECT_EQ(application->getCurrentController()->getWindow(), first);
    EXPECT_EQ(application->getMainWindow(), first);
    EXPECT_TRUE(application->getCurrentZoroView()->isActive());
    EXPECT_TRUE(desktop.findWindow("Mixer")->hasKeyboard());
}

TEST_F(SXProgramTest, AsksForAnAudioDeviceAtItsFirstStart) {
    // Queued before the launch, because the assistant waits for an answer inside it. It is the
    // only window then, so the first open one is taken.
    desktop.later([this] {
        ZKWindow* window = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
        window->displayIfNeeded();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), "SetupAssistant");
        EXPECT_TRUE(findViewWithTitle<ZKButton>(window->getRootView(), "Loudspeakers of the Desktop"));
        pressButton(desktop, "Ask again at the next start");
        pressButton(desktop, "OK");
    });
    launchWithCards({"Studio"});
    // The setting holds the name DirectX although the assistant shows these loudspeakers under a
    // title that can be read. The button pressed before OK switches the question off for the next
    // start.
    EXPECT_EQ(getSetting("ZKDefaultAudioDeviceName"), "DirectX");
    EXPECT_EQ(getSetting("SXSetupAssistantShouldBeSkipped"), "YES");
    EXPECT_TRUE(ZKAudioDevice::getDefaultDevice()->isRunning());
}

TEST_F(SXProgramTest, EndsWithTheSessionWithoutAnAnswerWhileNothingIsOpen) {
    // Unsaved songs are copied into the home folder, and the child process inherits this value, so
    // what it writes ends up in the folder of the test. The same holds for the tests below that
    // set it.
    setenv("HOME", folder.path().c_str(), 1);
    const std::function<void()> questions[] = {
        [this] { launchWithCards({"Studio"}); },
        [this] {
            launch();
            program->getApplication()->runAlertPanel("Open"_zk, "It is damaged."_zk, "OK"_zk);
        },
    };
    for (const auto& ask : questions) {
        const auto endSession = [&] {
            // The signal comes while the question is open. If the program didn't end by it, the
            // press on OK would close the question, endSession would return, and EXPECT_EXIT would
            // report that the process has not ended.
            desktop.later([] { std::raise(SIGTERM); });
            desktop.later([this] { pressButton(desktop, "OK"); });
            ask();
        };
        EXPECT_EXIT(endSession(), ExitedWithCode(0), "");
    }
}

// Whoever goes on after the script, as by "&&", goes on only if all is done.
TEST_F(SXProgramTest, TellsWhoeverWaitsForAScriptThatItHasEndedBefore) {
    setenv("HOME", folder.path().c_str(), 1);
    std::vector<float> samples(44100);
    // A sine of half the full level that moves on by 0.05 radians a sample, so one period takes 2
    // * pi / 0.05, about 126 samples. It gives the scripts a steady tone to work on.
    for (size_t index = 0; index < samples.size(); ++index)
        samples[index] = 0.5F * std::sin(0.05F * static_cast<float>(index));
    writeMonoSound(pathOf("Voice.wav"), std::move(samples));
    // The slash binds more tightly than the plus, so the path is put together first and then
    // quoted. The text ends with a semicolon, since it is inserted into the braces of an action.
    const std::string sound = "sourceSoundfile = \"" + folder / "Voice.wav" + "\"; ";
    // Lets the user edit in the middle of the script, so that the script stops there and the
    // actions after it are still to come when open() returns.
    const std::string edit = "{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, "
                             "{ action = ProcessSoundfile; shouldAllowUserEditing = 1; destinationSoundfile = \"" +
                             folder / "New.wav" + "\"; " + sound + "}, ";
    const std::string detect = "{ action = DetectSoundfile; " + sound + "}";
    const auto runScript = [this] { program->open({folder / "Batch.xml"}); };
    // Three ways to the end: a signal while open() is still running the script, a signal after
    // open() has returned, which needs a turn of the program to be noticed, and the menu.
    const auto endSessionMeanwhile = [&] {
        desktop.later([] { std::raise(SIGTERM); });
        runScript();
    };
    const auto endSessionLater = [&] {
        runScript();
        std::raise(SIGTERM);
        program->runOnce(0);
    };
    const auto quitLater = [&] {
        runScript();
        findMenuItem("File/Quit")->performAction();
    };
    // The code is a failure wherever an action was still to come. In the last case only the end
    // itself was left, and quitting does just that, so it counts as done.
    const struct {
        std::string actions;
        std::function<void()> runAndEnd;
        int code;
    } cases[] = {{"{ action = CheckIfAllSoundfilePathsAreValid; }, " + detect, endSessionMeanwhile, EXIT_FAILURE},
                 {edit + detect, endSessionLater, EXIT_FAILURE},
                 {edit + detect, quitLater, EXIT_FAILURE},
                 {edit + "{ action = ZKTerminateApplication; }", quitLater, 0}};
    for (const auto& [actions, runAndEnd, code] : cases) {
        folder.write("Batch.xml", "{ actions = (" + actions + "); }");
        const auto launchAndEnd = [&] {
            launch();
            runAndEnd();
        };
        EXPECT_EXIT(launchAndEnd(), ExitedWithCode(code), "") << actions;
        // remove() answers whether there was a file. One call thus checks that a log was written
        // exactly in the cases of failure, and clears it away before the next case.
        EXPECT_EQ(std::filesystem::remove(folder / "Batch.log.txt"), code != 0) << actions;
    }
}

// They would change another song, or nothing.
TEST_F(SXProgramTest, TellsOfScriptsThatCannotRunOnWhatStandsBeforeThem) {
    setenv("HOME", folder.path().c_str(), 1);
    folder.write("Damaged.sar", "no song");
    // This one ends the program before the next script has had its turn, so the log appears under
    // the name of the script that was kept from running and not under its own.
    folder.write("Quit.xml", "{ actions = ({ action = ZKTerminateApplication; }); }");
    folder.write("Edit.xml", "{ actions = ({ action = ZKNewDocument; }, { action = ZKTerminateApplication; }); }");
    const auto open = [this](const char* first) {
        launch();
        // The damaged song brings up a message, which has to be answered or the program would wait
        // in open(). With the other file the program ends inside open(), and the choice from the
        // menu below isn't reached.
        desktop.whenWaitedFor([this] { pressButton(desktop, "OK"); });
        program->open({folder / first, folder / "Edit.xml"});
        findMenuItem("File/Quit")->performAction();
    };
    for (const auto& [first, reason] : {std::pair{"Damaged.sar", "Damaged.sar cannot be opened"},
                                        {"Quit.xml", "The program was ended before the script could run"}}) {
        EXPECT_EXIT(open(first), ExitedWithCode(EXIT_FAILURE), "");
        EXPECT_THAT(folder.read("Edit.log.txt"), StartsWith(reason));
    }
}

// Whoever waits for the end of a batch would otherwise wait for ever.
TEST_F(SXProgramTest, EndsByAScriptAlsoAfterASongThatCannotBeOpened) {
    setenv("HOME", folder.path().c_str(), 1);
    folder.write("Damaged.sar", "no song");
    const auto open = [this] {
        launch();
        desktop.whenWaitedFor([this] { pressButton(desktop, "OK"); });
        program->open({folder / "Damaged.sar", folder / "Quit.xml"});
    };
    // Once as it is, and once with a setting before the end of the program. A setting is no work
    // that the missing song could spoil, so both scripts must still end the program, with a
    // failure and with the same single line in the log.
    for (const std::string settings :
         {"", "{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, "}) {
        folder.write("Quit.xml", "{ actions = (" + settings + "{ action = ZKTerminateApplication; }); }");
        EXPECT_EXIT(open(), ExitedWithCode(EXIT_FAILURE), "");
        EXPECT_EQ(folder.read("Quit.log.txt"), "Damaged.sar cannot be opened.\n");
    }
}

TEST_F(SXProgramTest, EndsByAScriptWithoutItsWorkWhereItsSongCannotBeOpened) {
    setenv("HOME", folder.path().c_str(), 1);
    folder.write("Damaged.sar", "no song");
    // The folder Done tells whether the script has worked. The action that makes it must be left
    // out, since the song it was meant for is missing, but the action that ends the program must
    // still take effect.
    folder.write("Work.xml", "{ actions = ({ action = \"_ create directoy\"; path = \"" + folder / "Done" +
                                 "\"; }, { action = ZKTerminateApplication; }); }");
    const auto open = [this] {
        launch();
        desktop.whenWaitedFor([this] { pressButton(desktop, "OK"); });
        program->open({folder / "Damaged.sar", folder / "Work.xml"});
    };
    EXPECT_EXIT(open(), ExitedWithCode(EXIT_FAILURE), "");
    EXPECT_EQ(folder.read("Work.log.txt"), "Damaged.sar cannot be opened.\n");
    EXPECT_FALSE(std::filesystem::exists(folder / "Done"));
}

// The same one may do its work on several songs.
TEST_F(SXProgramTest, TellsOfAllRunsOfAScriptThatItHasEndedBefore) {
    setenv("HOME", folder.path().c_str(), 1);
    folder.write("Batch.xml", "{ actions = ({ action = CheckIfAllSoundfilePathsAreValid; }, "
                              "{ action = SetConfigurationParameters; }); }");
    const auto endSessionMeanwhile = [this] {
        launch();
        desktop.later([] { std::raise(SIGTERM); });
        // The same file twice in one call. The signal arrives during the first run, so the second
        // has not begun. The log must have a line for each, and the second must not replace the
        // first.
        program->open({folder / "Batch.xml", folder / "Batch.xml"});
    };
    EXPECT_EXIT(endSessionMeanwhile(), ExitedWithCode(EXIT_FAILURE), "");
    EXPECT_EQ(folder.read("Batch.log.txt"), "The program was ended before the script had done all.\n"
                                            "The program was ended before the script could run.\n");
}

// A batch may run at night, on a machine whose sound card is gone.
TEST_F(SXProgramTest, TellsOfDevicesOnlyOnceItsScriptsHaveRun) {
    folder.write("Work.xml",
                 "{ actions = ({ action = \"_ create directoy\"; path = \"" + folder / "Done" + "\"; }); }");
    // The launch already knows that the card can't be used, but it opens no message yet. A message
    // during open() would hold up the script with nobody there to answer.
    launchWithBusyCard("Studio");
    program->open({folder / "Work.xml"});
    EXPECT_TRUE(std::filesystem::exists(folder / "Done"));
    std::string text;
    desktop.later([&] {
        text = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
        pressButton(desktop, "OK");
    });
    // The message that was put off comes here. It waits until the queued step has taken its text
    // and pressed OK.
    program->getApplication()->tellOfLaunch();
    EXPECT_THAT(text, HasSubstr("Device Studio cannot be used"));
}

TEST_F(SXProgramTest, TellsOfAScriptThatHasOpenedTheOneWhichEndsTheProgram) {
    setenv("HOME", folder.path().c_str(), 1);
    folder.write("Quit.xml", "{ actions = ({ action = ZKTerminateApplication; }); }");
    // ZKOpenScript asks for a file, and the chooser answers with the script that ends the program.
    // The first script is thus still running when the end comes.
    chooser.answer = {folder / "Quit.xml"};
    const auto runScript = [this] {
        launch();
        program->open({folder / "Batch.xml"});
    };
    // What the first script still had to do decides: with a new document to come it is a failure
    // with a log, with nothing but the end to come it is a success without one. The inner script
    // has done its work in both cases and so writes no log.
    for (const auto& [rest, code] : {std::pair{"ZKNewDocument", EXIT_FAILURE}, {"ZKTerminateApplication", 0}}) {
        folder.write("Batch.xml",
                     std::string("{ actions = ({ action = ZKOpenScript; }, { action = ") + rest + "; }); }");
        EXPECT_EXIT(runScript(), ExitedWithCode(code), "") << rest;
        EXPECT_EQ(std::filesystem::remove(folder / "Batch.log.txt"), code != 0) << rest;
        EXPECT_FALSE(std::filesystem::exists(folder / "Quit.log.txt")) << rest;
    }
}

// Otherwise it would go on to close the song, and lose what it has changed.
TEST_F(SXProgramTest, EndsAScriptThatCannotSaveItsSong) {
    setenv("HOME", folder.path().c_str(), 1);
    folder.write("Batch.xml", "{ actions = ({ action = ZKNewDocument; }, { action = ZKSaveDocument; }, "
                              "{ action = ZKTerminateApplication; }); }");
    const auto runScript = [this] {
        launch();
        program->open({folder / "Batch.xml"}); // and nobody says where the song is to go
        // The script must stop at the failed saving and not reach its own last action. The program
        // is then still there and is ended from the menu, and it must remember the failure in its
        // exit code.
        findMenuItem("File/Quit")->performAction();
    };
    EXPECT_EXIT(runScript(), ExitedWithCode(EXIT_FAILURE), "");
    EXPECT_EQ(folder.read("Batch.log.txt"), "The document has not been saved.\n");
}

TEST_F(SXProgramTest, ProposesTheAudioDeviceThatWasChosenBefore) {
    set("ZKDefaultAudioDeviceName", "Desktop Sound"_zk); // it is shown by another name
    bool isAsked = false;
    // The step notes that the question came at all, and then presses OK without choosing anything.
    // The name that is stored afterwards is therefore the one that the assistant proposed.
    desktop.later([&] {
        isAsked = true;
        pressButton(desktop, "OK");
    });
    launchWithCards({"Studio", "Desktop Sound"});
    EXPECT_TRUE(isAsked);
    EXPECT_EQ(getSetting("ZKDefaultAudioDeviceName"), "Desktop Sound");
}

TEST_F(SXProgramTest, TakesTheOnlyAudioDeviceWithoutAQuestion) {
    // The loudspeakers are there without being plugged in. With nothing to choose from no question
    // may open, and none is answered here.
    launchWithCards({});
    EXPECT_EQ(getSetting("ZKDefaultAudioDeviceName"), "DirectX");
    EXPECT_TRUE(ZKAudioDevice::getDefaultDevice()->isRunning());
}

// A panel of another application is there, and the user wants to play into it.
TEST_F(SXProgramTest, PlaysIntoAnotherApplication) {
    set("SXSetupAssistantShouldBeSkipped", nullptr); // it has nothing to offer now
    // Packs four letters into one number with the first in the lowest byte: 'r' is 0x72, 'w' 0x77,
    // 't' 0x74 and 'x' 0x78, which gives 0x78747772. The object must exist before the launch, or
    // the program wouldn't offer this device.
    const ZKProcessBridge panel(true, 'r' | 'w' << 8 | 't' << 16 | 'x' << 24);
    desktop.later([this] { pressButton(desktop, "ReWire"); });
    launch();
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    EXPECT_EQ(device->getClassDescription()->getClassname()->getUTF8String(), "ZKReWireAudioDevice");
    EXPECT_TRUE(device->isRunning());
    EXPECT_EQ(ZKAudioTimeManager::getDefaultTimeManager()->getDevice(), device);
    EXPECT_EQ(ZKAudioTimeManager::getDefaultTimeManager()->getClientMode(), ZKAudioTimeManager::ReWireClient);
    ZKPreferencesPanel* preferences = ZKPreferencesPanel::getSharedPreferencesPanel();
    preferences->showPanel();
    EXPECT_TRUE(findViewWithTitle<ZKButton>(preferences->getWindow()->getRootView(), "Reconnect"));
    preferences->closeWindow();
    // The program goes while the panel is still there, and has to close its device by itself on
    // the way out.
    program = nullptr;
    EXPECT_FALSE(device->isOpen());
}

/// A panel that says where it stands when it is asked.
class LeadingPanel {
public:
    // The port has to be there before the program is launched, which looks for it during the
    // launch. Its callback is a plain function without a user pointer, so what it needs later is
    // static.
    LeadingPanel() : _port(ZKMessagePort::createServerPort("ZKReWire2AudioDeviceHost8_0"_zk, answer, 64, 5, nullptr)) {}
    // Waits until the position has been sent. A thread can only be joined once it was started, so
    // the program must have sent its request before the panel goes.
    ~LeadingPanel() { _teller.join(); }

private:
    static ZKData* answer(ZKMessagePort*, ZKData* request) {
        // A request is known by its first byte. The position goes out from a thread of its own, so
        // that this function returns its empty answer without waiting until the program has taken
        // the message.
        if (ZKLockedBytes(request).data()[0] == 32)
            _teller = std::thread([] { ZKEnter(tellPosition); });
        return nullptr;
    }
    static void tellPosition() {
        // Only the first five bytes are written down; the initialiser sets the other 59 to zero.
        // The message thus has the full 64 bytes that are sent.
        const uint8_t position[64] = {5, 0, 0, 0, 2};
        ZKMessagePort::connectToPort("ZKReWire2AudioDeviceClient8"_zk)
            ->sendMessage(ZKData::createWithBytes(position, sizeof position), 10);
    }

    inline static std::thread _teller;
    ZKRef<ZKMessagePort> _port;
};

TEST_F(SXProgramTest, LetsAnotherApplicationLead) {
    setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1);
    const LeadingPanel panel;
    desktop.later([this] { pressButton(desktop, "ReWire"); });
    launch();
    EXPECT_EQ(ZKAudioTimeManager::getDefaultTimeManager()->getClientMode(), ZKAudioTimeManager::ReWire2Client);
    // Its sounds are in memory, so that they start with the host.
    EXPECT_FALSE(ZKAudioTimeManager::getDefaultTimeManager()->getPreferenceFlag());
    set("SXHostLatencyOption", ZKNumber::createWithFloat(100));
    // The change of the setting is told by a queued notification. Firing the queue here makes the
    // device take it over before its latency is read: 100 in the setting becomes 0.1 in the
    // device, a thousandth of it.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_NEAR(ZKAudioDevice::getDefaultDevice()->getOutputLatency(), 0.1, 1e-6);

    ZKPreferencesPanel* preferences = ZKPreferencesPanel::getSharedPreferencesPanel();
    preferences->showPanel();
    preferences->selectGroupWithTitle("ReWire"_zk);
    preferences->getWindow()->displayIfNeeded();
    keepPicture(preferences->getWindow()->getRootView()->getPlatformWindow()->picture(), "preferences-rewire");
    EXPECT_TRUE(findViewWithTitle<ZKButton>(preferences->getWindow()->getRootView(),
                                            "Opening files takes tempo from ReWire host."));
    preferences->closeWindow();
}

TEST_F(SXProgramTest, HearsMidiFromOutsideAtOnce) {
    static SampleMidiDevices& devices = *new SampleMidiDevices; // the program's ports leave it when they are told to
    devices.plugInInput("Tape");
    set("SXMidiClockMaster", "Tape"_zk);
    // The program is made to follow the clock of this device. The device was plugged in and chosen
    // before, so that it is found during the launch.
    launch()->setSyncSlave(true);
    program->open({});
    program->runOnce(0);
    const double before = desktop.now();
    // The message comes from another thread, as from a real driver, and the join makes sure that
    // it has been handed over before the program runs on.
    std::thread([&] { devices.play("Tape", {0xFA}); }).join(); // "start"
    // The program could wait here for up to 60 seconds. It must be woken by the message instead,
    // and the clock of the desktop, which has not moved, shows that it didn't wait.
    program->runOnce(60);
    EXPECT_TRUE(program->getApplication()->isPlaying());
    EXPECT_EQ(desktop.now(), before);
    SampleMidiDevices::install(nullptr);
}

TEST_F(SXProgramTest, SleepsWhileNobodyUsesIt) {
    launch();
    program->open({});
    getTransportBar()->makeKeyAndOrderFront();
    // Three seconds pass first, so that the work which follows a start isn't counted.
    for (int32_t second = 0; second < 3; ++second)
        passTime(1);
    int32_t wakeCount = 0;
    // 2000 steps of a thousandth make two seconds. The loop is asked without waiting after each
    // step, and what it answers is added up. 2 * 8 allows eight wake-ups a second, where a timer
    // for each picture would come to far more.
    for (int32_t step = 0; step < 2000; ++step) {
        desktop.passTime(0.001);
        wakeCount += ZKEventLoop::getMainLoop().runOnce(0);
    }
    EXPECT_LE(wakeCount, 2 * 8);
}

TEST_F(SXProgramTest, TakesSettingsOfAnotherKindForNone) {
    const std::pair<const char*, const char*> defaults[] = {
        {"SXAlwaysShowPitchCurve", "YES"}, {"SXAlwaysShowSeparations", "NO"},
        {"SXMaximumUndoLevels", "50"},     {"SXMidiInMode", "1"},
        {"SXSmpteIgnoreHours", "YES"},     {"SXSmpteType", "0"},
        {"SXTempoFieldPrecision", "1"},    {"ZKFollowCursor", "YES"},
        {"ZKShouldSelectNoteGroups", "NO"}};
    const ZKRef<ZKObject> others[] = {ZKNew<ZKList>(), ZKNew<ZKDictionary>(), ZKData::createWithBytes("?", 1)};
    // The index runs over the three wrong kinds in turn: settings 0, 3 and 6 get a list, 1, 4 and
    // 7 a dictionary, 2, 5 and 8 plain data. None of them can be read as a number or a truth
    // value.
    for (size_t index = 0; index < std::size(defaults); ++index)
        set(defaults[index].first, others[index % std::size(others)]);
    for (const char* key : {"SXGlobalEffectsIsVisible", "SXSystemLoadPanelIsVisible", "SXTransportIsVisible"})
        set(key, others[0]);
    launch();
    for (const auto& [key, value] : defaults)
        EXPECT_EQ(getSetting(key), value) << key;
    passTime(1);
    // Its visibility was overwritten with a list as well, so it must have fallen back to being
    // shown.
    EXPECT_TRUE(desktop.findWindow("Transport Bar"));
}

// A disk, a hand or another version may have left anything there.
TEST_F(SXProgramTest, StartsWhateverItsSettingsHold) {
    const StaysOpen staysOpen;
    // A first run with the usual settings fills them in, so that their keys can be collected. The
    // list is copied, because the settings are written while it is walked through.
    launch();
    program = nullptr;
    const ZKRef<ZKList> keys = ZKList::createWithList(ZKPreferences::getDefaultPreferences()->getSettings()->getKeys());
    // Without this setting the assistant would open at the launches below, and nobody answers it
    // there.
    keys->removeObject("SXSetupAssistantShouldBeSkipped"_zk);
    // Zero and a negative number, the largest int, something that is no number, two floats far
    // outside the range of an int, a text and a list. Turning such floats into an int without a
    // check is undefined in C++, and adding to the largest int overflows.
    const ZKRef<ZKObject> values[] = {ZKNumber::createWithInt(0),       ZKNumber::createWithInt(-1),
                                      ZKNumber::createWithInt(INT_MAX), ZKNumber::createWithFloat(NAN),
                                      ZKNumber::createWithFloat(1e30F), ZKNumber::createWithFloat(-1e30F),
                                      ZKRef<ZKObject>("x"_zk),          ZKNew<ZKList>()};
    for (ZKObject* value : values) {
        SCOPED_TRACE(value->getObjectDescription()->getUTF8String());
        // The same value goes into all the collected settings at once, and then the program has to
        // start, open a song, show its menu and end.
        for (ZKString* key : ZKEach<ZKString>(keys))
            ZKPreferences::getDefaultPreferences()->setObjectForKey(value, key);
        launch();
        program->open({});
        passTime(1);
        EXPECT_TRUE(findMenuItem("File/Quit"));
        // Closing a song takes its document out of the list of the application, so the loop walks
        // through a copy.
        for (ZKDocument* song : ZKEach<ZKDocument>(ZKList::createWithList(program->getApplication()->getDocuments())))
            song->closeWindows();
        program = nullptr;
    }
}

TEST_F(SXProgramTest, AsksBeforeItEndsWithTheSession) {
    const StaysOpen staysOpen;
    SXSonopticApplication* application = launch();
    program->open({});
    auto* document = application->getDocuments()->getFirstObject<SXArrangementDocument>();
    document->getArrangement()->addNewTrack();
    document->getUndoManager()->closeCurrentFrame();
    EXPECT_TRUE(document->isDocumentEdited());
    setenv("HOME", folder.path().c_str(), 1);
    const std::string copy = folder / "Untitled (unsaved changes).sar";
    desktop.later([] { std::raise(SIGTERM); });
    desktop.later([] {});
    // Runs while the question is open. The copy must be on disk by then, since the system may kill
    // the program before the user has answered.
    desktop.later([&] { EXPECT_TRUE(platform::fileInfo(copy)) << "in case it is killed"; });
    // answerAlert hands back the text of the question it has answered. runOnce must answer true,
    // because after Cancel the program goes on.
    EXPECT_EQ(answerAlert(desktop, "Cancel", [this] { EXPECT_TRUE(program->runOnce(60)); }),
              "At least one document has unsaved changes.");
    EXPECT_TRUE(platform::fileInfo(copy)) << "nobody has told the system";
    EXPECT_TRUE(document->writeToFile(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(copy))));
    // The song now counts as unchanged, which is when the program would take its copy away. The
    // file at that place has been written by the user since, so it must stay.
    document->clearUndoHistory();
    program->runOnce(0);
    EXPECT_TRUE(platform::fileInfo(copy)) << "the user has saved something there";
    // Must come back without opening an alert, as nothing is queued that would answer it.
    ZKTellOfKeptCopies(application); // says nothing
}

TEST_F(SXProgramTest, SaysWhatIsMissingWhenItsResourcesCannotBeRead) {
    const auto launchWithoutThem = [this] {
        // Three bytes can't be a packet of resources, so the program has to tell of it with what
        // it has in its own code.
        ZKApplication::setResourcePacket(ZKData::createWithBytes("cut", 3));
        desktop.later([this] {
            // EXPECT_EXIT compares its text with what the child writes to the error stream, so the
            // message is copied there from the window before Quit is pressed. The dots in the
            // expected text are part of a regular expression and match other characters too.
            std::cerr << findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
            pressButton(desktop, "Quit");
        });
        launch();
    };
    EXPECT_EXIT(launchWithoutThem(), ExitedWithCode(EXIT_FAILURE),
                "Resources.rrr can't be read. Please install Sonoptic again.");
}

TEST_F(SXProgramTest, AsksAboutANameThatIsStillBeingTyped) {
    const StaysOpen staysOpen;
    SXSonopticApplication* application = launch();
    program->open({});
    const ZKRef<ZKWindow> song = application->getMainWindow();
    const ZKRef<SXArrangementDocument> document = application->getDocuments()->getFirstObject<SXArrangementDocument>();
    findMenuItem("Window/Mixer")->performAction();
    const ZKRef<ZKWindow> mixer = application->getKeyWindow();
    // Types a name into a field of the Mixer and leaves it there without Enter. The history is
    // cleared first, and the last check shows that the song doesn't know of the name yet, so a
    // question that comes afterwards can only come from finishing the typing.
    const auto rename = [&](const char* title, const char16_t* name) {
        document->clearUndoHistory();
        auto* field = findViewWithTitle<ZKTextField>(mixer->getRootView(), title);
        ASSERT_TRUE(field);
        const ZKPoint place = field->convertPointToScreen({10, 8});
        desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
        desktop.type(name);
        EXPECT_FALSE(document->isDocumentEdited());
    };
    rename("Track 1", u"Fiddle");
    // First the end of the session, then the close button of the song. Both have to take over the
    // open field before they decide whether there is something to ask about.
    desktop.later([] { std::raise(SIGTERM); });
    EXPECT_EQ(answerAlert(desktop, "Cancel", [this] { EXPECT_TRUE(program->runOnce(60)); }),
              "At least one document has unsaved changes.");
    rename("Track 2", u"Violin");
    EXPECT_EQ(answerAlert(desktop, "Cancel", [&] { song->performClose(); }), "Document has changes.");
    document->clearUndoHistory();
}

TEST_F(SXProgramTest, KeepsEditedSongsWhenTheDesktopGoes) {
    setenv("HOME", folder.path().c_str(), 1);
    // More tracks than a new song has, so that the number tells the copy from a song that was
    // merely opened new.
    constexpr int32_t trackCount = 17;
    const auto loseDesktop = [this] {
        launch();
        program->open({});
        auto* document = program->getApplication()->getDocuments()->getFirstObject<SXArrangementDocument>();
        while (document->getArrangement()->getTracks()->getCount() < trackCount)
            document->getArrangement()->addNewTrack();
        document->getUndoManager()->closeCurrentFrame();
        // No question can be shown without a desktop. run() must come to an end by itself, with
        // the song written and an exit code of 0.
        desktop.goAway();
        program->run();
    };
    EXPECT_EXIT(loseDesktop(), ExitedWithCode(0), "");
    launch();
    program->open({folder / "Untitled (unsaved changes).sar"});
    auto* copy = program->getApplication()->getDocuments()->getFirstObject<SXArrangementDocument>();
    EXPECT_EQ(copy->getArrangement()->getTracks()->getCount(), trackCount);
}

// It ends with the program otherwise.
TEST_F(SXProgramTest, KeepsASoundThatSomebodyHasDeletedWithTheCopyOfItsSong) {
    setenv("HOME", folder.path().c_str(), 1);
    const auto loseDesktop = [this] {
        launchWithDeletedSound();
        desktop.goAway();
        program->run();
    };
    EXPECT_EXIT(loseDesktop(), ExitedWithCode(0), "");
    launch();
    // The interactive mode is switched off before the copy is opened, not after, since the sounds
    // are looked for during the opening.
    SXSourceWavePool::getSharedPool()->setInteractive(false); // or it would ask for a sound that is missing
    program->open({folder / "Untitled (unsaved changes).sar"});
    auto* copy = program->getApplication()->getDocuments()->getFirstObject<SXArrangementDocument>();
    const ZKRef<ZKList> sounds = copy->getArrangement()->getSourceWaves();
    ASSERT_EQ(sounds->getCount(), 1);
    // The length of the file that was deleted, which shows that the whole sound has been kept.
    EXPECT_NEAR(sounds->getFirstObject<SXSourceWave>()->getSoundFile()->getDuration(), 1.1, 0.01);
}

// Writing it may take longer than there is time, and the copy may go again.
TEST_F(SXProgramTest, KeepsSuchASoundOnlyOnceAllSongsAreKept) {
    setenv("HOME", folder.path().c_str(), 1);
    // The sounds of a copy go into a folder beside it that has the name of the copy with " Audio"
    // added.
    const auto isSoundKept = [this] { return platform::fileInfo(folder / "Untitled (unsaved changes).sar Audio"); };
    SXArrangementDocument* song = launchWithDeletedSound();
    changeAndRefuseToEnd(song);
    EXPECT_TRUE(platform::fileInfo(folder / "Untitled (unsaved changes).sar"));
    EXPECT_FALSE(isSoundKept()) << "the user goes on in his song";

    openNewSong();
    SXArrangementDocument* other = program->getApplication()->getCurrentDocument();
    ASSERT_NE(other, song);
    other->getArrangement()->addNewTrack();
    other->getUndoManager()->closeCurrentFrame();
    int32_t count = 0;
    // Called once for a song that has been kept, with the path of its copy. In both calls the
    // sound must still be missing, and it must be there once keepCopies has returned: the songs
    // are small and come first, the sound may be large.
    program->getApplication()->keepCopies([&](ZKString*, ZKFilePath* copy) {
        EXPECT_TRUE(copy);
        EXPECT_FALSE(isSoundKept());
        ++count;
    });
    EXPECT_EQ(count, 2);
    EXPECT_TRUE(isSoundKept());
    // Makes both songs unedited, so that the end of the test raises no question.
    for (SXArrangementDocument* each : {song, other})
        each->clearUndoHistory();
}

/// Take the thread along that plays, as an effect may do.
class CrashingLoudspeakers : public platform::SoundOutput {
public:
    // Sleeps a millisecond for each buffer, so that the playing thread doesn't spin. The abort
    // happens on that thread and not on the main one.
    bool play(std::span<const float>) override {
        platform::sleepFor(platform::Milliseconds(1));
        if (areBroken)
            std::abort();
        return true;
    }

    // Set by the main thread and read by the playing one, hence atomic. It is static because the
    // program makes the loudspeakers itself and the test has no pointer to them. It is set in
    // child processes, so the parent still sees false.
    inline static std::atomic<bool> areBroken = false;
};

/// In loudspeakers that crash.
class SXCrashTest : public SXProgramTest {
protected:
    SXCrashTest() {
        // Runs after the constructor of the base, which has made the folder. The loudspeakers are
        // replaced before the first launch opens them.
        setenv("HOME", folder.path().c_str(), 1);
        platform::SoundOutput::replaceWith([](const auto&) { return std::make_unique<CrashingLoudspeakers>(); });
    }

    // Hides the method of the same name in the base: this one launches the program as well, and
    // answers the document instead of its window.
    SXArrangementDocument* openNewSong() {
        launch();
        program->open({});
        return program->getApplication()->getDocuments()->getFirstObject<SXArrangementDocument>();
    }
    /// In an editor of its own. The song is in front again afterwards.
    void correctSoundBeside(SXArrangementDocument* song) {
        constexpr SampleTone tones[] = {{0, 0.5, 60}};
        SXSonopticApplication* application = program->getApplication();
        application->openDefinitionEditor(writeMonoSound(pathOf("Lead.wav"), renderTones(tones, 0.6, 44100), 44100));
        // The editor that was just opened is the last of the documents, and the song is before it.
        // One correction of its first note makes the sound an edited document of its own beside
        // the song.
        auto* definition = application->getDocuments()->getLastObject<SXArrangementDocument>();
        auto* melody = definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>();
        melody->getFirstNote()->_setPitchDetectCorrection(1200);
        definition->getUndoManager()->closeCurrentFrame();
        song->getArrangementController()->getWindow()->makeKeyAndOrderFront();
    }
    void recordIn(platform::MemorySoundCards& cards, int bufferCount) { record(openNewSong(), cards, bufferCount); }
    void record(SXArrangementDocument* song, platform::MemorySoundCards& cards, int bufferCount) {
        cards.plugIn("Studio");
        platform::SoundCards::install(&cards);
        SXArrangement* phrase = song->getArrangement();
        // The device that is running must be stopped before another one takes its place. Track,
        // folder and mode are set before the start, since recording begins with it.
        ZKAudioDevice::getDefaultDevice()->stop();
        ZKAudioDevice::setDefaultDevice(ZKAudioASIODevice::createWithDriverName("Studio"_zk));
        phrase->getTrackAtIndex(0)->getMixerTrack()->setIsRecording(true);
        ZKAudioMixer* mixer = phrase->getAudioMixer();
        mixer->setRecordingDirectory(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder.path())));
        mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
        program->getApplication()->startPlaying();
        // Delivers the buffers of the card by hand, so the length of the take is known exactly.
        // The caller owns the cards and has to keep them until the process ends.
        cards.run("Studio", bufferCount);
    }
    void playUntilTheCrash() {
        program->getApplication()->startPlaying();
        CrashingLoudspeakers::areBroken = true;
        // Doesn't return. The playing thread ends the process with its abort while the main thread
        // is busy as usual.
        for (;;)
            program->runOnce(0.01);
    }
    /// Some time after it was told to end. The user may do something in between.
    void beKilledWhile(
        const std::function<void()>& waitForUser, const std::function<void()>& act = [] {}) {
        // The order matters: the signal, a turn in which the copies are written, what the user
        // does, a turn in which the copies can follow it, and then SIGKILL. No process can catch
        // that one, so what is found afterwards was on disk before it.
        desktop.later([] { std::raise(SIGTERM); });
        desktop.later([] {});
        desktop.later(act);
        desktop.later([] {});
        desktop.later([] { std::raise(SIGKILL); });
        waitForUser();
    }
    void refuseToEndAndGoOn(int signal) {
        SXArrangementDocument* song = program->getApplication()->getCurrentDocument();
        // The copy that is made here has one track more than the caller's song, 18 instead of 17.
        // The undo after it goes back to 17, and the copy on disk must follow, since the caller
        // looks for 17.
        changeAndRefuseToEnd(song);
        song->undo();
        program->runOnce(0);
        std::raise(signal);
    }
    // Edits a song in a child process and lets it crash there, then starts the program anew and
    // looks for the copy. The action must end the process with the given signal; if it returns,
    // the test fails.
    void expectToKeepSongIn(const std::function<void()>& crash, int signal = SIGABRT) {
        constexpr int32_t trackCount = 17;
        const auto editAndCrash = [&] {
            SXArrangementDocument* document = openNewSong();
            while (document->getArrangement()->getTracks()->getCount() < trackCount)
                document->getArrangement()->addNewTrack();
            document->getUndoManager()->closeCurrentFrame();
            crash();
        };
        EXPECT_EXIT(editAndCrash(), KilledBySignal(signal), "");
        launch();
        // At the next start the user is told the path of the copy. The second call must be silent,
        // because nothing would answer another alert, and the test would stand still.
        EXPECT_THAT(answerAlert(desktop, "OK", [this] { ZKTellOfKeptCopies(program->getApplication()); }),
                    HasSubstr(folder / "Untitled (unsaved changes).sar"));
        ZKTellOfKeptCopies(program->getApplication()); // once
        program->open({folder / "Untitled (unsaved changes).sar"});
        auto* copy = program->getApplication()->getDocuments()->getFirstObject<SXArrangementDocument>();
        EXPECT_EQ(copy->getArrangement()->getTracks()->getCount(), trackCount);
    }
};

TEST_F(SXCrashTest, KeepsEditedSongsWhileTheyPlay) {
    expectToKeepSongIn([this] { playUntilTheCrash(); });
}

TEST_F(SXCrashTest, KeepsEditedSongsWhenItsMainThreadCrashes) {
    expectToKeepSongIn([] { std::abort(); });
}

TEST_F(SXCrashTest, KeepsEditedSongsWhenItsMainThreadCrashesBesideAnotherThread) {
    expectToKeepSongIn([] {
        platform::Thread::start([] { std::abort(); });
        // Waits until the other thread is really in its crash, so that two crashes are handled at
        // once and not one after the other.
        while (!platform::hasThreadCrashed())
            platform::sleepFor(platform::Milliseconds(1));
        std::abort();
    });
}

// An effect may crash while its window waits for what it does.
TEST_F(SXCrashTest, KeepsEditedSongsWhenItsMainThreadWaitsForTheOneThatCrashes) {
    expectToKeepSongIn([] {
        // Lets the crashed thread be held for up to four seconds, so that there is time for the
        // copies to be written from there.
        platform::holdCrashedThreads(platform::Milliseconds(4000));
        platform::Mutex lock;
        // The thread dies with the lock in its hands, and the main thread then waits for that lock
        // without end. The lock is a local variable, but the main thread doesn't leave this
        // function, so the reference stays good.
        platform::Thread::start([&] {
            static_cast<void>(lock.lock());
            std::abort();
        });
        while (!platform::hasThreadCrashed())
            platform::sleepFor(platform::Milliseconds(1));
        static_cast<void>(lock.lock());
    });
}

TEST_F(SXCrashTest, KeepsEditedSongsWhenItHangsAndIsToldToEnd) {
    // Nobody sets the event, so the main thread is stuck from here on and can't treat the signal
    // in its loop. The signal expected at the end is SIGABRT, by which the program ends itself
    // when it can't end in the usual way.
    expectToKeepSongIn([] {
        std::raise(SIGTERM);
        platform::Event().wait();
    });
}

TEST_F(SXCrashTest, KeepsAllEditedSongsWhenTheDiskOfOneDoesNotAnswer) {
    platform::makeFolder(folder / "Disk");
    const auto edit = [](SXArrangementDocument* song) {
        song->getArrangement()->addNewTrack();
        song->getUndoManager()->closeCurrentFrame();
    };
    const auto editAndEnd = [&](const std::function<void()>& end) {
        SXArrangementDocument* song = openNewSong();
        // The first song lives on the disk that will stop answering, the second one has no file
        // yet. The copies of both are looked for in the home folder, which still answers.
        song->setFilePath(pathOf("Disk/Evening.sar"));
        ASSERT_TRUE(song->save());
        edit(song);
        program->getApplication()->newDocument();
        edit(program->getApplication()->getCurrentDocument());
        // Only now, after the song has been saved there, as the saving would otherwise wait for
        // ever.
        ASSERT_TRUE(hangFolder(folder / "Disk"));
        end();
    };
    const std::pair<std::function<void()>, int> ends[] = {
        {[] { std::abort(); }, SIGABRT}, {[this] { beKilledWhile([this] { program->runOnce(60); }); }, SIGKILL}};
    for (const auto& [end, signal] : ends) {
        EXPECT_EXIT(editAndEnd(end), KilledBySignal(signal), "");
        // Removing the copies checks that they were there and at the same time clears the folder
        // for the second way of ending.
        for (const char* copy : {"Evening (unsaved changes).sar", "Untitled (unsaved changes).sar"})
            EXPECT_TRUE(platform::removeFile(folder / copy)) << copy;
    }
}

TEST_F(SXCrashTest, KeepsEditedSongsWhenItIsKilledBeforeTheUserSaysWhatBecomesOfThem) {
    expectToKeepSongIn([this] { beKilledWhile([this] { program->runOnce(60); }); }, SIGKILL);
}

TEST_F(SXCrashTest, KeepsEditedSongsWhenItIsKilledWhileTheUserIsBusyElsewhere) {
    // The alert holds the program in a loop of its own, and no step answers it. The copies have to
    // be written from within that loop.
    const auto showAlert = [this] { program->getApplication()->runAlertPanel(nullptr, "It is damaged."_zk); };
    expectToKeepSongIn([&] { beKilledWhile(showAlert); }, SIGKILL);
}

// As in a panel that was open then.
TEST_F(SXCrashTest, KeepsWhatTheUserHasChangedSinceItWasToldToEnd) {
    expectToKeepSongIn(
        [this] {
            SXArrangementDocument* song = program->getApplication()->getCurrentDocument();
            // Gives the song its 18th track before the signal, so the first copy has 18. The undo
            // during the alert leaves 17, and the copy must have been written again by the time of
            // SIGKILL.
            song->getArrangement()->addNewTrack();
            song->getUndoManager()->closeCurrentFrame();
            const auto showAlert = [this] { program->getApplication()->runAlertPanel(nullptr, "It is damaged."_zk); };
            beKilledWhile(showAlert, [song] { song->undo(); });
        },
        SIGKILL);
}

TEST_F(SXCrashTest, KeepsEditedSongsOnceMoreWhoseCopiesWereTidiedAway) {
    // The copy is deleted after it was written for the first time. The turn that follows has to
    // notice this and write it again, although the song itself has not changed.
    const auto tidyUp = [this] { platform::removeFile(folder / "Untitled (unsaved changes).sar"); };
    expectToKeepSongIn([&] { beKilledWhile([this] { program->runOnce(60); }, tidyUp); }, SIGKILL);
}

TEST_F(SXCrashTest, KeepsWhatTheUserHasChangedSinceHeRefusedToEnd) {
    expectToKeepSongIn([this] { refuseToEndAndGoOn(SIGKILL); }, SIGKILL);
}

TEST_F(SXCrashTest, KeepsOneCopyWhenItCrashesAfterTheUserRefusedToEnd) {
    expectToKeepSongIn([this] { refuseToEndAndGoOn(SIGABRT); });
    // The crash must write over the copy from the refused end. A second name beside it would leave
    // the user with two versions.
    EXPECT_FALSE(platform::fileInfo(folder / "Untitled (unsaved changes 2).sar"));
}

TEST_F(SXCrashTest, KeepsEditedSongsAndCorrectedSoundsWhenItIsKilledWhileOneIsRecorded) {
    const auto recordMeanwhile = [this] {
        platform::MemorySoundCards cards;
        SXArrangementDocument* song = openNewSong();
        correctSoundBeside(song);
        record(song, cards, 700);
        const auto answerNothing = [this] { program->runOnce(60); };
        // Receiving the signal must not end the take. A wrong exit code is used to report this,
        // since the parent process only sees how the child has ended.
        beKilledWhile(answerNothing, [] {
            if (!SXSongTransport::get()->isRecordingSound())
                std::_Exit(EXIT_FAILURE);
        });
    };
    EXPECT_EXIT(recordMeanwhile(), KilledBySignal(SIGKILL), "");
    launch();
    // One message has to name three files: the take itself, the copy of the song, and the
    // corrections of the other sound, which are kept beside it without another copy of the sound.
    EXPECT_THAT(answerAlert(desktop, "OK", [this] { ZKTellOfKeptCopies(program->getApplication()); }),
                AllOf(HasSubstr("The recording that was running is in " + folder / "Track 1_1.wav"),
                      HasSubstr(folder / "Untitled (unsaved changes).sar"),
                      HasSubstr(folder / "Lead.wav (unsaved changes).sxd")));
}

// It takes as long as the song where an instrument beside the computer plays along. In a short one, nobody should hear
// that effects tell their settings.
TEST_F(SXCrashTest, KeepsEditedSongsWhenItIsKilledDuringALongExport) {
    // A failed EXPECT inside the child wouldn't reach the parent. An exit code takes the place of
    // the expected signal and makes EXPECT_EXIT fail.
    const auto expect = [](bool isTrue) {
        if (!isTrue)
            std::_Exit(EXIT_FAILURE);
    };
    const auto exportMeanwhile = [&] {
        SXArrangementDocument* song = program->getApplication()->getCurrentDocument();
        correctSoundBeside(song);
        SXArrangement* phrase = song->getArrangement();
        phrase->getTrackAtIndex(0)->getMixerTrack()->setType(ZKAudioMixerInstrumentTrack);
        // A range of 600 keeps the export going far beyond the seconds that pass in the steps
        // below.
        phrase->setPlayRange(SXArrangement::SXDoNotSnap, 0, 600, true);
        set("SXExportTimeRange", ZKNumber::createWithInt(SXExportPanel::BetweenLocators));
        chooser.answer = {folder / "Song.wav"};
        desktop.later([this] { pressButton(desktop, "Save As ..."); });
        desktop.later([] { std::raise(SIGTERM); });
        desktop.later([] {});
        desktop.later([&] {
            // Shortly after the signal no copy may be there yet, because the export might end
            // soon. Eleven seconds later it counts as a long one, and the copy must come while the
            // export goes on.
            expect(!platform::fileInfo(folder / "Untitled (unsaved changes).sar"));
            desktop.passTime(11);
        });
        desktop.later([] {});
        desktop.later([&] {
            expect(SXSongTransport::get()->isExporting() && SXSongTransport::get()->isPlaying());
            std::raise(SIGKILL);
        });
        // Blocks until the process is killed, while the steps queued above run one after the other
        // inside it.
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase);
    };
    expectToKeepSongIn(exportMeanwhile, SIGKILL);
}

// A library of an effect may crash when it is taken down.
TEST_F(SXCrashTest, KeepsNoCopyOfWhatTheUserHasDiscardedWhenItCrashesAtTheEnd) {
    const auto discardAndCrash = [this] {
        SXArrangementDocument* document = openNewSong();
        document->getArrangement()->addNewTrack();
        document->getUndoManager()->closeCurrentFrame();
        // Handlers of std::atexit run in reverse order. This one is registered after the launch,
        // and so it crashes before those that the launch has registered, while much of the program
        // is still there. The handling of the crash must know by then that the user has given up
        // the song.
        std::atexit([] { std::abort(); });
        answerAlert(desktop, "Discard", [this] { program->getApplication()->terminate(); });
    };
    EXPECT_EXIT(discardAndCrash(), KilledBySignal(SIGABRT), "");
    EXPECT_FALSE(std::filesystem::exists(folder / "Untitled (unsaved changes).sar"));
}

// Also what its main thread has not come to write, since it hung.
TEST_F(SXCrashTest, KeepsAllOfTheRecordingThatWasRunning) {
    constexpr int bufferCount = 700;
    // Once the main thread crashes with buffers that it has not written yet, and once another
    // thread crashes while the main one goes on.
    const std::function<void()> crashes[] = {[] { std::abort(); },
                                             [this] {
                                                 platform::Thread::start([] { std::abort(); });
                                                 for (;;)
                                                     program->runOnce(0.01);
                                             }};
    int number = 0;
    for (const auto& crash : crashes) {
        const auto recordAndCrash = [&] {
            platform::MemorySoundCards cards;
            recordIn(cards, bufferCount);
            crash();
        };
        EXPECT_EXIT(recordAndCrash(), KilledBySignal(SIGABRT), "");
        // The take of the first round stays in the folder, so the second one gets the next number:
        // "Track 1_1.wav", then "Track 1_2.wav".
        const std::string path = folder / "Track 1_" + std::to_string(++number) + ".wav";
        launch();
        EXPECT_THAT(answerAlert(desktop, "OK", [this] { ZKTellOfKeptCopies(program->getApplication()); }),
                    HasSubstr("The recording that was running is in " + path));
        ZKSoundFile* take =
            ZKSoundFile::soundFileWithPath(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path)));
        ASSERT_TRUE(take);
        // A buffer has 64 samples, so 700 of them make 44800. Less would mean that the end of the
        // take was lost in the crash.
        EXPECT_EQ(take->getSampleCount(), bufferCount * 64);
        program = nullptr;
    }
}

// As in a power failure, it has no time to say anything then.
TEST_F(SXCrashTest, TellsWhereUnsavedRecordingsAreWhenItWasKilled) {
    const auto recordAndBeKilled = [this](const std::function<void()>& goOn) {
        platform::MemorySoundCards cards;
        recordIn(cards, 700);
        // Gives the main thread a turn to note down the take before it goes on. Another turn
        // follows goOn(), since a note made only at SIGKILL would come too late.
        program->runOnce(0);
        goOn();
        program->runOnce(0);
        std::raise(SIGKILL);
    };
    const auto getToldAfter = [&](const std::function<void()>& goOn) {
        EXPECT_EXIT(recordAndBeKilled(goOn), KilledBySignal(SIGKILL), "");
        launch();
        std::string told = answerAlert(desktop, "OK", [this] { ZKTellOfKeptCopies(program->getApplication()); });
        ZKTellOfKeptCopies(program->getApplication()); // once
        program = nullptr;
        return told;
    };
    const auto stop = [this] { program->getApplication()->stopPlaying(); };
    EXPECT_THAT(getToldAfter([] {}), HasSubstr("The recording that was running is in " + folder / "Track 1_1.wav"));
    EXPECT_THAT(getToldAfter(stop), HasSubstr("A recording that was not saved is in " + folder / "Track 1_2.wav"));
    // The undo makes the song unedited for a moment, as if there were nothing to lose. After the
    // redo the take is unsaved again, so the note about it must have survived the turn in between.
    const auto compare = [&] {
        stop();
        program->runOnce(0);
        SXArrangementDocument* song = program->getApplication()->getCurrentDocument();
        song->getUndoManager()->closeCurrentFrame();
        song->undo();
        ASSERT_FALSE(song->isDocumentEdited());
        program->runOnce(0);
        song->redo();
    };
    EXPECT_THAT(getToldAfter(compare), HasSubstr("A recording that was not saved is in " + folder / "Track 1_3.wav"));

    const auto save = [&] {
        stop();
        program->runOnce(0);
        SXArrangementDocument* song = program->getApplication()->getCurrentDocument();
        song->setFilePath(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Song.sar")));
        ASSERT_TRUE(song->save());
    };
    EXPECT_EXIT(recordAndBeKilled(save), KilledBySignal(SIGKILL), "");
    launch();
    // Must not open an alert: the song that was saved refers to the take, and nothing here would
    // answer.
    ZKTellOfKeptCopies(program->getApplication()); // it is in the song
}

// No song that is kept has it then.
TEST_F(SXCrashTest, TellsWhereARecordingIsWhoseNotesWereDeletedBeforeTheEnd) {
    const auto beAskedTwice = [this] {
        // The second signal comes while the question about the first one is still open, a second
        // later on the clock of the desktop. It must end the program with code 0.
        desktop.later([] { std::raise(SIGINT); });
        desktop.later([] {});
        desktop.later([this] {
            desktop.passTime(1);
            std::raise(SIGINT);
        });
        program->runOnce(60);
    };
    const auto recordAndEnd = [this](const std::function<void()>& end) {
        platform::MemorySoundCards cards;
        recordIn(cards, 700);
        program->runOnce(0);
        program->getApplication()->stopPlaying();
        program->runOnce(0);
        SXArrangementDocument* song = program->getApplication()->getCurrentDocument();
        song->getUndoManager()->closeCurrentFrame();
        SXMelody* melody = song->getArrangement()->getTrackAtIndex(0)->getMelody();
        // The notes are passed as a copy of the list, since removing them changes the list of the
        // melody. The take is then used by no note, although its file is still in the folder.
        melody->removeNoteRuns(ZKList::createWithList(melody->getMelodyNotes()));
        song->getUndoManager()->closeCurrentFrame();
        program->runOnce(0);
        end();
    };
    int number = 0;
    // Each end has its own test of the exit status, a signal for the crash and a code for the
    // regular end. Both tests can be called with the status, so one type of function holds them.
    const std::pair<std::function<void()>, std::function<bool(int)>> ends[] = {
        {[] { std::abort(); }, KilledBySignal(SIGABRT)}, {beAskedTwice, ExitedWithCode(0)}};
    for (const auto& [end, hasEndedSo] : ends) {
        EXPECT_EXIT(recordAndEnd(end), hasEndedSo, "");
        launch();
        EXPECT_THAT(answerAlert(desktop, "OK", [this] { ZKTellOfKeptCopies(program->getApplication()); }),
                    HasSubstr("A recording that was not saved is in " + folder / "Track 1_" + std::to_string(++number) +
                              ".wav"));
        program = nullptr;
    }
}

// As with a second Control-C.
TEST_F(SXProgramTest, EndsWhenItIsAskedAgainBeforeTheUserHasAnswered) {
    setenv("HOME", folder.path().c_str(), 1);
    // Declared outside the lambda, so that a full disk lasts from the step that makes it until the
    // child process has ended.
    std::optional<FullDisk> fullDisk;
    const auto askTwice = [&](bool isFullThen) {
        launch();
        program->open({});
        auto* document = program->getApplication()->getDocuments()->getFirstObject<SXArrangementDocument>();
        document->getArrangement()->addNewTrack();
        document->getUndoManager()->closeCurrentFrame();
        desktop.later([] { std::raise(SIGINT); });
        desktop.later([] {});
        desktop.later([&] {
            EXPECT_TRUE(program->getApplication()->isShowingAlert());
            desktop.passTime(1);
            // The disk fills up after the first signal has already led to a copy. The second
            // signal must be content with that copy, and neither spoil it nor report that the song
            // could not be kept.
            if (isFullThen)
                fullDisk.emplace(1000);
            std::raise(SIGINT);
        });
        // Reached only if the second signal has not ended the program. runOnce then returns, and
        // EXPECT_EXIT fails.
        desktop.later([this] { pressButton(desktop, "Cancel"); });
        program->runOnce(60);
    };
    for (const bool isFullThen : {false, true}) {
        EXPECT_EXIT(askTwice(isFullThen), ExitedWithCode(0), "");
        EXPECT_FALSE(platform::fileInfo(folder / "Untitled (unsaved changes 2).sar")) << "one was there already";
        launch();
        EXPECT_THAT(answerAlert(desktop, "OK", [this] { ZKTellOfKeptCopies(program->getApplication()); }),
                    AllOf(HasSubstr(folder / "Untitled (unsaved changes).sar"), Not(HasSubstr("could not be kept"))));
        program = nullptr;
        // Leaves the folder empty for the second round, which would find the copy of the first one
        // otherwise.
        ASSERT_TRUE(platform::removeFile(folder / "Untitled (unsaved changes).sar"));
    }
}

TEST_F(SXProgramTest, LeavesTheCopyOfAnUnsavedSongToTheUserWhoGoesOnInIt) {
    setenv("HOME", folder.path().c_str(), 1);
    SXSonopticApplication* application = launch();
    program->open({});
    auto* song = application->getDocuments()->getFirstObject<SXArrangementDocument>();
    changeAndRefuseToEnd(song);
    const std::string copy = folder / "Untitled (unsaved changes).sar";
    // The user opens the copy as a song of its own. The undo below makes the first song unedited,
    // which would be the reason to remove its copy, but the file now belongs to an open document
    // and has to stay.
    ASSERT_TRUE(
        application->openDocumentWithFilePath(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(copy))));
    song->undo();
    program->runOnce(0);
    EXPECT_TRUE(platform::fileInfo(copy));
    for (ZKDocument* document : ZKEach<ZKDocument>(ZKList::createWithList(application->getDocuments())))
        document->closeWindows();
}

TEST_F(SXProgramTest, ShowsASongWhoseMixerHasNoTracks) {
    SXSonopticApplication* application = launch();
    program->open({});
    auto* song = application->getDocuments()->getFirstObject<SXArrangementDocument>();
    ZKAudioMixer* mixer = song->getArrangement()->getAudioMixer();
    // The last track is taken out until there is none; getLastObject then answers null and ends
    // the loop.
    while (auto* track = mixer->getTracks()->getLastObject<ZKAudioMixerTrack>())
        mixer->_removeTrack(track);
    ZKFilePath* path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Silent.sar"));
    ASSERT_TRUE(song->writeToFile(path));
    song->closeWindows();
    program->open({folder / "Silent.sar"});
    passTime(1);
    EXPECT_TRUE(desktop.findWindow("Silent.sar"));
    EXPECT_FALSE(application->isShowingAlert());
}

TEST_F(SXProgramTest, EndsWithItsLastWindow) {
    launch();
    program->open({});
    EXPECT_EQ(program->getApplication()->getDocuments()->getCount(), 1);
    EXPECT_TRUE(program->getApplication()->isOnlyStartupDocumentOpen());
    while (!desktop.visibleWindows().empty()) {
        // The program gets a turn before a window is closed, and it must go on as long as one is
        // left. Only after the last one does runOnce answer false.
        ASSERT_TRUE(program->runOnce(0));
        desktop.pressCloseButton(*desktop.visibleWindows().back());
    }
    EXPECT_FALSE(program->runOnce(0));
}

TEST_F(SXProgramTest, OffersWhatWasOpenInItsLastRun) {
    // An empty file is enough, since the menu only asks whether it is there. The other path leads
    // nowhere, so its item is listed but can't be chosen.
    folder.write("Tide.sar", "");
    set("RecentlyOpenedPosixPaths",
        ZKList::createWithObjects(ZKString::createWithUTF8String(folder / "Tide.sar"), "/lost/Song.sar"_zk));
    launch();
    ASSERT_TRUE(findMenuItem("File/Open Recent/Tide.sar"));
    EXPECT_TRUE(findMenuItem("File/Open Recent/Tide.sar")->isEnabled());
    EXPECT_FALSE(findMenuItem("File/Open Recent/Song.sar")->isEnabled());
}

TEST_F(SXProgramTest, LooksAsTheUserHasChosen) {
    // A title that doesn't exist is treated like none at all: both lead to the same usual
    // appearance.
    const std::pair<const char*, const char*> choices[] = {
        {"Metal", "Metal"}, {"Lost", "Kestrelhorn"}, {nullptr, "Kestrelhorn"}};
    for (const auto& [title, expected] : choices) {
        set("ZKAppearanceTitle", title ? ZKString::createWithCString(title) : nullptr);
        launch();
        EXPECT_STREQ(ZKAppearance::getCurrentAppearance()->getTitle()->getCString(), expected);
        program = nullptr;
    }
}

TEST_F(SXProgramTest, ShowsItsMenuAlsoWithoutASong) {
    SXArrangementDocument* song = launchWithSong();
    ZKWindow* transportBar = getTransportBar();
    song->getArrangement()->_setArrCurrentPos(3);
    const float height = transportBar->getContentSize().height;
    EXPECT_EQ(ZKMenuBar::getMenuWidth(transportBar), 0);
    EXPECT_TRUE(findViewWithTitle<ZKTextField>(transportBar->getRootView(), "120.0"));
    // Puts the bar exactly on the lower edge of a desktop that is 1200 high: a bar of 50 would
    // begin at 1150. The menu makes it higher, so it must move up to stay in sight.
    transportBar->setFrameOrigin({10, 1200 - height});
    song->closeWindows();
    passTime(1);
    EXPECT_GT(ZKMenuBar::getMenuWidth(transportBar), 0);
    EXPECT_TRUE(transportBar->isActive()) << "its keys open the next song";
    EXPECT_LE(transportBar->getFrame().y + transportBar->getContentSize().height, 1200);
    transportBar->displayIfNeeded();
    keepPicture(transportBar->getRootView()->getPlatformWindow()->picture(), "TransportBarWithMenu");
    // Without a song the bar goes back to the beginning, although the song stood at 3, and it
    // shows no tempo.
    EXPECT_TRUE(findViewWithTitle<ZKTextField>(transportBar->getRootView(), "0001.01.01.000"));
    EXPECT_FALSE(findViewWithTitle<ZKTextField>(transportBar->getRootView(), "120.0"));
    program->getApplication()->newDocument();
    passTime(1);
    EXPECT_EQ(ZKMenuBar::getMenuWidth(transportBar), 0);
    EXPECT_EQ(transportBar->getContentSize().height, height);
}

TEST_F(SXProgramTest, ShowsTheTempoInItsTransportBar) {
    SXArrangementDocument* song = launchWithSong();
    ZKRootView* transportBar = getTransportBar()->getRootView();
    SXTimeTrack* timeTrack = song->getArrangement()->getTimeTrack();
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 90, true);
    song->getUndoManager()->closeCurrentFrame();
    EXPECT_TRUE(findViewWithTitle<ZKTextField>(transportBar, "90.0"));
    // Only the setting changes here and not the song. The bar must nevertheless show its tempo
    // anew, now with two digits after the point.
    SXSettings::tempoPrecision.set(2);
    passTime(0.1);
    EXPECT_TRUE(findViewWithTitle<ZKTextField>(transportBar, "90.00"));
}

TEST_F(SXProgramTest, KeepsWhatIsTypedIntoItsTransportBar) {
    SXArrangementDocument* song = launchWithSong();
    ZKRootView* transportBar = getTransportBar()->getRootView();
    ZKUndoManager* undoManager = song->getUndoManager();
    const auto click = [&](const char* title) {
        auto* field = findViewWithTitle<ZKTextField>(transportBar, title);
        const ZKPoint place = field->convertPointToScreen({10, 8});
        // A double click selects what is in the field, so that the typing replaces it. The point
        // is a little inside the field, to hit it and not its border.
        desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)}, platform::PointerButton::Left, 2);
        return field;
    };
    ZKTextField* start = click("0001.01.01.000");
    ASSERT_TRUE(start->isEditing());
    desktop.type(u"3");
    // A change of the song from elsewhere brings the bar up to date. The field that is being
    // edited must be left out, or the 3 that was typed would be lost.
    song->getArrangement()->_setArrPortamentoTime(0.1F);
    undoManager->closeCurrentFrame(); // by another hand
    EXPECT_EQ(start->getTitle()->getUTF8String(), "3");

    // A message that opens by itself ends the typing, and what follows is another step.
    const auto getTempo = [&] { return song->getArrangement()->getTimeTrack()->getFirstBarPosition()->getTempo(); };
    click("120.0");
    desktop.type(u"100");
    // A timer without delay opens the alert during the next turn. It takes a plain function, which
    // can't capture anything, so the desktop comes along as the user pointer.
    ZKTimer::scheduledTimerWithFunction(
        [](void* user) {
            answerAlert(*static_cast<platform::MemoryWindowSystem*>(user), "OK",
                        [] { ZKApplication::getApplication()->runAlertPanel("Disk"_zk, "It is full."_zk, "OK"_zk); });
        },
        &desktop, 0, false);
    passTime(0.1);
    EXPECT_EQ(getTempo(), 100);
    const ZKPoint tempo = findViewWithTitle<ZKTextField>(transportBar, "100.0")->convertPointToScreen({10, 8});
    // Dragging the field upwards by 20 pixels changes the tempo a second time. The first undo must
    // lead back to 100 and the next one to 120: had the alert not closed the step of the typing,
    // both changes would go at once.
    desktop.dragPointer({ZKTruncate(tempo.x), ZKTruncate(tempo.y)}, {ZKTruncate(tempo.x), ZKTruncate(tempo.y) - 20});
    EXPECT_NE(getTempo(), 100);
    song->undo();
    EXPECT_EQ(getTempo(), 100);
    song->undo();
    EXPECT_EQ(getTempo(), 120);
}

TEST_F(SXProgramTest, ShowsWhatUndoBringsBackInAFieldThatWasOnlyClicked) {
    SXArrangementDocument* song = launchWithSong();
    auto* tempo = findViewWithTitle<ZKTextField>(getTransportBar()->getRootView(), "120.0");
    // Found out once at the beginning, because the field can't be found by this title any more
    // when it shows another tempo.
    const ZKPoint place = tempo->convertPointToScreen({10, 8});
    const auto click = [&] { desktop.click({ZKTruncate(place.x), ZKTruncate(place.y)}); };
    click();
    desktop.type(u"100");
    desktop.pressKey(platform::Key::Enter, u"\r");
    passTime(0.1);
    click();
    ASSERT_TRUE(tempo->isEditing());
    // The field is being edited, but nothing has been typed since the click. It must therefore
    // follow the song and show 120.0, unlike a field that holds something typed.
    song->undo();
    passTime(0.1);
    EXPECT_EQ(tempo->getTitle()->getUTF8String(), "120.0");
    // Puts the cursor behind the third character. A change that leaves the tempo alone must not
    // set the text again, as this would move the cursor.
    tempo->getFieldEditor()->setSelectedRange(3, 0);
    song->getArrangement()->_setArrPortamentoTime(0.1F);
    song->getUndoManager()->closeCurrentFrame(); // by another hand
    EXPECT_EQ(tempo->getFieldEditor()->getSelectedRange().location, 3);
    desktop.pressKey(platform::Key::Escape, u"\x1B");
    EXPECT_EQ(tempo->getTitle()->getUTF8String(), "120.0");
}

TEST_F(SXProgramTest, TakesACycleThatIsTypedFromItsStartToItsEnd) {
    SXArrangement* arrangement = launchWithSong()->getArrangement();
    // At 120 beats a minute a bar of four takes two seconds, so 10 seconds are five full bars and
    // the field shows bar 6.
    arrangement->_setArrPlayRangeStartPos(10);
    passTime(0.1);
    const ZKPoint start = findViewWithTitle<ZKTextField>(getTransportBar()->getRootView(), "0006.01.01.000")
                              ->convertPointToScreen({10, 8});
    desktop.click({ZKTruncate(start.x), ZKTruncate(start.y)}, platform::PointerButton::Left, 2);
    desktop.type(u"2");
    // Tab leads from the start to the end of the cycle. Bar 2 begins at 2 seconds and bar 4 at 6,
    // the two values expected below. The start must have been taken over by itself, before the end
    // is typed.
    desktop.pressKey(platform::Key::Tab, u"\t");
    desktop.type(u"4");
    desktop.pressKey(platform::Key::Enter, u"\r");
    passTime(0.1);
    EXPECT_EQ(arrangement->getArrPlayRangeStartPos(), 2);
    EXPECT_EQ(arrangement->getArrPlayRangeEndPos(), 6);
}

TEST_F(SXProgramTest, PlaysWithItsKeyAgainOnceTheTempoIsTypedOrLeft) {
    SXArrangementDocument* song = launchWithSong();
    const ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    auto* tempo = findViewWithTitle<ZKTextField>(getTransportBar()->getRootView(), "120.0");
    const ZKPoint place = tempo->convertPointToScreen({10, 8});
    for (const auto& [key, character] : {std::pair{platform::Key::Enter, u"\r"}, {platform::Key::Escape, u"\x1B"}}) {
        desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
        ASSERT_TRUE(tempo->isEditing());
        desktop.type(u"100");
        desktop.pressKey(key, character);
        EXPECT_FALSE(tempo->isEditing());
        // A start may take a moment, so going to play counts as playing. The first round begins
        // stopped and the second one playing; in both, Space has to turn this round instead of
        // being typed into the field.
        const bool wasPlaying = transport->isPlaying() || transport->isGoingToPlay();
        desktop.pressKey(platform::Key::Space, u" ");
        passTime(0.1);
        EXPECT_NE(transport->isPlaying() || transport->isGoingToPlay(), wasPlaying);
    }
    EXPECT_EQ(song->getArrangement()->getTimeTrack()->getFirstBarPosition()->getTempo(), 100);
}

TEST_F(SXProgramTest, ChangesThePartThatBeginsWhereItsTransportBarStands) {
    SXArrangementDocument* song = launchWithSong();
    ZKRootView* transportBar = getTransportBar()->getRootView();
    SXTimeTrack* timeTrack = song->getArrangement()->getTimeTrack();
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 100, true);
    // At a tempo of 100 a bar takes 2.4 seconds, so 7.2 is the beginning of bar 4, where the part
    // with three beats starts.
    timeTrack->toggleBarPositionAtTime(false, 7.2); // as a float it is a little less
    timeTrack->setSignatureNumeratorAt(timeTrack->getLastBarPosition(), 3);
    song->getUndoManager()->closeCurrentFrame();
    const auto type = [&](const char* title, const char16_t* text) {
        auto* field = findViewWithTitle<ZKTextField>(transportBar, title);
        ASSERT_TRUE(field) << title;
        const ZKPoint place = field->convertPointToScreen({10, 8});
        desktop.click({ZKTruncate(place.x), ZKTruncate(place.y)}, platform::PointerButton::Left, 2);
        desktop.type(text);
        desktop.pressKey(platform::Key::Enter, u"\r");
        passTime(0.1);
    };
    song->getArrangement()->_setArrCurrentPos(3);
    passTime(0.1);
    // 3 seconds are one bar of 2.4 and one beat of 0.6, hence bar 2, beat 2. Typing 4 goes to bar
    // 4. If the position came out a little before the new part, the 5 typed next would change the
    // first part, which must keep its 4.
    type("0002.02.01.000", u"4");
    type("3", u"5");
    EXPECT_EQ(timeTrack->getFirstBarPosition()->getSignatureNum(), 4);
    EXPECT_EQ(timeTrack->getLastBarPosition()->getSignatureNum(), 5);
}

TEST_F(SXProgramTest, LeavesTheSongInSightWhenItsTransportBarIsMaximized) {
    launchWithSong();
    ZKWindow* transportBar = getTransportBar();
    const float height = transportBar->getContentSize().height;
    // Asks for far more height than the bar needs. The bar may grow wider but must take back its
    // height, or it would cover the song.
    desktop.resizeByHand(*transportBar->getRootView()->getPlatformWindow(), 1600, 1000);
    passTime(1);
    EXPECT_EQ(transportBar->getContentSize().height, height);
}

TEST_F(SXProgramTest, OpensSongsBesideEachOther) {
    launch();
    program->open({});
    program->getApplication()->newDocument();
    std::vector<ZKPoint> places;
    for (ZKDocument* song : ZKEach<ZKDocument>(program->getApplication()->getDocuments()))
        places.push_back(
            song->getWindowControllers()->getFirstObject<ZKViewController>()->getWindow()->getFrameOrigin());
    ASSERT_EQ(places.size(), 2U);
    // The second window is moved by 22 to the right and down, so that the first one still shows
    // behind it.
    EXPECT_EQ(places[1], (ZKPoint{places[0].x + 22, places[0].y + 22}));
}

} // namespace
