/*
 * Tests what recording into a song gives: the sound file, its notes, the undo step and the
 * questions the user sees. A simulated card feeds the song's own output back into its input after
 * a fixed delay, so the notes of the new track can be compared with those of the track that was
 * playing. Nothing moves by itself: a test advances the card in buffers, fires queued
 * notifications by hand and, where timers matter, advances the desktop's time too. Answers to
 * questions are laid ready before the step that asks them, and the questions are collected and
 * compared afterwards. Many tests disturb the take halfway, through the disk, the card, the file
 * or another command, and then check what has stayed in the song.
 */
#include "SampleStudio.h"
#include "UnreliableDisk.h"

#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "Common/Application/AudioFolder/SXAudioFolderPanel.h"
#include "Common/Application/Depot/SXFolderDetection.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/UserInterface/Views/Melody/SXMidiNoteInput.h"
#include "Platform/Sound/memory/MemorySoundCards.h"
#include "ZKAudio/Sound/ZKAudioASIODevice.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "tests/Platform/Child.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

#include <cstring>
#include <deque>

using namespace testing;

namespace {

// Frames in one buffer of the card. It sets the grain of all times in these tests: 64 frames at
// 44100 Hz are about 1.45 ms.
constexpr int bufferSize = 64;
// Both latencies are in frames. Together they are the 500 frames, about 11.3 ms, by which a sound
// comes back later than it was sent out, and which the recording has to take off again.
constexpr int inputLatency = 200;
constexpr int outputLatency = 300;

// A musician's card, with a cable from its first output to its first input: so the song is recorded as somebody would
// play it who is never late.
class SXRecordingTest : public Test, protected SampleStudio {
protected:
    // The card is created as a member, before this body runs, but the cards are installed and the
    // setup is filled in before it becomes the default device and is resumed. The song is saved
    // before any take, so that its takes have a folder, "Song.sar Audio", to go to.
    SXRecordingTest() {
        platform::SoundCards::install(&cards);
        setup.sampleType = platform::cardFloat32LittleEndian;
        setup.latencies = {inputLatency, outputLatency};
        // Keeps what the first output plays, which is what the cable carries. A half buffer may
        // hold at most 64 floats, 256 bytes, or the copy would run over the array.
        setup.hear = [this](int output, std::span<const std::byte> half) {
            std::array<float, bufferSize> samples;
            std::memcpy(samples.data(), half.data(), half.size());
            if (output == 0)
                played.insert(played.end(), samples.begin(), samples.end());
        };
        // Fills the inputs. Only the first one gets the delayed output; the array starts as zeros,
        // so the others stay silent. What the first one gets is kept in recorded too, as the
        // measure for the file.
        setup.play = [this](int input, std::span<std::byte> half) {
            std::array<float, bufferSize> samples{};
            if (input == 0)
                for (size_t index = 0; index < samples.size(); ++index)
                    samples[index] = getFrame(played, played.size() + index - inputLatency - outputLatency);
            if (input == 0)
                recorded.insert(recorded.end(), samples.begin(), samples.end());
            std::memcpy(half.data(), samples.data(), half.size());
        };
        // The studio's own device is stopped before the card takes its place as the default. The
        // destructor gives that place back.
        device->stop();
        ZKAudioDevice::setIgnoresBufferUnderrunsPreference(true); // a busy machine would end the take
        ZKAudioDevice::setDefaultDevice(card);
        application->resumeAudioDevice();
        // The answer must be there before save() runs, as the song has no file name yet and the
        // chooser is asked for one.
        chooser.answer = {folder / "Song.sar"};
        document->save();
        phrase->addNewTrack();
        // The studio's melody is on track 0. The new track at index 1 is the one armed for
        // recording, and its takes are called "Track 2_1.wav" and so on, counting tracks from one.
        track = phrase->getTrackAtIndex(1);
        track->getMixerTrack()->setIsRecording(true);
    }
    // The order matters: song and card are stopped first, then the old device becomes the default
    // again and waiting notifications are delivered while the cards are still installed. Only then
    // are the cards taken away, before the members that the card's functions write to are
    // destroyed.
    ~SXRecordingTest() override {
        timeManager->stop();
        card->stop();
        ZKAudioDevice::setDefaultDevice(device);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        platform::SoundCards::install(nullptr);
    }

    // Gives silence outside the frames. That also covers the time before the first sound has come
    // through the cable: with nothing played yet, 0 + 0 - 500 wraps round to a huge size_t, which
    // is beyond the end, so the result is 0. With 1000 frames played, index 0 reads frame 500.
    static float getFrame(const std::vector<float>& frames, size_t index) {
        return index < frames.size() ? frames[index] : 0;
    }
    // Runs the card for whole buffers and drops the rest, so slightly less time passes than asked
    // for: pass(1) is 689 buffers or 44096 frames, not 44100. Tests that compare lengths therefore
    // allow for a buffer or count the frames in recorded.
    void pass(double seconds) { cards.run("Studio", static_cast<int>(seconds * 44100 / bufferSize)); }
    // Reads a file from the song's audio folder by its name. A missing file gives an empty vector
    // rather than a failure, so a test that needs the take has to check its size. Only one channel
    // pointer is handed over, so it suits mono takes.
    std::vector<float> readTake(const char* name) {
        ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(std::string("Song.sar Audio/") + name));
        std::vector<float> samples(file ? static_cast<size_t>(file->getSampleCount()) : 0);
        float* channel = samples.data();
        if (file)
            file->readSamples(&channel, 0, static_cast<int32_t>(samples.size()));
        return samples;
    }

