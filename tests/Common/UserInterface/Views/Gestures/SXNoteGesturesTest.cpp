/*
 * Plays pointer gestures on the note editor through a simulated desktop and compares the notes,
 * the selection and the undo titles they leave. A test picks a tool, turns a drawn representation
 * into a pixel place, and presses, drags or double clicks there. describePhrase() gives the phrase
 * as text, so that one comparison shows whether a gesture, an undo or a redo has changed it. Steps
 * that must happen during a drag are queued with desktop.later() before desktop.press(), because
 * the lines after the press already expect the gesture to be over.
 */
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteBackHandleRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteTimeHandleRep.h"
#include "tests/Common/UserInterface/Views/Gestures/SampleGestures.h"
#include "tests/Common/UserInterface/Views/SampleTransport.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXNoteGestures : GestureFixture, Test {
    // Draws right after the tool change, so that places taken afterwards with find() and placeOf()
    // belong to what the view shows for the new tool.
    void chooseTool(SXNoteTool tool) {
        view->setTool(tool, nullptr);
        draw();
    }
    // Indices come in the order of the view's own list. ElementsAre compares the order too, so the
    // tests also demand that selected notes are listed by their place in the melody, whatever
    // order they were clicked in.
    std::vector<int32_t> getSelection() const {
        std::vector<int32_t> indices;
        for (ZKObject* note : *view->getSelectedNotes())
            indices.push_back(melody->getMelodyNotes()->getIndexOfObject(note));
        return indices;
    }
    // Replaces the selection without a press, so no tool and no modifier has a say in it.
    void select(std::initializer_list<int32_t> indices) {
        const ZKRef<ZKList> notes = ZKNew<ZKList>();
        for (const int32_t index : indices)
            notes->addObject(getNote(index));
        view->selectOnlyNotes(notes);
    }
    // Lets go of the modifiers after the click, so that a following drag starts without them. A
    // test that needs a modifier during a drag has to hold it itself.
    void clickWith(uint8_t modifiers, int32_t noteIndex) {
        desktop.holdModifiers(modifiers);
        click(placeOf(find(noteIndex)));
        desktop.holdModifiers(0);
    }
    int32_t getNoteCount() const { return melody->getMelodyNotes()->getCount(); }
};

} // namespace

TEST_F(SXNoteGestures, AreOneStepOfUndoEach) {
    struct Case {
        SXNoteTool tool;
        ZKPoint place; ///< in the note
        // Pixels from the place of the press. A negative dy goes up, which raises a pitch.
        int dx, dy;
        const char* title;
    };
    constexpr ZKPoint middle{0.4F, 0.5F};
    // Turned from cents into pixels, as the zoom decides how far the pointer must go: at 0.1
    // pixels per cent an octave would take 120 pixels.
    const auto octave = static_cast<int>(std::lround(1200 * view->getPixelsPerCent())); // a sound has a lower one, too
    getNote(3)->_setFormant(1.5F); // only notes that differ have a transition between them
    getNote(3)->_setAmplitude(0.5F);
    // Empties the history after the setup, so that the titles compared below come from the
    // gestures and not from the two values set above.
    phrase->getUndoManager()->removeAllActions();
    // The quantize tool appears twice because the direction of the drag decides what it edits:
    // going up changes the quantize value, going sideways assigns a beat.
    for (const Case& gesture : {
             Case{SXEditPitchTool, middle, 0, -30, "Undo Changing Note Pitch"},
             Case{SXCorrectDetectedPitchTool, middle, 0, octave, "Undo Redetecting Note Pitch"},
             Case{SXPitchAlignTool, middle, 0, 30, "Undo Changing Pitch Modulation"},
             Case{SXPitchWideAlignTool, middle, 0, 30, "Undo Changing Pitch Drift"},
             Case{SXEditTimeTool, middle, 30, 0, "Undo Moving Note Time"},
             Case{SXEditTimeStretchTool, middle, 30, 0, "Undo Stretching Note Time"},
             Case{SXEditQuantizeTool, middle, 0, -30, "Undo Changing Note Quantize"},
             Case{SXEditQuantizeTool, middle, 80, 0, "Undo Assigning Note Beat"},
             Case{SXEditFormantTool, middle, 0, -30, "Undo Changing Note Formant"},
             Case{SXEditAmplitudeTool, middle, 0, -30, "Undo Changing Note Amplitude"},
             Case{SXCorrectPitchCenterTool, middle, 0, -30, "Undo Changing Note Center"},
             Case{SXEditPitchTransitionTool, middle, 0, -30, "Undo Changing Pitch Transition"},
             Case{SXEditFormantTransitionTool, middle, 0, -30, "Undo Changing Formant Transition"},
             Case{SXEditAmpTransitionTool, middle, 0, -30, "Undo Changing Amplitude Transition"},
             Case{SXAssignScoreNoteTool, middle, 80, 0, "Undo Assigning Note Beat"},
             Case{SXMoveNoteAnchorTool, middle, -5, 0, "Undo Correcting Note Beat"},
         }) {
        SCOPED_TRACE("tool " + std::to_string(gesture.tool));
        view->setTool(gesture.tool, nullptr);
        draw();
        const std::string before = describePhrase();
        const std::string titleBefore = getUndoTitle();
        // Takes the last type that the view offers for the current tool, so one loop can press
        // whatever representation of note 2 that tool works on. It has to be asked after
        // setTool(), or it would answer for the previous case.
        ZTDisplayRep* pressed = find(2, view->getSelectableRepresentationTypes().back());
        ASSERT_TRUE(pressed);
        // The picture is taken while the button is still down. The suffix keeps the two pictures
        // of the quantize tool apart, which would otherwise share the name made from the tool's
        // number.
        drag(placeOf(pressed, gesture.place.x, gesture.place.y), gesture.dx, gesture.dy,
             [&] { keepPicture("gesture-" + std::to_string(gesture.tool) + (gesture.dx ? "-side" : "")); });
        EXPECT_EQ(getUndoTitle(), gesture.title);
        const std::string after = describePhrase();
        EXPECT_NE(after, before);
        undo();
        EXPECT_EQ(describePhrase(), before);
        // The old title is back after a single undo, which shows that the drag has left one step
        // and not several. The redo then has to give the same phrase as the drag, and the last
        // undo hands the next case the phrase this one began with.
        EXPECT_EQ(getUndoTitle(), titleBefore);
        phrase->getUndoManager()->redo();
        EXPECT_EQ(describePhrase(), after);
        undo();
    }
}

