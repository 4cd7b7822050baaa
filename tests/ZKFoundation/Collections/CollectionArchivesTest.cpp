/*
 * Archives nested collections, storages, numbers and geometry, reads them back and compares the
 * copies with the originals. Archives written out by hand then fix the byte order, the reading of
 * older versions and the refusal of contents that make no sense. createSample supplies the shared
 * content and decoded turns an archive into a typed object. In the tests of refusal the null that
 * decoded returns is itself the expected result.
 */
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <gtest/gtest.h>

namespace {

// The unarchiver is a temporary that ends with the return statement, so the object has to outlive
// it; callers keep a ZKPoolScope open meanwhile. A root of a class other than T gives null, just
// as a refused archive does.
template <class T>
T* decoded(const std::string& archive) {
    return ZKCast<T>(ZKNew<ZKUnarchiver>()->getRootObjectForData(dataOf(archive)));
}

ZKDictionary* createSample() {
    ZKList* values = ZKList::createWithObjects(ZKNumber::createWithBool(true), ZKNumber::createWithInt(-5),
                                               ZKNumber::createWithFloat(1.5F), ZKNumber::createWithDouble(0.25),
                                               ZKValue::createWithRect(1, 2, 3, 4), ZKValue::createWithRange(5, 6),
                                               ZKValue::createWithChar('z'), "text"_zk);
    return ZKDictionary::createWithObjectsAndKeys(values, "values"_zk, ZKNew<ZKList>(), "nothing"_zk);
}

TEST(CollectionArchives, BringEverythingBack) {
    ZKPoolScope pool;
    ZKDictionary* sample = createSample();
    ZKDictionary* copy = decoded<ZKDictionary>(archiveOf(sample));
    ASSERT_TRUE(copy);
    EXPECT_TRUE(copy->isEqual(sample)) << copy->getObjectDescription()->getCString();
    // Equality ignores the order of entries, so the descriptions are compared as well.
    EXPECT_STREQ(copy->getObjectDescription()->getCString(), sample->getObjectDescription()->getCString());
}

TEST(CollectionArchives, BringEverythingBackByKey) {
    ZKPoolScope pool;
    ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    archiver->setOutputFormat(ZKKeyValueArchiver::BinaryGraph);
    ZKStorage* storage = ZKNew<ZKStorage>().autorelease();
    storage->setRefersToElements(false);
    storage->setEncoding(1);
    // The loop variable is gone after the loop, so the storage has to keep the bytes of each
    // number and not its address.
    for (int32_t number : {7, -8, 9})
        storage->addElement(&number);
    ZKDictionary* sample = createSample();
    sample->setObjectForKey(storage, "storage"_zk);
    ZKData* data = archiver->getDataForRootObject(sample);
    ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    ZKDictionary* copy = ZKCast<ZKDictionary>(unarchiver->getRootObjectForData(data));
    ASSERT_TRUE(copy);
    ZKStorage* storageCopy = copy->getObjectForKey<ZKStorage>("storage"_zk);
    ASSERT_TRUE(storageCopy);
    EXPECT_EQ(storageCopy->getCount(), 3);
    EXPECT_EQ(*storageCopy->getElementAtIndex<int32_t>(1), -8);
    // The storages were checked on their own above. With both taken out, the equality covers the
    // rest of the sample.
    copy->removeObject(storageCopy);
    sample->removeObject(storage);
    EXPECT_TRUE(copy->isEqual(sample)) << copy->getObjectDescription()->getCString();
}

TEST(CollectionArchives, GiveADictionaryListsOfItsOwn) {
    for (ZKList* (ZKDictionary::*getList)() const : {&ZKDictionary::getKeys, &ZKDictionary::getObjects}) {
        ZKPoolScope pool;
        ZKDictionary* sample = createSample();
        ZKList* archived = ZKList::createWithObjects(sample, (sample->*getList)());
        ZKList* copy = decoded<ZKList>(archiveOf(archived));
        ASSERT_TRUE(copy);
        // If the decoded dictionary used this very list for its keys or objects, it would lose
        // them here and no longer equal the sample.
        copy->getObjectAtIndex<ZKList>(1)->removeAllObjects();
        EXPECT_TRUE(sample->isEqual(copy->getFirstObject()));
    }
}

TEST(CollectionArchives, RefuseADictionaryThatHoldsItself) {
    ZKPoolScope pool;
    ZKDictionary* sample = createSample();
    for (ZKObject* own : {static_cast<ZKObject*>(sample), static_cast<ZKObject*>(sample->getObjects())}) {
        // Both turns write under the same key, so the second replaces the first and one cycle is
        // archived at a time.
        sample->setObjectForKey(own, "itself"_zk);
        EXPECT_FALSE(decoded<ZKDictionary>(archiveOf(sample)));
    }
    // Breaks the cycle left by the last turn, since a container that retains itself would outlive
    // the pool.
    sample->removeAllObjects();
}

TEST(CollectionArchives, KeepNumbersOfAStorageInOneByteOrder) {
    ZKPoolScope pool;
    ZKStorage* storage = ZKNew<ZKStorage>().autorelease();
    storage->setRefersToElements(false);
    storage->setEncoding(1);
    for (int32_t number : {1, -2})
        storage->addElement(&number);
    // The high byte comes first: 1 is 00000001 and -2 is FFFFFFFE, so two elements of four bytes
    // make eight.
    const std::string archive = items("i1 i1 i1 i1 *ZKStorage i1 i1 i4 i2 i1 b00000001FFFFFFFE");
    EXPECT_EQ(archiveOf(storage), archive);
    EXPECT_EQ(*decoded<ZKStorage>(archive)->getElementAtIndex<int32_t>(1), -2);

    // Before version 1 no order was said, and the bytes lay as they were.
    ZKStorage* old = decoded<ZKStorage>(items("i1 i1 i1 i0 *ZKStorage i1 i1 i4 i2 b00000001FFFFFFFE"));
    // A little-endian machine reads the bytes 00 00 00 01 as they lie as 0x01000000, not as 1.
    EXPECT_EQ(*old->getElementAtIndex<int32_t>(0), 0x01000000);
}

TEST(CollectionArchives, KeepGeometryInOneByteOrder) {
    ZKPoolScope pool;
    // The two floats are stored high byte first: 1 is 3F800000 and -2 is C0000000.
    EXPECT_EQ(archiveOf(ZKValue::createWithPoint(1, -2)), items("i1 i1 i1 i0 *ZKValue i1 i1 cP b3F800000C0000000"));
}

TEST(CollectionArchives, AreReadInTheirOldVersions) {
    ZKPoolScope pool;
    // Here the double lies low byte first: 0.25 is 3FD0000000000000, written from its last byte to
    // its first.
    ZKNumber* number = decoded<ZKNumber>(items("i1 i1 i1 i1 *ZKNumber i1 i1 cd b000000000000D03F"));
    ASSERT_TRUE(number);
    EXPECT_EQ(number->getDoubleValue(), 0.25);

    ZKList* list = decoded<ZKList>(items("i1 i2 i1 i1 *ZKList i2 i2 *ZKNumber i2 i1 i2 i1 i2 ci i7"));
    ASSERT_TRUE(list);
    EXPECT_FALSE(list->allowsNil());
    EXPECT_EQ(list->getFirstObject<ZKNumber>()->getIntValue(), 7);
}

TEST(CollectionArchives, AreRefusedWhenTheirCountsLie) {
    ZKPoolScope pool;
    // Two storage cases aim at the size calculation. 2147483647 times 2147483647 wraps to 1 in 32
    // bits, which would seem to fit the four bytes given, and -4 times -1 is exactly 4. Both
    // factors therefore need a check before they are multiplied.
    const std::pair<const char*, const char*> cases[] = {
        {"a list without its objects", "i1 i1 i1 i3 *ZKList i1 i1 cN cY i2147483647"},
        {"a storage without its elements", "i1 i1 i1 i1 *ZKStorage i1 i1 i2147483647 i2147483647 i1 b31323334"},
        {"a storage with a negative element size", "i1 i1 i1 i1 *ZKStorage i1 i1 i-4 i-1 i1 b31323334"},
        {"a value of no known type", "i1 i1 i1 i0 *ZKValue i1 i1 c? b31323334"},
        {"a dictionary with a key but no object", "i1 i2 i1 i0 *ZKDictionary i2 i1 *ZKList i3 i1 i2 i2 i2 i3 i1 i2 i0"},
        {"a dictionary whose keys are a dictionary", "i1 i1 i1 i0 *ZKDictionary i1 i1 i1 i1"},
    };
    // Decoding as ZKObject keeps the cast from turning an object of an unexpected class into null,
    // so null here means refusal.
    for (const auto& [what, archive] : cases)
        EXPECT_FALSE(decoded<ZKObject>(items(archive))) << what;
}

} // namespace
