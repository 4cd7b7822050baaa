/*
 * Checks how two kinds of chunk are turned into objects and back, with contents given as bytes in
 * hexadecimal. The time and scale chunk is only read here, from its WAVE and its AIFF layout; the
 * instrument chunk is written into a file, compared and read again. Results are compared through
 * their descriptions, which also show when no chunk came out.
 */
#include "SampleSounds.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileInstrumentChunk.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileTimeAndScaleChunk.h"

#include <gtest/gtest.h>

namespace {

TEST(ZKSoundFileTimeAndScaleChunk, UnderstandsBothForms) {
    // Both numbers are big-endian: version 1, then 8 beats.
    const std::string versionTo8Beats = fromHex("00 00 00 01 00 00 00 08 ");
    // Filler after the fields that are tested. With it the content is 8 + 10 + 66 = 84 bytes long.
    const std::string rest(66, 'x');
    const struct {
        int32_t fileFormat;
        // The key is the root note within its octave: 0x39 is 57, and 57 - 4 * 12 = 9; 0x32 is 50,
        // which gives 2. WAVE has the lower number of the signature first, AIFF the upper one.
        std::string content;
        // A sound that is no loop has Beats:0 even if the file counts some, as the second WAVE
        // case does with 4. A WAVE content of 23 bytes is one short of the layout and gives no
        // chunk.
        std::string expected;
    } cases[] = {
        // flags, root note, two unknown fields, beats, signature, tempo
        {ZKSoundFileWAVE, fromHex("02 00 00 00 39 00 00 00 00 00 00 00 08 00 00 00 04 00 03 00 00 00 00 00"),
         "Key:9 Gen:3 Sig:3/4 Beats:8 Loop:YES"},
        {ZKSoundFileWAVE, fromHex("01 00 00 00 3C 00 00 00 00 00 00 00 04 00 00 00 04 00 04 00 00 00 00 00"),
         "Key:0 Gen:0 Sig:4/4 Beats:0 Loop:NO"},
        {ZKSoundFileWAVE, std::string(23, '\0'), "(none)"},
        // version, beats, root note, scale, signature, kind of loop
        {ZKSoundFileAIFF, versionTo8Beats + fromHex("00 32 00 01 00 03 00 04 00 01") + rest,
         "Key:2 Gen:1 Sig:3/4 Beats:8 Loop:YES"},
        {ZKSoundFileAIFF, versionTo8Beats + fromHex("00 32 00 04 00 03 00 04 00 02") + rest,
         "Key:2 Gen:3 Sig:3/4 Beats:0 Loop:NO"},
        {ZKSoundFileAIFF, versionTo8Beats + fromHex("00 32 00 03 00 03 00 04 00 01") + rest,
         "Key:0 Gen:0 Sig:3/4 Beats:8 Loop:YES"},
        {ZKSoundFileAIFF, std::string(88, '\0'), "(none)"},
        {ZKSoundFileSND, std::string(24, '\0'), "(none)"},
    };
    ZKPoolScope pool;
    for (const auto& [fileFormat, content, expected] : cases)
        EXPECT_EQ(describe(ZKSoundFileTimeAndScaleChunk::chunkWithData(fileFormat, dataOf(content))), expected);
}

TEST(ZKSoundFileInstrumentChunk, HasAFormForEachKindOfFile) {
    // The seven values all differ, so two that were swapped would show.
    constexpr const char* description = "BN:-1 FT:2 RN:3/4 LV:5 HV:6 G:-7";
    const struct {
        int32_t fileFormat;
        // Its length decides about padding in WAVE: 2 + 8 + 7 is odd, so a zero byte follows and
        // the length says 8; 1 + 8 + 7 is even, and the length stays 7.
        std::string before; // what stands in the file already
        std::string written;
    } cases[] = {
        {ZKSoundFileWAVE, "ab", fromHex("69 6E 73 74 08 00 00 00 FF 02 F9 03 04 05 06 00")},
        {ZKSoundFileWAVE, "a", fromHex("69 6E 73 74 07 00 00 00 FF 02 F9 03 04 05 06")},
        {ZKSoundFileAIFF, "ab", fromHex("49 4E 53 54 00 00 00 14 FF 02 03 04 05 06 FF F9 ") + std::string(12, '\0')},
    };
    ZKPoolScope pool;
    for (const auto& [fileFormat, before, written] : cases) {
        ZKSoundFileInstrumentChunk* chunk =
            ZKSoundFileInstrumentChunk::chunkWithValues(fileFormat, -1, 2, 3, 4, 5, 6, -7);
        ZKData* data = dataOf(before);
        const ZKRef<ZKFile> file = ZKNew<ZKFile>();
        file->setDataForAppending(data);
        // AIFF numbers are big-endian: the length 20 is written as 00 00 00 14, where WAVE writes
        // 08 00 00 00 for 8.
        file->setSwapsBytes(fileFormat == ZKSoundFileAIFF);
        // The result counts the chunk's name, its length and the padding: 16, 15 and 28 bytes.
        EXPECT_EQ(chunk->writeToFile(file, fileFormat), static_cast<int32_t>(written.size()));
        file->close();
        EXPECT_EQ(bytesOf(data), before + written);
        // Reading starts after the 8 bytes of name and length, and takes the WAVE content with or
        // without its padding.
        EXPECT_EQ(describe(ZKSoundFileInstrumentChunk::chunkWithData(fileFormat, dataOf(written.substr(8)))),
                  description);
        EXPECT_FALSE(ZKSoundFileInstrumentChunk::chunkWithData(fileFormat, dataOf("short")));
    }
}

TEST(ZKSoundFileInstrumentChunk, AnswersItsValuesByKey) {
    ZKPoolScope pool;
    // Held as a ZKObject, so the values are reached by key alone.
    ZKObject* chunk = ZKSoundFileInstrumentChunk::chunkWithValues(ZKSoundFileWAVE, 60, 0, 0, 127, 1, 127, 0);
    EXPECT_EQ(describe(chunk->getValueForKey("baseNote"_zk)), "60");
    EXPECT_EQ(describe(chunk->getValueForKey("highNote"_zk)), "127");
}

} // namespace