// -- What a press selects

TEST_F(SXNoteGestures, BeginWithASelection) {
    // The clicks build on one another: 1, then 1 and 3 with Shift, unchanged by a plain click on
    // 3, unchanged by Control on 4, then 3 alone once Shift takes 1 away, and finally 4 alone.
    chooseTool(SXEditPitchTool);
    clickWith(0, 1);
    clickWith(platform::ShiftModifier, 3);
    EXPECT_THAT(getSelection(), ElementsAre(1, 3));
    clickWith(0, 3);
    EXPECT_THAT(getSelection(), ElementsAre(1, 3)) << "a selected note takes the others along";
    // The play position goes to note 1, the first of the selection, although note 3 was clicked.
    EXPECT_NEAR(phrase->getArrCurrentPos(), getNote(1)->getTimeAnchorPlayTime(), 0.001);
    // Control turns a press into scrolling, so a click with it leaves the selection as it is.
    clickWith(platform::ControlModifier, 4);
    EXPECT_THAT(getSelection(), ElementsAre(1, 3));
    clickWith(platform::ShiftModifier, 1);
    EXPECT_THAT(getSelection(), ElementsAre(3));
    clickWith(0, 4);
    EXPECT_THAT(getSelection(), ElementsAre(4));
    // The bare word is the title while there is nothing to undo. Later tests use it in the same
    // way to show that a gesture has left no step.
    EXPECT_EQ(getUndoTitle(), "Undo") << "nothing was edited";

    const float pitch = getNote(4)->getPitch();
    // Shift is held for the whole drag here. The press takes note 4 out of the selection first, so
    // the 30 pixels that follow have no note to move.
    desktop.holdModifiers(platform::ShiftModifier);
    drag(placeOf(find(4)), 0, -30);
    EXPECT_EQ(getNote(4)->getPitch(), pitch) << "a note that is deselected is not dragged";
}

TEST_F(SXNoteGestures, SelectWhatARectangleTouches) {
    const ZKRect first = find(1)->getBounds();
    const ZKRect second = find(2)->getBounds();
    // Starts near the upper edge of the visible part, off the notes, since a press on a note would
    // drag that note instead. The end lies 20 pixels into note 2 at its lower edge, so the
    // rectangle covers note 1 from 20 pixels on and just the beginning of note 2.
    const platform::PixelPoint start = placeAt({first.x + 20, view->getVisibleRect().y + 20});
    const platform::PixelPoint end = placeAt({second.x + 20, second.y + second.height});
    chooseTool(SXEditPitchTool);
    drag(start, end.x - start.x, end.y - start.y, [&] { keepPicture("gesture-rectangle"); });
    EXPECT_THAT(getSelection(), ElementsAre(1, 2));
    desktop.holdModifiers(platform::ShiftModifier);
    // A strip 10 pixels wide from the height of the first start down to the lower edge of note 4.
    // Touching a note is enough, and with Shift the new note joins the two that were selected.
    const platform::PixelPoint last = placeOf(find(4), 0.5F, 1);
    drag({last.x, start.y}, 10, last.y - start.y);
    EXPECT_THAT(getSelection(), ElementsAre(1, 2, 4));
    desktop.holdModifiers(0);

    chooseTool(SXEditTimeTool);
    // Shift takes note 2 out and leaves 1 and 4, a selection with a gap.
    clickWith(platform::ShiftModifier, 2);
    ASSERT_THAT(getSelection(), ElementsAre(1, 4));
    desktop.holdModifiers(platform::ShiftModifier);
    // A rectangle of one pixel touches no note here. Notes 2 and 3 are selected because they lie
    // between 1 and 4 and the time tool closes the gap.
    drag(start, 1, 1);
    EXPECT_THAT(getSelection(), ElementsAre(1, 2, 3, 4)) << "time is edited without gaps";
}

// -- Pitch

TEST_F(SXNoteGestures, LetNotesBeHeardUntilTheUserIsAskedSomething) {
    // Logs the two calls in their order. The object is handed to nobody, so constructing it is
    // enough to make it the transport in use.
    struct Transport : SampleTransport {
        void startNotePreview() override { log += "preview; "; }
        void stopScrubbing() override { log += "end; "; }
    } transport;
    // Has to come before the setting is changed, so that the change goes to a file among the
    // recordings.
    ZKPreferences::setPreferencesFilePath(recordings.pathOf("Settings.xml"));
    SXSettings::playsEditedNotes.set(true);
    chooseTool(SXEditPitchTool);
    drag(placeOf(find(1)), 0, -30, [&] {
        EXPECT_EQ(transport.takeLog(), "preview; ");
        // Queued before the alert opens, since runAlertPanel() does not return until its button is
        // pressed. By the time this runs the preview must have ended, and takeLog() has emptied
        // the log, so "end; " stands alone.
        desktop.later([&] {
            EXPECT_EQ(transport.takeLog(), "end; ");
            pressButton(desktop, "OK");
        });
        application->runAlertPanel("Remove"_zk, "Shall the track go?"_zk); // a pad has called for it
    });
    // Letting go of the note after the alert must not end the preview a second time.
    EXPECT_EQ(transport.takeLog(), "");
}

