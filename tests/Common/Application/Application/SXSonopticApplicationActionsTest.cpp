/*
 * Checks which commands the application offers, and where they end up when they are performed. The
 * fixture opens an editor on the melody of the first track, and the tests select notes in it, send
 * actions by name and look at the enabled state, the model, the view or the captured output. An
 * action that nobody takes shows itself by text on standard output, so several tests read that.
 * The last test drags a note through queued pointer steps and watches when sound and picture
 * follow.
 */
#include "Common/Application/Actions/SXApplicationActions.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "SampleStudio.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/ZKUserInterface/RandomPerson.h"

#include <gmock/gmock.h>
#include <map>

using namespace testing;

namespace {

/// Leaves every window that waits for an answer.
class HurriedPerson : public RandomPerson {
public:
    explicit HurriedPerson(platform::MemoryWindowSystem& desktop) : RandomPerson(desktop, 0), _desktop(desktop) {}

private:
    void doSomethingMeanwhile() override {}
    // Cancel is tried before OK, so a window with both is declined, and one that has only OK is
    // still closed.
    void leave() override {
        RandomPerson::leave();
        for (const char* button : {"Cancel", "OK"})
            pressButton(_desktop, button);
    }

    platform::MemoryWindowSystem& _desktop;
};

void collectActions(ZKMenu* menu, std::vector<ZKString*>& names) {
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems())) {
        // An item may have both an action and a submenu, so the two checks are independent. An
        // action that occurs in several menus is collected each time.
        if (item->getActionName() && !item->isSeparatorItem())
            names.push_back(item->getActionName());
        if (item->hasSubmenu())
            collectActions(item->getSubmenu(), names);
    }
}

class SXSonopticApplicationActionsTest : public Test, protected SampleStudio {
protected:
    SXMelody* getMelody() const { return phrase->getTrackAtIndex(0)->getMelody(); }
    void select(std::initializer_list<int32_t> notes) {
        const ZKRef<ZKList> selection = ZKNew<ZKList>();
        for (const int32_t index : notes)
            selection->addObject(getMelody()->getMelodyNotes()->getObjectAtIndex(index));
        // Replaces the selection, so select({0, 1, 2}) after select({0}) leaves three notes
        // selected and not four.
        application->getCurrentZoroView()->selectOnlyNotes(selection);
    }
    SXSonopticApplicationActionsTest() {
        // Commands for notes need a current controller; tests that want none set it to nullptr
        // themselves.
        application->setCurrentController(document->createEditorController(ZKList::createWithObjects(getMelody())));
    }
    /// Those of the names that are enabled, in one line.
    std::string getEnabled() {
        std::string enabled;
        for (const char* name : {"Double Tempo", "Equal Tempo", "Stretch", "Mute", "Reset Pitch", "Trill", "Beats"}) {
            // Built once and kept for later calls. A name added to the loop needs an entry here
            // too, since at() throws for an unknown one.
            static const std::map<std::string_view, const char*> actions = {
                {"Double Tempo", "SXArrTakeDoubleTempoAction"},
                {"Equal Tempo", "SXArrTakeEqualTempoAction"},
                {"Stretch", "SXStretchByTwoAction"},
                {"Mute", "SXMuteNotesAction"},
                {"Reset Pitch", "SXResetNotesPitchAction"},
                {"Trill", "SXSeparateTrillAction"},
                {"Beats", "SXSeparateNotesToBeatsAction"},
            };
            if (isEnabled(actions.at(name)))
                enabled += (enabled.empty() ? "" : ", ") + std::string(name);
        }
        return enabled;
    }
};

TEST_F(SXSonopticApplicationActionsTest, OffersWhatCanBeDone) {
    // Without selected notes only the commands for the whole melody remain. One note adds Mute,
    // Trill and Beats, three notes lose Trill again, and Reset Pitch appears once a selected note
    // has a pitch offset.
    EXPECT_EQ(getEnabled(), "Double Tempo, Stretch");
    select({0});
    EXPECT_EQ(getEnabled(), "Double Tempo, Stretch, Mute, Trill, Beats");
    select({0, 1, 2});
    EXPECT_EQ(getEnabled(), "Double Tempo, Stretch, Mute, Beats");
    getMelody()->getFirstNote()->_setPitchOffset(100);
    EXPECT_EQ(getEnabled(), "Double Tempo, Stretch, Mute, Reset Pitch, Beats");
    application->setCurrentController(nullptr);
    EXPECT_EQ(getEnabled(), "");
}

