/*
 * Drives the panel with the offsets of a whole song or a single track as a user would: a control
 * is found by the name of its action, gets a text or a number and sends the action. The checks
 * follow the value into the phrase or melody, back into the control's text, into the state of the
 * reset and apply buttons and into the undo title. Changes that come another way, such as MIDI
 * keys or an undo, reach the panel by queued notifications, which the tests deliver before they
 * read it.
 */
#include "Common/Application/ToolWindows/SXGlobalEffectsController.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/UserInterface/Views/Melody/SXMidiNoteInput.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXGlobalEffectsControllerTest : public Test, protected SampleStudio {
protected:
    // The studio is a base class and is complete before this body runs, so there is an application
    // to take the action.
    SXGlobalEffectsControllerTest() { SampleStudio::perform("SXShowGlobalOffsetsPanelAction"); }
    // The controller is shared and outlives the fixture. Members and bases are destroyed after
    // this body, so the panel closes while look and the studio still exist.
    ~SXGlobalEffectsControllerTest() override { controller->closeAndDetach(); }

    /// The control that sends the action.
    template <class Control = ZKControl>
    Control* find(std::string_view actionName) const {
        for (ZKControl* control : ZKEach<ZKControl>(controller->getWindow()->getRootView()->getSubviews()))
            if (control->getActionName() && control->getActionName()->getCStringView() == actionName)
                return ZKCast<Control>(control);
        // type, textIn and isOn use the result unchecked, so they need an action that the panel
        // has in its present mode. ChangesTheSelectedTrackAlone takes the null as proof that a
        // control is gone.
        return nullptr;
    }
    void type(const char* actionName, const char* text) {
        // The text has to be in place before the action goes out, as the action is what makes the
        // panel take it.
        find(actionName)->setTitle(ZKString::createWithCString(text));
        find(actionName)->sendAction();
    }
    std::string textIn(const char* actionName) const { return find(actionName)->getTitle()->getUTF8String(); }
    bool isOn(const char* actionName) const { return find(actionName)->getIsEnabled(); }
    // Mode 0 is for the offsets of the arrangement, mode 1 for those of the selected track.
    void chooseMode(int32_t mode) {
        find("SXTakeDisplayModeAction")->setIntValue(mode);
        find("SXTakeDisplayModeAction")->sendAction();
    }

    const ProductLook look;
    SXGlobalEffectsController* const controller = SXGlobalEffectsController::getSharedController();
};

TEST_F(SXGlobalEffectsControllerTest, ChangesTheWholePhraseAndBringsItBack) {
    const struct {
        const char* take;
        const char* reset;
        const char* text;
        const char* neutralText;
        double (*getValue)(SXArrangement* phrase);
        // The ratio that belongs to the text, 2 to the power of cents / 1200: 100 cents give
        // 1.05946 and -1200 cents give 0.5.
        double value;
        const char* title;
    } rows[] = {
        {"SXTakeArrangementPitchAction", "SXResetArrangementPitchAction", "+100.0 cent", "0.0 cent",
         [](SXArrangement* phrase) -> double { return phrase->getArrPitch(); }, 1.05946, "Global Pitch"},
        {"SXTakeArrangementFormantAction", "SXResetArrangementFormantAction", "-1200.0 cent", "0.0 cent",
         [](SXArrangement* phrase) -> double { return phrase->getArrFormant(); }, 0.5, "Global Formant"},
    };
    // Both rows work on the same phrase. Each ends with a reset, so the apply button that they
    // share is off again when the next row begins.
    for (const auto& row : rows) {
        EXPECT_EQ(textIn(row.take), row.neutralText);
        EXPECT_FALSE(isOn(row.reset) || isOn("SXApplyGlobalOffsetsToArrangementAction"));
        type(row.take, row.text);
        EXPECT_NEAR(row.getValue(phrase), row.value, 1e-4);
        EXPECT_EQ(textIn(row.take), row.text);
        EXPECT_TRUE(isOn(row.reset) && isOn("SXApplyGlobalOffsetsToArrangementAction"));
        EXPECT_EQ(takeUndoTitle(), std::string(row.title) + " change");
        type(row.take, "---"); // no interval at all
        EXPECT_EQ(textIn(row.take), row.text);
        find(row.reset)->sendAction();
        EXPECT_EQ(textIn(row.take), row.neutralText);
        EXPECT_FALSE(isOn(row.reset) || isOn("SXApplyGlobalOffsetsToArrangementAction"));
        EXPECT_EQ(takeUndoTitle(), std::string(row.title) + " reset");
    }
}

