/*
 * Tests steer the file browser of the Depot by clicks, keys, drags and commands, and compare its
 * columns, selection and root folders as text. Files are mostly laid out below Sounds before
 * openDepot(), since later changes are expected to show after a rescan or a notification about a
 * volume. passTime() after a step lets pending work run before the result is read. Analyses lie
 * beside the sounds as .sxd files and are reached through the shared pool and reader. Disks that
 * do not answer are simulated inside a Child, whose scenario returns whether it went well.
 */
#include "Common/Application/Definition/SXDefEditorView.h"
#include "Common/Application/Depot/SXFolderDetection.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Application/SoundLibrary/SXSoundbankController.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXRawNote.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/System/ZKRegistry.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "tests/Common/Application/Depot/SampleDepot.h"
#include "tests/Common/Application/SoundLibrary/SampleLibrary.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/HangingFolder.h"
#include "tests/Platform/LostFile.h"

#include <gmock/gmock.h>

#include <deque>

using namespace testing;

namespace {

// The helpers turn lists of the window into one line of text, so that an expectation covers names,
// order and number at once.
class SXFileBrowserControllerTest : public Test, protected SampleDepot {
protected:
    ZKTableView* getRootTable() {
        // The window has further tables, one for each column of the browser; the one for the roots
        // is known by its data source.
        return findView<ZKTableView>(depot->getWindow()->getRootView(),
                                     [&](ZKTableView* table) { return table->getDataSource() == depot->getPlaces(); });
    }
    std::string describeRoots() {
        std::string names;
        // The volumes come first, and how many there are depends on the machine, so the text
        // begins with the first row after them.
        for (int32_t row = depot->getPlaces()->getVolumeCount(); row < getRootTable()->getNumberOfRows(); ++row)
            names += (names.empty() ? "" : ", ") + ZKCast<ZKString>(getRootTable()->getValue(row, 0))->getUTF8String();
        return names;
    }
    /// The button "Folders".
    std::string describeEnclosingFolders() {
        // Entries are joined by blanks with the nearest folder first, such as "Kicks Drums
        // Sounds". Names that contain blanks cannot be told apart in it.
        auto* button = findView<ZKPullDownButton>(depot->getWindow()->getRootView(), [](ZKPullDownButton* candidate) {
            return candidate->getTitle()->isEqualToCString("Folders");
        });
        std::string titles;
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(button->getMenu()->getItems()))
            titles += (titles.empty() ? "" : " ") + item->getTitle()->getUTF8String();
        return titles;
    }
    /// Those that come from now on, with one button after the other.
    void answerAlerts(std::deque<const char*> buttons) {
        // Must be called before the command that raises the alerts, and with at least one button.
        // Each run answers one alert at most, then queues itself again with the buttons that are
        // left; if no alert is showing yet, it simply tries again later.
        desktop.later([this, buttons = std::move(buttons)]() mutable {
            if (program->getApplication()->isShowingAlert()) {
                // The text is read before the button is pressed, as the alert is gone afterwards.
                // It is taken from the first of the open windows.
                messages.push_back(findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView()));
                pressButton(desktop, buttons.front());
                buttons.pop_front();
            }
            if (!buttons.empty())
                answerAlerts(std::move(buttons));
        });
    }

    // Texts of the answered alerts in their order. Further calls of answerAlerts() append to them,
    // so an index counts from the beginning of the test.
    std::vector<std::string> messages;
};

TEST_F(SXFileBrowserControllerTest, ShowsFoldersAndSounds) {
    makeFolder("Sounds/Drums/Old ones");
    makeFolder("Sounds/Empty");
    makeFolder("Sounds/A folder with quite a long name that goes on");
    writeSound("Sounds/Lead.wav");
    writeSound("Sounds/bass.wav", {{0, 1, 40}, {1, 2.2, 45}, {2.2, 5, 43}});
    writeSound("Sounds/Drums/Kick.wav");
    writeSound("Sounds/Drums/Snare.wav");
    openDepot();
    keepPicture("depot");
    click("Drums");
    click("Kick.wav", 100);
    // A comma parts the entries of a column, a bar the columns. Case does not count in the order:
    // bass.wav stands before Drums, where plain character codes would put it after Lead.wav.
    EXPECT_EQ(describeColumns(), "A folder with quite a long name that goes on, bass.wav, Drums, Empty, Lead.wav | "
                                 "Kick.wav, Old ones, Snare.wav");
    keepPicture("depot-folder");
    EXPECT_FLOAT_EQ(browser->getLastColumn()->getTableView()->getRowHeight(), 52);

    depot->getWindow()->setContentSize({500, 300});
    keepPicture("depot-small");
    // Names alone need rows of 18 instead of the 52 that hold the overview. The change must not
    // lose the selection.
    useControl("SXFileBrowserChooseDisplayModeAction", 0);
    keepPicture("depot-names");
    EXPECT_FLOAT_EQ(browser->getLastColumn()->getTableView()->getRowHeight(), 18);
    EXPECT_EQ(getSelectedName(), "Kick.wav");
}

TEST_F(SXFileBrowserControllerTest, ShowsTheFilesOfAStereoPairAsOneSound) {
    // Both files have the same default content, so they pass as two sides of one sound. The
    // guitars differ in length, 1 s against 1.2 s, and in pitch, and therefore stay apart in spite
    // of their names.
    writeSound("Sounds/Vox-L.wav");
    writeSound("Sounds/Vox-R.wav");
    writeSound("Sounds/Gtr-L.wav", {{0, 1, 60}});
    writeSound("Sounds/Gtr-R.wav", {{0, 1.2, 55}}); // another take
    openDepot();
    EXPECT_EQ(describeColumns(), "Gtr-L.wav, Gtr-R.wav, Vox-L.wav + Vox-R.wav");
}

