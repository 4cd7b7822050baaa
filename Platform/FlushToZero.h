#pragma once

#include <cstdint>

namespace platform {

/// While it lives, the calling thread computes with zero instead of the smallest floating-point numbers, with which
/// processors are slow: so a sound that fades away costs no more than before, and ends. Whoever renders buffers of
/// sound holds one. Within another one it costs nothing; at the end the thread, which may be a host's, has the mode
/// that it came with.
class FlushToZero {
public:
    FlushToZero() noexcept;
    ~FlushToZero();
    FlushToZero(const FlushToZero&) = delete;
    FlushToZero& operator=(const FlushToZero&) = delete;

private:
    uint64_t _previousMode;
};

} // namespace platform
