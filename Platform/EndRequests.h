#pragma once

#include "Platform/Clock.h"

namespace platform {

/// While one lives, the system's requests to end this process, as at a logout, don't end it: each waits here until it
/// is taken. There is one at a time.
class EndRequests {
public:
    /// What it calls for each request runs within a signal handler, on any thread: it may not allocate or lock
    /// anything. The main thread hangs when a request waits for longer than that, and is made to crash: whoever handles
    /// crashes may save what it can't.
    explicit EndRequests(void (*tell)() noexcept, Milliseconds longestWait = forever);
    ~EndRequests();
    EndRequests(const EndRequests&) = delete;
    EndRequests& operator=(const EndRequests&) = delete;

    /// Whether there were any since the last call.
    bool take() noexcept;
};

} // namespace platform
