#include "SampleSounds.h"
#include "ZKAudio/SoundFiles/ZKSoundFileWriter.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "tests/Platform/Child.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

void writeSound(const SampleSound& sound, const std::string& path, int32_t sampleFormat,
                ZKDictionary* chunks = nullptr) {
    const auto channels = sound.toFloats();
    std::vector<const float*> buffers;
    for (const auto& channel : channels)
        buffers.push_back(channel.data());
    const auto channelCount = static_cast<int32_t>(buffers.size());
    ZKSoundFileWriter* writer = ZKSoundFileWriter::writerForFormat(
        pathOf(path), ZKSoundFileWAVE, channelCount > 2 ? channelCount | ZKAudioBus : channelCount,
        sound.sampleRate + 0.9, sampleFormat, chunks);
    writer->writeSamples(buffers.data(), static_cast<int32_t>(channels.front().size()));
    writer->close();
}

TEST(ZKSoundFileWAVEWriter, WritesWhatOtherProgramsRead) {
    constexpr struct {
        int32_t sampleFormat;
        int32_t bits;
    } formats[] = {{ZKAudioInt16, 16}, {ZKAudioInt24LittleEndian, 24}, {ZKAudioInt32, 32}, {ZKAudioFloat32, 32}};
    constexpr struct {
        int32_t channelCount;
        int32_t sampleRate;
        int32_t frameCount;
    } shapes[] = {{1, 8000, 1}, {2, 44100, 40001}, {6, 192000, 999}};

    const TestFolder folder;
    for (const auto& format : formats) {
        for (const auto& shape : shapes) {
            ZKPoolScope pool;
            const SampleSound sound =
                makeSampleSound(format.bits, shape.channelCount, shape.sampleRate, shape.frameCount);
            writeSound(sound, folder / "file.wav", format.sampleFormat);
            for (const std::string program :
                 {"sox -D -V1 file.wav -b 32 -e signed read.au", "sndfile-convert -pcm32 file.wav read.au",
                  "ffmpeg -v error -y -i file.wav -c:a pcm_s32be read.au"}) {
                const bool roundsFloats = program.starts_with("sndfile");
                if (format.sampleFormat == ZKAudioFloat32 && roundsFloats)
                    continue;
                runProgram("cd " + folder.path() + " && " + program);
                EXPECT_EQ(SampleSound::fromAu(folder.read("read.au"), format.bits), sound) << program;
            }
        }
    }
}

TEST(ZKSoundFileWAVEWriter, WritesTheShortestHeader) {
    const TestFolder folder;
    ZKPoolScope pool;
    const SampleSound sound{16, 44100, {{1, 2}, {-1, -2}}};
    writeSound(sound, folder / "file.wav", ZKAudioInt16);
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
    getChunks(original)->removeObjectForKey("ZKSoundFileTimeAndScaleChunk"_zk); // is read, never written
    EXPECT_EQ(getChunks(copy)->getCount(), getChunks(original)->getCount());
    for (ZKObject* key : *getChunks(original)->getKeys())
        EXPECT_EQ(describe(getChunks(copy)->getObjectForKey(key)), describe(getChunks(original)->getObjectForKey(key)));

    const std::string copied = folder.read("copy.wav");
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
    ZKList* emptyEntry = ZKList::createWithObjects(ZKNew<ZKDictionary>().autorelease());
    ZKDictionary* chunks = ZKDictionary::createWithObjectsAndKeys(
        dictionaryWith(emptyEntry, "regions"), "regionList"_zk, emptyEntry, "cuePoints"_zk, emptyEntry, "dataList"_zk);
    writeSound({16, 44100, {{1, 2, 3}}}, folder / "file.wav", ZKAudioInt16, dictionaryWith(chunks, "chunks"));
    ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "file.wav"));
    ASSERT_TRUE(file);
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
    EXPECT_EQ(folder.count(), 0u);
}

TEST(ZKSoundFileWAVEWriter, TellsThatTheDiskIsFull) {
    const TestFolder folder;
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
                return exception->hasName("ZKSoundFileCannotWriteFileException");
            }
        });
        return child.succeeds();
    };
    EXPECT_TRUE(fails(20)); // the header
    EXPECT_TRUE(fails(50)); // the sound
    EXPECT_TRUE(fails(60)); // what stands beside it: the sound is there
    ZKPoolScope pool;
    EXPECT_EQ(readSampleSound(folder / "file.wav"), (SampleSound{16, 44100, {{1, 2, 3, 4}}}));
    EXPECT_FALSE(fails(1000));
}

} // namespace
