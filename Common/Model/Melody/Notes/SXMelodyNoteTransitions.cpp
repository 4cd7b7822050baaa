/*
 * Changes how a note passes into the next one and how far its formants are moved. The step tests
 * compare it with the next note of its segment and ignore differences up to a small threshold.
 * Changed amplitude and formant transitions go through limitTransition before they are set.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"

#include <algorithm>
#include <cmath>

// -- Steps to the next note

bool SXMelodyNote::hasFormantStepToNextNote() {
    constexpr float smallestStep = 0.001f;
    SXMelodyNote* const next = getNextNoteInSegment();
    return next && std::abs(next->_formant - _formant) > smallestStep;
}

bool SXMelodyNote::hasAmplitudeStepToNextNote() {
    constexpr float smallestStep = 0.01f;
    SXMelodyNote* const next = getNextNoteInSegment();
    return next && std::abs(next->_amplitude - _amplitude) > smallestStep;
}

void SXMelodyNote::scalePitchTransition(float steps) {
    constexpr float factor = 1.1f;
    // Steps multiply: from 1, two steps give 1.21, and two steps back return to 1 unless a limit
    // was hit.
    _setPitchTransition(std::clamp(std::pow(factor, steps) * _pitchTransition, 0.01f, 100.0f));
}

/// It may reach to the middle of the longer of the two notes.
float SXMelodyNote::limitTransition(float seconds) {
    constexpr float shortest = 0.0002f;
    SXMelodyNote* const next = getNextNote();
    const double longerDuration = std::max(getDurationInSourceWave(), next ? next->getDurationInSourceWave() : 0.0);
    // The upper bound wins over the shortest time. Notes of 0.4 and 1 s allow up to 0.5 s, and two
    // notes without duration give 0.
    return std::min(std::max(seconds, shortest), static_cast<float>(longerDuration / 2));
}

void SXMelodyNote::changeAmpTransition(float seconds) { _setAmpTransition(limitTransition(_ampTransition + seconds)); }

void SXMelodyNote::changeFormantTransition(float seconds) {
    if (supportsFormantChanges() && hasFormantStepToNextNote())
        _setFormantTransition(limitTransition(_formantTransition + seconds));
}

// -- Formants

bool SXMelodyNote::supportsFormantChanges() {
    constexpr int32_t plainPlayback = 1;
    constexpr int32_t percussive = 1;
    // The segment's parameters go before those of the recording; with neither, formant changes are
    // not supported.
    const SXPlayAlgorithmParams* const params = _waveSegment  ? _waveSegment->getPlayAlgorithm()
                                                : _sourceWave ? _sourceWave->getPlayAlgorithmParams()
                                                              : nullptr;
    return params && params->_playbackMode != plainPlayback && params->_timeMode != percussive;
}

void SXMelodyNote::shiftFormantByCents(float cents) {
    if (!supportsFormantChanges())
        return;
    constexpr double centsPerNaturalOctave = 1731.234049; // 1200 / ln 2
    constexpr double octavesPerCent = 0.000833333;
    // In cents, shifts simply add up: a formant of 2 is 1200 cents, and 1200 more make it 4. The
    // logarithm needs a formant above zero.
    const auto formantInCents = static_cast<float>(centsPerNaturalOctave * std::log(_formant));
    _setFormant(static_cast<float>(std::pow(2.0, (formantInCents + cents) * octavesPerCent)));
}
