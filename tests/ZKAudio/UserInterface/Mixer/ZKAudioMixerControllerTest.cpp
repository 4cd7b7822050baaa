/*
 * Drives the mixer's window as a user would, with clicks, drags, menus and typing, and compares
 * what the sound card plays, what the strips show and what undo would take back. The fixture joins
 * a mixer, a document with its undo manager and the controller on a desktop in memory. Tracks play
 * constant levels, so the expected output is a plain sum. Changes made directly on the mixer or a
 * track reach the strips after finishEvent, play or passTime, so the tests call one of these
 * before they look.
 */
#include "SampleMixerWindow.h"

#include "ZKAudio/Effects/ZKParametricEqualizer.h"
#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKCustomCircularSlider.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "tests/ZKAudio/PlugIns/SampleEffects.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// More pixels than a fader can travel, so that a drag by this distance ends at its lowest value.
constexpr int farDown = 500;

class ZKAudioMixerControllerTest : public Test, protected SampleMixerWindow {
protected:
    /// What the main output plays, once it has glided there.
    std::vector<float> hear() {
        // Gains glide to a new value, so a single buffer could still hold a level on the way
        // there.
        for (int32_t count = 0; count < 3; ++count)
            play();
        return {soundCard->getOutput(0), soundCard->getOutput(1)};
    }
    std::string titleOf(ZKControl* control) { return control->getTitle() ? control->getTitle()->getUTF8String() : ""; }
    /// Without those that name a control.
    std::vector<std::string> getLabels(ZKView* view) {
        std::vector<std::string> titles;
        // Labels that name a control are disabled, which is what tells them from those that show a
        // value.
        for (ZKLabel* label : findAll<ZKLabel>(view))
            if (label->getIsEnabled())
                titles.push_back(titleOf(label));
        return titles;
    }
    std::vector<std::string> getTrackTitles() {
        std::vector<std::string> titles;
        for (ZKTextField* field : findAll<ZKTextField>(getStripsView()))
            titles.push_back(titleOf(field));
        return titles;
    }
};

// -- One track after another

TEST_F(ZKAudioMixerControllerTest, MovesTheSoundWithItsFaders) {
    addTrack("Bass", 0.5f);
    addTrack("Lead", 0.25f);
    show();
    EXPECT_THAT(hear(), ElementsAre(0.75f, 0.75f));
    EXPECT_THAT(getLabels(getStrip(0)), ElementsAre("<0>", "0 db"));

    drag(find(0, "Level"), 0, farDown);
    EXPECT_THAT(hear(), ElementsAre(0.25f, 0.25f));
    EXPECT_THAT(getLabels(getStrip(0)), ElementsAre("<0>", "OFF"));
    EXPECT_EQ(getEditName(), "Edit Track Level");
    undo();
    EXPECT_THAT(hear(), ElementsAre(0.75f, 0.75f));
    EXPECT_THAT(getLabels(getStrip(0)), ElementsAre("<0>", "0 db"));

    // Moves Lead fully to the left, which leaves the 0.5 of Bass alone in the right channel.
    drag(find(1, "Panorama"), -50, 0);
    EXPECT_THAT(getLabels(getStrip(1)), ElementsAre("<100", "0 db"));
    EXPECT_EQ(hear()[1], 0.5f);
    EXPECT_EQ(getEditName(), "Edit Track Panorama");
}

TEST_F(ZKAudioMixerControllerTest, LetsOneTrackSoundAlone) {
    for (const char* title : {"Bass", "Lead", "Beat"})
        addTrack(title, 0.25f);
    show();
    click(find(2, "Mute"));
    EXPECT_EQ(hear()[0], 0.5f);
    EXPECT_EQ(getEditName(), "Mute Track");
    click(find(2, "Mute"));
    EXPECT_EQ(hear()[0], 0.75f);
    EXPECT_EQ(getEditName(), "Unmute Track");

    // Puts the indices of the solo tracks before the level that is heard: "12 0.50" means that
    // tracks 1 and 2 are solo and add up to 2 * 0.25, and a leading space that no track is.
    const auto getSoloTracks = [&] {
        std::string tracks;
        for (int32_t index = 0; index < 3; ++index)
            tracks += find(index, "Solo")->getIntValue() ? std::to_string(index) : "";
        return tracks + " " + std::to_string(hear()[0]).substr(0, 4);
    };
    click(find(0, "Solo"));
    EXPECT_EQ(getSoloTracks(), "0 0.25");
    // A plain click moves the solo from one track to another; with Shift held it adds a track to
    // those that are solo or takes it away.
    click(find(1, "Solo"));
    EXPECT_EQ(getSoloTracks(), "1 0.25");
    desktop.holdModifiers(platform::ShiftModifier);
    click(find(2, "Solo"));
    EXPECT_EQ(getSoloTracks(), "12 0.50");
    EXPECT_EQ(getEditName(), "Switch Solo On");
    click(find(2, "Solo"));
    desktop.holdModifiers(0);
    // Track 1 is the last one that is solo by now, so a plain click on it lets all three sound
    // again: 3 * 0.25 = 0.75.
    click(find(1, "Solo"));
    EXPECT_EQ(getSoloTracks(), " 0.75");
    EXPECT_EQ(getEditName(), "Switch Solo Off");
}

