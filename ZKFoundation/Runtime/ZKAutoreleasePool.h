#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

/// Collects objects whose last reference was handed over with `autorelease`, and releases them when it is drained or
/// ends. Pools nest on each thread; the innermost is the current one. ZKPoolScope opens one for a block.
class ZKAutoreleasePool : public ZKObject {
    ZK_OBJECT(ZKAutoreleasePool, ZKObject)
public:
    /// Null on a thread without a pool.
    static ZKAutoreleasePool* getCurrentPool();

    ZKObject* autorelease() override;

    void addObject(ZKObject* object);
    /// A drain waits until so many objects are pending.
    void setDrainThreshold(int32_t numberOfObjects);
    void reserveCapacity(int32_t count);
    void drain();

    void initObject() override;
    void releaseObjects() override;

private:
    void drainDownTo(int32_t threshold);

    std::vector<ZKObject*> _pendingObjects;
    int32_t _drainThreshold = 1;
};

/// An autorelease pool for the rest of a block.
class ZKPoolScope {
public:
    ZKPoolScope() : _pool((new ZKAutoreleasePool)->init()) {}
    ~ZKPoolScope() { _pool->release(); }
    ZKPoolScope(const ZKPoolScope&) = delete;
    ZKPoolScope& operator=(const ZKPoolScope&) = delete;

    ZKAutoreleasePool* operator->() const { return _pool; }

private:
    ZKAutoreleasePool* _pool;
};
