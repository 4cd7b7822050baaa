/*
 * Tests the panel that lists the sounds in a song's audio folder and those that the song uses from
 * elsewhere, with its buttons to copy, move and delete them. A test lays out real files, opens the
 * panel with show(), selects rows through the display groups and presses a button, with the
 * answers to the coming questions queued beforehand. It then compares the questions that were
 * asked, the files on disk and in the trash, and the paths that the document uses. The panel is
 * shared by the whole process, so the fixture closes and detaches it after each test.
 */
#include "Common/Application/AudioFolder/SXAudioFolderPanel.h"

#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/Common/Application/SoundLibrary/SampleLibrary.h"
#include "tests/Platform/OpenedElsewhere.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/StalePicture.h"

#include <gmock/gmock.h>

#include <functional>
#include <set>

using namespace testing;

namespace {

/// An arrangement "Song.sar" that plays "Lead.wav", which lies beside it.
class SXAudioFolderPanelTest : public Test, protected SampleStudio {
protected:
    // The song is written once before a test begins, so there is a saved file that knows
    // "Lead.wav" and nothing that is imported later. The audio folder is named after the whole
    // file name of the song, and is empty at first.
    SXAudioFolderPanelTest() {
        setenv("XDG_DATA_HOME", (folder / "Data").c_str(), 1); // where the trash is
        document->setFilePath(pathOf("Song.sar"));
        document->writeToFile(pathOf("Song.sar"));
        std::filesystem::create_directory(folder / "Song.sar Audio");
    }
    // The panel outlives the fixture, so it must let go of this document before that is destroyed.
    ~SXAudioFolderPanelTest() override {
        panel->closeAndDetach();
        unsetenv("XDG_DATA_HOME");
    }

    // Goes through the application's action, as a user would, and not straight to the panel.
    void show() {
        application->performAction(ZKAction::actionWithName("SXShowSourceWavePoolAction"_zk));
        deliver();
    }
    // Stands for the end of an event: without it the lists and buttons would still show the state
    // before the last change.
    static void deliver() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        ZKRunPostEventProcessing(nullptr);
    }
    ZKDisplayGroup* group(ZKString* key) const { return ZKCast<ZKDisplayGroup>(panel->getValueForKey(key)); }
    ZKDisplayGroup* inFolder() const { return group("audioFolderDisplayGroup"_zk); }
    ZKDisplayGroup* elsewhere() const { return group("externalFilesDisplayGroup"_zk); }
    static std::vector<std::string> names(ZKList* paths) {
        std::vector<std::string> names;
        for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
            names.push_back(textOf(path->getLastPathComponent()));
        return names;
    }
    // The indices count rows as they are displayed now, so they depend on the order of the list.
    // Delivering afterwards lets the buttons follow the selection.
    static void select(ZKDisplayGroup* files, std::initializer_list<int32_t> indices) {
        const ZKRef<ZKList> selected = ZKNew<ZKList>();
        for (const int32_t index : indices)
            selected->addObject(files->getDisplayedObjects()->getObjectAtIndex(index));
        files->setSelectedObjects(selected);
        deliver();
    }
    bool isButtonEnabled(const char* title) const {
        return findViewWithTitle<ZKButton>(panel->getWindow()->getRootView(), title)->getIsEnabled();
    }
    bool exists(const std::string& name) const { return std::filesystem::exists(folder / name); }
    bool isInTrash(const std::string& name) const { return exists("Data/Trash/files/" + name); }
    /// Presses the panel's button, and the buttons of the questions that follow.
    std::vector<std::string> press(const char* title, std::initializer_list<const char*> answers) {
        // The answers must be queued first, because sendAction() does not return before its
        // questions are answered. What comes back are the texts of these questions, in their
        // order.
        for (const char* button : answers)
            answer(button);
        findViewWithTitle<ZKButton>(panel->getWindow()->getRootView(), title)->sendAction();
        deliver();
        return takeQuestions();
    }
    /// The only other sound than "Lead.wav" that is used from elsewhere is to be moved into the song's folder.
    void expectCopyOfMovedSound(const char* name) {
        // The asserted order makes row 1 the sound in question. The answers agree to the move,
        // save the song and confirm the message that the sound was copied instead. Whether the
        // original is still there is left to the caller to check.
        show();
        ASSERT_THAT(names(elsewhere()->getDisplayedObjects()), ElementsAre("Lead.wav", name));
        select(elsewhere(), {1});
        EXPECT_THAT(press("Move to Audio Folder", {"OK", "Save", "OK"}),
                    Contains(HasSubstr("So they were copied instead.")));
    }

    const ProductLook look;
    SXAudioFolderPanel* const panel = SXAudioFolderPanel::getSharedPanel();
};

