/*
 * Provides recursive mutexes that notice when their holder has died, and an event on which threads
 * sleep. A Mutex counts in _depth how often it is held; the count changes only while the lock is
 * held. An Event is a single number, and each signal lets one waiter through.
 */
#include "Platform/Threads.h"

#include "Platform/linux/Waiting.h"

#include <cerrno>
#include <new>
#include <pthread.h>

namespace platform {

namespace {

pthread_mutex_t* systemMutex(std::byte* storage) { return std::launder(reinterpret_cast<pthread_mutex_t*>(storage)); }

enum EventState : uint32_t { idle, signalled, awaited };

} // namespace

void makeMutex(void* memory, bool isSharedByProcesses) {
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
    // Without this, a lock whose holder has died would block the others forever instead of
    // reporting EOWNERDEAD.
    pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
    pthread_mutexattr_setpshared(&attributes, isSharedByProcesses ? PTHREAD_PROCESS_SHARED : PTHREAD_PROCESS_PRIVATE);
    pthread_mutex_init(new (memory) pthread_mutex_t, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

Mutex::Mutex() {
    static_assert(sizeof(pthread_mutex_t) <= sizeof _system);
    makeMutex(_system, false);
}

Mutex::~Mutex() {
    // The system keeps a list of the locks that a thread holds; this one must not stay on it.
    while (_depth > 0)
        unlock();
    pthread_mutex_destroy(systemMutex(_system));
}

bool Mutex::lock() noexcept { return hasTaken(pthread_mutex_lock(systemMutex(_system))); }

bool Mutex::tryLock() noexcept { return hasTaken(pthread_mutex_trylock(systemMutex(_system))); }

bool Mutex::hasTaken(int error) noexcept {
    if (error == EOWNERDEAD) {
        _depth = 0;
        // Must come before the unlock: a mutex released without it can never be locked again.
        pthread_mutex_consistent(systemMutex(_system));
        pthread_mutex_unlock(systemMutex(_system));
    }
    if (error == 0)
        _depth++;
    return error == 0;
}

void Mutex::unlock() noexcept {
    // Lowered before the release, since afterwards the count belongs to the next holder.
    _depth--;
    pthread_mutex_unlock(systemMutex(_system));
}

bool Event::wait(Milliseconds timeout) noexcept {
    const Deadline deadline(timeout);
    for (bool isInTime = true;;) {
        uint32_t state = signalled;
        // Takes the signal and clears it in one step, so two waiters can't both have it. On
        // failure, state holds what was found instead. After the time has run out the loop comes
        // here once more and doesn't miss a late signal.
        if (_state.compare_exchange_strong(state, idle))
            return true;
        if (!isInTime)
            return false;
        // Nobody sleeps unless the state says so: that is what a signal looks at.
        if (state == awaited || _state.compare_exchange_strong(state, awaited))
            isInTime = sleepWhile(_state, awaited, deadline);
    }
}

void Event::signal() noexcept {
    // The state doesn't tell how many sleep, so all are woken; one takes the signal and the others
    // set awaited again.
    if (_state.exchange(signalled) == awaited)
        wakeAll(_state);
}

void Event::reset() noexcept {
    // Changes nothing but signalled. If awaited were cleared, the next signal wouldn't wake the
    // sleepers.
    uint32_t state = signalled;
    _state.compare_exchange_strong(state, idle);
}

} // namespace platform
