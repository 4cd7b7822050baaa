/*
 * Starts threads through ZKThread and through the standard library and checks how long each has a
 * record in the shared thread map. A created thread keeps its record until it has both ended and
 * been released, while a foreign one loses it when it ends. Further tests cover early exit,
 * priorities and sleeping. Latches and polling stand in for fixed waiting times.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <latch>
#include <sched.h>
#include <sys/resource.h>
#include <thread>

namespace {

// The lock is held for the whole walk, so that count and indexes belong together. Once it is
// released, threads may go, so the pointers are good for comparing but not for following.
std::vector<ZKThread*> allThreads() {
    std::vector<ZKThread*> threads;
    ZKThread::lockThreadMap();
    for (int32_t i = 0; i < ZKThread::getThreadCount(); ++i)
        threads.push_back(ZKThread::getThreadAtIndex(i));
    EXPECT_EQ(ZKThread::getThreadAtIndex(ZKThread::getThreadCount()), nullptr);
    ZKThread::unlockThreadMap();
    return threads;
}

bool isKnown(ZKThread* thread) { return std::ranges::count(allThreads(), thread) == 1; }

void waitForLatch(void* latch) { static_cast<std::latch*>(latch)->wait(); }

TEST(ZKThread, ACreatedThreadIsKnownFromTheStartUntilItIsReleased) {
    // The latch holds the thread back, so that it is certain to be running when the checks are
    // made.
    std::latch mayEnd(1);
    ZKThread* thread = ZKThread::createThread(waitForLatch, &mayEnd);
    EXPECT_TRUE(isKnown(thread));
    EXPECT_TRUE(thread->isRunning());
    mayEnd.count_down();
    thread->join();
    EXPECT_FALSE(thread->isRunning());
    EXPECT_TRUE(isKnown(thread));
    thread->release();
    EXPECT_FALSE(isKnown(thread));
}

TEST(ZKThread, AThreadMayOutliveItsOwnersInterest) {
    // A lambda passed as a plain function pointer cannot capture, so the result goes through a
    // static. It is reset for the case that the test is repeated.
    static std::atomic<ZKThread*> seen;
    seen = nullptr;
    std::latch mayEnd(1);
    ZKThread* thread = ZKThread::createThread(
        [](void* latch) {
            waitForLatch(latch);
            seen = ZKThread::getCurrentThread();
        },
        &mayEnd);
    thread->release();
    mayEnd.count_down();
    while (!seen)
        ZKThread::yield();
    EXPECT_EQ(seen, thread);
    // The thread sets the variable shortly before it ends, so its record may remain for a moment.
    while (isKnown(thread))
        ZKThread::yield();
}

TEST(ZKThread, AForeignThreadHasARecordAsLongAsItRuns) {
    const size_t countBefore = allThreads().size();
    ZKThread* record = nullptr;
    std::thread([&] {
        record = ZKThread::getCurrentThread();
        EXPECT_EQ(ZKThread::getCurrentThread(), record);
        EXPECT_TRUE(isKnown(record));
        EXPECT_FALSE(record->isMainThread());
        EXPECT_FALSE(record->hasNotificationCenter());
        EXPECT_TRUE(record->getAutoreleasePools().empty());
        // This comes after the check that the thread has no centre yet. The record has to go at
        // the end of the thread all the same.
        ZKNotificationCenter::getDefaultCenter();
    }).join();
    EXPECT_FALSE(isKnown(record));
    EXPECT_EQ(allThreads().size(), countBefore);
}

TEST(ZKThread, ThreadsComeAndGoAtTheSameTime) {
    const size_t countBefore = allThreads().size();
    std::vector<std::thread> foreign;
    std::vector<ZKThread*> created;
    static std::atomic<int> sum;
    sum = 0;
    for (int i = 0; i < 50; ++i) {
        // Adds 1 if the thread has an id, so 50 foreign and 50 created threads make 100.
        foreign.emplace_back([] { sum += ZKThread::getCurrentThread()->getThreadId() != 0; });
        created.push_back(ZKThread::createThread([](void*) { ++sum; }, nullptr));
    }
    for (std::thread& thread : foreign)
        thread.join();
    for (ZKThread* thread : created) {
        thread->join();
        thread->release();
    }
    EXPECT_EQ(sum, 100);
    EXPECT_EQ(allThreads().size(), countBefore);
}

TEST(ZKThread, ExitUnwindsTheThread) {
    static bool hasUnwound;
    static bool hasGoneOn;
    // Its destructor runs only if leaving the thread unwinds the stack.
    struct Guard {
        ~Guard() { hasUnwound = true; }
    };
    ZKThread* thread = ZKThread::createThread(
        [](void*) {
            const Guard guard;
            ZKThread::exit();
            hasGoneOn = true;
        },
        nullptr);
    thread->join();
    EXPECT_TRUE(hasUnwound);
    EXPECT_FALSE(hasGoneOn);
    thread->release();
}

TEST(ZKThread, LevelsAreThoseOfTheSystem) {
    struct Setting {
        int32_t level;
        int policy;
        int niceness;
    };
    // Each level gets a fresh thread, because Linux doesn't let an ordinary user's thread lower
    // its niceness again: going from 19 back to 0 could fail.
    for (const Setting& setting : {Setting{1, SCHED_OTHER, 5}, Setting{4, SCHED_OTHER, 10}, Setting{3, SCHED_IDLE, 19},
                                   Setting{5, SCHED_OTHER, 0}}) {
        std::thread([&] {
            ZKThread::getCurrentThread()->setPriority(setting.level);
            // The system may report this flag together with the policy, so it is masked out.
            EXPECT_EQ(sched_getscheduler(0) & ~SCHED_RESET_ON_FORK, setting.policy) << setting.level;
            EXPECT_EQ(getpriority(PRIO_PROCESS, ZKThread::getCurrentThread()->getThreadId()), setting.niceness)
                << setting.level;
        }).join();
    }
}

TEST(ZKThread, SleepsWholeMilliseconds) {
    ZKPoolScope pool;
    const double start = ZKGetTime();
    // The 2.9 milliseconds are cut to 2, so no more than 0.002 seconds can be expected.
    ZKThread::sleepForSeconds(0.0029);
    EXPECT_GE(ZKGetTime() - start, 0.002);
    ZKThread::sleepForSeconds(0);
    EXPECT_THROW(ZKThread::sleepForSeconds(-0.1), ZKException*);
}

} // namespace