TEST_F(SXAudioFolderPanelTest, ShowsWhatLiesInTheFolderAndWhatIsUsedFromElsewhere) {
    // Written in the reverse of the expected order, so that the list has to sort them. The text
    // file copied below is no sound and must not appear.
    writeMelody("Song.sar Audio/Take 2.wav");
    writeMelody("Song.sar Audio/Bass.wav");
    std::filesystem::copy(folder / "Song.sar", folder / "Song.sar Audio/Notes.txt");
    document->importSoundFile(pathOf("Song.sar Audio/Bass.wav"));
    show();
    EXPECT_THAT(names(inFolder()->getDisplayedObjects()), ElementsAre("Bass.wav", "Take 2.wav"));
    EXPECT_THAT(names(elsewhere()->getDisplayedObjects()), ElementsAre("Lead.wav"));
    const auto getUse = [&](int32_t index) {
        return textOf(ZKCast<ZKString>(inFolder()->getValueForKeyPathAtIndex("isUsed"_zk, index)));
    };
    EXPECT_EQ(getUse(0), "used");
    EXPECT_EQ(getUse(1), "not used");

    select(inFolder(), {1});
    // Selecting in one list must clear the selection of the other, since the buttons and the
    // details refer to one selection.
    select(elsewhere(), {0});
    EXPECT_THAT(names(inFolder()->getSelectedObjects()), IsEmpty());
    // Reading the lists again must not lose the selection.
    panel->updateLists();
    EXPECT_THAT(names(elsewhere()->getSelectedObjects()), ElementsAre("Lead.wav"));
    const ZKDisplayGroup* selectedFile = group("selectedFileDisplayGroup"_zk);
    EXPECT_EQ(textOf(static_cast<ZKSoundFile*>(selectedFile->getObject())->getFilePath()), folder / "Lead.wav");
    panel->getWindow()->display();
    keepPicture(panel->getWindow()->getRootView()->getPlatformWindow()->picture(), "AudioFolderPanel");

    // Without a path the song has no audio folder. "Bass.wav" moves to the other list because the
    // song uses it, and "Take 2.wav" disappears because nothing does.
    document->setFilePath(nullptr); // never saved
    panel->updateLists();
    deliver();
    EXPECT_THAT(names(inFolder()->getDisplayedObjects()), IsEmpty());
    EXPECT_THAT(names(elsewhere()->getDisplayedObjects()), ElementsAre("Lead.wav", "Bass.wav"));
    EXPECT_FALSE(isButtonEnabled("Copy to Audio Folder"));
    // With no current song both lists have nothing to show.
    application->setCurrentController(nullptr);
    deliver();
    EXPECT_THAT(names(elsewhere()->getDisplayedObjects()), IsEmpty());
}

TEST_F(SXAudioFolderPanelTest, AsksBeforeATakeBesideAMachineEnds) {
    show();
    select(elsewhere(), {0});
    // Puts the song into a running take. Playback is driven by hand through the device, so the
    // recording is under way when the button is pressed.
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    perform("SXToggleRecordingAction");
    timeManager->play(ZKAudioTimeManager::Synchronous);
    device->render(0.5);
    EXPECT_THAT(press("Copy to Audio Folder", {"Cancel"}), ElementsAre(HasSubstr("is being recorded")));
    // Cancelling must leave everything as it was: the playback, the take and the folder.
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_TRUE(application->isRecording());
    EXPECT_FALSE(exists("Song.sar Audio/Lead.wav"));
}

TEST_F(SXAudioFolderPanelTest, DeletesWhatNobodyUses) {
    writeMelody("Song.sar Audio/Bass.wav");
    writeMelody("Song.sar Audio/Other.wav");
    writeMelody("Song.sar Audio/Take 1.wav");
    writeMelody("Song.sar Audio/Take 2.wav");
    // Of the four files this song uses "Bass.wav" and another open one "Other.wav", so only the
    // two takes are unused.
    document->importSoundFile(pathOf("Song.sar Audio/Bass.wav"));
    openNewDocument()->importSoundFile(pathOf("Song.sar Audio/Other.wav"));
    // The new document has come to the front, and the panel shows the current song, so this one
    // has to be brought back.
    document->getArrangementController()->showWindow();
    dataOf("analysis")->writeToFile(pathOf("Song.sar Audio/Take 1.wav.sxd"));
    show();
    select(inFolder(), {0});
    EXPECT_FALSE(isButtonEnabled("Delete Unused Files"));

    // One unused file among the three is enough to enable the button. The two used ones stay and
    // lead to the message at the end.
    select(inFolder(), {0, 1, 2});
    EXPECT_TRUE(isButtonEnabled("Delete Unused Files"));
    press("Delete Unused Files", {"Cancel"});
    EXPECT_TRUE(exists("Song.sar Audio/Take 1.wav"));
    EXPECT_THAT(press("Delete Unused Files", {"OK", "Save", "OK"}),
                ElementsAre(HasSubstr("delete the unused soundfiles"), HasSubstr("save it before they are deleted"),
                            "Some of the files could not be deleted."));
    EXPECT_FALSE(exists("Song.sar Audio/Take 1.wav"));
    // The analysis belongs to its sound and goes to the trash with it.
    EXPECT_FALSE(exists("Song.sar Audio/Take 1.wav.sxd"));
    EXPECT_TRUE(isInTrash("Take 1.wav")) << "a song that nobody has opened may use it";
    EXPECT_TRUE(isInTrash("Take 1.wav.sxd"));
    // "Take 2.wav" is unused as well, but it was not selected.
    EXPECT_THAT(names(inFolder()->getDisplayedObjects()), ElementsAre("Bass.wav", "Other.wav", "Take 2.wav"));
}

