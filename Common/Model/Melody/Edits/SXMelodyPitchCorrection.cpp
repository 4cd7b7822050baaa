#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/ZTToneScale.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Moving the notes' pitches towards those of the tone scale.

namespace {

/// Whether most notes lie at that distance from their steps, as on an instrument that was tuned in another way. Those
/// of an unsteady singer lie anywhere.
bool agreeOnTuning(ZKList* notes, ZTToneScale* toneScale, float tuningOffset) {
    constexpr double smallestAgreement = 0.5; // 1 when all notes lie at the same distance from their steps
    constexpr float furthestDistance = 50;    // in cents; from there on a note lies between the steps
    double agreement = 0;
    int32_t count = 0;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        if (note->isNonTonal())
            continue;
        const float pitch = note->getOrigPitchCenter() - tuningOffset;
        const float distance = std::abs(pitch - toneScale->getCentsForNote(toneScale->getNearestKeyNote(pitch)));
        agreement += std::cos(std::numbers::pi * std::min(distance, furthestDistance) / furthestDistance);
        ++count;
    }
    return agreement > smallestAgreement * count;
}

} // namespace

/// A recording that is out of tune as a whole has notes that seem to be nearer to the wrong step. Where nobody has
/// changed step or pitch, the step is the nearest one in the tuning of the recording.
void SXMelody::chooseStepsInOwnTuning(ZKList* notes, ZTToneScale* toneScale) {
    constexpr float smallestChange = 0.01f;
    if (toneScale->getTuningOffset() != 0)
        return;
    const float tuningOffset = SXSourceWave::estimateTuningOffset(_melodyNotes, toneScale);
    if (!agreeOnTuning(_melodyNotes, toneScale, tuningOffset))
        return;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        const bool isChanged =
            note->isNoteAssignedManually() || std::abs(note->getPitch() - note->getOrigPitchCenter()) > smallestChange;
        if (!note->isNonTonal() && !isChanged)
            note->setAssignedNoteNumber(toneScale,
                                        toneScale->getNearestKeyNote(note->getOrigPitchCenter() - tuningOffset), false);
    }
}

/// Percussive notes stand for no step that they could be drawn to.
void SXMelody::correctPitch(ZKList* notes, float amount, float pitchDrift) {
    if (!_notesHaveTonalMeaning)
        return;
    const ZKRef<ZKList> correctedNotes = getRemainingNotes(notes);
    ZTToneScale* toneScale = getToneScale();
    if (amount > 0)
        chooseStepsInOwnTuning(correctedNotes, toneScale);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(correctedNotes)) {
        const float scalePitch = note->getAssignedPitch(SXPitchModeFree, toneScale);
        note->setPitch(scalePitch + (note->getPitch() - scalePitch) * (1 - amount), true, toneScale);
        note->_setNoteCurveWideAlignRate(pitchDrift);
    }
    notesDidChange(ZKList::createWithList(correctedNotes), SXPitchChange);
    notesDidChange(correctedNotes, SXPitchCurveChange);
}
