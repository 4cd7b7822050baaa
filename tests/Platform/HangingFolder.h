#pragma once

#include "tests/Platform/SystemCallFilter.h"

#include <cerrno>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <string>
#include <ucontext.h>
#include <unistd.h>

/// From now on whoever makes a file in that folder of this process sleeps for good, as where a disk doesn't answer.
inline bool hangFolder(const std::string& path) {
    static std::string folder;
    folder = path + '/';
    constexpr uint32_t passed = 0x50415353; // in a register that the call doesn't use
    struct sigaction action = {};
    action.sa_flags = SA_SIGINFO;
    action.sa_sigaction = [](int, siginfo_t*, void* context) {
        greg_t* registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
        const auto* file = reinterpret_cast<const char*>(registers[REG_RSI]);
        while ((file + std::string("/")).starts_with(folder))
            pause();
        const long result =
            syscall(SYS_openat, registers[REG_RDI], file, registers[REG_RDX], registers[REG_R10], 0, passed);
        registers[REG_RAX] = result < 0 ? -errno : result;
    };
    sigaction(SIGSYS, &action, nullptr);
    constexpr uint32_t makesFile = O_CREAT | (O_TMPFILE & ~O_DIRECTORY);
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_openat, 0, 5),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[5])),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, passed, 3, 0),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[2])),
        BPF_JUMP(BPF_JMP | BPF_JSET | BPF_K, makesFile, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_TRAP),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    return filterSystemCalls(rules);
}
