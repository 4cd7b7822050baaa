/*
 * Plays clicks, drags and drops on a sample desktop and checks what the arrangement view makes of
 * them. The fixture's helpers turn a track and note index into a point inside the drawn note, play
 * the gesture there and end the user action, whose undo name many tests compare. Results are read
 * back from the view, the melodies, the time track and the undo manager. Points come from the
 * representations of the notes, so after a change to the melodies the tests draw before they aim
 * again. Pixel distances rest on the scale that the fixture sets.
 */
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "tests/Common/Application/Arrangement/SampleTracks.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Each test gets its own four tracks. They are 80 pixels high with tops at 0, 80, 160 and 240, so
// a fixed y of 100 means track 1 and 200 means track 2.
class SXArrangementViewPointerTest : public testing::Test {
protected:
    SXArrangementViewPointerTest() {
        // With snapping off, a drag moves things by its exact length in pixels. Tests that need
        // the grid turn it on themselves.
        view->setBeatSnapActive(false);
        // The view starts at 66 pixels a second, so this makes 132. At tempo 120 a quarter note
        // lasts half a second, hence 66 pixels.
        view->zoomBy(2, 1, SXZoroView::ZoomsHorizontally); // a quarter note is 66 pixels wide
        tracks.draw();
    }

    // Needs a note that has a representation in the view. The result is in view coordinates and
    // goes stale when the view is zoomed or the note moves.
    ZKRect getBounds(int32_t track, int32_t note) {
        return view->getTrackReps()[track]
            ->findSubRepresentation(tracks.getNote(track, note), SXArrangementNoteRepType)
            ->getBounds();
    }
    /// That far into the note, at half its height.
    ZKPoint inNote(int32_t track, int32_t note, float x) {
        const ZKRect bounds = getBounds(track, note);
        return {bounds.x + x, bounds.y + bounds.height / 2};
    }
    // The modifiers are held from before the press until after the release, then let go so that
    // they can't leak into the next gesture. The returned name of the user action tells which kind
    // of drag the view recognised.
    std::string drag(ZKPoint from, float dx, float dy, uint8_t modifiers = 0) {
        tracks.desktop.holdModifiers(modifiers);
        tracks.desktop.dragPointer(TracksFixture::at(view, from.x, from.y),
                                   TracksFixture::at(view, from.x + dx, from.y + dy));
        tracks.desktop.holdModifiers(0);
        return tracks.endUserAction();
    }
    void click(ZKPoint point, uint8_t modifiers = 0, int count = 1) {
        tracks.desktop.holdModifiers(modifiers);
        tracks.desktop.click(TracksFixture::at(view, point.x, point.y), platform::PointerButton::Left, count);
        tracks.desktop.holdModifiers(0);
        tracks.endUserAction();
    }
    // The indices count within the current melody, so where a drag may change the track, tests
    // check getCurrentMelody as well before they rely on them.
    std::vector<int32_t> getSelection() const {
        std::vector<int32_t> indices;
        for (ZKObject* note : *view->getSelectedNotes())
            indices.push_back(view->getCurrentMelody()->getMelodyNotes()->getIndexOfObject(note));
        return indices;
    }
    int32_t countNotes(int32_t track) const { return tracks.getMelody(track)->getMelodyNotes()->getCount(); }

    // Offsets into a note decide what a drag takes: from 35 pixels in, it moves the selected notes
    // to another track, while from 8 pixels in, it moves the whole melody in time.
    static constexpr float inMiddle = 35;
    static constexpr float atStart = 8;

    // Must be declared before view, which is initialised from it.
    TracksFixture tracks{4};
    SampleTrackView* view = tracks.view;
};

} // namespace

TEST_F(SXArrangementViewPointerTest, SelectsNotesAndTheirTracks) {
    click(inNote(1, 0, inMiddle));
    EXPECT_EQ(view->getCurrentMelody(), tracks.getMelody(1));
    EXPECT_THAT(getSelection(), ElementsAre(0));
    EXPECT_NEAR(view->getCurrentPosition(), tracks.getNote(1, 0)->getStartTime(), 0.01);
    // Shift toggles a single note: this click adds note 2 to the selection, and the next one takes
    // note 0 out again.
    click(inNote(1, 2, inMiddle), platform::ShiftModifier);
    EXPECT_THAT(getSelection(), ElementsAre(0, 2));
    click(inNote(1, 0, inMiddle), platform::ShiftModifier);
    EXPECT_THAT(getSelection(), ElementsAre(2));

    // An empty spot 6 pixels left of the first note and 2 pixels below the top of track 1, so a
    // click there clears the selection and a drag opens a rectangle.
    const ZKPoint besideNotes{getBounds(1, 0).x - 6,
                              static_cast<float>(view->getTrackTop(view->getTrackReps()[1], false)) + 2};
    click(besideNotes);
    EXPECT_THAT(getSelection(), ElementsAre());
    // The rectangle ends 84 pixels right of the left edge of note 0, which is far enough to reach
    // note 1 but not note 2.
    drag(besideNotes, 90, 70);
    EXPECT_THAT(getSelection(), ElementsAre(0, 1));
    // The negative offset starts the drag 3 pixels before the note, so it draws a rectangle
    // instead of moving the note.
    drag(inNote(1, 3, -3), 10, 5, platform::ShiftModifier);
    EXPECT_THAT(getSelection(), testing::Contains(0)) << "a rectangle with Shift adds to the selection";
}

