#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Sets one property of an object of a UI document to another object: an outlet, or the target of an action.
class ZKUIDObjectConnection : public ZKObject {
    ZK_OBJECT(ZKUIDObjectConnection, ZKObject)
public:
    virtual void initWithObject(ZKObject* object, ZKString* propertyName, ZKObject* target, bool ownsTarget,
                                bool needsToBeEstablished);
    virtual ZKObject* getObject() { return _object; }
    virtual ZKObject* getTarget() { return _target; }
    virtual bool ownsTarget() { return _ownsTarget; }
    /// False for what the archive itself connects, such as the subviews of a view.
    virtual bool needsToBeEstablished() { return _needsToBeEstablished; }
    virtual void establishConnection();
    virtual void breakConnection() {}

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKObject> _object;
    ZKRef<ZKString> _propertyName;
    ZKRef<ZKObject> _target;
    bool _ownsTarget = false;
    bool _needsToBeEstablished = false;
};
