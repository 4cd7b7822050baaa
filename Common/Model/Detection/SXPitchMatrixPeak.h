#pragma once

#include <cstdint>
#include <vector>

/// One of the pitches that a step of the sound may have.
struct SXPitchMatrixPeak {
    int32_t step = 0;
    int32_t bin = 0;
    int32_t rank = 1000000; ///< its place in the step once the peaks are linked
    float value = 0;        ///< by which the peaks of a step are ordered
    float rawScore = 0;     ///< how periodic the sound is at this pitch; 1 is perfect
    bool isTaken = false;   ///< a peak of the step before leads to it
    SXPitchMatrixPeak* next = nullptr;
    SXPitchMatrixPeak* previous = nullptr;
};

/// The candidates of each step, the likeliest first.
using SXPitchSteps = std::vector<std::vector<SXPitchMatrixPeak>>;
/// A choice of them, without copies: the links between peaks lead through it.
using SXLinkedPitchSteps = std::vector<std::vector<SXPitchMatrixPeak*>>;
