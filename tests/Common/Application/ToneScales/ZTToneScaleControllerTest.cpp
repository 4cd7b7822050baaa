/*
 * Edits the tone scale of a new phrase through its panel, and compares the model with what the
 * panel shows. Actions go mostly straight to the controls, which are found by action name and tag;
 * only the key columns and one text field are worked with the pointer. Notes are counted from C as
 * 0, so 9 is A. The panel is shared by the whole program and outlives each test, so it must let go
 * of the phrase at the end.
 */
#include "Common/Application/ToneScales/ZTToneScaleController.h"

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/ToneScales/ZTToneScaleKeyView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/ZTToneScaleCatalogue.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/Platform/Child.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

#include <fstream>

using namespace testing;

namespace {

/// A new phrase, with the panel that edits its tone scale.
class ZTToneScaleControllerTest : public Test, protected SampleProgram {
protected:
    // The phrase must be open before the panel is shown, and the arrangement is fetched after one
    // round of the program.
    ZTToneScaleControllerTest() {
        launch();
        program->open({});
        program->runOnce(0);
        arrangement = program->getApplication()->getCurrentArrangement();
        program->getApplication()->showToneScalePanel();
    }
    // The shared panel would otherwise still hold the scale of a phrase that goes away with this
    // test.
    ~ZTToneScaleControllerTest() override {
        panel->closeAndDetach();
        panel->setToneScale(nullptr);
    }

    ZTToneScale* toneScale() const { return arrangement->getToneScale(); }
    ZKView* root() const { return panel->getWindow()->getRootView(); }
    /// The control that sends the action, and has the tag.
    template <class Control = ZKControl>
    Control* find(std::string_view actionName, int32_t tag = 0) const {
        // Looks only at the direct subviews of the root view. The answer is null when nothing
        // matches, which one test uses to see that the editing controls are gone.
        for (ZKView* view : ZKEach<ZKView>(root()->getSubviews())) {
            auto* control = ZKCast<Control>(view);
            if (control && control->getActionName() && control->getActionName()->getUTF8String() == actionName &&
                control->getTag() == tag)
                return control;
        }
        return nullptr;
    }
    // Enters the text without the keyboard: the action is sent at once, as if the user had
    // finished the field.
    void type(const char* actionName, int32_t tag, const char* text) {
        auto* field = find<ZKTextField>(actionName, tag);
        field->setTitle(ZKString::createStaticWithConstCString(text));
        field->sendAction();
    }
    void choose(const char* actionName, int32_t index) {
        auto* popUp = find<ZKPopUpButton>(actionName);
        popUp->selectItemAtIndex(index);
        popUp->sendAction();
    }
    std::string frequencyOf(int32_t note) const {
        return find("SXTakeCurrentScaleFreqAction", note)->getTitle()->getUTF8String();
    }
    std::string nameOfScale() const {
        auto* popUp = find<ZKPopUpButton>("SXTakeScaleStepTemplateTypeAction");
        return popUp->getItemTitleAtIndex(popUp->getIntValue())->getUTF8String();
    }
    // One digit for each of the twelve notes, beginning with C: C major is "101011010101".
    std::string usedNotes() const {
        std::string notes;
        for (int32_t note = 0; note < 12; ++note)
            notes += toneScale()->isKeyNoteUsedAtIndex(note) ? '1' : '0';
        return notes;
    }
    /// In the column of that number, from the left; the lowest row is 0.
    void clickRow(size_t column, int32_t row, int32_t flags = 0) {
        std::vector<ZTToneScaleKeyView*> columns;
        for (ZKView* view : ZKEach<ZKView>(root()->getSubviews()))
            if (auto* keyView = ZKCast<ZTToneScaleKeyView>(view))
                columns.push_back(keyView);
        // Rows are 26 high and counted upwards, while y grows downwards: row 0 is hit at 296 and
        // row 11 at 10.
        const ZKPoint place =
            columns.at(column)->convertPointToScreen({10, 312 - 26.0F * static_cast<float>(row) - 16});
        desktop.holdModifiers(flags & ZKEvent::ShiftKey ? platform::ShiftModifier : 0);
        desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
        // Lets go of Shift, which would otherwise change the clicks that follow.
        desktop.holdModifiers(0);
    }
    void press(const char* title) { findViewWithTitle<ZKButton>(root(), title)->sendAction(); }
    void keep(const std::string& name) {
        panel->getWindow()->display();
        keepPicture(panel->getWindow()->getRootView()->getPlatformWindow()->picture(), name);
    }
    // Waiting notifications are delivered first, so that what they do belongs to the step being
    // closed. The second round lets the panel show the state that came back.
    void undo() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        arrangement->getUndoManager()->closeCurrentFrame();
        arrangement->getUndoManager()->undo();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }

