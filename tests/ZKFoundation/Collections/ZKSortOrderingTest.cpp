/*
 * Sorts small dictionaries by the values under their keys and compares the outcome as one line of
 * text. The helper for this sorts the same people in two ways, through the compare function and
 * through the call that takes the orderings at once, and expects both to agree. The cases cover
 * direction, missing values, ties and a compare function of the ordering's own.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

ZKDictionary* person(ZKObject* last, ZKObject* first) {
    ZKDictionary* person = ZKNew<ZKDictionary>().autorelease();
    // A null name leaves its key out, which is how the tests get a person without a value.
    if (last)
        person->setObjectForKey(last, "last"_zk);
    if (first)
        person->setObjectForKey(first, "first"_zk);
    return person;
}

// The values under a key after sorting, "-" for none.
std::string sorted(ZKList* people, ZKObject* orderings, ZKString* key) {
    std::string result;
    ZKList* sortedPeople = people->getSortedListUsingFunction(ZKSortOrderingCompare, orderings);
    // ZKSortUsingOrderings changes the list it is given, so it gets a copy and the caller's people
    // keep their order.
    ZKList* sortedAtOnce = ZKList::createWithList(people);
    ZKSortUsingOrderings(sortedAtOnce, orderings);
    EXPECT_TRUE(sortedAtOnce->isEqual(sortedPeople));
    for (ZKDictionary* person : ZKEach<ZKDictionary>(sortedPeople))
        result += ZKString::createWithFormat("%@ ", person->containsKey(key) ? person->getObjectForKey(key) : "-"_zk)
                      ->getCString();
    return result;
}

TEST(ZKSortOrdering, SortsInItsDirection) {
    ZKPoolScope pool;
    ZKList* people = ZKList::createWithObjects(person("b"_zk, nullptr), person("A"_zk, nullptr),
                                               person(nullptr, nullptr), person("c"_zk, nullptr));
    const std::pair<int32_t, const char*> cases[] = {
        {ZKSortCaseInsensitiveAscending, "- A b c "},
        {ZKSortCaseInsensitiveDescending, "- c b A "},
        {ZKSortAscending, "- A b c "},
        {ZKSortDescending, "c b A - "},
    };
    // The person without a name comes last under ZKSortDescending and first under the other three.
    for (const auto& [direction, expected] : cases)
        EXPECT_EQ(sorted(people, ZKSortOrdering::createWithKey("last"_zk, direction), "last"_zk), expected);

    // Only texts have a case.
    ZKList* numbers = ZKList::createWithObjects(person(ZKNumber::createWithInt(2), nullptr),
                                                person(ZKNumber::createWithInt(1), nullptr));
    // The numbers come out ascending although a descending order was asked for.
    EXPECT_EQ(sorted(numbers, ZKSortOrdering::createWithKey("last"_zk, ZKSortCaseInsensitiveDescending), "last"_zk),
              "1 2 ");
}

TEST(ZKSortOrdering, LeavesTiesToTheNextOne) {
    ZKPoolScope pool;
    ZKList* people = ZKList::createWithObjects(person("Bach"_zk, "Carl"_zk), person("Adams"_zk, "John"_zk),
                                               person("Bach"_zk, "Johann"_zk));
    ZKList* orderings = ZKList::createWithObjects(ZKSortOrdering::createWithKey("last"_zk, ZKSortAscending),
                                                  ZKSortOrdering::createWithKey("first"_zk, ZKSortDescending));
    // Adams is settled by the last name. The two Bachs tie there, and the second ordering, which
    // descends, puts Johann before Carl.
    EXPECT_EQ(sorted(people, orderings, "first"_zk), "John Johann Carl ");
    EXPECT_THROW(sorted(people, nullptr, "first"_zk), ZKException*);
}

TEST(ZKSortOrdering, ComparesWithItsOwnFunction) {
    ZKPoolScope pool;
    ZKList* people =
        ZKList::createWithObjects(person("ccc"_zk, nullptr), person("a"_zk, nullptr), person("bb"_zk, nullptr));
    ZKSortOrdering* byLength = ZKSortOrdering::createWithKey("last"_zk, ZKSortDescending);
    byLength->setCompareFunction([](ZKObject* a, ZKObject* b, ZKSortOrdering*) {
        // The function ranks short before long, and the descending direction turns that around.
        // Its results go beyond 1 and -1: "ccc" against "a" gives 10, so the sign has to count and
        // not the value.
        return (ZKCast<ZKString>(a)->getLength() - ZKCast<ZKString>(b)->getLength()) * 5;
    });
    EXPECT_EQ(sorted(people, byLength, "last"_zk), "ccc bb a ");
}

} // namespace