TEST_F(SXNoteGestures, MovePitchesFromStepToStep) {
    chooseTool(SXEditPitchTool);
    const float pitch = getNote(1)->getPitch();
    // A step is 100 cents, rounded to whole pixels. The drags go 5 pixels beyond two steps to tell
    // snapping from free movement.
    const auto pixelsPerStep = static_cast<int>(std::lround(100 * view->getPixelsPerCent()));
    // During the drag the note carries the difference as a pitch correction. On release it becomes
    // part of the pitch and the correction returns to 0, while the 5 extra pixels are lost to the
    // snapping, which leaves 200 cents.
    drag(placeOf(find(1)), 0, -(2 * pixelsPerStep + 5), [&] { EXPECT_NE(getNote(1)->getPitchCorrection(), 0); });
    EXPECT_NEAR(getNote(1)->getPitch(), pitch + 200, 0.1);
    EXPECT_EQ(getNote(1)->getPitchCorrection(), 0);
    undo();
    EXPECT_EQ(getNote(1)->getPitch(), pitch);

    // Alt switches the snapping off, so the extra pixels count: at 0.1 pixels per cent a step is
    // 10 pixels, and a drag of 25 gives 250 cents instead of 200.
    desktop.holdModifiers(platform::AltModifier);
    drag(placeOf(find(1)), 0, -(2 * pixelsPerStep + 5));
    EXPECT_NEAR(getNote(1)->getPitch(), pitch + static_cast<float>(2 * pixelsPerStep + 5) / view->getPixelsPerCent(),
                0.1);
}

TEST_F(SXNoteGestures, CopyNotesToTheNextTrackWithShiftAndAlt) {
    chooseTool(SXEditPitchTool);
    clickWith(0, 1);
    clickWith(platform::ShiftModifier, 2);
    const std::string before = describePhrase();
    const float pitch = getNote(2)->getPitch();
    const auto threeSteps = static_cast<int>(std::lround(300 * view->getPixelsPerCent()));
    // With both modifiers the press keeps the two selected notes, where Shift alone would deselect
    // the one that is pressed.
    desktop.holdModifiers(platform::ShiftModifier | platform::AltModifier);
    drag(placeOf(find(2)), 0, threeSteps, [&] { keepPicture("gesture-copies"); });
    EXPECT_EQ(getNote(2)->getPitch(), pitch);
    ASSERT_EQ(phrase->getMelodiesWithNotes()->getCount(), 2);
    // The view has moved on to the melody that holds the copies. The fixture's melody still points
    // to the originals, so the copies have to be reached through the view.
    SXMelody* copies = view->getCurrentMelody();
    ASSERT_NE(copies, melody);
    ASSERT_EQ(copies->getMelodyNotes()->getCount(), 2);
    // Notes 1 and 2 were copied in this order, so the last copy belongs to note 2. The drag went
    // down, hence 300 cents less.
    EXPECT_NEAR(copies->getMelodyNotes()->getLastObject<SXMelodyNote>()->getPitch(), pitch - 300, 0.1);
    undo();
    EXPECT_EQ(describePhrase(), before);
    // One undo takes back the copies and leaves nothing else to undo, so copying and moving are a
    // single step.
    EXPECT_EQ(getUndoTitle(), "Undo");
}

// -- Values

TEST_F(SXNoteGestures, DoubleAndHalveTheAmplitude) {
    chooseTool(SXEditAmplitudeTool);
    const auto distance = static_cast<int>(std::lround(100 * view->getPixelsPerCent()));
    // Converts the rounded pixels back into cents, because the drag can only go whole pixels. At
    // 0.123 pixels per cent, 12.3 becomes 12 pixels, which is 97.6 cents and a factor of 1.976
    // instead of 2.
    const float cents = static_cast<float>(distance) / view->getPixelsPerCent();
    drag(placeOf(find(1), 0.4F), 0, -distance);
    // The three drags build on each other without an undo: up from 1 to about 2, down to 1 again,
    // and down once more to about 0.5. Going up multiplies by 1 + cents / 100 and going down
    // divides by it, so the way back ends where it began.
    EXPECT_NEAR(getNote(1)->getAmplitude(), 1 + cents / 100, 0.001);
    drag(placeOf(find(1), 0.4F), 0, distance);
    EXPECT_NEAR(getNote(1)->getAmplitude(), 1, 0.001);
    drag(placeOf(find(1), 0.4F), 0, distance);
    EXPECT_NEAR(getNote(1)->getAmplitude(), 1 / (1 + cents / 100), 0.001);
}

TEST_F(SXNoteGestures, TellWhyFormantsStay) {
    // Gives the melody a play algorithm that cannot change formants. The assertion below makes
    // sure of it, as no alert would be due otherwise.
    const ZKRef<SXPlayAlgorithmParams> plain = ZKNew<SXPlayAlgorithmParams>();
    plain->_playbackMode = 1;
    melody->applyPlayAlgorithmParams(plain, nullptr);
    ASSERT_FALSE(getNote(1)->supportsFormantChanges());
    chooseTool(SXEditFormantTool);
    const std::string reason = "The selected Play Algorithm doesn't support Formant Changes!";
    EXPECT_EQ(answerAlertOf([&] { drag(placeOf(find(1), 0.4F), 0, -30); }), reason);
    // The same refusal has to come when the value is typed instead of dragged, and the formant is
    // still 1 after both attempts.
    EXPECT_EQ(answerAlertOf([&] { type("SXTakeFormantOffsetAction", 2); }), reason);
    EXPECT_EQ(getNote(1)->getFormant(), 1);
}

// -- Time

