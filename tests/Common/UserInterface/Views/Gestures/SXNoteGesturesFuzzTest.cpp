/*
 * Lets a random person work on an editor with tools, modifiers, double clicks, undo and changing
 * modes, and checks after every step that no exception was noted and that the drawn parts can be
 * found. When the steps of a seed are done, it undoes everything and compares the description of
 * the phrase with the one taken at the start. The seed drives the person's choices, and a fresh
 * editor is made per seed, so one failing seed can be run alone.
 */
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "tests/Common/UserInterface/Views/Gestures/SampleGestures.h"
#include "tests/ZKUserInterface/RandomPerson.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

// Filled by the exception handler, which is a plain function without access to the test. It is not
// emptied between steps, so the first exception ends the test at the next check.
std::string lastException;

void noteException(ZKException* exception) {
    lastException = exception->getName()->getUTF8String() + ": " +
                    (exception->getReason() ? exception->getReason()->getUTF8String() : "");
}

constexpr SXNoteTool tools[] = {SXSelectTool,
                                SXNoteSeparationTool,
                                SXSegmentSeparationTool,
                                SXEditPitchTool,
                                SXPitchAlignTool,
                                SXPitchWideAlignTool,
                                SXCorrectDetectedPitchTool,
                                SXEditTimeTool,
                                SXEditTimeStretchTool,
                                SXEditQuantizeTool,
                                SXEditTimeHandleTool,
                                SXEditFormantTool,
                                SXEditAmplitudeTool,
                                SXEditPitchAssignmentTool,
                                SXCorrectPitchCenterTool,
                                SXEditPitchTransitionTool,
                                SXEditAmpTransitionTool,
                                SXEditScoreTimeTool,
                                SXEditFormantTransitionTool,
                                SXDefineScoreTimeTool,
                                SXAssignScoreNoteTool,
                                SXMoveNoteAnchorTool};

bool havePointersImages() {
    return std::ranges::all_of(tools, [](SXNoteTool tool) { return SXZoroView::getCursorForTool(tool)->getImage(); });
}

/// Tries every tool on every note, and lets go of the pointer when he likes.
class RandomEditor : public RandomPerson {
public:
    RandomEditor(GestureFixture& editor, uint32_t seed) : RandomPerson(editor.desktop, seed), _editor(editor) {}

    void doSomething() {
        // The mode changes in about one step of four, so several gestures in a row usually share a
        // tool.
        if (pick(4) == 0)
            changeMode();
        doAndFinish([this] {
            useEditor();
            _editor.draw();
        });
    }

private:
    void useEditor() {
        // Four of the eight entries are 0, so half of the plain presses come without a modifier.
        constexpr uint8_t modifiers[] = {0,
                                         0,
                                         0,
                                         0,
                                         platform::ShiftModifier,
                                         platform::ControlModifier,
                                         platform::AltModifier,
                                         platform::ShiftModifier | platform::AltModifier};
        const platform::PixelPoint place = pickPoint();
        // Of eight cases one undoes, one does anything at all, one double clicks, and the other
        // five press with a modifier or none. The pointer is still down after a press, so that a
        // drag can follow before doAndFinish is over.
        switch (pick(8)) {
        case 0: return _editor.undo();
        case 1: return doAnything();
        case 2:
            _editor.desktop.press(place);
            _editor.desktop.release(place);
            // The second press says that it is click 2 and is not released here, so a double click
            // can turn into a drag as well.
            return _editor.desktop.press(place, platform::PointerButton::Left, 2);
        default:
            _editor.desktop.holdModifiers(modifiers[pick(std::size(modifiers))]);
            return _editor.desktop.press(place);
        }
    }
    /// Mostly a little way, as a hand does it.
    void doSomethingMeanwhile() override {
        if (pick(6) == 0)
            return RandomPerson::doSomethingMeanwhile();
        const platform::PixelPoint place = _editor.desktop.pointerPosition();
        // pick(81) - 40 runs from -40 to 40, so the pointer can move either way or stay on either
        // axis.
        _editor.desktop.movePointer({place.x + pick(81) - 40, place.y + pick(81) - 40});
    }
    void changeMode() {
        SXEditorView* view = _editor.view;
        view->setTool(tools[pick(std::size(tools))], nullptr);
        constexpr int32_t snapModes[] = {SXPitchModeFree, SXPitchModeScale, SXPitchModeRelativeNotes,
                                         SXPitchModeRelativeScale};
        view->setPitchSnapMode(snapModes[pick(std::size(snapModes))]);
        view->setBeatSnapActive(toss());
        // The time track is edited in only one change of eight, which leaves most of the time to
        // the notes.
        view->setEditsTimeTrack(pick(8) == 0);
        _editor.host.adaptsNotes = toss();
        SXZoroView::setWantsNoteGroupSelection(pick(4) == 0);
    }

