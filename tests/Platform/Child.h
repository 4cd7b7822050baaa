#pragma once

#include <csignal>
#include <functional>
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

/// From now on this process cannot make a file larger, as on a full disk.
inline void limitFileSize(rlim_t size) {
    const rlimit limit = {size, size};
    setrlimit(RLIMIT_FSIZE, &limit);
    signal(SIGXFSZ, SIG_IGN);
}
