// Selecting, deleting, copying and pasting the current track's notes, and what the window has no tools for.

#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

// -- Selecting

void SXArrangementView::selectAllNotes() {
    // Without a current melody nothing happens, and selectionDidChange isn't called either.
    if (!getCurrentMelody())
        return;
    _currentRepresentation->selectRepresentationsOfItems(_selectableRepresentationTypes,
                                                         getCurrentMelody()->getMelodyNotes());
    selectionDidChange(false);
}

void SXArrangementView::deselectAllNotes() {
    // There may be no current track. Then there is nothing to deselect, but selectionDidChange is
    // called all the same.
    if (_currentRepresentation)
        _currentRepresentation->deselectAllSubRepresentations();
    selectionDidChange(false);
}

// -- Deleting and copying. Notes can be copied once all of the melody is detected.

namespace {

constexpr const char* textTable = "ArrangementWindow";

} // namespace

// Needs a current melody, which it uses unchecked, so callers test for one first. On refusal it
// has already told the user why, and the caller only has to leave the notes alone.
bool SXArrangementView::canCopyNotes(const char* title, const char* reason) {
    if (getCurrentMelody()->areAllSourceWavesDetected())
        return true;
    tellUser(title, reason, textTable);
    return false;
}

// Unlike cutting, deleting doesn't ask canCopyNotes first, so it is the way to remove notes that
// are still undetected.
void SXArrangementView::deleteSelectedNotes() { removeSelectedNotes(false); }

void SXArrangementView::cutSelectedNotes() {
    // The order of the two conditions matters, since canCopyNotes would use a null melody.
    if (getCurrentMelody() && canCopyNotes("Cut", "Please use Backspace key for undetected notes!"))
        removeSelectedNotes(true);
}

void SXArrangementView::copySelectedNotes() {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    if (canCopyNotes("Copy", "Undetected notes cannot be copied!"))
        melody->copyNotesToPasteboard(ZKList::createWithList(melody->getSelectedNotes()));
    // Reached after a refused copy, too.
    selectionDidChange(false);
}

void SXArrangementView::pasteNotes(bool takesReplacedPitches) {
    pasteIntoCurrentMelody(takesReplacedPitches, textTable);
}

// -- From track to track

ZKList* SXArrangementView::copySelectionToParallelTrack(bool cuts, int32_t direction, bool sameSourceOnly,
                                                        bool varies) {
    // Null means that there is no result to show: the current track and the selection then stay as
    // they are.
    ZKList* notes = copySelectionToNeighbour(cuts, direction, sameSourceOnly, varies);
    if (!notes)
        return nullptr;
    // The first note stands for all: its melody tells which track becomes the current one.
    SXMelody* melody = notes->getFirstObject<SXMelodyNote>()->getMelody();
    // Has to come before the search for the melody's representation below, because a track made by
    // this very copy isn't shown until the representations are synchronized.
    if (!isShowingMelody(melody))
        syncTrackRepresentations(); // the track is new
    if (setCurrentRepresentation(getRepresentationForItem(melody)))
        redrawVerticalRuler();
    // The selection moves on to the notes in the target track, so that calling this again carries
    // them one track further.
    selectOnlyNotes(notes);
    selectionDidChange(true);
    return notes;
}

// -- Tools

// A note's pitch, its ends and its transitions can't be grabbed here.
ZKList* SXArrangementView::getIgnoredActionNames() {
    static constexpr const char* names[] = {
        "SXSetEditPitchToolAction",
        "SXSetCorrectDetectedPitchToolAction",
        "SXSetCorrectDefinitionToolAction",
        "SXSetPitchAlignToolAction",
        "SXSetPitchWideAlignToolAction",
        "SXSetEditQuantizeToolAction",
        "SXSetEditTimeStretchToolAction",
        "SXSetEditTimeHandleToolAction",
        "SXSetEditFormantToolAction",
        "SXSetEditAmplitudeToolAction",
        "SXSetEditMuteToolAction",
        "SXSetNoteSeparationToolAction",
        "SXSetSegmentSeparationToolAction",
        "SXSetRhythmNoteSeparationToolAction",
        "SXSetEditPitchAssignmentToolAction",
        "SXSetCorrectPitchCenterToolAction",
        "SXSetEditPitchTransitionToolAction",
        "SXSetEditFormantTransitionToolAction",
        "SXSetEditAmpTransitionToolAction",
        "SXSetAssignScoreNoteToolAction",
        "SXSetMoveNoteAnchorToolAction",
        "SXSetDefineToneScaleToolAction",
        "SXSetTool1Action",
        "SXSetTool2Action",
        "SXSetTool3Action",
        "SXSetTool4Action",
        "SXSetTool5Action",
        "SXSetTool6Action",
        "SXSetTool7Action",
    };
    // Built on the first call and then shared by all later ones. Detaching it keeps it from being
    // released with the temporary reference, so callers get a list that stays valid and that they
    // shouldn't change.
    static ZKList* const list = newListOfNames(names).detach();
    return list;
}