TEST_F(SXArrangementViewPointerTest, OpensNotesInAnEditor) {
    // A double click hands both the melody and the note to the host, which records them for the
    // checks.
    click(inNote(2, 1, inMiddle), 0, 2);
    EXPECT_EQ(view->host.openedMelody, tracks.getMelody(2));
    EXPECT_EQ(view->host.openedNote, tracks.getNote(2, 1));
}

TEST_F(SXArrangementViewPointerTest, TakesNotesToTheNextTrackOnce) {
    const int32_t count = countNotes(1);
    const int32_t countBelow = countNotes(2);
    // With track 2 emptied, any note found there later must have come from the drag.
    tracks.getMelody(2)->removeAllNotes();
    // A track is 80 pixels high, so 39 pixels stay just below the half at 40, while the 45 further
    // down are just above it.
    drag(inNote(1, 1, inMiddle), 0, 39);
    EXPECT_EQ(countNotes(1), count) << "not yet half of a track";
    // The drag starts between 80 and 160, so 170 pixels lead to at least 250, beyond track 2. The
    // notes still go only to the neighbouring track.
    EXPECT_EQ(drag(inNote(1, 1, inMiddle), 0, 170), "Moving Notes");
    EXPECT_LT(countNotes(1), count);
    EXPECT_GT(countNotes(2), 0);
    EXPECT_EQ(view->getCurrentMelody(), tracks.getMelody(2));
    EXPECT_EQ(getSelection().size(), 1U);
    // One undo must take back both halves of the move, the removal above and the insertion below.
    // Track 2 stays empty, as it was before the drag.
    tracks.phrase->getUndoManager()->undo();
    EXPECT_EQ(countNotes(1), count);
    EXPECT_EQ(countNotes(2), 0);

    EXPECT_EQ(drag(inNote(1, 1, inMiddle), 0, 45, platform::ShiftModifier | platform::AltModifier), "Copying Notes");
    EXPECT_EQ(countNotes(1), count) << "these are copies";
    EXPECT_GT(countNotes(2), 0);
    EXPECT_GT(countBelow, 0);
}

TEST_F(SXArrangementViewPointerTest, LeavesNotesWhereTheyWereSungBesideThoseOfTheNextTrack) {
    // An offset of 0.17 seconds makes any pull towards the beats or the neighbouring notes
    // visible, since the final check allows only 0.001.
    tracks.getMelody(1)->moveInTime(0.17, SXQuantaPerQuarterNote); // after the beats on which the others stand
    tracks.draw();
    const ZKRef<SXMelodyNote> note = tracks.getNote(1, 1);
    const double start = note->getTimeAnchorPlayTime();
    const int32_t count = countNotes(1);
    drag(inNote(1, 1, inMiddle), 0, 170);
    EXPECT_LT(countNotes(1), count);
    // These two checks must stop the test on failure, because the next line uses the first
    // selected index as an index into track 2.
    ASSERT_EQ(view->getCurrentMelody(), tracks.getMelody(2));
    ASSERT_EQ(getSelection().size(), 1U);
    EXPECT_NEAR(tracks.getNote(2, getSelection()[0])->getTimeAnchorPlayTime(), start, 0.001);
    tracks.phrase->getUndoManager()->undo();
    EXPECT_EQ(countNotes(1), count);
}

TEST_F(SXArrangementViewPointerTest, LeavesAPauseWithItsNote) {
    SXMelody* melody = tracks.getMelody(1);
    // Puts a foreign note on the pasteboard first. If moving a pause pasted whatever lies there,
    // the count of track 2 would grow.
    melody->copyNotesToPasteboard(ZKList::createWithObjects(tracks.getNote(1, 0)));
    tracks.getNote(1, 3)->_setNoteType(SXMelodyNote::Silence);
    tracks.draw();
    const int32_t count = countNotes(1);
    const int32_t countBelow = countNotes(2);
    const int32_t trackCount = tracks.phrase->getTracks()->getCount();
    drag(inNote(1, 3, inMiddle), 0, 170);
    EXPECT_EQ(countNotes(1), count);
    EXPECT_EQ(countNotes(2), countBelow) << "nor what was copied some time ago";
    EXPECT_EQ(tracks.phrase->getTracks()->getCount(), trackCount);
}