    // Leaves the song playing and recording with the disk gone. The caller has to end the take, by
    // stopAndConfirm() or otherwise, and to repair the disk.
    void recordUntilPulledOut(UnreliableDisk& disk) {
        perform("SXToggleRecordingAction");
        perform("SXStartPlayingAction");
        pass(1.2);
        disk.pullOut(false);
    }
    // The answer comes first because the question may be asked while the stop or the notifications
    // are still being handled. Takes that went wrong are reported there, so this is for tests that
    // expect a message or at least allow one.
    void stopAndConfirm() {
        answer("OK");
        perform("SXStopPlayingAction");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    // A whole take from the current position, without an answer laid ready. Notifications are
    // fired at the end so that whatever the stop has queued is done before a test looks at the
    // song.
    void record(double seconds) {
        perform("SXToggleRecordingAction");
        perform("SXStartPlayingAction");
        pass(seconds);
        perform("SXStopPlayingAction");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    // Lists the sound files the song uses, not the files in its folder. "Lead.wav" of the first
    // track is therefore among them, and a take that was undone is not, even if its file still
    // exists.
    std::vector<std::string> getTakes() const {
        std::vector<std::string> names;
        for (ZKFilePath* path : ZKEach<ZKFilePath>(phrase->getSoundFilePaths()))
            names.emplace_back(path->getLastPathComponent()->getUTF8String());
        return names;
    }

    /// Their keys and when they begin, in tenths of a second.
    std::vector<std::pair<int32_t, int64_t>> getNotes(int32_t trackIndex) {
        // Rounding to tenths lets a recorded note equal the played one despite small differences
        // of detection: 0.512 s and 0.5 s both become 5. An error of half a second, or a wrong
        // key, still shows.
        std::vector<std::pair<int32_t, int64_t>> notes;
        SXMelody* melody = phrase->getTrackAtIndex(trackIndex)->getMelody();
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
            notes.emplace_back(note->getAssignedNoteNumber(0, nullptr),
                               std::llround(note->getTimeAnchorPlayTime() * 10));
        return notes;
    }

    static std::vector<std::string> getTexts(ZKList* list) {
        std::vector<std::string> texts;
        for (ZKString* text : ZKEach<ZKString>(list))
            texts.emplace_back(text->getUTF8String());
        return texts;
    }

    // Has to stand before setup, which refers to the entry that plugIn() makes in it. Members are
    // initialised in the order in which they are declared.
    platform::MemorySoundCards cards;
    platform::MemorySoundCards::Setup& setup = cards.plugIn("Studio");
    std::vector<float> played;   ///< by the card, frame by frame
    std::vector<float> recorded; ///< what came into it
    const ZKRef<ZKAudioASIODevice> card = ZKAudioASIODevice::createWithDriverName("Studio"_zk);
    ZKRef<SXTrack> track;
};

TEST_F(SXRecordingTest, BecomesASoundFileAndNotesWhereTheyWerePlayed) {
    // Some input arrives before recording is switched on. The file must not contain it, which is
    // why the position in recorded is noted next, before the song starts.
    pass(0.1);
    perform("SXToggleRecordingAction");
    const size_t start = recorded.size();
    perform("SXStartPlayingAction");
    pass(2.2);
    perform("SXStopPlayingAction");
    EXPECT_FALSE(application->isRecording());

    const std::vector<float> take = readTake("Track 2_1.wav");
    // The file holds each frame that came in between start and stop, neither more nor fewer. The
    // latency is not cut off the file; it is made up for in the notes, as checked below. The
    // tolerance of 1/32768 is one step of a 16 bit sample.
    ASSERT_EQ(take.size(), recorded.size() - start);
    for (size_t frame = 0; frame < take.size(); ++frame)
        ASSERT_NEAR(take[frame], recorded[start + frame], 1.0 / 32768) << frame;

    EXPECT_EQ(takeUndoTitle(), "Recording");
    EXPECT_THAT(getNotes(1), ElementsAreArray(getNotes(0)));
    // The sound of a note lies later in the file than the note lies in the song, by just the way
    // through the card: (200 + 300) / 44100 s, about 11.3 ms.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(track->getMelody()->getMelodyNotes()))
        EXPECT_NEAR(note->getTimeAnchorInSourceWave() - note->getTimeAnchorPlayTime(),
                    (inputLatency + outputLatency) / 44100.0, 1e-6);
}

// When the session ends, a copy of them is written at once, and nobody may be there to stop the recording.
TEST_F(SXRecordingTest, GoesOnWhileCorrectionsOfAnotherSoundAreKept) {
    // The editor opens as a document of its own, which is then the last in the list. The check
    // that it is not the song makes sure that the copy further down is of the other document.
    application->openDefinitionEditorForNote(phrase->getTrackAtIndex(0)->getMelody()->getFirstNote());
    const ZKRef<ZKDocument> definition = application->getDocuments()->getLastObject<ZKDocument>();
    ASSERT_NE(definition, document);
    // Opening the editor may have made another controller current, so the arrangement is chosen
    // again before the recording commands are performed.
    application->setCurrentController(document->getArrangementController());
    perform("SXToggleRecordingAction");
    const size_t start = recorded.size();
    perform("SXStartPlayingAction");
    pass(1.1);
    // The copy is written in the middle of the take. The comparison frame by frame afterwards
    // would show any gap or repetition it had caused.
    ASSERT_TRUE(definition->keepCopy());
    pass(1.1);
    perform("SXStopPlayingAction");
    const std::vector<float> take = readTake("Track 2_1.wav");
    ASSERT_EQ(take.size(), recorded.size() - start);
    for (size_t frame = 0; frame < take.size(); ++frame)
        ASSERT_NEAR(take[frame], recorded[start + frame], 1.0 / 32768) << frame;
    EXPECT_THAT(getNotes(1), ElementsAreArray(getNotes(0)));
}

TEST_F(SXRecordingTest, IsAStepOfItsOwnWhileTheMouseHoldsAFader) {
    // Only serves as a place where the mouse can be pressed and held. The fader itself is moved by
    // calls.
    const ZKRef<ZKWindow> mixer = ZKNew<ZKWindow>();
    mixer->initWithStyleMask(ZKWindow::Panel);
    mixer->makeKeyAndOrderFront();
    const platform::PixelRect frame = mixer->getRootView()->getPlatformWindow()->frame();
    const platform::PixelPoint place{frame.x + 5, frame.y + 5};
    ZKAudioMixerTrack* fader = phrase->getTrackAtIndex(0)->getMixerTrack();
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(2.2);
    // Empties the undo list, so that the steps counted below are just those made from here on, and
    // canUndo() has to be false after the third.
    phrase->getUndoManager()->removeAllActions();
    desktop.press(place);
    fader->setGainFloatValue(0.5F);
    perform("SXStopPlayingAction"); // as a desk does it
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    fader->setGainFloatValue(0.25F);
    desktop.release(place);
    // Three steps are expected although the mouse was held all the time. The first undo takes the
    // gain from 0.25 back to 0.5 and leaves the notes, the second takes away the four notes and
    // leaves the gain, the third takes back the 0.5. Were the recording merged into the fader's
    // step, notes and gain would change together.
    ZKUndoManager* undoManager = phrase->getUndoManager();
    undoManager->undo();
    EXPECT_EQ(fader->getGainFloatValue(), 0.5F);
    EXPECT_THAT(getNotes(1), SizeIs(4));
    undoManager->undo();
    EXPECT_EQ(fader->getGainFloatValue(), 0.5F);
    EXPECT_THAT(getNotes(1), IsEmpty());
    undoManager->undo();
    EXPECT_NE(fader->getGainFloatValue(), 0.5F);
    EXPECT_FALSE(undoManager->canUndo());
    mixer->close();
}

TEST_F(SXRecordingTest, IsAStepOfItsOwnWhileACommandWaitsForAnAnswer) {
    ZKAudioMixerTrack* fader = phrase->getTrackAtIndex(0)->getMixerTrack();
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(2.2);
    phrase->getUndoManager()->removeAllActions();
    fader->setGainFloatValue(0.5F);
    // Runs while the alert below is waiting, so the recording ends in the middle of a command that
    // has already changed something and will change more. The answer given here lets the alert
    // return.
    desktop.later([this] {
        perform("SXStopPlayingAction"); // as a desk does it
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        answer("OK");
    });
    application->runAlertPanel("Level"_zk, "Shall it be lower?"_zk);
    fader->setGainFloatValue(0.25F);
    // The last step is the move to 0.25, made after the alert. Undoing it must bring back 0.5 and
    // leave the four notes alone.
    EXPECT_NE(takeUndoTitle(), "Recording");
    phrase->getUndoManager()->undo();
    EXPECT_EQ(fader->getGainFloatValue(), 0.5F);
    EXPECT_THAT(getNotes(1), SizeIs(4));
}

TEST_F(SXRecordingTest, StaysWhenTheUserCancelsAPanelInWhichHeHasStoppedIt) {
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(2.2);
    SXMelodyNote* note = phrase->getTrackAtIndex(0)->getMelody()->getFirstNote();
    const float pitch = note->getPitch();
    // Runs while the panel is open: the recording comes into the song first, then Cancel takes
    // back what the panel did. The pitch must be as before, but the notes and their undo step have
    // to survive.
    desktop.later([this] {
        perform("SXStopPlayingAction");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        EXPECT_THAT(getNotes(1), SizeIs(4));
        pressButton(desktop, "Cancel");
    });
    SXCorrectPitchPanel::getSharedPanel()->showForView(application->getCurrentZoroView());
    EXPECT_EQ(note->getPitch(), pitch);
    EXPECT_THAT(getNotes(1), SizeIs(4));
    EXPECT_EQ(takeUndoTitle(), "Recording");
}

TEST_F(SXRecordingTest, EndsBeforeTheSoundsOfAFolderAreDetected) {
    std::filesystem::create_directory(folder / "Sounds");
    writeMelody("Sounds/Bass.wav");
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(2.2);
    // The detection itself has to end the take, since nothing here stops the song. The .sxd file
    // shows that the folder was worked through, and the four notes that the take was not lost over
    // it.
    SXFolderDetection(false).run(pathOf("Sounds"));
    EXPECT_TRUE(std::filesystem::exists(folder / "Sounds/Bass.wav.sxd"));
    EXPECT_FALSE(timeManager->isPlaying());
    EXPECT_THAT(getNotes(1), SizeIs(4));
}

TEST_F(SXRecordingTest, IsNoUnusedFileWhileItRuns) {
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(0.5);
    // The same file is looked at twice during one take, first under its own name and then under
    // another. The panel is closed at the end of each round, so that the second one opens it anew.
    for (const bool isRenamed : {false, true}) {
        SCOPED_TRACE(isRenamed);
        if (isRenamed) // by another program
            std::filesystem::rename(folder / "Song.sar Audio/Track 2_1.wav", folder / "Song.sar Audio/Hers.wav");
        perform("SXShowSourceWavePoolAction");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        SXAudioFolderPanel* panel = SXAudioFolderPanel::getSharedPanel();
        auto* files = ZKCast<ZKDisplayGroup>(panel->getValueForKey("audioFolderDisplayGroup"_zk));
        ASSERT_EQ(files->getDisplayedObjects()->getCount(), 1);
        // With the only file selected, the command has something to work on. Its refusal then
        // comes from the file being in use and not from an empty selection.
        files->setSelectedObjects(files->getDisplayedObjects());
        EXPECT_FALSE(canPerform(panel, "SXDeleteUnusedFilesFromAudioFolderAction"));
        panel->closeAndDetach();
    }
}

TEST_F(SXRecordingTest, GoesOnWhereItsFileIsDroppedIntoTheSong) {
    SXArrangementView* view = document->getArrangementController()->getArrangementView();
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(1.2);
    track->getMixerTrack()->getRecordingSoundFile()->syncWriteBuffers(); // as it is done again and again
    const auto files = std::make_shared<platform::TransferData>();
    files->setFiles({folder / "Song.sar Audio/Track 2_1.wav"});
    // The place is at four seconds, behind the end of this take of 2.2 s, so that notes wrongly
    // made by the drop would come in addition to the recorded ones.
    const ZKPoint place = view->convertPointToScreen({view->getXForTime(4), 10});
    answer("OK");
    desktop.dropFromOutside({static_cast<int>(place.x), static_cast<int>(place.y)}, files);
    EXPECT_THAT(takeQuestions(), ElementsAre("This sound is still being recorded."));
    // The recording has to go on after the refused drop: 1.2 s and this second together cover all
    // four notes, and they must equal those of the first track.
    pass(1);
    perform("SXStopPlayingAction");
    EXPECT_THAT(getNotes(1), SizeIs(4));
    EXPECT_THAT(getNotes(1), ElementsAreArray(getNotes(0)));
}

TEST_F(SXRecordingTest, EndsWhereItsFileIsImported) {
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(2.2);
    EXPECT_TRUE(document->importSoundFile(pathOf("Song.sar Audio/Track 2_1.wav")));
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(SXRecordingTest, LooksLikeSilenceWhereTheMicrophoneIsOff) {
    // The first track is what the cable carries. Without it the input is silent, and the recording
    // track moves up to index 0.
    phrase->removeTrack(phrase->getTrackAtIndex(0));
    record(1);
    ASSERT_EQ(getTakes().size(), 1);
    // An energy scale near 1 means that the view does not blow up the silence until it looks like
    // sound.
    EXPECT_LE(document->getArrangementController()->getArrangementView()->getEnergyScale(), 1.1);
}

// The card hears its input a little before the song begins.
TEST_F(SXRecordingTest, BeginsWithTheSong) {
    // Each round is a step of its own and is undone, so that the second finds an empty track
    // again. Closing the frame before the take keeps the setting up out of that step.
    for (const double start : {0.0, 0.5}) {
        phrase->getUndoManager()->closeCurrentFrame();
        application->setCurrentPosition(start);
        record(1);
        // 0.0015 s are 66 frames, hardly more than a buffer. A latency left in by mistake, 500
        // frames or 11.3 ms, would be far outside.
        EXPECT_NEAR(track->getMelody()->getFirstNoteStartTime(), start, 0.0015);
        phrase->getUndoManager()->closeCurrentFrame();
        phrase->getUndoManager()->undo();
    }
}

TEST_F(SXRecordingTest, SoundsAsWideAsItWasPlayed) {
    ZKAudioMixerTrack* mixerTrack = track->getMixerTrack();
    // Choosing a stereo input does not change the track at once; the first take does. Once the
    // user has set the track back to mono, a further take from the same input must leave it so.
    mixerTrack->setInChannels(0, ZKAudioStereo);
    EXPECT_EQ(mixerTrack->getChannelFormat(), ZKAudioMono);
    record(1);
    EXPECT_EQ(mixerTrack->getChannelFormat(), ZKAudioStereo);
    mixerTrack->setChannelFormat(ZKAudioMono);
    application->setCurrentPosition(1);
    record(1);
    EXPECT_EQ(mixerTrack->getChannelFormat(), ZKAudioMono) << "the user has chosen it since";
}

TEST_F(SXRecordingTest, GetsNoNotesOfADeletedOne) {
    phrase->getUndoManager()->closeCurrentFrame();
    record(2.2);
    EXPECT_THAT(getTakes(), ElementsAre("Lead.wav", "Track 2_1.wav"));
    phrase->getUndoManager()->closeCurrentFrame();
    phrase->getUndoManager()->undo();
    // Only the sound is deleted; the .sxd file with its detected notes stays behind. The next take
    // must therefore avoid the number 1, or it could be given the notes of a sound that no longer
    // exists.
    std::filesystem::remove(folder / "Song.sar Audio/Track 2_1.wav");
    ASSERT_TRUE(std::filesystem::exists(folder / "Song.sar Audio/Track 2_1.wav.sxd"));
    application->setCurrentPosition(0);
    record(2.2);
    EXPECT_THAT(getTakes(), ElementsAre("Lead.wav", "Track 2_2.wav"));
}

TEST_F(SXRecordingTest, SaysAtTheEndThatNoTrackWasArmed) {
    track->getMixerTrack()->setIsRecording(false);
    // In the first round the track is armed halfway through, which is enough to have no message.
    // In the second it stays off and the question is due at the end. Recording can be switched on
    // in either case, as a track may still be armed later.
    for (const bool armsMeanwhile : {true, false}) {
        application->setCurrentPosition(0);
        perform("SXToggleRecordingAction");
        EXPECT_TRUE(application->isRecording());
        perform("SXStartPlayingAction");
        pass(0.5);
        track->getMixerTrack()->setIsRecording(armsMeanwhile);
        pass(0.5);
        if (!armsMeanwhile)
            answer("OK");
        perform("SXStopPlayingAction");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        EXPECT_EQ(takeQuestions().size(), armsMeanwhile ? 0U : 1U);
        // Disarms the track that the first round has armed, so that the second begins without one.
        track->getMixerTrack()->setIsRecording(false);
    }
}

// The song often stands there after the last take.
TEST_F(SXRecordingTest, SaysThatItHasBegunBehindTheRangeInWhichItWasWanted) {
    phrase->setPlayRangeUnsnapped(0.5, 1, true);
    perform("SXTogglePunchInAction");
    perform("SXTogglePunchOutAction");
    // Recording reaches half a second beyond the range of 0.5 to 1, that is to 1.5. Both 1.8 and
    // 5.0 lie behind that and bring the message. From 0.0 the song gets only to 0.2, before the
    // range but not behind it, so nothing is said.
    for (const double start : {0.0, 1.8, 5.0}) {
        application->setCurrentPosition(start);
        perform("SXToggleRecordingAction");
        perform("SXStartPlayingAction");
        pass(0.2);
        if (start > 1)
            answer("OK");
        perform("SXStopPlayingAction");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        EXPECT_EQ(takeQuestions().size(), start > 1 ? 1U : 0U);
    }
}

TEST_F(SXRecordingTest, SaysNothingWhereItWasRecordedThoughTheSongBeganBehindTheLocators) {
    perform("SXTogglePunchInAction");
    perform("SXTogglePunchOutAction");
    // A range without length must not count as one that the song has already passed: the second is
    // recorded and no question comes, although punching in and out are both on.
    phrase->setPlayRangeUnsnapped(0, 0, true); // which is no range
    record(1);
    EXPECT_THAT(takeQuestions(), IsEmpty());
    EXPECT_GT(readTake("Track 2_1.wav").size(), 0U);

    phrase->setPlayRangeUnsnapped(1, 3, true);
    for (const bool loops : {true, false}) {
        SCOPED_TRACE(loops ? "in a cycle" : "wound back");
        application->setLoopMode(loops);
        // Starts at the very end of the range of 1 to 3. The song gets back into it by the cycle
        // in one round and by rewinding in the other. As recording is switched on only then, its
        // having begun behind the range must not count.
        application->setCurrentPosition(3);
        perform("SXStartPlayingAction");
        pass(0.1);
        application->setFastRewind(!loops);
        // The limit of 100 steps, about five seconds of the card, keeps the test from running for
        // ever if the song never comes back before 2.
        for (int32_t step = 0; application->getCurrentPosition() > 2 && step < 100; ++step)
            pass(0.05);
        application->setFastRewind(false);
        perform("SXToggleRecordingAction");
        pass(0.5);
        perform("SXStopPlayingAction");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        EXPECT_THAT(takeQuestions(), IsEmpty());
        EXPECT_GT(readTake(loops ? "Track 2_2.wav" : "Track 2_3.wav").size(), 0U);
    }
}

// It says more than the truth when it has just woken up.
TEST_F(SXRecordingTest, LiesInTimeAfterTheCardHasSettled) {
    // 25000 frames are more than half a second. The notifications are fired while the card still
    // says so, so the wrong value has been taken in before it is put right. If it were kept for
    // the take, the notes would lie about 0.56 s off and differ in tenths.
    setup.latencies->input = 25000;
    cards.requestReset("Studio");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    setup.latencies->input = inputLatency;
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(2.2);
    perform("SXStopPlayingAction");
    EXPECT_THAT(getNotes(1), ElementsAreArray(getNotes(0)));
}

TEST_F(SXRecordingTest, BecomesNotesBetweenTheLocators) {
    phrase->setPlayRangeUnsnapped(0.5, 1, true);
    application->setCurrentPosition(0);
    perform("SXTogglePunchInAction");
    perform("SXTogglePunchOutAction");
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(2.2);
    perform("SXStopPlayingAction");
    // The range of 0.5 to 1 with half a second on either side is 0 to 1.5 s, or 66150 frames, give
    // or take a buffer. Although the file is longer than the range, only the note that begins
    // inside it, the second one, comes into the song.
    EXPECT_NEAR(static_cast<double>(readTake("Track 2_1.wav").size()), 1.5 * 44100, bufferSize)
        << "half a second more at both ends";
    EXPECT_THAT(getNotes(1), ElementsAre(getNotes(0)[1]));
}

TEST_F(SXRecordingTest, KeepsWhatWasPlayedBeforeTheCardHasGone) {
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(1.2);
    cards.unplug("Studio");
    answer("OK");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Cannot use Studio")));
    EXPECT_FALSE(timeManager->isPlaying());
    // 1.2 s are about 52900 frames, so more than a second of them must be in the file. The three
    // notes begun by then are in the song, though nobody has stopped it.
    EXPECT_GT(readTake("Track 2_1.wav").size(), 44100);
    EXPECT_THAT(getNotes(1), SizeIs(3));

    // Without the card, starting has to bring the same message again and leave the song standing,
    // rather than have it seem to play.
    answer("OK");
    perform("SXStartPlayingAction");
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Cannot use Studio")));
    EXPECT_FALSE(timeManager->isPlaying());

    cards.plugIn("Studio").sampleType = platform::cardFloat32LittleEndian;
    // With the card back, the song goes on from where it stood when the card went: one second of
    // the card moves it on by one second.
    const double position = application->getPlayingSongTime();
    perform("SXStartPlayingAction");
    pass(1);
    EXPECT_NEAR(application->getPlayingSongTime(), position + 1, 0.02);
}

TEST_F(SXRecordingTest, SoundsAsEditedOnceTheUserHasTriedInVainToHearItOtherwise) {
    SampleMidiDevices devices;
    devices.plugInInput("Keys");
    application->setMidiInMode(SXMidiNoteInput::PlayMode);
    editFirstTrack();
    cards.unplug("Studio");
    answer("OK");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // Takes the message about the unplugged card off the list, so that each attempt below is
    // compared with its own question only.
    takeQuestions();
    ZKAction* command = ZKAction::actionWithName("SXPlayOriginalAction"_zk);
    const std::pair<const char*, std::function<void()>> attempts[] = {
        {"as it was", [&] { application->getCurrentZoroView()->playOriginal(command); }},
        {"its pitches", [&] { application->getCurrentZoroView()->playDetectedPitch(command); }},
        {"a key", [&] {
             // A MIDI message: note on in the first channel, key 72, velocity 100.
             devices.play("Keys", {0x90, 72, 100});
         }}};
    for (const auto& [name, listen] : attempts) {
        SCOPED_TRACE(name);
        answer("OK");
        listen();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Cannot use Studio")));
        // An attempt that cannot be heard has to leave its way of listening again. Otherwise the
        // song would sound different the next time a card is there. The checks are the same for
        // all three attempts, so none may leave anything behind for the next.
        EXPECT_FALSE(application->playsOriginal());
        EXPECT_FALSE(application->playsDetectedPitch());
        EXPECT_LT(phrase->getTrackAtIndex(0)->getMelody()->getStepFrequency(), 0);
    }
}

// As after the machine was asleep for a moment.
TEST_F(SXRecordingTest, SaysThatItHasEndedWhenTheCardStartsAnew) {
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(1.2);
    // The card is not gone but asks to be started anew, which breaks the flow of sound. The take
    // ends with a message of its own, and the three notes played so far are kept.
    cards.requestReset("Studio");
    answer("OK");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(takeQuestions(), ElementsAre(StartsWith("The recording has ended, as the sound card")));
    EXPECT_FALSE(timeManager->isPlaying());
    EXPECT_THAT(getNotes(1), SizeIs(3));
}

TEST_F(SXRecordingTest, KeepsWhatWasPlayedBeforeTheDiskWasFull) {
    // In bytes. At two bytes a sample this is room for about 60000 samples or 1.36 s, so of the
    // 2.2 s played three of the four notes are left.
    constexpr size_t freeLength = 120000;
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(2.2);
    {
        // The block limits the shortage to the end of the take, when the rest has to be written.
        // The file is read again with the disk as usual.
        const FullDisk disk(freeLength);
        stopAndConfirm();
    }
    EXPECT_THAT(takeQuestions(), ElementsAre(AllOf(HasSubstr("A recording has ended too early."),
                                                   HasSubstr("Track 2_1.wav: File too large"))));
    EXPECT_NEAR(static_cast<double>(readTake("Track 2_1.wav").size()), freeLength / 2.0, 2 * bufferSize);
    EXPECT_THAT(getNotes(1), SizeIs(3));
}

// Each track learns it by itself, a little after the others.
TEST_F(SXRecordingTest, SaysOnceForAllTracksThatTheDiskIsFull) {
    // Writing is driven by timers here, so the event loop has to serve them. The scope exit takes
    // the service away again even where an assertion ends the test early.
    ZKTimerService::installService(&ZKEventLoop::getMainLoop());
    const ZKScopeExit end([] { ZKTimerService::installService(nullptr); });
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    // The second track joins a little later than the first, so that their timers do not fall
    // together and they meet the full disk at different moments.
    desktop.passTime(0.1);
    phrase->addNewTrack();
    phrase->getTrackAtIndex(2)->getMixerTrack()->setIsRecording(true);
    pass(1.2);
    const FullDisk disk(50000);
    answer("OK");
    // Twelve steps of a tenth give both tracks time to notice. One message with both names is
    // expected, and only one answer was laid ready for it.
    for (int32_t step = 0; step < 12; ++step) {
        desktop.passTime(0.1);
        ZKEventLoop::getMainLoop().processWaiting();
    }
    EXPECT_THAT(takeQuestions(), ElementsAre(AllOf(HasSubstr("These recordings have ended too early."),
                                                   HasSubstr("Track 2_1.wav, Track 3_1.wav"))));
}

TEST_F(SXRecordingTest, SaysWhereItIsWhenItsDiskHasGoneBeforeTheEnd) {
    UnreliableDisk disk(folder / "Song.sar Audio");
    recordUntilPulledOut(disk);
    stopAndConfirm();
    EXPECT_THAT(takeQuestions(), ElementsAre(AllOf(HasSubstr("is not in the song"),
                                                   HasSubstr(folder / "Song.sar Audio/Track 2_1.wav"))));
    // What was recorded is still in the file on the disk. Once that is back, the file can be
    // imported by the path given in the message, and its three notes are there.
    disk.repair();
    EXPECT_TRUE(document->importSoundFile(pathOf("Song.sar Audio/Track 2_1.wav")));
    EXPECT_THAT(getNotes(1), SizeIs(3));
}

TEST_F(SXRecordingTest, MayLieInAFolderThatWasRenamedMeanwhile) {
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(1.2);
    // The song still looks for its takes in the old folder, so this one cannot come in by itself.
    // The import from the new folder shows that the sound was written on in spite of the renaming.
    std::filesystem::rename(folder / "Song.sar Audio", folder / "Night.sar Audio");
    stopAndConfirm();
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("or its folder renamed")));
    EXPECT_TRUE(document->importSoundFile(pathOf("Night.sar Audio/Track 2_1.wav")));
    EXPECT_THAT(getNotes(1), SizeIs(3));
}

// As programs do that keep folders alike, when somebody else's take with its name arrives.
TEST_F(SXRecordingTest, StaysInTheSongWhereAnotherTakeGetsItsName) {
    for (const bool isFound : {true, false}) {
        SCOPED_TRACE(isFound);
        perform("SXToggleRecordingAction");
        perform("SXStartPlayingAction");
        pass(1.2);
        const std::string take =
            "Song.sar Audio/" +
            track->getMixerTrack()->getRecordingSoundFile()->getFilePath()->getLastPathComponent()->getUTF8String();
        // Within the audio folder the renamed take can be found and is used under its new name.
        // Moved out of it, it cannot, and the user has to be told.
        const std::string newName = isFound ? "Song.sar Audio/Hers (conflicted copy).wav" : "Away.wav";
        std::filesystem::rename(folder / take, folder / newName);
        // Puts a different sound where the take was. The song must not mistake it for the
        // recording just because of the name, and the message must not give this path, as the file
        // there is somebody else's.
        writeMelody(take, ZKSoundFileWAVE, {{0, 1, 50}});
        stopAndConfirm();
        if (isFound) {
            EXPECT_THAT(takeQuestions(), IsEmpty());
            EXPECT_TRUE(phrase->getSoundFilePaths()->containsObject(pathOf(newName)));
        } else {
            EXPECT_THAT(takeQuestions(),
                        ElementsAre(AllOf(HasSubstr("is not in the song, as another one has this name"),
                                          Not(HasSubstr(folder / take)))));
        }
        // Holds in both rounds: the first brings the three notes, and the second, whose take stays
        // outside, adds none.
        EXPECT_THAT(getNotes(1), SizeIs(3));
    }
}

// As such programs do, too, when somebody has deleted it elsewhere.
TEST_F(SXRecordingTest, StaysInTheSongWhenItsFileIsDeletedMeanwhile) {
    using Path = std::filesystem::path;
    // Ways for a file to vanish during the take. Where the folder can be written to, the sound has
    // to be brought back in full and without a question.
    const struct {
        const char* name;
        std::function<void(const Path&)> deleteTake;
        bool isLost;
    } cases[] = {
        {"alone", [](const Path& take) { std::filesystem::remove(take); }, false},
        {"for another one",
         [this](const Path& take) {
             std::filesystem::remove(take);
             writeMelody("Song.sar Audio/" + take.filename().string(), ZKSoundFileWAVE, {{0, 1, 50}});
         },
         false},
        {"with its folder", [](const Path& take) { std::filesystem::remove_all(take.parent_path()); }, false},
        {"where nothing can be written",
         [this](const Path& take) {
             // An ordinary file takes the place of the folder, so that the folder cannot be made
             // again and the take is really lost. The case stands last, as the audio folder is
             // unusable after it.
             std::filesystem::remove_all(take.parent_path());
             folder.write("Song.sar Audio", "");
         },
         true},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        application->setCurrentPosition(0);
        perform("SXToggleRecordingAction");
        perform("SXStartPlayingAction");
        pass(1.2);
        // The path is asked of the running recording instead of being spelled out, since the name
        // differs from round to round.
        each.deleteTake(
            track->getMixerTrack()->getRecordingSoundFile()->getFilePath()->getPosixPath()->getUTF8String());
        stopAndConfirm();
        if (each.isLost) {
            EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("is lost")));
            continue;
        }
        EXPECT_THAT(takeQuestions(), IsEmpty());
        EXPECT_THAT(getNotes(1), SizeIs(3));
        SXSourceWave* take = track->getMelody()->getFirstNote()->getSourceWave();
        // The length shows that the whole take was restored, including what had been written
        // before the deletion, and not just the part that came after it.
        EXPECT_NEAR(ZKSoundFile::soundFileWithPath(take->getSoundFilePath())->getDuration(), 1.2, 0.1);
    }
}

