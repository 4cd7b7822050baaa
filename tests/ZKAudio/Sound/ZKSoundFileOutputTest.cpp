/*
 * Plays short blocks into ZKSoundFileOutput and checks the files that result. A file appears only
 * with the first sound, long silences are cut to a second, files already there are left alone, and
 * a failure is told by a notification. Where a finished file is needed, the output lives in a
 * scope of its own whose end comes before the reading.
 */
#include "ZKAudio/Sound/ZKSoundFileOutput.h"

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

class ZKSoundFileOutputTest : public testing::Test {
protected:
    static constexpr int32_t sampleRate = 8000;
    // 800 samples, the length of each block played, so ten blocks make a second.
    static constexpr size_t tenth = sampleRate / 10;

    ZKFilePath* pathOf(const std::string& name) const {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / name));
    }
    /// As another program would find the file.
    static int32_t countSamples(ZKFilePath* path) {
        const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
        file->openForReading(path);
        const int32_t count = file->getSampleCount();
        file->close();
        return count;
    }

    const ZKPoolScope pool;
    const TestFolder folder;
    const std::vector<float> silence = std::vector<float>(tenth);
    const std::vector<float> sound = std::vector<float>(tenth, 0.5F);
};

TEST_F(ZKSoundFileOutputTest, WritesSoundsAndTheFirstSecondOfEachSilence) {
    ZKFilePath* path = pathOf("Sound.wav");
    {
        ZKSoundFileOutput output(path, 1, sampleRate);
        output.play(silence);
        EXPECT_FALSE(path->isFile());
        output.play(sound);
        for (int count = 0; count < 12; ++count)
            output.play(silence);
        // Twelve silent blocks last 1.2 s, but only 1 s is kept after the 0.1 s of sound. The
        // output still exists here, so the file must be readable while it is being written.
        EXPECT_NEAR(countSamples(path), 1.1 * sampleRate, tenth) << "can be listened to in the pause";
        output.play(sound);
    }
    const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->openForReading(path);
    // 0.1 s of sound, 1 s of silence and 0.1 s of sound. The check must end the test on failure,
    // because an empty vector has no front() or back().
    ASSERT_NEAR(static_cast<double>(file->getSampleCount()), 1.2 * sampleRate, tenth);
    std::vector<float> samples(static_cast<size_t>(file->getSampleCount()));
    float* channel = samples.data();
    file->readSamples(&channel, 0, static_cast<int32_t>(samples.size()));
    file->close();
    EXPECT_NEAR(samples.front(), 0.5, 0.001);
    // The first sound fills indices 0 to 799, so this is the first silent sample.
    EXPECT_EQ(samples[tenth], 0);
    EXPECT_NEAR(samples.back(), 0.5, 0.001);
}

TEST_F(ZKSoundFileOutputTest, KeepsWhatWasPlayedBefore) {
    std::vector<std::string> told;
    for (const char* name : {"Sound.wav", "Sound.wav", "Free.wav"}) {
        // Optional, so that the output can be built inside the pool's scope and outlive it.
        std::optional<ZKSoundFileOutput> output;
        {
            const ZKPoolScope start; // nobody else keeps the path
            output.emplace(pathOf(name), 1, sampleRate);
        }
        output->keepOtherFiles([&](const std::string& path) { told.push_back(path); });
        // The name was still free in the first round when the output was built. It must therefore
        // be chosen at the first play(), which gives "Sound 2.wav", then "Sound 3.wav".
        folder.write("Sound.wav", "recording"); // by the first sound
        output->play(sound);
    }
    EXPECT_EQ(told, (std::vector{folder / "Sound 2.wav", folder / "Sound 3.wav", folder / "Free.wav"}));
    EXPECT_EQ(folder.read("Sound.wav"), "recording");
    EXPECT_NEAR(countSamples(pathOf("Sound 3.wav")), 0.1 * sampleRate, tenth / 10.0);
}

// The device's thread must not end the program, which waits for that thread.
TEST_F(ZKSoundFileOutputTest, TellsOnceThatItsFileCannotBeWritten) {
    class Listener : public ZKObject {
    public:
        void handleNotification(ZKNotification* notification) override {
            reasons.push_back(ZKCast<ZKDictionary>(notification->getUserInfo())
                                  ->getObjectForKey<ZKString>("reason"_zk)
                                  ->getUTF8String());
        }
        std::vector<std::string> reasons;
    };
    // Static, because a handler without captures can still reach it.
    static int uncaughtCount = 0;
    ZKSetUncaughtExceptionHandler([](ZKException*) { ++uncaughtCount; });
    const ZKRef<Listener> listener = ZKNew<Listener>();
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    center->addObserver(listener, ZKSoundFileOutput::getFailureNotificationName());
    {
        ZKSoundFileOutput output(pathOf("Missing folder/Sound.wav"), 1, sampleRate);
        // play() has to answer true even though nothing can be written, and three failed blocks
        // may lead to one notification only.
        for (int count = 0; count < 3; ++count)
            EXPECT_TRUE(output.play(sound));
    }
    // Queued notifications arrive here, on the test's own thread, after the output is gone.
    center->fireQueuedNotifications();
    center->removeObserver(listener);
    ZKSetUncaughtExceptionHandler(nullptr);
    ASSERT_EQ(listener->reasons.size(), 1);
    EXPECT_NE(listener->reasons.front(), "");
    EXPECT_EQ(uncaughtCount, 0);
}

} // namespace
