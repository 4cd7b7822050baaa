/*
 * Keeps the registrations in one list per name, with an index that leads from an observer or
 * sender straight to its entries. Removal has two steps: under the lock an entry leaves the index
 * and loses its observer, and it is erased only when no walk is under way. Walks can therefore
 * call observers without holding the lock, so a handler may add, remove or post in its turn.
 */
#include "ZKFoundation/System/ZKObserverTable.h"

#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/Text/ZKString.h"

size_t ZKObserverTable::NameHash::operator()(ZKString* name) const { return name->getHash(); }

bool ZKObserverTable::NameEqual::operator()(ZKString* a, ZKString* b) const { return a == b || a->isEqual(b); }

void ZKObserverTable::add(ZKObject* observer, ZKString* notificationName, ZKObject* sender) {
    ZKRef<ZKString> name = notificationName->getImmutableString();
    const std::lock_guard lock(_lock);
    auto& [ownedName, observations] = *_observations.try_emplace(name).first;
    const Place place = observations.emplace(observations.begin(), observer, ownedName, sender);
    _placesByObject.emplace(observer, place);
    // An observer that is its own sender gets one index entry, not two, or `retire` would collect
    // the same place twice and count it down twice.
    if (sender && sender != observer)
        _placesByObject.emplace(sender, place);
    ++_count;
}

void ZKObserverTable::remove(ZKObject* observer, ZKString* notificationName, ZKObject* sender) {
    retire(observer, [=](const Observation& observation) {
        return observation.observer == observer && (!sender || observation.sender == sender) &&
               (!notificationName || notificationName->isEqual(observation.notificationName));
    });
}

void ZKObserverTable::forget(ZKObject* object) {
    retire(object, [](const Observation&) { return true; });
}

template <class Condition>
void ZKObserverTable::retire(ZKObject* object, Condition condition) {
    {
        const std::lock_guard lock(_lock);
        // Collected first, since retiring erases from the very index that is being searched.
        std::vector<Place> places;
        for (auto [entry, end] = _placesByObject.equal_range(object); entry != end; ++entry)
            if (condition(*entry->second))
                places.push_back(entry->second);
        for (const Place place : places)
            retire(place);
    }
    // Outside the block, because `eraseRetired` takes the same lock, which is not recursive.
    if (_hasRetired)
        eraseRetired();
}

void ZKObserverTable::retire(Place place) {
    removeFromIndex(place->observer, place);
    removeFromIndex(place->sender, place);
    place->observer = nullptr;
    _retired.push_back(place);
    _hasRetired = true;
    --_count;
}

void ZKObserverTable::removeFromIndex(ZKObject* object, Place place) {
    for (auto [entry, end] = _placesByObject.equal_range(object); entry != end; ++entry)
        if (entry->second == place) {
            _placesByObject.erase(entry);
            return;
        }
}

void ZKObserverTable::eraseRetired() {
    std::vector<ObservationsByName::node_type> unusedNames; // released when the lock is free again
    const std::lock_guard lock(_lock);
    // Two walks begun and one ended, as when a handler posts in its turn, means that one still
    // runs; its end comes back here.
    if (_begunWalkCount != _endedWalkCount)
        return;
    for (const Place place : _retired) {
        // A name keeps its entry, and so the text that `notificationName` points to, until the
        // last observation in its list is erased.
        const auto entry = _observations.find(place->notificationName);
        entry->second.erase(place);
        if (entry->second.empty())
            unusedNames.push_back(_observations.extract(entry));
    }
    _retired.clear();
    _hasRetired = false;
}

// -- Notifying

// The observations of one name as they are now. While it lives none of them is erased.
class ZKObserverTable::Walk {
public:
    Walk(ZKObserverTable& table, ZKString* notificationName) : _table(table) {
        const std::lock_guard lock(table._lock);
        ++table._begunWalkCount;
        const auto entry = table._observations.find(notificationName);
        if (entry == table._observations.end())
            return;
        _begin = entry->second.begin();
        _end = entry->second.end();
    }
    ~Walk() {
        // Counted before the flag is read, while a remover sets the flag before it reads the
        // count: whichever comes second sees the other and erases.
        ++_table._endedWalkCount;
        if (_table._hasRetired)
            _table.eraseRetired();
    }
    Walk(const Walk&) = delete;
    Walk& operator=(const Walk&) = delete;

    Place begin() const { return _begin; }
    Place end() const { return _end; }

private:
    ZKObserverTable& _table;
    Place _begin;
    Place _end;
};

void ZKObserverTable::notify(ZKNotification* notification) {
    ZKObject* sender = notification->getSender();
    for (const Observation& observation : Walk(*this, notification->getName())) {
        // Read once, as another thread may set it to null between the test and the call.
        ZKObject* observer = observation.observer;
        if (observer && (!observation.sender || observation.sender == sender))
            observer->handleNotification(notification);
    }
}
