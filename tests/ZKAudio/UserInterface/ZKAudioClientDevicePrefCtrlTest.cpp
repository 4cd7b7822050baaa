/*
 * Checks the preferences of the ReWire client device: three pop-up buttons for the size, the
 * number and the preload of its buffers, and a button that reconnects. The fixture gives each test
 * empty settings in a folder of its own and a device that show() makes the default one. Tests then
 * choose items as a user would, and compare the titles, the stored settings and the state of the
 * device.
 */
#include "ZKAudio/UserInterface/ZKAudioClientDevicePrefCtrl.h"

#include "ZKAudio/Devices/Clients/ZKReWireAudioDevice.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

class ZKAudioClientDevicePrefCtrlTest : public testing::Test, protected WindowFixture {
protected:
    ZKAudioClientDevicePrefCtrlTest() {
        // The members are built before this body runs, so the new folder counts only for what asks
        // for it from here on.
        setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1);
        ZKPreferences::setPreferencesFilePath(pathOf(folder / "settings.plist"));
        ZKPreferences::getDefaultPreferences()->getSettings()->removeAllObjects();
    }
    ~ZKAudioClientDevicePrefCtrlTest() override {
        panel->closeAndDetach();
        device->stop();
        device->close();
        // Fires what is still queued while the members are alive, so that nothing of this test is
        // left for the next one.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }

    // Stands apart from the constructor so that a test can change the settings before the panel
    // reads them, as ShowsAValueThatItDoesNotOffer does.
    void show() {
        ZKAudioDevice::makeDefaultDevice(device);
        panel->setLabelWidth(120);
        panel->addControllerToGroup("Hardware"_zk, ZKNew<ZKAudioClientDevicePrefCtrl>());
        panel->showPanel();
    }
    /// The first one shows the groups.
    ZKPopUpButton* getPopUp(int32_t number) {
        // The number falls only at a pop-up button, since other views end the condition before it.
        // Past the last button the result is null, which is what ends the loop in getTitles().
        for (ZKView* view : ZKEach<ZKView>(panel->getWindow()->getRootView()->getSubviews()))
            if (auto* button = ZKCast<ZKPopUpButton>(view); button && number-- == 0)
                return button;
        return nullptr;
    }
    void choose(int32_t number, int32_t index) {
        getPopUp(number)->selectItemAtIndex(index);
        // Sent by hand, as selecting an item in code is not yet the choice of a user.
        getPopUp(number)->sendAction();
    }
    std::string getTitles() {
        std::string titles;
        for (int32_t number = 1; ZKPopUpButton* button = getPopUp(number); ++number)
            titles += button->getTitle()->getUTF8String() + "; ";
        return titles;
    }
    static int32_t getSetting(ZKString* key) { return ZKPreferences::getDefaultPreferences()->getIntForKey(key); }

    // Declared first and therefore destroyed last, after the device and the panel.
    TestFolder folder;
    const ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    const ZKRef<ZKReWireAudioDevice> device = ZKNew<ZKReWireAudioDevice>();
    ZKRef<ZKPreferencesPanel> panel = ZKNew<ZKPreferencesPanel>();
};

TEST_F(ZKAudioClientDevicePrefCtrlTest, ChoosesTheBuffersOfTheConnection) {
    show();
    EXPECT_EQ(getTitles(), "1024; 8; 2; ");
    EXPECT_TRUE(findViewWithTitle<ZKLabel>(panel->getWindow()->getRootView(), "ReWire Client I/O:"));
    panel->getWindow()->displayIfNeeded();
    keepPicture(panel->getWindow()->getRootView()->getPlatformWindow()->picture(), "preferences-client-device");

    device->run();
    choose(1, 0);
    EXPECT_EQ(device->getBufferSize(), 512);
    // A new buffer size must not leave a running device silent.
    EXPECT_TRUE(device->isRunning());
    choose(2, 3);
    choose(3, 4);
    EXPECT_EQ(getTitles(), "512; 24; 6; ");
    EXPECT_EQ(getSetting("ZKAudioClientDeviceBufferSize"_zk), 512);
    EXPECT_EQ(getSetting("ZKAudioClientDeviceBufferCount"_zk), 24);
    EXPECT_EQ(getSetting("ZKAudioClientDeviceBufferPreload"_zk), 6);

    findViewWithTitle<ZKButton>(panel->getWindow()->getRootView(), "Reconnect")->sendAction();
    EXPECT_TRUE(device->isRunning());
    // Six buffers of 512 are 3072 samples, about 0.07 seconds at 44100 a second.
    EXPECT_EQ(device->getOutputLatency(), 6 * 512 / 44100.0);
    device->stop();
    device->close();
    // Reconnecting is for a device that is open. One that was closed stays closed.
    findViewWithTitle<ZKButton>(panel->getWindow()->getRootView(), "Reconnect")->sendAction();
    EXPECT_FALSE(device->isOpen());
}

TEST_F(ZKAudioClientDevicePrefCtrlTest, ShowsAValueThatItDoesNotOffer) {
    ZKPreferences::getDefaultPreferences()->setObjectForKey(ZKNumber::createWithInt(10),
                                                            "ZKAudioClientDeviceBufferCount"_zk);
    show();
    EXPECT_EQ(getTitles(), "1024; 10; 2; ");
    // 10 is not among the items, so none is selected. The button still shows the value as its
    // title instead of a wrong neighbour.
    EXPECT_EQ(getPopUp(2)->getIntValue(), -1);
}

} // namespace
