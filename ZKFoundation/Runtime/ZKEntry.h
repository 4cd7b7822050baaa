#pragma once

#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <type_traits>

/// Every way into the system from outside goes through here: a host call, a timer, a new thread, a callback. The work
/// has a pool of its own, and what nobody caught is reported and stays inside. A failed call answers T().
template <class Work>
auto ZKEnter(Work&& work) -> std::invoke_result_t<Work> {
    using Result = std::invoke_result_t<Work>;
    ZKPoolScope pool;
    try {
        return work();
    } catch (...) {
        ZKReportCaughtException();
    }
    if constexpr (!std::is_void_v<Result>)
        return Result();
}
