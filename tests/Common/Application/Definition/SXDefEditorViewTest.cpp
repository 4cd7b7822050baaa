/*
 * Drives a definition editor view inside a window with simulated pointer drags, named actions and
 * alert buttons, then reads back the notes, the time track, the undo stack and the analysis stored
 * on disk. A shared fixture puts the view into an 800 by 400 clip view and hands it the melody of
 * a sample song. Its helpers close the undo frame after an edit and redraw, so that an undo takes
 * back a single step and positions on the screen are current. Three states are compared
 * throughout: the melody being edited, the source wave's own notes, and the file, which agree only
 * after a save or a revert.
 */
#include "Common/Application/Definition/SXDefEditorView.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKToolBox.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "tests/Common/Application/SampleSong.h"
#include "tests/Common/UserInterface/SampleImages.h"
#include "tests/Common/UserInterface/Views/SampleTransport.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Score positions are counted in quanta. The tests take a bar as four quarters, so 4 * quarter is
// the start of the second bar.
constexpr int32_t quarter = SXQuantaPerQuarterNote;

class SongDefinition : public SXDefEditorView {
public:
    // Stays null until the fixture's constructor assigns phrase, which it does before the view
    // gets a document or a melody.
    SXArrangement* getArrangement() override { return phrase; }
    const ZTRepresentationTypes& getDisplayedTypes() const { return _displayedRepresentationTypes; }
    // Runs the base class first and counts the call whether it was forced or not, so a test can
    // tell that a change reached the selection's followers.
    void selectionDidChange(bool forced) override {
        SXDefEditorView::selectionDidChange(forced);
        ++inspectorUpdateCount;
    }

    ZKRef<SXArrangement> phrase;
    int32_t inspectorUpdateCount = 0;
};

/// The definition of a song in a window. Its recording lies in a folder of its own.
struct SXDefEditorViewTest : WindowFixture, SampleImages, Test {
    // The order matters: the view is given its arrangement and frame before it becomes the
    // document view, and gets the melody last, when it already sits in the window. The closing
    // draw() lays out the representations that at() looks up.
    SXDefEditorViewTest() {
        window->setContentSize({800, 400});
        clipView->setEnclosingFrame({0, 0, 800, 400});
        window->getRootView()->addSubview(clipView);
        view->phrase = song.phrase;
        view->setFrame({0, 0, 800, 400});
        clipView->setDocumentView(view);
        // Starts with the flag cleared, so that a later test which finds it set knows that its own
        // failed save has set it.
        getWave()->getDetectSoundfileParameters()->setNeedsChecking(false);
        view->setDefinitionMelody(song.melody);
        draw();
    }
    // The body runs before any member is destroyed, so the song and its undo manager still exist
    // while the view is emptied and taken out of the window.
    ~SXDefEditorViewTest() override {
        closeWithoutSaving();
        clipView->removeFromSuperview();
    }

