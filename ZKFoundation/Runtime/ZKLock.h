#pragma once

#include "Platform/Threads.h"
#include "ZKFoundation/Runtime/ZKObject.h"

/// Lets one thread at a time into what it guards. Its owner may lock it again, and unlocks it as many times.
///
///     std::lock_guard guard(*_lock);
///
/// The audio thread calls `tryLock` only, which never waits.
class ZKLock : public ZKObject {
    ZK_OBJECT(ZKLock, ZKObject)
public:
    /// Raises ZKAssertionException when the last owner ended without unlocking: what it guarded may be half-done.
    virtual void lock();
    virtual bool tryLock();
    virtual void unlock();

private:
    platform::Mutex _mutex;
};
