/*
 * Checks where a song gets its tempo and its time from: taps, a MIDI file, a typed value, a pulled
 * bar line, or a film or drum machine that leads it. A tempo change moves the bars below the
 * notes, so the tests compare note ends and locators in seconds before and after, and look at the
 * undo step. The machines are simulated: bytes go into sample MIDI ports, the sample device
 * renders buffers, and the song's place is compared with the time that the machine has sent. Many
 * effects arrive by queued notifications or timers, which the tests have to run themselves.
 */
#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "Common/Application/Depot/SXFolderDetection.h"
#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Midi/SXMidiFile.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerBank.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerDevice.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerMapping.h"
#include "ZKAudio/UserInterface/ZKAudioDevicePrefCtrl.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXSongRecorderTempoTest : public Test, protected SampleStudio {
protected:
    /// The indexes of the menu's items with a check mark.
    std::vector<int32_t> getCheckedItems(ZKMenu* menu) {
        std::vector<int32_t> checked;
        // The item ignoreHours has a check mark of its own that does not belong to the choice, so
        // it is left out.
        for (int32_t index = 0; index < menu->getNumberOfItems(); ++index)
            if (menu->getItemAtIndex(index)->isChecked() &&
                menu->getItemAtIndex(index) != application->getMainMenuItems().ignoreHours)
                checked.push_back(index);
        return checked;
    }
    // Performs the action as a menu would, with the tag as the chosen value. The item is in no
    // menu, so check marks in the real menus have to be set by the application.
    void choose(const char* action, int32_t tag) {
        const ZKRef<ZKMenuItem> item = ZKNew<ZKMenuItem>();
        item->setTag(tag);
        ZKAction* chosen = ZKAction::actionWithName(ZKString::createWithCString(action));
        chosen->setMenuItem(item);
        application->performAction(chosen);
    }
    /// At 100 beats a minute.
    void tapWhilePlaying() {
        perform("SXStartPlayingAction");
        for (int32_t beat = 0; beat < 5; ++beat) {
            // 0.6 seconds are 60 / 100. The tap comes after the beat was rendered and carries the
            // device's time, because the test runs much faster than the song would.
            device->render(0.6);
            perform("SXTempoTappingQuarterBeatAction",
                    {{"ZKAudioSystemTimeKey"_zk, ZKNumber::createWithDouble(device->now)}});
            perform("SXTempoTappingNextNoteAction");
        }
    }
};

// -- Tapping

TEST_F(SXSongRecorderTempoTest, TakesTheTempoThatTheUserTaps) {
    perform("SXTakeTimeFromTempoTappingAction");
    EXPECT_TRUE(application->isExternalTempoActive());
    EXPECT_TRUE(application->getMainMenuItems().tempoFromTapping->isChecked());
    tapWhilePlaying();
    // Measured before the stop, since the tapped tempo is taken when the song stops.
    const double lengthBefore = phrase->getLastNoteEndTime();
    perform("SXStopPlayingAction");
    const SXTimeTrack* timeTrack = phrase->getTimeTrack();
    EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(2) - timeTrack->getTimeForQuarterNotes(1), 0.6, 0.01);
    // The bars have moved but the notes have not: the last one ends at the same second as before.
    EXPECT_NEAR(phrase->getLastNoteEndTime(), lengthBefore, 1e-6);
    EXPECT_EQ(takeUndoTitle(), "Changing Tempo");
    EXPECT_FALSE(application->isExternalTempoActive());
    EXPECT_FALSE(application->getMainMenuItems().tempoFromTapping->isChecked());
}

TEST_F(SXSongRecorderTempoTest, KeepsTheTempoWhenTheUserCancelsAPanelInWhichHeHasStoppedTheSong) {
    perform("SXTakeTimeFromTempoTappingAction");
    tapWhilePlaying();
    // Runs while the panel is open, as showForView does not return before the panel is closed.
    // Cancel takes back what the panel itself has changed, and the tempo that was taken in the
    // meantime must not go with it.
    desktop.later([this] {
        perform("SXStopPlayingAction");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        pressButton(desktop, "Cancel");
    });
    SXCorrectPitchPanel::getSharedPanel()->showForView(application->getCurrentZoroView());
    const SXTimeTrack* timeTrack = phrase->getTimeTrack();
    EXPECT_NEAR(timeTrack->getTimeForQuarterNotes(2) - timeTrack->getTimeForQuarterNotes(1), 0.6, 0.01);
    EXPECT_EQ(takeUndoTitle(), "Changing Tempo");
}

TEST_F(SXSongRecorderTempoTest, LeavesLocatorsThatWereSetByTheClockWhereTheyAreWhenTheTempoIsTapped) {
    phrase->setPlayRangeUnsnapped(1, 2, true);
    // With a display in seconds the locators belong to the clock. Bound to the bars, 1 and 2 would
    // become 1.2 and 2.4 when the tempo falls from 120 to 100.
    application->getCurrentZoroView()->setTimeDisplayMode(SXZoroView::Seconds);
    perform("SXTakeTimeFromTempoTappingAction");
    tapWhilePlaying();
    perform("SXStopPlayingAction");
    EXPECT_NEAR(phrase->getTimeTrack()->getTimeForQuarterNotes(2) - phrase->getTimeTrack()->getTimeForQuarterNotes(1),
                0.6, 0.01);
    EXPECT_EQ(phrase->getArrPlayRangeStartPos(), 1);
    EXPECT_EQ(phrase->getArrPlayRangeEndPos(), 2);
}

