/*
 * Formats messages for standard output and an optional file, and takes fatal errors through the
 * same path before it ends the process. A message is formatted inside a pool of its own, turned
 * into a console line and a file entry, and then written under one lock. The first fatal error
 * also goes to the hook. The switches are atomics, so threads can read and change them without
 * that lock.
 */
#include "ZKFoundation/Runtime/ZKLog.h"

#include "Platform/Clock.h"
#include "Platform/Files.h"
#include "Platform/Output.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKTask.h"
#include "ZKFoundation/Text/ZKString.h"

#include <atomic>
#include <mutex>
#include <string>

namespace {

std::atomic<bool> logIsOff{false};
std::atomic<bool> fatalErrorWasReported{false};
std::atomic<bool> fatalErrorsReturn{false};
std::atomic<void (*)(const char*)> errorHook{nullptr};

struct LogOutput {
    std::mutex lock; // keeps entries whole; nothing that could log happens under it
    ZKRef<ZKFilePath> path;
    std::string systemPath;
};

// Lives for ever: the last thing to go may still have something to say.
LogOutput& logOutput() {
    static LogOutput& output = *new LogOutput;
    return output;
}

// The day comes before the month. When the local time can't be had, the header shows the values of
// a default LocalTime and the message is still written.
std::string makeFileEntry(ZKString* message) {
    const platform::LocalTime now = platform::toLocalTime(platform::currentTime()).value_or(platform::LocalTime());
    ZKString* lineEnding = ZKString::getLineEnding();
    ZKString* header = ZKString::createWithFormat("********** %02i.%02i.%04i %02i:%02i%@", now.day, now.month, now.year,
                                                  now.hour, now.minute, lineEnding);
    std::string entry(header->getCStringView());
    entry += message->getCStringView();
    entry += lineEnding->getCStringView();
    return entry;
}

void appendToFile(const std::string& path, const std::string& entry) {
    platform::File file =
        platform::File::open(path, {.write = true, .creation = platform::Creation::ifMissing, .othersMayWrite = false});
    if (file)
        file.writeAt(file.size().value_or(0), entry.data(), entry.size());
}

void writeToLog(ZKString* message) {
    // Both texts are made before the lock is taken: making strings could log, and this mutex can't
    // be locked twice by one thread.
    const std::string line = message->getUTF8String() + '\n';
    const std::string fileEntry = makeFileEntry(message);

    LogOutput& output = logOutput();
    const std::lock_guard lock(output.lock);
    platform::print(line);
    if (!output.systemPath.empty())
        appendToFile(output.systemPath, fileEntry);
}

} // namespace

void ZKLogOff() { logIsOff = true; }

void ZKLogOn() { logIsOff = false; }

bool ZKIsLogOn() { return !logIsOff.load(std::memory_order_relaxed); }

ZKFilePath* ZKGetLogFilePath() {
    const std::lock_guard lock(logOutput().lock);
    return logOutput().path;
}

void ZKSetLogFilePath(ZKFilePath* path) {
    std::string systemPath = path ? path->getPosixPath()->getUTF8String() : "";
    // Declared before the lock, so destroyed after it: the swap leaves the old path here, and its
    // release runs with the mutex free.
    ZKRef<ZKFilePath> newPath = path;
    const std::lock_guard lock(logOutput().lock);
    std::swap(logOutput().path, newPath);
    logOutput().systemPath = std::move(systemPath);
}

void ZKLogWithArguments(const char* format, ZKFormatArguments arguments) {
    if (!ZKIsLogOn())
        return;
    ZKPoolScope pool;
    writeToLog(ZKString::createWithFormatAndArguments(format, arguments));
}

void ZKErrorWithArguments(const char* format, ZKFormatArguments arguments) {
    static thread_local bool isReporting = false; // what goes wrong meanwhile says nothing new
    // The exchange lets one caller alone see false, even when several threads fail at once.
    const bool isFirst = !fatalErrorWasReported.exchange(true);
    if (isReporting || !(isFirst || fatalErrorsReturn))
        return;
    {
        isReporting = true;
        const ZKScopeExit end([] { isReporting = false; });
        ZKPoolScope pool;
        ZKString* message = ZKString::createWithFormatAndArguments(format, arguments);
        // The finished text goes in as an argument, so a percent sign in it isn't read as a format
        // again.
        ZKLog("%@", message);
        if (auto* hook = errorHook.load(); hook && isFirst)
            hook(message->getCString());
    }
    // Stands outside the block because exit may not come back: the pool and the flag are settled
    // by then.
    ZKHandleFatalError();
}

bool ZKHasFatalError() { return fatalErrorWasReported; }

void ZKHandleFatalError() {
    if (fatalErrorsReturn)
        return;
    ZKTask* task = ZKTask::getCurrentTask();
    task->setTerminationStatus(1);
    task->exit();
}

void ZKContinueAfterFatalErrors() { fatalErrorsReturn = true; }

void ZKSetErrorHook(void (*hook)(const char* message)) { errorHook = hook; }
