/*
 * Gives one display group all objects of a master group each time the subject changes, whatever is
 * selected in the master.
 */
#include "ZKUserInterface/Bindings/ZKMasterSyncAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(ZKMasterSyncAssoc);

ZKString* ZKMasterSyncAssoc::getDisplayName() { return "Master Sync"_zk; }

bool ZKMasterSyncAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKDisplayGroup>(object); }

ZKList* ZKMasterSyncAssoc::getAspects() { return ZKList::createWithObjects("displayGroup"_zk); }

ZKList* ZKMasterSyncAssoc::getAspectKinds() { return ZKList::createWithObjects(ZKString::getEmptyString()); }

void ZKMasterSyncAssoc::establishConnection() {
    auto* group = ZKCast<ZKDisplayGroup>(getObject());
    ZKDisplayGroup* masterGroup = getDisplayGroupForAspect("displayGroup"_zk);
    // A group that already has a class keeps it; only one without takes the master's. This is
    // settled before the inherited part connects the group.
    if (group && masterGroup && !group->getObjectClassDescription())
        group->setObjectClassDescription(masterGroup->getObjectClassDescription());
    Inherited::establishConnection();
}

void ZKMasterSyncAssoc::subjectChanged() {
    auto* group = ZKCast<ZKDisplayGroup>(getObject());
    ZKDisplayGroup* masterGroup = getDisplayGroupForAspect("displayGroup"_zk);
    if (group && masterGroup)
        group->setObjects(masterGroup->getAllObjects());
}
