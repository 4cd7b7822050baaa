// Sorting and moving the objects of a list.

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <algorithm>

// Looks for a neighbouring pair out of order first, so a list that is already sorted is neither
// copied nor loses its hash index. Equal neighbours count as in order, since only a result above 0
// is a fault.
void ZKList::sortUsingFunction(ZKCompareFunction compar, void* context) {
    ZKAssert(compar);
    auto isOutOfOrder = [&](ZKObject* a, ZKObject* b) { return compar(a, b, context) > 0; };
    if (std::adjacent_find(_objects.begin(), _objects.end(), isOutOfOrder) == _objects.end())
        return;
    // Sorted aside: a comparison that raises leaves the list as it was.
    std::vector<ZKObject*> sorted = _objects;
    std::stable_sort(sorted.begin(), sorted.end(), [&](ZKObject* a, ZKObject* b) { return compar(a, b, context) < 0; });
    // The places change from here on. The swap needs no retain or release, because both vectors
    // hold the same pointers.
    _hashIndex.reset();
    _objects.swap(sorted);
}

// Only the counts are compared. That both lists hold the same objects is up to the caller, as
// setList takes whatever otherList holds.
void ZKList::setObjectsInOrderOfList(ZKList* otherList) {
    ZKAssert(otherList);
    ZKAssert(otherList->getCount() == getCount());
    setList(otherList);
}

void ZKList::exchangeObjectsAtIndices(int32_t firstIndex, int32_t secondIndex) {
    ZKAssert(isIndex(firstIndex) && isIndex(secondIndex));
    _hashIndex.reset();
    std::swap(_objects[static_cast<size_t>(firstIndex)], _objects[static_cast<size_t>(secondIndex)]);
}

void ZKList::reverse() {
    _hashIndex.reset();
    std::reverse(_objects.begin(), _objects.end());
}

// Rotates just the stretch between the two places, so what stands there shifts by one. With A B C
// D, moving 0 to 2 gives B C A D, and moving 3 to 1 gives A D B C. The target is clamped, but
// fromIndex must be a real place, so callers look the object up first.
void ZKList::move(int32_t fromIndex, int32_t toIndex) {
    _hashIndex.reset();
    auto from = _objects.begin() + fromIndex;
    auto to = _objects.begin() + std::clamp(toIndex, 0, getCount() - 1);
    if (from < to)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
}

void ZKList::moveObjectToFront(ZKObject* object) {
    int32_t index = getIndexOfObject(object);
    if (index != -1)
        move(index, 0);
}

void ZKList::moveObjectToEnd(ZKObject* object) {
    int32_t index = getIndexOfObject(object);
    if (index != -1)
        move(index, getCount() - 1);
}

void ZKList::moveObjectToIndex(ZKObject* object, int32_t index) {
    int32_t oldIndex = getIndexOfObject(object);
    ZKAssert(oldIndex != -1);
    move(oldIndex, index);
}

std::vector<int32_t> ZKList::getSortedIndicesOfObjects(ZKList* objects) const {
    std::vector<int32_t> indices;
    for (ZKObject* object : *objects) {
        int32_t oldIndex = getIndexOfObject(object);
        ZKAssert(oldIndex != -1);
        indices.push_back(oldIndex);
    }
    // The sorting lets moveObjectsToIndex use binary searches, and it drops the order in which the
    // objects were passed.
    std::sort(indices.begin(), indices.end());
    return indices;
}

void ZKList::moveObjectsToIndex(ZKList* objects, int32_t index) {
    if (!objects || objects->getCount() == 0)
        return;
    const std::vector<int32_t> oldIndices = getSortedIndicesOfObjects(objects);
    std::vector<ZKObject*> moved;
    std::vector<ZKObject*> others;
    for (int32_t position = 0; position < getCount(); ++position) {
        bool isMoved = std::binary_search(oldIndices.begin(), oldIndices.end(), position);
        (isMoved ? moved : others).push_back(_objects[static_cast<size_t>(position)]);
    }
    // The first of them goes where it would go alone. The rest leave their places, which shifts what stood behind.
    auto leavingBefore = std::upper_bound(oldIndices.begin() + 1, oldIndices.end(), index) - (oldIndices.begin() + 1);
    // Moving B and D of A B C D E to index 3 gives the old places 1 and 3. Of those after the
    // first, one is not beyond 3, so start is 3 - 1 = 2 among the others A C E, and the result is
    // A C B D E.
    auto start = std::clamp<std::ptrdiff_t>(index - leavingBefore, 0, std::ssize(others));
    others.insert(others.begin() + start, moved.begin(), moved.end());
    _hashIndex.reset();
    _objects.swap(others);
}

void ZKList::moveAllObjectsToFrontOfList(ZKList* targetList, bool inReverseOrder) {
    if (inReverseOrder)
        ZKNotImplemented();
    // The references change hands without a retain or release, so both lists must agree on whether
    // they own them.
    ZKAssert(_retainingDisabled == targetList->_retainingDisabled);
    // A vector cannot insert a range of itself, and the clear at the end would empty the list.
    if (targetList == this)
        return;
    // All objects are checked before either list changes, so an exception here leaves both as they
    // were.
    if (targetList->_elementClass != _elementClass)
        for (ZKObject* object : _objects)
            targetList->checkElement(object);
    // The references move over as they are.
    _hashIndex.reset();
    targetList->_hashIndex.reset();
    targetList->_objects.insert(targetList->_objects.begin(), _objects.begin(), _objects.end());
    _objects.clear();
}
