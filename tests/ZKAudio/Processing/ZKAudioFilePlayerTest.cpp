#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SampleAllocations.h"
#include "tests/ZKAudio/SoundFiles/SampleStreams.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <cmath>
#include <gmock/gmock.h>

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

using Samples = std::vector<float>;

// Writes down the notifications of players.
class PlayerListener : public ZKObject {
    ZK_OBJECT(PlayerListener, ZKObject)
public:
    void initObject() override {
        Inherited::initObject();
        for (const char* name :
             {"ZKAudioFilePlayerDidPlayRangeNotification", "ZKAudioFilePlayerDidChooseNextSoundOfSequenceNotification"})
            ZKNotificationCenter::getDefaultCenter()->addObserver(this, ZKString::createWithCString(name));
    }
    void handleNotification(ZKNotification* notification) override {
        auto* player = ZKCast<ZKAudioFilePlayer>(notification->getSender());
        const bool isAtEnd = notification->getName()->isEqual("ZKAudioFilePlayerDidPlayRangeNotification"_zk);
        _heard.push_back((isAtEnd ? "end of " : "next is ") +
                         textOf(player->getSoundFile()->getFilePath()->getLastPathComponent()));
    }

    std::vector<std::string> takeHeard() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return std::exchange(_heard, {});
    }

private:
    std::vector<std::string> _heard;
};
ZK_DESCRIBE(PlayerListener);

class ZKAudioFilePlayerTest : public testing::Test {
protected:
    ZKAudioFilePlayerTest() {
        ZKTimerService::installService(&timers);
        run(44100, ZKAudioMono);
    }
    ~ZKAudioFilePlayerTest() override {
        player->stop();
        player->setSequence(nullptr);
        listener->takeHeard(); // the next test hears its own
        EXPECT_EQ(timers.getTimerCount(), 0) << "a file still has a player";
        ZKTimerService::installService(nullptr);
    }

    ZKSoundFile* openStream(const std::string& name, int32_t channelCount, int32_t frameCount,
                            int32_t sampleRate = 44100) {
        writeSampleStream(folder / name, channelCount, frameCount, sampleRate);
        return ZKSoundFile::soundFileWithPath(pathOf(folder / name));
    }

    void run(double sampleRate, int32_t channelFormat) {
        player->stop();
        player->setSampleRate(sampleRate);
        player->setBufferSize(512);
        player->setOutputChannelFormat(channelFormat);
        player->run();
    }

    // What is heard on each channel, while the time goes by.
    std::vector<Samples> playChannels(int32_t frameCount, int32_t bufferSize = 512) {
        std::vector<Samples> heard(static_cast<size_t>(player->getOutputChannelCount()));
        const ZKAudioChannels buffers = ZKAudioMakeChannels(bufferSize, player->getOutputChannelFormat());
        for (int32_t frame = 0; frame < frameCount; frame += bufferSize) {
            const int32_t count = std::min(bufferSize, frameCount - frame);
            for (size_t channel = 0; channel < heard.size(); ++channel)
                std::fill_n(buffers[channel], bufferSize, 42.0f);
            const SampleAllocations allocations;
            player->process(nullptr, buffers.get(), count);
            EXPECT_EQ(allocations.getCount(), 0);
            for (size_t channel = 0; channel < heard.size(); ++channel)
                heard[channel].insert(heard[channel].end(), buffers[channel], buffers[channel] + count);
            timers.advance(count / player->getSampleRate());
        }
        return heard;
    }
    Samples play(int32_t frameCount, int32_t bufferSize = 512) { return playChannels(frameCount, bufferSize).front(); }

    // Those of the stream's first channel.
    static Samples samplesFrom(int32_t start, int32_t count) {
        Samples samples;
        for (int32_t frame = start; frame < start + count; ++frame)
            samples.push_back(sampleOfStream(0, frame));
        return samples;
    }

    const TestFolder folder;
    const ZKPoolScope pool;
    ZKManualTimerService timers;
    const ZKRef<ZKAudioFilePlayer> player = ZKNew<ZKAudioFilePlayer>();
    const ZKRef<PlayerListener> listener = ZKNew<PlayerListener>();
};

float interpolateStream(int32_t channel, int32_t frameCount, double position) {
    const double frame = std::floor(position);
    const auto sampleAt = [&](double place) {
        return place < frameCount ? sampleOfStream(channel, static_cast<int64_t>(place)) : 0;
    };
    return static_cast<float>(sampleAt(frame) + (sampleAt(frame + 1) - sampleAt(frame)) * (position - frame));
}

