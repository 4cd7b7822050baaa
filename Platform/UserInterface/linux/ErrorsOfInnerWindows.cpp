#include "Platform/UserInterface/ErrorsOfInnerWindows.h"

#include "Platform/Clock.h"
#include "Platform/UserInterface/WindowSystem.h"

#include <X11/Xlib.h>
#include <cstdlib>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

InnerWindowErrorHandler handler;

int onError(Display* display, XErrorEvent* error) {
    char description[256];
    XGetErrorText(display, error->error_code, description, sizeof description);
    handler.didFail(description);
    return 0;
}

bool hasDesktop() {
    const WindowSystem* windows = WindowSystem::current();
    return windows && windows->isOpen();
}

// The main thread goes on without the one that comes here, and saves what it can when the desktop itself is gone.
void waitForEnd() {
    constexpr Milliseconds pause(100);
    constexpr Milliseconds longestSaving(30'000);
    while (hasDesktop())
        sleepFor(pause);
    sleepFor(longestSaving);
}

int onLoss(Display*) {
    static bool isEnding = false; // and the library has tried it once more
    if (gettid() != getpid())
        waitForEnd();
    else if (!std::exchange(isEnding, true))
        handler.didLoseDesktop();
    _exit(EXIT_FAILURE);
}

} // namespace

void handleErrorsOfInnerWindows(const InnerWindowErrorHandler& newHandler) noexcept {
    handler = newHandler;
    XSetErrorHandler(onError);
    XSetIOErrorHandler(onLoss);
}

} // namespace platform
