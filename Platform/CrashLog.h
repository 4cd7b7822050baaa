#pragma once

namespace platform {

/// Writes text to the end of a file, which is created if need be. A handler of crashes may call it.
void appendWhileCrashing(const char* path, const char* text) noexcept;

} // namespace platform