    platform::PixelPoint pickPoint() override {
        // With a second window open, such as an alert, aiming at notes could miss it for good, so
        // the place is left to the base class. One pick in five does the same, to reach places
        // outside the notes.
        if (ZKWindow::getOpenWindows()->getCount() > 1 || pick(5) == 0)
            return RandomPerson::pickPoint();
        const ZTDisplayRep* melody = _editor.view->getCurrentRepresentation();
        if (!melody || melody->getSubRepresentations().empty())
            return RandomPerson::pickPoint();
        const auto& parts = melody->getSubRepresentations();
        // pick(11) / 10 gives 0, 0.1 and so on up to 1, so both edges of a part are hit as well as
        // its inside, where handles and borders may behave differently.
        return _editor.placeOf(parts[static_cast<size_t>(pick(parts.size()))], static_cast<float>(pick(11)) / 10,
                               static_cast<float>(pick(11)) / 10);
    }

    /// Alerts want an answer.
    void leave() override {
        RandomPerson::leave();
        const ZKRef<ZKWindow> front = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
        // Answers only a window other than the editor's own, because Enter there would be one more
        // input that nobody chose.
        if (front && front != _editor.window) {
            front->makeKeyAndOrderFront();
            _editor.desktop.pressKey(platform::Key::Enter, u"\r");
        }
    }

    GestureFixture& _editor;
};

/// What is out of sight waits while somebody drags: the view must know for sure what that is.
bool isFoundWhereItIsDrawn(SXEditorView* view) {
    const ZTDisplayRep* melody = view->getCurrentRepresentation();
    return !melody || std::ranges::all_of(melody->getSubRepresentations(), [](ZTDisplayRep* part) {
        const ZKRect area = part->getExtendedBounds();
        // A part without width passes, as there is nothing to find. Otherwise a part that denied
        // touching its own bounds could be left undrawn while it is in sight.
        return area.width <= 0 || part->mayTouchRect(area);
    });
}

uint32_t getNumber(const char* name, uint32_t otherwise) {
    const char* text = std::getenv(name);
    // A text that is no number becomes 0, so GESTURE_SEEDS=x would run no seed at all.
    return text ? static_cast<uint32_t>(std::atoi(text)) : otherwise;
}

} // namespace

// GESTURE_SEEDS=1000 runs it as long as that, and GESTURE_FIRST_SEED=17 begins there.
TEST(SXNoteGesturesFuzz, NothingThatSomebodyTriesBreaksAPhraseForGood) {
    ZKSetUncaughtExceptionHandler(noteException);
    // Undo has to lead back to the very beginning. With a small limit the oldest steps of the 150
    // would be dropped and the phrase could not become what it was.
    ZKUndoManager::setDefaultLevelsOfUndo(1000);
    const uint32_t first = getNumber("GESTURE_FIRST_SEED", 1);
    for (uint32_t seed = first; seed < first + getNumber("GESTURE_SEEDS", 3); ++seed) {
        GestureFixture editor;
        if (!havePointersImages())
            GTEST_SKIP() << "another test of this process has made the pointers, without resources";
        // Taken before the person touches anything; the comparison after the last undo is made
        // against this text.
        const std::string phrase = editor.describePhrase();
        RandomEditor person(editor, seed);
        for (int step = 0; step < 150; ++step) {
            // Names the seed and step in a failure, and the seed can then be given as
            // GESTURE_FIRST_SEED.
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step));
            const ZKPoolScope pool;
            person.doSomething();
            ASSERT_EQ(lastException, "");
            ASSERT_TRUE(isFoundWhereItIsDrawn(editor.view));
        }
        // Asks canUndo instead of counting to 150, since a step may leave no undo frame or
        // several.
        while (editor.phrase->getUndoManager()->canUndo())
            editor.undo();
        ASSERT_EQ(editor.describePhrase(), phrase) << "seed " << seed;
    }
    ZKUndoManager::setDefaultLevelsOfUndo(25);
}
