#pragma once

#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXPitchMatrixPeak.h"

/// Where the pitches of a whole sound lie, in Hz.
struct SXPitchRange {
    float mainPitch;
    float lowestPeak;
    // Beyond the edges there are hardly any.
    float upperEdge;
    float lowerEdge;
    // Around the main pitch, about an octave wide.
    float mainRangeHigh;
    float mainRangeLow;
};

SXPitchRange estimatePitchRange(const SXPitchSteps& steps);

/// Lets low voices prefer the upper part of their range, where the candidates below are mostly octaves of the true
/// pitch.
void reweightLowVoicePeaks(SXPitchSteps& steps, const SXPitchRange& range);

/// Gives each step a candidate in the main range if there is one at all, and leaves its four best.
void rescueMainRangePeaks(SXPitchSteps& steps, const SXPitchRange& range, const SXMonoSound& sound);
