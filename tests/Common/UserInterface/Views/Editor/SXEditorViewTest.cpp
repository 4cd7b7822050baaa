/*
 * Checks what the editor view shows and where: zoom, scrolling, size, tracks, and how selected
 * notes follow the tone scale. Most tests note a place on the screen or some pitches, change one
 * thing, and compare. Drawing, queued notifications and the end of a user action don't come by
 * themselves here, so tests call for them before they measure or undo. The view has a copy of the
 * phrase's tone scale and must be told of each change, even one made by undo.
 */
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "tests/Common/UserInterface/Views/SampleEditorView.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXEditorViewTest : EditorFixture, Test {
    // Around everything the current melody shows, in the view's coordinates, so that it compares
    // directly with its bounds and visible rectangle.
    ZKRect getNotesRect() const {
        ZKRect rect;
        for (ZTDisplayRep* representation : view->getCurrentRepresentation()->getSubRepresentations())
            rect = ZKUnionRect(rect, representation->getBounds());
        return rect;
    }
    /// What the middle of the window shows.
    double getMiddleTime() const { return view->getTimeAtX(view->getVisibleRect().x + windowWidth / 2); }
    float getMiddleCents() const { return view->getCentsAtY(view->getVisibleRect().y + windowHeight / 2); }
    // Whoever calls this has to pass the melody to releaseNotes() at the end of the test.
    SXMelody* addTrackWithNotes() {
        SXMelody* melody = sample.phrase->addNewTrack()->getMelody();
        const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
        waveSegment->initFromDetectedSourceWave(SampleSourceWave::make(2));
        waveSegment->insertIntoMelodyAtTime(melody, nullptr, 0);
        return melody;
    }
};

/// A score, perhaps.
class SampleSecondaryView : public SXSecondaryView {
public:
    void showMelody(SXMelody* shownMelody) override { melody = shownMelody; }

    // The last one it was told to show, null once there is none.
    SXMelody* melody = nullptr;
};

} // namespace

TEST_F(SXEditorViewTest, FitsAPhraseIntoTheWindow) {
    const ZKRect notes = getNotesRect();
    const ZKRect visibleRect = view->getVisibleRect();
    // The notes begin 50 pixels from the left edge, take four fifths of the width and are centred
    // vertically.
    EXPECT_NEAR(notes.x, visibleRect.x + 50, 1);
    EXPECT_NEAR(notes.width, 0.8 * windowWidth, 2);
    EXPECT_NEAR(notes.y + notes.height / 2, visibleRect.y + visibleRect.height / 2, 1);
    EXPECT_TRUE(ZKRectContainsRect(visibleRect, notes));
    keepPicture("SXEditorView");
}

TEST_F(SXEditorViewTest, ZoomsAroundTheMiddleOrThePlayPosition) {
    // Makes room between the limits of the vertical scale before the loop.
    view->zoomBy(1, 0.5F, SXEditorView::ZoomsVertically);
    const auto getPlacesOnScreen = [&] {
        const ZKRect visibleRect = view->getVisibleRect();
        const float playX = view->getPlayPositionX() - visibleRect.x;
        return std::pair{playX, playX >= 0 && playX < windowWidth};
    };
    // The factors build on each other. Those of 100 and 0.001 run into the limits checked at the
    // end of the loop.
    for (const float factor : {2.0F, 0.25F, 100.0F, 0.001F, 20.0F}) {
        view->scrollRectToVisible({view->getXForTime(1), view->getVisibleRect().y, windowWidth, windowHeight});
        const double time = getMiddleTime();
        const float cents = getMiddleCents();
        // Must be read before zooming, since the zoom decides by it what to keep in place.
        const auto [playX, isPlayPositionSeen] = getPlacesOnScreen();
        view->zoomBy(factor, 1 / factor, SXEditorView::ZoomsHorizontally | SXEditorView::ZoomsAroundCenter);
        // At the left end the view can't scroll any further, so neither place can be kept there.
        if (view->getVisibleRect().x > 0) {
            // Only one of these two checks counts in each round. If the play position was in
            // sight, it keeps its x. If not, the middle keeps its time. The other check compares a
            // value with itself.
            EXPECT_NEAR(isPlayPositionSeen ? getPlacesOnScreen().first : playX, playX, 0) << factor;
            EXPECT_NEAR(isPlayPositionSeen ? time : getMiddleTime(), time, 1 / view->getPixelsPerSecond()) << factor;
        }
        // The tolerance is one and a half pixels, expressed in cents.
        EXPECT_NEAR(getMiddleCents(), cents, 1.5F / view->getPixelsPerCent()) << factor;
        EXPECT_THAT(view->getPixelsPerSecond(), AllOf(Ge(10), Le(750)));
        EXPECT_THAT(view->getPixelsPerCent(), AllOf(Ge(0.0699F), Le(1.5F)));
    }
}

