/*
 * Tests what an audio device does around its hardware, with a device and a mixer that note what
 * happens to them. The fixture links the mixer to the device as its source; processDeviceBuffer
 * then plays the driver's part, handing the mixer input and fetching its output. Calls such as
 * open and stop and the observed notifications gather in one shared list, which takeHeard returns
 * and empties, so tests call it first to drop the events of their setup. Preferences, registered
 * devices and the default device are global and outlive each test.
 */
#include "tests/ZKAudio/Processing/SampleProcessors.h"
#include "tests/ZKAudio/Time/SampleTransport.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <thread>

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

// Hardware with a few channels, which writes down what becomes of it.
class SampleHardware : public ZKAudioDevice {
public:
    ZKString* getDeviceName() override { return _deviceName; }
    void open() override {
        hear("open");
        // With the initial 0 no buffer size is refused. The text added on failure is what the
        // dialogs later show as the reason.
        _isOpen = _canOpen && getBufferSize() != _refusedBufferSize;
        if (!_isOpen)
            appendStatusMessage("Unplugged."_zk);
    }
    void close() override {
        hear("close");
        _isOpen = false;
    }
    bool isOpen() override { return _isOpen; }
    void run() override {
        hear("run");
        // Connected processors start before the device and stop after it, so the source is running
        // for as long as the device may ask it for sound.
        runConnectedProcessors(this, this);
        Inherited::run();
    }
    void stop() override {
        hear("stop");
        Inherited::stop();
        stopConnectedProcessors(this, this);
    }
    int32_t getMaximumInputChannelCount() override { return _maximumChannelCount; }
    int32_t getMaximumOutputChannelCount() override { return _maximumChannelCount; }

    // Copies 64 samples of channel 0, which is the whole buffer at the fixture's size. The buffer
    // size must be at least 64 where this is called.
    std::vector<float> getOutput() const { return {_deviceOutputBuffers[0], _deviceOutputBuffers[0] + 64}; }
    float* getInput(int32_t channel) const { return _deviceInputBuffers[channel]; }
    void setUnderrunOccurred() { _underrunOccurred = true; }
    static void hear(const char* event) { SampleApplication::hear(event); }

    ZKRef<ZKString> _deviceName = "Hardware"_zk;
    int32_t _maximumChannelCount = 2;
    bool _canOpen = true;
    int32_t _refusedBufferSize = 0;
    bool _isOpen = false;
};

// Sounds, and takes its time or raises when it shall.
class SampleMixer : public ZKAudioProcessor {
public:
    bool acceptsDeviceInput() override { return true; }
    void receiveDeviceInput(float** buffers, int32_t frames, double sampleRate, int32_t channelFormat,
                            ZKAudioProcessor* device) override {
        ++_receivedCount;
        _input = {buffers[1], buffers[1] + frames};
    }
    void renderOutput(float** out, int32_t frames) override {
        ++_renderedCount;
        std::this_thread::sleep_for(_duration);
        // The channel is filled before the exception is raised, so a silent output afterwards
        // cannot come from a buffer that was never written.
        std::fill_n(out[0], frames, _sample);
        if (_raises) {
            // Leaves one extra reference to an autorelease pool, so the retain count falls back
            // only when a pool around the call is drained.
            retain()->autorelease();
            ZKRaiseException("SampleException", "Out of tune.");
        }
    }
    void audioDeviceDidChange(ZKAudioProcessor*, ZKModelObjectChangeKind* kind) override { _changeKind = kind; }

    float _sample = 0.5f;
    std::vector<float> _input;
    int32_t _receivedCount = 0;
    int32_t _renderedCount = 0;
    std::chrono::milliseconds _duration{0};
    bool _raises = false;
    ZKModelObjectChangeKind* _changeKind = nullptr;
};

class ZKAudioDeviceTest : public testing::Test {
protected:
    ZKAudioDeviceTest() {
        ZKPreferences::setPreferencesFilePath(pathOf(folder / "settings.plist"));
        for (const char* key : {"ZKDefaultAudioDeviceName", "ZKDefaultAudioSampleRate", "ZKDefaultAudioBufferSize",
                                "ZKDefaultAudioInputChannelCount", "ZKDefaultAudioOutputChannelCount"})
            setPreference(key, nullptr);
        device->setBufferSize(64);
        device->setDeviceInputChannelCount(2);
        device->setDeviceOutputChannelCount(2);
        linkProcessors(mixer, device);
        SampleApplication::takeHeard();
    }
    ~ZKAudioDeviceTest() override {
        if (device->isRunning())
            device->stop();
        unlinkProcessors({mixer, device});
        // The registry, the flag and the notification queue outlive the fixture, so they are reset
        // here, while the test folder still exists.
        ZKAudioDevice::getRegisteredDevices()->removeAllObjects();
        ZKAudioDevice::setAllowsChannelCountSelection(false);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // stores the preferences
    }

