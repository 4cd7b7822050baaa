/*
 * Sends named actions to a note view and checks what they do to its selection, tool, notes, phrase
 * and markers. perform() packs a value and a channel into the action's user info and calls the
 * view, and names the view doesn't take end up in the log of NextResponder. isEnabled() asks the
 * view's validation instead, which can differ from what performing the action does. takeStepName()
 * tells which undo step an action left behind. The sample's notes last half a second each, and
 * their pitches begin at 6000 and rise by 100.
 */
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "tests/Common/UserInterface/Views/SampleNoteView.h"
#include "tests/Common/UserInterface/Views/SampleTransport.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// What stands behind the view in the responder chain.
class NextResponder : public ZKResponder {
public:
    // Keeps the names in the order they came, each followed by "; ", and does nothing else with
    // them.
    void performAction(ZKAction* action) override { log += action->getName()->getUTF8String() + "; "; }
    // Refuses everything, so that isEnabled() is true only for names the view itself accepts.
    bool validateAction(ZKString*) override { return false; }
    std::string log;
};

struct SXZoroViewActions : NoteViewFixture, testing::Test {
    SXZoroViewActions() { view->setNextResponder(next); }
    // The member next is destroyed before the view of the base class, so the view must let go of
    // it first.
    ~SXZoroViewActions() override { view->setNextResponder(nullptr); }

    void perform(const char* name, float value = 0, int32_t channel = 0) {
        ZKAction* action = ZKAction::actionWithName(ZKString::createWithCString(name));
        // Both entries are put into each action, whether it reads them or not. With the default
        // channel 0 the track actions go to the first track.
        action->getUserInfo()->setObjectForKey(ZKNumber::createWithFloat(value), "value"_zk);
        action->getUserInfo()->setObjectForKey(ZKNumber::createWithInt(channel), "channel"_zk);
        view->performAction(action);
    }
    bool isEnabled(const char* name) { return view->validateAction(ZKString::createWithCString(name)); }

    ZKRef<NextResponder> next = ZKNew<NextResponder>();
    SampleTransport transport;
};

} // namespace

// -- Which name does something

TEST_F(SXZoroViewActions, GoOnToTheNextResponderWhenTheyAreNothingToTheView) {
    perform("SXScrollToLeftLocatorAction"); // everybody else sends it with a blank at its end
    perform("SXSelectSameBeatAction");      // nothing is selected
    perform("SXSelectSameNotesAction");     // for editors
    // Missing from the log below: the view takes the name as its own even though it has no marker
    // to scroll to.
    perform("SXScrollToMarker77Action");    // there are no markers
    EXPECT_EQ(next->log, "SXScrollToLeftLocatorAction; SXSelectSameBeatAction; SXSelectSameNotesAction; ");
    EXPECT_TRUE(isEnabled("SXScrollToLeftLocatorAction "));
    EXPECT_TRUE(isEnabled("SXScrollToMarker12Action"));
    // Validation knows marker 12 but not 13, while performing takes even 77 without passing it on.
    EXPECT_FALSE(isEnabled("SXScrollToMarker13Action"));
    EXPECT_FALSE(isEnabled("SXSetEditPitchToolAction")) << "as the next responder says";
    EXPECT_TRUE(isEnabled("ZKZoomToViewSize"));
}

TEST_F(SXZoroViewActions, SwitchBetweenTheLastTwoTools) {
    // No tool was chosen before, so there is nothing to go back to and the select tool stays.
    perform("SXTogglePreviousToolAction");
    EXPECT_EQ(view->getTool(), SXSelectTool);
    perform("SXSetEditPitchToolAction");
    perform("SXSetEditTimeToolAction");
    // Choosing the current tool again must not count as a change. Otherwise the time tool would be
    // its own predecessor and the toggle would never reach the pitch tool.
    perform("SXSetEditTimeToolAction");
    for (const SXNoteTool tool : {SXEditPitchTool, SXEditTimeTool, SXEditPitchTool}) {
        perform("SXTogglePreviousToolAction");
        EXPECT_EQ(view->getTool(), tool);
    }
    // Sets a known start, so that the next check shows the effect of opening the tool box.
    view->suspendFollowing(false);
    perform("ZKToolBoxWillOpen");
    EXPECT_TRUE(view->isFollowingSuspended());
    perform("ZKToolBoxDidClose");
    EXPECT_FALSE(view->isFollowingSuspended());
}

// -- Selection: every fourth note is a silence

