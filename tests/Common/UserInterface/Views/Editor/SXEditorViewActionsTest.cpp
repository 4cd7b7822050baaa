/*
 * Runs the editor's commands by name on a sample melody and checks pitches, starts, selection and
 * undo. Tests select notes by index, perform an action and read the melody back, so what one step
 * leaves behind is where the next one begins. Pitches are in cents, 100 to a semitone, and indices
 * count the silences between notes too. The view works with its own copy of the phrase's tone
 * scale, hence toneScaleDidChange() after a change to the phrase's.
 */
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "tests/Common/UserInterface/Views/SampleEditorView.h"
#include "tests/ZKUserInterface/Alerts.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXEditorViewActions : EditorFixture, Test {
    ZKUndoManager* getUndoManager() const { return sample.phrase->getUndoManager(); }
    // Silences count as well: cutting notes 1 and 2 with the silence behind them leaves 5 of 8.
    int32_t getNoteCount() const { return sample.melody->getMelodyNotes()->getCount(); }
    std::vector<double> getStarts() const {
        std::vector<double> starts;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
            starts.push_back(note->getStartTime());
        return starts;
    }
};

} // namespace

TEST_F(SXEditorViewActions, TransposeByStepsOrByPixels) {
    const std::vector<int> pitches = getPitches();
    select({1});
    perform("SXIncreasePitchAction");
    EXPECT_EQ(getPitches()[1], pitches[1] + 100);
    getUndoManager()->undo();
    EXPECT_EQ(getPitches(), pitches);
    getUndoManager()->redo();
    EXPECT_EQ(getPitches()[1], pitches[1] + 100);
    // Twice, from a semitone above the first pitch to a semitone below it.
    perform("SXDecreasePitchAction");
    perform("SXDecreasePitchAction");
    EXPECT_EQ(getPitches()[1], pitches[1] - 100);

    view->setPitchSnapMode(SXPitchModeFree);
    perform("SXIncreasePitchAction");
    // Without snapping, a step is one pixel high, so it depends on the zoom: at 0.5 pixels per
    // cent it would be 2 cents.
    EXPECT_EQ(getPitches()[1], pitches[1] - 100 + std::lround(1 / view->getPixelsPerCent()));
    EXPECT_EQ(getPitches()[0], pitches[0]) << "it is not selected";

    view->chooseTool(SXCorrectDefinitionTool);
    const std::vector<int> correctedPitches = getPitches();
    perform("SXIncreasePitchAction");
    EXPECT_EQ(getPitches(), correctedPitches) << "a recording's definition keeps its pitches";
}

TEST_F(SXEditorViewActions, SelectNotesOfThePitch) {
    // Note 4 goes from 6400 to 6000 cents, and note 6 below from 6600 to 7200, an octave above the
    // first.
    sample.getNote(4)->_setPitchOffset(-400); // the first note's
    sample.getNote(6)->_setPitchOffset(600);  // an octave higher
    select({0});
    perform("SXSelectSameNotesAction");
    EXPECT_THAT(getSelection(), ElementsAre(0, 4));
    // Unlike the action before, this one also finds other octaves, but it leaves a selection of
    // two notes as it is, even if their pitch is the same.
    perform("SXSelectEqualNotesAction");
    EXPECT_THAT(getSelection(), ElementsAre(0, 4)) << "of which of the two?";
    EXPECT_FALSE(view->validateAction("SXSelectSameNotesAction"_zk));
    // Back to a single note, from which the octave at index 6 is found too.
    select({0});
    perform("SXSelectEqualNotesAction");
    EXPECT_THAT(getSelection(), ElementsAre(0, 4, 6));
}

TEST_F(SXEditorViewActions, SeparateAndCombineNotes) {
    const std::vector<double> starts = getStarts();
    select({1});
    perform("ZKMoveDown");
    EXPECT_EQ(getNoteCount(), 8) << "arrows do nothing without the tool for it";
    view->chooseTool(SXNoteSeparationTool);
    perform("ZKMoveDown");
    EXPECT_EQ(getNoteCount(), 9);
    EXPECT_THAT(getSelection(), IsEmpty());
    // The position is now at the start of the note that was divided.
    EXPECT_EQ(view->getCurrentPosition(), starts[1]);

    // Index 2 is the second half. Combining joins a note to the one before it, which gives the old
    // starts again, if only to within 0.01.
    select({2});
    perform("SXCombineNotesAction");
    EXPECT_THAT(getStarts(), Pointwise(DoubleNear(0.01), starts));
    // One undo for combining and one for separating. They bring back the old notes themselves, so
    // the starts must now match exactly.
    getUndoManager()->undo();
    getUndoManager()->undo();
    EXPECT_THAT(getStarts(), Pointwise(DoubleEq(), starts));

    select({0});
    perform("SXCombineNotesAction");
    EXPECT_EQ(getNoteCount(), 8) << "there is none before it";
}

