#pragma once

#include <string>

namespace platform {

// Why the last call into this layer that failed on the calling thread did so: the system's own number.
// A call that succeeds leaves it as it was.
int lastError() noexcept;

std::string errorText(int error);

} // namespace platform
