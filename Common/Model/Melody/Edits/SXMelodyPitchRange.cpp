#include "Common/Model/Melody/Edits/SXInvertPitchRange.h"

#include "Common/Model/Melody/Edits/SXNoteEdits.h"
#include "Common/Model/Melody/Edits/SXRandom.h"

#include <algorithm>
#include <utility>

// Moving notes apart from each other in pitch, together, or here and there.

namespace {

/// Moves each note by what the function answers for its distance from the middle between the highest and the lowest of
/// them, and for the distance of these.
template <class GetShift>
void movePitchesAroundMiddle(SXMelody* melody, ZKList* notes, int32_t pitchMode, GetShift getShift) {
    // Silences are shown where the note beside them is, and so all are asked before any moves.
    std::vector<float> pitches;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        pitches.push_back(note->getDisplayPitch());
    if (pitches.empty())
        return;
    const auto [lowest, highest] = std::ranges::minmax(pitches);
    const float middle = (highest + lowest) / 2;
    const float halfRange = highest - middle;
    SXEditNotes(melody, notes, SXPitchChange, [&](SXMelodyNote* note) {
        note->changePitchBy(getShift(pitches.back() - middle, halfRange), pitchMode, false, melody->getToneScale());
        pitches.pop_back();
    });
}

} // namespace

void SXMelody::expandNotesPitchRange(ZKList* notes, float cents, int32_t pitchMode) {
    movePitchesAroundMiddle(this, notes, pitchMode, [=](float distance, float halfRange) {
        return distance / std::max(halfRange, 1.0f) * cents;
    });
}

void SXInvertPitchRange(SXMelody& melody, ZKList* notes) {
    movePitchesAroundMiddle(&melody, notes, SXPitchModeFree, [](float distance, float) { return -2 * distance; });
}

void SXMelody::zeroNotesPitchRange(ZKList* notes, int32_t pitchMode) {
    movePitchesAroundMiddle(this, notes, pitchMode, [](float distance, float) { return -distance; });
}

void SXMelody::randomizeNotesPitch(ZKList* notes, float cents, int32_t pitchMode) {
    SXEditNotes(this, notes, SXPitchChange, [=, toneScale = getToneScale()](SXMelodyNote* note) {
        note->changePitchBy(static_cast<float>(SXGetRandomShift(cents)), pitchMode, false, toneScale);
    });
}

void SXMelody::redistributeNotes(ZTToneScale* toneScale, ZKList* notes, float cents, int32_t sign) {
    static int32_t nextSign = 1;
    if (sign == 0)
        sign = std::exchange(nextSign, -nextSign);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        note->changePitchBy(static_cast<float>(sign) * cents, SXPitchModeRelativeScale, false,
                            toneScale ? toneScale : getToneScale());
        sign = -sign;
    }
    notesDidChange(ZKList::createWithList(notes), SXPitchChange);
}
