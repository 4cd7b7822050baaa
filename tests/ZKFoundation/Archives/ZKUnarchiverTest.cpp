/*
 * Feeds hand-written and real archives to an unarchiver and checks the objects, the failure
 * reasons and the order of the calls that reach the decoded records. Most hand-written archives
 * are short lists of typed items, and hooks on SampleRecord stand in for the decoding code of a
 * class, so a test decides what is read and what is checked during decoding. After a failure the
 * root is null and the unarchiver tells the reason. The last tests work on files, which hold
 * either named chunks or a bare object graph.
 */
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKUnarchiverTest : public Test {
protected:
    ZKObject* decode(const std::string& bytes) { return unarchiver->getRootObjectForData(dataOf(bytes)); }
    // One record as root, with these values.
    ZKObject* decodeRecord(const std::string& values) {
        // After the first item come the number of classes, then number, version and name of each
        // class, the number of objects, the class number of each object and at last the values of
        // all objects in turn. Here there is one class, number 1 with version 0, and one object of
        // it.
        return decode(items("i1 i1 i1 i0 *SampleRecord i1 i1 " + values));
    }

    ZKPoolScope pool;
    SampleRecordScope scope;
    TestFolder folder;
    ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
};

TEST_F(ZKUnarchiverTest, ReadsEveryKindOfValue) {
    // The calls must follow the order of the values below. Rect, size and point are byte blocks of
    // floats with the low byte first: 0000803F is 1 and 00000040 is 2. Object number 0 stands for
    // null, and number 1 is the record itself, which can be referred to while it is still being
    // decoded.
    SampleRecord::read = [](SampleRecord* record, ZKCoder* coder) {
        EXPECT_TRUE(coder->decodeBool());
        EXPECT_EQ(coder->decodeChar(), 'x');
        EXPECT_EQ(coder->decodeInt(), -2);
        EXPECT_EQ(coder->decodeFloat(), 0.5f);
        EXPECT_EQ(coder->decodeRect(), ZKRect(1, 2, 0, 0));
        EXPECT_EQ(coder->decodeSize(), ZKSize(1, 2));
        EXPECT_EQ(coder->decodePoint(), ZKPoint(2, 1));
        EXPECT_EQ(coder->decodeObject(), nullptr);
        EXPECT_EQ(coder->decodeObject(), record);
        int32_t length = 0;
        void* bytes = coder->decodeBytesWithReturnedLength(&length);
        EXPECT_EQ(std::string(static_cast<char*>(bytes), static_cast<size_t>(length)), "\1\2");
        ZKFree(bytes);
        EXPECT_FALSE(coder->hasFailed());
    };
    EXPECT_TRUE(decodeRecord("cY cx i-2 f0.5 b0000803F000000400000000000000000 b0000803F00000040 b000000400000803F "
                             "i0 i1 b0102"));
}

TEST_F(ZKUnarchiverTest, ReadsNothingMoreAfterAFailure) {
    // The int that is asked for meets the end of the data, a char or a byte block. From then on
    // each call gives zero, false or null and leaves the caller's buffer alone, so decoding code
    // may run on to its end without checking after each value.
    for (const char* values : {"", "cY", "b01"}) {
        SampleRecord::read = [](SampleRecord*, ZKCoder* coder) {
            EXPECT_EQ(coder->decodeInt(), 0);
            EXPECT_TRUE(coder->hasFailed());
            int32_t length = 7;
            char untouched = 'u';
            coder->decodeBytes(&untouched, 1);
            EXPECT_EQ(untouched, 'u');
            EXPECT_EQ(coder->decodeBytesWithReturnedLength(&length), nullptr);
            EXPECT_EQ(length, 0);
            EXPECT_FALSE(coder->decodeBool());
        };
        EXPECT_EQ(decodeRecord(values), nullptr);
        EXPECT_THAT(textOf(unarchiver->getFailureReason()), StartsWith("Damaged data"));
    }
    // A class can refuse its own content. Its reason is passed on as it stands, without the words
    // that introduce damaged data.
    SampleRecord::read = [](SampleRecord*, ZKCoder* coder) { coder->setFailureReason("No wave."_zk); };
    EXPECT_EQ(decodeRecord(""), nullptr);
    EXPECT_EQ(textOf(unarchiver->getFailureReason()), "No wave.");
}

