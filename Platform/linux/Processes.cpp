/*
 * Starts child processes with pipes as their standard streams, follows them until they end, and
 * carries bytes over those pipes. Process::start connects the pipe ends, spawns the child and then
 * gives up the ends that only the child needs. A child's state comes from waitpid without
 * blocking, and its exit code is kept because the system tells it only once. A child that outlives
 * its Process object goes to a list shared by the whole process and guarded by a mutex, which
 * later starts clear of ended children.
 */
#include "Platform/Processes.h"

#include "Platform/OpenFileLimit.h"
#include "Platform/Threads.h"
#include "Platform/linux/BrokenPipeSignalBlock.h"
#include "Platform/linux/System.h"

#include <csignal>
#include <cstdlib>
#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <link.h>
#include <mutex>
#include <poll.h>
#include <spawn.h>
#include <sys/eventfd.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

// A host may run with its standard streams closed. What is opened then gets their numbers, and would be taken for them
// in a child.
File aboveStandardStreams(int handle) {
    File file(handle);
    // A handle of 1, for instance, is duplicated to the lowest free number from 3 up. One above 2
    // passes through unchanged, and so does one that failed to open.
    return file && handle <= STDERR_FILENO ? File(fcntl(handle, F_DUPFD_CLOEXEC, STDERR_FILENO + 1)) : std::move(file);
}

// The child starts with the signals as a shell would give them, whatever the host has done to its own.
class SpawnAttributes {
public:
    SpawnAttributes() {
        sigset_t all;
        sigset_t none;
        sigfillset(&all);
        sigemptyset(&none);
        posix_spawnattr_init(&_attributes);
        posix_spawnattr_setsigdefault(&_attributes, &all);
        posix_spawnattr_setsigmask(&_attributes, &none);
        posix_spawnattr_setflags(&_attributes, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
    }
    ~SpawnAttributes() { posix_spawnattr_destroy(&_attributes); }

    const posix_spawnattr_t* get() const { return &_attributes; }

private:
    posix_spawnattr_t _attributes;
};

class SpawnStreams {
public:
    SpawnStreams() { posix_spawn_file_actions_init(&_actions); }
    ~SpawnStreams() { posix_spawn_file_actions_destroy(&_actions); }

    // The copy made by dup2 stays open in the new program, while the original closes there through
    // its close-on-exec flag. That flag would survive if both numbers were the same, which
    // aboveStandardStreams rules out.
    void connect(const File& file, int stream) { posix_spawn_file_actions_adddup2(&_actions, file.handle(), stream); }
    const posix_spawn_file_actions_t* get() const { return &_actions; }

private:
    posix_spawn_file_actions_t _actions;
};

// What the system takes as a program's arguments: the program itself comes first.
class SpawnArguments {
public:
    explicit SpawnArguments(const ProcessSetup& setup) : _texts{toSystemPath(setup.program)} {
        _texts.insert(_texts.end(), setup.arguments.begin(), setup.arguments.end());
        // Pointers are taken only after the last text is in place, since a growing vector moves
        // its strings and would leave earlier pointers dangling.
        for (std::string& text : _texts)
            _pointers.push_back(text.data());
        _pointers.push_back(nullptr);
    }

    const char* program() const { return _pointers.front(); }
    char* const* get() const { return _pointers.data(); }

private:
    std::vector<std::string> _texts;
    std::vector<char*> _pointers;
};

struct ChildState {
    bool isRunning;
    int exitCode;
};

ChildState askForState(int processId) {
    int status = 0;
    const pid_t answer = waitpid(processId, &status, WNOHANG);
    if (answer == 0)
        return {true, 0};
    if (answer < 0)
        return {false, -1}; // somebody else in this process has asked before, and was told
    // A child that returned 3 gives 3, and one ended by SIGKILL gives -9, so a negative code tells
    // a signal from an ordinary exit.
    return {false, WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status)};
}

// The system remembers a child that has ended until somebody asks for it. Nobody else will ask for these.
class ForgottenChildren {
public:
    void add(int processId) {
        const std::lock_guard lock(_mutex);
        _processIds.push_back(processId);
    }

    void askForEnded() {
        const std::lock_guard lock(_mutex);
        // Asking also makes the system forget a child that has ended, so its number must leave the
        // list at once: it may soon belong to another process.
        std::erase_if(_processIds, [](int processId) { return !askForState(processId).isRunning; });
    }

private:
    std::mutex _mutex;
    std::vector<int> _processIds;
};

ForgottenChildren& forgottenChildren() {
    static ForgottenChildren children;
    return children;
}

} // namespace

Pipe::Pipe() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) {
        fail();
        return;
    }
    _readingEnd = aboveStandardStreams(ends[0]);
    _writingEnd = aboveStandardStreams(ends[1]);
    _stop = aboveStandardStreams(eventfd(0, EFD_CLOEXEC));
}

