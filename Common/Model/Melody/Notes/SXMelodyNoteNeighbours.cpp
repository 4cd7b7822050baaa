/*
 * Finds the notes before and after a note, and takes notes into and out of the lists that define
 * that order. There are two orders: that of the recording, from the wave segment or else the
 * source wave, and that of the melody. The note remembers its place in each separately, and
 * neighbours are looked up from there. A note without a melody uses the order of the recording for
 * both.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXBezierTimeModifier.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXRhythmNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"

// -- Neighbours

/// The list that holds the note beside those that sound before and after it in the recording.
ZKList* SXMelodyNote::getNotesInSource() const {
    if (_waveSegment)
        return _waveSegment->getNotes();
    return _sourceWave ? _sourceWave->getNotes() : nullptr;
}

SXMelodyNote* SXMelodyNote::getNeighbourInSegment(int32_t distance) {
    return _placeInSegment.getNeighbour<SXMelodyNote>(getNotesInSource(), this, distance);
}

SXMelodyNote* SXMelodyNote::getNeighbour(int32_t distance) {
    return _melody ? _placeInMelody.getNeighbour<SXMelodyNote>(_melody->getMelodyNotes(), this, distance)
                   : getNeighbourInSegment(distance);
}

SXMelodyNote* SXMelodyNote::getNextNoteInSegment() { return getNeighbourInSegment(1); }
SXMelodyNote* SXMelodyNote::getPreviousNoteInSegment() { return getNeighbourInSegment(-1); }
SXMelodyNote* SXMelodyNote::getNextNote() { return getNeighbour(1); }
SXMelodyNote* SXMelodyNote::getPreviousNote() { return getNeighbour(-1); }

namespace {

SXMelodyNote* findTonalNote(SXMelodyNote* note, SXMelodyNote* (SXMelodyNote::*getNeighbour)()) {
    // The step comes before the test, so the note itself is not the answer even if it is tonal.
    // Null means that the list ended first.
    do
        note = (note->*getNeighbour)();
    while (note && note->isNonTonal());
    return note;
}

} // namespace

SXMelodyNote* SXMelodyNote::getNextTonalNoteInSegment() {
    return findTonalNote(this, &SXMelodyNote::getNextNoteInSegment);
}

SXMelodyNote* SXMelodyNote::getPreviousTonalNoteInSegment() {
    return findTonalNote(this, &SXMelodyNote::getPreviousNoteInSegment);
}

SXMelodyNote* SXMelodyNote::getNextTonalNote() { return findTonalNote(this, &SXMelodyNote::getNextNote); }
SXMelodyNote* SXMelodyNote::getPreviousTonalNote() { return findTonalNote(this, &SXMelodyNote::getPreviousNote); }

int32_t SXMelodyNote::getIndexInContext(bool inSource) {
    if (inSource)
        return _placeInSegment.find(getNotesInSource(), this);
    // Unlike getNeighbour, this does not fall back on the recording: outside a melody the index is
    // -1.
    return _melody ? _placeInMelody.find(_melody->getMelodyNotes(), this) : -1;
}

// -- Joining and leaving

void SXMelodyNote::insertIntoWaveSegment(SXWaveSegment* waveSegment, SXMelodyNote* previous) {
    if (!waveSegment)
        return;
    // Without a previous note the index is -1, which puts this note at 0. A previous note that is
    // not in this segment also gives a negative index, and then nothing is inserted.
    const int32_t previousIndex = previous ? previous->_placeInSegment.find(waveSegment->getNotes(), previous) : -1;
    if (previous && previousIndex < 0)
        return;
    SXBezierTimeModifier* const timeModifier = waveSegment->getTimeModifier(); // of the notes without this one
    waveSegment->_insertNoteAtIndex(this, previousIndex + 1);
    // Where the curve has no place for the note, it keeps the time segment that it has.
    if (ZTBezierSegment* const timeSegment =
            timeModifier->insertSmoothPointAtY(_startInSourceWave, curveTolerance, _forwardHandleRatio,
                                               _backwardHandleRatio, _forwardHandleLimit, _backwardHandleLimit))
        _timeHandle->_setBezierSegment(timeSegment);
    limitHandleArms(true);
}

void SXMelodyNote::removeFromWaveSegment() {
    // The segment's list may hold the last reference, and without this one the note could be
    // destroyed while its own method still runs. The note must lie in a wave segment.
    const ZKRef<SXMelodyNote> keptAlive = this;
    _waveSegment->_removeNote(this);
}

void SXMelodyNote::removeFromMelody() {
    const ZKRef<SXMelodyNote> keptAlive = this;
    removeAllItemRepresentations();
    // The local reference keeps the rhythm note alive while it gives up this note, so that its
    // count can still be read. A rhythm note left without melody notes is detached.
    if (const ZKRef<SXRhythmNote> rhythmNote = _rhythmNote) {
        rhythmNote->_removeMelodyNote(this);
        if (rhythmNote->getMelodyNotes()->getCount() == 0)
            rhythmNote->detach();
    }
    if (_melody)
        _melody->_removeMelodyNote(this);
}

void SXMelodyNote::mergeTimeSegments(ZKList* notes) {
    if (!_waveSegment)
        return;
    ZKRef<ZKList> timeSegments = ZKNew<ZKList>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        timeSegments->addObject(note->_timeHandle->getBezierSegment());
    // This note takes over the merged segment, or keeps its own if there is none. The other notes
    // are not removed from the wave segment here.
    if (ZTBezierSegment* const merged = _waveSegment->getTimeModifier()->mergeSegments(timeSegments))
        _timeHandle->_setBezierSegment(merged);
    limitHandleArms(true);
}
