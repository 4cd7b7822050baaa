#pragma once

#include <mutex>

/// Held by whoever edits: by each call that hosts make on the thread of their user interface, and by what
/// must be prepared before a file is rendered, on whatever thread that is. All instances share it, as they share their
/// sounds. A thread may hold it several times, since hosts call back.
inline std::recursive_timed_mutex& ZKGetEditingLock() {
    static auto& lock = *new std::recursive_timed_mutex;
    return lock;
}
