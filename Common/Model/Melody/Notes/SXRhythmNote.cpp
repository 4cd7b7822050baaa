/*
 * Makes a run of melody notes answer as one note. Start values come from the first note, end
 * values from the last, and the pitch from a main note that is chosen when first needed and then
 * remembered. Edits go through the insert and remove steps, which register each other for undo,
 * keep the notes' back pointers right and drop the remembered choice. The way to the undo manager
 * and to the neighbours leads through the melody pointer.
 */
#include "Common/Model/Melody/Notes/SXRhythmNote.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(SXRhythmNote)
    .method<&SXRhythmNote::_addMelodyNote>("_addMelodyNote")
    .method<&SXRhythmNote::_insertMelodyNoteAtIndex>("_insertMelodyNoteAtIndex")
    .method<&SXRhythmNote::_removeMelodyNote>("_removeMelodyNote");

namespace {

ZKModelObjectChangeKind* getNotesDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("xxxxDidChangeKind"_zk);
    return kind;
}

} // namespace

void SXRhythmNote::initObject() {
    Inherited::initObject();
    ZKLog("XXXXXXXXXXX SXRhythmNote XXXXXXXXXX  ");
}

void SXRhythmNote::releaseObjects() {
    // A note that is still held elsewhere would otherwise point to a rhythm note that is gone.
    for (SXMelodyNote* note : _melodyNotes)
        note->setRhythmNote(nullptr);
    Inherited::releaseObjects();
}

ZKUndoManager* SXRhythmNote::getUndoManager() {
    return _melody ? _melody->getUndoManager() : Inherited::getUndoManager();
}

// -- Notes

void SXRhythmNote::_addMelodyNote(SXMelodyNote* note) { _insertMelodyNoteAtIndex(note, _melodyNotes.getCount()); }

void SXRhythmNote::_insertMelodyNoteAtIndex(SXMelodyNote* note, int32_t index) {
    // The inverse needs no index, because removal looks the note up and registers the place it
    // finds for the redo.
    registerUndo<&SXRhythmNote::_removeMelodyNote>(note);
    _melodyNotes.insert(note, index);
    note->setRhythmNote(this);
    _mainNote = nullptr;
    didChangeWithKind(getNotesDidChangeKind());
}

void SXRhythmNote::_removeMelodyNote(SXMelodyNote* note) {
    // The search is by identity. A note that is not in the list leaves no undo step and no news.
    const int32_t index = _melodyNotes->getIndexOfObjectIdenticalTo(note);
    if (index < 0)
        return;
    registerUndo<&SXRhythmNote::_insertMelodyNoteAtIndex>(note, index);
    // This comes before the removal, after which the list no longer holds the note.
    note->setRhythmNote(nullptr);
    _melodyNotes.removeAtIndex(index);
    // The removed note may have been the main one, and the pointer does not retain it.
    _mainNote = nullptr;
    didChangeWithKind(getNotesDidChangeKind());
}

// Notes go from the end, so three of them leave from places 2, 1 and 0. Undo runs backwards and
// inserts at 0, 1 and 2, each a valid place by then.
void SXRhythmNote::detach() {
    // The melody's list may hold the last reference, and the removal below would then end this
    // object in the middle of its own method.
    const ZKRef<SXRhythmNote> keptAlive = this;
    removeAllItemRepresentations();
    // The way to the undo manager leads through the melody, so it is left last.
    while (SXMelodyNote* const last = _melodyNotes.getLast())
        _removeMelodyNote(last);
    if (_melody)
        _melody->_removeRhythmNote(this);
}

