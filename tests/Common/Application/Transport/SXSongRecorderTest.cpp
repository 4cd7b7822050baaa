/*
 * Plays songs on a simulated audio device and checks when recording starts, where a take's file
 * goes and where its notes end up in the song. The fixtures build on each other: the first drives
 * actions and questions, the next renders tones as the musician's sound and reads back the
 * detected notes, and two more let a clock or a time code lead the song. Answers to questions are
 * laid ready before the action that asks, and takeQuestions tells afterwards what was asked. A
 * take comes into its track when the song stops, so tests stop first, fire the queued
 * notifications where needed and then look at the notes.
 */
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Application/Transport/SXTransportBarController.h"
#include "Common/Application/Transport/SXTransportBarViewController.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXSongRecorderTest : public Test, protected SampleStudio {
protected:
    ZKAudioMixer* getMixer() const { return phrase->getAudioMixer(); }
    static ZKControl* getTempoField() { return getBarControl("SXTransportBarSetTempoAction"_zk); }
    // Finds a control by its action and not by its place, among the direct subviews of the bar.
    // Controls without an action are passed over, and the first match wins. Without a match the
    // result is null, which callers here don't check, so a renamed action crashes the test instead
    // of failing it.
    static ZKControl* getBarControl(ZKString* actionName) {
        ZKView* bar = SXTransportBarController::getSharedController()->getViewController()->getView();
        for (ZKControl* control : ZKEach<ZKControl>(bar->getSubviews()))
            if (control->getActionName() && control->getActionName()->isEqual(actionName))
                return control;
        return nullptr;
    }
    // The chooser's answer must be there before the document is saved, because the name is asked
    // for within save.
    bool save(const char* name) {
        chooser.answer = {folder / name};
        return document->save();
    }
};

TEST_F(SXSongRecorderTest, AsksOnceWhereToRecordWithoutAFile) {
    // A cancelled question must leave recording off, so that the next toggle switches it on and
    // asks again.
    answer("Cancel");
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());

    std::filesystem::create_directory(folder / "Takes");
    chooser.answer = {folder / "Takes"};
    answer("Choose Folder");
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
    EXPECT_TRUE(getMixer()->getRecordingDirectory()->isEqual(pathOf("Takes")));
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
    // One question was cancelled and one answered with the folder. The last time recording was
    // switched on it used the chosen folder again, otherwise there would be three.
    EXPECT_EQ(takeQuestions().size(), 2U);
}

TEST_F(SXSongRecorderTest, RecordsBesideTheFile) {
    ASSERT_TRUE(save("Song.sar"));
    // Takes go into a folder named after the song's file with " Audio" behind it. A plain file of
    // that name stands in its way, so the folder can't be made.
    folder.write("Song.sar Audio", "a letter");
    answer("OK");
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("We already have a file called Song.sar Audio")));

    std::filesystem::remove(folder / "Song.sar Audio");
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
    EXPECT_TRUE(pathOf("Song.sar Audio")->isDirectory());
}

// A take would lie below the disk, once that is back.
TEST_F(SXSongRecorderTest, RecordsNothingWhereTheDiskOfTheSongIsMissing) {
    ASSERT_TRUE(save("Song.sar"));
    // To the song it looks the same whether its file was renamed or the disk has gone: the path
    // leads nowhere.
    std::filesystem::rename(folder / "Song.sar", folder / "away");
    answer("OK");
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Its disk may be missing")));
    // Refusing is not enough: a folder made on the way would already lie where the disk will be
    // mounted.
    EXPECT_FALSE(pathOf("Song.sar Audio")->isDirectory());

    std::filesystem::rename(folder / "away", folder / "Song.sar");
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
}

// Its folder was renamed, and somebody has begun another one there: he would delete the take, which his song doesn't
// use.
TEST_F(SXSongRecorderTest, RecordsNothingBesideAnotherSongThatHasItsName) {
    std::filesystem::create_directory(folder / "Today");
    ASSERT_TRUE(document->importSoundFile(writeTake()));
    ASSERT_TRUE(save("Today/Song.sar"));
    const std::string song = folder.read("Today/Song.sar");
    // The file is no longer the one that was saved, but it still begins with the whole song and so
    // names the same take. That is enough to record beside it, as the next lines expect.
    folder.write("Today/Song.sar", song + "of a colleague, who plays the same takes");
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
    perform("SXToggleRecordingAction");

    std::filesystem::rename(folder / "Today", folder / "Monday");
    std::filesystem::create_directory(folder / "Today");
    // Now there is a file at the song's path again, but nothing in it names the imported take. A
    // mere look at whether the file exists would let the recording begin.
    folder.write("Today/Song.sar", "another one");
    answer("OK");
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("is no longer where it was opened")));
    EXPECT_FALSE(pathOf("Today/Song.sar Audio")->isDirectory());
}

// It may be another song, as above, or its own that a colleague has saved: without takes, nothing tells them apart.
TEST_F(SXSongRecorderTest, RecordsApartFromAFileThatSomebodyElseHasSaved) {
    // The take is written but not imported, so the song itself has none. It serves to learn the
    // folder for new songs, with which the recording directory is compared below.
    const ZKRef<ZKFilePath> take = writeTake(); // in the folder for new songs
    ASSERT_TRUE(save("Song.sar"));
    folder.write("Song.sar", "another one");
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
    EXPECT_TRUE(getMixer()->getRecordingDirectory()->isEqual(take->getDirectory()));
    EXPECT_FALSE(pathOf("Song.sar Audio")->isDirectory());
}

TEST_F(SXSongRecorderTest, AsksForNoFolderWhereTheSongHasAFile) {
    ASSERT_TRUE(save("Song.sar"));
    folder.write("Song.sar", "of a colleague");
    // Were a folder asked for, this answer would keep the recording from starting, and the test
    // would fail twice: at the state and at the list of questions.
    answer("Cancel");
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

TEST_F(SXSongRecorderTest, RecordsOnBeyondTheCycle) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->setPlayRangeUnsnapped(1, 2, true);
    application->setLoopMode(true);
    application->setCurrentPosition(1);
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    // The song starts at 1 with a cycle from 1 to 2. If the cycle held, it would jump back at 2
    // and stand near 1.5 afterwards; it has to reach 2.5 instead.
    device->render(1.51);
    EXPECT_NEAR(application->getPlayingSongTime(), 2.5, 1e-6);
    EXPECT_TRUE(application->getLoopMode()); // the user's choice stays
    perform("SXStopPlayingAction");
    // The cycle was set aside for the take without touching the loop mode, so it must be back as
    // soon as the song stops.
    EXPECT_EQ(timeManager->getCycleMode(), 1);

    perform("SXStartPlayingAction");
    perform("SXToggleRecordingAction");
    perform("SXStopPlayingAction");
    EXPECT_EQ(timeManager->getCycleMode(), 1) << "recording ended before the song did";

    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    // The order matters: the second pass leaves the loop mode on, and that is why the cycle is
    // expected again after the stop. During the take neither choice may switch it on.
    for (const bool loops : {false, true}) { // as the user looks at what he has played
        application->setLoopMode(loops);
        EXPECT_EQ(timeManager->getCycleMode(), 0);
    }
    perform("SXStopPlayingAction");
    EXPECT_EQ(timeManager->getCycleMode(), 1);

    perform("SXStartPlayingAction");
    // Recording begins here while the song already plays, and by an action of its own. The cycle
    // must give way on this path as well.
    perform("SXToggleSixTracksRecordingStateAction");
    EXPECT_EQ(timeManager->getCycleMode(), 0);
    perform("SXStopPlayingAction");
}

