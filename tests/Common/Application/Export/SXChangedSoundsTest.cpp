/*
 * Changes recordings on disk while a song that uses them is open, and checks what the program then
 * asks, plays, exports, saves and takes back. Questions and panels hold up the call that opens
 * them, so their answers are scheduled on the desktop before that call is made. A test usually
 * changes a file, triggers a command with a prepared answer, and compares the text of the
 * question, the number of notes or the level of the exported sound. Undo frames are closed before
 * a change, so that undo takes back the new notes and nothing earlier.
 */
#include "Common/Application/Export/SXAudioExport.h"
#include "Common/Application/Help/SXOnlineHelp.h"
#include "Common/Application/Surfaces/SXRemoteMixerLogic.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "tests/Common/Application/Export/SampleExports.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"

#include <gmock/gmock.h>

#include <deque>
#include <filesystem>

using namespace testing;

namespace {

/// What another program makes of a recording while its song is open.
class SXChangedSoundsTest : public Test, protected SampleExports {
protected:
    /// Into the file itself, as many programs do: the former sound is gone.
    void writeOver(double key, double duration) {
        // A single tone fills the whole file, so detecting it again gives one note where the
        // former recording had four. Key 50 is found as pitch 5000, key 53 as 5300.
        const SampleTone tone[] = {{0, duration, key}};
        writeMonoSound(pathOf("New.wav"), renderTones(tone, duration, sampleRate), sampleRate);
        folder.write("Lead.wav", folder.read("New.wav"));
    }
    // Looks for an alert once in each turn of the desktop, presses the next button when one is
    // showing, and schedules itself again until no buttons are left. The list must not be empty
    // when an alert shows. Each round passes on its own copy of the remaining buttons, and
    // lastAlert ends up with the text of the alert answered last.
    void answerNextAlerts(std::deque<const char*> buttons) {
        desktop.later([this, buttons]() mutable {
            if (program->getApplication()->isShowingAlert()) {
                lastAlert = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
                pressButton(desktop, buttons.front());
                buttons.pop_front();
            }
            if (!buttons.empty())
                answerNextAlerts(buttons);
        });
    }
    /// The panel of an export that has failed stays open.
    void giveUpAfterAlert() {
        // Waits turn by turn until the alert is there. Cancel is left to a later turn, because the
        // export panel can be reached only after the alert has been dismissed by OK.
        desktop.later([this] {
            if (!program->getApplication()->isShowingAlert())
                return giveUpAfterAlert();
            lastAlert = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
            pressButton(desktop, "OK");
            desktop.later([this] { pressButton(desktop, "Cancel"); });
        });
    }
    // Returns the text of the first open window at the time the export waits for an answer. Where
    // nothing is asked this is the text of some other window and not an empty one, so the tests
    // look for the question in it or for its absence. The block refers to the local text and
    // therefore has to run before performAction() returns.
    std::string exportWith(const char* button) {
        std::string text;
        desktop.later([&] {
            text = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
            pressButton(desktop, button);
            confirmLater("Song.wav");
        });
        document->performAction(ZKAction::actionWithName("SXExportAudioAction"_zk));
        return text;
    }
    /// What he is asked when he wants to hear the song.
    std::string playWith(const char* button, const char* command = "SXTogglePlayingAction") {
        // Handing over a function selects the overload below, which does the waiting and the
        // checks for every way of starting.
        return playWith(button, [=, this] {
            program->getApplication()->sendAction(ZKAction::actionWithName(ZKString::createWithCString(command)));
        });
    }
    // The command itself is the same for any link; what makes this one play is the entry "play" in
    // its user info, which the help is given to carry out.
    std::string playByLinkWith(const char* button) {
        ZKAction* link = ZKAction::actionWithName("SXNullAction"_zk);
        link->getUserInfo()->setObjectForKey("1"_zk, "play"_zk);
        return playWith(button, [=] { ZKNew<SXOnlineHelp>()->performLinkAction(link); });
    }
    // Registers the answer first, since play() does not return while a question is open. If
    // nothing waits, the block never runs and the text stays empty, so an empty result means that
    // nothing was asked. In either case the song has to be playing afterwards.
    std::string playWith(const char* button, const std::function<void()>& play) {
        std::string text;
        desktop.whenWaitedFor([&] {
            text = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
            pressButton(desktop, button);
        });
        play();
        // The block refers to locals of this call and must not be left behind for a later wait.
        desktop.whenWaitedFor(nullptr);
        EXPECT_TRUE(program->getApplication()->isPlaying());
        // Ends the playing again, so that the next call to playWith() starts from rest.
        desktop.pressKey(platform::Key::Space, u" ");
        return text;
    }
    /// As an editor does that saves a new file and gives it the name of the former one.
    void replace(double key, double duration) {
        // The new file takes the place of the former one under its name, and nothing is written
        // into the former one. Whoever has that one open can go on reading it, which is not so
        // after writeOver().
        const SampleTone tone[] = {{0, duration, key}};
        writeMonoSound(pathOf("New.wav"), renderTones(tone, duration, sampleRate), sampleRate);
        std::filesystem::rename(folder / "New.wav", folder / "Lead.wav");
    }
    /// A long recording, in which only one note is another.
    void sing(double key) {
        writeMonoSound(pathOf("New.wav"), renderSolo(key, sampleRate), sampleRate);
        // Each take gets a time ten seconds after the one before, counted from that of Lead.wav.
        // Takes written in quick succession could otherwise carry the same time and not be told
        // apart by it.
        std::filesystem::last_write_time(folder / "New.wav", written += std::chrono::seconds(10));
        std::filesystem::rename(folder / "New.wav", folder / "Solo.wav");
    }
    /// What he is asked last.
    std::string openSongAgain(std::deque<const char*> buttons) {
        // The document is closed, released and drained from the pool before the song is opened, so
        // that it is read from disk and not met in memory. lastAlert is cleared first, so that an
        // empty result means that no alert came.
        document->closeWindows();
        document = nullptr;
        ZKAutoreleasePool::getCurrentPool()->drain();
        lastAlert.clear();
        answerNextAlerts(std::move(buttons));
        program->open({folder / "Song.sar"});
        // The document opened last is at the end of the list. It becomes the one that phrase() and
        // the export helpers work on.
        document = program->getApplication()->getDocuments()->getLastObject<SXArrangementDocument>();
        editDocument();
        return lastAlert;
    }
    /// Whoever stands there can't answer.
    void startAtDevice(const std::function<void()>& press) {
        // A question here is the failure itself. It is answered all the same, as the test would
        // otherwise wait for ever.
        desktop.whenWaitedFor([this] {
            ADD_FAILURE() << "He is asked.";
            pressButton(desktop, "Keep Notes");
        });
        press();
        desktop.whenWaitedFor(nullptr);
        EXPECT_TRUE(program->getApplication()->isPlaying());
        program->getApplication()->stopPlaying();
    }
    void startByPad(const char* command) {
        ZKAction* action = ZKAction::actionWithName(ZKString::createWithCString(command));
        // The time in the user info is all that sets this action apart from the same command sent
        // by playWith(), where a question is allowed.
        action->getUserInfo()->setObjectForKey(ZKNumber::createWithDouble(0), "ZKAudioSystemTimeKey"_zk);
        startAtDevice([&] { program->getApplication()->sendAction(action); });
    }
    // Takes the way of a real mixer: the desk is connected by the name of its ports, its first
    // function key is given the play command, and the key arrives as MIDI bytes. The desk is
    // stopped before the devices go out of scope.
    void startByFunctionKey() {
        SampleMidiDevices devices;
        devices.plugInInput("Desk");
        devices.plugInOutput("Desk");
        const ZKRef<SXRemoteMixerLogic> desk = ZKNew<SXRemoteMixerLogic>();
        desk->setMidiSourceIdentifier("Desk"_zk);
        desk->setMidiDestinationIdentifier("Desk"_zk);
        desk->setUserAction("SXTogglePlayingAction"_zk, 0);
        desk->start();
        startAtDevice([&] {
            constexpr uint8_t f1 = 54;
            // Note on for key 54 with velocity 127, then the same key with velocity 0, which is
            // its release. The second message leaves out its status byte, as MIDI allows when it
            // is the same as before.
            devices.play("Desk", {0x90, f1, 127, f1, 0});
            // The command is expected only once the queued notifications have been delivered, so
            // they are fired inside the start that is being watched.
            ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        });
        desk->stop();
    }
    // Measures Song.wav at the given second. The tests take more than 0.05 as a sign that the tone
    // is there, and choose the second to lie before or behind the point where a shortened file
    // ended.
    double getExportedLevel(double start) const {
        return getLevel(ZKSoundFile::soundFileWithPath(pathOf("Song.wav")), start);
    }

