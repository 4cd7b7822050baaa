/*
 * Sends value actions to an editor view as sliders and fields do, and checks the notes, the undo
 * titles and the detection parameters that result. The helpers set a current event, send one or
 * more values and end the user action, so the event tells a running drag from its end. Tests
 * select notes first, since the actions work on the selection, and often undo once to see that a
 * whole drag is one step. The last tests turn to the detection of notes and pitches.
 */
#include "Common/Model/Detection/SXRawNoteSeparation.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "tests/Common/UserInterface/Views/SampleEditorView.h"

#include <gmock/gmock.h>
#include <numbers>

using namespace testing;

namespace {

/// Quarter notes: C, C#, D, a silence, E and so on.
struct SXEditorViewValues : EditorFixture, Test {
    // The current event is shared by the whole process, so it is cleared before the next test can
    // see it.
    ~SXEditorViewValues() override { ZKEvent::setCurrentEvent(nullptr); }

    void send(const char* name, float value = 0) {
        view->performActionWithValue(ZKAction::actionWithName(ZKString::createWithCString(name)), value, nullptr);
    }
    // The action itself carries only a name and a value; whether a drag goes on or ends has to be
    // read from this event.
    static void beginEvent(ZKEvent::Type type, int32_t flags = 0) {
        ZKEvent::setCurrentEvent(ZKEvent::createMouseEvent(type, {}, 1, ZKEvent::LeftButton, flags));
    }
    /// As a slider does that is dragged over these values and let go at the last one.
    void drag(const char* name, std::initializer_list<float> values) {
        // The last value is sent twice, once while moving and once on release: {1, 1.2, 1.5}
        // arrives as 1, 1.2, 1.5, 1.5. The list must not be empty, as its last element is read.
        beginEvent(ZKEvent::MouseMoved);
        for (const float value : values)
            send(name, value);
        beginEvent(ZKEvent::MouseUp);
        send(name, std::data(values)[values.size() - 1]);
        endUserAction();
    }
    /// As a field does.
    void type(const char* name, float value) {
        // One value with no movement before it, so a single send both begins and completes the
        // edit.
        beginEvent(ZKEvent::KeyDown);
        send(name, value);
        endUserAction();
    }
    SXMelodyNote* getNote(int32_t index) const { return sample.getNote(index); }
    std::string getUndoTitle() const {
        return sample.phrase->getUndoManager()->getLastUndoFrame()->getActionName()->getUTF8String();
    }
};

} // namespace

TEST_F(SXEditorViewValues, FollowASliderAndAreUndoneAtOnce) {
    getNote(1)->_setAmplitude(0.5F);
    // Makes the 0.5 a step of its own, so that the undo below stops there and does not go back to
    // 1.
    endUserAction();
    select({0, 1});
    // With several notes the value is a factor on the amplitudes from before the drag: 1 * 1.5 =
    // 1.5 and 0.5 * 1.5 = 0.75. If the values piled up, the first note would end at 1.2 * 1.5 =
    // 1.8.
    drag("SXTakeAmpOffsetAction", {1, 1.2F, 1.5F});
    EXPECT_NEAR(getNote(0)->getAmplitude(), 1.5, 1e-4);
    EXPECT_NEAR(getNote(1)->getAmplitude(), 0.75, 1e-4);
    EXPECT_EQ(getUndoTitle(), "Changing Note Amplitude");
    sample.phrase->getUndoManager()->undo();
    EXPECT_EQ(getNote(0)->getAmplitude(), 1);
    EXPECT_EQ(getNote(1)->getAmplitude(), 0.5F);

    select({1}); // which the slider shows
    // With one note the value is the amplitude itself, so 1.2 replaces 0.5 instead of scaling it
    // to 0.6.
    type("SXTakeAmpOffsetAction", 1.2F);
    EXPECT_NEAR(getNote(1)->getAmplitude(), 1.2, 1e-4);
}

TEST_F(SXEditorViewValues, AreNoStepThatKeepsOthersFromTheirs) {
    select({0});
    beginEvent(ZKEvent::MouseMoved);
    send("SXTakePitchAlignmentAction", 0.9F);
    getNote(1)->_setPitchOffset(700); // a key that somebody plays along with the song
    send("SXTakePitchAlignmentAction", 0.8F);
    beginEvent(ZKEvent::MouseUp);
    send("SXTakePitchAlignmentAction", 0.8F);
    endUserAction();
    // A single undo has to take back the drag and also the pitch that was changed in the middle of
    // it.
    sample.phrase->getUndoManager()->undo();
    EXPECT_EQ(getNote(0)->getNoteCurveWideAlignRate(), 0);
    EXPECT_EQ(getNote(1)->getPitchOffset(), 0);
}

