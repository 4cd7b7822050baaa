/*
 * Opens arrangement, editor and definition windows on a sample document and checks that they
 * follow it through edits, undo, redo, reverting, saving and closing. One fixture under several
 * names supplies a document with two imported melodies, and helpers that find controls and keep
 * pictures. Changes reach the windows through queued notifications, so tests call idle() between a
 * change and a look at its result. Undo frames are closed around an edit to make it a step of its
 * own. Answers to dialogs, and mouse or key input for them, are queued before the call that waits
 * for them.
 */
#include "Common/Application/Windows/SXEditorController.h"

#include "Common/Application/Actions/SXActions.h"
#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Application/Definition/SXDefEditorView.h"
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Application/Documents/SXInsertTrackController.h"
#include "Common/Application/Preferences/SXApplicationPreferences.h"
#include "Common/Application/ToneScales/ZTToneScaleController.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXDefEditorController.h"
#include "Common/Application/Windows/SXZoroViewControllerLogic.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerInsert.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/BuiltFiles.h"
#include "tests/Common/Application/Documents/DescribePhrase.h"
#include "tests/Common/Application/SampleApplication.h"
#include "tests/ZKAudio/PlugIns/SampleEffects.h"
#include "tests/ZKUserInterface/ColorAt.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace testing;

namespace {

// Loads the program's resources for as long as the object lives. The fixture lists it before
// SampleApplication, and bases are constructed in that order and destroyed in reverse, so the
// resources are there before the application starts and go after it has ended.
struct SampleResources {
    SampleResources() {
        const ZKPoolScope pool;
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
    }
    ~SampleResources() { ZKApplication::setResourcePacket(nullptr); }
};

/// A document with melodies, and its windows.
class SXDocumentWindowsTest : public Test, SampleResources, protected SampleApplication {
protected:
    // The sounds land in the first two tracks, Lead at index 0 and Bass at 1. The other tracks
    // stay empty. The body runs after the members are initialised, so the document is open
    // already.
    SXDocumentWindowsTest() {
        for (const char* name : {"Lead.wav", "Bass.wav"})
            document->importSoundFile(writeMelody(name));
    }
    // Looks the track up anew on each call, so the result follows a removal, an undo or a new
    // order of tracks. Keep the pointer instead where one particular melody is meant.
    SXMelody* melody(int32_t index) const { return document->getArrangement()->getTrackAtIndex(index)->getMelody(); }
    // The editor shows the first melody only. Tests that need several create their editor with a
    // list.
    SXEditorController* openEditor() { return document->createEditorController(ZKList::createWithObjects(melody(0))); }
    // Brings the window up to date before drawing it, as a pending notification would otherwise be
    // missing from the picture.
    void keep(SXZoroViewController* controller, const std::string& name) {
        idle();
        controller->getWindow()->display();
        keepPicture(controller->getWindow()->getRootView()->getPlatformWindow()->picture(), name);
    }
    // Does by hand what follows an event in the running program: first the queued notifications,
    // then the processing after events, which may rely on what they have changed.
    static void idle() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        ZKRunPostEventProcessing(nullptr);
    }
    static std::string titleOf(SXZoroViewController* controller) {
        return controller->getWindow()->getTitle()->getUTF8String();
    }
    // Searches depth first and returns the first view of type T with exactly this tool tip, or
    // null. Views without a tool tip are passed over but still searched below.
    template <class T>
    static T* findView(ZKView* view, const char* toolTip) {
        if (auto* found = ZKCast<T>(view);
            found && found->getToolTip() && found->getToolTip()->getUTF8String() == toolTip)
            return found;
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (T* below = findView<T>(subview, toolTip))
                return below;
        return nullptr;
    }

    // The same search, but by the action that the button performs.
    static ZKView* findQuantizeButton(ZKView* view) {
        if (auto* button = ZKCast<ZKPullDownButton>(view);
            button && button->getActionName() && button->getActionName()->isEqual("GMToggleQuantizeAction"_zk))
            return button;
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (ZKView* below = findQuantizeButton(subview))
                return below;
        return nullptr;
    }

    // Members are initialised in the order of their declaration, so the look is in place before
    // the document is opened.
    const ProductLook look;
    SXArrangementDocument* const document = openNewDocument();
};

using SXEditorControllerTest = SXDocumentWindowsTest;
using SXArrangementControllerTest = SXDocumentWindowsTest;

TEST_F(SXArrangementControllerTest, ShowsThePhrase) {
    SXArrangementController* controller = document->getArrangementController();
    ASSERT_TRUE(controller);
    EXPECT_EQ(titleOf(controller), "Untitled Arrangement");
    EXPECT_EQ(application->getCurrentController(), controller);
    keep(controller, "ArrangementWindow");
}

TEST_F(SXArrangementControllerTest, WritesNotesInTheirTracksAlsoOnceTheSongIsReverted) {
    SXArrangementView* view = document->getArrangementController()->getArrangementView();
    // Collects the vertical place of every note drawing, track by track. The window has to be
    // drawn first, as the layout may still be that from before the change.
    const auto getPlaces = [&] {
        idle();
        document->getArrangementController()->getWindow()->display();
        std::vector<float> places;
        for (ZTDisplayRep* track : view->getTrackReps())
            for (ZTDisplayRep* note : track->getSubRepresentations())
                places.push_back(note->getBounds().y);
        return places;
    };
    for (const char* name : {"Alto.wav", "Tenor.wav"})
        document->importSoundFile(writeMelody(name));
    view->toggleScoreDisplay();
    const std::vector<float> places = getPlaces();
    // 32 fits four imported sounds of four notes each, every note being drawn twice.
    EXPECT_THAT(places, SizeIs(32)) << "as blobs and on staves";
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    document->setFilePath(pathOf("Song.sar"));
    // The new name gives the revert something to take back. It asks once, so the answer is
    // prepared before the call.
    melody(0)->setNameFromUser("Voice"_zk);
    answer("Revert");
    ASSERT_TRUE(document->revert());
    EXPECT_THAT(takeQuestions(), SizeIs(1));
    // Reverting builds the tracks anew. The score display and the height of every note have to
    // come out the same, not just the number of notes.
    EXPECT_EQ(getPlaces(), places);
}