TEST_F(SXFileBrowserControllerTest, HearsTheArrowKeysAgainAfterAnotherWindowWasInFront) {
    for (const char* name : {"Sounds/A.wav", "Sounds/B.wav", "Sounds/C.wav"})
        writeSound(name);
    openDepot();
    click("A.wav");
    const auto song = ZKNew<ZKWindow>();
    song->initWithStyleMask(ZKWindow::DocumentStyle);
    song->makeKeyAndOrderFront();
    // The keyboard comes back to the Depot without a click in it, so the browser has to take up
    // the arrow keys by itself.
    depot->getWindow()->getRootView()->getPlatformWindow()->takeKeyboard();
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(getSelectedName(), "B.wav");
    // This time the keyboard is with the other window when that closes, and the Depot has to get
    // it back from there.
    song->getRootView()->getPlatformWindow()->takeKeyboard();
    song->close();
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(getSelectedName(), "C.wav");
}

TEST_F(SXFileBrowserControllerTest, HearsTheArrowKeysAsSoonAsItIsOpen) {
    for (const char* name : {"Sounds/A.wav", "Sounds/B.wav", "Sounds/C.wav"})
        writeSound(name);
    openDepot();
    // Without a selection, the first Down takes the first file.
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(getSelectedName(), "A.wav");
    desktop.pressKey(platform::Key::Down);
    // B.wav is selected at this point. The third Down reaches C.wav only if closing and showing
    // the window has kept both the selection and the keyboard.
    depot->getWindow()->performClose();
    depot->showWindow();
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(getSelectedName(), "C.wav");
}

// The keyboard stays in the Depot, for the next sound.
TEST_F(SXFileBrowserControllerTest, LetsTheUserUndoAndSaveInTheSongThatHasGotASound) {
    for (const char* name : {"Sounds/A.wav", "Sounds/B.wav"})
        writeSound(name);
    SXSonopticApplication* application = launch();
    ZKRef<SXArrangementDocument> songs[2];
    // The songs are set apart so that both can be reached by the pointer. The second is the
    // current one, while the sound will go to the first: undo and save must follow the sound and
    // not the order of the windows.
    for (int32_t index = 0; index < 2; ++index) {
        application->newDocument();
        songs[index] = application->getCurrentDocument();
        application->getMainWindow()->setFrameOrigin({800, 600.F * static_cast<float>(index)});
    }
    openDepot();
    // At the left edge the Depot leaves the songs, which begin at 800, uncovered for the drop.
    depot->getWindow()->setFrameOrigin({0, 0});
    ASSERT_EQ(application->getCurrentDocument(), songs[1]);
    SXArrangementDocument* song = songs[0];
    SXZoroView* view = song->getArrangementController()->getZoroView();
    const ZKPoint place = view->convertPointToScreen({view->getVisibleRect().x + 100, 30});
    // The key code of a letter is the letter itself, so 'Z' serves as both key and text. The
    // modifiers are let go afterwards, or the later arrow key would be pressed with Control.
    const auto pressWithControl = [&](char letter, uint8_t otherModifiers = 0) {
        desktop.holdModifiers(platform::ControlModifier | otherModifiers);
        desktop.pressKey(static_cast<platform::Key>(letter), std::u16string(1, static_cast<char16_t>(letter)));
        desktop.holdModifiers(0);
        passTime(0);
    };
    const auto countSounds = [&] { return song->getArrangement()->getNumberOfTracksWithNotes(); };

    desktop.dragPointer(getPlace("A.wav", 100), {static_cast<int>(place.x), static_cast<int>(place.y)});
    passTime(0);
    ASSERT_EQ(countSounds(), 1);
    // Sent to the Depot, which still has the keyboard; the song has to lose its sound all the
    // same.
    pressWithControl('Z');
    EXPECT_EQ(countSounds(), 0);
    pressWithControl('Z', platform::ShiftModifier);
    EXPECT_EQ(countSounds(), 1);
    chooser.answer = {folder / "Song.sar"};
    pressWithControl('S');
    EXPECT_TRUE(std::filesystem::exists(folder / "Song.sar"));
    EXPECT_FALSE(song->isDocumentEdited());
    // Undo, redo and save have not taken the keyboard away from the Depot.
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(getSelectedName(), "B.wav");
}

TEST_F(SXFileBrowserControllerTest, FindsTheWayUpAndBack) {
    makeFolder("Sounds/Drums/Kicks");
    writeSound("Sounds/Drums/Kicks/Deep.wav");
    writeSound("Sounds/Drums/Snare.wav");
    openDepot();
    click("Drums");
    click("Kicks");
    click("Deep.wav");
    EXPECT_THAT(describeEnclosingFolders(), StartsWith("Kicks Drums Sounds"));
    EXPECT_THAT(describeEnclosingFolders(), EndsWith(" /"));
    // The number counts from 0 in the list of enclosing folders: Kicks is 0, Drums is 1.
    depot->selectSuperpath(1);
    EXPECT_EQ(getSelectedName(), "Drums");
    // The way back consists of folders: it leads to Kicks, where the user was, and not to the file
    // Deep.wav in it.
    perform("SXFileBrowserGoBackwardAction");
    EXPECT_EQ(getSelectedName(), "Kicks");
    perform("SXFileBrowserGoForwardAction");
    EXPECT_EQ(getSelectedName(), "Drums");
    // At the end of the way, going forward changes nothing.
    perform("SXFileBrowserGoForwardAction");
    EXPECT_EQ(getSelectedName(), "Drums");

    depot->selectSuperpath(1); // out of the user's own folder
    // With Drums selected, the list begins with Sounds, so 1 is the folder above that. It lies
    // outside the root Sounds, and the root "/" has to take over. Rows of the table and entries of
    // this list share their numbering.
    const ZKList* roots = depot->getPlaces()->getAllRootPaths();
    EXPECT_EQ(textOf(roots->getObjectAtIndex<ZKFilePath>(getRootTable()->getSelectedRow())), "/");
    EXPECT_TRUE(depot->getSingleSelectedPath()->isEqual(pathOf("")->getDirectory()))
        << depot->getSingleSelectedPath()->getPosixPath()->getUTF8String();
}