TEST_F(ZKUnarchiverTest, KnowsTheVersionAndTheSubstituteOfAClass) {
    // Versions are looked up by the new name: the archive says OldReverb with version 5, and the
    // coder answers 5 for SampleOtherRecord. A class that is not in the archive has version 0.
    unarchiver->replaceClassname("OldReverb"_zk, "SampleOtherRecord"_zk);
    SampleRecord::read = [](SampleRecord*, ZKCoder* coder) {
        EXPECT_EQ(coder->getVersionForClassname("SampleOtherRecord"_zk), 5);
        EXPECT_EQ(coder->getVersionForClassname("SampleRecord"_zk), 2);
        EXPECT_EQ(coder->getVersionForClassname("ZKList"_zk), 0);
    };
    EXPECT_TRUE(ZKCast<SampleOtherRecord>(decode(items("i1 i2 i1 i2 *SampleRecord i2 i5 *OldReverb i1 i2"))));
}

TEST_F(ZKUnarchiverTest, RefusesWhatNoArchiverWrites) {
    // Asks for a certain class, so that the archive with a ZKNull as the second object fails at
    // this call and not later.
    SampleRecord::read = [](SampleRecord* record, ZKCoder* coder) {
        record->next = coder->decodeObjectOfKind<SampleRecord>();
    };
    // Class and object numbers count from 1. Zero means null for an object but is an error for a
    // class, as the first case shows. The case with ZKNull has two classes and two objects, and
    // its final i2 makes the record point to the second object.
    const struct {
        const char* archive;
        const char* reason;
    } cases[] = {
        {"i1 i1 i1 i0 *SampleRecord i1 i0 i0", "Damaged data: no class has the number 0."},
        {"i1 i1 i1 i0 *SampleRecord i1 i2 i0", "Damaged data: no class has the number 2."},
        {"i1 i1 i1 i0 *SampleRecord i1 i-1 i0", "Damaged data: no class has the number -1."},
        {"i1 i-1 i0", "Damaged data: there is no object."},
        {"i1 i1 i1 i0 *SampleRecord i1 i1 i2", "Damaged data: no object has the number 2."},
        {"i1 i1 i1 i0 *SampleRecord i1 i1 i-1", "Damaged data: no object has the number -1."},
        {"i1 i2 i1 i0 *SampleRecord i2 i0 *ZKNull i2 i1 i2 i2", "Damaged data: unexpected object of class ZKNull."},
        {"i1 i1 i1 i0 *NoSuchClass i1 i1", "Damaged data: unexpected class NoSuchClass."},
        {"i1 i1 i1 i0 *SampleAbstractRecord i1 i1", "Damaged data: unexpected class SampleAbstractRecord."},
    };
    for (const auto& [archive, reason] : cases) {
        // Without this, the reason of one case could be mistaken for that of the next.
        unarchiver->clearFailureReason();
        EXPECT_EQ(decode(items(archive)), nullptr) << archive;
        EXPECT_EQ(textOf(unarchiver->getFailureReason()), reason) << archive;
    }
    EXPECT_EQ(decode(""), nullptr);
    // Missing data is refused like empty data, with null and no exception.
    EXPECT_EQ(unarchiver->getRootObjectForData(nullptr), nullptr);
}

TEST_F(ZKUnarchiverTest, MeetsOnlyTheClassesItExpects) {
    ZKList* list = ZKList::createWithObjects("text"_zk, ZKNumber::createWithInt(1), ZKNew<SampleOtherRecord>());
    const std::string archive = archiveOf(list);
    EXPECT_TRUE(decode(archive));
    // The list, the text and the number pass without being named. Allowing SampleRecord also lets
    // SampleOtherRecord through, while allowing ZKModelObject does not.
    unarchiver->setAllowedClassnames(ZKList::createWithObjects("SampleRecord"_zk));
    EXPECT_TRUE(decode(archive));
    unarchiver->setAllowedClassnames(ZKList::createWithObjects("ZKModelObject"_zk));
    EXPECT_EQ(decode(archive), nullptr);
    EXPECT_EQ(textOf(unarchiver->getFailureReason()), "Damaged data: unexpected class SampleOtherRecord.");
}

