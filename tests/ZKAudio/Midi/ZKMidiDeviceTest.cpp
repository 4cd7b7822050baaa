/*
 * Runs sample surfaces on in-memory MIDI ports, "Pads" for input and "Lights" for output, and
 * checks when they start, stop and get events. SampleSurface writes each start, stop and event
 * into the global text heard, which the tests compare as a whole. A device runs when it is loaded,
 * enabled and has a source, and while devices are active; the fixture sets this up and takes it
 * down again. The last test starts processes of its own to see that devices come back from the
 * preferences.
 */
#include "SampleMidiDevices.h"

#include <gtest/gtest.h>

namespace {

std::string heard;

/// Writes down when it runs, and which notes it takes.
class SampleSurface : public ZKMidiDevice {
    ZK_OBJECT(SampleSurface, ZKMidiDevice)
public:
    void start() override {
        // Comes first: if the ports cannot be opened, the exception leaves the surface not
        // running, and no start is written down.
        openPorts();
        _isRunning = true;
        heard += getTitle()->getUTF8String() + " starts ";
    }
    void stop() override {
        _isRunning = false;
        closePorts();
        heard += getTitle()->getUTF8String() + " stops ";
    }
    bool handleMidiEvent(ZKMidiEvent* event) override {
        heard += getTitle()->getUTF8String() + " hears ";
        return event->getData1() == note;
    }
    ZKMidiPort* getOutput() const { return _destinationPort; }
    ZKMidiQueue* getQueue() const { return _sourceQueue; }

    // No data byte is negative, so a surface takes no event until a test sets a note.
    int32_t note = -1;
};

ZK_DESCRIBE(SampleSurface);

ZKRef<SampleSurface> newSurface(const char* title, const char* source = "Pads") {
    const ZKRef<SampleSurface> surface = ZKNew<SampleSurface>();
    surface->setTitle(ZKString::createWithUTF8String(title));
    surface->setMidiSourceIdentifier(ZKString::createWithUTF8String(source));
    return surface;
}

class ZKMidiDeviceTest : public testing::Test {
protected:
    ZKMidiDeviceTest() {
        devices.plugInInput("Pads");
        devices.plugInOutput("Lights");
        ZKMidiDevice::setDevicesActive(true);
        // Clears what earlier tests have left in the global text.
        heard.clear();
    }
    ~ZKMidiDeviceTest() override {
        // A test may have removed a device already, as RunsWhileItIsEnabled does with A; it is
        // then removed a second time here.
        for (const ZKRef<ZKMidiDevice>& device : added)
            ZKMidiDevice::removeLoadedDevice(device);
        ZKMidiDevice::setDevicesActive(false);
    }

    SampleSurface* add(const char* title, const char* source = "Pads") {
        const ZKRef<SampleSurface> surface = newSurface(title, source);
        ZKMidiDevice::addLoadedDevice(surface);
        // Holds the surface, so that the plain pointer stays valid after a test has removed the
        // device.
        added.push_back(surface);
        return surface;
    }
    static std::string takeHeard() { return std::exchange(heard, {}); }

    ZKPoolScope pool;
    SampleMidiDevices devices;
    std::vector<ZKRef<ZKMidiDevice>> added;
};

TEST_F(ZKMidiDeviceTest, RunsWhileItIsEnabled) {
    SampleSurface* surface = add("A");
    ZKMidiDevice::setDeviceEnabled(surface, true);
    ZKMidiDevice::setDeviceEnabled(surface, true);
    EXPECT_TRUE(devices.isOpen("Pads"));
    surface->setMidiSourceIdentifier("Keys"_zk);
    EXPECT_FALSE(devices.isOpen("Pads"));
    surface->setMidiSourceIdentifier(nullptr);
    EXPECT_FALSE(surface->isRunning());
    surface->setMidiSourceIdentifier("Pads"_zk);
    // The first start is from enabling, and enabling again adds nothing. The change to "Keys"
    // stops and starts it, even though no such input is plugged in; no source at all stops it, and
    // "Pads" starts it again.
    EXPECT_EQ(takeHeard(), "A starts A stops A starts A stops A starts ");
    ZKMidiDevice::removeLoadedDevice(surface);
    EXPECT_EQ(takeHeard(), "A stops ");
    EXPECT_FALSE(ZKMidiDevice::isDeviceEnabled(surface));

    ZKMidiDevice::setDevicesActive(false);
    surface = add("B");
    // While devices are inactive, enabling is remembered but starts nothing.
    ZKMidiDevice::setDeviceEnabled(surface, true);
    EXPECT_TRUE(ZKMidiDevice::isDeviceEnabled(surface));
    EXPECT_EQ(takeHeard(), "");
}

TEST_F(ZKMidiDeviceTest, SendsAndHearsWhileItRuns) {
    SampleSurface* surface = add("A");
    surface->setMidiDestinationIdentifier("Lights"_zk);
    ZKMidiDevice::setDeviceEnabled(surface, true);
    surface->getOutput()->receivePacket(ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createNoteOn(0, 60, 1), 0));
    EXPECT_EQ(devices.takeMessages("Lights", 1).size(), 1u);
    devices.play("Pads", {0x90, 61, 100});
    EXPECT_EQ(surface->getQueue()->getNextEvent()->getData1(), 61);
    surface->stop();
    EXPECT_FALSE(devices.isOpen("Pads") || devices.isOpen("Lights"));
}