TEST_F(SXFileBrowserControllerTest, ShowsWhatLiesOnAnotherDiskAtTheSamePlace) {
    makeFolder("Sounds/Stick/Gig/Drums");
    openDepot();
    click("Stick");
    click("Gig");
    click("Drums");
    // The path of the stick stays the same while what lies below it changes, as when one disk is
    // swapped for another.
    std::filesystem::remove_all(folder / "Sounds/Stick");
    makeFolder("Sounds/Stick/Live/Drums");
    // Posted by hand, as no real volume goes away. It is what tells the browser to forget the
    // folder Gig.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationVolumeUnmountedNotification"_zk,
                                                               pathOf("Sounds/Stick"));
    passTime(0);
    click("Stick");
    click("Live");
    EXPECT_EQ(describeColumns(), "Stick | Live | Drums");
}

TEST_F(SXFileBrowserControllerTest, ReadsTheNotesOfAnotherSoundAtTheSamePlace) {
    launch();
    std::vector<SampleTone> tones;
    for (const std::string name : {"One", "Two", "Three"}) {
        // Each round adds a tone to the ones before: 0 to 0.5 s at pitch 60, then 0.5 to 1 s at
        // 64, then 1 to 1.5 s at 68. The number of notes thus tells which of the three analyses
        // was read.
        tones.push_back({tones.size() * 0.5, tones.size() * 0.5 + 0.5, 60.0 + 4 * tones.size()});
        SXSourceWavePool::getSharedPool()->ensureDetected(nullptr, writeSound(name + ".wav", tones));
    }
    // Sound and analysis move together and replace the former pair, so the path alone does not
    // show that anything is new.
    const auto putInPlace = [this](const std::string& name) {
        for (const std::string end : {".wav", ".wav.sxd"})
            std::filesystem::rename(folder / (name + end), folder / ("Sounds/Lead" + end));
    };
    const auto countNotes = [this] {
        // Asks the shared reader, and so meets whatever that still remembers for this path.
        ZKDictionary* info = SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(pathOf("Sounds/Lead.wav"));
        return info->getObjectForKey<ZKList>("notes"_zk)->getCount();
    };
    putInPlace("One");
    openDepot();
    click("Lead.wav");
    EXPECT_EQ(countNotes(), 1);
    putInPlace("Two");
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationVolumeMountedNotification"_zk,
                                                               pathOf("Sounds"));
    passTime(0);
    EXPECT_EQ(countNotes(), 2);
    putInPlace("Three");
    // The third pair comes without any notification; here the command alone has to bring the new
    // notes.
    perform("SXFileBrowserRescanSelectedFolderAction");
    EXPECT_EQ(countNotes(), 3);
}

TEST_F(SXFileBrowserControllerTest, ShowsWhetherThereIsAWayBack) {
    makeFolder("Sounds/Drums");
    openDepot();
    auto* button = findView<ZKButton>(depot->getWindow()->getRootView(), [](ZKButton* candidate) {
        return candidate->getActionName() &&
               candidate->getActionName()->isEqualToCString("SXFileBrowserGoBackwardAction");
    });
    // Some time passes first so that the button is drawn in its present state. The pixel in its
    // middle belongs to the arrow.
    const auto getArrowColor = [&] {
        passTime(0.1);
        const ZKRect bounds = button->getBounds();
        const ZKPoint middle = button->convertPointToRootView({bounds.width / 2, bounds.height / 2});
        return depot->getWindow()->getRootView()->getPlatformWindow()->picture().pixel(ZKTruncate(middle.x),
                                                                                       ZKTruncate(middle.y));
    };
    ASSERT_FALSE(button->getIsEnabled());
    // Taken while there is no way back yet, as the measure for the colour once there is one.
    const auto disabledColor = getArrowColor();
    click("Drums");
    depot->selectSuperpath(1);
    ASSERT_TRUE(button->getIsEnabled());
    EXPECT_NE(getArrowColor(), disabledColor);
}

TEST_F(SXFileBrowserControllerTest, RemembersWhereTheUserWas) {
    writeSound("Sounds/Lead.wav");
    openDepot();
    click("Lead.wav");
    useControl("SXFileBrowserChooseDisplayModeAction", 2);
    useControl("SXFileBrowserChoosePlayModeAction", 1);
    // ZKPostNow delivers it within the call, so the settings are written before they are read
    // below.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationWillTerminateNotification"_zk,
                                                               program->getApplication(), nullptr, ZKPostNow);
    // Choice 2 of the display control is kept as two settings, the mode 1 and the overview being
    // shown.
    const std::pair<const char*, std::string> settings[] = {
        {"SXFileBrowserSelectedPath", folder / "Sounds/Lead.wav"},
        {"SXFileBrowserRootPath", folder / "Sounds"},
        {"SXFileBrowserDisplayMode", "1"},
        {"SXFileBrowserPlayMode", "1"},
        {"SXFileBrowserShowsOverview", "YES"},
        {"SXFileBrowserShouldBeVisible", "YES"},
    };
    for (const auto& [key, value] : settings)
        EXPECT_EQ(getSetting(key), value) << key;
}

