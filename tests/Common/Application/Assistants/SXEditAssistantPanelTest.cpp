/*
 * Tests the panels that correct pitches and quantize times, in a running program with a song. A
 * panel holds its caller until it is closed, so a test first queues with desktop.later() what the
 * user will do and then calls showForView(). Queued steps run in their order while the panel is
 * open, which lets one look at the preview before the next presses a button. After the call the
 * notes show whether the correction was kept, given up or undone.
 */
#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "tests/Common/Application/Application/ProgramWithSong.h"

using namespace testing;

namespace {

class SXEditAssistantPanelTest : public Test, protected ProgramWithSong {};

TEST_F(SXEditAssistantPanelTest, CorrectsPitchesUntilTheUserGivesUp) {
    SXMelody* melody = phrase()->getTrackAtIndex(0)->getMelody();
    SXMelodyNote* note = melody->getFirstNote();
    // Puts the notes 30 hundredths of a semitone off, so that the panel has something to correct.
    melody->moveNotesPitch(melody->getMelodyNotes(), 30, 0, false, nullptr, 0);
    // Makes the detuning a step of its own. Otherwise the undo further down would take it back
    // together with the correction.
    phrase()->getUndoManager()->closeCurrentFrame();
    const float pitch = note->getPitch();
    SXZoroView* view = program->getApplication()->getCurrentZoroView();
    ASSERT_TRUE(view);
    EXPECT_EQ(melody, view->getCurrentMelody());
    ASSERT_TRUE(SXCorrectPitchPanel::getSharedPanel()->getView());
    // Stays 0 if the queued step does not run, and then the comparison with 6000 fails.
    float previewed = 0;
    desktop.later([&] {
        previewed = note->getPitch();
        keepPictureOfFrontWindow("CorrectPitchPanel");
    });
    desktop.later([this] { pressButton(desktop, "Cancel"); });
    // Changed after the frame was closed and before the panel opens. Cancelling must take back the
    // preview alone and leave this.
    note->_setAmplitude(0.5F);
    SXCorrectPitchPanel::getSharedPanel()->showForView(view);
    EXPECT_NEAR(6000, previewed, 12);
    EXPECT_FLOAT_EQ(pitch, note->getPitch());
    EXPECT_EQ(note->getAmplitude(), 0.5F) << "that was done before";

    // The same panel again, this time accepted: the correction stays, and a single undo leads back
    // to the detuned pitch.
    desktop.later([this] { pressButton(desktop, "OK"); });
    SXCorrectPitchPanel::getSharedPanel()->showForView(view);
    EXPECT_NEAR(6000, note->getPitch(), 12);
    phrase()->getUndoManager()->undo();
    EXPECT_FLOAT_EQ(pitch, note->getPitch());

    desktop.later([this] { keepPictureOfFrontWindow("QuantizeTimePanel"); });
    desktop.later([this] { pressButton(desktop, "Cancel"); });
    SXQuantizeTimePanel::getSharedPanel()->showForView(view);

    // The panel is the first of the open windows while it is shown. Turning the wheel over its
    // slider changes the parameter, so that cancelling has to give up a later preview as well.
    desktop.later([this] {
        ZKWindow* panel = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
        ZKControl* slider = findControl(panel->getRootView(), "SXTakeCorrectionParameterAction"_zk);
        const ZKPoint place = slider->convertPointToScreen({20, 10});
        desktop.turnWheel({ZKTruncate(place.x), ZKTruncate(place.y)}, -1); // and so there is another preview
        pressButton(desktop, "Cancel");
    });
    SXCorrectPitchPanel::getSharedPanel()->showForView(view);
    EXPECT_FLOAT_EQ(pitch, note->getPitch());
    // The correction was undone before the panel opened. Previews that were given up must not have
    // cost the user this redo.
    phrase()->getUndoManager()->redo();
    EXPECT_NEAR(6000, note->getPitch(), 12) << "what was undone before can still be made again";
}

TEST_F(SXEditAssistantPanelTest, GivesTheCorrectionUpWhenItsPanelIsClosed) {
    SXMelody* melody = phrase()->getTrackAtIndex(0)->getMelody();
    melody->moveNotesPitch(melody->getMelodyNotes(), 30, 0, false, nullptr, 0);
    phrase()->getUndoManager()->closeCurrentFrame();
    const float pitch = melody->getFirstNote()->getPitch();
    // The second turn shows that the shared panel can be opened again after its window was closed.
    for (int turn = 0; turn < 2; ++turn) {
        desktop.later([&] {
            // Makes sure that there is a preview to give up, since the check after the call would
            // hold without one too.
            EXPECT_NE(melody->getFirstNote()->getPitch(), pitch);
            ZKWindow* panel = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
            desktop.pressCloseButton(*panel->getRootView()->getPlatformWindow());
        });
        SXCorrectPitchPanel::getSharedPanel()->showForView(program->getApplication()->getCurrentZoroView());
        EXPECT_EQ(melody->getFirstNote()->getPitch(), pitch);
    }
}

TEST_F(SXEditAssistantPanelTest, LeavesEachViewItsOwnGridWhereTheNotesGetNone) {
    SXZoroView* tracks = program->getApplication()->getCurrentZoroView();
    SXQuantizeTimePanel* panel = SXQuantizeTimePanel::getSharedPanel();
    // The two views get different grids, 3072 here and 768 in the editor. One shared panel serves
    // both, and it must not carry the grid of the first over to the second.
    tracks->setQuantizeQuanta(3072);
    desktop.later([this] { pressButton(desktop, "OK"); });
    panel->showForView(tracks);
    EXPECT_EQ(tracks->getQuantizeQuanta(), 3072);
    SXEditorController* editor =
        document->createEditorController(ZKList::createWithObjects(phrase()->getTrackAtIndex(0)->getMelody()));
    editor->getZoroView()->setQuantizeQuanta(768);
    panel->applyToView(editor->getZoroView());
    EXPECT_EQ(editor->getZoroView()->getQuantizeQuanta(), 768);
}

} // namespace