TEST_F(ZKAudioMixerControllerTest, RoutesTracks) {
    ZKAudioMixerTrack* track = addTrack("Bass", 0.5f);
    show();
    // Menus count channels from 1 and the code from 0, so "3-4" is heard at index 2, and input "2"
    // below is channel 1.
    choose(find(0, "Output"), "3-4");
    EXPECT_THAT(hear(), ElementsAre(0, 0));
    EXPECT_EQ(soundCard->getOutput(2), 0.5f);
    EXPECT_EQ(getEditName(), "Select Track Output");

    // Moves the main output itself. A track sent to "Main" has to follow it, so the first two
    // channels stay silent and the third plays. The choice is also kept in the preferences, as the
    // index of its first channel.
    choose(find(getMasterStrip(), "Main Output"), "3-4");
    choose(find(0, "Output"), "Main");
    EXPECT_THAT(hear(), ElementsAre(0, 0));
    EXPECT_EQ(soundCard->getOutput(2), 0.5f);
    EXPECT_EQ(ZKPreferences::getDefaultPreferences()->getIntForKey("ZKAudioMixerDefaultMainOut"_zk), 2);

    choose(find(0, "Input"), "2");
    EXPECT_EQ(track->getInFirstChannel(), 1);
    choose(find(0, "Format"), "Mono");
    EXPECT_EQ(track->getChannelFormat(), ZKAudioMono);
    EXPECT_EQ(getEditName(), "Select Track Format");
    // Without inputs there is nothing to choose, so the button shows a dash and is disabled.
    soundCard->setDeviceInputChannelCount(0);
    finishEvent();
    EXPECT_EQ(titleOf(find(0, "Input")), "-");
    EXPECT_FALSE(find(0, "Input")->getIsEnabled());
}

TEST_F(ZKAudioMixerControllerTest, TakesNewTitles) {
    ZKAudioMixerTrack* track = addTrack("Bass");
    show();
    auto* field = findAll<ZKTextField>(getStrip(0)).front();
    // The click has to select the whole title, as what is typed next replaces "Bass" and is not
    // added to it.
    click(field);
    desktop.type(u"Tuba");
    track->setIsMuted(true); // what else happens leaves the typed text alone
    desktop.pressKey(platform::Key::Enter, u"\r");
    finishEvent();
    EXPECT_EQ(track->getTitle()->getUTF8String(), "Tuba");
    EXPECT_EQ(getEditName(), "Edit Track Title");
    undo();
    EXPECT_EQ(titleOf(field), "Bass");
}

TEST_F(ZKAudioMixerControllerTest, GivesANameToTheTrackThatItWasTypedFor) {
    // References keep the tracks alive after they have left the mixer or the window, so that their
    // titles can still be read at the end.
    const ZKRef<ZKAudioMixerTrack> bass = addTrack("Bass");
    const ZKRef<ZKAudioMixerTrack> lead = addTrack("Lead");
    const ZKRef<ZKAudioMixer> nextSong = ZKNew<ZKAudioMixer>();
    const ZKRef<ZKAudioMixerTrack> voice = ZKNew<ZKAudioMixerTrack>();
    voice->setTitle("Voice"_zk);
    nextSong->_addTrack(voice);
    show();
    const auto type = [&](const char16_t* text) {
        click(findAll<ZKTextField>(getStrip(0)).front());
        desktop.type(text);
    };
    // No Enter follows the typing. The text has to be taken over when the strip goes, and by the
    // track it was typed for, not by the one whose strip comes next. The three cases are a removed
    // track, another mixer and no mixer.
    type(u"Tuba");
    mixer->_removeTrack(bass);
    finishEvent();
    EXPECT_THAT(getTrackTitles(), ElementsAre("Lead"));
    type(u"Solo");
    controller->setMixer(nextSong);
    EXPECT_THAT(getTrackTitles(), ElementsAre("Voice"));
    type(u"Choir");
    controller->setMixer(nullptr);
    EXPECT_EQ(bass->getTitle()->getUTF8String(), "Tuba");
    EXPECT_EQ(lead->getTitle()->getUTF8String(), "Solo");
    EXPECT_EQ(voice->getTitle()->getUTF8String(), "Choir");
}

