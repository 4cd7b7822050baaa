/*
 * Pins the bytes ZKArchiver produces and how it saves them to disk. Early tests compare whole
 * archives with hand-written bytes; the random test compares them with PlainWriter, a second and
 * much simpler writer. SampleRecord supplies the objects, and its write and read hooks decide what
 * is coded. The file tests share a fixture with one folder and path, and check the chunk layout as
 * well as that a failed or killed save leaves a complete file behind.
 */
#include "tests/Platform/Child.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <gmock/gmock.h>
#include <random>

using namespace testing;

namespace {

TEST(ZKArchiver, WritesANumberAsItIsStored) {
    ZKPoolScope pool;
    // A 69 tag is followed by a big-endian integer: root number 1, one class, class number 1,
    // version 2, then 2A and the eight letters of ZKNumber, one object, its class 1. The object's
    // own part follows: the char 69 behind its tag 63, then the value 7.
    EXPECT_EQ(archiveOf(ZKNumber::createWithInt(7)),
              fromHex("69 00 00 00 01 69 00 00 00 01 69 00 00 00 01 69 00 00 00 02 2A 69 00 00 00 08 5A 4B 4E 75 6D 62 "
                      "65 72 69 00 00 00 01 69 00 00 00 01 63 69 69 00 00 00 07"));
}

// The record is the root and so has number 1. The last case refers to an object that no
// encodeObject call writes, so its number is 0, the same as for null.
TEST(ZKArchiver, WritesEveryKindOfValue) {
    ZKPoolScope pool;
    const struct {
        SampleRecord::Coding write;
        const char* values;
    } cases[] = {
        {nullptr, ""},
        {[](auto*, ZKCoder* coder) { coder->encodeBool(true), coder->encodeBool(false); }, "cY cN"},
        {[](auto*, ZKCoder* coder) { coder->encodeChar('x'), coder->encodeInt(-2), coder->encodeFloat(0.5f); },
         "cx i-2 f0.5"},
        {[](auto*, ZKCoder* coder) { coder->encodeBytes("\1\2", 2), coder->encodeBytes(nullptr, 0); }, "b0102 b"},
        // Geometry lies as in memory, unlike all other numbers.
        {[](auto*, ZKCoder* coder) {
             // 1.0f is 3F800000, so the expected 0000803F ties this to a little-endian machine.
             // The rect is one block of 16 bytes without a tag per field.
             coder->encodeRect({1, 2, 0, 0});
         },
         "b0000803F000000400000000000000000"},
        {[](auto*, ZKCoder* coder) {
             coder->encodeSize({1, 2}), coder->encodePoint({2, 1});
         },
         "b0000803F00000040 b000000400000803F"},
        {[](auto*, ZKCoder* coder) { coder->encodeObject(nullptr), coder->encodeObjectReference(nullptr); }, "i0 i0"},
        {[](auto* record, ZKCoder* coder) { coder->encodeObject(record), coder->encodeObjectReference(record); },
         "i1 i1"},
        {[](auto*, ZKCoder* coder) { coder->encodeObjectReference(SampleRecord::create()); }, "i0"},
    };
    for (const auto& [write, values] : cases)
        EXPECT_EQ(archiveOf(SampleRecord::create(write)),
                  items(std::string("i1 i1 i1 i0 *SampleRecord i1 i1 ") + values));
}

TEST(ZKArchiver, PutsImmutableObjectsBehindTheRoot) {
    ZKPoolScope pool;
    ZKString* first = ZKString::createWithCString("first");
    ZKString* second = ZKString::createWithCString("second");
    SampleRecord* record = SampleRecord::create();
    // The root meets record, first, second, first. The mutable record goes to the end, while a
    // string goes directly behind the root and pushes earlier strings back: root 1, second 2,
    // first 3, record 4. The root's part therefore reads 4, 3, 2, 3, and first is written once
    // although it was encoded twice.
    SampleRecord* root = SampleRecord::create([&](auto*, ZKCoder* coder) {
        for (ZKObject* object : {static_cast<ZKObject*>(record), static_cast<ZKObject*>(first),
                                 static_cast<ZKObject*>(second), static_cast<ZKObject*>(first)})
            coder->encodeObject(object);
    });
    EXPECT_EQ(archiveOf(root), items("i1 i2 i1 i3 *ZKString i2 i0 *SampleRecord i4 i2 i1 i1 i2 i4 i3 i2 i3 "
                                     "i1 b7365636F6E6400 cN i1 b666972737400 cN"));
}

// Writes a graph in the plainest way: a first walk gives the numbers, a second one writes, both by recursion.
class PlainWriter : public ZKCoder {
    ZK_OBJECT(PlainWriter, ZKCoder)
public:
    // Usable once per instance, as the numbering flag is never set back. Nothing may be written
    // before the first walk ends, since an insertion behind the root shifts numbers already given.
    std::string write(ZKObject* root) {
        _stream->initForWritingWithData(nullptr);
        _objects = {root};
        root->encodeWithCoder(this);
        // Classes named by setVersionForClassname during the walk are already listed, so they
        // precede those found here in object order.
        for (ZKObject* object : _objects)
            addClass(object->getClassDescription());
        _isNumbering = false;
        _stream->writeInt(1);
        _stream->writeInt(static_cast<int32_t>(_classes.size()));
        for (ZKClassDescription* description : _classes) {
            _stream->writeInt(numberOf(_classes, description));
            _stream->writeInt(description->getVersion());
            _stream->writeString(description->getClassname());
        }
        _stream->writeInt(static_cast<int32_t>(_objects.size()));
        for (ZKObject* object : _objects)
            _stream->writeInt(numberOf(_classes, object->getClassDescription()));
        // The second walk. Numbers are final now, so the same calls produce the values to store,
        // one object after another without nesting. An object must make the same calls in both
        // walks, or a number could come out as 0.
        for (ZKObject* object : _objects)
            object->encodeWithCoder(this);
        _stream->finishWriting();
        return bytesOf(_stream->getData());
    }

