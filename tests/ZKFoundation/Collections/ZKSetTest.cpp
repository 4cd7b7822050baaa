/*
 * Checks sets against short words in which a letter stands for a string object. One helper builds
 * a set from a word and another reads it back as text, so an expected value shows both the members
 * and their order. The helpers hand out autoreleased objects, which is why the tests open a pool
 * first.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

ZKSet* setOf(std::string_view letters) {
    ZKList* list = ZKNew<ZKList>().autorelease();
    // A letter has no terminator of its own, so its length of 1 goes along with its address.
    for (const char& letter : letters)
        list->addObject(ZKString::createWithCStringAndLength(&letter, 1));
    return ZKNew<ZKSet>().autorelease()->initWithList(list);
}

std::string lettersOf(ZKSet* set) {
    std::string letters;
    for (ZKString* string : ZKEach<ZKString>(set->getAllObjects()))
        letters += string->getCString();
    return letters;
}

TEST(ZKSet, HoldsNoTwoEqualObjects) {
    ZKPoolScope pool;
    ZKSet* set = setOf("abab");
    EXPECT_EQ(lettersOf(set), "ab");
    set->addObject(ZKString::createWithCString("b"));
    EXPECT_EQ(set->getCount(), 2);
    // Pointers are compared here: asking with an equal but separate string gives the object that
    // the set holds.
    EXPECT_EQ(set->member(ZKString::createWithCString("a")), set->getAllObjects()->getFirstObject());
    EXPECT_FALSE(set->member("x"_zk));
    set->removeObject("a"_zk);
    EXPECT_EQ(lettersOf(set), "b");
    // These are taken as they come.
    EXPECT_EQ(ZKNew<ZKSet>().autorelease()->initWithObjects("a"_zk, "a"_zk, nullptr)->getCount(), 2);
}

TEST(ZKSet, ComparesWithAnotherSet) {
    ZKPoolScope pool;
    const struct {
        const char *first, *second;
        bool areEqual, isSubset, intersect;
    } cases[] = {
        {"ab", "ba", true, true, true},    {"a", "ab", false, true, true}, {"ab", "a", false, false, true},
        {"ab", "cd", false, false, false}, {"", "a", false, true, false},  {"", "", true, true, false},
    };
    // An empty set is a subset of any other and intersects none, not even another empty one.
    for (const auto& expected : cases) {
        ZKSet* first = setOf(expected.first);
        ZKSet* second = setOf(expected.second);
        SCOPED_TRACE(std::string(expected.first) + " and " + expected.second);
        EXPECT_EQ(first->isEqualToSet(second), expected.areEqual);
        EXPECT_EQ(first->isSubsetOfSet(second), expected.isSubset);
        EXPECT_EQ(first->intersectsSet(second), expected.intersect);
    }
}

TEST(ZKSet, CombinesWithAnotherSet) {
    ZKPoolScope pool;
    ZKSet* intersection = setOf("abc");
    intersection->intersectSet(setOf("bd"));
    EXPECT_EQ(lettersOf(intersection), "b");
    ZKSet* difference = setOf("abc");
    difference->minusSet(setOf("bd"));
    EXPECT_EQ(lettersOf(difference), "ac");
    ZKSet* together = setOf("abc");
    together->unionSet(setOf("ebd"));
    // The b is there already; e and d follow in the order of the other set.
    EXPECT_EQ(lettersOf(together), "abced");
    // The set is its own argument here, so it loses members while they are being read.
    together->minusSet(together);
    EXPECT_EQ(together->getCount(), 0);
    together->setSet(difference);
    EXPECT_EQ(lettersOf(together), "ac");
    together->setSet(nullptr);
    EXPECT_EQ(together->getCount(), 0);
}

} // namespace