    // Matches only the wording for the song that is asked first. A second song with the same
    // recording is asked about "the notes of this arrangement" and needs a matcher of its own.
    const Matcher<std::string> question =
        HasSubstr("Lead.wav has changed since its notes were detected. With new notes");
    std::string lastAlert;
    std::filesystem::file_time_type written = std::filesystem::last_write_time(folder / "Lead.wav");
    // Belongs to the document that the fixture has opened. Once openSongAgain() has closed that
    // one, the melody has to be fetched from phrase() anew.
    SXMelody* const melody = phrase()->getTrackAtIndex(0)->getMelody();
};

TEST_F(SXChangedSoundsTest, AreAskedAboutAtAnExport) {
    EXPECT_THAT(exportWith("Keep Notes"), Not(question));
    writeOver(50, 2.1);
    EXPECT_THAT(exportWith("Keep Notes"), question);
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 4);
    EXPECT_THAT(exportWith("Keep Notes"), Not(question)) << "it was answered";
    // Separates what came before from the new notes, so that the undo at the end brings back the
    // four notes in one step.
    document->getUndoManager()->closeCurrentFrame();
    writeOver(50, 1.5);
    SXSourceWave* wave = melody->getFirstNote()->getSourceWave();
    // Takes the sound without new notes. The file now lasts 1.5 seconds and the notes were
    // detected in about 2.1, so the wave has to go on counting as changed.
    wave->takeOtherSoundFile();
    EXPECT_TRUE(wave->hasOtherSoundFile()) << "its end is gone";
    writeOver(53, 3);
    EXPECT_THAT(exportWith("Redetect Sound File"), question);
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 1);
    EXPECT_NEAR(melody->getFirstNote()->getPitch(), 5300, 20);
    EXPECT_THAT(exportWith("Keep Notes"), Not(question));
    document->undo();
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 4);
}