// Lists, each within the one before; the last one holds the object with the given number.
std::string nestedLists(int count, int lastNumber) {
    // The values of each list are its count, here 1, and the number of the object it holds. With
    // count 3 and last number 1 they are i1 i2, i1 i3 and i1 i1, which closes a circle; with last
    // number 0 the innermost list holds null.
    std::string archive = "i1 i1 i1 i1 *ZKList i" + std::to_string(count);
    for (int number = 1; number <= count; ++number)
        archive += " i1";
    for (int number = 1; number <= count; ++number)
        archive += " i1 i" + std::to_string(number < count ? number + 1 : lastNumber);
    return items(archive);
}

TEST_F(ZKUnarchiverTest, RefusesListsWithoutAnEnd) {
    // 500 levels are still read, while 200,000 must end in a failure with a reason and not in a
    // stack overflow.
    EXPECT_TRUE(decode(nestedLists(500, 0)));
    EXPECT_EQ(decode(nestedLists(200'000, 0)), nullptr);
    EXPECT_EQ(textOf(unarchiver->getFailureReason()), "Damaged data: lists lie within each other without an end.");

    // A list that holds itself is a list like any other, unless the reader expects certain classes.
    auto* circle = ZKCast<ZKList>(decode(nestedLists(1, 1)));
    ASSERT_TRUE(circle);
    EXPECT_EQ(circle->getFirstObject(), circle);
    // Breaks the circle, as a list that holds a reference to itself would never be released.
    circle->removeAllObjects();
    // Even an empty list of allowed classes counts as an expectation, so the circle of three lists
    // is refused here.
    unarchiver->setAllowedClassnames(ZKList::createWithObjects());
    EXPECT_EQ(decode(nestedLists(3, 1)), nullptr);
}

TEST_F(ZKUnarchiverTest, LetsObjectsStandInForOthers) {
    // The second record replaces the third one while it is decoded; the first one holds both.
    static ZKRef<SampleRecord> replacement;
    // The variable is static, so the hook below can use it without capturing it.
    replacement = ZKNew<SampleRecord>();
    std::vector<int32_t> awakened;
    SampleRecord::read = [](SampleRecord* record, ZKCoder* coder) {
        record->number = coder->decodeInt();
        record->next = coder->decodeObject();
        // Record 3 is replaced before its own turn comes. It is still read, but record 4 then
        // receives the replacement when it asks for object 3.
        if (record->number == 2)
            coder->setReplacementObjectForDecodedObject(record->next, replacement);
        if (record->number == 3) {
            EXPECT_EQ(coder->getReplacementObjectForDecodedObject(record), replacement);
        }
        if (record->number == 4) {
            EXPECT_EQ(record->next, replacement);
        }
    };
    // Notes who is awakened: record 3 is left out, and the replacement comes last, with number 0
    // because it was never read from the archive.
    SampleRecord::awake = [&](SampleRecord* record, ZKCoder*) { awakened.push_back(record->number); };
    ZKRef<SampleRecord> root =
        ZKCast<SampleRecord>(decode(items("i1 i1 i1 i0 *SampleRecord i4 i1 i1 i1 i1 i1 i3 i2 i3 i3 i0 i4 i3")));
    ASSERT_TRUE(root);
    EXPECT_THAT(awakened, ElementsAre(1, 2, 4, 0));
    // A static reference would otherwise keep the object alive after the test.
    replacement = nullptr;
}

TEST_F(ZKUnarchiverTest, FinishesAllObjectsBeforeItAwakesThem) {
    std::string calls;
    // The hooks read no values, so the archive ends after the class numbers of its two records.
    SampleRecord::read = [&](SampleRecord*, ZKCoder*) { calls += 'r'; };
    SampleRecord::finish = [&](SampleRecord*, ZKCoder*) { calls += 'f'; };
    SampleRecord::awake = [&](SampleRecord*, ZKCoder*) { calls += 'a'; };
    const std::string archive = items("i1 i1 i1 i0 *SampleRecord i2 i1 i1");
    EXPECT_TRUE(decode(archive));
    EXPECT_EQ(calls, "rrffaa");

    calls.clear();
    // The first failure while finishing stops everything: the second record is not finished and
    // none is awakened.
    SampleRecord::finish = [&](SampleRecord*, ZKCoder* coder) {
        calls += 'f';
        coder->setFailureReason("No."_zk);
    };
    EXPECT_EQ(decode(archive), nullptr);
    EXPECT_EQ(calls, "rrf");
}

class ProgressWatcher : public ZKObject {
    ZK_OBJECT(ProgressWatcher, ZKObject)
public:
    // Keeps only the progress value of each notification, in the order of arrival, so that a test
    // can count them and look at single steps.
    void handleNotification(ZKNotification* notification) override {
        auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
        progress.push_back(userInfo->getObjectForKey<ZKNumber>("progress"_zk)->getFloatValue());
    }
    std::vector<float> progress;
};
ZK_DESCRIBE(ProgressWatcher);

TEST_F(ZKUnarchiverTest, TellsHowFarItIs) {
    ZKRef<ProgressWatcher> watcher = ZKNew<ProgressWatcher>();
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Only notifications sent by this unarchiver reach the watcher.
    center->addObserver(watcher, "ZKCodingProgressNotification"_zk, unarchiver);
    const auto decodeRecords = [&](int count) {
        std::string archive = "i1 i1 i1 i0 *SampleRecord i" + std::to_string(count);
        for (int number = 0; number < count; ++number)
            archive += " i1";
        watcher->progress.clear();
        EXPECT_TRUE(decode(items(archive)));
    };
    decodeRecords(50);
    // Progress is not told until it is asked for.
    EXPECT_EQ(watcher->progress.size(), 0U);
    unarchiver->setNotifiesProgress(true);
    decodeRecords(50);
    EXPECT_EQ(watcher->progress.size(), 50U);
    decodeRecords(250);
    // With 50 objects there is a notification for each. With 250 there is one for every third, at
    // 0, 3, 6 and so on up to 249, which makes 84; the second one tells 3 / 250 = 0.012.
    EXPECT_EQ(watcher->progress.size(), 84U);
    EXPECT_FLOAT_EQ(watcher->progress[1], 0.012f);
    // The default center is shared, so the watcher is taken out before its reference ends.
    center->removeObserver(watcher);
}

// -- Files

TEST_F(ZKUnarchiverTest, FindsItsWayThroughChunks) {
    ZKFilePath* path = pathOf(folder / "take.sar");
    ZKDictionary* chunks = ZKDictionary::createWithObjectsAndKeys(
        ZKNumber::createWithInt(3), "VRSN"_zk, "Ä text"_zk, "INFO"_zk, ZKList::createWithObjects("x"_zk), "DATA"_zk);
    // Each key of the dictionary names a chunk of the file. Such a file counts as an archive but
    // can't be decoded as a whole, only chunk by chunk.
    ASSERT_TRUE(ZKNew<ZKArchiver>()->writeObjectsToFile(chunks, path));
    EXPECT_TRUE(unarchiver->isArchiveFile(path));
    EXPECT_FALSE(unarchiver->canDecodeFile(path));
    EXPECT_TRUE(unarchiver->hasChunk(path, "DATA"_zk));
    EXPECT_EQ(unarchiver->getNumberForChunk("VRSN"_zk, path)->getIntValue(), 3);
    EXPECT_TRUE(unarchiver->getStringForChunk("INFO"_zk, path)->isEqual("Ä text"_zk));
    EXPECT_TRUE(unarchiver->decodeObjectForChunk("DATA"_zk, path)->isEqual(ZKList::createWithObjects("x"_zk)));

    // PERI could be a chunk but is not in this file; the other two don't have the four letters of
    // a chunk name. The getters answer null for all three.
    for (const char* missing : {"PERI", "abc", ""}) {
        ZKString* key = ZKString::createWithCString(missing);
        EXPECT_FALSE(unarchiver->hasChunk(path, key));
        EXPECT_EQ(unarchiver->getStringForChunk(key, path), nullptr);
        EXPECT_EQ(unarchiver->getNumberForChunk(key, path), nullptr);
        EXPECT_EQ(unarchiver->getDataForChunk(key, path), nullptr);
    }
    EXPECT_EQ(unarchiver->decodeObjectForChunk("PERI"_zk, path), nullptr);
    // Decoding is stricter than the getters: a name of the wrong length raises, while a
    // well-formed name that is absent gives null.
    EXPECT_THROW(unarchiver->decodeObjectForChunk("abc"_zk, path), ZKException*);

    path = pathOf(folder / "missing");
    EXPECT_FALSE(unarchiver->isArchiveFile(path) || unarchiver->hasChunk(path, "DATA"_zk));
    EXPECT_EQ(unarchiver->decodeObjectForChunk("DATA"_zk, path), nullptr);
    EXPECT_EQ(unarchiver->decodeRootObjectFromFile(path), nullptr);
}

TEST_F(ZKUnarchiverTest, TrustsNoChunkLength) {
    // A chunk is a name of four bytes, a length of four bytes and the content. Taken as a signed
    // number, FF FF FF F8 is -8, exactly the size of this head, so a search that added it would
    // come back to the same chunk for ever. The last length is one more than the two bytes
    // present.
    for (const char* length : {"FF FF FF F8", "80 00 00 00", "7F FF FF FF", "00 00 00 03"}) {
        folder.write("file", "ZKOAINFO" + fromHex(length) + "ab");
        ZKFilePath* path = pathOf(folder / "file");
        EXPECT_FALSE(unarchiver->hasChunk(path, "DATA"_zk)) << length;
        EXPECT_EQ(unarchiver->getDataForChunk("INFO"_zk, path), nullptr) << length;
    }
}

TEST_F(ZKUnarchiverTest, GivesUpInAFileOfNothingButEmptyChunks) {
    ZKFilePath* path = pathOf(folder.write("file", "ZKOA"));
    // The file grows by zero bytes, and each eight of them look like a chunk with an empty name
    // and length 0. That makes about 134 million chunks to step over, too many to visit one by one
    // in the time allowed below.
    std::filesystem::resize_file(folder / "file", 1 << 30); // takes no room on the disk
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(unarchiver->hasChunk(path, "DATA"_zk));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST_F(ZKUnarchiverTest, KnowsABareGraph) {
    const std::string graph = archiveOf("text"_zk);
    EXPECT_TRUE(unarchiver->canDecodeData(dataOf(graph)));
    // The head of a chunk file is not a graph either, so the two kinds of file can be told apart
    // by their content.
    for (const char* other : {"", "ZKOA", "<?xml version=\"1.0\"?>"})
        EXPECT_FALSE(unarchiver->canDecodeData(dataOf(other)));
    ZKFilePath* path = pathOf(folder.write("graph", graph));
    EXPECT_TRUE(unarchiver->canDecodeFile(path));
    EXPECT_TRUE(unarchiver->decodeRootObjectFromFile(path)->isEqual("text"_zk));
}

TEST_F(ZKUnarchiverTest, ReadsWhatACompressorMadeSmaller) {
    ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
    ZKCompressor* compressor = ZKCompressor::getCompressorForName("ZKBzip2Compressor"_zk);
    archiver->setCompressor(compressor);
    ZKData* data = archiver->getDataForRootObject(ZKData::createWithLength(50'000));
    EXPECT_LT(data->getLength(), 1000);
    // The archiver has the compressor set and reads its own output. The plain unarchiver has none
    // and refuses the same data.
    EXPECT_EQ(ZKCast<ZKData>(archiver->getRootObjectForData(data))->getLength(), 50'000);
    EXPECT_EQ(unarchiver->getRootObjectForData(data), nullptr);
}

} // namespace
