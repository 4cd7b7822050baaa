/*
 * Tests the arrangement view through its own methods and named actions, without the pointer: the
 * order and choice of tracks, zooming, drawing, staves and the clipboard. The tests change the
 * phrase or a melody, draw so that the representations catch up, and then read positions, pixels
 * or note times back. Several compare what is shown after a small change with what a complete
 * rebuild shows. Actions return the name of their undo step, which tells whether the expected
 * command ran.
 */
#include "Common/Model/Time/SXTimeTrack.h"
#include "tests/Common/Application/Arrangement/SampleTracks.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class SXArrangementViewTest : public testing::Test {
protected:
    std::vector<int32_t> getTrackTops() const {
        std::vector<int32_t> tops;
        for (const SXArrangementMelodyRep* track : tracks.view->getTrackReps())
            tops.push_back(tracks.view->getTrackTop(track, false));
        return tops;
    }
    // The index among the shown tracks, found through the view's current representation.
    int32_t getCurrentTrack() const {
        return tracks.view->getTrackReps()->getIndexOfObject(tracks.view->getCurrentRepresentation());
    }

    TracksFixture tracks{4};
    SampleTrackView* view = tracks.view;
};

} // namespace

// Builds its own tracks for each count, as the fixture above always has four.
TEST(SXArrangementView, LooksGoodWithAnyNumberOfTracks) {
    for (const int32_t count : {1, 8, 60}) {
        TracksFixture tracks(count);
        tracks.keepPicture("arrangement-" + std::to_string(count));
        EXPECT_EQ(tracks.view->getTrackReps().getCount(), count);
    }
}

TEST_F(SXArrangementViewTest, ShowsTheMelodiesInTheOrderOfTheirTracks) {
    EXPECT_THAT(getTrackTops(), ElementsAre(0, 80, 160, 240));
    tracks.phrase->addNewTrack();
    tracks.draw();
    EXPECT_THAT(getTrackTops(), ElementsAre(0, 80, 160, 240, 320));
    // The new track goes from last to first, so the view must reorder its representations instead
    // of merely adding or removing some.
    tracks.phrase->moveTrackToIndex(tracks.phrase->getTrackAtIndex(4), 0);
    tracks.draw();
    EXPECT_EQ(view->getTrackReps().getFirst()->getMelody(), tracks.getMelody(0));
    // The reference keeps the melody alive after its track is removed, so that the view can still
    // be asked about it.
    const ZKRef<SXMelody> removed = tracks.getMelody(0);
    tracks.phrase->removeTrack(tracks.phrase->getTrackAtIndex(0));
    tracks.draw();
    EXPECT_FALSE(view->isShowingMelody(removed));
    EXPECT_THAT(getTrackTops(), ElementsAre(0, 80, 160, 240));

    view->selectTrackAtIndex(3);
    // The selection wraps around: from the last of four tracks to the first, and back again.
    view->selectNextTrack();
    EXPECT_EQ(getCurrentTrack(), 0);
    view->selectPreviousTrack();
    EXPECT_EQ(getCurrentTrack(), 3);
}

TEST(SXArrangementView, ScrollsToTheTrackThatIsSelectedByKeys) {
    TracksFixture tracks(60);
    SampleTrackView* view = tracks.view;
    view->selectTrackAtIndex(0);
    // The first pass steps back from track 0 and wraps to 59, and the second steps on from 59 to
    // 0. Both jumps cross the whole height of 60 tracks, so the view must scroll each time.
    for (const bool isNext : {false, true}) {
        isNext ? view->selectNextTrack() : view->selectPreviousTrack();
        const ZKRect visible = view->getVisibleRect();
        const auto top = static_cast<float>(view->getTrackTop(view->getTrackReps()[isNext ? 0 : 59], false));
        EXPECT_GE(top, visible.y);
        EXPECT_LT(top, visible.y + visible.height);
    }
}

TEST_F(SXArrangementViewTest, BeginsWithTheLastTrackThatHasNotes) {
    // The fifth track is empty, so track 3 is the last one with notes.
    tracks.phrase->addNewTrack();
    // Taking the arrangement away first makes the view choose its current track anew.
    view->setArrangement(nullptr);
    view->setArrangement(tracks.phrase);
    EXPECT_EQ(getCurrentTrack(), 3);
}