    ZTToneScaleController* const panel = ZTToneScaleController::getSharedController();
    SXArrangement* arrangement = nullptr;
};

TEST_F(ZTToneScaleControllerTest, StaysOnTheScreenWhenItGetsWider) {
    ZKWindow* window = panel->getWindow();
    const ZKRect screen = window->getScreenArea();
    // Puts the window against the right edge, where it has no room to grow unless it moves to the
    // left.
    window->setFrameOrigin({ZKGetEndX(screen) - window->getFrame().width, 100});
    press("Edit...");
    EXPECT_TRUE(ZKRectContainsRect(screen, window->getFrame()));
}

TEST_F(ZTToneScaleControllerTest, ChoosesKeyAndScaleOfThePhrase) {
    ASSERT_EQ(panel->getToneScale(), toneScale());
    keep("ToneScale");
    EXPECT_EQ(nameOfScale(), "Major");
    // A plain click in the first column moves the key and leaves the kind of scale as it is: C
    // major becomes D major.
    clickRow(0, 2);
    EXPECT_EQ(usedNotes(), "011010110101"); // D major
    // With Shift the row becomes the key of a minor scale. A minor has the same notes as C major,
    // so only the name tells them apart.
    clickRow(0, 9, ZKEvent::ShiftKey);
    EXPECT_EQ(usedNotes(), "101011010101"); // A minor
    EXPECT_EQ(nameOfScale(), "Minor (natural)");
    EXPECT_EQ(toneScale()->getDefinitionState(), ZTToneScaleIsFromUser);

    choose("SXTakeScaleStepTemplateTypeAction", 14); // of A
    EXPECT_EQ(nameOfScale(), "Blues");
    EXPECT_EQ(usedNotes(), "101110010100");
    // The first entry changes nothing; the scale stays Blues.
    choose("SXTakeScaleStepTemplateTypeAction", 0);
    EXPECT_EQ(nameOfScale(), "Blues");

    // Goes back from the last change to the first. The last state is C major again, with the notes
    // of A minor.
    for (const auto& [notes, scale] : {std::pair("101011010101", "Minor (natural)"), // A minor
                                       {"011010110101", "Major"},                    // D major
                                       {"101011010101", "Major"}}) {
        undo();
        EXPECT_EQ(usedNotes(), notes);
        EXPECT_EQ(nameOfScale(), scale);
    }
}

TEST_F(ZTToneScaleControllerTest, ShowsWhatUndoBringsBackAlsoAfterAnotherSongWasInFront) {
    choose("SXTakeScaleStepTemplateTypeAction", 14);
    EXPECT_EQ(nameOfScale(), "Blues");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // Holds the scale while the panel has none, so that the same object can be given back.
    const ZKRef<ZTToneScale> own = toneScale();
    panel->setToneScale(nullptr);
    // Setting the scale again must also make the panel follow its changes again, or the undo below
    // would not be seen.
    panel->setToneScale(own);
    undo();
    EXPECT_EQ(nameOfScale(), "Major");
}

TEST_F(ZTToneScaleControllerTest, TunesThePhraseToOtherInstruments) {
    EXPECT_EQ(frequencyOf(9), "440");
    type("SXToneScaleTakeCentOffsetAction", 0, "10");
    // 440 times 2^(10/1200) is 442.55, shown as a whole number.
    EXPECT_EQ(frequencyOf(9), "443");
    type("SXTakeCurrentScaleFreqAction", 9, "450");
    // 1200 times log2(450/440) is 38.91 cents. The field for the offset cuts that to 38.
    EXPECT_NEAR(toneScale()->getTuningOffset(), 38.91, 0.01);
    EXPECT_EQ(find("SXToneScaleTakeCentOffsetAction")->getTitle()->getUTF8String(), "38");
    // 220 is the same note an octave lower. Only the distance within the octave counts, so the
    // offset is 0 again.
    type("SXTakeCurrentScaleFreqAction", 9, "220");
    EXPECT_NEAR(toneScale()->getTuningOffset(), 0, 0.01);
}

