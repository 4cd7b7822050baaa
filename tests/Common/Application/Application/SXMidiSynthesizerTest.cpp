/*
 * Plays a sample song against simulated MIDI ports and checks which ports are open and which note
 * messages reach them. The fixture keeps one output, that of the first track's melody, and the
 * tests switch it on, have its events prepared, start the song and let the audio device render
 * before they read what a port has received. Two clocks are set by hand, `device->now` for the
 * audio and `devices.setTime` for the MIDI side, and a test that follows a machine must move both.
 * Queued notifications have to be fired after a port comes or goes, or the application hasn't
 * heard of it yet.
 */
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"

#include <gtest/gtest.h>

#include <set>

namespace {

/// A song sends its notes to synthesizers that are switched on and off while it is open.
class SXMidiSynthesizerTest : public testing::Test, protected SampleStudio {
protected:
    // The pointer is fetched once and not owned. It stays useful only as long as the first track's
    // melody lives.
    SXMidiSynthesizerTest() : output(phrase->getTrackAtIndex(0)->getMelody()->getMidiOutput()) {}
    // This body runs before the members are destroyed, so the application stops following the
    // machine while `devices` still exists.
    ~SXMidiSynthesizerTest() override { application->setSyncSlave(false); }

    // Both queues are emptied here, so that a test sees the finished reaction to the new port and
    // not a state in between.
    void plugIn(const char* name) {
        devices.plugInOutput(name);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        ZKEventLoop::getMainLoop().processWaiting();
    }
    /// As when the user has worked on another song.
    void comeToTheFront() {
        // The song is already in front, so another one has to take its place first for the second
        // call to be a real change. A failed assertion leaves only this function, and the test
        // goes on.
        application->setCurrentController(openNewDocument()->getArrangementController());
        application->setCurrentController(document->getArrangementController());
        ASSERT_EQ(application->getCurrentArrangement(), phrase);
    }

    using Keys = std::set<std::pair<int32_t, int32_t>>; // with their channels

    /// Keys that the synthesizer was told to press and never to let go. Each message is heard at once.
    Keys takeHangingKeys(const char* name) {
        // Keys are told apart by channel: a key pressed as {0, 60} and released as {5, 60} stays
        // in the set. Pressing one twice leaves a single entry, which one release removes.
        Keys keys;
        for (const auto& [bytes, time] : devices.takeMessages(name, 1))
            if ((bytes[0] & 0xF0) == 0x90 && bytes[2] > 0)
                keys.emplace(bytes[0] & 0x0F, bytes[1]);
            else if ((bytes[0] & 0xE0) == 0x80)
                keys.erase({bytes[0] & 0x0F, bytes[1]});
        return keys;
    }

    // The preference names the machine's port, so it is stored and announced before the
    // application begins to follow. The audio clock then starts 1000 ahead of the system's time.
    void followMachine(const char* preference) {
        devices.plugInInput("Machine");
        SXSonopticApplication::storePreference(ZKString::createWithCString(preference), "Machine"_zk);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        application->setSyncSlave(true);
        device->now = ZKAudioTimeManager::getCurrentSystemTime() + 1000;
    }
    /// The machine goes on for half a beat until the song can follow it. The messages are sent at even intervals.
    template <class MakeMessage>
    void startByMachine(int32_t messageCount, MakeMessage makeMessage) {
        // Message n comes at start + 0.25 * n / messageCount. Of 13 messages the last one comes at
        // about 0.23, and the song must be playing by then.
        const double start = device->now;
        for (int32_t number = 0; number < messageCount; ++number) {
            device->now = start + 0.25 * number / messageCount;
            devices.setTime(device->now);
            devices.play("Machine", makeMessage(number));
            ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        }
        EXPECT_TRUE(timeManager->isPlaying());
        devices.setTime(start + 1);
        device->render(0.05);
    }
    void startByDrumMachine(uint8_t command) {
        // Thirteen messages are the command and twelve clocks, which is half a beat at the 24
        // clocks that MIDI sends for a quarter note.
        startByMachine(13, [=](int32_t number) {
            return std::vector<uint8_t>{number == 0 ? command : static_cast<uint8_t>(ZKMidiEvent::Clock)};
        });
    }

