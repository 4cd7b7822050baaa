/*
 * Checks how the application leads other machines by MIDI clock and MTC, and what it asks when no
 * port has been chosen. The ports are sample devices plugged in by the test, and the choice
 * between them is read from the preferences. Switching the master mode creates or removes the
 * senders at the time manager, which the test inspects together with the ports that are open.
 */
#include "SampleStudio.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXSonopticApplicationSynchronisationTest : public Test, protected SampleStudio {
protected:
    /// The indexes of the menu's items with a check mark.
    static std::vector<int32_t> getCheckedItems(ZKMenu* menu) {
        std::vector<int32_t> checked;
        for (int32_t index = 0; index < menu->getNumberOfItems(); ++index)
            if (menu->getItemAtIndex(index)->isChecked())
                checked.push_back(index);
        return checked;
    }
    void choose(const char* action, int32_t tag) {
        const ZKRef<ZKMenuItem> item = ZKNew<ZKMenuItem>();
        item->setTag(tag);
        ZKAction* chosen = ZKAction::actionWithName(ZKString::createWithCString(action));
        chosen->setMenuItem(item);
        application->performAction(chosen);
    }
    double getTempo() const { return phrase->getTimeTrack()->getFirstBarPosition()->getTempo(); }
};

// -- Tapping

// -- Other machines

TEST_F(SXSonopticApplicationSynchronisationTest, LeadsTheMachinesThatTheUserHasChosen) {
    SampleMidiDevices devices;
    devices.plugInOutput("Drums");
    devices.plugInOutput("Tape");
    // No port is stored yet, so being master alone creates no sender. It is switched off again,
    // since the action below toggles.
    application->setSyncMaster(true);
    EXPECT_EQ(timeManager->getMidiClockSender(), nullptr);
    application->setSyncMaster(false);

    // Clock and MTC have separate ports. "None" counts as a choice, so there is no question, but
    // also no MTC sender.
    SXSonopticApplication::storePreference("SXMidiClockSlave"_zk, "Drums"_zk);
    SXSonopticApplication::storePreference("SXMTCSlave"_zk, "None"_zk);
    perform("SXToggleSyncMasterAction"); // asks nothing
    ASSERT_TRUE(timeManager->getMidiClockSender());
    EXPECT_EQ(timeManager->getMTCSender(), nullptr);
    perform("SXStartPlayingAction");
    // Only the chosen port may be open while playing; Tape is plugged in but left alone.
    EXPECT_TRUE(devices.isOpen("Drums"));
    EXPECT_FALSE(devices.isOpen("Tape"));
    perform("SXStopPlayingAction");
    perform("SXToggleSyncMasterAction");
    EXPECT_EQ(timeManager->getMidiClockSender(), nullptr);
}

TEST_F(SXSonopticApplicationSynchronisationTest, AsksForAPortToLeadBy) {
    answer("Cancel");
    perform("SXToggleSyncMasterAction");
    // Cancelling leaves the mode switched on, only without a port. The same holds for the slave
    // mode below.
    EXPECT_TRUE(application->isSyncMaster());
    answer("Cancel");
    perform("SXToggleSyncSlaveAction");
    EXPECT_TRUE(application->isSyncSlave());
    EXPECT_THAT(takeQuestions(),
                ElementsAre("Please Select a MIDI Port for Sync Output", "Please Select a MIDI Port for Sync Input"));
}

// -- Menus

} // namespace