    static void setPreference(const char* key, ZKObject* value) {
        ZKPreferences::getDefaultPreferences()->setObjectForKey(value, ZKString::createStaticWithConstCString(key));
    }

    // Members are destroyed in reverse order: the mixer and the device are let go first, then the
    // pool, and the folder goes last.
    const TestFolder folder;
    ZKPoolScope pool;
    const ZKRef<SampleHardware> device = ZKNew<SampleHardware>();
    const ZKRef<SampleMixer> mixer = ZKNew<SampleMixer>();
};

std::vector<int32_t> toNumbers(ZKList* list) {
    std::vector<int32_t> numbers;
    for (ZKNumber* number : ZKEach<ZKNumber>(list))
        numbers.push_back(number->getIntValue());
    return numbers;
}

// -- Settings

TEST_F(ZKAudioDeviceTest, GoesOnAfterAChangeOfSettings) {
    const ZKRef<SampleObserver> observer = ZKNew<SampleObserver>();
    device->open();
    device->run();
    SampleApplication::takeHeard();

    device->setBufferSize(64);
    device->setSampleRate(44100);
    EXPECT_THAT(SampleApplication::takeHeard(), IsEmpty());
    // A running device goes through a full restart, and the notification falls between close and
    // open.
    device->setBufferSize(512);
    EXPECT_THAT(SampleApplication::takeHeard(),
                ElementsAre("stop", "close", "ZKAudioDeviceDidChangeConfigurationNotification", "open", "run"));
    EXPECT_EQ(mixer->_changeKind, ZKAudioDevice::getBufferSizeChangeKind());
    EXPECT_EQ(mixer->getBufferSize(), 512);
    device->setSampleRate(96000);
    EXPECT_EQ(mixer->_changeKind, ZKAudioDevice::getSampleRateChangeKind());
    EXPECT_EQ(mixer->getSampleRate(), 96000);
    SampleApplication::takeHeard();

    // 64 is cut to the hardware's maximum of 2, which is already set, so nothing happens. -1
    // becomes 0, which is a change, and the device stops without opening again.
    device->setDeviceOutputChannelCount(64);
    EXPECT_THAT(SampleApplication::takeHeard(), IsEmpty());
    device->setDeviceOutputChannelCount(-1);
    EXPECT_EQ(device->getDeviceOutputChannelCount(), 0);
    EXPECT_EQ(mixer->_changeKind, ZKAudioDevice::getOutputChannelCountChangeKind());
    EXPECT_THAT(SampleApplication::takeHeard(), ElementsAre("stop"));
}

TEST_F(ZKAudioDeviceTest, TakesItsDefaultsForWhatItLacks) {
    device->setSampleRate(32000);
    // A value that is not offered gives the default and not the nearest one: 100 becomes 4096,
    // although 64 is offered.
    device->setBufferSize(100);
    EXPECT_EQ(device->getSampleRate(), 44100);
    EXPECT_EQ(device->getBufferSize(), 4096);
}

TEST_F(ZKAudioDeviceTest, OffersChannelsInPairs) {
    const auto getCounts = [&](int32_t maximum) {
        device->_maximumChannelCount = maximum;
        return std::pair(toNumbers(device->getSelectableInputChannelCounts()),
                         toNumbers(device->getSelectableOutputChannelCounts()));
    };
    using Counts = std::vector<int32_t>;
    // Inputs are offered one by one up to 4 and then in pairs, outputs only in pairs. An odd
    // maximum of 5 therefore ends at 4 for both. Hardware without outputs offers 0, but with a
    // single output it offers no count at all.
    EXPECT_EQ(getCounts(0), std::pair(Counts({0}), Counts({0})));
    EXPECT_EQ(getCounts(1), std::pair(Counts({0, 1}), Counts()));
    EXPECT_EQ(getCounts(5), std::pair(Counts({0, 1, 2, 3, 4}), Counts({2, 4})));
    EXPECT_EQ(getCounts(8), std::pair(Counts({0, 1, 2, 3, 4, 6, 8}), Counts({2, 4, 6, 8})));
}

