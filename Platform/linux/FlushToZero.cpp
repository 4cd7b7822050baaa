/*
 * Makes the processor treat denormal numbers as zero while a FlushToZero lives. The mode belongs
 * to the thread, so the object must end on the thread that made it.
 */
#include "Platform/FlushToZero.h"

#if defined(__x86_64__)
#include <xmmintrin.h>
#elif defined(__aarch64__)
#include <fpu_control.h>
#endif

namespace platform {

namespace {

#if defined(__x86_64__)
constexpr uint64_t flushBits = 0x8040; // of results and of operands
uint64_t getMode() { return _mm_getcsr(); }
void setMode(uint64_t mode) { _mm_setcsr(static_cast<unsigned>(mode)); }
#elif defined(__aarch64__)
constexpr uint64_t flushBits = 1 << 24; // of both
uint64_t getMode() {
    fpu_control_t mode;
    _FPU_GETCW(mode);
    return mode;
}
void setMode(uint64_t mode) { _FPU_SETCW(static_cast<fpu_control_t>(mode)); }
#endif

} // namespace

FlushToZero::FlushToZero() noexcept : _previousMode(getMode()) {
    if ((_previousMode & flushBits) != flushBits)
        setMode(_previousMode | flushBits);
}

FlushToZero::~FlushToZero() {
    // Only the flush bits go back; other bits changed meanwhile, such as the rounding, stay. A
    // nested object found them set and does nothing.
    if ((_previousMode & flushBits) != flushBits)
        setMode((getMode() & ~flushBits) | (_previousMode & flushBits));
}

} // namespace platform
