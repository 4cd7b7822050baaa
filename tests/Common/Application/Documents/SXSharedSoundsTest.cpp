/*
 * Saves, renames, deletes, copies and edits songs and their sounds on disk, then checks which
 * sound file and which analysis (.sxd) a song ends up with. Two open documents import the same
 * take, so what one does to the shared sound can reach the other. Tests compare up to three views:
 * the paths in the open document, the paths read back from its file, and the names or bytes in the
 * folder. Answers to the program's questions are given before the call that asks, and
 * takeQuestions() afterwards shows what was asked. The test names continue the fixture's name into
 * a sentence.
 */
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/SoundFiles/ZKKnownSoundFiles.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/Platform/Child.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Two songs without files, which play the same take.
class SXSharedSoundsTest : public Test, protected SampleStudio {
protected:
    // Both songs import the same path, not copies of it. The documents exist already, as members
    // are initialised before this body runs. EXPECT is used because gtest's ASSERT macros can't
    // return from a constructor.
    SXSharedSoundsTest() {
        const ZKRef<ZKFilePath> take = writeTake();
        for (const auto& song : songs) {
            EXPECT_TRUE(song->importSoundFile(take));
            // Ends the step of the import, so that a later undo() takes back what the test itself
            // did and leaves the take in the song.
            song->getUndoManager()->closeCurrentFrame();
        }
    }

    // The answer has to be in the chooser before saveAs() asks for a path. The name is relative to
    // the test's folder, so "Stick/Solo.sar" needs a folder "Stick" that exists.
    bool save(SXArrangementDocument* song, const std::string& name) {
        chooser.answer = {folder / name};
        return song->saveAs();
    }
    /// With a change, as otherwise there is nothing to save.
    static bool saveAgain(SXArrangementDocument* song) {
        song->getArrangement()->addNewTrack();
        // Makes the new track a step of its own, apart from what a test changes next.
        song->getUndoManager()->closeCurrentFrame();
        return song->save();
    }
    // Makes the paths relative to the test's folder, so that expectations read like "Gig.sar
    // Audio/Take.wav". The order of the list is kept, and ElementsAre checks it too.
    std::vector<std::string> getNames(ZKList* paths) const {
        std::vector<std::string> names;
        for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
            names.push_back(std::filesystem::relative(textOf(path), folder.path()));
        return names;
    }
    std::vector<std::string> getSounds(SXArrangementDocument* song) const {
        return getNames(song->getSoundFilePaths());
    }
    /// Of the song as its file has it.
    std::vector<std::string> readSounds(const std::string& name) const {
        // What is autoreleased while reading goes when this function ends. The names outlast it,
        // as they are plain strings.
        const ZKPoolScope pool;
        const ZKRef<SXArrangement> read = SXArrangement::createWithContentsOfFile(pathOf(name));
        // A song that can't be read gives an empty list, so a comparison with expected names fails
        // instead of crashing. Whoever takes an element by index has to check the size first.
        const std::vector<std::string> sounds = read ? getNames(read->getSoundFilePaths()) : std::vector<std::string>();
        if (read)
            read->releaseResources();
        // The arrangement has given back its resources by now, so reading a song here shouldn't
        // keep its sounds in use for the steps that follow.
        return sounds;
    }
    // Gives bare names, of subfolders too. The folder has to exist, as the iterator throws
    // otherwise.
    std::vector<std::string> findFiles(const std::string& name) const {
        std::vector<std::string> files;
        for (const auto& entry : std::filesystem::directory_iterator(folder / name))
            files.push_back(entry.path().filename());
        // A directory iterator has no defined order, but ElementsAre expects one.
        std::ranges::sort(files);
        return files;
    }
    /// Otherwise its disk can't be taken out.
    bool isAnyFileOpenIn(const std::string& name) const {
        // On Linux this folder has one symbolic link for each open descriptor of the process,
        // which points to the opened file.
        for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
            // A descriptor may be gone by the time its link is read. With an error code that gives
            // an empty path, which matches nothing, instead of an exception.
            std::error_code error;
            if (std::filesystem::read_symlink(entry, error).string().starts_with(folder / name))
                return true;
        }
        return false;
    }
    // Finds the first track whose melody has notes, so the empty tracks that saveAgain() adds are
    // passed over. Without such a track it returns null, and the helpers below don't check for
    // that: they need a song that still has its take.
    static ZKRef<SXTrack> getTrackWithTake(SXArrangementDocument* song) {
        for (SXTrack* track : ZKEach<SXTrack>(song->getArrangement()->getTracks()))
            if (track->getMelody() && track->getMelody()->getMelodyNotes()->getCount() > 0)
                return track;
        return nullptr;
    }
    static void copyTake(SXArrangementDocument* song) {
        SXMelody* melody = getTrackWithTake(song)->getMelody();
        melody->copyNotesToPasteboard(ZKList::createWithList(melody->getMelodyNotes()));
    }
    // Removes the whole track as one closed step. The sound stays within reach of undo() until the
    // steps are forgotten, so the song hasn't quite let go of it.
    static void removeTake(SXArrangementDocument* song) {
        song->getArrangement()->removeTrack(getTrackWithTake(song));
        song->getUndoManager()->closeCurrentFrame();
    }
    static SXMelodyNote* getFirstNote(SXArrangementDocument* song) {
        return getTrackWithTake(song)->getMelody()->getFirstNote();
    }
    /// By an octave, in the analysis that all who play the take share.
    static void transposeAnalysis(SXArrangementDocument* song) {
        SXMelodyNote* note = getFirstNote(song);
        // In cents: 1200 are twelve semitones of 100 each.
        note->_setPitchDetectCorrection(1200);
        // Goes through the source wave and not just the note, which is why the other song and the
        // definition window get to see the new pitch as well.
        note->getSourceWave()->redetectNotePitches(ZKList::createWithObjects(note), false, false, true);
        song->getUndoManager()->closeCurrentFrame();
    }
    // Also writes the analysis to its file, next to the sound that is being played. The song
    // itself isn't saved, so a copy beside it keeps the former analysis until a test saves.
    static void correct(SXArrangementDocument* song) {
        transposeAnalysis(song);
        SXSourceWavePool::getSharedPool()->writeEditedSXDFile(getFirstNote(song)->getSourceWave());
    }
    /// In a window of its own.
    ZKRef<SXDefArrangementDocument> correctDefinition(SXArrangementDocument* song) {
        application->openDefinitionEditorForNote(getFirstNote(song));
        // The editor opens as a document of its own, which is found again by the sound it shows.
        // The correction made there stays unsaved until the caller saves or closes the returned
        // document.
        ZKRef<SXDefArrangementDocument> definition =
            SXDefArrangementDocument::findForSourceWave(getFirstNote(song)->getSourceWave());
        transposeAnalysis(definition);
        return definition;
    }
    // A failed ASSERT ends this helper but not the test that called it.
    void saveBoth() {
        ASSERT_TRUE(save(songs[0], "Gig.sar"));
        ASSERT_TRUE(save(songs[1], "Solo.sar"));
    }
    /// One that both songs have played from where it was, or only the file of its last side.
    void deleteLoopAndSaveFirst(const std::vector<const char*>& names = {"Shared/Loop.wav"}) {
        // Both songs exchange the take for the first of the names, and the file of the last name
        // is deleted after both were saved. With a single name these are the same file; with a
        // left and a right one, the left is imported and the right is deleted.
        std::filesystem::create_directory(folder / "Shared");
        for (const char* name : names)
            writeMelody(name);
        for (const auto& song : songs) {
            // Without this, getFirstNote() would still find the take from the constructor, not the
            // loop.
            removeTake(song);
            ASSERT_TRUE(song->importSoundFile(pathOf(names.front())));
        }
        saveBoth();
        std::filesystem::remove(folder / names.back());
        // The second song is left unsaved on purpose: the tests look at whether it now asks to be
        // saved.
        ASSERT_TRUE(saveAgain(songs[0]));
    }
    // Afterwards no other window plays the take or the loop, which matters where a test expects a
    // sound to be used by one song alone.
    void closeAllButFirst() {
        songs[1]->closeWindows();
        document->closeWindows();
    }
    static float getAnalysedPitch(SXArrangementDocument* song) {
        SXMelodyNote* note = getFirstNote(song);
        SXSourceWave* sound = note->getSourceWave();
        // Reads the table in the middle of the note, away from its edges: for a note from 1 to 2
        // that is the frame at 1.5.
        const double middle = (note->getStartInSourceWave() + note->getEndInSourceWave()) / 2;
        return (*sound->getPitchTable())[static_cast<size_t>(sound->getFrameForTime(middle))];
    }
    ZKRef<SXArrangementDocument> pasteIntoNewSong() {
        const ZKRef<SXArrangementDocument> song = openNewDocument();
        // Needs notes on the pasteboard, from copyTake(). These stay there, so several new songs
        // can be filled from one copy.
        song->getArrangement()->getTrackAtIndex(0)->getMelody()->pasteNotesFromPasteboard({});
        song->getUndoManager()->closeCurrentFrame();
        return song;
    }

    // By convention of saveBoth(), the first becomes Gig.sar and the second Solo.sar. Tests that
    // use an index for both rely on this order.
    const ZKRef<SXArrangementDocument> songs[2] = {openNewDocument(), openNewDocument()};
};