TEST_F(SXFileBrowserControllerTest, OpensWhereTheUserWas) {
    makeFolder("Sounds/Drums");
    writeSound("Sounds/Drums/Kick.wav");
    set("SXFileBrowserSelectedPath", pathOf("Sounds/Drums/Kick.wav")->getPosixPath());
    openDepot();
    EXPECT_EQ(getSelectedName(), "Kick.wav");
    EXPECT_EQ(describeColumns(), "Drums | Kick.wav");
    // Sounds is the first root after the volumes, so its row equals their number.
    EXPECT_EQ(getRootTable()->getSelectedRow(), depot->getPlaces()->getVolumeCount());
}

TEST_F(SXFileBrowserControllerTest, BringsNoLibraryBackThatTheUserHasRemoved) {
    ZKFilePath* path = writeLibrary(folder / "Sounds/Drums.sbl",
                                    {{"/Info.plist", "{ identifier = \"com.tarvinox.drums\"; title = \"Drums\"; }"}});
    set("SXFileBrowserSelectedPath", path->getPosixPath());
    openDepot();
    EXPECT_EQ(getSelectedName(), "Drums.sbl");
    // The browser has gone to the library by itself because of the saved path. That must not put
    // it back into the list; only the click below counts as a wish of the user.
    EXPECT_EQ(SXSoundbank::getSoundbanks()->getCount(), 0);
    click("Drums.sbl");
    EXPECT_EQ(SXSoundbank::getSoundbanks()->getCount(), 1) << "until he wants it again";
}

TEST_F(SXFileBrowserControllerTest, ShowsTheSoundsOfALibraryThatIsAddedAgain) {
    // This file merely supplies the bytes for the sound in the library; it lies outside Sounds and
    // does not show up in the columns.
    const std::string sound = bytesOf(ZKData::createWithContentsOfFile(writeSound("Kick.wav", {{0, 0.2, 40}})));
    SXSoundbank::addSoundbankWithFilePath(
        writeLibrary(folder / "Sounds/Drums.sbl",
                     {{"/Info.plist", "{ identifier = \"com.tarvinox.drums\"; }"}, {"/Snare.wav", sound}}));
    // Added and removed before the Depot opens, so the click meets a library that the program has
    // known and let go.
    SXSoundbank::removeSoundbanks(SXSoundbank::getSoundbanks());
    openDepot();
    click("Drums.sbl");
    passTime(0.1);
    EXPECT_EQ(describeColumns(), "Drums.sbl | Snare.wav");
}

TEST_F(SXFileBrowserControllerTest, KeepsFoldersOfTheUserAndOfInstallers) {
    makeFolder("Library");
    makeFolder("Sounds/Drums");
    const std::string key = "SOFTWARE\\Tarvinox Software GmbH\\Sonoptic\\InstalledLibraries";
    platform::changeSettings(platform::SettingsRoot::localMachine,
                             {"SOFTWARE", "Tarvinox Software GmbH", "Sonoptic", "InstalledLibraries"},
                             [&](platform::SettingsKey& libraries) {
                                 // "A" names a folder and becomes a root. "B" has no path and must
                                 // not leave an empty row.
                                 libraries.keys["A"].values["path"].bytes = folder / "Library";
                                 libraries.keys["B"];
                                 return true;
                             });
    openDepot();
    EXPECT_EQ(describeRoots(), "Sounds, Library");
    // The entries of the installer are used up at the first opening. From then on the folder is
    // kept among the user's own paths, as the next line checks.
    EXPECT_EQ(ZKRegistryGetSubkeyNames(ZKString::createWithUTF8String(key))->getCount(), 0);
    EXPECT_THAT(getSetting("SXFileBrowserUserPaths"), HasSubstr("Library"));

    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    // The second drop of Drums is accepted like the first, but the list below shows the folder
    // once. A path that does not exist is refused.
    for (const char* name : {"Sounds/Drums", "Sounds/Drums", "missing"}) {
        pasteboard->clearContents();
        pasteboard->setObjectForType(pathOf(name), "ZKPosixPathPboardType"_zk);
        // The name is compared as a std::string, since two plain character pointers would be
        // compared by address.
        EXPECT_EQ(getRootTable()->getDelegate()->acceptDrop(getRootTable(), pasteboard, 0),
                  name != std::string("missing"));
    }
    EXPECT_EQ(describeRoots(), "Sounds, Library, Drums");

    getRootTable()->requestFirstResponder();
    // Sounds is the selected root and goes first. The selection then moves up to the last volume,
    // which is why the second Delete has nothing it may remove.
    desktop.pressKey(platform::Key::Delete);
    passTime(0);
    EXPECT_EQ(describeRoots(), "Library, Drums");
    EXPECT_EQ(getRootTable()->getSelectedRow(), depot->getPlaces()->getVolumeCount() - 1);
    desktop.pressKey(platform::Key::Delete); // a volume stays
    passTime(0);
    EXPECT_EQ(describeRoots(), "Library, Drums");
}

