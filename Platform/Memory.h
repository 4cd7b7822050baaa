#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

/// The available part of the physical memory, from 0 to 1. The system is asked at most once a second, so this may be
/// called often.
double freeMemoryShare() noexcept;

/// What programs can still have before the system ends one of them, in bytes.
uint64_t freeMemorySize() noexcept;

size_t memoryPageSize() noexcept;

/// Gives back to the system what this program has freed but keeps for later.
void returnFreedMemory() noexcept;

} // namespace platform
