/*
 * Tests the ASIO device against sound cards that exist in memory only, and the conversion of
 * samples on its own. cards.run() plays a number of buffers: setup.play fills the inputs with
 * numbered samples, the device passes them to CrossedCables, and setup.hear notes what reaches the
 * outputs. What a card asks for outside its buffers, such as a reset, takes effect once
 * becomeIdle() fires the queued notifications. The transport and the notification center are
 * shared by all tests, so each test has to leave them at rest.
 */
#include "ZKAudio/Sound/ZKAudioASIODevice.h"

#include "Platform/Sound/memory/MemorySoundCards.h"
#include "ZKAudio/Devices/ZKAudioDeviceDialogs.h"
#include "ZKAudio/Sound/ZKSoundCardSamples.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <limits>

using namespace testing;

namespace {

using Bytes = std::vector<int>;

Bytes toNumbers(std::span<const std::byte> bytes) {
    Bytes numbers;
    for (const std::byte byte : bytes)
        numbers.push_back(std::to_integer<int>(byte));
    return numbers;
}

TEST(ZKSoundCardSamples, AreReadAndWrittenByteByByte) {
    constexpr float nothing = std::numeric_limits<float>::quiet_NaN();
    // Writing clips and then scales: 0.5 in 16 bits becomes 16383 (0x3FFF), 1.7 the greatest
    // number and -3 the least one. NaN becomes silence. The last two types are written as zeros
    // over their full width and read as silence.
    const struct {
        int32_t type;
        float written;
        Bytes bytes;
        float read;
    } samples[] = {
        {platform::cardInt16BigEndian, 0.5F, {0x3F, 0xFF}, 16383 / 32768.0F},
        {platform::cardInt16LittleEndian, 0.5F, {0xFF, 0x3F}, 16383 / 32768.0F},
        {platform::cardInt16LittleEndian, -3, {0x00, 0x80}, -1},
        {platform::cardInt24BigEndian, -0.5F, {0xC0, 0x00, 0x00}, -0.5F},
        {platform::cardInt24LittleEndian, -0.5F, {0x00, 0x00, 0xC0}, -0.5F},
        {platform::cardInt32BigEndian, 1.7F, {0x7F, 0xFF, 0xFF, 0xFF}, 1},
        {platform::cardInt32LittleEndian, 0.25F, {0xFF, 0xFF, 0xFF, 0x1F}, 0.25F},
        {platform::cardInt32LittleEndian, nothing, {0, 0, 0, 0}, 0},
        {platform::cardFloat32BigEndian, 1.7F, {0x3F, 0x80, 0, 0}, 1},
        {platform::cardFloat32LittleEndian, -0.5F, {0, 0, 0, 0xBF}, -0.5F},
        {platform::cardFloat32LittleEndian, nothing, {0, 0, 0, 0}, 0},
        {platform::cardFloat64LittleEndian, 0.5F, {0, 0, 0, 0, 0, 0, 0, 0}, 0},
        {platform::cardInt24In32LittleEndian, 0.5F, {0, 0, 0, 0}, 0},
    };
    for (const auto& sample : samples) {
        SCOPED_TRACE(std::to_string(sample.type) + ": " + std::to_string(sample.written));
        // Twice the size of one sample; the second half must keep its 0x55, or the writer has gone
        // too far.
        std::vector<std::byte> card(2 * sample.bytes.size(), std::byte(0x55));
        ZKWriteSoundCardSamples(sample.type, {&sample.written, 1}, card.data());
        const std::span<const std::byte> bytes = card;
        EXPECT_EQ(toNumbers(bytes.first(sample.bytes.size())), sample.bytes);
        EXPECT_THAT(toNumbers(bytes.subspan(sample.bytes.size())), Each(0x55));
        // Starts at 1, so that an expected 0 has to be written by the reader.
        float read = 1;
        ZKReadSoundCardSamples(sample.type, card.data(), {&read, 1});
        EXPECT_EQ(read, sample.read);
    }
}

TEST(ZKSoundCardSamples, LeaveTheMemoryOfUnknownTypesAlone) {
    std::byte card[] = {std::byte(1), std::byte(2)};
    float samples[] = {0.5F, 0.5F};
    ZKWriteSoundCardSamples(99, samples, card);
    // The width of a sample of unknown type is not known, so nothing may be written to the card;
    // reading such a type gives silence.
    EXPECT_EQ(toNumbers(card), Bytes({1, 2}));
    ZKReadSoundCardSamples(99, card, samples);
    EXPECT_THAT(samples, Each(0));
}

// Plays what comes in, the other way round.
class CrossedCables : public ZKAudioProcessor {
public:
    bool acceptsDeviceInput() override { return true; }
    void receiveDeviceInput(float** buffers, int32_t frames, double, int32_t channelFormat,
                            ZKAudioProcessor*) override {
        // Holds the count that the device announces, although only the first two channels are
        // copied.
        _inputCount = ZKAudioGetChannelCount(channelFormat);
        for (size_t channel = 0; channel < 2; ++channel)
            std::copy_n(buffers[channel], frames, _samples[channel].begin());
        ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
        _sampleIndex = timeManager->getTimeStamp()->getSampleIndex();
        // The time stamp tells when this buffer will be heard and the start reference when its
        // input was played, so the difference covers both latencies.
        _delay = timeManager->getTimeStamp()->getSystemTime() - timeManager->getStartReferenceSource()->getSystemTime();
    }
    void renderOutput(float** out, int32_t frames) override {
        // The channels change places: what came in on the second input leaves on the first output.
        std::copy_n(_samples[1].begin(), frames, out[0]);
        std::copy_n(_samples[0].begin(), frames, out[1]);
    }

