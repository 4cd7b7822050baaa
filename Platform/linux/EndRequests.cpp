#include "Platform/EndRequests.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <ctime>
#include <iterator>
#include <optional>
#include <unistd.h>

namespace platform {

namespace {

// The session ends, the terminal is closed, and Control-C in it.
constexpr int endSignals[] = {SIGTERM, SIGHUP, SIGINT};

struct sigaction handlersBefore[std::size(endSignals)];
std::atomic<void (*)() noexcept> teller = nullptr;
std::atomic<bool> hasCome = false;

/// Makes the thread crash that takes no request. Within a signal handler nothing else can be set to a time.
std::optional<timer_t> hangTimer;
itimerspec hangTime = {};

void setHangTimer(const itimerspec& time) noexcept {
    if (hangTimer)
        timer_settime(*hangTimer, 0, &time, nullptr);
}

void makeHangTimer(Milliseconds time) {
    if (time == forever)
        return;
    hangTime = {.it_interval = {}, .it_value = {time.count() / 1000, time.count() % 1000 * 1'000'000}};
    sigevent event = {};
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = SIGABRT;
    event._sigev_un._tid = gettid();
    timer_t timer;
    if (timer_create(CLOCK_MONOTONIC, &event, &timer) == 0)
        hangTimer = timer;
}

void onSignal(int) {
    const int errorBefore = errno;
    if (!hasCome)
        setHangTimer(hangTime); // first, so that whoever takes the request, on another thread, stops it
    hasCome = true;
    if (const auto tell = teller.load())
        tell();
    errno = errorBefore;
}

} // namespace

EndRequests::EndRequests(void (*tell)() noexcept, Milliseconds longestWait) {
    makeHangTimer(longestWait);
    hasCome = false;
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
}

EndRequests::~EndRequests() {
    for (size_t index = 0; index < std::size(endSignals); index++)
        sigaction(endSignals[index], &handlersBefore[index], nullptr);
    teller = nullptr;
    if (hangTimer)
        timer_delete(*hangTimer);
    hangTimer.reset();
}

bool EndRequests::take() noexcept {
    if (!hasCome.exchange(false))
        return false;
    setHangTimer({});
    return true;
}

} // namespace platform