TEST_F(SXEditorViewActions, CutPasteAndDeleteNotes) {
    const std::vector<int> pitches = getPitches();
    select({1, 2});
    perform("ZKCut");
    EXPECT_EQ(getPitches(), (std::vector<int>{pitches[0], pitches[4], pitches[5], pitches[6], pitches[7]}))
        << "the silence behind them goes along";
    getUndoManager()->undo();
    EXPECT_EQ(getPitches(), pitches);
    // Cuts again, so that the paste below goes into the shortened melody.
    getUndoManager()->redo();

    view->setCurrentPosition(5);
    perform("ZKPaste");
    EXPECT_EQ(getPitches().back(), pitches[2]);
    // Two notes of half a second each, pasted at 5: the second begins at 5.5 and ends at 6.
    EXPECT_NEAR(getStarts().back(), 5.5, 0.01);
    EXPECT_NEAR(view->getCurrentPosition(), 6, 0.01) << "the next copy comes behind";
    EXPECT_THAT(getUndoManager()->getUndoMenuItemTitle()->getUTF8String(), HasSubstr("Pasting Notes"));
    select({0});
    perform("ZKDelete");
    // Notes 1 to 3 are cut already, so the former note 4 comes first once note 0 is gone.
    EXPECT_EQ(getPitches().front(), pitches[4]);
    // Takes back the deletion, the paste and the cut, in this order.
    for (int step = 0; step < 3; ++step)
        getUndoManager()->undo();
    EXPECT_EQ(getPitches(), pitches);
}

TEST_F(SXEditorViewActions, PasteNotesIntoTheirNewKey) {
    select({1, 2}); // C# and D
    perform("ZKCopy");
    // Selected notes would move along with the key, so the selection has to go before the scale
    // changes.
    view->getCurrentRepresentation()->deselectAllSubRepresentations();
    sample.phrase->getToneScale()->setKeyFromScale(11); // B major
    view->toneScaleDidChange();
    // D is no note of B major. The first mode leaves it at 6200, the second takes it to C#, at
    // 6100.
    for (const auto& [snapMode, second] :
         {std::pair{SXPitchModeRelativeNotes, 6200}, {SXPitchModeRelativeScale, 6100}}) {
        view->setPitchSnapMode(snapMode);
        view->setCurrentPosition(5);
        perform("ZKPaste");
        EXPECT_EQ(getPitches().back(), second) << snapMode;
        // Each round has to paste into the same melody.
        getUndoManager()->undo();
    }
}

TEST_F(SXEditorViewActions, PasteNotesIntoAnotherTuning) {
    view->setPitchSnapMode(SXPitchModeRelativeScale);
    select({0, 2}); // C and D
    perform("ZKCopy");
    view->getCurrentRepresentation()->deselectAllSubRepresentations();
    ZTToneScale* toneScale = sample.phrase->getToneScale();
    // 415 Hz is 101 cents below 440 Hz: D goes from 6200 to 6099, and in B major, where it becomes
    // 6100, to 5999. At 430 Hz, only 40 cents lower, it stays at 6200.
    for (const auto& [hertz, key, second] : {std::tuple{415.0F, 0, 6099}, {415.0F, 11, 5999}, {430.0F, 0, 6200}}) {
        toneScale->setTuningForReferenceFrequency(69, hertz);
        toneScale->setKeyFromScale(key);
        view->toneScaleDidChange();
        view->setCurrentPosition(5);
        perform("ZKPaste");
        EXPECT_EQ(getPitches().back(), second) << hertz << " " << key;
        getUndoManager()->undo();
    }
}

