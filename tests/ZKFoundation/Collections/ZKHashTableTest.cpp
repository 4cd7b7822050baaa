/*
 * Tests the plain hash table with its functions for hashing, comparing and freeing, then the
 * object table built for ZKObjects. The first is filled far beyond its starting size with
 * colliding entries, looked up and destroyed; the second is checked for its two ways of matching
 * and for the references it holds.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

#include <numeric>

namespace {

TEST(ZKHashTable, FindsEveryEntryWhileItGrows) {
    // Static because a lambda without captures, which converts to a plain function pointer, can
    // still reach it. It is reset since its value would last into a repeated run.
    static int32_t freed;
    freed = 0;
    // The tables store pointers into this vector, so it must neither grow nor go away before they
    // are destroyed.
    std::vector<int32_t> numbers(5000);
    std::iota(numbers.begin(), numbers.end(), 0);

    // Small tables fill up, and all numbers with the same hundreds collide.
    for (uint32_t size : {0U, 1U, 8U, 1021U}) {
        ZKHashTableRecord* table = ZKHashTableCreate(size);
        ZKHashTableSetHashFunction(
            table, [](const void* entry) { return static_cast<uint32_t>(*static_cast<const int32_t*>(entry) / 100); });
        ZKHashTableSetEqualFunction(table, [](const void* entry, const void* key) {
            return *static_cast<const int32_t*>(entry) == *static_cast<const int32_t*>(key);
        });
        ZKHashTableSetFreeFunction(table, [](void*) { ++freed; });
        // Needs the reference: the address of a copy would not be an element of the vector. The
        // lookups below do use a copy, so they can match by value only.
        for (int32_t& number : numbers)
            ZKHashTableInsert(table, &number);
        for (int32_t number : numbers)
            ASSERT_EQ(ZKHashTableLookup(table, &number), &numbers[static_cast<size_t>(number)]);
        // Its hash is 50, while the stored numbers reach 4999 and thus hash 49 at most.
        const int32_t absent = 5000;
        EXPECT_FALSE(ZKHashTableLookup(table, &absent));
        EXPECT_EQ(ZKHashTableGetCount(table), 5000U);
        ZKHashTableDestroy(table);
    }
    // Four tables each free their 5000 entries once.
    EXPECT_EQ(freed, 20000);
}

TEST(ZKObjectHashTable, FindsObjectsByEqualityOrIdentity) {
    ZKPoolScope pool;
    ZKRef<ZKString> name = ZKString::createWithCString("name");
    ZKString* sameName = ZKString::createWithCString("name");
    // The nullptr ends the arguments, so "other" is not added.
    ZKObjectHashTable* byEquality = ZKObjectHashTable::createWithObjects(name, nullptr, "other"_zk);
    EXPECT_TRUE(byEquality->containsObject(sameName));
    EXPECT_FALSE(byEquality->containsObject("other"_zk));
    ZKObjectHashTable* byIdentity = ZKNew<ZKObjectHashTable>().autorelease()->initWithSizeAndIdentity(8, true);
    byIdentity->addObject(name);
    EXPECT_TRUE(byIdentity->containsObject(name));
    EXPECT_FALSE(byIdentity->containsObject(sameName));
}

TEST(ZKObjectHashTable, RetainsAnObjectAsOftenAsItWasAdded) {
    ZKPoolScope pool;
    ZKRef<ZKObject> object = ZKNew<ZKObject>();
    for (bool retains : {true, false}) {
        ZKRef<ZKObjectHashTable> table = ZKNew<ZKObjectHashTable>();
        table->initWithSizeAndIdentity(8, true);
        if (!retains)
            table->setDoesNotRetainObjects();
        table->addObject(object);
        table->addObject(object);
        // Two additions on top of the test's own reference make 3, even for the same object.
        // Destroying the table must give both back.
        EXPECT_EQ(object->getRetainCount(), retains ? 3 : 1);
        table = nullptr;
        EXPECT_EQ(object->getRetainCount(), 1);
    }
}

} // namespace
