/*
 * Runs ZKDirectSoundDevice against pretend loudspeakers, which a replaced platform::SoundOutput
 * factory hands out. The device renders buffers from its source processor and passes them to
 * Loudspeakers::play(), which records them in Ears. Tests steer the output through the flags in
 * Ears and read the results there. Ears outlives each Loudspeakers object, so counts and samples
 * add up when the device opens its output again. Flags and counts are atomic because the device's
 * thread uses them while a test polls with waitUntil(); the sample vectors are plain and are read
 * only after device->stop().
 */
#include "ZKAudio/Sound/ZKDirectSoundDevice.h"
#include "Platform/Sound/SoundOutput.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

namespace {

using testing::ElementsAre;
using testing::Gt;

// What leaves the machine. Loudspeakers are the listener's own, and may be pulled out.
struct Ears {
    std::atomic<int> openCount{0};
    std::atomic<int> heardCount{0};
    std::atomic<bool> isPluggedIn{true};
    std::atomic<bool> isBroken{false};    ///< whoever uses them gets an exception
    std::atomic<bool> isSuspended{false}; ///< there is never room
    // Set by play() while it waits for room, so that a test knows that the device's thread has got
    // that far.
    std::atomic<bool> isAwaited{false};
    // Frames queued ahead of the next buffer, as delay() reports them. A negative value makes it
    // answer nullopt, like an output that cannot tell.
    std::atomic<int> waitingFrames{-1};
    std::vector<float> firstSamples;
    std::vector<float> leftSamples;     ///< all of them
    std::atomic<double> silenceTime{0}; ///< from the last samples until the loudspeakers were let go
    platform::SoundOutput::Format format;
};

class Loudspeakers : public platform::SoundOutput {
public:
    explicit Loudspeakers(Ears& ears) : _ears(ears) {}
    ~Loudspeakers() override { _ears.silenceTime = platform::monotonicSeconds() - _lastTime; }
    bool play(std::span<const float> samples) override {
        if (_ears.isBroken)
            throw std::bad_alloc();
        // The wait ends when room returns or when isWorthWaiting() says no. In the second case the
        // check below refuses the buffer, and heardCount stays as it was.
        while (_ears.isSuspended && isWorthWaiting()) {
            _ears.isAwaited = true;
            platform::sleepFor(platform::Milliseconds(1));
        }
        if (!_ears.isPluggedIn || _ears.isSuspended)
            return false;
        if (_ears.heardCount == 0)
            _ears.firstSamples = {samples.begin(), samples.begin() + 4};
        // Samples are interleaved, so a step of channelCount takes the left one of each frame:
        // indices 0, 2, 4 in stereo.
        for (size_t index = 0; index < samples.size(); index += static_cast<size_t>(_ears.format.channelCount))
            _ears.leftSamples.push_back(samples[index]);
        // Raised after the samples are stored, since the first buffer is recognised by a count of
        // 0.
        ++_ears.heardCount;
        _lastTime = platform::monotonicSeconds();
        platform::sleepFor(platform::Milliseconds(1));
        return true;
    }
    std::optional<int> delay() override {
        return _ears.waitingFrames < 0 ? std::nullopt : std::optional<int>(_ears.waitingFrames);
    }

private:
    Ears& _ears;
    double _lastTime = 0;
};

// As loud as a mixer that somebody has turned up too far.
class LoudProcessor : public ZKAudioProcessor {
public:
    void renderOutput(float** out, int32_t frames) override {
        std::fill_n(out[0], frames, 0.25f);
        // Beyond full scale on purpose: it has to arrive as -1, while 0.25 passes unchanged.
        std::fill_n(out[1], frames, -1.5f);
        ++_renderedCount;
    }
    std::atomic<int> _renderedCount{0};
};

class ZKDirectSoundDeviceTest : public testing::Test {
protected:
    ZKDirectSoundDeviceTest() {
        platform::SoundOutput::replaceWith(
            [this](const platform::SoundOutput::Format& format) -> std::unique_ptr<platform::SoundOutput> {
                ears.format = format;
                // Counted before the attempt can fail, so a test can see that the device keeps
                // trying while the loudspeakers are gone.
                ++ears.openCount;
                if (ears.isBroken)
                    throw std::bad_alloc();
                if (!ears.isPluggedIn)
                    return nullptr;
                return std::make_unique<Loudspeakers>(ears);
            });
        device->setBufferSize(256);
        device->setSourceProcessor(processor);
    }
    // The device has to stop first, because its thread reaches ears through the loudspeakers and
    // the factory captures this. Afterwards the members go in reverse order: device, processor,
    // ears, and the pool last.
    ~ZKDirectSoundDeviceTest() override {
        device->stop();
        device->setSourceProcessor(nullptr);
        platform::SoundOutput::replaceWith(nullptr);
    }