TEST_F(SXSonopticApplicationActionsTest, KeepsQuietWithoutADocument) {
    application->setCurrentController(nullptr);
    // Each capture must be ended by GetCapturedStdout() before another begins, as googletest
    // allows only one at a time.
    testing::internal::CaptureStdout();
    for (const char* name : {"SXStartPlayingAction", "SXGotoNextBarAction", "SXToggleRecordingAction",
                             "SXEmptyAllTracksAction", "SXMuteNotesAction", "SXTempoTappingQuarterBeatAction",
                             "SXToggleScrubStateAction", "SXShowMixerAction", "SXRedetectWithCustomParametersAction"})
        perform(name);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_FALSE(timeManager->isPlaying());
}

// Scripts and controllers may send them while another window has the keyboard.
TEST_F(SXSonopticApplicationActionsTest, GivesTheNoteViewAlsoWhatItLeavesAlone) {
    testing::internal::CaptureStdout();
    for (const char* name :
         {"SXMakeNoteGroupAction", "SXUngroupNotesAction", "SXSelectNoteGroupAction", "SXSelectGroupMainNoteAction",
          "SXSetNoteToGroupMainNoteAction", "SXToggleShouldMakeGroupOnTrillOrSlideSeparationAction",
          "SXTakeTimeFromArrangementAction", "SXTakeToneScaleFromArrangementAction", "SXOptimizeTempoAction"})
        perform(name);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
}

// What the application has no answer for itself must find somebody on its way there from the notes.
TEST_F(SXSonopticApplicationActionsTest, KnowsEachCommandOfItsMenus) {
    // An entry without a perform function does not count as an own answer. The qualified call asks
    // the base class alone, passing over any override in the application.
    const auto isOwnAction = [&](ZKString* name) {
        const auto* own = SXGetApplicationActions().find(name);
        return (own && own->perform) || application->ZKApplication::validateAction(name);
    };
    std::vector<ZKString*> names;
    collectActions(application->getMainMenu(), names);
    HurriedPerson person(desktop);
    int sentCount = 0;
    for (ZKString* name : names) {
        if (isOwnAction(name))
            continue;
        ++sentCount;
        // Each command starts with a fresh editor and one selected note, because the command
        // before may have changed either.
        application->setCurrentController(document->createEditorController(ZKList::createWithObjects(getMelody())));
        select({0});
        // The reference keeps the view alive while its action runs, even if the action replaces
        // the controller.
        const ZKRef<SXZoroView> view = application->getCurrentZoroView();
        testing::internal::CaptureStdout();
        person.doAndFinish([&] { view->performAction(ZKAction::actionWithName(name)); });
        EXPECT_THAT(testing::internal::GetCapturedStdout(), Not(HasSubstr("not handled"))) << name->getUTF8String();
    }
    // Without this the test would also pass if no command had been sent at all.
    EXPECT_GT(sentCount, 0);
}

// Drums lie on one pitch, and may be looked at from near.
TEST_F(SXSonopticApplicationActionsTest, ShowsAllPitchesOfANewDetection) {
    SXZoroView* view = application->getCurrentZoroView();
    const auto showsAllPitches = [&] {
        // Only the vertical extent matters here; the melody may reach beyond the view to the left
        // and right.
        const ZKRect visible = view->getVisibleRect();
        const ZKRect notes = view->getRepresentationForItem(getMelody())->getBounds();
        return notes.y >= visible.y && notes.y + notes.height <= visible.y + visible.height;
    };
    perform("SXResetDetectionToPercussiveModeAction");
    view->zoomBy(1, 10, SXZoroView::ZoomsVertically | SXZoroView::ZoomsAroundCenter);
    perform("SXResetDetectionToMelodicModeAction");
    EXPECT_TRUE(showsAllPitches());
    // The same zoom as before the detection now hides pitches, which proves that the detection had
    // brought them back into view and that the check can fail.
    view->zoomBy(1, 10, SXZoroView::ZoomsVertically | SXZoroView::ZoomsAroundCenter);
    EXPECT_FALSE(showsAllPitches());
}

