/*
 * Checks that the system load panel follows the processor load of the default device while it is
 * open and rests while it is closed. A device whose load the test sets is made the default one;
 * the test then lets time pass and reads the progress bar.
 */
#include "ZKAudio/UserInterface/Mixer/ZKSystemLoadPanel.h"

#include "SampleMixerWindow.h"

#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class BusyDevice : public ZKAudioNullDevice {
    ZK_OBJECT(BusyDevice, ZKAudioNullDevice)
public:
    float getProcessorLoad() override { return load; }
    float load = 0.4f;
};
ZK_DESCRIBE(BusyDevice);

TEST(ZKSystemLoadPanel, FollowsTheDeviceWhileItIsSeen) {
    SampleMixerWindow desk;
    const ZKRef<BusyDevice> device = ZKNew<BusyDevice>();
    ASSERT_TRUE(ZKAudioDevice::makeDefaultDevice(device));
    ZKSystemLoadPanel* panel = ZKSystemLoadPanel::getSharedPanel();
    panel->showPanel();
    // Holds the window beyond its closing, so that the panel can be seen to open the same one
    // again.
    const ZKRef<ZKWindow> window = panel->getWindow();
    ZKProgressBar* bar = desk.findAll<ZKProgressBar>(window->getRootView()).front();
    EXPECT_EQ(bar->getFloatValue(), 0.4f);
    window->displayIfNeeded();
    keepPicture(window->getRootView()->getPlatformWindow()->picture(), "SystemLoad");

    const auto getShownLoad = [&](float load) {
        device->load = load;
        desk.passTime(1.1);
        return bar->getFloatValue();
    };
    EXPECT_EQ(getShownLoad(0.7f), 0.7f);
    EXPECT_EQ(getShownLoad(-1), 0);
    window->close();
    // The device says 0.5, but the bar keeps the 0 from the round before, as a closed panel does
    // not ask.
    EXPECT_EQ(getShownLoad(0.5f), 0);
    panel->showPanel();
    EXPECT_EQ(panel->getWindow(), window);
    EXPECT_EQ(getShownLoad(0.5f), 0.5f);
    panel->closeAndDetach();
}

} // namespace
