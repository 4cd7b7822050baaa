/*
 * Checks the time manager when several threads use it at once. In the first test one thread
 * renders buffers without pause while the main thread edits the transport, and the delegate checks
 * that a buffer sees one consistent state from beginning to end. In the second test four threads
 * enqueue requests and the main thread carries them out, which shows that none is lost and that
 * each thread's order is kept.
 */
#include "Platform/Threads.h"
#include "SampleTransport.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

// Looks in every buffer whether the transport is whole. Its editors always set two time stamps that lie a second
// apart.
class WatchfulApplication : public ZKAudioTimeManagerDelegate {
public:
    void audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override {
        // The flag is cleared before a start and set after a stop, so a buffer that reaches the
        // delegate outside of a playback fails here.
        EXPECT_FALSE(_hasStopped);
        _start = timeManager->getPlayRangeStart();
        timeManager->getTimeStamp()->setSongTime(_start->getSongTime());
        _cycleMode = timeManager->getCycleMode();
        _timeEnvironment = timeManager->getTimeEnvironment();
        ++_bufferCount;
    }
    // Compares with what was noted at the beginning of the same buffer. Equal pointers show that
    // nothing was exchanged meanwhile, and the distance of one second shows that start and end
    // come from the same edit.
    void audioTimeManagerDidProcessBuffer(ZKAudioTimeManager* timeManager) override {
        EXPECT_FALSE(_hasStopped);
        EXPECT_TRUE(timeManager->isPlaying());
        EXPECT_EQ(timeManager->getPlayRangeStart(), _start);
        EXPECT_EQ(timeManager->getPlayRangeEnd()->getSongTime(), _start->getSongTime() + 1);
        EXPECT_EQ(timeManager->getCycleEnd()->getSongTime(), timeManager->getCycleStart()->getSongTime() + 1);
        EXPECT_EQ(timeManager->getCycleMode(), _cycleMode);
        EXPECT_EQ(timeManager->getTimeEnvironment(), _timeEnvironment);
        // The editor uses tempos of 60 + turn, so a lower value would come from an environment
        // that is not set up or already gone.
        EXPECT_GE(_timeEnvironment->getTempo(), 60);
    }
    void audioTimeManagerWillStartPlaying(ZKAudioTimeManager*) override { _hasStopped = false; }
    void audioTimeManagerDidStopPlaying(ZKAudioTimeManager*) override { _hasStopped = true; }

    std::atomic<int32_t> _bufferCount{0};

private:
    // Written by the editing thread and read by the rendering one, so it is atomic. The fields
    // below are used only within buffers and need no protection.
    std::atomic<bool> _hasStopped{true};
    const ZKAudioTimeStamp* _start = nullptr;
    int32_t _cycleMode = 0;
    ZKAudioTimeEnvironment* _timeEnvironment = nullptr;
};

// Start and end go in with a single call. With two calls a buffer could fall between them and see
// a distance other than one second.
void setRanges(ZKAudioTimeManager* timeManager, double time) {
    timeManager->locate(ZKAudioTimeStamp::createWithSongTime(time), ZKAudioTimeStamp::createWithSongTime(time + 1));
    timeManager->setCycleRange(ZKAudioTimeStamp::createWithSongTime(time),
                               ZKAudioTimeStamp::createWithSongTime(time + 1));
}

