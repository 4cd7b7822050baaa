#include "Platform/Threads.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/SystemCallFilter.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

// From now on the system ends this process at its first call, unless that call is to end it.
bool forbidSystemCalls() {
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_exit_group, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_KILL_PROCESS),
    };
    return filterSystemCalls(rules);
}

TEST(AudioThread, LocksAndSignalsMakeNoSystemCallWhenNobodyWaits) {
    Mutex mutex;
    Event event;
    const auto useAll = [&] {
        const bool isLocked = mutex.tryLock() && mutex.tryLock();
        mutex.unlock();
        mutex.unlock();
        event.signal();
        return isLocked && event.wait() && currentThreadId() > 0;
    };
    // Ends by itself, since the usual way out makes other calls under a sanitizer.
    Child allowed([&] { return useAll() && forbidSystemCalls() && useAll() && syscall(SYS_exit_group, 0) == 0; });
    EXPECT_EQ(allowed.wait(), 0);
    Child forbidden([&] { return forbidSystemCalls() && !event.wait(Milliseconds(1)); });
    EXPECT_EQ(forbidden.wait(), -SIGSYS);
}

} // namespace
