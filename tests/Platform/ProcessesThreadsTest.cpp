/*
 * Starts real programs such as cat, printf and /bin/sh and checks their pipes, arguments, exit
 * codes, file limits and removal after their end. Tests collect a child's output with readAll,
 * which returns when the pipe gives nothing more, and poll for its end with waitFor.
 */
#include "Platform/Processes.h"

#include "Platform/OpenFileLimit.h"
#include "Platform/Threads.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>

using namespace platform;

namespace {

std::string readAll(Pipe& pipe) {
    std::string text;
    char bytes[256];
    // A failed read and the end of the pipe both stop the loop, as value_or makes 0 of a missing
    // value.
    while (const size_t length = pipe.read(bytes, sizeof bytes).value_or(0))
        text.append(bytes, length);
    return text;
}

int waitFor(Process& process) {
    while (process.isRunning())
        sleepFor(Milliseconds(1));
    return process.exitCode().value();
}

TEST(Processes, AChildReadsAndWritesThroughPipes) {
    Pipe input;
    Pipe output;
    Process process = Process::start({.program = "cat", .input = &input, .output = &output});
    ASSERT_TRUE(process);
    const std::string text(1'000'000, 'x'); // more than a pipe holds
    // Needs a thread of its own: cat stops reading once its output pipe is full, so writing
    // everything before reading anything would block both sides for good.
    Thread writer = Thread::start([&] {
        EXPECT_TRUE(input.write(text.data(), text.size()));
        input.closeWritingEnd();
    });
    EXPECT_EQ(readAll(output), text);
    EXPECT_EQ(waitFor(process), 0);
    writer.join();
}

TEST(Processes, TheProgramKnowsItsFile) {
    const std::string path = modulePath();
    EXPECT_TRUE(path.starts_with('/'));
    EXPECT_TRUE(path.ends_with("/PlatformTests")) << path;
}

TEST(Processes, NoShellReadsTheArguments) {
    Pipe output;
    // printf repeats its format for each argument that is left, so each of the four comes back
    // with a bar behind it, the empty one as a bare bar.
    const Process process = Process::start(
        {.program = "printf", .arguments = {"%s|", "$HOME; exit", "a  b", "`id`", ""}, .output = &output});
    EXPECT_EQ(readAll(output), "$HOME; exit|a  b|`id`||");
}

TEST(Processes, TheExitCodeTellsHowAChildEnded) {
    Process failing = Process::start({.program = "/bin/sh", .arguments = {"-c", "exit 7"}});
    EXPECT_EQ(waitFor(failing), 7);

    // The shell ignores TERM, and sleep inherits that through exec. The expected -SIGKILL thus
    // shows both the signal sent and that a death by signal is told as its negative number.
    Process stubborn = Process::start({.program = "/bin/sh", .arguments = {"-c", "trap '' TERM; exec sleep 100"}});
    EXPECT_TRUE(stubborn.isRunning());
    EXPECT_EQ(stubborn.exitCode(), std::nullopt);
    stubborn.kill();
    EXPECT_EQ(waitFor(stubborn), -SIGKILL);
}

TEST(Processes, ManyFilesCanBeOpenHereButNotInChildren) {
    rlimit usual;
    getrlimit(RLIMIT_NOFILE, &usual);
    // Lowers only the soft limit, so that allowManyOpenFiles has room to raise it again for the
    // 150 files below.
    const rlimit few = {100, usual.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    allowManyOpenFiles();
    std::vector<File> files;
    for (int count = 0; count < 150; ++count)
        files.push_back(File::open("/dev/null"));
    EXPECT_TRUE(files.back());

    Pipe output;
    const Process process =
        Process::start({.program = "/bin/sh", .arguments = {"-c", "sleep 0.1; ulimit -n"}, .output = &output});
    // The child sees the limit from before allowManyOpenFiles, not the raised one.
    EXPECT_EQ(readAll(output), "100\n");
    setrlimit(RLIMIT_NOFILE, &usual);
}

TEST(Processes, WhatCannotStartClosesItsPipesAllTheSame) {
    Pipe output;
    EXPECT_FALSE(Process::start({.program = "/missing/program", .output = &output}));
    EXPECT_FALSE(Process::start({.program = "/etc/passwd", .output = &output}));
    EXPECT_EQ(readAll(output), "");
}

TEST(Processes, WritingToAnEndedChildOnlyFails) {
    Pipe input;
    Process process = Process::start({.program = "true", .input = &input});
    waitFor(process);
    // Writing to a pipe without a reader raises SIGPIPE by default, which would end the tests;
    // here it must only return false.
    EXPECT_FALSE(input.write("x", 1));
}

TEST(Processes, AWaitingReaderCanBeStopped) {
    Pipe pipe;
    Thread reader = Thread::start([&] { EXPECT_EQ(readAll(pipe), ""); });
    // The writing end is still open, so the reader finds no end of the pipe and goes on waiting
    // until stopReading.
    EXPECT_FALSE(reader.join(Milliseconds(20)));
    pipe.stopReading();
    EXPECT_TRUE(reader.join(Milliseconds(10'000)));
}

TEST(Processes, AForgottenChildDoesNotStayAsAGhost) {
    Pipe input;
    // The Process is a temporary and gone after this line, while cat still waits for input.
    const int id = Process::start({.program = "cat", .input = &input}).id();
    input.closeWritingEnd(); // ends it
    siginfo_t ended;
    // WNOWAIT only looks: the ended child stays in the system's list, so that the check below can
    // tell whether somebody else removed it.
    ASSERT_EQ(waitid(P_PID, static_cast<id_t>(id), &ended, WEXITED | WNOWAIT), 0);
    // Starting another child must clear away the forgotten one; after that waitid fails, as there
    // is no such child any more.
    Process::start({.program = "true"});
    EXPECT_NE(waitid(P_PID, static_cast<id_t>(id), &ended, WEXITED | WNOHANG | WNOWAIT), 0);
}

} // namespace