TEST_F(SXSongRecorderTest, SaysFromTheBeginningThatNoTrackIsArmed) {
    ASSERT_TRUE(save("Song.sar"));
    // Searches the titles of the bar by their beginning, whichever control shows the message. A
    // control may have no title, so that is checked first.
    const auto isSaid = [] {
        ZKView* bar = SXTransportBarController::getSharedController()->getViewController()->getView();
        return std::ranges::any_of(ZKEach<ZKControl>(bar->getSubviews()), [](ZKControl* control) {
            return control->getTitle() && control->getTitle()->hasPrefix("No track is armed"_zk);
        });
    };
    EXPECT_FALSE(isSaid());
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(isSaid());
    ZKRootView* bar = SXTransportBarController::getSharedController()->getWindow()->getRootView();
    // The bar has to be drawn before its picture is taken, or the picture would lack the message
    // that has just appeared.
    bar->displayIfNeeded();
    keepPicture(bar->getPlatformWindow()->picture(), "TransportBarWithoutArmedTrack");
    perform("SXStartPlayingAction");
    device->render(0.5);
    EXPECT_TRUE(isSaid());
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    // Arming a track is a change of the song. The message is looked at only after the step has
    // been closed and the queued notifications have gone out, since the bar learns of the change
    // through them.
    phrase->getUndoManager()->closeCurrentFrame();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_FALSE(isSaid());
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

TEST_F(SXSongRecorderTest, KeepsTheTrackThatItRecords) {
    ASSERT_TRUE(save("Song.sar"));
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // shows the tracks of the new song
    document->getArrangementController()->getArrangementView()->selectTrackAtIndex(0);
    phrase->getTrackAtIndex(0)->getMixerTrack()->setIsRecording(true);
    EXPECT_TRUE(document->validateAction("SXRemoveTrackAction"_zk));
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    device->render(0.5);
    // The selected track takes part in the running recording, so removing it would leave the take
    // without a place. Before the start and after the stop the same action is allowed, which shows
    // that the selection isn't what forbids it.
    EXPECT_FALSE(document->validateAction("SXRemoveTrackAction"_zk));
    perform("SXStopPlayingAction");
    EXPECT_TRUE(document->validateAction("SXRemoveTrackAction"_zk));
}

TEST_F(SXSongRecorderTest, DoesNotWindWhatItRecords) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    perform("SXPerformFastForewindAction");
    ASSERT_TRUE(timeManager->isPlaying());
    // Winding makes the song play. Switching recording on must end that, else the take would begin
    // at once and at the speed of winding.
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(timeManager->isPlaying()) << "the take begins when the musician wants";
    application->setCurrentPosition(1);
    perform("SXStartPlayingAction");
    device->render(0.5);
    perform("SXPerformFastRewindAction");
    device->render(0.51);
    // From 1 the song has gone on for a second at its usual pace, to 2. A rewind that had worked
    // in the middle would leave it earlier.
    EXPECT_NEAR(application->getPlayingSongTime(), 2, 1e-6);
}

TEST_F(SXSongRecorderTest, GoesOnRecordingWhateverWouldMoveTheSong) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->setPlayRangeUnsnapped(1, 2, true);
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    // Closes the step in which the range was set and the track armed, so that there is something
    // to undo. That undo is refused later, during the take.
    document->getUndoManager()->closeCurrentFrame();
    ASSERT_TRUE(document->validateAction("ZKUndo"_zk));
    perform("SXToggleRecordingAction");
    application->setCurrentPosition(1);
    perform("SXStartPlayingAction");
    device->render(0.5);

    // Four ways to move the song, one after the other. What they did is not looked at here but at
    // the end, where the song time must be that of undisturbed playing.
    perform("SXGotoNextBarAction");
    perform("SXGotoPreviousBarAction");
    perform("SXGoToLeftLocatorAction");
    perform("SXGoToRightLocatorAction");
    SXZoroView* view = SXCurrentWork::get()->getCurrentZoroView();
    const float tempo = phrase->getTimeTrack()->getFirstBarPosition()->getTempo();
    // With both settings the actions that stretch notes are refused, but the tempo field is locked
    // only while notes follow the tempo. Otherwise the new tempo can be typed without moving what
    // was already played.
    for (const bool notesFollow : {false, true}) {
        view->setNoteAdaptionToTempoActive(notesFollow);
        EXPECT_EQ(getTempoField()->getIsEnabled(), !notesFollow) << "notes that follow would leave the take behind";
        EXPECT_FALSE(canPerform(view, "SXArrTakeHalfTempoAndStretchAction"));
        EXPECT_FALSE(isEnabled("SXTakeTimeFromMidiFileAndStretchAction"));
        // Calls the view directly, past the locked field, as other callers could. No question may
        // come up, since it would stand between the musician and the stop button.
        view->changeTempo(tempo / 2, nullptr, false, true); // which nobody must answer before he can stop
    }
    EXPECT_THAT(takeQuestions(), IsEmpty());
    application->setPlayTempoFromBPM(tempo);
    ZKAction* knob = ZKAction::actionWithName("SXChangeGlobalTempoAction"_zk);
    // A knob sends its value with the action and isn't held back by a disabled control. Half the
    // tempo is asked for, yet the play tempo must still be 1.
    knob->getUserInfo()->setObjectForKey(ZKNumber::createWithFloat(0.5F), "value"_zk);
    view->performAction(knob);
    EXPECT_EQ(phrase->getArrPlayTempo(), 1);
    application->jogScrub(10, ZKAudioTimeManager::getCurrentSystemTime(), 1); // the wheel of a control surface
    EXPECT_FALSE(application->isScrubbing());
    perform("SXToggleScrubStateAction");
    EXPECT_TRUE(application->isRecording());
    view->selectAdjacentNote(false, true, false);
    EXPECT_FALSE(document->validateAction("ZKUndo"_zk)) << "the last step may have armed the track";

    device->render(0.51);
    // Started at 1 and played for a second in two pieces, the song has to be at 2. This one number
    // covers the bars, locators, wheel, scrubbing and note selection tried in between.
    EXPECT_NEAR(application->getPlayingSongTime(), 2, 1e-6);
    EXPECT_TRUE(application->isRecording());
    perform("SXStopPlayingAction");
    EXPECT_TRUE(document->validateAction("ZKUndo"_zk));
    // Notes still follow the tempo from the last pass of the loop, and yet the field is enabled.
    // So it was the take that locked it, and not that setting by itself.
    EXPECT_TRUE(getTempoField()->getIsEnabled());
    EXPECT_TRUE(canPerform(view, "SXArrTakeHalfTempoAndStretchAction"));
    EXPECT_TRUE(isEnabled("SXTakeTimeFromMidiFileAndStretchAction"));
}

