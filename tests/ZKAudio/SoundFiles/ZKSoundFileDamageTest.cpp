/*
 * Feeds damaged versions of small sound files to the reader and checks that they are refused or
 * give plausible samples. Each test takes the bytes of one sample file, cuts or alters them in
 * many places, and hands every version to useFile, which opens, reads and copies it. Cut files are
 * compared with the whole one; for altered bytes it is enough that useFile gets through with a
 * sample count that is not negative.
 */
#include "SampleAIFF.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>
#include <gtest/gtest.h>

// What a damaged sound file gives: an error, or less than there was, and never anything else.

namespace {

struct SampleFile {
    const char* name;
    std::string bytes;
};
// Googletest takes the name of each parameter from here, so it must consist of characters allowed
// in a test name.
void PrintTo(const SampleFile& file, std::ostream* stream) { *stream << file.name; }

class ZKSoundFileDamage : public testing::TestWithParam<SampleFile> {
protected:
    // Thousands of damaged files would otherwise fill the log.
    ZKSoundFileDamage() { ZKLogOff(); }
    ~ZKSoundFileDamage() override { ZKLogOn(); }

    // Opens the bytes, reads their sound, and copies all that stands beside it. Answers the first channel.
    std::vector<float> useFile(const std::string& bytes) {
        constexpr int32_t readLength = 1000;
        ZKPoolScope pool;
        ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(_folder.write("damaged", bytes)));
        if (!file)
            return {};
        const int32_t sampleCount = file->getSampleCount();
        EXPECT_GE(sampleCount, 0);
        std::vector<float> samples;
        // A damaged header may claim a great many channels, so three at most are read. Counting
        // down leaves channel 0 in the result.
        for (int32_t channel = std::min(file->getChannelCount(), 3) - 1; channel >= 0; --channel) {
            // Reads the end of the sound as well, where a wrong length would reach beyond the
            // data. The samples themselves are not needed.
            readFloats(file, channel, std::max(sampleCount - readLength, 0), readLength);
            samples = readFloats(file, channel, 0, std::min(sampleCount, readLength));
        }
        // Makes the writer go through the chunks that were read from the damaged file. It may
        // refuse, so the result is not looked at.
        ZKSoundFile::soundFileForWriting(pathOf(_folder / "copy"), file->getFileType(), ZKAudioMono, 44100,
                                         ZKAudioInt16, false, file->getInfoDictionary());
        return samples;
    }

    const TestFolder _folder{"/dev/shm"}; // many files, none of which need reach a disk
};

TEST_P(ZKSoundFileDamage, ACutFileGivesLess) {
    const std::vector<float> whole = useFile(GetParam().bytes);
    // If the whole file gave nothing, the comparisons below would prove nothing.
    ASSERT_FALSE(whole.empty());
    for (size_t length = 0; length < GetParam().bytes.size(); ++length) {
        const std::vector<float> samples = useFile(GetParam().bytes.substr(0, length));
        // The size is compared first, because std::equal would otherwise run past the end of the
        // whole sound.
        EXPECT_TRUE(samples.size() <= whole.size() && std::equal(samples.begin(), samples.end(), whole.begin()))
            << length;
    }
}

TEST_P(ZKSoundFileDamage, AFlippedBitDoesNoHarm) {
    for (size_t place = 0; place < GetParam().bytes.size(); ++place) {
        for (int bit = 0; bit < 8; ++bit) {
            std::string bytes = GetParam().bytes;
            // The shift binds tighter than the exclusive or, so exactly one bit changes.
            bytes[place] = static_cast<char>(bytes[place] ^ 1 << bit);
            useFile(bytes);
        }
    }
}

TEST_P(ZKSoundFileDamage, ExtremeNumbersDoNoHarm) {
    // Most values stand here in both byte orders, as WAVE is little-endian and AIFF big-endian:
    // the largest positive number is 7F FF FF FF in one and FF FF FF 7F in the other.
    for (const char* number : {"00 00 00 00", "FF FF FF FF", "7F FF FF FF", "FF FF FF 7F", "80 00 00 00", "00 00 00 80",
                               "7F FF FF F8", "F8 FF FF 7F", "00 00 00 01", "01 00 00 00", "10 00 00 00"}) {
        const std::string bytes = fromHex(number);
        // Goes through every offset, so no knowledge of where the fields lie is needed.
        for (size_t place = 0; place + bytes.size() <= GetParam().bytes.size(); ++place) {
            useFile(std::string(GetParam().bytes).replace(place, 4, bytes));
            // Only the first two bytes, for fields of 16 bits whose neighbours should stay intact.
            useFile(std::string(GetParam().bytes).replace(place, 2, bytes, 0, 2));
        }
    }
}

// The files are kept short because flipping bits alone opens each of them eight times per byte:
// the 80 bytes of samples in the SND file make 640 openings.
INSTANTIATE_TEST_SUITE_P(, ZKSoundFileDamage,
                         testing::Values(SampleFile{"Wave", makeRichWave()},
                                         SampleFile{"MicrosoftAdpcm", makeAdpcmWave(2, 2)},
                                         SampleFile{"ImaAdpcm", makeAdpcmWave(17, 2)},
                                         SampleFile{"AIFF", makeRichAIFF()},
                                         SampleFile{"SND", makeSampleSound(32, 2, 44100, 10).toAu()}),
                         testing::PrintToStringParamName());

} // namespace
