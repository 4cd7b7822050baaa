#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKRetainCycleDetector.h"
#include "ZKFoundation/Runtime/ZKThread.h"

#include <algorithm>
#include <exception>

// A pool belongs to the block that opens it: no archive may make one.
ZK_DESCRIBE(ZKAutoreleasePool).madeBy(nullptr);

namespace {

constexpr size_t initialCapacity = 1024;

} // namespace

ZKAutoreleasePool* ZKAutoreleasePool::getCurrentPool() {
    const std::vector<ZKAutoreleasePool*>& pools = ZKThread::getCurrentThread()->getAutoreleasePools();
    return pools.empty() ? nullptr : pools.back();
}

void ZKAutoreleasePool::initObject() {
    Inherited::initObject();
    ZKThread::getCurrentThread()->getAutoreleasePools().push_back(this);
}

ZKObject* ZKAutoreleasePool::autorelease() {
    ZKLog("Cannot autorelease an ZKAutoreleasePool");
    return this;
}

void ZKAutoreleasePool::addObject(ZKObject* autoreleasedObject) {
    ZKAssert(autoreleasedObject);
    if (!ZKIsValidObject(autoreleasedObject)) {
        ZKLog("Autoreleasing damaged object");
        return;
    }
    if (_pendingObjects.capacity() == 0)
        _pendingObjects.reserve(initialCapacity);
    _pendingObjects.push_back(autoreleasedObject);
}

void ZKAutoreleasePool::setDrainThreshold(int32_t numberOfObjects) {
    ZKAssert(numberOfObjects >= 1);
    _drainThreshold = numberOfObjects;
}

void ZKAutoreleasePool::reserveCapacity(int32_t count) {
    if (count > 0)
        _pendingObjects.reserve(static_cast<size_t>(count));
}

void ZKAutoreleasePool::drain() { drainDownTo(_drainThreshold); }

void ZKAutoreleasePool::drainDownTo(int32_t threshold) {
    const size_t enough = static_cast<size_t>(threshold);
    const bool isMainThread = ZKThread::getCurrentThread()->isMainThread();
    if (_pendingObjects.size() < enough && !(isMainThread && ZKIsMemoryLow()))
        return;

    // Objects that are autoreleased by those that go now are collected beside them and go in the next round.
    std::vector<ZKObject*> leaving;
    while (_pendingObjects.size() >= enough) {
        leaving.swap(_pendingObjects);
        for (ZKObject* object : leaving)
            object->release();
        leaving.clear();
    }
    if (_pendingObjects.empty())
        _pendingObjects.swap(leaving); // keeps the larger of the two buffers
    if (isMainThread)
        ZKRetainCycleDetector::checkCandidates();
}

void ZKAutoreleasePool::releaseObjects() {
    ZKThread* thread = ZKThread::getCurrentThread();
    // An exception on its way out of this pool's block moves on to the pool outside.
    ZKRef<ZKException> raised = std::uncaught_exceptions() > 0 ? thread->getRaisedException() : nullptr;
    drainDownTo(1);
    std::vector<ZKAutoreleasePool*>& pools = thread->getAutoreleasePools();
    pools.erase(std::remove(pools.begin(), pools.end(), this), pools.end());
    if (raised && getCurrentPool())
        raised.autorelease();
}