TEST_F(SXEditorControllerTest, ListsTheMelodiesOfThePhrase) {
    SXEditorController* controller = openEditor();
    auto* popUp = findView<ZKPopUpButton>(controller->getWindow()->getRootView(), "Select Current Melody");
    ASSERT_TRUE(popUp);
    keep(controller, "EditorWindow");
    // Eight tracks, empty ones included, and below them the entry that removes a melody from the
    // editor, at index 8.
    ASSERT_EQ(popUp->getNumberOfItems(), 9);
    EXPECT_EQ(popUp->getItemTitleAtIndex(1)->getUTF8String(), "2. Bass");
    EXPECT_EQ(popUp->getItemTitleAtIndex(8)->getUTF8String(), "Remove from Editor");
    EXPECT_EQ(popUp->getIntValue(), 0);
    EXPECT_EQ(titleOf(controller), "Untitled Arrangement - Lead");
    // The name can also come from the mixer. Here the menu and the window title have to follow
    // without a call of idle().
    document->getArrangement()->getTrackAtIndex(2)->getMixerTrack()->setTitle("Choir"_zk);
    EXPECT_EQ(popUp->getItemTitleAtIndex(2)->getUTF8String(), "3. Choir") << "named in the mixer";
    document->getArrangement()->getTrackAtIndex(0)->getMixerTrack()->setTitle("Solo"_zk);
    EXPECT_EQ(titleOf(controller), "Untitled Arrangement - Solo");

    popUp->selectItemAtIndex(1);
    perform(controller, "SXSelectEditedMelodyAction");
    idle();
    EXPECT_EQ(controller->getEditorView()->getCurrentMelody(), melody(1));
    EXPECT_EQ(titleOf(controller), "Untitled Arrangement - Bass");
    // The current melody is Bass at this point, so removing it from the editor makes Lead the
    // current one again.
    popUp->selectItemAtIndex(8);
    perform(controller, "SXSelectEditedMelodyAction");
    idle();
    EXPECT_EQ(controller->getEditorView()->getCurrentMelody(), melody(0));
}

TEST_F(SXEditorControllerTest, ListsTracksInTheirNewOrderAndByTheirNumbersWithoutANameOfTheirOwn) {
    SXEditorController* controller = openEditor();
    auto* popUp = findView<ZKPopUpButton>(controller->getWindow()->getRootView(), "Select Current Melody");
    SXArrangementView* tracks = document->getArrangementController()->getArrangementView();
    idle();
    // Picks up the track at this height, which is Lead, and moves it down by one. Bass is then
    // listed first, while the editor still shows Lead, now at index 1.
    tracks->selectTrackAt(10);
    tracks->moveDraggedTrackBy(1);
    idle();
    EXPECT_EQ(popUp->getItemTitleAtIndex(0)->getUTF8String(), "1. Bass");
    EXPECT_EQ(popUp->getIntValue(), 1);

    document->getArrangement()->getTrackAtIndex(1)->setName(""_zk);
    controller->updateInspectors(true);
    EXPECT_EQ(popUp->getItemTitleAtIndex(1)->getUTF8String(), "2. Track 2");
    EXPECT_EQ(titleOf(controller), "Untitled Arrangement - Track 2");
}

TEST_F(SXEditorControllerTest, ShowsTheWholePitchSnapInEachSkin) {
    for (ZKAppearance* skin :
         {static_cast<ZKAppearance*>(look.appearance), ZKAppearance::getAppearanceWithIdentifier("MetalAppearance"_zk),
          ZKAppearance::getAppearanceWithIdentifier("WindowsAppearance"_zk)}) {
        // The editor is opened after the skin is set and closed at the end of the round, so each
        // skin is measured on a window of its own.
        ZKAppearance::setCurrentAppearance(skin);
        SXEditorController* controller = openEditor();
        auto* button = findViewWithTitle<ZKPullDownButton>(controller->getWindow()->getRootView(), "Note");
        ASSERT_TRUE(button);
        // Only the room for text counts, and that depends on how the skin draws the button. Each
        // of the three modes has to fit, not just the one shown now.
        const float room = skin->getContentRect(ZKAppearance::PullDownButton, button->getBounds()).width;
        for (ZKString* mode : {"None"_zk, "Note"_zk, "Scale"_zk})
            EXPECT_LE(button->getDrawingFont()->getStringWidth(mode).width, room)
                << mode->getUTF8String() << " in " << skin->getTitle()->getUTF8String();
        controller->closeAndDetach();
    }
}

TEST_F(SXEditorControllerTest, TellsBesideTheToolsWhatIsSelected) {
    SXEditorController* controller = openEditor();
    SXEditorView* view = controller->getEditorView();
    // Clicks the middle of a note through the simulated desktop. The place is worked out anew each
    // time, after updating and drawing, because an earlier click or another tool may have changed
    // the layout.
    const auto clickNote = [&](int32_t index) {
        idle();
        controller->getWindow()->display();
        SXMelodyNote* note = melody(0)->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
        const ZKRect bounds =
            view->getCurrentRepresentation()->findSubRepresentation(note, SXEditorNoteRepType)->getBounds();
        const ZKPoint place = view->convertPointToScreen({bounds.x + bounds.width / 2, bounds.y + bounds.height / 2});
        desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
    };
    const auto getField = [&](const char* toolTip) {
        return findView<ZKTextField>(controller->getWindow()->getRootView(), toolTip);
    };
    clickNote(1);
    EXPECT_EQ(getField("Selected Note")->getTitle()->getUTF8String(), "E 3");
    view->setTool(SXEditPitchTool, "SXSetEditPitchToolAction"_zk);
    clickNote(2);
    EXPECT_EQ(getField("Selected Note")->getTitle()->getUTF8String(), "G 3");
    EXPECT_TRUE(getField("Selected Note Offset (cent)")->getIsEnabled());
    keep(controller, "EditorWindow-selected");
    const ZKRef<SXApplicationPreferences> preferences = ZKNew<SXApplicationPreferences>();
    // The setting says what middle C is called, and the number of every other note follows: the G
    // above it is G 5 when middle C is C5, and G 3 when it is C3. Ending with C3 brings back the
    // names from the beginning of the test.
    for (const auto& [middleC, name] : {std::pair{"C5"_zk, "G 5"}, {"C3"_zk, "G 3"}}) {
        SXSonopticApplication::storePreference("SXMidiOctaveToNamedOctaveDifference"_zk, middleC);
        preferences->applyOctaveNames();
        EXPECT_EQ(getField("Selected Note")->getTitle()->getUTF8String(), name);
    }
    // With nothing selected there is no note to offset, so the field has to be disabled.
    view->selectOnlyNotes(ZKList::createWithObjects());
    view->selectionDidChange(false);
    EXPECT_FALSE(getField("Selected Note Offset (cent)")->getIsEnabled());
}

