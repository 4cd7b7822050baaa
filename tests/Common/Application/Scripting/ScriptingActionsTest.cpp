/*
 * Runs whole scripts in a real application and checks what they leave behind: the log, files, open
 * documents, the tempo of songs and the termination status. A test puts sounds into its folder,
 * queues the answers for the file chooser and for questions, and then starts the script, since the
 * questions come up during that call. Where a script hands a document to the user, run() returns
 * while the queue still waits, and closing that document from the test makes it go on. The
 * termination status belongs to the process and outlasts a script, so several tests set it back to
 * success.
 */
#include "Common/Application/Help/SXOnlineHelp.h"
#include "Common/Model/Midi/SXMidiFile.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/Platform/Child.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Somebody's scripts, for the sound files in a folder.
class ScriptingActionsTest : public Test, protected SampleStudio {
protected:
    /// The actions are written without the folder.
    void writeScript(const std::string& name, std::string actions) {
        // In a folder /tmp/x, "@/Voice.wav" becomes "/tmp/x/Voice.wav", also inside raw strings,
        // into which no path can be spliced. A bare "@/" becomes the folder itself with its slash,
        // which one of the faulty scripts uses as a destination. Scripts written with
        // folder.write() don't pass through here and have to spell out the path.
        const std::string mark = "@/";
        for (size_t place = 0; (place = actions.find(mark, place)) != std::string::npos;)
            actions.replace(place, mark.size(), folder.path() + "/");
        // Callers pass the bare actions with commas between them. Many also leave a comma behind
        // the last one, because pieces such as change and close end in it, so these tests rely on
        // a reader that accepts "(a, b, )".
        folder.write(name, "{ actions = (" + actions + "); }");
    }
    /// Answers the script's log.
    std::string run(const std::string& actions) {
        writeScript("Batch.txt", actions);
        // The log of an earlier run goes first, so that what is answered belongs to this script.
        // Tests expect "" from a script that had nothing to tell.
        std::filesystem::remove(folder / "Batch.log");
        // This reference ends with the function although the script may still be waiting for the
        // user. Tests then look for the queue with ZKActionQueue::getRunningQueue(), which is null
        // again once all is done.
        const ZKRef<ZKActionQueue> queue = ZKNew<ZKActionQueue>();
        queue->readScript(pathOf("Batch.txt"));
        // The path is given here, whereas a script that the application opens logs beside itself
        // under its own name: Batch.xml writes Batch.log.txt, Save.xml writes Save.log.txt.
        queue->setLogFilePath(pathOf("Batch.log"));
        queue->run();
        // For a script that waits, this is the log up to that point. Tests that let it go on read
        // Batch.log once more afterwards.
        return folder.read("Batch.log");
    }
    /// The user's own change, which is in no file.
    void saveSongAndChangeIt() {
        chooser.answer = {folder / "Song.sar"};
        ASSERT_TRUE(document->save());
        // The track comes after the save, so the document counts as edited and Song.sar lacks the
        // change. Tests use both: isDocumentEdited() shows that no script has saved, and the
        // unchanged bytes of the file show the same.
        document->getArrangement()->addNewTrack();
        takeUndoTitle();
    }
    /// Nobody has to look at its notes.
    bool isDetectedOnAnotherDay(const std::string& name) {
        // The child process takes what it knows of the sound with it when it ends. This process
        // then has nothing but the stored analysis in Voice.wav.sxd to go by, as on a fresh start
        // of the program. With needsChecking = 0 the analysis counts as ready without a look at
        // it.
        Child anotherDay([&] {
            run("{ action = DetectSoundfile; sourceSoundfile = \"@/" + name + "\"; needsChecking = 0; }");
            return true;
        });
        return anotherDay.succeeds();
    }
    /// What the alert says that ends the script.
    std::string getFault(const std::string& actions) {
        answer("OK");
        run(actions);
        const std::vector<std::string> told = takeQuestions();
        // The text is answered where exactly one question came up. None and several both give "",
        // so a test that finds its fault in the answer has also shown that the script stopped at a
        // single alert.
        return told.size() == 1 ? told[0] : "";
    }
};

TEST_F(ScriptingActionsTest, AnalyseSoundFiles) {
    writeMelody("Voice.wav");
    run(R"({ action = DetectSoundfile; sourceSoundfile = "@/Voice.wav"; singlePitchName = "E 3"; tempo = 90; })");
    // The analysis lies beside the sound, with ".sxd" added to the full name: Voice.wav gets
    // Voice.wav.sxd.
    EXPECT_THAT(folder.read("Voice.wav.sxd"), HasSubstr("AUTO")) << "nobody has corrected it";
    // The second run finds that analysis and leaves it as it is, but says so in the log. In the
    // expected text / binds tighter than +, so the path of the folder and the name are joined
    // first and then put between the words.
    EXPECT_EQ(run(R"({ action = DetectSoundfile; sourceSoundfile = "@/Voice.wav"; })"),
              "Sound File " + folder / "Voice.wav" + " has already been detected.\n");
}

// Where the user is in another program by the end, a question must not take his next key for an answer.
TEST_F(ScriptingActionsTest, HearWhereTheUserGoesWhileTheyAnalyse) {
    writeMelody("Voice.wav");
    bool isHeard = false;
    // This is called while run() works, as soon as the application handles events. Were events
    // left until the analysis is done, Voice.wav.sxd would be there already and isHeard would stay
    // false.
    desktop.later([&] { isHeard = !pathOf("Voice.wav.sxd")->isFile(); });
    run(R"({ action = DetectSoundfile; sourceSoundfile = "@/Voice.wav"; })");
    EXPECT_TRUE(isHeard);
    // The panel belongs to the work and has to be gone with it, also where events were handled in
    // between.
    EXPECT_FALSE(ZKProgressPanel::getSharedProgressPanel()->isVisible());
}

TEST_F(ScriptingActionsTest, CloseSoundFilesOnceTheyAreAnalysed) {
    for (const char* name : {"One.wav", "Two.wav"})
        writeMelody(name);
    const std::string former = folder.read("One.wav");
    run(R"({ action = DetectSoundfile; sourceSoundfile = "@/One.wav"; })");
    // On Linux this folder has one link for each open file of the process, which points to the
    // file. A link to One.wav would mean that the detection still holds the sound open.
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        // The iterator has a descriptor of its own, whose link may be gone by the time it is read.
        // With an error code, read_symlink() then answers an empty path, which differs from
        // One.wav, where the other overload would throw.
        std::error_code isGone; // the one that lists them
        EXPECT_NE(std::filesystem::read_symlink(entry, isGone).filename(), "One.wav");
    }
    // Writing over One.wav is the second proof that it was let go, since a destination that an
    // open song plays is refused with an alert. skipIfTargetExists = 0 is needed, as the existing
    // file would otherwise be skipped.
    EXPECT_EQ(
        getFault(R"({ action = ProcessSoundfile; sourceSoundfile = "@/Two.wav"; destinationSoundfile = "@/One.wav";
                            skipIfTargetExists = 0; pitchOffset = 200; })"),
        "");
    // The pitch offset makes sure that a written result differs from the former sound. Unlike
    // EXPECT_NE, this form doesn't print the bytes of both files when it fails.
    EXPECT_TRUE(folder.read("One.wav") != former);
}

TEST_F(ScriptingActionsTest, LeaveNoLogOfAFormerRun) {
    writeMelody("Voice.wav");
    folder.write("Batch.xml",
                 "{ actions = ({ action = DetectSoundfile; sourceSoundfile = \"" + folder / "Voice.wav" + "\"; }); }");
    // Opening the file as a document runs the script, without the queue and the log path that
    // run() sets up. The log is therefore Batch.log.txt, beside the script.
    const auto runAgain = [&] { EXPECT_TRUE(application->openDocumentWithFilePath(pathOf("Batch.xml"))); };
    runAgain();
    runAgain();
    EXPECT_THAT(folder.read("Batch.log.txt"), HasSubstr("already been detected"));
    // Without its analysis the sound is detected afresh, and the third run has nothing to tell. A
    // log that is still there would be that of the second run, with its "already been detected".
    std::filesystem::remove(folder / "Voice.wav.sxd");
    runAgain();
    EXPECT_FALSE(std::filesystem::exists(folder / "Batch.log.txt"));
}

TEST_F(ScriptingActionsTest, LeaveADefinitionToTheUserThatHeHasOpenedWhileTheyWaited) {
    for (const char* name : {"One.wav", "Two.wav"}) {
        writeMelody(name);
        // needsChecking = 1 leaves both analyses waiting for the user, which gives the definition
        // editor something to open.
        run(std::string("{ action = DetectSoundfile; needsChecking = 1; sourceSoundfile = \"@/") + name + "\"; }");
    }
    // The inner script opens the editor for One.wav without asking first, and its last action
    // quits the program. That action waits until the editor is closed, and the user works on
    // Two.wav in the meantime.
    folder.write("Edit.xml", "{ actions = ({ action = RunDefinitionEditorForAllSoundfiles; shouldShowPanel = 0; "
                             "sourceSoundfile = \"" +
                                 folder / "One.wav" + "\"; }, { action = ZKTerminateApplication; }); }");
    chooser.answer = {folder / "Edit.xml"};
    // The outer script switches off the question about changed documents before it starts the
    // inner one, which makes it matter that the user's own change still brings the question up.
    run("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, { action = ZKOpenScript; }");
    const ZKRef<ZKDocument> definition = application->getDocuments()->getLastObject<ZKDocument>();
    ASSERT_TRUE(application->openDefinitionEditorWithMelody(pathOf("Two.wav"), nullptr));
    const ZKRef<SXArrangementDocument> other = application->getDocuments()->getLastObject<SXArrangementDocument>();
    other->getArrangement()->addNewTrack();
    // Closing the undo frame completes the step, as happens after something that the user does by
    // hand, so the new track counts as a change of its own.
    other->getUndoManager()->closeCurrentFrame();
    // The answers are used in this order: "OK" lets the script go on once the editor is closed,
    // and "Cancel" meets the question about unsaved changes when the script then tries to quit.
    answer("OK");
    answer("Cancel");
    definition->closeWindows();
    EXPECT_THAT(takeQuestions(), Contains(HasSubstr("unsaved changes")));
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(other));
    other->clearUndoHistory();
}

TEST_F(ScriptingActionsTest, GoOnWithTheirSongWhenTheUserHasGoneToAnotherOneMeanwhile) {
    const auto showSong = [](SXArrangementDocument* song) {
        song->showWindows();
        song->getArrangementController()->getWindow()->makeKeyAndOrderFront();
    };
    const auto getTempo = [](SXArrangementDocument* song) {
        return song->getArrangement()->getTimeTrack()->getFirstBarPosition()->getTempo();
    };
    const ZKRef<SXArrangementDocument> other = openNewDocument();
    const double tempo = getTempo(document), otherTempo = getTempo(other);
    writeMelody("Voice.wav");
    // The song in front when a script starts is the one that its actions mean, so this has to come
    // before run().
    showSong(document);
    // With shouldAllowUserEditing = 1 the result opens for the user and the script stops there.
    // The halving of the tempo is still to come when run() returns.
    run(R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/New.wav";
             shouldAllowUserEditing = 1; }, { action = SXArrTakeHalfTempoAction; })");
    const ZKRef<ZKDocument> result = application->getDocuments()->getLastObject<ZKDocument>();
    // By now the other song is in front. Were the song looked up anew when the script goes on, the
    // next action would reach this one.
    showSong(other);
    answer("OK");
    result->closeWindows();
    // A tempo of 120 has to be 60 by now in the song that was in front at the start, while the
    // other one keeps its exact value.
    EXPECT_NEAR(getTempo(document), tempo / 2, 0.1);
    EXPECT_EQ(getTempo(other), otherTempo);
}