TEST_F(SXEditorViewValues, ComeBackFromNothing) {
    select({1});
    // Nothing can be scaled up again from 0, so the way back to 0.7 needs what the note was before
    // the drag.
    drag("SXTakeAmpOffsetAction", {0.5F, 0, 0, 0.7F});
    EXPECT_NEAR(getNote(1)->getAmplitude(), 0.7, 1e-4);
    drag("SXTakeFormantOffsetAction", {0, 2});
    EXPECT_NEAR(getNote(1)->getFormant(), 2, 1e-3);
    EXPECT_EQ(getUndoTitle(), "Changing Note Formant");
}

TEST_F(SXEditorViewValues, MoveNotesToANoteOrByCents) {
    select({0});
    // Note numbers count semitones and pitches count cents, so 62 becomes 6200.
    type("SXTakeNoteNameAction", 62);
    EXPECT_EQ(getPitches()[0], 6200);
    view->setPitchSnapMode(SXPitchModeFree);
    // From 6000 this gives 6230, which is 30 above note 62; moved to note 64 it keeps the 30 and
    // lands on 6430.
    getNote(0)->_setPitchOffset(230);
    type("SXTakeNoteNameAction", 64);
    EXPECT_EQ(getPitches()[0], 6430) << "it keeps its distance";
    EXPECT_EQ(getUndoTitle(), "Changing Note Pitch");

    // The value is the distance from the note, not a step from the present pitch: 6430 becomes
    // 6400 - 20 = 6380. The drag then ends at 6400 + 20 = 6420, and one undo skips its values in
    // between.
    type("SXTakeCentOffsetAction", -20);
    EXPECT_EQ(getPitches()[0], 6380);
    drag("SXTakeCentOffsetAction", {-10, 5, 20});
    EXPECT_EQ(getPitches()[0], 6420);
    sample.phrase->getUndoManager()->undo();
    EXPECT_EQ(getPitches()[0], 6380);

    const std::vector<int> pitches = getPitches();
    select({1, 2});
    // With several notes the number is a shift in semitones, so 2 adds 200 cents to both notes and
    // keeps the interval between them.
    type("SXTakeNoteNameAction", 2); // several notes show 0
    EXPECT_EQ(getPitches()[1], pitches[1] + 200);
    EXPECT_EQ(getPitches()[2], pitches[2] + 200);
}

TEST_F(SXEditorViewValues, ChangeVibratoOrDrift) {
    getNote(1)->_setNoteCurveAlignRate(0.3F);
    getNote(1)->_setNoteCurveWideAlignRate(0.3F);
    select({1});
    // The rate is stored the other way round: a value of 0.9 gives 1 - 0.9 = 0.1. Which of the two
    // rates is written depends on the tool, so the same action changes the other one after
    // chooseTool.
    type("SXTakePitchAlignmentAction", 0.9F);
    EXPECT_NEAR(getNote(1)->getNoteCurveWideAlignRate(), 0.1, 1e-5);
    view->chooseTool(SXPitchAlignTool);
    drag("SXTakePitchAlignmentAction", {0.4F, 0.5F});
    EXPECT_NEAR(getNote(1)->getNoteCurveAlignRate(), 0.5, 1e-5);
    EXPECT_EQ(getUndoTitle(), "Changing Pitch Modulation");
}

TEST_F(SXEditorViewValues, ChangeTheAttackAndTheGlide) {
    select({1});
    drag("SXTakeSpeedAngleOffsetAction", {0.1F, 0.4F});
    // The value is an offset from 1 in units of a quarter of pi, so 0.4 gives 1.4 * pi / 4.
    EXPECT_NEAR(getNote(1)->getTimeHandle()->getManualEditedSpeedAngle(), 1.4 * std::numbers::pi / 4, 1e-4);
    EXPECT_EQ(getUndoTitle(), "Changing Note Attack");
    type("SXTakeWantsTransitionAction", 1.5F);
    EXPECT_TRUE(getNote(1)->wantsPitchTransition());
    type("SXTakeWantsTransitionAction", 0.5F);
    EXPECT_FALSE(getNote(1)->wantsPitchTransition());
}