// Repeated saving must neither pile up numbered copies nor make the other song count as changed.
TEST_F(SXSharedSoundsTest, LieBesideEachSongHoweverOftenTheyAreSaved) {
    const std::string names[] = {"Gig.sar", "Solo.sar"};
    saveBoth();
    for (int32_t round = 0; round < 3; ++round)
        for (const int32_t index : {1, 0}) {
            // Saves the second song first and then the first, so each gets its turn after the
            // other has just dealt with the shared sound.
            ASSERT_TRUE(saveAgain(songs[index]));
            EXPECT_FALSE(songs[1 - index]->isDocumentEdited());
        }
    // The song is saved once without the take and then gets it back by undo. It has to take up the
    // copy that lies there already; a second one would show up in findFiles().
    removeTake(songs[0]);
    ASSERT_TRUE(songs[0]->save());
    songs[0]->undo();
    ASSERT_TRUE(songs[0]->save());
    for (const int32_t index : {0, 1}) {
        const std::string take = names[index] + " Audio/Take.wav";
        EXPECT_THAT(getSounds(songs[index]), ElementsAre(take));
        EXPECT_THAT(readSounds(names[index]), ElementsAre(take));
        EXPECT_THAT(findFiles(names[index] + " Audio"), ElementsAre("Take.wav", "Take.wav.sxd"));
    }
}

// The second save makes a copy for the new name, while the file of the former name keeps referring
// to the former copy.
TEST_F(SXSharedSoundsTest, GoAlongWhenASongIsSavedElsewhere) {
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    ASSERT_TRUE(save(songs[0], "Encore.sar"));
    EXPECT_THAT(getSounds(songs[0]), ElementsAre("Encore.sar Audio/Take.wav"));
    EXPECT_THAT(readSounds("Encore.sar"), ElementsAre("Encore.sar Audio/Take.wav"));
    EXPECT_THAT(readSounds("Gig.sar"), ElementsAre("Gig.sar Audio/Take.wav"));
}

// Undo brings it back into the first song, and the pasteboard may bring it into others.
TEST_F(SXSharedSoundsTest, LieBesideTheSongFromWhichTheyWereCut) {
    songs[1]->closeWindows();
    copyTake(songs[0]);
    removeTake(songs[0]);
    // At this point the first song has no note of the take any more: the new songs get it from the
    // pasteboard alone, and the first one later by undo.
    const ZKRef<SXArrangementDocument> others[] = {pasteIntoNewSong(), pasteIntoNewSong()};
    ASSERT_TRUE(save(others[0], "Solo.sar"));
    songs[0]->undo();
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    ASSERT_TRUE(save(others[1], "Encore.sar"));
    // Pasted after three songs were saved with copies of their own, and still expected to get its
    // own copy. The temporary reference keeps the song alive until the statement ends, and so
    // through the save.
    ASSERT_TRUE(save(pasteIntoNewSong(), "Last.sar"));
    for (const std::string name : {"Solo.sar", "Gig.sar", "Encore.sar", "Last.sar"})
        EXPECT_THAT(readSounds(name), ElementsAre(name + " Audio/Take.wav"));
}

TEST_F(SXSharedSoundsTest, LieBesideEachSongWhenTheirFileIsGone) {
    // Nothing has been saved yet, so no copy lies beside a song when the path disappears. Both
    // songs still have to come out with a complete one.
    std::filesystem::remove(folder / "Recordings/Take.wav");
    for (const std::string name : {"Gig.sar", "Solo.sar"}) {
        // The comparison serves as the index: false is 0 for Gig.sar, true is 1 for Solo.sar.
        ASSERT_TRUE(save(songs[name == "Solo.sar"], name));
        EXPECT_THAT(readSounds(name), ElementsAre(name + " Audio/Take.wav"));
    }
    closeAllButFirst();
    // The notes on the pasteboard refer to the sound as well. Even so, the first song has to play
    // it from its own folder after the next save.
    copyTake(songs[0]);
    ASSERT_TRUE(saveAgain(songs[0]));
    EXPECT_THAT(getNames(songs[0]->getArrangement()->getSoundFilePaths()), ElementsAre("Gig.sar Audio/Take.wav"))
        << "it can be corrected there";
}

