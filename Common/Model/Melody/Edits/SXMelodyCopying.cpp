/*
 * Copies the selected notes to the pasteboard and removes notes from the melody. Both ways of
 * removing take the notes out as runs and then share notesWereRemoved, which brings the
 * representations, the MIDI output and the listeners up to date. The time range is announced last.
 */
#include "Common/Model/Melody/Edits/SXCopiedNotes.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

// Copying, cutting and deleting notes.

namespace {

/// A silence goes with the notes around it, or alone.
void trimSilences(ZKList* notes) {
    SXRemoveNonTonalNotesFromStart(notes, 1);
    SXRemoveNonTonalNotesFromEnd(notes, 1);
}

} // namespace

ZKList* SXMelody::copyNotesToPasteboard(ZKList* notes) {
    // Trims the caller's own list, which is also the one returned.
    trimSilences(notes);
    if (notes->getCount() > 0)
        SXCopiedNotes::write(this, notes);
    return notes;
}

void SXMelody::deleteNotes(bool copiesFirst) {
    // Taken before anything is removed, to be compared with the range that is left.
    const SXTimeRange oldRange = getNotesTimeRange();
    if (copiesFirst)
        copyNotesToPasteboard(getSelectedNotes());
    const ZKRef<ZKList> notes = ZKList::createWithList(getSelectedNotesToDelete());
    trimSilences(notes);
    if (notes->getCount() == 0)
        return;
    removeNoteRuns(notes);
    notesWereRemoved();
    postTimeRangeIfChanged(oldRange);
}

void SXMelody::removeAllNotes() {
    // Hands over a copy, so that the list being worked through is not the melody's own.
    removeNoteRuns(ZKList::createWithList(_melodyNotes));
    notesWereRemoved();
    postTimeRangeDidChange();
}

void SXMelody::notesWereRemoved() {
    _isPitchSummaryValid = false;
    updateRepresentations();
    _midiOutput->markChangedForMidi(SXMelodyMidiOutput::MidiNotesChange);
    notesDidChange(ZKList::createWithList(_melodyNotes), SXTimingChange, SXUpdateDisplay);
}