// -- Groups and instruments

TEST_F(ZKAudioMixerControllerTest, GathersTracksInGroups) {
    addTrack("Bass", 0.5f);
    show();
    ZKControl* configure = findAll<ZKPullDownButton>(controller->getWindow()->getRootView()).back();
    choose(configure, "Group Tracks/Add Group Track");
    choose(configure, "Group Tracks/Add Group Track");
    EXPECT_EQ(getEditName(), "Add Group Track");
    EXPECT_THAT(getTrackTitles(), ElementsAre("Bass", "G1", "G2"));
    // Builds a chain from Bass through G1 to G2, so that the fader of G2 alone can silence the
    // mixer.
    choose(find(0, "Output"), "G1");
    choose(find(1, "Output"), "G2");
    drag(find(2, "Level"), 0, farDown);
    EXPECT_EQ(hear()[0], 0);

    // Lists the items of an output menu with a space after each one, the last included.
    const auto getTitles = [](ZKControl* button) {
        std::string titles;
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(ZKCast<ZKPopUpButton>(button)->getMenu()->getItems()))
            titles += item->getTitle()->getUTF8String() + " ";
        return titles;
    };
    EXPECT_EQ(getTitles(find(1, "Output")), "Main 1 2 3 4 1-2 3-4 G2 ");
    EXPECT_EQ(getTitles(find(2, "Output")), "Main 1 2 3 4 1-2 3-4 "); // its sound would come back by way of G1

    // Outputs are chosen by title, so a group may take neither the name of another output nor an
    // empty one. The group keeps its title G1 each time.
    for (const char16_t* taken :
         {u"Main", u"3-4", u"2", u"-", u"G2", u""}) { // tracks could not be routed there any more
        click(findAll<ZKTextField>(getStrip(1)).front());
        // Clears the field first; otherwise the empty text, which types nothing, would leave the
        // old title there and test nothing.
        desktop.pressKey(platform::Key::Delete);
        desktop.type(taken);
        desktop.pressKey(platform::Key::Enter, u"\r");
        EXPECT_THAT(getTrackTitles(), ElementsAre("Bass", "G1", "G2"));
    }

    choose(configure, "Group Tracks/Delete Last Group Track");
    EXPECT_THAT(getTrackTitles(), ElementsAre("Bass", "G1"));
    undo();
    EXPECT_THAT(getTrackTitles(), ElementsAre("Bass", "G1", "G2"));
}

TEST_F(ZKAudioMixerControllerTest, PlaysInstruments) {
    addPlugIn("Organ", ZKAudioPlugInDescription::Instrument, 0, 2);
    show();
    ZKControl* configure = findAll<ZKPullDownButton>(controller->getWindow()->getRootView()).back();
    choose(configure, "Instrument Tracks/Add Instrument Track");
    ZKAudioMixerTrack* track = mixer->getTrackAtIndex(0);
    // Searches again at each call, so that no pointer to a button is kept while the strip changes.
    const auto getInstrumentButton = [&] { return findAll<ZKPullDownButton>(getStrip(0)).back(); };
    choose(getInstrumentButton(), "Internal/Others/Organ");
    EXPECT_EQ(getEditName(), "Choose Instrument");
    // The reference outlives the undo below, after which the processor is still needed to ask for
    // its panel.
    const ZKRef<ZKAudioProcessor> instrument = track->getOutProcessor();
    ASSERT_TRUE(instrument);
    EXPECT_EQ(titleOf(getInstrumentButton()), instrument->getName()->getUTF8String());
    ZKAudioProcessorPanel* panel = ZKAudioProcessorPanel::getPanelForProcessor(instrument);
    ASSERT_TRUE(panel);
    // Choosing an instrument opens its panel. It is closed here to show that a click on the button
    // opens it again.
    panel->getWindow()->close();
    keep("Mixer-Instrument");
    click(getInstrumentButton());
    EXPECT_TRUE(ZKAudioProcessorPanel::getPanelForProcessor(instrument));

    // Taking back the choice also closes the panel and clears the button's title.
    undo();
    EXPECT_FALSE(ZKAudioProcessorPanel::getPanelForProcessor(instrument));
    EXPECT_EQ(titleOf(getInstrumentButton()), "");
    choose(configure, "Instrument Tracks/Delete Last Instrument Track");
    addTrack("Bass");
    finishEvent();
    ASSERT_TRUE(find(0, "Input"));
    choose(find(0, "Input"), "3-4");
    EXPECT_EQ(mixer->getTrackAtIndex(0)->getInFirstChannel(), 2);
}

