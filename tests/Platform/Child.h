#pragma once

#include <atomic>
#include <csignal>
#include <functional>
#include <new>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

/// A second process that runs a part of a test.
class Child {
public:
    explicit Child(const std::function<bool()>& work) : _id(fork()) {
        if (_id == 0)
            _exit(work() ? 0 : 1);
    }
    ~Child() { kill(); }
    Child(const Child&) = delete;

    /// Whether the work answered true.
    bool succeeds() { return wait() == 0; }

    /// The exit code, or the signal below zero.
    int wait() {
        int status = 0;
        waitpid(_id, &status, 0);
        _id = 0;
        return WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status);
    }

    void kill() {
        if (_id > 0 && ::kill(_id, SIGKILL) == 0)
            wait();
    }

private:
    pid_t _id;
};

/// Steps that a child has done, for a parent that must not end it before.
class ChildSteps {
public:
    ChildSteps()
        : _count(new (mmap(nullptr, sizeof(Count), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Count) {}
    ~ChildSteps() { munmap(_count, sizeof(Count)); }
    ChildSteps(const ChildSteps&) = delete;

    void add() { ++*_count; }
    /// Waits for the first step since the last call.
    void waitForOne() {
        while (*_count == 0)
            usleep(100);
        *_count = 0;
    }

private:
    using Count = std::atomic<int>;
    Count* _count;
};

/// While it lives, this process cannot make a file larger, as on a full disk.
class FullDisk {
public:
    explicit FullDisk(rlim_t size) {
        getrlimit(RLIMIT_FSIZE, &_former);
        const rlimit limit = {size, _former.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
        signal(SIGXFSZ, SIG_IGN);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &_former); }
    FullDisk(const FullDisk&) = delete;

private:
    rlimit _former;
};

/// From now on this process cannot make a file larger, as on a full disk.
inline void limitFileSize(rlim_t size) {
    const rlimit limit = {size, size};
    setrlimit(RLIMIT_FSIZE, &limit);
    signal(SIGXFSZ, SIG_IGN);
}