TEST_F(SXEditorControllerTest, KeepsTheTrackNameThatWasTypedInTheMixerWhereTheNextDragChangesNothing) {
    SXEditorController* controller = openEditor();
    SXEditorView* view = controller->getEditorView();
    view->setTool(SXEditPitchTool, "SXSetEditPitchToolAction"_zk);
    // Without snapping, even a drag of a few pixels changes the pitch, so the drag below really
    // alters the note before it returns.
    view->setPitchSnapMode(SXPitchModeFree);
    idle();
    controller->getWindow()->display();
    auto* second = melody(0)->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(1);
    const ZKRect bounds =
        view->getCurrentRepresentation()->findSubRepresentation(second, SXEditorNoteRepType)->getBounds();
    const ZKPoint place = view->convertPointToScreen({bounds.x + bounds.width / 2, bounds.y + bounds.height / 2});
    const platform::PixelPoint note{static_cast<int>(place.x), static_cast<int>(place.y)};

    ZKAudioMixerController* mixer = ZKAudioMixerController::getSharedController();
    mixer->setMixer(document->getArrangement()->getAudioMixer());
    mixer->showMixer();
    auto* field = findViewWithTitle<ZKTextField>(mixer->getWindow()->getRootView(), "Lead");
    ASSERT_TRUE(field);
    // Moved aside so that the mixer doesn't cover the note. The place of the name field is taken
    // only after that.
    mixer->getWindow()->setFrameOrigin({1000, 700});
    const ZKPoint name = field->convertPointToScreen({5, 5});
    desktop.click({static_cast<int>(name.x), static_cast<int>(name.y)});
    // Return is not pressed, so the name is still being typed when the mouse goes to the note in
    // the other window.
    desktop.type(u"Solo");
    // Up by 9 pixels, back to the start, then released. The steps are queued before the press
    // because the drag is followed from within it. In the end the note has its old pitch.
    desktop.later([&] { desktop.movePointer({note.x, note.y - 9}); });
    desktop.later([&] { desktop.movePointer(note); });
    desktop.later([&] { desktop.release(note); });
    desktop.press(note);
    EXPECT_EQ(document->getArrangement()->getTrackAtIndex(0)->getMixerTrack()->getTitle()->getUTF8String(), "Solo");
    // The press on the note has ended the typing, which made an undo step. The drag without effect
    // must neither add a step above it nor take it away.
    EXPECT_EQ(document->getUndoManager()->getUndoMenuItemTitle()->getUTF8String(), "Undo Edit Track Title");
}

TEST_F(SXEditorControllerTest, ShowsThePitchOfTheSelectedNoteAsItIsCorrectedInTheDefinitionOfItsSound) {
    SXEditorController* controller = openEditor();
    auto* note = melody(0)->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(1);
    controller->getEditorView()->selectNote(note);
    const auto getName = [&] {
        ZKView* root = controller->getWindow()->getRootView();
        return std::string(findView<ZKTextField>(root, "Selected Note")->getTitle()->getUTF8String());
    };
    ASSERT_EQ(getName(), "E 3");
    application->openDefinitionEditorForNote(note);
    const ZKRef<SXDefArrangementDocument> definition =
        SXDefArrangementDocument::findForSourceWave(note->getSourceWave());
    SXMelody* heard = definition->getArrangement()->getTrackAtIndex(0)->getMelody();
    auto* heardNote = heard->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(1);
    // 1200 cents are an octave, which turns E 3 into E 4. The note corrected is the one in the
    // definition's own melody; the editor of the song learns of it through the source wave they
    // share.
    heardNote->_setPitchDetectCorrection(1200);
    note->getSourceWave()->redetectNotePitches(ZKList::createWithObjects(heardNote), false, false, true);
    definition->getUndoManager()->closeCurrentFrame();
    idle();
    EXPECT_EQ(getName(), "E 4");
    // The undo belongs to the definition, not to the song, yet the name shown in the song's editor
    // has to go back with it.
    definition->undo();
    idle();
    EXPECT_EQ(getName(), "E 3");
}

TEST_F(SXEditorControllerTest, ChecksInTheMenusWhatTheWindowInFrontShows) {
    application->setUpMainMenu();
    const SXMainMenuItems& items = application->getMainMenuItems();
    SXEditorController* controller = openEditor();
    perform(controller, "SXToggleShowScoreNotesAction");
    controller->getZoroView()->setEditsTimeTrack(true);
    idle();
    EXPECT_TRUE(items.scoreNotes->isChecked());
    EXPECT_TRUE(items.variableTempoEditing->isChecked());
    // The menu items stand for the window in front. The arrangement has its own score and tempo
    // settings, both off, so the marks vanish although the editor is unchanged.
    document->getArrangementController()->getWindow()->makeKeyAndOrderFront();
    EXPECT_FALSE(items.scoreNotes->isChecked());
    EXPECT_FALSE(items.variableTempoEditing->isChecked());

    document->getUndoManager()->closeCurrentFrame();
    EXPECT_TRUE(items.pitchedNotation->isChecked());
    // This setting belongs to the song, not to a window, so undoing it has to bring the mark back.
    perform(application, "SXToggleMelodyNotesHaveTonalMeaningAction");
    idle();
    EXPECT_FALSE(items.pitchedNotation->isChecked());
    document->undo();
    idle();
    EXPECT_TRUE(items.pitchedNotation->isChecked());
    EXPECT_FALSE(items.scrollToMarker->isEnabled()) << "there are no markers";
}

TEST_F(SXEditorControllerTest, KeepsTheBarsInPlaceWhenNotesFollowTheTempo) {
    SXEditorController* controller = openEditor();
    SXEditorView* view = controller->getEditorView();
    SXTimeTrack* timeTrack = document->getArrangement()->getTimeTrack();
    // The left edge of what is visible, in quarter notes. In seconds it has to change with the
    // tempo, so only the musical place can show that the bars stay put.
    const auto getFirstSeen = [&] {
        return timeTrack->getQuarterNotesForTime(view->getTimeAtX(view->getVisibleRect().x));
    };
    view->setNoteAdaptionToTempoActive(true);
    const double firstSeen = getFirstSeen();
    view->changeTempo(60, nullptr, true, true);
    idle();
    EXPECT_NEAR(getFirstSeen(), firstSeen, 0.05);
}