// The pool keeps what is on the pasteboard, and tells of nothing.
TEST_F(SXAudioFolderPanelTest, ShowsThatAFileIsNoLongerUsedWhenTheUserComesBack) {
    document->importSoundFile(writeMelody("Song.sar Audio/Take.wav"));
    SXMelody* melody = phrase->getTrackAtIndex(1)->getMelody();
    // The copied notes keep the sound in the pool when its track is removed, so the panel gets no
    // notification and must look again when its window becomes key.
    melody->copyNotesToPasteboard(ZKList::createWithList(melody->getMelodyNotes()));
    show();
    // Paints the old state first. Otherwise there would be no outdated picture to find.
    panel->getWindow()->displayIfNeeded();
    phrase->removeTrack(phrase->getTrackAtIndex(1));
    deliver();
    panel->windowDidBecomeKey();
    EXPECT_EQ(findStalePicture(panel->getWindow()->getRootView()), "");
}

TEST_F(SXAudioFolderPanelTest, KeepsWhatTheSavedSongPlaysUntilItIsSavedWithoutIt) {
    ZKUndoManager* undoManager = phrase->getUndoManager();
    document->importSoundFile(writeMelody("Song.sar Audio/Take.wav"));
    undoManager->closeCurrentFrame();
    // The saved file plays the take from here on. Removing the track below changes the song in
    // memory only, so deleting the take now would break the file on disk.
    document->save();
    phrase->removeTrack(phrase->getTrackAtIndex(1));
    undoManager->closeCurrentFrame();
    show();
    select(inFolder(), {0});
    // Agrees to delete but refuses to save, and so the take has to stay.
    press("Delete Unused Files", {"OK", "Cancel"});
    EXPECT_TRUE(exists("Song.sar Audio/Take.wav"));
    EXPECT_TRUE(undoManager->canUndo()) << "nothing has happened yet";

    // Once the song is saved without the take, nothing refers to it any more, and it may go.
    press("Delete Unused Files", {"OK", "Save"});
    EXPECT_FALSE(exists("Song.sar Audio/Take.wav"));
    document->closeWindows();
    application->openDocumentWithFilePath(pathOf("Song.sar"));
    // A question here would mean that the saved song still misses the deleted sound.
    EXPECT_THAT(takeQuestions(), IsEmpty());
    EXPECT_TRUE(application->getCurrentDocument());
}

// Both play the same recording until they are opened again, and each has a copy of its own.
TEST_F(SXAudioFolderPanelTest, ShowsTheOwnCopyOfATakeThatAnotherSongPlays) {
    const ZKRef<ZKFilePath> take = writeTake();
    const ZKRef<SXArrangementDocument> other = openNewDocument();
    for (SXArrangementDocument* song : {document.get(), other.get()})
        ASSERT_TRUE(song->importSoundFile(take));
    ASSERT_TRUE(document->save());
    // The path that the file dialog will give back when the new document is saved for the first
    // time.
    chooser.answer = {folder / "Other.sar"};
    ASSERT_TRUE(other->save());
    for (SXArrangementDocument* song : {document.get(), other.get()}) {
        // Makes each song the current one in turn, as the panel shows the folder of the current
        // song.
        application->setCurrentController(song->getArrangementController());
        show();
        EXPECT_THAT(names(inFolder()->getDisplayedObjects()), ElementsAre("Take.wav"));
        // The song may still play from the recording that both share, but the panel must list it
        // by the copy in the song's own folder.
        EXPECT_THAT(names(elsewhere()->getDisplayedObjects()), Not(Contains("Take.wav")));
        select(inFolder(), {0});
        EXPECT_FALSE(isButtonEnabled("Delete Unused Files"));
    }
}

