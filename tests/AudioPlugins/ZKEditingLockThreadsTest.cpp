#include "AudioPlugins/RTAS/ZKEditingLock.h"

#include <gtest/gtest.h>

#include <future>

namespace {

// As a host may wait inside a call for a thread that waits for the end of that call.
TEST(ZKEditingLockThreadsTest, GoesOnAfterSomebodyHasWaitedInVain) {
    ZKEditingLock lock;
    const auto take = [&](int32_t seconds) {
        return std::async(std::launch::async, [&lock, seconds] {
            const std::unique_lock turn(lock, std::chrono::seconds(seconds));
            return turn.owns_lock();
        });
    };
    lock.lock();
    EXPECT_FALSE(take(0).get());
    std::future<bool> patient = take(100);
    EXPECT_FALSE(take(0).get());
    lock.unlock();
    EXPECT_TRUE(patient.get());
    EXPECT_TRUE(take(0).get());
}

} // namespace
