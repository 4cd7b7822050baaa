// What is selected, and playing it.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

constexpr double shortestRange = 0.001;

bool hasPlayRange(SXZoroView& view) {
    const SXArrangement* arrangement = view.getArrangement();
    return arrangement && arrangement->getArrPlayRangeEndPos() - arrangement->getArrPlayRangeStartPos() > shortestRange;
}

template <bool backwards, bool plays, bool extends>
void stepToNote(SXZoroView& view) {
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

const ZKActionTable<SXZoroView>& SXZoroView::getSelectionActions() {
    static const Actions actions = {
        {"ZKSelectAll", &SXZoroView::selectAllNotes, ZKAlways},
        {"SXSelectSameBeatAction", &SXZoroView::selectNotesOnSameBeat, &SXZoroView::hasSelectedNotes},
        {"SXSelectSameNotesAction", &SXZoroView::selectSameNotes, &SXZoroView::canSelectAlikeNotes},
        {"SXSelectEqualNotesAction", &SXZoroView::selectEqualNotes, &SXZoroView::canSelectAlikeNotes},
        {"SXSelectFollowingNotesAction", &SXZoroView::selectFollowingNotes, &SXZoroView::hasSelectedNotes},
        {"SXSelectBetweenLocatorsAction", &SXZoroView::selectNotesBetweenLocators, hasPlayRange},
        {"SXInvertSelectionAction", &SXZoroView::invertSelection, ZKAlways},
        {"SXSelectNextTrackAction", &SXZoroView::selectNextTrack, ZKAlways},
        {"SXSelectPreviousTrackAction", &SXZoroView::selectPreviousTrack, ZKAlways},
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

const ZKActionTable<SXZoroView>& SXZoroView::getPlayActions() {
    static const Actions actions = {
        {"SXPlaySelectionAction", &SXZoroView::playSelection, ZKAlways},
        {"SXPlayOriginalAction", &SXZoroView::playOriginal},
        {"SXPlayDetectedPitchAction",
         [](SXZoroView& view, ZKAction* command) {
             if (view.canPlayDetectedPitch())
                 view.playDetectedPitch(command);
         }},
    };
    return actions;
}