// As where its disk has failed with it.
TEST_F(SXRecordingTest, IsNotCalledKeptWhereItsFileIsDeletedBeforeTheDiskIsFull) {
    ZKTimerService::installService(&ZKEventLoop::getMainLoop());
    const ZKScopeExit end([] { ZKTimerService::installService(nullptr); });
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    // Lets sound come in and then gives the timers the time to write it. Both are needed, as the
    // card and the desktop's clock move independently of each other.
    const auto write = [this] {
        pass(1.2);
        for (int32_t step = 0; step < 12; ++step) {
            desktop.passTime(0.1);
            ZKEventLoop::getMainLoop().processWaiting();
        }
    };
    write();
    // The first part is already on the disk when the file goes, and the disk is full when the rest
    // should follow. So the message about the early end must not claim that anything was kept, and
    // the second message says that the take is lost.
    std::filesystem::remove(folder / "Song.sar Audio/Track 2_1.wav");
    const FullDisk disk(50000);
    answer("OK");
    write();
    stopAndConfirm();
    EXPECT_THAT(takeQuestions(),
                ElementsAre(AllOf(HasSubstr("ended too early."), Not(HasSubstr("kept"))), HasSubstr("is lost")));
}

TEST_F(SXRecordingTest, IsNamedTogetherWithOthersWhoseDiskHasGone) {
    phrase->addNewTrack();
    phrase->getTrackAtIndex(2)->getMixerTrack()->setIsRecording(true);
    UnreliableDisk disk(folder / "Song.sar Audio");
    recordUntilPulledOut(disk);
    stopAndConfirm();
    // One message is expected for both tracks, with the names in a row and the folder they share,
    // rather than one message for each.
    EXPECT_THAT(takeQuestions(), ElementsAre(AllOf(HasSubstr("These recordings are not in the song"),
                                                   HasSubstr("Track 2_1.wav, Track 3_1.wav\n\n"),
                                                   HasSubstr(folder / "Song.sar Audio"))));
    disk.repair();
}