/// With another song, which the user has in front while a script waits for him.
class ScriptingActionsBesideASongTest : public ScriptingActionsTest {
protected:
    // The members below are initialised before this body runs, so both songs are open by now.
    // Showing document last puts it in front, and scripts therefore begin with it as the song that
    // they mean.
    ScriptingActionsBesideASongTest() {
        writeMelody("Voice.wav");
        showSong(document);
    }
    static void showSong(SXArrangementDocument* song) {
        song->showWindows();
        song->getArrangementController()->getWindow()->makeKeyAndOrderFront();
    }
    static double getTempo(SXArrangementDocument* song) {
        return song->getArrangement()->getTimeTrack()->getFirstBarPosition()->getTempo();
    }
    /// The user closes what the last action has opened for him.
    std::string runAndGoOn(
        const std::string& actions, const std::function<void()>& meanwhile = [] {}) {
        // The script has to stop for the user here. It returns with his document opened last,
        // which is why the last one in the list is taken as the result.
        run(actions);
        // The reference keeps the result alive while it is being closed, as closing takes it out
        // of the application's list.
        const ZKRef<ZKDocument> result = application->getDocuments()->getLastObject<ZKDocument>();
        showSong(other);
        // This is what the user does while the script waits, for instance closing the song that
        // the next actions mean. It comes after other was brought to the front, so that a wrong
        // choice of song would show there.
        meanwhile();
        answer("OK");
        // Closing makes the script go on within this call, up to its end or its next stop. The log
        // that is read next thus includes the actions behind the edit.
        result->closeWindows();
        return folder.read("Batch.log");
    }
    /// The same where the script then ends, as the song that it means is closed. He is still there, and is told.
    std::string runAndEnd(
        const std::string& actions, const std::function<void()>& meanwhile = [] {}) {
        // Together with the one in runAndGoOn() this makes two answers: one for the question
        // whether to go on, one for the alert that ends the script. Both are "OK", so it doesn't
        // matter which is used first.
        answer("OK");
        std::string log = runAndGoOn(actions, meanwhile);
        EXPECT_THAT(takeQuestions(), Contains("The document has been closed."));
        return log;
    }
    /// The same where he may have nothing to edit.
    void runToTheEnd(const std::string& actions) {
        run(actions);
        // A script that skips its edit, because the folder or the result was there before, has
        // already run to its end, and there is nothing to close. Closing the last document all the
        // same would hit a song. One stop is handled here, not several.
        if (!application->isEditingProcessedSoundfile())
            return;
        showSong(other);
        answer("OK");
        application->getDocuments()->getLastObject<ZKDocument>()->closeWindows();
    }

    // The order of these members matters: otherTempo is read from other, which has to be open by
    // then. Both tempos are taken before a script runs and serve as the mark for a song that was
    // left alone.
    const ZKRef<SXArrangementDocument> other = openNewDocument();
    const double tempo = getTempo(document), otherTempo = getTempo(other);
    // The pieces from here on end in a comma and can be put together in different orders. This one
    // stops for the user with New.wav, a result that he closes himself.
    const std::string edit = R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav";
                                  destinationSoundfile = "@/New.wav"; shouldAllowUserEditing = 1; }, )";
    /// It is left out where there is such a folder.
    const std::string makeMix = R"({ action = NewArrangementForProcessing; destinationFolder = "@/Mix"; }, )";
    // Here the destination is no path but the name that the melody gets in the arrangement, as the
    // test ArrangeFilesForTheUser shows.
    const std::string addToMix =
        R"({ action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "Solo"; }, )";
    const std::string editMix = makeMix + addToMix + "{ action = RunArrangementForUserEditing; }, ";
    // Halving the tempo shows which song an action has reached, as the tempo of both songs is
    // known. Done twice to the same song it would give a quarter, so a test with several rounds
    // has to set the tempo back.
    const std::string change = "{ action = SXArrTakeHalfTempoAction; }, ";
    const std::string close = "{ action = ZKCloseDocument; }, ";
    // There is no comma at the end, unlike in the pieces above. A test that goes on after it adds
    // the comma itself.
    const std::string saveAndClose = "{ action = ZKSaveDocument; }, { action = ZKCloseDocument; }";
    // This is a complete line of the log with its line break, so that tests can compare the whole
    // log, or its end, with it.
    static std::string tellsOfSkipped(const std::string& action) {
        return action +
               " has been skipped: until ZKCloseDocument, actions are for the document that the user has edited.\n";
    }
    static constexpr auto overwrites = std::filesystem::copy_options::overwrite_existing;
};

TEST_F(ScriptingActionsBesideASongTest, GoOnWithTheirSongOnceTheyHaveClosedTheArrangementThatTheUserHasEdited) {
    // The user has closed the arrangement, but the script hasn't come to a ZKCloseDocument, so
    // what follows is still meant for that arrangement. Both the halving and the saving are left
    // out, and the one line in the log is for the first of them.
    EXPECT_EQ(runAndGoOn(editMix + change + "{ action = ZKSaveDocument; }"), tellsOfSkipped("SXArrTakeHalfTempoAction"))
        << "once is enough";
    EXPECT_EQ(getTempo(document), tempo);
    showSong(document);
    // Now ZKCloseDocument comes first. It finds its arrangement closed by the user, closes nothing
    // in its place and ends the part that was for it, so the halving reaches the song that was in
    // front at the start. That is brought to the front again above, because runAndGoOn() has left
    // other there.
    EXPECT_EQ(runAndGoOn(editMix + close + change), "");
    EXPECT_NEAR(getTempo(document), tempo / 2, 0.1);
    EXPECT_EQ(getTempo(other), otherTempo);
}

TEST_F(ScriptingActionsBesideASongTest, ChangeNoneInPlaceOfTheirsThatTheUserHasClosed) {
    const auto closeSong = [this] { document->closeWindows(); };
    // The detection needs no song and still runs, as its line in the log shows. The halving is the
    // first action that needs the closed song and ends the script, so ZKCloseDocumentWindow isn't
    // reached, which would otherwise close a window of the song in front.
    EXPECT_EQ(runAndEnd(edit + "{ action = DetectSoundfile; sourceSoundfile = \"@/Voice.wav\"; }, "
                               "{ action = SXArrTakeHalfTempoAction; }, { action = ZKCloseDocumentWindow; }",
                        closeSong),
              "Sound File " + folder / "Voice.wav" + " has already been detected.\nThe document has been closed.\n");
    EXPECT_EQ(getTempo(other), otherTempo);
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(other));
    // Whoever has started the program learns from the status that the script did not do all of its
    // work.
    EXPECT_EQ(ZKTask::getCurrentTask()->getTerminationStatus(), EXIT_FAILURE);
}

TEST_F(ScriptingActionsBesideASongTest, ChangeNoneInPlaceOfTheOneThatAnotherScriptHasLost) {
    // The inner script stops for the user, and the outer one stops with it, with the halving still
    // to come. The song is closed while both wait, and the outer script has to notice that as if
    // it had waited by itself.
    folder.write("Edit.xml", "{ actions = ({ action = ProcessSoundfile; shouldAllowUserEditing = 1; "
                             "sourceSoundfile = \"" +
                                 folder / "Voice.wav" + "\"; destinationSoundfile = \"" + folder / "New.wav" +
                                 "\"; }); }");
    chooser.answer = {folder / "Edit.xml"};
    EXPECT_EQ(runAndEnd("{ action = ZKOpenScript; }, { action = SXArrTakeHalfTempoAction; }",
                        [this] { document->closeWindows(); }),
              "The document has been closed.\n");
    EXPECT_EQ(getTempo(other), otherTempo);
}

// The one that was in front before is the user's.
TEST_F(ScriptingActionsBesideASongTest, ChangeNoneInPlaceOfTheOneThatTheyHaveOpened) {
    const ZKRef<SXArrangementDocument> third = openNewDocument();
    chooser.answer = {folder / "Third.sar"};
    ASSERT_TRUE(third->save());
    // The song is saved and closed again, so that the script has to open it from its file. That
    // makes it the script's song in place of document, which is in front when the script starts.
    third->closeWindows();
    showSong(document);
    chooser.answer = {folder / "Third.sar"};
    // The script opens the file as a new document, so third doesn't stand for it, and it has to be
    // looked up by its path.
    const auto closeThird = [this] { application->getDocumentWithFilePath(pathOf("Third.sar"))->closeWindows(); };
    EXPECT_EQ(runAndEnd("{ action = ZKOpenDocument; }, " + edit + "{ action = SXArrTakeHalfTempoAction; }", closeThird),
              "The document has been closed.\n");
    // With its own song closed, the script must not fall back to the one that was in front before
    // it opened Third.sar.
    EXPECT_EQ(getTempo(document), tempo);
}

TEST_F(ScriptingActionsBesideASongTest, GoOnWithTheirSongAlsoWhereTheyBeginInFrontOfTheTuneDepot) {
    const std::string actions = edit + "{ action = SXArrTakeHalfTempoAction; }";
    perform("SXShowFileBrowserAction");
    // The main window is now one without a document, as the assertion below makes sure. The script
    // thus can't take its song from the window in front and has to find document behind it.
    ZKWindow* depot = application->getMainWindow();
    ASSERT_FALSE(depot->showsDocument());
    EXPECT_EQ(runAndGoOn(actions, [&] { depot->close(); }), "");
    EXPECT_NEAR(getTempo(document), tempo / 2, 0.1);

    // The second round is the same but for what the user closes: the song instead of the depot.
    // The script had settled on document although the depot was in front, so it ends and doesn't
    // turn to other.
    perform("SXShowFileBrowserAction");
    EXPECT_EQ(runAndEnd(actions, [this] { document->closeWindows(); }), "The document has been closed.\n");
    EXPECT_EQ(getTempo(other), otherTempo);
}

TEST_F(ScriptingActionsBesideASongTest, HaveNothingLeftToCloseOnceTheUserHasClosedWhatHeWasToEdit) {
    for (const bool hasSong : {false, true}) {
        // Without a song there is nothing that ZKCloseDocument could close by mistake in the first
        // round. In the second one the user opens a song while the script waits, and that has to
        // survive.
        for (SXArrangementDocument* song : {document.get(), other.get()})
            song->closeWindows();
        // The folder Done stands for the rest of the script. It is made after ZKCloseDocument, so
        // it shows that having nothing to close is no reason to end.
        run(edit + "{ action = ZKCloseDocument; }, { action = \"_ create directoy\"; path = \"@/Done\"; }");
        const ZKRef<ZKDocument> result = application->getDocuments()->getLastObject<ZKDocument>();
        const ZKRef<SXArrangementDocument> song = hasSong ? openNewDocument() : nullptr;
        if (song)
            showSong(song);
        answer("OK");
        result->closeWindows();
        EXPECT_EQ(folder.read("Batch.log"), "");
        // remove() answers true if there was such a folder, which also clears it away for the next
        // round.
        EXPECT_TRUE(std::filesystem::remove(folder / "Done")) << "it has gone on";
        // In the first round song is null and isn't found among the documents, as hasSong says.
        EXPECT_EQ(application->getDocuments()->containsObjectIdenticalTo(song), hasSong);
    }
}

// To save and to close may be meant for what the user has closed already, also where that is left out as it was made
// before.
TEST_F(ScriptingActionsBesideASongTest, SaveAndCloseHisSongOnlyForTheirOwnWorkOnceTheUserHasEditedSomething) {
    // The flag tells whether the user's song has to be saved and closed. After a bare edit both
    // actions belong to the result, which he has closed himself. If the script has changed the
    // song or added a sound to it, as in the third, eighth and ninth case, they belong to the
    // song. In the fifth case it stays open and unsaved although a change comes after the close,
    // and the log tells of something skipped.
    const std::pair<std::string, bool> cases[] = {{edit + saveAndClose, false},
                                                  {editMix + saveAndClose, false},
                                                  {edit + change + saveAndClose, true},
                                                  {editMix + change + saveAndClose, false},
                                                  {editMix + close + change + saveAndClose, false},
                                                  {editMix + close + saveAndClose, false},
                                                  {change + editMix + close + saveAndClose, true},
                                                  {edit + addToMix + saveAndClose, true},
                                                  {change + edit + saveAndClose, true}};
    // In the second round the folder Mix and the file New.wav are there beforehand, so the script
    // leaves out making them and doesn't stop for the user. What happens to his song must be the
    // same as in the first round.
    for (const bool wasMadeBefore : {false, true}) {
        if (wasMadeBefore) {
            std::filesystem::create_directory(folder / "Mix");
            std::filesystem::copy_file(folder / "Voice.wav", folder / "New.wav", overwrites);
        }
        for (const auto& [actions, isTheirs] : cases) {
            SCOPED_TRACE(actions);
            const ZKRef<SXArrangementDocument> song = openNewDocument();
            std::filesystem::remove(folder / "His.sar");
            chooser.answer = {folder / "His.sar"};
            ASSERT_TRUE(song->save());
            // This change is not in the file, so any save alters His.sar. Comparing the bytes
            // before and after thus tells whether the song was saved.
            song->getArrangement()->addNewTrack();
            song->getUndoManager()->closeCurrentFrame();
            const std::string former = folder.read("His.sar");
            showSong(song);
            runToTheEnd(actions);
            EXPECT_EQ(folder.read("His.sar") != former, isTheirs);
            EXPECT_EQ(application->getDocuments()->containsObjectIdenticalTo(song), !isTheirs);
            EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
            // The colon matters: "already exists and has been skipped." is also in the log where
            // things were made before, and it must not count here.
            const bool hasSkipped = folder.read("Batch.log").find(" has been skipped: ") != std::string::npos;
            // An action that was skipped for want of its document makes the program end with a
            // failure. A result that exists already doesn't.
            EXPECT_EQ(ZKTask::getCurrentTask()->getTerminationStatus(), hasSkipped ? EXIT_FAILURE : EXIT_SUCCESS);
            EXPECT_EQ(hasSkipped, !isTheirs && actions.find(change) != std::string::npos);
            // The status belongs to the process and would carry the failure of this case over to
            // the next one, which may expect success.
            ZKTask::getCurrentTask()->setTerminationStatus(EXIT_SUCCESS);
            song->clearUndoHistory();
            song->closeWindows();
        }
    }
}