TEST_F(SXArrangementViewPointerTest, TakesTheMelodyAlongByTheStartOfANote) {
    // At 132 pixels a second, 60 pixels are 0.45 seconds and snap back to 0, 150 are 1.14 and land
    // on 1, 560 are 4.24 and land on 4, and -300 are -2.27 and land on -2. Without snapping, 100
    // pixels stay 0.76 seconds.
    const struct {
        bool snaps;
        int32_t quanta;
        float distance;
        double seconds;
    } cases[] = {{false, 3072, 100, 100 / 132.0},
                 {true, 3072, 60, 0},
                 {true, 3072, 150, 1},
                 {true, -1, 560, 4},
                 {true, -1, -300, -2}};
    for (const auto& [snaps, quanta, distance, seconds] : cases) {
        view->setBeatSnapActive(snaps);
        view->setQuantizeQuanta(quanta);
        view->scrollToTime(SXZoroView::AtLeft, 0);
        const double start = tracks.getNote(1, 0)->getStartTime();
        const std::string undoName = drag(inNote(1, 1, atStart), distance, 0);
        EXPECT_NEAR(tracks.getNote(1, 0)->getStartTime() - start, seconds, 0.02) << quanta << " " << distance;
        // Where the melody is expected to stay, there is no move whose name could be checked or
        // that could be undone.
        if (seconds == 0)
            continue;
        EXPECT_EQ(undoName, "Moving Melody");
        tracks.phrase->getUndoManager()->undo();
        EXPECT_NEAR(tracks.getNote(1, 0)->getStartTime(), start, 0.001);
        tracks.draw();
    }
}

TEST_F(SXArrangementViewPointerTest, KeepsTheMelodyBelowThePointerWhereBarsOrBeatsDiffer) {
    SXTimeTrack* timeTrack = tracks.phrase->getTimeTrack();
    // Bars now start at 2, 4, 5.5 and 8.5 seconds: three quarters at tempo 120 take 1.5 seconds,
    // and three at tempo 60 take 3.
    timeTrack->toggleBarPositionAtTime(false, 4);
    timeTrack->setSignatureNumeratorAt(timeTrack->getLastBarPosition(), 3);
    timeTrack->toggleBarPositionAtTime(false, 5.5);
    timeTrack->setTempoOfBarPosition(timeTrack->getLastBarPosition(), 60, true);
    view->zoomBy(0.5, 1, SXZoroView::ZoomsHorizontally);
    view->scrollToTime(SXZoroView::AtLeft, 0);
    tracks.draw();
    view->setBeatSnapActive(true);
    constexpr int32_t bars = -1;
    // The four moves form a chain in which each starts where the last one ended. It closes at 2.0,
    // so the second grid begins from the same state as the first.
    for (const int32_t grid : {bars, SXQuantaPerQuarterNote})
        for (const auto& [from, to] : {std::pair(2.0, 5.5), {5.5, 4.0}, {4.0, 8.5}, {8.5, 2.0}}) {
            view->setQuantizeQuanta(grid);
            ASSERT_NEAR(tracks.getNote(1, 0)->getStartTime(), from, 0.02);
            const float distance = view->getXForTime(to) - view->getXForTime(from);
            // Dragging 5 pixels too far, about 0.08 seconds at this scale, leaves it to the grid
            // to pull the melody back to the exact bar. The grip is 4 pixels in, as notes are now
            // half as wide.
            drag(inNote(1, 0, 4), distance + (to > from ? 5.0F : -5.0F), 0);
            EXPECT_NEAR(tracks.getNote(1, 0)->getStartTime(), to, 0.02) << grid << " from " << from;
        }
}

