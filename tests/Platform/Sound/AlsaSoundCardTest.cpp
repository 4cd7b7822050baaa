#include "Platform/Clock.h"
#include "Platform/Sound/SoundCard.h"
#include "tests/Platform/TestFolder.h"

#include <alsa/asoundlib.h>
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>

using namespace platform;
using namespace testing;

namespace {

constexpr size_t frameCount = 256;
constexpr int bufferCount = 20;
constexpr int wayToLoudspeakers = 900; // frames
constexpr int wayToHeadphones = 500;
constexpr int readingsInRound = 5;

// In buffers, from the start of a card.
constexpr int hitchStart = 100;
constexpr int hitchEnd = 300;
constexpr int changeToHeadphones = 1000;
constexpr int end = 2000;

std::atomic<int> bufferIndex = 0;
std::atomic<int> lateFrames = 0; ///< that have come in during a hitch
std::atomic<bool> isInputMixedUp = false;
std::atomic<bool> hasSleptMeanwhile = false; ///< the whole program, longer than anybody waits for a card
std::atomic<int> inputStartCount = 0; ///< more than one for each start, as the library's layers are asked in turn

/// A microphone that gives its frames in long blocks, and loudspeakers that run dry. All is counted in frames.
struct Blocks {
    int available() const { return now / length * length - readCount; }
    void waitFor(int count) {
        while (available() < count)
            now = (now / length + 1) * length;
    }
    int play(int count) {
        const int capacity = 2 * bufferLength;
        if (now > playedUntil) {
            ++gapCount;
            return -EPIPE;
        }
        playedUntil += count;
        now = std::max(now, playedUntil - capacity);
        return count;
    }
    int way() const { return playedUntil - readCount; }

    int bufferLength;
    int length = 4 * bufferLength;
    int now = 0;
    int readCount = 0;
    int playedUntil = 0;
    int gapCount = 0;
};
Blocks* blocks = nullptr; ///< null where the library's own card runs

template <typename Function>
Function* libraryFunction(const char* name, Function*) {
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

} // namespace

extern "C" int snd_pcm_wait(snd_pcm_t* pcm, int timeout) {
    if (hasSleptMeanwhile.exchange(false))
        return 0;
    if (!blocks)
        return libraryFunction("snd_pcm_wait", &snd_pcm_wait)(pcm, timeout);
    blocks->waitFor(blocks->bufferLength);
    return 1;
}

extern "C" int snd_pcm_prepare(snd_pcm_t* pcm) {
    if (snd_pcm_stream(pcm) == SND_PCM_STREAM_CAPTURE)
        ++inputStartCount;
    else if (blocks)
        blocks->playedUntil = blocks->now;
    return libraryFunction("snd_pcm_prepare", &snd_pcm_prepare)(pcm);
}

extern "C" snd_pcm_sframes_t snd_pcm_readn(snd_pcm_t* pcm, void** channels, snd_pcm_uframes_t count) {
    if (!blocks)
        return libraryFunction("snd_pcm_readn", &snd_pcm_readn)(pcm, channels, count);
    blocks->readCount += static_cast<int>(count);
    return static_cast<snd_pcm_sframes_t>(count);
}

extern "C" snd_pcm_sframes_t snd_pcm_writen(snd_pcm_t* pcm, void** channels, snd_pcm_uframes_t count) {
    return blocks ? blocks->play(static_cast<int>(count))
                  : libraryFunction("snd_pcm_writen", &snd_pcm_writen)(pcm, channels, count);
}

// As with PulseAudio, which sees the whole way only now and then, and after a hitch takes new frames for old ones.
extern "C" int snd_pcm_delay(snd_pcm_t* pcm, snd_pcm_sframes_t* frames) {
    static int readingCount = 0;
    const int index = bufferIndex;
    if (snd_pcm_stream(pcm) == SND_PCM_STREAM_CAPTURE)
        *frames = index >= hitchStart && index < hitchEnd ? 96000 : 0;
    else
        *frames = (index < changeToHeadphones ? wayToLoudspeakers : wayToHeadphones) -
                  100 * (readingCount++ % readingsInRound);
    return 0;
}

// PulseAudio does not say so when more has come in than there is room for.
extern "C" snd_pcm_sframes_t snd_pcm_avail(snd_pcm_t* pcm) {
    if (snd_pcm_stream(pcm) == SND_PCM_STREAM_PLAYBACK)
        return snd_pcm_avail_update(pcm);
    if (blocks)
        return blocks->available();
    snd_pcm_uframes_t capacity = 0;
    snd_pcm_uframes_t period = 0;
    snd_pcm_get_params(pcm, &capacity, &period);
    const int frames = lateFrames.exchange(0);
    if (frames > static_cast<int>(capacity))
        isInputMixedUp = true;
    return frames;
}

namespace {

// Sends its second input to its first output, and silence to the other one.
class Cable : public SoundCardClient {
public:
    explicit Cable(SoundCard& card) : _card(card) { bufferIndex = 0; }
    void processHalf(int half, std::optional<int64_t> position) noexcept override {
        const auto index = static_cast<size_t>(half);
        firstSamples.push_back(*reinterpret_cast<const float*>(_card.input(1).halves[index]));
        std::memcpy(_card.output(0).halves[index], _card.input(1).halves[index], frameCount * sizeof(float));
        leap = *position - int64_t(frameCount) * count;
        bufferIndex = ++count;
        if (count == lateAfter.first) {
            if (blocks)
                blocks->now += lateAfter.second;
            else
                lateFrames = lateAfter.second;
        }
        _card.measureLatencies();
        if (pause > Milliseconds(0))
            sleepFor(pause);
    }
    void requestReset() noexcept override { isResetRequested = true; }
    void latenciesDidChange(SoundCardLatencies latencies) noexcept override {
        ways.push_back(latencies.input + latencies.output);
    }

