#include "Common/Model/Curves/ZTPlaceInList.h"

#include <algorithm>
#include <array>

namespace {

/// Where something was last found in a list. It is a hint: a list that is gone, or another one in its place, costs time
/// and no more.
struct LastFind {
    const ZKList* list = nullptr;
    int32_t index = 0;
};

/// One for each list that is searched in turn with others, such as those of a melody and of its sound.
LastFind& getLastFind(const ZKList* list) {
    static thread_local std::array<LastFind, 16> lastFinds;
    constexpr uintptr_t sizeOfLists = 64;
    LastFind& lastFind = lastFinds[reinterpret_cast<uintptr_t>(list) / sizeOfLists % lastFinds.size()];
    if (lastFind.list != list)
        lastFind = {list, 0};
    return lastFind;
}

} // namespace

int32_t ZTPlaceInList::find(const ZKList* list, const ZKObject* object) const {
    const int32_t count = list ? list->getCount() : 0;
    const auto isAt = [&](int32_t index) {
        return index >= 0 && index < count && list->getObjectAtIndex(index) == object;
    };
    if (isAt(_lastIndex))
        return _lastIndex;
    // Who asks for one object mostly asks for the next one afterwards.
    LastFind& lastFind = getLastFind(list);
    const int32_t ownStart = std::clamp(_lastIndex, 0, std::max(count - 1, 0));
    const int32_t start = std::clamp(lastFind.index, 0, std::max(count - 1, 0));
    for (int32_t distance = 0; distance < count; ++distance)
        for (const int32_t index : {start + distance, start - distance, ownStart - distance, ownStart + distance})
            if (isAt(index))
                return _lastIndex = lastFind.index = index;
    return -1;
}

ZKObject* ZTPlaceInList::findNeighbour(const ZKList* list, const ZKObject* object, int32_t distance) const {
    const int32_t index = find(list, object);
    const int32_t neighbour = index + distance;
    return index >= 0 && neighbour >= 0 && neighbour < list->getCount() ? list->getObjectAtIndex(neighbour) : nullptr;
}