TEST_F(SXZoroViewActions, ChangeTheSelection) {
    // A note is between the locators when its middle is: 0.75 and 1.25 lie between 0.7 and 2.2.
    // The silence at index 3 is left out although its middle, 1.75, does too.
    sample.phrase->setPlayRange(0, 0.7, 2.2, true);
    struct Case {
        std::initializer_list<int32_t> before;
        const char* action;
        std::vector<int32_t> after;
    };
    // Inside the loop sample is the Case and hides the fixture's member of that name. A silence
    // goes with the note before it: extending from 1 to 2 brings 3 along, and inverting 0, 1, 2
    // leaves 3 out.
    for (const Case& sample :
         {Case{{1}, "SXSelectSameBeatAction", {1, 5}}, Case{{2, 4}, "SXSelectFollowingNotesAction", {2, 3, 4, 5, 6, 7}},
          Case{{7}, "SXSelectBetweenLocatorsAction", {1, 2}}, // 0.75 is the middle of the second
          Case{{0, 1, 2}, "SXInvertSelectionAction", {4, 5, 6, 7}},
          Case{{}, "SXInvertSelectionAction", {0, 1, 2, 3, 4, 5, 6, 7}},
          Case{{1}, "SXSelectNextNoteExtendingAction", {1, 2, 3}}}) {
        select(sample.before);
        perform(sample.action);
        EXPECT_EQ(getSelection(), sample.after) << sample.action;
    }
    // No note has its middle in this thousandth of a second, so there would be nothing to select.
    sample.phrase->setPlayRange(0, 1, 1.001, true);
    EXPECT_FALSE(isEnabled("SXSelectBetweenLocatorsAction"));
}

// -- Groups

TEST_F(SXZoroViewActions, GroupNotesAndTakeGroupsApart) {
    select({0, 2});
    EXPECT_FALSE(isEnabled("SXToggleNoteGroupAction")) << "they don't follow each other";
    // Performed although it is disabled, to show that the action checks for itself and groups
    // nothing.
    perform("SXToggleNoteGroupAction");
    EXPECT_FALSE(sample.getNote(0)->isInNoteGroup());

    select({0, 1, 2, 3}); // with the silence at the end
    EXPECT_TRUE(isEnabled("SXMakeNoteGroupAction"));
    EXPECT_FALSE(isEnabled("SXUngroupNotesAction"));
    perform("SXMakeNoteGroupAction");
    EXPECT_EQ(takeStepName(), "Grouping Notes");
    // Four notes were selected, but the silence at the end doesn't become a member.
    EXPECT_EQ(sample.getNote(1)->getNoteGroup()->getCount(), 3);

    select({1});
    perform("SXSetNoteToGroupMainNoteAction");
    EXPECT_EQ(takeStepName(), "Setting Group Main Note");
    // One selected member is enough to select the whole group.
    perform("SXSelectNoteGroupAction");
    EXPECT_THAT(getSelection(), ElementsAre(0, 1, 2));
    perform("SXSelectGroupMainNoteAction");
    EXPECT_THAT(getSelection(), ElementsAre(1));

    select({0, 1, 2});
    // The selection is already exactly one group, so the same action takes it apart. The selection
    // shrinks to the first note.
    perform("SXMakeNoteGroupAction"); // the same once more
    EXPECT_EQ(takeStepName(), "Ungrouping Notes");
    EXPECT_THAT(getSelection(), ElementsAre(0));
    EXPECT_FALSE(sample.getNote(1)->isInNoteGroup());
}

// -- Pitches

TEST_F(SXZoroViewActions, WidenAndNarrowPitchRanges) {
    const auto getPitches = [&] {
        std::vector<int32_t> semitones;
        // Semitones above 6000. Rounding absorbs small errors of the float pitches: 6099.99 gives
        // 1, where a plain cast would give 0.
        for (const int32_t index : {0, 1, 2})
            semitones.push_back(static_cast<int32_t>(std::lround((sample.getNote(index)->getPitch() - 6000) / 100)));
        return semitones;
    };
    perform("SXExpandNotesPitchRangeAction");
    EXPECT_THAT(getPitches(), ElementsAre(0, 1, 2)) << "nothing is selected";
    select({0, 1, 2});
    perform("SXExpandNotesPitchRangeAction");
    // The distances from the middle pitch, -1, 0 and 1, become -2, 0 and 2, so the middle stays
    // where it is.
    EXPECT_THAT(getPitches(), ElementsAre(-1, 1, 3));
    EXPECT_EQ(takeStepName(), "Changing Pitch Positions");
    perform("SXInvertNotesPitchRangeAction");
    // Mirrored around the same middle: what was 2 below it is now 2 above it.
    EXPECT_THAT(getPitches(), ElementsAre(3, 1, -1));
    // Ends the undo step of the inversion before the next action begins.
    sample.phrase->getUndoManager()->closeCurrentFrame();
    perform("SXZeroNotesPitchRangeAction");
    EXPECT_THAT(getPitches(), ElementsAre(1, 1, 1));
}

