/*
 * Removes, copies and pastes notes of the current melody, mostly where notes can be edited.
 * Deleting is also possible elsewhere if the selection lies at one end of the melody, and cutting
 * then turns into plain deletion. After pasting, didPasteNotes compares the scale that was copied
 * along with the present one and adapts the new notes if needed.
 */
#include "Common/Model/Melody/Edits/SXCopiedNotes.h"
#include "Common/Model/Melody/Edits/SXKeyChange.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"

// Notes that are deleted, cut, copied and pasted. Who asks for it names the undo step.

// -- Deleting and cutting

void SXEditorView::deleteSelectedNotes() {
    if (canEditNotes() || getNotesToDeleteAtOuterNote())
        removeSelectedNotes(false);
}

void SXEditorView::cutSelectedNotes() {
    if (canEditNotes())
        removeSelectedNotes(true);
    else
        deleteSelectedNotes();
}

ZKList* SXEditorView::getNotesToDeleteAtOuterNote() {
    SXMelody* melody = getCurrentMelody();
    // With a single note, first and last would be the same, so there is no end to tell from the
    // other.
    if (!melody || melody->getMelodyNotes()->getCount() < 2)
        return nullptr;
    ZKList* selection = melody->getSelectedNotes(true);
    const auto isSelected = [&](ZKObject* note) { return selection->containsObjectIdenticalTo(note); };
    // True when exactly one of the two outer notes is selected. Of five notes, selecting the
    // first, or the first two, returns the selection, while the third alone, or the first and the
    // last together, returns null.
    return isSelected(melody->getMelodyNotes()->getFirstObject()) !=
                   isSelected(melody->getMelodyNotes()->getLastObject())
               ? selection
               : nullptr;
}

// -- Copying and pasting

void SXEditorView::copySelectedNotes() {
    if (!canEditNotes())
        return;
    if (SXMelody* melody = getCurrentMelody())
        melody->copyNotesToPasteboard(ZKList::createWithList(melody->getSelectedNotes()));
    selectionDidChange(false);
}

void SXEditorView::pasteNotes(bool takesReplacedPitches) {
    if (canEditNotes())
        pasteIntoCurrentMelody(takesReplacedPitches, "EditorWindow");
}

/// Those that come from another key, or from a tuning that is far from this one, adapt to the scale.
void SXEditorView::didPasteNotes(SXMelody* melody, ZKList* notes) {
    if (!notes || !isScaleSnapActive() || !snapsPastedNotesToScale())
        return;
    const ZKRef<ZTToneScale> copiedScale = SXCopiedNotes::read().toneScale;
    ZTToneScale* toneScale = getSnapToneScale();
    // Without a copied scale there is nothing to compare, and the notes stay as they were pasted.
    // Otherwise one difference is enough.
    if (copiedScale && (copiedScale->getKeyBaseNote() != toneScale->getKeyBaseNote() ||
                        !copiedScale->hasSameKeyUsedNotes(toneScale) || copiedScale->isTunedApartFrom(toneScale)))
        melody->applyToneScaleToNotes(toneScale, notes, SXPitchModeRelativeScale, false, 0, true,
                                      SXFindKeyOfNotes(notes, copiedScale), 0);
}
