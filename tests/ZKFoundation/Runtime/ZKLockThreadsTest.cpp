/*
 * Checks that the lock is recursive and tied to its thread, and that a condition stores one
 * signal. Helper threads are joined before their results are read, so plain variables suffice
 * except where a test looks at a thread still running.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <atomic>
#include <gtest/gtest.h>
#include <mutex>
#include <thread>

namespace {

template <class Work>
auto onOtherThread(Work work) {
    decltype(work()) result{};
    std::thread([&] { result = work(); }).join();
    return result;
}

TEST(ZKLock, BelongsToOneThreadUntilItIsUnlockedAsOftenAsLocked) {
    const auto lock = ZKNew<ZKLock>();
    // Has to run on another thread, since tryLock also succeeds for the owner. It undoes its own
    // lock, so asking changes nothing.
    const auto isFree = [&] {
        const bool isTaken = lock->tryLock();
        if (isTaken)
            lock->unlock();
        return isTaken;
    };
    lock->lock();
    EXPECT_TRUE(lock->tryLock());
    EXPECT_FALSE(onOtherThread(isFree));
    lock->unlock();
    // Locked twice and unlocked once, the lock still belongs to the first thread.
    EXPECT_FALSE(onOtherThread(isFree));
    lock->unlock();
    EXPECT_TRUE(onOtherThread(isFree));
}

TEST(ZKLock, GuardsWhatItGuards) {
    const auto lock = ZKNew<ZKLock>();
    int sum = 0;
    const auto add = [&] {
        for (int i = 0; i < 10000; ++i) {
            const std::lock_guard guard(*lock);
            ++sum;
        }
    };
    std::thread other(add);
    add();
    other.join();
    EXPECT_EQ(sum, 20000);
}

TEST(ZKLock, RaisesWhenItsOwnerHasEnded) {
    ZKPoolScope pool;
    const auto lock = ZKNew<ZKLock>();
    // The thread ends without unlocking, so no one is left who could.
    std::thread([&] { lock->lock(); }).join();
    EXPECT_THROW(lock->lock(), ZKException*);
}

TEST(ZKCondition, KeepsOneSignalForTheNextWhoWaits) {
    const auto condition = ZKNew<ZKCondition>();
    condition->signal();
    condition->signal();
    EXPECT_TRUE(condition->wait());

    // The two signals above count as one, which the first wait has used up. This second wait must
    // therefore block until the next signal.
    std::atomic<bool> isAwake = false;
    std::thread waiting([&] { isAwake = condition->wait(); });
    // Gives the thread time to wake wrongly; a slow start can't make the test fail.
    ZKThread::sleepForSeconds(0.02);
    EXPECT_FALSE(isAwake);
    condition->signal();
    waiting.join();
    EXPECT_TRUE(isAwake);
}

} // namespace
