/*
 * Moves the pitches of chosen notes, with their formants in tow if asked, and carries ratios that
 * hold for a whole melody over to its notes. Moves by cents share one loop that reports a change
 * only if there was one, while moves by steps run through SXEditNotes. Ratios are turned into
 * cents before they reach a note. After a ratio has changed, the tempo compensation of the
 * melody's notes is renewed.
 */
#include "Common/Model/Melody/Edits/SXNoteEdits.h"
#include "Common/Model/Melody/SXMelodyTrack.h"

#include <cmath>

// Moving pitches by cents or by steps, and the ratio that moves the whole melody.

namespace {

float getCentsForRatio(float ratio) {
    // A ratio of 2 gives 1200 cents and 0.5 gives -1200. Zero, negative and non-finite ratios give
    // 0, so they move nothing.
    return ratio > 0 && std::isfinite(ratio) ? static_cast<float>(1200 * std::log2(ratio)) : 0;
}

} // namespace

// -- Notes

bool SXMelody::moveNotesPitch(ZKList* notes, float cents, int32_t pitchMode, bool checksScale, ZTToneScale* toneScale,
                              float formantFactor) {
    constexpr float roundingError = 0.01f; // slow drags move pitches by little more
    const bool movesFormants = formantFactor > SXSmallestFormantFactor;
    bool hasChanged = false;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        const float oldPitch = note->getPitch();
        note->changePitchBy(cents, pitchMode, checksScale, toneScale);
        // The pitch is compared with what the note had before, as the mode and the scale have a
        // say in how far it goes. Formants that move count as a change even if the pitch stayed.
        hasChanged |= movesFormants || std::abs(note->getPitch() - oldPitch) > roundingError;
        if (movesFormants)
            note->shiftFormantByCents(formantFactor * cents);
    }
    if (hasChanged)
        notesDidChange(ZKList::createWithList(notes), SXPitchChange);
    return hasChanged;
}

bool SXMelody::moveSelectedNotesPitch(float cents, int32_t pitchMode, bool checksScale, ZTToneScale* toneScale,
                                      float formantFactor) {
    return moveNotesPitch(getSelectedNotes(true), cents, pitchMode, checksScale, toneScale, formantFactor);
}

void SXMelody::transposeSelectedNotes(int32_t steps, int32_t pitchMode, bool checksScale, ZTToneScale* toneScale,
                                      float formantFactor) {
    SXEditNotes(this, getSelectedNotes(true), SXPitchChange, [=](SXMelodyNote* note) {
        note->transposeBySteps(steps, pitchMode, checksScale, toneScale);
        // Formants take 100 cents for each step, whatever the pitch mode: 2 steps with a factor of
        // 0.5 shift them by 100 cents.
        if (formantFactor > SXSmallestFormantFactor)
            note->shiftFormantByCents(100.0f * static_cast<float>(steps) * formantFactor);
    });
}

// -- The whole melody

namespace {

/// Another pitch ratio plays the melody's transients at another speed.
void updateNotesForPitchRatio(SXMelody* melody) {
    SXEditNotes(melody, melody->getMelodyNotes(), SXTimingChange,
                [](SXMelodyNote* note) { note->updateTempoCompensation(); });
}

} // namespace

void SXMelody::setPitchRatioAndUpdateNotes(float ratio) {
    // The ratio is stored first because the compensation of the notes depends on it.
    _setPitchRatio(ratio);
    updateNotesForPitchRatio(this);
}

void SXMelody::applyGlobalPitchRatio() {
    if (takesGlobalOffsets())
        updateNotesForPitchRatio(this);
}

void SXMelody::takeGlobalPitchOffNotes(ZKList* notes) {
    const float pitchRatio = takesGlobalOffsets() && _track ? _track->getGlobalPitchRatio() : 1;
    // Takes off what the track adds: a global ratio of 2 lowers the notes by 1200 cents, and a
    // ratio of 1 leaves them alone.
    if (pitchRatio != 1)
        moveNotesPitch(notes, -getCentsForRatio(pitchRatio), SXPitchModeFree, false, nullptr, 0);
}

void SXMelody::writeRatiosIntoNotes(float pitchFactor, float formantFactor, double start, double end) {
    constexpr double shortestRange = 0.1;
    constexpr double greatestPartOutside = 0.5;
    float pitchRatio = takesGlobalOffsets() ? pitchFactor : 1;
    float formantRatio = takesGlobalOffsets() ? formantFactor : 1;
    // A range below 0.1, or one that ends before it starts, stands for the whole melody.
    const bool hasRange = end - start >= shortestRange;
    if (!hasRange) { // else the melody's own ratios go on, as they hold for the notes outside, too
        // The melody's own ratios are multiplied in before they are reset to 1; the other way
        // round they would be lost.
        pitchRatio *= getPitchRatio();
        formantRatio *= getFormantRatio();
        _setPitchRatio(1);
        _setFormantRatio(1);
    }
    const ZKRef<ZKList> notes =
        hasRange ? getNotesMostlyInTimeRange(start, end, greatestPartOutside) : _melodyNotes.get();
    for (SXMelodyNote* note : SXGetNotesBackwards(notes)) {
        note->changePitchBy(getCentsForRatio(pitchRatio), SXPitchModeFree, false, nullptr);
        note->shiftFormantByCents(getCentsForRatio(formantRatio));
    }
    // The phrase's pitch has changed for those outside the range, too.
    for (SXMelodyNote* note : SXGetNotesBackwards(_melodyNotes))
        note->updateTempoCompensation();
}