// The name of the new marker may still be open then.
TEST_F(SXSonopticApplicationActionsTest, MakesOneMarkerAfterTheOtherFromADesk) {
    for (const double start : {0.0, 1.0, 2.0}) {
        // The ranges 0 to 1, 1 to 2 and 2 to 3 give each marker a place of its own.
        phrase->setPlayRangeUnsnapped(start, start + 1, false);
        application->sendAction(ZKAction::actionWithName("SXCreateMarkerAction"_zk));
    }
    EXPECT_EQ(phrase->getTimeTrack()->getTimeMarkers()->getCount(), 3);
}

TEST_F(SXSonopticApplicationActionsTest, EmptiesAllTracksAfterAQuestion) {
    // The answer is set before the action, which asks while it is being performed. Cancel must
    // leave the melody as it is.
    answer("Cancel");
    perform("SXEmptyAllTracksAction");
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), 1);
    answer("Yes");
    perform("SXEmptyAllTracksAction");
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), 0);
    EXPECT_EQ(takeUndoTitle(), "Cutting Notes");
    phrase->getUndoManager()->undo();
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), 1);
}

TEST_F(SXSonopticApplicationActionsTest, UpdatesWhatIsHeardOfDraggedNotesAtOnceAndTheRestWhenTheyAreReleased) {
    // Finishes work left from the setup, and the call after the editor is made does the same for
    // the editor, so that the picture taken below is settled before the drag.
    ZKRunPostEventProcessing(nullptr);
    SXMelody* melody = phrase->getTrackAtIndex(0)->getMelody();
    SXEditorView* editor = document->createEditorController(ZKList::createWithObjects(melody))->getEditorView();
    editor->setTool(SXEditPitchTool, nullptr);
    ZKRunPostEventProcessing(nullptr);
    SXSettings::playsEditedNotes.set(false);
    const auto isUpdated = [] { return SXWaveSegment::getSegmentsAwaitingTableUpdate()->getCount() == 0; };
    const auto readPhraseWindow = [&] {
        const platform::Surface& picture =
            document->getArrangementController()->getWindow()->getRootView()->getPlatformWindow()->picture();
        // The pixels are copied, because the surface is drawn on again during the drag.
        std::vector<uint32_t> pixels;
        for (int y = 0; y < picture.height(); ++y)
            pixels.insert(pixels.end(), picture.row(y).begin(), picture.row(y).end());
        return pixels;
    };
    const std::vector<uint32_t> pixels = readPhraseWindow();
    const ZKRect note = editor->getCurrentRepresentation()
                            ->findSubRepresentation(melody->getFirstNote(), SXEditorNoteRepType)
                            ->getBounds();
    const ZKPoint middle = editor->convertPointToScreen({note.x + note.width / 2, note.y + note.height / 2});
    const platform::PixelPoint start{static_cast<int>(middle.x), static_cast<int>(middle.y)};
    // The offset is captured by value, as it is gone when the step runs. Screen coordinates grow
    // downwards, so move(40) goes up by 40 pixels and raises the pitch.
    const auto move = [&](int dy) { desktop.later([=, this] { desktop.movePointer({start.x, start.y - dy}); }); };
    const float pitch = melody->getFirstNote()->getPitch();
    move(40);
    desktop.later([&] {
        EXPECT_GT(melody->getFirstNote()->getPitch(), pitch);
        EXPECT_FALSE(isUpdated());
        // While dragging, the phrase window keeps its old picture and the sound waits. Comparing
        // inside EXPECT_TRUE keeps the pixels out of a failure message.
        EXPECT_TRUE(readPhraseWindow() == pixels);
        // Starting to play brings the waiting segments up to date at once, and the next move, to
        // 80 pixels, must keep them so while playing goes on.
        perform("SXStartPlayingAction");
        EXPECT_TRUE(isUpdated());
        desktop.movePointer({start.x, start.y - 80});
    });
    desktop.later([&] {
        EXPECT_TRUE(isUpdated());
        perform("SXStopPlayingAction");
    });
    // Playing has stopped, so this move leaves segments waiting again until the release.
    move(120);
    desktop.later([&] {
        EXPECT_FALSE(isUpdated());
        desktop.release({start.x, start.y - 120});
    });
    // The steps above are queued before the press because they run during it, up to the release.
    // Only then are the sound and the phrase window expected to have caught up.
    desktop.press(start);
    EXPECT_TRUE(isUpdated());
    EXPECT_FALSE(readPhraseWindow() == pixels);
}

} // namespace
