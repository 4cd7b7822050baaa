/*
 * Stores a separation state on notes and then breaks up the rhythm notes around them, so that
 * neighbours in the range no longer share one. The range is walked forwards in pairs, and wherever
 * two neighbours have the same rhythm note, the tail of it moves into a new one.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXRhythmNote.h"
#include "Common/Model/Melody/SXMelody.h"

#include <algorithm>

// Which notes make one rhythmic event.

bool SXMelody::setRhythmSeparationState(ZKList* notes, int32_t state) {
    if (!notes || notes->getCount() == 0)
        return false;
    // Without a previous note in the segment nothing is changed and the answer is false.
    SXMelodyNote* previous = notes->getFirstObject<SXMelodyNote>()->getPreviousNoteInSegment();
    SXRhythmNote* lastRhythmNote = notes->getLastObject<SXMelodyNote>()->getRhythmNote();
    if (!previous || !lastRhythmNote)
        return false;
    // The last rhythm note may reach beyond the given notes, so the range runs to its own last
    // note.
    auto* last = lastRhythmNote->getMelodyNotes()->getLastObject<SXMelodyNote>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->_setRhythmSeparationState(state);
    separateRhythmNotesInRange(previous->getIndexInContext(false) - 1, last->getIndexInContext(false) + 1);
    notesDidChange(notes, SXRhythmSeparationChange);
    return true;
}

/// Lets the rhythm note end with the note. What comes after goes into a new one.
static void endRhythmNoteWith(SXMelodyNote* note, SXMelody* melody) {
    SXRhythmNote* rhythmNote = note->getRhythmNote();
    const int32_t index = melody->getRhythmNotes()->getIndexOfObjectIdenticalTo(rhythmNote);
    if (index < 0)
        return;
    const ZKRef<SXRhythmNote> nextRhythmNote = ZKNew<SXRhythmNote>();
    melody->_insertRhythmNoteAtIndex(nextRhythmNote, index + 1);
    // Takes notes from the back and puts each at the front, which keeps their order: A B C D ended
    // with B becomes A B and C D. The reference holds a note while it is in neither list.
    while (const ZKRef<SXMelodyNote> last = rhythmNote->getMelodyNotes()->getLastObject<SXMelodyNote>()) {
        if (last == note)
            return;
        rhythmNote->_removeMelodyNote(last);
        nextRhythmNote->_insertMelodyNoteAtIndex(last, 0);
    }
}

void SXMelody::separateRhythmNotesInRange(int32_t firstIndex, int32_t endIndex) {
    const int32_t first = std::max(firstIndex - 1, 0);
    // This bound is exclusive, because the loop also reads the note at index + 1.
    const int32_t last = std::min(endIndex, _melodyNotes.getCount() - 1);
    for (int32_t index = first; index < last; ++index) {
        SXRhythmNote* rhythmNote = _melodyNotes[index]->getRhythmNote();
        if (rhythmNote && rhythmNote == _melodyNotes[index + 1]->getRhythmNote())
            endRhythmNoteWith(_melodyNotes[index], this);
    }
}