TEST_F(SXSharedSoundsTest, LieBesideEachSongOnceSomebodyHasDeletedThem) {
    deleteLoopAndSaveFirst();
    EXPECT_TRUE(songs[1]->isDocumentEdited()) << "or it would be closed without the sound";
    // Uses save() without a change of its own, as the missing sound must be reason enough.
    ASSERT_TRUE(songs[1]->save());
    for (const std::string name : {"Gig.sar", "Solo.sar"})
        EXPECT_THAT(readSounds(name), ElementsAre(name + " Audio/Loop.wav"));
}

// A new take is worked over in another program before the song has a file.
TEST_F(SXSharedSoundsTest, GoAlongAsAWaveEditorHasLeftThem) {
    // The take is now played by one song, and a change of its file concerns no other.
    closeAllButFirst();
    writeMelody("New.wav", ZKSoundFileWAVE, {{0, 0.5, 50}, {0.5, 1, 53}, {1, 1.5, 55}, {1.5, 2, 53}});
    const std::string edited = folder.read("New.wav");
    // Equal sizes make sure that the change can't be noticed by the size of the file.
    ASSERT_EQ(edited.size(), folder.read("Recordings/Take.wav").size());
    // Puts another file in place of the old one instead of writing into it, so a handle that is
    // still open would go on reading the former sound.
    std::filesystem::rename(folder / "New.wav", folder / "Recordings/Take.wav");
    answer("Keep Notes");
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Take.wav has changed since its notes were detected")));
    // Compared to a bool, so that a failure doesn't print the bytes of both files.
    EXPECT_TRUE(folder.read("Gig.sar Audio/Take.wav") == edited);
}

TEST_F(SXSharedSoundsTest, AreReasonEnoughToSaveASongOnceTheirFileIsGone) {
    std::filesystem::create_directory(folder / "Shared");
    removeTake(songs[0]);
    ASSERT_TRUE(songs[0]->importSoundFile(writeMelody("Shared/Loop.wav")));
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    const std::string loop = folder.read("Shared/Loop.wav");
    const auto deleteIt = [&] { std::filesystem::remove(folder / "Shared/Loop.wav"); };
    const auto replaceIt = [&] { // as most editors write files, and the user keeps the notes
        writeMelody("New.wav", ZKSoundFileWAVE, {{0, 1.2, 50}});
        std::filesystem::rename(folder / "New.wav", folder / "Gig.sar Audio/Loop.wav");
        getFirstNote(songs[0])->getSourceWave()->takeOtherSoundFile();
    };
    // Both lambdas are wrapped because a list needs elements of one type. Their order matters: the
    // copy that the second one replaces is expected beside the song after the save in the first
    // round.
    for (const std::function<void()>& lose : {std::function<void()>(deleteIt), std::function<void()>(replaceIt)}) {
        EXPECT_FALSE(songs[0]->isDocumentEdited());
        lose();
        platform::sleepFor(platform::Milliseconds(1100)); // until it looks at them again
        EXPECT_TRUE(songs[0]->isDocumentEdited());
        ASSERT_TRUE(songs[0]->save());
        // Stops before the next line would index an empty list.
        ASSERT_EQ(readSounds("Gig.sar").size(), 1);
        // What is saved must be the loop as it was imported, even after another sound was put at
        // its path.
        EXPECT_TRUE(folder.read(readSounds("Gig.sar")[0]) == loop);
    }
    EXPECT_FALSE(songs[0]->isDocumentEdited());
}

// The song shows only the name of the left one.
TEST_F(SXSharedSoundsTest, LieBesideEachSongOnceSomebodyHasDeletedTheirRightFile) {
    // Imports the left file and deletes the right one, so the path that the song shows still
    // exists.
    deleteLoopAndSaveFirst({"Shared/Loop-L.wav", "Shared/Loop-R.wav"});
    EXPECT_TRUE(songs[1]->isDocumentEdited()) << "or it would be closed without the sound";
}

TEST_F(SXSharedSoundsTest, LieBesideTheOtherSongOnceAlsoWhereItsUserHasCopiedThem) {
    deleteLoopAndSaveFirst();
    songs[0]->closeWindows();
    document->closeWindows();
    std::filesystem::create_directory(folder / "Solo.sar Audio");
    // Puts the sound where the next save would put it. The save has to use these files; otherwise
    // a numbered copy would appear next to them.
    ASSERT_TRUE(songs[1]->copySoundToFolder(getFirstNote(songs[1])->getSourceWave(), pathOf("Solo.sar Audio")));
    ASSERT_TRUE(songs[1]->save());
    EXPECT_THAT(findFiles("Solo.sar Audio"), ElementsAre("Loop.wav", "Loop.wav.sxd"));
}

TEST_F(SXSharedSoundsTest, KeepNoDiskBusyOfASongThatIsClosed) {
    std::filesystem::create_directory(folder / "Stick");
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    ASSERT_TRUE(save(songs[1], "Stick/Solo.sar"));
    songs[1]->closeWindows();
    // Lets go of what closing the song has left to the pool, and of the files such objects may
    // hold open. Without it the check below could still find one.
    ZKAutoreleasePool::getCurrentPool()->drain();
    EXPECT_FALSE(isAnyFileOpenIn("Stick"));
    // If the shared sound has to be played from elsewhere now, that alone must not count as a
    // change of the song that stays open.
    EXPECT_FALSE(songs[0]->isDocumentEdited());

    // The last one that plays it goes on from beside its own file.
    ASSERT_TRUE(saveAgain(songs[0]));
    EXPECT_THAT(getNames(songs[0]->getArrangement()->getSoundFilePaths()), ElementsAre("Gig.sar Audio/Take.wav"));
}

// Each song has the correction with which it was saved.
TEST_F(SXSharedSoundsTest, AreCorrectedBesideEachSongWhenItIsSaved) {
    saveBoth();
    const std::string former = folder.read("Solo.sar Audio/Take.wav.sxd");
    // Both copies start out equal, so a difference further down comes from the correction.
    ASSERT_TRUE(folder.read("Gig.sar Audio/Take.wav.sxd") == former);
    correct(songs[0]);
    ASSERT_TRUE(saveAgain(songs[0]));
    EXPECT_TRUE(folder.read("Gig.sar Audio/Take.wav.sxd") == folder.read("Recordings/Take.wav.sxd"));
    // The second song hasn't been saved since, so its copy must still have the former analysis
    // although both songs share the corrected one in memory.
    EXPECT_TRUE(folder.read("Solo.sar Audio/Take.wav.sxd") == former);
    EXPECT_THAT(findFiles("Gig.sar Audio"), ElementsAre("Take.wav", "Take.wav.sxd"));

    // Stands for somebody else's work in the second song's folder. The next save must not write
    // over it, and moves on to a numbered name for the sound: Take.1.wav.
    folder.write("Solo.sar Audio/Take.wav.sxd", "of a colleague");
    ASSERT_TRUE(saveAgain(songs[1]));
    EXPECT_EQ(folder.read("Solo.sar Audio/Take.wav.sxd"), "of a colleague");
    EXPECT_THAT(readSounds("Solo.sar"), ElementsAre("Solo.sar Audio/Take.1.wav"));
}