TEST_F(SXArrangementViewTest, MakesTheFirstTrackCurrentWhileAllAreEmpty) {
    const ZKRef<SXArrangement> empty = ZKNew<SXArrangement>();
    for (int32_t index = 0; index < 3; ++index)
        empty->addNewTrack();
    view->setArrangement(empty);
    EXPECT_EQ(getCurrentTrack(), 0);
    // The view lets go of the arrangement before its resources are released at the end.
    view->setArrangement(nullptr);
    EXPECT_EQ(view->getCurrentRepresentation(), nullptr);
    EXPECT_TRUE(view->getTrackReps().isEmpty());
    empty->releaseResources();
}

TEST_F(SXArrangementViewTest, KeepsNotesInTheirLanesAtAnyHeight) {
    // The factors build on each other: 80 pixels become 44, then 66, and the last would give 264
    // but stops at the limit of 200.
    for (const float factor : {0.55F, 1.5F, 4.0F}) {
        view->zoomBy(1, factor, SXZoroView::ZoomsVertically);
        for (SXArrangementMelodyRep* track : view->getTrackReps())
            for (ZTDisplayRep* note : track->getSubRepresentations()) {
                const ZKRect bounds = note->getBounds();
                EXPECT_GT(bounds.y, static_cast<float>(view->getTrackTop(track, false)));
                EXPECT_LT(bounds.y + bounds.height, static_cast<float>(view->getTrackBottom(track)));
            }
    }
    const auto getY = [&](int32_t index) {
        return view->getTrackReps().getFirst()->getSubRepresentations()[static_cast<size_t>(index)]->getBounds().y;
    };
    // y grows downwards, so the higher note has the smaller value.
    EXPECT_LT(getY(2), getY(0)) << "higher notes lie higher";
}

TEST_F(SXArrangementViewTest, PlacesAllNotesOfALaneAnewWhenItsRangeChanges) {
    // Draws what is pending and then reads the pixels of the window, so two calls show what a
    // change did to the picture.
    const auto getPicture = [&] {
        tracks.draw();
        std::vector<platform::Color> pixels;
        for (int y = 0; y < 430; ++y)
            for (int x = 0; x < 700; ++x)
                pixels.push_back(tracks.window->getRootView()->getPlatformWindow()->picture().pixel(x, y));
        return pixels;
    };
    const std::vector<platform::Color> before = getPicture();
    // Moving one note in pitch widens the range of the lane, which shifts the other notes too
    // although they did not change.
    tracks.getMelody(0)->moveNotesPitch(ZKList::createWithObjects(tracks.getNote(0, 3)), 2400, 0, false, nullptr, 0);
    const std::vector<platform::Color> after = getPicture();
    // Without a visible change, the comparison with the full drawing below would prove nothing.
    EXPECT_NE(after, before);
    view->invalidateAllRepresentations();
    EXPECT_TRUE(getPicture() == after) << "a full drawing shows something else";
}

TEST_F(SXArrangementViewTest, ZoomsWithinLimits) {
    // The rows build on each other because the view is not reset. 66 × 1000 stops at 750, and 750
    // × 0.0001 stops at 10. Vertically, 80 × 100 stops at 200, 200 × 0.21 gives 42, and 42 × 0.9
    // would be 37.8 but stays at 42.
    const struct {
        float horizontal;
        float vertical;
        float pixelsPerSecond;
        int32_t trackHeight;
    } cases[] = {{1000, 1, 750, 80}, {0.0001F, 1, 10, 80}, {1, 100, 10, 200}, {1, 0.21F, 10, 42}, {2, 0.9F, 10, 42}};
    for (const auto& [horizontal, vertical, pixelsPerSecond, trackHeight] : cases) {
        view->zoomBy(horizontal, vertical, SXZoroView::ZoomsHorizontally | SXZoroView::ZoomsVertically);
        EXPECT_EQ(view->getPixelsPerSecond(), pixelsPerSecond) << horizontal;
        EXPECT_EQ(view->getTrackHeight(), trackHeight) << vertical;
    }
}

