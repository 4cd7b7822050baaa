/*
 * Answers what inspectors and commands ask about the melody: whether values differ from their
 * neutral ones, what the selected notes have in common, and whether the melody still matches its
 * detected sound. The selection tests share one helper that stops at the first note meeting a
 * condition, and differ in the neutral value and the tolerance. Two methods in between write: they
 * copy detection parameters and hand a filter to the wave segments.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Signal/SXStatistics.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// What inspectors show of the melody and its selected notes, and which commands have something to do.

namespace {

/// One limit for ratios above and below 1.
bool isOtherThanOne(float ratio) { return (ratio > 1 ? 1 / ratio : ratio) < 0.9999; }

/// A note that could glide into the next one.
bool leadsToTonalNote(SXMelodyNote* note) {
    // A silence leads nowhere, and neither does the last note of a wave segment, because the next
    // note is looked for within the segment.
    SXMelodyNote* next = note->isNonTonal() ? nullptr : note->getNextNoteInSegment();
    return next && !next->isNonTonal();
}

template <class Condition>
bool isAnySelected(SXMelody* melody, Condition condition) {
    // Silences behind the selection are tested too. With nothing selected the answer is false for
    // any condition, so a test and its opposite can both fail.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getSelectedNotes(true)))
        if (condition(note))
            return true;
    return false;
}

} // namespace

// This looks at the melody's own ratio, not at the effective one. Ratios above 1 are inverted
// first, so 2 and 0.5 are equally far from neutral.
bool SXMelody::hasPitchRatio() const { return isOtherThanOne(getPitchRatio()); }

bool SXMelody::hasFormantRatio() const { return isOtherThanOne(getFormantRatio()); }

float SXMelody::getEffectivePitchRatio() {
    // The ratios multiply: an own ratio of 1.5 under a global one of 2 gives 3. Without a track,
    // or if the melody does not take global offsets, its own ratio stands alone.
    return takesGlobalOffsets() && _track ? getPitchRatio() * _track->getGlobalPitchRatio() : getPitchRatio();
}

bool SXMelody::isUnchangedFromDetection() {
    SXWaveSegment* waveSegment = getWaveSegmentOfFirstNote();
    SXSourceWave* sourceWave = waveSegment ? waveSegment->getSourceWave() : nullptr;
    // With several wave segments the melody has been put together from pieces, so it cannot equal
    // one detection.
    if (!sourceWave || _allWaveSegments.getCount() > 1)
        return false;
    // The number of notes and the play rate are compared, not the pitches or times of single
    // notes. A rate of 1.0005 still counts as unchanged.
    return waveSegment->getNotes()->getCount() == sourceWave->getNotes()->getCount() &&
           std::abs(waveSegment->getPlayRate() - 1) <= 0.001;
}

void SXMelody::copyDetectSoundfileParametersFromSourceWave() {
    SXWaveSegment* waveSegment = getWaveSegmentOfFirstNote();
    if (!waveSegment || !waveSegment->getSourceWave())
        return;
    // The values go into a new object, so the melody does not share the one that belongs to the
    // source wave. An existing one is replaced, and stays if there is no source wave.
    ZKRef<SXDetectSoundfileParameters> parameters = ZKNew<SXDetectSoundfileParameters>();
    parameters->takeValuesFromParameters(waveSegment->getSourceWave()->getDetectSoundfileParameters());
    _detectSoundfileParameters = parameters;
}

void SXMelody::setTransformationFilterOfWaveSegments(SXTransformationFilter* filter) {
    for (SXWaveSegment* waveSegment : _allWaveSegments)
        waveSegment->setTransformationFilter(filter);
}

// -- Values

float SXMelody::getMedianQuantizeRatio(ZKList* notes) {
    // Null and an empty list both mean the whole melody. Silences are left out so that they do not
    // pull the median; the tonal ratios 0.2, 0.9 and 1 give 0.9.
    std::vector<float> ratios;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes && notes->getCount() > 0 ? notes : _melodyNotes.get()))
        if (!note->isNonTonal())
            ratios.push_back(static_cast<float>(note->getQuantizeRatio()));
    return calcMedian(ratios);
}

int32_t SXMelody::getWantsPitchTransitionState() {
    ZKList* notes = getSelectedNotes(true);
    if (notes->getCount() == 0)
        return NoFlagState;
    // The first note sets the state that the others are compared with. A different note makes it
    // mixed only if it could glide into a tonal one: if the first wants a transition and the last
    // note of the segment does not, the state remains on.
    const bool reference = notes->getFirstObject<SXMelodyNote>()->wantsPitchTransition();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (note->wantsPitchTransition() != reference && leadsToTonalNote(note))
            return FlagMixed;
    return reference ? FlagOn : FlagOff;
}

bool SXMelody::hasNotesWantingPitchTransition() {
    // A wish without a tonal note to glide into has no effect and does not count.
    for (SXMelodyNote* note : _melodyNotes)
        if (note->wantsPitchTransition() && leadsToTonalNote(note))
            return true;
    return false;
}

// -- Whether there is something to reset

bool SXMelody::selectionHasPitchChanges() {
    // Offset and correction are added before the test, so 30 and -30 cancel out and count as no
    // change.
    return isAnySelected(
        this, [](SXMelodyNote* note) { return std::abs(note->getPitchOffset() + note->getPitchCorrection()) > 0.1; });
}

bool SXMelody::selectionHasModulationChanges() {
    return isAnySelected(this, [](SXMelodyNote* note) { return isOtherThanOne(note->getNoteCurveAlignRate()); });
}

bool SXMelody::selectionHasDriftChanges() {
    // Neutral is 0 here, unlike the modulation rate above, which is neutral at 1; hence a plain
    // difference and no ratio.
    return isAnySelected(this, [](SXMelodyNote* note) { return std::abs(note->getNoteCurveWideAlignRate()) > 0.0001; });
}

bool SXMelody::selectionHasPitchTransitionChanges() {
    return isAnySelected(this, [](SXMelodyNote* note) { return std::abs(note->getPitchTransition() - 1.0) > 0.0001; });
}

bool SXMelody::selectionHasFormantChanges() {
    return isAnySelected(this, [](SXMelodyNote* note) { return std::abs(note->getFormant() - 1.0) > 0.0001; });
}

bool SXMelody::selectionHasFormantTransitionChanges() {
    // The neutral transition is 0.05, not 1, and the tolerance is ten times finer than for the
    // values around 1.
    return isAnySelected(this,
                         [](SXMelodyNote* note) { return std::abs(note->getFormantTransition() - 0.05) > 0.00001; });
}

bool SXMelody::selectionHasAmplitudeChanges() {
    return isAnySelected(this, [](SXMelodyNote* note) { return std::abs(note->getAmplitude() - 1.0) > 0.0001; });
}

bool SXMelody::selectionHasAmpTransitionChanges() {
    return isAnySelected(this, [](SXMelodyNote* note) { return std::abs(note->getAmpTransition() - 0.05) > 0.00001; });
}

bool SXMelody::selectionHasMutedNotes() {
    return isAnySelected(this, [](SXMelodyNote* note) { return note->isMuted(); });
}

bool SXMelody::selectionHasUnmutedNotes() {
    // Not the opposite of the test above: a mixed selection answers true to both, so both commands
    // have something to do.
    return isAnySelected(this, [](SXMelodyNote* note) { return !note->isMuted(); });
}

bool SXMelody::selectionHasSpeedAngleChanges() {
    // An angle of 45 degrees, whose slope is 1. As a constexpr the lambda below can read it
    // without capturing it.
    constexpr double neutralAngle = std::numbers::pi / 4;
    return isAnySelected(this, [](SXMelodyNote* note) {
        // Dividing makes the tolerance relative to the neutral angle: the limit is a
        // ten-thousandth of 45 degrees.
        return std::abs(note->getTimeHandle()->getManualEditedSpeedAngle() / neutralAngle - 1) > 0.0001;
    });
}
