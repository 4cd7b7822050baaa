// Notes of the current melody that are deleted, pasted, or go to another track.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

// The result is null for each status without a case here, NotesWerePasted among them, so a caller
// has to test it before showing it.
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

/// A click on a note leaves the position at its start. What is pasted there comes to its beat, before which a soft note
/// begins to sound.
double getPasteTime(SXZoroView* view) {
    // The search begins this much before the position, so that a start which rounding has put
    // slightly ahead of it is not passed over.
    constexpr double shortestNote = 0.001;
    const double position = view->getCurrentPosition();
    if (const SXArrangement* arrangement = view->getArrangement())
        for (SXMelody* melody : ZKEach<SXMelody>(arrangement->getMelodiesWithNotes())) {
            SXMelodyNote* note = melody->getFirstTonalNoteFrom(position - shortestNote);
            // As floats, times that differ only in their last digits are equal: 2.0000000001 and
            // 2.0 both become 2.0F. The first melody with such a note decides.
            if (note && static_cast<float>(note->getStartTime()) == static_cast<float>(position))
                return note->getTimeAnchorPlayTime();
        }
    // Without an arrangement, or where no tonal note starts here, the position is taken as it is.
    return position;
}

SXMelody::PasteOptions getPasteOptions(SXZoroView* view, bool takesReplacedPitches) {
    const int32_t quanta = view->getQuantizeQuanta();
    SXMelody::PasteOptions options;
    options.playTime = getPasteTime(view);
    options.snaps = view->adaptsNotesToTempo();
    // The condition of the choice is the whole "or", so notes that adapt to the tempo get the grid
    // even if the view does not snap to it.
    options.gridQuanta = options.snaps || view->snapsTimeToGrid() ? quanta : 0;
    // A negative quanta gives no grid step, so quarter notes stand in for it. A zero is passed on
    // as it is.
    if (view->hasTimeGrid())
        options.scoreGridQuanta = quanta < 0 ? SXQuantaPerQuarterNote : quanta;
    options.takesReplacedPitches = takesReplacedPitches;
    return options;
}

} // namespace

void SXZoroView::removeSelectedNotes(bool copiesFirst) {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    if (copiesFirst) // once the note is gone, nobody knows its beat
        setCurrentPosition(getPasteTime(this));
    {
        // The edit lives only within these braces, so it is over before the selection and the
        // second view are brought up to date.
        const Edit edit(this);
        melody->deleteNotes(copiesFirst);
    }
    selectionDidChange(false);
    redrawSecondaryView();
}

void SXZoroView::pasteIntoCurrentMelody(bool takesReplacedPitches, const char* table) {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    SXMelody::PasteResult result;
    {
        const Edit edit(this);
        result = melody->pasteNotesFromPasteboard(getPasteOptions(this, takesReplacedPitches));
    }
    // The position moves to the end of what was pasted, so pasting again goes on from there. After
    // a failure it stays, and the user is told why if the status has a message.
    if (result.status == SXMelody::NotesWerePasted) {
        if (!takesReplacedPitches)
            didPasteNotes(melody, result.notes);
        displayIfNeeded();
        setCurrentPosition(result.endTime);
        scrollToShowTime(result.endTime);
    } else if (const char* message = getPasteMessage(result.status))
        tellUser("Paste", message, table);
    redrawSecondaryView();
    selectionDidChange(false);
}

// An empty result is turned into null, so a caller needs one test for "nothing was moved", whether
// the arrangement, the selection or the moved notes were missing.
ZKList* SXZoroView::copySelectionToNeighbour(bool cuts, int32_t direction, bool sameSourceOnly, bool varies) {
    SXArrangement* arrangement = getArrangement();
    const ZKRef<ZKList> selectedNotes = getSelectedNotes();
    ZKList* notes = arrangement && selectedNotes->getCount() > 0
                        ? arrangement->moveNotesToNeighbourTrack(selectedNotes, cuts, direction, sameSourceOnly, varies)
                        : nullptr;
    return notes && notes->getCount() > 0 ? notes : nullptr;
}