TEST_F(SXRecordingTest, SaysWhatItLacksBeforeItsSongIsClosed) {
    // Leaves the song without changes, so that the first round can close it without being asked
    // about any.
    phrase->getUndoManager()->closeCurrentFrame();
    document->save();
    for (const bool isSongEdited : {false, true}) {
        UnreliableDisk disk(folder / "Song.sar Audio");
        application->setCurrentPosition(0);
        recordUntilPulledOut(disk);
        if (isSongEdited)
            phrase->addNewTrack();
        // The answers have to lie in the order of the questions: whether to end the recording,
        // then the notice of what is missing, and in the edited song whether to save. Cancel at
        // the last one keeps the song open.
        answer("End Recording");
        answer("OK");
        if (isSongEdited)
            answer("Cancel");
        EXPECT_EQ(document->shouldCloseDocument(nullptr), !isSongEdited);
        std::vector<Matcher<std::string>> questions{HasSubstr("is being recorded"), HasSubstr("is not in the song")};
        if (isSongEdited)
            questions.push_back(HasSubstr("Song.sar has changes."));
        EXPECT_THAT(takeQuestions(), ElementsAreArray(questions));
        disk.repair();
    }
}

// He may answer that by closing the song, or much later.
TEST_F(SXRecordingTest, SaysWhatItLacksWhileTheUserIsAskedSomethingElse) {
    UnreliableDisk disk(folder / "Song.sar Audio");
    recordUntilPulledOut(disk);
    // Runs while the alert is up: the song is stopped from elsewhere, and the take that cannot
    // come in is reported on top of the waiting alert. The first answer is for that report, the
    // second for the alert itself.
    desktop.later([&] {
        timeManager->stop(); // as another machine does it
        answer("OK");
        answer("Discard");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    });
    application->runAlertPanel("Quit"_zk, "There are changes."_zk, "Cancel"_zk, "Discard"_zk);
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("is not in the song"), HasSubstr("There are changes.")));
    disk.repair();
}