TEST_F(ZTToneScaleControllerTest, EditsEachStepOfATuning) {
    press("Edit...");
    choose("SXTakeScaleTypeAction", 1);
    keep("ToneScaleEditing");
    EXPECT_EQ(colorAt(root(), {14, 385}), skin::accent) << "C, the key";
    EXPECT_EQ(colorAt(root(), {144, 385}), skin::deep) << "Do";
    // 26 higher is the next row, step 1, which C major leaves out.
    EXPECT_NE(colorAt(root(), {144, 359}), skin::deep) << "which is not in the scale";
    EXPECT_EQ(toneScale()->getScaleName()->getUTF8String(), "Pythagorean");
    EXPECT_EQ(panel->getReferenceNote(), 6);
    // Back to equal steps of 100 cents, from which the numbers below are reckoned.
    choose("SXTakeScaleTypeAction", 0);

    type("SXTakeScaleRelationCentAction", 4, "386");
    EXPECT_EQ(find("SXTakeNoteRelationChangeAction", 4)->getTitle()->getUTF8String(), "386");
    // Step 5 stands at 500, just 5 cents higher. The entry is refused and the field shows 386
    // again.
    type("SXTakeScaleRelationCentAction", 4, "495"); // too near to the next
    EXPECT_EQ(find("SXTakeScaleRelationCentAction", 4)->getIntValue(), 386);

    clickRow(2, 2); // D is the root
    EXPECT_EQ(toneScale()->getScaleBaseNote(), 2);
    // With D as the root, note 6 is step 6 - 2 = 4. The step that had been set to 386 is now at
    // 400.
    type("SXTakeNoteRelationChangeAction", 6, "400");
    EXPECT_NEAR(toneScale()->getScaleNoteCentAtIndex(4), 400, 0.1);
    // The fourth column chooses the note from which the others are measured, so note 9 is now 0
    // cents from itself.
    clickRow(3, 9);
    EXPECT_EQ(find("SXTakeNoteRelationChangeAction", 9)->getIntValue(), 0);

    // Switches the used steps off from the bottom up. Step 11 is the last one left, and the click
    // on it has no effect.
    for (int32_t step = 0; step < 12; ++step)
        if (toneScale()->isScaleNoteUsedAtIndex(step))
            clickRow(1, step);
    EXPECT_EQ(usedNotes(), "000000000001"); // one always stays
    press("Finish Edit");
    EXPECT_FALSE(find("SXTakeScaleTypeAction"));
}

TEST_F(ZTToneScaleControllerTest, KeepsTuningsOfTheUser) {
    press("Edit...");
    const auto names = [this] {
        std::vector<std::string> titles;
        auto* popUp = find<ZKPopUpButton>("SXTakeScaleTypeAction");
        // The first four entries are not tunings of the user, so the list begins behind them.
        for (int32_t index = 4; index < popUp->getNumberOfItems(); ++index)
            titles.push_back(popUp->getItemTitleAtIndex(index)->getUTF8String());
        return titles;
    };
    const auto before = static_cast<int32_t>(names().size()); // the list is the program's, not the phrase's
    press("New");
    press("New");
    type("SXTakeCustomScaleNameAction", 0, "Harpsichord");
    EXPECT_EQ(names().back(), "Harpsichord");
    // The first of the two new tunings comes right after those that were there before. The second
    // is already called Harpsichord.
    choose("SXTakeScaleTypeAction", 4 + before);
    type("SXTakeCustomScaleNameAction", 0, "Organ");
    EXPECT_EQ(names()[static_cast<size_t>(before)], "Organ");
    // Meantone is one of the tunings the program brings along; a new name for it is not taken.
    choose("SXTakeScaleTypeAction", 2);
    type("SXTakeCustomScaleNameAction", 0, "Mine");
    EXPECT_EQ(find("SXTakeCustomScaleNameAction")->getTitle()->getUTF8String(), "Meantone");

    chooser.answer = {folder / "Own.sts"};
    press("Save");
    choose("SXTakeScaleTypeAction", 0);
    std::ofstream(folder / "broken.sts") << "no tone scale";
    // A Scala file with five equal steps of 240 cents. Its tuning is named after the file, not
    // after the "Five" inside.
    std::ofstream(folder / "Alpha.scl") << "Five\n 5\n240.0\n480.0\n720.0\n960.0\n2/1\n";
    // The broken file stands between two good ones, to see that it does not keep the last one from
    // being read.
    chooser.answer = {folder / "Own.sts", folder / "broken.sts", folder / "Alpha.scl"};
    press("Open");
    ASSERT_GE(names().size(), 2U);
    EXPECT_THAT(names(), Contains("Alpha"));
    // The saved tuning comes back beside the built-in one of the same name, so it gets a number.
    EXPECT_EQ(names().back(), "Meantone_1");
    EXPECT_EQ(toneScale()->getScaleName()->getUTF8String(), "Meantone_1");
    // The fifth of meantone tuning, where equal temperament has 700; so the steps came back as
    // well as the name.
    EXPECT_NEAR(toneScale()->getScaleNoteCentAtIndex(7), 696.58, 0.01);
}

