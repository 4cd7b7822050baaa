/*
 * Plays a ReWire 2 panel against the device: it answers the device's questions, asks for sound and
 * moves the transport. Messages to the device have exactly 64 bytes, with the kind first and the
 * version behind it. Opening needs the host's port to be there, and the device then asks for the
 * position, which the host tells in a message of its own. Some calls block until the other side
 * has acted, so the tests use a second thread wherever this one has to handle events meanwhile.
 */
#include "ZKAudio/Devices/Clients/ZKReWire2AudioDevice.h"

#include "SampleHosts.h"
#include "tests/Platform/Child.h"

#include <gmock/gmock.h>
#include <thread>

namespace reWire2 {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char* hostPort = "ZKReWire2AudioDeviceHost8_0";
constexpr const char* systemPort = "ZKReWire2AudioDeviceClient8";

enum Sent : uint32_t { Stop, Render, TimeSignature, Tempo, Cycle, Position, StartAndRender = 7 };

// A short limit, so that the test whose host never tells its position is soon over.
class ImpatientDevice : public ZKReWire2AudioDevice {
public:
    ImpatientDevice() { _longestQuery = 0.1; }
};

// The last field ends at 56 + 8 = 64, the one length that the device takes.
SampleMessage makeMessage(uint32_t kind, double beat = 0, uint32_t frames = 0) {
    return SampleMessage(64).set(0, kind).set(4, 2u).set(8, frames).set(48, beat).set(56, 44100.0);
}

SampleMessage ask(const SampleMessage& message) { return SamplePortHost::ask(systemPort, message); }

class ZKReWire2AudioDeviceTest : public ClientDeviceTest {
protected:
    ZKReWire2AudioDeviceTest() { addTrack(0.5F, ZKAudioStereo, "Strings"); }
    // Once the device is closed it asks for no position any more, so the thread can be joined for
    // good. It has to be, before its member is destroyed.
    ~ZKReWire2AudioDeviceTest() override {
        stop();
        device->close();
        if (positionTeller.joinable())
            positionTeller.join();
    }

    /// As a panel does: it tells its position when it is asked.
    SampleMessage answer(const SampleMessage& request) {
        // Request 32 asks for the position. It is told from another thread because the device is
        // still waiting for this very answer. Let the device ask once in a test: assigning to a
        // thread that is still joinable ends the program.
        if (request.word(0) == 32)
            positionTeller = std::thread([] { ZKEnter([] { ask(makeMessage(Position, 12)); }); });
        return {};
    }
    void open() {
        // The port has to be there before the device opens. The requests made by opening are then
        // dropped, so that a test sees its own alone.
        host = std::make_unique<SamplePortHost>(hostPort,
                                                [this](const SampleMessage& request) { return answer(request); });
        device->open();
        ASSERT_TRUE(device->isOpen());
        host->takeRequests();
    }