    // Changed representations are invalidated first, otherwise the window would be displayed with
    // the former layout.
    void draw() {
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    void keep(const std::string& name) {
        draw();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }
    // Closing the frame makes all changes since the last close one undo step. Without it, two
    // edits in a row could be taken back together by a single undo.
    void endUserAction() {
        song.phrase->getUndoManager()->closeCurrentFrame();
        draw();
    }
    // For actions without a value. Unlike send(), it does not tell the name of the resulting step.
    void perform(const char* action) {
        view->performAction(ZKAction::actionWithName(ZKString::createWithCString(action)));
        endUserAction();
    }
    /// Answers what undoing it would be called.
    std::string send(const char* action, float value = 0) {
        view->performActionWithValue(ZKAction::actionWithName(ZKString::createWithCString(action)), value, nullptr);
        return takeStepName();
    }
    // Choosing a tool ends the user action too, so what the change of tool does is not mixed with
    // the edit that follows.
    void choose(SXNoteTool tool) {
        view->setTool(tool, nullptr);
        endUserAction();
    }
    // Replaces the selection with the notes at these indices, and an empty vector leaves nothing
    // selected. The undo frame is not closed here; the action that follows does that.
    void select(const std::vector<int32_t>& indices) {
        const ZKRef<ZKList> notes = ZKNew<ZKList>();
        for (int32_t index : indices)
            notes->addObject(song.getNote(index));
        view->selectOnlyNotes(notes);
    }
    bool isEnabled(const char* action) { return view->validateAction(ZKString::createWithCString(action)); }
    // Removing the representations while there are unsaved edits brings up a question, which
    // nobody would answer here. Emptying the undo stack first avoids that.
    void closeWithoutSaving() {
        song.phrase->getUndoManager()->removeAllActions();
        view->removeAllRepresentations();
    }

    /// On the screen: the middle of what shows the note, and so far from it.
    platform::PixelPoint at(int32_t index, ZTRepresentationType type, float right = 0, float below = 0) const {
        // The note must have a representation of this type under the current tool, because the
        // result is used at once. Choose the tool before asking for a place.
        const ZKRect bounds =
            view->getCurrentRepresentation()->findSubRepresentation(song.getNote(index), type)->getBounds();
        return toScreen({bounds.x + bounds.width / 2 + right, bounds.y + bounds.height / 2 + below});
    }
    platform::PixelPoint toScreen(ZKPoint point) const {
        // The fraction is cut off, not rounded, so the pixel can lie up to one unit beside the
        // exact point.
        const ZKPoint place = view->convertPointToScreen(point);
        return {static_cast<int>(place.x), static_cast<int>(place.y)};
    }
    /// Answers what undoing it would be called.
    std::string drag(platform::PixelPoint from, int right, int below) {
        // The distances are relative to the start. Positive values go right and down, so raising a
        // note takes a negative value for below.
        desktop.dragPointer(from, {from.x + right, from.y + below});
        return takeStepName();
    }
    std::string takeStepName() {
        // The frame has to be closed before the last one is read, or the step just made would not
        // be the one found. An empty string means that there is no step or that it has no name.
        endUserAction();
        ZKUndoStackFrame* frame = song.phrase->getUndoManager()->getLastUndoFrame();
        return frame && frame->getActionName() ? frame->getActionName()->getUTF8String() : std::string();
    }

    SXSourceWave* getWave() const { return song.recording.sourceWave; }
    // Play times of the note anchors in the order of the melody. Comparing two such lists shows
    // whether an edit or a tool has moved notes in time.
    std::vector<double> getTimes() const {
        std::vector<double> times;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(song.melody->getMelodyNotes()))
            times.push_back(note->getTimeAnchorPlayTime());
        return times;
    }
    // Times at which the first four bars begin: quanta 0, 4, 8 and 12 quarters. They describe the
    // time track independently of the notes.
    static std::vector<double> getBars(SXTimeTrack* timeTrack) {
        std::vector<double> bars;
        for (int32_t bar = 0; bar < 4; ++bar)
            bars.push_back(timeTrack->getTimeForQuanta(bar * 4 * quarter));
        return bars;
    }
    /// What the next one finds who opens the recording.
    static ZKRef<SXSourceWave> readAnalysis(ZKFilePath* path) {
        SXSourceWave::setCurrentReadPath(path);
        // The read path is static and outlives this call, so it is reset on the way out, also when
        // decoding fails. Otherwise a later read would find the path of this one.
        const ZKScopeExit end([] { SXSourceWave::setCurrentReadPath(nullptr); });
        const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
        ZKObject* wave =
            unarchiver->decodeObjectForChunk("DATA"_zk, SXSourceWavePool::getSharedPool()->getSXDFilePath(path));
        // ADD_FAILURE only records the failure and its reason, and the function goes on to return.
        // A caller that has to stop then must assert the result itself.
        if (!wave)
            ADD_FAILURE() << unarchiver->getFailureReason()->getUTF8String();
        return ZKCast<SXSourceWave>(wave);
    }

    // Members are built in this order and destroyed in reverse, so the view goes first, while the
    // song that it shows is still there.
    SampleTransport transport;
    SampleSong song;
    ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    ZKRef<SongDefinition> view = ZKNew<SongDefinition>();
};

} // namespace

TEST_F(SXDefEditorViewTest, HasAToolForEachThingThatCanBeWrong) {
    struct Case {
        SXNoteTool tool;
        // The details come on top of the separators, which are expected with each tool. The
        // selectable types are listed in full.
        ZTRepresentationTypes details, selectable;
        int32_t inspector;
    };
    const ZTRepresentationTypes separators{SXEditorNoteSeparatorRepType, SXEditorSegmStartSepaRepType,
                                           SXEditorSegmEndSepaRepType};
    const ZTRepresentationTypes notes{SXEditorNoteRepType};
    ZTRepresentationTypes notesAndSeparators = separators;
    notesAndSeparators.push_back(SXEditorNoteRepType);
    // The order has to be that of the tool box, because the loop below pairs a tool with its case
    // by index.
    const Case cases[] = {
        {SXSelectTool, notes, notesAndSeparators, SXInspector::DefinitionKind},
        {SXCorrectDetectedPitchTool, notes, notes, SXInspector::DefinitionKind},
        {SXNoteSeparationTool, notes, notesAndSeparators, SXInspector::DefinitionKind},
        {SXDefineScoreTimeTool, notes, notes, SXInspector::DefinitionTimeKind},
        {SXAssignScoreNoteTool,
         {SXEditorNoteOrigRepType, SXEditorNoteQuantRepType},
         {SXEditorNoteOrigRepType, SXEditorNoteQuantRepType},
         SXInspector::DefinitionToneScaleKind},
        {SXEditPitchAssignmentTool,
         {SXEditorNoteRepType, SXEditorNoteAssignmentRepType},
         {SXEditorNoteAssignmentRepType},
         SXInspector::DefinitionAssignmentKind},
        {SXEditPitchTransitionTool,
         {SXEditorNoteRepType, SXEditorNotePitchTransRepType},
         notes,
         SXInspector::DefinitionTransitionKind},
    };
    ZKToolBox* toolBox = view->getToolBox();
    // An assertion rather than an expectation, since with more tools than cases the loop would
    // read past the end of the array.
    ASSERT_EQ(toolBox->getTools()->getCount(), static_cast<int32_t>(std::size(cases)));
    for (int32_t index = 0; index < toolBox->getTools()->getCount(); ++index) {
        const Case& expected = cases[index];
        toolBox->setSelectedToolIndex(index);
        toolBox->chooseSelectedTool();
        endUserAction();
        EXPECT_EQ(view->getTool(), expected.tool);
        // The three separators plus the tool's details: for SXEditPitchAssignmentTool that makes 3
        // + 2 = 5 types, in any order.
        ZTRepresentationTypes shownTypes = separators;
        shownTypes.insert(shownTypes.end(), expected.details.begin(), expected.details.end());
        EXPECT_THAT(view->getDisplayedTypes(), UnorderedElementsAreArray(shownTypes)) << expected.tool;
        EXPECT_THAT(view->getSelectableRepresentationTypes(), UnorderedElementsAreArray(expected.selectable));
        EXPECT_EQ(view->getInspectorKind(), expected.inspector) << expected.tool;
        EXPECT_EQ(view->editsTimeTrack(), expected.tool == SXDefineScoreTimeTool);
        EXPECT_FALSE(view->hasUnsavedDefinitionChanges()) << "looking changes nothing";
        keep("definition-tool-" + std::to_string(expected.tool));
    }
}