TEST_F(SXEditorViewTest, ShowsTheSamePitchesOnceItsWindowFillsTheScreenNoLonger) {
    const auto setHeight = [&](float height) {
        // The clip view gets its new height first, and then fits the document into it.
        clipView->setEnclosingFrame({0, 0, windowWidth, height});
        clipView->reflectDocumentViewFrame();
    };
    // Fractions of the way the view can scroll: near the top, in the middle and near the bottom.
    for (const float place : {0.1F, 0.5F, 0.9F})
        for (const bool isEditedMeanwhile : {false, true}) {
            clipView->scrollToPointAndUpdateScrollers({0, place * (view->getBounds().height - windowHeight)});
            const float cents = getMiddleCents();
            setHeight(2100);
            // An edit computes the frame anew while the window is large, and that must not lose
            // the place to return to.
            if (isEditedMeanwhile)
                view->updateFrameToContent();
            setHeight(windowHeight);
            EXPECT_NEAR(getMiddleCents(), cents, 1.5F / view->getPixelsPerCent()) << place;
        }
}

// A new detection may do both.
TEST_F(SXEditorViewTest, GoesOnShowingTheSameTimesWhenNotesAndBarsMove) {
    const auto getLeftTime = [&] { return view->getTimeAtX(view->getVisibleRect().x); };
    const double time = getLeftTime();
    const float originX = view->getOriginX();
    sample.phrase->getTimeTrack()->setStartTime(9);
    // Three octaves up, while the bars get a new start time as well.
    sample.melody->moveNotesPitch(ZKList::createWithList(sample.melody->getMelodyNotes()), 3600, 0, false, nullptr, 0);
    view->revealAllPitches();
    // If the origin had stayed, the times at the left edge would have stayed without any effort.
    ASSERT_NE(view->getOriginX(), originX);
    EXPECT_NEAR(getLeftTime(), time, 2 / view->getPixelsPerSecond());
    EXPECT_TRUE(ZKRectContainsRect(view->getVisibleRect(), getNotesRect()));
}

TEST_F(SXEditorViewTest, ZoomsByActionsAndByTheWheel) {
    const float pixelsPerSecond = view->getPixelsPerSecond();
    const float pixelsPerCent = view->getPixelsPerCent();
    perform("ZKZoomInHorizontally");
    EXPECT_GT(view->getPixelsPerSecond(), pixelsPerSecond * 1.1F);
    EXPECT_EQ(view->getPixelsPerCent(), pixelsPerCent);
    perform("ZKZoomOutHorizontally");
    // Zooming out takes back exactly one step of zooming in.
    EXPECT_NEAR(view->getPixelsPerSecond(), pixelsPerSecond, 0.1);
    perform("ZKZoomInVertically");
    EXPECT_GT(view->getPixelsPerCent(), pixelsPerCent * 1.1F);

    // The wheel zooms only with these keys held. They are released right after it, so that they
    // affect no later event.
    desktop.holdModifiers(platform::ControlModifier | platform::AltModifier);
    desktop.turnWheel({500, 300}, -3);
    desktop.holdModifiers(0);
    EXPECT_LT(view->getPixelsPerSecond(), pixelsPerSecond);
}

TEST_F(SXEditorViewTest, GoesBackToTheScalesBeforeTheLastZoom) {
    const float pixelsPerSecond = view->getPixelsPerSecond();
    const float pixelsPerCent = view->getPixelsPerCent();
    view->zoomBy(3, 2, 0);
    // Returns to the scales from before zoomBy(), which had made them 3 and 2 times as large.
    view->restoreFittedZoom();
    EXPECT_NEAR(view->getPixelsPerSecond(), pixelsPerSecond, 0.01);
    EXPECT_NEAR(view->getPixelsPerCent(), pixelsPerCent, 0.001);
}

TEST_F(SXEditorViewTest, FillsTheWindowWithARectangle) {
    // Two seconds wide, beginning at 1. Filling the window with them takes half its width for each
    // second.
    const ZKRect rect{view->getXForTime(1), view->getVisibleRect().y, view->getPixelsPerSecond() * 2, 10};
    view->zoomToRect(rect, false);
    EXPECT_NEAR(view->getTimeAtX(view->getVisibleRect().x), 1, 0.01);
    EXPECT_NEAR(view->getPixelsPerSecond(), windowWidth / 2, 0.1);
    // An empty rectangle has no width to divide by and leaves the scale alone.
    view->zoomToRect({}, false);
    EXPECT_NEAR(view->getPixelsPerSecond(), windowWidth / 2, 0.1) << "nothing to see there";
}