TEST_F(SXEditorControllerTest, ShowsAndHidesScoreNotes) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKString* key = "SXZoroViewShowsScoreNotes"_zk;
    // Set before the editor is opened, as the controller takes its initial state from this
    // preference.
    preferences->setObjectForKey(ZKNumber::createWithBool(true), key);
    SXEditorController* controller = openEditor();
    ASSERT_TRUE(controller->isShowingScoreNotes());
    keep(controller, "EditorWindow-score");
    const auto getNotesTop = [&] {
        return controller->getZoroView()->getEnclosingScrollView()->getClipView()->getFrame().y;
    };
    const float top = getNotesTop();
    perform(controller, "SXToggleShowScoreNotesAction");
    EXPECT_FALSE(controller->isShowingScoreNotes());
    // Without the strip of score notes the scroll area for the notes moves up by 65, and the
    // preference is switched off with it.
    EXPECT_EQ(getNotesTop(), top - 65);
    EXPECT_FALSE(preferences->getBoolForKey(key));

    // The clef and the notes stand on the same lines from the beginning.
    perform(controller, "SXToggleShowScoreNotesAction");
    keep(controller, "EditorWindow-score-again");
    ZKRootView* root = controller->getWindow()->getRootView();
    // Reads one column of pixels and returns the rows that differ from the topmost row of the
    // strip. The column must therefore touch nothing but staff lines.
    const auto getLines = [&](int x) {
        std::vector<int> lines;
        const platform::Surface& picture = root->getPlatformWindow()->picture();
        const int stripTop = ZKTruncate(controller->getZoroView()->getEnclosingScrollView()->getFrame().y) + 33;
        for (int y = stripTop; y < stripTop + 63; ++y)
            if (picture.pixel(x, y) != picture.pixel(x, stripTop))
                lines.push_back(y);
        return lines;
    };
    // Five rows, one for each line of a staff. Column 3 lies in the part with the clef and column
    // 880 among the notes; equal rows mean that the lines run on without a step.
    EXPECT_THAT(getLines(3), SizeIs(5));
    EXPECT_EQ(getLines(3), getLines(880));
}

TEST_F(SXEditorControllerTest, ChoosesWhichTracksAreHeard) {
    SXEditorController* controller = openEditor();
    auto* popUp = findView<ZKPopUpButton>(controller->getWindow()->getRootView(), "Played Tracks Mode");
    // Each action is paired with the value that both the menu and the view have to show. The
    // values are not in the order of the actions, so each step changes the mode.
    const std::pair<const char*, int32_t> actions[] = {{"SXSetPlayedTracksToSelectedTrackAction", 0},
                                                       {"SXSetPlayedTracksToArrangementAction", 2},
                                                       {"SXSetPlayedTracksToVisibleTracksAction", 1}};
    for (const auto& [name, mode] : actions) {
        EXPECT_TRUE(canPerform(controller, name));
        perform(controller, name);
        EXPECT_EQ(popUp->getIntValue(), mode);
        EXPECT_EQ(controller->getEditorView()->getAudibleTracksMode(), mode);
    }
}

TEST_F(SXEditorControllerTest, SilencesNoTrackBehindTheWindowOfItsSong) {
    ZKRef<ZKList> melodies = document->getArrangement()->getMelodies();
    // This editor shows all melodies and then goes behind the song's window. Removing a track
    // makes it update its list, and in doing so it must not mute a track while it isn't in front.
    document->createEditorController(melodies);
    idle();
    SXArrangementController* song = document->getArrangementController();
    song->orderWindowFront();
    idle();
    song->getArrangementView()->selectTrackAtIndex(0);
    answer("Remove");
    perform(document, "SXRemoveTrackAction");
    idle();
    EXPECT_FALSE(document->getArrangement()->getTrackAtIndex(0)->getMixerTrack()->isApplicationMuted());
}

TEST_F(SXEditorControllerTest, LeavesOneFreeRowForEffectsWhenATrackIsRemovedThatHadSeveral) {
    SXArrangement* phrase = document->getArrangement();
    ZKAudioMixer* mixer = phrase->getAudioMixer();
    mixer->updateFreeSlots();
    for (const int32_t row : {0, 1}) {
        phrase->getTrackAtIndex(0)->getMixerTrack()->getInsertAtIndex(row)->setProcessor(
            describeEffect("Gain")->createProcessor());
        mixer->updateFreeSlots();
    }
    ASSERT_EQ(mixer->getNumberOfInserts(), 3);
    document->getUndoManager()->closeCurrentFrame();
    document->getArrangementController()->getArrangementView()->selectTrackAtIndex(0);
    answer("Remove");
    perform(document, "SXRemoveTrackAction");
    // The remaining tracks have no effects, so only the free row is left. Undo brings both effects
    // back, and with them the three rows.
    EXPECT_EQ(mixer->getNumberOfInserts(), 1);
    document->getUndoManager()->closeCurrentFrame();
    document->undo();
    EXPECT_EQ(mixer->getNumberOfInserts(), 3);
}

TEST_F(SXEditorControllerTest, TakesItsGridFromTheCornerOfTheWindow) {
    SXEditorController* controller = openEditor();
    SXEditorView* view = controller->getEditorView();
    auto* button = ZKCast<ZKPullDownButton>(findQuantizeButton(controller->getWindow()->getRootView()));
    ASSERT_TRUE(button);
    ZKMenu* menu = button->getMenu();
    ASSERT_EQ(menu->getNumberOfItems(), 13);
    // Tags count from 1 and menu items from 0, so tag 4 is the item at index 3.
    const auto choose = [&](int32_t tag) { menu->getItemAtIndex(tag - 1)->performAction(); };
    choose(4);
    EXPECT_EQ(view->getQuantizeQuanta(), 1536);
    EXPECT_TRUE(menu->getItemAtIndex(3)->isChecked());
    choose(10);
    // The same menu also chooses seconds in place of bars, which is a display mode and leaves the
    // quanta as they are.
    EXPECT_EQ(view->getTimeDisplayMode(), SXZoroView::Seconds);
    EXPECT_TRUE(menu->getItemAtIndex(9)->isChecked());
    keep(controller, "EditorWindow-seconds");

    // The grid stays for when bars are shown again. A short click switches it off, but not that of seconds.
    perform(controller, "GMToggleQuantizeAction");
    view->setTimeDisplayMode(SXZoroView::BarsAndBeats);
    EXPECT_EQ(view->getQuantizeQuanta(), 1536);
    EXPECT_TRUE(view->isBeatSnapActive());
    perform(controller, "GMToggleQuantizeAction");
    EXPECT_FALSE(view->isBeatSnapActive());
}

TEST_F(SXEditorControllerTest, ShowsInspectorsAboveTheNotes) {
    SXEditorController* controller = openEditor();
    ZKScrollView* notes = controller->getZoroView()->getEnclosingScrollView();
    // The top of the notes without inspectors. Opening two moves it down, and closing both has to
    // lead back to exactly this value.
    EXPECT_EQ(notes->getFrame().y, 44);
    perform(controller, "SXToggleShowMidiIOAction");
    perform(controller, "SXToggleShowAlgorithmAction");
    keep(controller, "EditorWindow-inspectors");
    EXPECT_GT(notes->getFrame().y, 44);
    EXPECT_TRUE(controller->isShowingViewController("SXInspectorMidiSend"_zk));
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // What is shown is remembered under the name of the controller and the identifier of the
    // inspector, and is cleared again when the inspector is hidden.
    EXPECT_TRUE(preferences->getBoolForKey("SXEditorController_Shows_SXInspectorMidiSend"_zk));
    perform(controller, "SXToggleShowMidiIOAction");
    perform(controller, "SXToggleShowAlgorithmAction");
    EXPECT_EQ(notes->getFrame().y, 44);
    EXPECT_FALSE(preferences->getBoolForKey("SXEditorController_Shows_SXInspectorMidiSend"_zk));
}