TEST_F(SXDefEditorViewTest, SelectsWhatShowsItWithARectangle) {
    choose(SXAssignScoreNoteTool);
    const ZKRect visible = view->getVisibleRect();
    // Starts and ends 2 points inside the corners, so the rectangle covers nearly all that is
    // visible while both ends stay within the view.
    desktop.dragPointer(toScreen({visible.x + 2, visible.y + 2}),
                        toScreen({visible.x + visible.width - 2, visible.y + visible.height - 2}));
    endUserAction();
    const std::vector<ZTDisplayRep*> selected = view->getCurrentRepresentation()->getSelectedSubRepresentations();
    // Without this check an empty selection would pass the loop below. The tool can select two
    // types, yet the rectangle is expected to take just SXEditorNoteOrigRepType.
    EXPECT_FALSE(selected.empty());
    for (const ZTDisplayRep* box : selected)
        EXPECT_EQ(box->getRepType(), SXEditorNoteOrigRepType);
}

TEST_F(SXDefEditorViewTest, TellsThePanelOfTheToneScaleOfAnotherTonic) {
    choose(SXEditPitchAssignmentTool);
    ZTToneScale* toneScale = view->getEditorToneScale();
    const int32_t key = toneScale->getKeyBaseNote();
    const ZKRect visible = view->getVisibleRect();
    // The refreshes are compared with the number before the clicks, as choosing the tool may
    // already have caused some.
    const int32_t formerRefreshes = transport.toneScaleRefreshes;
    // Tries places down the left edge in steps of 4 points, so the test need not know where a
    // tonic is drawn. It stops as soon as the key differs. If the bottom is reached first, the
    // expectation below fails.
    for (float y = visible.y + 4; y < visible.y + visible.height && toneScale->getKeyBaseNote() == key; y += 4)
        desktop.click(toScreen({visible.x + 4, y}), platform::PointerButton::Left, 2);
    EXPECT_NE(toneScale->getKeyBaseNote(), key);
    EXPECT_GT(transport.toneScaleRefreshes, formerRefreshes);
}

// While SXAssignScoreNoteTool is chosen, the anchors of tonal notes play where the time track puts
// their score positions. The recorded times must come back with a tool that does not do this, and
// the bars must be the same throughout.
TEST_F(SXDefEditorViewTest, ShowsNotesOnTheirBeatsWhileThoseAreAssigned) {
    const std::vector<double> recorded = getTimes();
    const std::vector<double> bars = getBars(song.phrase->getTimeTrack());
    choose(SXAssignScoreNoteTool);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(song.melody->getMelodyNotes()))
        if (!note->isNonTonal()) {
            EXPECT_NEAR(note->getTimeAnchorPlayTime(),
                        song.phrase->getTimeTrack()->getTimeForQuanta(note->getScorePositionQuanta(false)), 0.001);
        }
    // Collects the left edges of all representations. If the first layout had used times from
    // before the notes moved, invalidating everything would shift some of them.
    const auto getPlaces = [&] {
        std::vector<float> places;
        for (ZTDisplayRep* representation : view->getCurrentRepresentation()->getSubRepresentations())
            places.push_back(representation->getBounds().x);
        return places;
    };
    const std::vector<float> places = getPlaces();
    view->invalidateAllRepresentations();
    EXPECT_EQ(getPlaces(), places) << "notes and their frames belong together from the start";
    // Going from one tool of this kind to another must not bring the recorded times back in
    // between; only the next choice does.
    choose(SXMoveNoteAnchorTool);
    EXPECT_NE(getTimes(), recorded);
    choose(SXEditPitchAssignmentTool);
    EXPECT_THAT(getTimes(), Pointwise(DoubleNear(1e-6), recorded));
    EXPECT_THAT(getBars(song.phrase->getTimeTrack()), Pointwise(DoubleNear(1e-9), bars));
}