TEST_F(SXEditorViewTest, KeepsItsSizeWhereverItIsScrolled) {
    view->zoomBy(2, 4, 0);
    const ZKRect bounds = view->getBounds();
    // The top, a place between and the lowest one possible. The size must come from the content,
    // not from what is in sight.
    for (const float y : {0.0F, 400.0F, bounds.height - windowHeight}) {
        clipView->scrollToPoint({100, y});
        view->updateFrameToContent();
        EXPECT_EQ(view->getBounds(), bounds) << y;
    }
}

TEST_F(SXEditorViewTest, GrowsWithNotesThatLeaveItAndKeepsThemInPlace) {
    const float x = view->getXForTime(1) - view->getVisibleRect().x;
    SXMelodyNote* note = sample.getNote(0);
    // 90 semitones up, far beyond what the view has room for.
    note->_setPitchOffset(note->getPitchOffset() + 9000);
    note->invalidateRepresentations();
    draw();
    EXPECT_TRUE(ZKRectContainsRect(view->getBounds(), getNotesRect()));
    // The view has grown, so its scroll position must make up for any shift of its contents.
    EXPECT_NEAR(view->getXForTime(1) - view->getVisibleRect().x, x, 1);
}

TEST_F(SXEditorViewTest, GrowsWithNotesThatADragHasMovedOutOfSight) {
    // The second round has the release throw. Even then the drag must be over for the view, or it
    // would not grow for the note.
    for (const bool fails : {false, true}) {
        view->failsAtRelease = fails;
        const ZKPoint place{view->getVisibleRect().x + 5, view->getVisibleRect().y + 5};
        view->mouseDown(place, 0, 1);
        SXMelodyNote* note = sample.getNote(0);
        // Moves the note while the button is down. The second round adds another 9000 cents to
        // those of the first.
        note->_setPitchOffset(note->getPitchOffset() + 9000);
        note->invalidateRepresentations();
        if (fails)
            EXPECT_THROW(view->mouseUp(place, 0), ZKException*);
        else
            view->mouseUp(place, 0);
        draw();
        EXPECT_TRUE(ZKRectContainsRect(view->getBounds(), getNotesRect())) << fails;
    }
}

TEST_F(SXEditorViewTest, KeepsTheFirstBarInPlaceWhenBarsBecomeLonger) {
    view->zoomBy(1.6F, 1, SXZoroView::ZoomsHorizontally);
    const auto getPlaceOnScreen = [&] {
        // The view hears of changed bars through queued notifications. Without firing them, the
        // place would be measured before it has reacted.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        draw();
        return view->getXForTime(0) - view->getVisibleRect().x;
    };
    // The x of time 0 within the whole view, which is the room before the first bar.
    // getPlaceOnScreen() subtracts the scroll position from it.
    const float leadIn = view->getXForTime(0);
    const float place = getPlaceOnScreen();
    view->performActionWithValue(ZKAction::actionWithName("SXArrTakeHalfTempoAndStretchAction"_zk), 0, nullptr);
    // Closes the step, so that the undo below takes back just this action.
    endUserAction();
    // Must be exact: at half the tempo a bar takes twice the time, the room before the first one
    // grows, and the view has to scroll by the same amount.
    EXPECT_EQ(getPlaceOnScreen(), place);
    EXPECT_GT(view->getXForTime(0), leadIn) << "there is room for a bar before it";
    sample.phrase->getUndoManager()->undo();
    EXPECT_EQ(getPlaceOnScreen(), place);
}

