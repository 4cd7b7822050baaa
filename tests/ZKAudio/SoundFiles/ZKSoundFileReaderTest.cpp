#include "SampleAIFF.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <limits>

namespace {

TEST(ZKSoundFileReader, EndsWherePositionsEnd) {
    // Behind the greatest position stands a chunk that would be read again and again.
    constexpr int32_t greatestPosition = std::numeric_limits<int32_t>::max();
    const struct {
        std::string header;
        std::string chunk;
    } cases[] = {
        {"RIFF" + littleEndian(-1) + "WAVEdata" + littleEndian(greatestPosition),
         chunkBytes("fmt ", formatChunk(1, 1, 44100, 16).substr(8) + "1234")},
        {"FORM" + bigEndian(-1) + "AIFFSSND" + bigEndian(greatestPosition), commonChunk(1, 10, 16, "12")},
    };
    const TestFolder folder;
    for (const auto& [header, chunk] : cases) {
        std::filesystem::resize_file(folder.write("file", header), header.size() + greatestPosition);
        std::ofstream(folder / "file", std::ios::app) << chunk;
        EXPECT_EQ(describeSamples(folder / "file"), "(none)");
    }
}

TEST(ZKSoundFileReader, CountsNoFurtherThanPositions) {
    constexpr uintmax_t fileLength = uintmax_t{3} << 30;
    const TestFolder folder;
    ZKPoolScope pool;
    const std::string bytesOfOneChannel = fromHex("00 00 00 18 FF FF FF FF 00 00 00 02 00 00 AC 44 00 00 00 01");
    std::filesystem::resize_file(folder.write("file", ".snd" + bytesOfOneChannel), fileLength);
    ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "file"));
    ASSERT_TRUE(file);
    EXPECT_EQ(file->getSampleCount(), std::numeric_limits<int32_t>::max() - 24);
}

} // namespace
