/*
 * Drives a mixer surface with raw MIDI bytes and checks which document it works on, how its
 * changes fall into undo steps beside open panels, how surfaces share a port and what an archive
 * keeps of them. The fixture's start() brings the surface up, send() plays bytes and returns the
 * answer, and takeSent() hands over what has gone out since it was last asked. Many tests
 * therefore call takeSent() first, only to discard older output. What has to happen while a panel
 * or question is open is queued with desktop.later() beforehand, because the call that opens it
 * doesn't return until it is answered. Undo steps are checked from the newest to the oldest.
 */
#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Application/Documents/SXInsertTrackController.h"
#include "Common/Application/Surfaces/SXRemoteMixerLogic.h"
#include "Common/Application/Surfaces/SXRemoteMixerMackie.h"
#include "Common/Application/Surfaces/SXRemoteMixerSAC.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "SampleSurface.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXRemoteMixerCtrlTest : public Test, protected SampleSurface<SXRemoteMixerLogic> {};

/// Somebody who works at his desk before he has chosen.
struct BusyFileChooser : SampleFileChooser {
    // The work is done before the base class gives its answer, so it falls between the start of
    // the command and its result.
    std::vector<std::string> chooseFiles(const ZKFileQuestion& question) override {
        work();
        return SampleFileChooser::chooseFiles(question);
    }
    // Must be set before the first question, since calling an empty std::function throws.
    std::function<void()> work;
};

// With ten tracks the bank key moves the strips away from the first track. That a mute of the
// other document's first track then lights the first strip's lamp, key 10 in hexadecimal, shows
// that the bank has been given up.
TEST_F(SXRemoteMixerCtrlTest, FollowsTheUserFromOneArrangementToTheNext) {
    start();
    setTrackCount(10);
    send({0x90, 47, 127}); // the next bank
    const ZKRef<SXArrangementDocument> other = openNewDocument();
    application->setCurrentController(other->getArrangementController());
    takeSent();
    other->getArrangement()->getAudioMixer()->getVisibleTrackAtIndex(0)->setIsMuted(true);
    EXPECT_EQ(takeSent(), "90 10 7f") << "it begins with the first track again";
    getTrack(0)->setIsSolo(true);
    EXPECT_EQ(takeSent(), "") << "this mixer is no longer shown";
    application->setCurrentController(nullptr);
    EXPECT_THAT(takeSent(), HasSubstr(", 10 00, "));
    // One status byte serves all pairs up to the next, so this is mute, play and next bank, then a
    // fader. Nothing is expected but that they do no harm.
    send({0x90, 16, 127, 94, 127, 47, 127, 0xE0, 1, 2}); // there is nothing to work at
}

TEST_F(SXRemoteMixerCtrlTest, IsHeardWhileAQuestionThatItHasOpenedWaits) {
    ZKApplication::getActions().add(
        {"SampleQuestion",
         [](ZKApplication& asking, ZKAction*) { asking.runAlertPanel("Close"_zk, "Really?"_zk, "Cancel"_zk); },
         ZKAlways});
    start();
    surface->setUserAction("SampleQuestion"_zk, 0);
    application->startPlaying();
    ASSERT_TRUE(timeManager->isPlaying());
    // The second pair shares the status byte, and a velocity of 0 lets the key go.
    const auto press = [this](uint8_t key) { devices.play("Desk", {0x90, key, 127, key, 0}); };
    constexpr uint8_t f1 = 54, stop = 93;
    // Both are queued before the key that opens the question, so that they arrive while it waits:
    // the first would open it again, the second must still stop the song.
    desktop.later([&] { press(f1); });
    desktop.later([&] { press(stop); });
    answer("Cancel");
    press(f1);
    ZKRunPostEventProcessing(ZKEvent::getTimerEvent()); // as when another thread has woken the program
    EXPECT_FALSE(timeManager->isPlaying());
    // A second entry here would mean that the key had worked while its own question stood open.
    EXPECT_THAT(takeQuestions(), ElementsAre("Really?"));
}

