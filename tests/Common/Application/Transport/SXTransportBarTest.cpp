/*
 * Drives the transport bar and checks what it shows: the clock, the marks on its buttons, the
 * volume tool tip and the tempo field. Some tests draw a window and read single pixels of its
 * picture, others move a simulated mouse or send a control's action and then look at the song. The
 * bar's controller is shared, so it has to find the right song by itself, even with another
 * document in front. Questions halt the calling code, so their answers are queued before the call
 * that raises them.
 */
#include "Common/Application/Transport/SXTransportBarController.h"
#include "Common/Application/Transport/SXTransportBarViewController.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "tests/Common/Application/Application/ProgramWithSong.h"

using namespace testing;

namespace {

class SXTransportBarTest : public Test, protected ProgramWithSong {};

TEST_F(SXTransportBarTest, ShowsTheTransportInItsBar) {
    auto* bar = SXTransportBarController::getSharedController();
    bar->getWindow()->makeKeyAndOrderFront();
    keepPictureOfFrontWindow("TransportBar");
    for (ZKControl* control : ZKEach<ZKControl>(bar->getViewController()->getView()->getSubviews())) {
        // The clock is recognised by its tool tip alone. The loop returns as soon as it is
        // checked, so reaching the end means that there is none.
        if (!control->getToolTip() || !control->getToolTip()->isEqual("Position"_zk))
            continue;
        ZKFont* font = control->getDrawingFont();
        // Digits of equal width keep the text from shifting to and fro while the clock runs.
        EXPECT_EQ(font->getStringWidth("111"_zk).width, font->getStringWidth("000"_zk).width) << "it trembles";
        const ZKRect content = control->getAppearance()->getContentRect(ZKAppearance::TextField, control->getBounds());
        // A long negative and a long positive position both have to fit into the part of the field
        // that is left for text.
        for (ZKString* time : {"-001.04.04.888"_zk, "8888.04.04.888"_zk})
            EXPECT_LE(font->getStringWidth(time).width, content.width) << time->getUTF8String();
        return;
    }
    FAIL() << "There is no clock";
}

TEST_F(SXTransportBarTest, ShowsInTheEditorWhereTheSongStands) {
    SXZoroView* view = program->getApplication()->getCurrentZoroView();
    view->getWindow()->displayIfNeeded();
    const float x = view->getXForTime(phrase()->getArrCurrentPos());
    // The picture belongs to the whole window, so the point in the view is converted to the root
    // view first. It lies 5 below the upper edge of what is visible, on the line that marks the
    // position, which is drawn in opaque white.
    const ZKPoint place = view->convertPointToRootView({x, view->getVisibleRect().y + 5});
    EXPECT_EQ(view->getRootView()->getPlatformWindow()->picture().pixel(ZKTruncate(place.x), ZKTruncate(place.y)),
              0xFFFFFFFF);
}

TEST_F(SXTransportBarTest, KeepsTheMarksOfTransportButtonsThatAreOn) {
    auto* bar = SXTransportBarController::getSharedController();
    bar->getWindow()->makeKeyAndOrderFront();
    ZKRootView* rootView = bar->getWindow()->getRootView();
    for (ZKString* action : {"SXStartPlayingAction"_zk, "SXToggleRecordingAction"_zk}) {
        ZKControl* button = findControl(rootView, action);
        // The value is set on the button directly, not by its action, as only the drawing of the
        // pressed state matters. The middle must then have the dark colour of the mark.
        button->setIntValue(1);
        rootView->displayIfNeeded();
        const ZKRect bounds = button->getBounds();
        const ZKPoint middle = button->convertPointToRootView({bounds.width / 2, bounds.height / 2});
        EXPECT_EQ(rootView->getPlatformWindow()->picture().pixel(ZKTruncate(middle.x), ZKTruncate(middle.y)),
                  0xFF121614)
            << action->getUTF8String();
    }
}

TEST_F(SXTransportBarTest, TellsWhichTrackHasItsVolume) {
    ZKControl* slider = findControl(SXTransportBarController::getSharedController()->getViewController()->getView(),
                                    "SXTransportBarVolumeAction"_zk);
    EXPECT_EQ(textOf(slider->getToolTip()), "Volume of Lead");
}

TEST_F(SXTransportBarTest, WorksOnTheSongBehindACrashReport) {
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // Written and opened again, the song has a file of its own, whose bytes are kept to compare
    // them later.
    ASSERT_TRUE(document->openFile(pathOf("Song.sar")));
    const std::string former = folder.read("Song.sar");
    program->getApplication()->performAction(ZKAction::actionWithName("newBugReport"_zk));
    auto* bar = SXTransportBarController::getSharedController();
    bar->getWindow()->makeKeyAndOrderFront();
    ZKControl* field = findControl(bar->getViewController()->getView(), "SXTransportBarSetTempoAction"_zk);
    field->setFloatValue(77);
    // The report is the document in front now, yet the tempo has to reach the song behind it.
    field->sendAction();
    EXPECT_NEAR(phrase()->getTimeTrack()->getFirstBarPosition()->getTempo(), 77, 0.01);

    chooser.answer = {folder / "Report.zkbr"};
    // Saving, in contrast to the tempo field, goes to the report. The song's file must stay as it
    // was, though the song itself has an unsaved tempo.
    program->getApplication()->getActionTarget()->performAction(ZKAction::actionWithName("ZKSaveDocument"_zk));
    EXPECT_FALSE(folder.read("Report.zkbr").empty()) << "the report is what the user sees in front";
    EXPECT_TRUE(folder.read("Song.sar") == former);
    // The report is the document added last. Clearing the history then drops the tempo step from
    // the song.
    program->getApplication()->getDocuments()->getLastObject<ZKDocument>()->closeWindows();
    document->clearUndoHistory();
}

// By a pad, while the mouse holds the field.
TEST_F(SXTransportBarTest, LeavesASongItsTempoThatIsRevertedWhileTheUserDragsIt) {
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // Reverting reads the song from its file again, so the path has to be set beforehand.
    document->setFilePath(pathOf("Song.sar"));
    const auto getTempo = [this] { return phrase()->getTimeTrack()->getFirstBarPosition()->getTempo(); };
    const double tempo = getTempo();
    auto* bar = SXTransportBarController::getSharedController();
    bar->getWindow()->makeKeyAndOrderFront();
    ZKControl* field = findControl(bar->getViewController()->getView(), "SXTransportBarSetTempoAction"_zk);
    ASSERT_TRUE(field);
    const ZKPoint start = field->convertPointToScreen({10, 10});
    const platform::PixelPoint place{ZKTruncate(start.x), ZKTruncate(start.y)};
    const platform::PixelPoint above{place.x, place.y - 10};
    // Both steps are queued before the press, so that they run while the field holds the mouse.
    // The first drags the tempo away from its value, the second reverts the song in the middle of
    // that drag.
    desktop.later([&] { desktop.movePointer(above); });
    desktop.later([&] {
        EXPECT_NE(getTempo(), tempo);
        // The revert asks for confirmation and waits, so the answer has to be queued before it is
        // called.
        desktop.later([&] { pressButton(desktop, "Revert"); });
        EXPECT_TRUE(document->revert());
        EXPECT_EQ(getTempo(), tempo);
    });
    desktop.press(place);
    desktop.release(above);
    // Letting the mouse go must not write the dragged tempo into the reverted song. Otherwise the
    // song would count as edited again.
    EXPECT_EQ(getTempo(), tempo);
    EXPECT_NEAR(field->getFloatValue(), tempo, 0.05);
    EXPECT_FALSE(document->isDocumentEdited());
}

TEST_F(SXTransportBarTest, DoesNotSeemToRecordWhereNothingComesIn) {
    auto* bar = SXTransportBarController::getSharedController();
    bar->getWindow()->makeKeyAndOrderFront();
    ZKControl* record = findControl(bar->getViewController()->getView(), "SXToggleRecordingAction"_zk);
    ASSERT_TRUE(record && record->getIsEnabled());
    bool isAsked = false;
    // The click raises a message that waits for an answer. The flag proves that it came, as the
    // later checks would also hold if the click had done nothing.
    desktop.later([&] {
        isAsked = true;
        pressButton(desktop, "OK");
    });
    const ZKPoint place = record->convertPointToScreen({10, 10});
    desktop.click({ZKTruncate(place.x), ZKTruncate(place.y)});
    passTime(0.1);
    EXPECT_TRUE(isAsked);
    EXPECT_FALSE(program->getApplication()->isRecording());
    EXPECT_EQ(record->getIntValue(), 0);
}

} // namespace