// An edit made with one tool is undone with another and redone with the first. The score position
// has to follow the undo stack, while the play times have to follow the tool chosen at that
// moment.
TEST_F(SXDefEditorViewTest, UndoesBeatsWithEveryTool) {
    const std::vector<double> recorded = getTimes();
    SXMelodyNote* note = song.getNote(3);
    const int32_t position = note->getScorePositionQuanta(true);
    choose(SXAssignScoreNoteTool);
    // A quarter of a quarter note earlier, that is a sixteenth.
    view->moveNoteBeat(note, -quarter / 4);
    endUserAction();
    EXPECT_EQ(note->getScorePositionQuanta(true), position - quarter / 4);
    EXPECT_TRUE(view->hasUnsavedDefinitionChanges());

    // The beat stays changed, but this tool shows the recorded times, so moving a beat must not
    // show in them, neither before nor after the undo.
    choose(SXSelectTool);
    EXPECT_THAT(getTimes(), Pointwise(DoubleNear(1e-6), recorded));
    song.phrase->getUndoManager()->undo();
    EXPECT_EQ(note->getScorePositionQuanta(true), position);
    EXPECT_THAT(getTimes(), Pointwise(DoubleNear(1e-6), recorded));

    // The redo below works only if choosing a tool neither adds a step nor drops the undone one.
    choose(SXAssignScoreNoteTool);
    song.phrase->getUndoManager()->redo();
    EXPECT_EQ(note->getScorePositionQuanta(true), position - quarter / 4);
    EXPECT_NEAR(note->getTimeAnchorPlayTime(), song.phrase->getTimeTrack()->getTimeForQuanta(position - quarter / 4),
                0.001);
}

TEST_F(SXDefEditorViewTest, SavesTheRecordingsOwnBarsAndNotes) {
    const std::vector<double> bars = getBars(song.phrase->getTimeTrack());
    // The play tempo and the tool both change the times on display. The file must get the bars as
    // they were before this, which is why they are read first.
    song.phrase->setPlayTempo(1.1);
    choose(SXAssignScoreNoteTool);
    view->moveNoteBeat(song.getNote(3), -quarter / 4);
    endUserAction();
    const int32_t position = song.getNote(3)->getScorePositionQuanta(true);
    // Taken after the edit and before the save. Saving may not leave the display with the
    // recording's own times, even though those are what it writes.
    const std::vector<double> shownTimes = getTimes();

    view->saveMelodyDefinition();
    EXPECT_FALSE(view->hasUnsavedDefinitionChanges());
    EXPECT_THAT(getTimes(), Pointwise(DoubleNear(1e-6), shownTimes)) << "the display stays";
    EXPECT_DOUBLE_EQ(song.phrase->getArrPlayTempo(), 1.1);

    const ZKRef<SXSourceWave> saved = readAnalysis(getWave()->getSoundFilePath());
    ASSERT_TRUE(saved);
    // Compared with the bars at the original tempo, not with those at 1.1, while the score
    // position below has to be the edited one.
    EXPECT_THAT(getBars(saved->getTimeTrack()), Pointwise(DoubleNear(1e-6), bars));
    EXPECT_EQ(saved->getNotes()->getObjectAtIndex<SXMelodyNote>(3)->getScorePositionQuanta(true), position);
    song.phrase->setPlayTempo(1);
}

TEST_F(SXDefEditorViewTest, KeepsEditsThatCannotBeSaved) {
    select({1});
    perform("SXSetSlideNoteTypeAction");
    const std::filesystem::path folder(song.recording.folder.path());
    // A plain file takes the place of the folder, so nothing can be found or written under the
    // former path.
    std::filesystem::remove_all(folder);
    std::ofstream(folder) << "in the way";
    EXPECT_EQ(
        answerAlert(desktop, "OK", [&] { view->saveMelodyDefinition(); }),
        "Saving melody definition of Take.wav failed.\n\nTake.wav is no longer where it was opened. Its disk may be "
        "missing.");
    // After the failed save the edit still counts as unsaved and can be undone. The wave's own
    // note is still Tonal: the edit lives in the melody and has not been passed on.
    EXPECT_TRUE(view->hasUnsavedDefinitionChanges());
    EXPECT_TRUE(song.phrase->getUndoManager()->canUndo());
    EXPECT_EQ(getWave()->getNotes()->getObjectAtIndex<SXMelodyNote>(1)->getNoteType(), SXMelodyNote::Tonal);
}