// The recording has still the key in which it was sung.
TEST_F(SXEditorViewActions, PasteNotesIntoTheirKeyThatWereMovedIntoAnotherOne) {
    view->setPitchSnapMode(SXPitchModeRelativeScale);
    select({2});                                        // D
    sample.phrase->getToneScale()->setKeyFromScale(11); // B major
    view->toneScaleDidChange();
    const std::vector<int> moved = getPitches();
    // Had the key change not moved the selected note, the paste at the end would prove nothing.
    ASSERT_NE(moved[2], 6200);
    perform("ZKCopy");
    view->getCurrentRepresentation()->deselectAllSubRepresentations();
    sample.phrase->getToneScale()->setKeyFromScale(0);
    view->toneScaleDidChange();
    view->setCurrentPosition(5);
    perform("ZKPaste");
    EXPECT_EQ(getPitches().back(), 6200);
}

/// Has notes, and is not to be asked for them.
struct ClosedPasteboard : SXPasteboard, SXModelServices {
    // Stands in for both the services and the pasteboard they hand out, for as long as the object
    // lives.
    ClosedPasteboard() { install(this); }
    ~ClosedPasteboard() override { install(nullptr); }
    SXPasteboard* getPasteboard() override { return this; }
    void clearContents() override {}
    void setObjectForType(ZKObject*, ZKString*) override {}
    ZKObject* getObjectForType(ZKString*) override {
        ADD_FAILURE() << "Reading notes may ask the user for their sounds.";
        return nullptr;
    }
    // Claims to hold notes and nothing else. This is all that validation may ask.
    bool hasType(ZKString* type) override { return type->isEqual("SXNotesPboardType"_zk); }
};

TEST_F(SXEditorViewActions, OfferToPasteNotesWithoutReadingThem) {
    // Has to be alive during the validations below, as its destructor takes it out of service.
    const ClosedPasteboard pasteboard;
    EXPECT_TRUE(view->validateAction("ZKPaste"_zk));
    EXPECT_FALSE(view->validateAction("SXPasteNotePitchesAction"_zk)) << "nothing is selected";
    select({0});
    EXPECT_TRUE(view->validateAction("SXPasteNotePitchesAction"_zk));
}

TEST_F(SXEditorViewActions, TellWhyNothingIsPasted) {
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    // Pastes while "OK" answers the alert, and returns the alert's text.
    const auto paste = [&] { return answerAlert(desktop, "OK", [&] { view->pasteNotes(false); }); };
    SXModelServices::get()->getPasteboard()->clearContents();
    EXPECT_EQ(paste(), "Nothing to paste!");
    select({0, 1, 2});
    perform("ZKCopy");
    view->getCurrentRepresentation()->deselectAllSubRepresentations();
    view->setCurrentPosition(2);
    EXPECT_EQ(paste(), "Not enough space to paste!");
    // A refused paste leaves the melody as it was.
    EXPECT_EQ(getNoteCount(), 8);
}

TEST_F(SXEditorViewActions, DeleteNotesOfADefinitionOnlyAtItsEnds) {
    view->chooseTool(SXCorrectDefinitionTool);
    // All rows work on the same melody, so only the last may delete. A note in the middle stays,
    // and so does everything when all sung notes are selected at once.
    for (const auto& [selection, count] :
         std::vector<std::pair<std::vector<int32_t>, int32_t>>{{{1}, 8}, {{0, 1, 2, 4, 5, 6}, 8}, {{0}, 7}}) {
        select(selection);
        view->cutSelectedNotes();
        EXPECT_EQ(getNoteCount(), count) << selection.size();
    }
}

TEST_F(SXEditorViewActions, ChooseNoToolsOfOtherViews) {
    perform("SXSetEditFormantToolAction");
    EXPECT_EQ(view->getTool(), SXEditFormantTool);
    perform("SXSetCorrectPitchCenterToolAction");
    // The second action is refused silently, and the tool chosen before stays.
    EXPECT_EQ(view->getTool(), SXEditFormantTool);
}

TEST_F(SXEditorViewActions, GoToAnotherTrack) {
    select({1});
    SXMelody* copy =
        view->copySelectionToParallelTrack(false, 1, false, false)->getFirstObject<SXMelodyNote>()->getMelody();
    EXPECT_NE(copy, sample.melody);
    // The view follows the copy to its track and has just the copied note selected.
    EXPECT_EQ(view->getCurrentMelody(), copy);
    EXPECT_EQ(view->getSelectedNotes()->getCount(), 1);
    releaseNotes(copy);
}