TEST_F(ScriptingActionsBesideASongTest, GoOnWithTheSongThatTheyMeanAfterAnArrangementThatWasMadeBefore) {
    // As the folder is there, NewArrangementForProcessing makes nothing. The actions behind it are
    // still meant for the missing arrangement until a ZKCloseDocument, and this test is about
    // where that part ends.
    std::filesystem::create_directory(folder / "Mix");
    writeScript("Mix.xml", editMix + "{ action = SetConfigurationParameters; }");
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    const std::string begin = R"({ action = NewArrangementForProcessing; destinationFolder = "@/Mix"; }, )";
    // Next doesn't exist, so this one does make an arrangement, after the missing one. The setting
    // in front lets the script close it without a question.
    const std::string next = R"({ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; },
                                { action = NewArrangementForProcessing; destinationFolder = "@/Next"; }, )";
    // isMeant tells whether the halving has to reach document. After begin and next there are two
    // things to close: the first close is for Next, the second for the missing Mix, and then
    // document is meant. With a single close the halving still belongs to Mix and is left out.
    // Opening Song.sar also makes document the one that is meant, whichever song is in front.
    const struct {
        std::string actions;
        const char* file; ///< that the user chooses
        SXArrangementDocument* inFront;
        bool isMeant = true;
    } cases[] = {{editMix, "", document, false},
                 {editMix + close, "", document},
                 {begin + close, "", document},
                 {begin + next + close + close, "", document},
                 {editMix + next + close, "", document, false},
                 {editMix + next + close + close, "", document},
                 {"{ action = ZKOpenScript; }, ", "Mix.xml", document, false},
                 {"{ action = ZKOpenScript; }, " + close, "Mix.xml", document},
                 {begin + "{ action = ZKOpenDocument; }, ", "Song.sar", other},
                 {begin + "{ action = ZKOpenDocument; }, ", "Song.sar", document}};
    SXTimeTrack* timeTrack = document->getArrangement()->getTimeTrack();
    for (const auto& [actions, file, inFront, isMeant] : cases) {
        SCOPED_TRACE(actions);
        // The cases that reach the song have halved its tempo. Without this, a second one would
        // turn 120 into 30 and miss the expected value.
        timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), tempo, true);
        showSong(inFront);
        chooser.answer = {folder / file};
        run(actions + change);
        EXPECT_NEAR(getTempo(document), isMeant ? tempo / 2 : tempo, 0.1);
        EXPECT_EQ(getTempo(other), otherTempo);
    }
}

TEST_F(ScriptingActionsBesideASongTest, CloseTheSongThatTheyOpenAlsoWhereItIsInFrontAlready) {
    // Song.sar is document itself, open and in front, so ZKOpenDocument has nothing to load. Still
    // it has to make the song the script's own, since after a bare edit the song would be left
    // open and unsaved, as the cases of
    // SaveAndCloseHisSongOnlyForTheirOwnWorkOnceTheUserHasEditedSomething show.
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    showSong(document);
    chooser.answer = {folder / "Song.sar"};
    runToTheEnd("{ action = ZKOpenDocument; }, " + edit + saveAndClose);
    EXPECT_FALSE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsBesideASongTest, TellThatTheirOwnSongWasClosedBeforeTheyCouldSaveIt) {
    // New documents are added at the end, so the number of documents before the script is the
    // index of the first one that it makes. The last one can't be taken for it, as that is the
    // result for the user.
    const int32_t count = application->getDocuments()->getCount();
    run("{ action = ZKNewDocument; }, " + change + edit + "{ action = ZKSaveDocument; }");
    const ZKRef<SXArrangementDocument> own =
        application->getDocuments()->getObjectAtIndex<SXArrangementDocument>(count);
    own->clearUndoHistory();
    own->closeWindows();
    showSong(other);
    // One answer is for the question whether to go on, the other for the alert that the document
    // has been closed.
    answer("OK");
    answer("OK");
    application->getDocuments()->getLastObject<ZKDocument>()->closeWindows();
    // ZKSaveDocument was for the script's own song. It must neither save the one in front nor pass
    // as done, so the script ends with a message and a failure.
    EXPECT_EQ(folder.read("Batch.log"), "The document has been closed.\n");
    EXPECT_EQ(ZKTask::getCurrentTask()->getTerminationStatus(), EXIT_FAILURE);
    ZKTask::getCurrentTask()->setTerminationStatus(EXIT_SUCCESS);
}

TEST_F(ScriptingActionsBesideASongTest, AddSoundsToTheSongInFrontWhereTheyHaveNoArrangement) {
    const std::string makeSong = "{ action = ZKNewDocument; }, ";
    // In all three cases a new song comes last, so the sound belongs there. The first has no
    // arrangement at all, the second has closed its own, and in the third the user has edited and
    // closed it. Each runs once with a folder Mix that is there already and once without.
    for (const std::string& actions : {makeSong, makeMix + close + makeSong, editMix + makeSong})
        for (const bool isMixThere : {false, true}) {
            SCOPED_TRACE(actions + (isMixThere ? " left out" : ""));
            // A round may leave the folder behind, and the next one needs a known state.
            std::filesystem::remove_all(folder / "Mix");
            if (isMixThere)
                std::filesystem::create_directory(folder / "Mix");
            showSong(document);
            runToTheEnd("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, " + actions +
                        addToMix + "{ action = SetConfigurationParameters; }");
            auto* song = application->getDocuments()->getLastObject<SXArrangementDocument>();
            // A new song starts empty, so the one melody is the sound that the script has added.
            // Had it gone to the song that was in front, the count here would be 0.
            EXPECT_EQ(song->getArrangement()->getMelodiesWithNotes()->getCount(), 1);
            song->clearUndoHistory();
            song->closeWindows();
        }
}

// By closing what the user has closed already, which comes to the one before.
TEST_F(ScriptingActionsBesideASongTest, EndOnceTheyHaveClosedTheirOwnSongThatTheyWorkOn) {
    const std::string makeSong = "{ action = ZKNewDocument; }, ";
    // The inner script closes once more than it has opened, as the user closes the result himself.
    // Its ZKCloseDocument therefore reaches the song that the outer script has made.
    writeScript("Inner.xml", edit + "{ action = ZKCloseDocument; }");
    // In the first case the user closes New.wav, ZKCloseDocument then closes Mix, and addToMix
    // finds its arrangement gone. In each case the action behind the close has lost its song and
    // ends the script, although document is open and in front.
    for (const std::string& actions :
         {makeMix + edit + close + addToMix, editMix + close + addToMix, makeMix + addToMix + edit + close + change,
          makeSong + edit + close + change, makeSong + "{ action = ZKOpenScript; }, " + change}) {
        SCOPED_TRACE(actions);
        // The arrangement has to be really made in each round; with the folder there it would be
        // left out, and there would be nothing of the script's own to close.
        std::filesystem::remove_all(folder / "Mix");
        showSong(document);
        chooser.answer = {folder / "Inner.xml"};
        runAndEnd("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, " + actions +
                  saveAndClose);
        EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
        EXPECT_EQ(getTempo(document), tempo);
        EXPECT_EQ(folder.read("Batch.log"), "The document has been closed.\n");
        EXPECT_EQ(ZKTask::getCurrentTask()->getTerminationStatus(), EXIT_FAILURE);
        ZKTask::getCurrentTask()->setTerminationStatus(EXIT_SUCCESS);
    }
}

TEST_F(ScriptingActionsBesideASongTest, SaveAndCloseTheirOwnSongAlsoOnceTheUserHasEditedSomething) {
    const int32_t count = application->getDocuments()->getCount();
    std::filesystem::create_directory(folder / "Mix");
    // As Mix is there, editMix makes no arrangement but still claims the actions behind it until a
    // ZKCloseDocument. In the last case saving and closing thus belong to the missing arrangement,
    // and the new song remains unsaved and open.
    for (const auto& [actions, isMeant] : {std::pair(edit, true), {editMix + close, true}, {editMix, false}}) {
        SCOPED_TRACE(actions);
        chooser.answer = {folder / "Own.sar"};
        runToTheEnd("{ action = ZKNewDocument; }, " + actions + saveAndClose);
        // remove() answers whether the song was saved at all and clears the file away for the next
        // case.
        EXPECT_EQ(std::filesystem::remove(folder / "Own.sar"), isMeant);
        // The song that stays open comes in the last case, so count remains right for the cases
        // before it.
        EXPECT_EQ(application->getDocuments()->getCount(), isMeant ? count : count + 1);
    }
}

TEST_F(ScriptingActionsBesideASongTest, AddNothingToHisSongOnceTheirArrangementIsClosed) {
    const int32_t count = document->getArrangement()->getMelodiesWithNotes()->getCount();
    // In the first case the script has closed its arrangement itself, and adding to it ends the
    // script. In the second the user has closed it, and the sound is skipped. Neither may put the
    // sound into the song that is in front.
    for (const auto& [actions, log] : {std::pair(makeMix + close, std::string("The document has been closed.\n")),
                                       {editMix, tellsOfSkipped("AddSoundfileForProcessing")}})
        for (const bool wasMadeBefore : {false, true}) {
            SCOPED_TRACE(actions + (wasMadeBefore ? " left out" : ""));
            std::filesystem::remove_all(folder / "Mix");
            if (wasMadeBefore)
                std::filesystem::create_directory(folder / "Mix");
            showSong(document);
            runToTheEnd("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, " + actions +
                        addToMix + saveAndClose);
            EXPECT_EQ(document->getArrangement()->getMelodiesWithNotes()->getCount(), count);
            EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
            // Only the end is compared, because a log may begin with the line that the folder Mix
            // exists already.
            EXPECT_THAT(folder.read("Batch.log"), EndsWith(log));
        }
    ZKTask::getCurrentTask()->setTerminationStatus(EXIT_SUCCESS);
}

TEST_F(ScriptingActionsBesideASongTest, ChangeNoneInPlaceOfTheirsAlsoOnceTheyHaveClosedAnotherOne) {
    // The user closes the script's first song, and then the script makes and closes another one.
    // Once that is gone the first song is meant again, so the halving has to find it missing
    // instead of taking the one in front.
    EXPECT_EQ(runAndEnd(edit + "{ action = ZKNewDocument; }, " + close + change, [this] { document->closeWindows(); }),
              "The document has been closed.\n");
    EXPECT_EQ(getTempo(other), otherTempo);
}

TEST_F(ScriptingActionsBesideASongTest, EndAlsoOnceTheyHaveClosedAnArrangementThatWasMadeBeforeAndWorkOnIt) {
    // The arrangement is missing from the start, as its folder exists, and the edit leaves one
    // thing for the user to close. The ZKCloseDocument after it therefore ends the part for the
    // missing arrangement, just as it would close a real one, and the halving ends the script.
    std::filesystem::create_directory(folder / "Mix");
    runAndEnd(makeMix + addToMix + edit + close + change + saveAndClose);
    EXPECT_EQ(getTempo(document), tempo);
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
    EXPECT_THAT(folder.read("Batch.log"), EndsWith("The document has been closed.\n"));
    ZKTask::getCurrentTask()->setTerminationStatus(EXIT_SUCCESS);
}