TEST_F(SXSongRecorderTempoTest, TakesTheTempoOfAMidiFile) {
    // A file with one track, whose single event sets 50 beats a minute at its beginning.
    SXMidiFile::writeTracksToPath(ZKList::createWithObjects(ZKList::createWithObjects(SXMidiEvent::createTempo(0, 50))),
                                  pathOf("Song.mid"));
    // The chooser answers at once with this file when the command asks for one, so it has to be
    // set before.
    chooser.answer = {folder / "Song.mid"};
    application->getCurrentZoroView()->setTimeDisplayMode(SXZoroView::Seconds);
    const double length = phrase->getLastNoteEndTime();
    phrase->setPlayRangeUnsnapped(1, 2, true);
    perform("SXTakeTimeFromMidiFileAction");
    EXPECT_NEAR(phrase->getTimeTrack()->getFirstBarPosition()->getTempo(), 50, 1e-6);
    EXPECT_NEAR(phrase->getLastNoteEndTime(), length, 1e-6);
    // Locators that followed the bars would be at 2.4 and 4.8, as 120 / 50 = 2.4.
    EXPECT_EQ(phrase->getArrPlayRangeStartPos(), 1);
    EXPECT_EQ(phrase->getArrPlayRangeEndPos(), 2);
    EXPECT_EQ(takeUndoTitle(), "Changing Tempo");
}

TEST_F(SXSongRecorderTempoTest, TellsThatAMidiFileHasNoTempoInItsFirstTrack) {
    ZKList* notes = ZKList::createWithObjects(SXMidiEvent::createTempo(0, 50));
    // The tempo lies in the second track and the first one is empty.
    SXMidiFile::writeTracksToPath(ZKList::createWithObjects(ZKNew<ZKList>().autorelease(), notes), pathOf("Song.mid"));
    chooser.answer = {folder / "Song.mid"};
    const double tempo = phrase->getTimeTrack()->getFirstBarPosition()->getTempo();
    answer("OK");
    perform("SXTakeTimeFromMidiFileAction");
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("no tempo in its first track")));
    EXPECT_EQ(phrase->getTimeTrack()->getFirstBarPosition()->getTempo(), tempo);
    // The refusal leaves no undo step, and the tempo is exactly the old one.
    EXPECT_EQ(takeUndoTitle(), "");
}

TEST_F(SXSongRecorderTempoTest, CanTakeTheTempoBackThoughAnotherMachineHasStoppedTheSong) {
    perform("SXTakeTimeFromTempoTappingAction");
    tapWhilePlaying();
    ZKUndoManager* undoManager = phrase->getUndoManager();
    // While the user taps nothing has been changed yet, so the step found below comes from the
    // stop.
    ASSERT_FALSE(undoManager->canUndo());
    // The stop comes from the time manager and not from a command of the application, which learns
    // of it only later. Hence the time that passes and the waiting events that are processed
    // before the check.
    timeManager->enqueueStop();
    timeManager->executeRequests();
    desktop.passTime(1.1);
    ZKEventLoop::getMainLoop().processWaiting();
    EXPECT_STREQ(undoManager->getUndoMenuItemTitle()->getCString(), "Undo Changing Tempo");
    EXPECT_TRUE(undoManager->canUndo());
}

TEST_F(SXSongRecorderTempoTest, TellsThatTappedBeatsDoNotFitTheBarsThatFollow) {
    SXTimeTrack* timeTrack = phrase->getTimeTrack();
    // The song gets a second tempo from 8 seconds on. Taps at 100 beats a minute would move the
    // bars before it, and they no longer meet the place where that part begins.
    timeTrack->toggleBarPositionAtTime(false, 8);
    timeTrack->setTempoOfBarPosition(timeTrack->getLastBarPosition(), 90, true);
    ZKUndoManager* undoManager = phrase->getUndoManager();
    // Drops the steps of this preparation, so that the checks at the end see what the tapping
    // alone has left.
    undoManager->removeAllActions();
    perform("SXTakeTimeFromTempoTappingAction");
    tapWhilePlaying();
    answer("OK");
    perform("SXStopPlayingAction");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // The message comes a little after the stop, not within it, so time has to pass before there
    // is a question to take.
    desktop.passTime(0.2);
    ZKEventLoop::getMainLoop().processWaiting();
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("The tempo that you tapped was not taken")));
    EXPECT_EQ(takeUndoTitle(), "");
    EXPECT_FALSE(undoManager->isEdited());
}

