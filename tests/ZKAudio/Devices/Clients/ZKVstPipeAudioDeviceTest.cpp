/*
 * Drives a pipe device from both ends: the inherited mixer supplies the tracks, while a sample
 * host exchanges binary messages with the device. Render and TrackConfiguration go in, Audio,
 * Startup and Request come out, and the values are checked at fixed byte offsets. Some tests skip
 * the pipes and call applyTrackConfiguration or makeRoomForMessage directly. What the host sends
 * takes effect in its own time, so the tests poll with wait before they check the state.
 */
#include "ZKAudio/Devices/Clients/ZKVstPipeAudioDevice.h"

#include "SampleHosts.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

namespace vstPipe {

using testing::ElementsAre;

// Both enums are named from the device's side: the test host receives what is Sent and sends what
// is Received. They count from 0 and from 1, so the same number means different things in each
// direction.
enum Sent : uint32_t { Startup, Audio, Request };
enum Received : uint32_t { HostStopped = 1, Render, RecordedSound, TrackConfiguration, TimeMap };

class ZKVstPipeAudioDeviceTest : public ClientDeviceTest {
protected:
    ~ZKVstPipeAudioDeviceTest() override {
        stop();
        device->close();
    }

    static SampleMessage makeRender(bool isPlaying) {
        // The offsets are the message layout: the sample rate as a double at 48, the playing flag
        // at 60, and at 64 a mark that the Audio reply repeats at 20.
        return SampleMessage(72).set(48, 44100.0).set(60, uint32_t(isPlaying)).set(64, 0xAAAAu);
    }
    ZKAudioMixerTrack* getTrack(int32_t index) { return mixer->getTrackAtIndex(index); }

