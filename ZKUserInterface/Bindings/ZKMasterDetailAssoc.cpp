/*
 * Fills a detail display group with what a key path of the master group leads to, and carries
 * changes of the detail group back into that relationship. Connecting registers the association
 * with the detail group, which can then hand its additions, insertions and removals over. Reading
 * goes through getValueForAspect(), which lends the editing context a list of keys for the length
 * of the read. Both breakConnection() and releaseObjects() take the registration back.
 */
#include "ZKUserInterface/Bindings/ZKMasterDetailAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(ZKMasterDetailAssoc);

namespace {

ZKString* objectsAspect() { return "objects"_zk; }

} // namespace

void ZKMasterDetailAssoc::releaseObjects() {
    ZKDisplayGroup* detailGroup = getDetailGroup();
    // Another association may have registered with the detail group since, and its registration
    // must stay. The group is found through getObject(), so this comes before the inherited
    // release.
    if (detailGroup && detailGroup->getMasterDetailAssociation() == this)
        detailGroup->setMasterDetailAssociation(nullptr);
    Inherited::releaseObjects();
}

ZKDisplayGroup* ZKMasterDetailAssoc::getDetailGroup() const { return ZKCast<ZKDisplayGroup>(getObject()); }

ZKDisplayGroup* ZKMasterDetailAssoc::getMasterGroup() const { return getDisplayGroupForAspect(objectsAspect()); }

// -- Called by the display group

ZKObject* ZKMasterDetailAssoc::addObject(ZKDisplayGroup* detailGroup, ZKObject* object) {
    // With three masters selected the object goes into three relationships. Without a bound key,
    // or with no master selected, nothing is added and the object is answered all the same.
    if (ZKString* key = getKeyForAspect(objectsAspect()))
        for (ZKObject* master : *getMasterSelectedObjects())
            master->addObjectToRelationshipWithKey(object, key);
    return object;
}

ZKObject* ZKMasterDetailAssoc::insertObjectAtIndex(ZKDisplayGroup* detailGroup, ZKObject* object, int32_t index) {
    if (ZKString* key = getKeyForAspect(objectsAspect()))
        for (ZKObject* master : *getMasterSelectedObjects())
            master->insertObjectIntoRelationshipWithKeyAtIndex(object, key, index);
    return object;
}

bool ZKMasterDetailAssoc::removeObject(ZKDisplayGroup* detailGroup, ZKObject* object) {
    ZKDisplayGroup* masterGroup = getMasterGroup();
    ZKString* key = getKeyForAspect(objectsAspect());
    ZKObject* master = masterGroup ? masterGroup->getSelectedObject() : nullptr;
    // False means that nothing was attempted, because no master is selected or no key is bound.
    // True doesn't confirm that the object was in the relationship.
    if (!master || !key)
        return false;
    master->removeObjectFromRelationshipWithKey(object, key);
    // Reads the relationship again so that the detail group shows it without the object. The two
    // methods that add don't do this.
    subjectChanged();
    return true;
}

ZKList* ZKMasterDetailAssoc::getMasterSelectedObjects() {
    ZKDisplayGroup* masterGroup = getMasterGroup();
    // Callers loop over this list while they change relationships, so they get one created here
    // and not the group's own. They also dereference it without a test.
    return ZKList::createWithList(masterGroup ? masterGroup->getSelectedObjects() : nullptr);
}

// -- The relationship

ZKRelationship* ZKMasterDetailAssoc::getRelationship() {
    ZKDisplayGroup* masterGroup = getMasterGroup();
    // The aspect must be bound, with a key and a group whose class is known, before this is
    // called. That holds for the two methods below as well: their null and false stand for a
    // property that isn't a relationship, not for a missing binding.
    ZKAssertNamed(masterGroup, "getDisplayGroupForAspect(ZKObjectsAspect)");
    ZKClassDescription* rootClass = masterGroup->getObjectClassDescription();
    ZKAssertNamed(rootClass, "rootCD");
    ZKString* keyPath = getKeyForAspect(objectsAspect());
    ZKAssert(keyPath);
    return ZKCast<ZKRelationship>(rootClass->getLastPropertyForKeyPath(keyPath));
}

ZKClassDescription* ZKMasterDetailAssoc::getDestinationClassDescription() {
    ZKRelationship* relationship = getRelationship();
    return relationship ? relationship->getDestinationClassDescription() : nullptr;
}

bool ZKMasterDetailAssoc::isDestinationListOrdered() {
    ZKRelationship* relationship = getRelationship();
    return relationship && relationship->isDestinationListOrdered();
}

// -- As an association

ZKString* ZKMasterDetailAssoc::getDisplayName() { return "Master Detail"_zk; }

bool ZKMasterDetailAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKDisplayGroup>(object); }

ZKList* ZKMasterDetailAssoc::getAspects() { return ZKList::createWithObjects(objectsAspect()); }

ZKList* ZKMasterDetailAssoc::getAspectKinds() { return ZKList::createWithObjects("1M"_zk); }

void ZKMasterDetailAssoc::establishConnection() {
    if (ZKDisplayGroup* detailGroup = getDetailGroup())
        detailGroup->setMasterDetailAssociation(this);
    Inherited::establishConnection();
}

void ZKMasterDetailAssoc::breakConnection() {
    Inherited::breakConnection();
    ZKDisplayGroup* detailGroup = getDetailGroup();
    if (detailGroup && detailGroup->getMasterDetailAssociation() == this)
        detailGroup->setMasterDetailAssociation(nullptr);
}

void ZKMasterDetailAssoc::subjectChanged() {
    const ZKRef<ZKDisplayGroup> detailGroup = getDetailGroup();
    if (!detailGroup)
        return;
    const ZKRef<ZKObject> value = getValueForAspect(objectsAspect());
    // A list replaces the objects of the detail group as a whole. Anything else, such as the
    // target of a to-one relationship or null, goes through setObject().
    if (auto* objects = ZKCast<ZKList>(value.get()))
        detailGroup->setObjects(objects);
    else
        detailGroup->setObject(value);
}

// Objects that are read while the context has recommended keys come with these.
ZKObject* ZKMasterDetailAssoc::getValueForAspect(ZKString* aspect) {
    ZKAssert(aspect);
    ZKDisplayGroup* detailGroup = getDetailGroup();
    ZKEditingContext* context =
        detailGroup && detailGroup->isAttributeFaultingEnabled() ? detailGroup->getEditingContext() : nullptr;
    if (!context)
        return Inherited::getValueForAspect(aspect);
    context->setRecommendedKeys(detailGroup->getRecommendedKeysForAttributeFaulting());
    // Runs after the inherited read has produced its result, on every way out, so later reads in
    // this context don't come with these keys. It sets null and doesn't restore keys that were
    // there before.
    const ZKScopeExit end([&] { context->setRecommendedKeys(nullptr); });
    return Inherited::getValueForAspect(aspect);
}
