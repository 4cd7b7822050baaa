/*
 * These tests check how Xlib errors are handled for windows opened on a test desktop. A rejected
 * request must only be reported as text, while a lost connection must end the process through the
 * handler's own exit code.
 */
#include "Platform/UserInterface/ErrorsOfInnerWindows.h"

#include "tests/Platform/UserInterface/TestDesktop.h"

#include <gtest/gtest.h>

#include <string>
#include <sys/socket.h>
#include <unistd.h>

#include <X11/Xlib.h> // last, as it gives many names another meaning

using namespace platform;

namespace {

class ErrorsOfInnerWindowsTest : public testing::Test {
protected:
    ErrorsOfInnerWindowsTest() {
        handleErrorsOfInnerWindows(
            {.didFail = [](const char* description) { latest = description; }, .didLoseDesktop = [] { _exit(4); }});
    }

    // Static because the handler is a lambda without captures and so cannot reach the fixture
    // object.
    static inline std::string latest;
    TestDesktop desktop;
};

} // namespace

TEST_F(ErrorsOfInnerWindowsTest, GoesOnAfterAMistake) {
    Display* display = XOpenDisplay(nullptr);
    XDestroyWindow(display, 12345);
    // Errors arrive asynchronously, so this round trip makes the server's answer come in before
    // the check.
    XSync(display, False);
    EXPECT_EQ(latest, "BadWindow (invalid Window parameter)");
    XCloseDisplay(display);
}

TEST_F(ErrorsOfInnerWindowsTest, LetsTheMainThreadEndInOrderWhenTheDesktopGoes) {
    const auto loseDesktop = [] {
        Display* display = XOpenDisplay(nullptr);
        shutdown(ConnectionNumber(display), SHUT_RDWR);
        XSync(display, False);
    };
    // Runs in a child process, so the exit leaves the test run alive.
    EXPECT_EXIT(loseDesktop(), testing::ExitedWithCode(4), "");
}