// -- Effects

TEST_F(ZKAudioMixerControllerTest, PutsEffectsIntoTracks) {
    addPlugIn("Booster", ZKAudioPlugInDescription::Effect, 2, 2);
    ZKAudioMixerTrack* track = addTrack("Bass", 0.25f);
    addTrack("Lead", 0.25f);
    show();
    const auto getButtons = [&](int32_t strip) { return findAll<ZKPullDownButton>(getStrip(strip)); };
    ASSERT_EQ(getButtons(0).size(), 1u);
    EXPECT_FALSE(find(0, "Booster"));
    choose(find(0, "Insert"), "Internal/Others/Booster");
    EXPECT_EQ(getEditName(), "Select Insert Effect");
    // Slots belong to the mixer and not to a track, so an effect in Bass gives Lead a second
    // button as well.
    EXPECT_EQ(getButtons(0).size(), 2u); // there is always a free one
    EXPECT_EQ(getButtons(1).size(), 2u);
    const ZKRef<ZKAudioProcessor> effect = track->getInsertAtIndex(0)->getProcessor();
    ASSERT_TRUE(effect);
    // The effect adds its parameter to the sound: 0.25 + 0.5 from Bass and 0.25 from Lead make 1.
    // Switched off, it leaves 0.5.
    effect->setParameterValue(0.5f, 0);
    EXPECT_EQ(hear()[0], 1);

    ZKControl* effectSwitch = find(0, "Insert On");
    click(effectSwitch);
    EXPECT_EQ(hear()[0], 0.5f);
    EXPECT_EQ(getEditName(), "Disable Insert");
    click(effectSwitch);
    EXPECT_EQ(hear()[0], 1);

    ZKAudioProcessorPanel::getPanelForProcessor(effect)->getWindow()->close();
    click(find(0, "Booster"));
    EXPECT_TRUE(ZKAudioProcessorPanel::getPanelForProcessor(effect));
    // The item without a title empties the slot. The panel closes with it, and the spare slot goes
    // from both strips.
    choose(find(0, "Booster"), "");
    EXPECT_FALSE(track->getInsertAtIndex(0)->getProcessor());
    EXPECT_FALSE(ZKAudioProcessorPanel::getPanelForProcessor(effect));
    EXPECT_EQ(getButtons(1).size(), 1u);
}