TEST(ZKAudioTimeManagerThreads, IsEditedWithoutRestWhileADeviceRuns) {
    ZKPoolScope pool;
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    WatchfulApplication application;
    timeManager->setDelegate(&application);
    const ZKRef<ZKAudioNullDevice> device = ZKNew<ZKAudioNullDevice>();
    device->open();
    device->run();
    std::atomic<bool> isReady{false};
    std::atomic<bool> isDone{false};
    std::thread driver([&] {
        ZKEnter([&] {
            device->renderNextBuffer(); // the thread's own record is made
            isReady = true;
            // Counting begins after the first buffer, whose setup may allocate. From here on
            // rendering must not allocate at all, however much the other thread edits.
            const SampleAllocations allocations;
            while (!isDone)
                device->renderNextBuffer();
            EXPECT_EQ(allocations.getCount(), 0);
        });
    });

    // Edits begin only when the driver has rendered its first buffer.
    while (!isReady)
        std::this_thread::yield();
    for (int32_t turn = 0; turn < 2000; ++turn) {
        // The pool and the reference to the environment end with each turn, so replaced objects
        // can go away while the driver is still within a buffer.
        ZKPoolScope editing;
        const ZKRef<ZKAudioTimeEnvironment> timeEnvironment = ZKNew<ZKAudioTimeEnvironment>();
        timeEnvironment->setTempo(60 + turn);
        timeManager->setTimeEnvironment(timeEnvironment);
        timeManager->setDevice(turn % 2 ? device.get() : nullptr);
        setRanges(timeManager, turn);
        timeManager->setCycleMode(turn % 2);
        timeManager->setTempo(turn);
        if (turn % 10 == 0)
            timeManager->play(ZKAudioTimeManager::Asynchronous);
        // Playback runs from a turn ending in 0 to one ending in 9. Those last turns are odd, so
        // the device is attached, and waiting for a further buffer makes sure that the stop meets
        // a running transport.
        if (turn % 10 == 9) {
            const int32_t bufferCount = application._bufferCount;
            while (application._bufferCount == bufferCount)
                std::this_thread::yield();
            timeManager->stop();
        }
        if (turn % 100 == 0) {
            // Within a change section no buffer may be processed, so the count must not move even
            // though this thread gives way to the driver.
            ZKAudioDevice::beginChangeSection();
            const int32_t bufferCount = application._bufferCount;
            std::this_thread::yield();
            EXPECT_EQ(application._bufferCount, bufferCount);
            ZKAudioDevice::endChangeSection();
        }
    }
    // The driver has to end before the device is stopped and the delegate removed, since it uses
    // both in its loop.
    isDone = true;
    driver.join();
    device->stop();
    timeManager->_setCycleMode(0);
    timeManager->setTimeEnvironment(nullptr);
    timeManager->setDevice(nullptr);
    timeManager->setDelegate(nullptr);
}

TEST(ZKAudioTimeManagerThreads, CarriesOutTheRequestsOfAllThreads) {
    constexpr int32_t threadCount = 4;
    constexpr int32_t requestCount = 500;
    ZKPoolScope pool;
    platform::setMainThreadWaker([] {}); // this thread never sleeps
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();

    // Each thread's positions come in their order.
    class Application : public ZKAudioTimeManagerDelegate {
    public:
        // The end of the range carries the thread's number and the start its position. The third
        // request of thread 2 has start 2 and end 2 and must find _positions[2] at 2. Requests are
        // carried out on the main thread, so plain counters will do.
        void audioTimeManagerDidChangePlayRange(ZKAudioTimeManager* manager) override {
            const auto thread = static_cast<size_t>(manager->getPlayRangeEnd()->getSongTime());
            EXPECT_EQ(manager->getPlayRangeStart()->getSongTime(), _positions[thread]++);
            ++_count;
        }
        double _positions[threadCount] = {};
        int32_t _count = 0;
    } application;
    timeManager->setDelegate(&application);

    std::vector<std::thread> threads;
    // The number is captured by value, because the loop goes on changing it while the threads
    // start.
    for (int32_t number = 0; number < threadCount; ++number)
        threads.emplace_back([=] {
            ZKEnter([=] {
                ZKAudioTimeStamp* start = ZKAudioTimeStamp::createWithSongTime(0);
                ZKAudioTimeStamp* end = ZKAudioTimeStamp::createWithSongTime(number);
                for (int32_t position = 0; position < requestCount; ++position) {
                    start->setSongTime(position); // used again at once
                    timeManager->enqueueSetPlayRange(start, end);
                }
            });
        });
    // Ends after 4 * 500 = 2000 changes. A lost request would keep this loop running for good, so
    // a hang here means a failure of the queue.
    while (application._count < threadCount * requestCount) {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        std::this_thread::yield();
    }
    for (std::thread& thread : threads)
        thread.join();
    platform::setMainThreadWaker(nullptr);
    timeManager->setDelegate(nullptr);
}

} // namespace
