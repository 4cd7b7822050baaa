// Edits of the selected notes: the clipboard, groups and pitch ranges.

#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewNamedAction.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

ZKString* getText(const char* key) { return ZKLocalizedString(key, "Melody"); }

// -- What the clipboard needs

bool hasSelection(SXZoroView& view) { return view.getSelectedNotes()->getCount() > 0; }

bool canCopy(SXZoroView& view) {
    SXMelody* melody = view.getCurrentMelody();
    return melody && melody->areAllSourceWavesDetected() && hasSelection(view);
}

/// A melody whose sounds are still to be analysed goes as a whole.
bool canDelete(SXZoroView& view) {
    SXMelody* melody = view.getCurrentMelody();
    if (!melody)
        return false;
    return melody->areAllSourceWavesDetected()
               ? hasSelection(view)
               : view.getSelectedNotes()->getCount() == melody->getMelodyNotes()->getCount();
}

bool canPaste(SXZoroView&) { return SXModelServices::get()->getPasteboard()->hasType("SXNotesPboardType"_zk); }

bool canPasteOverSelection(SXZoroView& view) { return canPaste(view) && hasSelection(view); }

void copyToParallelTrack(SXZoroView& view, bool cuts) {
    view.copySelectionToParallelTrack(cuts, 1, true, false);
    view.setUndoActionName(getText("Copying Notes"), true);
}

// -- Groups

/// A silence at their end belongs to no group.
ZKList* getNotesToGroup(SXZoroView& view) {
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

bool isOneNoteOfGroup(SXZoroView& view) { return getNotesToGroup(view)->getCount() == 1 && beginsInGroup(view); }

template <bool selectsMainNoteOnly>
void selectGroup(SXZoroView& view, ZKAction&) {
    auto* first = view.getSelectedNotes()->getFirstObject<SXMelodyNote>();
    if (first && first->isInNoteGroup())
        view.selectOnlyNotes(selectsMainNoteOnly ? ZKList::createWithObjects(first->getNoteGroupMainNote())
                                                 : first->getNoteGroup());
}

} // namespace

void SXZoroView::finishUndoStep(const char* title) { setUndoActionName(getText(title), true); }

void SXZoroView::finishEditOfNotes(const char* undoTitle) {
    finishUndoStep(undoTitle);
    if (_secondaryView)
        _secondaryView->setNeedsDisplay();
}

std::span<const SXZoroView::NamedAction> SXZoroView::getClipboardActions() {
    constexpr bool isPassedOn = true;
    static constexpr NamedAction actions[] = {
        {"ZKDelete",
         [](SXZoroView& view, ZKAction&) {
             view.deleteSelectedNotes();
             view.setUndoActionName(getText("Deleting Notes"), true);
         },
         canDelete, isPassedOn},
        {"ZKCut",
         [](SXZoroView& view, ZKAction&) {
             view.cutSelectedNotes();
             view.setUndoActionName(getText("Cutting Notes"), true);
         },
         canCopy, isPassedOn},
        {"ZKCopy", [](SXZoroView& view, ZKAction&) { view.copySelectedNotes(); }, canCopy, isPassedOn},
        {"ZKPaste",
         [](SXZoroView& view, ZKAction&) {
             view.pasteNotes(false);
             view.setUndoActionName(getText("Pasting Notes"), true);
         },
         canPaste, isPassedOn},
        {"SXPasteUsingReplacedPitchPositionsAction",
         [](SXZoroView& view, ZKAction&) {
             view.pasteNotes(true);
             view.setUndoActionName(getText("Pasting Notes"), true);
         },
         canPasteOverSelection, isPassedOn},
        {"SXPasteNotePitchesAction",
         [](SXZoroView& view, ZKAction&) {
             view.pasteNotePitches();
             view.setUndoActionName(getText("Pasting Pitches"), true);
         },
         canPasteOverSelection, isPassedOn},
        {"SXCopyAndPasteSelectionToParallelTrackAction",
         [](SXZoroView& view, ZKAction&) { copyToParallelTrack(view, false); }, canCopy, isPassedOn},
        {"SXCutAndPasteSelectionToParallelTrackAction",
         [](SXZoroView& view, ZKAction&) { copyToParallelTrack(view, true); }, canCopy, isPassedOn},
    };
    return actions;
}