TEST_F(SXSharedSoundsTest, AreTakenAlongOnceTheyCanBeCopied) {
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    const std::string take = folder.read("Recordings/Take.wav");
    // Empties the file itself instead of removing it, so a handle that is already open finds no
    // sound there either.
    std::filesystem::resize_file(folder / "Recordings/Take.wav", 0);
    answer("OK");
    // The song is saved even though its sound can't be copied; the user is told about the sound
    // separately.
    ASSERT_TRUE(save(songs[1], "Solo.sar"));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("'Take.wav' could not be copied")));
    folder.write("Recordings/Take.wav", take);
    // No new change is needed: a sound that still has to be copied is enough for save() to write
    // the song again.
    ASSERT_TRUE(songs[1]->save());
    EXPECT_THAT(readSounds("Solo.sar"), ElementsAre("Solo.sar Audio/Take.wav"));
}

// As the program writes it when it ends by itself. What is left in the folder for takes may be tidied away.
TEST_F(SXSharedSoundsTest, AreFoundByTheCopyOfUnsavedChanges) {
    saveBoth();
    const float formerPitch = getAnalysedPitch(songs[0]);
    correct(songs[0]);
    const float pitch = getAnalysedPitch(songs[0]);
    // The shift is 1200 cents, and 100 are left as leeway. Without this check the comparison at
    // the end would prove nothing, as both pitches might be the same.
    ASSERT_GT(pitch, formerPitch + 1100);
    const ZKRef<ZKFilePath> copy = songs[0]->keepCopy();
    ASSERT_TRUE(copy);
    for (const auto& song : songs)
        song->closeWindows();
    // From here on the sound can't be read from its first place, so the reopened song has to find
    // it beside Gig.sar.
    std::filesystem::remove_all(folder / "Recordings");

    const ZKRef<SXArrangementDocument> reopened = openNewDocument();
    ASSERT_TRUE(reopened->readFromFile(copy));
    EXPECT_THAT(takeQuestions(), IsEmpty());
    EXPECT_THAT(getSounds(reopened), ElementsAre("Gig.sar Audio/Take.wav"));
    // The song wasn't saved after the correction, so the pitch shows that the kept copy leads to
    // the corrected analysis.
    EXPECT_EQ(getAnalysedPitch(reopened), pitch);
}

TEST_F(SXSharedSoundsTest, AreCorrectedForASongThatIsSavedAlready) {
    saveBoth();
    const ZKRef<SXDefArrangementDocument> definition = correctDefinition(songs[0]);
    // While the correction is merely open in its own window, the song has nothing new to save.
    // Saving the definition changes that.
    EXPECT_FALSE(songs[0]->isDocumentEdited());
    ASSERT_TRUE(definition->save());
    ASSERT_TRUE(songs[0]->isDocumentEdited()) << "or it would be closed without the correction";
    ASSERT_TRUE(songs[0]->save());
    EXPECT_FALSE(songs[0]->isDocumentEdited());
    EXPECT_TRUE(folder.read("Gig.sar Audio/Take.wav.sxd") == folder.read("Recordings/Take.wav.sxd"));
}

TEST_F(SXSharedSoundsTest, AreSavedWithoutCorrectionsThatTheUserRefuses) {
    // Read before the correction, as the state that both copies must have in the end.
    const std::string analysis = folder.read("Recordings/Take.wav.sxd");
    const ZKRef<SXDefArrangementDocument> definition = correctDefinition(songs[0]);
    // Saved while the correction is pending in the definition window. Whatever the songs have
    // written by then, refusing it must leave the former analysis beside both of them.
    saveBoth();
    answer("Don't save");
    definition->closeWindows();
    for (const char* name : {"Gig.sar Audio/Take.wav.sxd", "Solo.sar Audio/Take.wav.sxd"})
        EXPECT_TRUE(folder.read(name) == analysis) << name;
}

TEST_F(SXSharedSoundsTest, AreCorrectedBesideTheOnlySongWhileItsDefinitionIsOpen) {
    removeTake(songs[1]);
    // The removed track would still hold the sound as an undo step. Forgetting the steps and
    // draining the pool leaves the first song as the only one of the two with the take.
    songs[1]->forgetSteps();
    ZKAutoreleasePool::getCurrentPool()->drain();
    const ZKRef<SXDefArrangementDocument> definition = correctDefinition(songs[0]);
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    songs[0]->closeWindows();
    const std::string former = folder.read("Gig.sar Audio/Take.wav.sxd");
    // The song is closed by now, so it can't write the analysis itself: saving the definition has
    // to reach the copy beside it.
    ASSERT_TRUE(definition->save());
    EXPECT_FALSE(folder.read("Gig.sar Audio/Take.wav.sxd") == former);
    EXPECT_FALSE(definition->isDocumentEdited());
}

// By another program, and then the user has wanted the notes of the new one.
TEST_F(SXSharedSoundsTest, AreCopiedAnewOnceTheyAreOthers) {
    saveBoth();
    writeMelody("New.wav", ZKSoundFileWAVE, {{0, 0.5, 50}, {0.5, 1, 54}, {1, 1.5, 57}, {1.5, 2, 62}});
    std::filesystem::rename(folder / "New.wav", folder / "Recordings/Take.wav");
    answer("Redetect Sound File");
    // Opening the path makes the program look at the file again and ask. The result of that
    // question then applies to the sound that the songs play.
    ASSERT_TRUE(SXSourceWavePool::getSharedPool()->openSourceWave(nullptr, nullptr, pathOf("Recordings/Take.wav")));
    ASSERT_THAT(takeQuestions(), SizeIs(1));
    ASSERT_TRUE(saveAgain(songs[0]));
    // The copy named Take.wav has the former sound and is left alone, so the new one gets a
    // number.
    ASSERT_THAT(readSounds("Gig.sar"), ElementsAre("Gig.sar Audio/Take.1.wav"));
    EXPECT_TRUE(folder.read("Gig.sar Audio/Take.1.wav") == folder.read("Recordings/Take.wav"));
}

