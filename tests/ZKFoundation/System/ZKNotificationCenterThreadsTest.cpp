/*
 * Checks that notification centers can be shared between threads. A post to the distributed center
 * waits in a queue for each listening thread, and an observer hears of it only when its own thread
 * fires the default center. The second test lets three threads post to, add to and remove from one
 * center while a fourth fires it, and then counts that nothing was lost or doubled.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <atomic>
#include <gtest/gtest.h>
#include <latch>
#include <thread>

namespace {

class Counter : public ZKObject {
    ZK_OBJECT(Counter, ZKObject)
public:
    void handleNotification(ZKNotification*) override { ++count; }
    // Atomic, since in the second test several threads deliver to the same counter at once.
    std::atomic<int> count{0};
};
ZK_DESCRIBE(Counter);

TEST(ZKDistributedNotificationCenter, ReachesTheThreadsThatListenAndWakesTheMainThread) {
    // Static because the waker lambda captures nothing, and reset because a static keeps its value
    // when the test is repeated.
    static std::atomic<int> timesWoken;
    timesWoken = 0;
    ZKPoolScope pool;
    platform::setMainThreadWaker([] { ++timesWoken; });
    ZKNotificationCenter* everyone = ZKNotificationCenter::getDistributedCenter();
    const auto here = ZKNew<Counter>();
    everyone->addObserver(here, "Arrived"_zk);

    // The two latches fix the order: the post comes after the thread has registered, and the check
    // for 0 comes after the post. Without the second one, 0 might only mean that nothing had been
    // posted yet.
    std::latch isListening(1);
    std::latch hasPosted(1);
    std::thread listening([&] {
        ZKPoolScope threadPool;
        const auto there = ZKNew<Counter>();
        everyone->addObserver(there, "Arrived"_zk);
        isListening.count_down();
        hasPosted.wait();
        EXPECT_EQ(there->count, 0);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        EXPECT_EQ(there->count, 1);
    });
    isListening.wait();
    // Joining the posting thread makes sure that the post is complete before timesWoken is read.
    // There are two observers, but the main thread is woken once.
    std::thread([&] { everyone->postNotification("Arrived"_zk, here); }).join();
    EXPECT_EQ(timesWoken, 1);
    hasPosted.count_down();
    listening.join();

    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(here->count, 1);

    // Now this thread counts as the main thread, and its own post need not wake it, so timesWoken
    // stays 1.
    ZKThread::getCurrentThread()->setMainThread(true);
    everyone->postNotification("Arrived"_zk, here);
    EXPECT_EQ(timesWoken, 1);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    ZKThread::getCurrentThread()->setMainThread(false);
    platform::setMainThreadWaker(nullptr);
}

TEST(ZKNotificationCenter, TakesPostsAndObserversFromAllThreads) {
    ZKPoolScope pool;
    const auto center = ZKNew<ZKNotificationCenter>();
    const auto steady = ZKNew<Counter>();
    center->addObserver(steady, "Changed"_zk);
    constexpr int rounds = 2000;
    std::vector<std::thread> threads;
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([&] {
            ZKPoolScope threadPool;
            for (int round = 0; round < rounds; ++round) {
                const auto passing = ZKNew<Counter>();
                // Nobody posts "Closed", so these observers only make the list of observers change
                // while others use it.
                center->addObserver(passing, "Closed"_zk, steady);
                center->postNotification("Changed"_zk, passing, nullptr, ZKPostNow);
                center->postNotification("Changed"_zk, passing, nullptr, ZKPostWhenIdle, 0);
                // In even rounds the observer goes out of scope while it is still registered, so
                // both ways of leaving are tried.
                if (round % 2)
                    center->removeObserver(passing);
            }
        });
    for (int i = 0; i < 100; ++i)
        center->fireQueuedNotifications();
    for (std::thread& thread : threads)
        thread.join();
    // Delivers what was queued after the last of the 100 firings above.
    center->fireQueuedNotifications();
    // 3 threads times 2000 rounds times 2 posts make 12000: equal queued posts are not merged.
    EXPECT_EQ(steady->count, 3 * rounds * 2);
}

} // namespace
