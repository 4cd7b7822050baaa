#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

// Notes that are deleted, cut, copied and pasted. Who asks for it names the undo step.

namespace {

const char* getPasteMessage(int32_t status) {
    switch (status) {
    case SXMelody::NothingToPaste: return "Nothing to paste!";
    case SXMelody::TooLongForSelection: return "Pasted note is too long to replace selection!";
    case SXMelody::NotEnoughSpaceAfterPosition: return "Not enough space after paste position!";
    case SXMelody::NotEnoughSpace:
    case SXMelody::NotEnoughSpaceOnGrid: return "Not enough space to paste!";
    default: return nullptr;
    }
}

void showPasteMessage(int32_t status) {
    const char* message = getPasteMessage(status);
    if (!message || !ZKApplication::getApplication())
        return;
    ZKApplication::getApplication()->runAlertPanel(ZKLocalizedString("Paste", "EditorWindow"),
                                                   ZKLocalizedString(message, "EditorWindow"),
                                                   ZKLocalizedString("OK", "EditorWindow"));
}

/// That of the melody which the notes on the pasteboard come from, or null.
ZTToneScale* getCopiedToneScale() {
    auto* content =
        ZKCast<ZKDictionary>(SXModelServices::get()->getPasteboard()->getObjectForType("SXNotesPboardType"_zk));
    return content ? content->getObjectForKey<ZTToneScale>("ToneScale"_zk) : nullptr;
}

SXMelody::PasteOptions getPasteOptions(SXEditorView* view, bool takesReplacedPitches) {
    const int32_t quanta = view->getQuantizeQuanta();
    SXMelody::PasteOptions options;
    options.playTime = view->getCurrentPosition();
    options.snaps = view->adaptsNotesToTempo();
    options.gridQuanta = options.snaps || view->snapsTimeToGrid() ? quanta : 0;
    if (view->hasTimeGrid())
        options.scoreGridQuanta = quanta < 0 ? SXQuantaPerQuarterNote : quanta;
    options.takesReplacedPitches = takesReplacedPitches;
    return options;
}

} // namespace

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
    if (!melody || melody->getMelodyNotes()->getCount() < 2)
        return nullptr;
    ZKList* selection = melody->getSelectedNotes(true);
    const auto isSelected = [&](ZKObject* note) { return selection->containsObjectIdenticalTo(note); };
    return isSelected(melody->getMelodyNotes()->getFirstObject()) !=
                   isSelected(melody->getMelodyNotes()->getLastObject())
               ? selection
               : nullptr;
}

void SXEditorView::removeSelectedNotes(bool copiesFirst) {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    {
        const Edit edit(this, melody);
        melody->deleteNotes(copiesFirst);
    }
    selectionDidChange(false);
    redrawSecondaryView();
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
    SXMelody* melody = getCurrentMelody();
    if (!canEditNotes() || !melody)
        return;
    SXMelody::PasteResult result;
    {
        const Edit edit(this, melody);
        result = melody->pasteNotesFromPasteboard(getPasteOptions(this, takesReplacedPitches));
    }
    if (result.status == SXMelody::NotesWerePasted) {
        if (!takesReplacedPitches)
            adaptPastedNotesToScale(melody, result.notes);
        displayIfNeeded();
        setCurrentPosition(result.endTime);
        scrollToShowTime(result.endTime);
    } else
        showPasteMessage(result.status);
    redrawSecondaryView();
    selectionDidChange(false);
}

/// Those that come from another key.
void SXEditorView::adaptPastedNotesToScale(SXMelody* melody, ZKList* notes) {
    if (!notes || !isScaleSnapActive() || !snapsPastedNotesToScale())
        return;
    ZTToneScale* copiedScale = getCopiedToneScale();
    if (copiedScale && (copiedScale->getKeyBaseNote() != _toneScale->getKeyBaseNote() ||
                        !copiedScale->hasSameKeyUsedNotes(_toneScale)))
        melody->applyToneScaleToNotes(_toneScale, notes, SnapsToScaleSteps, false, 0, true, nullptr, 0);
}