TEST_F(SXSharedSoundsTest, AreDetectedAnewForAnotherSongWithoutAStepOfThose) {
    for (const bool isInFront : {false, true}) {
        SCOPED_TRACE(isInFront);
        // Holding a reference keeps the step alive, so the comparison of addresses below can't be
        // fooled by a new step at the same address.
        const ZKRef<ZKUndoStackFrame> lastStep = songs[0]->getUndoManager()->getLastUndoFrame();
        application->setCurrentController((isInFront ? songs[0] : document)->getArrangementController());
        // The second note ends at 1 in the first round and at 0.8 in the second. With the same
        // notes twice, the second round would have no change to ask about.
        writeMelody("Recordings/Take.wav", ZKSoundFileWAVE, {{0, 0.5, 50}, {0.5, isInFront ? 0.8 : 1, 54}});
        answer("Redetect Sound File");
        SXSourceWavePool::getSharedPool()->openSourceWave(nullptr, nullptr, pathOf("Recordings/Take.wav"));
        ASSERT_THAT(takeQuestions(), SizeIs(1));
        // Turns anything that was recorded but not yet closed into a step, so that it would show
        // up in the next line.
        songs[0]->getUndoManager()->closeCurrentFrame();
        EXPECT_EQ(songs[0]->getUndoManager()->getLastUndoFrame(), lastStep);
    }
}

TEST_F(SXSharedSoundsTest, AreCopiedAnewWhereTheirCopyIsGone) {
    saveBoth();
    std::filesystem::remove(folder / "Gig.sar Audio/Take.wav");
    EXPECT_TRUE(ZKKnownSoundFiles::contains(pathOf("Gig.sar Audio/Take.wav"))) << "no new take gets its name";
    {
        // The limit holds until the end of this block; the save after it has room again.
        const FullDisk full(100'000);
        answer("OK");
        ASSERT_TRUE(saveAgain(songs[0]));
        EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("'Take.wav' could not be copied")));
        // The original still exists, so the song refers to it instead of to the copy that couldn't
        // be made.
        EXPECT_THAT(readSounds("Gig.sar"), ElementsAre("Recordings/Take.wav"));
    }
    ASSERT_TRUE(songs[0]->save());
    EXPECT_THAT(readSounds("Gig.sar"), ElementsAre("Gig.sar Audio/Take.wav"));
}

TEST_F(SXSharedSoundsTest, KeepCorrectionsForWhichTheDiskWasFull) {
    saveBoth();
    correct(songs[0]);
    closeAllButFirst();
    {
        // Leaves one byte less than the present analysis takes, so an analysis of that size can't
        // be written in full.
        const FullDisk full(folder.read("Gig.sar Audio/Take.wav.sxd").size() - 1);
        answer("OK");
        // For a question that comes after the first one has been answered.
        desktop.later([this] { answer("OK"); });
        // The result doesn't matter here. What counts is that the next save, without any further
        // change, still brings the correction along.
        songs[0]->save();
    }
    ASSERT_TRUE(songs[0]->save());
    EXPECT_TRUE(folder.read("Gig.sar Audio/Take.wav.sxd") == folder.read("Recordings/Take.wav.sxd"));
}

TEST_F(SXSharedSoundsTest, ArePlayedAsAWaveEditorHasLeftThemBesideTheSong) {
    struct Case {
        SXArrangementDocument* song;
        std::string name;
        // Passed on to writeMelody(). With 0 reopening asks one question, with 3 it asks two, and
        // the answers are given in that order.
        double duration;
        std::vector<const char*> answers;
    };
    saveBoth();
    for (const Case& edited :
         {Case{songs[0], "Gig.sar", 0, {"Keep Notes"}},
          {songs[1], "Solo.sar", 3, {"Redetect Sound File", "Keep Notes"}}}) { // which plays it alone by then
        SCOPED_TRACE(edited.name);
        const std::string copy = edited.name + " Audio/Take.wav";
        writeMelody(copy, ZKSoundFileWAVE, {{0, 0.5, 62}, {0.5, 1, 65}, {1, 2, 69}}, edited.duration);
        // The save has to leave the edited file as the song's sound: neither replace it by the
        // former one nor put a numbered copy beside it.
        ASSERT_TRUE(saveAgain(edited.song));
        EXPECT_THAT(getSounds(edited.song), ElementsAre(copy));
        EXPECT_THAT(findFiles(edited.name + " Audio"), ElementsAre("Take.wav", "Take.wav.sxd"));
        // Closed before it is opened again, so that the new document has to deal with the file as
        // it is now.
        edited.song->closeWindows();
        const ZKRef<SXArrangementDocument> reopened = openNewDocument();
        for (const char* button : edited.answers)
            answer(button);
        ASSERT_TRUE(reopened->readFromFile(pathOf(edited.name)));
        EXPECT_THAT(takeQuestions(), SizeIs(edited.answers.size()));
        EXPECT_THAT(getSounds(reopened), ElementsAre(copy));
    }
}

// By a full disk, say, while a wave editor wrote it.
TEST_F(SXSharedSoundsTest, AreCopiedAnewWhereTheirCopyIsDamaged) {
    saveBoth();
    std::string copy = "Gig.sar Audio/Take.wav";
    // A plain WAVE header takes 44 bytes, so 20 cut it off in the middle, and 0 leave nothing at
    // all.
    for (const size_t size : {size_t{20}, size_t{0}}) {
        SCOPED_TRACE(size);
        std::filesystem::resize_file(folder / copy, size);
        ASSERT_TRUE(saveAgain(songs[0]));
        ASSERT_THAT(getSounds(songs[0]), Not(ElementsAre(copy)));
        // The second round damages the copy that was just made, so that one has to be replaced
        // under yet another name.
        copy = getSounds(songs[0]).front();
        EXPECT_THAT(copy, StartsWith("Gig.sar Audio/"));
        EXPECT_TRUE(folder.read(copy) == folder.read("Recordings/Take.wav"));
    }
}

TEST_F(SXSharedSoundsTest, LeaveNoCopyWithoutItsAnalysis) {
    // A folder takes the name of the analysis, so no file can be written there, while the sound
    // itself could be copied.
    std::filesystem::create_directories(folder / "Gig.sar Audio/Take.wav.sxd");
    answer("OK");
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    // The copied sound has to be removed again when its analysis fails; what remains is the folder
    // made above.
    EXPECT_THAT(findFiles("Gig.sar Audio"), ElementsAre("Take.wav.sxd"));
    EXPECT_THAT(readSounds("Gig.sar"), ElementsAre("Recordings/Take.wav"));
}