// As one that was pasted from there.
TEST_F(SXAudioFolderPanelTest, LeavesASoundBesideTheOtherSongThatPlaysIt) {
    const ZKRef<SXArrangementDocument> other = openNewDocument();
    std::filesystem::create_directory(folder / "Other.sar Audio");
    const ZKRef<ZKFilePath> take = writeMelody("Other.sar Audio/Take.wav");
    // Both songs play the same file, and it lies in the audio folder of the second.
    for (SXArrangementDocument* song : {document.get(), other.get()})
        ASSERT_TRUE(song->importSoundFile(take));
    chooser.answer = {folder / "Other.sar"};
    ASSERT_TRUE(other->save());
    document->getArrangementController()->showWindow();
    expectCopyOfMovedSound("Take.wav");
    EXPECT_THAT(names(inFolder()->getDisplayedObjects()), ElementsAre("Take.wav"));
    EXPECT_THAT(names(elsewhere()->getDisplayedObjects()), ElementsAre("Lead.wav"));
    // A move would have taken the sound from the other song. Its file, its path and its unedited
    // state must all be untouched.
    EXPECT_TRUE(exists("Other.sar Audio/Take.wav"));
    EXPECT_FALSE(other->isDocumentEdited());
    EXPECT_TRUE(other->getSoundFilePaths()->containsObject(take));

    // Its disk may be taken out now.
    other->closeWindows();
    // This song must have changed to its own copy, so that closing the other one makes no
    // difference to it.
    EXPECT_TRUE(phrase->getSoundFilePaths()->containsObject(pathOf("Song.sar Audio/Take.wav")));
    EXPECT_FALSE(document->isDocumentEdited());
}

TEST_F(SXAudioFolderPanelTest, LeavesATakeBesideTheClosedSongForWhichItWasRecorded) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Song.sar Audio/Take.wav")));
    ASSERT_TRUE(document->save());
    // After this the document is "Night.sar", and its take still lies in the folder of "Song.sar".
    // That is why the panel lists it as used from elsewhere.
    chooser.answer = {folder / "Night.sar"};
    ASSERT_TRUE(document->saveAs());
    // No song named "Song.sar" lies beside the folder now, yet the renamed one still needs the
    // take there.
    std::filesystem::rename(folder / "Song.sar", folder / "Evening.sar"); // in a file manager, without its sounds
    expectCopyOfMovedSound("Take.wav");
    EXPECT_TRUE(exists("Night.sar Audio/Take.wav"));

    document->closeWindows();
    // The closed song must find its take at the old path without asking for it.
    application->openDocumentWithFilePath(pathOf("Evening.sar"));
    EXPECT_THAT(takeQuestions(), IsEmpty());
    document = application->getCurrentDocument();
    EXPECT_TRUE(document->getSoundFilePaths()->containsObject(pathOf("Song.sar Audio/Take.wav")));
}

// As other systems write them.
TEST_F(SXAudioFolderPanelTest, LeavesATakeBesideAClosedSongWithANameInCapitals) {
    std::filesystem::create_directory(folder / "OLD.SAR Audio");
    ASSERT_TRUE(document->importSoundFile(writeMelody("OLD.SAR Audio/TAKE.WAV")));
    // This copies the file as the fixture wrote it, before the import, so it does not mention the
    // take. A song lying beside the folder of its name is reason enough to leave the sound, also
    // with capitals in its ending.
    std::filesystem::copy(folder / "Song.sar", folder / "OLD.SAR");
    expectCopyOfMovedSound("TAKE.WAV");
    EXPECT_TRUE(exists("OLD.SAR Audio/TAKE.WAV"));
}

// Where its file may refer to the sound, although it lies elsewhere.
TEST_F(SXAudioFolderPanelTest, LeavesASoundInTheFolderToWhichAnOpenSongHasALink) {
    std::filesystem::create_directories(folder / "Disk/Music");
    // The target is relative to the place of the link. The other song's audio folder is thus
    // "Disk/Music", although no path of the sound says so.
    std::filesystem::create_directory_symlink("Disk/Music", folder / "Other.sar Audio");
    const ZKRef<SXArrangementDocument> other = openNewDocument();
    chooser.answer = {folder / "Other.sar"};
    ASSERT_TRUE(other->save());
    application->setCurrentController(document->getArrangementController());
    // The other song does not play this sound itself. The link to its folder alone must keep the
    // original in place.
    ASSERT_TRUE(document->importSoundFile(writeMelody("Disk/Music/Take.wav")));
    expectCopyOfMovedSound("Take.wav");
    EXPECT_TRUE(exists("Disk/Music/Take.wav"));
}