    int32_t _inputCount = 0;
    int64_t _sampleIndex = 0;
    double _delay = 0; ///< from what was played to what will be heard
    std::array<std::array<float, 16384>, 2> _samples{};
};

class Dialogs : public ZKAudioDeviceDialogs {
public:
    // From here on alerts are collected in messages instead of being shown; the destructor ends
    // that.
    Dialogs() { install(this); }
    ~Dialogs() override { install(nullptr); }
    void runAlert(ZKString*, ZKString* message) override { messages.emplace_back(message->getUTF8String()); }
    std::vector<std::string> messages;
};

class ZKAudioASIODeviceTest : public Test {
protected:
    ZKAudioASIODeviceTest() {
        platform::SoundCards::install(&cards);
        platform::setMainThreadWaker([] {});
        setup.play = [this](int input, std::span<std::byte> half) {
            // The inputs share one counter and differ in sign. With 64 frames the first input gets
            // 1 to 64 and the second -65 to -128, each times 1024, so a sample's value tells its
            // channel and its place.
            for (size_t offset = 0; offset < half.size(); offset += 4) {
                const int32_t sample = (input == 0 ? 1 : -1) * ++playedCount * 1024;
                std::memcpy(&half[offset], &sample, 4);
            }
        };
        setup.hear = [this](int output, std::span<const std::byte> half) {
            int32_t sample = 0;
            std::memcpy(&sample, half.data(), 4);
            if (output == 0)
                heard.push_back(sample);
        };
        device->setSourceProcessor(cables);
    }
    ~ZKAudioASIODeviceTest() override {
        // The device stops and closes while its card is still installed. Notifications that are
        // still queued are then fired before the waker and the cards go, so that none reaches the
        // next test.
        device->stop();
        device->close();
        device->setSourceProcessor(nullptr);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        platform::setMainThreadWaker(nullptr);
        platform::SoundCards::install(nullptr);
    }

    static std::vector<double> toNumbers(ZKList* list) {
        std::vector<double> numbers;
        for (ZKNumber* number : ZKEach<ZKNumber>(list))
            numbers.push_back(number->getDoubleValue());
        return numbers;
    }
    std::string getStatus() const {
        return device->getStatusMessage() ? device->getStatusMessage()->getUTF8String() : std::string();
    }
    static void becomeIdle() { ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); }