// The choice stands until a note is inserted or removed. Null for an empty list.
SXMelodyNote* SXRhythmNote::getMainNote() {
    if (_mainNote)
        return _mainNote;
    double greatestWeight = 0;
    for (SXMelodyNote* note : _melodyNotes) {
        const double weight = note->getPitchQuality() * note->getDurationInSourceWave();
        // The first note is taken whatever its weight, and on a tie the earlier one stays. Quality
        // 0.5 over 0.4 s weighs 0.2 and beats 0.9 over 0.2 s, which weighs 0.18.
        if (_mainNote && !(weight > greatestWeight))
            continue;
        _mainNote = note;
        greatestWeight = weight;
    }
    return _mainNote;
}

// -- What the first, the last or the main note answers

namespace {

template <class Result>
Result ask(SXMelodyNote* note, Result (SXMelodyNote::*question)()) {
    // Without a note the answer is the type's zero value: null, false or 0.
    return note ? (note->*question)() : Result();
}

} // namespace

SXWaveSegment* SXRhythmNote::getWaveSegment() { return ask(_melodyNotes.getFirst(), &SXMelodyNote::getWaveSegment); }
bool SXRhythmNote::isSilence() { return ask(_melodyNotes.getFirst(), &SXMelodyNote::isSilence); }
double SXRhythmNote::getStartTime() { return ask(_melodyNotes.getFirst(), &SXMelodyNote::getStartTime); }
double SXRhythmNote::getEndTime() { return ask(_melodyNotes.getLast(), &SXMelodyNote::getEndTime); }
double SXRhythmNote::getEndInSourceWave() { return ask(_melodyNotes.getLast(), &SXMelodyNote::getEndInSourceWave); }
// Gaps between the notes count: 1.0 to 1.5 and 1.6 to 2.0 give 1.0, not 0.9. An empty list gives
// 0.
double SXRhythmNote::getDurationInSourceWave() { return getEndInSourceWave() - getStartInSourceWave(); }

double SXRhythmNote::getStartInSourceWave() {
    return ask(_melodyNotes.getFirst(), &SXMelodyNote::getStartInSourceWave);
}

double SXRhythmNote::getTimeAnchorInSourceWave() {
    return ask(_melodyNotes.getFirst(), &SXMelodyNote::getTimeAnchorInSourceWave);
}

float SXRhythmNote::getPitch() { return ask(getMainNote(), &SXMelodyNote::getPitch); }

float SXRhythmNote::getAssignedPitch(int32_t pitchMode, ZTToneScale* toneScale) {
    return getMainNote() ? getMainNote()->getAssignedPitch(pitchMode, toneScale) : 0;
}

int32_t SXRhythmNote::getAssignedNoteNumber(int32_t pitchMode, ZTToneScale* toneScale) {
    return getMainNote() ? getMainNote()->getAssignedNoteNumber(pitchMode, toneScale) : 0;
}

float SXRhythmNote::getScaledMaximumEnergy() {
    float greatest = 0;
    for (SXMelodyNote* note : _melodyNotes)
        greatest = std::max(greatest, note->getScaledMaximumEnergy());
    return greatest;
}

// -- Neighbours

SXRhythmNote* SXRhythmNote::getNeighbour(int32_t distance) {
    // The distance counts places in the melody's list of rhythm notes.
    return _melody ? _placeInMelody.getNeighbour<SXRhythmNote>(_melody->getRhythmNotes(), this, distance) : nullptr;
}

SXRhythmNote* SXRhythmNote::inSameWaveSegment(SXRhythmNote* note) {
    // A rhythm note's segment is that of its first melody note, and the two are compared by
    // pointer.
    return note && note->getWaveSegment() == getWaveSegment() ? note : nullptr;
}

SXRhythmNote* SXRhythmNote::getNextNote() { return getNeighbour(1); }
SXRhythmNote* SXRhythmNote::getPreviousNote() { return getNeighbour(-1); }
SXRhythmNote* SXRhythmNote::getNextNoteInSegment() { return inSameWaveSegment(getNextNote()); }
SXRhythmNote* SXRhythmNote::getPreviousNoteInSegment() { return inSameWaveSegment(getPreviousNote()); }
