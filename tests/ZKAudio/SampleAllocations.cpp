/*
 * Counts a thread's allocations and frees by means of the sanitizer's hooks, which the first
 * SampleAllocations installs for the whole process. Each object notes its thread's running count
 * and later subtracts it, so it has to be asked on the thread that made it.
 */
#include "SampleAllocations.h"

#include <cstddef>
#include <cstdio>
#include <cstdlib>

// The sanitizers, with which all tests run, see every allocation and tell of it.
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*didAllocate)(const volatile void*, size_t),
                                                         void (*willFree)(const volatile void*)) __attribute__((weak));

namespace {

constinit thread_local int64_t operationCount = 0;

bool countOperations() {
    // The weak symbol is null without a sanitizer, so it is tested before the call.
    if (__sanitizer_install_malloc_and_free_hooks &&
        __sanitizer_install_malloc_and_free_hooks([](const volatile void*, size_t) { ++operationCount; },
                                                  [](const volatile void*) { ++operationCount; }))
        return true;
    std::fputs("Allocations can only be counted with a sanitizer.\n", stderr);
    std::abort();
}

} // namespace

SampleAllocations::SampleAllocations() {
    // A static local runs the installation once, even when several threads come here together.
    static const bool isCounting = countOperations();
    static_cast<void>(isCounting);
    _countAtStart = operationCount;
}

int64_t SampleAllocations::getCount() const { return operationCount - _countAtStart; }
