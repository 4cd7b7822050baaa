/*
 * Checks how the modes of a note view work together: beat snapping with the time display, group
 * selection with the tool, scrolling with what is already visible, and pasting with selection and
 * pasteboard. The tests call the view directly and read its state back; for the messages, readText
 * gathers the words shown in a window.
 */
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "tests/Common/UserInterface/Views/SampleNoteView.h"

#include <gmock/gmock.h>

namespace {

struct SXZoroViewModes : NoteViewFixture, testing::Test {};

// Goes through the view and its subviews depth first, so a message is found however deeply its
// text view is nested.
std::string readText(ZKView* view) {
    std::string text;
    if (auto* textView = ZKCast<ZKTextView>(view))
        text = textView->getString()->getUTF8String();
    for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
        text += readText(subview);
    return text;
}

} // namespace

TEST_F(SXZoroViewModes, SnapToBeatsOnlyWhereThereAreSome) {
    constexpr int32_t alt = 8;
    view->setBeatSnapActive(true);
    EXPECT_TRUE(view->isBeatSnapActiveForModifiers(0));
    EXPECT_FALSE(view->isBeatSnapActiveForModifiers(alt));
    // In seconds there are no beats to snap to, until the time track itself is edited. The switch
    // still has the last word, as the end of the test shows.
    view->setTimeDisplayMode(SXZoroView::Seconds);
    EXPECT_FALSE(view->isBeatSnapActive());
    view->setEditsTimeTrack(true);
    EXPECT_TRUE(view->isBeatSnapActive());
    view->setBeatSnapActive(false);
    EXPECT_FALSE(view->isBeatSnapActive());
}

TEST_F(SXZoroViewModes, SelectGroupsUnlessTheToolIsAboutSingleNotes) {
    EXPECT_FALSE(view->shouldSelectNoteGroups());
    SXZoroView::setWantsNoteGroupSelection(true);
    EXPECT_TRUE(view->shouldSelectNoteGroups());
    for (const SXNoteTool tool : {SXNoteSeparationTool, SXEditQuantizeTool, SXAssignScoreNoteTool}) {
        view->selectToolWithId(tool);
        EXPECT_FALSE(view->shouldSelectNoteGroups()) << tool;
    }
    // The setting is static and would outlive this view, so it is put back for the tests that
    // follow.
    SXZoroView::setWantsNoteGroupSelection(false);
    EXPECT_TRUE(SXZoroView::toolShowsNoteGroups(SXAssignScoreNoteTool));
}

TEST_F(SXZoroViewModes, BringNotesAndTimesIntoSight) {
    const auto getMiddle = [&] { return view->getVisibleRect().x + 200; };
    view->scrollToShowTime(2);
    EXPECT_EQ(view->getVisibleRect().x, 0) << "it is seen already";
    view->scrollToShowTime(15);
    EXPECT_EQ(getMiddle(), view->getXForTime(15));
    view->setPixelsPerSecond(400);
    view->invalidateAllRepresentations();
    // Note 6 lasts from 3 to 3.5 seconds, so its centre is at 3.25.
    view->centerOnNote(sample.getNote(6));
    EXPECT_EQ(getMiddle(), view->getXForTime(3.25));

    // With a height of 300 the bottom is at 400. It has to be saved before the frame shrinks to
    // 200, and then the top moves to 200 to keep it.
    clipView->scrollToPoint({0, 100});
    view->saveVisibleRect();
    clipView->setEnclosingFrame({0, 0, 400, 200});
    view->restoreSavedVisibleBottom();
    EXPECT_EQ(view->getVisibleRect().y + 200, 400) << "where the bottom was";
}

TEST_F(SXZoroViewModes, PastePitchesOrTellWhyNot) {
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    const auto pasteAndRead = [&] {
        std::string message;
        // The reading is queued before pasting, because the message holds up pasteNotePitches
        // until Enter closes it.
        desktop.later([&] {
            message = readText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
            desktop.pressKey(platform::Key::Enter, u"\r");
        });
        view->pasteNotePitches();
        return message;
    };
    SXModelServices::get()->getPasteboard()->clearContents();
    view->selectNote(sample.getNote(4));
    EXPECT_EQ(pasteAndRead(), "Nothing to paste!");
    sample.melody->copyNotesToPasteboard(view->getSelectedNotes());
    melodyRep->deselectAllSubRepresentations();
    EXPECT_EQ(pasteAndRead(), "Nothing to replace!");
    view->selectNote(sample.getNote(0));
    view->pasteNotePitches();
    EXPECT_FLOAT_EQ(sample.getNote(0)->getPitch(), 6400);
}