TEST_F(SXArrangementViewTest, ZoomsAroundWhatIsSeen) {
    const auto getMiddle = [&] {
        return view->getTimeAtX(view->getVisibleRect().x + view->getVisibleRect().width / 2);
    };
    view->setShowsPlayPosition(false);
    view->zoomBy(4, 1, SXZoroView::ZoomsHorizontally);
    const float left = view->getXForTime(6);
    // Puts second 6 at the left edge, away from the start of the song, where the view could not
    // scroll far enough to keep its middle.
    view->scrollRectToVisible({left, 0, view->getVisibleRect().width, 10});
    const double middle = getMiddle();
    view->zoomBy(2, 1, SXZoroView::ZoomsHorizontally | SXZoroView::ZoomsAroundCenter);
    EXPECT_NEAR(getMiddle(), middle, 0.01);
    view->restoreFittedZoom();
    // 264 is 4 × 66, the scale before the doubling around the centre, and not the 66 that the view
    // started with.
    EXPECT_EQ(view->getPixelsPerSecond(), 264);
    EXPECT_NEAR(getMiddle(), middle, 0.01);

    // At 264 pixels a second, this rectangle spans exactly one second, so seconds 2 to 3 must fill
    // the view afterwards.
    view->zoomToRect({view->getXForTime(2), 0, 264, 10}, false);
    EXPECT_NEAR(view->getTimeAtX(view->getVisibleRect().x), 2, 0.01);
    EXPECT_NEAR(view->getTimeAtX(view->getVisibleRect().x + view->getVisibleRect().width), 3, 0.01);
}

TEST_F(SXArrangementViewTest, KeepsAScaleWhereThereIsNoRoom) {
    tracks.scrollView->setFrame({0, 0, 80, 300});
    // Makes sure that no width is left. Fitting a rectangle into it by plain division would give a
    // scale of zero or less.
    ASSERT_LE(view->getVisibleRect().width, 0);
    view->zoomToRect({0, 0, 264, 10}, false);
    EXPECT_GT(view->getPixelsPerSecond(), 0);
    tracks.draw();
}

TEST_F(SXArrangementViewTest, GrowsWithThePhrase) {
    tracks.getMelody(0)->moveInTime(100, 0);
    tracks.draw();
    // After the move by 100 seconds, the view must still reach about ten seconds beyond the last
    // note. The 9.9 leaves room for rounding.
    EXPECT_GE(view->getTimeAtX(view->getBounds().width), tracks.phrase->getLastNoteEndTime() + 9.9);
    // Four tracks of 80 pixels need 320, but the view also fills a taller superview.
    EXPECT_EQ(view->getBounds().height, std::max(320.0F, view->getSuperview()->getBounds().height));
}

TEST_F(SXArrangementViewTest, WritesNamesAndFollowsWhatOthersChange) {
    // The first comparison needs a header that is already drawn, or the first drawing itself would
    // count as a change.
    tracks.draw();
    // Each change is compared with the picture just before it. The changes add up, so the track is
    // still muted when solo is set.
    const auto redraws = [&](const std::function<void()>& change) {
        const std::vector<platform::Color> before = tracks.getHeaderPixels();
        change();
        tracks.draw();
        return tracks.getHeaderPixels() != before;
    };
    ZKAudioMixerTrack* mixerTrack = tracks.phrase->getTrackAtIndex(1)->getMixerTrack();
    EXPECT_TRUE(redraws([&] { tracks.getMelody(1)->setNameFromUser("Bass"_zk); }));
    EXPECT_TRUE(redraws([&] { mixerTrack->setIsMuted(true); }));
    EXPECT_TRUE(redraws([&] { mixerTrack->setIsSolo(true); }));
    EXPECT_TRUE(redraws([&] { mixerTrack->setChannelFormat(ZKAudioStereo); }));
}