TEST_F(SXNoteGestures, MoveNotesFromStepToStep) {
    chooseTool(SXEditTimeTool);
    clickWith(0, 5);
    const double start = getNote(5)->getTimeAnchorPlayTime();
    const int32_t quanta = view->getMouseSnapQuanta(0);
    // Measures one snapping step from time zero, which holds for the other places too as long as
    // the tempo does not change.
    const double step = phrase->getTimeTrack()->getTimeForQuanta(quanta);
    // Cut down to whole pixels, so that half of it never goes beyond half a step: 22.5 pixels
    // become 22, and the drag of 11 stays below 11.25. The note must then keep its exact time and
    // no undo step may appear.
    const auto pixelsPerStep = static_cast<int>(step * view->getPixelsPerSecond());
    drag(placeOf(find(5), 0.3F), pixelsPerStep / 2, 0);
    EXPECT_EQ(getNote(5)->getTimeAnchorPlayTime(), start);
    EXPECT_EQ(getUndoTitle(), "Undo");
    // The 5 pixels beyond two steps are dropped by the snapping. With Alt further below, 20 pixels
    // are worth exactly their time.
    drag(placeOf(find(5), 0.3F), 2 * pixelsPerStep + 5, 0);
    EXPECT_NEAR(getNote(5)->getTimeAnchorPlayTime(), start + 2 * step, 0.001);
    undo();
    desktop.holdModifiers(platform::AltModifier);
    drag(placeOf(find(5), 0.3F), 20, 0);
    EXPECT_NEAR(getNote(5)->getTimeAnchorPlayTime(), start + 20 / view->getPixelsPerSecond(), 0.001);
}

TEST_F(SXNoteGestures, KeepNotesBelowThePointerWhereTheTempoChanges) {
    SXTimeTrack* timeTrack = phrase->getTimeTrack();
    // Puts a second bar position at 4 seconds and slows the music down from there. The next line
    // relies on it being the last one. At a tempo of 40 a beat lasts 1.5 seconds, so the snapping
    // steps are longer behind it.
    timeTrack->toggleBarPositionAtTime(false, 4);
    timeTrack->setTempoOfBarPosition(timeTrack->getLastBarPosition(), 40, true);
    // Zooms out and goes back to the beginning, to give a drag of 4 seconds in either direction
    // more room in the window.
    view->zoomBy(0.5F, 1, SXZoroView::ZoomsHorizontally);
    view->scrollToTime(SXZoroView::AtLeft, 0);
    chooseTool(SXEditTimeTool);
    const int32_t quanta = view->getMouseSnapQuanta(0);
    // The way back starts from where the first drag has left the note, so the tempo change is
    // crossed in both directions.
    for (const double way : {4.0, -4.0}) {
        const double start = getNote(5)->getTimeAnchorPlayTime();
        const int32_t place = getNote(5)->getCurrentScorePositionQuanta();
        drag(placeOf(find(5), 0.3F), static_cast<int>(way * view->getPixelsPerSecond()), 0);
        const int32_t newPlace = getNote(5)->getCurrentScorePositionQuanta();
        EXPECT_NE(newPlace, place);
        // The length of a step depends on the tempo at the new place, so it is measured there. The
        // note may be off the pointer by one such step, as it snaps.
        const double step = timeTrack->getTimeForQuanta(newPlace + quanta) - timeTrack->getTimeForQuanta(newPlace);
        EXPECT_NEAR(getNote(5)->getTimeAnchorPlayTime(), start + way, step + 0.01);
    }
}

TEST_F(SXNoteGestures, BringBackWhatThePointerBringsBack) {
    struct Case {
        SXNoteTool tool;
        ZTRepresentationType type;
        int32_t index;
        uint8_t modifiers;
        int dx;
    };
    // Rounded up, so that the pointer surely reaches the next step: 22.5 pixels become 23, where
    // 22 might leave the note where it is and show nothing.
    const auto pixelsPerStep = static_cast<int>(
        std::ceil(phrase->getTimeTrack()->getTimeForQuanta(view->getMouseSnapQuanta(0)) * view->getPixelsPerSecond()));
    constexpr uint8_t freely = platform::AltModifier;
    for (const Case& way : {
             Case{SXEditTimeTool, SXEditorNoteRepType, 5, 0, pixelsPerStep},
             Case{SXEditTimeTool, SXEditorNoteRepType, 2, 0, 250},
             Case{SXEditTimeTool, SXEditorNoteRepType, 2, freely, 250},
             Case{SXEditTimeTool, SXEditorNoteRepType, 2, freely, -250},
             Case{SXEditTimeStretchTool, SXEditorNoteRepType, 2, freely, 250},
             Case{SXSegmentSeparationTool, SXEditorSegmStartSepaRepType, 0, 0, 250},
             Case{SXSegmentSeparationTool, SXEditorSegmEndSepaRepType, 5, 0, -250},
         }) {
        SCOPED_TRACE("tool " + std::to_string(way.tool) + " by " + std::to_string(way.dx));
        chooseTool(way.tool);
        clickWith(0, way.index);
        SXMelodyNote* note = getNote(way.index);
        const double start = note->getStartTime();
        const double anchor = note->getTimeAnchorPlayTime();
        const double end = note->getEndTime();
        ZTDisplayRep* grabbed = find(way.index, way.type);
        ASSERT_TRUE(grabbed);
        const platform::PixelPoint place = placeOf(grabbed, 0.3F);
        constexpr int steps = 20;
        // Goes out in 20 moves and back in 20. The part rises to 20 and falls to 0: moves 15 and
        // 25 both stand at 15 twentieths, and the last one is at the place of the press again. For
        // a way of 250 pixels the first move goes 12.
        for (int step = 1; step <= 2 * steps; ++step) {
            const int part = std::min(step, 2 * steps - step);
            // Copies the values, since the steps run during the press below, when the loop's own
            // variables no longer exist.
            desktop.later([=, this] { desktop.movePointer({place.x + way.dx * part / steps, place.y}); });
        }
        desktop.later([=, this] { desktop.release(place); });
        desktop.holdModifiers(way.modifiers);
        desktop.press(place);
        desktop.holdModifiers(0);
        // Passing other notes on the way must leave no trace: start, anchor and end have to be
        // within 2 milliseconds of where they were before the press.
        EXPECT_NEAR(note->getStartTime(), start, 0.002);
        EXPECT_NEAR(note->getTimeAnchorPlayTime(), anchor, 0.002);
        EXPECT_NEAR(note->getEndTime(), end, 0.002);
        undo();
    }
}

