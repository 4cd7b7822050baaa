/*
 * Serves two purposes with one class: the task from getCurrentTask stands for this process and
 * runs exit handlers before it ends, while another task starts a program and watches it. A child
 * needs its path, arguments and pipes before run; isRunning, getTerminationStatus and terminate
 * then work on the process that run has stored. For this process, terminate posts its notification
 * before a handler has run, and then goes through exit.
 */
#include "ZKFoundation/System/ZKTask.h"

#include "Platform/Errors.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKPipe.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(ZKTask);

namespace {

constexpr int32_t statusOfTerminatedTask = -15;

void drainCurrentPool() {
    if (ZKAutoreleasePool* pool = ZKAutoreleasePool::getCurrentPool())
        pool->drain();
}

// Blanks part the arguments, but not between double quotes, which are left out. No other character means anything.
std::vector<std::string> splitArguments(const std::string& line) {
    // The text -o "my file" gives -o and my file. A pair of quotes with nothing between them gives
    // an empty argument, because the argument begins before the quote is looked at.
    std::vector<std::string> arguments;
    bool isQuoted = false;
    bool isWithinArgument = false;
    for (const char character : line) {
        if (character == ' ' && !isQuoted) {
            isWithinArgument = false;
            continue;
        }
        if (!isWithinArgument)
            arguments.emplace_back();
        isWithinArgument = true;
        if (character == '"')
            isQuoted = !isQuoted;
        else
            arguments.back() += character;
    }
    return arguments;
}

} // namespace

ZKTask* ZKTask::getCurrentTask() {
    // Made on the first call and kept from then on. The other methods compare against this pointer
    // to tell this process from a child.
    static ZKTask* task = ZKNew<ZKTask>().detach();
    return task;
}

void ZKTask::initObject() {
    Inherited::initObject();
    _arguments = ZKNew<ZKList>();
}

// -- The end of this process

void ZKTask::addExitHandler(ExitHandler function, void* argument) { _exitHandlers.push_back({function, argument}); }

void ZKTask::removeExitHandler(ExitHandler function, void* argument) {
    // Function and argument must both match. Of equal entries the one added first goes, and one
    // call removes one entry.
    const auto entry = std::ranges::find(_exitHandlers, ExitHandlerEntry{function, argument});
    if (entry != _exitHandlers.end())
        _exitHandlers.erase(entry);
}

// releaseAtExit converts to ZKObject* before the pointer becomes void*, so casting back to that
// same type yields the right address.
void ZKTask::releaseObject(void* object) { static_cast<ZKObject*>(object)->release(); }

void ZKTask::runExitHandlers() {
    // What waits in the pool is released while the things that the handlers tear down still exist.
    // The drain at the end takes what the handlers themselves have left.
    drainCurrentPool();
    // A handler may add others, or remove some.
    while (!_exitHandlers.empty()) {
        // Copied and removed before the call: a handler that adds others may move the storage of
        // the vector, and none is called twice for one entry.
        const ExitHandlerEntry handler = _exitHandlers.back();
        _exitHandlers.pop_back();
        ZKEnter([&] { handler.function(handler.argument); }); // one that raises does not keep the others from running
    }
    drainCurrentPool();
}

void ZKTask::exit() {
    if (this != getCurrentTask())
        ZKObsolete();
    runExitHandlers();
    platform::exitProcess(_terminationStatus);
}

// -- A child

void ZKTask::setExecutablePath(ZKFilePath* path) { _executablePath = path; }

void ZKTask::setArguments(ZKList* arguments) { _arguments = ZKList::createWithList(arguments); }

void ZKTask::setStandardInput(ZKPipe* pipe) { _standardInput = pipe; }

void ZKTask::setStandardOutput(ZKPipe* pipe) { _standardOutput = pipe; }

void ZKTask::setStandardError(ZKPipe* pipe) { _standardError = pipe; }

void ZKTask::run() {
    ZKAssertNamed(_executablePath, "_executablePath != 0");
    ZKString* program = _executablePath->getPosixPath();
    // The borders between the strings are lost here: "-o" and "my file" arrive as three arguments
    // unless the second string carries its own double quotes.
    ZKString* arguments = ZKString::createByJoiningComponents(_arguments, " "_zk);

    const auto pipeOf = [](ZKPipe* pipe) { return pipe ? pipe->getPlatformPipe() : nullptr; };
    _process = platform::Process::start({.program = program->getUTF8String(),
                                         .arguments = splitArguments(arguments->getUTF8String()),
                                         .input = pipeOf(_standardInput),
                                         .output = pipeOf(_standardOutput),
                                         .errors = pipeOf(_standardError)});
    _terminationStatus = 0;
    _isTerminated = false;
    if (!_process)
        ZKLog("ZKTask::run failed for (LastError %d) '%s'", platform::lastError(),
              ZKString::createWithFormat("\"%@\"%s%@", program, arguments->getLength() > 0 ? " " : "", arguments));
}

bool ZKTask::isRunning() {
    if (this == getCurrentTask())
        return true;
    ZKAssertNamed(_process, "_private.hProcess != 0");
    // The flag comes first, so that a child counts as ended from the moment terminate has killed
    // it, whatever the system still reports.
    return !_isTerminated && _process.isRunning();
}

int32_t ZKTask::getTerminationStatus() {
    // Without an exit code the stored status answers: 0 since run, or -15 once terminate has ended
    // the child.
    const std::optional<int> exitCode = _isTerminated ? std::nullopt : _process.exitCode();
    return exitCode.value_or(_terminationStatus);
}

void ZKTask::terminate() {
    if (this == getCurrentTask()) {
        ZKNotificationCenter::getDefaultCenter()->postNotification("ZKTaskWillTerminateNotification"_zk, this, nullptr,
                                                                   ZKPostNow);
        exit();
    }
    // A child that ended by itself keeps its own exit code instead of getting -15.
    if (!_process.isRunning())
        return;
    _process.kill();
    _isTerminated = true;
    _terminationStatus = statusOfTerminatedTask;
}
