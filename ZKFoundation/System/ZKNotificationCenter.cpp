/*
 * Checks each post, wraps it in a notification and either hands it to the observers at once or
 * queues it until fireQueuedNotifications runs. Other threads may add to the queue, so it has a
 * lock of its own, which is not held while observers are called. All centres also stand in one
 * global list under a second lock, through which an object can be struck from every centre.
 */
#include "ZKFoundation/System/ZKNotificationCenter.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKThread.h"
#include "ZKFoundation/System/ZKDistributedNotificationCenter.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

ZK_DESCRIBE(ZKNotificationCenter);

namespace {

struct Centers {
    std::recursive_mutex lock; // an object that one centre lets go may be known to others
    std::vector<ZKNotificationCenter*> all;
};

// Lives for ever: objects may go after everything else.
Centers& centers() {
    static Centers& centers = *new Centers;
    return centers;
}

} // namespace

ZKNotificationCenter::ZKNotificationCenter() {
    const std::lock_guard lock(centers().lock);
    centers().all.push_back(this);
}

ZKNotificationCenter::~ZKNotificationCenter() {
    const std::lock_guard lock(centers().lock);
    // Done before the members go, so that forgetObject cannot reach a centre whose observers are
    // already destroyed.
    std::erase(centers().all, this);
}

ZKNotificationCenter* ZKNotificationCenter::getDefaultCenter() {
    // The answer depends on the calling thread, whose centre is made at the first request.
    return ZKThread::getCurrentThread()->getNotificationCenter();
}

ZKNotificationCenter* ZKNotificationCenter::getDistributedCenter() {
    // The reference is detached and never released, so the centre lasts as long as the process.
    static ZKNotificationCenter* center = ZKNew<ZKDistributedNotificationCenter>().detach();
    return center;
}

// -- Observers

void ZKNotificationCenter::addObserver(ZKObject* anObserver, ZKString* notificationName, ZKObject* sender) {
    ZKAssert(anObserver);
    ZKAssert(notificationName);
    // Observer and sender are both marked, as the centre now knows both. removeObserver leaves the
    // marks in place.
    anObserver->_isKnownToCenters = true;
    if (sender)
        sender->_isKnownToCenters = true;
    _observers.add(anObserver, notificationName, sender);
}

void ZKNotificationCenter::removeObserver(ZKObject* anObserver, ZKString* notificationName, ZKObject* sender) {
    ZKAssert(anObserver);
    _observers.remove(anObserver, notificationName, sender);
}

// Goes through the centres of all threads, since an object may be known to several of them.
void ZKNotificationCenter::forgetObject(ZKObject* object) {
    const std::lock_guard lock(centers().lock);
    for (ZKNotificationCenter* center : centers().all)
        center->_observers.forget(object);
}

// -- Posting

void ZKNotificationCenter::postNotification(ZKString* notificationName, ZKObject* sender, ZKObject* userInfo,
                                            int32_t style, int32_t coalescingMask) {
    if (!notificationName) {
        ZKLog("ZKNotificationCenter: Cannot post notification with notificationName == 0");
        return;
    }
    if (!sender) {
        ZKLog("ZKNotificationCenter: Cannot post notification with sender == 0");
        return;
    }
    // This holds for idle posts too: an observer added later, but before the queue is fired, does
    // not get this notification.
    if (_observers.isEmpty())
        return;
    // Nothing could keep a sender that is going until the idle time.
    if (!ZKIsValidObject(sender) || (style == ZKPostWhenIdle && sender->isBeingDestroyed())) {
        // A sender that is being destroyed is turned away only for the idle style. ZKPostNow still
        // goes through, because its observers are called before this method returns.
        ZKLog("The sender of a notification is damaged, so we skip sending the notification.");
        return;
    }

    ZKRef<ZKNotification> notification = ZKNew<ZKNotification>();
    notification->setName(notificationName);
    notification->setSender(sender);
    notification->setUserInfo(userInfo);
    // Only the idle and the immediate style deliver anything: ZKPostASAP is logged and dropped, an
    // unknown style dropped silently.
    switch (style) {
    case ZKPostWhenIdle: enqueue(notification, coalescingMask); break;
    case ZKPostNow:
        _observers.notify(notification);
        // An observer may have kept the notification, which does not keep a sender that is going.
        if (sender->isBeingDestroyed())
            notification->setSender(nullptr);
        break;
    case ZKPostASAP:
        ZKLog("postNotification(..., ZKPostASAP) is obsolete. Use ZKNotificationCenter::getDistributedCenter()");
        break;
    default: break;
    }
}

