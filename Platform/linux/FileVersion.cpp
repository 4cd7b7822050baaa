#include "Platform/FileVersion.h"

#include "Platform/linux/System.h"

#include <sys/stat.h>

namespace platform {

std::optional<FileVersion> fileVersion(const std::string& path) {
    constexpr int64_t nanoseconds = 1'000'000'000;
    struct stat status;
    if (stat(toSystemPath(path).c_str(), &status) != 0)
        return noAnswer();
    return FileVersion{status.st_size, status.st_mtim.tv_sec * nanoseconds + status.st_mtim.tv_nsec};
}

} // namespace platform