TEST_F(ZKAudioFilePlayerTest, SoundsTheSameInBuffersOfAnySize) {
    constexpr int32_t fileLength = 100001;
    constexpr struct {
        int32_t fileRate;
        int32_t playerRate;
        int32_t fileChannels;
        int32_t outputFormat;
        std::vector<int32_t> (*channelsHeard)();
    } cases[] = {
        {44100, 44100, 1, ZKAudioMono, [] { return std::vector{0}; }},
        {44100, 48000, 2, ZKAudioStereo,
         [] {
             return std::vector{0, 1};
         }},
        {48000, 44100, 1, ZKAudioStereo,
         [] {
             return std::vector{0, 0};
         }},
        {96000, 44100, 2, ZKAudioMono, [] { return std::vector{0}; }},
        {22050, 96000, 2, ZKAudioBus | 3,
         [] {
             return std::vector{0, 1, 0};
         }},
    };
    for (const auto& [fileRate, playerRate, fileChannels, outputFormat, channelsHeard] : cases) {
        SCOPED_TRACE(testing::Message() << fileRate << " at " << playerRate);
        const double step = static_cast<double>(fileRate) / playerRate;
        const auto length = static_cast<int32_t>(fileLength / step);
        run(playerRate, outputFormat);
        ZKSoundFile* file = openStream("stream.wav", fileChannels, fileLength, fileRate);
        std::vector<Samples> expected;
        for (int32_t channel : channelsHeard()) {
            Samples& samples = expected.emplace_back(length + 1000);
            for (int32_t i = 0; i < length; ++i)
                samples[static_cast<size_t>(i)] = interpolateStream(channel, fileLength, i * step);
        }
        player->setSoundFile(file);
        const std::vector<Samples> heard = playChannels(length + 1000, 32);
        for (size_t channel = 0; channel < expected.size(); ++channel)
            EXPECT_THAT(heard[channel],
                        testing::Pointwise(testing::FloatNear(fileRate == playerRate ? 0 : 1e-6f), expected[channel]));
        for (int32_t bufferSize : {64, 512, 2048, length + 1000}) {
            player->setSoundFile(file);
            EXPECT_EQ(playChannels(length + 1000, bufferSize), heard) << bufferSize;
        }
    }
}

TEST_F(ZKAudioFilePlayerTest, PlaysARange) {
    ZKSoundFile* file = openStream("stream.wav", 1, 5000);
    constexpr struct {
        int32_t start;
        int32_t length;
        int32_t position;
        int32_t firstHeard;
        int32_t heardCount;
        bool isPlaying;
    } cases[] = {
        {1000, 700, 1000, 1000, 700, true}, {1000, 700, 1600, 1600, 100, true},
        {1000, 700, 900, 900, 800, false}, // stands before the range
        {1000, 700, 1700, 0, 0, false},     {1000, 0, 1000, 0, 0, false},
        {1000, -5, 1000, 0, 0, false},      {4800, 700, 4800, 4800, 200, true},
        {6000, 700, 6000, 0, 0, false},     {2000000000, 2000000000, 2000000000, 0, 0, false},
        {-100, 700, -100, 0, 600, true},
    };
    for (const auto& [start, length, position, firstHeard, heardCount, isPlaying] : cases) {
        SCOPED_TRACE(testing::Message() << start << "+" << length << " from " << position);
        player->setSoundFileRange(file, start, length, position);
        EXPECT_EQ(player->isPlaying(), isPlaying);
        Samples expected = samplesFrom(firstHeard, heardCount);
        expected.resize(1024);
        EXPECT_EQ(play(1024), expected);
        EXPECT_FALSE(player->isPlaying());
    }
}

TEST_F(ZKAudioFilePlayerTest, LoopsWithoutAGap) {
    ZKSoundFile* file = openStream("stream.wav", 1, 400000);
    player->setLoops(true);
    for (int32_t length : {1, 1000, 40000, 300000}) {
        player->setSoundFileRange(file, 10000, length, 10000);
        Samples expected;
        while (expected.size() < 350000) {
            const Samples pass = samplesFrom(10000, length);
            expected.insert(expected.end(), pass.begin(), pass.end());
        }
        expected.resize(350000);
        EXPECT_EQ(play(350000), expected) << length;
        EXPECT_TRUE(player->isPlaying());
        EXPECT_THAT(listener->takeHeard(), IsEmpty());
    }
    player->setLoops(false);
    play(300000);
    EXPECT_FALSE(player->isPlaying());
    player->setLoops(true); // begins anew
    EXPECT_EQ(play(512), samplesFrom(10000, 512));
}