TEST_F(SXDefEditorViewTest, KeepsCorrectionsThatCannotBeSavedAtTheEnd) {
    select({1});
    perform("SXSetSlideNoteTypeAction");
    // A directory under the name of the analysis file keeps that file from being written, while
    // the folder stays in place.
    const std::filesystem::path analysis(song.recording.folder / "Take.wav.sxd");
    std::filesystem::remove(analysis);
    std::filesystem::create_directory(analysis);
    // A reference of its own, because the wave is examined after the view has let go of its
    // representations.
    const ZKRef<SXSourceWave> wave = getWave();
    // The alerts appear while removeAllRepresentations() is still running, so the answers are
    // queued beforehand. The second is queued from within the first, since the alert with "OK"
    // comes up only after "Save" has failed.
    desktop.later([&] {
        pressButton(desktop, "Save");
        desktop.later([&] { pressButton(desktop, "OK"); });
    });
    view->removeAllRepresentations();
    // The view is closing and cannot keep the edit, so here, unlike after a failed save in an open
    // view, the wave takes over the note type and is marked as needing a check.
    EXPECT_EQ(wave->getNotes()->getObjectAtIndex<SXMelodyNote>(1)->getNoteType(), SXMelodyNote::Slide);
    EXPECT_TRUE(wave->getDetectSoundfileParameters()->needsChecking());

    // The next time that the window closes they are written, without a question.
    std::filesystem::remove(analysis);
    // With the undo stack emptied there is no edit left to ask about. What gets written has to
    // come from the wave, which kept the correction.
    song.phrase->getUndoManager()->removeAllActions();
    view->setDefinitionMelody(song.melody);
    view->removeAllRepresentations();
    EXPECT_EQ(readAnalysis(wave->getSoundFilePath())->getNotes()->getObjectAtIndex<SXMelodyNote>(1)->getNoteType(),
              SXMelodyNote::Slide);
}

TEST_F(SXDefEditorViewTest, MayBeClosedByOthersWhileItAsks) {
    const ZKRef<SXSourceWave> wave = getWave();
    select({1});
    perform("SXSetSlideNoteTypeAction");
    // Runs while the question of the outer removeAllRepresentations() is open. It closes the view
    // a second time and answers that question with "Save", then answers the outer one with "Don't
    // save".
    desktop.later([&] {
        EXPECT_EQ(answerAlert(desktop, "Save", [&] { view->removeAllRepresentations(); }), "Save melody definition?");
        pressButton(desktop, "Don't save");
    });
    view->removeAllRepresentations();
    // The inner answer came first and holds: the later "Don't save" must not take back what has
    // been saved.
    EXPECT_EQ(wave->getNotes()->getObjectAtIndex<SXMelodyNote>(1)->getNoteType(), SXMelodyNote::Slide);
}

TEST_F(SXDefEditorViewTest, SavesWhetherTheNotesHavePitches) {
    ASSERT_TRUE(getWave()->hasTonalNotes());
    // No note is altered, yet this alone must count as an unsaved change and reach the file.
    song.melody->_setNotesHaveTonalMeaning(false);
    endUserAction();
    EXPECT_TRUE(view->hasUnsavedDefinitionChanges());
    view->saveMelodyDefinition();
    EXPECT_FALSE(readAnalysis(getWave()->getSoundFilePath())->hasTonalNotes());
}

TEST_F(SXDefEditorViewTest, OutlivesItsNotes) {
    song.melody->removeAllNotes();
    endUserAction();
    view->saveMelodyDefinition(); // nobody can take them back after this
    // This call and the update of the segment tables have no expectation of their own. They have
    // to get through with a melody that has no notes.
    song.phrase->setPlayTempo(0.5);
    ZKUndoManager* undoManager = getWave()->getUndoManager();
    // Once its notes are gone, the wave may have no undo manager, but it may not have one other
    // than the phrase's.
    EXPECT_TRUE(!undoManager || undoManager == song.phrase->getUndoManager());
    getWave()->updateWaveSegmentTables();
    // Makes a new unsaved change after the save, so that closing has something to ask about.
    song.melody->_setNotesHaveTonalMeaning(false);
    endUserAction();
    EXPECT_EQ(answerAlert(desktop, "Save", [&] { view->removeAllRepresentations(); }), "Save melody definition?");
}

TEST_F(SXDefEditorViewTest, AsksWhetherToSaveAtTheEnd) {
    // Reads the file anew at each call, so the result does not depend on the wave in memory.
    const auto getSavedType = [&] {
        return readAnalysis(getWave()->getSoundFilePath())
            ->getNotes()
            ->getObjectAtIndex<SXMelodyNote>(1)
            ->getNoteType();
    };
    // "Don't save" has to come first: the file then still holds Tonal. After "Save" it would hold
    // Slide, and the other case could not be told apart.
    for (const auto& [button, savedType] :
         {std::pair{"Don't save", SXMelodyNote::Tonal}, {"Save", SXMelodyNote::Slide}}) {
        select({1});
        perform("SXSetSlideNoteTypeAction");
        EXPECT_EQ(answerAlert(desktop, button, [&] { view->removeAllRepresentations(); }), "Save melody definition?");
        EXPECT_EQ(getSavedType(), savedType);
        // Takes the edit back in the melody, so that the next round starts from Tonal again, then
        // forgets the redo as well and gives the melody back to the emptied view.
        song.phrase->getUndoManager()->undo();
        song.phrase->getUndoManager()->removeAllActions();
        view->setDefinitionMelody(song.melody);
    }
}

