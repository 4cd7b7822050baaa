/*
 * Lets a child process crash on purpose and examines what it leaves behind: its output, the report
 * in the cache folder and the log file. The helper points the child's folders into a test folder,
 * runs a preparation, installs the handler and aborts. One last test asks for a report without any
 * crash.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/TestFolder.h"

#include <cstdlib>
#include <gmock/gmock.h>

using namespace testing;

namespace {

// What a program prints that installs the handler and crashes.
std::string crash(const TestFolder& folder, void (*prepare)()) {
    // Capturing begins before the child starts, so that its output is caught too.
    internal::CaptureStdout();
    Child child([&] {
        setenv("TMPDIR", folder.path().c_str(), 1);
        setenv("XDG_CACHE_HOME", (folder / "caches").c_str(), 1); // which a new user doesn't have yet
        // With the default action in place the abort really ends the child, which shows as the
        // negative signal number.
        signal(SIGABRT, SIG_DFL);
        prepare();
        ZKInstallCrashHandler();
        abort();
        return true;
    });
    EXPECT_EQ(child.wait(), -SIGABRT);
    return internal::GetCapturedStdout();
}

TEST(ZKCrashHandler, LeavesAReport) {
    const TestFolder folder;
    const std::string path = folder / "caches/orvo/zkminidump.dmp";
    EXPECT_EQ(crash(folder, ZKLogOff),
              "-- begin callstack ----------------------------------------------------------\n"
              "Writing " +
                  path +
                  " succeeded\n"
                  "-- end callstack ------------------------------------------------------------\n");
    EXPECT_THAT(folder.read("caches/orvo/zkminidump.dmp"), HasSubstr("signal  6"));
}

TEST(ZKCrashHandler, TellsTheLogFile) {
    const TestFolder folder;
    crash(folder, [] {
        ZKSetLogFilePath(ZKFilePath::getTemporaryDirectory()->getPathToFileWithName("Log.txt"_zk));
        ZKLog("Hello");
    });
    // Lines in the log file end with a carriage return and a newline, those on standard output
    // with a newline alone.
    EXPECT_THAT(folder.read("Log.txt"),
                AllOf(HasSubstr("Hello\r\n-- begin callstack ---"), HasSubstr("succeeded\r\n-- end callstack ---")));
}

TEST(ZKCrashHandler, DoesNothingWhenItIsSwitchedOff) {
    const TestFolder folder;
    EXPECT_EQ(crash(folder, ZKSwitchOffCrashHandler), "");
    // Not even the cache folder may have been created.
    EXPECT_EQ(folder.count(), 0U);
}

TEST(ZKCrashHandler, WritesNoReportWithoutACrash) {
    internal::CaptureStdout();
    ZKWriteCrashReport(nullptr);
    EXPECT_THAT(internal::GetCapturedStdout(), HasSubstr("\nno real crash\n"));
}

} // namespace