TEST_F(SXFileBrowserControllerTest, KeepsAllFoldersThatAreDroppedTogether) {
    makeFolder("Bass");
    makeFolder("Drums");
    openDepot();
    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    pasteboard->clearContents();
    // Several paths lie under one type here, where a single drop has one object. Both must become
    // roots, in the order in which they were dropped.
    pasteboard->setObjectsForType(ZKList::createWithObjects(pathOf("Bass"), pathOf("Drums")),
                                  "ZKPosixPathPboardType"_zk);
    EXPECT_TRUE(getRootTable()->getDelegate()->acceptDrop(getRootTable(), pasteboard, 0));
    EXPECT_THAT(describeRoots(), EndsWith("Bass, Drums"));
}

TEST_F(SXFileBrowserControllerTest, OffersWhatCanBeDoneWithTheSelection) {
    makeFolder("Sounds/Drums");
    writeSound("Sounds/Lead.wav");
    writeSound("Sounds/Analysed.wav");
    launch();
    // Leaves an analysis beside this sound, the only difference to Lead.wav that matters for the
    // commands.
    SXSourceWavePool::getSharedPool()->ensureDetected(nullptr, pathOf("Sounds/Analysed.wav"));
    openDepot();
    // One character for each command in the order of the list, "x" if it is enabled. "x----xx"
    // means that a file without an analysis can be opened, rescanned and played.
    const auto describeActions = [&] {
        constexpr const char* actions[] = {
            "SXFileBrowserOpenSelectedFileAction",
            "SXFileBrowserAddSelectedFileToArrangementAction",
            "SXFileBrowserEditSelectedFileDefinitionAction",
            "SXFileBrowserUpdateSxdAction",
            "SXFileBrowserBatchDetectAction",
            "SXFileBrowserRescanSelectedFolderAction",
            "SXTogglePlayingAction",
        };
        std::string enabled;
        for (const char* action : actions)
            enabled += isEnabled(action) ? 'x' : '-';
        return enabled;
    };
    click("Lead.wav");
    EXPECT_EQ(describeActions(), "x----xx");
    click("Analysed.wav");
    // With an analysis, the third and fourth commands join in: editing the definition and updating
    // the SXD file.
    EXPECT_EQ(describeActions(), "x-xx-xx");
    click("Drums");
    // A folder can be searched for notes and rescanned, but neither opened nor played.
    EXPECT_EQ(describeActions(), "----xx-");
    program->getApplication()->newDocument();
    // The new song has come to the front, so the Depot is shown again before its rows are clicked.
    depot->showWindow();
    passTime(0);
    click("Lead.wav");
    // An open song enables the second command, which adds the file to the arrangement.
    EXPECT_EQ(describeActions(), "xx---xx");
}

TEST_F(SXFileBrowserControllerTest, LeavesAnAnalysisAloneWhileItIsCorrected) {
    writeSound("Sounds/Lead.wav");
    launch();
    SXSourceWavePool::getSharedPool()->ensureDetected(nullptr, pathOf("Sounds/Lead.wav"));
    openDepot();
    click("Lead.wav");
    perform("SXFileBrowserEditSelectedFileDefinitionAction");
    const std::string saved = folder.read("Sounds/Lead.wav.sxd");
    // Changes the analysis in the editor without saving it, so that an update from the Depot would
    // now compete with the work of the user.
    program->getApplication()->performAction(ZKAction::actionWithName("SXResetDetectionToPercussiveModeAction"_zk));
    EXPECT_EQ(answerAlert(desktop, "OK", [this] { perform("SXFileBrowserUpdateSxdAction"); }),
              "The SXD File for Lead.wav is already open in a Definition Editor!");
    // Compared within EXPECT_TRUE so that a failure does not print the bytes of both files.
    EXPECT_TRUE(folder.read("Sounds/Lead.wav.sxd") == saved);
}

TEST_F(SXFileBrowserControllerTest, ShowsTheNotesOfADefinitionOnceThatIsSaved) {
    writeSound("Sounds/Lead.wav");
    launch();
    SXSourceWavePool::getSharedPool()->ensureDetected(nullptr, pathOf("Sounds/Lead.wav"));
    openDepot();
    click("Lead.wav");
    // Selects a part of the overview, 40 pixels wide, whose fate after the saving is checked at
    // the end.
    desktop.dragPointer(getPlace("Lead.wav", 20, 35), getPlace("Lead.wav", 60, 35));
    passTime(0);
    ASSERT_GT(depot->getPreview().getSelectedRange().pixels.length, 0);
    // Reads the saved notes through the shared reader, as other users of the file do, and not from
    // the open editor.
    const auto getLastBeat = [this] {
        ZKDictionary* info = SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(pathOf("Sounds/Lead.wav"));
        return info->getObjectForKey<ZKList>("notes"_zk)->getLastObject<SXRawNote>()->getStartBeat();
    };
    const double beat = getLastBeat();

    perform("SXFileBrowserEditSelectedFileDefinitionAction");
    auto* view = ZKCast<SXDefEditorView>(program->getApplication()->getCurrentZoroView());
    ASSERT_TRUE(view);
    view->setTool(SXAssignScoreNoteTool, nullptr);
    // The note with index 2 has to be the last one of the sample, as getLastBeat() would not see
    // the move otherwise. A quarter of a quarter note to the left is 0.25 beats: from beat 2 it
    // would go to 1.75.
    view->moveNoteBeat(view->getCurrentMelody()->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(2),
                       -SXQuantaPerQuarterNote / 4);
    view->saveMelodyDefinition();
    EXPECT_NEAR(getLastBeat(), beat - 0.25, 0.001) << "also for who drops it elsewhere";
    // The Depot hears of the saving only now and drops the selected part.
    passTime(0);
    EXPECT_EQ(depot->getPreview().getSelectedRange().pixels.length, 0) << "where other notes may be";
}