TEST_F(SXEditorControllerTest, ForgetsMelodiesWhoseTrackIsRemoved) {
    SXEditorController* controller = openEditor();
    // Ends the step of the imports, so that the undo below brings the track back and leaves the
    // sounds in place.
    document->getUndoManager()->closeCurrentFrame();
    answer("Remove");
    perform(document, "SXRemoveTrackAction");
    document->getUndoManager()->closeCurrentFrame();
    idle();
    EXPECT_THAT(takeQuestions(), ElementsAre("Remove the Track and Delete its Content?\n\nLead"));
    EXPECT_EQ(document->getArrangement()->getTracks()->getCount(), 7);
    // The editor stays open without a melody and doesn't change over to another track.
    EXPECT_EQ(controller->getEditorView()->getShownMelodies()->getCount(), 0);
    document->undo();
    EXPECT_EQ(document->getArrangement()->getTrackAtIndex(0)->getName()->getUTF8String(), "Lead");
}

// As a beginner does who looks into it first.
TEST_F(SXEditorControllerTest, ShowsTheNotesThatComeWhereItWasOpenedForAnEmptyTrack) {
    SXArrangementDocument* song = openNewDocument();
    idle();
    perform(song, "SXShowEditorWindowAction");
    idle();
    const ZKRef<SXEditorController> editor = song->getEditorController();
    SXEditorView* view = editor->getEditorView();
    const auto getMelody = [song](int32_t track) {
        return song->getArrangement()->getTrackAtIndex(track)->getMelody();
    };
    // Imports a sound as an undo step of its own and expects the editor to show the track it went
    // into. The notes lie around 92, higher than those of the other samples, so the view has to
    // scroll to show them.
    const auto importInto = [&](int32_t track, const char* name) {
        song->getUndoManager()->closeCurrentFrame();
        song->importSoundFile(writeMelody(name, ZKSoundFileWAVE, {{0, 0.5, 90}, {0.5, 1, 94}, {1, 3, 92}}));
        song->getUndoManager()->closeCurrentFrame();
        idle();
        EXPECT_EQ(view->getCurrentMelody(), getMelody(track));
    };
    ASSERT_EQ(view->getCurrentMelody(), getMelody(0));
    importInto(0, "Whistling.wav");
    EXPECT_TRUE(ZKRectContainsRect(view->getVisibleRect(), view->getCurrentRepresentation()->getBounds()));
    // An editor opened only now serves as the measure: the one that was open before the notes came
    // has to end up with the same zoom.
    const SXEditorView* fresh = song->createEditorController(ZKList::createWithObjects(getMelody(0)))->getEditorView();
    EXPECT_NEAR(view->getPixelsPerCent(), fresh->getPixelsPerCent(), 0.01);
    EXPECT_EQ(view->getPixelsPerSecond(), fresh->getPixelsPerSecond());
    song->undo();
    idle();
    // Undo takes the notes away, but the editor must keep showing the track, which is empty again,
    // so that redo shows them in the same place.
    EXPECT_TRUE(view->isShowingMelody(getMelody(0))) << "the empty one";
    song->getUndoManager()->redo();
    idle();
    EXPECT_EQ(view->getCurrentMelody(), getMelody(0));
}

TEST_F(SXEditorControllerTest, ShowsTheNotesThatComeIntoItsEmptyTrackAndThatTrackWhenTheyAreTakenBack) {
    SXArrangementDocument* song = openNewDocument();
    const auto getMelody = [song](int32_t track) {
        return song->getArrangement()->getTrackAtIndex(track)->getMelody();
    };
    SXEditorView* view = song->createEditorController(ZKList::createWithObjects(getMelody(2)))->getEditorView();
    SXZoroView* arrangementView = song->getArrangementController()->getZoroView();
    // A sound goes into the first empty track. Round 0 shows track 2 while the notes go to 0;
    // rounds 1 and 2 show the very track that is filled. Each round ends with a redo, which keeps
    // the track filled for the next one.
    for (int32_t track = 0; track < 3; ++track) {
        SCOPED_TRACE(track);
        const int32_t shownTrack = track == 0 ? 2 : track; // the first notes of a song are shown in any case
        view->showMelodyOfTrack(shownTrack);
        idle();
        song->getUndoManager()->closeCurrentFrame();
        song->importSoundFile(writeMelody("Voice " + std::to_string(track) + ".wav", ZKSoundFileWAVE, {{0, 1, 90}}));
        song->getUndoManager()->closeCurrentFrame();
        idle();
        EXPECT_EQ(view->getCurrentMelody(), getMelody(track));
        EXPECT_EQ(arrangementView->getCurrentMelody(), getMelody(track));
        song->undo();
        idle();
        // Undo leads back to the track that was shown before the import, which in round 0 is not
        // the one that received the notes.
        EXPECT_EQ(view->getCurrentMelody(), getMelody(shownTrack));
        song->getUndoManager()->redo();
        idle();
        EXPECT_EQ(view->getCurrentMelody(), getMelody(track));
    }
}

TEST_F(SXEditorControllerTest, ShowsTheTrackInTheArrangementThatIsToBeRemovedOrGetsNeighbours) {
    SXZoroView* arrangementView = document->getArrangementController()->getZoroView();
    SXEditorController* editor = openEditor();
    // Puts the arrangement on track 1 and then the editor, which shows track 0, in front. The
    // action has to mean the editor's track, and the arrangement has to show it even if the user
    // cancels. Starting from track 1 each time keeps the second check from passing on account of
    // the first.
    const auto performInEditor = [&](const char* action) {
        document->getArrangementController()->getArrangementView()->selectTrackAtIndex(1);
        editor->showWindow();
        idle();
        perform(document, action);
        idle();
    };
    answer("Cancel");
    performInEditor("SXRemoveTrackAction");
    EXPECT_EQ(arrangementView->getCurrentMelody(), melody(0));
    desktop.later([&] { pressButton(desktop, "Cancel"); });
    performInEditor("SXAddTrackAction");
    EXPECT_EQ(arrangementView->getCurrentMelody(), melody(0));
    SXInsertTrackController::getSharedController()->setWindow(nullptr); // it was one of this desktop
}

