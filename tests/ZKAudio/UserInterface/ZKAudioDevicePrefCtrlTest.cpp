/*
 * Checks the hardware preferences with two sample cards that make no sound. The fixture registers
 * both, makes the first the default one and opens the panel, whose pop-up buttons choose the
 * device, its sample rate and its buffer size. Tests choose items or change a card directly, and
 * then look at the cards, the stored settings and the titles. Several start the first card
 * beforehand, since a choice interrupts the sound and has to bring it back.
 */
#include "ZKAudio/UserInterface/ZKAudioDevicePrefCtrl.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

class SampleCard : public ZKAudioDevice {
    using Inherited = ZKAudioDevice;

public:
    ZKString* getDeviceName() override { return name; }
    // A broken card fails without an exception, so whoever opens it has to ask isOpen()
    // afterwards.
    void open() override { isOpenCard = !isBroken; }
    void close() override { isOpenCard = false; }
    bool isOpen() override { return isOpenCard; }
    void run() override {
        // The processors start before the card counts as running, and stop() goes the other way
        // round, so they are there for as long as it runs.
        runConnectedProcessors(this, this);
        Inherited::run();
    }
    void stop() override {
        Inherited::stop();
        stopConnectedProcessors(this, this);
    }

    ZKRef<ZKString> name;
    // Only sets the mark of the base class. Nobody hears of the lost sound until the device looks
    // at it.
    void loseSound() { _underrunOccurred = true; }

    bool isOpenCard = false;
    bool isBroken = false;
};

class ZKAudioDevicePrefCtrlTest : public testing::Test, protected WindowFixture {
protected:
    ZKAudioDevicePrefCtrlTest() {
        ZKPreferences::setPreferencesFilePath(pathOf(folder / "settings.plist"));
        ZKPreferences::getDefaultPreferences()->getSettings()->removeAllObjects();
        // Both cards are registered and named before the panel is built at the end, so that it
        // finds them and a default device.
        for (SampleCard* card : {first.get(), second.get()})
            ZKAudioDevice::registerDevice(card);
        first->name = "Built in"_zk;
        second->name = "Studio"_zk;
        ZKAudioDevice::makeDefaultDevice(first);
        panel->setLabelWidth(120);
        panel->addControllerToGroup("Hardware"_zk, ZKNew<ZKAudioDevicePrefCtrl>());
        panel->showPanel();
    }
    ~ZKAudioDevicePrefCtrlTest() override {
        panel->closeAndDetach();
        if (second->isRunning())
            second->stop();
        // The list belongs to the class and would otherwise hand the cards on to the next test.
        ZKAudioDevice::getRegisteredDevices()->removeAllObjects();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }

    /// The first one shows the groups.
    ZKPopUpButton* getPopUp(int32_t number) {
        // Counts pop-up buttons alone and gives null when there are too few, on which getTitles()
        // relies to stop.
        for (ZKView* view : ZKEach<ZKView>(panel->getWindow()->getRootView()->getSubviews()))
            if (auto* button = ZKCast<ZKPopUpButton>(view); button && number-- == 0)
                return button;
        return nullptr;
    }
    void choose(int32_t number, int32_t index) {
        getPopUp(number)->selectItemAtIndex(index);
        getPopUp(number)->sendAction();
    }
    std::string getTitles() {
        std::string titles;
        // Starts behind the button for the groups: 1 is the device, 2 the sample rate and 3 the
        // buffer size. The tests pass the same numbers to choose().
        for (int32_t number = 1; ZKPopUpButton* button = getPopUp(number); ++number)
            titles += button->getTitle()->getUTF8String() + "; ";
        return titles;
    }

    TestFolder folder;
    const ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    const ZKRef<SampleCard> first = ZKNew<SampleCard>();
    const ZKRef<SampleCard> second = ZKNew<SampleCard>();
    ZKRef<ZKPreferencesPanel> panel = ZKNew<ZKPreferencesPanel>();
};

