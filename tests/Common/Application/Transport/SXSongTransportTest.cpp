/*
 * Checks how a song's transport starts, stops, jumps, winds, loops and scrubs, and where the
 * position ends up when a tempo is changed, undone or redone. Commands arrive as named actions,
 * key events or direct calls; then a simulated device renders a stretch of time, so that results
 * don't depend on how fast the machine runs. The playing time read afterwards lies behind what was
 * rendered by the device's latency, which is why many expected values are a hundredth short. While
 * playback stands, the position kept in the phrase is read instead.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "tests/Common/Application/Application/SampleStudio.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// GoogleTest makes a new fixture object for every test, so what the fixture itself holds starts
// afresh. Shared objects such as the short cut handler live on, and a test that changes them has
// to put them back.
class SXSongTransportTest : public Test, protected SampleStudio {
protected:
    // The position stored in the phrase, for use while playback stands. Tests that play read
    // getPlayingSongTime() instead, which moves with the rendered buffers.
    double getPosition() const { return phrase->getArrCurrentPos(); }
};

TEST_F(SXSongTransportTest, PlaysFromThePositionOn) {
    application->setCurrentPosition(1);
    EXPECT_EQ(application->getCurrentPosition(), 1);
    perform("SXTogglePlayingAction");
    ASSERT_TRUE(timeManager->isPlaying());
    device->render(0.5);
    // Starting at 1, with 0.5 s rendered and 0.01 s of latency still on its way to the ear: 1 +
    // 0.5 - 0.01 = 1.49.
    EXPECT_NEAR(application->getPlayingSongTime(), 1.49, 1e-6);
    perform("SXTogglePlayingAction");
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(SXSongTransportTest, GoesBackStepByStepWhenItIsStoppedAgain) {
    // Stopping while already stopped walks back in stages: from 1.7 to the start of the play range
    // at 1, and from there to the first note. Playback is never started here, so both commands
    // take that second meaning of the action.
    phrase->setPlayRangeUnsnapped(1, 2, true);
    application->setCurrentPosition(1.7);
    perform("SXStopPlayingAction");
    EXPECT_EQ(getPosition(), 1);
    perform("SXStopPlayingAction");
    EXPECT_EQ(getPosition(), phrase->getFirstNoteStartTime());
}

TEST_F(SXSongTransportTest, GoesFromBarToBar) {
    application->setCurrentPosition(2.5); // in the second bar
    // The steps build on each other, so their order matters. Bars count from 0, which makes 2.5 s
    // lie in bar 1: next gives 2, then four steps back give 1, 0, -1 and -2. Bars before the start
    // of the song are valid targets, and two steps forward lead back to 0.
    const std::pair<const char*, int32_t> steps[] = {{"SXGotoNextBarAction", 2},      {"SXGotoPreviousBarAction", 1},
                                                     {"SXGotoPreviousBarAction", 0},  {"SXGotoPreviousBarAction", -1},
                                                     {"SXGotoPreviousBarAction", -2}, {"SXGotoNextBarAction", -1},
                                                     {"SXGotoNextBarAction", 0}};
    for (const auto& [name, bar] : steps) {
        perform(name);
        EXPECT_NEAR(getPosition(), getTimeOfBar(bar), 1e-6) << name;
    }
    perform("SXStartPlayingAction");
    perform("SXGotoNextBarAction");
    EXPECT_TRUE(timeManager->isPlaying());
    // The last step left the position at bar 0, so the jump during playback leads to bar 1. One
    // buffer of 0.01 s just makes up for the latency of 0.01 s, so the time heard is exactly the
    // bar line.
    device->render(0.01);
    EXPECT_NEAR(application->getPlayingSongTime(), getTimeOfBar(1), 1e-6);
}

// As a click on a note leaves it.
TEST_F(SXSongTransportTest, GoesFromTheBarWhoseLineItStandsAt) {
    for (const int32_t bar : {0, 2})
        for (const auto& [name, step] :
             {std::pair("SXGotoNextBarAction", 1), std::pair("SXGotoPreviousBarAction", -1)}) {
            // 4 ms before a bar line still counts as standing at that line. From just before bar
            // 2, next must give 3 and previous 1; taken literally, the position would be in bar 1
            // and next would give 2.
            application->setCurrentPosition(getTimeOfBar(bar) - 0.004);
            perform(name);
            EXPECT_NEAR(getPosition(), getTimeOfBar(bar + step), 1e-6) << name;
        }
}

TEST_F(SXSongTransportTest, StaysInItsBarWhenATempoIsTakenBack) {
    SXZoroView* view = application->getCurrentZoroView();
    // The place is measured in quarter notes because a tempo change moves the seconds of every
    // later beat. Only the musical place can be expected to stay the same.
    const auto getPlace = [&] {
        const double time = timeManager->isPlaying() ? application->getPlayingSongTime() : getPosition();
        return phrase->getTimeTrack()->getQuarterNotesForTime(time);
    };
    const auto typeTempo = [&] { view->changeTempo(60, nullptr, true, true); };
    const auto writePlayTempo = [&] {
        application->setPlayTempoFromBPM(60);
        application->resetTimeScaleKeepingPosition(false);
    };
    // One way of changing the tempo: whether the song plays meanwhile, whether the notes are
    // stretched along with it, and the call that makes the change.
    struct Case {
        const char* title;
        bool plays;
        bool stretches;
        std::function<void()> change;
    };
    const Case cases[] = {{"typed", false, false, typeTempo},
                          {"typed with its notes", false, true, typeTempo},
                          {"typed while it plays", true, false, typeTempo},
                          {"typed with its notes while it plays", true, true, typeTempo},
                          {"play tempo", false, false, writePlayTempo}};
    for (const auto& [title, plays, stretches, change] : cases) {
        SCOPED_TRACE(title);
        view->setNoteAdaptionToTempoActive(stretches);
        application->setCurrentPosition(2.5);
        if (plays)
            perform("SXStartPlayingAction");
        // Runs one step and compares the place just before and just after it. The 0.1 s rendered
        // first lets a playing song move on, so that each step meets it at another place.
        const auto expectToStayAfter = [&, isPlaying = plays](const std::function<void()>& step) {
            device->render(0.1);
            const double place = getPlace();
            step();
            device->render(0.01);
            EXPECT_EQ(timeManager->isPlaying(), isPlaying);
            // A playing song moves on during the 0.01 s rendered after the step, at 60 beats a
            // minute by 0.01 quarter notes, hence the wider tolerance. A standing one may differ
            // by rounding only.
            EXPECT_NEAR(getPlace(), place, isPlaying ? 0.1 : 1e-5);
        };
        expectToStayAfter(change);
        takeUndoTitle();
        expectToStayAfter([this] { document->undo(); });
        expectToStayAfter([this] { document->redo(); });
        // The last step is an undo, so the next case begins with the former tempo. The stop that
        // follows may also move a standing position, which does no harm as each case sets 2.5
        // anew.
        expectToStayAfter([this] { document->undo(); });
        perform("SXStopPlayingAction");
    }
}

// What the device has of it already is heard in any case.
TEST_F(SXSongTransportTest, PlaysNothingTwiceWhileATempoIsDragged) {
    device->latency = 0.2;
    const SXTimeTrack* timeTrack = phrase->getTimeTrack();
    const auto getPlace = [&] { return timeTrack->getQuarterNotesForTime(application->getPlayingSongTime()); };
    perform("SXStartPlayingAction");
    device->render(0.5);
    double expected = getPlace();
    // Twenty changes, one every 0.1 s, while the device holds 0.2 s of sound. Each adds 0.1 *
    // tempo / 60 quarter notes, for example 0.167 at 100, and 3.65 in all. Hearing buffered sound
    // again after each change would leave the place far behind that sum.
    for (int32_t tempo = 100; tempo < 120; ++tempo) {
        application->getCurrentZoroView()->changeTempo(tempo, nullptr, true, true);
        device->render(0.1);
        expected += 0.1 * tempo / 60;
    }
    EXPECT_NEAR(getPlace(), expected, 0.05);
}

// The end of a round is still heard, and the first buffers of the next one have gone to the device.
TEST_F(SXSongTransportTest, StaysInItsCycleWhenATempoIsChangedWhereThatBeginsAnew) {
    device->latency = 0.2;
    phrase->getTimeTrack()->toggleBarPositionAtTime(false, getTimeOfBar(1));
    application->getCurrentZoroView()->changeTempo(240, phrase->getTimeTrack()->getLastBarPosition(), false, true);
    phrase->setPlayRangeUnsnapped(0.5, 4, true);
    application->setLoopMode(true);
    application->setCurrentPosition(3.8);
    perform("SXStartPlayingAction");
    // From 3.8 the device is given 0.3 s, so rendering passes the end of the range at 4 and goes
    // on from 0.5 to about 0.6. That is 0.1 s into the new round, less than the latency of 0.2 s,
    // so the tempo change below falls right on the seam.
    device->render(0.3);
    ASSERT_LT(application->getPlayingSongTime(), 1);
    application->getCurrentZoroView()->changeTempo(230, phrase->getTimeTrack()->getLastBarPosition(), false, true);
    device->render(0.01);
    // After the change the time must lie inside the new round, neither before the start of the
    // range at 0.5 nor back near its end at 4.
    EXPECT_GT(application->getPlayingSongTime(), 0.5);
    EXPECT_LT(application->getPlayingSongTime(), 1);
}

TEST_F(SXSongTransportTest, StaysAtItsTimeWhenATempoIsTakenBackThatHasLeftItThere) {
    application->setCurrentPosition(2.5);
    // Unlike the tempo changes above, this action leaves the position at its time in seconds. Undo
    // and redo have to do the same, so the comparison is exact and in seconds.
    perform("SXArrTakeHalfTempoAction");
    takeUndoTitle();
    document->undo();
    EXPECT_EQ(getPosition(), 2.5);
    document->redo();
    EXPECT_EQ(getPosition(), 2.5);
}

TEST_F(SXSongTransportTest, PlaysOnWhenThereIsNothingToTakeBack) {
    application->getCurrentZoroView()->changeTempo(60, nullptr, true, true);
    takeUndoTitle();
    document->undo();
    perform("SXStartPlayingAction");
    device->render(0.1);
    const double time = application->getPlayingSongTime();
    // The undo before playback has used up the tempo step, so this one finds nothing to do. No
    // buffer is rendered between the two readings, so the slightest jump would show.
    document->undo();
    EXPECT_EQ(application->getPlayingSongTime(), time);
}

TEST_F(SXSongTransportTest, PlaysOnWhileTheKeyForItIsHeld) {
    // The space key toggles playback, but only when it goes down. If the repeat or the release
    // toggled as well, playback would stand still after the second or third event.
    for (const ZKEvent::Type type : {ZKEvent::KeyDown, ZKEvent::KeyRepeat, ZKEvent::KeyUp}) {
        ZKShortCutHandler::getSharedShortCutHandler()->handleEventForResponder(
            ZKEvent::createKeyEvent(type, nullptr, 0, ' '), application);
        EXPECT_TRUE(timeManager->isPlaying()) << type;
    }
}

TEST_F(SXSongTransportTest, WindsWhileTheKeyIsDown) {
    // Winding actions are told by the keyPressed entry whether their key goes down or up, so every
    // press needs its matching release.
    const auto press = [&](const char* name, bool isPressed) {
        perform(name, {{"keyPressed"_zk, ZKNumber::createWithBool(isPressed)}});
    };
    press("SXPerformFastForewindAction", true);
    device->render(0.5);
    // This fits winding at three times the normal speed from 0: 3 * 0.5 s rendered, less 3 * 0.01
    // s of latency, gives 1.47.
    EXPECT_NEAR(application->getPlayingSongTime(), 1.47, 1e-6);
    press("SXPerformFastForewindAction", false);
    EXPECT_FALSE(timeManager->isPlaying() || timeManager->isWindingForward());

    application->setCurrentPosition(3);
    perform("SXStartPlayingAction");
    press("SXPerformFastRewindAction", true);
    device->render(0.5);
    press("SXPerformFastRewindAction", false);
    EXPECT_TRUE(timeManager->isPlaying());
    device->render(0.1);
    // Rewinding from 3 for 0.5 s at triple speed leads to 1.5. Letting the key go returns to
    // normal playback, since the song played before, and 0.1 - 0.01 s of that gives 1.59.
    EXPECT_NEAR(application->getPlayingSongTime(), 1.59, 1e-6);
    perform("SXStopPlayingAction");

    // With both keys down playback must be running, and with both released it must stand,
    // whichever key came first.
    for (const bool isPressed : {true, false}) {
        press("SXPerformFastRewindAction", isPressed);
        press("SXPerformFastForewindAction", isPressed);
        EXPECT_EQ(timeManager->isPlaying(), isPressed) << "both together";
    }
}

TEST_F(SXSongTransportTest, WindsUntilItsKeyIsLetGoWhateverElseIsHeld) {
    using platform::Key;
    ZKShortCutHandler* shortCuts = ZKShortCutHandler::getSharedShortCutHandler();
    const auto giveKey = [&](ZKEvent* key) { shortCuts->setKeyForAction(key, "SXPerformFastForewindAction"_zk); };
    // The short cut handler is shared by the whole process, so the key is taken back on leaving
    // the test.
    const ZKScopeExit takeKeyBack([&] { giveKey(nullptr); });
    constexpr auto keyF = static_cast<Key>(u'F');
    for (const char* description : {"f", "Command-Shift-f"}) {
        giveKey(ZKEvent::createKeyEventWithKeyDescription(ZKString::createWithCString(description)));
        const bool isAlone = description[1] == 0;
        desktop.holdModifiers(isAlone ? 0 : platform::ControlModifier | platform::ShiftModifier);
        const platform::InputEvent press = desktop.holdKey(keyF, isAlone ? u"f" : u"F");
        // The modifiers change while the key stays down: Control is added to the plain key, or
        // both modifiers are let go from the combination. Repeats and the release then no longer
        // match the short cut as it was assigned, yet winding has to go on and end with the key
        // itself.
        desktop.holdModifiers(isAlone ? platform::ControlModifier : 0);
        desktop.repeatKey(press, 3);
        EXPECT_TRUE(timeManager->isWindingForward()) << description;
        desktop.letKeyGo(press);
        EXPECT_FALSE(timeManager->isPlaying() || timeManager->isWindingForward()) << description;
        desktop.holdModifiers(0);
    }
}

TEST_F(SXSongTransportTest, GoesToTheLocatorsAndOnToTheEndsOfTheNotes) {
    phrase->setPlayRangeUnsnapped(1, 1.5, true);
    application->setCurrentPosition(1.2);
    // Each step starts where the last one ended. Right leads from 1.2 to the locator at 1.5, then
    // to the end of the notes, and stays there; left leads to the locator at 1, then to the first
    // note.
    const std::pair<const char*, double> steps[] = {
        {"SXGoToRightLocatorAction", 1.5},
        {"SXGoToRightLocatorAction", phrase->getLastNoteEndTime()},
        {"SXGoToRightLocatorAction", phrase->getLastNoteEndTime()},
        {"SXGoToLeftLocatorAction", 1},
        {"SXGoToLeftLocatorAction", phrase->getFirstNoteStartTime()},
    };
    for (const auto& [name, position] : steps) {
        perform(name);
        EXPECT_EQ(getPosition(), position) << name;
    }
}

TEST_F(SXSongTransportTest, RepeatsThePlayRange) {
    phrase->setPlayRangeUnsnapped(1, 2, true);
    perform("SXTakeLoopModeAction");
    application->setCurrentPosition(1.5);
    perform("SXStartPlayingAction");
    // 1.01 s less 0.01 s of latency is one full round of the range from 1 to 2, so the time heard
    // is 1.5 again.
    device->render(1.01);
    EXPECT_NEAR(application->getPlayingSongTime(), 1.5, 1e-6);
    perform("SXStopPlayingAction");

    // The range moves on by its own length, from 1-2 to 2-3, and the cycle of the time manager has
    // to follow.
    perform("SXMoveLocatorRangeForwardAction");
    EXPECT_EQ(phrase->getArrPlayRangeStartPos(), 2);
    EXPECT_NEAR(timeManager->getCycleEnd()->getSongTime(), 3, 1e-3);
}

TEST_F(SXSongTransportTest, FollowsTheHand) {
    application->setScrubTarget(7); // from an earlier time
    application->setCurrentPosition(1);
    perform("SXToggleScrubStateAction");
    EXPECT_EQ(timeManager->getSyncMode(), ZKAudioTimeManager::Scrubbing);
    // Scrubbing starts from the current position and must drop the old target of 7. Until the
    // target is moved, rendering doesn't change the time.
    device->render(0.1);
    EXPECT_NEAR(application->getPlayingSongTime(), 1, 1e-6);
    application->moveScrubTarget(0.5);
    // The target moves by 0.5 from 1, to 1.5. Playback approaches it gradually, so ample time is
    // rendered and a tolerance allowed.
    device->render(5);
    EXPECT_NEAR(application->getPlayingSongTime(), 1.5, 0.05);
    perform("SXToggleScrubStateAction");
    EXPECT_FALSE(timeManager->isPlaying());
    application->setScrubbing(true); // of what?
    EXPECT_FALSE(application->isScrubbing());
}

TEST_F(SXSongTransportTest, FollowsAMachineThatStartsWhileANoteIsDragged) {
    SXSettings::playsEditedNotes.set(true);
    editFirstTrack();
    auto* editor = ZKCast<SXEditorView>(application->getCurrentZoroView());
    ASSERT_TRUE(editor);
    SXMelodyNote* note = phrase->getTrackAtIndex(0)->getMelody()->getMelodyNotes()->getLastObject<SXMelodyNote>();
    const ZKRect place =
        editor->getCurrentRepresentation()->findSubRepresentation(note, SXEditorNoteRepType)->getHitRect();
    const ZKPoint start{place.x + place.width / 2, place.y + place.height / 2};
    // Views count y downwards, so 50 less is a higher pitch.
    const ZKPoint higher{start.x, start.y - 50};
    const auto drag = [&](ZKPoint from, ZKPoint to) { editor->mouseDragged(to, from, 0); };
    editor->mouseDown(start, 0, 1);
    drag(start, higher);
    ASSERT_EQ(timeManager->getSyncMode(), ZKAudioTimeManager::Scrubbing);
    ASSERT_TRUE(timeManager->isPlaying());
    device->render(0.1);

    // An outside machine sets the start and begins to play while the mouse still holds the note.
    // Both requests are only queued, and take effect here once the notifications are fired.
    timeManager->enqueueSetPlayRange(ZKAudioTimeStamp::createWithSongTime(0.5), nullptr);
    timeManager->enqueuePlay(ZKAudioTimeManager::Synchronous);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_EQ(timeManager->getSyncMode(), ZKAudioTimeManager::Synchronous);
    EXPECT_EQ(timeManager->getPlayRangeStart()->getSongTime(), 0.5);
    // The drag had begun in scrubbing mode, but playback now belongs to the machine. Finishing the
    // drag must neither stop it nor change its mode.
    drag(higher, start);
    editor->mouseUp(start, 0);
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_EQ(timeManager->getSyncMode(), ZKAudioTimeManager::Synchronous);
}

TEST_F(SXSongTransportTest, TellsEffectsTheTempoAlsoWhileItStands) {
    const auto getToldTempo = [&] {
        // The tempo is handed on after an event has been processed, so that has to be run before
        // reading it.
        application->afterEventProcessing();
        return timeManager->getTimeEnvironment()->getTempo();
    };
    phrase->getTimeTrack()->getFirstBarPosition()->setTempoKeepingAnchor(90);
    EXPECT_EQ(getToldTempo(), 90);
    perform("SXStartPlayingAction");
    device->render(0.1);
    phrase->getTimeTrack()->getFirstBarPosition()->setTempoKeepingAnchor(140);
    application->afterEventProcessing();
    device->render(0.1);
    EXPECT_EQ(getToldTempo(), 140);
    perform("SXStopPlayingAction");
    phrase->getTimeTrack()->getFirstBarPosition()->setTempoKeepingAnchor(90);
    EXPECT_EQ(getToldTempo(), 90) << "as before it was played";
}

TEST_F(SXSongTransportTest, PlaysAsBeforeAfterTheOriginalWasHeard) {
    // Hearing the original holds for one playback only: starting keeps the setting, stopping takes
    // it back.
    application->setPlaysOriginal(true);
    application->startPlaying();
    EXPECT_TRUE(application->playsOriginal());
    application->stopPlaying();
    EXPECT_FALSE(application->playsOriginal());
}

} // namespace
