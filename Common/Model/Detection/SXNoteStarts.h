#pragma once

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Detection/SXSeparations.h"

using SXNoteSeparationMode = SXDetectSoundfileParameters::NoteSeparationMode;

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