TEST_F(SXEditorViewValues, MoveNotesAlongTheGrid) {
    // Note 4 begins at 2 seconds, a quarter lasting half a second. The first grid moves it by
    // 0.25, and with -1 the step is a bar, in three quarters 1.5 seconds, so it gets to 3.5.
    select({4, 5, 6, 7});
    view->setTimeGrid(SXZoroView::BarsAndBeats, 1536);
    type("SXTimeMoveForwardAction", 0);
    EXPECT_NEAR(getNote(4)->getStartTime(), 2.25, 0.01);
    type("SXTimeMoveBackwardAction", 0);
    EXPECT_NEAR(getNote(4)->getStartTime(), 2, 0.01);
    view->setSignatureNumerator(nullptr, 3);
    endUserAction();
    view->setTimeGrid(SXZoroView::BarsAndBeats, -1);
    type("SXTimeMoveForwardAction", 0);
    EXPECT_NEAR(getNote(4)->getStartTime(), 3.5, 0.01) << "a bar of three quarters";
    EXPECT_EQ(getUndoTitle(), "Moving Note Time");
}

TEST_F(SXEditorViewValues, MoveNotesByTheBarThatTheyBeginEarly) {
    SXTimeTrack* timeTrack = sample.phrase->getTimeTrack();
    // Puts a bar of three quarters, 1.5 seconds long, at 2 seconds. The notes are then pulled 0.02
    // ahead of it, so they begin in the bar before, yet they must move by the length of the bar
    // they belong to.
    timeTrack->toggleBarPositionAtTime(false, 2);
    view->setSignatureNumerator(timeTrack->getLastBarPosition(), 3);
    select({4, 5, 6, 7});
    sample.melody->moveSelectedNotesTime(1536, -0.02);
    endUserAction();
    const double start = getNote(4)->getStartTime();
    select({4, 5, 6, 7});
    view->setTimeGrid(SXZoroView::BarsAndBeats, -1);
    type("SXTimeMoveForwardAction", 0);
    EXPECT_NEAR(getNote(4)->getStartTime(), start + 1.5, 0.01);
    type("SXTimeMoveBackwardAction", 0);
    EXPECT_NEAR(getNote(4)->getStartTime(), start, 0.01);
}

TEST_F(SXEditorViewValues, QuantizeToATrackOrToTheGrid) {
    // The fraction is dropped and the tracks count from 1, so 1.5 chooses track 0. There is no
    // track for 9.5, which leaves no current track, and quantizing then goes to the grid.
    type("SXTakeQuantizeSourceAction", 1.5F);
    EXPECT_EQ(sample.phrase->getCurrentTrack(), sample.phrase->getTrackAtIndex(0));
    type("SXTakeQuantizeSourceAction", 9.5F);
    EXPECT_EQ(sample.phrase->getCurrentTrack(), nullptr);
    select({1});
    sample.melody->moveSelectedNotesTime(0, 0.05);
    endUserAction();
    EXPECT_NEAR(getNote(1)->getStartTime(), 0.55, 0.01);
    select({1});
    type("SXTakeQuantizeAmountAction", 1);
    EXPECT_NEAR(getNote(1)->getStartTime(), 0.5, 0.01);
    EXPECT_EQ(getUndoTitle(), "Changing Note Quantize");
}

TEST_F(SXEditorViewValues, QuantizeTheTrackThatOthersFollowToTheGrid) {
    SXTrack* track = sample.phrase->getTrackAtIndex(0);
    sample.phrase->setCurrentTrack(track);
    // Wrapped in functions so that the selected notes are fetched in the round that quantizes
    // them, after the select just before.
    const std::function<void()> ways[] = {
        [&] { view->quantizeCurrentMelody(view->getSelectedNotes(), 1, 4); },
        [&] { sample.melody->quantizeSelectedNotesPermanently(sample.melody); }, // a double click
    };
    for (const auto& quantize : ways) {
        select({1});
        sample.melody->moveSelectedNotesTime(0, 0.05);
        endUserAction();
        EXPECT_NEAR(getNote(1)->getStartTime(), 0.55, 0.01);
        select({1});
        quantize();
        endUserAction();
        EXPECT_NEAR(getNote(1)->getStartTime(), 0.5, 0.01);
    }
    // Quantizing to the grid must not cost the track its role as the one that others follow.
    EXPECT_EQ(sample.phrase->getCurrentTrack(), track);
}

