// The objects that an object owns, as the relationships of its class say.

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKRelationship.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Text/ZKString.h"

namespace {

// Calls the work with each relationship whose destination the object owns; inherited ones come first.
template <class Work>
void forEachOwningRelationship(ZKObject* object, Work work) {
    for (ZKRelationship* relationship : ZKEach<ZKRelationship>(object->getClassDescription()->getAllRelationships()))
        if (object->ownsDestinationOfRelationship(relationship))
            work(relationship);
}

} // namespace

bool ZKObject::ownsDestinationOfRelationship(ZKRelationship* relationship) {
    return relationship->sourceOwnsDestination();
}

// Each object appears once, even if several relationships lead to it. Values that are still faults
// are left out, and so is a to-many value that is no list. The answer is null, not an empty list,
// when nothing is owned.
ZKList* ZKObject::getDirectlyOwnedObjects() {
    ZKRef<ZKList> objects = ZKNew<ZKList>();
    forEachOwningRelationship(this, [&](ZKRelationship* relationship) {
        ZKObject* value = getValueForKey(relationship->getKey());
        if (!value || value->isFault())
            return;
        if (!relationship->isToMany())
            objects->addObjectIfAbsent(value);
        else if (auto* list = ZKCast<ZKList>(value))
            objects->addObjectsIfAbsentFromList(list);
    });
    return objects->getCount() > 0 ? objects.autorelease() : nullptr;
}

ZKList* ZKObject::getOwnedObjects() { return addOwnedObjectsToList(ZKNew<ZKList>().autorelease()); }

// Goes depth first, and the list doubles as the record of what has been visited. If A owns B and
// C, and B owns C too, the list becomes B, C: C is added below B and skipped when A's turn comes
// to it.
ZKList* ZKObject::addOwnedObjectsToList(ZKList* list) {
    for (ZKObject* object : ZKEach<ZKObject>(getDirectlyOwnedObjects())) {
        if (list->containsObjectIdenticalTo(object))
            continue;
        // The object must be in the list before its own objects are visited, or a cycle of owners
        // would never end.
        list->addObject(object);
        object->addOwnedObjectsToList(list);
    }
    return list;
}

void ZKObject::addToDirectlyOwnedObjects(ZKObject* object) {}

// A to-one relationship is cleared only if its minimum is 0. One that demands a destination keeps
// it, and the call passes over it silently.
void ZKObject::removeFromDirectlyOwnedObjects(ZKObject* object) {
    forEachOwningRelationship(this, [&](ZKRelationship* relationship) {
        ZKObject* value = getValueForKey(relationship->getKey());
        if (relationship->isToMany()) {
            auto* list = ZKCast<ZKList>(value);
            if (list && list->containsObject(object))
                removeObjectFromRelationshipWithKey(object, relationship->getKey());
        } else if (value == object && relationship->getDestinationCardinality().minimum == 0) {
            setValueForKey(nullptr, relationship->getKey());
        }
    });
}