// Nothing of them would be heard.
TEST_F(SXChangedSoundsTest, AreAskedAboutBeforeTheyArePlayedInAnotherForm) {
    // Writes one tone in another form over Lead.wav. Both buffers point to the same samples, so a
    // stereo file has the same tone on both sides and a mono file needs only the first.
    const auto convert = [this](int32_t channels, double rate, double duration) {
        const SampleTone tone[] = {{0, duration, 50}};
        std::vector<float> samples = renderTones(tone, duration, rate);
        float* const buffers[] = {samples.data(), samples.data()};
        const ZKRef<ZKSoundFile> file =
            ZKSoundFile::soundFileForWriting(pathOf("New.wav"), ZKSoundFileWAVE, channels, rate, ZKAudioInt16);
        file->appendSamples(buffers, static_cast<int32_t>(samples.size()));
        file->close();
        folder.write("Lead.wav", folder.read("New.wav"));
    };
    const auto getLevelOfNotes = [this] {
        return getLevel(melody->getFirstNote()->getSourceWave()->getSoundFile(), 1);
    };
    document->getUndoManager()->closeCurrentFrame();
    writeOver(50, 2.1);
    // Here only the content has changed, while channels and rate are as before. The notes can be
    // played from the new file, so playing does not ask.
    EXPECT_EQ(playWith("Keep Notes"), "") << "it sounds";
    // Each command gets a rate other than the one before it, so that every pass meets a form the
    // user has not answered for yet.
    for (const auto& [command, rate] : {std::pair{"SXTogglePlayingAction", 44100.0},
                                        {"SXPlaySelectionAction", 48000.0},
                                        {"SXPlayOriginalAction", 32000.0}}) {
        SCOPED_TRACE(command);
        convert(ZKAudioStereo, rate, 2.1);
        // The wave still expects the former form and gets only silence from the file, which is why
        // playing has to ask at all.
        EXPECT_EQ(getLevelOfNotes(), 0);
        // Started from a device, the song plays without a question. This must not count as an
        // answer: the same command from the program asks right afterwards.
        startByPad(command);
        EXPECT_THAT(playWith("Keep Notes", command), question);
        // Keeping the notes still takes up the new form of the sound, so they are heard again and
        // the next start asks nothing.
        EXPECT_GT(getLevelOfNotes(), 0.05);
        EXPECT_EQ(playWith("Keep Notes"), "");
    }
    // The last pass has left a file with a rate of 32000, so 48000 is another form once more.
    convert(ZKAudioStereo, 48000, 2.1);
    EXPECT_THAT(playByLinkWith("Keep Notes"), question);
    // 1.1 of 2.1 seconds are left, so the later notes have no sound behind them even in a form
    // that can be read.
    convert(ZKAudioMono, 48000, 1.1);
    startByFunctionKey();
    EXPECT_THAT(playWith("Keep Notes"), question) << "half of the notes would be silent";
    EXPECT_EQ(playWith("Keep Notes"), "") << "he knows";
    convert(ZKAudioMono, 48000, 3);
    EXPECT_THAT(playWith("Redetect Sound File"), question);
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 1);
    document->undo();
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 4);
}

// What was put in the place of the former sound is heard only in the next export.
TEST_F(SXChangedSoundsTest, AreMixedWithTheirFormerOnesInNoExport) {
    // Covers both ways in which a file can change under a running export. Written over, the former
    // samples are lost and the export has to fail; replaced by a rename, they can still be read to
    // the end.
    for (const bool isWrittenOver : {true, false}) {
        SCOPED_TRACE(isWrittenOver);
        // Silence of the same length as the recording: mixed into the export it would cause no
        // error by itself, so the change has to be noticed.
        writeMonoSound(pathOf("New.wav"), std::vector<float>(static_cast<size_t>(2.1 * sampleRate)), sampleRate);
        // A mark by which to see whether the export has replaced the earlier file or left it
        // alone.
        folder.write("Song.wav", "of last year");
        lastAlert.clear();
        // Puts itself off until the export is really running, since a change before that would
        // lead to the usual question. It refers to itself and to locals of this pass, which last
        // until runPanel() has returned.
        const std::function<void()> change = [&] {
            if (!SXExportPanel::getSharedPanel()->isExporting())
                return desktop.later(change);
            if (!isWrittenOver)
                return std::filesystem::rename(folder / "New.wav", folder / "Lead.wav");
            folder.write("Lead.wav", folder.read("New.wav"));
            giveUpAfterAlert();
        };
        confirmLater("Song.wav");
        desktop.later(change);
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
        EXPECT_EQ(lastAlert.find("Lead.wav has changed meanwhile") != std::string::npos, isWrittenOver) << lastAlert;
        EXPECT_EQ(folder.read("Song.wav") == "of last year", isWrittenOver);
    }
}

TEST_F(SXChangedSoundsTest, KeepBackNoExportInWhichTheyAreNotHeard) {
    // A second track with its own recording, which is the one that changes. Lead.wav on the first
    // track stays as it is.
    ASSERT_TRUE(document->importSoundFile(writeMelody("Other.wav")));
    writeMonoSound(pathOf("New.wav"), std::vector<float>(static_cast<size_t>(2.1 * sampleRate)), sampleRate);
    // With track 0 exported, the changed Other.wav is not part of the mix and the export has to
    // succeed. With track 1 it is, and the same change has to make it fail.
    for (const int32_t exported : {0, 1}) {
        SXAudioExport run(
            phrase(),
            {.mixerTracks = ZKList::createWithObjects(phrase()->getTrackAtIndex(exported)->getMixerTrack()),
             .path = pathOf("Song.wav"),
             .fileFormat = ZKSoundFileWAVE,
             .sampleFormat = ZKAudioInt16,
             .isMixdown = true,
             .end = 2},
            false, [this, isWritten = false](float) mutable {
                // Silences the file at the first report of progress only, when the export is
                // already under way. Returning true lets the export go on, so a failure can't come
                // from being cancelled here.
                if (!std::exchange(isWritten, true))
                    folder.write("Other.wav", folder.read("New.wav"));
                return true;
            });
        EXPECT_EQ(run.run(), exported == 0);
        // Gives Other.wav a sound again in place of the silence, so that the next pass starts from
        // a file that can be heard.
        folder.write("Other.wav", folder.read("Lead.wav"));
    }
}

