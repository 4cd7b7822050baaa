/*
 * Renders a song and a single impulse through a null device, where each call of renderNextBuffer
 * makes one buffer at once and no driver sets the pace. Source, effect and device are linked,
 * opened and run, and the output is read from the device's buffers after each call. The source
 * writes its song position into the samples, so a mistake in timing shows at the very frame where
 * it happens. All tests share one time manager, so playSong takes back its cycle mode and delegate
 * before it returns.
 */
#include "tests/ZKAudio/Processing/SampleProcessors.h"
#include "tests/ZKAudio/SampleAllocations.h"
#include "tests/ZKAudio/Time/SampleTransport.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

constexpr double sampleRate = 44100;

// A null device whose output can be heard, with any buffer size.
class HeardDevice : public ZKAudioNullDevice {
public:
    // The only size on offer is _size, so it has to be set before setBufferSize. With _size still
    // at 1024, a call with 32 would give 1024.
    ZKList* getAvailableBufferSizes() override { return createNumberList({getDefaultBufferSize()}); }
    int32_t getDefaultBufferSize() override { return _size; }
    const float* getOutput(int32_t channel) const { return _deviceOutputBuffers[channel]; }

    int32_t _size = 1024;
};

// Sounds like the position in the song: as frames in the left channel, and as beats in the right one.
class PositionSource : public ZKAudioProcessor {
public:
    void renderOutput(float** out, int32_t frames) override {
        ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
        const ZKAudioTimeStamp* timeStamp = timeManager->getTimeStamp();
        for (int32_t i = 0; i < frames; ++i) {
            // The time stamp belongs to the first frame and the rest are counted from it, so a
            // buffer must not reach across a jump of the cycle. Rounding makes the frame whole
            // again after the division by the rate.
            const double frame = std::round(timeStamp->getSongTime() * sampleRate) + i;
            out[0][i] = static_cast<float>(frame);
            out[1][i] = static_cast<float>(timeManager->getBeatForTime(frame / sampleRate));
        }
    }
};

struct Sound {
    std::vector<float> left;
    std::vector<float> right;
    bool operator==(const Sound&) const = default;
};

// The song becomes slower at frame 88200.
constexpr int32_t startFrame = 39 * 2048;
// All three are multiples of 2048, so the cycle starts and ends on a buffer border at each tested
// size. Frame 88200 lies inside the cycle, 136 frames into a buffer of 2048, so the tempo changes
// in the middle of a buffer.
constexpr int32_t cycleStart = 42 * 2048;
constexpr int32_t cycleEnd = 46 * 2048;

ZKAudioTimeStamp* atFrame(double frame) { return ZKAudioTimeStamp::createWithSongTime(frame / sampleRate); }

// Plays from the start frame to the end of the cycle, and then the cycle again and again.
Sound playSong(int32_t bufferSize, int32_t frames) {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    SampleApplication application;
    timeManager->setDelegate(&application);
    const ZKRef<HeardDevice> device = ZKNew<HeardDevice>();
    const ZKRef<PositionSource> source = ZKNew<PositionSource>();
    // The value that is added here would be wrong if a buffer came twice or not at all.
    const ZKRef<SampleProcessor> effect = SampleProcessor::newWithFormats(ZKAudioStereo, ZKAudioStereo);
    effect->_values[0] = 1;
    linkProcessors(source, effect);
    linkProcessors(effect, device);
    device->_size = bufferSize;
    device->setBufferSize(bufferSize);
    device->open();
    device->run();

    timeManager->locate(atFrame(startFrame), nullptr);
    timeManager->setCycleRange(atFrame(cycleStart), atFrame(cycleEnd));
    timeManager->setCycleMode(1);
    timeManager->play(ZKAudioTimeManager::Asynchronous);
    Sound sound;
    int64_t allocationCount = 0;
    for (int32_t rendered = 0; rendered < frames; rendered += bufferSize) {
        const SampleAllocations allocations;
        device->renderNextBuffer();
        // The count is taken before the vectors grow, since their insertions may allocate too.
        allocationCount += allocations.getCount();
        sound.left.insert(sound.left.end(), device->getOutput(0), device->getOutput(0) + bufferSize);
        sound.right.insert(sound.right.end(), device->getOutput(1), device->getOutput(1) + bufferSize);
    }
    EXPECT_EQ(allocationCount, 0);
    EXPECT_EQ(effect->_processedFrames, frames);
    timeManager->stop();
    timeManager->_setCycleMode(0);
    // The time manager outlives this call, but application does not.
    timeManager->setDelegate(nullptr);
    device->stop();
    device->close();
    unlinkProcessors({source, effect, device});
    return sound;
}

