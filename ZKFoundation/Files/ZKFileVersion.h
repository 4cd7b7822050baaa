#pragma once

#include "Platform/FileVersion.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Text/ZKString.h"

/// Tells whether somebody has written to a file since. Nothing without a path, and where no file is.
inline std::optional<platform::FileVersion> ZKGetFileVersion(ZKFilePath* path) {
    return path ? platform::fileVersion(path->getPosixPath()->getUTF8String()) : std::nullopt;
}