TEST_F(SXNoteGestures, AreNoStepWhereAClickOnANoteSlipsSideways) {
    chooseTool(SXEditPitchTool);
    // The pitch tool has nothing to do with a sideways slip of two pixels, whether pitches snap or
    // not. canUndo() looks at the whole history, so the second round also counts on the first
    // having left nothing there.
    for (const int32_t snapMode : {SXPitchModeFree, SXPitchModeScale}) {
        view->setPitchSnapMode(snapMode);
        drag(placeOf(find(2)), 2, 0);
        EXPECT_FALSE(phrase->getUndoManager()->canUndo()) << snapMode;
    }
}

TEST_F(SXNoteGestures, SnapToTheNotesOfAScaleThatHasNotTwelve) {
    constexpr int32_t noteCount = 7;
    // Goes on with the scale that setNotesPerOctave() returns and makes its seven steps usable, so
    // that the snapping can choose between them.
    ZTToneScale* toneScale = phrase->getToneScale()->setNotesPerOctave(noteCount);
    for (int32_t step = 0; step < noteCount; ++step)
        toneScale->_setKeyUsedNotesAtIndex(true, step);
    chooseTool(SXEditPitchTool);
    view->setPitchSnapMode(SXPitchModeScale);
    const float pitch = getNote(2)->getPitch();
    drag(placeOf(find(2)), 0, -30);
    EXPECT_GT(getNote(2)->getPitch(), pitch + 100);
    // A step is 1200 / 7, about 171.43 cents. The remainder is the signed distance to the nearest
    // multiple, so a pitch slightly below one, such as 6342.8 near 37 steps, also gives almost 0
    // and not almost a whole step.
    EXPECT_NEAR(std::remainder(getNote(2)->getPitch(), 1200.0F / noteCount), 0, 0.1);
}

TEST_F(SXNoteGestures, KeepWhatCanBeRedoneWherePitchesStayOrComeBack) {
    chooseTool(SXEditPitchTool);
    doubleClick(placeOf(find(2))); // in tune
    // Makes a step and undoes it, so that there is something to redo while the drags below are
    // tried. Marking the phrase as saved afterwards lets isEdited() reveal a drag that leaves a
    // change behind.
    drag(placeOf(find(2)), 0, -60);
    const std::string after = describePhrase();
    undo();
    ZKUndoManager* undoManager = phrase->getUndoManager();
    undoManager->markAsSaved();
    const std::string before = describePhrase();
    const platform::PixelPoint place = placeOf(find(2));
    for (const int32_t snapMode : {SXPitchModeFree, SXPitchModeScale, SXPitchModeRelativeScale})
        for (const int height : {1, 100}) {
            SCOPED_TRACE(std::to_string(snapMode) + " by " + std::to_string(height));
            view->setPitchSnapMode(snapMode);
            // One pixel is too little to reach another pitch when pitches snap, so the phrase
            // stays the same even during the drag. In free mode one pixel already changes it, and
            // so do 100 pixels in the three modes.
            const bool slips = height == 1 && snapMode != SXPitchModeFree;
            desktop.later([&] { desktop.movePointer({place.x, place.y - height}); });
            desktop.later([&] { EXPECT_EQ(describePhrase() == before, slips); });
            // A slip is released one pixel away, where it has changed nothing. The other drags
            // have to return to the place of the press first, since they would be real edits
            // otherwise.
            const platform::PixelPoint end{place.x, slips ? place.y - height : place.y};
            desktop.later([&] { desktop.movePointer(end); });
            desktop.later([&] { desktop.release(end); });
            desktop.press(place);
            draw();
            EXPECT_EQ(describePhrase(), before);
            EXPECT_FALSE(undoManager->isEdited());
        }
    // A new undo step would have dropped what can be redone. That the redo still leads to the old
    // result shows that none of the six drags has registered one.
    undoManager->redo();
    EXPECT_EQ(describePhrase(), after);
}

TEST_F(SXNoteGestures, TurnTheArmsOfTimeHandles) {
    chooseTool(SXEditTimeHandleTool);
    const auto getAngle = [this](int32_t index) {
        return getNote(index)->getTimeHandle()->getManualEditedSpeedAngle();
    };
    const std::string before = describePhrase();
    auto* handle = ZKCast<SXEditorNoteTimeHandleRep>(find(2, SXEditorNoteTimeHandleRepType));
    ASSERT_TRUE(handle);
    // The result is dropped: the bounds are asked for before the end of an arm is read. The back
    // handle below is treated alike.
    handle->getBounds();
    const double angle = getAngle(2);
    drag(placeAt(handle->getOutgoingArmEnd()), 0, -8, [&] { keepPicture("gesture-handle"); });
    EXPECT_GT(getAngle(2), angle + 0.1) << "upwards is faster";
    EXPECT_EQ(getUndoTitle(), "Undo Changing Note Attack");
    undo();
    EXPECT_EQ(describePhrase(), before);
    // The two arms turn around the same point, so the same 8 pixels upwards lower the angle here
    // and raise it at the outgoing arm.
    drag(placeAt(handle->getIncomingArmEnd()), 0, -8);
    EXPECT_LT(getAngle(2), angle - 0.1) << "this arm lies on the other side";
    undo();

    auto* back = ZKCast<SXEditorNoteBackHandleRep>(find(5, SXEditorNoteBackHandleRepType));
    ASSERT_TRUE(back);
    back->getBounds();
    const double slope = getNote(5)->getTimeHandle()->getEndSlope();
    drag(placeAt(back->getBackArmEnd()), 0, -8);
    EXPECT_LT(getNote(5)->getTimeHandle()->getEndSlope(), slope);
    EXPECT_EQ(getUndoTitle(), "Undo Changing Note Decay");
}

