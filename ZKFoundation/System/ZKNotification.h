/*
 * Holds the name, sender and details of one event while it waits in a centre's queue and is handed
 * to observers.
 */
#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// An event that one object tells others of.
class ZKNotification : public ZKObject {
    ZK_OBJECT(ZKNotification, ZKObject)
public:
    void setName(ZKString* name) { _name = name; }
    ZKString* getName() const { return _name; }
    void setSender(ZKObject* sender) { _sender = sender; }
    ZKObject* getSender() const { return _sender; }
    /// Details, by convention in a dictionary.
    void setUserInfo(ZKObject* userInfo) { _userInfo = userInfo; }
    ZKObject* getUserInfo() const { return _userInfo; }

    ZKString* getObjectDescription() override;
    ZKString* getShortDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    // These references keep the sender and the details alive while the notification is queued,
    // except for a sender that is already being destroyed.
    ZKRef<ZKString> _name;
    ZKRef<ZKObject> _sender;
    ZKRef<ZKObject> _userInfo;
};
