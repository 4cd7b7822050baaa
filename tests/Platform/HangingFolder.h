#pragma once

#include "tests/Platform/SystemCallFilter.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <string>
#include <ucontext.h>
#include <unistd.h>

constexpr uint32_t passedHangingFolder = 0x50415353; // in a register that the calls don't use

inline std::atomic<bool> isFolderHanging = false;

/// From now on whoever makes a file in that folder of this process sleeps for good, as where a disk doesn't answer.
inline bool hangFolder(const std::string& path) {
    static std::string folder;
    folder = path + '/';
    isFolderHanging = true;
    constexpr uint32_t passed = passedHangingFolder;
    struct sigaction action = {};
    action.sa_flags = SA_SIGINFO;
    action.sa_sigaction = [](int, siginfo_t* call, void* context) {
        greg_t* registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
        const greg_t file = registers[call->si_syscall == SYS_readlink ? REG_RDI : REG_RSI];
        while (isFolderHanging && (reinterpret_cast<const char*>(file) + std::string("/")).starts_with(folder))
            usleep(1000);
        const long result = syscall(call->si_syscall, registers[REG_RDI], registers[REG_RSI], registers[REG_RDX],
                                    registers[REG_R10], registers[REG_R8], passed);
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

/// The same for whoever looks at a file there. The process ends by an alarm if it goes on for too long.
inline bool hangFolderWithItsFiles(const std::string& path) {
    constexpr unsigned longestTime = 30;
    constexpr useconds_t trustedTime = 1'100'000; // after its last answer
    usleep(trustedTime);
    alarm(longestTime);
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_openat, 3, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_newfstatat, 2, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_statx, 1, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_readlink, 0, 3),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[5])),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, passedHangingFolder, 1, 0),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_TRAP),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    return hangFolder(path) && filterSystemCalls(rules);
}

/// Its disk is back, and whoever has waited for it goes on.
inline void letHangingFolderAnswer() {
    isFolderHanging = false;
    usleep(100'000);
}