TEST_F(SXArrangementViewTest, WritesNotesOnStavesThatCannotBeClicked) {
    const auto countScoreNotes = [&] {
        const auto& notes = view->getTrackReps().getFirst()->getSubRepresentations();
        return std::ranges::count_if(
            notes, [](ZTDisplayRep* note) { return note->getRepType() == SXArrangementScoreNoteRepType; });
    };
    EXPECT_EQ(countScoreNotes(), 0);
    view->toggleScoreDisplay();
    tracks.keepPicture("arrangement-score");
    EXPECT_EQ(countScoreNotes(), 8);
    // The staves add representations of a second type, but only the notes in the lanes may be
    // selected.
    EXPECT_THAT(view->getSelectableRepresentationTypes(), ElementsAre(SXArrangementNoteRepType));
    // Track 1 ends at 160, so a written note may reach at most 2 pixels beyond it.
    for (ZTDisplayRep* note : view->getTrackReps()[1]->getSubRepresentations())
        EXPECT_LE(note->getBounds().y + note->getBounds().height, 162) << "it stays in its track";
    view->toggleScoreDisplay();
    EXPECT_EQ(countScoreNotes(), 0);
}

TEST_F(SXArrangementViewTest, WritesNotesAsLongAsTheyAreInTheBarsThatTheSongTook) {
    view->toggleScoreDisplay();
    SXTimeTrack* timeTrack = tracks.phrase->getTimeTrack();
    // The new tempo makes the bars differ from those in which the notes were sung, and the notes
    // are then retimed to it.
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 170, true);
    view->retimeNotesForTimeChanges(nullptr);
    tracks.endUserAction();
    const auto getPlaces = [&] {
        // Collects the left edge and width of the hit rectangles in all tracks, so that one note
        // left at an old place is enough to fail.
        std::vector<std::pair<float, float>> places;
        for (ZTDisplayRep* track : view->getTrackReps())
            for (ZTDisplayRep* note : track->getSubRepresentations())
                places.emplace_back(note->getHitRect().x, note->getHitRect().width);
        return places;
    };
    for (const char* action :
         {"SXTakeTimeFromMelodyDefinitionAndStretchAction", "", "SXTakeTimeFromMelodyDefinitionAction"}) {
        SCOPED_TRACE(action);
        // An entry without text stands for an undo instead of an action, so that the notes are
        // checked on the way back too.
        if (*action)
            tracks.perform(action);
        else
            tracks.phrase->getUndoManager()->undo();
        tracks.draw();
        const auto places = getPlaces();
        // Building everything anew must give the same places. A difference means that the action
        // left some representations out of date.
        view->invalidateAllRepresentations();
        EXPECT_EQ(places, getPlaces());
    }
}

// -- Notes and the clipboard

TEST_F(SXArrangementViewTest, CutsCopiesAndPastesNotesOfTheCurrentTrack) {
    SXMelody* melody = tracks.getMelody(2);
    view->selectTrackAtIndex(2);
    const int32_t count = melody->getMelodyNotes()->getCount();
    view->selectOnlyNotes(ZKList::createWithObjects(tracks.getNote(2, 0)));
    EXPECT_EQ(tracks.perform("ZKCut"), "Cutting Notes");
    EXPECT_LT(melody->getMelodyNotes()->getCount(), count);
    view->setCurrentPosition(20);
    EXPECT_EQ(tracks.perform("ZKPaste"), "Pasting Notes");
    // The pasted note lasts about half a second, a quarter note at tempo 120, so it ends near
    // 20.5.
    EXPECT_NEAR(melody->getLastNoteEndTime(), 20.5, 0.1);
    EXPECT_GT(view->getCurrentPosition(), 20);
    // The first undo takes back the paste and the second the cut, which brings the old number of
    // notes back.
    tracks.phrase->getUndoManager()->undo();
    tracks.phrase->getUndoManager()->undo();
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), count);

    tracks.perform("ZKSelectAll");
    // Selecting all takes only the notes of the current track.
    EXPECT_EQ(view->getSelectedNotes()->getCount(), count);
    EXPECT_TRUE(view->validateAction("ZKDelete"_zk));
    EXPECT_EQ(tracks.perform("ZKDelete"), "Deleting Notes");
    EXPECT_EQ(melody->getMelodyNotes()->getCount(), 0);
    // With the notes gone nothing is selected, so deleting is no longer offered.
    EXPECT_FALSE(view->validateAction("ZKDelete"_zk));
}