// A take that is over comes into the song when that stops, at the time at which it was played.
TEST_F(SXSongRecorderTest, KeepsTheSongAsItWasPlayedToUntilItHasTheTake) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    document->getUndoManager()->closeCurrentFrame();
    SXZoroView* view = SXCurrentWork::get()->getCurrentZoroView();
    view->setNoteAdaptionToTempoActive(true);
    // Tries the changes as well as asking for them, and gives one flag for each of six: true where
    // the change was possible. Calling it has effects, because it sets play tempo and pitch. The
    // tempo is read first, so each call compares with what it found itself.
    const auto canChange = [&] {
        const float playTempo = phrase->getArrPlayTempo();
        application->setPlayTempoFromBPM(100);
        // The pitch is set past the action to something other than 1. Only then does a pitch of 1
        // afterwards prove that the reset was carried out.
        phrase->_setArrPitch(1.5F);
        view->performAction(ZKAction::actionWithName("SXResetGlobalPitchAction"_zk)); // as from a desk
        return std::vector<bool>{document->validateAction("ZKUndo"_zk),
                                 getTempoField()->getIsEnabled(),
                                 canPerform(view, "SXArrTakeHalfTempoAndStretchAction"),
                                 isEnabled("SXTakeTimeFromMidiFileAndStretchAction"),
                                 phrase->getArrPlayTempo() != playTempo,
                                 phrase->getArrPitch() == 1};
    };
    perform("SXStartPlayingAction");
    perform("SXToggleRecordingAction");
    device->render(0.5);
    // The take is over here, but the song plays on for another half second. The take isn't in the
    // song yet, so the changes must stay locked although nothing is being recorded.
    perform("SXToggleRecordingAction");
    device->render(0.5);
    EXPECT_THAT(canChange(), Each(false));
    // Moving the song is allowed again: the finished take keeps the time at which it was played,
    // wherever the song goes now.
    EXPECT_TRUE(application->canLocate());
    perform("SXStopPlayingAction");
    EXPECT_THAT(canChange(), Each(true));
}

// The musician hears that nobody listens any more.
TEST_F(SXSongRecorderTest, StaysStoppedWhereAChangeHasEndedTheTake) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    perform("SXStartPlayingAction");
    // The answer differs although both calls stop a playing song: true while it was only played,
    // and false below, where a take was running.
    EXPECT_TRUE(timeManager->stopForChange());
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    EXPECT_FALSE(timeManager->stopForChange());
}

TEST_F(SXSongRecorderTest, RecordsBetweenTheLocators) {
    phrase->setPlayRangeUnsnapped(1, 2, true);
    perform("SXTogglePunchInAction");
    application->startPlaying();
    // The time stamps are looked at after the start, since playing takes over the locators. Only
    // punch-in is switched on, so the left locator at 1 gets a stamp and the right one gets none.
    ASSERT_TRUE(getMixer()->getPunchInTimeStamp());
    EXPECT_EQ(getMixer()->getPunchInTimeStamp()->getSongTime(), 1);
    EXPECT_EQ(getMixer()->getPunchOutTimeStamp(), nullptr);
    application->stopPlaying();
    perform("SXTogglePunchInAction");
    application->startPlaying();
    EXPECT_EQ(getMixer()->getPunchInTimeStamp(), nullptr);
}

TEST_F(SXSongRecorderTest, ShowsLocatorsWithTheirTicksAgainWhenTheSongHasStopped) {
    // A start of 0.01 lies just beside the beginning, so that its text has ticks to lose and to
    // show again.
    phrase->setPlayRangeUnsnapped(0.01, 2, true);
    const auto getStart = [] { return getBarControl("SXTakeSetPlayRangeStartAction"_zk)->getTitle()->getCString(); };
    application->setLoopMode(true);
    // Kept as a string of its own, because the title it came from is replaced while the song
    // plays. The comparisons below are then by text and not by pointer.
    const std::string start = getStart();
    perform("SXStartPlayingAction");
    device->render(0.1);
    application->setLoopMode(false);
    // The loop mode has changed while the song plays, and the shown start now differs from the
    // full one, although the locator itself hasn't moved.
    EXPECT_NE(getStart(), start);
    perform("SXStopPlayingAction");
    EXPECT_EQ(getStart(), start);
}

TEST_F(SXSongRecorderTest, PutsTypedLocatorsExactlyAtTheirFrames) {
    application->getCurrentZoroView()->setTimeDisplayMode(SXZoroView::SMPTE);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    const double firstBar = phrase->getTimeTrack()->getFirstBarPosition()->getExternalTime();
    // Setting the title stands for typing. It triggers nothing by itself, so the action is
    // performed by hand afterwards.
    getBarControl("SXTakeSetPlayRangeEndAction"_zk)->setTitle("00:59:10:12"_zk);
    SXTransportBarController::getSharedController()->getViewController()->performAction(
        ZKAction::actionWithName("SXTakeSetPlayRangeEndAction"_zk));
    // 59 minutes and 10 seconds are 3550 seconds, and 12 of 24 frames are another half. The typed
    // time counts from the start of the film, hence the external time of the first bar is added.
    EXPECT_NEAR(phrase->getArrPlayRangeEndPos(), firstBar + 3550.5, 1e-6);
}

TEST_F(SXSongRecorderTest, TakesTemposBackByTheirNameThatWereChosenWhileTheSongPlayed) {
    ZKUndoManager* undoManager = phrase->getUndoManager();
    const auto getTempo = [this] { return phrase->getTimeTrack()->getFirstBarPosition()->getTempo(); };
    const float tempo = getTempo();
    // Each way changes the tempo through a different path, but both must leave one step with the
    // same name. The captures are references, so the table can't outlive the test.
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"typed", [&] { application->getCurrentZoroView()->changeTempo(tempo / 2, nullptr, true, true); }},
        {"dragged",
         [&] {
             // The pointer moves on the desktop in whole pixels, so a place within the field is
             // turned into screen coordinates and truncated. Then it is dragged 20 pixels up.
             const ZKPoint place = getTempoField()->convertPointToScreen({10, 8});
             const int x = ZKTruncate(place.x);
             const int y = ZKTruncate(place.y);
             desktop.dragPointer({x, y}, {x, y - 20});
         }},
    };
    for (const auto& [way, choose] : ways) {
        SCOPED_TRACE(way);
        perform("SXStartPlayingAction");
        device->render(0.5);
        choose();
        EXPECT_TRUE(timeManager->isPlaying());
        EXPECT_NE(getTempo(), tempo);
        EXPECT_EQ(takeUndoTitle(), "Changing Tempo");
        undoManager->undo();
        EXPECT_EQ(getTempo(), tempo);
        // One undo must have taken back the whole change. A step left over would mean that the
        // song, while playing, had split the change or added a step of its own.
        EXPECT_FALSE(undoManager->canUndo());
        perform("SXStopPlayingAction");
        // The next way begins with an empty history, so its title and its count of steps don't
        // depend on this one.
        undoManager->removeAllActions();
    }
}

TEST_F(SXSongRecorderTest, TakesAMarkerBackByItsNameThatWasMadeWhileTheSongPlayed) {
    perform("SXStartPlayingAction");
    device->render(0.5);
    SampleApplication::perform(application->getCurrentZoroView(), "SXCreateMarkerAction");
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_EQ(phrase->getTimeTrack()->getTimeMarkers()->getCount(), 1);
    EXPECT_EQ(takeUndoTitle(), "Create Marker");
    phrase->getUndoManager()->undo();
    EXPECT_EQ(phrase->getTimeTrack()->getTimeMarkers()->getCount(), 0);
}

// A note's preview ends while the note is dragged, too.
TEST_F(SXSongRecorderTest, LeavesTheUsersStepToHimWhereItHasChangedNothing) {
    const int32_t trackCount = phrase->getTracks()->getCount();
    perform("SXStartPlayingAction");
    device->render(0.5);
    perform("SXStopPlayingAction");
    phrase->addNewTrack();
    // Takes back what is in the open step, and that must be just the added track. If stopping had
    // touched the step, the number of tracks would not be the old one again.
    ZKTakeOpenStepBack(phrase->getUndoManager());
    EXPECT_EQ(phrase->getTracks()->getCount(), trackCount);
}

