#pragma once

#include <cstddef>

namespace platform {

/// The available part of the physical memory, from 0 to 1. The system is asked at most once a second, so this may be
/// called often.
double freeMemoryShare() noexcept;

size_t memoryPageSize() noexcept;

} // namespace platform
