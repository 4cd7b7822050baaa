#pragma once

class ZKAutoreleasePool;

/// An autorelease pool for the rest of a block that a driver calls again and again, on a thread of its own. The thread
/// keeps the pool from call to call, so that only the first one asks for memory.
class ZKDriverPool {
public:
    ZKDriverPool();
    ~ZKDriverPool();
    ZKDriverPool(const ZKDriverPool&) = delete;
    ZKDriverPool& operator=(const ZKDriverPool&) = delete;

private:
    ZKAutoreleasePool* _pool; ///< null on a thread that has its own
};
