/*
 * Checks sound files against other audio programs in both directions. Either a program turns in.au
 * into a file that ZKSoundFile must read, or our own file is converted to read.au by several
 * programs and compared with the sound it came from. Each check works in a TestFolder of its own,
 * and the programs must be installed.
 */
#include "SamplePrograms.h"

#include <gtest/gtest.h>

namespace {

void expectToReadFileOf(const SoundWriterCommand& writer, const std::string& ending, const SampleSound& sound) {
    const TestFolder folder;
    ZKPoolScope pool;
    folder.write("in.au", sound.toAu());
    runProgram("cd " + folder.path() + " && " + writer.command + ending);
    // The slash binds before the plus, so the ending is joined to the finished path.
    const std::string path = folder / "out" + ending;
    ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(path));
    // Leaves only this function on failure; the caller goes on with its next sound.
    ASSERT_TRUE(file);
    EXPECT_EQ(file->getSampleFormat(), writer.sampleFormat);
    EXPECT_EQ(readSampleSound(path), sound);
}

void expectOthersToReadSound(const SampleSound& sound, int32_t fileFormat, const std::string& name,
                             int32_t sampleFormat) {
    const TestFolder folder;
    ZKPoolScope pool;
    writeSampleSound(sound, folder / name, fileFormat, sampleFormat);
    expectOthersToFind(sound, folder, name, sampleFormat == ZKAudioFloat32);
}

} // namespace

void expectOthersToFind(const SampleSound& sound, const TestFolder& folder, const std::string& name, bool isFloat) {
    // Each program writes 32-bit samples, so the conversion itself has room for every integer
    // depth up to that. For sox, -D turns off dither, which would alter them.
    for (const auto& [program, options] : {std::pair{"sox -D -V1 ", " -b 32 -e signed"},
                                           {"ffmpeg -v error -y -i ", " -c:a pcm_s32be"},
                                           {"sndfile-convert -pcm32 ", ""}}) {
        // Compared as a std::string, since program is a plain character pointer and == would
        // compare addresses.
        const bool roundsFloats = program == std::string("sndfile-convert -pcm32 ");
        if (isFloat && roundsFloats)
            continue;
        runProgram("cd " + folder.path() + " && " + program + name + options + " read.au");
        EXPECT_EQ(SampleSound::fromAu(folder.read("read.au"), sound.bits), sound) << program;
    }
}

void expectToReadFilesOf(std::initializer_list<SoundWriterCommand> writers, const std::string& ending,
                         int32_t lowestSampleRate) {
    for (const SoundWriterCommand& writer : writers) {
        SCOPED_TRACE(writer.command);
        // The three sounds go from the smallest case to a large one: one channel at the lowest
        // rate the format allows, then stereo, then six channels at 192000 Hz.
        expectToReadFileOf(writer, ending, makeSampleSound(writer.bits, 1, lowestSampleRate, 1));
        expectToReadFileOf(writer, ending, makeSampleSound(writer.bits, 2, 44100, 3001));
        expectToReadFileOf(writer, ending, makeSampleSound(writer.bits, 6, 192000, 2047));
    }
}

void expectOthersToRead(int32_t fileFormat, const std::string& ending, std::initializer_list<SoundFormat> formats) {
    // The same file name can serve each time, because every call below gets a new folder.
    for (const auto& [sampleFormat, bits] : formats) {
        expectOthersToReadSound(makeSampleSound(bits, 1, 8000, 1), fileFormat, "file" + ending, sampleFormat);
        expectOthersToReadSound(makeSampleSound(bits, 2, 44100, 40001), fileFormat, "file" + ending, sampleFormat);
        expectOthersToReadSound(makeSampleSound(bits, 6, 192000, 999), fileFormat, "file" + ending, sampleFormat);
    }
}
