/*
 * Sound files that are damaged, unfinished, unsupported or very long are opened here, and each has
 * to end in the right samples or in an exact message. Nearly all of them are put together from
 * chunks and written to a temporary folder. Failures are compared as one line of text, which
 * describeFailure makes from the name and the reason of the exception; readable files are compared
 * by their samples or their length. The long files are mostly a hole, so lengths beyond the signed
 * 32 bit range need few written bytes.
 */
#include "SampleAIFF.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWriter.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <limits>

namespace {

// Too big for a signed 32 bit number, which ends at 2,147,483,647, but not for an unsigned one. A
// reader that takes such a length as signed would see it as negative.
constexpr uint32_t longLength = 3'000'000'000;

// The name of the exception without what all of them share, and the reason.
std::string describeFailure(const std::function<void()>& work) {
    try {
        work();
        return "none";
    } catch (ZKException* exception) {
        // The first 11 characters are cut without being compared, and the rest ends before the
        // word Exception: ZKSoundFileCannotReadFileException becomes CannotReadFile. A name
        // without that word is kept to its end, as find then gives npos.
        constexpr size_t prefixLength = std::string_view("ZKSoundFile").size();
        const std::string name = textOf(exception->getName()).substr(prefixLength);
        return name.substr(0, name.find("Exception")) + " " + textOf(exception->getReason());
    }
}

// Uses openForReading, which throws, where soundFileWithPath would answer null and give no reason.
std::string describeFailure(ZKFilePath* path) {
    return describeFailure([path] { ZKNew<ZKSoundFile>()->openForReading(path); });
}

TEST(ZKSoundFileWriter, TellsWhichFileCannotBeWrittenAndWhy) {
    const struct {
        int32_t fileFormat, sampleFormat;
        const char* name;
        const char* failure;
        const char* problem;
    } cases[] = {
        {9, ZKAudioInt16, "file", "FormatNotSupported", "No sound file of this kind can be written."},
        {ZKSoundFileSDII, ZKAudioInt16, "file", "FormatNotSupported", "Sound Designer II files cannot be written."},
        {ZKSoundFileWAVE, ZKAudioNoSampleFormat, "file", "FormatNotSupported", "A file of this kind cannot hold"},
        {ZKSoundFileAIFF, ZKAudioNoSampleFormat, "file", "FormatNotSupported", "A file of this kind cannot hold"},
        {ZKSoundFileSND, ZKAudioNoSampleFormat, "file", "FormatNotSupported", "A file of this kind cannot hold"},
        {ZKSoundFileWAVE, ZKAudioInt16, "none/file", "CannotOpenFile", "No such file or directory"},
        {ZKSoundFileAIFF, ZKAudioInt16, "none/file", "CannotOpenFile", "No such file or directory"},
        {ZKSoundFileSND, ZKAudioInt16, "folder", "CannotOpenFile", "Is a directory"},
    };
    const TestFolder folder;
    // A folder in the place of the file makes opening fail for another reason than a missing
    // parent folder does.
    std::filesystem::create_directory(folder / "folder");
    ZKPoolScope pool;
    for (const auto& [fileFormat, sampleFormat, name, failure, problem] : cases) {
        const std::string path = folder / name;
        // Just the beginning is compared, as some reasons go on after the words given here. The
        // brackets around the space and the path make a std::string first, since two plain C
        // strings cannot be added.
        EXPECT_THAT(describeFailure([&, format = fileFormat, samples = sampleFormat] {
                        ZKNew<ZKSoundFile>()->openForWriting(pathOf(path), format, ZKAudioMono, 44100, samples);
                    }),
                    testing::StartsWith(failure + (" " + path) + ": " + problem));
    }
}

TEST(ZKSoundFileReader, TellsWhichFileCannotBeReadAndWhy) {
    const std::string wave = formatChunk(1, 1, 44100, 16);
    // The last case replaces byte 15, the low end of the encoding: the mark, the offset, the
    // length and the encoding take four bytes each, with the high byte first.
    const std::string au = makeSampleSound(16, 1, 44100, 10).toAu();
    // FormatNotSupported stands for kinds and values that are not read, CannotReadFile for files
    // in which something is missing or damaged. A cue chunk that announces 7 records and ends
    // there, for example, has to be caught by comparing the count with the room in the chunk.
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
    // A file made by sox is refused with the same words as the handmade one above, so the format
    // number is found where another program puts it.
    runProgram("sox -n -r 8000 -c 1 -e gsm-full-rate " + folder / "gsm.wav" + " synth 1 sine");
    EXPECT_EQ(describeFailure(pathOf(folder / "gsm.wav")),
              "FormatNotSupported " + folder / "gsm.wav" + ": Wave format 49 not supported");
    EXPECT_EQ(describeFailure(pathOf(folder / "none")),
              "CannotReadFile " + folder / "none" + ": There is no such file.");
}

// Three gigabytes of silence, but for the last frame of four bytes, and with a chunk behind them.
void writeLongFile(const std::string& path, const std::string& header, const std::string& lastFrame,
                   const std::string& chunk) {
    std::ofstream file(path, std::ios::binary);
    file << header;
    // Seeking past the end leaves a hole that reads as zeros. The last frame is part of
    // longLength, so with four bytes it begins 2,999,999,996 bytes behind the header.
    file.seekp(static_cast<std::streamoff>(header.size() + longLength - lastFrame.size()));
    file << lastFrame << chunk;
}

TEST(ZKSoundFileWriter, EndsFilesBeforeTheirLengthsOverflow) {
    const TestFolder folder;
    ZKPoolScope pool;
    const float* noSamples[] = {nullptr}; // nobody comes to read them
    for (const auto& [fileFormat, sampleFormat] :
         {std::pair(ZKSoundFileWAVE, ZKAudioInt16), {ZKSoundFileAIFF, ZKAudioInt24}, {ZKSoundFileSND, ZKAudioInt32}}) {
        const std::string path = folder / std::to_string(fileFormat);
        ZKSoundFileWriter* writer =
            ZKSoundFileWriter::writerForFormat(pathOf(path), fileFormat, ZKAudioMono, 44100, sampleFormat, nullptr);
        // At two bytes each, 2,147,483,647 samples are 4,294,967,294 bytes, which 32 bits just
        // hold, and the header takes the file beyond that. The length has to be checked before a
        // sample is touched, as the pointer is null.
        EXPECT_EQ(describeFailure([&] { writer->writeSamples(noSamples, std::numeric_limits<int32_t>::max()); }),
                  "CannotWriteFile " + path + ": A sound file cannot be longer than 4 GB.");
    }
}

// What a crash has left of a recording, and files that look like it.
TEST(ZKSoundFileReader, FindsTheSoundOfFilesThatWereNeverFinished) {
    // 0x4000 and 0x2000 are 0.5 and 0.25 in 16 bits. Here the high byte comes first, as in AIFF;
    // the next string has the low byte first, for WAVE.
    const std::string sound = {0x40, 0, 0x20, 0};
    const std::string soundBehind = {0, 0x40, 0, 0x20};
    const std::string emptyWave = formatChunk(1, 1, 44100, 16) + chunkBytes("data", "");
    const std::string emptyAIFF = commonChunk(1, 0, 16) + soundChunk("");
    // The same four bytes make a single sample here: 0x40002000 divided by 2^31 is 0.500004.
    const std::string emptySND = SampleSound{16, 44100, {{}}}.toAu(); // of 32 bits
    // Bytes that follow the finished container are counted by no length in it, and are taken for
    // the sound that was still being written. Bytes in a chunk of their own behind the empty sound
    // are not, and a file that simply ends there stays empty.
    const std::pair<std::string, const char*> cases[] = {
        {waveBytes(emptyWave) + soundBehind, "0.5 0.25 "},
        {waveBytes(emptyWave), ""},
        {waveBytes(emptyWave + chunkBytes("PAD ", soundBehind)), ""},
        {aiffBytes(emptyAIFF) + sound, "0.5 0.25 "},
        {aiffBytes(emptyAIFF + aiffChunk("JUNK", sound)), ""},
        {emptySND + sound, "0.500004 "},
        {emptySND, ""},
    };
    const TestFolder folder;
    for (const auto& [bytes, samples] : cases)
        EXPECT_EQ(describeSamples(folder.write("file", bytes)), samples);
}

TEST(ZKSoundFileReader, ReadsLongFilesWhole) {
    // Two channels of 16 bits, the left one 0 and the right one 0x4000, which is 0.5. The WAVE
    // case has the same frame with its bytes the other way round.
    const std::string bigFrame = fromHex("00 00 40 00");
    // The outer lengths are longLength + 100, a little more than what follows them. SSND counts 8
    // bytes more than its sound, for the zeros in front of it. The chunk behind the sound is found
    // only if the reader steps over all three gigabytes.
    const struct {
        std::string header;
        std::string lastFrame;
        std::string chunk;
        const char* info; // what the chunk tells
    } cases[] = {
        {"RIFF" + littleEndian(longLength + 100) + "WAVE" + formatChunk(1, 2, 44100, 16) + "data" +
             littleEndian(longLength),
         fromHex("00 00 00 40"), chunkBytes("cue ", littleEndian(0)), "{cuePoints: []}"},
        {"FORM" + bigEndian(longLength + 100) + "AIFF" + commonChunk(2, longLength / 4, 16) + "SSND" +
             bigEndian(longLength + 8) + std::string(8, '\0'),
         bigFrame, aiffChunk("NAME", "Rain"), "{name: 'Rain'}"},
        {".snd" + bigEndian(24) + bigEndian(longLength) + bigEndian(3) + bigEndian(44100) + bigEndian(2), bigFrame, "",
         "(none)"},
    };
    const TestFolder folder;
    ZKPoolScope pool;
    for (const auto& [header, lastFrame, chunk, info] : cases) {
        writeLongFile(folder / "file", header, lastFrame, chunk);
        ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "file"));
        ASSERT_TRUE(file) << info;
        EXPECT_EQ(file->getSampleCount(), 750'000'000);
        // Three billion bytes are 750,000,000 frames of four. The frames read are the last but
        // one, the last with its 0.5, and one behind the end, which has to be silent.
        EXPECT_EQ(readFloats(file, 1, 749'999'998, 3), (std::vector{0.0f, 0.5f, 0.0f}));
        EXPECT_EQ(describe(file->getInfoDictionary()->getObjectForKey("chunks"_zk)), info);
    }
}

TEST(ZKSoundFileReader, CountsNoFurtherThanItCan) {
    const TestFolder folder;
    ZKPoolScope pool;
    // With one byte per frame there would be three billion frames, more than an int32_t can count,
    // so the count has to stop at its maximum. The third header gives -1 as its length, which
    // leaves the size of the file to go by.
    for (const std::string& header :
         {"RIFF" + littleEndian(longLength + 100) + "WAVE" + formatChunk(1, 1, 44100, 8) + "data" +
              littleEndian(longLength),
          "FORM" + bigEndian(longLength + 100) + "AIFF" + commonChunk(1, longLength, 8) + "SSND" +
              bigEndian(longLength + 8) + std::string(8, '\0'),
          ".snd" + bigEndian(24) + bigEndian(-1) + bigEndian(2) + bigEndian(44100) + bigEndian(1)}) {
        writeLongFile(folder / "file", header, "last", "");
        ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "file"));
        ASSERT_TRUE(file);
        EXPECT_EQ(file->getSampleCount(), std::numeric_limits<int32_t>::max());
    }
}

} // namespace