// -- Separations

TEST_F(SXNoteGestures, MoveTheLineBetweenNotes) {
    chooseTool(SXNoteSeparationTool);
    const double start = getNote(2)->getStartTime();
    ZTDisplayRep* separator = find(2, SXEditorNoteSeparatorRepType);
    drag(placeOf(separator), 20, 0, [&] {
        // Unlike a pitch, the start does not follow during the drag. Just the line moves, and the
        // note is changed on release.
        EXPECT_EQ(getNote(2)->getStartTime(), start);
        keepPicture("gesture-separation");
    });
    EXPECT_NEAR(getNote(2)->getStartTime(), start + 20 / view->getPixelsPerSecond(), 0.01);
    EXPECT_EQ(getUndoTitle(), "Undo Moving Note Separation");
    undo();
    // 400 pixels would carry the line past the end of the note. Such a drag is given up as a whole
    // instead of stopping at the last possible place, so no undo step remains.
    drag(placeOf(separator), 400, 0);
    EXPECT_EQ(getNote(2)->getStartTime(), start) << "the note would have no length";
    EXPECT_EQ(getUndoTitle(), "Undo");
}

TEST_F(SXNoteGestures, SeparateAndCombineWithDoubleClicks) {
    const std::string before = describePhrase();
    chooseTool(SXNoteSeparationTool);
    // Splits note 2 into notes 2 and 3. The line at index 3 then lies between the halves, and a
    // double click on it joins them again.
    doubleClick(placeOf(find(2)));
    EXPECT_EQ(getUndoTitle(), "Undo Splitting Note");
    EXPECT_EQ(getNoteCount(), 7);
    doubleClick(placeOf(find(3, SXEditorNoteSeparatorRepType)));
    EXPECT_EQ(getUndoTitle(), "Undo Combining Notes");
    EXPECT_EQ(getNoteCount(), 6);
    clickWith(0, 2);
    clickWith(platform::ShiftModifier, 3);
    // With 2 and 3 both selected, the second click on a note combines them instead of splitting
    // the one below the pointer, so the count falls from 6 to 5.
    click(placeOf(find(3)), 2);
    EXPECT_EQ(getNoteCount(), 5);
    // One undo for the split and one for each of the two combinations.
    for (int step = 0; step < 3; ++step)
        undo();
    EXPECT_EQ(describePhrase(), before);

    chooseTool(SXSegmentSeparationTool);
    doubleClick(placeOf(find(2, SXEditorNoteSeparatorRepType)));
    EXPECT_EQ(getUndoTitle(), "Undo Splitting Segment");
    EXPECT_EQ(melody->getAllWaveSegments()->getCount(), 2);
    // Adds a segment from another sound, whose first note gets index 6 behind the six that exist.
    // Its separation cannot be combined with what comes before, so the alert appears and the three
    // segments stay.
    melody->insertSoundFileAtTime(recordings.write("Other.wav", {55, 57}), 0, false, 0, 3, 1, 0);
    // The insertion was called directly and not made by a gesture, so its undo frame is closed by
    // hand before the next gesture begins.
    phrase->getUndoManager()->closeCurrentFrame();
    draw();
    EXPECT_EQ(answerAlertOf([&] { doubleClick(placeOf(find(6, SXEditorSegmStartSepaRepType))); }),
              "Segments don't fit for combining!");
    EXPECT_EQ(melody->getAllWaveSegments()->getCount(), 3);
}

TEST_F(SXNoteGestures, ChangeTheSeparationThatIsHitWhateverIsSelected) {
    melody->insertSoundFileAtTime(recordings.write("Other.wav", {55, 57}), 0, false, 0, 3, 1, 0);
    phrase->getUndoManager()->closeCurrentFrame();
    draw();
    select({0, 6});
    chooseTool(SXSegmentSeparationTool);
    // Compares the starts within the source sounds, because that is where a moved segment
    // separation takes effect. Note 0 is selected as well but must keep its start.
    const double starts[] = {getNote(0)->getStartInSourceWave(), getNote(6)->getStartInSourceWave()};
    drag(placeOf(find(6, SXEditorSegmStartSepaRepType)), 20, 0);
    EXPECT_EQ(getNote(0)->getStartInSourceWave(), starts[0]);
    EXPECT_GT(getNote(6)->getStartInSourceWave(), starts[1]);

    select({1, 3});
    chooseTool(SXNoteSeparationTool);
    // Holding a reference keeps the note alive, so the comparison below cannot be fooled by a new
    // note at the same address. The line at index 3 joins notes 2 and 3, although 1 and 3 are
    // selected.
    const ZKRef<SXMelodyNote> other = getNote(1);
    doubleClick(placeOf(find(3, SXEditorNoteSeparatorRepType)));
    EXPECT_EQ(getUndoTitle(), "Undo Combining Notes");
    EXPECT_EQ(getNote(1), other);
}

// "Delete" removes it.
TEST_F(SXNoteGestures, ShowTheNoteThatIsSelectedByItsLine) {
    for (const SXNoteTool tool : {SXSelectTool, SXNoteSeparationTool}) {
        chooseTool(tool);
        for (const auto& [index, line] :
             {std::pair(3, SXEditorNoteSeparatorRepType), {0, SXEditorSegmStartSepaRepType}}) {
            click(placeOf(find(index, line)));
            EXPECT_THAT(getSelection(), ElementsAre(index));
            // Looks at the drawn representation as well, since the view's list of selected notes
            // alone does not tell whether the note is shown as selected.
            EXPECT_TRUE(find(index)->isSelected()) << tool;
            keepPicture("line-" + std::to_string(tool));
        }
    }
}