TEST_F(SXChangedSoundsTest, AreHeardAsFarAsTheyGoOnceTheirNewNotesAreTakenBack) {
    document->getUndoManager()->closeCurrentFrame();
    // The former notes reach to about 2.1 seconds and the file now ends at 1.2. Second 0.7
    // therefore has sound in both, and second 1.6 only when the file is whole.
    writeOver(50, 1.2);
    EXPECT_THAT(exportWith("Redetect Sound File"), question);
    EXPECT_GT(getExportedLevel(0.7), 0.05);
    // The four former notes are back, but not the former sound. The export has to play what the
    // file still has instead of failing or staying silent.
    document->undo();
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 4);
    confirmLater("Song.wav");
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    EXPECT_GT(getExportedLevel(0.7), 0.05);
    writeOver(50, 2.1); // and in another song the new ones would be asked for
    // Stands for the other song: the wave learns of the longer file without a new question in this
    // one.
    melody->getFirstNote()->getSourceWave()->detectAgain(nullptr);
    confirmLater("Song.wav");
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    EXPECT_GT(getExportedLevel(1.6), 0.05) << "its end is back";
}

TEST_F(SXChangedSoundsTest, AreHeardAsFarAsTheyGoAlsoByStepsFromBeforeTheyWereShortened) {
    // Exports anew at each step, because a step may bring back notes that were made for the longer
    // file.
    const auto hearsBeginning = [this] {
        confirmLater("Song.wav");
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
        return getExportedLevel(0.7) > 0.05;
    };
    document->getUndoManager()->closeCurrentFrame();
    // Makes an undo step of its own before the file is shortened, from four notes to three.
    // Detecting the file again then makes a second step, from three notes to one.
    melody->removeNoteRuns(ZKList::createWithObjects(melody->getMelodyNotes()->getLastObject()));
    document->getUndoManager()->closeCurrentFrame();
    writeOver(50, 1.2);
    EXPECT_THAT(exportWith("Redetect Sound File"), question);
    // The first undo takes back the detection and leads to three notes, the second brings back the
    // removed one. Both states stem from the time when the file was 2.1 seconds long.
    for (const int32_t noteCount : {3, 4}) {
        document->undo();
        EXPECT_EQ(melody->getMelodyNotes()->getCount(), noteCount);
        EXPECT_TRUE(hearsBeginning()) << noteCount;
    }
    // Forwards again through the same two steps: the note is removed, then the shortened file has
    // its single note.
    for (const int32_t noteCount : {3, 1}) {
        document->redo();
        EXPECT_EQ(melody->getMelodyNotes()->getCount(), noteCount);
        EXPECT_TRUE(hearsBeginning()) << noteCount;
    }
}

// The song is opened while only a part of the recording was copied.
TEST_F(SXChangedSoundsTest, AreHeardToTheirEndOnceASongIsOpenedWithAWholeOne) {
    // The complete file is kept in memory, to be put in place once the song knows only the part.
    const std::string whole = folder.read("Lead.wav");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // Four sevenths of 2.1 seconds are 1.2 seconds, as if copying had stopped there.
    folder.write("Lead.wav", whole.substr(0, whole.size() * 4 / 7));
    openSongAgain({"Redetect Sound File", "Keep Notes"});
    folder.write("New.wav", whole);
    std::filesystem::rename(folder / "New.wav", folder / "Lead.wav");
    // The notes of the part are kept for now, while the sound behind them becomes the whole one.
    EXPECT_THAT(exportWith("Keep Notes"), question);
    ASSERT_TRUE(document->save());
    EXPECT_FALSE(std::filesystem::exists(folder / "Song.sar Audio")) << "it would stay with the part";
    openSongAgain({"Redetect Sound File", "Keep Notes"});
    // Only a detection in the whole file can give all four notes; the part would have fewer.
    EXPECT_EQ(phrase()->getTrackAtIndex(0)->getMelody()->getMelodyNotes()->getCount(), 4);
    exportWith("Keep Notes");
    // Second 1.6 lies behind the end of the part at 1.2 seconds, so a level there proves that the
    // whole file is played.
    EXPECT_GT(getExportedLevel(1.6), 0.05);
}