TEST_F(SXAudioFolderPanelTest, DeletesNothingThatASongMayPlayWhichSomebodyElseHasSaved) {
    document->save();
    writeMelody("Song.sar Audio/Theirs.wav");
    // Overwrites the song behind the document's back. What the new content plays is unknown, so no
    // sound counts as unused, and the panel refuses before it asks whether to delete.
    folder.write("Song.sar", "a song with it");
    show();
    select(inFolder(), {0});
    EXPECT_THAT(press("Delete Unused Files", {"OK"}), ElementsAre(HasSubstr("saved by somebody else")));
    // Answers the question that saving over the foreign version brings up. After that the file on
    // disk is this document's own again.
    answer("Replace");
    document->save();
    takeQuestions();

    // This time the file changes while the first question is still open. The check must therefore
    // be repeated after the answer and not only before it.
    desktop.later([this] { folder.write("Song.sar", "a song with it"); });
    EXPECT_THAT(press("Delete Unused Files", {"OK", "OK"}),
                ElementsAre(HasSubstr("delete the unused soundfiles"), HasSubstr("saved by somebody else")));
    EXPECT_TRUE(exists("Song.sar Audio/Theirs.wav"));
}

// Of which no saved song tells yet.
TEST_F(SXAudioFolderPanelTest, LeavesWhatSomebodyElseRecordsOrPlays) {
    // Both objects keep their files open until the test ends, one for writing and the other for
    // reading.
    const OpenedElsewhere recorded(textOf(writeMelody("Song.sar Audio/Recorded.wav")), {.write = true});
    const OpenedElsewhere played(textOf(writeMelody("Song.sar Audio/Played.wav")));
    writeMelody("Song.sar Audio/Unused.wav");
    document->save();
    show();
    // The rows are "Played.wav", "Recorded.wav" and "Unused.wav". Only the last may be deleted.
    select(inFolder(), {0, 1, 2});
    EXPECT_THAT(press("Delete Unused Files", {"OK", "OK"}), Contains("Some of the files could not be deleted."));
    EXPECT_THAT(names(inFolder()->getDisplayedObjects()), ElementsAre("Played.wav", "Recorded.wav"));

    const OpenedElsewhere lead(folder / "Lead.wav");
    // A sound that is open elsewhere can still be copied, but its original must stay.
    select(elsewhere(), {0});
    EXPECT_THAT(press("Move to Audio Folder", {"OK", "Save", "OK"}),
                Contains(HasSubstr("So they were copied instead.")));
    EXPECT_TRUE(exists("Lead.wav"));
}

TEST_F(SXAudioFolderPanelTest, MovesNoSoundToWhereAnotherOneIsMissing) {
    // A second sound with the same file name but other notes, so the song now has two that are
    // called "Lead.wav".
    document->importSoundFile(writeMelody("Song.sar Audio/Lead.wav", ZKSoundFileWAVE, {{0, 1, 72}, {1, 2.5, 71}}));
    document->save();
    // The second sound is missing now, but the song still expects it at its old path. That name
    // looks free and must not be taken by the other one.
    std::filesystem::rename(folder / "Song.sar Audio", folder / "Tidied");
    show();
    select(elsewhere(), {0});
    press("Move to Audio Folder", {"OK", "Save"});
    const ZKRef<ZKList> sounds = phrase->getSourceWaves();
    ASSERT_EQ(sounds->getCount(), 2);
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(sounds)) {
        const ZKRef<ZKSoundFile> file = ZKSoundFile::soundFileWithPath(sound->getSoundFilePath());
        ASSERT_TRUE(file);
        // If the moved sound had taken the path of the missing one, a path would lead to the wrong
        // recording, and the lengths would differ.
        EXPECT_EQ(file->getSampleCount(), sound->getSoundFile()->getSampleCount());
    }
}

TEST_F(SXAudioFolderPanelTest, DeletesNothingBehindALink) {
    std::filesystem::create_directory(folder / "Music");
    writeMelody("Music/Mine.wav");
    // This works because the folder is still empty. A link of the same name takes its place, and
    // so the sounds shown belong to another folder.
    std::filesystem::remove(folder / "Song.sar Audio");
    std::filesystem::create_directory_symlink("Music", folder / "Song.sar Audio");
    show();
    ASSERT_THAT(names(inFolder()->getDisplayedObjects()), ElementsAre("Mine.wav"));
    select(inFolder(), {0});
    EXPECT_FALSE(isButtonEnabled("Delete Unused Files"));
    // Calls the method past its disabled button, as it must refuse by itself.
    panel->deleteUnusedFiles();
    EXPECT_TRUE(exists("Music/Mine.wav"));
}

