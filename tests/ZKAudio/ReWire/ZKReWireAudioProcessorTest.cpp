/*
 * Drives the ReWire processor against the sample library, with a manual timer and a null device in
 * place of real time and sound. play() reads one buffer at a given time and beat, during which the
 * device receives its input and hands over requests; becomeIdle() then lets the main thread's side
 * act on them. The library's synthesizer and the default transport outlast each test, so the
 * fixture sets them up and clears them again.
 */
#include "ZKAudio/ReWire/ZKReWireAudioProcessor.h"
#include "ZKAudio/Devices/ZKAudioNullDevice.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Midi/ZKMidiQueue.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/ReWire/SampleReWire.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using namespace SampleReWire;

class ZKReWireAudioProcessorTest : public Test {
protected:
    ZKReWireAudioProcessorTest() {
        // Clears what an earlier test has left in the shared synthesizer, before the library can
        // be asked for anything.
        synthesizer = {};
        Library::install(&library);
        ZKTimerService::installService(&timers);
        ZKAudioDevice::setDefaultDevice(device);
        transport->setCurrentTimeStamp(timeStamp);
        transport->setTimeEnvironment(environment);
    }
    ~ZKReWireAudioProcessorTest() override {
        // A device that refuses to close would make closeAllDevices() fail, and the devices have
        // to be closed while the library is still installed.
        synthesizer.lastsOn = false;
        transport->stop();
        EXPECT_TRUE(ZKReWireAudioProcessor::closeAllDevices());
        // The transport lives on after the fixture, so it must let go of the environment and the
        // time stamp made for this test.
        transport->setTimeEnvironment(nullptr);
        transport->forgetTimeStamp(timeStamp);
        ZKTimerService::installService(nullptr);
        Library::install(nullptr);
    }

    ZKReWireAudioProcessor* getSynth() {
        // Asking for the list is what opens the devices. Without it the search by name finds
        // nothing, as the first test shows.
        ZKReWireAudioProcessor::getProcessors();
        return ZKReWireAudioProcessor::getProcessorWithName("Synth"_zk);
    }
    /// The first samples of two channels.
    std::pair<float, float> play(double time, double beat, int32_t channel = 0) {
        // Calls with the same time belong to the same buffer; a new time makes the device play
        // again.
        timeStamp->setSystemTime(time);
        timeStamp->setBeat(beat);
        std::vector<float> left(10), right(10);
        float* out[] = {left.data(), right.data()};
        getSynth()->readChannels(out, channel, ZKAudioStereo, 10);
        // Takes the left channel at its first frame and the right one at its last, so a right
        // channel filled only in part would show.
        return {left[0], right[9]};
    }
    void becomeIdle() {
        // First the timers that have become due, then the requests to the transport that they may
        // have left behind.
        timers.advance(0.1);
        transport->executeRequests();
    }

    // Declared first and hence destroyed last, after all the other members.
    const ZKPoolScope pool;
    ZKManualTimerService timers;
    ZKAudioTimeManager* const transport = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKRef<ZKAudioNullDevice> device = ZKNew<ZKAudioNullDevice>();
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
    const ZKRef<ZKAudioTimeEnvironment> environment = ZKNew<ZKAudioTimeEnvironment>();
};

TEST_F(ZKReWireAudioProcessorTest, OpensAllDevicesButTheApplicationsOwn) {
    EXPECT_EQ(ZKReWireAudioProcessor::getProcessorWithName("Synth"_zk), nullptr) << "nobody has asked for devices yet";
    // The library reports two devices; the one with the application's own name is left out.
    ASSERT_EQ(ZKReWireAudioProcessor::getProcessors()->getCount(), 1);
    ZKReWireAudioProcessor* synth = getSynth();
    EXPECT_EQ(synth->getOutputChannelCount(), 4);
    EXPECT_EQ(textOf(synth->getChannelNameAtIndex(3)), "Out 4");
    EXPECT_FALSE(synth->getChannelNameAtIndex(4));
    EXPECT_TRUE(synth->isChannelInStereoPair(1));
    EXPECT_FALSE(synth->isChannelInStereoPair(2));
    EXPECT_THROW(synth->setChannelEnabled(256, true), ZKException*);
}