TEST_F(SXRemoteMixerCtrlTest, MakesStepsOfItsOwnInAPanelThatPreviewsAnother) {
    start();
    SXMelody* melody = phrase->getTrackAtIndex(0)->getMelody();
    // The notes are moved first so that the correction has something to change; the pitch must
    // differ after OK.
    melody->moveNotesPitch(melody->getMelodyNotes(), 30, 0, false, nullptr, 0);
    phrase->getUndoManager()->removeAllActions();
    SXMelodyNote* note = melody->getFirstNote();
    const float pitch = note->getPitch();
    const auto muteAndPress = [&](const char* button) {
        // Queued before the panel is shown: the mute falls into the preview, and then the button
        // ends the panel.
        desktop.later([=, this] {
            send({0x90, 16, 127, 16, 0});
            pressButton(desktop, button);
        });
        SXCorrectPitchPanel::getSharedPanel()->showForView(application->getCurrentZoroView());
    };
    muteAndPress("Cancel");
    EXPECT_EQ(note->getPitch(), pitch);
    // Cancel takes back the preview but not the mute, which is a step of its own.
    EXPECT_TRUE(getTrack(0)->isMuted());
    EXPECT_EQ(takeUndoTitle(), "Mute Track");
    // The track is still muted from the first round, so the same key now unmutes it. The
    // correction comes to lie above that step, and a single undo takes back the pitch alone.
    muteAndPress("OK");
    EXPECT_NE(note->getPitch(), pitch);
    EXPECT_EQ(takeUndoTitle(), "Correct Pitch");
    phrase->getUndoManager()->undo();
    EXPECT_EQ(note->getPitch(), pitch);
    EXPECT_FALSE(getTrack(0)->isMuted());
    EXPECT_EQ(takeUndoTitle(), "Unmute Track");
}

TEST_F(SXRemoteMixerCtrlTest, MakesStepsOfItsOwnWhileTheUserChoosesWhatToAdd) {
    start();
    ZKUndoManager* undoManager = phrase->getUndoManager();
    // Moves the second fader and then mutes the third track, which should make two steps.
    const auto mix = [&] {
        send({0xE1, 0, 40});
        passTime(0.2); // values that come fast are taken together
        // Long enough for the fader to count as at rest, so that its step is closed before the
        // mute begins another.
        passTime(1.1);
        send({0x90, 18, 127, 18, 0});
    };
    // Takes back the mute, then the fader. That nothing is left afterwards shows that a cancelled
    // command has added no step of its own.
    const auto expectMix = [&] {
        EXPECT_EQ(takeUndoTitle(), "Mute Track");
        undoManager->undo();
        EXPECT_FALSE(getTrack(2)->isMuted());
        EXPECT_NE(getTrack(1)->getGainFloatValue(), 1) << "which was another step";
        undoManager->undo();
        EXPECT_EQ(getTrack(1)->getGainFloatValue(), 1);
        EXPECT_FALSE(undoManager->canUndo());
    };
    BusyFileChooser files;
    files.work = mix;
    ZKFilePath* bass = writeMelody("Bass.wav");
    // In the first round the chooser has no answer, in the second it names the file. The mixer is
    // worked in both while the question is open.
    for (const bool isCancelled : {true, false}) {
        SCOPED_TRACE(isCancelled ? "cancelled" : "chosen");
        undoManager->removeAllActions();
        if (!isCancelled)
            files.answer = {bass->getPosixPath()->getUTF8String()};
        perform("SXAddMelodyAction");
        // The melody is added after the chooser has returned, so its step lies above the two of
        // the mixer and has to go first.
        if (!isCancelled) {
            EXPECT_EQ(takeUndoTitle(), "Adding Melody");
            undoManager->undo();
        }
        expectMix();
    }

    undoManager->removeAllActions();
    // The same with a panel in place of the chooser: it is cancelled only after both mixer steps
    // are complete.
    desktop.later([&] {
        mix();
        pressButton(desktop, "Cancel");
    });
    perform("SXAddTrackAction");
    expectMix();
    SXInsertTrackController::getSharedController()->setWindow(nullptr); // it was one of this desktop
}