TEST_F(ScriptingActionsBesideASongTest, CloseAllTheirSongsWhicheverTheUserHasInFront) {
    const int32_t count = application->getDocuments()->getCount();
    const std::string makeSong = "{ action = ZKNewDocument; }, ";
    // The result of the edit is closed by the user, so both closes are left for the two songs that
    // the script has made. The number of documents is then as before, and the songs of the user
    // are still there, although one of them was in front all the time.
    EXPECT_EQ(runAndGoOn(makeSong + makeSong + edit + close + close), "");
    EXPECT_EQ(application->getDocuments()->getCount(), count);
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsBesideASongTest, TakeNoSongForTheirsWhereTheUserHasChosenAScriptInPlaceOfOne) {
    writeScript("Inner.xml", edit + saveAndClose);
    // The file chosen for ZKOpenDocument is a script, which runs in place of a song being opened.
    // No song has become the script's own by that, so the save and the close after the edit must
    // not reach document.
    chooser.answer = {folder / "Inner.xml"};
    EXPECT_EQ(runAndGoOn("{ action = ZKOpenDocument; }"), "");
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsBesideASongTest, WorkOnEachOfSeveralSongsThatTheUserChooses) {
    // Both are copies of the same song under other names. The chooser then makes Song.sar the file
    // of document itself, which allows all three files to be compared afterwards.
    for (const char* name : {"One.sar", "Two.sar"})
        ASSERT_TRUE(document->writeToFile(pathOf(name)));
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    const std::string own = folder.read("Song.sar"), one = folder.read("One.sar"), two = folder.read("Two.sar");
    showSong(document);
    chooser.answer = {folder / "One.sar"};
    // One.sar is thus open and in front before the script of the test begins, so one of the two
    // chosen songs needs no loading and still has to be worked on.
    run("{ action = ZKOpenDocument; }"); // where it lies in front already
    chooser.answer = {folder / "One.sar", folder / "Two.sar"};
    // Each round of change, save and close uses up one of the chosen songs. The third save and
    // close find none left and must pass without a complaint and without touching document, which
    // is the next song behind.
    run("{ action = ZKOpenDocument; }, " + change + saveAndClose + ", " + change + saveAndClose + ", " +
        "{ action = ZKSaveDocument; }, " + close); // for a third one, which he hasn't chosen
    EXPECT_EQ(folder.read("Batch.log"), "");
    EXPECT_TRUE(folder.read("One.sar") != one);
    EXPECT_TRUE(folder.read("Two.sar") != two);
    // Song.sar is the file of document, so its unchanged bytes show that the third save was left
    // out.
    EXPECT_TRUE(folder.read("Song.sar") == own);
    EXPECT_EQ(getTempo(document), tempo);
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsBesideASongTest, GiveTheUserEachOfTheirSongsToEdit) {
    // The song is made with ZKNewDocument and not with NewArrangementForProcessing, and
    // RunArrangementForUserEditing has to accept it as well.
    const std::string makeSong = "{ action = ZKNewDocument; }, " + addToMix;
    const std::string editSong = "{ action = RunArrangementForUserEditing; }, " + close;
    run("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, " + makeSong + makeSong + editSong +
        editSong + "{ action = SetConfigurationParameters; }");
    // Two songs of the user and two of the script make 4 documents. When the first of the script's
    // is closed, its ZKCloseDocument is used up by that, and the script stops again with 3, at the
    // song that was made earlier.
    for (const int32_t count : {4, 3}) {
        EXPECT_TRUE(application->isEditingProcessedSoundfile());
        ASSERT_EQ(application->getDocuments()->getCount(), count);
        const ZKRef<ZKDocument> song = application->getDocuments()->getLastObject<ZKDocument>();
        song->clearUndoHistory();
        answer("OK");
        song->closeWindows();
    }
    EXPECT_FALSE(application->isEditingProcessedSoundfile());
    EXPECT_EQ(folder.read("Batch.log"), "");
}

TEST_F(ScriptingActionsBesideASongTest, WorkOnTheSongBehindACrashReport) {
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    const std::string former = folder.read("Song.sar");
    showSong(document);
    // The report is a document too and is the foremost one when the script starts, but it is no
    // song. The actions have to pass it over and reach the song behind it.
    application->performAction(ZKAction::actionWithName("newBugReport"_zk));
    const ZKRef<ZKDocument> report = application->getDocuments()->getLastObject<ZKDocument>();
    run(change + saveAndClose);
    EXPECT_TRUE(folder.read("Song.sar") != former);
    EXPECT_FALSE(application->getDocuments()->containsObjectIdenticalTo(document));
    // ZKCloseDocument must have closed the song and not the report, though the latter was in
    // front.
    ASSERT_TRUE(application->getDocuments()->containsObjectIdenticalTo(report));
    report->closeWindows();
}

TEST_F(ScriptingActionsBesideASongTest, LeaveASongAloneThatTheUserHasMinimised) {
    ASSERT_TRUE(document->writeToFile(pathOf("One.sar")));
    showSong(document);
    showSong(other); // which remains the foremost one
    // Now the main window is that of document while other is the foremost one, so the two ways to
    // find the user's song disagree.
    application->setMainWindow(document->getArrangementController()->getWindow());
    chooser.answer = {folder / "One.sar"};
    // The first round is for One.sar, which the script opens. In the second no opened song is
    // left, and the halving reaches document, the one of the main window. Saving and closing it
    // are refused, because the script has worked on songs of its own, and the log tells of that
    // once.
    run("{ action = ZKOpenDocument; }, " + change + saveAndClose + ", " + change + saveAndClose);
    EXPECT_EQ(getTempo(other), otherTempo);
    EXPECT_NEAR(getTempo(document), tempo / 2, 0.1);
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
    EXPECT_EQ(folder.read("Batch.log"),
              "ZKSaveDocument has been skipped: the script has opened others, and this document is the user's.\n");
}

TEST_F(ScriptingActionsBesideASongTest, KeepTheirFirstArrangementWhereTheyCloseTheSecondOneThatTheUserHasEdited) {
    const int32_t count = application->getDocuments()->getCount();
    // There are two arrangements at once. The user closes the second, the ZKCloseDocument after it
    // is used up by that, and the last sound belongs to the first again. It then holds 2 melodies,
    // one from before and one from after.
    runToTheEnd("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, " + makeMix + addToMix +
                R"({ action = NewArrangementForProcessing; destinationFolder = "@/Two"; }, )" + addToMix +
                "{ action = RunArrangementForUserEditing; }, " + close + addToMix +
                "{ action = SetConfigurationParameters; }");
    EXPECT_EQ(folder.read("Batch.log"), "");
    // The first arrangement is the one document that is left over from the script.
    ASSERT_EQ(application->getDocuments()->getCount(), count + 1);
    auto* first = application->getDocuments()->getLastObject<SXArrangementDocument>();
    EXPECT_EQ(first->getArrangement()->getMelodiesWithNotes()->getCount(), 2);
    first->clearUndoHistory();
}

TEST_F(ScriptingActionsBesideASongTest, LeaveHisSongAloneWhereTheyCloseTheWindowsOfAnArrangementThatWasMadeBefore) {
    const std::string closeWindow = "{ action = ZKCloseDocumentWindow; }, ";
    for (const bool wasMadeBefore : {false, true}) {
        SCOPED_TRACE(wasMadeBefore);
        if (wasMadeBefore)
            std::filesystem::create_directory(folder / "Mix");
        showSong(document);
        // The arrangement gets a second window, so both actions at the end find one to close.
        // Where it was left out, neither the editor window nor the closing may fall upon the song
        // that is in front.
        run("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, " + makeMix + addToMix +
            "{ action = SXShowEditorWindowAction; }, " + closeWindow + closeWindow);
        EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
        // These are document and other, so in the first round the arrangement is gone together
        // with its last window.
        EXPECT_EQ(application->getDocuments()->getCount(), 2);
    }
}

// By closing what the user was to edit, the link itself lets the script go on.
TEST_F(ScriptingActionsBesideASongTest, KeepWhatTheyOpenNextFromALinkThatIsForAnotherSong) {
    std::filesystem::create_directory(folder / "Loops");
    folder.write("Loops/index.html", "");
    ASSERT_TRUE(document->writeToFile(pathOf("Loops/Song.sar")));
    // Two results are to be edited one after the other. The script stops at New.wav, and Next.wav
    // opens as soon as that is closed.
    run(edit + R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/Next.wav";
                    shouldAllowUserEditing = 1; })");
    const ZKRef<SXOnlineHelp> page = ZKNew<SXOnlineHelp>();
    page->setHomePath(pathOf("Loops/index.html"));
    ZKAction* link = ZKAction::actionWithName("SXNullAction"_zk);
    link->getUserInfo()->setObjectForKey("Song.sar"_zk, "arrangementName"_zk);
    // This makes the link close what is open before it goes to its own song. That includes
    // New.wav, for which the script waits.
    link->getUserInfo()->setObjectForKey("1"_zk, "closeDocuments"_zk);
    link->getUserInfo()->setObjectForKey("0.75"_zk, "leftLocator"_zk);
    // "Discard" and "OK" are the two answers for what comes up while the link closes the documents
    // and the script goes on.
    answer("Discard");
    answer("OK");
    page->performLinkAction(link);
    // The script has opened Next.wav in the middle of the link's work, and that is now the current
    // document.
    const ZKRef<SXArrangementDocument> next = application->getCurrentDocument();
    ASSERT_TRUE(next);
    ASSERT_NE(next, application->getDocumentWithFilePath(pathOf("Loops/Song.sar")));
    // The link's 0.75 is meant for Loops/Song.sar. Were it given to whichever document is current,
    // it would end up in the result that the script has just opened.
    EXPECT_NE(next->getArrangement()->getArrPlayRangeStartPos(), 0.75);
    answer("OK");
    next->closeWindows();
}

// The same one may do its work on several songs.
TEST_F(ScriptingActionsTest, KeepTheLogOfAFailureWhenTheyRunAgain) {
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    for (const char* name : {"One.sar", "Two.sar"})
        folder.write(name, "no song");
    folder.write("Batch.xml", "{ actions = ({ action = SetConfigurationParameters; }); }");
    // This log is from before. It has to go at the beginning, yet the failures that are noted from
    // then on have to stay while the script runs again and again.
    folder.write("Batch.log.txt", "Another program has failed.\n");
    const ZKRef<ZKList> files = ZKNew<ZKList>();
    // Each song is followed by the same script, so that it runs for the song before it. It
    // succeeds after both entries of Song.sar, and neither run may wipe out the line about One.sar
    // or, at the end, that about Two.sar.
    for (const char* name : {"One.sar", "Song.sar", "Two.sar", "Song.sar"}) {
        files->addObject(pathOf(name));
        files->addObject(pathOf("Batch.xml"));
    }
    // Each of the two damaged songs brings an alert.
    answer("OK");
    answer("OK");
    application->openFiles(files);
    EXPECT_EQ(folder.read("Batch.log.txt"), "One.sar cannot be opened, and the script has not run.\n"
                                            "Two.sar cannot be opened, and the script has not run.\n");
}

TEST_F(ScriptingActionsTest, LeaveASoundWithoutContentAsItIs) {
    // The sound has no samples at all, as one that was begun and then cut off.
    writeMonoSound(pathOf("Crashed.wav"), {});
    EXPECT_THAT(getFault(R"({ action = DetectSoundfile; sourceSoundfile = "@/Crashed.wav"; })"),
                HasSubstr("Crashed.wav cannot be opened."));
    EXPECT_FALSE(pathOf("Crashed.wav.sxd")->isFile());
}

TEST_F(ScriptingActionsTest, TellWhereAnAnalysisCannotBeStoredAndGoOn) {
    // The name has 248 + 4 = 252 characters, and ".sxd" makes 256 of them. File systems in common
    // use on Linux allow 255 bytes, so the sound can be written but not its analysis.
    const std::string name = std::string(248, 'a') + ".wav"; // that of the analysis is too long
    writeMelody(name.c_str());
    const std::string sound = "sourceSoundfile = \"@/" + name + "\"; ";
    const auto detectAndRender = [&](const std::string& target) {
        return run("{ action = DetectSoundfile; " + sound + "}, { action = ProcessSoundfile; " + sound +
                   "destinationSoundfile = \"@/" + target + "\"; }");
    };
    // The second run meets a sound whose notes this process has already detected but couldn't
    // store. It must tell of that again, and both runs must still render their result.
    for (const char* target : {"At first.wav", "Once the notes are known.wav"}) {
        EXPECT_THAT(detectAndRender(target),
                    HasSubstr("Saving melody definition of " + name + " failed.  File name too long"));
        EXPECT_TRUE(pathOf(target)->isFile());
    }
    EXPECT_EQ(ZKTask::getCurrentTask()->getTerminationStatus(), EXIT_FAILURE);
    ZKTask::getCurrentTask()->setTerminationStatus(EXIT_SUCCESS);
}