TEST_F(ZKReWireAudioProcessorTest, StaysWithoutDevicesWhenTheLibraryRefuses) {
    synthesizer.openResult = Library::heldByAnotherMixer;
    EXPECT_EQ(ZKReWireAudioProcessor::getProcessors()->getCount(), 0);
    synthesizer.openResult = Library::success;
    // The refusal is remembered: although the library would open now, it is not tried a second
    // time.
    EXPECT_EQ(ZKReWireAudioProcessor::getProcessors()->getCount(), 0);
}

TEST_F(ZKReWireAudioProcessorTest, PlaysOncePerBufferForAllWhoRead) {
    getSynth()->setAllChannelsEnabled(true);
    environment->setTempo(97.5);
    environment->setTimeSignature(3, 8);
    EXPECT_EQ(play(1, 2.5), std::pair(1.f, 2.f));
    // This reads channels 2 and 3 of the buffer that the line before has made the device play,
    // hence the drive count of 1. Channel 3 holds 99 but was not marked as rendered.
    EXPECT_EQ(play(1, 2.5, 2), std::pair(3.f, 0.f)) << "a channel that the device has left out is silent";
    EXPECT_EQ(synthesizer.driveCount, 1);
    const Library::Input& input = synthesizer.input;
    // Positions count 15360 to the beat: 2.5 * 15360 = 38400. The tempo is in thousandths, so 97.5
    // becomes 97500.
    EXPECT_EQ(input.position, 38400);
    EXPECT_EQ(input.tempo, 97500);
    // Puts 3/8 into one number, 3 * 10 + 8.
    EXPECT_EQ(input.numerator * 10 + input.denominator, 38);
    EXPECT_EQ(input.playMode, Library::Input::Stopped);
    // One bit for each of the four enabled channels.
    EXPECT_EQ(input.requestedChannels[0], 0xFFFFFFFFU & 0xF);
}

TEST_F(ZKReWireAudioProcessorTest, StartsAnewWhereTheSongJumpsBack) {
    getSynth()->setChannelEnabled(0, true);
    transport->play(ZKAudioTimeManager::Asynchronous);
    std::vector<int32_t> modes;
    double time = 0;
    // Each beat is a buffer of its own. The first one starts at its position, 4 to 5 goes on, 5 to
    // 1 is a jump back and starts anew, and 1 to 2 goes on again.
    for (const double beat : {4., 5., 1., 2.}) {
        play(++time, beat);
        modes.push_back(synthesizer.input.playMode);
    }
    using enum Library::Input::PlayMode;
    EXPECT_THAT(modes, ElementsAre(StartsAtPosition, Playing, StartsAtPosition, Playing));
}

TEST_F(ZKReWireAudioProcessorTest, LetsThePanelMoveTheTransport) {
    getSynth()->setChannelEnabled(0, true);
    // The values use the units of the input: 88500 is a tempo of 88.5, 15360 * 3 is beat 3, and
    // the loop runs from beat 1 to beat 2 and is switched on. The unknown type 77 must not keep
    // the Play after it from being obeyed.
    synthesizer.requests = {{.type = Event::Tempo, .values = {88500}},
                            {.type = Event::Locate, .values = {15360 * 3}},
                            {.type = Event::Loop, .values = {15360, 30720, 1}},
                            {.type = 77},
                            {.type = Event::Play}};
    // The requests come in with the buffer, but their effect on the transport is looked for after
    // becomeIdle().
    play(1, 0);
    becomeIdle();
    EXPECT_EQ(transport->getTempo(), 88.5);
    EXPECT_EQ(transport->getPlayRangeStart()->getBeat(), 3);
    EXPECT_EQ(transport->getCycleEnd()->getBeat(), 2);
    EXPECT_EQ(transport->getCycleMode(), 1);
    EXPECT_TRUE(transport->isPlaying());
    synthesizer.requests = {{.type = Event::Stop}};
    play(2, 0);
    becomeIdle();
    EXPECT_FALSE(transport->isPlaying());
    // The loop was switched on in the shared transport and would otherwise reach the tests that
    // follow.
    transport->_setCycleMode(0);
}

