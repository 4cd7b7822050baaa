/*
 * Tells one state of a file from another by its size and its time of modification, for a path or
 * an open handle.
 */
#include "Platform/FileVersion.h"

#include "Platform/linux/System.h"

#include <sys/stat.h>

namespace platform {

namespace {

FileVersion getVersion(const struct stat& status) {
    // Seconds and the rest become one number: 2 s and 5 ns give 2'000'000'005.
    constexpr int64_t nanoseconds = 1'000'000'000;
    return {status.st_size, status.st_mtim.tv_sec * nanoseconds + status.st_mtim.tv_nsec};
}

} // namespace

std::optional<FileVersion> fileVersion(const std::string& path) {
    struct stat status;
    if (stat(toSystemPath(path).c_str(), &status) != 0)
        return noAnswer();
    return getVersion(status);
}

std::optional<FileVersion> fileVersion(int handle) {
    struct stat status;
    if (fstat(handle, &status) != 0)
        return noAnswer();
    return getVersion(status);
}

} // namespace platform