/// A take of 2.5 seconds, in which four notes are played, one each half second.
class SXSongRecorderPlayTempo : public SXSongRecorderTest {
protected:
    // Start and end in seconds from the beginning of the take, then the key. The gaps of 0.05
    // seconds and the changing keys let the notes be told apart.
    std::vector<SampleTone> tones{{0.25, 0.7, 60}, {0.75, 1.2, 64}, {1.25, 1.7, 67}, {1.75, 2.2, 72}};

    // Makes the folder and stores it as the preferred one, so that a song without a file can
    // record without asking.
    void chooseFolder(const char* name) {
        std::filesystem::create_directory(folder / name);
        SXSonopticApplication::storePreference("SXDefaultRecordingDirectory"_zk, pathOf(name));
    }
    void recordFrom(
        double position, SXTrack* track, const std::function<void()>& meanwhile = [] {}) {
        // The take is rendered in two parts, 1.2 and 1.3 seconds, so that something can happen
        // meanwhile at a known time. With the tones above that is the end of the second one,
        // before the third begins.
        constexpr double duration = 2.5;
        application->setCurrentPosition(position);
        track->getMixerTrack()->setIsRecording(true);
        // The action is a toggle: performed while recording is still on, it would switch it off,
        // and the take would be missing.
        if (!application->isRecording())
            perform("SXToggleRecordingAction");
        application->startPlaying();
        device->play(renderTones(tones, duration, device->getSampleRate()));
        device->render(1.2);
        meanwhile();
        device->render(duration - 1.2);
        application->stopPlaying();
        // The notes are read right after this method returns, so what the stop has queued must be
        // done by then.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        // Disarmed again, so that a later take for another track doesn't also go to this one.
        track->getMixerTrack()->setIsRecording(false);
    }
    // Gives the time at which each sounding note begins in the song, in the order of the melody.
    // Silences are notes there too and are left out.
    static std::vector<double> getTimes(SXTrack* track) {
        std::vector<double> times;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(track->getMelody()->getMelodyNotes()))
            if (!note->isNonTonal())
                times.push_back(note->getTimeAnchorPlayTime());
        return times;
    }
    // Beginnings are detected from sound and are not exact, so each may be off by 0.03 seconds.
    // That is still far less than the half second between two tones.
    static std::vector<Matcher<double>> near(std::vector<double> times) {
        std::vector<Matcher<double>> matchers;
        for (const double time : times)
            matchers.emplace_back(DoubleNear(time, 0.03));
        return matchers;
    }
};

TEST_F(SXSongRecorderPlayTempo, PutsATakeWhereItWasPlayedAndOverNoMore) {
    ASSERT_TRUE(save("Song.sar"));
    SXTrack* track = phrase->getTrackAtIndex(1);
    recordFrom(4, track);
    EXPECT_THAT(getTimes(track), ElementsAreArray(near({4.25, 4.75, 5.25, 5.75})));
    phrase->setPlayTempo(0.8);
    recordFrom(2.6, track);
    // At a play tempo of 0.8, 2.5 seconds cover 2 seconds of the song, from 2.6 to 4.6. The first
    // tone comes at 2.6 + 0.25 * 0.8 = 2.8. Of the older take the note at 4.25 lies within and is
    // replaced, while those from 4.75 on must stay.
    EXPECT_THAT(getTimes(track), ElementsAreArray(near({2.8, 3.2, 3.6, 4, 4.75, 5.25, 5.75})));
    // The song runs at 0.8 of its speed, so the note has to be stored 1 / 0.8 = 1.25 times as fast
    // to sound at its own speed again.
    EXPECT_NEAR(track->getMelody()->getFirstNote()->getWaveSegment()->getPlayRate(), 1.25, 0.02) << "as it was played";
}

TEST_F(SXSongRecorderPlayTempo, KeepsATakeWhoseFileWasMovedAwayApartFromTheNext) {
    ASSERT_TRUE(save("Song.sar"));
    SXTrack* track = phrase->getTrackAtIndex(1);
    recordFrom(4, track);
    const auto getTake = [&](double time) {
        return track->getMelody()->getTonalNoteAtTimeFrom(nullptr, time)->getWaveSegment()->getSourceWave();
    };
    // The path is kept as text before the folder is moved, to see later whether a new file has
    // turned up in the old place.
    const std::string take = getTake(4.4)->getSoundFilePath()->getPosixPath()->getUTF8String();
    std::filesystem::rename(folder / "Song.sar Audio", folder / "Tidied");
    tones = {{0.25, 1.2, 69}};
    recordFrom(8, track);
    EXPECT_THAT(takeQuestions(), IsEmpty());
    // Both takes go to a folder of the same name, so the second could easily get the name of the
    // first. Then the old note would play the new sound. The waves must differ, and the path of
    // the missing take must stay free.
    EXPECT_NE(getTake(4.4), getTake(8.4));
    EXPECT_FALSE(std::filesystem::exists(take));
}

// The next take would lie below the disk, once that is back.
TEST_F(SXSongRecorderPlayTempo, RecordsNothingWhereTheDiskOfUnsavedTakesIsMissing) {
    chooseFolder("Takes");
    recordFrom(4, phrase->getTrackAtIndex(1));
    ASSERT_FALSE(application->isRecording());
    std::filesystem::rename(folder / "Takes", folder / "away");
    // An empty folder remains at the path, like a mount point without its disk. That the folder
    // exists proves nothing, so the missing take has to give it away.
    std::filesystem::create_directory(folder / "Takes");
    answer("OK");
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Its disk may be missing")));

    // Once the song has a file, its takes go beside it, and the folder in question no longer
    // matters.
    ASSERT_TRUE(save("Song.sar"));
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
}

TEST_F(SXSongRecorderPlayTempo, TakesRecordingsAlongFromWhereTheyWereMade) {
    chooseFolder("Takes");
    recordFrom(4, phrase->getTrackAtIndex(1));
    // The preferred folder has changed since the take was made. Saving must find the take by its
    // own path and not by looking into the folder that is set now.
    chooseFolder("Later Takes");
    ASSERT_TRUE(save("Song.sar"));
    EXPECT_THAT(textOf(phrase->getSourceWaves()->getLastObject<SXSourceWave>()->getSoundFilePath()),
                HasSubstr("/Song.sar Audio/"));
}

TEST_F(SXSongRecorderPlayTempo, GoesOnInAnotherFolderWhenTheDiskOfUnsavedTakesIsMissing) {
    chooseFolder("Takes");
    recordFrom(4, phrase->getTrackAtIndex(1));
    std::filesystem::rename(folder / "Takes", folder / "away");
    // Here another folder is chosen after the loss, so the next take has a place that doesn't
    // depend on the missing disk, and recording may begin.
    chooseFolder("Later Takes");
    answer("OK");
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
}

