#pragma once

#include "Platform/Clock.h"

#include <string>
#include <vector>

namespace platform {

/// Lets the disk begin to take what was written to an open file, and does not wait for it: so a power failure costs the
/// last seconds alone. The handle is that of a `File`.
void beginStoring(int fileHandle) noexcept;

/// Whether the disk of that folder takes a file, or refuses it, within that time. Whoever writes to one that doesn't,
/// as that of a lost server, may have to wait for good.
bool doesDiskAnswer(const std::string& folder, Milliseconds longestWait);
/// The same for many folders, whose disks all have that time together.
std::vector<bool> doDisksAnswer(const std::vector<std::string>& folders, Milliseconds longestWait);

} // namespace platform
