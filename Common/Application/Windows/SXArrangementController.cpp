/*
 * Builds the window that shows the tracks of an arrangement beside two rulers, and finds an editor
 * window for a melody the user wants to edit. The view and both rulers are created in openWindow
 * and get their arrangement from showPhraseOfDocument, so that must not run before they exist or
 * after closeAndDetach has dropped the rulers. Whether score notes are shown lives in the view;
 * the preferences keep a copy, read on opening and written on each toggle action.
 */
#include "Common/Application/Windows/SXArrangementController.h"

#include "Common/Application/Arrangement/SXArrangeHorizRulerView.h"
#include "Common/Application/Arrangement/SXArrangeVertiRulerView.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXArrangementController);

namespace {

constexpr const char* table = "ArrangementWindow";
ZKString* scoreNotesKey() { return "SXArrangementViewShowsScoreNotes"_zk; }

} // namespace

// The cast is unchecked: it relies on openWindow having handed an SXArrangementView to
// showZoroView.
SXArrangementView* SXArrangementController::getArrangementView() const {
    return static_cast<SXArrangementView*>(_zoroView.get());
}

void SXArrangementController::openWindow() {
    openDocumentWindow({720, 450}, {10, 10}, {720, 350});
    setTitleWithDocumentName(nullptr);
    _horizRuler = ZKNew<SXArrangeHorizRulerView>();
    _vertRuler = ZKNew<SXArrangeVertiRulerView>();
    const ZKRef<ZKScrollView> scrollView = createScrollView(0, _horizRuler, _vertRuler);
    const ZKRef<SXArrangementView> view = ZKNew<SXArrangementView>();
    view->setFrame({0, 0, 5000, 1000});
    showZoroView(view, scrollView);
    createQuantizePullDown(scrollView, table, true);
    setShowsToolBar(false);
    createScoreNotesButton(scrollView, table);
    // Comes after view and rulers are made, as showPhraseOfDocument uses all three unchecked. A
    // window without an arrangement starts empty.
    if (getArrangement())
        showPhraseOfDocument();
    restoreShownViewControllers(ZKList::createWithObjects("SXInspectorMidiSend"_zk, "SXInspectorPlayAlgo"_zk));
    Inherited::openWindow();
    // This flips the state instead of setting it, so it counts on a new view starting without
    // score notes.
    if (ZKPreferences::getDefaultPreferences()->getBoolForKey(scoreNotesKey()))
        view->toggleScoreDisplay();
    finishOpening();
}

void SXArrangementController::showPhraseOfDocument() {
    SXArrangement* arrangement = getArrangement();
    getArrangementView()->setArrangement(arrangement);
    _horizRuler->setArrangement(arrangement);
    _vertRuler->setArrangement(arrangement);
}

void SXArrangementController::setTitleWithDocumentName(ZKFilePath* path) {
    getWindow()->setTitle(path ? path->getLastPathComponent() : ZKLocalizedString("Untitled Arrangement", table));
}

void SXArrangementController::closeAndDetach() {
    // The member is emptied first while the local reference keeps the ruler alive for the call. A
    // second close finds null and skips it.
    if (const ZKRef<SXArrangeHorizRulerView> ruler = std::exchange(_horizRuler, nullptr))
        ruler->setArrangement(nullptr);
    if (const ZKRef<SXArrangeVertiRulerView> ruler = std::exchange(_vertRuler, nullptr))
        ruler->setArrangement(nullptr);
    Inherited::closeAndDetach();
}

// -- Melodies that the user wants to edit

SXEditorController* SXArrangementController::getEditorForMelody(SXMelody* melody) {
    SXArrangementDocument* document = getArrangementDocument();
    // A melody without a track, or whose track object is no SXTrack, falls back to track 0.
    const auto showMelody = [&](SXEditorController* editor) {
        SXMelodyTrack* track = melody->getTrack();
        const auto* arrangementTrack = track ? ZKCast<SXTrack>(track->getTrackObject()) : nullptr;
        editor->getEditorView()->showMelodyOfTrack(arrangementTrack ? arrangementTrack->getIndex() : 0);
        return editor;
    };
    // An editor that already shows the melody wins, then the document's own editor, and a new one
    // is made last. This avoids a second window for the same melody.
    for (ZKObject* controller : *document->getWindowControllers())
        if (auto* editor = ZKCast<SXEditorController>(controller);
            editor && editor->getEditorView()->isShowingMelody(melody))
            return showMelody(editor);
    if (SXEditorController* editor = document->getEditorController())
        return editor->getEditorView()->getTool() == SXCorrectDefinitionTool ? nullptr : showMelody(editor);
    SXEditorController* editor = document->createEditorController(ZKList::createWithObjects(melody));
    // A new editor starts with the grid chosen in this window; one that was already open keeps its
    // own.
    if (editor && editor->getEditorView())
        editor->getEditorView()->setQuantizeQuanta(getArrangementView()->getQuantizeQuanta());
    return editor;
}

void SXArrangementController::openMelodyInEditor(SXMelody* melody, SXMelodyNote* note) {
    // Null has several causes here: no document, an editor busy with a correction, or one that
    // could not be created. The request is then dropped silently.
    const ZKRef<SXEditorController> editor = getArrangementDocument() ? getEditorForMelody(melody) : nullptr;
    if (!editor || !editor->getEditorView() || !editor->getWindow())
        return;
    if (note) {
        editor->getEditorView()->centerOnNote(note);
        editor->getEditorView()->selectNote(note);
    }
    editor->getWindow()->makeKeyAndOrderFront();
}

void SXArrangementController::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqualToCString("SXToggleShowScoreNotesAction"))
        return Inherited::performAction(action);
    getArrangementView()->toggleScoreDisplay();
    // Stored after the toggle, so that the preference holds the new state.
    ZKPreferences::getDefaultPreferences()->setObjectForKey(
        ZKNumber::createWithBool(getArrangementView()->showsScoreNotes()), scoreNotesKey());
}

bool SXArrangementController::isShowingScoreNotes() const {
    return _zoroView && getArrangementView()->showsScoreNotes();
}
