/*
 * Checks that a dictionary keeps its entries in order of insertion and finds them by equal keys,
 * whether or not it uses a hash index. The parameterized tests run once in each mode through
 * createDictionary, and contentOf turns the entries into text so that order and content are
 * compared together. The plain tests cover construction, identical keys, ownership, nil objects,
 * merging and equality. Fresh strings from text stand in for keys that are equal but not the same
 * object.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

#include <random>

namespace {

ZKString* text(const std::string& characters) { return ZKString::createWithCString(characters.c_str()); }

// Walks the keys in the dictionary's own order and looks each object up again, so a broken lookup
// shows as well as a wrong order. Each entry ends with a space, the last one too. An entry with a
// nil object must not be passed, because the result of the lookup is used at once.
std::string contentOf(ZKDictionary* dictionary) {
    std::string content;
    for (ZKObject* key : *dictionary->getKeys())
        content += std::string(key->getObjectDescription()->getCString()) + "=" +
                   dictionary->getObjectForKey(key)->getObjectDescription()->getCString() + " ";
    return content;
}

// A key that shares its hash with every other one.
class SameHashKey : public ZKObject {
    ZK_OBJECT(SameHashKey, ZKObject)
public:
    // The cast gives null for an object of another class, which makes it unequal instead of
    // reading a foreign _name.
    bool isEqual(ZKObject* object) override {
        SameHashKey* key = ZKCast<SameHashKey>(object);
        return key && key->_name == _name;
    }
    // With one hash for all keys, only isEqual can tell them apart. The value lies 16 below 2^32,
    // so adding 16 or more to it wraps around to a small number.
    uint32_t getHash() override { return 0xFFFFFFF0; }

    int32_t _name = 0;
};
[[maybe_unused]] ZK_DESCRIBE(SameHashKey);

// Makes a new key on each call, so a lookup with its result cannot succeed by comparing pointers.
ZKObject* sameHashKey(int32_t name) {
    SameHashKey* key = ZKNew<SameHashKey>().autorelease();
    key->_name = name;
    return key;
}

// The same behaviour with and without the index.
class ZKDictionaryEntries : public testing::TestWithParam<bool> {
protected:
    // Sets the mode while the dictionary is still empty, so the whole life of its entries is spent
    // in that mode. GetParam is valid only while a parameterized test runs.
    static ZKDictionary* createDictionary() {
        ZKDictionary* dictionary = ZKNew<ZKDictionary>().autorelease();
        dictionary->setUsesHashIndex(GetParam());
        return dictionary;
    }
};

INSTANTIATE_TEST_SUITE_P(HashIndex, ZKDictionaryEntries, testing::Bool());

TEST_P(ZKDictionaryEntries, KeepPlaceAndKeyWhenTheirObjectChanges) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = createDictionary();
    ZKString* key = text("b");
    dictionary->setObjectForKey("one"_zk, "a"_zk);
    dictionary->setObjectForKey("two"_zk, key);
    dictionary->setObjectForKey("three"_zk, "c"_zk);
    // This key equals the one at place 1 but is another object. Only the stored object may change:
    // the entry stays between a and c and keeps the first key.
    dictionary->setObjectForKey("four"_zk, text("b"));
    EXPECT_EQ(contentOf(dictionary), "a=one b=four c=three ");
    EXPECT_EQ(dictionary->getKeys()->getObjectAtIndex(1), key);
    EXPECT_FALSE(dictionary->getObjectForKey("d"_zk));
    EXPECT_TRUE(dictionary->containsKey(text("c")));
    // Built from UTF-16 characters, this string must still match the "c" made from a literal, and
    // with an index that includes finding it by its hash.
    EXPECT_TRUE(dictionary->containsKey(ZKString::createWithCharacters(u"c", 1)));
    EXPECT_FALSE(dictionary->containsKey(nullptr));
}

TEST_P(ZKDictionaryEntries, AreRemovedByKeyAndByObject) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = createDictionary();
    for (const char* key : {"a", "b", "c", "d", "e"})
        dictionary->setObjectForKey(*key == 'b' ? "odd"_zk : "even"_zk, text(key));
    dictionary->removeObjectForKey(text("c"));
    // Removing a key that is not there leaves the entries alone.
    dictionary->removeObjectForKey(text("x"));
    EXPECT_EQ(contentOf(dictionary), "a=even b=odd d=even e=even ");
    EXPECT_EQ(dictionary->getKeysForObject(text("even"))->getCount(), 3);
    // Goes by equality and takes out every entry with such an object: a, d and e leave, b stays.
    dictionary->removeObject(text("even"));
    EXPECT_EQ(contentOf(dictionary), "b=odd ");
    dictionary->removeAllObjects();
    // A clearing that emptied the entries but not the index could still find b here, or misplace
    // the one added next.
    EXPECT_FALSE(dictionary->containsKey("b"_zk));
    dictionary->setObjectForKey("again"_zk, "b"_zk);
    EXPECT_EQ(contentOf(dictionary), "b=again ");
}

TEST_P(ZKDictionaryEntries, AreFoundAmongKeysOfOneHash) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = createDictionary();
    for (int32_t name = 0; name < 20; ++name)
        dictionary->setObjectForKey(ZKNumber::createWithInt(name), sameHashKey(name));
    // Takes a key out of the middle of the colliding ones. The keys 8 to 19, added after it, must
    // still be reached past the gap.
    dictionary->removeObjectForKey(sameHashKey(7));
    for (int32_t name = 0; name < 20; ++name) {
        ZKNumber* object = dictionary->getObjectForKey<ZKNumber>(sameHashKey(name));
        EXPECT_EQ(object ? object->getIntValue() : 7, name);
    }
}

TEST_P(ZKDictionaryEntries, AreFoundByKeysOfAnotherTypeOfNumber) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = createDictionary();
    dictionary->setObjectForKey("yes"_zk, ZKNumber::createWithInt(5));
    // As an integer true would be 1, yet it must find the key 5. What equality accepts has to be
    // found with the index on as well, whatever the hashes of the two numbers are.
    EXPECT_TRUE(dictionary->getObjectForKey(ZKNumber::createWithBool(true)));
    EXPECT_TRUE(dictionary->getObjectForKey(ZKNumber::createWithDouble(5)));
}

TEST_P(ZKDictionaryEntries, MatchAnotherImplementationAfterManyChanges) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = createDictionary();
    // The fixed seed makes mt19937 yield the same sequence in each run, so a failure can be
    // repeated.
    std::mt19937 random(1);
    // A plain vector serves as the model because it shows the order too: a changed key keeps its
    // place, while a key that was removed and set again goes to the end.
    std::vector<std::pair<std::string, int32_t>> expected;
    for (int32_t turn = 0; turn < 4000; ++turn) {
        // Lets the strings and numbers of a turn go with that turn; those the dictionary needs
        // live on through its own references.
        ZKPoolScope turnPool;
        std::string key = std::to_string(random() % 150);
        auto entry = std::find_if(expected.begin(), expected.end(), [&](auto& other) { return other.first == key; });
        if (random() % 3 == 0) {
            dictionary->removeObjectForKey(text(key));
            if (entry != expected.end())
                expected.erase(entry);
        } else {
            dictionary->setObjectForKey(ZKNumber::createWithInt(turn), text(key));
            if (entry == expected.end())
                expected.emplace_back(key, turn);
            else
                entry->second = turn;
        }
    }
    // Must hold before the loop, which uses the dictionary's count to index the vector.
    ASSERT_EQ(dictionary->getCount(), static_cast<int32_t>(expected.size()));
    for (int32_t index = 0; index < dictionary->getCount(); ++index) {
        const auto& [key, value] = expected[static_cast<size_t>(index)];
        EXPECT_EQ(dictionary->getKeys()->getObjectAtIndex<ZKString>(index)->getCString(), key);
        EXPECT_EQ(dictionary->getObjectForKey<ZKNumber>(text(key))->getIntValue(), value);
    }
}

TEST(ZKDictionary, IsMadeOfObjectsAndKeys) {
    ZKPoolScope pool;
    // Arguments come in pairs, the object before its key, and nullptr ends them.
    EXPECT_EQ(contentOf(ZKDictionary::createWithObjectsAndKeys("one"_zk, "a"_zk, "two"_zk, "b"_zk, nullptr)),
              "a=one b=two ");
    EXPECT_EQ(contentOf(ZKDictionary::createWithObjectsAndKeys(nullptr)), "");
    testing::internal::CaptureStdout();
    // The object "two" has no key, so it is dropped with a message while the complete pair before
    // it is kept.
    EXPECT_EQ(contentOf(ZKDictionary::createWithObjectsAndKeys("one"_zk, "a"_zk, "two"_zk, nullptr)), "a=one ");
    EXPECT_NE(testing::internal::GetCapturedStdout().find("Inconsistent number of objects and keys."),
              std::string::npos);
}

TEST(ZKDictionary, FindsKeysByIdentity) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = ZKNew<ZKDictionary>().autorelease();
    ZKString* first = text("key");
    ZKString* second = text("key");
    dictionary->setObjectForIdenticalKey("one"_zk, first);
    dictionary->setObjectForIdenticalKey("two"_zk, second);
    EXPECT_EQ(dictionary->getCount(), 2);
    // Compares pointers, so it relies on the same literal giving the same string object each time.
    EXPECT_EQ(dictionary->getObjectForIdenticalKey(second), "two"_zk);
    EXPECT_FALSE(dictionary->containsIdenticalKey(text("key")));
}

TEST(ZKDictionary, LetsTheOldObjectGoAfterTheNewOneCame) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = ZKNew<ZKDictionary>().autorelease();
    // The new object belongs to the old one alone.
    ZKRef<ZKList> owner = ZKNew<ZKList>();
    owner->addObject(ZKNew<ZKObject>());
    ZKObject* owned = owner->getFirstObject();
    dictionary->setObjectForKey(owner, "a"_zk);
    // Now the dictionary alone holds the list, and the list alone holds the object.
    owner = nullptr;
    // Replacing the list frees it, and the list then releases the object. Were the old list
    // released before the new object is retained, the object would be destroyed before it is
    // stored.
    dictionary->setObjectForKey(owned, "a"_zk);
    // The one reference left is the dictionary's.
    EXPECT_EQ(owned->getRetainCount(), 1);
}

TEST(ZKDictionary, TakesMissingObjectsOnlyWhenAllowed) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = ZKNew<ZKDictionary>().autorelease();
    testing::internal::CaptureStdout();
    dictionary->setObjectForKey(nullptr, "a"_zk);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("Attempt to insert 0 as an object into a dictionary"),
              std::string::npos);
    // The refused call returns after its message and leaves no entry behind, not even the key.
    EXPECT_EQ(dictionary->getCount(), 0);
    dictionary->setAllowsNilObjects(true);
    dictionary->setObjectForKey(nullptr, "a"_zk);
    EXPECT_EQ(dictionary->getCount(), 1);
    EXPECT_STREQ(dictionary->getObjectDescription()->getCString(), "{\n\ta = nil;\n}");
}

TEST(ZKDictionary, MergesInnerDictionaries) {
    ZKPoolScope pool;
    // Returns a dictionary whose "fonts" entry is itself a dictionary, with the use as the key and
    // the font as the object.
    auto fonts = [](ZKString* font, ZKString* use) {
        return ZKDictionary::createWithObjectsAndKeys(ZKDictionary::createWithObjectsAndKeys(font, use), "fonts"_zk);
    };
    ZKDictionary* merged = fonts("Tahoma"_zk, "system"_zk);
    // Both sides have a dictionary under "fonts", so the merge goes into it and keeps system
    // beside user.
    merged->mergeEntriesFromDictionary(fonts("Arial"_zk, "user"_zk));
    EXPECT_STREQ(merged->getObjectDescription()->getCString(),
                 "{\n\tfonts = \t{\n\t\tsystem = Tahoma;\n\t\tuser = Arial;\n\t};\n}");
    // Adding, unlike merging, replaces the whole inner dictionary, which leaves user as its one
    // entry.
    merged->addEntriesFromDictionary(fonts("Arial"_zk, "user"_zk));
    EXPECT_EQ(merged->getObjectForKey<ZKDictionary>("fonts"_zk)->getCount(), 1);
}

TEST(ZKDictionary, IsEqualWhateverTheOrder) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = ZKDictionary::createWithObjectsAndKeys("1"_zk, "a"_zk, "2"_zk, "b"_zk);
    // The pairs are swapped, and one is made of new strings, so neither order nor identity may
    // matter.
    EXPECT_TRUE(dictionary->isEqual(ZKDictionary::createWithObjectsAndKeys(text("2"), text("b"), "1"_zk, "a"_zk)));
    EXPECT_TRUE(dictionary->isEqual(ZKDictionary::createWithDictionary(dictionary)));
    EXPECT_FALSE(dictionary->isEqual(ZKDictionary::createWithObjectsAndKeys("1"_zk, "a"_zk, "2"_zk, "c"_zk)));
    // Every entry of the smaller dictionary is also in the larger one, so the counts have to be
    // compared too.
    EXPECT_FALSE(dictionary->isEqual(ZKDictionary::createWithObjectsAndKeys("1"_zk, "a"_zk)));
}

} // namespace
