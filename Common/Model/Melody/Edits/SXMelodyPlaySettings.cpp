/*
 * Reads and changes one play parameter at a time on the wave segments behind some notes. Readers
 * collect the parameter from the segments and answer the median, and edits give each segment a new
 * value, either shifted from its present one or set outright, within fixed limits. The parameter
 * is chosen at compile time by a member pointer, so all of them share the same loops.
 */
#include "Common/Model/Melody/Edits/SXNoteEdits.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Signal/SXStatistics.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

// Single play parameters of the wave segments that play some notes.

namespace {

using Params = SXPlayAlgorithmParams;

// An empty list means the same as null: the whole melody.
ZKList* orAllNotes(SXMelody* melody, ZKList* notes) {
    return notes && notes->getCount() > 0 ? notes : melody->getMelodyNotes();
}

template <auto Parameter>
float getMedian(SXMelody* melody, ZKList* notes, float valueWithoutNotes) {
    std::vector<float> values;
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(melody->getWaveSegmentsOfNotes(orAllNotes(melody, notes))))
        values.push_back(static_cast<float>(waveSegment->getPlayAlgorithm()->*Parameter));
    // The fallback is answered only when no segment was found at all.
    return values.empty() ? valueWithoutNotes : calcMedian(values);
}

/// Gives each wave segment what the function answers for its present value, and leaves its other parameters.
template <auto Parameter, class GetValue>
void changeParameter(SXMelody* melody, ZKList* notes, GetValue getValue) {
    constexpr int32_t setByUser = 2;
    for (SXWaveSegment* waveSegment :
         ZKEach<SXWaveSegment>(melody->getWaveSegmentsOfNotes(orAllNotes(melody, notes)))) {
        ZKRef<Params> params = ZKNew<Params>();
        // The value is worked out for each segment by itself, so differences between segments
        // survive a shift until a limit is met: with limits of 0 and 1, a delta of 0.3 turns 0.2
        // and 0.9 into 0.5 and 1.
        params->*Parameter = getValue(waveSegment->getPlayAlgorithm()->*Parameter);
        params->_setByUser = setByUser;
        waveSegment->applyPlayAlgorithm(params);
    }
}

template <auto Parameter>
void shiftParameter(SXMelody* melody, ZKList* notes, float delta, float lowest, float highest) {
    changeParameter<Parameter>(melody, notes, [=](float value) { return std::clamp(value + delta, lowest, highest); });
}

} // namespace

// -- What inspectors show

float SXMelody::getMedianFormantCorrection(ZKList* notes) {
    return getMedian<&Params::_formantCorrection>(this, notes, 1);
}

int32_t SXMelody::getMedianPeriodMultiple(ZKList* notes) {
    // A median between two whole numbers is cut down, so 1.5 shows as 1.
    return ZKTruncate(getMedian<&Params::_periodMultiple>(this, notes, 1));
}

float SXMelody::getMedianTransientsIntensity(ZKList* notes) {
    return getMedian<&Params::_attackValue>(this, notes, 0.5f);
}

float SXMelody::getMedianFormantTuning(ZKList* notes) {
    return getMedian<&Params::_formantResolution>(this, notes, 0.5f);
}

// -- Edits

void SXMelody::takeFormantCorrection(ZKList* notes, float delta) {
    shiftParameter<&Params::_formantCorrection>(this, notes, delta, 0, 1);
}

void SXMelody::takePeriodMultiple(ZKList* notes, int32_t delta) {
    // Added in 64 bits and saturated, so that a large delta can't overflow. The result is at least
    // 1: a value of 2 with a delta of -5 gives 1.
    changeParameter<&Params::_periodMultiple>(
        this, notes, [=](int32_t value) { return std::max(ZKSaturate<int32_t>(int64_t(value) + delta), 1); });
}

void SXMelody::takeStretchPositionRatio(ZKList* notes, float delta) {
    shiftParameter<&Params::_stretchPositionRatio>(this, notes, delta, 0.1f, 0.9f);
}

void SXMelody::takeStretchScalePow(ZKList* notes, float delta) {
    shiftParameter<&Params::_stretchScalePow>(this, notes, delta, -1, 1);
}

void SXMelody::takeOverallDecayFactor(ZKList* notes, float delta) {
    // The range ends at 0, so a positive delta can only bring a negative factor back towards it.
    shiftParameter<&Params::_overallDecayFactor>(this, notes, delta, -1, 0);
}

void SXMelody::takeReleaseRampTime(ZKList* notes, float delta) {
    shiftParameter<&Params::_releaseRampTime>(this, notes, delta, 0, 0.5f);
}

void SXMelody::takeTransientsIntensity(ZKList* notes, float value) {
    // The value replaces the present one, unlike the deltas above. Since it belongs to whole
    // segments, the timing is then renewed for all of their notes, including those that weren't in
    // the list.
    changeParameter<&Params::_attackValue>(this, notes, [=](float) { return std::clamp(value, 0.0f, 1.0f); });
    // Intense transients keep the speed of the recording.
    SXEditNotes(this, getAllNotesOfWaveSegments(orAllNotes(this, notes)), SXTimingChange,
                [](SXMelodyNote* note) { note->updateTempoCompensation(); });
}

void SXMelody::takeFormantTuning(ZKList* notes, float value) {
    changeParameter<&Params::_formantResolution>(this, notes, [=](float) { return std::clamp(value, 0.0f, 1.0f); });
}
