/*
 * Writes WAVE files and checks them from three sides: other programs read them, their bytes are
 * compared with a header written out by hand, and the reader opens them again to show which parts
 * of the dictionary came through. The remaining tests are about failure. A sample format that
 * cannot be written gives no file object, while a missing folder or a full disk throws a
 * ZKException with the path and the reason.
 */
#include "SamplePrograms.h"
#include "SampleSounds.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "tests/Platform/Child.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

// Takes the whole info dictionary, in which the entry "chunks" holds the known chunks. Without one
// only the sound is written.
void writeSound(const SampleSound& sound, const std::string& path, int32_t sampleFormat,
                ZKDictionary* chunks = nullptr) {
    writeSampleSound(sound, path, ZKSoundFileWAVE, sampleFormat, chunks);
}

TEST(ZKSoundFileWAVEWriter, WritesWhatOtherProgramsRead) {
    expectOthersToRead(ZKSoundFileWAVE, ".wav",
                       {{ZKAudioInt16, 16}, {ZKAudioInt24LittleEndian, 24}, {ZKAudioInt32, 32}, {ZKAudioFloat32, 32}});
}

TEST(ZKSoundFileWAVEWriter, WritesTheShortestHeader) {
    const TestFolder folder;
    ZKPoolScope pool;
    // Given channel by channel but stored frame by frame, so the sound becomes 1, -1, 2, -2.
    const SampleSound sound{16, 44100, {{1, 2}, {-1, -2}}};
    writeSound(sound, folder / "file.wav", ZKAudioInt16);
    // The first length is 0x2C = 44, the 52 bytes of the file without the first eight. The bytes
    // per second are 0x2B110 = 176400, or 44100 frames of four bytes.
    EXPECT_EQ(folder.read("file.wav"),
              fromHex("52 49 46 46 2C 00 00 00 57 41 56 45 66 6D 74 20 10 00 00 00 01 00 02 00 44 AC 00 00 10 B1 02 00 "
                      "04 00 10 00 64 61 74 61 08 00 00 00 01 00 FF FF 02 00 FE FF"));
}

TEST(ZKSoundFileWAVEWriter, KeepsWhatStandsBesideTheSound) {
    const TestFolder folder;
    ZKPoolScope pool;
    ZKSoundFile* original = ZKSoundFile::soundFileWithPath(pathOf(folder.write("file.wav", makeRichWave())));
    ASSERT_TRUE(original);
    // The sound ends at an odd place.
    writeSound({8, 44100, {{0, 1, 2}}}, folder / "copy.wav", ZKAudioInt8, original->getInfoDictionary());
    ZKSoundFile* copy = ZKSoundFile::soundFileWithPath(pathOf(folder / "copy.wav"));
    ASSERT_TRUE(copy);
    const auto getChunks = [](ZKSoundFile* file) {
        return file->getInfoDictionary()->getObjectForKey<ZKDictionary>("chunks"_zk);
    };
    // Removed only after the copy was written, so the writer was given it too.
    getChunks(original)->removeObjectForKey("ZKSoundFileTimeAndScaleChunk"_zk); // is read, never written
    // The loop below looks only at keys of the original, so the equal count is what shows that the
    // copy has no others.
    EXPECT_EQ(getChunks(copy)->getCount(), getChunks(original)->getCount());
    for (ZKObject* key : *getChunks(original)->getKeys())
        EXPECT_EQ(describe(getChunks(copy)->getObjectForKey(key)), describe(getChunks(original)->getObjectForKey(key)));

    const std::string copied = folder.read("copy.wav");
    // Three samples of 8 bits need a pad byte, or the chunks after them would begin at an odd
    // place.
    EXPECT_EQ(copied.size() % 2, 0u);
    EXPECT_EQ(copied.substr(4, 4), littleEndian(static_cast<uint32_t>(copied.size() - 8)));
    runProgram("sndfile-info " + folder / "copy.wav" + " > " + folder / "info");
    EXPECT_THAT(folder.read("info"), testing::HasSubstr("Cue "));
}

