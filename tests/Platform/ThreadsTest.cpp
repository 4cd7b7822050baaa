/*
 * Checks locks, events and threads by letting real threads meet in them. Where one thread has to
 * wait until another has come to some point, an Event carries that from one to the other. The
 * short sleeps give threads time to reach a wait or to do something wrong; a wait of ten seconds
 * turns a lost signal into a failure instead of a test that hangs.
 */
#include "Platform/Threads.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <vector>

using namespace platform;

namespace {

constexpr Milliseconds shortly(20);

TEST(Threads, ALockBelongsToOneThreadAsOftenAsItTakesIt) {
    Mutex mutex;
    const auto isFreeForOthers = [&] {
        bool isFree = false;
        // The question needs a thread of its own, as the one that holds the lock could take it
        // again. It is joined before isFree is read.
        Thread::start([&] {
            isFree = mutex.tryLock();
            if (isFree)
                mutex.unlock();
        }).join();
        return isFree;
    };
    // The lock is taken twice here, so the first unlock below must still leave it closed to
    // others.
    ASSERT_TRUE(mutex.lock() && mutex.tryLock());
    EXPECT_FALSE(isFreeForOthers());
    mutex.unlock();
    EXPECT_FALSE(isFreeForOthers());
    mutex.unlock();
    EXPECT_TRUE(isFreeForOthers());
}

TEST(Threads, ALockWhoseOwnerEndedSaysSoOnce) {
    Mutex mutex;
    Thread::start([&] { EXPECT_TRUE(mutex.lock() && mutex.lock()); }).join();
    // The first lock after its owner's end answers false and leaves nothing held: a single unlock
    // after the second one is enough for the next thread to get it.
    EXPECT_FALSE(mutex.lock());
    EXPECT_TRUE(mutex.lock());
    mutex.unlock();
    EXPECT_TRUE(Thread::start([&] { EXPECT_TRUE(mutex.lock()); }).join());
    // That thread has ended without an unlock too, and tryLock must say so as lock does.
    EXPECT_FALSE(mutex.tryLock());
}

TEST(Threads, ALockGuardsWhatManyChange) {
    Mutex mutex;
    int count = 0;
    std::vector<Thread> threads;
    for (int index = 0; index < 4; index++)
        threads.push_back(Thread::start([&] {
            // Four threads of 5000 turns make 20000; fewer would mean that two of them changed the
            // count at once.
            for (int turn = 0; turn < 5000; turn++) {
                EXPECT_TRUE(mutex.lock());
                count++;
                mutex.unlock();
            }
        }));
    for (Thread& thread : threads)
        thread.join();
    EXPECT_EQ(count, 20000);
}

TEST(Threads, ASignalIsKeptForOneWait) {
    Event event;
    event.signal();
    // A second signal before anybody waits adds nothing, so only the first of the two waits
    // succeeds.
    event.signal();
    EXPECT_TRUE(event.wait(Milliseconds(0)));
    EXPECT_FALSE(event.wait(Milliseconds(0)));
    event.signal();
    event.reset();
    EXPECT_FALSE(event.wait(shortly));
}

TEST(Threads, EachSignalFreesOneWaitingThread) {
    Event event;
    Event hasWoken;
    std::atomic<int> woken = 0;
    std::vector<Thread> threads;
    for (int index = 0; index < 4; index++)
        threads.push_back(Thread::start([&] {
            event.wait();
            woken++;
            hasWoken.signal();
        }));
    for (int expected = 1; expected <= 4; expected++) {
        // Lets the threads reach their wait. The sleep after the wake gives a second thread time
        // to wake wrongly, which would make the count larger than expected.
        sleepFor(shortly);
        event.signal();
        EXPECT_TRUE(hasWoken.wait(Milliseconds(10'000)));
        sleepFor(shortly);
        EXPECT_EQ(woken, expected);
    }
    for (Thread& thread : threads)
        thread.join();
}

TEST(Threads, NoSignalIsLostBetweenTwoThreads) {
    Event ping;
    Event pong;
    Thread thread = Thread::start([&] {
        for (int turn = 0; turn < 20000; turn++) {
            ping.wait();
            pong.signal();
        }
    });
    for (int turn = 0; turn < 20000; turn++) {
        ping.signal();
        // Both threads go in step, so one lost signal would stop them for good; the limit names
        // the turn instead.
        ASSERT_TRUE(pong.wait(Milliseconds(10'000))) << "turn " << turn;
    }
    thread.join();
}

TEST(Threads, JoiningWaitsForAllThatRunsAtTheEnd) {
    std::vector<int> order;
    struct Step {
        std::vector<int>& order;
        int number;
    };
    // The functions are noted in the order 1, 2 and expected to run as 2, 1. Each sleeps first, so
    // a join that did not wait for them would find the list too short.
    Step steps[] = {{order, 1}, {order, 2}};
    const auto note = [](void* step) {
        sleepFor(shortly);
        static_cast<Step*>(step)->order.push_back(static_cast<Step*>(step)->number);
    };
    Event mayEnd;
    Thread thread = Thread::start([&] {
        for (Step& step : steps)
            atThreadExit(note, &step);
        mayEnd.wait();
    });
    EXPECT_FALSE(thread.join(shortly));
    EXPECT_TRUE(thread.isRunning());
    mayEnd.signal();
    EXPECT_TRUE(thread.join());
    EXPECT_FALSE(thread.isRunning());
    EXPECT_EQ(order, (std::vector{2, 1}));
}

TEST(Threads, AThreadDoesNotWaitForItself) {
    Thread thread;
    Event isKnown;
    std::atomic<bool> hasWaited = true;
    thread = Thread::start([&] {
        // The thread may run before the assignment to `thread` is done, so it waits until that
        // variable may be used.
        isKnown.wait();
        hasWaited = thread.join();
    });
    isKnown.signal();
    ASSERT_TRUE(thread.join(Milliseconds(10'000)));
    EXPECT_FALSE(hasWaited);
}

TEST(Threads, AThreadIsKnownByItsNumberAndMayBeForgotten) {
    uint32_t id = 0;
    Event hasStarted;
    Event mayEnd;
    Event hasEnded;
    {
        // The Thread object goes at the end of this block while its thread still runs. What the
        // lambda refers to is declared outside and lives until hasEnded has come.
        const Thread thread = Thread::start([&] {
            id = currentThreadId();
            hasStarted.signal();
            mayEnd.wait();
            hasEnded.signal();
        });
        hasStarted.wait();
        EXPECT_EQ(thread.id(), id);
        EXPECT_NE(thread.id(), currentThreadId());
    }
    mayEnd.signal();
    EXPECT_TRUE(hasEnded.wait(Milliseconds(10'000)));
}

TEST(Threads, APriorityIsThatOfOneThread) {
    // Linux keeps a niceness for each thread, so a thread's number may stand where a process is
    // asked for.
    const auto niceness = [](uint32_t id) { return getpriority(PRIO_PROCESS, id); };
    const int before = niceness(currentThreadId());
    Event hasChanged;
    Event mayEnd;
    Thread thread = Thread::start([&] {
        EXPECT_TRUE(setCurrentThreadPriority(ThreadPriority::idle));
        EXPECT_GT(niceness(currentThreadId()), before);
        hasChanged.signal();
        mayEnd.wait();
    });
    hasChanged.wait();
    EXPECT_TRUE(thread.setPriority(ThreadPriority::idle));
    EXPECT_EQ(niceness(currentThreadId()), before);
    mayEnd.signal();
    thread.join();
    EXPECT_FALSE(thread.setPriority(ThreadPriority::normal));
}

TEST(Threads, TheMainThreadIsWokenByWhoeverRunsIt) {
    static std::atomic<int> calls;
    // Waking without a waker, here and after it was taken away, must do nothing: the one call
    // counted comes from the thread in between.
    wakeMainThread();
    setMainThreadWaker([] { calls++; });
    Thread::start(wakeMainThread).join();
    setMainThreadWaker(nullptr);
    wakeMainThread();
    EXPECT_EQ(calls, 1);
}

} // namespace