// Of its left and its right file, an editor has made one.
TEST_F(SXChangedSoundsTest, AreAskedAboutAlsoWhereBothSidesHaveBecomeOneFile) {
    for (const int32_t format : {ZKAudioStereo, ZKAudioMono}) {
        SCOPED_TRACE(format);
        // Another name for each format, so that the second pair does not meet the sound of the
        // first, which is still in the song.
        const std::string name = format == ZKAudioStereo ? "Choir" : "Crowd";
        // The right side has to be there before the left one is imported, as the import is given
        // only the name of the left.
        writeMelody(name + "-R.wav");
        ASSERT_TRUE(document->importSoundFile(writeMelody(name + "-L.wav")));
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        const SampleTone tone[] = {{0, 1, 50}};
        // One second of tone within 2.1 seconds, so the new file is as long as the former sides
        // and differs in what it contains.
        std::vector<float> samples = renderTones(tone, 2.1, sampleRate);
        float* const channels[] = {samples.data(), samples.data()};
        const ZKRef<ZKSoundFile> file =
            ZKSoundFile::soundFileForWriting(pathOf("New.wav"), ZKSoundFileWAVE, format, sampleRate, ZKAudioInt16);
        file->appendSamples(channels, static_cast<int32_t>(samples.size()));
        file->close();
        // The single file takes the name of the left side, and the right side disappears. The song
        // can then recognise it only by the name of the left.
        std::filesystem::rename(folder / "New.wav", folder / (name + "-L.wav"));
        std::filesystem::remove(folder / (name + "-R.wav"));
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        EXPECT_FALSE(std::filesystem::exists(folder / "Song.sar Audio")) << "the song would stay with the former sides";
        EXPECT_THAT(exportWith("Keep Notes"), HasSubstr(name + "-L.wav has changed since its notes were detected."));
        EXPECT_THAT(exportWith("Keep Notes"), Not(HasSubstr("has changed"))) << "it was answered";
        // After the answer the wave follows the form of the new file and not that of the two
        // former sides, which together were stereo in either pass.
        EXPECT_EQ(SXSourceWavePool::getSharedPool()->findSourceWaveOfFile(pathOf(name + "-L.wav"))->isStereo(),
                  format == ZKAudioStereo);
    }
}

TEST_F(SXChangedSoundsTest, AreKeptBesideTheSongWhereTheUserWantsTheFormerOnes) {
    // One second instead of 2.1, so that the length alone tells the former sound from the new one.
    const SampleTone tone[] = {{0, 1, 50}};
    writeMonoSound(pathOf("New.wav"), renderTones(tone, 1, sampleRate), sampleRate);
    std::filesystem::rename(folder / "New.wav", folder / "Lead.wav");
    EXPECT_THAT(exportWith("Keep Notes"), question);
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // More than 1.9 seconds can come only from the former recording, which must be saved with the
    // song because its name now belongs to the shorter one.
    EXPECT_GT(getDuration("Song.sar Audio/Lead.wav"), 1.9);
    EXPECT_LT(getDuration("Lead.wav"), 1.1);
}

// To compare both, the user brings in the new take, too.
TEST_F(SXChangedSoundsTest, GoOnBesideTheNewTakesThatHaveTheirNames) {
    std::filesystem::create_directory(folder / "Recordings");
    ZKPreferences::getDefaultPreferences()->setObjectForKey(pathOf("Recordings"), "SXDefaultRecordingDirectory"_zk);
    // Returns the melody added last, held by a reference of its own.
    const auto import = [this](const std::string& name) {
        EXPECT_TRUE(document->importSoundFile(pathOf(name)));
        return ZKRef<SXMelody>(phrase()->getMelodiesWithNotes()->getLastObject<SXMelody>());
    };
    std::vector<ZKRef<SXSourceWave>> formerSounds;
    // Goes through four cases: the former file is gone or lives on under another name, and the
    // user has or hasn't said before the import that he keeps its notes. The names Take 0 to Take
    // 3 keep the cases apart.
    for (const bool isRenamed : {false, true})
        for (const bool isAnswered : {false, true}) {
            SCOPED_TRACE(testing::Message() << isRenamed << isAnswered);
            const std::string name = "Take " + std::to_string(formerSounds.size()) + ".wav";
            writeMelody(name);
            const ZKRef<SXMelody> former = import(name);
            formerSounds.emplace_back(former->getFirstNote()->getSourceWave());
            // Moves the former file out of the way, so that it still exists when its name is given
            // to the new take. Without this, the rename below removes it from the folder.
            if (isRenamed)
                std::filesystem::rename(folder / name, folder / ("Old " + name));
            const SampleTone tone[] = {{0, 3, 50}};
            writeMonoSound(pathOf("New.wav"), renderTones(tone, 3, sampleRate), sampleRate);
            std::filesystem::rename(folder / "New.wav", folder / name);
            if (isAnswered) {
                answerNextAlerts({"Keep Notes"});
                // Answered with Keep Notes, the pool must not want new notes. The import that
                // follows asks again, as it is about the new take and not about the former sound.
                EXPECT_FALSE(SXSourceWavePool::getSharedPool()->wantsNewNotesOfChangedSound(formerSounds.back()));
            }
            answerNextAlerts({"Redetect Sound File"});
            const ZKRef<SXMelody> present = import(name);
            EXPECT_EQ(present->getMelodyNotes()->getCount(), 1);
            EXPECT_NEAR(present->getFirstNote()->getPitch(), 5000, 20);
            // Both takes have had the same path, but the former melody must keep its own wave and
            // not be led to that of the new take.
            EXPECT_EQ(former->getFirstNote()->getSourceWave(), formerSounds.back());
        }
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    for (SXSourceWave* sound : formerSounds) {
        EXPECT_EQ(sound->getNotes()->getCount(), 4);
        // Each former sound must have a file of its own after saving: 2.1 seconds is the length of
        // the former take, 3 that of the new one.
        EXPECT_NEAR(ZKSoundFile::soundFileWithPath(sound->getSoundFilePath())->getDuration(), 2.1, 0.01);
    }
}

