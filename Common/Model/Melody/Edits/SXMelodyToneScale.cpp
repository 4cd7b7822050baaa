/*
 * Changes note pitches by differences in cents between scale steps, and lets formants follow by a
 * share of the same change. applyToneScaleToNotes first resets and transposes if asked to, then
 * notes down a step for each note, has the targets rewritten for a new key, and finally moves the
 * notes. Steps are found for the whole list before a pitch changes. The functions for single
 * target notes go through SXEditNotes, which tells the melody itself.
 */
#include "Common/Model/Melody/Edits/SXKeyChange.h"
#include "Common/Model/Melody/Edits/SXNoteEdits.h"
#include "Common/Model/Time/ZTToneScale.h"

// Moving notes onto those of a tone scale, and melodies from one key into another.

namespace {

void moveNote(SXMelodyNote* note, float cents, ZTToneScale* toneScale, float formantFactor) {
    note->changePitchBy(cents, SXPitchModeFree, false, toneScale);
    // A factor of 0.5 shifts the formants by 100 cents when the pitch moves by 200; at 0.001 or
    // less they are left alone.
    if (formantFactor > SXSmallestFormantFactor)
        note->shiftFormantByCents(formantFactor * cents);
}

// -- From key to key

/// On which notes of the tone scale they stand.
std::vector<SXScaleMove> findMoves(const ZKList* notes, ZTToneScale* toneScale) {
    std::vector<SXScaleMove> moves;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        // Source and target step begin equal, so a move whose target nobody rewrites leads back to
        // the same step.
        const int32_t number = note->getAssignedNoteNumber(SXPitchModeFree, toneScale);
        moves.push_back({note, number, number});
    }
    return moves;
}

/// The notes keep the distance that they had from their scale, or end exactly on the new one.
void moveNotes(const std::vector<SXScaleMove>& moves, ZTToneScale* previousScale, ZTToneScale* toneScale,
               bool keepsDistance, float formantFactor) {
    for (const SXScaleMove& move : moves) {
        // A note at 420 cents whose step lies at 400 is to go to a step at 500. Keeping its
        // distance it moves by 100 to 520; otherwise it moves by 80 and lands on 500.
        const float start = keepsDistance ? previousScale->getCentsForNote(move.from) : move.note->getPitch();
        moveNote(move.note, toneScale->getCentsForNote(move.to) - start, toneScale, formantFactor);
    }
}

void transposeNotes(const ZKList* notes, int32_t steps, ZTToneScale* toneScale, float formantFactor) {
    std::vector<SXScaleMove> moves = findMoves(notes, toneScale);
    for (SXScaleMove& move : moves)
        move.to += steps;
    moveNotes(moves, toneScale, toneScale, true, formantFactor);
}

ZTToneScale* getTransposedKey(ZTToneScale* toneScale, int32_t steps) {
    // Lives until the function returns, so it spans both the copying and the change of key.
    const ZTToneScale::Silence silence;
    ZTToneScale* transposed = toneScale->copy();
    transposed->setKeyFromScale(transposed->getKeyBaseNote() + steps);
    return transposed;
}

} // namespace

bool SXMelody::applyToneScaleToNotes(ZTToneScale* toneScale, ZKList* notes, int32_t pitchMode, bool resetsFirst,
                                     int32_t transpositionSteps, bool keepsChromaticNotes,
                                     ZTToneScale* previousToneScale, float formantFactor) {
    if (!toneScale || !notes || notes->getCount() == 0 || !_notesHaveTonalMeaning)
        return false;
    // Looked up before the reset and the transposition below, which change the pitches.
    ZTToneScale* previousKey = previousToneScale ? previousToneScale : SXGetRecordedKey(notes);
    if (resetsFirst)
        resetNotesPitch(notes, formantFactor);
    // Steps count only together with a reset. The previous key is transposed as well, so that it
    // still fits the notes when they are moved into the new key.
    if (resetsFirst && transpositionSteps != 0) {
        transposeNotes(notes, transpositionSteps, toneScale, formantFactor);
        previousKey = getTransposedKey(previousKey, transpositionSteps);
    }

    const bool keepsDistance = pitchMode == SXPitchModeRelativeScale;
    const bool changesKey = keepsDistance || pitchMode == SXPitchModeScale;
    // In other modes the notes keep the pitch that the reset and transposition gave them, yet the
    // melody is still notified.
    if (changesKey || pitchMode == SXPitchModeNotes) {
        // In a tuning that is far from theirs the notes would stand on other steps.
        ZTToneScale* scaleOfNotes = changesKey && previousKey->isTunedApartFrom(toneScale) ? previousKey : toneScale;
        std::vector<SXScaleMove> moves = findMoves(notes, scaleOfNotes);
        if (changesKey)
            SXMoveIntoKey(moves, previousKey, toneScale, keepsChromaticNotes);
        // The source steps were counted in scaleOfNotes, so their cents must come from the same
        // scale.
        moveNotes(moves, scaleOfNotes, toneScale, keepsDistance, formantFactor);
    }
    notesDidChange(ZKList::createWithList(notes), SXPitchChange);
    return true;
}

// -- Onto single notes

bool SXMelody::moveNotesToScaleNotes(ZTToneScale* toneScale, ZKList* notes, int32_t pitchMode, float formantFactor) {
    if (!toneScale || !notes || notes->getCount() == 0)
        return false;
    SXEditNotes(this, notes, SXPitchChange, [=](SXMelodyNote* note) {
        // The target is turned into a difference, because moveNote needs the amount for the
        // formants too.
        moveNote(note, note->getAssignedPitch(pitchMode, toneScale) - note->getPitch(), toneScale, formantFactor);
    });
    return true;
}

void SXMelody::setNotesToKeyNote(ZKList* notes, int32_t scaleNoteNumber) {
    ZTToneScale* toneScale = getToneScale();
    SXEditNotes(this, notes, SXPitchChange, [=](SXMelodyNote* note) {
        note->setPitch(toneScale->getCentsForNote(scaleNoteNumber), true, toneScale);
    });
}

void SXMelody::setAllNotesToAveragePosition() {
    // One common target is worked out from the average before any note changes.
    setNotesToKeyNote(_melodyNotes, getToneScale()->getNearestKeyNote(getAverageNotePitch()));
}