// They would otherwise stop at a question when the sound is processed.
TEST_F(ScriptingActionsTest, DetectAnewWhatHasAnAnalysisOfNoUse) {
    // The first two changes spoil the stored analysis, by cutting it off and by replacing it with
    // other text. The last two leave it whole and write another melody into the sound, which the
    // analysis then no longer fits.
    const std::function<void()> changes[] = {
        [&] { std::filesystem::resize_file(folder / "Voice.wav.sxd", 10'000); },
        [&] { folder.write("Voice.wav.sxd", "no analysis at all"); },
        [&] {
            writeMelody("Voice.wav", ZKSoundFileWAVE, {{0, 1, 62}});
        },
        [&] {
            writeMelody("Voice.wav", ZKSoundFileWAVE, {{0, 0.5, 62}, {0.5, 1, 60}, {1, 1.5, 62}, {1.5, 2, 60}});
        },
    };
    for (const auto& change : changes) {
        std::filesystem::remove(folder / "Voice.wav.sxd");
        writeMelody("Voice.wav");
        // The detection happens in a child process, so this one has no notes in its memory and has
        // to read the analysis that is spoilt afterwards.
        Child anotherDay([&] {
            run(R"({ action = DetectSoundfile; sourceSoundfile = "@/Voice.wav"; })");
            return true;
        });
        ASSERT_TRUE(anotherDay.succeeds());
        change();
        answer("Redetect Sound File");
        // The answer is used up by the detection. The check behind it must then find the sound
        // ready, since no second answer is there and exactly one question is expected.
        EXPECT_EQ(run(R"({ action = DetectSoundfile; sourceSoundfile = "@/Voice.wav"; needsChecking = 0; },
                         { action = CheckIfAllSoundfilesAreReadyToProcess; shouldShowPanel = 0; })"),
                  "");
        EXPECT_EQ(takeQuestions().size(), 1U);
    }
}

TEST_F(ScriptingActionsTest, RenderSoundFilesAnew) {
    const auto getDuration = [&](const char* name) {
        const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
        file->openForReading(pathOf(name));
        // Samples per channel and second cancel out to seconds, and the cast keeps the division
        // from dropping the fraction.
        const double duration = static_cast<double>(file->getSampleCount()) / file->getSampleRate();
        file->close();
        return duration;
    };
    for (const char* name : {"One.wav", "Two.wav"})
        writeMelody(name);
    const int32_t recentCount = application->getRecentDocuments()->getCount();
    run(R"({ action = ProcessSoundfile; sourceSoundfile = "@/One.wav"; destinationSoundfile = "@/Slow.wav";
             durationFactor = 2; },
           { action = ProcessSoundfile; sourceSoundfile = "@/Two.wav"; destinationSoundfile = "@/High.wav";
             pitchOffset = 1200; })");
    // With the factor 2 a sound of 2 seconds has to last 4, within 0.3 of it. The other file
    // changes its pitch, which must not change its length.
    EXPECT_NEAR(getDuration("Slow.wav"), 2 * getDuration("One.wav"), 0.3);
    EXPECT_NEAR(getDuration("High.wav"), getDuration("Two.wav"), 0.15);
    EXPECT_EQ(application->getDocuments()->getCount(), 1); // the user's own
    EXPECT_EQ(application->getRecentDocuments()->getCount(), recentCount) << "they would drive out his songs";
}

TEST_F(ScriptingActionsTest, TellWhatTheySkipBecauseItIsThere) {
    writeMelody("Voice.wav");
    std::filesystem::create_directory(folder / "Mix");
    // The second destination has no extension, yet it is the same file: the log names New.wav,
    // which the first action has just written. The extension is thus added before the script looks
    // whether the file is there.
    EXPECT_EQ(
        run(R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/New.wav"; },
                     { action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/New"; },
                     { action = NewArrangementForProcessing; destinationFolder = "@/Mix"; })"),
        folder / "New.wav" + " already exists and has been skipped.\n" + folder / "Mix" +
            " already exists and has been skipped.\n");
}

TEST_F(ScriptingActionsTest, TellWhereAResultHasAnotherSampleRateThanItsSource) {
    for (const int32_t sampleRate : {32000, 48000}) {
        // This is one second of sound at either rate. A step of 0.05 radians per sample makes a
        // tone of about 255 Hz at 32000 samples per second and of about 382 Hz at 48000.
        std::vector<float> samples(static_cast<size_t>(sampleRate));
        for (size_t index = 0; index < samples.size(); ++index)
            samples[index] = 0.5F * std::sin(0.05F * static_cast<float>(index));
        writeMonoSound(pathOf("Tone.wav"), std::move(samples), sampleRate);
        // A source with 48000 Hz keeps its rate and the log stays empty. One with 32000 Hz comes
        // out with 44100, and that is told but doesn't stop the script.
        EXPECT_EQ(
            run(R"({ action = ProcessSoundfile; sourceSoundfile = "@/Tone.wav"; destinationSoundfile = "@/New.wav";
                           skipIfTargetExists = 0; })"),
            sampleRate == 48000 ? "" : folder / "New.wav" + " has 44100 Hz, and not the 32000 Hz of its source.\n");
        // The next round writes another tone under the same name, and the analysis of this one
        // would not belong to it.
        std::filesystem::remove(folder / "Tone.wav.sxd");
    }
}

TEST_F(ScriptingActionsTest, NeedNobodyBesideThem) {
    std::vector<float> samples(44100);
    for (size_t index = 0; index < samples.size(); ++index)
        samples[index] = 8 * std::sin(0.05F * static_cast<float>(index));
    writeMonoSound(pathOf("Loud.wav"), std::move(samples), 44100, ZKAudioFloat32);
    document->closeWindows();
    // The list is copied first, because closing a window changes the list of open ones while the
    // loop goes through it.
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKList::createWithList(ZKWindow::getOpenWindows())))
        window->close(); // also the transport bar
    run(R"({ action = ProcessSoundfile; sourceSoundfile = "@/Loud.wav"; destinationSoundfile = "@/Long.wav";
             soundFormatsFromSource = 0; sampleFormat = PCM16Int; durationFactor = 1.5; })");
    EXPECT_TRUE(pathOf("Long.wav")->isFile());
    EXPECT_EQ(application->getDocuments()->getCount(), 1) << "the program would end with its last window";
}

TEST_F(ScriptingActionsTest, TellWhatIsWrong) {
    writeMelody("Voice.wav");
    // Each script comes with a part of the alert that has to end it. Some pairs are worth a look:
    // "H 3" is no note here, a bare "@/" names the folder and no file, and a rate of 32000 is
    // refused as a wish although a source may have it.
    const std::pair<const char*, const char*> faults[] = {
        {"{ action = DetectSoundfile; }", "DetectSoundfile: sourceSoundfile not defined."},
        {R"({ action = DetectSoundfile; sourceSoundfile = "@/Lost.wav"; })", "Lost.wav does not exist."},
        {R"({ action = DetectSoundfile; sourceSoundfile = "@/Voice.wav"; lowPitchName = "H 3"; })",
         "Parameter 'lowPitchName' has invalid data!"},
        {R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/Lost/New.wav"; })",
         "No such file or directory"},
        {R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/"; })",
         "/ is invalid."},
        {R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/Voice.wav";
             skipIfTargetExists = 0; })",
         "is played by an open song."},
        {R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/New.wav";
             durationFactor = 2; tempoBPM = 60; })",
         "ProcessSoundfile: Only durationFactor OR tempoBPM can be given!"},
        {R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/New.wav";
             soundFormatsFromSource = 0; soundFileFormat = WAVE; })",
         "Parameter 'soundFileFormat' has invalid string!"},
        {R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/New.wav";
             soundFormatsFromSource = 0; sampleRate = 32000; })",
         "Parameter 'sampleRate' has invalid data!"},
        {R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/New.wav";
             soundFormatsFromSource = 0; soundFileFormat = SND; sampleFormat = PCMFloat; })",
         "A file of this kind cannot hold samples as"},
    };
    for (const auto& [actions, fault] : faults)
        EXPECT_THAT(getFault(actions), HasSubstr(fault)) << actions;
    EXPECT_FALSE(pathOf("New.wav")->isFile());
    // The faults come up at different stages, some after the source was opened. Whatever a script
    // has opened by then has to be closed again, which leaves the user's one document.
    EXPECT_EQ(application->getDocuments()->getCount(), 1) << "what they have opened would keep its sound from others";
}

TEST_F(ScriptingActionsTest, TakeNothingButASoundForOne) {
    writeMelody("Voice.wav");
    saveSongAndChangeIt();
    folder.write("Page.html", "<p>Read me</p>");
    folder.write("Script.xml", "{ actions = ({ action = nobodyKnowsThis; }); }");
    // The target is relative to the place of the link, so Link.wav leads to the song beside it.
    // Its extension promises a sound that isn't there.
    std::filesystem::create_symlink("Song.sar", folder / "Link.wav");
    // All four are files that the application can open in some way, as a song, a page or a script.
    // As the source of a sound they must be refused instead, and Script.xml must not run, which
    // would bring up an alert with another text.
    for (const char* source : {"Song.sar", "Page.html", "Script.xml", "Link.wav"})
        EXPECT_THAT(getFault(std::string("{ action = ProcessSoundfile; soundFormatsFromSource = 0; ") +
                             "sourceSoundfile = \"@/" + source + R"("; destinationSoundfile = "@/New.wav"; })"),
                    HasSubstr(std::string(source) + " cannot be opened."));
    EXPECT_FALSE(pathOf("New.wav")->isFile());
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
    // Song.sar is open with a change that is in no file. Taking it for a source must not load it
    // anew or drop that change.
    EXPECT_TRUE(document->isDocumentEdited());
}

TEST_F(ScriptingActionsTest, StopBeforeTheyTouchFilesThatAreNotReady) {
    for (const char* name : {"Voice.wav", "Damaged.wav"})
        writeMelody(name);
    Child anotherDay([&] {
        run(R"({ action = DetectSoundfile; sourceSoundfile = "@/Damaged.wav"; })");
        return true;
    });
    ASSERT_TRUE(anotherDay.succeeds());
    // Half of the analysis is missing now, while Damaged.wav itself is still a whole sound.
    std::filesystem::resize_file(folder / "Damaged.wav.sxd",
                                 std::filesystem::file_size(folder / "Damaged.wav.sxd") / 2);
    folder.write("Noise.wav", "no sound at all");
    writeMonoSound(pathOf("Crashed.wav"), {});
    const struct {
        const char *check, *file, *fault;
    } cases[] = {{"CheckIfAllSoundfilesAreReadyToProcess", "Voice.wav", "Voice.wav has to be detected first!"},
                 {"CheckIfAllSoundfilePathsAreValid", "Damaged.wav", "Damaged.wav cannot be opened!"},
                 {"CheckIfAllSoundfilePathsAreValid", "Noise.wav", "Noise.wav cannot be opened!"},
                 {"CheckIfAllSoundfilePathsAreValid", "Crashed.wav", "Crashed.wav cannot be opened!"}};
    // Each case needs a process of its own, because the answer "Quit" ends the program. The parent
    // sees its exit status and reads the log from the folder that both share.
    for (const auto& [check, file, fault] : cases) {
        Child child([&] {
            answer("Quit");
            // The check comes first, and the action behind it merely names the sound that is to be
            // looked at. It isn't carried out, as the program has ended by then.
            run(std::string("{ action = ") + check + R"(; }, { action = nothing; sourceSoundfile = "@/)" + file +
                R"("; })");
            return true; // else the program has ended
        });
        EXPECT_EQ(child.wait(), EXIT_FAILURE) << file;
        EXPECT_THAT(folder.read("Batch.log"), HasSubstr(fault));
    }
}

TEST_F(ScriptingActionsTest, TellOfSoundsThatLackTheirEnd) {
    // The same melody is written in three formats, whose headers state the length in different
    // ways. Each has to be found too short.
    for (const auto& [name, format] :
         {std::pair("Voice.wav", ZKSoundFileWAVE), {"Voice.aif", ZKSoundFileAIFF}, {"Voice.snd", ZKSoundFileSND}}) {
        writeMelody(name, format);
        const std::string check = std::string(R"({ action = CheckIfAllSoundfilePathsAreValid; shouldShowPanel = 0; },
                                                 { action = SetConfigurationParameters; sourceSoundfile = "@/)") +
                                  name + R"("; })";
        EXPECT_EQ(run(check), "");
        // The header still gives the full length, while half of the file is gone. The sound
        // remains usable, so the log tells of it and there is no alert.
        std::filesystem::resize_file(folder / name, std::filesystem::file_size(folder / name) / 2);
        EXPECT_EQ(run(check), std::string("Sound File ") + name + " is shorter than its header says.\n");
    }
}

// As by "ffmpeg -f wav -".
TEST_F(ScriptingActionsTest, LeaveSoundsInPeaceThatWereWrittenIntoAPipe) {
    writeMelody("Voice.wav");
    std::string content = folder.read("Voice.wav");
    // A program that writes into a pipe can't go back to fill in the lengths. They are the four
    // bytes at offset 4, behind "RIFF", and the four behind the word "data". Filled with FF they
    // exceed the real size by far, and still must not count as a sound that lacks its end.
    for (const size_t length : {size_t{4}, content.find("data") + 4})
        content.replace(length, 4, "\xFF\xFF\xFF\xFF");
    folder.write("Voice.wav", content);
    EXPECT_EQ(run(R"({ action = CheckIfAllSoundfilePathsAreValid; shouldShowPanel = 0; },
                     { action = SetConfigurationParameters; sourceSoundfile = "@/Voice.wav"; })"),
              "");
}

