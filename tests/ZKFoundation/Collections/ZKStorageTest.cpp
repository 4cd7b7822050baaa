/*
 * Exercises a storage in its two modes: holding copies of elements of a fixed size, or holding
 * bare pointers to elements that live elsewhere. One helper fills a storage by value and another
 * reads it back as a vector of numbers, so most expectations compare whole contents. The remaining
 * tests cover sorting with a context and indices out of range.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

template <class Element>
ZKStorage* storageOf(std::initializer_list<Element> elements) {
    ZKStorage* storage = ZKNew<ZKStorage>().autorelease();
    // Size and mode are set before the first element goes in; a storage that already holds some
    // refuses to change its mode.
    storage->setElementSize(sizeof(Element));
    storage->setRefersToElements(false);
    for (const Element& element : elements)
        storage->addElement(&element);
    return storage;
}

std::vector<int32_t> numbersOf(ZKStorage* storage) {
    std::vector<int32_t> numbers;
    for (int32_t index = 0; index < storage->getCount(); ++index)
        numbers.push_back(*storage->getElementAtIndex<int32_t>(index));
    return numbers;
}

using Numbers = std::vector<int32_t>;

TEST(ZKStorage, HoldsElementsByValue) {
    ZKPoolScope pool;
    ZKStorage* rects = storageOf<ZKRect>({{1, 2, 3, 4}, {5, 6, 7, 8}});
    const ZKRect equal{5, 6, 7, 8};
    EXPECT_EQ(rects->getIndexOfElement(&equal), 1);
    EXPECT_EQ(*rects->getLastElement<ZKRect>(), equal);

    ZKStorage* numbers = storageOf<int32_t>({10, 20, 30});
    const int32_t number = 15;
    // The list goes from 10 20 30 to 10 15 20 30, then loses 10 and then 15. The second removal of
    // 15 finds nothing and changes nothing.
    numbers->insertElementAtIndex(&number, 1);
    numbers->removeElementAtIndex(0);
    numbers->removeElement(&number);
    numbers->removeElement(&number);
    EXPECT_EQ(numbersOf(numbers), (Numbers{20, 30}));
    // A copy of an element of its own, again and again, while the storage grows.
    for (int32_t turn = 0; turn < 20; ++turn)
        numbers->insertElementAtIndex(numbers->getLastElement(), 0);
    EXPECT_EQ(*numbers->getElementAtIndex<int32_t>(0), 30);
    // Growing again must give zeros and not what stood there before the storage shrank.
    numbers->setCount(1);
    numbers->setCount(3);
    EXPECT_EQ(numbersOf(numbers), (Numbers{30, 0, 0}));
}

TEST(ZKStorage, HoldsPointersToElements) {
    ZKPoolScope pool;
    // Two numbers are equal but have different addresses, so the checks can tell identity from
    // equality.
    int32_t numbers[] = {2, 1, 2};
    ZKStorage* storage = ZKNew<ZKStorage>().autorelease();
    for (int32_t& number : numbers)
        storage->addElement(&number);
    EXPECT_EQ(storage->getElementAtIndex(2), &numbers[2]);
    EXPECT_EQ(storage->getIndexOfElement(&numbers[2]), 2);
    const int32_t equal = 1;
    EXPECT_FALSE(storage->containsElement(&equal));
    // Only this element is a block of its own; the other three point into a local array and must
    // not be freed.
    storage->addElement(ZKMalloc(16));
    storage->deleteElementAtIndex(3);
    // The function gets the elements themselves, not the places of their pointers. The two equal
    // numbers keep their order, so &numbers[0] stays before &numbers[2].
    storage->sortUsingFunction([](const void* a, const void* b, void*) { return ZKCompareInt32(a, b); });
    EXPECT_EQ(storage->getElementAtIndex(0), &numbers[1]);
    EXPECT_EQ(storage->getElementAtIndex(1), &numbers[0]);
    EXPECT_EQ(storage->getElementAtIndex(2), &numbers[2]);
    EXPECT_THROW(storage->setRefersToElements(false), ZKException*);
}

TEST(ZKStorage, SortsWithAContext) {
    ZKPoolScope pool;
    ZKStorage* storage = storageOf<int32_t>({5, 1, 4, 2, 3});
    int32_t direction = -1;
    storage->sortUsingFunction([](const void* a, const void* b,
                                  void* context) { return ZKCompareInt32(a, b) * *static_cast<int32_t*>(context); },
                               &direction);
    EXPECT_EQ(numbersOf(storage), (Numbers{5, 4, 3, 2, 1}));
    EXPECT_EQ(numbersOf(ZKStorage::createWithStorage(storage)), numbersOf(storage));
}

TEST(ZKStorage, RefusesIndicesOutsideItsElements) {
    ZKPoolScope pool;
    ZKStorage* storage = storageOf<int32_t>({1});
    const int32_t number = 2;
    EXPECT_THROW(storage->getElementAtIndex(1), ZKException*);
    EXPECT_THROW(storage->getElementAtIndex(-1), ZKException*);
    EXPECT_THROW(storage->removeElementAtIndex(1), ZKException*);
    // With one element, index 1 would still be the end; 2 leaves a gap.
    EXPECT_THROW(storage->insertElementAtIndex(&number, 2), ZKException*);
    EXPECT_THROW(storage->replaceElementAtIndex(&number, 1), ZKException*);
    // The refused calls must have left the content alone.
    EXPECT_EQ(numbersOf(storage), Numbers{1});
}

} // namespace
