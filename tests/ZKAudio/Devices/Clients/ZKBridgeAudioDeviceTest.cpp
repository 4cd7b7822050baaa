/*
 * Plays the host's part against the bridge device, which answers render requests with sound and
 * passes the host's transport, cycle and recording settings on. Messages are built byte by byte
 * and sent to the device's port, and the answer is read back at fixed offsets. Requests in the
 * other direction go to a SamplePortHost. The device must be open and the mixer playing before
 * sound can come. What the host changes in the transport or the mixer shows up while the test's
 * thread handles events, hence the calls of wait().
 */
#include "ZKAudio/Devices/Clients/ZKBridgeAudioDevice.h"

#include "SampleHosts.h"

#include <gmock/gmock.h>
#include <thread>

namespace bridge {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr const char* hostPort = "SonopticBridge2HostKey";
constexpr const char* systemPort = "SonopticBridge2ClientKey";

// The values go into the message at offset 4, so the order of the names is part of the format.
enum Sent : uint32_t { Stop, Render, Continue, TrackConfiguration, RecordedSound, TrackNamesWanted };

// The default length of 92 ends just behind the last field of a render request, 88 + 4. A length
// of 24 is the shortest that the field at 16 leaves unchanged, since set() makes a shorter message
// grow.
SampleMessage makeMessage(uint32_t kind, size_t length = 92) {
    return SampleMessage(length).set(0, 0x30001u).set(4, kind).set(16, 44100.0);
}

// Bit n of the track mask stands for the mixer's track n + 1, as counting starts behind the track
// at index 0. The flag is widened to uint32_t because set() writes as many bytes as its argument
// has, and a bool would fill just one.
SampleMessage makeRender(bool isPlaying, double beat = 0, uint32_t trackMask = 0xFFFF, uint32_t frames = 512) {
    return makeMessage(Render)
        .set(24, beat)
        .set(32, trackMask)
        .set(36, frames)
        .set(44, uint32_t(isPlaying))
        .set(68, 120.0)
        .set(84, 4u)
        .set(88, 4u);
}

SampleMessage ask(const SampleMessage& message) { return SamplePortHost::ask(systemPort, message); }

/// The archived object of a request.
std::string textOf(const SampleMessage& request) {
    // A request has 4096 bytes however short its text is. The word at 4 tells how many bytes count
    // from offset 8 on.
    EXPECT_EQ(request.length(), 4096u);
    EXPECT_EQ(request.word(0), 0x30001u);
    return {request.bytes.begin() + 8, request.bytes.begin() + 8 + request.word(4)};
}

// Hardware that is there, and pulls when the test says so.
class Loudspeakers : public ZKAudioNullDevice {
public:
    ZKString* getDeviceName() override { return "Loudspeakers"_zk; }
    bool isOffline() override { return false; }
    int32_t getMaximumOutputChannelCount() override { return 2; }
    // One sample is enough, as the tracks play a constant level.
    float getOutput(int32_t channel) const { return _deviceOutputBuffers[channel][0]; }
};

class ZKBridgeAudioDeviceTest : public ClientDeviceTest {
protected:
    ZKBridgeAudioDeviceTest() { ZKTimerService::installService(&timers); }
    // The device is closed before the mixer lets go of it, and the timer service goes last, so
    // that stopping and closing still find it installed.
    ~ZKBridgeAudioDeviceTest() override {
        stop();
        device->close();
        mixer->setDevice(nullptr);
        ZKAudioDevice::getRegisteredDevices()->removeAllObjects();
        ZKTimerService::installService(nullptr);
    }

    // The assertion leaves this helper, not the test that called it.
    void open() {
        device->open();
        ASSERT_TRUE(device->isOpen());
        play(device);
    }
    /// The host starts, and gets its first sound.
    SampleMessage start() {
        SampleMessage sound;
        // ask() holds its thread until the answer is there, while the transport starts as this
        // thread handles events in wait(). Asking from here would keep the two waiting for each
        // other.
        std::thread bridge([&] { ZKEnter([&] { sound = ask(makeRender(true, 4)); }); });
        // Not fatal, so that join() is reached on failure too: destroying a thread that is still
        // joinable ends the program.
        EXPECT_TRUE(wait([&] { return transport->isPlaying(); }));
        bridge.join();
        return sound;
    }