TEST_F(SXEditorViewValues, DoNothingWithoutSelectedNotes) {
    getNote(1)->_setAmplitude(0.5F);
    endUserAction();
    // Counts the undo steps, so that even an action that changes no value but leaves an empty step
    // behind would be noticed.
    const int32_t steps = sample.phrase->getUndoManager()->getUndoMenuItemTitles()->getCount();
    for (const char* action : {"SXTakeAmpOffsetAction", "SXTimeMoveForwardAction", "SXResetNotesAmpAction",
                               "SXRandomizeNotesTimeCourseAction"})
        type(action, 2);
    EXPECT_EQ(sample.phrase->getUndoManager()->getUndoMenuItemTitles()->getCount(), steps);
    select({1});
    type("SXResetNotesAmpAction", 0);
    EXPECT_EQ(getNote(1)->getAmplitude(), 1) << "what other note views do";
}

TEST_F(SXEditorViewValues, EndTheEditOfNotesThatAreNoLongerSelected) {
    select({1});
    beginEvent(ZKEvent::MouseMoved);
    send("SXTakeAmpOffsetAction", 3);
    // The selection goes while the edit is still open. The release must close that edit anyway, so
    // that the next value works on note 2 from a fresh start.
    view->getCurrentRepresentation()->deselectAllSubRepresentations();
    beginEvent(ZKEvent::MouseUp);
    send("SXTakeAmpOffsetAction", 3);
    endUserAction();
    select({2});
    type("SXTakeAmpOffsetAction", 1.5F);
    EXPECT_NEAR(getNote(2)->getAmplitude(), 1.5, 1e-4);
}

// -- The detection

TEST_F(SXEditorViewValues, ChangeTheDetectionWhileItIsCorrected) {
    SXSourceWave* sourceWave = getNote(0)->getSourceWave();
    SXDetectSoundfileParameters* parameters = sourceWave->getDetectSoundfileParameters();
    sourceWave->getNoteSeparations()->addObject(SXRawNoteSeparation::create(0.5, 1, 0));
    // Outside the correction tool the action must not reach the parameters; the same value takes
    // effect once the tool is chosen.
    type("SXTakeSeparationModeAction", 2.5F);
    EXPECT_NE(parameters->getNoteSeparationMode(), 2);
    view->chooseTool(SXCorrectDefinitionTool);
    type("SXTakeSeparationModeAction", 2.5F);
    EXPECT_EQ(parameters->getNoteSeparationMode(), 2);
    type("SXTakeSilenceLimitAction", 0.25F);
    // Separation by pitch replaces the mode 2 that was chosen above, so the view then reports 0.
    type("SXTakeShouldSeparateByPitchAction", 1);
    EXPECT_EQ(view->getNoteSeparationMode(), 0);
    EXPECT_EQ(view->getSilenceNoteLimit(), 0.25F);
    type("SXTakeSeparationSensitivityAction", 0);
    EXPECT_EQ(view->getSeparationPeakLimit(), 0);
    EXPECT_EQ(sample.melody->getMelodyNotes()->getCount(), 1);
    type("SXTakeShouldUseCombFilterOnRedetection", 0);
    EXPECT_TRUE(view->usesCombFilterOnRedetection());
    EXPECT_FALSE(view->usesSuboctaveOnRedetection());
}

TEST_F(SXEditorViewValues, HearNotesAgainWhereTheUserSaysThatTheyAre) {
    SXDetectSoundfileParameters* parameters = getNote(0)->getSourceWave()->getDetectSoundfileParameters();
    parameters->setHighPitchLimit(500);
    parameters->setLowPitchLimit(100);
    // Lifts the note from 6100 to 7300 cents, which is 554.37 Hz and lies above the high limit of
    // 500. Detection therefore has to raise that limit to 554.37 * 1.05, about 582, while the low
    // limit of 100 already fits and stays.
    getNote(1)->_setPitchDetectCorrection(1200);
    endUserAction();
    select({1});
    beginEvent(ZKEvent::MouseUp, ZKEvent::AltKey); // takes the pitch as it is
    EXPECT_TRUE(view->redetectSelectedNotePitches());
    EXPECT_NEAR(getNote(1)->getOrigPitchCenter(), 7300, 5);
    EXPECT_EQ(getNote(1)->getPitchDetectCorrection(), 0);
    EXPECT_NEAR(parameters->getHighPitchLimit(), 554.37 * 1.05, 0.5);
    EXPECT_EQ(parameters->getLowPitchLimit(), 100);

    sample.melody->_setNotesHaveTonalMeaning(false);
    getNote(1)->_setPitchDetectCorrection(100);
    // Without tonal meaning nothing is detected and the call returns false, but the correction is
    // still taken away.
    EXPECT_FALSE(view->redetectSelectedNotePitches());
    EXPECT_EQ(getNote(1)->getPitchDetectCorrection(), 0);
}
