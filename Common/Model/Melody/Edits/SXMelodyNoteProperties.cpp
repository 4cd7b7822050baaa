/*
 * Applies one change to a list of notes, mostly the selected ones: displayed pitch, loudness,
 * formants and the course of the pitch. The typical method hands the notes, a kind of change and a
 * small function to SXEditNotes. The others walk the list themselves, because they need another
 * set of notes, another notification or none. Relative edits start from each note's present value,
 * so small steps add up while the mouse moves, whereas the set methods give all notes the same
 * value.
 */
#include "Common/Model/Melody/Edits/SXNoteEdits.h"

#include <algorithm>

// What the tools of the note editor change while the mouse moves.

// -- The detected pitch, which only the editor shows. Silences in front of the selected notes count, too.

namespace {

template <class GetCorrection>
void correctDetectedPitch(ZKList* notes, GetCorrection getCorrection) {
    for (SXMelodyNote* note : SXGetNotesBackwards(notes)) {
        note->_setPitchDetectCorrection(getCorrection(note));
        // Only the drawn shape is marked as out of date. Unlike setNotesDisplayPitch, this does
        // not go through notesDidChange.
        note->invalidateRepresentations(ZTItemRepresentation::Geometry);
    }
}

} // namespace

void SXMelody::addToPitchDetectCorrection(float cents) {
    correctDetectedPitch(_getSelectedMelodyNotes(),
                         [=](SXMelodyNote* note) { return note->getPitchDetectCorrection() + cents; });
}

// Overwrites what each note had, while addToPitchDetectCorrection keeps the differences between
// the notes.
void SXMelody::setPitchDetectCorrection(float cents) {
    correctDetectedPitch(_getSelectedMelodyNotes(), [=](SXMelodyNote*) { return cents; });
}

void SXMelody::setNotesDisplayPitch(ZKList* notes, float cents) {
    const ZKRef<ZKList> changedNotes = ZKList::createWithList(notes);
    for (SXMelodyNote* note : SXGetNotesBackwards(changedNotes))
        note->_setOrigDisplayPitchCenter(cents);
    notesDidChange(changedNotes, SXPitchChange, SXUpdateDisplay);
}

// Covers the whole melody, not the selection, and sends no notification. chooseStepsInOwnTuning
// passes over notes with this mark, so once it is gone they may get another step there, provided
// their pitch is still the detected one.
void SXMelody::resetManualNoteAssignments() {
    for (SXMelodyNote* note : SXGetNotesBackwards(_melodyNotes))
        note->_setNoteAssignedManually(false);
}

// -- Loudness

void SXMelody::toggleSelectedNotesMute() {
    // Each note is flipped by itself, so a mixed selection stays mixed.
    SXEditNotes(this, getSelectedNotes(true), SXMuteChange,
                [](SXMelodyNote* note) { note->_setIsMuted(!note->isMuted()); });
}

void SXMelody::muteSelectedNotes() {
    SXEditNotes(this, getSelectedNotes(true), SXMuteChange, [](SXMelodyNote* note) { note->_setIsMuted(true); });
}

void SXMelody::scaleSelectedNotesAmplitude(float factor) {
    // A negative factor ends at 0 instead of a negative amplitude. There is no upper limit here:
    // 0.5 with a factor of 3 gives 1.5. A note at 0 stays there whatever the factor.
    SXEditNotes(this, getSelectedNotes(true), SXAmplitudeChange,
                [=](SXMelodyNote* note) { note->_setAmplitude(std::max(0.0f, note->getAmplitude() * factor)); });
}

void SXMelody::shiftSelectedNotesAmpTransition(float seconds) {
    SXEditNotes(this, getSelectedNotes(true), SXAmplitudeChange,
                [=](SXMelodyNote* note) { note->changeAmpTransition(seconds); });
}

// -- Formants

void SXMelody::shiftNotesFormant(ZKList* notes, float cents) {
    SXEditNotes(this, notes, SXFormantChange, [=](SXMelodyNote* note) { note->shiftFormantByCents(cents); });
}

void SXMelody::shiftSelectedNotesFormant(float cents) { shiftNotesFormant(getSelectedNotes(true), cents); }

void SXMelody::shiftSelectedNotesFormantTransition(float seconds) {
    SXEditNotes(this, getSelectedNotes(true), SXFormantChange,
                [=](SXMelodyNote* note) { note->changeFormantTransition(seconds); });
}

// -- The course of the pitch

void SXMelody::scaleSelectedNotesPitchTransition(float power) {
    SXEditNotes(this, getSelectedNotes(true), SXPitchTransitionChange,
                [=](SXMelodyNote* note) { note->scalePitchTransition(power); });
}

void SXMelody::setSelectedNotesModulation(float rate) {
    SXEditNotes(this, getSelectedNotes(true), SXPitchCurveChange,
                [=](SXMelodyNote* note) { note->_setNoteCurveAlignRate(rate); });
}

void SXMelody::shiftSelectedNotesModulation(float delta) {
    SXEditNotes(this, getSelectedNotes(true), SXPitchCurveChange,
                [=](SXMelodyNote* note) { note->_setNoteCurveAlignRate(note->getNoteCurveAlignRate() + delta); });
}

void SXMelody::setSelectedNotesDrift(float rate) {
    SXEditNotes(this, getSelectedNotes(true), SXPitchCurveChange,
                [=](SXMelodyNote* note) { note->_setNoteCurveWideAlignRate(rate); });
}

/// The rate says how much of the drift is taken away.
void SXMelody::shiftSelectedNotesDrift(float delta) {
    // The delta is subtracted, unlike in shiftSelectedNotesModulation: a rate of 0.5 and a delta
    // of 0.2 give 0.3, which leaves more of the drift.
    SXEditNotes(this, getSelectedNotes(true), SXPitchCurveChange, [=](SXMelodyNote* note) {
        note->_setNoteCurveWideAlignRate(note->getNoteCurveWideAlignRate() - delta);
    });
}

void SXMelody::setSelectedNotesWantPitchTransition(bool wantsPitchTransition) {
    const ZKRef<ZKList> notes = ZKList::createWithList(getSelectedNotes(true));
    // Without a last note there would be nothing to ask for its neighbour below.
    if (notes->getCount() == 0)
        return;
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        note->_setWantsPitchTransition(wantsPitchTransition);
    // They glide into the next one.
    if (SXMelodyNote* next = notes->getLastObject<SXMelodyNote>()->getNextNoteInSegment())
        notes->addObject(next);
    // The neighbour is only reported as changed. It joined the list after the loop, so its own
    // setting is untouched.
    notesDidChange(notes, SXNoteListChange);
}
