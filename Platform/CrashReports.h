#pragma once

namespace platform {

struct Crash {
    int signal;
    const void* address; ///< what the process tripped over, where the system tells
};

/// Called on the thread that crashed. It may call only the two functions below and what is as careful as they are: no
/// allocation, no lock, no log.
using CrashHandler = void (*)(const Crash& crash);

/// From now on the handler sees each crash of the process first; then whoever handled crashes before, and at last the
/// system, go on as if it had not been there. A second call changes the handler only.
bool installCrashHandler(CrashHandler handler);

/// Writes what is known of the crash, the calls that led there and the loaded libraries as text to a private file,
/// which is created or emptied. Without a crash it tells of the calling thread.
bool writeCrashReport(const char* path, const Crash* crash) noexcept;

/// Writes the text to the standard output.
void printWhileCrashing(const char* text) noexcept;

} // namespace platform