TEST_F(SXDefEditorViewTest, ShowsHowNotesPlayOnceTheyAreSeparatedAnew) {
    for (const char* action : {"SXTakeSeparationSensitivityAction", "SXTakeSilenceLimitAction"}) {
        // Reset for each action, so that the second cannot pass with the updates of the first.
        view->inspectorUpdateCount = 0;
        send(action, 0.2F);
        EXPECT_GT(view->inspectorUpdateCount, 0) << action;
    }
}

TEST_F(SXDefEditorViewTest, GivesBackTheRecordingsNotesAsTheyWere) {
    // Flattens the wave into three settings followed by two numbers for each note, so five notes
    // give 13 values. Added or removed notes show in the length, moved or retuned ones in the
    // values.
    const auto describe = [](SXSourceWave* wave) {
        std::vector<double> values{wave->getDetectSoundfileParameters()->getSeparationPeakLimit(),
                                   double(wave->getDetectSoundfileParameters()->getNoteSeparationMode()),
                                   double(wave->getPlayAlgorithmParams()->_timeMode)};
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(wave->getNotes()))
            values.insert(values.end(), {note->getStartInSourceWave(), note->getOrigPitchCenter()});
        return values;
    };
    const auto describeFile = [&] { return describe(readAnalysis(getWave()->getSoundFilePath())); };
    const std::vector<double> before = describe(getWave());
    // One change goes through an action of the view, the other straight to the wave. Both must be
    // undone, redone and given up in the same way.
    const std::function<void()> changes[] = {
        [&] { send("SXTakeSeparationSensitivityAction", 0.2F); },
        [&] { getWave()->changeMaterialMode(1); },
    };
    for (const auto& change : changes) {
        change();
        endUserAction();
        const std::vector<double> after = describe(getWave());
        EXPECT_NE(after, before);
        song.phrase->getUndoManager()->undo();
        EXPECT_EQ(describe(getWave()), before);
        // Not even the step and its undo may touch the file, which is compared with the state from
        // before the first change.
        EXPECT_EQ(describeFile(), before);
        song.phrase->getUndoManager()->redo();
        EXPECT_EQ(describe(getWave()), after);
        // The change has been redone and is in the wave when the view closes. "Don't save" must
        // therefore restore the wave itself, not just leave the file alone.
        EXPECT_EQ(answerAlert(desktop, "Don't save", [&] { view->removeAllRepresentations(); }),
                  "Save melody definition?");
        EXPECT_EQ(describe(getWave()), before);
        EXPECT_EQ(describeFile(), before);
        // The step is still on the stack after closing. Undoing and then forgetting it lets the
        // next change start from the same melody.
        song.phrase->getUndoManager()->undo();
        song.phrase->getUndoManager()->removeAllActions();
        view->setDefinitionMelody(song.melody);
    }
}

TEST_F(SXDefEditorViewTest, CorrectsThePitchInTheMiddleOfANoteAndSeparatesItElsewhere) {
    ZTDisplayRep* note = view->getCurrentRepresentation()->findSubRepresentation(song.getNote(0), SXEditorNoteRepType);
    const auto getTool = [&](float distanceFromMiddle) {
        const ZKRect bounds = note->getBounds();
        return view->getContextTool(
            SXSelectTool, note, {bounds.x + bounds.width / 2, bounds.y + bounds.height / 2 + distanceFromMiddle}, 0);
    };
    const float toTheEdge = note->getBounds().height / 2;
    EXPECT_EQ(getTool(0), SXCorrectDetectedPitchTool);
    // Counted from the middle, this lies 2 points inside the upper edge: with a height of 40 it is
    // 2 - 20 = -18. The next one lies 5 points below the lower edge, outside the note.
    EXPECT_EQ(getTool(2 - toTheEdge), SXNoteSeparationTool);
    EXPECT_EQ(getTool(toTheEdge + 5), SXSelectTool);
    // Without pitches there is none to correct, so the middle offers separation as well.
    song.melody->_setNotesHaveTonalMeaning(false);
    EXPECT_EQ(getTool(0), SXNoteSeparationTool);
}

TEST_F(SXDefEditorViewTest, EnablesWhatADefinitionAllows) {
    const int32_t count = song.melody->getMelodyNotes()->getCount();
    const int32_t silence = count - 1; // it goes with the last note
    const int32_t last = silence - 1;
    // The allowed selections are runs at either end of the melody: the first notes, or the last
    // note with or without its silence. The silence alone, notes in the middle, and both ends at
    // once are refused.
    const struct {
        std::vector<int32_t> selection;
        bool canDelete;
    } cases[] = {{{}, false},        {{0}, true},           {{last}, true},     {{last, silence}, true},
                 {{silence}, false}, {{0, silence}, false}, {{0, last}, false}, {{1, 2}, false},
                 {{0, 1}, true}};
    for (const char* action : {"ZKDelete", "ZKCut"})
        for (const auto& [selection, canDelete] : cases) {
            SCOPED_TRACE(PrintToString(selection));
            select(selection);
            EXPECT_EQ(isEnabled(action), canDelete);
            // Performed even when it is disabled, because it must then leave the notes alone. The
            // undo that follows restores the count, on which the indices of the next case rely.
            perform(action);
            EXPECT_EQ(song.melody->getMelodyNotes()->getCount() < count, canDelete);
            song.phrase->getUndoManager()->undo();
        }
    EXPECT_FALSE(isEnabled("ZKPaste"));
    EXPECT_TRUE(isEnabled("SXSetSilenceNoteTypeAction"));
    choose(SXNoteSeparationTool);
    EXPECT_FALSE(isEnabled("SXSetSilenceNoteTypeAction"));
    select({0});
    // The action is disabled with this tool, and performing it regardless must leave the note
    // Tonal.
    perform("SXSetSilenceNoteTypeAction");
    EXPECT_EQ(song.getNote(0)->getNoteType(), SXMelodyNote::Tonal);
}