    ZKManualTimerService timers;
    const ZKRef<ZKBridgeAudioDevice> device = ZKNew<ZKBridgeAudioDevice>();
};

TEST_F(ZKBridgeAudioDeviceTest, AnswersWithTheSoundOfEachTrack) {
    addTrack(0.25F, ZKAudioMono, "Bass");
    addTrack(0.5F, ZKAudioStereo, "Strings")->setGainFloatValue(0.5F);
    addTrack(0.75F, ZKAudioMono, "Muted")->setIsMuted(true);
    addTrack(1, ZKAudioMono, "Unwanted");
    open();
    start();
    // The mask lets tracks 0 to 2 through. The muted one sends nothing, and "Unwanted" has bit 3,
    // so one mono and one stereo track make three entries.
    const SampleMessage sound = ask(makeRender(true, 4, 0b0111));
    constexpr size_t entryLength = 20 + 4 * 512;
    ASSERT_EQ(sound.length(), 3 * entryLength);
    const struct {
        uint32_t track;
        uint32_t channel;
        float level;
    } entries[] = {{0, 0, 0.25F}, {1, 0, 0.25F}, {1, 1, 0.25F}};
    uint32_t remaining = 3;
    for (const auto& entry : entries) {
        // The first word of an entry tells how many follow it. The start is worked out before the
        // count goes down: 0, 2068 and 4136, with 2, 1 and 0 entries to follow.
        const size_t start = (3 - remaining) * entryLength;
        EXPECT_EQ(sound.word(start), --remaining);
        EXPECT_EQ(sound.word(start + 4), entry.track);
        EXPECT_EQ(sound.word(start + 8), entry.channel);
        EXPECT_EQ(sound.word(start + 12), 0u);
        EXPECT_EQ(sound.word(start + 16), 512u);
        EXPECT_EQ(sound.sample(start + entryLength - 4), entry.level);
    }
    // Nothing was left over, so there is nothing to continue. The next request wants 2049 frames,
    // one more than the 2048 that are still answered.
    EXPECT_EQ(ask(makeMessage(Continue)).length(), 0u);
    EXPECT_EQ(ask(makeRender(true, 4, 0xFFFF, 2049)).length(), 0u);
}

TEST_F(ZKBridgeAudioDeviceTest, MovesFadersOfTracksWithoutAClick) {
    ZKAudioMixerTrack* bass = addTrack(1, ZKAudioMono, "Bass");
    ZKAudioMixerTrack* strings = addTrack(1, ZKAudioStereo, "Strings");
    open();
    start();
    // This buffer settles both tracks at their old level. The next one must then glide from 1 at
    // its first sample to the new value at its last.
    ask(makeRender(true, 4, 0b0011));
    bass->setGainFloatValue(0.2F);
    strings->setPanFloatValue(1);
    const SampleMessage sound = ask(makeRender(true, 4, 0b0011));
    constexpr size_t entryLength = 20 + 4 * 512;
    ASSERT_EQ(sound.length(), 3 * entryLength);
    EXPECT_NEAR(sound.sample(20), 1, 0.01F);
    EXPECT_NEAR(sound.sample(entryLength - 4), 0.2F, 1e-6F);
    EXPECT_NEAR(sound.sample(entryLength + 20), 1, 0.01F);
    // With the pan fully right, the left channel of "Strings" falls to 0. It is the second entry,
    // so its last sample lies right before 2 * entryLength.
    EXPECT_NEAR(sound.sample(2 * entryLength - 4), 0, 1e-6F);
}

TEST_F(ZKBridgeAudioDeviceTest, LetsTheHostFetchWhatDoesNotFit) {
    for (int32_t track = 0; track < 17; ++track)
        addTrack(0.5F, ZKAudioStereo, "Strings");
    open();
    start();
    constexpr size_t entryLength = 20 + 4 * 2048;
    // The mask has 16 bits, so the 17th track is left out and 16 stereo tracks make 32 entries.
    // Eight of them fit into one answer, and the first tells of 31 to follow.
    SampleMessage sound = ask(makeRender(true, 4, 0xFFFF, 2048));
    EXPECT_EQ(sound.length(), 8 * entryLength);
    EXPECT_EQ(sound.word(0), 31u);
    EXPECT_EQ(ask(makeMessage(Continue)).length(), 8 * entryLength);
    // Tracks 0 to 7 have been fetched. Removing from index 10 on leaves track 8, at index 9, as
    // the last one. The host still gets the 16 entries it was promised: two with sound for track
    // 8, and 14 bare headers of 20 bytes for tracks 9 to 15.
    while (mixer->getNumberOfTracks() > 10)
        mixer->_removeTrack(mixer->getTrackAtIndex(10));
    sound = ask(makeMessage(Continue));
    EXPECT_EQ(sound.word(4), 8u);
    EXPECT_EQ(sound.length(), 2 * entryLength + 14 * 20); // the other tracks are gone
    EXPECT_EQ(sound.word(sound.length() - 20), 0u);
    EXPECT_EQ(ask(makeMessage(Continue)).length(), 0u);
}

TEST_F(ZKBridgeAudioDeviceTest, FollowsTheHost) {
    addTrack(0.5F, ZKAudioMono, "Bass");
    open();
    EXPECT_EQ(transport->getClientMode(), ZKAudioTimeManager::BridgeClient);
    transport->setCycleRange(sampleBeat(2), sampleBeat(6));
    transport->setCycleMode(1);
    EXPECT_GT(start().length(), 0u);
    EXPECT_EQ(transport->getPlayRangeStart()->getBeat(), 4);
    EXPECT_EQ(transport->getTempo(), 120);
    // A tempo of 0 changes nothing, so 120 stays. The cycle is switched on at 48 and runs from 8
    // to 16.
    ask(makeRender(true).set(68, 0.0).set(48, 1u).set(52, 8.0).set(60, 16.0));
    ASSERT_TRUE(wait([&] { return transport->getCycleEnd()->getBeat() == 16; }));
    EXPECT_EQ(transport->getTempo(), 120);
    ask(makeRender(true)); // the host has no range any more
    ASSERT_TRUE(wait([&] { return transport->getCycleMode() == 0; }));
    // Losing the range switches the cycle off but leaves its ends where they were.
    EXPECT_EQ(transport->getCycleEnd()->getBeat(), 16);

    ask(makeMessage(Stop));
    ASSERT_TRUE(wait([&] { return !transport->isPlaying(); }));
    EXPECT_EQ(ask(makeRender(false)).length(), 0u);
}

TEST_F(ZKBridgeAudioDeviceTest, RecordsWhatTheHostSends) {
    addTrack(0, ZKAudioMono, "Guitar");
    addTrack(0, ZKAudioMono, "Piano");
    mixer->setRecordingSampleFormat(ZKAudioFloat32);
    open();
    mixer->setRecordsOnlyWhilePlaying(true);
    // Bit 1 stands for the second track, at index 2 in the mixer. It was added as mono, so being
    // stereo afterwards is the host's doing.
    ask(makeMessage(TrackConfiguration, 36).set(8, 0b10u).set(12, 0b10u).set(32, 0b11u));
    ASSERT_TRUE(wait([&] { return mixer->getTrackAtIndex(2)->isRecording(); }));
    EXPECT_FALSE(mixer->getTrackAtIndex(1)->isRecording());
    EXPECT_EQ(mixer->getTrackAtIndex(2)->getChannelFormat(), ZKAudioStereo);
    EXPECT_EQ(mixer->getRecordingMode(), ZKAudioMixer::PunchRecording);
    mixer->setRecordingDirectory(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder.path())));
    start();

    // There is room for 8 samples behind the 92 bytes, whatever number of frames the message
    // claims.
    const auto makeSound = [](uint32_t toldFrames) {
        return makeMessage(RecordedSound, 92 + 4 * 8).set(12, 0b10u).set(36, toldFrames).set(40, 1u).set(92, 0.25F);
    };
    ask(makeSound(8));
    ask(makeSound(9)); // one more than there is
    // Four bytes for each of these frames make 2^32, which is 0 in 32 bits. A length check done in
    // 32 bits would let the message through.
    ask(makeSound(0x40000000));
    ask(makeMessage(Stop));
    ASSERT_TRUE(wait([&] { return mixer->getTrackAtIndex(2)->hasRecordedSoundFiles(); }));
    const ZKRef<ZKSoundFile> recorded = mixer->getTrackAtIndex(2)->takeRecordedSoundFile();
    EXPECT_EQ(recorded->getSampleCount(), 8);
    EXPECT_EQ(recorded->getChannelCount(), 2);
}