    ZKPoolScope pool;
    Dialogs dialogs;
    platform::MemorySoundCards cards;
    // A reference to the card's live setup: changes to it act on the card at once, even while it
    // is open.
    platform::MemorySoundCards::Setup& setup = cards.plugIn("Studio");
    int32_t playedCount = 0;
    std::vector<int32_t> heard; ///< the first sample of each buffer of the first output
    const ZKRef<CrossedCables> cables = ZKNew<CrossedCables>();
    // Declared last and so destroyed first, before the cables and the cards that it works with.
    const ZKRef<ZKAudioASIODevice> device = ZKAudioASIODevice::createWithDriverName("Studio"_zk);
};

TEST_F(ZKAudioASIODeviceTest, CarriesInputsToItsProcessorsAndTheirSoundToTheOutputs) {
    device->open();
    ASSERT_TRUE(device->isOpen());
    // The card already runs after open(), but until the device runs too it gets silence.
    cards.run("Studio", 2);
    EXPECT_THAT(heard, Each(0)) << "before it runs";
    device->run();
    cards.run("Studio", 1); // the thread's first one
    heard.clear();
    const int32_t first = playedCount;
    const SampleAllocations allocations;
    // The listener's push_back may allocate, which would be counted against the device.
    setup.hear = nullptr;
    cards.run("Studio", 1);
    EXPECT_EQ(allocations.getCount(), 0);
    EXPECT_EQ(cables->_inputCount, 2);
    // The card's 32-bit numbers are divided by 2^31. The first input starts right after the
    // samples played before, and the second one ends 128 samples later, as two inputs of 64 frames
    // each were filled.
    EXPECT_EQ(cables->_samples[0][0], static_cast<float>(first + 1) * 1024 / 2147483648);
    EXPECT_EQ(cables->_samples[1][63], -static_cast<float>(first + 128) * 1024 / 2147483648);
}

TEST_F(ZKAudioASIODeviceTest, KnowsWhenItsBuffersWerePlayedAndAreHeard) {
    setup.latencies = {441, 882};
    device->open();
    device->run();
    cards.run("Studio", 3);
    // The third buffer of 64 frames starts at sample 128.
    EXPECT_EQ(cables->_sampleIndex, 128);
    // Input and output latency together are 441 + 882 = 1323 frames, 0.03 s at 44100 Hz; the
    // output alone takes 882 frames or 0.02 s.
    EXPECT_NEAR(cables->_delay, 0.03, 1e-9);
    EXPECT_NEAR(device->getOutputLatency(), 0.02, 1e-9);
    cards.changeLatencies("Studio", {441, 441});
    setup.position = std::nullopt; // the device counts by itself
    cards.run("Studio", 1);
    EXPECT_EQ(cables->_sampleIndex, 192);
    // The new latencies, 882 frames in all, count from the next buffer on, without opening the
    // device again.
    EXPECT_NEAR(cables->_delay, 0.02, 1e-9);
}

TEST_F(ZKAudioASIODeviceTest, TellsWhyACardCannotBeOpenedAndTriesAgain) {
    setup.error = {16, "Device or resource busy"};
    device->open();
    EXPECT_FALSE(device->isOpen());
    EXPECT_EQ(getStatus(), "Device or resource busy (16)");
    EXPECT_THAT(toNumbers(device->getAvailableSampleRates()), IsEmpty());
    setup.error = {};
    const struct {
        const char* status;
        std::function<void()> breakIt;
        std::function<void()> mendIt;
    } failures[] = {
        {"Cannot initialize static ASIO data.", [&] { setup.bufferSizes.reset(); },
         [&] {
             setup.bufferSizes = {64, 64, 64, 0};
         }},
        {"Cannot create ASIO buffers.", [&] { setup.givesBuffers = false; }, [&] { setup.givesBuffers = true; }},
    };
    // Each round breaks one step of opening and mends it again, so that the next failure is met
    // alone and the last open() can succeed.
    for (const auto& failure : failures) {
        failure.breakIt();
        device->open();
        EXPECT_FALSE(device->isOpen());
        EXPECT_EQ(getStatus(), failure.status);
        // A failed open() must let go of the card, or later attempts would find it in use.
        EXPECT_FALSE(cards.isOpen("Studio"));
        failure.mendIt();
    }
    device->open();
    EXPECT_TRUE(device->isOpen());
    // Success also clears the message of the failure before.
    EXPECT_EQ(getStatus(), "");
    EXPECT_THAT(toNumbers(device->getAvailableSampleRates()), ElementsAre(44100, 48000));

    const ZKRef<ZKAudioASIODevice> missing = ZKAudioASIODevice::createWithDriverName("Sold"_zk);
    missing->open();
    EXPECT_STREQ(missing->getStatusMessage()->getCString(), "Cannot load ASIO driver.");
    EXPECT_EQ(missing->getDefaultBufferSize(), 0);
}

