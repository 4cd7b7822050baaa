/*
 * Makes small intact archives and feeds damaged copies of them to a reader. Helpers produce the
 * copies: cut short at each length, with a bit turned in one byte, or with four bytes replaced by
 * a number from a fixed set. Four of the tests wrap their decoding in a lambda named read, prove
 * first that it accepts the intact archive, and then hand it to the helpers. The last test builds
 * its archives by hand instead, naming one class after another with values that need not suit it.
 */
#include "tests/ZKFoundation/Archives/SampleRecord.h"
#include "tests/ZKFoundation/Runtime/SampleClasses.h"

#include <gtest/gtest.h>
#include <sanitizer/lsan_interface.h>

// Archives that were cut or changed on their way. A reader answers something honest or nothing; the sanitizers watch
// the rest.

namespace {

using Reader = std::function<void(const std::string& damaged)>;

// Passes each proper beginning, the empty one included, but not the whole: "abc" gives "", "a" and
// "ab".
void cutEverywhere(const std::string& bytes, const Reader& read) {
    for (size_t length = 0; length < bytes.size(); ++length)
        read(bytes.substr(0, length));
}

// Each copy differs from the original in a single byte, which is put back before the next place
// has its turn. Mask 4, for example, makes 'e' (0x65) of 'a' (0x61).
void turnBits(const std::string& bytes, std::initializer_list<int> masks, const Reader& read) {
    std::string damaged = bytes;
    for (size_t place = 0; place < bytes.size(); ++place) {
        for (const int mask : masks) {
            damaged[place] = static_cast<char>(bytes[place] ^ mask);
            read(damaged);
        }
        damaged[place] = bytes[place];
    }
}

// Goes on byte by byte, not in steps of four, so a number is hit wherever it starts. With the high
// byte first, the values are the largest 32-bit integer, -1, the smallest, 0 and 1048576. Adding 4
// to the place, rather than subtracting it from the size, keeps inputs shorter than four bytes
// from wrapping around.
void writeNumbersEverywhere(const std::string& bytes, const Reader& read) {
    for (size_t place = 0; place + 4 <= bytes.size(); ++place)
        for (const char* number : {"7F FF FF FF", "FF FF FF FF", "80 00 00 00", "00 00 00 00", "00 10 00 00"}) {
            std::string damaged = bytes;
            read(damaged.replace(place, 4, fromHex(number)));
        }
}

class ArchiveDamageTest : public testing::Test {
protected:
    // The log is silent for the length of one test and comes back in the destructor, so that later
    // tests have it again.
    ArchiveDamageTest() { ZKLogOff(); }
    ~ArchiveDamageTest() override { ZKLogOn(); }