/// Four seconds in which a musician plays eight notes, while another machine leads the song by its clock.
class SXSongRecorderMachine : public SXSongRecorderPlayTempo {
protected:
    SXSongRecorderMachine() {
        EXPECT_TRUE(save("Song.sar"));
        SXTimeTrack* timeTrack = phrase->getTimeTrack();
        // At 150 a quarter note lasts 0.4 seconds, so a machine at the song's tempo sends a clock
        // each 60 / 150 / 24 seconds, which is a sixtieth.
        timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 150, true);
        devices.plugInInput("Drums");
        SXSonopticApplication::storePreference("SXMidiClockMaster"_zk, "Drums"_zk);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        application->setSyncSlave(true);
        tones.clear();
        for (int32_t index = 0; index < 8; ++index)
            tones.push_back({0.25 + 0.5 * index, 0.7 + 0.5 * index, 60.0 + index * 5 % 12});
    }
    // Following ends before the members go, while the devices it listens to still exist.
    ~SXSongRecorderMachine() override { application->setSyncSlave(false); }

    void send(uint8_t message, double time) {
        // The time is set first, because the message is played at the time that the devices have
        // then.
        devices.setTime(time);
        devices.play("Drums", {message});
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    /// The machine's tempo depends on the time. Once the sound is held up for so many seconds.
    void record(SXTrack* track, const std::function<double(double)>& getTempo, double hitch) {
        constexpr uint8_t start = 0xFA, stop = 0xFC, clock = 0xF8;
        constexpr double hitchStart = 1.72;
        track->getMixerTrack()->setIsRecording(true);
        perform("SXToggleRecordingAction");
        const double begin = device->now = ZKAudioTimeManager::getCurrentSystemTime() + 1000;
        // After the start message the first clock may be late by the count-in. The song is
        // expected to begin with that clock and not with the start.
        double nextClock = begin + countIn;
        clocks.clear();
        send(start, begin);
        while (device->now < begin + 4.5) {
            // Sends the clocks that have come due since the last buffer, each at its own time and
            // not at that of the buffer. The distance to the next follows from the tempo at that
            // moment.
            for (; nextClock <= device->now; nextClock += 60 / getTempo(nextClock - begin) / 24) {
                // A clock in the gap is neither sent nor noted, but the loop still steps on. So
                // the machine keeps its beat, and the clocks after the gap come where they would
                // have come anyway.
                if (isHeard && nextClock >= takeStart + gapStart && nextClock < takeStart + gapEnd)
                    continue;
                clocks.push_back(nextClock);
                send(clock, nextClock);
            }
            // While the song stands still nothing is rendered, so the time must be moved on here,
            // or the loop would never end.
            if (!timeManager->isPlaying()) {
                device->now += 0.01;
                continue;
            }
            // The tones begin with the first buffer in which the song plays, and the exchange
            // makes this happen once per take. Gap and hitch count from this moment.
            if (!std::exchange(isHeard, true)) {
                takeStart = device->now;
                device->play(renderTones(tones, 4.5, device->getSampleRate()));
            }
            // The exchange leaves 0 behind, so the time is lost once and the later calls lose
            // nothing. A hitch of 0.5 seconds from about 1.72 swallows the fourth tone, which
            // lasts from 1.75 to 2.2.
            if (device->now > takeStart + hitchStart)
                device->loseTime(std::exchange(hitch, 0));
            device->render(0.01);
        }
        send(stop, device->now);
        application->stopPlaying();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        track->getMixerTrack()->setIsRecording(false);
    }
    /// Where the song was so long after the beginning of the take.
    double getSongTime(double time) {
        // Counts clocks, 24 to a quarter note, and takes the part between two of them from their
        // distance. At 125 clocks are 0.02 seconds apart: 0.25 seconds after a first clock at the
        // start of the take are 12.5 clocks or 0.52 quarters, which is 0.208 seconds in a song at
        // 150. The time must lie between two noted clocks, and none may have been left out before
        // it.
        const auto next = std::ranges::upper_bound(clocks, takeStart + time);
        const double part = (takeStart + time - *(next - 1)) / (*next - *(next - 1));
        return phrase->getTimeTrack()->getTimeForQuarterNotes((static_cast<double>(next - clocks.begin() - 1) + part) /
                                                              24);
    }

    SampleMidiDevices devices;
    std::vector<double> clocks; ///< when they came
    double takeStart = 0;
    // Whether the running take has begun to sound. It has to be reset before each further take, or
    // no tones would be played.
    bool isHeard = false;
    double countIn = 0;              ///< from the start to the first clock
    double gapStart = 0, gapEnd = 0; ///< in the take; no clock comes between them
};

TEST_F(SXSongRecorderMachine, LeavesATakeWhereItWasPlayed) {
    const struct {
        const char* meaning;
        std::function<double(double)> getTempo;
        double hitch;
    } cases[] = {
        {"at the song's tempo", [](double) { return 150; }, 0},
        {"slower", [](double) { return 125; }, 0},
        {"slower and slower", [](double time) { return 150 - 15 * time; }, 0},
        {"through a hitch", [](double) { return 150; }, 0.5}, // in which the fourth note is lost
    };
    int32_t trackIndex = 0;
    for (const auto& [meaning, getTempo, hitch] : cases) {
        // Each case records into a track of its own, so the notes of an earlier one can't hide
        // what is missing.
        SXTrack* track = phrase->getTrackAtIndex(++trackIndex);
        isHeard = false;
        record(track, getTempo, hitch);
        std::vector<double> times;
        for (const SampleTone& tone : tones)
            if (hitch == 0 || &tone != &tones[3])
                times.push_back(getSongTime(tone.start));
        EXPECT_THAT(getTimes(track), ElementsAreArray(near(times))) << meaning;
    }
}

TEST_F(SXSongRecorderMachine, BeginsWithTheFirstClockOfAMachineThatCountsIn) {
    countIn = 1;
    SXTrack* track = phrase->getTrackAtIndex(1);
    record(
        track, [](double) { return 150; }, 0);
    std::vector<double> times;
    // With a count-in of 1, the tone from 0.25 to 0.7 is over before the song begins. The one from
    // 0.75 to 1.2 already sounds then and is put at 0, and the one at 1.25 comes at 0.25.
    for (const SampleTone& tone : tones)
        if (tone.end > countIn)
            times.push_back(std::max(tone.start - countIn, 0.0));
    EXPECT_THAT(getTimes(track), ElementsAreArray(near(times)));
}

// The song plays on without them, and then goes back to the machine.
TEST_F(SXSongRecorderMachine, TellsWhatATakeLacksWhenClocksWereMissing) {
    const struct {
        const char* meaning;
        double gapStart, gapEnd;
        bool isPunched;
        size_t messageCount;
    } cases[] = {
        {"for less than a note", 1.2, 1.3, false, 0},
        {"before the punch range", 0.2, 0.7, true, 0},
        {"for two notes", 1.2, 2.2, false, 1},
    };
    // The range is set for all three cases, but it matters only where punch-in is switched on.
    // There the clocks are missing long before the song reaches 2, so nothing of the take is
    // lacking.
    phrase->setPlayRangeUnsnapped(2, 4, true);
    answer("OK");
    std::vector<std::string> messages;
    int32_t trackIndex = 0;
    for (const auto& each : cases) {
        // The third gap, from 1.2 to 2.2, swallows the beginnings at 1.25 and 1.75, whereas the
        // first is over after a tenth of a second.
        gapStart = each.gapStart;
        gapEnd = each.gapEnd;
        application->setPunchIn(each.isPunched);
        isHeard = false;
        record(
            phrase->getTrackAtIndex(++trackIndex), [](double) { return 150; }, 0);
        messages = takeQuestions();
        EXPECT_THAT(messages, SizeIs(each.messageCount)) << each.meaning;
    }
    // The messages of the last case are still here. Its track has index 3, but names count from 1,
    // hence Track 4.
    EXPECT_THAT(messages, ElementsAre(HasSubstr(folder / "Song.sar Audio/Track 4_1.wav")));
    EXPECT_TRUE(document->importSoundFile(pathOf("Song.sar Audio/Track 4_1.wav")));
    // The file still holds what was played during the gap. Imported, it lands in the next track
    // with the full number of notes, so the message leads the musician to something useful.
    EXPECT_THAT(getTimes(phrase->getTrackAtIndex(trackIndex + 1)), SizeIs(tones.size()));
}

