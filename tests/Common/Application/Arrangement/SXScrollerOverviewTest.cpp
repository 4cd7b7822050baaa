/*
 * Checks the small overviews inside an editor's scrollers by comparing their pixels before and
 * after an action. The fixture puts a zoomed editor into the window of a one-track TracksFixture
 * and adds an overview to each scroller. A test then changes the notes, the shown track or the
 * scroll position, calls tracks.draw() so that queued notifications arrive before the window
 * paints, and reads the pixels from the window's picture. The last test drags the ends of the
 * scroller's knob and checks which times the editor shows.
 */
#include "Common/Application/Overviews/SXHorizScrollerOverview.h"
#include "Common/Application/Overviews/SXVertiScrollerOverview.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "tests/Common/Application/Arrangement/SampleTracks.h"

#include <gtest/gtest.h>

namespace {

class SampleOverviewedEditor : public SXEditorView {
public:
    SXArrangement* getArrangement() override { return arrangement; }
    ZKRef<SXArrangement> arrangement;
};

/// A note editor whose scrollers show all of its melody.
class SXScrollerOverviewTest : public testing::Test {
protected:
    // The window is 720 by 450, so the two scroll views get 225 pixels of height each. The
    // scrollers are switched on before the overviews are put into them, and each overview is
    // fitted after it has its scroller as superview. The first draw comes before the zoom, the
    // second one after it, so that tests begin with a finished picture.
    SXScrollerOverviewTest() {
        tracks.scrollView->setFrame({0, 0, 720, 225});
        editor->arrangement = tracks.phrase;
        scrollView->setFrame({0, 225, 720, 225});
        scrollView->setHasHorizontalScroller(true);
        scrollView->setHasVerticalScroller(true);
        tracks.window->addSubview(scrollView);
        editor->setFrame({0, 0, 700, 205});
        scrollView->setDocumentView(editor);
        scrollView->getHorizontalScroller()->addSubview(horizontal);
        horizontal->fitToScroller();
        scrollView->getVerticalScroller()->addSubview(vertical);
        vertical->fitToScroller();
        tracks.draw();
        editor->createRepresentationsForMelodies(ZKList::createWithObjects(tracks.getMelody(0)));
        editor->zoomBy(2, 2, SXZoroView::ZoomsHorizontally | SXZoroView::ZoomsVertically);
        tracks.draw();
    }
    // Runs while all members still exist. The overviews leave the scrollers first, and the editor
    // gives up its representations while the phrase that they show is still intact.
    ~SXScrollerOverviewTest() override {
        for (SXScrollerOverview* overview : {horizontal.get(), vertical.get()}) {
            overview->breakResponderChain();
            overview->removeFromSuperview();
        }
        editor->removeAllRepresentations();
        scrollView->removeFromSuperview();
    }

    // Reads row by row from the picture of the whole window, starting at the view's origin. A view
    // of 3 by 2 gives six colours, the first three from its top row. The picture is as old as the
    // last draw, so draw before calling this.
    static std::vector<platform::Color> getPixels(ZKView* view) {
        const ZKPoint origin = view->convertPointToRootView({});
        std::vector<platform::Color> pixels;
        for (int y = 0; y < ZKTruncate(view->getBounds().height); ++y)
            for (int x = 0; x < ZKTruncate(view->getBounds().width); ++x)
                pixels.push_back(view->getRootView()->getPlatformWindow()->picture().pixel(x + ZKTruncate(origin.x),
                                                                                           y + ZKTruncate(origin.y)));
        return pixels;
    }
    /// What the end of a user's action does.
    void finishAction(ZKEvent::Type type) {
        // The type of the event matters: the same processing gives another result after MouseMoved
        // than after MouseUp. The event is current only while the processing runs, and no longer
        // when the window draws.
        const ZKRef<ZKEvent> event = ZKEvent::createMouseEvent(type, {}, 1, 1, 0);
        ZKEvent::setCurrentEvent(event);
        ZKRunPostEventProcessing(event);
        ZKEvent::setCurrentEvent(nullptr);
        tracks.draw();
    }

    // Declared first, so it is made before the editor and the overviews and destroyed after them.
    TracksFixture tracks{1};
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    ZKRef<SampleOverviewedEditor> editor = ZKNew<SampleOverviewedEditor>();
    ZKRef<SXScrollerOverview> horizontal = ZKNew<SXHorizScrollerOverview>();
    ZKRef<SXScrollerOverview> vertical = ZKNew<SXVertiScrollerOverview>();
};

} // namespace

