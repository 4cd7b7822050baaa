#pragma once

#include "Platform/Files.h"

#include <string>

namespace platform {

/// A path that no file has: with a number before the extension where others have the same.
inline std::string freePath(const std::string& start, const std::string& extension) {
    std::string path = start + extension;
    for (int number = 2; fileInfo(path); ++number)
        path = start + ' ' + std::to_string(number) + extension;
    return path;
}

} // namespace platform