TEST_F(ZKAudioFilePlayerTest, IsSilentInALoopWithoutAFrame) {
    constexpr struct {
        int32_t fileRate;
        int32_t start;
        int32_t length;
    } cases[] = {{44100, 100, 0}, {44100, 5000, 100}, {44100, 100, -100}, {192000, 100, 4}};
    player->setLoops(true);
    for (const auto& [fileRate, start, length] : cases) {
        player->setSoundFileRange(openStream("stream.wav", 1, 5000, fileRate), start, length, start);
        EXPECT_THAT(play(5000), Each(0)) << start << "+" << length;
        EXPECT_FALSE(player->isPlaying());
        EXPECT_THAT(listener->takeHeard(), ElementsAre("end of stream.wav"));
    }
}

TEST_F(ZKAudioFilePlayerTest, TellsOfTheEndUntilItHasSomethingElseToDo) {
    ZKSoundFile* file = openStream("stream.wav", 1, 5000);
    player->setSoundFile(file);
    play(4608);
    EXPECT_THAT(listener->takeHeard(), IsEmpty());
    for (int32_t turn = 0; turn < 2; ++turn) {
        play(5000);
        EXPECT_THAT(listener->takeHeard(), ElementsAre("end of stream.wav"));
    }
    player->setSoundFile(nullptr);
    EXPECT_FALSE(player->getSoundFile());
    EXPECT_EQ(player->getPosition(), -1);
    EXPECT_THAT(play(5000), Each(0));
    EXPECT_THAT(listener->takeHeard(), IsEmpty());
}

TEST_F(ZKAudioFilePlayerTest, GoesOnWithTheNextFileOfASequence) {
    ZKSoundFile* file = openStream("1.wav", 1, 10000);
    openStream("2.wav", 2, 20000, 22050);
    openStream("3.wav", 1, 10000);
    player->setSequence(ZKList::createWithObjects(pathOf(folder / "0.wav"), pathOf(folder / "1.wav"),
                                                  pathOf(folder / "2.wav"), pathOf(folder / "3.wav"),
                                                  pathOf(folder / "missing.wav"), pathOf(folder / "1.wav")));
    player->setSoundFileRange(file, 3000, 6000, 3000);
    const Samples heard = play(60000);
    Samples expected = samplesFrom(3000, 6000);
    for (int32_t i = 0; i < 40000; ++i)
        expected.push_back(interpolateStream(0, 20000, i * 0.5));
    const Samples last = samplesFrom(0, 10000);
    expected.insert(expected.end(), last.begin(), last.end());
    expected.resize(60000);
    EXPECT_THAT(heard, testing::Pointwise(testing::FloatNear(1e-6f), expected));
    EXPECT_FALSE(player->isPlaying()) << "the file that follows is missing";
}

TEST_F(ZKAudioFilePlayerTest, TellsWhichFileOfASequencePlays) {
    ZKSoundFile* file = openStream("1.wav", 1, 10000);
    openStream("2.wav", 1, 10000);
    player->setSequence(ZKList::createWithObjects(pathOf(folder / "1.wav"), pathOf(folder / "2.wav")));
    player->setSoundFile(file);
    play(9728);
    EXPECT_THAT(listener->takeHeard(), IsEmpty());
    play(5000);
    EXPECT_THAT(listener->takeHeard(), ElementsAre("next is 2.wav"));
    play(10000);
    EXPECT_THAT(listener->takeHeard(), ElementsAre("end of 2.wav"));

    // Without the sequence, what was made ready for it does not sound.
    player->setSoundFile(file);
    play(9728);
    player->setSequence(nullptr);
    timers.advance(0.1);
    play(5000);
    EXPECT_THAT(listener->takeHeard(), ElementsAre("end of 1.wav"));
}

TEST_F(ZKAudioFilePlayerTest, StaysAtItsPlaceWhileItStandsStill) {
    player->setSoundFile(openStream("stream.wav", 1, 50000));
    player->setGain(0.5f);
    play(1000);
    player->stop();
    EXPECT_FALSE(player->isPlaying());
    EXPECT_EQ(player->getPosition(), 1000);
    player->setSampleRate(88200);
    player->run();
    const Samples heard = play(1000);
    for (int32_t i = 0; i < 1000; ++i)
        ASSERT_FLOAT_EQ(heard[static_cast<size_t>(i)], interpolateStream(0, 50000, 1000 + i * 0.5) / 2) << i;
    EXPECT_EQ(player->getPosition(), 1500);
}

} // namespace
