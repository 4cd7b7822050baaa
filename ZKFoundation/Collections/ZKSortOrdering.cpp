/*
 * Sorts objects by the values found at their key paths. An ordering says which value to take, how
 * to format it, how to compare it and in which direction; with several orderings, the first that
 * tells two objects apart decides. ZKSortOrderingCompare has the form of a list's compare function
 * and fetches the values at each call. ZKSortUsingOrderings fetches them all once, sorts indices
 * by them and then gives the list its new order. Both share compareInDirection, so they rank
 * values alike.
 */
#include "ZKFoundation/Collections/ZKSortOrdering.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKFormatter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <numeric>
#include <vector>

ZK_DESCRIBE(ZKSortOrdering);

ZKSortOrdering* ZKSortOrdering::createWithKey(ZKString* key, int32_t direction) {
    ZKSortOrdering* ordering = ZKNew<ZKSortOrdering>().autorelease();
    ordering->setKey(key);
    ordering->setDirection(direction);
    return ordering;
}

void ZKSortOrdering::setKey(ZKString* key) { _key = key; }

ZKString* ZKSortOrdering::getKey() { return _key; }

void ZKSortOrdering::setDirection(int32_t direction) { _direction = direction; }

int32_t ZKSortOrdering::getDirection() { return _direction; }

void ZKSortOrdering::setFormatter(ZKFormatter* formatter) { _formatter = formatter; }

ZKFormatter* ZKSortOrdering::getFormatter() { return _formatter; }

void ZKSortOrdering::setCompareFunction(CompareFunction function) { _compareFunction = function; }

ZKSortOrdering::CompareFunction ZKSortOrdering::getCompareFunction() { return _compareFunction; }

ZKString* ZKSortOrdering::getObjectDescription() {
    // The direction is the index, so the names must stand in the order of the constants.
    // setDirection takes any number, hence the range check before the lookup.
    static constexpr const char* directionNames[] = {"ascending", "descending", "case insensitive ascending",
                                                     "case insensitive descending"};
    const bool isKnown = _direction >= ZKSortAscending && _direction <= ZKSortCaseInsensitiveDescending;
    return ZKString::createWithFormat("%@ key:%@ direction:%s", Inherited::getObjectDescription(), _key,
                                      isKnown ? directionNames[_direction] : "undefined");
}

namespace {

int32_t compareValues(ZKObject* a, ZKObject* b, ZKSortOrdering* ordering) {
    // Null ranks before any value: null against a value gives 0 - 1 = -1, and two nulls give 0. A
    // compare function is therefore never called with null.
    if (!a || !b)
        return (a != nullptr) - (b != nullptr);
    if (auto compare = ordering->getCompareFunction())
        return compare(a, b, ordering);
    const int32_t direction = ordering->getDirection();
    // compareInDirection reverses only ZKSortDescending, so the case insensitive descending order
    // is made here by swapping the two texts. Values that are not both strings go on to the plain
    // compare below.
    if (direction == ZKSortCaseInsensitiveAscending || direction == ZKSortCaseInsensitiveDescending) {
        ZKString* textA = ZKCast<ZKString>(a);
        ZKString* textB = ZKCast<ZKString>(b);
        if (textA && textB)
            return direction == ZKSortCaseInsensitiveAscending
                       ? textA->compareWithOptions(textB, ZKString::IgnoresCase)
                       : textB->compareWithOptions(textA, ZKString::IgnoresCase);
    }
    return a->compare(b);
}

// With a formatter the objects are ordered by the formatted text, not by the value itself.
ZKObject* getSortedValue(ZKObject* object, ZKSortOrdering* ordering) {
    ZKObject* value = object->getValueForKeyPath(ordering->getKey());
    ZKFormatter* formatter = ordering->getFormatter();
    return formatter ? formatter->getStringForObjectValue(value) : value;
}

int32_t compareInDirection(ZKObject* a, ZKObject* b, ZKSortOrdering* ordering) {
    const int32_t result = compareValues(a, b, ordering);
    // Reduced to -1, 0 or 1 before the sign is turned, since negating the smallest int32_t would
    // overflow. A result of 7 becomes 1, and -1 when descending.
    const int32_t sign = (result > 0) - (result < 0);
    return ordering->getDirection() == ZKSortDescending ? -sign : sign;
}

int32_t compareByOrdering(ZKObject* a, ZKObject* b, ZKSortOrdering* ordering) {
    return compareInDirection(getSortedValue(a, ordering), getSortedValue(b, ordering), ordering);
}

} // namespace

// The context must point to a ZKObject, either one ordering or a list of them. Entries of the list
// that are not orderings are passed over, and 0 means that no ordering told the objects apart.
int32_t ZKSortOrderingCompare(ZKObject* a, ZKObject* b, void* sortOrders) {
    ZKAssert(sortOrders);
    ZKObject* orderings = static_cast<ZKObject*>(sortOrders);
    if (ZKSortOrdering* ordering = ZKCast<ZKSortOrdering>(orderings))
        return compareByOrdering(a, b, ordering);
    for (ZKSortOrdering* ordering : ZKEach<ZKSortOrdering>(ZKCast<ZKList>(orderings)))
        if (int32_t result = compareByOrdering(a, b, ordering))
            return result;
    return 0;
}

void ZKSortUsingOrderings(ZKList* objects, ZKObject* sortOrders) {
    ZKAssert(objects);
    ZKAssert(sortOrders);
    std::vector<ZKRef<ZKSortOrdering>> orderings;
    if (ZKSortOrdering* ordering = ZKCast<ZKSortOrdering>(sortOrders))
        orderings.emplace_back(ordering);
    for (ZKSortOrdering* ordering : ZKEach<ZKSortOrdering>(ZKCast<ZKList>(sortOrders)))
        orderings.emplace_back(ordering);

    // The values lie in one flat row, width of them for each object. With 2 orderings, the value
    // of object 3 for ordering 1 is at 3 * 2 + 1 = 7.
    const size_t width = orderings.size();
    std::vector<ZKRef<ZKObject>> values; // those of the first object, those of the second one, ...
    values.reserve(width * static_cast<size_t>(objects->getCount()));
    for (ZKObject* object : *objects)
        for (ZKSortOrdering* ordering : orderings)
            values.emplace_back(getSortedValue(object, ordering));

    // Indices are sorted instead of objects, because an index also leads to the object's values.
    // An order of 2, 0, 1 means that the third object comes first.
    std::vector<uint32_t> order(static_cast<size_t>(objects->getCount()));
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) {
        for (size_t index = 0; index < width; ++index)
            if (const int32_t result =
                    compareInDirection(values[a * width + index], values[b * width + index], orderings[index]))
                return result < 0;
        // A tie on all orderings answers false, and the stable sort then keeps the former order.
        // Without any ordering the list stays as it is.
        return false;
    });
    // The result is built in a second list, so an exception while values are fetched or compared
    // leaves the objects in their old order.
    const ZKRef<ZKList> sorted = ZKNew<ZKList>();
    sorted->setCapacity(objects->getCount());
    for (const uint32_t index : order)
        sorted->addObject(objects->getObjectAtIndex(static_cast<int32_t>(index)));
    objects->setObjectsInOrderOfList(sorted);
}
