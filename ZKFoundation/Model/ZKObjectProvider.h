#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Answers objects by key and keeps them. Subclasses make the missing ones.
class ZKObjectProvider : public ZKObject {
    ZK_OBJECT(ZKObjectProvider, ZKObject)
public:
    /// Null: nothing in the system installs one.
    static ZKObjectProvider* getDefaultObjectProvider() { return nullptr; }

    virtual ZKObject* createObjectForKey(ZKObject* key, ZKObject* source, ZKObject* context);
    virtual ZKObject* getObjectForGlobalID(ZKObject* globalID);
    virtual ZKObject* getObjectForKey(ZKObject* key);
    virtual void removeObjectForKey(ZKObject* key);
    virtual ZKObjectProvider* getSharedObjectProvider();
    /// The objects of that class that the qualifier accepts; null accepts all. A provider that reads them from
    /// somewhere reads these keys with them.
    virtual ZKList* fetchObjects(ZKString* classname, ZKQualifier* qualifier, ZKList* keys);

    void initObject() override;

private:
    ZKRef<ZKDictionary> _objectsByKey;
};
