#include "Platform/CrashReports.h"

#include "Platform/CrashLog.h"
#include "Platform/CrashedThreads.h"
#include "Platform/Threads.h"
#include "Platform/linux/System.h"

#include <atomic>
#include <charconv>
#include <csignal>
#include <cstdint>
#include <ctime>
#include <execinfo.h>
#include <fcntl.h>
#include <string_view>
#include <sys/syscall.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr int crashSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

std::atomic<CrashHandler> crashHandler = nullptr;
struct sigaction handlersBefore[std::size(crashSignals)];

bool write(int file, std::string_view text) {
    while (!text.empty()) {
        const ssize_t count = ::write(file, text.data(), text.size());
        if (count <= 0 && errno != EINTR)
            return false;
        text.remove_prefix(count > 0 ? static_cast<size_t>(count) : 0);
    }
    return true;
}

void writeNumber(int file, const char* title, uint64_t number, int base) {
    char digits[64];
    const char* end = std::to_chars(digits, digits + sizeof digits, number, base).ptr;
    write(file, title);
    write(file, base == 16 ? "0x" : "");
    write(file, {digits, static_cast<size_t>(end - digits)});
    write(file, "\n");
}

// Where each library lies in memory, without which the addresses of the calls mean nothing.
bool writeLibraries(int file) {
    const int libraries = open("/proc/self/maps", O_RDONLY | O_CLOEXEC);
    char block[4096];
    ssize_t length;
    bool isWritten = true;
    while (isWritten && libraries >= 0 && (length = read(libraries, block, sizeof block)) > 0)
        isWritten = write(file, {block, static_cast<size_t>(length)});
    close(libraries);
    return isWritten;
}

void handOver(int signal, bool isSent) {
    for (size_t index = 0; index < std::size(crashSignals); index++)
        if (crashSignals[index] == signal)
            sigaction(signal, &handlersBefore[index], nullptr);
    // The thread goes back to what it tripped over, and does so again. What was sent must be sent again.
    if (isSent)
        syscall(SYS_tgkill, getpid(), gettid(), signal);
}

std::atomic<int64_t> longestHold = 0; // in milliseconds
std::atomic<bool> isHolding = false;
std::atomic<bool> isAllSaved = false;
std::atomic<pid_t> watcher = 0; ///< the thread that waits for a crash of the main thread
Event watcherCall;

/// Two would disturb each other.
enum class Saver { nobody, mainThread, watcher };
std::atomic<Saver> saver = Saver::nobody;

bool appoint(Saver who) noexcept {
    Saver nobody = Saver::nobody;
    return saver.compare_exchange_strong(nobody, who);
}

// False when nobody else is there to save: the watcher has crashed himself, or the main thread while it saved, or
// before it has come to the watcher.
bool wakeWhoSaves() {
    const bool isMainThread = gettid() == getpid();
    if (gettid() == watcher || (isMainThread && watcher == 0))
        return false;
    isHolding = true;
    if (!isMainThread)
        wakeMainThread();
    else if (appoint(Saver::watcher))
        watcherCall.signal();
    return !isMainThread || saver == Saver::watcher;
}

bool waitFor(bool (*hasCome)(), int64_t longestTime) {
    constexpr int64_t step = 10;
    constexpr timespec pause = {.tv_sec = 0, .tv_nsec = step * 1'000'000};
    for (int64_t time = 0; time < longestTime && !hasCome(); time += step)
        nanosleep(&pause, nullptr);
    return hasCome();
}

/// By another thread; it has not crashed itself.
std::atomic<bool> isMainThreadStopped = false;
std::atomic<bool> doesMainThreadGoOn = false;

void stopMainThread() { syscall(SYS_tgkill, getpid(), getpid(), SIGABRT); }

// The main thread may be waiting for a lock that this thread has taken. Where it is only busy, it must not change what
// is being saved: it is held, too. While it sleeps until a disk answers, it changes nothing.
void replaceMainThread() {
    constexpr int64_t longestTime = 1000;
    if (!appoint(Saver::watcher))
        return;
    isHolding = true;
    isMainThreadStopped = true;
    stopMainThread();
    waitFor([] { return !isMainThreadStopped; }, longestTime);
    watcherCall.signal();
}

