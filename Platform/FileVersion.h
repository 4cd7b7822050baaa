#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace platform {

/// Tells one content of a file from the next: it changes when somebody writes to the file, or puts another one in its
/// place. The file's number on its volume says nothing of that: some volumes give it a new one whenever they like.
struct FileVersion {
    int64_t size = 0;
    int64_t modified = 0; ///< nanoseconds

    bool operator==(const FileVersion&) const = default;
};

/// Nothing when there is no such file.
std::optional<FileVersion> fileVersion(const std::string& path);

/// Of a file that is open, by the system's number for it. Another file in its place changes nothing of that.
std::optional<FileVersion> fileVersion(int handle);

} // namespace platform