    Milliseconds pause{0};               ///< that each buffer takes
    std::pair<int, int> lateAfter{0, 0}; ///< after which buffer the hitch comes, and its frames
    std::vector<int> ways;               ///< there and back, in frames, as each buffer learns it
    std::vector<float> firstSamples;     ///< of what came in with each buffer
    std::atomic<int> count = 0;
    std::atomic<bool> isResetRequested = false;
    std::atomic<int64_t> leap = 0; ///< frames that were lost so far

private:
    SoundCard& _card;
};

// The machine's sound library works as ever, but its card is a pair of files.
class AlsaSoundCardTest : public Test {
protected:
    AlsaSoundCardTest() {
        std::vector<float> frames;
        for (size_t frame = 0; frame < bufferCount * frameCount; ++frame)
            frames.insert(frames.end(), {0.5F, static_cast<float>(frame) / 65536});
        folder.write("input", {reinterpret_cast<const char*>(frames.data()), frames.size() * sizeof(float)});
        writeSettings("pcm.!default { type asym playback.pcm " + makeStream("file", "output") + " capture.pcm " +
                      makeStream("file /dev/null infile", "input") + " }\n");
        setenv("ALSA_CONFIG_PATH", (folder / "alsa.conf").c_str(), 1);
    }
    ~AlsaSoundCardTest() override { unsetenv("ALSA_CONFIG_PATH"); }