    // Polls for up to 20 seconds. The condition is evaluated once more for the check, so it should
    // stay true once reached, like a growing count. A timeout fails the test without leaving it,
    // so the code that stops the device still runs.
    static void waitUntil(const std::function<bool()>& isTrue) {
        const double end = platform::monotonicSeconds() + 20;
        while (!isTrue() && platform::monotonicSeconds() < end)
            platform::sleepFor(platform::Milliseconds(1));
        EXPECT_TRUE(isTrue());
    }

    ZKPoolScope pool;
    Ears ears;
    const ZKRef<LoudProcessor> processor = ZKNew<LoudProcessor>();
    const ZKRef<ZKDirectSoundDevice> device = ZKNew<ZKDirectSoundDevice>();
};

TEST_F(ZKDirectSoundDeviceTest, PlaysWhatItsSourceRendersWithinTheLimits) {
    device->open();
    ASSERT_TRUE(device->isOpen());
    device->run();
    waitUntil([this] { return ears.heardCount > 3; });
    device->stop();
    EXPECT_THAT(ears.firstSamples, ElementsAre(0.25f, -1.0f, 0.25f, -1.0f));
    EXPECT_EQ(256, ears.format.frameCount);
    // The count must not move once stop() has returned, so stop() may not leave a buffer still
    // being rendered.
    const int count = processor->_renderedCount;
    platform::sleepFor(platform::Milliseconds(20));
    EXPECT_EQ(count, processor->_renderedCount) << "after the stop";
}

// Others play to what is heard, such as machines that follow by MIDI.
TEST_F(ZKDirectSoundDeviceTest, KnowsWhenItsBuffersAreHeard) {
    class Clock : public ZKAudioProcessor {
    public:
        void renderOutput(float**, int32_t) override {
            ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
            delay =
                timeManager->getTimeStamp()->getSystemTime() - timeManager->getStartReferenceSource()->getSystemTime();
        }
        // Stays negative until the first buffer is rendered, which is what the test waits for.
        std::atomic<double> delay{-1};
    };
    const ZKRef<Clock> clock = ZKNew<Clock>();
    device->setSourceProcessor(clock);
    device->open();
    device->run();
    waitUntil([&] { return clock->delay >= 0; });
    // Binds by position, so the names must follow the order of the fields in Format.
    const auto& [channelCount, sampleRate, frameCount, blockCount] = ears.format;
    // While delay() tells nothing, all blocks count as full. Four blocks of 256 frames at 44100
    // Hz, for example, would be 1024 / 44100, about 0.023 s.
    EXPECT_NEAR(clock->delay, static_cast<double>(blockCount * frameCount) / sampleRate, 1e-6);
    ears.waitingFrames = 441; // the machine was busy, and the next buffer comes late
    // 441 / 44100 is 0.01 s, so this expects the device to run at 44100 Hz and to prefer what
    // delay() says.
    waitUntil([&] { return std::abs(clock->delay - 0.01) < 1e-6; });
}

TEST_F(ZKDirectSoundDeviceTest, PlaysOneChannel) {
    class MonoProcessor : public ZKAudioProcessor {
    public:
        void renderOutput(float** out, int32_t frames) override {
            // Steps of 1/1024 are exact in a float, so the samples can be compared without
            // tolerance. A second interleaved channel would break the row of four successive
            // steps.
            for (int32_t frame = 0; frame < frames; ++frame)
                out[0][frame] = static_cast<float>(frame) / 1024;
        }
    };
    device->setSourceProcessor(ZKNew<MonoProcessor>());
    device->setDeviceOutputChannelCount(1);
    device->open();
    device->run();
    waitUntil([this] { return ears.heardCount > 0; });
    device->stop();
    EXPECT_EQ(ears.format.channelCount, 1);
    EXPECT_THAT(ears.firstSamples, ElementsAre(0, 1 / 1024.0f, 2 / 1024.0f, 3 / 1024.0f));
}

TEST_F(ZKDirectSoundDeviceTest, StopsAndMovesTheSongWithoutAClick) {
    class Song : public ZKAudioProcessor {
    public:
        void renderOutput(float** out, int32_t frames) override {
            // Jumps straight between the level and 0, so any smooth passage in what is heard must
            // come from outside the source.
            const float sample = ZKAudioTimeManager::getDefaultTimeManager()->isPlaying() ? level.load() : 0;
            std::fill_n(out[0], frames, sample);
            std::fill_n(out[1], frames, sample);
        }
        std::atomic<float> level{0};
    };
    const ZKRef<Song> song = ZKNew<Song>();
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    transport->setPlayRange(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
    device->setSourceProcessor(song);
    device->open();
    device->run();
    const auto listen = [this] {
        const int count = ears.heardCount;
        // At least five more buffers, or 1280 frames. With steps below 0.01, a fade from 0.5 to 0
        // needs just over 50 of them.
        waitUntil([&] { return ears.heardCount > count + 4; });
    };
    const auto playAt = [&](float level) {
        song->level = level;
        transport->play(ZKAudioTimeManager::Asynchronous);
        listen();
    };
    playAt(0.5f);
    transport->stop(); // and goes elsewhere at once
    playAt(-0.5f);
    transport->stop();
    listen();
    playAt(0.25f);
    device->stop(); // as for another sample rate
    device->run();
    // A quarter of a second at 44100 Hz. The last stop() must therefore keep the loudspeakers for
    // a while after the final samples, which silenceTime shows.
    ears.waitingFrames = 11025;
    listen();
    transport->stop();
    device->stop();

    const std::vector<float>& samples = ears.leftSamples;
    // Each level has to be reached exactly, so a fade that halts short of its goal fails here.
    for (const float level : {0.5f, -0.5f, 0.0f, 0.25f})
        EXPECT_THAT(samples, testing::Contains(level));
    float greatestStep = 0;
    // The samples from before and after the device's restart lie side by side, so a jump across
    // that gap counts too. An abrupt turn from 0.5 to -0.5 would be a step of 1.
    for (size_t index = 1; index < samples.size(); ++index)
        greatestStep = std::max(greatestStep, std::abs(samples[index] - samples[index - 1]));
    EXPECT_LT(greatestStep, 0.01f);
    EXPECT_EQ(samples.back(), 0);
    EXPECT_GE(ears.silenceTime, 0.1) << "until all is heard";
}

TEST_F(ZKDirectSoundDeviceTest, StopsAtOnceWhereNothingSounds) {
    device->setSourceProcessor(nullptr);
    device->open();
    // These frames last 0.4 s at 44100 Hz. With only silence queued, stop() must not wait for
    // them, hence the limit of 0.2 s below.
    ears.waitingFrames = 17640;
    device->run();
    waitUntil([this] { return ears.heardCount > 3; });
    device->stop();
    EXPECT_LT(ears.silenceTime, 0.2);
}

// As where the desktop has only an output that nobody hears. What has sounded may still come.
TEST_F(ZKDirectSoundDeviceTest, StopsWithoutRoomForWhatItHasRendered) {
    ears.waitingFrames = 17640;
    // Silence must come first: heardCount is never reset, and it has to be still 0 after that
    // round.
    for (const bool isSounding : {false, true}) {
        device->setSourceProcessor(isSounding ? processor.get() : nullptr);
        device->open();
        ears.isSuspended = true;
        ears.isAwaited = false;
        device->run();
        waitUntil([this] { return ears.isAwaited.load(); });
        const double start = platform::monotonicSeconds();
        // Makes room only after 100 ms, while stop() is normally already under way. A silent
        // device must have given up by then; a sounding one must still deliver its buffer.
        std::thread desktop([this] {
            platform::sleepFor(platform::Milliseconds(100));
            ears.isSuspended = false;
        });
        device->stop();
        EXPECT_EQ(ears.heardCount > 0, isSounding) << platform::monotonicSeconds() - start;
        // Also keeps this round's change to isSuspended from landing in the next round. The check
        // above must not leave the test early, since destroying a thread that is not joined ends
        // the program.
        desktop.join();
    }
}

TEST_F(ZKDirectSoundDeviceTest, SaysThatThereAreNoLoudspeakers) {
    ears.isPluggedIn = false;
    device->open();
    EXPECT_FALSE(device->isOpen());
    EXPECT_STREQ("There are no loudspeakers.", device->getStatusMessage()->getCString());
}

TEST_F(ZKDirectSoundDeviceTest, GoesOnInSilenceWhileItsLoudspeakersAreGone) {
    device->open();
    device->run();
    // The value that means a loss differs: isPluggedIn turns false, isBroken turns true. Each loss
    // begins only after a buffer was heard, so it strikes during play. Rendering and attempts to
    // reopen must both go on until the state is turned back.
    const auto losesThem = [this](std::atomic<bool>& state, bool lost) {
        const int heardBefore = ears.heardCount;
        waitUntil([&] { return ears.heardCount > heardBefore; });
        state = lost;
        const int renderedCount = processor->_renderedCount;
        const int openCount = ears.openCount;
        waitUntil([&] { return processor->_renderedCount > renderedCount + 10 && ears.openCount > openCount; });
        state = !lost;
        const int heardCount = ears.heardCount;
        waitUntil([&] { return ears.heardCount > heardCount; });
    };
    losesThem(ears.isPluggedIn, false);
    losesThem(ears.isBroken, true);
}

TEST_F(ZKDirectSoundDeviceTest, KeepsTheSpeedOfTheSongWithoutLoudspeakers) {
    device->open();
    // Pulled out after open() but before run(), so no buffer is heard and nothing but the device
    // itself can set the pace.
    ears.isPluggedIn = false;
    const double start = platform::monotonicSeconds();
    device->run();
    platform::sleepFor(platform::Milliseconds(700));
    const int renderedCount = processor->_renderedCount;
    // The buffers that fit into the elapsed time: 0.7 s at 44100 Hz gives about 120. The time is
    // read after renderedCount, so a delay between the two only loosens the upper limit.
    const double playedCount = (platform::monotonicSeconds() - start) * device->getSampleRate() / 256;
    EXPECT_LE(renderedCount, playedCount + 2);
    EXPECT_GT(renderedCount, playedCount / 2); // the machine may be busy
}

} // namespace