TEST_F(ZKAudioDeviceTest, RemembersWhatTheUserHasChosen) {
    ZKAudioDevice::setAllowsChannelCountSelection(true);
    device->setSampleRate(48000);
    device->setBufferSize(256);
    device->setDeviceInputChannelCount(1);
    device->savePreferences();
    device->setSampleRate(96000);
    device->setBufferSize(64);
    device->setDeviceInputChannelCount(2);
    device->loadPreferences();
    EXPECT_EQ(device->getSampleRate(), 48000);
    EXPECT_EQ(device->getBufferSize(), 256);
    EXPECT_EQ(device->getDeviceInputChannelCount(), 1);

    // A rate that is not offered and a text in place of a number give the defaults. -1e300, which
    // no int32_t can hold, ends at 0.
    setPreference("ZKDefaultAudioSampleRate", ZKNumber::createWithDouble(1));
    setPreference("ZKDefaultAudioBufferSize", "much"_zk);
    setPreference("ZKDefaultAudioInputChannelCount", ZKNumber::createWithDouble(-1e300));
    device->loadPreferences();
    EXPECT_EQ(device->getSampleRate(), 44100);
    EXPECT_EQ(device->getBufferSize(), 4096);
    EXPECT_EQ(device->getDeviceInputChannelCount(), 0);

    // Where counts cannot be selected, the stored one is ignored: it is still -1e300, yet the
    // device takes 2.
    ZKAudioDevice::setAllowsChannelCountSelection(false);
    device->loadPreferences();
    EXPECT_EQ(device->getDeviceInputChannelCount(), 2);
}

// -- Buffers

TEST_F(ZKAudioDeviceTest, TakesSoundFromItsSourceAndHandsItInput) {
    device->run();
    EXPECT_THAT(device->getOutput(), Each(0));
    std::fill_n(device->getInput(0), 64, 0.25f);
    std::fill_n(device->getInput(1), 64, 0.75f);
    EXPECT_FALSE(mixer->needsDriving()); // or it would work twice
    device->processDeviceBuffer();
    EXPECT_THAT(device->getOutput(), Each(0.5f));
    EXPECT_THAT(mixer->_input, testing::AllOf(testing::SizeIs(64), Each(0.75f)));

    const ZKAudioChannels captured = ZKAudioMakeChannels(64, ZKAudioStereo);
    // For a processor that reads from it, the device is a source that renders its latest input.
    device->renderOutput(captured.get(), 64);
    EXPECT_EQ(captured[0][63], 0.25f);
    EXPECT_EQ(captured[1][63], 0.75f);

    device->setSourceProcessor(nullptr);
    device->processDeviceBuffer();
    EXPECT_THAT(device->getOutput(), Each(0));
    // The device has lost its source by now, so the mixer, which was started along with it, is
    // stopped separately.
    mixer->stop();
}

TEST_F(ZKAudioDeviceTest, IsSilentWhereASampleIsNoSound) {
    device->open();
    device->run();
    // NaN compares false with every limit, so a check of the range alone can miss it, while
    // infinity exceeds them all. That is why both are tried.
    for (const float sample : {std::nanf(""), std::numeric_limits<float>::infinity()}) {
        mixer->_sample = sample;
        device->processDeviceBuffer();
        EXPECT_THAT(device->getOutput(), Each(0));
    }
}

TEST_F(ZKAudioDeviceTest, LosesOneBufferToAnException) {
    const ZKRef<SampleObserver> observer = ZKNew<SampleObserver>();
    device->run();
    SampleApplication::takeHeard();
    mixer->_raises = true;
    std::thread([&] { // as a driver does, who knows nothing of pools
        // The thread has no pool, so the reference that the mixer autoreleases is given back only
        // if processDeviceBuffer drains a pool of its own, even after an exception.
        const int32_t retainCount = mixer->getRetainCount();
        device->processDeviceBuffer();
        EXPECT_EQ(mixer->getRetainCount(), retainCount);
    })
        .join();
    EXPECT_THAT(device->getOutput(), Each(0));
    EXPECT_FALSE(ZKAudioTimeManager::getDefaultTimeManager()->isProcessingBuffer());
    // The exception is only queued while the buffer is processed, and observers hear of it here.
    // No stop is heard with it, so the device still runs and can play the next buffer.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(SampleApplication::takeHeard(), ElementsAre("ZKAudioDeviceProcessingExceptionNotification"));
    mixer->_raises = false;
    device->processDeviceBuffer();
    EXPECT_THAT(device->getOutput(), Each(0.5f));
}