    /// With the conversions that each machine has.
    void writeSettings(const std::string& defaultDevice) const {
        folder.write("alsa.conf", defaultDevice + "pcm.plug { @args [ SLAVE ] @args.SLAVE { type string } "
                                                  "type plug slave.pcm $SLAVE }\n");
    }
    std::string makeStream(const std::string& option, const std::string& name) const {
        return "{ type plug slave { format FLOAT_LE channels 2 rate 48000 pcm { type file slave.pcm { type null } "
               "format raw " +
               option + " \"" + folder / name + "\" } } }";
    }
    static std::unique_ptr<SoundCard> openCard() {
        SoundCard::Error error;
        std::unique_ptr<SoundCard> card = SoundCards::current().open("Desktop Sound", error);
        EXPECT_TRUE(card) << error.text;
        return card;
    }
    /// Ends the card after that many buffers.
    static void play(std::unique_ptr<SoundCard> card, Cable& cable, int count, int bufferLength = frameCount) {
        ASSERT_TRUE(card->createBuffers(2, 2, bufferLength, cable));
        ASSERT_TRUE(card->start());
        const double latest = monotonicSeconds() + 20;
        while (cable.count < count && !cable.isResetRequested && monotonicSeconds() < latest)
            sleepFor(Milliseconds(1));
    }
    std::vector<float> readOutput() const {
        const std::string bytes = folder.read("output");
        std::vector<float> samples(bytes.size() / sizeof(float));
        std::memcpy(samples.data(), bytes.data(), samples.size() * sizeof(float));
        return samples;
    }

