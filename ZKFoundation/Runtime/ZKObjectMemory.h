#pragma once

#include <cstddef>

// The memory of objects. Small ones come and go by the thousand, so each thread keeps the blocks that it has freed for
// its next objects.

void* ZKAllocateObject(size_t size);
/// Any thread may free what another one has allocated.
void ZKFreeObject(void* block, size_t size) noexcept;
