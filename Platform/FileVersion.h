#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace platform {

/// Tells one content of a file from the next: it changes when somebody writes to the file, or puts another one in its
/// place. It holds as long as this process.
struct FileVersion {
    uint64_t number = 0; ///< of the file on its volume
    int64_t size = 0;
    int64_t modified = 0; ///< nanoseconds

    bool operator==(const FileVersion&) const = default;
};

/// Nothing when there is no such file.
std::optional<FileVersion> fileVersion(const std::string& path);

} // namespace platform