TEST_F(ZKAudioMixerControllerTest, CountsWhatIsSetInEffectsAmongTheEditsOfTheSong) {
    addPlugIn("Booster", ZKAudioPlugInDescription::Effect, 2, 2);
    addPlugIn("Organ", ZKAudioPlugInDescription::Instrument, 0, 2);
    const ZKRef<ZKAudioMixerTrack> track = addTrack("Bass");
    const ZKRef<ZKAudioMixerTrack> instrument = addTrack("Keys", 0, ZKAudioMixerInstrumentTrack);
    show();
    choose(findAll<ZKPullDownButton>(getStrip(1)).back(), "Internal/Others/Organ");
    choose(find(0, "Insert"), "Internal/Others/Booster");
    choose(find(getMasterStrip(), "Effect Return"), "Internal/Others/Booster");
    // One effect from each place that can hold one: an insert, a shared effect and an instrument.
    // Each has to report its edits to the document in the same way.
    const ZKRef<ZKAudioProcessor> effects[] = {track->getInsertAtIndex(0)->getProcessor(),
                                               mixer->getAuxAtIndex(0)->getProcessor(), instrument->getOutProcessor()};
    for (ZKAudioProcessor* effect : effects) {
        ASSERT_TRUE(effect);
        // The redo at the end of the round before leaves the document edited, so each round has to
        // start from a saved state.
        document->_undoManager->markAsSaved();
        ZKWindow* panel = ZKAudioProcessorPanel::getPanelForProcessor(effect)->getWindow();
        drag(findAll<ZKSlider>(panel->getRootView()).front(), 20, 0);
        const float value = effect->getParameterValue(0);
        EXPECT_GT(value, 0.5f);
        EXPECT_TRUE(document->_undoManager->isEdited());
        EXPECT_EQ(getEditName(), effect == effects[2] ? "Edit Organ" : "Edit Booster");
        // The panel is closed before the undo, as the step has to work without the view that made
        // it.
        panel->close();
        undo();
        EXPECT_EQ(effect->getParameterValue(0), 0);
        EXPECT_FALSE(document->_undoManager->isEdited());
        document->_undoManager->redo();
        EXPECT_EQ(effect->getParameterValue(0), value);
    }
}

TEST_F(ZKAudioMixerControllerTest, ShowsThatAnEffectIsMissing) {
    ZKAudioMixerTrack* track = addTrack("Bass");
    mixer->addInsertSlot();
    track->getInsertAtIndex(0)->setProcessor(ZKAudioMissingPlugIn::createWithIdentifier("Famous Compressor"_zk));
    show();
    EXPECT_TRUE(find(0, "Famous Compressor is missing."));
    EXPECT_FALSE(find(0, "Insert On")) << "there is nothing to switch on";
}

TEST_F(ZKAudioMixerControllerTest, ShowsThatAnEffectDoesNotWorkWithTheTracksChannels) {
    // Takes mono to mono alone, so it fits the track at first and no longer does once the track
    // turns stereo.
    struct MonoEffect : SamplePlugIn {
        bool supportsChannelFormats(int32_t input, int32_t output) override {
            return input == ZKAudioMono && output == ZKAudioMono;
        }
    };
    ZKAudioMixerTrack* track = addTrack("Bass", 0, ZKAudioMixerAudioTrack, ZKAudioMono);
    mixer->addInsertSlot();
    track->getInsertAtIndex(0)->setProcessor(ZKNew<MonoEffect>());
    show();
    EXPECT_TRUE(find(0, "Sample"));
    EXPECT_TRUE(find(0, "Insert On"));
    track->setChannelFormat(ZKAudioStereo); // as by a stereo take
    finishEvent();
    EXPECT_TRUE(find(0, "Sample does not work in a stereo track."));
    EXPECT_FALSE(find(0, "Insert On"));
}

TEST_F(ZKAudioMixerControllerTest, ShowsThatAnEffectHasFailed) {
    ZKAudioMixerTrack* track = addTrack("Bass", 0.5f);
    mixer->addInsertSlot();
    const ZKRef<ZKAudioPlugInDescription> description = describeEffect("Gain");
    track->getInsertAtIndex(0)->setProcessor(description->createProcessor());
    show();
    play();
    EXPECT_TRUE(find(0, "Gain"));
    // Up to here the effect works. The failure comes with the next buffer, and the strip shows it
    // after the editors have had their idle turn and some time has passed.
    failAtSound(getLastEffect("Gain"));
    play();
    ZKAudioVSTPlugIn::idleEditors();
    passTime(0.1);
    EXPECT_TRUE(find(0, "Gain has failed."));
}