TEST_F(SXDefEditorViewTest, MovesTheBarsUnderTheNotes) {
    const std::vector<double> times = getTimes();
    const int32_t position = song.getNote(3)->getScorePositionQuanta(true);
    struct Case {
        int32_t grid;
        double seconds;
        int32_t quanta;
    };
    // Half a quarter takes 0.25 seconds, so a quarter takes 0.5 and a bar of four takes 2, which
    // is the step expected with a grid of -1.
    for (const Case& each : {Case{quarter / 2, 0.25, quarter / 2}, Case{-1, 2, 4 * quarter}}) {
        view->setQuantizeQuanta(each.grid);
        const double start = song.phrase->getTimeTrack()->getFirstBarPosition()->getExternalTime();
        EXPECT_EQ(send("SXTimeMoveForwardAction"), "Moving Bar Start");
        EXPECT_NEAR(song.phrase->getTimeTrack()->getFirstBarPosition()->getExternalTime(), start + each.seconds, 0.01);
        // The bars start later while the notes keep their times, so positions counted from the
        // first bar become smaller by the same amount.
        EXPECT_EQ(song.getNote(3)->getScorePositionQuanta(true), position - each.quanta) << each.grid;
        EXPECT_EQ(song.getNote(3)->getScorePositionQuanta(false), position - each.quanta) << each.grid;
        EXPECT_THAT(getTimes(), Pointwise(DoubleNear(1e-6), times));
        // Goes back by the opposite action, not by undo, so that the next grid starts from the
        // same position.
        send("SXTimeMoveBackwardAction");
        EXPECT_EQ(song.getNote(3)->getScorePositionQuanta(true), position);
    }
}

TEST_F(SXDefEditorViewTest, FindsTheToneScaleOfTheNotes) {
    ZTToneScale* toneScale = song.phrase->getToneScale();
    toneScale->setKeyFromScale(1);
    EXPECT_EQ(send("SXFindScaleAssumingStandardTuningAction"), "Changing Tone Scale");
    EXPECT_EQ(toneScale->getKeyAccidentals(), 1) << "G major";
    EXPECT_EQ(toneScale->getDefinitionState(), ZTToneScaleIsFromUser);
    EXPECT_EQ(send("SXTakeScaleTuningOffsetAction", 30), "Changing Tone Scale");
    EXPECT_EQ(toneScale->getTuningOffset(), 30);
    // Takes back the tuning offset alone, as finding the scale was a step of its own.
    song.phrase->getUndoManager()->undo();
    EXPECT_EQ(toneScale->getTuningOffset(), 0);

    // Emptied so that canUndo() depends on the answer alone. For the same reason "Don't Apply" has
    // to come before "Apply", which leaves a step behind.
    song.phrase->getUndoManager()->removeAllActions();
    for (const char* answer : {"Don't Apply", "Apply"}) {
        const std::string question =
            answerAlert(desktop, answer, [&] { send("SXFindTuningOffsetFromStandardTuning"); });
        EXPECT_THAT(question, StartsWith("A tuning offset of "));
        // The string_view makes this a comparison of the text; two char pointers would be compared
        // by address.
        EXPECT_EQ(song.phrase->getUndoManager()->canUndo(), answer == std::string_view("Apply"));
    }
}

TEST_F(SXDefEditorViewTest, SpreadsNotesToLetTheirTransitionsBeHeard) {
    choose(SXEditPitchTransitionTool);
    const auto getPitches = [&] {
        std::vector<float> pitches;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(song.melody->getMelodyNotes()))
            pitches.push_back(note->getPitch());
        return pitches;
    };
    const std::vector<float> pitches = getPitches();
    send("SXRedistributeNotesAction");
    const std::vector<float> spread = getPitches();
    EXPECT_NE(spread, pitches);
    // A second time must give yet other pitches, not the same spread again.
    send("SXRedistributeNotesAction");
    EXPECT_NE(getPitches(), spread);
    // Leaving the tool restores the pitches to within 0.01. The spread is for listening and may
    // not count as a change to the definition.
    choose(SXSelectTool);
    EXPECT_THAT(getPitches(), Pointwise(FloatNear(0.01F), pitches));
    EXPECT_FALSE(view->hasUnsavedDefinitionChanges());
}