TEST_F(SXGlobalEffectsControllerTest, TakesNoValueWithWhichTheSongCouldNotBeOpenedAgain) {
    // Whatever the phrase makes of these values, it has to hold something that survives writing
    // and reading. The file is overwritten in each round.
    for (const char* text : {"999999", "-999999", "infinite", "minus infinite"}) {
        for (const char* action :
             {"SXTakeArrangementPitchAction", "SXTakeArrangementFormantAction", "SXTakeArrangementPlayTempoAction"})
            type(action, text);
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        const ZKRef<SXArrangementDocument> reopened = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(reopened->readFromFile(pathOf("Song.sar"))) << text;
        EXPECT_EQ(reopened->getArrangement()->getArrPitch(), phrase->getArrPitch());
        EXPECT_EQ(reopened->getArrangement()->getArrPlayTempo(), phrase->getArrPlayTempo());
    }
    const float pitch = phrase->getArrPitch();
    // This call goes past the text field, so the limit must hold behind the panel too, and the old
    // pitch stays.
    application->setArrangementPitch(INFINITY); // as a page may ask
    EXPECT_EQ(phrase->getArrPitch(), pitch);
}

TEST_F(SXGlobalEffectsControllerTest, FollowsMidiKeysAndEachCanBeUndone) {
    application->openEditorForTrack(0, nullptr);
    application->setMidiInMode(SXMidiNoteInput::TransposeAllMode);
    ZKUndoManager::setCurrentUndoManager(phrase->getUndoManager());
    // Key 60 is neutral here: 72 lies an octave above it, ratio 2, and 61 a semitone, +100 cents.
    // The second key replaces the first and is not added to it.
    for (const int32_t key : {72, 61})
        application->getCurrentZoroView()->handleMidiEvent(ZKMidiEvent::createNoteOn(0, key, 100), 0);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(textIn("SXTakeArrangementPitchAction"), "+100.0 cent");
    EXPECT_EQ(takeUndoTitle(), "Global Pitch change");
    // Takes back key 61 alone. The ratio 2 of key 72 remains, so the two keys are separate steps.
    phrase->getUndoManager()->undo();
    EXPECT_FLOAT_EQ(phrase->getArrPitch(), 2);
    application->setMidiInMode(SXMidiNoteInput::NothingMode);
}

TEST_F(SXGlobalEffectsControllerTest, ShowsTheTempoThatIsHeard) {
    const double ownTempo = phrase->getTimeTrack()->getFirstBarPosition()->getTempo();
    type("SXTakeArrangementPlayTempoAction", "90 bpm");
    // The phrase stores a factor on its own tempo and not beats a minute: 90 in a song of 120
    // would be 0.75.
    EXPECT_NEAR(phrase->getArrPlayTempo(), 90 / ownTempo, 1e-3);
    EXPECT_EQ(textIn("SXTakeArrangementPlayTempoAction"), "90.0 bpm");
    keepPicture(controller->getWindow()->getRootView()->getPlatformWindow()->picture(), "SXGlobalEffectsController");
    phrase->getUndoManager()->closeCurrentFrame();
    phrase->getUndoManager()->undo();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_NE(textIn("SXTakeArrangementPlayTempoAction"), "90.0 bpm");
    EXPECT_FALSE(isOn("SXResetArrangementTempoAction"));
}

