#include "Platform/EndRequests.h"

#include "Platform/CrashedThreads.h"
#include "Platform/Threads.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <ctime>
#include <iterator>

namespace platform {

namespace {

// The session ends, the terminal is closed, and Control-C in it.
constexpr int endSignals[] = {SIGTERM, SIGHUP, SIGINT};

struct sigaction handlersBefore[std::size(endSignals)];
std::atomic<void (*)() noexcept> teller = nullptr;
std::atomic<int64_t> firstTime = 0; ///< of the requests that nobody has taken yet; 0 for none

int64_t getMilliseconds() {
    return std::chrono::duration_cast<Milliseconds>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void onSignal(int) {
    const int errorBefore = errno;
    int64_t none = 0;
    firstTime.compare_exchange_strong(none, getMilliseconds());
    if (const auto tell = teller.load())
        tell();
    errno = errorBefore;
}

// -- A main thread that hangs. While it sleeps in the system until a disk answers, it takes no signal, and nobody else
// is given those that are meant for it.

Thread watcher;
Event watcherEnd;

void takePendingSignal() {
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signal : endSignals)
        sigaddset(&signals, signal);
    constexpr timespec noTime = {};
    if (const int signal = sigtimedwait(&signals, nullptr, &noTime); signal > 0)
        onSignal(signal);
}

void watchMainThread(Milliseconds longestWait) {
    while (!watcherEnd.wait(longestWait / 30)) {
        takePendingSignal();
        const int64_t time = firstTime;
        if (time == 0 || getMilliseconds() - time < longestWait.count())
            continue;
        stopHangingMainThread();
        return;
    }
}

} // namespace

EndRequests::EndRequests(void (*tell)() noexcept, Milliseconds longestWait) {
    firstTime = 0;
    teller = tell;
    struct sigaction action = {};
    action.sa_handler = onSignal;
    action.sa_flags = SA_RESTART;
    for (size_t index = 0; index < std::size(endSignals); index++) {
        struct sigaction& before = handlersBefore[index];
        sigaction(endSignals[index], &action, &before);
        if (before.sa_handler == SIG_IGN) // whoever has started the program wants it to stay
            sigaction(endSignals[index], &before, nullptr);
    }
    watcherEnd.reset();
    if (longestWait != forever)
        watcher = Thread::start([longestWait] { watchMainThread(longestWait); });
}

EndRequests::~EndRequests() {
    watcherEnd.signal();
    watcher.join();
    for (size_t index = 0; index < std::size(endSignals); index++)
        sigaction(endSignals[index], &handlersBefore[index], nullptr);
    teller = nullptr;
}

bool EndRequests::take() noexcept { return firstTime.exchange(0) != 0; }

} // namespace platform