// Who saves may need a lock that this thread has taken, and then neither would ever go on.
void waitUntilAllIsSaved(int64_t longestTime) {
    if (longestTime == 0 || !wakeWhoSaves())
        return;
    if (!waitFor([] { return saver != Saver::nobody; }, longestTime / 2))
        replaceMainThread();
    waitFor([] { return isAllSaved.load(); }, longestTime);
}

// A main thread that was only busy may have a lock that the watcher needs. It is stopped again when all is saved.
bool mustMainThreadGoOn() {
    doesMainThreadGoOn = saver == Saver::watcher;
    if (!doesMainThreadGoOn || isAllSaved)
        return false;
    alarm(static_cast<unsigned>(longestHold / 2000 + 1)); // ends the process if the watcher never has done
    return true;
}

void onSignal(int signal, siginfo_t* information, void*) {
    const int errorBefore = errno;
    const bool isSent = information->si_code <= 0;
    const Crash crash = {signal, isSent ? nullptr : information->si_addr};
    // Called once, even if it crashes itself or another thread does.
    if (const CrashHandler handler = crashHandler.exchange(nullptr))
        handler(crash);
    const bool isStopped = gettid() == getpid() && isMainThreadStopped.exchange(false);
    waitUntilAllIsSaved(isStopped ? longestHold / 2 : longestHold.load());
    if (!isStopped || !mustMainThreadGoOn())
        handOver(signal, isSent);
    errno = errorBefore;
}

// A thread that has used up its stack needs another one to tell of it.
void provideStack() {
    static char stack[64 * 1024];
    stack_t current;
    if (sigaltstack(nullptr, &current) != 0 || !(current.ss_flags & SS_DISABLE))
        return;
    const stack_t ours = {.ss_sp = stack, .ss_flags = 0, .ss_size = sizeof stack};
    sigaltstack(&ours, nullptr);
}

} // namespace

bool installCrashHandler(CrashHandler handler) {
    static bool isInstalled = false;
    crashHandler = handler;
    if (isInstalled)
        return true;

    provideStack();
    void* frame;
    backtrace(&frame, 1); // loads what it needs now, since it must not do so during a crash

    struct sigaction action = {};
    action.sa_sigaction = onSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    isInstalled = true;
    for (size_t index = 0; index < std::size(crashSignals); index++)
        isInstalled = sigaction(crashSignals[index], &action, &handlersBefore[index]) == 0 && isInstalled;
    return isInstalled || fail();
}

void holdCrashedThreads(Milliseconds longestTime) noexcept {
    longestHold = longestTime.count();
    longestHold > 0 ? watcherCall.reset() : watcherCall.signal();
}

bool waitForCrashOfMainThread() noexcept {
    watcher = gettid();
    watcherCall.wait();
    if (saver == Saver::watcher)
        return true;
    watcher = 0;
    return false;
}

void stopHangingMainThread() noexcept { longestHold > 0 ? replaceMainThread() : stopMainThread(); }

bool hasThreadCrashed() noexcept { return isHolding; }

bool beginToSaveAfterCrash() noexcept { return isHolding && appoint(Saver::mainThread); }

void letCrashGoOn() noexcept {
    isAllSaved = true;
    if (doesMainThreadGoOn)
        stopMainThread();
}

bool writeCrashReport(const char* path, const Crash* crash) noexcept {
    const int file = open(path, O_WRONLY | O_CREAT | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0600);
    if (file < 0)
        return fail();
    bool isWritten = makePrivate(file) && (ftruncate(file, 0) == 0 || fail());
    if (isWritten) {
        if (crash) {
            writeNumber(file, "signal  ", static_cast<uint64_t>(crash->signal), 10);
            writeNumber(file, "address ", reinterpret_cast<uintptr_t>(crash->address), 16);
        }
        writeNumber(file, "process ", static_cast<uint64_t>(getpid()), 10);
        writeNumber(file, "thread  ", static_cast<uint64_t>(gettid()), 10);
        write(file, "\n");
        void* frames[128];
        backtrace_symbols_fd(frames, backtrace(frames, std::size(frames)), file);
        isWritten = write(file, "\n") && writeLibraries(file); // who has no room left has none for the end
    }
    return close(file) == 0 && isWritten;
}

void printWhileCrashing(const char* text) noexcept { write(STDOUT_FILENO, text); }

void appendWhileCrashing(const char* path, const char* text) noexcept {
    const int file = open(path, O_WRONLY | O_CREAT | O_APPEND | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0600);
    if (file < 0)
        return;
    write(file, text);
    close(file);
}

} // namespace platform