TEST_F(ZKAudioMixerControllerTest, SendsTracksToSharedEffects) {
    addPlugIn("Hall", ZKAudioPlugInDescription::Effect, 2, 2);
    ZKAudioMixerTrack* track = addTrack("Bass", 0.25f);
    show();
    choose(find(getMasterStrip(), "Effect Return"), "Internal/Others/Hall");
    EXPECT_EQ(getEditName(), "Select AUX Effect");
    // One slot for the hall and a free one after it.
    EXPECT_EQ(mixer->getNumberOfAuxs(), 2);
    ZKControl* send = find(0, "Send Level");
    ZKControl* sendSwitch = find(0, "Send On");
    // The send stands in the row of the effect that it feeds, one pixel higher.
    EXPECT_EQ(placeOf(send, 0, 0).y, placeOf(find(getMasterStrip(), "Hall"), 0, 0).y - 1);

    EXPECT_FALSE(sendSwitch->getIsEnabled()) << "nothing is sent yet";
    drag(send, 100, 0);
    EXPECT_EQ(getEditName(), "Edit AUX Send Gain");
    // 10 to the power of 0.75 is about 5.62, a gain of 15 dB.
    EXPECT_NEAR(track->getAuxGainFloatValueAtIndex(0), std::pow(10, 0.75), 1e-3);
    const float dry = hear()[0];
    // Hall adds 0 and so returns just what it is sent. Switching the send therefore changes the
    // level, and a second click has to bring back exactly the same one.
    click(sendSwitch);
    EXPECT_NE(hear()[0], dry);
    click(sendSwitch);
    EXPECT_EQ(hear()[0], dry);
}

TEST_F(ZKAudioMixerControllerTest, LeavesTheSongAsItWasSavedWhereNothingChanges) {
    addPlugIn("Hall", ZKAudioPlugInDescription::Effect, 2, 2);
    addTrack("Bass");
    addTrack("Keys", 0, ZKAudioMixerInstrumentTrack);
    show();
    choose(find(getMasterStrip(), "Effect Return"), "Internal/Others/Hall");
    document->_undoManager->markAsSaved();
    // Emptying what is empty already must neither mark the song as edited nor add a step, so the
    // name of the last real edit stays.
    choose(find(0, "Insert"), "");
    choose(find(getMasterStrip(), "Effect Return"), ""); // that of the free slot
    choose(findAll<ZKPullDownButton>(getStrip(1)).back(), "");
    ZKControl* sendSwitch = find(0, "Send On");
    click(sendSwitch); // nothing is sent
    EXPECT_FALSE(document->_undoManager->isEdited());
    EXPECT_EQ(getEditName(), "Select AUX Effect");
    EXPECT_EQ(sendSwitch->getIntValue(), 0);
    // A change made by code brings no name of its own, and must not inherit that of the step
    // before.
    mixer->getTrackAtIndex(0)->setPanFloatValue(1);
    finishEvent();
    EXPECT_EQ(getEditName(), "") << "whose name was it?";
}

// Two fingers on a touchpad make dozens of turns of it.
TEST_F(ZKAudioMixerControllerTest, TakesTheWheelOverAFaderBackAtOnce) {
    const ZKAudioMixerTrack* track = addTrack("Bass");
    show();
    ZKUndoManager::setCurrentUndoManager(document->_undoManager);
    // The current undo manager is global and belongs to this document, so it is reset before the
    // document goes, even where a test ends early.
    const ZKScopeExit end([] { ZKUndoManager::setCurrentUndoManager(nullptr); });
    // Turns 0.05 seconds apart join into one step of undo. The gain is returned so that the steps
    // can be compared.
    const auto turn = [&](int32_t times, bool isSideways) {
        for (int32_t time = 0; time < times; ++time) {
            desktop.turnWheel(reach(find(0, "Level")), -1, isSideways);
            passTime(0.05);
        }
        return track->getGainFloatValue();
    };
    EXPECT_EQ(turn(3, true), 1) << "that is for whoever wants to see other tracks";
    const float first = turn(3, false);
    EXPECT_LT(first, 1);
    // A second of rest ends the step, so the next turns form another one.
    passTime(1);
    const float second = turn(3, false);
    // Saving ends a step too. The single turn after it follows without a rest, yet undo leads back
    // to the second gain and to the saved state, not to the first gain.
    document->_undoManager->markAsSaved();
    EXPECT_LT(turn(1, false), second);
    undo();
    EXPECT_EQ(track->getGainFloatValue(), second);
    EXPECT_FALSE(document->_undoManager->isEdited());
    undo();
    EXPECT_EQ(track->getGainFloatValue(), first);
    undo();
    EXPECT_EQ(track->getGainFloatValue(), 1);
    EXPECT_NE(getEditName(), "Edit Track Level");
}

