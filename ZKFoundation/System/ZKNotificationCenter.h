#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/System/ZKObserverTable.h"

#include <deque>
#include <mutex>

/// When a notification reaches its observers.
enum ZKPostStyle : int32_t {
    ZKPostWhenIdle = 1, ///< at the thread's next idle time
    ZKPostASAP = 2,     ///< obsolete
    ZKPostNow = 3,      ///< before the post returns
};

/// Which waiting notifications a new one replaces: those of the same name or, with both, of the same name and sender.
enum ZKNotificationCoalescing : int32_t {
    ZKNotificationCoalescingOnName = 1,
    ZKNotificationCoalescingOnSender = 2,
};

/// Brings notifications to the objects that asked for them. Each thread has a centre of its own, so that observers are
/// called on the thread on which they were added.
///
///     ZKNotificationCenter::getDefaultCenter()->addObserver(this, "SXMelodyDidChangeNotification"_zk, melody);
///
/// Observers are not retained. One that goes without removing itself is forgotten.
class ZKNotificationCenter : public ZKObject {
    ZK_OBJECT(ZKNotificationCenter, ZKObject)
public:
    ZKNotificationCenter();
    ~ZKNotificationCenter() override;

    /// The calling thread's centre.
    static ZKNotificationCenter* getDefaultCenter();
    /// Posts to the centres of all threads, and wakes the main thread.
    static ZKNotificationCenter* getDistributedCenter();

    virtual void postNotification(ZKString* notificationName, ZKObject* sender, ZKObject* userInfo, int32_t style,
                                  int32_t coalescingMask);
    virtual void postNotification(ZKString* notificationName, ZKObject* sender, ZKObject* userInfo, int32_t style);
    virtual void postNotification(ZKString* notificationName, ZKObject* sender, ZKObject* userInfo);
    virtual void postNotification(ZKString* notificationName, ZKObject* sender);

    /// From now on the observer's `handleNotification` gets the notifications of that name; with a sender, only those
    /// from it. Who was added last is called first, who was added twice is called twice.
    virtual void addObserver(ZKObject* observer, ZKString* notificationName, ZKObject* sender = nullptr);
    /// Without a name or a sender, removes the observer whatever its registrations name there.
    virtual void removeObserver(ZKObject* observer, ZKString* notificationName = nullptr, ZKObject* sender = nullptr);

    virtual void applicationDidBecomeIdle();
    /// Delivers what waits for the idle time, the oldest first, and what is queued meanwhile.
    virtual void fireQueuedNotifications();
    virtual bool hasQueuedNotifications();

    ZKString* getObjectDescription() override;

    /// Called by the root object when an object goes that some centre knows.
    static void forgetObject(ZKObject* object);

private:
    using Queue = std::deque<ZKRef<ZKNotification>>;

    void enqueue(ZKNotification* notification, int32_t coalescingMask);
    ZKRef<ZKNotification> takeOldestNotification();
    size_t countQueuedNotifications();

    std::mutex _idleQueueLock;
    Queue _idleQueue;
    ZKObserverTable _observers;
};