TEST_F(SXScrollerOverviewTest, FollowsTheMelodyButNotWhileItIsDragged) {
    tracks.keepPicture("overviews");
    tracks.getMelody(0)->moveInTime(1, 0); // after the first bar line: it takes no other room before that any more
    // The first move is finished before the pictures are taken, so that later differences come
    // from the second change alone.
    finishAction(ZKEvent::MouseUp);
    const std::vector<platform::Color> before = getPixels(horizontal);
    const std::vector<platform::Color> verticalBefore = getPixels(vertical);
    // Pitches count in hundredths of a semitone, so 1200 is an octave. Together with the move in
    // time this gives both overviews something new to show.
    tracks.getMelody(0)->moveNotesPitch(ZKList::createWithList(tracks.getMelody(0)->getMelodyNotes()), 1200, 0, false,
                                        nullptr, 0);
    tracks.getMelody(0)->moveInTime(3, 0);
    // The mouse has not been released yet, so the overview must keep its old picture although the
    // notes have moved.
    finishAction(ZKEvent::MouseMoved);
    EXPECT_EQ(getPixels(vertical), verticalBefore);
    finishAction(ZKEvent::MouseUp);
    EXPECT_NE(getPixels(vertical), verticalBefore);
    EXPECT_NE(getPixels(horizontal), before);
}

TEST_F(SXScrollerOverviewTest, ShowsTheTrackThatTheUserChooses) {
    const std::vector<platform::Color> before = getPixels(horizontal);
    tracks.phrase->addNewTrack();
    editor->showMelodyOfTrack(1);
    tracks.draw();
    const std::vector<platform::Color> empty = getPixels(horizontal);
    EXPECT_NE(empty, before);
    // Going back must give exactly the first picture, with nothing left over from the empty track.
    editor->showMelodyOfTrack(0);
    tracks.draw();
    EXPECT_EQ(getPixels(horizontal), before);
}

TEST_F(SXScrollerOverviewTest, TellsWhichNotesAreSeenWhereverTheViewScrolls) {
    const auto scrollTo = [&](float x, float y) {
        scrollView->getClipView()->scrollToPointAndUpdateScrollers({x, y});
        tracks.draw();
    };
    // The place where the editor stands at first, kept so that the test can return to it.
    const ZKRect seen = editor->getVisibleRect();
    const std::vector<platform::Color> before = getPixels(horizontal);
    scrollTo(seen.x, 0);
    EXPECT_NE(getPixels(horizontal), before) << "no note is in sight";
    scrollTo(seen.x, seen.y);
    EXPECT_EQ(getPixels(horizontal), before);
    const std::vector<platform::Color> verticalBefore = getPixels(vertical);
    // Only the horizontal place changes here. The vertical overview must change all the same,
    // because other notes are in sight then.
    scrollTo(editor->getBounds().width, seen.y);
    EXPECT_NE(getPixels(vertical), verticalBefore);
}

TEST_F(SXScrollerOverviewTest, ZoomsByTheEndsOfTheKnob) {
    ZKScroller* scroller = scrollView->getHorizontalScroller();
    const auto drag = [&](float place, float distance) {
        const float y = scroller->getBounds().height / 2;
        tracks.desktop.dragPointer(TracksFixture::at(scroller, place, y),
                                   TracksFixture::at(scroller, place + distance, y));
        tracks.draw();
    };
    const auto getVisibleTimes = [&] {
        const ZKRect rect = editor->getVisibleRect();
        return std::pair(editor->getTimeAtX(rect.x), editor->getTimeAtX(rect.x + rect.width));
    };
    const auto before = getVisibleTimes();
    const float scale = editor->getPixelsPerSecond();
    const ZKRect knob = scroller->getKnobRect();
    // Takes hold two pixels inside the right end and pulls it outwards. A wider knob means that
    // more time fits into the same view, so there are fewer pixels for a second.
    drag(knob.x + knob.width - 2, 40);
    EXPECT_LT(editor->getPixelsPerSecond(), scale);
    EXPECT_NEAR(getVisibleTimes().first, before.first, 0.05) << "the other end stays";
    const ZKRect frame = editor->getFrame();
    // If the drag had left the editor's frame out of step with its content, this call would change
    // it.
    editor->updateFrameToContent();
    EXPECT_EQ(editor->getFrame(), frame) << "nothing moves under the next press";

    const auto between = getVisibleTimes();
    const ZKRect newKnob = scroller->getKnobRect();
    // Now the left end moves, so it is the last visible time that has to stay.
    drag(newKnob.x + 2, 20);
    EXPECT_NEAR(getVisibleTimes().second, between.second, 0.05);
    // The scroll view is 720 wide, so 5000 pixels lead far past the other end of the knob.
    drag(scroller->getKnobRect().x + 2, 5000);
    EXPECT_GT(editor->getPixelsPerSecond(), 0) << "however far somebody drags";
}