TEST_F(SXSharedSoundsTest, StayWholeWhereTheyAreTwoFiles) {
    const ZKRef<ZKSoundFile> mono = ZKSoundFile::soundFileWithPath(pathOf("Recordings/Take.wav"));
    const int32_t count = mono->getSampleCount();
    std::vector<float> samples(static_cast<size_t>(count));
    mono->getSamplesOfChannelForRange(samples.data(), 0, 0, count);
    // Both sides get the same samples, as the test is about files and not about how they sound.
    float* channels[] = {samples.data(), samples.data()};
    ZKSoundFile* wide = ZKSoundFile::soundFileForWriting(pathOf("Recordings/Wide.wav"), ZKSoundFileWAVE, ZKAudioStereo,
                                                         44100, ZKAudioInt16, true);
    wide->appendSamples(channels, count);
    // Finishes the files before they are imported. Wide.wav was asked for, but what lies there is
    // Wide.L.wav and Wide.R.wav.
    wide->close();
    for (const auto& song : songs) {
        removeTake(song);
        ASSERT_TRUE(song->importSoundFile(pathOf("Recordings/Wide.L.wav")));
    }
    saveBoth();
    correct(songs[0]);
    for (const auto& song : songs)
        ASSERT_TRUE(saveAgain(song));
    // The pair has one analysis, which goes by the name of the left file.
    for (const std::string name : {"Gig.sar Audio", "Solo.sar Audio"})
        EXPECT_THAT(findFiles(name), ElementsAre("Wide.L.wav", "Wide.L.wav.sxd", "Wide.R.wav"));

    // With one side missing, both are copied anew under the same number. It stands before the
    // side, as in Wide.1.L.wav and Wide.1.R.wav, so the two still belong together by name.
    std::filesystem::remove(folder / "Gig.sar Audio/Wide.R.wav");
    ASSERT_TRUE(saveAgain(songs[0]));
    EXPECT_THAT(readSounds("Gig.sar"), ElementsAre("Gig.sar Audio/Wide.1.L.wav"));
    EXPECT_THAT(findFiles("Gig.sar Audio"), Contains("Wide.1.R.wav"));
}