// Who goes on after the script, as by "&&", goes on only if all is done.
TEST_F(ScriptingActionsTest, TellWhoeverWaitsForThemThatTheUserHasQuit) {
    writeMelody("Voice.wav");
    Child child([&] {
        answer("Quit");
        // shouldShowPanel isn't given here, so the check shows its panel, and "Quit" ends the
        // program there.
        run(R"({ action = CheckIfAllSoundfilePathsAreValid; }, { action = nothing; sourceSoundfile = "@/Voice.wav"; })");
        return true; // else the program has ended
    });
    EXPECT_EQ(child.wait(), EXIT_FAILURE);
}

TEST_F(ScriptingActionsTest, AskForTheNotesOfAnotherTakeBeforeTheWorkBegins) {
    writeMelody("Voice.wav");
    ASSERT_TRUE(isDetectedOnAnotherDay("Voice.wav"));
    writeMelody("Voice.wav", ZKSoundFileWAVE, {{0, 1, 62}, {1, 2, 65}});
    // The child below detects the notes anew and thereby replaces the analysis in the shared
    // folder. This copy brings the old one back for the second part.
    const std::string analysis = folder.read("Voice.wav.sxd");
    Child child([&] {
        // The answers are for two questions: first about the sound that has changed, then the
        // panel of the check. Notes that were detected just now still have to be looked at, so the
        // check finds a fault and the user quits.
        answer("Redetect Sound File");
        answer("Quit");
        run(R"({ action = CheckIfAllSoundfilesAreReadyToProcess; },
               { action = nothing; sourceSoundfile = "@/Voice.wav"; })");
        return true; // else the program has ended
    });
    EXPECT_EQ(child.wait(), EXIT_FAILURE);
    EXPECT_THAT(folder.read("Batch.log"), HasSubstr("Voice.wav has to be checked first!")) << "nobody has seen them";

    folder.write("Voice.wav.sxd", analysis);
    // This time the user keeps the old notes, which were ready before. The check then has no
    // complaint, and "OK" lets the script render the sound.
    answer("Keep Notes");
    answer("OK");
    run(R"({ action = CheckIfAllSoundfilesAreReadyToProcess; },
           { action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/New.wav"; })");
    EXPECT_THAT(takeQuestions(), ElementsAre("Sound File Voice.wav has changed since its notes were detected.",
                                             "All Soundfiles are valid for Processing. Go on?"));
    EXPECT_TRUE(pathOf("New.wav")->isFile());
}

TEST_F(ScriptingActionsTest, AskAlsoAboutATakeOfAnotherLengthBeforeTheWorkBegins) {
    writeMelody("Voice.wav");
    ASSERT_TRUE(isDetectedOnAnotherDay("Voice.wav"));
    // The sound loses a quarter of its bytes, so its length no longer fits the analysis.
    std::filesystem::resize_file(folder / "Voice.wav", std::filesystem::file_size(folder / "Voice.wav") * 3 / 4);
    // The check of the paths may tell that the sound is shorter than its header says, but it must
    // neither refuse the sound nor ask about the notes. The question belongs to the other check,
    // which follows below.
    EXPECT_THAT(run(R"({ action = CheckIfAllSoundfilePathsAreValid; shouldShowPanel = 0; },
                       { action = SetConfigurationParameters; sourceSoundfile = "@/Voice.wav"; })"),
                Not(HasSubstr("cannot be opened")));
    EXPECT_THAT(takeQuestions(), IsEmpty());
    // Refusing to open the sound and detecting it anew both end in a fault, but in different ones:
    // either it can't be opened, or its new notes are still unchecked.
    for (const auto& [wish, fault] : {std::pair("Don't Open", "Voice.wav cannot be opened!"),
                                      {"Redetect Sound File", "Voice.wav has to be checked first!"}}) {
        Child child([&] {
            answer(wish);
            answer("Quit");
            run(R"({ action = CheckIfAllSoundfilesAreReadyToProcess; },
                   { action = nothing; sourceSoundfile = "@/Voice.wav"; })");
            return true; // else the program has ended
        });
        EXPECT_EQ(child.wait(), EXIT_FAILURE) << wish;
        EXPECT_THAT(folder.read("Batch.log"), HasSubstr(fault));
    }
}

TEST_F(ScriptingActionsTest, LetTheUserCheckEachAnalysis) {
    for (const char* name : {"One.wav", "Two.wav"})
        writeMelody(name);
    run(R"({ action = DetectSoundfile; sourceSoundfile = "@/One.wav"; needsChecking = 1; },
           { action = DetectSoundfile; sourceSoundfile = "@/Two.wav"; needsChecking = 1; })");
    answer("OK");
    // One.wav is named twice, but its definition has to be checked once. Two closed editors are
    // therefore enough to come to the end.
    run(R"({ action = RunDefinitionEditorForAllSoundfiles; },
           { action = DetectSoundfile; sourceSoundfile = "@/One.wav"; },
           { action = DetectSoundfile; sourceSoundfile = "@/Two.wav"; },
           { action = DetectSoundfile; sourceSoundfile = "@/One.wav"; })");
    EXPECT_THAT(takeQuestions(), ElementsAre("Start Checking Melody Definitions?"));
    // The first editor is open and the script waits for it to be closed.
    EXPECT_NE(ZKActionQueue::getRunningQueue(), nullptr);
    const auto closeEditor = [&] { application->getDocuments()->getLastObject<ZKDocument>()->closeWindows(); };
    // The first "OK" is for the question about the next definition, the second for the message
    // that all of them are checked.
    answer("OK");
    closeEditor();
    answer("OK");
    closeEditor();
    EXPECT_THAT(takeQuestions(),
                ElementsAre("Check next Melody Definition?", "All Melody Definitions have been checked!"));
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
}

// The next script would find it unchecked, and nobody knew why.
TEST_F(ScriptingActionsTest, TellWhereItCannotBeStoredThatAnAnalysisWasChecked) {
    // A folder under the name of the analysis makes it impossible to store the file there.
    std::filesystem::create_directory(folder / "Voice.wav.sxd");
    writeMelody("Voice.wav");
    const auto openDefinition = [this] {
        EXPECT_TRUE(application->openDefinitionEditorWithMelody(pathOf("Voice.wav"), nullptr));
    };
    const auto closeDefinition = [this] {
        application->getDocuments()->getLastObject<ZKDocument>()->closeWindows();
        return takeQuestions();
    };
    run(R"({ action = DetectSoundfile; sourceSoundfile = "@/Voice.wav"; needsChecking = 1; })");
    // The user opens the definition by himself and closes it without a change, while no script
    // asks for a check. There is nothing that he would lose, so no alert may come up.
    openDefinition();
    EXPECT_THAT(closeDefinition(), IsEmpty()) << "he has only had a look";
    // Now closing the editor means that the notes were checked. That has to be stored, and the
    // failure has to be told before the message that all is done.
    run(R"({ action = RunDefinitionEditorForAllSoundfiles; shouldShowPanel = 0; sourceSoundfile = "@/Voice.wav"; })");
    answer("OK");
    answer("OK");
    EXPECT_THAT(closeDefinition(), ElementsAre(HasSubstr("Saving melody definition of Voice.wav failed."),
                                               "All Melody Definitions have been checked!"));
    ZKTask::getCurrentTask()->setTerminationStatus(EXIT_SUCCESS);
}

TEST_F(ScriptingActionsTest, ArrangeFilesForTheUser) {
    writeMelody("Voice.wav");
    run(R"({ action = NewArrangementForProcessing; destinationFolder = "@/Mix"; tempo = 90; },
           { action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "Solo"; },
           { action = RunArrangementForUserEditing; })");
    SXArrangement* arrangement = application->getCurrentArrangement();
    // phrase is the arrangement of the song that the user had open before. The script has to have
    // made another one, or the checks below would look at his.
    ASSERT_TRUE(arrangement && arrangement != phrase);
    EXPECT_EQ(arrangement->getTimeTrack()->getFirstBarPosition()->getTempo(), 90);
    EXPECT_EQ(arrangement->getMelodiesWithNotes()->getFirstObject<SXMelody>()->getMelodyName()->getUTF8String(),
              "Solo");
    // RunArrangementForUserEditing has stopped the script, and the arrangement counts as the one
    // that the user edits until he closes it.
    EXPECT_TRUE(application->isEditingProcessedSoundfile());
    answer("OK");
    application->getCurrentDocument()->closeWindows();
    EXPECT_THAT(takeQuestions(), ElementsAre("Process next Sound File?"));
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
}

TEST_F(ScriptingActionsTest, LeaveTheSongAloneToWhichTheUserTurnsMeanwhile) {
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    const int32_t melodyCount = phrase->getMelodiesWithNotes()->getCount();
    chooser.answer = {folder / "Song.sar"};
    writeMelody("Voice.wav");
    // ZKOpenDocument brings the user's own song to the front in the middle of the script. The
    // sound and the request to edit still have to go to the arrangement that was begun before, not
    // to the song that is current now.
    run(R"({ action = NewArrangementForProcessing; destinationFolder = "@/Mix"; },
           { action = ZKOpenDocument; },
           { action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "Solo"; },
           { action = RunArrangementForUserEditing; })");
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), melodyCount);
    EXPECT_NE(application->getCurrentArrangement(), phrase);
    EXPECT_TRUE(application->isEditingProcessedSoundfile());
    answer("OK");
    application->getCurrentDocument()->closeWindows();
}

// The next actions would change, save over and close the song that the user has in front.
TEST_F(ScriptingActionsTest, LeaveTheSongOfTheUserAloneWhereTheirArrangementWasMadeBefore) {
    saveSongAndChangeIt();
    const std::string former = folder.read("Song.sar");
    const auto getTempo = [this] { return phrase->getTimeTrack()->getFirstBarPosition()->getTempo(); };
    const double tempo = getTempo();
    std::filesystem::create_directory(folder / "Mix");
    writeMelody("Voice.wav");
    const std::string begin = R"({ action = NewArrangementForProcessing; destinationFolder = "@/Mix"; })";
    // All actions here after the rendering are harmful to the wrong song: they would halve its
    // tempo, save over its file and close it. The one in between, which needs no song, leaves
    // New.wav as proof that the script has come past the missing arrangement.
    const std::string rest = R"(, { action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav";
                                    destinationSoundfile = "Solo"; },
        { action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/New.wav"; },
        { action = SXArrTakeHalfTempoAction; }, { action = ZKSaveDocument; }, { action = ZKCloseDocument; })";
    // The second round lets another script begin the arrangement. That it was left out there has
    // to be known in the script that goes on afterwards.
    folder.write("Begin.xml", "{ actions = ({ action = NewArrangementForProcessing; destinationFolder = \"" +
                                  folder / "Mix" + "\"; }); }");
    for (const std::string& first : {begin, std::string("{ action = ZKOpenScript; }")}) {
        chooser.answer = {folder / "Begin.xml"};
        run(first + rest);
        // remove() also clears the file away, since the second round would skip a result that
        // exists.
        EXPECT_TRUE(std::filesystem::remove(folder / "New.wav")) << "it has gone on";
        EXPECT_EQ(getTempo(), tempo);
        EXPECT_TRUE(folder.read("Song.sar") == former);
        ASSERT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
    }
    // The new document comes after the missing arrangement, so ZKCloseDocument closes it.
    // ZKSaveDocument is then again for the missing arrangement and must not write the user's song,
    // whose change is still unsaved.
    run(begin + ", { action = ZKNewDocument; }, { action = ZKCloseDocument; }, { action = ZKSaveDocument; }");
    EXPECT_EQ(application->getDocuments()->getCount(), 1) << "the new one is theirs";
    EXPECT_TRUE(folder.read("Song.sar") == former);
}

TEST_F(ScriptingActionsTest, KeepTheirSettingsToThemselves) {
    run("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }");
    document->getArrangement()->addNewTrack();
    takeUndoTitle();
    // The script that switched the question off has ended, and its setting must have ended with
    // it. "Cancel" is the answer for the question that is therefore due again.
    answer("Cancel");
    EXPECT_FALSE(document->shouldCloseDocument(nullptr));
    EXPECT_THAT(takeQuestions(), ElementsAre("Document has changes."));

    // A mix that is there already is left out; the next one isn't.
    writeMelody("Voice.wav");
    std::filesystem::create_directory(folder / "Mix");
    run(R"({ action = NewArrangementForProcessing; destinationFolder = "@/Mix"; })");
    EXPECT_EQ(application->getDocuments()->getCount(), 1);
    const int32_t trackCount = phrase->getMelodiesWithNotes()->getCount();
    // The script before has left out its arrangement. This one has none, so its sound goes to the
    // song in front, and nothing may be left over that would make it skip the action.
    run(R"({ action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "Solo"; })");
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), trackCount + 1);
}