TEST_F(SXEditorViewTest, ShowsAfterAnEditWhatAFullDrawingWouldShow) {
    view->shownTypes = {SXEditorNoteRepType, SXEditorNoteSeparatorRepType, SXEditorNoteFormTransRepType};
    view->updateRepresentationTypes();
    // Draws only what is marked as changed, then reads the whole window.
    const auto getPixels = [&] {
        draw();
        std::vector<platform::Color> pixels;
        for (int y = 0; y < static_cast<int>(windowHeight); ++y)
            for (int x = 0; x < static_cast<int>(windowWidth); ++x)
                pixels.push_back(window->getRootView()->getPlatformWindow()->picture().pixel(x, y));
        return pixels;
    };
    // An edge that is drawn over itself may become darker by a shade.
    const auto isAlike = [](platform::Color color, platform::Color other) {
        constexpr int shade = 64;
        // Compares the three colour channels one by one, as their sum could hide a change of hue.
        for (const int channel : {0, 8, 16})
            if (std::abs(static_cast<int>(color >> channel & 255) - static_cast<int>(other >> channel & 255)) > shade)
                return false;
        return true;
    };
    const ZKRef<ZKList> notes = ZKList::createWithObjects(sample.getNote(1), sample.getNote(4));
    const std::function<void()> edits[] = {
        [&] { sample.melody->moveNotesPitch(notes, -300, 0, false, nullptr, 0); },
        [&] {
            // The setter alone doesn't tell the melody, so notesDidChange() has to follow.
            for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
                note->_setFormant(400);
            sample.melody->notesDidChange(ZKList::createWithList(notes), SXFormantChange);
        },
    };
    for (const auto& edit : edits) {
        // Finishes all pending drawing, so that the next one is due to the edit alone.
        getPixels();
        edit();
        const std::vector<platform::Color> pixels = getPixels();
        // Now everything is drawn anew, and this has to look like the partial drawing before.
        view->invalidateAllRepresentations();
        EXPECT_TRUE(std::ranges::equal(getPixels(), pixels, isAlike));
    }
}

TEST_F(SXEditorViewTest, ShowsTheMelodiesOfAllTracksWithNotes) {
    const ZKRect visibleRect = view->getVisibleRect();
    view->setArrangement(sample.phrase);
    EXPECT_EQ(view->getVisibleRect(), visibleRect) << "the same phrase again changes nothing";

    SXMelody* second = addTrackWithNotes();
    SXMelody* third = addTrackWithNotes();
    // A track without notes, which is not among the three shown.
    sample.phrase->addNewTrack();
    // The same phrase is set again for the view to take in the new tracks.
    view->setArrangement(sample.phrase);
    EXPECT_EQ(view->getShownMelodies()->getCount(), 3);

    // Through all of them, in both directions.
    view->showMelodyOfTrack(1);
    EXPECT_EQ(view->getCurrentMelody(), second);
    view->selectPreviousTrack();
    EXPECT_EQ(view->getCurrentMelody(), sample.melody);
    // From the first one back to the last, as the order is a ring.
    view->selectPreviousTrack();
    EXPECT_EQ(view->getCurrentMelody(), third);
    view->selectNextTrack();
    EXPECT_EQ(view->getCurrentMelody(), sample.melody);
    // Asked for by its index, the empty track joins the others and makes four.
    view->showMelodyOfTrack(3);
    EXPECT_EQ(view->getCurrentMelody(), sample.phrase->getTrackAtIndex(3)->getMelody()) << "empty, but shown";
    // There is no track 4, so nothing is added.
    view->showMelodyOfTrack(4);
    EXPECT_EQ(view->getShownMelodies()->getCount(), 4);

    view->setArrangement(nullptr);
    EXPECT_EQ(view->getShownMelodies()->getCount(), 0);
    releaseNotes(second);
    releaseNotes(third);
}

TEST_F(SXEditorViewTest, ShowsTheCurrentMelodyBesideItToo) {
    const ZKRef<SampleSecondaryView> score = ZKNew<SampleSecondaryView>();
    view->setSecondaryView(score);
    sample.phrase->addNewTrack();
    view->showMelodyOfTrack(1);
    EXPECT_EQ(score->melody, sample.phrase->getTrackAtIndex(1)->getMelody());
    view->showMelodyOfTrack(0);
    EXPECT_EQ(score->melody, sample.melody);
    // With nothing left to show, the other view has to let go of its melody too.
    view->removeAllRepresentations();
    EXPECT_EQ(score->melody, nullptr);
}

TEST_F(SXEditorViewTest, MovesSelectedNotesIntoAnotherKey) {
    sample.melody->_setNotesHaveTonalMeaning(true);
    view->setPitchSnapMode(SXPitchModeRelativeScale);
    select({0, 2}); // C and D
    // Key 3 is E flat. C and D belong to its major scale as well, so both stay at 6000 and 6200,
    // though they are selected.
    view->takeKeyFromRuler(3, false);
    endUserAction();
    EXPECT_THAT(getPitches(), ElementsAre(6000, 6100, 6200, _, 6400, 6500, 6600, _));
    EXPECT_EQ(view->getEditorToneScale()->getKeyBaseNote(), 3);
    sample.phrase->getUndoManager()->undo();
    EXPECT_EQ(view->getEditorToneScale()->getKeyBaseNote(), 0);
    select({});
    // With nothing selected, choosing G leaves the step just undone in place, and redo still leads
    // to E flat.
    view->takeKeyFromRuler(7, false);
    sample.phrase->getUndoManager()->redo();
    EXPECT_EQ(view->getEditorToneScale()->getKeyBaseNote(), 3);
    sample.phrase->getUndoManager()->undo();
}

