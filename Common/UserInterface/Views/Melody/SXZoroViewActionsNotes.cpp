// Edits of the selected notes: the clipboard, groups and pitch ranges.

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

// Supplies the clipboard and group rows of the action tables, with the checks that enable them and
// the edits they run. Checks and edits read the current melody and the selection afresh at each
// call. Toggling a group and the checks for it start from the same trimmed list of notes, so they
// judge the same selection. A group edit that succeeds ends by naming its undo step and redrawing
// the secondary view, if there is one.
ZKString* getText(const char* key) { return ZKLocalizedString(key, "Melody"); }

// -- What the clipboard needs

bool canCopy(SXZoroView& view) {
    SXMelody* melody = view.getCurrentMelody();
    return melody && melody->areAllSourceWavesDetected() && view.hasSelectedNotes();
}

/// A melody whose sounds are still to be analysed goes as a whole.
bool canDelete(SXZoroView& view) {
    // Until the sounds are analysed the counts must match: 12 selected of 12 notes may be deleted,
    // 5 of 12 may not.
    SXMelody* melody = view.getCurrentMelody();
    return melody && view.hasSelectedNotes() &&
           (melody->areAllSourceWavesDetected() ||
            view.getSelectedNotes()->getCount() == melody->getMelodyNotes()->getCount());
}

bool canPaste(SXZoroView&) { return SXModelServices::get()->getPasteboard()->hasType("SXNotesPboardType"_zk); }

// Needs a selection as well, because these pastes work on the notes already selected, while a
// plain paste needs only the right type on the pasteboard.
bool canPasteOverSelection(SXZoroView& view) { return canPaste(view) && view.hasSelectedNotes(); }

template <bool cuts>
void copyToParallelTrack(SXZoroView& view) {
    view.copySelectionToParallelTrack(cuts, 1, true, false);
}

// -- Groups

/// A silence at their end belongs to no group.
ZKList* getNotesToGroup(SXZoroView& view) {
    // Trims from the end only: note, silence, note, silence becomes note, silence, note. A
    // selection of silences alone ends up empty, which is why the count is tested before the last
    // note is asked.
    ZKList* notes = view.getSelectedNotes();
    while (notes->getCount() > 0 && notes->getLastObject<SXMelodyNote>()->isSilence())
        notes->removeLastObject();
    return notes;
}

bool canGroup(SXZoroView& view) { return SXZoroView::areNotesConsecutive(getNotesToGroup(view)); }

bool canUngroup(SXZoroView& view) {
    ZKList* notes = getNotesToGroup(view);
    return notes->getCount() > 1 && view.getCurrentMelody() && view.getCurrentMelody()->containsGroupedNotes(notes);
}

bool beginsInGroup(SXZoroView& view) {
    auto* first = getNotesToGroup(view)->getFirstObject<SXMelodyNote>();
    return first && first->isInNoteGroup();
}

// Counts after trimming, so a grouped note followed by a selected silence still passes as one
// note.
bool isOneNoteOfGroup(SXZoroView& view) { return getNotesToGroup(view)->getCount() == 1 && beginsInGroup(view); }

template <bool selectsMainNoteOnly>
void selectGroup(SXZoroView& view) {
    // The first selected note alone decides: if the selection reaches into a second group, only
    // the first one's group or main note is selected afterwards. Nothing changes if that note is
    // in no group.
    auto* first = view.getSelectedNotes()->getFirstObject<SXMelodyNote>();
    if (first && first->isInNoteGroup())
        view.selectOnlyNotes(selectsMainNoteOnly ? ZKList::createWithObjects(first->getNoteGroupMainNote())
                                                 : first->getNoteGroup());
}

} // namespace

void SXZoroView::finishUndoStep(const char* title) { setUndoActionName(getText(title), true); }

void SXZoroView::showChangedNotes() {
    if (_secondaryView)
        _secondaryView->setNeedsDisplay();
    selectionDidChange(false);
}

