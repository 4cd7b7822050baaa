#pragma once

namespace platform {

/// Lets the disk begin to take what was written to an open file, and does not wait for it: so a power failure costs the
/// last seconds alone. The handle is that of a `File`.
void beginStoring(int fileHandle) noexcept;

} // namespace platform