TEST_F(SXEditorViewTest, KeepsTheStepsOfSelectedNotesInAnotherTuning) {
    // C major without its A. Zeros stand for the silences, which are skipped.
    const std::vector<int> inC = {6000, 6200, 6400, 0, 6500, 6700, 7100, 0};
    for (int32_t index = 0; index < 8; ++index)
        if (inC[static_cast<size_t>(index)] > 0)
            sample.getNote(index)->_setPitchOffset(
                static_cast<float>(inC[static_cast<size_t>(index)] - getPitches()[static_cast<size_t>(index)]));
    endUserAction();
    view->setPitchSnapMode(SXPitchModeRelativeScale);
    select({0, 1, 2, 4, 5, 6});
    const auto expectNotes = [&](int c, int d, int e, int f, int g, int b) {
        EXPECT_THAT(getPitches(), ElementsAre(c, d, e, _, f, g, b, _));
    };
    for (const bool keepsChromaticNotes : {true, false}) {
        SCOPED_TRACE(keepsChromaticNotes);
        SXSettings::keepsChromaticNotes.set(keepsChromaticNotes);
        ZTToneScale* toneScale = sample.phrase->getToneScale();
        // Selected notes keep their cents at each of these, even at 415 Hz, which is 101 cents
        // below 440. Steps that small in between must not add up to a move either.
        for (const float hertz : {420.0F, 416.0F, 415.0F}) { // he listens to an old recording
            toneScale->setTuningForReferenceFrequency(69, hertz);
            view->toneScaleDidChange();
            expectNotes(6000, 6200, 6400, 6500, 6700, 7100);
        }
        // Only one step for all three frequencies, so that a single undo takes them back together.
        endUserAction();
        toneScale->setKeyFromScale(7); // G major
        view->toneScaleDidChange();
        endUserAction();
        // In G major F becomes F#, and now the lower tuning counts for all: 6500 + 100 - 101 =
        // 6499, and C goes from 6000 to 5899.
        expectNotes(5899, 6099, 6299, 6499, 6599, 6999);
        // The first undo takes back the key and the notes it moved, the second one the tuning, so
        // the next round begins as this one did.
        sample.phrase->getUndoManager()->undo();
        view->toneScaleDidChange();
        expectNotes(6000, 6200, 6400, 6500, 6700, 7100);
        sample.phrase->getUndoManager()->undo();
        view->toneScaleDidChange();
    }
    // The setting is shared by the whole program and would otherwise reach other tests.
    SXSettings::keepsChromaticNotes.set(true);
}

TEST_F(SXEditorViewTest, LeavesNotesToUndoThatTakesTheScaleBack) {
    sample.melody->_setNotesHaveTonalMeaning(true);
    view->setPitchSnapMode(SXPitchModeRelativeScale);
    select({0, 2}); // C and D
    const auto pitches = getPitches();
    sample.phrase->getToneScale()->setKeyFromScale(11); // B major
    view->toneScaleDidChange();
    // Puts the scale and the notes that moved with it into one step.
    endUserAction();
    const auto otherPitches = getPitches();
    EXPECT_NE(otherPitches, pitches);
    ZKUndoManager* undoManager = sample.phrase->getUndoManager();
    undoManager->undo();
    // Undo has already put the notes back. The view learns of the old scale only here, and must
    // not move them a second time.
    view->toneScaleDidChange();
    EXPECT_EQ(getPitches(), pitches);
    undoManager->redo();
    // The same holds for redo, which brings both the scale and the moved notes.
    view->toneScaleDidChange();
    EXPECT_EQ(getPitches(), otherPitches);
    undoManager->undo();
}

TEST_F(SXEditorViewTest, TakesTheScaleOfItsPhrase) {
    ZTToneScale* toneScale = sample.phrase->getToneScale();
    toneScale->_setTuningOffset(30);
    view->toneScaleDidChange();
    EXPECT_EQ(view->getEditorToneScale()->getTuningOffset(), 30);
    EXPECT_NE(view->getEditorToneScale(), toneScale) << "its own copy";
    // The scale lies 30 cents higher now, so the same place reads 30 cents lower.
    EXPECT_NEAR(view->getCentsAtY(view->getOriginY()), -30, 0.01);
}
