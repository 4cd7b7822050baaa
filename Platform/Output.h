#pragma once

namespace platform {

/// From now on whatever this process prints goes to the standard error stream.
bool sendOutputToErrors() noexcept;

} // namespace platform