TEST_F(SXAudioFolderPanelTest, KnowsFilesByWhateverPathTheSongWasOpened) {
    writeMelody("Song.sar Audio/Bass.wav");
    std::filesystem::create_directory(folder / "Other");
    std::filesystem::create_directory_symlink(folder.path(), folder / "Link");
    // Both paths lead to the same "Song.sar", one over a detour and the other through a link to
    // the folder. The sound is imported by a third, plain path, and the panel must still see that
    // it lies in the song's folder.
    for (const char* path : {"Other/../Song.sar", "Link/Song.sar"}) {
        SCOPED_TRACE(path);
        document->closeWindows();
        application->openDocumentWithFilePath(pathOf(path));
        // Closing and opening gives a new document, so the fixture's reference has to be replaced.
        document = application->getCurrentDocument();
        ASSERT_TRUE(document);
        document->importSoundFile(pathOf("Song.sar Audio/Bass.wav"));
        show();
        EXPECT_THAT(names(inFolder()->getDisplayedObjects()), ElementsAre("Bass.wav"));
        EXPECT_THAT(names(elsewhere()->getDisplayedObjects()), ElementsAre("Lead.wav"));
        select(inFolder(), {0});
        EXPECT_FALSE(isButtonEnabled("Delete Unused Files"));
    }
}

TEST_F(SXAudioFolderPanelTest, BothHalvesOfAStereoSoundStayTogether) {
    std::vector<float> samples(4410, 0.5F);
    // Both channels may share one buffer, since the halves need not differ.
    float* channels[] = {samples.data(), samples.data()};
    ZKSoundFile* file = ZKSoundFile::soundFileForWriting(pathOf("Song.sar Audio/Wide.wav"), ZKSoundFileWAVE,
                                                         ZKAudioStereo, 44100, ZKAudioInt16, true);
    file->appendSamples(channels, 4410);
    file->close();
    show();
    // The stereo sound is stored as "Wide.L.wav" and "Wide.R.wav", but it is one row in the list.
    // Deleting that row must take both files.
    ASSERT_EQ(inFolder()->getDisplayedObjects()->getCount(), 1);
    select(inFolder(), {0});
    press("Delete Unused Files", {"OK"});
    EXPECT_TRUE(std::filesystem::is_empty(folder / "Song.sar Audio"));
    EXPECT_TRUE(isInTrash("Wide.L.wav") && isInTrash("Wide.R.wav"));
    EXPECT_FALSE(document->isDocumentEdited());
}

TEST_F(SXAudioFolderPanelTest, ShowsFilesAsLongAsTheyAreThereWhateverKeysArePressed) {
    writeMelody("Song.sar Audio/Take 1.wav");
    show();
    for (ZKDisplayGroup* files : {inFolder(), elsewhere()}) {
        ZKView* rootView = panel->getWindow()->getRootView();
        // A place in the first row of either list, in the panel's own coordinates. It depends on
        // the layout, and the check for one selected file below shows whether the click has hit.
        const ZKPoint row = rootView->convertPointToScreen({60, files == inFolder() ? 42.0F : 258.0F});
        desktop.click({static_cast<int>(row.x), static_cast<int>(row.y)});
        deliver();
        ASSERT_EQ(files->getSelectedObjects()->getCount(), 1);
        // A list might remove its selected row on these keys, while the file would still be in the
        // folder.
        for (const platform::Key key : {platform::Key::Delete, platform::Key::Backspace})
            desktop.pressKey(key);
        deliver();
        EXPECT_EQ(files->getDisplayedObjects()->getCount(), 1);
    }
}

TEST_F(SXAudioFolderPanelTest, MovesFilesOnlyWhenTheArrangementIsSavedWithThem) {
    // In the first round the user refuses to save, so "Lead.wav" is merely copied and the document
    // counts as edited. The second round moves "Bass.wav" and saves. "Lead.wav" is in the folder
    // by then, so row 0 is the new sound.
    for (const bool isSaved : {false, true}) {
        const std::string name = isSaved ? "Bass.wav" : "Lead.wav";
        if (isSaved)
            document->importSoundFile(writeMelody(name));
        show();
        select(elsewhere(), {0});
        EXPECT_TRUE(isButtonEnabled("Move to Audio Folder"));
        if (isSaved)
            EXPECT_THAT(press("Move to Audio Folder", {"OK", "Save"}),
                        ElementsAre(HasSubstr("want to move"), HasSubstr("save the arrangement now")));
        else
            EXPECT_THAT(press("Move to Audio Folder", {"OK", "Cancel", "OK"}),
                        ElementsAre(HasSubstr("want to move"), HasSubstr("save the arrangement now"),
                                    HasSubstr("So they were copied instead.")));
        EXPECT_EQ(exists(name), !isSaved);
        EXPECT_EQ(isInTrash(name), isSaved);
        EXPECT_EQ(document->isDocumentEdited(), !isSaved);
        // A song that was changed back by undo would look for sounds at paths they may have left.
        EXPECT_FALSE(document->getUndoManager()->canUndo());
        EXPECT_TRUE(exists("Song.sar Audio/" + name));
        EXPECT_THAT(names(elsewhere()->getDisplayedObjects()), IsEmpty());
    }
}