TEST_F(SXFileBrowserControllerTest, ShowsNewFilesWhenAskedTo) {
    makeFolder("Sounds/Drums");
    writeSound("Sounds/Drums/Kick.wav");
    openDepot();
    click("Drums");
    click("Kick.wav");
    // Written after the folder was read, so it appears with the rescan and not before.
    writeSound("Sounds/Drums/Snare.wav");
    perform("SXFileBrowserRescanSelectedFolderAction");
    EXPECT_EQ(describeColumns(), "Drums | Kick.wav, Snare.wav");
    EXPECT_EQ(getSelectedName(), "Kick.wav");
    // The column was filled anew, yet the keyboard must still work in it and go on from the
    // selection that was kept.
    desktop.pressKey(platform::Key::Down);
    EXPECT_EQ(getSelectedName(), "Snare.wav");

    pathOf("Sounds/Drums")->deleteDirectoryContent();
    pathOf("Sounds/Drums")->deleteDirectory();
    perform("SXFileBrowserRescanSelectedFolderAction");
    passTime(0.1);
    // The selection climbs to the nearest folder that still exists. Sounds is empty by now, so no
    // column has anything to describe.
    EXPECT_EQ(getSelectedName(), "Sounds") << "its folder is what is left";
    EXPECT_EQ(describeColumns(), "");
}

TEST_F(SXFileBrowserControllerTest, ShowsTheSoundsOfALibraryWhoseDiskHasComeBackElsewhere) {
    const std::string sound = bytesOf(ZKData::createWithContentsOfFile(writeSound("Kick.wav", {{0, 0.2, 40}})));
    std::filesystem::create_directory(folder / "Stick");
    SXSoundbank::addSoundbankWithFilePath(
        writeLibrary(folder / "Stick/Drums.sbl", {{"/Info.plist", "{ identifier = \"com.tarvinox.drums\"; }"},
                                                  {"/Kicks/Deep.wav", sound},
                                                  {"/Snare.wav", sound}}));
    // Moves the library away under the added ending ".away", as if its disk were gone. The next
    // line brings it back from there at another path.
    const LostFile stick(folder / "Stick/Drums.sbl");
    std::filesystem::rename(folder / "Stick/Drums.sbl.away", folder / "Sounds/Drums.sbl");
    openDepot();
    // The library is still registered with its former place. Identifier and content are the same,
    // and the browser has to show the sounds from where they are now.
    click("Drums.sbl");
    passTime(0.1);
    EXPECT_EQ(describeColumns(), "Drums.sbl | Kicks, Snare.wav");
}

TEST_F(SXFileBrowserControllerTest, OpensElsewhereWhereTheDiskOfItsFolderDoesNotAnswer) {
    writeSound("Sounds/Lead.wav");
    set("SXFileBrowserSelectedPath", pathOf("Sounds/Lead.wav")->getPosixPath());
    // The scenario is kept in a Child, as it involves a folder that does not answer; the bool it
    // returns is what succeeds() is expected to confirm.
    Child child([&] {
        hangFolderWithItsFiles(folder / "Sounds");
        openDepot();
        // The saved path leads into the hanging folder. Success means that the window has opened
        // and the columns do not list what lies there.
        return describeColumns().find("Lead.wav") == std::string::npos;
    });
    EXPECT_TRUE(child.succeeds());
}

TEST_F(SXFileBrowserControllerTest, StaysInAFolderWhoseDiskDoesNotAnswerAnyMore) {
    makeFolder("Sounds/Drums");
    writeSound("Sounds/Lead.wav");
    writeSound("Sounds/Pad-L.wav");
    writeSound("Sounds/Pad-R.wav");
    Child child([&] {
        openDepot();
        // The folder has to be read completely before it hangs, as the test is about keeping what
        // is already shown.
        passTime(0.5);
        hangFolderWithItsFiles(folder / "Sounds");
        platform::sleepFor(platform::Milliseconds(1100)); // it may just have answered
        // Drawing the rows again may ask for their files, which must not block or empty the
        // columns.
        browser->setNeedsDisplay();
        passTime(0.5);
        click("Drums");
        passTime(0.5);
        // Only the beginning is compared, so it stays open whether the two Pad files are shown as
        // a pair or one by one.
        return describeColumns().starts_with("Drums, Lead.wav");
    });
    EXPECT_TRUE(child.succeeds());
}