// Then the song gets more bars on its left, and what is seen moves within the view.
TEST_F(SXArrangementViewPointerTest, KeepsTheMelodyBelowThePointerThatIsDraggedFarBeforeTheSong) {
    const int32_t last = countNotes(1) - 1;
    const double start = tracks.getNote(1, last)->getStartTime();
    view->scrollToTime(SXZoroView::AtLeft, start - 4);
    // The pixels between the left edge of the view and the last note. The first drag thus leaves
    // that note 20 pixels from the edge, and the second moves it by only 12.
    const auto room = static_cast<int>(getBounds(1, last).x - view->getVisibleRect().x);
    for (const int distance : {20 - room, -12}) {
        const ZKPoint place = inNote(1, last, atStart);
        const platform::PixelPoint from = TracksFixture::at(view, place.x, place.y);
        // Moves and release are queued before the press so that they are waiting when it comes.
        // The lambdas copy their values, because step changes with the loop and is gone after it.
        for (int step = 1; step <= 4; ++step)
            tracks.desktop.later([=, this] { tracks.desktop.movePointer({from.x + distance * step / 4, from.y}); });
        tracks.desktop.later([=, this] { tracks.desktop.release({from.x + distance, from.y}); });
        tracks.desktop.press(from);
        tracks.endUserAction();
        EXPECT_NEAR(tracks.getNote(1, last)->getStartTime() - start, distance / view->getPixelsPerSecond(), 0.02)
            << distance;
        tracks.phrase->getUndoManager()->undo();
        tracks.draw();
    }
}

TEST_F(SXArrangementViewPointerTest, FindsPlacesBetweenTheBeatsForAMelodyThatIsDraggedThere) {
    view->setQuantizeQuanta(SXQuantaPerQuarterNote);
    const int32_t quanta = tracks.getNote(1, 0)->getCurrentScorePositionQuanta();
    // 33 pixels are half a quarter note. Snapping is off, so the score position must follow to the
    // half beat although the grid is set to quarters.
    drag(inNote(1, 1, atStart), 33, 0);
    EXPECT_EQ(tracks.getNote(1, 0)->getCurrentScorePositionQuanta(), quanta + SXQuantaPerQuarterNote / 2);
}

TEST_F(SXArrangementViewPointerTest, TakesTheMelodyBackWhenThePointerHasFirstGoneDown) {
    SXMelodyNote* note = tracks.getNote(1, 0);
    const double start = note->getStartTime();
    const int32_t quanta = note->getCurrentScorePositionQuanta();
    const ZKPoint from = inNote(1, 1, atStart);
    // The pointer first goes 10 pixels straight down and only then 100 to the right. The early
    // vertical step must not keep the drag from becoming a move in time.
    const platform::PixelPoint below = TracksFixture::at(view, from.x, from.y + 10);
    const platform::PixelPoint later = TracksFixture::at(view, from.x + 100, from.y + 10);
    tracks.desktop.later([&] { tracks.desktop.movePointer(below); });
    tracks.desktop.later([&] { tracks.desktop.movePointer(later); });
    tracks.desktop.later([&] { tracks.desktop.release(later); });
    tracks.desktop.press(TracksFixture::at(view, from.x, from.y));
    EXPECT_EQ(tracks.endUserAction(), "Moving Melody");
    EXPECT_NEAR(note->getStartTime() - start, 100 / 132.0, 0.02);
    EXPECT_NE(note->getCurrentScorePositionQuanta(), quanta);

    tracks.phrase->getUndoManager()->undo();
    EXPECT_NEAR(note->getStartTime(), start, 0.001);
    // Undo has to restore the place in the score as well as the time, which are checked
    // separately.
    EXPECT_EQ(note->getCurrentScorePositionQuanta(), quanta);
}

TEST_F(SXArrangementViewPointerTest, ScrollsAndZoomsWithTheCommandKey) {
    const ZKPoint place = inNote(1, 1, inMiddle);
    const ZKRect before = view->getVisibleRect();
    drag(place, -60, 0, platform::ControlModifier);
    // The content follows the pointer, so dragging 60 pixels to the left scrolls 60 to the right.
    // The drag began on a note, yet must not select it.
    EXPECT_EQ(view->getVisibleRect().x, before.x + 60);
    EXPECT_THAT(getSelection(), ElementsAre());

    const double time = view->getTimeAtX(place.x);
    const float pointer = place.x - view->getVisibleRect().x;
    drag(place, 100, 0, platform::ControlModifier | platform::AltModifier);
    // Each pixel multiplies the scale by 1.005, so 100 pixels give a factor of about 1.65 and some
    // 217 pixels a second.
    EXPECT_NEAR(view->getPixelsPerSecond(), 132 * std::pow(1.005F, 100), 1);
    EXPECT_NEAR(view->getXForTime(time) - view->getVisibleRect().x, pointer + 100, 3) << "it stays below the pointer";

    const float x = view->getVisibleRect().x + 200;
    drag({x, 100}, 0, 30, platform::ControlModifier | platform::AltModifier);
    // At y 100 the pointer is over track 1, whose height grows from 80 to 110. Track 0 keeps its
    // 80, so track 2 starts at 190.
    EXPECT_EQ(view->getTrackReps()[1]->getTrackHeight(), 110);
    EXPECT_EQ(view->getTrackTop(view->getTrackReps()[2], false), 190);
    // 110 less 90 would leave 20 pixels, so the smallest height takes over.
    drag({x, 100}, 0, -90, platform::ControlModifier | platform::AltModifier);
    EXPECT_EQ(view->getTrackReps()[1]->getTrackHeight(), SXArrangementView::smallestTrackHeight);
}

