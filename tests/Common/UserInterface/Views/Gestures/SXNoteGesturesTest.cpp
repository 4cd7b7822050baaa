#include "tests/Common/UserInterface/Views/Gestures/SampleGestures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXNoteGestures : GestureFixture, Test {};

} // namespace

TEST_F(SXNoteGestures, AreOneStepOfUndoEach) {
    struct Case {
        SXNoteTool tool;
        ZKPoint place; ///< in the note
        int dx, dy;
        const char* title;
    };
    constexpr ZKPoint middle{0.4F, 0.5F};
    getNote(3)->_setFormant(1.5F); // only notes that differ have a transition between them
    getNote(3)->_setAmplitude(0.5F);
    phrase->getUndoManager()->removeAllActions();
    for (const Case& gesture : {
             Case{SXEditPitchTool, middle, 0, -30, "Undo Changing Note Pitch"},
             Case{SXCorrectDetectedPitchTool, middle, 0, -30, "Undo Redetecting Note Pitch"},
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
        ZTDisplayRep* pressed = find(2, view->getSelectableRepresentationTypes().back());
        ASSERT_TRUE(pressed);
        drag(placeOf(pressed, gesture.place.x, gesture.place.y), gesture.dx, gesture.dy,
             [&] { keepPicture("gesture-" + std::to_string(gesture.tool) + (gesture.dx ? "-side" : "")); });
        EXPECT_EQ(getUndoTitle(), gesture.title);
        const std::string after = describePhrase();
        EXPECT_EQ(after == before, gesture.tool == SXCorrectDetectedPitchTool) << "the recording has one pitch there";
        undo();
        EXPECT_EQ(describePhrase(), before);
        EXPECT_EQ(getUndoTitle(), titleBefore);
        phrase->getUndoManager()->redo();
        EXPECT_EQ(describePhrase(), after);
        undo();
    }
}