TEST_F(ZKMidiDeviceTest, IsOfferedTheEventsOfItsPort) {
    for (const char* title : {"A", "B", "C"})
        ZKMidiDevice::setDeviceEnabled(add(title), true);
    ZKMidiDevice::setDeviceEnabled(add("D", "Keys"), true);
    add("E"); // does not run
    ZKCast<SampleSurface>(added[1])->note = 60;
    // Throws away the starts, so that the next text holds the offers alone.
    takeHeard();
    ZKMidiPort* port = ZKMidiPort::getInputPortWithName("Pads"_zk);
    EXPECT_TRUE(ZKMidiDevice::dispatchEvent(ZKMidiEvent::createNoteOn(0, 60, 1), port));
    // Running devices of the port are asked in the order they were loaded, until one takes the
    // event. B takes note 60, so C is not asked; D listens to another port.
    EXPECT_EQ(takeHeard(), "A hears B hears ");
    EXPECT_FALSE(ZKMidiDevice::dispatchEvent(ZKMidiEvent::createNoteOn(0, 61, 1), port));
    EXPECT_EQ(takeHeard(), "A hears B hears C hears ");
}

TEST_F(ZKMidiDeviceTest, RefusesWhatItCannotDo) {
    const ZKRef<ZKMidiDevice> plain = ZKNew<ZKMidiDevice>();
    EXPECT_THROW(plain->start(), ZKException*);
    const ZKRef<SampleSurface> surface = newSurface("A");
    surface->start();
    EXPECT_THROW(surface->start(), ZKException*) << "its ports are open";
    // This surface was not loaded, so the fixture does not know it and would leave its ports open.
    surface->stop();
}

// -- From one launch of the application to the next

// In a process of its own.
template <class Run>
[[noreturn]] void launch(Run&& run) {
    ZKPoolScope pool;
    // Has to come before the preferences are first used, so that the test stays out of the real
    // ones.
    ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\SOFTWARE\\Test\\midi"_zk);
    SampleMidiDevices devices;
    devices.plugInInput("Pads");
    ZKMidiDevice::setDevicesActive(true);
    heard.clear();
    run();
    // Leaves without running destructors, so that no device is removed on the way out. A failed
    // save gives 1, which the test does not accept.
    std::_Exit(ZKPreferences::getDefaultPreferences()->save() ? 0 : 1);
}

TEST(ZKMidiDeviceDeathTest, IsThereAgainAtTheNextLaunch) {
    // In this style the test program is started afresh for each EXPECT_EXIT, so the second launch
    // knows the devices from the saved preferences alone.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(launch([] {
                    // Removes what an earlier run of the test has saved.
                    ZKPreferences::getDefaultPreferences()->setObjectForKey(nullptr, "ZKLoadedMidiDevices"_zk);
                    ZKPreferences::getDefaultPreferences()->setObjectForKey(nullptr, "ZKEnabledMidiDevices"_zk);
                    for (const char* title : {"A", "B", "B", "C"})
                        ZKMidiDevice::addLoadedDevice(newSurface(title));
                    // Enabled out of order and with two equal titles, to show that neither the
                    // order of enabling nor the title decides which devices come back.
                    for (const int32_t index : {2, 1, 3})
                        ZKMidiDevice::setDeviceEnabled(
                            ZKMidiDevice::getLoadedDevices()->getObjectAtIndex<ZKMidiDevice>(index), true);
                    ZKMidiDevice::getLoadedDevices()->getLastObject<ZKMidiDevice>()->setTitle("D"_zk);
                    ZKMidiDevice::storeDevices();
                }),
                testing::ExitedWithCode(0), "");
    EXPECT_EXIT(launch([] {
                    // The stored devices are loaded and started by this first call of
                    // getLoadedDevices(): launch() has cleared the text before, and the starts are
                    // still in it. They start in the order of the list, and C under its new title
                    // D.
                    for (ZKMidiDevice* device : ZKEach<ZKMidiDevice>(ZKMidiDevice::getLoadedDevices()))
                        heard += device->getTitle()->getUTF8String() + (device->isRunning() ? " runs " : " rests ");
                    std::fputs(heard.c_str(), stderr);
                }),
                testing::ExitedWithCode(0), "B starts B starts D starts A rests B runs B runs D runs ");
}

} // namespace
