/*
 * Finds the tuning offset and the key of a sound from its notes, and assigns the notes to the
 * scale that results. detectToneScale runs the whole chain: it assigns the notes to the default
 * scale, measures their common offset, looks for the key and assigns them again to the scale
 * found. The first assignment has to come before the key search, which counts the assigned note
 * numbers and not the raw pitches. Notes without a pitch have no say in the offset or the key.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

// How a sound is tuned, and in which key it is.

namespace {

constexpr int32_t pitchClassCount = 12;
constexpr int32_t fifth = 7; // semitones
using PitchClassWeights = std::array<float, pitchClassCount>;

// Unlike % alone, never negative for a positive divisor: -1 and 12 give 11.
int32_t getRemainder(int32_t value, int32_t divisor) { return ((value % divisor) + divisor) % divisor; }

/// Long, clear notes say more.
float getWeight(SXMelodyNote* note) {
    // The root keeps long notes from drowning the rest: four times the duration counts only twice.
    // A negative duration counts as 0.
    return note->getPitchQuality() * static_cast<float>(std::sqrt(std::max(note->getDurationInSourceWave(), 0.0)));
}

PitchClassWeights collectPitchClasses(ZKList* notes, ZTToneScale* toneScale) {
    PitchClassWeights weights{};
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        if (note->isNonTonal())
            continue;
        const int32_t pitchClass = getRemainder(note->getAssignedNoteNumber(0, toneScale), pitchClassCount);
        weights[static_cast<size_t>(pitchClass)] += note->getScaleFitQuality(toneScale) * getWeight(note);
    }
    return weights;
}

/// Of the pitch classes so many semitones above the tonic. They are added up in one order, so that keys with the same
/// notes have the same sum.
float getSum(const PitchClassWeights& weights, int32_t tonic, std::initializer_list<int32_t> steps) {
    float sum = 0;
    // The step is the distance up from the tonic: with tonic 7, pitch class 2 gives -5, which
    // wraps to 7, the fifth.
    for (int32_t pitchClass = 0; pitchClass < pitchClassCount; ++pitchClass)
        if (std::ranges::count(steps, getRemainder(pitchClass - tonic, pitchClassCount)) > 0)
            sum += weights[static_cast<size_t>(pitchClass)];
    return sum;
}

/// The major key that most notes belong to. Its tonic must occur.
int32_t findMajorKey(const PitchClassWeights& weights) {
    int32_t best = 0;
    float bestScore = 0;
    for (int32_t i = 0; i < pitchClassCount; ++i) {
        // Steps of a fifth visit all twelve tonics, beginning with 0, 7, 2, 9.
        const int32_t tonic = i * fifth % pitchClassCount; // keys with few accidentals come first
        const float score = getSum(weights, tonic, {0, 2, 4, 5, 7, 9, 11});
        // A tie keeps the earlier key. Equal weights on 0, 4 and 7 fit the keys of 0 and 7 alike,
        // and 0 stays. Without any weight the result is 0 as well.
        if (score > bestScore && weights[static_cast<size_t>(tonic)] > 0) {
            bestScore = score;
            best = tonic;
        }
    }
    return best;
}

} // namespace

void SXSourceWave::assignNotes(ZKList* notes, ZTToneScale* toneScale, ZTToneScale* previousToneScale, float threshold) {
    for (int32_t i = notes->getCount(); i-- > 0;)
        notes->getObjectAtIndex<SXMelodyNote>(i)->assignToToneScale(toneScale, previousToneScale, false, threshold);
}

float SXSourceWave::estimateTuningOffset(ZKList* notes, ZTToneScale* toneScale) {
    constexpr int32_t centCount = 100;
    const ZTToneScale* steps = toneScale ? toneScale : ZTToneScale::getDefaultToneScale();
    std::array<float, centCount> histogram{};
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        // A pitch that is not finite has no place in the histogram and could not be turned into an
        // index.
        if (note->isNonTonal() || !std::isfinite(note->getOrigPitchCenter()))
            continue;
        const float pitch = note->getOrigPitchCenter();
        const float distance = pitch - steps->getCentsForNote(steps->getNearestUsedKeyNote(pitch));
        // The histogram is a circle of 100 cents, so 30 cents below a step falls into 70.
        const int32_t cents = getRemainder(ZKTruncate(std::floor(distance)), centCount);
        // Each note adds a smooth hump around its own distance, so that notes nearly in agreement
        // support each other. At i = 50 the index is back at cents with the full weight; 25 cents
        // away half of it is left, and 50 away nothing.
        for (int32_t i = 0; i < centCount; ++i) {
            const double nearness = std::sin(std::numbers::pi * i / centCount);
            histogram[static_cast<size_t>((cents + centCount / 2 + i) % centCount)] +=
                getWeight(note) * static_cast<float>(nearness * nearness);
        }
    }
    const auto highest = std::max_element(histogram.begin(), histogram.end());
    const auto offset = static_cast<int32_t>(highest - histogram.begin());
    // Turns the upper half back into negative offsets, 70 into -30. The result lies between -49
    // and 50, and is 0 if no note counted.
    return static_cast<float>(offset > centCount / 2 ? offset - centCount : offset);
}

ZTToneScale* SXSourceWave::detectKey(ZKList* notes, ZTToneScale* toneScale) {
    const PitchClassWeights weights =
        collectPitchClasses(notes, toneScale ? toneScale : ZTToneScale::getDefaultToneScale());
    const int32_t key = findMajorKey(weights);

    ZKRef<ZTToneScale> result = ZKNew<ZTToneScale>();
    result->setNotesPerOctave(pitchClassCount);
    if (toneScale) {
        result->takeValuesFromToneScale(toneScale);
        result->setMajorUsedNotes();
    }
    // The scale taken over may have another number of notes than 12, so the key is brought into
    // its range.
    result->setKeyFromScale(key % result->getNotesPerOctave());

    // The relative minor has the same notes, but leans on others.
    const float majorSum = getSum(weights, key, {5, 0, 7});
    // The steps 2, 9 and 4 are the fourth, tonic and fifth of the relative minor, as 5, 0 and 7
    // are those of the major. If both sums are equal, the key stays major.
    const float minorSum = getSum(weights, key, {4, 2, 9});
    // The change to minor needs twelve notes and a major third and sixth in use, with the minor
    // third unused.
    const bool isMajorPattern = result->getNotesPerOctave() == pitchClassCount && result->isScaleNoteUsedAtIndex(4) &&
                                !result->isScaleNoteUsedAtIndex(3) && result->isScaleNoteUsedAtIndex(9);
    if (majorSum < minorSum && isMajorPattern) {
        // The relative minor begins 9 semitones higher: from 0 to 9, from 7 to 4.
        result->setKeyFromScale((result->getKeyBaseNote() + 9) % pitchClassCount);
        result->toggleMajorMinor();
    }
    return result.autorelease();
}

// Changes the notes as well as returning a scale: afterwards they are assigned to what was found.
ZTToneScale* SXSourceWave::detectToneScale(ZKList* notes, ZTToneScale* toneScale, bool keepsTuning, float value) {
    ZTToneScale* defaultScale = ZTToneScale::getDefaultToneScale();
    ZKRef<ZTToneScale> result = ZKNew<ZTToneScale>();
    result->setNotesPerOctave(pitchClassCount);
    assignNotes(notes, defaultScale, toneScale, 0);
    result->_setTuningOffset(estimateTuningOffset(notes));
    ZTToneScale* key = detectKey(notes, result);
    // The notes were last assigned to the default scale, so that is now the previous one.
    assignNotes(notes, key, defaultScale, value);
    result->takeValuesFromToneScale(key);
    if (keepsTuning)
        return result.autorelease();

    // The offset is cleared only in result. The loop still looks up the nearest note in key, a
    // separate scale made from result while it had the measured offset.
    result->_setTuningOffset(0);
    for (int32_t i = notes->getCount(); i-- > 0;) {
        auto* note = notes->getObjectAtIndex<SXMelodyNote>(i);
        const float pitch = note->getOrigPitchCenter() + note->getAssignCorrection();
        note->setAssignedNoteNumber(result, key->getNearestKeyNote(pitch), false);
    }
    return result.autorelease();
}