TEST_F(ZKAudioDeviceTest, IsSilentInAChangeSection) {
    device->run();
    // Sections are counted: two begins and one end leave one open. Until the last end the device
    // puts out zeros without asking the mixer.
    ZKAudioDevice::beginChangeSection();
    ZKAudioDevice::beginChangeSection();
    ZKAudioDevice::endChangeSection();
    EXPECT_TRUE(ZKAudioDevice::isInChangeSection());
    device->processDeviceBuffer();
    EXPECT_EQ(mixer->_renderedCount, 0);
    EXPECT_THAT(device->getOutput(), Each(0));
    ZKAudioDevice::endChangeSection();
    EXPECT_FALSE(ZKAudioDevice::isInChangeSection());
    device->processDeviceBuffer();
    EXPECT_EQ(mixer->_renderedCount, 1);
}

TEST_F(ZKAudioDeviceTest, LeavesOutBuffersWhenItIsLate) {
    constexpr int32_t bufferCount = 30;
    device->run();
    EXPECT_EQ(device->getProcessorLoad(), 0);
    // 64 frames last 64 / 44100 s, about 1.45 ms, so 5 ms of rendering makes a buffer late.
    mixer->_duration = std::chrono::milliseconds(5);
    for (int32_t buffer = 0; buffer < bufferCount; ++buffer) {
        const int32_t renderedCount = mixer->_renderedCount;
        device->processDeviceBuffer();
        const bool isLeftOut = mixer->_renderedCount == renderedCount;
        // The first three buffers must be rendered, however late they are. After that, a buffer
        // that is left out has to be zeros and not the sound of the one before.
        EXPECT_FALSE(isLeftOut && buffer < 3);
        EXPECT_THAT(device->getOutput(), Each(isLeftOut ? 0 : 0.5f));
    }
    EXPECT_LT(mixer->_renderedCount, bufferCount);
    EXPECT_GT(mixer->_renderedCount, bufferCount / 3) << "it goes on after each, but where the machine itself is late";
    EXPECT_EQ(mixer->_receivedCount, bufferCount) << "a recording keeps its time";

    // With this preference lateness leaves nothing out. It is global, so it is taken back at the
    // end of the test.
    ZKAudioDevice::setIgnoresBufferUnderrunsPreference(true);
    device->processDeviceBuffer();
    mixer->_renderedCount = 0;
    for (int32_t buffer = 0; buffer < bufferCount; ++buffer)
        device->processDeviceBuffer();
    EXPECT_EQ(mixer->_renderedCount, bufferCount);
    ZKAudioDevice::setIgnoresBufferUnderrunsPreference(false);
}

TEST_F(ZKAudioDeviceTest, CatchesUpWithoutLeavingBuffersOut) {
    constexpr int32_t bufferCount = 10;
    device->setBufferSize(4096); // 93 ms
    device->run();
    // The buffers are asked for back to back, about every 2 ms instead of every 93, so the device
    // runs far ahead of real time and is not late.
    mixer->_duration = std::chrono::milliseconds(2);
    for (int32_t buffer = 0; buffer < bufferCount; ++buffer)
        device->processDeviceBuffer();
    EXPECT_EQ(mixer->_renderedCount, bufferCount);
}

TEST_F(ZKAudioDeviceTest, TellsOfAnUnderrunWhenItStops) {
    const ZKRef<SampleObserver> observer = ZKNew<SampleObserver>();
    device->run();
    device->setUnderrunOccurred();
    device->stop();
    device->run();
    // The second run ends without the notification, so the first stop must have cleared the mark.
    device->stop();
    EXPECT_THAT(SampleApplication::takeHeard(),
                ElementsAre("run", "stop", "ZKAudioDeviceBufferUnderrunNotification", "run", "stop"));
}

TEST_F(ZKAudioDeviceTest, ClosesWhenTheApplicationEnds) {
    device->open();
    device->run();
    // ZKPostNow delivers during the call, so nothing has to be fired from the queue before the
    // check.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationWillTerminateNotification"_zk, mixer,
                                                               nullptr, ZKPostNow);
    EXPECT_THAT(SampleApplication::takeHeard(), ElementsAre("open", "run", "stop", "close"));
}

// -- The default device

class SampleDialogs : public ZKAudioDeviceDialogs {
public:
    // The instance installs itself for all devices and takes itself out again, so that none of
    // them can reach it after the test. Only one can be in place at a time.
    SampleDialogs() { install(this); }
    ~SampleDialogs() override { install(nullptr); }
    void runAlert(ZKString* title, ZKString* message) override { _messages.push_back(message->getUTF8String()); }

    std::vector<std::string> _messages;
};

