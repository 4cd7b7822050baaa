#pragma once

#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

#include <stdexcept>

/// Does some work with an autorelease pool of its own. A ZKException would go with the pool: what the work raises
/// leaves as a std::runtime_error with its reason.
template <class Work>
auto withPool(Work&& work) {
    const ZKPoolScope pool;
    try {
        return work();
    } catch (ZKException* exception) {
        ZKString* reason = exception->getReason();
        throw std::runtime_error((reason ? reason : exception->getName())->getUTF8String());
    }
}
