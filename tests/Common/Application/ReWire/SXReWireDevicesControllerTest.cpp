/*
 * Switches channels of a ReWire device on and off in the devices window and checks what follows
 * from it in the mixer and in the MIDI output. A sample library stands in for the real one: the
 * fixture installs it before the window opens, and toggle() then acts on a row of the table.
 * Devices are shared by the whole process, so they are closed before the library is exchanged,
 * both at the start and at the end.
 */
#include "Common/Application/ReWire/SXReWireDevicesController.h"

#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "ZKAudio/Midi/ZKMidiSender.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/ReWire/ZKReWireAudioProcessor.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKAudio/ReWire/SampleReWire.h"
#include "tests/ZKUserInterface/FindView.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXReWireDevicesControllerTest : public Test, protected SampleStudio {
protected:
    SXReWireDevicesControllerTest() {
        // The sample synthesizer is static; resetting it keeps one test from seeing the panel
        // another has opened.
        SampleReWire::synthesizer = {};
        ZKReWireAudioProcessor::closeAllDevices(); // the inspectors have asked before it was there
        ZKReWireLibrary::install(&SampleReWire::library);
        SampleApplication::perform(application, "SXShowReWireDevicesAction");
        controller = SXReWireDevicesController::getSharedController();
    }
    ~SXReWireDevicesControllerTest() override {
        // Closed while their library is still installed, since the devices were opened through it.
        ZKReWireAudioProcessor::closeAllDevices();
        ZKReWireLibrary::install(nullptr);
    }

    void toggle(int32_t channel) {
        auto* table = findView<ZKTableView>(controller->getWindow()->getRootView());
        table->selectRow(channel);
        SampleApplication::perform(controller, "SXToggleReWireDeviceChannelActive");
    }
    std::string describeTracks() {
        std::string tracks;
        for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(phrase->getAudioMixer()->getTracks()))
            if (track->getType() == ZKAudioMixerReWireTrack)
                tracks += track->getTitle()->getUTF8String() + " (" + std::to_string(track->getChannelFormat()) + ") ";
        return tracks;
    }

    SXReWireDevicesController* controller;
};

TEST_F(SXReWireDevicesControllerTest, GivesEachChannelThatIsOnATrackInTheMixer) {
    toggle(1);
    EXPECT_TRUE(SampleReWire::synthesizer.isPanelOpen);
    toggle(2);
    controller->getWindow()->getRootView()->displayIfNeeded();
    keepPicture(controller->getWindow()->getRootView()->getPlatformWindow()->picture(), "ReWireDevices");
    EXPECT_EQ(describeTracks(), "Synth 1+2 (2) Synth 3 (1) ");
    // Row 1 switched the pair on, and row 0 switches it off: both rows belong to the same stereo
    // track. Channels 0 and 1 therefore go off together, while channel 2 stays on.
    toggle(0);
    EXPECT_EQ(describeTracks(), "Synth 3 (1) ");
    ZKReWireAudioProcessor* synth = ZKReWireAudioProcessor::getProcessorWithName("Synth"_zk);
    for (const auto& [channel, isOn] : {std::pair(0, false), {1, false}, {2, true}})
        EXPECT_EQ(synth->isChannelEnabled(channel), isOn) << channel;

    openNewDocument();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_FALSE(synth->isChannelEnabled(2)) << "the new phrase has no such track";
}

// A device tells of its buses once its panel is open.
TEST_F(SXReWireDevicesControllerTest, ConnectsMelodiesWithADeviceThatIsSwitchedOnLater) {
    SXMelodyMidiOutput* output = phrase->getTrackAtIndex(0)->getMelody()->getMidiOutput();
    output->takeMidiSendReWireIdentifier("Keys Lead Channel 1 - Synth"_zk);
    output->takeShouldSendMidi(true);
    // Counted after the melody has been told to send but before the device is on, so the one
    // sender more comes from switching it on.
    const size_t senderCount = ZKMidiSender::getActiveSenders()->size();
    toggle(1);
    // Posted by hand in place of the device, and with ZKPostNow, so that it has been handled
    // before the senders are counted.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKReWireHasBusChangesNotification"_zk, controller,
                                                               nullptr, ZKPostNow);
    EXPECT_EQ(ZKMidiSender::getActiveSenders()->size(), senderCount + 1);
}

} // namespace
