/*
 * Sends MIDI bytes through a sample port into a ZKMidiControllerDevice and checks which actions
 * come out. The fixture connects the device to the port, addRow fills its current bank with
 * mappings, and play sends the bytes and hands back what the handlers wrote down in the shared
 * text. Bank switches and mixer actions are handled before they get that far, so those tests look
 * at the device, the mixer or the undo manager instead. The last tests send a device through an
 * archiver and back and compare it as text.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerBank.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerMapping.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKAudio/UserInterface/Mixer/SampleMixerWindow.h"

#include <gtest/gtest.h>

namespace {

using Mapping = ZKMidiControllerMapping;

// Writes down the actions that reach the application, as in "Play value=0.500000 channel=0 index=0".
std::string performed;

// Looks the keys up in a fixed order and leaves out those the action lacks, so the expected
// strings also show which keys are absent: a key press has keyPressed but no value.
std::string describe(ZKAction* action) {
    std::string text = action->getName()->getUTF8String();
    for (ZKString* key : {"value"_zk, "keyPressed"_zk, "channel"_zk, "index"_zk})
        if (auto* number = action->getUserInfo()->getObjectForKey<ZKNumber>(key))
            text += ' ' + key->getUTF8String() + '=' + number->getObjectDescription()->getUTF8String();
    return text;
}

class ZKMidiControllerDeviceTest : public testing::Test {
protected:
    // The port is there before the device starts, so it is connected at once. The handlers stand
    // in for the application and are reached only by actions that nothing handles earlier. The
    // text is emptied because it is global and outlives a test.
    ZKMidiControllerDeviceTest() {
        devices.plugInInput("Knobs");
        device->setMidiSourceIdentifier("Knobs"_zk);
        device->start();
        for (const char* name : {"SampleAction", "SampleKeyAction"})
            ZKApplication::getActions().add(
                {name, [](ZKApplication&, ZKAction* action) { performed += describe(action) + '\n'; }, ZKAlways});
        performed.clear();
    }
    // Stops the device while the port and the mixer still exist; the members go only after this
    // body. The mixer controller is shared, so it must let go of this test's mixer.
    ~ZKMidiControllerDeviceTest() override {
        device->stop();
        ZKAudioMixerController::getSharedController()->setMixer(nullptr);
    }

    // A new row is appended, so the last mapping of the current bank is the one to fill in.
    // Channel, indexes and range keep their defaults: first channel, 0, 0 and 0 to 1.
    Mapping* addRow(int32_t eventClass, int32_t number, const char* actionName) {
        device->addMappingRow();
        Mapping* mapping = device->getCurrentBank()->getMappings().getLast();
        mapping->setMidiEventClass(eventClass);
        mapping->setNoteOrControllerNumber(number);
        mapping->setActionName(ZKString::createWithUTF8String(actionName));
        return mapping;
    }
    // Fires the queued notifications before reading the result, as changes of ports are announced
    // that way. The exchange empties the text, so a call returns only what happened since the last
    // one. With no bytes it just delivers what is waiting.
    std::string play(const std::vector<uint8_t>& bytes) {
        devices.play("Knobs", bytes);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return std::exchange(performed, {});
    }

    // The order counts: the window system, preferences and pool that studio sets up must exist
    // before the device is made and outlast it, as members are destroyed in reverse.
    SampleMixerWindow studio;
    SampleMidiDevices devices;
    const ZKRef<ZKMidiControllerDevice> device = ZKNew<ZKMidiControllerDevice>();
};

TEST_F(ZKMidiControllerDeviceTest, PerformsTheActionOfTheFirstRowThatMatches) {
    Mapping* knob = addRow(Mapping::Controller, 7, "SampleAction");
    // The byte is spread over the range: 127 gives -1 + 3 * 127 / 127 = 2, and 0 gives -1.
    knob->setMinValue(-1);
    knob->setMaxValue(2);
    knob->setChannelIndex(3);
    knob->setIndex(4);
    // Has the same controller as the row above and must stay silent, since the search ends at the
    // first match.
    addRow(Mapping::Controller, 7, "SampleKeyAction");
    addRow(Mapping::Note, 7, "SampleAction");
    addRow(Mapping::ProgramChange, 7, "SampleAction");
    // With the default maximum of 1 the range is -1 to 1, so the wheel at rest (0x40 in the high
    // byte, 8192 of 16384) gives 0.
    addRow(Mapping::PitchBend, 0, "SampleAction")->setMinValue(-1);
    addRow(Mapping::Controller, 8, "");
    EXPECT_EQ(play({0xB0, 7, 127}), "SampleAction value=2.000000 channel=3 index=4\n");
    EXPECT_EQ(play({0xB0, 7, 0}), "SampleAction value=-1.000000 channel=3 index=4\n");
    // The second pair has no status byte of its own and continues the 0x90. A note on with
    // velocity 0 counts as a release.
    EXPECT_EQ(play({0x90, 7, 100, 7, 0}), "SampleAction keyPressed=YES channel=0 index=0\n") << "not when it is let go";
    EXPECT_EQ(play({0xC0, 7}), "SampleAction channel=0 index=0\n");
    EXPECT_EQ(play({0xE0, 0, 0x40}), "SampleAction value=0.000000 channel=0 index=0\n");
    // Controller 7 comes on the second channel here while the rows listen to the first, controller
    // 9 has no row, and channel pressure and clock are no kinds a row can have.
    EXPECT_EQ(play({0xB1, 7, 127, 0xB0, 9, 1, 8, 1, 0xD0, 7, 0xF8}), "");
}

TEST_F(ZKMidiControllerDeviceTest, TellsActionsThatWantToKnowOfReleasedKeys) {
    ZKActionPool* pool = ZKActionPool::getSharedActionPool();
    pool->addGroup("Sample"_zk, "Sample"_zk, nullptr);
    // The listed KeyUp is what makes the device report releases of this action too; without it
    // only the press arrives, as in the test above.
    pool->addActionWithInfoAndEventTypes("SampleKeyAction"_zk, "Hold"_zk, ""_zk, nullptr,
                                         ZKList::createWithObjects(ZKNumber::createWithInt(ZKEvent::KeyUp)));
    addRow(Mapping::Note, 60, "SampleKeyAction");
    EXPECT_EQ(play({0x90, 60, 100, 0x80, 60, 0}),
              "SampleKeyAction keyPressed=YES channel=0 index=0\nSampleKeyAction keyPressed=NO channel=0 index=0\n");
    addRow(Mapping::Controller, 64, "SampleKeyAction");
    // A controller is down from 64 on and up below it, so 64 presses and 63 releases.
    EXPECT_EQ(play({0xB0, 64, 64, 64, 63}),
              "SampleKeyAction keyPressed=YES channel=0 index=0\nSampleKeyAction keyPressed=NO channel=0 index=0\n")
        << "a pedal";

    const std::string released = "SampleKeyAction keyPressed=NO channel=0 index=0\n";
    // Takes every event for itself: by returning null it leaves nothing to perform.
    struct Learner : ZKMidiControllerDeviceDelegate {
        bool midiControllerDeviceIsLearning(ZKMidiControllerDevice*) override { return true; }
        ZKMidiEvent* midiControllerDeviceDidReceiveEvent(ZKMidiControllerDevice*, ZKMidiEvent*) override {
            return nullptr;
        }
    } learner;
    // Pressed before the learner is there. Only this press has a release to deliver; the later
    // press and release of the same key belong to the learner.
    play({0x90, 60, 100});
    device->setDelegate(&learner);
    EXPECT_EQ(play({0x90, 60, 0, 60, 100, 60, 0}), released) << "though somebody learns what is pressed now";
    // The learner lives in this test's scope, the device longer.
    device->setDelegate(nullptr);

    device->addNewBank();
    // A new bank starts with rows of its own, so they are removed to leave key 60 without a
    // mapping there. The row added next goes into both banks and is still blank.
    device->getBanks().getLast()->getMappings()->removeAllObjects();
    device->addMappingRow();
    play({0x90, 60, 100});
    device->selectBank(1);
    // The release goes to the action that was pressed, not to what the current bank has for the
    // key.
    EXPECT_EQ(play({0x90, 60, 0}), released) << "in another bank";
    Mapping* sameKey = device->getCurrentBank()->getMappings().getLast();
    sameKey->setMidiEventClass(Mapping::Note);
    sameKey->setNoteOrControllerNumber(60);
    sameKey->setActionName("SampleAction"_zk);
    device->selectBank(0);
    play({0x90, 60, 100});
    device->selectBank(1);
    // Pressing the key again in bank 1 performs that bank's row but doesn't end the hold from bank
    // 0, which the unplugging below still has to release.
    EXPECT_EQ(play({0x90, 60, 100}), "SampleAction keyPressed=YES channel=0 index=0\n") << "its release never came";
    device->selectBank(0);
    // Another port changes the list of ports too, but that must not release what is held on this
    // one.
    devices.plugInInput("Pads");
    EXPECT_EQ(play({}), "") << "it is still held";
    devices.unplug("Knobs");
    EXPECT_EQ(play({}), released) << "nobody can let it go";
    devices.plugInInput("Knobs");
    // Delivers the news of the port, so that the device is connected again before the next press.
    play({});
    play({0x90, 60, 100});
    device->stop();
    // Reads the text directly, without firing notifications: stop has to release held keys before
    // it returns.
    EXPECT_EQ(std::exchange(performed, {}), released);
}

TEST_F(ZKMidiControllerDeviceTest, PerformsOnceWhatAButtonDoesThatSendsAController) {
    ZKActionPool* pool = ZKActionPool::getSharedActionPool();
    pool->addGroup("Once"_zk, "Once"_zk, nullptr);
    // Registered without event types, so the 0 that follows the 127 is a release nobody asked for
    // and is not reported.
    pool->addAction("SampleAction"_zk, "Undo"_zk, ""_zk);
    addRow(Mapping::Controller, 20, "SampleAction");
    EXPECT_EQ(play({0xB0, 20, 127, 20, 0}), "SampleAction keyPressed=YES channel=0 index=0\n");
}

TEST_F(ZKMidiControllerDeviceTest, SwitchesBanks) {
    // With a range of 0 to 127 the value equals the byte, so a 2 selects the bank with index 2,
    // the third.
    addRow(Mapping::Controller, 1, "ZKMidiControllerSelectBankByValueAction")->setMaxValue(127);
    addRow(Mapping::Note, 1, "ZKMidiControllerSelectNextBankAction");
    addRow(Mapping::Note, 2, "ZKMidiControllerSelectPreviousBankAction");
    addRow(Mapping::Note, 3, "ZKMidiControllerSelectBankByIndexAction")->setIndex(2);
    device->addNewBank();
    device->addNewBank();
    EXPECT_STREQ(device->getBanks().getLast()->getTitle()->getCString(), "Bank 3");
    const auto getBankAfter = [this](const std::vector<uint8_t>& bytes) {
        play(bytes);
        return device->getCurrentBankIndex();
    };
    EXPECT_EQ(getBankAfter({0xB0, 1, 2}), 2);
    EXPECT_EQ(getBankAfter({0xB0, 1, 3}), 2) << "there are only three";
    EXPECT_EQ(getBankAfter({0x90, 1, 1}), 2);
    EXPECT_EQ(getBankAfter({0x90, 2, 1}), 1);
    // Starts at bank 1: the first step reaches 0 and the other two stay there, as there is no
    // wrapping round.
    EXPECT_EQ(getBankAfter({0x90, 2, 1, 2, 1, 2, 1}), 0);
    EXPECT_EQ(getBankAfter({0x90, 3, 1}), 2);
    // Row 1 held the action for the next bank; it is replaced in the current bank, index 2, only.
    device->getCurrentBank()->getMappings()[1]->setActionName("SampleAction"_zk);
    EXPECT_EQ(play({0x90, 1, 1}), "SampleAction keyPressed=YES channel=0 index=0\n") << "each bank has its own actions";
}

TEST_F(ZKMidiControllerDeviceTest, WorksAtTheMixer) {
    // The aux and equalizer actions address index 0 of track 0, the defaults of a row, so both
    // must exist before anything is turned.
    studio.mixer->_addAux(ZKNew<ZKAudioMixerAux>());
    ZKAudioMixerTrack* track = studio.addTrack("Bass");
    ZKAudioMixerController::getSharedController()->setMixer(studio.mixer);
    track->getEqualizerAtIndex(0)->setProcessor(ZKNew<ZKHiShelfEqualizer>());
    ZKAudioProcessor* equalizer = track->getEqualizerAtIndex(0)->getProcessor();
    // With equal minimum and maximum, whatever the controller sends becomes exactly this value.
    // The row added and removed first would come before the real one and take the event if removal
    // left it behind.
    const auto turn = [this](const char* actionName, float value) {
        device->removeMappingRow(addRow(Mapping::Controller, 1, "SampleAction"));
        Mapping* mapping = addRow(Mapping::Controller, 1, actionName);
        mapping->setMinValue(value);
        mapping->setMaxValue(value);
        const std::string toApplication = play({0xB0, 1, 64});
        device->removeMappingRow(mapping);
        return toApplication;
    };
    turn("ZKMixerSetMasterVolumeAction", 0.5f);
    turn("ZKMixerSetTrackGainAction", 0.6f);
    turn("ZKMixerSetTrackPanoramaAction", -0.3f);
    turn("ZKMixerSetTrackAuxGainAction", 0.7f);
    turn("ZKMixerSetTrackEQGainAction", 6);
    turn("ZKMixerSetTrackEQFreqAction", 1);
    turn("ZKMixerSetTrackEQQAction", 5);
    // The actions take fader positions, so the expected gains go through the same conversion.
    EXPECT_FLOAT_EQ(studio.mixer->getGainForOutputChannelAtIndex(1), ZKAudioFaderPositionToGain(0.5f));
    EXPECT_FLOAT_EQ(track->getGainFloatValue(), ZKAudioFaderPositionToGain(0.6f));
    EXPECT_FLOAT_EQ(track->getPanFloatValue(), -0.3f);
    EXPECT_FLOAT_EQ(track->getAuxGainFloatValueAtIndex(0), ZKAudioFaderPositionToGain(0.7f));
    // Gain and frequency arrive as sent, while the 5 for the third parameter ends up at -0.3.
    EXPECT_FLOAT_EQ(equalizer->getParameterValue(0), 6);
    EXPECT_FLOAT_EQ(equalizer->getParameterValue(1), 1);
    EXPECT_NEAR(equalizer->getParameterValue(2), -0.3f, 1e-6) << "a shelf has a range of its own";

    // Far outside the ranges on purpose: the values must stop at the limits, which are 1.3 for
    // fader positions, -1 for the panorama, and 18, -5 and 0.2 for the equalizer.
    turn("ZKMixerSetMasterVolumeAction", 100);
    turn("ZKMixerSetTrackGainAction", 100);
    turn("ZKMixerSetTrackPanoramaAction", -100);
    turn("ZKMixerSetTrackAuxGainAction", 100);
    turn("ZKMixerSetTrackEQGainAction", 100);
    turn("ZKMixerSetTrackEQFreqAction", -100);
    turn("ZKMixerSetTrackEQQAction", 100);
    const float greatestGain = ZKAudioFaderPositionToGain(1.3f);
    EXPECT_FLOAT_EQ(studio.mixer->getGainForOutputChannelAtIndex(0), greatestGain);
    EXPECT_FLOAT_EQ(track->getGainFloatValue(), greatestGain);
    EXPECT_FLOAT_EQ(track->getPanFloatValue(), -1);
    EXPECT_FLOAT_EQ(track->getAuxGainFloatValueAtIndex(0), greatestGain);
    EXPECT_FLOAT_EQ(equalizer->getParameterValue(0), 18);
    EXPECT_NEAR(equalizer->getParameterValue(1), -5, 1e-5);
    EXPECT_NEAR(equalizer->getParameterValue(2), 0.2f, 1e-6);
}

TEST_F(ZKMidiControllerDeviceTest, MakesOneStepOfAMovement) {
    ZKAudioMixerTrack* track = studio.addTrack("Bass");
    ZKAudioMixerController::getSharedController()->setMixer(studio.mixer);
    ZKUndoManager* undoManager = studio.document->_undoManager;
    // Adding the track may have left steps, and canUndo at the end must count only those of the
    // controllers.
    undoManager->removeAllActions();
    ZKUndoManager::setCurrentUndoManager(undoManager);
    // The current undo manager is global, so it is reset however the test ends.
    const ZKScopeExit end([] { ZKUndoManager::setCurrentUndoManager(nullptr); });
    addRow(Mapping::Controller, 1, "ZKMixerSetTrackGainAction");
    addRow(Mapping::Controller, 2, "ZKMixerSetTrackPanoramaAction");
    addRow(Mapping::Note, 1, "SampleAction");
    const float gain = track->getGainFloatValue();
    play({0xB0, 1, 20, 1, 30});
    // Lets the timers run in the middle of the movement. The 40 that follows must still join the
    // step that 20 and 30 began.
    studio.desktop.passTime(0.8);
    ZKEventLoop::getMainLoop().processWaiting();
    play({0xB0, 1, 40});
    // The 50 for the gain falls between two panorama values and must join the earlier gain step
    // rather than split the panorama. Two undos therefore take back everything.
    play({0xB0, 2, 0, 2, 10, 1, 50, 2, 20}); // with both hands
    play({0x90, 1, 100});
    EXPECT_STREQ(undoManager->getUndoMenuItemTitle()->getCString(), "Undo Edit Track Panorama");
    undoManager->undo();
    EXPECT_EQ(track->getPanFloatValue(), 0);
    EXPECT_NE(track->getGainFloatValue(), gain);
    undoManager->undo();
    EXPECT_EQ(track->getGainFloatValue(), gain);
    EXPECT_FALSE(undoManager->canUndo());
}

TEST_F(ZKMidiControllerDeviceTest, FindsItsPortWhenItIsPluggedInLater) {
    addRow(Mapping::Note, 60, "SampleAction");
    device->setMidiSourceIdentifier("Pads"_zk);
    // The port doesn't exist yet, so this start can only wait for it.
    device->start();
    devices.plugInInput("Pads");
    // The device learns of the port here; before that, the note would reach nobody.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    devices.play("Pads", {0x90, 60, 100});
    EXPECT_NE(play({}), "");
}

// -- Archives

std::string describe(const ZKMidiControllerDevice* device) {
    // One line for the device, one for a bank, and an indented one for a row: title, action, event
    // class, MIDI channel, number, channel index, index, minimum, maximum. A missing title or
    // action becomes a dash.
    std::string text = device->getTitle()->getUTF8String() + ' ' + device->getMidiSourceIdentifier()->getUTF8String();
    for (const ZKMidiControllerBank* bank : device->getBanks()) {
        text += "\n" + bank->getTitle()->getUTF8String();
        for (const Mapping* row : bank->getMappings())
            text += "\n  " + (row->getTitle() ? row->getTitle()->getUTF8String() : "-") + ' ' +
                    (row->getActionName() ? row->getActionName()->getUTF8String() : "-") + ' ' +
                    std::to_string(row->getMidiEventClass()) + ' ' + std::to_string(row->getMidiChannel()) + ' ' +
                    std::to_string(row->getNoteOrControllerNumber()) + ' ' + std::to_string(row->getChannelIndex()) +
                    ' ' + std::to_string(row->getIndex()) + ' ' + std::to_string(row->getMinValue()) + ' ' +
                    std::to_string(row->getMaxValue());
    }
    return text;
}

TEST_F(ZKMidiControllerDeviceTest, IsStoredWithItsMappings) {
    device->setTitle("Desk"_zk);
    Mapping* mapping = addRow(Mapping::PitchBend, 0, "SampleAction");
    // Values at the edges of their ranges, and a fraction that a float holds exactly, so that a
    // narrowed or rounded field shows up in the text.
    mapping->setMidiChannel(15);
    mapping->setChannelIndex(127);
    mapping->setIndex(7);
    mapping->setMinValue(-100);
    mapping->setMaxValue(99.5f);
    device->addNewBank();
    device->setTitleForRow("Wheel"_zk, 0);
    addRow(Mapping::Note, 127, "");
    const std::pair<ZKRef<ZKCoder>, ZKRef<ZKCoder>> coders[] = {
        {ZKNew<ZKArchiver>(), ZKNew<ZKUnarchiver>()}, {ZKNew<ZKKeyValueArchiver>(), ZKNew<ZKKeyValueUnarchiver>()}};
    // Both formats have to bring back the same device, compared by its description because the
    // copy consists of other objects.
    for (const auto& [archiver, unarchiver] : coders) {
        ZKData* data = archiver->getDataForRootObject(device);
        auto* copy = ZKCast<ZKMidiControllerDevice>(unarchiver->getRootObjectForData(data));
        ASSERT_TRUE(copy);
        EXPECT_EQ(describe(copy), describe(device));
    }
}

TEST_F(ZKMidiControllerDeviceTest, CompletesWhatFilesLack) {
    // Values beyond what MIDI allows come back within it: class -1 as 0, number -5 as 123 (its low
    // seven bits) and, below, channel 77 as 13 (its low four bits).
    Mapping* mapping = addRow(-1, -5, "SampleAction");
    mapping->setMidiChannel(77);
    // Has no rows while the first bank has one. The copy gives it a default row, so that the banks
    // have equally many, and though it is added twice it appears once.
    const ZKRef<ZKMidiControllerBank> empty = ZKNew<ZKMidiControllerBank>();
    empty->setTitle("Empty"_zk);
    device->addBank(empty);
    device->addBank(empty);
    device->setTitle("Desk"_zk);
    ZKData* data = ZKNew<ZKArchiver>()->getDataForRootObject(device);
    auto* copy = ZKCast<ZKMidiControllerDevice>(ZKNew<ZKUnarchiver>()->getRootObjectForData(data));
    ASSERT_TRUE(copy);
    EXPECT_EQ(describe(copy), "Desk Knobs\nBank 1\n  - SampleAction 0 13 123 0 0 0.000000 1.000000\n"
                              "Empty\n  - - 0 0 0 0 0 0.000000 1.000000");
}

} // namespace
