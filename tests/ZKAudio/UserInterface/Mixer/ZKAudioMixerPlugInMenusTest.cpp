/*
 * Checks which plug-ins the menus of the mixer offer and when the buttons that open them are
 * enabled. The fixture writes a menu with its submenus as one line of text, so that a test can
 * compare five menus at once. Tests change the list of plug-ins, their enabled flags or the
 * preferences, and then read the menus again. The last three deal with crashes: a name left in the
 * preferences marks the plug-in that was at work, and the next check switches it off.
 */
#include "SampleMixerWindow.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInActivation.h"
#include "ZKAudio/UserInterface/Mixer/ZKCrashedPlugInAlert.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/ZKUserInterface/Alerts.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKAudioMixerPlugInMenusTest : public Test, protected SampleMixerWindow {
protected:
    /// The titles, submenus in brackets.
    static std::string write(ZKMenu* menu) {
        std::string text;
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems())) {
            // An item without a title is written as "-", and a space ends each entry. With the
            // submenus in brackets, a menu that offers X alone reads "- Internal(Others(X ) ) ".
            text += item->getTitle() ? item->getTitle()->getUTF8String() : "-";
            text += item->hasSubmenu() ? "(" + write(item->getSubmenu()) + ") " : " ";
        }
        return text;
    }
    // The order is that of Case::isOffered below, and LeaveOutWhatHasCrashed counts on the stereo
    // insert menu being at index 1.
    std::vector<std::string> getMenus() {
        return {write(controller->getInsertMenu(ZKAudioMono)), write(controller->getInsertMenu(ZKAudioStereo)),
                write(controller->getAuxEffectMenu()), write(controller->getInstrumentMenu(ZKAudioMono)),
                write(controller->getInstrumentMenu(ZKAudioStereo))};
    }
};

TEST_F(ZKAudioMixerPlugInMenusTest, OfferWhatFits) {
    show();
    // Without plug-ins a menu still has its first entry, so "- " stands for a menu with nothing to
    // choose.
    EXPECT_THAT(getMenus(), Each("- "));
    using Description = ZKAudioPlugInDescription;
    struct Case {
        int32_t type, input, output;
        std::vector<bool> isOffered; ///< mono and stereo tracks, auxes, mono and stereo instruments
    };
    // An effect has to match a track on both sides, while an aux takes one or two inputs as long
    // as two outputs come back. Instruments go by their outputs: 0 in and 2 out is offered in the
    // same place as 2 in and 2 out.
    const Case cases[] = {
        {Description::Effect, 1, 1, {true, false, false, false, false}},
        {Description::Effect, 1, 2, {false, false, true, false, false}},
        {Description::Effect, 2, 2, {false, true, true, false, false}},
        {Description::Instrument, 0, 1, {false, false, false, true, false}},
        {Description::Instrument, 0, 2, {false, false, false, false, true}},
        {Description::Instrument, 2, 2, {false, false, false, false, true}},
    };
    for (const Case& one : cases) {
        plugIns->removeAllObjects();
        ZKAudioPlugInDescription* plugIn = addPlugIn("X", one.type, one.input, one.output);
        std::vector<std::string> menus;
        for (const bool isOffered : one.isOffered)
            menus.push_back(isOffered ? "- Internal(Others(X ) ) " : "- ");
        EXPECT_EQ(getMenus(), menus) << one.type << one.input << one.output;
        // Switching off the only plug-in has to take the submenus around it away too, not leave
        // them empty.
        plugIn->setIsEnabled(false);
        EXPECT_THAT(getMenus(), Each("- "));
    }
}

// Before the first search.
TEST_F(ZKAudioMixerPlugInMenusTest, OpenOnlyWhereThereIsSomethingToChoose) {
    ZKAudioMixerTrack* track = addTrack("Bass");
    mixer->addInsertSlot();
    addTrack("Organ", 0, ZKAudioMixerInstrumentTrack);
    show();
    // Looks both buttons up anew on each call: the insert of the Bass track, and the last
    // pull-down button in the strip of the Organ track, which answers to instruments.
    const auto canOpen = [&] {
        return std::vector<bool>{find(0, "Insert")->getIsEnabled(),
                                 findAll<ZKPullDownButton>(getStrip(1)).back()->getIsEnabled()};
    };
    EXPECT_THAT(canOpen(), ElementsAre(false, false));
    addPlugIn("Booster", ZKAudioPlugInDescription::Effect, 2, 2);
    EXPECT_THAT(canOpen(), ElementsAre(true, false));
    addPlugIn("Organ", ZKAudioPlugInDescription::Instrument, 0, 2);
    EXPECT_THAT(canOpen(), ElementsAre(true, true));
    // This is the Booster, which was added first. Only the insert button may close, as the
    // instrument is still there.
    plugIns->getFirstObject<ZKAudioPlugInDescription>()->setIsEnabled(false);
    EXPECT_THAT(canOpen(), ElementsAre(false, true));
    // A slot that holds a missing plug-in stays enabled even though no effect is left to choose;
    // otherwise the user could not get rid of it.
    track->getInsertAtIndex(0)->setProcessor(ZKAudioMissingPlugIn::createWithIdentifier("Famous Compressor"_zk));
    finishEvent();
    EXPECT_TRUE(find(0, "Famous Compressor is missing.")->getIsEnabled()) << "to remove it";
}

