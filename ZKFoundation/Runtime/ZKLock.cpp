/*
 * Forwards to the platform mutex; a lock that fails raises an exception, while tryLock reports
 * failure through its result.
 */
#include "ZKFoundation/Runtime/ZKLock.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(ZKLock);

void ZKLock::lock() { ZKAssertNamed(_mutex.lock(), "::WaitForSingleObject(_private, INFINITE) == WAIT_OBJECT_0"); }

bool ZKLock::tryLock() { return _mutex.tryLock(); }

void ZKLock::unlock() { _mutex.unlock(); }
