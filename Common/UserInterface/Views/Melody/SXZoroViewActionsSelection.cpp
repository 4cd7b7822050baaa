// What is selected, and playing it.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewNamedAction.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

constexpr double shortestRange = 0.001;

bool hasSelection(SXZoroView& view) { return view.getSelectedNotes()->getCount() > 0; }

bool hasPlayRange(SXZoroView& view) {
    const SXArrangement* arrangement = view.getArrangement();
    return arrangement && arrangement->getArrPlayRangeEndPos() - arrangement->getArrPlayRangeStartPos() > shortestRange;
}

bool never(SXZoroView&) { return false; }

void doNothing(SXZoroView&, ZKAction&) {}

template <bool backwards, bool plays, bool extends>
void stepToNote(SXZoroView& view, ZKAction&) {
    view.selectAdjacentNote(backwards, plays, extends);
}

} // namespace

// -- Selecting

void SXZoroView::selectNotesOnSameBeat() {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    ZKList* notes = melody->getNotesOnSameBeatAsSelection();
    if (notes && notes->getCount() > 1)
        selectOnlyNotes(notes);
    selectionDidChange(false);
}

void SXZoroView::selectFollowingNotes() {
    SXMelody* melody = getCurrentMelody();
    ZKObject* first = melody ? getSelectedNotes()->getFirstObject() : nullptr;
    if (!first)
        return;
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    ZKList* all = melody->getMelodyNotes();
    for (int32_t index = all->getIndexOfObjectIdenticalTo(first); index < all->getCount(); ++index)
        notes->addObject(all->getObjectAtIndex(index));
    selectOnlyNotes(notes);
    selectionDidChange(false);
}

void SXZoroView::selectNotesBetweenLocators() {
    SXMelody* melody = getCurrentMelody();
    if (!melody || !hasPlayRange(*this))
        return;
    constexpr double half = 0.5;
    selectOnlyNotes(melody->getNotesMostlyInTimeRange(getArrangement()->getArrPlayRangeStartPos(),
                                                      getArrangement()->getArrPlayRangeEndPos(), half));
    selectionDidChange(false);
}

void SXZoroView::invertSelection() {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    selectOnlyNotes(melody->getUnselectedNotes());
    selectionDidChange(false);
}

std::span<const SXZoroView::NamedAction> SXZoroView::getSelectionActions() {
    constexpr bool isPassedOn = true;
    static constexpr NamedAction actions[] = {
        {"ZKSelectAll", [](SXZoroView& view, ZKAction&) { view.selectAllNotes(); }, NamedAction::always},
        {"SXSelectSameBeatAction", [](SXZoroView& view, ZKAction&) { view.selectNotesOnSameBeat(); }, hasSelection,
         isPassedOn},
        // Only editors know pitches.
        {"SXSelectSameNotesAction", doNothing, never, isPassedOn},
        {"SXSelectEqualNotesAction", doNothing, never, isPassedOn},
        {"SXSelectFollowingNotesAction", [](SXZoroView& view, ZKAction&) { view.selectFollowingNotes(); }, hasSelection,
         isPassedOn},
        {"SXSelectBetweenLocatorsAction", [](SXZoroView& view, ZKAction&) { view.selectNotesBetweenLocators(); },
         hasPlayRange, isPassedOn},
        {"SXInvertSelectionAction", [](SXZoroView& view, ZKAction&) { view.invertSelection(); }, NamedAction::always},
        {"SXSelectNextTrackAction", [](SXZoroView& view, ZKAction&) { view.selectNextTrack(); }, NamedAction::always},
        {"SXSelectPreviousTrackAction", [](SXZoroView& view, ZKAction&) { view.selectPreviousTrack(); },
         NamedAction::always},
        {"ZKMoveRight", stepToNote<false, true, false>},
        {"SXSelectAndPlayNextNoteAction", stepToNote<false, true, false>},
        {"ZKMoveLeft", stepToNote<true, true, false>},
        {"SXSelectAndPlayPreviousNoteAction", stepToNote<true, true, false>},
        {"SXSelectNextNoteAction", stepToNote<false, false, false>},
        {"SXSelectPreviousNoteAction", stepToNote<true, false, false>},
        {"SXSelectNextNoteExtendingAction", stepToNote<false, false, true>},
        {"SXSelectPreviousNoteExtendingAction", stepToNote<true, false, true>},
    };
    return actions;
}

// -- Playing

std::span<const SXZoroView::NamedAction> SXZoroView::getPlayActions() {
    static constexpr NamedAction actions[] = {
        {"SXPlaySelectionAction", [](SXZoroView& view, ZKAction&) { view.playSelection(); }, NamedAction::always},
        {"SXPlayOriginalAction", [](SXZoroView& view, ZKAction&) { view.playOriginal(); }},
        {"SXPlayDetectedPitchAction",
         [](SXZoroView& view, ZKAction&) {
             if (view.canPlayDetectedPitch())
                 view.playDetectedPitch();
         }},
    };
    return actions;
}
