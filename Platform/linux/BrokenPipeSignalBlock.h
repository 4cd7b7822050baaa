#pragma once

#include <csignal>
#include <ctime>

namespace platform {

/// Writing to a pipe that nobody reads sends a signal, which would end the process. While this object lives the signal
/// does not arrive, and one that was sent meanwhile is taken back.
class BrokenPipeSignalBlock {
public:
    BrokenPipeSignalBlock() {
        sigemptyset(&_signal);
        sigaddset(&_signal, SIGPIPE);
        sigset_t pending;
        sigpending(&pending);
        _wasPending = sigismember(&pending, SIGPIPE) == 1;
        pthread_sigmask(SIG_BLOCK, &_signal, &_maskBefore);
    }

    ~BrokenPipeSignalBlock() {
        constexpr timespec atOnce = {};
        if (!_wasPending)
            sigtimedwait(&_signal, nullptr, &atOnce);
        pthread_sigmask(SIG_SETMASK, &_maskBefore, nullptr);
    }

private:
    sigset_t _signal;
    sigset_t _maskBefore;
    bool _wasPending;
};

} // namespace platform
