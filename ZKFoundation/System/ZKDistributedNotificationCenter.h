#pragma once

#include "ZKFoundation/System/ZKNotificationCenter.h"

/// Queues a notification with every thread that has a notification centre. Observers are added to and removed from the
/// calling thread's own centre.
class ZKDistributedNotificationCenter : public ZKNotificationCenter {
    ZK_OBJECT(ZKDistributedNotificationCenter, ZKNotificationCenter)
public:
    using ZKNotificationCenter::postNotification;
    void postNotification(ZKString* notificationName, ZKObject* sender, ZKObject* userInfo, int32_t style,
                          int32_t coalescingMask) override;
    void addObserver(ZKObject* observer, ZKString* notificationName, ZKObject* sender = nullptr) override;
    void removeObserver(ZKObject* observer, ZKString* notificationName = nullptr, ZKObject* sender = nullptr) override;
};
