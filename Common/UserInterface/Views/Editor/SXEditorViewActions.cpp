/*
 * Maps action names to editor behaviour and carries out the note edits behind them. Performing and
 * validating both ask one shared table first and go to the inherited class only when it has no
 * answer. The edits work on the current melody and mostly on its own selection, so the notes to be
 * changed are made the only selected ones before the melody is called. Afterwards the undo step is
 * named and the change of selection is reported, which is the order to keep when an edit is added.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"

// What the editor does by name: selecting by pitch, steps of pitch, and notes that are separated and combined.

namespace {

/// Tools that only other note views have.
constexpr const char* ignoredActions[] = {
    "SXSetTool7Action",
    "SXSetTool6Action",
    "SXSetTool5Action",
    "SXSetTool4Action",
    "SXSetTool3Action",
    "SXSetTool2Action",
    "SXSetTool1Action",
    "SXSetMoveNoteAnchorToolAction",
    "SXSetAssignScoreNoteToolAction",
    "SXSetDefineScoreTimeToolAction",
    "SXSetEditScoreTimeToolAction",
    "SXSetScrubPlaySoloToolAction",
    "SXSetCorrectPitchCenterToolAction",
    "SXSetEditPitchAssignmentToolAction",
    "SXSetRhythmNoteSeparationToolAction",
    "SXSetCorrectDefinitionToolAction",
};

/// The arrows do that, too, where notes are separated and not moved.
template <bool combines>
void separateOrCombineByArrow(SXEditorView& view) {
    // Both cases need separation to be allowed: either notes can't be edited here at all, or the
    // separation tool is chosen. With another tool in an editor that can edit notes, the arrow
    // does nothing here.
    if ((!view.canEditNotes() || view.getTool() == SXNoteSeparationTool) && view.allowsSeparationEditing())
        view.separateOrCombineNotes(combines);
}

template <bool up>
void changePitch(SXEditorView& view) {
    // The entries for these are marked ZKAlways, so the check whether notes can be edited has to
    // be made here.
    if (view.canEditNotes())
        view.changeSelectedNotesPitch(up);
}

} // namespace

const ZKActionTable<SXEditorView>& SXEditorView::getActions() {
    // Made on the first call and kept from then on, so the tool box entries are read only once and
    // later changes to them would not reach the table.
    static const ZKActionTable<SXEditorView> actions = [] {
        ZKActionTable<SXEditorView> made = {
            {"ZKMoveUp", separateOrCombineByArrow<true>},
            {"ZKMoveDown", separateOrCombineByArrow<false>},
            {"SXIncreasePitchAction", changePitch<true>, ZKAlways},
            {"SXDecreasePitchAction", changePitch<false>, ZKAlways},
            {"SXSeparateNotesAction", [](SXEditorView& view) { view.separateOrCombineNotes(false); }, ZKAlways},
            {"SXCombineNotesAction", [](SXEditorView& view) { view.separateOrCombineNotes(true); }, ZKAlways},
            {"SXTogglePreviousToolAction", nullptr, ZKAlways},
        };
        for (const ToolBoxEntry& offered : getToolBoxEntries())
            made.add({SXNoteTools::get(offered.tool).actionName, nullptr, ZKAlways});
        return made;
    }();
    return actions;
}

void SXEditorView::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool SXEditorView::validateAction(ZKString* actionName) {
    // An empty optional means that the table doesn't decide about this name, and the inherited
    // class is asked. A false from the table is final.
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

ZKList* SXEditorView::getIgnoredActionNames() {
    // Built once and handed out again by each later call, so a caller must not change the list.
    static ZKList* const names = newListOfNames(ignoredActions).detach();
    return names;
}

// -- Selecting

bool SXEditorView::canSelectAlikeNotes() { return getSelectedNotes()->getCount() == 1; }

void SXEditorView::selectSameNotes() {
    if (SXMelody* melody = getCurrentMelody())
        selectAlikeNotes(melody->getNotesWithSameNoteAsSelection());
}

void SXEditorView::selectEqualNotes() {
    if (SXMelody* melody = getCurrentMelody())
        selectAlikeNotes(melody->getNotesWithSamePitchClassAsSelection());
}

/// The selected note is one of them.
void SXEditorView::selectAlikeNotes(ZKList* notes) {
    // As the selected note is itself in the list, a count of 1 means that nothing else is like it,
    // and the selection stays as it is.
    if (notes && notes->getCount() > 1)
        selectOnlyNotes(notes);
    selectionDidChange(false);
}

void SXEditorView::selectAllNotes() {
    // Only the current melody's notes are selected, however many melodies the editor shows.
    if (!_currentRepresentation)
        return;
    _currentRepresentation->selectAllSubRepresentations();
    selectionDidChange(false);
}

// -- Pitch

void SXEditorView::changeSelectedNotesPitch(bool up) {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    // Any mode but the free one moves by whole steps. The free mode moves by what one pixel stands
    // for.
    if (_pitchSnapMode != SXPitchModeFree)
        return stepSelectedNotesPitch(up ? 1 : -1);
    // At 0.5 pixels per cent a step is 2 cents, at 4 pixels per cent it is a quarter of a cent, so
    // the steps become finer as the view is zoomed in.
    const float cents = 1 / _pixelsPerCent;
    melody->moveSelectedNotesPitch(up ? cents : -cents, SXPitchModeFree, false, nullptr, 0);
    finishPitchChange(melody);
}

void SXEditorView::stepSelectedNotesPitch(int32_t steps) {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    // The free mode has no steps of its own, so a caller that asks for steps directly gets those
    // of relative notes. changeSelectedNotesPitch comes here only in the other modes.
    const int32_t pitchMode = _pitchSnapMode == SXPitchModeFree ? int32_t(SXPitchModeRelativeNotes) : _pitchSnapMode;
    melody->transposeSelectedNotes(steps, pitchMode, keepsChromaticNotes(), getSnapToneScale(), 0);
    finishPitchChange(melody);
}

void SXEditorView::finishPitchChange(SXMelody* melody) {
    // Both ways of changing pitch end here, so that they share one undo name and fold the
    // correction before the new state is reported.
    setUndoActionName(ZKLocalizedString("Changing Note Pitch", "EditorWindow"), true);
    melody->foldPitchCorrectionIntoOffset();
    selectionDidChange(false);
}

void SXEditorView::assignSelectedNotesToScale(int32_t steps) {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    melody->reassignSelectedNotePitches(steps);
    setUndoActionName(ZKLocalizedString("Assigning Note Pitch", "EditorWindow"), true);
    redrawAssignments();
    selectionDidChange(false);
}

// -- Separating and combining

void SXEditorView::separateOrCombineNotes(bool combines) {
    // Taken before everything is deselected below, because the notes to edit are read from this
    // list afterwards.
    const ZKRef<ZKList> notes = getSelectedNotes();
    if (!getCurrentMelody() || notes->getCount() == 0)
        return;
    _currentRepresentation->deselectAllSubRepresentations();
    // Combining takes the whole list, separating only its first note.
    if (combines)
        combineNotes(notes);
    else
        separateNote(notes->getFirstObject<SXMelodyNote>());
}

void SXEditorView::combineNotes(ZKList* selectedNotes) {
    auto* first = selectedNotes->getFirstObject<SXMelodyNote>();
    const int32_t count = selectedNotes->getCount();
    ZKRef<ZKList> notes = selectedNotes;
    // A single note has no partner in the selection, and a non-tonal second one doesn't count as
    // one. Both cases join the first selected note to the one before it: with notes A, B and C,
    // selecting only B combines A and B. If there is no previous note, nothing is combined.
    if (count == 1 || (count == 2 && selectedNotes->getLastObject<SXMelodyNote>()->isNonTonal())) {
        SXMelodyNote* previous = first->getPreviousNote();
        if (!previous)
            return;
        notes = ZKList::createWithObjects(previous, first);
    }
    // Read before the edit and from the list as it is now, so that the position lands at the start
    // of the previous note if that was added.
    const double startTime = notes->getFirstObject<SXMelodyNote>()->getStartTime();
    // combineSelectedNotes is given no notes but works on the melody's selection, which the caller
    // has just cleared.
    selectOnlyNotes(notes);
    {
        // The inner braces end the edit before the selection is reported and the secondary view
        // redrawn.
        const Edit edit(this);
        if (getCurrentMelody()->combineSelectedNotes(getEffectiveQuantizeQuanta()))
            setUndoActionName(ZKLocalizedString("Combining Notes", "EditorWindow"), true);
        _currentRepresentation->deselectAllSubRepresentations();
        setCurrentPosition(startTime);
    }
    selectionDidChange(false);
    redrawSecondaryView();
}

void SXEditorView::separateNote(SXMelodyNote* note) {
    const double startTime = note->getStartTime();
    selectOnlyNotes(ZKList::createWithObjects(note));
    {
        const Edit edit(this);
        // Without pieces nothing was split: no undo name is set, the position stays, and the note
        // remains selected.
        if (ZKList* pieces = getCurrentMelody()->splitSelectedNote(getEffectiveQuantizeQuanta(), 0, -1)) {
            didSplitNotes(pieces);
            setUndoActionName(ZKLocalizedString("Splitting Note", "EditorWindow"), true);
            _currentRepresentation->deselectAllSubRepresentations();
            setCurrentPosition(startTime);
        }
    }
    selectionDidChange(false);
    redrawSecondaryView();
}

// -- To another track

ZKList* SXEditorView::copySelectionToParallelTrack(bool cuts, int32_t direction, bool sameSourceOnly, bool varies) {
    ZKList* notes = canEditNotes() ? copySelectionToNeighbour(cuts, direction, sameSourceOnly, varies) : nullptr;
    if (!notes)
        return nullptr;
    // The copies all go to one neighbouring melody, so the first of them tells which it is.
    SXMelody* melody = notes->getFirstObject<SXMelodyNote>()->getMelody();
    // Either way the target melody becomes the current one, which has to happen before its new
    // notes are selected below.
    if (ZTDisplayRep* representation = getRepresentationForItem(melody))
        setCurrentRepresentation(representation);
    else
        addRepresentationForMelody(melody);
    selectOnlyNotes(notes);
    return notes;
}