TEST_F(SXSongRecorderPlayTempo, KeepsWhatWasPlayedBetweenTheLocators) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->setPlayTempo(0.8);
    phrase->setPlayRangeUnsnapped(2.5, 3.3, true);
    perform("SXTogglePunchInAction");
    perform("SXTogglePunchOutAction");
    SXTrack* track = phrase->getTrackAtIndex(1);
    recordFrom(2, track);
    // From 2 at a play tempo of 0.8 the tones fall at 2.2, 2.6, 3 and 3.4. The range from 2.5 to
    // 3.3 lets through the two in the middle.
    EXPECT_THAT(getTimes(track), ElementsAreArray(near({2.6, 3})));
}

TEST_F(SXSongRecorderPlayTempo, LeavesNothingBesideTheSongWhereItBeganBehindTheLocators) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->setPlayRangeUnsnapped(1, 2, true);
    perform("SXTogglePunchInAction");
    perform("SXTogglePunchOutAction");
    SXTrack* track = phrase->getTrackAtIndex(1);
    answer("OK");
    recordFrom(4, track);
    EXPECT_THAT(getTimes(track), IsEmpty());
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("began behind the right locator")));
    // The song was already past the right locator, so no part of the take is used. Its folder may
    // stay, but no file that belongs to nothing.
    EXPECT_TRUE(std::filesystem::is_empty(folder / "Song.sar Audio"));
}

TEST_F(SXSongRecorderPlayTempo, KeepsANoteOrASilenceThatWasHeldBetweenTheLocators) {
    ASSERT_TRUE(save("Song.sar"));
    SXTrack* track = phrase->getTrackAtIndex(1);
    SXMelody* melody = track->getMelody();
    tones = {{0, 2.5, 60}};
    // Fills the track from 2 to 4.5 with one long note. The later takes replace a piece in its
    // middle, and the rest on both sides must go on sounding.
    recordFrom(2, track);
    perform("SXTogglePunchInAction");
    perform("SXTogglePunchOutAction");
    // Looks for the note in the middle of the span and compares its ends with the span's. The
    // assertion leaves only this lambda, so the other spans are still checked after a missing
    // note.
    const auto expectNote = [&](double start, double end, bool isNonTonal) {
        SXMelodyNote* note = melody->getNoteAtTime((start + end) / 2);
        ASSERT_TRUE(note);
        EXPECT_EQ(note->isNonTonal(), isNonTonal);
        EXPECT_NEAR(note->getStartTime(), start, 0.01);
        EXPECT_NEAR(note->getEndTime(), end, 0.01);
    };
    // The shorter range has to come first: the longer one covers its cut at 3.0. The other way
    // round, a cut at 3.7 would remain in the note that is expected to reach from 3.0 to 4.5.
    for (const double end : {3.0, 3.7}) { // less than half of what is recorded with it, and more
        for (const bool isSilent : {false, true}) {
            SCOPED_TRACE(testing::Message() << "to " << end << (isSilent ? ", silent" : ""));
            // A tone that ends where it starts makes a take of pure silence. That must be stored
            // as a silence and not be dropped as if nothing had been played.
            tones = {{0, isSilent ? 0 : 2.5, 67}};
            phrase->setPlayRangeUnsnapped(2.6, end, true);
            recordFrom(2, track);
            expectNote(2, 2.6, false);
            expectNote(2.6, end, isSilent);
            expectNote(end, 4.5, false);
        }
    }
}

TEST_F(SXSongRecorderPlayTempo, GoesAlongWithLocatorsThatAreMovedMeanwhile) {
    ASSERT_TRUE(save("Song.sar"));
    perform("SXTogglePunchInAction");
    perform("SXTogglePunchOutAction");
    struct Range {
        double start, end;
    };
    const struct {
        Range before, after;
        std::vector<double> times;
        const char* meaning;
    } cases[] = {
        {{2.6, 3.6}, {2.1, 4.2}, {2.75, 3.25, 3.75}, "it goes on, but can't begin earlier any more"},
        {{4.2, 4.4}, {3.65, 4.4}, {3.75}, "it begins earlier"},
        {{2.6, 4.4}, {2, 2.5}, {2.75}, "it ends at once, and keeps what was played"},
        {{2, 2.5}, {2, 4.4}, {2.25}, "it was over"},
        {{4.2, 4.4}, {4.3, 4.3}, {}, "a new range is being drawn"},
        {{4.2, 4.4}, {2, 3}, {}, "it comes too late"},
        {{4.3, 4.3}, {4.2, 4.4}, {2.25, 2.75, 3.25, 3.75}, "without a range all is recorded"},
    };
    int32_t index = 0;
    for (const auto& [before, after, times, meaning] : cases) {
        SXTrack* track = phrase->getTrackAtIndex(++index);
        phrase->setPlayRangeUnsnapped(before.start, before.end, true);
        recordFrom(2, track, [&] { phrase->setPlayRangeUnsnapped(after.start, after.end, true); });
        EXPECT_THAT(getTimes(track), ElementsAreArray(near(times))) << meaning;
    }
}

// Which sounds neither slower nor transposed.
TEST_F(SXSongRecorderPlayTempo, PutsATakeWhereItWasPlayedToTheOriginalOfTheSong) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->setPlayTempo(0.8);
    phrase->_setArrPitch(std::exp2(-2.0F / 12));
    application->setPlaysOriginal(true);
    SXTrack* track = phrase->getTrackAtIndex(1);
    recordFrom(2, track);
    // At the play tempo of 0.8 the first tone would be at 2.2. The original runs at full speed, so
    // it is at 2.25, and the pitch stays that of key 60 in hundredths of a semitone.
    EXPECT_THAT(getTimes(track), ElementsAreArray(near({2.25, 2.75, 3.25, 3.75})));
    EXPECT_NEAR(track->getMelody()->getTonalNoteAtTimeFrom(nullptr, 2.4)->getPitch(), 6000, 20);
}

TEST_F(SXSongRecorderPlayTempo, LetsATakeSoundAsItWasSungToATransposedSong) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->_setArrPitch(std::exp2(-2.0F / 12));
    SXTrack* track = phrase->getTrackAtIndex(1);
    recordFrom(2, track);
    // Stops the test if notes are missing, since the lookup below uses its result without checking
    // it.
    ASSERT_EQ(getTimes(track).size(), 4U);
    SXMelody* melody = track->getMelody();
    // The song is heard two semitones lower. Key 60 sung to it is stored as 62, so that the same
    // transposition brings it back to 60.
    EXPECT_NEAR(melody->getTonalNoteAtTimeFrom(nullptr, 2.4)->getPitch(), 6200, 20);
}

