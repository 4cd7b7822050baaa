#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"

/// Lets one display group, its object, have all objects of another one.
class ZKMasterSyncAssoc : public ZKAssociation {
    ZK_OBJECT(ZKMasterSyncAssoc, ZKAssociation)
public:
    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void subjectChanged() override;
};