    void encodeInt(int32_t value) override {
        if (!_isNumbering)
            _stream->writeInt(value);
    }
    void encodeObject(ZKObject* object) override {
        encodeObjectReference(object);
        // In the second walk the method stops here, as the object gets its own turn in write. In
        // the first walk a known object stops too, which ends cycles.
        if (!_isNumbering || !object || numberOf(_objects, object) != 0)
            return;
        // Listed before its own parts are walked, so a way back to it finds it known. begin() + 1
        // keeps the root in front.
        _objects.insert(object->isMutable() ? _objects.end() : _objects.begin() + 1, object);
        object->encodeWithCoder(this);
    }
    void encodeObjectReference(ZKObject* object) override { encodeInt(numberOf(_objects, object)); }
    void setVersionForClassname(ZKString* classname, int32_t version) override {
        ZKClassDescription* description = ZKClassDescription::getClassDescriptionForClassname(classname);
        description->setVersion(version);
        addClass(description);
    }

private:
    template <class Object>
    static int32_t numberOf(const std::vector<Object*>& objects, Object* object) {
        // Numbers count from 1, and 0 stands for absent, which covers null too. The search is
        // linear, enough for graphs of a dozen objects.
        const auto found = std::find(objects.begin(), objects.end(), object);
        return found == objects.end() ? 0 : static_cast<int32_t>(found - objects.begin()) + 1;
    }
    void addClass(ZKClassDescription* description) {
        if (numberOf(_classes, description) == 0)
            _classes.push_back(description);
    }

    ZKRef<ZKTypedStream> _stream = ZKNew<ZKTypedStream>();
    std::vector<ZKObject*> _objects;
    std::vector<ZKClassDescription*> _classes;
    bool _isNumbering = true;
};
ZK_DESCRIBE(PlainWriter);

class FixedRecord : public SampleRecord {
    ZK_OBJECT(FixedRecord, SampleRecord)
public:
    bool isMutable() override { return false; }
};
ZK_DESCRIBE(FixedRecord);

TEST(ZKArchiver, NumbersAnyGraphAsRecursionWould) {
    ZKPoolScope pool;
    std::mt19937 random(1);
    const auto choose = [&](size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random); };
    for (int graph = 0; graph < 300; ++graph) {
        std::vector<ZKRef<SampleRecord>> records;
        for (size_t count = 1 + choose(12); records.size() < count;)
            records.push_back(choose(2) ? ZKNew<SampleRecord>()
                                        : (choose(2) ? ZKRef<SampleRecord>(ZKNew<FixedRecord>())
                                                     : ZKRef<SampleRecord>(ZKNew<SampleOtherRecord>())));
        for (const auto& record : records) {
            // Up to five steps to records drawn from the whole set, so a graph can hold cycles,
            // self references and records that are never reached. Kinds 2 and 3 both encode an
            // object, which makes that half of the draws.
            std::vector<std::pair<size_t, SampleRecord*>> steps;
            for (size_t count = choose(6); steps.size() < count;)
                steps.emplace_back(choose(4), records[choose(records.size())]);
            // steps is copied because the vector ends with this pass of the loop. Its pointers are
            // plain, so cycles between records hold no ownership.
            record->write = [steps](auto*, ZKCoder* coder) {
                for (const auto& [kind, other] : steps)
                    if (kind == 0)
                        coder->setVersionForClassname(other->getClassDescription()->getClassname(), 0);
                    else if (kind == 1)
                        coder->encodeObjectReference(other);
                    else
                        coder->encodeObject(other);
            };
        }
        ASSERT_EQ(archiveOf(records.front()), ZKNew<PlainWriter>()->write(records.front())) << "graph " << graph;
    }
}

