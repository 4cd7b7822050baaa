/*
 * Sets single properties of notes back to neutral values, each through SXEditNotes with a small
 * setter and the kind of change it causes. The two pitch resets take their notes from the caller
 * and may take the formants back too, while the others work on the selected notes. Whether
 * formants go back is judged by comparing them with the pitch shifts still on the notes, so that
 * judgement has to come before the pitch is cleared.
 */
#include "Common/Model/Melody/Edits/SXNoteEdits.h"
#include "Common/Model/Signal/SXStatistics.h"

#include <cmath>

// Bringing single properties of notes back to what they are in the recording.

// -- Pitch

namespace {

/// Whether the formants have moved by that part of what the pitches have moved by, or nearly so.
bool haveFormantsFollowedPitch(const ZKList* notes, float formantFactor) {
    constexpr float smallestShift = 0.00001f;
    // The negated comparison turns down a NaN factor as well as one that is too small to divide
    // by.
    if (!(formantFactor > SXSmallestFormantFactor))
        return false;
    std::vector<float> pitchShifts;
    std::vector<float> formantShifts;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        pitchShifts.push_back(note->getPitchOffset() + note->getPitchCorrection());
        // Turns the formant ratio into cents, so that 2 becomes 1200 and 1 becomes 0, on the same
        // scale as the pitch shifts.
        formantShifts.push_back(1200 * std::log2(note->getFormant()));
    }
    const float pitchShift = calcMedian(pitchShifts);
    // With a median pitch shift of 200, a median formant shift of 100 and a factor of 0.5, the
    // share is 100 / 200 / 0.5 = 1, which counts as followed. A pitch shift of zero gives no
    // usable share, but the test of the shift below then answers false.
    const float share = calcMedian(formantShifts) / pitchShift / formantFactor;
    return std::abs(pitchShift) > smallestShift && share > 0.9 && share < 1.1;
}

void resetFormant(SXMelodyNote* note) { note->_setFormant(1); }

void resetFollowingFormants(SXMelody* melody, ZKList* notes, float formantFactor) {
    if (haveFormantsFollowedPitch(notes, formantFactor))
        SXEditNotes(melody, notes, SXFormantChange, resetFormant);
}

void resetPitch(SXMelodyNote* note) {
    note->_setPitchOffset(0);
    note->_setPitchCorrection(0);
    // Both updates run after the setters, so that they work from the cleared offset and
    // correction.
    note->updateTempoCompensation();
    note->updateCurrentPitchDiff(nullptr);
}

} // namespace

void SXMelody::resetNotesPitch(ZKList* notes, float formantFactor) {
    // Has to stay before the pitch reset: with offsets and corrections at 0 the median shift would
    // be 0, and the formants would stay where they are.
    resetFollowingFormants(this, notes, formantFactor);
    SXEditNotes(this, notes, SXPitchChange, resetPitch);
}

void SXMelody::resetNotesPitchRelatedChanges(ZKList* notes, float formantFactor) {
    resetFollowingFormants(this, notes, formantFactor);
    SXEditNotes(this, notes, SXWholeMelodyChange, [](SXMelodyNote* note) {
        resetPitch(note);
        note->_setNoteCurveAlignRate(1);
        note->_setNoteCurveWideAlignRate(0);
        note->_setPitchTransition(1);
    });
}

// -- Other properties of the selected notes

void SXMelody::resetNotesPitchAlign() {
    SXEditNotes(this, getSelectedNotes(true), SXPitchCurveChange,
                [](SXMelodyNote* note) { note->_setNoteCurveAlignRate(1); });
}

void SXMelody::resetNotesPitchWideAlign() {
    SXEditNotes(this, getSelectedNotes(true), SXPitchCurveChange,
                [](SXMelodyNote* note) { note->_setNoteCurveWideAlignRate(0); });
}

void SXMelody::resetNotesPitchTransition() {
    SXEditNotes(this, getSelectedNotes(true), SXPitchTransitionChange,
                [](SXMelodyNote* note) { note->_setPitchTransition(1); });
}

void SXMelody::resetNotesFormant() { SXEditNotes(this, getSelectedNotes(true), SXFormantChange, resetFormant); }

void SXMelody::resetNotesFormantTransition() {
    SXEditNotes(this, getSelectedNotes(true), SXFormantChange,
                [](SXMelodyNote* note) { note->_setFormantTransition(0.05f); });
}

void SXMelody::resetNotesAmp() {
    SXEditNotes(this, getSelectedNotes(true), SXAmplitudeChange, [](SXMelodyNote* note) { note->_setAmplitude(1); });
}

void SXMelody::resetNotesAmpTransition() {
    SXEditNotes(this, getSelectedNotes(true), SXAmplitudeChange,
                [](SXMelodyNote* note) { note->_setAmpTransition(0.05f); });
}

void SXMelody::resetNotesMute() {
    SXEditNotes(this, getSelectedNotes(true), SXMuteChange, [](SXMelodyNote* note) { note->_setIsMuted(false); });
}
