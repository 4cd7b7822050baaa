/*
 * Files with the .snd header are read and written here, and checked against sox, sndfile-convert
 * and ffmpeg as well as against bytes put together by hand. The other programs cover the sample
 * formats, and the handmade headers cover offsets and lengths that do not fit the file. The last
 * test is about Sound Designer II, which is refused for reading and writing alike.
 */
#include "SampleAIFF.h"
#include "SamplePrograms.h"

#include <gtest/gtest.h>

namespace {

TEST(ZKSoundFileSNDReader, ReadsWhatOtherProgramsWrite) {
    // The option -D turns off the dither of sox, which would add noise where a conversion drops
    // bits.
    expectToReadFilesOf({{"sox -D in.au -b 8 -e signed out", 8, ZKAudioInt8},
                         {"sox -D in.au -b 16 out", 16, ZKAudioInt16},
                         {"sox -D in.au -b 24 out", 24, ZKAudioInt24},
                         {"sox -D in.au -b 32 out", 32, ZKAudioInt32},
                         {"sndfile-convert -pcms8 in.au out", 8, ZKAudioInt8},
                         {"sndfile-convert -pcm16 in.au out", 16, ZKAudioInt16},
                         {"sndfile-convert -pcm24 in.au out", 24, ZKAudioInt24},
                         {"sndfile-convert -pcm32 in.au out", 32, ZKAudioInt32},
                         {"ffmpeg -v error -y -i in.au -c:a pcm_s16be out", 16, ZKAudioInt16},
                         {"ffmpeg -v error -y -i in.au -c:a pcm_s24be out", 24, ZKAudioInt24}},
                        ".au", 8000);
}

TEST(ZKSoundFileSNDReader, TakesWhatIsThere) {
    constexpr const char* none = "(none)";
    const std::string samples = fromHex("40 00 C0 00");
    // The header has 24 bytes, the mark and five numbers of four, and two samples of two bytes
    // follow. An offset of 24 is therefore the first sample and one of 26 the second.
    const auto file = [&](uint32_t offset, uint32_t length, int32_t encoding, int32_t channelCount,
                          int32_t sampleRate = 44100) {
        return ".snd" + bigEndian(offset) + bigEndian(length) + bigEndian(encoding) + bigEndian(sampleRate) +
               bigEndian(channelCount) + samples;
    };
    // An empty text means that the file opens but has no sound, and none that it is refused.
    // Lengths are cut down to the whole frames that are there, so 3 bytes give one frame of two.
    // Where offset and length are both 0xFFFFFFFF, their sum would wrap around in 32 bits.
    const struct {
        const char* what;
        std::string bytes;
        std::string expected;
    } cases[] = {
        {"all", file(24, 4, 3, 1), "0.5 -0.5 "},
        {"the sound ends before the file", file(24, 2, 3, 1), "0.5 "},
        {"the sound begins later", file(26, 2, 3, 1), "-0.5 "},
        {"more than there is", file(24, 1000, 3, 1), "0.5 -0.5 "},
        {"a length that nobody knew", file(24, 0xFFFFFFFF, 3, 1), "0.5 -0.5 "},
        {"sound beyond the end", file(1000, 4, 3, 1), ""},
        {"sound far beyond the end", file(0xFFFFFFFF, 0xFFFFFFFF, 3, 1), ""},
        {"a frame that is not whole", file(24, 3, 3, 1), "0.5 "},
        {"floats", file(24, 4, 6, 1), none},
        {"u-law", file(24, 4, 1, 1), none},
        {"no channels", file(24, 4, 3, 0), none},
        {"more channels than there can be", file(24, 4, 3, 256), none},
        {"no sample rate", file(24, 4, 3, 1, 0), none},
        {"a negative sample rate", file(24, 4, 3, 1, -44100), none},
        {"no whole header", file(24, 4, 3, 1).substr(0, 23), none},
    };
    const TestFolder folder;
    for (const auto& [what, bytes, expected] : cases)
        EXPECT_EQ(describeSamples(folder.write("file.snd", bytes)), expected) << what;
}

TEST(ZKSoundFileSNDWriter, WritesWhatOtherProgramsRead) {
    // 16 bits are asked for as little endian, while this format stores the high byte first, so the
    // others read the right values only if the writer turns the bytes.
    expectOthersToRead(ZKSoundFileSND, ".au", {{ZKAudioInt16LittleEndian, 16}, {ZKAudioInt24, 24}, {ZKAudioInt32, 32}});
}

TEST(ZKSoundFileSNDWriter, WritesTheShortestHeader) {
    const TestFolder folder;
    ZKPoolScope pool;
    // The sound begins at 0x1C, or 28, behind the 24 bytes of the header and four spaces. Two
    // frames of two channels with two bytes each make the length of 8.
    writeSampleSound({16, 44100, {{1, 2}, {-1, -2}}}, folder / "file", ZKSoundFileSND, ZKAudioInt16);
    EXPECT_EQ(folder.read("file"), ".snd" + fromHex("00 00 00 1C 00 00 00 08 00 00 00 03 00 00 AC 44 00 00 00 02 20 20 "
                                                    "20 20 00 01 FF FF 00 02 FF FE"));
    // Replaces the first file. The samples 64 and -64 come out as 3F and C1, which are 63 and -63.
    writeSampleSound({8, 44100, {{64, -64}}}, folder / "file", ZKSoundFileSND, ZKAudioInt8);
    EXPECT_EQ(folder.read("file"), ".snd" + fromHex("00 00 00 1C 00 00 00 02 00 00 00 02 00 00 AC 44 00 00 00 01 20 20 "
                                                    "20 20 3F C1"));
}

// -- Sound Designer II

TEST(ZKSoundFileSDII, IsKnownAndRefused) {
    const TestFolder folder;
    ZKPoolScope pool;
    EXPECT_FALSE(ZKSoundFile::soundFileWithPath(pathOf(folder.write("file.sd2", std::string(1000, '\1')))));
    EXPECT_FALSE(ZKSoundFile::soundFileForWriting(pathOf(folder / "new.sd2"), ZKSoundFileSDII, ZKAudioMono, 44100,
                                                  ZKAudioInt16));
    // The one file is the sample that was to be read; the refused writing has left nothing behind.
    EXPECT_EQ(folder.count(), 1u);
}

} // namespace