TEST_F(SXEditorControllerTest, KeepsWhatCanBeRedoneWhereNotesAreCopied) {
    SXZoroViewController* const controllers[] = {document->getArrangementController(), openEditor()};
    document->getUndoManager()->closeCurrentFrame();
    // The rename is undone again, so there is something to redo. A copy that made an undo step of
    // its own would throw that away.
    melody(0)->setNameFromUser("Solo"_zk);
    document->getUndoManager()->closeCurrentFrame();
    document->undo();
    for (SXZoroViewController* controller : controllers) {
        controller->showWindow();
        idle();
        controller->getZoroView()->selectAllNotes();
        EXPECT_TRUE(canPerform(controller->getZoroView(), "ZKCopy"));
        perform(controller->getZoroView(), "ZKCopy");
        document->getUndoManager()->closeCurrentFrame();
        EXPECT_TRUE(document->getUndoManager()->canRedo());
    }
}

TEST_F(SXEditorControllerTest, EditsNotesAfterTheTrackHasGoneThatWasCurrentInTheArrangement) {
    document->getArrangementController()->getZoroView()->selectNextTrack();
    SXEditorController* controller = openEditor();
    idle();
    // Removes the track straight from the model, without the window, so the arrangement loses its
    // current track while another window is in use. Selecting in the editor must not depend on it.
    document->getArrangement()->removeTrack(document->getArrangement()->getTrackAtIndex(1));
    idle();
    controller->getEditorView()->selectAllNotes();
    EXPECT_GT(melody(0)->getSelectedNotes()->getCount(), 0);
}

TEST_F(SXEditorControllerTest, ShowsTheSameTracksAgainWhenTheRemovalOfOneIsUndone) {
    SXEditorView* view =
        document->createEditorController(document->getArrangement()->getMelodiesWithNotes())->getEditorView();
    // The reference keeps the removed track alive. Undo has to bring back this very object, as the
    // second round removes it again through the same pointer.
    const ZKRef<SXTrack> bass = document->getArrangement()->getTrackAtIndex(1);
    for (const int32_t edited : {0, 1}) {
        view->showMelodyOfTrack(edited);
        document->getUndoManager()->closeCurrentFrame();
        document->getArrangement()->removeTrack(bass);
        document->getUndoManager()->closeCurrentFrame();
        idle();
        EXPECT_EQ(view->getShownMelodies()->getCount(), 1);
        document->undo();
        idle();
        EXPECT_EQ(view->getShownMelodies()->getCount(), 2);
        // This has to hold also in the second round, where the track removed was the one being
        // edited and the editor had to change over to Lead meanwhile.
        EXPECT_EQ(view->getCurrentMelody(), melody(edited));
    }
}

TEST_F(SXEditorControllerTest, IsAsLongAsItsSongWhenAnotherTrackComesAndGoes) {
    SXEditorView* view = openEditor()->getEditorView();
    // Moving the notes of Bass by 300 makes the song far longer than Lead. The editor shows only
    // Lead, but its width follows the length of the whole song.
    melody(1)->moveNotesTime(ZKList::createWithList(melody(1)->getMelodyNotes()), 0, 300);
    document->getUndoManager()->closeCurrentFrame();
    idle();
    const float width = view->getBounds().width;
    document->getArrangement()->removeTrack(document->getArrangement()->getTrackAtIndex(1));
    document->getUndoManager()->closeCurrentFrame();
    idle();
    EXPECT_LT(view->getBounds().width, width);
    document->undo();
    idle();
    EXPECT_EQ(view->getBounds().width, width);
}

TEST_F(SXEditorControllerTest, ShowsNoOtherTrackWhileADefinitionIsCorrected) {
    SXEditorView* view =
        document->createEditorController(document->getArrangement()->getMelodiesWithNotes())->getEditorView();
    document->getUndoManager()->closeCurrentFrame();
    document->getArrangement()->removeTrack(document->getArrangement()->getTrackAtIndex(1));
    document->getUndoManager()->closeCurrentFrame();
    idle();
    // While a definition is corrected, the editor keeps to the one melody. Undo brings Bass back
    // into the song, but the editor takes it up only when the correction ends, and Lead stays
    // current throughout.
    view->beginDefinitionCorrection();
    document->undo();
    idle();
    EXPECT_EQ(view->getShownMelodies()->getCount(), 1);
    EXPECT_EQ(view->getCurrentMelody(), melody(0));
    view->endDefinitionCorrection();
    idle();
    EXPECT_EQ(view->getShownMelodies()->getCount(), 2);
    EXPECT_EQ(view->getCurrentMelody(), melody(0));
}

TEST_F(SXArrangementControllerTest, InsertsTracksWhereTheUserWantsThem) {
    document->getUndoManager()->closeCurrentFrame();
    // The dialog holds up perform() until it is closed, so what happens inside it has to be queued
    // first.
    desktop.later([&] {
        ZKWindow* window = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
        window->display();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), "InsertTracks");
        pressButton(desktop, "OK");
    });
    perform(document, "SXAddTrackAction");
    EXPECT_EQ(document->getArrangement()->getTracks()->getCount(), 9);
    EXPECT_EQ(document->getArrangement()->getTrackAtIndex(8)->getName()->getUTF8String(), "Track 9");
    document->undo();
    EXPECT_EQ(document->getArrangement()->getTracks()->getCount(), 8);
    SXRegisterActions();
    // Escape leaves eight tracks, and Enter accepts the one track offered, which makes nine.
    for (const auto& [key, text, count] :
         {std::tuple(platform::Key::Escape, u"\x1b", 8), {platform::Key::Enter, u"\r", 9}}) {
        desktop.later([&] { desktop.pressKey(key, text); });
        perform(document, "SXAddTrackAction");
        EXPECT_EQ(document->getArrangement()->getTracks()->getCount(), count);
    }
    // These callbacks run after the loop is over, so key and text are captured by value;
    // references to the loop variables would dangle. The loop above may capture by reference, as
    // its callback runs within the same round.
    for (const auto& [key, text] : {std::pair(platform::Key::Tab, u"\t"),
                                    {static_cast<platform::Key>('3'), u"3"},
                                    {platform::Key::Enter, u"\r"},
                                    {platform::Key::Enter, u"\r"}})
        desktop.later([&desktop = desktop, key, text] { desktop.pressKey(key, text); });
    perform(document, "SXAddTrackAction");
    // Tab leads to the number, 3 is typed and Enter comes twice, whereas the untouched dialog
    // needed it once: 9 + 3 = 12.
    EXPECT_EQ(document->getArrangement()->getTracks()->getCount(), 12) << "with the keyboard alone";
    desktop.later([&] { desktop.type(u"12"); });
    for (int count = 0; count < 2; ++count)
        desktop.later([&] { desktop.pressKey(platform::Key::Enter, u"\r"); });
    perform(document, "SXAddTrackAction");
    // The number can be typed without going to its field first: 12 + 12 = 24.
    EXPECT_EQ(document->getArrangement()->getTracks()->getCount(), 24) << "typed at once";
    SXInsertTrackController::getSharedController()->setWindow(nullptr); // it was one of this desktop
}

