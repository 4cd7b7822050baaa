#pragma once

#include "ZKFoundation/Collections/ZKList.h"

/// Distinct objects: no two members are equal. Members keep the order in which they came.
class ZKSet : public ZKObject {
    ZK_OBJECT(ZKSet, ZKObject)
public:
    virtual ZKSet* initWithList(ZKList* list);
    virtual ZKSet* initWithObject(ZKObject* object);
    /// The objects up to the first null, taken as they are: the caller sees to it that they differ.
    template <class... Objects>
    ZKSet* initWithObjects(const Objects&... objects) {
        _members = ZKRef<ZKList>::adopt(ZKList::newWithObjects(objects...));
        return this;
    }
    virtual ZKSet* initWithSet(ZKSet* set);

    virtual int32_t getCount();
    /// The member that is equal to the object, or null.
    virtual ZKObject* member(ZKObject* object);
    virtual ZKEnumerator* getObjectEnumerator();
    /// The members themselves: not to be changed by the caller.
    virtual ZKList* getAllObjects();
    virtual void setSet(ZKSet* set);
    bool containsObject(ZKObject* object) override;
    virtual bool intersectsSet(ZKSet* set);
    virtual bool isEqualToSet(ZKSet* set);
    virtual bool isSubsetOfSet(ZKSet* set);
    virtual void addObject(ZKObject* object);
    /// The object must be a member.
    virtual void removeObject(ZKObject* object);
    virtual void addObjectsFromList(ZKList* list);
    virtual void intersectSet(ZKSet* set);
    virtual void minusSet(ZKSet* set);
    virtual void unionSet(ZKSet* set);
    virtual void removeAllObjects();

    void initObject() override;
    ZKString* getObjectDescription() override;

private:
    ZKRef<ZKList> _members;
};
