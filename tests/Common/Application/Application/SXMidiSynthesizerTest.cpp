#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"

#include <gtest/gtest.h>

namespace {

/// A song sends its notes to synthesizers that are switched on and off while it is open.
class SXMidiSynthesizerTest : public testing::Test, protected SampleStudio {
protected:
    SXMidiSynthesizerTest() : output(phrase->getTrackAtIndex(0)->getMelody()->getMidiOutput()) {}

    void plugIn(const char* name) {
        devices.plugInOutput(name);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        ZKEventLoop::getMainLoop().processWaiting();
    }
    /// As when the user has worked on another song.
    void comeToTheFront() {
        application->setCurrentController(openNewDocument()->getArrangementController());
        application->setCurrentController(document->getArrangementController());
        ASSERT_EQ(application->getCurrentArrangement(), phrase);
    }

    SampleMidiDevices devices;
    SXMelodyMidiOutput* const output;
};

TEST_F(SXMidiSynthesizerTest, IsTheOneThatTheUserHasChosenWheneverItComes) {
    output->takeMidiSendPortIdentifier("Desk"_zk);
    output->takeShouldSendMidi(true);
    plugIn("Keys");
    comeToTheFront();
    EXPECT_TRUE(output->getMidiSendPortIdentifier()->isEqual("Desk"_zk));
    EXPECT_FALSE(devices.isOpen("Keys"));
    plugIn("Desk");
    EXPECT_TRUE(devices.isOpen("Desk"));
    EXPECT_FALSE(devices.isOpen("Keys"));
}

TEST_F(SXMidiSynthesizerTest, IsTheFirstOneWhereTheUserHasChosenNone) {
    output->takeShouldSendMidi(true);
    takeUndoTitle();
    plugIn("Keys");
    EXPECT_TRUE(devices.isOpen("Keys"));
    EXPECT_FALSE(phrase->getUndoManager()->hasUncommittedChanges()) << "nobody has edited the song";
    output->takeShouldSendMidi(false);
    EXPECT_FALSE(devices.isOpen("Keys"));
    plugIn("Desk");
    EXPECT_FALSE(devices.isOpen("Desk"));
}

} // namespace