// The song was saved before, and the user discards what he has imported.
TEST_F(SXChangedSoundsTest, AreOfferedToTheirSongAlsoOnceNewTakesHaveTheirNotes) {
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    for (const char* answer : {"Keep Notes", "Redetect Sound File"}) {
        SCOPED_TRACE(answer);
        // The second pass needs another key, or the file would hold the same tone as the one
        // already answered for.
        replace(answer == std::string("Keep Notes") ? 50 : 53, 2.1);
        answerNextAlerts({answer});
        ASSERT_TRUE(document->importSoundFile(pathOf("Lead.wav")));
        // The import was never saved, so the song on disk still has its four notes, made for the
        // former sound. That sound is offered from the folder beside the song, under the name that
        // Lead.wav had.
        EXPECT_THAT(openSongAgain({"Use Former Sound"}), HasSubstr("\"Song.sar Audio/Lead.wav\" now"));
        const ZKRef<SXSourceWave> sound = phrase()->getSourceWaves()->getFirstObject<SXSourceWave>();
        EXPECT_TRUE(sound->getSoundFilePath()->isEqual(pathOf("Song.sar Audio/Lead.wav")));
        EXPECT_EQ(phrase()->getMelodiesWithNotes()->getFirstObject<SXMelody>()->getMelodyNotes()->getCount(), 4);
        EXPECT_THAT(openSongAgain({"Use Former Sound"}), HasSubstr("now")) << "nobody has saved the answer";
    }
}

// What the user has changed in single notes would be heard in others.
TEST_F(SXChangedSoundsTest, AreAskedAboutOnceInEachSongThatPlaysThem) {
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    const ZKRef<SXArrangementDocument> first = document;
    // Two songs with the same content share one recording and so one source wave in the program,
    // while each has notes and an undo history of its own.
    std::filesystem::copy(folder / "Song.sar", folder / "Other.sar");
    program->open({folder / "Other.sar"});
    const ZKRef<SXArrangementDocument> other =
        program->getApplication()->getDocuments()->getLastObject<SXArrangementDocument>();
    ASSERT_NE(other, first);
    const auto countNotes = [&] {
        return phrase()->getMelodiesWithNotes()->getFirstObject<SXMelody>()->getMelodyNotes()->getCount();
    };
    // Switches the song that the helpers work on, and closes its undo frame so that the next step
    // there can be taken back alone.
    const auto goTo = [this](const ZKRef<SXArrangementDocument>& song) {
        document = song;
        editDocument();
        document->getUndoManager()->closeCurrentFrame();
    };
    const auto takeBack = [this] {
        document->getUndoManager()->closeCurrentFrame();
        document->undo();
    };
    const auto isQuestion = HasSubstr("Lead.wav has changed since the notes of this arrangement were detected. With");
    // With key 50, the first song takes the new note and the other keeps its four. With key 53,
    // the first already has one note before the change, and now the other takes the new one as
    // well.
    for (const double key : {50, 53}) {
        SCOPED_TRACE(key);
        replace(key, 2.1);
        goTo(first);
        EXPECT_THAT(exportWith("Redetect Sound File"), question);
        takeBack();
        // Taking back the detection leads to the notes before this pass: the four of the recording
        // at first, then the single one found for key 50.
        EXPECT_EQ(countNotes(), key == 50 ? 4 : 1);
        exportByCommand("Song.wav"); // he knows that the notes are the former ones
        document->redo();
        goTo(other);
        EXPECT_EQ(countNotes(), 4);
        // The first song has already had the file detected, so the second is offered those notes
        // as "Take New Notes" and needs no detection of its own.
        EXPECT_THAT(exportWith(key == 50 ? "Keep Notes" : "Take New Notes"), isQuestion);
        exportByCommand("Song.wav");
        EXPECT_EQ(countNotes(), key == 50 ? 4 : 1);
    }
    // Undo in one song must reach only its own notes: the other song returns to four, while the
    // first stays at its one.
    takeBack();
    EXPECT_EQ(countNotes(), 4);
    exportByCommand("Song.wav");
    goTo(first);
    exportByCommand("Song.wav");
    EXPECT_EQ(countNotes(), 1);
}

TEST_F(SXChangedSoundsTest, AreAskedAboutNoMoreOnceASongIsSavedWhoseNotesTheUserHasKept) {
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    const ZKRef<SXArrangementDocument> song = document;
    // With a copy of the former sound beside the recording, a kept song is asked again when it is
    // opened; without it the saved answer holds. Either way the notes must stay as they were.
    for (const bool isFormerSoundThere : {true, false}) { // as the last word on what the user wants
        SCOPED_TRACE(isFormerSoundThere);
        std::filesystem::copy(folder / "Song.sar", folder / "Other.sar");
        if (isFormerSoundThere)
            std::filesystem::copy(folder / "Lead.wav", folder / "Lead (1).wav");
        const auto openOther = [this] {
            program->open({folder / "Other.sar"});
            return ZKRef(program->getApplication()->getDocuments()->getLastObject<SXArrangementDocument>());
        };
        const auto countNotesOf = [](SXArrangementDocument* opened) {
            ZKList* melodies = opened->getArrangement()->getMelodiesWithNotes();
            return melodies->getFirstObject<SXMelody>()->getMelodyNotes()->getCount();
        };
        ZKRef<SXArrangementDocument> other = openOther();
        // Counted and not assumed to be four, because the first pass saves Song.sar with the one
        // new note, and the second pass copies that file.
        const int32_t noteCount = countNotesOf(other);
        // Another key in each pass, so that the recording really changes for the second time too.
        replace(isFormerSoundThere ? 53 : 55, 2.1);
        document = song;
        editDocument();
        EXPECT_THAT(exportWith("Redetect Sound File"), question);
        ASSERT_TRUE(song->save());
        document = other;
        editDocument();
        EXPECT_FALSE(other->isDocumentEdited());
        EXPECT_THAT(exportWith("Keep Notes"), HasSubstr("changed since the notes of this arrangement were detected"));
        // No note has changed, but the answer itself has to be saved. If the song did not count as
        // edited, it could be closed without it and would ask again.
        EXPECT_TRUE(other->isDocumentEdited());
        ASSERT_TRUE(other->save());
        other->closeWindows();
        bool isAsked = false;
        desktop.whenWaitedFor([&] {
            isAsked = true;
            pressButton(desktop, "Keep Notes");
        });
        other = openOther();
        desktop.whenWaitedFor(nullptr);
        EXPECT_EQ(isAsked, isFormerSoundThere);
        EXPECT_EQ(countNotesOf(other), noteCount);
        other->closeWindows();
        std::filesystem::remove(folder / "Other.sar");
        // In the second pass this file does not exist; remove() then returns false and does not
        // throw.
        std::filesystem::remove(folder / "Lead (1).wav");
    }
}

