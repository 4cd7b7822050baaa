#include "SampleAIFF.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <limits>

namespace {

// The name of the exception without what all of them share, and the reason.
std::string describeFailure(ZKFilePath* path) {
    try {
        ZKNew<ZKSoundFile>()->openForReading(path);
        return "none";
    } catch (ZKException* exception) {
        constexpr size_t prefixLength = std::string_view("ZKSoundFile").size();
        const std::string name = textOf(exception->getName()).substr(prefixLength);
        return name.substr(0, name.find("Exception")) + " " + textOf(exception->getReason());
    }
}

TEST(ZKSoundFileReader, TellsWhichFileCannotBeReadAndWhy) {
    const std::string wave = formatChunk(1, 1, 44100, 16);
    const std::string au = makeSampleSound(16, 1, 44100, 10).toAu();
    const struct {
        std::string bytes;
        const char* name;
        const char* problem;
    } cases[] = {
        {"text", "FormatNotSupported", "This is no sound file of a known kind."},
        {waveBytes(formatChunk(49, 1, 8000, 0) + chunkBytes("data", "gsm")), "FormatNotSupported",
         "Wave format 49 not supported"},
        {waveBytes(formatChunk(1, 0, 8000, 16)), "FormatNotSupported", "0 channels at 8000 Hz are not supported."},
        {waveBytes(wave), "CannotReadFile", "The file has no sound, or does not tell how it is stored."},
        {waveBytes(wave + chunkBytes("cue ", littleEndian(7))), "CannotReadFile",
         "The file is damaged: it has no room for 7 records."},
        {waveBytes(wave + chunkBytes("LIST", "adtl" + chunkBytes("file", "1234"))), "CannotReadFile",
         "The file is damaged: 'file' is no kind of label."},
        {aiffBytes(commonChunk(1, 2, 8, "ulaw"), "AIFC"), "FormatNotSupported",
         "AIFF coding 'ulaw' with 8 bits not supported"},
        {aiffBytes(aiffChunk("APPL", "Or")), "CannotReadFile", "The file is damaged: a part of it ends too early."},
        {au.substr(0, 15) + '\1' + au.substr(16), "FormatNotSupported", "SND encoding 1 not supported"},
    };
    const TestFolder folder;
    ZKPoolScope pool;
    const std::string path = folder / "file";
    for (const auto& [bytes, name, problem] : cases)
        EXPECT_EQ(describeFailure(pathOf(folder.write("file", bytes))), name + (" " + path) + ": " + problem);
    runProgram("sox -n -r 8000 -c 1 -e gsm-full-rate " + folder / "gsm.wav" + " synth 1 sine");
    EXPECT_EQ(describeFailure(pathOf(folder / "gsm.wav")),
              "FormatNotSupported " + folder / "gsm.wav" + ": Wave format 49 not supported");
    EXPECT_EQ(describeFailure(pathOf(folder / "none")),
              "CannotReadFile " + folder / "none" + ": There is no such file.");
}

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
