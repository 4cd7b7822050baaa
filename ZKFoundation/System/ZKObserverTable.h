#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <atomic>
#include <list>
#include <mutex>
#include <unordered_map>
#include <vector>

/// Who wants to hear which notification: the memory of a notification centre.
///
/// Observers may be added and removed by any thread, also while a notification is on its way.
class ZKObserverTable {
public:
    void add(ZKObject* observer, ZKString* notificationName, ZKObject* sender);
    /// A null name or sender stands for every one.
    void remove(ZKObject* observer, ZKString* notificationName, ZKObject* sender);
    /// Removes the object as an observer, and those who listen to it alone.
    void forget(ZKObject* object);
    bool isEmpty() const { return _count.load(std::memory_order_relaxed) == 0; }

    /// Calls the observers of the notification, the last added first. Who is added meanwhile is not called yet, who is
    /// removed meanwhile no more.
    void notify(ZKNotification* notification);

private:
    struct Observation {
        Observation(ZKObject* anObserver, ZKString* aName, ZKObject* aSender)
            : observer(anObserver), notificationName(aName), sender(aSender) {}

        std::atomic<ZKObject*> observer; ///< null once it is removed
        ZKString* notificationName;      ///< owned by the key in `_observations`
        ZKObject* sender;                ///< null for any
    };
    // A list, since a walk through it is not disturbed by what is put before its beginning.
    using Observations = std::list<Observation>;
    using Place = Observations::iterator;

    struct NameHash {
        using is_transparent = void;
        size_t operator()(ZKString* name) const;
    };
    struct NameEqual {
        using is_transparent = void;
        bool operator()(ZKString* a, ZKString* b) const;
    };
    using ObservationsByName = std::unordered_map<ZKRef<ZKString>, Observations, NameHash, NameEqual>;
    class Walk;

    template <class Condition>
    void retire(ZKObject* object, Condition condition);
    void retire(Place place);
    void removeFromIndex(ZKObject* object, Place place);
    void eraseRetired();

    std::mutex _lock;
    ObservationsByName _observations;                          ///< the last added first
    std::unordered_multimap<ZKObject*, Place> _placesByObject; ///< by observer and by sender
    std::atomic<int32_t> _count{0};
    // Removed observations stay in their list until nobody walks.
    std::vector<Place> _retired;
    std::atomic<bool> _hasRetired{false};
    uint32_t _begunWalkCount = 0;
    std::atomic<uint32_t> _endedWalkCount{0}; ///< a walk ends without the lock
};
