/*
 * Passes a post on to the centre of each thread that has one, where it waits in that centre's
 * queue. The centres are first collected under the lock on the threads and then served without it.
 * Adding and removing observers goes to the calling thread's centre, so both must happen on the
 * same thread.
 */
#include "ZKFoundation/System/ZKDistributedNotificationCenter.h"

#include "Platform/Threads.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKThread.h"

#include <vector>

ZK_DESCRIBE(ZKDistributedNotificationCenter);

namespace {

std::vector<ZKRef<ZKNotificationCenter>> centersOfAllThreads() {
    // Strong references: a thread may end after the unlock and give up its centre while the post
    // is still under way.
    std::vector<ZKRef<ZKNotificationCenter>> centers;
    ZKThread::lockThreadMap();
    for (int32_t i = 0; i < ZKThread::getThreadCount(); ++i) {
        // Threads without a centre are passed over, because getNotificationCenter would create one
        // for them.
        ZKThread* thread = ZKThread::getThreadAtIndex(i);
        if (thread->hasNotificationCenter())
            centers.push_back(thread->getNotificationCenter());
    }
    ZKThread::unlockThreadMap();
    return centers;
}

} // namespace

void ZKDistributedNotificationCenter::postNotification(ZKString* notificationName, ZKObject* sender, ZKObject* userInfo,
                                                       int32_t style, int32_t coalescingMask) {
    // An immediate post would run the observers of other threads on this one.
    if (style == ZKPostNow) {
        ZKLog("ZKDistributedNotificationCenter::postNotification(..., ZKPostNow) is not supported. Use "
              "ZKPostWhenIdle.");
        return;
    }
    // Another thread may deliver the first post, and let the sender go, before the next one.
    const ZKRef<ZKObject> keptAlive = sender;
    // The posts happen without the lock on the threads: what they replace may go, and wait for its own thread.
    for (const ZKRef<ZKNotificationCenter>& center : centersOfAllThreads())
        center->postNotification(notificationName, sender, userInfo, style, coalescingMask);
    // Only the main thread is woken, and only when the post comes from another thread.
    if (!ZKThread::getCurrentThread()->isMainThread() && !platform::wakeMainThread())
        ZKLog("Cannot create notification event.");
}

void ZKDistributedNotificationCenter::addObserver(ZKObject* observer, ZKString* notificationName, ZKObject* sender) {
    getDefaultCenter()->addObserver(observer, notificationName, sender);
}

void ZKDistributedNotificationCenter::removeObserver(ZKObject* observer, ZKString* notificationName, ZKObject* sender) {
    getDefaultCenter()->removeObserver(observer, notificationName, sender);
}
