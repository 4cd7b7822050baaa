#pragma once

#include "Platform/Files.h"

namespace platform {

/// The volumes in a table of what is mounted, which has the form of /proc/self/mounts.
std::vector<Volume> volumesIn(const char* tablePath);

} // namespace platform
