/*
 * Drives an editor view through its tools and checks what a tool change carries with it: the
 * displayed and selectable representation types, the selection, the tool box, the inspector and
 * the auxiliary views. A sample view exposes protected state and makes inspectors that count their
 * updates, while a sample window stands as the host and records what it is told. The fixture joins
 * the two before a test begins, and the tests then call setTool or an action and read the results
 * back.
 */
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKToolBox.h"
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "tests/BuiltFiles.h"
#include "tests/Common/UserInterface/Views/SampleEditorView.h"
#include "tests/Common/UserInterface/Views/SampleTransport.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SampleInspector : public SXInspector {
public:
    int32_t getInspectorKind() override { return kind; }
    // Only counts, so that a test can compare the number before and after an edit without needing
    // a real selection display.
    void updateFromSelection(bool) override { ++updates; }

    int32_t kind = 0;
    int32_t updates = 0;
};

class SampleToolView : public SampleEditorView {
public:
    ZKRef<SXInspector> createInspector(int32_t kind) override {
        const ZKRef<SampleInspector> inspector = ZKNew<SampleInspector>();
        inspector->kind = kind;
        return inspector;
    }
    SampleInspector* getInspector() const { return ZKCast<SampleInspector>(_inspectorPanel); }
    const ZTRepresentationTypes& getDisplayedTypes() const { return _displayedRepresentationTypes; }
    void playNotesWhileEditing() { _playsNotesWhileEditing = true; }
};

struct SampleWindow final : SXMelodyViewHost {
    SXArrangement* getArrangement() override { return nullptr; }
    bool isNoteAdaptionToTempoActive() override { return false; }
    void setNoteAdaptionToTempoActive(bool) override {}
    void timeScaleDidChange() override {}
    void selectionDidChange(bool) override {}
    // Lower than the inspector on purpose: its middle is at 10 + 11 / 2 = 15.5, so a view 20 high
    // has to begin at 5.5, which the inspector test expects as 6.
    ZKRect getInspectorRect() override { return {100, 10, 300, 11}; }
    void showAuxiliaryViews(bool shows) override { showsAuxiliaryViews = shows; }

    bool showsAuxiliaryViews = true;
};

struct SXEditorViewTools : EditorFixture, Test {
    // The factory must make a SampleToolView, because the static_cast below relies on that type
    // without checking it. The host is set before the tool state is refreshed, so the refresh
    // already finds it.
    SXEditorViewTools() : EditorFixture(8, [] { return ZKRef<SampleEditorView>(ZKNew<SampleToolView>()); }) {
        toolView->host = &host;
        toolView->followsTool = true;
        view->refreshToolState();
    }
    // Runs while host still exists: members are destroyed after this body but before the
    // EditorFixture base that holds the view.
    ~SXEditorViewTools() override { view->removeAllRepresentations(); }

    SampleToolView* toolView = static_cast<SampleToolView*>(view.get());
    SampleWindow host;
};

} // namespace

TEST_F(SXEditorViewTools, ShowWhatTheyChange) {
    struct Case {
        SXNoteTool tool;
        ZTRepresentationTypes shown, selectable;
    };
    // The pitch tool has to stay the last case, because the check after the loop works with the
    // tool that the loop leaves behind. Shown and selectable types are listed apart since they can
    // differ: the time tool shows two types but lets only one be selected.
    for (const Case& expected :
         {Case{SXEditFormantTool,
               {SXEditorNoteRepType, SXEditorNoteFormantRepType, SXEditorNoteFormTransRepType},
               {SXEditorNoteFormTransRepType, SXEditorNoteRepType, SXEditorNoteFormantRepType}},
          Case{SXEditTimeTool, {SXEditorNoteRepType, SXEditorNoteQuantRepType}, {SXEditorNoteRepType}},
          Case{SXSelectTool,
               {SXEditorNoteRepType, SXEditorNoteSeparatorRepType, SXEditorSegmStartSepaRepType,
                SXEditorSegmEndSepaRepType},
               {SXEditorNoteRepType, SXEditorNoteSeparatorRepType, SXEditorSegmStartSepaRepType,
                SXEditorSegmEndSepaRepType}},
          Case{SXEditPitchTool,
               {SXEditorNoteRepType, SXEditorNoteAssignmentRepType, SXEditorNotePitchTransRepType},
               {SXEditorNotePitchTransRepType, SXEditorNoteRepType}}}) {
        view->setTool(expected.tool, nullptr);
        EXPECT_EQ(toolView->getDisplayedTypes(), expected.shown) << expected.tool;
        EXPECT_EQ(view->getSelectableRepresentationTypes(), expected.selectable) << expected.tool;
    }
    // The pitch tool is still set and showed the assignments a moment ago, so their absence now
    // comes from the melody without tonal meaning. The refresh makes the view work out its types
    // again.
    sample.melody->_setNotesHaveTonalMeaning(false);
    view->refreshToolState();
    EXPECT_THAT(toolView->getDisplayedTypes(), Not(Contains(SXEditorNoteAssignmentRepType)));
}

