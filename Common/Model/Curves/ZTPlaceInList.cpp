#include "Common/Model/Curves/ZTPlaceInList.h"

#include <algorithm>

int32_t ZTPlaceInList::find(const ZKList* list, const ZKObject* object) const {
    const int32_t count = list ? list->getCount() : 0;
    const int32_t start = std::clamp(_lastIndex, 0, std::max(count - 1, 0));
    for (int32_t distance = 0; distance < count; ++distance)
        for (const int32_t index : {start - distance, start + distance})
            if (index >= 0 && index < count && list->getObjectAtIndex(index) == object)
                return _lastIndex = index;
    return -1;
}

ZKObject* ZTPlaceInList::findNeighbour(const ZKList* list, const ZKObject* object, int32_t distance) const {
    const int32_t index = find(list, object);
    const int32_t neighbour = index + distance;
    return index >= 0 && neighbour >= 0 && neighbour < list->getCount() ? list->getObjectAtIndex(neighbour) : nullptr;
}