std::optional<size_t> Pipe::read(void* bytes, size_t length) {
    if (!_readingEnd)
        return noAnswer(EBADF);
    for (;;) {
        // Waits for data and for the stop event together. The event's counter is never read back,
        // so after stopReading this and later reads return 0, even with data waiting. Zero also
        // stands for the end of the data, when the last writing end is closed.
        pollfd sources[] = {{_readingEnd.handle(), POLLIN, 0}, {_stop.handle(), POLLIN, 0}};
        if (poll(sources, std::size(sources), -1) < 0 && errno != EINTR)
            break;
        if (sources[1].revents != 0)
            return 0;
        // A signal interrupted the wait before either source was ready, so it starts again.
        if (sources[0].revents == 0)
            continue;
        const ssize_t count = ::read(_readingEnd.handle(), bytes, length);
        if (count >= 0)
            return static_cast<size_t>(count);
        if (errno != EINTR)
            break;
    }
    return noAnswer();
}

bool Pipe::write(const void* bytes, size_t length) {
    const BrokenPipeSignalBlock block;
    // The system may take fewer bytes than offered. Of 100 bytes, a first call may take 60, and
    // the next then offers the 40 from offset 60. An interrupted call counts as none taken.
    for (size_t done = 0; done < length;) {
        const ssize_t count = ::write(_writingEnd.handle(), static_cast<const char*>(bytes) + done, length - done);
        if (count < 0 && errno != EINTR)
            return fail();
        done += count > 0 ? static_cast<size_t>(count) : 0;
    }
    return true;
}

void Pipe::stopReading() noexcept { eventfd_write(_stop.handle(), 1); }

Process Process::start(const ProcessSetup& setup) {
    forgottenChildren().askForEnded();

    SpawnStreams streams;
    if (setup.input)
        streams.connect(setup.input->_readingEnd, STDIN_FILENO);
    if (setup.output)
        streams.connect(setup.output->_writingEnd, STDOUT_FILENO);
    if (setup.errors)
        streams.connect(setup.errors->_writingEnd, STDERR_FILENO);

    Process process;
    const SpawnArguments arguments(setup);
    const int error = posix_spawnp(&process._id, arguments.program(), streams.get(), SpawnAttributes().get(),
                                   arguments.get(), environ);
    // posix_spawnp returns its error instead of setting errno. A number of 0 marks an object
    // without a child, which isRunning relies on.
    if (error != 0) {
        process._id = 0;
        fail(error);
    } else {
        limitOpenFilesOfChild(process._id);
    }

    // Done after a failed start too. If this process kept a writing end, a reader of the child's
    // output would never see the end of it.
    if (setup.input)
        setup.input->closeReadingEnd();
    if (setup.output)
        setup.output->closeWritingEnd();
    if (setup.errors)
        setup.errors->closeWritingEnd();
    return process;
}

// The 0 left in the other object keeps its destructor from handing the same child to the forgotten
// ones.
Process::Process(Process&& other) noexcept : _id(std::exchange(other._id, 0)), _exitCode(other._exitCode) {}

// The child held before moves into the other object, whose destructor then takes care of it.
Process& Process::operator=(Process&& other) noexcept {
    std::swap(_id, other._id);
    std::swap(_exitCode, other._exitCode);
    return *this;
}

Process::~Process() {
    if (isRunning())
        forgottenChildren().add(_id);
}

bool Process::isRunning() {
    // Once an exit code is known the system isn't asked again, because the number may have gone to
    // a new child.
    if (_id > 0 && !_exitCode) {
        const ChildState state = askForState(_id);
        if (!state.isRunning)
            _exitCode = state.exitCode;
    }
    return _id > 0 && !_exitCode;
}

std::optional<int> Process::exitCode() {
    // Called for its side effect: it fetches the code if the child has ended since the last call.
    isRunning();
    return _exitCode;
}

void Process::kill() {
    // While it counts as running its number cannot belong to anybody else.
    if (isRunning())
        ::kill(_id, SIGKILL);
}

int currentProcessId() noexcept { return getpid(); }

bool isOutputTerminal() noexcept { return isatty(STDOUT_FILENO) == 1; }

std::string modulePath() {
    static const char place = 0;
    Dl_info info;
    link_map* module = nullptr;
    if (!dladdr1(&place, &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP) || !module)
        return {};
    // The loader lists the main program under an empty name, so its path comes from
    // /proc/self/exe. For a shared library the name is its path. If that can't be resolved, the
    // result is empty.
    const bool isProgram = !*module->l_name;
    std::error_code error;
    return fromSystemPath(std::filesystem::canonical(isProgram ? "/proc/self/exe" : module->l_name, error).native());
}

void exitProcess(int exitCode) { std::exit(exitCode); }

} // namespace platform
