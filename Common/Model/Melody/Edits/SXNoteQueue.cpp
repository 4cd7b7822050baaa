/*
 * Keeps the order in a list and membership in a hash set, so removing a note never shifts the
 * list, and the index for the first note only moves forwards.
 */
#include "Common/Model/Melody/Edits/SXNoteQueue.h"

SXNoteQueue::SXNoteQueue(ZKList* notes) : _notes(ZKList::createWithList(notes)) {
    for (ZKObject* note : *_notes)
        _waitingNotes.insert(note);
    notes->removeAllObjects();
}

SXMelodyNote* SXNoteQueue::getFirst() {
    for (; _firstIndex < _notes->getCount(); ++_firstIndex)
        if (_waitingNotes.contains(_notes->getObjectAtIndex(_firstIndex)))
            return _notes->getObjectAtIndex<SXMelodyNote>(_firstIndex);
    return nullptr;
}

ZKRef<ZKList> SXNoteQueue::takeRun() {
    ZKRef<ZKList> run = ZKNew<ZKList>();
    // The note just removed no longer counts, so the run ends where the melody's next note is not
    // the queue's first.
    for (SXMelodyNote* note = getFirst(); note && note == getFirst(); note = note->getNextNote()) {
        run->addObject(note);
        remove(note);
    }
    return run;
}
