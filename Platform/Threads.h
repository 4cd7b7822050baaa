#pragma once

#include "Platform/Clock.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>

namespace platform {

/// The system's number for the calling thread. A number may come again after its thread has ended. Makes no system call
/// once warm.
uint32_t currentThreadId() noexcept;

enum class ThreadPriority { idle, lowest, belowNormal, normal, aboveNormal, highest, timeCritical };

/// Applies to the calling thread. False when this user may not raise it that far; it then stays as it was.
bool setCurrentThreadPriority(ThreadPriority priority);

/// Calls the function when the calling thread ends, the last registered first. Meant for what is kept for each thread,
/// also for threads that the host has started.
void atThreadExit(void (*function)(void*), void* argument);

/// A thread started by us. Letting go of this object leaves the thread running.
class Thread {
public:
    Thread() = default;
    Thread(Thread&&) = default;
    Thread& operator=(Thread&&) = default;

    /// Returns when the thread runs; empty when the system refuses. The work lets no exception out.
    static Thread start(std::function<void()> work);

    explicit operator bool() const { return _state != nullptr; }
    uint32_t id() const noexcept;
    bool isRunning() const noexcept;

    /// True when the thread has ended, false after the time-out. A thread cannot wait for itself.
    bool join(Milliseconds timeout = forever);

    /// As for the calling thread.
    bool setPriority(ThreadPriority priority);

private:
    struct State;
    std::shared_ptr<State> _state;
};

/// A lock that its owner may take again, and then gives back as many times.
class Mutex {
public:
    Mutex();
    ~Mutex();
    Mutex(const Mutex&) = delete;
    Mutex& operator=(const Mutex&) = delete;

    /// False when the last owner ended without giving the lock back: what it guards may be half-done. The caller does
    /// not have the lock then, and the next one can take it.
    [[nodiscard]] bool lock() noexcept;

    /// Never waits. Allowed on the audio thread; no system call when the lock is free.
    [[nodiscard]] bool tryLock() noexcept;

    void unlock() noexcept;

private:
    bool hasTaken(int error) noexcept;

    alignas(std::max_align_t) std::byte _system[48];
    int _depth = 0;
};

/// Wakes one waiting thread a signal. A signal that finds nobody waiting is kept for the next who comes; a second one
/// adds nothing to it.
class Event {
public:
    /// False after the time-out.
    bool wait(Milliseconds timeout = forever) noexcept;

    /// Never waits. Allowed on the audio thread; a system call only when somebody waits.
    void signal() noexcept;

    /// Forgets a signal that nobody has taken.
    void reset() noexcept;

private:
    std::atomic<uint32_t> _state = 0;
};

/// Any thread may ask for the main thread's attention. Who runs the main thread's loop installs the way to get it; null
/// takes it away, and asking then answers false.
void setMainThreadWaker(void (*wake)()) noexcept;
bool wakeMainThread() noexcept;

} // namespace platform