    ZKPoolScope pool;
};

TEST_F(ArchiveDamageTest, BinaryGraph) {
    ZKRef<ZKString> text = ZKNew<ZKString>();
    text->appendString(ZKString::createWithUTF8String("Größe ♪"));
    ZKStorage* storage = ZKNew<ZKStorage>().autorelease();
    storage->setRefersToElements(false);
    storage->setEncoding(1);
    for (int32_t number : {7, -8})
        storage->addElement(&number);
    ZKList* list =
        ZKList::createWithObjects(text, ZKNumber::createWithInt(7), ZKNumber::createWithDouble(0.5),
                                  ZKValue::createWithRect(1, 2, 3, 4), storage, ZKNew<SampleKnob>(), ZKNull::getNull());
    const std::string archive = archiveOf(
        ZKDictionary::createWithObjectsAndKeys(list, "list"_zk, dataOf("abc"), "data"_zk, ZKNew<ZKDate>(), "date"_zk));

    const auto read = [](const std::string& damaged) {
        // A pool for each attempt lets its objects go before the next one, instead of gathering
        // those of all attempts in the pool of the fixture.
        ZKPoolScope readerPool;
        ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
        unarchiver->setAllowedClassnames(ZKList::createWithObjects("SampleKnob"_zk));
        ZKObject* root = unarchiver->getRootObjectForData(dataOf(damaged));
        // Null has to come with a reason, except for empty input, where null alone will do.
        EXPECT_TRUE(root || unarchiver->getFailureReason() || damaged.empty());
        // Describing the root makes use of the decoded objects, which gives the sanitizers more to
        // watch than decoding alone.
        if (root)
            root->getObjectDescription();
        return root != nullptr;
    };
    EXPECT_TRUE(read(archive));
    // A cut archive must fail, whereas the results for turned bits and written numbers are
    // ignored: a changed letter in a text, for instance, can still leave a readable archive.
    cutEverywhere(archive, [&](const std::string& damaged) { EXPECT_FALSE(read(damaged)); });
    turnBits(archive, {1, 2, 4, 8, 16, 32, 64, 128}, read);
    writeNumbersEverywhere(archive, read);
}

TEST_F(ArchiveDamageTest, ChunkFile) {
    const TestFolder folder;
    ZKFilePath* path = pathOf(folder / "song.sar");
    ASSERT_TRUE(ZKNew<ZKArchiver>()->writeObjectsToFile(
        ZKDictionary::createWithObjectsAndKeys("x"_zk, "INFO"_zk, ZKNull::getNull(), "DATA"_zk), path));
    const std::string archive = folder.read("song.sar");

    // Each attempt overwrites song.sar, which is why the intact bytes were read into memory
    // before.
    const auto read = [&](const std::string& damaged) {
        ZKPoolScope readerPool;
        folder.write("song.sar", damaged);
        try {
            return ZKNew<ZKUnarchiver>()->decodeObjectForChunk("DATA"_zk, path) != nullptr;
        } catch (ZKException* exception) {
            // Failing by exception is fine, but only with one of these two names; another one
            // fails the test.
            EXPECT_TRUE(exception->hasName("ZKCodingException") ||
                        exception->hasName("ZKUnsupportedFileFormatException"));
            return false;
        }
    };
    EXPECT_TRUE(read(archive));
    cutEverywhere(archive, [&](const std::string& damaged) { EXPECT_FALSE(read(damaged)); });
    writeNumbersEverywhere(archive, read);
}

TEST_F(ArchiveDamageTest, KeyedArchives) {
    ZKRef<SampleKnob> knob = ZKNew<SampleKnob>();
    knob->setTitle("Level"_zk);
    ZKList* sample = ZKList::createWithObjects(knob, ZKNumber::createWithInt(7));
    for (int32_t format :
         {ZKKeyValueArchiver::XMLPropertyList, ZKKeyValueArchiver::TextPropertyList, ZKKeyValueArchiver::BinaryGraph}) {
        ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
        archiver->setOutputFormat(format);
        const std::string archive = bytesOf(archiver->getDataForRootObject(sample));

        // An exception and a null root count alike here, as false.
        const auto read = [](const std::string& damaged) {
            ZKPoolScope readerPool;
            ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
            unarchiver->setAllowedClassnames(ZKList::createWithObjects("SampleKnob"_zk));
            try {
                ZKObject* root = unarchiver->getRootObjectForData(dataOf(damaged));
                if (root)
                    root->getObjectDescription();
                return root != nullptr;
            } catch (ZKException*) {
                return false;
            }
        };
        EXPECT_TRUE(read(archive));
        // Unlike in the other tests, a cut archive may still be read here; the result is ignored,
        // and what counts is that the reader comes back.
        cutEverywhere(archive, read);
        turnBits(archive, {1, 4, 16}, read);
    }
}

TEST_F(ArchiveDamageTest, UndoSteps) {
    const ZKRef<SampleKnob> knob = ZKNew<SampleKnob>();
    const ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
    // Closing the frame in each round keeps the two registrations apart, as steps of their own.
    for (int32_t step = 0; step < 2; ++step) {
        undoManager->registerUndoOn<&SampleKnob::setTitle>(knob, "Level"_zk);
        undoManager->setActionName("Rename"_zk);
        undoManager->closeCurrentFrame();
    }
    const std::string archive = archiveOf(undoManager);

    const auto read = [](const std::string& damaged) {
        // Stands before the pool and so is destroyed after it, which also covers what is allocated
        // while the pool is emptied.
        const __lsan::ScopedDisabler circlesMayStay; // a damaged call can have itself for a target
        ZKPoolScope readerPool;
        auto* decoded = ZKCast<ZKUndoManager>(ZKNew<ZKUnarchiver>()->getRootObjectForData(dataOf(damaged)));
        if (!decoded)
            return false;
        // Decoding alone would not run the archived calls, so they are undone and redone here,
        // with whatever targets and arguments the damage left them.
        decoded->getDebugDescription();
        decoded->undo();
        decoded->redo();
        decoded->isEdited();
        return true;
    };
    EXPECT_TRUE(read(archive));
    cutEverywhere(archive, [&](const std::string& damaged) { EXPECT_FALSE(read(damaged)); });
    turnBits(archive, {1, 2, 4, 8, 128}, read);
    writeNumbersEverywhere(archive, read);
}

// Tries each class in the table with no values, with integers, with characters, and with four zero
// bytes followed by -1. Nothing is expected of the result; the test passes if no attempt crashes
// or throws.
TEST_F(ArchiveDamageTest, ObjectsThatNobodyArchives) {
    for (const ZKClassTable* table = ZKClassTable::getFirst(); table; table = table->getNext())
        for (const char* values : {"", "i1 i1 i1 i1", "cY cY cY", "b00000000 i-1"}) {
            ZKPoolScope readerPool;
            if (table == &readerPool->getClassTable())
                continue; // one that nobody ends would collect what this test leaves
            ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
            unarchiver->setAllowedClassnames(ZKList::createWithObjects(ZKString::createWithCString(table->getName())));
            // With SampleKnob and the third set, the text is "i1 i1 i1 i1 *SampleKnob i1 i1 cY cY
            // cY", which items turns into the bytes of a stream.
            const std::string archive = std::string("i1 i1 i1 i1 *") + table->getName() + " i1 i1 " + values;
            unarchiver->getRootObjectForData(dataOf(items(archive)));
        }
}

} // namespace