TEST_F(ZKBridgeAudioDeviceTest, TellsTheHostWhatIsOpen) {
    SamplePortHost host(hostPort, [](const SampleMessage&) { return SampleMessage(4).set(0, 2u); });
    EXPECT_TRUE(ZKBridgeAudioDevice::isClientRequestedByHost());
    EXPECT_TRUE(ZKBridgeAudioDevice::isDocumentRequestedByHost());
    // Taking the requests also clears them, so each call covers what happened since the last one.
    // Any number other than one comes back as text and shows in the failure.
    const auto takeText = [&] {
        const std::vector<SampleMessage> requests = host.takeRequests();
        return requests.size() == 1 ? textOf(requests.front()) : std::to_string(requests.size()) + " requests";
    };
    // Two questions, but one request: the second is answered from what the host said to the first.
    EXPECT_THAT(takeText(), HasSubstr("ZKBridge2ClientRequestStartup"));
    device->showNoDocument(); // which nobody hears: the device is closed
    open();
    device->showDocument(ZKFilePath::createWithPosixPath("/songs/New.sxd"_zk));
    EXPECT_THAT(takeText(), HasSubstr("/songs/New.sxd"));
    device->showDocument(nullptr);
    EXPECT_THAT(takeText(), HasSubstr("ZKBridge2ClientRequestNoPath"));
    device->showNoDocument();
    EXPECT_THAT(takeText(), HasSubstr("ZKBridge2ClientRequestNoDoc"));
    ZKAudioMixerTrack* track = addTrack(0, ZKAudioMono, "Guitar");
    device->showTrackCount(mixer);
    EXPECT_THAT(takeText(), HasSubstr("1"));
    device->showTracks(mixer);
    EXPECT_THAT(takeText(), HasSubstr("Guitar"));
    // A title of 5000 characters cannot fit into a request of 4096 bytes, and nothing is sent
    // instead of a part.
    track->setTitle(ZKString::createWithCString(std::string(5000, 'x').c_str()));
    device->showTracks(mixer);
    EXPECT_EQ(takeText(), "0 requests");

    start();
    timers.advance(1);
    EXPECT_EQ(takeText(), "0 requests");
    // The timer is moved by hand, but the host's silence is measured in real time, so the test has
    // to sleep. The tick right after a render sent nothing.
    ZKThread::sleepForSeconds(1.6); // and the host says nothing
    timers.advance(1);
    EXPECT_THAT(takeText(), HasSubstr("ZKBridge2ClientRequestNewState"));
}