TEST(ZKSoundFileWAVEWriter, FillsInWhatADictionaryLacks) {
    const auto dictionaryWith = [](ZKObject* object, const char* key) {
        return ZKDictionary::createWithObjectsAndKeys(object, ZKString::createStaticWithConstCString(key));
    };
    const TestFolder folder;
    ZKPoolScope pool;
    // One empty dictionary in a list, which serves as the only region, cue point and data entry
    // alike.
    ZKList* emptyEntry = ZKList::createWithObjects(ZKNew<ZKDictionary>().autorelease());
    ZKDictionary* chunks = ZKDictionary::createWithObjectsAndKeys(
        dictionaryWith(emptyEntry, "regions"), "regionList"_zk, emptyEntry, "cuePoints"_zk, emptyEntry, "dataList"_zk);
    writeSound({16, 44100, {{1, 2, 3}}}, folder / "file.wav", ZKAudioInt16, dictionaryWith(chunks, "chunks"));
    ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "file.wav"));
    ASSERT_TRUE(file);
    // Missing numbers become 0, but stopFrame becomes 3, the length of the sound. An entry of
    // dataList without any text has nothing to write, so the list comes back empty.
    EXPECT_EQ(
        describe(file->getInfoDictionary()->getObjectForKey("chunks"_zk)),
        "{regionList: {regions: [{DigiDesign umid: <+16>, startFrame: 0, stopFrame: 3, syncFrame: 0, userTimeStamp: "
        "0, timeStamp: 0}]}, cuePoints: [{cuePointID: 0, cuePointPosition: 0}], dataList: []}");
}

TEST(ZKSoundFileWAVEWriter, RefusesOtherSampleFormats) {
    const TestFolder folder;
    ZKPoolScope pool;
    for (int32_t sampleFormat : {0, 3, 20, 70, 72, 9999})
        EXPECT_FALSE(
            ZKSoundFile::soundFileForWriting(pathOf(folder / "file.wav"), ZKSoundFileWAVE, 1, 44100, sampleFormat));
    // The format is refused before a file is made, so nothing is left behind.
    EXPECT_EQ(folder.count(), 0u);
}

TEST(ZKSoundFileWAVEWriter, TellsThatTheFolderIsMissing) {
    ZKPoolScope pool;
    try {
        writeSound({16, 44100, {{1}}}, "/none/file.wav", ZKAudioInt16);
        // Reached only if nothing was thrown.
        ADD_FAILURE();
    } catch (ZKException* exception) {
        EXPECT_EQ(textOf(exception->getName()), "ZKSoundFileCannotOpenFileException");
        EXPECT_EQ(textOf(exception->getReason()), "/none/file.wav: No such file or directory");
    }
}

TEST(ZKSoundFileWAVEWriter, TellsThatTheDiskIsFull) {
    const TestFolder folder;
    // Tells whether writing fails with the right exception once the file may not grow past
    // freeLength bytes. The limit is set in a child, so that this test can go on writing files
    // afterwards.
    const auto fails = [&](rlim_t freeLength) {
        Child child([&] {
            limitFileSize(freeLength);
            ZKPoolScope pool;
            ZKList* cuePoints = ZKList::createWithObjects(ZKNew<ZKDictionary>().autorelease());
            ZKDictionary* chunks = ZKDictionary::createWithObjectsAndKeys(cuePoints, "cuePoints"_zk);
            try {
                writeSound({16, 44100, {{1, 2, 3, 4}}}, folder / "file.wav", ZKAudioInt16,
                           ZKDictionary::createWithObjectsAndKeys(chunks, "chunks"_zk));
                return false;
            } catch (ZKException* exception) {
                return exception->hasName("ZKSoundFileCannotWriteFileException") &&
                       textOf(exception->getReason()) == folder / "file.wav" + ": File too large";
            }
        });
        return child.succeeds();
    };
    // The header ends at byte 44 and the four samples at byte 52, with the cue points behind them.
    // So 20, 50 and 60 each stop the writer in another part.
    EXPECT_TRUE(fails(20)); // the header
    EXPECT_TRUE(fails(50)); // the sound
    EXPECT_TRUE(fails(60)); // what stands beside it: the sound is there
    ZKPoolScope pool;
    // Reads what the attempt with 60 bytes left behind, and so has to come before the next one
    // writes the file anew.
    EXPECT_EQ(readSampleSound(folder / "file.wav"), (SampleSound{16, 44100, {{1, 2, 3, 4}}}));
    EXPECT_FALSE(fails(1000));
}

} // namespace