TEST_F(SXAudioFolderPanelTest, LeavesTheNewVersionThatSomebodyElseHasMadeOfAMovedSound) {
    writeMelody("New.wav");
    // Makes the new version 20,000 bytes shorter, so that its size tells the two apart.
    std::filesystem::resize_file(folder / "New.wav", std::filesystem::file_size(folder / "New.wav") - 20'000);
    show();
    // The replacement happens after the song has read the old sound. The file now at this path is
    // not the one that the song plays, so it must not go to the trash.
    std::filesystem::rename(folder / "New.wav", folder / "Lead.wav");
    select(elsewhere(), {0});
    EXPECT_THAT(press("Move to Audio Folder", {"OK", "Keep Notes", "Save", "OK"}),
                Contains(HasSubstr("So they were copied instead.")));
    EXPECT_TRUE(exists("Lead.wav"));
    // The copy is the longer one, so it was made from the sound that the song knows and not from
    // the file that replaced it.
    EXPECT_GT(std::filesystem::file_size(folder / "Song.sar Audio/Lead.wav"),
              std::filesystem::file_size(folder / "Lead.wav"));
}

TEST_F(SXAudioFolderPanelTest, LeavesTheAnalysisThatSomebodyElseHasSavedOfAMovedSound) {
    const std::filesystem::path analysis = folder / "Lead.wav.sxd";
    // Copying and renaming gives another file with the same bytes at the same path. A comparison
    // of the contents alone could not notice this.
    std::filesystem::copy_file(analysis, folder / "Other.sxd");
    std::filesystem::rename(folder / "Other.sxd", analysis);
    show();
    select(elsewhere(), {0});
    EXPECT_THAT(press("Move to Audio Folder", {"OK", "Save", "OK"}),
                Contains(HasSubstr("So they were copied instead.")));
    EXPECT_TRUE(exists("Lead.wav"));
    EXPECT_TRUE(exists("Lead.wav.sxd"));
}

// They would lie below the disk, once that is back.
TEST_F(SXAudioFolderPanelTest, CopiesNothingWhereTheDiskOfTheSongIsMissing) {
    document->save();
    // A saved song whose file and folder are both gone looks as if its disk had been taken out.
    std::filesystem::remove(folder / "Song.sar");
    std::filesystem::remove(folder / "Song.sar Audio");
    show();
    select(elsewhere(), {0});
    EXPECT_THAT(press("Copy to Audio Folder", {"OK", "OK"}), ElementsAre(_, HasSubstr("Its disk may be missing")));
    // Creating the folder again would put the sounds in a place that the returning disk hides.
    EXPECT_FALSE(exists("Song.sar Audio"));
}

TEST_F(SXAudioFolderPanelTest, PastesNotesWhoseSoundWasMovedSince) {
    SXMelody* lead = phrase->getTrackAtIndex(0)->getMelody();
    // The notes on the pasteboard come from the time when the sound still had its old path.
    lead->copyNotesToPasteboard(ZKList::createWithList(lead->getMelodyNotes()));
    show();
    select(elsewhere(), {0});
    press("Move to Audio Folder", {"OK", "Save"});
    ASSERT_FALSE(exists("Lead.wav"));
    SXMelody* copy = phrase->getTrackAtIndex(1)->getMelody();
    copy->pasteNotesFromPasteboard({});
    EXPECT_EQ(copy->getMelodyNotes()->getCount(), lead->getMelodyNotes()->getCount());
    // The pasted notes must find the sound that the song has already. A second source wave or a
    // question would mean that they looked for the old file.
    EXPECT_EQ(phrase->getSourceWaves()->getCount(), 1);
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

// With hundreds of them, reading it after each one would take longer than copying.
TEST_F(SXAudioFolderPanelTest, ReadsTheFolderOnceForAllFilesThatAreCopied) {
    document->importSoundFile(writeMelody("Bass.wav"));
    document->importSoundFile(writeMelody("Voice.wav"));
    show();
    select(elsewhere(), {0, 1, 2});
    std::set<int32_t> shownCounts;
    // Runs again and again between the steps of the copying and notes how many files the list
    // shows. It stops when "Voice.wav" exists. It refers to itself and to local variables, so it
    // must not outlive the test.
    const std::function<void()> watch = [&] {
        shownCounts.insert(inFolder()->getDisplayedObjects()->getCount());
        if (!exists("Song.sar Audio/Voice.wav"))
            desktop.later(watch);
    };
    desktop.later(watch);
    press("Copy to Audio Folder", {"OK", "Cancel"});
    // Either none or all three were shown. A count of 1 or 2 would mean that the folder was read
    // in between.
    EXPECT_THAT(shownCounts, IsSubsetOf({0, 3}));
    EXPECT_THAT(names(inFolder()->getDisplayedObjects()), ElementsAre("Bass.wav", "Lead.wav", "Voice.wav"));
    EXPECT_THAT(names(elsewhere()->getDisplayedObjects()), IsEmpty());
}

TEST_F(SXAudioFolderPanelTest, MovesTheSoundsThatWereCopiedWhenTheProgressIsCancelled) {
    document->importSoundFile(writeMelody("Bass.wav"));
    document->importSoundFile(writeMelody("Voice.wav"));
    show();
    select(elsewhere(), {0, 1, 2});
    // Waits until the first sound has arrived and then closes the progress window, as a user would
    // to cancel. The answer to the question about saving is queued there too, since that question
    // follows the cancellation.
    const std::function<void()> cancelLater = [&] {
        if (!exists("Song.sar Audio/Lead.wav"))
            return desktop.later(cancelLater);
        ZKWindow* progress = ZKProgressPanel::getSharedProgressPanel()->getWindow();
        desktop.pressCloseButton(*progress->getRootView()->getPlatformWindow());
        answer("Save");
    };
    desktop.later(cancelLater);
    EXPECT_THAT(press("Move to Audio Folder", {"OK"}),
                ElementsAre(HasSubstr("want to move"), HasSubstr("save the arrangement now")));
    EXPECT_TRUE(exists("Song.sar Audio/Lead.wav"));
    EXPECT_TRUE(isInTrash("Lead.wav"));
    // The last sound must not have been touched. "Bass.wav" is not checked, because it may have
    // been copied before the cancellation took effect.
    EXPECT_TRUE(exists("Voice.wav"));
    EXPECT_FALSE(exists("Song.sar Audio/Voice.wav"));
    EXPECT_FALSE(document->isDocumentEdited());
}

TEST_F(SXAudioFolderPanelTest, LeavesTheSoundsOfLibrariesWhereTheyAre) {
    const auto read = [&](const char* name) { return bytesOf(ZKData::createWithContentsOfFile(pathOf(name))); };
    // Builds a small library with one sound and its analysis, both taken from "Lead.wav", and
    // registers it like an installed one.
    SXSoundbank* soundbank = SXSoundbank::addSoundbankWithFilePath(
        writeLibrary(folder / "Cello.sbl", {{"/Info.plist", R"({ identifier = "org.cello"; title = "Solo Cello"; })"},
                                            {"/Legato/Soft.wav", read("Lead.wav")},
                                            {"/Legato/Soft.wav.sxd", read("Lead.wav.sxd")}}));
    ZKFileArchive* archive = SXSourceWavePool::getSharedPool()->findRelocatedArchive(soundbank->getIdentifier());
    document->importSoundFile(archive->getFilePathForPosixPath("/Legato/Soft.wav"_zk));
    show();
    ASSERT_THAT(names(elsewhere()->getDisplayedObjects()), ElementsAre("Lead.wav", "Soft.wav"));
    // For a sound in a library the panel shows the library's title and the folder within it, not a
    // path on disk.
    EXPECT_EQ(textOf(ZKCast<ZKString>(elsewhere()->getValueForKeyPathAtIndex("directory.posixPath"_zk, 1))),
              "Solo Cello: /Legato");

    // Without the folder the test can see whether a cancelled copy creates it needlessly.
    std::filesystem::remove(folder / "Song.sar Audio");
    // The library's sound comes first, so the question about it arises before anything has been
    // copied.
    select(elsewhere(), {1, 0});
    EXPECT_THAT(
        press("Copy to Audio Folder", {"OK", "Cancel"}),
        ElementsAre(HasSubstr("want to copy"), "Soft.wav is part of a sound library and cannot be moved or copied."));
    EXPECT_FALSE(exists("Song.sar Audio"));
    // "Continue" leaves out the library's sound and goes on with "Lead.wav". Refusing to save
    // afterwards does not take the copy back.
    EXPECT_THAT(press("Copy to Audio Folder", {"OK", "Continue", "Cancel"}),
                ElementsAre(_, _, HasSubstr("save the arrangement now")));
    EXPECT_TRUE(exists("Song.sar Audio/Lead.wav"));
    EXPECT_TRUE(exists("Lead.wav"));
}

} // namespace
