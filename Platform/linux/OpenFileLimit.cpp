/*
 * Raises the limit of open files of this process to the highest allowed, and gives a child the
 * former one instead of the raised one that it inherits.
 */
#include "Platform/OpenFileLimit.h"

#include <atomic>
#include <sys/resource.h>
#include <utility>

namespace platform {

namespace {
std::atomic<rlim_t> usualLimit = 0; // 0 until it is raised
}

void allowManyOpenFiles() noexcept {
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_cur >= limit.rlim_max)
        return;
    // With limits of 1024 and 4096, 4096 is requested and 1024 remembered, but only if the system
    // agrees.
    const rlim_t usual = std::exchange(limit.rlim_cur, limit.rlim_max);
    if (setrlimit(RLIMIT_NOFILE, &limit) == 0)
        usualLimit = usual;
}

void limitOpenFilesOfChild(int processId) noexcept {
    rlimit limit;
    if (usualLimit == 0 || prlimit(processId, RLIMIT_NOFILE, nullptr, &limit) != 0)
        return;
    // The child's upper limit stays as it was read.
    limit.rlim_cur = usualLimit;
    prlimit(processId, RLIMIT_NOFILE, &limit, nullptr);
}

} // namespace platform