TEST_F(SXFileBrowserControllerTest, GoesOnWhateverIsClickedWhereADiskDoesNotAnswer) {
    const std::string sound = bytesOf(ZKData::createWithContentsOfFile(writeSound("Sounds/Lead.wav")));
    writeLibrary(folder / "Sounds/Drums.sbl",
                 {{"/Info.plist", "{ identifier = \"com.tarvinox.drums\"; }"}, {"/Kick.wav", sound}});
    Child child([&] {
        openDepot();
        passTime(0.5);
        hangFolderWithItsFiles(folder / "Sounds");
        // The height within the row at which the overview is hit, not the name.
        constexpr float overview = 30;
        click("Lead.wav", 100, overview);
        click("Drums.sbl");
        passTime(0.5);
        // A library that cannot be read must not bring its window up.
        if (SXSoundbankController::getSharedController()->isWindowVisible())
            return false; // it would have nothing to show
        click("Lead.wav");
        // No result is checked for these commands; what counts is that they come back and the
        // scenario goes on.
        for (const char* action :
             {"SXPlaySelectionAction", "SXFileBrowserOpenSelectedFileAction", "SXFileBrowserUpdateSxdAction",
              "SXFileBrowserRescanSelectedFolderAction", "SXFileBrowserBatchDetectAction"})
            perform(action);
        // Selecting the row alone starts nothing, so the action that belongs to a click in the
        // table is performed as well.
        const auto selectRoot = [&](int32_t row) {
            getRootTable()->selectRow(row);
            perform("SXFileBrowserSelectRootPathAction");
            passTime(0.5);
            return describeColumns();
        };
        // Row 0 is a volume that answers. Choosing the hanging root afterwards has to leave the
        // columns as they were and put the selection back to row 0; that row is read only after
        // the attempt.
        const std::string columns = selectRoot(0);
        return selectRoot(depot->getPlaces()->getVolumeCount()) == columns && getRootTable()->getSelectedRow() == 0;
    });
    EXPECT_TRUE(child.succeeds());
}

TEST_F(SXFileBrowserControllerTest, ShowsWhatHasComeToALibraryWhenAskedTo) {
    const std::string sound = bytesOf(ZKData::createWithContentsOfFile(writeSound("Kick.wav", {{0, 0.2, 40}})));
    // Writes into the same library with each call. The second call adds a sound and leaves the
    // first one there, as the last expectation shows.
    const auto write = [&](const char* soundName) {
        return writeLibrary(folder / "Sounds/Drums.sbl",
                            {{"/Info.plist", "{ identifier = \"com.tarvinox.drums\"; }"}, {soundName, sound}});
    };
    ZKFilePath* path = write("/Kicks/Deep.wav");
    openDepot();
    SXSoundbank::addSoundbankWithFilePath(path);
    click("Drums.sbl");
    passTime(0.1);
    click("Kicks");
    EXPECT_EQ(describeColumns(), "Drums.sbl | Kicks | Deep.wav");
    write("/Kicks/High.wav");
    // The library itself is rescanned, not the folder in it, so the news from Kicks has to come
    // along with what encloses it.
    click("Drums.sbl");
    perform("SXFileBrowserRescanSelectedFolderAction");
    EXPECT_EQ(getSelectedName(), "Drums.sbl");
    click("Kicks");
    EXPECT_EQ(describeColumns(), "Drums.sbl | Kicks | Deep.wav, High.wav");
}

TEST_F(SXFileBrowserControllerTest, LeavesSongsWithTheirLibraryWhenAnOldCopyIsLookedAt) {
    const std::string sound = bytesOf(ZKData::createWithContentsOfFile(writeSound("Kick.wav", {{0, 0.2, 40}})));
    // Both libraries carry the same identifier and differ in path and content, like a library and
    // an old copy of it.
    const auto write = [&](const char* name, const char* soundName) {
        return writeLibrary(folder / name,
                            {{"/Info.plist", "{ identifier = \"com.tarvinox.drums\"; }"}, {soundName, sound}});
    };
    write("Sounds/Drums 2009.sbl", "/Old Snare.wav");
    ZKFilePath* path = write("Sounds/Drums.sbl", "/Snare.wav");
    openDepot();
    const ZKRef<SXSoundbank> drums = SXSoundbank::addSoundbankWithFilePath(path);
    // The old copy is looked at first and shows an empty column. If the click took it over as the
    // registered library, the path checked in the loop would change, and songs would lose their
    // sounds.
    for (const auto& [name, sounds] : {std::pair("Drums 2009.sbl", ""), {"Drums.sbl", "Snare.wav"}}) {
        click(name);
        passTime(0.1);
        EXPECT_EQ(describeColumns(), std::string("Drums 2009.sbl, Drums.sbl | ") + sounds);
        EXPECT_EQ(textOf(drums->getFilePath()), folder / "Sounds/Drums.sbl");
    }
}