TEST_F(ZKBridgeAudioDeviceTest, PlaysThroughTheOwnHardwareWithoutTheHost) {
    const ZKRef<Loudspeakers> loudspeakers = ZKNew<Loudspeakers>();
    ZKAudioDevice::registerDevice(loudspeakers);
    addTrack(0.5F, ZKAudioStereo, "Strings");
    open();
    ZKBridgeAudioDevice::setPlaysLocally(true);
    transport->setPlayRange(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
    transport->play(ZKAudioTimeManager::Asynchronous);
    ASSERT_TRUE(loudspeakers->isRunning());
    // The loudspeakers render when told to, so one call gives one buffer to look at.
    loudspeakers->renderNextBuffer();
    EXPECT_EQ(loudspeakers->getOutput(0), 0.5F);
    EXPECT_EQ(loudspeakers->getOutput(1), 0.5F);
    EXPECT_EQ(ask(makeRender(false)).length(), 0u);

    transport->stop();
    // Once stopped, the hardware rests but the mixer goes on running, ready for the host again.
    EXPECT_FALSE(loudspeakers->isRunning());
    EXPECT_TRUE(mixer->isRunning());
    ZKBridgeAudioDevice::setPlaysLocally(false);
    EXPECT_GT(start().length(), 0u);
}

TEST_F(ZKBridgeAudioDeviceTest, LetsDamagedMessagesPass) {
    open();
    // Cut to 24 bytes, a render request lacks even its number of frames at 36. The last two kinds
    // do not exist.
    for (const uint32_t kind : {1u, 3u, 4u, 99u, 0xFFFFFFFFu})
        EXPECT_EQ(ask(makeMessage(kind, 24)).length(), 0u);
    EXPECT_EQ(ask(SampleMessage(3)).length(), 0u);
    EXPECT_EQ(ask(makeRender(false, 0, 0, 0xFFFFFFFF)).length(), 0u);
    // This one is whole and asks to play, but has another version. The transport standing still
    // below shows that it was ignored.
    EXPECT_EQ(ask(makeRender(true).set(0, 0x30002u)).length(), 0u);
    EXPECT_FALSE(transport->isPlaying());
}

} // namespace bridge
