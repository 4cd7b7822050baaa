/*
 * Plays a ReWire host against the device over two bridges, one for each direction. The host sends
 * render requests, and the device answers with sound, tells what it is and passes on what the user
 * wants of the host. Sending reports whether the device has acknowledged the message, and
 * receiving can skip to one kind, since the different kinds share a bridge. Some tests put the
 * host into a child process and kill it, to see that the device neither hangs nor mistakes old
 * messages for new ones.
 */
#include "ZKAudio/Devices/Clients/ZKReWireAudioDevice.h"

#include "SampleHosts.h"
#include "tests/Platform/Child.h"

#include <gmock/gmock.h>

namespace reWire {

using testing::ElementsAre;

// Both lists are named from the device's side: the host receives what is in Sent, and sends what
// is in Received.
enum Sent : uint32_t { Startup, Audio, Request };
enum Received : uint32_t { Resynchronise, Stop, Render, TimeMap = 5 };

class ZKReWireAudioDeviceTest : public ClientDeviceTest {
protected:
    // The stereo track gives the first two channels their 0.5. The silent one is at index 2 of the
    // mixer, where a test changes its title.
    ZKReWireAudioDeviceTest() {
        addTrack(0.5F, ZKAudioStereo, "Strings");
        addTrack(0, ZKAudioMono, "Bass");
    }
    ~ZKReWireAudioDeviceTest() override {
        stop();
        device->close();
    }

    // The two marks at 64 and 68 come back in the answer at 20 and 24, so that the host can tell
    // which request a sound belongs to.
    static SampleMessage makeRender(double beat, bool isPlaying, double tempo = 0) {
        return SampleMessage(72)
            .set(16, beat)
            .set(24, tempo)
            .set(48, 44100.0)
            .set(60, uint32_t(isPlaying))
            .set(64, 0xAAAAu)
            .set(68, 0xBBBBu);
    }

