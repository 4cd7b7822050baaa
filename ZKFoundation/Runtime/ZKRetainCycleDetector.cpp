/*
 * Finds objects that are kept alive only by references leading back to themselves, and cuts those
 * references. Reported objects wait in one shared list until checkCandidates empties it from the
 * back. For each, isKeptAliveByItself compares the retain counts with the references that the
 * relationships explain; if nothing else holds the object, breakRetainCycle clears its to-one
 * relationships and ordinary releases do the rest. A reference that no relationship describes
 * counts as one from outside, so the object is then left alone.
 */
#include "ZKFoundation/Runtime/ZKRetainCycleDetector.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKRelationship.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"

#include <vector>

ZK_DESCRIBE(ZKRetainCycleDetector);

namespace {

// The reported objects, each once. Only the main thread reports and checks.
std::vector<ZKRef<ZKObject>>& candidates() {
    // Never deleted, so no candidate is released by a destructor while the program exits.
    static auto* const objects = new std::vector<ZKRef<ZKObject>>;
    return *objects;
}

// The check itself releases this object, which is no reason to check it again.
ZKObject* currentCandidate = nullptr;

template <class Work>
void forEachRetainingRelationship(ZKObject* object, Work work) {
    for (ZKRelationship* relationship : ZKEach<ZKRelationship>(object->getClassDescription()->getAllRelationships()))
        if (relationship->sourceRetainsDestination())
            work(relationship);
}

} // namespace

void ZKRetainCycleDetector::addCandidate(ZKObject* object) {
    if (object == currentCandidate)
        return;
    for (const ZKRef<ZKObject>& candidate : candidates())
        if (candidate == object)
            return;
    candidates().emplace_back(object);
}

void ZKRetainCycleDetector::checkCandidates() {
    // The pool below asks for a check too when it ends.
    if (currentCandidate)
        return;
    // Set up only after the test above: a nested call that returns early must not clear the outer
    // call's candidate.
    const ZKScopeExit endOfCheck([] { currentCandidate = nullptr; });
    while (!candidates().empty()) {
        ZKPoolScope pool;
        ZKRef<ZKObject> candidate = std::move(candidates().back());
        // Taken out before the check, since cutting references can report further objects and so
        // change the list. The loop handles those too.
        candidates().pop_back();
        currentCandidate = candidate;
        // The only reference left is the one held here, so the object goes at the end of this
        // round without any check.
        if (candidate->getRetainCount() == 1)
            continue;
        ZKRef<ZKRetainCycleDetector> detector = ZKNew<ZKRetainCycleDetector>();
        if (detector->isKeptAliveByItself(candidate))
            detector->breakRetainCycle(candidate);
    }
}

// Say A and B retain each other. A's count is 2 with the caller's reference, so it starts at 1. A
// accounts for B's only reference, B drops to 0 and is followed, and B accounts for A's last one:
// 0, a cycle. One more holder of A would leave 1.
bool ZKRetainCycleDetector::isKeptAliveByItself(ZKObject* candidate) {
    // The caller holds a reference too.
    _remainingReferences = {{candidate, candidate->getRetainCount() - 1}};
    std::vector<ZKObject*> accountedFor = {candidate};
    while (!accountedFor.empty()) {
        ZKObject* owner = accountedFor.back();
        accountedFor.pop_back();
        ZKList* retainedObjects = getRetainedObjects(owner);
        if (!retainedObjects)
            continue;
        for (ZKObject* object : *retainedObjects) {
            int32_t& remaining = _remainingReferences.try_emplace(object, object->getRetainCount()).first->second;
            // What nobody else holds passes its own references on.
            if (--remaining == 0 && object != candidate)
                accountedFor.push_back(object);
        }
    }
    return _remainingReferences[candidate] <= 0;
}

ZKList* ZKRetainCycleDetector::getRetainedObjects(ZKObject* object) {
    // The list must not add references to those that are counted.
    ZKRef<ZKList> objects = ZKNew<ZKList>();
    objects->setDoesNotRetainObjects();
    // Duplicates stay in, as two references to one object must be subtracted twice. For a list its
    // elements are counted, not the list itself.
    forEachRetainingRelationship(object, [&](ZKRelationship* relationship) {
        ZKString* key = relationship->getKey();
        ZKObject* value =
            object->hasStoredValueForKey(key) ? object->_getValueForKeyDirectly(key) : object->getValueForKey(key);
        if (auto* list = ZKCast<ZKList>(value))
            objects->addObjectsFromList(list);
        else if (value)
            objects->addObject(value);
    });
    return objects->getCount() > 0 ? objects.autorelease() : nullptr;
}

void ZKRetainCycleDetector::breakRetainCycle(ZKObject* object) {
    // Clearing a relationship may release the last other reference to the object while its
    // relationships are still being walked.
    ZKRef<ZKObject> keptObject = object;
    forEachRetainingRelationship(object, [&](ZKRelationship* relationship) {
        if (relationship->isToMany())
            return;
        // Caught for each relationship, so that one that cannot be cleared does not keep the
        // others from being cut.
        try {
            object->_setValueForKeyDirectly(nullptr, relationship->getKey(), false);
        } catch (ZKException*) {
            ZKLog("ZKRetainCycleDetector::breakRetainCycle() cannot beak connection %s:%s",
                  object->getClassTable().getName(), relationship->getKey());
        }
    });
}