TEST_F(SXFileBrowserControllerTest, OpensASoundLibraryLikeAFolder) {
    ZKFilePath* sound = writeSound("Kick.wav", {{0, 0.2, 40}});
    const std::string bytes = bytesOf(ZKData::createWithContentsOfFile(sound));
    writeLibrary(folder / "Sounds/Drums.sbl",
                 {{"/Info.plist", "{ identifier = \"com.tarvinox.drums\"; title = \"Drums\"; }"},
                  {"/Kicks/Deep.wav", bytes},
                  {"/Snare.wav", bytes}});
    // A plain file with the ending of a library: it has to get an empty column and no error that
    // stops the rest.
    folder.write("Sounds/Broken.sbl", "no library");
    openDepot();
    click("Broken.sbl");
    EXPECT_EQ(describeColumns(), "Broken.sbl, Drums.sbl | ");
    // A click on a library can bring the window of the libraries to the front, so it is closed and
    // the Depot is shown again before going on.
    SXSoundbankController::getSharedController()->closeWindow();
    depot->showWindow();

    click("Drums.sbl"); // comes into the list of libraries
    passTime(0.1);
    EXPECT_EQ(SXSoundbank::getSoundbanks()->getCount(), 1);
    SXSoundbankController::getSharedController()->closeWindow();
    depot->showWindow();
    passTime(0.1);
    EXPECT_EQ(describeColumns(), "Broken.sbl, Drums.sbl | Kicks, Snare.wav");
    click("Snare.wav");
    EXPECT_EQ(getSelectedName(), "Snare.wav");
    // The library counts as the folder that encloses its sounds, followed by the real folder in
    // which it lies.
    EXPECT_THAT(describeEnclosingFolders(), StartsWith("Drums.sbl Sounds"));
    EXPECT_TRUE(isEnabled("SXFileBrowserOpenSelectedFileAction"));
    // Sounds in a library can be opened, but their definitions are not offered for editing.
    EXPECT_FALSE(isEnabled("SXFileBrowserEditSelectedFileDefinitionAction"));
    // Scanning inside a library has to find the selected sound again, though it is not an ordinary
    // file path.
    perform("SXFileBrowserRescanSelectedFolderAction");
    EXPECT_EQ(getSelectedName(), "Snare.wav");
    desktop.dragPointer(getPlace("Snare.wav", 100, 9), getPlace("Snare.wav", 130, 200));
    passTime(0);
    auto* dragged = ZKCast<ZKFilePath>(ZKPasteboard::getDragPasteboard()->getObjectForType("ZKPosixPathPboardType"_zk));
    ASSERT_TRUE(dragged) << "within the program, as others would not find it";
    EXPECT_EQ(dragged->getLastPathComponent()->getUTF8String(), "Snare.wav");
    // So far to the left, the click meets the play button of the row.
    click("Snare.wav", 12);
    EXPECT_TRUE(depot->getPreview().getPreviewPlayer()->isPlaying());
    keepPicture("depot-library");
}

TEST_F(SXFileBrowserControllerTest, DetectsTheSoundsOfAFolder) {
    makeFolder("Sounds/Drums/More");
    const std::vector<SampleTone> tone = {{0, 0.3, 60}};
    writeSound("Sounds/Drums/Kick.wav", tone);
    writeSound("Sounds/Drums/More/Snare.wav", tone);
    openDepot();
    click("Drums");
    // An analysis counts if its file has any content, so a missing or empty one is not mistaken
    // for a result.
    const auto countAnalyses = [&] {
        int count = 0;
        for (const char* name : {"Sounds/Drums/Kick.wav", "Sounds/Drums/More/Snare.wav"})
            count += SXSourceWavePool::getSharedPool()->getSXDFilePath(pathOf(name))->getFileSize() > 0;
        return count;
    };
    // Performs the command, answers its question with the given button and returns the text of the
    // question.
    const auto detect = [&](const char* answer) {
        return answerAlert(desktop, answer, [&] { perform("SXFileBrowserBatchDetectAction"); });
    };
    EXPECT_EQ(detect("Cancel"), "Do you want to Detect the Sound Files in all Sub-Directories, or in the Selected "
                                "Directory only?");
    EXPECT_EQ(countAnalyses(), 0);
    // Finds Kick.wav, which lies directly in Drums. Snare.wav lies one folder deeper and is
    // reached only when all subfolders are included, which makes the count go from 0 over 1 to 2.
    detect("Selected Directory only");
    EXPECT_EQ(countAnalyses(), 1);
    detect("All Sub-Directories");
    EXPECT_EQ(countAnalyses(), 2);
}

TEST_F(SXFileBrowserControllerTest, SaysWhyNotesThatItHasFoundAreNotSaved) {
    makeFolder("Sounds/Drums");
    const std::vector<SampleTone> tone = {{0, 0.3, 60}};
    writeSound("Sounds/Drums/Kick.wav", tone);
    writeSound("Sounds/Drums/Snare.wav", tone);
    writeSound("Sounds/Lead.wav", tone);
    openDepot();
    click("Drums");
    SXSourceWavePool::getSharedPool()->ensureDetected(nullptr, pathOf("Sounds/Lead.wav"));
    // Folders stand where the analyses would be written, so saving them fails whatever rights the
    // user of the machine has.
    for (const char* name : {"Sounds/Drums/Kick.wav.sxd", "Sounds/Drums/Snare.wav.sxd"})
        makeFolder(name);
    // One queue serves both commands: the question and the failure of the batch, then the question
    // and the failure of the update.
    answerAlerts({"Selected Directory only", "OK", "Update SXD File", "OK"});
    perform("SXFileBrowserBatchDetectAction");
    click("Lead.wav");
    {
        // Limits what can be written while the block lasts. The sound was clicked before and the
        // messages are read after it, so the update alone meets the full disk.
        const FullDisk disk(100);
        perform("SXFileBrowserUpdateSxdAction");
    }
    // Asserted and not just expected, as the lines below index into the list.
    ASSERT_THAT(messages, SizeIs(4));
    // Two failures are told in one message with their number, while a single one is told with its
    // name.
    EXPECT_EQ(messages[1], "Saving melody definitions of 2 sounds failed.\n\nIs a directory");
    EXPECT_EQ(messages[3], "Saving melody definition of Lead.wav failed.\n\nFile too large");

    // One of the two obstacles is gone: Kick.wav can now be saved, and the message has to name
    // Snare.wav alone.
    pathOf("Sounds/Drums/Kick.wav.sxd")->deleteDirectory();
    click("Drums");
    answerAlerts({"Selected Directory only", "OK"});
    perform("SXFileBrowserBatchDetectAction");
    EXPECT_TRUE(pathOf("Sounds/Drums/Kick.wav.sxd")->isFile());
    EXPECT_EQ(messages.back(), "Saving melody definition of Snare.wav failed.\n\nIs a directory");
}

} // namespace
