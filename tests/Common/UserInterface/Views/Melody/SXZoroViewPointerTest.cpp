/*
 * Drives a note view with simulated pointer and wheel input and checks its log, selection, notes,
 * scale and cursor. Moves and releases are queued with desktop.later before desktop.press is
 * called, because press runs the whole drag and returns only when tracking has ended. What is
 * queued therefore decides how a drag ends: by release, by cancelled tracking or by the view's own
 * abort.
 */
#include "tests/Common/UserInterface/Views/SampleNoteView.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct SXZoroViewPointer : NoteViewFixture, testing::Test {
    /// In the middle of a note.
    platform::PixelPoint onNote(int32_t index) const {
        const ZKRect frame = melodyRep->getSubRepresentations()[static_cast<size_t>(index)]->getBounds();
        return at(frame.x + frame.width / 2, frame.y + frame.height / 2);
    }
    void moveTo(platform::PixelPoint place) {
        // The place is captured by value, since the step runs after this function has returned.
        desktop.later([this, place] { desktop.movePointer(place); });
    }
    void releaseAt(platform::PixelPoint place) {
        desktop.later([this, place] { desktop.release(place); });
    }
};

} // namespace

TEST_F(SXZoroViewPointer, SelectsTheNotesInARectangle) {
    // At 66 pixels a second, half-second notes start at 0, 33, 66 and 99, so a rectangle that ends
    // at 100 reaches the first four.
    moveTo(at(100, 250));
    releaseAt(at(100, 250));
    desktop.press(at(5, 20));
    EXPECT_EQ(view->log, "down drag up ");
    EXPECT_THAT(getSelection(), ElementsAre(0, 1, 2, 3));
    draw();
    const platform::PixelPoint note = onNote(1);
    // Taking 300 and 200 off the screen position gives the place that pixel() reads; opaque red is
    // how SampleNoteRep paints a selected note.
    EXPECT_EQ(pixel(note.x - 300, note.y - 200), 0xFFFF0000);
}

TEST_F(SXZoroViewPointer, ClosesAnEditWhosePointerIsLost) {
    const double start = sample.getNote(4)->getStartTime();
    moveTo({onNote(4).x + 10, onNote(4).y});
    // No release is queued: cancelling must still bring mouseUp and close the undo step, or undo()
    // below would not restore the start.
    desktop.later([this] { window->getRootView()->cancelTracking(); });
    desktop.press(onNote(4));
    EXPECT_EQ(view->log, "down drag up ");
    EXPECT_GT(sample.getNote(4)->getStartTime(), start);
    EXPECT_FALSE(sample.phrase->getUndoManager()->hasUncommittedChanges());
    sample.phrase->getUndoManager()->undo();
    EXPECT_DOUBLE_EQ(sample.getNote(4)->getStartTime(), start);
}

TEST_F(SXZoroViewPointer, StopsWhenToldTo) {
    desktop.later([this] {
        view->abortMouseTracking();
        desktop.movePointer(at(50, 20));
    });
    desktop.press(at(5, 20));
    EXPECT_EQ(view->log, "down drag up ");
    // The button is still down on the desktop after the abort, so it is let go here.
    desktop.release(at(50, 20));
}

TEST_F(SXZoroViewPointer, ZoomsAndScrollsWithTheWheel) {
    desktop.turnWheel(at(5, 20), -1);
    EXPECT_EQ(clipView->getScrollPosition().y, 50);
    EXPECT_EQ(view->getPixelsPerSecond(), 66);
    desktop.holdModifiers(platform::ControlModifier);
    // Places count from the top of the view, so 50 more after each scroll keeps the pointer at the
    // same spot on the screen.
    desktop.turnWheel(at(5, 70), -1);
    EXPECT_EQ(clipView->getScrollPosition().y, 100);
    desktop.holdModifiers(platform::ControlModifier | platform::AltModifier);
    desktop.turnWheel(at(5, 120), 1);
    EXPECT_NEAR(view->getPixelsPerSecond(), 66 * 1.165, 0.001);
    // Two notches down multiply by 0.835 twice: 66 * 1.165 is 76.89, which becomes about 53.61.
    desktop.turnWheel(at(5, 120), -2);
    EXPECT_NEAR(view->getPixelsPerSecond(), 66 * 1.165 * 0.835 * 0.835, 0.001);
    EXPECT_EQ(clipView->getScrollPosition().y, 100);
}

TEST_F(SXZoroViewPointer, ShowsWhatAClickWouldDo) {
    struct Case {
        platform::PixelPoint place;
        uint8_t modifiers;
        SXNoteTool tool;
    };
    // Each place differs from the one before, so every case really moves the pointer.
    for (const Case& sample : {Case{onNote(1), 0, SXEditPitchTool}, Case{at(5, 20), 0, SXSelectTool},
                               Case{onNote(1), platform::ControlModifier, SXScrollTool},
                               Case{onNote(2), platform::ControlModifier | platform::AltModifier, SXZoomTool}}) {
        desktop.holdModifiers(sample.modifiers);
        desktop.movePointer(sample.place);
        EXPECT_EQ(window->getRootView()->getCurrentCursor(), SXZoroView::getCursorForTool(sample.tool))
            << "tool " << sample.tool;
    }
}