TEST_F(ZKAudioASIODeviceTest, RunsAtTheRateOfACardThatRefusesAnother) {
    setup.sampleRates = {48000, 96000};
    setup.sampleRate = 48000;
    device->open();
    // No rate has been chosen yet, so the card keeps its own.
    EXPECT_EQ(device->getSampleRate(), 48000) << "the card's own, at first";
    device->setSampleRate(96000);
    EXPECT_TRUE(device->isOpen());
    EXPECT_EQ(setup.sampleRate, 96000);
    device->close();
    setup.sampleRates = {48000}; // its clock comes from elsewhere now
    setup.sampleRate = 48000;
    device->open();
    // 96000 was chosen last, but the card no longer offers it; the device follows the card instead
    // of failing to open.
    EXPECT_EQ(device->getSampleRate(), 48000);
    setup.sampleRates = {22050, 32000};
    device->close();
    const ZKRef<ZKAudioASIODevice> other = ZKAudioASIODevice::createWithDriverName("Studio"_zk);
    EXPECT_EQ(other->getDefaultSampleRate(), 44100);
    // The default is 44100 until the card has been asked for its rates. After that it is one that
    // the card offers, here 22050.
    other->getAvailableSampleRates();
    EXPECT_EQ(other->getDefaultSampleRate(), 22050);
}

TEST_F(ZKAudioASIODeviceTest, TakesTheSizeOfBuffersFromTheCardUnlessItLetsTheUserChoose) {
    // The sizes are the least, the greatest, the preferred and the step. A step of 0 leaves one
    // size, the preferred one, or 512 where that is 0 or 20000. With a step, the powers of two
    // within the limits are offered, and 500 is added as the preferred size. Choosing 256 works
    // only where it is offered; otherwise the size stays.
    const struct {
        platform::SoundCard::BufferSizes sizes;
        std::vector<double> offered;
        int32_t sizeAfterChoosing256;
    } cases[] = {
        {{64, 64, 64, 0}, {64}, 64},
        {{64, 512, 0, 0}, {512}, 512}, // no size at all
        {{64, 32768, 20000, 0}, {512}, 512},
        {{100, 1000, 500, 1}, {128, 256, 512, 500}, 256},
        {{512, 8192, 512, 512}, {512, 1024, 2048, 4096, 8192}, 512},
    };
    for (const auto& [sizes, offered, sizeAfterChoosing256] : cases) {
        SCOPED_TRACE(sizes.preferred);
        device->close();
        setup.bufferSizes = sizes;
        device->open();
        device->run();
        EXPECT_EQ(toNumbers(device->getAvailableBufferSizes()), offered);
        device->setBufferSize(256);
        EXPECT_EQ(device->getBufferSize(), sizeAfterChoosing256);
        // A change of size while running must leave the device running.
        EXPECT_TRUE(device->isRunning());
        cards.run("Studio", 2); // as large as the card's
        // The second input has the last numbers of a buffer, so the first input ends one buffer
        // size before playedCount. With 64 frames and two runs, playedCount is 256 and the value
        // is 192.
        EXPECT_EQ(cables->_samples[0][static_cast<size_t>(sizeAfterChoosing256) - 1] * 2147483648 / 1024,
                  static_cast<float>(playedCount - sizeAfterChoosing256));
    }
}