TEST_F(ZKReWireAudioProcessorTest, RestsWithoutAChannel) {
    getSynth();
    synthesizer.requests = {{.type = Event::Play}};
    // With no channel enabled nobody reads the device, so the timer drives it instead, once per
    // call and with 0 frames. Its request to play is not followed.
    becomeIdle();
    becomeIdle();
    EXPECT_EQ(synthesizer.driveCount, 2);
    EXPECT_EQ(synthesizer.input.frames, 0);
    EXPECT_FALSE(transport->isPlaying());
}

TEST_F(ZKReWireAudioProcessorTest, SendsMidiToTheChannelsThatTheDeviceNames) {
    EXPECT_EQ(ZKReWireAudioProcessor::updateAllMidiChannelNames()->getCount(), 0) << "no channel sounds";
    getSynth()->setChannelEnabled(0, true);
    const ZKList* names = ZKReWireAudioProcessor::updateAllMidiChannelNames();
    ASSERT_EQ(names->getCount(), 2);
    // The name is made of the bus, the channel's name, its index and the device.
    EXPECT_EQ(textOf(names->getObjectAtIndex<ZKString>(0)), "Keys Bass Channel 0 - Synth");
    EXPECT_EQ(ZKReWireAudioProcessor::findMidiQueueForChannelName("Organ"_zk), nullptr);

    const auto send = [&](const char* name, int32_t key, double frame) {
        // The buffer starts at 7 s, so an event's frame is its distance from there times the
        // sample rate.
        const double time = 7 + frame / getSynth()->getSampleRate();
        ZKReWireAudioProcessor::findMidiQueueForChannelName(ZKString::createWithCString(name))
            ->receivePacket(ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createNoteOn(5, key, 100), time));
    };
    send("Keys Bass Channel 0 - Synth", 40, 8.5);
    send("Keys Lead Channel 1 - Synth", 60, 2.5);
    send("Keys Lead Channel 1 - Synth", 61, 5000);
    send("Keys Drums Channel 9 - Synth", 36, 0);
    play(7, 0);
    std::string received;
    for (const Event& event : synthesizer.received)
        received += std::to_string(event.bus) + '/' + std::to_string(event.channel) + ' ' +
                    std::to_string(event.bytes[1]) + '@' + std::to_string(event.values[0]) + ' ';
    // The events are sorted by time, not by the order of sending, and fractions are cut: 2.5
    // becomes frame 2 and 8.5 frame 8. Frame 5000 lies behind the buffer of 10 and moves to its
    // last frame, 9. The note for channel 9, which the device does not name, is missing.
    EXPECT_EQ(received, "2/1 60@2 2/0 40@8 2/1 61@9 ");
}

TEST_F(ZKReWireAudioProcessorTest, ReadsTheNamesAgainWhenTheDeviceHasChangedThem) {
    getSynth()->setChannelEnabled(0, true);
    EXPECT_EQ(getSynth()->getMidiChannelNames()->getCount(), 2);
    synthesizer.isMidiNamed = false;
    synthesizer.requests = {{.type = Event::BusesDidChange}};
    play(1, 0);
    // The old names still hold here: the news arrived with the audio buffer, and the device is
    // asked again when idle.
    EXPECT_EQ(getSynth()->getMidiChannelNames()->getCount(), 2);
    becomeIdle();
    EXPECT_EQ(getSynth()->getMidiChannelNames()->getCount(), 0);
}

TEST_F(ZKReWireAudioProcessorTest, ClosesPanelsAndDevices) {
    const ZKRef<ZKReWireAudioProcessor> synth = getSynth();
    synth->launchPanelApplication();
    EXPECT_TRUE(synth->isPanelApplicationLaunched());
    synthesizer.lastsOn = true;
    EXPECT_FALSE(ZKReWireAudioProcessor::closeAllDevices());
    // The panel is told to quit even though the device then refuses to close.
    EXPECT_FALSE(synthesizer.isPanelOpen);
    synthesizer.lastsOn = false;
    EXPECT_TRUE(ZKReWireAudioProcessor::closeAllDevices());
    // Filled with 1, so that the zero below proves that the closed processor writes silence and
    // does not leave the buffer as it was.
    std::vector<float> samples(10, 1.f);
    float* out[] = {samples.data()};
    synth->readChannels(out, 0, ZKAudioMono, 10);
    EXPECT_EQ(samples[0], 0) << "a track may still hold it";
}

} // namespace
