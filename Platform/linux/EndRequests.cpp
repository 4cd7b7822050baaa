#include "Platform/EndRequests.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <iterator>

namespace platform {

namespace {

// The session ends, the terminal is closed, and Control-C in it.
constexpr int endSignals[] = {SIGTERM, SIGHUP, SIGINT};

struct sigaction handlersBefore[std::size(endSignals)];
std::atomic<void (*)() noexcept> teller = nullptr;
std::atomic<bool> hasCome = false;

void onSignal(int) {
    const int errorBefore = errno;
    hasCome = true;
    if (const auto tell = teller.load())
        tell();
    errno = errorBefore;
}

} // namespace

EndRequests::EndRequests(void (*tell)() noexcept) {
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
}

bool EndRequests::take() noexcept { return hasCome.exchange(false); }

} // namespace platform