TEST_F(ZKAudioASIODeviceTest, UsesAllChannelsOfTheCard) {
    setup.inputCount = 70;
    setup.outputCount = 4;
    device->open();
    // 70 inputs are cut to 64, the most that the device takes.
    EXPECT_EQ(device->getDeviceInputChannelCount(), 64);
    EXPECT_EQ(device->getDeviceOutputChannelCount(), 4);
    device->setDeviceOutputChannelCount(2);
    device->close();
    setup.inputCount = 0;
    device->open();
    EXPECT_EQ(device->getDeviceInputChannelCount(), 0);
    // The two outputs chosen by hand are kept when the card is opened again, while the number of
    // inputs follows the card.
    EXPECT_EQ(device->getDeviceOutputChannelCount(), 2);
}

TEST_F(ZKAudioASIODeviceTest, EndsWithoutAClickWhereTheSongOrTheDeviceIsStopped) {
    // Half of full scale, so the sound is loud but not clipped.
    constexpr int32_t loud = 1 << 30;
    int32_t sample = loud;
    setup.play = [&](int, std::span<std::byte> half) {
        for (size_t offset = 0; offset < half.size(); offset += 4)
            std::memcpy(&half[offset], &sample, 4);
    };
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    transport->setPlayRange(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
    device->open();
    // The first round stops the song alone, the second one the device as well.
    for (const bool stopsDevice : {false, true}) {
        device->run();
        sample = loud;
        transport->play(ZKAudioTimeManager::Asynchronous);
        cards.run("Studio", 4);
        transport->stop();
        if (stopsDevice)
            device->stop();
        // The input falls silent at once, so what is heard from here on is the rest of the loud
        // sound and its fade.
        sample = 0;
        heard.clear();
        cards.run("Studio", 3);
        // The first buffer still begins above 95 percent of the loud level and the third begins at
        // zero. A sound that was cut off or went on would miss one of the two.
        EXPECT_THAT(heard, ElementsAre(Gt(loud / 100 * 95), _, 0)) << stopsDevice;
    }
}

TEST_F(ZKAudioASIODeviceTest, OpensACardAnewThatAsksForIt) {
    device->open();
    device->run();
    setup.sampleRates = {48000};
    setup.sampleRate = 48000;
    cards.requestReset("Studio");
    heard.clear();
    cards.run("Studio", 1);
    // The count is still at its initial 0, so no input has been handed on since the request for a
    // reset.
    EXPECT_EQ(cables->_inputCount, 0) << "its buffers are left alone";
    const int openingCount = cards.openingCount("Studio");
    becomeIdle();
    // The card is opened anew once, the device goes on running by itself and takes over the card's
    // new rate of 48000, without an alert.
    EXPECT_EQ(cards.openingCount("Studio"), openingCount + 1);
    EXPECT_TRUE(device->isRunning());
    EXPECT_EQ(device->getSampleRate(), 48000);
    cards.run("Studio", 1);
    EXPECT_EQ(cables->_inputCount, 2);
    EXPECT_THAT(dialogs.messages, IsEmpty());
}

TEST_F(ZKAudioASIODeviceTest, LeavesTheSongToItsMachineWhenTheCardHasStartedAnew) {
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKRef<ZKMidiClockReceiver> drums = ZKNew<ZKMidiClockReceiver>();
    const auto send = [&](uint8_t status) {
        drums->receivePacket(ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createWithStatusByte(status), 0));
        // The receiver passes on Start and Stop as requests, which the transport carries out here.
        transport->executeRequests();
    };
    transport->setMidiClockReceiver(drums);
    device->open();
    device->run();
    send(ZKMidiEvent::Start);
    cards.requestReset("Studio");
    becomeIdle();
    EXPECT_TRUE(transport->isPlaying());
    // The new start must not turn a song that follows its machine into one that runs by the card's
    // clock.
    EXPECT_EQ(transport->getSyncMode(), ZKAudioTimeManager::Synchronous);
    // Stop arrives between stopForChange() and goOnPlaying(), as it could during a reset. Going on
    // must then respect that the machine has stopped and not start the song again.
    EXPECT_TRUE(transport->stopForChange());
    send(ZKMidiEvent::Stop);
    transport->goOnPlaying();
    EXPECT_FALSE(transport->isPlaying());
    transport->stop();
    // The transport outlives the receiver made here, so it is detached before the test ends.
    transport->setMidiClockReceiver(nullptr);
}