TEST(ZKArchiver, WritesAndReadsALongChain) {
    ZKPoolScope pool;
    const SampleRecordScope scope;
    // Deep enough that one nested call per link would put 100,000 frames on the stack, in writing
    // as well as in reading.
    constexpr int32_t count = 100'000;
    std::vector<ZKRef<SampleRecord>> notes;
    for (int32_t number = 0; number < count; ++number) {
        notes.push_back(ZKNew<SampleRecord>());
        notes.back()->number = number;
        notes.back()->write = [&](SampleRecord* note, ZKCoder* coder) {
            coder->encodeInt(note->number);
            coder->encodeObject(note->number + 1 < count ? notes[static_cast<size_t>(note->number + 1)] : nullptr);
        };
    }
    SampleRecord::read = [](SampleRecord* note, ZKCoder* coder) {
        note->number = coder->decodeInt();
        note->next = coder->decodeObjectOfKind<SampleRecord>();
    };
    ZKData* data = ZKNew<ZKArchiver>()->getDataForRootObject(notes.front());
    ZKRef<ZKObject> note = ZKNew<ZKUnarchiver>()->getRootObjectForData(data);
    for (int32_t number = 0; number < count; ++number) {
        auto* record = ZKCast<SampleRecord>(note);
        ASSERT_TRUE(record);
        ASSERT_EQ(record->number, number);
        // The link is taken out before the old record is let go. Otherwise freeing one record
        // could free its successor from inside, link after link down the chain.
        note = std::exchange(record->next, nullptr);
    }
    EXPECT_EQ(note, nullptr);
}

// -- Saving

class ZKArchiverFileTest : public Test {
protected:
    ZKPoolScope pool;
    TestFolder folder;
    ZKFilePath* path = pathOf(folder / "song.sar");
    ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
};

TEST_F(ZKArchiverFileTest, WritesChunksInOrder) {
    ZKDictionary* chunks = ZKNew<ZKDictionary>().autorelease();
    EXPECT_TRUE(archiver->writeObjectsToFile(chunks, path));
    EXPECT_EQ(folder.read("song.sar"), "ZKOA");

    chunks->setObjectForKey(ZKNumber::createWithInt(3), "VRSN"_zk);
    chunks->setObjectForKey(ZKNumber::createWithInt(7), "DATA"_zk);
    chunks->setObjectForKey("text"_zk, "INFO"_zk);
    chunks->setObjectForKey(dataOf(""), "MIDI"_zk);
    EXPECT_TRUE(archiver->writeObjectsToFile(chunks, path));
    // Behind ZKOA a chunk has its four-letter key, a big-endian length and its content. The number
    // under VRSN is stored as four raw bytes, while the one under DATA becomes a full archive of
    // 0x33 = 51 bytes, the one spelled out in the first test. Text has no terminator.
    EXPECT_EQ(folder.read("song.sar"),
              fromHex("5A 4B 4F 41 56 52 53 4E 00 00 00 04 00 00 00 03 44 41 54 41 00 00 00 33") +
                  archiveOf(ZKNumber::createWithInt(7)) + "INFO" + fromHex("00 00 00 04") + "textMIDI" +
                  fromHex("00 00 00 00"));
    EXPECT_EQ(folder.count(), 1U);
}