    const ZKRef<ZKReWireAudioDevice> device = ZKNew<ZKReWireAudioDevice>();
};

TEST_F(ZKReWireAudioDeviceTest, AnswersEachRequestForSoundWithAllChannels) {
    SampleStreamHost host("rwrx", "rwtx");
    device->open();
    ASSERT_TRUE(host.send(Render, makeRender(4, false)));
    const SampleMessage silence = host.receive(Audio);
    // Before the mixer plays, the answer is a bare header of 96 bytes that announces 0 chunks.
    EXPECT_EQ(silence.length(), 96u);
    EXPECT_EQ(silence.word(16), 0u);

    play(device);
    ASSERT_TRUE(host.send(Render, makeRender(4, false)));
    // One request brings two messages with four channels each. A chunk has 16 + 8192 = 8208 bytes,
    // so a message has 96 + 4 * 8208 = 32928.
    for (const uint32_t firstChannel : {0u, 4u}) {
        const SampleMessage sound = host.receive(Audio);
        constexpr size_t chunkLength = 16 + 4 * 2048;
        ASSERT_EQ(sound.length(), 96 + 4 * chunkLength);
        EXPECT_EQ(sound.word(4), sound.length());
        EXPECT_EQ(sound.word(12), 0x2060009u);
        EXPECT_EQ(sound.word(16), 4u);
        EXPECT_EQ(sound.word(20), 0xAAAAu);
        EXPECT_EQ(sound.word(24), 0xBBBBu);
        for (uint32_t chunk = 0; chunk < 4; ++chunk) {
            const size_t start = 96 + chunk * chunkLength;
            EXPECT_EQ(sound.word(start), chunkLength);
            EXPECT_EQ(sound.word(start + 4), firstChannel + chunk);
            EXPECT_EQ(sound.word(start + 12), 2048u);
            EXPECT_EQ(sound.sample(start + chunkLength - 4), firstChannel + chunk < 2 ? 0.5F : 0);
        }
    }
}

TEST_F(ZKReWireAudioDeviceTest, FollowsTheHost) {
    SampleStreamHost host("rwrx", "rwtx");
    device->open();
    play(device);
    EXPECT_EQ(transport->getClientMode(), ZKAudioTimeManager::ReWireClient);
    // The cycle from 4 to 12 counts because of the flag at 56. The transport takes position, tempo
    // and cycle from this one request.
    host.send(Render, makeRender(8, true, 90).set(32, 4.0).set(40, 12.0).set(56, 1u));
    ASSERT_TRUE(wait([&] { return transport->isPlaying(); }));
    EXPECT_EQ(transport->getSyncMode(), ZKAudioTimeManager::Synchronous);
    EXPECT_EQ(transport->getPlayRangeStart()->getBeat(), 8);
    EXPECT_EQ(transport->getTempo(), 90);
    EXPECT_EQ(transport->getCycleMode(), 1);
    EXPECT_EQ(transport->getCycleEnd()->getBeat(), 12);
    host.receive(Audio);

    // What is not set here is zero, and the cycle is off afterwards, although the render request
    // had switched it on.
    host.send(Resynchronise, SampleMessage(60).set(16, 2.0).set(24, 80.0).set(48, 3.0));
    ASSERT_TRUE(wait([&] { return transport->getTempo() == 80; }));
    EXPECT_EQ(transport->getPlayRangeStart()->getBeat(), 2);
    EXPECT_EQ(transport->getCycleMode(), 0);
    host.send(Stop);
    EXPECT_TRUE(wait([&] { return !transport->isPlaying(); }));

    host.send(Render, makeRender(0, false).set(48, 48000.0));
    EXPECT_TRUE(wait([&] { return device->getSampleRate() == 48000; }));
    EXPECT_TRUE(device->isRunning());
}

TEST_F(ZKReWireAudioDeviceTest, AsksTheHostUntilItHasHeard) {
    device->open();
    // This must not reach the host, so six requests remain of the seven.
    device->requestHostTempo(0); // no tempo at all
    device->requestHostCycle(4, 8, true);
    device->requestHostTimeSignature(6, 8);
    device->requestHostTempo(100);
    device->requestHostLocate(16);
    device->requestHostStop();
    device->requestHostPlay();
    // Gives the device time to try while there is no host, which must not lose the requests.
    ZKThread::sleepForSeconds(0.05);

    SampleStreamHost host("rwrx", "rwtx");
    std::vector<uint32_t> codes;
    for (int request = 0; request < 6; ++request) {
        const SampleMessage message = host.receive(Request);
        ASSERT_EQ(message.length(), 72u);
        codes.push_back(message.word(16));
        switch (message.word(16)) {
        case 1: EXPECT_EQ(message.word(20), request == 0); break; // start comes first
        case 2: EXPECT_EQ(message.number(32), 16); break;
        case 4: EXPECT_EQ(message.number(40), 100); break;
        case 8:
            EXPECT_EQ(message.word(24), 1u);
            EXPECT_EQ(message.number(48), 4);
            EXPECT_EQ(message.number(56), 8);
            break;
        case 16:
            EXPECT_EQ(message.word(64), 6u);
            EXPECT_EQ(message.word(68), 8u);
            break;
        }
    }
    // They arrive in the reverse order of the calls: play, stop, position, tempo, time signature,
    // cycle. Play and stop share code 1 and differ in the word at 20.
    EXPECT_THAT(codes, ElementsAre(1, 1, 2, 4, 16, 8));
}

TEST_F(ZKReWireAudioDeviceTest, TellsTheHostWhatItIs) {
    ZKManualTimerService timers;
    // The service is installed before the device opens, so that advance() can drive its timers.
    ZKTimerService::installService(&timers);
    SampleStreamHost host("rwrx", "rwtx");
    device->open();
    play(device);
    SampleMessage startup = host.receive(Startup);
    EXPECT_EQ(startup.length(), 44u);
    const uint32_t settings[] = {startup.word(16), startup.word(20), startup.word(24), startup.word(28)};
    // The last two agree with the sound that the device sends: eight channels, and 2048 frames in
    // a buffer.
    EXPECT_THAT(settings, ElementsAre(2, 8, 8, 2048));
    EXPECT_EQ(startup.word(32), 0u);

    device->showDocument(nullptr);
    // The new title goes out with the next tick of the timer, not at once. The word at 32 then
    // counts the names, one for each track.
    mixer->getTrackAtIndex(2)->setTitle("Double bass"_zk);
    timers.advance(1);
    startup = host.receive(Startup);
    EXPECT_EQ(startup.word(4), startup.length());
    EXPECT_EQ(startup.word(32), 2u);
    EXPECT_EQ(startup.text(36), "Strings");
    EXPECT_EQ(startup.text(52), "Double bass");

    mixer->getTrackAtIndex(2)->setTitle(ZKString::createWithCString(std::string(40000, 'x').c_str()));
    timers.advance(1);
    startup = host.receive(Startup);
    EXPECT_GT(startup.length(), 10000u); // cut, but there
    // The timers belong to this test, but the device lives until the fixture is destroyed. The
    // service must be gone before they are.
    stop();
    ZKTimerService::installService(nullptr);
}

TEST_F(ZKReWireAudioDeviceTest, LetsDamagedMessagesPass) {
    SampleStreamHost host("rwrx", "rwtx");
    device->open();
    play(device);
    transport->setExclusiveProcessing(true);
    // Even a message that is ignored has to be acknowledged, which is what the result of send()
    // tells. This one has another version, and the next ends before the sample rate at 48.
    EXPECT_TRUE(host.send(Stop, makeRender(0, true), 0x2060008));
    EXPECT_TRUE(host.send(Render, SampleMessage(40)));
    EXPECT_TRUE(host.send(3));
    EXPECT_TRUE(host.send(99, makeRender(0, true)));
    // The message has room for one entry, whatever count it claims. The tempo shows which message
    // was used.
    const auto sendTimeMap = [&](uint32_t toldCount, double tempo) {
        EXPECT_TRUE(host.send(TimeMap, SampleMessage(64)
                                           .set(16, int32_t(-1))
                                           .set(20, toldCount)
                                           .set(40, 4.0)
                                           .set(48, tempo)
                                           .set(56, 3u)
                                           .set(60, 4u)));
    };
    sendTimeMap(0xFFFFFFFF, 70);
    sendTimeMap(1, 75);
    ASSERT_TRUE(wait([&] { return transport->getExclusiveProcessor() != nullptr; }));
    // The map with the huge count was dropped. The good one gives two objects for its one entry,
    // the position 4 and the environment with tempo 75.
    ASSERT_EQ(transport->getExclusiveProcessor()->getCount(), 2);
    EXPECT_EQ(transport->getExclusiveProcessor()->getObjectAtIndex<ZKAudioTimeStamp>(0)->getBeat(), 4);
    EXPECT_EQ(transport->getExclusiveProcessor()->getObjectAtIndex<ZKAudioTimeEnvironment>(1)->getTempo(), 75);
    transport->setExclusiveProcessing(false);

    // Neither the position, the tempo nor the sample rate is usable. The request is answered
    // nevertheless, and the rate stays at 44100.
    host.send(Render, makeRender(std::numeric_limits<double>::quiet_NaN(), false, -3).set(48, 0.0));
    EXPECT_EQ(host.receive(Audio).word(28), 0u);
    EXPECT_EQ(device->getSampleRate(), 44100);
}

TEST_F(ZKReWireAudioDeviceTest, OutlivesItsHost) {
    ChildSteps steps;
    // Another process, so that killing it leaves the bridges as they are, with messages still in
    // them.
    Child hosting([&] {
        SampleStreamHost host("rwrx", "rwtx");
        host.send(Render, makeRender(0, true));
        steps.add(); // and never takes the sound
        ZKThread::sleepForSeconds(100);
        return true;
    });
    device->open();
    play(device);
    // The child counts its step once the request is acknowledged. Killing it earlier could leave
    // no sound behind to stumble over.
    steps.waitForOne();
    EXPECT_TRUE(ZKReWireAudioDevice::isHostRunning());
    hosting.kill();
    EXPECT_FALSE(ZKReWireAudioDevice::isHostRunning());

    SampleStreamHost next("rwrx", "rwtx");
    // The mark 0xCCCC tells the answer to this request from sound made for the first host, which
    // carries 0xAAAA. An empty message ends the search, as receive() gives up after a second.
    EXPECT_TRUE(next.send(Render, makeRender(0, true).set(64, 0xCCCCu)));
    SampleMessage sound = next.receive(Audio);
    while (sound.length() > 0 && sound.word(20) != 0xCCCC) // which the first host has left behind
        sound = next.receive(Audio);
    EXPECT_EQ(sound.word(16), 4u);
    const double start = ZKGetTime();
    device->stop();
    device->close();
    EXPECT_LT(ZKGetTime() - start, 2); // though the host takes nothing more
}

// Here the crash comes while the transport plays. With no host to confirm the stop, it has to come
// about while events are handled.
TEST_F(ZKReWireAudioDeviceTest, LetsTheUserStopWhenItsHostHasCrashed) {
    ChildSteps steps;
    Child hosting([&] {
        SampleStreamHost host("rwrx", "rwtx");
        host.send(Render, makeRender(0, true));
        steps.add();
        ZKThread::sleepForSeconds(100);
        return true;
    });
    device->open();
    play(device);
    steps.waitForOne();
    ASSERT_TRUE(wait([&] { return transport->isPlaying(); }));
    hosting.kill();
    transport->stop();
    EXPECT_TRUE(wait([&] { return !transport->isPlaying(); }));
}

TEST_F(ZKReWireAudioDeviceTest, HasTheBufferSizeThatTheUserChooses) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    preferences->setObjectForKey(ZKNumber::createWithInt(1000000), "ZKAudioClientDeviceBufferSize"_zk);
    // The preference is read when a device is made, so a new one is made for each value. One
    // million is cut to 8192, while 512 is taken as it is.
    EXPECT_EQ(ZKNew<ZKReWireAudioDevice>()->getBufferSize(), 8192);
    preferences->setObjectForKey(ZKNumber::createWithInt(512), "ZKAudioClientDeviceBufferSize"_zk);
    EXPECT_EQ(ZKNew<ZKReWireAudioDevice>()->getBufferSize(), 512);
    preferences->setObjectForKey(nullptr, "ZKAudioClientDeviceBufferSize"_zk);

    device->open();
    device->setBufferSize(1024);
    EXPECT_EQ(device->getBufferSize(), 1024);
    EXPECT_TRUE(device->isOpen());
    // The latency is two buffers, 2048 frames or about 46 ms, and follows the new size at once.
    EXPECT_EQ(device->getOutputLatency(), 2 * 1024 / 44100.0);
    EXPECT_THROW(device->setDeviceOutputChannelCount(2), ZKException*);
    // The device has stayed open through the change of size, and opening it a second time is an
    // error.
    EXPECT_THROW(device->open(), ZKException*);
}

} // namespace reWire
