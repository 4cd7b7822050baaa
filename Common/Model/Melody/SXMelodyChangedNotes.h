#pragma once

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"

#include <unordered_set>

/// What the steps of an undo or redo change, each note and each kind of change once.
struct SXMelody::ChangedNotes {
    ZKRef<ZKList> notes = ZKNew<ZKList>();
    ZKRef<ZKList> kinds = ZKNew<ZKList>();
    std::unordered_set<ZKObject*> knownNotes;
    bool noteListDidChange = false;
    ZKObject* undoManager = nullptr; ///< that replays the steps

    void add(SXMelodyNote* note) {
        if (note && knownNotes.insert(note).second)
            notes->addObject(note);
    }
    void removeAllNotes() {
        notes->removeAllObjects();
        knownNotes.clear();
    }
};