TEST_F(ZKArchiverFileTest, RefusesOddChunks) {
    folder.write("song.sar", "old");
    const struct {
        ZKObject* key;
        ZKObject* value;
        const char* raised;
    } cases[] = {
        {ZKNumber::createWithInt(1), "x"_zk,
         "ZKCodingException: ZKArchiver::writeObjectsToFile: All keys have to be strings"},
        {"KEY"_zk, "x"_zk,
         "ZKCodingException: ZKArchiver::writeObjectsToFile: All keys have to be strings of a length of 4 ascii "
         "chars."},
        {"VRSN"_zk, "x"_zk, "ZKCodingException"},
    };
    for (const auto& [key, value, raised] : cases) {
        // The good INFO chunk comes first, so the refusal strikes with a valid chunk ahead of it,
        // and the old file must still be untouched.
        ZKDictionary* objects = ZKDictionary::createWithObjectsAndKeys("first"_zk, "INFO"_zk, value, key);
        EXPECT_EQ(raisedBy([&] { archiver->writeObjectsToFile(objects, path); }), raised);
        EXPECT_EQ(folder.read("song.sar"), "old");
    }
}

TEST_F(ZKArchiverFileTest, KeepsTheOldFileWhenAnObjectCannotBeWritten) {
    folder.write("song.sar", "old");
    SampleRecord* broken = SampleRecord::create([](auto*, ZKCoder* coder) { coder->setFailureReason("No wave."_zk); });
    ZKList* list = ZKList::createWithObjects(SampleRecord::create(), broken);
    internal::CaptureStdout();
    EXPECT_EQ(archiver->getDataForRootObject(list), nullptr);
    EXPECT_FALSE(archiver->writeRootObjectToFile(list, path));
    EXPECT_FALSE(archiver->writeObjectsToFile(
        ZKDictionary::createWithObjectsAndKeys("good"_zk, "INFO"_zk, list, "DATA"_zk), path));
    EXPECT_THAT(internal::GetCapturedStdout(), HasSubstr("No wave."));
    EXPECT_EQ(textOf(archiver->getFailureReason()), "No wave.");
    EXPECT_EQ(folder.read("song.sar"), "old");
    EXPECT_EQ(folder.count(), 1U);

    // The next coding begins anew.
    EXPECT_TRUE(archiver->writeRootObjectToFile(SampleRecord::create(), path));
    EXPECT_EQ(folder.read("song.sar"), archiveOf(SampleRecord::create()));
}

TEST_F(ZKArchiverFileTest, KeepsTheOldFileOnAFullDisk) {
    ZKDictionary* chunks = ZKDictionary::createWithObjectsAndKeys(ZKData::createWithLength(100'000), "DATA"_zk);
    folder.write("song.sar", "old");
    // 100,000 bytes cannot fit into the 50,000 the child allows itself. && lets the second kind of
    // save be tried once the first has failed as expected.
    Child child([&] {
        limitFileSize(50'000);
        return !archiver->writeObjectsToFile(chunks, path) && !archiver->writeRootObjectToFile(chunks, path);
    });
    EXPECT_TRUE(child.succeeds());
    EXPECT_EQ(folder.read("song.sar"), "old");
    EXPECT_EQ(folder.count(), 1U);
}

TEST_F(ZKArchiverFileTest, LeavesAWholeFileWhenItIsKilled) {
    const auto save = [&](int32_t version) {
        ZKDictionary* chunks = ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithInt(version), "VRSN"_zk,
                                                                      ZKData::createWithLength(300'000), "DATA"_zk);
        return archiver->writeObjectsToFile(chunks, path);
    };
    // Gives the first child a complete file to replace, so there is one to read however early the
    // kill comes.
    ASSERT_TRUE(save(1));
    ChildSteps steps;
    for (int delay = 0; delay < 40; ++delay) {
        Child child([&] {
            ZKPoolScope childPool;
            for (int32_t version = 2; save(version); ++version)
                steps.add();
            return false;
        });
        steps.waitForOne();
        // The wait grows from 0 to 19.5 ms, so the kills fall at different points of a save.
        usleep(static_cast<useconds_t>(500 * delay));
        child.kill();
        ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
        ASSERT_TRUE(unarchiver->getNumberForChunk("VRSN"_zk, path));
        ASSERT_EQ(unarchiver->getDataForChunk("DATA"_zk, path)->getLength(), 300'000);
    }
}

TEST_F(ZKArchiverFileTest, NamesTheSiblingOfAPath) {
    // The last character becomes a minus, or a plus where it already is a minus, so the result
    // differs from the path itself and stays in the same folder.
    for (const auto& [name, sibling] : {std::pair("take.sar", "take.sa-"), std::pair("take-", "take+")})
        EXPECT_EQ(textOf(archiver->getSecureFilePath(pathOf(folder / name))), folder / sibling);
}

} // namespace
