/*
 * Changes the melody's lists of notes, rhythm notes and wave segments in steps that can be undone.
 * Each setter registers its opposite before it touches the list: an insertion registers a removal,
 * a removal registers an insertion at the old index, and replacing a whole list registers the same
 * setter with a copy of the former one. Notes and rhythm notes also have their pointer to the
 * melody set or cleared, and at the end the change is announced.
 */
#include "Common/Model/Melody/Notes/SXRhythmNote.h"
#include "Common/Model/Melody/SXMelodyChangedNotes.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

// The undoable setters of the melody's lists. They keep the way back from a note to its melody.

// -- Notes

void SXMelody::_addMelodyNote(SXMelodyNote* note) { _insertMelodyNoteAtIndex(note, _melodyNotes.getCount()); }

void SXMelody::_insertMelodyNoteAtIndex(SXMelodyNote* note, int32_t index) {
    registerUndo<&SXMelody::_removeMelodyNote>(note);
    _melodyNotes->insertObjectAtIndex(note, index);
    note->setMelody(this);
    // Inserted notes are collected while a collection exists; removed ones are not added to it.
    if (_changedNotes)
        _changedNotes->add(note);
    didChangeWithKind(getNoteListDidChangeKind());
}

void SXMelody::_removeMelodyNote(SXMelodyNote* note) {
    // Null or a note of another melody gives -1, and the call ends without an undo step or an
    // announcement.
    const int32_t index = note && note->getMelody() == this ? note->getIndexInContext(false) : -1;
    if (index < 0)
        return;
    registerUndo<&SXMelody::_insertMelodyNoteAtIndex>(note, index);
    forgetHighestAndLowestNote(note);
    note->setMelody(nullptr);
    // Comes after the calls on the note, as the list may hold the last reference to it.
    _melodyNotes->removeObjectAtIndex(index);
    didChangeWithKind(getNoteListDidChangeKind());
}

void SXMelody::_setMelodyNotes(ZKList* notes) {
    // Insertions and removals alter the list in place, so the undo step gets a copy that later
    // edits cannot reach.
    registerUndo<&SXMelody::_setMelodyNotes>(ZKList::createWithList(_melodyNotes));
    // The old notes are let go before the new ones are tied, so a note that is in both lists ends
    // up belonging to this melody.
    for (SXMelodyNote* note : _melodyNotes) {
        forgetHighestAndLowestNote(note);
        note->setMelody(nullptr);
    }
    _melodyNotes = notes;
    for (SXMelodyNote* note : _melodyNotes)
        note->setMelody(this);
    if (_changedNotes) {
        // Starts afresh, since the collection may still name notes that have just left the melody.
        _changedNotes->removeAllNotes();
        for (SXMelodyNote* note : _melodyNotes)
            _changedNotes->add(note);
    }
    didChangeWithKind(getNoteListDidChangeKind());
}

/// The pitch summary points to notes that it does not own.
void SXMelody::forgetHighestAndLowestNote(SXMelodyNote* removedNote) {
    // Losing either of the two drops both and marks the summary for a new search, so neither
    // pointer is left on a note that is gone.
    if (removedNote != _highestNote && removedNote != _lowestNote)
        return;
    _highestNote = nullptr;
    _lowestNote = nullptr;
    _isPitchSummaryValid = false;
}

// -- Rhythm notes

void SXMelody::_addRhythmNote(SXRhythmNote* rhythmNote) {
    _insertRhythmNoteAtIndex(rhythmNote, _rhythmNotes.getCount());
}

void SXMelody::_insertRhythmNoteAtIndex(SXRhythmNote* rhythmNote, int32_t index) {
    registerUndo<&SXMelody::_removeRhythmNote>(rhythmNote);
    _rhythmNotes->insertObjectAtIndex(rhythmNote, index);
    rhythmNote->setMelody(this);
    didChangeWithKind(getSettingDidChangeKind());
}

void SXMelody::_removeRhythmNote(SXRhythmNote* rhythmNote) {
    // Looked up by identity; a rhythm note that is not in the list leaves no undo step.
    const int32_t index = _rhythmNotes->getIndexOfObjectIdenticalTo(rhythmNote);
    if (index < 0)
        return;
    registerUndo<&SXMelody::_insertRhythmNoteAtIndex>(rhythmNote, index);
    rhythmNote->setMelody(nullptr);
    _rhythmNotes->removeObjectAtIndex(index);
    didChangeWithKind(getSettingDidChangeKind());
}

void SXMelody::_setRhythmNotes(ZKList* rhythmNotes) {
    registerUndo<&SXMelody::_setRhythmNotes>(ZKList::createWithList(_rhythmNotes));
    for (SXRhythmNote* rhythmNote : _rhythmNotes)
        rhythmNote->setMelody(nullptr);
    _rhythmNotes = rhythmNotes;
    for (SXRhythmNote* rhythmNote : _rhythmNotes)
        rhythmNote->setMelody(this);
    didChangeWithKind(getSettingDidChangeKind());
}

// -- Wave segments

void SXMelody::_insertWaveSegmentToAllWaveSegmentsAtIndex(SXWaveSegment* waveSegment, int32_t index) {
    // Unlike a note, the segment is given no pointer to the melody here, so callers must see to
    // that themselves.
    registerUndo<&SXMelody::_removeWaveSegmentFromAllWaveSegments>(waveSegment);
    _allWaveSegments->insertObjectAtIndex(waveSegment, index);
    didChangeWithKind(getWaveSegmentListDidChangeKind());
}

void SXMelody::_removeWaveSegmentFromAllWaveSegments(SXWaveSegment* waveSegment) {
    const int32_t index = _allWaveSegments->getIndexOfObjectIdenticalTo(waveSegment);
    if (index < 0)
        return;
    registerUndo<&SXMelody::_insertWaveSegmentToAllWaveSegmentsAtIndex>(waveSegment, index);
    _allWaveSegments->removeObjectAtIndex(index);
    didChangeWithKind(getWaveSegmentListDidChangeKind());
}

void SXMelody::_setAllWaveSegments(ZKList* waveSegments) {
    registerUndo<&SXMelody::_setAllWaveSegments>(ZKList::createWithList(_allWaveSegments));
    _allWaveSegments = waveSegments;
    didChangeWithKind(getWaveSegmentListDidChangeKind());
}
