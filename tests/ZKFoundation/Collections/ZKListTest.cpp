/*
 * Covers the list of objects: the references it holds, searching, changing during a walk, sorting,
 * moving, filtering and describing. Most content is written as a string of letters, which listOf
 * turns into a list and lettersOf turns back, so that expected orders can be read directly. The
 * last part deals with wrong indexes and objects, which end the process unless
 * ZKContinueAfterFatalErrors was called. Those cases run in child processes, as their outcome or
 * setting would disturb the other tests.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

#include <ranges>

namespace {

// A list of one-letter strings.
ZKList* listOf(std::string_view letters) {
    ZKList* list = ZKNew<ZKList>().autorelease();
    // Takes each letter with a length of 1, as no terminating zero follows a letter within the
    // view.
    for (const char& letter : letters)
        list->addObject(ZKString::createWithCStringAndLength(&letter, 1));
    return list;
}

// ZKEach passes over objects that are not strings, so these do not show in the result, and a null
// list gives an empty string.
std::string lettersOf(ZKList* list) {
    std::string letters;
    for (ZKString* string : ZKEach<ZKString>(list))
        letters += string->getCString();
    return letters;
}

TEST(ZKList, HoldsItsObjects) {
    ZKPoolScope pool;
    ZKRef<ZKString> text = ZKNew<ZKString>();
    {
        ZKRef<ZKList> list = ZKNew<ZKList>();
        list->addObject(text);
        list->insertObjectAtIndex(text, 0);
        // One reference is the test's own and one belongs to each of the two places in the list.
        EXPECT_EQ(text->getRetainCount(), 3);
        // Replacing an object by itself must leave the count as it was.
        list->setObjectAtIndex(text, 1);
        EXPECT_EQ(text->getRetainCount(), 3);
        list->removeObjectAtIndex(0);
        EXPECT_EQ(text->getRetainCount(), 2);
        // newWithObjects hands over a reference that adopt takes without retaining again;
        // otherwise the list would never be freed and the final count of 1 not be reached. The
        // nullptr ends the arguments, so two objects are added and the count goes from 2 to 4.
        ZKRef<ZKList> copy = ZKRef<ZKList>::adopt(ZKList::newWithObjects(text, text, nullptr, text));
        EXPECT_EQ(copy->getCount(), 2);
        EXPECT_EQ(text->getRetainCount(), 4);
    }
    EXPECT_EQ(text->getRetainCount(), 1);

    ZKRef<ZKList> visitors = ZKNew<ZKList>();
    visitors->setDoesNotRetainObjects();
    visitors->addObject(text);
    EXPECT_EQ(text->getRetainCount(), 1);
    // A list that did not retain the object must not release it on removal either, or the test's
    // own reference would be lost.
    visitors->removeObject(text);
    EXPECT_EQ(text->getRetainCount(), 1);
}

TEST(ZKList, FindsByIdentityAndByEquality) {
    ZKPoolScope pool;
    ZKList* list = listOf("abca");
    ZKString* anotherC = ZKString::createWithCString("c");
    EXPECT_EQ(list->getIndexOfObject(anotherC), 2);
    EXPECT_EQ(list->getIndexOfObjectIdenticalTo(anotherC), -1);
    // The object itself wins over an equal one before it.
    EXPECT_EQ(list->getIndexOfObject(list->getLastObject()), 3);
    EXPECT_EQ(list->getIndexOfObject(nullptr), -1);

    list->setAllowsNil(true);
    list->addObject(nullptr);
    EXPECT_EQ(list->getCount(), 5);
    // The null now stands at index 4, but a search for null still reports -1.
    EXPECT_EQ(list->getIndexOfObjectIdenticalTo(nullptr), -1);
}

TEST(ZKList, StaysRightWhenItChangesUnderItsHashIndex) {
    ZKPoolScope pool;
    ZKList* list = listOf("abcdef");
    ZKObject* last = list->getLastObject();
    list->setUsesHashIndex(true);
    EXPECT_EQ(list->getIndexOfObjectIdenticalTo(last), 5);
    list->removeObjectAtIndex(0);
    EXPECT_EQ(list->getIndexOfObjectIdenticalTo(last), 4);
    // Asks for the index again so that the reversal also starts with it on, whatever the removal
    // did to it.
    list->setUsesHashIndex(true);
    list->reverse();
    EXPECT_EQ(list->getIndexOfObjectIdenticalTo(last), 0);
}

TEST(ZKList, MayChangeWhileItIsWalked) {
    ZKPoolScope pool;
    ZKList* list = listOf("abcdef");
    std::string seen;
    for (ZKString* string : ZKEach<ZKString>(list)) {
        seen += string->getCString();
        // Empties the list in the middle of the walk. The loop must end here, without touching the
        // places that were there when it began.
        if (seen == "ab")
            list->removeAllObjects();
    }
    EXPECT_EQ(seen, "ab");

    ZKList* mixed = ZKList::createWithObjects("a"_zk, ZKNumber::createWithInt(1), "b"_zk);
    EXPECT_EQ(lettersOf(mixed), "ab");
    EXPECT_EQ(lettersOf(nullptr), "");
    // The typed access gives null for an object of another class, here the number.
    EXPECT_EQ(mixed->getObjectAtIndex<ZKString>(1), nullptr);

    ZKEnumerator* enumerator = mixed->getObjectEnumerator();
    // The enumerator must still deliver the three objects that were there when it was made, and
    // then null.
    mixed->removeAllObjects();
    EXPECT_STREQ(enumerator->getNextObject()->getObjectDescription()->getCString(), "a");
    EXPECT_STREQ(enumerator->getNextObject()->getObjectDescription()->getCString(), "1");
    EXPECT_TRUE(enumerator->getNextObject());
    EXPECT_FALSE(enumerator->getNextObject());
}

TEST(ZKList, KeepsTheOrderOfEqualObjects) {
    ZKPoolScope pool;
    // Numbers that are the same as integers tell by their fraction where they stood.
    ZKList* list = ZKNew<ZKList>().autorelease();
    for (double value : {3.0, 1.1, 2.0, 1.2, 3.5, 1.3, 0.0})
        list->addObject(ZKNumber::createWithDouble(value));
    // Compares whole parts only, so 1.1, 1.2 and 1.3 count as equal. The factor comes in through
    // the context pointer: for 3.5 and 2.0 it makes (3 - 2) * -1 = -1, which puts 3.5 first.
    auto compareAsInt = [](ZKObject* a, ZKObject* b, void* factor) {
        return (ZKIntFromObject(a) - ZKIntFromObject(b)) * *static_cast<int32_t*>(factor);
    };
    int32_t descending = -1;
    ZKList* sorted = list->getSortedListUsingFunction(compareAsInt, &descending);
    std::vector<double> values;
    for (ZKNumber* number : ZKEach<ZKNumber>(sorted))
        values.push_back(number->getDoubleValue());
    // The values with the whole parts 3 and 1 stand in the order in which they were added.
    EXPECT_EQ(values, (std::vector<double>{3.0, 3.5, 2.0, 1.1, 1.2, 1.3, 0.0}));
    EXPECT_EQ(list->getFirstObject<ZKNumber>()->getDoubleValue(), 3.0);
}

TEST(ZKList, SurvivesAComparisonThatRaises) {
    ZKPoolScope pool;
    ZKList* list = listOf("dcba");
    list->addObject(ZKNumber::createWithInt(1));
    // The comparison raises as soon as it meets the number, so the sort is left before it has
    // finished. The list must then be as it was, with no object lost or doubled.
    EXPECT_THROW(list->sortUsingFunction([](ZKObject* a, ZKObject* b, void*) {
        if (ZKCast<ZKNumber>(a) || ZKCast<ZKNumber>(b))
            ZKRaiseExceptionWithName("ZKInvalidTypeException");
        return a->compare(b);
    }),
                 ZKException*);
    EXPECT_EQ(lettersOf(list), "dcba");
    // lettersOf leaves the number out, so the count shows that it is still there.
    EXPECT_EQ(list->getCount(), 5);
}

TEST(ZKList, MovesObjects) {
    ZKPoolScope pool;
    const struct {
        const char* moved;
        int32_t index;
        const char* result;
    } cases[] = {
        {"bd", 0, "bdacefgh"}, {"bd", 2, "acbdefgh"},  {"bd", 8, "acefghbd"},  {"db", 3, "acbdefgh"},
        {"cd", 3, "abcdefgh"}, {"agh", 2, "bcaghdef"}, {"b", 4, "acdebfgh"},   {"h", 0, "habcdefg"},
        {"c", 99, "abdefghc"}, {"", 5, "abcdefgh"},    {"bd", -3, "bdacefgh"},
    };
    for (const auto& [moved, index, result] : cases) {
        ZKList* list = listOf("abcdefgh");
        list->moveObjectsToIndex(listOf(moved), index);
        EXPECT_EQ(lettersOf(list), result) << moved << " to " << index;
    }
    ZKList* list = listOf("abc");
    list->moveObjectToFront("c"_zk);
    list->moveObjectToEnd("a"_zk);
    // An object that is not in the list is ignored here, whereas moveObjectToIndex raises an
    // exception for it below.
    list->moveObjectToEnd("x"_zk);
    EXPECT_EQ(lettersOf(list), "cba");
    ZKList* target = listOf("xy");
    list->moveAllObjectsToFrontOfList(target);
    EXPECT_EQ(lettersOf(target), "cbaxy");
    EXPECT_EQ(list->getCount(), 0);
    EXPECT_THROW(target->moveObjectToIndex("q"_zk, 0), ZKException*);
}

TEST(ZKList, TakesObjectsFromOtherLists) {
    ZKPoolScope pool;
    ZKList* list = listOf("ab");
    // Adding a list to itself must take the two objects it had at the start and not follow its own
    // growth.
    list->addObjectsFromList(list);
    EXPECT_EQ(lettersOf(list), "abab");
    // The first c is missing and gets added; the second then finds it and is left out.
    list->addObjectsIfAbsentFromList(listOf("bcc"));
    EXPECT_EQ(lettersOf(list), "ababc");

    // The other list holds the same objects without owning them.
    ZKRef<ZKList> order = ZKNew<ZKList>();
    order->setDoesNotRetainObjects();
    ZKRef<ZKList> owner = ZKNew<ZKList>();
    owner->addObject(ZKNew<ZKObject>());
    owner->addObject(ZKNew<ZKObject>());
    order->addObjectsFromList(owner);
    order->reverse();
    // The owner holds the only references. If it released its objects before retaining those of
    // the other list, they would be destroyed, since these are the same objects.
    owner->setObjectsInOrderOfList(order);
    EXPECT_EQ(owner->getFirstObject(), order->getFirstObject());
    EXPECT_EQ(owner->getFirstObject()->getRetainCount(), 1);
}

TEST(ZKList, ChoosesWithAFilter) {
    ZKPoolScope pool;
    struct Vowels : ZKObjectFilter {
        bool acceptsAll() override { return all; }
        bool accepts(ZKObject* object) override { return "aeiou"_zk->containsString(ZKCast<ZKString>(object)); }
        bool all = false;
    } vowels;
    ZKList* list = listOf("abcde");
    EXPECT_EQ(lettersOf(list->getFilteredList(&vowels)), "ae");
    // A filter that accepts all gives back the list itself and not a copy, and so does a missing
    // filter.
    vowels.all = true;
    EXPECT_EQ(list->getFilteredList(&vowels), list);
    EXPECT_EQ(list->getFilteredList(nullptr), list);
}

TEST(ZKList, IsEqualToAListOfEqualObjects) {
    ZKPoolScope pool;
    EXPECT_TRUE(listOf("abc")->isEqual(listOf("abc")));
    EXPECT_FALSE(listOf("abc")->isEqual(listOf("abd")));
    EXPECT_FALSE(listOf("abc")->isEqual(listOf("abcd")));
    EXPECT_FALSE(listOf("abc")->isEqual("abc"_zk));
    EXPECT_FALSE(listOf("abc")->isEqual(nullptr));
}

TEST(ZKList, DescribesItsObjects) {
    ZKPoolScope pool;
    EXPECT_STREQ(listOf("")->getObjectDescription()->getCString(), "()");
    // Up to four objects fit on one line; from five on each gets a line of its own.
    EXPECT_STREQ(listOf("abcd")->getObjectDescription()->getCString(), "(a, b, c, d)");
    EXPECT_STREQ(listOf("abcde")->getObjectDescription()->getCString(), "(a,\r\n  b,\r\n  c,\r\n  d,\r\n  e)");
}

TEST(ZKListDeathTest, EndsTheProcessForAWrongIndexOrObject) {
    ZKPoolScope pool;
    // EXPECT_DEATH matches its pattern against what the child process writes to stderr, so the
    // hook sends the message there.
    ZKSetErrorHook([](const char* message) { std::fputs(message, stderr); });
    ZKList* list = listOf("ab");
    EXPECT_DEATH(list->getObjectAtIndex(2), "ZKList::getObjectAtIndex\\(\\): Index 2 out of range of \\(a, b\\)\\.");
    EXPECT_DEATH(list->addObject(nullptr), "ZKList::addObject\\(\\): Cannot add nil object to \\(a, b\\)\\.");
    EXPECT_DEATH(list->removeObject("c"_zk), "ZKList::removeObject\\(\\): Object c not in list \\(a, b\\)\\.");
    // The hook belongs to the whole process and would otherwise stay set for later tests.
    ZKSetErrorHook(nullptr);
}

// In a host fatal errors return.
void misuseListInHost() {
    ZKContinueAfterFatalErrors();
    ZKPoolScope pool;
    ZKList* list = listOf("ab");
    EXPECT_FALSE(list->getObjectAtIndex(-1));
    EXPECT_FALSE(list->getObjectAtIndex(2));
    list->insertObjectAtIndex("x"_zk, 3);
    list->insertObjectAtIndex("x"_zk, -1);
    list->insertObjectAtIndex(nullptr, 0);
    list->setObjectAtIndex("x"_zk, 2);
    list->removeObjectAtIndex(2);
    list->addObject(nullptr);
    list->addObjectIfAbsent(nullptr);
    list->removeObject("x"_zk);
    list->removeObject(nullptr);
    list->removeObjectIdenticalTo(ZKString::createWithCString("a"));
    EXPECT_EQ(lettersOf(list), "ab");
}

TEST(ZKListDeathTest, StaysAsItWasWhereFatalErrorsReturn) {
    // Runs in a child process, so the switch to returning errors does not reach the other tests.
    // Failed expectations there are passed on through the exit code: 0 if none failed, 1
    // otherwise.
    EXPECT_EXIT(
        {
            misuseListInHost();
            std::_Exit(HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

TEST(ZKList, RemovesWhatMayBeMissing) {
    ZKPoolScope pool;
    ZKList* list = listOf("aba");
    EXPECT_TRUE(list->removeObjectIfPresent("a"_zk));
    EXPECT_FALSE(list->removeObjectIfPresent("x"_zk));
    EXPECT_FALSE(list->removeObjectIfPresent(nullptr));
    // Only the first a was removed; taking the last one would have left "ab".
    EXPECT_EQ(lettersOf(list), "ba");
}

} // namespace
