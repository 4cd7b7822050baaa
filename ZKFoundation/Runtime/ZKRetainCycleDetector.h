#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <unordered_map>

/// Finds objects that only their own members keep alive, and frees them.
///
/// An object that can be caught in such a circle reports itself when it is released while others still hold it. After
/// each drain on the main thread the reported objects are checked: where every reference comes from what the object
/// itself retains, its retaining references to single objects are cleared.
class ZKRetainCycleDetector : public ZKObject {
    ZK_OBJECT(ZKRetainCycleDetector, ZKObject)
public:
    static void addCandidate(ZKObject* object);
    static void checkCandidates();

    /// The objects that this one retains through its relationships, or null when there are none.
    ZKList* getRetainedObjects(ZKObject* object);
    void breakRetainCycle(ZKObject* object);

private:
    bool isKeptAliveByItself(ZKObject* candidate);

    /// For each object that was met, how many of its references are not accounted for yet.
    std::unordered_map<ZKObject*, int32_t> _remainingReferences;
};