// The first turn of the wheel may change nothing.
TEST_F(ZKAudioMixerControllerTest, LeavesTheStepBeforeAloneWhenTheWheelTurnsAFader) {
    const ZKAudioMixerTrack* track = addTrack("Bass");
    show();
    ZKUndoManager::setCurrentUndoManager(document->_undoManager);
    const ZKScopeExit end([] { ZKUndoManager::setCurrentUndoManager(nullptr); });
    // The fader is at its lowest now, so the turn by -1 changes nothing and the turn by 1 raises
    // it. Undo has to stop at 0; a gain of 1 would mean that it had taken back the drag as well.
    drag(find(0, "Level"), 0, farDown);
    for (const int32_t steps : {-1, 1}) {
        desktop.turnWheel(reach(find(0, "Level")), steps);
        passTime(0.05);
    }
    EXPECT_GT(track->getGainFloatValue(), 0);
    undo();
    EXPECT_EQ(track->getGainFloatValue(), 0);
}

TEST_F(ZKAudioMixerControllerTest, TakesBackBothMasterFaders) {
    mixer->setGainForOutputChannelAtIndex(0.25f, 0);
    mixer->setGainForOutputChannelAtIndex(0.5f, 1);
    // Ends the step, so that the undo below takes back the master gain and not the two different
    // gains under it.
    finishEvent();
    mixer->setMasterGainFloatValue(1);
    finishEvent();
    undo();
    EXPECT_EQ(mixer->getGainForOutputChannelAtIndex(0), 0.25f);
    EXPECT_EQ(mixer->getGainForOutputChannelAtIndex(1), 0.5f);
}

TEST_F(ZKAudioMixerControllerTest, ShapesTracksWithEqualizers) {
    ZKAudioMixerTrack* track = addTrack("Bass", 0.25f);
    show();
    // Knob 0 sets the gain and knob 1 the frequency. They are there without an equalizer too, but
    // disabled.
    const auto getKnob = [&](int32_t index) { return findAll<ZKCustomCircularSlider>(getStrip(0))[index]; };
    EXPECT_FALSE(getKnob(0)->getIsEnabled());
    EXPECT_FALSE(find(0, "Equalizer On"));
    choose(find(0, "Equalizer"), "Low Shelf");
    EXPECT_TRUE(find(0, "Equalizer On"));
    EXPECT_EQ(getEditName(), "Select Equalizer");
    auto* equalizer = ZKCast<ZKParametricEqualizer>(track->getEqualizerAtIndex(0)->getProcessor());
    ASSERT_TRUE(equalizer);
    EXPECT_TRUE(equalizer->isMemberOfClassWithName("ZKLoShelfEqualizer"_zk));
    EXPECT_EQ(getKnob(2)->getMaxFloatValue(), -0.3f);
    EXPECT_EQ(mixer->getPermanentlyProcessedTrack(), track);

    // Upwards is louder, and the gain stops at its limit of 18 dB.
    drag(getKnob(0), 0, -100);
    EXPECT_EQ(getEditName(), "Edit Equalizer Gain");
    // A filter needs time to settle. A constant level is sound of 0 Hz, which a low shelf lifts by
    // its full gain: 0.25 * 10^0.9 is about 1.99.
    for (int32_t count = 0; count < 100; ++count) // a constant level is as low as sound can be
        play();
    EXPECT_EQ(equalizer->getDbGain(), 18);
    EXPECT_NEAR(hear()[0], 0.25 * std::pow(10, 18 / 20.0), 0.01);
    // Twice 659.2551 Hz is one octave above it, which the knob shows as 1 and the tool tip rounds
    // from 1318.51 to 1319. It is set past the window, so a buffer has to play before the knob
    // follows.
    equalizer->setFreq(2 * 659.2551f);
    play();
    EXPECT_NEAR(getKnob(1)->getFloatValue(), 1, 1e-4);
    EXPECT_EQ(getKnob(1)->getToolTip()->getUTF8String(), "Frequency: 1319 Hz");

    undo();
    play();
    EXPECT_EQ(getKnob(0)->getFloatValue(), 0);
    // The item that removes an equalizer is titled with a space, unlike the empty title in the
    // menus of effects.
    choose(find(0, "Equalizer"), " ");
    EXPECT_EQ(getEditName(), "Remove Equalizer");
    EXPECT_FALSE(track->getEqualizerAtIndex(0)->getProcessor());
    EXPECT_FALSE(getKnob(0)->getIsEnabled());
    EXPECT_FALSE(find(0, "Equalizer On"));
}

} // namespace