    const ZKRef<ZKVstPipeAudioDevice> device = ZKNew<ZKVstPipeAudioDevice>();
};

TEST_F(ZKVstPipeAudioDeviceTest, SendsTheSoundOfEachTrack) {
    for (const float level : {0.1F, 0.2F, 0.3F})
        addTrack(level, ZKAudioMono, "Voice");
    addTrack(0.4F, ZKAudioStereo, "Piano");
    addTrack(0.5F, ZKAudioMono, "Silent");
    device->open();
    play(device);
    // Bit n stands for track n + 1. The masks say which tracks are wanted, which are stereo and
    // which record: 0b01000 makes track 4 stereo, and the missing bit 4 mutes track 5.
    device->applyTrackConfiguration(0b01111, 0b01000, 0);
    EXPECT_TRUE(getTrack(5)->isMuted());

    SampleStreamHost host("vprx", "vptx");
    ASSERT_TRUE(host.send(Render, makeRender(false)));
    // A chunk is a header of 16 bytes and 2048 floats of one channel. Three mono tracks and a
    // stereo one need five channels: four come in the first message and the fifth in the second.
    constexpr size_t chunkLength = 16 + 4 * 2048;
    const SampleMessage first = host.receive(Audio);
    ASSERT_EQ(first.length(), 96 + 4 * chunkLength);
    EXPECT_EQ(first.word(20), 0xAAAAu);
    const std::vector<uint8_t> counts(&first.bytes[32], &first.bytes[37]);
    const std::vector<uint8_t> channels(&first.bytes[64], &first.bytes[69]);
    EXPECT_THAT(counts, ElementsAre(1, 1, 1, 2, 0));
    EXPECT_THAT(channels, ElementsAre(2, 3, 4, 0, 0)); // stereo comes first
    for (uint32_t chunk = 0; chunk < 4; ++chunk) {
        const size_t start = 96 + chunk * chunkLength;
        // The chunks keep the order of the tracks, not of the channels: 2, 3, 4 and 0 for the
        // levels 0.1 to 0.4. Channel 1, the other half of the piano, comes in the second message.
        EXPECT_EQ(first.word(start + 4), (chunk + 2) % 5);
        EXPECT_EQ(first.word(start + 12), 2048u);
        EXPECT_EQ(first.sample(start + chunkLength - 4), 0.1F * static_cast<float>(chunk + 1));
    }
    const SampleMessage second = host.receive(Audio);
    ASSERT_EQ(second.length(), 96 + chunkLength);
    EXPECT_EQ(second.word(96 + 4), 1u);
}

TEST_F(ZKVstPipeAudioDeviceTest, GivesTracksChannelsAsLongAsThereAreSome) {
    for (int32_t track = 1; track < 19; ++track)
        addTrack(0, ZKAudioMono, "Track");
    play(device);
    device->applyTrackConfiguration(0x3FFFF, 0xFFFF, 0b10);
    EXPECT_EQ(getTrack(1)->getOutFirstChannel(), 0);
    // Tracks 1 to 15 take pairs, so track 15 starts at 2 * 14 = 28. Track 16 would need 30 and 31
    // and is muted, but the mono track 17 can still take 30.
    EXPECT_EQ(getTrack(15)->getOutFirstChannel(), 28);
    EXPECT_EQ(getTrack(15)->getChannelFormat(), ZKAudioStereo);
    EXPECT_TRUE(getTrack(16)->isMuted());
    EXPECT_EQ(getTrack(17)->getOutFirstChannel(), 30);
    EXPECT_TRUE(getTrack(18)->isMuted()); // the last channel stays free
    EXPECT_TRUE(getTrack(2)->isRecording());
    EXPECT_EQ(mixer->getRecordingMode(), ZKAudioMixer::PunchRecording);
    device->applyTrackConfiguration(0, 0, 0);
    EXPECT_FALSE(getTrack(2)->isRecording());
    EXPECT_EQ(mixer->getRecordingMode(), ZKAudioMixer::NoRecording);
}

TEST_F(ZKVstPipeAudioDeviceTest, RecordsWhatTheHostSends) {
    addTrack(0, ZKAudioMono, "Guitar");
    mixer->setRecordingDirectory(pathOf(folder.path()));
    mixer->setRecordingSampleFormat(ZKAudioFloat32);
    SampleStreamHost host("vprx", "vptx");
    device->open();
    play(device);
    mixer->setRecordsOnlyWhilePlaying(true);
    SampleMessage configuration(84);
    configuration.set(16, uint8_t(2)).set(80, 1u);
    host.send(TrackConfiguration, configuration);
    ASSERT_TRUE(wait([&] { return getTrack(1)->isRecording(); }));
    mixer->setRecordingDirectory(pathOf(folder.path()));
    host.send(Render, makeRender(true));
    host.receive(Audio);
    ASSERT_TRUE(wait([&] { return transport->isPlaying() && getTrack(1)->isCapturing(); }));

    const auto makeSound = [](uint32_t toldFrames) {
        SampleMessage sound(56 + 2 * (16 + 4 * 8));
        sound.set(16, 4.0).set(32, 2.5).set(40, 44100.0).set(48, 2u);
        for (uint32_t chunk = 0; chunk < 2; ++chunk) {
            const size_t start = 56 + chunk * (16 + 4 * 8);
            // Each chunk carries 8 floats, but its header tells a frame count of its own, which
            // can be more or less than that.
            sound.set(start, uint32_t(16 + 4 * 8)).set(start + 12, chunk == 0 ? 8u : toldFrames);
            for (size_t frame = 0; frame < 8; ++frame)
                sound.set(start + 16 + 4 * frame, 0.25F);
        }
        return sound;
    };
    EXPECT_TRUE(host.send(RecordedSound, makeSound(1000000)));        // more than there is
    EXPECT_TRUE(host.send(RecordedSound, makeSound(8).set(48, 33u))); // chunks
    EXPECT_TRUE(host.send(RecordedSound, makeSound(8).set(52, 5u)));  // of a track that is not there
    EXPECT_TRUE(host.send(RecordedSound, makeSound(8)));
    EXPECT_TRUE(host.send(RecordedSound, makeSound(6)));
    EXPECT_TRUE(host.send(HostStopped));
    ASSERT_TRUE(wait([&] { return getTrack(1)->hasRecordedSoundFiles(); }));
    EXPECT_FALSE(transport->isIdle());
    const ZKRef<ZKSoundFile> recorded = getTrack(1)->takeRecordedSoundFile();
    // The message with 8 frames in both chunks adds 8, and the one with 8 and 6 adds 6, which
    // makes 14. The three messages before them add nothing.
    EXPECT_EQ(recorded->getSampleCount(), 14);
    host.send(Render, makeRender(false));
    EXPECT_TRUE(wait([&] { return transport->isIdle(); }));
}

TEST_F(ZKVstPipeAudioDeviceTest, TellsTheHostWhatTheSystemDoes) {
    SampleStreamHost host("vprx", "vptx");
    device->open();
    play(device);
    device->showDocument(pathOf("/songs/New.sxd"));
    const SampleMessage startup = host.receive(Startup);
    EXPECT_EQ(startup.text(36), "/songs/New.sxd");
    EXPECT_THAT(startup.text(36 + 2 + 28), testing::HasSubstr("ZKAudioTests"));

    transport->setPlayRange(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
    transport->play(ZKAudioTimeManager::Asynchronous);
    EXPECT_EQ(host.receive(Request).word(20), 1u);
    transport->stop();
    EXPECT_EQ(host.receive(Request).word(20), 0u);
}

// Lets the test stand where the device's threads do.
class SlowDevice : public ZKVstPipeAudioDevice {
public:
    using Messages = std::deque<Message>;
    using ZKVstPipeAudioDevice::makeRoomForMessage;
};

TEST_F(ZKVstPipeAudioDeviceTest, DropsRequestsForSoundThatAHostWantsNoMore) {
    const ZKRef<SlowDevice> slow = ZKNew<SlowDevice>();
    SlowDevice::Messages waiting(9, makeRender(true).set(0, uint32_t(Render)).bytes);
    waiting.push_back(SampleMessage(84).set(0, uint32_t(TrackConfiguration)).bytes);
    slow->makeRoomForMessage(HostStopped, waiting);
    EXPECT_EQ(waiting.size(), 10u);
    waiting.push_back(waiting.front());
    slow->makeRoomForMessage(Render, waiting);
    EXPECT_EQ(waiting.size(), 11u);
    // With eleven waiting, HostStopped removes all ten Render messages and keeps the track
    // configuration. Ten were left alone above, and so were eleven when the new message was itself
    // a Render.
    slow->makeRoomForMessage(HostStopped, waiting);
    EXPECT_EQ(waiting.size(), 1u);
}

} // namespace vstPipe
