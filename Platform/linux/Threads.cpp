#include "Platform/Threads.h"

#include "Platform/linux/System.h"
#include "Platform/linux/Waiting.h"

#include <cxxabi.h>
#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>
#include <utility>

extern "C" void* __dso_handle;

namespace platform {

namespace {

bool setPriorityOf(uint32_t threadId, ThreadPriority priority) {
    const auto thread = static_cast<pid_t>(threadId);
    if (priority == ThreadPriority::timeCritical) {
        // Above what runs now and then, below what the system itself needs in time.
        const sched_param realTime = {.sched_priority = 40};
        return sched_setscheduler(thread, SCHED_RR | SCHED_RESET_ON_FORK, &realTime) == 0 || fail();
    }

    constexpr int niceness[] = {19, 10, 5, 0, -5, -10}; // idle to highest
    const sched_param timeShared = {.sched_priority = 0};
    const int policy = priority == ThreadPriority::idle ? SCHED_IDLE : SCHED_OTHER;
    return (sched_setscheduler(thread, policy | SCHED_RESET_ON_FORK, &timeShared) == 0 &&
            setpriority(PRIO_PROCESS, threadId, niceness[static_cast<size_t>(priority)]) == 0) ||
           fail();
}

std::atomic<void (*)()> mainThreadWaker = nullptr;

} // namespace

uint32_t currentThreadId() noexcept {
    thread_local const auto id = static_cast<uint32_t>(gettid());
    return id;
}

bool setCurrentThreadPriority(ThreadPriority priority) { return setPriorityOf(currentThreadId(), priority); }

void atThreadExit(void (*function)(void*), void* argument) {
    // What ends thread_local objects also keeps this library loaded until the thread has ended, and takes functions
    // that are registered while others run.
    abi::__cxa_thread_atexit(function, argument, &__dso_handle);
}

// Held by the thread and by who started it. The last of them lets the system forget the thread.
struct Thread::State {
    std::function<void()> work;
    pthread_t thread = {};
    std::atomic<uint32_t> id = 0;
    std::atomic<uint32_t> hasEnded = 0;
    bool isJoined = false;

    ~State() {
        if (id != 0 && !isJoined)
            pthread_detach(thread);
    }

    static void* run(void* argument) noexcept {
        const std::unique_ptr<std::shared_ptr<State>> owner(static_cast<std::shared_ptr<State>*>(argument));
        State& state = **owner;
        state.id = currentThreadId();
        wakeAll(state.id);
        std::exchange(state.work, nullptr)();
        state.hasEnded = 1;
        wakeAll(state.hasEnded);
        return nullptr;
    }
};

Thread Thread::start(std::function<void()> work) {
    const auto state = std::make_shared<State>();
    state->work = std::move(work);
    auto forThread = std::make_unique<std::shared_ptr<State>>(state);
    const int error = pthread_create(&state->thread, nullptr, State::run, forThread.get());
    if (error != 0) {
        fail(error);
        return {};
    }
    forThread.release();
    while (state->id == 0)
        sleepWhile(state->id, 0, Deadline(forever));

    Thread thread;
    thread._state = state;
    return thread;
}

uint32_t Thread::id() const noexcept { return _state ? _state->id.load() : 0; }

bool Thread::isRunning() const noexcept { return _state && !_state->hasEnded; }

bool Thread::join(Milliseconds timeout) {
    if (!_state || _state->isJoined)
        return true;
    if (isRunning() && _state->id == currentThreadId())
        return false; // it is ending the program, perhaps: nobody would wake it
    const Deadline deadline(timeout);
    while (!_state->hasEnded)
        if (!sleepWhile(_state->hasEnded, 0, deadline))
            return false;
    pthread_join(_state->thread, nullptr); // what was registered to run at its end has run then
    _state->isJoined = true;
    return true;
}

bool Thread::setPriority(ThreadPriority priority) { return isRunning() ? setPriorityOf(id(), priority) : fail(ESRCH); }

void setMainThreadWaker(void (*wake)()) noexcept { mainThreadWaker = wake; }

bool wakeMainThread() noexcept {
    const auto wake = mainThreadWaker.load();
    if (wake)
        wake();
    return wake != nullptr;
}

} // namespace platform
