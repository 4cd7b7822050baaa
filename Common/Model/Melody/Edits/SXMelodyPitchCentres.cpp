/*
 * Changes the detected centre of notes or the step they are assigned to, folds corrections into
 * offsets, and switches the playback of assigned pitches. Moving a centre drops offset and
 * correction but keeps the step, while reassigning changes the step alone. The table for listening
 * is calculated through the first note's wave segment, after the changes have been reported.
 */
#include "Common/Model/Melody/Edits/SXNoteEdits.h"

// Correcting what the detection has found out about pitches, and hearing it.

void SXMelody::foldPitchCorrectionIntoOffset() {
    for (SXMelodyNote* note : SXGetNotesBackwards(_melodyNotes)) {
        if (note->getPitchCorrection() == 0)
            continue;
        // The sum stays the same: an offset of 30 and a correction of 20 become 50 and 0. No
        // notification is sent.
        note->_setPitchOffset(note->getPitchOffset() + note->getPitchCorrection());
        note->_setPitchCorrection(0);
    }
}

void SXMelody::resetAllNotesPitch(bool snapsToScale) {
    if (!snapsToScale)
        return resetNotesPitch(_melodyNotes, 0);
    SXEditNotes(this, _melodyNotes, SXPitchChange, [toneScale = getToneScale()](SXMelodyNote* note) {
        note->changePitchBy(0, SXPitchModeNotes, false, toneScale);
    });
}

void SXMelody::moveSelectedPitchCenters(float cents) {
    // The speed of transients hangs on the edited pitch, and so more must follow than the pitch.
    SXEditNotes(this, getSelectedNotes(true), SXDetectedPitchChange,
                [=, toneScale = getToneScale()](SXMelodyNote* note) {
                    // Must be read before the centre moves. It is set again below, so the note
                    // keeps its step even when the new centre is nearer to another.
                    const int32_t noteNumber = note->getAssignedNoteNumber(SXPitchModeNotes, toneScale);
                    note->_setOrigPitchCenter(note->getOrigPitchCenter() + cents);
                    note->_setOrigPitchCenterWasEditedManually(true);
                    note->_setPitchOffset(0);
                    note->_setPitchCorrection(0);
                    note->updateTempoCompensation();
                    note->setAssignedNoteNumber(toneScale, noteNumber, false);
                    note->changePitchBy(0, SXPitchModeNotes, false, toneScale);
                });
}

// -- The notes of the scale that detected pitches are assigned to

namespace {

void updateSoundOfAssignedPitches(SXWaveSegment* waveSegment) {
    if (waveSegment)
        waveSegment->calcAssignedFrequencyTable();
}

} // namespace

void SXMelody::reassignSelectedNotePitches(int32_t steps) {
    ZTToneScale* toneScale = getToneScale();
    const ZKRef<ZKList> notes = ZKList::createWithList(_getSelectedMelodyNotes());
    // Counts from each note's present step, so a selection keeps its intervals: with -2, steps 60
    // and 64 become 58 and 62.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->setAssignedNoteNumber(toneScale, note->getAssignedNoteNumber(SXPitchModeFree, toneScale) + steps, true);
    notesDidChange(notes, SXPitchChange, SXUpdateDisplay);
    updateSoundOfAssignedPitches(getWaveSegmentOfFirstNote());
}

void SXMelody::updateDetectedPitchTables() {
    notesDidChange(ZKList::createWithList(_melodyNotes), SXPitchChange, SXUpdateDisplay);
    updateSoundOfAssignedPitches(getWaveSegmentOfFirstNote());
}

void SXMelody::setDetectedPitchPlayback(bool isOn) {
    // In a melody without notes the call has no effect, and the wish is not remembered here.
    if (SXWaveSegment* waveSegment = getWaveSegmentOfFirstNote())
        waveSegment->setPlaysAssignedPitches(isOn);
}
