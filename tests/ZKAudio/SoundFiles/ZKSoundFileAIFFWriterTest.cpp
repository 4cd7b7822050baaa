/*
 * Checks the writing of AIFF files byte by byte, by reading them back and through other programs;
 * SND files share the tests for refused formats and for a full disk. Small sounds go into a
 * temporary folder, and their bytes, samples or chunks are compared with what is expected. One
 * test takes the info dictionary of an existing file along into a copy, so reader and writer are
 * tested together there.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileAIFFWriter.h"
#include "SampleAIFF.h"
#include "SamplePrograms.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileAIFFReader.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "tests/Platform/Child.h"

#include <gtest/gtest.h>

namespace {

TEST(ZKSoundFileAIFFWriter, WritesWhatOtherProgramsRead) {
    expectOthersToRead(ZKSoundFileAIFF, ".aiff",
                       {{ZKAudioInt16LittleEndian, 16}, {ZKAudioInt24, 24}, {ZKAudioInt32, 32}, {ZKAudioFloat32, 32}});
}

TEST(ZKSoundFileAIFFWriter, WritesIntegersAndFloats) {
    const TestFolder folder;
    ZKPoolScope pool;
    // The FORM length 0x36 is 54: 4 for the type, 26 for COMM and 24 for SSND. Samples are
    // interleaved by frame: 1, -1, 2, -2.
    writeSampleSound({16, 48000, {{1, 2}, {-1, -2}}}, folder / "file", ZKSoundFileAIFF, ZKAudioInt16);
    EXPECT_EQ(folder.read("file"),
              fromHex("46 4F 52 4D 00 00 00 36 41 49 46 46 43 4F 4D 4D 00 00 00 12 00 02 00 00 00 02 00 10 40 0E BB 80 "
                      "00 00 00 00 00 00 53 53 4E 44 00 00 00 10 00 00 00 00 00 00 00 00 00 01 FF FF 00 02 FF FE"));
    // The bytes are signed although the sample format is unsigned: 64 and -64 come out as 3F and
    // C1, which are 63 and -63.
    writeSampleSound({8, 1, {{64, -64}}}, folder / "file", ZKSoundFileAIFF, ZKAudioUInt8);
    EXPECT_EQ(folder.read("file"),
              fromHex("46 4F 52 4D 00 00 00 30 41 49 46 46 43 4F 4D 4D 00 00 00 12 00 01 00 00 00 02 00 08 3F FF 80 00 "
                      "00 00 00 00 00 00 53 53 4E 44 00 00 00 0A 00 00 00 00 00 00 00 00 3F C1"));
    // Floats need the AIFC form, whose COMM also names the encoding: 18 + 4 + 16 bytes make 0x26.
    // Full scale is 1 << 31, so 1 << 30 becomes 0.5, or 3F 00 00 00.
    writeSampleSound({32, 44100, {{1 << 30}}}, folder / "file", ZKSoundFileAIFF, ZKAudioFloat32);
    EXPECT_EQ(folder.read("file"), fromHex("46 4F 52 4D 00 00 00 46 41 49 46 43 43 4F 4D 4D 00 00 00 26 00 01 00 00 00 "
                                           "01 00 20 40 0E AC 44 00 00 00 00 00 00 ") +
                                       "fl3232-bit Floating SSND" +
                                       fromHex("00 00 00 0C 00 00 00 00 00 00 00 00 3F 00 00 00"));
}

TEST(ZKSoundFileAIFFWriter, EncodesEverySampleRate) {
    // 0x3FFFFFFF has 30 bits set, so a mantissa that lost one of them would not come back equal.
    for (int32_t sampleRate : {2, 3, 8000, 44100, 192000, 0x3FFFFFFF}) {
        uint8_t bytes[10];
        ZKSoundFileAIFFWriter::integerToExtended(sampleRate, bytes);
        EXPECT_EQ(ZKSoundFileAIFFReader::extendedToInteger(bytes), sampleRate);
    }
}

TEST(ZKSoundFileAIFFWriter, RefusesOtherSampleFormats) {
    const TestFolder folder;
    ZKPoolScope pool;
    for (int32_t fileFormat : {ZKSoundFileAIFF, ZKSoundFileSND})
        for (int32_t sampleFormat : {4, 20, 70, 72, 9999})
            EXPECT_FALSE(ZKSoundFile::soundFileForWriting(pathOf(folder / "file"), fileFormat, 1, 44100, sampleFormat));
    // SND refuses the floats that AIFF takes. None of the refused calls may leave a file behind.
    EXPECT_FALSE(ZKSoundFile::soundFileForWriting(pathOf(folder / "file"), ZKSoundFileSND, 1, 44100, ZKAudioFloat32));
    EXPECT_EQ(folder.count(), 0u);
}

TEST(ZKSoundFileAIFFWriter, TellsThatTheDiskIsFull) {
    const TestFolder folder;
    const SampleSound sound{16, 44100, {{1, 2, 3, 4}}};
    // False can also mean an exception of another name, which is why the file is read back after
    // the run that has room enough.
    const auto fails = [&](int32_t fileFormat, rlim_t freeLength) {
        Child child([&] {
            limitFileSize(freeLength);
            ZKPoolScope pool;
            try {
                writeSampleSound(sound, folder / "file", fileFormat, ZKAudioInt16);
                return false;
            } catch (ZKException* exception) {
                return exception->hasName("ZKSoundFileCannotWriteFileException");
            }
        });
        return child.succeeds();
    };
    for (int32_t fileFormat : {ZKSoundFileAIFF, ZKSoundFileSND}) {
        EXPECT_TRUE(fails(fileFormat, 20)); // the header
        // The AIFF header takes 54 bytes and the four samples 8 more, so a limit of 60 lets the
        // header through and cuts the samples.
        EXPECT_TRUE(fails(fileFormat, fileFormat == ZKSoundFileAIFF ? 60 : 30));
        EXPECT_FALSE(fails(fileFormat, 1000));
        EXPECT_EQ(readSampleSound(folder / "file"), sound);
    }
}

TEST(ZKSoundFileAIFFWriter, KeepsInstrumentAndRegions) {
    const TestFolder folder;
    ZKPoolScope pool;
    ZKSoundFile* original = ZKSoundFile::soundFileWithPath(pathOf(folder.write("file.aiff", makeRichAIFF())));
    ASSERT_TRUE(original);
    // The sound of 24 bits ends at an odd place.
    for (const SampleSound& sound : {SampleSound{16, 44100, {{1, 2, 3}}}, SampleSound{24, 44100, {{1, 2, 3}}}}) {
        writeSampleSound(sound, folder / "copy.aiff", ZKSoundFileAIFF, sound.bits == 16 ? ZKAudioInt16 : ZKAudioInt24,
                         original->getInfoDictionary());
        ZKSoundFile* copy = ZKSoundFile::soundFileWithPath(pathOf(folder / "copy.aiff"));
        ASSERT_TRUE(copy);
        // The two files have separate chunk objects, so their descriptions are compared.
        const auto get = [](ZKSoundFile* file, ZKString* key) {
            return describe(
                file->getInfoDictionary()->getObjectForKey<ZKDictionary>("chunks"_zk)->getObjectForKey(key));
        };
        for (ZKString* key : {"ZKSoundFileInstrumentChunk"_zk, "regionList"_zk})
            EXPECT_EQ(get(copy, key), get(original, key));
        // Three samples of 24 bits are 9 bytes. The length in the header must still cover
        // everything after the first 8 bytes of the file.
        EXPECT_EQ(folder.read("copy.aiff").substr(4, 4),
                  bigEndian(static_cast<uint32_t>(folder.read("copy.aiff").size() - 8)));
        expectOthersToFind(sound, folder, "copy.aiff", false);
    }
}

} // namespace