TEST_F(SXRemoteMixerCtrlTest, CorrectsNothingOfASoundWhoseDefinitionIsInFront) {
    start();
    application->openDefinitionEditor(pathOf("Lead.wav"));
    const ZKRef<SXDefArrangementDocument> definition =
        application->getDocuments()->getLastObject<SXDefArrangementDocument>();
    ASSERT_TRUE(definition);
    const ZKAudioMixerTrack* track = definition->getArrangement()->getAudioMixer()->getVisibleTrackAtIndex(0);
    const float gain = track->getGainFloatValue();
    send({0xE0, 0, 40});
    passTime(2);
    EXPECT_LT(track->getGainFloatValue(), gain);
    // An answer is prepared only for an edited document, so that closing it can't wait for ever.
    // If a question was asked, the check below still fails.
    if (definition->isDocumentEdited())
        answer("Don't save");
    definition->closeWindows();
    EXPECT_THAT(takeQuestions(), IsEmpty());
}

// Somebody who doesn't know his desk tries all kinds.
TEST_F(SXRemoteMixerCtrlTest, LeavesADeskToTheKindThatWasEnabledLast) {
    start();
    // With the fixture's own surface there are now three for one desk, and the last in this list
    // is enabled last.
    const ZKRef<SXRemoteMixerCtrl> others[] = {ZKNew<SXRemoteMixerSAC>(), ZKNew<SXRemoteMixerMackie>()};
    for (SXRemoteMixerCtrl* other : others) {
        other->setMidiSourceIdentifier("Desk"_zk);
        other->setMidiDestinationIdentifier("Desk"_zk);
        ZKMidiDevice::addLoadedDevice(other);
        ZKMidiDevice::setDeviceEnabled(other, true);
    }
    takeSent();
    // Three surfaces that each switched the track would leave it muted too, as three is odd. Only
    // the single lamp in the answer shows that just one was at work.
    EXPECT_EQ(send({0x90, 16, 127, 16, 0}), "90 10 7f");
    EXPECT_TRUE(getTrack(0)->isMuted());
    getTrack(1)->setGainFloatValue(0);
    takeSent();
    // With both gone, the fixture's surface has the desk again and must send the present state,
    // with the mute and the level that were changed meanwhile.
    for (SXRemoteMixerCtrl* other : others)
        ZKMidiDevice::removeLoadedDevice(other);
    const std::string sent = takeSent();
    // The last message for this fader counts, as others may have been sent before. If there is
    // none, substr throws and the test fails.
    EXPECT_EQ(sent.substr(sent.rfind("\ne1 "), 9), "\ne1 00 00") << "it shows the song and isn't left blank";
    EXPECT_EQ(sent.substr(sent.rfind(", 10 "), 7), ", 10 7f");
    EXPECT_EQ(send({0x90, 16, 127, 16, 0}), "90 10 00");
}

// Playback begins before the surface does, so the surface can't wait for a notice of the start but
// has to find out by itself.
TEST_F(SXRemoteMixerCtrlTest, ShowsTheTimeOfASongThatPlaysWhenItStarts) {
    getMixer()->setDevice(device);
    application->startPlaying();
    start();
    device->render(0.5);
    EXPECT_THAT(passTime(0.5), HasSubstr("b0 "));
}

TEST_F(SXRemoteMixerCtrlTest, NeedsBothPorts) {
    surface->setMidiDestinationIdentifier(nullptr);
    start();
    EXPECT_FALSE(surface->isRunning());
    // A name is enough to run, even if no such port is there yet; without a name the surface
    // doesn't start.
    surface->setMidiDestinationIdentifier("Other"_zk);
    EXPECT_TRUE(surface->isRunning()) << "it may be plugged in later";
    devices.play("Desk", {0x90, 16, 127});
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_TRUE(getTrack(0)->isMuted());
    devices.plugInOutput("Other");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // A port that appears later is greeted with the same message with which start() begins.
    EXPECT_EQ(describe(devices.takeMessages("Other", 1).front().bytes), "f0 00 00 66 10 00 f7");
}