TEST_F(SXArrangementViewPointerTest, ChangesTheTempoByDraggingBeats) {
    SXTimeTrack* timeTrack = tracks.phrase->getTimeTrack();
    // The place is computed anew at each call, so it follows the beat when the tempo has changed.
    // An offset of 3 pixels still catches the beat, and one of 5 misses it.
    const auto atBeat = [&](int32_t beat, float offset) {
        return ZKPoint{view->getXForTime(timeTrack->getTimeForQuanta(beat * 3072)) + offset, 310};
    };
    drag(atBeat(2, 3), 33, 0);
    EXPECT_NEAR(timeTrack->getTempoAtTime(0), 120, 0.01) << "nobody has asked for it";
    view->setEditsTimeTrack(true);
    drag(atBeat(2, 5), 33, 0);
    EXPECT_NEAR(timeTrack->getTempoAtTime(0), 120, 0.01) << "beside the beat";
    const double start = tracks.getNote(0, 2)->getStartTime();
    // Moving the beat 33 pixels, a quarter of a second, to the right gives the same beats more
    // time, so the tempo falls. The notes keep their times unless the host asks to adapt them, as
    // it does below.
    EXPECT_EQ(drag(atBeat(2, 3), 33, 0), "Changing Tempo");
    EXPECT_LT(timeTrack->getTempoAtTime(0), 110);
    EXPECT_NEAR(tracks.getNote(0, 2)->getStartTime(), start, 0.001);

    tracks.phrase->getUndoManager()->undo();
    EXPECT_NEAR(timeTrack->getTempoAtTime(0), 120, 0.01);
    view->host.adaptsNotes = true;
    drag(atBeat(2, 3), 33, 0);
    EXPECT_GT(tracks.getNote(0, 2)->getStartTime(), start + 0.1) << "the notes follow";
}

TEST_F(SXArrangementViewPointerTest, TakesASoundThatIsDroppedOnATrack) {
    const int32_t count = countNotes(2);
    const auto files = std::make_shared<platform::TransferData>();
    files->setFiles({SampleTunes::getPath(0)});
    const ZKPoint point{view->getXForTime(20), 200};
    // Scrolls until the drop point lies inside the view, 200 pixels from its left edge.
    view->scrollRectToVisible({point.x - 200, 0, view->getVisibleRect().width, 10});
    EXPECT_EQ(tracks.desktop.dropFromOutside(TracksFixture::at(view, point.x, point.y), files),
              platform::CopyDragOperation);
    EXPECT_GT(countNotes(2), count);
    EXPECT_NEAR(tracks.getMelody(2)->getLastNoteEndTime(), 24, 0.3);
    // Four tracks end at 320, so y 330 is below the last one and the drop is refused.
    EXPECT_EQ(tracks.desktop.dropFromOutside(TracksFixture::at(view, point.x, 330), files), platform::NoDragOperation);
}

TEST_F(SXArrangementViewPointerTest, ShowsADraggedSoundOnTheTrackBelowThePointer) {
    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    // The drag pasteboard is shared, so it is emptied before and after the test to keep the
    // contents of one test out of another.
    pasteboard->clearContents();
    pasteboard->setObjectForType(pathOf(SampleTunes::getPath(0)), "ZKPosixPathPboardType"_zk);
    pasteboard->setObjectForType("0.5,1.5"_zk, "SXTimeRangePBoardType"_zk);
    const ZKRef<ZKDraggingInfo> info = ZKNew<ZKDraggingInfo>();
    const ZKPoint place = view->convertPointToRootView({view->getXForTime(1), 100});
    info->setDraggingInfo(ZKDraggingInfo::Copy, place.x, place.y, pasteboard, tracks.window);
    EXPECT_EQ(view->dragUpdated(info), ZKDraggingInfo::Copy);
    tracks.keepPicture("arrangement-drop");
    // The pointer at y 100 is over track 1, so the rectangle snaps to the top of that track at 80.
    EXPECT_EQ(view->getDropRectAtPoint({0, 0, 50, 100}, {view->getXForTime(1), 100}).y, 80);
    view->dragExited(info);
    pasteboard->clearContents();
}