TEST_F(SXSongRecorderTempoTest, TellsWhyNothingWasTappedWhereThereIsNoKeyForIt) {
    ZKShortCutHandler* shortCuts = ZKShortCutHandler::getSharedShortCutHandler();
    ZKString* const tap = "SXTempoTappingQuarterBeatAction"_zk;
    // The handler is shared by the tests, so the key is removed however this one ends.
    const ZKScopeExit end([&] { shortCuts->setKeyForAction(nullptr, tap); });
    // A whole round without a tap: switch tapping on, play a second, stop, and return what the
    // user was told.
    const auto playWithoutTaps = [this] {
        perform("SXTakeTimeFromTempoTappingAction");
        perform("SXStartPlayingAction");
        device->render(1);
        perform("SXStopPlayingAction");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        desktop.passTime(0.2);
        ZKEventLoop::getMainLoop().processWaiting();
        return takeQuestions();
    };
    answer("OK");
    EXPECT_THAT(playWithoutTaps(), ElementsAre(HasSubstr("Nothing was tapped, as there is no key for it")));
    shortCuts->setKeyForAction(ZKEvent::createKeyEventWithKeyDescription("t"_zk), tap);
    EXPECT_THAT(playWithoutTaps(), IsEmpty());

    // The key goes again, so that in the last round only the pad can be the reason for the
    // silence.
    shortCuts->setKeyForAction(nullptr, tap);
    const ZKRef<ZKMidiControllerDevice> pads = ZKNew<ZKMidiControllerDevice>();
    pads->addMappingRow();
    // A row that is bound to the tap action is what makes the pad count as a way to tap.
    pads->getCurrentBank()->getMappings().getLast()->setActionName(tap);
    ZKMidiDevice::addLoadedDevice(pads);
    // Declared after pads and so run before that reference ends: the device is taken off the list
    // while it still exists.
    const ZKScopeExit unplug([&] { ZKMidiDevice::removeLoadedDevice(pads); });
    ZKMidiDevice::setDeviceEnabled(pads, true);
    EXPECT_THAT(playWithoutTaps(), IsEmpty()) << "with a pad for it";
}

TEST_F(SXSongRecorderTempoTest, PlaysStraightOnWhileTheUserTaps) {
    phrase->setPlayRangeUnsnapped(0, 1, true);
    application->setLoopMode(true);
    perform("SXStartPlayingAction");
    perform("SXTakeTimeFromTempoTappingAction");
    device->render(1.51);
    // Past the end of the cycle at 1. Were the song still repeating, it would be at about 0.5.
    EXPECT_NEAR(application->getPlayingSongTime(), 1.5, 1e-6);
    perform("SXTakeTimeFromTempoTappingAction");
    // The second call switches tapping off, and the cycle that the user had chosen is back.
    EXPECT_EQ(timeManager->getCycleMode(), 1);
}

// -- Where the bars move below the notes

TEST_F(SXSongRecorderTempoTest, KeepsTheCycleAroundTheSoundUntilTheUserSetsOneOnBars) {
    SXZoroView* view = application->getCurrentZoroView();
    ZKUndoManager* undoManager = phrase->getUndoManager();
    const auto getRange = [this] {
        return std::vector{phrase->getArrPlayRangeStartPos(), phrase->getArrPlayRangeEndPos()};
    };
    // The range that the song has from the start, around its sound. It has to be read before a
    // round sets another one.
    const std::vector<double> imported = getRange();
    ASSERT_NEAR(imported[1], phrase->getLastNoteEndTime(), 0.2);
    // One way to change the tempo, with a title for the trace of a failure.
    struct Case {
        const char* title;
        std::function<void()> changeTempo;
    };
    const Case cases[] = {
        {"typed", [&] { view->changeTempo(100, nullptr, true, true); }},
        {"typed while it plays",
         [&] {
             perform("SXStartPlayingAction");
             device->render(0.1);
             view->changeTempo(100, nullptr, true, true);
             perform("SXStopPlayingAction");
         }},
        {"tapped",
         [&] {
             perform("SXTakeTimeFromTempoTappingAction");
             tapWhilePlaying();
             perform("SXStopPlayingAction");
         }},
        {"a bar line pulled",
         [&] {
             view->editTimeTrack(1, 1.2F, 1);
             view->applyChangedBarPositions();
         }},
    };
    // Four quarter notes, 2 seconds at 120. Computed here because the rounds below change the time
    // track.
    const std::vector<double> around = {0, phrase->getTimeTrack()->getTimeForQuarterNotes(4)};
    // The 3 ranges, 4 ways and 2 states of Stretch make 24 rounds on one phrase. The imported
    // range has to come first, since the others replace it.
    for (const std::vector<double>& range : {imported, {0, 1}, around})
        for (const auto& [title, changeTempo] : cases)
            for (const bool wasStretchOn : {false, true}) {
                SCOPED_TRACE(testing::Message()
                             << title << (wasStretchOn ? ", Stretch was on before" : "") << ", cycle to " << range[1]);
                phrase->setPlayRangeIsMusical(true);
                // Switching it on and off again is not the same as never touching it: afterwards
                // the locators stay with the notes instead of the bars.
                if (wasStretchOn) {
                    view->setNoteAdaptionToTempoActive(true);
                    view->setNoteAdaptionToTempoActive(false);
                }
                application->setCurrentPosition(0);
                // The imported range is left alone on purpose. Setting it, even to the same
                // numbers, would make it a range that the user has chosen.
                if (range != imported)
                    phrase->setPlayRangeUnsnapped(range[0], range[1], true);
                const int32_t bars = phrase->getArrPlayRangeEndQuanta();
                const auto expectRange = [&] {
                    // Two rules: either the range keeps its seconds, or it keeps its bars. A range
                    // on bars that ends at 2 seconds goes to 2.4 when the tempo falls from 120 to
                    // 100, while its end in quanta stays the same to within one.
                    if (range == imported || wasStretchOn) // whoever switches it off leaves the locators with the notes
                        EXPECT_THAT(getRange(), Pointwise(DoubleNear(1e-6), range));
                    else
                        EXPECT_NEAR(phrase->getArrPlayRangeEndQuanta(), bars, 1);
                };
                changeTempo();
                // Makes the change a finished step, so that a single undo takes back bars and
                // locators together.
                undoManager->closeCurrentFrame();
                // Two quarter notes take 1 second at 120 and 1.2 at 100.
                EXPECT_GT(phrase->getTimeTrack()->getTimeForQuarterNotes(2), 1.1);
                expectRange();
                undoManager->undo();
                EXPECT_NEAR(phrase->getTimeTrack()->getTimeForQuarterNotes(2), 1, 0.01);
                EXPECT_THAT(getRange(), Pointwise(DoubleNear(0.001), range));
                undoManager->redo();
                expectRange();
                // The redo has brought the new tempo back, and the next round needs the old one to
                // begin with.
                undoManager->undo();
            }
}