void ZKNotificationCenter::postNotification(ZKString* notificationName, ZKObject* sender, ZKObject* userInfo,
                                            int32_t style) {
    // With both flags the new notification replaces a queued one only if name and sender are the
    // same.
    postNotification(notificationName, sender, userInfo, style,
                     ZKNotificationCoalescingOnName | ZKNotificationCoalescingOnSender);
}

void ZKNotificationCenter::postNotification(ZKString* notificationName, ZKObject* sender, ZKObject* userInfo) {
    // Without a style the post is queued: the observers have not been called when this returns.
    postNotification(notificationName, sender, userInfo, ZKPostWhenIdle);
}

void ZKNotificationCenter::postNotification(ZKString* notificationName, ZKObject* sender) {
    postNotification(notificationName, sender, nullptr);
}

// -- The queue for the idle time

void ZKNotificationCenter::enqueue(ZKNotification* notification, int32_t coalescingMask) {
    // Without the name flag everything is kept, whatever the sender flag says. Take a queue of A
    // from x, B from x, A from y, and a new A from x. With both flags it becomes B from x, A from
    // y, A from x; with the name flag alone, B from x, A from x.
    const auto isKept = [=](const ZKRef<ZKNotification>& queued) {
        const bool isFromOther = queued->getSender() != notification->getSender();
        return !(coalescingMask & ZKNotificationCoalescingOnName) ||
               (isFromOther && (coalescingMask & ZKNotificationCoalescingOnSender)) ||
               !queued->getName()->isEqual(notification->getName());
    };
    // Declared before the lock and therefore destroyed after it. Letting go of a notification may
    // free its sender or details, and their own code could post again.
    Queue replaced; // goes when the queue is unlocked
    const std::lock_guard lock(_idleQueueLock);
    // Stable, so that the kept notifications are still delivered in the order of their posts. The
    // new one goes to the end and does not inherit the place of the one it replaces.
    const auto endOfKept = std::stable_partition(_idleQueue.begin(), _idleQueue.end(), isKept);
    std::move(endOfKept, _idleQueue.end(), std::back_inserter(replaced));
    _idleQueue.erase(endOfKept, _idleQueue.end());
    _idleQueue.push_back(notification);
}

ZKRef<ZKNotification> ZKNotificationCenter::takeOldestNotification() {
    const std::lock_guard lock(_idleQueueLock);
    if (_idleQueue.empty())
        return nullptr;
    // Moved out under the lock and delivered by the caller without it, so that observers can post
    // to this centre meanwhile.
    ZKRef<ZKNotification> oldest = std::move(_idleQueue.front());
    _idleQueue.pop_front();
    return oldest;
}

void ZKNotificationCenter::fireQueuedNotifications() {
    // Runs until the queue is empty, so what observers queue here during the delivery goes out in
    // the same run.
    while (ZKRef<ZKNotification> notification = takeOldestNotification())
        _observers.notify(notification);
}

size_t ZKNotificationCenter::countQueuedNotifications() {
    const std::lock_guard lock(_idleQueueLock);
    // Only a snapshot: another thread may post right after the lock is gone.
    return _idleQueue.size();
}

bool ZKNotificationCenter::hasQueuedNotifications() { return countQueuedNotifications() > 0; }

void ZKNotificationCenter::applicationDidBecomeIdle() {
    ZKLog("ZKNotificationCenter::applicationDidBecomeIdle() is deprecated. Use fireQueuedNotifications()");
    fireQueuedNotifications();
}

ZKString* ZKNotificationCenter::getObjectDescription() {
    return ZKString::createWithFormat("NotificationCenter (%i notifications left)", countQueuedNotifications());
}
