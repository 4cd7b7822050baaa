#include "Common/UserInterface/Views/Melody/SXMidiNoteInput.h"
#include "Platform/memory/MemoryClock.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"

#include <gtest/gtest.h>

namespace {

/// Somebody plays the notes of the song on keyboards that he plugs in and out while it runs.
class SXMidiKeyboardTest : public testing::Test, protected SampleStudio {
protected:
    SXMidiKeyboardTest() {
        application->setMidiInMode(SXMidiNoteInput::PlayMode);
        editFirstTrack();
        perform("SXStartPlayingAction");
    }

    /// Whether a key sounds in place of the notes' own pitches, soon after that.
    template <class Act>
    bool soundsAfter(Act act) {
        act();
        for (int32_t step = 0; step < 4; ++step) {
            ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
            desktop.passTime(0.1);
            clock.setTime(desktop.now());
            ZKEventLoop::getMainLoop().processWaiting();
        }
        return phrase->getTrackAtIndex(0)->getMelody()->getStepFrequency() > 0;
    }

    SampleMidiDevices devices;
    platform::MemoryClock clock{desktop.now()};
};

TEST_F(SXMidiKeyboardTest, IsHeardFromWhenItIsPluggedInUntilItIsUnplugged) {
    EXPECT_FALSE(soundsAfter([&] { devices.plugInInput("Keys"); }));
    EXPECT_TRUE(soundsAfter([&] { devices.play("Keys", {0x90, 72, 100}); }));
    EXPECT_TRUE(soundsAfter([&] { devices.plugInInput("Pads"); })) << "the key is still down";
    EXPECT_TRUE(soundsAfter([&] { devices.unplug("Pads"); }));
    EXPECT_FALSE(soundsAfter([&] { devices.unplug("Keys"); }));
}

} // namespace