// -- Typing

TEST_F(SXSongRecorderTempoTest, LeavesLocatorsThatWereSetByTheClockWhereTheyAre) {
    const auto getRange = [this] {
        return std::pair(phrase->getArrPlayRangeStartPos(), phrase->getArrPlayRangeEndPos());
    };
    SXZoroView* view = application->getCurrentZoroView();
    // Gives the song a known tempo, so that the figures below can be foretold.
    view->changeTempo(120, nullptr, true, true);
    phrase->setPlayRangeUnsnapped(1, 2, true);
    view->setTimeDisplayMode(SXZoroView::SMPTE);
    phrase->getUndoManager()->closeCurrentFrame();
    // At half the tempo, locators on bars would move from 1 and 2 to 2 and 4.
    view->changeTempo(60, nullptr, true, true);
    phrase->getUndoManager()->closeCurrentFrame();
    EXPECT_EQ(getRange(), std::pair(1.0, 2.0));
    perform("SXArrTakeDoubleTempoAction");
    phrase->getUndoManager()->closeCurrentFrame();
    EXPECT_EQ(getRange(), std::pair(1.0, 2.0));
    // Takes back the doubling. The loop then takes back the change to 60 and brings it on again,
    // and the locators must stay put in both directions.
    phrase->getUndoManager()->undo();
    for (const bool isRedone : {false, true}) {
        isRedone ? phrase->getUndoManager()->redo() : phrase->getUndoManager()->undo();
        EXPECT_EQ(getRange(), std::pair(1.0, 2.0)) << isRedone;
    }
    view->setTimeDisplayMode(SXZoroView::BarsAndBeats);
    view->changeTempo(120, nullptr, true, true);
    // Now the display shows bars and the range goes with them: from 60 to 120 its end at 2 seconds
    // comes to 1.
    EXPECT_NEAR(getRange().second, 1, 0.01);
}

// -- Other machines

TEST_F(SXSongRecorderTempoTest, LeadsTheMachinesThatTheUserHasChosen) {
    SampleMidiDevices devices;
    devices.plugInOutput("Drums");
    devices.plugInOutput("Tape");
    application->setSyncMaster(true);
    // Leading is switched on, but no port has been chosen yet, so there is nothing to send to.
    EXPECT_EQ(timeManager->getMidiClockSender(), nullptr);
    application->setSyncMaster(false);

    // The names match the ports plugged in above. "None" stands for a wish not to send, so no
    // sender is made for it.
    SXSonopticApplication::storePreference("SXMidiClockSlave"_zk, "Drums"_zk);
    SXSonopticApplication::storePreference("SXMTCSlave"_zk, "None"_zk);
    perform("SXToggleSyncMasterAction"); // asks nothing
    ASSERT_TRUE(timeManager->getMidiClockSender());
    EXPECT_EQ(timeManager->getMTCSender(), nullptr);
    perform("SXStartPlayingAction");
    // A chosen port is open while the song plays, and the other one is left alone.
    EXPECT_TRUE(devices.isOpen("Drums"));
    EXPECT_FALSE(devices.isOpen("Tape"));
    perform("SXStopPlayingAction");
    perform("SXToggleSyncMasterAction");
    EXPECT_EQ(timeManager->getMidiClockSender(), nullptr);
}