TEST_F(ZKAudioASIODeviceTest, SaysThatACardHasGoneAndTakesItBack) {
    device->open();
    device->run();
    cards.unplug("Studio");
    // The loss is noticed here: the device closes, stops running and tells the user once.
    becomeIdle();
    EXPECT_FALSE(device->isOpen());
    EXPECT_FALSE(device->isRunning());
    EXPECT_THAT(dialogs.messages, ElementsAre("Cannot use Studio: Cannot load ASIO driver."));
    cards.plugIn("Studio");
    // The device object stays usable and finds the card by its name again.
    device->open();
    device->run();
    cards.run("Studio", 1);
    EXPECT_EQ(cables->_inputCount, 2);
}

TEST_F(ZKAudioASIODeviceTest, TellsOfFramesThatWereLostWhileTheSongPlayed) {
    device->open();
    device->run();
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    struct Listener : ZKObject {
        void handleNotification(ZKNotification*) override { ++count; }
        int count = 0;
    };
    const ZKRef<Listener> listener = ZKNew<Listener>();
    ZKNotificationCenter::getDefaultCenter()->addObserver(listener, "ZKAudioDeviceBufferUnderrunNotification"_zk);
    const auto loseFrames = [&] {
        // Two regular buffers come first; then the card's position leaps by 64 frames, one whole
        // buffer, which the next run has to notice.
        cards.run("Studio", 2);
        *setup.position += 64;
        cards.run("Studio", 1);
    };
    const auto loseFramesOfSong = [&] {
        transport->play(ZKAudioTimeManager::Asynchronous);
        loseFrames();
        transport->stop();
        device->stop();
    };
    transport->setPlayRange(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
    loseFramesOfSong();
    EXPECT_EQ(listener->count, 0) << "the card has just started, as the user has set it up anew";
    *setup.position = 1000000;
    // Lets the card take up its new position while the device is stopped, so that this leap is not
    // taken for a loss.
    cards.run("Studio", 1);
    device->run();
    loseFrames();
    device->stop();
    EXPECT_EQ(listener->count, 0) << "nobody has missed them";
    device->run();
    loseFramesOfSong();
    // Of the losses so far, only this one happened in a playing song on a card that had not just
    // been opened.
    EXPECT_EQ(listener->count, 1);

    device->run();
    transport->play(ZKAudioTimeManager::Asynchronous);
    loseFrames();
    transport->stop();
    // The reset follows the loss before anything was told of it, and so the loss is put down to
    // the card, not to the size of the buffers.
    cards.requestReset("Studio");
    becomeIdle();
    EXPECT_TRUE(device->isRunning());
    EXPECT_EQ(listener->count, 1) << "greater buffers would not have kept the card";
}

TEST_F(ZKAudioASIODeviceTest, ShowsTheSettingsOfTheCard) {
    // The panel opens without a call to open() before it.
    device->showControlPanel();
    EXPECT_EQ(cards.panelCount("Studio"), 1);
    // An error from the panel ends up as a line on the standard output, with its code in
    // parentheses, so the output is captured.
    setup.panelError = 2;
    internal::CaptureStdout();
    device->showControlPanel();
    EXPECT_THAT(internal::GetCapturedStdout(), HasSubstr("Running the ASIO control panel failed. (2)"));
}

} // namespace
