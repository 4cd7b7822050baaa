#pragma once

#include "Common/Model/Melody/Notes/SXMelodyNote.h"

#include <unordered_set>

/// Notes that an edit works off from the first to the last, taking others out on the way: as quickly from a long list
/// as from a short one.
class SXNoteQueue {
public:
    /// Empties the list.
    explicit SXNoteQueue(ZKList* notes);

    /// Null when none is left.
    SXMelodyNote* getFirst();
    void remove(SXMelodyNote* note) { _waitingNotes.erase(note); }
    /// Takes the first notes out, as far as they follow each other in the melody. There must be one.
    ZKRef<ZKList> takeRun();

private:
    ZKRef<ZKList> _notes;
    std::unordered_set<ZKObject*> _waitingNotes;
    int32_t _firstIndex = 0;
};