TEST_F(SXDefEditorViewTest, HearsThePitchOfSeparatedNotesAgain) {
    choose(SXNoteSeparationTool);
    const int32_t count = song.melody->getMelodyNotes()->getCount();
    select({3});
    perform("SXSeparateNotesAction");
    EXPECT_EQ(song.melody->getMelodyNotes()->getCount(), count + 1);
    // The new note follows the one that was split, at index 4. Its pitch must be detected from its
    // own part of the recording, at about 7400, which is 100 for each step of note number 74.
    EXPECT_NEAR(song.getNote(4)->getPitch(), 7400, 30);
    song.phrase->getUndoManager()->undo();
    EXPECT_EQ(song.melody->getMelodyNotes()->getCount(), count);
}

TEST_F(SXDefEditorViewTest, CorrectsNotesWithThePointer) {
    const int32_t count = song.melody->getMelodyNotes()->getCount();
    // 1200 cents make an octave, so dragging down by this many pixels should take the pitch from
    // about 7400 to 6200.
    const float pixelsPerOctave = 1200 * view->getPixelsPerCent();

    // The detection may have heard a note in another octave.
    EXPECT_EQ(drag(at(3, SXEditorNoteRepType), 0, static_cast<int>(pixelsPerOctave)), "Redetecting Note Pitch");
    EXPECT_NEAR(song.getNote(3)->getPitch(), 6200, 60);
    song.phrase->getUndoManager()->undo();
    EXPECT_NEAR(song.getNote(3)->getPitch(), 7400, 30);

    // Above its middle a note is separated.
    choose(SXNoteSeparationTool);
    // Taken once, so that both clicks land on the same spot even if the first one changes what is
    // drawn.
    const platform::PixelPoint middle = at(3, SXEditorNoteRepType);
    desktop.click(middle);
    desktop.click(middle, platform::PointerButton::Left, 2);
    EXPECT_EQ(takeStepName(), "Splitting Note");
    EXPECT_EQ(song.melody->getMelodyNotes()->getCount(), count + 1);
    keep("definition-split");
    song.phrase->getUndoManager()->undo();
    // The steps below address notes 3 and 4 by index, which is meaningful only when the split has
    // been undone.
    ASSERT_EQ(song.melody->getMelodyNotes()->getCount(), count);

    const double end = song.getNote(3)->getEndInSourceWave();
    // The separator at the start of note 4 is also the end of note 3, so moving it left shortens
    // note 3.
    drag(at(4, SXEditorNoteSeparatorRepType), -10, 0);
    EXPECT_LT(song.getNote(3)->getEndInSourceWave(), end - 0.05);
}

TEST_F(SXDefEditorViewTest, CorrectsBeatsWithThePointer) {
    // The second bar line is drawn to the left: the first bar is faster, and the notes stay.
    const std::vector<double> times = getTimes();
    choose(SXDefineScoreTimeTool);
    const auto getBarLine = [&] { return song.phrase->getTimeTrack()->getTimeForQuanta(4 * quarter); };
    const double barLine = getBarLine();
    const int way = -20;
    // Near the bottom of the view, which is 400 high, so that the drag takes hold of the bar line
    // and not of a note.
    const float belowTheNotes = view->getVisibleRect().y + 390;
    EXPECT_EQ(drag(toScreen({view->getXForTime(barLine), belowTheNotes}), way, 0), "Changing Tempo");
    // The distance in pixels becomes seconds: at 100 pixels per second, -20 would be 0.2 seconds
    // earlier.
    EXPECT_NEAR(getBarLine(), barLine + way / view->getPixelsPerSecond(), 0.02);
    EXPECT_THAT(getTimes(), Pointwise(DoubleNear(1e-6), times));
    song.phrase->getUndoManager()->undo();
    EXPECT_NEAR(getBarLine(), barLine, 1e-6);

    choose(SXAssignScoreNoteTool);
    const int32_t position = song.getNote(3)->getScorePositionQuanta(true);
    EXPECT_EQ(drag(at(3, SXEditorNoteQuantRepType), -12, 0), "Assigning Note Beat");
    EXPECT_LT(song.getNote(3)->getScorePositionQuanta(true), position);
}

TEST_F(SXDefEditorViewTest, AssignsPitchesWithThePointer) {
    choose(SXEditPitchAssignmentTool);
    const auto getAssignedNote = [&] { return song.getNote(3)->getAssignedNoteNumber(-1, nullptr); };
    EXPECT_EQ(getAssignedNote(), 74);
    // A semitone is 100 cents, rounded to whole pixels because the pointer moves by those.
    const int semitone = static_cast<int>(std::lround(100 * view->getPixelsPerCent()));
    EXPECT_EQ(drag(at(3, SXEditorNoteAssignmentRepType), 0, -2 * semitone), "Assigning Note Pitch");
    // Up is negative, so the note rises. The check asks for a higher note rather than for exactly
    // 76.
    EXPECT_GT(getAssignedNote(), 74);
    keep("definition-assigned");
    song.phrase->getUndoManager()->undo();
    EXPECT_EQ(getAssignedNote(), 74);
}
