#include "ZKAudio/Sound/ZKSoundFileOutput.h"

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"

#include <gtest/gtest.h>

TEST(ZKSoundFileOutput, WritesSoundsAndTheFirstSecondOfEachSilence) {
    const ZKPoolScope pool;
    const TestFolder folder;
    ZKFilePath* path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Sound.wav"));
    constexpr int32_t sampleRate = 8000;
    constexpr size_t tenth = sampleRate / 10;
    {
        ZKSoundFileOutput output(path, 1, sampleRate);
        const std::vector<float> silence(tenth);
        const std::vector<float> sound(tenth, 0.5F);
        output.play(silence);
        EXPECT_FALSE(path->isFile());
        output.play(sound);
        for (int count = 0; count < 12; ++count)
            output.play(silence);
        output.play(sound);
    }
    const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->openForReading(path);
    ASSERT_NEAR(static_cast<double>(file->getSampleCount()), 1.2 * sampleRate, tenth);
    std::vector<float> samples(static_cast<size_t>(file->getSampleCount()));
    float* channel = samples.data();
    file->readSamples(&channel, 0, static_cast<int32_t>(samples.size()));
    file->close();
    EXPECT_NEAR(samples.front(), 0.5, 0.001);
    EXPECT_EQ(samples[tenth], 0);
    EXPECT_NEAR(samples.back(), 0.5, 0.001);
}