// Somebody has tidied up, and the colleague's program knows nothing of the take.
TEST_F(SXSharedSoundsTest, AreNotTakenForThoseOfAColleagueThatHaveTheirNamesNow) {
    const std::string take = folder.read("Recordings/Take.wav");
    // The import also leaves an analysis, His.wav.sxd, which the loop below copies together with
    // the sound.
    ASSERT_TRUE(songs[1]->importSoundFile(writeMelody("His.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 3, 53}})));
    closeAllButFirst();
    // The other sound is put at the place, and the take is expected at the copy. Each copy is the
    // place of the next round, so the names grow from Take.wav to Take.1.wav and Take.1.1.wav.
    struct Case {
        std::string place;
        std::string copy;
        bool isHisOpened = false;
    };
    for (const auto& [place, copy, isHisOpened] : {Case{"Recordings/Take.wav", "Gig.sar Audio/Take.wav"},
                                                   {"Gig.sar Audio/Take.wav", "Gig.sar Audio/Take.1.wav"},
                                                   {"Gig.sar Audio/Take.1.wav", "Gig.sar Audio/Take.1.1.wav", true}}) {
        SCOPED_TRACE(place);
        for (const std::string end : {"", ".sxd"}) {
            // Removed first, as copy() fails if the target exists. It also leaves the former file
            // intact for a handle that is still open.
            std::filesystem::remove(folder / (place + end));
            std::filesystem::copy(folder / ("His.wav" + end), folder / (place + end));
        }
        if (isHisOpened) {
            answer("Keep Notes");
            ASSERT_TRUE(SXSourceWavePool::getSharedPool()->openSourceWave(nullptr, nullptr, pathOf(place)));
        }
        // Writing the correction is the risky moment: the path of the sound now belongs to
        // somebody else's files, and the loop below checks that neither of them was touched.
        correct(songs[0]);
        // In the first round the song has no file yet and needs a name; later rounds save it in
        // place.
        ASSERT_TRUE(songs[0]->getFilePath() ? saveAgain(songs[0]) : save(songs[0], "Gig.sar"));
        EXPECT_THAT(readSounds("Gig.sar"), ElementsAre(copy));
        EXPECT_TRUE(folder.read(copy) == take);
        for (const std::string end : {"", ".sxd"})
            EXPECT_TRUE(folder.read(place + end) == folder.read("His.wav" + end)) << end;
    }
}

// And what lies at the old place later is something else.
TEST_F(SXSharedSoundsTest, AreReferredToInAFolderThatWasRenamed) {
    std::filesystem::create_directories(folder / "Autumn/Idea.sar Audio");
    // Copies the files in the folder, thus the sound with its analysis.
    std::filesystem::copy(folder / "Recordings", folder / "Autumn/Idea.sar Audio");
    removeTake(songs[0]);
    ASSERT_TRUE(songs[0]->importSoundFile(pathOf("Autumn/Idea.sar Audio/Take.wav")));
    ASSERT_TRUE(save(songs[0], "Autumn/Gig.sar"));
    std::filesystem::rename(folder / "Autumn", folder / "Winter");
    ASSERT_TRUE(save(songs[0], "Winter/Encore.sar"));
    // The sound lies in the folder of another song, and is referred to there instead of being
    // copied. The path must follow the renaming, though the open song learned it under "Autumn".
    EXPECT_THAT(readSounds("Winter/Encore.sar"), ElementsAre("Winter/Idea.sar Audio/Take.wav"));

    std::filesystem::rename(folder / "Winter", folder / "Spring");
    std::filesystem::create_directories(folder / "Winter/Idea.sar Audio");
    std::string otherTake = folder.read("Spring/Idea.sar Audio/Take.wav");
    // Reversing just the second half keeps the size and the header, so the file is still a
    // readable sound of the same length with other contents.
    std::reverse(otherTake.begin() + static_cast<std::ptrdiff_t>(otherTake.size() / 2), otherTake.end());
    folder.write("Winter/Idea.sar Audio/Take.wav", otherTake);
    ASSERT_TRUE(save(songs[0], "Spring/Finale.sar"));
    EXPECT_THAT(readSounds("Spring/Finale.sar"), ElementsAre("Spring/Idea.sar Audio/Take.wav"));
}

// In the file manager, under a name of its own. The former name may be given to another song, with takes of its own.
TEST_F(SXSharedSoundsTest, ArePlayedFromTheFolderThatGotItsNameWithTheSong) {
    struct Case {
        const char* song;
        std::string take;
        bool isHisTakeThere = false; ///< in the folder of the former name
        bool hasOtherTake = false;   ///< in its own, of the same name, as one that was recorded and not saved
    };
    std::filesystem::create_directory(folder / "Stick");
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    for (const auto& song : songs)
        song->closeWindows();
    writeMelody("His.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 3, 53}});
    // The last row has to stay last: it moves His.wav away and replaces the take in Gig.sar Audio,
    // which the earlier rows still need.
    for (const auto& [song, take, isHisTakeThere, hasOtherTake] : {Case{"Alone.sar", "Gig.sar Audio/Take.wav"},
                                                                   {"Try.sar", "Gig.sar Audio/Take.wav", false, true},
                                                                   {"Copy.sar", "Copy.sar Audio/Take.wav"},
                                                                   {"Stick/Home.sar", "Stick/Home.sar Audio/Take.wav"},
                                                                   {"Monday.sar", "Monday.sar Audio/Take.wav", true}}) {
        SCOPED_TRACE(song);
        const std::string ownFolder = folder / (std::string(song) + " Audio");
        std::filesystem::copy(folder / "Gig.sar", folder / song);
        // A row that expects the former folder gets no copy of the sounds, so the song file has to
        // find its way back to the original.
        if (take != "Gig.sar Audio/Take.wav")
            std::filesystem::copy(folder / "Gig.sar Audio", ownFolder);
        if (hasOtherTake) {
            std::filesystem::create_directory(ownFolder);
            std::filesystem::copy(folder / "His.wav", ownFolder + "/Take.wav");
        }
        if (isHisTakeThere) {
            std::filesystem::remove(folder / "Gig.sar Audio/Take.wav.sxd");
            // At the former path there is now a sound that doesn't belong to the song. It must use
            // the copy in its own folder, and without a question.
            std::filesystem::rename(folder / "His.wav", folder / "Gig.sar Audio/Take.wav");
        }
        const ZKRef<SXArrangementDocument> opened = openNewDocument();
        ASSERT_TRUE(opened->readFromFile(pathOf(song)));
        EXPECT_THAT(takeQuestions(), IsEmpty());
        EXPECT_THAT(getSounds(opened), ElementsAre(take));
        opened->closeWindows();
    }
}

// Who has saved his song under another name, and deleted the former one, gives it back its name. The takes of both have
// the same names, and between the same punch points also the same length.
TEST_F(SXSharedSoundsTest, StayApartWhereASongGetsBackItsFormerName) {
    closeAllButFirst();
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    ASSERT_TRUE(save(songs[0], "Gig 2.sar"));
    // The first take stays in Gig.sar Audio, as the expectation below shows, so the folder for the
    // new name is made here.
    std::filesystem::create_directory(folder / "Gig 2.sar Audio");
    ASSERT_TRUE(songs[0]->importSoundFile(
        writeMelody("Gig 2.sar Audio/Take.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 1.5, 53}, {1.5, 2, 50}})));
    ASSERT_TRUE(songs[0]->save());
    songs[0]->closeWindows();
    // Replaces the former Gig.sar. The song now lies beside a folder that has its name but just
    // one of its two takes, and must not take that file for both.
    std::filesystem::rename(folder / "Gig 2.sar", folder / "Gig.sar");
    const auto areBoth = UnorderedElementsAre("Gig.sar Audio/Take.wav", "Gig 2.sar Audio/Take.wav");
    EXPECT_THAT(readSounds("Gig.sar"), areBoth);
    const ZKRef<SXArrangementDocument> opened = openNewDocument();
    ASSERT_TRUE(opened->readFromFile(pathOf("Gig.sar")));
    EXPECT_THAT(takeQuestions(), IsEmpty());
    EXPECT_THAT(getSounds(opened), areBoth);
}

// While the original can still be reached. Who doesn't save the copy then finds it as before when he opens it again.
TEST_F(SXSharedSoundsTest, ArePlayedAsAWaveEditorHasLeftThemBesideACopyOfTheSong) {
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    for (const auto& song : songs)
        song->closeWindows();
    // The second value is the end of the last note. At 2.0 one question comes; at 1.5 the sound is
    // shorter, and a second question is answered with "Keep Notes".
    for (const auto& [name, end, button] : {std::tuple{"Same.sar", 2.0, "Keep Notes"},
                                            {"New.sar", 2.0, "Redetect Sound File"},
                                            {"Short.sar", 1.5, "Redetect Sound File"}}) {
        SCOPED_TRACE(name);
        const std::string take = std::string(name) + " Audio/Take.wav";
        std::filesystem::copy(folder / "Gig.sar", folder / name);
        // The copied song file still refers to Gig.sar Audio, which exists. The edited sound in
        // the folder of its own has to win nevertheless.
        std::filesystem::copy(folder / "Gig.sar Audio", folder / (std::string(name) + " Audio"));
        writeMelody(take, ZKSoundFileWAVE, {{0, 0.5, 62}, {0.5, 1, 65}, {1, end, 69}});
        const ZKRef<SXArrangementDocument> opened = openNewDocument();
        answer(button);
        if (end < 2)
            answer("Keep Notes");
        ASSERT_TRUE(opened->readFromFile(pathOf(name)));
        EXPECT_THAT(takeQuestions(), SizeIs(end < 2 ? 2 : 1));
        EXPECT_THAT(getSounds(opened), ElementsAre(take));
        EXPECT_TRUE(opened->isDocumentEdited()) << "its file refers to the original";
        opened->closeWindows();

        EXPECT_THAT(readSounds(name), ElementsAre(take)) << "or it would count as unused";
        const ZKRef<SXArrangementDocument> reopened = openNewDocument();
        // Notes that were detected anew are lost when the song is closed unsaved, so opening it
        // asks once more. With "Keep Notes" nothing was lost and no question comes. The conversion
        // to a string compares the text instead of two pointers.
        const bool lacksNewNotes = name != std::string("Same.sar"); // as it was closed without being saved
        if (lacksNewNotes)
            answer("Keep Notes");
        ASSERT_TRUE(reopened->readFromFile(pathOf(name)));
        EXPECT_THAT(takeQuestions(), SizeIs(lacksNewNotes ? 1 : 0));
        EXPECT_THAT(getSounds(reopened), ElementsAre(take));
        reopened->closeWindows();
    }
}

/// A song that was saved under another name, and plays a take beside the first one.
class SXTakesOfAnotherSongTest : public SXSharedSoundsTest {
protected:
    // Runs after the constructor of the base class, so the take is there to be removed. Gig.sar
    // gets the new take in its folder; Encore.sar is then saved from it and goes on referring to
    // that folder. The last line checks this, as all tests of the class start from there.
    SXTakesOfAnotherSongTest() {
        closeAllButFirst();
        removeTake(songs[0]);
        EXPECT_TRUE(save(songs[0], "Gig.sar"));
        std::filesystem::create_directory(folder / "Gig.sar Audio");
        EXPECT_TRUE(songs[0]->importSoundFile(writeMelody(take)));
        EXPECT_TRUE(songs[0]->save());
        EXPECT_TRUE(save(songs[0], "Encore.sar"));
        close(songs[0]);
        EXPECT_THAT(readSounds("Encore.sar"), ElementsAre(take));
    }
    /// With its sounds: the next one reads them from their files.
    static void close(SXArrangementDocument* song) {
        song->closeWindows();
        // Otherwise a sound waiting in the pool could be found in memory by the next song, and a
        // changed file would go unnoticed.
        ZKAutoreleasePool::getCurrentPool()->drain();
    }
    /// As long as the first one.
    void writeOtherTake() { writeMelody(take, ZKSoundFileWAVE, {{0, 1, 50}, {1, 1.5, 53}, {1.5, 2, 50}}); }
    /// The questions that came.
    std::vector<std::string> open(const char* button, const std::string& sound) {
        const ZKRef<SXArrangementDocument> opened = openNewDocument();
        // Null means that no question is expected; a caller then checks that the returned list is
        // empty.
        if (button)
            answer(button);
        EXPECT_TRUE(opened->readFromFile(pathOf("Encore.sar")));
        EXPECT_THAT(getSounds(opened), ElementsAre(sound));
        close(opened);
        return takeQuestions();
    }

    const std::string take = "Gig.sar Audio/Punch.wav";
};

// The first one is renamed in the file manager, with its sounds, and another one gets its name.
TEST_F(SXTakesOfAnotherSongTest, AreFoundBesideItsNewName) {
    std::filesystem::rename(folder / "Gig.sar", folder / "Monday.sar");
    std::filesystem::rename(folder / "Gig.sar Audio", folder / "Monday.sar Audio");
    std::filesystem::create_directory(folder / "Gig.sar Audio");
    // Has the path that Encore.sar was saved with, but another sound. The right one now lies in
    // the folder with the new name.
    writeOtherTake();
    const ZKRef<SXArrangementDocument> other = openNewDocument();
    ASSERT_TRUE(other->importSoundFile(pathOf(take)));
    ASSERT_TRUE(save(other, "Gig.sar"));
    close(other);
    EXPECT_THAT(readSounds("Encore.sar"), ElementsAre("Monday.sar Audio/Punch.wav"));
    EXPECT_THAT(open(nullptr, "Monday.sar Audio/Punch.wav"), IsEmpty());

    // Also where all was copied, and can still be reached.
    std::filesystem::create_directory(folder / "Stick");
    // Keeps the three side by side as before. The copied song has to find the sound in the copied
    // folder, not in the first one, which still exists.
    for (const std::string name : {"Encore.sar", "Gig.sar Audio", "Monday.sar Audio"})
        std::filesystem::copy(folder / name, folder / ("Stick/" + name));
    EXPECT_THAT(readSounds("Stick/Encore.sar"), ElementsAre("Stick/Monday.sar Audio/Punch.wav"));

    // Now just the other sound is left, at the path that was saved. It is accepted, but not
    // without asking.
    std::filesystem::remove_all(folder / "Monday.sar Audio");
    EXPECT_THAT(open("Keep Notes", take), ElementsAre(HasSubstr("has changed since this arrangement was saved")));
}

TEST_F(SXTakesOfAnotherSongTest, AreAskedForOnceWhereAWaveEditorHasWorkedThemOver) {
    // Keeps the former sound in a neighbouring folder, where a search could find it. The edited
    // file at the saved path is still the one to be played.
    std::filesystem::copy(folder / "Gig.sar Audio", folder / "Backup.sar Audio");
    writeOtherTake();
    EXPECT_THAT(open("Keep Notes", take), ElementsAre(HasSubstr("has changed since its notes were detected")));
    // The answer has been kept, so the same change isn't asked about twice.
    EXPECT_THAT(open(nullptr, take), IsEmpty());

    // As an earlier version has left it, which kept nothing of the former sound.
    std::string analysis = folder.read(take + ".sxd");
    // The new text has four characters too, so nothing behind it in the file moves.
    analysis.replace(analysis.find("FSUM"), 4, "NONE");
    folder.write(take + ".sxd", analysis);
    EXPECT_THAT(open(nullptr, take), IsEmpty());
}

// It is renamed in the file manager, with its sounds, and somebody begins another one with its name.
TEST_F(SXSharedSoundsTest, StayWithASongThatIsRenamedWhileItIsOpen) {
    const std::string take = folder.read("Recordings/Take.wav");
    ASSERT_TRUE(
        songs[1]->importSoundFile(writeMelody("His.wav", ZKSoundFileWAVE, {{0, 1, 50}, {1, 1.5, 53}, {1.5, 2, 50}})));
    closeAllButFirst();
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    struct Case {
        std::string name;
        std::string newName;
        std::string savedName;
    };
    // First the song is saved under the name that its file got meanwhile, then, after another
    // renaming, under a third one. In the first case its sounds lie beside it already, and a
    // second copy must not appear.
    for (const auto& [name, newName, savedName] :
         {Case{"Gig.sar", "Monday.sar", "Monday.sar"}, {"Monday.sar", "Tuesday.sar", "Encore.sar"}}) {
        SCOPED_TRACE(savedName);
        for (const std::string end : {"", " Audio"})
            std::filesystem::rename(folder / (name + end), folder / (newName + end));
        // The former name now has a file that isn't this song, and a folder with a different
        // Take.wav, so the path that the open song remembers leads to the wrong sound.
        folder.write(name, "his song");
        std::filesystem::create_directory(folder / (name + " Audio"));
        for (const std::string end : {"", ".sxd"})
            std::filesystem::copy(folder / ("His.wav" + end), folder / (name + " Audio/Take.wav" + end));
        ASSERT_TRUE(save(songs[0], savedName));
        EXPECT_THAT(readSounds(savedName), ElementsAre(savedName + " Audio/Take.wav"));
        EXPECT_THAT(findFiles(savedName + " Audio"), ElementsAre("Take.wav", "Take.wav.sxd"));
        EXPECT_TRUE(folder.read(savedName + " Audio/Take.wav") == take);
    }
}

// Who has saved his song there knows nothing of them, and may tidy up.
TEST_F(SXSharedSoundsTest, GoAlongWhereSomebodyElseHasSavedASongInPlaceOfTheirs) {
    closeAllButFirst();
    ASSERT_TRUE(save(songs[0], "Gig.sar"));
    // The song's file is replaced while its folder stays. The sounds there are no longer counted
    // on, and the next save copies them beside Encore.sar.
    folder.write("Gig.sar", "his song");
    ASSERT_TRUE(save(songs[0], "Encore.sar"));
    EXPECT_THAT(readSounds("Encore.sar"), ElementsAre("Encore.sar Audio/Take.wav"));
}

// Undo writes the analysis where the sound is played from.
TEST_F(SXSharedSoundsTest, AreAsTheyWereOnceACorrectionIsUndoneThatWasSaved) {
    saveBoth();
    // Puts the melody's editor in front, so that the correction and its undo happen while it is
    // the current controller.
    application->setCurrentController(
        songs[0]->createEditorController(ZKList::createWithObjects(getTrackWithTake(songs[0])->getMelody())));
    const float pitch = getAnalysedPitch(songs[0]);
    correct(songs[0]);
    ASSERT_TRUE(songs[0]->save());
    songs[0]->undo();
    // The copy beside the song has the corrected analysis from the save before. This one has to
    // bring the former one back.
    ASSERT_TRUE(songs[0]->save());
    // With both songs closed, the pitch below should come from the saved files and not from a
    // sound still in use.
    for (const auto& song : songs)
        song->closeWindows();
    const ZKRef<SXArrangementDocument> reopened = openNewDocument();
    ASSERT_TRUE(reopened->readFromFile(pathOf("Gig.sar")));
    EXPECT_EQ(getAnalysedPitch(reopened), pitch);
}

} // namespace