TEST_F(SXEditorViewTools, KeepTheSelection) {
    // Selected once, outside the loop, so that every tool has to hand on what the one before it
    // left.
    select({1, 4});
    for (const SXNoteTool tool : {SXEditPitchTool, SXEditTimeTool, SXSelectTool}) {
        view->setTool(tool, nullptr);
        EXPECT_THAT(getSelection(), ElementsAre(1, 4)) << tool;
    }
}

TEST_F(SXEditorViewTools, StandInAToolBox) {
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
    // Declared after the application, so it runs first and takes the resources away while the
    // application is still held. It also runs when the test is skipped below.
    const ZKScopeExit end([] { ZKApplication::setResourcePacket(nullptr); });
    if (!SXZoroView::getCursorForTool(SXSelectTool)->getImage() ||
        !SXZoroView::getCursorForTool(SXEditFormantTool)->getImage())
        GTEST_SKIP() << "another test of this process has made the pointers, without resources";
    ZKToolBox* toolBox = view->getToolBox();
    std::vector<int32_t> subtools;
    for (ZKToolBoxTool* tool : ZKEach<ZKToolBoxTool>(toolBox->getTools()))
        subtools.push_back(tool->getSubtoolCount());
    // Fixes the order of the six tools too: index 2 is the formant tool and index 3 the amplitude
    // tool in the steps below.
    EXPECT_THAT(subtools, ElementsAre(0, 2, 0, 0, 1, 1));
    toolBox->setSelectedToolIndex(2);
    toolBox->chooseSelectedTool();
    EXPECT_EQ(view->getTool(), SXEditFormantTool);
    // The other direction: the tool is changed by an action, and the tool box has to follow
    // without being touched.
    view->performAction(ZKAction::actionWithName("SXSetEditAmplitudeToolAction"_zk));
    EXPECT_EQ(toolBox->getSelectedToolIndex(), 3);
}

TEST_F(SXEditorViewTools, HaveInspectors) {
    view->setTool(SXEditFormantTool, nullptr);
    // Holds a reference of its own, so the old inspector can still be asked and compared after the
    // view has replaced it.
    const ZKRef<SampleInspector> inspector = toolView->getInspector();
    ASSERT_TRUE(inspector);
    EXPECT_EQ(inspector->kind, SXInspector::FormantKind);
    EXPECT_EQ(inspector->getOwnerView(), view);
    EXPECT_EQ(inspector->getView()->getFrame(), (ZKRect{100, 6, 300, 20})) << "in the middle of its place";
    // Both formant tools share one kind of inspector, so the same object stays; the time tool
    // further down needs another.
    view->setTool(SXEditFormantTransitionTool, nullptr);
    EXPECT_EQ(toolView->getInspector(), inspector);

    const int32_t updates = inspector->updates;
    sample.getNote(1)->_setAmplitude(0.5F);
    // Closes the frame so that the amplitude change is a step that undo can take back.
    sample.phrase->getUndoManager()->closeCurrentFrame();
    sample.phrase->getUndoManager()->undo();
    EXPECT_GT(inspector->updates, updates);

    view->setTool(SXEditTimeTool, nullptr);
    EXPECT_NE(toolView->getInspector(), inspector);
    EXPECT_FALSE(inspector->isViewInstalled());
}

TEST_F(SXEditorViewTools, CorrectTheDetectionOfOneMelody) {
    // The copy gives the view a second melody, which becomes the current one. Correction must
    // leave only that one on show and bring the other back at the end, with the copy still
    // current.
    SXMelody* copy = sample.phrase->copyMelodyToNewTrack(sample.melody);
    view->addRepresentationForMelody(copy);
    ASSERT_EQ(view->getShownMelodies()->getCount(), 2);
    view->beginDefinitionCorrection();
    EXPECT_EQ(view->getTool(), SXCorrectDefinitionTool);
    EXPECT_EQ(view->getShownMelodies()->getCount(), 1);
    EXPECT_EQ(view->getCurrentMelody(), copy);
    EXPECT_FALSE(host.showsAuxiliaryViews);
    view->endDefinitionCorrection();
    EXPECT_EQ(view->getTool(), SXSelectTool);
    EXPECT_EQ(view->getShownMelodies()->getCount(), 2);
    EXPECT_EQ(view->getCurrentMelody(), copy);
    EXPECT_TRUE(host.showsAuxiliaryViews);
    // The view lets go of its representations before the notes of the copy that they show are
    // released.
    view->removeAllRepresentations();
    releaseNotes(copy);
}

TEST_F(SXEditorViewTools, LetNotesBeHeardWhileTheyAreDragged) {
    struct Transport : SampleTransport {
        void startNotePreview() override { log += "preview; "; }
        void setNotePreviewTime(double seconds) override { log += std::to_string(std::lround(seconds)) + "; "; }
        void stopScrubbing() override { log += "end; "; }
    } transport;
    view->previewNotesAtTime(1);
    EXPECT_EQ(transport.takeLog(), "");
    toolView->playNotesWhileEditing();
    view->previewNotesAtTime(1);
    view->previewNotesAtTime(2);
    view->stopNotePreview();
    view->stopNotePreview();
    // The first call sets the time before it starts the preview, the second only moves the time,
    // and the second stop finds nothing left to end.
    EXPECT_EQ(transport.takeLog(), "1; preview; 2; end; ");
}