// Nobody can be asked for their notes.
TEST_F(SXChangedSoundsTest, AreNeitherExportedNorOpenedWhileTheirDefinitionIsCorrected) {
    program->getApplication()->openDefinitionEditor(pathOf("Lead.wav"));
    const ZKRef<ZKDocument> definition = program->getApplication()->getDocuments()->getLastObject<ZKDocument>();
    ASSERT_NE(definition, document);
    editDocument();
    const auto isTold = HasSubstr("Lead.wav has changed since its notes were detected. Please close its Definition");
    // As long as the file is unchanged, the open definition must not hinder an export.
    exportByCommand("Before.wav");
    EXPECT_TRUE(std::filesystem::exists(folder / "Before.wav"));
    for (const bool isWrittenOver : {true, false}) {
        SCOPED_TRACE(isWrittenOver);
        isWrittenOver ? writeOver(50, 2.1) : replace(53, 2.1);
        // There is only OK to press: as long as the definition is open, the export and the import
        // are refused with a reason, and the song keeps its single melody.
        EXPECT_THAT(answerAlert(desktop, "OK",
                                [&] { document->performAction(ZKAction::actionWithName("SXExportAudioAction"_zk)); }),
                    isTold);
        EXPECT_THAT(answerAlert(desktop, "OK", [&] { EXPECT_FALSE(document->importSoundFile(pathOf("Lead.wav"))); }),
                    isTold);
        EXPECT_EQ(phrase()->getMelodiesWithNotes()->getCount(), 1);
    }
    definition->closeWindows();
    // The change was not forgotten while the definition was open. Once it is closed, the usual
    // question comes.
    EXPECT_THAT(exportWith("Keep Notes"), question);
}

// Nothing else tells him why.
TEST_F(SXChangedSoundsTest, AreNamedWithTheirFormWhereItIsNotRead) {
    using namespace std::string_literals;
    // The suffix s keeps the zero bytes. As a plain C string the content would end at the first of
    // them, and the file would be cut off there.
    folder.write("Lead.wav", "RIFF\x24\0\0\0WAVEfmt \x10\0\0\0\xFE\xFF\1\0\x44\xAC\0\0\xCC\4\2\0\3\0\x18\0"
                             "data\0\0\0\0"s);
    confirmLater("Song.wav");
    giveUpAfterAlert();
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    EXPECT_THAT(lastAlert, HasSubstr("Lead.wav cannot be read: most programs write 24 bits in a form of WAVE"));
}

// Its notes may have been edited.
TEST_F(SXChangedSoundsTest, GetTheirFormerNotesBackAlsoWhereTheyWereOpenedAgain) {
    document->getUndoManager()->closeCurrentFrame();
    writeOver(50, 2.1);
    // Importing a changed file that the song already uses asks for its notes first. The answer
    // changes the melody already there, and the import then adds a second one.
    answerNextAlerts({"Redetect Sound File"});
    EXPECT_TRUE(document->importSoundFile(pathOf("Lead.wav")));
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 1);
    EXPECT_EQ(phrase()->getMelodiesWithNotes()->getCount(), 2);
    // One undo has to take back both, the new notes of the first melody and the added one.
    // Otherwise the user would be left with new notes from an import he has undone.
    document->undo();
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 4);
    EXPECT_EQ(phrase()->getMelodiesWithNotes()->getCount(), 1);
    document->redo();
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 1);
    EXPECT_EQ(phrase()->getMelodiesWithNotes()->getCount(), 2);
}

TEST_F(SXChangedSoundsTest, GetTheirFormerNotesBackAlsoWhereTheirDefinitionWasOpened) {
    document->getUndoManager()->closeCurrentFrame();
    writeOver(50, 2.1);
    answerNextAlerts({"Redetect Sound File"});
    program->getApplication()->openDefinitionEditor(pathOf("Lead.wav"));
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 1);
    // The editor is closed first, so that undo is asked of the song while its definition is no
    // longer open.
    program->getApplication()->getCurrentController()->getWindow()->close();
    document->undo();
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 4);
}

