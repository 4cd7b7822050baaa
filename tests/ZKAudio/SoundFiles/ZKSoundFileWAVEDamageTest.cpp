/*
 * Cuts WAVE files short, flips their bits and overwrites their numbers, then puts the results
 * through the reader and the writer. The tests get whole files as parameters and hand damaged
 * copies to useFile, which opens them, reads them and passes their dictionary on to a new file.
 * Only a cut file has its samples compared with those of the whole one. For the other damage it is
 * enough that useFile comes through with a sample count that is not negative.
 */
#include "SampleSounds.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <limits>

// What a damaged WAVE file gives: an error, or less than there was, and never anything else.

namespace {

class ZKSoundFileWAVEDamage : public testing::TestWithParam<std::string> {
protected:
    ZKSoundFileWAVEDamage() { ZKLogOff(); }
    ~ZKSoundFileWAVEDamage() override { ZKLogOn(); }

    /// Opens the bytes, reads their sound, and copies all that stands beside it. Answers the first channel.
    std::vector<float> useFile(const std::string& bytes) {
        constexpr int32_t readLength = 1000;
        ZKPoolScope pool;
        ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(_folder.write("damaged.wav", bytes)));
        if (!file)
            return {};
        const int32_t sampleCount = file->getSampleCount();
        EXPECT_GE(sampleCount, 0);
        std::vector<float> samples;
        // Counts down so that channel 0 is read last and stays in samples. A damaged header may
        // claim many channels, so three at most are read.
        for (int32_t channel = std::min(file->getChannelCount(), 3) - 1; channel >= 0; --channel) {
            // A short sound is asked for more than it has: with 300 samples this starts at 0 and
            // runs 700 past the end.
            readFloats(file, channel, std::max(sampleCount - readLength, 0), readLength);
            samples = readFloats(file, channel, 0, std::min(sampleCount, readLength));
        }
        ZKSoundFile::soundFileForWriting(pathOf(_folder / "copy.wav"), ZKSoundFileWAVE, ZKAudioMono, 44100,
                                         ZKAudioInt16, false, file->getInfoDictionary());
        return samples;
    }

    const TestFolder _folder{"/dev/shm"}; // many files, none of which need reach a disk
};

TEST_P(ZKSoundFileWAVEDamage, ACutFileGivesLess) {
    const std::vector<float> whole = useFile(GetParam());
    ASSERT_FALSE(whole.empty());
    for (size_t length = 0; length < GetParam().size(); ++length) {
        const std::vector<float> samples = useFile(GetParam().substr(0, length));
        // The sizes are compared first, since std::equal would otherwise read past the end of
        // whole.
        EXPECT_TRUE(samples.size() <= whole.size() && std::equal(samples.begin(), samples.end(), whole.begin()))
            << length;
    }
}

TEST_P(ZKSoundFileWAVEDamage, AFlippedBitDoesNoHarm) {
    for (size_t place = 0; place < GetParam().size(); ++place) {
        for (int bit = 0; bit < 8; ++bit) {
            std::string bytes = GetParam();
            bytes[place] = static_cast<char>(bytes[place] ^ 1 << bit);
            useFile(bytes);
        }
    }
}

TEST_P(ZKSoundFileWAVEDamage, ExtremeNumbersDoNoHarm) {
    constexpr auto greatest = std::numeric_limits<int32_t>::max();
    for (size_t place = 0; place + 4 <= GetParam().size(); ++place) {
        // Adding 8 to greatest - 7 overflows, and -greatest - 1 is the least int32_t. Cut to 16
        // bits, the seven become 0, 1, -1, -1, -8, 0 and 0.
        for (int32_t number : {0, 1, -1, greatest, greatest - 7, -greatest - 1, 0x10000000}) {
            useFile(std::string(GetParam()).replace(place, 4, littleEndian(number)));
            useFile(std::string(GetParam()).replace(place, 2, littleEndian(static_cast<int16_t>(number))));
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, ZKSoundFileWAVEDamage,
                         testing::Values(makeRichWave(), makeAdpcmWave(2, 2), makeAdpcmWave(17, 2)));

} // namespace
