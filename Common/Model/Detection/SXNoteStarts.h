#pragma once

#include "Common/Model/Detection/SXSeparations.h"

/// How a sound is cut into notes.
enum class SXNoteSeparationMode : int32_t { Automatic = -1, Melodic, Percussive, Polyphonic, None };

/// How easily a note begins, from the user's setting: 0 hardly, 1 as usual, 2 always.
struct SXSeparationThresholds {
    explicit SXSeparationThresholds(float sensitivity);

    float strength;      ///< of a separation, and of the level around it
    double minGap;       ///< seconds between changes of pitch
    float pitchDistance; ///< cents within which neighbours are one note
};

/// The separations at which the notes of the sound begin.
SXSeparations chooseNoteStarts(const SXSeparations& separations, const SXSeparations& onsets, SXNoteSeparationMode mode,
                               const SXSeparationThresholds& thresholds, double duration);
