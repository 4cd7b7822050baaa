/*
 * Tests work in the definition editor of one recording through tools, transport bar, commands,
 * drags and keys, and compare the bars of its time track as text. The constructor opens Lead.wav
 * and keeps its document and editor view. Most steps are closed with endUserAction(), which ends
 * the undo step and delivers what is queued before the bars are read. Much rests on two tools:
 * under SXAssignScoreNoteTool the notes stand on their beats, under SXSelectTool as they were
 * recorded, and a correction must survive the change between them.
 */
#include "Common/Application/Definition/SXDefEditorView.h"
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Application/Transport/SXTransportBarController.h"
#include "Common/Application/Transport/SXTransportBarViewController.h"
#include "Common/Application/Windows/SXDefEditorController.h"
#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Midi/SXMidiFile.h"
#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKUserInterface/ControlUser.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// The definition of a recording in its window, with the transport bar beside it.
class SXDefinitionWindowTest : public Test, protected SampleStudio {
protected:
    SXDefinitionWindowTest() {
        application->openDefinitionEditor(pathOf("Lead.wav"));
        // The document just opened is the last in the list, and so is its editor among the window
        // controllers; another document opened in between would be taken instead.
        definition = application->getDocuments()->getLastObject<SXDefArrangementDocument>();
        view = definition->getWindowControllers()->getLastObject<SXDefEditorController>()->getDefinitionView();
        endUserAction();
    }

    // Closing the frame makes what was done so far one step for undo(). The queued notifications
    // come after it, so that observers have reacted before a test reads the bars.
    void endUserAction() {
        definition->getUndoManager()->closeCurrentFrame();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        ZKRunPostEventProcessing(nullptr);
    }
    void choose(SXNoteTool tool) {
        view->setTool(tool, nullptr);
        endUserAction();
    }
    // Uses the first control whose action has this name, passing over controls without an action.
    // If there is none, the test is marked as failed but runs on.
    void typeIntoTransportBar(const char* action) {
        ControlUser user(desktop);
        for (const ControlUser::Use& use :
             ControlUser::findUses(SXTransportBarController::getSharedController()->getViewController()->getView()))
            if (use.control->getActionName() && use.control->getActionName()->isEqualToCString(action))
                return user.perform(use);
        ADD_FAILURE() << "no control for " << action;
    }
    // The point lies 4 to the left of where the first bar begins. It is worked out anew on each
    // call, as the flag moves with the bar.
    platform::PixelPoint getFlagOfFirstBar() const {
        SXZoroHorizRulerView* ruler = view->getTimeRuler();
        const double start = getTimeTrack()->getFirstBarPosition()->getExternalTime();
        const ZKPoint flag =
            ruler->convertPointToScreen({view->getXForTime(start) - 4, ruler->getRuleThickness() - 17});
        return {ZKTruncate(flag.x), ZKTruncate(flag.y)};
    }
    // The zoom turns seconds into whole pixels: at 100 pixels per second, 0.6 s is a drag of 60
    // pixels. Negative seconds go to the left.
    void dragFirstBar(double seconds) {
        const platform::PixelPoint place = getFlagOfFirstBar();
        desktop.dragPointer(place, {place.x + ZKTruncate(seconds * view->getPixelsPerSecond()), place.y});
    }

    SXTimeTrack* getTimeTrack() const { return definition->getArrangement()->getTimeTrack(); }
    // One line for each bar, such as "4/4 at 120.00 from 0.500 s". Changes below the printed
    // digits, such as a tempo of 120.001, leave the text as it was.
    static std::string describe(SXTimeTrack* timeTrack) {
        std::string text;
        for (const SXBarTimeDefinition* bar : ZKEach<SXBarTimeDefinition>(timeTrack->getBarPositions()))
            text += ZKString::createWithFormat("%d/%d at %.2f from %.3f s\n", bar->getSignatureNum(),
                                               bar->getSignatureDenom(), bar->getTempo(), bar->getExternalTime())
                        ->getUTF8String();
        return text;
    }

    ZKRef<SXDefArrangementDocument> definition;
    ZKRef<SXDefEditorView> view;
};

} // namespace