TEST_F(SXRecordingTest, ComesIntoTheSongBeforeThatIsClosed) {
    phrase->getUndoManager()->closeCurrentFrame();
    document->save();
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    pass(1.2);
    // Cancelling the question about the recording must leave it running, both when closing and
    // when reverting. That is why the song still plays afterwards and the next second belongs to
    // the same take.
    answer("Cancel");
    EXPECT_FALSE(document->shouldCloseDocument(nullptr));
    answer("Cancel");
    document->revert();
    EXPECT_TRUE(timeManager->isPlaying());
    pass(1);
    // Now the recording is ended, which brings its notes into the song and so makes it changed.
    // Hence the further question about changes, whose Cancel keeps the song open. The 1.2 s and
    // the second after it give four notes.
    answer("End Recording");
    answer("Cancel");
    EXPECT_FALSE(document->shouldCloseDocument(nullptr));
    const auto tellsOfRecording = HasSubstr("is being recorded");
    EXPECT_THAT(takeQuestions(),
                ElementsAre(tellsOfRecording, tellsOfRecording, tellsOfRecording, HasSubstr("Song.sar has changes.")));
    EXPECT_THAT(getNotes(1), SizeIs(4));
}

TEST_F(SXRecordingTest, IsAChangeOfTheSongThatPlaysOnAfterIt) {
    phrase->getUndoManager()->closeCurrentFrame();
    document->save();
    perform("SXStartPlayingAction");
    // Recording is switched on and off twice while the song plays on, so no stop ever brings the
    // takes in. They must count as changes all the same, for closing as well as for quitting.
    for (int32_t take = 0; take < 2; ++take) {
        perform("SXToggleRecordingAction");
        pass(0.7);
        perform("SXToggleRecordingAction");
        pass(0.2);
    }
    answer("Cancel");
    EXPECT_FALSE(document->shouldCloseDocument(nullptr));
    answer("Cancel");
    EXPECT_EQ(application->askQuit(), ZKApplication::CancelQuitting);
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Song.sar has changes."), HasSubstr("unsaved changes")));
    EXPECT_TRUE(timeManager->isPlaying());

    // Saving has to be possible while the song plays. Afterwards both takes belong to the song and
    // it is no longer changed.
    ASSERT_TRUE(document->validateAction("ZKSaveDocument"_zk));
    EXPECT_TRUE(document->save());
    EXPECT_THAT(getTakes(), ElementsAre("Lead.wav", "Track 2_1.wav", "Track 2_2.wav"));
    EXPECT_FALSE(document->isDocumentEdited());
}