TEST_F(SXSongRecorderTest, SwitchesSixTracksAsTheFirstOne) {
    ASSERT_TRUE(save("Song.sar"));
    const auto getRecordingTracks = [&] {
        std::vector<int32_t> tracks;
        for (SXTrack* track : ZKEach<SXTrack>(phrase->getTracks()))
            if (track->getMixerTrack()->isRecording())
                tracks.push_back(track->getIndex());
        return tracks;
    };
    phrase->getTrackAtIndex(2)->getMixerTrack()->setIsRecording(true);
    // Only the third track is armed and the first is not, so the action arms all six instead of
    // reversing each. Later the first is armed and the third isn't, and all six are switched off.
    // Recording itself goes along both times.
    perform("SXToggleSixTracksRecordingStateAction");
    EXPECT_THAT(getRecordingTracks(), ElementsAre(0, 1, 2, 3, 4, 5));
    EXPECT_TRUE(application->isRecording());
    EXPECT_EQ(takeUndoTitle(), "Activate Recording");
    phrase->getTrackAtIndex(2)->getMixerTrack()->setIsRecording(false);
    perform("SXToggleSixTracksRecordingStateAction");
    EXPECT_THAT(getRecordingTracks(), IsEmpty());
    EXPECT_FALSE(application->isRecording());
}

/// A film whose time code is missing from second 2 on, for a moment, while a musician records.
class SXSongRecorderFilm : public SXSongRecorderPlayTempo {
protected:
    SXSongRecorderFilm() {
        EXPECT_TRUE(save("Song.sar"));
        devices.plugInInput("Tape");
        // No clock may lead here, so that the song follows the time code alone. The sources are
        // set before following is switched on.
        SXSonopticApplication::storePreference("SXMidiClockMaster"_zk, "None"_zk);
        SXSonopticApplication::storePreference("SXMTCMaster"_zk, "Tape"_zk);
        application->setSyncSlave(true);
        phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    }
    ~SXSongRecorderFilm() override { application->setSyncSlave(false); }

    /// Answers whether the song was recorded to when the code was back.
    bool play(const std::function<void()>& inGap) {
        // One message is a quarter of a frame, and at 25 frames a second that is 0.01 seconds.
        constexpr double quarterFrame = 0.01;
        perform("SXToggleRecordingAction");
        tones.clear();
        for (double start = 0.25; start < end; start += 0.5)
            tones.push_back({start, start + 0.45, 60 + std::fmod(start * 10, 12)});
        device->play(renderTones(tones, end, device->getSampleRate()));
        const double begin = ZKAudioTimeManager::getCurrentSystemTime() - loss - 0.5;
        bool wasInGap = false, isRecordedAgain = false;
        ZKSmpteTime frame;
        int32_t number = 0;
        // Kept in a member so that a test can run on with the film from within a waiting message.
        // The count lives outside the lambda: an inner call takes up where the outer one stands,
        // and the outer one then finds the film at its end. It refers to locals of this method and
        // may be called only while that runs.
        goOn = [&] {
            for (; number * quarterFrame < end; ++number) {
                const double time = number * quarterFrame;
                device->now = begin + time;
                devices.setTime(device->now);
                // A complete time is spread over eight messages, so it is taken anew for each
                // eighth one only. Changing it in between would mix the digits of two times.
                if (number % 8 == 0)
                    ZKAudioSecondsToSmpte(&frame, time, ZKSmpte25);
                std::vector<uint8_t> bytes(2);
                ZKMidiMakeQuarterFrame(bytes.data(), number % 8, frame);
                if (!isLost(time)) {
                    // What was held up has to arrive before the current message, or the code would
                    // run backwards.
                    sendHeldUpTimeCode();
                    devices.play("Tape", bytes);
                } else if (isHeldUp) {
                    heldUp.push_back(bytes);
                    if (isProgramHeldUp) {
                        // The program stands still: the device loses the time, and the rest of the
                        // step is skipped, notifications included.
                        device->loseTime(quarterFrame);
                        continue;
                    }
                }
                ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
                // Runs once, about a second into the take. The exchange clears it before the call,
                // so that it can't be entered again when it lets the film run on.
                if (time > loss / 2)
                    std::exchange(beforeLoss, [] {})();
                if (!timeManager->isPlaying()) {
                    // The song also stands still before it has first found the time code. Hence
                    // the gap counts only after the loss, and only its first step calls the test.
                    if (time > loss && !std::exchange(wasInGap, true))
                        inGap();
                    device->loseTime(quarterFrame);
                    continue;
                }
                if (wasInGap)
                    secondStart = std::min(secondStart, time);
                // Set anew in each step in which the song plays, so the answer is the state in the
                // last of them. A recording that resumed and was then ended gives false.
                isRecordedAgain = wasInGap && application->isRecording();
                device->renderNextBuffer();
                // The device can only ask for a stop while it renders. Carrying it out is up to
                // the main thread, which this loop stands for.
                if (timeManager->isStopNeeded())
                    timeManager->stop();
            }
            // Comes before the stop, because that is when the message about the gap is shown and
            // needs its answer.
            beforeEnd();
            application->stopPlaying();
            ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        };
        goOn();
        EXPECT_TRUE(wasInGap);
        return isRecordedAgain;
    }
    // Gaps begin 1.5 seconds apart. Three of 0.3 seconds are at 2, 3.5 and 5, with both ends
    // counted as lost.
    bool isLost(double time) const {
        for (int32_t number = 0; number < lossCount; ++number)
            if (const double start = loss + 1.5 * number; time >= start && time <= start + gap)
                return true;
        return false;
    }

    static platform::Window* getWindow(SXArrangementDocument* song) {
        return song->getArrangementController()->getWindow()->getRootView()->getPlatformWindow();
    }
    /// Behind the one that is recorded.
    SXArrangementDocument* openOtherSong() {
        SXArrangementDocument* other = openNewDocument();
        // The order decides which song is in front: the recorded one is shown last and takes the
        // keyboard from the other.
        for (SXArrangementDocument* song : {other, document.get()}) {
            song->showWindows();
            getWindow(song)->takeKeyboard();
        }
        return other;
    }

    static constexpr double loss = 2, end = 8;
    SampleMidiDevices devices;
    std::function<void()> beforeLoss = [] {}, beforeEnd = [this] { answer("OK"); };
    double gap = 0.13;
    int32_t lossCount = 1;
    std::function<void()> goOn;   ///< with the film, while something is asked
    bool isHeldUp = false;        ///< the time code, which then comes all at once
    bool isProgramHeldUp = false; ///< together with it
    double secondStart = end;     ///< when the song played again

private:
    void sendHeldUpTimeCode() {
        if (heldUp.empty())
            return;
        // The list is emptied by the exchange before anything is played, and the messages then
        // come in their old order, without the device's time moving on between them.
        for (const std::vector<uint8_t>& bytes : std::exchange(heldUp, {}))
            devices.play("Tape", bytes);
        if (isProgramHeldUp)
            device->renderNextBuffer(); // the sound is back before the main thread
    }

    std::vector<std::vector<uint8_t>> heldUp;
};

// A cable was loose, say.
TEST_F(SXSongRecorderFilm, GoesOnWithAnotherTakeWhenTimeCodeWasMissingForAMoment) {
    EXPECT_TRUE(play([] {}));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("time code was missing")));
    std::vector<double> times;
    for (const SampleTone& tone : tones)
        if (tone.end < loss || (tone.start > secondStart && tone.end < end))
            times.push_back(tone.start);
    EXPECT_THAT(times, SizeIs(Ge(6U)));
    // More notes than these may be there, since a tone cut by the gap or by the end can leave a
    // piece.
    EXPECT_THAT(getTimes(phrase->getTrackAtIndex(1)), IsSupersetOf(near(times)));
}