TEST_F(ScriptingActionsTest, CloseWhatTheyHaveChangedButNotWhatTheUserHas) {
    // The sound that is added is the script's own change. Whether the song closes without a
    // question depends on what else has changed in it before.
    constexpr char changeAndClose[] =
        R"({ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; },
           { action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "Solo"; },
           { action = ZKCloseDocument; })";
    writeMelody("Voice.wav");
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    const auto change = [&] {
        document->getArrangement()->addNewTrack();
        takeUndoTitle();
    };
    const auto isOpen = [&] { return application->getDocuments()->containsObjectIdenticalTo(document); };
    change();
    answer("Cancel");
    // The user's track is still unsaved, so the song can't be closed without asking, although the
    // script has switched the question off and has itself changed the song too.
    run(changeAndClose);
    EXPECT_THAT(takeQuestions(), ElementsAre("Song.sar has changes."));
    EXPECT_TRUE(isOpen());
    Child anotherDay([&] {
        answer("Cancel");
        run("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, "
            "{ action = ZKTerminateApplication; }");
        // This line is reached if quitting was cancelled. Success of the child alone wouldn't show
        // that, since a program that quits may end with success as well.
        folder.write("Still here", "");
        return true;
    });
    ASSERT_TRUE(anotherDay.succeeds());
    EXPECT_TRUE(pathOf("Still here")->isFile());

    change();
    // Here the script saves first, and the user's change is in the file by that. What remains is
    // the sound that the script has added itself, which it may drop without a question.
    run(std::string("{ action = ZKSaveDocument; }, ") + changeAndClose);
    EXPECT_THAT(takeQuestions(), IsEmpty());
    EXPECT_FALSE(isOpen());
}

TEST_F(ScriptingActionsTest, KeepWhatTheUserHadChangedAlsoWhenTheyHaveRunAnotherOne) {
    saveSongAndChangeIt();
    // The inner script does nothing at all. Still, the change from before must count as the user's
    // after it, and not as something that the scripts have done.
    folder.write("Other.xml", "{ actions = (); }");
    chooser.answer = {folder / "Other.xml"};
    answer("Cancel");
    run(R"({ action = ZKOpenScript; },
           { action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; },
           { action = ZKCloseDocument; })");
    EXPECT_THAT(takeQuestions(), ElementsAre("Song.sar has changes."));
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsTest, CloseWhatTheyHaveChangedAlsoWhenTheyHaveRunAnotherOne) {
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    // The inner script asks for the question to be switched on. That is for itself; once it has
    // ended, the setting of the outer one holds again, and the added sound still counts as the
    // outer script's own change.
    folder.write("Other.xml",
                 "{ actions = ({ action = SetConfigurationParameters; shouldCheckChangedDocuments = 1; }); }");
    chooser.answer = {folder / "Other.xml"};
    writeMelody("Voice.wav");
    run(R"({ action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "Solo"; },
           { action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; },
           { action = ZKOpenScript; },
           { action = ZKCloseDocument; })");
    EXPECT_THAT(takeQuestions(), IsEmpty());
    EXPECT_FALSE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsTest, CloseWhatAnotherOneHasChangedThatTheyHaveRunUnlessThatWantsTheUserToBeAsked) {
    writeMelody("Voice.wav");
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    // The inner script adds a sound and closes the song, while the outer one has switched the
    // question off. The settings passed in come first in the inner script and may override that.
    const auto runOther = [&](const std::string& settings) {
        folder.write("Other.xml", "{ actions = (" + settings +
                                      "{ action = AddSoundfileForProcessing; sourceSoundfile = \"" +
                                      folder / "Voice.wav" +
                                      "\"; destinationSoundfile = Solo; }, { action = ZKCloseDocument; }); }");
        chooser.answer = {folder / "Other.xml"};
        run("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, { action = ZKOpenScript; }");
        return application->getDocuments()->containsObjectIdenticalTo(document);
    };
    answer("Cancel");
    // With a setting of its own the inner script has the user asked. Without one, as in the call
    // below, it takes over what the outer script has set, and the song closes at once.
    EXPECT_TRUE(runOther("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 1; }, "));
    EXPECT_THAT(takeQuestions(), ElementsAre("Song.sar has changes."));
    // Saving makes the song unchanged again, so the second round starts like the first.
    ASSERT_TRUE(document->save());
    EXPECT_FALSE(runOther(""));
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

TEST_F(ScriptingActionsTest, CloseNothingThatAnotherOneHasNotComeToSave) {
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    // The inner script fails at its first action and never gets to its save. The outer one was to
    // close a song that is saved by then, so it has to end too, or the added sound would be lost.
    folder.write("Save.xml", R"({ actions = (
        { action = DetectSoundfile; sourceSoundfile = "/no such sound.wav"; }, { action = ZKSaveDocument; }); })");
    chooser.answer = {folder / "Save.xml"};
    writeMelody("Voice.wav");
    answer("OK");
    run(R"({ action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "Solo"; },
           { action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; },
           { action = ZKOpenScript; },
           { action = ZKCloseDocument; })");
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("does not exist")));
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsTest, CloseNothingThatAnotherOneCouldNotSave) {
    writeMelody("Voice.wav");
    folder.write("Save.xml", "{ actions = ({ action = ZKSaveDocument; }); }"); // and nobody says where
    chooser.answer = {folder / "Save.xml"};
    // The failure is told in both logs: the inner script couldn't save, and the outer one ends for
    // the same reason before it comes to the setting and the close.
    EXPECT_EQ(
        run(R"({ action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "Solo"; },
               { action = ZKOpenScript; },
               { action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; },
               { action = ZKCloseDocument; })"),
        "The document has not been saved.\n");
    EXPECT_EQ(folder.read("Save.log.txt"), "The document has not been saved.\n");
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
}

// The next actions would change, save or close another song than they are meant for.
TEST_F(ScriptingActionsTest, EndWhereAnActionComesToNothing) {
    saveSongAndChangeIt();
    folder.write("Damaged.sar", "no song");
    folder.write("Damaged.wav", "no sound");
    folder.write("No.wav", "no sound either");
    folder.write("Damaged.xml", "no script");
    folder.write("Damaged.mid", "no notes");
    // The list of tracks is empty, so this is a proper MIDI file that has no tempo to take.
    SXMidiFile::writeTracksToPath(ZKList::createWithObjects(ZKNew<ZKList>().autorelease()), pathOf("No tempo.mid"));
    folder.write("Page.html", "<p>Read me</p>");
    folder.write("Save.xml", "{ actions = ({ action = ZKSaveDocument; }); }");
    folder.write("Quit.xml", "{ actions = ({ action = ZKTerminateApplication; }); }");
    folder.write("Unknown.xml", "{ actions = ({ action = nobodyKnowsThis; }); }");
    folder.write("Lost.xml", "{ actions = ({ action = DetectSoundfile; sourceSoundfile = \"/Lost.wav\"; }); }");
    constexpr char lost[] = "Running script failed: DetectSoundfile: /Lost.wav does not exist.\n";
    // Each case has the action that comes to nothing, the files that are chosen for it, the
    // buttons that answer its questions in their order, and the exact log. With no files, the
    // chooser is left without a choice. Of Lost.xml and Save.xml the first one fails, so the
    // second must not run and save the song.
    const struct {
        const char* action;
        std::vector<const char*> files; ///< that the user chooses
        std::vector<const char*> buttons;
        const char* log;
    } cases[] = {
        {"ZKOpenDocument", {}, {}, "No document has been chosen.\n"},
        {"ZKOpenDocument", {"Page.html"}, {}, "No document has been chosen.\n"},
        {"ZKOpenDocument", {"Damaged.sar"}, {"OK"}, "Damaged.sar cannot be opened.\n"},
        {"ZKOpenDocument", {"Damaged.xml"}, {"OK"}, "Damaged.xml could not run.\n"},
        {"ZKOpenDocument", {"Lost.xml", "Save.xml"}, {"OK"}, lost},
        {"ZKOpenScript", {}, {}, "No script has been chosen.\n"},
        {"ZKOpenScript", {"Damaged.xml"}, {"OK"}, "Damaged.xml could not run.\n"},
        {"ZKOpenScript", {"Lost.xml"}, {"OK"}, lost},
        {"ZKOpenScript", {"Unknown.xml"}, {"Stop"}, "Action 'nobodyKnowsThis' was not handled.\n"},
        {"ZKOpenScript", {"Quit.xml"}, {"Cancel"}, "The script was ended before it had done all.\n"},
        {"ZKTerminateApplication", {}, {"Cancel"}, "The script was ended before it had done all.\n"},
        {"SXOpenMelodyDefinitionAction", {}, {}, "No melody definition has been chosen.\n"},
        {"SXAddMelodyAction", {}, {}, "No sound has been chosen.\n"},
        {"SXAddMelodyAction", {"Damaged.wav", "No.wav"}, {"OK", "OK"}, "Not imported: Damaged.wav, No.wav.\n"},
        {"SXTakeTimeFromMidiFileAction", {}, {}, "The song has kept its tempo.\n"},
        {"SXTakeTimeFromMidiFileAction", {"Damaged.mid"}, {"OK"}, "The song has kept its tempo.\n"},
        {"SXTakeTimeFromMidiFileAction", {"No tempo.mid"}, {"OK"}, "The song has kept its tempo.\n"},
        {"ZKSaveDocumentAs", {}, {}, "The document has not been saved.\n"},
        {"performRevert", {}, {"Cancel"}, "The document has not been reverted.\n"},
        {"ZKCloseDocument", {}, {"Cancel"}, "The document has not been closed.\n"},
        {"ZKCloseDocumentWindow", {}, {"Cancel"}, "The document has not been closed.\n"},
    };
    for (const auto& [action, files, buttons, log] : cases) {
        SCOPED_TRACE(log);
        // A failure of the case before would otherwise pass for one of this case.
        ZKTask::getCurrentTask()->setTerminationStatus(EXIT_SUCCESS);
        chooser.answer.clear();
        for (const char* file : files)
            chooser.answer.push_back(folder / file);
        for (const char* button : buttons)
            answer(button);
        // ZKSaveDocument is there as a probe. If the script went on past the failed action, it
        // would save the song, and the check for unsaved changes below would fail.
        EXPECT_EQ(run(std::string("{ action = ") + action + "; }, { action = ZKSaveDocument; }"), log);
        EXPECT_TRUE(document->isDocumentEdited());
        EXPECT_EQ(ZKTask::getCurrentTask()->getTerminationStatus(), EXIT_FAILURE);
    }
}

TEST_F(ScriptingActionsTest, EndWhereTheUserGivesUpAnExport) {
    // The export shows a panel within run(), so the button has to be pressed from there, while the
    // script is at work.
    desktop.later([this] { pressButton(desktop, "Cancel"); });
    EXPECT_EQ(run("{ action = SXExportAudioAction; }, { action = ZKCloseDocument; }"),
              "The arrangement has not been exported.\n");
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
    chooser.answer = {folder / "Song.wav"};
    // The second round confirms the export with a path at hand. The close behind it is then
    // reached, which shows that it was the cancelling that ended the first script.
    desktop.later([this] { pressButton(desktop, "Save As ..."); });
    EXPECT_EQ(run("{ action = SXExportAudioAction; }, { action = ZKCloseDocument; }"), "");
    EXPECT_FALSE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsTest, GoOnWithTheSongThatTheUserChooses) {
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    document->closeWindows();
    folder.write("Damaged.sar", "no song");
    // One of the chosen files can't be opened, and "OK" answers the alert about it. The other one
    // is a song, and that is enough for the script to go on with it.
    chooser.answer = {folder / "Damaged.sar", folder / "Song.sar"};
    answer("OK");
    writeMelody("Voice.wav");
    EXPECT_EQ(run(R"({ action = ZKOpenDocument; },
                     { action = AddSoundfileForProcessing; sourceSoundfile = "@/Voice.wav";
                       destinationSoundfile = "Solo"; })"),
              "");
    // One melody comes from the file and the other is the sound that was just added, so the script
    // works on the song that was opened.
    EXPECT_EQ(application->getCurrentArrangement()->getMelodiesWithNotes()->getCount(), 2);
}

TEST_F(ScriptingActionsTest, EndWhereAFileIsRefusedWhileAnotherOneWaitsForTheUser) {
    saveSongAndChangeIt();
    writeMelody("Voice.wav");
    // The second action finds the analysis that the first one needed for its result, and its line
    // in the log serves as a sign that this script has run to its end.
    folder.write("Edit.xml", "{ actions = ({ action = ProcessSoundfile; shouldAllowUserEditing = 1; "
                             "sourceSoundfile = \"" +
                                 folder / "Voice.wav" + "\"; destinationSoundfile = \"" + folder / "New.wav" +
                                 "\"; }, { action = DetectSoundfile; sourceSoundfile = \"" + folder / "Voice.wav" +
                                 "\"; }); }");
    folder.write("Damaged.sar", "no song");
    chooser.answer = {folder / "Edit.xml", folder / "Damaged.sar"};
    answer("OK");
    // The outer script ends at the damaged song and doesn't save. The inner one is still waiting
    // for the user at that time and must not be ended along with it.
    EXPECT_EQ(run("{ action = ZKOpenDocument; }, { action = ZKSaveDocument; }"), "Damaged.sar cannot be opened.\n");
    answer("OK");
    application->getArrangementDocuments()->getLastObject<ZKDocument>()->closeWindows();
    EXPECT_THAT(folder.read("Edit.log.txt"), HasSubstr("already been detected")) << "it has gone on";
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
    EXPECT_TRUE(document->isDocumentEdited());
}