// Names the undo step and redraws, but unlike showChangedNotes does not report a changed
// selection.
void SXZoroView::finishEditOfNotes(const char* undoTitle) {
    finishUndoStep(undoTitle);
    if (_secondaryView)
        _secondaryView->setNeedsDisplay();
}

const ZKActionTable<SXZoroView>& SXZoroView::getClipboardActions() {
    static const Actions actions = {
        {"ZKDelete", &SXZoroView::deleteSelectedNotes, canDelete, "Deleting Notes"},
        {"ZKCut", &SXZoroView::cutSelectedNotes, canCopy, "Cutting Notes"},
        {"ZKCopy", &SXZoroView::copySelectedNotes, canCopy},
        {"ZKPaste", [](SXZoroView& view) { view.pasteNotes(false); }, canPaste, "Pasting Notes"},
        {"SXPasteUsingReplacedPitchPositionsAction", [](SXZoroView& view) { view.pasteNotes(true); },
         canPasteOverSelection, "Pasting Notes"},
        {"SXPasteNotePitchesAction", &SXZoroView::pasteNotePitches, canPasteOverSelection, "Pasting Pitches"},
        {"SXCopyAndPasteSelectionToParallelTrackAction", copyToParallelTrack<false>, canCopy, "Copying Notes"},
        {"SXCutAndPasteSelectionToParallelTrackAction", copyToParallelTrack<true>, canCopy, "Copying Notes"},
    };
    return actions;
}

// -- Groups

void SXZoroView::toggleNoteGroup() {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    const ZKRef<ZKList> notes = getNotesToGroup(*this);
    if (!melody || notes->getCount() < 2)
        return;
    // Ungrouping is tried first, so consecutive notes that contain grouped ones are split and not
    // grouped anew. Notes that are neither grouped nor consecutive are left alone.
    if (melody->containsGroupedNotes(notes)) {
        // Made before the notes are ungrouped, so the note to select afterwards is already held in
        // a list of its own.
        const ZKRef<ZKList> firstNote = ZKList::createWithObjects(notes->getFirstObject());
        // On failure the selection stays as it is and no undo step is named.
        if (!melody->ungroupNotes(notes))
            return;
        selectOnlyNotes(firstNote);
        finishEditOfNotes("Ungrouping Notes");
    } else if (areNotesConsecutive(notes)) {
        melody->makeNoteGroup(notes);
        finishEditOfNotes("Grouping Notes");
    }
}

void SXZoroView::setNoteGroupMainNote() {
    ZKList* notes = getSelectedNotes();
    // Drops non-tonal notes from the end: one tonal note followed by two non-tonal ones leaves
    // one, and the edit goes ahead. Two tonal notes leave two, and nothing happens. The undo step
    // is named only if the melody accepts the note.
    while (notes->getCount() > 0 && notes->getLastObject<SXMelodyNote>()->isNonTonal())
        notes->removeLastObject();
    if (notes->getCount() == 1 && getCurrentMelody()->setNoteGroupMainNote(notes->getFirstObject<SXMelodyNote>()))
        finishEditOfNotes("Setting Group Main Note");
}

const ZKActionTable<SXZoroView>& SXZoroView::getGroupActions() {
    // These rows carry no title, since toggleNoteGroup picks the undo name by the branch it takes
    // and selecting a group edits no notes.
    static const Actions actions = {
        {"SXToggleNoteGroupAction", &SXZoroView::toggleNoteGroup,
         [](SXZoroView& view) { return canGroup(view) || canUngroup(view); }},
        {"SXMakeNoteGroupAction", &SXZoroView::toggleNoteGroup, canGroup},
        {"SXUngroupNotesAction", &SXZoroView::toggleNoteGroup, canUngroup},
        {"SXSelectNoteGroupAction", selectGroup<false>, beginsInGroup},
        {"SXSelectGroupMainNoteAction", selectGroup<true>, beginsInGroup},
        {"SXSetNoteToGroupMainNoteAction", &SXZoroView::setNoteGroupMainNote, isOneNoteOfGroup},
    };
    return actions;
}
