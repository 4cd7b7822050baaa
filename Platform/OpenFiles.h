#pragma once

#include <string>

namespace platform {

/// Whether another program has opened the file through this layer, and still has it open: one of this user or of
/// somebody else, also on another computer that shares the folder. False on a disk that knows no locks.
bool isOpenElsewhere(const std::string& path);

/// Whether no path leads to an open file any more, as when another one has taken its place. By the system's number for
/// it.
bool isNameless(int handle);

/// Copies an open file to a path as `copyFile` does, also when none leads to it any more. By the system's number for
/// it.
bool copyOpenFile(int handle, const std::string& to);

} // namespace platform