// -- Groups

void SXZoroView::toggleNoteGroup() {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    const ZKRef<ZKList> notes = getNotesToGroup(*this);
    if (!melody || notes->getCount() < 2)
        return;
    if (melody->containsGroupedNotes(notes)) {
        const ZKRef<ZKList> firstNote = ZKList::createWithObjects(notes->getFirstObject());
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
    while (notes->getCount() > 0 && notes->getLastObject<SXMelodyNote>()->isNonTonal())
        notes->removeLastObject();
    if (notes->getCount() == 1 && getCurrentMelody()->setNoteGroupMainNote(notes->getFirstObject<SXMelodyNote>()))
        finishEditOfNotes("Setting Group Main Note");
}

std::span<const SXZoroView::NamedAction> SXZoroView::getGroupActions() {
    constexpr auto toggle = [](SXZoroView& view, ZKAction&) { view.toggleNoteGroup(); };
    static constexpr NamedAction actions[] = {
        {"SXToggleNoteGroupAction", toggle, [](SXZoroView& view) { return canGroup(view) || canUngroup(view); }},
        {"SXMakeNoteGroupAction", toggle, canGroup},
        {"SXUngroupNotesAction", toggle, canUngroup},
        {"SXSelectNoteGroupAction", selectGroup<false>, beginsInGroup},
        {"SXSelectGroupMainNoteAction", selectGroup<true>, beginsInGroup},
        {"SXSetNoteToGroupMainNoteAction", [](SXZoroView& view, ZKAction&) { view.setNoteGroupMainNote(); },
         isOneNoteOfGroup},
    };
    return actions;
}

// -- Pitch ranges

void SXZoroView::changePitchRange(void (*change)(SXMelody* melody, ZKList* notes, int32_t pitchMode)) {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    const ZKRef<ZKList> notes = getSelectedNotes();
    if (!melody || notes->getCount() == 0)
        return;
    change(melody, notes, _beatSnapActive ? _pitchSnapMode : 0);
    finishEditOfNotes("Changing Pitch Positions");
    selectionDidChange(false);
}

std::span<const SXZoroView::NamedAction> SXZoroView::getPitchRangeActions() {
    static constexpr float semitone = 100;
    static constexpr NamedAction actions[] = {
        {"SXExpandNotesPitchRangeAction",
         [](SXZoroView& view, ZKAction&) {
             view.changePitchRange([](SXMelody* melody, ZKList* notes, int32_t pitchMode) {
                 melody->expandNotesPitchRange(notes, semitone, pitchMode);
             });
         }},
        {"SXCompressNotesPitchRangeAction",
         [](SXZoroView& view, ZKAction&) {
             view.changePitchRange([](SXMelody* melody, ZKList* notes, int32_t pitchMode) {
                 melody->expandNotesPitchRange(notes, -semitone, pitchMode);
             });
         }},
        {"SXZeroNotesPitchRangeAction",
         [](SXZoroView& view, ZKAction&) {
             view.changePitchRange([](SXMelody* melody, ZKList* notes, int32_t) {
                 melody->zeroNotesPitchRange(notes,
                                             melody->notesHaveTonalMeaning() ? SXPitchModeNotes : SXPitchModeFree);
             });
         }},
        {"SXInvertNotesPitchRangeAction",
         [](SXZoroView& view, ZKAction&) {
             view.changePitchRange(
                 [](SXMelody* melody, ZKList* notes, int32_t) { melody->invertNotesPitchRange(notes); });
         }},
    };
    return actions;
}