TEST_F(SXGlobalEffectsControllerTest, WritesTheOffsetsIntoTheNotes) {
    SXMelody* melody = phrase->getTrackAtIndex(0)->getMelody();
    const auto getPitch = [&] { return melody->getFirstNote()->getPitchOffset(); };
    const float before = getPitch();
    type("SXTakeArrangementPitchAction", "200");
    // The answer is laid ready first, because the question comes up while the action is being
    // sent.
    answer("No");
    find("SXApplyGlobalOffsetsToArrangementAction")->sendAction();
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("change the arrangement constantly")));
    EXPECT_TRUE(phrase->isPitchChanged());
    answer("Change Whole Arrangement");
    find("SXApplyGlobalOffsetsToArrangementAction")->sendAction();
    EXPECT_FALSE(phrase->isPitchChanged());
    EXPECT_EQ(textIn("SXTakeArrangementPitchAction"), "0.0 cent");
    // The 200 cents have moved from the phrase into the note, while the phrase itself is neutral
    // again.
    EXPECT_NEAR(getPitch() - before, 200, 1);
    EXPECT_EQ(takeUndoTitle(), "Applying Global Changes");
}

TEST_F(SXGlobalEffectsControllerTest, ChangesTheSelectedTrackAlone) {
    application->openEditorForTrack(0, nullptr);
    SXMelody* melody = application->getCurrentMelody();
    ASSERT_TRUE(melody);
    chooseMode(1);
    // The tempo belongs to the whole song, so neither its field nor its reset is offered for one
    // track.
    EXPECT_FALSE(isOn("SXTakeArrangementPlayTempoAction") || isOn("SXResetArrangementTempoAction"));
    type("SXTakeArrangementPitchAction", "+300.0 cent");
    // 300 cents are 2 to the power of 300 / 1200 = 1.1892.
    EXPECT_NEAR(melody->getPitchRatio(), 1.1892, 1e-3);
    EXPECT_FALSE(phrase->isPitchChanged() || isOn("SXApplyGlobalOffsetsToArrangementAction"));
    EXPECT_EQ(takeUndoTitle(), "Track Pitch change");
    find("SXSetTrackTakesGlobalOffsetsAction")->setIntValue(!melody->takesGlobalOffsets());
    const bool tookOffsets = melody->takesGlobalOffsets();
    find("SXSetTrackTakesGlobalOffsetsAction")->sendAction();
    EXPECT_NE(melody->takesGlobalOffsets(), tookOffsets);

    chooseMode(0);
    EXPECT_FALSE(find("SXSetTrackTakesGlobalOffsetsAction"));
    EXPECT_EQ(textIn("SXTakeArrangementPitchAction"), "0.0 cent");
    // On although the arrangement's own pitch is neutral: the track still has its 300 cents and
    // its changed switch for global offsets.
    EXPECT_TRUE(isOn("SXApplyGlobalOffsetsToArrangementAction"));
    application->setCurrentController(nullptr);
    EXPECT_FALSE(isOn("SXApplyGlobalOffsetsToArrangementAction"));
}

TEST(SXGlobalEffectsController, IsThereAgainAtTheNextStart) {
    SampleProgram sample;
    // Has to be stored before the launch, as the program decides while starting whether the panel
    // opens.
    SampleProgram::set("SXGlobalEffectsIsVisible", ZKNumber::createWithBool(true));
    SXSonopticApplication* application = sample.launch();
    sample.passTime(1);
    EXPECT_TRUE(sample.desktop.findWindow("Realtime Play Offsets"));
    SXGlobalEffectsController::getSharedController()->closeAndDetach();
    // ZKPostNow delivers within the call, so the next line can already read that the panel was
    // closed.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationWillTerminateNotification"_zk, application,
                                                               nullptr, ZKPostNow);
    EXPECT_EQ(SampleProgram::getSetting("SXGlobalEffectsIsVisible"), "NO");
}

} // namespace