TEST_F(SXRecordingTest, SaysThatTheDiskWasFullBefore) {
    perform("SXToggleRecordingAction");
    // There is no room from the first byte on, and the disk has to be full before the song starts,
    // as the file is begun then. The time passed below gives a second message the chance to
    // appear, but only one is expected.
    const FullDisk disk(0);
    perform("SXStartPlayingAction");
    answer("OK");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    desktop.passTime(0.6);
    ZKEventLoop::getMainLoop().processWaiting();
    EXPECT_THAT(takeQuestions(), ElementsAre(AllOf(HasSubstr("\"Track 2\" is not being recorded."),
                                                   HasSubstr("Track 2_1.wav: File too large"))));
    perform("SXStopPlayingAction");
    // A take that never began must not leave an empty file behind.
    EXPECT_FALSE(std::filesystem::exists(folder / "Song.sar Audio/Track 2_1.wav"));
}

TEST_F(SXRecordingTest, SaysThatThereIsNoSuchInput) {
    // Inputs are counted from zero and the card has two, so 2 would be the third. Unlike with no
    // armed track, recording is refused at once here, before the song plays.
    track->getMixerTrack()->setInChannels(2, 1);
    answer("OK");
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("There is nothing to record from")));
}

TEST_F(SXRecordingTest, OffersTheInputsAndTheSettingsOfTheCard) {
    EXPECT_THAT(getTexts(phrase->getAudioMixer()->getInChannelStringValues()), ElementsAre("1", "2", "1-2"));
    // The list of devices is shared beyond this test, so the card is taken off it again at the
    // end.
    ZKAudioDevice::registerDevice(card);
    application->showPreferences("Hardware");
    ZKWindow* panel = ZKPreferencesPanel::getSharedPreferencesPanel()->getWindow();
    panel->displayIfNeeded();
    keepPicture(panel->getRootView()->getPlatformWindow()->picture(), "preferences-card");
    // The button has to reach the card's own driver, which counts how often its panel was opened.
    pressButton(desktop, "Control panel");
    EXPECT_EQ(cards.panelCount("Studio"), 1);
    ZKPreferencesPanel::getSharedPreferencesPanel()->closeWindow();
    ZKAudioDevice::getRegisteredDevices()->removeObject(card);
}

} // namespace
