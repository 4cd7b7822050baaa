/*
 * Gives a thread without an autorelease pool one that lasts until the thread ends, and drains it
 * after each block. Where another pool was there first, `driverPool` stays null and nothing is
 * drained.
 */
#include "ZKAudio/Processing/ZKDriverPool.h"

#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"

namespace {

ZKAutoreleasePool* getPoolOfThread() {
    static constinit thread_local ZKAutoreleasePool* driverPool = nullptr;
    if (!ZKAutoreleasePool::getCurrentPool()) {
        static thread_local ZKPoolScope scope; // until the thread ends
        scope->reserveCapacity(8192);
        driverPool = ZKAutoreleasePool::getCurrentPool();
    }
    return driverPool;
}

} // namespace

ZKDriverPool::ZKDriverPool() : _pool(getPoolOfThread()) {}

ZKDriverPool::~ZKDriverPool() {
    if (_pool)
        _pool->drain();
}
