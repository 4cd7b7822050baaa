/*
 * Passes a change of notes on to what is derived from them: MIDI data, pitch summary, wave segment
 * tables and representations. notesDidChange is the entry and picks the work by the kind of change
 * and the requested updates; getDisplayChange turns the kind into a recipe that
 * updateDisplayForChange carries out. The list of concerned notes is shared along this path and
 * grows on the way, so the order of steps matters. Updates still pending are worked off separately
 * by flushPendingUpdates.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"

// What follows from a change of notes: tables to compute anew, MIDI data to prepare, representations to draw. Its cost
// is that of the notes that changed, however long the melody is.

namespace {

/// What representations do after a change.
struct DisplayChange {
    // PitchCurves ends in curveDidChange and WholeNotes in noteDidChange, for each representation
    // of the concerned notes and the note after them.
    enum Refresh { NoRefresh, PitchCurves, WholeNotes };

    int32_t flags = ZTItemRepresentation::Everything;
    Refresh refresh = NoRefresh;
    bool updatesMelody = false;
    bool includesNeighbours = false; ///< what lies between two notes belongs to one of them
};

// A formant change, for example, invalidates the geometry of the changed notes and their
// neighbours and updates the melody, but refreshes no note. Kinds without a case, such as
// SXTimingChange, invalidate everything on the notes and do nothing more.
DisplayChange getDisplayChange(int32_t change) {
    switch (change) {
    case SXDetectedPitchChange:
    case SXNoteSeparationChange: return {.refresh = DisplayChange::PitchCurves};
    case SXNoteListChange: return {.refresh = DisplayChange::PitchCurves, .updatesMelody = true};
    case SXRhythmSeparationChange: return {.updatesMelody = true};
    case SXPitchChange: return {.refresh = DisplayChange::PitchCurves, .includesNeighbours = true};
    case SXAmplitudeChange:
    case SXMuteChange: return {.refresh = DisplayChange::WholeNotes, .updatesMelody = true, .includesNeighbours = true};
    case SXFormantChange:
        return {.flags = ZTItemRepresentation::Geometry, .updatesMelody = true, .includesNeighbours = true};
    case SXPitchTransitionChange:
        return {.flags = ZTItemRepresentation::Geometry, .refresh = DisplayChange::PitchCurves, .updatesMelody = true};
    case SXPitchCurveChange: return {.flags = ZTItemRepresentation::Geometry, .refresh = DisplayChange::PitchCurves};
    default: return {};
    }
}

// Extends the given list in place; an empty list, or a last note that ends its segment, leaves it
// as it is.
void appendNextNoteInSegment(ZKList* notes) {
    if (auto* last = notes->getLastObject<SXMelodyNote>())
        if (SXMelodyNote* next = last->getNextNoteInSegment())
            notes->addObject(next);
}

void insertPreviousNoteInSegment(ZKList* notes) {
    if (auto* first = notes->getFirstObject<SXMelodyNote>())
        if (SXMelodyNote* previous = first->getPreviousNoteInSegment())
            notes->insertObjectAtIndex(previous, 0);
}

/// Of those that are not in the list themselves.
void invalidateNeighbours(ZKList* notes, int32_t flags) {
    // Gives null beyond either end, so the outer neighbours of the first and last note count as
    // not listed.
    const auto getNote = [&](int32_t index) {
        return index >= 0 && index < notes->getCount() ? notes->getObjectAtIndex<SXMelodyNote>(index) : nullptr;
    };
    // If notes 3, 4 and 7 of a segment changed, this reaches 2, 5, 6 and 8, while 3 and 4 skip
    // each other.
    for (int32_t index = 0; index < notes->getCount(); ++index) {
        SXMelodyNote* previous = getNote(index)->getPreviousNoteInSegment();
        if (previous && previous != getNote(index - 1))
            previous->invalidateRepresentations(flags);
        SXMelodyNote* next = getNote(index)->getNextNoteInSegment();
        if (next && next != getNote(index + 1))
            next->invalidateRepresentations(flags);
    }
}

template <class Function>
void forEachRepresentation(ZKList* notes, Function function) {
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        for (auto* representation : ZKEach<ZTItemRepresentation>(note->getItemRepresentations()))
            function(representation);
}

} // namespace

void SXMelody::notesDidChange(ZKList* notes, int32_t change, int32_t updates) {
    // Without notes nothing at all is marked, not even for SXWholeMelodyChange.
    if (!notes || notes->getCount() == 0)
        return;
    ZKList* concernedNotes = getConcernedNotes(notes);
    if (change != SXFormantChange)
        _midiOutput->markChangedForMidi(SXMelodyMidiOutput::MidiNotesChange);
    if (change == SXWholeMelodyChange || change == SXDetectedPitchChange || change == SXPitchChange)
        _isPitchSummaryValid = false;
    // Has to run before the display update, which may append a further note to concernedNotes that
    // the tables should not see as part of the run.
    if (updates & SXUpdateTables)
        SXForEachWaveSegment(concernedNotes, [=](SXWaveSegment* waveSegment, ZKList* run) {
            waveSegment->invalidateTablesForChange(static_cast<SXNoteChange>(change), run);
        });
    // Suppression holds back only this step; MIDI data, pitch summary and tables are marked
    // regardless.
    if (updates & SXUpdateDisplay && !_suppressesDisplayUpdates)
        updateDisplayForChange(notes, concernedNotes, change);
    invalidateLeafRepresentations();
}

/// The notes from the first changed one to the last, behind the one from which the sound leads into them.
ZKList* SXMelody::getConcernedNotes(ZKList* notes) {
    // Changed notes 3 and 6 give 3 to 6, and then 2 in front if it lies in the same segment as 3.
    ZKList* concernedNotes = getAllNotesEnclosedByNotes(notes);
    insertPreviousNoteInSegment(concernedNotes);
    return concernedNotes;
}

void SXMelody::updateDisplayForChange(ZKList* changedNotes, ZKList* concernedNotes, int32_t change) {
    if (change == SXWholeMelodyChange) {
        invalidateRepresentations();
        updateRepresentations();
        return;
    }
    // When notes move, the unchanged notes between them and the one before are invalidated too,
    // not just the changed ones.
    const bool movesNotes = change == SXTimingChange || change == SXPlayRangeChange;
    if (movesNotes)
        invalidateOwnRepresentations();
    const DisplayChange display = getDisplayChange(change);
    for (SXMelodyNote* note : SXGetNotesBackwards(movesNotes ? concernedNotes : changedNotes))
        note->invalidateRepresentations(display.flags);
    if (display.includesNeighbours)
        invalidateNeighbours(changedNotes, display.flags);
    // A recipe holds one kind of refresh, so at most one of these two calls runs and the list
    // gains the following note only once.
    if (display.refresh == DisplayChange::PitchCurves)
        refreshNotePitchCurves(concernedNotes);
    if (display.refresh == DisplayChange::WholeNotes)
        refreshNoteRepresentations(concernedNotes);
    if (display.updatesMelody)
        updateRepresentations();
}

// -- Representations of notes

void SXMelody::refreshNotePitchCurves(ZKList* notes) {
    appendNextNoteInSegment(notes);
    forEachRepresentation(notes, [](ZTItemRepresentation* representation) { representation->curveDidChange(); });
}

void SXMelody::refreshNoteRepresentations(ZKList* notes) {
    appendNextNoteInSegment(notes);
    forEachRepresentation(notes, [](ZTItemRepresentation* representation) { representation->noteDidChange(); });
}

// Only invalidates; no refresh of the notes or update of the melody follows.
void SXMelody::markNoteRepresentationsOfTypes24And25(ZKList* notes) {
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        note->invalidateScoreRepresentations();
}

void SXMelody::flushPendingUpdates() {
    SXWaveSegment::flushPendingTableUpdates();
    // Takes the last pending melody until none is left, so scheduleMidiRefresh must remove its
    // melody from that list or the loop does not end.
    while (auto* melody = SXMelodyMidiOutput::getMelodiesWithPendingMidiRefresh()->getLastObject<SXMelody>())
        melody->getMidiOutput()->scheduleMidiRefresh();
}