    const TestFolder folder;
};

TEST_F(AlsaSoundCardTest, RecordsAndPlaysBufferByBuffer) {
    std::unique_ptr<SoundCard> card = openCard();
    ASSERT_TRUE(card);
    EXPECT_EQ(card->sampleRate(), 0);
    EXPECT_FALSE(card->setSampleRate(44100));
    EXPECT_EQ(card->sampleRate(), 48000) << "its only one";
    ASSERT_EQ(card->inputCount(), 2);
    ASSERT_EQ(card->outputCount(), 2);
    ASSERT_TRUE(card->bufferSizes());

    Cable cable(*card);
    play(std::move(card), cable, bufferCount + 1);
    EXPECT_EQ(cable.leap, 0);

    const std::vector<float> played = readOutput();
    constexpr size_t silence = 2 * frameCount; // while the first buffer is recorded
    ASSERT_GE(played.size(), 2 * (silence + bufferCount * frameCount));
    for (size_t frame = 0; frame < silence + bufferCount * frameCount; ++frame) {
        ASSERT_EQ(played[2 * frame], frame < silence ? 0 : static_cast<float>(frame - silence) / 65536) << frame;
        ASSERT_EQ(played[2 * frame + 1], 0) << frame;
    }
}

// What belongs to the time in which nothing was heard would delay all that follows. What was sung then is kept.
TEST_F(AlsaSoundCardTest, RecordsOnInTimeAfterAHitch) {
    std::unique_ptr<SoundCard> card = openCard();
    ASSERT_TRUE(card);
    card->setSampleRate(48000);
    Cable cable(*card);
    constexpr size_t hitch = 10 * frameCount + 100; // and ends within a buffer
    constexpr size_t silence = 2 * frameCount;      // for so long the output has held out
    constexpr size_t lostCount = hitch - silence;
    constexpr size_t countBefore = 3 * frameCount;
    cable.lateAfter = {countBefore / frameCount, hitch};
    play(std::move(card), cable, bufferCount);
    EXPECT_FALSE(isInputMixedUp);
    EXPECT_EQ(cable.leap, lostCount) << "the user is told";

    const std::vector<float> played = readOutput();
    ASSERT_GE(played.size(), 2 * (silence + bufferCount * frameCount - lostCount));
    for (size_t frame = 0; frame < bufferCount * frameCount - lostCount; ++frame)
        ASSERT_EQ(played[2 * (silence + frame)],
                  static_cast<float>(frame < countBefore ? frame : frame + lostCount) / 65536)
            << frame;
    ASSERT_GE(cable.firstSamples.size(), static_cast<size_t>(bufferCount));
    for (size_t buffer = 0; buffer < bufferCount; ++buffer)
        ASSERT_EQ(cable.firstSamples[buffer], static_cast<float>(buffer * frameCount) / 65536) << "a hole in the take";
}

TEST_F(AlsaSoundCardTest, GoesOnAfterTheProgramWasHeldUpForLong) {
    std::unique_ptr<SoundCard> card = openCard();
    ASSERT_TRUE(card);
    card->setSampleRate(48000);
    Cable cable(*card);
    hasSleptMeanwhile = true;
    play(std::move(card), cable, bufferCount);
    EXPECT_FALSE(hasSleptMeanwhile);
    EXPECT_FALSE(cable.isResetRequested) << "a take would end";
}

// The desktop's own sound comes so, for instance.
TEST_F(AlsaSoundCardTest, PlaysOnWithoutGapsWhereTheInputComesInLongBlocks) {
    for (const int bufferLength : {static_cast<int>(frameCount), 8192}) {
        SCOPED_TRACE(bufferLength);
        std::unique_ptr<SoundCard> card = openCard();
        ASSERT_TRUE(card);
        card->setSampleRate(48000);
        Cable cable(*card);
        Blocks microphone{.bufferLength = bufferLength};
        blocks = &microphone;
        cable.lateAfter = {500, 20 * bufferLength};
        play(std::move(card), cable, 1000, bufferLength);
        blocks = nullptr;
        constexpr int learningCount = 5;
        EXPECT_EQ(microphone.gapCount, learningCount + 1) << "a hitch makes one";
        EXPECT_EQ(microphone.way(), microphone.length) << "no longer than it must be";
    }
}

TEST_F(AlsaSoundCardTest, TellsTheSameWayAfterAHitchAndFollowsAChange) {
    std::unique_ptr<SoundCard> card = openCard();
    ASSERT_TRUE(card);
    card->setSampleRate(48000);
    Cable cable(*card);
    play(std::move(card), cable, end);
    ASSERT_GE(cable.ways.size(), end);
    for (size_t index = readingsInRound - 1; index < changeToHeadphones; ++index)
        ASSERT_EQ(cable.ways[index], frameCount + wayToLoudspeakers) << "a take would lie elsewhere at " << index;
    EXPECT_EQ(cable.ways.back(), frameCount + wayToHeadphones);
}

// This one is always out of samples, as PulseAudio is once it has come too late: it gets some silence ahead again.
TEST_F(AlsaSoundCardTest, StartsAnewWhereNothingIsLeftToBeHeard) {
    std::unique_ptr<SoundCard> card = openCard();
    ASSERT_TRUE(card);
    card->setSampleRate(48000);
    Cable cable(*card);
    cable.pause = Milliseconds(10);
    ASSERT_TRUE(card->createBuffers(2, 2, frameCount, cable));
    ASSERT_TRUE(card->start());
    const int startCount = inputStartCount;
    sleepFor(Milliseconds(800));
    card = nullptr;
    EXPECT_FALSE(cable.isResetRequested);
    EXPECT_EQ(inputStartCount, startCount) << "a take would have a hole";
    constexpr int silentCount = 2; // at each start, and one buffer is lost with the second
    EXPECT_GE(readOutput().size() / 2, static_cast<size_t>(2 * silentCount + cable.count - 1) * frameCount);
}

// Sound servers are particular: one takes no channels side by side, this one no floats.
TEST_F(AlsaSoundCardTest, PlaysAndRecordsInTheDesktopsOwnForm) {
    writeSettings("pcm.!default { type linear slave { format S16_LE pcm { type null } } }\n");
    const std::unique_ptr<SoundCard> card = openCard();
    ASSERT_TRUE(card);
    card->setSampleRate(44100);
    Cable cable(*card);
    EXPECT_TRUE(card->createBuffers(2, 2, frameCount, cable));
}

TEST_F(AlsaSoundCardTest, SaysWhyItCannotBeOpened) {
    writeSettings("pcm.!default { type hw card 31 }\n");
    SoundCard::Error error;
    EXPECT_FALSE(SoundCards::current().open("Desktop Sound", error));
    EXPECT_NE(error.number, 0);
    EXPECT_NE(error.text, "");
    error = {};
    EXPECT_FALSE(SoundCards::current().open("No such card", error));
    EXPECT_EQ(error.number, 0);
}

} // namespace
