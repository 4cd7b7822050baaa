/*
 * Tells how much memory is free, from /proc/meminfo, which is read into a fixed buffer without
 * allocating. freeMemoryShare() keeps its answer for a second, while freeMemorySize() reads anew
 * at each call.
 */
#include "Platform/Memory.h"

#include "Platform/Clock.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <limits>
#include <malloc.h>
#include <optional>
#include <unistd.h>

namespace platform {

namespace {

/// What the system tells of its memory.
class MemoryReport {
public:
    MemoryReport() noexcept {
        const int file = open("/proc/meminfo", O_RDONLY | O_CLOEXEC);
        if (file < 0)
            return;
        // One byte is left for the closing zero that find() relies on. After any failure the text
        // is empty, and nothing is found in it.
        if (read(file, _text, sizeof _text - 1) < 0)
            _text[0] = 0;
        close(file);
    }

    /// In kilobytes; nothing where the system doesn't say.
    std::optional<uint64_t> find(const char* name) const noexcept {
        const char* line = std::strstr(_text, name);
        unsigned long long value = 0;
        // The blank in the format skips any number of spaces: "MemTotal:   16000 kB" gives 16000.
        if (!line || std::sscanf(line + std::strlen(name), ": %llu", &value) != 1)
            return std::nullopt;
        return value;
    }

private:
    char _text[2048] = {};
};

double readFreeMemoryShare() noexcept {
    const MemoryReport report;
    const uint64_t total = report.find("MemTotal").value_or(0);
    // 12000 of 16000 kB give 0.75. If the system tells nothing, all memory counts as free.
    return total == 0 ? 1
                      : static_cast<double>(report.find("MemAvailable").value_or(total)) / static_cast<double>(total);
}

} // namespace

double freeMemoryShare() noexcept {
    static std::atomic<double> share = 1;
    static std::atomic<double> askAgainAt = 0;

    const double now = monotonicSeconds();
    if (now >= askAgainAt.load(std::memory_order_acquire)) {
        share.store(readFreeMemoryShare(), std::memory_order_relaxed);
        // Stored after the share and with release, so a thread that sees the new time also sees
        // the new share.
        askAgainAt.store(now + 1, std::memory_order_release);
    }
    return share.load(std::memory_order_relaxed);
}

uint64_t freeMemorySize() noexcept {
    const MemoryReport report;
    const std::optional<uint64_t> available = report.find("MemAvailable");
    // Kilobytes become bytes. An unknown size becomes the largest number, not 0, which would look
    // like no memory at all.
    return available ? (*available + report.find("SwapFree").value_or(0)) * 1024 : std::numeric_limits<uint64_t>::max();
}

size_t memoryPageSize() noexcept { return static_cast<size_t>(sysconf(_SC_PAGESIZE)); }

void returnFreedMemory() noexcept { malloc_trim(0); }

} // namespace platform