TEST_F(SXRemoteMixerCtrlTest, LeavesTheSurfaceBlankWhenTheApplicationEnds) {
    start();
    getTrack(0)->setIsMuted(true);
    takeSent();
    const double startTime = ZKGetTime();
    // Posted at once, so the time that the surface takes to go dark passes within this call. The
    // track stays muted, yet its lamp must go out.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationWillTerminateNotification"_zk, application,
                                                               nullptr, ZKPostNow);
    EXPECT_GE(ZKGetTime() - startTime, 1) << "the cable is slow";
    EXPECT_THAT(takeSent(), HasSubstr(", 10 00, "));
}

// -- Archives

template <class Surface>
ZKRef<Surface> copyWith(ZKCoder* archiver, ZKCoder* unarchiver, ZKObject* object) {
    // A round trip through the data of an archive. Callers check the result before they use it.
    return ZKCast<Surface>(unarchiver->getRootObjectForData(archiver->getDataForRootObject(object)));
}

TEST(SXRemoteMixerCtrlArchiveTest, KeepsWhatTheUserHasSetUp) {
    const ZKPoolScope pool;
    const ZKRef<SXRemoteMixerSAC> surface = ZKNew<SXRemoteMixerSAC>();
    surface->setMidiSourceIdentifier("Desk"_zk);
    surface->setMidiChannel(3);
    surface->setUserAction("SXStartPlayingAction"_zk, 9);
    // One past the last slot that is kept: 9 comes back from the archive, 10 doesn't.
    surface->setUserAction("SXStartPlayingAction"_zk, 10);
    // Both kinds of archive must keep the same, so each pair writes and reads the one surface.
    const std::pair<ZKRef<ZKCoder>, ZKRef<ZKCoder>> coders[] = {
        {ZKNew<ZKArchiver>(), ZKNew<ZKUnarchiver>()}, {ZKNew<ZKKeyValueArchiver>(), ZKNew<ZKKeyValueUnarchiver>()}};
    for (const auto& [archiver, unarchiver] : coders) {
        const ZKRef<SXRemoteMixerSAC> copy = copyWith<SXRemoteMixerSAC>(archiver, unarchiver, surface);
        ASSERT_TRUE(copy);
        EXPECT_STREQ(copy->getMidiSourceIdentifier()->getCString(), "Desk");
        EXPECT_EQ(copy->getMidiChannel(), 3);
        EXPECT_EQ(copy->getUserAction(8), nullptr);
        EXPECT_STREQ(copy->getUserAction(9)->getCString(), "SXStartPlayingAction");
        EXPECT_EQ(copy->getUserAction(10), nullptr);
    }
}

TEST(SXRemoteMixerCtrlArchiveTest, CompletesWhatFilesLack) {
    const ZKPoolScope pool;
    const ZKRef<SXRemoteMixerSAC> surface = ZKNew<SXRemoteMixerSAC>();
    // Set by key to put a value into the archive that no channel can have; it is read back as 15,
    // the highest when counting from 0.
    surface->setValueForKey(ZKNumber::createWithInt(77), "midiChannel"_zk);
    // A list that is too short and begins with a number where a name belongs. The number is
    // dropped without moving the name from slot 1.
    surface->setValueForKey(ZKList::createWithObjects(ZKNumber::createWithInt(1), "SXStartPlayingAction"_zk),
                            "userActions"_zk);
    ZKRef<SXRemoteMixerSAC> copy = copyWith<SXRemoteMixerSAC>(ZKNew<ZKArchiver>(), ZKNew<ZKUnarchiver>(), surface);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getMidiChannel(), 15);
    EXPECT_EQ(copy->getUserAction(0), nullptr);
    EXPECT_TRUE(copy->getUserAction(1));
    // The list had two entries, so this works only if reading has filled it up to all slots.
    copy->setUserAction("SXStartPlayingAction"_zk, 9);
    EXPECT_TRUE(copy->getUserAction(9));
    // No list at all must read as one of empty slots.
    surface->setValueForKey(nullptr, "userActions"_zk);
    copy = copyWith<SXRemoteMixerSAC>(ZKNew<ZKArchiver>(), ZKNew<ZKUnarchiver>(), surface);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getUserAction(9), nullptr);
}

} // namespace