TEST_F(SXDefinitionWindowTest, KeepsBarsThatAreCorrectedWhileTheNotesStandOnTheirBeats) {
    SXMidiFile::writeTracksToPath(ZKList::createWithObjects(ZKList::createWithObjects(SXMidiEvent::createTempo(0, 50))),
                                  pathOf("Song.mid"));
    // The corrections build on one another: a round ends with its change redone and saved, and the
    // next one takes that as its "before".
    const std::pair<const char*, std::function<void()>> corrections[] = {
        {"tempo", [&] { typeIntoTransportBar("SXTransportBarSetTempoAction"); }},
        {"numerator", [&] { typeIntoTransportBar("SXTransportBarSetNumeratorAction"); }},
        {"denominator", [&] { typeIntoTransportBar("SXTransportBarSetDenominatorAction"); }},
        {"command", [&] { perform("SXArrTakeHalfTempoAction"); }},
        {"sound", [&] { perform("SXDeriveTempoFromFileDurationAction"); }},
        {"MIDI file",
         [&] {
             chooser.answer = {folder / "Song.mid"};
             perform("SXTakeTimeFromMidiFileAction");
         }},
    };
    for (const auto& [name, correct] : corrections) {
        SCOPED_TRACE(name);
        const std::string before = describe(getTimeTrack());
        choose(SXAssignScoreNoteTool);
        correct();
        endUserAction();
        const std::string after = describe(getTimeTrack());
        EXPECT_NE(after, before);
        choose(SXSelectTool);
        EXPECT_EQ(describe(getTimeTrack()), after);

        // Undo runs under the tool with which the correction was made, redo under the other one,
        // so neither may depend on where the notes stand at that moment.
        choose(SXAssignScoreNoteTool);
        definition->undo();
        choose(SXSelectTool);
        EXPECT_EQ(describe(getTimeTrack()), before);
        definition->redo();
        EXPECT_EQ(describe(getTimeTrack()), after);
        choose(SXAssignScoreNoteTool);
        // Saving happens while the notes stand on their beats; the source wave must nevertheless
        // get the corrected bars.
        EXPECT_TRUE(definition->save());
        auto* sourceWave = definition->getArrangement()->getSourceWaves()->getFirstObject<SXSourceWave>();
        EXPECT_EQ(describe(sourceWave->getTimeTrack()), after);
        choose(SXSelectTool);
    }
}

TEST_F(SXDefinitionWindowTest, MovesTheFirstBarOnlyWhereTheNotesStandAsRecorded) {
    const std::string before = describe(getTimeTrack());
    choose(SXAssignScoreNoteTool);
    // The tool may change the bars by itself, so the drag is measured against this text and not
    // against the one from before.
    const std::string onBeats = describe(getTimeTrack());
    dragFirstBar(0.6);
    endUserAction();
    EXPECT_EQ(describe(getTimeTrack()), onBeats);
    choose(SXSelectTool);
    EXPECT_EQ(describe(getTimeTrack()), before);
    // The same drag now has to move the bar, which also shows that the first one did not merely
    // miss the flag.
    dragFirstBar(0.6);
    endUserAction();
    EXPECT_NE(describe(getTimeTrack()), before);
    definition->clearUndoHistory(); // nothing is to be saved
}

TEST_F(SXDefinitionWindowTest, MovesTheFirstBarAsFarAsThePointer) {
    const auto getStart = [this] { return getTimeTrack()->getFirstBarPosition()->getExternalTime(); };
    // Seconds for one beat: a tempo of 120 gives 0.5 s.
    const double beat = 60 / getTimeTrack()->getFirstBarPosition()->getTempo();
    constexpr double beyond = 1.1; // a step of the grid is taken only once the pointer has passed it
    // The shifts come in pairs that cancel out. With a beat of 0.5 s, two beats drag the pointer
    // by 1.1 s: the grid takes the bar 1 s along, with Alt it follows the full 1.1 s.
    for (const bool snaps : {true, false})
        for (const int32_t beats : {1, -1, 2, -2}) {
            const double before = getStart();
            desktop.holdModifiers(snaps ? 0 : platform::AltModifier);
            dragFirstBar(beats * beat * beyond);
            endUserAction();
            EXPECT_NEAR(getStart(), before + beats * beat * (snaps ? 1 : beyond), 0.01) << beats << " beats, " << snaps;
        }
    const double before = getStart();
    // Alt is still held from the last rounds, so no grid applies. The bar may stop early, hence
    // the two bounds instead of an exact place.
    dragFirstBar(-3 * beat);
    EXPECT_LT(getStart(), before);
    EXPECT_GE(getStart(), before - 3 * beat) << "beyond the edge of the window";
    definition->clearUndoHistory(); // nothing is to be saved
}

TEST_F(SXDefinitionWindowTest, KeepsAShiftOfTheBarsThatIsTypedWhileTheToolChanges) {
    const std::string before = describe(getTimeTrack());
    // The double click begins the entry, the tool changes while it is open, and Enter confirms it
    // only afterwards.
    desktop.click(getFlagOfFirstBar(), platform::PointerButton::Left, 2);
    choose(SXAssignScoreNoteTool);
    desktop.pressKey(platform::Key::Enter, u"\r");
    endUserAction();
    const std::string after = describe(getTimeTrack());
    choose(SXSelectTool);
    EXPECT_EQ(describe(getTimeTrack()), after);
    EXPECT_NE(after, before);
    definition->clearUndoHistory(); // nothing is to be saved
}