TEST_F(SXArrangementViewTest, PastesNotesBesideThoseThatTheyWereCopiedFrom) {
    // Without a grid, the pasted notes must land exactly where the position says.
    view->setQuantizeQuanta(SXArrangement::SXDoNotSnap);
    SXMelodyNote* first = tracks.getNote(1, 0);
    // The anchor now lies 0.05 seconds after the start of the note. Pasting by the anchor instead
    // of the start would be off by that much, far more than the 0.001 allowed below.
    first->shiftTimeAnchor(0.05); // it begins softly
    ASSERT_GT(first->getTimeAnchorPlayTime(), first->getStartTime() + 0.04);
    tracks.phrase->addNewTrack();
    tracks.draw();
    view->selectTrackAtIndex(1);
    tracks.perform("ZKSelectAll");
    tracks.perform("ZKCopy");
    view->setCurrentPosition(first->getStartTime()); // as a click on it does
    view->selectTrackAtIndex(4);
    tracks.perform("ZKPaste");
    // Equal counts also ensure that note 0 exists in the new track before it is read.
    ASSERT_EQ(tracks.getMelody(4)->getMelodyNotes()->getCount(), tracks.getMelody(1)->getMelodyNotes()->getCount());
    EXPECT_NEAR(tracks.getNote(4, 0)->getStartTime(), first->getStartTime(), 0.001);
    EXPECT_NEAR(tracks.getMelody(4)->getLastNoteEndTime(), tracks.getMelody(1)->getLastNoteEndTime(), 0.001);
}

TEST_F(SXArrangementViewTest, PastesNotesWhereTheyWereCut) {
    view->setQuantizeQuanta(SXArrangement::SXDoNotSnap);
    tracks.getNote(1, 0)->shiftTimeAnchor(0.05); // it begins softly
    tracks.draw();
    // Start and end are read as plain numbers, because the cut removes the notes that they come
    // from.
    const double start = tracks.getNote(1, 0)->getStartTime();
    const double end = tracks.getMelody(1)->getLastNoteEndTime();
    view->selectTrackAtIndex(1);
    tracks.perform("ZKSelectAll");
    view->setCurrentPosition(start); // as a click on it does
    tracks.perform("ZKCut");
    tracks.perform("ZKPaste");
    EXPECT_NEAR(tracks.getNote(1, 0)->getStartTime(), start, 0.001);
    EXPECT_NEAR(tracks.getMelody(1)->getLastNoteEndTime(), end, 0.001);
}

TEST_F(SXArrangementViewTest, MovesNotesToATrackOfTheirOwnBelowTheLastOne) {
    // Track 3 is the last one, so the action has to add a track below it, make it current and
    // select the moved note there.
    view->selectTrackAtIndex(3);
    view->selectOnlyNotes(ZKList::createWithObjects(tracks.getNote(3, 0)));
    EXPECT_EQ(tracks.perform("SXCutAndPasteSelectionToParallelTrackAction"), "Copying Notes");
    ASSERT_EQ(view->getTrackReps().getCount(), 5);
    EXPECT_EQ(getCurrentTrack(), 4);
    EXPECT_EQ(view->getSelectedNotes()->getFirstObject(), tracks.getNote(4, 0));
}

TEST_F(SXArrangementViewTest, HasOnlyToolsForWholeNotes) {
    // The view knows fewer tools than there are actions: the one for pitch falls back to
    // selecting, and the one for note separation to editing time.
    for (const auto& [action, tool] : {std::pair{"SXSetEditPitchToolAction", SXSelectTool},
                                       {"SXSetEditTimeToolAction", SXEditTimeTool},
                                       {"SXSetNoteSeparationToolAction", SXEditTimeTool},
                                       {"SXSetEditScoreTimeToolAction", SXEditScoreTimeTool},
                                       {"SXSetSelectToolAction", SXSelectTool}}) {
        tracks.perform(action);
        EXPECT_EQ(view->getTool(), tool) << action;
    }
}
