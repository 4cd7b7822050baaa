#pragma once

#include "Platform/Files.h"

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace platform {

/// One-way bytes between two processes or threads.
class Pipe {
public:
    /// Not open when the system refuses.
    Pipe();

    explicit operator bool() const { return _readingEnd || _writingEnd; }

    /// Waits until some bytes have come, and answers how many. 0 when no more can come: the writing end was closed
    /// everywhere, or `stopReading` was called. Nothing on an error.
    std::optional<size_t> read(void* bytes, size_t length);

    /// Waits until all bytes have been taken. False when nobody can read them any more.
    bool write(const void* bytes, size_t length);

    /// Ends every present and future `read`. Allowed while another thread reads, which should be joined before the pipe
    /// goes.
    void stopReading() noexcept;

    void closeReadingEnd() { _readingEnd.close(); }
    void closeWritingEnd() { _writingEnd.close(); }

private:
    friend class Process;

    File _readingEnd;
    File _writingEnd;
    File _stop;
};

/// What a child process is started with. A stream without a pipe is shared with this process. The ends of the pipes
/// that the child gets are closed here once it was started or refused.
struct ProcessSetup {
    std::string program; ///< searched in the system's usual places when it holds no "/"
    std::vector<std::string> arguments;
    Pipe* input = nullptr;
    Pipe* output = nullptr;
    Pipe* errors = nullptr;
};

/// A child process. Letting go of this object leaves the child running.
class Process {
public:
    Process() = default;
    Process(Process&& other) noexcept;
    Process& operator=(Process&& other) noexcept;
    ~Process();

    /// Runs the program directly, no shell reads the arguments. Empty when it cannot be started.
    static Process start(const ProcessSetup& setup);

    explicit operator bool() const { return _id > 0; }
    int id() const { return _id; }

    /// Never waits.
    bool isRunning();

    /// Nothing while the child runs. A child that a signal ended answers the signal's number below zero.
    std::optional<int> exitCode();

    /// Ends the child at once, whatever it does.
    void kill();

private:
    int _id = 0;
    std::optional<int> _exitCode;
};

int currentProcessId() noexcept;

/// Whether standard output goes to a terminal, where a line may be drawn again.
bool isOutputTerminal() noexcept;

/// The file that this code runs from: the program, or the library that a host has loaded. Empty when the system does
/// not say.
std::string modulePath();

/// Ends this process in the usual way: what was registered to run at exit runs.
[[noreturn]] void exitProcess(int exitCode);

} // namespace platform