// Who plays looks at the screen only then.
TEST_F(SXSongRecorderFilm, TellsOnceAtTheEndOfSeveralGaps) {
    lossCount = 3;
    gap = 0.3;
    // No answer is laid ready, because the handler below presses the button itself and counts the
    // messages.
    beforeEnd = [] {};
    int32_t messageCount = 0;
    desktop.whenWaitedFor([&] {
        if (++messageCount == 1)
            goOn();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        pressButton(desktop, "OK");
    });
    EXPECT_TRUE(play([] {}));
    EXPECT_EQ(messageCount, 1);
    // The handler refers to a local counter, so it has to be removed before that goes out of
    // scope.
    desktop.whenWaitedFor(nullptr);
}

// As in a virtual machine, or on a laptop that swaps.
TEST_F(SXSongRecorderFilm, GoesOnWithAnotherTakeWhenTheProgramWasHeldUp) {
    gap = 0.4;
    isHeldUp = isProgramHeldUp = true;
    EXPECT_TRUE(play([] {}));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("time code was missing")));
}

// As over a network.
TEST_F(SXSongRecorderFilm, GoesOnWithAnotherTakeWhenTimeCodeWasHeldUp) {
    gap = 1.56;
    isHeldUp = true;
    EXPECT_TRUE(play([] {}));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("time code was missing")));
}

// The song would play on with the film, as if nothing had happened.
TEST_F(SXSongRecorderFilm, AsksWhetherATakeMayEndForWhatStopsItsSong) {
    const std::function<void()> commands[] = {
        [&] { EXPECT_FALSE(document->save()); },
        [&] { EXPECT_FALSE(document->importSoundFile(pathOf("Lead.wav"))); },
        [&] { perform("ZKOpenDocument"); },
        [&] { perform("ZKNewDocument"); },
        [&] { document->performAction(ZKAction::actionWithName("SXExportAudioAction"_zk)); },
        [&] { document->performAction(ZKAction::actionWithName("SXExportMidiAction"_zk)); },
    };
    beforeLoss = [&] {
        // Each command would stop the song. Cancelled, it must leave both the recording and the
        // playing as they were, so that the next one meets the same situation.
        for (const auto& command : commands) {
            answer("Cancel");
            command();
            EXPECT_TRUE(application->isRecording());
            EXPECT_TRUE(timeManager->isPlaying());
        }
        answer("End Recording");
        EXPECT_TRUE(document->save());
        // About one second has been recorded. The tone at 0.25 is complete and the one at 0.75 has
        // just begun, which makes two notes. They came in before the song was written, so the
        // document is unchanged afterwards.
        EXPECT_THAT(getTimes(phrase->getTrackAtIndex(1)), SizeIs(2));
        EXPECT_FALSE(document->isDocumentEdited());
    };
    EXPECT_FALSE(play([] {}));
    // One question for each cancelled command, and one for the save that was allowed to end the
    // take.
    EXPECT_THAT(takeQuestions(), AllOf(SizeIs(std::size(commands) + 1), Each(HasSubstr("is being recorded"))));
}

TEST_F(SXSongRecorderFilm, RecordsNothingWhenADrumMachineStartsAfterTheFilm) {
    devices.plugInInput("Drums");
    SXSonopticApplication::storePreference("SXMidiClockMaster"_zk, "Drums"_zk);
    application->updateFollowing();
    // Longer than the rest of the film, so the time code doesn't come back, and whatever plays
    // afterwards follows the drum machine.
    gap = 10;
    bool hasPlayed = false;
    EXPECT_FALSE(play([&] {
        devices.play("Drums", {0xF2, 24, 0});
        devices.play("Drums", {0xFB});
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        hasPlayed = timeManager->isPlaying();
    }));
    EXPECT_TRUE(hasPlayed);
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

TEST_F(SXSongRecorderFilm, LeavesAnotherSongAloneThatTheUserLooksAtMeanwhile) {
    SXArrangementDocument* other = openNewDocument();
    application->setCurrentController(other->getArrangementController());
    chooser.answer = {folder / "Other.sar"};
    ASSERT_TRUE(other->save());
    SXTrack* track = other->getArrangement()->getTrackAtIndex(0);
    track->getMixerTrack()->setIsRecording(true);
    // The second toggle switches recording off again, but the track stays armed. If the recorder
    // went on with the song that is current after the gap, this track would get the take.
    perform("SXToggleRecordingAction"); // and thinks better of it
    perform("SXToggleRecordingAction");
    application->setCurrentController(document->getArrangementController());
    // The user changes songs during the gap. The film starts a song again, but neither may it be
    // recorded nor may anything be asked.
    EXPECT_FALSE(play([&] { application->setCurrentController(other->getArrangementController()); }));
    EXPECT_THAT(getTimes(track), IsEmpty());
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

TEST_F(SXSongRecorderFilm, GoesOnWithItsSongWhileTheUserLooksAtAnother) {
    SXArrangementDocument* other = openOtherSong();
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(false);
    beforeLoss = [&] {
        // The take has been switched on by play, so this toggle ends it before the loss. What has
        // to survive the gap is only that the film leads this song and not the one in front.
        perform("SXToggleRecordingAction"); // it is only played
        getWindow(other)->takeKeyboard();
    };
    play([&] { EXPECT_EQ(application->getCurrentArrangement(), phrase); });
    // The start was lowered from its initial value, so the song really has played again after the
    // gap.
    EXPECT_LT(secondStart, end);
    EXPECT_EQ(application->getCurrentArrangement(), phrase);
}

TEST_F(SXSongRecorderFilm, GoesOnRecordingInItsSongWhileTheUserSeesOnlyAnother) {
    SXArrangementDocument* other = openOtherSong();
    beforeLoss = [&] {
        // On another workspace the recorded window isn't visible. The gap must not be taken as a
        // reason to pass on to the song that is.
        desktop.moveToWorkspace(*getWindow(document), 1);
        getWindow(other)->takeKeyboard();
    };
    EXPECT_TRUE(play([&] { EXPECT_EQ(application->getCurrentArrangement(), phrase); }));
}

TEST_F(SXSongRecorderFilm, LeavesItsSongToTheNextOneToWhichTheUserPassesWhenTheTapeHasStopped) {
    SXArrangementDocument* other = openOtherSong();
    play([&] {
        // While a song stands still after the loss, taking the keyboard for another makes that one
        // current at once. The test before differs only in when the user does it: there the song
        // was still being recorded.
        getWindow(other)->takeKeyboard();
        EXPECT_EQ(application->getCurrentArrangement(), other->getArrangement());
    });
}

TEST_F(SXSongRecorderFilm, RecordsNoMoreOnceTheUserHasSwitchedItOff) {
    EXPECT_FALSE(play([&] {
        // Whoever uses the switch during the gap decides for himself. The recorder must then give
        // up its plan to go on with another take when the code returns.
        perform("SXToggleRecordingAction");
        perform("SXToggleRecordingAction");
    }));
}

TEST_F(SXSongRecorderFilm, TellsOfNoGapBeforeThePunchRange) {
    // The gap lies around 2, and the part to be kept begins at 5. The take loses nothing by it, so
    // recording goes on without a message.
    phrase->setPlayRangeUnsnapped(5, 7, true);
    application->setPunchIn(true);
    EXPECT_TRUE(play([] {}));
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

} // namespace
