#pragma once

#include "Platform/Processes.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

/// A process: this one, which keeps what has to be done at its end, or a child that runs another program.
///
///     ZKRef<ZKTask> task = ZKNew<ZKTask>();
///     task->setExecutablePath(program);
///     task->setStandardOutput(pipe);
///     task->run();
class ZKTask : public ZKObject {
    ZK_OBJECT(ZKTask, ZKObject)
public:
    using ExitHandler = void (*)(void* argument);

    /// The task that stands for this process.
    static ZKTask* getCurrentTask();

    // -- The end of this process

    void addExitHandler(ExitHandler function, void* argument);
    void removeExitHandler(ExitHandler function, void* argument);
    /// Hands over the caller's reference; answers the object.
    template <class T>
    T* releaseAtExit(T* object) {
        if (object)
            addExitHandler(releaseObject, static_cast<ZKObject*>(object));
        return object;
    }
    /// Calls the handlers, the last added first, and forgets them.
    void runExitHandlers();
    /// Runs the exit handlers and ends this process.
    [[noreturn]] void exit();

    // -- A child

    void setExecutablePath(ZKFilePath* path);
    ZKFilePath* getExecutablePath() const { return _executablePath; }
    /// Strings, which are joined by blanks and then cut at blanks outside double quotes.
    void setArguments(ZKList* arguments);
    ZKList* getArguments() const { return _arguments; }
    /// Without a pipe the child shares the stream of this process. A pipe serves one child.
    void setStandardInput(ZKPipe* pipe);
    void setStandardOutput(ZKPipe* pipe);
    void setStandardError(ZKPipe* pipe);

    void run();
    bool isRunning();
    /// The exit code of a child that has ended; -15 when `terminate` has ended it.
    int32_t getTerminationStatus();
    /// The exit code that `exit` will give.
    void setTerminationStatus(int32_t status) { _terminationStatus = status; }
    /// Ends the child at once; for this process, tells its observers with "ZKTaskWillTerminateNotification" and exits.
    void terminate();

    void initObject() override;

private:
    struct ExitHandlerEntry {
        ExitHandler function;
        void* argument;
        bool operator==(const ExitHandlerEntry&) const = default;
    };

    static void releaseObject(void* object);

    std::vector<ExitHandlerEntry> _exitHandlers;
    platform::Process _process;
    bool _isTerminated = false;
    int32_t _terminationStatus = 0;
    ZKRef<ZKFilePath> _executablePath;
    ZKRef<ZKList> _arguments;
    ZKRef<ZKPipe> _standardInput;
    ZKRef<ZKPipe> _standardOutput;
    ZKRef<ZKPipe> _standardError;
};