// Its sounds are looked at anew, and what has changed in them is not in its file.
TEST_F(ScriptingActionsTest, GoOnWithASongThatDiffersFromItsFileOnceItIsReverted) {
    saveSongAndChangeIt();
    // The user's song plays this sound, and its notes are others now than those that were
    // analysed. Reverting the song brings up the question about them.
    writeMelody("Lead.wav", ZKSoundFileWAVE, {{0, 0.5, 62}, {0.5, 1, 60}, {1, 1.5, 62}, {1.5, 2, 60}});
    answer("Revert");
    // The new notes make the song differ from its file as soon as it is reverted. The script must
    // not take that for a failed revert, so its log has to stay empty.
    answer("Redetect Sound File");
    EXPECT_EQ(run("{ action = performRevert; }, { action = SetConfigurationParameters; }"), "");
    EXPECT_EQ(takeQuestions().size(), 2U);
    EXPECT_TRUE(document->isDocumentEdited());
}

TEST_F(ScriptingActionsTest, AskForWhatTheUserEditsInOneThatAnotherOneHasRun) {
    writeMelody("Voice.wav");
    folder.write("Edit.xml", "{ actions = ({ action = ProcessSoundfile; shouldAllowUserEditing = 1; "
                             "sourceSoundfile = \"" +
                                 folder / "Voice.wav" + "\"; destinationSoundfile = \"" + folder / "New.wav" +
                                 "\"; }); }");
    chooser.answer = {folder / "Edit.xml"};
    // The question is switched off in the outer script, while the inner one hands the result to
    // the user. What he adds to it is his own work, so closing the result has to ask him all the
    // same.
    run("{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, { action = ZKOpenScript; }");
    const ZKRef<SXArrangementDocument> result =
        application->getArrangementDocuments()->getLastObject<SXArrangementDocument>();
    ASSERT_NE(result, document);
    result->getArrangement()->addNewTrack();
    result->getUndoManager()->closeCurrentFrame();
    answer("Cancel");
    EXPECT_FALSE(result->shouldCloseDocument(nullptr));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("has changes.")));
    answer("OK");
    result->closeWindows();
}

TEST_F(ScriptingActionsTest, AddToTheArrangementOfTheOneThatHasRunThem) {
    writeMelody("Voice.wav");
    // The inner script has no arrangement of its own. Its sound has to go to the one that the
    // outer script has begun, and not to the user's song, whose number of melodies is compared
    // below.
    folder.write("Add.xml", "{ actions = ({ action = AddSoundfileForProcessing; sourceSoundfile = \"" +
                                folder / "Voice.wav" + "\"; destinationSoundfile = Solo; }); }");
    chooser.answer = {folder / "Add.xml"};
    const int32_t melodyCount = phrase->getMelodiesWithNotes()->getCount();
    run(R"({ action = NewArrangementForProcessing; destinationFolder = "@/Mix"; }, { action = ZKOpenScript; },
           { action = RunArrangementForUserEditing; })");
    EXPECT_TRUE(application->isEditingProcessedSoundfile());
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), melodyCount);
    answer("OK");
    application->getCurrentDocument()->closeWindows();
}

TEST_F(ScriptingActionsTest, LetTheUserChangeEachResult) {
    for (const char* name : {"One.wav", "Two.wav"})
        writeMelody(name);
    run(R"({ action = ProcessSoundfile; sourceSoundfile = "@/One.wav"; destinationSoundfile = "@/First.wav";
             pitchOffset = 200; shouldAllowUserEditing = 1; },
           { action = ProcessSoundfile; sourceSoundfile = "@/Two.wav"; destinationSoundfile = "@/Second.wav";
             shouldAllowUserEditing = 1; })");
    // The script stops twice. Closing the first result opens the second one within the same call,
    // so the last document is the right one in either round.
    for (const char* name : {"First.wav", "Second.wav"}) {
        auto* result = application->getDocuments()->getLastObject<ZKDocument>();
        ASSERT_EQ(result->getWindowControllers()->getCount(), 1) << "one editor";
        application->processPendingUpdates(); // as after each of his steps
        // The title is that of the destination, not of the source that was rendered.
        EXPECT_EQ(result->getWindowControllers()
                      ->getFirstObject<ZKWindowController>()
                      ->getWindow()
                      ->getTitle()
                      ->getUTF8String(),
                  std::string(name));
        EXPECT_NE(ZKActionQueue::getRunningQueue(), nullptr);
        answer("OK");
        result->closeWindows();
        // The same question comes after the last result as well, although nothing is left to
        // process.
        EXPECT_THAT(takeQuestions(), ElementsAre("Process next Sound File?"));
    }
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
}

// Who has discarded the result is not asked for it again.
TEST_F(ScriptingActionsTest, LetTheUserGoOnLater) {
    writeMelody("One.wav");
    run(R"({ action = ProcessSoundfile; sourceSoundfile = "@/One.wav"; destinationSoundfile = "@/First.wav";
             shouldAllowUserEditing = 1; },
           { action = ZKCloseDocument; })");
    // The user's song has no changes any more, so nothing but the script stands in the way of
    // quitting.
    document->clearUndoHistory();
    auto* result = application->getDocuments()->getLastObject<SXArrangementDocument>();
    result->getArrangement()->addNewTrack();
    const auto goOnLater = [&] {
        answer("Go on later...");
        result->closeWindows();
    };
    // The statement runs in a process of its own, which ends there with a failure as the rest of
    // the script wasn't done. In this process nothing was closed and the answer was not used, so
    // the script still waits.
    EXPECT_EXIT(goOnLater(), ExitedWithCode(EXIT_FAILURE), "") << "there is more to do";
    answer("OK");
    // The added track brings up no question although it was not saved: the one answer is for going
    // on with the script.
    result->closeWindows();
}

// He has put off the rest, and stays to save something else.
TEST_F(ScriptingActionsTest, TellWhatIsLeftWhereTheUserGoesOnLaterButDoesNotQuit) {
    writeMelody("One.wav");
    run(R"({ action = ProcessSoundfile; sourceSoundfile = "@/One.wav"; destinationSoundfile = "@/First.wav";
             shouldAllowUserEditing = 1; },
           { action = ZKCloseDocument; })");
    // This change is in no file, so quitting leads to a question, which is answered with "Cancel"
    // below. The program then stays.
    document->getArrangement()->addNewTrack();
    takeUndoTitle();
    answer("Go on later...");
    answer("Cancel");
    application->getDocuments()->getLastObject<ZKDocument>()->closeWindows();
    // The script is over all the same. It had a ZKCloseDocument left, so that is told and counts
    // as a failure, and the user's song is not closed.
    EXPECT_EQ(folder.read("Batch.log"), "The script was ended before it had done all.\n");
    EXPECT_EQ(ZKTask::getCurrentTask()->getTerminationStatus(), EXIT_FAILURE);
    EXPECT_EQ(ZKActionQueue::getRunningQueue(), nullptr);
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsTest, LetTheUserFinishBeforeAnotherOneBegins) {
    for (const char* name : {"One.wav", "Two.wav"})
        writeMelody(name);
    run(R"({ action = ProcessSoundfile; sourceSoundfile = "@/One.wav"; destinationSoundfile = "@/First.wav";
             shouldAllowUserEditing = 1; },
           { action = DetectSoundfile; sourceSoundfile = "@/Two.wav"; })");
    // The second script would close a document at once, while the first one still has something
    // open for the user.
    folder.write("Other.xml", "{ actions = ({ action = ZKCloseDocument; }); }");
    answer("OK");
    // It is refused with an alert and doesn't wait for its turn. The same call succeeds at the
    // end, when the first script is done.
    EXPECT_FALSE(application->openDocumentWithFilePath(pathOf("Other.xml")));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Another script waits")));
    answer("OK");
    application->getDocuments()->getLastObject<ZKDocument>()->closeWindows();
    EXPECT_THAT(takeQuestions(), ElementsAre("Process next Sound File?"));
    // The first script has gone on to its second action, unharmed by the attempt in between.
    EXPECT_TRUE(pathOf("Two.wav.sxd")->isFile());
    EXPECT_TRUE(application->openDocumentWithFilePath(pathOf("Other.xml")));
}

TEST_F(ScriptingActionsTest, KeepWhatTheUserChangesWhileTheyWait) {
    writeMelody("Voice.wav");
    chooser.answer = {folder / "Song.sar"};
    document->getArrangement()->addNewTrack();
    ASSERT_TRUE(document->save());
    run(R"({ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; },
           { action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav"; destinationSoundfile = "@/First.wav";
             shouldAllowUserEditing = 1; },
           { action = SXArrTakeHalfTempoAction; }, { action = ZKCloseDocument; })");
    const ZKRef<SXArrangementDocument> result =
        application->getArrangementDocuments()->getLastObject<SXArrangementDocument>();
    // The user changes both documents while the script waits: his own song and the result that he
    // was given.
    for (SXArrangementDocument* changed : {document.get(), result.get()}) {
        changed->getArrangement()->addNewTrack();
        changed->getUndoManager()->closeCurrentFrame();
    }
    application->processPendingUpdates(); // as after each of his steps
    // The result may be closed without a question, as the script that waits for it has switched
    // that off itself. Where the setting comes from an outer script,
    // AskForWhatTheUserEditsInOneThatAnotherOneHasRun expects the question.
    EXPECT_TRUE(result->shouldCloseDocument(nullptr));
    answer("OK");
    // The script goes on to halve the tempo and to close the song. That holds the user's track as
    // well, so he is asked despite the setting, and "Cancel" keeps the song open.
    answer("Cancel");
    result->closeWindows();
    EXPECT_THAT(takeQuestions(), ElementsAre("Process next Sound File?", "Song.sar has changes."));
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(ScriptingActionsTest, LetTheUserSaveWhatTheyWereToSaveOnceHeClosesIt) {
    writeMelody("Voice.wav");
    const std::string dontAsk = "{ action = SetConfigurationParameters; shouldCheckChangedDocuments = 0; }, ";
    const std::string edit = R"({ action = ProcessSoundfile; sourceSoundfile = "@/Voice.wav";
                                  destinationSoundfile = "@/New.wav"; shouldAllowUserEditing = 1; }, )";
    const std::string save = "{ action = ZKSaveDocument; }, ", close = "{ action = ZKCloseDocument; }";
    // The flag tells whether the save behind the edit is meant for the result. It is in the last
    // case alone: the first has no save, and in the second the script has a new song of its own to
    // save.
    const std::pair<std::string, bool> cases[] = {{edit + close, false},
                                                  {"{ action = ZKNewDocument; }, " + edit + save + close, false},
                                                  {edit + save + close, true}};
    for (const auto& [actions, isToBeSaved] : cases) {
        SCOPED_TRACE(actions);
        chooser.answer = {folder / "Own.sar"};
        run(dontAsk + actions);
        const ZKRef<SXArrangementDocument> result =
            application->getArrangementDocuments()->getLastObject<SXArrangementDocument>();
        result->getArrangement()->addNewTrack();
        result->getUndoManager()->closeCurrentFrame();
        if (isToBeSaved) {
            // The number differs from the usual codes for success and failure, so it can't be
            // mistaken for the end of a process in which terminate() had its way.
            constexpr int hasStayed = 42;
            Child quitting([&] {
                answer("Cancel");
                application->terminate(); // ends the process where nobody is asked
                // This is reached if the question came up and was cancelled. _exit() ends the
                // child at once with the code, without running the handlers for a normal exit.
                _exit(takeQuestions().size() == 1 ? hasStayed : EXIT_FAILURE);
                return true;
            });
            EXPECT_EQ(quitting.wait(), hasStayed);
            answer("Discard");
        }
        EXPECT_TRUE(result->shouldCloseDocument(nullptr));
        // The flag counts as 1 or 0 here: one question where the result was to be saved, none
        // elsewhere.
        EXPECT_THAT(takeQuestions(), SizeIs(isToBeSaved));
        answer("OK");
        result->closeWindows();
        // The question about going on is taken away here, so that the next case counts its own
        // questions from zero.
        takeQuestions();
    }
}

} // namespace
