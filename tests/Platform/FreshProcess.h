#pragma once

#include "tests/Platform/Child.h"

#include <string>
#include <sys/socket.h>

/// Does pieces of work in processes of their own, which know nothing of what this one has done since it made the
/// object.
class FreshProcess {
public:
    /// To be made before there are other threads.
    explicit FreshProcess(const std::function<void(const std::string& task)>& work) {
        socketpair(AF_UNIX, SOCK_SEQPACKET, 0, _ends);
        _id = fork();
        if (_id == 0) {
            close(_ends[0]);
            serve(work);
            _exit(0);
        }
        close(_ends[1]);
    }
    ~FreshProcess() {
        close(_ends[0]); // which ends it
        waitpid(_id, nullptr, 0);
    }
    FreshProcess(const FreshProcess&) = delete;

    /// Answers whether the work has come to its end.
    bool run(const std::string& task) {
        char isDone = false;
        send(_ends[0], task.data(), task.size(), MSG_NOSIGNAL);
        return recv(_ends[0], &isDone, 1, 0) == 1 && isDone;
    }

private:
    void serve(const std::function<void(const std::string& task)>& work) {
        char text[4096];
        for (ssize_t length = 0; (length = recv(_ends[1], text, sizeof text, 0)) > 0;) {
            const std::string task(text, static_cast<size_t>(length));
            const char isDone = Child([&] {
                                    work(task);
                                    return true;
                                }).succeeds();
            send(_ends[1], &isDone, 1, MSG_NOSIGNAL);
        }
    }

    int _ends[2] = {};
    pid_t _id;
};