TEST_F(ZKAudioDeviceTest, OpensTheDeviceThatTheUserPrefersOrAnother) {
    const SampleDialogs dialogs;
    const ZKRef<SampleHardware> other = ZKNew<SampleHardware>();
    other->_deviceName = "Other"_zk;
    ZKAudioDevice::registerDevice(device);
    ZKAudioDevice::registerDevice(other);
    EXPECT_EQ(ZKAudioDevice::getRegisteredDeviceNames()->getObjectAtIndex<ZKString>(1), other->_deviceName);

    setPreference("ZKDefaultAudioDeviceName", "Other"_zk);
    EXPECT_EQ(ZKAudioDevice::openPreferredDevice(), other);
    other->close();
    // The preferred device fails now, so the other registered one takes its place, and the dialog
    // quotes the status message of the one that failed.
    other->_canOpen = false;
    EXPECT_EQ(ZKAudioDevice::openPreferredDevice(), device);
    EXPECT_THAT(dialogs._messages, ElementsAre("Device Other cannot be used: Unplugged. Using Hardware instead."));
    // A name that no registered device has is passed over in silence: the list still holds only
    // the message from before.
    setPreference("ZKDefaultAudioDeviceName", "Gone"_zk);
    EXPECT_EQ(ZKAudioDevice::openPreferredDevice(), device);
    EXPECT_EQ(dialogs._messages.size(), 1u);
}

TEST_F(ZKAudioDeviceTest, UsesAnotherDeviceWhereTheStoredSettingsFail) {
    const SampleDialogs dialogs;
    const ZKRef<SampleHardware> other = ZKNew<SampleHardware>();
    other->_deviceName = "Other"_zk;
    device->_refusedBufferSize = 128;
    ZKAudioDevice::registerDevice(device);
    ZKAudioDevice::registerDevice(other);
    setPreference("ZKDefaultAudioDeviceName", "Hardware"_zk);
    // The device can open, but not with 128 frames, and it gets that size only from this stored
    // value. So the settings have to be loaded before it is opened.
    setPreference("ZKDefaultAudioBufferSize", ZKNumber::createWithInt(128));
    EXPECT_EQ(ZKAudioDevice::openPreferredDevice(), other);
    EXPECT_TRUE(other->isOpen());
    EXPECT_THAT(dialogs._messages, ElementsAre("Device Hardware cannot be used: Unplugged. Using Other instead."));
}

TEST_F(ZKAudioDeviceTest, HasANullDeviceWhereNoneOpens) {
    const SampleDialogs dialogs;
    device->_canOpen = false;
    ZKAudioDevice::registerDevice(device);
    EXPECT_FALSE(ZKAudioDevice::makeDefaultDevice(device));
    // getCurrentDefaultDevice only looks, while getDefaultDevice below provides a null device
    // where there is none. Two calls give the same device and a single message.
    EXPECT_EQ(ZKAudioDevice::getCurrentDefaultDevice(), nullptr);
    EXPECT_FALSE(mixer->isOffline());
    ZKAudioDevice* nullDevice = ZKAudioDevice::getDefaultDevice();
    EXPECT_EQ(nullDevice->getDeviceName()->getUTF8String(), "Null Device");
    EXPECT_EQ(ZKAudioDevice::getDefaultDevice(), nullDevice);
    EXPECT_THAT(dialogs._messages, ElementsAre("No device available."));
    EXPECT_TRUE(mixer->isOffline()); // all processors ask the default device

    device->_canOpen = true;
    EXPECT_TRUE(ZKAudioDevice::makeDefaultDevice(device));
    EXPECT_FALSE(mixer->isOffline());
    device->close();
    device->_canOpen = false;
    EXPECT_FALSE(ZKAudioDevice::makeDefaultDevice(device));
}

TEST_F(ZKAudioDeviceTest, IsReplacedByTheDeviceThatTheUserChooses) {
    const SampleDialogs dialogs;
    ZKAudioDevice::makeDefaultDevice(device);
    const ZKRef<SampleHardware> other = ZKNew<SampleHardware>();
    other->_deviceName = "Other"_zk;
    ZKAudioDevice::setDefaultDevice(other);
    EXPECT_EQ(ZKAudioDevice::getCurrentDefaultDevice(), other);
    EXPECT_FALSE(device->isOpen());
    EXPECT_TRUE(other->isOpen());

    device->_canOpen = false;
    ZKAudioDevice::setDefaultDevice(device);
    // A choice of the user that fails has a message of its own, which names no replacement.
    EXPECT_THAT(dialogs._messages, ElementsAre("Cannot use Hardware: Unplugged."));
    device->run();
    // A device cannot be chosen while it runs. The exception is thrown as a pointer, hence the
    // type.
    EXPECT_THROW(ZKAudioDevice::setDefaultDevice(device), ZKException*);
    device->stop();
    ZKAudioDevice::makeDefaultDevice(device);
}

} // namespace
