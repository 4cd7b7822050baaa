/*
 * Checks what the log prints to standard output and writes to its file, and how fatal errors end
 * or spare the process. Output is captured around a piece of work and compared as a whole. Cases
 * that would end the process or change it for good run in a child, whose exit code carries the
 * result.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/TestFolder.h"

#include <gmock/gmock.h>

#include <unistd.h>

using namespace testing;

namespace {

template <class Work>
std::string outputOf(Work work) {
    internal::CaptureStdout();
    work();
    return internal::GetCapturedStdout();
}

TEST(ZKLog, PrintsWhatAFormatSays) {
    ZKPoolScope pool;
    // Percent signs within an argument are printed as they are and not read as a format again.
    EXPECT_EQ(outputOf([] { ZKLog("%@ has %i of %s", "Track"_zk, 3, "100%s"); }), "Track has 3 of 100%s\n");
    EXPECT_EQ(outputOf([] { ZKLog("%@", ZKString::createWithUTF8String("Größe")); }), "Größe\n");
    // Long enough to show that a line isn't cut to some small buffer.
    const std::string longText(20000, 'x');
    EXPECT_EQ(outputOf([&] { ZKLog("%s!", longText); }), longText + "!\n");
}

class Curious : public ZKObject {
    ZK_OBJECT(Curious, ZKObject)
public:
    ZKString* getObjectDescription() override {
        ++timesAsked;
        // Logs while another log call is being formatted, which must neither block nor mix the two
        // lines.
        ZKLog("asked");
        return "curious"_zk;
    }
    int timesAsked = 0;
};
ZK_DESCRIBE(Curious);

TEST(ZKLog, FormatsNothingWhileItIsOff) {
    ZKPoolScope pool;
    const auto object = ZKNew<Curious>();
    ZKLogOff();
    EXPECT_EQ(outputOf([&] { ZKLog("%@", object); }), "");
    EXPECT_EQ(object->timesAsked, 0);
    ZKLogOn();
    // The description is asked for before the outer line is printed, so "asked" comes first.
    EXPECT_EQ(outputOf([&] { ZKLog("%@", object); }), "asked\ncurious\n");
}

// As "tee" does, when its terminal is closed.
TEST(ZKLog, LetsTheProcessLiveOnWhoseOutputNobodyReadsAnyMore) {
    const auto log = [] {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        // With the reading end closed, writing to the pipe raises SIGPIPE, which by default ends
        // the process.
        close(ends[0]);
        dup2(ends[1], STDOUT_FILENO);
        const ZKPoolScope pool;
        ZKLog("first");
        ZKLog("second");
        // Code 3 is reached only if the process survived both log calls.
        _exit(3);
    };
    EXPECT_EXIT(log(), ExitedWithCode(3), "");
}

TEST(ZKLog, DatesEachEntryOfTheFile) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFilePath* path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "log.txt"));
    ZKSetLogFilePath(path);
    EXPECT_EQ(ZKGetLogFilePath(), path);
    outputOf([] {
        ZKLog("first");
        ZKLog("%@", ZKString::createWithUTF8String("ü"));
    });
    // Ends logging to the file, so the next line must not appear in it.
    ZKSetLogFilePath(nullptr);
    outputOf([] { ZKLog("not in the file"); });

    // Each entry has its own date line, and lines end in CR LF. The ü arrives as the single byte
    // FC, not as its two bytes in UTF-8.
    const std::string date = "\\*{10} [0-9]{2}\\.[0-9]{2}\\.[0-9]{4} [0-9]{2}:[0-9]{2}\r\n";
    EXPECT_THAT(folder.read("log.txt"), MatchesRegex(date + "first\r\n" + date + "\xFC\r\n"));
}

// Fatal errors are told of once a process.

TEST(ZKError, EndsTheProcessAsFailed) {
    Child child([] {
        ZKPoolScope pool;
        ZKSetErrorHook([](const char* message) {
            // A wrong message ends the child with 99, which sets it apart from the 1 expected of
            // ZKError itself.
            if (std::string_view(message) != "no 7")
                _exit(99);
        });
        ZKError("no %i", 7);
        return true;
    });
    EXPECT_EQ(child.wait(), 1);
}

TEST(ZKError, MayReturnAndIsLoggedEachTime) {
    Child child([] {
        // Static for the hook, which can't capture. Both errors are printed, but the hook runs for
        // the first one only.
        static int timesHooked;
        ZKPoolScope pool;
        ZKContinueAfterFatalErrors();
        ZKSetErrorHook([](const char*) { ++timesHooked; });
        const std::string output = outputOf([] {
            ZKError("%s", "100%");
            ZKError("second");
        });
        return output == "100%\nsecond\n" && timesHooked == 1;
    });
    EXPECT_TRUE(child.succeeds());
}

} // namespace
