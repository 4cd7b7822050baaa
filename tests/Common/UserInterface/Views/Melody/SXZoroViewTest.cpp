/*
 * Checks how the view turns time into pixels, which grid and tool it settles on, and how it
 * answers changes to the phrase made elsewhere. Most expectations are worked out from 66 pixels a
 * second, a clip view 400 wide, bars of 2 s and 3072 quanta to a quarter note of 0.5 s. Tests that
 * change the scale set the field directly, so those that read the bounds of notes must invalidate
 * the representations first.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "tests/Common/UserInterface/Views/SampleNoteView.h"

#include <gmock/gmock.h>

namespace {

struct SXZoroViewTest : NoteViewFixture, testing::Test {
    float scrollX() const { return clipView->getScrollPosition().x; }
};

} // namespace

// -- Axis of time

TEST_F(SXZoroViewTest, ScrollsToTimes) {
    struct Case {
        int32_t place;
        float x; ///< of the scroll position
    };
    const float x = view->getXForTime(10); // 660
    // A margin of 36 is kept at either edge: 660 - 400 + 36 = 296 at the right, 660 - 36 = 624 at
    // the left. The middle gives 460, and so does a place that is none of the three, here 5.
    for (const Case& sample : {Case{SXZoroView::AtRight, x - 400 + 36}, Case{SXZoroView::AtLeft, x - 36},
                               Case{SXZoroView::AtMiddle, x - 200}, Case{5, x - 200}}) {
        view->scrollToTime(sample.place, 10);
        EXPECT_EQ(scrollX(), sample.x) << "place " << sample.place;
    }
    view->scrollToTime(SXZoroView::AtLeft, 0);
    // The margin would ask for -36, but scrolling stops at the start of the view.
    EXPECT_EQ(scrollX(), 0);
}

TEST_F(SXZoroViewTest, ShowsMarkersWithSomeRoomAround) {
    const ZKRef<SXTimeMarker> marker = ZKNew<SXTimeMarker>();
    // Times in seconds keep the tempo out of the expected pixels.
    marker->_setBase(SXTimeMarkerInSeconds);
    marker->_setStartTime(10);
    marker->_setEndTime(12);
    view->zoomToMarker(marker);
    // The marker spans 660 to 792, which is 132 pixels. About a tenth of that, 13, is added on
    // either side: 647 and 158. The height is that of the clip view.
    EXPECT_EQ(view->zoomedRect, (ZKRect{647, 0, 158, 300}));
    view->scrollToMarker(marker);
    EXPECT_EQ(scrollX(), 660 - 36);
    // From 500 the clip view shows up to 900, so 660 to 792 is already in sight and nothing needs
    // to scroll.
    clipView->scrollToPoint({500, 0});
    view->scrollToMarker(marker);
    EXPECT_EQ(scrollX(), 500) << "all of it is seen";
}

TEST_F(SXZoroViewTest, BeginsWithWholeBarsBeforeTheFirstNote) {
    SXBarTimeDefinition* bar = sample.phrase->getTimeTrack()->getFirstBarPosition();
    // 4 bars * 2 s * 66 pixels = 528.
    EXPECT_EQ(view->getLeadInWidth(), 528) << "four bars of 2 s";
    // With a bar line at 10 s, steps of 2 s back reach 0 and then -2 s, the bar before the note; 2
    // s * 66 = 132.
    bar->_setExternalTime(10);
    EXPECT_EQ(view->getLeadInWidth(), 132) << "back to the bar before the note at 0 s";
    // A scale close to zero must not make the width infinite, and a scale of zero gives no
    // lead-in.
    view->setPixelsPerSecond(1e-30F);
    EXPECT_TRUE(std::isfinite(view->getLeadInWidth()));
    view->setPixelsPerSecond(0);
    EXPECT_EQ(view->getLeadInWidth(), 0);
}

// -- Grids

TEST_F(SXZoroViewTest, SnapsToPartsOfTheGrid) {
    struct Case {
        int32_t grid;
        int32_t snap;
    };
    // Wide enough that no snap has to be made coarser for the sake of sight: a quarter note takes
    // 2500 pixels.
    view->setPixelsPerSecond(5000);
    // Plain grids are cut into four, 3072 into 768 and 1536 into 384. Triplet grids are cut into
    // two, 2048 into 1024 and 1024 into 512. The grid -1 snaps to whole quarter notes, and 0 to
    // 768.
    for (const Case& sample :
         {Case{3072, 768}, Case{2048, 1024}, Case{1536, 384}, Case{1024, 512}, Case{-1, 3072}, Case{0, 768}}) {
        view->setQuantizeQuanta(sample.grid);
        EXPECT_EQ(view->SXZoroView::getMouseSnapQuanta(0), sample.snap) << "grid " << sample.grid;
    }
    // A quarter note is now 10 pixels and 768 quanta only 2.5, so the snap grows to the quarter
    // note. Alt turns snapping off.
    view->setPixelsPerSecond(20);
    EXPECT_EQ(view->getMouseSnapQuanta(0), 3072) << "less would not be seen";
    EXPECT_EQ(view->getMouseSnapQuanta(ZKEvent::AltKey), 0);
    view->setPixelsPerSecond(0);
    EXPECT_EQ(view->getMouseSnapQuanta(0), 768);
}

TEST_F(SXZoroViewTest, HasNoGridOfNotesBeforeSeconds) {
    view->setQuantizeQuanta(-1);
    EXPECT_EQ(view->getQuantizeQuanta(), -1);
    // The getter keeps -1 as the choice; the effective value is what it comes to in quanta.
    EXPECT_EQ(view->getEffectiveQuantizeQuanta(), 3072);
    view->setTimeDisplayMode(SXZoroView::Seconds);
    EXPECT_EQ(view->getQuantizeQuanta(), 0);
    view->setTool(SXEditQuantizeTool, nullptr);
    EXPECT_EQ(view->getQuantizeQuanta(), -1) << "this tool works on musical time";
}

// -- Tools

TEST_F(SXZoroViewTest, ChoosesWhatTheToolDoesOverPartsOfANote) {
    struct Case {
        SXNoteTool tool;
        float width;
        ZKPoint place; ///< within the note, as a part of its width and in pixels from above
        int32_t keyFlags;
        SXNoteTool answer;
    };
    // The width matters as much as the place. On a note 60 wide the sides change time and the
    // middle changes pitch, while one 12 wide has no room for sides. Near the top lies the
    // separation zone, which Alt turns from notes to segments.
    const Case cases[] = {
        {SXSelectTool, 60, {0.2F, 20}, 0, SXEditTimeTool},
        {SXSelectTool, 60, {0.5F, 20}, 0, SXEditPitchTool},
        {SXSelectTool, 60, {0.8F, 20}, 0, SXEditTimeStretchTool},
        {SXSelectTool, 12, {0.1F, 20}, 0, SXEditPitchTool},
        {SXSelectTool, 60, {0.5F, 5}, 0, SXNoteSeparationTool},
        {SXSelectTool, 60, {0.5F, 5}, ZKEvent::AltKey, SXSegmentSeparationTool},
        {SXNoteSeparationTool, 60, {0.5F, 20}, ZKEvent::AltKey, SXSegmentSeparationTool},
        {SXEditPitchTool, 100, {0.85F, 20}, 0, SXEditPitchTransitionTool},
        {SXEditPitchTool, 100, {0.75F, 20}, 0, SXEditPitchTool},
        {SXEditPitchTool, 15, {0.9F, 20}, 0, SXEditPitchTool},
        {SXEditTimeTool, 100, {0.85F, 20}, 0, SXEditTimeStretchTool},
        {SXEditFormantTool, 100, {0.85F, 20}, 0, SXEditFormantTool}, // the next note has the same formant
        {SXCorrectDefinitionTool, 100, {0.5F, 20}, 0, SXCorrectDetectedPitchTool},
    };
    for (const Case& sample : cases) {
        view->setPixelsPerSecond(sample.width * 2); // notes last half a second
        // The bounds must be laid out for the new scale, and the note is fetched again afterwards,
        // before its frame is read.
        view->invalidateAllRepresentations();
        ZTDisplayRep* note = melodyRep->getSubRepresentations()[1];
        const ZKRect frame = note->getBounds();
        const ZKPoint point{frame.x + sample.place.x * frame.width, frame.y + sample.place.y};
        EXPECT_EQ(view->getContextTool(sample.tool, note, point, sample.keyFlags), sample.answer)
            << "tool " << sample.tool << " at " << sample.place.x << " of " << sample.width;
    }
    // Outside the loop, sample is the fixture's arrangement again. Note 1 now differs in formant
    // from note 2, so there is a transition to edit near its end, at 90 of 100 pixels.
    sample.getNote(1)->_setFormant(2);
    view->setPixelsPerSecond(200);
    view->invalidateAllRepresentations();
    ZTDisplayRep* note = melodyRep->getSubRepresentations()[1];
    const ZKRect frame = note->getBounds();
    EXPECT_EQ(view->getContextTool(SXEditFormantTool, note, {frame.x + 90, frame.y + 20}, 0),
              SXEditFormantTransitionTool);
}

// -- The phrase, when others change it

TEST_F(SXZoroViewTest, TakesNotesAlongIntoANewKeyWhereThePhraseWantsThat) {
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Hands the notification straight to the view, so that the test chooses the sender.
    const auto announce = [&](SXArrangement* sender) {
        const ZKRef<ZKNotification> notification = ZKNew<ZKNotification>();
        notification->setName("ArrangementToneScaleDidChangeNotification"_zk);
        notification->setSender(sender);
        view->handleNotification(notification);
    };
    const float pitch = sample.getNote(0)->getPitch();
    sample.phrase->getToneScale()->setKeyFromScale(11);
    // The queued announcement is delivered here while the phrase does not want its notes changed,
    // so the pitch must stay.
    center->fireQueuedNotifications();
    EXPECT_EQ(sample.getNote(0)->getPitch(), pitch);
    sample.phrase->setToneScaleChangesWillChangeAllNotes(true);
    sample.phrase->getToneScale()->setKeyFromScale(6);
    // The queue is not fired after the second change of key, so it is the notification made by
    // hand that moves the notes. One from another arrangement must be ignored.
    announce(ZKNew<SXArrangement>());
    EXPECT_EQ(sample.getNote(0)->getPitch(), pitch) << "of another phrase";
    announce(sample.phrase);
    EXPECT_NE(sample.getNote(0)->getPitch(), pitch);
}

TEST_F(SXZoroViewTest, LetsNotesFollowTheBarsOrKeepTheirTimes) {
    SXMelodyNote* note = sample.getNote(2);
    const int32_t position = note->getCurrentScorePositionQuanta();
    ASSERT_DOUBLE_EQ(note->getStartTime(), 1);

    view->host.adaptsNotes = true;
    // 768 quanta are a quarter of a quarter note, 0.125 s. The shift is only collected here and
    // reaches the notes in applyChangedBarPositions.
    view->addChangedBarPositions(768);
    EXPECT_DOUBLE_EQ(note->getStartTime(), 1) << "until the user lets go";
    EXPECT_TRUE(view->applyChangedBarPositions());
    // Adapting notes move with the bars, from 1 to 1.125 s, and keep their place in the score.
    EXPECT_NEAR(note->getStartTime(), 1.125, 1e-6);
    EXPECT_EQ(note->getCurrentScorePositionQuanta(), position);

    view->host.adaptsNotes = false;
    view->addChangedBarPositions(SXQuantaPerQuarterNote);
    EXPECT_TRUE(view->applyChangedBarPositions());
    EXPECT_NEAR(note->getStartTime(), 1.125, 1e-6);
    // Notes that do not adapt keep their time, so bars that move one quarter note later leave them
    // one quarter note earlier in the score.
    EXPECT_EQ(note->getCurrentScorePositionQuanta(), position - SXQuantaPerQuarterNote);
}