// Pitch and formant values are semitones and end up as ratios: 12 gives 2, -12 gives 0.5, 24 gives
// 4 and -24 gives 0.25. The tempo value is already a factor and is stored as it is.
TEST_F(SXZoroViewActions, ChangeTheSoundOfPhraseAndTracks) {
    const auto getRatios = [&] {
        return std::vector<float>{sample.melody->getPitchRatio(), sample.melody->getFormantRatio(),
                                  sample.phrase->getArrPitch(), sample.phrase->getArrFormant(),
                                  static_cast<float>(sample.phrase->getArrPlayTempo())};
    };
    perform("SXChangeTrackPitchAction", 12);
    EXPECT_EQ(takeStepName(), "Track Pitch change");
    perform("SXChangeTrackPitchAction", 7, 1); // there is no such track
    // A channel below 0 must be turned down like one that is too high. The track's ratio is still
    // 2 at the check.
    perform("SXChangeTrackPitchAction", 7, -1);
    perform("SXChangeTrackFormantAction", -12);
    perform("SXChangeGlobalPitchAction", 24);
    perform("SXChangeGlobalFormantAction", -24);
    perform("SXChangeGlobalTempoAction", 1.5F);
    // Ignored, so the tempo stays at the 1.5 set just before.
    perform("SXChangeGlobalTempoAction", 0); // would never end
    EXPECT_THAT(getRatios(), ElementsAre(2, 0.5F, 4, 0.25F, 1.5F));
    for (const char* name : {"SXResetTrackPitchAction", "SXResetTrackFormantAction", "SXResetGlobalPitchAction",
                             "SXResetGlobalFormantAction", "SXResetGlobalTempoAction"})
        perform(name);
    EXPECT_THAT(getRatios(), ElementsAre(1, 1, 1, 1, 1));

    // Empties the history, so that the check below sees only what the second round of resets
    // leaves behind. With all ratios at 1 they must not begin an undo step.
    sample.phrase->getUndoManager()->removeAllActions();
    for (const char* name : {"SXResetGlobalPitchAction", "SXResetGlobalFormantAction", "SXResetGlobalTempoAction"})
        perform(name);
    EXPECT_FALSE(sample.phrase->getUndoManager()->hasUncommittedChanges()) << "there was nothing to reset";
}

// -- Markers and locators

TEST_F(SXZoroViewActions, MakeMarkersAndGoToThem) {
    // Fetched once and used throughout, as the same list shows markers being added and deleted.
    ZKList* markers = sample.phrase->getTimeTrack()->getTimeMarkers();
    const auto scrollX = [&] { return clipView->getScrollPosition().x; };
    // A range without length gives no marker, so the action is disabled.
    sample.phrase->setPlayRange(0, 10, 10, true);
    EXPECT_FALSE(isEnabled("SXCreateMarkerAction"));
    for (const double start : {10.0, 20.0}) {
        sample.phrase->setPlayRange(0, start, start + 2, true);
        perform("SXCreateMarkerAction");
        // The marker is made at the start of the range, and the view scrolls until it stands 36
        // from the left edge.
        EXPECT_EQ(scrollX(), view->getXForTime(start) - 36);
    }
    // The range still begins at 20, where the loop has just made a marker.
    perform("SXCreateMarkerAction");
    EXPECT_EQ(markers->getCount(), 2) << "one at each place";
    EXPECT_DOUBLE_EQ(markers->getFirstObject<SXTimeMarker>()->getStartTime(), 10);
    EXPECT_FALSE(markers->getFirstObject<SXTimeMarker>()->getTitle()->isEqual(
        markers->getLastObject<SXTimeMarker>()->getTitle()));
    EXPECT_EQ(takeStepName(), "Create Marker");

    // The numbers in the names count from 1, so this is the marker at 10. Neither 3 nor 0 has one,
    // and the view stays where it is.
    perform("SXScrollToMarker1Action");
    EXPECT_EQ(scrollX(), view->getXForTime(10) - 36);
    perform("SXScrollToMarker3Action");
    perform("SXScrollToMarker0Action");
    EXPECT_EQ(scrollX(), view->getXForTime(10) - 36) << "there is none";

    perform("SXDeleteMarkerAction"); // of the index that the sender has as its tag
    EXPECT_EQ(markers->getCount(), 1);
    perform("SXDeleteMarkerAction");
    // The list is already empty here. The action has to do nothing, and it isn't passed on to the
    // next responder either.
    perform("SXDeleteMarkerAction");
    EXPECT_EQ(markers->getCount(), 0);
    EXPECT_EQ(next->log, "");
}

TEST_F(SXZoroViewActions, BeginTheCycleAnewWhenItsEndChanges) {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    // The cycle runs from 1 to 8 and the transport is at 4. The action moves the end to 4, and as
    // the cycle is on, playing stops and starts again from 1.
    sample.phrase->setPlayRange(0, 1, 8, true);
    timeManager->setCycleMode(1);
    transport.plays = true;
    transport.time = 4;
    perform("SXSetPlayRangeEndToCurrentPositionAction");
    // The time manager is shared with other tests, so cycling is switched off again before
    // anything is checked.
    timeManager->setCycleMode(0);
    EXPECT_EQ(transport.takeLog(), "stop; play; ");
    EXPECT_DOUBLE_EQ(sample.phrase->getArrPlayRangeEndPos(), 4);
    EXPECT_DOUBLE_EQ(sample.phrase->getArrCurrentPos(), 1);
}

TEST_F(SXZoroViewActions, ShowAllNotes) {
    perform("ZKZoomToViewSize");
    // The eight notes last four seconds together, and after zooming these should be 400 wide, give
    // or take 1.
    const float width = view->getXForTime(4) - view->getXForTime(0);
    EXPECT_NEAR(width, 400, 1);
}
