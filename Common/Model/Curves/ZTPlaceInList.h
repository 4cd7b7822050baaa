#pragma once

#include "ZKFoundation/Collections/ZKList.h"

/// Where an object was last found in a list. The next search begins there, so that neighbours are found at once
/// however long the list is, and soon again after the list has changed.
class ZTPlaceInList {
public:
    /// The object's index, or -1 when the list is null or does not hold it.
    int32_t find(const ZKList* list, const ZKObject* object) const;
    /// The object that stands so many places behind it, or null.
    template <class T>
    T* getNeighbour(const ZKList* list, const ZKObject* object, int32_t distance) const {
        return static_cast<T*>(findNeighbour(list, object, distance));
    }

private:
    ZKObject* findNeighbour(const ZKList* list, const ZKObject* object, int32_t distance) const;

    mutable int32_t _lastIndex = 0;
};
