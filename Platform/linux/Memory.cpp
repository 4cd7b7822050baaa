#include "Platform/Memory.h"

#include "Platform/Clock.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

namespace platform {

namespace {

double readFreeMemoryShare() noexcept {
    char text[512] = {};
    const int file = open("/proc/meminfo", O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return 1;
    const ssize_t length = read(file, text, sizeof text - 1);
    close(file);

    unsigned long long total = 0;
    unsigned long long available = 0;
    const char* availableLine = length > 0 ? std::strstr(text, "MemAvailable:") : nullptr;
    if (!availableLine || std::sscanf(text, "MemTotal: %llu", &total) != 1 ||
        std::sscanf(availableLine, "MemAvailable: %llu", &available) != 1 || total == 0)
        return 1;
    return static_cast<double>(available) / static_cast<double>(total);
}

} // namespace

double freeMemoryShare() noexcept {
    static std::atomic<double> share = 1;
    static std::atomic<double> askAgainAt = 0;

    const double now = monotonicSeconds();
    if (now >= askAgainAt.load(std::memory_order_acquire)) {
        share.store(readFreeMemoryShare(), std::memory_order_relaxed);
        askAgainAt.store(now + 1, std::memory_order_release);
    }
    return share.load(std::memory_order_relaxed);
}

size_t memoryPageSize() noexcept { return static_cast<size_t>(sysconf(_SC_PAGESIZE)); }

} // namespace platform
