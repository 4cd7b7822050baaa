#pragma once

#include <string>

namespace platform {

/// Why a call into this layer has just failed on the calling thread: the system's own number. It means nothing after a
/// call that succeeded.
int lastError() noexcept;

std::string errorText(int error);

} // namespace platform
