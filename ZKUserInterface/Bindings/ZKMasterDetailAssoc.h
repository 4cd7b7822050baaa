#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"

/// Lets one display group, its object, show what a relationship of the object leads to that another one selects. What
/// is added to the first goes into that relationship.
class ZKMasterDetailAssoc : public ZKAssociation {
    ZK_OBJECT(ZKMasterDetailAssoc, ZKAssociation)
public:
    void releaseObjects() override;

    // -- Called by the display group. Objects are added to all selected masters, and removed from a single one.

    /// Answers the object to go on with.
    virtual ZKObject* addObject(ZKDisplayGroup* detailGroup, ZKObject* object);
    ZKObject* insertObjectAtIndex(ZKDisplayGroup* detailGroup, ZKObject* object, int32_t index);
    virtual bool removeObject(ZKDisplayGroup* detailGroup, ZKObject* object);

    virtual ZKList* getMasterSelectedObjects();
    /// Null when the key path ends in a plain value.
    virtual ZKRelationship* getRelationship();
    virtual ZKClassDescription* getDestinationClassDescription();
    virtual bool isDestinationListOrdered();

    // -- As an association

    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void breakConnection() override;
    void subjectChanged() override;
    ZKObject* getValueForAspect(ZKString* aspect) override;

private:
    ZKDisplayGroup* getDetailGroup() const;
    ZKDisplayGroup* getMasterGroup() const;
};