TEST_F(ZTToneScaleControllerTest, SaysWhyATuningCannotBeSaved) {
    press("Edit...");
    chooser.answer = {folder / "Own.sts"};
    const std::string refusal = answerAlert(desktop, "OK", [this] {
        // Lives only inside this function, so the limit holds for the saving alone.
        const FullDisk disk(0);
        press("Save");
    });
    EXPECT_THAT(refusal, HasSubstr("File too large"));
}

TEST_F(ZTToneScaleControllerTest, LeavesOutSavedTuningsOfAnotherNumberOfNotes) {
    press("Edit...");
    const ZKRef<ZTToneScale> seven = ZKNew<ZTToneScale>();
    // The file itself is sound and can be read; seven notes to the octave are the one reason to
    // leave it out.
    seven->setNotesPerOctave(7);
    seven->_setScaleName("Seven"_zk);
    ZKNew<ZKArchiver>()->writeRootObjectToFile(seven, pathOf("Seven.sts"));
    chooser.answer = {folder / "Seven.sts"};
    press("Open");
    // Still the equal step of the phrase's own tuning: opening the file has not replaced it.
    EXPECT_EQ(toneScale()->getScaleNoteCentAtIndex(1), 100);
    EXPECT_FALSE(ZTToneScaleCatalogue::getSharedCatalogue()->hasTuningNamed("Seven"_zk));
}

TEST_F(ZTToneScaleControllerTest, LeavesATuningTheNameOfItsSaveWhenOnlyTheKeyIsTakenBack) {
    const auto getName = [this] { return std::string(toneScale()->getScaleName()->getUTF8String()); };
    type("SXToneScaleTakeCentOffsetAction", 0, "30");
    // Closing the frame here and after the click makes two undo steps, one for the tuning and one
    // for the key.
    arrangement->getUndoManager()->closeCurrentFrame();
    clickRow(0, 7);
    arrangement->getUndoManager()->closeCurrentFrame();
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(program->getApplication()->getCurrentDocument()->save());
    // The save gave the changed tuning a name of its own, which begins with the name of the tuning
    // it came from.
    const std::string name = getName();
    EXPECT_THAT(name, StartsWith("Equal Temperament_"));
    // Takes back only the key. The offset of 30 cents is still there, so the name has to stay too.
    undo();
    EXPECT_EQ(usedNotes(), "101011010101");
    EXPECT_EQ(getName(), name);
    // Now the tuning itself is taken back, and with it the name.
    undo();
    EXPECT_EQ(toneScale()->getTuningOffset(), 0);
    EXPECT_EQ(getName(), "Equal Temperament");
}

TEST_F(ZTToneScaleControllerTest, NamesATuningThatIsStillTypedWhenItsSongIsSaved) {
    const ZKPoint place = find("SXToneScaleTakeCentOffsetAction")->convertPointToScreen({10, 8});
    desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)}, platform::PointerButton::Left, 2);
    // No return key follows, so the field is still being edited when the save begins. Saving has
    // to take over the 20 first.
    desktop.type(u"20");
    chooser.answer = {folder / "Song.sar"};
    ZKDocument* song = program->getApplication()->getCurrentDocument();
    ASSERT_TRUE(song->save());
    EXPECT_EQ(toneScale()->getTuningOffset(), 20);
    EXPECT_THAT(toneScale()->getScaleName()->getUTF8String(), StartsWith("Equal Temperament_"));

    // Changes the model without the panel, so that the name of the undo step is the one set here.
    // The naming during the save must not replace it.
    toneScale()->_setTuningOffset(21);
    arrangement->getUndoManager()->setActionName("Tuning by Hand"_zk);
    ASSERT_TRUE(song->save());
    arrangement->getUndoManager()->closeCurrentFrame();
    EXPECT_EQ(arrangement->getUndoManager()->getUndoMenuItemTitle()->getUTF8String(), "Undo Tuning by Hand");
}

TEST_F(ZTToneScaleControllerTest, OffersTheTuningsOfDocuments) {
    const ZKRef<ZTToneScale> other = ZTToneScale::getDefaultToneScale()->copy();
    // An unchanged copy of the default tuning is nothing new to offer, so there is no name to
    // answer.
    EXPECT_FALSE(panel->addToneScale(other));
    other->_setTuningOffset(25);
    // Makes the copy belong to a document's arrangement, though it is not the scale that this
    // arrangement uses.
    other->_setSuperobject(arrangement);
    EXPECT_THAT(panel->addToneScale(other)->getUTF8String(), StartsWith("Equal Temperament_"));
    EXPECT_EQ(toneScale()->getScaleName()->getUTF8String(), "Equal Temperament"); // that of another phrase
}

} // namespace