    std::thread positionTeller;
    std::unique_ptr<SamplePortHost> host;
    const ZKRef<ZKReWire2AudioDevice> device = ZKNew<ImpatientDevice>();
};

TEST_F(ZKReWire2AudioDeviceTest, BeginsWhereItsHostStands) {
    // Without a port, opening fails without an exception, and the same device can be opened later.
    device->open();
    EXPECT_FALSE(device->isOpen());
    EXPECT_EQ(transport->getClientMode(), ZKAudioTimeManager::StandAlone); // or nobody would start it
    open();
    EXPECT_EQ(transport->getClientMode(), ZKAudioTimeManager::ReWire2Client);
    EXPECT_EQ(transport->getPlayRangeStart()->getBeat(), 12);
}

TEST_F(ZKReWire2AudioDeviceTest, BeginsAtTheBeginningWhereTheHostDoesNotAnswer) {
    host = std::make_unique<SamplePortHost>(hostPort);
    device->open();
    EXPECT_TRUE(device->isOpen());
    EXPECT_EQ(transport->getPlayRangeStart()->getBeat(), 0);
    const std::vector<SampleMessage> requests = host->takeRequests();
    // Opening sends two requests, first kind 1 and then the question for the position. When no
    // position comes, the device opens all the same and begins at 0.
    ASSERT_EQ(requests.size(), 2u);
    EXPECT_EQ(requests[0].length(), 56u);
    EXPECT_EQ(requests[0].word(0), 1u);
    EXPECT_EQ(requests[1].word(0), 32u);
}

TEST_F(ZKReWire2AudioDeviceTest, AnswersWithTheSoundOfAllChannels) {
    open();
    // Silence is eight blocks of an 8-byte header without samples, 64 bytes in all.
    EXPECT_EQ(ask(makeMessage(Render, 4, 512)).bytes, std::vector<uint8_t>(8 * 8)); // nothing plays
    play(device);
    ZKReWire2AudioDevice::setExtraLatency(10);
    for (int32_t buffer = 0; buffer < 16; ++buffer) {
        const SampleMessage sound = ask(makeMessage(Render, 4, 512));
        constexpr size_t blockLength = 8 + 4 * 512;
        ASSERT_EQ(sound.length(), 8 * blockLength);
        EXPECT_EQ(sound.word(0), 0u);
        EXPECT_EQ(sound.word(4), 512u);
        // The last sample of the first channel. A block has 8 + 2048 = 2056 bytes, and the stereo
        // track fills the first two of eight, so the third has its frames but holds zeros.
        EXPECT_EQ(sound.sample(blockLength - 4), 0.5F);
        EXPECT_EQ(sound.word(2 * blockLength + 4), 512u);
        EXPECT_EQ(sound.sample(3 * blockLength - 4), 0);
    }
    // A request for no frames must not touch the latency. It stays at two buffers of 512 frames,
    // about 23 ms, and the 10 ms added above.
    ask(makeMessage(Render, 4, 0));
    EXPECT_NEAR(device->getOutputLatency(), 0.01 + 1024 / 44100.0, 1e-9);
    EXPECT_GT(device->getProcessorLoad(), 0);
    EXPECT_EQ(ask(makeMessage(Render, 4, 2048)).length(), 8u * (8 + 4 * 2048));
    EXPECT_EQ(ask(makeMessage(Render, 4, 2049)).length(), 0u);

    device->suspendProcessing();
    // A suspended device answers with nothing at all, not with the 64 bytes of silence.
    EXPECT_EQ(ask(makeMessage(Render, 4, 512)).length(), 0u);
    device->resumeProcessing();
    EXPECT_GT(ask(makeMessage(Render, 4, 512)).length(), 64u);
    // The setting is static and would reach into the next test.
    ZKReWire2AudioDevice::setExtraLatency(0);
}

TEST_F(ZKReWire2AudioDeviceTest, FollowsTheHost) {
    open();
    play(device);
    ask(makeMessage(Tempo).set(40, 96.0));
    ask(makeMessage(Cycle).set(20, 1u).set(24, 4.0).set(32, 8.0));
    SampleMessage sound;
    // The answer to this request waits for the transport, which starts while this thread is in
    // wait().
    std::thread panel([&] { ZKEnter([&] { sound = ask(makeMessage(StartAndRender, 6, 64)); }); });
    EXPECT_TRUE(wait([&] { return transport->isPlaying(); }));
    panel.join();
    EXPECT_GT(sound.length(), 64u); // which came when the transport played
    EXPECT_EQ(transport->getPlayRangeStart()->getBeat(), 6);
    EXPECT_EQ(transport->getTempo(), 96);
    EXPECT_EQ(transport->getCycleMode(), 1);
    EXPECT_EQ(transport->getCycleEnd()->getBeat(), 8);

    ask(makeMessage(Stop));
    EXPECT_TRUE(wait([&] { return !transport->isPlaying(); }));
    // Any change of the sample rate comes with an ordinary message, at offset 56. The device takes
    // it over and goes on running.
    ask(makeMessage(Position, 2).set(56, 48000.0));
    EXPECT_TRUE(wait([&] { return device->getSampleRate() == 48000; }));
    EXPECT_EQ(transport->getPlayRangeStart()->getBeat(), 2);
    EXPECT_TRUE(device->isRunning());
}

TEST_F(ZKReWire2AudioDeviceTest, LetsTheUserStopWhenItsHostHasCrashed) {
    open();
    play(device);
    std::thread panel([] { ZKEnter([] { ask(makeMessage(StartAndRender, 6, 64)); }); });
    EXPECT_TRUE(wait([&] { return transport->isPlaying(); }));
    panel.join();
    // The port disappears while the transport plays. Stopping must then take effect at once,
    // without an event loop and without a host to confirm it.
    host = nullptr;
    const double start = ZKGetTime();
    transport->stop();
    EXPECT_FALSE(transport->isPlaying());
    EXPECT_LT(ZKGetTime() - start, 4) << "as long as for a host that hangs";
}

TEST_F(ZKReWire2AudioDeviceTest, AsksTheHost) {
    open();
    // Each call of the device must lead to exactly one message, in version 2.
    const auto takeRequest = [&] {
        const std::vector<SampleMessage> requests = host->takeRequests();
        EXPECT_EQ(requests.size(), 1u);
        EXPECT_EQ(requests.front().word(4), 2u);
        return requests.front();
    };
    device->requestHostPlay();
    EXPECT_EQ(takeRequest().word(8), 1u);
    device->requestHostStop();
    EXPECT_EQ(takeRequest().word(8), 0u);
    device->requestHostTempo(99);
    EXPECT_EQ(takeRequest().number(40), 99);
    device->requestHostTimeSignature(3, 4);
    EXPECT_EQ(takeRequest().word(12), 3u);
    // Beats before the beginning are raised to 0: the cycle becomes 0 to 8, and the position -4
    // becomes 0.
    device->requestHostCycle(-2, 8, true);
    const SampleMessage cycle = takeRequest();
    EXPECT_EQ(cycle.word(0), 8u);
    EXPECT_EQ(cycle.word(20), 1u);
    EXPECT_EQ(cycle.number(24), 0);
    EXPECT_EQ(cycle.number(32), 8);
    device->requestHostLocate(-4);
    EXPECT_EQ(takeRequest().number(48), 0);
    // The host of the fixture has put the position at 12 on opening, so 0 shows that the request
    // moved the own transport too.
    transport->executeRequests();
    EXPECT_EQ(transport->getPlayRangeStart()->getBeat(), 0);
}

TEST_F(ZKReWire2AudioDeviceTest, TellsOfAnotherVersionOnce) {
    open();
    class Observer : public ZKObject {
    public:
        void handleNotification(ZKNotification*) override { ++count; }
        int32_t count = 0;
    };
    const ZKRef<Observer> observer = ZKNew<Observer>();
    ZKNotificationCenter::getDefaultCenter()->addObserver(observer,
                                                          "ZKReWire2AudioDeviceVersionConflictNotification"_zk);
    // A wrong length is no other version: these are dropped without a word. Notifications are
    // queued, so the queue is emptied before counting.
    for (const size_t length : {size_t(1), size_t(63), size_t(65)})
        EXPECT_EQ(ask(SampleMessage(length)).length(), 0u);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(observer->count, 0);
    // A whole message with version 3 is a conflict, but the second one must not tell the user
    // again.
    for (int32_t turn = 0; turn < 2; ++turn) {
        EXPECT_EQ(ask(makeMessage(Render, 0, 64).set(4, 3u)).length(), 0u);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    EXPECT_EQ(observer->count, 1);
}

TEST_F(ZKReWire2AudioDeviceTest, FindsAHostThatWasStartedAnew) {
    // The host runs in another process, so that killing it leaves no time to close its port.
    Child panel([] {
        const ZKPoolScope childPool;
        const SamplePortHost childHost(hostPort);
        ZKThread::sleepForSeconds(100);
        return true;
    });
    // The child needs a while until its port is there, so opening is tried again and again.
    ASSERT_TRUE(wait([&] {
        device->open();
        return device->isOpen();
    }));
    panel.kill();
    device->requestHostPlay(); // nobody hears it
    host = std::make_unique<SamplePortHost>(hostPort);
    device->requestHostStop();
    // The device has found the new port by itself. The one request is the stop, as the earlier
    // play was lost and not kept.
    EXPECT_EQ(host->takeRequests().size(), 1u);
}

} // namespace reWire2