    // Leaves the song playing with key 60 pressed on channel 0. The messages up to here have been
    // taken, so what a test reads afterwards is new.
    void holdFirstNote() {
        plugIn("Keys");
        devices.setTime(1000);
        output->takeShouldSendMidi(true);
        output->rebuildMidiSendEvents();
        perform("SXStartPlayingAction");
        device->render(0.1);
        EXPECT_EQ(takeHangingKeys("Keys"), (Keys{{0, 60}}));
    }
    bool isFirstNoteLetGo() {
        // The whole message is compared. A note-on with velocity 0 or a release with another
        // velocity wouldn't be found.
        const std::vector<uint8_t> noteOff = {0x80, 60, 0};
        return std::ranges::any_of(devices.takeMessages("Keys", 128),
                                   [&](const auto& message) { return message.bytes == noteOff; });
    }

    SampleMidiDevices devices;
    SXMelodyMidiOutput* const output;
};

// "Keys" is there first and is tempting as a substitute, both when it comes and when the song
// returns to the front. Neither may replace the choice of the absent "Desk".
TEST_F(SXMidiSynthesizerTest, IsTheOneThatTheUserHasChosenWheneverItComes) {
    output->takeMidiSendPortIdentifier("Desk"_zk);
    output->takeShouldSendMidi(true);
    plugIn("Keys");
    comeToTheFront();
    EXPECT_TRUE(output->getMidiSendPortIdentifier()->isEqual("Desk"_zk));
    EXPECT_FALSE(devices.isOpen("Keys"));
    plugIn("Desk");
    EXPECT_TRUE(devices.isOpen("Desk"));
    EXPECT_FALSE(devices.isOpen("Keys"));
}

TEST_F(SXMidiSynthesizerTest, IsTheFirstOneWhereTheUserHasChosenNone) {
    output->takeShouldSendMidi(true);
    // Called after sending was switched on, so that the later check is about what plugging in does
    // by itself.
    takeUndoTitle();
    plugIn("Keys");
    EXPECT_TRUE(devices.isOpen("Keys"));
    EXPECT_FALSE(phrase->getUndoManager()->hasUncommittedChanges()) << "nobody has edited the song";
    // Switching off has to close the port, and from then on a new one mustn't be opened either.
    output->takeShouldSendMidi(false);
    EXPECT_FALSE(devices.isOpen("Keys"));
    plugIn("Desk");
    EXPECT_FALSE(devices.isOpen("Desk"));
}

// What was prepared for another channel is no longer meant.
TEST_F(SXMidiSynthesizerTest, IsLeftWithoutHangingNotesWhenItsChannelWasChangedWhileItWasSwitchedOff) {
    plugIn("Keys");
    devices.setTime(1000);
    output->takeShouldSendMidi(true);
    // These events are prepared for the old channel. Sending is then off while the channel
    // changes, and it is switched on again only after the song has started, just before the first
    // buffer.
    output->rebuildMidiSendEvents();
    output->takeShouldSendMidi(false);
    output->_setMidiSendChannel(5);
    SXMelody::flushPendingUpdates();
    perform("SXStartPlayingAction");
    output->takeShouldSendMidi(true);
    device->render(0.1);
    // Had the first buffer pressed a key on the old channel, its release would now go to the new
    // one, and takeHangingKeys() would still find the key.
    output->rebuildMidiSendEvents();
    device->render(0.1);
    perform("SXStopPlayingAction");
    output->takeShouldSendMidi(false);
    EXPECT_TRUE(takeHangingKeys("Keys").empty());
}

// Its power may come from elsewhere.
TEST_F(SXMidiSynthesizerTest, IsSilencedOnceWhenItComesBackAfterTheSongWasStopped) {
    // The notifications are fired between the two, so the application knows that the port is gone
    // while `actMeanwhile` runs.
    const auto unplugAndPlugIn = [this](const std::function<void()>& actMeanwhile) {
        devices.unplug("Keys");
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        actMeanwhile();
        plugIn("Keys");
    };
    holdFirstNote();
    plugIn("Desk");
    EXPECT_TRUE(devices.takeMessages("Keys", 0).empty()) << "it plays on";
    unplugAndPlugIn([this] { perform("SXStopPlayingAction"); });
    EXPECT_TRUE(isFirstNoteLetGo());
    // The note was let go in the round before. This time nothing is left to silence, so the first
    // message after the start has to be a note-on.
    unplugAndPlugIn([this] { application->setCurrentPosition(0); });
    perform("SXStartPlayingAction");
    device->render(0.1);
    const auto messages = devices.takeMessages("Keys", 1);
    ASSERT_FALSE(messages.empty());
    EXPECT_EQ(messages[0].bytes[0], 0x90) << "and nothing before";
}

TEST_F(SXMidiSynthesizerTest, HoldsItsNoteUntilTheSongIsStoppedWhenItComesBackBefore) {
    holdFirstNote();
    devices.unplug("Keys");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    plugIn("Keys");
    device->render(1);
    // A message that silences all keys would carry the controller number 123 in its second byte,
    // where the note's own end carries 60.
    const auto messages = devices.takeMessages("Keys", 1);
    ASSERT_FALSE(messages.empty());
    EXPECT_EQ(messages[0].bytes[1], 60) << "its end, and not that of all keys";

    // No notification is fired in between. The song stops before the application has heard that
    // the port was gone.
    devices.unplug("Keys"); // and in again at once
    perform("SXStopPlayingAction");
    plugIn("Keys");
    EXPECT_TRUE(isFirstNoteLetGo());
}

TEST_F(SXMidiSynthesizerTest, LetsGoOfANoteThatEndedWhileItWasAwayFromThePlayingSong) {
    holdFirstNote();
    devices.unplug("Keys");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // The note's end passes during this second without a port to receive it, so the release has to
    // be sent after the return.
    device->render(1);
    plugIn("Keys");
    device->render(0.1);
    const auto messages = devices.takeMessages("Keys", 1);
    ASSERT_FALSE(messages.empty());
    EXPECT_EQ(messages[0].bytes[0], 0x80);
    EXPECT_EQ(messages[0].bytes[1], 60);
}

// Both send on the same channel, as new tracks do.
TEST_F(SXMidiSynthesizerTest, HoldsANoteWhoseKeyAnotherTrackHasPlayedBeforeItWasAway) {
    // The imported note has the same key as the first track's. The note that has ended on one
    // track mustn't release the key that the other still holds.
    document->importSoundFile(writeMelody("Long.wav", ZKSoundFileWAVE, {{1, 6, 60}}));
    plugIn("Keys");
    devices.setTime(1000);
    for (SXMelodyMidiOutput* each : {output, phrase->getTrackAtIndex(1)->getMelody()->getMidiOutput()}) {
        each->takeShouldSendMidi(true);
        each->rebuildMidiSendEvents();
    }
    application->setCurrentPosition(0);
    perform("SXStartPlayingAction");
    device->render(3);
    devices.unplug("Keys");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    device->render(0.01);
    plugIn("Keys");
    device->render(0.1);
    for (const auto& [bytes, time] : devices.takeMessages("Keys", 1))
        EXPECT_FALSE(bytes[0] == 0x80 && bytes[1] == 60) << "at " << time;
}

// Of a melody that is typed in by keys, each note is heard at once.
TEST_F(SXMidiSynthesizerTest, PlaysANoteAsItWasEditedJustBeforeTheStart) {
    plugIn("Keys");
    devices.setTime(1000);
    output->takeShouldSendMidi(true);
    output->rebuildMidiSendEvents();
    SXMelody* melody = phrase->getTrackAtIndex(0)->getMelody();
    // The events were prepared with key 60, and the test doesn't rebuild them after this edit. The
    // start has to bring them up to date.
    melody->setNotesToKeyNote(melody->getMelodyNotes(), 65);
    perform("SXStartPlayingAction");
    device->render(0.1);
    EXPECT_EQ(takeHangingKeys("Keys"), (Keys{{0, 65}}));
}

TEST_F(SXMidiSynthesizerTest, PlaysTheFirstNoteOfASongThatADrumMachineStarts) {
    plugIn("Keys");
    output->takeShouldSendMidi(true);
    output->rebuildMidiSendEvents();
    followMachine("SXMidiClockMaster");
    // The song runs only after some clocks have passed, yet the note at its very beginning must
    // still be pressed.
    startByDrumMachine(ZKMidiEvent::Start);
    EXPECT_EQ(takeHangingKeys("Keys"), (Keys{{0, 60}}));
}

TEST_F(SXMidiSynthesizerTest, LeavesOutANoteInWhoseMiddleADrumMachineGoesOn) {
    document->importSoundFile(writeMelody("Long.wav", ZKSoundFileWAVE, {{0, 3, 50}}));
    SXMelodyMidiOutput* longOutput = phrase->getTrackAtIndex(1)->getMelody()->getMidiOutput();
    plugIn("Keys");
    longOutput->takeShouldSendMidi(true);
    longOutput->rebuildMidiSendEvents();
    followMachine("SXMidiClockMaster");
    // Eighteen sixteenths are 4.5 quarter notes, or 2.25 seconds at 120 beats a minute. The number
    // fits into the low seven bits, which the message carries first.
    constexpr uint8_t sixteenths = 18;
    devices.play("Machine", {ZKMidiEvent::SongPosition, sixteenths, 0});
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // If Continue began here instead of at the position sent before, key 50 would be pressed and
    // found.
    application->setCurrentPosition(0); // where the user has looked for something meanwhile
    startByDrumMachine(ZKMidiEvent::Continue);
    EXPECT_EQ(takeHangingKeys("Keys"), Keys());
}

TEST_F(SXMidiSynthesizerTest, PlaysTheFirstNoteOfASongThatTimeCodeStarts) {
    plugIn("Keys");
    output->takeShouldSendMidi(true);
    output->rebuildMidiSendEvents();
    followMachine("SXMTCMaster");
    startByMachine(25, [](int32_t number) {
        ZKSmpteTime frame;
        // Eight quarter frames carry one time and last two frames, 0.08 seconds at 25 frames a
        // second. The integer division gives messages 0 to 7 the time 0, 8 to 15 the time 0.08,
        // and message 24 the time 0.24.
        ZKAudioSecondsToSmpte(&frame, number / 8 * 0.08, ZKSmpte25);
        std::vector<uint8_t> bytes(2);
        ZKMidiMakeQuarterFrame(bytes.data(), number % 8, frame);
        return bytes;
    });
    EXPECT_EQ(takeHangingKeys("Keys"), (Keys{{0, 60}}));
}

TEST_F(SXMidiSynthesizerTest, FallsSilentWithATrackThatIsRemovedAndPlaysItAgainOnceThatIsBack) {
    plugIn("Keys");
    output->takeShouldSendMidi(true);
    // With a second track, the song isn't empty while the first one is gone.
    phrase->addNewTrack();
    takeUndoTitle();
    SXTrack* track = phrase->getTrackAtIndex(0);
    phrase->removeTrack(track);
    EXPECT_FALSE(devices.isOpen("Keys"));
    phrase->getUndoManager()->undo();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // `output` belongs to this very track, so undo must bring back the same object and not a copy.
    ASSERT_EQ(phrase->getTrackAtIndex(0), track);
    EXPECT_TRUE(devices.isOpen("Keys"));
}

// Its first clock comes after our first buffers.
TEST_F(SXMidiSynthesizerTest, PlaysTheFirstNoteOfASongThatWaitsForADrumMachine) {
    plugIn("Keys");
    output->takeShouldSendMidi(true);
    output->rebuildMidiSendEvents();
    followMachine("SXMidiClockMaster");
    for (const double latency : {0.0, 0.1})
        for (const double countIn : {0.015, 0.5}) {
            SCOPED_TRACE(latency);
            const double start = device->now;
            devices.setTime(start);
            devices.play("Machine", {ZKMidiEvent::Start});
            ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
            device->now = start + latency;
            // The machine's time is the device's less the latency. With a count-in of 0.5, buffers
            // are rendered for half a second without a clock, then for 0.3 more with one every
            // 0.0208, 24 to a beat of half a second.
            for (double nextClock = start + countIn; device->now - latency < start + countIn + 0.3;) {
                for (; nextClock <= device->now - latency; nextClock += 0.5 / 24) {
                    devices.setTime(nextClock);
                    devices.play("Machine", {ZKMidiEvent::Clock});
                }
                device->renderNextBuffer();
            }
            devices.setTime(device->now + 1);
            EXPECT_EQ(takeHangingKeys("Keys"), (Keys{{0, 60}})) << countIn;
            application->stopPlaying();
            devices.play("Machine", {ZKMidiEvent::Stop});
            ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
            devices.setTime(device->now + 2);
            // The result is dropped. It only clears away what stopping has sent, before the next
            // round counts its keys.
            takeHangingKeys("Keys");
            // The MIDI clock was last set 2 ahead. Going on by 3 keeps it from running backwards
            // when the next round sets it to its start.
            device->now += 3;
        }
}

} // namespace