// The first bar need not lie where the recording begins.
TEST_F(SXSongRecorderTempoTest, SendsMachinesToThePlaceThatTheClockShows) {
    SampleMidiDevices devices;
    devices.plugInOutput("Tape");
    SXSonopticApplication::storePreference("SXMidiClockSlave"_zk, "None"_zk);
    SXSonopticApplication::storePreference("SXMTCSlave"_zk, "Tape"_zk);
    application->setSyncMaster(true);
    for (const double firstBar : {-0.2, 0.0, 1.3}) {
        phrase->getTimeTrack()->setStartTime(firstBar);
        // Ten seconds after the first bar, wherever that lies: with a bar at 1.3 this is 11.3 in
        // the song, and the machines still have to be sent to 10.
        application->setCurrentPositionAndScroll(firstBar + 10, false);
        // Moves the sample clock ahead, so that messages meant for a moment later are due as well.
        devices.setTime(ZKAudioTimeManager::getCurrentSystemTime() + 1);
        // A full time code message. Hours, minutes, seconds and frames stand before the closing
        // 0xF7, and 0x0A is the ten seconds.
        const std::vector<uint8_t> atTenSeconds = {0xF0, 0x7F, 0x00, 0x01, 0x01, 0x00, 0x00, 0x0A, 0x00, 0xF7};
        EXPECT_THAT(devices.takeMessages("Tape", 1),
                    Contains(Field(&platform::MemoryMidiSystem::Message::bytes, atTenSeconds)))
            << firstBar;
    }
    // Sending ends before devices, a local of this test, goes out of scope.
    application->setSyncMaster(false);
}

/// A film and a drum machine, each of which can lead the song.
class SXSongRecorderMachines : public SXSongRecorderTempoTest {
protected:
    SXSongRecorderMachines() {
        devices.plugInInput("Film");
        devices.plugInInput("Drums");
        SXSonopticApplication::storePreference("SXMTCMaster"_zk, "Film"_zk);
        SXSonopticApplication::storePreference("SXMidiClockMaster"_zk, "Drums"_zk);
        // The application hears of the new ports by notification, so this has to come before it is
        // told to follow them.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        application->setSyncSlave(true);
        // The device's clock starts a hundred seconds behind the system's. Tests that need it in
        // the present add 100.5.
        device->now = ZKAudioTimeManager::getCurrentSystemTime() - 100;
    }
    // Members are destroyed after this body, so the application lets go of the ports while devices
    // still exists.
    ~SXSongRecorderMachines() override { application->setSyncSlave(false); }

