#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

#include <bit>

namespace {

/// Writes the items of a binary graph by hand.
class Bytes {
public:
    Bytes& number(int32_t value) {
        _bytes += 'i';
        for (int shift = 24; shift >= 0; shift -= 8)
            _bytes += static_cast<char>(value >> shift);
        return *this;
    }
    Bytes& character(char value) {
        _bytes += 'c';
        _bytes += value;
        return *this;
    }
    Bytes& text(const std::string& value) { return block('*', value); }
    Bytes& bytes(const std::string& value) { return block('b', value); }

    /// The classes with their versions, and the class of each object.
    static Bytes graph(std::initializer_list<std::pair<const char*, int32_t>> classes,
                       std::initializer_list<int32_t> classNumbers) {
        Bytes graph;
        graph.number(1).number(static_cast<int32_t>(classes.size()));
        int32_t classNumber = 0;
        for (const auto& [name, version] : classes)
            graph.number(++classNumber).number(version).text(name);
        graph.number(static_cast<int32_t>(classNumbers.size()));
        for (int32_t number : classNumbers)
            graph.number(number);
        return graph;
    }

    operator const std::string&() const { return _bytes; }

private:
    Bytes& block(char type, const std::string& value) {
        _bytes += type;
        number(static_cast<int32_t>(value.size()));
        _bytes += value;
        return *this;
    }

    std::string _bytes;
};

std::string archived(ZKObject* object) {
    ZKData* data = ZKNew<ZKArchiver>().autorelease()->getDataForRootObject(object);
    return {static_cast<const char*>(data->bytes()), static_cast<size_t>(data->getLength())};
}

template <class T>
T* decoded(const std::string& archive) {
    ZKData* data = ZKData::createWithBytes(archive.data(), static_cast<int32_t>(archive.size()));
    return ZKCast<T>(ZKNew<ZKUnarchiver>().autorelease()->getRootObjectForData(data));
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
    ZKDictionary* copy = decoded<ZKDictionary>(archived(sample));
    ASSERT_TRUE(copy);
    EXPECT_TRUE(copy->isEqual(sample)) << copy->getObjectDescription()->getCString();
    EXPECT_STREQ(copy->getObjectDescription()->getCString(), sample->getObjectDescription()->getCString());
}

TEST(CollectionArchives, BringEverythingBackByKey) {
    ZKPoolScope pool;
    ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    archiver->setOutputFormat(ZKKeyValueArchiver::BinaryGraph);
    ZKStorage* storage = ZKNew<ZKStorage>().autorelease();
    storage->setRefersToElements(false);
    storage->setEncoding(1);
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
    copy->removeObject(storageCopy);
    sample->removeObject(storage);
    EXPECT_TRUE(copy->isEqual(sample)) << copy->getObjectDescription()->getCString();
}

TEST(CollectionArchives, KeepNumbersOfAStorageInOneByteOrder) {
    ZKPoolScope pool;
    ZKStorage* storage = ZKNew<ZKStorage>().autorelease();
    storage->setRefersToElements(false);
    storage->setEncoding(1);
    for (int32_t number : {1, -2})
        storage->addElement(&number);
    const std::string elements("\0\0\0\1\xFF\xFF\xFF\xFE", 8);
    const std::string archive = Bytes::graph({{"ZKStorage", 1}}, {1}).number(4).number(2).number(1).bytes(elements);
    EXPECT_EQ(archived(storage), archive);
    EXPECT_EQ(*decoded<ZKStorage>(archive)->getElementAtIndex<int32_t>(1), -2);

    // Before version 1 no order was said, and the bytes lay as they were.
    ZKStorage* old = decoded<ZKStorage>(Bytes::graph({{"ZKStorage", 0}}, {1}).number(4).number(2).bytes(elements));
    EXPECT_EQ(*old->getElementAtIndex<int32_t>(0), 0x01000000);
}

TEST(CollectionArchives, KeepGeometryInOneByteOrder) {
    ZKPoolScope pool;
    EXPECT_EQ(archived(ZKValue::createWithPoint(1, -2)),
              static_cast<std::string>(
                  Bytes::graph({{"ZKValue", 0}}, {1}).character('P').bytes(std::string("\x3F\x80\0\0\xC0\0\0\0", 8))));
}

TEST(CollectionArchives, AreReadInTheirOldVersions) {
    ZKPoolScope pool;
    const auto quarter = std::bit_cast<std::array<char, 8>>(0.25);
    ZKNumber* number =
        decoded<ZKNumber>(Bytes::graph({{"ZKNumber", 1}}, {1}).character('d').bytes({quarter.data(), quarter.size()}));
    ASSERT_TRUE(number);
    EXPECT_EQ(number->getDoubleValue(), 0.25);

    ZKList* list = decoded<ZKList>(
        Bytes::graph({{"ZKList", 1}, {"ZKNumber", 2}}, {1, 2}).number(1).number(2).character('i').number(7));
    ASSERT_TRUE(list);
    EXPECT_FALSE(list->allowsNil());
    EXPECT_EQ(list->getFirstObject<ZKNumber>()->getIntValue(), 7);
}

TEST(CollectionArchives, AreRefusedWhenTheirCountsLie) {
    ZKPoolScope pool;
    constexpr int32_t huge = 0x7FFFFFFF;
    const std::pair<const char*, std::string> cases[] = {
        {"a list without its objects", Bytes::graph({{"ZKList", 3}}, {1}).character('N').character('Y').number(huge)},
        {"a storage without its elements",
         Bytes::graph({{"ZKStorage", 1}}, {1}).number(huge).number(huge).number(1).bytes("1234")},
        {"a storage with a negative element size",
         Bytes::graph({{"ZKStorage", 1}}, {1}).number(-4).number(-1).number(1).bytes("1234")},
        {"a value of no known type", Bytes::graph({{"ZKValue", 0}}, {1}).character('?').bytes("1234")},
        {"a dictionary with a key but no object", Bytes::graph({{"ZKDictionary", 0}, {"ZKList", 1}}, {1, 2, 2})
                                                      .number(2)
                                                      .number(3)
                                                      .number(1)
                                                      .number(2)
                                                      .number(0)},
        {"a dictionary whose keys are a dictionary", Bytes::graph({{"ZKDictionary", 0}}, {1}).number(1).number(1)},
    };
    for (const auto& [what, archive] : cases)
        EXPECT_FALSE(decoded<ZKObject>(archive)) << what;
}

} // namespace