// The settings know nothing of our own effects yet.
TEST_F(ZKAudioMixerPlugInMenusTest, FollowASearch) {
    show();
    ZKAudioPlugInDescription::rescanPlugIns();
    // Queued notifications wait until they are fired, so the menus are read only after this.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(write(controller->getAuxEffectMenu()), "- Internal(Tarvinox Software GmbH(Reverb ) ) ");
}

// Every program sees which plug-in is at work, also that of a test that runs meanwhile: each has one of its own.
TEST_F(ZKAudioMixerPlugInMenusTest, LeaveOutWhatHasCrashed) {
    addPlugIn("Ruin", ZKAudioPlugInDescription::Effect, 2, 2);
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // This key ends in Identifer and the one in the next test in Identifier. They are looked up
    // letter by letter, so the two must not be made alike here.
    preferences->setObjectForKey("Ruin"_zk, "ZKAudioLastActivatedPlugInIdentifer"_zk);
    // The alert comes up while the mixer is being shown, so show() has to run inside
    // answerAlert(), which gives back the text of the alert.
    EXPECT_EQ(answerAlert(desktop, "OK", [&] { show(); }), "PlugIn Ruin was disabled due to crashing on last lauch.");
    EXPECT_THAT(getMenus(), Each("- "));
    // The user may try it once more.
    plugIns->getFirstObject<ZKAudioPlugInDescription>()->setIsEnabled(true);
    EXPECT_EQ(getMenus()[1], "- Internal(Others(Ruin ) ) ");
}

TEST_F(ZKAudioMixerPlugInMenusTest, DoWithoutWhatHasCrashedASong) {
    ZKAudioPlugInDescription* wreck = addPlugIn("Wreck", ZKAudioPlugInDescription::Effect, 2, 2);
    ZKPreferences::getDefaultPreferences()->setObjectForKey("Wreck"_zk, "ZKAudioLastOpenedPlugInIdentifier"_zk);
    {
        // The kind is VST for this block only. It goes back to Internal before the plug-in has to
        // create a processor.
        wreck->setKind(ZKAudioPlugInBinary::VST);
        const ZKAudioPlugInActivation otherProgram(wreck); // which may be opening a song
        // While the activation lives, the name in the preferences means that someone is at work
        // and not that he has crashed, so the plug-in stays Untested. After the block the same
        // name counts as a crash.
        ZKDisableCrashedPlugIns();
        EXPECT_EQ(wreck->getValidationState(), ZKAudioPlugInDescription::Untested);
        wreck->setKind(ZKAudioPlugInBinary::Internal);
    }
    EXPECT_TRUE(wreck->createProcessor());
    EXPECT_EQ(answerAlert(desktop, "OK", ZKDisableCrashedPlugIns),
              "PlugIn Wreck was disabled due to crashing on last lauch.");
    EXPECT_FALSE(wreck->createProcessor());
    EXPECT_EQ(wreck->getValidationState(), ZKAudioPlugInDescription::Failed);
    ZKDisableCrashedPlugIns(); // tells nothing any more
}

// The name stands in the file before the plug-in gets its chance.
TEST_F(ZKAudioMixerPlugInMenusTest, KnowWhichOneHasCrashed) {
    const ZKRef<ZKAudioPlugInDescription> foreign = addPlugIn("Suspect", ZKAudioPlugInDescription::Effect, 2, 2);
    foreign->setKind(ZKAudioPlugInBinary::VST);
    // Reads the bytes on the disk and not the preferences in memory, for after a crash the file is
    // all that is left.
    const auto isInFile = [&] {
        const ZKRef<ZKData> file = ZKData::createWithContentsOfFile(product.pathOf("Preferences.plist"));
        const ZKLockedBytes bytes(file);
        return std::string(bytes.begin(), bytes.end()).find("LastActivatedPlugIn") != std::string::npos;
    };
    {
        // The name goes into the file when the activation is made and out of it when it is
        // destroyed, so the block marks the time in which a crash would be blamed on this plug-in.
        const ZKAudioPlugInActivation activation(foreign);
        EXPECT_TRUE(isInFile());
    }
    EXPECT_FALSE(isInFile());
}

} // namespace
