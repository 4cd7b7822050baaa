/*
 * Sorts lists on two threads at once with a comparison that itself sorts another list. The threads
 * share no list, number or Sort of the test's own, so a wrong order would point to state that the
 * sorts share.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace {

struct Sort {
    int32_t direction;
    int32_t depth;
};

// Sorts another list on the way, as a comparison may.
int32_t compareNumbers(ZKObject* a, ZKObject* b, void* context) {
    const Sort& sort = *static_cast<const Sort*>(context);
    if (sort.depth > 0) {
        // The inner sort runs the other way, so a context left over from it would turn the outer
        // order around. Depth 1 gives one inner sort, whose own comparisons have depth 0 and end
        // there.
        Sort inner{-sort.direction, sort.depth - 1};
        ZKPoolScope pool;
        ZKList::createWithObjects(a, b)->sortUsingFunction(compareNumbers, &inner);
    }
    return sort.direction * a->compare(b);
}

void sortRepeatedly(int32_t direction) {
    std::mt19937 random(static_cast<uint32_t>(direction));
    for (int32_t turn = 0; turn < 20; ++turn) {
        ZKPoolScope pool;
        ZKRef<ZKList> list = ZKNew<ZKList>();
        for (int32_t i = 0; i < 200; ++i)
            list->addObject(ZKNumber::createWithInt(static_cast<int32_t>(random() % 1000)));
        Sort sort{direction, 1};
        list->sortUsingFunction(compareNumbers, &sort);
        for (int32_t i = 1; i < list->getCount(); ++i)
            ASSERT_LE(list->getObjectAtIndex(i - 1)->compare(list->getObjectAtIndex(i)) * direction, 0);
    }
}

TEST(ZKListThreads, SortOnTwoThreadsAtOnce) {
    std::thread other(sortRepeatedly, -1);
    sortRepeatedly(1);
    other.join();
}

} // namespace