TEST(ZKAudioNullDevice, PlaysTheSameSongInBuffersOfEverySize) {
    ZKPoolScope pool;
    constexpr int32_t frames = 40 * 2048;
    const Sound expected = playSong(2048, frames);
    int32_t position = startFrame;
    for (size_t n = 0; n < frames; ++n) {
        // The song has two beats a second up to frame 88200 and one after it. Both formulas give 4
        // beats there, 2 s * 2 and 2 s + 2, so the beat does not jump.
        const double beat = position < 88200 ? position / sampleRate * 2 : position / sampleRate + 2;
        ASSERT_EQ(expected.left[n], static_cast<float>(position + 1));
        ASSERT_EQ(expected.right[n], static_cast<float>(beat) + 1);
        // The frame at cycleEnd is never heard. The song gets there after 14336 frames, and the
        // other 67584 are eight whole cycles of 8192 and 2048 frames more.
        if (++position == cycleEnd)
            position = cycleStart;
    }
    for (const int32_t bufferSize : {32, 64, 512})
        EXPECT_TRUE(playSong(bufferSize, frames) == expected) << bufferSize;
}

// Sounds once, at its first frame.
class Impulse : public ZKAudioProcessor {
public:
    void renderOutput(float** out, int32_t frames) override {
        ZKAudioClearChannels(out, ZKAudioFloat32, frames, ZKAudioStereo);
        // Takes the level and leaves 0, so only the first buffer holds a 1. After that the filter
        // gets silence and rings out by itself.
        out[0][0] = std::exchange(_level, 0.0f);
    }

    float _level = 1;
};

TEST(ZKAudioNullDevice, LetsSoundsFadeToSilenceWithoutTheSmallestNumbers) {
    ZKPoolScope pool;
    const ZKRef<HeardDevice> device = ZKNew<HeardDevice>();
    const ZKRef<Impulse> source = ZKNew<Impulse>();
    const ZKRef<ZKPeakingEqualizer> equalizer = ZKNew<ZKPeakingEqualizer>();
    equalizer->setInputChannelFormat(ZKAudioStereo);
    equalizer->setOutputChannelFormat(ZKAudioStereo);
    // At 0 dB a peaking filter would pass the impulse unchanged, and nothing would be left to
    // fade.
    equalizer->setDbGain(12);
    linkProcessors(source, equalizer);
    linkProcessors(equalizer, device);
    device->open();
    device->run();
    std::vector<float> sound;
    for (int32_t buffer = 0; buffer < 100; ++buffer) {
        device->renderNextBuffer();
        sound.insert(sound.end(), device->getOutput(0), device->getOutput(0) + 1024);
    }
    // The filter still rings at sample 1000 and is at exact zero by the last of 102400. On the way
    // down a recursive filter can pass through subnormal numbers, which many processors handle
    // slowly.
    EXPECT_NE(sound[1000], 0);
    EXPECT_EQ(sound.back(), 0);
    EXPECT_TRUE(
        std::none_of(sound.begin(), sound.end(), [](float sample) { return std::fpclassify(sample) == FP_SUBNORMAL; }));
    device->stop();
    device->close();
    unlinkProcessors({source, equalizer, device});
}

TEST(ZKAudioNullDevice, StandsInForHardware) {
    ZKPoolScope pool;
    const ZKRef<ZKAudioNullDevice> device = ZKNew<ZKAudioNullDevice>();
    EXPECT_EQ(device->getDeviceName()->getUTF8String(), "Null Device");
    EXPECT_EQ(device->getDeviceOutputChannelCount(), 2);
    EXPECT_EQ(device->getDeviceInputChannelCount(), 0);
    EXPECT_EQ(device->getBufferSize(), 1024);
    EXPECT_TRUE(device->isOffline() && !device->isOpen() && !device->isRunning());
    device->renderNextBuffer(); // nothing, since it does not run
    device->setSampleRate(11025);
    EXPECT_EQ(device->getSampleRate(), 11025);
    device->setSampleRate(32000);
    EXPECT_EQ(device->getSampleRate(), 44100);
}

TEST(ZKAudioNullDevice, CountsItsSamplesAnewInEachRun) {
    ZKPoolScope pool;
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    ZKRef<ZKAudioNullDevice> device = ZKNew<ZKAudioNullDevice>();
    for (int32_t run = 0; run < 2; ++run) {
        // A second run or stop must change nothing: the index still goes 1024, 2048, 3072, and it
        // starts from 0 again in the next round.
        device->run();
        device->run();
        for (int32_t buffer = 1; buffer <= 3; ++buffer) {
            device->renderNextBuffer();
            EXPECT_EQ(timeManager->getTimeStamp()->getSampleIndex(), buffer * 1024);
            EXPECT_EQ(timeManager->getTimeStamp()->getSystemTime(), 0);
        }
        device->stop();
        device->stop();
    }
    device = nullptr;
    // The time manager must not hold on to a time stamp once the device that supplied it is
    // released.
    EXPECT_EQ(timeManager->getTimeStamp(), nullptr);
}

} // namespace