TEST_F(SXEditorControllerTest, ClosesWithTheDocument) {
    openEditor();
    openEditor();
    answer("Cancel");
    EXPECT_FALSE(document->shouldCloseDocument(nullptr));
    // The arrangement and two editors. Cancelling must leave all three open.
    EXPECT_EQ(document->getWindowControllers()->getCount(), 3);
    answer("Close");
    answer("Discard");
    EXPECT_TRUE(document->shouldCloseDocument(nullptr));
    // Consent closes the editors, while the window of the arrangement is still there: the call
    // only answers whether the document may close. It asked twice this time, which makes three
    // questions in all.
    EXPECT_EQ(document->getWindowControllers()->getCount(), 1);
    EXPECT_THAT(takeQuestions(), ElementsAre("Close arrangement and all editors?", "Close arrangement and all editors?",
                                             "Document has changes."));
}

// -- The analysis of one sound

TEST_F(SXEditorControllerTest, ClosesAnAnalysisThatWasOnlyLookedAtWithoutAQuestion) {
    application->openDefinitionEditorForNote(melody(0)->getFirstNote());
    auto* definition = application->getDocuments()->getLastObject<SXDefArrangementDocument>();
    ASSERT_TRUE(definition);
    idle();
    definition->closeWindows();
    EXPECT_FALSE(application->getDocuments()->containsObjectIdenticalTo(definition));
}

TEST_F(SXEditorControllerTest, ShowsTheAnalysisThatIsOpenAlsoWhereALinkLeadsToIt) {
    // The link leads to the folder that holds it, so Music/Lead.wav is the same file under another
    // path. Comparing the paths as text would open it a second time.
    std::filesystem::create_directory_symlink(folder.path(), folder / "Music");
    application->openDefinitionEditor(pathOf("Lead.wav"));
    const int32_t count = application->getDocuments()->getCount();
    application->openDefinitionEditor(pathOf("Music/Lead.wav"));
    EXPECT_EQ(application->getDocuments()->getCount(), count);
}

TEST_F(SXEditorControllerTest, CorrectsAnAnalysisInAWindowOfItsOwn) {
    const ZKRef<SXDefArrangementDocument> definition = ZKNew<SXDefArrangementDocument>();
    ASSERT_TRUE(definition->readFromFile(pathOf("Lead.wav")));
    application->addDocument(definition);
    definition->showDefinitionEditor();
    auto* controller = definition->getWindowControllers()->getLastObject<SXDefEditorController>();
    ASSERT_TRUE(controller);
    EXPECT_EQ(controller->getWindow()->getTitle()->getUTF8String(), "Lead.sxd");
    keep(controller, "DefinitionWindow");
    ZKScrollView* scrollView = controller->getZoroView()->getEnclosingScrollView();
    EXPECT_EQ(colorAt(scrollView, {10, 10}), skin::ground) << "left of the time ruler";
    SXSourceWave* sourceWave = definition->getArrangement()->getSourceWaves()->getObjectAtIndex<SXSourceWave>(0);
    EXPECT_EQ(SXDefArrangementDocument::findForSourceWave(sourceWave), definition);
    for (const char* name : {"ZKSaveDocumentAs", "SXExportDocumentAction", "SXAddTrackAction"})
        EXPECT_FALSE(canPerform(definition, name)) << name;
    EXPECT_TRUE(canPerform(definition, "ZKSaveDocument"));
    perform(definition, "ZKSaveDocument");
    // Even after saving, the document has no file path, so the path can't be used to tell which
    // sound it belongs to; findForSourceWave() does that.
    EXPECT_EQ(definition->getFilePath(), nullptr);

    // It has the recording's track, and no other.
    application->setCurrentController(controller);
    // Both actions reach the definition through the current controller. Emptying would leave no
    // melody with notes and duplicating would leave two, so a count of one shows that neither did
    // anything.
    for (const char* name : {"SXEmptyAllTracksAction", "SXDuplicateAllMelodiesAction"})
        perform(application, name);
    EXPECT_EQ(definition->getArrangement()->getMelodiesWithNotes()->getCount(), 1);
    EXPECT_THAT(takeQuestions(), IsEmpty());

    // The same sound can't be corrected in a second place.
    SXEditorController* editor = openEditor();
    answer("OK");
    perform(editor, "SXToggleCorrectDefinitionToolAction");
    EXPECT_THAT(takeQuestions(), ElementsAre("The SXD File for Lead.wav is already open in a Definition Editor!"));
    EXPECT_FALSE(editor->getEditorView()->isCorrectingDefinition());
}

// Others play by it once the user has brought the copy back.
TEST_F(SXEditorControllerTest, GivesACopyOfAnAnalysisItsRightsWhoseDiskIsAway) {
    // Reading and writing for owner and group, reading for others. Under the usual umask of 022 a
    // new file gets 0644, so these rights appear on the copy only if they are set on purpose.
    constexpr auto ofGroup = std::filesystem::perms(0664);
    std::filesystem::create_directory(folder / "Home");
    // The copy goes to the home directory, which is therefore moved into the folder of the test.
    setenv("HOME", (folder / "Home").c_str(), 1);
    std::filesystem::permissions(folder / "Lead.wav.sxd", ofGroup);
    application->openDefinitionEditor(pathOf("Lead.wav"));
    auto* definition = application->getDocuments()->getLastObject<SXDefArrangementDocument>();
    // With both files gone, the rights can't be read any more when the copy is written. They have
    // to be known from before.
    for (const char* name : {"Lead.wav", "Lead.wav.sxd"})
        std::filesystem::remove(folder / name);
    ASSERT_TRUE(definition->keepCopy());
    EXPECT_EQ(std::filesystem::status(folder / "Home/Lead.wav (unsaved changes).sxd").permissions(), ofGroup);
}

TEST_F(SXEditorControllerTest, LetsAnAnalysisGoFromAnInstrumentThatIsRemoved) {
    application->openDefinitionEditor(pathOf("Lead.wav"));
    auto* definition = application->getDocuments()->getLastObject<SXDefArrangementDocument>();
    ZKAudioMixer* mixer = definition->getArrangement()->getAudioMixer();
    SXMelodyMidiOutput* output =
        definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>()->getMidiOutput();
    // This reference keeps the instrument alive after it has left the mixer. The output must
    // therefore let go of it because of the removal, and not just because the object is destroyed.
    const ZKRef<ZKAudioMixerTrack> instrument = ZKNew<ZKAudioMixerTrack>();
    instrument->setType(ZKAudioMixerInstrumentTrack);
    mixer->_addTrack(instrument);
    output->_setMidiSendInstrumentTrack(instrument);
    mixer->_removeTrack(instrument);
    EXPECT_FALSE(output->getMidiSendInstrumentTrack());
    definition->clearUndoHistory(); // nothing is to be saved
}