TEST_F(SXChangedSoundsTest, AreAskedAboutAlsoWhereOnlyOneNoteWasSungAnew) {
    // Opens the wave without any melody using it and lets go of it again, so that the next call
    // has to compare the file with what is stored and not with a wave in memory.
    const auto isChanged = [this] {
        SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
        SXSourceWave* wave = pool->openSourceWave(nullptr, nullptr, pathOf("Solo.wav"));
        const bool hasOtherSound = wave->hasOtherSoundFile();
        pool->removeSourceWaveIfUnused(wave);
        return hasOtherSound;
    };
    sing(60);
    EXPECT_FALSE(isChanged());
    // The time of the file is newer but its content the same, so the time alone must not count as
    // a change.
    sing(60);
    EXPECT_FALSE(isChanged()) << "the same again";
    SXSourceWavePool::getSharedPool()->setInteractive(false); // nobody is asked before the song is open
    sing(67);
    EXPECT_TRUE(isChanged());
    // An hour before the former time: a take brought in from elsewhere may be older than the one
    // it replaces, so being newer can't be the condition.
    const auto earlier = std::filesystem::last_write_time(folder / "Solo.wav") - std::chrono::hours(1);
    std::filesystem::last_write_time(folder / "Solo.wav", earlier);
    EXPECT_TRUE(isChanged()) << "it was sung before";
    ASSERT_TRUE(document->importSoundFile(pathOf("Solo.wav")));
    SXSourceWavePool::getSharedPool()->setInteractive(true);
    // The import could not ask, so the question must have been put off and not dropped.
    EXPECT_THAT(exportWith("Keep Notes"), HasSubstr("Solo.wav has changed"));
    EXPECT_THAT(exportWith("Keep Notes"), Not(HasSubstr("Solo.wav has changed"))) << "it was answered";
    sing(72);
    EXPECT_THAT(exportWith("Redetect Sound File"), HasSubstr("Solo.wav has changed"));
    SXSourceWave* wave = SXSourceWavePool::getSharedPool()->findSourceWaveOfFile(pathOf("Solo.wav"));
    const auto getNewPitch = [wave] {
        // Frame rate times 9.3 seconds gives the frame in the middle of the one note that differs.
        // Key 72 has to appear there as 7200.
        return wave->getPitchTable()->at(static_cast<size_t>(9.3 * wave->getFrameRate()));
    };
    EXPECT_NEAR(getNewPitch(), 7200, 20);
    document->undo();
    // Undo brings back notes only. The pitch table describes the file on disk, which is still the
    // new take.
    EXPECT_NEAR(getNewPitch(), 7200, 20) << "the sound is the new one";
}

TEST_F(SXChangedSoundsTest, AreAskedAboutInEachSongAlsoWhereOnlyOneNoteWasSungAnew) {
    sing(60);
    ASSERT_TRUE(document->importSoundFile(pathOf("Solo.wav")));
    constexpr int32_t indexOfNewNote = 18; // behind nine others, and the silence of each
    const auto getNewNote = [this] {
        SXMelody* solo = phrase()->getMelodiesWithNotes()->getLastObject<SXMelody>();
        return solo->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(indexOfNewNote);
    };
    // An edit by the user, 200 above the detected 6000, to see whether it survives the new take
    // and its undo.
    getNewNote()->setPitch(6200, true, nullptr);
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    std::filesystem::copy(folder / "Song.sar", folder / "Other.sar");
    program->open({folder / "Other.sar"});
    const ZKRef<SXArrangementDocument> first = document;
    const ZKRef<SXArrangementDocument> other =
        program->getApplication()->getDocuments()->getLastObject<SXArrangementDocument>();
    const auto goTo = [this](const ZKRef<SXArrangementDocument>& song) {
        document = song;
        editDocument();
        document->getUndoManager()->closeCurrentFrame();
    };
    sing(67);
    goTo(first);
    EXPECT_THAT(exportWith("Redetect Sound File"), HasSubstr("Solo.wav has changed since its notes were detected"));
    EXPECT_NEAR(getNewNote()->getPitch(), 6700, 20);
    goTo(other);
    EXPECT_THAT(exportWith("Take New Notes"), HasSubstr("Solo.wav has changed since the notes of this arrangement"));
    EXPECT_NEAR(getNewNote()->getPitch(), 6700, 20);
    document->getUndoManager()->closeCurrentFrame();
    document->undo();
    // The user's shift of 200 is back, and it now applies to the new sound: 6700 + 200 = 6900, not
    // the 6200 of the former one.
    EXPECT_NEAR(getNewNote()->getPitch(), 6900, 20);
    document->redo();
    EXPECT_NEAR(getNewNote()->getPitch(), 6700, 20);
    // After undo and redo, the answer given in this song has to hold, so this export must go
    // through without a question.
    exportByCommand("Song.wav");
}

TEST_F(SXChangedSoundsTest, AreOfferedToTheirSongAlsoWhereOnlyOneNoteOfTheNewTakeIsAnother) {
    sing(60);
    ASSERT_TRUE(document->importSoundFile(pathOf("Solo.wav")));
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    // The bytes of the former take, to be compared with the copy that the song is offered. A
    // length would not do here, as only one note differs.
    const std::string former = folder.read("Solo.wav");
    for (const char* answer : {"Keep Notes", "Redetect Sound File"}) {
        SCOPED_TRACE(answer);
        // Again a key for each pass that the recording did not have before, 67 and then 72.
        sing(answer == std::string("Keep Notes") ? 67 : 72);
        answerNextAlerts({answer});
        ASSERT_TRUE(document->importSoundFile(pathOf("Solo.wav")));
        EXPECT_THAT(openSongAgain({"Use Former Sound"}), HasSubstr("\"Song.sar Audio/Solo.wav\" now"));
        // Compared inside EXPECT_TRUE, as EXPECT_EQ would print both recordings in full when they
        // differ.
        EXPECT_TRUE(folder.read("Song.sar Audio/Solo.wav") == former);
    }
}

} // namespace
