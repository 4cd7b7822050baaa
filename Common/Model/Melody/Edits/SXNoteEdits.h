#pragma once

#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"

// What edits of notes are made of. A new one is a free function with a header of its own, as SXInvertPitchRange.h
// has: half the program includes that of the melody.

/// Formants follow the pitch from here on.
constexpr float SXSmallestFormantFactor = 0.001f;

/// Edits each note by the function, from the last to the first, and lets the melody follow. The list stays as it is.
template <class Edit>
void SXEditNotes(SXMelody* melody, ZKList* notes, SXNoteChange change, Edit edit) {
    const ZKRef<ZKList> changedNotes = ZKList::createWithList(notes);
    for (SXMelodyNote* note : SXGetNotesBackwards(changedNotes))
        edit(note);
    melody->notesDidChange(changedNotes, change);
}
