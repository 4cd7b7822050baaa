#pragma once

#include "Platform/Clock.h"

#include <atomic>
#include <cstdint>
#include <ctime>

namespace platform {

/// The moment at which a wait that begins now gives up.
class Deadline {
public:
    explicit Deadline(Milliseconds timeout) noexcept;

    /// On the monotonic clock; null when the wait never gives up.
    const timespec* time() const { return _isForever ? nullptr : &_time; }

private:
    timespec _time = {};
    bool _isForever;
};

/// Makes a lock (a `pthread_mutex_t`) in that memory. Its owner may take it again; when he ends, the next one gets it.
void makeMutex(void* memory, bool isSharedByProcesses);

/// Sleeps while the word holds the value, until somebody wakes it; may return too early. False after the deadline.
/// The word may lie in memory that processes share.
bool sleepWhile(const std::atomic<uint32_t>& word, uint32_t value, const Deadline& deadline) noexcept;

/// Touches no memory: whoever slept may have given up the word already.
void wakeAll(const std::atomic<uint32_t>& word) noexcept;

} // namespace platform
