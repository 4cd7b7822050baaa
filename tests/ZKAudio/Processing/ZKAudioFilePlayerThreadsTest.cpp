#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SampleAllocations.h"
#include "tests/ZKAudio/SoundFiles/SampleStreams.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace {

constexpr int32_t bufferSize = 512;

// How often the sound does not go on as the stream does, nor as silence.
int32_t countJumps(const float* samples) {
    int32_t count = 0;
    for (int32_t i = 1; i < bufferSize; ++i) {
        const float next = samples[i - 1] + 2.0f / 32768;
        const bool goesOn = samples[i] == next || samples[i] < -0.99f || samples[i] == samples[i - 1];
        count += !goesOn;
    }
    return count;
}

TEST(ZKAudioFilePlayerThreads, GoesOnWhileItsFilesAreExchanged) {
    const TestFolder folder;
    const ZKPoolScope pool;
    ZKManualTimerService timers;
    ZKTimerService::installService(&timers);
    ZKLogOff(); // of sound that comes too late, since nobody waits for the time to go by
    const ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (const char* name : {"1.wav", "2.wav", "3.wav"}) {
        writeSampleStream(folder / name, 1, 30000);
        paths->addObject(pathOf(folder / name));
    }
    const ZKRef<ZKAudioFilePlayer> player = ZKNew<ZKAudioFilePlayer>();
    player->setOutputChannelFormat(ZKAudioMono);
    player->setBufferSize(bufferSize);
    player->setSampleRate(44100);
    player->run();

    std::atomic<bool> isDone{false};
    std::atomic<int32_t> soundCount{0};
    std::thread audioThread([&] {
        const ZKAudioChannels out = ZKAudioMakeChannels(bufferSize, ZKAudioMono);
        const SampleAllocations allocations;
        while (!isDone) {
            player->process(nullptr, out.get(), bufferSize);
            EXPECT_LE(countJumps(out[0]), 2);
            soundCount += out[0][0] != 0;
        }
        EXPECT_EQ(allocations.getCount(), 0);
    });

    std::minstd_rand random;
    for (int32_t turn = 0; turn < 1000 || soundCount < 1000; ++turn) {
        const ZKPoolScope turnPool;
        switch (random() % 8) {
        case 0: player->setSoundFile(nullptr); break;
        case 1: player->setLoops(random() % 2); break;
        case 2: player->setSequence(random() % 2 ? paths.get() : nullptr); break;
        case 3: {
            const auto start = static_cast<int32_t>(random() % 25000);
            player->setSoundFileRange(player->getSoundFile(), start, 2000, start);
            break;
        }
        case 4: player->setSoundFile(ZKSoundFile::soundFileWithPath(paths->getObjectAtIndex<ZKFilePath>(0))); break;
        default: timers.advance(0.1);
        }
    }
    isDone = true;
    audioThread.join();
    player->stop();
    player->setSequence(nullptr);
    EXPECT_EQ(timers.getTimerCount(), 0);
    ZKLogOn();
    ZKTimerService::installService(nullptr);
}

} // namespace