TEST_F(SXNoteGestures, ResetAndToggleWithDoubleClicks) {
    struct Case {
        SXNoteTool tool;
        const char* title;
        // A plain function pointer is enough as the lambdas capture nothing. Rates, formants and
        // yes-or-no values all become a double, so that one loop can compare them.
        double (*getValue)(SXMelodyNote* note);
        // What both notes have after the first and after the second double click. Toggles give two
        // different values, such as 0 and 1, while resetting a formant gives 1 both times.
        double first, second;
    };
    getNote(2)->_setFormant(2);
    getNote(3)->_setFormant(2); // no transition lies between them
    phrase->getUndoManager()->removeAllActions();
    for (const Case& click : {
             Case{SXPitchAlignTool, "Undo Changing Pitch Modulation",
                  [](SXMelodyNote* note) { return double(note->getNoteCurveAlignRate()); }, 0, 1},
             Case{SXPitchWideAlignTool, "Undo Changing Pitch Drift",
                  [](SXMelodyNote* note) { return double(note->getNoteCurveWideAlignRate()); }, 1, 0},
             Case{SXEditFormantTool, "Undo Resetting Notes Formants",
                  [](SXMelodyNote* note) { return double(note->getFormant()); }, 1, 1},
             Case{SXEditAmplitudeTool, "Undo Muting Note", [](SXMelodyNote* note) { return double(note->isMuted()); },
                  1, 0},
             Case{SXEditPitchTransitionTool, "Undo Changing Transition Mode",
                  [](SXMelodyNote* note) { return double(note->wantsPitchTransition()); }, 1, 0},
         }) {
        SCOPED_TRACE("tool " + std::to_string(click.tool));
        chooseTool(click.tool);
        // The double click hits note 2, but note 1 is selected too and has to change with it.
        select({1, 2});
        doubleClick(placeOf(find(2), 0.4F));
        EXPECT_EQ(getUndoTitle(), click.title);
        EXPECT_EQ(click.getValue(getNote(1)), click.first);
        EXPECT_EQ(click.getValue(getNote(2)), click.first);
        doubleClick(placeOf(find(2), 0.4F));
        EXPECT_EQ(click.getValue(getNote(1)), click.second);
        EXPECT_EQ(click.getValue(getNote(2)), click.second);
    }
    getNote(2)->_setPitchOffset(30);
    chooseTool(SXEditPitchTool);
    doubleClick(placeOf(find(2), 0.4F));
    EXPECT_EQ(getUndoTitle(), "Undo Changing Note Pitch");
    // The offset of 30 cents is gone and the note is back at 62 semitones of 100 cents each.
    EXPECT_NEAR(getNote(2)->getPitch(), 6200, 0.01);
}

// -- The tempo map

TEST_F(SXNoteGestures, DragBeats) {
    chooseTool(SXDefineScoreTimeTool);
    const std::string before = describePhrase();
    const double noteTime = getNote(3)->getStartTime();
    const ZKRect visible = view->getVisibleRect();
    // Pressing 2 pixels beside the beat still grabs it, while 6 pixels, as tried at the end, are
    // too far.
    drag(placeAt({view->getXForTime(1) + 2, visible.y + 20}), 20, 0);
    EXPECT_EQ(getUndoTitle(), "Undo Changing Tempo");
    // Moving the beat to the right makes the time before it longer and thus slower. With two beats
    // in the first second, a beat that goes from 1 to 1.1 seconds turns a tempo of 120 into about
    // 109. The notes keep their times with this tool.
    EXPECT_LT(phrase->getTimeTrack()->getTempoAtTime(0.5), 119);
    EXPECT_EQ(getNote(3)->getStartTime(), noteTime);
    undo();
    EXPECT_EQ(describePhrase(), before);

    // The host has to allow it before notes can be adapted to a moved beat.
    host.adaptsNotes = true;
    chooseTool(SXEditScoreTimeTool);
    drag(placeAt({view->getXForTime(1) + 2, visible.y + 20}), 20, 0);
    EXPECT_GT(getNote(3)->getStartTime(), noteTime + 0.01) << "the notes follow";
    undo();
    EXPECT_EQ(describePhrase(), before);
    drag(placeAt({view->getXForTime(0) + 2, visible.y + 20}), 20, 0);
    EXPECT_EQ(getUndoTitle(), "Undo") << "the first beat of a bar position stays";
    drag(placeAt({view->getXForTime(1) + 6, visible.y + 20}), 20, 0);
    EXPECT_EQ(getUndoTitle(), "Undo") << "there is no beat";
}

TEST_F(SXNoteGestures, AreNoStepWhereNotesCannotFollowTheBeat) {
    struct RecordingTransport : SampleTransport {
        bool isRecordingSound() override { return true; }
    };
    chooseTool(SXEditScoreTimeTool);
    host.adaptsNotes = true;
    const std::string before = describePhrase();
    const auto dragBeat = [this](const std::function<void()>& look) {
        const double time = phrase->getTimeTrack()->getNearestBeatTime(1);
        drag(placeAt({view->getXForTime(time) + 2, view->getVisibleRect().y + 20}), 20, 0, look);
    };
    // Drags once without a recording to learn the result, then undoes it. This leaves a step that
    // can be redone and a phrase marked as saved, against which the refused drag is measured.
    dragBeat({});
    const std::string after = describePhrase();
    undo();
    phrase->getUndoManager()->markAsSaved();
    {
        // Recording lasts as long as this block. The phrase does change during the drag, so the
        // refusal comes at its end and has to put everything back without touching the history.
        const RecordingTransport transport;
        dragBeat([&] { EXPECT_NE(describePhrase(), before); });
    }
    EXPECT_EQ(describePhrase(), before);
    EXPECT_FALSE(phrase->getUndoManager()->isEdited());
    phrase->getUndoManager()->redo();
    EXPECT_EQ(describePhrase(), after);
}

