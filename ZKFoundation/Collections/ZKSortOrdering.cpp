#include "ZKFoundation/Collections/ZKSortOrdering.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKFormatter.h"
#include "ZKFoundation/Text/ZKString.h"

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
    static constexpr const char* directionNames[] = {"ascending", "descending", "case insensitive ascending",
                                                     "case insensitive descending"};
    const bool isKnown = _direction >= ZKSortAscending && _direction <= ZKSortCaseInsensitiveDescending;
    return ZKString::createWithFormat("%@ key:%@ direction:%s", Inherited::getObjectDescription(), _key,
                                      isKnown ? directionNames[_direction] : "undefined");
}

namespace {

int32_t compareValues(ZKObject* a, ZKObject* b, ZKSortOrdering* ordering) {
    if (!a || !b)
        return (a != nullptr) - (b != nullptr);
    if (auto compare = ordering->getCompareFunction())
        return compare(a, b, ordering);
    const int32_t direction = ordering->getDirection();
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

int32_t compareByOrdering(ZKObject* a, ZKObject* b, ZKSortOrdering* ordering) {
    ZKObject* valueA = a->getValueForKeyPath(ordering->getKey());
    ZKObject* valueB = b->getValueForKeyPath(ordering->getKey());
    if (ZKFormatter* formatter = ordering->getFormatter()) {
        valueA = formatter->getStringForObjectValue(valueA);
        valueB = formatter->getStringForObjectValue(valueB);
    }
    const int32_t result = compareValues(valueA, valueB, ordering);
    const int32_t sign = (result > 0) - (result < 0);
    return ordering->getDirection() == ZKSortDescending ? -sign : sign;
}

} // namespace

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