    void send(const char* machine, const std::vector<uint8_t>& bytes) {
        // The message gets the device's time as its stamp, and the notifications go out at once,
        // so that a start or stop has taken effect when this returns.
        devices.setTime(device->now);
        devices.play(machine, bytes);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    void run(double seconds, bool filmRuns, bool drumsRun) {
        // Also the length of one buffer, so the song and the machines go on in equal steps.
        constexpr double quarterFrame = 0.01; // 25 frames a second
        // The small amount taken off the end keeps rounding errors in the sum from adding a step.
        for (const double end = device->now + seconds - 1e-6; device->now < end;) {
            if (filmRuns)
                sendQuarterFrame(quarterFrame);
            // One clock in each step makes 100 a second, or 100 / 24 = 4.17 beats a second.
            if (drumsRun)
                send("Drums", {0xF8});
            // The device moves its own clock when it renders. While the song stands the clock is
            // moved by hand, or the loop would not end.
            if (!timeManager->isPlaying())
                device->now += quarterFrame;
            else
                device->renderNextBuffer();
            // The time manager only reports that a machine has fallen silent; somebody else has to
            // stop it, and here that is this loop.
            if (timeManager->isStopNeeded())
                timeManager->stop();
        }
    }

    SampleMidiDevices devices;
    double filmTime = 10;

private:
    void sendQuarterFrame(double duration) {
        // A time is spread over eight messages, so it is taken once at the first piece and kept in
        // frame until the last. Taking it anew for each piece would mix digits of different
        // frames.
        if (piece == 0)
            ZKAudioSecondsToSmpte(&frame, filmTime, ZKSmpte25);
        std::vector<uint8_t> bytes(2);
        ZKMidiMakeQuarterFrame(bytes.data(), piece, frame);
        // Eight pieces of 0.01 seconds cover 0.08 seconds, two frames, so every other frame is
        // sent.
        piece = (piece + 1) % 8;
        filmTime += duration;
        send("Film", bytes);
    }

    ZKSmpteTime frame;
    int32_t piece = 0;
};

TEST_F(SXSongRecorderMachines, LeadTheSongWhoeverFollowsIt) {
    run(0.8, true, false);
    ASSERT_TRUE(timeManager->isPlaying());
    // The song is where the film is, at about 10.8, and not 0.8 seconds from its beginning.
    EXPECT_NEAR(application->getPlayingSongTime(), filmTime, 0.03);
    // Holds the receiver, so that the same address below does mean the same object.
    const ZKRef<ZKMTCReceiver> receiver = timeManager->getMTCReceiver();
    // Leading others is switched on and off while the song follows the film, and neither may
    // interrupt it.
    application->setSyncMaster(true);
    SXSonopticApplication::storePreference("SXMTCSlave"_zk, "All"_zk);
    application->setSyncMaster(false);
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_EQ(timeManager->getMTCReceiver(), receiver);
    application->setSyncSlave(false);
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(SXSongRecorderMachines, LeaveTheSongToTheFilmThatHasStartedIt) {
    run(0.5, true, false);
    ASSERT_TRUE(timeManager->isPlaying());
    const double start = timeManager->getPlayRangeStart()->getSongTime();
    // The position counts sixteenth notes: 24 of them are 6 quarter notes, or 3 seconds at 120.
    // None of the messages may take the song there while the film leads.
    const std::vector<uint8_t> songPosition = {0xF2, 24, 0}, begin = {0xFA}, stop = {0xFC}, goOn = {0xFB};
    for (const std::vector<uint8_t>& message : {songPosition, begin, stop, songPosition, goOn}) {
        SCOPED_TRACE(PrintToString(message));
        send("Drums", message);
        EXPECT_TRUE(timeManager->isPlaying());
        // An unchanged start shows that the song was not stopped and started again in between.
        EXPECT_EQ(timeManager->getPlayRangeStart()->getSongTime(), start);
        run(0.2, true, message != stop);
        EXPECT_NEAR(application->getPlayingSongTime(), filmTime, 0.03);
    }
    // The film falls silent and the drums' clocks alone go on, which is not enough without a start
    // of their own.
    run(0.3, false, true);
    EXPECT_FALSE(timeManager->isPlaying()) << "the drum machine has started nothing";
    send("Drums", begin);
    run(0.3, false, true);
    EXPECT_TRUE(timeManager->isPlaying());
    // The drums begin at the beginning: 0.3 seconds are 30 clocks, 1.25 beats, or 0.625 seconds at
    // 120.
    EXPECT_LT(application->getPlayingSongTime(), 1);
    send("Drums", stop);
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(SXSongRecorderMachines, LeaveTheSongToTheDrumsThatHaveStartedIt) {
    send("Drums", {0xFA});
    run(0.3, false, true);
    // 0x1E is 30. A film that led the song would now take it there.
    send("Film", {0xF0, 0x7F, 0x7F, 0x01, 0x01, 0x20, 0x00, 0x1E, 0x00, 0xF7}); // to 30 seconds
    run(0.5, true, true);
    run(0.3, false, true);
    EXPECT_TRUE(timeManager->isPlaying());
    // The drums have sent 110 clocks in 1.1 seconds, 4.6 beats, so the song is at about 2.3 and
    // neither at the film's 10 nor at 30.
    EXPECT_LT(application->getPlayingSongTime(), 5);
    send("Drums", {0xFC});
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(SXSongRecorderMachines, KeepTheSongWhenItStopsForAMoment) {
    // Gives the undo and redo below a tempo change to work on.
    application->getCurrentZoroView()->changeTempo(60, nullptr, true, true);
    takeUndoTitle();
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"undo", [this] { document->undo(); }},
        {"redo", [this] { document->redo(); }},
        {"next bar", [this] { perform("SXGotoNextBarAction"); }},
        {"time scale", [this] { application->resetTimeScaleKeepingPosition(false); }}};
    for (const bool isFilm : {true, false}) {
        if (!isFilm)
            send("Drums", {0xFA});
        const double start = device->now;
        // The film tells its time itself. The drums count beats, and their place in seconds
        // depends on the tempo of the moment, so it is looked up again after each change: 50
        // clocks are 2.08 beats, 1.04 seconds at 120 but 2.08 at 60.
        const auto getMachineTime = [&] {
            constexpr double beatsPerSecond = 100 / 24.0; // as `run` sends its clocks
            return isFilm ? filmTime
                          : phrase->getTimeTrack()->getTimeForQuarterNotes((device->now - start) * beatsPerSecond);
        };
        run(0.5, isFilm, !isFilm);
        for (const auto& [name, change] : changes) {
            SCOPED_TRACE(testing::Message() << name << (isFilm ? " beside a film" : " beside drums"));
            ASSERT_TRUE(timeManager->isPlaying());
            change();
            // Half a second gives the song time to start again and to catch up with its machine.
            run(0.5, isFilm, !isFilm);
            EXPECT_NEAR(application->getPlayingSongTime(), getMachineTime(), 0.1);
        }
        if (!isFilm)
            send("Drums", {0xFC});
        // Without messages from either machine the song has to stop, also so that the drums find
        // it standing in the second round.
        run(0.3, false, false);
        EXPECT_FALSE(timeManager->isPlaying());
    }
}

TEST_F(SXSongRecorderMachines, KeepTheSongWhenItIsSavedOrReverted) {
    chooser.answer = {folder / "Song.sar"};
    send("Drums", {0xFA});
    const double start = device->now;
    // The first save has to ask for a place, the second has a file already.
    for (const bool hasFile : {false, true}) {
        run(0.5, false, true);
        EXPECT_TRUE(document->save());
        run(0.2, false, true);
        EXPECT_TRUE(timeManager->isPlaying()) << hasFile;
        const double beats = (device->now - start) * 100 / 24; // as `run` sends its clocks
        EXPECT_NEAR(application->getPlayingSongTime(), phrase->getTimeTrack()->getTimeForQuarterNotes(beats), 0.1);
    }
    // Makes the song differ from its file, so that there is something to revert.
    phrase->addNewTrack();
    // Pressed while revert waits for its answer, so it is arranged before the call.
    desktop.later([this] { pressButton(desktop, "Revert"); });
    EXPECT_TRUE(document->revert());
    run(0.2, false, true);
    EXPECT_TRUE(timeManager->isPlaying()) << "also as it was saved";
    send("Drums", {0xFC});
    // Started by the user and led by nobody, the song stops for a save and is not started again.
    perform("SXStartPlayingAction");
    EXPECT_TRUE(document->save());
    EXPECT_FALSE(timeManager->isPlaying()) << "no machine leads it";
}

TEST_F(SXSongRecorderMachines, KeepTheSongWhateverTheUserDoesWithItsFiles) {
    writeMelody("Lead.wav");
    std::filesystem::create_directory(folder / "Sounds");
    writeMelody("Sounds/Bass.wav");
    const auto choose = [this](const char* name) {
        // A chooser without an answer acts like one that the user has cancelled.
        chooser.answer.clear();
        if (name)
            chooser.answer = {folder / name};
    };
    const auto exportSong = [this](const char* button) {
        // The panel holds up performAction until a button is pressed, so the press has to be
        // arranged first.
        desktop.later([this, button] { pressButton(desktop, button); });
        document->performAction(ZKAction::actionWithName("SXExportAudioAction"_zk));
    };
    const std::tuple<const char*, const char*, std::function<void()>> commands[] = {
        {"open none", nullptr, [this] { perform("ZKOpenDocument"); }},
        {"export none", nullptr, [&] { exportSong("Cancel"); }},
        {"export", "Mix.wav", [&] { exportSong("Save As ..."); }},
        {"import", "Lead.wav", [this] { document->importSoundFilesWithPanel(); }},
        {"detect a folder", nullptr, [this] { SXFolderDetection(false).run(pathOf("Sounds")); }},
    };
    send("Drums", {0xFA});
    const double start = device->now;
    // The commands run one after another beside the same drums, so start stays valid and the beats
    // are counted through to the last.
    for (const auto& [name, file, command] : commands) {
        run(0.3, false, true);
        ASSERT_TRUE(timeManager->isPlaying()) << name;
        choose(file);
        command();
        run(0.2, false, true);
        EXPECT_TRUE(timeManager->isPlaying()) << name;
        const double beats = (device->now - start) * 100 / 24; // as `run` sends its clocks
        EXPECT_NEAR(application->getPlayingSongTime(), phrase->getTimeTrack()->getTimeForQuarterNotes(beats), 0.1)
            << name;
        // Lets the drums go on with the song after a failure, or the assertion at the next command
        // would end the test.
        if (!timeManager->isPlaying())
            send("Drums", {0xFB});
    }
    // Shows that the export did write its file and was not just cancelled.
    EXPECT_TRUE(std::filesystem::exists(folder / "Mix.wav"));
}

TEST_F(SXSongRecorderMachines, LeaveTheSongToTheFilmAlsoWhenItHasStoppedForAMoment) {
    application->getCurrentZoroView()->changeTempo(60, nullptr, true, true);
    takeUndoTitle();
    // The clock was set a hundred seconds back by the fixture, so this brings it about half a
    // second past the time of the setup.
    device->now += 100.5; // the film starts nothing before the song has stopped
    run(0.5, true, false);
    // The drums ask for the song while the film leads it. When the undo stops it for a moment,
    // that start must not be taken up in place of the film.
    send("Drums", {0xFA});
    run(0.2, true, true);
    document->undo();
    run(0.6, true, true);
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_NEAR(application->getPlayingSongTime(), filmTime, 0.1);
}

TEST_F(SXSongRecorderMachines, KeepTheSongAlsoWhenItStopsAgainBeforeItSounds) {
    run(0.5, true, false);
    // No buffer is rendered between the changes, so each one meets a song that has not sounded
    // since the last.
    for (const float tempo : {110.0F, 100.0F, 90.0F}) // as a drag does
        application->getCurrentZoroView()->changeTempo(tempo, nullptr, true, true);
    // Only five quarter frames, fewer than the eight that make a whole time, so the song has to go
    // on from what is already known of the film.
    run(0.05, true, false);
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_NEAR(application->getPlayingSongTime(), filmTime, 0.1);
    // The film ends, and the song must not be held by one of the starts that were waiting.
    run(0.3, false, false);
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(SXSongRecorderMachines, LeaveTheSongToTheFilmOnAnotherSoundCard) {
    device->now += 100.5; // the film starts nothing before the song has stopped
    run(0.5, true, false);
    send("Drums", {0xFA});
    run(0.2, true, true);
    // Here the interruption comes from the sound card preferences, where the test with the undo
    // has a change to the song. The outcome has to be the same.
    ZKNew<ZKAudioDevicePrefCtrl>()->performAction(ZKAction::actionWithName("SXNullAction"_zk));
    run(0.6, true, true);
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_NEAR(application->getPlayingSongTime(), filmTime, 0.1);
}

TEST_F(SXSongRecorderTempoTest, FollowsAndLeadsMachinesThatArePluggedInLater) {
    SampleMidiDevices devices;
    // The port is there in both directions, and the application learns of it by notification.
    const auto plugIn = [&](const char* name) {
        devices.plugInInput(name);
        devices.plugInOutput(name);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    };
    SXSonopticApplication::storePreference("SXMidiClockMaster"_zk, "Tape"_zk);
    SXSonopticApplication::storePreference("SXMTCSlave"_zk, "All"_zk);
    application->setSyncSlave(true);
    application->setSyncMaster(true);
    // The preference names a port that is not plugged in yet, so there is nothing to receive from.
    EXPECT_EQ(timeManager->getMidiClockReceiver(), nullptr);
    plugIn("Tape");
    // The references keep both objects alive, so equal addresses after the next port mean that
    // nothing was replaced.
    const ZKRef<ZKMidiClockReceiver> receiver = timeManager->getMidiClockReceiver();
    const ZKRef<ZKMTCSender> sender = timeManager->getMTCSender();
    ASSERT_TRUE(receiver && sender);
    plugIn("Drums");
    EXPECT_EQ(timeManager->getMidiClockReceiver(), receiver) << "it may be following";
    EXPECT_EQ(timeManager->getMTCSender(), sender);
    // "All" takes in the new port as well: the sender stays the same and gains a connection.
    EXPECT_EQ(sender->getOutgoingConnections()->getCount(), 2);
    application->setSyncSlave(false);
    application->setSyncMaster(false);
    EXPECT_EQ(timeManager->getMidiClockReceiver(), nullptr);
}

TEST_F(SXSongRecorderTempoTest, AsksForAPortToLeadBy) {
    answer("Cancel");
    perform("SXToggleSyncMasterAction");
    // Cancelling the question about the port does not switch the mode off again.
    EXPECT_TRUE(application->isSyncMaster());
    answer("Cancel");
    perform("SXToggleSyncSlaveAction");
    EXPECT_TRUE(application->isSyncSlave());
    EXPECT_THAT(takeQuestions(),
                ElementsAre("Please Select a MIDI Port for Sync Output", "Please Select a MIDI Port for Sync Input"));
}

// -- Menus

TEST_F(SXSongRecorderTempoTest, ChecksWhatIsChosenInMenus) {
    const SXMainMenuItems& items = application->getMainMenuItems();
    choose("SXSelectSmpteTypeAction", 2);
    EXPECT_THAT(getCheckedItems(items.smpteTypes), ElementsAre(2));
    EXPECT_EQ(application->getSmpteType(), 2);
    choose("SXSelectSmpteTypeAction", 5);
    // A type without an item of its own leaves the menu without a check mark, and the mark of the
    // last choice must go.
    EXPECT_THAT(getCheckedItems(items.smpteTypes), IsEmpty());

    choose("SXTakeArrangementPortamentoAction", 0);
    EXPECT_THAT(getCheckedItems(items.portamentoTimes), ElementsAre(0));
    EXPECT_FLOAT_EQ(phrase->getArrPortamentoTime(), 0.001F);
    choose("SXTakeArrangementPortamentoAction", 7);
    EXPECT_THAT(getCheckedItems(items.portamentoTimes), IsEmpty());
    EXPECT_FLOAT_EQ(phrase->getArrPortamentoTime(), 0.03F);
    EXPECT_EQ(takeUndoTitle(), "Portamento Change");
    phrase->getUndoManager()->undo();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // One undo leads to item 1, which was not chosen here, and not to item 0. So both choices form
    // one step, and item 1 is what the song had at first.
    EXPECT_THAT(getCheckedItems(items.portamentoTimes), ElementsAre(1));

    const struct {
        int32_t mode;
        int32_t channelMode;
        std::vector<int32_t> checkedItems;
    } modes[] = {{0, 1, {0}}, {1, 0, {1, 6}}, {1, 1, {1, 7}}, {2, 1, {2, 6}}, {3, 0, {3}}, {4, 1, {4, 7}}};
    for (const auto& [mode, channelMode, checkedItems] : modes) {
        application->setMidiInMode(mode);
        application->setMidiChannelMode(channelMode);
        EXPECT_THAT(getCheckedItems(items.midi), ElementsAreArray(checkedItems)) << mode;
        // The channel can be chosen in modes 1 and 4 alone, so in mode 2 its item is marked but
        // cannot be used.
        EXPECT_EQ(isEnabled("SXSetMidiChannelMode0Action"), mode == 1 || mode == 4);
    }
}

} // namespace