TEST_F(SXNoteGestures, MakeAndRemoveTempoChangesWithDoubleClicks) {
    chooseTool(SXDefineScoreTimeTool);
    const platform::PixelPoint bar = placeAt({view->getXForTime(2) + 3, view->getVisibleRect().y + 20});
    doubleClick(bar);
    EXPECT_EQ(phrase->getTimeTrack()->getBarPositions()->getCount(), 2);
    EXPECT_EQ(getUndoTitle(), "Undo Setting Tempo Change");
    doubleClick(bar);
    // The second double click at the same place removes the bar position again. The two undos then
    // bring it back and take it away, which ends at one bar position as well.
    EXPECT_EQ(phrase->getTimeTrack()->getBarPositions()->getCount(), 1);
    undo();
    undo();
    EXPECT_EQ(phrase->getTimeTrack()->getBarPositions()->getCount(), 1);
}

// -- Scrolling and zooming

TEST_F(SXNoteGestures, ScrollAndZoomWithTheCommandKey) {
    chooseTool(SXEditPitchTool);
    const std::string before = describePhrase();
    const ZKPoint position = clipView->getScrollPosition();
    desktop.holdModifiers(platform::ControlModifier);
    drag(placeOf(find(1)), -40, 20,
         [&] { EXPECT_EQ(window->getRootView()->getCurrentCursor(), SXZoroView::getCursorForTool(SXScrollTool)); });
    // The content follows the pointer, so the scroll position moves the opposite way: 40 pixels to
    // the left add 40 to x, and 20 down take 20 from y.
    EXPECT_EQ(clipView->getScrollPosition(), (ZKPoint{position.x + 40, position.y - 20}));

    desktop.holdModifiers(platform::ControlModifier | platform::AltModifier);
    const platform::PixelPoint place = placeOf(find(1));
    const float pixelsPerSecond = view->getPixelsPerSecond();
    drag(place, 40, 40);
    // Each pixel to the right multiplies the zoom by 1.005, so 40 of them give a factor of about
    // 1.22.
    EXPECT_NEAR(view->getPixelsPerSecond(), pixelsPerSecond * std::pow(1.005F, 40), 0.1);
    const platform::PixelPoint newPlace = placeOf(find(1));
    EXPECT_NEAR(newPlace.x, place.x + 40, 4) << "the note stays at the pointer";
    EXPECT_NEAR(newPlace.y, place.y + 40, 4);
    EXPECT_EQ(describePhrase(), before);

    desktop.holdModifiers(0);
    const float pitch = getNote(1)->getPitch();
    const platform::PixelPoint note = placeOf(find(1));
    const auto step = static_cast<int>(std::lround(100 * view->getPixelsPerCent()));
    // Up by one step, back down while Control scrolls the view, then up again without it. The
    // middle part moves the view and not the note, so both ways up add together to 200 cents,
    // although the pointer ends just one step above its start.
    desktop.later([&] { desktop.movePointer({note.x, note.y - step}); });
    desktop.later([&] { desktop.holdModifiers(platform::ControlModifier); });
    desktop.later([&] { desktop.movePointer({note.x, note.y}); });
    desktop.later([&] { desktop.holdModifiers(0); });
    desktop.later([&] { desktop.movePointer({note.x, note.y - step}); });
    desktop.later([&] { desktop.release({note.x, note.y - step}); });
    desktop.press(note);
    EXPECT_NEAR(getNote(1)->getPitch(), pitch + 200, 0.1) << "a drag goes on after it has scrolled";
    undo();
    EXPECT_EQ(describePhrase(), before);
}

// -- What comes between

TEST_F(SXNoteGestures, AreOneStepWhateverKeysArePressedMeanwhile) {
    chooseTool(SXEditPitchTool);
    const std::string before = describePhrase();
    const platform::PixelPoint note = placeOf(find(1));
    // Two moves of 60 pixels with Shift and Escape pressed in between. Neither key may end the
    // drag or cut it into two steps, so one undo has to bring everything back.
    desktop.later([&] { desktop.movePointer({note.x, note.y - 60}); });
    desktop.later([&] { desktop.pressKey(platform::Key::Shift); });
    desktop.later([&] { desktop.pressKey(platform::Key::Escape, u"\x1B"); });
    desktop.later([&] { desktop.movePointer({note.x, note.y - 120}); });
    desktop.later([&] { desktop.release({note.x, note.y - 120}); });
    desktop.press(note);
    draw();
    EXPECT_NE(describePhrase(), before);
    undo();
    EXPECT_EQ(describePhrase(), before);
}

TEST_F(SXNoteGestures, EndWithTheirWindow) {
    chooseTool(SXEditPitchTool);
    const std::string before = describePhrase();
    const platform::PixelPoint note = placeOf(find(1));
    desktop.later([&] { desktop.movePointer({note.x, note.y - 60}); });
    // No release is queued: closing the window alone has to end the drag, or the press would not
    // return.
    desktop.later([&] {
        window->close();
        view->arrangement = nullptr; // which a view knows from its window
    });
    desktop.press(note);
    // The drag ends as if the button had been released: the change is committed, the correction
    // has become part of the pitch, and undo registration is on again, so the edit can be undone
    // without the window.
    EXPECT_FALSE(phrase->getUndoManager()->hasUncommittedChanges());
    EXPECT_NE(describePhrase(), before);
    EXPECT_EQ(getNote(1)->getPitchCorrection(), 0);
    EXPECT_FALSE(phrase->getUndoManager()->isUndoRegistrationDisabled());
    phrase->getUndoManager()->undo();
    EXPECT_EQ(describePhrase(), before);
}