TEST_F(ZKAudioDevicePrefCtrlTest, ChoosesTheDeviceAndItsSettings) {
    EXPECT_EQ(getTitles(), "Built in; 44.100 kHz; 4096 Samples; ");
    panel->getWindow()->displayIfNeeded();
    keepPicture(panel->getWindow()->getRootView()->getPlatformWindow()->picture(), "preferences-hardware");
    first->run();
    choose(1, 1);
    EXPECT_EQ(ZKAudioDevice::getCurrentDefaultDevice(), second);
    EXPECT_FALSE(first->isOpen());
    EXPECT_TRUE(second->isRunning()); // as the other one did
    // The second card is the default one by now, so these go to it: item 4 is 96000 Hz and item 2
    // is 256 samples.
    choose(2, 4);
    choose(3, 2);
    EXPECT_EQ(second->getSampleRate(), 96000);
    EXPECT_EQ(second->getBufferSize(), 256);
    EXPECT_TRUE(second->isRunning());
    EXPECT_EQ(getTitles(), "Studio; 96.000 kHz; 256 Samples; ");
    EXPECT_EQ(ZKPreferences::getDefaultPreferences()->getIntForKey("ZKDefaultAudioBufferSize"_zk), 256);

    auto* underruns = findViewWithTitle<ZKSwitchButton>(panel->getWindow()->getRootView(), "Ignore buffer underruns");
    underruns->setIntValue(1);
    underruns->sendAction();
    EXPECT_TRUE(ZKAudioDevice::getIgnoresBufferUnderrunsPreference());
    // This preference is asked of the class and not of a card, so it is put back for the tests
    // that follow.
    ZKAudioDevice::setIgnoresBufferUnderrunsPreference(false);
}

TEST_F(ZKAudioDevicePrefCtrlTest, LeavesWhatWasChosenInAnotherProgram) {
    ZKPreferences* settings = ZKPreferences::getDefaultPreferences();
    // Written past the panel, as another program would do it, while the panel was opened with
    // 4096. Choosing a sample rate must store the rate alone and not write the old buffer size
    // over the 1024.
    settings->setObjectForKey(ZKNumber::createWithInt(1024), "ZKDefaultAudioBufferSize"_zk);
    choose(2, 4);
    EXPECT_EQ(settings->getDoubleForKey("ZKDefaultAudioSampleRate"_zk), 96000);
    EXPECT_EQ(settings->getIntForKey("ZKDefaultAudioBufferSize"_zk), 1024);
}

// He would be asked to do what he does.
TEST_F(ZKAudioDevicePrefCtrlTest, TellsOfNoUnderrunWhileTheUserSetsTheDeviceUp) {
    // Counts the notifications it gets. It observes only the one for underruns, so the count has
    // to stay 0.
    struct Listener : ZKObject {
        void handleNotification(ZKNotification*) override { ++count; }
        int count = 0;
    };
    const ZKRef<Listener> listener = ZKNew<Listener>();
    ZKNotificationCenter::getDefaultCenter()->addObserver(listener, "ZKAudioDeviceBufferUnderrunNotification"_zk);
    first->run();
    // The device comes last, because choosing item 1 there makes the second card the default one,
    // and the sound is lost on the first.
    for (const int32_t setting : {2, 3, 1}) {
        // Marked anew before each choice, so that each of the three kinds of change has a lost
        // sound to keep quiet about.
        first->loseSound();
        choose(setting, 1);
        EXPECT_EQ(listener->count, 0) << setting;
    }
}

TEST_F(ZKAudioDevicePrefCtrlTest, RunsAgainAfterADeviceThatCannotBeOpened) {
    first->run();
    second->isBroken = true;
    // The broken card becomes the choice but never runs. That sound was wanted must outlast this,
    // or going back to the first card would leave it silent.
    choose(1, 1);
    EXPECT_FALSE(second->isOpen());
    choose(1, 0);
    EXPECT_TRUE(first->isRunning());
}

// Something else may have changed it.
TEST_F(ZKAudioDevicePrefCtrlTest, FollowsTheDevice) {
    first->setSampleRate(48000);
    // The panel hears of the new rate through a queued notification, so its titles are old until
    // this is fired.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(getTitles(), "Built in; 48.000 kHz; 4096 Samples; ");
}

} // namespace