// While he is asked, the user may go to another window and back, or press the close button once more.
TEST_F(SXEditorControllerTest, LeavesAnAnalysisOnceTheUserHasAnswered) {
    application->openDefinitionEditor(pathOf("Lead.wav"));
    auto* definition = application->getDocuments()->getLastObject<SXDefArrangementDocument>();
    // Controller and window are held by references, as both are still used after the document has
    // closed them.
    const ZKRef<SXDefEditorController> controller =
        definition->getWindowControllers()->getLastObject<SXDefEditorController>();
    ASSERT_TRUE(controller);
    EXPECT_EQ(application->getCurrentController(), controller);
    controller->getDefinitionView()->selectAllNotes();
    // Changes the notes, so that closing has something to ask about.
    perform(controller->getDefinitionView(), "SXSetSlideNoteTypeAction");
    idle();
    const ZKRef<ZKWindow> window = controller->getWindow();
    // Runs while the question is open: the close button is pressed a second time and the windows
    // come to the front in turn, the question last. None of it may raise another question or make
    // the closing window current again.
    desktop.later([&] {
        const ZKRef<ZKWindow> question = application->getModalWindow();
        desktop.pressCloseButton(*window->getRootView()->getPlatformWindow());
        for (ZKWindow* other : {document->getArrangementController()->getWindow(), window.get(), question.get()})
            other->makeKeyAndOrderFront();
    });
    answer("Don't save");
    desktop.pressCloseButton(*window->getRootView()->getPlatformWindow());
    EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition?"));
    EXPECT_NE(application->getCurrentController(), controller);
    // Only the song is left; the analysis has gone after a single answer.
    EXPECT_EQ(application->getDocuments()->getCount(), 1);
    idle();
}

TEST_F(SXEditorControllerTest, ShowsTheToneScaleThatItsSongTakesFromASoundAndMovesNoNotes) {
    SXArrangement* song = document->getArrangement();
    // With an undefined scale the song takes over that of the next imported sound, which is what
    // this test needs.
    song->getToneScale()->_setDefinitionState(ZTToneScaleIsUndefined); // as that of a song of drums
    SXEditorView* view = openEditor()->getEditorView();
    view->setPitchSnapMode(SXPitchModeRelativeScale);
    SXMelodyNote* note = melody(0)->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(1); // E
    const float pitch = note->getPitch();
    view->selectNote(note);
    idle();
    document->clearUndoHistory();
    const std::string before = describePhrase(song);
    // The notes are 61, 65, 66, 68 and 70. The scale found from them has no place for 64, the E
    // selected above.
    ZKFilePath* sound =
        writeMelody("Flute.wav", ZKSoundFileWAVE,
                    {{0, 0.5, 61}, {0.5, 1, 65}, {1, 1.5, 68}, {1.5, 2, 66}, {2, 2.5, 70}, {2.5, 3, 61}});
    for (const bool changesAll : {false, true}) {
        // Both settings must give the same result: the scale changes, but the E keeps its pitch
        // although it is outside the new scale and the editor snaps to that scale.
        SCOPED_TRACE(changesAll);
        song->setToneScaleChangesWillChangeAllNotes(changesAll);
        document->importSoundFile(sound);
        document->getUndoManager()->closeCurrentFrame();
        idle();
        EXPECT_FALSE(song->getToneScale()->isNoteInKey(64));
        EXPECT_TRUE(view->getEditorToneScale()->hasSameKeyUsedNotes(song->getToneScale()));
        EXPECT_EQ(note->getPitch(), pitch);
        document->getUndoManager()->undo();
        idle();
        // A single undo takes back the sound and the scale together, which also lets the next
        // round start from the same song.
        EXPECT_EQ(describePhrase(song), before) << "one step";
        EXPECT_TRUE(view->getEditorToneScale()->isNoteInKey(64));
    }
}

TEST_F(SXEditorControllerTest, ShowsTheToneScaleInItsPanelThatItsSongTakesFromASound) {
    ZTToneScale* toneScale = document->getArrangement()->getToneScale();
    // An offset other than 0 makes the change visible, since taking the scale from the sound sets
    // it to 0.
    toneScale->_setTuningOffset(40);
    toneScale->_setDefinitionState(ZTToneScaleIsUndefined); // as that of a song of drums
    ZTToneScaleController* panel = ZTToneScaleController::getSharedController();
    application->showToneScalePanel();
    const auto showsOffset = [&](const char* cents) {
        return findViewWithTitle<ZKTextField>(panel->getWindow()->getRootView(), cents) != nullptr;
    };
    panel->updateDisplay();
    EXPECT_TRUE(showsOffset("40"));
    document->importSoundFile(writeMelody("Flute.wav"));
    idle();
    EXPECT_EQ(toneScale->getTuningOffset(), 0);
    EXPECT_TRUE(showsOffset("0"));
    // The panel is shared by the whole process, so it is closed and parted from this song's scale
    // before the song goes.
    panel->closeAndDetach();
    panel->setToneScale(nullptr);
}

// It gets a name then.
TEST_F(SXDocumentWindowsTest, LeaveNotesAloneWhenASongIsSavedWithATuningOfItsOwn) {
    const ZKRef<SXArrangement> song = document->getArrangement();
    ZTToneScale* toneScale = song->getToneScale();
    ZTToneScaleController::getSharedController()->setToneScale(toneScale);
    document->getArrangementController();
    SXEditorView* view = openEditor()->getEditorView();
    view->setPitchSnapMode(SXPitchModeRelativeScale);
    view->selectNote(melody(0)->getFirstNote());
    // With another key, notes of the recordings lie outside the scale. If saving made them snap to
    // it, they would move and the descriptions would differ.
    toneScale->setKeyFromScale(11); // the recordings are in C
    idle();
    chooser.answer = {folder / "Song.sar"};
    for (const bool changesAll : {false, true}) {
        SCOPED_TRACE(changesAll);
        // An even third has 400 cents, so either value is a tuning of its own, and two different
        // ones give each round a real change. In the second round the setting is still off here
        // and is switched on only afterwards, so it can act on the saving alone.
        toneScale->_setScaleNoteCentAtIndex(changesAll ? 386 : 390, 4);
        idle();
        song->setToneScaleChangesWillChangeAllNotes(changesAll);
        const std::string before = describePhrase(song);
        EXPECT_TRUE(document->save());
        idle();
        EXPECT_EQ(describePhrase(song), before);
        // The name given to the scale on saving must not count as a new change.
        EXPECT_FALSE(document->isDocumentEdited());
    }
    ZTToneScaleController::getSharedController()->setToneScale(nullptr);
}

} // namespace
